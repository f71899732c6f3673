#include <QtCore/QBuffer>
#include <QtGui/QImageReader>

#include <cmath>
#include <cstring>
#include <map>
#include <unordered_map>

#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/qt_canvas.h"
#include "platform/graphics/windows_bitmap.h"

PUBLISHED(TBitmap) {}
PUBLISHED(TJPEGImage) {}
PUBLISHED(TIcon) {}
PUBLISHED(TMetafile) {}

namespace {

constexpr TColor Named[] = {clBlack, clMaroon, clGreen, clOlive,  clNavy, clPurple,  clTeal, clSilver,
                            clGray,  clRed,    clLime,  clYellow, clBlue, clFuchsia, clAqua, clWhite};

int BitsOf(TPixelFormat format) {
  constexpr int bits[] = {1, 4, 8, 16, 16, 24, 32};
  return bits[format];
}

QImage::Format FormatOf(TPixelFormat format, bool alpha) {
  switch (format) {
    case pf1bit: return QImage::Format_Mono;
    case pf4bit: return QImage::Format_Grayscale8;
    case pf8bit: return QImage::Format_Indexed8;
    case pf15bit: return QImage::Format_RGB555;
    case pf16bit: return QImage::Format_RGB16;
    case pf24bit: return QImage::Format_BGR888;
    default: return alpha ? QImage::Format_ARGB32 : QImage::Format_RGB32;
  }
}

TColor FromRgb(QRgb c) { return RGB(qRed(c), qGreen(c), qBlue(c)); }
QRgb ToRgb(TColor color) { return ToQt(color).rgb(); }

std::vector<TColor> StandardPalette(TPixelFormat format) {
  if (format == pf1bit) return {clBlack, clWhite};
  if (format == pf4bit) return {std::begin(Named), std::end(Named)};
  std::vector<TColor> all;
  for (int i = 0; i < 216; ++i) all.push_back(RGB(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51));
  for (int i = 0; i < 40; ++i) all.push_back(RGB(i * 6 + 5, i * 6 + 5, i * 6 + 5));
  return all;
}

// Finds the entry of a palette that is nearest to a colour; remembers what it found.
class TNearest {
 public:
  explicit TNearest(const std::vector<TColor>& palette) {
    for (TColor color : palette) palette_.push_back(ToRgb(color));
  }

  int operator()(QRgb color) {
    color |= 0xFF000000;
    if (color == last_) return index_;
    last_ = color;
    auto [found, is_new] = known_.try_emplace(color, 0);
    if (is_new) {
      int best = 1 << 30;
      for (std::size_t i = 0; i < palette_.size() && best > 0; ++i) {
        const int red = qRed(palette_[i]) - qRed(color), green = qGreen(palette_[i]) - qGreen(color),
                  blue = qBlue(palette_[i]) - qBlue(color);
        const int distance = red * red + green * green + blue * blue;
        if (distance < best) best = distance, found->second = static_cast<int>(i);
      }
    }
    return index_ = found->second;
  }

 private:
  std::vector<QRgb> palette_;
  std::unordered_map<QRgb, int> known_;
  QRgb last_ = 0;
  int index_ = 0;
};

void PutIndex(std::uint8_t* row, int x, TPixelFormat format, int index) {
  if (format == pf8bit) {
    row[x] = static_cast<std::uint8_t>(index);
  } else if (format == pf4bit) {
    std::uint8_t& pair = row[x / 2];
    pair = static_cast<std::uint8_t>(x % 2 ? (pair & 0xF0) | index : (pair & 0x0F) | index << 4);
  } else {
    const int bit = 0x80 >> x % 8;
    row[x / 8] = static_cast<std::uint8_t>(index ? row[x / 8] | bit : row[x / 8] & ~bit);
  }
}

int IndexAt(const std::uint8_t* row, int x, TPixelFormat format) {
  if (format == pf8bit) return row[x];
  if (format == pf4bit) return x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4;
  return row[x / 8] >> (7 - x % 8) & 1;
}

QImage NewRows(TPixelFormat format, bool alpha, int width, int height) {
  if (width <= 0 || height <= 0) return {};
  QImage rows(format == pf4bit ? (width + 1) / 2 : width, height, FormatOf(format, alpha));
  if (rows.isNull()) throw EInvalidGraphic("The picture is too large");
  return rows;
}

void TakePalette(TBitmap::TData& data, std::vector<TColor> palette) {
  palette.resize(std::size_t{1} << BitsOf(data.Format), clBlack);
  data.Palette = std::move(palette);
  if (data.Format == pf4bit || data.Rows.isNull()) return;
  QList<QRgb> table;
  for (TColor color : data.Palette) table.append(ToRgb(color));
  data.Rows.setColorTable(table);
}

// Puts a picture into the rows of a format with a palette.
void StoreIndexed(TBitmap::TData& data, const QImage& picture) {
  const QImage image = picture.convertToFormat(QImage::Format_ARGB32);
  TNearest nearest(data.Palette);
  for (int y = 0; y < data.Height; ++y) {
    auto* from = reinterpret_cast<const QRgb*>(image.constScanLine(y));
    std::uint8_t* row = data.Rows.scanLine(y);
    for (int x = 0; x < data.Width; ++x) PutIndex(row, x, data.Format, nearest(from[x]));
  }
}

std::vector<TColor> ColorsOf(const QImage& picture, std::size_t most) {
  const QImage image = picture.convertToFormat(QImage::Format_RGB32);
  std::vector<TColor> colors;
  std::unordered_map<QRgb, bool> seen;
  for (int y = 0; y < image.height(); ++y) {
    auto* row = reinterpret_cast<const QRgb*>(image.constScanLine(y));
    for (int x = 0; x < image.width(); ++x) {
      if (x > 0 && row[x] == row[x - 1]) continue;
      if (!seen.try_emplace(row[x], true).second) continue;
      if (colors.size() == most) return {};
      colors.push_back(FromRgb(row[x]));
    }
  }
  return colors;
}

// A few bytes must not claim much memory: beyond a megapixel, only what the file's best packing could hold.
QImage Decode(std::string_view bytes, const char* format, bool upright) {
  QByteArray view = QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
  QBuffer buffer(&view);
  buffer.open(QIODevice::ReadOnly);
  QImageReader reader(&buffer, format);
  reader.setAutoTransform(upright);
  const bool windows = bytes.starts_with("BM");
  const QSize size = reader.size();
  const std::int64_t pixels = std::int64_t{size.width()} * size.height();
  if (pixels > std::max<std::int64_t>(std::ssize(bytes) * (windows ? 128 : 1024), 1 << 20))
    throw EInvalidGraphic("Cannot read the picture: it is too large for its file");
  if (pixels > MostPixels) RaiseTooLarge(size.width(), size.height());

  QImage image;
  if (windows && !size.isEmpty()) {  // the library leaves pixels that the file lacks as it finds them
    image = QImage(size, reader.imageFormat());
    image.fill(image.depth() > 8 ? 0xFFFFFFFF : 0);
  }
  if (!reader.read(&image) || image.isNull())
    throw EInvalidGraphic("Cannot read the picture: " + reader.errorString().toStdString());
  return image;
}

// The library leaves the low bits of narrow samples empty, so that white comes out grey.
void FillLowBits(QImage& image, int green_bits) {
  const QRgb green = green_bits == 6 ? 0x300 : 0x700;
  for (int y = 0; y < image.height() && image.depth() == 32; ++y)
    for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), static_cast<std::size_t>(image.width())))
      pixel |= (pixel >> 5 & 0x070007) | (pixel >> green_bits & green);
}

void Encode(const QImage& image, TStream& stream, const char* format, int quality) {
  QBuffer buffer;
  buffer.open(QIODevice::WriteOnly);
  if (!image.save(&buffer, format, quality)) throw EInvalidGraphic("Cannot write the picture");
  stream.WriteAll({buffer.data().constData(), static_cast<std::size_t>(buffer.data().size())});
}

}  // namespace

// --- Pixels ------------------------------------------------------------------------------------------------

TBitmap FromQt(const QImage& picture) {
  auto data = std::make_shared<TBitmap::TData>();
  QImage image = picture;
  const bool mono = image.format() == QImage::Format_Mono || image.format() == QImage::Format_MonoLSB;
  if (image.format() == QImage::Format_Grayscale8) image = image.convertToFormat(QImage::Format_Indexed8);
  const bool indexed = (mono || image.format() == QImage::Format_Indexed8) && !image.hasAlphaChannel();
  data->Alpha = !indexed && image.hasAlphaChannel();
  data->Format = mono && indexed                           ? pf1bit
                 : indexed                                 ? pf8bit
                 : image.format() == QImage::Format_RGB16  ? pf16bit
                 : image.format() == QImage::Format_RGB555 ? pf15bit
                                                           : pf32bit;
  data->Rows = image.convertToFormat(FormatOf(data->Format, data->Alpha));
  data->Rows.setDevicePixelRatio(1);
  data->Width = image.width();
  data->Height = image.height();
  if (indexed) {
    std::vector<TColor> palette;
    for (QRgb color : data->Rows.colorTable()) palette.push_back(FromRgb(color));
    TakePalette(*data, palette);
  }
  return TBitmap(data);
}

QImage TBitmap::TData::Image() const {
  if (Format != pf4bit || Rows.isNull()) return Rows;
  QImage image(Width, Height, QImage::Format_Indexed8);
  QList<QRgb> table;
  for (TColor color : Palette) table.append(ToRgb(color));
  image.setColorTable(table);
  for (int y = 0; y < Height; ++y) {
    std::uint8_t* row = image.scanLine(y);
    const std::uint8_t* from = Rows.constScanLine(y);
    for (int x = 0; x < Width; ++x) row[x] = static_cast<std::uint8_t>(IndexAt(from, x, pf4bit));
  }
  return image;
}

TColor TBitmap::TData::Transparent() const {
  if (transparent != clDefault) return transparent;
  if (!Height) return clNone;
  if (Format <= pf8bit) return Palette[static_cast<std::size_t>(IndexAt(Rows.constScanLine(Height - 1), 0, Format))];
  return FromRgb(Rows.pixel(0, Height - 1));
}

const QImage& TBitmap::TData::Drawn() const {
  if (Format == pf32bit && !Alpha && Solid && transparent == clNone && !OnCanvas) return Rows;  // no copy
  if (!drawn.isNull() && !OnCanvas) return drawn;
  Scaled = {};
  drawn = Image().convertToFormat(QImage::Format_ARGB32_Premultiplied);
  if (const TColor key = Transparent(); key != clNone) {
    const QRgb out = ToRgb(key);
    for (int y = 0; y < Height; ++y) {
      auto* row = reinterpret_cast<QRgb*>(drawn.scanLine(y));
      for (int x = 0; x < Width; ++x)
        if (row[x] == out) row[x] = 0;
    }
  }
  return drawn;
}

TBitmap::TBitmap() : data_(std::make_shared<TData>()) {}
TBitmap::TBitmap(std::shared_ptr<TData> data) : data_(std::move(data)) {}

TBitmap::TBitmap(int width, int height, TPixelFormat format) : TBitmap() {
  data_->Format = format;
  SetSize(width, height);
}

TBitmap TBitmap::Clear(int width, int height) {
  TBitmap bitmap(width, height);
  TData& data = bitmap.Own();
  data.Alpha = true;
  data.Rows = NewRows(pf32bit, true, width, height);
  data.Rows.fill(0);
  return bitmap;
}

TBitmap::TBitmap(const TBitmap& other) : data_(other.Shared()) {}

TBitmap& TBitmap::operator=(const TBitmap& other) {
  data_ = other.Shared();
  Changed();
  return *this;
}

TBitmap::~TBitmap() = default;

std::shared_ptr<TBitmap::TData> TBitmap::Shared() const {
  if (!data_->OnCanvas) return data_;
  auto data = std::make_shared<TData>(*data_);
  if (data->Format <= pf8bit && data->Width) StoreIndexed(*data, *data->OnCanvas);
  data->OnCanvas = nullptr;
  data->drawn = data->Scaled = {};
  return data;
}

TBitmap::TData& TBitmap::Own() {
  if (data_.use_count() > 1 && !data_->OnCanvas) data_ = std::make_shared<TData>(*data_);
  data_->drawn = {};
  data_->Scaled = {};
  data_->Fine = nullptr;
  return *data_;
}

int TBitmap::Width() const { return data_->Width; }
int TBitmap::Height() const { return data_->Height; }
TPixelFormat TBitmap::PixelFormat() const { return data_->Format; }
bool TBitmap::HasAlpha() const { return data_->Alpha; }

void TBitmap::SetSize(int width, int height) {
  if (width < 0 || height < 0) throw EInvalidGraphic("A picture cannot have a negative size");
  TData& data = Renew();
  QImage rows = NewRows(data.Format, data.Alpha, width, height);
  if (data.Format <= pf8bit && data.Palette.empty()) data.Palette = StandardPalette(data.Format);
  if (!rows.isNull()) {
    const int white = data.Format <= pf8bit ? TNearest(data.Palette)(0xFFFFFFFF) : 255;
    std::memset(rows.bits(),
                white * (data.Format == pf1bit   ? 255
                         : data.Format == pf4bit ? 17
                                                 : 1),
                static_cast<std::size_t>(rows.sizeInBytes()));
  }
  const int bits = std::min(width, data.Width) * BitsOf(data.Format);
  const int last = 0xFF00 >> bits % 8 & 255;  // of a byte that the old picture fills in part
  for (int y = 0; y < std::min(height, data.Height) && bits > 0; ++y) {
    std::uint8_t* to = rows.scanLine(y);
    const std::uint8_t* from = data.Rows.constScanLine(y);
    std::memcpy(to, from, static_cast<std::size_t>(bits / 8));
    if (bits % 8) to[bits / 8] = static_cast<std::uint8_t>((from[bits / 8] & last) | (to[bits / 8] & ~last));
  }
  data.Rows = rows;
  data.Width = rows.isNull() ? 0 : width;
  data.Height = rows.isNull() ? 0 : height;
  if (data.Format <= pf8bit) TakePalette(data, data.Palette);
  Changed();
}

void TBitmap::Release() {
  TData& data = Renew();
  data.Rows = {};
  data.Width = data.Height = 0;
  Changed();
}

void TBitmap::SetPixelFormat(TPixelFormat format) {
  if (format == data_->Format) return;
  const auto fine = data_->Fine;
  TData& data = Renew();
  data.Fine = fine;
  const QImage image = data.Image();
  data.Format = format;
  data.Alpha = data.Alpha && format == pf32bit;
  data.Palette.clear();
  if (format <= pf8bit) {
    data.Rows = NewRows(format, false, data.Width, data.Height);
    auto palette = image.isNull() ? std::vector<TColor>() : ColorsOf(image, std::size_t{1} << BitsOf(format));
    const bool plain = format == pf1bit && std::all_of(palette.begin(), palette.end(), [](TColor color) {
                         return color == clBlack || color == clWhite;
                       });
    TakePalette(data, palette.empty() || plain ? StandardPalette(format) : palette);
    if (!image.isNull()) StoreIndexed(data, image);
  } else {
    data.Rows = image.convertToFormat(FormatOf(format, data.Alpha));
    data.Solid = true;
  }
  Changed();
}

void TBitmap::SetHasAlpha(bool value) {
  if (value == data_->Alpha || data_->Format != pf32bit) return;
  TData& data = Renew();
  data.Alpha = value;
  data.Solid = false;
  if (!data.Rows.isNull()) data.Rows.reinterpretAsFormat(FormatOf(pf32bit, value));
  Changed();
}

TColor TBitmap::Pixel(int x, int y) const {
  if (x < 0 || y < 0 || x >= Width() || y >= Height()) return clNone;
  if (data_->Format > pf8bit) return FromRgb(data_->Rows.pixel(x, y));
  return data_->Palette[static_cast<std::size_t>(IndexAt(data_->Rows.constScanLine(y), x, data_->Format))];
}

int TBitmap::Opacity(int x, int y) const {
  if (x < 0 || y < 0 || x >= Width() || y >= Height()) return 0;
  const TColor key = data_->Transparent();
  if (key != clNone && Pixel(x, y) == ColorToRGB(key)) return 0;
  return data_->Alpha ? qAlpha(data_->Rows.pixel(x, y)) : 255;
}

void TBitmap::SetPixel(int x, int y, TColor color) {
  if (x < 0 || y < 0 || x >= Width() || y >= Height()) return;
  TData& data = Own();
  if (data.Format <= pf8bit)
    PutIndex(data.Rows.scanLine(y), x, data.Format, TNearest(data.Palette)(ToRgb(color)));
  else
    data.Rows.setPixelColor(x, y, ToQt(color));
}

std::span<std::uint8_t> TBitmap::ScanLine(int row) {
  if (row < 0 || row >= Height()) throw EInvalidGraphic("Scan line index out of range");
  TData& data = Own();
  data.Solid = false;
  return {data.Rows.scanLine(row), static_cast<std::size_t>(data.Rows.bytesPerLine())};
}

std::span<const std::uint8_t> TBitmap::ScanLine(int row) const {
  if (row < 0 || row >= Height()) throw EInvalidGraphic("Scan line index out of range");
  return {data_->Rows.constScanLine(row), static_cast<std::size_t>(data_->Rows.bytesPerLine())};
}

std::span<const TColor> TBitmap::Palette() const { return data_->Palette; }

void TBitmap::SetPalette(std::span<const TColor> colors) {
  if (data_->Format > pf8bit) return;
  TakePalette(Own(), {colors.begin(), colors.end()});
  Changed();
}

TColor TBitmap::TransparentColor() const { return data_->transparent; }

void TBitmap::SetTransparentColor(TColor color) {
  const auto fine = data_->Fine;
  Own().transparent = color;
  if (fine) {
    TBitmap twice = *fine;
    twice.SetTransparentColor(color);
    SetFine(twice);
  }
  Changed();
}

// --- Pictures from pictures --------------------------------------------------------------------------------

TBitmap TBitmap::Mask(TColor transparent) const {
  TBitmap copy(*this);
  copy.SetTransparentColor(transparent);
  return copy.Mask();
}

TBitmap TBitmap::Mask() const {
  const QImage& drawn = data_->Drawn();
  TBitmap mask(Width(), Height(), pf1bit);
  for (int y = 0; y < Height(); ++y) {
    auto* from = reinterpret_cast<const QRgb*>(drawn.constScanLine(y));
    const auto row = mask.ScanLine(y);
    for (int x = 0; x < Width(); ++x) PutIndex(row.data(), x, pf1bit, qAlpha(from[x]) < 128);
  }
  return mask;
}

TBitmap TBitmap::Part(const TRect& rect) const {
  const TRect part = rect * TRect{0, 0, Width(), Height()};
  TBitmap result;
  TData& data = *result.data_;
  data.Format = data_->Format;
  data.Alpha = data_->Alpha;
  data.Solid = data_->Solid;
  data.Palette = data_->Palette;
  data.transparent = data_->Transparent();
  if (part.Empty()) return result;
  data.Width = part.Width();
  data.Height = part.Height();
  if (data.Format != pf4bit) {
    data.Rows = data_->Rows.copy(ToQt(part));
  } else {
    data.Rows = NewRows(pf4bit, false, data.Width, data.Height);
    for (int y = 0; y < data.Height; ++y)
      for (int x = 0; x < data.Width; ++x)
        PutIndex(data.Rows.scanLine(y), x, pf4bit,
                 IndexAt(data_->Rows.constScanLine(part.Top + y), part.Left + x, pf4bit));
  }
  if (data_->Fine) result.SetFine(data_->Fine->Part({part.Left * 2, part.Top * 2, part.Right * 2, part.Bottom * 2}));
  return result;
}

TBitmap TBitmap::Stretched(int width, int height) const {
  if (Empty() || width <= 0 || height <= 0) return {};
  const bool soft = data_->Alpha || data_->transparent != clNone;
  const QImage& from = data_->Drawn();
  const QImage image = from.scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  return FromQt(soft ? image : image.convertToFormat(QImage::Format_RGB32));
}

TBitmap TBitmap::Disabled() const {
  QImage image = data_->Drawn().convertToFormat(QImage::Format_ARGB32);
  for (int y = 0; y < image.height(); ++y) {
    auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
    for (int x = 0; x < image.width(); ++x) {
      const int grey = qGray(row[x]);  // a warm grey, as everything that is disabled
      row[x] = qRgba(std::min(grey + 8, 255), grey, std::max(grey - 12, 0), qAlpha(row[x]) * 45 / 100);
    }
  }
  TBitmap result = FromQt(image);
  if (data_->Fine) result.SetFine(data_->Fine->Disabled());
  return result;
}

void TBitmap::SetFine(const TBitmap& twice) {
  const bool fits = twice.Width() == 2 * Width() && twice.Height() == 2 * Height();
  Own().Fine = fits ? std::make_shared<TBitmap>(twice) : nullptr;
}

const TBitmap* TBitmap::Fine() const { return data_->Fine.get(); }

TRegion RegionOf(const TBitmap& bitmap, TColor transparent) {
  TRegion region;
  if (bitmap.Empty()) return region;
  const QRgb key = ToRgb(transparent == clNone ? bitmap.Pixel(0, bitmap.Height() - 1) : transparent);
  const QImage image = bitmap.Data().Image().convertToFormat(QImage::Format_RGB32);
  for (int y = 0; y < image.height(); ++y) {
    auto* row = reinterpret_cast<const QRgb*>(image.constScanLine(y));
    for (int x = 0; x < image.width();) {
      while (x < image.width() && (row[x] | 0xFF000000) == key) ++x;
      const int start = x;
      while (x < image.width() && (row[x] | 0xFF000000) != key) ++x;
      region.AddRun(y, start, x);
    }
  }
  return region;
}

// --- Drawing -----------------------------------------------------------------------------------------------

namespace {

// What a bitmap's canvas draws on: its own rows, or a picture that goes back into them at the end.
struct TSurface {
  TSurface(TBitmap& bitmap, std::shared_ptr<TBitmap::TData> data) : Bitmap(bitmap), Data(std::move(data)) {
    const bool indexed = Data->Format <= pf8bit;
    if (indexed) Copy = Data->Image().convertToFormat(QImage::Format_RGB32);
    if (Data->Width == 0) Copy = QImage(1, 1, QImage::Format_RGB32);  // the painter needs something
    QImage& target = indexed || Data->Width == 0 ? Copy : Data->Rows;
    Before = std::exchange(Data->OnCanvas, &target);
    Device = std::make_unique<TCanvas::TDevice>(&target, 1, QRegion(0, 0, Data->Width, Data->Height));
  }
  ~TSurface() {
    Device = nullptr;  // ends the painter
    Data->OnCanvas = Before;
    Data->drawn = Data->Scaled = {};
    if (Data->Format <= pf8bit && Data->Width) StoreIndexed(*Data, Copy);
    Guarded();
  }
  void Guarded() noexcept {
    try {
      Bitmap.Changed();
    } catch (const std::exception&) {
      // A picture that cannot be shown has still been drawn.
    }
  }

  TBitmap& Bitmap;
  std::shared_ptr<TBitmap::TData> Data;
  const QImage* Before;  // that of a canvas that was there already
  QImage Copy;
  std::unique_ptr<TCanvas::TDevice> Device;
};

struct TBitmapCanvas : private TSurface, TCanvas {  // a base, so that it outlives the canvas
  TBitmapCanvas(TBitmap& bitmap, std::shared_ptr<TBitmap::TData> data)
      : TSurface(bitmap, std::move(data)), TCanvas(*TSurface::Device, {0, 0, bitmap.Width(), bitmap.Height()}) {}
};

}  // namespace

std::unique_ptr<TCanvas> TBitmap::Canvas() {
  Own();
  return std::make_unique<TBitmapCanvas>(*this, data_);
}

namespace {

// Made once for each size. A photo is made smaller straight from its rows: no second one of its size is kept.
const QImage& Scaled(const TBitmap::TData& data, QSize size) {
  const bool opaque = data.Format > pf8bit && !data.Alpha && data.transparent == clNone;
  if (!opaque || data.OnCanvas || size.width() >= data.Width || size.height() >= data.Height) {
    const QImage& image = data.Drawn();
    if (data.Scaled.size() != size) data.Scaled = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  } else if (data.Scaled.size() != size) {
    data.Scaled =
        data.Rows.convertToFormat(QImage::Format_RGB32).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(data.Scaled.bits()), data.Scaled.sizeInBytes() / 4))
      pixel |= 0xFF000000;  // the rows' fourth bytes may be anything
  }
  return data.Scaled;
}

// On paper, or turned.
void DrawSmoothly(QPainter& painter, const QRect& target, const TBitmap::TData& picture) {
  constexpr int fine = 300;  // dots per inch: whole photos would make a year's pages too large to send
  const QRectF dots = painter.worldTransform().mapRect(QRectF(target));
  const QSize size = (dots.size() * fine / painter.device()->logicalDpiX()).toSize();
  const bool printed = painter.device()->devType() != QInternal::Image;
  const bool finer = printed && !size.isEmpty() && size.width() < picture.Width && size.height() < picture.Height;
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(target, finer ? Scaled(picture, size) : picture.Drawn());
}

// In the screen's own pixels: what has the right size is copied as it is, and neighbours leave no seam.
void DrawInPixels(QPainter& painter, const TRect& target, const TBitmap::TData& picture) {
  const QTransform placed = painter.worldTransform();
  const QPointF first = placed.map(QPointF(target.Left, target.Top)),
                last = placed.map(QPointF(target.Right, target.Bottom));
  const QPoint from(static_cast<int>(std::lround(first.x())), static_cast<int>(std::lround(first.y())));
  const QSize size(std::max(static_cast<int>(std::lround(last.x())) - from.x(), 1),
                   std::max(static_cast<int>(std::lround(last.y())) - from.y(), 1));
  const bool much_smaller = size.width() * 2 <= picture.Width || size.height() * 2 <= picture.Height;
  const std::int64_t pixels = std::int64_t{size.width()} * size.height();
  const bool large = pixels > 256 * 256 && pixels <= MostShown;
  painter.resetTransform();
  if (size == QSize(picture.Width, picture.Height)) {
    painter.drawImage(from, picture.Drawn());
  } else if (much_smaller || large) {  // worth keeping: a photo, a wallpaper
    painter.drawImage(from, Scaled(picture, size));
  } else {
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(QRect(from, size), picture.Drawn());
  }
  painter.setWorldTransform(placed);
}

}  // namespace

void TBitmap::Draw(TCanvas& canvas, const TRect& rect) const {
  if (Empty() || rect.Empty()) return;
  if (canvas.CopyMode != cmSrcCopy) return canvas.CopyRect(rect, *this, {0, 0, Width(), Height()});
  const TRect target = canvas.Placed(rect);
  TCanvas::TDevice& device = canvas.Use();
  const TData& best = data_->Fine && device.Scale > 1 ? data_->Fine->Data() : *data_;
  QPainter& painter = device.Painter;
  const bool printed = painter.device()->devType() != QInternal::Image;
  if (printed || painter.worldTransform().type() > QTransform::TxScale)
    DrawSmoothly(painter, ToQt(target), best);
  else
    DrawInPixels(painter, target, best);
}

// --- Files -------------------------------------------------------------------------------------------------

void TBitmap::LoadFromStream(TStream& stream) {
  const std::int64_t start = stream.Position();
  std::string bytes = stream.ReadRest();
  const auto length = static_cast<std::int64_t>(bytes.starts_with("BM") ? LowFirstAt(bytes, 2, 4) : 0);
  if (length > 54 && length <= std::ssize(bytes)) stream.Seek(start + length, soBeginning);  // more may follow
  if (IsBareBitmap(bytes)) bytes = BitmapFile(bytes);
  QImage image = Decode(bytes, nullptr, false);
  const std::string_view bare = std::string_view(bytes).substr(bytes.starts_with("BM") ? 14 : bytes.size());
  const std::uint64_t bits = BitsOfBareBitmap(bare);
  if (bits == 16) FillLowBits(image, LowFirstAt(bare, 16, 4) == 3 && LowFirstAt(bare, 44, 4) == 0x7E0 ? 6 : 5);
  *this = FromQt(image);
  if (bits == 4) SetPixelFormat(pf4bit);
  if (bits == 24) SetPixelFormat(pf24bit);
}

void TBitmap::SaveToStream(TStream& stream) const {
  const TData& data = *data_;
  const bool masks = data.Format == pf16bit || data.Alpha;  // says which bits are which colour
  const std::uint32_t info = masks ? 108 : 40, colors = static_cast<std::uint32_t>(data.Palette.size());
  const auto row = data.Rows.isNull() ? 0 : static_cast<std::uint32_t>(data.Rows.bytesPerLine());
  const std::uint32_t start = 14 + info + 4 * colors, size = start + row * static_cast<std::uint32_t>(data.Height);
  std::string bytes = "BM";
  bytes.reserve(size);
  for (std::uint32_t value : {size, 0u, start, info, std::uint32_t(data.Width), std::uint32_t(data.Height)})
    bytes += LowFirst(value, 4);
  bytes += LowFirst(1, 2) + LowFirst(static_cast<std::uint64_t>(BitsOf(data.Format)), 2);
  for (std::uint32_t value : {masks ? 3u : 0u, size - start, 3780u, 3780u, colors, 0u}) bytes += LowFirst(value, 4);
  if (masks) {
    if (data.Alpha)
      for (std::uint32_t mask : {0xFF0000u, 0xFF00u, 0xFFu, 0xFF000000u}) bytes += LowFirst(mask, 4);
    else
      for (std::uint32_t mask : {0xF800u, 0x7E0u, 0x1Fu, 0u}) bytes += LowFirst(mask, 4);
    bytes += LowFirst(0x73524742, 4);  // sRGB
    bytes.append(108 - 40 - 20, '\0');
  }
  for (TColor color : data.Palette) bytes += LowFirst(ToRgb(color) & 0xFFFFFF, 4);
  for (int y = data.Height - 1; y >= 0; --y)
    bytes.append(reinterpret_cast<const char*>(data.Rows.constScanLine(y)), row);
  stream.WriteAll(bytes);
}

void TBitmap::SaveToFile(const std::string& path) const {
  if (!LowerCase(path).ends_with(".png")) return inherited::SaveToFile(path);
  TMemoryStream stream;
  Encode(data_->Drawn(), stream, "PNG", -1);
  WriteFile(path, stream.Bytes());
}

void TJPEGImage::LoadFromStream(TStream& stream) {
  TBitmap::operator=(FromQt(Decode(stream.ReadRest(), "jpeg", true)));
}

void TJPEGImage::SaveToStream(TStream& stream) const { Encode(Data().Image(), stream, "JPEG", CompressionQuality); }

void TIcon::LoadFromStream(TStream& stream) {
  const std::string best = BestOfIcon(stream.ReadRest());
  TBitmap::operator=(FromQt(Decode(best, best.starts_with("\x89PNG") ? "png" : "ico", false)));
}

void TMetafile::LoadFromStream(TStream&) { throw EInvalidGraphic("Metafiles cannot be shown here"); }
