#include "db/sql/parsed_query.h"

#include <algorithm>
#include <iterator>

std::string_view TParsedQuery::KindName(SQLStatementKind kind) {
  constexpr std::string_view names[] = {"UNKNOWN",           "SELECT",      "INSERT",     "UPDATE",       "DELETE",
                                        "CREATE TABLE",      "ALTER TABLE", "DROP TABLE", "CREATE INDEX", "DROP INDEX",
                                        "START TRANSACTION", "ROLLBACK",    "COMMIT"};
  return names[kind < std::size(names) ? kind : skNone];
}

bool TParsedQuery::HasExpressions() const {
  return std::any_of(ResultFields.begin(), ResultFields.end(),
                     [](const TResultField& field) { return field.IsExpression; });
}
