/*
 * Steps a number, or the part of a date or time under the caret, by arrow keys or two small
 * buttons, and holds the result within two limits. A click on a button goes through the pair's
 * ButtonClick to UpClick or DownClick, which the arrow keys call directly. Both end in Step, which
 * reads the text with Value, bounds it with CheckValue and writes it with TextOf. The number has
 * no member of its own: the text is the state, so Value has to read back what TextOf writes.
 */
#include "controls/edit/spin_edit.h"

#include <algorithm>
#include <cmath>

#include "controls/services/component_places.h"
#include "controls/services/date_text.h"
#include "controls/services/field_texts.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TwwTimerSpeedButton) {}
PUBLISHED(TwwSpinButton) {}

PUBLISHED(TwwDBSpinEdit) {
  PROPERTY(Increment);
  PROPERTY(MinValue);
  PROPERTY(MaxValue);
  PROPERTY(Value);
  PROPERTY(EditorEnabled, true);
  PROPERTY(LimitEditRect, false);
  PROPERTY(LimitReason, "");
  OBJECT(ButtonEffects);
  EVENT(BeforeUpClick);
  EVENT(AfterUpClick);
  EVENT(BeforeDownClick);
  EVENT(AfterDownClick);
}

// --- Buttons ------------------------------------------------------------------------------------------------

namespace {

constexpr int ButtonWidth = 18;
// The longer first wait keeps a short click at one step. A button held for a second steps at 400,
// 500 and so on up to 1000, seven times.
constexpr int FirstRepeat = 400, NextRepeat = 100;  // milliseconds

}  // namespace

TwwTimerSpeedButton::TwwTimerSpeedButton(TwwSpinButton* pair)
    : TwwSpinControlButton(pair->Owner()), pair_(*pair), timer_(*new TTimer(this)) {
  SetCursor(crArrow);
  // The button is a sibling of the pair, not its child, so SetBounds can place both in the same
  // coordinates.
  SetParent(pair->Parent());
  timer_.SetEnabled(false);
  timer_.OnTimer = {this, &TwwTimerSpeedButton::Repeat};
  OnClick = {pair, &TwwSpinButton::ButtonClick};
}

void TwwTimerSpeedButton::Paint(TCanvas& canvas) {
  const TArrow arrow = this == &pair_.UpButton() ? arUp : arDown;
  TLooks looks = pair_.Looks();
  if (State() == bsDown) looks += {lkPressed};
  const bool quiet = (looks * TLooks{lkFocused, lkHot, lkPressed}).Empty();
  // A flat button shows a bare arrow until focus, mouse or press gives it a frame; a transparent
  // one stays bare even then.
  if (!pair_.Effects().Transparent() && !(pair_.Effects().Flat() && quiet))
    DrawSpinButton(canvas, ClientRect(), arrow, looks);
  else
    DrawArrow(canvas, ClientRect(), arrow, looks.Has(lkDisabled) ? clGrayText : clBtnText);
}

void TwwTimerSpeedButton::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  if (State() != bsDown || !AllowTimer) return;
  timer_.SetInterval(FirstRepeat);
  timer_.SetEnabled(true);
  timer_.Restart();
}

// Ends with the release, and with a step that raises.
void TwwTimerSpeedButton::Repeat(TObject*) {
  // The timer rests while the click runs, so no tick arrives in the middle of a handler, and an
  // exception skips the lines that start it again.
  timer_.SetEnabled(false);
  if (Capture() != this) return;
  // A handler may destroy the edit and this button with it. No member may be touched after that.
  const TRef<TwwTimerSpeedButton> alive(this);
  // With the pointer dragged off the button the timer goes on, but its ticks step nothing.
  if (State() == bsDown) Click();
  if (!alive) return;
  timer_.SetInterval(NextRepeat);
  timer_.SetEnabled(true);
}

void TwwTimerSpeedButton::MouseEnter() {
  inherited::MouseEnter();
  pair_.MouseEnter();
}

void TwwTimerSpeedButton::MouseLeave() {
  inherited::MouseLeave();
  const TPoint at = Parent()->ScreenToClient(CursorPos());
  if (pair_.BoundsRect().Contains(at) && !BoundsRect().Contains(at)) return;  // to the other one
  pair_.MouseLeave();
}

TwwSpinButton::TwwSpinButton(TWinControl* field, TwwEditFrame& frame)
    : TwwFieldButton(field, frame), up_(*new TwwTimerSpeedButton(this)), down_(*new TwwTimerSpeedButton(this)) {
  Place();
}

void TwwSpinButton::SetBounds(int left, int top, int width, int height) {
  inherited::SetBounds(left, top, width, height);
  up_.SetBounds(left, top, width, height / 2);
  // The lower button takes the remainder, so an odd height leaves no gap: 25 becomes 12 and 13.
  down_.SetBounds(left, top + height / 2, width, height - height / 2);
}

void TwwSpinButton::EnabledChanged() {
  inherited::EnabledChanged();
  up_.SetEnabled(Enabled());
  down_.SetEnabled(Enabled());
}

// --- Value --------------------------------------------------------------------------------------------------

TwwDBSpinEdit::TwwDBSpinEdit(TComponent* owner) : TwwDBCustomEdit(owner), button_(*new TwwSpinButton(this, Frame())) {
  button_.SetButtonWidth(ButtonWidth);
  button_.OnUpClick = [this](TObject*) { UpClick(); };
  button_.OnDownClick = [this](TObject*) { DownClick(); };
  SetText("0");
  SetModified(false);
  SetButton(button_);
}

void TwwDBSpinEdit::Loaded() {
  inherited::Loaded();
  if (Field()) return Link().Reset();
  // In a date edit the value 0 is shown as empty. A time edit is exempt, because 0 is midnight
  // there; it is emptied only if its text is still the constructor's "0".
  const bool no_date = IsDateOrTime() && !IsTimeEdit() && Value() == 0;  // an empty text is stored as 0
  if (no_date || (IsDateOrTime() && Text() == "0"))
    SetText("");
  else if (!Text().empty())
    SetText(TextOf(CheckValue(Value())));
  SetModified(false);
}

// The value of an empty text is a number, which would be read back as one.
std::vector<std::pair<std::string, TValue>> TwwDBSpinEdit::WriteUnpublished() const {
  auto all = inherited::WriteUnpublished();
  if (!Field() && Text().empty()) all.emplace_back("Caption", "");
  return all;
}

double TwwDBSpinEdit::CheckValue(double value) const {
  if ((min_ == 0 && max_ == 0) || Is(csLoading)) return value;  // the limits may come later
  // The lower limit is tested first. With crossed limits, as 1 and 0, a value of 0 becomes 1 and a
  // value of 3 becomes 0.
  return value < min_ ? min_ : std::min(value, max_);
}

double TwwDBSpinEdit::Value() const {
  const std::string& text = Text();
  if (text.empty()) return min_;
  if (!IsDateOrTime() || !GetDisplayFormat().empty()) {
    // A plain number is tried before the display format, since typed digits need not follow the
    // format. What neither can read counts as MinValue.
    const auto plain = TryStrToFloat(text);
    return plain ? *plain : TextToNumber(text, GetDisplayFormat()).value_or(min_);
  }
  if (IsDateEdit()) return IsValidDateText(text) ? TextToDateOrZero(text) : min_;
  if (IsTimeEdit()) return IsValidTimeText(text) ? TextToTimeOrZero(text) : min_;
  if (IsValidDateTimeText(text)) return TextToDateTimeOrZero(text);
  return ScanDateText(text).value_or(min_);
}

std::string TwwDBSpinEdit::TextOf(double value) const {
  const std::string format = GetDisplayFormat();
  if (!format.empty()) return FormatFloat(format, value);
  // The order of these tests matters: a display format wins over the field, and a numeric field
  // over the date type of the edit. An integer field cuts toward zero, so -2.7 is shown as -2.
  if (dynamic_cast<const TIntegerField*>(Field())) return FloatToStr(std::trunc(value));
  if (dynamic_cast<const TNumericField*>(Field()) || !IsDateOrTime()) return FloatToStr(value);
  if (IsDateEdit()) return DateToStr(value);
  if (IsTimeEdit()) return TimeToStr(value);
  // Without a field, midnight is written out too, which leaves time parts for the caret to step.
  return !Field() && !TimeOf(value) ? DateToStr(value) + " " + TimeToStr(0) : DateTimeToStr(value);
}

void TwwDBSpinEdit::SetValue(double value) {
  SetText(TextOf(CheckValue(value)));
  if (!Is(csLoading)) SetModifiedFlag(true);
}

void TwwDBSpinEdit::SetDisplayFormat(const std::string& format) {
  // The value is read while the old format still applies, as the new one might not read the old
  // text. Reformatting is no edit, so Modified is put back afterwards.
  const double value = Value();
  const bool empty = Text().empty(), modified = Modified();
  inherited::SetDisplayFormat(format);
  if (!empty) SetText(TextOf(CheckValue(value)));
  SetModified(modified);
}

// --- Steps --------------------------------------------------------------------------------------------------

void TwwDBSpinEdit::UpClick() { Step(1, BeforeUpClick, AfterUpClick); }
void TwwDBSpinEdit::DownClick() { Step(-1, BeforeDownClick, AfterDownClick); }

void TwwDBSpinEdit::Step(int direction, const TNotifyEvent& before, const TNotifyEvent& after) {
  if (!Visible() || !TakeFocus()) return;
  before(this);
  // The handler may have begun to destroy the edit; then neither the text nor the second event is
  // used.
  if (Is(csDestroying)) return;
  // A refused step beeps, but the after event still follows.
  if (ReadOnly() || !BeginEdit()) {
    Beep();
  } else if (IsDateOrTime() && GetDisplayFormat().empty()) {
    if (!StepDatePart(direction)) Beep();
  } else {
    // The sum is limited, so the last step may be shorter: 7 with an increment of 5 and a MaxValue
    // of 8 gives 8, not 12.
    const double value = CheckValue(Value() + direction * increment_);
    const std::string text = TextOf(value);
    // Comparing texts finds a step that ends at a limit as well as one too small for the format to
    // show.
    if (text == Text()) {
      Beep();
    } else {
      ReplaceText(text);
      SetModifiedFlag(true);
    }
    // The next digit begins a new number. In a cell the next arrow would leave a selected one.
    const int end = static_cast<int>(Text().size());
    SetSelection(IsInGrid(*this) ? end : 0, end);
  }
  after(this);
}

bool TwwDBSpinEdit::StepDatePart(int direction) {
  const bool time_only = IsTimeEdit();
  // An empty text starts from today or the present time, where Value would give MinValue.
  const double value = Text().empty() ? (time_only ? TimeOf(Now()) : Today()) : Value();
  // The part is determined before the text is replaced, so it can be selected again at the end and
  // the next press moves the same one.
  const TDateTimePart part = GetDateTimeFieldAtPos(SelStart(), Text(), time_only);
  auto [year, month, day] = DecodeDate(value);
  auto [hour, minute, second, millisecond] = DecodeTime(value);
  // Months, hours, minutes and seconds wrap without a carry. The added 11, 24 or 60 keeps the
  // remainder from being negative: January down is (1 + 11 - 1) % 12 + 1 = 12, and minute 0 down
  // is 59 in the same hour.
  switch (part) {
    case dpDay: day = direction > 0 ? NextDayOfMonth(year, month, day) : PriorDayOfMonth(year, month, day); break;
    case dpMonth: month = (month + 11 + direction) % 12 + 1; break;
    case dpYear:
      year += direction;
      // This is the one refusal, and it comes before anything is written.
      if (year < 1 || year > 9999) return false;
      break;
    case dpHour: hour = (hour + 24 + direction) % 24; break;
    case dpMinute: minute = (minute + 60 + direction) % 60; break;
    case dpSecond: second = (second + 60 + direction) % 60; break;
    // Up and Down do the same here: 9 becomes 21, and 21 becomes 9.
    case dpAMPM: hour = (hour + 12) % 24; break;
  }
  const TDateTime time = EncodeTime(hour, minute, second, millisecond);
  // A new month or year may be too short for the day: 31 January 2023 stepped to February becomes
  // the 28th.
  const TDateTime date = time_only ? 0 : EncodeDate(year, month, std::min(day, DaysInMonth(year, month)));
  ReplaceText(TextOf(CheckValue(date + (IsDateEdit() ? 0 : time))));
  SetModifiedFlag(true);
  SelectDateTimeField(part, *this, time_only);
  return true;
}

// --- Typing -------------------------------------------------------------------------------------------------

bool TwwDBSpinEdit::IsValidChar(char character) const {
  // Without the cast, bytes from 0x80 on would be negative where char is signed, and would pass as
  // control characters.
  const bool control = static_cast<unsigned char>(character) < ' ';
  // Ctrl+X and Ctrl+V pass here as control characters; DoCut and DoPaste stop them.
  if (!editor_enabled_) return control && character != VK_BACK;
  if (control || IsDateOrTime() || character == BackByWord) return true;
  return IsNumberCharacter(character);
}

void TwwDBSpinEdit::KeyPress(char& key) {
  if (key == VK_RETURN && IsInGrid(*this)) SelectAll();  // done: the grid takes the next arrow
  if (IsValidChar(key)) return inherited::KeyPress(key);
  key = 0;
  // Where words seem to fit, as "retired" for a place, LimitReason tells what to enter for them.
  RefuseInput(*this, !editor_enabled_        ? "Use the arrows to change this."
                     : limit_reason_.empty() ? "Only a number fits here."
                                             : Format(limit_reason_, min_, max_));
}

void TwwDBSpinEdit::DoCut() {
  if (editor_enabled_ && !ReadOnly()) inherited::DoCut();
}

void TwwDBSpinEdit::DoPaste() {
  if (!editor_enabled_ || ReadOnly()) return Beep();
  inherited::DoPaste();
}

namespace {
bool Steps(int key, TShiftState shift) { return (key == VK_UP || key == VK_DOWN) && !shift.Has(ssCtrl); }
}  // namespace

bool TwwDBSpinEdit::KeepsKey(int key, TShiftState shift) const {
  // An empty text gives the key away too, since 0 < 0 is false.
  return Steps(key, shift) && SelLength() < static_cast<int>(Text().size());
}

void TwwDBSpinEdit::KeyDown(int& key, TShiftState shift) {
  if (Steps(key, shift)) {
    key == VK_UP ? UpClick() : DownClick();
    key = 0;
    return;
  }
  inherited::KeyDown(key, shift);
  // Delete produces no character, so IsValidChar never gets to refuse it.
  if (key != VK_DELETE || editor_enabled_) return;
  key = 0;
  Beep();
}

bool TwwDBSpinEdit::ChildKey(int key, TShiftState shift) {
  // A button pressed by key takes no focus, so the edit is not left. The limits have to be applied
  // before the button's handler reads the value.
  if (MayPressButton(key, shift)) EndTyping();
  return inherited::ChildKey(key, shift);
}

// --- Limits -------------------------------------------------------------------------------------------------

std::string TwwDBSpinEdit::WhyMisfit() const {
  std::string reason = inherited::WhyMisfit();
  // Only a changed text is held against the limits, so a record that already lies outside of them
  // can be passed through.
  if (reason.empty() && Field() && Modified() && !Text().empty()) {
    const double value = Value(), limited = CheckValue(value);
    if (limited == value) return "";
    reason = Format("The %s number here is %s.", limited < value ? "largest" : "smallest", TextOf(limited));
  }
  // LimitReason replaces an inherited reason as well, but never makes up one where the text fits.
  return reason.empty() || limit_reason_.empty() ? reason : Format(limit_reason_, min_, max_);
}

void TwwDBSpinEdit::ApplyLimits() {
  const double value = Value(), limited = CheckValue(value);
  // A field's text stays as typed, for WhyMisfit to explain. An empty text stays empty, although
  // Value reads it as MinValue.
  if (Field() || ReadOnly() || Text().empty() || limited == value) return;
  ReplaceText(TextOf(limited));
  SetModifiedFlag(true);
}
