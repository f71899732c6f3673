/*
 * Looks up field descriptions and moves values between callers' buffers and record images. There
 * are two lists: fields_ is what the cursor shows, perhaps with computed fields, and
 * layout_.Fields is what the table stores; a number in one need not fit the other. In an image a
 * null byte precedes each value, except that of an auto-increment field. SetFieldDefs places
 * computed fields behind the stored ones, and CalcComputedFields fills them from expressions over
 * the stored part.
 */
#include <algorithm>
#include <cstring>

#include "db/cursor/data_cursor.h"
#include "db/values/collation.h"
#include "db/values/text_helpers.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"

// --- Definitions ---------------------------------------------------------------------------------------------------

const TFieldDesc& TDataCursor::GetFieldDesc(int field_no) const {
  if (field_no < 1 || field_no > GetFieldCount()) Raise(ENGINE_OUTOFRANGE, std::to_string(field_no));
  return fields_[static_cast<std::size_t>(field_no - 1)];
}

const TFieldDesc& TDataCursor::GetFieldDescByName(std::string_view name) const {
  for (const TFieldDesc& field : fields_)
    if (SameText(field.Name, name)) return field;
  Raise(ENGINE_OUTOFRANGE, name);
}

const TFieldDesc& TDataCursor::GetTableFieldDesc(int field_no) const {
  if (field_no < 1 || field_no > GetTableFieldCount()) Raise(ENGINE_OUTOFRANGE, std::to_string(field_no));
  return (*layout_.Fields)[static_cast<std::size_t>(field_no - 1)];
}

const TFieldDesc* TDataCursor::FindTableFieldDesc(std::string_view name) const {
  const int number = GetTableFieldNumber(name);
  return number == 0 ? nullptr : &GetTableFieldDesc(number);
}

const TFieldDesc* TDataCursor::FindTableFieldByNumber(int number) const {
  // Searches by number instead of taking it as a place in the list, and so may give null where
  // GetTableFieldDesc raises.
  return FindFieldByNumber(*layout_.Fields, number);
}

// A field with that name in any letter case comes first, then one whose name the table's language takes for the same.
int TDataCursor::GetTableFieldNumber(std::string_view name) const {
  for (const TFieldDesc& field : *layout_.Fields)
    if (SameText(field.Name, name)) return field.Position;
  if (language_id_ == 0) return 0;
  for (const TFieldDesc& field : *layout_.Fields)
    if (CompareLocaleStrings(language_id_, sort_id_, field.Name, true, 0, name) == 0) return field.Position;
  return 0;
}

const TFieldDesc* TDataCursor::GetOriginFieldDesc(std::string_view name) const {
  // An unknown name raises. A known field without an origin, such as one with number 0 here, gives
  // null.
  const int number = GetFieldDescByName(name).OriginNumber;
  return number == 0 ? nullptr : FindTableFieldByNumber(number);
}

void TDataCursor::SetFieldDefs(std::span<const TFieldDesc> definitions) {
  // The work is done on a copy, so a refused definition or a record that grows too big leaves the
  // cursor's fields as they were.
  std::vector<TFieldDesc> fields(definitions.begin(), definitions.end());
  CheckFieldDefs(fields, true, false);
  int size = layout_.Data->RecordSize;
  for (TFieldDesc& field : fields) {
    if (!field.Computed) continue;
    // The extra byte is the null byte. Behind 100 stored bytes, a computed field of 31 bytes gets
    // offset 100 and one of 4 bytes gets 132, which makes the record 137 bytes long.
    if (size + field.DataSize + 1 > MaxRecordSize) Raise(ENGINE_RECTOOBIG);
    field.Offset = static_cast<std::uint16_t>(size);
    size += field.DataSize + 1;
  }
  fields_ = std::move(fields);
  record_size_ = size;
  record_.resize(static_cast<std::size_t>(size));
  // The next calculation makes a new evaluator for the new definitions.
  calculator_.reset();
  SetFieldFlags();
  CalcComputedFields(record_.data());
}

void TDataCursor::SetFieldOrigins() {
  for (TFieldDesc& field : fields_) {
    field.OriginNumber = field.Number;
    field.SetOrigin(GetDatabaseName(), table_name_, field.Name);
  }
}

// --- Values --------------------------------------------------------------------------------------------------------

bool TDataCursor::GetFieldValue(int field_no, const std::uint8_t* record, void* value) const {
  return ReadFieldValue(GetFieldDesc(field_no), record, value);
}

void TDataCursor::SetFieldValue(int field_no, std::uint8_t* record, const void* value, bool blob_empty, bool force) {
  WriteFieldValue(GetFieldDesc(field_no), record, value, blob_empty, force);
}

bool TDataCursor::GetTableFieldValue(int field_no, const std::uint8_t* record, void* value) const {
  return ReadFieldValue(GetTableFieldDesc(field_no), record, value);
}

void TDataCursor::SetTableFieldValue(int field_no, std::uint8_t* record, const void* value, bool blob_empty) {
  WriteFieldValue(GetTableFieldDesc(field_no), record, value, blob_empty, false);
}

bool TDataCursor::ReadFieldValue(const TFieldDesc& desc, const std::uint8_t* record, void* value) const {
  const std::uint8_t* at = record + desc.Offset;
  const bool has_value = desc.IsAutoInc() || *at++ != 0;
  // The bytes are copied even if the field is null, so callers must go by the result. Of a BLOB
  // only its 32-bit number is copied.
  if (value) std::memcpy(value, at, desc.IsBlob() ? sizeof(std::int32_t) : desc.DataSize);
  return has_value;
}

void TDataCursor::WriteFieldValue(const TFieldDesc& desc, std::uint8_t* record, const void* value, bool blob_empty,
                                  bool force) {
  // Only CalcComputedFields passes force for these; other writes are silently dropped.
  if (desc.Computed && !force) return;
  std::uint8_t* at = record + desc.Offset;
  if (desc.IsAutoInc()) {
    // Null is ignored here, since there is no null byte to clear.
    if (value) std::memcpy(at, value, desc.DataSize);
    return;
  }

  std::uint8_t& has_value = *at++;
  if (!value) {
    has_value = 0;
    // Records are compared by their bytes, so a null must leave nothing of the old value.
    std::memset(at, 0, desc.DataSize);
    return;
  }
  has_value = 1;
  switch (desc.Type) {
    case eftString: {
      // The cut comes before the trim. With room for six characters "Star  5" is cut to "Star  "
      // and then trimmed to "Star"; the other order would keep the blanks.
      std::string text(StrTrimCharRight(StoredText(value, desc.DataSize).substr(0, desc.DataSize - 1u), ' '));
      if (desc.CharCase == eccLowerCase) LocaleLowerCase(language_id_, sort_id_, text);
      if (desc.CharCase == eccUpperCase) LocaleUpperCase(language_id_, sort_id_, text);
      // A text of nothing but blanks is empty by now and counts as null.
      has_value = !text.empty();
      std::memset(at, 0, desc.DataSize);
      std::memcpy(at, text.data(), text.size());
      return;
    }
    case eftBlob: {
      const auto blob = Load<std::int32_t>(value);
      // For a negative number blob_empty decides; otherwise 0 means null.
      has_value = blob < 0 ? !blob_empty : blob != 0;
      return Store<std::int32_t>(at, blob);
    }
    case eftBoolean: return Store<std::uint16_t>(at, Load<std::uint16_t>(value) != 0);
    default: std::memcpy(at, value, desc.DataSize);
  }
}

void TDataCursor::CalcComputedFields(std::uint8_t* record) {
  // The flag keeps an expression that leads back here from starting a second calculation within
  // the first.
  if (!has_computed_fields_ || calculating_) return;
  const TMeanwhile<bool> calculating(calculating_, true);
  if (!calculator_) calculator_ = std::make_unique<TExpressionEvaluator>(ExpressionContext());
  for (const TFieldDesc& field : fields_) {
    if (!field.Computed || !field.Expression) continue;
    const TExpValue result = calculator_->Evaluate(*field.Expression, record);
    if (result.IsNull || field.IsBlob()) {
      WriteFieldValue(field, record, nullptr, false, true);
      continue;
    }
    // The buffer starts as zeros. If StoreExpValue returns 0, the text is copied here, at most one
    // byte short of the buffer, so that a zero still ends it.
    TValueBuffer value{};
    if (StoreExpValue(result, value.data()) == 0)
      std::memcpy(value.data(), result.Text.data(), std::min(result.Text.size(), value.size() - 1));
    WriteFieldValue(field, record, value.data(), false, true);
  }
}
