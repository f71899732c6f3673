#pragma once

#include "platform/graphics/canvas.h"

enum TElBkGndType {
  bgtTileBitmap,
  bgtStretchBitmap,
  bgtColorFill,
  bgtCenterBitmap,
  bgtHorzGradient,
  bgtVertGradient,
  bgtTopLeftBitmap
};
ENUM_NAMES(TElBkGndType, bgtTileBitmap, bgtStretchBitmap, bgtColorFill, bgtCenterBitmap, bgtHorzGradient,
           bgtVertGradient, bgtTopLeftBitmap)

// A picture as the background of an area: in tiles, in the middle, or in its corner, with `color` where it is not.
namespace themed {

// Fills `rect` with what lies at `rect` + `origin` of the area.
void DrawBkgndPart(TCanvas& canvas, const TRect& rect, const TRect& area, TElBkGndType mode, const TBitmap& picture,
                   TColor color, TPoint origin);
void DrawBkgndArea(TCanvas& canvas, const TRect& area, TElBkGndType mode, const TBitmap& picture, TColor color);

// All pixels but those whose channels lie from the transparent colour's up to `tolerance` above them.
TRegion CreateRegionFromBitmap(const TBitmap& bitmap, TColor transparent, int tolerance);

}  // namespace themed
