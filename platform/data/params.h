#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/core/object.h"
#include "platform/core/variant.h"
#include "platform/data/database.h"

class TField;

// A value for one ":name" of an SQL text.
class TParam {
 public:
  std::string Name;
  TFieldType DataType = ftUnknown;  // said by the value unless set before
  bool Bound = false;               // has its own value; an unbound one may take that of a master record

  const TVariant& Value() const { return value_; }
  void SetValue(const TVariant& value);
  void SetAsInteger(std::int64_t value) { Set(ftInteger, value); }
  void SetAsBoolean(bool value) { Set(ftBoolean, value); }
  void SetAsFloat(double value) { Set(ftFloat, value); }
  void SetAsCurrency(TCurrency value) { Set(ftCurrency, value); }
  void SetAsString(std::string value) { Set(ftString, std::move(value)); }
  void SetAsDate(TDateTime value) { Set(ftDate, TVariant::OfDate(value)); }
  void SetAsDateTime(TDateTime value) { Set(ftDateTime, TVariant::OfDate(value)); }
  void AssignField(const TField& field);

  bool IsNull() const { return value_.IsNull(); }
  void Clear() { value_ = {}, Bound = false; }
  std::string Text() const { return value_.AsString(); }

  // The value as records hold it (stored_value.h).
  int GetDataSize() const;
  void GetData(void* buffer) const;

  bool operator==(const TParam&) const = default;

 private:
  void Set(TFieldType type, const TVariant& value) { DataType = type, Bound = true, value_ = value; }
  TVariant value_;
};

// The parameters of an SQL text, one for each place in the order of the text: a name used twice is there twice.
class TParams : public TObject {
  CLASS_OF(TParams, TObject)
 public:
  TParams() = default;
  TParams(const TParams& other) : TObject(), params_(other.params_) {}
  TParams& operator=(const TParams& other) { return params_ = other.params_, *this; }

  // Answers the text with "?" in each place. `create` makes the parameters anew. What stands in quotes, brackets and
  // remarks is left alone.
  std::string ParseSQL(std::string_view text, bool create);

  int Count() const { return static_cast<int>(params_.size()); }
  TParam& operator[](int index) { return params_.at(static_cast<std::size_t>(index)); }
  auto begin() { return params_.begin(); }
  auto end() { return params_.end(); }

  TParam* FindParam(std::string_view name);    // the first of that name, in any letter case; null when absent
  TParam& ParamByName(std::string_view name);  // raises "Parameter '%s' not found"
  void SetValue(std::string_view name, const TVariant& value);  // in every place of that name; raises the same

  // Takes the values of the parameters that have the same name here: the first from the first, and so on.
  void AssignValues(const TParams& source);

  std::string Lines() const;  // "ShowNum=ftInteger" for each, and its value, for form descriptions
  void SetLines(std::string_view lines);
  bool operator==(const TParams& other) const { return params_ == other.params_; }

 private:
  std::vector<TParam> params_;
};
