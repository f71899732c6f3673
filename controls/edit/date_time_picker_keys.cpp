// Keys in a date picker: one part of the text at a time.
#include <algorithm>
#include <functional>

#include "controls/edit/date_time_picker.h"
#include "controls/services/component_places.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

bool IsLetter(char c) { return UpperCase(c) != LowerCase(c); }
bool IsLeapYear(int year) { return DaysInMonth(year, 2) == 29; }

int NextLeapYear(int year) {
  do ++year;
  while (!IsLeapYear(year));
  return std::min(year, 9996);  // the last one that a date can have
}

std::string OnlyDays(int year, int month) {
  return Format("%s %d has only %d days.", Locale().LongMonthNames[month - 1], year, DaysInMonth(year, month));
}

bool IsSeparator(char c) {
  return std::string_view(" /.:,-").find(c) != std::string_view::npos || c == Locale().DateSeparator ||
         c == Locale().TimeSeparator;
}

}  // namespace

// --- Parts of the text --------------------------------------------------------------------------------------

std::vector<TDateSubField> TwwDBCustomDateTimePicker::AllSubFields() const {
  return GetSubFields(GetExpandedDisplayFormat(), now_.value, EditedType());
}

std::vector<TDateSubField> TwwDBCustomDateTimePicker::SubFields() const {
  std::vector<TDateSubField> fields = AllSubFields();
  const int length = static_cast<int>(TextOf(now_).size());
  std::erase_if(fields, [&](const TDateSubField& field) { return field.End() > length; });
  return fields;
}

std::optional<TDateSubField> TwwDBCustomDateTimePicker::Current() const {
  const std::vector<TDateSubField> fields = SubFields();
  if (current_ < 1 || current_ > static_cast<int>(fields.size())) return {};
  return fields[static_cast<std::size_t>(current_) - 1];
}

bool TwwDBCustomDateTimePicker::StandsBefore(char first, char second) const {
  for (const TDateSubField& field : AllSubFields()) {
    if (field.Kind() == second) return false;
    if (field.Kind() == first) return true;
  }
  return false;
}

void TwwDBCustomDateTimePicker::SelectSubField(int number) {
  const std::vector<TDateSubField> fields = SubFields();
  current_ = std::clamp(number, 1, std::max(static_cast<int>(fields.size()), 1));
  if (fields.empty()) return SetCaretVisible(true);
  if (!EditCanModify() || IsDroppedDown()) return SelectWholeText();
  const TDateSubField& field = fields[static_cast<std::size_t>(current_) - 1];
  SetSelection(field.Start, field.End());
  SetCaretVisible(false);
}

void TwwDBCustomDateTimePicker::SelectWholeText() {
  SelectAll();
  SetCaretVisible(Text().empty());
}

// --- Typing -------------------------------------------------------------------------------------------------

void TwwDBCustomDateTimePicker::StopTyping() {
  typed_.clear();
  letters_.clear();
  separators_ = 0;
  day_typed_ = all_typed_ = half_left_ = false;
}

void TwwDBCustomDateTimePicker::Refuse(const std::string& reason) {
  refused_ = true;
  RefuseInput(*this, reason);
}

TDateTime TwwDBCustomDateTimePicker::Encode(const TParts& parts) const {
  const auto [hour, minute, second, millisecond] = parts.time;
  const TDateTime time = EncodeTime(hour, minute, second, millisecond);
  if (IsTimeOnly()) return Join(now_.value, time);
  const auto [year, month, day] = parts.date;
  return Join(EncodeDate(year, month, std::min(day, DaysInMonth(year, month))), time);
}

// Years of one or two digits are recent ones.
int TwwDBCustomDateTimePicker::TypedNumber(const TDateSubField& field, const std::string& digits) const {
  const int number = std::stoi(digits);
  return field.Kind() == 'y' && digits.size() < 3 ? ExpandTwoDigitYear(number, epoch_) : number;
}

// The allowed day nearest to this one that has other parts only where they are free.
std::optional<TDate> TwwDBCustomDateTimePicker::NearestAllowed(const TDate& date, bool free_day, bool free_month,
                                                               bool free_year) const {
  const TDateTime min = EffectiveMin(), max = EffectiveMax(), wanted = EncodeDate(date.Year, date.Month, 1) + date.Day;
  const int first_year = DecodeDate(min).Year, last_year = DecodeDate(max).Year;
  const int middle = std::clamp(date.Year, first_year, last_year), span = free_year ? 8 : 0;  // with a leap year
  std::optional<TDateTime> nearest;
  for (int year = std::max(middle - span, first_year); year <= std::min(middle + span, last_year); ++year)
    for (int month = free_month ? 1 : date.Month; month <= (free_month ? 12 : date.Month); ++month) {
      if (!free_year && year != date.Year) continue;
      const int days = DaysInMonth(year, month);
      const TDateTime start = EncodeDate(year, month, 1);
      const TDateTime low = std::max(min, start), high = std::min(max, start + days - 1);
      TDateTime day = start + std::min(date.Day, days) - 1;
      if (free_day) day = std::max(low, std::min(day, high));
      if (low > high || day < low || day > high || (!free_day && date.Day > days)) continue;
      if (!nearest || std::abs(day - wanted) < std::abs(*nearest - wanted)) nearest = day;
    }
  return nearest ? std::optional(DecodeDate(*nearest)) : std::nullopt;
}

// Puts the number into its part. What has been typed just before holds; the rest of the date may follow, so only what
// no rest can save is refused.
bool TwwDBCustomDateTimePicker::FitsIn(const TDateSubField& field, int number, TParts& parts,
                                       std::string& reason) const {
  auto& [year, month, day] = parts.date;
  auto refuse = [&](const std::string& why) { return reason = why, false; };
  switch (field.Kind()) {
    case 'h': {
      const bool halves = FormatHasAMPM(GetExpandedDisplayFormat());
      if (number > (halves ? 12 : 23)) return refuse(Format("Hours go up to %d here.", halves ? 12 : 23));
      int& hour = parts.time.Hour;
      hour = !halves ? number : number % 12 + (hour < 12 ? 0 : 12);
      return true;
    }
    case 'n':
    case 's':
      if (number > 59) return refuse(field.Kind() == 'n' ? "Minutes go up to 59." : "Seconds go up to 59.");
      (field.Kind() == 'n' ? parts.time.Minute : parts.time.Second) = number;
      return true;
    case 'd':
      if (number < 1 || number > 31) return refuse("There is no such day.");
      if (number > DaysInMonth(year, month) && StandsBefore('d', 'm'))
        month = 1;
      else if (number == 29 && month == 2 && !IsLeapYear(year) && StandsBefore('d', 'y'))
        year = NextLeapYear(year);
      day = number;
      break;
    case 'm':
      if (number < 1 || number > 12) return refuse("There is no such month.");
      month = number;
      if (day_typed_ && day == 29 && month == 2 && !IsLeapYear(year) && StandsBefore('m', 'y'))
        year = NextLeapYear(year);
      day = std::min(day, DaysInMonth(year, month));
      break;
    case 'y':
      if (number < 1 || number > 9999) return refuse("There is no such year.");
      year = number;
      break;
    default: return refuse("No number fits here.");
  }
  const bool within = year >= DecodeDate(EffectiveMin()).Year && year <= DecodeDate(EffectiveMax()).Year;
  if (day > DaysInMonth(year, month) && within) return refuse(OnlyDays(year, month));
  if (InLimits(Encode(parts))) return true;
  const auto follows = [&](char kind) { return StandsBefore(field.Kind(), kind); };
  const bool free_day = follows('d') || (field.Kind() == 'm' && !day_typed_);
  if (const auto allowed = NearestAllowed(parts.date, free_day, follows('m'), follows('y'))) {
    parts.date = *allowed;
    return true;
  }
  return refuse(Encode(parts) < EffectiveMin() ? Format("The first day here is %s.", DateToStr(EffectiveMin()))
                                               : Format("The last day here is %s.", DateToStr(EffectiveMax())));
}

void TwwDBCustomDateTimePicker::TakeTyped(const TDateSubField& field, const TParts& parts) {
  const auto [year, month, day] = parts.date;
  const bool day_cut = day_typed_ && field.Kind() == 'm' && day < DecodeDate(now_.value).Day;
  day_typed_ = day_typed_ || field.Kind() == 'd';
  ChangeTo({Encode(parts), false});
  if (day_cut) NoteCorrection(*this, OnlyDays(year, month));
}

TDateTime TwwDBCustomDateTimePicker::TypedValue() const {
  const auto field = typed_.empty() ? std::nullopt : Current();
  TParts parts = Decode(now_.value);
  std::string reason;
  return field && FitsIn(*field, TypedNumber(*field, typed_), parts, reason) ? Encode(parts) : now_.value;
}

bool TwwDBCustomDateTimePicker::ApplyTypedText() {
  const auto field = typed_.empty() ? std::nullopt : Current();
  if (!field) return true;
  TParts parts = Decode(now_.value);
  std::string reason;
  const bool fits = FitsIn(*field, TypedNumber(*field, typed_), parts, reason);
  typed_.clear();
  if (fits) {
    TakeTyped(*field, parts);
  } else {
    UpdateText();
    Refuse(reason);
  }
  SelectSubField(current_);
  return fits;
}

bool TwwDBCustomDateTimePicker::ComesBack() const { return half_left_ || IsCutShort(*this); }

bool TwwDBCustomDateTimePicker::SettleDate() {
  if (!ComesBack()) {
    half_left_ = !ApplyTypedText();
    return !half_left_;
  }
  TakeBack();
  return true;
}

// The digits so far stand in place of the part, with the caret behind them.
void TwwDBCustomDateTimePicker::ShowTyped(const TDateSubField& field) {
  std::string text = TextOf(now_);
  text.replace(static_cast<std::size_t>(field.Start), static_cast<std::size_t>(field.Length), typed_);
  PutText(text);
  SetModifiedState(true);
  const int caret = field.Start + static_cast<int>(typed_.size());
  SetSelection(caret, caret);
  SetCaretVisible(true);
}

// A part is complete: on to the next one.
void TwwDBCustomDateTimePicker::PassOn() {
  const std::vector<TDateSubField> fields = SubFields();
  const auto at = static_cast<std::size_t>(current_);
  separators_ = at < fields.size() ? std::max(fields[at].Start - fields[at - 1].End(), 1) : 0;
  all_typed_ = at > 1 && at == AllSubFields().size();
  SelectSubField(current_ + (separators_ > 0));
}

void TwwDBCustomDateTimePicker::TypeDigit(char digit) {
  auto field = Current();
  while (field && (field->Kind() == 'a' || (field->Kind() == 'd' && field->IsName()))) {  // no number has a place there
    if (current_ >= static_cast<int>(SubFields().size())) return Refuse("Only letters fit here.");
    SelectSubField(current_ + 1);
    field = Current();
  }
  if (!field) return;
  const std::string digits = typed_ + digit;
  const int first = digit - '0';
  const char kind = field->Kind();
  const int most = kind == 'd'   ? 3
                   : kind == 'h' ? (FormatHasAMPM(GetExpandedDisplayFormat()) ? 1 : 2)
                   : kind == 'm' ? 1
                   : kind == 'y' ? 9
                                 : 5;  // for which another digit may follow
  const bool complete = static_cast<int>(digits.size()) >= field->Digits() || (digits.size() == 1 && first > most);
  if (!complete) {
    if (kind == 'y' && field->Digits() == 2 &&
        ExpandTwoDigitYear(10 * first + 9, epoch_) < DecodeDate(EffectiveMin()).Year)
      return Refuse(Format("The first day here is %s.", DateToStr(EffectiveMin())));
    typed_ = digits;
    return ShowTyped(*field);
  }
  TParts parts = Decode(now_.value);
  std::string reason;
  if (!FitsIn(*field, TypedNumber(*field, digits), parts, reason)) return Refuse(reason);
  typed_.clear();
  TakeTyped(*field, parts);
  SetModifiedState(true);
  PassOn();
}

// Months and weekdays by their first letters, from the next one on; more letters lead on from the present one.
bool TwwDBCustomDateTimePicker::TypeName(const TDateSubField& field, char letter) {
  const TLocale& locale = Locale();
  const bool months = field.Kind() == 'm', is_short = field.Token.size() == 3;
  const TDateTime value = now_.value;
  const TDate date = DecodeDate(value);
  const TDateTime week = WeekStart(value);
  const int count = months ? 12 : 7, present = months ? date.Month - 1 : static_cast<int>(DateOf(value) - week);
  auto find = [&](const std::string& start, int from, bool any) -> std::optional<TDateTime> {
    for (int i = from; i < from + count; ++i) {
      const int at = (present + i) % count;
      const int weekday = DayOfWeek(week + at) - 1;
      const std::string& name = months ? (is_short ? locale.ShortMonthNames : locale.LongMonthNames)[at]
                                       : (is_short ? locale.ShortDayNames : locale.LongDayNames)[weekday];
      if (!BeginsWith(name, start) || (months && !any && DaysInMonth(date.Year, at + 1) < date.Day)) continue;
      const TDateTime day =
          months ? EncodeDate(date.Year, at + 1, std::min(date.Day, DaysInMonth(date.Year, at + 1))) : week + at;
      if (InLimits(day)) return Join(day, value);
    }
    return {};
  };
  std::optional<TDateTime> found;
  if (!letters_.empty()) found = find(letters_ + letter, 0, true);
  if (found) {
    letters_ += letter;
  } else {
    found = find(std::string(1, letter), 1, false);
    if (!found) found = find(std::string(1, letter), 1, true);
    if (found) letters_ = letter;
  }
  if (!found) return false;
  ChangeTo({*found, false});
  SelectSubField(current_);
  return true;
}

void TwwDBCustomDateTimePicker::TypeLetter(char letter) {
  const auto field = Current();
  if (!field) return;
  if (field->IsName()) {
    if (TypeName(*field, letter)) return;
    // A weekday follows from the date: who begins with the month means that one.
    const int present = current_;
    if (field->Kind() == 'd') SelectSubField(present + 1);
    const auto next = Current();
    if (next && next->IsName() && current_ != present && TypeName(*next, letter)) return;
    SelectSubField(present);
    return Refuse("No name here begins like that.");
  }
  // "7:30 pm" is typed as it is written, whatever part is marked before the blank.
  const std::vector<TDateSubField> fields = SubFields();
  const auto half = std::find_if(fields.begin(), fields.end(), [](auto& one) { return one.Kind() == 'a'; });
  if (half == fields.end() || field->Kind() == 'd' || field->Kind() == 'm' || field->Kind() == 'y')
    return Refuse("Only digits fit here.");
  if (!ApplyTypedText()) return;
  const TLocale& locale = Locale();
  TParts parts = Decode(now_.value);
  const bool morning = parts.time.Hour < 12;
  const std::string& present = morning ? locale.TimeAMString : locale.TimePMString;
  const std::string& other = morning ? locale.TimePMString : locale.TimeAMString;
  const std::string start = letters_ + letter;
  if (BeginsWith(other, start)) {
    parts.time.Hour = (parts.time.Hour + 12) % 24;
    ChangeTo({Encode(parts), false});
  } else if (!BeginsWith(present, start)) {
    return Refuse(Format("Only %s or %s fits here.", locale.TimeAMString, locale.TimePMString));
  }
  letters_ = start.size() < present.size() ? start : "";
  SelectSubField(static_cast<int>(half - fields.begin()) + 1);
}

// More is typed than the text has parts: "2025-05-18" where the month comes first.
void TwwDBCustomDateTimePicker::RefuseOrder() {
  const TDateTime example =
      EncodeDate(DecodeDate(Today()).Year, 12, 31) + (ShowsDateOnly() ? 0 : EncodeTime(18, 30, 0, 0));
  Refuse(Format("Please write it like %s.", FormatValue(example)));
}

void TwwDBCustomDateTimePicker::TypeSeparator(char typed) {
  if (!typed_.empty()) {
    if (typed != ' ' && current_ == static_cast<int>(AllSubFields().size())) return RefuseOrder();
    if (!ApplyTypedText()) return;
    PassOn();
    if (separators_ > 0)
      --separators_;
    else if (typed == ' ')
      GoRight();
  } else if (separators_ > 0) {
    --separators_;
  } else if (typed == ' ') {
    GoRight();
  }
}

void TwwDBCustomDateTimePicker::StartEmpty(bool by_digit) {
  if (!Text().empty()) return;
  current_ = 1;
  const TDateTime value = !IsTimeOnly() ? StartingValue() : Join(now_.value, by_digit ? 0 : Now());
  ChangeTo({value, false});
  SelectSubField(1);
}

void TwwDBCustomDateTimePicker::TypeChar(char typed) {
  if (IsDroppedDown()) CloseUp(true);
  const bool was_empty = Text().empty(), modified = Modified();
  const TState before = now_;
  if (was_empty && !IsDigit(typed) && !IsLetter(typed) && typed != ' ' && typed != '+' && typed != '-') return Beep();
  if (WholeTextSelected() && SubFields().size() > 1) {
    StopTyping();
    SelectSubField(1);
  }
  StartEmpty(IsDigit(typed));
  if (was_empty && typed == ' ') return;

  refused_ = half_left_ = false;
  if (!IsLetter(typed)) letters_.clear();
  if (all_typed_ && IsDigit(typed)) {
    all_typed_ = false;
    RefuseOrder();
  } else if (IsDigit(typed)) {
    separators_ = 0;
    TypeDigit(typed);
  } else if (IsLetter(typed)) {
    TypeLetter(typed);
  } else if (typed == '+' || typed == '=') {
    StepPart(1);
  } else if (typed == '-' && typed_.empty() && !separators_) {
    StepPart(-1);
  } else if (IsSeparator(typed)) {
    TypeSeparator(typed);
  } else {
    Refuse("Only digits fit here.");
  }
  if (!was_empty || !refused_) return;
  undo_.clear();  // nothing came of it: it stays empty
  now_ = before;
  UpdateText();
  SetModified(modified);
  SetCaretVisible(true);
}

// --- Keys that go through the parts or step them ------------------------------------------------------------

void TwwDBCustomDateTimePicker::GoLeft() {
  if (!ApplyTypedText()) return;
  StopTyping();
  SelectSubField(current_ - 1);
}

void TwwDBCustomDateTimePicker::GoRight() {
  if (!ApplyTypedText()) return;
  StopTyping();
  const std::size_t shown = SubFields().size();
  if (static_cast<std::size_t>(current_) >= shown && AllSubFields().size() > shown && BeginEdit())
    ChangeTo({Join(now_.value, Now()), false});  // midnight hides the time: it begins with the present one
  SelectSubField(current_ + 1);
}

TDateTime TwwDBCustomDateTimePicker::WeekStart(TDateTime day) const {
  const int weekday = (DayOfWeek(day) + 5) % 7, first = FirstDayOfWeekNumber(calendar_attributes_.FirstDayOfWeek());
  return DateOf(day) - (weekday - first + 7) % 7;
}

void TwwDBCustomDateTimePicker::StepPart(int step) {
  if (!ApplyTypedText()) return;
  StopTyping();
  StartEmpty(false);
  const auto field = Current();
  if (!field) return;
  TParts parts = Decode(now_.value);
  auto& [year, month, day] = parts.date;
  auto& [hour, minute, second, millisecond] = parts.time;
  switch (field->Kind()) {
    case 'a': hour = (hour + 12) % 24; break;
    case 'h': hour = (hour + 24 + step) % 24; break;
    case 'n': {
      const int interval = std::max(interval_.MinutesInterval(), 1);
      const int rest = interval_.RoundMinutes() ? minute % interval : 0;
      minute = step < 0 && rest ? minute - rest : (minute + 60 + step * (interval % 60)) % 60;
      if (step > 0 && interval_.RoundMinutes()) minute -= minute % interval;
      break;
    }
    case 's': second = (second + 60 + step) % 60; break;
    case 'd': {
      if (!InLimits(now_.value + step)) return Beep();
      if (!field->IsName()) {
        const int days = DaysInMonth(year, month);
        day = (day - 1 + days + step) % days + 1;
        break;
      }
      const TDateTime week = WeekStart(now_.value);
      const TDateTime day_there = week + (static_cast<int>(DateOf(now_.value) - week) + 7 + step) % 7;
      if (!InLimits(day_there)) return Beep();
      parts.date = DecodeDate(day_there);
      break;
    }
    case 'm': month = (month + 11 + step) % 12 + 1; break;
    case 'y':
      if (year + step < 1 || year + step > 9999) return Beep();
      year += step;
      break;
  }
  const TDateTime value = Encode(parts);
  ChangeTo({IsTimeOnly() ? value : Clamped(value), false});
  SelectSubField(current_);
}

void TwwDBCustomDateTimePicker::GoToFirstOrLast(int step) {
  if (!ApplyTypedText()) return;
  StopTyping();
  StartEmpty(false);
  const auto field = Current();
  if (!field) return;
  const bool first = step > 0;
  const TParts now = Decode(now_.value);
  const int min_year = DecodeDate(EffectiveMin()).Year, max_year = DecodeDate(EffectiveMax()).Year;
  // From the end on to the first value that the limits allow.
  auto take = [&](int low, int high, const std::function<TDateTime(int)>& value_of) {
    for (int i = first ? low : high; i >= low && i <= high; i += step) {
      const TDateTime value = value_of(i);
      if (!IsTimeOnly() && !InLimits(value)) continue;
      ChangeTo({value, false});
      return SelectSubField(current_);
    }
  };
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
        parts.time.Hour = parts.time.Hour % 12 + 12 * half;
        return Encode(parts);
      });
    case 'h': return take(0, 23, part(&TParts::time, &TTime::Hour));
    case 'n': return take(0, 59, part(&TParts::time, &TTime::Minute));
    case 's': return take(0, 59, part(&TParts::time, &TTime::Second));
    case 'd':
      if (field->IsName()) return take(0, 6, [&](int day) { return Join(WeekStart(now_.value) + day, now_.value); });
      return take(1, DaysInMonth(now.date.Year, now.date.Month), part(&TParts::date, &TDate::Day));
    case 'm': return take(1, 12, part(&TParts::date, &TDate::Month));
    case 'y': return take(min_year, max_year, part(&TParts::date, &TDate::Year));
  }
}

// The whole value, or only the time where that may be left out.
void TwwDBCustomDateTimePicker::Erase() {
  if (Text().empty() || !typed_.empty()) return;
  const auto field = Current();
  const bool time_part = field && std::string_view("hnsa").find(field->Kind()) != std::string_view::npos;
  StopTyping();
  if (time_part && !WholeTextSelected() && IsDateTime() && SameText(GetEffectiveDisplayFormat(), "c")) {
    ChangeTo({DateOf(now_.value), false});
    return SelectSubField(static_cast<int>(SubFields().size()));
  }
  if (IsRequired()) return Refuse(IsTimeOnly() ? "A time has to stand here." : "A date has to stand here.");
  current_ = 1;
  ChangeTo({IsTimeOnly() ? DateOf(now_.value) : 0, true});
  SetCaretVisible(true);
}

void TwwDBCustomDateTimePicker::TakeBack() {
  StopTyping();
  if (Field()) {
    link_.Reset();
  } else {
    now_ = at_entry_;
    undo_.clear();
    UpdateText();
  }
  SetModified(false);
  current_ = 1;
  SelectWholeText();
}

// --- From the keyboard --------------------------------------------------------------------------------------

bool TwwDBCustomDateTimePicker::ChildKey(int key, TShiftState shift) {
  const bool alt = shift.Has(ssAlt);
  if (alt && (key == VK_UP || key == VK_DOWN)) return false;
  if (!alt && IsDroppedDown() && (key == VK_RETURN || key == VK_ESCAPE)) return false;
  if (key == VK_ESCAPE && shift.Empty() && Modified()) return false;  // takes back; the next one is the dialog's
  if (key == VK_TAB) CloseUp(true);
  if (key == VK_RETURN && !SettleDate()) return true;
  return inherited::ChildKey(key, shift);
}

void TwwDBCustomDateTimePicker::KeyDown(int& key, TShiftState shift) {
  const bool alt = shift.Has(ssAlt);
  if (alt ? key == VK_UP || key == VK_DOWN : key == VK_F4) {
    IsDroppedDown() ? CloseUp(true) : DropDown();
    key = 0;
  } else if (!alt && IsDroppedDown() && (key == VK_RETURN || key == VK_ESCAPE)) {
    CloseUp(key == VK_RETURN);
    key = 0;
  }
  if (!key) return;
  if (IsInGrid(*this)) Parent()->OnKeyDown(Parent(), key, shift);
  if (key) inherited::KeyDown(key, shift);
}

void TwwDBCustomDateTimePicker::KeyAction(int key, TShiftState shift) {
  if (key == VK_APPS || key == VK_INSERT || (key == VK_DELETE && shift.Has(ssShift)))
    return inherited::KeyAction(key, shift);
  if (shift.Has(ssCtrl) || shift.Has(ssAlt)) return;
  if (IsDroppedDown()) return void(calendar_->HandleKey(key, shift));
  const bool selects = shift.Has(ssShift), moves = key >= VK_END && key <= VK_DOWN;
  if (key == VK_F2) return SelectSubField(current_);
  if (!moves && key != VK_DELETE) return;
  if (selects && (key == VK_HOME || key == VK_END || (key == VK_RIGHT && current_ == 1)))
    return ApplyTypedText() ? SelectWholeText() : void();
  if (!BeginEdit()) return Beep();
  half_left_ = false;
  switch (key) {
    case VK_DELETE: return Erase();
    case VK_LEFT: return GoLeft();
    case VK_RIGHT: return Text().empty() ? StartEmpty(false) : GoRight();
    case VK_UP: return StepPart(1);
    case VK_DOWN: return StepPart(-1);
    default: return GoToFirstOrLast(key == VK_HOME ? 1 : -1);
  }
}

void TwwDBCustomDateTimePicker::KeyPress(char& key) {
  constexpr char erase_all = 127;
  if (IsInGrid(*this)) Parent()->OnKeyPress(Parent(), key);
  if (key) inherited::KeyPress(key);
  const char typed = key;
  const bool erases = typed == VK_BACK || typed == erase_all;
  if (!erases && typed != VK_TAB && typed != VK_RETURN && typed != VK_ESCAPE && static_cast<unsigned char>(typed) < ' ')
    return;  // the clipboard's and Undo
  key = 0;
  if (typed == VK_ESCAPE) {
    TakeBack();
    if (IsInGrid(*this) && Parent()->CanFocus()) Parent()->SetFocus();
    return;
  }
  if (typed == VK_RETURN) return void(SettleDate());
  if (typed == VK_TAB) return;
  if (!BeginEdit()) return Beep();
  if (!erases) return TypeChar(typed);

  if (typed == VK_BACK && !typed_.empty()) {
    typed_.pop_back();
    const auto field = Current();
    if (!typed_.empty() && field) return ShowTyped(*field);
    UpdateText();
    return SelectSubField(current_);
  }
  typed == erase_all || WholeTextSelected() ? Erase() : GoLeft();
}
