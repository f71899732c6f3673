/*
 * Counts, walks and combines sets of record numbers a 64-bit word at a time, and keeps used sets
 * for later callers. Record r is bit (r - 1) % 64 of word (r - 1) / 64. Counting and stepping rely
 * on the bits beyond the size being 0, so whatever could set one ends in ClearBeyondSize. A set
 * from NewRecordsBitmap finds its way back through its pointer's deleter, which empties it and
 * stores it under the pool's mutex.
 */
#include "db/storage/records_bitmap.h"

#include <bit>
#include <mutex>

namespace {

constexpr std::uint64_t AllBits = ~std::uint64_t{0};

// Where the processor counts the bits of a word by itself, let it.
#if defined(__x86_64__)
[[gnu::target_clones("popcnt", "default")]]
#endif
int CountWords(const std::uint64_t* words, std::size_t count) {
  int bits = 0;
  for (std::size_t i = 0; i < count; ++i) bits += std::popcount(words[i]);
  return bits;
}

}  // namespace

void TRecordsBitmap::SetSize(int records) {
  size_ = std::max(records, 0);
  words_.resize((static_cast<std::size_t>(size_) + 63) / 64);
  ClearBeyondSize();
}

void TRecordsBitmap::ClearBeyondSize() {
  // Size 70 leaves 6 records in the last word, and a shift by 58 keeps just those. Multiples of 64
  // have to be skipped: size 0 has no last word, and a shift by 64 is undefined.
  if (size_ % 64) words_.back() &= AllBits >> (64 - size_ % 64);
}

int TRecordsBitmap::CountBits() const { return CountWords(words_.data(), words_.size()); }

int TRecordsBitmap::CountBitsBefore(int record) const {
  if (record < 2) return 0;
  if (record > size_) return CountBits();
  // For record 67 the mask keeps the 2 lowest bits, records 65 and 66; the one full word before
  // them is counted below.
  const std::uint64_t before = Word(record) & ~(AllBits << Place(record));
  return CountWords(words_.data(), static_cast<std::size_t>(record - 1) / 64) + std::popcount(before);
}

bool TRecordsBitmap::StepForward(int& record, int count, int& position) const {
  if (count < 1) return true;
  const int next = std::max(record, 0) + 1;
  if (next > size_) return false;
  std::size_t at = static_cast<std::size_t>(next - 1) / 64;
  std::uint64_t word = words_[at] & AllBits << Place(next);
  for (;;) {
    if (word) {
      const int bits = count == 1 ? 1 : std::popcount(word);
      if (bits >= count) {
        // Drops the lowest record count - 1 times. With records 2, 3 and 5 and a count of 2,
        // record 2 goes and 3 is the lowest left.
        for (int i = 1; i < count; ++i) word &= word - 1;
        record = static_cast<int>(at * 64) + std::countr_zero(word) + 1;
        position += count;
        return true;
      }
      count -= bits;
      position += bits;
    }
    if (++at == words_.size()) return false;
    word = words_[at];
  }
}

bool TRecordsBitmap::StepBackward(int& record, int count, int& position) const {
  if (count < 1) return true;
  const int next = std::min(record - 1, size_);
  if (next < 1) return false;
  std::size_t at = static_cast<std::size_t>(next - 1) / 64;
  std::uint64_t word = words_[at] & AllBits >> (63 - Place(next));
  for (;;) {
    if (word) {
      const int bits = count == 1 ? 1 : std::popcount(word);
      if (bits >= count) {
        for (int i = 1; i < count; ++i) word &= ~std::bit_floor(word);
        record = static_cast<int>(at * 64) + 64 - std::countl_zero(word);
        position -= count;
        return true;
      }
      count -= bits;
      position -= bits;
    }
    // The index is unsigned, so it is compared with 0 before it is decremented.
    if (at-- == 0) return false;
    word = words_[at];
  }
}

void TRecordsBitmap::AndWith(const TRecordsBitmap& other) {
  const std::size_t both = std::min(words_.size(), other.words_.size());
  for (std::size_t i = 0; i < both; ++i) words_[i] &= other.words_[i];
  std::fill(words_.begin() + static_cast<std::ptrdiff_t>(both), words_.end(), 0);
}

void TRecordsBitmap::OrWith(const TRecordsBitmap& other) {
  const std::size_t both = std::min(words_.size(), other.words_.size());
  for (std::size_t i = 0; i < both; ++i) words_[i] |= other.words_[i];
  // A larger set may bring records beyond this size in the last word that both have.
  ClearBeyondSize();
}

void TRecordsBitmap::Invert() {
  for (std::uint64_t& word : words_) word = ~word;
  ClearBeyondSize();
}

void TRecordsBitmap::SetAll() {
  std::fill(words_.begin(), words_.end(), AllBits);
  ClearBeyondSize();
}

// --- The pool ----------------------------------------------------------------------------------------------

namespace {

struct TRecordsBitmapStack {
  static constexpr std::size_t Most = 64;

  // With the room reserved, push_back never allocates, and so can't throw inside the noexcept
  // DisposeRecordsBitmap.
  TRecordsBitmapStack() { Idle.reserve(Most); }

  std::mutex Mutex;
  std::vector<std::unique_ptr<TRecordsBitmap>> Idle;
};

// Never given back, since tables may still close when the program ends.
TRecordsBitmapStack& Pool() {
  static auto& pool = *new TRecordsBitmapStack;
  return pool;
}

}  // namespace

TPooledBitmap NewRecordsBitmap() {
  TRecordsBitmapStack& pool = Pool();
  {
    const std::lock_guard lock(pool.Mutex);
    if (!pool.Idle.empty()) {
      TPooledBitmap bitmap(pool.Idle.back().release());
      pool.Idle.pop_back();
      return bitmap;
    }
  }
  return TPooledBitmap(new TRecordsBitmap);
}

void DisposeRecordsBitmap(TRecordsBitmap* bitmap) noexcept {
  std::unique_ptr<TRecordsBitmap> owned(bitmap);
  if (!owned) return;
  owned->SetSize(0);  // keeps its memory
  TRecordsBitmapStack& pool = Pool();
  const std::lock_guard lock(pool.Mutex);
  // A set too many stays in `owned`, which was declared before the lock and so is freed after the
  // mutex is released.
  if (pool.Idle.size() < pool.Most) pool.Idle.push_back(std::move(owned));
}
