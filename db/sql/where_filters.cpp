#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_preparation.h"
#include "db/sql/conditions.h"
#include "db/sql/joined_rows.h"

// What WHERE says about one table becomes a filter of its cursor if indexes serve it: the loop then never sees the
// other records, and their number tells which table had better drive. The rest is tested on the joined rows, each
// once, where a filter would have to read the whole table first. Both compare texts in the language of that table;
// texts of two tables are compared in the language of the query.

bool TJoinedRows::HasOtherLanguage(const TSourceTable& table) const {
  return table.Cursor->LanguageID() != LanguageID || table.Cursor->SortID() != SortID;
}

void TJoinedRows::ResetSourceFilters() {
  JoinCondition.reset();
  language_tests_.clear();
  unserved_.clear();
  for (const auto& table : SourceTables)
    for (TJoin& join : table->Joins) join.ReleaseFilter();
  for (const auto& table : SourceTables) {
    table->Cursor->DropFilter(nullptr);
    table->AtEnd = false;
  }
}

void TJoinedRows::RefreshSourceTables() {
  for (const auto& table : SourceTables) table->Cursor->Refresh();
}

void TJoinedRows::RefreshAutoIncTables() {
  for (const auto& table : FunctionTables) {
    if (!table->Cursor) RaiseSQLError("Illegal use of LASTAUTOINC() or IDENT_CURRENT() functions");
    table->Cursor->Refresh();
  }
}

// Each table gets all that WHERE asks of it as one condition, so that its filter can begin with the best index. A part
// of WHERE without columns goes to the driving table. One that reads several tables, which planning did not notice, is
// tested on the joined rows.
std::vector<TJoinedRows::TTableCondition> TJoinedRows::SplitWhereForTables() {
  std::vector<TTableCondition> conditions;
  for (const TExpToken* part : PartsOf(*WhereCondition)) {
    const TExpTokenPtr copy = CopyExpression(part);  // WHERE stays as written: the next execution checks it anew
    PutColumnsLeft(*copy);
    TExpTokenPtr prepared = PrepareExpression(*copy, ConstantContext(), {.NoPartialCompare = true});
    const std::vector<TSourceTable*> tables = GetReferencedTables(*part);
    if (tables.size() > 1) {
      AddJoinedRowCondition(std::move(prepared));
      continue;
    }
    TSourceTable* const table = tables.empty() ? &FirstSourceTable() : tables.front();
    auto place = std::find_if(conditions.begin(), conditions.end(),
                              [&](const TTableCondition& each) { return each.Table == table; });
    if (place == conditions.end()) place = conditions.insert(place, {table, nullptr});
    place->Condition = AndConditions(std::move(place->Condition), std::move(prepared));
  }
  return conditions;
}

void TJoinedRows::ApplyWhereFilters(bool final_pass) {
  const auto add_filter = [](TTableCondition& part) {
    TLocalCursor& cursor = *part.Table->Cursor;
    cursor.ActivateFilter(&cursor.AddFilter(std::move(part.Condition), TRecordFilterOptions()));
  };
  if (!final_pass) {
    for (TTableCondition& part : SplitWhereForTables()) {
      if (LiveResult || CountStarOnly)
        add_filter(part);
      else if (part.Table->Optional)
        AddRowTest(std::move(part));  // it also judges the rows that have no record of this table
      else if (part.Table->Cursor->GetOptimizeLevel(*part.Condition, true, true) > 0)
        add_filter(part);
      else
        unserved_.push_back(std::move(part));
    }
    return;
  }
  for (TTableCondition& part : std::exchange(unserved_, {})) {
    const auto is_linked = [&](const TJoin& join) { return join.Target == part.Table && join.Kind == jkLink; };
    const std::vector<TJoin>& joins = FirstSourceTable().Joins;
    const bool read_whole = part.Table == &FirstSourceTable() || std::any_of(joins.begin(), joins.end(), is_linked);
    if (HasJoins() && read_whole)
      add_filter(part);
    else
      AddRowTest(std::move(part));
  }
}

void TJoinedRows::AddRowTest(TTableCondition part) {
  if (!HasOtherLanguage(*part.Table)) return AddJoinedRowCondition(std::move(part.Condition));
  TExpressionContext context = SourceRowsContext();
  context.LanguageID = part.Table->Cursor->LanguageID();
  context.SortID = part.Table->Cursor->SortID();
  language_tests_.push_back({std::move(part.Condition), std::make_unique<TExpressionEvaluator>(std::move(context))});
}

// The filter by which a join searches compares in the language of its target. Where the query has another one,
// conditions on texts of two tables become the join's Test.
void TJoinedRows::TestTextsOfJoins() {
  const auto has_text = [](const TExpToken& condition) {
    bool found = false;
    ForEachNode(condition,
                [&](const TExpToken& node) { found = found || node.DataType == eftString || node.SubType == estMemo; });
    return found;
  };
  for (const auto& table : SourceTables)
    for (TJoin& join : table->Joins) {
      if (!join.Condition || !HasOtherLanguage(*join.Target)) continue;
      for (TExpTokenPtr& part : SplitCondition(std::move(join.Condition))) {
        TExpTokenPtr& place = GetReferencedTables(*part).size() > 1 && has_text(*part) ? join.Test : join.Condition;
        place = AndConditions(std::move(place), std::move(part));
      }
    }
}

void TJoinedRows::AddJoinedRowCondition(TExpTokenPtr condition) {
  JoinCondition = AndConditions(std::move(JoinCondition), std::move(condition));
}
