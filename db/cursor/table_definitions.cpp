#include "db/cursor/local_cursor.h"
#include "db/cursor/whole_table.h"
#include "db/values/text_helpers.h"

namespace {

// Stands for the cursor that writes pages of a table that is still being made, and which no cursor can open.
struct TMaker final : TStorageCursor {
  int GetIndexNo() const override { return TextIndex; }
  int CompareKeys(const std::uint8_t*, const std::uint8_t*, int) const override { return 0; }
  bool ReadLock() override { return false; }
  int CountAdjacentRecords(bool, int) override { return 1; }
  void DoRepairLog(const std::string&) override {}
};

}  // namespace

// --- Tables --------------------------------------------------------------------------------------------------------

// Deleting or renaming a scrambled table takes its password. A file that is too short for a header has none.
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
  TDataTable::TComplete complete;
  if (!temporary_ || !usual)  // a table without parameters has the usual ones
    complete = [&](TDataTable& table) {
      if (design.LastAutoInc > 0) table.Data().SetLastAutoInc(design.LastAutoInc);
      TMaker maker;
      const TTableProperties& properties = design.Properties;
      const TTextIndexParams params = GetDefaultTextIndexParams(properties.LanguageID, properties.SortID);
      WriteTextIndexPages(table.Index(), maker, TextIndexParamsOf(design, params));
    };
  directory_->CreateTable(table_name_, {.InMemory = in_memory_, .Temporary = temporary_}, design, complete);
}

TTextIndexParams TLocalCursor::TextIndexParamsOf(const TTableDesign& design, TTextIndexParams params) {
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
  SetTextIndexParams(text_params_);  // the emptied index file gets them again when the cursor closes
  ShowAnew();
}

void TLocalCursor::SortRecords(const TRecordSort& sort) {
  CheckExclusive();
  if (GetIndexCount() > 0 || !HasInternalPrimaryIndex()) return;
  const int before = GetPhysicalRecordCount();
  // The sort numbers the identities from 1. Where they were numbered so before, "Sys Deleted" keeps its keys.
  const bool numbered = table_->Index().GetRecordCount() == before && GetLastAutoInc() == before && !suppress_auto_inc_;
  const int count = table_->Data().SortRecords(sort);
  if (!numbered || count != before) {
    table_->EmptyIndexFile();
    RebuildSystemIndex();
  }
  FlushBuffers(false, {.DataHeader = true, .IndexHeader = true});
  ShowAnew();
}
