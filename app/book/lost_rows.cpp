// After a list, the riders or the visits were lost: what other tables still refer to gets a row again. Else the next
// new name would take over the number, and with it somebody's results or diary.
#include <set>

#include "app/book/use_counters.h"
#include "platform/core/files.h"
#include "platform/core/text.h"

namespace {

int NumberOf(const TDataSet& row, const char* field) { return static_cast<int>(row.FieldByName(field).AsInteger()); }

template <class F>
void ForEachStored(TmeEngineTable& table, F visit) {
  table.CancelRange();
  for (table.First(); !table.Eof(); table.Next()) visit();
}

// Entries that are not in the book yet lie in files called "Unsaved-", the rider's number, "-" and more.
std::set<int> RidersWithUnsavedEntries(const std::string& folder) {
  std::set<int> riders;
  for (const TFolderEntry& entry : ListFolder(folder))
    if (const auto parts = Split(entry.Name, '-'); parts.size() > 2 && parts[0] == "Unsaved")
      if (const int number = std::atoi(std::string(parts[1]).c_str()); number > 0) riders.insert(number);
  return riders;
}

}  // namespace

void InsertNumbered(TmeEngineTable& list, int number, const std::string& kind, const std::function<void()>& fill) {
  TField &name = *list.Fields()[0], &number_field = *list.Fields()[1];
  const std::string plain = kind + " " + std::to_string(number);
  std::string free = plain;
  for (int i = 2; !list.Lookup(name.FieldName(), {free}, name.FieldName()).empty(); ++i)
    free = plain + " (" + std::to_string(i) + ")";
  list.Handle()->SetSuppressAutoInc(true);
  struct TNumbering {
    TDataCursor& list;
    ~TNumbering() { list.SetSuppressAutoInc(false); }
  } const numbering{*list.Handle()};
  list.Append();
  name.SetAsString(free);
  number_field.SetAsInteger(number);
  fill();
  list.Post();
}

bool TBook::SomeTablesAreMissing() const {
  const std::vector<TmeEngineTable*> tables = Tables();
  const auto is_there = [&](const TmeEngineTable* table) {
    return FileExists(IncludeTrailingSeparator(folder_) + table->TableName() + ".DAT");
  };
  const auto there = std::count_if(tables.begin(), tables.end(), is_there);
  return there > 0 && there < std::ssize(tables);
}

void TBook::RestoreLostRows() {
  Change([&] {
    RestoreVisits();
    RestoreUsers();
    TUseChanges uses;
    for (TmeEngineTable* table : {ResultsTable, UserShowTable, UserCostsTable})
      ForEachStored(*table, [&] { uses.AddRow(*table, 1); });
    restored_rows_ |= uses.Restore(*this);
  });
}

// A visit that still has results.
void TBook::RestoreVisits() {
  const auto restore = [&](TmeEngineTable& table) {
    ForEachStored(table, [&] {
      const TVariants visit = table.FieldValues("UserNum;Date;ShowNum");
      if (UserShowTable->FindKey({visit[0], visit[1]})) return;
      UserShowTable->Append();
      UserShowTable->SetFieldValues("UserNum;Date;ShowNum;OneJudgePerClass", {visit[0], visit[1], visit[2], true});
      UserShowTable->Post();
    });
  };
  UserShowTable->CancelRange();
  // Older versions kept the costs of deleted visits, and sometimes results (DeleteLeftovers).
  const bool old = old_versions_.contains(UserTable);
  if (!old || FileExists(RepairMark()) || UserShowTable->IsEmpty()) restore(*ResultsTable);
  if (!old) restore(*UserCostsTable);
}

void TBook::RestoreUsers() {
  std::set<int> riders = RidersWithUnsavedEntries(folder_);
  for (TmeEngineTable* table : {JournalTable, PhotoTable, UserShowTable})
    ForEachStored(*table, [&] { riders.insert(NumberOf(*table, "UserNum")); });
  ForEachStored(*UserTable, [&] { riders.erase(UserNum()); });
  for (const int rider : riders) {
    if (rider <= 0) continue;
    InsertNumbered(*UserTable, rider, "Rider", [&] { UserTableWantPassword->SetAsBoolean(false); });
    restored_rows_ = true;
  }
}
