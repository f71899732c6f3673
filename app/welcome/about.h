#pragma once

#include <memory>

#include "platform/ui/form.h"
#include "platform/ui/timer.h"

class TButton;
class TfcLabel;
class TInputObserver;

// The splash, and the About box of the Help menu.
class TAboutForm : public TForm {
  CLASS_OF(TAboutForm, TForm)
 public:
  explicit TAboutForm(TComponent* owner);
  ~TAboutForm() override;

  // As the splash: starts the gallop and returns at once; the window goes after a second or with a click, and keys
  // pressed meanwhile do nothing. As the About box: returns when it is closed.
  static void ShowAbout(bool splash);

  TfcLabel* VersionLabel = nullptr;
  TButton* OkBtn = nullptr;
  TTimer* Timer1 = nullptr;

  void CloseClick(TObject*);  // whatever is clicked, and the timer
  void FormKeyPress(TObject*, char& key);
  void FormClose(TObject*, TCloseAction& action);  // frees the splash

 protected:
  void Paint(TCanvas& canvas) override;

 private:
  static void WaitUntilPainted();

  std::unique_ptr<TInputObserver> keys_;
  bool painted_ = false;
};

extern TRef<TAboutForm> AboutForm;  // the splash or the About box, while it is there
