/*
 * Keeps the entries of one index page as fixed-size slots in memory and converts them to and from
 * the packed page bytes of the file. Bind must come first, because it sets the key size and
 * compression that slot addresses and both conversions depend on. Edits of entries go through
 * Change, which unshares the buffer, marks the page dirty and drops the cached key sums; on a
 * compressed leaf CalcCompression then keeps used_ in step. Searches find a place with Locate, and
 * Take adds up the keys passed on the way down. An edit may leave more entries than fit the file,
 * so IsOverflow has to be false before WriteToBuffer.
 */
#include "db/storage/index_page.h"

#include <algorithm>
#include <limits>

#include "db/storage/index_file.h"
#include "db/storage/records_bitmap.h"
#include "db/values/bytes.h"
#include "db/values/key_encoding.h"

namespace {

constexpr int PointerOffset = 0, CountOffset = 4, PrefixOffset = 8, ZerosOffset = 9;  // in a slot, behind the key
// Caps a shared prefix or a run of zeros, so that either length fits the single byte it has in the
// slot and in the file.
constexpr int MostInByte = 254;
constexpr int IdentitySize = 4;  // ends every key of an index that is not unique

// The first 8 bytes of a key as a number that compares like them; of a shorter key the rest is 0.
class TKeyHead {
 public:
  // A 6-byte key leaves 2 bytes unused, so 16 bits are shifted out of what OfSlot loads; keys of 8
  // bytes or more shift nothing.
  explicit TKeyHead(int key_size) : unused_bits_(std::max(0, 8 - key_size) * 8) {}
  std::uint64_t OfSlot(const std::uint8_t* slot) const {  // slots are longer than 8 bytes
    return __builtin_bswap64(Load<std::uint64_t>(slot)) >> unused_bits_;
  }
  std::uint64_t OfKey(const std::uint8_t* key) const {
    // A caller's key may be shorter than 8 bytes with nothing readable behind it, so it is
    // gathered byte by byte. The result equals OfSlot's: bytes 01 02 03 give 0x010203 either way.
    if (unused_bits_ == 0) return OfSlot(key);
    std::uint64_t head = 0;
    for (int i = 0; i < 8 - unused_bits_ / 8; ++i) head = head << 8 | key[i];
    return head;
  }

 private:
  int unused_bits_;
};

// The first `size` bytes of each slot, one behind the other. Most are so short that two moves do, without a call.
void CopyEntries(std::uint8_t* out, const std::uint8_t* slot, int count, int size, int slot_size) {
  for (; count > 0; --count, out += size, slot += slot_size) {
    // From 8 to 32 bytes two fixed-size moves overlap in the middle. For size 12 they copy bytes
    // 0-7 and 4-11, writing 4-7 twice with the same values.
    if (size < 8 || size > 32) {
      std::memcpy(out, slot, static_cast<std::size_t>(size));
    } else if (size > 16) {
      std::memcpy(out, slot, 16);
      std::memcpy(out + size - 16, slot + size - 16, 16);
    } else {
      std::memcpy(out, slot, 8);
      std::memcpy(out + size - 8, slot + size - 8, 8);
    }
  }
}

}  // namespace

void TPage::RaiseCorrupt() const { file_->RaiseCorrupt(index_no_); }

void TPage::Assign(const TPage& source) {
  file_ = source.file_;
  // Only the pointer is copied. The raised use count makes Change give whichever page is altered
  // first a buffer of its own.
  entries_ = source.entries_;
  capacity_ = source.capacity_;
  count_ = source.count_;
  used_ = source.used_;
  page_no_ = source.page_no_;
  index_no_ = source.index_no_;
  prev_ = source.prev_;
  next_ = source.next_;
  key_size_ = source.key_size_;
  type_ = source.type_;
  compression_ = source.compression_;
  unique_ = source.unique_;
  counts_keys_ = source.counts_keys_;
  free_ = source.free_;
  keys_before_.clear();
}

void TPage::Clear() {
  type_ = ptRootBranch;
  count_ = used_ = prev_ = next_ = 0;
  free_ = false;
  keys_before_.clear();
}

void TPage::Bind(TIndexFile& file, int page_no, int index_no, const TIndexDesc& desc) {
  // File and index number are set before the descriptor is checked, because RaiseCorrupt needs
  // both.
  file_ = &file;
  page_no_ = page_no;
  index_no_ = index_no;
  if (desc.KeySize < 2 || desc.KeySize > KeyBufferSize || desc.Compression > ecFull) RaiseCorrupt();
  key_size_ = desc.KeySize;
  compression_ = desc.Compression;
  unique_ = desc.Unique;
  counts_keys_ = !desc.NoKeyCounts && index_no != TextIndex;
}

bool TPage::FitsIndex(const TIndexDesc& desc, int index_no) const {
  return key_size_ == desc.KeySize && compression_ == desc.Compression && unique_ == desc.Unique &&
         counts_keys_ == (!desc.NoKeyCounts && index_no != TextIndex);
}

// --- Entries -------------------------------------------------------------------------------------------------------

void TPage::CheckEntry(int entry) const {
  if (entry < 1 || entry > count_) RaiseCorrupt();
}

// Makes the entries this page's own, with room for so many, and the page dirty.
void TPage::Change(int entries) {
  MarkDirty();
  keys_before_.clear();
  const int needed = type_ == ptData ? PageSize : entries * SlotSize();
  if (needed <= capacity_ && entries_.use_count() == 1) return;
  // Slots hold keys in full, so a compressed leaf can need much more than a page. Sizes round up
  // to 1024: 5000 bytes needed become 5120. The minimum of PageSize lets a data page use any
  // buffer allocated here.
  const int capacity = std::max(PageSize, (needed + 1023) / 1024 * 1024);
  auto own = std::make_shared_for_overwrite<std::uint8_t[]>(static_cast<std::size_t>(capacity));
  const int kept = type_ == ptData ? std::min(capacity_, PageSize) : std::min(count_, entries) * SlotSize();
  if (kept > 0) std::memcpy(own.get(), entries_.get(), static_cast<std::size_t>(kept));
  entries_ = std::move(own);
  capacity_ = capacity;
}

void TPage::SetPageType(TPageType type) {
  if (type == type_) return;
  // Raw data bytes and slots cannot be read as each other, so nothing is carried across. A change
  // between branch and leaf types keeps the entries.
  if (type == ptData || type_ == ptData) count_ = used_ = 0;
  type_ = type;
  // type_ is already the new one here, because Change derives the size it needs from it.
  Change(count_);
  if (type == ptData) std::memset(entries_.get(), 0, PageSize);
}

void TPage::SetPrevPage(int page_no) {
  if (prev_ == page_no) return;
  prev_ = page_no;
  MarkDirty();
}

void TPage::SetNextPage(int page_no) {
  if (next_ == page_no) return;
  next_ = page_no;
  MarkDirty();
}

std::uint8_t* TPage::ChangeData() {
  if (type_ != ptData) return nullptr;
  Change(0);
  return entries_.get();
}

int TPage::GetKeyPointer(int entry) const {
  if (count_ == 0) return 0;
  CheckEntry(entry);
  return Load<std::int32_t>(Slot(entry) + key_size_ + PointerOffset);
}

// A leaf entry stands for one key, so callers can add up the counts of any page in the same way.
int TPage::GetKeySubtreeCount(int entry) const {
  if (!IsBranch()) return 1;
  if (!counts_keys_ || count_ == 0) return 0;
  CheckEntry(entry);
  return Load<std::int32_t>(Slot(entry) + key_size_ + CountOffset);
}

void TPage::SetKeySubtreeCount(int entry, int count) {
  // Passed on as a difference, so that the cached sums are adjusted rather than lost.
  if (KeepsCounts()) ChangeKeySubtreeCount(entry, count - GetKeySubtreeCount(entry));
}

void TPage::ChangeKeySubtreeCount(int entry, int change) {
  if (!KeepsCounts()) return;
  CheckEntry(entry);
  const std::int64_t count = std::int64_t{GetKeySubtreeCount(entry)} + change;
  if (count < 0 || count > std::numeric_limits<std::int32_t>::max()) RaiseCorrupt();
  // The sums are moved out first because Change clears keys_before_.
  std::vector<int> before;  // one more key in a page is no reason to add up all counts anew
  before.swap(keys_before_);
  Change(count_);
  Store<std::int32_t>(Slot(entry) + key_size_ + CountOffset, static_cast<std::int32_t>(count));
  // If the new total would not fit an int, the sums stay empty, and the next KeysBefore adds up
  // again and raises.
  if (before.empty() || change > std::numeric_limits<int>::max() - before.back()) return;
  // Element i holds the keys under entries 1 to i, so those from `entry` on shift. With counts 5,
  // 7, 4 the sums are 0, 5, 12, 16; one more key under entry 2 makes them 0, 5, 13, 17.
  for (std::size_t i = static_cast<std::size_t>(entry); i < before.size(); ++i) before[i] += change;
  keys_before_.swap(before);
}

// Replaces the key bytes only. Prefix, zeros and used_ are not recalculated here, which matters on
// a compressed leaf.
void TPage::SetKey(int entry, const std::uint8_t* key) {
  CheckEntry(entry);
  Change(count_);
  std::memcpy(Slot(entry), key, static_cast<std::size_t>(key_size_));
}

void TPage::SetEntryCount(int count) {
  Change(count);
  count_ = count;
}

// `entry` may be one past the last, which appends. The key must not point into this page, whose
// slots may move before it is copied.
void TPage::InsertEntry(int entry, const std::uint8_t* key, int subtree_count, int pointer) {
  if (entry < 1 || entry > count_ + 1) RaiseCorrupt();
  SetEntryCount(count_ + 1);
  std::uint8_t* slot = Slot(entry);
  // count_ has already grown. Inserting at 3 among 5 entries gives 6 - 3 = 3 slots to move, the
  // old entries 3 to 5.
  std::memmove(slot + SlotSize(), slot, static_cast<std::size_t>((count_ - entry) * SlotSize()));
  std::memcpy(slot, key, static_cast<std::size_t>(key_size_));
  Store<std::int32_t>(slot + key_size_ + PointerOffset, pointer);
  Store<std::int32_t>(slot + key_size_ + CountOffset, subtree_count);
  // With both lengths 0 EntrySize gives the uncompressed size. That is added to used_ first,
  // because CalcCompression starts by subtracting the stored size.
  slot[key_size_ + PrefixOffset] = slot[key_size_ + ZerosOffset] = 0;
  if (!IsCompressed()) return;
  used_ += EntrySize(entry);
  CalcCompression(entry);
  // The following entry now has a different predecessor, so its shared prefix may have changed.
  if (entry < count_) CalcCompression(entry + 1);
}

void TPage::RemoveEntry(int entry) {
  CheckEntry(entry);
  Change(count_);
  // Has to be read before the move overwrites the slot.
  if (IsCompressed()) used_ -= EntrySize(entry);
  std::memmove(Slot(entry), Slot(entry + 1), static_cast<std::size_t>((count_ - entry) * SlotSize()));
  --count_;
  // The entry that moved up is now compared with another predecessor; after removing the last
  // entry there is none to adjust.
  if (IsCompressed() && entry <= count_) CalcCompression(entry);
}

// Puts them behind an entry of another page, or behind none.
void TPage::MoveEntries(int first, int count, TPage& target, int behind) {
  // `target` must be another page with the same slot size. Its slot address is taken after
  // SetEntryCount, which may replace its buffer.
  if (count <= 0) return;
  const int before = target.count_;
  target.SetEntryCount(before + count);
  std::uint8_t* to = target.Slot(behind + 1);
  const auto size = static_cast<std::size_t>(count * SlotSize());
  std::memmove(to + size, to, static_cast<std::size_t>((before - behind) * SlotSize()));
  std::memcpy(to, Slot(first), size);
  Change(count_);
  // Closes the gap: taking entries 4 to 6 out of 10 moves 10 - 4 - 3 + 1 = 4 slots, the old 7 to
  // 10, down to 4.
  std::memmove(Slot(first), Slot(first + count), static_cast<std::size_t>((count_ - first - count + 1) * SlotSize()));
  count_ -= count;
  // Prefixes change at every seam in both pages, so the sizes are worked out afresh.
  CalcCompression();
  target.CalcCompression();
}

const std::vector<int>& TPage::KeysBefore() const {
  // Even a page without entries yields one element, the leading 0, so an empty vector can only
  // mean that the sums are not calculated. The reference holds until the page next changes.
  if (!keys_before_.empty()) return keys_before_;
  std::vector<int> before(static_cast<std::size_t>(count_) + 1);
  std::int64_t total = 0;
  for (int entry = 1; entry <= count_; ++entry) {
    const int count = GetKeySubtreeCount(entry);
    total += count;
    if (count < 0 || total > std::numeric_limits<int>::max()) RaiseCorrupt();
    before[static_cast<std::size_t>(entry)] = static_cast<int>(total);
  }
  return keys_before_ = std::move(before);
}

int TPage::GetCountBefore(int entry) const {
  if (count_ == 0) return 0;
  // One past the last entry is allowed and gives the total of the page.
  if (entry < 1 || entry > count_ + 1) RaiseCorrupt();
  return IsBranch() ? KeysBefore()[static_cast<std::size_t>(entry - 1)] : entry - 1;
}

// --- Searches ------------------------------------------------------------------------------------------------------

TPage::TPlace TPage::Locate(const TStorageCursor& cursor, const std::uint8_t* key) const {
  if (count_ == 0) RaiseCorrupt();
  int low = 0, high = count_;  // entries below the key, and those that may be
  // A nonzero order means that keys compare as plain bytes, ascending when positive and descending
  // when negative; otherwise the cursor has to compare them.
  if (const int order = cursor.KeyByteOrder(); order != 0) return LocateBytes(key, order > 0);
  while (low < high) {
    // `middle` counts from 0 and slots from 1. Entries up to `low` are below the key and those
    // after `high` above it, so when both meet, `low` is the number of entries below.
    const int middle = (low + high) / 2;
    const int order = cursor.CompareKeys(Slot(middle + 1), key, key_size_);
    if (order == 0) return {middle, true};
    if (order < 0)
      low = middle + 1;
    else
      high = middle;
  }
  return {low, false};
}

// The first 8 bytes tell most keys apart. Numbers of records, days and visits lie evenly between the first and the last
// key of a page: so the search looks first where the key would then be, next to it, and then halves what is left.
TPage::TPlace TPage::LocateBytes(const std::uint8_t* key, bool ascending) const {
  const TKeyHead heads(key_size_);
  const std::uint64_t wanted = heads.OfKey(key);
  int low = 0, high = count_, middle = count_ / 2, beside = 0;
  if (count_ > 16) {
    const auto first = static_cast<double>(heads.OfSlot(Slot(1)));
    const auto last = static_cast<double>(heads.OfSlot(Slot(count_)));
    // With 101 entries, heads from 1000 to 2000 and 1300 wanted, the share is 0.3 and the first
    // probe is at 30. In a descending index both differences are negative and the share comes out
    // the same. If first and last heads are equal, the division gives infinity or NaN; NaN fails
    // both tests and leaves the probe in the middle.
    const double share = (static_cast<double>(wanted) - first) / (last - first);
    if (share > 0 && share < 1) {
      middle = static_cast<int>(share * (count_ - 1));
      beside = 4;
    } else if (share >= 1) {  // new records mostly come behind all others
      middle = count_ - 1;
    }
  }
  while (low < high) {
    const std::uint8_t* at = Slot(middle + 1);
    const std::uint64_t head = heads.OfSlot(at);
    bool before = (head < wanted) == ascending;
    if (head == wanted) {
      // Equal heads settle keys of up to 8 bytes; longer ones are decided by the bytes behind.
      const int tail = key_size_ > 8 ? std::memcmp(at + 8, key + 8, static_cast<std::size_t>(key_size_ - 8)) : 0;
      if (tail == 0) return {middle, true};
      before = (tail < 0) == ascending;
    }
    low = before ? middle + 1 : low;
    high = before ? high : middle;
    // After a guessed probe the next one lies 4 further on, kept inside what is left: from 30 it
    // goes to 35 if that entry was below the key, else to 26. Clearing `beside` makes all later
    // probes halve, so a bad guess costs little.
    middle = beside == 0 ? (low + high) / 2 : before ? std::min(low + beside, high - 1) : std::max(high - beside, low);
    beside = 0;
  }
  return {low, false};
}

void TPage::Take(int entry, int& position) const {
  const int before = GetCountBefore(entry);
  // Counts come from the file, so the sum is checked before it can overflow.
  if (position > std::numeric_limits<int>::max() - before) RaiseCorrupt();
  position += before;
}

// The last entry that is not above the key, or the first.
int TPage::Choose(TPlace place, int& position) const {
  // With 5 entries below the key this gives 6 if the next one equals it and 5 if not. A key below
  // all entries gives 1, so that a descent still has a page to follow.
  const int entry = std::max(1, place.Below + place.Equal);
  Take(entry, position);
  return entry;
}

bool TPage::FindKey(const TStorageCursor& cursor, const std::uint8_t* key, int& entry, int& position) const {
  const TPlace place = Locate(cursor, key);
  entry = Choose(place, position);
  // An equal key on a branch is only the first key of a page below, so it does not count as found.
  return place.Equal && IsLeaf();
}

bool TPage::SearchKey(const TStorageCursor& cursor, const std::uint8_t* key, bool nearest, int& entry,
                      int& position) const {
  const TPlace place = Locate(cursor, key);
  if (nearest && IsLeaf() && !place.Equal) {
    // When all entries are below the key there is no next one in this page, and the last is taken.
    entry = std::min(place.Below + 1, count_);
    Take(entry, position);
  } else {
    entry = Choose(place, position);
  }
  return place.Equal && IsLeaf();
}

bool TPage::FindKeyInRange(const TStorageCursor& cursor, const std::uint8_t* key, bool nearest,
                           const std::uint8_t* end_key, int& entry, int& position) const {
  const TPlace place = Locate(cursor, key);
  const int above = place.Below + 1;
  // With keys 10, 20, 30 and a search for 15, an end key of 20 gives entry 2, while an end key of
  // 18 falls back to entry 1.
  if (nearest && IsLeaf() && !place.Equal && above <= count_ &&
      cursor.CompareKeys(Slot(above), end_key, key_size_) <= 0) {
    entry = above;
    Take(entry, position);
  } else {
    entry = Choose(place, position);
  }
  return place.Equal && IsLeaf();
}

void TPage::FindFirstPos(const TStorageCursor& cursor, const std::uint8_t* key, int& entry, int& position) const {
  SearchKey(cursor, key, true, entry, position);
}

void TPage::FindLastPos(const TStorageCursor& cursor, const std::uint8_t* key, int& entry, int& position) const {
  entry = Choose(Locate(cursor, key), position);
}

void TPage::GetFirstEntryPos(int& entry, int&) const {
  if (count_ == 0) RaiseCorrupt();
  // No keys lie before the first entry, so the position stays as it is.
  entry = 1;
}

void TPage::GetLastEntryPos(int& entry, int& position) const {
  if (count_ == 0) RaiseCorrupt();
  entry = count_;
  Take(entry, position);
}

void TPage::FindPosition(int wanted, int& entry, int& position) const {
  if (count_ == 0) RaiseCorrupt();
  // Widened to 64 bits so the difference cannot overflow; a wanted number before this page leads
  // to its first key.
  const std::int64_t offset = std::max<std::int64_t>(0, std::int64_t{wanted} - position);  // keys to pass
  if (IsBranch()) {
    const std::vector<int>& before = KeysBefore();
    // Finds the first entry whose running sum exceeds the offset. With sums 0, 5, 12, 16 an offset
    // of 6 gives entry 2, and 12 gives entry 3. The last sum is left out of the search, so offsets
    // beyond the page end at the last entry.
    entry = static_cast<int>(std::upper_bound(before.begin() + 1, before.end() - 1, offset) - before.begin());
  } else {
    entry = static_cast<int>(std::min<std::int64_t>(offset + 1, count_));
  }
  Take(entry, position);
}

int TPage::FindInsertPos(const TStorageCursor& cursor, const std::uint8_t* key) const {
  const TPlace place = Locate(cursor, key);
  return place.Below + place.Equal;
}

int TPage::CountConsecutiveRecords(int limit, bool forward, int entry) const {
  CheckEntry(entry);
  const int step = forward ? 1 : -1;
  // 64 bits keep first + count * step from overflowing at extreme record numbers.
  const std::int64_t first = GetKeyPointer(entry);
  // The starting entry always counts, so the result is 1 even for a smaller limit. Records 7, 8,
  // 9, 12 give 3 forward from entry 1 and also 3 backward from entry 3.
  int count = 1;
  while (count < limit) {
    const int next = entry + count * step;
    if (next < 1 || next > count_ || GetKeyPointer(next) != first + count * step) break;
    ++count;
  }
  return count;
}

bool TPage::AddRangeToBitmap(const TStorageCursor& cursor, const std::uint8_t* end_key, int& entry,
                             TRecordsBitmap& bitmap) const {
  if (entry < 1 || !IsLeaf()) RaiseCorrupt();
  const int last = FindInsertPos(cursor, end_key);
  // If `entry` is already behind `last`, no bit is set and `entry` stays. A record number the
  // bitmap does not accept is treated as damage.
  for (; entry <= last; ++entry)
    if (!bitmap.SetBit(GetKeyPointer(entry))) RaiseCorrupt();
  return last == count_;
}

// --- The page in the file ------------------------------------------------------------------------------------------
//
// Header: type (1), entry count (2), previous page (4), next page (4), used bytes (2; 0 except on a compressed leaf).
// Then the entries, one behind the other:
//
//   branch             key, page below (4), keys under it (4; not where the index keeps no counts)
//   leaf, ecNone       key, record (4)
//   leaf, ecDupByte    P, key without its first P bytes, record
//   leaf, ecTrailByte  T, key without its last T bytes, record
//   leaf, ecFull       P, T, key without either, record
//
// P bytes are those of the key before, T bytes are zeros. Where the index is not unique, the zeros stand before the
// last four bytes of the key; there are none when P leaves less than five.

int TPage::GetCapacity() const {
  // With a 20-byte key a branch with counts holds 4083 / 28 = 145 entries and an uncompressed leaf
  // 4083 / 24 = 170.
  if (IsBranch()) return PageDataSize / (key_size_ + (counts_keys_ ? 8 : 4));
  return IsCompressed() ? 0 : PageDataSize / (key_size_ + 4);
}

bool TPage::IsOverflow() const { return IsCompressed() ? used_ > PageDataSize : count_ > GetCapacity(); }

// Bytes the entry takes in the file: the key bytes kept, 4 for the record and one for each length
// stored. A 20-byte key with prefix 12 and 3 zeros under ecFull takes 20 - 12 - 3 + 6 = 11.
int TPage::EntrySize(int entry) const {
  const std::uint8_t* more = Slot(entry) + key_size_;
  return key_size_ - more[PrefixOffset] - more[ZerosOffset] + (compression_ == ecFull ? 6 : 5);
}

// Expects used_ to include the entry at its stored lengths, and the entry before it to be in place
// already.
void TPage::CalcCompression(int entry) {
  used_ -= EntrySize(entry);
  std::uint8_t* key = Slot(entry);
  int prefix = 0, zeros = 0;
  if (compression_ != ecTrailByte && entry > 1)
    prefix = CountSharedPrefix(key, Slot(entry - 1), std::min(key_size_, MostInByte));
  if (compression_ != ecDupByte) {
    const int tail = unique_ ? 0 : IdentitySize;
    // Zeros may use only what prefix and identity leave, so the parts never overlap. With a
    // 20-byte key, prefix 12 and an identity of 4, at most 4 zeros are counted, backwards from
    // byte 15.
    const int most = key_size_ - prefix - tail;
    if (most > 0) zeros = CountTrailingZeros(key + key_size_ - tail - 1, std::min(most, MostInByte));
  }
  key[key_size_ + PrefixOffset] = static_cast<std::uint8_t>(prefix);
  key[key_size_ + ZerosOffset] = static_cast<std::uint8_t>(zeros);
  used_ += EntrySize(entry);
}

void TPage::CalcCompression() {
  used_ = 0;
  if (!IsCompressed()) return;
  for (int entry = 1; entry <= count_; ++entry) {
    // Adds the stored size that CalcCompression is about to subtract, so old lengths cancel out.
    used_ += EntrySize(entry);
    CalcCompression(entry);
  }
}

void TPage::CompressKeys(std::uint8_t* out) const {
  // `out` has room for PageDataSize bytes only.
  if (IsOverflow()) RaiseCorrupt();
  // In a slot the pointer and then the count follow the key directly, in file order, so one copy
  // per entry is enough.
  if (!IsCompressed()) return CopyEntries(out, Slot(1), count_, key_size_ + (KeepsCounts() ? 8 : 4), SlotSize());
  const auto copy = [&out](const std::uint8_t* from, int size) {
    std::memcpy(out, from, static_cast<std::size_t>(size));
    out += size;
  };
  for (int entry = 1; entry <= count_; ++entry) {
    const std::uint8_t* key = Slot(entry);
    const std::uint8_t* more = key + key_size_;
    const int prefix = more[PrefixOffset], zeros = more[ZerosOffset];
    if (compression_ != ecTrailByte) *out++ = static_cast<std::uint8_t>(prefix);
    if (compression_ != ecDupByte) *out++ = static_cast<std::uint8_t>(zeros);
    // Without zeros there is no gap before the identity, and the key is copied in one piece.
    const int tail = unique_ || zeros == 0 ? 0 : IdentitySize;
    copy(key + prefix, key_size_ - prefix - zeros - tail);
    // Identity and record lie next to each other in the slot. For the 11-byte entry in the example
    // at EntrySize this writes 8 bytes, after 2 lengths and 1 key byte.
    copy(more - tail, tail + 4);
  }
}

void TPage::DecompressKeys(const std::uint8_t* in, int count) {
  const std::uint8_t* const end = in + PageDataSize;
  // A compressed entry takes at least 5 bytes, one length and the record, so a page holds at most
  // 4083 / 5 = 816. The check comes before room is made for them.
  if (count > (IsCompressed() ? PageDataSize / 5 : GetCapacity())) RaiseCorrupt();
  // With no old entries Change has nothing to carry over.
  count_ = 0;
  SetEntryCount(count);
  const auto copy = [&](std::uint8_t* to, int size) {
    // Every read from the page passes here, so wrong lengths cannot lead beyond its end.
    if (size < 0 || size > end - in) RaiseCorrupt();
    std::memcpy(to, in, static_cast<std::size_t>(size));
    in += size;
  };
  const auto number = [&] {
    std::uint8_t value = 0;
    copy(&value, 1);
    return value;
  };
  for (int entry = 1; entry <= count; ++entry) {
    std::uint8_t* key = Slot(entry);
    std::uint8_t* more = key + key_size_;
    std::memset(more, 0, 10);
    if (!IsCompressed()) {
      copy(key, key_size_ + (KeepsCounts() ? 8 : 4));
      if (GetKeySubtreeCount(entry) < 0) RaiseCorrupt();
      continue;
    }
    int prefix = compression_ == ecTrailByte ? 0 : number();
    // The first entry has no predecessor to copy from; its prefix byte is read but not used.
    if (entry == 1) prefix = 0;
    const int zeros = compression_ == ecDupByte ? 0 : number();
    const int tail = unique_ || zeros == 0 ? 0 : IdentitySize;
    const int left = key_size_ - prefix - tail;
    // Lengths that together exceed the key would make the copies below leave the slot. For key
    // size 20, prefix 12, identity 4 and 3 zeros, `left` is 4, so one byte is read and 3 are
    // filled with zeros.
    if (left < zeros) RaiseCorrupt();
    if (prefix > 0) std::memcpy(key, Slot(entry - 1), static_cast<std::size_t>(prefix));
    copy(key + prefix, left - zeros);
    std::memset(more - tail - zeros, 0, static_cast<std::size_t>(zeros));
    copy(more - tail, tail + 4);
    more[PrefixOffset] = static_cast<std::uint8_t>(prefix);
    more[ZerosOffset] = static_cast<std::uint8_t>(zeros);
    // Builds on the 0 that Clear set; the used bytes in the header are not read.
    used_ += EntrySize(entry);
  }
}

void TPage::ReadFromBuffer(const std::uint8_t* buffer) {
  Clear();
  if (buffer[0] > ptData) RaiseCorrupt();
  type_ = static_cast<TPageType>(buffer[0]);
  prev_ = Load<std::int32_t>(buffer + 3);
  next_ = Load<std::int32_t>(buffer + 7);
  const int count = Load<std::int16_t>(buffer + 1);
  if (type_ == ptData) {
    // type_ is set by now, so Change provides a full page whatever the entry count.
    Change(0);
    std::memset(entries_.get(), 0, PageSize);
    std::memcpy(entries_.get(), buffer + PageHeaderSize, PageDataSize);
  } else if (count == 0) {
    free_ = true;
  } else if (count < 0) {
    RaiseCorrupt();
  } else {
    DecompressKeys(buffer + PageHeaderSize, count);
  }
}

void TPage::WriteToBuffer(std::uint8_t* buffer) const {
  // Bytes behind the last entry are written as zeros instead of whatever the buffer held.
  std::memset(buffer, 0, PageSize);
  buffer[0] = type_;
  Store<std::int16_t>(buffer + 1, static_cast<std::int16_t>(count_));
  Store<std::int32_t>(buffer + 3, prev_);
  Store<std::int32_t>(buffer + 7, next_);
  Store<std::uint16_t>(buffer + 11, static_cast<std::uint16_t>(used_));
  if (type_ == ptData)
    std::memcpy(buffer + PageHeaderSize, entries_.get(), PageDataSize);
  else
    CompressKeys(buffer + PageHeaderSize);
}
