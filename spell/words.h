#pragma once

#include <optional>
#include <string>
#include <string_view>

// A word of a text whose spelling can be checked.
struct TWord {
  int Start = 0;
  std::u16string Text;
  int End() const { return Start + static_cast<int>(Text.size()); }
};

// Finds the first word from `from` on. An apostrophe between letters belongs to the word. Passed over are links, mail
// addresses, whatever has a digit in it, words without any Latin letter, and with `skip_tags` <tags>.
std::optional<TWord> NextWord(std::u16string_view text, int from, bool skip_tags = false);

// A word's sentence, cut to whole words within `reach` characters on either side, with "..." where it is cut.
struct TSentence {
  std::u16string Before, After;
};
TSentence SentenceAround(std::u16string_view text, const TWord& word, int reach = 50);
