#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/sql/clauses.h"
#include "db/sql/query_statement.h"
#include "db/sql/source_tables.h"

class TDataQuery;
class TLocalStatement;

// What the text of one statement or query says, clause by clause. TQueryParser fills it. The steps behind the parser
// complete some clauses when the tables are open (clauses.h names these steps).
struct TParsedQuery {
  explicit TParsedQuery(TLocalStatement& statement) : Statement(statement) {}

  static std::string_view KindName(SQLStatementKind kind);  // "CREATE TABLE"

  TLocalStatement& Statement;
  SQLStatementKind Kind = skNone;
  bool SubQuery = false;              // a sub-select, or the SELECT of an INSERT
  TDataQuery* UnionOwner = nullptr;   // of a UNION part: the query before it
  TDataQuery* UnionQuery = nullptr;   // the next part
  bool UnionAll = true;               // of the UNION between this query and UnionQuery
  TDataQuery* InsertQuery = nullptr;  // INSERT ... SELECT

  // Whether a SELECT may hand out the table itself. Source tables are then opened for writing. Statements set it for
  // their master SELECT.
  bool RequestLive = false;
  int MaxRowCount = -1;  // of a master SELECT

  // The table of INTO, CREATE, ALTER or DROP. INTO MEMORY may have no TableName.
  TTableReference Target;

  // ResultFields stand before SourceTables and so are destroyed after them: the cursor of a live result computes its
  // columns with their trees.
  std::vector<TResultField> ResultFields;
  std::vector<std::unique_ptr<TSourceTable>> SourceTables;    // first the one that an INSERT, UPDATE or DELETE changes
  std::vector<std::unique_ptr<TSourceTable>> FunctionTables;  // of LASTAUTOINC and IDENT_CURRENT
  std::vector<TJoinExpression> JoinExpressions;
  TExpTokenPtr WhereCondition, HavingCondition;
  std::vector<TGroupByField> GroupByFields;
  std::vector<TOrderByField> OrderByFields;  // a UNION has them in its first query
  bool OrderNoCase = false;
  bool Distinct = false;
  bool SelectAll = false;  // SELECT * alone
  int TopCount = -1;
  bool WithLocks = false;
  bool NoJoinOptimize = false;

  std::vector<TUpdateField> UpdateFields;
  std::vector<TUpdateValue> UpdateValues;  // empty with an InsertQuery, until TakeSelectValues
  bool NoAutoInc = false;
  std::optional<int> CommitInterval;  // rows; not checked
  bool CommitFlush = false;           // also of COMMIT

  std::vector<TCreateField> CreateFields;
  std::vector<TCreateIndex> CreateIndexes;
  std::optional<TTextIndexClause> TextIndex;
  TTableOptions Options;
  std::int32_t LastAutoInc = -1;  // -1: not given
  std::string IndexName;          // DROP INDEX; "PRIMARY" is the primary key
  bool IfExists = false, IfNotExists = false;
  bool NoBackup = false;

  // HasGroupBy also holds for aggregates without GROUP BY, which are one group; Prepare sets both then.
  bool HasGroupBy = false, SingleGroup = false;
  bool HasJoins() const { return SourceTables.size() > 1; }
  bool HasWhere() const { return WhereCondition != nullptr; }
  bool HasHaving() const { return HavingCondition != nullptr; }
  bool HasOrderBy() const { return !OrderByFields.empty(); }
  bool HasUnion() const { return UnionQuery != nullptr; }
  bool HasInto() const { return Target.InMemory || !Target.TableName.empty(); }
  bool IsUnionPart() const { return UnionOwner != nullptr; }
  bool HasExpressions() const;
  TSourceTable& FirstSourceTable() const { return *SourceTables.front(); }
};
