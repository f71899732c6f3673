/*
 * Shows a text in a modal window and stores it after the user confirms. Execute fills a new
 * TwwMemoDlg from the field or from Lines, runs it and writes back only a confirmed, editable
 * text. The window's constructor creates the controls, and Resize places them once ready_ is set.
 * Confirming sets confirmed_, which lets AskToClose pass without a question; otherwise it compares
 * the text with before_.
 */
#include "controls/grid/memo_dialog.h"

#include "controls/services/intl.h"
#include "platform/core/published.h"
#include "platform/data/dataset.h"
#include "platform/ui/application.h"
#include "platform/widgets/dialogs.h"

PUBLISHED(TwwMemoDialog) {
  PROPERTY(DataSource, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DataField, "");
  OBJECT(Font);
  PROPERTY(MemoAttributes, TwwMemoAttributes{mSizeable, mWordWrap}.Bits());
  PROPERTY(Caption, "");
  OBJECT(Lines);
  PROPERTY(DlgLeft, 0);
  PROPERTY(DlgTop, 0);
  PROPERTY(DlgWidth, 561);
  PROPERTY(DlgHeight, 396);
  PROPERTY(UserButton1Caption, "");
  PROPERTY(UserButton2Caption, "");
  EVENT(OnUserButton1Click);
  EVENT(OnUserButton2Click);
  EVENT(OnInitDialog);
  EVENT(OnCloseDialog);
}

PUBLISHED(TwwMemoDlg) {}

namespace {

constexpr int Margin = 6, Below = 53;  // around the memo; below it is the room for the buttons
constexpr int OwnWidth = 561, OwnHeight = 395;

}  // namespace

void TwwMemoDialog::SetDataSource(TDataSource* source) {
  source_ = source;
  if (source) source->FreeNotification(this);
}

void TwwMemoDialog::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  // The data source may be freed before the dialog, and source_ would then point to a dead object.
  if (operation == opRemove && component == source_) source_ = nullptr;
}

bool TwwMemoDialog::Execute() {
  const TBusy busy(this);  // the handlers may end it
  const bool has_field = source_ && source_->DataSet() && !field_.empty();
  // A handler may close the table while the window is open; the reference is therefore tested
  // again before the text is written.
  const TRef<TField> field = has_field ? &source_->DataSet()->FieldByName(field_) : nullptr;
  const bool editable = !attributes_.Has(mViewOnly) && (!field || field->CanModify());

  TOwned<TwwMemoDlg> form(new TwwMemoDlg(*this, editable));
  const TCustomForm* below = Screen().ActiveForm();
  if (below && below->FormStyle() == fsStayOnTop) form->SetFormStyle(fsStayOnTop);  // or it would open behind it
  form->Memo->SetText(field ? field->AsString() : lines_.Text());
  if (dynamic_cast<TStringField*>(field.Get())) form->Memo->SetMaxLength(field->Size());
  // While editing, OK waits for a first change; a window for reading has no other standard button,
  // so there it works at once.
  form->OKBtn->SetEnabled(!editable);
  form->OnShow = [&](TObject*) {  // the window has its place by now, which the program may change
    DoInitDialog(form.get());
    form->before_ = form->Memo->Text();  // what the program has put in is no change of the user's
    // Attached after DoInitDialog, so text that the program puts in does not enable OK.
    if (editable) form->Memo->OnChange = [&](TObject*) { form->OKBtn->SetEnabled(true); };
  };
  const bool confirmed = form->ShowModal() == mrOk;
  DoCloseDialog(form.get());
  if (!confirmed || !editable) return confirmed;
  if (!has_field) {
    lines_.SetText(form->Memo->Text());
  } else {
    // has_field dates from before the window opened. If the field has gone since, an error tells
    // the user instead of the text being lost silently.
    if (!field || !field->DataSet()) DatabaseError("The text was not kept: its table has been closed.");
    field->DataSet()->Edit();
    field->SetAsString(form->Memo->Text());
  }
  return true;
}

TwwMemoDlg::TwwMemoDlg(TwwMemoDialog& dialog, bool editable) : TForm(nullptr), dialog_(dialog), editable_(editable) {
  const TwwMemoAttributes attributes = dialog.MemoAttributes();
  SetColor(clBtnFace);
  Font().SetStyle(GlobalIntl().DialogFontStyle());
  SetCaption(dialog.Caption());
  SetBorderStyle(attributes.Has(mSizeable) ? bsSizeable : bsDialog);
  const int left = dialog.DlgLeft(), top = dialog.DlgTop();
  // A corner of 0, 0 means centred with the dialog's size, and a positive coordinate means placed
  // there. With -1, 0 neither holds: the window is centred at 561 by 395 and DlgWidth and
  // DlgHeight are ignored.
  const bool placed = left > 0 || top > 0, sized = placed || (left == 0 && top == 0);
  SetPosition(placed ? poDesigned : poScreenCenter);
  OnCloseQuery = {this, &TwwMemoDlg::AskToClose};

  Memo = new TMemo(this);
  Memo->SetParent(this);
  Memo->Font() = dialog.Font();
  Memo->SetWordWrap(attributes.Has(mWordWrap));
  Memo->SetWantTabs(true);
  Memo->SetReadOnly(!editable);
  Memo->SetTabStop(true);
  Memo->OnKeyDown = {this, &TwwMemoDlg::MemoKeyDown};

  OKBtn = CreateDialogButton(*this, dbkOK);
  OKBtn->OnClick = [this](TObject*) { confirmed_ = true; };
  CancelBtn = CreateDialogButton(*this, dbkCancel);
  OKBtn->SetVisible(true);
  CancelBtn->SetVisible(editable);

  UserButtonPanel = new TPanel(this);
  UserButtonPanel->SetParent(this);
  int right = 0;
  for (int i : {0, 1}) {
    TButton* button = UserButtons[i] = new TButton(this);
    button->SetParent(UserButtonPanel);
    button->SetCaption(i ? dialog.UserButton2Caption() : dialog.UserButton1Caption());
    button->SetVisible(!button->Caption().empty());
    if (!button->Visible()) continue;
    // The first button spans 10 to 99, so the second starts at 114 and ends at 203. Without the
    // first, right is still 0 and the second starts at 15.
    button->SetBounds(i ? right + 15 : 10, 8, 89, 26);
    right = button->Left() + button->Width();
    button->OnClick = [this, i](TObject*) {
      (i ? dialog_.OnUserButton2Click : dialog_.OnUserButton1Click)(this, Memo);
    };
  }
  UserButtonPanel->SetBounds(Margin - 1, 0, right + 10, 41);
  UserButtonPanel->SetVisible(right > 0);
  // Has to come before SetBounds, whose Resize lays out the window; any earlier Resize would use
  // controls that do not exist yet.
  ready_ = true;
  SetBounds(left, top, sized ? std::max(dialog.DlgWidth(), 200) : OwnWidth,
            sized ? std::max(dialog.DlgHeight(), 120) : OwnHeight);
  SetActiveControl(Memo);
}

void TwwMemoDlg::Resize() {
  inherited::Resize();
  if (!ready_) return;
  Memo->SetBounds(Margin, Margin, ClientWidth() - 2 * Margin, ClientHeight() - Below);
  const int top = Memo->Height() + 17, width = OKBtn->Width();
  UserButtonPanel->SetTop(Memo->Top() + Memo->Height() + 2);
  CancelBtn->SetBounds(Memo->Width() - width - 20, top, width, OKBtn->Height());
  // With a memo 549 wide and buttons 75 wide, Cancel starts at 454 and OK at 359, which leaves 20
  // between them. A lone OK is centred, or moves right if the user buttons need the room.
  const int left = editable_                    ? Memo->Width() - 2 * width - 40
                   : UserButtonPanel->Visible() ? Memo->Left() + Memo->Width() - width - 25
                                                : Memo->Left() + (Memo->Width() - width) / 2;
  OKBtn->SetBounds(left, top, width, OKBtn->Height());
}

void TwwMemoDlg::MemoKeyDown(TObject*, int& key, TShiftState shift) {
  if (key == VK_F2 || (key == VK_RETURN && shift.Has(ssCtrl))) {
    key = 0;
    confirmed_ = true;
    SetModalResult(mrOk);
  } else if (key == VK_ESCAPE) {
    key = 0;
    SetModalResult(mrCancel);
  }
}

void TwwMemoDlg::AskToClose(TObject*, bool& can_close) {
  // The exchange uses the confirmation up: should the window stay open after all, the next attempt
  // asks again.
  const bool asks = editable_ && Memo->Text() != before_ && !std::exchange(confirmed_, false);
  if (!asks) return;
  can_close = MessageDlg(GlobalIntl().UserMessages().MemoChangesWarning, mtConfirmation, {mrYes, mrNo}, mrYes) == mrYes;
  // With mrCancel, Execute leaves the field or Lines as they were.
  if (can_close) SetModalResult(mrCancel);
}
