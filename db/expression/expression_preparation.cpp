/*
 * Builds a copy of an expression tree in which constant operands of comparisons, predicates and
 * functions are computed, and text comparisons that look for a beginning are cut to it. Prepare
 * walks down the Left links and hands each node to PrepareNode, which chooses by kind and returns
 * to Prepare for operands that hold columns. Comparisons and predicates pass their other operands
 * through PrepareAs, where a constant is evaluated and fitted to the type of the tested side. The
 * source tree is only read.
 */
#include "db/expression/expression_preparation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "db/expression/expression_types.h"
#include "db/values/value_text.h"

namespace {

class TPreparation {
 public:
  TPreparation(const TExpressionContext& context, TPrepareOptions options) : context_(context), options_(options) {}

  TExpTokenPtr Prepare(const TExpToken& root) const;

 private:
  TExpTokenPtr PrepareNode(const TExpToken& node) const;  // without what hangs from its Left
  TExpTokenPtr PrepareAs(const TExpToken& typed, const TExpToken& operand, TExpOperator comparison = opNone) const;
  void PrepareComparison(const TExpToken& node, TExpToken& copy) const;
  void PreparePredicate(const TExpToken& node, TExpToken& copy) const;

  const TExpressionContext& context_;
  const TPrepareOptions options_;
};

// UPPER(column) against UPPER(...).
bool IgnoresCase(const TExpToken* column, const TExpToken* other) {
  return IsCaseFunctionOfColumn(column) && IsUpperFunction(other) && column->Operator == other->Operator;
}

// The wildcards at the end go; the rest is the prefix to compare.
void CutWildcards(TExpToken& node, char wildcard) {
  // With nothing but wildcards the search gives npos, and npos + 1 is 0, so the text becomes
  // empty. 'Sm**' gives 2. A text with no wildcard at its end returns early and keeps its
  // CompareLength.
  std::string text = node.Right->AsText();
  const std::size_t length = text.find_last_not_of(wildcard) + 1;
  if (length == text.size()) return;
  text.resize(length);
  node.Right->SetText(text);
  node.CompareLength = static_cast<int>(length);
}

// Between two midnights lies no date, so that the day before or behind it divides dates as the moment itself does. An
// index on dates can look for a day.
void PutMomentOnDay(TExpToken& moment, const TExpToken& date, TExpOperator comparison) {
  constexpr std::int32_t no_day = std::numeric_limits<std::int32_t>::min();
  // Rounds down, not towards zero: half a day before day 0 is -0.5 and belongs to day -1.
  const double day = std::floor(moment.Value().Float / DayMilliseconds);
  // Written as a negation so that NaN leaves here too. The strict bound keeps day + 1 within 32
  // bits and a real day apart from no_day.
  if (!(std::fabs(day) < std::numeric_limits<std::int32_t>::max())) return;
  // For 9 May, 10:00, the dates before it are those < 10 May and the dates after it those >= 10
  // May; with <= and > the dividing day is 9 May itself.
  const bool next = comparison == opLess || comparison == opGreaterEqual;
  moment.SetValue({.Type = eftDate,
                   .SubType = date.SubType,
                   .Integer = IsEquality(comparison) ? no_day : static_cast<std::int32_t>(day) + next});
}

// Follows Left in a loop, so a long chain such as a AND b AND c does not deepen the recursion;
// only the other operands recurse. The root's Parent is left alone.
TExpTokenPtr TPreparation::Prepare(const TExpToken& root) const {
  TExpTokenPtr copy = PrepareNode(root);
  TExpToken* at = copy.get();
  for (const TExpToken* node = root.Left.get(); node; node = node->Left.get()) {
    at->Left = PrepareNode(*node);
    at->Left->Parent = at;
    at = at->Left.get();
  }
  return copy;
}

TExpTokenPtr TPreparation::PrepareNode(const TExpToken& node) const {
  auto copy = std::make_unique<TExpToken>();
  copy->Assign(node);
  // Must come before the test for Right: a comparison has a Right as well, but its constant has to
  // take the type of the left side.
  if (node.Kind == etBinary && IsComparison(node.Operator)) {
    PrepareComparison(node, *copy);
  } else if (node.Right) {
    copy->Right = Prepare(*node.Right);
  } else if (node.Kind == etFunction) {
    // The argument serves as its own type, and without a comparison a timestamp is not moved to a
    // day.
    for (const TExpTokenPtr& argument : node.Args) copy->Args.push_back(PrepareAs(*argument, *argument));
  } else if (node.Kind == etPredicate) {
    PreparePredicate(node, *copy);
  }
  if (copy->Right) copy->Right->Parent = copy.get();
  if (copy->Left) copy->Left->Parent = copy.get();
  for (const TExpTokenPtr& argument : copy->Args) argument->Parent = copy.get();
  return copy;
}

// What `typed` is compared with.
TExpTokenPtr TPreparation::PrepareAs(const TExpToken& typed, const TExpToken& operand, TExpOperator comparison) const {
  if (ContainsColumn(&operand)) return Prepare(operand);
  TExpTokenPtr value = EvaluateConstantAs(typed, operand, context_);
  // A timestamp at midnight has normally become a date by now; what is still a timestamp could not
  // be converted without changing its value.
  if (comparison != opNone && typed.DataType == eftDate && value->DataType == eftTimeStamp && !value->IsNull)
    PutMomentOnDay(*value, typed, comparison);
  return value;
}

void TPreparation::PrepareComparison(const TExpToken& node, TExpToken& copy) const {
  // Decided on the source node, because folding turns UPPER('smith') into plain 'SMITH' and the
  // function is gone.
  if (IgnoresCase(node.Left.get(), node.Right.get())) copy.CaseInsensitive = true;
  copy.Right = PrepareAs(*node.Left, *node.Right, node.Operator);
  // Only = and <> treat the star as a wildcard; Name < 'Sm*' compares with the star itself.
  if (!IsTextConstant(*copy.Right) || !IsEquality(node.Operator)) return;
  if (!options_.CaseInsensitive && !IsPrefixPattern(copy.Right->Value().Text, '*')) return;
  copy.Kind = etPartial;
  copy.CaseInsensitive = options_.CaseInsensitive;
  if (options_.NoPartialCompare)
    copy.CompareLength = 0;
  else
    CutWildcards(copy, '*');
}

void TPreparation::PreparePredicate(const TExpToken& node, TExpToken& copy) const {
  const TExpToken& tested = *node.Args[0];
  copy.Args.push_back(Prepare(tested));
  // The second argument of these two is copied as a tree and not evaluated as a constant.
  if (node.Operator == opInSelect || node.Operator == opNotInSelect) {
    copy.Args.push_back(Prepare(*node.Args[1]));
    return;
  }
  // One value without UPPER is enough to drop the mark: UPPER(Name) IN (UPPER('a'), 'b') stays
  // case sensitive.
  copy.CaseInsensitive = IsCaseFunctionOfColumn(&tested) &&
                         std::all_of(node.Args.begin() + 1, node.Args.end(),
                                     [&](const TExpTokenPtr& value) { return IgnoresCase(&tested, value.get()); });
  const bool between = node.Operator == opBetween || node.Operator == opNotBetween;
  // Each bound is rounded by its own side: with 9 May, 10:00, a lower bound becomes 10 May and an
  // upper bound 9 May. In a list such a moment equals no date.
  for (std::size_t i = 1; i < node.Args.size(); ++i)
    copy.Args.push_back(PrepareAs(tested, *node.Args[i], !between ? opEqual : i == 1 ? opGreaterEqual : opLessEqual));
  if (node.Operator != opLike && node.Operator != opNotLike) return;

  const TExpToken& pattern = *copy.Args[1];
  const std::string_view text = pattern.Value().Text;
  // An underscore stands for any one character in LIKE, so 'S_m%' has no fixed beginning to
  // compare.
  if (!IsTextConstant(pattern) || !IsPrefixPattern(text, '%') || text.find('_') != text.npos) return;
  copy.Kind = etPartial;
  copy.Operator = node.Operator == opLike ? opEqual : opNotEqual;
  copy.Left = std::move(copy.Args[0]);
  copy.Right = std::move(copy.Args[1]);
  // The moved arguments are null now, and PrepareNode sets the Parent of whatever is left in Args.
  copy.Args.clear();
  CutWildcards(copy, '%');
}

}  // namespace

TExpTokenPtr PrepareExpression(const TExpToken& root, const TExpressionContext& context, TPrepareOptions options) {
  return TPreparation(context, options).Prepare(root);
}

TExpTokenPtr EvaluateConstantAs(const TExpToken& typed, const TExpToken& constant, const TExpressionContext& context) {
  TExpTokenPtr value = EvaluateExpression(constant, nullptr, context);
  if (value->IsNull || value->DataType == eftString || value->DataType == typed.DataType) return value;
  const TExpValue source = value->Value();
  if (source.Type == eftBCD && typed.DataType == eftFloat) return value;  // it equals more than one float
  const auto converted = ConvertNumericValue(source, typed);
  // The converted value is taken only if it still equals the source: 2.0 becomes 2 for an integer
  // column, while 2.9 would be cut to 2 and therefore stays.
  if (converted && CompareExpValues(opEqual, source, *converted, context)) value->SetValue(*converted);
  return value;
}

std::optional<TExpValue> ConvertNumericValue(const TExpValue& source, const TExpToken& typed) {
  const auto has_day = [](EngineFieldType type) { return type == eftDate || type == eftTimeStamp; };
  const bool numbers = IsNumberType(source.Type) && IsNumberType(typed.DataType);
  // Numbers convert to numbers and days to days; a mix of the two gives nothing.
  if (!numbers && !(has_day(source.Type) && has_day(typed.DataType))) return std::nullopt;
  TValueBuffer value;
  const int size = FillValueBuffer(source, value), new_size = FixedDataSize(typed.DataType);
  if (!ConvertFieldValue(source.Type, size, value, typed.DataType, new_size, typed.Scale)) return std::nullopt;
  return LoadExpValue(typed.DataType, typed.SubType, typed.Scale, value.data(), new_size);
}

bool IsPrefixPattern(std::string_view text, char wildcard) {
  const std::size_t first = text.find(wildcard);
  // At least one character must precede the wildcard, so '*' alone is no prefix. In 'S*m' the m
  // after the star rules it out, while 'Sm**' passes.
  return first != text.npos && first > 0 && text.find_first_not_of(wildcard, first) == text.npos;
}
