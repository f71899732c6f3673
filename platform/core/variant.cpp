#include "platform/core/variant.h"

#include <charconv>
#include <cmath>

#include "platform/core/exceptions.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

[[noreturn]] void NotA(std::string_view kind, const std::string& text) {
  throw EConvertError("'" + text + "' is not a valid " + std::string(kind) + " value");
}

std::int64_t Rounded(double value) {
  if (!(std::abs(value) < 9.2e18)) NotA("integer", FloatToStr(value));
  return std::llrint(value);
}

}  // namespace

TCurrency::TCurrency(double amount) : units_(Rounded(amount * 10000)) {}

bool TVariant::AsBoolean() const {
  if (Kind() != Text) return AsFloat() != 0;
  const std::string& text = std::get<std::string>(value_);
  for (const char* yes : {"true", "yes", "t", "y", "1"})
    if (SameText(text, yes)) return true;
  for (const char* no : {"false", "no", "f", "n", "0", ""})
    if (SameText(text, no)) return false;
  NotA("boolean", text);
}

std::int64_t TVariant::AsInteger() const {
  switch (Kind()) {
    case Null: return 0;
    case Boolean: return std::get<bool>(value_);
    case Integer: return std::get<std::int64_t>(value_);
    case Text: break;
    default: return Rounded(AsFloat());
  }
  const std::string& text = std::get<std::string>(value_);
  if (text.empty()) return 0;
  std::int64_t value = 0;
  const char* begin = text.data() + (text[0] == '+' && !text.starts_with("+-"));
  const auto [end, error] = std::from_chars(begin, text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size()) NotA("integer", text);
  return value;
}

double TVariant::AsFloat() const {
  switch (Kind()) {
    case Null: return 0;
    case Float: return std::get<double>(value_);
    case Money: return std::get<TCurrency>(value_).AsFloat();
    case Date: return std::get<TDays>(value_).Days;
    case Text: break;
    default: return static_cast<double>(AsInteger());
  }
  const std::string& text = std::get<std::string>(value_);
  return text.empty() ? 0 : StrToFloat(text);
}

TCurrency TVariant::AsCurrency() const { return Kind() == Money ? std::get<TCurrency>(value_) : TCurrency(AsFloat()); }

TDateTime TVariant::AsDateTime() const {
  if (Kind() != Text) return AsFloat();
  const std::string& text = std::get<std::string>(value_);
  return text.empty() ? 0 : StrToDateTime(text);
}

std::string TVariant::AsString() const {
  switch (Kind()) {
    case Null: return {};
    case Boolean: return std::get<bool>(value_) ? "True" : "False";
    case Integer: return std::to_string(std::get<std::int64_t>(value_));
    case Date: return FormatDateTime(AsFloat() > 0 && AsFloat() < 1 ? "tt" : "c", AsFloat());  // a time has no day
    case Text: return std::get<std::string>(value_);
    default: return FloatToStr(AsFloat());
  }
}

int TVariant::Compare(const TVariant& other, bool ignore_case) const {
  if (IsNull() || other.IsNull()) return other.IsNull() - IsNull();
  if (Kind() == Text && other.Kind() == Text) {
    const std::string &a = std::get<std::string>(value_), &b = std::get<std::string>(other.value_);
    const int order = ignore_case ? LowerCase(a).compare(LowerCase(b)) : a.compare(b);
    return (order > 0) - (order < 0);
  }
  if (Kind() == Integer && other.Kind() == Integer) {
    const std::int64_t a = std::get<std::int64_t>(value_), b = std::get<std::int64_t>(other.value_);
    return (a > b) - (a < b);
  }
  const double a = AsFloat(), b = other.AsFloat();
  return (a > b) - (a < b);
}
