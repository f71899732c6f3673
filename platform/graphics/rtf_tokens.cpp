#include "platform/graphics/rtf_tokens.h"

#include <algorithm>
#include <cstdint>

#include "platform/core/text.h"

namespace {

// A picture may be one line of many megabytes, and whoever only asks for its size shall not wait for that.
constexpr std::size_t LongestPlain = 4096;

bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool EndsPlain(char c) { return c == '\\' || c == '{' || c == '}' || c == '\r' || c == '\n'; }

}  // namespace

int HexDigit(char c) {
  if (IsDigit(c)) return c - '0';
  return (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : -1;
}

TRtfToken TRtfLexer::Next() {
  while (Peek() == '\r' || Peek() == '\n') ++at_;
  if (at_ == bytes_.size()) return {};
  const std::size_t start = at_++;
  if (bytes_[start] == '{') return {TRtfToken::Open};
  if (bytes_[start] == '}') return {TRtfToken::Close};
  if (bytes_[start] == '\\') return Control();
  const std::size_t end = std::min(bytes_.size(), start + LongestPlain);
  while (at_ < end && !EndsPlain(bytes_[at_])) ++at_;
  return {TRtfToken::Plain, bytes_.substr(start, at_ - start)};
}

TRtfToken TRtfLexer::Control() {
  if (at_ == bytes_.size()) return {};
  if (IsLetter(Peek())) return ControlWord();
  const char sign = bytes_[at_++];
  if (sign == '\\' || sign == '{' || sign == '}') return {TRtfToken::Byte, {}, sign};
  if (sign == '\r' || sign == '\n') return {TRtfToken::Word, "par"};
  if (sign != '\'') return {TRtfToken::Word, bytes_.substr(at_ - 1, 1)};
  int byte = 0;
  for (int digits = 0; digits < 2 && HexDigit(Peek()) >= 0; ++digits) byte = byte * 16 + HexDigit(bytes_[at_++]);
  return {TRtfToken::Byte, {}, byte};
}

TRtfToken TRtfLexer::ControlWord() {
  const std::size_t start = at_;
  while (IsLetter(Peek())) ++at_;
  TRtfToken token{TRtfToken::Word, bytes_.substr(start, at_ - start)};
  const bool negative = Peek() == '-' && IsDigit(Peek(1));
  if (negative) ++at_;
  token.HasNumber = IsDigit(Peek());
  std::int64_t number = 0;
  while (IsDigit(Peek())) number = std::min<std::int64_t>(number * 10 + (bytes_[at_++] - '0'), 1'000'000'000);
  token.Number = static_cast<int>(negative ? -number : number);
  if (Peek() == ' ') ++at_;
  if (token.Text != "bin") return token;
  const std::string_view data = bytes_.substr(at_, static_cast<std::size_t>(std::max(token.Number, 0)));
  at_ += data.size();
  return {TRtfToken::Binary, data};
}
