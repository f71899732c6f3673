#include "platform/graphics/mixing.h"
#include "platform/graphics/qt_canvas.h"

namespace {

const QImage* SolidSurface(const QPainter& painter) {
  if (painter.worldTransform().type() > QTransform::TxScale || painter.device()->devType() != QInternal::Image)
    return nullptr;
  const auto* image = static_cast<const QImage*>(painter.device());
  return image->hasAlphaChannel() ? nullptr : image;
}

void MixInto(QImage& there, const QImage& source, TMixRule rule) {
  for (int y = 0; y < there.height(); ++y) {
    const auto* from = reinterpret_cast<const QRgb*>(source.constScanLine(y));
    auto* to = reinterpret_cast<QRgb*>(there.scanLine(y));
    for (int x = 0; x < there.width(); ++x) {
      const auto mixed = [&](int (*channel)(QRgb)) { return rule(channel(from[x]), channel(to[x]), qAlpha(from[x])); };
      to[x] = qRgb(mixed(qRed), mixed(qGreen), mixed(qBlue));
    }
  }
}

}  // namespace

void DrawMixed(TCanvas& canvas, const TRect& target, const TBitmap& picture, TMixRule rule) {
  if (picture.Empty() || target.Empty()) return;
  QPainter& painter = canvas.Use().Painter;
  const QTransform placed = painter.worldTransform();
  const QRect whole = placed.mapRect(ToQt(canvas.Placed(target)));  // in the screen's own pixels
  const QImage* surface = SolidSurface(painter);
  if (!surface || std::int64_t{whole.width()} * whole.height() > MostShown) return canvas.StretchDraw(target, picture);
  const QRect shown = whole & surface->rect();
  if (shown.isEmpty()) return;

  QImage source = picture.Data().Image();
  if (source.size() != whole.size())
    source = source.scaled(whole.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  QImage there = surface->copy(shown).convertToFormat(QImage::Format_RGB32);
  MixInto(there, source.copy(shown.translated(-whole.topLeft())).convertToFormat(QImage::Format_ARGB32), rule);
  painter.resetTransform();
  painter.drawImage(shown.topLeft(), there);
  painter.setWorldTransform(placed);
}
