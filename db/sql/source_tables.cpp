/*
 * Runs a query's joins as a nested loop over a tree of tables. FirstMatch and NextMatch move a
 * table, and for each of its records every join steps its target to a matching row, which does the
 * same with the joins below it. Before a target is searched, the join condition is copied with the
 * current values of the other tables put in as constants, and becomes a filter on the target's
 * cursor. The tables above must therefore have their rows before a join is stepped.
 */
#include "db/sql/source_tables.h"

#include <algorithm>
#include <memory_resource>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_preparation.h"
#include "db/sql/conditions.h"
#include "db/sql/local_statement.h"
#include "db/sql/stored_values.h"

// --- Joins ---------------------------------------------------------------------------------------------------------

void TJoin::MergeCondition(TJoinKind kind, TExpTokenPtr condition) {
  if (!condition) return;
  // Only a mere link takes on the new kind; a join that already has another kind keeps it.
  if (Kind == jkLink) Kind = kind;
  Condition = AndConditions(std::move(Condition), std::move(condition));
}

void TJoin::ReleaseFilter() {
  // Filter is emptied first, so a second call does nothing.
  if (TFilter* const filter = std::exchange(Filter, nullptr)) Target->Cursor->DropFilter(filter);
}

TExpTokenPtr TJoin::BuildBoundCondition() const {
  // A copy, because the nodes are overwritten below and Condition is needed again for the next
  // row.
  const TExpTokenPtr bound = CopyExpression(Condition.get());
  std::pmr::monotonic_buffer_resource memory;
  // With u as target and 5 in the current row's t.a, t.a = u.b becomes 5 = u.b.
  ForEachNode(*bound, [&](TExpToken& node) {
    if (node.Kind != etColumn || TSourceTable::Of(node) == Target) return;
    node.SetValue(TJoinedRows::ReadSourceColumnValue(node, memory));
    node.Kind = etConstant;
    node.SourceTable = nullptr;
  });
  PutColumnsLeft(*bound);
  return PrepareExpression(*bound, Target->Query.ConstantContext(), {.NoPartialCompare = true});
}

void TJoin::ApplyFilter() {
  TExpTokenPtr bound = BuildBoundCondition();
  TLocalCursor& cursor = *Target->Cursor;
  if (!Filter) {
    Filter = &cursor.AddFilter(std::move(bound), TRecordFilterOptions());
    cursor.ActivateFilter(Filter);
  } else if (!SameExpression(bound.get(), Filter->GetExpression())) {
    cursor.ReplaceFilterExpression(*Filter, std::move(bound));
  }
}

bool TJoin::Step() {
  if (Condition) ApplyFilter();
  // A first match that fails the test is passed over by Next, which looks for a later one.
  const bool found = Target->FirstMatch() && (!Test || Target->Query.TestJoinedRow(*Test) || Next());
  return found || Kind == jkLeftOuter;
}

bool TJoin::Next() {
  // The row without a match of an outer join comes from Step alone, so Next answers false when the
  // matches run out.
  while (Target->NextMatch())
    if (!Test || Target->Query.TestJoinedRow(*Test)) return true;
  return false;
}

// --- Tables --------------------------------------------------------------------------------------------------------

TSourceTable::TSourceTable(TJoinedRows& query, int number) : Query(query), TableNumber(number) {}
TSourceTable::~TSourceTable() = default;

bool TSourceTable::TextSearch(std::string_view words, std::string_view text) {
  return Cursor && Cursor->TextSearch(words, text);
}

int TSourceTable::TextOccurs(std::string_view words, std::string_view text) {
  return Cursor ? Cursor->TextOccurs(words, text) : 0;
}

std::int32_t TSourceTable::GetLastAutoInc() { return Cursor ? Cursor->GetLastAutoInc() : 0; }

void TSourceTable::Open(bool writable) {
  // The cursor moves into the member only after it has opened, so an exception leaves Cursor as it
  // was.
  auto cursor = std::make_unique<TLocalCursor>(OpenDatabase(Query.Statement));
  cursor->SetTableName(TableName);
  cursor->SetReadOnly(!writable);
  cursor->SetInMemory(cursor->Directory()->GetPath().empty());
  cursor->SetQuerySource(true);
  cursor->OnPassword = Query.Statement.StatementPasswordCallback();
  cursor->OpenCursor();
  cursor->OnPassword = nullptr;
  ColumnValue = cursor->ExpressionContext().ColumnValue;
  Cursor = std::move(cursor);
}

void TSourceTable::AllocateRecordBuffer() { RecordBuffer = RecordOf(*Cursor); }

void TSourceTable::AddJoin(TJoinKind kind, TExpTokenPtr condition, TSourceTable& target) {
  if (TJoin* const join = FindJoin(target)) return join->MergeCondition(kind, std::move(condition));
  // Adding may move the joins in memory, so a pointer from FindJoin must not be kept across this.
  Joins.push_back({kind, &target, std::move(condition), nullptr});
}

TJoin* TSourceTable::FindJoin(const TSourceTable& target) {
  const auto join = std::find_if(Joins.begin(), Joins.end(), [&](const TJoin& each) { return each.Target == &target; });
  return join == Joins.end() ? nullptr : &*join;
}

// --- Rows ----------------------------------------------------------------------------------------------------------

void TSourceTable::First() {
  Cursor->SetToBegin();
  Next();
}

void TSourceTable::Next() { AtEnd = Cursor->GetNextRecord(RecordBuffer.data()) != ENGINE_NONE; }

// Tables below one without a row have none either.
void TSourceTable::SetAtEnd() {
  AtEnd = true;
  std::fill(RecordBuffer.begin(), RecordBuffer.end(), std::uint8_t{0});
  for (const TJoin& join : Joins) join.Target->SetAtEnd();
}

// Looks for a match from the current record on.
bool TSourceTable::FindMatch() {
  // A table without joins matches with each record.
  for (; !AtEnd; Next())
    if (std::all_of(Joins.begin(), Joins.end(), [](TJoin& join) { return join.Step(); })) return true;
  SetAtEnd();
  return false;
}

bool TSourceTable::FirstMatch() {
  First();
  return FindMatch();
}

bool TSourceTable::ContinueMatch() {
  Next();
  return FindMatch();
}

// The tables below are used up before this one moves on.
bool TSourceTable::NextMatch() { return !AtEnd && (StepJoins(Joins.size()) || ContinueMatch()); }

// Moves the first `count` joins to the next combination of rows below the current one: the last of them moves first.
bool TSourceTable::StepJoins(std::size_t count) {
  if (count == 0) return false;
  TJoin& last = Joins[count - 1];
  if (last.Next()) return true;
  // Works like a counter. With two rows under each of two joins the order is 1-1, 1-2, 2-1, 2-2:
  // when the last join runs out, the ones before it move and it starts over with Step. If it finds
  // nothing there, they move again.
  while (StepJoins(count - 1))
    if (last.Step()) return true;
  return false;
}
