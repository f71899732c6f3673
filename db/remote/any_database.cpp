/*
 * Chooses the implementation by the run-time type of the database: a TLocalDirectory gets the
 * local cursor or statement, and anything else is cast to TRemoteDirectory.
 */
#include "db/remote/any_database.h"

#include "db/remote/remote_statement.h"
#include "db/sql/local_statement.h"

std::unique_ptr<TDataCursor> MakeCursor(const std::shared_ptr<TDataDirectory>& database) {
  if (auto local = std::dynamic_pointer_cast<TLocalDirectory>(database)) return std::make_unique<TLocalCursor>(local);
  // For a null database both casts give an empty pointer.
  return std::make_unique<TRemoteCursor>(std::dynamic_pointer_cast<TRemoteDirectory>(database));
}

std::unique_ptr<TQueryStatement> MakeStatement(const std::shared_ptr<TDataDirectory>& database) {
  if (auto local = std::dynamic_pointer_cast<TLocalDirectory>(database))
    return std::make_unique<TLocalStatement>(local);
  return std::make_unique<TRemoteStatement>(std::dynamic_pointer_cast<TRemoteDirectory>(database));
}
