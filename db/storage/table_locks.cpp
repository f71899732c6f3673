#include <chrono>
#include <thread>

#include "db/storage/data_table.h"
#include "db/values/engine_error.h"

// Who may do what with a table that several processes have open, by locks on bytes far behind the end of its files:
//
//   ".DAT"          4294967294 - n      record n
//                   4294967295          held by a writer, and by a transaction from its start to its end
//   ".IDX", ".BLB"  4294967295 - slot   a reader; slots run from 1 to 65535 and may be shared
//                   4294901759, 65536   a writer: no readers
//
// They are taken in this order and given back in the opposite one.

// Called with a lock held. What a killed program has left is put back before anything is read.
bool TDataTable::LookForChanges() {
  if (!writes_.Recover() && !unsure_) return CheckForChanges();
  ++others_changes_;
  DiscardBuffers(false, true);
  unsure_ = false;
  return true;
}

// --- Readers -------------------------------------------------------------------------------------------------------

void TDataTable::TakeReadBytes(TReaderLock& lock) {
  if (!index_.LockReadByte(lock.IndexSlot)) Raise(ENGINE_LOCKTIMEOUT);
  if (HasBlobs() && !blob_.ReadLockByte(lock.BlobSlot)) {
    index_.UnlockReadByte(lock.IndexSlot);
    Raise(ENGINE_LOCKTIMEOUT);
  }
  lock.Held = true;
}

void TDataTable::GiveReadBytes(TReaderLock& lock) {
  if (!std::exchange(lock.Held, false)) return;
  if (HasBlobs()) blob_.ReadUnlockByte(lock.BlobSlot);
  index_.UnlockReadByte(lock.IndexSlot);
}

// Gives up the bytes of our own readers, for a lock that they would keep from us.
void TDataTable::SuspendReading() {
  GiveReadBytes(read_);
  statement_waits_ = statement_waits_ || statement_.Held;
  GiveReadBytes(statement_);
}

void TDataTable::ResumeReading() {
  if (!std::exchange(statement_waits_, false)) return;
  try {
    QueryReadLock();
  } catch (const std::exception&) {  // each operation of the statement now takes its own lock
  }
}

bool TDataTable::TakeReadLock(TReaderLock& lock) {
  if (NeedsNoLocks() || read_.Held || statement_.Held || write_locked_ || transaction_lock_) return false;
  TakeReadBytes(lock);
  try {
    return LookForChanges();
  } catch (...) {
    GiveReadBytes(lock);
    throw;
  }
}

bool TDataTable::ReadLock() { return TakeReadLock(read_); }
void TDataTable::ReadUnlock() { GiveReadBytes(read_); }
bool TDataTable::QueryReadLock() { return TakeReadLock(statement_); }
void TDataTable::QueryReadUnlock() {
  statement_waits_ = false;
  GiveReadBytes(statement_);
}

// --- The writer ----------------------------------------------------------------------------------------------------

bool TDataTable::TryWriteRanges() {
  if (!index_.LockAllReadBytes()) return false;
  write_ranges_ = !HasBlobs() || blob_.WriteLockRange();
  if (!write_ranges_) index_.UnlockAllReadBytes();
  return write_ranges_;
}

void TDataTable::GiveWriteRanges() {
  if (!std::exchange(write_ranges_, false)) return;
  if (HasBlobs()) blob_.WriteUnlockRange();
  index_.UnlockAllReadBytes();
}

bool TDataTable::WriteLock() {
  if (write_locked_ || NeedsNoLocks()) return false;
  if (transaction_) {  // nothing reaches the files before the commit: readers may go on
    write_locked_ = true;
    return false;
  }
  SuspendReading();
  const bool alone = data_.LockHeaderByte();
  if (!alone || !TryPatiently([&] { return TryWriteRanges(); })) {
    if (alone) data_.UnlockHeaderByte();
    ResumeReading();
    Raise(ENGINE_LOCKTIMEOUT);
  }
  write_locked_ = true;
  flushed_ = false;
  try {
    return LookForChanges();
  } catch (...) {
    WriteUnlock();
    throw;
  }
}

void TDataTable::WriteUnlock() {
  if (!write_locked_) return;
  if (!flushed_ && !transaction_) {
    // The operation has failed before its flush. When it had changed nothing, the caches are good.
    try {
      if (journaled_) WriteCaches({});
      if (!journaled_ || !writes_.IsEmpty()) DropWrites();
    } catch (const std::exception&) {
      unsure_ = true;
    }
  }
  write_locked_ = false;
  if (transaction_) return;
  GiveWriteRanges();
  data_.UnlockHeaderByte();
  ResumeReading();
}

// --- Records -------------------------------------------------------------------------------------------------------

bool TDataTable::LockRecord(std::int32_t record, bool wait) {
  if (NeedsNoLocks()) return false;
  if (record == 0) Raise(ENGINE_RECLOCKFAILED);
  if (transaction_lock_) {
    if (const auto locked = locked_records_.find(record); locked != locked_records_.end()) {
      locked->second = false;
      return false;
    }
  }
  const TStorageSettings& settings = directory_.Settings();
  bool changed = !settings.StrictChangeDetection && ReadLock();
  for (int failures = 0; !data_.LockRecordByte(record);) {
    ReadUnlock();
    if (!wait || ++failures > settings.LockRetryCount) Raise(ENGINE_RECLOCKFAILED);
    std::this_thread::sleep_for(std::chrono::milliseconds(settings.LockWaitTime));
    if (!changed) changed = ReadLock();
  }
  locked_records_.insert_or_assign(record, false);
  return changed;
}

void TDataTable::UnlockRecord(std::int32_t record) {
  if (NeedsNoLocks()) return;
  const auto locked = locked_records_.find(record);
  if (locked == locked_records_.end()) Raise(ENGINE_UNLOCKFAILED);
  if (transaction_lock_) {
    locked->second = true;
    return;
  }
  locked_records_.erase(locked);
  if (!data_.UnlockRecordByte(record)) Raise(ENGINE_UNLOCKFAILED);
}

// Neighbours together: a transaction may have locked thousands.
void TDataTable::UnlockAllRecords(bool deferred_only) {
  bool done = true;
  for (auto first = locked_records_.begin(); first != locked_records_.end();) {
    auto end = first;
    std::int32_t last = first->first - 1;
    while (end != locked_records_.end() && end->first == last + 1 && (end->second || !deferred_only)) {
      ++last;
      ++end;
    }
    if (end == first) {
      ++first;
      continue;
    }
    done = data_.UnlockRecordBytes(first->first, last) && done;
    first = locked_records_.erase(first, end);
  }
  if (!done) Raise(ENGINE_UNLOCKFAILED);
}

// --- Transactions --------------------------------------------------------------------------------------------------

void TDataTable::StartTransaction() {
  if (transaction_ || read_only_ || !opened_) return;
  if (exclusive_) FlushBuffers();
  index_.WriteDirtyPages(true);
  if (!NeedsNoLocks()) {
    SuspendReading();
    if (!data_.LockHeaderByte()) {
      ResumeReading();
      Raise(ENGINE_LOCKTIMEOUT);
    }
    transaction_lock_ = true;
    try {
      LookForChanges();
    } catch (...) {
      EndTransaction();
      throw;
    }
  }
  transaction_ = true;
}

void TDataTable::EndTransaction() {
  transaction_ = false;
  if (!std::exchange(transaction_lock_, false)) return;
  UnlockAllRecords(true);
  GiveWriteRanges();
  data_.UnlockHeaderByte();
  ResumeReading();
}

void TDataTable::Rollback() {
  if (!transaction_) return;
  std::exception_ptr failure;
  try {
    writes_.Clear();
    DiscardBuffers(true, true);
    index_.DropPages(true);
    ++others_changes_;  // temporary indexes are as before the transaction, and may not know what others did before it
  } catch (...) {
    unsure_ = true;
    failure = std::current_exception();
  }
  write_locked_ = false;
  EndTransaction();
  if (failure) std::rethrow_exception(failure);
}

void StartTransactions(std::vector<TDataTable*> tables) {
  // Tables are locked in one order everywhere, so that two programs never wait for each other.
  const auto by_name = [](const TDataTable* a, const TDataTable* b) { return a->GetTableName() < b->GetTableName(); };
  std::sort(tables.begin(), tables.end(), by_name);
  std::size_t started = 0;
  try {
    for (; started < tables.size(); ++started) tables[started]->StartTransaction();
  } catch (...) {
    while (started > 0) tables[--started]->Rollback();
    throw;
  }
}

void CommitTables(const std::vector<TDataTable*>& all, bool end_transaction, bool force_flush) {
  std::vector<TDataTable*> tables, to_lock;
  for (TDataTable* table : all) {
    if (!table->transaction_) continue;
    tables.push_back(table);
    if (!table->NeedsNoLocks()) to_lock.push_back(table);
  }
  if (tables.empty()) return;

  // All tables at once: whoever holds some while it waits for others may wait for somebody who does the same.
  const auto try_lock = [&] {
    for (std::size_t locked = 0; locked < to_lock.size(); ++locked) {
      if (to_lock[locked]->TryWriteRanges()) continue;
      while (locked > 0) to_lock[--locked]->GiveWriteRanges();
      return false;
    }
    return true;
  };
  if (!TryPatiently(try_lock)) to_lock.front()->Raise(ENGINE_LOCKTIMEOUT);

  try {
    std::vector<TTableWrites*> writes;
    for (TDataTable* table : tables) {
      table->WriteCaches({});
      table->index_.WriteDirtyPages(true);
      if (table->journaled_) writes.push_back(&table->writes_);
    }
    SaveWrites(writes, force_flush || tables.front()->directory_.Settings().ForceBufferFlush);
  } catch (...) {
    // The changes still wait, in what the tables are about to write: for another try, or for the rollback.
    for (TDataTable* table : to_lock) table->GiveWriteRanges();
    for (TDataTable* table : tables) table->unsure_ = true;
    throw;
  }

  for (TDataTable* table : tables) {
    ++table->change_count_;
    table->SetSaved();
    if (end_transaction) {
      table->TrimCaches();
      table->EndTransaction();
    } else if (table->transaction_lock_) {
      table->GiveWriteRanges();
      table->transaction_lock_ = false;
      table->UnlockAllRecords(true);
      table->transaction_lock_ = true;
    }
  }
}
