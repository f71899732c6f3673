/*
 * Connects a dataset with the session and database it names, and holds the database open for as
 * long as at least one flag gives a reason. Opening the cursor sets a flag, the first flag
 * attaches the database, and clearing the last one hands it back to the session. The pointer to
 * the database and the dataset's entry in that database's list are set and removed together. A
 * counter of running handlers, with the session's own, makes opening, closing and destruction
 * raise an error in the middle of work.
 */
#include "db/session/engine_db_dataset.h"

#include "db/remote/remote_directory.h"
#include "db/session/engine_database.h"
#include "db/values/text_helpers.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TEngineDBDataSet) {
  PROPERTY(DatabaseName);
  PROPERTY(SessionName);
}

TEngineDBDataSet::TEngineDBDataSet(TComponent* owner) : TEngineDataSet(owner) {
  if (const TEngineSession* session = AutoSessionOf(owner)) session_name_ = session->SessionName();
}

std::string TEngineDBDataSet::EngineVersion() const { return EngineVersionText; }

void TEngineDBDataSet::SetDatabaseName(const std::string& given) {
  if (Is(csLoading)) {
    database_name_ = given;
    return;
  }
  // Converted before it is compared, so "C:/Data" is no change where "C:\Data" is already set.
  const std::string name = SlashesToBackslashes(given).substr(0, 255);
  if (name == database_name_) return;
  CheckInactive();
  Disconnect();
  // Disconnect has closed the dataset, so a database that is still attached is held by another
  // flag and its name may not change under it.
  if (database_) DatabaseError("Cannot perform this operation on an open database.");
  database_name_ = name;
  DataEvent(dePropertyChange);
}

void TEngineDBDataSet::SetSessionName(const std::string& name) {
  CheckInactive();
  if (name != session_name_) Disconnect();
  if (database_) DatabaseError("Cannot perform this operation on an open database.");
  session_name_ = name;
  DataEvent(dePropertyChange);
}

bool TEngineDBDataSet::InMemory() const { return SameText(database_name_, "Memory"); }

const std::shared_ptr<TDataDirectory>& TEngineDBDataSet::Directory() const { return database_->Handle(); }

bool TEngineDBDataSet::SessionPassword() {
  // The question runs as a handler at work, so whoever answers it cannot close this dataset.
  // Without a database the answer is no.
  return database_ && AtWork([&] { return database_->Session()->GetPassword(); });
}

// --- Handlers --------------------------------------------------------------------------------------------------------

void RaiseAtWork() { DatabaseError("Cannot perform this operation while the database is at work"); }

void TEngineDBDataSet::CheckNotAtWork() const {
  const TEngineSession* session = database_ ? database_->Session() : nullptr;
  if (at_work_ > 0 || (session && session->in_link_ > 0)) RaiseAtWork();
}

void TEngineDBDataSet::CheckTransactionIsFree() const { database_->CheckTransactionIsFree(); }

// Does work that may ask a server, with that patience. A handler may end the session or the database meanwhile, but not
// the link, which the directory keeps.
static void With(TRemoteLink::TPatience patience, const TEngineDatabase* database, const std::function<void()>& work) {
  const std::shared_ptr<TDataDirectory> directory = database ? database->Handle() : nullptr;
  const auto* remote = dynamic_cast<TRemoteDirectory*>(directory.get());
  // A directory that is not remote, or none at all, has no link to wait for, and the work runs as
  // it is.
  if (!remote) return work();
  const TRemoteLink::TWaiting waiting(remote->Link(), patience);
  work();
}

void TEngineDBDataSet::GiveUp(const std::function<void()>& work) { With(TRemoteLink::paRelease, database_, work); }

void TEngineDBDataSet::DoBeforeClose() {
  CheckNotAtWork();
  if (State() == dsBlockRead) GiveUp([&] { Quietly([&] { SetBlockReadSize(0); }); });
  try {
    With(TRemoteLink::paTimeout, database_, [&] { CheckBrowseMode(); });
  } catch (const EEngineError& error) {
    // Any other error, such as a refused record, passes on and stops the closing before the
    // inherited part runs.
    if (error.ErrorCode != ENGINE_REMOTECONNECT) throw;
    HandleException(error);  // no server is there to take what was typed
    Cancel();
  }
  inherited::DoBeforeClose();
}

void TEngineDBDataSet::BeforeDestruction() {
  CheckNotAtWork();
  inherited::BeforeDestruction();
}

// --- Reasons to have the database open -------------------------------------------------------------------------------

void TEngineDBDataSet::SetDBFlag(TDBFlag flag, bool value) {
  if (flags_.Has(flag) == value) return;
  if (value) {
    // The flag is added only after attaching has succeeded, so a failure leaves no reason without
    // a database. With dbfOpened and dbfTable both set, clearing one keeps the database and
    // clearing the other gives it back.
    if (flags_.Empty()) AttachDatabase();
    flags_ += {flag};
  } else {
    flags_ -= {flag};
    if (flags_.Empty()) DetachDatabase();
  }
}

void TEngineDBDataSet::AttachDatabase() {
  TEngineSession& session = Sessions().GetSession(session_name_);
  if (!session.IsDefault() && !database_name_.empty() && !session.FindOwnedDatabase(database_name_, Owner())) {
    // A database that was made without a session name is in the default session.
    TEngineDatabase* database = GetDefaultSession().FindOwnedDatabase(database_name_, Owner());
    if (database && !database->IsTemporary() && !database->Connected()) database->SetSessionName(session_name_);
  }
  // Opening can run handlers that free this dataset; this keeps the object usable until
  // csDestroying has been checked.
  const TBusy busy(this);
  TEngineDatabase& database = session.OpenDatabase(database_name_, Owner());
  if (Is(csDestroying)) {  // BeforeConnect has freed the dataset
    session.CloseDatabase(database);
    CheckActive();
  }
  database_ = &database;
  database_->datasets_.push_back(this);
}

void TEngineDBDataSet::DetachDatabase() {
  // The pointer is cleared first, so a call that comes back here while the database closes finds
  // nothing left to do.
  TEngineDatabase* database = std::exchange(database_, nullptr);
  if (!database) return;
  std::erase(database->datasets_, this);
  if (database->Session()) database->Session()->CloseDatabase(*database);
}

void TEngineDBDataSet::ForgetDatabase() {
  flags_ = {};
  // The session is not asked to close anything, since the database itself is ending. There must be
  // one attached.
  std::erase(std::exchange(database_, nullptr)->datasets_, this);
}

void TEngineDBDataSet::OpenCursor(bool info_query) {
  CheckNotAtWork();
  // The database has to be there before the inherited part opens a cursor in it.
  SetDBFlag(dbfOpened, true);
  inherited::OpenCursor(info_query);
}

void TEngineDBDataSet::CloseCursor() {
  if (at_work_ > 0) return;  // a handler has tried to open the dataset anew: what is open belongs to the work under way
  try {
    inherited::CloseCursor();
  } catch (...) {
    // An error while closing must not keep the database open, so the reason is dropped before the
    // error goes on.
    SetDBFlag(dbfOpened, false);
    throw;
  }
  SetDBFlag(dbfOpened, false);
}
