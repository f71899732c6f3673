/*
 * Tints a bitmap by turning ordinary colour values into the arguments of Colorize, where 192
 * changes nothing.
 */
#include "controls/grid/grid_bitmap.h"

#include "platform/core/published.h"

PUBLISHED(TwwBitmap) {}

void TwwBitmap::BlendColor(int red, int green, int blue) {
  constexpr int neutral = 192;  // of Colorize
  // 255 gives 127 - 128 + 192 = 191, a shift of -1; 0 gives 64, a shift of -128.
  const auto shift = [](int value) { return std::clamp(value / 2, 0, 255) - 128 + neutral; };
  Colorize(shift(red), shift(green), shift(blue));
}
