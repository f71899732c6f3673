// After a list, the riders or the visits were lost: what other tables still refer to gets a row again. Else the next
// new name would take over the number, and with it somebody's results or diary.
#include <algorithm>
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

// A damaged disk may leave rows without a rider or a day, which no window would show. They go to a rider of their own,
// and to days on which nobody has written anything.
void AdoptRows(const std::vector<TmeEngineTable*>& tables, int last_rider) {
  std::vector<std::pair<TmeEngineTable*, TBookmark>> rows;
  const auto has_day = [](const TmeEngineTable& table) {
    const TField* date = table.FindField("Date");
    return !date || !date->Value().IsNull();
  };
  for (TmeEngineTable* table : tables) {
    ForEachStored(*table, [&] {
      const int rider = NumberOf(*table, "UserNum");
      last_rider = std::max(last_rider, rider);
      if (rider <= 0 || !has_day(*table)) rows.emplace_back(table, table->Bookmark());
    });
  }
  for (TDateTime day = EncodeDate(1900, 1, 1); const auto& [table, row] : rows) {
    table->GotoBookmark(row);
    const int rider = NumberOf(*table, "UserNum");
    int owner = rider > 0 ? rider : last_rider + 1;
    const bool dated = has_day(*table);
    const auto has_row = [&](const TVariant& date) {
      return !table->Lookup("UserNum;Date", {owner, date}, "UserNum").empty();
    };
    while (!dated && has_row(TVariant::OfDate(day))) ++day;
    // Where a rider has one row a day, those of one day were several riders'.
    if (const TField* date = table->FindField("Date"); date && table->Handle()->GetIndexDesc(0).FieldCount == 2)
      while (dated && rider <= 0 && has_row(date->Value())) ++owner;
    table->Edit();
    table->FieldByName("UserNum").SetAsInteger(owner);
    if (!dated) table->FieldByName("Date").SetAsDateTime(day++);
    table->Post();
  }
}

// What stood in a damaged sector may be any amount, and nobody can change or add up such a row. Nor is there a
// reference below nothing.
void ClearImpossibleNumbers(TmeEngineTable& table) {
  const auto is_possible = [](const TField* field) {
    if (field->IsNull()) return true;
    if (field->DataType() == ftInteger) return field->FieldName() == "UserNum" || field->AsInteger() >= 0;  // AdoptRows
    const bool amount = field->DataType() == ftFloat || field->DataType() == ftCurrency;
    return !amount || std::abs(field->AsFloat()) < 1e12;  // twelve digits can be typed; not-a-number is none
  };
  std::vector<TBookmark> rows;
  ForEachStored(table, [&] {
    if (!std::ranges::all_of(table.Fields(), is_possible)) rows.push_back(table.Bookmark());
  });
  for (const TBookmark& row : rows) {
    table.GotoBookmark(row);
    table.Edit();
    for (TField* field : table.Fields())
      if (!is_possible(field)) field->Clear();
    table.Post();
  }
}

}  // namespace

static std::string FreeName(TmeEngineTable& list, const std::string& kind, int number) {
  const std::string plain = kind + " " + std::to_string(number), field = list.Fields()[0]->FieldName();
  std::string free = plain;
  for (int i = 2; !list.Lookup(field, {free}, field).empty(); ++i) free = plain + " (" + std::to_string(i) + ")";
  return free;
}

bool NameLostRow(TmeEngineTable& list, const std::string& kind) {
  TField& name = *list.Fields()[0];
  if (list.IsEmpty() || !name.IsNull()) return false;
  const std::string free = FreeName(list, kind, static_cast<int>(list.Fields()[1]->AsInteger()));
  list.Edit();
  name.SetAsString(free);
  list.Post();
  return true;
}

void InsertNumbered(TmeEngineTable& list, int number, const std::string& kind, const std::function<void()>& fill) {
  TField &name = *list.Fields()[0], &number_field = *list.Fields()[1];
  const std::string free = FreeName(list, kind, number);
  list.Handle()->SetSuppressAutoInc(true);
  struct TNumbering {
    TDataCursor& List;
    ~TNumbering() { List.SetSuppressAutoInc(false); }
  } const numbering{*list.Handle()};
  list.Append();
  name.SetAsString(free);
  number_field.SetAsInteger(number);
  fill();
  list.Post();
}

void MendShow(TmeEngineTable& visits, TmeEngineTable& rows, int last_show) {
  const auto mend = [=](TmeEngineTable& wrong, const TmeEngineTable& right) {
    const int show = NumberOf(wrong, "ShowNum"), other = NumberOf(right, "ShowNum");
    if ((show > 0 && show <= last_show) || other <= 0 || other == show) return;
    wrong.Edit();
    wrong.FieldByName("ShowNum").SetAsInteger(other);
    wrong.Post();
  };
  mend(rows, visits);
  mend(visits, rows);
}

std::vector<std::string> TBook::MissingTables() const {
  std::vector<std::string> missing;
  for (const TmeEngineTable* table : Tables())
    if (!FileExists(IncludeTrailingSeparator(folder_) + table->TableName() + ".DAT"))
      missing.push_back(table->TableName());
  return missing.size() < Tables().size() ? missing : std::vector<std::string>();
}

// An older copy of a whole table lacks what was added last, and the next new rider or horse would take its place in all
// that refers to it. The last rows tell most of it; to look at all would take too long.
bool TBook::NewestAreMissing() const {
  const std::set<int> writing = RidersWithUnsavedEntries(folder_);
  int last_rider = writing.empty() ? 0 : *writing.rbegin();
  TUseChanges uses;
  for (TmeEngineTable* table : {JournalTable, PhotoTable, UserShowTable, ResultsTable, UserCostsTable}) {
    table->Last();
    if (table->IsEmpty()) continue;
    last_rider = std::max(last_rider, NumberOf(*table, "UserNum"));
    uses.AddRow(*table, 1);
  }
  return last_rider > UserTable->LastAutoIncValue() || uses.AreAhead(*this) ||
         (!ResultsTable->IsEmpty() && !UserShowTable->FindKey(ResultsTable->FieldValues("UserNum;Date")));
}

void TBook::RestoreLostRows() {
  Change([&] {
    for (TmeEngineTable* table : {ResultsTable, UserShowTable, UserCostsTable}) ClearImpossibleNumbers(*table);
    AdoptRows({JournalTable, PhotoTable, UserShowTable, ResultsTable, UserCostsTable}, UserTable->LastAutoIncValue());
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
  const int last_show = ShowTable->LastAutoIncValue();
  const auto restore = [&](TmeEngineTable& table, bool lost_ones) {
    ForEachStored(table, [&] {
      const TVariants visit = table.FieldValues("UserNum;Date;ShowNum");
      if (UserShowTable->FindKey({visit[0], visit[1]})) return MendShow(*UserShowTable, table, last_show);
      if (!lost_ones) return;
      UserShowTable->Append();
      UserShowTable->SetFieldValues("UserNum;Date;ShowNum;OneJudgePerClass", {visit[0], visit[1], visit[2], true});
      UserShowTable->Post();
    });
  };
  UserShowTable->CancelRange();
  // Older versions kept the costs of deleted visits, and sometimes results (DeleteLeftovers).
  const bool old = KeptLeftovers();
  restore(*ResultsTable, !old || FileExists(RepairMark()) || UserShowTable->IsEmpty());
  restore(*UserCostsTable, !old);
}

void TBook::RestoreUsers() {
  std::set<int> riders = RidersWithUnsavedEntries(folder_);
  for (TmeEngineTable* table : {JournalTable, PhotoTable, UserShowTable})
    ForEachStored(*table, [&] { riders.insert(NumberOf(*table, "UserNum")); });
  for (UserTable->First(); NameLostRow(*UserTable, "Rider"); UserTable->First()) restored_rows_ = true;
  ForEachStored(*UserTable, [&] { riders.erase(UserNum()); });
  for (const int rider : riders) {
    if (rider <= 0) continue;
    InsertNumbered(*UserTable, rider, "Rider", [&] { UserTableWantPassword->SetAsBoolean(false); });
    restored_rows_ = true;
  }
}
