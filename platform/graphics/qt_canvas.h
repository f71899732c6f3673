#pragma once

// For the layer's Qt files only.

#include <QtGui/QFont>
#include <QtGui/QImage>
#include <QtGui/QPainter>
#include <QtGui/QRawFont>
#include <QtGui/QRegion>

#include "platform/graphics/canvas.h"

struct TFontFace {
  std::string name;
  int height;
  TFontStyles style;

  // Measured at the first use: a font may be set before there is a screen.
  const QFont& Font() const;
  const QRawFont& Raw() const;
  const TFontMetrics& Metrics() const;
  struct TGlyph {
    quint32 index = 0;
    int advance = -1;
  };  // advance in 1/64 pixel
  const TGlyph& Glyph(char16_t character) const;

 private:
  mutable QFont font_;
  mutable QRawFont raw_;
  mutable TFontMetrics metrics_{};
  mutable std::array<TGlyph, 0x2200> glyphs_;
};

// The surface behind canvases. `visible` is what has to be painted, in the surface's 96 dpi pixels.
struct TCanvas::TDevice {
  TDevice(QPaintDevice* target, double scale, const QRegion& visible)
      : painter(target), scale(scale), visible(visible) {}

  QPainter painter;
  double scale;
  QRegion visible;
  const TCanvas* user = nullptr;
};

struct TBitmap::TData {
  TPixelFormat format = pf32bit;
  bool alpha = false;
  bool solid = true;  // the fourth bytes that are no opacity are 255, as the painter wants them
  int width = 0, height = 0;
  QImage rows;  // as ScanLine gives them. 4 bits a pixel, which Qt has not, are bytes of two pixels each
  std::vector<TColor> palette;
  TColor transparent = clNone;
  std::shared_ptr<const TBitmap> fine;
  mutable QImage drawn;   // converted for the painter, the transparent colour cut out
  mutable QImage scaled;  // the same, made much smaller: photos are larger than their place

  QImage Image() const;  // the picture with nothing cut out
  const QImage& Drawn() const;
  TColor Transparent() const;  // clDefault replaced by the colour it stands for
};
TBitmap FromQt(const QImage& image);

QColor ToQt(TColor color);
inline QRect ToQt(const TRect& r) { return {r.Left, r.Top, r.Width(), r.Height()}; }
inline TRect FromQt(const QRect& r) { return TRect::Of(r.x(), r.y(), r.width(), r.height()); }
QRegion ToQt(const TRegion& region);
