#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The order of texts. Every table has a language id and a sort id. Language 0 compares bytes as unsigned numbers; any
// other one is a Windows language, whose texts compare by its rules, without regard to accents that it adds to a
// letter. Comparisons answer -1, 0 or 1.

// The two ids in one number, as Windows counts its locales.
constexpr std::uint32_t MakeLocaleId(std::uint16_t language_id, std::uint16_t sort_id) {
  return std::uint32_t{sort_id} << 16 | language_id;
}
constexpr std::uint16_t MakeLanguageId(std::uint8_t primary, std::uint8_t sub_language) {
  return static_cast<std::uint16_t>(sub_language << 10 | primary);
}

// A table of a language that is not there must not be opened (15878): its keys stand in an order nobody knows.
// Language 0 is always there.
bool IsLocaleInstalled(std::uint32_t locale_id);

int CompareLocaleChars(std::uint16_t language_id, std::uint16_t sort_id, char a, char b);

// `length` 0 compares the whole texts, any other one at most that many characters of each.
int CompareLocaleStrings(std::uint16_t language_id, std::uint16_t sort_id, std::string_view a, bool ignore_case,
                         int length, std::string_view b);

// In place; a std::string will do. Letters change one by one and alike in every language.
void LocaleUpperCase(std::uint16_t language_id, std::uint16_t sort_id, std::span<char> text);
void LocaleLowerCase(std::uint16_t language_id, std::uint16_t sort_id, std::span<char> text);

// How people there write numbers, dates and times: separators, the short date, AM and PM. Language 0 has dates as
// 2004-02-29.
struct TLocale;
TLocale GetLocaleFormatSettings(std::uint16_t language_id, std::uint16_t sort_id);

// The 256 characters from the lowest to the highest. It stays valid; the first call for a language sorts them.
using TCharMap = std::array<std::uint8_t, 256>;
const TCharMap& GetLanguageCharMap(std::uint16_t language_id, std::uint16_t sort_id);

// Words in the order of a table, none twice in any letter case, each with a number.
class TLanguageStringList {
 public:
  explicit TLanguageStringList(std::uint16_t language_id = 0, std::uint16_t sort_id = 0)
      : language_id_(language_id), sort_id_(sort_id) {}

  std::uint16_t LanguageID() const { return language_id_; }
  std::uint16_t SortID() const { return sort_id_; }

  int Count() const { return static_cast<int>(entries_.size()); }
  const std::string& operator[](int index) const { return entries_[static_cast<std::size_t>(index)].Text; }
  int& Number(int index) { return entries_[static_cast<std::size_t>(index)].Number; }
  int Number(int index) const { return entries_[static_cast<std::size_t>(index)].Number; }

  // False: the list has the word already and stays as it is.
  bool Add(std::string text, int number = 0);

  // For words that are in order and all different.
  void Append(std::string text, int number) { entries_.push_back({std::move(text), number}); }
  void Clear() { entries_.clear(); }

  // The word's place, or where it belongs.
  bool Find(std::string_view text, int& index) const;

  // The first word from `index` on that begins with `prefix`.
  bool FindPrefix(std::string_view prefix, int& index) const;

 private:
  struct TEntry {
    std::string Text;
    int Number;
  };
  std::vector<TEntry> entries_;
  std::uint16_t language_id_, sort_id_;
};

// Whether two lists have the same words in the same order, whatever their letter case. Two missing lists are the same,
// a missing and an empty one are not.
bool SameStringLists(std::uint16_t language_id, std::uint16_t sort_id, const TLanguageStringList* a,
                     const TLanguageStringList* b);
