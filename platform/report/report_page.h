#pragma once

#include "platform/report/print_run.h"
#include "platform/report/report.h"

// A report while it is printed: the page that is being filled, and how far down the bands have come. For those who
// write items. Places are millimetres from the sheet's top left corner.
class TReportPage {
 public:
  // Of the canvas, but where an item chooses another one for itself. Any number of points is a whole number of pixels.
  static constexpr int PageResolution = 288;

  TReportPage(TReport& report, TPrintRun& run) : report_(report), run_(run) {}

  TReport& Report() { return report_; }
  TPrintRun& Run() { return run_; }

  void NewPage();  // with its header
  void PrintBands(TBandType type);
  void KeepLastRow();  // on one page with the summary, which then never stands there alone

  TRect RectOf(const TReportItem& item) const;  // in the band that is being printed; pixels of the canvas
  double Top() const { return top_; }           // of that band; behind NewPage, of the room below the header
  double Bottom() const;                        // of the room for bands
  double BodyTop() const { return body_top_; }  // below the header
  void FlowedTo(double bottom) { band_bottom_ = std::max(band_bottom_, bottom); }

 private:
  void PrintBand(TBand& band);

  TReport& report_;
  TPrintRun& run_;
  double top_ = 0, body_top_ = 0, band_bottom_ = 0;
};
