#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "db/values/bytes.h"

// The definition of one index, 120 bytes in the header of the index file.

constexpr int MaxKeyFields = 16;
constexpr int MaxSecondaryIndexes = 30;
constexpr int MaxKeySize = 522;     // of the fields; a non-unique index appends the record's identity
constexpr int KeyBufferSize = 528;  // room for every key
constexpr int IndexDescSize = 120;

// Numbers of a table's indexes.
constexpr int PrimaryIndex = 0;   // 1 to 30: the secondary ones
constexpr int DeletedIndex = 31;  // "Sys Deleted": deleted and active records
constexpr int TextIndex = 32;     // "Sys Text": the words of full-text fields
constexpr int RecordOrder = 255;  // no index
constexpr int IndexSlots = 33;

enum EIndexCompression : std::uint8_t { ecNone, ecDupByte, ecTrailByte, ecFull };

struct TIndexDesc {
  std::string Name;  // empty for the primary index
  std::uint16_t KeySize = 0;
  bool Descending = false;  // the whole index
  bool CaseInsensitive = false;
  bool Unique = false;
  EIndexCompression Compression = ecNone;
  std::uint8_t FieldCount = 0;
  std::array<bool, MaxKeyFields> FieldDescending{};
  std::array<std::uint16_t, MaxKeyFields> FieldNumbers{};
  std::int32_t RootPage = 0;  // 0: empty
  std::int32_t FreePage = 0;  // head of the index's list of free pages
  bool Rebuild = false;       // mark while a table is restructured
  bool Remove = false;        // mark while a header is repaired
  std::int32_t DataRootPage = 0;
  bool NoKeyCounts = false;
  bool Temporary = false;

  void ReadFrom(const void* stored);
  void WriteTo(void* stored) const;  // all 120 bytes
};
