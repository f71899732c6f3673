/*
 * Takes a text of one or more SQL statements, parses them one at a time into queries, and prepares
 * and runs these from the last to the first, so that a subquery is ready before the query that
 * uses it. Prepare handles the first statement only; Execute runs it and then parses, prepares and
 * runs the rest until the parser is at the end. A flag records when the queries at hand no longer
 * belong to the first statement, and the next Execute then starts from the text again.
 */
#include "db/sql/local_statement.h"

#include <algorithm>
#include <utility>

#include "db/cursor/local_cursor.h"
#include "db/sql/statement_words.h"
#include "db/values/engine_error.h"

TLocalStatement::TLocalStatement(std::shared_ptr<TLocalDirectory> database) : database_(std::move(database)) {
  parser_.ErrorCode = ENGINE_SQLPARSE;
  parser_.Context = "SQL statement";
}

TLocalStatement::~TLocalStatement() = default;

TDataSession& TLocalStatement::Session() const { return database_->Session(); }

TDataQuery& TLocalStatement::AddQuery() { return *queries_.emplace_back(std::make_unique<TDataQuery>(*this)); }

std::function<bool(TDataCursor&)> TLocalStatement::StatementPasswordCallback() {
  return [this](TDataCursor&) { return OnPassword && OnPassword(*this); };
}

void TLocalStatement::SetText(std::string_view sql) {
  parser_.SetText(sql);
  parser_.NextToken();
}

void TLocalStatement::ParseStatement() {
  // The parameter pointers lead into the trees of the queries, so both lists must be emptied
  // together.
  const auto clear = [this] {
    param_tokens_.clear();
    queries_.clear();
  };
  clear();
  try {
    AddQuery().Parse();
  } catch (...) {
    clear();  // some parameters are gone with their trees
    throw;
  }
}

TSubSelect* TLocalStatement::ParseSubSelect() {
  const TClause clause(parser_, "SQL statement");
  TDataQuery& query = AddQuery();
  query.SubQuery = query.RequestLive = true;
  query.Parse();
  return &query;
}

void TLocalStatement::SetMaxRowCount(int count) {
  max_row_count_ = count;
  if (!queries_.empty() && Kind == skSelect) MasterQuery().MaxRowCount = count;
}

void TLocalStatement::Prepare(std::string_view sql) {
  text_ = std::string(sql);
  // Stays true if PrepareNext throws. An Execute after a failed Prepare then prepares the same
  // text again and reports its error, instead of running without queries.
  begins_anew_ = true;
  SetText(text_);
  PrepareNext();
  begins_anew_ = false;
}

void TLocalStatement::PrepareNext() {
  ParseStatement();
  try {
    TDataQuery& master = MasterQuery();
    if (master.Kind == skSelect) {
      master.RequestLive = RequestLive;
      master.MaxRowCount = max_row_count_;
    }
    // Queries stand behind the one that uses them.
    for (std::size_t i = queries_.size(); i-- > 0;) queries_[i]->Prepare();
    Kind = master.Kind;
    LiveResult = master.LiveResult;
    SelectAll = master.SelectAll;
  } catch (...) {
    param_tokens_.clear();
    queries_.clear();
    throw;
  }
}

TLocalCursor* TLocalStatement::RunQueries() {
  TLocalCursor* result = nullptr;
  try {
    for (std::size_t i = queries_.size(); i-- > 0;) {
      result = queries_[i]->Execute();
      ExecutionTime += queries_[i]->ExecutionTime;
    }
  } catch (...) {
    // Once the failed result has been dropped, these queries have nothing to write to, so the next
    // Execute must prepare them anew.
    if (MasterQuery().DropFailedResult()) begins_anew_ = true;
    throw;
  }
  return result;
}

TLocalCursor* TLocalStatement::Execute(std::span<const TExpValue> parameters) {
  const auto has_lost_order = [](const auto& query) { return query->HasLostOrder(); };
  if (begins_anew_ || std::any_of(queries_.begin(), queries_.end(), has_lost_order)) Prepare(text_);
  for (std::size_t i = 0; i < std::min(parameters.size(), param_tokens_.size()); ++i)
    param_tokens_[i]->SetValue(parameters[i]);

  RowsAffected = 0;
  ExecutionTime = 0;
  TLocalCursor* result = RunQueries();
  RowsAffected = MasterQuery().RowsAffected;
  // ROLLBACK takes back what was counted since START TRANSACTION. If 1 row is changed before it
  // and 3 after it, the count goes 1, 4 and back to 1; with COMMIT it stays 4.
  for (int kept_rows = RowsAffected; !AtEnd();) {
    begins_anew_ = true;
    PrepareNext();
    result = RunQueries();
    if (Kind == skStartTransaction)
      kept_rows = RowsAffected;
    else if (Kind == skRollback)
      RowsAffected = kept_rows;
    else
      RowsAffected += MasterQuery().RowsAffected;
  }
  return result;
}
