/*
 * Edits one visit in memory tables and writes it back to the book in one change. NewVisit and
 * ChangeVisit fill these tables through StartVisit, and VisitBefore keeps the values as they were
 * read. SaveVisit compares both with what is stored by now, so that work from another copy of the
 * program survives. Deletions go straight to the stored tables. Either way a TUseChanges collects
 * the effect on the use counters and is written last, within the same change.
 */
#include "app/book/quiet.h"
#include "app/book/rows.h"
#include "app/book/texts.h"
#include "app/book/use_counters.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"

namespace {

// Calls `work` on each row as it is stored now, and comes back to the same one.
template <class F>
void ReadAnew(TDataSet& table, F work) {
  const TControlsDisabled quiet(table);
  const TBookmark place = table.Bookmark();
  table.Refresh();
  for (table.First(); !table.Eof(); table.Next()) work();
  // The row may have been deleted elsewhere before the refresh; the table then stays at its end.
  if (table.BookmarkValid(place)) table.GotoBookmark(place);
}

void Clear(TMemoryDataSet& rows) {
  const TControlsDisabled quiet(rows);
  rows.Open();
  // StartVisit leaves the visit in edit state, so a pending edit is dropped before the rows are
  // deleted.
  rows.Cancel();
  while (!rows.IsEmpty()) rows.Delete();
}

}  // namespace

// --- Writing ---------------------------------------------------------------------------------------------------------

bool TBook::HasVisit(TDateTime date) {
  return !UserShowTable->Lookup("UserNum;Date", {UserNum(), TVariant::OfDate(DateOf(date))}, "ShowNum").empty();
}

bool TBook::HasShow(int show_num) {
  // The search needs the whole list, so the range is lifted for it and LimitToVisit is called
  // afterwards.
  ShowTable->CancelRange();
  const bool listed = FindNumber(*ShowTable, show_num);
  LimitToVisit();
  return listed;
}

void TBook::StartVisit(const std::string& fields, const TVariants& values, bool is_new) {
  for (TMemoryDataSet* table : {VisitTable, VisitResultsTable, VisitCostsTable}) Clear(*table);
  VisitTable->Append();
  VisitTable->SetFieldValues(fields, values);
  VisitTable->Post();
  // The visit stays in edit state, so its fields can be set at once; SaveVisit ends that state and
  // brings it back when saving fails.
  VisitTable->Edit();
  VisitBefore = {VisitTable->FieldValues(FieldsOf(*UserShowTable)), {}, {}};
  new_visit_ = is_new;
  editing_visit_ = true;
}

void TBook::NewVisit(TDateTime date, int show_num) {
  StartVisit("UserNum;Date;ShowNum;OneJudgePerClass", {UserNum(), TVariant::OfDate(DateOf(date)), show_num, true},
             true);
}

void TBook::ChangeVisit() {
  // Remembered before the stored tables are read again, so that the copy of the same result can be
  // made the current one at the end.
  const TVariant result = ResultsTableAutoInc->Value();
  Reread(*UserShowTable);
  const std::string fields = FieldsOf(*UserShowTable);
  StartVisit(fields, UserShowTable->FieldValues(fields), false);
  try {
    CopyRows(*ResultsTable, *VisitResultsTable, VisitBefore.Results);
    CopyRows(*UserCostsTable, *VisitCostsTable, VisitBefore.Costs);
  } catch (...) {  // a damaged class, perhaps: a repair needs the visit closed
    CancelVisit();
    throw;
  }
  VisitResultsTable->Locate("StoredNum", {result});
}

// Copies the rows into memory and keeps their values in `before` under the AutoInc number.
// StoredNum carries that number along, which is how StoreRows recognises a row later; a row added
// by hand has none and counts as new.
void TBook::CopyRows(TmeEngineTable& stored, TMemoryDataSet& rows, TRows& before) {
  const std::string fields = FieldsOf(stored);
  const TControlsDisabled quiet(rows);
  ReadAnew(stored, [&] {
    const int number = NumberOf(stored, "AutoInc");
    rows.Append();
    rows.SetFieldValues(fields, before[number] = stored.FieldValues(fields));
    rows.FieldByName("StoredNum").SetAsInteger(number);
    rows.Post();
  });
  rows.First();
}

// Gives a new result or cost the rider, date and show of the visit. A result also starts as place
// 1 of 1 rider; costs have no such fields to fill.
void TBook::VisitRowNew(TDataSet* table) {
  for (const char* field : {"UserNum", "Date", "ShowNum"})
    table->FieldByName(field).Assign(VisitTable->FieldByName(field));
  if (table != VisitResultsTable) return;
  table->FieldByName("Place").SetAsInteger(1);
  table->FieldByName("NumRiders").SetAsInteger(1);
}

void TBook::CancelVisit() {
  if (!editing_visit_) return;
  editing_visit_ = false;
  for (TMemoryDataSet* table : {VisitResultsTable, VisitCostsTable, VisitTable}) {
    table->Cancel();
    table->Close();
  }
}

// --- Storing ---------------------------------------------------------------------------------------------------------

void TBook::SaveVisit() {
  // Ends any pending edit, so that the comparison sees the last input too.
  for (TMemoryDataSet* table : {VisitResultsTable, VisitCostsTable, VisitTable}) table->CheckBrowseMode();
  const TBookmark current_result = VisitResultsTable->Bookmark(), current_cost = VisitCostsTable->Bookmark();
  int result = 0;
  try {
    Change([&] {
      TUseChanges uses(*this);
      result = StoreVisit(uses);
      // Thrown inside the change, so that what StoreVisit has written is undone with it.
      if (!uses.Write()) RaiseDeleted(uses);
    });
  } catch (...) {
    // Storing walks through the rows, so after a failure the user is brought back to where she
    // was, with the visit open for another try.
    VisitResultsTable->GotoBookmark(current_result);
    VisitCostsTable->GotoBookmark(current_cost);
    VisitTable->Edit();
    throw;
  }
  CancelVisit();
  ResultsTable->Locate("AutoInc", {result});
}

// Goes through the whole visit before it throws, so one message names each reference that is gone.
// Those that may be left out are cleared in memory on the way, and the next save succeeds without
// them.
void TBook::RaiseDeleted(const TUseChanges& uses) {
  std::string names;
  for (TMemoryDataSet* rows : {VisitTable, VisitResultsTable, VisitCostsTable})
    ForEachRow(*rows, [&] {
      const std::string name = uses.TakeOutDeleted(*rows);
      names += (names.empty() || name.empty() ? "" : ", ") + name;
    });
  throw EBookGone(Format(LoadStr(txRowGone), names));
}

int TBook::StoreVisit(TUseChanges& uses) {
  const std::string fields = FieldsOf(*UserShowTable);
  const TVariants key = VisitTable->FieldValues("UserNum;Date"), visit = VisitTable->FieldValues(fields);
  // Without its rider the visit would be stored for nobody.
  if (UserTable->Lookup("UserNum", {key[0]}, "User").empty()) throw EBookGone(LoadStr(txUserGone));
  const bool there = UserShowTable->FindKey(key);
  if (new_visit_) {
    if (there) DatabaseError(LoadStr(txShowOnDate));  // another copy of the program has been faster
    UserShowTable->Insert();
    UserShowTable->SetFieldValues(fields, visit);
    uses.AddRow(*UserShowTable, 1);
    UserShowTable->Post();
  } else {
    // A visit on the same date but to another show is a different one, and the two must not be
    // mixed.
    if (!there || UserShowTableShowNum->Value() != VisitTable->FieldByName("ShowNum").Value()) {
      new_visit_ = true;  // when it is saved again
      throw EBookGone(LoadStr(txVisitGoneButWritten));
    }
    StoreChanges(*UserShowTable, VisitBefore.Visit, visit, uses);
  }
  const int result = StoreRows(*VisitResultsTable, *ResultsTable, VisitBefore.Results, uses);
  StoreRows(*VisitCostsTable, *UserCostsTable, VisitBefore.Costs, uses);
  return result;
}

// Where both copies of the program have changed the same, this one is told, and saved once more its own counts.
void TBook::StoreChanges(TmeEngineTable& stored, TVariants& before, const TVariants& after, TUseChanges& uses) {
  // An untouched row is not written, so what another copy has changed in it stays.
  if (after == before) return;
  stored.Edit();
  // The uses are taken from the stored row, before and after the merge, and not from `before`:
  // another copy may have changed a judge meanwhile, and that one is already counted.
  uses.AddRow(stored, -1);
  if (!WriteChanges(stored, before, after)) throw EBookGone(Format(LoadStr(txBothChanged), NameOfRow(stored)));
  uses.AddRow(stored, 1);
  stored.Post();
}

// Stores what differs from `before`. Rows that another copy of the program has added or changed meanwhile stay, also
// when they were deleted here; one that was deleted there comes back when it has been changed here. Answers the number
// of the row that is the current one in `rows`.
int TBook::StoreRows(TMemoryDataSet& rows, TmeEngineTable& stored, TRows& before, TUseChanges& uses) {
  const std::string fields = FieldsOf(stored);
  const TBookmark current = rows.Bookmark();
  int current_number = 0;
  TRows mine;
  std::vector<std::pair<TVariants, bool>> added;  // whether it is the current one
  ForEachRow(rows, [&] {
    const int number = NumberOf(rows, "StoredNum");
    const bool is_current = rows.Bookmark() == current;
    if (is_current) current_number = number;
    // When the stored visit is gone, its old rows have to be added again as well, whatever their
    // StoredNum says.
    if (number == 0 || new_visit_)
      added.emplace_back(rows.FieldValues(fields), is_current);
    else
      mine[number] = rows.FieldValues(fields);
  });

  const TVariants visit = VisitTable->FieldValues("UserNum;Date;ShowNum");
  stored.SetRange({visit[0], visit[1]}, {visit[0], visit[1]});
  ForEachRow(stored, [&] {
    const int number = NumberOf(stored, "AutoInc");
    const auto old = before.find(number);
    if (old == before.end()) return;
    // extract also removes the row from `mine`, so what is left there after the loop is no longer
    // stored.
    if (const auto row = mine.extract(number)) return StoreChanges(stored, old->second, row.mapped(), uses);
    if (stored.FieldValues(fields) != old->second) return;
    uses.AddRow(stored, -1);
    stored.Delete();
  });
  // These rows were deleted elsewhere. One whose place went from 1 to 3 here is added again; one
  // that was not touched here stays deleted.
  for (const auto& [number, row] : mine)
    if (row != before.at(number)) added.emplace_back(row, number == current_number);

  for (const auto& [row, is_current] : added) {
    stored.Append();
    stored.SetFieldValues(fields, row);
    stored.SetFieldValues("UserNum;Date;ShowNum", visit);  // which may be others than when it was written
    uses.AddRow(stored, 1);
    stored.Post();
    // The row has a new number, which the caller needs to find it again.
    if (is_current) current_number = NumberOf(stored, "AutoInc");
  }
  return current_number;
}

// --- Deleting --------------------------------------------------------------------------------------------------------

// Those that the table shows.
void TBook::DeleteRows(TmeEngineTable& table, TUseChanges& uses) {
  ForEachRow(table, [&] {
    // Counted first, since after the deletion the row can no longer be read.
    uses.AddRow(table, -1);
    table.Delete();
  });
}

// Reads the visit with its results and costs as they are stored now, keyed by number, so that two
// readings can be compared for equality.
TBook::TStoredVisit TBook::StoredVisit() {
  TStoredVisit visit{UserShowTable->FieldValues(FieldsOf(*UserShowTable)), {}, {}};
  const auto read = [](TmeEngineTable& table, TRows& rows) {
    ReadAnew(table, [&] { rows[NumberOf(table, "AutoInc")] = table.FieldValues(FieldsOf(table)); });
  };
  read(*ResultsTable, visit.Results);
  read(*UserCostsTable, visit.Costs);
  return visit;
}

void TBook::DeleteCurrentVisit(const TStoredVisit& seen) {
  Reread(*UserShowTable);
  Change([&] {
    LimitToVisit();
    // Compared inside the change, so that something written after the user was asked is noticed
    // before anything is deleted.
    if (StoredVisit() != seen) throw EBookGone(LoadStr(txRowChanged));
    TUseChanges uses(*this);
    for (TmeEngineTable* table : {ResultsTable, UserCostsTable}) DeleteRows(*table, uses);
    uses.AddRow(*UserShowTable, -1);
    UserShowTable->Delete();
    // The answer needs no check: the sums are all negative here, and Write reports only rows whose
    // use would grow.
    uses.Write();
  });
}

void TBook::DeleteCurrentUser() {
  Reread(*UserTable);
  WithBookLocked([&] {  // PostRow waits
    Change([&] {
      TUseChanges uses(*this);
      // The number is read before the rows go, because it limits each of the tables to this rider.
      const TVariants user = {UserNum()};
      for (TmeEngineTable* table : TablesOfUsers()) {
        table->SetRange(user, user);
        DeleteRows(*table, uses);
      }
      UserTable->Delete();
      uses.Write();
    });
  });
}
