#include <QtCore/QMimeData>
#include <QtCore/QPointer>
#include <QtCore/QTimer>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>

#include "platform/core/text.h"
#include "platform/graphics/qt_canvas.h"
#include "platform/graphics/rich_characters.h"
#include "platform/ui/clipboard.h"

namespace {

// Formats are kept under a name of our own, byte for byte, and beside it under those that other programs know.
const QString OwnPrefix = QStringLiteral("application/x-paddora;format=");

QStringList PublicNames(const std::string& format) {
  if (SameText(format, "Rich Text Format")) return {"text/rtf", "application/rtf", "text/richtext"};
  if (SameText(format, "HTML Format")) return {"text/html"};
  if (SameText(format, "SYLK")) return {"application/x-sylk", "text/spreadsheet"};
  return {};
}

// Programs have several names for metafiles, also with parameters behind.
bool IsMetafile(const QString& name) {
  const QString type = name.section(';', 0, 0);
  return type.endsWith("emf") || type.endsWith("wmf") || type.endsWith("metafile");
}

QString OwnName(const std::string& format) { return OwnPrefix + QString::fromLatin1(format.c_str()); }

// "HTML Format" begins with lines that say where the page begins and ends; other programs want just the page.
QByteArray PublicBytes(const std::string& format, std::string_view bytes) {
  if (SameText(format, "HTML Format") && bytes.starts_with("Version:")) {
    const std::size_t page = bytes.find('<');
    bytes.remove_prefix(std::min(page, bytes.size()));
  }
  return {bytes.data(), static_cast<qsizetype>(bytes.size())};
}

const QMimeData* Offered() {
  static const QMimeData nothing;
  const QMimeData* data = QGuiApplication::clipboard()->mimeData();
  return data ? data : &nothing;
}

QPointer<QMimeData> ours;  // what this program put there last

// The formats that are offered, once this program has put them there or has asked for them.
std::optional<QStringList>& Known() {
  static std::optional<QStringList> known;
  [[maybe_unused]] static const auto forgets =
      QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, [] { known.reset(); });
  return known;
}

// Asks once for each change of the clipboard: the program that has copied something may hang, and each question waits
// for seconds then.
const QStringList& Formats() {
  std::optional<QStringList>& known = Known();
  if (known) return *known;
  known = Offered()->formats();
  if (known->isEmpty()) QTimer::singleShot(0, qGuiApp, [] { Known().reset(); });
  return *known;
}

bool HasAny(const QStringList& formats, const QStringList& names) {
  return std::ranges::any_of(names, [&](const QString& name) { return formats.contains(name); });
}

bool Has(const QStringList& formats, const std::string& format) {
  if (SameText(format, "Text")) return HasAny(formats, {"text/plain", "text/uri-list"});
  if (SameText(format, "Bitmap")) return formats.contains("application/x-qt-image");
  if (SameText(format, "Metafile") && std::ranges::any_of(formats, IsMetafile)) return true;
  return HasAny(formats, PublicNames(format) + QStringList(OwnName(format)));
}

void Put(std::unique_ptr<QMimeData> data) {
  const QStringList formats = data->formats();
  ours = data.get();
  QGuiApplication::clipboard()->setMimeData(data.release());
  Known() = formats;
}

}  // namespace

std::optional<std::string> ClipboardText() { return ToNarrow(Simplified(ClipboardWideText())); }

std::u16string ClipboardWideText() {
  return Has(Formats(), "Text") ? Offered()->text().toStdU16String() : std::u16string();
}

void SetClipboardText(std::string_view text) { SetClipboardWideText(ToWide(text)); }

void SetClipboardWideText(const std::u16string& text) {
  auto data = std::make_unique<QMimeData>();
  if (!text.empty()) data->setText(QString::fromStdU16String(text));
  Put(std::move(data));
}

bool ClipboardHas(const std::string& format) { return Known() ? Has(*Known(), format) : SameText(format, "Text"); }

std::string ClipboardData(const std::string& format) {
  for (const QString& name : QStringList{OwnName(format)} + PublicNames(format))
    if (Formats().contains(name)) return Offered()->data(name).toStdString();
  return {};
}

void AddClipboardData(const std::string& format, std::string_view bytes) {
  auto data = std::make_unique<QMimeData>();
  if (const QMimeData* before = Offered(); before == ours) {
    for (const QString& name : before->formats())
      if (name != "application/x-qt-image") data->setData(name, before->data(name));
    if (before->hasImage()) data->setImageData(before->imageData());
    if (before->hasText()) data->setText(before->text());
  }
  data->setData(OwnName(format), {bytes.data(), static_cast<qsizetype>(bytes.size())});
  for (const QString& name : PublicNames(format)) data->setData(name, PublicBytes(format, bytes));
  Put(std::move(data));
}

bool ClipboardHasBitmap() { return Has(Formats(), "Bitmap"); }

TBitmap ClipboardBitmap() {
  const QImage image = qvariant_cast<QImage>(Offered()->imageData());
  return image.isNull() ? TBitmap() : FromQt(image);
}

void SetClipboardBitmap(const TBitmap& bitmap) {
  auto data = std::make_unique<QMimeData>();
  data->setImageData(bitmap.HasAlpha() ? bitmap.Data().Drawn() : bitmap.Data().Image());
  Put(std::move(data));
}
