/*
 * Checks the painting, sizes and property queries of theme parts by loading tiny colour schemes
 * and comparing the results pixel by pixel. Pictures and expected drawings are written as rows of
 * letters, one letter to a pixel, with a dot for white paper. The fixture registers a few named
 * pictures; Theme then loads a scheme given as text, and Drawn paints one part of it on a fresh
 * bitmap. Each load replaces the manager, so a test finishes with one theme before it asks for the
 * next.
 */
#include "controls/themed/styles/style_part.h"

#include <gtest/gtest.h>

#include "controls/themed/base/settings_store.h"
#include "controls/themed/styles/blitting.h"
#include "controls/themed/styles/style_testing.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/graphics/picture_testing.h"

using namespace themed;

namespace {

using TRows = std::vector<std::string>;

struct StylePart : testing::Test {
  TTestStyle style{""};
  // Owns what was loaded last. Assigning a new manager destroys the one before it.
  std::unique_ptr<TThemeManager> manager;

  StylePart() {
    // Corners, edges and middle are told apart by colour, so a wrong margin or a swapped axis
    // shows in the rows. The magenta corners also serve as the default key colour.
    style.SetPicture("NINE", Sketch({"mrgk", "ybkb", "yrgb", "kgrm"}));
    style.SetPicture("DOT", Sketch({"km"}));
    style.SetPicture("BLUE", Sketch({"b"}));
    TBitmap soft = Sketch({"rb"});
    // The 32-bit format has to be set before the alpha byte is written, because the byte's place
    // below assumes four bytes to a pixel.
    soft.SetPixelFormat(pf32bit), soft.SetHasAlpha(true);
    // Byte 7 is the alpha of the second pixel (1 * 4 + 3), so the blue one becomes fully
    // transparent and the red one stays.
    soft.ScanLine(0)[7] = 0;
    style.SetPicture("SOFT", soft);
  }
  // Lines are separated by "|".
  TTheme& Theme(const char* name, const std::string& scheme) {
    // The text has to be in place before Load, which reads it.
    style.SetText("TAN_INI", ReplaceText(scheme, "|", "\n"));
    manager = style.Load();
    return *manager->GetTheme(ToWide(name));
  }
  static TBitmap Drawn(TTheme& theme, int part, int state, int width, int height) {
    TBitmap paper(width, height);
    theme.DrawThemeBackground(*paper.Canvas(), part, state, {0, 0, width, height}, nullptr);
    return paper;
  }
};

TEST_F(StylePart, APictureIsCutIntoEqualFrames) {
  const TBitmap picture(11, 7);
  TThemeFrames frames;
  TTheme& theme = Theme("Progress", "[Progress]|ImageLayout=vertical|[Across]|ImageCount=9");
  TWindowsXPThemePart upright(&theme, "Progress", nullptr), across(&theme, "Across", nullptr);
  // This part has no ImageLayout in its own section and takes "vertical" from its parent
  // `upright`. Seven rows over 3 frames give 2 rows each, so the third frame is rows 4 and 5 and
  // the last row is left over. The count is the argument, not the ImageCount of the section.
  TWindowsXPThemePart(&theme, "Across", &upright).SplitImageFrames(picture, 3, frames);
  EXPECT_TRUE(frames.Count == 3 && frames[2] == (TRect{0, 4, 11, 6}));
  // The same section without a parent falls back to a horizontal layout: 11 / 3 = 3 columns each,
  // the third frame starting at 6.
  across.SplitImageFrames(picture, 3, frames);
  EXPECT_TRUE(frames.Count == 3 && frames[2] == (TRect{6, 0, 9, 7}));
  // A negative count yields no frames and also clears those of the call before.
  across.SplitImageFrames(picture, -1, frames);
  EXPECT_EQ(frames.Count, 0);
}

TEST(StyleMetrics, NoBrushOutlivesItsScheme) {
  TElIniFile scheme(nullptr);
  TWindowsXPThemeMetrics metrics;
  // Both schemes are loaded into one metrics object. A brush kept from the first would still be
  // red when the second asks for blue.
  for (const auto& [text, color] : {std::pair{"255 0 0", clRed}, {"0 0 255", clBlue}}) {
    scheme.WriteString("SysMetrics", "BtnFace", text);
    metrics.LoadFromIni(scheme);
    EXPECT_EQ(metrics.GetColorBrush(1616).value().Color, color);
  }
  // Freeing the brushes does not drop the colours; the next request makes the brush again in blue.
  metrics.FreeBrushes();
  EXPECT_EQ(metrics.GetColorBrush(1616).value().Color, clBlue);
}

TEST_F(StylePart, BackgroundsAndGlyphs) {
  // No BorderType is given, so the frame comes from the border colour and the default width of 1.
  // Where a case repeats a key of its base string, the later value counts.
  const std::string fill = "BgType=borderfill|", red_on_blue = fill + "BorderColor=255 0 0|FillColor=0 0 255|";
  // Ratios 9 and 7 give two steps, which split 5 pixels into rrrbb. Ratios 1 and 2 give one step,
  // all in the first colour. Equal ratios give none, and nothing is painted unless both colours
  // are the same. A question mark stands for a mixed colour.
  const std::string ramp = fill + "FillType=horzgradient|GradientColor1=255 0 0|GradientColor2=0 0 255|";
  // At 6 by 6 the corners stay single pixels and the 2 pixels between them double, giving mrrggk.
  // Tiled 7 wide, the 5 pixels between the corners repeat r and g instead: mrgrgrk. Margins of 2
  // and 2 use up the 4 columns of the picture, so the tiled case leaves a gap in the middle.
  const std::string nine = "BgType=imagefile|ImageFile=nine|SizingMargins=1,1,1,1|";
  const std::string dot = "BgType=imagefile|ImageFile=dot|SizingType=truesize|";
  // With dpi, minimums of 72, 96 and 120 select the second picture, while a list that starts with
  // 120 and goes on to 96 selects none.
  const std::string choice = "ImageFile1=dot|ImageFile2=blue|ImageFile3=nine|ImageSelectType=";
  // Both sides must reach the minimum: 4 by 1 is too low for MinSize2 and gets the dot, 3 by 2
  // gets blue, and 1 by 2 is too narrow for either. In the glyph case the left margin cuts 4 by 2
  // to 2 by 2, so the dot is chosen where the whole rectangle would have given blue.
  const std::string by_size = choice + "size|MinSize1=2,1|MinSize2=3,2|";
  const std::pair<std::string, TRows> cases[] = {
      {red_on_blue, {"rrrr", "rbbr", "rrrr"}},
      {red_on_blue + "BorderOnly=true", {"rrrr", "r..r", "rrrr"}},
      {red_on_blue + "BorderSize=0", {"bb", "bb"}},
      {red_on_blue + "BorderSize=2147483647", {"rrr", "rrr", "rrr"}},
      {red_on_blue + "BorderType=none", {"..", ".."}},
      {red_on_blue + "BorderType=roundrect|RoundCornerWidth=3", {"rrr", "rbr", "rrr"}},
      {red_on_blue + "FillType=radialgradient", {".."}},
      {fill + "FillColor=0 0 255|BorderType=rect", {"kkk", "kbk", "kkk"}},  // with the canvas's own pen
      {ramp, {"r?b"}},
      {ramp + "GradientRatio1=9|GradientRatio2=7", {"rrrbb"}},
      {ramp + "GradientRatio1=1|GradientRatio2=2", {"rrr"}},
      {ramp + "GradientRatio1=10|GradientRatio2=10", {"..."}},
      {ramp + "GradientRatio1=-2147483647|GradientRatio2=2147483647", {"???"}},
      {ramp + "GradientColor2=255 0 0|GradientRatio1=10|GradientRatio2=10", {"rrr"}},
      {nine, {"mrrggk", "ybbkkb", "ybbkkb", "yrrggb", "yrrggb", "kggrrm"}},
      {nine + "BorderOnly=true|Transparent=true", {".rrggk", "y....b", "y....b", "kggrr."}},
      {nine + "Transparent=false|TransparentColor=0 0 0", {"m.", ".m"}},
      {nine + "SizingType=tile", {"mrgrgrk", "ybkbkbb", "yrgrgrb", "ybkbkbb", "kgrgrgm"}},
      {nine + "SizingType=tile|BorderOnly=true", {"mrgrk", "y...b", "kgrgm"}},
      {nine + "SizingType=tile|SizingMargins=2,2,0,0", {"mr..gk"}},
      {nine + "SizingType=tilehorz", {"...."}},
      {nine + "ImageCount=0", {"...."}},
      {nine + "ImageCount=2000000000", {"...."}},
      {nine + "ImageFile=missing", {"...."}},
      {"BgType=imagefile|ImageFile=dot|BorderOnly=true", {"kkmm", "kkmm"}},
      {dot, {".....", ".km..", "....."}},
      {dot + "HAlign=right|VAlign=bottom", {"....", "..km"}},
      {dot + "HAlign=right", {"k"}},
      {"BgType=imagefile|ImageFile=soft|TransparentColor=255 0 0", {"rr.."}},
      {"BgType=imagefile|ImageFile=soft|SizingType=tile", {"...."}},
      {red_on_blue + "GlyphType=imageglyph|GlyphImageFile=dot|GlyphTransparent=true|ContentMargins=2,0,0,0",
       {"rrrr", "rkbr", "rrrr"}},
      {"GlyphType=fontglyph|GlyphImageFile=dot", {".."}},
      {"BgType=imagefile|" + by_size, {"kkmm"}},
      {"BgType=imagefile|" + by_size, {"bbb", "bbb"}},
      {"BgType=imagefile|" + by_size, {".", "."}},
      {"GlyphType=imageglyph|ContentMargins=2,0,0,0|" + by_size, {"..km", "...."}},
      {"BgType=imagefile|" + choice + "dpi|MinDpi1=72|MinDpi2=96|MinDpi3=120", {"bb"}},
      {"BgType=imagefile|" + choice + "dpi|MinDpi1=120|MinDpi2=96", {".."}}};
  // The expected rows also set the size of the drawing, so a case of one row is painted one pixel
  // high.
  for (const auto& [section, rows] : cases)
    EXPECT_EQ(RowsOf(Drawn(Theme("ListView", "[ListView]|" + section), 0, 0, rows[0].size(), rows.size())), rows)
        << section;
}

TEST_F(StylePart, RoundShapesLeaveTheirCornersAndGradientsRiseByRows) {
  for (const char* shape : {"ellipse", "roundrect|RoundCornerWidth=16|RoundCornerHeight=16"}) {
    const std::string section = Format("[Edit]|BgType=borderfill|FillColor=0 0 255|BorderType=%s", shape);
    const TBitmap picture = Drawn(Theme("Edit", section), 0, 0, 30, 20);
    // The corner pixel lies outside the curve and must keep the white of the paper, while the
    // centre is filled.
    EXPECT_TRUE(picture.Pixel(0, 0) == clWhite && picture.Pixel(15, 10) == clBlue) << shape;
  }
  TTheme& theme =
      Theme("Edit", "[Edit]|BgType=borderfill|FillType=vertgradient|GradientColor1=0 0 0|GradientColor2=255 255 255");
  // At 256 rows from black to white there is one step for each row, so row y must be exactly the
  // grey of value y.
  const TBitmap ramp = Drawn(theme, 0, 0, 2, 256);
  for (int y = 0; y < 256; ++y) ASSERT_EQ(ramp.Pixel(1, y), RGB(y, y, y));
}

TEST(Blitting, BlendsByOpacityAndShowsTheSameThroughAnyClip) {
  TBitmap paper = Sketch({"bbb"}), soft = Sketch({"rrr"});
  soft.SetPixelFormat(pf32bit), soft.SetHasAlpha(true);
  // At four bytes to a pixel, bytes 3 and 7 are the alphas of the first two pixels. The third
  // stays opaque.
  soft.ScanLine(0)[3] = 0, soft.ScanLine(0)[7] = 64;
  AlphaBlendStretchBlit(*paper.Canvas(), {0, 0, 3, 1}, soft, {0, 0, 3, 1}, {1, 1, 0, 0}, true);
  EXPECT_EQ(paper.Pixel(0, 0), clBlue);
  // The expected values fit weights out of 256: red is 255 * 64 / 256 = 63 and blue 255 * 192 /
  // 256 = 191, both cut down. By the same sum an alpha of 255 gives 254 below, not 255.
  EXPECT_EQ(paper.Pixel(1, 0), RGB(63, 0, 191));
  EXPECT_EQ(paper.Pixel(2, 0), RGB(254, 0, 0));

  paper = Sketch({"....."});
  // The target begins far outside the paper, so the tiling must keep its phase. The middle "rgb"
  // repeats from -999999, and 999999 is a multiple of 3, so column 0 shows r. The right margin y
  // falls on column 3, and column 4 lies beyond the target.
  TileBlitWithMargins(*paper.Canvas(), {-1'000'000, -9, 4, 1'000'000}, Sketch({"krgby"}), {0, 0, 5, 1}, {1, 1, 0, 0},
                      clNone, false);
  EXPECT_EQ(RowsOf(paper), TRows{"rgby."});
}

TEST_F(StylePart, EachPartReadsItsSectionAndEachStateHasItsFrame) {
  TBitmap frames(1, 17, pf24bit);
  // Each frame is one row whose red value is its own index, so the drawn pixel tells which frame
  // was used.
  for (int y = 0; y < 17; ++y) frames.SetPixel(0, y, RGB(y, 0, 0));
  style.SetPicture("FRAMES", frames);
  const struct {
    std::string Section;
    int Part, States;
  } parts[] = {{"Button.PushButton", 1, 5}, {"Button.RadioButton", 2, 8},      {"Button.CheckBox", 3, 12},
               {"Button.GroupBox", 4, 1},   {"ComboBox.DropDownButton", 1, 4}, {"Edit", 1, 1},
               {"Header.HeaderItem", 3, 3}, {"ExplorerBar.HeaderClose", 2, 3}, {"Progress.ChunkVert", 4, 1},
               {"ScrollBar", 0, 4},         {"ScrollBar.ArrowBtn", 1, 16},     {"ScrollBar.SizeBox", 10, 2},
               {"Spin.DownHorz", 4, 4},     {"Status.Gripper", 3, 2},          {"Tab.Pane", 9, 5},
               {"Toolbar.Separator", 5, 6}, {"TrackBar.ThumbLeft", 7, 5},      {"TreeView.Glyph", 2, 2},
               {"Window.MaxCaption", 5, 2}, {"Window.MDIMinButton", 16, 8}};
  for (const auto& [section, part, states] : parts) {
    // The scheme has 17 frames, more than the 16 states of the largest part, so a fall back to the
    // first frame cannot come from a lack of frames.
    TTheme& theme = Theme(section.c_str(),
                          "[" + section + "]|BgType=imagefile|ImageFile=frames|ImageCount=17|ImageLayout=vertical");
    // The loop also tries states outside the range on both sides. For a part with 5 states, state
    // 5 shows frame 4, while -1, 0 and 6 show frame 0.
    for (int state = -1; state <= states + 1; ++state)
      EXPECT_EQ(Drawn(theme, part, state, 1, 1).Pixel(0, 0), RGB(state >= 1 && state <= states ? state - 1 : 0, 0, 0))
          << section << " " << state;
  }
}

TEST_F(StylePart, DrawingInheritsAndQueriesDoNot) {
  // The Disabled section holds just what differs. The picture and the frame count for state 4 have
  // to come from the section of the part.
  TTheme& theme = Theme("Button",
                        "[Button.PushButton]|BgType=imagefile|ImageFile=nine|ImageCount=4|TextColor=255 0 0|"
                        "[Button.PushButton(Disabled)]|TextColor=0 0 255|Transparent=true");
  // State 4 takes the last column of the picture: k, b, b, m. Transparent from the Disabled
  // section makes magenta the key, so the last pixel stays paper.
  EXPECT_EQ(RowsOf(Drawn(theme, 1, 4, 1, 4)), (TRows{"k", "b", "b", "."}));
  EXPECT_EQ(RowsOf(Drawn(theme, 1, 5, 1, 4)), (TRows{"m", "y", "y", "k"}));  // it has no fifth frame
  for (const auto& [state, color] : {std::pair{3, clRed}, {4, clBlue}}) {
    TBitmap paper(60, 20);
    theme.DrawThemeText(*paper.Canvas(), 1, state, u"HIH", 0, 0, {0, 0, 60, 20});
    EXPECT_GT(CountPixels(paper, color, 90), 10);
  }
  TColor color = clNone;
  // Text in state 4 is drawn in blue, yet the query for the same state reports the red of the
  // part's own section.
  theme.GetThemeColor(1, 4, TMT_TEXTCOLOR, color);
  EXPECT_EQ(color, clRed);

  TTheme& spin = Theme("Spin",
                       "[Spin]|ImageCount=5|ContentMargins=1,2,3,4|ImageFile=Tan\\up.bmp|Offset=7,8|"
                       "TrueSizeStretchMark=50|TrueSizeScalingType=size|MirrorImage=true");
  int number = 0;
  bool flag = false;
  // Room for four characters and the terminator, so the file name below must come back cut to
  // "Tan\".
  char16_t name[5];
  TPoint point;
  TThemeMargins margins;
  TRect rect;
  // The comma makes the query run first and its output be compared afterwards; the other queries
  // here follow the same pattern.
  EXPECT_EQ((spin.GetThemeInt(0, 0, TMT_IMAGECOUNT, number), number), 5);
  EXPECT_EQ((spin.GetThemeEnumValue(0, 0, 4015, number), number), 2);
  EXPECT_TRUE((spin.GetThemeBool(0, 0, 2209, flag), flag));
  EXPECT_EQ((spin.GetThemePosition(0, 0, 3401, point), point), (TPoint{7, 8}));
  EXPECT_EQ((spin.GetThemeMargins(nullptr, 0, 0, 3602, nullptr, margins), margins), (TThemeMargins{1, 2, 3, 4}));
  EXPECT_EQ((spin.GetThemeString(0, 0, TMT_IMAGEFILE, name), std::u16string(name)), u"Tan\\");
  EXPECT_THROW(spin.GetThemeFilename(0, 0, TMT_IMAGEFILE, {}), EThemeError);
  // Part 1 has no section of its own, and a query does not fall back to [Spin] as drawing does.
  EXPECT_THROW(spin.GetThemeInt(1, 0, TMT_IMAGECOUNT, number), EWindowsXPThemeError);
  // GlyphIndex and TrueSizeStretchMark share the number 2419. The lookup stops at GlyphIndex,
  // which stands first in the table and is not set here.
  EXPECT_THROW(spin.GetThemeInt(0, 0, 2419, number), EWindowsXPThemeError);
  // The property exists but holds a word, so asking for it as a number fails, just as asking for a
  // number as a word does.
  EXPECT_THROW(spin.GetThemeInt(0, 0, 4015, number), EWindowsXPThemeError);
  EXPECT_THROW(spin.GetThemeEnumValue(0, 0, TMT_IMAGECOUNT, number), EWindowsXPThemeError);
  // The margins are left, right, top, bottom and widen the content outwards: 9 - 1 = 8, 9 - 3 = 6,
  // 20 + 2 = 22, 20 + 4 = 24. Part 1 has none of its own, so its rectangle comes back unchanged.
  EXPECT_EQ((spin.GetThemeBackgroundExtent(nullptr, 0, 0, {9, 9, 20, 20}, rect), rect), (TRect{8, 6, 22, 24}));
  EXPECT_EQ((spin.GetThemeBackgroundExtent(nullptr, 1, 0, {9, 9, 20, 20}, rect), rect), (TRect{9, 9, 20, 20}));

  auto& up = dynamic_cast<TWindowsXPThemePart&>(*spin.GetPart(1));
  // The getters that drawing uses do inherit, so the part finds the ImageCount of [Spin]. They
  // still throw for the wrong kind or for a property set nowhere.
  EXPECT_EQ(up.GetInt(TMT_IMAGECOUNT), 5);
  EXPECT_THROW(up.GetBool(TMT_IMAGECOUNT), EWindowsXPThemeError);
  EXPECT_THROW(up.GetBgType(), EWindowsXPThemeError);
}

TEST_F(StylePart, Sizes) {
  const std::string nine = "BgType=imagefile|ImageFile=nine|SizingMargins=3,4,5,6|";
  const std::string glyph = "GlyphType=imageglyph|GlyphImageFile=dot|ContentMargins=1,1,2,2|";
  // The least size adds up the sizing margins: 3 + 4 = 7 and 5 + 6 = 11. A glyph of 2 by 1 with
  // its content margins adds 4 and 5 to that, giving 11 by 16. The own size is one frame, 4 / 3 =
  // 1 wide for three frames, and the background's frame goes before the glyph's. With truesize the
  // frame is also the least size.
  const struct {
    std::string Section;
    TSize Least, Own;
  } cases[] = {{nine + "ImageCount=3", {7, 11}, {1, 4}},
               {nine + "SizingType=truesize|ImageCount=2|ImageLayout=vertical", {4, 2}, {4, 2}},
               {nine + "ImageFile=missing", {}, {}},
               {nine + glyph, {11, 16}, {4, 4}},
               {glyph, {4, 5}, {2, 1}},
               {glyph + "BgType=none|GlyphType=fontglyph", {2, 4}, {}}};
  for (const auto& one : cases) {
    TTheme& theme = Theme("Edit", "[Edit]|" + one.Section);
    TSize size;
    EXPECT_EQ((theme.GetThemePartSize(nullptr, 0, 0, nullptr, TS_MIN, size), size), one.Least) << one.Section;
    EXPECT_EQ((theme.GetThemePartSize(nullptr, 0, 0, nullptr, TS_TRUE, size), size), one.Own) << one.Section;
  }
}

TEST_F(StylePart, ClassesWithWaysOfTheirOwn) {
  const TRect bounds{0, 0, 20, 20};
  const auto content = [&](TTheme& theme, int part, int state = 0) {
    TRect rect;
    return theme.GetThemeBackgroundContentRect(nullptr, part, state, bounds, rect), rect;
  };
  const std::string sizing = "SizingMargins=1,1,1,1|", both = sizing + "ContentMargins=2,2,2,2";
  // A status pane adds both margins, 1 + 2 = 3. A tab pane takes the content margins alone and
  // uses the sizing margins when there are none.
  EXPECT_EQ(content(Theme("Status", "[Status.Pane]|" + both), 1), bounds.Shrunk(3));
  EXPECT_EQ(content(Theme("Tab", "[Tab.Pane]|" + both), 9), bounds.Shrunk(2));
  EXPECT_EQ(content(Theme("Tab", "[Tab.Pane]|" + sizing), 9), bounds.Shrunk(1));

  // With an empty scheme, these results come from the class itself rather than from any property.
  TTheme& globals = Theme("Globals", "");
  EXPECT_EQ(content(globals, 31, 3), (TRect{0, 2, 20, 20}));
  EXPECT_EQ(content(globals, 30, 1), (TRect{1, 0, 20, 20}));
  EXPECT_EQ(content(globals, 0, 2), bounds);
  TRect extent;
  globals.GetThemeBackgroundExtent(nullptr, 32, 2, bounds, extent);
  EXPECT_EQ(extent, bounds.Shrunk(-2));
  EXPECT_TRUE(globals.IsThemePartDefined(0, 1) && !globals.IsThemePartDefined(0, 2) &&
              globals.IsThemePartDefined(30, 3));
  EXPECT_TRUE(globals.IsThemeBackgroundPartiallyTransparent(32, 0) &&
              !globals.IsThemeBackgroundPartiallyTransparent(0, 0));
  EXPECT_THROW(content(globals, 1), EThemeError);

  // The section has a colour but no BgType, so the tics must fill their rectangle with Color. One
  // is flat and one upright, so that swapped sides would show.
  TTheme& track = Theme("TrackBar", "[TrackBar.Tics]|Color=0 0 0");
  TBitmap paper(4, 4);
  track.DrawThemeBackground(*paper.Canvas(), 9, 0, {0, 2, 2, 3}, nullptr);
  track.DrawThemeBackground(*paper.Canvas(), 9, 0, {2, 0, 3, 2}, nullptr);
  EXPECT_EQ(RowsOf(paper), (TRows{"..k.", "..k.", "kk..", "...."}));
}

}  // namespace
