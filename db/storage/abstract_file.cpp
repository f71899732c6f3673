#include "db/storage/abstract_file.h"

#include <algorithm>

ESystemLock TAbstractFile::TryLock(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  std::lock_guard access(held_access_);
  bool known = false;  // to the system, from another reader of ours
  for (const auto& held : held_) {
    if (held.offset >= offset + length || held.offset + held.length <= offset) continue;
    if (kind == rlExclusive || held.kind == rlExclusive) return slHeldByOther;
    known = known || (held.offset <= offset && held.offset + held.length >= offset + length);
  }
  if (!known) {
    const ESystemLock result = SystemLock(kind, offset, length);
    if (result != slTaken) return result;
  }
  held_.push_back({kind, offset, length});
  return slTaken;
}

bool TAbstractFile::LockRange(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  return TryLock(kind, offset, length) == slTaken;
}

bool TAbstractFile::UnlockRange(std::int64_t offset, std::int64_t length) {
  std::lock_guard access(held_access_);
  const auto exactly = [&](const THeldRange& held) { return held.offset == offset && held.length == length; };
  const auto found = std::find_if(held_.begin(), held_.end(), exactly);
  if (found == held_.end()) return false;
  *found = held_.back();
  held_.pop_back();
  if (std::none_of(held_.begin(), held_.end(), exactly)) SystemUnlock(offset, length);
  return true;
}

bool TAbstractFile::WaitForRange(ERangeLock kind, std::int64_t offset, std::int64_t length) {
  ESystemLock result = slHeldByOther;
  TryPatiently([&] { return (result = TryLock(kind, offset, length)) != slHeldByOther; });
  return result == slTaken;
}
