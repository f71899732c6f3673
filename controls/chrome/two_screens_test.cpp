// Menus, lists and hints open on the monitor of what they belong to. The number of monitors is settled before a program
// begins, so the second half of the test runs in a program of its own.
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "controls/chrome/menu_bar.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "platform/core/files.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/plain_combo.h"

namespace {

// The two screens stand side by side: the right one begins at x = 1366, where the left one ends.
// The sizes must agree with those AreThere writes into its file.
constexpr TRect LeftScreen{0, 0, 1366, 768}, RightScreen{1366, 0, 2732, 768};

// Starts this same program again with Qt's offscreen platform set to two screens, and takes the
// exit code as the result.
TEST(TwoScreens, AreThere) {
  const std::string file = TempFolder() + "two_screens." + std::to_string(std::random_device()()) + ".json";
  const auto screen = [](const char* name, int x) {
    return std::string("{\"name\": \"") + name + "\", \"x\": " + std::to_string(x) +
           ", \"y\": 0, \"width\": 1366, \"height\": 768, \"logicalDpi\": 96, \"logicalBaseDpi\": 96, \"dpr\": 1}";
  };
  // The stream is a temporary, so the file is written and closed at the end of this statement,
  // before the other program reads it.
  std::ofstream(file) << "{\"screens\": [" << screen("left", 0) << ", " << screen("right", 1366) << "]}";
  // The filter leaves out this test, so the second program does not start a third. The DISABLED_
  // suite needs the extra flag to run at all.
  const std::string run = "QT_QPA_PLATFORM='offscreen:configfile=" + file + "' '" + ProgramFile() +
                          "' --gtest_also_run_disabled_tests --gtest_filter='*OnTheSecondScreen*'";
  // A failed expectation in the second program gives an exit code other than 0 and so fails this
  // test too.
  EXPECT_EQ(std::system(run.c_str()), 0);
  std::remove(file.c_str());
}

// The prefix keeps the suite out of an ordinary run, where the right screen need not exist. Each
// screen is tried in turn as the parameter.
struct DISABLED_OnTheSecondScreen : testing::TestWithParam<TRect> {
  TRect screen = GetParam();
  TTestClock clock;
  TOwned<TForm> form{New<TForm>(nullptr)};

  void SetUp() override {
    // The form spans 700 to 1300 of the 1366 pixels, so it lies wholly on the screen under test.
    form->SetBounds(screen.Left + 700, 100, 600, 400);
    form->Show();
  }
  // What has opened last stands wholly on this screen.
  void ExpectInside(const char* what) const {
    // The intersection with the screen equals the place itself just when no part sticks out. If
    // nothing had opened, the form could be the last window and pass, so it is ruled out
    // separately.
    const TRect place = TWindow::Stack().back()->Root().BoundsRect();
    EXPECT_NE(&TWindow::Stack().back()->Root(), form.get()) << what << " is not there";
    EXPECT_EQ(place * screen, place) << what;
  }
};

TEST_P(DISABLED_OnTheSecondScreen, MenusListsAndHintsStandBesideTheirControls) {
  auto* button = new TEdit(form.get());
  button->SetParent(form.get());
  button->SetBounds(10, 60, 100, 24);
  button->SetHint("Opens a menu");
  button->SetShowHint(true);
  auto* menu = new TCoolWindowPopup(form.get());
  menu->SetAutoSize(true);
  for (const char* caption : {"Horses", "Shows"}) {
    auto* item = new TCoolItem95(form.get());
    item->SetCaption(caption);
    menu->AddItem(item);
  }
  menu->PopupAtControl(*button, 0, 24);
  EXPECT_EQ(menu->BoundsRect().TopLeft(), button->ClientToScreen({0, 24}));
  // Ten pixels from the corner there is no room for the menu, so it has to be moved to fit.
  menu->Popup(screen.Right - 10, screen.Bottom - 10);
  ExpectInside("a menu at the corner");

  auto* below = new TCoolWindowPopup(form.get());
  below->SetAutoSize(true);
  auto* entry = new TCoolItem95(form.get());
  entry->SetCaption("A long entry that needs its room");
  below->AddItem(entry);
  below->SetCoolItem(menu->Items()[0]);
  menu->Items()[0]->OpenMenu();
  ExpectInside("a menu below an item");
  // Everything is closed between the steps, so that the last window on the stack belongs to the
  // next one.
  THookList::All().CloseAll();

  auto* bar = new TCoolWindowMain(form.get());
  bar->SetParent(form.get());
  bar->SetAlign(alTop);
  auto* file = new TCoolItemMain2000(form.get());
  file->SetCaption("File");
  bar->AddItem(file);
  // The same drop-down now changes over from the entry of the first menu to the title on the bar.
  below->SetCoolItem(file);
  Click(*file);
  ExpectInside("a menu of a bar");
  EXPECT_EQ(below->Left(), file->ClientToScreen({0, 0}).X);
  THookList::All().CloseAll();

  auto* combo = new TComboBox(form.get());
  combo->SetParent(form.get());
  combo->SetBounds(200, 60, 100, 24);
  combo->Items().SetText("Bella\r\nStar");
  Click(*combo, 90, 12);
  ExpectInside("a list");
  EXPECT_NEAR(TWindow::Stack().back()->Root().BoundsRect().Left, combo->ClientToScreen({0, 0}).X, 4);
  Click(*combo, 90, 12);

  MoveMouse(*button);
  clock.Advance(2000);
  EXPECT_EQ(ShownHint(), "Opens a menu");
  ExpectInside("a hint");
}

INSTANTIATE_TEST_SUITE_P(Each, DISABLED_OnTheSecondScreen, testing::Values(LeftScreen, RightScreen));

}  // namespace
