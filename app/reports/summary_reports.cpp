/*
 * Prints four yearly summaries, of points, money, class fees and show costs, with one set of band
 * handlers. Each entry point describes its report in a TSummary: heading, sum, field names and
 * texts. Print creates the matching form, opens the query if asked to, and lets the report call
 * the handlers. The detail band leaves the row's name and value in class_name_ and value_ for the
 * child band, which adds them up by class. The year's total comes from the sum itself and not from
 * the printed rows.
 */
#include "app/reports/summary_reports.h"

#include "app/common/data_module.h"
#include "app/common/visit_texts.h"
#include "platform/core/format.h"
#include "platform/core/published.h"

PUBLISHED(TSummaryReportForm) {
  COMPONENTS(PlaceLabel);
  HANDLERS(PageHeaderBand1BeforePrint, DetailBand1BeforePrint, ChildBand1BeforePrint, SummaryBand1BeforePrint);
}

PUBLISHED(TPrintPointsForm) {
  publisher.Component<&Self::Report>("PointsReport");
  publisher.Component<&Self::NameLabel>("ClassNameLabel");
  publisher.Component<&Self::ValueLabel>("PointsLabel");
  publisher.Component<&Self::ClassTotalLabel>("TotalClassPoints");
  publisher.Component<&Self::YearTotalLabel>("TotalYearPoints");
}

PUBLISHED(TPrintMoneyForm) {
  publisher.Component<&Self::Report>("MoneyReport");
  publisher.Component<&Self::NameLabel>("ClassNameLabel");
  publisher.Component<&Self::ValueLabel>("MoneyLabel");
  publisher.Component<&Self::ClassTotalLabel>("TotalClassMoney");
  publisher.Component<&Self::YearTotalLabel>("TotalYearMoney");
}

// No label for a class total is published here or for the show costs, which goes with the nullptr
// for ClassTotal in their descriptions. ChildBand1BeforePrint needs both, so these forms cannot
// use it.
PUBLISHED(TPrintClassFeesForm) {
  publisher.Component<&Self::Report>("ClassFeesReport");
  publisher.Component<&Self::NameLabel>("ClassNameLabel");
  publisher.Component<&Self::ValueLabel>("ClassFeesLabel");
  publisher.Component<&Self::YearTotalLabel>("TotalClassFees");
}

PUBLISHED(TPrintShowCostsForm) {
  publisher.Component<&Self::Report>("ShowCostsReport");
  publisher.Component<&Self::NameLabel>("CategoryNameLabel");
  publisher.Component<&Self::ValueLabel>("ShowCostsLabel");
  publisher.Component<&Self::YearTotalLabel>("TotalShowCosts");
}

template <class T>
void TSummaryReportForm::Print(const TSummary& summary, bool open_query) {
  const TOwned<TSummaryReportForm> form(New<T>(nullptr));
  // The description is a temporary of the caller. It lives until this call returns, and the form
  // is gone by then, so the pointer holds for the whole print.
  form->summary_ = &summary;
  std::unique_ptr<TYearlyRows> rows;
  // Closes the query again when it goes out of scope, also after an error. PrintRows has returned
  // by that time, so its row is restored while the query is still open.
  if (open_query) rows = std::make_unique<TYearlyRows>(*DataModule1, summary.Sum);
  form->PrintRows();
}

void TSummaryReportForm::PrintRows() {
  const TKeptPlace place(*Report->DataSet());
  Report->Print(VisitTitle(summary_->What));
}

// --- Bands -----------------------------------------------------------------------------------------------------------

void TSummaryReportForm::PageHeaderBand1BeforePrint(TObject*, bool&) {
  FillHeader(Format("'s %s for", summary_->What), VisitYear());
}

void TSummaryReportForm::DetailBand1BeforePrint(TObject*, bool&) {
  TDataSet& row = *Report->DataSet();
  // Kept for the child band, which compares it with the name in the following row.
  class_name_ = row.FieldByName(summary_->NameField).AsString();
  value_ = row.FieldByName(summary_->ValueField).AsFloat();
  NameLabel->SetCaption(class_name_);
  ValueLabel->SetCaption(summary_->Text(value_));
  if (PlaceLabel) PlaceLabel->SetCaption(PlaceText(row.FieldByName("Place").AsInteger()));
}

// The rows of a class stand together; its total follows the last of them.
void TSummaryReportForm::ChildBand1BeforePrint(TObject*, bool& print_band) {
  TDataSet& rows = *Report->DataSet();
  class_total_ += value_;
  // Looks ahead one row and steps back again, as the report does the moving itself. With Barrels
  // 5, Barrels 4.525, Poles & Flags 6, the band is held back after the first row and prints 9.525
  // after the second. On the last row Next only sets Eof without moving, so there is no step back,
  // and print_band keeps the value it came with.
  rows.Next();
  if (!rows.Eof()) {
    print_band = rows.FieldByName(summary_->NameField).AsString() != class_name_;
    rows.Prior();
  }
  // Taking the total also sets it to zero for the next class.
  if (print_band)
    ClassTotalLabel->SetCaption(Format(summary_->ClassTotal, summary_->Text(std::exchange(class_total_, 0))));
}

void TSummaryReportForm::SummaryBand1BeforePrint(TObject*, bool&) {
  // Independent of the bands above, so a summary without rows still gets its total, of zero.
  YearTotalLabel->SetCaption(Format(summary_->YearTotal, summary_->Text(summary_->Sum.Total(*DataModule1))));
}

// --- The four --------------------------------------------------------------------------------------------------------

void TPrintPointsForm::PrintPoints(bool open_query) {
  Print<TPrintPointsForm>({"Points", PointsSum, "ClassName", "ClassPoints", PrintedPoints, "Total for this Class %s",
                           "Total for whole year %s"},
                          open_query);
}

void TPrintMoneyForm::PrintMoney(bool open_query) {
  Print<TPrintMoneyForm>({"Money", MoneySum, "ClassName", "PrizeMoney", PrintedMoney,
                          "Total Prize Money for this Class %s", "Total Prize Money for whole year %s"},
                         open_query);
}

void TPrintClassFeesForm::PrintClassFees(bool open_query) {
  Print<TPrintClassFeesForm>(
      {"Class Fees", ClassFeesSum, "ClassName", "ClassFee", PrintedMoney, nullptr, "%s Total Class Fees for Show"},
      open_query);
}

void TPrintShowCostsForm::PrintShowCosts(bool open_query) {
  Print<TPrintShowCostsForm>(
      {"Show Costs", ShowCostsSum, "CategoryName", "Cost", PrintedMoney, nullptr, "%s  Total Costs for this Show"},
      open_query);
}
