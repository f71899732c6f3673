#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/core/variant.h"

// Texts with values in them:
//
//   Format("%d of %d", place, count)      Format("%s costs %.2f", name, cost)      Format("%1:s, %0:s", first, last)
//
// %[index:][-][width][.precision] and a letter: s a text, d a whole number, x the same in hexadecimal (ff), g a number
// with up to 15 digits, f and n with a fixed number of decimals (2, n with separated thousands), e with an exponent, m
// money as people here write it; %% is a percent sign. An index counts from 0 and the next value follows it; "-" sets
// the value to the left of its width. A text is cut to its precision, a whole number filled up to it with zeros.
// Numbers follow Locale(). Raises EConvertError when a value is missing or of another kind.
struct TFormatValue {
  enum TKind { Integer, Float, Text };
  template <std::integral T>
  TFormatValue(T value) : Kind(Integer), AsInteger(static_cast<std::int64_t>(value)), Bytes(sizeof(T)) {}
  TFormatValue(char value) : Kind(Text), Character(value), AsText(&Character, 1) {}
  TFormatValue(double value) : Kind(Float), AsFloat(value) {}
  TFormatValue(TCurrency value) : Kind(Float), AsFloat(value.AsFloat()) {}
  TFormatValue(std::string_view value) : Kind(Text), AsText(value) {}
  TFormatValue(const std::string& value) : Kind(Text), AsText(value) {}
  TFormatValue(const char* value) : Kind(Text), AsText(value) {}
  TFormatValue(const TFormatValue&) = delete;

  TKind Kind;
  std::int64_t AsInteger = 0;
  double AsFloat = 0;
  char Character = 0;
  std::string_view AsText;
  int Bytes = 8;  // what a negative number fills in hexadecimal
};
std::string FormatValues(std::string_view format, std::span<const TFormatValue> values);

template <class... Values>
std::string Format(std::string_view format, const Values&... values) {
  if constexpr (sizeof...(values) == 0) {
    return FormatValues(format, {});
  } else {
    const TFormatValue list[] = {TFormatValue(values)...};
    return FormatValues(format, list);
  }
}

std::string IntToStr(std::int64_t value);
std::string IntToHex(std::uint64_t value, int digits);  // capital letters, at least so many

// Decimal, or hexadecimal after "$" or "0x"; blanks in front are fine. Raises EConvertError.
int StrToInt(std::string_view text);
std::int64_t StrToInt64(std::string_view text);
int StrToIntDef(std::string_view text, int otherwise);
