#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "db/expression/expression_parser.h"
#include "db/sql/data_query.h"

class TDataSession;

// An SQL text for one open database: a statement, or a script of them with ";" between.
//
//   TQueryStatement statement(database);
//   statement.Prepare("SELECT Name FROM Horses WHERE Born > ?");
//   TDataCursor* horses = statement.Execute(std::vector<TExpValue>{{.Type = eftInt32, .Integer = 1990}});
//
// Prepared once, it runs any number of times with other parameters and without parsing again. Of a script that holds
// for the first statement: the others are parsed when they are reached, and the next run begins with the first again.
//
// What is wrong with the text raises 11949. Parameters, and names in quotes or brackets, are data: nothing in them is
// ever read as SQL.
class TQueryStatement final : public TParserOwner {
 public:
  explicit TQueryStatement(std::shared_ptr<TDataDirectory> database);
  ~TQueryStatement();
  TQueryStatement(const TQueryStatement&) = delete;
  TQueryStatement& operator=(const TQueryStatement&) = delete;

  // --- Running (query_statement.cpp) ---------------------------------------------------------------------------------

  // A SELECT may give the table itself, to be edited through the cursor, where the query allows it.
  bool RequestLive = false;        // before Prepare
  void SetMaxRowCount(int count);  // of the result of a SELECT; -1: no limit

  std::function<bool(TQueryStatement& sender)> OnPassword;  // add it to the session and return true, or give up
  std::function<void(TQueryStatement& sender, int percent, bool& abort)> OnProgress;

  void Prepare(std::string_view sql);

  // One value for each "?" in the order of the text. They count for the first statement of a script. The cursor is that
  // of the last statement, null when it was no SELECT. It stays the statement's, and lasts until the next call.
  TDataCursor* Execute(std::span<const TExpValue> parameters = {});

  // Of the statement that was prepared or run last.
  SQLStatementKind Kind = skNone;
  bool LiveResult = false, SelectAll = false;

  // Of the last run: sums over a script.
  int RowsAffected = 0;
  double ExecutionTime = 0;  // seconds

  // --- For its queries -----------------------------------------------------------------------------------------------

  const std::shared_ptr<TDataDirectory>& Database() const { return database_; }
  TDataSession& Session() const;
  TExpressionParser& Parser() { return parser_; }
  TDataQuery& MasterQuery() const { return *queries_.front(); }
  const std::vector<std::unique_ptr<TDataQuery>>& Queries() const { return queries_; }
  TDataQuery& AddQuery();

  // --- Parsing (statement_parser.cpp) --------------------------------------------------------------------------------

  void SetText(std::string_view sql);  // and reads its first token
  bool AtEnd() const { return parser_.TokenIs(lkEnd); }

  // Drops the queries that are there and parses the next statement of the text with its ";".
  void ParseStatement();

  // The "?" of that statement, in order. Give them their values in place: type, value and null in one with SetValue.
  // Copies of a tree that are made before an execution would keep the values of the last one.
  const std::vector<TExpToken*>& ParamTokens() const { return param_tokens_; }

  void AddParameter(TExpToken& parameter) override { param_tokens_.push_back(&parameter); }
  TSubSelect* ParseSubSelect() override;

 private:
  const std::shared_ptr<TDataDirectory> database_;
  TExpressionParser parser_{this};
  std::vector<std::unique_ptr<TDataQuery>> queries_;  // the master query first
  std::vector<TExpToken*> param_tokens_;

  // Of the running.
  void PrepareNext();         // parses the next statement and prepares its queries
  TDataCursor* RunQueries();  // the master's result
  std::string text_;
  bool begins_anew_ = true;  // the queries are not those of the first statement
  int max_row_count_ = -1;
};
