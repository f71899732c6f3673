/*
 * Checks sizes, places and dots of laid-out texts with a measurer that makes every character
 * equally wide, so that the expected numbers can be worked out by hand. Places are read from the
 * picture through the underline of the character behind "&". One test does without the fixture and
 * draws with real fonts, to see on which side the dots end up.
 */
#include "controls/themed/base/wide_text.h"

#include <gtest/gtest.h>

#include "platform/graphics/picture_testing.h"

using namespace themed;

namespace {

// Every character is 10 wide and 16 high.
struct WideText : testing::Test {
  TFixedMeasurer measurer{10, 16};
  WideText() { SetTextMeasurer(&measurer); }
  // The measurer is a member of the fixture, so it is taken out of use before it is destroyed.
  ~WideText() override { SetTextMeasurer(nullptr); }

  // The underline alone tells where a text stands.
  static TRect Underline(std::u16string_view text, TRect rect, unsigned flags, TDrawTextParams* params = nullptr) {
    TBitmap picture(200, 100);
    TElFString own(text);
    // With DT_PREFIXONLY the letters are left out, so all that is not white is the underline; an
    // empty rectangle means that none was drawn.
    ElDrawTextEx(*picture.Canvas(), own, rect, flags | DT_PREFIXONLY, params);
    return RegionOf(picture, clWhite).Bounds();
  }
};

TEST_F(WideText, Measures) {
  // In "abc\td\te" the tabs become 5 and 7 blanks, which makes 17 characters. At a width of 60 the
  // first tab crosses the edge, so the line breaks there and "d" goes below. The last text is
  // longer than the buffer of a line.
  const struct {
    std::u16string Text;
    unsigned Flags;
    int Width;
    TSize Size;
  } cases[] = {{u"", 0, 50, {0, 0}},
               {u"&File", 0, 0, {40, 16}},
               {u"a&&b&", 0, 0, {40, 16}},
               {u"&File", DT_NOPREFIX, 0, {50, 16}},
               {u"abcd efgh", DT_WORDBREAK, 50, {40, 32}},
               {u"abcd efgh", DT_WORDBREAK, 40, {40, 32}},
               {u"ab\nd efgh", DT_WORDBREAK | DT_SINGLELINE, 50, {40, 32}},
               {u"abcdefgh", DT_WORDBREAK, 35, {40, 32}},
               {u"a\r\nb\n\nc\r\n", 0, 0, {10, 64}},
               {u"a\r\nb", DT_SINGLELINE, 0, {40, 16}},
               {u"abc\td\te", DT_EXPANDTABS, 0, {170, 16}},
               {u"abc\td", DT_EXPANDTABS | DT_WORDBREAK, 60, {30, 32}},
               {u"a\tb", 0, 0, {30, 16}},
               {std::u16string(9000, 'x'), 0, 0, {90000, 16}}};
  // The difference of the addresses is the number of the failed case.
  for (const auto& one : cases)
    EXPECT_EQ(MeasureText(TFont(), one.Text, one.Flags, one.Width), one.Size) << &one - cases;
}

TEST_F(WideText, Places) {
  const TRect rect{20, 10, 120, 50};
  EXPECT_EQ(Underline(u"a&b", rect, 0), TRect::Of(30, 23, 10, 1));
  // Two characters are 20 wide: (20 + 120 - 20) / 2 = 60. The line begins at 22, and its underline
  // is 13 lower, at 35.
  EXPECT_EQ(Underline(u"&ab", rect, DT_CENTER | DT_VCENTER | DT_SINGLELINE), TRect::Of(60, 35, 10, 1));
  EXPECT_EQ(Underline(u"&ab", rect, DT_RIGHT | DT_BOTTOM | DT_SINGLELINE), TRect::Of(100, 47, 10, 1));
  EXPECT_EQ(Underline(u"&ab", rect, DT_VCENTER).Top, 23);
  // "efgh&ijkl" goes to the second line as a whole, and its mark is found again there, after four
  // characters: 20 + 40 = 60.
  EXPECT_EQ(Underline(u"abcd efgh&ijkl", rect, DT_WORDBREAK), TRect::Of(60, 39, 10, 1));
  EXPECT_EQ(Underline(u"\t&a", rect, DT_EXPANDTABS | DT_TABSTOP | 4 << 8).Left, 60);
  // Three lines need 48 pixels and there are 40, so the third is drawn only without clipping.
  EXPECT_TRUE(Underline(u"a\nb\n&c", rect, 0).Empty());
  EXPECT_FALSE(Underline(u"a\nb\n&c", rect, DT_NOCLIP).Empty());
  EXPECT_TRUE(Underline(u"&a", rect, DT_HIDEPREFIX).Empty());
  TDrawTextParams params{.TabLength = 2, .LeftMargin = 1};
  // The margin of one character and a tab of two blanks: 20 + 10 + 20 = 50. The blanks count in
  // LengthDrawn, the "&" does not.
  EXPECT_EQ(Underline(u"\t&a", rect, DT_EXPANDTABS | DT_TABSTOP, &params).Left, 50);
  EXPECT_EQ(params.LengthDrawn, 3);
}

TEST_F(WideText, ALineWithDotsBeginsAtTheLeft) {
  // The line becomes "ab...", 50 wide, which would be centred at 45 and set right at 70.
  for (const unsigned side : {DT_CENTER, DT_RIGHT})
    EXPECT_EQ(Underline(u"&ab cdefghijkl", {20, 0, 120, 20}, side | DT_SINGLELINE | DT_WORD_ELLIPSIS).Left, 20);
}

TEST_F(WideText, ReadFromTheRightTheLastSignsStandFirst) {
  const TRect rect{0, 0, 200, 20};
  EXPECT_EQ(Underline(u"&Open...", rect, 0).Left, 0);
  // The three dots stand at the left and take 30 pixels, then comes "Open". The first dot is the
  // one next to the word, hence 20 below.
  EXPECT_EQ(Underline(u"&Open...", rect, DT_RTLREADING).Left, 30);
  EXPECT_EQ(Underline(u"Open&...", rect, DT_RTLREADING).Left, 20);
  EXPECT_GT(Underline(u"&\u05D0\u05D1", rect, 0).Left, Underline(u"\u05D0&\u05D1", rect, 0).Left) << "Hebrew always is";
}

// The character is two units, and the first alone is already too wide. Broken there, it would make
// two lines, 32 high.
TEST_F(WideText, NoCharacterIsCutInHalf) { EXPECT_EQ(MeasureText(TFont(), u"\U0001F40E", DT_WORDBREAK, 5).Height, 16); }

TEST(WideTextWithRealFonts, SignsAreDrawnWhereTheyAreRead) {
  const auto drawn = [](std::u16string_view text, unsigned flags) {
    TBitmap picture(120, 20);
    TRect rect{2, 0, 120, 20};
    ElDrawText(*picture.Canvas(), text, rect, flags);
    return picture;
  };
  const auto heavier_at_the_right = [](const TBitmap& picture) {
    const TRect all = RegionOf(picture, clWhite).Bounds();
    // Two halves of equal size; with an odd width the middle column is in neither, so the counts
    // can be compared. The heavier half has fewer white pixels.
    const int half = all.Width() / 2;
    return CountPixels(picture, {all.Right - half, 0, all.Right, 20}, clWhite, 40) <
           CountPixels(picture, {all.Left, 0, all.Left + half, 20}, clWhite, 40);
  };
  EXPECT_FALSE(heavier_at_the_right(drawn(u"MM......", 0)));
  EXPECT_TRUE(heavier_at_the_right(drawn(u"MM......", DT_RTLREADING)));
}

TEST_F(WideText, Dots) {
  const struct {
    TElFString Text;
    unsigned Flags;
    int Width;
    TElFString Shown;
  } cases[] = {{u"abcdef", DT_SINGLELINE | DT_END_ELLIPSIS, 40, u"a..."},
               {u"abcdef", DT_SINGLELINE | DT_END_ELLIPSIS, 5, u"..."},
               {u"abcd", DT_SINGLELINE | DT_END_ELLIPSIS, 40, u"abcd"},
               {u"ab cdefghij", DT_SINGLELINE | DT_WORD_ELLIPSIS, 80, u"ab..."},
               {u"/home/rider/a.txt", DT_SINGLELINE | DT_PATH_ELLIPSIS, 120, u"/ho.../a.txt"},
               {u"abcdef\nghijkl", DT_END_ELLIPSIS, 50, u"abcdef\ngh..."},
               {u"abcdef\nghijkl", DT_WORD_ELLIPSIS, 50, u"ab...\ngh..."}};
  TBitmap paper(1, 1);
  // A copy, since drawing with DT_MODIFYSTRING changes the text.
  for (auto one : cases) {
    TRect rect{0, 0, one.Width, 100};
    // Both lines fit into the height, so the second is the last. With end dots the first stays
    // whole although it is too wide, and the line end survives in either case.
    ElDrawTextEx(*paper.Canvas(), one.Text, rect, one.Flags | DT_MODIFYSTRING, nullptr);
    EXPECT_EQ(one.Text, one.Shown);
  }
}

TEST_F(WideText, IsClippedAndCastsItsShadow) {
  TBitmap picture(100, 30);
  const auto draw = [&](unsigned flags, TElTextDrawType type) {
    const auto canvas = picture.Canvas();
    canvas->Font.SetColor(clRed);
    DrawTextEffect(*canvas, {0, 0, 25, 20}, u"&MMMMMM", type, flags);
    EXPECT_EQ(canvas->Font.Color(), clRed);
  };
  draw(0, tdtNormal);
  // The rectangle ends at 25, and the clip lets one more column through.
  EXPECT_EQ(RegionOf(picture, clWhite).Bounds().Right, 26);
  draw(DT_NOCLIP | DT_PREFIXONLY, tdtShadowed);
  EXPECT_EQ(picture.Pixel(5, 13), clRed);
  // The underline is at y 13 and x 0 to 10, its shadow 2 further each way. The text is drawn last
  // and the font gets its red back.
  EXPECT_EQ(picture.Pixel(7, 15), ColorToRGB(clBtnShadow));
}

}  // namespace
