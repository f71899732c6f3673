/*
 * Moves a table from one lock state to another by locking bytes in its files, and remembers which
 * records are locked. Reading, writing and beginning a transaction first get their bytes and then
 * go through Take, which sets the state and calls look_; GiveBack frees what the state says is
 * held. A statement's reading steps aside for a writer or a transaction and is taken up again
 * afterwards. In a transaction, unlocking a record only marks it, and its byte is freed later.
 */
#include "db/storage/table_locks.h"

#include <chrono>
#include <exception>
#include <thread>
#include <utility>

#include "db/values/engine_error.h"

void TTableLocks::Raise(int code) const {
  RaiseTableError(static_cast<std::uint16_t>(code), table_.GetTableName(), table_.GetDatabaseName());
}

// To be called when the bytes for `state` are locked.
bool TTableLocks::Take(TState state) {
  // Set before look_ is called, so that GiveBack knows which bytes to free if it throws.
  state_ = state;
  try {
    return look_();
  } catch (...) {
    GiveBack();
    throw;
  }
}

void TTableLocks::GiveBack() {
  // The state is free from here on, as ResumeStatement needs it to be: StartReading does nothing
  // in any other.
  const TState held = std::exchange(state_, lsFree);
  if (held == lsReading || held == lsStatement) return UnlockReadBytes();
  // A transaction that isn't being committed holds the header byte alone.
  if (held == lsWriting || held == lsCommitting) UnlockAllReadBytes();
  data_.UnlockHeaderByte();
  ResumeStatement();
}

void TTableLocks::End() {
  // Cleared first, or GiveBack would start the statement's reading again.
  statement_waits_ = false;
  if (state_ > lsFree) GiveBack();
  state_ = lsNeedless;
  UnlockAllRecords(false);
  CursorLocks.clear();
}

// --- Readers -------------------------------------------------------------------------------------------------------

bool TTableLocks::LockReadBytes() {
  if (!index_.LockReadByte(index_slot_)) return false;
  if (!blob_.IsOpen() || blob_.ReadLockByte(blob_slot_)) return true;
  // Both bytes or none: a failure must not leave the index locked for a reader that isn't there.
  index_.UnlockReadByte(index_slot_);
  return false;
}

void TTableLocks::UnlockReadBytes() {
  if (blob_.IsOpen()) blob_.ReadUnlockByte(blob_slot_);
  index_.UnlockReadByte(index_slot_);
}

bool TTableLocks::StartReading(TState reading) {
  // Locks are not counted. A second ReadLock takes nothing, and the first ReadUnlock ends the
  // reading for both.
  if (state_ != lsFree) return false;
  if (!LockReadBytes()) Raise(ENGINE_LOCKTIMEOUT);
  return Take(reading);
}

void TTableLocks::ReadUnlock() {
  if (state_ == lsReading) GiveBack();
}

void TTableLocks::QueryReadUnlock() {
  statement_waits_ = false;
  if (state_ == lsStatement) GiveBack();
}

// Gives up the table's own reader's bytes, for a lock that they would keep from it.
void TTableLocks::SuspendReading() {
  if (state_ == lsFree) return;
  // Has to be noted before GiveBack, which forgets the state.
  statement_waits_ = state_ == lsStatement;
  GiveBack();
}

void TTableLocks::ResumeStatement() {
  if (!std::exchange(statement_waits_, false)) return;
  try {
    QueryReadLock();
  } catch (const std::exception&) {  // each operation of the statement now takes its own lock
  }
}

// --- The writer ----------------------------------------------------------------------------------------------------

bool TTableLocks::LockAllReadBytes() {
  if (!index_.LockAllReadBytes()) return false;
  if (!blob_.IsOpen() || blob_.WriteLockRange()) return true;
  index_.UnlockAllReadBytes();
  return false;
}

void TTableLocks::UnlockAllReadBytes() {
  if (blob_.IsOpen()) blob_.WriteUnlockRange();
  index_.UnlockAllReadBytes();
}

bool TTableLocks::WriteLock() {
  if (state_ == lsNeedless || state_ >= lsWriting) return false;
  SuspendReading();
  const bool alone = data_.LockHeaderByte();
  // `alone` tells a failure at the header byte from one at the readers' bytes, where the header
  // byte must be given back.
  if (!alone || !TryPatiently([&] { return LockAllReadBytes(); })) {
    if (alone) data_.UnlockHeaderByte();
    ResumeStatement();
    Raise(ENGINE_LOCKTIMEOUT);
  }
  return Take(lsWriting);
}

void TTableLocks::WriteUnlock() {
  if (state_ == lsWriting) GiveBack();
}

// --- Transactions --------------------------------------------------------------------------------------------------

void TTableLocks::BeginTransactionLock() {
  if (state_ == lsNeedless) return;
  SuspendReading();
  if (!data_.LockHeaderByte()) {
    ResumeStatement();
    Raise(ENGINE_LOCKTIMEOUT);
  }
  Take(lsTransaction);
}

void TTableLocks::EndTransactionLock() {
  if (!InTransaction()) return;
  // The bytes go back before a failure is raised, so the table does not stay locked by a
  // transaction that has ended.
  const bool unlocked = UnlockAllRecords(true);
  GiveBack();
  if (!unlocked) Raise(ENGINE_UNLOCKFAILED);
}

bool TTableLocks::LockForCommit() {
  if (state_ == lsNeedless) return true;
  if (!LockAllReadBytes()) return false;
  // No call of look_ is needed: the header byte, held since the transaction began, has kept other
  // writers out.
  state_ = lsCommitting;
  return true;
}

void TTableLocks::EndCommit(bool written) {
  if (state_ != lsCommitting) return;
  UnlockAllReadBytes();
  state_ = lsTransaction;
  if (written && !UnlockAllRecords(true)) Raise(ENGINE_UNLOCKFAILED);
}

// --- Records -------------------------------------------------------------------------------------------------------

bool TTableLocks::LockRecord(std::int32_t record, bool wait) {
  if (state_ == lsNeedless) return false;
  if (record == 0) Raise(ENGINE_RECLOCKFAILED);
  if (InTransaction()) {
    if (const auto locked = records_.find(record); locked != records_.end()) {
      // Locked again after it was given back: the unlocking at the end is called off.
      locked->second = false;
      return false;
    }
  }
  const TStorageSettings& settings = table_.Directory().Settings();
  bool changed = !settings.StrictChangeDetection && ReadLock();
  for (int failures = 0; !data_.LockRecordByte(record);) {
    // Gives up the operation's reading while it waits, so that whoever holds the record can write.
    // ReadLock then finds out whether anyone did.
    ReadUnlock();
    // With 15 retries the 16th failure raises, after 15 waits of 100 ms, or 1.5 seconds.
    if (!wait || ++failures > settings.LockRetryCount) Raise(ENGINE_RECLOCKFAILED);
    std::this_thread::sleep_for(std::chrono::milliseconds(settings.LockWaitTime));
    if (!changed) changed = ReadLock();
  }
  records_.insert_or_assign(record, false);
  return changed;
}

void TTableLocks::UnlockRecord(std::int32_t record) {
  if (state_ == lsNeedless) return;
  const auto locked = records_.find(record);
  if (locked == records_.end()) Raise(ENGINE_UNLOCKFAILED);
  if (InTransaction()) {
    locked->second = true;
    return;
  }
  records_.erase(locked);
  if (!data_.UnlockRecordByte(record)) Raise(ENGINE_UNLOCKFAILED);
}

// Neighbours go together: a transaction may have locked thousands. False: one of them was not locked.
bool TTableLocks::UnlockAllRecords(bool deferred_only) {
  bool done = true;
  for (auto first = records_.begin(); first != records_.end();) {
    auto end = first;
    // Starts one below, so that the first record passes the same test as those behind it. Records
    // 5, 6, 7 and 9 become the runs 5 to 7 and 9 to 9.
    std::int32_t last = first->first - 1;
    while (end != records_.end() && end->first == last + 1 && (end->second || !deferred_only)) {
      ++last;
      ++end;
    }
    if (end == first) {
      ++first;
      continue;
    }
    // The call stands before `done`, so the remaining runs are unlocked even after one has failed.
    done = data_.UnlockRecordBytes(first->first, last) && done;
    first = records_.erase(first, end);
  }
  return done;
}
