#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/data_session.h"
#include "platform/core/component.h"
#include "platform/core/names.h"

class TDataDirectory;
class TEngineDatabase;
class TEngineDBDataSet;
class TEngineSession;
class TRemoteSession;

// The sessions and databases of a program as components. A program that needs nothing special has one TEngineDatabase,
// which names the folder of its tables, and datasets that name the database; the session is the default one.
//
//   data->SetDatabaseName("Records");
//   data->SetDirectory(folder);
//   horses->SetDatabaseName("Records");
//   horses->SetTableName("Horses");
//   horses->Open();                       // connects the database
//
// Each opens by itself when something in it is opened.

constexpr std::string_view EngineVersionText = "3.27";

ENUM_NAMES(TLockProtocol, lpPessimistic, lpOptimistic)
enum TSessionType { stLocal, stRemote };
ENUM_NAMES(TSessionType, stLocal, stRemote)
enum TRemoteType { rtLAN, rtInternet };
ENUM_NAMES(TRemoteType, rtLAN, rtInternet)

using TEnginePasswordEvent = TEvent<TObject*, bool&>;
using TLoginEvent = TEvent<TObject*, std::string&, std::string&, bool&>;  // user, password
using TTraceEvent = TEvent<TObject*, const std::string&>;

// What sessions ask people. This room knows no windows: whoever has them says here how it is done. Until then the
// answer is no.
inline bool (*ShowPasswordDialog)(TEngineSession& session) = nullptr;  // adds passwords to it; true: closed with OK
inline bool (*ShowLoginDialog)(std::string& user, std::string& password) = nullptr;

// All sessions of the process. The first one is the default session, named "Default"; it is always there.
class TEngineSessionList {
 public:
  TEngineSessionList() = default;
  ~TEngineSessionList();  // the program ends: what was not posted is not stored
  TEngineSessionList(const TEngineSessionList&) = delete;

  // Finds a session by its name in any letter case; an empty one is that of the default session. GetSession raises
  // "Session name %s is not valid." where FindSession answers null.
  TEngineSession* FindSession(std::string_view name);
  TEngineSession& GetSession(const std::string& name);

  // Ends them, the default session last. The next one to ask for it gets a new one.
  void CloseAll();

 private:
  friend class TEngineDatabase;
  friend class TEngineSession;
  friend TEngineSessionList& Sessions();

  void AddSession(TEngineSession& session);
  void RemoveSession(TEngineSession& session);
  int TakeNumber();  // the first free one, for an automatic name

  // The lock of the list, of the databases that each session has and their names, and of whatever a session does in the
  // engine. Nobody holds it while a handler runs or a server is asked: one session's waiting holds up no other.
  std::recursive_mutex lock_;
  std::vector<TEngineSession*> sessions_;
  std::vector<bool> numbers_;
  bool changing_ = false;  // the default session is on its way
};

TEngineSessionList& Sessions();
TEngineSession& GetDefaultSession();
TEngineSession* AutoSessionOf(const TComponent* owner);  // among its components, with an automatic name; or null

// One session of the engine with its settings and table passwords. Settings may be changed while it is active; they
// hold at once. All that is opened in a session belongs to one thread.
//
// While a statement, a password question or work on a whole table runs, its handlers can end neither it nor its
// database or session: closing and freeing them raises. While OnRemoteTrace and OnRemoteLogin run, nothing in the
// session closes.
class TEngineSession : public TComponent {
  CLASS_OF(TEngineSession, TComponent)
 public:
  explicit TEngineSession(TComponent* owner);

  std::string EngineVersion() const { return std::string(EngineVersionText); }
  void SetEngineVersion(const std::string&) {}

  // Closing it closes its databases and all that is open in them.
  bool Active() const { return session_ != nullptr; }
  void SetActive(bool value);

  // Other components find the session by it, in any letter case; no two have the same one. Automatic: made from the
  // component's name, and given to the databases and datasets of the same owner.
  const std::string& SessionName() const { return session_name_; }
  void SetSessionName(const std::string& name);
  bool AutoSessionName() const { return auto_session_name_; }
  void SetAutoSessionName(bool value);
  bool IsDefault() const { return is_default_; }

  bool KeepConnections() const { return keep_connections_; }  // of databases that it makes for datasets
  void SetKeepConnections(bool value) { keep_connections_ = value; }
  // Of temporary tables, also while a table is altered. Empty: the folder in which the program was started.
  const std::string& PrivateDir() const { return private_dir_; }
  void SetPrivateDir(const std::string& folder);

  // See TSessionSettings.
  bool ForceBufferFlush() const { return settings_.ForceBufferFlush; }
  void SetForceBufferFlush(bool value) { Change(&TSessionSettings::ForceBufferFlush, value); }
  bool StrictChangeDetection() const { return settings_.StrictChangeDetection; }
  void SetStrictChangeDetection(bool value) { Change(&TSessionSettings::StrictChangeDetection, value); }
  // For a record that somebody else edits. A table that is in the transaction of another program is waited for much
  // longer: a Post stands still for up to 98 seconds (LockPatience in db/storage/abstract_file.h).
  int LockRetryCount() const { return settings_.LockRetryCount; }
  void SetLockRetryCount(int value) { Change(&TSessionSettings::LockRetryCount, value); }
  int LockWaitTime() const { return settings_.LockWaitTime; }
  void SetLockWaitTime(int value) { Change(&TSessionSettings::LockWaitTime, value); }
  TLockProtocol LockProtocol() const { return settings_.LockProtocol; }
  void SetLockProtocol(TLockProtocol value) { Change(&TSessionSettings::LockProtocol, value); }
  int ProgressSteps() const { return settings_.ProgressSteps; }
  void SetProgressSteps(int value);                       // 0 to 100; others change nothing
  void SetBufferSettings(const TStorageSettings& sizes);  // the five sizes and counts in it; for tables opened later

  // The database server to use, chosen while the session is inactive. Starting it connects (11280) and logs in; user
  // and password travel in the clear (docs/remote_protocol.md).
  TSessionType SessionType() const { return session_type_; }
  void SetSessionType(TSessionType value) { SetRemote(session_type_, value); }
  TRemoteType RemoteType() const { return remote_type_; }
  void SetRemoteType(TRemoteType value) { SetRemote(remote_type_, value); }
  const std::string& RemoteHost() const { return remote_host_; }
  void SetRemoteHost(const std::string& value) { SetRemote(remote_host_, value); }
  const std::string& RemoteAddress() const { return remote_address_; }
  void SetRemoteAddress(const std::string& value) { SetRemote(remote_address_, value); }
  int RemotePort() const { return remote_port_; }
  void SetRemotePort(int value) { SetRemote(remote_port_, value); }
  const std::string& RemoteService() const { return remote_service_; }
  void SetRemoteService(const std::string& value) { SetRemote(remote_service_, value); }
  bool RemoteTrace() const { return remote_trace_; }
  void SetRemoteTrace(bool value);  // also while it is active
  const std::string& RemoteUser() const { return remote_user_; }
  void SetRemoteUser(const std::string& value) { SetRemote(remote_user_, value); }
  const std::string& RemotePassword() const { return remote_password_; }
  void SetRemotePassword(const std::string& value) { SetRemote(remote_password_, value); }

  // Passwords open scrambled tables. These start the session.
  void AddPassword(const std::string& password);
  void RemovePassword(const std::string& password);
  void RemoveAllPasswords();

  // A table wants a password that the session does not have: asks OnPassword, or else the user. True: try again.
  bool GetPassword();
  bool GetLogin(std::string& user, std::string& password);  // the same for a server

  // The database of that name, opened, for one more user, who gives it back with CloseDatabase. First one that `owner`
  // has and shares, then any other one of the session. Without one the name is a folder, or "Memory": the session then
  // makes a database for as long as it has users.
  TEngineDatabase& OpenDatabase(const std::string& name, TComponent* owner);
  void CloseDatabase(TEngineDatabase& database);
  TEngineDatabase* FindDatabase(std::string_view name) const;  // in any letter case; null when absent
  TEngineDatabase* FindOwnedDatabase(std::string_view name, const TComponent* owner) const;
  const std::vector<TEngineDatabase*>& Databases() const { return databases_; }

  // Makes it the engine's current session, and keeps other threads out of the engine's sessions, for the length of a
  // block. Starts the session. Not for what asks a server.
  class TLock {
   public:
    explicit TLock(TEngineSession& session);
    TLock(const TLock&) = delete;

   private:
    std::lock_guard<std::recursive_mutex> guard_;
  };
  TDataSession& Session();  // of the engine; starts it

  TNotifyEvent OnStartup;  // before it starts
  TEnginePasswordEvent OnPassword;
  TLoginEvent OnRemoteLogin;
  TTraceEvent OnRemoteTrace;

  void SetName(const std::string& name) override;
  void Loaded() override;
  void BeforeDestruction() override;
  bool Stores(std::string_view property) const override;

 private:
  friend class TEngineDatabase;
  friend class TEngineDBDataSet;
  friend class TEngineSessionList;

  template <class F>
  void WithPasswords(F work);
  void CheckIdle() const;  // raises while one of its handlers runs

  template <class TStruct, class T, class TValue>
  void Change(T TStruct::*setting, TValue value) {
    settings_.*setting = static_cast<T>(value);
    if (!session_) return;
    session_->Settings.*setting = static_cast<T>(value);
    session_->SettingsChanged();
  }
  template <class T>
  void SetRemote(T& property, const T& value) {
    CheckInactive(), property = value;
  }

  void CheckInactive() const;
  void Start();
  void StartRemote();
  void Stop();
  TRemoteSession* Remote() const;  // null: it is local, or inactive
  void StoreSessionName(const std::string& name);
  void AssignAutoName();
  void NameOthers();

  TDataSession* session_ = nullptr;            // while active
  std::unique_ptr<TDataSession> own_session_;  // a local default session uses the engine's
  std::vector<TEngineDatabase*> databases_;
  TSessionSettings settings_;
  std::string session_name_, private_dir_;
  int auto_number_ = -1;
  int at_work_ = 0;  // handlers that run within work of the session
  int in_link_ = 0;  // those of them that run within a request of the link
  bool is_default_ = false, keep_connections_ = true, auto_session_name_ = false, start_when_loaded_ = false;
  bool starting_ = false;

  TSessionType session_type_ = stLocal;
  TRemoteType remote_type_ = rtLAN;
  std::string remote_host_, remote_address_ = "127.0.0.1", remote_service_, remote_user_, remote_password_;
  int remote_port_ = 12005;
  bool remote_trace_ = false;
};

// A folder of tables under a name, and the transactions over them.
class TEngineDatabase : public TComponent {
  CLASS_OF(TEngineDatabase, TComponent)
 public:
  explicit TEngineDatabase(TComponent* owner);  // in the owner's session if it is one, else in the default session

  std::string EngineVersion() const { return std::string(EngineVersionText); }
  void SetEngineVersion(const std::string&) {}

  // Closing it closes its datasets.
  bool Connected() const { return directory_ != nullptr; }
  void SetConnected(bool value);
  void Open() { SetConnected(true); }
  void Close() { SetConnected(false); }

  // All four while it is closed. "/" becomes "\". Names are found in any letter case, and have neither ":" nor "\".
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
  bool KeepConnection() const { return keep_connection_; }  // also without users
  void SetKeepConnection(bool value);
  bool IsTemporary() const { return temporary_; }  // made by a session for datasets

  // A transaction covers all tables of the database. A commit that fails leaves it open: try again, or roll back. Open
  // datasets show what a rollback has left after a Refresh. Until it ends, whoever posts in another program waits: ask
  // nobody anything in the middle.
  virtual void StartTransaction();
  virtual void Commit(bool force_flush = true);  // down to the disk
  virtual void Rollback();
  bool InTransaction() const;

  TEngineSession* Session() const { return session_; }
  const std::shared_ptr<TDataDirectory>& Handle() const { return directory_; }  // the engine's; null while closed
  const std::vector<TEngineDBDataSet*>& DataSets() const { return datasets_; }  // that need it open now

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
  void LeaveSession();  // it ends
  void DoOpen();
  void DoClose();

  TEngineSession* session_ = nullptr;
  std::shared_ptr<TDataDirectory> directory_;
  std::vector<TEngineDBDataSet*> datasets_;
  std::string database_name_, folder_, remote_database_, session_name_;
  int users_ = 0;    // that opened it through the session
  int at_work_ = 0;  // handlers that run within work in it
  bool keep_connection_ = true, temporary_ = false, handle_shared_ = false, connect_when_loaded_ = false;
};
