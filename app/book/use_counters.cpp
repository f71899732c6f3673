#include "app/book/use_counters.h"

#include <algorithm>

#include "app/book/rows.h"
#include "app/book/texts.h"
#include "platform/core/resources.h"

namespace {

void Adjust(TmeEngineTable& list, int delta) {
  list.Edit();
  TField& used = list.FieldByName("UsedNum");
  used.SetAsInteger(used.AsInteger() + delta);
  list.Post();
}

}  // namespace

void TBook::AdjustDudidUse(int delta) { Adjust(*HorsesTable, delta); }
void TBook::AdjustClassUse(int delta) { Adjust(*ClassTable, delta); }
void TBook::AdjustShowUse(int delta) { Adjust(*ShowTable, delta); }
void TBook::AdjustJudgeUse(int delta) { Adjust(*JudgesTable, delta); }
void TBook::AdjustPointSystemUse(int delta) { Adjust(*PointSystemsTable, delta); }
void TBook::AdjustCostCategoryUse(int delta) { Adjust(*CostCategoriesTable, delta); }

namespace {

// The shared lists and the riders, and what the fields that refer to them are called at the end: "JudgeNum",
// "JudgeNum2". Some may be left out: a class needs no judge.
constexpr struct {
  const char *Number, *Kind;
  TmeEngineTable* TBook::*Table;
  void (TBook::*AdjustUse)(int delta);
  bool MayBeMissing = false;
} Lists[] = {{"DudidNum", "Horse", &TBook::HorsesTable, &TBook::AdjustDudidUse},
             {"ClassNum", "Class", &TBook::ClassTable, &TBook::AdjustClassUse},
             {"JudgeNum", "Judge", &TBook::JudgesTable, &TBook::AdjustJudgeUse, true},
             {"ShowNum", "Show", &TBook::ShowTable, &TBook::AdjustShowUse},
             {"PointSystemNum", "Point System", &TBook::PointSystemsTable, &TBook::AdjustPointSystemUse},
             {"CostNum", "Cost", &TBook::CostCategoriesTable, &TBook::AdjustCostCategoryUse},
             {"UserNum", "Rider", &TBook::UserTable, nullptr}};

bool IsVisit(const TDataSet& row) { return !row.FindField("AutoInc"); }

// Calls `work` with each field that refers to a row of a list, and with the list's place in Lists. The show and the
// point system of a visit's results and costs are those of the visit.
template <class F>
void ForEachUse(const TDataSet& row, F work) {
  for (TField* field : row.Fields()) {
    const std::string& name = field->FieldName();
    const std::string_view plain = std::string_view(name).substr(0, name.find_last_not_of("0123456789") + 1);
    const auto* list = std::ranges::find_if(Lists, [&](const auto& one) { return plain.ends_with(one.Number); });
    if (list == std::end(Lists) || field->AsInteger() <= 0) continue;
    const bool is_of_visit = list->Table == &TBook::ShowTable || list->Table == &TBook::PointSystemsTable;
    if (!is_of_visit || IsVisit(row)) work(*field, static_cast<int>(list - Lists));
  }
}

}  // namespace

void TUseChanges::AddRow(const TDataSet& row, int delta) {
  ForEachUse(row, [&](const TField& field, int list) {
    changes_[{list, static_cast<int>(field.AsInteger())}] += delta;
  });
}

bool TUseChanges::Write(TBook& book) {
  book.ShowTable->CancelRange();
  for (const auto& [row, delta] : changes_) {
    const auto& list = Lists[row.first];
    TmeEngineTable& table = *(book.*list.Table);
    if (delta == 0 || !list.AdjustUse) continue;
    if (table.FindKey({row.second}))
      (book.*list.AdjustUse)(delta);
    else if (delta > 0)
      deleted_.insert(row);
  }
  return deleted_.empty();
}

std::string TUseChanges::TakeOutDeleted(TDataSet& row) const {
  std::string names;
  std::vector<TField*> needless;
  ForEachUse(row, [&](TField& field, int list) {
    if (!deleted_.contains({list, static_cast<int>(field.AsInteger())})) return;
    const std::string name = TBook::NameOfRow(row);
    names += (names.empty() ? "" : ", ") + (Lists[list].Kind + (name.empty() ? "" : " (" + name + ")"));
    if (Lists[list].MayBeMissing) needless.push_back(&field);
  });
  if (needless.empty()) return names;
  row.Edit();
  for (TField* field : needless) field->Clear();
  row.Post();
  return names;
}

namespace {

// While one lives, new rows get the numbers that are written into them.
struct TOwnNumbers {
  explicit TOwnNumbers(TDataCursor& table) : Table(table) { Table.SetSuppressAutoInc(true); }
  ~TOwnNumbers() { Table.SetSuppressAutoInc(false); }
  TDataCursor& Table;
};

}  // namespace

bool TUseChanges::Restore(TBook& book) const {
  book.ShowTable->CancelRange();
  auto missing = changes_;
  bool restored = false;
  for (int i = 0; i < static_cast<int>(std::size(Lists)); ++i) {
    TmeEngineTable& table = *(book.*Lists[i].Table);
    TField &name = *table.Fields()[0], &number = *table.Fields()[1];
    TField* const counter = table.FindField("UsedNum");
    const auto free_name = [&](int row) {
      const std::string plain = Lists[i].Kind + (" " + std::to_string(row));
      std::string free = plain;
      for (int n = 2; !table.Lookup(name.FieldName(), {free}, name.FieldName()).empty(); ++n)
        free = plain + " (" + std::to_string(n) + ")";
      restored = true;
      return free;
    };
    ForEachRow(table, [&] {
      const std::pair row(i, static_cast<int>(number.AsInteger()));
      const auto used = changes_.find(row);
      const int count = used == changes_.end() ? 0 : used->second;
      missing.erase(row);
      if (!name.IsNull() && (!counter || counter->AsInteger() == count)) return;
      const std::string known = name.IsNull() ? free_name(row.second) : name.AsString();
      table.Edit();
      name.SetAsString(known);
      if (counter) counter->SetAsInteger(count);
      table.Post();
    });
    const TOwnNumbers numbers(*table.Handle());
    for (auto row = missing.lower_bound({i, 0}); row != missing.end() && row->first.first == i; ++row) {
      const std::string free = free_name(row->first.second);
      table.Append();
      name.SetAsString(free);
      number.SetAsInteger(row->first.second);
      if (counter) counter->SetAsInteger(row->second);
      if (TField* own = table.FindField("CanDelete")) own->SetAsBoolean(true);
      if (TField* wanted = table.FindField("WantPassword")) wanted->SetAsBoolean(false);
      table.Post();
    }
  }
  return restored;
}

bool TBook::CanDeleteListRow(TDataSet& list) const {
  const TField* own = list.FindField("CanDelete");
  return !editing_visit_ && !Database->InTransaction() && list.State() == dsBrowse && !list.IsEmpty() &&
         list.FieldByName("UsedNum").AsInteger() <= 0 && (!own || own->AsBoolean());
}

void TBook::DeleteListRow(TmeEngineTable& list) {
  if (list.State() == dsBrowse && !list.IsEmpty()) Reread(list);
  if (!CanDeleteListRow(list)) DatabaseError(LoadStr(txBeingUsed));
  const TBookmark row = list.Bookmark();
  try {
    Change([&] { list.Delete(); });
  } catch (...) {  // the second try is for the same row, not for the one behind it
    Quietly([&] { list.GotoBookmark(row); });
    throw;
  }
}
