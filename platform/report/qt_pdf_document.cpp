#include <QtCore/QBuffer>
#include <QtGui/QPdfWriter>

#include "platform/core/text.h"
#include "platform/graphics/qt_canvas.h"
#include "platform/report/pdf_document.h"
#include "platform/report/print_system.h"
#include "platform/ui/application.h"

struct TPdfDocument::TWriter {
  QBuffer bytes;
  QPdfWriter pdf{&bytes};
  std::optional<TCanvas::TDevice> device;
  std::optional<TCanvas> canvas;
};

TPdfDocument::TPdfDocument(const std::string& title, double width, double height, int resolution)
    : writer_(std::make_unique<TWriter>()) {
  writer_->bytes.open(QIODevice::WriteOnly);
  QPdfWriter& pdf = writer_->pdf;
  pdf.setTitle(QString::fromStdU16String(ToWide(title)));
  pdf.setCreator(QString::fromStdU16String(ToWide(Application().Title())));
  pdf.setResolution(resolution);
  const QPageSize upright({std::min(width, height), std::max(width, height)}, QPageSize::Millimeter);
  pdf.setPageLayout({upright, width > height ? QPageLayout::Landscape : QPageLayout::Portrait, {}});
  writer_->device.emplace(&pdf, 1, QRegion());
  if (!writer_->device->painter.isActive()) throw EPrinter("The first page cannot be begun.");
  SetResolution(resolution);
}

void TPdfDocument::SetResolution(int resolution) {
  const QPdfWriter& pdf = writer_->pdf;
  const TRect page{0, 0, pdf.width() * resolution / pdf.resolution(), pdf.height() * resolution / pdf.resolution()};
  writer_->device->scale = 1.0 * pdf.resolution() / resolution;
  writer_->device->visible = ToQt(page);
  writer_->canvas.emplace(*writer_->device, page);
}

TPdfDocument::~TPdfDocument() = default;

TCanvas& TPdfDocument::Canvas() { return *writer_->canvas; }

void TPdfDocument::NewPage() {
  if (!writer_->pdf.newPage()) throw EPrinter("The next page cannot be begun.");
  writer_->device->user = nullptr;
}

std::string TPdfDocument::Finish() {
  if (!writer_->device->painter.end()) throw EPrinter("The pages cannot be put together.");
  return writer_->bytes.data().toStdString();
}
