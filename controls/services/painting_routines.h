#pragma once

#include <string_view>

#include "platform/core/alignment.h"
#include "platform/widgets/buttons.h"

class TField;

// What grid cells and edits paint besides the parts that the style painter has (platform/graphics/style.h: edges,
// combo arrows, spin buttons, ticks, focus lines).

enum TCellTextOption {
  ctHotkey,       // "&" underlines the next character
  ctEllipsis,     // one line, ended with "..." where it does not fit
  ctWordWrap,     // unless the cell is only one line tall
  ctTransparent,  // leaves the background
  ctSingleLine    // in the middle of the height
};
using TCellTextOptions = TSet<TCellTextOption>;

// Fills the cell with the canvas's brush and draws the text in its font. A text at the right keeps 2 pixels there.
// A centred one has 2 in place of a left margin above 3, else none.
void DrawAlignedText(TCanvas& canvas, const TRect& rect, int left_margin, int top_margin, std::string_view text,
                     TAlignment alignment, TCellTextOptions options = {});

// A second line has no place there.
bool IsOneLineTall(const TFont& font, const TRect& rect);

// The button with three dots. `no_frame`: just the dots, on what is there; `no_fill`: with a raised edge around.
void DrawEllipsisButton(TCanvas& canvas, const TRect& rect, TButtonState state, bool no_frame, bool no_fill = false);

// A visible child control has its corner outside the control's client area.
bool HasChildOutsideClientRect(const TWinControl& control);

// For a control that shows a field (null: none): it is laid out from right to left. Numbers, dates and times are read
// from left to right in every script, so their controls stay as they are.
bool DBUseRightToLeftAlignment(const TControl& control, const TField* field);

// The key changes a text: it writes or erases.
bool IsTextEditKey(int key);

// Sends the control a key press and release with that modifier (VK_SHIFT, VK_CONTROL or VK_MENU), when the event under
// way has been dealt with.
void PostKeyWithModifier(TWinControl& control, int key, int modifier);
