/*
 * Turns the text of an SQL statement into queries owned by a TLocalStatement. SetText makes the
 * first token current, and ParseStatement then adds the first query, whose Parse picks the method
 * for the kind of statement by the leading words. Nested subselects come back through
 * ParseSubSelect and join the same list of queries. All of them share one token stream, so each
 * method has to leave the first token it does not use as the current one. The rest are helpers for
 * words, table names, joins and options that the parsers of the single statements call.
 */
#include <algorithm>
#include <charconv>
#include <iterator>
#include <utility>

#include "db/engine/engine.h"
#include "db/engine/local_directory.h"
#include "db/sql/local_statement.h"
#include "db/sql/statement_words.h"
#include "db/values/engine_error.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

// --- Words ---------------------------------------------------------------------------------------------------------

void FailFound(const TExpressionParser& parser, std::string_view expected) {
  // Callers carry on after this as if it does not return, so Fail has to throw.
  parser.Fail(std::string(expected) + ", instead found '" + parser.GetTokenText() + "'");
}

void WantKeyword(TExpressionParser& parser, std::string_view word, std::string_view expected) {
  if (!parser.TakeKeyword(word)) FailFound(parser, expected);
}

void Want(TExpressionParser& parser, int kind, std::string_view expected) {
  if (!parser.Take(kind)) FailFound(parser, expected);
}

std::string WantName(TExpressionParser& parser, std::string_view expected) {
  if (!parser.TokenIsName()) FailFound(parser, expected);
  return parser.TakeText();
}

std::string WantText(TExpressionParser& parser, std::string_view expected) {
  // Takes a token of whatever kind, unlike WantName; only the end of the text is refused.
  if (parser.TokenIs(lkEnd)) FailFound(parser, expected);
  return parser.TakeText();
}

int WantInteger(TExpressionParser& parser, std::string_view expected, int most) {
  const std::string text = parser.GetTokenText();
  int number = 0;
  // Digits too many for an int, such as 99999999999, make from_chars report an error and end in
  // the same message as a word would.
  const bool read = std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc();
  if (!parser.TokenIs(lkInteger) || !read || number > most) FailFound(parser, expected);
  // Moves on only after success, so that the message shows the token that was refused.
  parser.NextToken();
  return number;
}

// --- The statement -------------------------------------------------------------------------------------------------

TLocalStatement::TLocalStatement(std::shared_ptr<TLocalDirectory> database) : database_(std::move(database)) {
  parser_.ErrorCode = ENGINE_SQLPARSE;
  parser_.Context = "SQL statement";
}

TLocalStatement::~TLocalStatement() = default;

TDataSession& TLocalStatement::Session() const { return database_->Session(); }

// Each query has its own allocation, so references and union links to it hold while the list
// grows.
TDataQuery& TLocalStatement::AddQuery() { return *queries_.emplace_back(std::make_unique<TDataQuery>(*this)); }

void TLocalStatement::SetText(std::string_view sql) {
  parser_.SetText(sql);
  // The parse methods look at the current token, so the first one has to be fetched here.
  parser_.NextToken();
}

void TLocalStatement::ParseStatement() {
  const auto clear = [this] {
    // The parameters point into the trees of the queries, so they go first.
    param_tokens_.clear();
    queries_.clear();
  };
  clear();
  try {
    AddQuery().Parse();
  } catch (...) {
    clear();  // some parameters are gone with their trees
    throw;
  }
}

TSubSelect* TLocalStatement::ParseSubSelect() {
  const TClause clause(parser_, "SQL statement");
  TDataQuery& query = AddQuery();
  // Set before parsing, because ParseSelect asks for SubQuery to leave out the check for the end
  // of the statement.
  query.SubQuery = query.RequestLive = true;
  query.Parse();
  // The statement keeps the query; the caller gets a plain pointer that lasts until the queries
  // are cleared.
  return &query;
}

// --- Kinds of statements -------------------------------------------------------------------------------------------

std::string_view TDataQuery::KindName(SQLStatementKind kind) {
  // Indexed by the kind, so the order has to follow SQLStatementKind. A kind beyond the table gets
  // the name of skNone.
  constexpr std::string_view names[] = {"UNKNOWN",           "SELECT",      "INSERT",     "UPDATE",       "DELETE",
                                        "CREATE TABLE",      "ALTER TABLE", "DROP TABLE", "CREATE INDEX", "DROP INDEX",
                                        "START TRANSACTION", "ROLLBACK",    "COMMIT"};
  return names[kind < std::size(names) ? kind : skNone];
}

void TDataQuery::Parse() {
  TExpressionParser& parser = Parser();
  const auto parse_as = [this](SQLStatementKind kind, void (TDataQuery::*parse)()) {
    // Kind is set first, since the message about a missing end of statement names it.
    Kind = kind;
    (this->*parse)();
  };
  // The token is only looked at here: ParseSelect takes the parenthesis and SELECT itself, while
  // the words INSERT, UPDATE and DELETE are taken before their methods run.
  if (parser.TokenIs('(') || parser.TokenIsKeyword("SELECT")) return parse_as(skSelect, &TDataQuery::ParseSelect);
  if (parser.TakeKeyword("INSERT")) return parse_as(skInsert, &TDataQuery::ParseInsert);
  if (parser.TakeKeyword("UPDATE")) return parse_as(skUpdate, &TDataQuery::ParseUpdate);
  if (parser.TakeKeyword("DELETE")) return parse_as(skDelete, &TDataQuery::ParseDelete);
  if (parser.TakeKeyword("CREATE")) {
    if (parser.TakeKeyword("TABLE")) return parse_as(skCreateTable, &TDataQuery::ParseCreateTable);
    // These words are left in place because they already belong to what ParseCreateIndex reads.
    for (const auto* word : {"INDEX", "UNIQUE", "ASC", "ASCENDING", "DESC", "DESCENDING", "NOCASE"})
      if (parser.TokenIsKeyword(word)) return parse_as(skCreateIndex, &TDataQuery::ParseCreateIndex);
    FailFound(parser, "TABLE, INDEX, UNIQUE, ASC, ASCENDING, DESC, DESCENDING, or NOCASE keyword expected");
  }
  if (parser.TakeKeyword("ALTER")) {
    WantKeyword(parser, "TABLE", "TABLE keyword expected");
    return parse_as(skAlterTable, &TDataQuery::ParseAlterTable);
  }
  if (parser.TakeKeyword("DROP")) {
    if (parser.TakeKeyword("TABLE")) return parse_as(skDropTable, &TDataQuery::ParseDropTable);
    WantKeyword(parser, "INDEX", "TABLE or INDEX keyword expected");
    return parse_as(skDropIndex, &TDataQuery::ParseDropIndex);
  }
  // Transaction statements consist of a few words and have no method of their own. They are the
  // only ones to reach the check at the end, as the others return from their branches.
  if (parser.TakeKeyword("START")) {
    WantKeyword(parser, "TRANSACTION", "TRANSACTION keyword expected");
    Kind = skStartTransaction;
  } else if (parser.TakeKeyword("ROLLBACK")) {
    Kind = skRollback;
    // WORK may be left out and changes nothing.
    parser.TakeKeyword("WORK");
  } else if (parser.TakeKeyword("COMMIT")) {
    Kind = skCommit;
    parser.TakeKeyword("WORK");
    CommitFlush = parser.TakeKeyword("FLUSH");
  } else {
    FailFound(parser, "SELECT, INSERT, UPDATE, DELETE, CREATE, ALTER, or DROP keyword expected");
  }
  CheckEndOfStatement();
}

TExpressionParser& TDataQuery::Parser() const { return Statement.Parser(); }

void TDataQuery::CheckEndOfStatement() {
  if (!Parser().Take(';') && !Parser().TokenIs(lkEnd))
    FailFound(Parser(), "End of " + std::string(KindName(Kind)) + " statement expected");
}

// --- Tables --------------------------------------------------------------------------------------------------------

std::string TDataQuery::ParseTableName(std::string_view expected) {
  const auto part = [&] {
    // A name from which no file name can be drawn is refused like a token that is no name at all,
    // with the same message.
    const bool named = !ExtractBareFileName(SlashesToBackslashes(Parser().GetTokenText()), ".DAT").empty();
    if (!named) FailFound(Parser(), expected);
    return WantName(Parser(), expected);
  };
  std::string name = part();
  // One folder at most may stand before the table: Old\r is read as two names and joined again.
  if (Parser().Take('\\')) name += '\\' + part();
  return name;
}

void TDataQuery::ParseTarget(std::string_view expected) {
  Target.InMemory = Parser().TakeKeyword("MEMORY");
  Target.SetTableName(ParseTableName(expected));
}

TSourceTable& TDataQuery::ParseSourceTable(std::string_view expected) {
  // The number is taken before the table joins the list, so the first one gets 1. Tables are
  // allocated singly because joins keep pointers to them.
  auto table = std::make_unique<TSourceTable>(*this, static_cast<int>(SourceTables.size()) + 1);
  table->InMemory = Parser().TakeKeyword("MEMORY");
  table->SetTableName(ParseTableName(expected));
  return *SourceTables.emplace_back(std::move(table));
}

namespace {

constexpr std::string_view full_join = "Full outer joins are currently not supported in SQL SELECT statements";

}  // namespace

std::string TDataQuery::ParseCorrelationName(TWords words_behind) {
  TExpressionParser& parser = Parser();
  // After AS each name will do, even one of the words that would otherwise end the table.
  if (parser.TakeKeyword("AS")) return WantName(parser, "Symbol or string expected after AS keyword");
  const auto is_current = [&](std::string_view word) { return parser.TokenIsKeyword(word); };
  if (!parser.TokenIsName() || std::any_of(words_behind.begin(), words_behind.end(), is_current)) return {};
  // FULL is not among the words behind a table, as it may be a correlation name. Only the next
  // word decides: "t FULL JOIN u" fails with the message about outer joins, while "t FULL" names
  // the table FULL.
  const bool full = parser.TokenIsKeyword("FULL");
  std::string name = parser.TakeText();
  if (full && (parser.TokenIsKeyword("JOIN") || parser.TokenIsKeyword("OUTER"))) parser.Fail(std::string(full_join));
  return name;
}

void TDataQuery::NameSourceTable(TSourceTable& table, TWords words_behind) {
  table.CorrelationName = ParseCorrelationName(words_behind);
  // A table without a correlation name goes by its own, so "FROM t, t" is a duplicate and "FROM t,
  // t x" is not.
  if (table.CorrelationName.empty()) table.CorrelationName = table.TableName;
  CheckDuplicateCorrelation(table);
}

void TDataQuery::CheckDuplicateCorrelation(const TSourceTable& table) const {
  // The table is already in the list when it is checked, so it has to pass over itself.
  for (const auto& other : SourceTables)
    if (other.get() != &table && SameText(other->CorrelationName, table.CorrelationName))
      Parser().Fail("Duplicate table correlation name '" + table.CorrelationName + "' found in source tables");
}

int TDataQuery::ParseJoinParentheses() {
  // Counts the parentheses opened before the first table; the count goes to ParseJoins, which
  // looks for the closing ones.
  int count = 0;
  while (Parser().Take('(')) ++count;
  return count;
}

void TDataQuery::ParseJoins(int parentheses) {
  TExpressionParser& parser = Parser();
  for (;;) {
    // JOIN without a word before it is an inner join.
    TJoinKind kind = jkInner;
    if (parser.TakeKeyword("INNER")) {
      WantKeyword(parser, "JOIN", "JOIN keyword expected after INNER keyword");
    } else if (parser.TakeKeyword("LEFT")) {
      kind = jkLeftOuter;
      parser.TakeKeyword("OUTER");
      WantKeyword(parser, "JOIN", "JOIN keyword expected after LEFT or OUTER keyword");
    } else if (parser.TakeKeyword("RIGHT")) {
      kind = jkRightOuter;
      parser.TakeKeyword("OUTER");
      WantKeyword(parser, "JOIN", "JOIN keyword expected after RIGHT or OUTER keyword");
    } else if (parser.TokenIsKeyword("FULL")) {
      parser.Fail(std::string(full_join));
    } else if (!parser.TakeKeyword("JOIN")) {
      break;
    }
    TSourceTable& table = ParseSourceTable("Table name expected after JOIN keyword");
    // Behind a joined table only ON has to be kept from being read as a correlation name.
    constexpr std::string_view words_behind[] = {"ON"};
    NameSourceTable(table, words_behind);
    WantKeyword(parser, "ON", "ON keyword expected in JOIN clause");
    JoinExpressions.push_back({kind, &table, ParseJoinCondition()});
    // For ((a JOIN b ON ...) JOIN c ON ...) the count goes from 2 to 1 after b and to 0 after c.
    // At 0 no more are taken, so the closing parenthesis of a surrounding subselect stays for its
    // owner.
    for (; parentheses > 0 && parser.Take(')'); --parentheses) {
    }
  }
  // Also catches parentheses that were opened with no join following.
  if (parentheses > 0) parser.Fail("Mismatched join parentheses");
}

// --- Options -------------------------------------------------------------------------------------------------------

void TDataQuery::ParseWhere() {
  if (Parser().TakeKeyword("WHERE")) ParseWhereClause();
}

void TDataQuery::ParseTop() {
  if (Parser().TakeKeyword("TOP")) TopCount = WantInteger(Parser(), "Integer value expected after TOP keyword");
}

void TDataQuery::ParseLanguage() {
  TExpressionParser& parser = Parser();
  if (!parser.TakeKeyword("LANGUAGE")) return;
  // The text is checked against the known names and not by the kind of token; it is read before
  // NextToken replaces it.
  const std::string language = parser.GetTokenText();
  if (!LanguageNameExists(language))
    parser.Fail("Invalid language constant '" + language + "' specified after LANGUAGE keyword");
  Options.LanguageID = LanguageNameToID(language);
  parser.NextToken();

  // SORT is read only behind a language, because sort names are looked up for that language and
  // LanguageID must be set by then.
  if (!parser.TakeKeyword("SORT")) return;
  const std::string sort = parser.GetTokenText();
  if (!SortNameExists(*Options.LanguageID, sort))
    parser.Fail("Invalid sort constant '" + sort + "' specified after SORT keyword");
  Options.SortID = SortNameToID(*Options.LanguageID, sort);
  parser.NextToken();
}

void TDataQuery::ParseEncrypted() {
  if (!Parser().TakeKeyword("ENCRYPTED")) return;
  WantKeyword(Parser(), "WITH", "WITH keyword expected after ENCRYPTED keyword");
  // Since WantText is used, a password may be a quoted string, a word or a number.
  Options.Password = WantText(Parser(), "Password expected after WITH keyword");
}

void TDataQuery::ParseCommit() {
  TExpressionParser& parser = Parser();
  if (!parser.TakeKeyword("COMMIT")) return;
  // INTERVAL and FLUSH may stand alone or together, in this order: COMMIT INTERVAL 100 FLUSH sets
  // both.
  if (parser.TakeKeyword("INTERVAL"))
    CommitInterval = WantInteger(parser, "Integer value expected after INTERVAL keyword");
  CommitFlush = parser.TakeKeyword("FLUSH");
  if (!CommitInterval && !CommitFlush)
    FailFound(parser, "INTERVAL and/or FLUSH keywords expected after COMMIT keyword");
}
