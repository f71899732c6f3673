#include <QtCore/QPointer>
#include <QtCore/QProcess>
#include <QtCore/QStandardPaths>
#include <QtCore/QTemporaryFile>
#include <QtCore/QUrl>
#include <QtGui/QDesktopServices>
#include <QtGui/QFontDatabase>
#include <QtGui/QGuiApplication>
#include <QtGui/QKeyEvent>

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/core/files.h"
#include "platform/core/links.h"
#include "platform/core/text.h"
#include "platform/ui/shell.h"

namespace {

TShellSink* sink = nullptr;

// One sound at a time, played by whatever the desktop brings. The player reads it from a file, since not all of them
// take it from a pipe.
class TPlayer : public QObject {
 public:
  explicit TPlayer(QObject* parent) : QObject(parent) {
    for (const char* name : {"pw-play", "paplay", "aplay"})
      if (program_.isEmpty()) program_ = QStandardPaths::findExecutable(name);
  }
  ~TPlayer() override { Stop(); }

  void Play(std::string_view wave) {
    Stop();
    if (program_.isEmpty() || wave.empty()) return;
    file_ = std::make_unique<QTemporaryFile>();
    if (!file_->open() || file_->write(wave.data(), static_cast<qint64>(wave.size())) < 0 || !file_->flush()) return;
    process_ = std::make_unique<QProcess>();
    process_->setStandardOutputFile(QProcess::nullDevice());
    process_->setStandardErrorFile(QProcess::nullDevice());
    process_->start(program_, {file_->fileName()});
  }

 private:
  void Stop() {
    if (process_ && process_->state() != QProcess::NotRunning) {
      process_->kill();
      process_->waitForFinished(200);
    }
    process_ = nullptr;
    file_ = nullptr;
  }

  QString program_;
  std::unique_ptr<QTemporaryFile> file_;
  std::unique_ptr<QProcess> process_;
};

bool Open(const QUrl& url) { return url.isValid() && QDesktopServices::openUrl(url); }

}  // namespace

void SetShellSink(TShellSink* own) { sink = own; }

bool OpenLink(const std::string& text) {
  std::string link(Trim(text));
  if (link.empty() || link[0] == '/' || link[0] == '.' || link.find_first_of(" \\\"<>") != std::string::npos)
    return false;
  if (!IsHarmlessLink(link)) return false;
  if (LinkScheme(link).empty()) {
    if (link.find('.') == std::string::npos) return false;
    link = (link.find('@') != std::string::npos && link.find('/') == std::string::npos ? "mailto:" : "https://") + link;
  }
  if (sink) return sink->Open(link);
  return Open(QUrl(QString::fromStdU16String(ToWide(link)), QUrl::TolerantMode));
}

bool OpenDocument(const std::string& path, const std::string& section) {
  if (!FileExists(path) && !DirectoryExists(path)) return false;
  if (sink) return sink->Open(section.empty() ? path : path + "#" + section);
  QUrl url = QUrl::fromLocalFile(QString::fromLocal8Bit(NativeName(path).c_str()));
  if (!section.empty()) url.setFragment(QString::fromStdString(section));
  return Open(url);
}

void PlaySound(std::string_view wave) {
  if (sink) return sink->Play(wave);
  static TPlayer* player = new TPlayer(qGuiApp);  // ends with the program, and the sound with it
  player->Play(wave);
}

std::vector<std::string> FontNames(bool scalable) {
  std::vector<std::string> names;
  for (const QString& family : QFontDatabase::families())
    if (!QFontDatabase::isPrivateFamily(family) && QFontDatabase::isSmoothlyScalable(family) == scalable)
      // A family that two makers bring comes once for each, as "Name [maker]".
      if (auto name = ToNarrow(family.left(family.indexOf(u" [")).toStdU16String())) names.push_back(*name);
  std::sort(names.begin(), names.end(),
            [](const std::string& a, const std::string& b) { return CompareText(a, b) < 0; });
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

// --- Keys -------------------------------------------------------------------------------------------------

namespace {

constexpr quint32 CapsLock = 0x02, NumLock = 0x10;  // among the modifiers of X11 and of xkb
quint32 locks = 0;

class TLockWatcher : public QObject {
 public:
  using QObject::QObject;

  // An event has the state from before its key. A lock key's release says nothing: it is always on then.
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
    const auto& key = static_cast<QKeyEvent&>(*event);
    const quint32 own = key.key() == Qt::Key_CapsLock ? CapsLock : key.key() == Qt::Key_NumLock ? NumLock : 0;
    if (!own || event->type() == QEvent::KeyPress) locks = key.nativeModifiers() ^ own;
    return false;
  }
};

void WatchLocks() { qApp->installEventFilter(new TLockWatcher(qApp)); }

// Keeps events from their receivers while it lives, and posts them again at its end.
class TSieve : public QObject {
 public:
  TSieve() { qApp->installEventFilter(this); }
  ~TSieve() override {
    qApp->removeEventFilter(this);
    for (auto& [receiver, event] : held_)
      if (receiver) QCoreApplication::postEvent(receiver, event.release());
  }
  bool Found = false;

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() == QEvent::Timer) return true;  // it comes again
    const bool press = event->type() == QEvent::KeyPress;
    if (press && !Found && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) return Found = true;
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

Q_COREAPP_STARTUP_FUNCTION(WatchLocks)

bool CapsLockOn() { return locks & CapsLock; }
bool NumLockOn() { return locks & NumLock; }

bool TakeWaitingEscape() {
  TSieve sieve;
  QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
  return sieve.Found;
}
