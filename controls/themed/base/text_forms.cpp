#include "controls/themed/base/text_forms.h"

#include <cstdint>

#include "controls/themed/base/string_tools.h"
#include "platform/core/exceptions.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace themed {

namespace {

constexpr std::string_view Signature = "454C";

// Leaves `text` as what an error speaks of.
std::optional<std::uint32_t> HexNumber(std::string_view& text) {
  if (text.starts_with('$')) text.remove_prefix(1);
  text = Trim(text);
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  if (text.empty()) return std::nullopt;
  std::uint32_t number = 0;
  for (char c : text) {
    const std::size_t digit = std::string_view("0123456789ABCDEF").find(UpperCase(c));
    if (digit == text.npos) return std::nullopt;
    number = number * 16 + static_cast<std::uint32_t>(digit);
  }
  return negative ? 0 - number : number;
}

std::string WithSeparator(std::string text, char from, char to) {
  ReplaceFirst(text, {&from, 1}, {&to, 1});
  return text;
}

}  // namespace

int HexToInt(std::string_view text) {
  if (const auto number = HexNumber(text)) return static_cast<int>(*number);
  throw EConvertError(Format("'%s' is not a valid integer value", text));
}

int HexToIntDef(std::string_view text, int otherwise) {
  return static_cast<int>(HexNumber(text).value_or(static_cast<std::uint32_t>(otherwise)));
}

std::string DataToHexText(std::string_view bytes) {
  std::string text = std::string(Signature) + ' ' + IntToHex(bytes.size(), 1) + ' ';
  for (char byte : bytes) text += IntToHex(static_cast<unsigned char>(byte), 2) + ' ';
  return text;
}

std::optional<std::string> HexTextToData(std::string_view text) {
  if (!text.starts_with(Signature) || text.size() <= Signature.size()) return std::nullopt;
  std::vector<std::string_view> tokens = Split(text.substr(Signature.size() + 1), ' ');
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

std::string FloatToStrPoint(double value) { return WithSeparator(FloatToStr(value), Locale().DecimalSeparator, '.'); }

std::optional<double> ValFloatPoint(std::string_view text) {
  return TryStrToFloat(WithSeparator(std::string(text), '.', Locale().DecimalSeparator));
}

}  // namespace themed
