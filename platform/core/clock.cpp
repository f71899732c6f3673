#include "platform/core/clock.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <utility>

namespace {

const TClock* test_clock = nullptr;

TDateTime SystemNow() {
  using namespace std::chrono;
  const auto now = time_point_cast<milliseconds>(system_clock::now());
  const std::time_t seconds = system_clock::to_time_t(floor<std::chrono::seconds>(now));
  // People travel while the program is open. But asking for the zone reads a file: once a millisecond is enough.
  static std::atomic<milliseconds::rep> asked;
  const milliseconds::rep moment = now.time_since_epoch().count();
  if (asked.exchange(moment) != moment) tzset();
  std::tm local{};
  localtime_r(&seconds, &local);
  const int millisecond = static_cast<int>((now.time_since_epoch() % 1s).count());
  return EncodeDate(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday) +
         EncodeTime(local.tm_hour, local.tm_min, local.tm_sec < 60 ? local.tm_sec : 59, millisecond);
}

}  // namespace

std::int64_t TickCount() {
  if (test_clock) return test_clock->Milliseconds();
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

TDateTime Now() { return test_clock ? test_clock->Now() : SystemNow(); }

TDateTime Today() { return DateOf(Now()); }

TDateTime TClock::Now() const { return SystemNow(); }

void SetClock(const TClock* clock) { test_clock = clock; }

const TClock* CurrentClock() { return test_clock; }

TFixedClock::TFixedClock(TDateTime now) : before_(CurrentClock()), start_(ToTimeStamp(now)) { SetClock(this); }

TFixedClock::~TFixedClock() { SetClock(before_); }

TDateTime TFixedClock::Now() const {
  constexpr std::int64_t day = 86'400'000;
  const std::int64_t time = start_.Milliseconds + ticks_;
  return FromTimeStamp({start_.Day + static_cast<int>(time / day), static_cast<int>(time % day)});
}
