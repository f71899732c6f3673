#pragma once

#include "platform/graphics/color.h"

// The colours of the suite's menus. drawing.h has two functions of the same names with other rules.
namespace themed::tints {

TColor ResolveColor(TColor color);  // the value behind a system colour

// Each channel moves so many percent of its distance to white: towards white, or away from it. What leaves 0 to 255
// wraps around.
TColor LightenColor(TColor color, int percent);
TColor DarkenColor(TColor color, int percent);

}  // namespace themed::tints
