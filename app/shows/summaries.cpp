#include "app/shows/summaries.h"

#include "app/common/data_module.h"
#include "app/reports/summary_reports.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/image_form.h"
#include "controls/graphic/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"

PUBLISHED(TSummaryForm) {
  COMPONENT(fcImageForm1);
  COMPONENT(ShowTitleLabel);
  COMPONENT(NoDataLabel);
  COMPONENT(PrintBtn);
  COMPONENT(ExitBtn);
  HANDLER(FormCreate);
  HANDLER(FormDestroy);
  HANDLER(ExitBtnClick);
  HANDLER(PrintBtnClick);
}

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

template <class T>
void OpenSummary() {
  const TOwned<T> form(New<T>(nullptr));
  form->ShowModal();
}

std::string Money(TCurrency amount) { return Locale().CurrencyString + FormatFloat("###,###.##", amount.AsFloat()); }

}  // namespace

void TCalcPointsForm::ShowPointsSummary() { OpenSummary<TCalcPointsForm>(); }
void TCalcMoneyForm::ShowMoneySummary() { OpenSummary<TCalcMoneyForm>(); }
void TCalcClassFeesForm::ShowClassFeesSummary() { OpenSummary<TCalcClassFeesForm>(); }
void TCalcShowCostsForm::ShowShowCostsSummary() { OpenSummary<TCalcShowCostsForm>(); }

const TSummaryForm::TSummary& TCalcPointsForm::Summary() const {
  static constexpr TSummary summary = {&TBook::OpenPointsQuery,
                                       &TBook::SumPoints,
                                       &TBook::ClosePointsQuery,
                                       "Total Show Points",
                                       [](const TBook& book) { return FloatToStr(book.PointsTotal); },
                                       TPrintPointsForm::PrintPoints};
  return summary;
}

const TSummaryForm::TSummary& TCalcMoneyForm::Summary() const {
  static constexpr TSummary summary = {&TBook::OpenMoneyQuery,
                                       &TBook::SumMoney,
                                       &TBook::CloseMoneyQuery,
                                       "Total Show Money",
                                       [](const TBook& book) { return Money(book.MoneyTotal); },
                                       TPrintMoneyForm::PrintMoney};
  return summary;
}

const TSummaryForm::TSummary& TCalcClassFeesForm::Summary() const {
  static constexpr TSummary summary = {&TBook::OpenClassFeeQuery,
                                       &TBook::SumClassFees,
                                       &TBook::CloseClassFeeQuery,
                                       "Total Show Class Fees",
                                       [](const TBook& book) { return Money(book.ClassFeeTotal); },
                                       TPrintClassFeesForm::PrintClassFees};
  return summary;
}

const TSummaryForm::TSummary& TCalcShowCostsForm::Summary() const {
  static constexpr TSummary summary = {&TBook::OpenShowCostsQuery,
                                       &TBook::SumShowCosts,
                                       &TBook::CloseShowCostsQuery,
                                       "Total Show Costs",
                                       [](const TBook& book) { return Money(book.ShowCostsTotal); },
                                       TPrintShowCostsForm::PrintShowCosts};
  return summary;
}

void TSummaryForm::FormCreate(TObject*) {
  const TBusyCursor busy;
  TDataModule1& book = *DataModule1;
  const auto show = static_cast<int>(book.UserShowTableShowNum->AsInteger());
  const TVariants name = book.ShowTable->Lookup("ShowNum", {show}, "Show");
  ShowTitleLabel->SetCaption(name.empty() ? "" : name[0].AsString());
  (book.*Summary().Open)(show, book.UserShowTableDate->AsDateTime());
  (book.*Summary().Sum)();
  const int rows = Grid->DataSource()->DataSet()->RecordCount();
  Grid->SetShowVertScrollBar(rows > RowsInGrid);
  Grid->SetVisible(rows > 0);
  NoDataLabel->SetVisible(rows == 0);
  PrintBtn->SetEnabled(rows > 0);
}

void TSummaryForm::FormDestroy(TObject*) { (DataModule1->*Summary().Close)(); }

void TSummaryForm::GridUpdateFooter(TObject*) {
  Grid->GetColumn(1).SetFooterValue(Summary().TotalLabel);
  Grid->GetColumn(2).SetFooterValue(Summary().Total(*DataModule1));
}

void TSummaryForm::GridCellChanged(TObject*) { Grid->Invalidate(); }
void TSummaryForm::ExitBtnClick(TObject*) { Close(); }
void TSummaryForm::PrintBtnClick(TObject*) { Summary().Print(false); }
