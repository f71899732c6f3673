/*
 * Keeps the list of sessions of the process and, for each session, its engine connection,
 * settings, passwords and databases. The first session in the list is the default one; it starts
 * before any other and is the last to be closed. Starting a session attaches it to the local
 * engine or to a remote server, and stopping it first closes its databases. The lock of the list
 * guards the shared state, but handlers and the server's login are called outside it in Start.
 * Datasets reach a database through OpenDatabase and CloseDatabase, which count its users.
 */
#include "db/session/engine_session.h"

#include <algorithm>

#include "db/engine/engine.h"
#include "db/remote/remote_session.h"
#include "db/session/engine_database.h"
#include "db/session/engine_db_dataset.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/core/undisturbed.h"

PUBLISHED(TEngineSession) {
  PROPERTY(EngineVersion, EngineVersionText);
  PROPERTY(Active, false);
  PROPERTY(AutoSessionName, false);
  PROPERTY(ForceBufferFlush, false);
  PROPERTY(KeepConnections, true);
  PROPERTY(LockRetryCount, 15);
  PROPERTY(LockWaitTime, 100);
  PROPERTY(LockProtocol, lpPessimistic);
  PROPERTY(PrivateDir, "");
  PROPERTY(ProgressSteps, 20);
  PROPERTY(SessionName);
  PROPERTY(StrictChangeDetection, false);
  EVENT(OnPassword);
  EVENT(OnStartup);
  PROPERTY(SessionType, stLocal);
  PROPERTY(RemoteType, rtLAN);
  PROPERTY(RemoteHost, "");
  PROPERTY(RemoteAddress, "127.0.0.1");
  PROPERTY(RemotePort, 12005);
  PROPERTY(RemoteService, "");
  PROPERTY(RemoteTrace, false);
  PROPERTY(RemoteUser, "");
  PROPERTY(RemotePassword, "");
  EVENT(OnRemoteLogin);
  EVENT(OnRemoteTrace);
}

// --- The list of sessions --------------------------------------------------------------------------------------------

TEngineSessionList& Sessions() {
  static TEngineSessionList list;
  const std::lock_guard guard(list.lock_);
  // The constructor of the new session calls Sessions() again on the same thread, so the lock is
  // taken twice, and changing_ keeps that inner call from making another default session. CloseAll
  // sets the same flag so that no new one appears while the list is emptied.
  if (list.sessions_.empty() && !list.changing_) {
    list.changing_ = true;
    (new TEngineSession(nullptr))->SetSessionName("Default");
    list.changing_ = false;
  }
  return list;
}

TEngineSession& GetDefaultSession() { return *Sessions().FindSession(""); }

void TEngineSessionList::AddSession(TEngineSession& session) {
  // Must be read before push_back: the session that finds the list empty becomes the default.
  session.is_default_ = sessions_.empty();
  sessions_.push_back(&session);
}

void TEngineSessionList::RemoveSession(TEngineSession& session) {
  std::erase(sessions_, &session);
  if (session.auto_number_ >= 0) numbers_[static_cast<std::size_t>(session.auto_number_)] = false;
  session.auto_number_ = -1;
}

int TEngineSessionList::TakeNumber() {
  const auto free = std::find(numbers_.begin(), numbers_.end(), false);
  // The lowest free number is reused: with 0 and 2 taken it gives 1. The position is worked out
  // before push_back, which may invalidate the iterator.
  const auto number = free - numbers_.begin();
  if (free == numbers_.end()) numbers_.push_back(false);
  numbers_[static_cast<std::size_t>(number)] = true;
  return static_cast<int>(number);
}

TEngineSession* TEngineSessionList::FindSession(std::string_view name) {
  const std::lock_guard guard(lock_);
  // An empty name means the default session, which is at the front of the list.
  if (name.empty()) return sessions_.empty() ? nullptr : sessions_.front();
  const auto found = std::find_if(sessions_.begin(), sessions_.end(),
                                  [&](const TEngineSession* one) { return SameText(one->SessionName(), name); });
  return found == sessions_.end() ? nullptr : *found;
}

TEngineSession& TEngineSessionList::GetSession(const std::string& name) {
  TEngineSession* session = FindSession(name);
  if (!session) DatabaseErrorFmt("Session name %s is not valid.", name);
  return *session;
}

void TEngineSessionList::CloseAll() {
  const TMeanwhile<bool> changing(changing_, true);
  // Goes from the back, so the default session is freed last. The list is read anew each time
  // because Free takes the session out of it, and the lock is released before Free runs.
  const auto last = [&] {
    const std::lock_guard guard(lock_);
    return sessions_.empty() ? nullptr : sessions_.back();
  };
  while (TEngineSession* session = last()) session->Free();
}

// The process is ending, perhaps through exit in the middle of an edit or of a statement. What a handler has in use
// cannot be freed, and stays as if the program had been killed.
TEngineSessionList::~TEngineSessionList() {
  changing_ = true;
  // The loops go over copies because abandoning a dataset or freeing a session changes the lists.
  // Datasets are abandoned first, so that an edit under way does not hold up the freeing of its
  // session.
  for (TEngineSession* session : std::vector(sessions_.rbegin(), sessions_.rend())) {
    for (TEngineDatabase* database : std::vector(session->databases_))
      for (TEngineDBDataSet* dataset : std::vector(database->datasets_)) Quietly([&] { dataset->Abandon(); });
    Quietly([&] { session->Free(); });
  }
}

// --- A session -------------------------------------------------------------------------------------------------------

namespace {

template <class T, class F>
void ForEachOf(const TComponent* owner, F call) {
  if (!owner) return;
  // The copy allows `call` to add or remove components of the owner.
  for (TComponent* component : std::vector(owner->Components()))
    if (auto* one = dynamic_cast<T*>(component)) call(*one);
}

[[noreturn]] void RaiseInactive() { DatabaseError("Cannot perform this operation on an inactive session."); }

// Runs before the base class is constructed, so a refused session is neither put among the owner's
// components nor into the list.
TComponent* CheckOwner(TComponent* owner) {
  ForEachOf<TEngineSession>(owner, [](const TEngineSession& session) {
    if (session.AutoSessionName()) DatabaseError("This auto-session already exists.");
  });
  return owner;
}

}  // namespace

TEngineSession* AutoSessionOf(const TComponent* owner) {
  TEngineSession* found = nullptr;
  ForEachOf<TEngineSession>(owner, [&](TEngineSession& session) {
    if (session.AutoSessionName()) found = &session;
  });
  return found;
}

TEngineSession::TEngineSession(TComponent* owner) : TComponent(CheckOwner(owner)) {
  TEngineSessionList& list = Sessions();
  const std::lock_guard guard(list.lock_);
  list.AddSession(*this);
}

void TEngineSession::BeforeDestruction() {
  // Comes first so that a session in use throws before anything has been closed.
  CheckIdle();
  {  // Stop alone would leave the session open for a record that cannot be posted.
    const TMeanwhile<bool> stopping(stopping_, true);
    for (const TRef<TEngineDatabase>& database : RefsTo(databases_))
      if (database && database->Session() == this) Reported([&] { database->CloseForGood(); });
  }
  Reported([&] { Stop(); });
  const std::lock_guard guard(Sessions().lock_);
  // Databases that still belong to the session are detached before it leaves the list, so they
  // keep no pointer to a session that is gone.
  for (TEngineDatabase* database : std::vector(databases_)) database->LeaveSession();
  Sessions().RemoveSession(*this);
  inherited::BeforeDestruction();
}

void TEngineSession::CheckIdle() const {
  if (in_link_ > 0) RaiseAtWork();
  const std::lock_guard guard(Sessions().lock_);
  for (const TEngineDatabase* database : databases_) database->CheckIdle();
}

void TEngineSession::CheckInactive() const {
  if (Active()) DatabaseError("Cannot perform this operation on an active session.");
}

void TEngineSession::SetActive(bool value) {
  // During loading the other properties may not have been read yet, so the wish is kept and Loaded
  // carries it out.
  if (Is(csLoading))
    start_when_loaded_ = value;
  else
    value ? Start() : Stop();
}

void TEngineSession::Loaded() {
  inherited::Loaded();
  const auto start = [&] {
    // The others get the session's name before it starts, so that they find it under that name.
    if (auto_session_name_) NameOthers();
    if (std::exchange(start_when_loaded_, false)) Start();
  };
  Is(csDesigning) ? Reported(start) : start();  // a form that is being designed loads whatever can't be opened in it
}

// Threads may start their sessions at the same time, and each of them starts the default session first. While that is
// starting in one thread, the others go on without waiting for its handler or its server: nothing of theirs is in it.
void TEngineSession::Start() {
  const TBusy busy(this);
  {
    const std::lock_guard guard(Sessions().lock_);
    // Test and set happen under one lock, so a single thread does the starting. A second caller
    // returns at once, perhaps before session_ is set; Session() checks for that.
    if (Active() || std::exchange(starting_, true)) return;
  }
  // The destructor clears the flag on every way out, so a handler or server that throws does not
  // block later starts.
  struct TStarted {
    ~TStarted() {
      const std::lock_guard guard(Sessions().lock_);
      Starting = false;
    }
    bool& Starting;
  } const started{starting_};
  OnStartup(this);
  // The handler may have begun to destroy this session, and a session on its way out must not be
  // attached to the engine.
  if (Is(csDestroying)) RaiseInactive();
  if (session_name_.empty()) DatabaseError("Session name is missing.");
  if (!is_default_) GetDefaultSession().Start();
  {
    const std::lock_guard guard(Sessions().lock_);
    if (is_default_) StartEngine();
    if (session_type_ == stRemote)
      own_session_ = std::make_unique<TRemoteSession>(remote_);
    else if (!is_default_)
      own_session_ = std::make_unique<TDataSession>();
    // A local default session uses the engine's own session. Other local sessions and remote ones
    // have an object of their own, held by own_session_.
    session_ = own_session_ ? own_session_.get() : &GetEngineSession();
    session_->ChangeSettings(settings_);
    session_->SetPrivateDir(private_dir_);
  }
  // The login may call a handler and wait for the server, so it comes after the lock is released.
  if (Remote()) StartRemote();
}

void TEngineSession::StartToOpen() {
  Start();
  if (stopping_) RaiseInactive();
}

TRemoteSession* TEngineSession::Remote() const { return dynamic_cast<TRemoteSession*>(session_); }

void TEngineSession::StartRemote() {
  TRemoteLink& link = Remote()->Link();
  link.OnTrace = [this](const std::string& line) {
    // The count tells CheckIdle that a handler of the link is running; stopping or freeing the
    // session from inside it is refused, because the link is still in use by its caller.
    const TMeanwhile<int> in_link(in_link_, in_link_ + 1);
    OnRemoteTrace(this, line);
  };
  link.OnLogin = [this](std::string& user, std::string& password) {
    const TMeanwhile<int> in_link(in_link_, in_link_ + 1);
    return GetLogin(user, password);
  };
  try {
    Remote()->Start();
  } catch (...) {
    // The session already counts as active here, so a failed login has to be undone. A second
    // error from Stop must not replace the one that is thrown on.
    Quietly([&] { Stop(); });
    throw;
  }
}

// Closes the databases, logs out, and then gives up the engine session. The order matters: closing
// still needs the session, and logging out needs the link that own_session_ holds.
void TEngineSession::Stop() {
  if (!Active()) return;
  CheckIdle();
  const TBusy busy(this);
  const TMeanwhile<bool> stopping(stopping_, true);
  // Closing one database can free another, so the list holds references that are tested before
  // use, along with whether the database still belongs to this session.
  std::vector<TRef<TEngineDatabase>> databases;
  {
    const std::lock_guard guard(Sessions().lock_);
    SetCurrentSession(*session_);
    databases.assign(databases_.rbegin(), databases_.rend());
  }
  for (const TRef<TEngineDatabase>& database : databases)
    if (database && database->Session() == this) database->IsTemporary() ? database->Free() : database->Close();
  if (Remote()) Remote()->Link().Logout();
  const std::lock_guard guard(Sessions().lock_);
  session_ = nullptr;
  own_session_.reset();
  if (is_default_)
    StopEngine();
  else if (const TEngineSession* standard = Sessions().FindSession(""); standard && standard->Active())
    SetCurrentSession(*standard->session_);
}

// The comma makes the session start before the lock is taken, so its handler and login do not run
// under this lock.
TEngineSession::TLock::TLock(TEngineSession& session) : guard_((session.Start(), Sessions().lock_)) {
  SetCurrentSession(session.Session());
}

TDataSession& TEngineSession::Session() {
  Start();
  if (!session_) RaiseInactive();  // its OnStartup is running
  return *session_;
}

// --- Settings --------------------------------------------------------------------------------------------------------

void TEngineSession::SetPrivateDir(const std::string& folder) {
  if (folder == private_dir_) return;
  private_dir_ = folder;
  if (Active()) session_->SetPrivateDir(folder);
}

void TEngineSession::SetRemoteTrace(bool value) {
  remote_.RemoteTrace = value;
  if (Remote()) Remote()->Link().Settings.RemoteTrace = value;
}

void TEngineSession::SetProgressSteps(int value) {
  // Values outside 0 to 100 are ignored and the old setting stays.
  if (value >= 0 && value <= 100) Change(&TSessionSettings::ProgressSteps, value);
}

void TEngineSession::SetSessionName(const std::string& name) {
  if (auto_session_name_) DatabaseError("Cannot perform this operation on the active auto-session.");
  StoreSessionName(name);
}

void TEngineSession::StoreSessionName(const std::string& name) {
  CheckInactive();
  const std::lock_guard guard(Sessions().lock_);
  // An empty name is stored without a check for duplicates, but Start refuses to run with it.
  const TEngineSession* other = name.empty() ? nullptr : Sessions().FindSession(name);
  if (other && other != this) DatabaseErrorFmt("Session name %s already exists.", name);
  session_name_ = name;
}

void TEngineSession::SetAutoSessionName(bool value) {
  if (value == auto_session_name_) return;
  const std::lock_guard guard(Sessions().lock_);
  if (value) {
    CheckInactive();
    // An automatic session must be the one session of its owner; CheckOwner refuses those that are
    // added later.
    ForEachOf<TEngineSession>(Owner(), [&](const TEngineSession& other) {
      if (&other != this) DatabaseError("The active auto-session can be the only active session.");
    });
    auto_number_ = Sessions().TakeNumber();
    auto_session_name_ = true;
    AssignAutoName();
  } else {
    auto_session_name_ = false;
    Sessions().numbers_[static_cast<std::size_t>(std::exchange(auto_number_, -1))] = false;
  }
}

void TEngineSession::AssignAutoName() {
  // Numbers count from 0 and names from 1, so the first automatic session of a component named
  // Main is called Main_1.
  StoreSessionName(Name() + "_" + std::to_string(auto_number_ + 1));
  NameOthers();
}

void TEngineSession::NameOthers() {
  const auto name = [&](auto& component) {
    // Components that already have the name are left alone, which spares them a needless change.
    if (!SameText(component.SessionName(), session_name_)) component.SetSessionName(session_name_);
  };
  ForEachOf<TEngineDatabase>(Owner(), name);
  ForEachOf<TEngineDBDataSet>(Owner(), name);
}

void TEngineSession::SetName(const std::string& name) {
  // The check comes before the rename: the session name derives from the component name and cannot
  // change while the session is active.
  if (auto_session_name_ && name != Name()) CheckInactive();
  inherited::SetName(name);
  if (auto_session_name_) AssignAutoName();
}

bool TEngineSession::Stores(std::string_view property) const {
  // An automatic name is made again from the component name and a number, so it is not written to
  // descriptions.
  return !(auto_session_name_ && property == "SessionName") && inherited::Stores(property);
}

// --- Passwords -------------------------------------------------------------------------------------------------------

// The passwords of a remote session are kept by its server, which must not be asked under the lock.
template <class F>
void TEngineSession::WithPasswords(F work) {
  Session();
  if (Remote()) return work();
  const TLock lock(*this);
  work();
}

void TEngineSession::AddPassword(const std::string& password) {
  // Adding and removing cut the password to the same 255 characters, so a longer one can still be
  // removed.
  WithPasswords([&] { session_->AddPassword(password.substr(0, 255)); });
}

void TEngineSession::RemovePassword(const std::string& password) {
  WithPasswords([&] { session_->RemovePassword(password.substr(0, 255)); });
}

void TEngineSession::RemoveAllPasswords() {
  WithPasswords([&] { session_->RemoveAllPasswords(); });
}

bool TEngineSession::GetPassword() {
  if (!OnPassword) return ShowPasswordDialog && ShowPasswordDialog(*this);
  bool again = false;
  OnPassword(this, again);
  return again;
}

bool TEngineSession::GetLogin(std::string& user, std::string& password) {
  if (!OnRemoteLogin) return ShowLoginDialog && ShowLoginDialog(user, password);
  bool go_on = true;
  OnRemoteLogin(this, user, password, go_on);
  return go_on;
}

// --- Its databases ---------------------------------------------------------------------------------------------------

TEngineDatabase* TEngineSession::FindDatabase(std::string_view name) const {
  // An empty name matches only a temporary database, since one placed by a program may simply not
  // have been named yet.
  const std::lock_guard guard(Sessions().lock_);
  for (TEngineDatabase* database : databases_)
    if ((!name.empty() || database->IsTemporary()) && SameText(database->DatabaseName(), name)) return database;
  return nullptr;
}

TEngineDatabase* TEngineSession::FindOwnedDatabase(std::string_view name, const TComponent* owner) const {
  // A shared database with the same owner is preferred; without one, the search takes any database
  // of that name in the session.
  const std::lock_guard guard(Sessions().lock_);
  for (TEngineDatabase* database : databases_)
    if (owner && database->Owner() == owner && database->HandleShared() && SameText(database->DatabaseName(), name))
      return database;
  return FindDatabase(name);
}

TEngineDatabase& TEngineSession::OpenDatabase(const std::string& name, TComponent* owner) {
  StartToOpen();
  TEngineDatabase* database = FindOwnedDatabase(name, owner);
  if (database && database->closing_) DatabaseError("Cannot perform this operation on a closed database.");
  // Owns a newly made database until it is open. If DoOpen throws, the database is freed; after
  // release() it lives until CloseDatabase or the session ends it.
  TOwned<TEngineDatabase> made;
  if (!database) {
    made.reset(database = new TEngineDatabase(this));
    const std::lock_guard guard(Sessions().lock_);
    database->temporary_ = true;
    database->database_name_ = name;
    if (Remote())
      database->SetRemoteDatabase(name);
    else if (!SameText(name, "Memory"))
      database->folder_ = name;
    database->keep_connection_ = keep_connections_;
  }
  if (!database->Connected()) database->DoOpen();  // not Open, which only takes a note while the form is being read
  made.release();
  // Counted after opening has succeeded, so a failed attempt leaves no user behind.
  ++database->users_;
  return *database;
}

void TEngineSession::CloseDatabase(TEngineDatabase& database) {
  if (database.users_ > 0) --database.users_;
  // With two users, the first call lowers the count to 1 and returns. The second reaches 0 and
  // closes the database, unless its connection is to be kept.
  if (database.users_ > 0 || database.KeepConnection()) return;
  database.IsTemporary() ? database.Free() : database.Close();
}
