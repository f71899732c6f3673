#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "platform/core/stream.h"

using TByteSpan = std::span<const std::uint8_t>;
using TByteBuffer = std::vector<std::uint8_t>;

enum TByteOrder { boLowFirst, boHighFirst };

// Walks through bytes of a file, which the caller keeps. Going beyond their end raises EReadError.
class TByteReader {
 public:
  explicit TByteReader(TByteSpan bytes, TByteOrder order = boLowFirst) : bytes_(bytes), order_(order) {}

  std::uint8_t Byte() { return Take(1)[0]; }
  std::uint16_t Word() { return static_cast<std::uint16_t>(Number(2)); }
  std::uint32_t Long() { return Number(4); }
  std::uint32_t Number(std::size_t size);  // of up to four bytes
  TByteSpan Take(std::size_t count);
  std::string_view Text(std::size_t count);
  TByteReader Section(std::size_t count) { return TByteReader(Take(count), order_); }
  void Skip(std::size_t count) { Take(count); }

  TByteReader At(std::size_t offset) const;                     // from the first byte
  TByteSpan UpTo(std::size_t offset, std::size_t count) const;  // as many of them as there are
  TByteSpan Rest() const { return bytes_.subspan(position_); }

 private:
  TByteSpan bytes_;
  TByteOrder order_;
  std::size_t position_ = 0;
};

// From the stream's position on. No memory is taken for bytes that are not there.
std::int64_t BytesLeft(TStream& stream);
TByteBuffer ReadToEnd(TStream& stream);
TByteBuffer ReadExactly(TStream& stream, std::int64_t count);  // raises EReadError
[[noreturn]] void RaiseReadError();
