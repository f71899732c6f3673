#include "db/values/key_encoding.h"

#include <bit>

#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/text.h"

namespace {

constexpr std::uint64_t TopBit = std::uint64_t{1} << 63;

void StoreBigEndian(TBytes at, std::uint64_t value) { Store<std::uint64_t>(at, __builtin_bswap64(value)); }

void EncodeText(TBytes at, std::string_view text, std::size_t room, bool upper_case) {
  if (upper_case)
    for (std::size_t i = 0; i < text.size(); ++i) at[i] = static_cast<std::uint8_t>(UpperCase(text[i]));
  else
    std::memcpy(at, text.data(), text.size());
  std::memset(at + text.size(), 0, room - text.size());
}

}  // namespace

void EncodeInt16Key(TBytes at, std::int16_t value) {
  EncodeWordKey(at, static_cast<std::uint16_t>(static_cast<std::uint16_t>(value) ^ 0x8000));
}

void EncodeInt32Key(TBytes at, std::int32_t value) {
  Store<std::uint32_t>(at, __builtin_bswap32(static_cast<std::uint32_t>(value) ^ 0x8000'0000));
}

void EncodeInt64Key(TBytes at, std::int64_t value) { StoreBigEndian(at, static_cast<std::uint64_t>(value) ^ TopBit); }

void EncodeBCDKey(TBytes at, std::int64_t units) { EncodeInt64Key(at, units); }

void EncodeWordKey(TBytes at, std::uint16_t value) { Store<std::uint16_t>(at, __builtin_bswap16(value)); }

void EncodeFloatKey(TBytes at, double value) {
  const auto bits = std::bit_cast<std::uint64_t>(value);
  StoreBigEndian(at, value < 0 ? ~bits : bits | TopBit);
}

void InvertKeyBytes(TBytes at, int count) {
  for (int i = 0; i < count; ++i) at[i] = static_cast<std::uint8_t>(~at[i]);
}

void EncodeFieldKey(const TFieldDesc& desc, const void* value, TBytes segment, bool case_insensitive, bool descending,
                    std::uint16_t language_id, std::uint16_t) {
  TBytes at = segment + 1;
  switch (desc.Type) {
    case eftString: EncodeText(at, StoredText(value, desc.DataSize), desc.DataSize, case_insensitive); break;
    case eftDate:
    case eftInt32:
    case eftTime: EncodeInt32Key(at, Load<std::int32_t>(value)); break;
    case eftInt16: EncodeInt16Key(at, Load<std::int16_t>(value)); break;
    case eftBoolean:
    case eftWord: EncodeWordKey(at, Load<std::uint16_t>(value)); break;
    case eftFloat:
    case eftTimeStamp: EncodeFloatKey(at, Load<double>(value)); break;
    case eftBCD: EncodeBCDKey(at, BCDToCurrency(value).Units()); break;
    case eftInt64: EncodeInt64Key(at, Load<std::int64_t>(value)); break;
    default: std::memcpy(at, value, desc.DataSize); break;
  }
  // The last byte of a text, where the zero of a full one stands, is stored as it is.
  if (descending && language_id == 0)
    InvertKeyBytes(segment, desc.Type == eftString ? desc.DataSize : GetFieldKeySize(desc) + 1);
}

int CountSharedPrefix(TConstBytes key, TConstBytes previous, int count) {
  count = std::min(count, 254);
  int same = 0;
  for (; same + 8 <= count; same += 8)
    if (const std::uint64_t other = Load<std::uint64_t>(key + same) ^ Load<std::uint64_t>(previous + same))
      return same + std::countr_zero(other) / 8;
  while (same < count && key[same] == previous[same]) ++same;
  return same;
}

int CountTrailingZeros(TConstBytes last, int count) {
  count = std::min(count, 254);
  int zeros = 0;
  for (; zeros + 8 <= count; zeros += 8)
    if (const std::uint64_t bytes = Load<std::uint64_t>(last - zeros - 7)) return zeros + std::countl_zero(bytes) / 8;
  while (zeros < count && last[-zeros] == 0) ++zeros;
  return zeros;
}
