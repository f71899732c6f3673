/*
 * Checks the wallpaper by rendering a small form into a bitmap and looking at its pixels. The
 * fixture loads form and wallpaper from a description, because a client can be set only while
 * loading, and gives the wallpaper a picture whose one blue pixel shows where its corner has come
 * to lie. Most expectations are rectangles or positions that follow from the sizes of form,
 * picture and tile. Others cover the scrolling of lists and forms, colours, and the change of the
 * client.
 */
#include "controls/chrome/wallpaper.h"

#include <gtest/gtest.h>

#include "controls/chrome/hls_color.h"
#include "platform/core/description.h"
#include "platform/graphics/picture.h"
#include "platform/ui/testing.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/panels.h"

namespace {

// A form of 100 x 80 in teal with a red picture of 20 x 10, blue in its bottom left pixel.
struct Wallpaper : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TMDIWallpaper* wallpaper = nullptr;
  TBitmap picture{20, 10};

  void SetUp() override {
    form->SetName("Main");
    // The colour has to differ from those in the picture, since Painted counts whatever is not
    // teal as painted.
    ReadDescription(*form, "TForm Main 0 0 100 80 \"\"\n  Color=clTeal\n  TMDIWallpaper Paper ClientIsOwnerForm=yes\n");
    wallpaper = dynamic_cast<TMDIWallpaper*>(form->FindComponent("Paper"));
    picture.Canvas()->FillRect({0, 0, 20, 10}, clRed);
    picture.SetPixel(0, 9, clBlue);
    wallpaper->SetPicture(&picture);
  }
  // The smallest rectangle with everything that is not the form's colour.
  TRect Painted() const {
    const TBitmap seen = PictureOf(*form);
    TRect all;
    // Grows the rectangle pixel by pixel; with nothing painted it stays empty, which ShowsAndGoes
    // relies on.
    for (int y = 0; y < seen.Height(); ++y)
      for (int x = 0; x < seen.Width(); ++x)
        if (seen.Pixel(x, y) != clTeal) all = all + TRect::Of(x, y, 1, 1);
    return all;
  }
};

TEST_F(Wallpaper, LiesBehindTheWindowsInside) {
  form->SetFormStyle(fsMDIForm);
  wallpaper->SetMode(wpCenter);
  ReadDescription(*form,
                  "TForm Main 0 0 100 80 \"\"\n  TPanel Bar 0 0 100 20 \"\" Align=alTop Color=clTeal\n"
                  "  TPanel Side 0 0 30 60 \"\" Align=alLeft Color=clTeal\n");
  // The bars are teal and lose their bevels, so that Painted finds the picture alone.
  for (const char* name : {"Bar", "Side"}) dynamic_cast<TPanel&>(*form->FindComponent(name)).SetBevelOuter(bvNone);
  // The bars leave 30 to 100 across and 20 to 80 down. The picture is centred there: 30 + (70 -
  // 20) / 2 = 55 and 20 + (60 - 10) / 2 = 45.
  EXPECT_EQ(Painted(), (TRect{55, 45, 75, 55}));
  dynamic_cast<TControl&>(*form->FindComponent("Side")).SetVisible(false);
  // Without the bar at the side the room is 100 wide again, so the left edge goes to (100 - 20) /
  // 2 = 40.
  EXPECT_EQ(Painted(), (TRect{40, 45, 60, 55}));
}

TEST_F(Wallpaper, FollowsTheRowsOfAList) {
  ReadDescription(
      *form,
      "TForm Main\n  TListBox List 0 0 100 80 BorderStyle=bsNone ItemHeight=23\n  TMDIWallpaper Behind Client=List\n");
  auto& list = dynamic_cast<TListBox&>(*form->FindComponent("List"));
  dynamic_cast<TMDIWallpaper&>(*form->FindComponent("Behind")).SetPicture(&picture);
  for (int i = 0; i < 6; ++i) list.Items().Add("");
  list.SetTopIndex(3);
  // Three rows of 23 pixels have gone, and tiles are 10 high. The blue pixel is the tenth line of
  // its tile, so that of tile 13 comes to -69 + 139 = 70, just below the three rows left.
  EXPECT_EQ(PictureOf(list).Pixel(0, 70), clBlue) << "below the last row; the tiles have moved by 69";
}

TEST_F(Wallpaper, ScrollBarsOfTheFormAroundWindows) {
  form->SetFormStyle(fsMDIForm);
  form->SetVertScrollBar({20, 5, 1});
  EXPECT_EQ(PictureOf(*form).Pixel(0, 1), clBlue) << "tiles move by 8 pixels a step";
  wallpaper->SetMode(wpCenter);
  // Centred in the full 100 x 80 the picture begins at 40, 35, so its bottom left pixel is at 40,
  // 44. The width of the scroll bar does not count.
  EXPECT_EQ(PictureOf(*form).Pixel(40, 44), clBlue) << "a picture stays where it is without bars";
}

TEST_F(Wallpaper, Modes) {
  // Fitted, the picture grows fivefold to 100 x 50, as the width is used up first. It then fills
  // the form across, and the modes differ just in height: 0, 15 or 30 from the top. wpStretch is
  // the same both times.
  const struct {
    TWallpaperMode Mode;
    TRect Place, Fitted;
  } cases[] = {{wpCenter, {40, 35, 60, 45}, {0, 15, 100, 65}},    {wpTopLeft, {0, 0, 20, 10}, {0, 0, 100, 50}},
               {wpStretch, {0, 0, 100, 80}, {0, 0, 100, 80}},     {wpTopRight, {80, 0, 100, 10}, {0, 0, 100, 50}},
               {wpBottomLeft, {0, 70, 20, 80}, {0, 30, 100, 80}}, {wpBottomRight, {80, 70, 100, 80}, {0, 30, 100, 80}},
               {wpTop, {40, 0, 60, 10}, {0, 0, 100, 50}},         {wpLeft, {0, 35, 20, 45}, {0, 15, 100, 65}},
               {wpBottom, {40, 70, 60, 80}, {0, 30, 100, 80}},    {wpRight, {80, 35, 100, 45}, {0, 15, 100, 65}}};
  for (const auto& one : cases) {
    wallpaper->SetMode(one.Mode);
    wallpaper->SetFitPictureSize(false);
    EXPECT_EQ(Painted(), one.Place) << one.Mode;
    wallpaper->SetFitPictureSize(true);
    EXPECT_EQ(Painted(), one.Fitted) << one.Mode;
  }
}

TEST_F(Wallpaper, ShowsAndGoes) {
  wallpaper->SetMode(wpCenter);
  wallpaper->SetEnabled(false);
  EXPECT_TRUE(Painted().Empty());
  wallpaper->SetEnabled(true);
  EXPECT_FALSE(Painted().Empty());
  wallpaper->SetPicture(nullptr);
  EXPECT_TRUE(Painted().Empty());
  wallpaper->SetPicture(&picture);
  // Freeing the wallpaper must take its background function away from the form, which is painted
  // once more after this.
  wallpaper->Free();
  EXPECT_TRUE(Painted().Empty());
}

TEST_F(Wallpaper, Tiles) {
  wallpaper->SetTileWidth(30);
  wallpaper->SetTileHeight(4);
  EXPECT_EQ(wallpaper->TileHeight(), 10) << "as high as the picture at least";
  auto starts = [&](int row) {  // where the picture begins
    const TBitmap seen = PictureOf(*form);
    std::vector<int> at;
    // A start is a red pixel with none to its left, or one at the very edge. The top line of the
    // picture is looked at, as the blue pixel is in the bottom one.
    for (int x = 0; x < 100; ++x)
      if (seen.Pixel(x, row * 10) == clRed && (x == 0 || seen.Pixel(x - 1, row * 10) != clRed)) at.push_back(x);
    return at;
  };
  // A tile of 30 leaves 10 pixels beside the picture, 5 on each side.
  EXPECT_EQ(starts(0), (std::vector{5, 35, 65, 95})) << "in the middle of its tile";
  wallpaper->SetShift(10);
  EXPECT_EQ(starts(0), (std::vector{5, 35, 65, 95}));
  // The pictures begin at 5 + 10 = 15 and every 30 pixels from there; the one from -15 to 5 shows
  // as a start at 0.
  EXPECT_EQ(starts(1), (std::vector{0, 15, 45, 75})) << "the first one cut off at the left";
  EXPECT_EQ(starts(2), (std::vector{0, 25, 55, 85}));
  wallpaper->SetZigzag(true);
  // Half a tile is 15, so the second row begins at 5 + 15 = 20.
  EXPECT_EQ(starts(1), (std::vector{0, 20, 50, 80}));
  EXPECT_EQ(starts(2), starts(0));
  // The shift is 10 already, yet setting it again has to end the zigzag.
  wallpaper->SetShift(10);
  EXPECT_FALSE(wallpaper->Zigzag());
  wallpaper->SetAutoSizeTile(true);
  EXPECT_EQ(wallpaper->TileWidth(), 20);
}

TEST_F(Wallpaper, LeavesOutTheTransparentColor) {
  wallpaper->SetMode(wpTopLeft);
  EXPECT_EQ(PictureOf(*form).Pixel(0, 9), clBlue);
  wallpaper->SetTransparent(true);
  EXPECT_EQ(wallpaper->TransparentColor(), clBlue);
  EXPECT_EQ(PictureOf(*form).Pixel(0, 9), clTeal);
  wallpaper->SetTransparentColor(clRed);
  EXPECT_EQ(wallpaper->TransparentMode(), tmFixed);
  // With red left out, the single blue pixel is all that remains.
  EXPECT_EQ(Painted(), (TRect{0, 9, 1, 10}));
  wallpaper->SetTransparentMode(tmAuto);
  EXPECT_EQ(wallpaper->TransparentColor(), clBlue);
  // A bitmap of two colours answers white without a look at its pixels.
  TBitmap two(20, 10, pf1bit);
  wallpaper->SetPicture(&two);
  EXPECT_EQ(wallpaper->TransparentColor(), clWhite);
}

TEST_F(Wallpaper, ShadesOfTheButtonFace) {
  const THLSColor face = RGBToHLS(ColorToRGB(clBtnFace));
  wallpaper->SetMode(wpTopLeft);
  wallpaper->SetGrayMapped(true);
  // The two formats take the two ways through InGreys: 24 bits go by the mean of the colours, 8
  // bits by an exchanged palette.
  for (TPixelFormat format : {pf24bit, pf8bit}) {
    TBitmap greys(3, 1, format);
    if (format == pf8bit) SetDIBColors(greys, std::vector{clBlack, RGB(192, 192, 192), clWhite, clRed});
    for (int x = 0; x < 3; ++x) greys.SetPixel(x, 0, x == 0 ? clBlack : x == 1 ? RGB(192, 192, 192) : clWhite);
    wallpaper->SetPicture(&greys);
    const TBitmap seen = PictureOf(*form);
    EXPECT_EQ(seen.Pixel(0, 0), clBlack);
    EXPECT_EQ(seen.Pixel(1, 0), HLSToRGB(face.Hue, face.Luminance, face.Saturation));
    EXPECT_EQ(RGBToHLS(seen.Pixel(2, 0)).Luminance, RGBToHLS(ColorToRGB(clBtnHighlight)).Luminance);
  }
}

TEST_F(Wallpaper, ClientIsSetByDescriptions) {
  EXPECT_EQ(wallpaper->Client(), form.get());
  EXPECT_NE(WriteDescription(*form).find("ClientIsOwnerForm=yes"), std::string::npos);
  // Loading is over, so even taking the client away is refused.
  EXPECT_THROW(wallpaper->SetClient(nullptr), EMDIWallpaper);
  // The second wallpaper takes the form over from the first. It has no picture, so nothing is
  // painted afterwards.
  ReadDescription(*form, "TForm Main\n  TMDIWallpaper Second Client=Main\n");
  EXPECT_EQ(wallpaper->Client(), nullptr) << "a client has one wallpaper";
  EXPECT_TRUE(Painted().Empty());
}

}  // namespace
