/*
 * Joins, splits and rearranges condition trees for planning. SplitCondition takes the tree apart
 * and hands over its pieces, while PartsOf only points into a tree that must outlive the result.
 */
#include "db/sql/conditions.h"

#include <algorithm>
#include <utility>

namespace {

bool IsAnd(const TExpToken& node) { return node.Kind == etBinary && node.Operator == opAnd; }

}  // namespace

TExpTokenPtr AndConditions(TExpTokenPtr a, TExpTokenPtr b) {
  if (!a || !b) return a ? std::move(a) : std::move(b);
  auto both = std::make_unique<TExpToken>();
  both->Kind = etBinary, both->Operator = opAnd, both->Text = "AND";
  both->DataType = eftBoolean, both->DataSize = FixedDataSize(eftBoolean);
  both->Left = std::move(a), both->Right = std::move(b);
  both->LinkChildren();
  return both;
}

std::vector<TExpTokenPtr> SplitCondition(TExpTokenPtr condition) {
  std::vector<TExpTokenPtr> parts;  // from the last one to the first
  // Walks down the left side and recurses into the right: (a AND b) AND c collects c, b, a, which
  // the reversal below turns into a, b, c. The condition must not be null.
  while (IsAnd(*condition)) {
    std::vector<TExpTokenPtr> right = SplitCondition(std::move(condition->Right));
    std::move(right.rbegin(), right.rend(), std::back_inserter(parts));
    condition = std::move(condition->Left);
  }
  parts.push_back(std::move(condition));
  // The AND nodes above the parts are gone by now, so the old Parent pointers would dangle.
  for (const TExpTokenPtr& part : parts) part->Parent = nullptr;
  std::reverse(parts.begin(), parts.end());
  return parts;
}

std::vector<const TExpToken*> PartsOf(const TExpToken& condition) {
  std::vector<const TExpToken*> parts;
  const TExpToken* at = &condition;
  for (; IsAnd(*at); at = at->Left.get()) {
    const std::vector<const TExpToken*> right = PartsOf(*at->Right);
    parts.insert(parts.end(), right.rbegin(), right.rend());
  }
  parts.push_back(at);
  std::reverse(parts.begin(), parts.end());
  return parts;
}

void PutColumnsLeft(TExpToken& condition) {
  ForEachNode(condition, [](TExpToken& node) {
    const bool comparison = node.Kind == etBinary && IsComparison(node.Operator);
    if (comparison && !ContainsColumn(node.Left.get()) && ContainsColumn(node.Right.get())) SwapOperands(node);
  });
}
