#include <utility>

#include "db/sql/local_statement.h"
#include "db/sql/statement_words.h"
#include "platform/core/text.h"

// --- INSERT --------------------------------------------------------------------------------------------------------

void TDataQuery::ParseInsert() {
  TExpressionParser& parser = Parser();
  RequestLive = true;
  WantKeyword(parser, "INTO", "INTO keyword expected");
  if (!parser.TokenIsName()) FailFound(parser, "Table name expected after INTO clause");
  TSourceTable& table = ParseSourceTable("Table name expected after INTO keyword");
  if (parser.TokenIsName() && !parser.TokenIsKeyword("VALUES") && !parser.TokenIsKeyword("SELECT"))
    table.CorrelationName = parser.TakeText();
  if (table.CorrelationName.empty()) table.CorrelationName = table.TableName;

  const bool in_parentheses = ParseInsertColumns();
  if (parser.TokenIsKeyword("SELECT"))
    ParseInsertSelect();
  else if (parser.TakeKeyword("VALUES"))
    ParseInsertValues();
  else
    FailFound(parser, "VALUES or SELECT  keyword expected");
  if (in_parentheses) Want(parser, ')', "Right parentheses expected after SELECT statement");

  NoAutoInc = parser.TakeKeyword("NOAUTOINC");
  ParseCommit();
  CheckEndOfStatement();
}

// Whether there was a "(" that belongs to the SELECT.
bool TDataQuery::ParseInsertColumns() {
  TExpressionParser& parser = Parser();
  const bool parentheses = parser.Take('(');
  if (!parentheses || parser.TokenIsKeyword("SELECT")) {
    UpdateFields.emplace_back().ColumnName = "*";
    return parentheses;
  }
  do UpdateFields.push_back(CompileInsertColumn());
  while (parser.Take(','));
  Want(parser, ')', "Right parentheses expected after list of table columns");
  return false;
}

void TDataQuery::ParseInsertValues() {
  TExpressionParser& parser = Parser();
  Want(parser, '(', "Left parentheses expected after VALUES keyword");
  do UpdateValues.push_back(CompileInsertValue());
  while (parser.Take(','));
  Want(parser, ')', "Right parentheses expected after list of values");
}

void TDataQuery::ParseInsertSelect() {
  InsertQuery = &Statement.AddQuery();
  InsertQuery->SubQuery = InsertQuery->RequestLive = true;
  InsertQuery->Parse();
}

// --- UPDATE --------------------------------------------------------------------------------------------------------

void TDataQuery::ParseUpdate() {
  TExpressionParser& parser = Parser();
  RequestLive = true;
  const int parentheses = ParseJoinParentheses();
  constexpr std::string_view words_behind[] = {"SET"};
  NameSourceTable(ParseSourceTable("Table name expected"), words_behind);
  WantKeyword(parser, "SET", "SET keyword expected");
  do {
    UpdateFields.push_back(CompileUpdateColumn());
    Want(parser, '=', "Assignment (=) operator expected after column name");
    UpdateValues.push_back(CompileUpdateValue());
  } while (parser.Take(','));

  if (parser.TakeKeyword("FROM"))
    ParseUpdateFrom(parentheses);
  else if (parentheses > 0)
    parser.Fail("Mismatched join parentheses");
  ParseWhere();
  NoAutoInc = parser.TakeKeyword("NOAUTOINC");
  ParseCommit();
  NoJoinOptimize = parser.TakeKeyword("NOJOINOPTIMIZE");
  CheckEndOfStatement();
}

// The first table is the one to be updated, once more.
void TDataQuery::ParseUpdateFrom(int parentheses) {
  constexpr std::string_view words_behind[] = {"LEFT",  "RIGHT",     "INNER",  "JOIN",
                                               "WHERE", "NOAUTOINC", "COMMIT", "NOJOINOPTIMIZE"};
  constexpr std::string_view expected = "Table name expected after FROM keyword";
  const TSourceTable& target = FirstSourceTable();
  parentheses += ParseJoinParentheses();
  TTableReference again;
  again.InMemory = Parser().TakeKeyword("MEMORY");
  again.SetTableName(ParseTableName(expected));
  const std::string correlation = ParseCorrelationName(words_behind);
  if ((again.InMemory && !target.InMemory) || !SameText(again.TableName, target.TableName) ||
      (!correlation.empty() && !SameText(correlation, target.CorrelationName)))
    Parser().Fail(
        "The first source table specified in FROM clause must match the table being updated in the UPDATE statement");
  ParseJoins(parentheses);
  while (Parser().Take(',')) {
    parentheses = ParseJoinParentheses();
    NameSourceTable(ParseSourceTable(expected), words_behind);
    ParseJoins(parentheses);
  }
}

// --- DELETE --------------------------------------------------------------------------------------------------------

void TDataQuery::ParseDelete() {
  constexpr std::string_view words_behind[] = {"LEFT", "RIGHT", "INNER", "JOIN", "WHERE", "COMMIT", "NOJOINOPTIMIZE"};
  TExpressionParser& parser = Parser();
  RequestLive = true;
  ParseSourceTables(words_behind);
  ParseWhere();
  ParseCommit();
  NoJoinOptimize = parser.TakeKeyword("NOJOINOPTIMIZE");
  CheckEndOfStatement();
}
