/*
 * Checks the measuring and drawing routines, the latter by painting on small bitmaps and counting
 * or comparing pixels. Expected text sizes are taken from the font itself, so they do not depend
 * on which font the system supplies.
 */
#include "controls/graphic/base/drawing.h"

#include <gmock/gmock.h>

#include "platform/ui/testing.h"

namespace {

TEST(Drawing, PicturesKeepTheirProportions) {
  // The room is 100 x 50. A picture of 400 x 100 becomes 100 x 25 and leaves 25 rows, half of
  // which, cut to 12, moves the top from 10 to 22.
  const TRect room{10, 10, 110, 60};
  EXPECT_EQ(fcProportionalRect(room, 400, 100), TRect::Of(10, 10, 100, 25));
  EXPECT_EQ(fcProportionalCenterRect(room, 400, 100), TRect::Of(10, 22, 100, 25));
  EXPECT_EQ(fcProportionalCenterRect(room, 100, 100), TRect::Of(35, 10, 50, 50));
  // One rectangle without height and one picture without width.
  for (const TRect& empty : {fcProportionalCenterRect({10, 10, 110, 10}, 4, 1), fcProportionalRect(room, 0, 5)})
    EXPECT_TRUE(empty.Empty());
}

TEST(Drawing, LinesAreMeasuredWithTheirSpacing) {
  const TFont font;
  const int line = FontMetrics(font).Height, word = TextWidth(font, "Hunter");
  EXPECT_EQ(fcGetMultiLineSize(font, "", 5, {}, 0), (TSize{0, 0}));
  // The empty line in the middle has its full height, and three lines have two gaps of 5.
  EXPECT_EQ(fcGetMultiLineSize(font, "Hunter\r\n\r\nH", 5, {}, 0), (TSize{word, 3 * line + 10}));
  // The first line wraps into two, but the spacing is added only once, at the break in the text.
  EXPECT_EQ(fcGetMultiLineSize(font, "Hunter Hunter\r\nH", 5, {tfWordBreak}, word + 4).Height, 3 * line + 5);
  EXPECT_EQ(fcGetTextHeight(font, {tfWordBreak}, word + 4, "Hunter Hunter"), 2 * line);
}

TEST(Drawing, RegionsAndPixels) {
  TBitmap dot(1, 1, pf24bit);
  EXPECT_FALSE(fcCreateRegionFromBitmap(TBitmap(), clWhite));
  // A new bitmap is white, so nothing is left when white is transparent.
  EXPECT_FALSE(fcCreateRegionFromBitmap(dot, clWhite));
  EXPECT_THAT(fcCreateRegionFromBitmap(dot, clRed)->Rects(), testing::ElementsAre(TRect{0, 0, 1, 1}));
  std::uint32_t pixels[] = {0x7F010203, 0xFF};
  fcSwapRedBlue(pixels);
  EXPECT_THAT(pixels, testing::ElementsAre(0x030201, 0xFF0000));
}

TEST(Drawing, ADisabledImageIsEmbossed) {
  const TOwned<TImageList> images(new TImageList(nullptr));
  TBitmap cell(16, 16), paper(20, 20);
  cell.Canvas()->FillRect({0, 0, 4, 4}, clRed);
  images->AddMasked(cell, clWhite);
  paper.Canvas()->FillRect({0, 0, 20, 20}, clLime);
  // The list has one image, so -1 and 1 must leave no mark.
  for (const int index : {-1, 0, 1}) fcDrawImageListImage(*images, index, *paper.Canvas(), 2, 2, dsNormal, false);
  EXPECT_EQ(CountPixels(paper, {2, 2, 6, 6}, ColorToRGB(clBtnShadow)), 16);
  // The light copy lies one pixel to the right and below; the dark square covers 3 x 3 of its 16
  // pixels and 7 remain.
  EXPECT_EQ(CountPixels(paper, ColorToRGB(clBtnHighlight)), 7);
  fcDrawImageListImage(*images, 0, *paper.Canvas(), 2, 2, dsNormal, true);
  EXPECT_EQ(CountPixels(paper, clRed), 16);
}

TEST(Drawing, ButtonsLookPressedButNotInACopy) {
  const auto dots = [](TButtonState state, bool copy) {
    TBitmap paper(16, 16);
    fcDrawEllipsisButton(*paper.Canvas(), {0, 0, 16, 16}, state, true, false, copy);
    return RegionOf(paper, clWhite).Bounds();
  };
  EXPECT_EQ(dots(bsUp, false), (TRect{3, 7, 13, 9}));
  // Pressed, the dots move by one pixel each way.
  EXPECT_EQ(dots(bsDown, false), (TRect{4, 8, 14, 10}));
  EXPECT_EQ(dots(bsDown, true), dots(bsUp, false));
  const auto arrow = [](TButtonState state, bool copy) {
    TBitmap paper(16, 16);
    fcDrawComboArrow(*paper.Canvas(), {0, 0, 16, 16}, state, true, copy);
    return paper;
  };
  EXPECT_GT(Differences(arrow(bsDown, false), arrow(bsUp, false)), 0);
  EXPECT_EQ(Differences(arrow(bsDown, true), arrow(bsUp, false)), 0);
}

}  // namespace
