#include "controls/themed/styles/activation.h"

#include <gtest/gtest.h>

#include <thread>

#include "controls/themed/base/messages.h"
#include "controls/themed/styles/emulation.h"
#include "controls/themed/styles/style_testing.h"
#include "controls/themed/styles/system_colors.h"
#include "controls/themed/styles/theme_model.h"
#include "controls/themed/styles/theme_testing.h"
#include "platform/core/files.h"
#include "platform/ui/testing.h"

using namespace themed;

namespace {

struct Activation : testing::Test {
  std::unique_ptr<TTestStyle> style = TTestStyle::Sample();
  const TColor plain_face = ColorToRGB(clBtnFace), plain_window = ColorToRGB(clWindow);

  Activation() { ThemeService = {}; }
  ~Activation() override {
    ReleaseThemeManager(ActiveThemeManager());
    ThemeService = {};
  }
};

TEST_F(Activation, EmulatedFunctionsFailQuietly) {
  const TThemeFunctions& table = EmulatedFunctions();
  int number = 0;
  EXPECT_TRUE(table.IsAppThemed() && !table.IsThemeActive());
  EXPECT_EQ(table.OpenThemeData(nullptr, u"Button"), nullptr);
  EXPECT_EQ(table.EnableTheming(true), E_FAIL);
  EXPECT_EQ(table.GetThemeAppProperties(), 0u);
  EXPECT_EQ(CreateThemeManager(style->Write("hay")), nullptr);

  TThemeManager* manager = CreateThemeManager(style->File());
  EXPECT_EQ(ActivateThemeManager(manager, u"Sky"), E_FAIL);
  EXPECT_EQ(GetActiveThemeManager(), nullptr);
  EXPECT_EQ(ActivateThemeManager(manager, {}), S_OK);
  const HTHEME button = table.OpenThemeData(nullptr, u"Button");
  EXPECT_EQ(table.GetThemeInt(button, 1, 0, 2401, number), S_OK);
  EXPECT_EQ(number, 5);
  EXPECT_EQ(table.GetThemeInt(button, 99, 0, 2401, number), E_FAIL);
  EXPECT_EQ(table.GetThemeSysSize(button, 1202), 0);
  EXPECT_TRUE(table.CloseThemeData(button) == S_OK && IsTheme(button));

  TBitmap paper(1, 1);
  table.DrawThemeBackground(table.OpenThemeData(nullptr, u"Globals"), *paper.Canvas(), 0, 1, {0, 0, 1, 1}, nullptr);
  EXPECT_EQ(paper.Pixel(0, 0), TTestStyle::TanFace);

  const auto other = style->Load();
  const HTHEME foreign = other->OpenThemeData(nullptr, u"Button");
  EXPECT_TRUE(table.CloseThemeData(foreign) == S_OK && other->Themes().empty());
  EXPECT_EQ(table.CloseThemeData(foreign), E_FAIL);
  EXPECT_EQ(FreeThemeManager(manager), S_OK);
  EXPECT_TRUE(!IsTheme(button) && !table.IsThemeActive());
}

TEST_F(Activation, TableAndColoursChangeAndComeBack) {
  TFakeThemes library;
  ThemeService.IsThemeBackgroundPartiallyTransparent = [](HTHEME, int, int) { return true; };
  const TThemeFunctions before = ThemeService;
  DeactivateTheme();  // with none active
  EXPECT_TRUE(ThemesAvailable);

  TThemeManager* manager = NewThemeManager(style->File());
  EXPECT_EQ(ActivateTheme(manager, u"Sky"), E_FAIL);
  EXPECT_EQ(ThemeService, before);
  EXPECT_EQ(ActivateTheme(manager, u"Tan"), S_OK);
  EXPECT_EQ(ThemeService.OpenThemeData, EmulatedFunctions().OpenThemeData);
  EXPECT_EQ(ThemeService.IsThemeBackgroundPartiallyTransparent, before.IsThemeBackgroundPartiallyTransparent);
  EXPECT_EQ(ColorToRGB(clBtnFace), TTestStyle::TanFace);
  EXPECT_EQ(GetSysColorBrush(15)->Color, TTestStyle::TanFace);
  EXPECT_EQ(ColorToRGB(clWindow), plain_window);
  EXPECT_EQ(GetSysColor(25), plain_face);
  EXPECT_TRUE(GetSysColor(31) == clBlack && GetSysColor(-1) == clBlack && !GetSysColorBrush(31));

  EXPECT_EQ(ActivateTheme(manager, u"Pine"), S_OK);
  EXPECT_EQ(ColorToRGB(clBtnFace), TTestStyle::PineFace);
  manager = NewThemeManager(style->File());
  EXPECT_EQ(ActivateTheme(manager, {}), S_OK);
  EXPECT_EQ(ColorToRGB(clBtnFace), TTestStyle::TanFace);

  EXPECT_EQ(ReleaseThemeManager(manager), S_OK);
  EXPECT_TRUE(ThemesAvailable && !ActiveThemeManager());
  EXPECT_TRUE(ThemeService.OpenThemeData == before.OpenThemeData &&
              ThemeService.CloseThemeData == before.CloseThemeData);
  EXPECT_TRUE(ColorToRGB(clBtnFace) == plain_face && GetSysColor(15) == plain_face);
}

TEST_F(Activation, EveryWindowHearsOnceParentsFirst) {
  TOwned<TForm> shown{new TForm(nullptr)}, hidden{new TForm(nullptr)};
  auto *child = new TWinControl(shown.get()), *doomed = new TWinControl(shown.get());
  child->SetParent(shown.get()), doomed->SetParent(shown.get());
  shown->Show(), hidden->Show(), hidden->SetVisible(false);
  std::string heard;
  const auto listen = [&](TWinControl* window, char name) {
    window->SetWindowProc([&, window, name](TMessage& message) {
      if (message.Kind == EL_THEMECHANGED) heard += {name, '1', ' '};
      if (message.Kind == TMessage::SystemColorsChanged) heard += {name, '2', ' '};
      if (message.Kind == TMessage::ColorChanged) heard += {name, '3', ' '};
      if (message.Kind != EL_THEMECHANGED || name != 'c') return window->WndProc(message);
      doomed->Free();
      throw Exception("lame");
    });
  };
  listen(shown.get(), 's'), listen(child, 'c'), listen(doomed, 'd'), listen(hidden.get(), 'h');
  ThemeWatcher().ThemeChanged();
  EXPECT_EQ(heard, "s1 c1 h1 s2 c2 h2 s3 c3 h3 ");
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{"lame"});
}

TEST_F(Activation, AChildCanShowItsParentsBackground) {
  TOwned<TForm> form{new TForm(nullptr)};
  form->SetBackground([](TWinControl&, TCanvas& canvas) { return canvas.SetPixel(12, 21, clRed), true; });
  auto* child = new TWinControl(form.get());
  child->SetParent(form.get()), child->SetBounds(10, 20, 3, 2);
  TBitmap paper(3, 2);
  const TRect from_second_column{1, 0, 3, 2};
  const auto manager = style->Load();
  manager->DrawThemeParentBackground(child, *paper.Canvas(), nullptr);
  manager->DrawThemeParentBackground(child, *paper.Canvas(), &from_second_column);
  EXPECT_EQ(RowsOf(paper), (std::vector<std::string>{"...", ".rr"}));
}

TEST_F(Activation, FollowsTheStyleThatALibraryNames) {
  static std::unique_ptr<TThemeManager> desktop;
  desktop = style->Load();
  ThemeLibrary = [] {
    TThemeFunctions table{};
    table.IsThemeActive = [] { return !desktop->ColorScheme().empty(); };
    table.GetCurrentThemeName = [](std::span<char16_t> file, std::span<char16_t> scheme, std::span<char16_t> size) {
      return desktop->GetCurrentThemeName(file, scheme, size), S_OK;
    };
    return std::optional(table);
  };
  {
    TElThemeWatcher watcher;
    EXPECT_TRUE(FollowingSystemTheme());
    EXPECT_EQ(ColorToRGB(clBtnFace), TTestStyle::TanFace);
    desktop->SetColorScheme(u"Pine"), watcher.ThemeChanged();
    EXPECT_EQ(ColorToRGB(clBtnFace), TTestStyle::PineFace);

    TThemeManager* own = NewThemeManager(style->File());
    ActivateTheme(own, u"Tan"), watcher.ThemeChanged();
    EXPECT_TRUE(!FollowingSystemTheme() && ActiveThemeManager() == own);
    ReleaseThemeManager(own);
    EXPECT_EQ(ColorToRGB(clBtnFace), TTestStyle::PineFace);
  }
  EXPECT_TRUE(!ActiveThemeManager() && !ThemesAvailable && ColorToRGB(clBtnFace) == plain_face);

  {
    TElThemeWatcher watcher;
    DeactivateTheme();
    EXPECT_FALSE(FollowingSystemTheme());
    watcher.ThemeChanged();
    EXPECT_TRUE(FollowingSystemTheme()) << "the desktop's next change is followed again";
    const std::string whole = ReadFile(style->File());
    WriteFile(style->File(), "damaged"), watcher.ThemeChanged();
    EXPECT_TRUE(!FollowingSystemTheme() && !ActiveThemeManager());
    WriteFile(style->File(), whole), watcher.ThemeChanged();
    EXPECT_EQ(ColorToRGB(clBtnFace), TTestStyle::PineFace);
    DeactivateTheme(), StopFollowingSystemTheme(), watcher.ThemeChanged();
    EXPECT_FALSE(FollowingSystemTheme()) << "also when its style had been put away";
  }

  desktop->Deactivate();
  EXPECT_EQ((TElThemeWatcher(), ActiveThemeManager()), nullptr);
  desktop->Activate({}), style->Write("damaged since");
  EXPECT_EQ((TElThemeWatcher(), ActiveThemeManager()), nullptr);
  ThemeLibrary = nullptr, desktop.reset();
}

TEST(Patching, ASlotGetsItsRoutineBack) {
  RoutineSlot<int(int)> slot{[](int x) { return x; }};
  int (*first)(int) = nullptr, (*second)(int) = nullptr;
  PatchWithJump(
      &slot, [](int x) { return 2 * x; }, &first);
  RestorePatch(&slot, second);
  PatchWithJump(
      &slot, [](int x) { return 3 * x; }, &second);
  EXPECT_EQ(slot(5), 15);
  EXPECT_EQ((RestorePatch(&slot, second), slot(5)), 10);
  EXPECT_EQ((RestorePatch(&slot, first), slot(5)), 5);
  EXPECT_TRUE(!first && !second);
}

TEST(Patching, TheLockKeepsThreadsApartWhileItIsOpen) {
  EnterPatchLock();  // not open: nothing is held
  OpenPatchLock();
  int count = 0;
  const auto work = [&] {
    for (int i = 0; i < 50; ++i) {
      EnterPatchLock(), EnterPatchLock();
      const int before = count;
      std::this_thread::sleep_for(std::chrono::microseconds(20));
      count = before + 1;
      LeavePatchLock(), LeavePatchLock();
    }
  };
  std::thread other(work);
  work(), other.join();
  ClosePatchLock();
  EXPECT_EQ(count, 100);
}

TEST(Patching, JumpsAndStubsInAnImage) {
  // A stub at 1, its cell at 9, the routine at 13.
  std::vector<std::uint8_t> code{0, 0xFF, 0x25, 9, 0, 0, 0, 0x8B, 0xC0, 13, 0, 0, 0, 0x55, 1, 2, 3, 4};
  const auto before = code;
  EXPECT_EQ(ResolveImportStub(code, 1), 13u);
  EXPECT_EQ(ResolveImportStub(code, 2), 2u);
  TSavedBytes saved{1};
  PatchWithJump(code, 14, 2, &saved);
  EXPECT_TRUE(code == before && saved == TSavedBytes{});
  PatchWithJump(code, 13, 2, &saved);
  EXPECT_EQ(std::vector(code.begin() + 13, code.end()), (std::vector<std::uint8_t>{0xE9, 0xF0, 0xFF, 0xFF, 0xFF}));
  RestorePatch(code, 13, saved), RestorePatch(code, 13, saved);
  EXPECT_TRUE(code == before && saved == TSavedBytes{});
}

}  // namespace
