/*
 * Locks byte ranges of a file for users inside this process and against other processes. TryLock
 * first compares the request with the ranges held here, under one mutex, and then asks the system
 * where needed; the other methods build on it or undo it.
 */
#include "db/storage/abstract_file.h"

ESystemLock TAbstractFile::TryLock(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  std::lock_guard access(held_access_);
  bool known = false;  // to the system, from another reader of ours
  // A single byte that starts before the offset cannot reach it, so the search may begin here;
  // longer ranges are searched from the start.
  const auto first_byte = held_bytes_.lower_bound(offset);
  for (const THeldRanges* ranges : {&held_bytes_, &held_ranges_}) {
    auto at = ranges == &held_bytes_ ? first_byte : ranges->begin();
    for (; at != ranges->end() && at->first < offset + length; ++at) {
      const auto& [from, held] = *at;
      // Ranges that only touch do not collide: one from 10 with length 5 ends before 15.
      if (from + held.Length <= offset) continue;
      if (kind == rlExclusive || held.Kind == rlExclusive) return slHeldByOther;
      // Only readers get here. One held range must cover the whole request; two that cover it
      // together do not count.
      known = known || (from <= offset && from + held.Length >= offset + length);
    }
  }
  if (!known) {
    const ESystemLock result = SystemLock(kind, offset, length);
    if (result != slTaken) return result;
  }
  if (length == 1)
    held_bytes_.emplace_hint(first_byte, offset, THeldRange{kind, length});
  else
    held_ranges_.insert({offset, {kind, length}});
  return slTaken;
}

bool TAbstractFile::LockRange(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  return TryLock(kind, offset, length) == slTaken;
}

bool TAbstractFile::UnlockRange(std::int64_t offset, std::int64_t length) {
  std::lock_guard access(held_access_);
  THeldRanges& ranges = length == 1 ? held_bytes_ : held_ranges_;
  // Several ranges may start at one offset, so the length decides among them.
  const auto find = [&] {
    auto at = ranges.lower_bound(offset);
    while (at != ranges.end() && at->first == offset && at->second.Length != length) ++at;
    return at != ranges.end() && at->first == offset ? at : ranges.end();
  };
  const auto found = find();
  if (found == ranges.end()) return false;
  ranges.erase(found);
  if (find() == ranges.end()) SystemUnlock(offset, length);
  return true;
}

bool TAbstractFile::UnlockBytes(std::int64_t offset, std::int64_t count) {
  std::lock_guard access(held_access_);
  const auto first = held_bytes_.lower_bound(offset), end = held_bytes_.lower_bound(offset + count);
  // Exclusive bytes have one entry each, so bytes 100 to 102 must give exactly three entries.
  if (std::distance(first, end) != count) return false;
  held_bytes_.erase(first, end);
  SystemUnlock(offset, count);
  return true;
}

bool TAbstractFile::WaitForRange(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  ESystemLock result = slHeldByOther;
  // Any answer but slHeldByOther ends the waiting, also a failure.
  TryPatiently([&] { return (result = TryLock(kind, offset, length)) != slHeldByOther; });
  return result == slTaken;
}
