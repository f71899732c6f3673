#include <QtCore/QBuffer>
#include <QtGui/QPdfWriter>

#include "platform/core/text.h"
#include "platform/graphics/qt_canvas.h"
#include "platform/report/pdf_document.h"
#include "platform/report/print_system.h"
#include "platform/ui/application.h"

struct TPdfDocument::TWriter {
  QBuffer Bytes;
  QPdfWriter Pdf{&Bytes};
  std::optional<TCanvas::TDevice> Device;
  std::optional<TCanvas> Canvas;
};

TPdfDocument::TPdfDocument(const std::string& title, double width, double height, int resolution)
    : writer_(std::make_unique<TWriter>()) {
  writer_->Bytes.open(QIODevice::WriteOnly);
  QPdfWriter& pdf = writer_->Pdf;
  pdf.setTitle(QString::fromStdU16String(ToWide(title)));
  pdf.setCreator(QString::fromStdU16String(ToWide(Application().Title())));
  pdf.setResolution(resolution);
  const QPageSize upright({std::min(width, height), std::max(width, height)}, QPageSize::Millimeter);
  pdf.setPageLayout({upright, width > height ? QPageLayout::Landscape : QPageLayout::Portrait, {}});
  writer_->Device.emplace(&pdf, 1, QRegion());
  if (!writer_->Device->Painter.isActive()) throw EPrinter("The first page cannot be begun.");
  SetResolution(resolution);
}

void TPdfDocument::SetResolution(int resolution) {
  const QPdfWriter& pdf = writer_->Pdf;
  const TRect page{0, 0, pdf.width() * resolution / pdf.resolution(), pdf.height() * resolution / pdf.resolution()};
  writer_->Device->Scale = 1.0 * pdf.resolution() / resolution;
  writer_->Device->Visible = ToQt(page);
  writer_->Canvas.emplace(*writer_->Device, page);
}

TPdfDocument::~TPdfDocument() = default;

TCanvas& TPdfDocument::Canvas() { return *writer_->Canvas; }

void TPdfDocument::NewPage() {
  if (!writer_->Pdf.newPage()) throw EPrinter("The next page cannot be begun.");
  writer_->Device->User = nullptr;
}

std::string TPdfDocument::Finish() {
  if (!writer_->Device->Painter.end()) throw EPrinter("The pages cannot be put together.");
  return writer_->Bytes.data().toStdString();
}
