#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/data_session.h"
#include "db/remote/remote_settings.h"
#include "platform/core/component.h"
#include "platform/core/names.h"

class TEngineDatabase;
class TEngineDBDataSet;
class TEngineSession;
class TRemoteSession;

// Sessions of the engine as components. Most programs need nothing but the default one, and begin with a database
// (engine_database.h).

constexpr const char* EngineVersionText = "3.27";

ENUM_NAMES(TLockProtocol, lpPessimistic, lpOptimistic)
enum TSessionType { stLocal, stRemote };
ENUM_NAMES(TSessionType, stLocal, stRemote)
enum TRemoteType { rtLAN, rtInternet };
ENUM_NAMES(TRemoteType, rtLAN, rtInternet)

using TEnginePasswordEvent = TEvent<TObject*, bool&>;
using TLoginEvent = TEvent<TObject*, std::string&, std::string&, bool&>;  // user, password
using TTraceEvent = TEvent<TObject*, const std::string&>;

// What sessions ask people. This room knows no windows: the room that has them (controls/dialogs) sets these functions.
// Without them the answer is no.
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
  bool changing_ = false;  // the default session is being made, or all are ending: Sessions() makes no other one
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

  std::string EngineVersion() const { return EngineVersionText; }
  void SetEngineVersion(const std::string&) {}

  // Closing a session closes its databases and all that is open in them. Meanwhile handlers can open nothing there.
  bool Active() const { return session_ != nullptr; }
  void SetActive(bool value);

  // Other components find the session by its name, in any letter case; no two sessions have the same one. An automatic
  // name is made from the component's name, and given to the databases and datasets of the same owner.
  const std::string& SessionName() const { return session_name_; }
  void SetSessionName(const std::string& name);
  bool AutoSessionName() const { return auto_session_name_; }
  void SetAutoSessionName(bool value);
  bool IsDefault() const { return is_default_; }

  bool KeepConnections() const { return keep_connections_; }  // KeepConnection of databases that the session makes
  void SetKeepConnections(bool value) { keep_connections_ = value; }
  // The folder of temporary tables, also of those while a table is altered. Empty: where the program was started.
  const std::string& PrivateDir() const { return private_dir_; }
  void SetPrivateDir(const std::string& folder);

  // See TSessionSettings.
  bool ForceBufferFlush() const { return settings_.ForceBufferFlush; }
  void SetForceBufferFlush(bool value) { Change(&TSessionSettings::ForceBufferFlush, value); }
  bool StrictChangeDetection() const { return settings_.StrictChangeDetection; }
  void SetStrictChangeDetection(bool value) { Change(&TSessionSettings::StrictChangeDetection, value); }
  // How often, and after how many milliseconds, a record is tried again that somebody else edits. A table that is in
  // the transaction of another program is waited for much longer: a Post stands still for up to 98 seconds
  // (LockPatience in db/storage/abstract_file.h).
  int LockRetryCount() const { return settings_.LockRetryCount; }
  void SetLockRetryCount(int value) { Change(&TSessionSettings::LockRetryCount, value); }
  int LockWaitTime() const { return settings_.LockWaitTime; }
  void SetLockWaitTime(int value) { Change(&TSessionSettings::LockWaitTime, value); }
  TLockProtocol LockProtocol() const { return settings_.LockProtocol; }
  void SetLockProtocol(TLockProtocol value) { Change(&TSessionSettings::LockProtocol, value); }
  int ProgressSteps() const { return settings_.ProgressSteps; }
  void SetProgressSteps(int value);  // 0 to 100; other numbers change nothing
  // The caches of tables that are opened later, in bytes and in records or blocks.
  int MaxTableDataBufferSize() const { return settings_.MaxTableDataBufferSize; }
  void SetMaxTableDataBufferSize(int value) { Change(&TSessionSettings::MaxTableDataBufferSize, value); }
  int MaxTableDataBufferCount() const { return settings_.MaxTableDataBufferCount; }
  void SetMaxTableDataBufferCount(int value) { Change(&TSessionSettings::MaxTableDataBufferCount, value); }
  int MaxTableIndexBufferSize() const { return settings_.MaxTableIndexBufferSize; }
  void SetMaxTableIndexBufferSize(int value) { Change(&TSessionSettings::MaxTableIndexBufferSize, value); }
  int MaxTableBlobBufferSize() const { return settings_.MaxTableBlobBufferSize; }
  void SetMaxTableBlobBufferSize(int value) { Change(&TSessionSettings::MaxTableBlobBufferSize, value); }
  int MaxTableBlobBufferCount() const { return settings_.MaxTableBlobBufferCount; }
  void SetMaxTableBlobBufferCount(int value) { Change(&TSessionSettings::MaxTableBlobBufferCount, value); }

  // The database server to use, chosen while the session is inactive. Starting it connects (11280) and logs in; user
  // and password travel in the clear (docs/remote_protocol.md).
  TSessionType SessionType() const { return session_type_; }
  void SetSessionType(TSessionType value) { SetRemote(session_type_, value); }
  TRemoteType RemoteType() const { return remote_.Uncompressed ? rtLAN : rtInternet; }
  void SetRemoteType(TRemoteType value) { SetRemote(remote_.Uncompressed, value == rtLAN); }
  const std::string& RemoteHost() const { return remote_.RemoteHost; }
  void SetRemoteHost(const std::string& value) { SetRemote(remote_.RemoteHost, value); }
  const std::string& RemoteAddress() const { return remote_.RemoteAddress; }
  void SetRemoteAddress(const std::string& value) { SetRemote(remote_.RemoteAddress, value); }
  int RemotePort() const { return remote_.RemotePort; }
  void SetRemotePort(int value) { SetRemote(remote_.RemotePort, value); }
  const std::string& RemoteService() const { return remote_.RemoteService; }
  void SetRemoteService(const std::string& value) { SetRemote(remote_.RemoteService, value); }
  bool RemoteTrace() const { return remote_.RemoteTrace; }
  void SetRemoteTrace(bool value);  // also while the session is active
  const std::string& RemoteUser() const { return remote_.RemoteUser; }
  void SetRemoteUser(const std::string& value) { SetRemote(remote_.RemoteUser, value); }
  const std::string& RemotePassword() const { return remote_.RemotePassword; }
  void SetRemotePassword(const std::string& value) { SetRemote(remote_.RemotePassword, value); }

  // Passwords open scrambled tables. These three calls start the session.
  void AddPassword(const std::string& password);
  void RemovePassword(const std::string& password);
  void RemoveAllPasswords();

  // Asks OnPassword, or else the user, for a table's password that the session does not have. True: try again.
  bool GetPassword();
  bool GetLogin(std::string& user, std::string& password);  // the same with OnRemoteLogin, for a server

  // Opens the database of that name for one more user, who gives it back with CloseDatabase. A database that `owner`
  // has and shares comes first, then any other one of the session. Where none has the name, it is that of a folder, or
  // "Memory", and the session makes a database for as long as there are users.
  TEngineDatabase& OpenDatabase(const std::string& name, TComponent* owner);
  void CloseDatabase(TEngineDatabase& database);
  TEngineDatabase* FindDatabase(std::string_view name) const;  // in any letter case; null when absent
  TEngineDatabase* FindOwnedDatabase(std::string_view name, const TComponent* owner) const;
  const std::vector<TEngineDatabase*>& Databases() const { return databases_; }

  // Starts the session, makes it the engine's current one, and keeps other threads out of the engine's sessions for the
  // length of a block. Nothing in the block may ask a server, since all sessions would wait.
  class TLock {
   public:
    explicit TLock(TEngineSession& session);
    TLock(const TLock&) = delete;

   private:
    std::lock_guard<std::recursive_mutex> guard_;
  };
  TDataSession& Session();  // the engine's session behind this component; starts it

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
  void CheckIdle() const;  // raises while a handler runs in the middle of work in this session

  template <class TStruct, class T, class TValue>
  void Change(T TStruct::*setting, TValue value) {
    settings_.*setting = static_cast<T>(value);
    if (session_) session_->ChangeSettings(settings_);
  }
  template <class T>
  void SetRemote(T& property, const T& value) {
    CheckInactive(), property = value;
  }

  void CheckInactive() const;
  void Start();
  void StartToOpen();  // something in the session; raises while the session stops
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
  int in_link_ = 0;  // handlers that run in the middle of a request to the server
  bool is_default_ = false, keep_connections_ = true, auto_session_name_ = false, start_when_loaded_ = false;
  bool starting_ = false, stopping_ = false;

  TSessionType session_type_ = stLocal;
  TRemoteSettings remote_;
};
