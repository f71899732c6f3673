#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

#include "db/expression/expression_parser.h"

// How the statement parsers read words. Unlike those of expressions their messages do not name a clause: "FROM keyword
// expected, instead found 'x'". `expected` is what stands before the comma.

[[noreturn]] void FailFound(const TExpressionParser& parser, std::string_view expected);

void WantKeyword(TExpressionParser& parser, std::string_view word, std::string_view expected);
void Want(TExpressionParser& parser, int kind, std::string_view expected);
std::string WantName(TExpressionParser& parser, std::string_view expected);  // may be empty in quotes
std::string WantText(TExpressionParser& parser, std::string_view expected);  // any token
int WantInteger(TExpressionParser& parser, std::string_view expected, int most = std::numeric_limits<int>::max());

// The clause that errors of expressions name, until the end of the block.
class TClause {
 public:
  TClause(TExpressionParser& parser, std::string_view words) : parser_(parser), before_(parser.Context) {
    parser_.Context = words;
  }
  ~TClause() { parser_.Context = before_; }
  TClause(const TClause&) = delete;
  TClause& operator=(const TClause&) = delete;

 private:
  TExpressionParser& parser_;
  const std::string before_;
};
