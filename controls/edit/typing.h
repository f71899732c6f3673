#pragma once

#include <string>
#include <string_view>

#include "platform/core/text.h"
#include "platform/ui/refusal.h"
#include "platform/ui/win_control.h"

class TFieldDataLink;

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
