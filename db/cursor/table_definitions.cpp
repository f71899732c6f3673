#include <algorithm>

#include "db/cursor/data_cursor.h"
#include "db/storage/collation.h"
#include "db/storage/text_helpers.h"
#include "db/storage/value_text.h"
#include "platform/core/text.h"

namespace {

constexpr int DefaultBlobBlockSize = 512;
constexpr int TextKeySize = 68;

bool IsSized(EngineFieldType type) { return type == eftString || type == eftBytes || type == eftVarBytes; }

bool IsKnownType(EngineFieldType type) { return (type >= eftString && type <= eftVarBytes) || type == eftInt64; }

std::string TrimmedName(const std::string& name) {
  return std::string(Trim(std::string(Trim(name)).substr(0, MaxFieldName)));
}

const TFieldDesc* FindByNumber(const std::vector<TFieldDesc>& fields, int number) {
  const auto found = std::find_if(fields.begin(), fields.end(), [&](const auto& f) { return f.Number == number; });
  return found == fields.end() ? nullptr : &*found;
}

}  // namespace

// --- What a definition must be -------------------------------------------------------------------------------------

void TDataCursor::CheckTableParams(TTableDesign& design) {
  TTableProperties& properties = design.Properties;
  const std::size_t password = Trim(properties.Password).size();
  if (properties.Encrypted && (password == 0 || properties.Password.size() > MaxPassword))
    Raise(ENGINE_INVALIDPASSWORD);
  if (!IsLocaleInstalled(MakeLocaleId(properties.LanguageID, properties.SortID))) Raise(ENGINE_CANNOTLOADLDDRV);
  if (design.Fields.size() > MaxFields || design.LastAutoInc < -1) Raise(ENGINE_FLDLIMIT);
  if (design.Secondary.size() > MaxSecondaryIndexes) Raise(ENGINE_INDEXLIMIT);
  if (properties.BlobBlockSize == 0) properties.BlobBlockSize = DefaultBlobBlockSize;
  if (properties.BlobBlockSize < LeastBlockSize) Raise(ENGINE_BLOBLIMIT);
  CheckFieldDefs(design.Fields, false, true);
  CheckIndexDefs(design);
}

void TDataCursor::CheckFieldDefs(std::span<TFieldDesc> fields, bool allow_computed, bool assign_offsets) {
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
    field.Offset = static_cast<std::uint16_t>(field.IsAutoInc() ? AutoIncOffset : offset);
    if (!field.IsAutoInc()) offset += field.DataSize + 1;
    if (offset > MaxRecordSize) Raise(ENGINE_RECTOOBIG);
  }
}

void TDataCursor::CheckIndexDefs(TTableDesign& design) {
  if (design.Secondary.size() > MaxSecondaryIndexes) Raise(ENGINE_INDEXLIMIT);

  // Completes the key fields of an index; the size of their segments.
  const auto check_fields = [&](TIndexDesc& index, bool may_end_early, const auto& is_fit) {
    auto& numbers = index.FieldNumbers;
    int size = 0;
    std::size_t count = 0;
    for (; count < numbers.size(); ++count) {
      const int number = numbers[count];
      const bool gap = number == 0 && count + 1 < numbers.size() && numbers[count + 1] != 0;
      if (number == 0 && !gap) break;
      const TFieldDesc* field = FindByNumber(design.Fields, number);
      if (!field && !gap && may_end_early) break;
      if (!field || gap) Raise(ENGINE_INVALIDIDXDESC, std::to_string(number), index.Name);
      if (!is_fit(*field)) Raise(ENGINE_SEARCHCOLREQD, field->Name, index.Name);
      size += GetFieldKeySize(*field) + 1;
    }
    std::fill(numbers.begin() + static_cast<std::ptrdiff_t>(count), numbers.end(), std::uint16_t{0});
    std::fill(index.FieldDescending.begin() + static_cast<std::ptrdiff_t>(count), index.FieldDescending.end(), false);
    index.FieldCount = static_cast<std::uint8_t>(count);
    index.RootPage = index.FreePage = index.DataRootPage = 0;
    index.Rebuild = index.Remove = index.NoKeyCounts = index.Temporary = false;
    return size;
  };
  const auto check = [&](TIndexDesc& index, bool primary) {
    const bool may_be_empty = primary && design.AllowNoPrimaryKey;
    const int size = check_fields(index, may_be_empty, [](const TFieldDesc& field) { return !field.IsBlob(); });
    if (size > MaxKeySize || (size == 0 && !may_be_empty)) Raise(ENGINE_INVALIDKEY, {}, index.Name);
    index.KeySize = static_cast<std::uint16_t>(size + (index.Unique ? 0 : 4));
  };

  design.Primary.Name.clear();
  design.Primary.Unique = true;
  check(design.Primary, true);
  for (TIndexDesc& index : design.Secondary) {
    index.Name = TrimmedName(index.Name);
    if (index.Name.empty() || !IsIdentStartChar(index.Name[0])) Raise(ENGINE_INVALIDINDEXNAME, {}, index.Name);
    for (const TIndexDesc& other : design.Secondary)
      if (&other != &index && SameText(Trim(other.Name), index.Name)) Raise(ENGINE_INDEXEXISTS, {}, index.Name);
    check(index, false);
  }
  check_fields(design.Text, false, [](const TFieldDesc& field) { return field.Type == eftString || field.IsMemo(); });
  design.Text.KeySize = TextKeySize;
}

// --- Tables --------------------------------------------------------------------------------------------------------

// Whoever deletes, renames or replaces a scrambled table must know its password. A file without a header has none.
void TDataCursor::CheckPassword() {
  try {
    GetDataHeader();
  } catch (const EEngineError& error) {
    if (error.ErrorCode != ENGINE_READERR) throw;
  }
}

void TDataCursor::CreateTable(const TTableDesign& given, bool overwrite) {
  CheckClosed();
  CheckExclusive();
  CheckWritable();
  TTableDesign design = given;
  design.LastAutoInc = 0;
  CheckTableParams(design);
  if (!overwrite && directory_->TableExists(table_name_, in_memory_)) Raise(ENGINE_TABLEEXISTS);

  const bool usual = !design.StopWords && design.SpaceChars.IsEmpty() && design.IncludeChars.IsEmpty();
  TDataDirectory::TComplete complete;
  if (!temporary_ || !usual)  // no parameters stand for the usual ones
    complete = [&](TDataTable& table) {
      if (given.LastAutoInc > 0) table.Data().SetLastAutoInc(given.LastAutoInc);
      WriteNewTextIndexParams(table, design);
    };
  directory_->CreateTable(table_name_, {.InMemory = in_memory_, .Temporary = temporary_}, design, complete);
}

TTextIndexParams TDataCursor::TextIndexParamsOf(const TTableDesign& design, TTextIndexParams params) const {
  const TTableProperties& properties = design.Properties;
  TLanguageStringList words(properties.LanguageID, properties.SortID);
  if (design.StopWords) {
    for (const std::string& word : *design.StopWords) words.Add(word);
  } else {
    for (int i = 0; i < params.StopWords.Count(); ++i) words.Add(params.StopWords[i]);
  }
  params.StopWords = std::move(words);
  if (!design.SpaceChars.IsEmpty()) params.SpaceChars = design.SpaceChars;
  if (!design.IncludeChars.IsEmpty()) params.IncludeChars = design.IncludeChars;
  return params;
}

// Into a table that is being made, which no cursor can open yet.
void TDataCursor::WriteNewTextIndexParams(TDataTable& table, const TTableDesign& design) {
  struct TAttached {
    explicit TAttached(TDataCursor& c, TDataTable& t) : cursor(c) {
      cursor.table_ = &t;
      cursor.shared_ = TSharedTable::Of(t);
      cursor.maintenance_ = true;
      cursor.StoreChangeCounts();
    }
    ~TAttached() {
      cursor.table_ = nullptr;
      cursor.shared_.reset();
      cursor.key_ = nullptr;
      cursor.index_no_ = RecordOrder;
      cursor.maintenance_ = cursor.text_params_loaded_ = cursor.text_params_changed_ = false;
      cursor.text_params_ = TTextIndexParams();
    }
    TDataCursor& cursor;
  } const attached(*this, table);
  const TTableProperties& properties = design.Properties;
  SetTextIndexParams(TextIndexParamsOf(design, GetDefaultTextIndexParams(properties.LanguageID, properties.SortID)));
  WriteTextIndexParams();
}

void TDataCursor::DeleteTable() {
  CheckClosed();
  CheckPassword();
  directory_->DeleteTable(table_name_, in_memory_);
}

void TDataCursor::RenameTable(const std::string& new_name) {
  CheckClosed();
  CheckPassword();
  directory_->RenameTable(table_name_, new_name, false, in_memory_);
}

void TDataCursor::RenameToBackup() {
  CheckClosed();
  directory_->RenameTable(table_name_, table_name_, true, in_memory_);
}

void TDataCursor::EmptyTable() {
  CheckExclusive();
  CheckWritable();
  LoadTextIndexParams();
  edited_.clear();
  FreeAllBlobs(true);
  table_->EmptyTable();
  SetTextIndexParams(text_params_);  // they were in the index file: back they go when the cursor closes
  ShowAnew();
}

void TDataCursor::SortRecords(const TRecordSort& sort) {
  CheckExclusive();
  if (GetIndexCount() > 0 || !HasInternalPrimaryIndex()) return;
  const int before = GetPhysicalRecordCount();
  // Records that came one after the other, none deleted, have the numbers that the sort gives them.
  const bool numbered = table_->Index().GetRecordCount() == before && GetLastAutoInc() == before && !suppress_auto_inc_;
  const int count = table_->Data().SortRecords(sort);
  if (!numbered || count != before) {
    table_->EmptyIndexFile();
    RebuildSystemIndex();
  }
  FlushBuffers(false, {.DataHeader = true, .IndexHeader = true});
  ShowAnew();
}

// All records are others, or elsewhere.
void TDataCursor::ShowAnew() {
  const TReading reading(*this);
  SelectIndex(index_no_);
  StoreChangeCounts();
  UpdateFilterState();
  RecalcBounds();
  SetToBegin();
}
