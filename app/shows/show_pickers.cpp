#include "app/shows/show_pickers.h"

#include "app/common/data_module.h"
#include "app/common/message_box.h"
#include "app/lists/list_editors.h"
#include "controls/chrome/focus_image.h"
#include "controls/edit/date_time_picker.h"
#include "controls/grid/data_grid.h"
#include "controls/services/field_texts.h"
#include "platform/core/clock.h"
#include "platform/core/published.h"
#include "platform/ui/refusal.h"

PUBLISHED(TGetShowDateForm) {}

PUBLISHED(TGetShowNameForm) {
  COMPONENTS(ShowGrid, OkBtn, NewBtn, CancelBtn);
  HANDLERS(FormCreate, FormDestroy, OkBtnClick, NewBtnClick, ShowGridKeyPress, ShowGridKeyDown, ShowGridMouseDown);
}

// --- Date ------------------------------------------------------------------------------------------------------------

bool TGetShowDateForm::PickShowDate(TDateTime& date) {
  const TOwned<TGetShowDateForm> form(New<TGetShowDateForm>(nullptr));
  date = Today();
  return form->Choose(date);
}

void TGetShowDateForm::OkBtnClick(TObject*) {
  if (!TextsFit(*this)) return;
  const TDateTime date = DateEdit->Date();
  if (date != 0 && !DataModule1->HasVisit(date)) return SetModalResult(mrOk);
  DateEdit->SetFocus();
  date == 0 ? RefuseInput(*DateEdit, "This cannot be left empty.") : Tell(txShowOnDate);
}

// --- Name ------------------------------------------------------------------------------------------------------------

bool TGetShowNameForm::PickShowName(std::string& show_name, int& show_num) {
  const TOwned<TGetShowNameForm> form(New<TGetShowNameForm>(nullptr));
  const bool picked = form->ShowModal() == mrOk;
  show_name = DataModule1->ShowTableShow->AsString();
  show_num = static_cast<int>(DataModule1->ShowTableShowNum->AsInteger());
  return picked;
}

void TGetShowNameForm::ShowRows() {
  constexpr int RowsInGrid = 13;
  ShowGrid->SetShowVertScrollBar(DataModule1->ShowTable->RecordCount() > RowsInGrid);
}

void TGetShowNameForm::FormCreate(TObject*) {
  DataModule1->ShowTable->SetIndexName("");  // all shows, by name
  ShowRows();
}

void TGetShowNameForm::FormDestroy(TObject*) {
  DataModule1->ShowTable->SetIndexName("ShowIndex");
  DataModule1->UserShowDataSourceDataChange(this, nullptr);
}

void TGetShowNameForm::OkBtnClick(TObject*) {
  if (!DataModule1->ShowTableShow->AsString().empty()) SetModalResult(mrOk);
}

void TGetShowNameForm::NewBtnClick(TObject*) {
  TShowForm::EditShowNames();
  ShowRows();
  ShowGrid->SetFocus();  // on the name that was added
}

// Behind an arrow, as behind a click, the next letter begins a word.
void TGetShowNameForm::ShowGridKeyDown(TObject*, int& key, TShiftState) {
  if (key >= VK_PRIOR && key <= VK_DOWN) typed_.Clear();
}

void TGetShowNameForm::ShowGridKeyPress(TObject*, char& key) {
  if (key == VK_BACK) typed_.TakeBack();
  if (static_cast<unsigned char>(key) < ' ') return;
  typed_.SetText(typed_.Text() + key);
  if (!DataModule1->ShowTable->Locate("Show", {typed_.Text()}, {loCaseInsensitive, loPartialKey}))
    RefuseInput(*ShowGrid, WhyNotListed(typed_.Text()));
}
