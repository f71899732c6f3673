#include "platform/data/stored_value.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/core/locale.h"

namespace {

constexpr int DayOfStorage = 693594;  // of 30 December 1899
constexpr double DayMilliseconds = 86'400'000;
constexpr int Digits = 32;  // the precision of every BCD value written

template <class T>
void Put(void* stored, T value) {
  std::memcpy(stored, &value, sizeof value);
}

template <class T>
T Get(const void* stored) {
  T value;
  std::memcpy(&value, stored, sizeof value);
  return value;
}

template <class T>
void PutInteger(void* stored, const TVariant& value) {
  const std::int64_t number = value.AsInteger();
  if (number != static_cast<T>(number)) throw EConvertError("'" + value.AsString() + "' is out of range");
  Put(stored, static_cast<T>(number));
}

void PutBCD(unsigned char* stored, int decimals, TCurrency value) {
  std::memset(stored, 0, 34);
  decimals = std::clamp(decimals, 0, 4);
  std::uint64_t scale = 1;
  for (int i = decimals; i < 4; ++i) scale *= 10;
  std::uint64_t units = static_cast<std::uint64_t>(value.Units());
  if (value.Units() < 0) units = 0 - units;
  units = (units + scale / 2) / scale;
  stored[0] = Digits;
  stored[1] = static_cast<unsigned char>(decimals | (value.Units() < 0 && units > 0 ? 0x80 : 0));
  for (int place = Digits - 1; units > 0; --place, units /= 10)
    stored[2 + place / 2] |= static_cast<unsigned char>(units % 10 << (place % 2 ? 0 : 4));
}

TVariant GetBCD(const unsigned char* stored) {
  const int precision = std::min<int>(stored[0], 64), decimals = stored[1] & 0x3F;
  std::int64_t units = 0;
  for (int place = 0; place < precision - decimals + 4; ++place) {
    const int digit = place < precision ? stored[2 + place / 2] >> (place % 2 ? 0 : 4) & 15 : 0;
    if (units > (INT64_MAX - digit) / 10) return {};
    units = units * 10 + digit;
  }
  return TCurrency::OfUnits(stored[1] & 0x80 ? -units : units);
}

}  // namespace

double RoundFloatTo(int decimals, double value) {
  double scale = 1;
  for (int i = 0; i < std::min(decimals, 300); ++i) scale *= 10;
  const double scaled = value * scale;
  if (std::abs(scaled) >= 0x1p52) return value;  // there is nothing to round
  // What people know as a half may lie a little below it: half of 1.15 is 0.575, and rounds to 0.58.
  const double little = std::abs(scaled) < 0x1p45 ? scaled * 0x1p-50 : 0;
  return std::round(scaled + little) / scale;
}

int StoredSize(TFieldType type, int size) {
  switch (type) {
    case ftString:
    case ftFixedChar:
    case ftWideString: return size + 1;
    case ftBytes:
    case ftVarBytes: return size;
    case ftSmallint:
    case ftWord:
    case ftBoolean: return 2;
    case ftInteger:
    case ftAutoInc:
    case ftDate:
    case ftTime: return 4;
    case ftFloat:
    case ftCurrency:
    case ftDateTime:
    case ftLargeint: return 8;
    case ftBCD: return 34;
    default: return 0;
  }
}

void StoreValue(TFieldType type, int size, const TVariant& value, void* stored) {
  switch (type) {
    case ftString:
    case ftFixedChar:
    case ftWideString:
    case ftBytes:
    case ftVarBytes: {
      const std::string text = value.AsString();
      const std::size_t room = static_cast<std::size_t>(size), used = std::min(text.size(), room);
      std::memcpy(stored, text.data(), used);
      std::memset(static_cast<char*>(stored) + used, 0, static_cast<std::size_t>(StoredSize(type, size)) - used);
      return;
    }
    case ftSmallint: return PutInteger<std::int16_t>(stored, value);
    case ftWord: return PutInteger<std::uint16_t>(stored, value);
    case ftInteger:
    case ftAutoInc: return PutInteger<std::int32_t>(stored, value);
    case ftLargeint: return PutInteger<std::int64_t>(stored, value);
    case ftBoolean: return Put<std::int16_t>(stored, value.AsBoolean());
    case ftFloat: return Put(stored, value.AsFloat());
    case ftCurrency: return Put(stored, value.AsCurrency().AsFloat());
    case ftBCD: {  // rounded once: 4.68495 is 4.68, not 4.69 by way of 4.6850
      const bool exact = value.Kind() == TVariant::Money;
      const TCurrency amount = exact ? value.AsCurrency() : RoundFloatTo(std::clamp(size, 0, 4), value.AsFloat());
      return PutBCD(static_cast<unsigned char*>(stored), size, amount);
    }
    case ftDate: return Put<std::int32_t>(stored, ToTimeStamp(value.AsDateTime()).Day + DayOfStorage);
    case ftTime: return Put<std::int32_t>(stored, ToTimeStamp(value.AsDateTime()).Milliseconds);
    case ftDateTime: {
      const TTimeStamp stamp = ToTimeStamp(value.AsDateTime());
      return Put(stored, (stamp.Day + DayOfStorage) * DayMilliseconds + stamp.Milliseconds);
    }
    default: throw EConvertError("A value of this type cannot be stored");
  }
}

TVariant LoadValue(TFieldType type, int size, const void* stored) {
  const char* bytes = static_cast<const char*>(stored);
  switch (type) {
    case ftString:
    case ftFixedChar:
    case ftWideString: return std::string_view(bytes, std::find(bytes, bytes + size, '\0') - bytes);
    case ftBytes:
    case ftVarBytes: return std::string_view(bytes, static_cast<std::size_t>(size));
    case ftSmallint: return Get<std::int16_t>(stored);
    case ftWord: return Get<std::uint16_t>(stored);
    case ftInteger:
    case ftAutoInc: return Get<std::int32_t>(stored);
    case ftLargeint: return Get<std::int64_t>(stored);
    case ftBoolean: return Get<std::int16_t>(stored) != 0;
    case ftFloat: return Get<double>(stored);
    case ftCurrency: {
      const double value = Get<double>(stored);
      return std::abs(value) < 9e14 ? TVariant(TCurrency(value)) : TVariant(value);
    }
    case ftBCD: return GetBCD(static_cast<const unsigned char*>(stored));
    case ftDate: {
      const std::int64_t day = Get<std::int32_t>(stored);
      return day >= 0 && day < 4e6 ? TVariant::OfDate(static_cast<double>(day - DayOfStorage)) : TVariant();
    }
    case ftTime: return TVariant::OfDate(Get<std::int32_t>(stored) / DayMilliseconds);
    case ftDateTime: {
      const double value = Get<double>(stored), day = std::floor(value / DayMilliseconds);
      if (!(day >= 0 && day < 4e6)) return {};
      return TVariant::OfDate(
          FromTimeStamp({static_cast<int>(day) - DayOfStorage, static_cast<int>(value - day * DayMilliseconds)}));
    }
    default: return {};
  }
}
