#include <QtGui/QFontMetricsF>
#include <QtGui/QPaintEngine>

#include <cmath>

#include "platform/graphics/qt_canvas.h"
#include "platform/graphics/rich_characters.h"

namespace {

QString Shared(std::u16string_view text) {
  return QString::fromRawData(reinterpret_cast<const QChar*>(text.data()), static_cast<qsizetype>(text.size()));
}

// The glyphs of a colour font are pictures, which a PDF's text would leave out.
void DrawAsPicture(QPainter& painter, QPointF origin, const QString& text) {
  const QFontMetricsF metrics(painter.font());
  const double height = metrics.height(), scale = std::min(6.0, 300 / height);
  const QRectF box(0, -1.25 * height, metrics.horizontalAdvance(text) + 1, 1.75 * height);
  QImage picture((box.size() * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
  picture.fill(Qt::transparent);
  QPainter fine(&picture);
  fine.scale(scale, scale);
  fine.setFont(painter.font());
  fine.setPen(painter.pen());
  fine.drawText(-box.topLeft(), text);
  fine.end();
  painter.drawImage(box.translated(origin), picture);
}

}  // namespace

int ShapedWidth(const TFont& font, std::u16string_view text) {
  return static_cast<int>(std::lround(QFontMetricsF(font.Face().Font()).horizontalAdvance(Shared(text)) * 64));
}

void DrawShaped(TCanvas& canvas, int x, int baseline, std::u16string_view text) {
  if (canvas.Mirrored()) x = canvas.Placed(TRect::Of(x, 0, ShapedWidth(canvas.Font, text) / 64, 1)).Left;
  QPainter& painter = canvas.Use().Painter;
  painter.setPen(ToQt(canvas.Font.Color()));
  painter.setFont(canvas.Font.Face().Font());
  const QString own = QStringView(text).toString();
  const bool paper = painter.paintEngine()->type() != QPaintEngine::Raster;
  if (paper && HasEmoji(text)) return DrawAsPicture(painter, QPointF(x, baseline), own);
  painter.drawText(QPointF(x, baseline), own);
}
