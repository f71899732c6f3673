#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/data_directory.h"
#include "db/remote/remote_link.h"
#include "db/remote/remote_table.h"

class TRemoteDirectory;

// The link of a remote session and the databases that are open over it. Each database keeps this object, so the link
// outlives the session while anything is open.
class TRemoteDatabases : public std::enable_shared_from_this<TRemoteDatabases> {
 public:
  explicit TRemoteDatabases(TRemoteSettings settings) : Link(std::move(settings)) {}

  TRemoteLink Link;

  // One object for each name, in any letter case. `no_request`: the server has opened the database itself, for the
  // result of a statement.
  std::shared_ptr<TRemoteDirectory> Open(const std::string& name, bool no_request);

 private:
  std::vector<std::weak_ptr<TRemoteDirectory>> open_;
};

// A database of a server.
class TRemoteDirectory final : public TDataDirectory {
 public:
  TRemoteDirectory(std::shared_ptr<TRemoteDatabases> databases, std::string name);
  ~TRemoteDirectory() override;

  const std::string& GetName() const override { return name_; }
  const std::string& GetPath() const override;
  bool TableExists(const std::string& name, bool in_memory) const override;
  void StartTransaction() override;
  void Commit(bool end_transaction, bool force_flush) override;
  void Rollback() override;

  // What the database's cursors and statements use.
  TRemoteDatabases& Databases() const { return *databases_; }
  TRemoteLink& Link() const { return databases_->Link; }
  TRemoteMessage Request(RemoteRequestCode code) const;      // with the server's handle of this database
  void MirrorTransaction(bool on) { in_transaction_ = on; }  // a statement has begun or ended a transaction

  // The headers of a table that the open cursors share; empty ones when no cursor has the table open.
  std::shared_ptr<TRemoteTable> UseTable(const std::string& name, bool in_memory);

 private:
  friend class TRemoteDatabases;

  const std::shared_ptr<TRemoteDatabases> databases_;
  const std::string name_;
  std::optional<std::int32_t> handle_;  // none: the client has opened only results of statements here
  std::vector<std::weak_ptr<TRemoteTable>> tables_;
};
