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

// Fills the cell with the canvas's brush and draws the text in the canvas's font. A text at the right keeps 2 pixels
// from the edge. A centred text has a left margin of 2 pixels where `left_margin` is above 3, else none.
void DrawAlignedText(TCanvas& canvas, const TRect& rect, int left_margin, int top_margin, std::string_view text,
                     TAlignment alignment, TCellTextOptions options = {});

// The rectangle has no place for a second line.
bool IsOneLineTall(const TFont& font, const TRect& rect);

// The button with three dots. `no_frame` draws only the dots, `no_fill` the dots within a raised edge.
void DrawEllipsisButton(TCanvas& canvas, const TRect& rect, TButtonState state, bool no_frame, bool no_fill = false);

// The top left corner of a visible child control lies outside the control's client area.
bool HasChildOutsideClientRect(const TWinControl& control);

// The control is laid out from right to left. `field` is what it shows, or null: numbers, dates and times are read from
// left to right in every script, and their controls are laid out so.
bool DBUseRightToLeftAlignment(const TControl& control, const TField* field);

// The key writes or erases something.
bool IsTextEditKey(int key);

// Sends the control a key press and release with that modifier (VK_SHIFT, VK_CONTROL or VK_MENU), when the event under
// way has been dealt with.
void PostKeyWithModifier(TWinControl& control, int key, int modifier);
