#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "db/storage/index_file.h"

// Builds a whole index at once: the keys come in any order, are sorted, and fill the pages from left to right. Every
// page is touched once and ends full; for keys in no order that takes half the time of AddKey for each.
//
//   TIndexBuilder builder(file, cursor);   // the empty index that the cursor reads
//   for each record: builder.Add(key, record_no);
//   builder.Finish();
//
// Records come in ascending order. Where keys must differ (a unique index, "Sys Deleted" and "Sys Text"), the first
// record with a key gets it and the others are left out: GetDuplicates names them. Whoever can't have any of them frees
// the pages again (TIndexFile::FreeIndexPages).
class TIndexBuilder {
 public:
  TIndexBuilder(TIndexFile& file, TStorageCursor& cursor);

  void Add(const std::uint8_t* key, int record_no);
  void Finish();
  const std::vector<int>& GetDuplicates() const { return duplicates_; }

  // Keys in memory, in bytes. Beyond that, those at hand go into the index first.
  std::size_t MostBytes = 256 << 20;

 private:
  struct TKey {
    std::uint64_t Head;  // the key's first bytes as a number, where keys compare as bytes
    std::uint32_t Place;
  };
  struct TChild {
    int PageNo;
    int KeyCount;
  };

  const std::uint8_t* KeyAt(std::uint32_t place) const { return &keys_[place * KeyStep()]; }
  int RecordAt(std::uint32_t place) const;
  std::size_t KeyStep() const { return static_cast<std::size_t>(key_size_) + 4; }
  void Sort();
  void Flush();
  void FillLeaves();
  void FillBranches();
  void AddChild(const TPage& page);

  TIndexFile& file_;
  TStorageCursor& cursor_;
  const int key_size_;
  const bool distinct_;
  std::vector<std::uint8_t> keys_;  // each with its record number behind it
  std::vector<TKey> order_;
  std::vector<int> duplicates_;

  // The pages of the level that was filled last, with their first keys.
  std::vector<TChild> children_;
  std::vector<std::uint8_t> first_keys_;
};
