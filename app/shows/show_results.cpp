#include "app/shows/show_results.h"

#include <map>
#include <vector>

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "app/common/places.h"
#include "app/lists/name_search.h"
#include "app/reports/print_chooser.h"
#include "app/reports/report_form.h"
#include "app/shows/show_editor.h"
#include "app/shows/summaries.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/forms/image_form.h"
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
  COMPONENT(fcImageForm1);
  COMPONENT(ShowTitleLabel);
  COMPONENT(ShowResultsLabel);
  COMPONENT(GridLabel);
  COMPONENT(NoDataLabel);
  COMPONENT(ResultsLabel);
  COMPONENT(ResultsGrid);
  COMPONENT(RibbonImage);
  COMPONENT(DateSelector);
  COMPONENT(PrevBtn);
  COMPONENT(NextBtn);
  COMPONENT(NewBtn);
  COMPONENT(EditBtn);
  COMPONENT(DelBtn);
  COMPONENT(PrintBtn);
  COMPONENT(PointBtn);
  COMPONENT(FeesBtn);
  COMPONENT(MoneyBtn);
  COMPONENT(CostsBtn);
  COMPONENT(ExitBtn);
  COMPONENT(DataSetInsert1);
  COMPONENT(DataSetEdit1);
  COMPONENT(DataSetDelete1);
  COMPONENT(DataSetPost1);
  COMPONENT(DataSetCancel1);
  COMPONENT(PrintShow);
  COMPONENT(CalcPoints);
  COMPONENT(CalcMoney);
  COMPONENT(CalcFees);
  COMPONENT(CalcShowCosts);
  COMPONENT(DataSource1);
  COMPONENT(DataSource2);
  HANDLER(FormCreate);
  HANDLER(FormClose);
  HANDLER(ExitBtnClick);
  HANDLER(PrevBtnClick);
  HANDLER(ResultsGridDblClick);
  HANDLER(ResultsGridResize);
  HANDLER(ResultsLabelResize);
  HANDLER(TellStory);
  HANDLER(DateSelectorBeforeDropDown);
  HANDLER(DateSelectorPerformCustomSearch);
  HANDLER(DateSelectorCloseUp);
  HANDLER(DataSource1DataChange);
  HANDLER(DataSource1StateChange);
  HANDLER(DataSource2DataChange);
  HANDLER(ListStateChange);
  HANDLER(DataSetInsert1Execute);
  HANDLER(DataSetEdit1Execute);
  HANDLER(DataSetDelete1Execute);
  HANDLER(PrintShowExecute);
  HANDLER(CalcPointsExecute);
  HANDLER(CalcMoneyExecute);
  HANDLER(CalcFeesExecute);
  HANDLER(CalcShowCostsExecute);
  HANDLER(DataSetPost1Execute);
  HANDLER(DataSetCancel1Execute);
}

TShowResultsForm* ShowResultsForm = nullptr;

namespace {

constexpr int RowsInGrid = 11;

// What a row of a shared list is called; empty when there is no such row.
std::string NameOf(TmeEngineTable& list, const TField& number, const TField& name) {
  const TVariants row = list.Lookup(list.Fields()[1]->FieldName(), {number.Value()}, name.FieldName());
  return row.empty() ? "" : row[0].AsString();
}

}  // namespace

// --- Opening and closing ---------------------------------------------------------------------------------------------

void TShowResultsForm::OpenShowResults() {
  ShowResultsForm = New<TShowResultsForm>(&MainWindow->ChildOwner());
  TDataSet& visits = *DataModule1->UserShowTable;
  if (DataModule1->LeftVisit.empty() || !visits.Locate("UserNum;Date", DataModule1->LeftVisit)) visits.Last();
  MainWindow->PlaceChildWindow(*ShowResultsForm);
  ShowResultsForm->Show();
  ShowResultsForm->SetFocus();
  Post(ShowResultsForm, [] { ShowResultsForm->EditVisit(TEditShowForm::ResumeShow); });  // riders may be changing now
}

TShowResultsForm::~TShowResultsForm() {
  if (ShowResultsForm == this) ShowResultsForm = nullptr;
}

void TShowResultsForm::FormCreate(TObject*) {
  day_search_.Follow(*DateSelector);
  // New did not go down: what follows the day is the show's name. Its date window knows which year is meant.
  DateSelector->OnKeyPress = [this](TObject*, char& key) {
    const std::string day = std::exchange(missing_day_, "");
    if (!day.empty() && !IsDigit(key))
      WriteThere(
          key, [this] { DataSetInsert1->Execute(); }, day);
  };
  // Who writes there behind Save has pressed it for Add, or New did not go down: a day begins with a digit. So do
  // "1.10m" and "90cm", which jumpers ride.
  ResultsGrid->OnKeyPress = [this](TObject*, char& key) {
    if (!saved_) return;
    const bool day = IsDigit(key) && !DataModule1->ClassTable->Locate("Class", {std::string(1, key)}, {loPartialKey});
    TAction& meant = day ? *DataSetInsert1 : *DataSetEdit1;
    WriteThere(key, [&meant] { meant.Execute(); });
  };
  ShowVisit();
  DataSource2DataChange(this, nullptr);
}

void TShowResultsForm::FormClose(TObject*, TCloseAction& action) {
  action = caFree;
  DataModule1->LeftVisit = DataModule1->UserShowTable->FieldValues("UserNum;Date");
  ShowResultsForm = nullptr;
  MainWindow->ChildWindowClosed();
}

void TShowResultsForm::ExitBtnClick(TObject*) {
  Close();
  DataModule1->LeftVisit.clear();  // she is done
}

// --- The current visit -----------------------------------------------------------------------------------------------

void TShowResultsForm::ShowVisit() {
  seen_ = DataModule1->ReadVisit();
  ShowResultsLabel->SetCaption(DataModule1->UserTableUser->AsString() + "'s ");
  ShowTitleLabel->SetCaption(
      NameOf(*DataModule1->ShowTable, *DataModule1->UserShowTableShowNum, *DataModule1->ShowTableShow));
  UpdateCommands();
}

// What shows stays as it is while the visit editor is open, which lets nobody use it: so the focus keeps its place.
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
  count_ = visits.RecordCount();
  PrevBtn->SetEnabled(browsing && visits.RecNo() > 1);
  NextBtn->SetEnabled(browsing && visits.RecNo() < count_);
  if (focused && !ContainsFocus()) SetFocus();  // it was on a button that has gone grey
}

void TShowResultsForm::DataSource1DataChange(TObject*, TField* field) {
  if (!field) missing_day_.clear(), ShowVisit();
}

void TShowResultsForm::DataSource1StateChange(TObject*) { UpdateCommands(); }

void TShowResultsForm::PrevBtnClick(TObject* sender) {
  const auto* button = dynamic_cast<TComponent*>(sender);
  TmeEngineTable& visits = *DataModule1->UserShowTable;
  // Another copy of the program may have added or deleted some: the buttons then go by what is there now.
  const int count = count_;
  if (visits.MoveBy(button && button->Tag() == 1 ? 1 : -1) == 0 || visits.RecordCount() != count) visits.Refresh();
}

// The book's own table of shows has only that of the current visit.
void TShowResultsForm::DateSelectorBeforeDropDown(TObject*) {
  const TOwned<TEngineTable> shows(new TEngineTable(nullptr));
  shows->SetDatabaseName(DataModule1->ShowTable->DatabaseName());
  shows->SetTableName(DataModule1->ShowTable->TableName());
  std::map<std::int64_t, std::string> names;
  for (shows->Open(); !shows->Eof(); shows->Next())
    names[shows->FieldByName("ShowNum").AsInteger()] = shows->FieldByName("Show").AsString();
  DataModule1->UserShowTableShowNum->SetAlignment(taLeftJustify);  // it reads as a name
  DataModule1->UserShowTableShowNum->OnGetText = [names](TField* field, std::string& text, bool) mutable {
    text = names[field->AsInteger()];
  };
}

void TShowResultsForm::DateSelectorPerformCustomSearch(TObject*, TDataSet*, const std::string&,
                                                       const std::string& value, bool, bool& found) {
  found = day_search_.Find(*DataModule1->UserShowTable, typed_day_ = value);
}

void TShowResultsForm::DateSelectorCloseUp(TObject*, TDataSet* visits, TDataSet*, bool accept) {
  missing_day_ = day_search_.End(*DateSelector, *visits, accept) != 0 ? typed_day_ : "";
}

void TShowResultsForm::ListStateChange(TObject* source) {
  if (dynamic_cast<TDataSource&>(*source).State() == dsBrowse && DataModule1->ResultsTable->State() == dsBrowse)
    ShowVisit();
}

// --- The current result ----------------------------------------------------------------------------------------------

void TShowResultsForm::DataSource2DataChange(TObject*, TField* field) {
  if (field) return;
  saved_ = false;  // she reads
  TmeEngineTable& results = *DataModule1->ResultsTable;
  ResultsGridResize(this);
  ResultsGrid->SetVisible(!results.IsEmpty());
  GridLabel->SetVisible(!results.IsEmpty());
  NoDataLabel->SetVisible(results.IsEmpty());

  const int place = static_cast<int>(DataModule1->ResultsTablePlace->AsInteger());
  RibbonImage->Picture().Assign(DataModule1->Ribbons->GetBitmap(place - 1));
  RibbonImage->SetVisible(place >= 1);
  story_ = Story();
  ResultsLabelResize(this);
  TellStory(this);
  UpdateCommands();
}

// On a small screen fewer rows fit.
void TShowResultsForm::ResultsGridResize(TObject*) {
  if (Is(csLoading)) return;
  ResultsGrid->SetShowVertScrollBar(DataModule1->ResultsTable->RecordCount() >
                                    std::min(RowsInGrid, ResultsGrid->RowsThatFit()));
}

// On a small screen its lines stand closer together, so that the last ones can be read too.
void TShowResultsForm::ResultsLabelResize(TObject*) {
  const TRect all = ResultsLabel->TextOptions().CalcRect(story_, ResultsLabel->ClientRect(), true);
  ResultsLabel->SetCaption(all.Height() > ResultsLabel->Height() ? ReplaceText(story_, "\r\r", "\r") : story_);
}

void TShowResultsForm::TellStory(TObject*) {
  if (std::exchange(telling_, true)) return;
  Post(this, [this] {  // after the name of the class
    telling_ = false;
    if (ResultsGrid->Focused()) TellNotice(ReplaceText(ReplaceText(story_, "\r\r", ". "), "\r", " "));
  });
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
  if (riders > 0)
    story +=
        "\r\r" + (riders == 1 ? "There was 1 Rider in the Class" : Format("There were %d Riders in the Class", riders));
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

void TShowResultsForm::EditVisit(void (*edit)()) {
  saved_ = false;
  try {
    edit();
  } catch (const EBookGone& error) {
    Tell(error.what());
  }
  const bool saved = saved_;
  DataSetCancel1Execute(this);
  saved_ = saved;
}

void TShowResultsForm::DataSetInsert1Execute(TObject*) {
  EditVisit([] { TEditShowForm::EditShow(false); });
}

void TShowResultsForm::DataSetEdit1Execute(TObject*) {
  EditVisit([] { TEditShowForm::EditShow(true); });
}

void TShowResultsForm::ResultsGridDblClick(TObject*) {
  if (DataModule1->ResultsTable->IsEmpty())
    DataSetInsert1Execute(this);
  else
    DataSetEdit1Execute(this);
}

void TShowResultsForm::DataSetPost1Execute(TObject*) {
  DataModule1->SaveVisit();
  FocusClasses();
}

void TShowResultsForm::DataSetCancel1Execute(TObject*) { DataModule1->CancelVisit(); }

void TShowResultsForm::VisitSaved() {
  FocusClasses();
  saved_ = true;
}

void TShowResultsForm::FocusClasses() {
  (ResultsGrid->CanFocus() ? static_cast<TWinControl*>(ResultsGrid) : NewBtn)->SetFocus();
}

void TShowResultsForm::DataSetDelete1Execute(TObject*) {
  const std::vector<TVariants> seen = seen_;
  if (!AskToDelete(LoadStr(txDeleteShow) + "\n" + VisitShowName() + ", " + DataModule1->UserShowTableDate->AsString()))
    return FocusClasses();
  try {
    const TBusyCursor busy;
    DataModule1->DeleteCurrentVisit(&seen);
    FocusClasses();
  } catch (const EBookGone& error) {
    Tell(error.what());
  } catch (const std::exception& error) {
    Tell(LoadStr(txDeleteFailed) + "\n" + error.what());
  }
}

void TShowResultsForm::PrintShowExecute(TObject*) {
  DataModule1->RereadVisit();
  TGetPrintDateForm::ChoosePrint(TGetPrintDateForm::pmShows);
}
void TShowResultsForm::CalcPointsExecute(TObject*) { TCalcPointsForm::ShowPointsSummary(); }
void TShowResultsForm::CalcMoneyExecute(TObject*) { TCalcMoneyForm::ShowMoneySummary(); }
void TShowResultsForm::CalcFeesExecute(TObject*) { TCalcClassFeesForm::ShowClassFeesSummary(); }
void TShowResultsForm::CalcShowCostsExecute(TObject*) { TCalcShowCostsForm::ShowShowCostsSummary(); }
