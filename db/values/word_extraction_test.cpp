/*
 * Checks how texts are split, merged and counted, and what the default parameters contain. The
 * split tests go through one helper that flattens the word list to "word:count " pairs, so an
 * expectation shows order, spelling and count at once.
 */
#include "db/values/word_extraction.h"

#include <gtest/gtest.h>

namespace {

std::string Words(std::string_view text, bool allow_wildcard = false, std::uint16_t language = 0) {
  const TLanguageStringList words = ExtractTextWords(text, GetDefaultTextIndexParams(language, 0), allow_wildcard);
  std::string all;
  for (int i = 0; i < words.Count(); ++i) all += words[i] + ":" + std::to_string(words.Number(i)) + " ";
  return all;
}

TEST(WordExtraction, SplitsTexts) {
  // The apostrophe is in neither set and vanishes inside the word, while the hyphen separates.
  EXPECT_EQ(Words("Don't stop-me now"), "Dont:1 me:1 now:1 stop:1 ");
  EXPECT_EQ(Words("the, The and THE"), "and:1 the:3 ");
  EXPECT_EQ(Words("HORSE horse HORSE Mare"), "HORSE:3 Mare:1 ") << "as it is spelled first";
  EXPECT_EQ(Words("data*", true), "data*:1 ");
  EXPECT_EQ(Words("data*"), "data:1 ");
  EXPECT_EQ(Words(std::string(70, 'x')), std::string(60, 'x') + ":1 ");
  EXPECT_EQ(Words(" ''' -- "), "");
  // In language 0x409 the accented and the plain spelling compare equal, so they merge under the
  // first.
  EXPECT_EQ(Words("caf\xE9 cafe", false, 0x409), "caf\xE9:2 ");

  std::string many;
  // Each spelling occurs 35000 times, below the cap; only their sum of 70000 reaches it.
  for (int i = 0; i < 70000; ++i) many += i % 2 ? "a " : "A ";
  EXPECT_EQ(Words(many), "A:65535 ");
}

TEST(WordExtraction, HasDefaults) {
  const TTextIndexParams params = GetDefaultTextIndexParams(0, 0);
  EXPECT_EQ(params.StopWords.Count(), 22);
  std::string spaces;
  for (char c = 1; c <= 32; ++c) spaces += c;
  EXPECT_EQ(CharSetToStr(params.SpaceChars), spaces + "*+,-./:;<=>\\`");
  EXPECT_EQ(StrToCharSet(CharSetToStr(params.IncludeChars)), params.IncludeChars);
  EXPECT_FALSE(params.IncludeChars.Has('\xFF') || params.IncludeChars.Has('\0') || params.SpaceChars.Has('\0'));
  EXPECT_TRUE(StrToCharSet("").IsEmpty());
  // Character 9 is bit 9 % 8 = 1 of byte 9 / 8 = 1, hence the value 2.
  EXPECT_EQ(StrToCharSet("\x09").Bits[1], 2) << "as stored in index files";
}

}  // namespace
