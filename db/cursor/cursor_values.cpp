/*
 * Turns the text of a field's default, minimum or maximum into the stored form of its type, fills
 * new record buffers with the defaults and holds records against the limits. Defaults and limits
 * go through the same conversion, except that BCD limits are compared as currency. Checks run
 * field by field and raise an engine error with the field's name at the first rule broken.
 */
#include <cstring>

#include "db/cursor/data_cursor.h"
#include "db/values/collation.h"
#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

// Defaults and checks of a record's values.

namespace {

// Reads the value of a default, minimum or maximum. False: fields of this type have none.
bool ReadValueText(const TFieldDesc& desc, const std::string& text, TValueBuffer& value) {
  // std::string::copy writes no terminator: these zeros, and the last byte kept free below, end
  // the string.
  value.fill(0);
  void* at = value.data();
  switch (desc.Type) {
    case eftString: text.copy(reinterpret_cast<char*>(at), value.size() - 1); return true;
    case eftDate:
      Store<std::int32_t>(at, SameText(text, "CURRENT_DATE") ? CurrentMoment().Day : SQLTextToDate(text));
      return true;
    case eftTime:
      Store<std::int32_t>(at, SameText(text, "CURRENT_TIME") ? CurrentMoment().Milliseconds : SQLTextToTime(text));
      return true;
    case eftTimeStamp: {
      // CURRENT_DATE keeps today and sets the time to 0, CURRENT_TIME keeps the time and sets the
      // day to DayOf1899, and CURRENT_TIMESTAMP keeps both. Other text is parsed.
      TMoment moment = CurrentMoment();
      if (SameText(text, "CURRENT_DATE"))
        moment.Milliseconds = 0;
      else if (SameText(text, "CURRENT_TIME"))
        moment.Day = DayOf1899;
      else if (!SameText(text, "CURRENT_TIMESTAMP"))
        moment = SplitTimeStamp(SQLTextToDateTime(text));
      Store<double>(at, moment.TimeStamp());
      return true;
    }
    case eftBoolean: Store<std::uint16_t>(at, SQLTextToBoolean(text)); return true;
    // One cast serves both types: -1 is stored as 0xFFFF, which reads as -1 again in a signed
    // field.
    case eftInt16:
    case eftWord: Store<std::uint16_t>(at, static_cast<std::uint16_t>(StrToInt(Trim(text)))); return true;
    case eftInt32: Store<std::int32_t>(at, StrToInt(Trim(text))); return true;
    case eftInt64: Store<std::int64_t>(at, StrToInt64(Trim(text))); return true;
    case eftFloat: Store<double>(at, SQLTextToFloat(text)); return true;
    case eftBCD: CurrencyToBCD(desc.Decimals, at, SQLTextToCurrency(text)); return true;
    default: return false;
  }
}

// Returns a number below, at or above 0 as the value lies below, at or above the limit. Booleans have no limits: 0.
int CompareWithLimit(const TFieldDesc& desc, const std::string& limit_text, const TValueBuffer& value,
                     const TDataCursor& cursor) {
  if (desc.Type == eftBCD) {  // compared in full, because the limit may have more decimals than the field
    const std::int64_t units = BCDToCurrency(value.data()).Units(), edge = SQLTextToCurrency(limit_text).Units();
    return (units > edge) - (units < edge);
  }
  TValueBuffer limit;
  // 0 passes both checks, so a type without text values is never refused for its limits.
  if (desc.Type == eftBoolean || !ReadValueText(desc, limit_text, limit)) return 0;
  if (desc.Type == eftString)
    return CompareLocaleStrings(cursor.LanguageID(), cursor.SortID(), StoredText(value.data(), desc.DataSize), false, 0,
                                StoredText(limit.data(), limit.size()));
  const auto load = [&](const TValueBuffer& stored) {
    return LoadExpValue(desc.Type, desc.SubType, desc.Decimals, stored.data(), desc.DataSize);
  };
  const TExpValue a = load(value), b = load(limit);
  // Integer decides first, and Float counts only where the Integers are equal.
  const int order = (a.Integer > b.Integer) - (a.Integer < b.Integer);
  return order != 0 ? order : (a.Float > b.Float) - (a.Float < b.Float);
}

}  // namespace

void TDataCursor::ClearRecordBuffer(std::uint8_t* buffer) const {
  std::memset(buffer, 0, static_cast<std::size_t>(record_size_));
}

// The buffer is cleared even without defaults, so nothing of an earlier record stays in it.
void TDataCursor::InitDefaults(std::uint8_t* buffer) {
  ClearRecordBuffer(buffer);
  if (!has_defaults_) return;
  TValueBuffer value;
  for (int i = 1; i <= GetTableFieldCount(); ++i) {
    const TFieldDesc& desc = GetTableFieldDesc(i);
    if (!desc.Default.empty() && ReadValueText(desc, desc.Default, value))
      WriteFieldValue(desc, buffer, value.data(), false, false);
  }
}

void TDataCursor::CheckRecordValues(const std::uint8_t* buffer) {
  if (!has_value_checks_) return;
  for (int i = 1; i <= GetTableFieldCount(); ++i) CheckFieldValue(GetTableFieldDesc(i), buffer);
}

void TDataCursor::CheckFieldValue(const TFieldDesc& desc, const std::uint8_t* buffer) {
  if (!desc.Required && desc.Minimum.empty() && desc.Maximum.empty()) return;
  TValueBuffer value{};
  const bool has_value = ReadFieldValue(desc, buffer, value.data());
  // A field without a value is compared as zeros: with a minimum of 1, an empty Int32 field is
  // refused although it isn't required.
  if (!has_value) value.fill(0);
  // Comes before the limits, so that a missing value is reported as missing and not as too small.
  // The limits themselves are allowed values.
  if (desc.Required && !has_value) Raise(ENGINE_REQDERR, desc.Name);
  if (!desc.Minimum.empty() && CompareWithLimit(desc, desc.Minimum, value, *this) < 0)
    Raise(ENGINE_MINVALERR, desc.Name);
  if (!desc.Maximum.empty() && CompareWithLimit(desc, desc.Maximum, value, *this) > 0)
    Raise(ENGINE_MAXVALERR, desc.Name);
}
