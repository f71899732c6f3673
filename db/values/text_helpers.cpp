/*
 * Matches LIKE patterns, trims, searches and splits texts, and takes apart the names of files. The
 * trimming functions return views into the caller's text, which must outlive them; functions that
 * change characters or return names build new strings. Those for names first drop the blanks
 * around the name and then work on what is left. RemoveFileExt is the base for ExtractBareFileName
 * and ForceFileExt, so the three agree on what an extension is.
 */
#include "db/values/text_helpers.h"

#include "db/values/collation.h"
#include "platform/core/text.h"

namespace {

// Where the extension of a file name begins; its end when it has none.
std::size_t ExtensionOf(std::string_view name) {
  // A dot before the last backslash belongs to a folder: in C:\dir.x\file the name has no
  // extension.
  const std::size_t dot = name.rfind('.'), folder = name.rfind('\\');
  return dot == name.npos || (folder != name.npos && dot < folder) ? name.size() : dot;
}

}  // namespace

// --- Texts in values ---------------------------------------------------------------------------------------

bool MatchLikePattern(std::uint16_t language_id, std::uint16_t sort_id, std::string_view value,
                      std::string_view pattern) {
  // Equal bytes match at once; the table's collation is asked just for unequal ones, and not in
  // language 0.
  const auto same = [&](char a, char b) {
    return a == b || (language_id != 0 && CompareLocaleChars(language_id, sort_id, a, b) == 0);
  };
  // Behind the last "%" passed: the place in the pattern, and in the value where the rest is tried next.
  std::size_t behind = pattern.npos, retry = 0;
  std::size_t at = 0, want = 0;
  // On a mismatch the search returns to the last "%" and lets it take one character more. Earlier
  // ones need no second try, since each took as little as it could. With "aaab" and "%ab" the rest
  // "ab" is tried at 0, 1 and 2, where it fits.
  while (at < value.size()) {
    if (want < pattern.size() && pattern[want] == '%') {
      behind = ++want;
      retry = at;
      if (behind == pattern.size()) return true;
    } else if (want < pattern.size() && (pattern[want] == '_' || same(value[at], pattern[want]))) {
      ++at, ++want;
      continue;
    } else if (behind == pattern.npos) {
      return false;
    } else {
      ++retry;
    }
    // `behind` lies within the pattern here, as a "%" at its end has already returned true. In
    // language 0 the next try can jump to the next equal byte; a wildcard, or a collation that
    // equates different bytes, rules that out.
    if (language_id == 0 && pattern[behind] != '_' && pattern[behind] != '%') {
      retry = value.find(pattern[behind], retry);
      if (retry == value.npos) return false;
    }
    at = retry;
    want = behind;
  }
  while (want < pattern.size() && pattern[want] == '%') ++want;
  return want == pattern.size();
}

std::string_view StrTrimCharLeft(std::string_view text, char character) {
  text.remove_prefix(std::min(text.find_first_not_of(character), text.size()));
  return text;
}

std::string_view StrTrimCharRight(std::string_view text, char character) {
  // When nothing else is in the text, npos + 1 wraps to 0 and the result is empty.
  return text.substr(0, text.find_last_not_of(character) + 1);
}

std::string_view StrTrimChar(std::string_view text, char character) {
  return StrTrimCharLeft(StrTrimCharRight(text, character), character);
}

int SubStrPos(std::string_view sub, std::string_view text) {
  // The same wrap turns "not found" into 0.
  return sub.empty() ? 0 : static_cast<int>(text.find(sub) + 1);
}

int CountSubStr(std::string_view sub, std::string_view text) {
  if (sub.empty()) return 0;
  int count = 0;
  // The search goes on behind each hit, so hits do not overlap: "aa" occurs twice in "aaaa".
  for (std::size_t at = 0; (at = text.find(sub, at)) != text.npos; at += sub.size()) ++count;
  return count;
}

std::string ReplaceAllSubStr(std::string_view old, std::string_view with, std::string_view text) {
  return ReplaceText(text, old, with);
}

std::string RemoveLineBreaks(std::string_view text) {
  std::string result(text);
  std::erase_if(result, [](char c) { return c == '\r' || c == '\n'; });
  return result;
}

std::string UndoubleQuotes(char quote, std::string_view text) {
  const bool both = quote != '"' && quote != '\'';
  std::string result;
  result.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); ++i) {
    result += text[i];
    const bool is_quote = both ? text[i] == '"' || text[i] == '\'' : text[i] == quote;
    // Both quotes must be of the same kind. The second is skipped and cannot start another pair,
    // so four in a row become two.
    if (is_quote && i + 1 < text.size() && text[i + 1] == text[i]) ++i;
  }
  return result;
}

std::vector<std::string> SplitSpaceSeparated(std::string_view text) {
  std::vector<std::string> pieces;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(' '), text.size());
    pieces.emplace_back(text.substr(0, end));
    // The blank goes with its piece, so one at the very end adds no empty piece: "a " gives just
    // "a".
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return pieces;
}

// --- Names of tables and files -----------------------------------------------------------------------------

std::string SlashesToBackslashes(std::string_view path) {
  std::string result(StrTrimChar(path));
  std::replace(result.begin(), result.end(), '/', '\\');
  return result;
}

std::string AddTrailingBackslash(std::string_view path) {
  std::string result(StrTrimChar(path));
  if (!result.empty() && result.back() != '\\') result += '\\';
  return result;
}

std::string RemoveTrailingBackslashes(std::string_view path) {
  return std::string(StrTrimCharRight(StrTrimChar(path), '\\'));
}

std::string TrimBackslashes(std::string_view path) { return std::string(StrTrimChar(StrTrimChar(path), '\\')); }

bool IsPathQualified(std::string_view name) {
  name = StrTrimChar(name);
  return name.empty() || name.find_first_of(":\\") != name.npos;
}

std::string RemoveFileExt(std::string_view name, std::string_view extension) {
  name = StrTrimChar(name);
  const std::size_t end = ExtensionOf(name);
  return std::string(extension.empty() || SameText(name.substr(end), extension) ? name.substr(0, end) : name);
}

std::string ExtractBareFileName(std::string_view path, std::string_view extension) {
  path = StrTrimChar(path);
  // Without a folder or drive, npos + 1 is 0 and the whole path remains.
  return RemoveFileExt(path.substr(path.find_last_of(":\\") + 1), extension);
}

std::string ForceFileExt(std::string_view name, std::string_view extension, std::string_view new_extension) {
  return RemoveFileExt(name, extension).append(new_extension);
}
