// What leads out of the program: its pages and its help file.
#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/main_form.h"
#include "platform/core/files.h"
#include "platform/core/resources.h"
#include "platform/ui/shell.h"

namespace {

void OpenPage(TTextNumber address, const std::string& page = "") {
  const std::string site = LoadStr(address);
  if (site.empty()) return Tell(txPageNotThereYet);
  OpenLink(site + page);  // a desktop without a browser stays silent
}

}  // namespace

void TMainForm::WebPageMenuClick(TObject*) { OpenPage(txSite, "/?Paddora"); }
void TMainForm::TutorialMenuClick(TObject*) { OpenPage(txSite, "/Paddora/PaddoraTutorial.htm?Paddora"); }
void TMainForm::EmailMenuClick(TObject*) { OpenPage(txSite, "/ContactUs.htm"); }
void TMainForm::FacebookMenuClick(TObject*) { OpenPage(txSocialPage); }

void TMainForm::HelpMenuClick(TObject*) {
  const std::string help = AppDir + "paddora.chm";
  if (!FileExists(help)) return Tell(txNotThereYet);
  OpenDocument(help);
}
