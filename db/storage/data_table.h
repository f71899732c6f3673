#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "db/storage/blob_file.h"
#include "db/storage/data_file.h"
#include "db/storage/index_file.h"
#include "db/storage/storage_context.h"
#include "db/storage/table_extensions.h"
#include "db/storage/table_locks.h"
#include "db/storage/table_writes.h"

// What a new table is made of.
struct TTableDefinition {
  TTableProperties Properties;
  std::vector<TFieldDesc> Fields;  // with offsets and data sizes
  TIndexDesc Primary;              // without fields: the internal primary index
  std::vector<TIndexDesc> Secondary;
  TIndexDesc Text;  // the key fields of "Sys Text"; perhaps none
};

// One table of an open database: its three files, their caches, locks and transactions. All cursors of the database
// that have the table open share this object, one operation at a time. Its files' own members do the reading, the
// allocating and the descriptors: Data(), Index(), Blob().
//
// A change of a shared table goes like this, and is wholly there or not at all, whatever fails or is killed:
//
//   table.WriteLock();                    // true: others changed the table, read anew what was read before
//   ... keys, record, BLOBs ...           // only in the caches, which grow
//   table.FlushBuffers(...);              // all of it into the files, or 9218 and none of it
//   table.WriteUnlock();                  // also after a failure: drops what was not flushed
//
// In a transaction the flush writes nothing: CommitTables does, for all tables at once. An exclusive table takes no
// locks and is written when it has changed a lot, at the last close, and on FlushBuffers.
class TDataTable final : public TTableOfFiles {
 public:
  explicit TDataTable(TStorageDirectory& directory);
  ~TDataTable() override;  // drops what a transaction changed

  // These are set before Open, CreateTable and what works on closed tables. An extension ".DAT" given with the name is
  // dropped.
  void SetTableName(const std::string& name);
  void SetExclusive(bool on) { exclusive_ = on; }
  void SetInMemory(bool on) { in_memory_ = on; }
  void SetTemporary(bool on) { temporary_ = on; }
  // A table to be verified or repaired opens also with headers that keep it closed otherwise, and without its BLOB
  // file. `new_file`: see TDataFile::SetNewFile.
  void SetRepairing(bool on, const std::string& new_file = {}) {
    repairing_ = on;
    data_.SetNewFile(new_file);
  }

  // Opens are counted; only the first one touches the files. A missing index file is replaced by an empty one
  // (IndexRecreated): the first cursor has to rebuild the indexes.
  void Open();
  // The last close writes what an exclusive table has changed, or drops it when `discard` is set and the table is
  // temporary. In a transaction the table stays open. What fails while writing is raised, and the table is closed.
  void Close(bool discard = false);
  int OpenCount() const { return open_count_; }
  bool IsOpen() const { return opened_; }

  // Count the cursors that have the table exclusively: one and its clones. The first one keeps everybody else out of
  // its files, 11013 if they are there; in a transaction until that ends, since it may have dropped an index that
  // others would read by.
  void IncUseCount();
  void DecUseCount() {
    if (use_count_ > 0) --use_count_;
  }
  int UseCount() const { return use_count_; }

  // Makes the three files, complete and empty, and leaves the table closed. `complete` may write more into them. An
  // older table of that name is replaced at the last moment. What fails leaves no new file behind.
  using TComplete = std::function<void(TDataTable& table)>;
  void CreateTable(const TTableDefinition& definition, const TComplete& complete = {});

  // These want a closed table. A path in `new_name` moves it there. As a backup the files become ".DBK", ".IBK" and
  // ".BBK" and replace older ones; otherwise an existing table is never replaced.
  bool Exists() const;
  void DeleteTable();
  void RenameTable(const std::string& new_name, bool as_backup = false);

  // These want an exclusive table.
  void EmptyTable();
  void EmptyIndexFile();   // before all indexes are built anew; the old ones stay in the file until the next flush
  void BackupIndexFile();  // the index file as ".IBK"
  void RestoreIndexFile(bool keep_current, bool delete_backup);

  TDataFile& Data() { return data_; }
  TIndexFile& Index() { return index_; }
  TBlobFile& Blob() { return blob_; }  // open only when HasBlobs
  bool HasBlobs() const { return data_.GetBlobFieldCount() > 0; }

  bool IsReadOnly() const { return read_only_; }
  bool IsReadOnlyAttr() const { return read_only_attr_; }  // nobody writes it: no locks
  bool IsInMemory() const { return in_memory_; }
  bool IsTemporary() const { return temporary_; }
  bool IndexRecreated() const { return index_recreated_; }

  // Raises 8961, 12035 or 15878 when the headers do not fit the files.
  void CheckHeaders();
  struct THeadersOK {
    bool Data = false, Index = false, Blob = false;
  };
  THeadersOK VerifyRepairHeaders(TStorageCursor& cursor, bool verify_only);

  // Writes all changes as one; the chosen headers also when they have not changed. In a transaction it only marks them.
  // Nothing that is changed may still be pinned. After a failure an exclusive table keeps its changes for the next
  // flush; any other one has lost those of the operation.
  struct TFlush {
    bool Trim = false;        // the caches back to their configured size
    bool ForceFlush = false;  // down to the disk; the session's ForceBufferFlush does so always
    bool DataHeader = false, IndexHeader = false, BlobHeader = false;
  };
  void FlushBuffers(const TFlush& what);
  void FlushBuffers() { FlushBuffers(TFlush()); }

  // Marks a change of an exclusive table, which may wait in the caches. All that waits is written when it is much.
  void MarkHeadersChanged(bool data, bool index, bool blob);

  void DiscardBuffers(bool trim, bool reread);

  // A number that differs from the one before when the table may not be what a cursor remembers. Others' changes, own
  // ones and rollbacks raise it; it never falls.
  std::uint32_t GetChangeCount() const { return change_count_; }
  std::uint32_t GetOthersChanges() const { return others_changes_; }  // the same for changes of other sessions only

  // A save has failed, and the disk may not have let its traces be removed, or a header could not be read: the headers
  // are not to be believed before the next lock, which sees to that.
  bool IsUnsure() const { return unsure_; }

  // Unlocking never raises.
  //
  // The lock of one reading operation, and that of a whole SQL statement. True: others have changed the table, and the
  // caches are dropped. Nothing when the table is exclusive or one of its locks is held already. 10249: the table stays
  // busy.
  bool ReadLock() { return locks_.ReadLock(); }
  void ReadUnlock() { locks_.ReadUnlock(); }
  bool QueryReadLock() { return locks_.QueryReadLock(); }
  void QueryReadUnlock() { locks_.QueryReadUnlock(); }

  // Keeps everybody else out. The table's own read locks are given up for as long.
  bool WriteLock();
  void WriteUnlock();

  // 10258: another user, session or cursor holds it, perhaps after a while of waiting. True: as ReadLock. In a
  // transaction the release waits for its end.
  bool LockRecord(std::int32_t record, bool wait = true) { return locks_.LockRecord(record, wait); }
  void UnlockRecord(std::int32_t record) { locks_.UnlockRecord(record); }  // 10242: it is not locked
  bool IsRecordLocked(std::int32_t record) const { return locks_.IsRecordLocked(record); }

  // Which records cursors hold: a cursor refuses a second lock of the same record.
  void AddCursorLock(std::int32_t record) { locks_.CursorLocks.insert(record); }
  void RemoveCursorLock(std::int32_t record) { locks_.CursorLocks.erase(record); }
  bool IsCursorLocked(std::int32_t record) const { return locks_.CursorLocks.count(record) > 0; }

  // Keeps other writers out until the end, while readers go on. CommitTables and Rollback end it.
  // A table that is opened while its database is in a transaction starts its own; otherwise see StartTransactions.
  void StartTransaction();
  void Rollback();
  bool InTransaction() const { return transaction_; }

  // What the cursors of this table share with each other, for as long as one of them holds it.
  std::weak_ptr<void> SharedByCursors;

  // What the table's files ask.
  TStorageDirectory& Directory() const override { return directory_; }
  const std::string& GetTableName() const override { return name_; }
  bool IsExclusive() const override { return exclusive_; }
  bool KeepsChanges() const override;
  void MarkWritten() override { written_ = true; }
  bool WrittenSinceOpened() const override { return written_; }
  bool ForgivesHeaders() const override { return forgiving_; }
  bool IsEncrypted() const override { return data_.IsEncrypted(); }
  const TFieldDesc* FindFieldDescByNumber(int number) const override { return data_.FindFieldDescByNumber(number); }

 private:
  friend void CommitTables(const std::vector<TDataTable*>& tables, bool end_transaction, bool force_flush);

  std::string PathOf(const std::string& name, const char* extension) const;
  std::vector<TFileHandler*> Files();  // in the order in which they may appear and vanish: ".DAT" makes a table
  void SetFileNames();
  void MoveFiles(const std::string& name, const TExtensions& extensions);
  bool IsLasting() const { return !in_memory_ && !temporary_; }
  void OpenFiles();
  void OpenBlobFile();
  void CloseFiles();
  [[noreturn]] void Raise(int code) const;

  void WriteCaches(const TFlush& what);  // a journaled table's into writes_
  void TrimCaches();
  void MarkHeaders(const TFlush& what);
  void DropWrites();
  std::int64_t GetContentSize();
  void SetSaved();

  bool CheckForChanges();
  void EndTransaction();

  TStorageDirectory& directory_;
  std::string name_;
  bool exclusive_ = false, in_memory_ = false, temporary_ = false, repairing_ = false;  // set before it is opened

  TTableWrites writes_;
  TDataFile data_;
  TIndexFile index_;
  TBlobFile blob_;
  TTableLocks locks_;

  // What opening the table has found.
  int open_count_ = 0, use_count_ = 0;
  bool opened_ = false, read_only_ = false, read_only_attr_ = false;
  bool journaled_ = false;  // not in memory and not temporary: a failed or killed change must leave no trace
  bool index_recreated_ = false;
  bool forgiving_ = false;  // see ForgivesHeaders
  bool blob_made_ = false;  // for a repair, in place of the one that is missing

  // Changes, in the caches and in the files.
  std::uint32_t change_count_ = 1, others_changes_ = 0;
  bool transaction_ = false;     // they wait for the commit, also those of an exclusive table
  bool flushed_ = false;         // FlushBuffers was called since the write lock was taken
  bool written_ = false;         // see WrittenSinceOpened
  bool unsure_ = false;          // see IsUnsure
  int waiting_changes_ = 0;      // of an exclusive table, since it was last written
  std::int64_t saved_size_ = 0;  // of an exclusive table, when it was last written
};

// Starts a transaction on each of the tables, or on none.
void StartTransactions(std::vector<TDataTable*> tables);

// Writes the transactions of several tables of one database as one change. With end_transaction off the tables stay in
// their transactions. After a failure all of them are still in their transactions, with their changes: it may be tried
// again, or rolled back.
void CommitTables(const std::vector<TDataTable*>& tables, bool end_transaction, bool force_flush);
