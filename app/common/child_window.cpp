#include "app/common/child_window.h"

#include "app/common/data_module.h"
#include "app/common/main_window.h"
#include "app/common/message_box.h"
#include "platform/core/clock.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/data/data_source.h"
#include "platform/ui/application.h"
#include "platform/ui/session_end.h"
#include "platform/ui/timer.h"
#include "platform/widgets/rich_edit.h"

PUBLISHED(TWritingForm) {
  COMPONENT(DataSource1);
  HANDLER(FormCloseQuery);
  HANDLER(FormClose);
  HANDLER(ExitBtnClick);
}

static constexpr int KeepingTime = 30'000;  // milliseconds

void TWritingForm::Open() {
  static TRef<TWritingForm> open;
  // When the desktop has gone, the toolkit ends the program on the spot. This runs before the book closes.
  [[maybe_unused]] static const int kept = std::atexit([] {
    if (open) Quietly([] { open->PutAside(); });
  });
  open = this;
  MainWindow->PlaceChildWindow(*this);
  Show();
  SetFocus();
  auto* keeper = new TTimer(this);
  keeper->SetInterval(KeepingTime);
  keeper->OnTimer = [this, keeper](TObject*) {
    const std::int64_t began = TickCount();
    Quietly([this] { PutAside(); });
    keeper->SetInterval(std::max(KeepingTime, 50 * static_cast<int>(TickCount() - began)));  // photos take long
  };
  Post(this, [this] { TakeUpUnsaved(); });  // riders may be changing just now
}

void TWritingForm::PutAsideOrForget() {
  if (NobodyToAsk() || DataModule1->IsAway())  // she was told to copy it, and to start Paddora again
    Quietly([this] { PutAside(); });
  else
    ForgetUnsaved();
}

void TWritingForm::WaitForRepair() {
  if (!Writing()) return;
  PutAside();
  unsaved_file_.reset();
  Quietly([this] { DataSource1->DataSet()->Cancel(); });  // the row that shows then may be damaged
}

bool TWritingForm::Writing() const { return DataSource1->State() == dsEdit || DataSource1->State() == dsInsert; }

// The user's number is in every new row.
bool TWritingForm::Differs(const TField* but_for) {
  TDataSet& table = *DataSource1->DataSet();
  try {
    table.DataEvent(deUpdateRecord);
  } catch (const Exception&) {
    return true;  // something was typed that does not fit
  }
  return std::ranges::any_of(table.Fields(), [&](const TField* field) {
    return field != but_for && field->FieldName() != "UserNum" && field->Value() != field->OldValue();
  });
}

bool TWritingForm::Settle() {
  if (!Writing()) return true;
  const int answer = NobodyToAsk() || !Changed() ? mrNo : AskToSave();
  if (answer == mrYes) SaveRow();
  if (answer == mrNo) CancelRow();
  if (Writing()) WriteOn();
  return !Writing();
}

void TWritingForm::FormClose(TObject*, TCloseAction& action) {
  action = caFree;
  MainWindow->ChildWindowClosed();
}

void TWritingForm::ExitBtnClick(TObject*) { Close(); }

bool TWritingForm::ChangesText(const TCustomRichEdit& text, int key, TShiftState shift) {
  const bool ctrl = shift == TShiftState{ssCtrl}, erases = key == VK_DELETE || (ctrl && key == 'X');
  const bool pastes = (ctrl && key == 'V') || (shift.Has(ssShift) && key == VK_INSERT);
  const bool steps = ctrl && ((key == 'Z' && text.CanUndo()) || (key == 'Y' && text.CanRedo()));
  return erases || (pastes && text.CanPaste()) || steps;
}

namespace {

template <class F>
bool Attempt(TDataSource& source, F change) {
  TDataSet& table = *source.DataSet();
  const bool writing = table.State() != dsBrowse;
  try {
    const TBusyCursor busy;
    DataModule1->CheckCanWrite();
    if (!writing) DataModule1->RereadUser();
    change(table);
    return true;
  } catch (const EDatabaseError& error) {
    if (!writing) {
      Quietly([&] { table.Cancel(); });   // a row whose text cannot be read has been begun all the same
      Quietly([&] { table.Refresh(); });  // to what another copy has made of it
    }
    Tell(error.what());
    return false;
  }
}

}  // namespace

bool TWritingForm::NewRow() {
  return Attempt(*DataSource1, [](TDataSet& table) { table.Insert(); });
}
bool TWritingForm::EditRow() {
  return Attempt(*DataSource1, [](TDataSet& table) { table.Edit(); });
}
bool TWritingForm::DeleteRow() {
  return Attempt(*DataSource1, [](TDataSet& table) { table.Delete(); });
}
bool TWritingForm::PostRow() {
  return Attempt(*DataSource1, [](TDataSet& table) { DataModule1->PostUserRow(table); });
}
