#include "app/shows/show_editor.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/lists/list_editors.h"
#include "app/shows/class_result.h"
#include "app/shows/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/check_box.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/published.h"
#include "platform/ui/action.h"
#include "platform/widgets/tabs.h"

PUBLISHED(TEditShowForm) {
  COMPONENT(ShowTitle);
  COMPONENT(DateLabel);
  COMPONENT(NoClassDataLabel);
  COMPONENT(NoCostsDataLabel);
  COMPONENT(OneJudgePerClassEdit);
  COMPONENT(JudgeEdit);
  COMPONENT(PointSystemEdit);
  COMPONENT(PageControl1);
  COMPONENT(ResultGrid);
  COMPONENT(CostsGrid);
  COMPONENT(AddClassBtn);
  COMPONENT(OkBtn);
  COMPONENT(CancelBtn);
  COMPONENT(InsertClass);
  COMPONENT(EditClass);
  COMPONENT(DeleteClass);
  COMPONENT(PostClass);
  COMPONENT(CancelClass);
  COMPONENT(InsertCost);
  COMPONENT(EditCost);
  COMPONENT(DeleteCost);
  COMPONENT(PostShowCost);
  COMPONENT(CancelShowCost);
  COMPONENT(NewJudgeAction);
  COMPONENT(NewPointSystemAction);
  COMPONENT(ShowDS);
  COMPONENT(ResultDS);
  COMPONENT(CostsDS);
  HANDLER(FormCreate);
  HANDLER(FormKeyDown);
  HANDLER(FormCloseQuery);
  HANDLER(OkBtnClick);
  HANDLER(CancelBtnClick);
  HANDLER(InsertClassExecute);
  HANDLER(InsertClassUpdate);
  HANDLER(EditClassExecute);
  HANDLER(EditClassUpdate);
  HANDLER(DeleteClassExecute);
  HANDLER(DeleteClassUpdate);
  HANDLER(PostClassExecute);
  HANDLER(CancelClassExecute);
  HANDLER(ResultDSStateChange);
  HANDLER(ResultGridDblClick);
  HANDLER(ResultGridDrawTitleCell);
  HANDLER(GridTitleAttributes);
  HANDLER(GridBeforePaint);
  HANDLER(InsertCostExecute);
  HANDLER(InsertCostUpdate);
  HANDLER(EditCostExecute);
  HANDLER(EditCostUpdate);
  HANDLER(DeleteCostExecute);
  HANDLER(DeleteCostUpdate);
  HANDLER(PostShowCostExecute);
  HANDLER(CancelShowCostExecute);
  HANDLER(CostsGridDblClick);
  HANDLER(NewJudgeActionExecute);
  HANDLER(NewPointSystemActionExecute);
}

namespace {

constexpr int RowsInGrid = 13;

TMemoryDataSet& Results() { return *DataModule1->VisitResultsTable; }
TMemoryDataSet& Costs() { return *DataModule1->VisitCostsTable; }

bool CanAdd(const TDataSet& rows) { return rows.State() == dsBrowse; }
bool CanChange(const TDataSet& rows) { return rows.State() == dsBrowse && !rows.IsEmpty(); }

// New in the dialog may also have changed names that other rows show.
void EndEditing(TDataSet& rows, bool post) {
  post ? rows.Post() : rows.Cancel();
  rows.Refresh();
}

void ShowRows(TDataSet& rows, TwwDBGrid& grid, TfcLabel& no_data) {
  grid.SetShowVertScrollBar(rows.RecordCount() > RowsInGrid);
  grid.SetVisible(!rows.IsEmpty());
  no_data.SetVisible(rows.IsEmpty());
}

}  // namespace

// --- Opening and closing ---------------------------------------------------------------------------------------------

bool TEditShowForm::EditShow(bool is_change) {
  std::string show = DataModule1->ShowTableShow->AsString();
  if (is_change) {
    DataModule1->ChangeVisit();
  } else {
    TDateTime date = 0;
    int show_num = 0;
    DataModule1->RereadUser();
    if (!TGetShowDateForm::PickShowDate(date) || !TGetShowNameForm::PickShowName(show, show_num)) return false;
    DataModule1->NewVisit(date, show_num);
  }
  const TOwned<TEditShowForm> form(New<TEditShowForm>(nullptr));
  form->ShowTitle->SetCaption(show);
  return form->ShowModal() == mrOk;
}

void TEditShowForm::FormCreate(TObject*) {
  UpdateClassesPanel();
  UpdateCostsPanel();
  SetActiveControl(ResultGrid->Visible() ? static_cast<TWinControl*>(ResultGrid) : AddClassBtn);
}

// Escape also closes lists and dialogs in here, so one too many must not cost the visit: it asks, as the close box
// does.
void TEditShowForm::FormKeyDown(TObject*, int& key, TShiftState shift) {
  if (key != VK_ESCAPE || !shift.Empty()) return;
  key = 0;
  Close();
}

bool TEditShowForm::Save() {
  if (Results().IsEmpty()) {
    Tell(txNeedClass);
    return false;
  }
  try {
    ShowResultsForm->DataSetPost1Execute(this);
  } catch (const EBookGone& error) {
    Tell(error.what());
    if (ShowResultsForm) return false;
    DataModule1->CancelVisit();  // it has gone with its user
  }
  return true;
}

void TEditShowForm::OkBtnClick(TObject*) {
  if (Save()) Close();
}

void TEditShowForm::CancelBtnClick(TObject*) {
  DataModule1->CancelVisit();
  Close();
}

void TEditShowForm::FormCloseQuery(TObject*, bool& can_close) {
  if (!DataModule1->EditingVisit()) return;
  if (Ask(txSaveChanges))
    can_close = Save();
  else
    DataModule1->CancelVisit();
}

// --- Classes ---------------------------------------------------------------------------------------------------------

void TEditShowForm::UpdateClassesPanel() { ShowRows(Results(), *ResultGrid, *NoClassDataLabel); }

void TEditShowForm::InsertClassExecute(TObject*) {
  Results().Insert();
  TEditClassInShowForm::EditClassResult() ? PostClassExecute(this) : CancelClassExecute(this);
}

void TEditShowForm::EditClassExecute(TObject*) {
  Results().Edit();
  TEditClassInShowForm::EditClassResult() ? PostClassExecute(this) : CancelClassExecute(this);
}

void TEditShowForm::DeleteClassExecute(TObject*) {
  if (!Ask(txDelete)) return;
  Results().Delete();
  UpdateClassesPanel();
}

void TEditShowForm::PostClassExecute(TObject*) {
  EndEditing(Results(), true);
  UpdateClassesPanel();
}

void TEditShowForm::CancelClassExecute(TObject*) { EndEditing(Results(), false); }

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

// The scroll bar's place stays free.
void TEditShowForm::GridBeforePaint(TObject* sender) {
  auto& grid = static_cast<TwwDBGrid&>(*sender);
  const TRect last = grid.GetCellRectFull(grid.ColCount() - 1, 0);
  if (!last.Empty())
    grid.GetDrawCanvas()->FillRect({last.Right, 0, grid.ClientWidth(), grid.ClientHeight()}, clBtnFace);
}

// --- Costs -----------------------------------------------------------------------------------------------------------

void TEditShowForm::UpdateCostsPanel() { ShowRows(Costs(), *CostsGrid, *NoCostsDataLabel); }

void TEditShowForm::InsertCostExecute(TObject*) {
  Costs().Insert();
  TEditCategoryInShowForm::EditShowCost() ? PostShowCostExecute(this) : CancelShowCostExecute(this);
}

void TEditShowForm::EditCostExecute(TObject*) {
  Costs().Edit();
  TEditCategoryInShowForm::EditShowCost() ? PostShowCostExecute(this) : CancelShowCostExecute(this);
}

void TEditShowForm::DeleteCostExecute(TObject*) {
  if (!Ask(txDelete)) return;
  Costs().Delete();
  UpdateCostsPanel();
}

void TEditShowForm::PostShowCostExecute(TObject*) {
  EndEditing(Costs(), true);
  UpdateCostsPanel();
}

void TEditShowForm::CancelShowCostExecute(TObject*) { EndEditing(Costs(), false); }

void TEditShowForm::InsertCostUpdate(TObject*) { InsertCost->SetEnabled(CanAdd(Costs())); }
void TEditShowForm::EditCostUpdate(TObject*) { EditCost->SetEnabled(CanChange(Costs())); }
void TEditShowForm::DeleteCostUpdate(TObject*) { DeleteCost->SetEnabled(CanChange(Costs())); }

void TEditShowForm::CostsGridDblClick(TObject*) { Costs().IsEmpty() ? InsertCostExecute(this) : EditCostExecute(this); }

// --- Judge and point system of the whole visit: their controls are hidden --------------------------------------------

void TEditShowForm::NewJudgeActionExecute(TObject*) {}
void TEditShowForm::NewPointSystemActionExecute(TObject*) { TPointSystemForm::EditPointSystems(); }
