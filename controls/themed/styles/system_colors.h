#pragma once

#include <optional>

#include "controls/themed/styles/patching.h"
#include "platform/graphics/canvas.h"

// The system's colours by their numbers: the 25 of color.h in their order, and six more that only styles tell apart.
// While a style is active, both routines answer from it, and so does ColorToRGB for every control of the program.
namespace themed {

constexpr int SystemColorCount = 31;

extern RoutineSlot<TColor(int index)> GetSysColor;                      // black for any other number
extern RoutineSlot<std::optional<TBrush>(int index)> GetSysColorBrush;  // none for any other number

}  // namespace themed
