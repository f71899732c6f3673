/*
 * Prepares what an INSERT or UPDATE writes: target columns in UpdateFields and, at the same index,
 * their values in UpdateValues. For INSERT ... SELECT, TakeSelectValues first makes values of the
 * result's columns. ResolveTargetColumns then finds the fields in the first source table and
 * compares the two counts. CheckTargetValues comes last, as it needs the types found there; it can
 * run once without the values that hold parameters and again with them.
 */
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_types.h"
#include "db/sql/conditions.h"
#include "db/sql/data_query.h"

// The columns that an INSERT or UPDATE writes, and the values for them.

void TDataQuery::ResolveTargetColumns(bool expand) {
  TSourceTable& target = FirstSourceTable();
  const auto fail = [](const TUpdateField& field) {
    RaiseSQLError("Invalid column name '" + field.ColumnName + "' or table correlation name '" + field.CorrelationName +
                  "' specified in table columns");
  };
  // For "*" the list becomes the table's own columns, which the loop below then resolves like
  // written ones.
  if (expand && UpdateFields.front().ColumnName == "*") {
    UpdateFields.clear();
    ExpandTargetColumns(target);
  }
  for (TUpdateField& field : UpdateFields) {
    int field_no = target.Cursor->GetTableFieldNumber(field.ColumnName);
    // A column qualified with another table's name counts as not found, even if the target has one
    // of that name.
    if (!field.CorrelationName.empty() && FindSourceTable(field.CorrelationName) != &target) field_no = 0;
    if (field_no == 0) fail(field);
    const TFieldDesc& desc = target.Cursor->GetTableFieldDesc(field_no);
    field.CorrelationName = target.CorrelationName;
    // From here on messages show the name as the table spells it. The failure above comes earlier
    // and quotes what the statement said.
    field.ColumnName = field.Caption = desc.Name;
    field.FieldNo = field_no;
    field.Type = TColumnType::Of(desc);
  }
  // Compared only after "*" has been expanded: four values for a table of three visible columns
  // end here.
  if (UpdateFields.size() != UpdateValues.size())
    RaiseSQLError("The number of values must match the number of table columns");
}

void TDataQuery::ExpandTargetColumns(TSourceTable& table) {
  // Fields count from 1. Hidden ones are left out, so a statement without a column list needs no
  // values for them.
  for (int i = 1; i <= table.Cursor->GetFieldCount(); ++i)
    if (const TFieldDesc& field = table.Cursor->GetTableFieldDesc(i); !field.Hidden)
      UpdateFields.emplace_back().ColumnName = field.Name;
}

void TDataQuery::CheckTargetValues(bool with_parameters) {
  if (InsertQuery) return;
  TExpressionCheck check = CheckIn(Kind == skInsert ? "insert values" : "update values");
  // An INSERT with VALUES has no row to read from, so a column name among its values is an error.
  if (Kind == skInsert) check.ResolveColumn = [](TExpToken&) { return false; };
  for (std::size_t i = 0; i < UpdateValues.size(); ++i) {
    TExpToken& value = *UpdateValues[i].Expression;
    bool has_parameters = false;
    ForEachNode(std::as_const(value), [&](const TExpToken& node) { has_parameters = has_parameters || node.IsParam; });
    // Without its value a parameter has no type yet, and the whole expression around it has to
    // wait.
    if (has_parameters && !with_parameters) continue;
    CheckExpressionTypes(value, check);

    const TUpdateField& field = UpdateFields[i];
    const TColumnType& type = field.Type;
    // A parameter's value is converted when it is written.
    if (value.Kind != etConstant || value.IsParam || value.IsNull || value.DataType == type.Type) continue;
    // ConvertToMoment changes the constant in place. '2004-02-29' for a date column becomes a date
    // here, and a later check finds equal types and passes over it.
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
  // InsertQuery must be set and its result columns known, as their number decides how many values
  // there are.
  for (const TResultField& field : InsertQuery->ResultFields) {
    TUpdateValue& value = UpdateValues.emplace_back();
    value.Text = field.ExpressionText;
    // A live result has no fields of its own, so the expression is copied and works on the source.
    // Otherwise the value is a plain reference to a field of the result.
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
