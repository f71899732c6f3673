#include "controls/edit/date_completion.h"

#include <algorithm>
#include <cmath>

#include "controls/services/date_text.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

int Count(std::string_view text, char c) { return static_cast<int>(std::count(text.begin(), text.end(), c)); }

// The date and time of this moment, part by part, behind what stands there.
class TDateCompleter {
 public:
  TDateCompleter(std::string text, bool date_only, bool time_only)
      : text_(std::move(text)), date_only_(date_only), time_only_(time_only) {}

  std::string Next() {
    const char separator = Locale().DateSeparator;
    const std::string date = text_.substr(0, text_.find(' '));  // a time may have the same separator
    const bool date_done = Count(date, separator) >= 2 && !date.ends_with(separator);
    const int end = static_cast<int>(text_.size());
    if (time_only_) {
      AddTime(text_.empty() ? dpHour : GetDateTimeFieldAtPos(end, text_, true));
    } else if (text_.empty()) {
      constexpr TDateTimePart first[] = {dpMonth, dpDay, dpYear};
      AddDate(first[GetDateOrder(Locale().ShortDateFormat)]);
    } else if (!date_done && !text_.ends_with(separator)) {
      text_ += separator;
    } else {
      const TDateTimePart part = GetDateTimeFieldAtPos(end, text_, false);
      if (!date_done)
        AddDate(part);
      else if (!date_only_)
        AddTime(part < dpHour ? dpHour : part);
    }
    return text_;
  }

 private:
  void AddDate(TDateTimePart part) {
    const std::string format = LowerCase(Locale().ShortDateFormat);
    auto has = [&](const char* letters) { return format.find(letters) != std::string::npos; };
    const std::string wanted = part == dpDay     ? has("dd") ? "dd" : "d"
                               : part == dpMonth ? has("mm") ? "mm" : "m"
                               : has("yyyy")     ? "yyyy"
                                                 : "yy";
    text_ += FormatDateTime(wanted, now_);
    if (Count(text_, Locale().DateSeparator) < 2) text_ += Locale().DateSeparator;
  }

  void AddTime(TDateTimePart part) {
    const TLocale& locale = Locale();
    const char separator = locale.TimeSeparator;
    const bool halves = !locale.TimeAMString.empty();
    const std::size_t time_start = time_only_ ? 0 : text_.find(' ') + 1;  // 0: there is none yet
    const std::string time = time_only_ || time_start ? text_.substr(time_start) : "";
    const bool time_done = Count(time, separator) >= 2 && !time.ends_with(separator);
    for (const std::string& half : {locale.TimeAMString, locale.TimePMString})
      if (halves && LowerCase(time).find(LowerCase(half[0])) != std::string::npos) return;
    if (!halves && time_done) return;
    if (time_done) part = dpAMPM;

    // Behind minutes typed by hand, "PM" may follow: the blank is one. The next one adds the half.
    const bool typed = !time.empty() && IsDigit(time.back()) && part < dpSecond;
    if (typed && (halves || part == dpHour)) {
      text_ += part == dpHour ? separator : ' ';
      return;
    }
    if (halves && time.ends_with(' ')) part = dpAMPM;

    if (part == dpHour) {
      if (!time_only_ && !text_.ends_with(' ')) {
        text_ += ' ';
        return;
      }
      text_ += FormatDateTime(halves ? "h am/pm" : "h", now_).substr(0, 2);
      while (text_.ends_with(' ')) text_.pop_back();
      text_ += separator;
    } else if (part == dpMinute) {
      text_ += text_.ends_with(separator) ? FormatDateTime("nn", now_) + separator : std::string(1, separator);
    } else if (part == dpSecond) {
      text_ += text_.ends_with(separator) ? FormatDateTime("ss", now_) : std::string(1, separator);
    } else {
      if (!text_.ends_with(' ')) text_ += ' ';
      text_ += now_ - std::floor(now_) < 0.5 ? locale.TimeAMString : locale.TimePMString;
    }
  }

  std::string text_;
  TDateTime now_ = Now();
  bool date_only_, time_only_;
};

}  // namespace

std::string CompleteDateTime(const std::string& text, bool date_only, bool time_only) {
  return TDateCompleter(text, date_only, time_only).Next();
}
