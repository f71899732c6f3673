#include "controls/themed/base/string_tools.h"

#include <gtest/gtest.h>

#include "controls/themed/base/stream_tools.h"
#include "controls/themed/base/system_tools.h"
#include "controls/themed/base/text_forms.h"
#include "controls/themed/base/tints.h"
#include "platform/ui/testing.h"

using namespace std::string_literals;

namespace themed {
namespace {

TEST(StringTools, CountFromOneAndClip) {
  std::string text = "abcab";
  EXPECT_TRUE(LastPos("ab", text) == 4 && LastPos("", text) == 0 && LastPosWide(u"b", u"abb") == 3);
  EXPECT_TRUE(WidePos(u"b", u"abb") == 2 && WidePos(u"=", u"ab") == 0 && WidePos(u"", u"ab") == 0);
  EXPECT_TRUE(StrAtPos(text, 4, "ab") && StrAtPos(text, 5, "") && !StrAtPos(text, 6, "") && !StrAtPos(text, 0, "a"));
  EXPECT_TRUE(PCharStartsWith(nullptr, nullptr) && !PCharStartsWith(nullptr, "") && !PCharStartsWith("a", "ab"));
  EXPECT_TRUE(ReplaceFirst(text, "ab", "x") && !ReplaceFirst(text, "q", "x"));
  EXPECT_EQ(CutStr(text, 3, 99), "ab");
  EXPECT_EQ(text, "xc");
  std::u16string wide = u"abc";
  DeleteWide(wide, 0, 2), DeleteWide(wide, 9, 1), DeleteWide(wide, 2, -1);
  EXPECT_EQ(CutWide(wide, 2, 1) + CopyWide(wide, -4, 1) + CopyWide(wide, 9, 1), u"ba");
  EXPECT_EQ(TrimWide(u"\t\u00A0a \n"), u"\u00A0a");
  EXPECT_TRUE(CompareWideOrdinal(u"a", u"ab") == -1 && CompareWide(u"", u"") == 0 &&
              CompareWide(u"\xFFFF", u"") == 65535);
}

TEST(StringTools, BuffersEndWithAZero) {
  char16_t buffer[8];
  FillWideChars(buffer, 8, u'?');
  EXPECT_EQ(WideBufferToStr(CopyWideBufferMax(buffer, u"abcdef", 2)), u"ab");
  AppendWideBuffer(buffer, u"ab");
  EXPECT_TRUE(FindWideChar(buffer, u'b') == buffer + 1 && FindLastWideChar(buffer, u'b') == buffer + 3);
  EXPECT_TRUE(FindWideChar(buffer, 0) == buffer + 4 && !FindWideChar(buffer, u'?'));
  EXPECT_TRUE(FindWideBuffer(buffer, u"ba") == buffer + 1 && !FindWideBuffer(buffer, u"") &&
              !FindWideBuffer(nullptr, u"a"));
  MoveWideChars(buffer, buffer + 1, 5);
  EXPECT_EQ(CompareWideBuffers(buffer, u"aabab"), 0);
  EXPECT_EQ(CopyWideBufferEnd(buffer, u"xyz"), buffer + 3);
}

TEST(TextForms, Hexadecimal) {
  const std::pair<const char*, int> numbers[] = {{"$FF", 255}, {"-1a", -26}, {" 7f ", 127}, {"1FFFFFFFF", -1}};
  for (const auto& [text, number] : numbers) EXPECT_EQ(HexToInt(text), number);
  for (const char* text : {"", "$", "-", "G", " $1"}) EXPECT_THROW(HexToInt(text), EConvertError) << text;
  EXPECT_EQ(HexToIntDef("xyz", 5), 5);

  EXPECT_EQ(DataToHexText("\1\2\xFF"), "454C 3 01 02 FF ");
  EXPECT_EQ(HexTextToData("454C 2 $41 142 zz"), "AB");
  EXPECT_EQ(HexTextToData(DataToHexText("")), "");
  for (const char* text : {"454C", "454C ", "454D 0 ", "454C 4 01 02", "454C 2 01 ", "454C 7FFFFFFF 00", "454C -1 00"})
    EXPECT_FALSE(HexTextToData(text)) << text;
}

TEST(StreamTools, WhatCannotBeReadLeavesTheText) {
  TMemoryStream stream;
  WriteStringToStream(stream, ""), WriteWideStringToStream(stream, u"\u03A9");
  WriteTextLine(stream, "a"), WriteTextLine(stream, "b\r\n");
  EXPECT_EQ(stream.Bytes(), "\0\0\0\0\1\0\0\0\xA9\3a\r\nb\r\n"s);
  std::string text = "x";
  std::u16string wide;
  stream.SetPosition(0);
  EXPECT_TRUE(ReadStringFromStream(stream, text) && text.empty() && ReadWideStringFromStream(stream, wide));
  for (const std::string& bytes : {"\xFF\xFF\xFF\xFF"s, "\1\0"s, "\xFF\xFF\xFF\x7Fxy"s}) {
    TMemoryStream narrow_one(bytes), wide_one(bytes);
    EXPECT_FALSE(ReadStringFromStream(narrow_one, text = "kept") || ReadWideStringFromStream(wide_one, wide));
    EXPECT_TRUE(text == "kept" && wide == u"\u03A9");
  }
}

TEST(SystemTools, SmallServices) {
  EXPECT_EQ(tints::LightenColor(clBlack, 50), RGB(128, 128, 128));
  EXPECT_EQ(tints::DarkenColor(RGB(255, 200, 60), 200), RGB(255, 90, 182)) << "the last one wraps";
  EXPECT_EQ(CRC32Table()[128], 0xEDB88320);
  EXPECT_EQ(CenterRect(10, 30, 4, 4), (TRect{10, 0, 19, 3}));
  bool ran = false;
  Post(&Application(), [&] { ran = true; });
  OnProcessMessages(nullptr);
  EXPECT_TRUE(ran);
}

}  // namespace
}  // namespace themed
