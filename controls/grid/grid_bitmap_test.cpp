/*
 * Checks the effects, the saved image and the drawing of TwwBitmap on pictures of a few pixels,
 * whose results can be worked out by hand. Greys builds a bitmap from grey levels, row by row, and
 * GreysOf reads a picture back in the same order, so that a test can compare lists of numbers.
 */
#include "controls/grid/grid_bitmap.h"

#include <gtest/gtest.h>

#include "platform/graphics/picture_testing.h"

namespace {

// The height is the number of greys divided by width, so the list must fill whole rows: six greys
// at width 2 make three rows.
TwwBitmap Greys(int width, std::vector<int> greys) {
  TBitmap plain(width, static_cast<int>(greys.size()) / width);
  for (int i = 0; const int grey : greys) plain.SetPixel(i % width, i / width, RGB(grey, grey, grey)), ++i;
  TwwBitmap bitmap;
  bitmap.Assign(plain);
  return bitmap;
}

std::vector<int> GreysOf(const TBitmap& bitmap) {
  std::vector<int> greys;
  // The lowest byte is enough for a grey, whose three channels are equal.
  for (int y = 0; y < bitmap.Height(); ++y)
    for (int x = 0; x < bitmap.Width(); ++x) greys.push_back(static_cast<int>(bitmap.Pixel(x, y) & 255));
  return greys;
}

TEST(GridBitmap, IsTintedButForItsTransparentColour) {
  TwwBitmap bitmap = Greys(3, {200, 100, 7});
  bitmap.TransparentColor = RGB(7, 7, 7);
  // The shifts are -1, -128 and -64: 200 becomes 199, 72 and 136, while the green of 100 would be
  // -28 and stops at 0.
  bitmap.BlendColor(255, 0, 128);
  EXPECT_EQ(bitmap.Pixel(0, 0), RGB(199, 72, 136));
  EXPECT_EQ(bitmap.Pixel(1, 0), RGB(99, 0, 36));
  EXPECT_EQ(bitmap.Pixel(2, 0), RGB(7, 7, 7));
}

TEST(GridBitmap, PixelNumbersHaveRedHighest) {
  TwwBitmap bitmap = Greys(2, {0, 7});
  // The new colour comes first, the one it replaces second.
  bitmap.ReplaceColor(0xFF0000, 0x070707);
  EXPECT_EQ(bitmap.Pixel(1, 0), clRed);
  EXPECT_EQ(ColorToPixel(clRed), 0xFF0000U);
  bitmap.MaskColor(0xFF0000);
  // The mask is black where the colour was found and white elsewhere.
  EXPECT_EQ(GreysOf(bitmap.Bitmap()), (std::vector{255, 0}));
}

TEST(GridBitmap, APlainBitmapGetsItsFormatAndItsTransparentColour) {
  TBitmap plain(2, 1, pf4bit), back;
  plain.SetPixel(1, 0, clRed);
  TwwBitmap bitmap;
  bitmap.Assign(plain);
  bitmap.Transparent = true;
  bitmap.TransparentColor = clRed;
  back.Assign(bitmap);
  EXPECT_EQ(back.PixelFormat(), pf4bit);
  EXPECT_EQ(back.Pixel(1, 0), clRed);
  EXPECT_EQ(back.Opacity(1, 0), 0);
  bitmap.LoadFromGraphic(back);
  // The pixel that was transparent red in back arrives as white.
  EXPECT_EQ(bitmap.Pixel(1, 0), clWhite);
}

TEST(GridBitmap, PutsItsImageAway) {
  TwwBitmap bitmap;
  bitmap.SaveImage();
  bitmap.LoadFromAssigned(Greys(2, {1, 2}));
  bitmap.RestoreImage();
  EXPECT_EQ(bitmap.Width(), 2) << "there was nothing to put away";
  // Saving moves the picture out instead of copying it, so the bitmap is empty until the restore.
  bitmap.SaveImage();
  EXPECT_TRUE(bitmap.Empty() && bitmap.HasSavedImage());
  bitmap.RestoreImage();
  EXPECT_EQ(GreysOf(bitmap.Bitmap()), (std::vector{1, 2}));
  EXPECT_FALSE(bitmap.HasSavedImage());
}

TEST(GridBitmap, EmbossesAndWavesUpToItsEdges) {
  TwwBitmap bitmap = Greys(2, {0, 100, 201, 255});
  bitmap.Emboss();
  // Here each level is halved and rounded down: 201 gives 100.
  EXPECT_EQ(GreysOf(bitmap.Bitmap()), (std::vector{0, 50, 100, 127}));
  bitmap = Greys(3, {1, 2, 3});
  bitmap.Wave(true, 5, 1, 1);
  EXPECT_EQ(GreysOf(bitmap.Bitmap()), (std::vector{1, 2, 3})) << "one row has nowhere to go";
  bitmap = Greys(2, {1, 2, 3, 4, 5, 6});
  bitmap.Wave(false, 1, 1000, 1);
  // The second column moves up by one row; without wrapping, the place left free at the bottom
  // turns white.
  EXPECT_EQ(GreysOf(bitmap.Bitmap()), (std::vector{1, 4, 3, 6, 5, 255}));
  bitmap.Sharpen(0);
  EXPECT_EQ(GreysOf(bitmap.Bitmap()), (std::vector{1, 4, 3, 6, 5, 255}));
}

TEST(GridBitmap, LeavesOutTheSameColourAtAnySize) {
  TwwBitmap bitmap = Greys(2, {0, 100});
  bitmap.Transparent = true;
  bitmap.TransparentColor = RGB(100, 100, 100);
  // Size 1 draws pixel for pixel, size 2 stretches; in both the transparent grey must leave the
  // paper white.
  for (const int size : {1, 2}) {
    TBitmap paper(2 * size, size);
    bitmap.Draw(*paper.Canvas(), {0, 0, 2 * size, size});
    EXPECT_EQ(paper.Pixel(0, 0), clBlack);
    EXPECT_EQ(paper.Pixel(2 * size - 1, size - 1), clWhite);
  }
}

TEST(GridBitmap, StretchesSmoothlyAndTilesInsideItsRectangle) {
  const TwwBitmap bitmap = Greys(2, {0, 100, 200, 255});
  TBitmap paper(4, 4);
  bitmap.SmoothStretchDraw(*paper.Canvas(), {0, 0, 4, 4});
  EXPECT_EQ(GreysOf(paper.Part({0, 0, 4, 1})), (std::vector{0, 25, 50, 75}));
  // Three quarters of the way down, the left edge is 200 * 3/4 = 150 and heads for 100 + 155 * 3/4
  // = 216 in four steps, with fractions cut off.
  EXPECT_EQ(GreysOf(paper.Part({0, 3, 4, 4})), (std::vector{150, 166, 183, 199}));
  paper = TBitmap(5, 2);
  bitmap.TileDraw(*paper.Canvas(), {1, 1, 4, 2});
  // The second tile is cut after one column and both after one row; the paper around the rectangle
  // stays white.
  EXPECT_EQ(GreysOf(paper), (std::vector{255, 255, 255, 255, 255, 255, 0, 100, 0, 255}));
}

}  // namespace
