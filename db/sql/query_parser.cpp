#include "db/sql/query_parser.h"

#include <algorithm>
#include <utility>

#include "db/engine/languages.h"
#include "db/sql/local_statement.h"
#include "db/sql/statement_words.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

TQueryParser::TQueryParser(TDataQuery& query) : query_(query), parser_(query.Statement.Parser()) {}

void TQueryParser::Parse() {
  const auto parse_as = [this](SQLStatementKind kind, void (TQueryParser::*parse)()) {
    query_.Kind = kind;
    (this->*parse)();
  };
  if (parser_.TokenIs('(') || parser_.TokenIsKeyword("SELECT")) return parse_as(skSelect, &TQueryParser::ParseSelect);
  if (parser_.TakeKeyword("INSERT")) return parse_as(skInsert, &TQueryParser::ParseInsert);
  if (parser_.TakeKeyword("UPDATE")) return parse_as(skUpdate, &TQueryParser::ParseUpdate);
  if (parser_.TakeKeyword("DELETE")) return parse_as(skDelete, &TQueryParser::ParseDelete);
  if (parser_.TakeKeyword("CREATE")) {
    if (parser_.TakeKeyword("TABLE")) return parse_as(skCreateTable, &TQueryParser::ParseCreateTable);
    for (const auto* word : {"INDEX", "UNIQUE", "ASC", "ASCENDING", "DESC", "DESCENDING", "NOCASE"})
      if (parser_.TokenIsKeyword(word)) return parse_as(skCreateIndex, &TQueryParser::ParseCreateIndex);
    FailFound(parser_, "TABLE, INDEX, UNIQUE, ASC, ASCENDING, DESC, DESCENDING, or NOCASE keyword expected");
  }
  if (parser_.TakeKeyword("ALTER")) {
    WantKeyword(parser_, "TABLE", "TABLE keyword expected");
    return parse_as(skAlterTable, &TQueryParser::ParseAlterTable);
  }
  if (parser_.TakeKeyword("DROP")) {
    if (parser_.TakeKeyword("TABLE")) return parse_as(skDropTable, &TQueryParser::ParseDropTable);
    WantKeyword(parser_, "INDEX", "TABLE or INDEX keyword expected");
    return parse_as(skDropIndex, &TQueryParser::ParseDropIndex);
  }
  if (parser_.TakeKeyword("START")) {
    WantKeyword(parser_, "TRANSACTION", "TRANSACTION keyword expected");
    query_.Kind = skStartTransaction;
  } else if (parser_.TakeKeyword("ROLLBACK")) {
    query_.Kind = skRollback;
    parser_.TakeKeyword("WORK");
  } else if (parser_.TakeKeyword("COMMIT")) {
    query_.Kind = skCommit;
    parser_.TakeKeyword("WORK");
    query_.CommitFlush = parser_.TakeKeyword("FLUSH");
  } else {
    FailFound(parser_, "SELECT, INSERT, UPDATE, DELETE, CREATE, ALTER, or DROP keyword expected");
  }
  CheckEndOfStatement();
}

void TQueryParser::CheckEndOfStatement() {
  if (!parser_.Take(';') && !parser_.TokenIs(lkEnd))
    FailFound(parser_, "End of " + std::string(TDataQuery::KindName(query_.Kind)) + " statement expected");
}

// --- Tables --------------------------------------------------------------------------------------------------------

std::string TQueryParser::ParseTableName(std::string_view expected) {
  const auto part = [&] {
    const bool named = !ExtractBareFileName(SlashesToBackslashes(parser_.GetTokenText()), ".DAT").empty();
    if (!named) FailFound(parser_, expected);
    return WantName(parser_, expected);
  };
  std::string name = part();
  if (parser_.Take('\\')) name += '\\' + part();
  return name;
}

void TQueryParser::ParseTarget(std::string_view expected) {
  query_.Target.InMemory = parser_.TakeKeyword("MEMORY");
  query_.Target.SetTableName(ParseTableName(expected));
}

TSourceTable& TQueryParser::ParseSourceTable(std::string_view expected) {
  auto table = std::make_unique<TSourceTable>(query_, static_cast<int>(query_.SourceTables.size()) + 1);
  table->InMemory = parser_.TakeKeyword("MEMORY");
  table->SetTableName(ParseTableName(expected));
  return *query_.SourceTables.emplace_back(std::move(table));
}

namespace {

constexpr std::string_view FullJoin = "Full outer joins are currently not supported in SQL SELECT statements";

}  // namespace

std::string TQueryParser::ParseCorrelationName(TWords words_behind) {
  if (parser_.TakeKeyword("AS")) return WantName(parser_, "Symbol or string expected after AS keyword");
  const auto is_current = [&](std::string_view word) { return parser_.TokenIsKeyword(word); };
  if (!parser_.TokenIsName() || std::any_of(words_behind.begin(), words_behind.end(), is_current)) return {};
  const bool full = parser_.TokenIsKeyword("FULL");
  std::string name = parser_.TakeText();
  if (full && (parser_.TokenIsKeyword("JOIN") || parser_.TokenIsKeyword("OUTER"))) parser_.Fail(FullJoin);
  return name;
}

void TQueryParser::NameSourceTable(TSourceTable& table, TWords words_behind) {
  table.CorrelationName = ParseCorrelationName(words_behind);
  if (table.CorrelationName.empty()) table.CorrelationName = table.TableName;
  CheckDuplicateCorrelation(table);
}

void TQueryParser::CheckDuplicateCorrelation(const TSourceTable& table) const {
  for (const auto& other : query_.SourceTables)
    if (other.get() != &table && SameText(other->CorrelationName, table.CorrelationName))
      parser_.Fail("Duplicate table correlation name '" + table.CorrelationName + "' found in source tables");
}

void TQueryParser::ParseSourceTables(TWords words_behind) {
  WantKeyword(parser_, "FROM", "FROM keyword expected");
  int parentheses = 0;
  do {
    parentheses += ParseJoinParentheses();
    NameSourceTable(ParseSourceTable("Table name expected after FROM keyword"), words_behind);
    ParseJoins(parentheses);
  } while (parser_.Take(','));
}

int TQueryParser::ParseJoinParentheses() {
  int count = 0;
  while (parser_.Take('(')) ++count;
  return count;
}

void TQueryParser::ParseJoins(int& parentheses) {
  for (;;) {
    TJoinKind kind = jkInner;
    if (parser_.TakeKeyword("INNER")) {
      WantKeyword(parser_, "JOIN", "JOIN keyword expected after INNER keyword");
    } else if (parser_.TakeKeyword("LEFT")) {
      kind = jkLeftOuter;
      parser_.TakeKeyword("OUTER");
      WantKeyword(parser_, "JOIN", "JOIN keyword expected after LEFT or OUTER keyword");
    } else if (parser_.TakeKeyword("RIGHT")) {
      kind = jkRightOuter;
      parser_.TakeKeyword("OUTER");
      WantKeyword(parser_, "JOIN", "JOIN keyword expected after RIGHT or OUTER keyword");
    } else if (parser_.TokenIsKeyword("FULL")) {
      parser_.Fail(FullJoin);
    } else if (!parser_.TakeKeyword("JOIN")) {
      break;
    }
    TSourceTable& table = ParseSourceTable("Table name expected after JOIN keyword");
    constexpr std::string_view words_behind[] = {"ON"};
    NameSourceTable(table, words_behind);
    WantKeyword(parser_, "ON", "ON keyword expected in JOIN clause");
    query_.JoinExpressions.push_back({kind, &table, ParseJoinCondition()});
    for (; parentheses > 0 && parser_.Take(')'); --parentheses) {
    }
  }
  if (parentheses > 0 && !parser_.TokenIs(',')) parser_.Fail("Mismatched join parentheses");
}

// --- Options -------------------------------------------------------------------------------------------------------

void TQueryParser::ParseWhere() {
  if (parser_.TakeKeyword("WHERE")) ParseWhereClause();
}

void TQueryParser::ParseTop() {
  if (parser_.TakeKeyword("TOP")) query_.TopCount = WantInteger(parser_, "Integer value expected after TOP keyword");
}

void TQueryParser::ParseLanguage() {
  if (!parser_.TakeKeyword("LANGUAGE")) return;
  const std::string language = parser_.GetTokenText();
  if (!LanguageNameExists(language))
    parser_.Fail("Invalid language constant '" + language + "' specified after LANGUAGE keyword");
  query_.Options.LanguageID = LanguageNameToID(language);
  parser_.NextToken();

  if (!parser_.TakeKeyword("SORT")) return;
  const std::string sort = parser_.GetTokenText();
  if (!SortNameExists(*query_.Options.LanguageID, sort))
    parser_.Fail("Invalid sort constant '" + sort + "' specified after SORT keyword");
  query_.Options.SortID = SortNameToID(*query_.Options.LanguageID, sort);
  parser_.NextToken();
}

void TQueryParser::ParseEncrypted() {
  if (!parser_.TakeKeyword("ENCRYPTED")) return;
  WantKeyword(parser_, "WITH", "WITH keyword expected after ENCRYPTED keyword");
  query_.Options.Password = WantText(parser_, "Password expected after WITH keyword");
}

void TQueryParser::ParseCommit() {
  if (!parser_.TakeKeyword("COMMIT")) return;
  if (parser_.TakeKeyword("INTERVAL"))
    query_.CommitInterval = WantInteger(parser_, "Integer value expected after INTERVAL keyword");
  query_.CommitFlush = parser_.TakeKeyword("FLUSH");
  if (!query_.CommitInterval && !query_.CommitFlush)
    FailFound(parser_, "INTERVAL and/or FLUSH keywords expected after COMMIT keyword");
}
