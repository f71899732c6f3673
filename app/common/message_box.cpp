/*
 * Shows a question or notice in a modal box built for that one call. Ask, AskToDelete, AskToSave
 * and Tell differ in the buttons and in the answer they name as the losing one. ShowMsg stores the
 * buttons first, since ShowButtons and both click handlers read them, then fits the text, places
 * the buttons and waits.
 */
#include "app/common/message_box.h"

#include "app/common/settings.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/input.h"

PUBLISHED(TMsgForm) {
  COMPONENTS(MsgLabel, OkBtn, YesBtn, CancelBtn, NoBtn, AbortBtn);
  HANDLERS(OkBtnClick, CancelBtnClick);
}

bool Ask(const std::string& question) { return TMsgForm::ShowMsg(question, {mbYes, mbNo}) == mrYes; }
bool Ask(TTextNumber question) { return Ask(LoadStr(question)); }
bool AskToDelete(const std::string& question) { return TMsgForm::ShowMsg(question, {mbYes, mbNo}, mrYes) == mrYes; }
bool AskToDelete(TTextNumber question) { return AskToDelete(LoadStr(question)); }
int AskToSave() { return TMsgForm::ShowMsg(LoadStr(txSaveChanges), {mbYes, mbNo}, mrNo); }

void Tell(const std::string& notice) { TMsgForm::ShowMsg(notice, {mbOk}); }
void Tell(TTextNumber notice) { Tell(LoadStr(notice)); }

// Only EFileError becomes a notice; other exceptions pass on to the caller.
void SaveSettingsOrTell() {
  try {
    SyncSettings();
  } catch (const EFileError& error) {
    Tell(Format(LoadStr(txSettingsNotSaved), error.what()));
  }
}

int TMsgForm::ShowMsg(const std::string& text, TMsgButtons buttons, TModalResult destroys) {
  const TOwned<TMsgForm> form(New<TMsgForm>(nullptr));
  form->buttons_ = buttons;
  form->ShowText(text);
  form->ShowButtons(destroys);
  Beep();
  return form->ShowModal();
}

// Escape closes a box in which no button takes it.
bool TMsgForm::DialogKey(int key, TShiftState shift) {
  if (inherited::DialogKey(key, shift)) return true;
  // Closing without a button gives mrCancel, which Ask counts as No and AskToSave returns as
  // neither answer.
  if (key == VK_ESCAPE) Close();
  return key == VK_ESCAPE;
}

// A long text, such as the database's own, gets a higher box. Names of files and folders in it are the system's bytes.
void TMsgForm::ShowText(const std::string& text) {
  const std::string shown = FromUtf8(text).value_or(text);
  MsgLabel->SetCaption(shown);
  constexpr int margin = 10;  // above the text and below it
  const int height =
      CalcText(MsgLabel->Font(), shown, MsgLabel->Width(), {tfWordBreak, tfNoPrefix}).Height + 2 * margin;
  // If the label is 128 high and the text with its margins needs 200, label, box and all five
  // buttons take the same 72, which keeps the gaps. A short text never shrinks the box.
  const int more = height - MsgLabel->Height();
  if (more <= 0) return;
  MsgLabel->SetHeight(height);
  SetHeight(Height() + more);
  for (TmeFocusImage* button : {OkBtn, YesBtn, CancelBtn, NoBtn, AbortBtn}) button->SetTop(button->Top() + more);
}

void TMsgForm::ShowButtons(TModalResult destroys) {
  TmeFocusImage* positive = buttons_.Has(mbYes) ? YesBtn : buttons_.Has(mbOk) ? OkBtn : nullptr;
  TmeFocusImage* negative = buttons_.Has(mbNo)       ? NoBtn
                            : buttons_.Has(mbCancel) ? CancelBtn
                            : buttons_.Has(mbAbort)  ? AbortBtn
                                                     : nullptr;
  constexpr int alone = 119, left = 36, right = 140;
  if (positive) positive->SetLeft(negative ? left : alone);
  if (negative) negative->SetLeft(positive ? right : alone);
  for (TmeFocusImage* button : {positive, negative})
    if (button) button->SetVisible(true);
  // When Yes loses something, No is the safe answer; otherwise it is the positive button, if there
  // is one. Plain letters work only in a pair without a loss.
  SetSafeAnswer(positive && destroys != mrYes ? positive : negative);
  SetLettersPressButtons(positive && negative && destroys == mrNone);
  if (destroys != mrNo) return;
  // Escape must not press No here, so DialogKey closes the box instead.
  NoBtn->SetCancel(false);
  NoBtn->SetCaption(StripHotkey(NoBtn->Caption()));  // Alt+N is New in the windows behind
}

// One handler serves two buttons, so the flags are tested in the order of ShowButtons: {mbYes,
// mbOk} shows Yes and answers mrYes.
void TMsgForm::OkBtnClick(TObject*) { SetModalResult(buttons_.Has(mbYes) ? mrYes : mrOk); }

void TMsgForm::CancelBtnClick(TObject*) {
  SetModalResult(buttons_.Has(mbNo) ? mrNo : buttons_.Has(mbCancel) ? mrCancel : mrAbort);
}
