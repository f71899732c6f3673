// The controls in a visual style, all the way from its file.

#include "controls/themed/controls/check_items.h"
#include "controls/themed/controls/controls_testing.h"
#include "controls/themed/controls/popup_button.h"
#include "controls/themed/styles/activation.h"
#include "controls/themed/styles/style_testing.h"
#include "platform/core/text.h"
#include "platform/graphics/style.h"
#include "platform/widgets/bars.h"

using namespace themed;

namespace {

struct Styled : TThemedTest {
  std::unique_ptr<TTestStyle> style = TTestStyle::Sample();
  TThemeManager* manager = NewThemeManager(style->File());

  Styled() {
    Show(
        "  TElPopupButton Button 10 10 100 30 Caption=Ride TabStop=no\n"
        "  TElCheckBox Box 10 50 120 21 Caption=Hay AutoSize=no TabStop=no\n"
        "  TElBiProgressBar Bar 10 80 106 20 LightValue=40\n");
    form->SetColor(clBtnFace);
  }
  ~Styled() override {
    ReleaseThemeManager(manager);
    ThemeService = {};
  }
  TControl& Named(const char* name) { return Get<TControl>(name); }
};

TEST_F(Styled, ControlsAreDrawnFromItsPicturesUntilItIsDeactivated) {
  const TBitmap classic = PictureOf(*form);
  ASSERT_EQ(ActivateTheme(manager, u"Tan"), S_OK);
  EXPECT_EQ(PictureOf(*form).Pixel(300, 200), TTestStyle::TanFace);

  TControl& button = Named("Button");
  EXPECT_EQ(PixelOf(button, 0, 0), TTestStyle::TanFace);  // magenta in the picture
  EXPECT_EQ(PixelOf(button, 50, 0), TTestStyle::Rim);
  EXPECT_EQ(PixelOf(button, 99, 15), TTestStyle::Rim);
  EXPECT_EQ(PixelOf(button, 8, 15), TTestStyle::ButtonFace(PBS_NORMAL));
  EXPECT_GT(CountPixels(Picture(button), TTestStyle::TextColor, 20), 10);
  MoveMouse(button);
  EXPECT_EQ(PixelOf(button, 8, 15), TTestStyle::ButtonFace(PBS_HOT));
  PressMouse();
  EXPECT_EQ(PixelOf(button, 8, 15), TTestStyle::ButtonFace(PBS_PRESSED));
  ReleaseMouse();
  button.SetEnabled(false);
  EXPECT_EQ(PixelOf(button, 8, 15), TTestStyle::ButtonFace(PBS_DISABLED));
  EXPECT_GT(CountPixels(Picture(button), TTestStyle::DisabledText, 10), 10);
  button.SetEnabled(true);

  auto& box = Get<TElCheckBox>("Box");
  EXPECT_EQ(CountPixels(Picture(box), TTestStyle::BoxFace(1)), 15 * 15);
  box.SetChecked(true);
  EXPECT_EQ(CountPixels(Picture(box), TTestStyle::BoxFace(5)), 15 * 15 - 9 * 9);
  EXPECT_EQ(CountPixels(Picture(box), TTestStyle::ChunkColor), 9 * 9);
  box.SetChecked(false);

  const TBitmap bar = Picture(Named("Bar"));
  EXPECT_EQ(bar.Pixel(50, 0), TTestStyle::Rim);
  EXPECT_EQ(bar.Pixel(80, 10), TTestStyle::TrackColor);
  std::string row;
  for (int x = 0; x < 60; ++x) row += bar.Pixel(x, 10) == TTestStyle::ChunkColor ? '#' : ' ';
  EXPECT_EQ(Trim(row), "######  ######  ######  ######  ######");

  MoveMouse(*form, 399, 299);
  DeactivateTheme();
  EXPECT_FALSE(ThemesAvailable);
  EXPECT_EQ(Differences(PictureOf(*form), classic), 0);
}

TEST_F(Styled, ADisabledGlyphIsMadeAnewOfItsColours) {
  auto& button = Get<TElPopupButton>("Button");
  button.SetCaption(u""), button.SetEnabled(false), button.SetUseXPThemes(false);
  button.Glyph() = Strip(16, {clRed});
  EXPECT_EQ(PixelOf(button, 50, 15), ColorToRGB(clBtnShadow));
  TTestStyle other("[SysMetrics]\nBtnShadow = 1 2 3\n");
  ReleaseThemeManager(std::exchange(manager, NewThemeManager(other.File())));
  ASSERT_EQ(ActivateTheme(manager, u"Tan"), S_OK);
  EXPECT_EQ(PixelOf(button, 50, 15), RGB(1, 2, 3));
}

TEST_F(Styled, PlainButtonsTabsAndMenuBarsCanBeReadInADarkStyle) {
  TTestStyle dark("[SysMetrics]\nBtnFace = 50 52 58\nBtnText = 235 235 235\nBtnShadow = 20 20 22\nMenu = 50 52 58\n");
  ReleaseThemeManager(std::exchange(manager, NewThemeManager(dark.File())));
  ASSERT_EQ(ActivateTheme(manager, u"Tan"), S_OK);
  const auto green = [](TColor color) { return static_cast<int>(ColorToRGB(color) >> 8 & 255); };
  for (const TLooks looks : {TLooks{}, {lkHot}, {lkPressed}, {lkHot, lkPressed}, {lkChecked}})
    for (const auto draw : {DrawPushButton, DrawSpeedButton, DrawTab}) {
      TBitmap paper(40, 20);
      paper.Canvas()->FillRect({0, 0, 40, 20}, clBtnFace);
      draw(*paper.Canvas(), {0, 0, 40, 20}, looks);
      EXPECT_GT(green(ButtonTextColor(looks)) - green(paper.Pixel(4, 4)), 100);
    }
  const TOwned<TMainMenuBar> bar(new TMainMenuBar(nullptr));
  EXPECT_GT(green(bar->Font().Color()) - green(bar->Color()), 100);
}

TEST_F(Styled, AClassWithoutAFrameGetsThePlainOne) {
  ASSERT_EQ(ActivateTheme(manager, u"Tan"), S_OK);
  auto& box = Get<TElCheckBox>("Box");
  box.SetBevelKind(bkTile), box.SetBorderWidth(2);
  const TColor corner = PixelOf(box, 0, 0);
  EXPECT_NE(corner, TTestStyle::TanFace);
  box.SetUseXPThemes(false);
  EXPECT_EQ(PixelOf(box, 0, 0), corner);
}

TEST_F(Styled, AHiddenWindowGetsTheNewSchemeToo) {
  ASSERT_EQ(ActivateTheme(manager, u"Tan"), S_OK);
  form->SetVisible(false);
  ASSERT_EQ(ActivateTheme(manager, u"Pine"), S_OK);
  form->Show();
  EXPECT_EQ(PixelOf(Named("Button"), 8, 15), TTestStyle::ChunkColor);
  EXPECT_EQ(PictureOf(*form).Pixel(300, 200), TTestStyle::PineFace);
}

}  // namespace
