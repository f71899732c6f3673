#include <QtCore/QMimeData>
#include <QtCore/QPointer>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>

#include "platform/core/text.h"
#include "platform/graphics/qt_canvas.h"
#include "platform/ui/clipboard.h"

namespace {

// Formats are kept under a name of our own, byte for byte, and beside it under those that other programs know.
const QString own_name = QStringLiteral("application/x-paddora;format=");

QStringList PublicNames(const std::string& format) {
  if (SameText(format, "Rich Text Format")) return {"text/rtf", "application/rtf", "text/richtext"};
  if (SameText(format, "HTML Format")) return {"text/html"};
  if (SameText(format, "SYLK")) return {"application/x-sylk", "text/spreadsheet"};
  return {};
}

// Programs have several names for them, also with parameters behind.
bool IsMetafile(const QString& name) {
  const QString type = name.section(';', 0, 0);
  return type.endsWith("emf") || type.endsWith("wmf") || type.endsWith("metafile");
}

QString OwnName(const std::string& format) { return own_name + QString::fromLatin1(format.c_str()); }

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

void Put(std::unique_ptr<QMimeData> data) {
  ours = data.get();
  QGuiApplication::clipboard()->setMimeData(data.release());
}

}  // namespace

std::optional<std::string> ClipboardText() {
  const QMimeData* data = Offered();
  return data->hasText() ? ToNarrow(data->text().toStdU16String()) : std::nullopt;
}

std::u16string ClipboardWideText() { return Offered()->text().toStdU16String(); }

void SetClipboardText(std::string_view text) { SetClipboardWideText(ToWide(text)); }

void SetClipboardWideText(const std::u16string& text) {
  auto data = std::make_unique<QMimeData>();
  if (!text.empty()) data->setText(QString::fromStdU16String(text));
  Put(std::move(data));
}

bool ClipboardHas(const std::string& format) {
  const QMimeData* data = Offered();
  if (SameText(format, "Text")) return data->hasText();
  if (SameText(format, "Bitmap")) return data->hasImage();
  if (data->hasFormat(OwnName(format))) return true;
  if (SameText(format, "Metafile")) return std::ranges::any_of(data->formats(), IsMetafile);
  const QStringList names = PublicNames(format);
  return std::any_of(names.begin(), names.end(), [&](const QString& name) { return data->hasFormat(name); });
}

std::string ClipboardData(const std::string& format) {
  const QMimeData* data = Offered();
  for (const QString& name : QStringList{OwnName(format)} + PublicNames(format))
    if (data->hasFormat(name)) return data->data(name).toStdString();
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

std::vector<std::string> ClipboardFormats() {
  std::vector<std::string> all;
  for (const char* known : {"Rich Text Format", "HTML Format", "SYLK"})
    if (ClipboardHas(known)) all.emplace_back(known);
  for (const QString& name : Offered()->formats())
    if (name.startsWith(own_name))
      if (std::string own = name.mid(own_name.size()).toStdString();
          std::find(all.begin(), all.end(), own) == all.end())
        all.push_back(std::move(own));
  for (const char* plain : {"Text", "Metafile", "Bitmap"})
    if (ClipboardHas(plain) && std::ranges::find(all, plain) == all.end()) all.emplace_back(plain);
  return all;
}

bool ClipboardHasBitmap() { return Offered()->hasImage(); }

TBitmap ClipboardBitmap() {
  const QImage image = qvariant_cast<QImage>(Offered()->imageData());
  return image.isNull() ? TBitmap() : FromQt(image);
}

void SetClipboardBitmap(const TBitmap& bitmap) {
  auto data = std::make_unique<QMimeData>();
  data->setImageData(bitmap.HasAlpha() ? bitmap.Data().Drawn() : bitmap.Data().Image());
  Put(std::move(data));
}
