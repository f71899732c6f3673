/*
 * Measures texts of several lines and fits, tiles and masks pictures, handing the real drawing to
 * the platform's canvas, image list and button routines. The size of a text is built up from the
 * lines that the splitter finds, and the centred place is the top left one, moved. Nothing here
 * keeps any state.
 */
#include "controls/graphic/base/drawing.h"

#include "controls/services/painting_routines.h"
#include "imaging/pixel_effects.h"

// --- Texts ----------------------------------------------------------------------------------------------------

std::vector<std::string_view> fcTextLines(std::string_view text) {
  // The views point into the caller's text and are good only as long as that text is.
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
    lines.push_back(text.substr(0, end));
    if (end == text.size()) return lines;
    // CR LF is one break, so "a\r\n\r\nb" gives "a", "" and "b".
    text.remove_prefix(end + (text.substr(end).starts_with("\r\n") ? 2 : 1));
    // The loop ends on an empty rest, so the line behind a final break has to be added here: "a\n"
    // gives "a" and "".
    if (text.empty()) lines.push_back(text);  // the text ends with an empty line
  }
  return lines;
}

int fcGetTextHeight(const TFont& font, TTextFlags flags, int width, std::string_view text) {
  return CalcText(font, text, width, flags).Height;
}

TSize fcGetMultiLineSize(const TFont& font, std::string_view text, int line_spacing, TTextFlags flags, int wrap_width) {
  TSize size;
  const auto lines = fcTextLines(text);
  for (const std::string_view line : lines) {
    const TSize one = CalcText(font, line, wrap_width, wrap_width ? flags : TTextFlags{tfNoPrefix});
    size = {std::max(size.Width, one.Width), size.Height + one.Height};
  }
  // Lines that come from wrapping get no spacing: only the breaks of the text itself count, one
  // fewer than its lines.
  if (!lines.empty()) size.Height += line_spacing * static_cast<int>(lines.size() - 1);
  return size;
}

// --- Pictures -------------------------------------------------------------------------------------------------

void fcSwapRedBlue(std::span<std::uint32_t> pixels) {
  for (std::uint32_t& pixel : pixels) pixel = PixelToColor(pixel);
}

std::shared_ptr<TRegion> fcCreateRegionFromBitmap(const TBitmap& bitmap, TColor transparent) {
  auto region = std::make_shared<TRegion>(RegionOf(bitmap, transparent));
  return region->Empty() ? nullptr : region;
}

void fcDrawMaskedBitmap(TCanvas& canvas, const TRect& rect, const TBitmap& image, const TBitmap& mask) {
  // The mask is turned round first: what is black in it becomes the part that DrawMasked leaves
  // out.
  TCanvas(canvas, rect).DrawMasked(0, 0, image, mask.Mask(clBlack));
}

void fcDrawImageListImage(const TImageList& images, int index, TCanvas& canvas, int x, int y, TDrawingStyle style,
                          bool enabled) {
  if (enabled) return images.Draw(canvas, x, y, index, style);
  canvas.DrawEmbossed(x, y, images.GetBitmap(index).Mask());
}

void fcTileGraphic(const TGraphic& graphic, TCanvas& canvas, const TRect& rect) {
  // Without a width or a height the loops below would never advance.
  if (graphic.Empty()) return;
  for (int x = 0; x < rect.Width(); x += graphic.Width())
    for (int y = 0; y < rect.Height(); y += graphic.Height()) canvas.Draw(x, y, graphic);
}

TRect fcProportionalRect(const TRect& rect, int width, int height) {
  if (rect.Empty() || width <= 0 || height <= 0) return TRect::Of(rect.Left, rect.Top, 0, 0);
  // In 64 bits the products of two sizes cannot overflow.
  const std::int64_t room_wide = rect.Width(), room_high = rect.Height();
  // Compares the proportions without dividing. A picture of 400 x 100 in a room of 100 x 50 gives
  // 10000 < 20000, so the width is filled and the height is 100 * 100 / 400 = 25. A very flat
  // picture still keeps one pixel.
  if (height * room_wide < width * room_high)
    return TRect::Of(rect.Left, rect.Top, rect.Width(), std::max(static_cast<int>(room_wide * height / width), 1));
  return TRect::Of(rect.Left, rect.Top, std::max(static_cast<int>(room_high * width / height), 1), rect.Height());
}

TRect fcProportionalCenterRect(const TRect& rect, int width, int height) {
  const TRect fitted = fcProportionalRect(rect, width, height);
  if (fitted.Empty()) return fitted;
  const double wide = rect.Width(), high = rect.Height();
  // The shift comes from the unrounded height: (50 - 25.0) / 2 = 12.5 is cut to 12.
  if (fitted.Width() == rect.Width()) return fitted.Moved(0, static_cast<int>((high - wide / width * height) / 2));
  return fitted.Moved(static_cast<int>((wide - high / height * width) / 2), 0);
}

// --- Buttons --------------------------------------------------------------------------------------------------

void fcDrawComboArrow(TCanvas& canvas, const TRect& rect, TButtonState state, bool enabled, bool copy) {
  // Being disabled goes before being pressed, and any state but bsUp counts as pressed.
  DrawComboButton(canvas, rect, !enabled ? TLooks{lkDisabled} : state != bsUp && !copy ? TLooks{lkPressed} : TLooks{});
}

void fcDrawEllipsisButton(TCanvas& canvas, const TRect& rect, TButtonState state, bool flat, bool transparent,
                          bool copy) {
  DrawEllipsisButton(canvas, rect, copy ? bsUp : state, flat, transparent);
}
