#include "db/sql/statement_words.h"

#include <charconv>

void FailFound(const TExpressionParser& parser, std::string_view expected) {
  parser.Fail(std::string(expected) + ", instead found '" + parser.GetTokenText() + "'");
}

void WantKeyword(TExpressionParser& parser, std::string_view word, std::string_view expected) {
  if (!parser.TakeKeyword(word)) FailFound(parser, expected);
}

void Want(TExpressionParser& parser, int kind, std::string_view expected) {
  if (!parser.Take(kind)) FailFound(parser, expected);
}

std::string WantName(TExpressionParser& parser, std::string_view expected) {
  if (!parser.TokenIsName()) FailFound(parser, expected);
  return parser.TakeText();
}

std::string WantText(TExpressionParser& parser, std::string_view expected) {
  if (parser.TokenIs(lkEnd)) FailFound(parser, expected);
  return parser.TakeText();
}

int WantInteger(TExpressionParser& parser, std::string_view expected, int most) {
  const std::string text = parser.GetTokenText();
  int number = 0;
  const bool read = std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc();
  if (!parser.TokenIs(lkInteger) || !read || number > most) FailFound(parser, expected);
  parser.NextToken();
  return number;
}
