#pragma once

#include <string_view>

#include "platform/core/alignment.h"
#include "platform/widgets/buttons.h"

// What grid cells and edits paint besides the parts that the style painter has (platform/ui/style.h: edges, combo
// arrows, spin buttons, ticks, focus lines).

enum TCellTextOption {
  ctHotkey,       // "&" underlines the next character
  ctEllipsis,     // one line, ended with "..." where it does not fit
  ctWordWrap,     // unless the cell is only one line tall
  ctTransparent,  // leaves the background
  ctSingleLine    // in the middle of the height
};
using TCellTextOptions = TSet<TCellTextOption>;

// Fills the cell with the canvas's brush and draws the text in its font. The left margin is that of texts at the left;
// those at the right keep 2 pixels, centred ones 2 when the margin is above 3.
void DrawAlignedText(TCanvas& canvas, const TRect& rect, int left_margin, int top_margin, std::string_view text,
                     TAlignment alignment, TCellTextOptions options = {});

// A second line has no place there.
bool IsOneLineTall(const TFont& font, const TRect& rect);

// The button with three dots. `no_frame`: just the dots, on what is there; `no_fill`: with a raised edge around.
void DrawEllipsisButton(TCanvas& canvas, const TRect& rect, TButtonState state, bool no_frame, bool no_fill = false);

// A visible child control has its corner outside the control's client area.
bool HasChildOutsideClientRect(const TWinControl& control);

// The key changes a text: it writes or erases.
bool IsTextEditKey(int key);

// Sends the control a key press and release with that modifier (VK_SHIFT, VK_CONTROL or VK_MENU), when the event under
// way has been dealt with.
void PostKeyWithModifier(TWinControl& control, int key, int modifier);
