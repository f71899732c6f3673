#include "platform/core/stream.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace {

constexpr std::int64_t Block = 1 << 16;

}  // namespace

void TStream::SetSize(std::int64_t) { throw EStreamError("The size of this stream cannot be set"); }

std::int64_t TStream::Size() {
  const std::int64_t here = Position(), size = Seek(0, soEnd);
  Seek(here, soBeginning);
  return size;
}

void TStream::ReadBuffer(void* buffer, std::int64_t count) {
  for (auto* to = static_cast<char*>(buffer); count > 0;) {
    const int read = Read(to, static_cast<int>(std::min<std::int64_t>(count, std::numeric_limits<int>::max())));
    if (read <= 0) throw EReadError("Stream read error");
    to += read;
    count -= read;
  }
}

void TStream::WriteBuffer(const void* buffer, std::int64_t count) {
  for (auto* from = static_cast<const char*>(buffer); count > 0;) {
    const int written = Write(from, static_cast<int>(std::min<std::int64_t>(count, std::numeric_limits<int>::max())));
    if (written <= 0) throw EStreamError("Stream write error");
    from += written;
    count -= written;
  }
}

std::string TStream::ReadBytes(std::int64_t count) {
  if (count < 0 || count > Size() - Position()) throw EReadError("Stream read error");
  std::string bytes(static_cast<std::size_t>(count), '\0');
  ReadBuffer(bytes.data(), count);
  return bytes;
}

std::string TStream::ReadRest() {
  std::string bytes;
  char block[4096];
  for (int count; (count = Read(block, sizeof block)) > 0;) bytes.append(block, static_cast<std::size_t>(count));
  return bytes;
}

void TStream::CopyFrom(TStream& source, std::int64_t count) {
  if (count < 0) count = source.Size() - source.Position();
  std::string block(static_cast<std::size_t>(std::min(count, Block)), '\0');
  for (std::int64_t part; count > 0; count -= part) {
    part = std::min(count, Block);
    source.ReadBuffer(block.data(), part);
    WriteBuffer(block.data(), part);
  }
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

void TMemoryStream::SetSize(std::int64_t size) {
  if (size < 0) throw EStreamError("Stream seek error");
  bytes_.resize(static_cast<std::size_t>(size));
  position_ = std::min(position_, bytes_.size());
}
