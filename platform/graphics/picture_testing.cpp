#include "platform/graphics/picture_testing.h"

#include <algorithm>
#include <cstdlib>

bool SameColor(TColor a, TColor b, int tolerance) {
  const std::uint32_t one = ColorToRGB(a), other = ColorToRGB(b);
  for (int shift : {0, 8, 16})
    if (std::abs(static_cast<int>(one >> shift & 255) - static_cast<int>(other >> shift & 255)) > tolerance)
      return false;
  return true;
}

int Differences(const TBitmap& a, const TBitmap& b, int tolerance) {
  if (a.Width() != b.Width() || a.Height() != b.Height()) return std::max(a.Width() * a.Height(), 1);
  int count = 0;
  for (int y = 0; y < a.Height(); ++y)
    for (int x = 0; x < a.Width(); ++x) count += !SameColor(a.Pixel(x, y), b.Pixel(x, y), tolerance);
  return count;
}

int CountPixels(const TBitmap& picture, const TRect& part, TColor color, int tolerance) {
  const TRect inside = part * TRect{0, 0, picture.Width(), picture.Height()};
  int count = 0;
  for (int y = inside.Top; y < inside.Bottom; ++y)
    for (int x = inside.Left; x < inside.Right; ++x) count += SameColor(picture.Pixel(x, y), color, tolerance);
  return count;
}

int CountPixels(const TBitmap& picture, TColor color, int tolerance) {
  return CountPixels(picture, {0, 0, picture.Width(), picture.Height()}, color, tolerance);
}
