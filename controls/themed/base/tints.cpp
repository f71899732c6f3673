#include "controls/themed/base/tints.h"

#include <cmath>

namespace themed::tints {

TColor ResolveColor(TColor color) { return ColorToRGB(color); }

TColor LightenColor(TColor color, int percent) {
  const TColor rgb = ResolveColor(color);
  const double share = static_cast<float>(percent) / 100;
  auto moved = [&](int shift) {
    const int channel = static_cast<int>(rgb >> shift & 255);
    return (channel + static_cast<int>(std::nearbyint(share * (255 - channel)))) & 255;
  };
  return RGB(moved(0), moved(8), moved(16));
}

TColor DarkenColor(TColor color, int percent) { return LightenColor(color, -percent); }

}  // namespace themed::tints
