#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <set>

#include "db/storage/blob_file.h"
#include "db/storage/data_file.h"
#include "db/storage/index_file.h"

// What one table has locked, so that other programs and sessions keep away from it: bytes far behind the end of its
// files, where nothing is ever stored.
//
//   ".DAT"          4294967294 - n      record n
//                   4294967295          held by a writer, and by a transaction from its start to its end
//   ".IDX", ".BLB"  4294967295 - slot   a reader; slots run from 1 to 65535 and may be shared
//                   4294901759, 65536   a writer: no readers
//
// They are taken in this order and given back in the opposite one. docs/locks.md tells who takes which lock when.
class TTableLocks {
 public:
  // From lsReading on something is locked; from lsWriting on that includes the writers' byte of ".DAT".
  enum TState {
    lsNeedless,     // closed, open exclusively, or nobody may write it: nothing here locks anything
    lsFree,         // others read and write
    lsReading,      // for one operation: nobody writes
    lsStatement,    // for a whole SQL statement: nobody writes
    lsWriting,      // nobody else reads or writes
    lsTransaction,  // nobody else writes
    lsCommitting,   // nobody else reads or writes, while a transaction is written
  };

  // `look` is called whenever the table gets locked, before anything is read. It answers whether others have changed
  // the table since. What it raises gives the lock back.
  TTableLocks(const TTableOfFiles& table, TDataFile& data, TIndexFile& index, TBlobFile& blob,
              std::function<bool()> look)
      : table_(table), data_(data), index_(index), blob_(blob), look_(std::move(look)) {}

  void Begin() { state_ = lsFree; }  // the table is open, and others may open it too
  void End();                        // gives everything back: the files are about to be closed
  TState State() const { return state_; }

  // What locks the table answers as `look` does, and false when the lock that is held already is enough. 10249: the
  // table stays busy. Giving back does nothing when that lock is not held.
  bool ReadLock() { return StartReading(lsReading); }
  void ReadUnlock();
  bool QueryReadLock() { return StartReading(lsStatement); }
  void QueryReadUnlock();

  // A writer gives up the table's own reading. That of a statement goes on afterwards.
  bool WriteLock();
  void WriteUnlock();

  // LockForCommit tries once, because a commit needs all its tables together. After EndCommit the transaction goes on;
  // if its changes were `written`, the records that it has given back are free.
  void BeginTransactionLock();
  void EndTransactionLock();
  bool LockForCommit();
  void EndCommit(bool written);

  // See TDataTable.
  bool LockRecord(std::int32_t record, bool wait);
  void UnlockRecord(std::int32_t record);
  bool IsRecordLocked(std::int32_t record) const { return records_.count(record) > 0; }

  std::set<std::int32_t> CursorLocks;  // the records that cursors hold

 private:
  [[noreturn]] void Raise(int code) const;
  bool InTransaction() const { return state_ == lsTransaction || state_ == lsCommitting; }
  bool StartReading(TState reading);
  bool Take(TState state);
  void GiveBack();
  bool LockReadBytes();
  void UnlockReadBytes();
  bool LockAllReadBytes();
  void UnlockAllReadBytes();
  void SuspendReading();
  void ResumeStatement();
  bool UnlockAllRecords(bool deferred_only);

  const TTableOfFiles& table_;
  TDataFile& data_;
  TIndexFile& index_;
  TBlobFile& blob_;  // open only when the table has BLOB fields
  const std::function<bool()> look_;

  TState state_ = lsNeedless;
  bool statement_waits_ = false;          // for the end of a writer's lock or of a transaction, to read on
  int index_slot_ = 0, blob_slot_ = 0;    // of the reader
  std::map<std::int32_t, bool> records_;  // true: to be unlocked at the end of the transaction
};
