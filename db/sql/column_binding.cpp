#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_types.h"
#include "db/sql/conditions.h"
#include "db/sql/data_query.h"

namespace {

constexpr std::string_view ConditionContext = "WHERE or JOIN clause";

}  // namespace

// --- Conditions ----------------------------------------------------------------------------------------------------

TExpressionCheck TDataQuery::CheckIn(std::string_view clause) {
  TExpressionCheck check;
  check.ErrorCode = ENGINE_SQLPARSE;
  check.Context = clause;
  check.ResolveColumn = [this](TExpToken& column) { return BindSourceColumn(column); };
  check.AddFunctionTable = [this](const std::string& table) { return AddFunctionTable(table); };
  return check;
}

void TDataQuery::CheckWhereCondition() {
  TExpressionCheck check = CheckIn(ConditionContext);
  check.ResolveColumn = [this](TExpToken& column) {
    if (!FindSourceTable(column.TableName))
      RaiseSQLError("Table correlation name '" + column.TableName +
                    "' referenced in WHERE clause is not defined in the FROM clause");
    return BindSourceColumn(column);
  };
  CheckCondition(*WhereCondition, std::move(check));
}

void TDataQuery::CheckRowCondition() { CheckCondition(*RowCondition, CheckIn(ConditionContext)); }

void TDataQuery::CheckJoinConditions() {
  for (const auto& table : SourceTables)
    for (const TJoin& join : table->Joins)
      for (TExpToken* condition : {join.Condition.get(), join.Test.get()})
        if (condition) CheckCondition(*condition, CheckIn(ConditionContext));
}

// --- Values --------------------------------------------------------------------------------------------------------

TExpressionContext TDataQuery::SourceRowsContext() {
  return {.ColumnValue = [](const TExpToken& column, const void*,
                            std::pmr::memory_resource& memory) { return ReadSourceColumnValue(column, memory); },
          .LanguageID = LanguageID,
          .SortID = SortID};
}

TExpressionContext TDataQuery::ResultRecordContext() {
  return {.ColumnValue =
              [this](const TExpToken& column, const void* record, std::pmr::memory_resource& memory) {
                return ReadResultColumnValue(column, record, memory);
              },
          .LanguageID = LanguageID,
          .SortID = SortID};
}

TExpValue TDataQuery::ReadSourceColumnValue(const TExpToken& column, std::pmr::memory_resource& memory) {
  const TSourceTable& table = *TSourceTable::Of(column);
  if (table.AtEnd) return NullExpValue(column.DataType, column.SubType, column.Scale);
  return table.ColumnValue(column, table.RecordBuffer.data(), memory);
}

TExpValue TDataQuery::ReadResultColumnValue(const TExpToken& column, const void* record,
                                            std::pmr::memory_resource& memory) {
  return ResultCursor->ExpressionContext().ColumnValue(column, record, memory);
}

std::vector<TSourceTable*> TDataQuery::GetReferencedTables(const TExpToken& node) const {
  std::vector<TSourceTable*> tables;
  ForEachNode(node, [&](const TExpToken& each) {
    if (each.Kind != etColumn) return;
    int field_no = 0;
    TSourceTable* const table = FindSourceColumn(each.TableName, each.ColumnName, field_no);
    if (table && std::find(tables.begin(), tables.end(), table) == tables.end()) tables.push_back(table);
  });
  return tables;
}

// --- Columns and values of INSERT and UPDATE -----------------------------------------------------------------------

void TDataQuery::ResolveTargetColumns(bool expand) {
  TSourceTable& target = FirstSourceTable();
  const auto fail = [](const TUpdateField& field) {
    RaiseSQLError("Invalid column name '" + field.ColumnName + "' or table correlation name '" + field.CorrelationName +
                  "' specified in table columns");
  };
  if (expand && UpdateFields.front().ColumnName == "*") {
    UpdateFields.clear();
    ExpandTargetColumns(target);
  }
  for (TUpdateField& field : UpdateFields) {
    int field_no = target.Cursor->GetTableFieldNumber(field.ColumnName);
    if (!field.CorrelationName.empty() && FindSourceTable(field.CorrelationName) != &target) field_no = 0;
    if (field_no == 0) fail(field);
    const TFieldDesc& desc = target.Cursor->GetTableFieldDesc(field_no);
    field.CorrelationName = target.CorrelationName;
    field.ColumnName = field.Caption = desc.Name;
    field.FieldNo = field_no;
    field.Type = TColumnType::Of(desc);
  }
  if (UpdateFields.size() != UpdateValues.size())
    RaiseSQLError("The number of values must match the number of table columns");
}

void TDataQuery::ExpandTargetColumns(TSourceTable& table) {
  for (int i = 1; i <= table.Cursor->GetFieldCount(); ++i)
    if (const TFieldDesc& field = table.Cursor->GetTableFieldDesc(i); !field.Hidden)
      UpdateFields.emplace_back().ColumnName = field.Name;
}

void TDataQuery::CheckTargetValues(bool with_parameters) {
  if (InsertQuery) return;
  TExpressionCheck check = CheckIn(Kind == skInsert ? "insert values" : "update values");
  if (Kind == skInsert) check.ResolveColumn = [](TExpToken&) { return false; };
  for (std::size_t i = 0; i < UpdateValues.size(); ++i) {
    TExpToken& value = *UpdateValues[i].Expression;
    bool has_parameters = false;
    ForEachNode(std::as_const(value), [&](const TExpToken& node) { has_parameters = has_parameters || node.IsParam; });
    if (has_parameters && !with_parameters) continue;
    CheckExpressionTypes(value, check);

    const TUpdateField& field = UpdateFields[i];
    const TColumnType& type = field.Type;
    // A parameter's value is converted when it is written.
    if (value.Kind != etConstant || value.IsParam || value.IsNull || value.DataType == type.Type) continue;
    if (value.DataType == eftString && IsMomentType(type.Type)) {
      if (!ConvertToMoment(value, type.Type))
        RaiseSQLError("Date, time, or timestamp expression expected, instead found '" + value.Text +
                      "' in update values");
    } else if (!OperandTypesCompatible(opEqual, type.Type, type.SubType, value.DataType, value.SubType)) {
      RaiseSQLError("Type mismatch between column '" + field.Caption + "' and constant '" + value.Text +
                    "' in update values");
    }
  }
}

// The values of INSERT ... SELECT are the columns of its result.
void TDataQuery::TakeSelectValues() {
  for (const TResultField& field : InsertQuery->ResultFields) {
    TUpdateValue& value = UpdateValues.emplace_back();
    value.Text = field.ExpressionText;
    if (InsertQuery->LiveResult) {
      value.Expression = CopyExpression(field.Expression.get());
      continue;
    }
    value.Expression = std::make_unique<TExpToken>();
    TExpToken& column = *value.Expression;
    column.Kind = etColumn;
    column.Text = column.ColumnName = field.Caption;
    column.TableName = field.CorrelationName;
    column.FieldNo = static_cast<std::uint16_t>(field.ResultFieldNo);
    field.Result.GiveTo(column);
  }
}
