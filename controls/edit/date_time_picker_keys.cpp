// The keys of a date picker. What is typed is read in date_entry.cpp.
#include <algorithm>

#include "controls/edit/date_time_picker.h"
#include "controls/services/component_places.h"
#include "platform/core/clock.h"
#include "platform/core/text.h"

// --- Marking ------------------------------------------------------------------------------------------------

void TwwDBCustomDateTimePicker::MarkPart() {
  // A field that cannot be changed gets its whole text marked. While the calendar is open nothing
  // is marked and the caret is hidden; otherwise the caret shows just where the reading has
  // nothing to mark.
  if (!EditCanModify()) return SelectWholeText();
  const TDateReading reading = Reading();
  const bool open = IsDroppedDown();
  SetSelection(open ? 0 : reading.Start, open ? 0 : reading.End);
  SetCaretVisible(!open && reading.Start == reading.End);
}

// The number may lie one before the first part or one past the last, as MoveAlong adds without
// checking. It is stored first because CurrentSubField takes no argument, and the answer is stored
// back so that entry_ and the marking agree.
void TwwDBCustomDateTimePicker::SelectSubField(int number) {
  entry_.Part = number;
  entry_.Part = CurrentSubField();
  MarkPart();
}

void TwwDBCustomDateTimePicker::SelectWholeText() {
  SelectAll();
  SetCaretVisible(Text().empty());
}

// --- Typing -------------------------------------------------------------------------------------------------

std::string TwwDBCustomDateTimePicker::WhyMisfit() const { return Reading().Misfit; }

// The entry is stored before the text is made anew, and marking comes last because a selection
// counts characters of the new text.
void TwwDBCustomDateTimePicker::Show(const TDateEntry& entry) {
  entry_ = entry;
  UpdateText();
  MarkPart();
}

// An entry that fits becomes the new starting state with nothing typed, so a second call returns
// at once. A misfit keeps Before, and with it the old value, beside the typed text.
void TwwDBCustomDateTimePicker::EndEntry() {
  if (entry_.Typed.empty()) return;
  const TDateReading reading = Reading();
  const bool fits = reading.Misfit.empty();
  Show(fits ? TDateEntry{reading.State, reading.Part} : TDateEntry{entry_.Before, entry_.Part, entry_.Typed, true});
}

bool TwwDBCustomDateTimePicker::ApplyTypedText() {
  EndEntry();
  const std::string misfit = WhyMisfit();
  if (!misfit.empty()) RefuseInput(*this, misfit);
  return misfit.empty();
}

// With the whole text marked, typing starts anew from the present state; otherwise it goes on from
// entry_. Minus and space step or move just while nothing is typed, because later they separate
// parts, as in 7-4-2004. A refused character leaves entry_ as it was, since the longer entry is
// stored by Show.
void TwwDBCustomDateTimePicker::TypeCharacter(char typed) {
  const TDateEntry before = WholeTextSelected() ? TDateEntry{Reading().State} : entry_;
  if (typed == '+' || typed == '=') return KeyAction(VK_UP, {});
  if (before.Typed.empty() && typed == '-') return KeyAction(VK_DOWN, {});
  if (before.Typed.empty() && typed == ' ') return KeyAction(VK_RIGHT, {});
  TDateEntry entry = before;
  entry.Typed += typed;
  const TDateRules rules = Rules();
  const TDateReading reading = ReadEntry(entry, rules);
  if (!reading.Refusal.empty()) return RefuseInput(*this, reading.Refusal);
  Show(entry);
  SetModifiedState(true);
  // Complains when AsTyped turns from false to true, so further characters of the same misfit
  // bring no second message.
  if (reading.AsTyped && !ReadEntry(before, rules).AsTyped) RefuseInput(*this, reading.Misfit);
}

// --- Other keys ---------------------------------------------------------------------------------------------

// To the next part or back. There may be none yet: the field is empty, or hides the time of midnight.
void TwwDBCustomDateTimePicker::MoveAlong(int parts) {
  const TDateTime value = entry_.Before.Value;
  const TDateRules rules = Rules();
  // FormatOf may give fewer parts than the full format, as at midnight. On the last part shown,
  // Right then fills in the present time and so brings out the hidden ones.
  const int shown = CountSubFields(rules.FormatOf(value), rules.Edits);
  const bool hidden = entry_.Part == shown && shown < CountSubFields(rules.Format, rules.Edits);
  if (parts > 0 && (Text().empty() || hidden)) {
    if (!BeginEdit()) return Beep();
    PutByUser({Text().empty() ? rules.Start : JoinDateTime(value, Now()), false});
  }
  SelectSubField(entry_.Part + parts);
}

namespace {

// Up and Down go round within the month or the day, Home and End to the first and the last that the limits allow.
TDateTime Stepped(TDateTime before, const TDateSubField& part, int key, const TDateRules& rules,
                  const TwwDTInterval& interval) {
  TDate date = DecodeDate(before);
  TTime time = DecodeTime(before);
  // Cuts the day to the month's length without touching date.Day: 29 February 2004, one year up,
  // gives 28 February 2005.
  const auto value = [&] {
    return JoinDateTime(EncodeDate(date.Year, date.Month, std::min(date.Day, DaysInMonth(date.Year, date.Month))),
                        EncodeTime(time.Hour, time.Minute, time.Second, time.Millisecond));
  };
  // The number is changed in place, so for a field of date or time value() tries the new one: Home
  // climbs from the first and End descends from the last until the limits allow it or the present
  // number is reached. Down adds count - step to keep the remainder from going negative: minute 0
  // less 15 is (0 + 45) % 60 = 45. The step must not exceed count.
  const auto move = [&](int& number, int first, int last, int step = 1) {
    const int present = number, count = last - first + 1;
    if (key == VK_UP || key == VK_DOWN) {
      number = first + (number - first + (key == VK_UP ? step : count - step)) % count;
      return;
    }
    number = key == VK_HOME ? first : last;
    while (number != present && rules.Clamped(value()) != value()) number += key == VK_HOME ? 1 : -1;
  };
  switch (part.Kind()) {
    case 'a': {
      int half = time.Hour / 12;
      move(half, 0, 1);
      time.Hour = time.Hour % 12 + 12 * half;
      break;
    }
    case 'h': move(time.Hour, 0, 23); break;
    case 'n': {
      // The clamp keeps an interval of 0 out of the remainders. With 15 and rounding, 10:07 loses
      // its rest of 7; Down then stops at 10:00 with step 0, and Up goes on to 10:15.
      const int minutes = std::clamp(interval.MinutesInterval(), 1, 60);
      const int rest = interval.RoundMinutes() ? time.Minute % minutes : 0;
      time.Minute -= rest;
      move(time.Minute, 0, 59, key == VK_DOWN && rest ? 0 : minutes);
      break;
    }
    case 's': move(time.Second, 0, 59); break;
    case 'm': move(date.Month, 1, 12); break;
    case 'y': move(date.Year, 1, 9999); break;
    case 'd': {
      if (!part.IsName()) {
        if (key == VK_UP && DateOf(before) == DateOf(rules.Max)) break;  // the last day that is allowed
        move(date.Day, 1, DaysInMonth(date.Year, date.Month));
        break;
      }
      // A named day stays within its week, which may cross into another month, so the date is
      // returned directly: Saturday 3 July 2004 goes up to Sunday 27 June.
      const TDateTime week = rules.WeekStart(before);
      int weekday = static_cast<int>(DateOf(before) - week);
      move(weekday, 0, 6);
      return JoinDateTime(week + weekday, before);
    }
  }
  return value();
}

}  // namespace

// Works on entry_.Before and not on typed text, so KeyAction ends the entry first. An empty field
// starts from rules.Start. Parts are numbered from 1, hence the - 1 in the index.
void TwwDBCustomDateTimePicker::StepPart(int key) {
  if (!BeginEdit()) return Beep();
  const TDateRules rules = Rules();
  const TDateTime before = Text().empty() ? rules.Start : entry_.Before.Value;
  const std::vector<TDateSubField> parts = rules.Parts(before);
  if (parts.empty()) return;
  const TDateSubField& part = parts[static_cast<std::size_t>(CurrentSubField()) - 1];
  const TDateTime value = Stepped(before, part, key, rules, interval_);
  PutByUser({IsTimeOnly() ? value : rules.Clamped(value), false});
  MarkPart();
}

// The whole value, or only the time where that may be left out.
void TwwDBCustomDateTimePicker::Erase() {
  if (!BeginEdit()) return Beep();
  const TDateReading reading = Reading();
  const std::vector<TDateSubField> parts = Rules().Parts(reading.State.Value);
  // A Part of 0 would wrap to a huge index and fail the size check below, so it counts as no time
  // part.
  const auto part = static_cast<std::size_t>(reading.Part) - 1;
  const bool in_time = part < parts.size() && std::string_view("hnsa").find(parts[part].Kind()) != std::string::npos;
  if (in_time && !WholeTextSelected() && SameText(GetEffectiveDisplayFormat(), "c"))
    PutByUser({DateOf(reading.State.Value), false});
  else if (IsRequired())
    return RefuseInput(*this, "This cannot be left empty.");
  else
    PutByUser({IsTimeOnly() ? DateOf(reading.State.Value) : 0, true});
  MarkPart();
}

void TwwDBCustomDateTimePicker::TakeBack() {
  Put(at_entry_);
  if (Field()) link_.Reset();
  SetModified(false);
  entry_.Part = 1;
  SelectWholeText();
}

bool TwwDBCustomDateTimePicker::ChildKey(int key, TShiftState shift) {
  const bool alt = shift.Has(ssAlt);
  if (alt && (key == VK_UP || key == VK_DOWN)) return false;
  if (!alt && IsDroppedDown() && (key == VK_RETURN || key == VK_ESCAPE)) return false;
  if (key == VK_ESCAPE && shift.Empty() && Modified()) return false;  // takes back; the next one is the dialog's
  if (key == VK_TAB || IsButtonLetter(key, shift)) CloseUp(true);
  // CloseUp may run a handler that destroys the picker, so this is asked before anything else of
  // it is used.
  if (Is(csDestroying)) return true;
  // A misfit keeps Return from the dialog, so its default button is not pressed.
  if (key == VK_RETURN && !ApplyTypedText()) return true;
  return inherited::ChildKey(key, shift);
}

// Opening or closing the calendar and the grid may each take the key by setting it to 0, and then
// it goes no further.
void TwwDBCustomDateTimePicker::KeyDown(int& key, TShiftState shift) {
  OpenOrCloseByKey(*this, key, shift);
  if (!key) return;
  if (IsInGrid(*this)) Parent()->OnKeyDown(Parent(), key, shift);
  if (key) inherited::KeyDown(key, shift);
}

void TwwDBCustomDateTimePicker::KeyAction(int key, TShiftState shift) {
  if (key == VK_INSERT || (key == VK_DELETE && shift.Has(ssShift))) return inherited::KeyAction(key, shift);
  if (shift.Has(ssCtrl) || shift.Has(ssAlt)) return;
  if (IsDroppedDown()) return void(calendar_->HandleKey(key, shift));
  if (key == VK_DELETE) return SelLength() ? Erase() : void();
  const bool moves = key >= VK_END && key <= VK_DOWN;
  if (!moves && key != VK_F2) return;
  // Asked before ApplyTypedText, which may mark a single part again. With the whole text marked,
  // the keys count from part 1, so Right goes to the second.
  const bool whole = WholeTextSelected();
  if (!ApplyTypedText()) return;
  entry_.Part = whole ? 1 : CurrentSubField();
  if (key == VK_F2) return MarkPart();
  if (shift.Has(ssShift) && (key == VK_HOME || key == VK_END || (key == VK_RIGHT && entry_.Part == 1)))
    return SelectWholeText();
  if (key == VK_LEFT || key == VK_RIGHT) return MoveAlong(key == VK_RIGHT ? 1 : -1);
  StepPart(key);
}

void TwwDBCustomDateTimePicker::KeyPress(char& key) {
  if (IsInGrid(*this)) Parent()->OnKeyPress(Parent(), key);
  if (key) inherited::KeyPress(key);
  const char typed = key;
  const bool back = typed == VK_BACK || typed == BackByWord;
  // The cast keeps bytes above 127 from counting as negative and thus as control characters.
  if (!back && typed != VK_TAB && typed != VK_RETURN && typed != VK_ESCAPE && static_cast<unsigned char>(typed) < ' ')
    return;  // the clipboard's and Undo
  key = 0;
  if (typed == VK_TAB || (back && IsDroppedDown())) return;
  if (typed == VK_ESCAPE) {
    TakeBack();
    if (IsInGrid(*this) && Parent()->CanFocus()) Parent()->SetFocus();
  } else if (typed == VK_RETURN) {
    if (ApplyTypedText() && IsInGrid(*this)) SelectWholeText();  // done: the grid takes the next arrow
  } else if (!BeginEdit()) {
    Beep();
  } else if (back && WholeTextSelected()) {
    Erase();
  } else if (back && entry_.Typed.empty()) {
    KeyAction(VK_LEFT, {});
  } else if (back) {
    Show({entry_.Before, entry_.Part, entry_.Typed.substr(0, entry_.Typed.size() - 1)});
  } else {
    // The day of an open calendar is kept first, so the typing goes on from it.
    CloseUp(true);
    TypeCharacter(typed);
  }
}
