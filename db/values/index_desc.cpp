#include "db/values/index_desc.h"

void TIndexDesc::ReadFrom(const void* stored) {
  const auto* at = static_cast<TConstBytes>(stored);
  Name = LoadShortString(at, 30);
  KeySize = Load<std::uint16_t>(at + 31);
  Descending = at[33] != 0;
  CaseInsensitive = at[34] != 0;
  Unique = at[35] != 0;
  Compression = static_cast<EIndexCompression>(at[36]);
  FieldCount = at[37];
  for (std::size_t i = 0; i < MaxKeyFields; ++i) {
    FieldDescending[i] = at[38 + i] != 0;
    FieldNumbers[i] = Load<std::uint16_t>(at + 54 + 2 * i);
  }
  RootPage = Load<std::int32_t>(at + 86);
  FreePage = Load<std::int32_t>(at + 90);
  Rebuild = at[94] != 0;
  Remove = at[95] != 0;
  DataRootPage = Load<std::int32_t>(at + 96);
  NoKeyCounts = at[100] != 0;
  Temporary = at[101] != 0;
}

void TIndexDesc::WriteTo(void* stored) const {
  auto* at = static_cast<TBytes>(stored);
  std::memset(at, 0, IndexDescSize);
  StoreShortString(at, Name, 30);
  Store<std::uint16_t>(at + 31, KeySize);
  at[33] = Descending;
  at[34] = CaseInsensitive;
  at[35] = Unique;
  at[36] = Compression;
  at[37] = FieldCount;
  for (std::size_t i = 0; i < MaxKeyFields; ++i) {
    at[38 + i] = FieldDescending[i];
    Store<std::uint16_t>(at + 54 + 2 * i, FieldNumbers[i]);
  }
  Store<std::int32_t>(at + 86, RootPage);
  Store<std::int32_t>(at + 90, FreePage);
  at[94] = Rebuild;
  at[95] = Remove;
  Store<std::int32_t>(at + 96, DataRootPage);
  at[100] = NoKeyCounts;
  at[101] = Temporary;
}
