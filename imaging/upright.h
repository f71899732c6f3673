#pragma once

#include "platform/graphics/bitmap.h"
#include "platform/graphics/canvas.h"

// How a camera was held, as it notes that in a picture: 1 upright, 2 to 8 mirrored or turned.

int OrientationIn(std::string_view notes);  // a small TIFF file; 1 when it does not say, or is damaged
constexpr bool OnItsSide(int orientation) { return orientation >= 5 && orientation <= 8; }

// The picture as it was seen, with 32 bits a pixel; itself when it is upright already.
TBitmap Upright(const TBitmap& picture, int orientation);

// A picture as the screen takes it, painted in strips: a photo is in memory once. `fill` gets the number of each row
// and its place, blue first, three bytes a pixel.
template <class F>
TBitmap FromRows(int width, int height, F fill) {
  constexpr int strip_height = 64;
  TBitmap picture(width, height), strip(width, strip_height, pf24bit);
  auto canvas = picture.Canvas();
  for (int y = 0; y < height; ++y) {
    const int in_strip = y % strip_height;
    fill(y, strip.ScanLine(in_strip).data());
    if (in_strip == strip_height - 1 || y == height - 1) canvas->Draw(0, y - in_strip, strip);
  }
  canvas.reset();
  return picture;
}
