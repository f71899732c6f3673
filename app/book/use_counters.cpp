#include "app/book/use_counters.h"

#include <algorithm>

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

// The shared lists, and what the fields that refer to them are called at the end: "JudgeNum", "JudgeNum2". Some may be
// left out: a class needs no judge.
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
             {"CostNum", "Cost", &TBook::CostCategoriesTable, &TBook::AdjustCostCategoryUse}};

void AdjustUse(TBook& book, int list, int delta) {
  const auto adjust = Lists[list].AdjustUse;
  (book.*adjust)(delta);
}

bool IsVisit(const TDataSet& row) { return !row.FindField("AutoInc"); }

// Calls `work` with each field that refers to a row of a list, and with the list's place in Lists.
template <class F>
void ForEachUse(const TDataSet& row, F work) {
  for (TField* field : row.Fields()) {
    const std::string& name = field->FieldName();
    const std::string_view plain = std::string_view(name).substr(0, name.find_last_not_of("0123456789") + 1);
    const auto* list = std::ranges::find_if(Lists, [&](const auto& one) { return plain.ends_with(one.Number); });
    if (list == std::end(Lists) || field->AsInteger() <= 0) continue;
    const bool repeated = list->Table == &TBook::ShowTable && !IsVisit(row);  // results and costs have that of theirs
    if (!repeated) work(*field, static_cast<int>(list - Lists));
  }
}

}  // namespace

void TUseChanges::AddRow(const TDataSet& row, int delta) {
  const bool is_visit = IsVisit(row);
  ForEachUse(row, [&](const TField& field, int list) {
    // The points of a result came from a system once. That keeps nobody from deleting it, but its number is taken.
    const bool counts = is_visit || Lists[list].Table != &TBook::PointSystemsTable;
    changes_[{list, static_cast<int>(field.AsInteger())}] += counts ? delta : 0;
  });
}

bool TUseChanges::AreAhead(const TBook& book) const {
  return std::ranges::any_of(changes_, [&](const auto& change) {
    const auto& [list, number] = change.first;
    return number > (book.*Lists[list].Table)->LastAutoIncValue();
  });
}

bool TUseChanges::Write(TBook& book) {
  book.ShowTable->CancelRange();
  for (const auto& [row, delta] : changes_) {
    TmeEngineTable& table = *(book.*Lists[row.first].Table);
    if (delta == 0) continue;
    if (table.FindKey({row.second}))
      AdjustUse(book, row.first, delta);
    else if (delta > 0 && row.second <= table.LastAutoIncValue())  // there was one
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

bool TUseChanges::Restore(TBook& book) const {
  book.ShowTable->CancelRange();
  auto missing = changes_;
  bool lost = false;
  for (int list = 0; list < static_cast<int>(std::size(Lists)); ++list) {
    TmeEngineTable& table = *(book.*Lists[list].Table);
    for (table.First(); !table.Eof(); table.Next()) {
      lost |= NameLostRow(table, Lists[list].Kind);
      const std::pair row(list, static_cast<int>(table.Fields()[1]->AsInteger()));
      const auto used = changes_.find(row);
      const int count = used == changes_.end() ? 0 : used->second;
      missing.erase(row);
      TField& counter = table.FieldByName("UsedNum");
      if (counter.AsInteger() == count) continue;
      table.Edit();
      counter.SetAsInteger(count);  // not by a difference: a damaged one may be any number
      table.Post();
    }
  }
  for (const auto& [row, count] : missing) {
    TmeEngineTable& table = *(book.*Lists[row.first].Table);
    if (count == 0 && row.second <= table.LastAutoIncValue()) continue;  // a deleted one: nobody else gets its number
    lost = true;
    InsertNumbered(table, row.second, Lists[row.first].Kind, [&] {
      table.FieldByName("UsedNum").SetAsInteger(count);
      if (TField* own = table.FindField("CanDelete")) own->SetAsBoolean(true);
    });
  }
  return lost;
}

bool TBook::CanDeleteListRow(TDataSet& list) const {
  const TField* own = list.FindField("CanDelete");
  return !editing_visit_ && !Database->InTransaction() && list.State() == dsBrowse && !list.IsEmpty() &&
         list.FieldByName("UsedNum").AsInteger() <= 0 && (!own || own->AsBoolean());
}

void TBook::DeleteListRow(TmeEngineTable& list) {
  if (list.State() == dsBrowse && !list.IsEmpty()) RereadListRow(list);
  if (!CanDeleteListRow(list)) DatabaseError(LoadStr(txBeingUsed));
  const TField& number = *list.Fields()[1];
  const TVariant row = number.Value();
  try {
    Change([&] {
      list.Edit();  // raises if it has been changed since
      if (list.FieldByName("UsedNum").AsInteger() > 0) DatabaseError(LoadStr(txBeingUsed));
      list.Cancel();
      list.Delete();
    });
  } catch (...) {  // her second try is for the same row, not for the one behind it
    Quietly([&] { list.Locate(number.FieldName(), {row}); });
    throw;
  }
}
