/*
 * Converts a stored field value to another field type within the same buffer. ConvertFieldValue
 * copies the value, clears the buffer and lets Convert choose by the source type; the functions
 * for text, float, currency and timestamp then choose by the target type. TDestination does the
 * writing and answers whether its type takes the value. A refusal comes back as false, and an
 * EConvertError thrown on the way is turned into false at the top.
 */
#include "db/values/value_conversion.h"

#include <algorithm>
#include <cmath>

#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/exceptions.h"
#include "platform/data/stored_value.h"

namespace {

// The greatest int64, 2^63 - 1, has no exact double, so the limit is the power itself and values
// must stay below it.
constexpr double TooLarge = 0x1p63;  // for an int64

[[noreturn]] void RaiseOutOfRange() { throw EConvertError("The value is out of range"); }

// Rounds towards zero.
std::int64_t Whole(double value) {
  // Written as a negation so that NaN, for which each comparison is false, is refused as well. The
  // cast below is undefined for values outside the range.
  if (!(std::abs(value) < TooLarge)) RaiseOutOfRange();
  return static_cast<std::int64_t>(value);
}

TCurrency CurrencyOf(std::int64_t value) {
  std::int64_t units = 0;
  // Amounts count ten-thousandths, so whole numbers beyond about 922 trillion overflow and are
  // refused instead of wrapping.
  if (__builtin_mul_overflow(value, 10000, &units)) RaiseOutOfRange();
  return TCurrency::OfUnits(units);
}

// Where a converted value goes: a cleared buffer, read as the field it is for. The functions answer whether its type
// takes such a value.
struct TDestination {
  // The caller's own buffer; what is read during the conversion must therefore lie elsewhere.
  TValueBuffer& Value;
  EngineFieldType Type;
  int Size, Decimals;

  bool IsBytes() const { return Type == eftBytes || Type == eftVarBytes; }

  bool PutBytes(const void* bytes, std::size_t count) {
    // Cuts at the field's size and adds no zero. A shorter text ends in the zeros of the cleared
    // buffer.
    std::memcpy(Value.data(), bytes, std::min(count, static_cast<std::size_t>(Size)));
    return true;
  }
  bool PutText(std::string_view text) { return PutBytes(text.data(), text.size()); }
  bool PutBoolean(bool on) { return Put<std::uint16_t>(on); }
  bool PutAmount(const TVariant& amount) {
    StoreValue(ftBCD, Decimals, amount, Value.data());
    return true;
  }
  template <class T>
  bool Put(T number) {
    Store<T>(Value.data(), number);
    return true;
  }

  // Into one of the four types of whole numbers, whose low bits are kept.
  bool PutWhole(std::int64_t number) {
    // Signed and unsigned 16-bit fields share a branch because their low bits are the same: 70000
    // - 65536 leaves 4464, and -1 becomes FFFF.
    switch (Type) {
      case eftInt16:
      case eftWord: return Put(static_cast<std::uint16_t>(number));
      case eftInt32: return Put(static_cast<std::int32_t>(number));
      case eftInt64: return Put(number);
      default: return false;
    }
  }

  bool PutInteger(std::int64_t number) {
    switch (Type) {
      case eftString: return PutText(std::to_string(number));
      case eftFloat: return Put(static_cast<double>(number));
      case eftBCD: return PutAmount(CurrencyOf(number));
      default: return PutWhole(number);
    }
  }
};

// BCD values are the only ones with a text in the user's own writing, here and in ConvertCurrency.
bool ConvertText(std::string_view text, TDestination& to) {
  switch (to.Type) {
    case eftDate:
    case eftTime:
    case eftTimeStamp: return TextToDateTimeValue(text, to.Type, to.Value.data());
    case eftBoolean: return to.PutBoolean(SQLTextToBoolean(text));
    case eftInt16:
    case eftInt32:
    // The check comes first since PutWhole would quietly cut a number that is too long; it refuses
    // 99999999999 for an eftInt32.
    case eftWord: return IsIntegerText(text) && to.PutWhole(SQLTextToInteger(text));
    case eftInt64: return to.PutWhole(SQLTextToInteger(text));
    case eftFloat: return to.Put(SQLTextToFloat(text));
    // The user's decimal separator is replaced before parsing. The field's decimals go along so
    // that rounding happens once: 4.68495 gives 4.68, whereas by way of 4.6850 it would give 4.69.
    case eftBCD: return to.PutAmount(SQLTextToCurrency(NumberToSQLText(text, Locale().DecimalSeparator), to.Decimals));
    case eftBytes:
    case eftVarBytes: return to.PutText(text);
    default: return false;
  }
}

bool ConvertFloat(double value, TDestination& to) {
  switch (to.Type) {
    case eftString: return to.PutText(FloatToSQLText(value));
    case eftBCD: return to.PutAmount(value);
    default: return to.PutWhole(Whole(value));
  }
}

bool ConvertCurrency(TCurrency value, TDestination& to) {
  switch (to.Type) {
    case eftString: return to.PutText(CurrToStr(value));
    case eftFloat: return to.Put(value.AsFloat());
    // Integer division drops the fraction towards zero: -2.7 is -27000 units and becomes -2.
    default: return to.PutWhole(value.Units() / 10000);
  }
}

bool ConvertTimeStamp(double value, TDestination& to) {
  switch (to.Type) {
    case eftString: return to.PutText(DateTimeToSQLText(true, value));
    case eftDate: return to.Put(SplitTimeStamp(value).Day);
    case eftTime: return to.Put(SplitTimeStamp(value).Milliseconds);
    default: return false;
  }
}

bool Convert(EngineFieldType from, int from_size, TValueBuffer& source, TDestination& to) {
  const void* stored = source.data();
  const auto size = static_cast<std::size_t>(from_size);
  // Must precede the copy below, which takes the bytes from `source` as they lie: the fraction of
  // a timestamp is rounded away first.
  if (from == eftTimeStamp && to.IsBytes()) Store<double>(source.data(), std::round(Load<double>(stored)));
  // Bytes go unchanged into a field of another type, and values other than texts go unchanged into
  // bytes. A text takes the way through ConvertText, so that it ends at its zero.
  if (from == eftBytes || from == eftVarBytes || (from != eftString && to.IsBytes())) return to.PutBytes(stored, size);

  switch (from) {
    case eftString: return ConvertText(StoredText(stored, size), to);
    case eftDate: {
      const auto day = Load<std::int32_t>(stored);
      if (to.Type == eftString) return to.PutText(DateToSQLText(day));
      // `&&` keeps Put from running for other types. A date becomes its midnight; a time, below,
      // falls on 30 December 1899.
      return to.Type == eftTimeStamp && to.Put(TMoment{day, 0}.TimeStamp());
    }
    case eftTime: {
      const auto time = Load<std::int32_t>(stored);
      if (to.Type == eftString) return to.PutText(TimeToSQLText(true, time));
      return to.Type == eftTimeStamp && to.Put(TMoment{DayOf1899, time}.TimeStamp());
    }
    case eftTimeStamp: return ConvertTimeStamp(Load<double>(stored), to);
    case eftBoolean: {
      const bool on = Load<std::uint16_t>(stored) != 0;
      if (to.Type == eftString) return to.PutText(BooleanToSQLText(on));
      return to.Type != eftFloat && to.PutInteger(on);
    }
    case eftInt16:
    case eftWord:
      if (to.Type == eftBoolean) return to.PutBoolean(Load<std::uint16_t>(stored) != 0);
      // Both branches widen to int, so FFFF is 65535 from an eftWord and -1 from an eftInt16.
      return to.PutInteger(from == eftWord ? Load<std::uint16_t>(stored) : Load<std::int16_t>(stored));
    case eftInt32: return to.PutInteger(Load<std::int32_t>(stored));
    case eftInt64: return to.PutInteger(Load<std::int64_t>(stored));
    case eftFloat: return ConvertFloat(Load<double>(stored), to);
    case eftBCD: return ConvertCurrency(BCDToCurrency(stored), to);
    default: return false;
  }
}

}  // namespace

bool ConvertFieldValue(EngineFieldType from, int from_size, TValueBuffer& value, EngineFieldType to, int to_size,
                       int to_decimals) {
  // Keeps reads and writes within the buffer whatever sizes the caller passes.
  from_size = std::clamp(from_size, 0, ValueBufferSize);
  to_size = std::clamp(to_size, 0, ValueBufferSize);
  const bool is_text = from == eftString, is_bytes = from == eftBytes || from == eftVarBytes;
  if (from == eftBlob || from == eftNone || from == eftRaw4 || from == eftRaw10) return true;
  // Texts and bytes go on, as their size may change. BCD to BCD ends here, so `to_decimals` does
  // not round it.
  if (from == to && !is_text && !is_bytes) return true;

  // The copy has to be made before the buffer is cleared, as both hold the same value.
  TValueBuffer source = value;
  value.fill(0);
  TDestination destination{value, to, to_size, to_decimals};
  if (to == eftBlob) return false;
  if (from == to && is_text) return destination.PutText(StoredText(source.data(), static_cast<std::size_t>(from_size)));
  try {
    return Convert(from, from_size, source, destination);
  } catch (const EConvertError&) {
    return false;
  }
}

bool TextToDateTimeValue(std::string_view text, EngineFieldType type, void* value) {
  switch (type) {
    case eftDate: {
      const bool valid = IsSQLDateText(text);
      // The text is parsed in full before Store writes, which is what lets `value` overlap it. A
      // text that is no date stores the default day.
      Store<std::int32_t>(value, valid ? SQLTextToDate(text) : DayOf1899);
      return valid;
    }
    case eftTime: {
      const bool valid = IsSQLTimeText(text);
      Store<std::int32_t>(value, valid ? SQLTextToTime(text) : 0);
      return valid;
    }
    case eftTimeStamp: {
      const bool valid = IsSQLDateTimeText(text);
      Store<double>(value, valid ? SQLTextToDateTime(text) : TMoment{DayOf1899, 0}.TimeStamp());
      return valid;
    }
    default: return true;
  }
}
