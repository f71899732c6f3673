/*
 * Turns the parsed select list into the columns of the result, with types, source fields and
 * unique captions, and finds columns in it later. BuildResultColumns sets the order: stars are
 * replaced by real columns, then all expressions get their types, then each column is bound to its
 * source table and named. The rules for aggregates and UNION come last because they need finished
 * columns. All steps work on ResultFields and read the fields of the source tables through their
 * cursors. A wrong column ends the work with an SQL error.
 */
#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_types.h"
#include "db/sql/local_statement.h"
#include "platform/core/text.h"

namespace {

constexpr int MaxResultSize = MaxFieldSize + 1;  // a text counts its zero

// Does not return; callers go on to use the table that was looked up without another check.
[[noreturn]] void FailColumn(const TResultField& field) {
  RaiseSQLError("Invalid column name '" + field.ColumnName + "' or table correlation name '" + field.CorrelationName +
                "' specified in source columns");
}

// COUNT(*) has the column name "*" too, but must stay one column, hence the look at Aggregate.
bool IsStar(const TResultField& field) { return field.ColumnName == "*" && field.Aggregate == akNone; }

// The minimum keeps the start from wrapping below zero when the text is shorter than count; such a
// text comes back whole.
std::string Rightmost(std::string_view text, std::size_t count) {
  return std::string(text.substr(text.size() - std::min(text.size(), count)));
}

// Shortens the base from the left so that the number stays within the first MaxFieldName
// characters. Beyond them SameFieldName would not see it, and the search for a free caption would
// not end.
std::string AppendCaptionSuffix(std::string_view base, int number) {
  const std::string suffix = "_" + std::to_string(number);
  return Rightmost(base, MaxFieldName - suffix.size()) + suffix;
}

// Captions name fields of the result, which keep only their first MaxFieldName characters.
bool SameFieldName(std::string_view a, std::string_view b) {
  return SameText(a.substr(0, MaxFieldName), b.substr(0, MaxFieldName));
}

// Source becomes the type of the expression or, in an aggregate, of its argument; Result that of the result field.
void SetColumnTypes(TResultField& field) {
  const TExpToken& tree = *field.Expression;
  const auto type_of = [](const TExpToken& node) {
    TColumnType type = TColumnType::Of(node);
    // Long concatenations are cut, not refused: 16 texts of 20 characters need 321 with the zero
    // and get 251 when MaxFieldSize is 250.
    type.Size = std::min(type.Size, MaxResultSize);
    return type;
  };
  field.Source = type_of(field.Aggregate == akNone ? tree : *tree.Args[0]);
  field.Result = type_of(tree);
  if (field.Result.SubType == estAutoInc) field.Result.SubType = estNone;
  if (field.Result.Type == eftNone) field.Result.Type = eftString;  // NULL
  // Size includes the zero, so even '' gets room for one character. This comes after NULL has
  // become a string, so that it holds for NULL as well.
  if (field.Result.Type == eftString) field.Result.Size = std::max(field.Result.Size, 2);
}

}  // namespace

// --- Captions ------------------------------------------------------------------------------------------------------

std::string TDataQuery::MakeColumnCaption(std::string_view base, std::string_view given, const TResultField& column,
                                          TAggregateKind kind) const {
  // Indexed by TAggregateKind, so the order must be that of the enum.
  constexpr std::string_view functions[] = {"",        "Sum Of ",     "Running Sum Of ", "Min Of ",
                                            "Max Of ", "Average Of ", "Count Of "};
  // Trimmed again after the cut, which may leave a space in front.
  std::string candidate(Trim(Rightmost(Trim(given), MaxFieldName)));
  if (candidate.empty()) {
    const std::string_view expression = kind == akNone ? "Expression" : "Expr";
    candidate = std::string(functions[kind]).append(base.empty() ? expression : base);
  }
  std::string caption = candidate;
  // Repeats until a whole pass leaves the number alone, since a new caption may clash with a
  // column already passed. With X_1 and X present, another X becomes X_1 in the first pass and X_2
  // in the second; the third finds nothing. The number is added to the candidate, so suffixes do
  // not pile up.
  for (int number = 0, before = -1; number != std::exchange(before, number);)
    for (const TResultField& other : ResultFields)
      if (&other != &column && SameFieldName(other.Caption, caption))
        caption = AppendCaptionSuffix(candidate, ++number);
  return caption;
}

// --- The select list -----------------------------------------------------------------------------------------------

// Inserts the table's columns behind the first `position` ones.
void TDataQuery::ExpandTableColumns(TSourceTable& table, int& position) {
  for (int i = 1; i <= table.Cursor->GetFieldCount(); ++i) {
    if (table.Cursor->GetTableFieldDesc(i).Hidden) continue;
    // Inserting may move the whole vector, so references to other fields do not survive this line.
    TResultField& field = *ResultFields.emplace(ResultFields.begin() + position++);
    const std::string& name = table.Cursor->GetTableFieldDesc(i).Name;
    field.Caption = MakeColumnCaption(name, name, field, akNone);
    field.ColumnName = field.ExpressionText = name;
    field.CorrelationName = table.CorrelationName;
    // Builds the token of a plain column by hand, so that typing treats it like one that was
    // written out. The correlation name ties it to this table even when another has a column of
    // that name.
    field.Expression = std::make_unique<TExpToken>();
    field.Expression->Kind = etColumn;
    field.Expression->Text = field.Expression->ColumnName = name;
    field.Expression->TableName = table.CorrelationName;
  }
}

void TDataQuery::ExpandStars() {
  for (int position = 0; position < GetColumnCount();) {
    const auto at = ResultFields.begin() + position;
    if (!IsStar(*at)) {
      ++position;
      continue;
    }
    if (!at->Caption.empty())
      RaiseSQLError("Invalid use of column correlation name '" + at->Caption + "' for '*' specified in source columns");
    TSourceTable* const only = at->CorrelationName.empty() ? nullptr : FindSourceTable(at->CorrelationName);
    if (!only && !at->CorrelationName.empty()) FailColumn(*at);
    // From here on the iterator is stale and only position counts. It marks the gap, and each
    // inserted column moves it on: for "B.*, A.Name" with three columns in B it goes from 0 to 3,
    // which is A.Name.
    ResultFields.erase(at);
    for (const auto& table : SourceTables)
      if (!only || only == table.get()) ExpandTableColumns(*table, position);
  }
}

void TDataQuery::TypeResultColumn(TResultField& field) {
  TExpressionCheck check = CheckIn("source columns");
  // Lets a quoted text that names a column become that column; the block below then makes the
  // field a plain one.
  check.ResolveStrings = true;
  CheckExpressionTypes(*field.Expression, check);

  const TExpToken& tree = *field.Expression;
  const TExpToken& value = field.Aggregate == akNone ? tree : *tree.Args[0];
  if (field.IsExpression && value.Kind == etColumn) {  // its name was written in quotes
    field.IsExpression = false;
    field.CorrelationName = value.TableName;
    field.SetColumnName(value.ColumnName);
    if (field.DefaultCaption) field.Caption = value.ColumnName;
  }
  if ((tree.DataType == eftBytes || tree.DataType == eftVarBytes) && tree.DataSize > MaxFieldSize)
    RaiseSQLError("Column expression '" + field.ExpressionText + "' exceeds the maximum allowable field size");
  SetColumnTypes(field);
  // Only ever set here; BuildResultColumns clears it before the first column.
  HasBlobExpression = HasBlobExpression || (field.IsExpression && field.Source.Type == eftBlob);
}

void TDataQuery::CompleteResultColumn(TResultField& field) {
  // Must be noted, and the caption made, while the name is still "*": below, COUNT(*) is given the
  // first field of its table as source.
  field.CountAll = field.Aggregate == akCount && field.ColumnName == "*";
  field.SourceTable = FindSourceColumn(field.CorrelationName, field.ColumnName, field.SourceFieldNo);
  if (!field.SourceTable) FailColumn(field);
  field.CorrelationName = field.SourceTable->CorrelationName;
  field.Caption = MakeColumnCaption(field.IsExpression ? "" : field.ColumnName, field.Caption, field, field.Aggregate);
  if (!field.CountAll) return;
  field.SourceFieldNo = 1;
  field.ColumnName = field.SourceTable->Cursor->GetTableFieldDesc(1).Name;
}

void TDataQuery::BuildResultColumns() {
  ExpandStars();
  if (GetColumnCount() > MaxFields)
    RaiseSQLError("Maximum number of columns (" + std::to_string(MaxFields) + ") in result set exceeded");
  HasBlobExpression = false;
  // A loop of its own, because typing may still change captions, and MakeColumnCaption compares
  // with those of all columns.
  for (TResultField& field : ResultFields) TypeResultColumn(field);
  int number = 0;
  for (TResultField& field : ResultFields) {
    field.ResultFieldNo = ++number;
    CompleteResultColumn(field);
  }

  const auto is_aggregate = [](const TResultField& field) { return field.Aggregate != akNone; };
  const bool has_aggregate = std::any_of(ResultFields.begin(), ResultFields.end(), is_aggregate);
  if (has_aggregate && !AllColumnsAggregate() && !HasGroupBy)
    RaiseSQLError("Invalid use of aggregate function(s), the necessary GROUP BY clause is missing");
  if (HasUnion()) CheckUnionColumns();
}

void TDataQuery::CheckUnionColumns() const {
  const std::string label = UnionAll ? "UNION ALL" : "UNION";
  const std::vector<TResultField>& others = UnionQuery->ResultFields;
  if (others.size() != ResultFields.size())
    RaiseSQLError("The number of columns  in the " + label +
                  " query must match the  number of columns in the master query");
  // Only types must agree; lengths may differ, as CreateResultTable makes room for the longest.
  // The other part's columns must have been built before.
  for (std::size_t i = 0; i < others.size(); ++i)
    if (others[i].Result.Type != ResultFields[i].Result.Type)
      RaiseSQLError("Type mismatch between column expression '" + others[i].ExpressionText + "' in the " + label +
                    " query and column expression '" + ResultFields[i].ExpressionText + "' in the master query");
}

// --- Columns of the result -----------------------------------------------------------------------------------------

const TResultField* TDataQuery::FindResultColumn(bool aggregates, std::string_view correlation,
                                                 std::string_view name) const {
  for (const TResultField& field : ResultFields) {
    // Without aggregates, MAX(Place) Best is not found as Place, but still as Best: the caption
    // counts whenever no correlation name is given. The first match wins.
    const bool named = (aggregates || field.Aggregate == akNone) && SameText(field.ColumnName, name);
    if (correlation.empty() ? named || SameText(field.Caption, name)
                            : named && SameText(field.CorrelationName, correlation))
      return &field;
  }
  return nullptr;
}

const TResultField* TDataQuery::FindAggregateColumn(const TExpToken& call) const {
  const auto found = std::find_if(ResultFields.begin(), ResultFields.end(), [&](const TResultField& field) {
    return field.Aggregate != akNone && SameExpression(field.Expression.get(), &call);
  });
  // Points into ResultFields, so it holds only until columns are added or removed.
  return found == ResultFields.end() ? nullptr : &*found;
}
