#include "controls/themed/controls/html_render.h"

#include <random>

#include "controls/themed/base/system_tools.h"
#include "controls/themed/controls/controls_testing.h"
#include "platform/core/text.h"

namespace {

struct HTML : TThemedTest {
  TElHTMLRender render;
  const std::vector<TElHTMLItem>& items = render.Data().Items;

  // Runs between "|", breaks as their letter. A width of 0 wraps nowhere.
  std::string Items(const TElFString& text, int width = 0) {
    render.Prepare(text, width, width > 0);
    std::string all;
    for (const TElHTMLItem& item : items)
      all += (item.ItemType == hitText ? themed::NarrowForShow(item.Text) : std::string(1, " WBPIRLU"[item.ItemType])) +
             "|";
    return all;
  }
  TBitmap Drawn(const TElFString& text, TPoint origin = {}, TColor adjust = clNone) {
    TBitmap picture(100, 60);
    render.Prepare(text, 0, false);
    render.Draw(*picture.Canvas(), origin, {0, 0, 99, 59}, adjust);
    return picture;
  }
};

TEST_F(HTML, ReadsWhatItCanAndLeavesOutTheRest) {
  const std::pair<TElFString, std::string> cases[] = {{u"", ""},
                                                      {u"a&nbsp;&NBSP;b   c", "P|a b c|"},
                                                      {u"&#65;&#x41;&what;& &lt;&euro;&amp", "P|A & <\x80&|"},
                                                      {u"Tom&Jerry won", "P|Tom&Jerry won|"},
                                                      {u"AT&T; &copy &", "P|AT &copy &|"},
                                                      {u"a\r\nb<!-- <b> -->c<!-- open", "P|abc|"},
                                                      {u"<B>a</b> b<blink>c</font>d<i", "P|a| bc|d|"},
                                                      {u"a<a href='x", "P|a|"},
                                                      {u"<p>a</p>b<br>c<hr>", "P|a|P|b|B|c|B|R|B|"},
                                                      {u"a<br> <b></b><ul><li>b<br><li>c<br></ul>", "P|a|U|L|b|L|c|B|"},
                                                      {u"a<br>kept<ul>", "P|a|B|kept|U|"},
                                                      {u"<img><img src=''><img src=x>", "P|I|"}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(Items(text), expected);
}

TEST_F(HTML, EntitiesNameEveryCharacter) {
  Items(u"&#128052;&#55357;&#1114112;");
  EXPECT_EQ(items.at(1).Text, u"\U0001F434") << "half a pair and what is beyond the last character are none";
}

TEST_F(HTML, OtherScriptsAreShaped) {
  SetTextMeasurer(nullptr);
  render.Data().FontHeight = -24, render.Data().Color = clBlack;
  const auto ink = [&](const TElFString& text) { return RegionOf(Drawn(text), clWhite).Bounds(); };
  const TElFString wide = u"\u05E9", small_and_high = u"\u05D9";
  const TBitmap word = Drawn(wide + small_and_high);
  const TRect all = RegionOf(word, clWhite).Bounds();
  const TRect foot = RegionOf(word.Part({0, ink(small_and_high).Bottom + 1, 100, 60}), clWhite).Bounds();
  EXPECT_TRUE(!foot.Empty() && foot.Left > all.Left + 3) << "the first letter of a Hebrew word stands at the right";

  const TRect plain = ink(u"e");
  const int width = render.Data().TextWidth;
  const TRect accented = ink(u"e\u0301");
  EXPECT_TRUE(accented.Top < plain.Top && accented.Right <= plain.Right + 1) << "an accent stands on its letter";
  EXPECT_NEAR(render.Data().TextWidth, width, 1);
}

TEST_F(HTML, WrapsAtBlanksBeforeRunsAndInLongWords) {
  EXPECT_EQ(Items(u"abc def ghi", 75), "P|abc def |W|ghi|");
  EXPECT_EQ(Items(u"abc<b>defg</b>", 55), "P|abc|W|defg|");
  EXPECT_EQ(Items(u"abcdefg", 35), "P|abc|W|def|W|g|");
  EXPECT_EQ(Items(u"ab", 1), "P|a|W|b|");
  render.Prepare(u"a\U0001F434b", 1, true);
  EXPECT_EQ(items.at(3).Text, u"\U0001F434");
  render.Prepare(u"a" + TElFString(2000, u'\u0301') + u"b", 1, true);
  EXPECT_EQ(items.size(), 4u) << "a letter and its accents stay together";
  EXPECT_EQ(Items(u"<p align=CENTER indent=20>abc def", 75), "P|abc |W|def|");
  EXPECT_EQ(items[2].Align, taCenter);
  EXPECT_EQ(items[2].Width, 20 + 31);
  EXPECT_EQ(render.Data().TextHeight, 32);
}

TEST_F(HTML, FontsNest) {
  Items(
      u"<font color=#FF0000 size=+3 face=A name='B C'>a<font color=navy bgcolor=\"clYellow\" size=20>b</font>"
      u"<font color=nothing bgcolor=#12>c</font></font>d");
  const auto looks = [&](int i) {
    return std::tuple(items[i].Color, items[i].BgColor, items[i].FontHeight, items[i].FontName);
  };
  EXPECT_EQ(looks(1), std::tuple(clRed, clNone, -15, "B C"));
  EXPECT_EQ(looks(2), std::tuple(clNavy, clYellow, 20, "B C"));
  EXPECT_EQ(looks(3), looks(1));
  EXPECT_EQ(looks(4), std::tuple(clWindowText, clNone, -11, "MS Sans Serif"));
}

TEST_F(HTML, LinesAreAsHighAsTheirHighestItem) {
  const std::pair<TElFString, TSize> cases[] = {{u"", {0, 0}},
                                                {u"ab<br><br>c", {21, 48}},
                                                {u"a<sub>b</sub>", {22, 20}},
                                                {u"a<sup>b</sup>", {22, 26}},
                                                {u"<img src=x width=30 height=40>a", {41, 40}},
                                                {u"<ul><li>a<li>b", {31, 32}}};
  for (const auto& [text, size] : cases) {
    Items(text);
    EXPECT_EQ((TSize{render.Data().TextWidth, render.Data().TextHeight}), size);
  }
}

TEST_F(HTML, FindsLinksWhereTheyStand) {
  Items(u"ab<p align=right><img src=x width=5 height=40><a href=\"x > y\">cd</a>");
  const auto link = [&](TPoint at, TPoint origin = {}) {
    TElFString href = u"old";
    const bool found = render.IsLinkAt(at, origin, {0, 0, 100, 100}, href);
    EXPECT_EQ(found, !href.empty());
    return href;
  };
  EXPECT_EQ(link({90, 50}), u"x > y");
  EXPECT_EQ(link({10, 10}, {80, 40}), u"x > y");
  for (TPoint beside : {TPoint{90, 30}, {75, 50}, {5, 8}, {90, 57}}) EXPECT_EQ(link(beside), u"");
}

TEST_F(HTML, Draws) {
  EXPECT_EQ(RegionOf(Drawn(u"<p align=center><font bgcolor=red>  </font>"), clWhite).Bounds(),
            TRect::Of(44, 0, 10, 16));
  EXPECT_EQ(RegionOf(Drawn(u"<br><font bgcolor=red> </font>", {4, -6}), clWhite).Bounds(), TRect::Of(0, 6, 6, 16));
  EXPECT_EQ(CountPixels(Drawn(u"<hr width=30>"), ColorToRGB(clBtnShadow)), 30);
  EXPECT_EQ(CountPixels(Drawn(u"<hr>"), ColorToRGB(clBtnShadow)), 100);
  EXPECT_EQ(CountPixels(Drawn(u"<a href=x> </a>"), clBlue), 10);
  EXPECT_EQ(CountPixels(Drawn(u"<a href=x> </a>", {}, clWhite), RGB(0, 0, 127)), 10);
  EXPECT_EQ(CountPixels(Drawn(u"<a href=x> </a>", {}, clBlack), RGB(127, 127, 255)), 10);
  EXPECT_GT(CountPixels(Drawn(u"<font color=red><ul><li> "), {0, 0, 10, 20}, clRed), 30);

  TBitmap picture = Strip(16, {clLime});
  render.OnImageNeeded = [&](TObject*, const TElFString&, TBitmap*& image) { image = &picture; };
  EXPECT_EQ(CountPixels(Drawn(u"<img src=x>"), clLime), 255);
  EXPECT_EQ(CountPixels(Drawn(u"<img src=x>"), clOlive), 0);
  EXPECT_EQ(CountPixels(Drawn(u"<img src=x width=4 height=5>"), clLime), 20);
}

TEST_F(HTML, AHandlerMayFailOrPrepareAnotherText) {
  render.OnImageNeeded = [&](TObject*, const TElFString&, TBitmap*&) { render.Prepare(u"other", 0, false); };
  Drawn(u"a<img src=x>b<img src=y>");
  render.OnImageNeeded = [](TObject*, const TElFString&, TBitmap*&) { throw EConvertError("no"); };
  try {
    Items(u"a<img src=x>");
    FAIL();
  } catch (const Exception& error) {
    EXPECT_EQ(error.Message(), "DoZode HTML engine error - the text is not valid HTML");
  }
  EXPECT_TRUE(items.empty());
}

// HTML_ROUNDS in the environment makes it run longer.
TEST_F(HTML, SurvivesHostileCaptions) {
  SetTextMeasurer(nullptr);
  const TElFString pieces[] = {
      u"<",        u">",          u"</",          u" ",           u"=",        u"\"",
      u"'",        u"&",          u"&#",          u";",           u"<!--",     u"-->",
      u"\r",       u"\n",         u"a",           u"word ",       u"<b>",      u"<sub>",
      u"<sup>",    u"<br>",       u"<hr ",        u"<p ",         u"<ul>",     u"</ul>",
      u"<li>",     u"<a href=",   u"</a>",        u"<font ",      u"</font>",  u"<img src=x ",
      u" size=",   u" size=+",    u" width=",     u" height=",    u" indent=", u" align=right",
      u" color=#", u" color=",    u" face=",      u"0",           u"7",        u"-",
      u"65535",    u"2147483647", u"-2147483648", u"99999999999", {u'\0'},     {char16_t{0xD800}},
      u"\uFFFF",   u"\u05D0"};
  TBitmap picture(7, 5), paper(60, 40);
  render.OnImageNeeded = [&](TObject*, const TElFString& source, TBitmap*& image) {
    if (source.size() == 1) image = &picture;
  };
  std::mt19937 random(18);
  const auto below = [&](std::size_t limit) { return static_cast<int>(random() % limit); };
  const char* wanted = std::getenv("HTML_ROUNDS");
  for (int round = wanted ? std::atoi(wanted) : 600; round > 0; --round) {
    TElFString text;
    for (int count = below(40); count > 0; --count) text += pieces[below(std::size(pieces))];
    render.Prepare(text, below(80) - 5, below(2));
    ASSERT_TRUE(items.empty() || items[0].ItemType == hitPara);
    int height = 0;
    for (const TElHTMLItem& item : items) {
      ASSERT_TRUE(item.Width >= 0 && item.Height >= 0);
      if (item.IsBreak()) height += item.Height;
    }
    ASSERT_EQ(height, render.Data().TextHeight);
    render.Draw(*paper.Canvas(), {below(20), below(20)}, {0, 0, 60, 40});
    render.ItemAt({below(80), below(80)}, {}, {0, 0, 60, 40});
  }

  TElFString tall, fonts;
  for (int i = 0; i < 33000; ++i) tall += u"<br><img src=x height=65535>";
  render.Prepare(tall, 0, false);
  EXPECT_GT(render.Data().TextHeight, 0);
  for (int i = 0; i < 500; ++i) fonts += u"<font face=f" + ToWide(std::to_string(i)) + u">a";
  render.Prepare(fonts, 0, false);
  EXPECT_EQ(items.back().FontName, "f63");
}

}  // namespace
