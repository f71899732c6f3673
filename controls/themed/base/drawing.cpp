/*
 * Draws the suite's colours, gradients, borders, arrows and bitmaps on a TCanvas, and finds a
 * component's form and the short part of a hint. Colour changes split a colour into its channels
 * or go through hue, lightness and saturation and back. Most borders are rings one pixel wide:
 * DrawEdgeLines paints one and answers the rectangle inside it, which is where the next ring goes.
 * The bitmap functions with opacity first prepare a 32-bit part with WithOpacity and then let
 * DrawMixed blend it with a formula of their own.
 */
#include "controls/themed/base/drawing.h"

#include <utility>

#include "controls/themed/base/system_tools.h"
#include "platform/graphics/mixing.h"
#include "platform/ui/form.h"

namespace themed {

// --- Colours ---------------------------------------------------------------------------------------------------------

int GetRValue(TColor color) { return ColorToRGB(color) & 255; }
int GetGValue(TColor color) { return ColorToRGB(color) >> 8 & 255; }
int GetBValue(TColor color) { return ColorToRGB(color) >> 16 & 255; }

namespace {

// Hue, lightness and saturation all run to 252, which six divides evenly: each sixth of the colour
// circle has 42 steps, with red at 0, green at 84 and blue at 168.
constexpr int HLSMax = 252;

template <class F>
TColor EachChannel(TColor color, F change) {
  return MakeRGB(change(GetRValue(color)), change(GetGValue(color)), change(GetBValue(color)));
}

// Corrects by one turn only, which is enough for sums and differences of a hue and 84. 252 itself
// stays and gives the same channel value as 0.
int WrapHue(int hue) { return hue < 0 ? hue + HLSMax : hue > HLSMax ? hue - HLSMax : hue; }

// The value of one channel around the circle: it rises from `low` to `high` over the first 42
// steps, stays there up to 126, falls until 168 and is `low` for the rest. The 21 is half the
// divisor, for rounding.
int HueToValue(int low, int high, int hue) {
  hue = WrapHue(hue);
  if (hue < 42) return low + ((high - low) * hue + 21) / 42;
  if (hue < 126) return high;
  return hue < 168 ? low + ((high - low) * (168 - hue) + 21) / 42 : low;
}

}  // namespace

// Moves each channel by that percentage of its distance to 255: a value of 100 lightened by 20
// gains 31 and becomes 131.
TColor LightenColor(TColor color, int percent) {
  return EachChannel(color, [&](int value) { return value + MulDiv(255 - value, percent, 100); });
}

// Here `percent` is what remains, not what is taken away: 200 with 80 becomes 160, 100 changes
// nothing and 0 gives black.
TColor DarkenColor(TColor color, int percent) {
  return EachChannel(color, [&](int value) { return std::max(MulDiv(value, percent, 100), 0); });
}

THLS ColorToHLS(TColor color) {
  const int red = GetRValue(color), green = GetGValue(color), blue = GetBValue(color);
  const int most = std::max({red, green, blue}), least = std::min({red, green, blue});
  const int sum = most + least, spread = most - least, lightness = (sum * HLSMax + 255) / 510;
  // A grey has no hue, and the divisions by `spread` below need it to be other than 0. HLSToColor
  // ignores the 168 as long as the saturation is 0.
  if (spread == 0) return {168, lightness, 0};
  // The greatest spread that this lightness allows. As the channels differ, the sum is neither 0
  // nor 510, and the range is at least 1.
  const int range = lightness <= HLSMax / 2 ? sum : 510 - sum;
  // How far a channel lies below the strongest one, from 0 to 42. Pure red lacks 42 of both
  // others, so they cancel out and its hue is 0. With more blue than green the difference is
  // negative, and WrapHue brings it round to the end of the circle.
  const auto lack = [&](int value) { return ((most - value) * 42 + spread / 2) / spread; };
  const int hue = red == most     ? lack(blue) - lack(green)
                  : green == most ? 84 + lack(red) - lack(blue)
                                  : 168 + lack(green) - lack(red);
  return {WrapHue(hue), lightness, (spread * HLSMax + range / 2) / range};
}

TColor HLSToColor(THLS color) {
  const auto [hue, lightness, saturation] = color;
  if (saturation == 0) return MakeRGB(lightness * 255 / HLSMax, lightness * 255 / HLSMax, lightness * 255 / HLSMax);
  // `high` and `low` lie equally far from the lightness. Pure red, {0, 126, 252}, gives 252 and 0,
  // and the hues 84, 0 and -84 then turn into 255, 0 and 0.
  const int high = lightness <= HLSMax / 2 ? (lightness * (HLSMax + saturation) + 126) / HLSMax
                                           : lightness + saturation - (lightness * saturation + 126) / HLSMax;
  const int low = 2 * lightness - high;
  const auto channel = [&](int at) { return std::clamp((HueToValue(low, high, at) * 255 + 126) / HLSMax, 0, 255); };
  return RGB(channel(hue + 84), channel(hue), channel(hue - 84));
}

// --- Fills -----------------------------------------------------------------------------------------------------------

void FillSolidRect(TCanvas& canvas, const TRect& rect, TColor color) {
  FillSolidRectXY(canvas, rect.Left, rect.Top, rect.Width(), rect.Height(), color);
}

void FillSolidRectXY(TCanvas& canvas, int x, int y, int width, int height, TColor color) {
  // A negative size reaches to the left or upwards: x = 10 with a width of -4 covers 6 to 10.
  canvas.FillRect(TRect::Of(std::min(x, x + width), std::min(y, y + height), std::abs(width), std::abs(height)), color);
}

void GradientFillRect(TCanvas& canvas, const TRect& rect, TColor start, TColor end, int steps, bool vertical) {
  // Compared as RGB, so two different names for one colour count as equal.
  if (ColorToRGB(start) == ColorToRGB(end)) return canvas.FillRect(rect, start);
  if (IsWin98OrLater || IsWin2000OrLater) return canvas.GradientRect(rect, start, end, vertical);
  GradientFillClipped(canvas, rect, rect, {}, start, end, steps, vertical);
}

namespace {

TColor BandColor(TColor start, TColor end, int band, int count) {
  const auto channel = [&](int (*of)(TColor)) {
    // Divided by the gaps between bands, so the first band has exactly the start colour and the
    // last the end colour: from 0 to 200 in five bands, band 1 has 50. A single band has no gap
    // and takes the start colour.
    return of(start) + (count > 1 ? MulDiv(band, of(end) - of(start), count - 1) : 0);
  };
  return MakeRGB(channel(GetRValue), channel(GetGValue), channel(GetBValue));
}

// The last band that begins at or before a pixel. A file may ask for far more bands than there are pixels.
int BandAt(int pixel, int extent, int count) {
  // Turns round the rounding of MulDiv, by which band b begins at b * extent / count to the
  // nearest pixel. For 10 pixels and 4 bands the beginnings are 0, 3, 5 and 8: pixel 2 gives 9 /
  // 10 = 0, pixel 3 gives 13 / 10 = 1. The 64 bits keep the product from overflowing.
  return static_cast<int>(((pixel + std::int64_t{1}) * count - count / 2 - 1) / extent);
}

}  // namespace

void GradientFillClipped(TCanvas& canvas, const TRect& clip, const TRect& area, TPoint offset, TColor start, TColor end,
                         int steps, bool vertical) {
  if (start == end) return canvas.FillRect(area, start);
  const int extent = vertical ? area.Height() : area.Width();
  for (int to = 0; steps > 0 && to < extent;) {
    // `to` is where the next band begins. BandAt picks the last band that begins by this pixel, so
    // the one after it begins further on and the loop advances every time. With more bands than
    // pixels, those that would have no width are skipped.
    const int band = BandAt(to, extent, steps), from = std::exchange(to, MulDiv(band + 1, extent, steps));
    const TRect place = vertical ? TRect{area.Left, area.Top + from, area.Right, area.Top + to}
                                 : TRect{area.Left + from, area.Top, area.Left + to, area.Bottom};
    // The offset is taken off before the clip is applied, so `clip` is in the coordinates of the
    // canvas and `area` is not.
    canvas.FillRect(place.Moved(-offset.X, -offset.Y) * clip, BandColor(start, end, band, steps));
  }
}

// --- Frames ----------------------------------------------------------------------------------------------------------

TRect DrawEdgeLines(TCanvas& canvas, const TRect& r, TColor top_left, TColor bottom_right, TSides sides) {
  // Right and bottom are painted after left and top, so the two corners that both pairs share, top
  // right and bottom left, get the second colour.
  if (sides.Has(siLeft)) canvas.FillRect({r.Left, r.Top, r.Left + 1, r.Bottom}, top_left);
  if (sides.Has(siTop)) canvas.FillRect({r.Left, r.Top, r.Right, r.Top + 1}, top_left);
  if (sides.Has(siRight)) canvas.FillRect({r.Right - 1, r.Top, r.Right, r.Bottom}, bottom_right);
  if (sides.Has(siBottom)) canvas.FillRect({r.Left, r.Bottom - 1, r.Right, r.Bottom}, bottom_right);
  // Only a side that was drawn takes a pixel away; Has counts as 0 or 1 here.
  return {r.Left + sides.Has(siLeft), r.Top + sides.Has(siTop), r.Right - sides.Has(siRight),
          r.Bottom - sides.Has(siBottom)};
}

void Draw3DLines(TCanvas& canvas, int x, int y, int width, int height, TColor top_left, TColor bottom_right,
                 TSides sides) {
  DrawEdgeLines(canvas, TRect::Of(x, y, width, height), top_left, bottom_right, sides);
}

namespace {

// The bits of the four sides stand in the order of TSide.
TSides SidesOf(unsigned flags) { return TSides::FromBits(flags & BF_RECT); }

// The two colours of a ring: for its left and top, and for its right and bottom.
struct TRing {
  TColor Lit, Shaded;
};

// Going up it stands for a left side, going down for a right one. Answers the rectangle less that side's rings.
TRect DrawDiagonal(TCanvas& canvas, TRect rect, TSides sides, std::span<const TRing> rings, bool fill) {
  // Top with right, or bottom with left, gives a line that climbs from the lower left to the upper
  // right; the other two pairs give one that falls.
  const bool up = sides.Has(siTop), rises = up == sides.Has(siRight);
  const int inwards = up ? 1 : -1, count = static_cast<int>(rings.size());
  TCanvas inside(canvas, rect);
  const int width = rect.Width(), height = rect.Height();
  for (int y = 0; y < height; ++y) {
    // Each row gets its share of the width: 9 wide and 3 high makes pieces of 3 pixels. Where the
    // rectangle is higher than wide a share can be empty, and the next line makes it at least one
    // pixel, so that the line has no holes.
    const int step = rises ? height - 1 - y : y, left = static_cast<int>(std::int64_t{step} * width / height);
    const int right = std::max(left + 1, static_cast<int>(std::int64_t{step + 1} * width / height));
    const TRect piece{left, y, right, y + 1};
    // The face colour fills only the inner side of the line, right of it or left of it, and goes
    // down first because the rings are painted over it.
    if (fill) inside.FillRect({up ? left : 0, y, up ? width : right, y + 1}, clBtnFace);
    for (int i = 0; i < count; ++i)
      inside.FillRect(piece.Moved(i * inwards * piece.Width(), 0), up ? rings[i].Lit : rings[i].Shaded);
  }
  (up ? rect.Left : rect.Right) += inwards * count;
  return rect;
}

// The lines that some borders lay in and around their edge. `r` is what the edge has left inside.
void DrawBorderLines(TCanvas& canvas, const TRect& r, TSides sides, TElFlatBorderType style) {
  const auto [L, T, R, B] = r;
  const auto line = [&](TSide side, const TRect& rect, TColor color) {
    if (sides.Has(side)) canvas.FillRect(rect, color);
  };
  // `short_by` ends the left and top lines one pixel early. It shows only where the bottom or
  // right side is not drawn, as those lines otherwise cover the corner.
  const auto inner_ring = [&](int short_by) {
    line(siLeft, {r.Left, r.Top, r.Left + 1, r.Bottom - short_by}, clBtnFace);
    line(siTop, {r.Left, r.Top, r.Right - short_by, r.Top + 1}, clBtnFace);
    line(siRight, {r.Right - 1, r.Top, r.Right, r.Bottom}, clBtnFace);
    line(siBottom, {r.Left, r.Bottom - 1, r.Right, r.Bottom}, clBtnFace);
  };
  // Paints over the pixel just outside `r`, where DrawEdgeEx has put its innermost ring.
  const auto beyond = [&](TColor color) {
    line(siRight, {r.Right, r.Top - 1, r.Right + 1, r.Bottom + 1}, color);
    line(siBottom, {r.Left - 1, r.Bottom, r.Right + 1, r.Bottom + 1}, color);
  };
  const TRect far_right{R + 1, T - 2, R + 2, B + 2}, far_bottom{L - 2, B + 1, R + 2, B + 2};
  switch (style) {
    case fbtSunkenInner: return inner_ring(0), beyond(clBtnFace);
    case fbtSunkenOuter: return inner_ring(1), beyond(clWindow);
    case fbtRaisedInner: return inner_ring(0);
    case fbtRaisedOuter: return inner_ring(0), beyond(clBtnShadow);
    case fbtBumpShadowed:
    case fbtBumpFramed: {
      const TColor light = style == fbtBumpFramed ? clWindow : clNone;
      line(siLeft, {L - 1, T - 1, L, B}, clBtnShadow), line(siLeft, {L - 2, T - 2, L - 1, B + 1}, light);
      line(siTop, {L, T - 1, R, T}, clBtnShadow), line(siTop, {L - 2, T - 2, R + 1, T - 1}, light);
      line(siRight, far_right, clBtnShadow), line(siRight, {R, T - 2, R + 1, B + 1}, light);
      return line(siBottom, far_bottom, clBtnShadow), line(siBottom, {L - 2, B, R + 1, B + 1}, light);
    }
    case fbtEtched: return line(siTop, {L - sides.Has(siLeft), T - 1, R, T}, clBtnFace);
    case fbtBump:
      line(siLeft, {L - 1, T, L, B}, clBtnFace), line(siTop, {L - 2, T - 1, R + 1, T}, clBtnFace);
      return line(siRight, far_right, clBtnShadow), line(siBottom, far_bottom, clBtnShadow);
    default: return;
  }
}

}  // namespace

void DrawEdgeEx(TCanvas& canvas, TRect& rect, unsigned edge, unsigned flags) {
  TColor light = clBtnFace, dark = cl3DDkShadow, highlight = clBtnHighlight, shadow = clBtnShadow;
  // Both flags leave two plain colours: a raised outer and a sunken inner ring get the dark one,
  // the other two kinds the face colour. BF_MONO wins when both are set.
  if (flags & (BF_MONO | BF_FLAT)) {
    light = dark = flags & BF_MONO ? cl3DDkShadow : clBtnShadow;
    highlight = shadow = clBtnFace;
  }
  const TSides sides = SidesOf(flags);
  std::vector<TRing> rings;
  // The outer ring must enter the list first, as each ring is drawn inside the one before. If both
  // bits of a pair are set, sunken wins.
  if (edge & (BDR_SUNKENOUTER | BDR_RAISEDOUTER))
    rings.push_back(edge & BDR_SUNKENOUTER ? TRing{shadow, highlight} : TRing{light, dark});
  if (edge & (BDR_SUNKENINNER | BDR_RAISEDINNER))
    rings.push_back(edge & BDR_SUNKENINNER ? TRing{dark, light} : TRing{highlight, shadow});
  TRect inside = rect;
  if (flags & BF_DIAGONAL) {
    inside = DrawDiagonal(canvas, rect, sides, rings, flags & BF_MIDDLE);
  } else {
    for (const TRing& ring : rings) inside = DrawEdgeLines(canvas, inside, ring.Lit, ring.Shaded, sides);
    if (flags & BF_MIDDLE) canvas.FillRect(inside, clBtnFace);
  }
  // Without BF_ADJUST the caller's rectangle stays as it was.
  if (flags & BF_ADJUST) rect = inside;
}

TBevelShades ShadesOf(TColor color) {
  const THLS base = ColorToHLS(color);
  // Black takes the system's shades because every fraction of a lightness of 0 is 0, which would
  // make all of them alike.
  if (color == clBtnFace || base.Lightness == 0) return {clBtnHighlight, cl3DDkShadow, color, clBtnShadow};
  // A lightness of 120 becomes 160 for the light edge, and 60 and 80 for the two dark ones. From
  // 180 upwards the light edge stays at 239.
  const auto shade = [&](int change) {
    return HLSToColor({base.Hue, std::min(239, base.Lightness + change), base.Saturation});
  };
  return {shade(base.Lightness / 3), shade(-base.Lightness / 2), color, shade(-base.Lightness / 3)};
}

void DrawBevel(TCanvas& canvas, const TRect& rect, bool strong, bool down, const TBevelShades& shades, bool single,
               TSides sides) {
  const TRect inside = down
                           ? DrawEdgeLines(canvas, rect, shades.Shadow, shades.Highlight, sides)
                           : DrawEdgeLines(canvas, rect, shades.Highlight, strong ? shades.Dark : shades.Shadow, sides);
  if (single) return;
  // `strong` matters only for a raised bevel, which then gets a dark outer and a shadowed inner
  // edge at the right and bottom. A sunken one looks the same either way.
  DrawEdgeLines(canvas, inside, down ? shades.Dark : shades.Face, strong && !down ? shades.Shadow : shades.Face, sides);
}

void DrawBevel(TCanvas& canvas, const TRect& rect, bool strong, bool down, TColor color, bool single, TSides sides) {
  DrawBevel(canvas, rect, strong, down, ShadesOf(color), single, sides);
}

void DrawFlatFrame(TCanvas& canvas, const TRect& rect, TColor color, bool focused, TSides sides) {
  const TRect inside = DrawEdgeLines(canvas, rect, clBtnShadow, clBtnHighlight, sides);
  // The inner ring is painted without focus too, so the frame keeps its width of two pixels when
  // the focus comes and goes.
  DrawEdgeLines(canvas, inside, focused ? clBtnText : color, focused ? cl3DLight : color, sides);
}

void DrawFlatFrameAll(TCanvas& canvas, const TRect& rect, TColor color, bool focused) {
  DrawFlatFrame(canvas, rect, color, focused, AllSides);
}

void DrawBorderStyle(TCanvas& canvas, const TRect& rect, TColor outer, TColor color, TSides sides,
                     TElFlatBorderType style) {
  if (style == fbtFlat) return DrawFlatFrame(canvas, rect, color, false, sides);
  if (style <= fbtBump) {
    // The style itself is the index, so the entries must follow the order of TElFlatBorderType up
    // to fbtBump.
    constexpr unsigned edges[] = {0, 10, 8, 2, 5, 4, 1, 9, 9, 6, 9};
    TRect inside = rect;
    // BF_ADJUST is needed: the lines that follow are placed by what the edge has left inside, not
    // by the outer rectangle.
    DrawEdgeEx(canvas, inside, edges[style], sides.Bits() | BF_ADJUST);
    if (style == fbtRaised) return DrawFlatFrame(canvas, inside, color, false, sides);
    return DrawBorderLines(canvas, inside, sides, style);
  }
  const TColor first = style == fbtTwoColors ? outer : style == fbtLine ? clWindowFrame : color;
  DrawEdgeLines(canvas, DrawEdgeLines(canvas, rect, first, first, sides), color, color, sides);
  // Painted last, over the bottom of the outer ring, and only if the caller asked for that side.
  if (style == fbtUnderline) DrawEdgeLines(canvas, rect, clWindowFrame, clWindowFrame, sides * TSides{siBottom});
}

void DrawArrow(TCanvas& canvas, TArrow direction, const TRect& rect, bool enabled, TColor color) {
  const bool upright = direction == arUp || direction == arDown;
  const int width = upright ? 7 : 4, height = upright ? 4 : 7;
  // One pixel too few is still accepted: an upright arrow of 7 by 4 is drawn from 6 by 3 upwards.
  if (rect.Width() < width - 1 || rect.Height() < height - 1) return;
  const TPoint corner = CenterRect(width, rect.Width(), height, rect.Height()).TopLeft() + rect.TopLeft();
  const auto draw = [&](TPoint at, TColor ink) {
    for (int i = 0; i < 4; ++i) {
      // The arrow is four lines of 7, 5, 3 and 1 pixels. Down and right begin with the longest, up
      // and left with the shortest.
      const int inset = direction == arDown || direction == arRight ? i : 3 - i, length = 7 - 2 * inset;
      canvas.FillRect((upright ? TRect::Of(inset, i, length, 1) : TRect::Of(i, inset, 1, length)).Moved(at), ink);
    }
  };
  // The light copy goes first, so that the grey arrow lies over it and leaves only its lower right
  // rim visible.
  if (!enabled) draw(corner + TPoint{1, 1}, clBtnHighlight);
  draw(corner, enabled ? color : clBtnShadow);
}

// --- Pictures --------------------------------------------------------------------------------------------------------

namespace {

// A part of the source in 32 bits, every pixel changed by `change(x, y, blue-green-red-opacity)`.
template <class F>
TBitmap WithOpacity(const TBitmap& source, const TRect& part, F change) {
  TBitmap soft = source.Part(part);
  soft.SetTransparentColor(clNone);
  soft.SetPixelFormat(pf32bit);
  for (int y = 0; y < soft.Height(); ++y) {
    const std::span<std::uint8_t> row = soft.ScanLine(y);
    // `x` and `y` count from the corner of the part, not of the source.
    for (int x = 0; x < soft.Width(); ++x) change(x, y, row.subspan(4 * static_cast<std::size_t>(x), 4));
  }
  soft.SetHasAlpha(true);
  return soft;
}

}  // namespace

void DrawTransparentBitmapEx(TCanvas& canvas, const TBitmap& bitmap, int x, int y, const TRect& part,
                             TColor transparent) {
  TBitmap keyed = bitmap.Part(part);
  keyed.SetTransparentColor(transparent);
  canvas.Draw(x, y, keyed);
}

void AlphaCopyRect(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part, int alpha,
                   bool constant_alpha) {
  const TBitmap soft = WithOpacity(source, part, [&](int, int, std::span<std::uint8_t> pixel) {
    // Without `constant_alpha` the pixels keep the opacity they have, and `alpha` is not used.
    if (constant_alpha) pixel[3] = static_cast<std::uint8_t>(alpha);
  });
  DrawMixed(canvas, target, soft, [](int over, int under, int a) { return (over * a + under * (256 - a)) >> 8; });
}

void AlphaCopyRectMasked(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part,
                         const TBitmap& mask, int opacity) {
  // From 1 to 256, so that the shift by 8 leaves a channel unchanged at 255 and makes it 0 at 0.
  // An opacity of 127 gives 128, which halves 200 to 100.
  const int weight = (opacity & 255) + 1;
  const TBitmap soft = WithOpacity(source, part, [&](int x, int y, std::span<std::uint8_t> pixel) {
    // The mask is read at the same places as the source, so it must be laid out like the whole
    // source and not like the part.
    const TColor through = mask.Pixel(part.Left + x, part.Top + y);
    pixel[3] = static_cast<std::uint8_t>(through == clNone ? 0 : GetBValue(through));
    for (std::uint8_t& channel : pixel) channel = static_cast<std::uint8_t>(channel * weight >> 8);
  });
  DrawMixed(canvas, target, soft, [](int over, int under, int a) { return (over * a + under * (255 - a)) / 255; });
}

bool IsOpaqueBitmap(const TBitmap& bitmap) {
  if (bitmap.PixelFormat() != pf32bit) return true;
  bool all_solid = !bitmap.HasAlpha();  // the layer fills the unused fourth bytes with 255
  bool all_zero = true;
  for (int y = 0; y < bitmap.Height(); ++y) {
    const std::span<const std::uint8_t> row = bitmap.ScanLine(y);
    for (std::size_t i = 3; i < row.size(); i += 4) all_zero &= row[i] == 0, all_solid &= row[i] == 255;
  }
  // Fourth bytes that are all 0 count as unused, not as an invisible picture. A mixture of values
  // means real opacity, and so does 255 throughout if the bitmap says that it has alpha.
  return all_zero || all_solid;
}

// --- Components ------------------------------------------------------------------------------------------------------

TWinControl* GetOwnerFormOrFrame(TComponent* component) {
  if (TCustomForm* form = GetOwnerForm(component)) return form;
  while (component && component->Owner()) component = component->Owner();
  auto* control = dynamic_cast<TWinControl*>(component);
  // Null passes and is answered as null; only a topmost owner that is no TWinControl raises.
  if (component && !control) throw EInvalidOperation("Invalid class typecast");
  return control;
}

// "Save|Saves the file" gives "Save". Without a bar find answers npos, and the whole hint is
// taken.
std::u16string GetHintPart(std::u16string_view hint) { return std::u16string(hint.substr(0, hint.find(u'|'))); }

}  // namespace themed
