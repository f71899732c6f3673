#include "platform/report/print_run.h"

#include "platform/core/files.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/report/printer_form.h"
#include "platform/ui/application.h"
#include "platform/ui/session_end.h"

PUBLISHED(TReportProgressForm) {
  COMPONENTS(Picture, TitleLabel, PageLabel, TargetLabel, ProgressBar, ProgressDone, CancelButton);
  HANDLERS(TargetLabelPaint);
}

namespace {

TPrintRun* current = nullptr;

}  // namespace

// --- TReportProgressForm ------------------------------------------------------------------------------------

void TReportProgressForm::ShowTarget(TPrinter& printer) {
  SetCaption(Application().Title());
  Picture->Picture().Assign(PrinterPicture(printer.ToFile()));
  if (!printer.ToFile())
    return TargetLabel->SetCaption("on " + printer.Printers()[static_cast<std::size_t>(printer.PrinterIndex())]);
  TitleLabel->SetCaption("Saving ...");
  TargetLabel->SetCaption("as " + FromUtf8(ExtractFileName(printer.FileName())).value_or("a PDF file"));
}

void TReportProgressForm::ShowProgress(int page, double done) {
  PageLabel->SetCaption("Page " + std::to_string(page));
  ProgressDone->SetWidth(static_cast<int>((ProgressBar->Width() - 2) * std::clamp(done, 0.0, 1.0)));
}

void TReportProgressForm::TargetLabelPaint(TObject*, TCanvas& canvas) {
  DrawText(canvas, TargetLabel->Caption(), TargetLabel->ClientRect(),
           {tfSingleLine, tfVCenter, tfNoPrefix, tfEndEllipsis});
}

// --- TPrintRun ----------------------------------------------------------------------------------------------

bool TPrintRun::Run(const std::string& title, int reports, const std::function<void(TPrintRun&)>& work) {
  if (current) return work(*current), true;
  return TPrintRun(title, reports).Execute(work);
}

bool TPrintRun::Execute(const std::function<void(TPrintRun&)>& work) {
  if (!ChoosePrinter(printer_, title_)) return false;
  if (const int paper = printer_.Paper().Code; paper != DMPAPER_LETTER && paper != DMPAPER_A4)
    printer_.SetPaperSize(CountryPaper().Code);

  // The work runs inside the modal window's loop: nobody can touch the data meanwhile.
  form_.reset(New<TReportProgressForm>(nullptr));
  form_->ShowTarget(printer_);
  Post(form_.get(), [&] { Work(work); });
  const bool printed = form_->ShowModal() == mrOk;
  if (failure_) std::rethrow_exception(failure_);
  return printed;
}

void TPrintRun::Work(const std::function<void(TPrintRun&)>& work) {
  const TMeanwhile running(current, this);
  try {
    work(*this);
    Progress(0);
    if (printer_.Printing()) printer_.EndDoc();
    return form_->SetModalResult(mrOk);
  } catch (const EAbort&) {
  } catch (...) {
    failure_ = std::current_exception();
  }
  form_->SetModalResult(mrCancel);
}

void TPrintRun::NewPage() {
  printer_.Printing() ? printer_.NewPage() : printer_.BeginDoc(title_);
  Progress(done_);
}

void TPrintRun::Progress(double done) {
  done_ = done;
  form_->ShowProgress(printer_.PageNumber(), (reports_done_ + done) / reports_);
  Application().ProcessMessages();
  if (form_->ModalResult() != mrNone || NobodyToAsk()) Abort();
}

void TPrintRun::ReportDone() {
  ++reports_done_;
  done_ = 0;
}
