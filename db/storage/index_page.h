#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "db/storage/cache_list.h"
#include "db/storage/storage_context.h"
#include "db/values/index_desc.h"

// The pages of an index: a B+-tree whose leaves hold every key with its record number, and whose branches hold the
// first key of each page below, the number of that page and how many keys are under it. The pages of a level are
// chained both ways.
//
// A page may come from a damaged file: reading, searching and following it raise 8965, and never leave the page.

class TIndexFile;
class TPage;
class TRecordsBitmap;

constexpr int PageSize = 4096;
constexpr int PageHeaderSize = 13;
constexpr int PageDataSize = PageSize - PageHeaderSize;

enum TPageType : std::uint8_t {
  ptRootBranch,
  ptBranch,
  ptLeaf,
  ptRootLeaf,  // the only page of its index
  ptData       // PageDataSize raw bytes and no entries; chained through the next page
};

// Pages of a TIndexFile are cached and handed out pinned (TPagePin). Entries count from 1.
class TPage : public TCacheEntry<TPage> {
 public:
  explicit TPage(int = 0) {}

  // A private copy, as a cursor keeps of its leaf. It costs next to nothing: both share the entries until either
  // changes. An unpinned copy is never written.
  void Assign(const TPage& source);
  void Clear();  // no entries and links; number and index stay

  int GetPageNo() const { return page_no_; }
  int GetIndexNo() const { return index_no_; }
  int GetKeySize() const { return key_size_; }
  TPageType GetPageType() const { return type_; }
  bool IsBranch() const { return type_ <= ptBranch; }
  bool IsLeaf() const { return type_ == ptLeaf || type_ == ptRootLeaf; }
  bool IsFree() const { return free_; }  // in its index's list of free pages
  int GetPrevPage() const { return prev_; }
  int GetNextPage() const { return next_; }
  int GetEntryCount() const { return count_; }

  void SetPageType(TPageType type);  // ptData: the data bytes become zero
  void SetPrevPage(int page_no);
  void SetNextPage(int page_no);

  // The bytes of a data page; null for any other page. ChangeData marks the page dirty.
  const std::uint8_t* GetData() const { return type_ == ptData ? entries_.get() : nullptr; }
  std::uint8_t* ChangeData();

  // GetKey expects 1..GetEntryCount(); elsewhere an entry outside it raises 8965.
  const std::uint8_t* GetKey(int entry) const { return Slot(entry); }
  int GetKeyPointer(int entry) const;       // on a branch the page below, on a leaf the record
  int GetKeySubtreeCount(int entry) const;  // 1 on a leaf; 0 where the index keeps no counts
  int GetCountBefore(int entry) const;      // keys under the entries before this one
  int GetTotalKeyCount() const { return GetCountBefore(count_ + 1); }
  void ChangeKeySubtreeCount(int entry, int change);  // nothing on a leaf, or where the index keeps no counts

  // Searches for the entry to take, from the root down (TIndexFile::FindLeaf does that). They set `entry` and add the
  // number of keys before it in this page to `position`. No entries at all: 8965.
  // On a branch all of them lead to the last entry that is not above the key, or the first. On a leaf ...

  // ... the last entry not above the key, or the first; true when it equals the key.
  bool FindKey(const TStorageCursor& cursor, const std::uint8_t* key, int& entry, int& position) const;
  // ... as FindKey; but with `nearest`, when none equals it, the first entry above the key, or the last.
  bool SearchKey(const TStorageCursor& cursor, const std::uint8_t* key, bool nearest, int& entry, int& position) const;
  // ... as SearchKey, except that an entry above `end_key` is not taken for the nearest.
  bool FindKeyInRange(const TStorageCursor& cursor, const std::uint8_t* key, bool nearest, const std::uint8_t* end_key,
                      int& entry, int& position) const;
  // ... the first entry not below the key, or the last.
  void FindFirstPos(const TStorageCursor& cursor, const std::uint8_t* key, int& entry, int& position) const;
  // ... the last entry not above the key, or the first.
  void FindLastPos(const TStorageCursor& cursor, const std::uint8_t* key, int& entry, int& position) const;
  void GetFirstEntryPos(int& entry, int& position) const;
  void GetLastEntryPos(int& entry, int& position) const;
  // The entry that holds the key number `wanted` of the index, or the last one. `position` is at first the number of
  // this page's first key.
  void FindPosition(int wanted, int& entry, int& position) const;

  // The entry where the key belongs: 0 (below all others) to GetEntryCount().
  int FindInsertPos(const TStorageCursor& cursor, const std::uint8_t* key) const;

  // How many records from this entry on lie side by side in the file; at most `limit`.
  int CountConsecutiveRecords(int limit, bool forward, int entry) const;

  // Sets the bits of the records from `entry` on whose keys are not above `end_key`, and moves `entry` behind them.
  // True: all of them to the end of the page, so that the next leaf may hold more.
  bool AddRangeToBitmap(const TStorageCursor& cursor, const std::uint8_t* end_key, int& entry,
                        TRecordsBitmap& bitmap) const;

  // Changes of the tree, from the leaf at the end of the cursor's path on. TIndexFile::AddKey and RemoveKey make the
  // path and call these; afterwards it no longer describes the tree.
  void InsertKey(TStorageCursor& cursor, const std::uint8_t* key, int subtree_count, int pointer);
  void DeleteKey(TStorageCursor& cursor);

  // The PageSize bytes in the file, unscrambled. Writing leaves the page dirty: it may still fail.
  void ReadFromBuffer(const std::uint8_t* buffer);
  void WriteToBuffer(std::uint8_t* buffer) const;

  int GetCapacity() const;                    // entries that fit; 0 for a compressed leaf, which counts bytes
  int GetUsedBytes() const { return used_; }  // by the entries of a compressed leaf

 private:
  friend class TCacheList<TPage>;
  friend class TIndexFile;
  friend class TIndexBuilder;

  struct TPlace {
    int Below;   // entries below the key
    bool Equal;  // the next one equals it
  };

  void Bind(TIndexFile& file, int page_no, int index_no, const TIndexDesc& desc);
  bool FitsIndex(const TIndexDesc& desc, int index_no) const;
  [[noreturn]] void RaiseCorrupt() const;

  bool IsCompressed() const { return IsLeaf() && compression_ != ecNone; }
  bool KeepsCounts() const { return IsBranch() && counts_keys_; }
  bool IsOverflow() const;

  // A slot: the key, its pointer (4), its subtree count (4), and of a compressed entry the number of leading bytes it
  // shares with the one before (1) and of zeros left out (1).
  int SlotSize() const { return key_size_ + 10; }
  std::uint8_t* Slot(int entry) const { return entries_.get() + static_cast<std::ptrdiff_t>(entry - 1) * SlotSize(); }
  int EntrySize(int entry) const;
  void CheckEntry(int entry) const;

  TPlace Locate(const TStorageCursor& cursor, const std::uint8_t* key) const;
  TPlace LocateBytes(const std::uint8_t* key, bool ascending) const;
  int Choose(TPlace place, int& position) const;
  void Take(int entry, int& position) const;
  const std::vector<int>& KeysBefore() const;

  void Change(int entries);
  void SetEntryCount(int count);
  void InsertEntry(int entry, const std::uint8_t* key, int subtree_count, int pointer);
  void RemoveEntry(int entry);
  void SetKey(int entry, const std::uint8_t* key);
  void SetKeySubtreeCount(int entry, int count);
  void CalcCompression(int entry);
  void CalcCompression();
  void MoveEntries(int first, int count, TPage& target, int behind);

  void CompressKeys(std::uint8_t* out) const;
  void DecompressKeys(const std::uint8_t* in, int count);

  TPin<TPage> ReadRelative(TStorageCursor& cursor, int page_no) const;
  void UpdateParentKey(TStorageCursor& cursor, const std::uint8_t* key);
  void SplitUnderParent(TStorageCursor& cursor);
  void Split(TStorageCursor& cursor, TPage& added, int kept);
  void ShrinkRoot(TStorageCursor& cursor);
  void JoinSibling(TStorageCursor& cursor);
  void RemoveEmptyLeaf(TStorageCursor& cursor);
  void Unchain(TStorageCursor& cursor);

  TIndexFile* file_ = nullptr;
  std::shared_ptr<std::uint8_t[]> entries_;  // slots, or the bytes of a data page
  int capacity_ = 0;                         // of it, in bytes
  int count_ = 0;
  int used_ = 0;
  int page_no_ = 0, index_no_ = 0;
  int prev_ = 0, next_ = 0;
  int key_size_ = 0;
  TPageType type_ = ptRootBranch;
  EIndexCompression compression_ = ecNone;
  bool unique_ = false, counts_keys_ = false, free_ = false;
  mutable std::vector<int> keys_before_;  // of a branch, by entry - 1; empty until somebody asks
};

using TPagePin = TPin<TPage>;
