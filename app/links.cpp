// What leads out of the program: its pages and its help file.
#include "app/common/message_box.h"
#include "app/common/settings.h"
#include "app/main_form.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/ui/shell.h"

namespace {

// The page is appended as it stands, so it brings its own leading slash. With no address in the
// resources the user is told so and no browser is tried.
void OpenPage(TTextNumber address, const std::string& page = "") {
  const std::string site = LoadStr(address);
  if (site.empty()) return Tell(txNoSite);
  if (!OpenLink(site + page)) Tell(Format(LoadStr(txNoBrowser), site + page));
}

void OpenHelp(const std::string& name, const std::string& section = "") {
  if (!FileExists(AppDir + name)) return Tell(Format(LoadStr(txNoHelp), AppDir + name));
  if (!OpenDocument(AppDir + name, section)) Tell(Format(LoadStr(txNoBrowser), AppDir + name));
}

}  // namespace

void TMainForm::WebPageMenuClick(TObject*) { OpenPage(txSite, "/?Paddora"); }
void TMainForm::EmailMenuClick(TObject*) { OpenPage(txSite, "/ContactUs.htm"); }
void TMainForm::FacebookMenuClick(TObject*) { OpenPage(txSocialPage); }

void TMainForm::TutorialMenuClick(TObject*) {
  // Without a site the tutorial comes from the local help file, opened at its section.
  if (LoadStr(txSite).empty()) return OpenHelp("paddora.html", "tutorial");
  OpenPage(txSite, "/Paddora/PaddoraTutorial.htm?Paddora");
}

void TMainForm::HelpMenuClick(TObject*) {
  // The .chm is preferred where it is installed. If neither file exists, OpenHelp names
  // paddora.html as the missing one.
  OpenHelp(FileExists(AppDir + "paddora.chm") ? "paddora.chm" : "paddora.html");
}
