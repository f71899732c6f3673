/*
 * Checks the style reader from the parsing of single values up to whole managers, including what
 * they do with damaged files. Most tests build a style with TTestStyle, change its resources, and
 * load it from bytes or through a manager. A change stays in the style for later loads of the same
 * test, so the order of the steps matters. Where the wording of an error counts, Raised turns the
 * exception into its message.
 */
#include "controls/themed/styles/style_file.h"

#include <gtest/gtest.h>

#include "controls/themed/styles/style_testing.h"
#include "platform/core/format.h"

using namespace themed;

namespace {

// Gives "nothing" when the call does not raise. An exception of another type is not caught, so it
// fails the test instead of passing for the expected one.
template <class E, class F>
std::string Raised(F call) {
  try {
    call();
  } catch (const E& error) {
    return error.Message();
  }
  return "nothing";
}

TEST(StyleValues, WhatDoesNotFitGivesTheDefault) {
  EXPECT_TRUE(ParseBool(" TRUE ", false) && ParseBool("yes", true) && !ParseBool("False", true));
  // Fewer than three numbers give the default. With three, each keeps its low eight bits, so 300
  // becomes 44 and -1 becomes 255. Commas do not separate here: "255," and "9," are no numbers and
  // count as 0.
  for (const auto& [text, color] : {std::pair{" 0 0  255", clBlue},
                                    {"0 0", clTeal},
                                    {"0 0 ", clTeal},
                                    {"300 0 -1", RGB(44, 0, 255)},
                                    {"255, 9, 7", RGB(0, 0, 7)}})
    EXPECT_EQ(ParseColor(text, clTeal), color) << text;
  const TThemeMargins nines{9, 9, 9, 9};
  // A wrong field takes its own default, so x becomes 9, but a missing or empty fourth field gives
  // up the whole text.
  for (const auto& [text, margins] : {std::pair{"1, 2, 3, 4", TThemeMargins{1, 2, 3, 4}},
                                      {"1,x,3,-4", {1, 9, 3, -4}},
                                      {"1, 2, 3", nines},
                                      {"1, 2, 3, ", nines}})
    EXPECT_EQ(ParseMargins(text, nines), margins) << text;
  EXPECT_EQ(ParseSize("5,", {1, 2}), (TSize{1, 2}));
  EXPECT_EQ(ParsePosition("x, 6", {1, 2}), (TPoint{1, 6}));
  EXPECT_EQ(ParseImageLayout("slanted"), TImageLayout::Horizontal);
  EXPECT_EQ(ParseBgType("picture"), TBgType::None);
  EXPECT_EQ(int(ParseOffsetType(" BelowLastButton")), 13);
  EXPECT_EQ(NormaliseResourceName(" Tan\\b\xE4r 2.bmp "), "TAN_B_R_2_BMP");

  ThemeFontSpec font;
  EXPECT_FALSE(ParseFont("Arial", font));
  EXPECT_TRUE(ParseFont(" Comic Neue , 8, Bold Italic", font));
  EXPECT_TRUE(font.Face == "Comic Neue" && font.Size == 8 && font.Style == (TFontStyles{fsBold, fsItalic}));
  // The record still holds the font read before. What cannot be read keeps its value, so the size
  // stays 8 and bold stays set, and the long face is cut to 33 characters. The next line shows
  // that a style left out empties the old one.
  EXPECT_TRUE(ParseFont(std::string(40, 'x') + ", big, wavy", font));
  EXPECT_TRUE(font.Face.size() == 33 && font.Size == 8 && font.Style.Has(fsBold));
  EXPECT_TRUE(ParseFont("Arial, 11", font) && font.Size == 11 && font.Style.Empty());
}

TEST(ResourceModule, FindsByNameAndNumberInBothKindsOfModule) {
  TTestStyle style("");
  // HAY begins HAYS, and "HA" below begins both, so a match by the beginning alone would show.
  // NONE is there but empty, which must differ from not being found.
  style.Resources = {{"NOTE", {{"HAY", "oats"}, {"HAYS", "bran"}, {"#7", "salt"}, {"NONE", ""}}},
                     {"#10", {{"HAY", "x"}}}};
  for (const bool with_64_bits : {false, true}) {
    const auto module = TResourceModule::FromBytes(style.Bytes(with_64_bits));
    ASSERT_TRUE(module);
    EXPECT_EQ(module->FindResource("Note", "hay"), "oats");
    EXPECT_EQ(module->FindResource("NOTE", "#7"), "salt");
    EXPECT_EQ(module->FindResource("NOTE", "NONE"), "");
    EXPECT_EQ(module->FindResource("#10", "HAY"), "x");
    EXPECT_THROW(module->LoadResource("NOTE", "HA"), EResNotFound);
  }
  const std::string whole = style.Bytes();
  // Cuts the module off at every length. No module and no resource are both accepted, and value_or
  // turns them into the expected text; only wrong bytes fail.
  for (std::size_t size = 0; size < whole.size(); ++size) {
    const auto module = TResourceModule::FromBytes(whole.substr(0, size));
    EXPECT_EQ(module ? module->FindResource("NOTE", "#7").value_or("salt") : "salt", "salt") << size;
  }
}

TEST(ResourceModule, ReadsBitmapsOfEveryDepth) {
  const std::vector<std::string> rows{"k..", ".kk"};
  TTestStyle style("");
  // The 32-bit format has to come last: the picture it leaves in the style is the one changed
  // below.
  for (const TPixelFormat format : {pf1bit, pf4bit, pf8bit, pf24bit, pf32bit}) {
    TBitmap picture = Sketch(rows);
    picture.SetPixelFormat(format);
    style.SetPicture("A", picture);
    EXPECT_EQ(RowsOf(TResourceModule::FromBytes(style.Bytes())->LoadBitmap("A")), rows) << format;
  }
  std::string& bytes = style.Resources["#2"]["A"];
  // Bytes 8 to 11 of the bitmap header are the height, here -2 in little-endian order.
  bytes.replace(8, 4, "\xFE\xFF\xFF\xFF");  // the rows from the top down
  // The header takes 40 bytes, so 43 is the fourth byte of the first pixel. With all of these at 0
  // the picture has no alpha.
  for (std::size_t i = 43; i < bytes.size(); i += 4) bytes[i] = 0;
  const TBitmap turned = TResourceModule::FromBytes(style.Bytes())->LoadBitmap("A");
  EXPECT_EQ(RowsOf(turned), (std::vector{rows[1], rows[0]}));
  EXPECT_FALSE(turned.HasAlpha());
  // Sets the second byte of the width, which turns 3 into 0x3003, or 12291.
  bytes[5] = 0x30;  // far wider than its bytes
  EXPECT_THROW(TResourceModule::FromBytes(style.Bytes())->LoadBitmap("A"), EInvalidGraphic);
}

TEST(StyleFile, RefusesWhatIsNoStyle) {
  TTestStyle style("");
  TWindowsXPThemeManager manager;
  EXPECT_EQ(Raised<EThemeError>([&] { manager.LoadTheme("/no/such"); }), "Invalid theme file name [/no/such]");
  EXPECT_THROW(manager.LoadTheme(style.Write("MZ, and no more")), EThemeError);
  style.Resources.erase("COLORNAMES");
  EXPECT_THROW(manager.LoadTheme(style.File()), EResNotFound);
  // None of the failures got as far as taking over a file name.
  EXPECT_EQ(manager.FileName(), "");
}

TEST(StyleFile, ASchemeIsTakenInItsFirstSize) {
  TTestStyle style("");
  style.SetNames("COLORNAMES", {"Tan", "Pine", "Sky"});
  // The three names and the zeros between them make 3 + 1 + 4 + 1 + 3 = 12 characters of two
  // bytes.
  style.Resources["COLORNAMES"]["#1"].resize(2 * 12);  // without the two zeros at its end
  style.SetNames("SIZENAMES", {"Normal", "Large", "Huge"});
  style.SetNames("FILERESNAMES", {"T0", "T1", "T2", "T3", "T4", "T5"});
  for (int i = 0; i < 6; ++i) style.SetText(Format("T%d", i), Format("[SysMetrics]\nDpiX=%d\n", i));
  style.Resources["TEXTFILE"]["T3"].insert(0, "\xFF\xFE");
  const auto manager = style.Load();
  const auto text_in_use = [&] {
    int number = -1;
    return manager->GetTheme(u"Edit")->GetThemeSysInt(TMT_DPIX, number), number;
  };
  EXPECT_TRUE(manager->GetColorSchemeCount() == 3 && manager->GetColorScheme(2) == u"Sky");
  EXPECT_TRUE(manager->ColorScheme() == u"Tan" && text_in_use() == 0);

  const TTheme* before = manager->GetTheme(u"Edit");
  manager->SetColorScheme(u"Pine");
  // The old pointer is only compared here, as the switch has freed its theme.
  EXPECT_TRUE(!IsTheme(before) && manager->Themes().empty());
  EXPECT_EQ(Raised<EThemeError>([&] { manager->SetColorScheme(u"tan"); }), "Unknown theme color scheme [tan]");
  // Sky has index 2, and 2 * 3 sizes is entry 6, one past the last of the six texts.
  EXPECT_EQ(Raised<EWindowsXPThemeError>([&] { manager->SetColorScheme(u"Sky"); }),
            "Cannot find an appropriate scheme section");
  EXPECT_EQ(manager->ColorScheme(), u"Pine");
  EXPECT_EQ(text_in_use(), 3);

  // With no scheme names the index is -1, and -1 * 3 sizes gives the -3 of the message.
  style.Resources["COLORNAMES"]["#1"].clear();
  EXPECT_EQ(Raised<Exception>([&] { style.Load(); }), "List index [-3] out of bounds...");
  // Without sizes the product is 0, so the first text is loaded, for a scheme without a name.
  style.SetNames("SIZENAMES", {});
  EXPECT_EQ(style.Load()->ColorScheme(), u"");
}

TEST(StyleFile, TellsOfItselfWithinTheBuffer) {
  TTestStyle style("");
  style.SetText("THEMES_INI", "[Documentation]\nAuthor=Stable\n[ColorScheme.Tan]\nDisplayName =  Old tan \n");
  const auto manager = style.Load();
  EXPECT_EQ(manager->GetColorSchemeDisplayName(u"Tan"), u"Old tan");
  EXPECT_EQ(manager->GetColorSchemeDisplayName(u"Pine"), u"");
  EXPECT_EQ(Raised<EWindowsXPThemeError>([&] { manager->GetDisplayName(); }), "No display name for this theme");
  EXPECT_EQ(TTestStyle("").Load()->GetDisplayName(), u"Saddlery");

  std::u16string room = u"######";
  // The buffer covers four of the six characters: three letters and a zero fit, and the last two
  // marks must stay.
  const std::span buffer(room.data(), 4);
  manager->GetThemeDocumentationProperty({}, u"Author", buffer);
  EXPECT_EQ(room, std::u16string(u"Sta\0##", 6));
  EXPECT_EQ(Raised<EWindowsXPThemeError>([&] { manager->GetThemeDocumentationProperty({}, u"Age", buffer); }),
            "Documenation property [Age] is undefined");
  EXPECT_THROW(manager->GetThemeDocumentationProperty({}, u"Author", {}), EWindowsXPThemeError);

  const std::u16string text =
      u"[Documentation]\r\nDisplayName=\u0141\u0105ka\r\n"
      u"[ColorScheme.\u0414\u0443\u0431]\r\nDisplayName=Oak\r\n[ColorScheme.\u0415\u043B\u044C]\r\nDisplayName=Fir\r\n";
  style.Resources["TEXTFILE"]["THEMES_INI"] = {reinterpret_cast<const char*>(text.data()), text.size() * 2};
  const auto others = style.Load();
  EXPECT_EQ(others->GetDisplayName(), u"\u0141\u0105ka");
  EXPECT_EQ(others->GetColorSchemeDisplayName(u"\u0414\u0443\u0431"), u"Oak");
  EXPECT_EQ(others->GetColorSchemeDisplayName(u"\u0415\u043B\u044C"), u"Fir");
}

TEST(StyleFile, ThemesAreKeptByTheirNames) {
  const auto manager = TTestStyle("").Load();
  EXPECT_EQ(manager->GetTheme(u"Clock"), nullptr);
  TTheme* const tab = manager->GetTheme(u"TabControl");
  EXPECT_TRUE(tab->GetPart(10) && !tab->GetPart(11));
  EXPECT_EQ(manager->GetTheme(u"TabControl"), tab);
  // Another spelling makes a second theme, at index 1, although both are of the same class.
  EXPECT_EQ(manager->IndexOfTheme(manager->GetTheme(u"tabcontrol")), 1);
  EXPECT_EQ(Raised<EThemeError>([&] { tab->IsThemePartDefined(11, 0); }), "Unknown theme part [11]");
  delete tab;
  EXPECT_EQ(manager->Themes().size(), 1u);

  TBitmap paper(1, 1);
  TRect bounds{1, 2, 3, 4}, extent;
  // The address of a rectangle serves as a handle that is no theme.
  manager->GetThemeTextExtent(&bounds, *paper.Canvas(), 1, 1, u"Hay", 0, &bounds, extent);
  EXPECT_EQ(extent, bounds);
  EXPECT_EQ(Raised<EThemeError>([&] { manager->GetThemeSysSize(&bounds, 1202); }), "Unknown system metric size [1202]");
}

TEST(StyleFile, MetricsAreTheSchemesAndElseTheSystems) {
  const auto manager = TTestStyle(
                           "[SysMetrics]\nFlatMenus=false\nBtnFace=236 233 216\nMenuBar=1 2 3\nMenuBarHeight=19\n"
                           "CaptionFont=Comic Neue, 10, Bold\nMenuFont=Arial\nCssName=a.css\n")
                           .Load();
  TTheme& theme = *manager->GetTheme(u"Window");
  TFont font;
  theme.GetThemeSysFont(801, font);
  EXPECT_TRUE(font.Name() == "Comic Neue" && font.Height() == -13 && font.Style() == TFontStyles{fsBold});
  // MenuFont has a face but no size, so it does not count as a font.
  EXPECT_THROW(theme.GetThemeSysFont(803, font), EWindowsXPThemeError);
  EXPECT_FALSE(theme.GetThemeSysBool(1001));
  EXPECT_EQ(theme.GetThemeSysColor(1631), RGB(1, 2, 3));
  EXPECT_EQ(manager->GetThemeSysColorBrush(nullptr, 1616)->Color, RGB(236, 233, 216));
  EXPECT_FALSE(theme.GetThemeSysColorBrush(1601));
  EXPECT_EQ(theme.GetThemeSysSize(1209), 19);
  EXPECT_EQ(Raised<EWindowsXPThemeError>([&] { theme.GetThemeSysSize(1210); }),
            "System metrics property [1210] is undefined");
  // The x shows that the buffer is written: CssName is in the scheme, yet the string comes back
  // empty.
  char16_t text[9] = u"x";
  theme.GetThemeSysString(1401, text);
  EXPECT_EQ(text[0], 0);

  TTheme plain(nullptr);
  EXPECT_EQ(plain.GetThemeSysColor(1606), ColorToRGB(clWindow));
  EXPECT_EQ(plain.GetThemeSysColor(1626), ColorToRGB(clBtnFace));
  EXPECT_EQ(plain.GetThemeSysSize(1202), TMetrics::ScrollBar);
  EXPECT_EQ(Raised<EThemeError>([&] { plain.GetThemeSysFont(807, font); }), "Unknown system metric font [807]");
}

TEST(StyleFile, DamagedOnesEndInItsOwnErrors) {
  constexpr int tries = 80;
  int taken = 0;
  for (int seed = 0; seed < tries; ++seed) taken += StyleSurvivesDamage(seed);
  // More than 40 of the 80 must still load and at least one must be refused, so the damage is
  // neither too heavy nor without effect.
  EXPECT_GT(taken, tries / 2);
  EXPECT_LT(taken, tries);
}

}  // namespace
