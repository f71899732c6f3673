#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "db/values/field_desc.h"
#include "platform/core/locale.h"
#include "platform/core/variant.h"

// Values as the engine and SQL write them, the same in every country: 2004-02-29, 14:05:09.250, True, 1.5. Dates, times
// and timestamps are numbers as fields store them (field_desc.h), not a TDateTime.

// --- Days and moments --------------------------------------------------------------------------------------

constexpr std::int32_t DayOf1899 = 693594;  // 30 December 1899, the day of a time without a date
constexpr std::int32_t DayMilliseconds = 86'400'000;

// A timestamp taken apart.
struct TMoment {
  std::int32_t Day = 0, Milliseconds = 0;

  double TimeStamp() const { return static_cast<double>(Day) * DayMilliseconds + Milliseconds; }
};
TMoment SplitTimeStamp(double timestamp);  // rounded to whole milliseconds
TMoment ToMoment(TDateTime value);
TMoment CurrentMoment();  // by the clock on the wall

// Days outside the years 1 to 9999 have no date: year, month and day are 0, and so is the day of such a date.
TDate DecodeDay(std::int32_t day);
std::int32_t EncodeDay(int year, int month, int day);

int ISODayOfWeek(std::int32_t day);   // Monday 1 to Sunday 7
int DayOfYear(std::int32_t day);      // 1 for 1 January
int ISOWeekOfYear(std::int32_t day);  // week 1 holds 4 January

// --- Texts -------------------------------------------------------------------------------------------------

std::string DateToSQLText(std::int32_t day);
std::string DateToSQLText(double) = delete;
std::string TimeToSQLText(bool hours24, std::int32_t milliseconds);  // else "01:00 PM"
std::string TimeToSQLText(bool, double) = delete;
std::string DateTimeToSQLText(bool hours24, double timestamp);
std::string BooleanToSQLText(bool value);
std::string FloatToSQLText(double value);  // up to 15 digits
std::string CurrencyToSQLText(TCurrency value);

// These raise EConvertError ("'30.2.2004' is not a valid date").
std::int32_t SQLTextToDate(std::string_view text);
std::int32_t SQLTextToTime(std::string_view text);
double SQLTextToDateTime(std::string_view text);  // a date, a time or both
bool SQLTextToBoolean(std::string_view text);
std::int64_t SQLTextToInteger(std::string_view text);
double SQLTextToFloat(std::string_view text);
TCurrency SQLTextToCurrency(std::string_view text, int decimals = 4);  // rounded once

// A number with `separator` before its decimals as SQL writes it, or a text that is no number if it was none.
std::string NumberToSQLText(std::string_view number, char separator);

// These raise nothing.
bool IsSQLDateText(std::string_view text);
bool IsSQLTimeText(std::string_view text);
bool IsSQLDateTimeText(std::string_view text);
bool IsSQLBooleanText(std::string_view text);
bool IsSQLFloatText(std::string_view text);
bool IsSQLCurrencyText(std::string_view text);
bool IsWordText(std::string_view text);      // 0 to 65535
bool IsSmallIntText(std::string_view text);  // -32768 to 32767
bool IsIntegerText(std::string_view text);   // 32 bits
bool IsLargeIntText(std::string_view text);  // 64 bits

// Whether a default, minimum or maximum suits a field of this type. Empty suits every one.
bool IsValidFieldValue(std::string_view text, EngineFieldType type);

// --- Numbers -----------------------------------------------------------------------------------------------

// Halves go away from zero. More than 4 decimals are 4. `more` is what the value has beside its ten-thousandths, in
// parts of one: 4.68495 becomes 4.68, though 4.6850 would be 4.69.
TCurrency RoundCurrencyTo(int decimals, TCurrency value, double more = 0);

// The 34 bytes of a BCD field: 32 digits, of them as many decimals as the field has, but no more than 4.
void CurrencyToBCD(int decimals, void* bcd, TCurrency value);
TCurrency BCDToCurrency(const void* bcd);           // 0 for bytes that are no such value
TCurrency LegacyBCDToCurrency(std::int64_t value);  // of tables before version 5: digits, the last one counts decimals

// --- Texts of old tables -----------------------------------------------------------------------------------

// A default, minimum or maximum of a table before version 5 as it is written now. The old one was written as in the
// country of the table's language: GetLocaleFormatSettings (collation.h). Dates and times that do not read stay as they
// are; other numbers that do not read raise EConvertError.
std::string ConvertLegacyValueText(std::string_view text, EngineFieldType type, const TLocale& written_in);
