#include "app/shows/summaries.h"

#include "app/common/data_module.h"
#include "app/common/onward.h"
#include "app/reports/report_form.h"
#include "app/reports/summary_reports.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/forms/image_form.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"

PUBLISHED(TSummaryForm) {
  COMPONENT(fcImageForm1);
  COMPONENT(ShowTitleLabel);
  COMPONENT(NameLabel);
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
constexpr int DateColumn = 0, NameColumn = 1, ValueColumn = 2;

template <class T>
void OpenSummary() {
  const TOwned<T> form(New<T>(nullptr));
  ShowAbovePage(*form);
}

}  // namespace

std::string MoneyText(double amount) {
  std::string text;
  for (const char c : Locale().MoneyFormat)  // where the country puts the sign
    text += c == '$' ? Locale().CurrencyString : c == '1' ? FormatFloat("###,###.##", amount) : std::string(1, c);
  return text;
}

void TCalcPointsForm::ShowPointsSummary() { OpenSummary<TCalcPointsForm>(); }
void TCalcMoneyForm::ShowMoneySummary() { OpenSummary<TCalcMoneyForm>(); }
void TCalcClassFeesForm::ShowClassFeesSummary() { OpenSummary<TCalcClassFeesForm>(); }
void TCalcShowCostsForm::ShowShowCostsSummary() { OpenSummary<TCalcShowCostsForm>(); }

const TSummaryForm::TSummary& TCalcPointsForm::Summary() const {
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
  TDataModule1& book = *DataModule1;
  const auto show = static_cast<int>(book.UserShowTableShowNum->AsInteger());
  const TVariants name = book.ShowTable->Lookup("ShowNum", {show}, "Show");
  ShowTitleLabel->SetCaption(name.empty() ? "" : name[0].AsString());
  rows_ = std::make_unique<TYearlyRows>(book, Summary().Sum);
  const int rows = Grid->DataSource()->DataSet()->RecordCount();
  Grid->SetShowVertScrollBar(rows > RowsInGrid);
  Grid->SetVisible(rows > 0);
  if (rows > 0) FitColumns();
  NoDataLabel->SetVisible(rows == 0);
  PrintBtn->SetEnabled(rows > 0);
  // No key leads to the sum below the rows: screen readers say it with the name of the list.
  Grid->SetHint(VisitYear() + " " + Summary().TotalLabel + " " + Total());
}

// Dates and amounts are longer in some countries. They show whole, at the cost of the names.
void TSummaryForm::FitColumns() {
  TDataSet& rows = *Grid->DataSource()->DataSet();
  TStrings& columns = Grid->Selected();
  const TControlsDisabled quiet(rows);
  const int digit = TextWidth(Grid->Font(), "0");
  for (const int column : {DateColumn, ValueColumn}) {
    const TField& field = rows.FieldByName(GetSelectedPart(columns, column, spFieldName));
    int width = column == ValueColumn ? TextWidth(Grid->Font(), Total()) : 0;
    for (rows.First(); !rows.Eof(); rows.Next()) width = std::max(width, TextWidth(Grid->Font(), field.DisplayText()));
    const int digits = GetSelectedWidth(columns, column, 0), more = std::max((width + digit - 1) / digit - digits, 0);
    SetSelectedWidth(columns, column, digits + more);
    SetSelectedWidth(columns, NameColumn, GetSelectedWidth(columns, NameColumn, 0) - more);
    if (column == DateColumn) NameLabel->SetLeft(NameLabel->Left() + more * digit);
  }
  rows.First();
}

void TSummaryForm::FormDestroy(TObject*) { rows_.reset(); }

std::string TSummaryForm::Total() const { return Summary().Text(Summary().Sum.Total(*DataModule1)); }

void TSummaryForm::GridUpdateFooter(TObject*) {
  Grid->GetColumn(DateColumn).SetFooterValue(VisitYear());
  Grid->GetColumn(NameColumn).SetFooterValue(Summary().TotalLabel);
  Grid->GetColumn(ValueColumn).SetFooterValue(Total());
}

void TSummaryForm::GridCellChanged(TObject*) { Grid->Invalidate(); }
void TSummaryForm::ExitBtnClick(TObject*) { Close(); }

bool TSummaryForm::DialogChar(char letter) {
  if (inherited::DialogChar(letter)) return true;
  const bool shows = std::string_view("cdlmnos").find(LowerCase(letter)) != std::string_view::npos;  // a command there
  if (!shows && !LeadsToPage(letter)) return false;
  Close();
  GoOnBelow(*this, letter);
  return true;
}

void TSummaryForm::PrintBtnClick(TObject*) { Summary().Print(false); }
