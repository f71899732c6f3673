#pragma once

#include <string>
#include <string_view>

#include "platform/graphics/canvas.h"

// How DrawText lays out. Without tfSingleLine, CR LF, CR and LF begin new lines.
enum TTextFlag {
  tfCenter,
  tfRight,
  tfVCenter,  // with tfSingleLine
  tfBottom,   // with tfSingleLine
  tfWordBreak,
  tfSingleLine,
  tfExpandTabs,  // to every 8th average character
  tfNoClip,
  tfNoPrefix,     // "&" is an ordinary character, not the mark of an underlined one
  tfEndEllipsis,  // ends what does not fit with "..."
  tfEditControl,  // leaves out a last line that shows only in part
};
using TTextFlags = TSet<TTextFlag>;

// Draws in the canvas's font over what is there. Answers the height of all lines.
int DrawText(TCanvas& canvas, std::string_view text, const TRect& rect, TTextFlags flags);
int DrawText(TCanvas& canvas, std::u16string_view text, const TRect& rect, TTextFlags flags);

// The size the same call would fill, breaking at `width` (0: nowhere but at line ends).
TSize CalcText(const TFont& font, std::string_view text, int width, TTextFlags flags);
TSize CalcText(const TFont& font, std::u16string_view text, int width, TTextFlags flags);

// The character that Alt selects in a caption: the one behind a single "&", in lower case; 0 for none.
char Accelerator(std::string_view caption);
bool IsAccel(char character, std::string_view caption);
std::string StripHotkey(std::string_view caption);  // without the marks
