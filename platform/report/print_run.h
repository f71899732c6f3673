#pragma once

#include <exception>
#include <functional>

#include "platform/report/printer.h"
#include "platform/ui/form.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/panels.h"

// Shown while reports are printed. Cancel answers it, and so does its close box.
class TReportProgressForm : public TForm {
  CLASS_OF(TReportProgressForm, TForm)
 public:
  using TForm::TForm;

  void ShowTarget(TPrinter& printer);
  void ShowProgress(int page, double done);  // from 0 to 1

  TImage* Picture = nullptr;
  TLabel *TitleLabel = nullptr, *PageLabel = nullptr;
  TPaintBox* TargetLabel = nullptr;
  TPanel *ProgressBar = nullptr, *ProgressDone = nullptr;
  TButton* CancelButton = nullptr;

 private:
  void TargetLabelPaint(TObject*, TCanvas& canvas);
};

// One Print command: one question for the printer, one progress window and one document, however many reports it makes.
// The paper is upright, and Letter or A4: whichever the printer has, else what the country uses.
class TPrintRun {
 public:
  // Asks where to print, and calls `work`, which prints about that many reports. Within a run it only calls `work`.
  // False: cancelled. Raises what `work` or the printer raises. Either way nothing is printed and no file is touched.
  static bool Run(const std::string& title, int reports, const std::function<void(TPrintRun&)>& work);

  // --- For reports. NewPage and Progress let the user cancel: they raise EAbort then. -----------------------
  TPrinter& Printer() { return printer_; }
  void NewPage();              // also for the first one
  void Progress(double done);  // of the present report, from 0 to 1
  void ReportDone();

 private:
  TPrintRun(const std::string& title, int reports) : title_(title), reports_(std::max(reports, 1)) {}
  bool Execute(const std::function<void(TPrintRun&)>& work);
  void Work(const std::function<void(TPrintRun&)>& work);

  TPrinter printer_;
  TOwned<TReportProgressForm> form_;
  std::string title_;
  std::exception_ptr failure_;
  int reports_, reports_done_ = 0;
  double done_ = 0;
};
