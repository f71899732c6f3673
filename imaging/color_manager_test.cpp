/*
 * Checks TColorManager from outside: the tests set up the input and output sides, convert a short
 * row or a colour table, and compare the outcome with values worked out by hand. Convert takes its
 * target by value and returns it, so a test sees what was written and also what was left alone.
 */
#include "imaging/color_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::ElementsAre;
using TBytes = std::vector<std::uint8_t>;

TBytes Convert(TColorManager& manager, const TBytes& row, int count, TBytes target, std::uint8_t mask = 0xFF) {
  manager.ConvertPixels(TColorManager::TPlane(row), target, count, mask);
  return target;
}

TEST(ColorManager, ColorsInTheirOrderAndDepth) {
  struct TCase {
    TPixelScheme From;
    int InBits;
    TPixelScheme To;
    int OutBits;
    TBytes Row, Result;
  };
  // The 9s in a result are bytes that must stay as they were: those after the second pixel, and
  // alpha where the input has none. The 16-bit row has its low bytes first, so 0x8000 becomes
  // 32768 / 257 = 127. The 4-bit samples 15 and 1 come out 17 times as large. In the 1-bit case
  // the target begins as 0000 1001, and pixel 1 sets bit 6, which makes 0x49.
  const TCase cases[] = {
      {psRGB, 8, psBGR, 8, {1, 2, 3, 4, 5, 6}, {3, 2, 1, 6, 5, 4, 9, 9}},
      {psRGBA, 8, psBGR, 8, {1, 2, 3, 9, 4, 5, 6, 9}, {3, 2, 1, 6, 5, 4, 9, 9}},
      {psRGB, 8, psRGBA, 8, {1, 2, 3, 4, 5, 6}, {1, 2, 3, 9, 4, 5, 6, 9}},
      {psBGRA, 8, psRGBA, 8, {1, 2, 3, 4, 5, 6, 7, 8}, {3, 2, 1, 4, 7, 6, 5, 8}},
      {psRGB, 16, psRGB, 8, {0xFF, 0xFF, 0x00, 0x80, 0x00, 0x01, 0, 0, 0, 0, 0, 0}, {255, 127, 0, 0, 0, 0, 9, 9}},
      {psGreyAlpha, 8, psIndexed, 8, {10, 99, 20, 99}, {10, 20, 9, 9, 9, 9, 9, 9}},
      {psIndexed, 4, psIndexed, 8, {0xF1}, {255, 17, 9, 9, 9, 9, 9, 9}},
      {psIndexed, 8, psIndexed, 1, {0, 255}, {0x49, 9, 9, 9, 9, 9, 9, 9}},  // the other bits stay
  };
  for (const TCase& one : cases) {
    TColorManager manager;
    manager.SetInputScheme(one.From);
    manager.SetOutputScheme(one.To);
    manager.SetInputBitsPerSample(one.InBits);
    manager.SetOutputBitsPerSample(one.OutBits);
    EXPECT_EQ(Convert(manager, one.Row, 2, TBytes(8, 9)), one.Result) << one.From << " to " << one.To;
  }
}

TEST(ColorManager, PlanesMasksAndHighBytesFirst) {
  TColorManager manager;
  const TBytes red{1, 2}, green{3, 4}, blue{5, 6};
  const TColorManager::TPlane planes[] = {red, green, blue};
  TBytes target(12, 9);
  // 0x55 lets target pixels 1 and 3 through. The count is of target pixels, and the source moves
  // on only where one is written, so source pixel 0 lands in target pixel 1.
  manager.ConvertPixels(planes, target, 4, 0x55);
  EXPECT_THAT(target, ElementsAre(9, 9, 9, 5, 3, 1, 9, 9, 9, 6, 4, 2));
  manager.ConvertPixels({planes, 2}, target, 4);
  EXPECT_EQ(target[0], 9) << "a plane is missing";

  manager.SetInputBitsPerSample(16);
  manager.InputOptions += TPixelOptions{poSwapBytes};
  EXPECT_THAT(Convert(manager, {0x80, 0, 0xFF, 0xFF, 0, 0xFF}, 1, TBytes(3)), ElementsAre(0, 255, 127));
}

TEST(ColorManager, StaysInsideItsRows) {
  for (TPixelScheme scheme : {psRGB, psGreyAlpha, psIndexed})
    for (int bits : {1, 2, 8, 16}) {
      TColorManager manager;
      manager.SetInputScheme(scheme);
      manager.SetOutputScheme(scheme == psRGB ? psBGR : psIndexed);
      manager.SetInputBitsPerSample(bits);
      // Nothing is compared here. The count is larger than these rows can hold and the vectors
      // have exact sizes, so that a sanitizer can report a step outside; 0xFE also makes the
      // source fall behind the target.
      for (std::size_t in : {0, 1, 5, 40})
        for (std::size_t out : {0, 1, 5, 40}) Convert(manager, TBytes(in, 1), 1000, TBytes(out), 0xFE);
    }
}

TEST(ColorManager, RefusesWhatItCannotDo) {
  TColorManager manager;
  EXPECT_THROW(manager.SetInputBitsPerSample(3), EColorConversionError);
  EXPECT_THROW(manager.SetOutputSamplesPerPixel(2), EColorConversionError);
  EXPECT_EQ(manager.InputBitsPerSample(), 8);
  manager.SetInputSamplesPerPixel(1);
  EXPECT_EQ(manager.InputScheme(), psIndexed);
  EXPECT_THROW(Convert(manager, {1}, 1, TBytes(3)), EColorConversionError);
  manager.SetInputScheme(psCMYK);
  manager.SetOutputScheme(psCMYK);
  // The second call must fail like the first: a set-up that raised may not count as done.
  for (int i = 0; i < 2; ++i) EXPECT_THROW(Convert(manager, {1}, 1, TBytes(3)), EColorConversionError);
  manager.SetInputScheme(psGrey);
  manager.SetOutputScheme(psIndexed);
  EXPECT_THROW(Convert(manager, {1}, 1, TBytes(3)), EColorConversionError);
}

TEST(ColorManager, Gamma) {
  TColorManager manager;
  manager.OutputOptions += TPixelOptions{poGamma};
  // 255 * (64 / 255) ^ (1 / 2.2) is 136, and 1 becomes 21 in the same way; blue comes first.
  EXPECT_THAT(Convert(manager, {0, 1, 64, 128, 255, 0}, 2, TBytes(6)), ElementsAre(136, 21, 0, 0, 255, 186));
  // The -1 is replaced by 1.0, and with both gammas at 1 samples keep their values.
  manager.DefineGamma(-1, 1);
  EXPECT_THAT(Convert(manager, {0, 1, 64}, 1, TBytes(3)), ElementsAre(64, 1, 0));
}

TEST(ColorManager, Palettes) {
  TColorManager manager;
  const TBytes colors{1, 2, 3, 4, 5, 6};
  const TColorManager::TPlane plane(colors);
  const auto palette = [&](int count, bool bgr) {
    return manager.MakePalette({&plane, 1}, TColorManager::pfTriples8, count, bgr);
  };
  EXPECT_THAT(palette(2, false), ElementsAre(RGB(1, 2, 3), RGB(4, 5, 6)));
  // The data hold two triples, so the third entry is black.
  EXPECT_THAT(palette(3, true), ElementsAre(RGB(3, 2, 1), RGB(6, 5, 4), clBlack));
  EXPECT_EQ(palette(1000, true).size(), 256U);
  manager.SetInputBitsPerSample(1);
  manager.SetOutputBitsPerSample(4);
  const auto spread = palette(2, false);
  ASSERT_EQ(spread.size(), 16U);
  // Two colours spread over 16 entries: 14 * 1 / 15 is cut to 0, and only 15 reaches colour 1.
  EXPECT_EQ(spread[14], RGB(1, 2, 3));
  EXPECT_EQ(spread[15], RGB(4, 5, 6));

  manager.SetOutputSamplesPerPixel(1);
  EXPECT_EQ(manager.MakeGreyPalette(false)[3], RGB(51, 51, 51));
  EXPECT_EQ(manager.OutputPixelFormat(), pf4bit);
  manager.SetOutputBitsPerSample(1);
  EXPECT_THAT(manager.MakeGreyPalette(true), ElementsAre(clWhite, clBlack));
}

}  // namespace
