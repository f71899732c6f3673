#include "controls/services/date_text.h"

#include <algorithm>

#include "controls/services/string_routines.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"
#include "platform/widgets/edit.h"

namespace {

std::string_view From(std::string_view text, int pos) {
  return text.substr(std::min(static_cast<std::size_t>(pos), text.size()));
}

void SkipSpaces(std::string_view text, int& pos) {
  while (From(text, pos).starts_with(' ')) ++pos;
}

// Up to four digits, or the short name of a month.
std::optional<int> ScanNumberOrMonth(std::string_view text, int& pos) {
  SkipSpaces(text, pos);
  const int start = pos;
  int number = 0;
  for (std::string_view rest; number < 1000 && !(rest = From(text, pos)).empty() && IsDigit(rest[0]); ++pos)
    number = number * 10 + (rest[0] - '0');
  if (pos > start) return number;
  for (int month = 0; month < 12; ++month) {
    if (!SameText(From(text, pos).substr(0, 3), Locale().ShortMonthNames[month])) continue;
    pos += 3;
    return month + 1;
  }
  return {};
}

bool ScanSymbol(std::string_view text, int& pos, std::string_view symbol) {
  SkipSpaces(text, pos);
  if (symbol.empty() || !SameText(From(text, pos).substr(0, symbol.size()), symbol)) return false;
  pos += static_cast<int>(symbol.size());
  return true;
}

bool ScanSeparator(std::string_view text, int& pos, char separator) { return ScanSymbol(text, pos, {&separator, 1}); }

bool AtEnd(std::string_view text, int pos) { return From(text, pos).empty(); }

struct TShownNumber {
  std::string Plain;  // without currency signs and separators, with a minus sign for "("
  bool Doubtful;      // the digits have something else between them: "5-3", "12$50", "12,50" where "," parts thousands
};

TShownNumber ReadShownNumber(std::string_view shown) {
  const char point = Locale().DecimalSeparator;
  const std::string text = ReplaceText(shown, Locale().CurrencyString, "$");
  const auto digit = [&](char c) { return IsDigit(c) || c == point; };
  const auto last_digit = std::find_if(text.rbegin(), text.rend(), digit).base();
  const auto parts_thousands = [&](std::string::const_iterator c) {
    const auto end = std::find_if_not(c + 1, text.end(), IsDigit);
    return (*c == Locale().ThousandSeparator || *c == ' ' || *c == '\xA0') && end - c == 4;
  };

  TShownNumber number{{}, false};
  bool negative = false, digits = false;
  for (auto c = text.begin(); c != text.end(); ++c) {
    if (digit(*c)) {
      number.Plain += *c;
      digits = true;
    } else if (*c == '(') {
      number.Plain += '-';
    } else if (*c == '-' && number.Plain.empty()) {
      negative = true;
    } else if (c < last_digit && (digits ? !parts_thousands(c) : std::string_view(".,:").find(*c) != text.npos)) {
      number.Doubtful = true;
    }
  }
  if (negative) number.Plain.insert(0, 1, '-');
  return number;
}

}  // namespace

// --- Beginnings ---------------------------------------------------------------------------------------------

std::optional<TDateTime> ScanDate(std::string_view text, int& pos, int epoch) {
  const TDateOrder order = GetDateOrder(Locale().ShortDateFormat);
  const char separator = Locale().DateSeparator;
  const std::optional<int> first = ScanNumberOrMonth(text, pos);
  if (!first || !ScanSeparator(text, pos, separator)) return {};
  const std::optional<int> second = ScanNumberOrMonth(text, pos);
  if (!second) return {};

  TDate date{};
  if (ScanSeparator(text, pos, separator)) {
    const std::optional<int> third = ScanNumberOrMonth(text, pos);
    if (!third) return {};
    if (order == doMonthDayYear) date = {*third, *first, *second};
    if (order == doDayMonthYear) date = {*third, *second, *first};
    if (order == doYearMonthDay) date = {*first, *second, *third};
    if (date.Year <= 99) {
      date.Year += epoch / 100 * 100;
      if (date.Year < epoch) date.Year += 100;
    }
  } else {
    const int year = DecodeDate(Today()).Year;
    date = order == doDayMonthYear ? TDate{year, *second, *first} : TDate{year, *first, *second};
  }
  SkipSpaces(text, pos);
  if (!IsDate(date.Year, date.Month, date.Day)) return {};
  return EncodeDate(date.Year, date.Month, date.Day);
}

std::optional<TDateTime> ScanTime(std::string_view text, int& pos) {
  const TLocale& locale = Locale();
  std::optional<int> hour = ScanNumberOrMonth(text, pos);
  if (!hour || !ScanSeparator(text, pos, locale.TimeSeparator)) return {};
  const std::optional<int> minute = ScanNumberOrMonth(text, pos);
  if (!minute) return {};
  std::optional<int> second = 0;
  if (ScanSeparator(text, pos, locale.TimeSeparator) && !(second = ScanNumberOrMonth(text, pos))) return {};

  const bool morning = ScanSymbol(text, pos, locale.TimeAMString) || ScanSymbol(text, pos, "AM");
  const bool afternoon = !morning && (ScanSymbol(text, pos, locale.TimePMString) || ScanSymbol(text, pos, "PM"));
  if (morning || afternoon) {
    if (*hour < 1 || *hour > 12) return {};
    hour = *hour % 12 + (afternoon ? 12 : 0);
  }
  SkipSpaces(text, pos);
  if (*hour > 23 || *minute > 59 || *second > 59) return {};
  return EncodeTime(*hour, *minute, *second);
}

std::optional<TDateTime> ScanDateText(std::string_view text, int epoch) {
  int pos = 0;
  return ScanDate(text, pos, epoch);
}

// --- Whole texts --------------------------------------------------------------------------------------------

namespace {

std::optional<TDateTime> WholeTime(std::string_view text, int pos = 0) {
  const std::optional<TDateTime> time = ScanTime(text, pos);
  return AtEnd(text, pos) ? time : std::nullopt;
}

std::optional<TDateTime> WholeDateTime(std::string_view text) {
  int pos = 0;
  const std::optional<TDateTime> date = ScanDate(text, pos);
  const std::optional<TDateTime> time = date ? WholeTime(text, pos) : std::nullopt;
  if (!time) return {};
  return *date < 0 ? *date - *time : *date + *time;
}

}  // namespace

bool IsValidDateText(std::string_view text) {
  int pos = 0;
  return ScanDate(text, pos) && AtEnd(text, pos);
}

bool IsValidTimeText(std::string_view text) { return WholeTime(text).has_value(); }
bool IsValidDateTimeText(std::string_view text) { return WholeDateTime(text).has_value(); }
TDateTime TextToDateOrZero(std::string_view text) { return ScanDateText(text).value_or(0); }
TDateTime TextToTimeOrZero(std::string_view text) { return WholeTime(text).value_or(0); }
TDateTime TextToDateTimeOrZero(std::string_view text) { return WholeDateTime(text).value_or(0); }

bool IsWholeNumberText(std::string_view text) {
  if (text.size() > 1 && text[0] == '-') text.remove_prefix(1);
  return std::all_of(text.begin(), text.end(), IsDigit);
}

bool IsFloatText(std::string_view text) { return text.empty() || TryStrToFloat(text); }

std::optional<double> TextToNumber(std::string_view text, std::string_view display_format) {
  if (text.empty()) return 0;
  const std::optional<double> exact = TryStrToFloat(text);
  const TShownNumber shown = exact ? TShownNumber{} : ReadShownNumber(text);
  const std::optional<double> value = exact ? exact : TryStrToFloat(shown.Plain);
  if (!value) return {};
  const auto shows = [&](double number) {
    return !display_format.empty() && FormatFloat(display_format, number) == text;
  };
  if (shows(*value)) return value;
  if (*value > 0 && shows(-*value)) return -*value;
  if (shown.Doubtful) return {};
  // "56-" is negative. In "45.-", "45:-" and "45.--" the minus only says that there are no cents.
  const std::string_view all = Trim(text);
  const bool minus_behind = all.ends_with('-') && std::string_view(".,:-").find(all[all.size() - 2]) == all.npos;
  return *value > 0 && minus_behind ? -*value : value;
}

// --- Days ---------------------------------------------------------------------------------------------------

int NextDayOfMonth(int year, int month, int day) { return day >= DaysInMonth(year, month) ? 1 : day + 1; }
int PriorDayOfMonth(int year, int month, int day) { return day <= 1 ? DaysInMonth(year, month) : day - 1; }

// --- Parts of a date or time in an edit ---------------------------------------------------------------------

TDateOrder GetDateOrder(std::string_view date_format) {
  const std::size_t first = date_format.find_first_of("dmyDMY");
  const char letter = first == date_format.npos ? 'm' : LowerCase(date_format[first]);
  return letter == 'd' ? doDayMonthYear : letter == 'y' ? doYearMonthDay : doMonthDayYear;
}

namespace {

// In which order a date has its parts, by TDateOrder.
constexpr TDateTimePart DateFields[3][3] = {
    {dpMonth, dpDay, dpYear}, {dpDay, dpMonth, dpYear}, {dpYear, dpMonth, dpDay}};

TDateTimePart TimeFieldAtPos(int caret, std::string_view text, int pos) {
  int part = 0, last_separator = 100;
  for (;; ++part, ++pos) {
    const std::string token = GetNextToken(text, Locale().TimeSeparator, pos);
    if (token.empty() || pos < 0 || caret < pos) break;
    if (part == 1) last_separator = pos;
  }
  if (part == 2 && caret > last_separator + 2) return dpAMPM;
  return static_cast<TDateTimePart>(dpHour + std::min(part, 2));
}

}  // namespace

TDateTimePart GetDateTimeFieldAtPos(int caret, std::string_view text, bool time_only) {
  if (time_only) return TimeFieldAtPos(caret, text, 0);
  int pos = 0;
  const bool date = ScanDate(text, pos).has_value();
  if (date && (caret > pos || (caret == pos && pos > 0 && text[static_cast<std::size_t>(pos) - 1] == ' ')))
    return TimeFieldAtPos(caret, text, pos);

  pos = 0;
  int part = 0;
  for (;; ++part) {
    const std::string token = GetNextToken(text, Locale().DateSeparator, pos);
    if (token.empty() || pos < 0 || caret < pos) break;
  }
  return part > 2 ? dpDay : DateFields[GetDateOrder(Locale().ShortDateFormat)][part];
}

void SelectDateTimeField(TDateTimePart field, TCustomEdit& edit, bool time_only) {
  const std::string text = edit.Text();
  const bool time = field >= dpHour;
  int pos = 0, part = std::min(field - dpHour, 2);
  if (!time) {
    const auto& fields = DateFields[GetDateOrder(Locale().ShortDateFormat)];
    part = static_cast<int>(std::find(fields, fields + 3, field) - fields);
  } else if (!time_only && !ScanDate(text, pos)) {
    pos = -1;
  }

  int start = 0;
  std::string token;
  for (; part >= 0; --part) {
    start = pos;
    token = GetNextToken(text, time ? Locale().TimeSeparator : Locale().DateSeparator, pos);
  }
  if (start < 0) return edit.SetSelection(0, 0);
  const std::size_t blank = token.find(' ');
  if (field == dpAMPM && blank != token.npos) {
    start += static_cast<int>(blank) + 1;
    token.erase(0, blank + 1);
  } else {
    token.resize(std::min(blank, token.size()));
  }
  edit.SetSelection(start, start + static_cast<int>(token.size()));
}
