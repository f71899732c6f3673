/*
 * Paints the background, edge, icon and text of one theme part from the properties of its section.
 * DrawThemeBackground sends the rectangle to a fill or to a picture and then lays a glyph over it.
 * A fill ends in a solid shape or a gradient. A picture is chosen for the rectangle, cut to the
 * frame of the state, and drawn stretched, tiled or at its own size. Defaults for absent
 * properties are given where each one is read, so no drawing step relies on an earlier one having
 * filled them in.
 */
#include "controls/themed/styles/style_part.h"

#include <limits>

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/wide_text.h"
#include "controls/themed/styles/blitting.h"
#include "platform/graphics/image_list.h"

using namespace themed;

namespace {

// `side` is 0 for the beginning, 1 for the middle, 2 for the end.
int Aligned(int start, int room, int size, int side) { return size < room ? start + (room - size) * side / 2 : start; }

}  // namespace

void TWindowsXPThemePart::DrawThemeBackground(TCanvas& canvas, int state, const TRect& rect, const TRect*) {
  const TBgType type = ValueOr(TMT_BGTYPE, TBgType::None);
  if (type == TBgType::BorderFill) DrawBorderFill(canvas, state, rect);
  if (type == TBgType::ImageFile) DrawImageBackground(canvas, state, rect);
  // The glyph comes last because it is painted on top of the background. It does not depend on
  // BgType, so a section with a glyph and no background still shows it.
  if (ValueOr(TMT_GLYPHTYPE, TGlyphType::None) == TGlyphType::ImageGlyph) DrawImageGlyph(canvas, state, rect);
}

void TWindowsXPThemePart::DrawThemeEdge(TCanvas& canvas, int, const TRect& rect, unsigned edge, unsigned flags,
                                        TRect* content) {
  TRect inside = rect;
  DrawEdgeEx(canvas, inside, edge, flags);
  // `&` binds tighter than `&&`, so this tests the pointer and then the flag. Without BF_ADJUST
  // the caller's `content` stays as it was.
  if (content && flags & BF_ADJUST) *content = inside;
}

void TWindowsXPThemePart::DrawThemeIcon(TCanvas& canvas, int, const TRect& rect, const TImageList& images, int index) {
  images.Draw(canvas, rect.Left, rect.Top, index);
}

void TWindowsXPThemePart::DrawThemeText(TCanvas& canvas, int, Text text, unsigned flags, unsigned, const TRect& rect) {
  if (text.empty()) return;
  // Without a TextColor the font is set to the colour it already has, so the caller's choice
  // stands.
  canvas.Font.SetColor(ValueOr(TMT_TEXTCOLOR, canvas.Font.Color()));
  TRect room = rect;
  ElDrawText(canvas, text, room, flags);
}

// --- Fills -----------------------------------------------------------------------------------------------------------

void TWindowsXPThemePart::DrawBorderFill(TCanvas& canvas, int state, const TRect& rect) {
  // A missing FillType means solid, while a type not listed below, such as radialgradient, paints
  // nothing.
  const TFillType type = ValueOr(TMT_FILLTYPE, TFillType::Solid);
  if (type == TFillType::Solid) DrawSolidFill(canvas, state, rect);
  if (type == TFillType::VertGradient) DrawGradient(canvas, state, true, rect);
  if (type == TFillType::HorzGradient) DrawGradient(canvas, state, false, rect);
}

void TWindowsXPThemePart::DrawSolidFill(TCanvas& whole, int, const TRect& rect) {
  if (rect.Empty()) return;
  TCanvas canvas(whole, rect);  // the caller keeps its pen and brush
  const TRect all{0, 0, rect.Width(), rect.Height()};
  // Half the shorter side, rounded up, already covers the shape: for 3 by 3 it is (3 + 1) / 2 = 2,
  // and a BorderSize of 2147483647 is cut to that. The return for an empty rectangle above keeps
  // this at 1 or more, which std::clamp needs for its bounds to be in order.
  const int width = ValueOr(TMT_BORDERSIZE, 1), thickest = (std::min(all.Right, all.Bottom) + 1) / 2;
  const TColor border = ValueOr(TMT_BORDERCOLOR, clNone);
  const TColor fill = ValueOr(TMT_BORDERONLY, false) ? clNone : ValueOr(TMT_FILLCOLOR, clNone);
  const bool has_pen = border != clNone && width != 0;
  // A negative width is raised to 1; only zero means no border. Without a pen of its own the shape
  // keeps the one the canvas has.
  if (has_pen) canvas.Pen = {border, std::clamp(width, 1, thickest)};
  canvas.Brush = {fill, fill == clNone ? bsClear : bsSolid};

  // With no BorderType the frame depends on the pen. FillRect is used when there is none, because
  // Rectangle would outline the area with the canvas's own pen.
  if (!IsDefined(TMT_BORDERTYPE)) return has_pen ? canvas.Rectangle(all) : canvas.FillRect(all);
  const TBorderType type = GetBorderType();
  // A roundrect that lacks either corner size falls through to the last branch and becomes a plain
  // rectangle.
  if (type == TBorderType::RoundRect && IsDefined(TMT_ROUNDCORNERWIDTH) && IsDefined(TMT_ROUNDCORNERHEIGHT))
    canvas.RoundRect(all, GetInt(TMT_ROUNDCORNERWIDTH), GetInt(TMT_ROUNDCORNERHEIGHT));
  else if (type == TBorderType::Ellipse)
    canvas.Ellipse(all);
  else if (type != TBorderType::None)
    canvas.Rectangle(all);
}

void TWindowsXPThemePart::DrawGradient(TCanvas& canvas, int, bool vertical, const TRect& rect) {
  if (!IsDefined(TMT_GRADIENTCOLOR1) || !IsDefined(TMT_GRADIENTCOLOR2)) return;
  // One colour step for each pixel along the gradient, unless two ratios say otherwise.
  int count = vertical ? rect.Height() : rect.Width();
  if (IsDefined(TMT_GRADIENTRATIO1) && IsDefined(TMT_GRADIENTRATIO2)) {
    // The subtraction is done in 64 bits, since -2147483647 and 2147483647 lie 4294967294 apart,
    // which no int holds. Ratios 9 and 7 give 2 steps; their order does not matter.
    const std::int64_t apart = std::abs(std::int64_t{GetInt(TMT_GRADIENTRATIO1)} - GetInt(TMT_GRADIENTRATIO2));
    count = static_cast<int>(std::min<std::int64_t>(apart, std::numeric_limits<int>::max()));
  }
  GradientFillClipped(canvas, rect, rect, {}, GetColor(TMT_GRADIENTCOLOR1), GetColor(TMT_GRADIENTCOLOR2), count,
                      vertical);
}

// --- Pictures --------------------------------------------------------------------------------------------------------

TRect TWindowsXPThemePart::FrameFor(const TThemeImage& image, int state) const {
  const int index = StateToImageIndex(state);
  // A state beyond the last frame shows the first one: with 4 frames, index 4 gives frame 0.
  // Callers return early when there are no frames, so frame 0 exists here.
  return image.Frames[index < image.Frames.Count ? index : 0];
}

TColor TWindowsXPThemePart::KeyColor(int switch_id) const {
  // An explicit TransparentColor wins even when the switch is false, and it serves background and
  // glyph alike. The switch alone makes fuchsia the key; clNone means no key.
  return ValueOr(TMT_TRANSPARENTCOLOR, ValueOr(switch_id, false) ? clFuchsia : clNone);
}

void TWindowsXPThemePart::DrawImageBackground(TCanvas& canvas, int state, const TRect& rect) {
  const TThemeImage* image = ImageFor(TMT_IMAGEFILE, rect);
  if (!image || image->Frames.Count == 0) return;
  const TRect frame = FrameFor(*image, state);
  const TColor transparent = KeyColor(TMT_TRANSPARENT);
  const TSizingType sizing = ValueOr(TMT_SIZINGTYPE, TSizingType::Stretch);
  // The three tests cover the sizing types that are painted; tilehorz, tilevert and tilecenter
  // match none and leave the canvas alone.
  if (sizing == TSizingType::Stretch) DrawStretched(canvas, rect, transparent, frame, *image);
  if (sizing == TSizingType::TrueSize) DrawTrueSize(canvas, rect, transparent, frame, *image);
  if (sizing == TSizingType::Tile) DrawTiled(canvas, rect, transparent, frame, *image);
}

void TWindowsXPThemePart::DrawImageGlyph(TCanvas& canvas, int state, const TRect& rect) {
  // A glyph with a file of its own is centred in the whole rectangle. One taken from the general
  // image list gets the room inside the content margins, and that smaller room also decides which
  // picture is chosen.
  const TRect room =
      IsDefined(TMT_GLYPHIMAGEFILE) ? rect : Inset(rect, ValueOr(TMT_CONTENTMARGINS, TThemeMargins{}), 1);
  const TThemeImage* image = ImageFor(TMT_GLYPHIMAGEFILE, room);
  if (!image || image->Frames.Count == 0) return;
  DrawTrueSize(canvas, room, KeyColor(TMT_GLYPHTRANSPARENT), FrameFor(*image, state), *image);
}

void TWindowsXPThemePart::DrawStretched(TCanvas& canvas, const TRect& rect, TColor transparent, const TRect& frame,
                                        const TThemeImage& image) {
  const TThemeMargins margins = ValueOr(TMT_SIZINGMARGINS, TThemeMargins{});
  const bool border_only = ValueOr(TMT_BORDERONLY, false);
  // A picture with its own alpha channel is blended by it, and the key colour is ignored.
  if (!image.Opaque) return AlphaBlendStretchBlit(canvas, rect, image.Bitmap, frame, margins, border_only);
  StretchBlitWithMargins(canvas, rect, image.Bitmap, frame, margins, transparent, border_only);
}

void TWindowsXPThemePart::DrawTiled(TCanvas& canvas, const TRect& rect, TColor transparent, const TRect& frame,
                                    const TThemeImage& image) {
  if (!image.Opaque) return;
  TileBlitWithMargins(canvas, rect, image.Bitmap, frame, ValueOr(TMT_SIZINGMARGINS, TThemeMargins{}), transparent,
                      ValueOr(TMT_BORDERONLY, false));
}

void TWindowsXPThemePart::DrawTrueSize(TCanvas& canvas, const TRect& rect, TColor transparent, const TRect& frame,
                                       const TThemeImage& image) {
  // The alignment enums count 0, 1, 2 as `side` does. A frame 2 wide in a room 5 wide starts at (5
  // - 2) * 1 / 2 = 1 when centred. A frame that does not fit starts at the left or top edge
  // whatever the alignment.
  const TPoint at{Aligned(rect.Left, rect.Width(), frame.Width(), int(ValueOr(TMT_HALIGN, THAlign::Center))),
                  Aligned(rect.Top, rect.Height(), frame.Height(), int(ValueOr(TMT_VALIGN, TVAlign::VCenter)))};
  if (!image.Opaque) return AlphaBlendBlit(canvas, at, image.Bitmap, frame);
  TransparentBlit(canvas, at, image.Bitmap, frame, transparent);
}
