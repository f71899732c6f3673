#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "db/cursor/local_cursor.h"
#include "db/expression/expression_parser.h"
#include "db/sql/data_query.h"

class TDataSession;

// A statement that is parsed and run here, on local cursors.
class TLocalStatement final : public TQueryStatement, public TParserOwner {
 public:
  explicit TLocalStatement(std::shared_ptr<TLocalDirectory> database);
  ~TLocalStatement() override;
  TLocalStatement(const TLocalStatement&) = delete;
  TLocalStatement& operator=(const TLocalStatement&) = delete;

  void SetMaxRowCount(int count) override;
  void Prepare(std::string_view sql) override;
  TLocalCursor* Execute(std::span<const TExpValue> parameters = {}) override;

  // --- For its queries -----------------------------------------------------------------------------------------------

  const std::shared_ptr<TLocalDirectory>& Database() const { return database_; }
  TDataSession& Session() const;
  TExpressionParser& Parser() { return parser_; }
  TDataQuery& MasterQuery() const { return *queries_.front(); }
  const std::vector<std::unique_ptr<TDataQuery>>& Queries() const { return queries_; }
  TDataQuery& AddQuery();
  std::function<bool(TDataCursor&)> StatementPasswordCallback();  // for the cursors of its tables

  // --- Parsing -------------------------------------------------------------------------------------------------------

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
  const std::shared_ptr<TLocalDirectory> database_;
  TExpressionParser parser_{this};
  std::vector<std::unique_ptr<TDataQuery>> queries_;  // the master query first
  std::vector<TExpToken*> param_tokens_;

  // --- Running -------------------------------------------------------------------------------------------------------
  void PrepareNext();          // parses the next statement and prepares its queries
  TLocalCursor* RunQueries();  // the master's result
  std::string text_;
  bool begins_anew_ = true;  // the queries are not those of the first statement
  int max_row_count_ = -1;
};
