#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/exceptions.h"
#include "platform/core/names.h"
#include "platform/graphics/canvas.h"
#include "platform/report/print_system.h"

class TPdfDocument;

enum TPrinterOrientation { poPortrait, poLandscape };
ENUM_NAMES(TPrinterOrientation, poPortrait, poLandscape)

// Where pages go, on what paper, and the document under way.
//
//   TPrinter& printer = Printer();
//   if (!ChoosePrinter(printer, "Notes")) return;   // printer_form.h
//   TPrintJob job(printer, "Notes");
//   printer.Canvas().TextOut(96, 96, "An inch from the corner");
//   printer.NewPage();
//   job.Finish();
//
// Nothing leaves the program before EndDoc: a document that is given up or fails prints no page and leaves no file.
class TPrinter {
 public:
  static constexpr int PdfFile = 0;  // among the printers

  TPrinter();
  ~TPrinter();

  // --- Where to. What changes the place or the paper raises EPrinter while a document is under way. ---------
  // For people: "PDF file", then the installed printers by name. The system is asked at the first use.
  std::vector<std::string> Printers();
  bool HasPrinters() { return !Queues().empty(); }  // besides the file
  void Refresh();                                   // asks again; the choice stays if that printer is still there
  int PrinterIndex();                               // at first the desktop's default printer, without one the file
  void SetPrinterIndex(int index);
  bool ToFile() { return PrinterIndex() == PdfFile; }
  const std::string& FileName() const { return file_name_; }
  void SetFileName(const std::string& name);  // and chooses the file

  // --- Paper ------------------------------------------------------------------------------------------------
  void SetPaperSize(int code);  // 0, or one that is unknown: what the printer has, for the file what the country uses
  const TPaper& Paper();
  TPrinterOrientation Orientation() const { return orientation_; }
  void SetOrientation(TPrinterOrientation orientation);

  // Pixels of the canvas to an inch, both ways. With 96, as at first, a font is as large on paper as its Size says.
  // Lines and letters are printed as sharp as the printer can, whatever this is. Changing it within a
  // document ends its canvas: ask for the new one.
  int Resolution() const { return resolution_; }
  void SetResolution(int pixels_per_inch);
  int Pixels(double millimetres) const;

  // The whole sheet as it is turned, and the part that the printer can reach. The canvas counts from the sheet's
  // corner.
  int PageWidth();
  int PageHeight();
  TRect PrintableRect();

  // --- The document. All of these raise EPrinter with the reason. -------------------------------------------
  void BeginDoc(const std::string& title);  // with its first page
  TCanvas& Canvas();
  void NewPage();
  void EndDoc();  // hands it to the printer or writes the file; it has ended also when that fails
  void Abort();   // never raises
  bool Printing() const { return document_ != nullptr; }
  int PageNumber() const { return page_number_; }  // from 1; afterwards, that of the last page

 private:
  const std::vector<TPrintQueue>& Queues();
  const TQueuePaper& Tray();
  void CheckPrinting(bool wanted) const;

  std::optional<std::vector<TPrintQueue>> queues_;
  std::optional<std::string> queue_;  // the choice; empty: the file
  std::optional<TQueuePaper> tray_;
  std::string file_name_, title_;
  std::unique_ptr<TPdfDocument> document_;
  TPrinterOrientation orientation_ = poPortrait;
  int paper_size_ = 0, resolution_ = 96, page_number_ = 0;
};

// The one whose choice and page setup last as long as the program runs.
TPrinter& Printer();

// Another resolution for the length of a block. Formatted text needs that of the screen, TMetrics::PixelsPerInch, in
// which it is laid out.
class TPrintResolution {
 public:
  TPrintResolution(TPrinter& printer, int pixels_per_inch) : printer_(printer), before_(printer.Resolution()) {
    printer.SetResolution(pixels_per_inch);
  }
  ~TPrintResolution() {
    Quietly([this] { printer_.SetResolution(before_); });
  }
  TPrintResolution(const TPrintResolution&) = delete;

 private:
  TPrinter& printer_;
  const int before_;
};

// A document for the length of a block: given up unless it is finished.
class TPrintJob {
 public:
  TPrintJob(TPrinter& printer, const std::string& title) : printer_(printer) { printer.BeginDoc(title); }
  ~TPrintJob() { printer_.Abort(); }
  TPrintJob(const TPrintJob&) = delete;
  void Finish() { printer_.EndDoc(); }

 private:
  TPrinter& printer_;
};
