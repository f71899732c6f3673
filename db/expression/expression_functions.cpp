/*
 * Holds the table of functions that expressions may call and looks rows up by name or by code.
 * Both lookups go through FirstWhere, which walks the constant table from the top and returns a
 * pointer into it, so results stay valid for the whole run and nobody has to free them. Where
 * several rows share a name, their order decides which one a search by name gives.
 */
#include "db/expression/expression_functions.h"

#include <algorithm>

#include "platform/core/text.h"

namespace {

// These pairs go around the function's name in the message about a missing bracket, so the blanks
// at their inner ends belong to the text. For SUM it reads "Right parentheses expected after SUM
// function argument".
constexpr TExpFunction::TClosingWords Aggregate{"Right parentheses expected after aggregate ", " function argument"};
constexpr TExpFunction::TClosingWords Argument{"Right parentheses expected after ", " function argument"};
constexpr TExpFunction::TClosingWords Arguments{"Right parentheses expected after ", " function arguments"};
constexpr TExpFunction::TClosingWords Expressions{"Expected right parentheses after ", " expression arguments"};

// The number is the least count of arguments, not the exact one: SUBSTRING has 2 because its FOR
// part may be left out, and ROUND 1 because of its TO. Evaluation relies on it, so a number too
// small would let it reach for an argument that is not there. Rows that share a name differ in
// code and choice word.
constexpr TExpFunction Functions[] = {{"SUM", opSum, 1, Aggregate},
                                      {"RUNSUM", opRunSum, 1, Aggregate},
                                      {"COUNT", opCount, 1, Aggregate},
                                      {"MIN", opMin, 1, Aggregate},
                                      {"MAX", opMax, 1, Aggregate},
                                      {"AVG", opAvg, 1, Aggregate},

                                      {"UPPER", opUpper, 1, Argument},
                                      {"LOWER", opLower, 1, Argument},
                                      {"LENGTH", opLength, 1, Argument},
                                      {"SUBSTRING", opSubstring, 2, Arguments},
                                      {"REPLACE", opReplace, 3, Arguments},
                                      {"POS", opPos, 2, Arguments},
                                      {"OCCURS", opOccurs, 2, Arguments},
                                      {"TRIM", opTrimLeading, 2, Arguments, "LEADING"},
                                      {"TRIM", opTrimTrailing, 2, Arguments, "TRAILING"},
                                      {"TRIM", opTrimBoth, 2, Arguments, "BOTH"},
                                      {"TEXTSEARCH", opTextSearch, 2, Argument},
                                      {"TEXTOCCURS", opTextOccurs, 2, Argument},

                                      {"ABS", opAbs, 1, Argument},
                                      {"ROUND", opRound, 1, Arguments},

                                      {"EXTRACT", opExtractYear, 1, Arguments, "YEAR"},
                                      {"EXTRACT", opExtractMonth, 1, Arguments, "MONTH"},
                                      {"EXTRACT", opExtractWeek, 1, Arguments, "WEEK"},
                                      {"EXTRACT", opExtractDay, 1, Arguments, "DAY"},
                                      {"EXTRACT", opExtractDayOfWeek, 1, Arguments, "DAYOFWEEK"},
                                      {"EXTRACT", opExtractDayOfYear, 1, Arguments, "DAYOFYEAR"},
                                      {"EXTRACT", opExtractHour, 1, Arguments, "HOUR"},
                                      {"EXTRACT", opExtractMinute, 1, Arguments, "MINUTE"},
                                      {"EXTRACT", opExtractSecond, 1, Arguments, "SECOND"},

                                      {"CAST", opCast, 1, Arguments},
                                      {"IF", opIf, 3, Arguments},
                                      {"IFNULL", opIfNull, 3, Arguments},
                                      {"COALESCE", opCoalesce, 1, Expressions},
                                      {"LASTAUTOINC", opLastAutoInc, 1, Argument},
                                      {"IDENT_CURRENT", opIdentCurrent, 1, Argument}};

template <class T>
const TExpFunction* FirstWhere(T holds) {
  // The end of the array is no row, so a failed search becomes null before it gets out.
  const auto found = std::find_if(std::begin(Functions), std::end(Functions), holds);
  return found == std::end(Functions) ? nullptr : found;
}

}  // namespace

std::span<const TExpFunction> ExpressionFunctions() { return Functions; }

// Does not look at the choice word: "TRIM" gives the LEADING row and "extract" the YEAR row. To
// tell such rows apart, a caller has to compare Choice as well.
const TExpFunction* FindFunction(std::string_view name) {
  return FirstWhere([&](const TExpFunction& function) { return SameText(function.Name, name); });
}

// Each code stands in one row only, so unlike the search by name this finds the exact variant,
// such as MONTH for opExtractMonth.
const TExpFunction* FindFunction(TExpOperator code) {
  return FirstWhere([&](const TExpFunction& function) { return function.Code == code; });
}
