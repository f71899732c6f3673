#include "app/program.h"

#include <filesystem>

#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/welcome/about.h"
#include "controls/services/intl.h"
#include "db/values/engine_error.h"
#include "errorreport/error_reporter.h"
#include "errorreport/failure_form.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/graphics/picture.h"
#include "platform/ui/application.h"
#include "platform/ui/menu.h"
#include "platform/widgets/custom_grid.h"

namespace {

// Comes before each message, which would stand behind the splash.
void CloseSplash() {
  if (AboutForm) AboutForm->Close();
}

void SplashGone(TObject*) {
  if (MainForm) Post(MainForm, [] { MainForm->WMStartUp(); });
}

template <class... Kinds>
bool IsOneOf(const std::exception& error) {
  return (dynamic_cast<const Kinds*>(&error) || ...);
}

// Errors that are raised for the rider have words of their own. The kinds listed here speak of the program's insides.
bool IsUnforeseen(const std::exception& error) {
  return !IsOneOf<Exception>(error) ||
         IsOneOf<EEngineError, EInvalidOperation, EComponentError, EReadError, EResNotFound, EStringListError,
                 EInvalidGridOperation, EMenuError>(error);
}

}  // namespace

TProgram::TProgram() {
  Locale() = SystemLocale();
  Application().SetTitle("Paddora");
  if (TBitmap icon; FindPicture("PADDORA-256", icon)) Application().SetIcon(icon);
  GlobalIntl().PictureMisfit = Format(LoadStr(txNoAmount), FloatToFixed(1250.5, 2));  // only amounts have masks
  FindFolders();
  std::string trouble;
  try {
    CreateSettingsFile();
  } catch (const EStreamError&) {
    trouble = Format(LoadStr(txSettingsDamaged), DataDir + "Paddora.INI");
  }
  TAboutForm::ShowAbout(true);
  if (AboutForm) AboutForm->OnDestroy = SplashGone;
  CurrentErrorReporterOptions().Version = "Paddora " + VersionText;
  CurrentErrorReporterOptions().SetOutputPath(DataDir);
  window_.reset(New<TMainForm>(nullptr));
  Application().SetMainForm(window_.get());
  data_.reset(new TDataModule1(nullptr));
  data_->Window = window_.get();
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
  if (IsUnforeseen(error) && !TBook::IsExplained(error))
    ReportFailure(error);
  else
    Tell(error.what());
}

TProgram::~TProgram() {
  if (AboutForm) AboutForm->Free();
  CurrentErrorReporterOptions().SetOutputPath("");
}

bool TProgram::OpenBook() {
  try {
    try {
      DataModule1->OpenBook();
      if (const std::string lost = DataModule1->RepairLosses(); !lost.empty()) {
        CloseSplash();
        Tell(lost);
      }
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
    const std::string folder = DataDir.substr(0, DataDir.size() - 1);
    const bool away = std::filesystem::is_symlink(folder) && !DirectoryExists(folder);  // its stick is not plugged in
    Tell(Format(LoadStr(txBookNotOpened), away ? Format(LoadStr(txBookAway), DataDir) : error.what()));
    return false;
  }
}
