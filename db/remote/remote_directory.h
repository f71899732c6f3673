#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/data_directory.h"
#include "db/remote/remote_link.h"
#include "db/remote/remote_table.h"

class TRemoteDirectory;

// The link of a remote session and the databases that are open over it. It lasts as long as any of them.
class TRemoteDatabases : public std::enable_shared_from_this<TRemoteDatabases> {
 public:
  explicit TRemoteDatabases(TRemoteSettings settings) : Link(std::move(settings)) {}

  TRemoteLink Link;

  // `no_request`: the server has opened it itself, for the result of a statement.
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
  TRemoteMessage Request(RemoteRequestCode code) const;      // with its handle
  void MirrorTransaction(bool on) { in_transaction_ = on; }  // a statement has begun or ended one

  // What its open cursors know of a table; a new one when there are none.
  std::shared_ptr<TRemoteTable> UseTable(const std::string& name, bool in_memory);

 private:
  friend class TRemoteDatabases;

  const std::shared_ptr<TRemoteDatabases> databases_;
  const std::string name_;
  std::optional<std::int32_t> handle_;  // none: only results of statements are in it
  std::vector<std::weak_ptr<TRemoteTable>> tables_;
};
