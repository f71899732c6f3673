#pragma once

#include <optional>
#include <string_view>

#include "db/expression/exp_token.h"
#include "db/expression/expression_evaluation.h"

// Makes a checked tree ready to be evaluated for many records and to be served by indexes.

struct TPrepareOptions {
  bool NoPartialCompare = false;  // Name = 'Sm*' looks for the star itself
  bool CaseInsensitive = false;   // texts equal in any letter case
};

// A copy in which
// - what holds no column is computed, and has the type of the column that it is compared with, unless that would
//   change the answer: for an integer column 2.0 is 2, and 2.9 stays 2.9. Day < 5 May, 10:00 becomes Day < 6 May;
// - Name = 'Sm*' and Name LIKE 'Sm%' compare the beginning of the name (etPartial);
// - comparisons of UPPER(column) with UPPER(...) are marked as CaseInsensitive.
TExpTokenPtr PrepareExpression(const TExpToken& root, const TExpressionContext& context, TPrepareOptions options = {});

// The value of `constant`, as `typed` has its values where there is a conversion of dates or numbers that keeps it.
TExpTokenPtr EvaluateConstantAs(const TExpToken& typed, const TExpToken& constant, const TExpressionContext& context);

// A number, date or timestamp as `typed` has its values. Fractions are cut, and what does not fit loses its high bits.
// Nothing: there is no such conversion.
std::optional<TExpValue> ConvertNumericValue(const TExpValue& source, const TExpToken& typed);

// "Smith*": letters, then nothing but wildcards.
bool IsPrefixPattern(std::string_view text, char wildcard);
