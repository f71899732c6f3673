/*
 * Runs four modal windows that list a year's amounts with their total and can print them. The base
 * class does the work and asks the virtual Summary for one constant record: the sum to use, the
 * footer's label, the way to write the total and the report to print. FormCreate builds the rows
 * first and then decides from their count whether the grid or the notice is shown; FormDestroy
 * frees them.
 */
#include "app/shows/summaries.h"

#include "app/common/data_module.h"
#include "app/common/visit_texts.h"
#include "app/reports/summary_reports.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"

PUBLISHED(TSummaryForm) {
  COMPONENTS(ShowTitleLabel, NoDataLabel, PrintBtn, ExitBtn);
  HANDLERS(FormCreate, FormDestroy, ExitBtnClick, PrintBtnClick);
}

// The literals are joined, so "CalcPointGrid" also publishes "CalcPointGridUpdateFooter" and
// "CalcPointGridCellChanged". GridName must therefore be a string literal.
#define SUMMARY(Form, GridName)                                          \
  PUBLISHED(Form) {                                                      \
    publisher.Component<&Self::Grid>(GridName);                          \
    publisher.Handler<&Self::GridUpdateFooter>(GridName "UpdateFooter"); \
    publisher.Handler<&Self::GridCellChanged>(GridName "CellChanged");   \
  }

SUMMARY(TCalcPointsForm, "CalcPointGrid")
SUMMARY(TCalcMoneyForm, "CalcMoneyGrid")
SUMMARY(TCalcClassFeesForm, "CalcClassFeesGrid")
SUMMARY(TCalcShowCostsForm, "CalcShowCostsGrid")

namespace {

constexpr int RowsInGrid = 13;  // beyond them it has a scroll bar
constexpr int NameColumn = 1, ValueColumn = 2;

template <class T>
void OpenSummary() {
  // The form is made without an owner, so this variable keeps it until ShowModal has returned.
  const TOwned<T> form(New<T>(nullptr));
  form->ShowModal();
}

}  // namespace

void TCalcPointsForm::ShowPointsSummary() { OpenSummary<TCalcPointsForm>(); }
void TCalcMoneyForm::ShowMoneySummary() { OpenSummary<TCalcMoneyForm>(); }
void TCalcClassFeesForm::ShowClassFeesSummary() { OpenSummary<TCalcClassFeesForm>(); }
void TCalcShowCostsForm::ShowShowCostsSummary() { OpenSummary<TCalcShowCostsForm>(); }

const TSummaryForm::TSummary& TCalcPointsForm::Summary() const {
  // The record holds plain function pointers, so the lambda may capture nothing. Points are
  // written as a bare number, where the other three summaries use MoneyText.
  static constexpr TSummary summary = {PointsSum, "Total Show Points", [](double points) { return FloatToStr(points); },
                                       TPrintPointsForm::PrintPoints};
  return summary;
}

const TSummaryForm::TSummary& TCalcMoneyForm::Summary() const {
  static constexpr TSummary summary = {MoneySum, "Total Show Money", MoneyText, TPrintMoneyForm::PrintMoney};
  return summary;
}

const TSummaryForm::TSummary& TCalcClassFeesForm::Summary() const {
  static constexpr TSummary summary = {ClassFeesSum, "Total Show Class Fees", MoneyText,
                                       TPrintClassFeesForm::PrintClassFees};
  return summary;
}

const TSummaryForm::TSummary& TCalcShowCostsForm::Summary() const {
  static constexpr TSummary summary = {ShowCostsSum, "Total Show Costs", MoneyText,
                                       TPrintShowCostsForm::PrintShowCosts};
  return summary;
}

void TSummaryForm::FormCreate(TObject*) {
  const TBusyCursor busy;
  ShowTitleLabel->SetCaption(VisitShowName());
  // Must come before the count below, which decides what the window shows.
  rows_ = std::make_unique<TYearlyRows>(*DataModule1, Summary().Sum);
  const int rows = Grid->DataSource()->DataSet()->RecordCount();
  Grid->SetShowVertScrollBar(rows > RowsInGrid);
  // Grid, notice and print button follow from one count, so an empty year shows the notice alone
  // and cannot be printed.
  Grid->SetVisible(rows > 0);
  NoDataLabel->SetVisible(rows == 0);
  PrintBtn->SetEnabled(rows > 0);
  // No key leads to the total, so screen readers tell it as the grid's hint.
  Grid->SetHint(std::string(Summary().TotalLabel) + " " + Total());
}

void TSummaryForm::FormDestroy(TObject*) { rows_.reset(); }

// Asks the sum anew on each call, so the footer and the hint need no stored total that could grow
// stale.
std::string TSummaryForm::Total() const { return Summary().Text(Summary().Sum.Total(*DataModule1)); }

void TSummaryForm::GridUpdateFooter(TObject*) {
  Grid->GetColumn(NameColumn).SetFooterValue(Summary().TotalLabel);
  Grid->GetColumn(ValueColumn).SetFooterValue(Total());
}

void TSummaryForm::GridCellChanged(TObject*) { Grid->Invalidate(); }
void TSummaryForm::ExitBtnClick(TObject*) { Close(); }
// The argument is open_query; rows_ still holds this window's rows while the report runs.
void TSummaryForm::PrintBtnClick(TObject*) { Summary().Print(false); }
