/*
 * Keeps a picture as 24-bit pixels and changes them in place. Loading notes the format and palette
 * of the source, and SaveToBitmap goes back to them if no colour is lost. Effects on single pixels
 * run through EachPixel; those that need neighbours or move pixels take a table of row pointers
 * from Pixels, and build a second bitmap where the source must stay intact. Effects end in
 * Changed, which tells the registered notifiers. Bytes in a row are blue, green, red, the reverse
 * of a TColor.
 */
#include "imaging/pixel_effects.h"

#include <cmath>
#include <cstring>
#include <random>

#include "platform/core/published.h"
#include "platform/graphics/picture.h"

PUBLISHED(TEffectBitmap) {}

namespace {

std::uint8_t ClampByte(int value) { return static_cast<std::uint8_t>(std::clamp(value, 0, 255)); }
// The thirds are cut before they are added: white gives 3 x 85 = 255, but a grey of 100 gives 3 x
// 33 = 99. The sum cannot exceed a byte.
int Grey(const std::uint8_t* pixel) { return pixel[2] / 3 + pixel[1] / 3 + pixel[0] / 3; }

// A colour to be compared with a pixel or written to one. It does the change of order, as a TColor
// has red in its lowest byte and a pixel has blue first.
struct TBytes {
  explicit TBytes(TColor color) : Value(ColorToRGB(color)) {}
  std::uint8_t blue() const { return static_cast<std::uint8_t>(Value >> 16); }
  std::uint8_t green() const { return static_cast<std::uint8_t>(Value >> 8); }
  std::uint8_t red() const { return static_cast<std::uint8_t>(Value); }
  bool operator==(const std::uint8_t* pixel) const {
    return pixel[0] == blue() && pixel[1] == green() && pixel[2] == red();
  }
  void To(std::uint8_t* pixel) const { pixel[0] = blue(), pixel[1] = green(), pixel[2] = red(); }
  std::uint32_t Value;
};

void PickNearest(const TBitmap& source, TBitmap& target) {
  const std::int64_t width = target.Width(), height = target.Height(), source_width = source.Width();
  for (int y = 0; y < height; ++y) {
    // Products are taken in 64 bits, so large sizes do not overflow. From 3 rows to 6 the source
    // rows are 0, 0, 1, 1, 2, 2.
    const std::uint8_t* from = source.ScanLine(static_cast<int>(y * std::int64_t{source.Height()} / height)).data();
    std::uint8_t* to = target.ScanLine(y).data();
    for (int x = 0; x < width; ++x) std::memcpy(to + 3 * x, from + 3 * (x * source_width / width), 3);
  }
}

// Places and weights have 15 bits behind the point.
void MixNeighbours(const TBitmap& source, TBitmap& target) {
  constexpr int one = 1 << 15;
  const int last_x = source.Width() - 1, last_y = source.Height() - 1, width = target.Width();
  // From 3 columns to 4 a step is 2 x 32768 / 4 = 16384, half a pixel, so the places are 0, 0.5, 1
  // and 1.5. The last source column is approached but not reached, so a neighbour to the right
  // exists unless the source is one pixel wide.
  const std::int64_t step_x = std::int64_t{last_x} * one / width, step_y = std::int64_t{last_y} * one / target.Height();
  for (int y = 0; y < target.Height(); ++y) {
    const int row = static_cast<int>(y * step_y / one), down = static_cast<int>(y * step_y % one);
    // Only a source of a single row needs the limit, which then makes both rows the same.
    const std::uint8_t *upper = source.ScanLine(row).data(), *lower = source.ScanLine(std::min(row + 1, last_y)).data();
    std::uint8_t* to = target.ScanLine(y).data();
    for (int x = 0; x < width; ++x) {
      const int column = static_cast<int>(x * step_x / one), across = static_cast<int>(x * step_x % one);
      const int left = 3 * column, right = 3 * std::min(column + 1, last_x);
      // The other two weights are found by subtraction, so the four add up to exactly 32768
      // whatever was cut here, and an even area keeps its colour. Halfway both ways, each is 8192.
      const int upper_right = across * (one - down) / one, lower_right = across * down / one;
      for (int c = 0; c < 3; ++c)
        *to++ =
            static_cast<std::uint8_t>((upper[left + c] * (one - down - upper_right) + upper[right + c] * upper_right +
                                       lower[left + c] * (down - lower_right) + lower[right + c] * lower_right) /
                                      one);
    }
  }
}

}  // namespace

// Swapping all four bytes and dropping the lowest exchanges red and blue: 0x112233 becomes
// 0x332211. ColorToPixel does the same in the other direction.
TColor PixelToColor(TPackedPixel pixel) { return static_cast<TColor>(__builtin_bswap32(pixel) >> 8); }
TPackedPixel ColorToPixel(TColor color) { return __builtin_bswap32(ColorToRGB(color)) >> 8; }

// All rows at once, good until the bitmap is drawn, copied or given another size.
struct TEffectBitmap::TPixels {
  std::vector<std::uint8_t*> Rows;
  int Width = 0, Height = 0;

  std::uint8_t* At(int x, int y) const { return Rows[static_cast<std::size_t>(y)] + 3 * x; }
  // Places outside take the nearest edge pixel, so effects need no special case there. Width and
  // height must not be zero.
  std::uint8_t* Nearest(int x, int y) const { return At(std::clamp(x, 0, Width - 1), std::clamp(y, 0, Height - 1)); }
  bool Has(int x, int y) const { return x >= 0 && y >= 0 && x < Width && y < Height; }
};

TEffectBitmap::TPixels TEffectBitmap::Pixels() {
  TPixels pixels{{}, Width(), Height()};
  // Fetches a pointer for each row, so nothing is assumed about how rows follow each other in
  // memory.
  for (int y = 0; y < Height(); ++y) pixels.Rows.push_back(pixels_.ScanLine(y).data());
  return pixels;
}

// --- Where the picture comes from ----------------------------------------------------------------------------------

void TEffectBitmap::SetSize(int width, int height) {
  const bool empty = width <= 0 || height <= 0;
  // The old pixels are dropped, not cut or stretched; Resize keeps them. If either side is zero or
  // less, both become 0.
  pixels_ = empty ? TBitmap(0, 0, pf24bit) : TBitmap(width, height, pf24bit);
  Changed();
}

void TEffectBitmap::SetDimensions(int width, int height) {
  // Leaves the pixels alone when the size is already right, unlike SetSize.
  if (width != Width() || height != Height()) SetSize(width, height);
}

void TEffectBitmap::Resize(int width, int height) {
  if (width == Width() && height == Height()) return;
  // SetSize drops the pixels, so they are kept here to be drawn into the new size.
  // SmoothStretching goes along because Draw chooses the method by it.
  TEffectBitmap before;
  before.pixels_ = pixels_;
  before.SmoothStretching = SmoothStretching;
  SetSize(width, height);
  if (!Empty()) before.Draw(*Canvas(), {0, 0, width, height});
  Changed();
}

void TEffectBitmap::LoadFromBitmap(const TBitmap& source) {
  // Remembered for SaveToBitmap, since the pixels themselves become 24-bit whatever the source
  // had.
  source_format_ = source.PixelFormat();
  palette_.assign(source.Palette().begin(), source.Palette().end());
  if (source.HasAlpha()) {  // soft edges on white
    pixels_ = TBitmap(source.Width(), source.Height(), pf24bit);
    pixels_.Canvas()->Draw(0, 0, source);
  } else {
    TBitmap copy(source);
    copy.SetTransparentColor(clNone);
    copy.SetPixelFormat(pf24bit);
    pixels_ = copy;
  }
  Changed();
}

namespace {

bool SamePixels(const TBitmap& exact, TBitmap other) {
  // The parameter is a copy, so converting it for the comparison leaves the caller's bitmap as it
  // was.
  other.SetPixelFormat(pf24bit);
  const TBitmap& same = other;
  for (int row = 0; row < exact.Height(); ++row)
    if (!std::ranges::equal(exact.ScanLine(row), same.ScanLine(row))) return false;
  return true;
}

}  // namespace

// In the format of the source, unless an effect has made colours that its palette lacks.
void TEffectBitmap::SaveToBitmap(TBitmap& target) const {
  TBitmap copy(pixels_);
  // Formats with more than 8 bits are converted directly. The others need the old palette, into
  // which the picture is drawn.
  if (source_format_ > pf8bit) {
    copy.SetPixelFormat(source_format_);
  } else {
    copy = TBitmap(Width(), Height(), source_format_);
    copy.SetPalette(palette_);
    if (!Empty()) copy.Canvas()->Draw(0, 0, pixels_);
    // If one pixel does not come back the same, the 24-bit picture is saved instead: inverting a
    // picture of few colours may need some that its palette lacks.
    if (!SamePixels(pixels_, copy)) copy = pixels_;
  }
  target = copy;
}

void TEffectBitmap::Assign(const TObject& source) {
  if (auto* picture = dynamic_cast<const TPicture*>(&source))
    return picture->Empty() ? Clear() : Assign(*picture->Graphic());
  // Asked before the general case of a graphic, which would pass on the picture but not these
  // settings. Saved data and notifiers stay with their own object.
  if (auto* other = dynamic_cast<const TEffectBitmap*>(&source)) {
    pixels_ = other->pixels_;
    source_format_ = other->source_format_;
    palette_ = other->palette_;
    SmoothStretching = other->SmoothStretching;
    Transparent = other->Transparent;
    RespectPalette = other->RespectPalette;
    UseHalftonePalette = other->UseHalftonePalette;
    TransparentColor = other->TransparentColor;
    return Changed();
  }
  auto* graphic = dynamic_cast<const TGraphic*>(&source);
  if (!graphic) return inherited::Assign(source);
  // An empty graphic clears the picture rather than leaving the old one.
  if (graphic->Empty()) return Clear();
  auto* bitmap = dynamic_cast<const TBitmap*>(graphic);
  if (bitmap) {
    // Set before loading, because LoadFromBitmap ends with Changed and notifiers should find the
    // new value.
    Transparent = bitmap->TransparentColor() != clNone;
    return LoadFromBitmap(*bitmap);
  }
  LoadFromAssigned(*graphic);
}

bool TEffectBitmap::AssignTo(TObject& target) const {
  auto* bitmap = dynamic_cast<TBitmap*>(&target);
  if (!bitmap) return inherited::AssignTo(target);
  // The result is put together in a copy, and the target is assigned once at the end, with its
  // transparent colour already set.
  TBitmap copy;
  SaveToBitmap(copy);
  if (Transparent) copy.SetTransparentColor(KeyColor());
  *bitmap = copy;
  return true;
}

void TEffectBitmap::LoadFromGraphic(const TGraphic& source) {
  // Being drawn first, the source counts as 24-bit from here on, and SaveToBitmap will not look
  // for a palette. LoadFromAssigned instead keeps the format that the assignment yields.
  TBitmap drawn(source.Width(), source.Height(), pf24bit);
  drawn.Canvas()->Draw(0, 0, source);
  LoadFromBitmap(drawn);
}

void TEffectBitmap::LoadFromAssigned(const TObject& source) {
  TBitmap assigned;
  assigned.Assign(source);
  LoadFromBitmap(assigned);
}

void TEffectBitmap::LoadFromBits(std::span<const std::uint8_t> rows, TSize size) {
  // Negative sizes count as 0.
  pixels_ = TBitmap(std::max(size.Width, 0), std::max(size.Height, 0), pf24bit);
  for (int y = 0; y < Height() && !rows.empty(); ++y) {
    const std::span<std::uint8_t> row = Row(y);
    // Takes one row's length at a time from the front of the data. If the bytes run out, a last
    // part is copied and the remaining pixels stay as the new bitmap has them.
    const std::size_t count = std::min(row.size(), rows.size());
    std::copy_n(rows.begin(), count, row.begin());
    rows = rows.subspan(count);
  }
  Changed();
}

void TEffectBitmap::SaveData() {
  // There is room for one picture: saving again replaces what was saved before.
  saved_ = pixels_;
  Clear();
}

void TEffectBitmap::RestoreData() {
  // Without saved data the current picture stays and nobody is notified. After a restore the saved
  // one is gone, so a second call does nothing.
  if (!HasSavedData()) return;
  pixels_ = *saved_;
  saved_.reset();
  Changed();
}

void TEffectBitmap::Changed() {
  inherited::Changed();
  NotifyChange();
}

void TEffectBitmap::NotifyChange() {
  // Change may add or remove notifiers, so the loop runs over a copy, and each one is looked up in
  // the real list just before its turn. One removed meanwhile is not called; one added has to wait
  // for the next change.
  for (TBitmapNotifier* notifier : std::vector(notifiers_))
    if (std::find(notifiers_.begin(), notifiers_.end(), notifier) != notifiers_.end()) notifier->Change(*this);
}

void TEffectBitmap::LoadFromStream(TStream& stream) {
  TBitmap bitmap;
  // Goes through a plain bitmap, so streams have its format and the settings of this class are not
  // part of them.
  bitmap.LoadFromStream(stream);
  LoadFromBitmap(bitmap);
}

void TEffectBitmap::SaveToStream(TStream& stream) const {
  TBitmap bitmap;
  SaveToBitmap(bitmap);
  bitmap.SaveToStream(stream);
}

// --- Drawing -------------------------------------------------------------------------------------------------------

void TEffectBitmap::Draw(TCanvas& canvas, const TRect& target) const {
  if (Empty() || target.Empty()) return;
  // At its own size the picture needs no stretching, which is also how DrawStretched comes to an
  // end after calling Draw again.
  if (target.Width() == Width() && target.Height() == Height())
    return Transparent ? TransparentDraw(canvas, target) : canvas.Draw(target.Left, target.Top, pixels_);
  SmoothStretching ? SmoothStretchDraw(canvas, target) : StretchDraw(canvas, target);
}

TBitmap TEffectBitmap::Stretched(int width, int height, bool smooth) const {
  if (Empty() || width <= 0 || height <= 0) return TBitmap(0, 0, pf24bit);
  if (width == Width() && height == Height()) return pixels_;
  TBitmap stretched(width, height, pf24bit);
  smooth ? MixNeighbours(pixels_, stretched) : PickNearest(pixels_, stretched);
  return stretched;
}

void TEffectBitmap::DrawStretched(TCanvas& canvas, const TRect& target, bool smooth) const {
  TEffectBitmap stretched;
  // The pixels are brought to the target's size first, so the Draw below takes the direct way.
  // Transparency goes along, since it is settled there.
  stretched.pixels_ = Stretched(target.Width(), target.Height(), smooth);
  stretched.Transparent = Transparent;
  stretched.TransparentColor = TransparentColor;
  stretched.Draw(canvas, target);
}

void TEffectBitmap::TransparentDraw(TCanvas& canvas, const TRect& target) const {
  if (!Empty()) canvas.DrawMasked(target.Left, target.Top, pixels_, GetMask());
}

TBitmap TEffectBitmap::GetMask() const { return pixels_.Mask(KeyColor()); }

void TEffectBitmap::TileDraw(TCanvas& canvas, const TRect& target) const {
  // An empty picture would make the steps below zero and the loops endless.
  if (Empty()) return;
  TBitmap tile = pixels_;
  if (Transparent) tile.SetTransparentColor(KeyColor());
  // Tiles are placed from the target's corner, and the last may reach past its edge: tiles of 30
  // in a width of 100 start at 0, 30, 60 and 90.
  TCanvas inside(canvas, target);
  for (int y = 0; y < target.Height(); y += Height())
    for (int x = 0; x < target.Width(); x += Width()) inside.Draw(x, y, tile);
}

// --- Effects on each pixel alone -----------------------------------------------------------------------------------

template <class F>
void TEffectBitmap::EachPixel(F change) {
  // Calls the change with a pointer to the three bytes of each pixel, then reports once for the
  // whole picture rather than per pixel.
  for (int y = 0; y < Height(); ++y) {
    std::uint8_t* pixel = pixels_.ScanLine(y).data();
    for (int x = 0; x < Width(); ++x, pixel += 3) change(pixel);
  }
  Changed();
}

void TEffectBitmap::MapChannels(const std::array<std::uint8_t, 256>& table) {
  // The result of a byte depends on that byte alone, so 256 entries replace the sum for each
  // sample.
  EachPixel([&](std::uint8_t* pixel) {
    for (int c = 0; c < 3; ++c) pixel[c] = table[pixel[c]];
  });
}

// Moves values towards white or black in parts of 256. With 128, a value of 100 gains 128 x 155 /
// 256 = 77 and becomes 177; with -128 it falls to 50. At 256 all is white, at -256 black.
void TEffectBitmap::Lightness(int amount) {
  std::array<std::uint8_t, 256> table;
  for (int v = 0; v < 256; ++v)
    table[static_cast<std::size_t>(v)] =
        ClampByte(amount <= 0 ? v - (v * -amount >> 8) : v + (amount * (255 - v) >> 8));
  MapChannels(table);
}

void TEffectBitmap::Contrast(int amount) {
  std::array<std::uint8_t, 256> table;
  for (int v = 0; v < 256; ++v) {
    // The farther from the middle, the stronger the push away from it: with an amount of 128, 78
    // falls by 25 to 53 and 178 rises by 25 to 203. Values pushed out of range are clamped.
    const int change = std::abs(128 - v) * amount / 256;
    table[static_cast<std::size_t>(v)] = ClampByte(v < 127 ? v - change : v + change);
  }
  MapChannels(table);
}

void TEffectBitmap::Saturation(int amount) {
  EachPixel([&](std::uint8_t* pixel) {
    // Mixes the grey with the colour in parts of 256: 0 leaves grey, 256 the pixel as it was, more
    // strengthens it. A sample of 200 with grey 100 and amount 128 gives 50 + 100 = 150.
    const int grey = Grey(pixel), base = grey - (amount * grey >> 8);
    for (int c = 0; c < 3; ++c) pixel[c] = ClampByte(base + (amount * pixel[c] >> 8));
  });
}

void TEffectBitmap::GrayScale() {
  EachPixel([](std::uint8_t* pixel) { std::memset(pixel, Grey(pixel), 3); });
}

void TEffectBitmap::Invert() {
  EachPixel([](std::uint8_t* pixel) {
    for (int c = 0; c < 3; ++c) pixel[c] = static_cast<std::uint8_t>(255 - pixel[c]);
  });
}

void TEffectBitmap::AddColor(int red, int green, int blue) {
  // In the order of the bytes in a pixel, not of the parameters.
  const int add[] = {blue, green, red};
  EachPixel([&](std::uint8_t* pixel) {
    for (int c = 0; c < 3; ++c) pixel[c] = ClampByte(pixel[c] + add[c]);
  });
}

void TEffectBitmap::Colorize(int red, int green, int blue) {
  // A part of 192 changes nothing: 255 adds 63 and 0 takes away 192.
  const int add[] = {blue - 192, green - 192, red - 192};
  const TBytes kept(TransparentColor);
  EachPixel([&](std::uint8_t* pixel) {
    // Pixels of the transparent colour must keep it exactly, or they would no longer be recognised
    // and would become visible.
    if (TransparentColor != clNone && kept == pixel) return;
    for (int c = 0; c < 3; ++c) pixel[c] = ClampByte(pixel[c] + add[c]);
  });
}

void TEffectBitmap::MakeMask(TColor color) {
  const TBytes key(color);
  // The given colour becomes black and all others white.
  EachPixel([&](std::uint8_t* pixel) { std::memset(pixel, key == pixel ? 0 : 255, 3); });
}

// The new colour is the first parameter, the one to be replaced the second.
void TEffectBitmap::ReplaceColor(TColor with, TColor color) {
  const TBytes from(color), to(with);
  EachPixel([&](std::uint8_t* pixel) {
    if (from == pixel) to.To(pixel);
  });
}

// --- Effects between pixels: they see what has been changed before them --------------------------------------------

void TEffectBitmap::BlurPass(int distance) {
  const TPixels all = Pixels();
  for (int y = 0; y < all.Height; ++y)
    for (int x = 0; x < all.Width; ++x) {
      // Four diagonal neighbours are averaged, without the pixel itself. The upper two have
      // usually been blurred already in this pass, which spreads colours further down the picture.
      const std::uint8_t* around[] = {all.Nearest(x + distance, y + distance), all.Nearest(x + distance, y - distance),
                                      all.Nearest(x - distance, y + distance), all.Nearest(x - distance, y - distance)};
      std::uint8_t* pixel = all.At(x, y);
      for (int c = 0; c < 3; ++c)
        pixel[c] = static_cast<std::uint8_t>((around[0][c] + around[1][c] + around[2][c] + around[3][c]) >> 2);
    }
  Changed();
}

void TEffectBitmap::GaussianBlur(int amount) {
  // The distance shrinks from pass to pass: an amount of 3 blurs at 3, then 2, then 1, so the
  // later passes smooth what the wide ones left.
  for (; amount > 0; --amount) BlurPass(amount);
}

void TEffectBitmap::Sharpen(int distance) {
  const TPixels all = Pixels();
  for (int y = 0; y < all.Height; ++y)
    for (int x = 0; x < all.Width; ++x) {
      int around[3] = {};
      for (int down : {-1, 0, 1})
        for (int right : {-1, 0, 1}) {
          if (down == 0 && right == 0) continue;
          const std::uint8_t* other = all.Nearest(x + right * distance, y + down * distance);
          for (int c = 0; c < 3; ++c) around[c] += other[c];
        }
      std::uint8_t* pixel = all.At(x, y);
      // The pixel weighs 256 and its eight neighbours 16 each, so an even area stays as it is: 256
      // - 128 leaves 128, which is divided by 128. A 110 among 100s becomes (28160 - 12800) / 128
      // = 120.
      for (int c = 0; c < 3; ++c) pixel[c] = ClampByte((pixel[c] * 256 - around[c] * 16) / 128);
    }
  Changed();
}

void TEffectBitmap::EmbossRows(int flat_rows) {
  // With no pixels, Nearest would have no edge to fall back on.
  if (Empty()) return;
  const TPixels all = Pixels();
  std::uint8_t last[3];
  // Copied before the loop, because this pixel of the bottom row is itself changed while others
  // still need its old value.
  std::memcpy(last, all.Nearest(1, all.Height - 1), 3);
  for (int y = 0; y < all.Height; ++y)
    for (int x = 0; x < all.Width; ++x) {
      const std::uint8_t* neighbour = y < all.Height - flat_rows ? all.Nearest(x + 1, y + 1) : last;
      std::uint8_t* pixel = all.At(x, y);
      // Equal pixels give 127, a middle grey; 200 beside 100 gives 355 / 2 = 177. The neighbour
      // lies to the lower right and is not changed until later, so original values are compared.
      for (int c = 0; c < 3; ++c) pixel[c] = static_cast<std::uint8_t>((pixel[c] + 255 - neighbour[c]) >> 1);
    }
  Changed();
}

void TEffectBitmap::Sponge(int amount) {
  // Seeded once and shared by later calls, so each goes on with new numbers.
  static std::minstd_rand generator(std::random_device{}());
  const auto random = [](int range) {
    return range > 0 ? static_cast<int>(generator() % static_cast<unsigned>(range)) : 0;
  };
  const TPixels all = Pixels();
  for (int y = 0; y < all.Height; ++y)
    for (int x = 0; x < all.Width; ++x) {
      const int reach = random(amount);
      // A reach of 3 subtracts 0 to 5, so the place is from 2 before to 3 behind.
      const int column = x + reach - random(2 * reach), row = y + reach - random(2 * reach);
      // The chosen pixel may be the same one, and memcpy does not allow source and target to
      // overlap.
      std::memmove(all.At(x, y), all.Nearest(column, row), 3);
    }
  Changed();
}

// --- Pixels that move ----------------------------------------------------------------------------------------------

void TEffectBitmap::Flip(bool horizontal) {
  const TPixels all = Pixels();
  if (horizontal) {
    for (int y = 0; y < all.Height; ++y)
      for (int x = 0; x < all.Width / 2; ++x)
        std::swap_ranges(all.At(x, y), all.At(x + 1, y), all.At(all.Width - 1 - x, y));
  } else {
    for (int y = 0; y < all.Height / 2; ++y)
      std::swap_ranges(all.At(0, y), all.At(all.Width, y), all.At(0, all.Height - 1 - y));
  }
  Changed();
}

void TEffectBitmap::Rotate(TPoint center, double degrees) {
  if (Empty()) return;
  // A negative coordinate asks for the middle, for each axis by itself.
  if (center.X < 0) center.X = Width() / 2;
  if (center.Y < 0) center.Y = Height() / 2;
  const double angle = -degrees * std::acos(-1) / 180, cosine = std::cos(angle), sine = std::sin(angle);
  const TPixels from = Pixels();
  // Rows are read in any order, so the result needs its own bitmap. For each target pixel the
  // source is looked up, not the reverse, which would leave holes.
  TEffectBitmap turned;
  turned.SetSize(Width(), Height());
  const TPixels to = turned.Pixels();
  const auto half = [](double twice) { return static_cast<int>((std::lrint(twice) - 1) / 2); };
  for (int y = 0; y < to.Height; ++y)
    for (int x = 0; x < to.Width; ++x) {
      // Distances are doubled and made odd so that they mean the middles of pixels, and half
      // undoes it: without a turn, 3 columns to the right is 7, and half gives 3 again.
      const double u = 2 * (x - center.X) + 1, v = 2 * (y - center.Y) + 1;
      const int column = center.X + half(u * cosine - v * sine), row = center.Y + half(u * sine + v * cosine);
      // Corners that no source pixel covers take the colour of the top left one.
      std::memcpy(to.At(x, y), from.Has(column, row) ? from.At(column, row) : from.At(0, 0), 3);
    }
  pixels_ = turned.pixels_;
  Changed();
}

void TEffectBitmap::WaveRows(double x_divisor, double y_divisor, double ratio, bool wrap, int period) {
  // The divisors stretch the waves, and zero would divide by zero.
  if (Empty() || x_divisor == 0 || y_divisor == 0) return;
  const TPixels from = Pixels();
  TEffectBitmap waved;
  waved.SetSize(Width(), Height());
  const TPixels to = waved.Pixels();
  const auto wrapped = [](int at, int size) { return at < 0 ? size - 1 - -at % size : at % size; };
  // The sine of the place gives the shift, ratio its greatest size: with ratio 10 and divisor 10,
  // place 16 is shifted by 10 x sin 1.6, rounded to 10.
  const auto shift = [&](int at, double divisor) {
    return static_cast<int>(std::lrint(ratio * std::sin(at / divisor)));
  };
  for (int x = 0; x < to.Width; ++x) {
    // A column's vertical shift is the same for all its rows, so it is found once outside the
    // inner loop.
    int first = shift(x, x_divisor);
    if (wrap) first = first < to.Height ? wrapped(first, to.Height) : first % std::max(period, 1);
    for (int y = 0; y < to.Height; ++y) {
      int column = x + shift(y, y_divisor), row = first + y;
      if (wrap) column = wrapped(column, to.Width), row %= to.Height;
      // Without wrapping, places outside the picture are not copied, and the pixel stays as
      // SetSize made it.
      if (from.Has(column, row)) std::memcpy(to.At(x, y), from.At(column, row), 3);
    }
  }
  pixels_ = waved.pixels_;
  Changed();
}

void TEffectBitmap::AlphaBlend(const TEffectBitmap& blend, int amount, bool stretch) {
  if (Empty() || blend.Empty()) return;
  // Works from a copy, so the blended picture is not changed, even where it has to be stretched.
  TBitmap other = blend.pixels_;
  if (blend.Width() != Width() || blend.Height() != Height()) {
    if (!stretch) throw EInvalidOperation("In Alpha Blend, Blend Bitmap must be same dimensions as Current Bitmap");
    TEffectBitmap plain;
    plain.Assign(blend);
    // The transparent colour has to be drawn as it is, so that the comparison below can recognise
    // it.
    plain.Transparent = false;
    other = TBitmap(Width(), Height(), pf24bit);
    plain.Draw(*other.Canvas(), {0, 0, Width() - 1, Height() - 1});
  }
  // For a transparent blend the top left pixel decides which colour is left out, not its
  // TransparentColor.
  const TBytes left_out(other.Pixel(0, 0));
  for (int y = 0; y < Height(); ++y) {
    std::uint8_t* pixel = pixels_.ScanLine(y).data();
    const std::uint8_t* mixed = std::as_const(other).ScanLine(y).data();
    for (int x = 0; x < Width(); ++x, pixel += 3, mixed += 3) {
      if (blend.Transparent && left_out == mixed) continue;
      // An amount of 0 keeps the pixel and 256 replaces it. At 64, 100 moves a quarter of the way
      // to 200 and becomes 125.
      for (int c = 0; c < 3; ++c) pixel[c] = ClampByte(pixel[c] + (amount * (mixed[c] - pixel[c]) >> 8));
    }
  }
  Changed();
}
