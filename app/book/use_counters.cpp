#include "app/book/use_counters.h"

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

void TUseChanges::AddRow(const TDataSet& row, int delta) {
  static constexpr std::pair<const char*, TList> lists[] = {
      {"DudidNum", Horses},        {"ClassNum", Classes}, {"JudgeNum", Judges}, {"PointSystemNum", PointSystems},
      {"CostNum", CostCategories}, {"ShowNum", Shows}};
  const bool is_visit = !row.FindField("AutoInc");  // the others have the show of theirs
  for (const TField* field : row.Fields()) {
    const auto names = [&](const auto& list) { return field->FieldName().find(list.first) != std::string::npos; };
    const auto* list = std::ranges::find_if(lists, names);
    if (list == std::end(lists) || field->AsInteger() <= 0 || (list->second == Shows && !is_visit)) continue;
    // The points of a result came from a system once. That keeps nobody from deleting it, but its number is taken.
    const bool counts = is_visit || list->second != PointSystems;
    changes_[{list->second, static_cast<int>(field->AsInteger())}] += counts ? delta : 0;
  }
}

void TUseChanges::Write(TBook& book) const {
  const std::pair<TmeEngineTable*, void (TBook::*)(int)> lists[] = {
      {book.HorsesTable, &TBook::AdjustDudidUse},
      {book.ClassTable, &TBook::AdjustClassUse},
      {book.JudgesTable, &TBook::AdjustJudgeUse},
      {book.ShowTable, &TBook::AdjustShowUse},
      {book.PointSystemsTable, &TBook::AdjustPointSystemUse},
      {book.CostCategoriesTable, &TBook::AdjustCostCategoryUse}};
  book.ShowTable->CancelRange();
  for (const auto& [row, delta] : changes_) {
    const auto& [table, adjust] = lists[row.first];
    if (delta == 0) continue;
    if (table->FindKey({row.second}))
      (book.*adjust)(delta);
    else if (delta > 0 && row.second <= table->LastAutoIncValue())  // there was one
      DatabaseError(LoadStr(txRowGone));
  }
}

bool TUseChanges::Restore(TBook& book) const {
  const std::pair<TmeEngineTable*, const char*> lists[] = {{book.HorsesTable, "Horse"},
                                                           {book.ClassTable, "Class"},
                                                           {book.JudgesTable, "Judge"},
                                                           {book.ShowTable, "Show"},
                                                           {book.PointSystemsTable, "Point System"},
                                                           {book.CostCategoriesTable, "Cost"}};
  book.ShowTable->CancelRange();
  auto missing = changes_;
  bool lost = false;
  for (int list = Horses; list <= CostCategories; ++list) {
    TmeEngineTable& table = *lists[list].first;
    for (table.First(); !table.Eof(); table.Next()) {
      lost |= NameLostRow(table, lists[list].second);
      const std::pair row(static_cast<TList>(list), static_cast<int>(table.Fields()[1]->AsInteger()));
      const auto used = changes_.find(row);
      const int count = used == changes_.end() ? 0 : used->second;
      missing.erase(row);
      if (table.FieldByName("UsedNum").AsInteger() != count)
        Adjust(table, count - static_cast<int>(table.FieldByName("UsedNum").AsInteger()));
    }
  }
  for (const auto& [row, count] : missing) {
    TmeEngineTable& table = *lists[row.first].first;
    if (count == 0 && row.second <= table.LastAutoIncValue()) continue;  // a deleted one: nobody else gets its number
    lost = true;
    InsertNumbered(table, row.second, lists[row.first].second, [&] {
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
  Change([&] {
    list.Edit();  // raises if it has been changed since
    if (list.FieldByName("UsedNum").AsInteger() > 0) DatabaseError(LoadStr(txBeingUsed));
    list.Cancel();
    list.Delete();
  });
}
