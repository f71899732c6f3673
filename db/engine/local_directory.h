#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "db/engine/data_directory.h"
#include "db/engine/data_session.h"
#include "db/storage/data_table.h"

// A cursor, as its database knows it.
class TDirectoryCursor {
 public:
  // Gives its table back. Called when the session ends before the cursor.
  virtual void CloseCursor(bool discard) = 0;

 protected:
  ~TDirectoryCursor() = default;
};

// An open database: a folder of tables, or those in memory. Its cursors share one TDataTable for each table, and its
// transactions cover all tables at once. TDataSession::OpenDatabase makes it; whoever uses it holds the shared_ptr.
//
// Table names are without folder; ".DAT" at their end and letter case do not matter. Whatever fails is an EEngineError
// with the table's and the database's name. 11013: the table is in use.
class TLocalDirectory final : public TDataDirectory, public TStorageDirectory {
 public:
  TLocalDirectory(TDataSession& session, std::string path);
  ~TLocalDirectory() override;  // an open transaction is rolled back

  TDataSession& Session() const;  // 11010: it has ended
  const std::string& GetPath() const override { return path_; }
  const std::string& GetName() const override { return path_; }
  const TStorageSettings& Settings() const override { return session_->Settings; }
  std::string GetPrivateDir() const override { return session_->GetPrivateDir(); }

  // To be told when a cursor begins and ends, not when it opens and closes.
  void AddCursor(TDirectoryCursor& cursor) { cursors_.push_back(&cursor); }
  void RemoveCursor(TDirectoryCursor& cursor) { std::erase(cursors_, &cursor); }

  struct TTableUse {
    bool InMemory = false;
    bool Temporary = false;  // its files go when the last cursor closes it; it takes part in no transaction
    bool Exclusive = false;
    bool Repair = false;       // see TDataTable::SetRepairing
    std::string NewFile = {};  // the same
    bool IsClone = false;      // of a cursor that has the table already, perhaps exclusively
  };

  // Every OpenTable wants its CloseTable. In a transaction a table stays open, also without cursors, until the end.
  TDataTable& OpenTable(const std::string& name, const TTableUse& use);
  // `discard`: what a temporary table has not written yet is dropped. 11010: the table is not open here.
  void CloseTable(TDataTable& table, bool discard);

  // Makes an empty table in place of any other one of that name. `complete` may write more into it before anyone else
  // gets it; when that fails the table is deleted again. A temporary table replaces nothing: 13060. Who is killed
  // meanwhile may leave neither table: TLocalCursor::CreateTable replaces those that people have.
  using TComplete = std::function<void(TDataTable&)>;
  void CreateTable(const std::string& name, const TTableUse& use, const TTableDefinition& definition,
                   const TComplete& complete = {});

  // These want a table that nobody has open here, not even a transaction. See TDataTable::RenameTable.
  void RenameTable(const std::string& name, const std::string& new_name, bool as_backup, bool in_memory);
  void DeleteTable(const std::string& name, bool in_memory);
  bool TableExists(const std::string& name, bool in_memory) const override;
  void CheckUnused(const std::string& name, bool in_memory) const;  // 11013: it is open here, or in the transaction

  // A name for a temporary table, without ".DAT". Another program may be faster: when creating the table fails with
  // 13060, ask again.
  std::string GetTempTableName(bool in_memory) const;

  void StartTransaction() override;
  void Commit(bool end_transaction, bool force_flush) override;
  void Rollback() override;

  // Closes all cursors and tables, for a session that ends. Nothing can be opened afterwards.
  void Close();

 private:
  TDataTable* Find(const std::string& name, bool in_memory) const;
  std::unique_ptr<TDataTable> MakeTable(const std::string& name, const TTableUse& use);
  TDataTable& AddTable(const std::string& name, const TTableUse& use);
  void KeepAlone(TDataTable& table) const;  // 11013: others have it open too
  std::vector<TDataTable*> TablesOfTransactions() const;
  void CloseUnused();

  TDataSession* session_;  // null: it has ended
  std::string path_;
  std::vector<std::unique_ptr<TDataTable>> tables_;  // each has cursors or is in the transaction
  std::vector<TDirectoryCursor*> cursors_;
};
