#pragma once

#include <string>
#include <string_view>

#include "controls/services/component_places.h"
#include "platform/core/text.h"
#include "platform/data/field_data_link.h"
#include "platform/ui/refusal.h"
#include "platform/ui/win_control.h"

// What fields share when someone types into them.

constexpr char BackByWord = 127;  // Ctrl and Backspace

// The character stands in a text; the others are commands.
inline bool IsTextCharacter(char character) {
  return static_cast<unsigned char>(character) >= ' ' && character != BackByWord;
}

// Calculated and lookup fields can be typed into, too; what becomes of the text is up to the dataset's events.
bool CanTypeInto(const TFieldDataLink& link);
bool TakesTypingNow(const TFieldDataLink& link);  // and its record is being edited
bool BeginTyping(TFieldDataLink& link);           // asks the source for edit state; answers TakesTypingNow

// The dataset may ask for its field to be filled: `control` takes the focus then.
void FocusWhenAsked(TFieldDataLink& link, TWinControl& control);

// Writes what was typed into the record. One that refuses it raises; the text stays then, marked and with the focus.
template <class TEdit>
void WriteTyped(TEdit& edit, TFieldDataLink& link) {
  const bool modified = edit.Modified();
  try {
    link.UpdateRecord();
  } catch (...) {
    edit.SelectAll();
    if (!edit.Focused() && edit.CanFocus()) edit.SetFocus();
    edit.SetModified(modified);
    throw;
  }
}

// What every field does when it is left: it writes what was typed, or tells why it cannot hold that, and leaves it
// there (platform/ui/refusal.h). `exit` is the Exit of the class below, which calls OnExit. False: the field keeps the
// focus, because the next cell of its grid needs it.
template <class TEdit, class TExit>
bool LeaveField(TEdit& edit, TFieldDataLink& link, TExit exit) {
  edit.EndTyping();
  const std::string misfit = edit.WhyMisfit();
  if (!misfit.empty()) RefuseInput(edit, misfit);
  if (!misfit.empty() && IsInGrid(edit) && edit.CanFocus()) return edit.SetFocus(), false;
  try {
    if (misfit.empty()) WriteTyped(edit, link);
    exit();
  } catch (...) {
    if (!edit.CanFocus()) edit.Frame().SetFocused(false);  // hidden or disabled, it is left all the same
    throw;
  }
  return true;
}

// Keys that may press a button of the dialog. It takes no focus by that, and may read the field or show another record.
inline bool IsButtonLetter(int key, TShiftState shift) { return shift.Has(ssAlt) && key >= 'A' && key <= 'Z'; }
inline bool MayPressButton(int key, TShiftState shift) { return key == VK_RETURN || IsButtonLetter(key, shift); }

// F4, Alt+Up and Alt+Down open and close a combo; Enter and Escape close it. A key that did so becomes 0.
template <class TCombo>
void OpenOrCloseByKey(TCombo& combo, int& key, TShiftState shift) {
  const bool alt = shift.Has(ssAlt);
  const bool toggles = alt ? key == VK_UP || key == VK_DOWN : key == VK_F4;
  if (toggles && !combo.IsDroppedDown())
    combo.DropDown();
  else if (toggles)
    combo.CloseUp(true);
  else if (!alt && combo.IsDroppedDown() && (key == VK_RETURN || key == VK_ESCAPE))
    combo.CloseUp(key == VK_RETURN);
  else
    return;
  key = 0;
}
