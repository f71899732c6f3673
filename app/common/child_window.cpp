#include "app/common/child_window.h"

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/data/data_source.h"
#include "platform/ui/application.h"
#include "platform/ui/session_end.h"

PUBLISHED(TWritingForm) {
  COMPONENT(DataSource1);
  HANDLER(FormCloseQuery);
  HANDLER(FormClose);
  HANDLER(ExitBtnClick);
}

void TWritingForm::Open() {
  MainWindow->PlaceChildWindow(*this);
  Show();
  SetFocus();
}

bool TWritingForm::Writing() const { return DataSource1->State() == dsEdit || DataSource1->State() == dsInsert; }

void TWritingForm::FormCloseQuery(TObject*, bool& can_close) {
  if (!Writing()) return;
  const int answer = NobodyToAsk() ? mrNo : TMsgForm::ShowMsg(LoadStr(txSaveChanges), {mbYes, mbNo});
  if (answer == mrYes) SaveRow();
  if (answer == mrNo) CancelRow();
  can_close = !Writing();
}

void TWritingForm::FormClose(TObject*, TCloseAction& action) {
  action = caFree;
  MainWindow->ChildWindowClosed();
}

void TWritingForm::ExitBtnClick(TObject*) { Close(); }

namespace {

bool Attempt(TDataSource& source, void (TDataSet::*change)()) {
  TDataSet& table = *source.DataSet();
  try {
    const TBusyCursor busy;
    DataModule1->CheckCanWrite();
    if (table.State() == dsBrowse) DataModule1->RereadUser();
    (table.*change)();
    return true;
  } catch (const EDatabaseError& error) {
    Tell(error.what());
    if (table.State() == dsBrowse) Quietly([&] { table.Refresh(); });  // to what another copy has made of it
    return false;
  }
}

}  // namespace

bool TWritingForm::NewRow() { return Attempt(*DataSource1, &TDataSet::Insert); }
bool TWritingForm::EditRow() { return Attempt(*DataSource1, &TDataSet::Edit); }
bool TWritingForm::DeleteRow() { return Attempt(*DataSource1, &TDataSet::Delete); }
bool TWritingForm::PostRow() { return Attempt(*DataSource1, &TDataSet::Post); }

void TWritingForm::KeepFocus(bool had_it) {
  if (had_it && !ContainsFocus()) SetFocus();
}
