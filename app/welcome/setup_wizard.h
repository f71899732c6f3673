#pragma once

#include <functional>

#include "platform/ui/form.h"

class TButton;
class TPageControl;
class TwwDBComboBox;
class TwwDBRichEdit;

// What the wizard needs of the main window.
struct TWizardHost {
  bool& UsePasswords;  // follows the wizard's box at once, so that it holds for the name entered on the next page
  bool WizardRan;
  std::function<void()> AddUser;
};

void ShowSetupWizard(const TWizardHost& host);

// The first steps, on eight pages. The two options are stored by Finished alone.
class TSetupWizardForm : public TForm {
  CLASS_OF(TSetupWizardForm, TForm)
 public:
  using TForm::TForm;

  TwwDBRichEdit* MainView = nullptr;
  TPageControl* PageControl1 = nullptr;  // never shown: it keeps the texts
  TwwDBComboBox *PasswordBox = nullptr, *SoundBox = nullptr;
  TButton *DoItBtn = nullptr, *BackBtn = nullptr, *NextBtn = nullptr, *CancelBtn = nullptr, *FinishBtn = nullptr;

  void NextBtnClick(TObject*) { ShowPage(page_ + 1); }
  void BackBtnClick(TObject*) { ShowPage(page_ - 1); }
  void DoItBtnClick(TObject*);
  void PasswordBoxChange(TObject*);
  void CancelBtnClick(TObject* sender);  // Cancel and Finished

 protected:
  bool DialogKey(int key, TShiftState shift) override;  // Escape closes the last page, too, which has no Cancel

 private:
  friend void ShowSetupWizard(const TWizardHost& host);
  void ShowPage(int page);

  const TWizardHost* host_ = nullptr;
  int page_ = 0;
};
