#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "db/values/bytes.h"
#include "db/values/field_desc.h"

// Keys of indexes, sorts and searches. A key has one segment a field: a byte that is 1 for a value and 0 for null, then
// the value in GetFieldKeySize bytes, all 0 for null. In a table of language 0 the order of the keys is that of their
// bytes. A table of another language compares them segment by segment, texts with CompareLocaleStrings.

inline int GetFieldKeySize(const TFieldDesc& desc) { return desc.Type == eftBCD ? 8 : desc.DataSize; }

// Writes the value behind the null byte, which the caller has set to 1, and then inverts the segment, null byte
// included, when `descending` is set and the language is 0. Pass `descending` for a field of an index that is not
// descending as a whole.
//
// `value` lies as in a record. A text needs its zero only if it is shorter than the field; a longer one fills the
// segment to its last byte, so that it equals no stored text and still stands in its place.
void EncodeFieldKey(const TFieldDesc& desc, const void* value, TBytes segment, bool case_insensitive, bool descending,
                    std::uint16_t language_id, std::uint16_t sort_id);

// The null byte of a null segment.
inline std::uint8_t NullKeyByte(bool descending, std::uint16_t language_id) {
  return descending && language_id == 0 ? 0xFF : 0;
}

// A whole null segment.
inline void EncodeNullKey(const TFieldDesc& desc, TBytes segment, bool descending, std::uint16_t language_id) {
  const int size = GetFieldKeySize(desc) + 1;
  std::memset(segment, NullKeyByte(descending, language_id), static_cast<std::size_t>(size));
  if (desc.Type == eftString) segment[size - 1] = 0;  // as behind a value
}

void EncodeInt16Key(TBytes at, std::int16_t value);
void EncodeInt32Key(TBytes at, std::int32_t value);
void EncodeInt64Key(TBytes at, std::int64_t value);
void EncodeBCDKey(TBytes at, std::int64_t units);  // ten-thousandths
void EncodeWordKey(TBytes at, std::uint16_t value);
void EncodeFloatKey(TBytes at, double value);
void InvertKeyBytes(TBytes at, int count);

// -1, 0 or 1; the other way round when descending.
inline int CompareKeyBytes(const void* a, const void* b, int count, bool descending = false) {
  const int order = std::memcmp(a, b, static_cast<std::size_t>(count));
  return descending ? (order < 0) - (order > 0) : (order > 0) - (order < 0);
}

// For the compression of keys in index pages: how many bytes two keys begin with alike, and how many zeros end a key.
// Both at most `count`, and at most 254.
int CountSharedPrefix(TConstBytes key, TConstBytes previous, int count);
int CountTrailingZeros(TConstBytes last, int count);  // counted backwards from the key's last byte
