/*
 * Checks comparison, letter case, character maps, formats and word lists, for language 0 and for
 * three Windows languages. The expected orders of those languages rest on ICU's rules, and the
 * escaped characters are bytes of the Western European code page 1252. Most cases pair a result by
 * bytes with a different one by language, so that a mix-up of the two paths shows.
 */
#include "db/values/collation.h"

#include <algorithm>
#include <thread>

#include <gtest/gtest.h>

#include "platform/core/locale.h"
#include "platform/core/text.h"

namespace {

// The low ten bits are the language, those above the country: 0x407 is 1 << 10 | 7.
constexpr std::uint16_t English = 0x409, German = 0x407, Danish = 0x406;

int Compare(std::uint16_t language, const char* a, const char* b, bool ignore_case = false, int length = 0) {
  return CompareLocaleStrings(language, 0, a, ignore_case, length, b);
}

TEST(Collation, ComparesBytesInLanguage0) {
  EXPECT_EQ(Compare(0, "b", "a"), 1);
  EXPECT_EQ(Compare(0, "abc", "abd", false, 2), 0);
  EXPECT_EQ(Compare(0, "ABC", "abc"), -1);
  EXPECT_EQ(Compare(0, "ABC", "abc", true), 0);
  EXPECT_EQ(Compare(0, "ab", "abc", true, 9), -1) << "a length beyond both texts";
  // As signed numbers 0xE4 would be -28 and come before 'z', which is 122.
  EXPECT_EQ(Compare(0, "z", "\xE4"), -1) << "bytes are unsigned";
  EXPECT_EQ(Compare(0, "\xE4", "\xC4", true), 0);
  EXPECT_EQ(CompareLocaleChars(0, 0, 'z', '\xE4'), -1);
}

TEST(Collation, ComparesByTheRulesOfALanguage) {
  // "\xE4" sorts with "a" and so before "z"; by bytes the answer would be -1.
  EXPECT_EQ(Compare(German, "z", "\xE4"), 1);
  EXPECT_EQ(Compare(German, "a", "\xE4"), 0) << "an accent added to a letter does not count";
  EXPECT_EQ(Compare(Danish, "z", "\xE5"), -1) << "but it does where it makes another letter";
  EXPECT_EQ(Compare(English, "horse", "Horse"), -1);
  EXPECT_EQ(Compare(English, "horse", "Horse", true), 0);
  EXPECT_EQ(Compare(English, "co-op", "coop"), -1) << "punctuation counts";
  EXPECT_EQ(CompareLocaleChars(English, 0, 'e', '\xE9'), 0);
  // By bytes 'B' (66) comes before 'a' (97).
  EXPECT_EQ(CompareLocaleChars(English, 0, 'B', 'a'), 1);
}

TEST(Collation, ChangesLetterCaseCharacterByCharacter) {
  // The literal is split because "\xDFe" would be read as one longer escape. \xDF has no capital
  // of one character and \xF7 is a division sign, so both stay.
  std::string text =
      "Stra\xDF"
      "e \xE4\xF8\xF7\x9A\x9C\x9E\xFF 1";
  LocaleUpperCase(0, 0, text);
  EXPECT_EQ(text,
            "STRA\xDF"
            "E \xC4\xD8\xF7\x8A\x8C\x8E\x9F 1");
  // Starts from the capitals made above, so the pair of calls also shows that nothing is lost on
  // the way back.
  LocaleLowerCase(German, 0, text);
  EXPECT_EQ(text,
            "stra\xDF"
            "e \xE4\xF8\xF7\x9A\x9C\x9E\xFF 1");
}

TEST(Collation, KnowsWhichLanguagesAreThere) {
  EXPECT_TRUE(IsLocaleInstalled(MakeLocaleId(0, 0)));
  EXPECT_TRUE(IsLocaleInstalled(MakeLocaleId(English, 0)));
  EXPECT_TRUE(IsLocaleInstalled(MakeLocaleId(German, 1))) << "with the order of telephone books";
  EXPECT_FALSE(IsLocaleInstalled(MakeLocaleId(0x3FF, 0)));
  EXPECT_FALSE(IsLocaleInstalled(MakeLocaleId(0xFFFF, 0)));
  EXPECT_EQ(MakeLanguageId(7, 1), German);
}

TEST(Collation, MapsCharactersInOrderForAllThreads) {
  const TCharMap& binary = GetLanguageCharMap(0, 0);
  EXPECT_EQ(binary[0], 0);
  EXPECT_EQ(binary[255], 255);

  // A new thread remembers no language, so all four go through the shared map. Each writes a slot
  // of its own, which is read only after the joins.
  const TCharMap* maps[4];
  std::vector<std::thread> threads;
  for (const TCharMap*& map : maps) threads.emplace_back([&map] { map = &GetLanguageCharMap(Danish, 0); });
  for (std::thread& thread : threads) thread.join();
  // Equal addresses show that the threads share one map and hold no copies.
  EXPECT_EQ(std::count(maps, maps + 4, maps[0]), 4) << "built once";

  const auto place = [&](char c) {
    return std::find(maps[0]->begin(), maps[0]->end(), static_cast<std::uint8_t>(c)) - maps[0]->begin();
  };
  EXPECT_LT(place('a'), place('B'));
  EXPECT_LT(place('z'), place('\xE5'));
  // Neighbours may be equal, as a letter and its accented form are, so 0 is allowed.
  for (std::size_t i = 1; i < 256; ++i)
    EXPECT_LE(CompareLocaleChars(Danish, 0, static_cast<char>((*maps[0])[i - 1]), static_cast<char>((*maps[0])[i])), 0);
}

TEST(Collation, GivesTheFormatsOfACountry) {
  const TLocale binary = GetLocaleFormatSettings(0, 0), german = GetLocaleFormatSettings(German, 0);
  EXPECT_EQ(binary.DecimalSeparator, '.');
  EXPECT_EQ(binary.DateSeparator, '-');
  EXPECT_EQ(german.DecimalSeparator, ',');
  EXPECT_EQ(german.DateSeparator, '.');
  EXPECT_EQ(german.TimeSeparator, ':');
  // Only the first letter is checked: day first here, month first in the United States.
  EXPECT_EQ(german.ShortDateFormat[0], 'd');
  EXPECT_EQ(GetLocaleFormatSettings(English, 0).ShortDateFormat[0], 'm');
  // Read with the default settings, month first: the 3rd of May.
  const TDateTime day = *TryStrToDate("5/3/2025");
  EXPECT_EQ(FormatDateTime("dddddd", day, binary), "Saturday, May 03, 2025");
  EXPECT_EQ(FormatDateTime("dddddd", day, german), "Samstag, 3. Mai 2025");
  EXPECT_EQ(german.CurrencyString, "\x80");
}

TEST(LanguageStringList, KeepsItsWordsInOrder) {
  TLanguageStringList words;
  // Eight words, but "HORSE" is already there as "horse". The order is A, B, C, hors, horse,
  // Horsebox, saddle.
  for (const char* word : {"saddle", "A", "horse", "B", "Horsebox", "hors", "HORSE", "C"}) words.Add(word);
  ASSERT_EQ(words.Count(), 7);
  int index = 0;
  for (int i = 0; i < words.Count(); ++i) {
    EXPECT_TRUE(words.Find(words[i], index));
    EXPECT_EQ(index, i);
  }
  EXPECT_EQ(words[4], "horse") << "the first spelling stays";
  EXPECT_FALSE(words.Find("AB", index));
  EXPECT_EQ(index, 1) << "between A and B";

  std::string found;
  // Finds places 4 and 5, then stops at "saddle". "hors" is shorter than the prefix and sorts
  // before it.
  for (index = 0; words.FindPrefix("HORSE", index); ++index) found += words[index] + " ";
  EXPECT_EQ(found, "horse Horsebox ");
  index = 0;
  EXPECT_FALSE(words.FindPrefix("horsey", index));
  // Place 6 is the last word, and an empty prefix fits it.
  EXPECT_TRUE(words.FindPrefix("", index = 6));
}

TEST(LanguageStringList, ComparesLists) {
  TLanguageStringList a, b;
  EXPECT_TRUE(SameStringLists(0, 0, nullptr, nullptr));
  EXPECT_FALSE(SameStringLists(0, 0, nullptr, &a));
  a.Add("the");
  EXPECT_FALSE(SameStringLists(0, 0, &a, &b));
  b.Add("THE");
  EXPECT_TRUE(SameStringLists(0, 0, &a, &b));
}

}  // namespace
