#include <QtCore/QCoreApplication>
#include <QtCore/QEvent>
#include <QtGui/QImage>
#include <QtGui/QTransform>

#include "platform/graphics/qt_canvas.h"
#include "platform/ui/qt_window.h"
#include "platform/ui/testing.h"

namespace {

QRect Differences(const QImage& one, const QImage& other) {
  QRect found;
  for (int y = 0; y < one.height(); ++y) {
    const auto* a = reinterpret_cast<const QRgb*>(one.constScanLine(y));
    const auto* b = reinterpret_cast<const QRgb*>(other.constScanLine(y));
    if (std::equal(a, a + one.width(), b)) continue;
    for (int x = 0; x < one.width(); ++x)
      if (a[x] != b[x]) found |= QRect(x, y, 1, 1);
  }
  return found;
}

std::string NameAt(TWinControl& root, TPoint at) {
  TControl* control = &root;
  while (auto* parent = dynamic_cast<TWinControl*>(control)) {
    at = at - parent->ClientArea().TopLeft();
    TControl* inner = parent->ControlAtPos(at, true, true);
    if (!inner) break;
    at = at - inner->BoundsRect().TopLeft();
    control = inner;
  }
  return std::string(root.ClassName()) + "." + control->Name();
}

struct TScreenWatch : QObject {
  explicit TScreenWatch(std::function<void(const std::string&)> tell) : QObject(qApp), tell(std::move(tell)) {
    qApp->installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
      for (TWindow* window : TWindow::Stack()) Compare(window->System());
    return false;
  }

  void Compare(TWindow::TSystem& window) {
    window.PaintDirty();
    if (!window.isExposed()) return;  // it may never have been painted, and has no picture then
    const auto* kept = static_cast<QImage*>(window.Store.paintDevice());
    if (!kept) return;
    QImage anew = kept->copy();  // outside a window's shape nothing is painted
    const QRect all(QPoint(), window.size());
    window.PaintOn(anew, all);
    const QRect wrong = Differences(*kept, anew);
    if (wrong.isEmpty()) return;
    const double points = 1 / anew.devicePixelRatio();  // the window's own measure
    const TRect place = FromQt(QTransform::fromScale(points, points).mapRect(wrong));
    tell(NameAt(window.Owner->Root(), place.TopLeft()) + " at " + std::to_string(place.Left) + "," +
         std::to_string(place.Top) + ", " + std::to_string(place.Width()) + "x" + std::to_string(place.Height()));
    window.Add(all);  // told once
  }

  std::function<void(const std::string&)> tell;
};

}  // namespace

void WatchScreen(std::function<void(const std::string&)> tell) { new TScreenWatch(std::move(tell)); }
