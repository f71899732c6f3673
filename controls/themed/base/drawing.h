#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/graphics/canvas.h"
#include "platform/graphics/style.h"

class TCustomForm;
class TWinControl;

// What the suite's controls, menus and styles draw with: colours, fills, frames, arrows and copies of pictures.
namespace themed {

// --- Colours. System colours count as what they stand for. ----------------------------------------------------------

int GetRValue(TColor color);
int GetGValue(TColor color);
int GetBValue(TColor color);
constexpr TColor MakeRGB(int red, int green, int blue) { return RGB(red & 255, green & 255, blue & 255); }

TColor LightenColor(TColor color, int percent);  // so much of the way to white
TColor DarkenColor(TColor color, int percent);   // so much of each channel is left

// Hue, lightness and saturation, each from 0 to 252. The main window's menus have a scale of their own.
struct THLS {
  int Hue = 0, Lightness = 0, Saturation = 0;
  bool operator==(const THLS&) const = default;
};
THLS ColorToHLS(TColor color);
TColor HLSToColor(THLS color);

// --- Fills -----------------------------------------------------------------------------------------------------------

void FillSolidRect(TCanvas& canvas, const TRect& rect, TColor color);
void FillSolidRectXY(TCanvas& canvas, int x, int y, int width, int height, TColor color);  // negative: backwards

// Smoothly; in `steps` bands only on the oldest desktops.
void GradientFillRect(TCanvas& canvas, const TRect& rect, TColor start, TColor end, int steps, bool vertical);

// A control's share of a gradient over a larger `area`, always in bands. `clip` is in the canvas's coordinates, whose
// corner lies at `offset` in the area's. Equal colours fill `area` itself, where it is.
void GradientFillClipped(TCanvas& canvas, const TRect& clip, const TRect& area, TPoint offset, TColor start, TColor end,
                         int steps, bool vertical);

// --- Frames ----------------------------------------------------------------------------------------------------------

// One line along the chosen sides. Answers what is left inside.
TRect DrawEdgeLines(TCanvas& canvas, const TRect& rect, TColor top_left, TColor bottom_right, TSides sides = AllSides);
void Draw3DLines(TCanvas& canvas, int x, int y, int width, int height, TColor top_left, TColor bottom_right,
                 TSides sides = AllSides);

constexpr unsigned BDR_RAISEDOUTER = 1, BDR_SUNKENOUTER = 2, BDR_RAISEDINNER = 4, BDR_SUNKENINNER = 8;
constexpr unsigned BF_LEFT = 1, BF_TOP = 2, BF_RIGHT = 4, BF_BOTTOM = 8, BF_RECT = 15, BF_DIAGONAL = 0x10,
                   BF_MIDDLE = 0x800, BF_SOFT = 0x1000, BF_ADJUST = 0x2000, BF_FLAT = 0x4000, BF_MONO = 0x8000;

// Up to two rings in the system's colours. BF_ADJUST leaves `rect` as what is inside them, BF_MIDDLE fills that.
// With BF_DIAGONAL they are lines across the rectangle, to the corner that the sides name; what is inside lies at the
// right hand of that way.
void DrawEdgeEx(TCanvas& canvas, TRect& rect, unsigned edge, unsigned flags);

struct TBevelShades {
  TColor Highlight, Dark, Face, Shadow;
};
TBevelShades ShadesOf(TColor color);  // the system's own for the button face and for black

// The two rings of a button, or only the outer one. `strong` has a dark line below and right.
void DrawBevel(TCanvas& canvas, const TRect& rect, bool strong, bool down, const TBevelShades& shades, bool single,
               TSides sides = AllSides);
void DrawBevel(TCanvas& canvas, const TRect& rect, bool strong, bool down, TColor color, bool single,
               TSides sides = AllSides);

// A sunken ring, and inside it one in the colour or, when focused, a dark sunken one.
void DrawFlatFrame(TCanvas& canvas, const TRect& rect, TColor color, bool focused, TSides sides);
void DrawFlatFrameAll(TCanvas& canvas, const TRect& rect, TColor color, bool focused);

enum TElFlatBorderType {
  fbtFlat,
  fbtSunken,
  fbtSunkenInner,
  fbtSunkenOuter,
  fbtRaised,
  fbtRaisedInner,
  fbtRaisedOuter,
  fbtBumpShadowed,
  fbtBumpFramed,
  fbtEtched,
  fbtBump,
  fbtUnderline,
  fbtLine,
  fbtPlain,
  fbtTwoColors  // the only one with an `outer` colour
};
void DrawBorderStyle(TCanvas& canvas, const TRect& rect, TColor outer, TColor color, TSides sides,
                     TElFlatBorderType style);

// 7 by 4 pixels in the middle; nothing where the rectangle is too small. Disabled it is embossed.
void DrawArrow(TCanvas& canvas, TArrow direction, const TRect& rect, bool enabled, TColor color);

// --- Pictures --------------------------------------------------------------------------------------------------------

void DrawTransparentBitmapEx(TCanvas& canvas, const TBitmap& bitmap, int x, int y, const TRect& part,
                             TColor transparent);

// Blends a part of the source over `target`, stretched where the sizes differ: all of it with `alpha`, or each pixel
// with its own fourth byte. That counts in 256ths, so even 255 lets a trace of the canvas through.
void AlphaCopyRect(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part, int alpha,
                   bool constant_alpha);

// The same through the blue of a mask, white being solid. Less `opacity` than 255 also darkens the source.
void AlphaCopyRectMasked(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part,
                         const TBitmap& mask, int opacity);

bool IsOpaqueBitmap(const TBitmap& bitmap);  // no pixel says anything about its opacity

// The variable is empty before the bitmap ends.
inline void FreeAndNilBitmap(std::unique_ptr<TBitmap>& bitmap) { bitmap.reset(); }

// --- Components ------------------------------------------------------------------------------------------------------

// The nearest form among the component and its owners, else the last owner. Raises EInvalidOperation when that is no
// windowed control.
TWinControl* GetOwnerFormOrFrame(TComponent* component);

std::u16string GetHintPart(std::u16string_view hint);  // before the first "|"

}  // namespace themed
