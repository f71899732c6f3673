#include <QtCore/QCoreApplication>
#include <QtGui/QKeyEvent>

#include "platform/ui/lock_keys.h"

namespace {

constexpr quint32 caps_lock = 0x02, num_lock = 0x10;  // among the modifiers of X11 and of xkb
quint32 locks = 0;

class TLockWatcher : public QObject {
 public:
  using QObject::QObject;

  // An event has the state from before its key. A lock key's release says nothing: it is always on then.
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
    const auto& key = static_cast<QKeyEvent&>(*event);
    const quint32 own = key.key() == Qt::Key_CapsLock ? caps_lock : key.key() == Qt::Key_NumLock ? num_lock : 0;
    if (!own || event->type() == QEvent::KeyPress) locks = key.nativeModifiers() ^ own;
    return false;
  }
};

void WatchLocks() { qApp->installEventFilter(new TLockWatcher(qApp)); }

}  // namespace

Q_COREAPP_STARTUP_FUNCTION(WatchLocks)

bool CapsLockOn() { return locks & caps_lock; }
bool NumLockOn() { return locks & num_lock; }
