#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string_view>

#include "db/expression/exp_token.h"

class TDataCursor;

// Database servers send these numbers.
enum SQLStatementKind : std::uint8_t {
  skNone = 0,
  skSelect = 1,
  skInsert = 2,
  skUpdate = 3,
  skDelete = 4,
  skCreateTable = 5,
  skAlterTable = 6,
  skDropTable = 7,
  skCreateIndex = 8,
  skDropIndex = 9,
  skStartTransaction = 10,
  skRollback = 11,
  skCommit = 12
};

// An SQL text for one open database: a statement, or a script of them with ";" between.
//
//   TLocalStatement statement(database);
//   statement.Prepare("SELECT Name FROM Horses WHERE Born > ?");
//   TDataCursor* horses = statement.Execute(std::vector<TExpValue>{{.Type = eftInt32, .Integer = 1990}});
//
// Prepared once, it runs any number of times with other parameters and without parsing again. Of a script that holds
// for the first statement: the others are parsed when they are reached, and the next run begins with the first again.
//
// What is wrong with the text raises 11949. Parameters, and names in quotes or brackets, are data: nothing in them is
// ever read as SQL.
class TQueryStatement {
 public:
  virtual ~TQueryStatement() = default;

  // A SELECT may give the table itself, to be edited through the cursor, where the query allows it.
  bool RequestLive = false;                    // before Prepare
  virtual void SetMaxRowCount(int count) = 0;  // of the result of a SELECT; -1: no limit

  std::function<bool(TQueryStatement& sender)> OnPassword;  // add it to the session and return true, or give up
  std::function<void(TQueryStatement& sender, int percent, bool& abort)> OnProgress;

  // Called before the statement begins, commits or ends a transaction that is not its own. The handler raises to
  // refuse.
  std::function<void()> OnTransaction;

  virtual void Prepare(std::string_view sql) = 0;

  // One value for each "?" in the order of the text. They count for the first statement of a script. The cursor is that
  // of the last statement, null when it was no SELECT. It stays the statement's, and lasts until the next call.
  virtual TDataCursor* Execute(std::span<const TExpValue> parameters = {}) = 0;

  // Of the statement that was prepared or run last.
  SQLStatementKind Kind = skNone;
  bool LiveResult = false, SelectAll = false;

  // Of the last run: sums over a script.
  int RowsAffected = 0;
  double ExecutionTime = 0;  // seconds
};
