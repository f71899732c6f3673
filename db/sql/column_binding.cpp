/*
 * Links the column names in a query's conditions to fields of its source tables, and later reads
 * those fields for the evaluator. The checks pass BindSourceColumn to CheckCondition as a
 * callback; it looks the name up, then writes table, field number and type into the token.
 * ReadSourceColumnValue relies on that link, so a column must be bound before it is evaluated.
 */
#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_types.h"
#include "db/sql/conditions.h"
#include "db/sql/joined_rows.h"
#include "platform/core/text.h"

namespace {

constexpr std::string_view ConditionContext = "WHERE or JOIN clause";

}  // namespace

// --- Columns -------------------------------------------------------------------------------------------------------

// Of several tables with such a column the first one in FROM is meant, whatever order planning has given them.
TSourceTable* TJoinedRows::FindSourceColumn(std::string_view correlation, std::string_view name, int& field_no) const {
  // Without a name the search is for a table alone: a table with the right correlation matches and
  // field_no becomes 0. FindSourceTable relies on this.
  const bool any_field = name.empty() || name == "*";
  TSourceTable* found = nullptr;
  for (const auto& table : SourceTables) {
    if (!correlation.empty() && !SameText(table->CorrelationName, correlation)) continue;
    const int number = any_field ? 0 : table->Cursor->GetTableFieldNumber(name);
    // The loop does not stop at the first hit, since planning may have reordered SourceTables:
    // with matches numbered 3 and then 1, the one with TableNumber 1 replaces the other.
    if ((!any_field && number == 0) || (found && found->TableNumber < table->TableNumber)) continue;
    found = table.get();
    field_no = number;
  }
  return found;
}

TSourceTable* TJoinedRows::FindSourceTable(std::string_view correlation) const {
  int field_no = 0;
  return FindSourceColumn(correlation, {}, field_no);
}

bool TJoinedRows::BindSourceColumn(TExpToken& column) {
  int field_no = 0;
  TSourceTable* const table = FindSourceColumn(column.TableName, column.ColumnName, field_no);
  // Field 0 means that a table matched but no single column was named, as with "*"; the token is
  // then left unchanged.
  if (!table || field_no == 0) return false;
  column.SourceTable = table;
  column.FieldNo = static_cast<std::uint16_t>(field_no);
  column.TableName = table->CorrelationName;
  TColumnType::Of(table->Cursor->GetTableFieldDesc(field_no)).GiveTo(column);
  return true;
}

std::vector<TSourceTable*> TJoinedRows::GetReferencedTables(const TExpToken& node) const {
  std::vector<TSourceTable*> tables;
  ForEachNode(node, [&](const TExpToken& each) {
    if (each.Kind != etColumn) return;
    int field_no = 0;
    TSourceTable* const table = FindSourceColumn(each.TableName, each.ColumnName, field_no);
    if (table && std::find(tables.begin(), tables.end(), table) == tables.end()) tables.push_back(table);
  });
  return tables;
}

// --- Conditions ----------------------------------------------------------------------------------------------------

TExpressionCheck TJoinedRows::CheckIn(std::string_view clause) {
  TExpressionCheck check;
  check.ErrorCode = ENGINE_SQLPARSE;
  check.Context = clause;
  check.ResolveColumn = [this](TExpToken& column) { return BindSourceColumn(column); };
  check.AddFunctionTable = [this](const std::string& table) { return AddFunctionTable(table); };
  return check;
}

void TJoinedRows::CheckWhereCondition() {
  TExpressionCheck check = CheckIn(ConditionContext);
  check.ResolveColumn = [this](TExpToken& column) {
    // An unqualified name passes this test as long as there is a table; a name with an unknown
    // correlation gets this message instead of just failing to bind.
    if (!FindSourceTable(column.TableName))
      RaiseSQLError("Table correlation name '" + column.TableName +
                    "' referenced in WHERE clause is not defined in the FROM clause");
    return BindSourceColumn(column);
  };
  CheckCondition(*WhereCondition, std::move(check));
}

void TJoinedRows::CheckRowCondition() { CheckCondition(*RowCondition, CheckIn(ConditionContext)); }

void TJoinedRows::CheckJoinConditions() {
  for (const auto& table : SourceTables)
    for (const TJoin& join : table->Joins)
      for (TExpToken* condition : {join.Condition.get(), join.Test.get()})
        if (condition) CheckCondition(*condition, CheckIn(ConditionContext));
}

// --- Values --------------------------------------------------------------------------------------------------------

TExpressionContext TJoinedRows::SourceRowsContext() {
  // The record pointer is ignored, since each source table keeps its current row in its own
  // RecordBuffer.
  return {.ColumnValue = [](const TExpToken& column, const void*,
                            std::pmr::memory_resource& memory) { return ReadSourceColumnValue(column, memory); },
          .LanguageID = LanguageID,
          .SortID = SortID};
}

TExpValue TJoinedRows::ReadSourceColumnValue(const TExpToken& column, std::pmr::memory_resource& memory) {
  const TSourceTable& table = *TSourceTable::Of(column);
  // The buffer may still hold an earlier row here, so it is not read; the NULL keeps the column's
  // type.
  if (table.AtEnd) return NullExpValue(column.DataType, column.SubType, column.Scale);
  return table.ColumnValue(column, table.RecordBuffer.data(), memory);
}
