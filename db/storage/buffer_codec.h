#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// One zlib stream. A failure raises ENGINE_COMPRESS or ENGINE_UNCOMPRESS; so does a stream that is cut off, and one
// that holds more than `most` bytes.
std::vector<std::uint8_t> CompressBuffer(const void* data, std::size_t size);
std::vector<std::uint8_t> DecompressBuffer(const void* data, std::size_t size, std::size_t most = 1 << 30);

// Scrambles what an "encrypted" table writes, in place. It hides texts from a casual look and protects nothing: there
// is no key. Doing it twice gives the bytes back. A length that is a multiple of 65,536 stays as it is.
void EncryptBuffer(void* data, std::size_t size, std::uint8_t seed_low, std::uint8_t seed_high);
inline void DecryptBuffer(void* data, std::size_t size, std::uint8_t seed_low, std::uint8_t seed_high) {
  EncryptBuffer(data, size, seed_low, seed_high);
}
