#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <memory_resource>
#include <string_view>
#include <vector>

#include "db/expression/expression_evaluation.h"
#include "db/sql/parsed_query.h"

struct TExpressionCheck;

// The rows that FROM, JOIN and WHERE of a query give: for each, all source tables stand at one of their records. A
// SELECT makes its result of them, an UPDATE and a DELETE change the record of the first table.
//
// Once, with the tables open and the result columns built: AllocateRecordBuffers, PlanJoins. For each run:
// StartReading, ApplyWhere, then WalkJoinedRows.
class TJoinedRows : public TParsedQuery {
 public:
  using TParsedQuery::TParsedQuery;

  std::uint16_t LanguageID = 0, SortID = 0;  // of comparisons between tables: as given, else those of the first table

  // --- Preparing (join_planning.cpp) ---------------------------------------------------------------------------------
  void OpenSourceTables();
  void OpenAutoIncTables();  // those that an expression has named since the last call
  void AllocateRecordBuffers();

  // Which table drives, and how the others are searched. It takes the join conditions out of JoinExpressions and
  // WhereCondition, and puts SourceTables into the order of visiting: first the driving table, which for UPDATE and
  // DELETE is the one that they change.
  void PlanJoins();
  TExpTokenPtr RowCondition;  // tested on every joined row; made by planning

  // --- Running (joined_rows.cpp, where_filters.cpp) ------------------------------------------------------------------
  // Set them before ApplyWhere when nobody walks through the rows, because the cursor of the only table gives the
  // result (LiveResult) or its number of records (CountStarOnly). All of WHERE then becomes that cursor's filter.
  bool LiveResult = false;
  bool CountStarOnly = false;

  TExpTokenPtr JoinCondition;  // tested on every joined row; made anew by every execution

  // StartReading drops what the last execution has left and checks all conditions anew, for parameters may have got
  // values of another type. Then ApplyWhere makes filters of them.
  void StartReading();
  void ApplyWhere();
  void RefreshAutoIncTables();

  enum TWalk { wkNext, wkDeleted, wkStop };
  void WalkJoinedRows(const std::function<TWalk()>& use);  // each row that passes the conditions
  bool FirstJoinedRow() { return FirstSourceTable().FirstMatch(); }
  bool NextJoinedRow() { return FirstSourceTable().NextMatch(); }
  bool ContinueJoinedRow() { return FirstSourceTable().ContinueMatch(); }
  bool TestJoinedRow(const TExpToken& condition);
  bool EvaluateRowCondition() { return !RowCondition || TestJoinedRow(*RowCondition); }
  bool EvaluateJoinedRowCondition();

  void LockSourceTables();  // against changes by others
  void UnlockSourceTables();

  void ReportProgress(int percent, bool& abort);
  int GetProgressStepPercent() const;

  // --- Columns in expressions (column_binding.cpp) -------------------------------------------------------------------
  TExpressionCheck CheckIn(std::string_view clause);  // for expressions that read the source tables
  bool BindSourceColumn(TExpToken& column);
  TSourceTable* FindSourceColumn(std::string_view correlation, std::string_view name, int& field_no) const;
  TSourceTable* FindSourceTable(std::string_view correlation) const;
  std::vector<TSourceTable*> GetReferencedTables(const TExpToken& node) const;  // whose columns an expression reads

  // Where expressions get their values from: the current rows of the source tables, or nowhere.
  TExpressionContext SourceRowsContext();
  TExpressionContext ConstantContext() const { return {.ColumnValue = {}, .LanguageID = LanguageID, .SortID = SortID}; }
  static TExpValue ReadSourceColumnValue(const TExpToken& column, std::pmr::memory_resource& memory);

 private:
  // --- join_planning.cpp ---------------------------------------------------------------------------------------------
  TExpressionTable* AddFunctionTable(const std::string& table);  // for TExpressionCheck

  // The table with the fewest records left is to drive, unless the others could then no longer be searched by an index.
  TSourceTable* FindSmallerDriver() const;
  bool SmallerDriverExists() const { return FindSmallerDriver() != nullptr; }
  void ChooseDrivingTable();  // only if SmallerDriverExists

  // --- column_binding.cpp --------------------------------------------------------------------------------------------
  void CheckWhereCondition();
  void CheckRowCondition();
  void CheckJoinConditions();

  // --- where_filters.cpp ---------------------------------------------------------------------------------------------
  void ResetSourceFilters();
  void RefreshSourceTables();
  void ApplyWhereFilters(bool final_pass);  // leaves the WHERE tree as it is
  struct TTableCondition {
    TSourceTable* Table;
    TExpTokenPtr Condition;
  };
  std::vector<TTableCondition> SplitWhereForTables();
  void AddJoinedRowCondition(TExpTokenPtr condition);
  bool HasOtherLanguage(const TSourceTable& table) const;
  void AddRowTest(TTableCondition part);
  void TestTextsOfJoins();

  // Both are made anew by every execution.
  std::vector<TTableCondition> unserved_;  // no index serves them: the final pass places them
  struct TLanguageTest {
    TExpTokenPtr Condition;
    std::unique_ptr<TExpressionEvaluator> Evaluator;
  };
  std::vector<TLanguageTest> language_tests_;  // on joined rows, each in the language of its table

  std::unique_ptr<TExpressionEvaluator> row_tests_;
};
