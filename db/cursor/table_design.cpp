/*
 * Checks a table's definition and completes it in place before it is used. DesignToCreate goes
 * through DesignToApply to CheckTableParams, which takes the limits of the whole table first, then
 * the fields, and the indexes last, because their key fields are looked up and measured among the
 * checked fields. Broken rules are raised as engine errors, while offsets, key sizes and an unset
 * block size are filled in. CheckNewIndex measures a single index against the fields of an
 * existing table.
 */
#include <algorithm>

#include "db/cursor/data_cursor.h"
#include "db/values/collation.h"
#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/text.h"

namespace {

constexpr int DefaultBlobBlockSize = 512;
constexpr int TextKeySize = 68;

bool IsKnownType(EngineFieldType type) { return (type >= eftString && type <= eftVarBytes) || type == eftInt64; }

// Trims twice, because cutting a long name at MaxFieldName can leave a space at its new end.
std::string TrimmedName(const std::string& name) {
  return std::string(Trim(std::string(Trim(name)).substr(0, MaxFieldName)));
}

}  // namespace

// --- What a definition must be -------------------------------------------------------------------------------------

TTableDesign TDataCursor::DesignToApply(TTableDesign design) {
  CheckClosed();
  CheckExclusive();
  CheckWritable();
  CheckTableParams(design);
  return design;
}

// CheckFieldDefs only wants the numbers to differ, so fields numbered 1, 3, 2 pass there and are
// refused here. The completed copy is returned; the caller's own design stays as it was.
TTableDesign TDataCursor::DesignToCreate(TTableDesign design) {
  design = DesignToApply(std::move(design));
  for (std::size_t i = 0; i < design.Fields.size(); ++i)  // a table with other numbers could not be opened
    if (design.Fields[i].Number != static_cast<int>(i) + 1) Raise(ENGINE_INVALIDFLDTYPE, design.Fields[i].Name);
  return design;
}

void TDataCursor::CheckTableParams(TTableDesign& design) {
  TTableProperties& properties = design.Properties;
  const std::size_t password = Trim(properties.Password).size();
  // A password of spaces counts as none, yet spaces around a password do count towards the limit.
  if (properties.Encrypted && (password == 0 || properties.Password.size() > MaxPassword))
    Raise(ENGINE_INVALIDPASSWORD);
  if (!IsLocaleInstalled(MakeLocaleId(properties.LanguageID, properties.SortID))) Raise(ENGINE_CANNOTLOADLDDRV);
  if (design.Fields.empty() || design.Fields.size() > MaxFields || design.LastAutoInc < -1) Raise(ENGINE_FLDLIMIT);
  if (design.Secondary.size() > MaxSecondaryIndexes) Raise(ENGINE_INDEXLIMIT);
  // 0 asks for the default, so it is replaced before the least size is tested.
  if (properties.BlobBlockSize == 0) properties.BlobBlockSize = DefaultBlobBlockSize;
  if (properties.BlobBlockSize < LeastBlockSize) Raise(ENGINE_BLOBLIMIT);
  CheckFieldDefs(design.Fields, false, true);
  // Columns are found by name in the table's language. Two fields with one name there would share their values.
  for (std::size_t i = 0; properties.LanguageID != 0 && i < design.Fields.size(); ++i)
    for (std::size_t before = 0; before < i; ++before)
      if (CompareLocaleStrings(properties.LanguageID, properties.SortID, design.Fields[before].Name, true, 0,
                               design.Fields[i].Name) == 0)
        Raise(ENGINE_INVALIDFIELDNAME, design.Fields[i].Name);
  CheckIndexDefs(design);
}

// Without assign_offsets the offsets stay as given, and a name may begin with a character that
// cannot start an identifier.
void TDataCursor::CheckFieldDefs(std::span<TFieldDesc> fields, bool allow_computed, bool assign_offsets) {
  // Done for all fields first, since a name is compared with later ones too.
  for (TFieldDesc& field : fields) field.Name = TrimmedName(field.Name);
  int offset = RecordHeaderSize;
  for (TFieldDesc& field : fields) {
    const auto others = [&](const auto& is_same) {
      return std::any_of(fields.begin(), fields.end(), [&](const auto& f) { return &f != &field && is_same(f); });
    };
    if (field.Name.empty() || (assign_offsets && !IsIdentStartChar(field.Name[0])) ||
        others([&](const TFieldDesc& other) { return SameText(other.Name, field.Name); }))
      Raise(ENGINE_INVALIDFIELDNAME, field.Name);
    const bool sized = IsSized(field.Type);
    if (others([&](const TFieldDesc& other) { return other.Number == field.Number; }) || !IsKnownType(field.Type) ||
        (sized && (field.Size == 0 || field.Size > MaxFieldSize)))
      Raise(ENGINE_INVALIDFLDTYPE, field.Name);
    if (!sized) field.Size = 0;
    for (const std::string* text : {&field.Default, &field.Minimum, &field.Maximum})
      if (!IsValidFieldValue(*text, field.Type)) Raise(ENGINE_INVALIDVCHKSTRUCT, field.Name);
    if (field.Computed && !allow_computed) Raise(ENGINE_INVALIDFLDTYPE, field.Name);

    if (field.Type != eftBCD) field.Decimals = 0;
    SetFieldDataSize(field);
    SetFieldDataDecimals(field);
    if (field.Computed || !assign_offsets) continue;
    // A field takes its data and one byte more. With a header of 9 bytes, data sizes of 4, 7 and 8
    // give the offsets 9, 14 and 22, and a record of 31 bytes. An auto-increment field has a fixed
    // place and moves nothing.
    field.Offset = static_cast<std::uint16_t>(field.IsAutoInc() ? AutoIncOffset : offset);
    if (!field.IsAutoInc()) offset += field.DataSize + 1;
    if (offset > MaxRecordSize) Raise(ENGINE_RECTOOBIG);
  }
}

void TDataCursor::CheckIndexDefs(TTableDesign& design) {
  if (design.Secondary.size() > MaxSecondaryIndexes) Raise(ENGINE_INDEXLIMIT);

  // Completes the key fields of an index, and returns the size of their segments.
  const auto check_fields = [&](TIndexDesc& index, bool may_end_early, const auto& is_fit) {
    auto& numbers = index.FieldNumbers;
    int size = 0;
    std::size_t count = 0;
    for (; count < numbers.size(); ++count) {
      const int number = numbers[count];
      // A 0 ends the key unless a number follows it: {2, 3, 0} has two fields, {2, 0, 3} is
      // refused.
      const bool gap = number == 0 && count + 1 < numbers.size() && numbers[count + 1] != 0;
      if (number == 0 && !gap) break;
      const TFieldDesc* field = FindFieldByNumber(design.Fields, number);
      // Where a primary key may be missing, an unknown number ends it instead of being an error,
      // and the fields before it are kept.
      if (!field && !gap && may_end_early) break;
      if (!field || gap) Raise(ENGINE_INVALIDIDXDESC, std::to_string(number), index.Name);
      if (!is_fit(*field)) Raise(ENGINE_SEARCHCOLREQD, field->Name, index.Name);
      size += GetFieldKeySize(*field) + 1;
    }
    std::fill(numbers.begin() + static_cast<std::ptrdiff_t>(count), numbers.end(), std::uint16_t{0});
    std::fill(index.FieldDescending.begin() + static_cast<std::ptrdiff_t>(count), index.FieldDescending.end(), false);
    index.FieldCount = static_cast<std::uint8_t>(count);
    // Pages and marks that came with the description belong to some other index file, and must not
    // get into the new one.
    index.RootPage = index.FreePage = index.DataRootPage = 0;
    index.Rebuild = index.Remove = index.NoKeyCounts = index.Temporary = false;
    return size;
  };
  const auto check = [&](TIndexDesc& index, bool primary) {
    const bool may_be_empty = primary && design.AllowNoPrimaryKey;
    const int size = check_fields(index, may_be_empty, [](const TFieldDesc& field) { return !field.IsBlob(); });
    if (size > MaxKeySize || (size == 0 && !may_be_empty)) Raise(ENGINE_INVALIDKEY, {}, index.Name);
    // An index that is not unique has the record's identity at the end of its keys. A string with
    // 7 key bytes gives 7 + 1 + 4 = 12. MakeKeyInfo refuses a description whose KeySize is not
    // this sum.
    index.KeySize = static_cast<std::uint16_t>(size + (index.Unique ? 0 : 4));
  };

  design.Primary.Name.clear();
  design.Primary.Unique = true;
  check(design.Primary, true);
  for (TIndexDesc& index : design.Secondary) {
    index.Name = TrimmedName(index.Name);
    if (index.Name.empty() || !IsIdentStartChar(index.Name[0])) Raise(ENGINE_INVALIDINDEXNAME, {}, index.Name);
    // Later names are not trimmed or cut yet. A clash that shows only after cutting is found when
    // the later index has its turn.
    for (const TIndexDesc& other : design.Secondary)
      if (&other != &index && SameText(Trim(other.Name), index.Name)) Raise(ENGINE_INDEXEXISTS, {}, index.Name);
    check(index, false);
  }
  design.Text.Name = "Sys Text";
  design.Text.Compression = ecFull;
  // The size is ignored, so a text index without fields is accepted; its key size is fixed.
  check_fields(design.Text, false, [](const TFieldDesc& field) { return field.Type == eftString || field.IsMemo(); });
  design.Text.KeySize = TextKeySize;
}

void TDataCursor::CheckNewIndex(TIndexDesc& desc) const {
  // A temporary index can be made on a table that is shared or cannot be written.
  if (!desc.Temporary) CheckExclusive();
  if (!desc.Temporary) CheckWritable();
  int size = 0;
  desc.FieldCount = 0;
  for (const int number : desc.FieldNumbers) {
    if (number == 0) break;
    const TFieldDesc* field = FindTableFieldByNumber(number);
    if (!field) Raise(ENGINE_INVALIDIDXDESC, std::to_string(number), desc.Name);
    size += GetFieldKeySize(*field) + 1;
    ++desc.FieldCount;
  }
  if (size == 0 || size > MaxKeySize) Raise(ENGINE_INVALIDKEY, {}, desc.Name);
  desc.KeySize = static_cast<std::uint16_t>(size + (desc.Unique ? 0 : 4));
  desc.NoKeyCounts = false;  // positions are counted by them
}
