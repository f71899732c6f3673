#pragma once

#include <vector>

#include "db/expression/exp_token.h"

// What the planning of queries does with conditions.

// a AND b. Either may be null.
TExpTokenPtr AndConditions(TExpTokenPtr a, TExpTokenPtr b);

// The operands of an AND as they are written, those of ANDs among them too. Any other condition is one part.
std::vector<TExpTokenPtr> SplitCondition(TExpTokenPtr condition);
std::vector<const TExpToken*> PartsOf(const TExpToken& condition);

// 5 < Age becomes Age > 5 wherever it stands: indexes serve columns on the left.
void PutColumnsLeft(TExpToken& condition);

// Calls visit(node) for every node.
template <class TNode, class TVisit>
void ForEachNode(TNode& root, const TVisit& visit) {
  for (TNode* node = &root; node; node = node->Left.get()) {
    visit(*node);
    if (node->Right) ForEachNode<TNode>(*node->Right, visit);
    for (const TExpTokenPtr& argument : node->Args) ForEachNode<TNode>(*argument, visit);
  }
}
