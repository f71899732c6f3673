/*
 * Prepares the pictures that a grid paints behind its cells. BuildBlendImages draws the chosen
 * picture on a bitmap of the grid's size, then makes a tinted copy for each part that the options
 * and colours ask for. The result is kept until the size, the title or a setting that clears
 * built_ changes.
 */
#include "controls/grid/paint_options.h"

#include "controls/grid/grid_bitmap.h"
#include "platform/core/published.h"

PUBLISHED(TwwGridPaintOptions) {
  PROPERTY(AlternatingRowRegions, 7);
  PROPERTY(FastRecordScrolling, true);
  PROPERTY(AlternatingRowColor, clNone);
  PROPERTY(ActiveRecordColor, clNone);
  OBJECT(BackgroundBitmap);
  PROPERTY(BackgroundDrawStyle, bdsTile);
  PROPERTY(BackgroundOptions, 0);
}

namespace {

std::unique_ptr<TBitmap> Tinted(const TBitmap& picture, TColor color) {
  TwwBitmap tinted;
  tinted.LoadFromBitmap(picture);
  const int rgb = static_cast<int>(ColorToRGB(color));
  // Red is in the lowest byte: 0xFF8040 is passed on as 64, 128, 255.
  tinted.BlendColor(rgb & 255, rgb >> 8 & 255, rgb >> 16 & 255);
  return std::make_unique<TBitmap>(tinted.Bitmap());
}

}  // namespace

void TwwGridPaintOptions::SetBackgroundBitmap(const TPicture& picture) {
  picture_.Assign(picture);
  // The grid's size and title are unchanged, so without this the old pictures would stay in use.
  built_ = false;
  grid_.Invalidate();
}

void TwwGridPaintOptions::BuildBlendImages(int title_height, TColor title_color) {
  const TSize size{grid_.Width(), grid_.Height()};
  if (built_ && size == size_ && title_height == title_height_ && title_color == title_color_) return;
  built_ = true;
  size_ = size;
  title_height_ = title_height;
  title_color_ = title_color;
  // Cleared before the early return, so that without a picture every part is null.
  for (auto* image : {&background_, &alternating_, &active_, &fixed_column_, &title_row_}) image->reset();
  if (picture_.Empty() || size.Width <= 0 || size.Height <= 0) return;

  background_ = std::make_unique<TBitmap>(size.Width, size.Height);
  const TGraphic& picture = *picture_.Graphic();
  const int width = picture.Width(), height = picture.Height();
  {
    const std::unique_ptr<TCanvas> canvas = background_->Canvas();
    if (style_ == bdsStretch) canvas->StretchDraw({0, 0, size.Width, size.Height}, picture);
    if (style_ == bdsTopLeft) canvas->Draw(0, 0, picture);
    if (style_ == bdsCenter) canvas->Draw((size.Width - width) / 2, (size.Height - height) / 2, picture);
    // A picture 50 wide in a grid 120 wide is drawn at 0, 50 and 100, the last one cut off at the
    // edge.
    for (int x = 0; style_ == bdsTile && x < size.Width; x += width)
      for (int y = 0; y < size.Height; y += height) canvas->Draw(x, y, picture);
  }
  if (options_.Has(coBlendAlternatingRow) && alternating_color_ != clNone && !regions_.Empty())
    alternating_ = Tinted(*background_, alternating_color_);
  if (options_.Has(coBlendActiveRecord) && active_color_ != clNone) active_ = Tinted(*background_, active_color_);
  if (options_.Has(coBlendFixedColumn)) fixed_column_ = Tinted(*background_, title_color);
  // Only the title's strip is tinted, at least one pixel high so that the bitmap is not empty.
  if (options_.Has(coBlendFixedRow))
    title_row_ = Tinted(background_->Part({0, 0, size.Width, std::max(title_height, 1)}), title_color);
}
