/*
 * Checks the colour conversions against exact values and over a grid of colours, and the palette
 * writer against a 16 colour bitmap.
 */
#include "controls/chrome/hls_color.h"

#include <gtest/gtest.h>

#include "platform/ui/control.h"

namespace {

TEST(HLSColor, KnownColors) {
  // The last case has more blue than green, so its hue falls below 0 and must wrap to 237.
  const struct {
    TColor Color;
    THLSColor Hls;
  } cases[] = {{clBlack, {160, 0, 0}},   {clWhite, {160, 240, 0}},  {clRed, {0, 120, 240}},
               {clLime, {80, 120, 240}}, {clBlue, {160, 120, 240}}, {RGB(255, 0, 20), {237, 120, 240}}};
  for (const auto& one : cases) EXPECT_EQ(RGBToHLS(one.Color), one.Hls) << std::hex << one.Color;
  EXPECT_EQ(HLSToRGB(0, 120, 240), clRed);
  EXPECT_EQ(HLSToRGB(77, 120, 0), RGB(127, 127, 127)) << "a grey has no hue";
  EXPECT_EQ(HueToRGB(0, 240, 250), HueToRGB(0, 240, 10));
  EXPECT_EQ(HueToRGB(0, 240, -10), HueToRGB(0, 240, 230));
}

// 240 steps are fewer than 256: there and back again is off by that much and no more.
TEST(HLSColor, ThereAndBack) {
  // Steps of 15 hit both 0 and 255: 18 values a channel, 5832 colours.
  for (int red = 0; red < 256; red += 15)
    for (int green = 0; green < 256; green += 15)
      for (int blue = 0; blue < 256; blue += 15) {
        const THLSColor hls = RGBToHLS(RGB(red, green, blue));
        const TColor back = HLSToRGB(hls.Hue, hls.Luminance, hls.Saturation);
        ASSERT_NEAR(back & 255, red, 6) << red << " " << green << " " << blue;
        ASSERT_NEAR(back >> 8 & 255, green, 6) << red << " " << green << " " << blue;
        ASSERT_NEAR(back >> 16 & 255, blue, 6) << red << " " << green << " " << blue;
      }
}

TEST(HLSColor, Palette) {
  TBitmap bitmap(4, 4, pf4bit);
  const TColor colors[] = {clRed, clHighlight, clLime};
  // A 4 bit palette ends at entry 15: clRed and clHighlight fit, clLime is dropped. clHighlight is
  // a system colour and is stored as its RGB value.
  SetDIBColors(bitmap, colors, 14);
  EXPECT_EQ(bitmap.Palette()[14], clRed);
  EXPECT_EQ(bitmap.Palette()[15], ColorToRGB(clHighlight));
  EXPECT_EQ(bitmap.Palette()[0], clBlack);
  TBitmap plain(4, 4);
  EXPECT_THROW(SetDIBColors(plain, colors), EOutOfResources);
}

}  // namespace
