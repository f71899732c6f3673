/*
 * Cuts the source text into tokens and raises lexical and syntax errors as engine errors. The text
 * is copied once, and a token is a kind plus the range from start_ to cur_ in that copy, so quotes
 * are removed when the token's text is asked for. SetText makes no token current; NextToken has to
 * run first. It notes where the last token ended, skips blanks and comments, then scans.
 */
#include <algorithm>

#include "db/expression/expression_parser.h"
#include "db/values/engine_error.h"
#include "db/values/text_helpers.h"
#include "platform/core/text.h"

void TExpressionParser::SetText(std::string_view text) {
  text_ = text.substr(0, text.find('\0'));
  cur_ = start_ = previous_end_ = mark_ = 0;
  kind_ = lkEnd;
  nesting_ = 0;
}

void TExpressionParser::ClearText() { SetText({}); }

int TExpressionParser::NextToken() {
  // Taken before the blanks are skipped, so that GetMarkedText ends with the last token and not at
  // the start of the current one.
  previous_end_ = cur_;
  SkipBlanks();
  start_ = cur_;
  return kind_ = ScanToken();
}

void TExpressionParser::SkipBlanks() {
  for (;;) {
    while (CharAt(cur_) >= 1 && CharAt(cur_) <= ' ') ++cur_;
    if (CharAt(cur_) != '/' || CharAt(cur_ + 1) != '*') return;
    // The search starts behind the opening pair, so the asterisk that opens a comment cannot also
    // close it.
    const std::size_t end = text_.find("*/", cur_ + 2);
    if (end == text_.npos) Fail("Missing ending comment slash and asterisk in " + Context);
    cur_ = end + 2;
  }
}

int TExpressionParser::ScanToken() {
  const char first = CharAt(cur_);
  if (cur_ == text_.size()) return lkEnd;
  if (IsDigitChar(first)) return ScanNumber(lkInteger);
  if (first == '.' && IsDigitChar(CharAt(cur_ + 1))) return ScanNumber(lkFloat);
  if (first == '\'') return ScanQuoted('\'', lkSingleQuoted, "single quote");
  if (first == '"') return ScanQuoted('"', lkDoubleQuoted, "double quote");
  if (first == '[') return ScanQuoted(']', lkBracketName, "right bracket");
  ++cur_;
  if (IsIdentStartChar(first)) {
    while (IsIdentChar(CharAt(cur_)) || IsIdentExtraChar(CharAt(cur_))) ++cur_;
    return lkIdentifier;
  }
  if (first == '#') {
    while (IsDigitChar(CharAt(cur_))) ++cur_;
    return lkCharCode;
  }
  return static_cast<unsigned char>(first);
}

// Whether the number has a sound form is seen when it is read: 1.2.3 is one token.
int TExpressionParser::ScanNumber(int kind) {
  const bool more_dots = kind == lkInteger;
  if (kind == lkFloat) ++cur_;
  // The step also runs on continue, so last is the character before c: the '-' in 2.5E-3 follows
  // an E and belongs to the number, the one in 12-3 ends it.
  for (char last = '\0';; last = text_[cur_++]) {
    const char c = CharAt(cur_);
    if (IsDigitChar(c)) continue;
    const bool exponent = c == 'E' || c == 'e' || ((c == '+' || c == '-') && (last == 'E' || last == 'e'));
    if (!exponent && !(c == '.' && more_dots)) return kind;
    kind = lkFloat;
  }
}

int TExpressionParser::ScanQuoted(char end, int kind, std::string_view missing) {
  const std::size_t begin = ++cur_;
  for (;; ++cur_) {
    cur_ = text_.find(end, cur_);
    if (cur_ == text_.npos) {
      cur_ = text_.size();
      Fail("Missing " + std::string(missing) + " after '" + Unquoted(std::string_view(text_).substr(begin), kind) +
           "' in " + Context);
    }
    ++cur_;
    // A doubled quote stands for one, and the loop steps over its second half. Brackets have no
    // such form, so [A]]B] ends after A.
    if (end == ']' || CharAt(cur_) != end) return kind;
  }
}

std::string TExpressionParser::Unquoted(std::string_view text, int kind) const {
  return UndoubleQuotes(kind == lkSingleQuoted ? '\'' : kind == lkDoubleQuoted ? '"' : ' ', text);
}

std::string TExpressionParser::GetTokenText() const {
  const std::string_view token = std::string_view(text_).substr(start_, cur_ - start_);
  if (kind_ < lkBracketName || kind_ > lkDoubleQuoted) return std::string(token);
  return Unquoted(token.substr(1, token.size() - 2), kind_);
}

bool TExpressionParser::TokenIsKeyword(std::string_view word) const {
  return kind_ == lkIdentifier && SameText(std::string_view(text_).substr(start_, cur_ - start_), word);
}

std::string TExpressionParser::GetMarkedText() const {
  // While the marked token is still the current one, previous_end_ is not behind mark_; the
  // maximum makes the length 0 instead of letting it wrap around.
  return RemoveLineBreaks(std::string_view(text_).substr(mark_, std::max(previous_end_, mark_) - mark_));
}

void TExpressionParser::Fail(std::string_view message) const {
  RaiseTableError(ErrorCode, TableName, DatabaseName, {}, {}, message);
}

void TExpressionParser::FailAtToken(std::string_view expected) const {
  Fail(std::string(expected) + GetTokenText() + "' in " + Context);
}
