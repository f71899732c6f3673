#include "platform/core/datetime.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "platform/core/exceptions.h"

namespace {

using namespace std::chrono;

constexpr int DayMilliseconds = 86'400'000;
constexpr sys_days DayZero = year{1899} / December / 30;

year_month_day Civil(int year, int month, int day) {
  return {std::chrono::year{year}, std::chrono::month(static_cast<unsigned>(month)),
          std::chrono::day(static_cast<unsigned>(day))};
}

}  // namespace

bool IsDate(int year, int month, int day) {
  return year >= 1 && year <= 9999 && month >= 1 && month <= 12 && day >= 1 && day <= 31 &&
         Civil(year, month, day).ok();
}

TDateTime EncodeDate(int year, int month, int day) {
  if (!IsDate(year, month, day)) throw EConvertError("Invalid argument to date encode");
  return static_cast<double>((sys_days(Civil(year, month, day)) - DayZero).count());
}

TDateTime EncodeTime(int hour, int minute, int second, int millisecond) {
  if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59 || millisecond < 0 ||
      millisecond > 999)
    throw EConvertError("Invalid argument to time encode");
  return static_cast<double>(((hour * 60 + minute) * 60 + second) * 1000 + millisecond) / DayMilliseconds;
}

TDate DecodeDate(TDateTime value) {
  const year_month_day date(DayZero + days(ToTimeStamp(value).Day));
  return {static_cast<int>(date.year()), static_cast<int>(static_cast<unsigned>(date.month())),
          static_cast<int>(static_cast<unsigned>(date.day()))};
}

TTime DecodeTime(TDateTime value) {
  const int time = ToTimeStamp(value).Milliseconds;
  return {time / 3'600'000, time / 60'000 % 60, time / 1000 % 60, time % 1000};
}

int DaysInMonth(int year, int month) {
  return static_cast<int>(static_cast<unsigned>(year_month_day_last{
      std::chrono::year{year}, month_day_last{std::chrono::month(static_cast<unsigned>(
                                   month))}}.day()));
}

int DayOfWeek(TDateTime value) {
  return static_cast<int>(weekday(DayZero + days(ToTimeStamp(value).Day)).c_encoding()) + 1;
}

TTimeStamp ToTimeStamp(TDateTime value) {
  if (!(std::abs(value) < 1e8)) throw EConvertError("Invalid argument to date decode");
  const double day = std::trunc(value);
  const int milliseconds = static_cast<int>(std::lround(std::abs(value - day) * DayMilliseconds));
  const int next = milliseconds == DayMilliseconds;
  return {static_cast<int>(day) + next, next ? 0 : milliseconds};
}

TDateTime FromTimeStamp(TTimeStamp stamp) {
  const double time = static_cast<double>(stamp.Milliseconds) / DayMilliseconds;
  return stamp.Day < 0 ? stamp.Day - time : stamp.Day + time;
}

TDateTime DateOf(TDateTime value) { return ToTimeStamp(value).Day; }

TDateTime TimeOf(TDateTime value) { return FromTimeStamp({0, ToTimeStamp(value).Milliseconds}); }
