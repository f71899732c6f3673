#include "controls/themed/base/text_forms.h"

#include <charconv>
#include <cstdint>

#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace themed {

namespace {

constexpr std::string_view kSignature = "454C";

std::optional<std::uint32_t> HexNumber(std::string_view token) {
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(token.data(), token.data() + token.size(), number, 16);
  return error == std::errc() && end == token.data() + token.size() ? std::optional(number) : std::nullopt;
}

std::string ReplaceFirst(std::string text, char from, char to) {
  if (const std::size_t at = text.find(from); at != text.npos) text[at] = to;
  return text;
}

}  // namespace

std::string DataToHexText(std::string_view bytes) {
  std::string text = std::string(kSignature) + ' ' + IntToHex(bytes.size(), 1) + ' ';
  for (char byte : bytes) text += IntToHex(static_cast<unsigned char>(byte), 2) + ' ';
  return text;
}

std::optional<std::string> HexTextToData(std::string_view text) {
  if (!text.starts_with(kSignature) || text.size() <= kSignature.size()) return std::nullopt;
  const std::vector<std::string_view> tokens = Split(text.substr(kSignature.size() + 1), ' ');
  const auto count = HexNumber(tokens[0]);
  if (!count || *count >= tokens.size()) return std::nullopt;
  std::string bytes;
  for (std::size_t i = 1; i <= *count; ++i) {
    const auto byte = HexNumber(tokens[i]);
    if (!byte) return std::nullopt;
    bytes += static_cast<char>(*byte);
  }
  return bytes;
}

std::string FloatToStrPoint(double value) { return ReplaceFirst(FloatToStr(value), Locale().DecimalSeparator, '.'); }

std::optional<double> ValFloatPoint(std::string_view text) {
  return TryStrToFloat(ReplaceFirst(std::string(text), '.', Locale().DecimalSeparator));
}

}  // namespace themed
