#pragma once

#include <string>
#include <string_view>

#include "platform/core/variant.h"

// How people here write numbers, money, dates and times. The program may change it at its start.
struct TLocale {
  char DecimalSeparator = '.', ThousandSeparator = ',', DateSeparator = '/', TimeSeparator = ':';
  std::string CurrencyString = "$";
  std::string ShortDateFormat = "m/d/yyyy", LongDateFormat = "dddd, mmmm d, yyyy";
  std::string ShortTimeFormat = "h:nn am/pm", LongTimeFormat = "h:nn:ss am/pm";
  std::string TimeAMString = "AM", TimePMString = "PM";
  std::string LongMonthNames[12] = {"January", "February", "March", "April", "May", "June", "July", "August",
                                    "September", "October", "November", "December"};
  std::string LongDayNames[7] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
};
TLocale& Locale();

// "#,##0.00;(#,##0.00);none": for positive, negative and zero numbers. 0 is a digit, # one only when needed, a comma
// anywhere asks for separated thousands; other characters and 'quoted ones' stand as they are.
std::string FormatFloat(std::string_view format, double value);
std::string FloatToStr(double value);      // up to 15 digits
double StrToFloat(std::string_view text);  // digits, sign and exponent only; raises EConvertError

// d dd ddd dddd, m mm mmm mmmm, yy yyyy, h hh, n nn, s ss, z, am/pm, a/p; ddddd and dddddd for the short and the long
// date, t and tt for the times, c for a short date with the time unless that is midnight; quotes as above.
std::string FormatDateTime(std::string_view format, TDateTime value);

// A date in the order of ShortDateFormat, a time, or both. Years of two digits lie in 1950 to 2049.
TDateTime StrToDateTime(std::string_view text);

struct TDate { int Year, Month, Day; };
TDateTime EncodeDate(int year, int month, int day);  // raises EConvertError for a day that does not exist
TDate DecodeDate(TDateTime value);

// A date and time taken apart and put together again, exact to the millisecond on both sides of day 0.
struct TTimeStamp { int Day, Milliseconds; };  // day 0 is 30 December 1899
TTimeStamp ToTimeStamp(TDateTime value);
TDateTime FromTimeStamp(TTimeStamp stamp);
