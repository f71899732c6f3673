#include "platform/data/field.h"

#include <algorithm>

#include "platform/core/files.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/strings.h"
#include "platform/data/guards.h"
#include "platform/data/stored_value.h"

PUBLISHED(TField) {
  PROPERTY(FieldName);
  PROPERTY(FieldKind, fkData);
  PROPERTY(Size, 0);
  PROPERTY(DisplayLabel);
  PROPERTY(DisplayWidth);
  PROPERTY(Alignment);
  PROPERTY(Visible, true);
  PROPERTY(EditMask, "");
  PROPERTY(Required, false);
  PROPERTY(ReadOnly, false);
  PROPERTY(KeyFields, "");
  PROPERTY(LookupDataSet, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(LookupKeyFields, "");
  PROPERTY(LookupResultField, "");
  UNSTORED(Index);
  EVENT(OnChange);
  EVENT(OnValidate);
  EVENT(OnGetText);
  EVENT(OnSetText);
}
PUBLISHED(TStringField) {}
PUBLISHED(TNumericField) {
  PROPERTY(DisplayFormat, "");
  PROPERTY(EditFormat, "");
}
PUBLISHED(TBooleanField) {}
PUBLISHED(TDateTimeField) { PROPERTY(DisplayFormat, ""); }
PUBLISHED(TBlobField) {}
PUBLISHED(TIntegerField) {}
PUBLISHED(TSmallintField) {}
PUBLISHED(TWordField) {}
PUBLISHED(TAutoIncField) {}
PUBLISHED(TLargeintField) {}
PUBLISHED(TFloatField) {}
PUBLISHED(TCurrencyField) {}
PUBLISHED(TBCDField) {}
PUBLISHED(TDateField) {}
PUBLISHED(TTimeField) {}
PUBLISHED(TBytesField) {}
PUBLISHED(TVarBytesField) {}
PUBLISHED(TMemoField) {}
PUBLISHED(TGraphicField) {}

TField* NewField(TFieldType type, TComponent* owner) {
  switch (type) {
    case ftString:
    case ftFixedChar:
    case ftWideString: return new TStringField(owner, type);
    case ftSmallint: return new TSmallintField(owner);
    case ftInteger: return new TIntegerField(owner);
    case ftWord: return new TWordField(owner);
    case ftBoolean: return new TBooleanField(owner);
    case ftFloat: return new TFloatField(owner);
    case ftCurrency: return new TCurrencyField(owner);
    case ftBCD: return new TBCDField(owner);
    case ftDate: return new TDateField(owner);
    case ftTime: return new TTimeField(owner);
    case ftDateTime: return new TDateTimeField(owner);
    case ftBytes: return new TBytesField(owner);
    case ftVarBytes: return new TVarBytesField(owner);
    case ftAutoInc: return new TAutoIncField(owner);
    case ftLargeint: return new TLargeintField(owner);
    case ftMemo:
    case ftFmtMemo:
    case ftOraClob: return new TMemoField(owner, type);
    case ftGraphic: return new TGraphicField(owner);
    case ftBlob:
    case ftBlob19:
    case ftBlob20:
    case ftTypedBinary:
    case ftOraBlob: return new TBlobField(owner, type);
    default: return nullptr;
  }
}

// --- In the dataset ------------------------------------------------------------------------------------------

TField::TField(TComponent* owner, TFieldType type) : TComponent(owner), data_type_(type) {}

void TField::SetDataSet(TDataSet* dataset) {
  if (dataset == dataset_) return;
  if (dataset) dataset->CheckInactive();
  if (dataset_) std::erase(dataset_->fields_, this);
  dataset_ = dataset;
  if (dataset_) dataset_->fields_.push_back(this);
}

void TField::SetParentComponent(TComponent* parent) { SetDataSet(dynamic_cast<TDataSet*>(parent)); }

TComponent* TField::ParentComponent() const { return dataset_; }

void TField::BeforeDestruction() {
  SetDataSet(nullptr);
  inherited::BeforeDestruction();
}

void TField::SetLookupDataSet(TDataSet* dataset) {
  lookup_dataset_ = dataset;
  if (dataset) dataset->FreeNotification(this);
}

void TField::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && component == lookup_dataset_) lookup_dataset_ = nullptr;
}

void TField::SetFieldName(const std::string& name) {
  if (dataset_) dataset_->CheckInactive();
  field_name_ = name;
}

void TField::SetSize(int size) {
  if (size != size_ && dataset_) dataset_->CheckInactive();
  size_ = size;
}

int TField::Index() const {
  if (!dataset_) return -1;
  const std::vector<TField*>& fields = dataset_->fields_;
  return static_cast<int>(std::find(fields.begin(), fields.end(), this) - fields.begin());
}

void TField::SetIndex(int index) {
  if (!dataset_ || index == Index()) return;
  std::vector<TField*>& fields = dataset_->fields_;
  std::erase(fields, this);
  fields.insert(fields.begin() + std::clamp(index, 0, static_cast<int>(fields.size())), this);
  LayoutChanged();
}

void TField::LayoutChanged() {
  if (dataset_ && dataset_->Active()) dataset_->DataEvent(deLayoutChange);
}

bool TField::CanModify() const {
  return !read_only_ && dataset_ && (kind_ == fkData || kind_ == fkInternalCalc) && dataset_->CanModify();
}

bool TField::IsIndexField() const { return dataset_ && dataset_->GetIsIndexField(*this); }

void TField::FocusControl() {
  if (dataset_) dataset_->DataEvent(deFocusControl, this);
}

// --- Value ---------------------------------------------------------------------------------------------------

int TField::DataSize() const { return StoredSize(data_type_, size_); }

bool TField::GetData(void* buffer) const {
  if (!dataset_) DatabaseErrorFmt("Field '%s' has no dataset", DisplayName());
  if (!validating_) return dataset_->GetFieldData(*this, buffer);
  if (validated_ && buffer) std::copy_n(static_cast<const char*>(validated_), DataSize(), static_cast<char*>(buffer));
  return validated_ != nullptr;
}

void TField::SetData(const void* buffer) {
  if (!dataset_) DatabaseErrorFmt("Field '%s' has no dataset", DisplayName());
  dataset_->SetFieldData(*this, buffer);
}

void TField::Validate(const void* buffer) {
  if (!OnValidate) return;
  TBusy busy(this);
  {
    TMeanwhile value(validated_, buffer);
    TMeanwhile validating(validating_, true);
    OnValidate(this);
  }
  if (!dataset_ || !dataset_->Active()) DatabaseError("Cannot perform this operation on a closed dataset");
}

TVariant TField::Value() const {
  std::string stored(static_cast<std::size_t>(DataSize()), '\0');
  return GetData(stored.data()) ? LoadValue(data_type_, size_, stored.data()) : TVariant();
}

void TField::SetValue(const TVariant& value) {
  if (value.IsNull()) return SetData(nullptr);
  std::string stored(static_cast<std::size_t>(DataSize()), '\0');
  try {
    StoreValue(data_type_, size_, value, stored.data());
  } catch (const EConvertError&) {
    DatabaseErrorFmt("'%s' is not a valid value for field '%s'", value.AsString(), DisplayName());
  }
  SetData(stored.data());
}

static void WriteBlob(TBlobField& field, const std::string& contents) {
  if (!field.DataSet()) DatabaseErrorFmt("Field '%s' has no dataset", field.DisplayName());
  field.DataSet()->CreateBlobStream(field, bmWrite)->WriteAll(contents);
}

std::string TField::AsString() const {
  const TVariant value = Value();
  const bool is_time = data_type_ == ftTime && !value.IsNull();  // midnight alone would read as a day
  return is_time ? TimeToStr(value.AsDateTime()) : value.AsString();
}

void TField::SetAsString(const std::string& text) {
  if (auto* blob = dynamic_cast<TBlobField*>(this)) return WriteBlob(*blob, text);  // it may be long: no copies
  const bool holds_text = data_type_ == ftString || data_type_ == ftFixedChar || data_type_ == ftWideString;
  if (text.empty() && !holds_text && DataSize() > 0) return Clear();
  SetValue(text);
}

void TField::Assign(const TObject& source) {
  auto* other = dynamic_cast<const TField*>(&source);
  if (!other) return inherited::Assign(source);
  SetValue(other->Value());
}

TVariant TField::OldValue() const { return dataset_->GetStateFieldValue(dsOldValue, *this); }
TVariant TField::NewValue() const { return dataset_->GetStateFieldValue(dsNewValue, *this); }

// --- Text ----------------------------------------------------------------------------------------------------

std::string TField::FormatNow(bool display) const {
  const TVariant value = dataset_ && dataset_->Active() ? Value() : TVariant();
  std::string text = value.IsNull() ? std::string() : Format(value, display);
  OnGetText(const_cast<TField*>(this), text, display);
  return text;
}

std::string TField::DisplayText() const { return FormatNow(true); }
std::string TField::Text() const { return FormatNow(false); }

void TField::SetText(const std::string& text) { OnSetText ? OnSetText(this, text) : SetAsString(text); }

std::string TField::Format(const TVariant& value, bool) const { return value.AsString(); }

bool TField::IsValidChar(char character) const { return static_cast<unsigned char>(character) >= ' '; }

TNumericField::TNumericField(TComponent* owner, TFieldType type) : TField(owner, type) { SetAlignment(taRightJustify); }

bool TNumericField::IsValidChar(char character) const {
  const bool whole = dynamic_cast<const TIntegerField*>(this) || DataType() == ftLargeint;
  return (character >= '0' && character <= '9') || character == '+' || character == '-' ||
         (!whole && (character == Locale().DecimalSeparator || character == 'E' || character == 'e'));
}

std::string TNumericField::Format(const TVariant& value, bool display) const {
  const std::string& format = display ? display_format_ : edit_format_;
  if (!format.empty()) return FormatFloat(format, value.AsFloat());
  if (DataType() != ftCurrency) return value.AsString();
  if (!display) return FormatFloat("0.00##", value.AsFloat());
  return FormatMoney(value.AsCurrency());
}

std::string TDateTimeField::Format(const TVariant& value, bool display) const {
  const char* plain = DataType() == ftDate ? "ddddd" : DataType() == ftTime ? "tt" : "c";
  return FormatDateTime(display && !display_format_.empty() ? display_format_ : plain, value.AsDateTime());
}

// --- BLOBs ---------------------------------------------------------------------------------------------------

TVariant TBlobField::Value() const {
  if (IsNull()) return {};
  return DataSet()->CreateBlobStream(const_cast<TBlobField&>(*this), bmRead)->ReadRest();
}

void TBlobField::SetValue(const TVariant& value) { WriteBlob(*this, value.AsString()); }

int TBlobField::BlobSize() const {
  return static_cast<int>(DataSet()->CreateBlobStream(const_cast<TBlobField&>(*this), bmRead)->Size());
}

void TBlobField::LoadFromStream(TStream& source) { SetValue(source.ReadRest()); }

void TBlobField::SaveToStream(TStream& target) const { target.WriteAll(AsString()); }

void TBlobField::LoadFromFile(const std::string& path) { SetValue(ReadFile(path)); }

void TBlobField::SaveToFile(const std::string& path) const { WriteFile(path, AsString()); }

void TBlobField::Assign(const TObject& source) {
  auto* lines = dynamic_cast<const TStrings*>(&source);
  lines ? SetValue(lines->Text()) : inherited::Assign(source);
}

bool TBlobField::AssignTo(TObject& target) const {
  auto* lines = dynamic_cast<TStrings*>(&target);
  if (!lines) return inherited::AssignTo(target);
  lines->SetText(AsString());
  return true;
}

std::string TBlobField::Format(const TVariant& value, bool display) const {
  if (!display) return value.AsString();
  return DataType() == ftMemo || DataType() == ftOraClob ? "(Memo)" : "(Blob)";
}
