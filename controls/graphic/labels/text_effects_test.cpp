/*
 * Paints captions through TfcText into a bitmap and compares them, pixel by pixel, with the same
 * word put down by plain TextOut calls at known places and colours. Other tests ask CalcRect for
 * sizes, count what the owner is told, or scan the bitmap for ink. They share one fixture, which
 * googletest builds anew for each test, so settings carry over only within a test.
 */
#include "controls/graphic/labels/text_effects.h"

#include <gtest/gtest.h>

#include "platform/core/published.h"
#include "platform/ui/testing.h"

namespace {

// The text keeps a reference to the font, and its callbacks point back into the fixture. A change
// of size raises both counters, since SizeChanged calls AdjustBounds and then Invalidate; one of
// looks raises only shown.
struct Effects : testing::Test {
  static constexpr TRect Area{0, 0, 200, 120};
  TFont font;
  bool enabled = true;
  int sized = 0, shown = 0;
  TfcText text{font, {[this] { ++shown; }, [this] { ++sized; }, [this] { return enabled; }}};

  TBitmap Drawn(const std::string& what = "Ace") const {
    TBitmap picture(Area.Width(), Area.Height());
    const auto canvas = picture.Canvas();
    canvas->Font = font;
    text.Draw(*canvas, what, Area);
    return picture;
  }

  struct TCopy {
    int X, Y;
    TColor Color;
  };
  // Paints in list order, so a later copy covers the earlier ones. An expected look is therefore
  // listed from the back to the front, with the ink last.
  TBitmap Copies(const std::vector<TCopy>& copies) const {
    TBitmap picture(Area.Width(), Area.Height());
    const auto canvas = picture.Canvas();
    canvas->Font = font;
    for (const TCopy& copy : copies) {
      canvas->Font.SetColor(copy.Color);
      canvas->TextOut(copy.X, copy.Y, "Ace");
    }
    return picture;
  }
};

// Every look is the same text several times: where, and in which colour.
TEST_F(Effects, AreCopiesOfTheText) {
  const TColor ink = font.Color();
  // For "deep", four copies run from black to red: 255 * 1/4 = 63, then 127, 191 and 255. With the
  // depth at the top left the text itself moves to 4, 4, so that the copies before it stay inside
  // the area. An outline likewise moves the ink to 1, 1.
  const std::vector<std::pair<const char*, std::vector<TCopy>>> cases = {
      {"plain", {{0, 0, ink}}},
      {"deep", {{3, 3, RGB(63, 0, 0)}, {2, 2, RGB(127, 0, 0)}, {1, 1, RGB(191, 0, 0)}, {0, 0, clRed}, {0, 0, ink}}},
      {"deep at the top left",
       {{1, 1, RGB(63, 0, 0)}, {2, 2, RGB(127, 0, 0)}, {3, 3, RGB(191, 0, 0)}, {4, 4, clRed}, {4, 4, ink}}},
      {"outline",
       {{2, 2, clRed},
        {0, 2, clRed},
        {2, 0, clRed},
        {0, 0, clRed},
        {1, 2, clRed},
        {0, 1, clRed},
        {2, 1, clRed},
        {1, 0, clRed},
        {1, 1, ink}}},
      {"raised", {{-1, -1, clLime}, {1, 1, clBlue}, {0, 0, ink}}},
      {"lowered", {{-1, -1, clBlue}, {1, 1, clLime}, {0, 0, ink}}},
      {"lowered without light", {{-1, -1, clBlue}, {0, 0, ink}}},
      {"shadow", {{4, 6, clRed}, {0, 0, ink}}},
      {"disabled", {{1, 1, clWhite}, {0, 0, clBtnShadow}}},
      {"disabled outline",
       {{2, 2, clBtnShadow},
        {0, 2, clBtnShadow},
        {2, 0, clBtnShadow},
        {0, 0, clBtnShadow},
        {1, 2, clBtnShadow},
        {0, 1, clBtnShadow},
        {2, 1, clBtnShadow},
        {1, 0, clBtnShadow},
        {1, 1, clBtnHighlight}}},
  };
  for (const auto& [name, copies] : cases) {
    const std::string_view look = name;
    TfcText plain(font, {[] {}, [] {}, [] { return true; }});
    // Back to the defaults: style and orientation are set below only for the looks that need them,
    // and would otherwise carry over into the next case.
    text.Assign(plain);
    enabled = !look.starts_with("disabled");
    text.SetOutlineColor(clRed);
    text.SetHighlightColor(look.ends_with("without light") ? clNone : clLime);
    text.SetShadeColor(clBlue);
    text.Shadow().SetColor(clRed);
    text.Shadow().SetXOffset(4);
    text.Shadow().SetYOffset(6);
    text.Shadow().SetEnabled(look == "shadow");
    text.ExtrudeEffects().SetNearColor(clRed);
    text.ExtrudeEffects().SetDepth(4);
    text.ExtrudeEffects().SetEnabled(look.starts_with("deep"));
    if (look.ends_with("top left")) text.ExtrudeEffects().SetOrientation(fcTopLeft);
    if (look.ends_with("outline")) text.SetStyle(fclsOutline);
    if (look.starts_with("raised")) text.SetStyle(fclsRaised);
    if (look.starts_with("lowered")) text.SetStyle(fclsLowered);
    EXPECT_EQ(Differences(Drawn(), Copies(copies)), 0) << name;
  }
}

TEST_F(Effects, StandWhereTheAlignmentSays) {
  const int width = TextWidth(font, "Ace"), height = FontMetrics(font).Height;
  for (TAlignment side : {taLeftJustify, taCenter, taRightJustify})
    for (TfcVAlignment edge : {vaTop, vaVCenter, vaBottom}) {
      text.SetAlignment(side);
      text.SetVAlignment(edge);
      const int x = side == taLeftJustify ? 0 : side == taRightJustify ? 200 - width : (200 - width) / 2;
      const int y = edge == vaTop ? 0 : edge == vaBottom ? 120 - height : (120 - height) / 2;
      const TBitmap drawn = Drawn();
      // The middle may be rounded either way: with a height of 13, (120 - 13) / 2 gives 53, and 54
      // passes too. Sideways the place must match exactly.
      EXPECT_TRUE(Differences(drawn, Copies({{x, y, font.Color()}})) == 0 ||
                  Differences(drawn, Copies({{x, y + 1, font.Color()}})) == 0)
          << side << edge;
    }
}

TEST_F(Effects, TakeTheirRoom) {
  const auto size = [&](const std::string& what = "Ace") {
    const TRect rect = text.CalcRect(what, Area, true);
    return TSize{rect.Width(), rect.Height()};
  };
  const TSize plain = size();
  EXPECT_EQ(size(""), (TSize{1, 0}));
  // The default options hold toShowAccel, so the ampersand marks a letter and takes no room.
  EXPECT_EQ(size("&Ace"), plain);
  // The default line spacing of 5 comes once, between the two lines.
  EXPECT_EQ(size("Ace\r\nAce").Height, 2 * plain.Height + 5);
  text.SetStyle(fclsOutline);
  // One pixel of outline on each side makes two in each direction.
  EXPECT_EQ(size(), (TSize{plain.Width + 2, plain.Height + 2}));
  text.SetStyle(fclsDefault);
  text.ExtrudeEffects().SetDepth(4);
  text.ExtrudeEffects().SetEnabled(true);
  EXPECT_EQ(size(), (TSize{plain.Width + 4, plain.Height + 4}));
  text.Shadow().SetEnabled(true);
  EXPECT_EQ(size(), (TSize{plain.Width + 4, plain.Height + 4})) << "a shadow on the side of the depth needs no more";
  text.Shadow().SetEnabled(false);
  text.ExtrudeEffects().SetEnabled(false);
  text.SetRotation(90);
  EXPECT_EQ(size(), (TSize{plain.Height, plain.Width}));
  text.SetRotation(0);
  text.SetWordWrap(true);
  // The area has room for one word and two pixels, so each word gets its own line. The line
  // spacing is not added, as it belongs only to breaks in the text itself.
  EXPECT_EQ(text.CalcRect("Ace Ace Ace", {0, 0, plain.Width + 2, 99}, true).Height(), 3 * plain.Height);
}

TEST_F(Effects, TellOfChanges) {
  text.SetRotation(-90);
  EXPECT_EQ(text.Rotation(), 270);
  text.SetRotation(450);
  EXPECT_EQ(text.Rotation(), 90);
  // A full turn stays 360 and does not become 0.
  text.SetRotation(-360);
  EXPECT_EQ(text.Rotation(), 360);
  // The rotations above were counted too.
  sized = shown = 0;
  text.SetWordWrap(true);
  text.Shadow().SetColor(clRed);
  text.SetAlignment(taCenter);
  EXPECT_EQ(std::pair(sized, shown), std::pair(0, 3));
  text.SetLineSpacing(0);
  text.ExtrudeEffects().SetDepth(2);
  text.ExtrudeEffects().SetDepth(2);
  // Two changes of size add two to both counters; the repeated depth changes nothing and tells
  // nobody.
  EXPECT_EQ(std::pair(sized, shown), std::pair(2, 5));
  EXPECT_THROW(text.Assign(font), EConvertError);
}

TEST_F(Effects, TurnedTextStandsInTheMiddle) {
  text.SetRotation(90);
  // Must have no effect, as turned text ignores the alignment.
  text.SetAlignment(taRightJustify);
  const TBitmap drawn = Drawn("IIIIIIIIII");
  // Starts inside out, so that the first inked pixel sets all four edges. Right and bottom lie one
  // past the last ink.
  TRect ink{200, 120, 0, 0};
  for (int y = 0; y < 120; ++y)
    for (int x = 0; x < 200; ++x)
      if (drawn.Pixel(x, y) != clWhite)
        ink = {std::min(ink.Left, x), std::min(ink.Top, y), std::max(ink.Right, x + 1), std::max(ink.Bottom, y + 1)};
  EXPECT_GT(ink.Height(), 2 * ink.Width());
  EXPECT_NEAR((ink.Left + ink.Right) / 2, 100, 3);
  EXPECT_NEAR((ink.Top + ink.Bottom) / 2, 60, 3);
}

TEST_F(Effects, FullLinesEndTogether) {
  text.SetWordWrap(true);
  text.SetOptions({toFullJustify});
  const int height = FontMetrics(font).Height;
  const TBitmap drawn = Drawn("a bay horse that jumps over all the fences there are in the whole wide world");
  // The rightmost inked column of a line, or -1 for a blank one.
  const auto last_ink = [&](int line) {
    for (int x = 199; x >= 0; --x)
      for (int y = line * height; y < (line + 1) * height; ++y)
        if (drawn.Pixel(x, y) != clWhite) return x;
    return -1;
  };
  EXPECT_NEAR(last_ink(0), last_ink(1), 1);
  // The last line is not stretched, so it ends well before the full ones.
  EXPECT_LT(last_ink(2), last_ink(1) - 5);
  EXPECT_GT(last_ink(2), 0);
  // Nothing is compared here; drawing only has to come to an end.
  Drawn(std::string(500, 'x') + " y");  // a word without room
}

}  // namespace
