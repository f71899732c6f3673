/*
 * Turns typed keys into a date or time value, part by part. Digits gather in typed_ until a part
 * is complete, FitsIn checks them and adjusts the other parts, and Change stores the new value and
 * keeps the old one for Undo. A copy of the state before a typed key goes into earlier_, so
 * Backspace can step back and the same keys can be replayed under another reading. After some
 * editing keys the typed text becomes a free line, line_, which is replayed key by key when it is
 * taken. What a key did is gathered in result_.
 */
#include "controls/edit/date_typing.h"

#include <algorithm>

#include "controls/edit/typing.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

// A letter is a character that has two cases, so digits, signs and the letters of scripts without
// cases are none.
bool IsLetter(char c) { return UpperCase(c) != LowerCase(c); }
bool IsLeapYear(int year) { return DaysInMonth(year, 2) == 29; }

// Looks only behind the given year, so a leap year does not return itself: 2024 gives 2028.
// Without the limit, 9997 would run past the last year of four digits.
int NextLeapYear(int year) {
  do ++year;
  while (!IsLeapYear(year));
  return std::min(year, 9996);  // the last one that a date can have
}

// "p.m." may be typed as "pm".
std::string LettersOf(const std::string& half) {
  std::string letters;
  std::copy_if(half.begin(), half.end(), std::back_inserter(letters), IsLetter);
  return letters;
}

std::string OnlyDays(int year, int month) {
  return Format("%s %d has only %d days.", Locale().MonthTitles[month - 1], year, DaysInMonth(year, month));
}

// The fixed signs count beside those of the locale, so "6.14" can be typed where the locale itself
// writes "6/14".
bool IsSeparator(char c) {
  return std::string_view(" /.:,-").find(c) != std::string_view::npos || c == Locale().DateSeparator ||
         c == Locale().TimeSeparator;
}

}  // namespace

// The day comes from the first value and the time of day from the second. Going by way of the time
// stamp keeps both as separate numbers, so neither can spill over into the other.
TDateTime JoinDateTime(TDateTime day, TDateTime time) {
  return FromTimeStamp({ToTimeStamp(day).Day, ToTimeStamp(time).Milliseconds});
}

// --- Rules --------------------------------------------------------------------------------------------------

std::string TDateRules::FormatValue(TDateTime value) const {
  if (IsTimeOnly()) return FormatDateTime(Format, value);
  // A value without a day counts as no date and is written as nothing, even if it has a time.
  if (!DateOf(value)) return "";
  // MidnightFormat is used only at exactly midnight, and only if one is set. Parts that it leaves
  // out are then missing from the text, which SubFields has to allow for.
  return FormatDateTime(TimeOf(value) || MidnightFormat.empty() ? Format : MidnightFormat, value);
}

// Limits are compared as whole days, so a time of day in MinDate or MaxDate has no effect.
TDateTime TDateRules::EffectiveMin() const { return MinDate ? DateOf(MinDate) : EncodeDate(1899, 12, 31); }
TDateTime TDateRules::EffectiveMax() const { return MaxDate ? DateOf(MaxDate) : EncodeDate(9999, 12, 31); }

TDateTime TDateRules::Clamped(TDateTime value) const {
  // Only the day moves to the limit and the time of day stays: with 10 June as the last day, 12
  // June 8:30 becomes 10 June 8:30.
  if (DateOf(value) < EffectiveMin()) return JoinDateTime(EffectiveMin(), value);
  return DateOf(value) > EffectiveMax() ? JoinDateTime(EffectiveMax(), value) : value;
}

TDateTime TDateRules::StartingValue() const {
  const TDateTime today = Today();
  // The limits come first, so a box whose range excludes today starts at the nearer end of that
  // range, whatever AutoFill says.
  if (MaxDate && today > DateOf(MaxDate)) return DateOf(MaxDate);
  if (MinDate && today < DateOf(MinDate)) return DateOf(MinDate);
  if (AutoFill && Edits != wwDTEdtDate && !SameText(Format, "c")) return Now();
  const TDate date = DecodeDate(today);
  const auto fields = GetSubFields(ExpandDisplayFormat(Format), today, wwDTEdtDate);
  // If the format shows no day and AutoFill is off, today's day would be set without being seen,
  // so the value starts on the first of the month.
  const bool has_day = std::any_of(fields.begin(), fields.end(), [](auto& field) { return field.Kind() == 'd'; });
  return has_day || AutoFill ? today : EncodeDate(date.Year, date.Month, 1);
}

// --- Value --------------------------------------------------------------------------------------------------

void TDateTyping::Set(const TDateState& state) {
  // Undo cannot go back behind a value that is set here. Put alone keeps the history.
  Put(state);
  undo_.clear();
}

void TDateTyping::Put(const TDateState& state) {
  StopTyping();
  // The state is assigned directly and not through Change, so this adds no step to undo and
  // reports no change.
  now_ = state;
  corrected_ = false;
}

TKeyResult TDateTyping::ChangeTo(const TDateState& state) {
  StopTyping();
  Change(state);
  return Result();
}

void TDateTyping::Change(const TDateState& state) {
  // An equal state leaves no undo step, else Undo would seem to do nothing. Changed then stays as
  // it was, so callers that only altered the typed digits set it themselves.
  if (state == now_) return;
  undo_.push_back(now_);
  now_ = state;
  result_.Changed = true;
}

void TDateTyping::Undo() {
  // Digits that are not taken yet are dropped first. They belong to the value that is about to be
  // replaced.
  StopTyping();
  if (undo_.empty()) return;
  now_ = undo_.back();
  undo_.pop_back();
}

// --- Text ---------------------------------------------------------------------------------------------------

// Midnight hides the time, but not while that is being typed: "12:30 PM" goes by way of 12 AM.
std::string TDateTyping::Written() const {
  TDateRules rules = Rules();
  // While the time is open, the expanded format is used at midnight too, so its parts stay in the
  // text and can be marked.
  if (time_open_) rules.Format = ExpandDisplayFormat(rules.Format), rules.MidnightFormat.clear();
  return now_.Blank ? "" : rules.FormatValue(now_.Value);
}

// The digits so far stand in place of the part.
std::string TDateTyping::Text() const {
  // A line hides the value altogether until TakeLine has read it.
  if (line_) return line_->Text;
  std::string text = Written();
  // With "06/14/2026", the month marked and "1" typed, the text is "1/14/2026". The value itself
  // still holds June.
  if (const auto field = typed_.empty() ? std::nullopt : Current())
    text.replace(static_cast<std::size_t>(field->Start), static_cast<std::size_t>(field->Length), typed_);
  return text;
}

// A complete part is marked as a whole, so the next key replaces it. While digits are gathering,
// the mark is empty and stands behind them as a caret.
std::optional<TDateTyping::TMark> TDateTyping::Marked() const {
  if (line_) return TMark{line_->Caret, line_->Caret};
  const auto field = Current();
  if (!field) return {};
  if (typed_.empty()) return TMark{field->Start, field->End()};
  const int caret = field->Start + static_cast<int>(typed_.size());
  return TMark{caret, caret};
}

// Includes the parts that are hidden at midnight, since it reads the expanded format. Questions
// about the order of the parts go here, and questions about what is on screen go to SubFields.
std::vector<TDateSubField> TDateTyping::AllSubFields() const {
  const TDateRules rules = Rules();
  return GetSubFields(ExpandDisplayFormat(rules.Format), now_.Value, rules.Edits);
}

std::vector<TDateSubField> TDateTyping::SubFields() const {
  std::vector<TDateSubField> fields = AllSubFields();
  const int length = static_cast<int>(Written().size());
  // Positions are those of the full format, so a part that ends behind the written text is not
  // shown. Hidden parts at the end drop out and the numbers of those before them stay the same.
  std::erase_if(fields, [&](const TDateSubField& field) { return field.End() > length; });
  return fields;
}

std::optional<TDateSubField> TDateTyping::Current() const {
  const std::vector<TDateSubField> fields = SubFields();
  // Parts count from 1. An empty text has no part, so callers must be ready for no result.
  if (current_ < 1 || current_ > static_cast<int>(fields.size())) return {};
  return fields[static_cast<std::size_t>(current_) - 1];
}

// Also true when the second kind does not occur at all, and false when the first does not. In a
// format without hours, StandsBefore('y', 'h') is therefore true if there is a year.
bool TDateTyping::StandsBefore(char first, char second) const {
  for (const TDateSubField& field : AllSubFields()) {
    if (field.Kind() == second) return false;
    if (field.Kind() == first) return true;
  }
  return false;
}

void TDateTyping::SelectSubField(int number) {
  // Going beyond either end stays on the end part, so callers may pass current_ - 1 or current_ +
  // 1 unchecked. Without any parts the number is 1.
  current_ = std::clamp(number, 1, std::max(static_cast<int>(SubFields().size()), 1));
}

void TDateTyping::Mark(int number) {
  SelectSubField(number);
  result_.Marks = true;
}

// --- Typing -------------------------------------------------------------------------------------------------

void TDateTyping::StopTyping() {
  // Forgets everything about typing in progress, with the keys that Backspace could take back, the
  // line and emptied_in_. Whoever wants to keep or set one of these has to do so after this call.
  // The value, its undo steps and the marked part stay.
  typed_.clear();
  letters_.clear();
  separators_ = 0;
  day_typed_ = all_typed_ = separated_ = time_open_ = false;
  refused_.clear();
  filled_ = parted_ = {};
  emptied_in_ = 0;
  line_.reset();
  earlier_.clear();
}

void TDateTyping::Refuse(const std::string& reason) {
  // The reason is kept twice: result_ reports this key, and refused_ lets PressKey repeat it when
  // the next key mends nothing. The history is dropped here, but TypeOn has set it aside and puts
  // it back.
  result_.Refused = true;
  result_.Reason = refused_ = reason;
  earlier_.clear();
}

TDateTime TDateTyping::Encode(const TParts& parts) const {
  const auto [hour, minute, second, millisecond] = parts.Time;
  const TDateTime time = EncodeTime(hour, minute, second, millisecond);
  // Where only a time is edited, the day of the present value is kept and the date parts are
  // ignored.
  if (Rules().IsTimeOnly()) return JoinDateTime(now_.Value, time);
  const auto [year, month, day] = parts.Date;
  // A day beyond the end of its month is cut, not carried over: 31 June becomes 30 June.
  return JoinDateTime(EncodeDate(year, month, std::min(day, DaysInMonth(year, month))), time);
}

// Years of one or two digits are recent ones. Where a day of these weeks is asked for, "4/111" has one digit too many.
int TDateTyping::TypedNumber(const TDateSubField& field, const std::string& digits) const {
  const int number = std::stoi(digits);
  // With LooksBack set, a lone digit in the year keeps the year that already stands there.
  if (field.Kind() == 'y' && digits.size() == 1 && Rules().LooksBack) return DecodeDate(now_.Value).Year;
  return field.Kind() == 'y' && digits.size() < 3 ? ExpandTwoDigitYear(number, Rules().Epoch) : number;
}

// The allowed day nearest to this one that has other parts only where they are free.
std::optional<TDate> TDateTyping::NearestAllowed(const TDate& date, bool free_day, bool free_month,
                                                 bool free_year) const {
  const TDateRules rules = Rules();
  const TDateTime min = rules.EffectiveMin(), max = rules.EffectiveMax(),
                  wanted = EncodeDate(date.Year, date.Month, 1) + date.Day;
  // Every month of the candidate years is tried, and the closest day that keeps the fixed parts
  // wins. Returns nothing if no such day lies within the limits.
  const int first_year = DecodeDate(min).Year, last_year = DecodeDate(max).Year;
  // Leap years can be eight years apart, as 1896 and 1904 are, so 29 February needs a span of
  // eight to find one. The middle is first moved into the limits, so a far-off year still finds
  // candidates.
  const int middle = std::clamp(date.Year, first_year, last_year), span = free_year ? 8 : 0;  // with a leap year
  std::optional<TDateTime> nearest;
  for (int year = std::max(middle - span, first_year); year <= std::min(middle + span, last_year); ++year)
    for (int month = free_month ? 1 : date.Month; month <= (free_month ? 12 : date.Month); ++month) {
      // The middle may have been moved into the limits. If the year is fixed, another one is no
      // answer.
      if (!free_year && year != date.Year) continue;
      const int days = DaysInMonth(year, month);
      const TDateTime start = EncodeDate(year, month, 1);
      const TDateTime low = std::max(min, start), high = std::min(max, start + days - 1);
      TDateTime day = start + std::min(date.Day, days) - 1;
      // A free day moves to the nearest allowed day of this month. If low is greater than high,
      // the whole month lies outside and the next line skips it.
      if (free_day) day = std::max(low, std::min(day, high));
      // A fixed day is not shortened to fit: the 31st skips June instead of becoming the 30th.
      if (low > high || day < low || day > high || (!free_day && date.Day > days)) continue;
      if (!nearest || std::abs(day - wanted) < std::abs(*nearest - wanted)) nearest = day;
    }
  return nearest ? std::optional(DecodeDate(*nearest)) : std::nullopt;
}

// Puts the number into its part, and into the others what it asks of them.
bool TDateTyping::FitsIn(const TDateSubField& field, int number, TParts& parts, std::string& reason) const {
  // Parts may be half changed when this returns false, so callers drop them then and go on with
  // the stored value.
  const TDateRules rules = Rules();
  auto& [year, month, day] = parts.Date;
  auto refuse = [&](const std::string& why) { return reason = why, false; };
  switch (field.Kind()) {
    case 'h': {
      const bool halves = FormatHasAMPM(rules.Format);
      if (number > (halves ? 12 : 23)) return refuse(Format("Hours go up to %d here.", halves ? 12 : 23));
      int& hour = parts.Time.Hour;
      // The present half of the day is kept: at 15:00 a typed 7 gives 7 % 12 + 12 = 19. A typed 12
      // gives 0 in the morning and 12 in the afternoon.
      hour = !halves ? number : number % 12 + (hour < 12 ? 0 : 12);
      return true;
    }
    case 'n':
    case 's':
      if (number > 59) return refuse(field.Kind() == 'n' ? "Minutes go up to 59." : "Seconds go up to 59.");
      (field.Kind() == 'n' ? parts.Time.Minute : parts.Time.Second) = number;
      // Seconds that are not shown are cleared, else "7:30" would keep the unseen seconds of the
      // former value.
      if (std::ranges::none_of(AllSubFields(), [](auto& one) { return one.Kind() == 's'; })) parts.Time.Second = 0;
      parts.Time.Millisecond = 0;
      return true;
    case 'd':
      if (number < 1 || number > 31) return refuse("There is no such day.");
      // A 31 typed while June stands there means a month still to come, so May is taken for now.
      // Each month with fewer than 31 days follows one that has 31, so one step back is enough and
      // January is never left.
      if (number > DaysInMonth(year, month) && StandsBefore('d', 'm'))
        --month;  // the last one that had it
      else if (number == 29 && month == 2 && !IsLeapYear(year) && StandsBefore('d', 'y'))
        year = NextLeapYear(year);
      // With the month first, a 30 in February stays as it is here and is refused below by
      // OnlyDays.
      day = number;
      break;
    case 'm':
      if (number < 1 || number > 12) return refuse("There is no such month.");
      month = number;
      // A 29 that was typed is kept by moving the year on: "29/2" with 2025 standing there gives
      // 2028. A day that was not typed is shortened by the next line instead.
      if (day_typed_ && day == 29 && month == 2 && !IsLeapYear(year) && StandsBefore('m', 'y'))
        year = NextLeapYear(year);
      day = std::min(day, DaysInMonth(year, month));
      break;
    case 'y':
      if (number < 1 || number > 9999) return refuse("There is no such year.");
      year = number;
      if (StandsBefore('y', 'd')) day = std::min(day, DaysInMonth(year, month));  // which is still to come
      break;
    default: return refuse("No number fits here.");
  }
  const char last = StandsBefore('m', 'd') ? 'd' : 'm';
  // Finds the year that a date typed without one belongs to. Runs when the second of day and month
  // is filled, typing began in the first part and the year is still to come.
  if (rules.LooksBack > 0 && begun_in_ == 1 && field.Kind() == last && StandsBefore(last, 'y') && !earlier_.empty()) {
    const TDateTime stood = earlier_.front().first.now_.Value;
    const bool same_day = month == DecodeDate(stood).Month && day == DecodeDate(stood).Day;
    // Near is the date to stay close to, if there is one. If the typed day is the one that stood
    // there, its own year is kept.
    const TDateTime near = rules.Near != 0 && !same_day ? rules.Near : stood;
    year = DecodeDate(near).Year;
    const TDateTime typed = Encode(parts);
    // Beside 30 December 2025, "1/5" is first 5 January 2025, which is 359 days off. A year later
    // it is 6 days off, so 2026 is taken, if that year has begun.
    if (year < DecodeDate(Today()).Year && IncMonth(typed, 12) - near < near - typed)
      ++year;  // "1/5" behind last December's "12/30"
    else if (IncMonth(typed, -12) > Today() - rules.LooksBack)
      --year;
  }
  // A year outside the limits is better explained by the limit than by the length of the month, so
  // the refusal for a missing day waits for a year inside them.
  const bool within = year >= DecodeDate(rules.EffectiveMin()).Year && year <= DecodeDate(rules.EffectiveMax()).Year;
  if (day > DaysInMonth(year, month) && within) return refuse(OnlyDays(year, month));
  if (rules.InLimits(Encode(parts))) return true;
  const auto follows = [&](char kind) { return StandsBefore(field.Kind(), kind); };
  // Parts still to be typed may move to meet the limits, and so may a day that nobody typed. With
  // 15 June as the first day and 10 August standing there, a 6 for the month gives 15 June.
  const bool free_day = follows('d') || (field.Kind() == 'm' && !day_typed_);
  if (const auto allowed = NearestAllowed(parts.Date, free_day, follows('m'), follows('y'))) {
    parts.Date = *allowed;
    return true;
  }
  return refuse(Encode(parts) < rules.EffectiveMin()
                    ? Format("The first day here is %s.", DateToStr(rules.EffectiveMin()))
                    : Format("The last day here is %s.", DateToStr(rules.EffectiveMax())));
}

void TDateTyping::TakeTyped(const TDateSubField& field, const TParts& parts) {
  const auto [year, month, day] = parts.Date;
  // Has to be read before Change, as it compares with the old day. After "31" a 6 for June gives
  // the 30th, which is accepted but told in the Reason.
  const bool day_cut = day_typed_ && field.Kind() == 'm' && day < DecodeDate(now_.Value).Day;
  day_typed_ = day_typed_ || field.Kind() == 'd';
  // If the value had a time before this key, the time stays visible even when the new value passes
  // through midnight.
  time_open_ = time_open_ || TimeOf(now_.Value);
  Change({Encode(parts), false});
  if (day_cut) result_.Reason = OnlyDays(year, month);
}

// Tells what the value would be if the box were left now, without changing anything. Digits that
// do not fit leave the stored value.
TDateTime TDateTyping::TypedValue() const {
  if (line_) {
    TDateTyping taken = *this;
    taken.TakeLine();
    return taken.now_.Value;
  }
  if (const auto whole = WithoutYear()) return whole->TypedValue();
  const auto field = typed_.empty() ? std::nullopt : Current();
  TParts parts = Decode(now_.Value);
  std::string reason;
  return field && FitsIn(*field, TypedNumber(*field, typed_), parts, reason) ? Encode(parts) : now_.Value;
}

bool TDateTyping::TakeTypedText() {
  if (line_) return TakeLine();
  // A better reading of the keys replaces the whole state, and the steps below then finish its
  // last number.
  if (const auto whole = WithoutYear()) *this = *whole;
  // Returns true also when nothing was waiting. False means that the text was refused, and callers
  // then stay where they are.
  if (!TakeParted()) return false;
  const auto field = typed_.empty() ? std::nullopt : Current();
  if (!field) return true;
  TParts parts = Decode(now_.Value);
  std::string reason;
  const bool fits = FitsIn(*field, TypedNumber(*field, typed_), parts, reason);
  // Cleared before the value changes, so the refused digits vanish from the text and the old part
  // is marked again.
  typed_.clear();
  if (fits)
    TakeTyped(*field, parts);
  else
    Refuse(reason);
  Mark(current_);
  return fits;
}

// "18/5", where the year comes first: it is no May of 2018.
bool TDateTyping::LacksYear() const {
  const std::vector<TDateSubField> fields = AllSubFields();
  if (begun_in_ != 1 || fields.size() != 3 || fields[0].Kind() != 'y' || fields[1].IsName()) return false;
  // Writes the keys as a pattern: 1 for a digit, one slash for a run of separators, and a for
  // anything else. "18. 5." becomes "11/1/" and, without its end, "11/1".
  std::string signs;
  const std::string own_signs = std::string(" -") + Locale().DateSeparator;
  bool in_order = true;
  for (const auto& one : earlier_) {
    const char sign = IsDigit(one.second) ? '1' : IsSeparator(one.second) ? '/' : 'a';
    if (sign != '/' || !signs.ends_with('/')) signs += sign;  // "18. 5."
    in_order = in_order && (sign != '/' || own_signs.find(one.second) != own_signs.npos);
  }
  if (signs.ends_with('/')) signs.pop_back();
  if (signs == "1" || signs == "11") return earlier_.front().first.replaces_;  // "18" is no year, but the 18th
  if (signs == "1/1" || signs == "11/1" || signs == "1/11" || signs == "11/11") return true;
  // Nor is "14/06/26" a day of 2014, in 2026: the number that can be a recent year is it. Swedes write "14/6 -21", too.
  if (std::ranges::count(signs, '/') != 2 || signs.find('/') > 2 || !signs.ends_with("/11")) return false;
  // Three numbers were typed. With 2026 as the present year, "26-06-14" starts with a recent year
  // and is taken, while "14-06-26" has it at the end and is refused. Separators foreign to this
  // format are refused in either case.
  const auto [year, month, day] = DecodeDate(now_.Value);
  const int present = DecodeDate(Today()).Year;
  const auto is_recent = [=](int one) { return one == present || one == present - 1; };
  return !in_order || (!is_recent(year) && is_recent(ExpandTwoDigitYear(day, Rules().Epoch)));
}

TKeyResult TDateTyping::ApplyTypedText() {
  // Goes back to the state before the first key, so the old value stands again and only the
  // message tells what happened. The state is copied first, because it lives in the history that
  // the assignment replaces.
  if (LacksYear()) {
    *this = TDateTyping(earlier_.front().first);
    RefuseOrder();
    Mark(1);
  } else {
    TakeTypedText();
  }
  return Result();
}

TKeyResult TDateTyping::Leave() {
  const TKeyResult result = ApplyTypedText();
  // The text has been judged, so Backspace no longer leads into these keys.
  earlier_.clear();
  return result;
}

// "2026" over a whole date: it is no 20 February of 2006.
std::optional<TDateTyping> TDateTyping::OnlyYear() const {
  const std::vector<TDateSubField> fields = AllSubFields();
  if (begun_in_ != 1 || typed_.size() != 1 || earlier_.size() != 4 || fields.size() != 3 || fields[2].Kind() != 'y')
    return {};
  std::string digits;
  // With the day first, "2026" fills 20 and 2 and leaves a 6 in the year. The same keys are
  // replayed with only the year marked, on the state before the first of them.
  for (const auto& one : earlier_) digits += one.second;
  if (!digits.starts_with("19") && !digits.starts_with("20")) return {};
  TDateTyping year = earlier_.front().first;
  year.SelectSubField(3);
  for (const char typed : digits)
    if (!IsDigit(typed) || year.TypeChar(typed, false).Refused) return {};
  // The replay counts its results in the copy, so the change has to be reported for the key that
  // led here.
  year.result_.Changed = year.result_.Marks = true;
  return year;
}

// "200407", where the year comes first: it is no July of 2004.
std::optional<TDateTyping> TDateTyping::ShortDate() const {
  if (begun_in_ != 1 || earlier_.size() != 6 || AllSubFields().size() != 3 || !StandsBefore('y', 'm')) return {};
  TDateTyping date = earlier_.front().first;
  for (std::size_t at = 0; at < 6; ++at) {
    // A sign after two digits closes the year, so "200407" is replayed as "20-0407": year 20,
    // month 04, day 07. Without it the year would wait for four digits.
    if (at == 2) date.TypeChar('-', false);
    if (!IsDigit(earlier_[at].second) || date.TypeChar(earlier_[at].second, false).Refused) return {};
  }
  date.result_.Changed = date.result_.Marks = true;
  return date;
}

// Who has clicked on the day, but writes "6/14", means the 14th of June, not the 6th of a month in 2014.
std::optional<TDateTyping> TDateTyping::WithoutYear() const {
  if (auto year = OnlyYear()) return year;
  if (auto date = ShortDate()) return date;
  // Only a short number in the last part can be a day that landed in the year. A number of three
  // or four digits is a year.
  if (current_ != 3 || typed_.empty() || typed_.size() > 2 || !IsSeparated()) return {};
  const std::vector<TDateSubField> fields = AllSubFields();
  if (fields.size() != 3 || fields[2].Kind() != 'y' || fields[0].IsName()) return {};
  TDateTyping whole = earlier_.front().first;
  // Holds only if typing began in the second part, and at the same time moves the copy to the
  // first part for the replay.
  if (std::exchange(whole.current_, 1) != 2) return {};
  for (const auto& [before, typed] : earlier_) {
    const bool slip = !IsDigit(typed) && !IsSeparator(typed) && !fields[1].IsName();  // a key beside Enter
    if (!slip && whole.TypeChar(typed, false).Refused) return {};
  }
  whole.result_.Changed = whole.result_.Marks = true;
  return whole;
}

bool TDateTyping::TakeParted() {
  const auto number = std::exchange(parted_, {});
  // A single digit that completed its part may have been half of a larger number. With the day
  // first, "45/" fills day 4 and month 5, but the separator shows that 45 was meant, so it is
  // refused as no such day.
  if (!number || !number->Separated) return true;
  TParts parts = Decode(now_.Value);
  std::string reason;
  FitsIn(number->Field, number->Number, parts, reason);  // a digit that may go on fills no part
  typed_.clear();
  Refuse(reason);
  Mark(current_);
  return false;
}

// A part is complete: on to the next one.
void TDateTyping::PassOn() {
  const std::vector<TDateSubField> fields = SubFields();
  const auto at = static_cast<std::size_t>(current_);
  // Counts the signs between this part and the next, as "14. 6." has two. TypeSeparator lets that
  // many pass without moving on again. Zero means that this was the last visible part.
  separators_ = at < fields.size() ? std::max(fields[at].Start - fields[at - 1].End(), 1) : 0;
  // A box with a single part never counts as fully typed, so its next digit starts over.
  all_typed_ = at > 1 && at == AllSubFields().size();
  Mark(current_ + (separators_ > 0));
}

void TDateTyping::TypeDigit(char digit) {
  auto field = Current();
  while (field && (field->Kind() == 'a' || (field->Kind() == 'd' && field->IsName()))) {  // no number has a place there
    if (current_ < static_cast<int>(SubFields().size())) {
      Mark(current_ + 1);
    } else {
      // Nothing numeric follows, so a first digit on the half of the day goes back to the hours.
      // Behind other keys it is refused, as a jump back would overwrite what was just typed.
      if (!earlier_.empty() || !StandsBefore('h', 'a')) return Refuse("Only letters fit here.");
      while (Current()->Kind() != 'h') Mark(current_ - 1);  // the whole time begins
    }
    field = Current();
  }
  if (!field) return;
  if (earlier_.empty()) begun_in_ = current_;
  const TDateRules rules = Rules();
  const std::string digits = typed_ + digit;
  const int first = digit - '0';
  const auto before = std::exchange(filled_, {});
  // Joins this digit with one that filled the former part alone, in case a separator shows that
  // they were one number. TakeParted decides, and a further digit drops it.
  parted_ =
      before ? std::optional(TNumber{before->Field, 10 * before->Number + first, before->Separated}) : std::nullopt;
  const bool separated = std::exchange(separated_, false);
  const char kind = field->Kind();
  const int most = kind == 'd'   ? 3
                   : kind == 'h' ? (FormatHasAMPM(rules.Format) ? 1 : 2)
                   : kind == 'm' ? 1
                   : kind == 'y' ? 9
                                 : 5;  // for which another digit may follow
  // "260517" where the year comes first, which may also be a year of four digits: 1998, 2026.
  const bool short_year = kind == 'y' && current_ == 1 && digits.size() == 2 && digits != "19" && digits != "20" &&
                          AllSubFields().size() > 1;
  // A part is complete when it is full or when no second digit could follow: a 4 completes a day
  // at once, while a 3 waits for 30 or 31.
  const bool complete =
      short_year || static_cast<int>(digits.size()) >= field->Digits() || (digits.size() == 1 && first > most);
  if (!complete) {
    // The best that can follow is a 9: after a 1 the year can be 19 at most. If even that lies
    // before the first allowed year, the digit is refused now and not after the next one.
    if (kind == 'y' && field->Digits() == 2 &&
        ExpandTwoDigitYear(10 * first + 9, rules.Epoch) < DecodeDate(rules.EffectiveMin()).Year)
      return Refuse(Format("The first day here is %s.", DateToStr(rules.EffectiveMin())));
    typed_ = digits;
    result_.Changed = true;
    return Mark(current_);
  }
  TParts parts = Decode(now_.Value);
  std::string reason;
  if (!FitsIn(*field, TypedNumber(*field, digits), parts, reason)) return Refuse(reason);
  typed_.clear();
  // The value has to change before PassOn, which reads the positions of the parts from the new
  // text.
  TakeTyped(*field, parts);
  result_.Changed = true;
  if (digits.size() == 1) filled_ = {*field, first, separated};
  PassOn();
}

// Months and weekdays by their first letters, from the next one on; more letters lead on from the present one.
bool TDateTyping::TypeName(const TDateSubField& field, char letter) {
  const TLocale& locale = Locale();
  const TDateRules rules = Rules();
  const bool months = field.Kind() == 'm', is_short = field.Token.size() == 3;
  const TDateTime value = now_.Value;
  const TDate date = DecodeDate(value);
  const TDateTime week = WeekStart(value);
  // Weekdays count from the start of the present week, so a typed name moves within this week and
  // never into the next.
  const int count = months ? 12 : 7, present = months ? date.Month - 1 : static_cast<int>(DateOf(value) - week);
  auto find = [&](const std::string& start, int from, bool any) -> std::optional<TDateTime> {
    // Starting at 1, the search comes round to the present name last, so a lone match counts as
    // found even if nothing moves.
    for (int i = from; i < from + count; ++i) {
      const int at = (present + i) % count;
      const int weekday = DayOfWeek(week + at) - 1;
      const std::string& name = months ? (is_short ? locale.ShortMonthNames : locale.LongMonthNames)[at]
                                       : (is_short ? locale.ShortDayNames : locale.LongDayNames)[weekday];
      // On 31 May, a "j" with English names passes over June, which has 30 days, and takes July.
      // Only the second search, with any set, accepts June and cuts the day.
      if (!BeginsWith(name, start) || (months && !any && DaysInMonth(date.Year, at + 1) < date.Day)) continue;
      const TDateTime day =
          months ? EncodeDate(date.Year, at + 1, std::min(date.Day, DaysInMonth(date.Year, at + 1))) : week + at;
      if (rules.InLimits(day)) return JoinDateTime(day, value);
    }
    return {};
  };
  std::optional<TDateTime> found;
  // More letters start at the present name: "j" in March gives June, and "u" then stays there as
  // "ju". If the longer start fits nothing, the letter begins a new name.
  if (!letters_.empty()) found = find(letters_ + letter, 0, true);
  if (found) {
    letters_ += letter;
  } else {
    found = find(std::string(1, letter), 1, false);
    if (!found) found = find(std::string(1, letter), 1, true);
    if (found) letters_ = letter;
  }
  if (!found) return false;
  typed_.clear();
  Change({*found, false});
  Mark(current_);
  return true;
}

void TDateTyping::TypeLetter(char letter) {
  const auto field = Current();
  if (!field) return;
  if (field->IsName()) {
    if (TypeName(*field, letter)) return;
    // A weekday follows from the date: who begins with the month means that one.
    const int present = current_;
    if (field->Kind() == 'd') Mark(present + 1);
    const auto next = Current();
    // The number is compared because Mark stays in place at the last part, and the same part must
    // not be tried twice.
    if (next && next->IsName() && current_ != present && TypeName(*next, letter)) return;
    Mark(present);
    return Refuse("No name here begins like that.");
  }
  // "7:30 pm" is typed as it is written, whatever part is marked before the blank.
  const std::vector<TDateSubField> fields = SubFields();
  const auto half = std::find_if(fields.begin(), fields.end(), [](auto& one) { return one.Kind() == 'a'; });
  // Behind a date part a letter cannot mean the half of the day. From hours, minutes or seconds it
  // can, wherever the half stands.
  if (half == fields.end() || field->Kind() == 'd' || field->Kind() == 'm' || field->Kind() == 'y')
    return Refuse("Only digits fit here.");
  // Digits go first, as they decide which hour is moved: a "1" and then "p" at 9:00 makes 1:00 and
  // then 13:00.
  if (!TakeTypedText()) return;
  const TLocale& locale = Locale();
  TParts parts = Decode(now_.Value);
  const bool morning = parts.Time.Hour < 12;
  const std::string present = LettersOf(morning ? locale.TimeAMString : locale.TimePMString);
  const std::string other = LettersOf(morning ? locale.TimePMString : locale.TimeAMString);
  const std::string start = letters_ + letter;
  // Only the change to the other half moves the hour by twelve. Letters of the present half are
  // accepted without effect, so the "m" of "pm" does not turn it back.
  if (BeginsWith(other, start)) {
    parts.Time.Hour = (parts.Time.Hour + 12) % 24;
    Change({Encode(parts), false});
  } else if (!BeginsWith(present, start)) {
    return Refuse(Format("Only %s or %s fits here.", locale.TimeAMString, locale.TimePMString));
  }
  // After the last letter the memory is empty, so the next one starts the sign again.
  letters_ = start.size() < present.size() ? start : "";
  Mark(static_cast<int>(half - fields.begin()) + 1);
}

// "p.m.", "p. m.": between its letters, also where the country writes "PM".
bool TDateTyping::IsSignOfHalf(char typed) const {
  const auto field = Current();
  return field && field->Kind() == 'a' && (typed == '.' || typed == ' ');
}

// More is typed than the text has parts: "2025-05-18" where the month comes first.
void TDateTyping::RefuseOrder() {
  const TDateRules rules = Rules();
  // A day and an hour above 12 show in the example which number is which.
  const TDateTime example =
      EncodeDate(DecodeDate(Today()).Year, 12, 31) + (rules.Edits == wwDTEdtDate ? 0 : EncodeTime(18, 30, 0, 0));
  Refuse(Format("Please write it like %s.", rules.FormatValue(example)));
}

void TDateTyping::TypeSeparator(char typed) {
  // "6/7 6:15" has no year, and "6:15" is none.
  if (const auto field = Current(); typed == ':' && !typed_.empty() && field->Kind() == 'y' && StandsBefore('y', 'h'))
    return RefuseOrder();
  separated_ = true;
  filled_ = {};
  // This separator ends the joined number, so TakeParted has to judge it before anything else is
  // taken.
  if (parted_) parted_->Separated = true;
  if (!TakeParted()) return;
  if (!typed_.empty()) {
    // There is no part left for a further number, so a sign behind the last one shows another
    // order. A blank is let through.
    if (typed != ' ' && current_ == static_cast<int>(AllSubFields().size())) return RefuseOrder();
    if (!TakeTypedText()) return;
    PassOn();
  }
  // Signs that belong between the two parts are used up one by one, including the one that has
  // just completed a part. A blank beyond them moves on, and other signs beyond them have no
  // effect.
  if (separators_ > 0)
    --separators_;
  else if (typed == ' ' && !all_typed_ && (earlier_.empty() || !IsSeparator(earlier_.back().second)))  // "27. 9. 26"
    GoRight(true);
}

void TDateTyping::StartEmpty(bool by_digit) {
  if (!Text().empty()) return;
  const int part = std::exchange(emptied_in_, 0);
  if (part && by_digit) {
    // A digit after Delete refills only the part in which it was pressed. The last undo step is
    // the value from before the deletion, as Erase has just stored it.
    Change(TDateState(undo_.back()));  // which grows meanwhile
    return Mark(part);
  }
  current_ = 1;
  const TDateRules rules = Rules();
  // A typed time starts from midnight, so parts not typed yet are zero. Any other key starts from
  // the present time.
  const TDateTime value = !rules.IsTimeOnly() ? rules.StartingValue() : JoinDateTime(now_.Value, by_digit ? 0 : Now());
  Change({value, false});
  Mark(1);
}

bool TDateTyping::IsSeparated() const {
  const auto field = Current();
  // Tells that a date is being written out with its signs, so "+" and "-" no longer step the part.
  return field && field->Kind() != 'a' && !earlier_.empty() && IsDigit(earlier_.front().second) &&
         std::ranges::any_of(earlier_, [](auto& one) { return IsSeparator(one.second); });
}

bool TDateTyping::IsWhole() const {
  const auto field = Current();
  // Two digits in a year at the end are enough for a whole date, although two more may follow.
  return all_typed_ || (field && typed_.size() == 2 && field->Kind() == 'y' && current_ == std::ssize(AllSubFields()));
}

void TDateTyping::Type(char typed, bool all_marked) {
  const bool was_empty = Text().empty();
  // Tested before StartEmpty fills the box, so a useless key leaves it empty and only beeps.
  if (was_empty && !IsDigit(typed) && !IsLetter(typed) && typed != ' ' && typed != '+' && typed != '-') return Beep();
  if (all_marked && SubFields().size() > 1) {
    StopTyping();
    Mark(1);
  }
  StartEmpty(IsDigit(typed));
  // A blank in an empty box just fills in the starting value and is used up by that.
  if (was_empty && typed == ' ') return;

  if (!letters_.empty() && IsSignOfHalf(typed)) return;
  if (!IsLetter(typed)) letters_.clear();
  if (all_typed_ && IsDigit(typed)) {
    // Reset after one refusal, so the digit after that types into the marked part again.
    all_typed_ = false;
    RefuseOrder();
  } else if (IsDigit(typed)) {
    separators_ = 0;
    TypeDigit(typed);
  } else if (IsLetter(typed)) {
    TypeLetter(typed);
  } else if ((typed == '+' || typed == '=') && !IsWhole() && !IsSeparated()) {
    // Steps only while no date is being written. Otherwise the sign goes on to the branches below,
    // where "-" is a separator and "+" is refused.
    StepPart(1);
  } else if (typed == '-' && typed_.empty() && !separators_ && !all_typed_ && !IsSeparated()) {
    StepPart(-1);
  } else if (IsSeparator(typed)) {
    TypeSeparator(typed);
  } else {
    Refuse("Only digits fit here.");
  }
  if (!was_empty || !result_.Refused) return;
  // Takes back the value that StartEmpty put in for this key.
  Undo();  // nothing came of it: it stays empty
  result_.Changed = false;
}

// Who has clicked on a part, but writes the whole date, means all of it.
void TDateTyping::BeginAnew() {
  TDateTyping whole = earlier_.front().first;
  // If typing began in the first part there is no other reading, and the refusal stands.
  if (std::exchange(whole.current_, 1) == 1) return;
  int parts = 0;
  bool begins = true, separated = false;
  for (const auto& [before, typed] : earlier_) {
    if (whole.TypeChar(typed, false).Refused) return;
    if (typed == Locale().TimeSeparator && Rules().Edits == wwDTEdtDateTime) return;  // "7:30" is no seventh month
    const bool separator = IsSeparator(typed);
    separated = separated || (separator && parts);
    // Counts the numbers: one begins with the first key that is no separator after a separator or
    // at the start.
    parts += std::exchange(begins, separator) && !separator;
  }
  // Each number must have filled its own part. After "6/14/2" the copy is in part 3 with a digit
  // waiting, which makes 3 for 3 numbers. After "6/14/" nothing waits, which makes 2 for 2.
  if (!separated || whole.current_ - whole.typed_.empty() + whole.all_typed_ != parts) return;
  whole.earlier_ = std::move(earlier_);  // Backspace leads back to the clicked part
  *this = whole;
  result_.Changed = true;
  Mark(current_);
}

// "6/14/2025": one more digit is no part of it.
bool TDateTyping::EndsWithWholeYear() const {
  std::string signs;
  for (const auto& one : earlier_) signs += IsDigit(one.second) ? '1' : IsSeparator(one.second) ? '/' : one.second;
  return signs.ends_with("/1111") && std::ranges::count(signs, '/') == 2;
}

// A key beside Enter behind a whole date, or behind one without its year, is told, but takes nothing back. Nor does a
// digit too many in its year.
bool TDateTyping::IsSlipBehindWhole(char typed) const {
  // Only a repeat of the last digit is forgiven, as in "6/14/20255". A different digit is a real
  // attempt to write more.
  if (IsDigit(typed)) return IsWhole() && EndsWithWholeYear() && typed == earlier_.back().second;
  if (!IsLetter(typed) && !IsSeparator(typed) && IsSeparated() && IsDigit(earlier_.back().second)) return true;
  if (all_typed_ || !IsSeparator(typed)) return IsWhole();
  const auto separators =
      std::count_if(earlier_.begin(), earlier_.end(), [](auto& one) { return IsSeparator(one.second); });
  return IsWhole() && separators > 1;  // written with all of them; "2011-06-14" is no 20/11/06
}

// Delete was pressed in one part, but more than that part was typed since: a new date.
void TDateTyping::TypeAsNewDate() {
  const auto all = std::exchange(earlier_, {});
  *this = all.front().first;
  // With this cleared, the replay starts from StartingValue in the first part instead of refilling
  // the old one. It also keeps TypeOn from coming back here for the replayed keys.
  emptied_in_ = 0;
  for (const auto& [before, typed] : all) {
    // Each key starts with an empty result, so a refusal on the way does not stick to the whole
    // and only the outcome of the last key counts.
    result_ = {};
    refused_.clear();
    TypeOn(typed, false);
  }
  result_.Changed = result_.Marks = true;
  earlier_ = all;  // Backspace leads back into that part
}

bool TDateTyping::SplitsNumber(char typed) const {
  // Behind a finished number in a corrected text, a further digit has no clear place, so TypeOn
  // refuses it instead of putting it into the next part.
  return corrected_ && IsDigit(typed) && typed_.empty() && IsSeparated() && IsDigit(earlier_.back().second);
}

void TDateTyping::TypeOn(char typed, bool all_marked) {
  const bool splits = !all_marked && SplitsNumber(typed);
  const bool same_number = IsDigit(typed) && (IsTyping() || earlier_.empty());
  // Slips are judged before Type runs, since it changes the state that they are judged by.
  const bool slip = !all_marked && IsSlipBehindWhole(typed);
  // The history is moved out before the copy, so the stored states hold none of their own and do
  // not nest. It is put back for Type, which reads it.
  auto earlier = std::exchange(earlier_, {});
  TDateTyping present = *this;
  if (all_marked) present.StopTyping(), present.Mark(1);
  present.replaces_ = all_marked;
  if (splits) {
    RefuseOrder();
    earlier_ = std::move(earlier);
    return void(earlier_.emplace_back(present, typed));
  }
  earlier_ = earlier;
  Type(typed, all_marked);
  // The Reason stays, so the slip is told, but the date still counts as whole.
  if (slip) result_.Refused = false, refused_.clear(), all_typed_ = present.all_typed_;
  if (!all_marked) earlier_ = std::move(earlier);
  // A key that only beeped did nothing, so Backspace must not count it. A refused one is kept and
  // can be taken back.
  if (result_.Refused || !result_.Beeps) earlier_.emplace_back(present, typed);
  const bool of_a_date = !present.all_typed_ && (IsDigit(typed) || IsSeparator(typed));
  const bool emptied = !earlier_.empty() && earlier_.front().first.emptied_in_;
  // After Delete in one part, more digits of the same number still refill that part. A separator,
  // a further number or a refusal shows that a new date is being written.
  if (emptied && of_a_date && (result_.Refused || !same_number))
    TypeAsNewDate();
  else if (result_.Refused)
    BeginAnew();
  // The oldest state goes first, so from then on a replay starts from a later one.
  if (earlier_.size() > 50) earlier_.erase(earlier_.begin());  // a held "+"
}

// Backspace on a part that was clicked leaves it marked: what is typed next takes its place.
TKeyResult TDateTyping::TypeChar(char typed, bool all_marked) {
  constexpr char erase_all = 127;
  // Taken out first, so refused_ afterwards tells whether this key itself was refused with a
  // message.
  const std::string before = std::exchange(refused_, {});
  if (all_marked) line_.reset(), corrected_ = false;
  if (line_ && typed == VK_BACK)
    CorrectLine(VK_BACK);
  else if (line_ && typed != erase_all)
    InsertInLine(typed);
  else if (typed != VK_BACK && typed != erase_all)
    TypeOn(typed, all_marked);
  else if (typed == VK_BACK && !all_marked && !earlier_.empty())
    TakeCharBack();
  else if (typed == erase_all || all_marked)
    Erase(all_marked);
  else
    Mark(current_);
  if (result_.Refused && refused_.empty()) refused_ = before;  // it could not be emptied
  return Result();
}

// --- A line of text -----------------------------------------------------------------------------------------

// One number in a part that she went to is no line: the arrows lead on from there to the other parts.
bool TDateTyping::IsLine() const {
  // Without a separator, a number in a later part is only that part, and the arrows should leave
  // it.
  if (begun_in_ > 1 && !std::ranges::any_of(earlier_, [](auto& one) { return IsSeparator(one.second); })) return false;
  const auto other = [](auto& one) { return !IsDigit(one.second) && !IsSeparator(one.second); };
  return !earlier_.empty() && IsDigit(earlier_.front().second) && std::ranges::none_of(earlier_, other) &&
         std::ranges::none_of(AllSubFields(), &TDateSubField::IsName);
}

// From the first part on, with the separators that nobody had to type.
void TDateTyping::MakeLine() {
  std::string text;
  for (const auto& [before, typed] : earlier_) {
    const bool one_number = parted_ && parted_->Separated && &typed == &earlier_.back().second;
    // Adds the signs that the box skipped for her: after "06" a typed "1" becomes "06/1". The two
    // digits of a joined number stay together, so "6/45" does not become "6/4/5".
    if (IsDigit(typed) && before.separators_ > 0 && !one_number) {
      const std::string shown = before.Text().substr(0, static_cast<std::size_t>(before.Marked()->Start));
      text += shown.substr(shown.size() - static_cast<std::size_t>(before.separators_));
    }
    text += typed;
  }
  const TDateTyping& first = earlier_.front().first;
  const bool in_emptied = first.emptied_in_ == begun_in_ && std::ranges::none_of(text, IsSeparator);
  // The parts before the one she began in were not typed, so they are copied from the shown text.
  if (begun_in_ > 1)
    text.insert(0, Text(), 0, static_cast<std::size_t>(AllSubFields()[static_cast<std::size_t>(begun_in_) - 1].Start));
  TDateTyping line = first;
  if (in_emptied) line.now_ = TDateState(line.undo_.back());
  // Has to come before line_ is set, because it resets the line too. The value below stays that
  // from before the typing until the line is taken.
  line.StopTyping();
  line.current_ = 1;
  line.corrected_ = true;
  line.line_ = {text, static_cast<int>(text.size())};
  *this = line;
}

void TDateTyping::PlaceCaret(int position) {
  if (line_) line_->Caret = std::clamp(position, 0, static_cast<int>(line_->Text.size()));
}

void TDateTyping::InsertInLine(char typed) {
  // Other keys do not belong into a line. It is read first, and the key then acts on its parts. If
  // the line is refused, the key has no effect.
  if (!IsDigit(typed) && !IsSeparator(typed)) {
    if (TakeTypedText()) TypeOn(typed, false);
    return;
  }
  line_->Text.insert(static_cast<std::size_t>(line_->Caret++), 1, typed);
  result_.Changed = result_.Marks = true;
}

bool TDateTyping::CorrectLine(int key) {
  auto& [text, caret] = *line_;
  switch (key) {
    case VK_LEFT: PlaceCaret(caret - 1); break;
    case VK_RIGHT: PlaceCaret(caret + 1); break;
    case VK_HOME: PlaceCaret(0); break;
    case VK_END: PlaceCaret(static_cast<int>(text.size())); break;
    // With the caret at the end there is nothing behind it, and erasing there changes nothing.
    case VK_DELETE: text.erase(static_cast<std::size_t>(caret), 1); break;
    case VK_BACK:
      if (caret > 0) text.erase(static_cast<std::size_t>(--caret), 1);
      break;
    // Keys such as up and down are left to PressKey, whose steps take the line first.
    default: return false;
  }
  result_.Changed = result_.Marks = true;
  return true;
}

// Each number of it has to fill one part, and no part may be left out before another. Else it stays as it is.
bool TDateTyping::TakeLine() {
  // An emptied line empties the box, unless a value is required. Then the old one stands again.
  if (line_->Text.empty()) {
    StopTyping();
    Erase(true);
    return !result_.Refused;
  }
  // Replays the line on a copy, so a refusal halfway leaves the line and the value as they are.
  TDateTyping typed = *this;
  typed.StopTyping();
  const auto refuse = [this](const TKeyResult& result) {
    result.Reason.empty() ? RefuseOrder() : Refuse(result.Reason);
    Mark(current_);
    return false;
  };
  int part = 0, at = 0, at_caret = 0;
  // Starting as a separator, it makes the first digit begin a number and refuses a sign at the
  // very start.
  char last = ' ';
  for (const char next : line_->Text) {
    if (at++ == line_->Caret) at_caret = typed.current_;
    // A digit behind a digit must still belong to a waiting number, and one behind a sign must
    // open the very next part. A second sign in a row is allowed only if the format has one more
    // there.
    const bool in_order = IsDigit(next) ? (IsDigit(last) ? !typed.typed_.empty() : typed.current_ == part + 1)
                                        : !IsSeparator(next) || !IsSeparator(last) || typed.separators_ > 0;
    if (!in_order) return refuse({});
    if (IsDigit(next)) part = typed.current_;
    const TKeyResult result = typed.TypeChar(next, false);
    // A reason without a refusal, such as a day that was cut, also stops the line, so nothing in
    // it changes unseen.
    if (result.Refused || !result.Reason.empty()) return refuse(result);
    last = next;
  }
  const TKeyResult result = typed.Leave();
  if (result.Refused || !result.Reason.empty()) return refuse(result);
  *this = typed;
  result_.Changed = true;
  // Marks the part in which the caret stood: in "6/14/2026" with the caret at 2 that is part 2. At
  // the end of the line no part was noted, so the last one is marked.
  Mark(at_caret ? at_caret : current_);
  return true;
}

// --- Keys that go through the parts or step them ------------------------------------------------------------

TKeyResult TDateTyping::PressKey(int key, bool all_marked) {
  const std::string before = std::exchange(refused_, {});
  corrected_ = !all_marked;
  if (all_marked && key == VK_DELETE) line_.reset();
  // These keys turn typed text into a line in which single characters can be mended. Behind a
  // fully typed date, Delete empties the box instead.
  const bool corrects = key == VK_LEFT || key == VK_HOME || key == VK_END || (key == VK_DELETE && !all_typed_);
  if (corrects && !all_marked && IsLine()) MakeLine();
  // The line gets the key first, and only those that it does not know go on to the parts.
  if (line_ && CorrectLine(key)) return Result();
  switch (key) {
    case VK_DELETE: Erase(all_marked); break;
    case VK_LEFT: GoLeft(); break;
    case VK_RIGHT:
      if (Text().empty())
        StartEmpty(false);
      else
        GoRight();
      break;
    case VK_UP: StepPart(1); break;
    case VK_DOWN: StepPart(-1); break;
    case VK_HOME: GoToFirstOrLast(1); break;
    case VK_END: GoToFirstOrLast(-1); break;
  }
  if (!before.empty() && (result_.Refused || key == VK_RIGHT)) {  // going on mends nothing
    refused_ = before;
    if (result_.Refused && key != VK_DELETE) result_.Reason = before;  // what is left of it has none of its own
  }
  return Result();
}

void TDateTyping::GoLeft() {
  // A refusal keeps the mark where it is, so the message still belongs to the marked part.
  if (!TakeTypedText()) return;
  StopTyping();
  Mark(current_ - 1);
}

void TDateTyping::GoRight(bool by_blank) {
  if (!TakeTypedText()) return;
  StopTyping();
  const std::size_t shown = SubFields().size();
  const bool hidden = static_cast<std::size_t>(current_) >= shown && AllSubFields().size() > shown;  // by midnight
  // Set after StopTyping, which clears it. A blank opens the hidden time at midnight for typing,
  // while the arrow fills in the present time, as midnight would hide again.
  time_open_ = hidden && by_blank;
  if (hidden && !by_blank) Change({JoinDateTime(now_.Value, Now()), false});  // it begins with the present one
  Mark(current_ + 1);
}

TDateTime TDateTyping::WeekStart(TDateTime day) const {
  // Turns the weekday into the count that FirstDayOfWeek uses. The added 7 keeps the rest
  // positive: for weekday 2 and first day 6, (2 - 6 + 7) % 7 goes back 3 days.
  const int weekday = (DayOfWeek(day) + 5) % 7;
  return DateOf(day) - (weekday - Rules().FirstDayOfWeek + 7) % 7;
}

void TDateTyping::StepPart(int step) {
  // Typed digits are taken first, so the step starts from them. Parts go round within their own
  // range and carry nothing over to their neighbours.
  if (!TakeTypedText()) return;
  StopTyping();
  StartEmpty(false);
  const auto field = Current();
  if (!field) return;
  const TDateRules rules = Rules();
  TParts parts = Decode(now_.Value);
  auto& [year, month, day] = parts.Date;
  auto& [hour, minute, second, millisecond] = parts.Time;
  switch (field->Kind()) {
    case 'a': hour = (hour + 12) % 24; break;
    case 'h': hour = (hour + 24 + step) % 24; break;
    case 'n': {
      const int interval = std::max(rules.MinutesInterval, 1);
      const int rest = rules.RoundMinutes ? minute % interval : 0;
      // With rounding to 15, minute 37 goes down to 30 by dropping the rest of 7. Up it goes to
      // 52, and the next line makes that 45. Adding 60 keeps the number positive.
      minute = step < 0 && rest ? minute - rest : (minute + 60 + step * (interval % 60)) % 60;
      if (step > 0 && rules.RoundMinutes) minute -= minute % interval;
      break;
    }
    case 's': second = (second + 60 + step) % 60; break;
    case 'd': {
      if (!rules.InLimits(now_.Value + step)) return Beep();
      if (!field->IsName()) {
        const int days = DaysInMonth(year, month);
        // Stays in the month: from day 30 of 30 a step up gives (29 + 30 + 1) % 30 + 1 = 1.
        day = (day - 1 + days + step) % days + 1;
        break;
      }
      const TDateTime week = WeekStart(now_.Value);
      const TDateTime day_there = week + (static_cast<int>(DateOf(now_.Value) - week) + 7 + step) % 7;
      if (!rules.InLimits(day_there)) return Beep();
      parts.Date = DecodeDate(day_there);
      break;
    }
    // December goes on to January of the same year. Encode shortens the day if the new month has
    // fewer.
    case 'm': month = (month + 11 + step) % 12 + 1; break;
    case 'y':
      if (year + step < 1 || year + step > 9999) return Beep();
      year += step;
      break;
  }
  const TDateTime value = Encode(parts);
  Change({rules.IsTimeOnly() ? value : rules.Clamped(value), false});
  Mark(current_);
}

void TDateTyping::GoToFirstOrLast(int step) {
  if (!TakeTypedText()) return;
  StopTyping();
  StartEmpty(false);
  const auto field = Current();
  if (!field) return;
  const TDateRules rules = Rules();
  const bool first = step > 0;
  const TParts now = Decode(now_.Value);
  const int min_year = DecodeDate(rules.EffectiveMin()).Year, max_year = DecodeDate(rules.EffectiveMax()).Year;
  // From the end on to the first value that the limits allow.
  auto take = [&](int low, int high, const std::function<TDateTime(int)>& value_of) {
    // Walks inwards from the end. With 14 June as the last day and 20 March standing there, End on
    // the month passes December to June and stops at May. If nothing is allowed, the value stays.
    for (int i = first ? low : high; i >= low && i <= high; i += step) {
      const TDateTime value = value_of(i);
      if (!rules.IsTimeOnly() && !rules.InLimits(value)) continue;
      Change({value, false});
      return Mark(current_);
    }
  };
  // Builds the function that puts a number into one part. Each try starts from the same present
  // value, so a day cut in one month does not affect the next.
  auto part = [&](auto TParts::*whole, auto member) {
    return [this, now, whole, member](int number) {
      TParts parts = now;
      (parts.*whole).*member = number;
      return Encode(parts);
    };
  };
  switch (field->Kind()) {
    case 'a':
      return take(0, 1, [&](int half) {
        TParts parts = now;
        parts.Time.Hour = parts.Time.Hour % 12 + 12 * half;
        return Encode(parts);
      });
    case 'h': return take(0, 23, part(&TParts::Time, &TTime::Hour));
    case 'n': return take(0, 59, part(&TParts::Time, &TTime::Minute));
    case 's': return take(0, 59, part(&TParts::Time, &TTime::Second));
    case 'd':
      if (field->IsName())
        return take(0, 6, [&](int day) { return JoinDateTime(WeekStart(now_.Value) + day, now_.Value); });
      return take(1, DaysInMonth(now.Date.Year, now.Date.Month), part(&TParts::Date, &TDate::Day));
    case 'm': return take(1, 12, part(&TParts::Date, &TDate::Month));
    case 'y': return take(min_year, max_year, part(&TParts::Date, &TDate::Year));
  }
}

// The whole value, or only the time where that may be left out.
void TDateTyping::Erase(bool all_marked) {
  // Tested before StopTyping, which would throw the waiting digits away.
  if (Text().empty() || IsTyping()) return;
  const TDateRules rules = Rules();
  const auto field = Current();
  const bool time_part = field && std::string_view("hnsa").find(field->Kind()) != std::string_view::npos;
  StopTyping();
  // Here the time can go alone: the value becomes midnight of its day, and the last part still
  // shown is marked.
  if (time_part && !all_marked && rules.Edits == wwDTEdtDateTime && SameText(rules.Format, "c")) {
    Change({DateOf(now_.Value), false});
    return Mark(static_cast<int>(SubFields().size()));
  }
  if (rules.Required) {  // what stands there stays
    result_.Refused = true;
    result_.Reason = rules.IsTimeOnly() ? "A time has to stand here." : "A date has to stand here.";
    return;
  }
  const int part = all_marked ? 0 : current_;
  // Where only a time is edited the day is kept under the blank, since later times are joined to
  // it.
  Change({rules.IsTimeOnly() ? DateOf(now_.Value) : 0, true});
  Mark(1);
  // Set last, because StopTyping clears it. StartEmpty uses it to refill just this part, and zero
  // means that everything was erased.
  emptied_in_ = part;
}

// Also when it has completed its part, and the next one is marked already.
void TDateTyping::TakeCharBack() {
  // The history is moved out first, because the state to restore lives in it and the assignment
  // would otherwise destroy its own source. The restored state has no history, so the rest is put
  // back. It brings its own value and undo steps along.
  auto earlier = std::exchange(earlier_, {});
  *this = earlier.back().first;
  earlier.pop_back();
  earlier_ = std::move(earlier);
  result_.Changed = true;
  Mark(current_);
}
