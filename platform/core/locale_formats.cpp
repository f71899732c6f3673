// The formats of a locale: asked of ICU, and put into our own notation.
#include <unicode/ucal.h>
#include <unicode/udat.h>
#include <unicode/unum.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

using TNumbers = std::unique_ptr<UNumberFormat, decltype(&unum_close)>;
using TDates = std::unique_ptr<UDateFormat, decltype(&udat_close)>;

// What `ask(buffer, size, status)` answers, without the marks of writing direction and with one kind of fixed blank.
template <class F>
std::u16string Text(F ask) {
  char16_t buffer[200];
  UErrorCode status = U_ZERO_ERROR;
  const int length = ask(buffer, 200, &status);
  if (U_FAILURE(status)) return {};
  std::u16string text(buffer, static_cast<std::size_t>(length));
  std::erase_if(text, [](char16_t c) { return c == u'\u200E' || c == u'\u200F' || c == u'\u061C'; });
  std::replace(text.begin(), text.end(), u'\u202F', u'\u00A0');
  return text;
}

// --- Numbers -----------------------------------------------------------------------------------------------

TNumbers OpenNumbers(UNumberFormatStyle style, const std::string& id) {
  UErrorCode status = U_ZERO_ERROR;
  return {unum_open(style, nullptr, 0, id.c_str(), nullptr, &status), unum_close};
}

std::string Symbol(const TNumbers& numbers, UNumberFormatSymbol symbol) {
  const auto ask = [&](auto... into) { return unum_getSymbol(numbers.get(), symbol, into...); };
  return ToNarrow(Text(ask)).value_or("");
}

// "¤ #,##0.00" is "$ 1".
std::string MoneyPlaces(std::u16string_view pattern, const std::string& sign) {
  std::string format;
  for (const char16_t c : pattern) {
    if (c == u'\u00A4' && !sign.empty()) format += '$';
    if (c == '0' && format.find('1') == format.npos) format += '1';
    if (c == '-' || c == '(' || c == ')') format += static_cast<char>(c);
    if ((c == ' ' || c == u'\u00A0') && !sign.empty()) format += ' ';
  }
  const bool word = !sign.empty() && UpperCase(sign.back()) != LowerCase(sign.back());
  return word ? ReplaceText(format, "$1", "$ 1") : format;
}

void ReadNumbers(const std::string& id, TLocale& locale) {
  const TNumbers numbers = OpenNumbers(UNUM_CURRENCY, id);
  if (!numbers) return;
  const bool comma = Symbol(numbers, UNUM_DECIMAL_SEPARATOR_SYMBOL) == ",";
  const std::string thousands = Symbol(numbers, UNUM_GROUPING_SEPARATOR_SYMBOL);
  locale.DecimalSeparator = comma ? ',' : '.';
  locale.ThousandSeparator = thousands.size() == 1 ? thousands[0] : '\xA0';
  locale.ListSeparator = comma ? ';' : ',';

  const std::string code = Symbol(numbers, UNUM_INTL_CURRENCY_SYMBOL), sign = Symbol(numbers, UNUM_CURRENCY_SYMBOL);
  const bool no_country = code == "XXX" || sign == "\xA4";
  locale.CurrencyString = no_country ? "" : sign.empty() ? code : sign;
  const std::u16string pattern = Text([&](auto... into) { return unum_toPattern(numbers.get(), false, into...); });
  const std::size_t negative = pattern.find(';');
  locale.MoneyFormat = MoneyPlaces(pattern.substr(0, negative), locale.CurrencyString);
  locale.NegativeMoneyFormat = negative == pattern.npos
                                   ? "-" + locale.MoneyFormat
                                   : MoneyPlaces(pattern.substr(negative + 1), locale.CurrencyString);
}

// --- Dates and times ---------------------------------------------------------------------------------------

TDates OpenDates(UDateFormatStyle time, UDateFormatStyle date, const std::string& id) {
  UErrorCode status = U_ZERO_ERROR;
  return {udat_open(time, date, id.c_str(), u"GMT", -1, nullptr, 0, &status), udat_close};
}

std::u16string Pattern(const TDates& dates) {
  return dates ? Text([&](auto... into) { return udat_toPattern(dates.get(), false, into...); }) : u"";
}

// Calls `part(letter, count)` and `literal(text)` for what a pattern consists of.
template <class P, class L>
void ReadPattern(std::u16string_view pattern, P part, L literal) {
  const auto is_letter = [](char16_t c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  while (!pattern.empty()) {
    const char16_t c = pattern[0];
    const std::size_t end = std::min(c == '\''      ? pattern.find(c, 1)
                                     : is_letter(c) ? pattern.find_first_not_of(c)
                                                    : 1,
                                     pattern.size());
    if (is_letter(c))
      part(static_cast<char>(c), end);
    else
      literal(c == '\'' ? pattern.substr(1, end - 1) : pattern.substr(0, 1));
    pattern.remove_prefix(std::min(end + (c == '\''), pattern.size()));
  }
}

// Three numbers with one sign between them, whatever else the country writes there: it has to be typed, too.
void ReadShortDate(const std::u16string& pattern, TLocale& locale) {
  std::string format;
  char separator = 0;
  ReadPattern(
      pattern,
      [&](char letter, std::size_t count) {
        if (letter != 'y' && letter != 'M' && letter != 'd') return;
        if (!format.empty()) format += '/';
        format += letter == 'y' ? "yyyy" : std::string(std::min<std::size_t>(count, 2), LowerCase(letter));
      },
      [&](std::u16string_view text) {
        if (!separator && (text == u"/" || text == u"." || text == u"-")) separator = static_cast<char>(text[0]);
      });
  if (std::count(format.begin(), format.end(), '/') != 2) return;
  locale.ShortDateFormat = format;
  locale.DateSeparator = separator ? separator : '/';
}

// Nothing when it has words that we cannot write.
std::optional<std::string> LongDate(const std::u16string& pattern) {
  std::u16string format;
  ReadPattern(
      pattern,
      [&](char letter, std::size_t count) {
        if (letter == 'y') format += u"yyyy";
        if (letter == 'E' || letter == 'c') format += u"dddd";
        if (letter == 'M' || letter == 'L') format.append(count, 'm');
        if (letter == 'd') format.append(count, 'd');
      },
      [&](std::u16string_view text) {
        if (text == u" " || text == u"\u00A0")
          format += ' ';
        else if (text == u"," || text == u".")
          format += text;
        else
          format.append(u"\"").append(text).append(u"\"");
      });
  return format.empty() ? std::nullopt : ToNarrow(format);
}

bool ReadNames(const TDates& dates, UDateFormatSymbolType type, int first, auto& names) {
  for (std::string& name : names) {
    const auto ask = [&](auto... into) { return udat_getSymbols(dates.get(), type, first, into...); };
    name = ToNarrow(Text(ask)).value_or("");
    if (name.empty()) return false;
    ++first;
  }
  return true;
}

// All in the country's language, or all in English.
void ReadLongDate(const TDates& dates, TLocale& locale) {
  TLocale named = locale;
  const auto format = LongDate(Pattern(dates));
  if (!format || !ReadNames(dates, UDAT_MONTHS, 0, named.LongMonthNames) ||
      !ReadNames(dates, UDAT_STANDALONE_MONTHS, 0, named.MonthTitles) ||
      !ReadNames(dates, UDAT_SHORT_MONTHS, 0, named.ShortMonthNames) ||
      !ReadNames(dates, UDAT_WEEKDAYS, UCAL_SUNDAY, named.LongDayNames) ||
      !ReadNames(dates, UDAT_SHORT_WEEKDAYS, UCAL_SUNDAY, named.ShortDayNames))
    return;
  locale = named;
  locale.LongDateFormat = *format;
}

void ReadTime(const TDates& times, TLocale& locale) {
  std::string hour = "hh", half;
  ReadPattern(
      Pattern(times),
      [&](char letter, std::size_t count) {
        if (letter == 'h' || letter == 'K') half = " am/pm";
        if (letter == 'h' || letter == 'K' || letter == 'H') hour.assign(count, 'h');
      },
      [&](std::u16string_view text) {
        if (text == u".") locale.TimeSeparator = '.';
      });
  locale.ShortTimeFormat = hour + ":nn" + half;
  locale.LongTimeFormat = hour + ":nn:ss" + half;
  std::string halves[2];
  if (half.empty() || !ReadNames(times, UDAT_AM_PMS, 0, halves)) return;
  locale.TimeAMString = halves[0];
  locale.TimePMString = halves[1];
}

void ReadDates(const std::string& id, TLocale& locale) {
  const TDates dates = OpenDates(UDAT_NONE, UDAT_FULL, id);
  if (!dates) return;
  ReadShortDate(Pattern(OpenDates(UDAT_NONE, UDAT_SHORT, id)), locale);
  ReadLongDate(dates, locale);
  ReadTime(OpenDates(UDAT_SHORT, UDAT_NONE, id), locale);
  locale.FirstDayOfWeek = (ucal_getAttribute(udat_getCalendar(dates.get()), UCAL_FIRST_DAY_OF_WEEK) + 5) % 7;
}

// --- Names of locales --------------------------------------------------------------------------------------

// Dates that nobody misreads, and no money sign of another country.
TLocale Neutral() {
  TLocale locale;
  locale.CurrencyString = "";
  locale.MoneyFormat = "1";
  locale.NegativeMoneyFormat = "-1";
  locale.DateSeparator = '-';
  locale.ShortDateFormat = "yyyy/mm/dd";
  locale.LongDateFormat = "d mmmm yyyy";
  locale.ShortTimeFormat = "hh:nn";
  locale.LongTimeFormat = "hh:nn:ss";
  locale.FirstDayOfWeek = 0;
  return locale;
}

// For any other language ICU would answer with the formats of the machine.
bool IsKnown(const std::string& language) {
  for (int i = 0; i < uloc_countAvailable(); ++i)
    if (language == uloc_getAvailable(i)) return true;
  return false;
}

std::string Setting(const char* category) {
  for (const char* name : {"LC_ALL", category, "LANG"})
    if (const char* value = std::getenv(name); value && *value) return value;
  return {};
}

}  // namespace

TLocale LocaleOf(std::string_view name) {
  name = name.substr(0, name.find_first_of(".@"));
  if (name.empty() || name == "C" || name == "POSIX") return {};
  TLocale locale = Neutral();
  if (!IsKnown(std::string(name.substr(0, name.find('_'))))) return locale;
  const std::string id = std::string(name) + "@calendar=gregorian;numbers=latn";
  ReadNumbers(id, locale);
  ReadDates(id, locale);
  return locale;
}

TLocale SystemLocale() {
  const std::string time = Setting("LC_TIME");
  TLocale locale = LocaleOf(time);
  const auto of = [&](const char* category) {
    return Setting(category) == time ? locale : LocaleOf(Setting(category));
  };
  const TLocale numbers = of("LC_NUMERIC"), money = of("LC_MONETARY");
  locale.DecimalSeparator = numbers.DecimalSeparator;
  locale.ThousandSeparator = numbers.ThousandSeparator;
  locale.ListSeparator = numbers.ListSeparator;
  locale.CurrencyString = money.CurrencyString;
  locale.MoneyFormat = money.MoneyFormat;
  locale.NegativeMoneyFormat = money.NegativeMoneyFormat;
  return locale;
}
