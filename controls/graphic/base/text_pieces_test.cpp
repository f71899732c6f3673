/*
 * Pins down the edge cases of the text and list routines: positions, pieces, tokens and lines with
 * colours. Two lambdas run a whole text through the routines and join the results with "|", so
 * that one string shows each piece or token, the empty ones too. Some expectations join or add
 * several results and compare them once.
 */
#include "controls/graphic/base/text_pieces.h"

#include <gtest/gtest.h>

#include "platform/graphics/font.h"

namespace {

TEST(TextPieces, AreFoundBetweenSeparators) {
  const auto pieces = [](std::string_view text, std::string_view separator) {
    std::string all;
    const int count = fcCountPieces(text, separator);
    for (int i = 0; i < count; ++i) all += fcGetPiece(text, separator, i) + "|";
    // An index of -1 and one just past the last piece both give an empty text.
    EXPECT_EQ(fcGetPiece(text, separator, count) + fcGetPiece(text, separator, -1), "");
    return all;
  };
  EXPECT_EQ(pieces("", "\r\n"), "");
  EXPECT_EQ(pieces("one", "\r\n"), "one|");
  EXPECT_EQ(pieces("one\r\ntwo\r\n", "\r\n"), "one|two||");
  EXPECT_EQ(pieces(",a,,b", ","), "|a||b|");
  // "--" is found at 2 and at 3, so the middle piece would end before it begins and comes out
  // empty.
  EXPECT_EQ(pieces("a---b", "--"), "a||b|") << "two that overlap";
  EXPECT_EQ(pieces("ab", ""), "ab|");
}

TEST(TextPieces, CountFromOne) {
  EXPECT_EQ(fcPosFrom("a", "banana", 2), 2);
  EXPECT_EQ(fcPosFrom("a", "banana", 3), 4);
  EXPECT_EQ(fcPosFrom("a", "banana", 70), 0);
  EXPECT_EQ(fcPosNth("ana", "banana", 1), 4);
  EXPECT_EQ(fcPosNth("ana", "banana", 2) + fcPosNth("ana", "banana", -1), 0);
  EXPECT_EQ(fcCopyRange("saddle", 2, 5), "add");
  EXPECT_EQ(fcCopyRange("saddle", 4, 0), "dle");
  EXPECT_EQ(fcCopyRange("saddle", 5, 2) + fcCopyRange("saddle", 9, 12) + fcCopyRange("", 1, 0), "");
}

TEST(TextPieces, LoseBlanksAndMarks) {
  std::string text = " \t\nbay \t", blank = " \t";
  fcTrimBlanks(text);
  fcTrimBlanks(blank);
  EXPECT_EQ(text + blank, "\nbay");
  EXPECT_EQ(fcStripAccelerators("&Tack && &&&Feed&"), "Tack & &Feed");
}

TEST(TextPieces, ATokenIsAWordOrWhatStandsBetween) {
  const auto tokens = [](std::string_view text, TSet<TfcTokenOption> options, std::string_view delimiters) {
    std::string all;
    for (int at = 1; at <= std::ssize(text);) all += fcGetToken(text, at, options, delimiters) + "|";
    return all;
  };
  // The word of one letter swallows the blank behind it, while the blank behind "bc" is a token by
  // itself.
  EXPECT_EQ(tokens("a bc de", {}, " \t"), "a|bc| |de|");
  EXPECT_EQ(tokens("  ab \"c d\" \"open", {fcSkipBlanks, fcQuoted}, ""), "ab|\"c d\"|\"open|");
  EXPECT_EQ(tokens("\"c d\"\"", {fcQuoted, fcStripQuotes}, ""), "c d||");
  EXPECT_EQ(tokens("ab cd,ef", {fcTakeBlanks}, ","), "ab cd|,|ef|");
  // Behind "ab" only blanks remain: they are skipped, and the last token is empty.
  EXPECT_EQ(tokens("ab  ", {fcSkipBlanks}, ""), "ab||");
}

TEST(TextPieces, OfListsOfColours) {
  TStringList list;
  TFont object;
  list.Add("Sky = 00ff8000 ", &object);
  list.Add("plain");
  list.Add("Bay=12");
  EXPECT_EQ(fcListValue(list, 0), "00ff8000");
  EXPECT_EQ(fcListValue(list, 1), "plain");
  EXPECT_EQ(fcListColor(list, 0), 0xff8000);
  EXPECT_THROW(fcListColor(list, 1), EConvertError);
  EXPECT_EQ(fcIndexOfListValue("12", list), 2);
  // This compares character codes, so both capitals come before "plain".
  fcQuickSortList(list, 0, 2, [](const std::string& a, const std::string& b) { return a.compare(b); });
  EXPECT_EQ(list.CommaText(), "Bay=12,\"Sky = 00ff8000 \",plain");
  EXPECT_EQ(list.Object(0), &object) << "only the texts move";
}

}  // namespace
