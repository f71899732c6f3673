#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "db/values/field_desc.h"
#include "db/values/index_desc.h"

// What the storage engine knows of those above it, and what the three files of a table know of the table.

// The settings of a session that reach down to the files.
struct TStorageSettings {
  bool ForceBufferFlush = false;       // every write goes on to the disk at once
  bool StrictChangeDetection = false;  // every read locks, and looks for others' changes
  int LockRetryCount = 15;
  int LockWaitTime = 100;  // milliseconds between two tries
  int MaxTableDataBufferSize = 16384, MaxTableDataBufferCount = 8192;
  int MaxTableIndexBufferSize = 16384;
  int MaxTableBlobBufferSize = 32768, MaxTableBlobBufferCount = 8192;
};

// An open database, as its tables see it.
class TStorageDirectory {
 public:
  virtual ~TStorageDirectory() = default;
  virtual const std::string& GetPath() const = 0;  // with a backslash at its end; empty: in memory
  virtual const std::string& GetName() const = 0;  // for error contexts
  virtual const TStorageSettings& Settings() const = 0;
  virtual std::string GetPrivateDir() const = 0;  // of temporary files
};

// The way from an index's root to the current entry. Level 1 is the root.
class TSearchPath {
 public:
  static constexpr int MaxLevels = 64;

  int Level() const { return level_; }
  void SetLevel(int level) { level_ = level; }
  void Ascend() { level_ = level_ > 1 ? level_ - 1 : 1; }
  bool Descend() { return level_ < MaxLevels && ++level_; }  // false: a damaged index goes deeper than any sound one

  int Entry() const { return entries_[At()]; }  // from 1; 0 while a key below all others is inserted
  void SetEntry(int entry) { entries_[At()] = entry; }
  std::int32_t ParentPage() const { return pages_[At()]; }  // 0 at the root
  void SetParentPage(std::int32_t page) { pages_[At()] = page; }

 private:
  std::size_t At() const { return static_cast<std::size_t>(level_ - 1); }
  int level_ = 1;
  std::array<int, MaxLevels> entries_{};
  std::array<std::int32_t, MaxLevels> pages_{};
};

// A cursor, as pages, records and blocks see it. TLocalCursor is one; tests make small ones.
class TStorageCursor {
 public:
  virtual ~TStorageCursor() = default;

  // The index that it reads: 0 to 32, or RecordOrder.
  virtual int GetIndexNo() const = 0;

  // Below, at or above 0 as the entry's key stands before, at or behind the other one in that index.
  virtual int CompareKeys(const std::uint8_t* entry_key, const std::uint8_t* search_key, int key_size) const = 0;

  // A shortcut for searches: 1 when the keys of that index stand in the order of their bytes, -1 when in the reverse
  // order, 0 when only CompareKeys knows.
  virtual int KeyByteOrder() const { return 0; }

  // Takes the table's read lock for the operation under way. True: another process has changed the table, the caches
  // are dropped, and the operation has to start anew.
  virtual bool ReadLock() = 0;

  // How many records that follow each other in the file it will visit next, from this one on; at most `most`.
  virtual int CountAdjacentRecords(bool forward, int most) = 0;

  // A line for whoever watches a verification or repair.
  virtual void DoRepairLog(const std::string& line) = 0;

  TSearchPath Path;
};

// What the data, index and BLOB file of a table ask of it.
class TTableOfFiles {
 public:
  virtual ~TTableOfFiles() = default;
  virtual TStorageDirectory& Directory() const = 0;
  virtual const std::string& GetTableName() const = 0;
  const std::string& GetDatabaseName() const { return Directory().GetName(); }
  virtual bool IsExclusive() const = 0;

  // Changes stay in the caches, which grow, until the table writes all of them together. Otherwise a full cache may
  // write some.
  virtual bool KeepsChanges() const = 0;

  virtual void MarkWritten() = 0;  // by every write to one of the files
  virtual bool WrittenSinceOpened() const = 0;

  // Opened to be repaired: a header that can't be right is read all the same, if the rest of the table vouches for it.
  virtual bool ForgivesHeaders() const { return false; }

  virtual bool IsEncrypted() const = 0;
  virtual const TFieldDesc* FindFieldDescByNumber(int number) const = 0;  // null: there is none
};
