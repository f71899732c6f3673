#include "platform/graphics/rtf.h"

#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "platform/core/files.h"
#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rich_layout.h"
#include "platform/graphics/rtf_picture.h"
#include "platform/graphics/rtf_testing.h"
#include "platform/graphics/rtf_tokens.h"

namespace {

std::string Utf8Of(const TRichText& text) { return ReplaceText(WideToUtf8(WideTextOf(text)), "\r\n", "\n"); }
TRichText Sample(const std::string& name) { return ReadRtf(ReadFile(RtfSampleFolder + name)); }

std::vector<std::string> ObjectsOf(const TRichText& text) {
  std::vector<std::string> objects;
  for (const TParagraph& paragraph : text.Paragraphs)
    for (const TTextRun& run : paragraph.Runs)
      if (!run.Object.empty()) objects.push_back(run.Object);
  return objects;
}

// The numbers of a list count as none.
std::vector<std::string> WordsOf(const std::string& text) {
  std::istringstream stream(text);
  std::vector<std::string> words;
  for (std::string word; stream >> word;)
    if (word != "1." && word != "2.") words.push_back(word);
  return words;
}

// Whether something that samples.tsv says of a word is so.
bool Holds(std::string_view fact, const TCharFormat& c, const TParaFormat& p) {
  auto hex = [](TColor color) {
    char text[8];
    std::snprintf(text, sizeof text, "%02X%02X%02X", color & 255, color >> 8 & 255, color >> 16 & 255);
    return std::string(text);
  };
  const std::map<std::string_view, bool> flags{
      {"bold", c.Attributes.Has(caBold)},           {"italic", c.Attributes.Has(caItalic)},
      {"underline", c.Attributes.Has(caUnderline)}, {"strike", c.Attributes.Has(caStrikeOut)},
      {"link", c.Attributes.Has(caLink)},           {"plain", c.Attributes.Empty()},
      {"bullet", p.Numbering == nuBullet},          {"nobullet", p.Numbering == nuNone}};
  const std::vector<std::string_view> sides = Split(fact, '=');
  if (sides.size() == 1) return flags.at(fact);
  std::string tabs;
  for (int tab : p.Tabs) tabs += (tabs.empty() ? "" : "+") + std::to_string(tab);
  const std::map<std::string_view, std::string> values{
      {"size", std::to_string(c.Size / 20) + (c.Size % 20 ? ".5" : "")},
      {"face", ReplaceText(c.Face, " ", "_")},
      {"color", hex(c.Color)},
      {"back", hex(c.BackColor)},
      {"align", std::array{"left", "right", "center", "justify"}[p.Alignment]},
      {"left", std::to_string(p.StartIndent + p.Offset)},
      {"first", std::to_string(-p.Offset)},
      {"right", std::to_string(p.RightIndent)},
      {"before", std::to_string(p.SpaceBefore)},
      {"after", std::to_string((p.SpaceAfter + 5) / 10 * 10)},  // one writer makes 239 of 240
      {"tabs", tabs}};
  return values.at(sides[0]) == sides[1];
}

void CheckFacts(const TRichText& text, std::string_view facts) {
  const TRichDocument document(text);
  for (std::string_view item : Split(facts, ';')) {
    const std::vector<std::string_view> sides = Split(Trim(item), ':');
    if (sides.size() == 1) {
      EXPECT_EQ("objects=" + std::to_string(ObjectsOf(text).size()), sides[0]);
      continue;
    }
    const auto at = document.Find(Utf8ToWide(sides[0]), {0, document.Length()}, {soMatchCase});
    ASSERT_TRUE(at) << item;
    for (std::string_view fact : Split(Trim(sides[1]), ' '))
      EXPECT_TRUE(Holds(fact, document.RunAt(*at).Format, document.ParaFormat({*at, 0}))) << sides[0] << ": " << fact;
  }
}

}  // namespace

TEST(Rtf, ReadsTheFilesOfOtherPrograms) {
  const std::string list = ReadFile(std::string(RtfSampleFolder) + "samples.tsv");
  int files = 0;
  for (std::string_view line : Split(list, '\n')) {
    const std::vector<std::string_view> cells = Split(line, '\t');
    if (line.empty() || line[0] == '#') continue;
    SCOPED_TRACE(cells[0]);
    TRtfResult result;
    const TRichText text = ReadRtf(ReadFile(RtfSampleFolder + std::string(cells[0])), &result);
    EXPECT_EQ(result, rtfWhole);
    const std::string expected = ReadFile(RtfSampleFolder + std::string(cells[1]));
    if (cells[2] == "lines")
      EXPECT_EQ(Utf8Of(text) + "\n", expected);
    else
      EXPECT_EQ(WordsOf(Utf8Of(text)), WordsOf(expected));
    CheckFacts(text, cells[4]);
    EXPECT_TRUE(ReadRtf(WriteRtf(text)) == text);
    ++files;
  }
  EXPECT_EQ(files, 10);
  EXPECT_NE(Utf8Of(Sample("libreoffice-formats.rtf")).find("2.\tTrot"), std::string::npos);
}

TEST(Rtf, ReadsText) {
  const std::pair<const char*, const char*> cases[] = {
      {R"(a\emdash b\lquote c\rquote\~d\_e\-f)", "a\u2014b\u2018c\u2019\u00A0d\u2011e\u00ADf"},
      {R"(\uc0\u937 x\uc2\u937\'4f\'6dy{\uc1\u937?}\u937 abz)", "\u03A9x\u03A9y\u03A9\u03A9z"},
      {R"(\u55357?\u56372?\u-10179?!\u128052?)", "\U0001F434\uFFFD!\U0001F434"},
      {R"({\u937}x)", "\u03A9x"},
      {R"({\fonttbl{\f1\fcharset128 \'82\'6c\'82\'72;}}\f1\'94n\'83\\\'83\{\'b1)", "\u99AC\u30BD\u30DC\uFF71"},
      {R"({\fonttbl\f0\fcharset134 A;\f1\fcharset161 B;}\f0\'c2\'ed\f1\'e1)", "\u9A6C\u03B1"},
      {R"(\ansicpg1251\'ea\'ee\'ed\'fc)", "\u043A\u043E\u043D\u044C"},
      {R"(\mac caf\'8e)", "caf\u00E9"},
      {R"(a{\*\new {b}\bin2 }}}c{\info{\title d}}{\v e}\unheard9 f)", "acf"},
      {R"({\upr{?}{\*\ud{\u937?}}})", "\u03A9"},
      {R"(\trowd a\cell\cell b\cell\row c\cell\row d\page e)", "a\t\tb\nc\nd\ne"},
      {R"(\trowd a\cell{\listtext\tab b\cell}{\listtext 1.\tab\cell}c\row)", "a\t b\t1. \tc\n"},
      {R"(\trowd{\listtext 1.\tab}a\cell{\listtext 2.\tab}b\cell{\listtext\'95\tab}c\cell\row d)",
       "1. a\t2. b\t\u2022 c\nd"},
      {R"(\trowd\cell a\cell\row\trowd\cell\cell\row\trowd b\cell\cell\row c)", "\ta\nb\nc"},
      {"a\\\nb\r\nc\\'00\\'07d\\u0?e\\par\\par", "a\nbcde\n"},
      {R"({\field{\*\fldinst PAGE}{\fldrslt 4}})", "4"},
      {R"({\pntext 3.\tab}{\*\pn\pnlvlbody\pndec{\pntxta .}}x\par{\listtext o\tab}y)", "3.\tx\ny"},
      {R"(\trowd{\listtext\tab}a\cell{\listtext\tab}b\cell\row)", "a\tb\n"},
      {R"(\trowd a\cell\row)", "a"},
      {R"(\trowd\intbl a\par b\cell\cell c\line\par{\pntext 1.\tab}d\par\cell e\cell\row\pard\par f)",
       "a\t\tc\te\nb\n\t\t1. d\n\nf"},
      {R"(a{\field{\*\fldinst{ EQ \\* jc3 \\o\\al(\\s\\up 11(guide),(word))}}{\fldrslt{}}}b)", "a(word)b"},
      {R"({\field{\*\fldinst EQ \\s\\up 1(a))}{\fldrslt b}}{\field{\*\fldinst EQ \\s\\up}{\fldrslt c}})", "bc"},
      {R"({\listtext\pard\plain \tab}\ls1 A heading\par{\listtext  2.\tab}b)", "A heading\n2.\tb"}};
  for (const auto& [body, text] : cases) {
    TRtfResult result;
    EXPECT_EQ(Utf8Of(ReadRtf("{\\rtf1 " + std::string(body) + "}", &result)), text) << body;
    EXPECT_EQ(result, rtfWhole) << body;
  }
}

TEST(Rtf, AListWithoutMarksHasItsBulletsInTheTable) {
  const TRichText text = ReadRtf(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0}{\listlevel\levelnfc23}\listid7}})"
                                 R"({\*\listoverridetable{\listoverride\listid7\ls1}}\ls1 a\par\ilvl1 b\par\pard c})");
  ASSERT_EQ(text.Paragraphs.size(), 3u);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(text.Paragraphs[i].Format.Numbering, i == 1 ? nuBullet : nuNone);
}

// As a spreadsheet copies it: each number is right-aligned, the letters are smaller there, and no font is named.
TEST(Rtf, TheCellsOfATableStandBelowEachOther) {
  const std::string row = R"(\trowd\cellx700\cellx1400\cellx2100\cellx2800\pard\plain\intbl)";
  const TRichText text =
      ReadRtf("{\\rtf\\ansi{" + row + R"(\ql\b Rank\cell\ql Class\cell\ql Points\cell\ql{\ul By}\cell\row)" + row +
                  R"(\qr 1\cell\ql Western Pleasure\cell\qr 12\cell\ql\ul Ann\cell\row)" + row +
                  R"(\qr 11\cell\cell\qr 5\cell\ql Bob\cell\row}})",
              nullptr, {.Face = "Arial"});
  const TRichLayout layout(text, 600);
  const auto place = [&](const char* word) {
    const int at = *layout.Document().Find(Utf8ToWide(word), {0, layout.Document().Length()}, {soWholeWord});
    const int last = at + static_cast<int>(std::string_view(word).size()) - 1;
    return std::pair(layout.CharRect(at).Left, layout.CharRect(last).Right);
  };
  EXPECT_EQ(layout.LineCount(), 4) << "the last one for what is written below the table";
  for (const char* first : {"Rank", "1", "11"}) EXPECT_EQ(place(first).first, 0) << first;
  EXPECT_EQ(place("Class").first, place("Western").first);
  EXPECT_GT(place("Points").first, place("Pleasure").second);
  for (const char* points : {"12", "5"}) EXPECT_NEAR(place(points).second, place("Points").second, 1) << points;
  for (const char* judge : {"Ann", "Bob"}) EXPECT_EQ(place(judge).first, place("By").first) << judge;
  EXPECT_EQ(text.Paragraphs.at(1).Runs.at(0).Format, (TCharFormat{.Face = "Arial"})) << "no line below the gap";
  EXPECT_EQ(text.Paragraphs.at(3), (TParagraph{{{u"", {.Face = "Arial"}}}}));
}

TEST(Rtf, ARowTakesItsIndentsFromTheFirstCellAndGivesNothingToTheTextBelow) {
  const TRichText text = ReadRtf(R"({\rtf1\trowd\li300\qc a\cell\pard\qr{\listtext\'95\tab}5.00\cell\row\pard b})");
  EXPECT_EQ(text.Paragraphs.at(0).Format.StartIndent, 300);
  EXPECT_EQ(text.Paragraphs[0].Format.Alignment, paLeft);
  EXPECT_EQ(text.Paragraphs[0].Format.Numbering, nuNone);
  EXPECT_EQ(text.Paragraphs.at(1).Format, TParaFormat());
}

TEST(Rtf, AWideTableFitsOnThePage) {
  std::string rtf = "{\\rtf1", cells;
  for (int i = 1; i <= 10; ++i) rtf += "\\cellx" + std::to_string(i * 2000), cells += std::to_string(i) + "\\cell ";
  TRichLayout layout(ReadRtf(rtf + " " + cells + "\\row " + cells + "\\row}"), 602);  // A4 between margins of an inch
  EXPECT_EQ(layout.LineCount(), 3);
}

// As word processors write a picture with its caption, and any text that they keep in a frame.
TEST(Rtf, ATextBoxStandsInFrontOfItsParagraph) {
  const std::string shape = R"({\shp{\*\shpinst{\sp{\sn pib}{\sv {\pict\pngblip 00}}}}})";
  const std::string box = R"({\shp{\*\shpinst{\sp{\sn shapeType}{\sv 202}}{\shptxt\i )" + shape +
                          R"(Star\par\trowd 1\cell 2\cell\row\pard}}{\shprslt{\*\do Star}}})";
  const TRichText text = ReadRtf(R"({\rtf1 a\par\qc\b b)" + box + R"(c\par\pard\trowd 1\cell )" + box +
                                 R"(2\cell\row\pard )" + shape + R"({\v )" + box + "}}");
  EXPECT_EQ(Utf8Of(text), "a\n\nStar\n1\t2\nbc\n\nStar\n1\t2\n1\t2\n");
  EXPECT_EQ(ObjectsOf(text), std::vector(3, shape));
  EXPECT_EQ(text.Paragraphs.at(1).Runs.back().Format.Attributes, TCharAttributes{caItalic});
  EXPECT_EQ(text.Paragraphs[1].Format, TParaFormat());
  EXPECT_EQ(text.Paragraphs.at(3).Format.Alignment, paCenter);
  EXPECT_EQ(text.Paragraphs[3].Runs.size(), 1u) << "all of it bold";
  EXPECT_EQ(Utf8Of(ReadRtf(R"({\rtf1 a{\shp{\*\shpinst{\shptxt b{\shp{\shptxt c)")), "c\nb\na");
}

TEST(Rtf, AListEntryMayStandWhereItsMarkShould) {
  const TRichText text = ReadRtf(
      R"({\rtf1 Take:\par{\listtext\pard\li700{\*\listtag0}\tab the {\b saddle}{\pict 00}{\par}\n}{\listtext\tab a )"
      R"({\field{\*\fldinst HYPERLINK "http://b"}{\fldrslt rug}}\par and }{\listtext 1.\tab}food\par{\listtext\tab hay}})");
  EXPECT_EQ(Utf8Of(text), "Take:\n\tthe saddle\n\ta rug\n1.\tand food\n\thay");
  EXPECT_EQ(text.Paragraphs.at(1).Format.StartIndent, 700);
  EXPECT_EQ(text.Paragraphs[1].Runs.at(1).Format.Attributes, TCharAttributes{caBold});
  EXPECT_EQ(text.Paragraphs[2].Runs.at(1).Format.Link, "http://b");
}

TEST(Rtf, SaysWhatItCouldNotReadWholly) {
  const struct {
    std::string Bytes;
    TRtfResult Result;
    const char* Text;
  } cases[] = {{"", rtfNotRtf, ""},
               {"caf\xE9\r\n{b}", rtfNotRtf, "caf\u00E9\n{b}"},
               {std::string("{\\rtf1 a}}\r\n\0", 13), rtfWhole, "a"},
               {"{\\rtf1 a{\\b b", rtfDamaged, "ab"},
               {"{\\rtf1 a} more}", rtfDamaged, "a"},
               {"{\\rtf1 a{\\pict 00", rtfDamaged, "a"},
               {"{\\rtf1 a{\\*\\open b}", rtfDamaged, "a"},
               {"{\\rtf1 a\\bin999999999999 b}", rtfDamaged, "a"},
               {"{\\rtf1 a" + std::string(100'000, '{') + "b" + std::string(100'000, '}') + "c}", rtfWhole, "abc"}};
  for (const auto& one : cases) {
    TRtfResult result;
    const TRichText text = ReadRtf(one.Bytes, &result);
    EXPECT_EQ(Utf8Of(text), one.Text) << one.Bytes.substr(0, 30);
    EXPECT_EQ(result, one.Result) << one.Bytes.substr(0, 30);
    EXPECT_TRUE(ObjectsOf(text).empty());
  }
}

TEST(Rtf, ReadsAgainAllThatItWrites) {
  const TCharFormat loud{"Caf\xE9; {Sans}",
                         170,
                         {caBold, caItalic, caUnderline, caStrikeOut, caProtected, caSuperscript},
                         RGB(1, 2, 3),
                         clYellow,
                         238,
                         2};
  const TCharFormat link{"Arial", 200, {caLink, caSubscript}, clBlack, clNone, 0, 1, "file:\\a \"b\" \u0142"};
  const TParaFormat wide{
      nuBullet, paJustify, 100, -40, 300, 20, 30, 260, lsExactly, {500, 900}, {tkRightTab, tkCenterTab}};
  const TRichText text{
      {{{{u" {a}\\\t\u00EA\u20AC\u0142\U0001F434\u2028 1", loud}, {u"x", link}, {u"9\u00E9", {}}}, wide},
       {{{u"", loud}}, {nuNone, paCenter, 0, 0, 0, 0, 0, 30, lsMultiple}},
       {{{u"", {}}}, {nuBullet, paRight, 0, 720, 0, 0, 0, 400, lsAtLeast}}}};
  const std::string rtf = WriteRtf(text);
  EXPECT_TRUE(rtf.starts_with("{\\rtf1\\ansi"));
  EXPECT_TRUE(ReadRtf(rtf) == text) << rtf;
}

// Others lose the words behind raised letters up to the end of a group, those of a link whose address is in no group,
// the letter behind a plain "?", and the width of two blanks.
TEST(Rtf, WritesSoThatOthersReadIt) {
  const TCharFormat plain{"Arial"}, raised{"Arial", 240, {caSuperscript}};
  const TCharFormat link{.Face = "Arial", .Attributes = {caLink}, .Link = "http://a"};
  const TRichText text{{{{{u"2", plain}, {u"nd", raised}, {u" try.  It", plain}}},
                        {{{u"", raised}}},
                        {{{u"B\u0142\u0119kit", plain}, {u"page", link}}}}};
  const std::string rtf = WriteRtf(text);
  for (const char* part : {R"(2{\plain\f0\fs24\super nd}\plain)", R"({\plain\f0\fs24\super \par})", R"(. \u32\'3fIt)",
                           R"(B\u322\'3f\u281\'3fkit)", R"({\*\fldinst{HYPERLINK "http://a"}})"})
    EXPECT_NE(rtf.find(part), rtf.npos) << part << " in " << rtf;
  EXPECT_TRUE(ReadRtf(rtf) == text);
}

TEST(Rtf, WordsFromTheRightHaveFormatsOfTheirOwn) {
  const TRichText text = ReadRtf(R"({\rtf1 {\ltrch\fs20 \rtlch\ab\ai\afs30 \u1513?}{\rtlch\ab\afs30 \ltrch\fs20 a}})");
  ASSERT_EQ(text.Paragraphs.at(0).Runs.size(), 2u);
  EXPECT_EQ(text.Paragraphs[0].Runs[0].Format, (TCharFormat{.Size = 300, .Attributes = {caBold, caItalic}}));
  EXPECT_EQ(text.Paragraphs[0].Runs[1].Format, (TCharFormat{.Size = 200}));
}

TEST(Rtf, LettersMovedUpOrDownAreRaisedOrLowered) {
  const TRichText text = ReadRtf(R"({\rtf1 2{{\*\updnprop8000}\up8 nd}{\dn2 2}\up x\up0 y})");
  std::vector<TCharAttributes> scripts;
  for (const TTextRun& run : text.Paragraphs.at(0).Runs) scripts.push_back(run.Format.Attributes);
  EXPECT_EQ(scripts, (std::vector<TCharAttributes>{{}, {caSuperscript}, {caSubscript}, {caSuperscript}, {}}));
}

TEST(Rtf, KeepsHiddenWordsButNotDeletedOnes) {
  const TRichText text = ReadRtf(R"({\rtf1 a\v caf\'e9 \u322?\v0 b{\v c}{\v d}{\deleted\v0 e}})");
  std::vector<std::u16string> hidden;
  for (const TTextRun& run : text.Paragraphs.at(0).Runs) hidden.push_back(run.Hidden);
  EXPECT_EQ(hidden, (std::vector<std::u16string>{u"", u"caf\u00E9 \u0142", u"", u"c", u"d"}));
  EXPECT_EQ(Utf8Of(text), "ab");
  EXPECT_TRUE(ReadRtf(WriteRtf(text)) == text);
}

TEST(Rtf, ANegativeSpacingDoesNotComeBackAsAnotherRule) {
  for (const int rule : {lsAtLeast, lsExactly, lsMultiple}) {
    const TRichText text{{{{{u"a"}}, {.LineSpacing = -20, .LineSpacingRule = rule}}}};
    EXPECT_EQ(ReadRtf(WriteRtf(text)).Paragraphs.at(0).Format, TParaFormat{}) << rule;
  }
}

TEST(Rtf, KeepsPicturesByteForByteAndShowsThem) {
  const std::string binary("{\\pict\\wbitmap0\\bin4 }\0\\{}", 26);
  EXPECT_EQ(ObjectsOf(ReadRtf(WriteRtf(ReadRtf("{\\rtf1 " + binary + "}")))), std::vector{binary});
  EXPECT_TRUE(RtfPicture(binary).Empty());

  const std::string file = ReadFile(std::string(RtfSampleFolder) + "plain-picture-object.rtf");
  for (const std::string& object : ObjectsOf(ReadRtf(WriteRtf(ReadRtf(file))))) {
    EXPECT_NE(file.find(object), std::string::npos);
    EXPECT_EQ(RtfPictureSize(object), (TSize{12, 8}));
    EXPECT_EQ(RtfPicture(object).Pixel(0, 7), RGB(0x3D, 0x33, 0x4B));
  }
  const std::string png = ObjectsOf(Sample("libreoffice-mixed.rtf")).at(0);
  EXPECT_EQ(RtfPicture(png).Width(), 37);
  EXPECT_EQ(RtfPictureSize(png), (TSize{38, 23}));
}

// It is asked for at each repaint.
TEST(Rtf, TheSizeOfAPictureComesBeforeItsData) {
  const std::string picture = "{\\pict\\jpegblip\\picwgoal1500\\pichgoal750 " + std::string(1 << 20, 'f') + "}";
  TRtfLexer lexer(picture);
  while (lexer.Next().Kind != TRtfToken::Plain) continue;
  EXPECT_LT(lexer.Position(), 10'000u);
  EXPECT_EQ(RtfPictureSize(picture), (TSize{100, 50}));
}

TEST(Rtf, SurvivesDamage) {
  std::mt19937 random(15);
  for (const std::string& sample : RtfSamples())
    for (int round = 0; round < 12; ++round) {
      const std::string rtf = DamagedRtf(sample, random);
      ASSERT_EQ(TryRtf(rtf, random), "") << rtf;
    }
}

TEST(RichText, NoControlCharacterCostsAWord) {
  const std::u16string pasted(u"one\0two\x0Cthree\x1A four\r\nfi\x02ve\vsix\xD83D\uFFFC", 33);
  EXPECT_EQ(Utf8Of(ReadRtf(WriteRtf(RichTextOf(pasted)))), "one two\nthree four\nfi ve\nsix\uFFFD");
}
