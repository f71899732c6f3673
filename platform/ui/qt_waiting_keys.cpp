#include <QtCore/QPointer>
#include <QtGui/QKeyEvent>
#include <QtWidgets/QApplication>
#include <memory>
#include <vector>

#include "platform/ui/waiting_keys.h"

namespace {

// Stands before all receivers, keeps back what arrives, and lets it go in the end.
class TSieve : public QObject {
 public:
  TSieve() { qApp->installEventFilter(this); }
  ~TSieve() override {
    qApp->removeEventFilter(this);
    for (auto& [receiver, event] : held_)
      if (receiver) QCoreApplication::postEvent(receiver, event.release());
  }
  bool found = false;

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() == QEvent::Timer) return true;  // it comes again
    const bool press = event->type() == QEvent::KeyPress;
    if (press && !found && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) return found = true;
    switch (event->type()) {
      case QEvent::User:  // posted calls
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
      case QEvent::InputMethod:
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonRelease:
      case QEvent::MouseButtonDblClick:
      case QEvent::MouseMove:
      case QEvent::Wheel:
      case QEvent::Enter:
      case QEvent::Leave:
      case QEvent::Close:
      case QEvent::Expose:
      case QEvent::Paint:
      case QEvent::UpdateRequest:
      case QEvent::Resize:
      case QEvent::Move:
      case QEvent::FocusIn:
      case QEvent::FocusOut: held_.emplace_back(receiver, std::unique_ptr<QEvent>(event->clone())); return true;
      default: return false;
    }
  }

 private:
  std::vector<std::pair<QPointer<QObject>, std::unique_ptr<QEvent>>> held_;
};

}  // namespace

bool TakeWaitingEscape() {
  TSieve sieve;
  QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
  return sieve.found;
}
