#include "app/shows/show_results.h"

#include <vector>

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/common/visit_texts.h"
#include "app/reports/print_chooser.h"
#include "app/shows/show_editor.h"
#include "app/shows/summaries.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/ui/notice.h"
#include "platform/widgets/panels.h"

PUBLISHED(TShowResultsForm) {
  COMPONENTS(ShowTitleLabel, ShowResultsLabel, GridLabel, NoDataLabel, ResultsLabel, ResultsGrid, RibbonImage,
             DateSelector, PrevBtn, NextBtn, NewBtn, EditBtn, DelBtn, PrintBtn, PointBtn, FeesBtn, MoneyBtn, CostsBtn,
             ExitBtn, DataSetInsert1, DataSetEdit1, DataSetDelete1, DataSetPost1, DataSetCancel1, PrintShow, CalcPoints,
             CalcMoney);
  HANDLERS(FormCreate, FormClose, ExitBtnClick, PrevBtnClick, ResultsGridDblClick, ResultsGridResize, TellStory,
           DataSource1DataChange, DataSource1StateChange, DataSource2DataChange, ListStateChange, DataSetInsert1Execute,
           DataSetEdit1Execute, DataSetDelete1Execute, PrintShowExecute, CalcPointsExecute, CalcMoneyExecute,
           CalcFeesExecute, CalcShowCostsExecute, DataSetPost1Execute, DataSetCancel1Execute);
}

TRef<TShowResultsForm> ShowResultsForm;

namespace {

// What a row of a shared list is called; empty when there is no such row.
std::string NameOf(TmeEngineTable& list, const TField& number, const TField& name) {
  const TVariants row = list.Lookup(list.Fields()[1]->FieldName(), {number.Value()}, name.FieldName());
  return row.empty() ? "" : row[0].AsString();
}

}  // namespace

// --- Opening and closing ---------------------------------------------------------------------------------------------

void TShowResultsForm::OpenShowResults() {
  // The class at which the table stands may have another name now. What is damaged is told when the window shows.
  Quietly([] { DataModule1->ResultsTable->Refresh(); });
  ShowResultsForm = New<TShowResultsForm>(&MainWindow->ChildOwner());
  MainWindow->PlaceChildWindow(*ShowResultsForm.Get());
  ShowResultsForm->Show();
  ShowResultsForm->ResultsGridResize(nullptr);  // a row has its height only once it shows
  ShowResultsForm->SetFocus();
  DataModule1->UserShowTable->First();  // where that fails, a visit that waits could not be saved: it waits on
  Post(ShowResultsForm.Get(), [] { TEditShowForm::ResumeShow(); });  // riders may be changing now
}

void TShowResultsForm::FormCreate(TObject*) {
  ShowVisit();
  DataSource2DataChange(this, nullptr);
}

void TShowResultsForm::FormClose(TObject*, TCloseAction& action) {
  action = caFree;
  MainWindow->ChildWindowClosed();
}

void TShowResultsForm::ExitBtnClick(TObject*) { Close(); }

// --- The current visit -----------------------------------------------------------------------------------------------

void TShowResultsForm::ShowVisit() {
  ShowResultsLabel->SetCaption(DataModule1->UserTableUser->AsString() + "'s ");
  ShowTitleLabel->SetCaption(VisitShowName());
  UpdateCommands();
}

void TShowResultsForm::UpdateCommands() {
  TmeEngineTable& visits = *DataModule1->UserShowTable;
  const bool focused = ContainsFocus(), browsing = visits.State() == dsBrowse;
  const bool has_results = browsing && !DataModule1->ResultsTable->IsEmpty();
  DataSetInsert1->SetEnabled(browsing);
  DataSetEdit1->SetEnabled(browsing && !visits.IsEmpty());
  DataSetDelete1->SetEnabled(browsing && !visits.IsEmpty());
  DataSetPost1->SetEnabled(DataModule1->VisitTable->Active());
  DataSetCancel1->SetEnabled(DataModule1->VisitTable->Active());
  ExitBtn->SetEnabled(browsing);
  CalcPoints->SetEnabled(has_results);
  CalcMoney->SetEnabled(has_results);
  PrintShow->SetEnabled(has_results);
  PrevBtn->SetEnabled(browsing && visits.RecNo() > 1);
  NextBtn->SetEnabled(browsing && visits.RecNo() < visits.RecordCount());
  if (focused && !ContainsFocus()) SetFocus();  // the focused button has gone grey
}

void TShowResultsForm::DataSource1DataChange(TObject*, TField* field) {
  if (!field) ShowVisit();
}

void TShowResultsForm::DataSource1StateChange(TObject*) { UpdateCommands(); }

void TShowResultsForm::PrevBtnClick(TObject* sender) {
  TDataSet& visits = *DataModule1->UserShowTable;
  dynamic_cast<TComponent&>(*sender).Tag() == 1 ? visits.Next() : visits.Prior();
}

void TShowResultsForm::ListStateChange(TObject* source) {
  if (Is(csLoading)) return;  // the lists are only being connected
  TDataSet& results = *DataModule1->ResultsTable;
  if (dynamic_cast<TDataSource&>(*source).State() != dsBrowse || results.State() != dsBrowse) return;
  results.Refresh();
  ShowVisit();
}

// --- The current result ----------------------------------------------------------------------------------------------

void TShowResultsForm::DataSource2DataChange(TObject*, TField* field) {
  if (field) return;
  TmeEngineTable& results = *DataModule1->ResultsTable;
  ResultsGrid->SetVisible(!results.IsEmpty());
  ResultsGridResize(this);
  GridLabel->SetVisible(!results.IsEmpty());
  NoDataLabel->SetVisible(results.IsEmpty());

  const int place = static_cast<int>(DataModule1->ResultsTablePlace->AsInteger());
  RibbonImage->Picture().Assign(DataModule1->Ribbons->GetBitmap(place - 1));
  RibbonImage->SetVisible(place >= 1);
  ResultsLabel->SetCaption(Story());
  TellStory(this);
  UpdateCommands();
}

// No key leads to the right page: a screen reader tells it behind the name of the class.
void TShowResultsForm::TellStory(TObject*) {
  Post(this, [this] {
    if (ResultsGrid->Focused()) TellNotice(ReplaceText(ReplaceText(Story(), "\r\r", ". "), "\r", " "));
  });
}

void TShowResultsForm::ResultsGridResize(TObject*) {
  if (Is(csLoading)) return;
  ResultsGrid->SetShowVertScrollBar(DataModule1->ResultsTable->RecordCount() > ResultsGrid->RowsThatFit());
}

std::string TShowResultsForm::Story() const {
  const TDataModule1& book = *DataModule1;
  std::string story;
  const std::int64_t place = book.ResultsTablePlace->AsInteger(), riders = book.ResultsTableNumRiders->AsInteger();
  if (place >= 1)
    story = "I came in " + PlaceText(place);
  else if (!book.ResultsTablePlace->IsNull())
    story = "I did not Place";
  if (const double points = book.ResultsTableClassPoints->AsFloat(); points > 0)
    story += "\r\rI got " + TDataModule1::PointsText(points);
  if (const std::string horse = NameOf(*book.HorsesTable, *book.ResultsTableDudidNum, *book.HorsesTableDudid);
      !horse.empty())
    story += "\r\rI was Riding " + horse;
  if (riders > 0) story += "\r\r" + Format("There were %d Riders in the Class", riders);
  story += Judges();
  if (book.ResultsTablePrizeMoney->AsFloat() > 0)
    story += "\r\rI won " + MoneyText(book.ResultsTablePrizeMoney->AsFloat()) + " in Prize Money";
  if (book.ResultsTableClassFee->AsFloat() > 0)
    story += "\r\rThe Class Fee was " + MoneyText(book.ResultsTableClassFee->AsFloat());
  return story;
}

std::string TShowResultsForm::Judges() const {
  const TDataModule1& book = *DataModule1;
  const int slots = book.UserShowTableOneJudgePerClass->AsBoolean() ? 1 : 6;
  std::vector<std::string> names;
  for (int slot = 1; slot <= slots; ++slot)
    if (const std::string name = NameOf(*book.JudgesTable, *book.ResultsTableJudgeNum(slot), *book.JudgesTableJudge);
        !name.empty())
      names.push_back(name);
  if (names.empty()) return {};
  if (names.size() == 1) return "\r\rThe Judge for this Class was\r" + names[0];
  std::string text = "\r\rJudges " + names[0];
  for (std::size_t i = 1; i < names.size(); ++i) text += ", " + names[i];
  return text;
}

// --- Commands --------------------------------------------------------------------------------------------------------

void TShowResultsForm::DataSetInsert1Execute(TObject*) {
  TEditShowForm::EditShow(false);
  DataSetCancel1Execute(this);
}

void TShowResultsForm::DataSetEdit1Execute(TObject*) {
  TEditShowForm::EditShow(true);
  DataSetCancel1Execute(this);
}

void TShowResultsForm::ResultsGridDblClick(TObject*) {
  DataModule1->ResultsTable->IsEmpty() ? DataSetInsert1Execute(this) : DataSetEdit1Execute(this);
}

void TShowResultsForm::DataSetPost1Execute(TObject*) {
  DataModule1->SaveVisit();
  NewBtn->SetFocus();
}

void TShowResultsForm::DataSetCancel1Execute(TObject*) { DataModule1->CancelVisit(); }

void TShowResultsForm::DataSetDelete1Execute(TObject*) {
  const TBook::TStoredVisit seen = DataModule1->StoredVisit();
  if (!AskToDelete(txDeleteShow)) return;
  try {
    const TBusyCursor busy;
    DataModule1->DeleteCurrentVisit(seen);
  } catch (const std::exception& error) {
    Tell(LoadStr(txDeleteFailed) + "\n" + error.what());
  }
}

void TShowResultsForm::PrintShowExecute(TObject*) { TGetPrintDateForm::ChoosePrint(TGetPrintDateForm::pmShows); }
void TShowResultsForm::CalcPointsExecute(TObject*) { TCalcPointsForm::ShowPointsSummary(); }
void TShowResultsForm::CalcMoneyExecute(TObject*) { TCalcMoneyForm::ShowMoneySummary(); }
void TShowResultsForm::CalcFeesExecute(TObject*) { TCalcClassFeesForm::ShowClassFeesSummary(); }
void TShowResultsForm::CalcShowCostsExecute(TObject*) { TCalcShowCostsForm::ShowShowCostsSummary(); }
