#include "platform/core/format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "platform/core/exceptions.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

constexpr int MostCharacters = 10'000;  // of a width or precision: a damaged format must not eat the memory

// Reads the places of a format and fills them.
class TFormatter {
 public:
  TFormatter(std::string_view format, std::span<const TFormatValue> values)
      : format_(format), rest_(format), values_(values) {}

  std::string Run() {
    std::string text;
    for (std::size_t at; (at = rest_.find('%')) != rest_.npos;) {
      text += rest_.substr(0, at);
      rest_.remove_prefix(at + 1);
      if (Take('%'))
        text += '%';
      else
        text += Place();
    }
    return text += rest_;
  }

 private:
  std::string Place() {
    const std::string_view start = rest_;
    if (int index = 0; Digits(index) && Take(':'))
      next_ = index;
    else
      rest_ = start;
    const bool left = Take('-');
    int width = 0, precision = -1;
    Size(width);
    if (Take('.') && !Size(precision)) precision = 0;
    if (rest_.empty()) Fail();
    const char type = LowerCase(rest_[0]);
    rest_.remove_prefix(1);

    std::string text = Value(type, precision);
    const int missing = width - static_cast<int>(text.size());
    if (missing > 0) text.insert(left ? text.size() : 0, static_cast<std::size_t>(missing), ' ');
    return text;
  }

  std::string Value(char type, int precision) {
    if (type == 's') {
      const TFormatValue& value = Next(TFormatValue::Text);
      return std::string(
          value.AsText.substr(0, precision < 0 ? value.AsText.npos : static_cast<std::size_t>(precision)));
    }
    if (type == 'd' || type == 'u' || type == 'x') {
      const TFormatValue& value = Next(TFormatValue::Integer);
      const std::uint64_t mask = ~std::uint64_t{0} >> (64 - 8 * value.Bytes);
      const auto bits = static_cast<std::uint64_t>(value.AsInteger);
      const bool negative = type == 'd' && value.AsInteger < 0;
      std::string digits =
          type == 'x' ? LowerCase(IntToHex(bits & mask, 1)) : std::to_string(negative ? 0 - bits : bits & mask);
      const int missing = precision - static_cast<int>(digits.size());
      if (missing > 0) digits.insert(0, static_cast<std::size_t>(missing), '0');
      return negative ? "-" + digits : digits;
    }
    const TFormatValue& given = Next(TFormatValue::Float);
    const double value = given.Kind == TFormatValue::Integer ? static_cast<double>(given.AsInteger) : given.AsFloat;
    if (type == 'f' || type == 'n') return FloatToFixed(value, precision < 0 ? 2 : precision, type == 'n');
    if (type == 'm') return FormatMoney(value, precision < 0 ? 2 : precision);
    if (type != 'g' && type != 'e') Fail();
    if (type == 'g' && precision < 0) return FloatToStr(value);
    char text[60];
    const int digits = precision < 0 ? 14 : std::min(precision, 17);
    const auto style = type == 'g' ? std::chars_format::general : std::chars_format::scientific;
    std::string result(text, std::to_chars(text, text + sizeof text, value, style, digits).ptr);
    std::replace(result.begin(), result.end(), '.', Locale().DecimalSeparator);
    return result;
  }

  const TFormatValue& Next(TFormatValue::TKind kind) {
    if (next_ < 0 || next_ >= static_cast<int>(values_.size()))
      throw EConvertError("No argument for format '" + std::string(format_) + "'");
    const TFormatValue& value = values_[static_cast<std::size_t>(next_++)];
    if (value.Kind != kind && !(kind == TFormatValue::Float && value.Kind == TFormatValue::Integer)) Fail();
    return value;
  }

  // Digits, or "*" for the next value.
  bool Size(int& size) {
    if (!Take('*')) return Digits(size);
    size = static_cast<int>(std::clamp<std::int64_t>(Next(TFormatValue::Integer).AsInteger, 0, MostCharacters));
    return true;
  }

  bool Digits(int& value) {
    if (rest_.empty() || rest_[0] < '0' || rest_[0] > '9') return false;
    const auto read = std::from_chars(rest_.data(), rest_.data() + rest_.size(), value);
    if (read.ec != std::errc() || value > MostCharacters) Fail();
    rest_.remove_prefix(static_cast<std::size_t>(read.ptr - rest_.data()));
    return true;
  }

  bool Take(char c) {
    if (!rest_.starts_with(c)) return false;
    rest_.remove_prefix(1);
    return true;
  }

  [[noreturn]] void Fail() const {
    throw EConvertError("Format '" + std::string(format_) + "' invalid or incompatible with argument");
  }

  std::string_view format_, rest_;
  std::span<const TFormatValue> values_;
  int next_ = 0;
};

template <class T>
bool Parse(std::string_view text, T& value) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  const bool hex = text.starts_with('$') || text.starts_with("0x") || text.starts_with("0X");
  if (hex) text.remove_prefix(text[0] == '$' ? 1 : 2);
  if (text.empty() || text[0] == '-') return false;

  // Hexadecimal digits give the bits, so $FFFFFFFF is -1.
  std::uint64_t bits = 0;
  const auto read = std::from_chars(text.data(), text.data() + text.size(), bits, hex ? 16 : 10);
  if (read.ec != std::errc() || read.ptr != text.data() + text.size()) return false;
  const auto most = static_cast<std::uint64_t>(std::numeric_limits<T>::max());
  if (bits > (hex ? most * 2 + 1 : most + negative)) return false;
  value = static_cast<T>(negative ? 0 - bits : bits);
  return true;
}

template <class T>
T ParseOrRaise(std::string_view text) {
  T value;
  if (!Parse(text, value)) throw EConvertError("'" + std::string(text) + "' is not a valid integer value");
  return value;
}

}  // namespace

std::string FormatValues(std::string_view format, std::span<const TFormatValue> values) {
  return TFormatter(format, values).Run();
}

std::string IntToStr(std::int64_t value) { return std::to_string(value); }

std::string IntToHex(std::uint64_t value, int digits) {
  std::string text;
  for (; value || digits > 0; value >>= 4, --digits) text.insert(text.begin(), "0123456789ABCDEF"[value & 15]);
  return text;
}

int StrToInt(std::string_view text) { return ParseOrRaise<int>(text); }
std::int64_t StrToInt64(std::string_view text) { return ParseOrRaise<std::int64_t>(text); }

int StrToIntDef(std::string_view text, int otherwise) {
  int value;
  return Parse(text, value) ? value : otherwise;
}
