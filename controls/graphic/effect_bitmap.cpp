#include "controls/graphic/effect_bitmap.h"

#include <cmath>
#include <cstring>
#include <random>

#include "platform/core/published.h"
#include "platform/graphics/canvas.h"

PUBLISHED(TfcBitmap) {}

namespace {

std::uint8_t fcClampByte(int value) { return static_cast<std::uint8_t>(std::clamp(value, 0, 255)); }
int Grey(const std::uint8_t* pixel) { return pixel[2] / 3 + pixel[1] / 3 + pixel[0] / 3; }

struct TBytes {
  explicit TBytes(TColor color) : value(ColorToRGB(color)) {}
  std::uint8_t blue() const { return static_cast<std::uint8_t>(value >> 16); }
  std::uint8_t green() const { return static_cast<std::uint8_t>(value >> 8); }
  std::uint8_t red() const { return static_cast<std::uint8_t>(value); }
  bool operator==(const std::uint8_t* pixel) const {
    return pixel[0] == blue() && pixel[1] == green() && pixel[2] == red();
  }
  void To(std::uint8_t* pixel) const { pixel[0] = blue(), pixel[1] = green(), pixel[2] = red(); }
  std::uint32_t value;
};

}  // namespace

// All rows at once, good until the bitmap is drawn, copied or given another size.
struct TfcBitmap::TPixels {
  std::vector<std::uint8_t*> rows;
  int width = 0, height = 0;

  std::uint8_t* At(int x, int y) const { return rows[static_cast<std::size_t>(y)] + 3 * x; }
  std::uint8_t* Nearest(int x, int y) const { return At(std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1)); }
  bool Has(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }
};

TfcBitmap::TPixels TfcBitmap::Pixels() {
  TPixels pixels{{}, Width(), Height()};
  for (int y = 0; y < Height(); ++y) pixels.rows.push_back(pixels_.ScanLine(y).data());
  return pixels;
}

// --- Where the picture comes from ----------------------------------------------------------------------------------

void TfcBitmap::SetSize(int width, int height) {
  const bool empty = width <= 0 || height <= 0;
  pixels_ = empty ? TBitmap(0, 0, pf24bit) : TBitmap(width, height, pf24bit);
  Changed();
}

void TfcBitmap::SetDimensions(int width, int height) {
  if (width != Width() || height != Height()) SetSize(width, height);
}

void TfcBitmap::Resize(int width, int height) {
  if (width == Width() && height == Height()) return;
  TfcBitmap before;
  before.pixels_ = pixels_;
  before.SmoothStretching = SmoothStretching;
  SetSize(width, height);
  if (!Empty()) before.Draw(*Canvas(), {0, 0, width, height});
  Changed();
}

void TfcBitmap::LoadFromBitmap(const TBitmap& source) {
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

void TfcBitmap::SaveToBitmap(TBitmap& target) const {
  TBitmap copy(pixels_);
  if (source_format_ > pf8bit) {
    copy.SetPixelFormat(source_format_);
  } else {
    copy = TBitmap(Width(), Height(), source_format_);
    copy.SetPalette(palette_);
    if (!Empty()) copy.Canvas()->Draw(0, 0, pixels_);
  }
  target = copy;
}

void TfcBitmap::Assign(const TObject& source) {
  if (auto* picture = dynamic_cast<const TPicture*>(&source))
    return picture->Empty() ? Clear() : Assign(*picture->Graphic());
  if (auto* other = dynamic_cast<const TfcBitmap*>(&source)) {
    pixels_ = other->pixels_;
    source_format_ = other->source_format_;
    palette_ = other->palette_;
    SmoothStretching = other->SmoothStretching;
    Transparent = other->Transparent;
    TransparentColor = other->TransparentColor;
    return Changed();
  }
  auto* graphic = dynamic_cast<const TGraphic*>(&source);
  if (!graphic) return inherited::Assign(source);
  if (graphic->Empty()) return Clear();
  auto* bitmap = dynamic_cast<const TBitmap*>(graphic);
  if (bitmap) {
    Transparent = bitmap->TransparentColor() != clNone;
    return LoadFromBitmap(*bitmap);
  }
  TBitmap drawn;
  drawn.Assign(*graphic);
  LoadFromBitmap(drawn);
}

void TfcBitmap::LoadFromBits(std::span<const std::uint8_t> rows, TSize size) {
  pixels_ = TBitmap(std::max(size.Width, 0), std::max(size.Height, 0), pf24bit);
  for (int y = 0; y < Height() && !rows.empty(); ++y) {
    const std::span<std::uint8_t> row = Row(y);
    const std::size_t count = std::min(row.size(), rows.size());
    std::copy_n(rows.begin(), count, row.begin());
    rows = rows.subspan(count);
  }
  Changed();
}

void TfcBitmap::SaveData() {
  saved_ = pixels_;
  Clear();
}

void TfcBitmap::RestoreData() {
  if (!saved_) return;
  pixels_ = *saved_;
  saved_.reset();
  Changed();
}

void TfcBitmap::Changed() {
  inherited::Changed();
  NotifyChange();
}

void TfcBitmap::NotifyChange() {
  for (TfcBitmapNotifier* notifier : std::vector(notifiers_))
    if (std::find(notifiers_.begin(), notifiers_.end(), notifier) != notifiers_.end()) notifier->Change(*this);
}

void TfcBitmap::LoadFromStream(TStream& stream) {
  TBitmap bitmap;
  bitmap.LoadFromStream(stream);
  LoadFromBitmap(bitmap);
}

void TfcBitmap::SaveToStream(TStream& stream) const {
  TBitmap bitmap;
  SaveToBitmap(bitmap);
  bitmap.SaveToStream(stream);
}

// --- Drawing -------------------------------------------------------------------------------------------------------

void TfcBitmap::Draw(TCanvas& canvas, const TRect& target) const {
  if (Empty() || target.Empty()) return;
  if (target.Width() == Width() && target.Height() == Height())
    return Transparent ? TransparentDraw(canvas, target) : canvas.Draw(target.Left, target.Top, pixels_);
  SmoothStretching ? SmoothStretchDraw(canvas, target) : StretchDraw(canvas, target);
}

// Each pixel takes the colour of one of the picture's.
void TfcBitmap::StretchDraw(TCanvas& canvas, const TRect& target) const {
  if (Empty() || target.Empty()) return;
  TfcBitmap stretched;
  stretched.SetSize(target.Width(), target.Height());
  const TPixels to = stretched.Pixels();
  for (int y = 0; y < to.height; ++y) {
    const auto from = pixels_.ScanLine(static_cast<int>(std::int64_t{y} * Height() / to.height));
    for (int x = 0; x < to.width; ++x)
      std::memcpy(to.At(x, y), from.data() + 3 * (std::int64_t{x} * Width() / to.width), 3);
  }
  stretched.Transparent = Transparent;
  stretched.Draw(canvas, target);
}

void TfcBitmap::SmoothStretchDraw(TCanvas& canvas, const TRect& target) const {
  if (Empty() || target.Empty()) return;
  if (!Transparent) return canvas.StretchDraw(target, pixels_);
  TfcBitmap stretched;
  stretched.LoadFromBitmap(pixels_.Stretched(target.Width(), target.Height()));
  stretched.TransparentDraw(canvas, target);
}

void TfcBitmap::TransparentDraw(TCanvas& canvas, const TRect& target) const {
  if (!Empty()) canvas.DrawMasked(target.Left, target.Top, pixels_, GetMask());
}

TBitmap TfcBitmap::GetMask() const { return pixels_.Mask(TransparentColor == clNone ? Pixel(0, 0) : TransparentColor); }

void TfcBitmap::TileDraw(TCanvas& canvas, const TRect& target) const {
  if (Empty()) return;
  for (int y = 0; y < target.Bottom; y += Height())
    for (int x = 0; x < target.Right; x += Width()) canvas.Draw(x - target.Left, y - target.Top, *this);
}

// --- Effects on each pixel alone -----------------------------------------------------------------------------------

template <class F>
void TfcBitmap::EachPixel(F change) {
  for (int y = 0; y < Height(); ++y) {
    std::uint8_t* pixel = pixels_.ScanLine(y).data();
    for (int x = 0; x < Width(); ++x, pixel += 3) change(pixel);
  }
  Changed();
}

void TfcBitmap::MapChannels(const std::array<std::uint8_t, 256>& table) {
  EachPixel([&](std::uint8_t* pixel) {
    for (int c = 0; c < 3; ++c) pixel[c] = table[pixel[c]];
  });
}

void TfcBitmap::Lightness(int amount) {
  std::array<std::uint8_t, 256> table;
  for (int v = 0; v < 256; ++v)
    table[static_cast<std::size_t>(v)] =
        fcClampByte(amount <= 0 ? v - (v * -amount >> 8) : v + (amount * (255 - v) >> 8));
  MapChannels(table);
}

void TfcBitmap::Contrast(int amount) {
  std::array<std::uint8_t, 256> table;
  for (int v = 0; v < 256; ++v) {
    const int change = std::abs(128 - v) * amount / 256;
    table[static_cast<std::size_t>(v)] = fcClampByte(v < 127 ? v - change : v + change);
  }
  MapChannels(table);
}

void TfcBitmap::Saturation(int amount) {
  EachPixel([&](std::uint8_t* pixel) {
    const int grey = Grey(pixel), base = grey - (amount * grey >> 8);
    for (int c = 0; c < 3; ++c) pixel[c] = fcClampByte(base + (amount * pixel[c] >> 8));
  });
}

void TfcBitmap::GrayScale() {
  EachPixel([](std::uint8_t* pixel) { std::memset(pixel, Grey(pixel), 3); });
}

void TfcBitmap::Invert() {
  EachPixel([](std::uint8_t* pixel) {
    for (int c = 0; c < 3; ++c) pixel[c] = static_cast<std::uint8_t>(255 - pixel[c]);
  });
}

void TfcBitmap::AddColor(int red, int green, int blue) {
  const int add[] = {blue, green, red};
  EachPixel([&](std::uint8_t* pixel) {
    for (int c = 0; c < 3; ++c) pixel[c] = fcClampByte(pixel[c] + add[c]);
  });
}

void TfcBitmap::Colorize(int red, int green, int blue) {
  const int add[] = {blue - 192, green - 192, red - 192};
  const TBytes kept(TransparentColor);
  EachPixel([&](std::uint8_t* pixel) {
    if (TransparentColor != clNone && kept == pixel) return;
    for (int c = 0; c < 3; ++c) pixel[c] = fcClampByte(pixel[c] + add[c]);
  });
}

void TfcBitmap::MakeMask(TColor color) {
  const TBytes key(color);
  EachPixel([&](std::uint8_t* pixel) { std::memset(pixel, key == pixel ? 0 : 255, 3); });
}

void TfcBitmap::ReplaceColor(TColor with, TColor color) {
  const TBytes from(color), to(with);
  EachPixel([&](std::uint8_t* pixel) {
    if (from == pixel) to.To(pixel);
  });
}

// --- Effects between pixels: they see what has been changed before them --------------------------------------------

void TfcBitmap::BlurPass(int distance) {
  const TPixels all = Pixels();
  for (int y = 0; y < all.height; ++y)
    for (int x = 0; x < all.width; ++x) {
      const std::uint8_t* around[] = {all.Nearest(x + distance, y + distance), all.Nearest(x + distance, y - distance),
                                      all.Nearest(x - distance, y + distance), all.Nearest(x - distance, y - distance)};
      std::uint8_t* pixel = all.At(x, y);
      for (int c = 0; c < 3; ++c)
        pixel[c] = static_cast<std::uint8_t>((around[0][c] + around[1][c] + around[2][c] + around[3][c]) >> 2);
    }
  Changed();
}

void TfcBitmap::GaussianBlur(int amount) {
  for (; amount > 0; --amount) BlurPass(amount);
}

void TfcBitmap::Sharpen(int distance) {
  const TPixels all = Pixels();
  for (int y = 0; y < all.height; ++y)
    for (int x = 0; x < all.width; ++x) {
      int around[3] = {};
      for (int down : {-distance, 0, distance})
        for (int right : {-distance, 0, distance}) {
          if (down == 0 && right == 0) continue;
          const std::uint8_t* other = all.Nearest(x + right, y + down);
          for (int c = 0; c < 3; ++c) around[c] += other[c];
        }
      std::uint8_t* pixel = all.At(x, y);
      for (int c = 0; c < 3; ++c) pixel[c] = fcClampByte((pixel[c] * 256 - around[c] * 16) / 128);
    }
  Changed();
}

// A pixel's neighbour is the one right and below. The last two rows have the second pixel of the last one.
void TfcBitmap::Emboss() {
  if (Empty()) return;
  const TPixels all = Pixels();
  std::uint8_t last[3];
  std::memcpy(last, all.Nearest(1, all.height - 1), 3);
  for (int y = 0; y < all.height; ++y)
    for (int x = 0; x < all.width; ++x) {
      const std::uint8_t* neighbour = y < all.height - 2 ? all.Nearest(x + 1, y + 1) : last;
      std::uint8_t* pixel = all.At(x, y);
      for (int c = 0; c < 3; ++c) pixel[c] = static_cast<std::uint8_t>((pixel[c] + 255 - neighbour[c]) >> 1);
    }
  Changed();
}

void TfcBitmap::Sponge(int amount) {
  static std::minstd_rand generator(std::random_device{}());
  const auto random = [](int range) {
    return range > 0 ? static_cast<int>(generator() % static_cast<unsigned>(range)) : 0;
  };
  const TPixels all = Pixels();
  for (int y = 0; y < all.height; ++y)
    for (int x = 0; x < all.width; ++x) {
      const int reach = random(amount);
      const int column = x + reach - random(2 * reach), row = y + reach - random(2 * reach);
      std::memmove(all.At(x, y), all.Nearest(column, row), 3);
    }
  Changed();
}

// --- Pixels that move ----------------------------------------------------------------------------------------------

void TfcBitmap::Flip(bool horizontal) {
  const TPixels all = Pixels();
  if (horizontal) {
    for (int y = 0; y < all.height; ++y)
      for (int x = 0; x < all.width / 2; ++x)
        std::swap_ranges(all.At(x, y), all.At(x + 1, y), all.At(all.width - 1 - x, y));
  } else {
    for (int y = 0; y < all.height / 2; ++y)
      std::swap_ranges(all.At(0, y), all.At(all.width, y), all.At(0, all.height - 1 - y));
  }
  Changed();
}

void TfcBitmap::Rotate(TPoint center, double degrees) {
  if (Empty()) return;
  if (center.X < 0) center.X = Width() / 2;
  if (center.Y < 0) center.Y = Height() / 2;
  const double angle = -degrees * std::acos(-1) / 180, cosine = std::cos(angle), sine = std::sin(angle);
  const TPixels from = Pixels();
  TfcBitmap turned;
  turned.SetSize(Width(), Height());
  const TPixels to = turned.Pixels();
  const auto half = [](double twice) { return static_cast<int>((std::lrint(twice) - 1) / 2); };
  for (int y = 0; y < to.height; ++y)
    for (int x = 0; x < to.width; ++x) {
      const double u = 2 * (x - center.X) + 1, v = 2 * (y - center.Y) + 1;
      const int column = center.X + half(u * cosine - v * sine), row = center.Y + half(u * sine + v * cosine);
      std::memcpy(to.At(x, y), from.Has(column, row) ? from.At(column, row) : from.At(0, 0), 3);
    }
  pixels_ = turned.pixels_;
  Changed();
}

void TfcBitmap::Wave(double x_divisor, double y_divisor, double ratio, bool wrap) {
  if (Empty() || x_divisor == 0 || y_divisor == 0) return;
  const TPixels from = Pixels();
  TfcBitmap waved;
  waved.SetSize(Width(), Height());
  const TPixels to = waved.Pixels();
  const auto wrapped = [](int at, int size) { return at < 0 ? size - 1 - -at % size : at % size; };
  const auto shift = [&](int at, double divisor) {
    return static_cast<int>(std::lrint(ratio * std::sin(at / divisor)));
  };
  for (int x = 0; x < to.width; ++x) {
    int first = shift(x, x_divisor);
    if (wrap) first = wrapped(first, to.height);
    for (int y = 0; y < to.height; ++y) {
      int column = x + shift(y, y_divisor), row = first + y;
      if (wrap) column = wrapped(column, to.width), row %= to.height;
      if (from.Has(column, row)) std::memcpy(to.At(x, y), from.At(column, row), 3);
    }
  }
  pixels_ = waved.pixels_;
  Changed();
}

void TfcBitmap::AlphaBlend(const TfcBitmap& blend, int amount, bool stretch) {
  if (Empty() || blend.Empty()) return;
  TBitmap other = blend.pixels_;
  if (blend.Width() != Width() || blend.Height() != Height()) {
    if (!stretch) throw EInvalidOperation("In Alpha Blend, Blend Bitmap must be same dimensions as Current Bitmap");
    TfcBitmap plain;
    plain.Assign(blend);
    plain.Transparent = false;
    other = TBitmap(Width(), Height(), pf24bit);
    plain.Draw(*other.Canvas(), {0, 0, Width() - 1, Height() - 1});
  }
  const TBytes left_out(other.Pixel(0, 0));
  for (int y = 0; y < Height(); ++y) {
    std::uint8_t* pixel = pixels_.ScanLine(y).data();
    const std::uint8_t* mixed = std::as_const(other).ScanLine(y).data();
    for (int x = 0; x < Width(); ++x, pixel += 3, mixed += 3) {
      if (blend.Transparent && left_out == mixed) continue;
      for (int c = 0; c < 3; ++c) pixel[c] = fcClampByte(pixel[c] + (amount * (mixed[c] - pixel[c]) >> 8));
    }
  }
  Changed();
}
