#include "controls/edit/date_entry.h"

#include <algorithm>
#include <utility>

#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

std::string TDateRules::TextOf(const TDateState& state) const {
  if (state.Blank || (!DateOf(state.Value) && Edits != wwDTEdtTime)) return "";
  return FormatDateTime(FormatOf(state.Value), state.Value);
}

TDateTime TDateRules::Clamped(TDateTime value) const {
  const TDateTime day = std::clamp(DateOf(value), DateOf(Min), DateOf(Max));
  return day == DateOf(value) ? value : JoinDateTime(day, value);
}

TDateTime TDateRules::WeekStart(TDateTime value) const {
  const int weekday = (DayOfWeek(value) + 5) % 7;
  return DateOf(value) - (weekday - FirstDayOfWeek + 7) % 7;
}

namespace {

bool IsLetter(char c) { return UpperCase(c) != LowerCase(c); }

bool IsSeparator(char c) {
  return std::string_view(" /.:,-").find(c) != std::string_view::npos || c == Locale().DateSeparator ||
         c == Locale().TimeSeparator;
}

int NextLeapYear(int year) {
  do ++year;
  while (DaysInMonth(year, 2) != 29);
  return std::min(year, 9996);  // the last one that a date can have
}

// Goes through the typed characters once. `part_` is the part that they have reached; its digits become its value when
// it is complete, when a separator follows, or in the end.
class TReader {
 public:
  TReader(const TDateEntry& entry, const TDateRules& rules)
      : entry_(entry), rules_(rules), parts_(GetSubFields(rules.Format, 0, rules.Edits)) {
    const bool empty = rules.TextOf(entry.Before).empty();
    const TDateTime start = !empty                       ? entry.Before.Value
                            : rules.Edits == wwDTEdtTime ? DateOf(entry.Before.Value)
                                                         : rules.Start;
    date_ = DecodeDate(start);
    time_ = DecodeTime(start);
    const int shown = static_cast<int>(rules.Parts(start).size());
    first_ = part_ = empty ? 1 : std::clamp(entry.Part, 1, std::max(shown, 1));
  }

  void Take(char c) {
    if (!misfit_.empty()) return;
    if (IsSeparator(c))
      TakeSeparator();
    else if (IsDigit(c))
      TakeDigit(c);
    else if (IsLetter(c))
      TakeLetter(c);
    else
      Refuse();
  }

  TDateReading Result() {
    TDateReading reading{.State = entry_.Before, .Part = part_, .AsTyped = !misfit_.empty()};
    if (!reading.AsTyped) ShowParts(reading);  // the last digits as they are: Settle completes them
    if (!entry_.Typed.empty() && Settle() && Judge()) reading.State = {Value(), false};
    if (entry_.Ended && !misfit_.empty()) reading.AsTyped = true;
    if (reading.AsTyped) ShowAsTyped(reading);
    reading.Misfit = misfit_;
    reading.Refusal = refusal_;
    return reading;
  }

 private:
  static std::size_t Index(int part) { return static_cast<std::size_t>(part) - 1; }
  static bool IsWord(const TDateSubField& part) { return part.IsName() || part.Kind() == 'a'; }

  char Kind() const { return part_ <= std::ssize(parts_) ? parts_[Index(part_)].Kind() : 0; }
  bool TakesLetters() const { return Kind() && IsWord(parts_[Index(part_)]); }
  int Most() const {  // the largest number there
    switch (Kind()) {
      case 'd': return 31;
      case 'm': return 12;
      case 'y': return 9999;
      case 'h': return FormatHasAMPM(rules_.Format) ? 12 : 23;
      default: return 59;
    }
  }

  // Where the day (not the weekday), month or year stands; 0: nowhere.
  int PlaceOf(char kind) const {
    for (int place = 1; place <= std::ssize(parts_); ++place)
      if (const TDateSubField& part = parts_[Index(place)]; part.Kind() == kind && (kind != 'd' || !part.IsName()))
        return place;
    return 0;
  }
  bool IsTyped(char kind) const { return PlaceOf(kind) >= first_ && PlaceOf(kind) <= part_; }
  bool Follows(char kind) const { return PlaceOf(kind) > part_; }

  TDateTime Value() const {
    return JoinDateTime(EncodeDate(date_.Year, date_.Month, date_.Day),
                        EncodeTime(time_.Hour, time_.Minute, time_.Second, time_.Millisecond));
  }

  // The character has no place here. Where all is written in numbers, that makes it no date: without such characters,
  // "June 14" would be a day of this month, and "1_1_25" the 25th of November. Long dates have words between their
  // names, as in "mandag den 1. januar": these are passed over.
  void Refuse() {
    if (Kind() && std::ranges::none_of(parts_, &TDateSubField::IsName)) return void(FailForm());
    refusal_ = TakesLetters() ? "Only letters fit here." : "Only digits fit here.";
  }

  bool Fail(const std::string& why) { return misfit_ = why, false; }
  bool FailForm() { return Fail(Format("Please write it like %s.", rules_.TextOf({Now(), false}))); }

  // --- Characters ---------------------------------------------------------------------------------------------

  void GoOn() {
    ++part_;
    fresh_ = true;
    word_.clear();
  }

  void TakeSeparator() {
    if (!fresh_ && Settle() && part_ < std::ssize(parts_)) GoOn();
    runs_on_ = false;
  }

  void TakeDigit(char digit) {
    if (!Kind() || TakesLetters()) return Refuse();
    if (!fresh_ && digits_.empty()) return void(FailForm());  // behind the last part
    fresh_ = false;
    digits_ += digit;
    // Behind a 4 no other digit can belong to a day.
    const bool complete = std::ssize(digits_) == parts_[Index(part_)].Digits() || std::stoi(digits_) * 10 > Most();
    if (!complete || !Settle() || part_ == CountSubFields(ShownFormat(), rules_.Edits)) return;
    GoOn();
    runs_on_ = true;
  }

  void TakeLetter(char letter) {
    if (!TakesLetters()) return Refuse();
    fresh_ = false;
    if (Kind() == 'a') {
      const std::string& other = time_.Hour < 12 ? Locale().TimePMString : Locale().TimeAMString;
      if (BeginsWith(other, std::string(1, letter))) time_.Hour = (time_.Hour + 12) % 24;
    } else if (!TakeName(letter)) {
      refusal_ = "No name here begins like that.";
    }
  }

  // A letter that goes on with the name does so; another one leads to the next name that it begins.
  bool TakeName(char letter) {
    const std::string first(1, letter);
    const auto find = [this](const std::string& start, int from, bool any_month) {
      return Kind() == 'm' ? FindMonth(start, from, any_month) : FindWeekday(start, from);
    };
    if (!word_.empty() && find(word_ + letter, 0, true)) return word_ += letter, true;
    word_ = first;
    return find(first, 1, false) || find(first, 1, true);
  }

  // From so many months behind the present one on; one that has the present day, or any.
  bool FindMonth(const std::string& start, int from, bool any) {
    for (int i = from; i < from + 12; ++i) {
      const int month = (date_.Month - 1 + i) % 12;
      if (!BeginsWith(Locale().LongMonthNames[month], start) && !BeginsWith(Locale().ShortMonthNames[month], start))
        continue;
      if (!any && DaysInMonth(date_.Year, month + 1) < date_.Day) continue;
      date_.Month = month + 1;
      FitDay();
      return true;
    }
    return false;
  }

  // Within its week.
  bool FindWeekday(const std::string& start, int from) {
    const TDateTime week = rules_.WeekStart(Value());
    for (int i = from; i < from + 7; ++i) {
      const TDateTime day = week + (static_cast<int>(DateOf(Value()) - week) + i) % 7;
      const int name = DayOfWeek(day) - 1;
      if (!BeginsWith(Locale().LongDayNames[name], start) && !BeginsWith(Locale().ShortDayNames[name], start)) continue;
      if (rules_.Clamped(day) != day) continue;
      date_ = DecodeDate(day);
      return true;
    }
    return false;
  }

  // --- Parts --------------------------------------------------------------------------------------------------

  // The digits become the part's value. False: it is no date any more.
  bool Settle() {
    if (!misfit_.empty() || digits_.empty()) return misfit_.empty();
    const std::string digits = std::exchange(digits_, "");
    const int number = std::stoi(digits), most = Most();
    if (runs_on_ && digits.size() < 4) joined_ = true;
    switch (Kind()) {
      case 'h':
        time_.Hour = most == 23 ? number : number % 12 + (time_.Hour < 12 ? 0 : 12);
        return number <= most || Fail(Format("Hours go up to %d here.", most));
      case 'n': time_.Minute = number; return number <= most || Fail("Minutes go up to 59.");
      case 's': time_.Second = number; return number <= most || Fail("Seconds go up to 59.");
      case 'd': date_.Day = number; return number && number <= most ? FitDay() : Fail("There is no such day.");
      case 'm': date_.Month = number; return number && number <= most ? FitDay() : Fail("There is no such month.");
      default:
        date_.Year = digits.size() < 3 ? ExpandTwoDigitYear(number, rules_.Epoch) : number;
        if (runs_on_ && digits.size() == 1) return FailForm();
        return date_.Year ? FitDay() : Fail("There is no such year.");
    }
  }

  // A typed day stays, and what is still to be typed makes room for it, but only until the typing ends; one from before
  // is moved to the month's last.
  bool FitDay() {
    auto& [year, month, day] = date_;
    const int days = DaysInMonth(year, month);
    missing_day_.clear();
    if (day <= days) return true;
    if (!IsTyped('d')) return day = days, true;
    // Only the 29th depends on the year, which may still be the one from before.
    const std::string title = Locale().MonthTitles[Index(month)];
    missing_day_ = day == 29 ? Format("%s %d has only %d days.", title, year, days)
                             : Format("%s has only %d days.", title, DaysInMonth(NextLeapYear(year), month));
    if (Follows('m')) return month = 1, true;
    if (day == 29 && Follows('y')) return year = NextLeapYear(year), true;
    return Fail(missing_day_);
  }

  // Whether that is a whole date and an allowed one. Digits alone fill one part after the other: "061425". Between
  // separators each number is one part, and only a year of four digits may follow without one: "12/2025" is no 20th of
  // December 2025, and "8/29" no 9th of February 2008 where the year comes first. "2025-6" has no day.
  bool Judge() {
    const int typed = fresh_ ? part_ - 1 : part_;  // the last part that was
    const bool no_day = first_ == 1 && typed > 1 && PlaceOf('d') > typed;
    const auto begins_part = [](char before, char c) { return IsSeparator(before) && !IsSeparator(c); };
    const bool separated = std::ranges::adjacent_find(entry_.Typed, begins_part) != entry_.Typed.end();
    if (separated && (joined_ || no_day)) return FailForm();
    if (!missing_day_.empty()) return Fail(missing_day_);
    if (rules_.Edits == wwDTEdtTime) return true;
    const TDateTime value = Value(), allowed = rules_.Clamped(value);
    if (value == allowed) return true;
    return Fail(Format(value < allowed ? "The first day here is %s." : "The last day here is %s.", DateToStr(allowed)));
  }

  // --- Text ---------------------------------------------------------------------------------------------------

  // A format may hide the time of midnight, but not from somebody who types there.
  const std::string& ShownFormat() const {
    const std::string& format = rules_.FormatOf(Value());
    return part_ > CountSubFields(format, rules_.Edits) ? rules_.Format : format;
  }

  void ShowParts(TDateReading& reading) const {
    if (entry_.Typed.empty() && rules_.TextOf(entry_.Before).empty()) return;
    reading.Text = FormatDateTime(ShownFormat(), Value());
    const std::vector<TDateSubField> parts = GetSubFields(ShownFormat(), Value(), rules_.Edits);
    if (parts.empty()) return;
    const TDateSubField& part = parts[Index(part_)];
    reading.Start = part.Start;
    reading.End = part.End();
    if (fresh_ || IsWord(part)) return;
    if (!digits_.empty()) {
      reading.Text.replace(static_cast<std::size_t>(part.Start), static_cast<std::size_t>(part.Length), digits_);
      reading.End = part.Start + static_cast<int>(digits_.size());
    }
    reading.Start = reading.End;
  }

  void ShowAsTyped(TDateReading& reading) const {
    const int start = rules_.Parts(entry_.Before.Value)[Index(first_)].Start;
    reading.Text = rules_.TextOf(entry_.Before).substr(0, static_cast<std::size_t>(start)) + entry_.Typed;
    reading.End = static_cast<int>(reading.Text.size());
    reading.Start = entry_.Ended ? 0 : reading.End;
  }

  const TDateEntry& entry_;
  const TDateRules& rules_;
  std::vector<TDateSubField> parts_;  // all, also those that midnight hides; where they stand depends on the value
  TDate date_;
  TTime time_;
  int first_, part_;           // where the typing began, and the current one
  std::string digits_, word_;  // typed there
  bool fresh_ = true;          // nothing was typed there yet
  bool runs_on_ = false;       // no separator stands before the current part
  bool joined_ = false;        // a number that is no whole year was typed so
  std::string missing_day_;    // why the typed day needs another month or year than the ones from before
  std::string misfit_, refusal_;
};

}  // namespace

TDateReading ReadEntry(const TDateEntry& entry, const TDateRules& rules) {
  TReader reader(entry, rules);
  for (const char c : entry.Typed) reader.Take(c);
  return reader.Result();
}
