#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "db/expression/exp_token.h"
#include "db/expression/expression_evaluation.h"
#include "db/expression/expression_parser.h"
#include "db/sql/query_statement.h"
#include "db/values/field_desc.h"
#include "db/values/index_desc.h"
#include "db/values/word_extraction.h"

// One SQL query from its text to its rows. The parser fills a TDataQuery, Prepare opens its tables and plans how to
// walk through them, and Execute runs it, again and again with other parameters. A statement (local_statement.h) owns
// the queries that it consists of: the master query first, then UNION parts, sub-selects and the SELECT of an INSERT.
//
// Whatever is wrong with a statement raises 11949 with a message, and with no names in its context.

class TLocalCursor;
class TLocalDirectory;
class TDataQuery;
class TFilter;
class TLocalStatement;
class TSourceTable;
struct TRecordSort;
struct TTableProperties;

// --- What the clauses say (data_query.cpp) ---------------------------------------------------------------------------

// A table as a statement names it.
struct TTableReference {
  bool InMemory = false;  // the word MEMORY was there. In the database "Memory" all tables are, also without it
  std::string Folder;     // only of a name written with a path: where it leads. Empty: the statement's database
  std::string TableName;  // without folder and ".DAT"

  // After InMemory. "Horses", "Old\Horses.dat" or "/data/Horses": only a name with "\", "/" or ":" leaves the database,
  // and a path that is not absolute begins in the folder in which the program was started. Nor do links: 11013.
  void SetTableName(std::string_view written);

  std::shared_ptr<TLocalDirectory> OpenDatabase(const TLocalStatement& statement) const;
};

// Type and size of a column's values, as TExpToken has them: sizes of texts count their final zero.
struct TColumnType {
  EngineFieldType Type = eftNone;
  EngineFieldSubType SubType = estNone;
  int Size = 0;
  std::uint8_t Scale = 0;

  static TColumnType Of(const TExpToken& node) { return {node.DataType, node.SubType, node.DataSize, node.Scale}; }
  static TColumnType Of(const TFieldDesc& field) {
    return {field.Type, field.SubType, field.DataSize, field.DataDecimals};
  }
  void GiveTo(TExpToken& node) const {
    node.DataType = Type, node.SubType = SubType, node.DataSize = Size, node.Scale = Scale;
  }
};

enum TAggregateKind : std::uint8_t { akNone, akSum, akRunSum, akMin, akMax, akAvg, akCount };

// An item of a select list.
struct TResultField {
  std::string ColumnName;       // "*" for *, t.* and COUNT(*); empty for an expression
  std::string CorrelationName;  // as written; once prepared, that of SourceTable
  std::string Caption;
  bool DefaultCaption = true;  // no name was given with AS
  std::string ExpressionText;  // as written, for messages
  TExpTokenPtr Expression;     // null only for what Prepare expands
  bool IsExpression = false;   // computed, not just a column or an aggregate of one
  TAggregateKind Aggregate = akNone;

  // From here on: BuildResultColumns.
  bool CountAll = false;  // COUNT(*)
  TSourceTable* SourceTable = nullptr;
  int SourceFieldNo = 0;      // in that table
  int ResultFieldNo = 0;      // from 1
  int AverageCountField = 0;  // of AVG: the hidden result field with the number of values
  int AverageSumField = 0;    // of AVG of dates or times, whose sum does not fit: a hidden int64 result field with it
  TColumnType Source;         // of the column, or of the aggregate's argument
  TColumnType Result;         // of the result field

  void SetColumnName(const std::string& name);  // it becomes the caption too when there is none, unless it is "*"
};

// A column that an INSERT or UPDATE writes; its value is the TUpdateValue at the same place.
struct TUpdateField {
  std::string ColumnName;  // "*": all columns, of an INSERT that lists none
  std::string CorrelationName;
  std::string Caption;  // as written, for messages

  // From here on: ResolveTargetColumns.
  TSourceTable* SourceTable = nullptr;
  int FieldNo = 0;
  TColumnType Type;
};

struct TUpdateValue {
  std::string Text;  // as written, for messages
  TExpTokenPtr Expression;
};

// What ALTER TABLE does with a column or with the primary key. CREATE leaves it at taNone.
enum TAlterAction : std::uint8_t { taNone, taAdd, taRedefine, taDrop };

// A column of CREATE or ALTER TABLE. What is not given is null: the default for a new column, no change for an old one.
struct TCreateField {
  TAlterAction Action = taNone;
  std::string Name;
  std::string NewName;    // REDEFINE that renames; otherwise empty
  std::optional<int> At;  // the column's new place, from 1; not checked
  TColumnType Type;       // eftNone: none was given (DROP, perhaps REDEFINE)
  bool Required = false;  // NOT NULL. There is no way to take it back
  std::optional<std::string> Description, Default, Minimum, Maximum;
  std::optional<ECharCase> CharCase;

  int Length() const;  // TFieldDesc::Size: of strings and bytes, otherwise 0
};

// The index of CREATE INDEX, or a primary key.
struct TCreateIndex {
  TAlterAction Action = taNone;  // of a primary key in ALTER TABLE. With taDrop the rest is empty
  std::string Name;              // empty for a primary key
  std::vector<std::string> ColumnNames;
  bool Descending = false, Unique = false, NoCase = false;
  EIndexCompression Compression = ecNone;
};

// TEXT INDEX, as TTableDesign takes it.
struct TTextIndexClause {
  std::vector<std::string> ColumnNames;
  std::optional<std::vector<std::string>> StopWords;
  TCharSet SpaceChars, IncludeChars;  // empty: not given
};

// Properties of a new, altered or result table. Null: not given.
struct TTableOptions {
  std::optional<std::uint16_t> LanguageID, SortID;
  std::optional<std::string> Password;  // ENCRYPTED WITH; an empty one: not encrypted
  std::optional<std::uint16_t> BlobBlockSize;
  std::optional<std::int16_t> UserMajorVersion, UserMinorVersion;
  std::optional<std::string> Description;

  // Replaces what was given. A new table starts from NewTableProperties(), an old one from its own.
  void ApplyTo(TTableProperties& properties) const;
};
TTableProperties NewTableProperties();  // BLOB blocks of 512 bytes, version 1.0

struct TGroupByField {
  std::string ColumnName, CorrelationName;
  int ColumnNo = 0;  // its place in the select list, from 1; 0 when it was named, until it is resolved
};
struct TOrderByField : TGroupByField {
  bool Descending = false;
};

enum TJoinKind : std::uint8_t {
  jkLink = 0,  // next to each other in FROM, without a condition
  jkInner = 1,
  jkLeftOuter = 2,
  jkRightOuter = 3  // planning turns it into a left one
};

// A JOIN clause. Planning takes the condition over.
struct TJoinExpression {
  TJoinKind Kind = jkInner;
  TSourceTable* Table = nullptr;  // the joined one
  TExpTokenPtr Condition;
};

// --- Tables that a query reads or writes (source_tables.cpp) ---------------------------------------------------------

// From a table to one that is searched for each of its rows. Joins make a tree, and its root drives.
struct TJoin {
  TJoinKind Kind = jkLink;
  TSourceTable* Target = nullptr;
  TExpTokenPtr Condition;     // reads the target and tables that are visited before it
  TExpTokenPtr Test;          // for the rows of all tables below together: of outer joins, and of texts that
                              // the target's language would compare otherwise than the query's. Mostly null
  TFilter* Filter = nullptr;  // on the target's cursor; null before the first use

  void MergeCondition(TJoinKind kind, TExpTokenPtr condition);  // ANDs it
  void ReleaseFilter();
  TExpTokenPtr BuildBoundCondition() const;  // for the target's cursor, with the values of the other tables' rows
  void ApplyFilter();
  bool Step();  // to the first match; an outer join also answers true without one
  bool Next();  // to the next one
};

// Expression nodes of SQL have a TSourceTable as their SourceTable.
class TSourceTable final : public TTableReference, public TExpressionTable {
 public:
  TSourceTable(TDataQuery& query, int number);
  ~TSourceTable();
  TSourceTable(const TSourceTable&) = delete;
  TSourceTable& operator=(const TSourceTable&) = delete;

  static TSourceTable* Of(const TExpToken& column) { return static_cast<TSourceTable*>(column.SourceTable); }

  TDataQuery& Query;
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

  void AddJoin(TJoinKind kind, TExpTokenPtr condition, TSourceTable& target);  // or into the one that is there
  TJoin* FindJoin(const TSourceTable& target);                                 // null: there is none

  void First();
  void Next();

  // The nested loop. Each answers whether there is a row, with one of every table below this one.
  bool FirstMatch();
  bool NextMatch();
  bool ContinueMatch();  // after the current record was deleted

  // Of the cursor (data_query.cpp).
  bool TextSearch(std::string_view words, std::string_view text) override;
  int TextOccurs(std::string_view words, std::string_view text) override;
  std::int32_t GetLastAutoInc() override;

 private:
  bool FindMatch();
  bool StepJoins(std::size_t count);
  void SetAtEnd();
};

// --- The query -------------------------------------------------------------------------------------------------------

class TDataQuery final : public TSubSelect {
 public:
  explicit TDataQuery(TLocalStatement& statement);
  ~TDataQuery();
  TDataQuery(const TDataQuery&) = delete;
  TDataQuery& operator=(const TDataQuery&) = delete;

  TLocalStatement& Statement;

  // --- As parsed -----------------------------------------------------------------------------------------------------
  SQLStatementKind Kind = skNone;
  bool SubQuery = false;              // a sub-select, or the SELECT of an INSERT
  TDataQuery* UnionOwner = nullptr;   // of a UNION part: the query before it
  TDataQuery* UnionQuery = nullptr;   // the next part
  bool UnionAll = true;               // of the UNION between this query and UnionQuery
  TDataQuery* InsertQuery = nullptr;  // INSERT ... SELECT

  // A SELECT may hand out the table itself; tables are opened for writing. Statements set it for their master SELECT.
  bool RequestLive = false;
  int MaxRowCount = -1;  // of a master SELECT

  // INTO, or the table of CREATE, ALTER and DROP. INTO MEMORY may have no TableName.
  TTableReference Target;

  // Computed columns of a cursor use these trees, so they stand before the tables: they go after them.
  std::vector<TResultField> ResultFields;
  std::vector<std::unique_ptr<TSourceTable>> SourceTables;    // first the one that an INSERT, UPDATE or DELETE changes
  std::vector<std::unique_ptr<TSourceTable>> FunctionTables;  // of LASTAUTOINC and IDENT_CURRENT
  std::vector<TJoinExpression> JoinExpressions;
  TExpTokenPtr WhereCondition, HavingCondition;
  std::vector<TGroupByField> GroupByFields;
  std::vector<TOrderByField> OrderByFields;  // of a UNION: in its first query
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
  bool HasAggregate(TAggregateKind kind) const;  // among the result fields
  bool HasExpressions() const;
  bool IsMaster() const;
  TSourceTable& FirstSourceTable() const { return *SourceTables.front(); }

  // --- As prepared and executed --------------------------------------------------------------------------------------
  std::uint16_t LanguageID = 0, SortID = 0;   // of comparisons between tables: as given, else those of the first table
  bool LiveResult = false;                    // ResultCursor is that of the only source table
  TLocalCursor* ResultCursor = nullptr;       // of a SELECT
  std::unique_ptr<TLocalCursor> ResultTable;  // it, unless the result is live
  int OrderIndexNumber = RecordOrder;         // the index that gives a live result its order
  bool OrderByIndex() const { return OrderIndexNumber != RecordOrder; }
  bool OrderBySatisfied = false;   // the sort for GROUP BY or DISTINCT does it
  bool CountStarOnly = false;      // COUNT(*) of one table
  bool HasBlobExpression = false;  // a computed column is a BLOB
  TExpTokenPtr RowCondition;       // for every joined row; from planning
  TExpTokenPtr JoinCondition;      // the same; made anew by every execution
  int RowsAffected = 0;
  double ExecutionTime = 0;  // seconds

  // --- Parsing -------------------------------------------------------------------------------------------------------
  // Reads one statement or query from the current token of the statement's parser on. Once in a query's life.
  void Parse();                                             // statement_parser.cpp
  static std::string_view KindName(SQLStatementKind kind);  // "CREATE TABLE"

  void ParseSelect();  // select_parser.cpp
  void ParseInsert();  // change_parser.cpp
  void ParseUpdate();
  void ParseDelete();
  void ParseCreateTable();  // definition_parser.cpp
  void ParseAlterTable();
  void ParseDropTable();
  void ParseCreateIndex();
  void ParseDropIndex();

  // --- Running (query_execution.cpp) ---------------------------------------------------------------------------------
  void Prepare();           // once
  TLocalCursor* Execute();  // any number of times. ResultCursor of a SELECT, otherwise null
  void LockSourceTables();
  void UnlockSourceTables();
  void ReportProgress(int percent, bool& abort);
  int GetProgressStepPercent() const;  // data_query.cpp

  // --- As an IN (SELECT ...) (sub_select.cpp) ------------------------------------------------------------------------
  // Contains reads the rows once and keeps their values. Execute begins with ForgetValues, so that it reads them anew.
  void ForgetValues() { values_.reset(); }
  int GetColumnCount() override { return static_cast<int>(ResultFields.size()); }
  bool BindSubSelectColumn(TExpToken& node) override;
  bool Contains(const TExpValue& value) override;

  // --- Join planning (join_planning.cpp) -----------------------------------------------------------------------------
  void OpenSourceTables();
  TExpressionTable* AddFunctionTable(const std::string& table);  // for TExpressionCheck
  void OpenAutoIncTables();                                      // after the expressions that name them were checked
  void AllocateRecordBuffers();

  // Which table drives, and how the others are searched. Prepare calls it once for a SELECT with a result table, an
  // UPDATE and a DELETE, with the tables open and the result columns built. It takes the join conditions out of
  // JoinExpressions and WhereCondition, and puts SourceTables into the order of visiting: first the driving table,
  // which for UPDATE and DELETE is the one that they change. A live result needs none of this.
  void PlanJoins();

  // For Execute, between the two passes of ApplyWhereFilters: the table with the fewest records left is to drive. Not
  // if the others could then no longer be searched by an index.
  bool SmallerDriverExists() const { return FindSmallerDriver() != nullptr; }
  void ChooseDrivingTable();

  // --- Filters from WHERE, and the joined rows (where_filters.cpp) ---------------------------------------------------
  void ResetSourceFilters();
  void RefreshSourceTables();
  void RefreshAutoIncTables();
  void ApplyWhereFilters(bool final_pass);  // leaves the WHERE tree as it is. A live result has only the final pass
  bool FirstJoinedRow() { return FirstSourceTable().FirstMatch(); }
  bool NextJoinedRow() { return FirstSourceTable().NextMatch(); }
  bool ContinueJoinedRow() { return FirstSourceTable().ContinueMatch(); }
  bool TestJoinedRow(const TExpToken& condition);
  bool EvaluateRowCondition() { return TestJoinedRow(*RowCondition); }
  bool EvaluateJoinedRowCondition();

  // --- Columns in expressions (column_binding.cpp) -------------------------------------------------------------------
  void CheckWhereCondition();
  void CheckRowCondition();
  void CheckJoinConditions();

  // Where expressions get their values from: the current rows of the source tables, a record of the result, nowhere.
  TExpressionContext SourceRowsContext();
  TExpressionContext ResultRecordContext();
  TExpressionContext ConstantContext() const { return {.ColumnValue = {}, .LanguageID = LanguageID, .SortID = SortID}; }
  static TExpValue ReadSourceColumnValue(const TExpToken& column, std::pmr::memory_resource& memory);
  TExpValue ReadResultColumnValue(const TExpToken& column, const void* record, std::pmr::memory_resource& memory);

  std::vector<TSourceTable*> GetReferencedTables(const TExpToken& node) const;  // whose columns an expression reads

  // Prepare leaves out values with parameters, which have no types yet. Every execution checks them all.
  void CheckTargetValues(bool with_parameters);
  void ResolveTargetColumns(bool expand);
  void TakeSelectValues();
  void ExpandTargetColumns(TSourceTable& table);

  // --- Result columns (result_columns.cpp) ---------------------------------------------------------------------------
  void BuildResultColumns();
  void ExpandTableColumns(TSourceTable& table, int& position);
  std::string MakeColumnCaption(std::string_view base, std::string_view given, const TResultField& column,
                                TAggregateKind kind) const;
  TSourceTable* FindSourceColumn(std::string_view correlation, std::string_view name, int& field_no) const;
  TSourceTable* FindSourceTable(std::string_view correlation) const;
  TResultField* FindResultColumn(bool aggregates, std::string_view correlation, std::string_view name);
  TResultField* FindAggregateColumn(const TExpToken& call);
  bool BindSourceColumn(TExpToken& column);  // for TExpressionCheck

  // --- Aggregates and HAVING (aggregates.cpp) ------------------------------------------------------------------------
  bool AllColumnsAggregate() const;
  bool IsSingleTableCountStar() const;
  void CheckHavingCondition();
  void ReplaceHavingAggregates();
  bool BindResultColumn(TExpToken& column);  // for TExpressionCheck
  bool EvaluateHaving(const std::uint8_t* record);

  // --- ORDER BY, GROUP BY, DISTINCT (ordering.cpp) -------------------------------------------------------------------
  void ResolveOrderBy();
  void ResolveGroupBy();
  void CheckDistinctColumns() const;
  bool OrderMatchesGrouping() const;

  // --- The result (result_table.cpp) ---------------------------------------------------------------------------------
  void MatchOrderByIndex();
  bool CanReturnLiveResult() const;
  void SetLiveFieldDefs();
  void PrepareResultLocation();  // ResultTable, closed; also for CREATE, ALTER and DROP
  void CreateResultTable();
  void CloseResult();  // a table without a name goes
  void ComputeResultExpressions(std::uint8_t* record);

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

  // --- INSERT, UPDATE, DELETE (row_changes.cpp) ----------------------------------------------------------------------
  void InsertValues();
  void InsertFromQuery();
  void UpdateRows();
  void DeleteRows();

  // --- CREATE, ALTER, DROP (definition_execution.cpp) ----------------------------------------------------------------
  void ExecuteCreateTable();
  void ExecuteCreateIndex();
  void ExecuteAlterTable();
  void ExecuteDropTable();
  void ExecuteDropIndex();

 private:
  // Clauses that several statements share (statement_parser.cpp). `expected`: the beginning of the message when there
  // is no name.
  TExpressionParser& Parser() const;
  void CheckEndOfStatement();
  std::string ParseTableName(std::string_view expected);  // name, or folder\name
  void ParseTarget(std::string_view expected);
  TSourceTable& ParseSourceTable(std::string_view expected);
  using TWords = std::span<const std::string_view>;
  std::string ParseCorrelationName(TWords words_behind);  // empty: there is none
  void NameSourceTable(TSourceTable& table, TWords words_behind);
  void CheckDuplicateCorrelation(const TSourceTable& table) const;
  void ParseSourceTables(TWords words_behind);  // FROM and what it lists
  int ParseJoinParentheses();
  void ParseJoins(int parentheses);
  void ParseWhere();
  void ParseTop();
  void ParseLanguage();
  void ParseEncrypted();
  void ParseCommit();

  // select_parser.cpp
  void ParseQuery();
  void ParseResultField();
  void ParseInto();
  void ParseFrom();
  void ParseGroupBy();
  void ParseOrderBy();

  // change_parser.cpp
  bool ParseInsertColumns();
  void ParseInsertValues();
  void ParseInsertSelect();
  void ParseUpdateFrom(int parentheses);

  // definition_parser.cpp
  void ParseColumnAttributes(TCreateField& field);
  void ParseIndexOptions(TCreateIndex& index);
  void ParseIndexColumns(TCreateIndex& index);
  void ParsePrimaryKey(TAlterAction action);
  void ParseAlterAction();
  void ParseRedefinition(TCreateField& field);
  void ParseTableOptions();
  void ParseTextIndex();
  void ParseUserVersion();
  void ParseIfExists();
  void ParseIfNotExists();

  // Expressions in clauses (clause_expressions.cpp). Errors name the clause.
  void CompileResultColumn(TResultField& field);
  TUpdateField CompileInsertColumn();
  TUpdateField CompileUpdateColumn();
  TUpdateValue CompileInsertValue();
  TUpdateValue CompileUpdateValue() { return CompileInsertValue(); }
  void CompileColumnDefinition(std::string& name, TColumnType& type, bool type_is_optional);
  std::string CompileIndexColumn(bool refuse_correlation);
  std::int32_t ParseAutoIncStart();
  std::string ParseStopWords();
  std::string ParseCharacterSet();
  void ParseIndexName();
  TExpTokenPtr ParseJoinCondition();
  void ParseWhereClause();
  void ParseHavingClause();

  // sub_select.cpp
  struct TValues {
    std::pmr::monotonic_buffer_resource Memory;  // of texts
    std::vector<TExpValue> Sorted;               // without NULLs
    bool HasNull = false;
  };
  void ReadValues();
  std::unique_ptr<TValues> values_;

  TSourceTable* FindSmallerDriver() const;  // join_planning.cpp

  // result_columns.cpp
  void ExpandStars();
  void TypeResultColumn(TResultField& field);
  void CompleteResultColumn(TResultField& field);
  void CheckUnionColumns() const;

  // where_filters.cpp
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
  std::vector<TTableCondition> unserved_;      // by indexes: the final pass places them
  std::unique_ptr<TExpressionEvaluator> row_tests_, having_test_;

  // query_execution.cpp
  void PrepareSelect();
  void PrepareLiveResult();
  void StartReading();
  void ApplyWhere();
  void ExecuteSelect();
  void FillResult();

  // result_table.cpp
  bool ReadsInsertTarget() const;
  TFieldDesc MakeResultFieldDesc(const TResultField& field) const;
  void OpenResultTable();
  struct TResultTooLarge {};
  void MoveResultToDisk();
  std::unique_ptr<TExpressionEvaluator> row_values_;
  bool result_on_disk_ = false;  // it does not fit into memory

  // row_production.cpp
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

  // row_changes.cpp
  void WriteTargetValues(TExpressionEvaluator& evaluator, const void* source, std::uint8_t* record);
  void InsertRecord(TExpressionEvaluator& evaluator, const void* source);

  template <class TUse>
  void WithTable(const TUse& use);  // definition_execution.cpp
};

// Folds one value that is not NULL into the accumulator of an aggregate of that result type (aggregates.cpp). Both are
// of that type, but for the AVG of dates and times, which has an int64 as accumulator (AverageSumField).
void AccumulateAggregate(TAggregateKind kind, EngineFieldType type, bool accumulator_is_null, void* accumulator,
                         const void* value, int scale);

// Widens a column's value in place to the type in which its aggregate is kept (row_production.cpp).
void PrepareAggregateValue(TAggregateKind kind, EngineFieldType type, void* value);
