#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "platform/core/datetime.h"
#include "platform/core/variant.h"

// How people here write numbers, money, dates and times.
struct TLocale {
  char DecimalSeparator = '.', ThousandSeparator = ',', DateSeparator = '/', TimeSeparator = ':', ListSeparator = ',';
  std::string CurrencyString = "$";
  std::string MoneyFormat = "$1", NegativeMoneyFormat = "($1)";  // where the sign ($) and the amount (1) stand
  std::string ShortDateFormat = "m/d/yyyy", LongDateFormat = "dddd, mmmm d, yyyy";
  std::string ShortTimeFormat = "h:nn am/pm", LongTimeFormat = "h:nn:ss am/pm";
  std::string TimeAMString = "AM", TimePMString = "PM";
  int FirstDayOfWeek = 6;  // 0 is Monday, 6 is Sunday
  std::array<std::string, 12> LongMonthNames = {"January", "February", "March",     "April",   "May",      "June",
                                                "July",    "August",   "September", "October", "November", "December"};
  std::array<std::string, 12> MonthTitles = LongMonthNames;  // without a day: "syyskuu 2026", but "1. syyskuuta 2026"
  std::array<std::string, 12> ShortMonthNames = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                                 "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  std::array<std::string, 7> LongDayNames = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                             "Thursday", "Friday", "Saturday"};
  std::array<std::string, 7> ShortDayNames = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
};

// The one that holds for the whole program, American until the program says otherwise at its start:
// `Locale() = SystemLocale();`. Every function below also takes another one.
TLocale& Locale();

// The locale of a name such as "de_DE.UTF-8", as ICU knows it, with years of four digits. What Windows-1252 cannot
// write is replaced: a money sign by its code ("PLN"), months and days by the English ones. Unknown names get
// 2004-02-29.
TLocale LocaleOf(std::string_view name);

// What the user's environment asks for: LC_ALL, else LC_NUMERIC, LC_MONETARY and LC_TIME, else LANG.
TLocale SystemLocale();

// --- Numbers. Never print or read them with the C library: the toolkit changes its locale. -----------------------

// "#,##0.00;(#,##0.00);none": for positive, negative and zero numbers. 0 is a digit, # one only when needed, a comma
// anywhere asks for separated thousands; other characters and 'quoted ones' stand as they are. Rounded as people do:
// 2.675 is 2.68.
std::string FormatFloat(std::string_view format, double value, const TLocale& locale = Locale());
std::string FloatToStr(double value, const TLocale& locale = Locale());  // up to 15 digits
std::string FloatToFixed(double value, int decimals, bool thousands = false, const TLocale& locale = Locale());

// Digits, sign and exponent only.
double StrToFloat(std::string_view text, const TLocale& locale = Locale());  // raises EConvertError
std::optional<double> TryStrToFloat(std::string_view text, const TLocale& locale = Locale());

// Money with its sign, "$1,234.50", and without it, exact to four decimals, "1234.5".
std::string FormatMoney(TCurrency value, int decimals = 2, const TLocale& locale = Locale());
std::string CurrToStr(TCurrency value, const TLocale& locale = Locale());
TCurrency StrToCurr(std::string_view text, const TLocale& locale = Locale());  // raises EConvertError

// --- Dates and times -------------------------------------------------------------------------------------------

// d dd ddd dddd, m mm mmm mmmm, yy yyyy, h hh, n nn, s ss, z, am/pm, a/p; ddddd and dddddd for the short and the long
// date, t and tt for the times, c for a short date with the time unless that is midnight; quotes as above.
std::string FormatDateTime(std::string_view format, TDateTime value, const TLocale& locale = Locale());
std::string DateToStr(TDateTime value, const TLocale& locale = Locale());
std::string TimeToStr(TDateTime value, const TLocale& locale = Locale());
std::string DateTimeToStr(TDateTime value, const TLocale& locale = Locale());

// A date in the order of ShortDateFormat, a time, or both. Years of two digits lie in 1950 to 2049; without a year it
// is this one. All raise EConvertError; Try answers nothing instead.
TDateTime StrToDateTime(std::string_view text, const TLocale& locale = Locale());
TDateTime StrToDate(std::string_view text, const TLocale& locale = Locale());
TDateTime StrToTime(std::string_view text, const TLocale& locale = Locale());
std::optional<TDateTime> TryStrToDateTime(std::string_view text, const TLocale& locale = Locale());
std::optional<TDateTime> TryStrToDate(std::string_view text, const TLocale& locale = Locale());
std::optional<TDateTime> TryStrToTime(std::string_view text, const TLocale& locale = Locale());
