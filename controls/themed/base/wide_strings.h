#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/core/component.h"

// A list of wide texts, the twin of TStrings.
class TElWideStrings : public TPersistent {
  CLASS_OF(TElWideStrings, TPersistent)
 public:
  virtual int Count() const = 0;
  virtual std::u16string Get(int index) const = 0;
  virtual int Add(const std::u16string& text) = 0;  // answers its place
  virtual void Clear() = 0;

  void Assign(const TObject& source) override;  // another one, or a TStrings
};

// A list that may be read beyond its end: nothing stands there.
class TElWideStringArray : public TElWideStrings {
  CLASS_OF(TElWideStringArray, TElWideStrings)
 public:
  int Count() const override { return static_cast<int>(items_.size()); }
  std::u16string Get(int index) const override;  // a negative index raises EStringListError
  int Add(const std::u16string& text) override;
  void Clear() override { items_.clear(); }

 private:
  std::vector<std::u16string> items_;
};
