/*
 * Small readers that take the next token if it is of the wanted kind and otherwise raise an error
 * that quotes the token found.
 */
#include "db/sql/statement_words.h"

#include "db/values/value_text.h"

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

// The value is compared with `most` before it is narrowed, so the cast can't overflow: with a most
// of 5, the token 7 fails and stays unread. The text is fetched first because NextToken moves on.
int WantInteger(TExpressionParser& parser, std::string_view expected, int most) {
  const std::string text = parser.GetTokenText();
  if (!parser.TokenIs(lkInteger) || !IsIntegerText(text) || SQLTextToInteger(text) > most) FailFound(parser, expected);
  parser.NextToken();
  return static_cast<int>(SQLTextToInteger(text));
}
