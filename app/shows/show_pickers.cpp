// The small dialogs around the visit editor: date and show of a new visit, and one of its costs.
#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/common/onward.h"
#include "app/lists/list_editors.h"
#include "app/shows/show_editor.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/date_time_picker.h"
#include "controls/edit/lookup_combo.h"
#include "controls/grid/data_grid.h"
#include "platform/core/clock.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/refusal.h"

PUBLISHED(TGetShowDateForm) {}

PUBLISHED(TGetShowNameForm) {
  COMPONENT(ShowGrid);
  COMPONENT(OkBtn);
  COMPONENT(NewBtn);
  COMPONENT(CancelBtn);
  COMPONENT(DataSource1);
  HANDLER(FormCreate);
  HANDLER(FormDestroy);
  HANDLER(OkBtnClick);
  HANDLER(NewBtnClick);
  HANDLER(ShowGridKeyPress);
}

PUBLISHED(TEditCategoryInShowForm) {
  COMPONENT(CategoryEdit);
  COMPONENT(CostEdit);
  COMPONENT(NewCategoryBtn);
  HANDLER(OkBtnClick);
  HANDLER(NewCategoryBtnClick);
}

// --- Date ------------------------------------------------------------------------------------------------------------

bool TGetShowDateForm::PickShowDate(TDateTime& date) {
  const TOwned<TGetShowDateForm> form(New<TGetShowDateForm>(nullptr));
  if (date == 0) date = Today();
  return form->Choose(date);
}

// In January one still writes the old year. The show would count in last year's totals, and its day cannot be changed.
static bool MeansLastJanuary(TDateTime& date) {
  const TDate today = DecodeDate(Today());
  const TDateTime this_year = IncMonth(date, 12);
  if (today.Month != 1 || DecodeDate(date).Year != today.Year - 1 || this_year > Today()) return true;
  if (TMsgForm::ShowMsg(Format(LoadStr(txLastJanuary), DateToStr(date)), {mbYes, mbCancel}, mrYes) == mrYes)
    return true;
  date = this_year;
  return false;
}

void TGetShowDateForm::OkBtnClick(TObject*) {
  TDateTime date = DateEdit->Date();
  if (date == 0) return DateEdit->SetFocus();  // emptied
  if (!MeansDay(date) || !MeansLastJanuary(date)) {
    DateEdit->SetDate(date);
    return DateEdit->SetFocus();
  }
  if (!DataModule1->HasVisit(date)) return SetModalResult(mrOk);
  Tell(txShowOnDate);
  DateEdit->SetFocus();
}

// --- Name ------------------------------------------------------------------------------------------------------------

bool TGetShowNameForm::PickShowName(std::string& show_name, int& show_num) {
  const TOwned<TGetShowNameForm> form(New<TGetShowNameForm>(nullptr));
  ShowAbovePage(*form);
  const bool picked = form->ModalResult() == mrOk;
  show_name = DataModule1->ShowTableShow->AsString();
  show_num = static_cast<int>(DataModule1->ShowTableShowNum->AsInteger());
  return picked;
}

void TGetShowNameForm::UpdateScrollBar() {
  constexpr int RowsInGrid = 13;
  ShowGrid->SetShowVertScrollBar(DataModule1->ShowTable->RecordCount() > RowsInGrid);
}

void TGetShowNameForm::FormCreate(TObject*) {
  DataModule1->ShowTable->SetIndexName("");  // all shows, by name
  NewBtn->OnKeyPress = [this](TObject*, char& key) {
    if (BeginsName(key, *DataModule1->ShowTable)) ShowGridKeyPress(this, key);
  };
  UpdateScrollBar();
}

void TGetShowNameForm::FormDestroy(TObject*) {
  DataModule1->ShowTable->SetIndexName("ShowIndex");
  DataModule1->UserShowDataSourceDataChange(this, nullptr);
}

void TGetShowNameForm::OkBtnClick(TObject*) {
  if (const std::string refused = RefusalToTell(*this); !refused.empty())  // Ok, twice
    return Tell(refused), ShowGrid->SetFocus();
  if (!DataModule1->ShowTableShow->AsString().empty()) return SetModalResult(mrOk);
  NewBtn->SetFocus();  // the list is empty
}

// Enter did not go down: the Tabs of the first class would lead to Cancel, and the whole visit would go nowhere.
bool TGetShowNameForm::DialogChar(char letter) {
  if (LowerCase(letter) != 'a') return inherited::DialogChar(letter);
  OkBtnClick(this);
  if (ModalResult() == mrOk) GoOnBelow(*this, letter);
  return true;
}

void TGetShowNameForm::NewBtnClick(TObject*) {
  const std::string before = DataModule1->ShowTableShow->AsString();
  TShowForm::AddShowName();
  if (DataModule1->ShowTableShow->AsString() != before) ForgetRefusals(*ShowGrid);  // she may have typed it there first
  ListEdited();
}

void TGetShowNameForm::ListEdited() {
  UpdateScrollBar();
  ShowGrid->SetFocus();
}

void TGetShowNameForm::ShowGridKeyPress(TObject*, char& key) {
  if (!BeginsName(key, *DataModule1->ShowTable)) return search_.Type(key, *ShowGrid, *DataModule1->ShowTable);
  TShowForm::AddShowName(key);
  ListEdited();
}

// --- Cost ------------------------------------------------------------------------------------------------------------

bool TEditCategoryInShowForm::EditShowCost() {
  const TListOrder categories(*DataModule1->CostCategoriesTable);
  const TOwned<TEditCategoryInShowForm> form(New<TEditCategoryInShowForm>(nullptr));
  return form->EditRow("CostNum;Cost");
}

std::optional<TTextNumber> TEditCategoryInShowForm::WhatIsMissing(const TDataSet& cost) {
  const std::string category = cost.FieldByName("Category").AsString();
  if (category.empty()) return txPickClass;
  if (cost.FieldByName("Cost").IsNull()) return txPickCost;
  if (category == "Class Fees") return txFeesUnderClasses;
  return {};
}

void TEditCategoryInShowForm::OkBtnClick(TObject*) {
  const std::optional<TTextNumber> missing = WhatIsMissing(*DataModule1->VisitCostsTable);
  if (!missing) return SetModalResult(mrOk);
  Tell(*missing);
  if (missing == txPickClass) CategoryEdit->SetFocus();
  if (missing == txPickCost) CostEdit->SetFocus();
}

void TEditCategoryInShowForm::NewCategoryBtnClick(TObject*) { ChooseNewName<TCostCategoriesForm>(*CategoryEdit); }
