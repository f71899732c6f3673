// The keys of a date picker: they change one part of its text at a time.
#include <algorithm>

#include "controls/edit/date_time_picker.h"
#include "controls/services/component_places.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"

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

}  // namespace

// --- Parts of the text --------------------------------------------------------------------------------------

std::vector<TDateSubField> TwwDBCustomDateTimePicker::AllSubFields() const {
  const TwwDTEditDataType type = IsTimeOnly() ? wwDTEdtTime : ShowsDateOnly() ? wwDTEdtDate : wwDTEdtDateTime;
  return GetSubFields(GetExpandedDisplayFormat(), now_.State.Value, type);
}

std::vector<TDateSubField> TwwDBCustomDateTimePicker::SubFields() const {
  std::vector<TDateSubField> fields = AllSubFields();
  const int length = now_.State.Blank ? 0 : static_cast<int>(FormatValue(now_.State.Value).size());
  std::erase_if(fields, [&](const TDateSubField& field) { return field.End() > length; });
  return fields;
}

std::optional<TDateSubField> TwwDBCustomDateTimePicker::Current() const {
  const std::vector<TDateSubField> fields = SubFields();
  const auto at = static_cast<std::size_t>(now_.Part) - 1;
  return at < fields.size() ? std::optional(fields[at]) : std::nullopt;
}

void TwwDBCustomDateTimePicker::SelectSubField(int number) {
  if (!misfit_.empty()) return;
  now_.Part = std::clamp(number, 1, std::max(static_cast<int>(SubFields().size()), 1));
  const auto field = Current();
  if (!field) return SetCaretVisible(true);
  if (!EditCanModify() || IsDroppedDown()) return SelectWholeText();
  const int typed = static_cast<int>(now_.Digits.size());
  SetSelection(field->Start + typed, typed ? field->Start + typed : field->End());
  SetCaretVisible(typed > 0);
}

void TwwDBCustomDateTimePicker::SelectWholeText() {
  SelectAll();
  SetCaretVisible(Text().empty());
}

// --- Digits -------------------------------------------------------------------------------------------------

// The value with these digits in one part; nothing where they don't fit.
std::optional<TDateTime> TwwDBCustomDateTimePicker::ValueWith(const TDateSubField& field, const std::string& digits,
                                                              std::string& reason) const {
  const auto refuse = [&](const std::string& why) { return reason = why, std::nullopt; };
  const int number = std::stoi(digits);
  auto [year, month, day] = DecodeDate(now_.State.Value);
  auto [hour, minute, second, millisecond] = DecodeTime(now_.State.Value);
  std::string order;
  for (const TDateSubField& one : AllSubFields()) order += one.Kind();
  switch (field.Kind()) {
    case 'h': {
      const bool halves = FormatHasAMPM(GetEffectiveDisplayFormat());
      if (number > (halves ? 12 : 23)) return refuse(Format("Hours go up to %d here.", halves ? 12 : 23));
      hour = !halves ? number : number % 12 + (hour < 12 ? 0 : 12);
      break;
    }
    case 'n':
    case 's':
      if (number > 59) return refuse(field.Kind() == 'n' ? "Minutes go up to 59." : "Seconds go up to 59.");
      (field.Kind() == 'n' ? minute : second) = number;
      break;
    case 'd':
      if (number < 1 || number > 31) return refuse("There is no such day.");
      if (number > DaysInMonth(year, month) && order.find('d') < order.find('m')) month = 1;  // which is to be typed
      day = number;
      break;
    case 'm':
      if (number < 1 || number > 12) return refuse("There is no such month.");
      month = number;
      break;
    case 'y':
      year = digits.size() < 3 ? ExpandTwoDigitYear(number, epoch_) : number;
      if (year < 1) return refuse("There is no such year.");
      break;
  }
  const TDateTime time = EncodeTime(hour, minute, second, millisecond);
  if (IsTimeOnly()) return JoinDateTime(now_.State.Value, time);
  if (day > DaysInMonth(year, month)) {
    const int day_part = static_cast<int>(order.find('d')) + 1;
    const bool day_typed = !typed_.empty() && begun_.Part <= day_part && day_part <= now_.Part;
    if (!day_typed)
      day = DaysInMonth(year, month);
    else if (day == 29 && order.find(field.Kind()) < order.find('y'))
      year = NextLeapYear(year);
    else
      return refuse(Format("%s %d has only %d days.", Locale().MonthTitles[month - 1], year, DaysInMonth(year, month)));
  }
  const TDateTime value = JoinDateTime(EncodeDate(year, month, day), time), allowed = Clamped(value);
  if (value == allowed) return value;
  return refuse(Format(value < allowed ? "The first day here is %s." : "The last day here is %s.", DateToStr(allowed)));
}

TDateTime TwwDBCustomDateTimePicker::DateTime() const {
  const auto field = now_.Digits.empty() ? std::nullopt : Current();
  std::string reason;
  return (field ? ValueWith(*field, now_.Digits, reason) : std::nullopt).value_or(now_.State.Value);
}

// Each number between separators has to be one part: in "12/2025" the 20 would be taken for a day. Only the year may be
// missing.
bool TwwDBCustomDateTimePicker::IsWholeDate() const {
  std::vector<int> numbers;
  for (std::size_t i = 0; i < typed_.size(); ++i) {
    if (!IsDigit(typed_[i])) continue;
    if (i == 0 || !IsDigit(typed_[i - 1])) numbers.push_back(0);
    numbers.back() = std::min(numbers.back() * 10 + typed_[i] - '0', 99999);
  }
  const std::vector<TDateSubField> fields = AllSubFields();
  if (numbers.size() < 2 || begun_.Part != 1 || std::ranges::any_of(fields, &TDateSubField::IsName)) return true;
  const TDate date = DecodeDate(DateTime());
  const int year_before = DecodeDate(begun_.State.Blank ? StartingValue() : begun_.State.Value).Year;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    const char kind = fields[i].Kind();
    if (kind != 'd' && kind != 'm' && kind != 'y') continue;
    const int typed = i < numbers.size() ? numbers[i] : kind == 'y' ? year_before : 0;
    const int year = typed < 100 ? ExpandTwoDigitYear(typed, epoch_) : typed;
    if (kind == 'y' ? year != date.Year : typed != (kind == 'd' ? date.Day : date.Month)) return false;
  }
  return true;
}

std::string TwwDBCustomDateTimePicker::WhyMisfit() const {
  std::string reason = misfit_;
  const auto field = now_.Digits.empty() ? std::nullopt : Current();
  if (field) ValueWith(*field, now_.Digits, reason);
  return reason.empty() && !IsWholeDate() ? HowToWrite() : reason;
}

std::string TwwDBCustomDateTimePicker::HowToWrite() const {
  return Format("Please write it like %s.", FormatValue(Now()));
}

bool TwwDBCustomDateTimePicker::TakeDigits() {
  const auto field = now_.Digits.empty() ? std::nullopt : Current();
  if (!field) return true;
  std::string reason;
  const auto value = ValueWith(*field, now_.Digits, reason);
  if (!value) return ShowAsTyped(reason), false;
  now_.State.Value = *value;
  now_.Digits.clear();
  return true;
}

bool TwwDBCustomDateTimePicker::ApplyTypedText() {
  if (const std::string misfit = WhyMisfit(); !misfit.empty()) {
    ShowAsTyped(misfit);
    SelectWholeText();
    return false;
  }
  TakeDigits();
  StopTyping();
  UpdateText();
  return true;
}

void TwwDBCustomDateTimePicker::StopTyping() {
  now_ = {.State = now_.State, .Part = now_.Part};
  typed_.clear();
  misfit_.clear();
}

void TwwDBCustomDateTimePicker::ShowAsTyped(const std::string& reason) {
  now_ = begun_;
  misfit_ = reason;
  UpdateText();
  RefuseInput(*this, reason);
}

// --- Characters ---------------------------------------------------------------------------------------------

void TwwDBCustomDateTimePicker::TypeCharacter(char typed) {
  const auto before = std::tuple(now_, begun_, typed_, misfit_);
  const bool was_empty = Text().empty();
  if (was_empty || WholeTextSelected()) StopTyping(), now_.Part = 1;
  if (typed_.empty()) begun_ = now_;
  typed_ += typed;
  if (was_empty)
    now_.State = {IsTimeOnly() ? JoinDateTime(now_.State.Value, IsDigit(typed) ? 0 : Now()) : StartingValue(), false};
  const bool passed_on = now_.PassedOn || now_.IsComplete;
  std::string refusal;
  if (!misfit_.empty()) {
    if (!IsDigit(typed) && !IsSeparator(typed)) refusal = "Only digits fit here.";
  } else if (IsDigit(typed)) {
    refusal = TypeDigit(typed);
  } else if (IsLetter(typed)) {
    refusal = TypeLetter(typed);
  } else if (!now_.Digits.empty() && IsSeparator(typed)) {
    if (TakeDigits()) PassOn();
  } else if (typed == '+' || typed == '=' || (typed == '-' && !passed_on)) {
    MovePart(typed == '-' ? VK_DOWN : VK_UP);
  } else if (!IsSeparator(typed)) {
    refusal = "Only digits fit here.";
  } else if (typed == ' ' && !passed_on && !was_empty) {
    GoRight();
  }
  if (!refusal.empty()) {
    std::tie(now_, begun_, typed_, misfit_) = before;
    return RefuseInput(*this, refusal);
  }
  UpdateText();
  if (now_.State != std::get<0>(before).State || !now_.Digits.empty() || !misfit_.empty()) SetModifiedState(true);
  SelectSubField(now_.Part);
}

// The character that was typed last; the others are typed again.
void TwwDBCustomDateTimePicker::TakeLastBack() {
  const std::string rest = typed_.substr(0, typed_.size() - 1);
  now_ = begun_;
  StopTyping();
  UpdateText();
  SelectSubField(now_.Part);
  for (const char character : rest) TypeCharacter(character);
}

// Answers why it has no place there; empty: it has.
std::string TwwDBCustomDateTimePicker::TypeDigit(char digit) {
  if (now_.IsComplete) return ShowAsTyped(HowToWrite()), "";
  const auto field = Current();
  if (!field || field->IsName() || field->Kind() == 'a') return "Only letters fit here.";
  now_.Digits += digit;
  const char kind = field->Kind();
  const char most = kind == 'd'   ? '3'
                    : kind == 'h' ? (FormatHasAMPM(GetEffectiveDisplayFormat()) ? '1' : '2')
                    : kind == 'm' ? '1'
                    : kind == 'y' ? '9'
                                  : '5';  // behind which another digit may follow
  const bool complete = std::ssize(now_.Digits) == field->Digits() || (now_.Digits.size() == 1 && digit > most);
  if (complete && TakeDigits()) PassOn();
  return "";
}

void TwwDBCustomDateTimePicker::PassOn() {
  now_.PassedOn = now_.Part < std::ssize(SubFields());
  now_.IsComplete = now_.Part == std::ssize(AllSubFields());
  now_.Part += now_.PassedOn;
}

std::string TwwDBCustomDateTimePicker::TypeLetter(char letter) {
  now_.PassedOn = false;
  const auto field = Current();
  if (field && field->Kind() == 'a') {
    const bool morning = DecodeTime(now_.State.Value).Hour < 12;
    if (BeginsWith(morning ? Locale().TimePMString : Locale().TimeAMString, std::string(1, letter))) MovePart(VK_UP);
  } else if (!field || !field->IsName()) {
    return "Only digits fit here.";
  } else if (!TypeName(*field, letter)) {
    return "No name here begins like that.";
  }
  return "";
}

// Months and weekdays by their first letters, from the next one on; more letters lead on from the present one.
bool TwwDBCustomDateTimePicker::TypeName(const TDateSubField& field, char letter) {
  const TLocale& locale = Locale();
  const bool months = field.Kind() == 'm', is_short = field.Token.size() == 3;
  const TDateTime value = now_.State.Value, week = WeekStart();
  const auto [year, month, day] = DecodeDate(value);
  const int count = months ? 12 : 7, present = months ? month - 1 : static_cast<int>(DateOf(value) - week);
  const auto find = [&](const std::string& start, int from, bool any_month) {
    for (int i = from; i < from + count; ++i) {
      const int at = (present + i) % count, days = DaysInMonth(year, at + 1);
      const std::string& name = months
                                    ? (is_short ? locale.ShortMonthNames : locale.LongMonthNames)[at]
                                    : (is_short ? locale.ShortDayNames : locale.LongDayNames)[DayOfWeek(week + at) - 1];
      if (!BeginsWith(name, start) || (months && !any_month && days < day)) continue;
      const TDateTime found = JoinDateTime(months ? EncodeDate(year, at + 1, std::min(day, days)) : week + at, value);
      if (Clamped(found) != found) continue;
      now_.State.Value = found;
      now_.Letters = start;
      return true;
    }
    return false;
  };
  const std::string first(1, letter);
  return (!now_.Letters.empty() && find(now_.Letters + letter, 0, true)) || find(first, 1, false) ||
         find(first, 1, true);
}

// --- Other keys ---------------------------------------------------------------------------------------------

void TwwDBCustomDateTimePicker::GoRight() {
  if (!ApplyTypedText()) return;
  const std::size_t shown = SubFields().size();
  if (static_cast<std::size_t>(now_.Part) >= shown && AllSubFields().size() > shown) {  // hidden by midnight
    now_.State = {JoinDateTime(now_.State.Value, Now()), false};
    SetModifiedState(true);
  }
  ++now_.Part;
}

TDateTime TwwDBCustomDateTimePicker::WeekStart() const {
  const TDateTime day = DateOf(now_.State.Value);
  const int weekday = (DayOfWeek(day) + 5) % 7;
  return day - (weekday - FirstDayOfWeekNumber(calendar_attributes_.FirstDayOfWeek()) + 7) % 7;
}

// Up and Down, within its month or day; Home and End.
void TwwDBCustomDateTimePicker::MovePart(int key) {
  if (!ApplyTypedText()) return;
  if (Text().empty()) now_.State = {IsTimeOnly() ? Now() : StartingValue(), false};
  const auto field = Current();
  if (!field) return;
  const auto move = [key](int part, int first, int last, int step = 1) {
    const int count = last - first + 1;
    return key == VK_HOME  ? first
           : key == VK_END ? last
                           : first + (part - first + (key == VK_UP ? step : count - step)) % count;
  };
  TDate date = DecodeDate(now_.State.Value);
  auto& [year, month, day] = date;
  auto [hour, minute, second, millisecond] = DecodeTime(now_.State.Value);
  switch (field->Kind()) {
    case 'a': hour = hour % 12 + 12 * move(hour / 12, 0, 1); break;
    case 'h': hour = move(hour, 0, 23); break;
    case 'n': {
      const int interval = std::clamp(interval_.MinutesInterval(), 1, 60);
      const int rest = interval_.RoundMinutes() ? minute % interval : 0;
      minute = move(minute - rest, 0, 59, key == VK_DOWN && rest ? 0 : interval);
      break;
    }
    case 's': second = move(second, 0, 59); break;
    case 'd':
      if (field->IsName()) {
        const int weekday = static_cast<int>(DateOf(now_.State.Value) - WeekStart());
        date = DecodeDate(WeekStart() + move(weekday, 0, 6));
      } else {
        day = move(day, 1, DaysInMonth(year, month));
      }
      break;
    case 'm': month = move(month, 1, 12); break;
    case 'y': year = key == VK_HOME ? 1 : key == VK_END ? 9999 : std::clamp(year + (key == VK_UP ? 1 : -1), 1, 9999);
  }
  const TDateTime value = JoinDateTime(EncodeDate(year, month, std::min(day, DaysInMonth(year, month))),
                                       EncodeTime(hour, minute, second, millisecond));
  now_.State = {IsTimeOnly() ? value : Clamped(value), false};
}

// The whole value, or only the time where that may be left out.
void TwwDBCustomDateTimePicker::Erase() {
  StopTyping();
  const auto field = Current();
  const bool in_time = field && std::string_view("hnsa").find(field->Kind()) != std::string_view::npos;
  if (in_time && !WholeTextSelected() && SameText(GetEffectiveDisplayFormat(), "c"))
    now_.State.Value = DateOf(now_.State.Value);
  else if (IsRequired())
    RefuseInput(*this, "This cannot be left empty.");
  else
    now_ = {.State = {IsTimeOnly() ? DateOf(now_.State.Value) : 0, true}};
}

void TwwDBCustomDateTimePicker::TakeBack() {
  Put(at_entry_);
  if (Field()) link_.Reset();
  SetModified(false);
  now_.Part = 1;
  SelectWholeText();
}

bool TwwDBCustomDateTimePicker::ChildKey(int key, TShiftState shift) {
  const bool alt = shift.Has(ssAlt);
  if (alt && (key == VK_UP || key == VK_DOWN)) return false;
  if (!alt && IsDroppedDown() && (key == VK_RETURN || key == VK_ESCAPE)) return false;
  if (key == VK_ESCAPE && shift.Empty() && Modified()) return false;      // takes back; the next one is the dialog's
  if (key == VK_TAB || (alt && key >= 'A' && key <= 'Z')) CloseUp(true);  // a button may show another record
  if (Is(csDestroying)) return true;
  if (key == VK_RETURN && !ApplyTypedText()) return true;
  return inherited::ChildKey(key, shift);
}

void TwwDBCustomDateTimePicker::KeyDown(int& key, TShiftState shift) {
  OpenOrCloseByKey(*this, key, shift);
  if (!key) return;
  if (IsInGrid(*this)) Parent()->OnKeyDown(Parent(), key, shift);
  if (key) inherited::KeyDown(key, shift);
}

void TwwDBCustomDateTimePicker::KeyAction(int key, TShiftState shift) {
  if (key == VK_APPS || key == VK_INSERT || (key == VK_DELETE && shift.Has(ssShift)))
    return inherited::KeyAction(key, shift);
  if (shift.Has(ssCtrl) || shift.Has(ssAlt)) return;
  if (IsDroppedDown()) return void(calendar_->HandleKey(key, shift));
  if (key == VK_F2) return SelectSubField(now_.Part);
  const bool moves = key >= VK_END && key <= VK_DOWN;
  if ((!moves && key != VK_DELETE) || (key == VK_DELETE && !now_.Digits.empty())) return;
  if (shift.Has(ssShift) && (key == VK_HOME || key == VK_END || (key == VK_RIGHT && now_.Part == 1)))
    return ApplyTypedText() ? SelectWholeText() : void();
  if (!BeginEdit()) return Beep();
  const TState before = now_.State;
  if (key == VK_DELETE) {
    Erase();
  } else if (key == VK_RIGHT && !Text().empty()) {
    GoRight();
  } else if (key == VK_LEFT) {
    if (ApplyTypedText()) now_.Part = std::max(now_.Part - 1, 1);
  } else {
    MovePart(key);
  }
  UpdateText();
  if (now_.State != before) SetModifiedState(true);
  SelectSubField(now_.Part);
}

void TwwDBCustomDateTimePicker::KeyPress(char& key) {
  constexpr char back_by_word = 127;
  if (IsInGrid(*this)) Parent()->OnKeyPress(Parent(), key);
  if (key) inherited::KeyPress(key);
  const char typed = key;
  const bool back = typed == VK_BACK || typed == back_by_word;
  if (!back && typed != VK_TAB && typed != VK_RETURN && typed != VK_ESCAPE && static_cast<unsigned char>(typed) < ' ')
    return;  // the clipboard's and Undo
  key = 0;
  if (typed == VK_ESCAPE) {
    TakeBack();
    if (IsInGrid(*this) && Parent()->CanFocus()) Parent()->SetFocus();
  } else if (typed == VK_RETURN) {
    if (ApplyTypedText() && IsInGrid(*this)) SelectWholeText();  // done: the grid takes the next arrow
  } else if (typed == VK_TAB) {
  } else if (!BeginEdit()) {
    Beep();
  } else if (back && WholeTextSelected()) {
    KeyAction(VK_DELETE, {});
  } else if (back && typed_.empty()) {
    KeyAction(VK_LEFT, {});
  } else if (back) {
    TakeLastBack();
  } else {
    CloseUp(true);
    TypeCharacter(typed);
  }
}
