/*
 * Keeps the UsedNum counters of the shared lists in step with the rows that refer to them.
 * TUseChanges first sums up what a change adds and takes away, and Write then applies the sums and
 * remembers list rows that are gone. After a Write that answered false, TakeOutDeleted uses that
 * memory to name and clear the references. DeleteListRow relies on the counters to refuse a row in
 * use.
 */
#include "app/book/use_counters.h"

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

void TUseChanges::AddRow(const TDataSet& row, int delta) {
  ForEachUse(book_, row, [&](const TSharedList& list, const TField& field) {
    // A horse that leaves one result and enters another gets -1 and +1; Write skips the sum of 0.
    changes_[{&list, static_cast<int>(field.AsInteger())}] += delta;
  });
}

bool TUseChanges::Write() {
  // A range could hide the show that FindNumber looks for.
  book_.ShowTable->CancelRange();
  for (const auto& [row, delta] : changes_) {
    const auto& [list, number] = row;
    if (delta == 0) continue;
    if (FindNumber(*(book_.*list->Table), number))
      (book_.*list->AdjustUse)(delta);
    else if (delta > 0)
      deleted_.insert(row);
  }
  return deleted_.empty();
}

std::string TUseChanges::TakeOutDeleted(TDataSet& row) const {
  std::string names;
  std::vector<TField*> needless;
  ForEachUse(book_, row, [&](const TSharedList& list, TField& field) {
    if (!deleted_.contains({&list, static_cast<int>(field.AsInteger())})) return;
    const std::string name = NameOfRow(row);
    names += (names.empty() ? "" : ", ") + (list.Kind + (name.empty() ? "" : " (" + name + ")"));
    if (list.MayBeLeftOut) needless.push_back(&field);
  });
  if (needless.empty()) return names;
  row.Edit();
  for (TField* field : needless) field->Clear();
  row.Post();
  return names;
}

void TBook::DeleteListRow(TmeEngineTable& list) {
  const TBookmark row = list.Bookmark();
  try {
    Change([&] {
      // Read again inside the change, because another copy may have raised the counter since the
      // row was shown.
      Reread(list);
      const TField* can_delete = list.FindField("CanDelete");
      const bool is_fixed = can_delete && !can_delete->AsBoolean();
      // What an open visit refers to is not counted yet, so nothing is deleted while one is being
      // edited.
      if (editing_visit_ || is_fixed || NumberOf(list, "UsedNum") > 0) DatabaseError(LoadStr(txBeingUsed));
      list.Delete();
    });
  } catch (...) {  // the second try is for the same row, not for the one behind it
    Quietly([&] { list.GotoBookmark(row); });
    throw;
  }
}
