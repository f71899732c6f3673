/*
 * Paints the pieces a menu is made of: tiled and checkered grounds, shadowed text, turned bitmaps,
 * check and bullet signs, and the whole content of an item. DrawItemContent brings most of these
 * together, working inwards from both ends of the item's rectangle. TGlyph supplies pictures from
 * a strip of cells and keeps one finished image for each state until the strip or its division
 * changes.
 */
#include "controls/chrome/menu_drawing.h"

void TileBitmap(TCanvas& canvas, const TRect& rect, const TBitmap& bitmap) {
  // An empty bitmap has no size to step by, so the loops below would never end.
  if (bitmap.Empty()) return;
  TCanvas part(canvas, rect);
  for (int y = 0; y < rect.Height(); y += bitmap.Height())
    for (int x = 0; x < rect.Width(); x += bitmap.Width()) part.Draw(x, y, bitmap);
}

void FillCheckerPattern(TCanvas& canvas, const TRect& rect) {
  TBitmap pattern(8, 8);
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x) pattern.SetPixel(x, y, ColorToRGB((x + y) % 2 ? clBtnFace : clBtnHighlight));
  // The brush is put back before returning because it points to the local pattern, which is gone
  // afterwards.
  const TBrush before = canvas.Brush;
  canvas.Brush.Style = bsPattern;
  canvas.Brush.Pattern = &pattern;
  canvas.FillRect(rect);
  canvas.Brush = before;
}

// System colours are resolved to real ones first, and the mask keeps the result to 24 bits:
// 0x0000FF becomes 0xFFFF00.
TColor InvertColor(TColor color) { return static_cast<TColor>(~ColorToRGB(color) & 0xFFFFFF); }

// Each round makes one quarter turn, so 0 turns once and -1 returns an unchanged copy.
TBitmap RotateBitmap(const TBitmap& bitmap, int count) {
  TBitmap from(bitmap);
  for (; count >= 0; --count) {
    TBitmap to = TBitmap::Clear(from.Height(), from.Width());
    TBitmap wide(from);
    // The copy below moves four bytes per pixel, so a bitmap without alpha is first drawn onto a
    // clear one that has it.
    if (!wide.HasAlpha()) {
      TBitmap solid = TBitmap::Clear(from.Width(), from.Height());
      solid.Canvas()->Draw(0, 0, from);
      wide = solid;
    }
    for (int y = 0; y < wide.Height(); ++y) {
      const auto row = std::as_const(wide).ScanLine(y);
      // Row y becomes a column counted from the right: at height 10 the pixel (0, 0) goes to (9,
      // 0), which makes the turn clockwise.
      for (int x = 0; x < wide.Width(); ++x)
        std::copy_n(row.begin() + 4 * x, 4, to.ScanLine(x).begin() + 4 * (wide.Height() - 1 - y));
    }
    from = to;
  }
  return from;
}

void DrawShadowText(TCanvas& canvas, std::string_view text, const TRect& rect, TTextFlags flags, int direction,
                    int offset, TColor shadow) {
  // Both tables are indexed by the direction, of which only the lowest two bits count. With
  // direction 2 and offset 1 the text stays and the shadow falls one pixel right and down. The
  // shadow is drawn first so that the text covers it.
  const TPoint text_moves[] = {{offset, offset}, {offset, 0}, {0, 0}, {0, offset}};
  const TPoint shadow_moves[] = {{0, 0}, {0, offset}, {offset, offset}, {offset, 0}};
  const TColor color = canvas.Font.Color();
  canvas.Font.SetColor(shadow);
  DrawText(canvas, text, rect.Moved(shadow_moves[direction & 3]), flags);
  canvas.Font.SetColor(color);
  DrawText(canvas, text, rect.Moved(text_moves[direction & 3]), flags);
}

// --- Pictures of items -------------------------------------------------------------------------------------------

TGlyph::TGlyph() { bitmap_.OnChange = {this, &TGlyph::BitmapChanged}; }

// A strip of 32 by 16 counts as two cells. One of 80 by 16 would be five, more than allowed, and
// is taken as a single wide picture. If the width is no multiple of the height, the count stays as
// it was.
void TGlyph::BitmapChanged(TObject*) {
  if (const int height = bitmap_.Height(); height > 0 && bitmap_.Width() % height == 0) {
    num_glyphs_ = bitmap_.Width() / height;
    if (num_glyphs_ > 4) num_glyphs_ = 1;
  }
  Changed();
}

// The count must stay at least 1, since the width of a cell is found by dividing by it.
void TGlyph::SetNumGlyphs(int count) {
  if (count < 1 || count == num_glyphs_) return;
  num_glyphs_ = std::min(count, 4);
  Changed();
}

void TGlyph::Changed() {
  // The images go before the handler is called, so that one asking for a picture there gets a new
  // one.
  for (TBitmap& image : images_) image.Release();
  OnChange(nullptr);
}

namespace {

// White and grey of a disabled cell are light and shadow, whatever colours the program has.
TBitmap WithSystemColors(const TBitmap& cell) {
  TBitmap result(cell);
  for (int y = 0; y < cell.Height(); ++y)
    for (int x = 0; x < cell.Width(); ++x) {
      // Pixels that are even partly see-through keep their colour. The tests read the source cell,
      // not the result, so a pixel already replaced is not replaced a second time.
      if (cell.Opacity(x, y) < 255) continue;
      if (cell.Pixel(x, y) == clWhite) result.SetPixel(x, y, ColorToRGB(clBtnHighlight));
      if (cell.Pixel(x, y) == clGray) result.SetPixel(x, y, ColorToRGB(clBtnShadow));
    }
  return result;
}

}  // namespace

// An empty slot means the image isn't made yet; an empty glyph returns its empty slot. The
// reference is to that slot, whose content is released at the next change.
const TBitmap& TGlyph::Image(bool enabled) {
  TBitmap& image = images_[enabled];
  if (!image.Empty() || Empty()) return image;
  TBitmap strip(bitmap_);
  if (!strip.HasAlpha() && strip.TransparentColor() == clNone) strip.SetTransparentColor(clDefault);
  // With two cells in a strip of 32 by 16, the disabled picture is cut from x 16. With one cell it
  // is derived from the enabled picture.
  const bool own = !enabled && num_glyphs_ > 1;
  image = strip.Part(TRect::Of(own ? Width() : 0, 0, Width(), Height()));
  if (own)
    image = WithSystemColors(image);
  else if (!enabled)
    image = image.Disabled();
  return image;
}

// --- Items -------------------------------------------------------------------------------------------------------

namespace {

constexpr int ArrowWidth = 16;

// Signs are the same from both sides.
void DrawSign(TCanvas& canvas, TMenuSign sign, TRect place, TColor color) {
  // The place is worked out while mirroring is still on, then mirroring is turned off for the
  // strokes. The sign so lands on the correct side without being flipped itself.
  place = canvas.Placed(place);
  const bool mirrored = canvas.Mirrored();
  canvas.SetMirrored(false);
  const int x = place.Left + 7, y = place.Top + 8;
  if (sign == msBullet) {
    canvas.Pen.Style = psClear;
    canvas.Brush = {color};
    canvas.Ellipse(TRect::Of(x - 3, y - 3, 7, 7));
  } else {
    // In a place at (0, 0) the short stroke runs from (3, 8) to (6, 12) and the long one from (6,
    // 11) to (12, 4).
    canvas.Pen = {color, 2};
    canvas.Line(x - 4, y, x - 1, y + 4);
    canvas.Line(x - 1, y + 3, x + 5, y - 4);
  }
  canvas.Pen = {};
  canvas.SetMirrored(mirrored);
}

}  // namespace

void DrawDropLine(TCanvas& canvas, const TRect& rect, bool bottom) {
  // The mark stays inside the rectangle: with a bottom of 20 the line covers rows 17 and 18 and
  // its end pieces rows 15 to 19.
  const int line = bottom ? rect.Bottom - 3 : rect.Top + 1, ends = bottom ? rect.Bottom - 5 : rect.Top;
  canvas.FillRect({rect.Left, line, rect.Right, line + 2}, clMenuText);
  for (int x : {rect.Left, rect.Right - 2}) canvas.FillRect(TRect::Of(x, ends, 2, 5), clMenuText);
}

void DrawItemContent(TCanvas& canvas, const TItemContent& content) {
  const TColor color = canvas.Font.Color();
  TRect rest{content.Rect.Left + content.Margin, content.Rect.Top, content.Rect.Right - content.Margin,
             content.Rect.Bottom};
  if (content.PictureWidth > 0) {
    const bool sign = content.Picture.Empty();
    const int width = sign ? 16 : content.Picture.Width(), height = sign ? 16 : content.Picture.Height();
    // A picture of 16 in a column of 20 gets 2 pixels on either side.
    const TRect place = TRect::Of(rest.Left + (content.PictureWidth - width) / 2,
                                  rest.Top + (rest.Height() - height) / 2, width, height);
    // With neither picture nor sign nothing is drawn, but the column still takes its room, so
    // captions stay in line.
    if (!sign || content.Sign != msNone) {
      if (content.Checker) FillCheckerPattern(canvas, place);
      if (sign)
        DrawSign(canvas, content.Sign, place, content.SignColor == clNone ? color : content.SignColor);
      else
        canvas.Draw(place.Left, place.Top, content.Picture);
      // The frame lies one pixel outside the picture and covers none of it.
      DrawEdge(canvas, place.Shrunk(-1), content.Frame);
    }
    // From a left edge of 0 with margin 4, column 20 and spacing 8, the caption starts at 32.
    rest.Left += content.PictureWidth + content.Spacing;
  }

  auto write = [&](const std::string& text, const TRect& rect, TTextFlags flags) {
    // Disabled text gets a highlight one pixel right and down; its own colour is still the canvas
    // font's.
    if (content.Enabled)
      DrawText(canvas, text, rect, flags);
    else
      DrawShadowText(canvas, text, rect, flags, 2, 1, clBtnHighlight);
  };
  write(content.Caption, rest, {tfSingleLine, tfVCenter});
  rest.Right -= ArrowWidth;  // kept free in all items, so that the short cuts line up
  // An ampersand in a short cut is a key to show, not the mark of an underlined letter.
  if (!content.ShortCut.empty()) write(content.ShortCut, rest, {tfSingleLine, tfVCenter, tfRight, tfNoPrefix});
  if (!content.Arrow) return;
  // In an item 200 wide with margin 4 the arrow has 180 to 196, and short cuts end at 180.
  const TRect place{rest.Right, rest.Top, rest.Right + ArrowWidth, rest.Bottom};
  const TBitmap& picture = content.ArrowPicture;
  if (picture.Empty())
    DrawArrow(canvas, place, arRight, color);
  else
    canvas.Draw(place.Right - picture.Width(), (place.Top + place.Bottom - picture.Height()) / 2, picture);
}
