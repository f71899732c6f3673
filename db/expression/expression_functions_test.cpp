/*
 * Holds the function table against the documentation and against codes that nobody knows. The
 * first test pulls each example out of docs/sql.md, evaluates it as a comparison and collects the
 * functions it used; any function left over that is no aggregate fails. The second one puts a
 * foreign code into a parsed tree and expects type check, evaluation and transfer to refuse it.
 */
#include "db/expression/expression_functions.h"

#include <gtest/gtest.h>

#include <fstream>
#include <regex>
#include <set>

#include "db/expression/expression_testing.h"
#include "db/expression/expression_transfer.h"

namespace {

// What functions ask of a table: one with three rows.
struct THorses final : TExpressionTable {
  bool TextSearch(std::string_view words, std::string_view text) override { return text.find(words) != text.npos; }
  // The bool becomes 1 or 0, so this tells whether the words occur and not how often.
  int TextOccurs(std::string_view words, std::string_view text) override { return TextSearch(words, text); }
  std::int32_t GetLastAutoInc() override { return 3; }
};

// Collects the codes of all function nodes below `node`, itself included. Missing children and a
// tree that was never parsed arrive as null and add nothing.
void AddFunctions(const TExpToken* node, std::set<TExpOperator>& functions) {
  if (!node) return;
  if (node->Kind == etFunction) functions.insert(node->Operator);
  for (const TExpToken* child : {node->Left.get(), node->Right.get()}) AddFunctions(child, functions);
  for (const TExpTokenPtr& argument : node->Args) AddFunctions(argument.get(), functions);
}

// "`UPPER('Bern')` is `'BERN'`": whoever adds a function has to write such a line, and it only holds when parser, type
// check and evaluation know the function.
TEST(ExpressionFunctions, HaveExamplesInTheDocsThatHold) {
  std::ifstream file("docs/sql.md");
  ASSERT_TRUE(file) << "Tests run in the folder of the sources.";
  const std::string page{std::istreambuf_iterator<char>(file), {}};

  THorses horses;
  TTestTable table;
  TExpressionCheck check = table.Check(false, false);
  // Whatever table name an example gives, it gets the three horses.
  check.AddFunctionTable = [&](const std::string&) { return &horses; };
  TExpressionContext context = table.Context();
  context.Table = &horses;

  std::set<TExpOperator> shown;
  // The \s+ also matches a line break, so an example may wrap in the page.
  const std::regex example("`([^`]+)`\\s+is\\s+`([^`]+)`");
  for (std::sregex_iterator found(page.begin(), page.end(), example), end; found != end; ++found) {
    // The brackets keep an example with operators of its own together on the left of the
    // comparison. An example whose result is NULL works too, because NULL = NULL is true here.
    const std::string text = "(" + found->str(1) + ") = " + found->str(2);
    // Declared outside the lambda: if parsing fails, the tree stays null and holds stays false,
    // and the loop goes on to the next example.
    TExpTokenPtr tree;
    bool holds = false;
    const std::string error = MessageOf([&] {
      tree = ParseChecked(text, check);
      holds = EvaluateExpression(*tree, nullptr, context)->Value().AsBoolean();
    });
    EXPECT_TRUE(holds) << text << ": " << error;
    AddFunctions(tree.get(), shown);
  }
  for (const TExpFunction& function : ExpressionFunctions())
    EXPECT_TRUE(shown.count(function.Code) || IsAggregate(function.Code))
        << function.Name << " " << function.Choice << " has no example in docs/sql.md.";
}

// As far as programs can make one: by hand, or out of a newer server's bytes.
TEST(ExpressionFunctions, AreRefusedWhereNobodyKnowsThem) {
  const TTestTable table;
  const TExpTokenPtr tree = ParseText("ABS(7)");
  tree->Operator = TExpOperator{99};
  EXPECT_EQ(MessageOf([&] { CheckExpressionTypes(*tree, table.Check()); }),
            "Unknown or unexpected function 'ABS' found in filter expression");
  // Evaluated without a type check before it, so the evaluation has to notice the unknown code by
  // itself.
  EXPECT_EQ(MessageOf([&] { EvaluateExpression(*tree, nullptr, {}); }),
            "Internal error: Function 'ABS' specified illegally");
  EXPECT_THROW(ReadExpressionTree(WriteExpressionTree(tree.get())), EEngineError);
}

}  // namespace
