/*
 * Converts days, times, numbers, booleans and money to text that is the same in every locale, and
 * back. The readers return an empty optional for text they refuse; the converters hand that to
 * Valid, which raises, while the checks only ask whether there is a result. Days count from 1
 * January of year 1 as day 1, and 0 stands for no date. Money is held in whole ten-thousandths.
 * Texts of old tables are brought into the same form, floats and money by way of the same readers.
 */
#include "db/values/value_text.h"

#include <charconv>
#include <cmath>
#include <optional>

#include "db/values/text_helpers.h"
#include "platform/core/clock.h"
#include "platform/core/exceptions.h"
#include "platform/core/text.h"
#include "platform/data/stored_value.h"

namespace {

constexpr std::int32_t LastDay = 3'652'059;  // 31 December 9999

[[noreturn]] void RaiseConvertError(std::string_view text, std::string_view kind) {
  throw EConvertError("'" + std::string(text) + "' is not a valid " + std::string(kind));
}

template <class T>
T Valid(std::optional<T> value, std::string_view text, std::string_view kind) {
  if (!value) RaiseConvertError(text, kind);
  return *value;
}

// --- Reading -----------------------------------------------------------------------------------------------

template <class T>
std::optional<T> ReadInteger(std::string_view text) {
  text = StrTrimChar(text);
  // from_chars knows no plus sign, so it goes here. Before a minus it stays, and "+-1" fails.
  if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
  T value{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size()) return {};
  return value;
}

// Takes the text up to the separator, which goes as well. Nothing when there is none.
std::optional<std::string_view> TakeUntil(char separator, std::string_view& text) {
  const std::size_t end = text.find(separator);
  if (end == text.npos) return {};
  const std::string_view part = text.substr(0, end);
  text.remove_prefix(end + 1);
  return part;
}

// What follows the second dash is the day, so "2004-1-1-1" fails on "1-1". EncodeDay gives 0 for a
// date the calendar lacks, such as 2003-02-29, and that becomes nothing.
std::optional<std::int32_t> ReadDate(std::string_view text) {
  const auto year = TakeUntil('-', text);
  const auto month = year ? TakeUntil('-', text) : std::nullopt;
  if (!month) return {};
  const auto y = ReadInteger<int>(*year), m = ReadInteger<int>(*month), d = ReadInteger<int>(text);
  const std::int32_t day = y && m && d ? EncodeDay(*y, *m, *d) : 0;
  return day ? std::optional(day) : std::nullopt;
}

// A text with "am" or "pm" counts 12 hours.
enum THalf { WholeDay, Morning, Evening };

std::optional<std::int32_t> EncodeTime(THalf half, std::optional<int> hour, std::optional<int> minute,
                                       std::optional<int> second, std::optional<int> milliseconds) {
  if (!hour || !minute || !second || !milliseconds) return {};
  // 12 becomes 0 before the evening adds its 12 hours: "12:15 am" is 00:15 and "12:15 pm" is
  // 12:15.
  if (half != WholeDay && *hour == 12) hour = 0;
  // The range check keeps a huge hour from overflowing and -1 from turning into 11. 13 PM becomes
  // 25 and fails below.
  if (half == Evening && *hour >= 0 && *hour < 24) *hour += 12;
  const auto within = [](int value, int end) { return value >= 0 && value < end; };
  if (!within(*hour, 24) || !within(*minute, 60) || !within(*second, 60) || !within(*milliseconds, 1000)) return {};
  return ((*hour * 60 + *minute) * 60 + *second) * 1000 + *milliseconds;
}

std::optional<std::int32_t> ReadTime(std::string_view given) {
  // The mark for the half of the day is cut out of this copy. The views taken later point into it,
  // so it must not change after the loop.
  std::string digits(given);
  THalf half = WholeDay;
  for (const auto& [sign, meant] : {std::pair("am", Morning), std::pair("pm", Evening)}) {
    const std::size_t at = LowerCase(digits).find(sign);
    // Only the first mark found is cut out; a second one stays and fails as part of a number.
    if (half != WholeDay || at == digits.npos) continue;
    digits.erase(at, 2);
    half = meant;
  }
  std::string_view text = StrTrimChar(digits);
  const auto hour = TakeUntil(':', text);
  if (!hour) return {};
  const auto minute = TakeUntil(':', text);
  if (!minute) return EncodeTime(half, ReadInteger<int>(*hour), ReadInteger<int>(text), 0, 0);
  // Digits behind the point count milliseconds: "9.40" is 9 seconds and 40 milliseconds. Without a
  // point the whole rest is seconds.
  const auto second = TakeUntil('.', text);
  return EncodeTime(half, ReadInteger<int>(*hour), ReadInteger<int>(*minute), ReadInteger<int>(second.value_or(text)),
                    second ? ReadInteger<int>(text) : 0);
}

std::optional<double> ReadDateTime(std::string_view text) {
  text = StrTrimChar(text);
  // A time alone falls on 30 December 1899, a date alone at midnight.
  std::optional<std::int32_t> day = DayOf1899, time = 0;
  if (const std::size_t blank = text.find(' '); blank != text.npos) {
    day = ReadDate(text.substr(0, blank));
    time = ReadTime(text.substr(blank + 1));
  } else if (text.find(':') != text.npos) {
    time = ReadTime(text);
  } else {
    day = ReadDate(text);
  }
  if (!day || !time) return {};
  return TMoment{*day, *time}.TimeStamp();
}

std::optional<bool> ReadBoolean(std::string_view text) {
  if (SameText(text, "true")) return true;
  if (SameText(text, "false")) return false;
  return {};
}

// Numbers with a point, whatever the user's locale.
const TLocale& Plain() {
  static const TLocale plain;
  return plain;
}

std::optional<double> ReadFloat(std::string_view text) { return TryStrToFloat(text, Plain()); }

// Digit by digit, so that no amount of money loses a ten-thousandth on its way through a double.
std::optional<TCurrency> ReadCurrency(std::string_view text, int places = 4) {
  places = std::clamp(places, 0, 4);
  // Checks the form of the text, on which the loop below relies when it skips whatever is neither
  // digit nor point.
  const std::optional<double> value = ReadFloat(text);
  // The bound lies above the largest amount, 922337203685477.5807, since a double is too coarse
  // there. Overflow while the digits are shifted settles the exact limit.
  if (!value || std::abs(*value) > 922'337'203'685'478.0) return {};
  // The loop cannot follow an exponent, so only such texts take their value from the double.
  if (text.find_first_of("eE") != text.npos)
    return std::abs(*value) < 922'337'203'685'477.0 ? std::optional(TCurrency(RoundFloatTo(places, *value)))
                                                    : std::nullopt;
  std::int64_t units = 0;
  int decimals = -1;  // behind the point
  bool fits = true, round_up = false;
  const auto shift = [&](int digit) {
    fits = fits && !__builtin_mul_overflow(units, 10, &units) && !__builtin_add_overflow(units, digit, &units);
  };
  // With 2 places "1.005" collects 1, 0 and 0, and the 5 at the first dropped place sets round_up.
  // Later digits change nothing.
  for (char c : text) {
    if (c == '.') decimals = 0;
    if (!IsDigitChar(c)) continue;
    if (decimals < places) shift(c - '0');
    if (decimals == places) round_up = c >= '5';
    if (decimals >= 0) ++decimals;
  }
  for (decimals = std::max(decimals, 0); decimals < places; ++decimals) shift(0);
  // This step belongs between the two fillings, while 1 is worth the last kept place: for "1.005"
  // with 2 places 100 becomes 101 and then 10100, which is 1.01.
  if (round_up) fits = fits && !__builtin_add_overflow(units, 1, &units);
  for (int place = places; place < 4; ++place) shift(0);
  if (!fits) return {};
  return TCurrency::OfUnits(text.find('-') == text.npos ? units : -units);
}

std::string Padded(int number, std::size_t length) {
  std::string text = std::to_string(number);
  return text.size() < length ? text.insert(0, length - text.size(), '0') : text;
}

std::int64_t PowerOf10(int exponent) {
  std::int64_t power = 1;
  while (exponent-- > 0) power *= 10;
  return power;
}

}  // namespace

// --- Days and moments --------------------------------------------------------------------------------------

TMoment SplitTimeStamp(double timestamp) {
  // Rounding first moves a moment 0.4 milliseconds before midnight to the next day instead of
  // yielding 86,400,000 milliseconds. floor keeps the milliseconds from going negative: -1 is day
  // -1 with 86,399,999.
  const double whole = std::round(timestamp), day = std::floor(whole / DayMilliseconds);
  // The negated test catches NaN too, and the bound keeps the day within 32 bits. Whatever fails
  // it gives day 0 at midnight.
  if (!(std::abs(day) < 2e9)) return {};
  return {static_cast<std::int32_t>(day), static_cast<std::int32_t>(whole - day * DayMilliseconds)};
}

TMoment ToMoment(TDateTime value) {
  const TTimeStamp stamp = ToTimeStamp(value);
  return {stamp.Day + DayOf1899, stamp.Milliseconds};
}

TMoment CurrentMoment() { return ToMoment(Now()); }

// The range is checked before the subtraction, which would overflow near the lowest integer.
TDate DecodeDay(std::int32_t day) { return day < 1 || day > LastDay ? TDate{0, 0, 0} : DecodeDate(day - DayOf1899); }

std::int32_t EncodeDay(int year, int month, int day) {
  return IsDate(year, month, day) ? static_cast<std::int32_t>(EncodeDate(year, month, day)) + DayOf1899 : 0;
}

// The second remainder brings negative days into 0 to 6 as well; day 0 gives 7.
int ISODayOfWeek(std::int32_t day) { return ((day % 7 + 6) % 7) + 1; }  // day 1 is a Monday

int DayOfYear(std::int32_t day) {
  const TDate date = DecodeDay(day);
  return date.Year == 0 ? 0 : day - EncodeDay(date.Year, 1, 1) + 1;
}

int ISOWeekOfYear(std::int32_t day) {
  if (DecodeDay(day).Year == 0) return 0;
  // 1 January 2005 is a Saturday, so its Thursday is 30 December 2004, day 365, and (365 + 6) / 7
  // gives week 53.
  const std::int32_t thursday = day - ISODayOfWeek(day) + 4;  // lies in the year that its week belongs to
  return thursday > LastDay ? 52 : (DayOfYear(thursday) + 6) / 7;
}

// --- Texts -------------------------------------------------------------------------------------------------

std::string DateToSQLText(std::int32_t day) {
  const TDate date = DecodeDay(day);
  return Padded(date.Year, 4) + "-" + Padded(date.Month, 2) + "-" + Padded(date.Day, 2);
}

std::string TimeToSQLText(bool hours24, std::int32_t milliseconds) {
  // Wraps any number into one day, negative ones too: -3,600,000 becomes 82,800,000, which is
  // 23:00.
  const int all = (milliseconds % DayMilliseconds + DayMilliseconds) % DayMilliseconds;
  const int hour = all / 3'600'000, second = all / 1000 % 60;
  // On the 12-hour clock hour 0 gives 11 + 1 = 12 and hour 13 gives 0 + 1 = 1.
  std::string text = Padded(hours24 ? hour : (hour + 11) % 12 + 1, 2) + ":" + Padded(all / 60'000 % 60, 2);
  if (second != 0) {
    text += ":" + Padded(second, 2);
    if (all % 1000 != 0) text += "." + std::to_string(all % 1000);
  }
  if (!hours24) text += hour < 12 ? " AM" : " PM";
  return text;
}

std::string DateTimeToSQLText(bool hours24, double timestamp) {
  const TMoment moment = SplitTimeStamp(timestamp);
  return DateToSQLText(moment.Day) + " " + TimeToSQLText(hours24, moment.Milliseconds);
}

std::string BooleanToSQLText(bool value) { return value ? "True" : "False"; }

std::string FloatToSQLText(double value) {
  return FloatToStr(value + 0.0, Plain());  // no "-0"
}

std::string CurrencyToSQLText(TCurrency value) { return CurrToStr(value, Plain()); }

std::int32_t SQLTextToDate(std::string_view text) { return Valid(ReadDate(text), text, "date"); }
std::int32_t SQLTextToTime(std::string_view text) { return Valid(ReadTime(text), text, "time"); }
double SQLTextToDateTime(std::string_view text) { return Valid(ReadDateTime(text), text, "date and time"); }
bool SQLTextToBoolean(std::string_view text) { return Valid(ReadBoolean(text), text, "boolean"); }
std::int64_t SQLTextToInteger(std::string_view text) {
  return Valid(ReadInteger<std::int64_t>(text), text, "integer value");
}
double SQLTextToFloat(std::string_view text) { return Valid(ReadFloat(text), text, "floating point value"); }
// Rounds straight from the digits: "1.00495" with 2 decimals is 1.00, while a stop at 4 would make
// it 1.0050 and then 1.01.
TCurrency SQLTextToCurrency(std::string_view text, int decimals) {
  return Valid(ReadCurrency(text, decimals), text, "currency value");
}

std::string NumberToSQLText(std::string_view number, char separator) {
  std::string text(number);
  // With a comma as separator "1.5" becomes "1?5", so that it fails to read instead of passing as
  // one and a half.
  if (separator != '.')
    for (char& c : text) c = c == separator ? '.' : c == '.' ? '?' : c;
  return text;
}

bool IsSQLDateText(std::string_view text) { return ReadDate(text).has_value(); }
bool IsSQLTimeText(std::string_view text) { return ReadTime(text).has_value(); }
bool IsSQLDateTimeText(std::string_view text) { return ReadDateTime(text).has_value(); }
bool IsSQLBooleanText(std::string_view text) { return ReadBoolean(text).has_value(); }
bool IsSQLFloatText(std::string_view text) { return ReadFloat(text).has_value(); }
bool IsSQLCurrencyText(std::string_view text) { return ReadCurrency(text).has_value(); }
bool IsWordText(std::string_view text) { return ReadInteger<std::uint16_t>(text).has_value(); }
bool IsSmallIntText(std::string_view text) { return ReadInteger<std::int16_t>(text).has_value(); }
bool IsIntegerText(std::string_view text) { return ReadInteger<std::int32_t>(text).has_value(); }
bool IsLargeIntText(std::string_view text) { return ReadInteger<std::int64_t>(text).has_value(); }

// A timestamp takes all three words, as its reader takes a date or a time alone. Types without a
// case accept every text.
bool IsValidFieldValue(std::string_view text, EngineFieldType type) {
  if (text.empty()) return true;
  switch (type) {
    case eftDate: return SameText(text, "CURRENT_DATE") || IsSQLDateText(text);
    case eftTime: return SameText(text, "CURRENT_TIME") || IsSQLTimeText(text);
    case eftTimeStamp:
      return SameText(text, "CURRENT_TIMESTAMP") || SameText(text, "CURRENT_DATE") || SameText(text, "CURRENT_TIME") ||
             IsSQLDateTimeText(text);
    case eftBoolean: return IsSQLBooleanText(text);
    case eftInt16: return IsSmallIntText(text);
    case eftInt32: return IsIntegerText(text);
    case eftWord: return IsWordText(text);
    case eftInt64: return IsLargeIntText(text);
    case eftFloat: return IsSQLFloatText(text);
    case eftBCD: return IsSQLCurrencyText(text);
    default: return true;
  }
}

// --- Numbers -----------------------------------------------------------------------------------------------

TCurrency RoundCurrencyTo(int decimals, TCurrency value, double more) {
  constexpr double noise = 1e-6;  // of a calculation in several steps
  const std::int64_t unit = PowerOf10(4 - std::clamp(decimals, 0, 4));
  // 46850 with `more` at -0.5 stands for 46849.5: one unit less leaves a rest of 49 out of 100,
  // and 2 decimals give 46800 instead of 46900.
  std::int64_t units = value.Units();
  // Every half is a whole number of units: what is short of it by a part of one is less.
  if (unit > 1 && units > 0 && more < -noise) --units;
  if (unit > 1 && units < 0 && more > noise) ++units;
  const std::int64_t rest = units % unit;
  units -= rest;
  // If the rounded amount does not fit, the value is returned unrounded.
  if (std::abs(rest) * 2 >= unit && rest != 0 && __builtin_add_overflow(units, rest < 0 ? -unit : unit, &units))
    return value;
  return TCurrency::OfUnits(units);
}

void CurrencyToBCD(int decimals, void* bcd, TCurrency value) { StoreValue(ftBCD, decimals, value, bcd); }

TCurrency BCDToCurrency(const void* bcd) { return LoadValue(ftBCD, 0, bcd).AsCurrency(); }

TCurrency LegacyBCDToCurrency(std::int64_t value) {
  // 752 is 75 with 2 decimals, so 75 * 100 makes 7500 units, or 0.75. The remainder carries the
  // sign, hence abs.
  const int decimals = static_cast<int>(std::abs(value % 10));
  std::int64_t units = value / 10;
  if (decimals > 4) {
    // 1234567895 is 123456789 with 5 decimals: 12345678 and a rest of 9 out of 10, rounded to
    // 12345679.
    const std::int64_t unit = PowerOf10(decimals - 4), rest = units % unit;
    units = units / unit + (std::abs(rest) * 2 >= unit ? (rest < 0 ? -1 : 1) : 0);
  } else if (__builtin_mul_overflow(units, PowerOf10(4 - decimals), &units)) {
    return {};
  }
  return TCurrency::OfUnits(units);
}

// --- Texts of old tables -----------------------------------------------------------------------------------

namespace {

// "1.234,5": the signs between thousands go where they stand in their places. People type a plain blank or apostrophe
// for those of print.
std::string WithoutThousands(std::string_view text, const TLocale& locale) {
  constexpr char print_blank = '\xA0', print_apostrophe = '\x92';
  const char sign = locale.ThousandSeparator;
  const char typed = sign == print_blank ? ' ' : sign == print_apostrophe ? '\'' : sign;
  std::string plain;
  const std::size_t end = std::min(text.find(locale.DecimalSeparator), text.size());
  for (std::size_t i = 0; i < text.size(); ++i) {
    // Separators count back in fours from the decimals or the end. The point in "1.234,5" goes; in
    // "1.5" it stays, and the number then fails instead of reading as 15.
    const bool in_place = i > 0 && i < end && (end - i) % 4 == 0 && (text[i] == sign || text[i] == typed);
    if (!in_place) plain += text[i];
  }
  return plain;
}

std::string LegacyMoment(std::string_view given, EngineFieldType type, const TLocale& locale) {
  std::string_view text = given;
  const auto is = [&](const char* word) { return SameText(text, word); };
  if (type == eftTimeStamp && is("NOW")) return "CURRENT_TIMESTAMP";
  if (type != eftTime && is("DATE")) return "CURRENT_DATE";
  if (type != eftDate && is("TIME")) return "CURRENT_TIME";
  if (text.ends_with(locale.DateSeparator)) text.remove_suffix(1);  // "2004.12.31."
  if (type != eftTime)
    if (const auto date = TryStrToDate(text, locale)) return DateToSQLText(ToMoment(*date).Day);
  if (type != eftDate)
    if (const auto time = TryStrToTime(text, locale)) return TimeToSQLText(true, ToMoment(*time).Milliseconds);
  if (type == eftTimeStamp)
    if (const auto both = TryStrToDateTime(text, locale)) return DateTimeToSQLText(true, ToMoment(*both).TimeStamp());
  // Text that does not read keeps the separator cut off above.
  return std::string(given);
}

}  // namespace

std::string ConvertLegacyValueText(std::string_view text, EngineFieldType type, const TLocale& written_in) {
  if (text.empty()) return {};
  // Thousands go first, since their places are counted from the decimal separator as it was
  // written.
  const auto number = [&] { return NumberToSQLText(WithoutThousands(text, written_in), written_in.DecimalSeparator); };
  switch (type) {
    case eftDate:
    case eftTime:
    case eftTimeStamp: return LegacyMoment(text, type, written_in);
    case eftFloat: return FloatToSQLText(SQLTextToFloat(number()));
    case eftBCD: return CurrencyToSQLText(SQLTextToCurrency(number()));
    default: return std::string(text);
  }
}
