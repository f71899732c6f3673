/*
 * Checks the list of languages against fixed numbers and places, and the sort orders both by name
 * and by how they compare real texts. The comparison needs the German locale to be installed.
 */
#include "db/engine/languages.h"

#include <gtest/gtest.h>

#include "db/values/collation.h"

namespace {

TEST(Languages, AreFoundByNameAndNumber) {
  EXPECT_EQ(Languages().size(), 99u);
  EXPECT_EQ(LanguageNameToID("english (usa)"), 1033);
  EXPECT_EQ(LanguageNameToID("ANSI Standard"), 0);
  EXPECT_TRUE(LanguageNameExists("ukranian"));
  EXPECT_FALSE(LanguageNameExists("Klingon"));
  EXPECT_EQ(LanguageNameToID("Klingon"), 0);
  EXPECT_EQ(LanguageIndex(0x407), 48);  // programs rely on the places of the German ones
  EXPECT_EQ(LanguageIndex(9999), -1);
  // The way from number to place and back to the name fails if two entries share a number, since
  // the search stops at the first.
  for (const TLanguage& language : Languages())
    EXPECT_EQ(Languages()[static_cast<std::size_t>(LanguageIndex(language.ID))].Name, language.Name);
}

TEST(Languages, SortInTheirOrders) {
  const std::uint16_t swiss = LanguageNameToID("German (Swiss)"), british = LanguageNameToID("English (UK)");
  EXPECT_TRUE(SortNameExists(swiss, "german phone book order"));
  EXPECT_FALSE(SortNameExists(british, "German Phone Book Order"));
  EXPECT_TRUE(SortNameExists(british, "Default Order"));
  EXPECT_TRUE(SortNameExists(9999, "Default Order"));
  EXPECT_EQ(SortNameToID(swiss, "Default Order"), 0);

  // The phone book has "\xF6" among "oe", the dictionary among "o".
  const std::uint16_t german = LanguageNameToID("German (Standard)");
  const std::uint16_t phone_book = SortNameToID(german, "German Phone Book Order");
  EXPECT_TRUE(IsLocaleInstalled(MakeLocaleId(german, phone_book)));
  // As "Goetz" the name stands before "Gof", because e comes before f; as "Gotz" it stands after
  // it, because t follows f.
  EXPECT_LT(CompareLocaleStrings(german, phone_book, "G\xF6tz", true, 0, "Gof"), 0);
  EXPECT_GT(CompareLocaleStrings(german, 0, "G\xF6tz", true, 0, "Gof"), 0);
}

}  // namespace
