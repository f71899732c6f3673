/*
 * Trims strings, cuts them into pieces and tokens, and searches and sorts lists of lines with a
 * name and a value. Positions in a text count from 1 and 0 means not found; the search, counting
 * and piece functions build on each other through that rule. Pieces themselves are numbered from
 * 0.
 */
#include "controls/graphic/base/text_pieces.h"

#include <algorithm>

#include "controls/services/string_routines.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"

namespace {

constexpr std::string_view Blanks = " \t";

// Sorts low to high, both included. It calls itself for the left part and loops for the right one.
// Equal texts may change their order.
void QuickSort(std::string* texts, int low, int high, const TfcCompare& compare) {
  while (low < high) {
    // A copy, because the swaps below may move the element itself.
    const std::string pivot = texts[(low + high) / 2];
    int left = low, right = high;
    while (left <= right) {
      while (left <= high && compare(texts[left], pivot) < 0) ++left;
      while (right >= low && compare(texts[right], pivot) > 0) --right;
      if (left <= right) std::swap(texts[left++], texts[right--]);
    }
    QuickSort(texts, low, right, compare);
    low = left;
  }
}

// The token must not be empty, as its first character is dropped unseen. A missing closing quote
// is tolerated.
std::string_view WithoutQuotes(std::string_view token) {
  token.remove_prefix(1);
  if (token.ends_with('"') || token.ends_with('\'')) token.remove_suffix(1);
  return token;
}

}  // namespace

void fcTrimLeftBlanks(std::string& text) { text = std::string(TrimLeftChars(text, Blanks)); }
void fcTrimRightBlanks(std::string& text) { text = std::string(TrimRightChars(text, Blanks)); }
void fcTrimBlanks(std::string& text) { text = std::string(TrimSpacesAndTabs(text)); }

std::string fcReplaceAll(std::string_view text, std::string_view from, std::string_view to) {
  return ReplaceText(text, from, to);
}

std::string fcStripAccelerators(std::string_view text) {
  std::string stripped = StripHotkey(std::string(text) + ' ');  // which keeps a mark that has nothing behind it
  stripped.pop_back();
  return stripped;
}

// `upto` is the first position no longer taken, and 0 means up to the end: 2 and 4 cut "bc" out of
// "abcde". Both are brought into range, so the result may be empty but never reaches outside the
// text.
std::string fcCopyRange(std::string_view text, int from, int upto) {
  const int end = static_cast<int>(text.size()) + 1;
  from = std::clamp(from, 1, end);
  upto = upto == 0 ? end : std::clamp(upto, from, end);
  return std::string(text.begin() + from - 1, text.begin() + upto - 1);
}

// A start below 1 counts as 1. An empty part is never found, although find would report it.
int fcPosFrom(std::string_view part, std::string_view text, int start) {
  const std::size_t at = text.find(part, static_cast<std::size_t>(std::max(start, 1) - 1));
  return part.empty() || at == text.npos ? 0 : static_cast<int>(at) + 1;
}

// Number 0 is the first occurrence, and a negative one gives 0. The search goes on one character
// behind the last hit, so overlapping ones count: "aa" is in "aaa" twice.
int fcPosNth(std::string_view part, std::string_view text, int number) {
  int at = number < 0 ? 0 : fcPosFrom(part, text, 1);
  for (; at && number > 0; --number) at = fcPosFrom(part, text, at + 1);
  return at;
}

// A text that is not empty has one piece more than separators, so "a,b," has three; an empty one
// has none.
int fcCountPieces(std::string_view text, std::string_view separator) {
  int count = !text.empty();
  for (int at = 0; (at = fcPosFrom(separator, text, at + 1));) ++count;
  return count;
}

// For index 1 of "a,bb,c" the separator before is at 2 and the next at 5, which gives positions 3
// and 4. Behind the last piece the search returns 0, which fcCopyRange takes as the end of the
// text.
std::string fcGetPiece(std::string_view text, std::string_view separator, int index) {
  const int before = fcPosNth(separator, text, index - 1);
  if (index != 0 && !before) return "";
  const int from = before ? before + static_cast<int>(separator.size()) : 1;
  return fcCopyRange(text, from, fcPosFrom(separator, text, before + 1));
}

std::string fcGetToken(std::string_view text, int& position, TSet<TfcTokenOption> options,
                       std::string_view delimiters) {
  // Outside the text the position stays as it is and the token is empty.
  if (position < 1 || position > std::ssize(text)) return "";
  auto start = static_cast<std::size_t>(position - 1);
  if (options.Has(fcSkipBlanks)) start = std::min(text.find_first_not_of(Blanks, start), text.size());
  if (options.Has(fcQuoted) && text.substr(start).starts_with('"')) {
    // Without a closing quote the token runs to the end of the text.
    const std::size_t end = std::min(text.find('"', start + 1), text.size() - 1) + 1;
    const std::string_view token = text.substr(start, end - start);
    position = static_cast<int>(end) + 1;
    return std::string(options.Has(fcStripQuotes) ? WithoutQuotes(token) : token);
  }
  // '!' follows the space in ASCII, so a space ends the token unless blanks are taken; control
  // characters, tabs among them, end it in either case.
  const unsigned char least = options.Has(fcTakeBlanks) ? ' ' : '!';
  std::size_t end = start;
  while (end < text.size() && static_cast<unsigned char>(text[end]) >= least &&
         delimiters.find(text[end]) == std::string_view::npos)
    ++end;
  // At least one character is taken, so a delimiter at the start becomes a token of its own.
  const std::string token(text.substr(start, std::max<std::size_t>(end - start, 1)));
  position = static_cast<int>(end) + 1 + (token.size() < 2);
  return token;
}

// --- Lists ----------------------------------------------------------------------------------------------------

std::string fcListName(const TStrings& list, int index) { return index < 0 ? "" : list.Name(index); }
int fcIndexOfListName(std::string_view name, const TStrings& list) { return list.IndexOfName(name); }

std::string fcListValue(const TStrings& list, int index) {
  const std::string& line = list[index];
  // Without a '=' find gives npos, and adding 1 makes it 0: the whole line is the value.
  std::string value = line.substr(line.find('=') + 1);
  fcTrimBlanks(value);
  return value;
}

// The line holds bare hexadecimal digits; the "$" marks them as such.
TColor fcListColor(const TStrings& list, int index) { return StringToColor("$" + fcListValue(list, index)); }

// Compares with the trimmed values and minds the case. The first match wins.
int fcIndexOfListValue(std::string_view value, const TStrings& list) {
  for (int i = 0; i < list.Count(); ++i)
    if (fcListValue(list, i) == value) return i;
  return -1;
}

// Both ends belong to the range. Copies are sorted first, and the list is changed only afterwards,
// within one update.
void fcQuickSortList(TStrings& list, int low, int high, const TfcCompare& compare) {
  std::vector<std::string> texts;
  for (int i = low; i <= high; ++i) texts.push_back(fcGetString(list, i));
  QuickSort(texts.data(), 0, high - low, compare);
  TStringsUpdate update(list);
  for (int i = low; i <= high; ++i) list.Put(i, texts[static_cast<std::size_t>(i - low)]);
}
