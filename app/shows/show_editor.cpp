#include "app/shows/show_editor.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/unsaved_files.h"
#include "app/common/visit_texts.h"
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/show_cost.h"
#include "app/shows/show_pickers.h"
#include "app/shows/show_results.h"
#include "app/shows/unsaved_visit.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/check_box.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/ui/action.h"
#include "platform/ui/session_end.h"
#include "platform/widgets/tabs.h"

PUBLISHED(TEditShowForm) {
  COMPONENTS(ShowTitle, DateLabel, NoClassDataLabel, NoCostsDataLabel, OneJudgePerClassEdit, PageControl1, ResultGrid,
             CostsGrid, AddClassBtn, AddCostBtn, OkBtn, CancelBtn, InsertClass, EditClass, DeleteClass, PostClass,
             CancelClass, InsertCost, EditCost, DeleteCost);
  HANDLERS(FormCreate, FormCloseQuery, OkBtnClick, CancelBtnClick, InsertClassExecute, InsertClassUpdate,
           EditClassExecute, EditClassUpdate, DeleteClassExecute, DeleteClassUpdate, PostClassExecute,
           CancelClassExecute, ResultDSStateChange, ResultGridDblClick, ResultGridDrawTitleCell, GridTitleAttributes,
           InsertCostExecute, InsertCostUpdate, EditCostExecute, EditCostUpdate, DeleteCostExecute, DeleteCostUpdate,
           PostShowCostExecute, CancelShowCostExecute, CostsGridDblClick, NewJudgeActionExecute,
           NewPointSystemActionExecute);
}

namespace {

TMemoryDataSet& Results() { return *DataModule1->VisitResultsTable; }
TMemoryDataSet& Costs() { return *DataModule1->VisitCostsTable; }

bool CanAdd(const TDataSet& rows) { return rows.State() == dsBrowse; }
bool CanChange(const TDataSet& rows) { return rows.State() == dsBrowse && !rows.IsEmpty(); }

void ShowRows(TDataSet& rows, TwwDBGrid& grid, TfcLabel& no_data) {
  grid.SetVisible(!rows.IsEmpty());
  no_data.SetVisible(rows.IsEmpty());
}

// Where one goes on: the rows, or the button that adds the first one.
TWinControl& RowsOrAdd(TwwDBGrid& rows, TWinControl& add) { return rows.Visible() ? rows : add; }

// Gives the focus back after a deletion, and after the dialog of a row, during which the control was grey.
void GoTo(TWinControl& control, TAction& add) {
  add.Update();
  if (control.CanFocus()) control.SetFocus();
}

}  // namespace

// --- Opening and closing ---------------------------------------------------------------------------------------------

void TEditShowForm::EditShow(bool is_change) {
  DataModule1->CheckCanWrite();  // else a whole day would be typed that nothing can store
  std::string show = VisitShowName();
  if (is_change) {
    DataModule1->ChangeVisit();
  } else {
    TDateTime date = 0;
    int show_num = 0;
    if (!TGetShowDateForm::PickShowDate(date) || !TGetShowNameForm::PickShowName(show, show_num)) return;
    DataModule1->NewVisit(date, show_num);
  }
  TUnsavedWork unsaved("Visit");
  Edit(show, unsaved);
}

void TEditShowForm::ResumeShow() {
  TUnsavedWork unsaved("Visit");
  TMemIniFile rows("");
  if (!unsaved.TakeUp(rows)) return;
  const std::string show = ReadVisit(rows);
  Tell(Format(LoadStr(txVisitUnsaved), show));
  Edit(show, unsaved, true);
  DataModule1->CancelVisit();
}

void TEditShowForm::Edit(const std::string& show, TUnsavedWork& unsaved, bool changed) {
  const TOwned<TEditShowForm> form(New<TEditShowForm>(nullptr));
  form->rows_changed_ = changed;
  unsaved.OnWrite = [&](TMemIniFile& rows) {
    if (form->Changed()) WriteVisit(rows, form->ShowTitle->Caption());
  };
  form->ShowTitle->SetCaption(show);
  form->ShowModal();
  if (NobodyToAsk() && DataModule1->EditingVisit())
    Quietly([&] { unsaved.PutAside(); });
  else
    unsaved.Forget();
}

void TEditShowForm::FormCreate(TObject*) {
  UpdateClassesPanel();
  UpdateCostsPanel();
  SetActiveControl(&RowsOrAdd(*ResultGrid, *AddClassBtn));
}

bool TEditShowForm::Changed() const {
  DataModule1->VisitTable->WriteTyped();
  return rows_changed_ || DataModule1->VisitTable->Modified();
}

// Another copy of the program may have taken the day of a new visit, or deleted its show. Both are asked for again.
bool TEditShowForm::HasDayAndShow() {
  if (!DataModule1->EditingNewVisit()) return true;
  TField &date = DataModule1->VisitTable->FieldByName("Date"), &show = DataModule1->VisitTable->FieldByName("ShowNum");
  if (TDateTime day = date.AsDateTime(); DataModule1->HasVisit(day)) {
    Tell(txShowOnDate);
    if (!TGetShowDateForm::PickShowDate(day)) return false;
    date.SetAsDateTime(day);
  }
  if (!DataModule1->HasShow(static_cast<int>(show.AsInteger()))) {
    Tell(Format(LoadStr(txRowGone), ShowTitle->Caption()));
    std::string name;
    int number = 0;
    if (!TGetShowNameForm::PickShowName(name, number)) return false;
    show.SetAsInteger(number);
    ShowTitle->SetCaption(name);
  }
  return true;
}

bool TEditShowForm::Save() {
  if (Results().IsEmpty()) return Tell(txNeedClass), false;
  if (!ShowResultsForm) throw EBookGone(LoadStr(txUserGone));  // its windows closed when another copy deleted the rider
  if (!HasDayAndShow()) return false;
  rows_changed_ = Changed();  // the visit's row is posted below, and counts as unchanged when storing fails
  ShowResultsForm->DataSetPost1Execute(this);
  return true;
}

void TEditShowForm::OkBtnClick(TObject*) {
  if (Save()) Close();
}

void TEditShowForm::CancelBtnClick(TObject*) { Close(); }

void TEditShowForm::FormCloseQuery(TObject*, bool& can_close) {
  if (!DataModule1->EditingVisit() || NobodyToAsk() || !Changed()) return;
  const int answer = AskToSave();
  can_close = answer == mrNo || (answer == mrYes && Save());
}

// --- Classes ---------------------------------------------------------------------------------------------------------

void TEditShowForm::UpdateClassesPanel() { ShowRows(Results(), *ResultGrid, *NoClassDataLabel); }

void TEditShowForm::EndClass(bool accepted) {
  accepted ? PostClassExecute(this) : CancelClassExecute(this);
  Results().Refresh();  // New may have changed names that other rows show
}

void TEditShowForm::InsertClassExecute(TObject*) {
  Results().Insert();
  EndClass(TEditClassInShowForm::EditClassResult());
  GoTo(*AddClassBtn, *InsertClass);
}

void TEditShowForm::EditClassExecute(TObject*) {
  Results().Edit();
  EndClass(TEditClassInShowForm::EditClassResult());
  GoTo(*ResultGrid, *InsertClass);
}

void TEditShowForm::DeleteClassExecute(TObject*) {
  if (!AskToDelete()) return;
  Results().Delete();
  rows_changed_ = true;
  UpdateClassesPanel();
  GoTo(RowsOrAdd(*ResultGrid, *AddClassBtn), *InsertClass);
}

void TEditShowForm::PostClassExecute(TObject*) {
  Results().Post();
  rows_changed_ = true;
  UpdateClassesPanel();
}

void TEditShowForm::CancelClassExecute(TObject*) { Results().Cancel(); }

void TEditShowForm::InsertClassUpdate(TObject*) { InsertClass->SetEnabled(CanAdd(Results())); }
void TEditShowForm::EditClassUpdate(TObject*) { EditClass->SetEnabled(CanChange(Results())); }
void TEditShowForm::DeleteClassUpdate(TObject*) { DeleteClass->SetEnabled(CanChange(Results())); }

void TEditShowForm::ResultDSStateChange(TObject*) {
  const bool editing = Results().State() == dsEdit || Results().State() == dsInsert;
  PostClass->SetEnabled(editing);
  CancelClass->SetEnabled(editing);
  ResultGrid->SetEnabled(!editing);
}

void TEditShowForm::ResultGridDblClick(TObject*) {
  Results().IsEmpty() ? InsertClassExecute(this) : EditClassExecute(this);
}

void TEditShowForm::ResultGridDrawTitleCell(TObject*, TCanvas& canvas, TField*, const TRect& rect, bool&) {
  canvas.FillRect(rect, clBtnFace);
}

// Numbers stand at the right, and so do their titles.
void TEditShowForm::GridTitleAttributes(TObject* grid, const std::string& field_name, TFont&, TBrush&,
                                        TAlignment& alignment) {
  alignment = static_cast<TwwDBGrid*>(grid)->GetFieldAlignment(field_name);
}

// --- Costs -----------------------------------------------------------------------------------------------------------

void TEditShowForm::UpdateCostsPanel() { ShowRows(Costs(), *CostsGrid, *NoCostsDataLabel); }

void TEditShowForm::EndCost(bool accepted) {
  accepted ? PostShowCostExecute(this) : CancelShowCostExecute(this);
  Costs().Refresh();
}

void TEditShowForm::InsertCostExecute(TObject*) {
  Costs().Insert();
  EndCost(TEditCategoryInShowForm::EditShowCost());
  GoTo(*AddCostBtn, *InsertCost);
}

void TEditShowForm::EditCostExecute(TObject*) {
  Costs().Edit();
  EndCost(TEditCategoryInShowForm::EditShowCost());
  GoTo(*CostsGrid, *InsertCost);
}

void TEditShowForm::DeleteCostExecute(TObject*) {
  if (!AskToDelete()) return;
  Costs().Delete();
  rows_changed_ = true;
  UpdateCostsPanel();
  GoTo(RowsOrAdd(*CostsGrid, *AddCostBtn), *InsertCost);
}

void TEditShowForm::PostShowCostExecute(TObject*) {
  Costs().Post();
  rows_changed_ = true;
  UpdateCostsPanel();
}

void TEditShowForm::CancelShowCostExecute(TObject*) { Costs().Cancel(); }

void TEditShowForm::InsertCostUpdate(TObject*) { InsertCost->SetEnabled(CanAdd(Costs())); }
void TEditShowForm::EditCostUpdate(TObject*) { EditCost->SetEnabled(CanChange(Costs())); }
void TEditShowForm::DeleteCostUpdate(TObject*) { DeleteCost->SetEnabled(CanChange(Costs())); }

void TEditShowForm::CostsGridDblClick(TObject*) { Costs().IsEmpty() ? InsertCostExecute(this) : EditCostExecute(this); }

// --- Judge and point system of the whole visit: their controls are hidden --------------------------------------------

void TEditShowForm::NewJudgeActionExecute(TObject*) {}
void TEditShowForm::NewPointSystemActionExecute(TObject*) { TPointSystemForm::EditPointSystems(); }
