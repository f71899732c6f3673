#include "platform/core/stream.h"

#include <algorithm>
#include <cstring>

std::int64_t TStream::Size() {
  const std::int64_t here = Position(), size = Seek(0, soEnd);
  Seek(here, soBeginning);
  return size;
}

std::string TStream::ReadRest() {
  std::string bytes;
  char block[4096];
  for (int count; (count = Read(block, sizeof block)) > 0;) bytes.append(block, static_cast<std::size_t>(count));
  return bytes;
}

void TStream::WriteAll(std::string_view bytes) {
  if (Write(bytes.data(), static_cast<int>(bytes.size())) != static_cast<int>(bytes.size()))
    throw EStreamError("Stream write error");
}

int TMemoryStream::Read(void* buffer, int count) {
  if (position_ >= bytes_.size() || count <= 0) return 0;
  const std::size_t read = std::min(static_cast<std::size_t>(count), bytes_.size() - position_);
  std::memcpy(buffer, bytes_.data() + position_, read);
  position_ += read;
  return static_cast<int>(read);
}

int TMemoryStream::Write(const void* buffer, int count) {
  if (count <= 0) return 0;
  const std::size_t end = position_ + static_cast<std::size_t>(count);
  if (end > bytes_.size()) bytes_.resize(end);
  std::memcpy(bytes_.data() + position_, buffer, static_cast<std::size_t>(count));
  position_ = end;
  return count;
}

std::int64_t TMemoryStream::Seek(std::int64_t offset, TSeekOrigin origin) {
  const std::size_t from = origin == soBeginning ? 0 : origin == soEnd ? bytes_.size() : position_;
  const std::int64_t position = static_cast<std::int64_t>(from) + offset;
  if (position < 0) throw EStreamError("Stream seek error");
  position_ = static_cast<std::size_t>(position);
  return position;
}
