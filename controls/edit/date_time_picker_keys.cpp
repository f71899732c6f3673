// Keys in a date picker: what they do to its window. What they make of the date is in date_typing.cpp.
#include "controls/edit/date_time_picker.h"
#include "controls/services/component_places.h"

// --- What has been typed ------------------------------------------------------------------------------------

bool TwwDBCustomDateTimePicker::Show(const TKeyResult& result) {
  UpdateText();
  if (result.Changed) SetModifiedState(true);
  if (result.Refused)
    RefuseInput(*this, result.Reason);
  else if (!result.Reason.empty())
    NoteCorrection(*this, result.Reason);
  else if (result.Beeps)
    Beep();
  if (result.Marks) SelectSubField(CurrentSubField());
  return !result.Refused;
}

void TwwDBCustomDateTimePicker::SelectSubField(int number) {
  typing_.SelectSubField(number);
  const auto mark = typing_.Marked();
  if (!mark) return SetCaretVisible(true);
  if (!EditCanModify() || IsDroppedDown()) return SelectWholeText();
  SetSelection(mark->Start, mark->End);
  SetCaretVisible(mark->Start == mark->End);
}

void TwwDBCustomDateTimePicker::SelectWholeText() {
  SelectAll();
  SetCaretVisible(Text().empty());
}

bool TwwDBCustomDateTimePicker::ComesBack() const { return !typing_.WhyRefused().empty() || IsCutShort(*this); }

bool TwwDBCustomDateTimePicker::SettleDate() {
  if (!ComesBack()) return Show(typing_.Leave());
  const std::string reason = IsCutShort(*this) ? "" : typing_.WhyRefused();
  TakeBack();
  if (!reason.empty()) RefuseValue(*this, reason);  // Ok leads back to it
  return true;
}

void TwwDBCustomDateTimePicker::TakeBack() {
  typing_.StopTyping();
  if (Field()) {
    link_.Reset();
  } else {
    typing_.Set(at_entry_);
    UpdateText();
  }
  SetModified(false);
  typing_.SelectSubField(1);
  SelectWholeText();
}

// --- From the keyboard --------------------------------------------------------------------------------------

bool TwwDBCustomDateTimePicker::ChildKey(int key, TShiftState shift) {
  const bool alt = shift.Has(ssAlt);
  if (alt && (key == VK_UP || key == VK_DOWN)) return false;
  if (!alt && IsDroppedDown() && (key == VK_RETURN || key == VK_ESCAPE)) return false;
  if (key == VK_ESCAPE && shift.Empty() && Modified()) return false;      // takes back; the next one is the dialog's
  if (key == VK_TAB || (alt && key >= 'A' && key <= 'Z')) CloseUp(true);  // a button may show another record
  if (Is(csDestroying)) return true;
  if (key == VK_RETURN && !SettleDate()) return true;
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
  const bool selects = shift.Has(ssShift), moves = key >= VK_END && key <= VK_DOWN;
  if (key == VK_F2) return SelectSubField(CurrentSubField());
  if (!moves && key != VK_DELETE) return;
  if (selects && (key == VK_HOME || key == VK_END || (key == VK_RIGHT && CurrentSubField() == 1))) {
    if (ApplyTypedText() || typing_.IsTyping()) SelectWholeText();
    return;
  }
  if (!BeginEdit()) return Beep();
  const TKeyResult result = typing_.PressKey(key, WholeTextSelected());
  if (result.Changed && typing_.WhyRefused().empty()) ForgetRefusals(*this);
  Show(result);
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
    ForgetRefusals(*this);
    if (IsInGrid(*this) && Parent()->CanFocus()) Parent()->SetFocus();
    return;
  }
  if (typed == VK_RETURN) {
    if (SettleDate() && IsInGrid(*this)) SelectWholeText();  // done: the grid takes the next arrow
    return;
  }
  if (typed == VK_TAB) return;
  if (!BeginEdit()) return Beep();
  if (!erases && IsDroppedDown()) CloseUp(true);
  Show(typing_.TypeChar(typed, WholeTextSelected()));
}
