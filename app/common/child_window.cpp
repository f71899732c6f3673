#include "app/common/child_window.h"

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "controls/chrome/focus_image.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/ini_file.h"
#include "platform/core/published.h"
#include "platform/data/data_source.h"
#include "platform/ui/action.h"
#include "platform/ui/application.h"
#include "platform/ui/session_end.h"

PUBLISHED(TWritingForm) {
  COMPONENTS(DataSource1, NewBtn, EditBtn, DelBtn, SaveBtn, CancelBtn, ExitBtn, PrevBtn, NextBtn, DataSetInsert1,
             DataSetEdit1, DataSetDelete1, DataSetPost1, DataSetCancel1);
  HANDLERS(FormCloseQuery, FormClose, DataSetEdit1Execute, DataSetPost1Execute, DataSetCancel1Execute, PrevBtnClick,
           ExitBtnClick, TextKeyPress);
}

void TWritingForm::Open() {
  unsaved_.emplace(Name()).OnWrite = [this](TMemIniFile& rows) { WriteUnsaved(rows); };
  Rows().Refresh();  // another copy of the program may have added rows
  MainWindow->PlaceChildWindow(*this);
  Show();
  SetFocus();
  TakeUpUnsaved();
}

TDataSet& TWritingForm::Rows() const { return *DataSource1->DataSet(); }
bool TWritingForm::Writing() const { return DataSource1->State() == dsEdit || DataSource1->State() == dsInsert; }

void TWritingForm::EnableCommands() {
  if (!DataSource1->DataSet()) return;  // the program ends
  const bool focused = ContainsFocus(), browsing = Rows().State() == dsBrowse;
  DataSetInsert1->SetEnabled(browsing);
  for (TAction* action : {DataSetEdit1, DataSetDelete1}) action->SetEnabled(browsing && !Rows().IsEmpty());
  for (TAction* action : {DataSetPost1, DataSetCancel1}) action->SetEnabled(Writing());
  ExitBtn->SetEnabled(browsing);
  PrevBtn->SetEnabled(browsing && Rows().RecNo() > 1);
  NextBtn->SetEnabled(browsing && Rows().RecNo() < Rows().RecordCount());
  if (focused && !ContainsFocus()) SetFocus();  // the focused button has gone grey
}

void TWritingForm::PrevBtnClick(TObject* sender) {
  const TBusyCursor busy;
  Rows().MoveBy(dynamic_cast<TComponent&>(*sender).Tag() == 1 ? 1 : -1);
}

void TWritingForm::TextKeyPress(TObject*, char& key) {
  if (key == VK_ESCAPE) key = 0;
}

void TWritingForm::NewRow() {
  DataModule1->CheckCanWrite();
  DataModule1->Reread(*DataModule1->UserTable);
  Rows().Insert();
}

void TWritingForm::WriteOn() {
  TextEdit().SetSelection(TextEdit().TextLength(), 0);
  TextEdit().SetFocus();
}

// A row that another copy of the program has changed or deleted is shown as it is now before anything happens to it.
void TWritingForm::InRow(void (TDataSet::*command)()) {
  try {
    (Rows().*command)();
  } catch (const EBookGone&) {
    Rows().Refresh();
    throw;
  }
}

void TWritingForm::DataSetEdit1Execute(TObject*) {
  DataModule1->CheckCanWrite();
  InRow(&TDataSet::Edit);
  WriteOn();
}

void TWritingForm::SaveRow() {
  const TBusyCursor busy;
  TextEdit().SetFocus();  // a control that is left for it may still change the row
  DataModule1->PostRow(Rows());
  unsaved_->Forget();
}

void TWritingForm::CancelRow() {
  unsaved_->Forget();
  Rows().Cancel();
  NewBtn->SetFocus();
}

bool TWritingForm::DeleteRow(TTextNumber question) {
  DataModule1->CheckCanWrite();
  if (!AskToDelete(question)) return false;
  InRow(&TDataSet::Delete);
  return true;
}

void TWritingForm::PutAside() {
  if (!Writing()) return;
  unsaved_->PutAside();
  Rows().Cancel();
}

bool TWritingForm::Changed() {
  Quietly([this] { Rows().DataEvent(deUpdateRecord); });  // writes what is being typed into its field
  return Rows().Modified();
}

void TWritingForm::FormCloseQuery(TObject*, bool& can_close) {
  if (!Writing()) return;
  if (NobodyToAsk()) {
    Quietly([this] { unsaved_->PutAside(); });
    return Rows().Cancel();  // also on a full disk: its table would store the row on closing, and raise
  }
  TextEdit().SetFocus();  // a control that is left for it may still change the row
  const int answer = Changed() ? AskToSave() : static_cast<int>(mrNo);
  try {
    if (answer == mrYes) SaveRow();
  } catch (const EDatabaseError& error) {
    Tell(error.what());
  }
  if (answer == mrNo) CancelRow();
  can_close = !Writing();
  if (!can_close) TextEdit().SetFocus();
}

void TWritingForm::DataSetCancel1Execute(TObject* sender) {
  bool settled = false;
  FormCloseQuery(sender, settled);
}

void TWritingForm::FormClose(TObject*, TCloseAction& action) {
  action = caFree;
  MainWindow->ChildWindowClosed();
}

// --- What was not saved ----------------------------------------------------------------------------------------------

void TWritingForm::WriteUnsaved(TMemIniFile& rows) {
  if (!Writing() || !Changed()) return;
  if (Rows().State() == dsEdit)  // the old text is gone when another copy of the program has written the row meanwhile
    Quietly([&] { WriteRow(rows, "Before", Rows(), [](const TField& field) { return field.OldValue(); }); });
  WriteRow(rows, "After", Rows(), [](const TField& field) { return field.Value(); });
}

bool TWritingForm::FindRow(const TMemIniFile& rows) {
  const TControlsDisabled quiet(Rows());  // no page shows on the way
  const auto is_same = [&](const TField* field) { return field->Value() == ReadField(rows, "Before", *field); };
  for (Rows().First(); !Rows().Eof(); Rows().Next())
    if (std::ranges::all_of(Rows().Fields(), is_same)) return true;
  return false;
}

// Unsaved work goes on in the row that it changed. Where that row is gone or has other contents, a new row takes it up.
void TWritingForm::TakeUpUnsaved() {
  TMemIniFile rows("");
  if (Writing() || !unsaved_->TakeUp(rows)) return;
  if (rows.SectionExists("Before") && FindRow(rows))
    Rows().Edit();
  else
    NewRow();
  for (TField* field : Rows().Fields()) field->SetValue(ReadField(rows, "After", *field));
  WriteOn();
  Tell(txUnsaved);
}
