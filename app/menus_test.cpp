// The main window's menus show every command and every rider, whatever the user's settings store holds.
#include <gmock/gmock.h>

#include "app/app_testing.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/menu_bar.h"
#include "controls/chrome/menu_layout.h"
#include "controls/chrome/menu_usage.h"
#include "platform/core/registry.h"
#include "platform/ui/window.h"

namespace {

constexpr int Day = 86'400'000;

struct BookMenus : TProgramTest {
  void SetUp() override {
    EndMenuRun();
    SetRegistryFile("");
    Start();
    for (const char* rider : {"Anna", "Berit"}) {
      DataModule1->UserTable->Insert();
      DataModule1->UserTableUser->SetAsString(rider);
      DataModule1->UserTableWantPassword->SetAsBoolean(false);
      DataModule1->UserTable->Post();
    }
    NextRun();
    all = Entries();
  }
  void TearDown() override { EndMenuRun(); }

  void NextRun() {
    THookList::All().CloseAll();
    Finish();
    EndMenuRun();
    Start();
    ActiveInput(true);  // when saved layouts are loaded
  }
  static std::vector<TCoolWindowPopup*> Menus() {
    return {MainForm->UserDropDown, MainForm->UtilityDropDown, MainForm->HelpDropDown};
  }
  // What one sees in the three menus, opened one after the other.
  static std::vector<std::string> Entries() {
    std::vector<std::string> entries;
    for (const std::string name : {"User", "Utility", "Help"}) {
      Click(Find(*MainForm, name + "Btn"));
      auto& menu = Find<TCoolWindowPopup>(*MainForm, name + "DropDown");
      EXPECT_TRUE(menu.Shown()) << name;
      for (const TCoolItem* item : menu.Items())
        if (item->Visible() && item->IsInView() && item->OnClick) entries.push_back(item->Caption());
    }
    THookList::All().CloseAll();
    return entries;
  }

  std::vector<std::string> all;
};

TEST_F(BookMenus, NothingHidesWithoutUse) {
  EXPECT_THAT(all, testing::IsSupersetOf({"&Add User", "Anna", "Berit", "&Repair Data", "&About"}));
  {
    TFixedClock later(Now());  // spares the program's timers the days in between
    later.Advance(clock.Milliseconds() + 4 * Day);
    ASSERT_GT(MenuRunTime(), 3 * Day);
    EXPECT_EQ(Entries(), all);
  }
  NextRun();
  EXPECT_FALSE(TRegistry().KeyExists(MenuRegistryKey())) << "these menus keep nothing there";

  // As if all had been used last at the very beginning of a hundred days.
  const double long_ago = 0, now = 100.0 * Day;
  TRegistry store;
  store.OpenKey(MenuRegistryKey(), true);
  store.WriteBinaryData("~tickcount", {reinterpret_cast<const char*>(&now), sizeof now});
  for (TCoolWindowPopup* menu : Menus())
    for (const TCoolItem* item : menu->Items()) SaveLastUsed(item->GetItemPath(), long_ago);
  NextRun();
  ASSERT_GE(MenuRunTime(), now);
  EXPECT_EQ(Entries(), all);
}

TEST_F(BookMenus, GoFromButtonToButtonWithTheMouse) {
  for (const char* name : {"Utility", "Help", "User"}) {
    MoveMouse(Find(*MainForm, std::string(name) + "Btn"));
    for (const TCoolWindowPopup* menu : Menus())
      EXPECT_EQ(menu->Shown(), menu->Name() == std::string(name) + "DropDown");
  }
  MoveMouse({600, 500});
  for (const TCoolWindowPopup* menu : Menus()) EXPECT_FALSE(menu->Shown());
}

TEST_F(BookMenus, StayUnderATremblingMouseWhenAKeyOpensThem) {
  MoveMouse(Find(*MainForm, "UtilityBtn"));
  MoveMouse(MainForm->UtilityDropDown->ClientToScreen({20, 100}));
  PressKey(VK_ESCAPE);
  ASSERT_FALSE(MainForm->UtilityDropDown->Shown());
  PressKey('U', {ssAlt});
  MoveMouse(CursorPos() + TPoint{1, 0});
  EXPECT_TRUE(MainForm->UserDropDown->Shown()) << "where the other menu had been";
  MoveMouse({600, 10});
  EXPECT_FALSE(MainForm->UserDropDown->Shown());
}

// The program puts the mouse on the first rider: the second press of a double click comes there.
TEST_F(BookMenus, ADoubleClickOpensNobodysBook) {
  for (const auto& [after, rider] : {std::pair{150, ""}, {1000, "Anna"}}) {
    Click(Find(*MainForm, "JournalBtn"));
    MoveMouse(CursorPos());
    clock.Advance(after);
    ClickMouse();
    EXPECT_EQ(MainForm->CurrentUser, rider) << after;
    EXPECT_EQ(MainForm->UserDropDown->Shown(), !*rider) << after;
    THookList::All().CloseAll();
  }
}

TEST_F(BookMenus, StoredLayoutsHaveNoSay) {
  for (TCoolWindowPopup* menu : Menus()) {
    menu->Items().back()->SetParent(nullptr);
    menu->MoveItem(0, 1);
    SaveWindowLayout(*menu, MenuRegistryKey(), menu->Name());
  }
  NextRun();
  EXPECT_EQ(Entries(), all) << "whole layouts that lack a rider and two commands";

  TRegistry store;
  store.OpenKey(MenuRegistryKey(), false);
  store.WriteBinaryData("UserDropDown.1", store.ReadBinaryData("UserDropDown.1").value().substr(0, 99));
  store.WriteBinaryData("UtilityDropDown.1", std::string(3000, '\xFF'));
  store.WriteInteger("HelpDropDown.Parts", 77);
  store.WriteBinaryData("~tickcount", "\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF");
  NextRun();
  EXPECT_EQ(Entries(), all) << "damaged ones";
  EXPECT_FALSE(MainForm->CoolWindowMain1->Execute()) << "and there is nothing to customize";
  EXPECT_EQ(Entries(), all);
}

}  // namespace
