/*
 * Runs a planned join: it checks the conditions for one execution, turns WHERE into filters of the
 * source tables and then steps through the combinations of records, handing those that pass to a
 * callback. StartReading must come first, then ApplyWhere, then WalkJoinedRows, since each builds
 * on what the one before has left in the cursors and conditions. What the filters do not cover is
 * tested during the walk.
 */
#include "db/sql/joined_rows.h"

#include <algorithm>

#include "db/cursor/local_cursor.h"
#include "db/sql/local_statement.h"
#include "db/sql/query_progress.h"

void TJoinedRows::StartReading() {
  ResetSourceFilters();
  if (HasWhere()) CheckWhereCondition();
  if (RowCondition) CheckRowCondition();
  if (HasJoins()) CheckJoinConditions();
  OpenAutoIncTables();
  RefreshSourceTables();
  RefreshAutoIncTables();
}

// How many records the filters of the first pass leave of each table decides which one drives. Only then is it known
// where the rest of WHERE is tested best.
void TJoinedRows::ApplyWhere() {
  if (HasWhere()) ApplyWhereFilters(false);
  if (SmallerDriverExists()) ChooseDrivingTable();
  if (HasWhere()) ApplyWhereFilters(true);
  if (HasJoins()) TestTextsOfJoins();
}

void TJoinedRows::WalkJoinedRows(const std::function<TWalk()>& use) {
  TLocalCursor& driver = *FirstSourceTable().Cursor;
  TQueryProgress progress(*this, driver.GetRecordCount());
  int last_record = 0;
  for (bool found = FirstJoinedRow(); found;) {
    const int record = driver.GetPhysicalRecordNumber();
    // Progress counts records of the driving table, not joined rows: if record 7 has three
    // matches, Next is called for the first of them only. A false from Next ends the walk early.
    if (record != last_record && !progress.Next()) break;
    last_record = record;
    TWalk step = wkNext;
    if (EvaluateRowCondition() && EvaluateJoinedRowCondition()) step = use();
    if (step == wkStop) break;
    found = step == wkDeleted ? ContinueJoinedRow() : NextJoinedRow();
  }
  progress.End();
}

bool TJoinedRows::TestJoinedRow(const TExpToken& condition) {
  // Made at the first test and kept, so that the rows after it need no new evaluator.
  if (!row_tests_) row_tests_ = std::make_unique<TExpressionEvaluator>(SourceRowsContext());
  return row_tests_->Test(condition, nullptr);
}

bool TJoinedRows::EvaluateJoinedRowCondition() {
  return (!JoinCondition || TestJoinedRow(*JoinCondition)) &&
         std::all_of(language_tests_.begin(), language_tests_.end(),
                     [](const TLanguageTest& test) { return test.Evaluator->Test(*test.Condition, nullptr); });
}

// --- Locks and progress --------------------------------------------------------------------------------------------

void TJoinedRows::LockSourceTables() {
  try {
    for (const auto& table : SourceTables) table->Cursor->QueryReadLock();
  } catch (...) {
    // If the third table refuses its lock, the first two must not stay locked, so the locks are
    // given back before the caller sees the exception.
    UnlockSourceTables();
    throw;
  }
}

void TJoinedRows::UnlockSourceTables() {
  for (const auto& table : SourceTables) table->Cursor->QueryReadUnlock();
}

int TJoinedRows::GetProgressStepPercent() const { return Statement.Session().GetProgressStepPercent(); }

void TJoinedRows::ReportProgress(int percent, bool& abort) {
  if (Statement.OnProgress) Statement.OnProgress(Statement, percent, abort);
}
