#include "controls/themed/controls/progress_bar.h"

#include "controls/themed/controls/controls_testing.h"
#include "controls/themed/styles/theme_testing.h"

namespace {

struct ProgressBar : TThemedTest {
  TElBiProgressBar& Bar(const std::string& properties) {
    form.reset(new TForm(nullptr));
    Show("  TElBiProgressBar A 0 0 100 20 " + properties);
    return Get<TElBiProgressBar>("A");
  }
  TRect Where(TColor color) {
    const TBitmap picture = Picture(Get<TControl>("A"));
    TRect all;
    for (int y = 0; y < picture.Height(); ++y)
      for (int x = 0; x < picture.Width(); ++x)
        if (picture.Pixel(x, y) == color) all = all + TRect::Of(x, y, 1, 1);
    return all;
  }
};

TEST_F(ProgressBar, BarsStandWhereTheirValuesSay) {
  const struct {
    const char* Properties;
    TRect Dark, Light;
  } cases[] = {{"DarkValue=60 LightValue=20", {20, 0, 60, 20}, {0, 0, 20, 20}},
               {"DarkValue=30 LightValue=20 Additive=yes", {0, 0, 30, 20}, {30, 0, 50, 20}},
               {"DarkValue=30 LightValue=20 Additive=yes ProgressShowMode=psmAllHalf", {0, 10, 30, 20}, {0, 0, 20, 10}},
               {"DarkValue=500 BevelStyle=ebsLowered BorderStyle=bsSingle", {1, 1, 99, 19}, {}},
               {"DarkValue=40 LightValue=5 MinValue=20 Scale=60", {0, 0, 50, 20}, {}},
               {"DarkValue=40 MinValue=100", {}, {}},
               {"DarkValue=100 Scale=0", {}, {}},
               {"DarkValue=1500000000 Scale=2000000000", {0, 0, 75, 20}, {}},
               {"DarkValue=50 LightValue=25 Additive=yes Orientation=poVertical", {0, 10, 100, 20}, {0, 5, 100, 10}},
               {"DarkValue=50 ProgressShowMode=psmDarkHalf Orientation=poVertical", {0, 10, 50, 20}, {}}};
  for (const auto& one : cases) {
    Bar(std::string("Smooth=yes ") + one.Properties);
    EXPECT_EQ(Where(clMaroon), one.Dark) << one.Properties;
    EXPECT_EQ(Where(clRed), one.Light) << one.Properties;
  }
}

TEST_F(ProgressBar, OnlyWholeSegmentsShow) {
  auto& bar = Bar("DarkValue=27 Transparent=yes");
  EXPECT_EQ(CountPixels(Picture(bar), clMaroon), 2 * 8 * 20);
  EXPECT_EQ(PixelOf(bar, 9, 5), clTeal);
  bar.SetOrientation(poVertical), bar.SetDarkValue(28);
  EXPECT_EQ(Where(clMaroon), (TRect{0, 72, 20, 100}));
}

TEST_F(ProgressBar, TextsStandOnTheirBarsOrOnTheLine) {
  auto& bar =
      Bar(R"(DarkValue=40 Smooth=yes DarkText=" " DarkTextColor=clBlue Font.Style=[fsUnderline] Font.Color=clLime)");
  EXPECT_EQ(Where(clBlue).Left, 15);
  bar.SetDarkTextFullLine(true), bar.SetCaption(u"    ");
  EXPECT_EQ(Where(clLime).Left, 30);
  bar.SetCaption(u"");
  EXPECT_EQ(Where(clBlue).Left, 45);
}

TEST_F(ProgressBar, AStyleDrawsWholeChunks) {
  TFakeThemes themes;
  themes.part_size = {10, 10};
  auto& bar = Bar("Scale=92 DarkValue=45 LightValue=14");
  EXPECT_EQ(PixelOf(bar, 0, 0), TFakeThemes::ColorOf(1, 0));
  EXPECT_EQ(Where(TFakeThemes::ColorOf(3, 0)), (TRect{14, 4, 54, 16}));
  EXPECT_EQ(Where(TFakeThemes::ColorOf(3, 1)), (TRect{4, 4, 14, 16}));
  bar.SetLightButtonStyle(true), Picture(bar);
  EXPECT_EQ(themes.drawn.back(), "BUTTON 1 0");
  bar.SetLightValue(0), bar.SetOrientation(poVertical);
  EXPECT_EQ(Where(clBlack), (TRect{4, 95, 16, 96}));  // the first chunk's edge
  themes.windows_themed = themes.size_raises = true;
  EXPECT_EQ(CountPixels(Picture(bar), clTeal), 2000);
  EXPECT_TRUE(TakeErrors().empty());
}

}  // namespace
