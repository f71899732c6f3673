#include "controls/graphic/labels/imager.h"

#include <gmock/gmock.h>

#include "platform/core/description.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"

namespace {

// Red at the left, blue at the right.
TBitmap Halves(int width, int height) {
  TBitmap bitmap(width, height);
  const auto canvas = bitmap.Canvas();
  canvas->FillRect({0, 0, width / 2, height}, clRed);
  canvas->FillRect({width / 2, 0, width, height}, clBlue);
  return bitmap.Part({0, 0, width, height});
}

struct Imager : testing::Test, TfcBitmapNotifier {
  TOwned<TForm> form{new TForm(nullptr)};
  TfcImager& view = *new TfcImager(form.get());
  int changes = 0;

  Imager() {
    form->SetBounds(0, 0, 100, 60);
    form->SetColor(clLime);
    view.SetParent(form.get());
    view.SetBounds(0, 0, 100, 60);
    view.SetPicture(Halves(40, 10));
    form->Show();
  }
  ~Imager() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }
  void Change(TEffectBitmap&) override { ++changes; }

  TRect Covered() {
    const TBitmap shown = PictureOf(*form);
    return RegionOf(shown, clLime).Bounds();
  }
};

TEST_F(Imager, PlacesThePictureInEachStyle) {
  const std::tuple<TfcImagerDrawStyle, TRect, int> styles[] = {{TfcImagerDrawStyle::dsNormal, {0, 0, 40, 10}, 200},
                                                               {dsCenter, {30, 25, 70, 35}, 200},
                                                               {dsStretch, {0, 0, 100, 60}, 3000},
                                                               {dsTile, {0, 0, 100, 60}, 3600},
                                                               {dsProportional, {0, 0, 100, 25}, 1250},
                                                               {dsProportionalCenter, {0, 17, 100, 42}, 1250}};
  for (const auto& [style, covered, red] : styles) {
    view.SetDrawStyle(style);
    view.SetPreProcess(true);
    EXPECT_EQ(Covered(), covered);
    EXPECT_EQ(CountPixels(PictureOf(*form), clRed), red);
    view.SetPreProcess(false);
    EXPECT_EQ(Covered(), style >= dsStretch ? form->ClientRect() : covered);
  }
  view.SetHeight(0);
  EXPECT_TRUE(Covered().Empty());
  view.SetHeight(60);
  view.SetDrawStyle(dsCenter);
  view.SetPicture(Halves(300, 200));
  EXPECT_EQ(CountPixels(PictureOf(*form), clRed), 3000) << "cut off on both sides alike";
  view.SetTransparent(true);
  EXPECT_EQ(Covered(), (TRect{50, 0, 100, 60}));
  view.SetTransparentColor(clBlue);
  EXPECT_EQ(Covered(), (TRect{0, 0, 50, 60}));
  view.Picture().Clear();
  EXPECT_TRUE(Covered().Empty());
}

TEST_F(Imager, TakesThePicturesSizeUnlessItIsAligned) {
  view.SetAlign(alClient);
  view.SetAutoSize(true);
  EXPECT_EQ(view.Width(), 100);
  view.SetAutoSize(false);
  view.SetAlign(alNone);
  view.SetAutoSize(true);
  EXPECT_EQ(view.BoundsRect(), (TRect{0, 0, 40, 10}));
  view.SetConstraints({0, 0, 200, 0});
  view.SetPicture(Halves(300, 200));
  EXPECT_EQ(view.BoundsRect(), (TRect{0, 0, 200, 200}));
}

TEST_F(Imager, RunsEffectsOnceForEachChangeAndAlwaysFromThePicture) {
  view.RegisterChanges(*this);
  TfcBitmapOptions& options = view.BitmapOptions();
  options.SetInverted(true);
  options.SetInverted(true);
  options.SetHorizontallyFlipped(true);
  EXPECT_EQ(PictureOf(*form).Pixel(0, 0), clYellow);
  view.SetWidth(90);
  EXPECT_EQ(changes, 2);
  options.SetLightness(-128);
  EXPECT_EQ(PictureOf(*form).Pixel(0, 0), RGB(255, 255, 127)) << "darkened before it is inverted";
  EXPECT_EQ(view.Picture().Bitmap()->Pixel(0, 0), clRed);

  changes = 0;
  options.Assign(TfcBitmapOptions());
  EXPECT_EQ(changes, 1);
  options.Wave().SetXDiv(3);
  options.Wave().SetRatio(4);
  EXPECT_EQ(Differences(view.WorkBitmap().Bitmap(), Halves(40, 10)), 0);
  options.SetSaturation(0);
  EXPECT_EQ(view.WorkBitmap().Pixel(0, 0), RGB(85, 85, 85));
  options.Rotation().SetAngle(90);
  EXPECT_EQ(Covered(), (TRect{0, 0, 40, 40}));
}

TEST_F(Imager, UsesAllPixelsOfAFinerScreen) {
  TBitmap stripes(400, 240);
  for (int x = 0; x < 400; x += 4) stripes.Canvas()->FillRect({x, 0, x + 2, 240}, clBlack);
  for (int y = 0; y < 240; ++y)
    for (std::size_t x = 0; x < 400; ++x) stripes.ScanLine(y)[4 * x + 3] = 0;  // as a reader may leave them
  view.SetPicture(stripes);
  view.SetSmoothStretching(true);
  view.SetDrawStyle(dsProportionalCenter);
  EXPECT_EQ(CountPixels(PictureOf(*form), clGray, 3), 100 * 60);
  EXPECT_EQ(CountPixels(PictureOf(*form, 2), clBlack, 3), 100 * 120);
}

TEST_F(Imager, TakesKeysOnlyWhenItMayHaveTheFocus) {
  auto& edit = *new TEdit(form.get());
  edit.SetParent(form.get());
  edit.SetBounds(60, 34, 40, 26);
  edit.SetFocus();
  Click(view, 5, 5);
  EXPECT_TRUE(edit.Focused());
  std::string log;
  view.OnEnter = [&](TObject*) { log += "enter ", throw Exception("unheard"); };
  view.OnExit = [&](TObject*) { log += "exit "; };
  view.SetTabStop(true);
  TypeKey(VK_TAB);
  EXPECT_TRUE(view.Focused());
  view.BitmapOptions().SetInverted(true);
  TypeKey(VK_DELETE, {ssShift});
  EXPECT_TRUE(view.IsPictureEmpty());
  EXPECT_EQ(ClipboardBitmap().Pixel(0, 0), clAqua);
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(PictureOf(*form).Pixel(0, 0), clRed);
  TypeKey(VK_TAB);
  Click(view, 5, 5);
  EXPECT_EQ(log, "enter exit enter ");
  view.OnKeyDown = [&](TObject*, int&, TShiftState) { view.Free(); };
  TypeKey(VK_INSERT, {ssShift});
  EXPECT_EQ(form->Controls().size(), 1u);
}

TEST(WindowedImager, IsReadFromADescriptionAndWrittenBack) {
  TOwned<TForm> form(new TForm(nullptr)), again(new TForm(nullptr));
  ReadDescription(*form, R"(TForm Form 0 0 100 60 "" Color=clLime
  TfcDBCustomImager View 0 0 100 60 "" DrawStyle=dsNormal BitmapOptions.Inverted=yes BitmapOptions.Wave.Ratio=2
    BitmapOptions.AlphaBlend.Bitmap=openbook)");
  EXPECT_FALSE(
      dynamic_cast<TfcDBCustomImager&>(*form->FindComponent("View")).BitmapOptions().AlphaBlend().Bitmap().Empty());
  ReadDescription(*again, WriteDescription(*form));
  auto& view = dynamic_cast<TfcDBCustomImager&>(*again->FindComponent("View"));
  view.SetPicture(Halves(40, 10));
  EXPECT_EQ(view.BitmapOptions().Wave().Ratio(), 2);
  EXPECT_EQ(PictureOf(*again).Pixel(30, 5), clYellow);
  EXPECT_EQ(PictureOf(*again).Pixel(50, 50), ColorToRGB(clWindow));
  view.SetTransparent(true);
  EXPECT_EQ(PictureOf(*again).Pixel(50, 50), clLime);
}

}  // namespace
