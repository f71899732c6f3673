#include "db/cursor/local_cursor.h"
#include "db/cursor/whole_table.h"
#include "db/values/text_helpers.h"

// --- Tables --------------------------------------------------------------------------------------------------------

// Whoever deletes, renames or replaces a scrambled table must know its password. A file without a header has none.
void TLocalCursor::CheckPassword() {
  try {
    GetDataHeader();
  } catch (const EEngineError& error) {
    if (error.ErrorCode != ENGINE_READERR) throw;
  }
}

void TLocalCursor::CreateTable(const TTableDesign& given, bool overwrite) {
  const TTableDesign design = DesignToCreate(given);
  if (!overwrite && directory_->TableExists(table_name_, in_memory_)) Raise(ENGINE_TABLEEXISTS);

  const bool usual = !design.StopWords && design.SpaceChars.IsEmpty() && design.IncludeChars.IsEmpty();
  TLocalDirectory::TComplete complete;
  if (!temporary_ || !usual)  // no parameters stand for the usual ones
    complete = [&](TDataTable& table) {
      if (given.LastAutoInc > 0) table.Data().SetLastAutoInc(given.LastAutoInc);
      WriteNewTextIndexParams(table, design);
    };
  directory_->CreateTable(table_name_, {.InMemory = in_memory_, .Temporary = temporary_}, design, complete);
}

TTextIndexParams TLocalCursor::TextIndexParamsOf(const TTableDesign& design, TTextIndexParams params) const {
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
void TLocalCursor::WriteNewTextIndexParams(TDataTable& table, const TTableDesign& design) {
  struct TAttached {
    explicit TAttached(TLocalCursor& c, TDataTable& t) : Cursor(c) {
      Cursor.table_ = &t;
      Cursor.layout_ = LayoutOf(t);
      Cursor.shared_ = TSharedTable::Of(t);
      Cursor.maintenance_ = true;
      Cursor.StoreChangeCounts();
    }
    ~TAttached() {
      Cursor.table_ = nullptr;
      Cursor.layout_ = {};
      Cursor.shared_.reset();
      Cursor.key_ = nullptr;
      Cursor.index_no_ = RecordOrder;
      Cursor.maintenance_ = Cursor.text_params_loaded_ = Cursor.text_params_changed_ = false;
      Cursor.text_params_ = TTextIndexParams();
    }
    TLocalCursor& Cursor;
  } const attached(*this, table);
  const TTableProperties& properties = design.Properties;
  SetTextIndexParams(TextIndexParamsOf(design, GetDefaultTextIndexParams(properties.LanguageID, properties.SortID)));
  WriteTextIndexParams();
}

void TLocalCursor::DeleteTable() {
  CheckClosed();
  CheckPassword();
  directory_->DeleteTable(table_name_, in_memory_);
}

void TLocalCursor::RenameTable(const std::string& new_name) {
  CheckClosed();
  CheckPassword();
  directory_->RenameTable(table_name_, new_name, false, in_memory_);
}

void TLocalCursor::RenameToBackup() {
  CheckClosed();
  directory_->RenameTable(table_name_, table_name_, true, in_memory_);
}

void TLocalCursor::EmptyTable() {
  CheckExclusive();
  CheckWritable();
  LoadTextIndexParams();
  edited_.clear();
  FreeAllBlobs(true);
  table_->EmptyTable();
  SetTextIndexParams(text_params_);  // they were in the index file: back they go when the cursor closes
  ShowAnew();
}

void TLocalCursor::SortRecords(const TRecordSort& sort) {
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
void TLocalCursor::ShowAnew() {
  const TReading reading(*this);
  SelectIndex(index_no_);
  StoreChangeCounts();
  UpdateFilterState();
  RecalcBounds();
  SetToBegin();
}
