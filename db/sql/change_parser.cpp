/*
 * Parses INSERT, UPDATE and DELETE statements into the fields of query_. Each method reads its
 * clauses in one fixed order, so an option in the wrong place is left over and refused by
 * CheckEndOfStatement. INSERT and UPDATE collect their targets in UpdateFields and their values in
 * UpdateValues, while an INSERT from a SELECT gets a second query for its source. Lists of words
 * behind a table name keep keywords from being read as correlation names.
 */
#include <utility>

#include "db/sql/local_statement.h"
#include "db/sql/query_parser.h"
#include "db/sql/statement_words.h"
#include "platform/core/text.h"

// --- INSERT --------------------------------------------------------------------------------------------------------

void TQueryParser::ParseInsert() {
  query_.RequestLive = true;
  WantKeyword(parser_, "INTO", "INTO keyword expected");
  if (!parser_.TokenIsName()) FailFound(parser_, "Table name expected after INTO clause");
  TSourceTable& table = ParseSourceTable("Table name expected after INTO keyword");
  // VALUES and SELECT would pass as names too, so they are excluded, or INSERT INTO t VALUES (1)
  // would give t the correlation name VALUES.
  if (parser_.TokenIsName() && !parser_.TokenIsKeyword("VALUES") && !parser_.TokenIsKeyword("SELECT"))
    table.CorrelationName = parser_.TakeText();
  if (table.CorrelationName.empty()) table.CorrelationName = table.TableName;

  const bool in_parentheses = ParseInsertColumns();
  if (parser_.TokenIsKeyword("SELECT"))
    ParseInsertSelect();
  else if (parser_.TakeKeyword("VALUES"))
    ParseInsertValues();
  else
    FailFound(parser_, "VALUES or SELECT  keyword expected");
  // Only a SELECT can get here with the parenthesis open, because ParseInsertColumns returns true
  // only when SELECT is the next word.
  if (in_parentheses) Want(parser_, ')', "Right parentheses expected after SELECT statement");

  query_.NoAutoInc = parser_.TakeKeyword("NOAUTOINC");
  ParseCommit();
  CheckEndOfStatement();
}

// True: a "(" was taken that belongs to the SELECT, so a ")" must follow that.
bool TQueryParser::ParseInsertColumns() {
  const bool parentheses = parser_.Take('(');
  // After "(" a look at the next word decides: SELECT begins the source query, anything else the
  // list of columns. SELECT itself is not taken, since the inner query parses it.
  if (!parentheses || parser_.TokenIsKeyword("SELECT")) {
    // Without a list, one field named "*" stands for the columns. INSERT INTO t VALUES (1, 'a')
    // thus has one update field but two values.
    query_.UpdateFields.emplace_back().ColumnName = "*";
    return parentheses;
  }
  do query_.UpdateFields.push_back(CompileInsertColumn());
  while (parser_.Take(','));
  Want(parser_, ')', "Right parentheses expected after list of table columns");
  return false;
}

void TQueryParser::ParseInsertValues() {
  Want(parser_, '(', "Left parentheses expected after VALUES keyword");
  do query_.UpdateValues.push_back(CompileInsertValue());
  while (parser_.Take(','));
  Want(parser_, ')', "Right parentheses expected after list of values");
}

void TQueryParser::ParseInsertSelect() {
  // The new query belongs to the statement, and InsertQuery only points to it. NOAUTOINC and
  // COMMIT behind the SELECT are read by ParseInsert into the outer query.
  query_.InsertQuery = &query_.Statement.AddQuery();
  query_.InsertQuery->SubQuery = query_.InsertQuery->RequestLive = true;
  query_.InsertQuery->Parse();
}

// --- UPDATE --------------------------------------------------------------------------------------------------------

void TQueryParser::ParseUpdate() {
  query_.RequestLive = true;
  // Parentheses opened before the table, as in UPDATE (t SET, can only be closed among the joins
  // behind FROM. Their number is therefore carried there, and without FROM it must be zero.
  const int parentheses = ParseJoinParentheses();
  constexpr std::string_view words_behind[] = {"SET"};
  NameSourceTable(ParseSourceTable("Table name expected"), words_behind);
  WantKeyword(parser_, "SET", "SET keyword expected");
  do {
    // Field and value are added in pairs, so equal indexes in the two lists belong together.
    query_.UpdateFields.push_back(CompileUpdateColumn());
    Want(parser_, '=', "Assignment (=) operator expected after column name");
    query_.UpdateValues.push_back(CompileUpdateValue());
  } while (parser_.Take(','));

  if (parser_.TakeKeyword("FROM"))
    ParseUpdateFrom(parentheses);
  else if (parentheses > 0)
    parser_.Fail("Mismatched join parentheses");
  ParseWhere();
  query_.NoAutoInc = parser_.TakeKeyword("NOAUTOINC");
  ParseCommit();
  query_.NoJoinOptimize = parser_.TakeKeyword("NOJOINOPTIMIZE");
  CheckEndOfStatement();
}

// FROM begins with the table that is updated, named once more.
void TQueryParser::ParseUpdateFrom(int parentheses) {
  constexpr std::string_view words_behind[] = {"LEFT",  "RIGHT",     "INNER",  "JOIN",
                                               "WHERE", "NOAUTOINC", "COMMIT", "NOJOINOPTIMIZE"};
  constexpr std::string_view expected = "Table name expected after FROM keyword";
  const TSourceTable& target = query_.FirstSourceTable();
  parentheses += ParseJoinParentheses();
  // The repeated table is read into a local variable, so that it doesn't become a second source
  // table. UPDATE t x SET a = 1 FROM T x, u has the two tables t and u.
  TTableReference again;
  again.InMemory = parser_.TakeKeyword("MEMORY");
  again.SetTableName(ParseTableName(expected));
  const std::string correlation = ParseCorrelationName(words_behind);
  // FROM may leave out MEMORY or the correlation name of the target, but may not add MEMORY or
  // give another name. The comparison comes before the joins, while the target is still the only
  // source table that was read.
  if ((again.InMemory && !target.InMemory) || !SameText(again.TableName, target.TableName) ||
      (!correlation.empty() && !SameText(correlation, target.CorrelationName)))
    parser_.Fail(
        "The first source table specified in FROM clause must match the table being updated in the UPDATE statement");
  ParseJoins(parentheses);
  while (parser_.Take(',')) {
    parentheses += ParseJoinParentheses();
    NameSourceTable(ParseSourceTable(expected), words_behind);
    ParseJoins(parentheses);
  }
}

// --- DELETE --------------------------------------------------------------------------------------------------------

void TQueryParser::ParseDelete() {
  constexpr std::string_view words_behind[] = {"LEFT", "RIGHT", "INNER", "JOIN", "WHERE", "COMMIT", "NOJOINOPTIMIZE"};
  query_.RequestLive = true;
  // The target and the joined tables are read together here, beginning with the word FROM.
  ParseSourceTables(words_behind);
  ParseWhere();
  ParseCommit();
  query_.NoJoinOptimize = parser_.TakeKeyword("NOJOINOPTIMIZE");
  CheckEndOfStatement();
}
