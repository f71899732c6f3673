#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/core/datetime.h"
#include "platform/core/names.h"

// How a date picker shows its value, and which parts of that text one edits by themselves. Formats are those of
// FormatDateTime (platform/core/locale.h), and everything follows Locale(). Positions count from 0.

enum TwwDTEditDataType { wwDTEdtDateTime, wwDTEdtDate, wwDTEdtTime };
ENUM_NAMES(TwwDTEditDataType, wwDTEdtDateTime, wwDTEdtDate, wwDTEdtTime)

enum TDTDateFormat { dfShort, dfLong };
ENUM_NAMES(TDTDateFormat, dfShort, dfLong)

// As FormatDateTime takes it: "ampm" is another way to write "am/pm".
std::string AdaptDisplayFormat(std::string_view format);

// The same with its letters spelled out: "c", "ddddd", "dddddd", "t" and "tt" become what they stand for. At midnight
// "c" has no time.
std::string ExpandDisplayFormat(std::string_view format, bool midnight = false);

bool FormatHasAMPM(std::string_view format);
bool FormatHasDatePart(std::string_view format);  // an empty one has both
bool FormatHasTimePart(std::string_view format);

// Day, month, year, hour, minute, second or half of the day: 'd', 'm', 'y', 'h', 'n', 's', 'a'.
struct TDateSubField {
  std::string Token;  // its letters in the format: "dd", "mmmm"; minutes are always n
  int Start = 0, Length = 0;

  char Kind() const { return Token[0]; }
  int End() const { return Start + Length; }
  bool IsName() const { return (Kind() == 'd' || Kind() == 'm') && Token.size() > 2; }  // "Sunday", "June"
  int Digits() const { return Kind() == 'y' && Token.size() > 2 ? 4 : 2; }              // most that one types
};

// Where they stand in FormatDateTime(format, value), for those that such an edit lets one change. `format` is expanded.
std::vector<TDateSubField> GetSubFields(std::string_view format, TDateTime value, TwwDTEditDataType edits);
inline int CountSubFields(std::string_view format, TwwDTEditDataType edits) {
  return static_cast<int>(GetSubFields(format, 0, edits).size());
}

// The day of one with the time of the other.
TDateTime JoinDateTime(TDateTime day, TDateTime time);

// The first year from `epoch` on that ends in these two digits.
int ExpandTwoDigitYear(int year, int epoch);
