/*
 * Tests the effects, formats, drawing and notifications of the bitmap on pictures of a few pixels,
 * whose results can be worked out by hand. The helpers at the top build a picture from colours or
 * grey levels and read it back as one list, so a whole picture is compared at once. Where an
 * effect has no simple result, the test only runs it.
 */
#include "controls/graphic/base/effect_bitmap.h"

#include <gtest/gtest.h>

#include <cmath>

#include "controls/graphic/base/drawing.h"
#include "platform/ui/testing.h"

namespace {

// Fills the rows from the top left. The number of colours must be a multiple of the width, as the
// height is their quotient.
TfcBitmap Of(int width, std::initializer_list<TColor> colors) {
  TBitmap bitmap(width, static_cast<int>(colors.size()) / width, pf24bit);
  int at = 0;
  for (TColor color : colors) bitmap.SetPixel(at % width, at / width, color), ++at;
  TfcBitmap result;
  result.Assign(bitmap);
  return result;
}

// Row by row from the top, the same order in which Of and OfGreys fill a picture.
std::vector<TColor> Colors(const TfcBitmap& bitmap) {
  std::vector<TColor> colors;
  for (int y = 0; y < bitmap.Height(); ++y)
    for (int x = 0; x < bitmap.Width(); ++x) colors.push_back(bitmap.Pixel(x, y));
  return colors;
}

std::vector<TColor> Greys(std::initializer_list<int> levels) {
  std::vector<TColor> colors;
  for (int level : levels) colors.push_back(RGB(level, level, level));
  return colors;
}

// Writes straight into the rows, three bytes to a pixel; as the three are equal, their order does
// not matter.
TfcBitmap OfGreys(int width, std::initializer_list<int> levels) {
  TfcBitmap bitmap;
  bitmap.SetSize(width, static_cast<int>(levels.size()) / width);
  int at = 0;
  for (int level : levels) {
    std::fill_n(&bitmap.Row(at / width)[static_cast<std::size_t>(at % width * 3)], 3, static_cast<std::uint8_t>(level));
    ++at;
  }
  return bitmap;
}

const TColor One = RGB(10, 100, 200), Two = RGB(250, 126, 127);

TEST(EffectBitmap, ChangesColors) {
  using TEffect = void (*)(TfcBitmap&);
  // By hand for One: lightness 128 goes half the way to 255, so 10 + 245 / 2 = 132, and -128 half
  // the way to 0. Contrast 128 adds half the distance from 127, so 200 becomes 236, while 10 would
  // fall below 0 and is held there. Grey adds up the thirds, each cut to a whole number: 3 + 33 +
  // 66 = 102. Colorize shifts each part by its argument less 192, here by 1, -100 and 0.
  const struct {
    const char* Name;
    TEffect Effect;
    std::vector<TColor> Result;
  } cases[] = {
      {"lightness 0", [](TfcBitmap& b) { b.Lightness(0); }, {One, Two}},
      {"lighter", [](TfcBitmap& b) { b.Lightness(128); }, {RGB(132, 177, 227), RGB(252, 190, 191)}},
      {"darker", [](TfcBitmap& b) { b.Lightness(-128); }, {RGB(5, 50, 100), RGB(125, 63, 64)}},
      {"contrast 0", [](TfcBitmap& b) { b.Contrast(0); }, {One, Two}},
      {"contrast", [](TfcBitmap& b) { b.Contrast(128); }, {RGB(0, 86, 236), RGB(255, 125, 127)}},
      {"saturation 256", [](TfcBitmap& b) { b.Saturation(256); }, {One, Two}},
      {"saturation 0", [](TfcBitmap& b) { b.Saturation(0); }, {RGB(102, 102, 102), RGB(167, 167, 167)}},
      {"grey", [](TfcBitmap& b) { b.GrayScale(); }, {RGB(102, 102, 102), RGB(167, 167, 167)}},
      {"inverted", [](TfcBitmap& b) { b.Invert(); }, {RGB(245, 155, 55), RGB(5, 129, 128)}},
      {"added", [](TfcBitmap& b) { b.AddColor(1, -200, 100); }, {RGB(11, 0, 255), RGB(251, 0, 227)}},
      {"colorized", [](TfcBitmap& b) { b.Colorize(193, 92, 192); }, {RGB(11, 0, 200), RGB(251, 26, 127)}},
      {"colorized in part",
       [](TfcBitmap& b) { b.TransparentColor = One, b.Colorize(193, 92, 192); },
       {One, RGB(251, 26, 127)}},
      {"mask", [](TfcBitmap& b) { b.MakeMask(Two); }, {clWhite, clBlack}},
      {"replaced", [](TfcBitmap& b) { b.ReplaceColor(clRed, Two); }, {One, clRed}},
  };
  for (const auto& [name, effect, result] : cases) {
    TfcBitmap bitmap = Of(2, {One, Two});
    effect(bitmap);
    EXPECT_EQ(Colors(bitmap), result) << name;
    // The effects must also cope with a picture that has no pixels.
    TfcBitmap empty;
    effect(empty);
  }
}

TEST(EffectBitmap, MixesNeighbours) {
  TfcBitmap bitmap = OfGreys(3, {0, 40, 80, 120, 160, 200, 240, 0, 40});
  bitmap.BlurPass(1);
  // The first is the mean of (1,1), (1,0), (0,1) and itself; each later one sees the new ones before it.
  EXPECT_EQ(bitmap.Pixel(0, 0), RGB(80, 80, 80));
  // Its diagonal neighbours, held inside the picture, are 80 (already new), 80, 120 and 200: 480 /
  // 4 = 120. With the old 0 it would be 100.
  EXPECT_EQ(bitmap.Pixel(1, 0), RGB(120, 120, 120));

  bitmap = OfGreys(3, {100, 100, 100, 100, 120, 100, 100, 100, 100});
  bitmap.Sharpen(1);
  // The bright middle lifts the surroundings of this corner above its own 100, so sharpening makes
  // it darker.
  EXPECT_EQ(bitmap.Pixel(0, 0), RGB(97, 97, 97));
  bitmap = OfGreys(2, {10, 20, 30, 40, 50, 60});
  bitmap.Emboss();
  // Each level is averaged with the inverse of the one to its lower right, held inside the
  // picture: (10 + 255 - 40) / 2 = 112 for the first, and (60 + 255 - 60) / 2 = 127 for the last,
  // which is its own neighbour.
  EXPECT_EQ(Colors(bitmap), Greys({112, 117, 112, 117, 122, 127}));
  for (int size : {1, 2}) {  // too small for neighbours
    bitmap.SetSize(size, 1);
    bitmap.Emboss();
    bitmap.GaussianBlur(3);
    bitmap.Sharpen(2);
    bitmap.Sponge(5);
  }
  bitmap = OfGreys(2, {1, 2, 3, 4});
  bitmap.Sponge(0);
  EXPECT_EQ(Colors(bitmap), Greys({1, 2, 3, 4}));
}

TEST(EffectBitmap, MovesPixels) {
  TfcBitmap bitmap = OfGreys(3, {1, 2, 3, 4, 5, 6, 7, 8, 9});
  const auto before = Colors(bitmap);
  bitmap.Flip(true);
  EXPECT_EQ(Colors(bitmap), Greys({3, 2, 1, 6, 5, 4, 9, 8, 7}));
  bitmap.Flip(true);
  bitmap.Flip(false);
  EXPECT_EQ(Colors(bitmap), Greys({7, 8, 9, 4, 5, 6, 1, 2, 3}));
  bitmap.Flip(false);
  // An angle of 0 and a wave whose first number is 0 change nothing, and the flips before them
  // cancel out.
  bitmap.Rotate({-1, -1}, 0);
  bitmap.Wave(0, 5, 3, true);
  EXPECT_EQ(Colors(bitmap), before);
  // Half a turn around the point where the first and the middle pixel touch brings the level 1 of
  // the first into the middle.
  bitmap.Rotate({-1, -1}, 180);
  EXPECT_EQ(bitmap.Pixel(1, 1), RGB(1, 1, 1)) << "around the corner of the middle pixel";
  bitmap = OfGreys(3, {1, 2, 3, 4, 5, 6, 7, 8, 9});
  // acos(-1) is pi, so the sine of y / (2 / pi) is 0, 1 and 0 for the three rows and only the
  // second one moves. Without wrapping, the place that falls free is white.
  bitmap.Wave(1e9, 2 / std::acos(-1), 1, false);  // the second row one to the left
  EXPECT_EQ(Colors(bitmap), Greys({1, 2, 3, 5, 6, 255, 7, 8, 9}));
  bitmap = OfGreys(3, {1, 2, 3, 4, 5, 6, 7, 8, 9});
  for (bool wrap : {false, true}) bitmap.Wave(1, 2, 50, wrap);
}

TEST(EffectBitmap, BlendsAnotherIn) {
  for (auto [under, over] : {std::pair(clBlack, clWhite), std::pair(clWhite, clBlack)}) {
    TfcBitmap bitmap = Of(2, {under, under});
    // A weight of 128 out of 256 is half: 127.5 is cut to 127, whichever of the two colours lies
    // below.
    bitmap.AlphaBlend(Of(2, {over, over}), 128, false);
    EXPECT_EQ(Colors(bitmap), Greys({127, 127}));
  }
  TfcBitmap bitmap = Of(2, {clRed, clRed}), blend = Of(2, {clLime, clBlue});
  // The lime pixel at the left of the blend now counts as transparent, so only the blue one
  // replaces the red below it, at full weight.
  blend.Transparent = true;
  bitmap.AlphaBlend(blend, 256, false);
  EXPECT_EQ(Colors(bitmap), (std::vector<TColor>{clRed, clBlue}));
  EXPECT_THROW(bitmap.AlphaBlend(Of(1, {clRed}), 1, false), EInvalidOperation);
  // With true at the end another size is accepted; at weight 0 nothing of it shows.
  bitmap.AlphaBlend(Of(1, {clRed}), 0, true);
  EXPECT_EQ(Colors(bitmap), (std::vector<TColor>{clRed, clBlue}));
}

TEST(EffectBitmap, ComesAndGoesInItsFormat) {
  TBitmap source(5, 2, pf4bit);
  const TColor palette[] = {clRed, clLime, Two};
  source.SetPalette(palette);
  source.SetPixel(4, 1, Two);
  TfcBitmap bitmap;
  int changes = 0;
  bitmap.OnChange = [&](TObject*) { ++changes; };
  bitmap.Assign(source);
  EXPECT_GT(changes, 0);
  // Five pixels of three bytes are 15, filled up to a multiple of four.
  EXPECT_EQ(bitmap.Row(0).size(), 16U);
  EXPECT_EQ(bitmap.Pixel(4, 1), Two);
  TBitmap back;
  bitmap.SaveToBitmap(back);
  // Though it works with three bytes a pixel, the bitmap remembers the format and palette it came
  // with.
  EXPECT_EQ(back.PixelFormat(), pf4bit);
  EXPECT_EQ(back.Palette()[2], Two);
  EXPECT_EQ(Differences(source, back), 0);

  const TColor other = RGB(1, 2, 3);  // an effect makes colours that the palette lacks
  bitmap.Canvas()->FillRect({0, 0, 1, 1}, other);
  bitmap.SaveToBitmap(back);
  EXPECT_EQ(back.Pixel(0, 0), other);
  bitmap.Assign(source);

  TMemoryStream stream;
  bitmap.SaveToStream(stream);
  stream.SetPosition(0);
  TfcBitmap read;
  read.LoadFromStream(stream);
  EXPECT_EQ(Colors(read), Colors(bitmap));
  read.Resize(10, 4);
  // Twice as wide and high, so the last pixel comes from (4, 1).
  EXPECT_EQ(read.Pixel(9, 3), Two);
  read.Assign(TBitmap());
  EXPECT_TRUE(read.Empty());
  EXPECT_THROW(read.Assign(TFont()), EConvertError);
}

TEST(EffectBitmap, Draws) {
  TfcBitmap bitmap = Of(2, {clLime, clRed, clLime, clRed});
  // The bitmap is captured by reference, so each call draws it with the settings of that moment,
  // on new white paper.
  const auto drawn = [&](const TRect& target) {
    TBitmap result(8, 8);
    result.Canvas()->StretchDraw(target, bitmap);
    return result;
  };
  EXPECT_EQ(CountPixels(drawn({0, 0, 8, 8}), clRed), 32);
  bitmap.Transparent = true;
  // The target has four pixels; the two lime ones are left out and two red ones remain: 64 - 2 =
  // 62.
  EXPECT_EQ(CountPixels(drawn({1, 1, 3, 3}), clWhite), 62);
  EXPECT_EQ(CountPixels(drawn({0, 0, 8, 4}), clWhite), 48);
  bitmap.TransparentColor = clRed;
  EXPECT_EQ(CountPixels(drawn({1, 1, 3, 3}), clLime), 2);
  bitmap.Transparent = false;
  bitmap.SmoothStretching = true;
  // Where lime and red meet the colours are mixed, so fewer pixels stay purely red.
  EXPECT_LT(CountPixels(drawn({0, 0, 8, 8}), clRed), 32);
  TBitmap tiled(8, 8);
  bitmap.TileDraw(*tiled.Canvas(), {0, 0, 8, 8});
  EXPECT_EQ(CountPixels(tiled, clRed), 32);

  bitmap = Of(1, {clRed});  // one pixel has no neighbours to mix with
  bitmap.SmoothStretching = true;
  EXPECT_EQ(CountPixels(drawn({0, 0, 8, 8}), clRed), 64);
  bitmap.Clear();
  EXPECT_EQ(CountPixels(drawn({0, 0, 8, 8}), clWhite), 64);
}

TEST(EffectBitmap, IsPutAwayAndTellsOfChanges) {
  // Declared before the bitmap, so that it outlives the one that calls it.
  struct TWatcher : TfcBitmapNotifier {
    int Changes = 0;
    void Change(TEffectBitmap& bitmap) override {
      if (++Changes == 4) bitmap.RemoveNotifier(*this);
    }
  } watcher;
  TfcBitmap bitmap;
  const std::uint8_t rows[] = {0, 0,   255, 255, 0, 0, 0, 0,  // red, blue, two bytes to fill up
                               0, 255, 0};                    // lime, and no more
  bitmap.AddNotifier(watcher);
  bitmap.LoadFromBits(rows, {2, 2});
  const TfcBitmap before = bitmap;
  EXPECT_EQ(bitmap.Pixel(0, 0), clRed);
  EXPECT_EQ(bitmap.Pixel(1, 0), clBlue);
  EXPECT_EQ(bitmap.Pixel(0, 1), clLime);
  // The data ends before this pixel, which is white.
  EXPECT_EQ(bitmap.Pixel(1, 1), clWhite);
  bitmap.SaveData();
  EXPECT_TRUE(bitmap.Empty());
  bitmap.RestoreData();
  EXPECT_EQ(bitmap.Pixel(1, 0), clBlue);
  bitmap.RestoreData();  // there is no more
  EXPECT_EQ(watcher.Changes, 3);
  // This brings the count to four, and the watcher leaves the list in the middle of being told.
  // The second Invert is therefore not counted, but it restores the colours.
  bitmap.Invert();
  bitmap.Invert();
  EXPECT_EQ(watcher.Changes, 4);
  EXPECT_EQ(bitmap.Pixel(0, 1), before.Pixel(0, 1));
}

TEST(EffectBitmap, ItsMaskIsWhiteWhereThePictureShows) {
  const TfcBitmap bitmap = Of(3, {clLime, clRed, clRed});
  EXPECT_EQ(bitmap.GetMask().Pixel(0, 0), clBlack);
  TBitmap paper(5, 1);
  // The rectangle is two pixels wide: the lime pixel at 1 is masked out, the red one at 2 is drawn
  // and the third is cut off.
  fcDrawMaskedBitmap(*paper.Canvas(), {1, 0, 3, 1}, bitmap.Bitmap(), bitmap.GetMask());
  EXPECT_EQ(CountPixels(paper, clWhite), 4);
  EXPECT_EQ(paper.Pixel(2, 0), clRed);
}

}  // namespace
