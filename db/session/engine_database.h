#pragma once

#include <memory>
#include <string>
#include <vector>

#include "db/session/engine_session.h"

class TDataDirectory;

// A folder of tables under a name, and the transactions over them. A program that needs nothing special has one
// database, and datasets that name it; the session is the default one.
//
//   data->SetDatabaseName("Records");
//   data->SetDirectory(folder);
//   horses->SetDatabaseName("Records");
//   horses->SetTableName("Horses");
//   horses->Open();                       // connects the database
//
// A database and its session open by themselves when something in them is opened.
class TEngineDatabase : public TComponent {
  CLASS_OF(TEngineDatabase, TComponent)
 public:
  explicit TEngineDatabase(TComponent* owner);  // in the owner's session if it is one, else in the default session

  std::string EngineVersion() const { return EngineVersionText; }
  void SetEngineVersion(const std::string&) {}

  // Closing a database closes its datasets.
  bool Connected() const { return directory_ != nullptr; }
  void SetConnected(bool value);
  void Open() { SetConnected(true); }
  void Close() { SetConnected(false); }

  // These four can be set while the database is closed. "/" becomes "\". Names are found in any letter case, and have
  // neither ":" nor "\".
  const std::string& DatabaseName() const { return database_name_; }
  void SetDatabaseName(const std::string& name);
  // A folder like /tmp, where users may make files but remove only their own (mode 1777), has no change journal:
  // there a full disk, or a program that is killed, leaves damaged tables. Who shares tables takes an ordinary folder.
  const std::string& Directory() const { return folder_; }
  void SetDirectory(const std::string& folder);
  const std::string& RemoteDatabase() const { return remote_database_; }
  void SetRemoteDatabase(const std::string& name);
  const std::string& SessionName() const { return session_name_; }
  void SetSessionName(const std::string& name);

  // Databases that share may have the same name, and then are one: what the first of them has opened serves the others.
  bool HandleShared() const { return handle_shared_; }
  void SetHandleShared(bool value) { handle_shared_ = value; }
  bool KeepConnection() const { return keep_connection_; }  // stays open without users
  void SetKeepConnection(bool value);
  bool IsTemporary() const { return temporary_; }  // made by a session for datasets

  // A transaction covers all tables of the database. A commit that fails leaves the transaction open: try again, or
  // roll back. After a rollback, open datasets need a Refresh. Until the transaction ends, whoever posts in another
  // program waits: ask nobody anything in the middle.
  virtual void StartTransaction();
  virtual void Commit(bool force_flush = true);  // down to the disk
  virtual void Rollback();
  bool InTransaction() const;

  TEngineSession* Session() const { return session_; }
  const std::shared_ptr<TDataDirectory>& Handle() const { return directory_; }  // the engine's; null while closed

  TNotifyEvent BeforeConnect;

  void Loaded() override;
  void BeforeDestruction() override;

 private:
  friend class TEngineDBDataSet;
  friend class TEngineSession;
  friend class TEngineSessionList;

  void CheckInactive() const;
  void CheckActive() const;
  void CheckIdle() const;
  void CheckTransaction() const;
  void CheckTransactionIsFree() const;
  void CheckDuplicateName(const std::string& name);
  void BindSession(bool search);
  void EnterSession(TEngineSession* session);
  void LeaveSession();  // enters the default session, since its own one ends
  void DoOpen();
  void DoClose();
  void CloseForGood();  // also what has a record that cannot be posted: this is told, and the record is lost

  TEngineSession* session_ = nullptr;
  std::shared_ptr<TDataDirectory> directory_;
  std::vector<TEngineDBDataSet*> datasets_;  // that need the database open now
  std::string database_name_, folder_, remote_database_, session_name_;
  int users_ = 0;         // that have opened the database through the session
  bool closing_ = false;  // nothing opens in it any more
  bool keep_connection_ = true, temporary_ = false, handle_shared_ = false, connect_when_loaded_ = false;
};
