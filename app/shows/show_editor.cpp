#include "app/shows/show_editor.h"

#include <set>
#include <tuple>

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/lists/list_editors.h"
#include "app/lists/name_search.h"
#include "app/reports/report_form.h"
#include "app/shows/class_result.h"
#include "app/shows/show_results.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/check_box.h"
#include "controls/edit/lookup_combo.h"
#include "controls/graphic/labels/label.h"
#include "controls/grid/data_grid.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/graphics/text.h"
#include "platform/ui/action.h"
#include "platform/ui/session_end.h"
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
  COMPONENT(AddCostBtn);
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
  HANDLER(GridResize);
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

bool CanAdd(const TDataSet& rows) { return rows.State() == dsBrowse && DataModule1->CanWrite(); }
bool CanChange(const TDataSet& rows) { return rows.State() == dsBrowse && !rows.IsEmpty(); }

// New in the dialog may also have changed names that other rows show. What is under way when nobody can be asked any
// more is left to PutAside.
void EndEditing(TDataSet& rows, bool post) {
  if (!post && NobodyToAsk()) return;
  if (post)
    rows.Post();
  else
    rows.Cancel();
  rows.Refresh();
}

// A dialog that was only opened leaves nothing behind but what it begins with.
bool IsBegun(const TDataSet& row) {
  const std::set<std::string> given = {"UserNum", "Date", "ShowNum", "Place", "NumRiders", "JudgePlace1"};
  return std::ranges::any_of(
      row.Fields(), [&](const TField* field) { return !field->IsNull() && !given.contains(field->FieldName()); });
}

void EndUnasked(TDataSet& rows) {
  if (rows.State() == dsBrowse) return;
  Quietly([&] { rows.DataEvent(deUpdateRecord); });  // what is being typed counts, too
  rows.DataEvent(deDataSetChange);                   // unless it does not fit: then it is forgotten
  if (IsBegun(rows))
    rows.Post();
  else
    rows.Cancel();
}

bool WasRidden() {
  return std::ranges::any_of(WrittenRows(), [](const TVisitRow& row) {
    const auto number = [&row](const char* field) {
      const auto value = row.Values.find(field);
      return value == row.Values.end() ? 0 : value->second.AsInteger();
    };
    return number("Place") > 0 || number("NumRiders") > 1;  // a new class begins with one rider
  });
}

// Nobody has ridden at a show that is still to come: in January she copies last winter's slips, without their year.
bool MayBeRidden(TDateTime day) { return day <= Today() || !WasRidden() || MeansDayToCome(day); }

void ShowRows(TDataSet& rows, TwwDBGrid& grid, TfcLabel& no_data) {
  grid.SetShowVertScrollBar(rows.RecordCount() > std::min(RowsInGrid, grid.RowsThatFit()));
  grid.SetVisible(!rows.IsEmpty());
  no_data.SetVisible(rows.IsEmpty());
}

// The dialog that has just closed had disabled them.
void GoTo(TWinControl& control, TAction& add) {
  add.Update();
  if (control.CanFocus()) control.SetFocus();
}

std::int64_t UserNum() { return DataModule1->UserTableUserNum->AsInteger(); }

}  // namespace

// --- Opening and closing ---------------------------------------------------------------------------------------------

bool TEditShowForm::EditShow(bool is_change) {
  try {
    DataModule1->CheckCanWrite();  // before a whole day is typed that nothing can store
  } catch (const EDatabaseError& error) {
    if (!is_change) throw;
    Tell(error.what());  // what each judge gave can be looked up only in here
  }
  TUnsavedVisit visit;
  if (is_change) {
    visit.Show = VisitShowName();
    DataModule1->ChangeVisit();
  } else {
    DataModule1->RereadUser();
    if (!TGetShowDateForm::PickShowDate(visit.Date) || !TGetShowNameForm::PickShowName(visit.Show, visit.ShowNum))
      return false;
    DataModule1->NewVisit(visit.Date, visit.ShowNum);
  }
  return Edit(visit, !is_change);
}

// A visit that is no more, or is one of another show by now, is written anew: Save then asks where its day is taken.
void TEditShowForm::ResumeShow() {
  std::optional<TUnsavedVisit> visit = FindUnsavedVisit(UserNum());
  if (!visit) return;
  DataModule1->CheckCanWrite();  // it waits until then
  TmeEngineTable& visits = *DataModule1->UserShowTable;
  const bool is_new = !visits.Locate("Date", {TVariant::OfDate(visit->Date)}) ||
                      visits.FieldByName("ShowNum").AsInteger() != visit->ShowNum;
  if (is_new)
    DataModule1->NewVisit(visit->Date, visit->ShowNum);
  else
    DataModule1->ChangeVisit();
  Edit(*visit, is_new);
}

bool TEditShowForm::Edit(TUnsavedVisit visit, bool is_new) {
  const TVisitRows opened = WrittenRows();
  if (visit.File) RepeatChanges(visit, is_new);
  const TOwned<TEditShowForm> form(New<TEditShowForm>(nullptr));
  form->visit_ = std::move(visit);
  form->visit_.Before = opened;
  form->taken_up_ = form->visit_.File != nullptr;
  form->SetCaption(DataModule1->UserTableUser->AsString() + "'s Show Results");  // it hides whose book this is
  form->ShowTitle->SetCaption(form->visit_.Show);
  // When the desktop has gone, the toolkit ends the program on the spot. This runs before the book closes.
  static TEditShowForm* open = nullptr;
  [[maybe_unused]] static const int kept = std::atexit([] {
    if (open && DataModule1->EditingVisit()) Quietly([] { open->PutAside(); });
  });
  const TMeanwhile shown(open, form.get());
  if (form->visit_.File) Tell(Format(LoadStr(txVisitUnsaved), form->visit_.Show + ", " + DateToStr(form->visit_.Date)));
  const bool ok = form->ShowModal() == mrOk;
  if (DataModule1->EditingVisit()) Quietly([&] { form->PutAside(); });
  return ok;
}

// What was just ticked is not in its row yet.
TVisitRows TEditShowForm::Rows() {
  Quietly([] { DataModule1->VisitTable->WriteTyped(); });
  return WrittenRows();
}

// Only when nobody could be asked is it still being written after the window has closed.
void TEditShowForm::PutAside() {
  const TDataModule1& book = *DataModule1;  // looking names up in a list would store the one that is being typed there
  for (TmeEngineTable* list :
       {book.ClassTable, book.HorsesTable, book.JudgesTable, book.CostCategoriesTable, book.ShowTable})
    Quietly([&] { list->Cancel(); });
  EndUnasked(Results());
  EndUnasked(Costs());
  visit_.After = Rows();
  if (visit_.After == visit_.Before) return ForgetUnsaved();  // she has taken back what was taken up
  visit_.Date = DataModule1->VisitTable->FieldByName("Date").AsDateTime();
  visit_.ShowNum = static_cast<int>(DataModule1->VisitTable->FieldByName("ShowNum").AsInteger());
  visit_.File = KeepUnsavedVisit(DataModule1->VisitTable->FieldByName("UserNum").AsInteger(), visit_);
}

// The power may fail.
void TEditShowForm::KeepSoFar() {
  if (!NobodyToAsk()) Quietly([this] { PutAside(); });
}

void TEditShowForm::FormCreate(TObject*) {
  UpdateClassesPanel();
  UpdateCostsPanel();
  OneJudgePerClassEdit->AnswerOnce();  // or it takes back at once what it has done
  // Who writes there has missed Add: else the Enter of that row would save the visit without it.
  for (const auto& [rows, add] : {std::pair{ResultGrid, AddClassBtn}, {CostsGrid, AddCostBtn}})
    rows->OnKeyPress = add->OnKeyPress = [this, add](TObject*, char& key) { WriteThere(key, [add] { add->Click(); }); };
  OneJudgePerClassEdit->OnKeyPress = AddClassBtn->OnKeyPress;  // a blank in the name would tick it again
  SetActiveControl(ResultGrid->Visible() ? static_cast<TWinControl*>(ResultGrid) : AddClassBtn);
}

// Escape also closes lists and dialogs in here, so one too many must not cost the visit: it asks, as the close box
// does.
void TEditShowForm::FormKeyDown(TObject*, int& key, TShiftState shift) {
  if (key != VK_ESCAPE || !shift.Empty()) return;
  key = 0;
  Close();
}

// Behind a new row Add has the focus: an arrow there means the row above already, or she corrects the wrong one.
bool TEditShowForm::DialogKey(int key, TShiftState shift) {
  const int rows = !shift.Empty() ? 0 : key == VK_UP ? -1 : key == VK_DOWN ? 1 : 0;
  for (const auto& [add, grid, data] :
       {std::tuple{AddClassBtn, ResultGrid, &Results()}, {AddCostBtn, CostsGrid, &Costs()}})
    if (rows && add->Focused() && grid->CanFocus()) return grid->SetFocus(), data->MoveBy(rows), true;
  return inherited::DialogKey(key, shift);
}

// Another copy of the program may have taken the day of a new visit, or deleted its show.
bool TEditShowForm::HasDayAndShow() {
  TField &date = DataModule1->VisitTable->FieldByName("Date"), &show = DataModule1->VisitTable->FieldByName("ShowNum");
  const TDateTime day = date.AsDateTime();
  const bool taken = DataModule1->HasVisit(day);
  if (taken) Tell(txShowOnDate);
  if (taken || !MayBeRidden(day)) {
    TDateTime other = day;
    if (!TGetShowDateForm::PickShowDate(other)) return false;
    date.SetAsDateTime(other);
    return HasDayAndShow();  // she may have typed the same again
  }
  DataModule1->ShowTable->CancelRange();
  const bool listed = DataModule1->ShowTable->FindKey({show.Value()});
  DataModule1->UserShowDataSourceDataChange(this, nullptr);
  if (!listed) {
    std::string name;
    int number = 0;
    Tell(txShowGone);
    if (!TGetShowNameForm::PickShowName(name, number)) return false;
    show.SetAsInteger(number);
    ShowTitle->SetCaption(visit_.Show = name);
  }
  return true;
}

// What was being written when the program had to end comes back as it was. Its dialog has not asked for the rest yet.
bool TEditShowForm::IsWhole(int page) {
  TDataSet& rows = page == 0 ? Results() : Costs();
  const TBookmark place = rows.Bookmark();
  for (rows.First(); !rows.Eof(); rows.Next()) {
    const std::optional<TTextNumber> missing =
        page == 0 ? TEditClassInShowForm::WhatIsMissing(rows) : TEditCategoryInShowForm::WhatIsMissing(rows);
    if (!missing || DataModule1->IsAway()) continue;  // names cannot be read then: saving tells
    PageControl1->SetActivePageIndex(page);           // "Pick a Class" is said of a cost, too
    Tell(*missing);
    (page == 0 ? ResultGrid : CostsGrid)->SetFocus();
    return false;
  }
  if (!rows.IsEmpty()) rows.GotoBookmark(place);
  return true;
}

bool TEditShowForm::Save() {
  if (Results().IsEmpty()) {
    Tell(txNeedClass);
    return false;
  }
  if (taken_up_ && !(IsWhole(0) && IsWhole(1))) return false;
  try {
    if (DataModule1->EditingNewVisit() && !HasDayAndShow()) return false;
    DataModule1->SaveVisit();
  } catch (const EBookGone& error) {
    Tell(error.what());
    return false;  // all that was written is still here
  } catch (const EDatabaseError& error) {
    if (!TBook::NeedsRepair(error)) throw;
    Tell(error.what());
    PutAside();  // until the book is repaired: the menu that leads there is out of reach in here
    DataModule1->CancelVisit();
    return true;
  }
  ForgetUnsaved();
  if (ShowResultsForm) ShowResultsForm->VisitSaved();
  return true;
}

void TEditShowForm::GiveUp() {
  const bool waits = DataModule1->IsAway();  // she was told to start Paddora again
  if (waits) Quietly([this] { PutAside(); });
  DataModule1->CancelVisit();
  if (!waits) ForgetUnsaved();
}

void TEditShowForm::OkBtnClick(TObject*) {
  if (Save()) Close();
}

void TEditShowForm::CancelBtnClick(TObject*) { Close(); }

void TEditShowForm::FormCloseQuery(TObject*, bool& can_close) {
  if (!DataModule1->EditingVisit() || NobodyToAsk()) return;
  const int answer = Rows() == visit_.Before ? static_cast<int>(mrNo) : AskToSave();
  if (answer == mrNo) return GiveUp();
  can_close = answer == mrYes && Save();
}

// On a small screen the names of classes and horses give way to the numbers.
void TEditShowForm::GridResize(TObject*) {
  if (Is(csLoading) || !DataModule1->EditingVisit()) return;
  constexpr int full_width = 846, full_name = 30, least_name = 12;
  const int digit = TextWidth(ResultGrid->Font(), "0"), missing = std::max(full_width - ResultGrid->Width(), 0);
  const int name = std::max(full_name - (missing + 2 * digit - 1) / (2 * digit), least_name);
  for (const int column : {0, 1}) SetSelectedWidth(ResultGrid->Selected(), column, name);
  UpdateClassesPanel();
  UpdateCostsPanel();
}

// --- Classes ---------------------------------------------------------------------------------------------------------

void TEditShowForm::UpdateClassesPanel() { ShowRows(Results(), *ResultGrid, *NoClassDataLabel); }

void TEditShowForm::EndClass(bool accepted) {
  accepted ? PostClassExecute(this) : CancelClassExecute(this);
  KeepSoFar();
}

// One Enter too many opens the next class, and does not save the visit.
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
  if (!AskToDelete()) return GoTo(*ResultGrid, *InsertClass);  // who types on must not meet Delete again
  Results().Delete();
  KeepSoFar();
  UpdateClassesPanel();
  GoTo(*AddClassBtn, *InsertClass);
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
  if (Results().IsEmpty())
    InsertClassExecute(this);
  else
    EditClassExecute(this);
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

void TEditShowForm::EndCost(bool accepted) {
  accepted ? PostShowCostExecute(this) : CancelShowCostExecute(this);
  KeepSoFar();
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
  if (!AskToDelete()) return GoTo(*CostsGrid, *InsertCost);
  Costs().Delete();
  KeepSoFar();
  UpdateCostsPanel();
  GoTo(*AddCostBtn, *InsertCost);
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
