/*
 * Fills a TDataQuery from the tokens of one SELECT, clause after clause in a fixed order, passing
 * over an optional clause whose first word is not there. ParseSelect reads the first part through
 * ParseQuery, then adds a query for each UNION and links it to the part before, so that the parts
 * form a list with the first as its head. An ORDER BY behind the last part, and a TOP after it, go
 * to that head. A clause out of its place stays unread for the next check to stumble on.
 */
#include <iterator>
#include <utility>

#include "db/sql/local_statement.h"
#include "db/sql/query_parser.h"
#include "db/sql/statement_words.h"

namespace {

// What may follow a table of FROM, so that it is no correlation name. The last two only do so in an INSERT ... SELECT.
constexpr std::string_view WordsBehindTable[] = {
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
  // The first name turns out to be the table's once a dot follows: for t.a, ColumnName holds "t"
  // until "a" is read, then "t" moves to CorrelationName.
  if (parser.Take('.')) field.CorrelationName = std::exchange(field.ColumnName, WantName(parser, expected));
  return field;
}

}  // namespace

void TQueryParser::ParseSelect() {
  ParseQuery();
  // A loop and not a recursion, so that thousands of parts need no more stack than two. The body
  // sets last->UnionQuery before the step to it.
  for (TDataQuery* last = &query_; parser_.TakeKeyword("UNION"); last = last->UnionQuery) {
    if (last->HasOrderBy()) parser_.Fail("You cannot use an ORDER BY clause within a UNIONed query");
    last->UnionAll = parser_.TakeKeyword("ALL");
    TDataQuery& part = query_.Statement.AddQuery();
    part.Kind = skSelect;
    part.RequestLive = last->RequestLive = true;
    // The links must stand before the part is read, because ParseQuery leaves ORDER BY unread in a
    // union part.
    part.UnionOwner = last;
    last->UnionQuery = &part;
    TQueryParser(part).ParseQuery();
  }
  if (query_.HasUnion()) {
    ParseOrderBy();
    ParseTop();
  }
  // A subselect is followed by the rest of the outer statement, so only the outermost query may
  // ask for the end.
  if (!query_.SubQuery) CheckEndOfStatement();
}

// One SELECT, without what belongs to a whole UNION.
void TQueryParser::ParseQuery() {
  const bool in_parentheses = parser_.Take('(');
  WantKeyword(parser_, "SELECT", "SELECT keyword expected");
  parser_.TakeKeyword("ALL");
  query_.Distinct = parser_.TakeKeyword("DISTINCT");
  do ParseResultField();
  while (parser_.Take(','));
  // COUNT(*) has "*" as its column name too, hence the look at the aggregate.
  query_.SelectAll = query_.ResultFields.size() == 1 && query_.ResultFields[0].ColumnName == "*" &&
                     query_.ResultFields[0].Aggregate == akNone;
  ParseInto();
  ParseFrom();
  ParseWhere();
  ParseGroupBy();
  if (parser_.TakeKeyword("HAVING")) ParseHavingClause();
  if (!query_.IsUnionPart()) ParseOrderBy();
  ParseTop();
  if (parser_.TakeKeyword("WITH")) {
    WantKeyword(parser_, "LOCKS", "LOCKS keyword expected after WITH keyword");
    query_.WithLocks = true;
  }
  ParseLanguage();
  ParseEncrypted();
  query_.NoJoinOptimize = parser_.TakeKeyword("NOJOINOPTIMIZE");
  if (in_parentheses) Want(parser_, ')', "Right parentheses expected after SELECT statement");
}

void TQueryParser::ParseResultField() {
  TResultField& field = query_.ResultFields.emplace_back();
  CompileResultColumn(field);
  // Without AS, a name is a caption unless it is INTO or FROM, which begin the next clauses and
  // would pass for names.
  if (parser_.TakeKeyword("AS"))
    field.Caption = WantName(parser_, "Symbol or string expected after AS keyword");
  else if (parser_.TokenIsName() && !parser_.TokenIsKeyword("INTO") && !parser_.TokenIsKeyword("FROM"))
    field.Caption = parser_.TakeText();
  else
    return;
  field.DefaultCaption = false;
  // Of a qualified caption only the last name stays: x.d gives "d".
  if (parser_.Take('.')) field.Caption = WantName(parser_, "Symbol or string expected after table correlation name");
}

void TQueryParser::ParseInto() {
  if (!parser_.TakeKeyword("INTO")) return;
  if (!query_.IsMaster()) parser_.Fail("The INTO clause can only be used with the master query");
  if (!parser_.TokenIsKeyword("MEMORY")) {
    query_.Target.SetTableName(ParseTableName("Result table name expected in INTO clause"));
    return;
  }
  parser_.NextToken();
  query_.Target.InMemory = true;
  if (parser_.TokenIsName()) query_.Target.SetTableName(parser_.TakeText());
}

void TQueryParser::ParseFrom() {
  const bool inserts = query_.Statement.MasterQuery().InsertQuery != nullptr;
  // The count is cut by two outside an INSERT, so NOAUTOINC and COMMIT have to remain the last
  // entries of the array.
  ParseSourceTables(TWords(WordsBehindTable, std::size(WordsBehindTable) - (inserts ? 0 : 2)));
}

void TQueryParser::ParseGroupBy() {
  if (!parser_.TakeKeyword("GROUP")) return;
  WantKeyword(parser_, "BY", "BY keyword expected after GROUP keyword");
  query_.HasGroupBy = true;
  do
    query_.GroupByFields.push_back(
        ParseResultColumn(parser_, "Column name or column number expected in GROUP BY clause"));
  while (parser_.Take(','));
}

void TQueryParser::ParseOrderBy() {
  if (!parser_.TakeKeyword("ORDER")) return;
  WantKeyword(parser_, "BY", "BY keyword expected after ORDER keyword");
  do {
    TOrderByField& field = query_.OrderByFields.emplace_back();
    // Only the shared base part is assigned; the direction is read after it and belongs to the
    // ORDER BY field alone.
    static_cast<TGroupByField&>(field) =
        ParseResultColumn(parser_, "Column name or column number expected in ORDER BY clause");
    if (!parser_.TakeKeyword("ASC") && !parser_.TakeKeyword("ASCENDING"))
      field.Descending = parser_.TakeKeyword("DESC") || parser_.TakeKeyword("DESCENDING");
  } while (parser_.Take(','));
  query_.OrderNoCase = parser_.TakeKeyword("NOCASE");
}
