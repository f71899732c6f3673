#pragma once

// Days since 30 December 1899. The fraction is the time of day, before that day too: -1.25 is the 29th at 6:00.
using TDateTime = double;

struct TDate {
  int Year, Month, Day;
};
struct TTime {
  int Hour, Minute, Second, Millisecond;
};

TDateTime EncodeDate(int year, int month, int day);  // raises EConvertError for a day that does not exist
TDateTime EncodeTime(int hour, int minute, int second, int millisecond = 0);  // the same for a time
bool IsDate(int year, int month, int day);
TDate DecodeDate(TDateTime value);
TTime DecodeTime(TDateTime value);

int DaysInMonth(int year, int month);
int DayOfWeek(TDateTime value);  // 1 is Sunday, 7 is Saturday

// A date and time taken apart and put together again, exact to the millisecond on both sides of day 0.
struct TTimeStamp {
  int Day, Milliseconds;
};  // day 0 is 30 December 1899
TTimeStamp ToTimeStamp(TDateTime value);
TDateTime FromTimeStamp(TTimeStamp stamp);

// The day without the time of day, and the other way round.
TDateTime DateOf(TDateTime value);
TDateTime TimeOf(TDateTime value);
