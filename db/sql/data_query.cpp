/*
 * Answers simple questions about a query and passes calls on to the parser and the session.
 */
#include "db/sql/data_query.h"

#include <algorithm>
#include <iterator>

#include "db/sql/local_statement.h"
#include "db/sql/query_parser.h"

TDataQuery::TDataQuery(TLocalStatement& statement) : Statement(statement) {}
TDataQuery::~TDataQuery() { CloseResult(); }

void TDataQuery::Parse() { TQueryParser(*this).Parse(); }

std::string_view TDataQuery::KindName(SQLStatementKind kind) {
  // Indexed by the enum's value, so the order must follow SQLStatementKind; a kind past the end
  // gets the entry of skNone.
  constexpr std::string_view names[] = {"UNKNOWN",           "SELECT",      "INSERT",     "UPDATE",       "DELETE",
                                        "CREATE TABLE",      "ALTER TABLE", "DROP TABLE", "CREATE INDEX", "DROP INDEX",
                                        "START TRANSACTION", "ROLLBACK",    "COMMIT"};
  return names[kind < std::size(names) ? kind : skNone];
}

bool TDataQuery::HasExpressions() const {
  // An aggregate of a plain column does not count, and an empty list gives false.
  return std::any_of(ResultFields.begin(), ResultFields.end(),
                     [](const TResultField& field) { return field.IsExpression; });
}

bool TDataQuery::IsMaster() const { return this == &Statement.MasterQuery(); }

int TDataQuery::GetProgressStepPercent() const { return Statement.Session().GetProgressStepPercent(); }
