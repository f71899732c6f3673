#pragma once

#include <string>
#include <string_view>

#include "platform/graphics/canvas.h"

using TElFString = std::u16string;  // every caption, hint and tip of the suite

enum TElTextDrawType { tdtNormal, tdtShadowed, tdtRaised };
ENUM_NAMES(TElTextDrawType, tdtNormal, tdtShadowed, tdtRaised)

// How the suite lays out and draws its captions. Unlike the layer's DrawText it centres only single lines vertically,
// lets the character that crosses the edge stay on its line, and fills tabs with blanks.
namespace themed {

constexpr unsigned DT_LEFT = 0, DT_CENTER = 0x1, DT_RIGHT = 0x2;
constexpr unsigned DT_VCENTER = 0x4, DT_BOTTOM = 0x8;  // with DT_SINGLELINE
constexpr unsigned DT_WORDBREAK = 0x10, DT_EXPANDTABS = 0x40;
constexpr unsigned DT_SINGLELINE = 0x20;  // CR and LF end no line; DT_WORDBREAK still does
constexpr unsigned DT_TABSTOP = 0x80;  // the tab length is the parameters', or without them bits 8 to 15 of the flags
constexpr unsigned DT_NOCLIP = 0x100, DT_EXTERNALLEADING = 0x200;
constexpr unsigned DT_CALCRECT = 0x400;  // draws nothing; right and bottom become those of the text
constexpr unsigned DT_NOPREFIX = 0x800, DT_HIDEPREFIX = 0x100000, DT_PREFIXONLY = 0x200000;  // what "&" does
constexpr unsigned DT_PATH_ELLIPSIS = 0x4000, DT_END_ELLIPSIS = 0x8000, DT_WORD_ELLIPSIS = 0x40000;
constexpr unsigned DT_RTLREADING = 0x20000;    // lines are read from the right; where they stand is not its concern
constexpr unsigned DT_MODIFYSTRING = 0x10000;  // ElDrawTextEx puts the shortened line into the caller's text

// Tab length and margins count in average characters.
struct TDrawTextParams {
  int TabLength = 8, LeftMargin = 0, RightMargin = 0;
  int LengthDrawn = 0;  // the answer
};

// In the canvas's font, over what is there. Answers the height of the lines.
int ElDrawText(TCanvas& canvas, std::u16string_view text, TRect& rect, unsigned flags);
int ElDrawTextEx(TCanvas& canvas, TElFString& text, TRect& rect, unsigned flags, TDrawTextParams* params);

// What DT_CALCRECT finds, without a canvas. A width of 0 is no limit.
TSize MeasureText(const TFont& font, std::u16string_view text, unsigned flags, int width = 0);

void DrawTextEffect(TCanvas& canvas, const TRect& rect, std::u16string_view text, TElTextDrawType type, unsigned flags);
void DrawDisabledText(TCanvas& canvas, const TRect& rect, std::u16string_view text, unsigned flags);  // embossed

}  // namespace themed
