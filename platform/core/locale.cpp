#include "platform/core/locale.h"

#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdio>

#include "platform/core/exceptions.h"
#include "platform/core/text.h"

namespace {

using namespace std::chrono;

constexpr int kDayMilliseconds = 86'400'000;
constexpr sys_days kDayZero = year{1899} / December / 30;

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

[[noreturn]] void NotA(std::string_view kind, std::string_view text) {
  throw EConvertError("'" + std::string(text) + "' is not a valid " + std::string(kind));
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

}  // namespace

TLocale& Locale() {
  static TLocale locale;
  return locale;
}

// --- Numbers -----------------------------------------------------------------------------------------------

std::string FloatToStr(double value) {
  char text[40];
  std::snprintf(text, sizeof text, "%.15g", value);
  for (char& c : text)
    if (c == '.') c = Locale().DecimalSeparator;
  return text;
}

double StrToFloat(std::string_view text) {
  std::string plain;
  for (char c : text) {
    if (c != Locale().DecimalSeparator && c != '+' && c != '-' && c != 'E' && c != 'e' && !IsDigit(c))
      NotA("floating point value", text);
    plain += c == Locale().DecimalSeparator ? '.' : c;
  }
  double value = 0;
  const char *begin = plain.data() + plain.starts_with('+'), *end = plain.data() + plain.size();
  const auto read = std::from_chars(begin, end, value);
  if (read.ec != std::errc() || read.ptr != end) NotA("floating point value", text);
  return value;
}

std::string FormatFloat(std::string_view format, double value) {
  format = Section(format, value);
  if (format.empty()) return FloatToStr(value);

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
  char digits[400];
  std::snprintf(digits, sizeof digits, "%.*f", places[1], std::abs(value));
  std::string_view all(digits);
  std::string whole(all.substr(0, all.find('.'))), part(places[1] ? all.substr(whole.size() + 1) : "");
  while (static_cast<int>(part.size()) > forced[1] && part.back() == '0') part.pop_back();
  if (whole == "0") whole.clear();
  while (static_cast<int>(whole.size()) < forced[0]) whole.insert(0, 1, '0');

  std::string text = value < 0 && (whole + part).find_first_not_of('0') != whole.npos ? "-" : "";
  int at = static_cast<int>(whole.size()) - places[0];  // of the next digit; the first place takes what is too much
  bool first = true;
  behind = false;
  for (std::string_view rest = format; !rest.empty();) {
    const char c = rest[0];
    const std::string_view literal = TakeLiteral(rest);
    if (c == '.' && !behind) {
      behind = true;
      at = 0;
      if (!part.empty()) text += Locale().DecimalSeparator;
    } else if ((c == '0' || c == '#') && behind) {
      if (at < static_cast<int>(part.size())) text += part[static_cast<std::size_t>(at)];
      ++at;
    } else if (c == '0' || c == '#') {
      for (int i = first ? std::min(at, 0) : at; i <= at; ++i) {
        if (i < 0) continue;
        text += whole[static_cast<std::size_t>(i)];
        const std::size_t left = whole.size() - 1 - static_cast<std::size_t>(i);
        if (thousands && left > 0 && left % 3 == 0) text += Locale().ThousandSeparator;
      }
      first = false;
      ++at;
    } else if (c != ',') {
      text += literal;
    }
  }
  return text;
}

// --- Dates and times ---------------------------------------------------------------------------------------

TDateTime EncodeDate(int year, int month, int day) {
  const year_month_day date{std::chrono::year{year}, std::chrono::month(static_cast<unsigned>(month)),
                            std::chrono::day(static_cast<unsigned>(day))};
  if (!date.ok() || year < 1 || year > 9999) throw EConvertError("Invalid argument to date encode");
  return static_cast<double>((sys_days(date) - kDayZero).count());
}

TDate DecodeDate(TDateTime value) {
  const year_month_day date(kDayZero + days(ToTimeStamp(value).Day));
  return {static_cast<int>(date.year()), static_cast<int>(static_cast<unsigned>(date.month())),
          static_cast<int>(static_cast<unsigned>(date.day()))};
}

TTimeStamp ToTimeStamp(TDateTime value) {
  const double day = std::trunc(value);
  const int milliseconds = static_cast<int>(std::lround(std::abs(value - day) * kDayMilliseconds));
  const int next = milliseconds == kDayMilliseconds;
  return {static_cast<int>(day) + next, next ? 0 : milliseconds};
}

TDateTime FromTimeStamp(TTimeStamp stamp) {
  const double time = static_cast<double>(stamp.Milliseconds) / kDayMilliseconds;
  return stamp.Day < 0 ? stamp.Day - time : stamp.Day + time;
}

std::string FormatDateTime(std::string_view format, TDateTime value) {
  const TTimeStamp stamp = ToTimeStamp(value);
  const TDate date = DecodeDate(value);
  const int hour = stamp.Milliseconds / 3'600'000;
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
      const std::string& half = hour < 12 ? Locale().TimeAMString : Locale().TimePMString;
      text += ahead[1] == 'm' ? half : half.substr(0, 1);
      rest.remove_prefix(ahead[1] == 'm' ? 5 : 3);
      continue;
    }
    if (std::string_view("dmyhnsztc").find(c) == std::string_view::npos) {
      text += c == '/' ? std::string(1, Locale().DateSeparator)
              : c == ':' ? std::string(1, Locale().TimeSeparator) : std::string(TakeLiteral(rest));
      if (c == '/' || c == ':') rest.remove_prefix(1);
      continue;
    }
    const std::size_t count = std::min(ahead.find_first_not_of(c), ahead.size());
    rest.remove_prefix(count);
    switch (c) {
      case 'd': {
        const std::string& name = Locale().LongDayNames[weekday(kDayZero + days(stamp.Day)).c_encoding()];
        text += count < 3    ? number(date.Day, count)
                : count == 3 ? name.substr(0, 3)
                : count == 4 ? name
                             : FormatDateTime(count == 5 ? Locale().ShortDateFormat : Locale().LongDateFormat, value);
        break;
      }
      case 'm': {
        const std::string& name = Locale().LongMonthNames[date.Month - 1];
        text += minutes ? number(stamp.Milliseconds / 60'000 % 60, count)
                : count < 3 ? number(date.Month, count) : count == 3 ? name.substr(0, 3) : name;
        break;
      }
      case 'y': text += count < 3 ? number(date.Year % 100, 2) : number(date.Year, 4); break;
      case 'h': text += number(half_day ? (hour + 11) % 12 + 1 : hour, count); break;
      case 'n': text += number(stamp.Milliseconds / 60'000 % 60, count); break;
      case 's': text += number(stamp.Milliseconds / 1000 % 60, count); break;
      case 'z': text += number(stamp.Milliseconds % 1000, count); break;
      case 't': text += FormatDateTime(count == 1 ? Locale().ShortTimeFormat : Locale().LongTimeFormat, value); break;
      case 'c':
        text += FormatDateTime(Locale().ShortDateFormat, value);
        if (stamp.Milliseconds > 0) text += " " + FormatDateTime(Locale().LongTimeFormat, value);
        break;
    }
    minutes = c == 'h';
  }
  return text;
}

TDateTime StrToDateTime(std::string_view text) {
  std::string_view rest = text;
  const auto take = [&](char separator) {
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    if (!rest.starts_with(separator)) return false;
    rest.remove_prefix(1);
    return true;
  };
  const auto number = [&] {
    take(' ');
    int value = 0;
    const auto read = std::from_chars(rest.data(), rest.data() + rest.size(), value);
    if (read.ec != std::errc() || !IsDigit(rest[0])) NotA("date and time", text);
    rest.remove_prefix(static_cast<std::size_t>(read.ptr - rest.data()));
    return value;
  };

  TTimeStamp stamp{0, 0};
  int first = number();
  if (take(Locale().DateSeparator)) {
    int day = 0, month = 0, year = 0;
    const std::string order = LowerCase(Locale().ShortDateFormat);
    for (std::size_t i = 0, part = 0; i < order.size() && part < 3; ++i) {
      if ((order[i] != 'd' && order[i] != 'm' && order[i] != 'y') || (i > 0 && order[i] == order[i - 1])) continue;
      if (part == 2 && !take(Locale().DateSeparator)) NotA("date and time", text);
      (order[i] == 'd' ? day : order[i] == 'm' ? month : year) = part == 0 ? first : number();
      ++part;
    }
    if (year < 100) year += year < 50 ? 2000 : 1900;
    stamp.Day = static_cast<int>(EncodeDate(year, month, day));
    take(' ');
    if (rest.empty()) return stamp.Day;
    first = number();
  }
  const int minute = take(Locale().TimeSeparator) ? number() : 0, second = take(Locale().TimeSeparator) ? number() : 0;
  take(' ');
  const bool morning = SameText(rest, Locale().TimeAMString), evening = SameText(rest, Locale().TimePMString);
  if (morning || evening) first = first % 12 + (evening ? 12 : 0);
  if ((!rest.empty() && !morning && !evening) || first > 23 || minute > 59 || second > 59) NotA("date and time", text);
  stamp.Milliseconds = ((first * 60 + minute) * 60 + second) * 1000;
  return FromTimeStamp(stamp);
}
