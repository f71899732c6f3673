#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <memory_resource>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/expression/exp_token.h"
#include "db/expression/expression_evaluation.h"
#include "db/sql/clauses.h"
#include "db/sql/query_statement.h"
#include "db/sql/source_tables.h"

class TLocalCursor;
class TLocalStatement;
struct TExpressionCheck;
struct TRecordSort;

// One SQL query from its text to its rows. The parser fills a TDataQuery, Prepare opens its tables and plans how to
// walk through them, and Execute runs it, again and again with other parameters. A statement (local_statement.h) owns
// the queries that it consists of: the master query first, then UNION parts, sub-selects and the SELECT of an INSERT.
//
// Whatever is wrong with a statement raises 11949 with a message, and with no names in its context.
class TDataQuery final : public TSubSelect {
 public:
  explicit TDataQuery(TLocalStatement& statement);
  ~TDataQuery();
  TDataQuery(const TDataQuery&) = delete;
  TDataQuery& operator=(const TDataQuery&) = delete;

  TLocalStatement& Statement;

  // --- Its life ------------------------------------------------------------------------------------------------------
  // Parse reads one statement or query from the current token of the statement's parser on (query_parser.h). Once.
  void Parse();
  void Prepare();           // once
  TLocalCursor* Execute();  // any number of times. ResultCursor of a SELECT, otherwise null

  static std::string_view KindName(SQLStatementKind kind);  // "CREATE TABLE"
  void ReportProgress(int percent, bool& abort);
  int GetProgressStepPercent() const;

  // --- As parsed -----------------------------------------------------------------------------------------------------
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
  bool IsMaster() const;
  TSourceTable& FirstSourceTable() const { return *SourceTables.front(); }

  // --- As prepared and executed --------------------------------------------------------------------------------------
  std::uint16_t LanguageID = 0, SortID = 0;   // of comparisons between tables: as given, else those of the first table
  bool LiveResult = false;                    // ResultCursor is that of the only source table
  TLocalCursor* ResultCursor = nullptr;       // of a SELECT
  std::unique_ptr<TLocalCursor> ResultTable;  // owns ResultCursor, unless the result is live
  int OrderIndexNumber = RecordOrder;         // the index that gives a live result its order
  bool OrderByIndex() const { return OrderIndexNumber != RecordOrder; }
  bool HasLostOrder() const;       // a rollback has taken that index away: prepare the statement anew
  bool OrderBySatisfied = false;   // the sort for GROUP BY or DISTINCT does it
  bool CountStarOnly = false;      // COUNT(*) of one table
  bool HasBlobExpression = false;  // a computed column is a BLOB
  TExpTokenPtr RowCondition;       // tested on every joined row; made by planning
  TExpTokenPtr JoinCondition;      // tested on every joined row; made anew by every execution
  int RowsAffected = 0;
  double ExecutionTime = 0;  // seconds

  // --- As an IN (SELECT ...) (sub_select.cpp) ------------------------------------------------------------------------
  // Execute ends with ReadValues, among which Contains searches.
  void ReadValues();
  int GetColumnCount() override { return static_cast<int>(ResultFields.size()); }
  bool BindSubSelectColumn(TExpToken& node) override;
  bool Contains(const TExpValue& value) override;

  // --- Join planning (join_planning.cpp) -----------------------------------------------------------------------------
  void OpenSourceTables();
  void AllocateRecordBuffers();

  // Which table drives, and how the others are searched. Prepare calls it once for a SELECT with a result table, an
  // UPDATE and a DELETE, with the tables open and the result columns built. It takes the join conditions out of
  // JoinExpressions and WhereCondition, and puts SourceTables into the order of visiting: first the driving table,
  // which for UPDATE and DELETE is the one that they change. A live result needs none of this.
  void PlanJoins();

  // --- The joined rows (query_execution.cpp, where_filters.cpp) ------------------------------------------------------
  // StartReading drops what the last execution has left and checks all conditions anew, for parameters may have got
  // values of another type. Then ApplyWhere makes filters of them. The rows can be walked through after both.
  void StartReading();
  void ApplyWhere();
  bool FirstJoinedRow() { return FirstSourceTable().FirstMatch(); }
  bool NextJoinedRow() { return FirstSourceTable().NextMatch(); }
  bool ContinueJoinedRow() { return FirstSourceTable().ContinueMatch(); }
  bool TestJoinedRow(const TExpToken& condition);
  bool EvaluateRowCondition() { return !RowCondition || TestJoinedRow(*RowCondition); }
  bool EvaluateJoinedRowCondition();

  // --- Columns in expressions (column_binding.cpp) -------------------------------------------------------------------
  // Where expressions get their values from: the current rows of the source tables, or nowhere.
  TExpressionContext SourceRowsContext();
  TExpressionContext ConstantContext() const { return {.ColumnValue = {}, .LanguageID = LanguageID, .SortID = SortID}; }
  static TExpValue ReadSourceColumnValue(const TExpToken& column, std::pmr::memory_resource& memory);

  std::vector<TSourceTable*> GetReferencedTables(const TExpToken& node) const;  // whose columns an expression reads

  // Prepare leaves out values with parameters, which have no types yet. Every execution checks them all.
  void CheckTargetValues(bool with_parameters);
  void ResolveTargetColumns(bool expand);
  void TakeSelectValues();

  // --- Result columns (result_columns.cpp) ---------------------------------------------------------------------------
  void BuildResultColumns();
  // By caption or column. `aggregates`: also by the column in an aggregate.
  const TResultField* FindResultColumn(bool aggregates, std::string_view correlation, std::string_view name) const;

  // --- Aggregates and HAVING (aggregates.cpp) ------------------------------------------------------------------------
  bool AllColumnsAggregate() const;
  bool IsSingleTableCountStar() const;
  void CheckHavingCondition();
  void ReplaceHavingAggregates();
  bool EvaluateHaving(const std::uint8_t* record);

  // --- ORDER BY, GROUP BY, DISTINCT (ordering.cpp) -------------------------------------------------------------------
  void ResolveOrderBy();
  void ResolveGroupBy();
  void CheckDistinctColumns() const;
  bool OrderMatchesGrouping() const;

 private:
  // --- Running (query_execution.cpp) ---------------------------------------------------------------------------------
  void PrepareSelect();
  void PrepareLiveResult();
  void ExecuteSelect();
  void FillResult();
  void LockSourceTables();
  void UnlockSourceTables();

  // --- sub_select.cpp ------------------------------------------------------------------------------------------------
  struct TValues {
    std::pmr::monotonic_buffer_resource Memory;  // of texts
    std::vector<TExpValue> Sorted;               // without NULLs
    bool HasNull = false;
  };
  std::unique_ptr<TValues> values_;

  // --- join_planning.cpp ---------------------------------------------------------------------------------------------
  TExpressionTable* AddFunctionTable(const std::string& table);  // for TExpressionCheck
  void OpenAutoIncTables();                                      // those that AddFunctionTable has added

  // The table with the fewest records left is to drive, unless the others could then no longer be searched by an index.
  TSourceTable* FindSmallerDriver() const;
  bool SmallerDriverExists() const { return FindSmallerDriver() != nullptr; }
  void ChooseDrivingTable();  // only if SmallerDriverExists

  // --- where_filters.cpp ---------------------------------------------------------------------------------------------
  void ResetSourceFilters();
  void RefreshSourceTables();
  void RefreshAutoIncTables();
  void ApplyWhereFilters(bool final_pass);  // leaves the WHERE tree as it is. A live result has only the final pass
  struct TTableCondition {
    TSourceTable* Table;
    TExpTokenPtr Condition;
  };
  std::vector<TTableCondition> SplitWhereForTables();
  void AddJoinedRowCondition(TExpTokenPtr condition);
  bool HasOtherLanguage(const TSourceTable& table) const;
  void AddRowTest(TTableCondition part);
  void TestTextsOfJoins();
  struct TLanguageTest {
    TExpTokenPtr Condition;
    std::unique_ptr<TExpressionEvaluator> Evaluator;
  };
  std::vector<TLanguageTest> language_tests_;  // on joined rows, each in the language of its table
  std::vector<TTableCondition> unserved_;      // no index serves them: the final pass places them
  std::unique_ptr<TExpressionEvaluator> row_tests_, having_test_;

  // --- column_binding.cpp --------------------------------------------------------------------------------------------
  TExpressionCheck CheckIn(std::string_view clause);  // for expressions that read the source tables
  bool BindSourceColumn(TExpToken& column);
  void CheckWhereCondition();
  void CheckRowCondition();
  void CheckJoinConditions();
  TExpressionContext ResultRecordContext();
  TExpValue ReadResultColumnValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory);
  void ExpandTargetColumns(TSourceTable& table);

  // --- result_columns.cpp --------------------------------------------------------------------------------------------
  void ExpandStars();
  void ExpandTableColumns(TSourceTable& table, int& position);
  void TypeResultColumn(TResultField& field);
  void CompleteResultColumn(TResultField& field);
  void CheckUnionColumns() const;
  std::string MakeColumnCaption(std::string_view base, std::string_view given, const TResultField& column,
                                TAggregateKind kind) const;
  TSourceTable* FindSourceColumn(std::string_view correlation, std::string_view name, int& field_no) const;
  TSourceTable* FindSourceTable(std::string_view correlation) const;

  // --- aggregates.cpp ------------------------------------------------------------------------------------------------
  const TResultField* FindAggregateColumn(const TExpToken& call) const;
  bool BindResultColumn(TExpToken& column);  // for TExpressionCheck

  // --- The result (result_table.cpp) ---------------------------------------------------------------------------------
  int MatchOrderByIndex() const;
  bool CanReturnLiveResult() const;
  void SetLiveFieldDefs();
  void PrepareResultLocation();  // ResultTable, closed; also for CREATE, ALTER and DROP
  void CreateResultTable();
  void CloseResult();  // deletes the table unless the statement has named it
  void ComputeResultExpressions(std::uint8_t* record);
  bool ReadsInsertTarget() const;
  TFieldDesc MakeResultFieldDesc(const TResultField& field) const;
  void OpenResultTable();
  struct TResultTooLarge {};
  void MoveResultToDisk();
  std::unique_ptr<TExpressionEvaluator> row_values_;
  bool result_on_disk_ = false;  // the result does not fit into memory

  // --- Rows of a SELECT (row_production.cpp) -------------------------------------------------------------------------
  void ProduceRows();
  void ProduceSingleGroup();
  void CopySourceColumns(std::uint8_t* record);
  void AccumulateRow(bool first, const std::uint8_t* row, std::uint8_t* accumulator);
  void FinishGroup(std::uint8_t* record);
  void FinishAverage(const TResultField& field, std::uint8_t* record);
  void SortForOrderBy();
  void AppendUnionParts();
  void RemoveUnionDuplicates();
  enum TWalk { wkNext, wkDeleted, wkStop };
  void WalkJoinedRows(const std::function<TWalk()>& use);  // each row that passes the conditions
  void FillResultRecord(std::uint8_t* record);
  void PutResultValue(const TResultField& field, std::uint8_t* record, void* value);  // null: there is none
  void PutResultBlob(int field_no, std::uint8_t* record, std::string_view contents);
  void CopyUnionBlob(int field_no, std::uint8_t* row, std::uint8_t* record);
  void AppendResultRecord(std::uint8_t* record);
  void SortResult(const std::vector<TFieldDesc>& fields, TRecordSort how);
  std::vector<TFieldDesc> AllResultFields() const;
  int RowLimit() const;
  std::int64_t result_size_ = 0;      // bytes, of this execution
  bool first_aggregate_row_ = false;  // the next accumulated row opens the first group

  // --- INSERT, UPDATE, DELETE (row_changes.cpp) ----------------------------------------------------------------------
  void InsertValues();
  void InsertFromQuery();
  void UpdateRows();
  void DeleteRows();
  void WriteTargetValues(TExpressionEvaluator& evaluator, const void* source, std::uint8_t* record);
  void InsertRecord(TExpressionEvaluator& evaluator, const void* source);

  // --- CREATE, ALTER, DROP (definition_execution.cpp) ----------------------------------------------------------------
  void ExecuteCreateTable();
  void ExecuteCreateIndex();
  void ExecuteAlterTable();
  void ExecuteDropTable();
  void ExecuteDropIndex();
  template <class TUse>
  void WithTable(const TUse& use);
};

// Folds one value that is not NULL into the accumulator of an aggregate of that result type (aggregates.cpp). Both are
// of that type, but for the AVG of dates and times, which has an int64 as accumulator (AverageSumField).
void AccumulateAggregate(TAggregateKind kind, EngineFieldType type, bool accumulator_is_null, void* accumulator,
                         const void* value, int scale);

// Widens a column's value in place to the type in which its aggregate is kept (row_production.cpp).
void PrepareAggregateValue(TAggregateKind kind, EngineFieldType type, void* value);
