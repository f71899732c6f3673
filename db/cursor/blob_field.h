#pragma once

#include <cstdint>

#include "db/values/field_desc.h"

// Behind its null byte a BLOB field holds the first block of the stored BLOB and the number of the BLOB's last change.
// While the BLOB is open in a record buffer, its handle stands in the place of the block.

constexpr int BlobFieldSize = 9;

inline std::int32_t BlobOf(const TFieldDesc& desc, const std::uint8_t* record) {
  return Load<std::int32_t>(record + desc.Offset + 1);
}
inline std::int32_t ChangeOf(const TFieldDesc& desc, const std::uint8_t* record) {
  return Load<std::int32_t>(record + desc.Offset + 5);
}
inline void PutBlobField(const TFieldDesc& desc, std::uint8_t* record, bool has_value, std::int32_t blob,
                         std::int32_t change_no) {
  std::uint8_t* at = record + desc.Offset;
  at[0] = has_value;
  Store<std::int32_t>(at + 1, blob);
  Store<std::int32_t>(at + 5, change_no);
}
