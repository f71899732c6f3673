/*
 * Runs the whole program for tests in a temporary folder and works it as a user would. The
 * constructor makes the folder and points the program at it, Start opens the main window, and
 * Finish or EndSession ends the program, the latter starting it again on the same data.
 * ExpectMessage queues an answer for a box that has yet to open.
 */
#include "app/app_testing.h"

#include <filesystem>

#include "app/album/album.h"
#include "app/common/settings.h"
#include "app/journal/journal.h"
#include "app/welcome/about.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/popup_menu.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/files.h"
#include "platform/core/locale.h"
#include "platform/core/resources.h"
#include "platform/graphics/text.h"
#include "platform/ui/session_end.h"

TProgramTest::TProgramTest() : folder(TempFileName() + "/") {
  ForceDirectories(folder);
  SetProgramFile(folder + "paddora");
}

TProgramTest::~TProgramTest() {
  // The program has to end while its folder still exists.
  program.reset();
  SetProgramFile("");
  std::filesystem::remove_all(folder);
  Locale() = {};
  // An error that the test has not taken itself makes it fail here.
  EXPECT_EQ(TakeErrors(), std::vector<std::string>());
}

void TProgramTest::Start() {
  SetCursorPos({700, 700});  // away from the menus, which open under it
  program = std::make_unique<TProgram>();
  ASSERT_TRUE(program->Ready());
  // Set before Show, so that neither the tip nor the wizard gets in the way of a test that did not
  // ask for them.
  if (!greeted) MainForm->ShowTips = false, MainForm->WizardRan = true;
  MainForm->Show();
  clock.Advance(1000);
  Settle();
}

void TProgramTest::Finish() {
  Click(*MainForm->ExitBtn);
  Settle();
  program.reset();
}

void TProgramTest::EndSession() {
  EndWithoutAsking();
  Settle();
  EXPECT_FALSE(JournalForm || PhotoAlbumForm) << "they close in order";
  program.reset();
  ResumeAsking();
  Start();
}

void TProgramTest::Choose(const std::string& menu, const std::string& item) {
  // The components of the "Users" menu are named UserDropDown and UserBtn, without the s.
  const std::string name = menu == "Users" ? "User" : menu;
  auto& drop_down = Find<TCoolWindowPopup>(*MainForm, name + "DropDown");
  if (!drop_down.Shown()) Click(Find(*MainForm, name + "Btn"));
  for (TCoolItem* one : drop_down.Items()) {
    if (!one->Visible() || StripHotkey(one->Caption()) != item) continue;
    EXPECT_TRUE(one->Enabled()) << item;
    Click(*one);
    Settle();
    return;
  }
  ADD_FAILURE() << menu << " has no " << item;
}

std::vector<std::string> UnsavedFiles() {
  std::vector<std::string> files;
  for (const TFolderEntry& entry : ListFolder(DataDir))
    if (BeginsWith(entry.Name, "Unsaved-")) files.push_back(DataDir + entry.Name);
  return files;
}

void ExpectMessage(const std::string& text, TMsgButton button) {
  // The text is captured by value, since the lambda runs after this call has returned.
  AnswerModal([text, button](TCustomForm& form) {
    auto* box = dynamic_cast<TMsgForm*>(&form);
    ASSERT_NE(box, nullptr) << form.ClassName() << " in place of: " << text;
    EXPECT_EQ(box->MsgLabel->Caption(), text);
    // Indexed by TMsgButton, so the order here must match the values of that enumeration.
    TmeFocusImage* const buttons[] = {box->YesBtn, box->NoBtn, box->OkBtn, box->CancelBtn, box->AbortBtn};
    ASSERT_TRUE(buttons[button]->Visible()) << text;
    Click(*buttons[button]);
  });
}

void ExpectMessage(TTextNumber text, TMsgButton button) { ExpectMessage(LoadStr(text), button); }
