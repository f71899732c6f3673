#include "platform/report/report.h"

#include "platform/core/published.h"
#include "platform/data/dataset.h"
#include "platform/report/report_page.h"

PUBLISHED(TReportPart) {}

PUBLISHED(TBand) {
  PROPERTY(BandType, btDetail);
  PROPERTY(Height);
  EVENT(BeforePrint);
}

PUBLISHED(TReport) {
  PROPERTY(DataSet);
  PROPERTY(SideMargin);
  PROPERTY(EndMargin);
}

namespace {

// In the order of the description. Handlers may end any of them meanwhile.
template <class T>
std::vector<TRef<T>> PartsOf(const TComponent& whole) {
  std::vector<TRef<T>> parts;
  for (TComponent* component : (whole.Owner() ? *whole.Owner() : whole).Components())
    if (auto* part = dynamic_cast<T*>(component); part && part->ParentComponent() == &whole) parts.emplace_back(part);
  return parts;
}

}  // namespace

// --- TReport ------------------------------------------------------------------------------------------------

TDataSet* TReport::DataSet() const { return static_cast<TDataSet*>(dataset_.Get()); }
void TReport::SetDataSet(TDataSet* dataset) { dataset_ = dataset; }

bool TReport::Print(const std::string& title) {
  const TBusy busy(this);
  return TPrintRun::Run(title, 1, [this](TPrintRun& run) { PrintPages(run); });
}

void TReport::PrintPages(TPrintRun& run) {
  const TPrintResolution fine(run.Printer(), TReportPage::PageResolution);
  TReportPage page(*this, run);
  const auto print_row = [&] {
    page.PrintBands(btDetail);
    page.PrintBands(btChild);
  };
  if (DataSet()) DataSet()->First();
  page.NewPage();
  if (!DataSet()) print_row();
  const double rows = DataSet() ? std::max(DataSet()->RecordCount(), 1) : 1;
  for (int done = 1; DataSet() && !DataSet()->Eof(); ++done) {
    if (done == rows) page.KeepLastRow();
    print_row();
    if (DataSet()) DataSet()->Next();
    run.Progress(done / rows);
  }
  page.PrintBands(btSummary);
  run.ReportDone();
}

// --- TReportPage --------------------------------------------------------------------------------------------

double TReportPage::Bottom() const { return run_.Printer().Paper().Height - report_.EndMargin(); }

TRect TReportPage::RectOf(const TReportItem& item) const {
  const TPrinter& printer = run_.Printer();
  const double left = report_.SideMargin() + item.Left(), top = top_ + item.Top();
  return {printer.Pixels(left), printer.Pixels(top), printer.Pixels(left + item.Width()),
          printer.Pixels(top + item.Height())};
}

void TReportPage::NewPage() {
  const TPrintResolution fine(run_.Printer(), PageResolution);  // formatted text that runs over pages has another one
  run_.NewPage();
  top_ = band_bottom_ = report_.EndMargin();
  PrintBands(btPageHeader);
  body_top_ = top_;
}

void TReportPage::PrintBands(TBandType type) {
  for (const TRef<TBand>& band : PartsOf<TBand>(report_))
    if (band && band->BandType() == type) PrintBand(*band.Get());
}

void TReportPage::KeepLastRow() {
  double height = 0;
  bool has_summary = false;
  for (const TRef<TBand>& band : PartsOf<TBand>(report_)) {
    if (band->BandType() != btPageHeader) height += band->Height();
    if (band->BandType() == btSummary) has_summary = true;
  }
  if (has_summary && top_ + height > Bottom() && top_ > body_top_) NewPage();
}

void TReportPage::PrintBand(TBand& band) {
  const TBusy busy(&band);
  bool wanted = true;
  band.BeforePrint(&band, wanted);
  if (!wanted) return;
  const bool header = band.BandType() == btPageHeader;
  if (!header && top_ + band.Height() > Bottom() && top_ > body_top_) NewPage();
  band_bottom_ = top_ + band.Height();
  for (const bool flowing : {false, true})
    for (const TRef<TReportItem>& item : PartsOf<TReportItem>(band)) {
      if (!item || item->Flows() != flowing) continue;
      if (flowing && header) throw EPrinter("A page header cannot hold text that runs over pages.");
      const TBusy printing(item.Get());
      item->Print(*this);
    }
  top_ = band_bottom_;
}
