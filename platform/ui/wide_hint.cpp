#include "platform/ui/wide_hint.h"

namespace {

constexpr std::string_view kEnd{"\0\0\xFE\xFF", 4};

}  // namespace

std::string PackHint(std::string_view narrow, std::u16string_view wide) {
  if (wide.empty()) return {};
  std::string packed(narrow.substr(0, narrow.find('\0')));
  packed += '\0';
  for (char16_t unit : wide) packed += {static_cast<char>(unit & 255), static_cast<char>(unit >> 8)};
  return packed += kEnd;
}

std::optional<std::u16string> UnpackHint(std::string_view hint) {
  if (!hint.ends_with(kEnd)) return std::nullopt;
  hint.remove_suffix(kEnd.size());
  const std::size_t zero = hint.find('\0');
  if (zero == hint.npos) return std::nullopt;
  std::u16string wide;
  for (std::size_t i = zero + 1; i + 1 < hint.size(); i += 2)
    wide += static_cast<char16_t>(static_cast<unsigned char>(hint[i]) | static_cast<unsigned char>(hint[i + 1]) << 8);
  return wide;
}
