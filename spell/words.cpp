/*
 * Picks out the words worth checking and the sentence around one of them. NextWord goes from blank
 * to blank to pass over links whole, and inside such a piece gathers runs of letters, digits and
 * marks. Nothing is kept between calls; a caller goes on by passing the end of the last word.
 * Places count UTF-16 units.
 */
#include "spell/words.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

namespace {

bool IsBlank(char16_t c) { return u_isUWhiteSpace(c); }
bool IsLineEnd(char16_t c) { return c == '\r' || c == '\n' || c == '\v' || c == u'\u2028' || c == u'\u2029'; }
// Marks are included so that a letter with a separate accent does not split its word.
bool IsWordPart(char16_t c) { return u_isalnum(c) || (U_GET_GC_MASK(c) & U_GC_M_MASK); }

bool IsLatin(char16_t c) { return uscript_hasScript(c, USCRIPT_LATIN); }

bool BelongsToWord(std::u16string_view text, std::size_t at) {
  if (IsWordPart(text[at])) return true;
  const bool apostrophe = text[at] == '\'' || text[at] == u'\u2019';
  return apostrophe && at > 0 && at + 1 < text.size() && IsWordPart(text[at - 1]) && IsWordPart(text[at + 1]);
}

// `piece`: what stands between two blanks.
bool IsLink(std::u16string_view piece) {
  const auto has = [&](std::u16string_view part) { return piece.find(part) != piece.npos; };
  if (has(u"://") || has(u"www.")) return true;
  const std::size_t at = piece.find('@');
  if (at != piece.npos && at > 0 && piece.find('.', at) != piece.npos) return true;
  for (const std::u16string_view ending : {u".com", u".org", u".net"}) {
    // Without the ending `end` has wrapped round and means nothing, so `found` is tested first. A
    // letter behind the ending, as in "x.community", makes it no link.
    const std::size_t found = piece.find(ending), end = found + ending.size();
    if (found != piece.npos && (end == piece.size() || !IsWordPart(piece[end]))) return true;
  }
  return false;
}

bool EndsSentence(std::u16string_view text, std::size_t at) {
  return std::u16string_view(u".!?").find(text[at]) != text.npos && (at + 1 == text.size() || IsBlank(text[at + 1]));
}

}  // namespace

std::optional<TWord> NextWord(std::u16string_view text, int from, bool skip_tags) {
  std::size_t at = std::min(static_cast<std::size_t>(from), text.size()), piece_end = at;
  while (at < text.size()) {
    if (at >= piece_end) {
      // Goes back beyond `from`, so that a search that starts in the middle of a link still sees
      // all of it.
      std::size_t piece_start = at;
      while (piece_start > 0 && !IsBlank(text[piece_start - 1])) --piece_start;
      for (piece_end = at; piece_end < text.size() && !IsBlank(text[piece_end]);) ++piece_end;
      if (piece_end > at && IsLink(text.substr(piece_start, piece_end - piece_start))) {
        at = piece_end;
        continue;
      }
    }
    // Goes to the ">", which is no part of a word and is stepped over below. It may lie behind
    // this piece; the next one is then looked up from there.
    if (skip_tags && text[at] == '<' && text.find('>', at) != text.npos) at = text.find('>', at);
    const std::size_t start = at;
    while (at < text.size() && BelongsToWord(text, at)) ++at;
    if (at == start) {
      ++at;
      continue;
    }
    const std::u16string_view word = text.substr(start, at - start);
    // Tested on the whole run, so "B12" is dropped and does not leave a "B".
    if (std::ranges::none_of(word, u_isdigit) && std::ranges::any_of(word, IsLatin))
      return TWord{static_cast<int>(start), std::u16string(word)};
  }
  return {};
}

TSentence SentenceAround(std::u16string_view text, const TWord& word, int reach) {
  const auto start = static_cast<std::size_t>(word.Start), end = static_cast<std::size_t>(word.End());
  const auto most = static_cast<std::size_t>(reach);
  std::size_t first = start, last = end;
  while (first > 0 && !IsLineEnd(text[first - 1]) && !EndsSentence(text, first - 1)) --first;
  while (first < start && IsBlank(text[first])) ++first;
  while (last < text.size() && !IsLineEnd(text[last]) && !EndsSentence(text, last - 1)) ++last;

  // A cut side has more than `most` characters, so the places from which the loops below start lie
  // inside the text. If no blank comes within reach, only the "..." is left on that side.
  const bool cut_before = start - first > most, cut_after = last - end > most;
  if (cut_before)
    for (first = start - most; first < start && !IsBlank(text[first - 1]);) ++first;
  if (cut_after)
    for (last = end + most; last > end && !IsBlank(text[last]);) --last;
  return {(cut_before ? u"..." : u"") + std::u16string(text.substr(first, start - first)),
          std::u16string(text.substr(end, last - end)) + (cut_after ? u"..." : u"")};
}
