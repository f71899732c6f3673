/*
 * Checks the text functions on short literals, most of them at the edges: empty texts, a separator
 * at the end, quotes that nothing closes, characters that do not occur. Tokens and Words run a
 * cursor through a whole text and collect the answers, so that a test can compare the complete
 * list. They end differently: Tokens stops when `pos` turns negative and so keeps empty parts,
 * whereas Words stops at the first empty answer.
 */
#include "controls/services/string_routines.h"

#include <gmock/gmock.h>

#include <vector>

using testing::ElementsAre;

namespace {

std::vector<std::string> Tokens(std::string_view text, std::string_view separator) {
  std::vector<std::string> tokens;
  // The test of `pos` comes before each call, so even an empty text is asked once and gives one
  // empty part.
  for (int pos = 0; pos >= 0;) tokens.push_back(GetNextToken(text, separator, pos));
  return tokens;
}

std::vector<std::string> Words(std::string_view text, TScanOptions options) {
  std::vector<std::string> words;
  int pos = 0;
  for (std::string word; !(word = ScanToken(text, pos, options, ";=")).empty();) words.push_back(word);
  return words;
}

TEST(StringRoutines, TokensBetweenSeparators) {
  EXPECT_THAT(Tokens("a;b;", ";"), ElementsAre("a", "b", ""));
  EXPECT_THAT(Tokens("", ";"), ElementsAre(""));
  EXPECT_THAT(Tokens("x or y OR z", "or"), ElementsAre("x", "y", "z"));
  EXPECT_THAT(Tokens("xory", "or"), ElementsAre("xory"));
  // One behind the end of "a;b": the position is cut down to the size, and the answer is an empty
  // last part.
  int pos = 4;
  EXPECT_EQ(GetNextToken("a;b", ';', pos), "");
  EXPECT_EQ(pos, -1);
}

TEST(StringRoutines, WordsAndDelimiters) {
  EXPECT_THAT(Words("ab;cd", {}), ElementsAre("ab", ";", "cd"));
  EXPECT_THAT(Words("a;c", {}), ElementsAre("a", "c"));
  EXPECT_THAT(Words("  name = \"My Horse\"", {scSkipBlanks, scQuoted}), ElementsAre("name", "=", "\"My Horse\""));
  EXPECT_THAT(Words("\"My Horse\" x", {scSkipBlanks, scQuoted, scStripQuotes}), ElementsAre("My Horse", "x"));
  EXPECT_THAT(Words("\"open", {scQuoted, scStripQuotes}), ElementsAre("open"));
  EXPECT_THAT(Words("My Horse=1", {scWithBlanks}), ElementsAre("My Horse", "=", "1"));
}

TEST(StringRoutines, WordsOfAStatement) {
  const std::string_view text = "SELECT A, 'it is' FROM T.B  WHERE N=10";
  std::vector<std::string> words;
  int pos = 0;
  for (std::string word; !(word = GetNextSQLToken(text, pos)).empty();) words.push_back(word);
  // "A" and "N" are single letters, so the comma and the "=" behind them are passed over and do
  // not appear in the list.
  EXPECT_THAT(words, ElementsAre("SELECT", "A", "'it is'", "FROM", "T.B", "WHERE", "N", "10"));
  pos = 0;
  EXPECT_EQ(GetNextSQLToken(" 'open", pos), "");
  // The blank before the quote has been passed over, so `pos` is 1 and not 0.
  EXPECT_EQ(pos, 1) << "at the quote";
}

TEST(StringRoutines, LinesAsOneText) {
  TStrings lines;
  EXPECT_EQ(StringsToPChar(lines, true), "");
  lines.SetText("SELECT *\r\nFROM Horse");
  EXPECT_EQ(StringsToPChar(lines, true), "SELECT * FROM Horse");
  EXPECT_EQ(StringsToPChar(lines, false), "SELECT *\r\nFROM Horse");
}

TEST(StringRoutines, StacksGiveBackTheLastFirst) {
  TStackStr texts;
  texts.Push("a");
  texts.Push("b");
  EXPECT_EQ(texts.Pop(), "b");
  EXPECT_EQ(texts.Pop(), "a");
  EXPECT_EQ(texts.Pop(), "");
  TStackPtr objects;
  TStrings one;
  objects.Push(&one);
  EXPECT_EQ(objects.Count(), 1);
  EXPECT_EQ(objects.Pop(), &one);
  EXPECT_EQ(objects.Pop(), nullptr);
}

TEST(StringRoutines, BaseNameOfAFile) {
  EXPECT_EQ(ExtractFileBaseName("C:\\rider\\app.setup.exe"), "app");
  // The dot in the folder's name must not count, so the folder has to go before the first dot is
  // sought.
  EXPECT_EQ(ExtractFileBaseName("/opt/rider.d/paddora"), "paddora");
}

TEST(StringRoutines, EndsAndSidesOfAText) {
  EXPECT_EQ(TrimRightChars("12.00", "0"), "12.");
  EXPECT_EQ(TrimRightChars("000", "0"), "");
  EXPECT_EQ(TrimLeftChars("000", "0"), "");
  // The trimming from the right stops at the line end, so the blank before it would stay as well.
  EXPECT_EQ(TrimSpacesAndTabs("\t a b\n \t"), "a b\n");
  EXPECT_EQ(TextBeforeChar("a=b=c", '='), "a");
  EXPECT_EQ(TextAfterChar("a=b=c", '='), "b=c");
  EXPECT_EQ(TextBeforeChar("abc", '='), "");
  EXPECT_EQ(TextAfterChar("abc", '='), "");
  EXPECT_EQ(CountChar("a=b=c", '='), 2);
}

}  // namespace
