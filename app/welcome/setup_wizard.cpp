#include "app/welcome/setup_wizard.h"

#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/lists/list_editors.h"
#include "controls/edit/combo_box.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/published.h"
#include "platform/ui/session_end.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/tabs.h"

PUBLISHED(TSetupWizardForm) {
  COMPONENTS(MainView, PageControl1, PasswordBox, SoundBox, DoItBtn, BackBtn, NextBtn, CancelBtn, FinishBtn);
  HANDLERS(NextBtnClick, BackBtnClick, DoItBtnClick, PasswordBoxChange, CancelBtnClick);
}

namespace {

enum TPage { WelcomePage, OptionsPage, NamePage, HorsesPage, ClassesPage, ShowsPage, JudgesPage, FinishedPage };

}  // namespace

void ShowSetupWizard(const TWizardHost& host) {
  const TOwned<TSetupWizardForm> form(New<TSetupWizardForm>(nullptr));
  form->PasswordBox->SetItemIndex(host.UsePasswords);
  form->SoundBox->SetItemIndex(SoundOn);
  form->host_ = &host;
  form->ShowPage(WelcomePage);
  form->ShowModal();
  if (host.WizardRan || NobodyToAsk()) return;  // the end of the session closes a wizard that was not answered
  SettingsFile->WriteBool("Wizard", "WizardRan", true);
  SaveSettingsOrTell();
}

void TSetupWizardForm::ShowPage(int page) {
  if (page < WelcomePage || page > FinishedPage) return;
  page_ = page;
  PageControl1->SetActivePageIndex(page);
  CopyRichEditContents(dynamic_cast<TwwDBRichEdit&>(*FindComponent("TextView" + std::to_string(page))), *MainView);
  PasswordBox->SetVisible(page == OptionsPage);
  SoundBox->SetVisible(page == OptionsPage);
  DoItBtn->SetVisible(PageControl1->ActivePage()->Tag() == 1);
  BackBtn->SetVisible(page > WelcomePage);
  NextBtn->SetVisible(page < FinishedPage);
  CancelBtn->SetVisible(page < FinishedPage);
  FinishBtn->SetVisible(page == FinishedPage);
  if (page == OptionsPage) return SetActiveControl(PasswordBox);
  if (page == FinishedPage) return SetActiveControl(FinishBtn);
  if (ActiveControl() != BackBtn || page == WelcomePage) SetActiveControl(NextBtn);
}

void TSetupWizardForm::DoItBtnClick(TObject*) {
  switch (page_) {
    case NamePage: host_->AddUser(); break;
    case HorsesPage: TDudidForm::EditHorses(); break;
    case ClassesPage: TClassForm::EditClasses(); break;
    case ShowsPage: TShowForm::EditShowNames(); break;
    case JudgesPage: TJudgeForm::EditJudges(); break;
  }
  NextBtn->SetFocus();
}

bool TSetupWizardForm::DialogKey(int key, TShiftState shift) {
  if (inherited::DialogKey(key, shift)) return true;
  if (key == VK_ESCAPE) Close();
  return key == VK_ESCAPE;
}

void TSetupWizardForm::PasswordBoxChange(TObject*) {
  if (host_) host_->UsePasswords = PasswordBox->ItemIndex() == 1;
}

void TSetupWizardForm::CancelBtnClick(TObject* sender) {
  if (sender != FinishBtn) return;
  host_->UsePasswords = PasswordBox->ItemIndex() == 1;
  SoundOn = SoundBox->ItemIndex() == 1;
  SettingsFile->WriteBool("Passwords", "Allowed", host_->UsePasswords);
  SettingsFile->WriteBool("DudidSound", "Use", SoundOn);
  if (host_->WizardRan) SaveSettingsOrTell();  // else ShowSetupWizard saves them with WizardRan
}
