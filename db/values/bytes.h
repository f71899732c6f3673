#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

// The bytes of table files: little-endian numbers at any address, and short strings (a length byte, then the
// characters). Never cast a buffer to a struct.

using TBytes = std::uint8_t*;
using TConstBytes = const std::uint8_t*;

template <class T>
T Load(const void* at) {
  static_assert(std::is_trivially_copyable_v<T>);
  T value;
  std::memcpy(&value, at, sizeof value);
  return value;
}

template <class T>
void Store(void* at, std::type_identity_t<T> value) {
  std::memcpy(at, &value, sizeof value);
}

// A length beyond `most`, which only a damaged file holds, is cut.
inline std::string LoadShortString(const void* at, int most) {
  const auto* bytes = static_cast<TConstBytes>(at);
  return {reinterpret_cast<const char*>(bytes + 1), std::min<std::size_t>(bytes[0], static_cast<std::size_t>(most))};
}

// Takes `most` + 1 bytes; what is behind the text becomes zero.
inline void StoreShortString(void* at, std::string_view text, int most) {
  auto* bytes = static_cast<TBytes>(at);
  text = text.substr(0, static_cast<std::size_t>(most));
  std::memset(bytes, 0, static_cast<std::size_t>(most) + 1);
  bytes[0] = static_cast<std::uint8_t>(text.size());
  std::memcpy(bytes + 1, text.data(), text.size());
}
