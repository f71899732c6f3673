#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "db/expression/expression_evaluation.h"
#include "db/sql/clauses.h"

// The tables that a query reads or writes, and the nested loop through them: each table is searched anew for every
// combination of rows of the tables above it, by a filter that has their values as constants, so that indexes serve it.

class TJoinedRows;
class TFilter;
class TLocalCursor;

// A join leads from a table to one that is searched for each of its rows. Joins make a tree, whose root drives.
struct TJoin {
  TJoinKind Kind = jkLink;
  TSourceTable* Target = nullptr;
  TExpTokenPtr Condition;  // reads the target and tables that are visited before it
  TExpTokenPtr Test;       // reads the rows of all tables below together. Mostly null: only outer joins have one, and
                           // joins by texts that the target's language would compare otherwise than the query's
  TFilter* Filter = nullptr;  // on the target's cursor; null before the first use

  void MergeCondition(TJoinKind kind, TExpTokenPtr condition);  // with AND
  void ReleaseFilter();
  TExpTokenPtr BuildBoundCondition() const;  // Condition with the values of the other tables' rows as constants
  void ApplyFilter();
  bool Step();  // to the first match; an outer join also answers true without one
  bool Next();  // to the next one
};

// Expression nodes of SQL have a TSourceTable as their SourceTable.
class TSourceTable final : public TTableReference, public TExpressionTable {
 public:
  TSourceTable(TJoinedRows& query, int number);
  ~TSourceTable();
  TSourceTable(const TSourceTable&) = delete;
  TSourceTable& operator=(const TSourceTable&) = delete;

  static TSourceTable* Of(const TExpToken& column) { return static_cast<TSourceTable*>(column.SourceTable); }

  TJoinedRows& Query;
  std::string CorrelationName;  // never empty once parsed
  const int TableNumber;        // in the order of naming, from 1
  int JoinLevel = 0;            // in the order of visiting, from 1: the driving table
  bool Optional = false;        // below an outer join: there may be rows without one of this table

  std::unique_ptr<TLocalCursor> Cursor;  // null until Open
  TColumnValueProc ColumnValue;          // of the cursor's records
  std::vector<std::uint8_t> RecordBuffer;
  std::vector<TJoin> Joins;  // inner ones and links before outer ones
  bool AtEnd = false;        // no current row: its columns are NULL, and RecordBuffer is all zeros

  void Open(bool writable);  // asks for a password through the statement
  void AllocateRecordBuffer();

  // Gives the condition to the join that already leads to `target`, or makes one.
  void AddJoin(TJoinKind kind, TExpTokenPtr condition, TSourceTable& target);
  TJoin* FindJoin(const TSourceTable& target);  // null: there is none

  void First();
  void Next();

  // The nested loop. Each answers whether there is a row, with one of every table below this one.
  bool FirstMatch();
  bool NextMatch();
  bool ContinueMatch();  // after the current record was deleted

  // TExpressionTable, answered by the cursor.
  bool TextSearch(std::string_view words, std::string_view text) override;
  int TextOccurs(std::string_view words, std::string_view text) override;
  std::int32_t GetLastAutoInc() override;

 private:
  bool FindMatch();
  bool StepJoins(std::size_t count);
  void SetAtEnd();
};
