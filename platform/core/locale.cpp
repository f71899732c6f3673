#include "platform/core/locale.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/core/clock.h"
#include "platform/core/exceptions.h"
#include "platform/core/text.h"

namespace {

template <class T>
T Need(std::optional<T> value, std::string_view kind, std::string_view text) {
  if (!value) throw EConvertError("'" + std::string(text) + "' is not a valid " + std::string(kind));
  return *value;
}

// Takes a quoted text from the front of a format, or one plain character.
std::string_view TakeLiteral(std::string_view& format) {
  const bool quoted = format[0] == '\'' || format[0] == '"';
  const std::size_t end = quoted ? std::min(format.find(format[0], 1), format.size()) : 1;
  const std::string_view literal = quoted ? format.substr(1, end - 1) : format.substr(0, 1);
  format.remove_prefix(std::min(end + quoted, format.size()));
  return literal;
}

// The section of a format that `value` takes. The value loses its sign where the section says it.
std::string_view Section(std::string_view format, double& value) {
  std::string_view sections[3], rest = format;
  for (int i = 0; i < 3; ++i) {
    sections[i] = rest;
    while (!rest.empty() && rest[0] != ';') TakeLiteral(rest);
    sections[i].remove_suffix(rest.size());
    if (!rest.empty()) rest.remove_prefix(1);
  }
  if (value == 0 && !sections[2].empty()) return sections[2];
  if (value >= 0 || sections[1].empty()) return sections[0];
  value = -value;
  return sections[1];
}

// A number in decimal digits, rounded to `places` behind the point, a half upwards. It starts from the 15 digits that a
// double is good for, so 2.675 is 2.68 although the nearest double lies a little below.
struct TDecimal {
  TDecimal(double value, int places) {
    char text[40];
    const auto end = std::to_chars(text, text + sizeof text, std::abs(value), std::chars_format::scientific, 14).ptr;
    std::string digits(1, text[0]);
    digits.append(text + 2, 14);
    int exponent = 0;
    std::from_chars(text + 17 + (text[17] == '+'), end, exponent);
    Set(std::move(digits), exponent + 1, places);
  }

  TDecimal(TCurrency value, int places) {
    const std::int64_t units = value.Units();
    std::string digits =
        std::to_string(units < 0 ? 0 - static_cast<std::uint64_t>(units) : static_cast<std::uint64_t>(units));
    const int point = static_cast<int>(digits.size()) - 4;
    Set(std::move(digits), point, places);
  }

  bool IsZero() const { return (Whole + Part).find_first_not_of('0') == std::string::npos; }

  std::string Whole, Part;  // "0" and as many digits as places

 private:
  // The digits stand behind a point that lies `point` digits further right.
  void Set(std::string digits, int point, int places) {
    if (point < 0) {
      digits.insert(0, static_cast<std::size_t>(std::min(-point, places + 1)), '0');
      point = 0;
    }
    const std::size_t keep = static_cast<std::size_t>(point + places);
    const bool up = keep < digits.size() && digits[keep] >= '5';
    digits.resize(keep, '0');
    digits.insert(0, 1, '0');
    if (up) {
      std::size_t i = digits.size() - 1;
      for (; digits[i] == '9'; --i) digits[i] = '0';
      ++digits[i];
    }
    Whole = digits.substr(0, static_cast<std::size_t>(point) + 1);
    Part = digits.substr(static_cast<std::size_t>(point) + 1);
    Whole.erase(0, std::min(Whole.find_first_not_of('0'), Whole.size() - 1));
  }
};

std::string Fixed(const TDecimal& number, bool negative, bool thousands, const TLocale& locale) {
  std::string text = number.Whole;
  if (thousands)
    for (int at = static_cast<int>(text.size()) - 3; at > 0; at -= 3)
      text.insert(static_cast<std::size_t>(at), 1, locale.ThousandSeparator);
  if (!number.Part.empty()) (text += locale.DecimalSeparator) += number.Part;
  return negative && !number.IsZero() ? "-" + text : text;
}

}  // namespace

TLocale& Locale() {
  static TLocale locale;
  return locale;
}

// --- Numbers -----------------------------------------------------------------------------------------------

std::string FloatToStr(double value, const TLocale& locale) {
  char text[40];
  std::string result(text, std::to_chars(text, text + sizeof text, value, std::chars_format::general, 15).ptr);
  std::replace(result.begin(), result.end(), '.', locale.DecimalSeparator);
  return result;
}

std::string FloatToFixed(double value, int decimals, bool thousands, const TLocale& locale) {
  if (!std::isfinite(value)) return FloatToStr(value, locale);
  return Fixed({value, std::clamp(decimals, 0, 100)}, value < 0, thousands, locale);
}

std::optional<double> TryStrToFloat(std::string_view text, const TLocale& locale) {
  std::string plain;
  for (char c : Trim(text)) {
    if (c != locale.DecimalSeparator && c != '+' && c != '-' && c != 'E' && c != 'e' && !IsDigit(c)) return {};
    plain += c == locale.DecimalSeparator ? '.' : c;
  }
  if (plain.starts_with("+") && !plain.starts_with("+-")) plain.erase(0, 1);
  double value = 0;
  const char* end = plain.data() + plain.size();
  const auto read = std::from_chars(plain.data(), end, value);
  if (read.ec != std::errc() || read.ptr != end) return {};
  return value;
}

double StrToFloat(std::string_view text, const TLocale& locale) {
  return Need(TryStrToFloat(text, locale), "floating point value", text);
}

std::string FormatFloat(std::string_view all_sections, double value, const TLocale& locale) {
  const bool was_zero = value == 0;
  const std::string_view format = Section(all_sections, value);
  if (format.empty() || !std::isfinite(value)) return FloatToStr(value, locale);

  // What the digits' places ask for: [0] before the point, [1] behind it.
  int places[2] = {0, 0}, forced[2] = {0, 0};
  bool thousands = false, behind = false;
  for (std::string_view rest = format; !rest.empty();) {
    const char c = rest[0];
    TakeLiteral(rest);
    if (c == ',') thousands = true;
    if (c == '.') behind = true;
    if (c != '0' && c != '#') continue;
    ++places[behind];
    if (c == '0' && behind) forced[1] = places[1];
    if ((c == '0' || forced[0] > 0) && !behind) ++forced[0];
  }
  const TDecimal number(value, places[1]);
  if (number.IsZero() && !was_zero && places[0] + places[1] > 0) return FormatFloat(all_sections, 0, locale);
  std::string whole = number.Whole, part = number.Part;
  while (static_cast<int>(part.size()) > forced[1] && part.back() == '0') part.pop_back();
  if (whole == "0") whole.clear();
  while (static_cast<int>(whole.size()) < forced[0]) whole.insert(0, 1, '0');

  std::string text = value < 0 ? "-" : "";
  int at = static_cast<int>(whole.size()) - places[0];  // of the next digit; the first place takes what is too much
  bool first = true;
  behind = false;
  for (std::string_view rest = format; !rest.empty();) {
    const char c = rest[0];
    const std::string_view literal = TakeLiteral(rest);
    if (c == '.' && !behind) {
      behind = true;
      at = 0;
      if (!part.empty()) text += locale.DecimalSeparator;
    } else if ((c == '0' || c == '#') && behind) {
      if (at < static_cast<int>(part.size())) text += part[static_cast<std::size_t>(at)];
      ++at;
    } else if (c == '0' || c == '#') {
      for (int i = first ? std::min(at, 0) : at; i <= at; ++i) {
        if (i < 0) continue;
        text += whole[static_cast<std::size_t>(i)];
        const std::size_t left = whole.size() - 1 - static_cast<std::size_t>(i);
        if (thousands && left > 0 && left % 3 == 0) text += locale.ThousandSeparator;
      }
      first = false;
      ++at;
    } else if (c != ',') {
      text += literal;
    }
  }
  return text;
}

// --- Money -------------------------------------------------------------------------------------------------

std::string FormatMoney(TCurrency value, int decimals, const TLocale& locale) {
  const TDecimal number(value, std::clamp(decimals, 0, 4));
  const std::string amount = Fixed(number, false, true, locale);
  const bool negative = value.Units() < 0 && !number.IsZero();
  std::string text;
  for (char c : negative ? locale.NegativeMoneyFormat : locale.MoneyFormat)
    text += c == '$' ? locale.CurrencyString : c == '1' ? amount : std::string(1, c);
  return text;
}

std::string CurrToStr(TCurrency value, const TLocale& locale) {
  TDecimal number(value, 4);
  number.Part.erase(number.Part.find_last_not_of('0') + 1);
  return Fixed(number, value.Units() < 0, false, locale);
}

TCurrency StrToCurr(std::string_view text, const TLocale& locale) {
  return Need(TryStrToFloat(text, locale), "currency value", text);
}

// --- Dates and times ---------------------------------------------------------------------------------------

std::string FormatDateTime(std::string_view format, TDateTime value, const TLocale& locale) {
  const TTimeStamp stamp = ToTimeStamp(value);
  const TDate date = DecodeDate(value);
  const TTime time = DecodeTime(value);
  const auto number = [](int n, std::size_t digits) {
    std::string text = std::to_string(n);
    return text.size() < digits ? std::string(digits - text.size(), '0') + text : text;
  };
  const std::string lower = LowerCase(format);
  const bool half_day = lower.find("am/pm") != lower.npos || lower.find("a/p") != lower.npos;

  std::string text;
  bool minutes = false;  // what m means, after an hour
  for (std::string_view rest = format; !rest.empty();) {
    const std::string_view ahead = std::string_view(lower).substr(format.size() - rest.size());
    const char c = ahead[0];
    if (c == 'a' && (ahead.starts_with("am/pm") || ahead.starts_with("a/p"))) {
      const std::string& half = time.Hour < 12 ? locale.TimeAMString : locale.TimePMString;
      text += ahead[1] == 'm' ? half : half.substr(0, 1);
      rest.remove_prefix(ahead[1] == 'm' ? 5 : 3);
      continue;
    }
    if (std::string_view("dmyhnsztc").find(c) == std::string_view::npos) {
      text += c == '/'   ? std::string(1, locale.DateSeparator)
              : c == ':' ? std::string(1, locale.TimeSeparator)
                         : std::string(TakeLiteral(rest));
      if (c == '/' || c == ':') rest.remove_prefix(1);
      continue;
    }
    const std::size_t count = std::min(ahead.find_first_not_of(c), ahead.size());
    rest.remove_prefix(count);
    switch (c) {
      case 'd': {
        const int day = DayOfWeek(value) - 1;
        text += count < 3    ? number(date.Day, count)
                : count == 3 ? locale.ShortDayNames[day]
                : count == 4
                    ? locale.LongDayNames[day]
                    : FormatDateTime(count == 5 ? locale.ShortDateFormat : locale.LongDateFormat, value, locale);
        break;
      }
      case 'm':
        text += minutes      ? number(time.Minute, count)
                : count < 3  ? number(date.Month, count)
                : count == 3 ? locale.ShortMonthNames[date.Month - 1]
                             : locale.LongMonthNames[date.Month - 1];
        break;
      case 'y': text += count < 3 ? number(date.Year % 100, 2) : number(date.Year, 4); break;
      case 'h': text += number(half_day ? (time.Hour + 11) % 12 + 1 : time.Hour, count); break;
      case 'n': text += number(time.Minute, count); break;
      case 's': text += number(time.Second, count); break;
      case 'z': text += number(time.Millisecond, count); break;
      case 't':
        text += FormatDateTime(count == 1 ? locale.ShortTimeFormat : locale.LongTimeFormat, value, locale);
        break;
      case 'c':
        text += FormatDateTime(locale.ShortDateFormat, value, locale);
        if (stamp.Milliseconds > 0) text += " " + FormatDateTime(locale.LongTimeFormat, value, locale);
        break;
    }
    minutes = c == 'h';
  }
  return text;
}

std::string DateToStr(TDateTime value, const TLocale& locale) { return FormatDateTime("ddddd", value, locale); }
std::string TimeToStr(TDateTime value, const TLocale& locale) { return FormatDateTime("tt", value, locale); }
std::string DateTimeToStr(TDateTime value, const TLocale& locale) { return FormatDateTime("c", value, locale); }

namespace {

// Reads a date and a time from the front of a text.
class TDateReader {
 public:
  TDateReader(std::string_view text, const TLocale& locale) : rest_(text), locale_(locale) {}

  bool AtEnd() { return SkipBlanks().empty(); }

  // True with the day when a date stands here.
  bool Date(int& day) {
    int parts[3] = {}, count = 0;
    do {
      if (count == 3 || !Number(parts[count++])) return false;
    } while (Take(locale_.DateSeparator));
    if (count == 1) return false;

    TDate date{DecodeDate(Today()).Year, 0, 0};
    int next = 0;
    const int* last = nullptr;
    for (char c : LowerCase(locale_.ShortDateFormat)) {
      int* part = c == 'd' ? &date.Day : c == 'm' ? &date.Month : c == 'y' && count == 3 ? &date.Year : nullptr;
      if (!part || part == last || next == count) continue;
      *part = parts[next++];
      last = part;
    }
    if (count == 3 && date.Year < 100) date.Year += date.Year < 50 ? 2000 : 1900;
    if (next != count || !IsDate(date.Year, date.Month, date.Day)) return false;
    day = static_cast<int>(EncodeDate(date.Year, date.Month, date.Day));
    return true;
  }

  bool Time(int& milliseconds) {
    int hour = 0, minute = 0, second = 0;
    if (!Number(hour)) return false;
    if (Take(locale_.TimeSeparator) && !Number(minute)) return false;
    if (Take(locale_.TimeSeparator) && !Number(second)) return false;
    for (const std::string* half : {&locale_.TimeAMString, &locale_.TimePMString}) {
      if (half->empty() || !SameText(SkipBlanks().substr(0, half->size()), *half)) continue;
      if (hour < 1 || hour > 12) return false;
      rest_.remove_prefix(half->size());
      hour = hour % 12 + (half == &locale_.TimePMString ? 12 : 0);
      break;
    }
    if (hour > 23 || minute > 59 || second > 59) return false;
    milliseconds = ((hour * 60 + minute) * 60 + second) * 1000;
    return true;
  }

 private:
  std::string_view SkipBlanks() {
    rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size()));
    return rest_;
  }

  bool Take(char separator) {
    if (!SkipBlanks().starts_with(separator)) return false;
    rest_.remove_prefix(1);
    return true;
  }

  bool Number(int& value) {
    if (SkipBlanks().empty() || !IsDigit(rest_[0])) return false;
    const auto read = std::from_chars(rest_.data(), rest_.data() + rest_.size(), value);
    if (read.ec != std::errc()) return false;
    rest_.remove_prefix(static_cast<std::size_t>(read.ptr - rest_.data()));
    return true;
  }

  std::string_view rest_;
  const TLocale& locale_;
};

}  // namespace

std::optional<TDateTime> TryStrToDate(std::string_view text, const TLocale& locale) {
  TDateReader reader(text, locale);
  int day = 0;
  if (!reader.Date(day) || !reader.AtEnd()) return {};
  return day;
}

std::optional<TDateTime> TryStrToTime(std::string_view text, const TLocale& locale) {
  TDateReader reader(text, locale);
  int time = 0;
  if (!reader.Time(time) || !reader.AtEnd()) return {};
  return FromTimeStamp({0, time});
}

std::optional<TDateTime> TryStrToDateTime(std::string_view text, const TLocale& locale) {
  TDateReader reader(text, locale);
  TTimeStamp stamp{0, 0};
  if (!reader.Date(stamp.Day)) return TryStrToTime(text, locale);
  if (!reader.AtEnd() && (!reader.Time(stamp.Milliseconds) || !reader.AtEnd())) return {};
  return FromTimeStamp(stamp);
}

TDateTime StrToDateTime(std::string_view text, const TLocale& locale) {
  return Need(TryStrToDateTime(text, locale), "date and time", text);
}
TDateTime StrToDate(std::string_view text, const TLocale& locale) {
  return Need(TryStrToDate(text, locale), "date", text);
}
TDateTime StrToTime(std::string_view text, const TLocale& locale) {
  return Need(TryStrToTime(text, locale), "time", text);
}
