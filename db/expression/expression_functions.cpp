#include "db/expression/expression_functions.h"

#include <algorithm>

#include "platform/core/text.h"

namespace {

constexpr TExpFunction::TClosingWords aggregate{"Right parentheses expected after aggregate ", " function argument"};
constexpr TExpFunction::TClosingWords argument{"Right parentheses expected after ", " function argument"};
constexpr TExpFunction::TClosingWords arguments{"Right parentheses expected after ", " function arguments"};
constexpr TExpFunction::TClosingWords expressions{"Expected right parentheses after ", " expression arguments"};

constexpr TExpFunction functions[] = {{"SUM", opSum, 1, aggregate},
                                      {"RUNSUM", opRunSum, 1, aggregate},
                                      {"COUNT", opCount, 1, aggregate},
                                      {"MIN", opMin, 1, aggregate},
                                      {"MAX", opMax, 1, aggregate},
                                      {"AVG", opAvg, 1, aggregate},

                                      {"UPPER", opUpper, 1, argument},
                                      {"LOWER", opLower, 1, argument},
                                      {"LENGTH", opLength, 1, argument},
                                      {"SUBSTRING", opSubstring, 2, arguments},
                                      {"REPLACE", opReplace, 3, arguments},
                                      {"POS", opPos, 2, arguments},
                                      {"OCCURS", opOccurs, 2, arguments},
                                      {"TRIM", opTrimLeading, 2, arguments, "LEADING"},
                                      {"TRIM", opTrimTrailing, 2, arguments, "TRAILING"},
                                      {"TRIM", opTrimBoth, 2, arguments, "BOTH"},
                                      {"TEXTSEARCH", opTextSearch, 2, argument},
                                      {"TEXTOCCURS", opTextOccurs, 2, argument},

                                      {"ABS", opAbs, 1, argument},
                                      {"ROUND", opRound, 1, arguments},

                                      {"EXTRACT", opExtractYear, 1, arguments, "YEAR"},
                                      {"EXTRACT", opExtractMonth, 1, arguments, "MONTH"},
                                      {"EXTRACT", opExtractWeek, 1, arguments, "WEEK"},
                                      {"EXTRACT", opExtractDay, 1, arguments, "DAY"},
                                      {"EXTRACT", opExtractDayOfWeek, 1, arguments, "DAYOFWEEK"},
                                      {"EXTRACT", opExtractDayOfYear, 1, arguments, "DAYOFYEAR"},
                                      {"EXTRACT", opExtractHour, 1, arguments, "HOUR"},
                                      {"EXTRACT", opExtractMinute, 1, arguments, "MINUTE"},
                                      {"EXTRACT", opExtractSecond, 1, arguments, "SECOND"},

                                      {"CAST", opCast, 1, arguments},
                                      {"IF", opIf, 3, arguments},
                                      {"IFNULL", opIfNull, 3, arguments},
                                      {"COALESCE", opCoalesce, 1, expressions},
                                      {"LASTAUTOINC", opLastAutoInc, 1, argument},
                                      {"IDENT_CURRENT", opIdentCurrent, 1, argument}};

template <class T>
const TExpFunction* FirstWhere(T holds) {
  const auto found = std::find_if(std::begin(functions), std::end(functions), holds);
  return found == std::end(functions) ? nullptr : found;
}

}  // namespace

std::span<const TExpFunction> ExpressionFunctions() { return functions; }

const TExpFunction* FindFunction(std::string_view name) {
  return FirstWhere([&](const TExpFunction& function) { return SameText(function.Name, name); });
}

const TExpFunction* FindFunction(TExpOperator code) {
  return FirstWhere([&](const TExpFunction& function) { return function.Code == code; });
}
