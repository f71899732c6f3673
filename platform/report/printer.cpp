#include "platform/report/printer.h"

#include <cmath>

#include "platform/core/files.h"
#include "platform/core/text.h"
#include "platform/report/pdf_document.h"

TPrinter::TPrinter() = default;
TPrinter::~TPrinter() = default;

TPrinter& Printer() {
  static TPrinter printer;
  return printer;
}

void TPrinter::CheckPrinting(bool wanted) const {
  if (Printing() != wanted)
    throw EPrinter(wanted ? "Nothing is being printed." : "Something is being printed already.");
}

// --- Where to -----------------------------------------------------------------------------------------------

const std::vector<TPrintQueue>& TPrinter::Queues() {
  if (queues_) return *queues_;
  queues_ = PrintSystem().Queues();
  std::ranges::sort(*queues_, [](auto& a, auto& b) { return CompareText(a.Caption, b.Caption) < 0; });
  return *queues_;
}

std::vector<std::string> TPrinter::Printers() {
  std::vector<std::string> captions{"PDF file"};
  for (const TPrintQueue& queue : Queues()) captions.push_back(queue.Caption);
  return captions;
}

void TPrinter::Refresh() {
  CheckPrinting(false);
  queues_.reset();
  tray_.reset();
}

int TPrinter::PrinterIndex() {
  if (queue_ == "") return PdfFile;
  const std::vector<TPrintQueue>& queues = Queues();
  auto found = std::ranges::find(queues, queue_, &TPrintQueue::Name);
  if (found == queues.end()) found = std::ranges::find(queues, true, &TPrintQueue::Default);
  return found == queues.end() ? PdfFile : static_cast<int>(found - queues.begin()) + 1;
}

void TPrinter::SetPrinterIndex(int index) {
  CheckPrinting(false);
  if (index < 0 || (index != PdfFile && index > std::ssize(Queues()))) throw EPrinter("There is no such printer.");
  queue_ = index == PdfFile ? "" : Queues()[static_cast<std::size_t>(index) - 1].Name;
  tray_.reset();
}

void TPrinter::SetFileName(const std::string& name) {
  SetPrinterIndex(PdfFile);
  file_name_ = name;
}

// --- Paper --------------------------------------------------------------------------------------------------

const TQueuePaper& TPrinter::Tray() {
  if (!tray_)
    tray_ =
        ToFile() ? TQueuePaper{} : PrintSystem().PaperOf(Queues()[static_cast<std::size_t>(PrinterIndex()) - 1].Name);
  return *tray_;
}

const TPaper& TPrinter::Paper() {
  const TPaper* paper = FindPaper(paper_size_);
  if (!paper) paper = FindPaper(Tray().Code);
  return paper ? *paper : CountryPaper();
}

void TPrinter::SetPaperSize(int code) {
  CheckPrinting(false);
  paper_size_ = code;
}

void TPrinter::SetOrientation(TPrinterOrientation orientation) {
  CheckPrinting(false);
  orientation_ = orientation;
}

void TPrinter::SetResolution(int pixels_per_inch) {
  if (pixels_per_inch < 1 || pixels_per_inch == resolution_) return;
  resolution_ = pixels_per_inch;
  if (document_) document_->SetResolution(resolution_);
}

int TPrinter::Pixels(double millimetres) const {
  return static_cast<int>(std::lround(millimetres * resolution_ / 25.4));
}

int TPrinter::PageWidth() { return Pixels(orientation_ == poPortrait ? Paper().Width : Paper().Height); }
int TPrinter::PageHeight() { return Pixels(orientation_ == poPortrait ? Paper().Height : Paper().Width); }

TRect TPrinter::PrintableRect() {
  TQueuePaper rim = Tray();
  if (orientation_ == poLandscape) {  // which way round the sheet is turned is the printer's matter
    const double ends = std::max(rim.Top, rim.Bottom), sides = std::max(rim.Left, rim.Right);
    rim = {rim.Code, ends, sides, ends, sides};
  }
  return {Pixels(rim.Left), Pixels(rim.Top), PageWidth() - Pixels(rim.Right), PageHeight() - Pixels(rim.Bottom)};
}

// --- The document -------------------------------------------------------------------------------------------

void TPrinter::BeginDoc(const std::string& title) {
  CheckPrinting(false);
  if (ToFile() && file_name_.empty()) throw EPrinter("Neither a printer nor a file is chosen.");
  double width = Paper().Width, height = Paper().Height;
  if (orientation_ == poLandscape) std::swap(width, height);
  document_ = std::make_unique<TPdfDocument>(title, width, height, resolution_);
  title_ = title;
  page_number_ = 1;
}

TCanvas& TPrinter::Canvas() {
  CheckPrinting(true);
  return document_->Canvas();
}

void TPrinter::NewPage() {
  CheckPrinting(true);
  document_->NewPage();
  ++page_number_;
}

void TPrinter::EndDoc() {
  CheckPrinting(true);
  const std::string pdf = std::exchange(document_, nullptr)->Finish();
  if (!ToFile())
    return PrintSystem().Submit(Queues()[static_cast<std::size_t>(PrinterIndex()) - 1].Name, title_, Paper(), pdf);
  try {
    WriteFile(file_name_, pdf);
  } catch (const EFileError& error) {
    throw EPrinter("The PDF file was not saved. " + error.Message());
  }
}

void TPrinter::Abort() { document_.reset(); }
