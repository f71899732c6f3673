#pragma once

#include <optional>
#include <string_view>

#include "platform/core/datetime.h"

class TCustomEdit;

// What people type as dates, times and numbers. Everything follows Locale() (platform/core/locale.h): the order of day,
// month and year, the separators, the words for morning and afternoon. A month may be typed as "Jan" wherever a number
// may stand. Nothing here raises.
//
// Years of one or two digits lie in the hundred years from `epoch` on. Positions count from 0.

// --- Whole texts --------------------------------------------------------------------------------------------

bool IsValidDateText(std::string_view text);
bool IsValidTimeText(std::string_view text);
bool IsValidDateTimeText(std::string_view text);  // both

TDateTime TextToDateOrZero(std::string_view text);  // whatever stands behind the date
TDateTime TextToTimeOrZero(std::string_view text);
TDateTime TextToDateTimeOrZero(std::string_view text);

bool IsWholeNumberText(std::string_view text);  // digits with or without "-"; also the empty text
bool IsFloatText(std::string_view text);        // also the empty text

// Reads a number as it is shown, too: "$1,234.50", "(12)", "- 3". The empty text is 0. Nothing when there is no number,
// or when it may be another one than what is left without signs and separators: "5-3", "1/2", "12,50". What
// `display_format` (FormatFloat) itself writes is read back, also negative numbers without a minus sign.
std::optional<double> TextToNumber(std::string_view text, std::string_view display_format = {});

// --- Beginnings ---------------------------------------------------------------------------------------------

constexpr int EpochYear = 1950;

// A date or a time from `pos` on, which moves behind it and the blanks that follow. Without a year it is this one.
std::optional<TDateTime> ScanDate(std::string_view text, int& pos, int epoch = EpochYear);
std::optional<TDateTime> ScanTime(std::string_view text, int& pos);

// The date at the start of a text.
std::optional<TDateTime> ScanDateText(std::string_view text, int epoch = EpochYear);

// --- Days (IsDate, DaysInMonth and EncodeDate are in platform/core/datetime.h) ------------------------------

int NextDayOfMonth(int year, int month, int day);   // 1 after the last one
int PriorDayOfMonth(int year, int month, int day);  // the last one before 1

// --- Parts of a date or time in an edit ---------------------------------------------------------------------

enum TDateOrder { doMonthDayYear, doDayMonthYear, doYearMonthDay };
TDateOrder GetDateOrder(std::string_view date_format);

enum TDateTimePart { dpDay, dpMonth, dpYear, dpHour, dpMinute, dpSecond, dpAMPM };

// The part in which the caret stands. `time_only`: the text has no date.
TDateTimePart GetDateTimeFieldAtPos(int caret, std::string_view text, bool time_only);

// Selects that part in the edit; nothing when the text does not get that far.
void SelectDateTimeField(TDateTimePart field, TCustomEdit& edit, bool time_only);
