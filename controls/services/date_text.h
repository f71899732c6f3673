#pragma once

#include <optional>
#include <string_view>

#include "platform/core/datetime.h"

class TCustomEdit;

// These functions read dates, times and numbers as people type them. Locale() (platform/core/locale.h) says in which
// order day, month and year stand, what separates them, and what morning and afternoon are called. A month may be typed
// as "Jan" wherever a number may stand. Nothing here raises.
//
// Years of one or two digits lie in the hundred years from `epoch` on. Positions count from 0.

// --- Whole texts --------------------------------------------------------------------------------------------

bool IsValidDateText(std::string_view text);
bool IsValidTimeText(std::string_view text);
bool IsValidDateTimeText(std::string_view text);  // a date with a time behind it

TDateTime TextToDateOrZero(std::string_view text);  // only the beginning of the text must be a date
TDateTime TextToTimeOrZero(std::string_view text);
TDateTime TextToDateTimeOrZero(std::string_view text);

bool IsWholeNumberText(std::string_view text);  // digits with or without "-"; also the empty text
bool IsFloatText(std::string_view text);        // also the empty text

// Reads a number also in the form in which it is shown: "$1,234.50", "(12)", "- 3". The empty text is 0. Answers
// nothing for a text without a number, and for one that may mean another number than its digits make: "5-3", "1/2",
// "12,50". What `display_format` (FormatFloat) writes is always read back, also a negative number without a minus sign.
std::optional<double> TextToNumber(std::string_view text, std::string_view display_format = {});

// --- Beginnings ---------------------------------------------------------------------------------------------

constexpr int EpochYear = 1950;

// Read a date or a time that begins at `pos`, and move `pos` behind it and the blanks that follow. A date without a
// year is one of this year.
std::optional<TDateTime> ScanDate(std::string_view text, int& pos, int epoch = EpochYear);
std::optional<TDateTime> ScanTime(std::string_view text, int& pos);

// The date at the start of a text.
std::optional<TDateTime> ScanDateText(std::string_view text, int epoch = EpochYear);

// --- Days (IsDate, DaysInMonth and EncodeDate are in platform/core/datetime.h) ------------------------------

int NextDayOfMonth(int year, int month, int day);   // after the last day comes 1
int PriorDayOfMonth(int year, int month, int day);  // before 1 comes the last day

// --- Parts of a date or time in an edit ---------------------------------------------------------------------

enum TDateOrder { doMonthDayYear, doDayMonthYear, doYearMonthDay };
TDateOrder GetDateOrder(std::string_view date_format);

enum TDateTimePart { dpDay, dpMonth, dpYear, dpHour, dpMinute, dpSecond, dpAMPM };

// The part in which the caret stands. `time_only`: the text has no date.
TDateTimePart GetDateTimeFieldAtPos(int caret, std::string_view text, bool time_only);

// Selects this part in the edit. Nothing is selected in a text that ends before it.
void SelectDateTimeField(TDateTimePart field, TCustomEdit& edit, bool time_only);
