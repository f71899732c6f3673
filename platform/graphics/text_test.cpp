// Drawing text, with the same measures on every machine, and edges exact to the pixel.
#include <gtest/gtest.h>

#include "platform/graphics/picture_testing.h"
#include "platform/graphics/text.h"

namespace {

struct Text : testing::Test {
  TFixedMeasurer measurer{10, 20};  // every character 10 x 20
  TFont font;
  TBitmap bitmap{200, 100};
  void SetUp() override { SetTextMeasurer(&measurer); }
  void TearDown() override { SetTextMeasurer(nullptr); }

  // The rectangle around everything that differs from white.
  TRect Ink() const {
    TRect ink;
    for (int y = 0; y < bitmap.Height(); ++y)
      for (int x = 0; x < bitmap.Width(); ++x)
        if (bitmap.Pixel(x, y) != clWhite) ink = ink + TRect::Of(x, y, 1, 1);
    return ink;
  }
  TRect Draw(const char* text, TRect rect, TTextFlags flags) {
    bitmap = TBitmap(200, 100);
    DrawText(*bitmap.Canvas(), text, rect, flags);
    return Ink();
  }
};

TEST_F(Text, Calc) {
  EXPECT_EQ(CalcText(font, "&File", 0, {}), (TSize{40, 20}));
  EXPECT_EQ(CalcText(font, "&File", 0, {tfNoPrefix}), (TSize{50, 20}));
  EXPECT_EQ(CalcText(font, "A && B", 0, {}), (TSize{50, 20}));
  EXPECT_EQ(CalcText(font, "a\r\nbc", 0, {}), (TSize{20, 40}));
  EXPECT_EQ(CalcText(font, "a\r\nbc", 0, {tfSingleLine}), (TSize{50, 20}));
  EXPECT_EQ(CalcText(font, "Walk Trot", 50, {tfWordBreak}), (TSize{40, 40})) << "the blank ends no line";
  EXPECT_EQ(CalcText(font, "Pleasure", 50, {tfWordBreak}), (TSize{50, 40})) << "a long word is broken";
  EXPECT_EQ(CalcText(font, "a/Data", 50, {tfWordBreak}), (TSize{40, 40})) << "a path where a name ends";
  EXPECT_EQ(CalcText(font, "a\tb", 0, {tfExpandTabs}), (TSize{90, 20}));
}

TEST_F(Text, PlacesAndUnderline) {
  const TRect rect{20, 10, 180, 90};
  const TRect left = Draw("HH", rect, {tfSingleLine, tfVCenter});
  const TRect right = Draw("HH", rect, {tfSingleLine, tfVCenter, tfRight});
  const TRect centre = Draw("HH", rect, {tfSingleLine, tfVCenter, tfCenter});
  EXPECT_EQ(right.Left - left.Left, 140);
  EXPECT_EQ(centre.Left - left.Left, 70);
  EXPECT_EQ(Draw("HH", rect, {tfSingleLine}).Top, left.Top - 30);
  EXPECT_EQ(Draw("HH", rect, {tfSingleLine, tfBottom}).Top, left.Top + 30);

  Draw("H&H", rect, {tfSingleLine});
  const int under = 10 + 15 + 1;  // one below the base line
  EXPECT_NE(bitmap.Pixel(30, under), clWhite);
  EXPECT_NE(bitmap.Pixel(39, under), clWhite);
  EXPECT_EQ(bitmap.Pixel(29, under), clWhite);
  EXPECT_EQ(bitmap.Pixel(40, under), clWhite);
}

TEST_F(Text, EllipsisAndClipping) {
  const TRect cut = Draw("HHHHHHHHHHHH", {20, 10, 75, 30}, {tfSingleLine, tfEndEllipsis});
  EXPECT_LE(cut.Right, 70) << "two letters and three dots";
  Draw("HHHHHHHHHHHH", {20, 10, 75, 30}, {tfSingleLine});
  EXPECT_LE(Ink().Right, 75);
  Draw("HHHHHHHHHHHH", {20, 10, 75, 30}, {tfSingleLine, tfNoClip});
  EXPECT_GT(Ink().Right, 120);
}

TEST_F(Text, AFontHasTheSizeThatItWasGiven) {
  for (int points = 1; points <= 100; ++points) {
    font.SetSize(points);
    EXPECT_EQ(font.Size(), points);
  }
}

TEST_F(Text, EdgesAreExact) {
  auto canvas = bitmap.Canvas();
  canvas->FillRect({10, 10, 20, 15}, clBlack);
  EXPECT_EQ(Ink(), (TRect{10, 10, 20, 15}));
  canvas->FillRect({0, 0, 200, 100}, clWhite);
  canvas->FrameRect({10, 10, 20, 15}, clBlack);
  EXPECT_EQ(Ink(), (TRect{10, 10, 20, 15}));
  EXPECT_EQ(bitmap.Pixel(11, 11), clWhite);
  canvas->FillRect({0, 0, 200, 100}, clWhite);
  canvas->Line(10, 10, 20, 10);  // without its last point
  EXPECT_EQ(Ink(), (TRect{10, 10, 20, 11}));
  canvas->FillRect({0, 0, 200, 100}, clWhite);
  canvas->Line(10, 10, 15, 15);
  EXPECT_EQ(Ink(), (TRect{10, 10, 15, 15}));
  canvas->FillRect({0, 0, 200, 100}, clWhite);
  TCanvas part(*canvas, {50, 50, 60, 60});
  part.FillRect({-5, -5, 100, 3}, clBlack);  // nothing leaves the part
  EXPECT_EQ(Ink(), (TRect{50, 50, 60, 53}));
}

}  // namespace
