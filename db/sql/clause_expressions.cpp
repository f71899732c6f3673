/*
 * Parses the expressions and names inside the clauses of SQL statements and stores them in query_
 * or returns them. The methods go through ParseClause, directly or through a helper, or read
 * tokens themselves when only a name is wanted. The caller's choice of grammar level and flags
 * decides how much is read and what may occur in it. Columns in conditions are not looked up here;
 * the trees only keep their names for a later check.
 */
#include <cstdint>
#include <utility>

#include "db/expression/expression_types.h"
#include "db/sql/query_parser.h"
#include "db/sql/statement_words.h"
#include "db/values/engine_error.h"

namespace {

// `empty`: the message when nothing follows.
TExpTokenPtr ParseClause(TExpressionParser& parser, std::string_view clause, std::string_view empty,
                         TExpTokenPtr (TExpressionParser::*level)(TParseFlags), TParseFlags flags) {
  // This object lives until the expression is parsed, so it covers the whole clause and ends when
  // the function returns.
  const TClause words(parser, clause);
  if (parser.TokenIs(lkEnd) || parser.TokenIs(';')) parser.Fail(empty);
  // The mark is what GetMarkedText later measures from. A caller that wants the source text must
  // fetch it before the next clause is parsed, because that sets a new mark.
  parser.MarkExpressionStart();
  return (parser.*level)(flags);
}

TExpressionCheck CheckIn(std::string_view clause) {
  TExpressionCheck check;
  check.ErrorCode = ENGINE_SQLPARSE;
  check.Context = clause;
  // No column can be resolved, so clauses checked this way are limited to constants.
  check.ResolveColumn = [](TExpToken&) { return false; };
  return check;
}

// The name of a column, which may stand in quotes. Empty: the node is no name.
std::string NameOf(const TExpToken& node) {
  if (node.Kind == etColumn) return node.ColumnName;
  // An empty string in quotes gives an empty name as well, so callers treat '' just like a number:
  // as no name.
  return node.Kind == etConstant && node.DataType == eftString ? node.AsText() : "";
}

TUpdateField TargetColumn(const TExpressionParser& parser, const TExpToken& node) {
  TUpdateField field;
  field.ColumnName = NameOf(node);
  if (field.ColumnName.empty()) parser.Fail("Table column name is empty");
  field.CorrelationName = node.TableName;
  // The caption is the column as written in the statement, so x.d keeps its prefix there, while
  // ColumnName is d and CorrelationName is x.
  field.Caption = parser.GetMarkedText();
  return field;
}

// Reads an expression of constants and returns the text that it gives.
std::string ParseTextClause(TExpressionParser& parser, std::string_view clause, std::string_view empty) {
  const TExpTokenPtr tree = ParseClause(parser, clause, empty, &TExpressionParser::ParseAdditive, 0);
  // The check comes before the evaluation and refuses columns. That is why the evaluation can do
  // without a record and an expression context.
  CheckExpressionTypes(*tree, CheckIn(clause));
  const TExpTokenPtr text = EvaluateExpression(*tree, nullptr, {});
  // A constant of another type, such as a number, gets the same message as a clause with nothing
  // in it.
  if (!text->Value().IsText()) parser.Fail(empty);
  return text->AsText();
}

// An aggregate operator that isn't listed here ends up as akNone, and its column would then pass
// for one without an aggregate. A new operator in IsAggregate therefore needs a case here.
TAggregateKind KindOfAggregate(TExpOperator op) {
  switch (op) {
    case opSum: return akSum;
    case opRunSum: return akRunSum;
    case opCount: return akCount;
    case opMin: return akMin;
    case opMax: return akMax;
    case opAvg: return akAvg;
    default: return akNone;
  }
}

}  // namespace

// --- Select list ---------------------------------------------------------------------------------------------------

void TQueryParser::CompileResultColumn(TResultField& field) {
  field.Expression =
      ParseClause(parser_, "source column expression", "Source column expression is empty",
                  &TExpressionParser::ParseExpression, pfAggregates | pfAllColumns | pfExtendedPredicates);
  field.ExpressionText = parser_.GetMarkedText();
  const TExpToken& tree = *field.Expression;
  if (tree.Kind == etColumn) {
    field.CorrelationName = tree.TableName;
    field.SetColumnName(tree.ColumnName);
    return;
  }
  if (tree.Kind != etFunction || !IsAggregate(tree.Operator)) {
    // Reached only when the top of the tree is no aggregate, so one found anywhere below is part
    // of a larger expression, as in SUM(X) + 1.
    if (ContainsAggregate(&tree)) parser_.Fail("Aggregate functions cannot be used within expressions");
    field.IsExpression = true;
    return;
  }
  field.Aggregate = KindOfAggregate(tree.Operator);
  const TExpToken& argument = *tree.Args[0];
  // Only the argument is searched, because the tree itself begins with an aggregate and would
  // always match.
  if (ContainsAggregate(&argument)) parser_.Fail("Aggregate functions cannot be nested");
  field.IsExpression = argument.Kind != etColumn;
  if (field.IsExpression) return;
  field.CorrelationName = argument.TableName;
  field.ColumnName = argument.ColumnName;  // but no caption: that will be "Sum Of ..."
}

// --- Columns and values of INSERT and UPDATE -----------------------------------------------------------------------

TUpdateField TQueryParser::CompileInsertColumn() {
  const TExpTokenPtr node =
      ParseClause(parser_, "table column", "Table column name is empty", &TExpressionParser::ParseExpression, 0);
  return TargetColumn(parser_, *node);
}

// ParsePrimary stops behind the name. A full expression would take the "=" for a comparison and
// read a = 1 as one condition, leaving no assignment for ParseUpdate. In the column list of an
// INSERT a "," or ")" follows, so that problem doesn't arise.
TUpdateField TQueryParser::CompileUpdateColumn() {
  const TExpTokenPtr node =
      ParseClause(parser_, "table column", "Table column name is empty", &TExpressionParser::ParsePrimary, 0);
  return TargetColumn(parser_, *node);
}

TUpdateValue TQueryParser::CompileInsertValue() {
  TUpdateValue value;
  // pfParameters admits "?" as a value. The flag is not given for column names.
  value.Expression = ParseClause(parser_, "value expression", "Value expression is empty",
                                 &TExpressionParser::ParseExpression, pfParameters);
  value.Text = parser_.GetMarkedText();
  return value;
}

// --- Definitions ---------------------------------------------------------------------------------------------------

// `type` stays as it is when the definition gives none.
void TQueryParser::CompileColumnDefinition(std::string& name, TColumnType& type, bool type_is_optional) {
  constexpr std::string_view clause = "table column", empty = "Table column name is empty";
  // The tree is a temporary that is gone after this statement, which is fine because NameOf
  // returns a string of its own.
  name = NameOf(*ParseClause(parser_, clause, empty, &TExpressionParser::ParsePrimary, 0));
  if (name.empty()) parser_.Fail(empty);

  // The clause object within ParseClause ended with that call, so the data type needs another one.
  const TClause words(parser_, clause);
  TExpToken node;
  parser_.ParseDataType(node, 0, type_is_optional);
  if (node.DataType == eftNone) return;
  // The arguments of the type are checked before the type is built from them.
  CheckTypeArguments(node, CheckIn(clause));
  type = TColumnType::Of(node);
}

std::string TQueryParser::CompileIndexColumn(bool refuse_correlation) {
  constexpr std::string_view empty = "Index column name is empty";
  const TExpTokenPtr node = ParseClause(parser_, "index column", empty, &TExpressionParser::ParsePrimary, 0);
  // Callers choose whether a prefix, as in t.a, is an error. Where it is allowed, it is dropped
  // and only the column name returned.
  if (refuse_correlation && !node->TableName.empty())
    parser_.Fail("Invalid use of table correlation name '" + node->TableName + "' specified in indexed columns");
  std::string name = NameOf(*node);
  if (name.empty()) parser_.Fail(empty);
  return name;
}

void TQueryParser::ParseIndexName() {
  constexpr std::string_view expected = "Table name expected after DROP INDEX keywords";
  ParseTarget(expected);
  Want(parser_, '.', expected);
  // The index name stays empty when no name follows the "." and also when the name in quotes is
  // empty. The next line catches both.
  if (parser_.TokenIsName()) query_.IndexName = parser_.TakeText();
  if (query_.IndexName.empty()) parser_.Fail("Index name expression is empty");
}

// Reads a constant with an optional sign. For -5 the tree is a unary node with 5 on its left, and
// the sign is applied here without evaluating the tree.
std::int32_t TQueryParser::ParseAutoIncStart() {
  const TExpTokenPtr node = ParseClause(parser_, "next auto-increment number", "Next auto-increment number is empty",
                                        &TExpressionParser::ParseUnary, 0);
  const TExpToken& constant = node->Kind == etUnary ? *node->Left : *node;
  const std::int64_t sign = node->Operator == opNegate ? -1 : 1, value = sign * constant.Value().Integer;
  const bool integer = constant.Kind == etConstant && IsIntegerType(constant.DataType);
  // The value is computed in 64 bits and compared with itself cut to 32. 2147483648 becomes
  // -2147483648 when cut, so it differs and is refused.
  if (!integer || value != static_cast<std::int32_t>(value))
    parser_.Fail("Integer constant expected after AUTOINC keyword, instead found '" + node->Text + "'");
  return static_cast<std::int32_t>(value);
}

std::string TQueryParser::ParseStopWords() { return ParseTextClause(parser_, "stop words", "Stop words are empty"); }

std::string TQueryParser::ParseCharacterSet() {
  return ParseTextClause(parser_, "character set", "Character set is empty");
}

// --- Conditions ----------------------------------------------------------------------------------------------------

TExpTokenPtr TQueryParser::ParseJoinCondition() {
  return ParseClause(parser_, "JOIN clause", "JOIN clause is empty", &TExpressionParser::ParseExpression,
                     pfExtendedPredicates | pfParameters);
}

void TQueryParser::ParseWhereClause() {
  query_.WhereCondition =
      ParseClause(parser_, "WHERE clause", "WHERE clause is empty", &TExpressionParser::ParseExpression,
                  pfExtendedPredicates | pfParameters | pfSubSelects);
}

// Aggregates are admitted here, but neither parameters nor subselects. The aggregate calls stay in
// the tree until the query replaces them with columns of its result.
void TQueryParser::ParseHavingClause() {
  query_.HavingCondition = ParseClause(parser_, "HAVING clause", "HAVING clause is empty",
                                       &TExpressionParser::ParseExpression, pfAggregates);
}
