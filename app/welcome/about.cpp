#include "app/welcome/about.h"

#include <chrono>
#include <thread>

#include "app/common/settings.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/clock.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/ui/application.h"
#include "platform/ui/shell.h"
#include "platform/widgets/buttons.h"

TRef<TAboutForm> AboutForm;

PUBLISHED(TAboutForm) {
  COMPONENTS(VersionLabel, OkBtn, Timer1);
  HANDLERS(CloseClick, FormKeyPress, FormClose);
}

namespace {

// Takes the keys that are pressed while the splash shows: the window behind it must not get them.
struct TNoKeys : TInputObserver {
  TNoKeys() { AddInputObserver(this, orMenu); }
  bool Observe(const TInput& input) override { return input.Kind == ikKeyDown || input.Kind == ikKeyUp; }
};

}  // namespace

TAboutForm::TAboutForm(TComponent* owner) : TForm(owner) {}
TAboutForm::~TAboutForm() = default;

void TAboutForm::ShowAbout(bool splash) {
  if (AboutForm) return;  // the splash still shows, and says the same
  AboutForm = New<TAboutForm>(&Application());
  if (!splash) {
    const TOwned<TAboutForm> box(AboutForm.Get());
    box->OnClose = {};
    box->OkBtn->SetVisible(true);
    box->ShowModal();
    return;
  }
  VersionText = AboutForm->VersionLabel->Caption();
  if (SoundOn) PlaySound(LoadResource("WAVE", "VarizGallop"));
  AboutForm->keys_ = std::make_unique<TNoKeys>();
  AboutForm->OnKeyPress = {};
  AboutForm->Timer1->SetEnabled(true);
  AboutForm->Show();
  WaitUntilPainted();
}

// Opening an old book may take seconds, in which nothing is painted. The desktop first has to show the window.
void TAboutForm::WaitUntilPainted() {
  constexpr int most = 500;  // milliseconds
  for (const auto end = TickCount() + most; AboutForm && !AboutForm->painted_ && TickCount() < end;) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    Application().ProcessMessages();
  }
}

void TAboutForm::Paint(TCanvas& canvas) {
  inherited::Paint(canvas);
  painted_ = true;
}

void TAboutForm::CloseClick(TObject*) { Close(); }
void TAboutForm::FormKeyPress(TObject*, char&) { Close(); }
void TAboutForm::FormClose(TObject*, TCloseAction& action) {
  action = caFree;
  keys_.reset();  // a click in the form may have opened a dialog, and keeps the form's memory until that closes
}
