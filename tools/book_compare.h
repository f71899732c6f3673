#pragma once

// For programs that play the same evening in Paddora in several ways, off-screen, and compare what is left of the book.
// Each time is a process of its own (Apart), in which the rider sits at a TDesk; at the end BookAsText says all there
// is.
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/ui/testing.h"
#include "platform/ui/window.h"

// --- A process of its own -------------------------------------------------------------------------------------------

// Spoils nothing for the next one. Several may run side by side; the last one has to begin before there is a
// TApplication. `work` answers 0 when all is well.
pid_t Apart(const std::function<int()>& work, unsigned seconds_to_hang = 0);

// Waits for its end. Empty: it has ended well.
std::string EndOf(pid_t process);

// --- Time -----------------------------------------------------------------------------------------------------------

// The time in which program and rider live. It goes by while the program has nothing to do, and while it stands still.
// What she does comes at its time all the same, as it would from a real desktop.
class TDesk : public TClock {
 public:
  // `looks`: she has done all that was planned, the program has nothing left to do, and she has read what it shows.
  // `moment`: see TDesktopQueue.
  TDesk(std::function<void()> looks, std::function<void()> moment)
      : looks_(std::move(looks)), queue_(std::move(moment), [this] { GoOn(); }) {
    SetClock(this);
  }
  ~TDesk() override { SetClock(nullptr); }

  std::int64_t Milliseconds() const override { return now_; }
  TDateTime Now() const override { return EncodeDate(2026, 6, 14) + static_cast<double>(now_) / 86'400'000; }

  // She presses or lets go so many milliseconds from now. It only goes into the desktop's queue.
  void Plan(int after, std::function<void()> press) { planned_.emplace(now_ + after, std::move(press)); }
  int Planned() const { return planned_.empty() ? 0 : static_cast<int>(planned_.rbegin()->first - now_); }
  void StandStill(int milliseconds) {
    GoTo(now_ + milliseconds);
    if (NextTimer() >= 0) WakeTimers(NextTimer());
  }

 private:
  void GoTo(std::int64_t time) {
    for (; !planned_.empty() && planned_.begin()->first <= time; planned_.erase(planned_.begin())) {
      now_ = std::max(now_, planned_.begin()->first);
      planned_.begin()->second();
    }
    now_ = std::max(now_, time);
  }

  void GoOn() {
    constexpr int reading = 2500;
    if (planned_.empty() && rested_ >= reading) return rested_ = 0, looks_();
    const std::int64_t timer = NextTimer(), before = now_;
    const std::int64_t next = planned_.empty() ? now_ + reading - rested_ : planned_.begin()->first;
    GoTo(timer >= 0 ? std::min(timer, next) : next);
    rested_ = planned_.empty() ? rested_ + now_ - before : 0;
    RunTimers();
  }

  std::int64_t now_ = 1'000'000, rested_ = 0;
  std::multimap<std::int64_t, std::function<void()>> planned_;
  std::function<void()> looks_;
  TDesktopQueue queue_;
};

// --- Keys -----------------------------------------------------------------------------------------------------------

// In texts of keys &r is Alt and that letter, as captions have it; ^f is Ctrl and that one. \r and \t are keys, and so
// is <Down>.
struct TStroke {
  std::string Written;  // as above
  int Key = 0;          // 0: a character
  TShiftState Shift;
};

TStroke NextOf(std::string_view keys);
std::vector<TStroke> StrokesOf(std::string_view keys);

// Pressed so many milliseconds from now, and let go at once.
void Plan(TDesk& desk, int after, const TStroke& stroke);

// --- A book ---------------------------------------------------------------------------------------------------------

// A folder for the program, with two riders and their shows and pages in the first `months` of 2026, a dictionary, and
// "star.png".
void MakeBook(const std::string& folder, int months);

// --- What is left ---------------------------------------------------------------------------------------------------

using TLines = std::vector<std::string>;

std::string OneLine(std::string text);

// A line for each stored row, for each one of the visit that is being written, for each text that shows in a field, and
// for where the next key goes.
TLines BookAsText();
