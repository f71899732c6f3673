/*
 * Checks the LIKE matcher and the text and file name helpers with small literal cases. Like calls
 * the matcher in language 0 unless told otherwise, so most pattern cases compare plain bytes and
 * those with 0x409 go through the collation. The expected values also settle the edges: empty
 * texts, overlapping hits, dots in folder names.
 */
#include "db/values/text_helpers.h"

#include <gtest/gtest.h>

namespace {

bool Like(std::string_view value, std::string_view pattern, std::uint16_t language = 0) {
  return MatchLikePattern(language, 0, value, pattern);
}

TEST(LikePattern, Matches) {
  for (const char* pattern : {"a%", "%c", "a_c", "%", "%%", "abc%", "%b%", "abc", "abc%%", "%_%c", "___", "%%c", "_%_"})
    EXPECT_TRUE(Like("abc", pattern)) << pattern;
  for (const char* pattern : {"ab_c", "b%", "A%", "", "ab", "abcd", "%d%", "____", "%ab", "_%b"})
    EXPECT_FALSE(Like("abc", pattern)) << pattern;
  EXPECT_TRUE(Like("", "%"));
  EXPECT_TRUE(Like("", ""));
  EXPECT_FALSE(Like("", "_"));
  EXPECT_TRUE(Like("banana split", "%ana%s_li%"));
  EXPECT_TRUE(Like("aaab", "%ab")) << "the first a is not the one";
  // \x25 is a percent sign too, so the pattern has two wildcards in a row. The "%" in the value is
  // an ordinary character that they cover.
  EXPECT_TRUE(Like("100% wool", "1%\x25 wool"));
  EXPECT_TRUE(Like("caf\xE9", "%fe", 0x409)) << "without regard to the accent";
  EXPECT_FALSE(Like("caf\xE9", "%fe"));
  // The collation that overlooks the accent still tells capitals from small letters.
  EXPECT_FALSE(Like("CAFE", "%fe", 0x409));
}

TEST(LikePattern, EndsSoonOnManyWildcards) {
  // A matcher that went back to each earlier "%" would try a vast number of combinations here.
  // Going back to the last one alone, it passes the 30 groups and ends when no "b" is found.
  std::string pattern;
  for (int i = 0; i < 30; ++i) pattern += "%a_";
  EXPECT_FALSE(Like(std::string(20000, 'a'), pattern + "%b"));
}

TEST(TextHelpers, FindAndReplace) {
  EXPECT_EQ(SubStrPos("an", "banana"), 2);
  EXPECT_EQ(SubStrPos("x", "banana"), 0);
  EXPECT_EQ(CountSubStr("aa", "aaaa"), 2);
  // Inserted text is not searched again, or this would not end.
  EXPECT_EQ(ReplaceAllSubStr("a", "aa", "banana"), "baanaanaa");
  EXPECT_EQ(ReplaceAllSubStr("an", "", "banana!"), "ba!");
  // An empty text occurs nowhere.
  EXPECT_EQ(SubStrPos("", "banana"), 0);
  EXPECT_EQ(CountSubStr("", "banana"), 0);
  EXPECT_EQ(ReplaceAllSubStr("", "x", "banana"), "banana");
}

TEST(TextHelpers, CutTexts) {
  EXPECT_EQ(StrTrimChar("  x  ", ' '), "x");
  EXPECT_EQ(StrTrimChar("   ", ' '), "");
  EXPECT_EQ(StrTrimCharLeft("xxaxx", 'x'), "axx");
  EXPECT_EQ(StrTrimCharRight("xxaxx", 'x'), "xxa");
  EXPECT_EQ(RemoveLineBreaks("a\r\nb\n"), "ab");
  EXPECT_EQ(UndoubleQuotes('\'', "It''s \"\""), "It's \"\"");
  EXPECT_EQ(UndoubleQuotes('\'', "''''"), "''");
  // 0 is no quote, so pairs of both kinds are reduced.
  EXPECT_EQ(UndoubleQuotes(0, "''a\"\"'"), "'a\"'");
  EXPECT_EQ(SplitSpaceSeparated("the  and"), (std::vector<std::string>{"the", "", "and"}));
  EXPECT_TRUE(SplitSpaceSeparated("").empty());
  EXPECT_EQ(StoredText("ab\0c", 4), "ab");
  // No zero lies within the three bytes, so the room ends the text.
  EXPECT_EQ(StoredText("abcd", 3), "abc");
}

TEST(TextHelpers, NamesOfFiles) {
  EXPECT_EQ(RemoveFileExt("C:\\dir.x\\file"), "C:\\dir.x\\file");
  EXPECT_EQ(RemoveFileExt("Users.DAT", ".dat"), "Users");
  EXPECT_EQ(RemoveFileExt("Users.DAT", ".IDX"), "Users.DAT");
  EXPECT_EQ(RemoveFileExt(" Users.DAT "), "Users");
  EXPECT_EQ(ForceFileExt("Users", ".DAT", ".IDX"), "Users.IDX");
  EXPECT_EQ(ForceFileExt("Users.dat", ".DAT", ".IDX"), "Users.IDX");
  // ".2004" is not the extension to be replaced, so it counts as part of the name and the new one
  // is appended.
  EXPECT_EQ(ForceFileExt("Users.2004", ".DAT", ".IDX"), "Users.2004.IDX");
  EXPECT_EQ(ExtractBareFileName("C:\\data\\Users.DAT", ".DAT"), "Users");
  EXPECT_EQ(AddTrailingBackslash(" C:\\data "), "C:\\data\\");
  EXPECT_EQ(AddTrailingBackslash(""), "");
  EXPECT_EQ(RemoveTrailingBackslashes("\\home\\\\"), "\\home");
  EXPECT_EQ(TrimBackslashes("\\\\home\\"), "home");
  EXPECT_EQ(SlashesToBackslashes("/home/me"), "\\home\\me");
  EXPECT_FALSE(IsPathQualified("Users"));
  for (const char* name : {"", "C:Users", "Data\\Users"}) EXPECT_TRUE(IsPathQualified(name)) << name;
}

TEST(TextHelpers, CharactersOfNames) {
  for (char c : {'A', 'z', '_', '\x80', '\xFE'}) EXPECT_TRUE(IsIdentStartChar(c));
  // "@", "[", "`" and "{" are the direct neighbours of the two ranges of letters.
  for (char c : {'1', '!', ' ', '\xFF', '@', '[', '`', '{'}) EXPECT_FALSE(IsIdentStartChar(c));
  EXPECT_TRUE(IsIdentChar('9'));
}

}  // namespace
