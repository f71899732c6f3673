// After a repair, whatever a row refers to has a row again. Else the next new horse or rider would get the number of a
// lost one, and with it somebody's results or diary.
#include "app/book/references.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

#include "app/book/rows.h"
#include "platform/core/files.h"
#include "platform/core/text.h"

namespace {

// --- Names -----------------------------------------------------------------------------------------------------------

std::string FreeName(TmeEngineTable& list, const std::string& kind, int number) {
  const std::string plain = kind + " " + std::to_string(number), field = list.Fields()[0]->FieldName();
  std::string name = plain;
  for (int n = 2; !list.Lookup(field, {name}, field).empty(); ++n) name = plain + " (" + std::to_string(n) + ")";
  return name;
}

// Each of these numbers gets a row, and each row a name: what was lost is called "Horse 7". False: nothing was.
bool RestoreNames(TmeEngineTable& list, const std::string& kind, std::set<int> numbers) {
  TField &name = *list.Fields()[0], &number = *list.Fields()[1];
  bool restored = false;
  ForEachRow(list, [&] {
    const auto row = static_cast<int>(number.AsInteger());
    numbers.erase(row);
    if (!name.IsNull()) return;
    const std::string free = FreeName(list, kind, row);
    list.Edit();
    name.SetAsString(free);
    list.Post();
    restored = true;
  });
  const TOwnNumbers own_numbers(list);
  for (const int lost : numbers) {
    const std::string free = FreeName(list, kind, lost);
    list.Append();
    name.SetAsString(free);
    number.SetAsInteger(lost);
    if (TField* can_delete = list.FindField("CanDelete")) can_delete->SetAsBoolean(true);
    if (TField* wants_password = list.FindField("WantPassword")) wants_password->SetAsBoolean(false);
    list.Post();
  }
  return restored || !numbers.empty();
}

// Pages and visits that are not stored yet wait in files, which may be all that a rider has.
std::set<int> RidersWithUnsavedWork(const std::string& folder) {
  std::set<int> riders;
  for (const TFolderEntry& file : ListFolder(folder))
    if (BeginsWith(file.Name, TBook::UnsavedWork))
      if (const int rider = std::atoi(file.Name.c_str() + TBook::UnsavedWork.size()); rider > 0) riders.insert(rider);
  return riders;
}

// --- Rows ------------------------------------------------------------------------------------------------------------

// An amount that a damaged disk has left: it has more digits than one can type, and no window could add it up.
bool IsNoAmount(const TField* field) {
  const bool is_amount = field->DataType() == ftFloat || field->DataType() == ftCurrency;
  return is_amount && field->FieldKind() == fkData && !(std::abs(field->AsFloat()) < 1e12);  // nor is what is no number
}

// False: there is none.
bool ClearNoAmounts(TmeEngineTable& row) {
  if (std::ranges::none_of(row.Fields(), IsNoAmount)) return false;
  row.Edit();
  for (TField* field : row.Fields())
    if (IsNoAmount(field)) field->Clear();
  row.Post();
  return true;
}

// Where a damaged place began within a row, only the row's number is left, and maybe its rider. That is no page, and no
// visit. False: there is more.
bool DeleteRemains(TmeEngineTable& row) {
  const auto is_left = [](const TField* field) {  // a damaged day may be in no calendar
    return field->DataType() != ftAutoInc && field->FieldName() != "UserNum" && !field->AsString().empty();
  };
  if (std::ranges::any_of(row.Fields(), is_left)) return false;
  row.Delete();
  return true;
}

// --- What refers to what ---------------------------------------------------------------------------------------------

class TRestoring {
 public:
  TRestoring(TBook& book, const std::vector<TmeEngineTable*>& tables) : book_(book), tables_(tables) {}

  void RestoreRiders(std::set<int> riders);  // these, and all whose rows there are
  void RestoreVisits();                      // those of results and costs
  void RestoreLists();                       // with all counters
  bool NamesWereLost() const { return names_were_lost_; }

 private:
  void AdoptStray(TmeEngineTable& row);
  int UnknownRider();
  void MendShow(TmeEngineTable& row);

  TBook& book_;
  const std::vector<TmeEngineTable*> tables_;  // whose rows belong to riders
  bool names_were_lost_ = false;
};

void TRestoring::RestoreRiders(std::set<int> riders) {
  for (TmeEngineTable* table : tables_) ForEachRow(*table, [&] { riders.insert(NumberOf(*table, "UserNum")); });
  riders.erase(riders.begin(), riders.upper_bound(0));  // of rows without a rider
  names_were_lost_ |= RestoreNames(*book_.UserTable, "Rider", riders);
  for (TmeEngineTable* table : tables_) ForEachRow(*table, [&] { AdoptStray(*table); });
}

// No window would show a row that has lost its rider or its day.
void TRestoring::AdoptStray(TmeEngineTable& row) {
  const int rider = NumberOf(row, "UserNum");
  TField* const date = row.FindField("Date");
  const bool has_day = !date || !date->AsString().empty();  // a damaged one may be in no calendar
  if (rider > 0 && has_day) return;
  const int owner = rider > 0 ? rider : UnknownRider();
  // Nobody has been to a show in 1900. The day must be free, for a rider has one page and one visit a day.
  TDateTime day = date && has_day ? date->AsDateTime() : EncodeDate(1900, 1, 1);
  while (date && !row.Lookup("UserNum;Date", {owner, TVariant::OfDate(day)}, "UserNum").empty()) ++day;
  row.Edit();
  row.FieldByName("UserNum").SetAsInteger(owner);
  if (date) date->SetAsDateTime(day);
  row.Post();
}

int TRestoring::UnknownRider() {
  constexpr const char* name = "Unknown Rider";
  if (!book_.UserTable->FindKey({name})) {
    book_.UserTable->Append();
    book_.UserTableUser->SetAsString(name);
    book_.UserTableWantPassword->SetAsBoolean(false);
    book_.UserTable->Post();
    names_were_lost_ = true;
  }
  return NumberOf(*book_.UserTable, "UserNum");
}

void TRestoring::RestoreVisits() {
  TmeEngineTable& visits = *book_.UserShowTable;
  for (TmeEngineTable* table : {book_.ResultsTable, book_.UserCostsTable})
    ForEachRow(*table, [&] {
      const TVariants visit = table->FieldValues("UserNum;Date;ShowNum");
      if (visits.FindKey({visit[0], visit[1]})) return MendShow(*table);
      visits.Append();
      visits.SetFieldValues("UserNum;Date;ShowNum;OneJudgePerClass", {visit[0], visit[1], visit[2], true});
      visits.Post();
    });
}

// Where a row and its visit name different shows, and one of these is not listed, that number is damaged.
void TRestoring::MendShow(TmeEngineTable& row) {
  const auto is_listed = [&](const TmeEngineTable& table) {
    return book_.ShowTable->FindKey({table.FieldByName("ShowNum").Value()});
  };
  TmeEngineTable& visit = *book_.UserShowTable;
  if (is_listed(row) == is_listed(visit)) return;
  TmeEngineTable &wrong = is_listed(row) ? visit : row, &right = is_listed(row) ? row : visit;
  wrong.Edit();
  wrong.FieldByName("ShowNum").Assign(right.FieldByName("ShowNum"));
  wrong.Post();
}

void TRestoring::RestoreLists() {
  std::map<const TSharedList*, std::map<int, int>> uses;  // how often each number is used
  for (TmeEngineTable* table : tables_)
    ForEachRow(*table, [&] {
      ForEachUse(book_, *table, [&](const TSharedList& list, const TField& field) {
        ++uses[&list][static_cast<int>(field.AsInteger())];
      });
    });
  for (const TSharedList& list : SharedLists) {
    TmeEngineTable& table = *(book_.*list.Table);
    std::map<int, int>& counts = uses[&list];
    const auto numbers = std::views::keys(counts);
    names_were_lost_ |= RestoreNames(table, list.Kind, {numbers.begin(), numbers.end()});
    ForEachRow(table, [&] {
      const int count = counts[static_cast<int>(table.Fields()[1]->AsInteger())];
      if (NumberOf(table, "UsedNum") == count) return;
      table.Edit();
      table.FieldByName("UsedNum").SetAsInteger(count);
      table.Post();
    });
  }
}

}  // namespace

void TBook::RestoreReferences(bool is_repaired) {
  Change([&] {
    const std::vector<TmeEngineTable*> tables = TablesOfUsers();
    for (TmeEngineTable* table : tables) {
      table->CancelRange();
      bool is_cut = false;
      ForEachRow(*table, [&] { is_cut |= (is_repaired && DeleteRemains(*table)) || ClearNoAmounts(*table); });
      if (is_cut && !is_repaired) RaiseTableError(ENGINE_FILECORRUPT, table->TableName(), folder_);
      if (is_cut && !std::ranges::count(cut_tables_, table->TableName())) cut_tables_.push_back(table->TableName());
    }
    ShowTable->CancelRange();
    TRestoring restoring(*this, tables);
    restoring.RestoreRiders(RidersWithUnsavedWork(folder_));
    restoring.RestoreVisits();
    restoring.RestoreLists();
    restored_names_ |= restoring.NamesWereLost();
  });
}
