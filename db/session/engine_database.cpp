/*
 * Connects a database component to a folder of tables or, where its session has a remote side, to
 * a database there, and runs transactions on the handle it gets. The handle, directory_, is the
 * state that the rest hangs on: non-null means connected, and several components of one session
 * may hold the same one. Opening leads from SetConnected to DoOpen, which binds the session by
 * name and then borrows, opens or requests the handle. Closing disconnects the datasets first and
 * lets go of the handle last. Closing, destruction and the transaction calls raise while a dataset
 * is in the middle of work.
 */
#include "db/session/engine_database.h"

#include <algorithm>

#include "db/engine/local_directory.h"
#include "db/remote/remote_session.h"
#include "db/session/engine_db_dataset.h"
#include "db/values/text_helpers.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TEngineDatabase) {
  PROPERTY(EngineVersion, EngineVersionText);
  PROPERTY(Connected, false);
  PROPERTY(DatabaseName, "");
  PROPERTY(Directory, "");
  PROPERTY(RemoteDatabase, "");
  PROPERTY(HandleShared, false);
  PROPERTY(KeepConnection, true);
  PROPERTY(SessionName);
  EVENT(BeforeConnect);
}

TEngineDatabase::TEngineDatabase(TComponent* owner) : TComponent(owner) {
  TEngineSession* session = dynamic_cast<TEngineSession*>(owner);
  if (!session) session = AutoSessionOf(owner);
  // The name is taken from the session just entered, so that a later BindSession looks for the
  // same one.
  EnterSession(session ? session : &GetDefaultSession());
  session_name_ = session_->SessionName();
}

void TEngineDatabase::BeforeDestruction() {
  // Comes first, since an exception here must leave the component whole, with its datasets and its
  // session.
  CheckIdle();
  CloseForGood();
  EnterSession(nullptr);
  inherited::BeforeDestruction();
}

void TEngineDatabase::CloseForGood() {
  const TBusy ending(this);
  const TMeanwhile<bool> closing(closing_, true);
  // Disconnect changes datasets_, so the loop runs over a copy, last dataset first. A pointer in
  // the copy may be stale, and is looked up in the live list before it is used.
  for (TEngineDBDataSet* dataset : std::vector(datasets_.rbegin(), datasets_.rend())) {
    if (std::find(datasets_.begin(), datasets_.end(), dataset) == datasets_.end()) continue;  // gone meanwhile
    const TBusy busy(dataset);
    Reported([&] { dataset->Disconnect(); });
    if (dataset->Active()) Reported([&] { dataset->Shut(), dataset->Disconnect(); });  // its edit could not be posted
    if (dataset->Database() == this) dataset->ForgetDatabase();
  }
  DoClose();
}

void TEngineDatabase::CheckInactive() const {
  if (Connected()) DatabaseError("Cannot perform this operation on an open database.");
}

void TEngineDatabase::CheckIdle() const {
  if (session_ && session_->in_link_ > 0) RaiseAtWork();
  for (const TEngineDBDataSet* dataset : datasets_) {
    if (dataset->at_work_ > 0) RaiseAtWork();
    dataset->CheckIdle();
  }
}

void TEngineDatabase::CheckActive() const {
  if (!Connected()) DatabaseError("Cannot perform this operation on a closed database.");
}

void TEngineDatabase::SetDatabaseName(const std::string& given) {
  const std::string name = SlashesToBackslashes(given);
  // While a form loads, properties arrive in no reliable order, so the checks wait: Loaded reaches
  // BindSession, which looks for duplicates then.
  if (!Is(csLoading) && name != database_name_) {
    CheckInactive();
    if (!name.empty() && !temporary_ && IsPathQualified(name)) DatabaseErrorFmt("Database name %s is not valid.", name);
    CheckDuplicateName(name);
  }
  // CheckDuplicateName reads the names of other databases under this same lock.
  const std::lock_guard guard(Sessions().lock_);
  database_name_ = name;
}

void TEngineDatabase::SetDirectory(const std::string& given) {
  const std::string folder = SlashesToBackslashes(given);
  if (!Is(csLoading) && folder != folder_) CheckInactive();
  folder_ = folder;
}

void TEngineDatabase::SetRemoteDatabase(const std::string& given) {
  const std::string name = TrimBackslashes(SlashesToBackslashes(given));
  if (!Is(csLoading) && name != remote_database_) CheckInactive();
  remote_database_ = name;
}

void TEngineDatabase::SetSessionName(const std::string& name) {
  if (!Is(csLoading)) CheckInactive();
  if (name == session_name_) return;
  session_name_ = name;
  if (!Is(csLoading)) BindSession(false);
}

void TEngineDatabase::SetKeepConnection(bool value) {
  if (value == keep_connection_) return;
  keep_connection_ = value;
  // Without users nothing else would close it later, so it closes now.
  if (!value && users_ == 0) Close();
}

// Databases that share may have the same name. A temporary database that nobody uses is freed instead of refusing the
// name.
void TEngineDatabase::CheckDuplicateName(const std::string& name) {
  if (name.empty() || !session_) return;
  const std::lock_guard guard(Sessions().lock_);
  // Free takes the other database out of the session's list, hence the copy. It does so through
  // EnterSession, which takes lock_ a second time on this thread.
  for (TEngineDatabase* other : std::vector(session_->Databases())) {
    if (other == this || !SameText(other->DatabaseName(), name)) continue;
    if (handle_shared_ && other->handle_shared_) continue;
    if (!other->temporary_ || other->users_ > 0) DatabaseErrorFmt("Database name %s already exists.", name);
    other->Free();
  }
}

void TEngineDatabase::EnterSession(TEngineSession* session) {
  if (session == session_) return;
  const std::lock_guard guard(Sessions().lock_);
  if (session_) std::erase(session_->databases_, this);
  session_ = session;
  if (session_) session_->databases_.push_back(this);
}

void TEngineDatabase::LeaveSession() {
  EnterSession(nullptr);
  session_name_.clear();
  if (TEngineSession* standard = Sessions().FindSession(""); standard && !standard->Is(csDestroying))
    EnterSession(standard);
}

void TEngineDatabase::BindSession(bool search) {
  // Without search, a name that no session has leaves the database in the session it is in.
  if (TEngineSession* session = search ? &Sessions().GetSession(session_name_) : Sessions().FindSession(session_name_))
    EnterSession(session);
  try {
    CheckDuplicateName(database_name_);
  } catch (...) {
    // A name that clashes in the new session is not kept, or two databases would answer to it.
    database_name_.clear();
    throw;
  }
  if (search) session_->StartToOpen();
}

void TEngineDatabase::SetConnected(bool value) {
  if (Is(csLoading))
    connect_when_loaded_ = value;
  else if (value != Connected())
    value ? DoOpen() : DoClose();
}

void TEngineDatabase::Loaded() {
  inherited::Loaded();
  // Open binds the session itself, by way of DoOpen, so only the other branch has to do it.
  const auto open = [&] { std::exchange(connect_when_loaded_, false) ? Open() : BindSession(false); };
  Is(csDesigning) ? Reported(open) : open();  // a form that is being designed loads whatever can't be opened in it
}

void TEngineDatabase::DoOpen() {
  const TBusy busy(this);
  BeforeConnect(this);
  // The handler may have opened the database itself; a second handle would replace the first.
  if (Connected()) return;
  // Not connected at this point, so CheckActive is sure to raise.
  if (Is(csDestroying)) CheckActive();
  if (database_name_.empty() && !temporary_) DatabaseError("Database name is missing.");
  BindSession(true);
  {
    const TEngineSession::TLock lock(*session_);
    // Only a connected database that shares, has the same name and is in the same session lends
    // its handle. Both then hold one directory, with one transaction.
    for (const TEngineDatabase* other : session_->Databases())
      if (handle_shared_ && other->handle_shared_ && other->Connected() &&
          SameText(other->database_name_, database_name_)) {
        directory_ = other->directory_;
        return;
      }
    if (!session_->Remote()) {
      // A name that is a path is not passed on as a name; the folder alone decides then.
      directory_ = session_->Session().OpenDatabase(IsPathQualified(database_name_) ? "" : database_name_, folder_);
      return;
    }
  }
  // The session's lock has ended with the block above, so the remote side is asked without it.
  directory_ = session_->Remote()->OpenRemoteDatabase(remote_database_);
}

void TEngineDatabase::DoClose() {
  CheckIdle();
  const TBusy busy(this);  // the last dataset may free a temporary database
  const TMeanwhile<bool> closing(closing_, true);
  for (TEngineDBDataSet* dataset : std::vector(datasets_.rbegin(), datasets_.rend()))
    if (std::find(datasets_.begin(), datasets_.end(), dataset) != datasets_.end()) dataset->Disconnect();
  // Gives up this component's share only. The directory lives on while another component holds it.
  directory_.reset();
  users_ = 0;
}

// --- Transactions ----------------------------------------------------------------------------------------------------

bool TEngineDatabase::InTransaction() const { return Connected() && directory_->InTransaction(); }

void TEngineDatabase::CheckTransaction() const {
  CheckActive();
  if (!InTransaction()) DatabaseErrorFmt("Database %s has no active transaction.", database_name_);
  CheckTransactionIsFree();
}

// Raises while a handler runs in the middle of work that the transaction may belong to: a statement's, also in another
// database component of the same folder.
void TEngineDatabase::CheckTransactionIsFree() const {
  const std::lock_guard guard(Sessions().lock_);
  for (const TEngineDatabase* each : session_->databases_)
    if (each->directory_ == directory_) each->CheckIdle();
}

void TEngineDatabase::StartTransaction() {
  CheckActive();
  // The directory answers, so a transaction begun through another component with the same handle
  // counts too.
  if (InTransaction()) DatabaseErrorFmt("Database %s already has an active transaction.", database_name_);
  CheckTransactionIsFree();
  directory_->StartTransaction();
}

void TEngineDatabase::Commit(bool force_flush) {
  CheckTransaction();
  directory_->Commit(true, force_flush);
}

void TEngineDatabase::Rollback() {
  CheckTransaction();
  directory_->Rollback();
}
