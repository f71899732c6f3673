#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_types.h"
#include "db/sql/conditions.h"
#include "db/sql/data_query.h"
#include "db/values/value_conversion.h"

namespace {

constexpr const char* ConditionContext = "WHERE or JOIN clause";

// The check of a clause that reads the source tables.
TExpressionCheck CheckIn(TDataQuery& query, const char* clause) {
  TExpressionCheck check;
  check.ErrorCode = ENGINE_SQLPARSE;
  check.Context = clause;
  check.ResolveColumn = [&query](TExpToken& column) { return query.BindSourceColumn(column); };
  check.AddFunctionTable = [&query](const std::string& table) { return query.AddFunctionTable(table); };
  return check;
}

void CheckCondition(TExpToken& condition, TExpressionCheck check) {
  check.WrapBooleans = check.ResolveStrings = true;
  CheckExpressionTypes(condition, check);
  if (condition.DataType != eftBoolean) RaiseSQLError("WHERE or JOIN clause must be a boolean expression");
}

}  // namespace

// --- Conditions ----------------------------------------------------------------------------------------------------

void TDataQuery::CheckWhereCondition() {
  TExpressionCheck check = CheckIn(*this, ConditionContext);
  check.ResolveColumn = [this](TExpToken& column) {
    if (!FindSourceTable(column.TableName))
      RaiseSQLError("Table correlation name '" + column.TableName +
                    "' referenced in WHERE clause is not defined in the FROM clause");
    return BindSourceColumn(column);
  };
  CheckCondition(*WhereCondition, std::move(check));
}

void TDataQuery::CheckRowCondition() { CheckCondition(*RowCondition, CheckIn(*this, ConditionContext)); }

void TDataQuery::CheckJoinConditions() {
  for (const auto& table : SourceTables)
    for (const TJoin& join : table->Joins)
      for (TExpToken* condition : {join.Condition.get(), join.Test.get()})
        if (condition) CheckCondition(*condition, CheckIn(*this, ConditionContext));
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
    field.SourceTable = &target;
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
  TExpressionCheck check = CheckIn(*this, Kind == skInsert ? "insert values" : "update values");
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
      std::uint8_t stored[8] = {};
      if (!TextToDateTimeValue(value.AsText(), type.Type, stored))
        RaiseSQLError("Date, time, or timestamp expression expected, instead found '" + value.Text +
                      "' in update values");
      value.SetValue(LoadExpValue(type.Type, type.SubType, type.Scale, stored, sizeof stored));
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
