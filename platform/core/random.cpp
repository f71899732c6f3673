#include "platform/core/random.h"

#include <sys/random.h>

#include <cstring>

#include "platform/core/exceptions.h"

std::string RandomBytes(int count) {
  std::string bytes(static_cast<std::size_t>(count), '\0');
  for (std::size_t done = 0; done < bytes.size();) {
    const ssize_t got = getrandom(bytes.data() + done, bytes.size() - done, 0);
    if (got < 0) throw Exception("The system has no random numbers");
    done += static_cast<std::size_t>(got);
  }
  return bytes;
}

std::uint32_t Random(std::uint32_t range) {
  std::uint64_t bits;
  std::memcpy(&bits, RandomBytes(sizeof bits).data(), sizeof bits);
  return range ? static_cast<std::uint32_t>(bits % range) : 0;
}

std::string NewGuid() {
  std::string bytes = RandomBytes(16), guid = "{";
  bytes[6] = static_cast<char>((bytes[6] & 0x0F) | 0x40);  // version 4: random
  bytes[8] = static_cast<char>((bytes[8] & 0x3F) | 0x80);
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) guid += '-';
    const auto byte = static_cast<unsigned char>(bytes[i]);
    (guid += "0123456789ABCDEF"[byte >> 4]) += "0123456789ABCDEF"[byte & 15];
  }
  return guid + '}';
}
