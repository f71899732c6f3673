#include "db/storage/memory_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <new>

#include "db/values/engine_error.h"

int TMemoryFile::CreateFile(bool) {
  std::lock_guard access(access_);
  std::vector<std::uint8_t>().swap(data_);
  return 0;
}

int TMemoryFile::Rename(const std::string& new_name) {
  Name = new_name;
  return 0;
}

int TMemoryFile::Read(std::int64_t position, void* buffer, int count) {
  std::lock_guard access(access_);
  const auto size = static_cast<std::int64_t>(data_.size());
  if (position < 0 || position >= size) return 0;
  count = static_cast<int>(std::min<std::int64_t>(count, size - position));
  std::memcpy(buffer, data_.data() + position, static_cast<std::size_t>(count));
  return count;
}

bool TMemoryFile::Write(std::int64_t position, const void* buffer, int count) {
  std::lock_guard access(access_);
  if (position + count > static_cast<std::int64_t>(data_.size()) && !SetSize(position + count)) return false;
  std::memcpy(data_.data() + position, buffer, static_cast<std::size_t>(count));
  return true;
}

bool TMemoryFile::SetSize(std::int64_t size) {
  std::lock_guard access(access_);
  try {
    data_.resize(static_cast<std::size_t>(size));
    return true;
  } catch (const std::bad_alloc&) {
    SetOSLastError(ENOMEM);
    return false;
  }
}

std::int64_t TMemoryFile::GetSize() {
  std::lock_guard access(access_);
  return static_cast<std::int64_t>(data_.size());
}
