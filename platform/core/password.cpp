#include "platform/core/password.h"

#include <crypt.h>

#include <memory>

#include "platform/core/exceptions.h"

namespace {

// Empty when the setting is none that the library knows.
std::string Hash(std::string_view password, const std::string& setting) {
  const auto work = std::make_unique<crypt_data>();
  const char* hash = crypt_r(std::string(password).c_str(), setting.c_str(), work.get());
  return hash && hash[0] != '*' ? hash : "";
}

}  // namespace

std::string HashPassword(std::string_view password) {
  char setting[CRYPT_GENSALT_OUTPUT_SIZE];
  const char* made = crypt_gensalt_rn(nullptr, 0, nullptr, 0, setting, sizeof setting);
  std::string hash = made ? Hash(password, made) : "";
  if (hash.empty()) throw Exception("The password could not be hashed");
  return hash;
}

bool PasswordMatches(std::string_view password, const std::string& hash) {
  const std::string again = hash.empty() ? "" : Hash(password, hash);
  if (again.empty() || again.size() != hash.size()) return false;
  int difference = 0;
  for (std::size_t i = 0; i < hash.size(); ++i) difference |= again[i] ^ hash[i];
  return difference == 0;
}
