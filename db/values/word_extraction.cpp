/*
 * Cuts a text into words for a full-text index and counts them, first by exact bytes and then by
 * the rules of a language. One character set ends words, another builds them, and the stop word
 * list lends its language and sort order to the comparison and the result. Counting spellings,
 * sorting them and merging those that compare equal must happen in this order, because the merge
 * looks only at the word appended last.
 */
#include "db/values/word_extraction.h"

#include <algorithm>
#include <unordered_map>

#include "db/values/text_helpers.h"

namespace {

struct THash : std::hash<std::string_view> {
  using is_transparent = void;
};

// How often a spelling occurs, and which one came first.
struct TOccurrence {
  int Count = 0;
  std::size_t Order = 0;
};

}  // namespace

std::string CharSetToStr(const TCharSet& set) {
  std::string characters;
  // The counter is an int because a char could not pass 255 to end the loop.
  for (int c = 1; c < 256; ++c)
    if (set.Has(static_cast<char>(c))) characters += static_cast<char>(c);
  return characters;
}

TCharSet StrToCharSet(std::string_view characters) {
  TCharSet set;
  for (char c : characters) set.Add(c);
  return set;
}

TTextIndexParams GetDefaultTextIndexParams(std::uint16_t language_id, std::uint16_t sort_id) {
  TTextIndexParams params{TLanguageStringList(language_id, sort_id), StrToCharSet("*+,-./:;<=>\\`"), {}};
  for (const char* word : {"A",  "AN",   "AND", "BE",   "FOR", "HOW", "IN",   "IS",   "IT",    "OF",  "ON",
                           "OR", "THAT", "THE", "THIS", "TO",  "WAS", "WHAT", "WHEN", "WHICH", "WHY", "WILL"})
    params.StopWords.Add(word);
  // Control characters and the space separate words; character 0 lands in neither set.
  for (char c = 1; c <= ' '; ++c) params.SpaceChars.Add(c);
  for (int c = 33; c < 256; ++c)
    if (IsIdentChar(static_cast<char>(c))) params.IncludeChars.Add(static_cast<char>(c));
  return params;
}

TLanguageStringList ExtractTextWords(std::string_view text, const TTextIndexParams& params, bool allow_wildcard) {
  // Count spellings first: comparing words of a language costs more than finding equal bytes.
  std::unordered_map<std::string, TOccurrence, THash, std::equal_to<>> spellings;
  char word[MaxTextIndexWord];
  std::size_t length = 0;
  const auto end_word = [&] {
    if (length == 0) return;
    const std::string_view spelling(word, length);
    auto found = spellings.find(spelling);
    if (found == spellings.end())
      found = spellings.try_emplace(std::string(spelling), TOccurrence{0, spellings.size()}).first;
    ++found->second.Count;
    length = 0;
  };
  for (char c : text) {
    const bool wildcard = c == '*' && allow_wildcard;
    // "*" is among the default separators, so a wildcard has to be excepted here or it would end
    // the word. Once a word has 60 characters, the rest of it is dropped and does not begin a new
    // one.
    if (params.SpaceChars.Has(c) && !wildcard)
      end_word();
    else if ((params.IncludeChars.Has(c) || wildcard) && length < MaxTextIndexWord)
      word[length++] = c;
  }
  end_word();

  const std::uint16_t language = params.StopWords.LanguageID(), sort = params.StopWords.SortID();
  const auto compare = [&](const std::string& a, const std::string& b) {
    return CompareLocaleStrings(language, sort, a, true, 0, b);
  };
  using TSpelling = std::pair<const std::string, TOccurrence>;
  std::vector<const TSpelling*> sorted;
  sorted.reserve(spellings.size());
  for (const TSpelling& spelling : spellings) sorted.push_back(&spelling);
  // Spellings that compare equal end up side by side, the earliest in front: for "HORSE horse
  // HORSE", HORSE (2 times, order 0) precedes horse (once, order 1), and the merge below gives
  // HORSE 3.
  std::sort(sorted.begin(), sorted.end(), [&](const TSpelling* a, const TSpelling* b) {
    const int order = compare(a->first, b->first);
    return order != 0 ? order < 0 : a->second.Order < b->second.Order;
  });

  TLanguageStringList words(language, sort);
  for (const TSpelling* spelling : sorted) {
    // Both addends are capped at 65535, so their sum fits an int.
    const int last = words.Count() - 1, count = std::min(spelling->second.Count, 65535);
    if (last >= 0 && compare(words[last], spelling->first) == 0)
      words.Number(last) = std::min(words.Number(last) + count, 65535);
    else
      words.Append(spelling->first, count);
  }
  return words;
}
