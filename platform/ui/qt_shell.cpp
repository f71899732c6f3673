#include <QtCore/QProcess>
#include <QtCore/QStandardPaths>
#include <QtCore/QTemporaryFile>
#include <QtCore/QUrl>
#include <QtGui/QDesktopServices>
#include <QtGui/QFontDatabase>
#include <QtGui/QGuiApplication>

#include <algorithm>

#include "platform/core/files.h"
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
  std::string link = text;
  link.erase(0, std::min(link.find_first_not_of(" \t\r\n"), link.size()));
  link.erase(link.find_last_not_of(" \t\r\n") + 1);
  const std::string scheme = LowerCase(link.substr(0, link.find(':')));
  const bool known = scheme == "http" || scheme == "https" || scheme == "ftp" || scheme == "mailto";
  const bool has_scheme = link.find(':') != std::string::npos &&
                          std::all_of(scheme.begin(), scheme.end(), [](char c) { return c >= 'a' && c <= 'z'; });
  if (link.empty() || link[0] == '/' || link[0] == '.' || link.find_first_of(" \\\"<>") != std::string::npos)
    return false;
  if (has_scheme && !known) return false;
  if (!has_scheme) {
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
