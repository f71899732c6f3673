#include <iterator>
#include <utility>

#include "db/sql/local_statement.h"
#include "db/sql/statement_words.h"

namespace {

// What may follow a table of FROM, so that it is no correlation name. The last two only do so in an INSERT ... SELECT.
constexpr std::string_view words_behind_table[] = {
    "LEFT",  "RIGHT", "INNER",     "JOIN",     "WHERE",          "ORDER", "GROUP",     "HAVING", "TOP",
    "RANGE", "WITH",  "ENCRYPTED", "LANGUAGE", "NOJOINOPTIMIZE", "UNION", "NOAUTOINC", "COMMIT"};

// A name, a qualified name, or a place in the select list.
TGroupByField ParseResultColumn(TExpressionParser& parser, std::string_view expected) {
  TGroupByField field;
  if (parser.TokenIs(lkInteger)) {
    field.ColumnNo = WantInteger(parser, expected);
    return field;
  }
  field.ColumnName = WantName(parser, expected);
  if (parser.Take('.')) field.CorrelationName = std::exchange(field.ColumnName, WantName(parser, expected));
  return field;
}

}  // namespace

void TDataQuery::ParseSelect() {
  TExpressionParser& parser = Parser();
  ParseQuery();
  for (TDataQuery* last = this; parser.TakeKeyword("UNION"); last = last->UnionQuery) {
    if (last->HasOrderBy()) parser.Fail("You cannot use an ORDER BY clause within a UNIONed query");
    last->UnionAll = parser.TakeKeyword("ALL");
    TDataQuery& part = Statement.AddQuery();
    part.Kind = skSelect;
    part.RequestLive = last->RequestLive = true;
    part.UnionOwner = last;
    last->UnionQuery = &part;
    part.ParseQuery();
  }
  if (HasUnion()) {
    ParseOrderBy();
    ParseTop();
  }
  if (!SubQuery) CheckEndOfStatement();
}

// One SELECT, without what belongs to a whole UNION.
void TDataQuery::ParseQuery() {
  TExpressionParser& parser = Parser();
  const bool in_parentheses = parser.Take('(');
  WantKeyword(parser, "SELECT", "SELECT keyword expected");
  parser.TakeKeyword("ALL");
  Distinct = parser.TakeKeyword("DISTINCT");
  do ParseResultField();
  while (parser.Take(','));
  SelectAll = ResultFields.size() == 1 && ResultFields[0].ColumnName == "*" && ResultFields[0].Aggregate == akNone;
  ParseInto();
  ParseFrom();
  ParseWhere();
  ParseGroupBy();
  if (parser.TakeKeyword("HAVING")) ParseHavingClause();
  if (!IsUnionPart()) ParseOrderBy();
  ParseTop();
  if (parser.TakeKeyword("WITH")) {
    WantKeyword(parser, "LOCKS", "LOCKS keyword expected after WITH keyword");
    WithLocks = true;
  }
  ParseLanguage();
  ParseEncrypted();
  NoJoinOptimize = parser.TakeKeyword("NOJOINOPTIMIZE");
  if (in_parentheses) Want(parser, ')', "Right parentheses expected after SELECT statement");
}

void TDataQuery::ParseResultField() {
  TExpressionParser& parser = Parser();
  TResultField& field = ResultFields.emplace_back();
  CompileResultColumn(field);
  if (parser.TakeKeyword("AS"))
    field.Caption = WantName(parser, "Symbol or string expected after AS keyword");
  else if (parser.TokenIsName() && !parser.TokenIsKeyword("INTO") && !parser.TokenIsKeyword("FROM"))
    field.Caption = parser.TakeText();
  else
    return;
  field.DefaultCaption = false;
  if (parser.Take('.')) field.Caption = WantName(parser, "Symbol or string expected after table correlation name");
}

void TDataQuery::ParseInto() {
  TExpressionParser& parser = Parser();
  if (!parser.TakeKeyword("INTO")) return;
  if (!IsMaster()) parser.Fail("The INTO clause can only be used with the master query");
  if (!parser.TokenIsKeyword("MEMORY")) {
    Target.SetTableName(ParseTableName("Result table name expected in INTO clause"));
    return;
  }
  parser.NextToken();
  Target.InMemory = true;
  if (parser.TokenIsName()) Target.SetTableName(parser.TakeText());
}

void TDataQuery::ParseSourceTables(TWords words_behind) {
  TExpressionParser& parser = Parser();
  WantKeyword(parser, "FROM", "FROM keyword expected");
  do {
    const int parentheses = ParseJoinParentheses();
    NameSourceTable(ParseSourceTable("Table name expected after FROM keyword"), words_behind);
    ParseJoins(parentheses);
  } while (parser.Take(','));
}

void TDataQuery::ParseFrom() {
  const bool inserts = Statement.MasterQuery().InsertQuery != nullptr;
  ParseSourceTables(TWords(words_behind_table, std::size(words_behind_table) - (inserts ? 0 : 2)));
}

void TDataQuery::ParseGroupBy() {
  TExpressionParser& parser = Parser();
  if (!parser.TakeKeyword("GROUP")) return;
  WantKeyword(parser, "BY", "BY keyword expected after GROUP keyword");
  HasGroupBy = true;
  do GroupByFields.push_back(ParseResultColumn(parser, "Column name or column number expected in GROUP BY clause"));
  while (parser.Take(','));
}

void TDataQuery::ParseOrderBy() {
  TExpressionParser& parser = Parser();
  if (!parser.TakeKeyword("ORDER")) return;
  WantKeyword(parser, "BY", "BY keyword expected after ORDER keyword");
  do {
    TOrderByField& field = OrderByFields.emplace_back();
    static_cast<TGroupByField&>(field) =
        ParseResultColumn(parser, "Column name or column number expected in ORDER BY clause");
    if (!parser.TakeKeyword("ASC") && !parser.TakeKeyword("ASCENDING"))
      field.Descending = parser.TakeKeyword("DESC") || parser.TakeKeyword("DESCENDING");
  } while (parser.Take(','));
  OrderNoCase = parser.TakeKeyword("NOCASE");
}
