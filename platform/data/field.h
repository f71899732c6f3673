#pragma once

#include <memory>

#include "platform/core/alignment.h"
#include "platform/core/component.h"
#include "platform/core/stream.h"
#include "platform/core/variant.h"
#include "platform/data/database.h"

class TDataSet;
class TField;

using TFieldNotifyEvent = TEvent<TField*>;
using TFieldGetTextEvent = TEvent<TField*, std::string&, bool>;  // the text so far; whether it is shown or edited
using TFieldSetTextEvent = TEvent<TField*, const std::string&>;

// One column of a dataset: its value in the active record, and how that is shown and edited.
//
// A dataset makes its fields when it opens, from what the table has. Where a form description lists fields inside
// the dataset, there are just these, and they stay: data fields, which must be in the table, calculated ones, which
// OnCalcFields of the dataset fills, and lookups, which find their value in another dataset. One that is made in code
// stays too; where the dataset owns all of those, it makes what is missing beside them.
class TField : public TComponent {
  CLASS_OF(TField, TComponent)
 public:
  explicit TField(TComponent* owner, TFieldType type = ftUnknown);

  TDataSet* DataSet() const { return dataset_; }
  void SetDataSet(TDataSet* dataset);
  const std::string& FieldName() const { return field_name_; }
  void SetFieldName(const std::string& name);
  TFieldKind FieldKind() const { return kind_; }
  void SetFieldKind(TFieldKind kind) { kind_ = kind; }
  bool Calculated() const { return kind_ == fkCalculated; }
  bool Lookup() const { return kind_ == fkLookup; }
  TFieldType DataType() const { return data_type_; }
  int Size() const { return size_; }  // as in TFieldDef
  void SetSize(int size);             // while the dataset is closed
  int Index() const;                  // its place among the dataset's fields
  void SetIndex(int index);

  // --- Value -----------------------------------------------------------------------------------------------
  // Read from the active record, or from where the dataset's state says. Setting needs a dataset in edit or insert
  // state, and raises EDatabaseError for what the field cannot hold; but a text longer than Size is cut, and tables
  // keep no blanks at its end. A null reads as 0, false or "".
  virtual TVariant Value() const;
  virtual void SetValue(const TVariant& value);
  virtual bool IsNull() const { return !GetData(nullptr); }
  void Clear() { SetValue({}); }

  std::string AsString() const;
  void SetAsString(const std::string& text);  // an empty text clears a field that holds no text
  std::int64_t AsInteger() const { return Value().AsInteger(); }
  void SetAsInteger(std::int64_t value) { SetValue(value); }
  double AsFloat() const { return Value().AsFloat(); }
  void SetAsFloat(double value) { SetValue(value); }
  TCurrency AsCurrency() const { return Value().AsCurrency(); }
  void SetAsCurrency(TCurrency value) { SetValue(value); }
  bool AsBoolean() const { return Value().AsBoolean(); }
  void SetAsBoolean(bool value) { SetValue(value); }
  TDateTime AsDateTime() const { return Value().AsDateTime(); }
  void SetAsDateTime(TDateTime value) { SetValue(TVariant::OfDate(value)); }
  void Assign(const TObject& source) override;  // the value of another field

  TVariant OldValue() const;  // before the edit under way
  TVariant NewValue() const;

  // --- Text ------------------------------------------------------------------------------------------------
  std::string DisplayText() const;  // for a control that shows the field: "$12.50"
  std::string Text() const;         // for one that edits it: "12.50"
  void SetText(const std::string& text);
  std::string EditText() const { return Text(); }
  void SetEditText(const std::string& text) { SetText(text); }
  virtual bool IsValidChar(char character) const;  // may be typed

  const std::string& DisplayLabel() const { return label_.empty() ? field_name_ : label_; }
  void SetDisplayLabel(const std::string& label) { Show(label_, label); }
  const std::string& DisplayName() const { return DisplayLabel(); }          // in messages
  int DisplayWidth() const { return width_ > 0 ? width_ : DefaultWidth(); }  // characters
  void SetDisplayWidth(int width) { Show(width_, width); }
  TAlignment Alignment() const { return alignment_; }
  void SetAlignment(TAlignment alignment) { Show(alignment_, alignment); }
  bool Visible() const { return visible_; }
  void SetVisible(bool value) { Show(visible_, value); }
  const std::string& EditMask() const { return edit_mask_; }
  void SetEditMask(const std::string& mask) { Show(edit_mask_, mask); }
  void FocusControl();  // brings the user to a control that edits the field

  // --- Rules -----------------------------------------------------------------------------------------------
  bool Required() const { return required_; }  // a table that is made from its fields refuses records without it
  void SetRequired(bool value) { required_ = value; }
  bool ReadOnly() const { return read_only_; }
  void SetReadOnly(bool value) { Show(read_only_, value); }
  bool CanModify() const;
  bool IsIndexField() const;
  const std::string& Origin() const { return origin_; }  // table and column
  void SetOrigin(const std::string& origin) { origin_ = origin; }

  // A lookup shows LookupResultField of the record whose LookupKeyFields equal this dataset's KeyFields.
  const std::string& KeyFields() const { return key_fields_; }
  void SetKeyFields(const std::string& names) { key_fields_ = names; }
  TDataSet* LookupDataSet() const { return lookup_dataset_; }
  void SetLookupDataSet(TDataSet* dataset);
  const std::string& LookupKeyFields() const { return lookup_key_fields_; }
  void SetLookupKeyFields(const std::string& names) { lookup_key_fields_ = names; }
  const std::string& LookupResultField() const { return lookup_result_field_; }
  void SetLookupResultField(const std::string& name) { lookup_result_field_ = name; }

  TFieldNotifyEvent OnChange;    // the value was set
  TFieldNotifyEvent OnValidate;  // before that: the field reads as the new value; raising refuses it
  TFieldGetTextEvent OnGetText;
  TFieldSetTextEvent OnSetText;  // in place of setting the value

  // --- For datasets ----------------------------------------------------------------------------------------
  // A calculated or lookup field has a slot among those of its record, at Offset: a byte that is 1 when there is a
  // value, then the value. Values lie there and in the buffers below as stored_value.h says.
  int FieldNo() const { return field_no_; }  // in the table, from 1; -1: calculated or lookup
  int Offset() const { return offset_; }
  int DataSize() const;
  bool GetData(void* buffer) const;   // false: null. Without a buffer it only tells that
  void SetData(const void* buffer);   // nullptr: null
  void Validate(const void* buffer);  // runs OnValidate

  void SetParentComponent(TComponent* parent) override;
  TComponent* ParentComponent() const override;
  void Notification(TComponent* component, TOperation operation) override;
  void BeforeDestruction() override;

 protected:
  virtual std::string Format(const TVariant& value, bool display) const;  // of a value that is not null
  virtual int DefaultWidth() const { return 10; }

  // Changes how the field is shown and tells those who show it.
  template <class T>
  void Show(T& member, const T& value) {
    if (member == value) return;
    member = value;
    LayoutChanged();
  }

 private:
  friend class TDataSet;
  void LayoutChanged();
  std::string FormatNow(bool display) const;

  TDataSet *dataset_ = nullptr, *lookup_dataset_ = nullptr;
  std::string field_name_, label_, edit_mask_, origin_, key_fields_, lookup_key_fields_, lookup_result_field_;
  const void* validated_ = nullptr;  // the new value while OnValidate runs
  int size_ = 0, field_no_ = 0, offset_ = 0, width_ = 0;
  TFieldType data_type_;
  TFieldKind kind_ = fkData;
  TAlignment alignment_ = taLeftJustify;
  bool visible_ = true, required_ = false, read_only_ = false, validating_ = false;
  bool made_at_opening_ = false;  // it goes at closing
};

// --- By type -----------------------------------------------------------------------------------------------

class TStringField : public TField {
  CLASS_OF(TStringField, TField)
 public:
  explicit TStringField(TComponent* owner, TFieldType type = ftString) : TField(owner, type) {}

 protected:
  int DefaultWidth() const override { return Size(); }
};

// Formats as in FormatFloat (locale.h).
class TNumericField : public TField {
  CLASS_OF(TNumericField, TField)
 public:
  explicit TNumericField(TComponent* owner, TFieldType type = ftFloat);
  const std::string& DisplayFormat() const { return display_format_; }
  void SetDisplayFormat(const std::string& format) { Show(display_format_, format); }
  const std::string& EditFormat() const { return edit_format_; }  // without one: DisplayFormat does not matter here
  void SetEditFormat(const std::string& format) { Show(edit_format_, format); }
  bool IsValidChar(char character) const override;

 protected:
  std::string Format(const TVariant& value, bool display) const override;

 private:
  std::string display_format_, edit_format_;
};

class TBooleanField : public TField {
  CLASS_OF(TBooleanField, TField)
 public:
  explicit TBooleanField(TComponent* owner, TFieldType type = ftBoolean) : TField(owner, type) {}

 protected:
  int DefaultWidth() const override { return 5; }
};

// Formats as in FormatDateTime; without one, the short date and the long time of the locale.
class TDateTimeField : public TField {
  CLASS_OF(TDateTimeField, TField)
 public:
  explicit TDateTimeField(TComponent* owner, TFieldType type = ftDateTime) : TField(owner, type) {}
  const std::string& DisplayFormat() const { return display_format_; }
  void SetDisplayFormat(const std::string& format) { Show(display_format_, format); }

 protected:
  std::string Format(const TVariant& value, bool display) const override;
  int DefaultWidth() const override { return DataType() == ftDateTime ? 18 : 10; }

 private:
  std::string display_format_;
};

// A text, picture or other bytes of any length, kept beside the record. Every access opens a stream of the dataset.
class TBlobField : public TField {
  CLASS_OF(TBlobField, TField)
 public:
  explicit TBlobField(TComponent* owner, TFieldType type = ftBlob) : TField(owner, type) {}

  TVariant Value() const override;  // all bytes
  void SetValue(const TVariant& value) override;
  int BlobSize() const;
  void LoadFromStream(TStream& source);
  void SaveToStream(TStream& target) const;
  void LoadFromFile(const std::string& path);
  void SaveToFile(const std::string& path) const;
  void Assign(const TObject& source) override;  // lines of text too

  // Written to since the record is edited. The stream that wrote says so.
  bool Modified() const { return modified_; }
  void SetModified(bool value) { modified_ = value; }

 protected:
  bool AssignTo(TObject& target) const override;
  std::string Format(const TVariant& value, bool display) const override;

 private:
  bool modified_ = false;
};

#define FIELD_CLASS(Type, Parent, data_type)                                               \
  class Type : public Parent {                                                             \
    CLASS_OF(Type, Parent)                                                                 \
   public:                                                                                 \
    explicit Type(TComponent* owner, TFieldType type = data_type) : Parent(owner, type) {} \
  };
FIELD_CLASS(TIntegerField, TNumericField, ftInteger)
FIELD_CLASS(TSmallintField, TIntegerField, ftSmallint)
FIELD_CLASS(TWordField, TIntegerField, ftWord)
FIELD_CLASS(TAutoIncField, TIntegerField, ftAutoInc)
FIELD_CLASS(TLargeintField, TNumericField, ftLargeint)
FIELD_CLASS(TFloatField, TNumericField, ftFloat)
FIELD_CLASS(TCurrencyField, TFloatField, ftCurrency)
FIELD_CLASS(TBCDField, TNumericField, ftBCD)
FIELD_CLASS(TDateField, TDateTimeField, ftDate)
FIELD_CLASS(TTimeField, TDateTimeField, ftTime)
FIELD_CLASS(TBytesField, TField, ftBytes)
FIELD_CLASS(TVarBytesField, TField, ftVarBytes)
FIELD_CLASS(TMemoField, TBlobField, ftMemo)
FIELD_CLASS(TGraphicField, TBlobField, ftGraphic)
#undef FIELD_CLASS

// The class for a type; raises for a type that has none.
TField* NewField(TFieldType type, TComponent* owner);
