#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "db/expression/expression_parser.h"
#include "db/sql/data_query.h"

// The grammar of SQL: reads one statement or query and writes what its clauses say into a TParsedQuery.
//
//   SELECT Name FROM Horses h WHERE Born > ? ORDER BY 1
//
// becomes one of ResultFields, one of SourceTables with the correlation name "h", a WhereCondition and one of
// OrderByFields. No table is opened: whether tables and columns exist, and whether types fit, shows when the query is
// prepared or run.
//
// The tokens are those of the statement's TExpressionParser, which also reads the expressions. Each function ends at
// the token behind what it read, and that of an optional clause reads nothing when the clause is not there. Clauses
// have one order; CheckEndOfStatement refuses what stands elsewhere.
//
// A new clause takes a member of TParsedQuery, a function here, and its call where the clause stands in the statement.
// When it can follow a table, add its first word to the `words_behind` of that statement: "FROM Horses TOP" would else
// give the table the correlation name "TOP". One that leaves rows out is named in CanReturnLiveResult, too, and in
// IsSingleTableCountStar unless COUNT(*) counts those rows.
class TQueryParser {
 public:
  explicit TQueryParser(TDataQuery& query);

  void Parse();

 private:
  // Each statement begins behind the words that tell its kind, but SELECT with its first word and CREATE INDEX with the
  // one behind CREATE.
  void ParseSelect();  // select_parser.cpp
  void ParseInsert();  // change_parser.cpp
  void ParseUpdate();
  void ParseDelete();
  void ParseCreateTable();  // definition_parser.cpp
  void ParseAlterTable();
  void ParseDropTable();
  void ParseCreateIndex();
  void ParseDropIndex();

  // --- Clauses that several statements share (query_parser.cpp) ------------------------------------------------------
  // `expected`: the beginning of the message when there is no name.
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
  void ParseJoins(int& parentheses);  // that are open; a table behind a "," goes on with those that are left
  void ParseWhere();
  void ParseTop();
  void ParseLanguage();
  void ParseEncrypted();
  void ParseCommit();

  // --- SELECT (select_parser.cpp) ------------------------------------------------------------------------------------
  void ParseQuery();
  void ParseResultField();
  void ParseInto();
  void ParseFrom();
  void ParseGroupBy();
  void ParseOrderBy();

  // --- INSERT and UPDATE (change_parser.cpp) -------------------------------------------------------------------------
  bool ParseInsertColumns();
  void ParseInsertValues();
  void ParseInsertSelect();
  void ParseUpdateFrom(int parentheses);

  // --- CREATE, ALTER and DROP (definition_parser.cpp) ----------------------------------------------------------------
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

  // --- Expressions in clauses (clause_expressions.cpp) ---------------------------------------------------------------
  // Errors name the clause.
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

  TDataQuery& query_;
  TExpressionParser& parser_;
};
