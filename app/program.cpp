#include "app/program.h"

#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/welcome/about.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/graphics/picture.h"
#include "platform/ui/application.h"

namespace {

// A message is not to stand behind the splash.
void CloseSplash() {
  if (AboutForm) AboutForm->Close();
}

void SplashGone(TObject*) {
  if (MainForm) Post(MainForm, [] { MainForm->WMStartUp(); });
}

}  // namespace

TProgram::TProgram() {
  Locale() = SystemLocale();
  Application().SetTitle("Paddora");
  if (TBitmap icon; FindPicture("PADDORA-256", icon)) Application().SetIcon(icon);
  FindFolders();
  std::string trouble;
  try {
    CreateSettingsFile();
  } catch (const EStreamError&) {
    trouble = Format(LoadStr(txSettingsDamaged), DataDir + "Paddora.INI");
  }
  TAboutForm::ShowAbout(true);
  if (AboutForm) AboutForm->OnDestroy = SplashGone;
  window_.reset(New<TMainForm>(nullptr));
  Application().SetMainForm(window_.get());
  data_.reset(new TDataModule1(nullptr));
  if (!trouble.empty()) {
    CloseSplash();
    Tell(trouble);
  }
  ready_ = OpenBook();
  if (ready_ && !DataModule1->CanWrite()) {
    CloseSplash();
    Tell(Format(LoadStr(txBookReadOnly), DataDir));
  }
}

void TProgram::Report(const std::exception& error) {
  Tell(TBook::NeedsRepair(error) ? Format(LoadStr(txTableDamaged), TBook::DamagedTable(error)) : error.what());
}

TProgram::~TProgram() {
  if (AboutForm) AboutForm->Free();
}

bool TProgram::OpenBook() {
  try {
    try {
      DataModule1->OpenBook();
      return true;
    } catch (const std::exception& error) {
      if (!TDataModule1::NeedsRepair(error)) throw;
      CloseSplash();
      if (!Ask(Format(LoadStr(txBookDamaged), TBook::DamagedTable(error)))) return false;
    }
    DataModule1->Repair();
    DataModule1->OpenBook();
    return true;
  } catch (const std::exception& error) {
    CloseSplash();
    Tell(Format(LoadStr(txBookNotOpened), error.what()));
    return false;
  }
}
