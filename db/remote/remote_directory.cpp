/*
 * Keeps one object for each open database of a session and one for each table in use, and turns
 * database operations into requests that begin with the server's handle. Both lists hold weak
 * pointers, so an entry lives as long as somebody outside uses it. The transaction flag changes
 * after the server's reply, so a request that raises leaves it as it was.
 */
#include "db/remote/remote_directory.h"

#include "platform/core/exceptions.h"
#include "platform/core/text.h"

std::shared_ptr<TRemoteDirectory> TRemoteDatabases::Open(const std::string& name, bool no_request) {
  // Expired entries go first: the loop uses the result of lock() unchecked, and a null pointer
  // would be dereferenced there.
  std::erase_if(open_, [](const auto& database) { return database.expired(); });
  std::shared_ptr<TRemoteDirectory> database;
  for (const auto& each : open_)
    if (auto open = each.lock(); SameText(Trim(open->GetName()), Trim(name))) database = open;
  if (!database) open_.push_back(database = std::make_shared<TRemoteDirectory>(shared_from_this(), name));
  // A database first opened for a statement's result has no handle; a later ordinary open finds
  // the same object and fetches one.
  if (!no_request && !database->handle_)
    database->handle_ = Link.PerformRequest(TRemoteMessage(REQUEST_OPENDATADIR).PutText(name)).Get<std::int32_t>();
  return database;
}

TRemoteDirectory::TRemoteDirectory(std::shared_ptr<TRemoteDatabases> databases, std::string name)
    : databases_(std::move(databases)), name_(std::move(name)) {}

TRemoteDirectory::~TRemoteDirectory() {
  // Without a handle this object has had nothing opened on the server, so there is nothing to
  // close.
  if (handle_) Link().Release(Request(REQUEST_CLOSEDATADIR));
}

const std::string& TRemoteDirectory::GetPath() const {
  static const std::string none;
  return none;
}

TRemoteMessage TRemoteDirectory::Request(RemoteRequestCode code) const {
  return TRemoteMessage(code).Put<std::int32_t>(handle_.value_or(0));
}

bool TRemoteDirectory::TableExists(const std::string& name, bool in_memory) const {
  return Link().PerformRequest(Request(REQUEST_TABLEEXISTS).PutText(name).PutFlag(in_memory)).GetFlag();
}

std::shared_ptr<TRemoteTable> TRemoteDirectory::UseTable(const std::string& name, bool in_memory) {
  // As in Open, expired entries must go before lock() is used unchecked.
  std::erase_if(tables_, [](const auto& table) { return table.expired(); });
  for (const auto& each : tables_)
    if (auto table = each.lock(); table->InMemory == in_memory && SameText(table->Name, name)) return table;
  auto table = std::make_shared<TRemoteTable>();
  table->Name = name;
  table->InMemory = in_memory;
  tables_.push_back(table);
  return table;
}

// The request is repeated after a lost reply: a server in a transaction ignores the second one, while a transaction
// that only the server knew of would swallow all changes from then on.
void TRemoteDirectory::StartTransaction() {
  if (in_transaction_) return;
  Link().PerformRequest(Request(REQUEST_STARTTXN));
  in_transaction_ = true;
}

void TRemoteDirectory::Commit(bool end_transaction, bool force_flush) {
  Link().PerformRequest(Request(REQUEST_COMMITTXN).PutFlag(end_transaction).PutFlag(force_flush));
  if (end_transaction) in_transaction_ = false;
}

void TRemoteDirectory::Rollback() {
  Link().PerformRequest(Request(REQUEST_ROLLBACKTXN));
  in_transaction_ = false;
}
