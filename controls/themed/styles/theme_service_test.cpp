/*
 * Checks when the function table gets bound and released, and that asking for a size by class name
 * closes its handle on each way out. The first test supplies its own hook, the second relies on
 * TFakeThemes to install one and remove it.
 */
#include "controls/themed/styles/theme_service.h"

#include <gtest/gtest.h>

#include "controls/themed/base/system_tools.h"
#include "controls/themed/styles/theme_testing.h"

using namespace themed;

namespace {

TEST(ThemeService, BindsOnceAndOnlyWhenThereIsALibrary) {
  static int loads;
  loads = 0;
  LoadThemeLibrary();
  EXPECT_FALSE(ThemesAvailable);

  ThemeLibrary = [] {
    TThemeFunctions table{};
    table.IsAppThemed = [] { return true; };
    // The first load yields nothing and the second yields the table, so a failed attempt has to be
    // followed by a retry.
    return ++loads > 1 ? std::optional(table) : std::nullopt;
  };
  IsWinXPOrLater = false, LoadThemeLibrary(), IsWinXPOrLater = true;
  EXPECT_EQ(loads, 0);
  LoadThemeLibrary();
  EXPECT_FALSE(ThemesAvailable);
  // The first call binds and brings the count to 2; the second returns before it reaches the hook.
  LoadThemeLibrary(), LoadThemeLibrary();
  EXPECT_EQ(loads, 2);
  EXPECT_TRUE(ThemesAvailable && ThemeService.IsAppThemed());

  FreeThemeLibrary();
  ThemeLibrary = nullptr;
  EXPECT_FALSE(ThemesAvailable);
  EXPECT_EQ(ThemeService, TThemeFunctions{});
}

TEST(ThemeService, SizeByClassLeavesNoHandleOpen) {
  TFakeThemes themes;
  TSize size;
  EXPECT_EQ(GetThemePartSizeByClass(u"CLOCK", nullptr, 1, 1, nullptr, TS_TRUE, size), E_NOTIMPL);
  EXPECT_EQ(GetThemePartSizeByClass(u"COMBOBOX", nullptr, 1, 1, nullptr, TS_TRUE, size), S_OK);
  EXPECT_EQ(size, themes.part_size);
  themes.size_raises = true;
  // The exception unwinds through the local TThemeHandle, whose destructor closes it.
  EXPECT_THROW(GetThemePartSizeByClass(u"COMBOBOX", nullptr, 1, 1, nullptr, TS_TRUE, size), Exception);
  EXPECT_EQ(themes.OpenHandles(), 0);
}

}  // namespace
