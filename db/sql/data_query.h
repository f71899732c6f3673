#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <memory_resource>
#include <string>
#include <string_view>
#include <vector>

#include "db/expression/exp_token.h"
#include "db/expression/expression_evaluation.h"
#include "db/sql/joined_rows.h"

class TLocalCursor;
struct TRecordSort;

// One SQL query from its text to its rows. The parser fills the TParsedQuery, Prepare opens its tables and plans how to
// walk through them, and Execute runs it, again and again with other parameters. A statement (local_statement.h) owns
// the queries that it consists of: the master query first, then UNION parts, sub-selects and the SELECT of an INSERT.
//
// It stands in three layers, each of which knows only those before it: TParsedQuery is what the text says, TJoinedRows
// the rows that its tables give, and TDataQuery what becomes of them: a result, or changed rows.
//
// Whatever is wrong with a statement raises 11949 with a message, and with no names in its context.
class TDataQuery final : public TJoinedRows, public TSubSelect {
 public:
  explicit TDataQuery(TLocalStatement& statement) : TJoinedRows(statement) {}
  ~TDataQuery() { DropFailedResult(); }
  TDataQuery(const TDataQuery&) = delete;
  TDataQuery& operator=(const TDataQuery&) = delete;

  // Parse reads one statement or query from the current token of the statement's parser on (query_parser.h). Once.
  void Parse();
  void Prepare();           // once
  TLocalCursor* Execute();  // any number of times. ResultCursor of a SELECT, otherwise null

  bool IsMaster() const;
  int RowsAffected = 0;
  double ExecutionTime = 0;  // seconds

  // --- The result of a SELECT ----------------------------------------------------------------------------------------
  static void CloseResult(TLocalCursor* result);  // and deletes its table, unless the statement has named it
  bool DropFailedResult();  // the table of an INTO that has never had its rows. True: it is gone, so prepare anew
  struct TResultCloser {
    void operator()(TLocalCursor* result) const { CloseResult(result); }
  };
  TLocalCursor* ResultCursor = nullptr;                      // a live result: that of the only source table
  std::unique_ptr<TLocalCursor, TResultCloser> ResultTable;  // owns ResultCursor, unless the result is live
  int OrderIndexNumber = RecordOrder;                        // the index that gives a live result its order
  bool OrderByIndex() const { return OrderIndexNumber != RecordOrder; }
  bool HasLostOrder() const;       // a rollback has taken that index away: prepare the statement anew
  bool OrderBySatisfied = false;   // the sort for GROUP BY or DISTINCT does it
  bool HasBlobExpression = false;  // a computed column is a BLOB

  // --- As an IN (SELECT ...) (sub_select.cpp) ------------------------------------------------------------------------
  // Execute ends with ReadValues, among which Contains searches.
  void ReadValues();
  int GetColumnCount() override { return static_cast<int>(ResultFields.size()); }
  bool BindSubSelectColumn(TExpToken& node) override;
  bool Contains(const TExpValue& value) override;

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

  // --- Columns and values of INSERT and UPDATE (target_columns.cpp) --------------------------------------------------
  // Prepare leaves out values with parameters, which have no types yet. Every execution checks them all.
  void CheckTargetValues(bool with_parameters);
  void ResolveTargetColumns(bool expand);
  void TakeSelectValues();

 private:
  // --- Running (query_execution.cpp) ---------------------------------------------------------------------------------
  void PrepareSelect();
  void PrepareLiveResult();
  void ExecuteSelect();
  void FillResult();

  // --- sub_select.cpp ------------------------------------------------------------------------------------------------
  struct TValues {
    std::pmr::monotonic_buffer_resource Memory;  // of texts
    std::vector<TExpValue> Sorted;               // without NULLs
    bool HasNull = false;
  };
  std::unique_ptr<TValues> values_;

  // --- result_columns.cpp --------------------------------------------------------------------------------------------
  void ExpandStars();
  void ExpandTableColumns(TSourceTable& table, int& position);
  void TypeResultColumn(TResultField& field);
  void CompleteResultColumn(TResultField& field);
  void CheckUnionColumns() const;
  std::string MakeColumnCaption(std::string_view base, std::string_view given, const TResultField& column,
                                TAggregateKind kind) const;

  // --- aggregates.cpp ------------------------------------------------------------------------------------------------
  const TResultField* FindAggregateColumn(const TExpToken& call) const;
  bool BindResultColumn(TExpToken& column);  // for TExpressionCheck
  TExpressionContext ResultRecordContext();
  TExpValue ReadResultColumnValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory);
  std::unique_ptr<TExpressionEvaluator> having_test_;

  // --- The result (result_table.cpp) ---------------------------------------------------------------------------------
  int MatchOrderByIndex() const;
  bool CanReturnLiveResult() const;
  void SetLiveFieldDefs();
  void PrepareResultLocation();  // ResultTable, closed; also for CREATE, ALTER and DROP
  void CreateResultTable();
  void ComputeResultExpressions(std::uint8_t* record);
  bool ReadsInsertTarget() const;
  TFieldDesc MakeResultFieldDesc(const TResultField& field) const;
  void OpenResultTable();
  void MoveResultToDisk();
  std::unique_ptr<TExpressionEvaluator> row_values_;
  bool result_on_disk_ = false;  // the result does not fit into memory
  bool never_filled_ = false;    // the table of INTO was made, and no execution has succeeded yet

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
  void FillResultRecord(std::uint8_t* record);
  void PutResultValue(const TResultField& field, std::uint8_t* record, void* value);  // null: there is none
  void PutResultBlob(int field_no, std::uint8_t* record, std::string_view contents);
  void CopyResultRow(TLocalCursor& from, std::uint8_t* row, std::uint8_t* record);
  void CopyResultBlob(TLocalCursor& from, int field_no, std::uint8_t* row, std::uint8_t* record);
  void AppendResultRecord(std::uint8_t* record);
  void SortResult(const std::vector<TFieldDesc>& fields, TRecordSort how);
  std::vector<TFieldDesc> AllResultFields() const;
  int RowLimit() const;
  std::int64_t result_size_ = 0;      // bytes, of this execution
  bool first_aggregate_row_ = false;  // the next accumulated row opens the first group

  // --- INSERT, UPDATE, DELETE (row_changes.cpp, target_columns.cpp) --------------------------------------------------
  void InsertValues();
  void InsertFromQuery();
  void UpdateRows();
  void DeleteRows();
  void WriteTargetValues(TExpressionEvaluator& evaluator, const void* source, std::uint8_t* record);
  void InsertRecord(TExpressionEvaluator& evaluator, const void* source);
  void ExpandTargetColumns(TSourceTable& table);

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
