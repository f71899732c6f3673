#pragma once

#include <string_view>

#include "platform/graphics/canvas.h"

// One line of a caption in any script. Letters join where their script does, and what is read from the right stands
// that way. `from_right` says where the line as a whole begins, which places its pieces and the signs between them.
namespace themed {

int LineWidth(const TFont& font, std::u16string_view line);
void DrawTextLine(TCanvas& canvas, TPoint at, std::u16string_view line, bool from_right);

// Where the character with that index stands, counted from the line's left end.
struct TCharacterPlace {
  int Left = 0, Right = 0;
};
TCharacterPlace PlaceInLine(const TFont& font, std::u16string_view line, std::size_t index, bool from_right);

}  // namespace themed
