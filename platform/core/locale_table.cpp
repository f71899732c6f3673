#include <cstdlib>
#include <utility>

#include "platform/core/locale.h"

// The formats of the countries we know, so that every machine shows the same, whatever is installed there.

namespace {

template <std::size_t N>
void Fill(std::string (&names)[N], const char* const (&from)[N]) {
  for (std::size_t i = 0; i < N; ++i) names[i] = from[i];
}

TLocale British() {
  TLocale locale;
  locale.CurrencyString = "\xA3";
  locale.NegativeMoneyFormat = "-$1";
  locale.ShortDateFormat = "dd/mm/yyyy";
  locale.LongDateFormat = "d mmmm yyyy";
  locale.ShortTimeFormat = "hh:nn";
  locale.LongTimeFormat = "hh:nn:ss";
  locale.FirstDayOfWeek = 0;
  return locale;
}

// What the languages of the Continent share.
TLocale Continental(char thousands, char date) {
  TLocale locale = British();
  locale.DecimalSeparator = ',';
  locale.ThousandSeparator = thousands;
  locale.DateSeparator = date;
  locale.ListSeparator = ';';
  locale.CurrencyString = "\x80";
  locale.MoneyFormat = "1 $";
  locale.NegativeMoneyFormat = "-1 $";
  return locale;
}

TLocale German() {
  TLocale locale = Continental('.', '.');
  locale.LongDateFormat = "dddd, d. mmmm yyyy";
  Fill(locale.LongMonthNames, {"Januar", "Februar", "M\xE4rz", "April", "Mai", "Juni", "Juli", "August", "September",
                               "Oktober", "November", "Dezember"});
  Fill(locale.ShortMonthNames, {"Jan", "Feb", "Mrz", "Apr", "Mai", "Jun", "Jul", "Aug", "Sep", "Okt", "Nov", "Dez"});
  Fill(locale.LongDayNames, {"Sonntag", "Montag", "Dienstag", "Mittwoch", "Donnerstag", "Freitag", "Samstag"});
  Fill(locale.ShortDayNames, {"So", "Mo", "Di", "Mi", "Do", "Fr", "Sa"});
  return locale;
}

TLocale French() {
  TLocale locale = Continental('\xA0', '/');
  locale.LongDateFormat = "dddd d mmmm yyyy";
  Fill(locale.LongMonthNames, {"janvier", "f\xE9vrier", "mars", "avril", "mai", "juin", "juillet", "ao\xFBt",
                               "septembre", "octobre", "novembre",
                               "d\xE9"
                               "cembre"});
  Fill(locale.ShortMonthNames,
       {"janv.", "f\xE9vr.", "mars", "avr.", "mai", "juin", "juil.", "ao\xFBt", "sept.", "oct.", "nov.",
        "d\xE9"
        "c."});
  Fill(locale.LongDayNames, {"dimanche", "lundi", "mardi", "mercredi", "jeudi", "vendredi", "samedi"});
  Fill(locale.ShortDayNames, {"dim.", "lun.", "mar.", "mer.", "jeu.", "ven.", "sam."});
  return locale;
}

// Dates that nobody misreads, and no money sign of another country.
TLocale Unknown() {
  TLocale locale = British();
  locale.CurrencyString = "";
  locale.DateSeparator = '-';
  locale.ShortDateFormat = "yyyy/mm/dd";
  return locale;
}

// The money of countries that share a language or a coin with others.
const char* MoneyOf(std::string_view country) {
  constexpr std::string_view euro = " AT BE CY DE EE ES FI FR GR HR IE IT LT LU LV MC MT NL PT SI SK ";
  constexpr std::string_view dollar = " AU BZ CA HK JM NZ SG TT US ";
  const std::string word = " " + std::string(country) + " ";
  if (euro.find(word) != euro.npos) return "\x80";
  if (dollar.find(word) != dollar.npos) return "$";
  if (country == "GB") return "\xA3";
  return country == "CH" || country == "LI" ? "CHF" : "";
}

std::string Setting(const char* category) {
  for (const char* name : {"LC_ALL", category, "LANG"})
    if (const char* value = std::getenv(name); value && *value) return value;
  return {};
}

}  // namespace

TLocale LocaleOf(std::string_view name) {
  name = name.substr(0, name.find_first_of(".@"));
  const std::string_view language = name.substr(0, name.find('_')),
                         country = name.substr(std::min(name.size(), language.size() + 1));
  if (language.empty() || language == "C" || language == "POSIX" || name == "en" || name == "en_US") return {};
  TLocale locale = language == "en" ? British() : language == "de" ? German() : language == "fr" ? French() : Unknown();
  if (!country.empty()) locale.CurrencyString = MoneyOf(country);
  if (locale.CurrencyString.empty()) locale.MoneyFormat = "1", locale.NegativeMoneyFormat = "-1";
  return locale;
}

TLocale SystemLocale() {
  TLocale locale = LocaleOf(Setting("LC_TIME"));
  const TLocale numbers = LocaleOf(Setting("LC_NUMERIC")), money = LocaleOf(Setting("LC_MONETARY"));
  locale.DecimalSeparator = numbers.DecimalSeparator;
  locale.ThousandSeparator = numbers.ThousandSeparator;
  locale.ListSeparator = numbers.ListSeparator;
  locale.CurrencyString = money.CurrencyString;
  locale.MoneyFormat = money.MoneyFormat;
  locale.NegativeMoneyFormat = money.NegativeMoneyFormat;
  return locale;
}
