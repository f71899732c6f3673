#include "platform/graphics/qt_canvas.h"

#include <QtCore/QVarLengthArray>
#include <QtGui/QGlyphRun>
#include <QtGui/QPainterPath>

#include <cmath>

#include "platform/core/text.h"

QColor ToQt(TColor color) {
  const std::uint32_t value = ColorToRGB(color);
  return QColor(value & 255, value >> 8 & 255, value >> 16 & 255);
}

QRegion ToQt(const TRegion& region) {
  std::vector<QRect> rects;
  rects.reserve(region.Rects().size());
  for (const TRect& rect : region.Rects()) rects.push_back(ToQt(rect));
  QRegion result;
  result.setRects(rects.data(), static_cast<int>(rects.size()));
  return result;
}

// The shape that clips a canvas besides its rectangle, in device pixels at 96 dpi.
struct TCanvas::TShape {
  QRegion Region;
};

TCanvas::TCanvas(TDevice& device, const TRect& rect)
    : device_(&device), origin_(rect.TopLeft()), clip_(rect), width_(rect.Width()) {}

TCanvas::TCanvas(TCanvas& whole, const TRect& part)
    : Font(whole.Font),
      Pen(whole.Pen),
      Brush(whole.Brush),
      device_(whole.device_),
      origin_(whole.origin_ + whole.Placed(part).TopLeft()),
      clip_(whole.clip_ * whole.Placed(part).Moved(whole.origin_)),
      width_(part.Width()),
      mirrored_(whole.mirrored_),
      shape_(whole.shape_),
      turned_around_(whole.turned_around_ - part.TopLeft()),
      turned_(whole.turned_) {}

TCanvas::~TCanvas() {
  if (device_ && device_->User == this) device_->User = nullptr;
}

TCanvas::TDevice& TCanvas::Use() {
  TDevice& device = *device_;
  if (device.User == this) return device;
  device.User = this;
  QRegion region = device.Visible & ToQt(clip_);
  if (shape_) region &= shape_->Region;
  QPainter& painter = device.Painter;
  // Clipping is set in the screen's own pixels: a scaled region would become a path, which is slow.
  painter.resetTransform();
  auto scaled = [&](const QRect& r) {
    auto at = [&](int v) { return static_cast<int>(std::lround(v * device.Scale)); };
    return QRect(QPoint(at(r.x()), at(r.y())), QPoint(at(r.x() + r.width()) - 1, at(r.y() + r.height()) - 1));
  };
  if (region.rectCount() <= 1) {
    painter.setClipRect(scaled(region.boundingRect()));
  } else {
    std::vector<QRect> rects;
    for (const QRect& rect : region) rects.push_back(scaled(rect));
    QRegion exact;
    exact.setRects(rects.data(), static_cast<int>(rects.size()));
    painter.setClipRegion(exact);
  }
  painter.scale(device.Scale, device.Scale);
  painter.translate(origin_.X, origin_.Y);
  if (turned_ != 0) {
    painter.translate(turned_around_.X, turned_around_.Y);
    painter.rotate(-turned_);
    painter.translate(-turned_around_.X, -turned_around_.Y);
  }
  return device;
}

TRect TCanvas::ClipRect() const {
  return Placed((clip_ * FromQt(device_->Visible.boundingRect())).Moved(-origin_.X, -origin_.Y));
}

void TCanvas::ClipTo(const TRegion& shape) {
  QRegion region;
  for (const TRect& rect : shape.Rects()) region += ToQt(Placed(rect).Moved(origin_));
  if (shape_) region &= shape_->Region;
  shape_ = std::make_shared<TShape>(TShape{region});
  device_->User = nullptr;
}

void TCanvas::ExcludeClipRect(const TRect& rect) {
  QRegion region = (shape_ ? shape_->Region : QRegion(ToQt(clip_))) - ToQt(Placed(rect).Moved(origin_));
  shape_ = std::make_shared<TShape>(TShape{region});
  device_->User = nullptr;
}

void TCanvas::Rotate(TPoint around, double degrees) {
  turned_ = degrees;
  turned_around_ = around;
  device_->User = nullptr;
}

// --- Shapes ------------------------------------------------------------------------------------------------

void TCanvas::FillRect(const TRect& rect, TColor color) {
  if (rect.Empty() || color == clNone) return;
  Use().Painter.fillRect(ToQt(Placed(rect)), ToQt(color));
}

void TCanvas::FillRect(const TRect& rect) {
  if (Brush.Style == bsSolid) FillRect(rect, Brush.Color);
  if (Brush.Style == bsPattern && Brush.Pattern)
    Use().Painter.fillRect(ToQt(Placed(rect)), QBrush(Brush.Pattern->Data().Drawn()));
}

void TCanvas::FrameRect(const TRect& rect, TColor color, int width) {
  if (rect.Empty()) return;
  const TRect r = Placed(rect);
  QPainter& painter = Use().Painter;
  const QColor fill = ToQt(color);
  const int w = std::min({width, r.Width(), r.Height()});
  painter.fillRect(r.Left, r.Top, r.Width(), w, fill);
  painter.fillRect(r.Left, r.Bottom - w, r.Width(), w, fill);
  painter.fillRect(r.Left, r.Top + w, w, r.Height() - 2 * w, fill);
  painter.fillRect(r.Right - w, r.Top + w, w, r.Height() - 2 * w, fill);
}

void TCanvas::Rectangle(const TRect& rect) {
  const bool framed = Pen.Style != psClear;
  FillRect(framed ? rect.Shrunk(Pen.Width) : rect);
  if (framed) FrameRect(rect, Pen.Color, Pen.Width);
}

void TCanvas::Line(int x1, int y1, int x2, int y2) {
  if (Pen.Style == psClear) return;
  QPainter& painter = Use().Painter;
  const QColor color = ToQt(Pen.Color);
  const auto fill = [&](int x, int y, int wide, int high) {
    painter.fillRect(ToQt(Placed(TRect::Of(x, y, wide, high))), color);
  };
  const int period = Pen.Style == psDash ? 6 : Pen.Style == psDot ? 2 : 1;
  const int steps = std::max(std::abs(x2 - x1), std::abs(y2 - y1));
  if (period == 1 && (x1 == x2 || y1 == y2)) {
    const int left = x1 <= x2 ? x1 : x2 + 1, top = y1 <= y2 ? y1 : y2 + 1;
    const int half = Pen.Width / 2;
    if (steps == 0) return;
    if (y1 == y2)
      fill(left, top - half, steps, Pen.Width);
    else
      fill(left - half, top, Pen.Width, steps);
    return;
  }
  if (period == 1 && Pen.Width > 1) {  // a slanting stroke, as in ticks
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color, Pen.Width, Qt::SolidLine, Qt::RoundCap));
    const auto at = [&](int x, int y) { return QPointF(mirrored_ ? width_ - x - 0.5 : x + 0.5, y + 0.5); };
    painter.drawLine(at(x1, y1), at(x2, y2));
    return painter.setRenderHint(QPainter::Antialiasing, false);
  }
  for (int i = 0; i < steps; ++i)
    if (i % period < (period + 1) / 2)
      fill(x1 + static_cast<int>(std::lround(double(x2 - x1) * i / steps)),
           y1 + static_cast<int>(std::lround(double(y2 - y1) * i / steps)), Pen.Width, Pen.Width);
}

namespace {

void DrawPath(QPainter& painter, const QPainterPath& path, const TPen& pen, const TBrush& brush) {
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(pen.Style == psClear ? QPen(Qt::NoPen) : QPen(ToQt(pen.Color), pen.Width));
  painter.setBrush(brush.Style == bsClear ? QBrush(Qt::NoBrush) : QBrush(ToQt(brush.Color)));
  painter.drawPath(path);
  painter.setRenderHint(QPainter::Antialiasing, false);
}

QRectF Outline(const TRect& r, const TPen& pen) {
  const double half = pen.Style == psClear ? 0 : pen.Width / 2.0;
  return {r.Left + half, r.Top + half, r.Width() - 2 * half, r.Height() - 2 * half};
}

}  // namespace

void TCanvas::RoundRect(const TRect& rect, int corner_width, int corner_height) {
  QPainterPath path;
  path.addRoundedRect(Outline(Placed(rect), Pen), corner_width / 2.0, corner_height / 2.0);
  DrawPath(Use().Painter, path, Pen, Brush);
}

void TCanvas::Ellipse(const TRect& rect) {
  QPainterPath path;
  path.addEllipse(Outline(Placed(rect), Pen));
  DrawPath(Use().Painter, path, Pen, Brush);
}

void TCanvas::Polygon(std::span<const TPoint> points) {
  QPainterPath path;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const QPointF at(mirrored_ ? width_ - points[i].X : points[i].X, points[i].Y);
    i == 0 ? path.moveTo(at) : path.lineTo(at);
  }
  path.closeSubpath();
  DrawPath(Use().Painter, path, Pen, Brush);
}

void TCanvas::GradientRect(const TRect& target, TColor first, TColor last, bool vertical) {
  const TRect rect = Placed(target);
  if (mirrored_ && !vertical) std::swap(first, last);
  QLinearGradient gradient(rect.Left, rect.Top, vertical ? rect.Left : rect.Right, vertical ? rect.Bottom : rect.Top);
  gradient.setColorAt(0, ToQt(first));
  gradient.setColorAt(1, ToQt(last));
  Use().Painter.fillRect(ToQt(rect), gradient);
}

// --- Pictures ----------------------------------------------------------------------------------------------

void TCanvas::Draw(int x, int y, const TGraphic& graphic) {
  graphic.Draw(*this, TRect::Of(x, y, graphic.Width(), graphic.Height()));
}

void TCanvas::StretchDraw(const TRect& target, const TGraphic& graphic) { graphic.Draw(*this, target); }

void TCanvas::DrawBlended(const TRect& target, const TGraphic& graphic, int opacity) {
  QPainter& painter = Use().Painter;
  painter.setOpacity(opacity / 255.0);
  graphic.Draw(*this, target);
  painter.setOpacity(1);
}

void TCanvas::CopyRect(const TRect& target, const TBitmap& source, const TRect& part) {
  if (source.Empty() || target.Empty() || part.Empty()) return;
  QPainter& painter = Use().Painter;
  painter.setRenderHint(QPainter::SmoothPixmapTransform,
                        target.Width() != part.Width() || target.Height() != part.Height() || device_->Scale != 1);
  if (CopyMode == cmSrcCopy) {
    const TBitmap::TData& data = source.Data();
    if (data.Fine && device_->Scale > 1)
      return painter.drawImage(ToQt(Placed(target)), data.Fine->Data().Drawn(),
                               QRect(part.Left * 2, part.Top * 2, part.Width() * 2, part.Height() * 2));
    return painter.drawImage(ToQt(Placed(target)), data.Drawn(), ToQt(part));
  }
  constexpr QPainter::CompositionMode modes[] = {
      QPainter::CompositionMode_SourceOver,          QPainter::RasterOp_SourceOrDestination,
      QPainter::RasterOp_SourceAndDestination,       QPainter::RasterOp_SourceXorDestination,
      QPainter::RasterOp_SourceAndNotDestination,    QPainter::RasterOp_NotSource,
      QPainter::RasterOp_NotSourceAndNotDestination, QPainter::RasterOp_NotSourceOrDestination};
  painter.setCompositionMode(modes[CopyMode]);
  painter.drawImage(ToQt(Placed(target)), source.Data().Image().convertToFormat(QImage::Format_RGB32), ToQt(part));
  painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}

void TCanvas::InvertRect(const TRect& rect) {
  QPainter& painter = Use().Painter;
  painter.setCompositionMode(QPainter::RasterOp_NotDestination);
  painter.fillRect(ToQt(Placed(rect)), Qt::black);
  painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}

namespace {

// The picture where the mask is black, in its own pixels or in one colour.
QImage Masked(const TBitmap& mask, const QImage* picture, QRgb color) {
  const QImage shape = mask.Data().Image().convertToFormat(QImage::Format_RGB32);
  QImage result(shape.size(), QImage::Format_ARGB32_Premultiplied);
  for (int y = 0; y < shape.height(); ++y) {
    auto* from = reinterpret_cast<const QRgb*>(shape.constScanLine(y));
    auto* to = reinterpret_cast<QRgb*>(result.scanLine(y));
    for (int x = 0; x < shape.width(); ++x) {
      const bool shown = (from[x] & 0xFFFFFF) == 0 && (!picture || picture->valid(x, y));
      to[x] = !shown ? 0 : picture ? picture->pixel(x, y) | 0xFF000000 : color;
    }
  }
  return result;
}

}  // namespace

void TCanvas::DrawMasked(int x, int y, const TBitmap& bitmap, const TBitmap& mask) {
  if (mask.Empty() || bitmap.Empty()) return;
  const QImage picture = bitmap.Data().Image();
  const int left = Placed(TRect::Of(x, y, mask.Width(), mask.Height())).Left;
  Use().Painter.drawImage(left, y, Masked(mask, &picture, 0));
}

void TCanvas::FillMask(int x, int y, const TBitmap& mask, TColor color) {
  if (mask.Empty()) return;
  const int left = Placed(TRect::Of(x, y, mask.Width(), mask.Height())).Left;
  Use().Painter.drawImage(left, y, Masked(mask, nullptr, ::ToQt(color).rgb()));
}

void TCanvas::DrawEmbossed(int x, int y, const TBitmap& mask) {
  FillMask(x + 1, y + 1, mask, clBtnHighlight);
  FillMask(x, y, mask, clBtnShadow);
}

// --- Text --------------------------------------------------------------------------------------------------

void TCanvas::TextOut(int x, int y, std::string_view text, int spread) { TextOut(x, y, ToWide(text), spread); }

void TCanvas::TextOut(int x, int y, std::u16string_view text, int spread) {
  if (text.empty()) return;
  QPainter& painter = Use().Painter;
  const TFontFace& face = Font.Face();
  TTextMeasurer& measurer = TextMeasurer();
  const int baseline = y + face.Metrics().Ascent;
  if (mirrored_) x = width_ - x - ::TextWidth(Font, text) - spread;

  // Each glyph stands where measuring says, whoever measures: carets and columns always fit the text.
  QVarLengthArray<quint32, 128> glyphs;
  QVarLengthArray<QPointF, 128> places;
  int at = 0;
  const int blanks = spread ? static_cast<int>(std::count(text.begin(), text.end(), u' ')) : 0;
  const int more = blanks ? spread * 64 / blanks : 0;
  painter.setPen(ToQt(Font.Color()));
  for (char16_t character : text) {
    if (const quint32 glyph = face.Glyph(character).Index) {
      glyphs.append(glyph);
      places.append(QPointF(at / 64.0, 0));
    } else {
      painter.setFont(face.Font());
      painter.drawText(QPointF(x + at / 64.0, baseline), QString(QChar(character)));
    }
    at += measurer.Advance(face, character) + (character == ' ' ? more : 0);
  }
  QGlyphRun run;
  run.setRawFont(face.Raw());
  run.setRawData(glyphs.constData(), places.constData(), static_cast<int>(glyphs.size()));
  painter.drawGlyphRun(QPointF(x, baseline), run);

  const int width = (at + 32) / 64;
  const int thick = std::max(1, face.Metrics().Height / 16);
  if (face.Style.Has(fsUnderline)) painter.fillRect(x, baseline + 1, width, thick, painter.pen().color());
  if (face.Style.Has(fsStrikeOut))
    painter.fillRect(x, baseline - face.Metrics().Ascent / 3, width, thick, painter.pen().color());
}
