#pragma once

#include <cstddef>
#include <span>
#include <string_view>

#include "db/expression/exp_token.h"

// The functions of filters and SQL, from UPPER to LASTAUTOINC.
//
// To add one:
// 1. exp_token.h: a code of its own in TExpOperator; for another part of EXTRACT in IsExtract, too.
// 2. expression_functions.cpp: a line in the table.
// 3. expression_parser.cpp, ParseArguments: what stands between its brackets, if that is more than one text.
// 4. expression_types.cpp, CheckFunction: the types that it takes and gives, and in DataSize how long a text may get.
//    What is longer is cut off without a word.
// 5. expression_evaluation.cpp, EvaluateFunction: its value.
// 6. docs/sql.md: a line with examples. A test computes them all, and fails for a function that has none.
// A column of that name stands in brackets from then on: after SIGN, `SELECT [Sign]`.
//
// SUM and its like are functions too; their value here is one row's share, which the SQL engine (db/sql) adds up.
struct TExpFunction {
  std::string_view Name;
  TExpOperator Code;
  std::size_t LeastArguments;  // evaluation takes them for granted

  // What a missing ")" is told with: "Right parentheses expected after " + name + " function argument".
  struct TClosingWords {
    std::string_view BeforeName, BehindName;
  } Closing;

  // The word behind "(" that chooses among several codes of one name: EXTRACT(YEAR FROM Born).
  std::string_view Choice = {};
};

std::span<const TExpFunction> ExpressionFunctions();

// The first one of that name, in any letter case, or the one with that code. Null: there is none.
const TExpFunction* FindFunction(std::string_view name);
const TExpFunction* FindFunction(TExpOperator code);
