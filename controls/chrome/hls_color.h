#pragma once

#include <cstdint>
#include <span>

#include "platform/graphics/bitmap.h"

// Colours as hue, luminance and saturation, each from 0 to HLSMAX, in whole numbers only: a colour always comes out
// the same.
constexpr int HLSMAX = 240;

struct THLSColor {
  std::uint8_t Hue = 0, Luminance = 0, Saturation = 0;  // greys have the hue 160
  bool operator==(const THLSColor&) const = default;
};

THLSColor RGBToHLS(TColor color);  // ColorToRGB first for one of the system's
TColor HLSToRGB(int hue, int luminance, int saturation);

// One channel, from 0 to HLSMAX, between its smallest and largest value. Any hue will do: -10 is 230.
int HueToRGB(int smallest, int largest, int hue);

// Writes colours into the bitmap's palette from that entry on; what does not fit is left out. Raises EOutOfResources
// for a bitmap without a palette.
void SetDIBColors(TBitmap& bitmap, std::span<const TColor> colors, int start = 0);
