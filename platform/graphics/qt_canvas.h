#pragma once

// For the layer's Qt files only.

#include <QtGui/QFont>
#include <QtGui/QImage>
#include <QtGui/QPainter>
#include <QtGui/QRawFont>
#include <QtGui/QRegion>

#include <unordered_map>

#include "platform/graphics/canvas.h"

struct TFontFace {
  std::string Name;
  int Height;
  TFontStyles Style;

  // Measured at the first use: a font may be set before there is a screen.
  const QFont& Font() const;
  const QRawFont& Raw() const;
  const TFontMetrics& Metrics() const;
  struct TGlyph {
    quint32 Index = 0;
    int Advance = -1;
  };  // advance in 1/64 pixel
  const TGlyph& Glyph(char16_t character) const;

 private:
  mutable QFont font_;
  mutable QRawFont raw_;
  mutable TFontMetrics metrics_{};
  mutable std::array<TGlyph, 0x2200> glyphs_;
  mutable std::unordered_map<char16_t, TGlyph> rare_glyphs_;  // of the characters behind those
};

// The surface behind canvases. `visible` is what has to be painted, in the surface's 96 dpi pixels.
struct TCanvas::TDevice {
  TDevice(QPaintDevice* target, double scale, const QRegion& visible)
      : Painter(target), Scale(scale), Visible(visible) {}

  QPainter Painter;
  double Scale;
  QRegion Visible;
  const TCanvas* User = nullptr;
};

struct TBitmap::TData {
  TPixelFormat Format = pf32bit;
  bool Alpha = false;
  bool Solid = true;  // the fourth bytes that are no opacity are 255, as the painter wants them
  int Width = 0, Height = 0;
  const QImage* OnCanvas = nullptr;  // what a canvas is drawing on; meanwhile no other bitmap shares these data
  QImage Rows;  // as ScanLine gives them. 4 bits a pixel, which Qt has not, are bytes of two pixels each
  std::vector<TColor> Palette;
  TColor transparent = clNone;
  std::shared_ptr<const TBitmap> Fine;
  mutable QImage drawn;   // converted for the painter, the transparent colour cut out
  mutable QImage Scaled;  // the same, made much smaller: photos are larger than their place

  QImage Image() const;  // the picture with nothing cut out
  const QImage& Drawn() const;
  TColor Transparent() const;  // clDefault replaced by the colour it stands for
};
TBitmap FromQt(const QImage& image);

constexpr std::int64_t MostShown = 4096 * 4096;  // pixels: of a picture that is drawn larger, only a part ever shows

QColor ToQt(TColor color);
inline QRect ToQt(const TRect& r) { return {r.Left, r.Top, r.Width(), r.Height()}; }
inline TRect FromQt(const QRect& r) { return TRect::Of(r.x(), r.y(), r.width(), r.height()); }
QRegion ToQt(const TRegion& region);
