#pragma once

#include <memory>
#include <string>
#include <vector>

#include "db/engine/data_directory.h"
#include "db/engine/data_session.h"
#include "db/storage/data_table.h"

// What a database knows of a cursor.
class TDirectoryCursor {
 public:
  // Gives the table back. The database calls it when the session ends before the cursor.
  virtual void CloseCursor(bool discard) = 0;

 protected:
  ~TDirectoryCursor() = default;
};

// The tables of a folder, or those in memory. TDataSession::OpenDatabase opens it. All cursors on a table share one
// TDataTable.
//
// Table names are without folder; ".DAT" at their end and letter case do not matter. Whatever fails is an EEngineError
// with the table's and the database's name. 11013: the table is in use.
class TLocalDirectory final : public TDataDirectory, public TStorageDirectory {
 public:
  TLocalDirectory(TDataSession& session, std::string path);
  ~TLocalDirectory() override;  // an open transaction is rolled back

  TDataSession& Session() const;  // 11010: the session has ended
  const std::string& GetPath() const override { return path_; }
  const std::string& GetName() const override { return path_; }
  const TStorageSettings& Settings() const override { return session_->Settings(); }
  std::string GetPrivateDir() const override { return session_->GetPrivateDir(); }

  // A cursor says when it is made and destroyed, not when it opens and closes.
  void AddCursor(TDirectoryCursor& cursor) { cursors_.push_back(&cursor); }
  void RemoveCursor(TDirectoryCursor& cursor) { std::erase(cursors_, &cursor); }

  struct TTableUse {
    bool InMemory = false;
    bool Temporary = false;  // the files go with the last cursor, and the table takes part in no transaction
    bool Exclusive = false;
    bool Repair = false;       // see TDataTable::SetRepairing
    std::string NewFile = {};  // likewise
    bool IsClone = false;      // the cursor is a clone of one that has the table, perhaps exclusively
  };

  // Each OpenTable needs a CloseTable. A transaction keeps its tables open until it ends, also without cursors.
  TDataTable& OpenTable(const std::string& name, const TTableUse& use);
  // With `discard` a temporary table drops what it has not written. 11010: the table is not open here.
  void CloseTable(TDataTable& table, bool discard);

  // See TDataTable::CreateTable. A temporary table replaces no other one: 13060.
  void CreateTable(const std::string& name, const TTableUse& use, const TTableDefinition& definition,
                   const TDataTable::TComplete& complete = {});

  // These need a table that no cursor and no transaction has open here. See TDataTable::RenameTable.
  void RenameTable(const std::string& name, const std::string& new_name, bool as_backup, bool in_memory);
  void DeleteTable(const std::string& name, bool in_memory);
  bool TableExists(const std::string& name, bool in_memory) const override;

  // A free name for a temporary table, without ".DAT". Another program may take it first: CreateTable then fails with
  // 13060, and the next call returns another name.
  std::string GetTempTableName(bool in_memory) const;

  void StartTransaction() override;
  void Commit(bool end_transaction, bool force_flush) override;
  void Rollback() override;

  // Closes all cursors and tables, because the session ends. Nothing can be opened afterwards.
  void Close();

 private:
  TDataTable* Find(const std::string& name, bool in_memory) const;
  [[noreturn]] void RaiseInUse(const std::string& name) const;      // 11013
  void CheckUnused(const std::string& name, bool in_memory) const;  // 11013: the table is open here
  std::unique_ptr<TDataTable> MakeTable(const std::string& name, const TTableUse& use);
  TDataTable& AddTable(const std::string& name, const TTableUse& use);
  std::vector<TDataTable*> TablesOfTransactions() const;
  void CloseUnused();

  TDataSession* session_;  // null once the session has ended
  std::string path_;
  std::vector<std::unique_ptr<TDataTable>> tables_;  // with cursors, or in the transaction
  std::vector<TDirectoryCursor*> cursors_;
};
