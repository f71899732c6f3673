/*
 * Reads numbers, texts and blocks from bytes in memory, and fetches such bytes from a stream. The
 * sequential reads go through one method that checks the bounds and moves the position, so they
 * fail alike when data runs out.
 */
#include "imaging/byte_reader.h"

#include <algorithm>

void RaiseReadError() { throw EReadError("Stream read error"); }

TByteSpan TByteReader::Take(std::size_t count) {
  // Comparing with what remains avoids the overflow that adding a huge count to the position could
  // cause.
  if (count > bytes_.size() - position_) RaiseReadError();
  position_ += count;
  return bytes_.subspan(position_ - count, count);
}

std::uint32_t TByteReader::Number(std::size_t size) {
  const TByteSpan bytes = Take(size);
  std::uint32_t value = 0;
  // The most significant byte comes first into the value: with boLowFirst, 34 12 is taken from its
  // end and gives 0x1234.
  for (std::size_t i = 0; i < size; ++i) value = value << 8 | bytes[order_ == boHighFirst ? i : size - 1 - i];
  return value;
}

std::string_view TByteReader::Text(std::size_t count) {
  return {reinterpret_cast<const char*>(Take(count).data()), count};
}

TByteReader TByteReader::At(std::size_t offset) const {
  TByteReader reader(bytes_, order_);
  reader.Skip(offset);
  return reader;
}

TByteSpan TByteReader::UpTo(std::size_t offset, std::size_t count) const {
  // Both offset and count are cut to what exists, so this returns a shorter or empty span instead
  // of raising.
  const TByteSpan rest = bytes_.subspan(std::min(offset, bytes_.size()));
  return rest.first(std::min(count, rest.size()));
}

std::int64_t BytesLeft(TStream& stream) { return std::max<std::int64_t>(stream.Size() - stream.Position(), 0); }

TByteBuffer ReadToEnd(TStream& stream) { return ReadExactly(stream, BytesLeft(stream)); }

TByteBuffer ReadExactly(TStream& stream, std::int64_t count) {
  // Checked before the buffer is allocated, so a false count in a file costs no memory.
  if (count > BytesLeft(stream)) RaiseReadError();
  TByteBuffer bytes(static_cast<std::size_t>(count));
  stream.ReadBuffer(bytes.data(), count);
  return bytes;
}
