/*
 * Paints a colour and a picture over it in the coordinates of a whole area, so that parts painted
 * separately fit together, and builds regions from the pixels of a bitmap that are not
 * transparent.
 */
#include "controls/themed/controls/background.h"

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/system_tools.h"

namespace themed {

void DrawBkgndPart(TCanvas& canvas, const TRect& rect, const TRect& area, TElBkGndType mode, const TBitmap& picture,
                   TColor color, TPoint origin) {
  canvas.FillRect(rect, color);
  if (picture.Empty()) return;
  // From here on places are in the area's coordinates; copy goes back by `origin` to paint and by
  // the corner of `place` to find the pixels in the picture.
  const TRect wanted = (rect * canvas.ClipRect()).Moved(origin);
  const int width = picture.Width(), height = picture.Height();
  const auto copy = [&](const TRect& place) {
    const TRect shown = place * wanted;
    canvas.CopyRect(shown.Moved(-origin.X, -origin.Y), picture, shown.Moved(-place.Left, -place.Top));
  };
  if (mode == bgtCenterBitmap)
    return copy(CenterRect(width, area.Width(), height, area.Height()).Moved(area.TopLeft()));
  if (mode == bgtTopLeftBitmap) return copy(TRect::Of(area.Left, area.Top, width, height));
  // Starts at the tile edge at or before the wanted part: with a width of 16 and a Left of 37, at
  // 32.
  for (int y = std::max(wanted.Top, 0) / height * height; y < wanted.Bottom; y += height)
    for (int x = std::max(wanted.Left, 0) / width * width; x < wanted.Right; x += width)
      copy(TRect::Of(x, y, width, height));
}

void DrawBkgndArea(TCanvas& canvas, const TRect& area, TElBkGndType mode, const TBitmap& picture, TColor color) {
  DrawBkgndPart(canvas, area, {0, 0, area.Width(), area.Height()}, mode, picture, color, {-area.Left, -area.Top});
}

TRegion CreateRegionFromBitmap(const TBitmap& bitmap, TColor transparent, int tolerance) {
  if (tolerance == 0 && transparent != clNone) return RegionOf(bitmap, transparent);
  // With a channel of 100 and a tolerance of 10, 100 to 110 is clear and 99 is not. With clNone no
  // pixel is clear.
  const auto clear = [&](int x, int y) {
    for (const auto channel : {GetRValue, GetGValue, GetBValue})
      if (const int above = channel(bitmap.Pixel(x, y)) - channel(transparent); above < 0 || above > tolerance)
        return false;
    return transparent != clNone;
  };
  TRegion region;
  for (int y = 0; y < bitmap.Height(); ++y)
    for (int x = 0; x < bitmap.Width(); ++x) {
      const int start = x;
      while (x < bitmap.Width() && !clear(x, y)) ++x;
      // x is now on a clear pixel or at the end of the row, so the loop's own ++x skips nothing
      // that belongs to the region.
      if (x > start) region.AddRun(y, start, x);
    }
  return region;
}

}  // namespace themed
