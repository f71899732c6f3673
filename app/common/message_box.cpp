#include "app/common/message_box.h"

#include "app/common/settings.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/clock.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/input.h"

PUBLISHED(TMsgForm) {
  COMPONENT(MsgLabel);
  COMPONENT(OkBtn);
  COMPONENT(YesBtn);
  COMPONENT(CancelBtn);
  COMPONENT(NoBtn);
  COMPONENT(AbortBtn);
  HANDLER(OkBtnClick);
  HANDLER(CancelBtnClick);
  HANDLER(FormKeyPress);
}

bool Ask(const std::string& question) { return TMsgForm::ShowMsg(question, {mbYes, mbNo}) == mrYes; }
bool Ask(TTextNumber question) { return Ask(LoadStr(question)); }
bool AskTwice(const std::string& question) {
  return TMsgForm::ShowMsg(question, {mbYes, mbNo}, TMsgForm::mbNoFirst) == mrYes;
}
bool AskToDelete(const std::string& question) {
  const bool written = KeyIsDown(VK_SPACE) || KeyIsDown(VK_RETURN);
  const auto caution = written ? TMsgForm::mbNoFirst : TMsgForm::mbNoWhenTyped;
  return TMsgForm::ShowMsg(question, {mbYes, mbNo}, caution) == mrYes;
}
bool AskToDelete(TTextNumber question) { return AskToDelete(LoadStr(question)); }
int AskToSave() { return TMsgForm::ShowMsg(LoadStr(txSaveChanges), {mbYes, mbNo}, TMsgForm::mbGoesOn); }
void Tell(const std::string& notice) { TMsgForm::ShowMsg(notice, {mbOk}, TMsgForm::mbGoesOn); }
void Tell(TTextNumber notice) { Tell(LoadStr(notice)); }

void SaveSettingsOrTell() {
  try {
    SaveSettings();
  } catch (const EFileError& error) {
    Tell(Format(LoadStr(txSettingsNotSaved), error.what()));
  }
}

int TMsgForm::ShowMsg(const std::string& text, TMsgButtons buttons, TCaution caution) {
  const TOwned<TMsgForm> form(New<TMsgForm>(nullptr));
  form->buttons_ = buttons;
  form->SetLettersPressButtons(caution == mbEscapes);
  form->SetKeyPreview(caution != mbEscapes);
  form->no_when_typed_ = caution == mbNoWhenTyped;
  form->ShowText(text);
  form->ShowButtons();
  form->NoBtn->SetCancel(caution != mbGoesOn);
  if (caution == mbNoFirst) form->SetActiveControl(form->NoBtn);
  if (caution == mbGoesOn && KeyIsDown(VK_RETURN)) form->last_letter_ = TickCount() - WritingPause + QuickEnter;
  return form->ShowModal();
}

void TMsgForm::FormKeyPress(TObject*, char& key) {
  const bool letter = static_cast<unsigned char>(key) > ' ';
  if (!letter && (key != ' ' || (!no_when_typed_ && !WritesOn()))) return;
  key = '\0';
  if (letter) last_letter_ = TickCount();
  if (std::exchange(no_when_typed_, false)) NoBtn->SetFocus();
}

// A hand that looks for the next letter is quicker than one that has read the question.
bool TMsgForm::WritesOn() const { return TickCount() - last_letter_ < WritingPause; }

// Without a button for it, Escape is the close box.
bool TMsgForm::DialogKey(int key, TShiftState shift) {
  if (key == VK_RETURN && WritesOn()) return true;
  const bool done = inherited::DialogKey(key, shift);
  if (done && !buttons_.Has(mbOk)) last_letter_ = -WritingPause;  // the focus was moved to the other button on purpose
  if (done || key != VK_ESCAPE) return done;
  return Close(), true;
}

// A long text, such as the database's own, gets a higher box. Names of files and folders in it are the system's bytes.
void TMsgForm::ShowText(const std::string& text) {
  const std::string shown = FromUtf8(text).value_or(text);
  MsgLabel->SetCaption(shown);
  constexpr int margin = 10;  // above the text and below it
  const int height =
      CalcText(MsgLabel->Font(), shown, MsgLabel->Width(), {tfWordBreak, tfNoPrefix}).Height + 2 * margin;
  const int more = height - MsgLabel->Height();
  if (more <= 0) return;
  MsgLabel->SetHeight(height);
  SetHeight(Height() + more);
  for (TmeFocusImage* button : {OkBtn, YesBtn, CancelBtn, NoBtn, AbortBtn}) button->SetTop(button->Top() + more);
}

void TMsgForm::ShowButtons() {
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
}

void TMsgForm::OkBtnClick(TObject*) { SetModalResult(buttons_.Has(mbYes) ? mrYes : mrOk); }

void TMsgForm::CancelBtnClick(TObject*) {
  SetModalResult(buttons_.Has(mbNo) ? mrNo : buttons_.Has(mbCancel) ? mrCancel : mrAbort);
}
