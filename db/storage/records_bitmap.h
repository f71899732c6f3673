#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

// A set of records: one bit a record number, from 1 to Size. Numbers outside it are never in the set.
class TRecordsBitmap {
 public:
  int Size() const { return size_; }

  // Records that come to it are not in the set, those beyond a smaller size leave it.
  void SetSize(int records);

  bool GetBit(int record) const { return Has(record) && (Word(record) >> Place(record) & 1); }

  // False for a record outside the set's size, which a damaged index page may name: nothing has changed.
  bool SetBit(int record) {
    if (!Has(record)) return false;
    Word(record) |= std::uint64_t{1} << Place(record);
    return true;
  }
  void ClearBit(int record) {
    if (Has(record)) Word(record) &= ~(std::uint64_t{1} << Place(record));
  }

  // One step for every 64 records.
  int CountBits() const;
  int CountBitsBefore(int record) const;

  // Go to the `count`th record of the set behind or before `record`, and move `position`, its place among them, along.
  // False when there are not that many: both are then without meaning. Record 0 stands before the first one, Size + 1
  // behind the last.
  bool StepForward(int& record, int count, int& position) const;
  bool StepBackward(int& record, int count, int& position) const;

  // Records that the other set is too small for are not in it.
  void AndWith(const TRecordsBitmap& other);
  void OrWith(const TRecordsBitmap& other);
  void Invert();
  void ClearAll() { std::fill(words_.begin(), words_.end(), 0); }
  void SetAll();
  void Assign(const TRecordsBitmap& other) { *this = other; }

 private:
  bool Has(int record) const { return record > 0 && record <= size_; }
  static int Place(int record) { return (record - 1) & 63; }
  std::uint64_t& Word(int record) { return words_[static_cast<std::size_t>(record - 1) / 64]; }
  std::uint64_t Word(int record) const { return words_[static_cast<std::size_t>(record - 1) / 64]; }
  void ClearBeyondSize();

  // Bits beyond size_ are always 0.
  std::vector<std::uint64_t> words_;
  int size_ = 0;
};

// Short-lived sets come from a pool that all threads share, empty and of size 0, and go back to it by themselves.
void DisposeRecordsBitmap(TRecordsBitmap* bitmap) noexcept;
struct TBackToPool {
  void operator()(TRecordsBitmap* bitmap) const noexcept { DisposeRecordsBitmap(bitmap); }
};
using TPooledBitmap = std::unique_ptr<TRecordsBitmap, TBackToPool>;
TPooledBitmap NewRecordsBitmap();
