/*
 * Cuts words out of short texts, and trims and tests them. The token functions work as cursors:
 * the caller keeps `pos` and hands it in again with the same text on the next call. Both forms of
 * GetNextToken end in TakeToken, which sets `pos` to -1 after the last part, while ScanToken and
 * GetNextSQLToken share TakeWord and finish with an empty answer. What comes back as a string_view
 * points into the caller's text, which must outlive it.
 */
#include "controls/services/string_routines.h"

#include <algorithm>

#include "platform/core/files.h"
#include "platform/core/text.h"

namespace {

bool IsBlank(char c) { return c == ' ' || c == '\t'; }
bool IsQuote(char c) { return c == '"' || c == '\''; }

// `part` is the rest of `text` from the old position, so the difference of their sizes is that
// position. In "a;b;" at 2 the part is "b;" with its separator at 1, and `pos` becomes 4 - 2 + 1 +
// 1 = 4. The next call finds no separator there, answers the empty last part and sets -1.
std::string TakeToken(std::string_view text, int& pos, std::string_view part, std::size_t end, std::size_t width) {
  std::string token(part.substr(0, end));
  pos = end == part.npos ? -1 : static_cast<int>(text.size() - part.size() + end + width);
  return token;
}

}  // namespace

std::string GetNextToken(std::string_view text, char separator, int& pos) {
  if (pos < 0) return "";
  const std::string_view part = text.substr(std::min(static_cast<std::size_t>(pos), text.size()));
  return TakeToken(text, pos, part, part.find(separator), 1);
}

std::string GetNextToken(std::string_view text, std::string_view separator, int& pos) {
  if (separator.size() == 1) return GetNextToken(text, separator[0], pos);
  if (pos < 0) return "";
  const std::string_view part = text.substr(std::min(static_cast<std::size_t>(pos), text.size()));
  const std::string word = ' ' + UpperCase(separator) + ' ';
  // The place found in the capital copy is used in the original, so both must have the same
  // length.
  return TakeToken(text, pos, part, UpperCase(part).find(word), word.size());
}

namespace {

// Takes a word up to a character that ends it, or that character by itself. Behind a word of one letter the character
// is passed over.
template <class Ends>
std::string TakeWord(std::string_view text, int& pos, Ends ends) {
  const auto start = static_cast<std::size_t>(pos);
  std::size_t end = start;
  while (end < text.size() && !ends(text[end])) ++end;
  std::string word(text.substr(start, std::max<std::size_t>(end - start, 1)));
  // A single character moves `pos` one further: "a;c" goes from 0 to 2, while "ab;c" stops at 2,
  // before the ";". After a last single letter `pos` is the size plus one, so callers compare with
  // >=.
  pos = static_cast<int>(end) + (word.size() == 1);
  return word;
}

}  // namespace

std::string ScanToken(std::string_view text, int& pos, TScanOptions options, std::string_view delimiters) {
  const auto size = static_cast<int>(text.size());
  const auto at = [&](int i) { return text[static_cast<std::size_t>(i)]; };
  if (pos < 0) return "";
  if (options.Has(scSkipBlanks))
    while (pos < size && IsBlank(at(pos))) ++pos;
  if (pos >= size) return "";

  const int start = pos;
  if (options.Has(scQuoted) && at(pos) == '"') {
    const std::size_t close = text.find('"', static_cast<std::size_t>(pos) + 1);
    pos = close == text.npos ? size : static_cast<int>(close) + 1;
    std::string token(text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(pos - start)));
    if (!options.Has(scStripQuotes)) return token;
    token.erase(0, 1);
    // A text that nothing closed may end in an ordinary character, which has to stay.
    if (!token.empty() && IsQuote(token.back())) token.pop_back();
    return token;
  }

  return TakeWord(text, pos, [&](char c) {
    // As a signed char a letter beyond ASCII would be negative and count as a blank.
    const auto code = static_cast<unsigned char>(c);
    return (options.Has(scWithBlanks) ? code < ' ' : code <= ' ') || delimiters.find(c) != delimiters.npos;
  });
}

std::string GetNextSQLToken(std::string_view text, int& pos) {
  while (pos >= 0 && pos < static_cast<int>(text.size()) && IsBlank(text[static_cast<std::size_t>(pos)])) ++pos;
  if (pos < 0 || pos >= static_cast<int>(text.size())) return "";
  const auto start = static_cast<std::size_t>(pos);
  if (IsQuote(text[start])) {
    // Only the same kind of quote closes, and a doubled one closes too: 'it''s' comes as 'it' and
    // then 's'.
    const std::size_t close = text.find(text[start], start + 1);
    if (close == text.npos) return "";
    pos = static_cast<int>(close) + 1;
    return std::string(text.substr(start, close + 1 - start));
  }
  return TakeWord(text, pos, [](char c) {
    return !((c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '$' || c == '.' || c == '_');
  });
}

std::string StringsToPChar(const TStrings& lines, bool space_separated) {
  std::string text;
  for (int i = 0; i < lines.Count(); ++i) text += (i == 0 ? "" : space_separated ? " " : "\r\n") + lines[i];
  return text;
}

std::string_view TrimLeftChars(std::string_view text, std::string_view characters) {
  return text.substr(std::min(text.find_first_not_of(characters), text.size()));
}

std::string_view TrimRightChars(std::string_view text, std::string_view characters) {
  // When every character is trimmed, find_last_not_of answers npos, and npos + 1 is 0, which
  // leaves an empty text.
  return text.substr(0, text.find_last_not_of(characters) + 1);
}

std::string_view TrimSpacesAndTabs(std::string_view text) { return TrimLeftChars(TrimRightChars(text, " \t"), " \t"); }

std::string_view TextBeforeChar(std::string_view text, char character) {
  const std::size_t place = text.find(character);
  return place == text.npos ? std::string_view() : text.substr(0, place);
}

std::string_view TextAfterChar(std::string_view text, char character) {
  const std::size_t place = text.find(character);
  return place == text.npos ? std::string_view() : text.substr(place + 1);
}

int CountChar(std::string_view text, char character) { return static_cast<int>(std::ranges::count(text, character)); }

bool IsBareMailAddress(std::string_view link) {
  const std::size_t at = link.find('@');
  // Without a dot, find answers npos, which is greater than any place, so "a@b" passes.
  return at != link.npos && at > 0 && at < link.find('.') && UpperCase(link).find("MAILTO:") == std::string::npos;
}

std::string ExtractFileBaseName(std::string_view file_name) {
  const std::string name = ExtractFileName(file_name);
  return name.substr(0, name.find('.'));
}
