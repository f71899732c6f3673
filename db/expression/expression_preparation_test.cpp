/*
 * Checks expression trees from preparation through evaluation and rearrangement to their stored
 * bytes. Most cases are written as SQL text, parsed into a tree, run through one operation and
 * compared as the text that Show makes of the result. The transfer tests go further and compare
 * bytes, including cut and damaged ones. Each test that needs columns makes its own TTestTable,
 * which supplies both the checker and the context, so no state passes from one test to another.
 */
#include "db/expression/expression_preparation.h"

#include <gtest/gtest.h>

#include "db/expression/expression_testing.h"
#include "db/expression/expression_transfer.h"

namespace {

// In the expected trees ~ marks a partial comparison and the number behind it is CompareLength; !
// marks CaseInsensitive. So (=~2! Name 'sm') compares two characters in any letter case.
TEST(ExpressionPreparation, FoldsConstantsAndFindsPrefixes) {
  TTestTable table;
  struct TCase {
    std::string Text, Tree;
    TPrepareOptions Options = {};
  };
  // A partial LIKE still shows its old word, since only Kind and Operator change and not the text.
  // The Born cases give one moment, 9 May 10:00, to four operators: < and >= move on to 10 May, <=
  // and > stay on 9 May. Midnight is the date itself and does not move even with <. In the ABS
  // case the argument is folded to -4, but ABS itself stays, because a left operand is copied and
  // not computed.
  for (const TCase& test :
       std::vector<TCase>{{"Name = 'Sm*'", "(=~2 Name 'Sm')"},
                          {"Name <> 'Sm**'", "(< >~2 Name 'Sm')"},
                          {"Name = 'S*m'", "(= Name 'S*m')"},
                          {"Name = '*'", "(= Name '*')"},
                          {"Name = 'Sm*'", "(=~0 Name 'Sm*')", {.NoPartialCompare = true}},
                          {"Name = 'smith'", "(=~0! Name 'smith')", {.CaseInsensitive = true}},
                          {"Name = 'sm*'", "(=~2! Name 'sm')", {.CaseInsensitive = true}},
                          {"Name < 'Sm*'", "(< Name 'Sm*')"},
                          {"Name LIKE 'Sm%'", "(LIKE~2 Name 'Sm')"},
                          {"Name NOT LIKE 'Sm%'", "(NOT LIKE~2 Name 'Sm')"},
                          {"Name LIKE 'S_m%'", "(LIKE Name 'S_m%')"},
                          {"Name LIKE '%mith'", "(LIKE Name '%mith')"},
                          {"UPPER(Name) = UPPER('smith')", "(=! (UPPER Name) 'SMITH')"},
                          {"LOWER(Name) = LOWER('Smith')", "(= (LOWER Name) 'smith')"},
                          {"UPPER(Name) LIKE UPPER('sm%')", "(LIKE~2! (UPPER Name) 'SM')"},
                          {"UPPER(Name) IN (UPPER('a'), UPPER('b'))", "(IN! (UPPER Name) 'A' 'B')"},
                          {"UPPER(Name) IN (UPPER('a'), 'b')", "(IN (UPPER Name) 'A' 'b')"},
                          {"Amount = 2.9", "(= Amount 2.9)"},
                          {"Small = 100000", "(= Small 100000)"},
                          {"Cost < 2 + 0.56789", "(< Cost 2.56789)"},
                          {"Posted > CAST('2004-05-09' AS DATE)", "(> Posted 2004-05-09 00:00)"},
                          {"Born < CAST('2004-05-09' AS TIMESTAMP)", "(< Born 2004-05-09)"},
                          {"Born < CAST('2004-05-09 10:00' AS TIMESTAMP)", "(< Born 2004-05-10)"},
                          {"Born >= CAST('2004-05-09 10:00' AS TIMESTAMP)", "(> = Born 2004-05-10)"},
                          {"Born <= CAST('2004-05-09 10:00' AS TIMESTAMP)", "(< = Born 2004-05-09)"},
                          {"Born > CAST('2004-05-09 10:00' AS TIMESTAMP)", "(> Born 2004-05-09)"},
                          {"Amount BETWEEN 1 + 1 AND Small", "(BETWEEN Amount 2 Small)"},
                          {"Amount = ABS(1 - 5) * Small", "(= Amount (* (ABS -4) Small))"},
                          {"Name = SUBSTRING(City FROM 1 + 1)", "(= Name (SUBSTRING City 2))"}}) {
    const TExpTokenPtr tree = ParseChecked(test.Text, table.Check());
    // Taken before the preparation, so that the last check can tell whether the source tree was
    // changed.
    const std::string before = Show(*tree);
    EXPECT_EQ(Show(*PrepareExpression(*tree, table.Context(), test.Options)), test.Tree) << test.Text;
    EXPECT_EQ(Show(*tree), before) << "the tree itself stays";
  }
}

// Evaluates the prepared trees, so a wrong CompareLength or a star left in the text would show in
// the answer. 'sm*' fails where 'Sm*' matches, because letter case counts without the option.
TEST(ExpressionPreparation, ComparesPrefixes) {
  TTestTable table;
  for (const auto& [text, found] : std::vector<std::pair<std::string, bool>>{{"Name = 'Sm*'", true},
                                                                             {"Name = 'sm*'", false},
                                                                             {"Name <> 'Smx*'", true},
                                                                             {"Nick = 'a*'", false},
                                                                             {"Nick NOT LIKE 'a%'", true},
                                                                             {"Notes = 'The*'", true}}) {
    const TExpTokenPtr tree = PrepareExpression(*ParseChecked(text, table.Check()), table.Context());
    EXPECT_EQ(EvaluateExpression(*tree, nullptr, table.Context())->Value().AsBoolean(), found) << text;
  }
  // The same name is now found in spite of its letter case: 'sMi*' is cut to 'sMi' and its three
  // characters are compared with CaseInsensitive set.
  const TExpTokenPtr tree =
      PrepareExpression(*ParseChecked("Name = 'sMi*'", table.Check()), table.Context(), {.CaseInsensitive = true});
  EXPECT_TRUE(EvaluateExpression(*tree, nullptr, table.Context())->Value().AsBoolean());
}

TEST(ExpressionTree, KnowsParentsThroughCopiesAndExchanges) {
  TTestTable table;
  const TExpTokenPtr checked = ParseChecked("NOT (Amount = 1 AND Small >= 2)", table.Check());
  const TExpTokenPtr copy = CopyExpression(checked.get()), prepared = PrepareExpression(*copy, table.Context());
  // In all three trees the root is the NOT, its Left the AND, and below that the two comparisons.
  // The parser, the copy and the preparation each have to set the Parent links.
  for (const TExpToken* root : {checked.get(), copy.get(), prepared.get()}) {
    EXPECT_EQ(root->Parent, nullptr);
    EXPECT_EQ(root->Left->Right->Parent, root->Left.get());
    EXPECT_TRUE(HasNotAncestor(root->Left->Left.get()));
    // The NOT stands above the column too, but the answer is true for the condition and false for
    // its operand.
    EXPECT_FALSE(HasNotAncestor(root->Left->Left->Left.get())) << "a column";
    // The root is a NOT, so the AND is recognised through it.
    EXPECT_TRUE(IsAndCondition(root));
    EXPECT_FALSE(IsOrCondition(root));
  }
  TExpToken& both = *copy->Left;
  // Swapping turns Small >= 2 into 2 <= Small. Only Operator is mirrored; the token keeps its
  // text, which is why Show prints > = below.
  SwapOperands(*both.Right);
  EXPECT_EQ(both.Right->Operator, opLessEqual);
  // Both nodes hang from the same parent, so each must land in the other's place and still point
  // to that parent.
  ExchangeNodes(*both.Left, *both.Right);
  EXPECT_EQ(Show(both), "(AND (> = 2 Small) (= Amount 1))");
  EXPECT_EQ(both.Left->Parent, &both);
  EXPECT_FALSE(SameExpression(copy.get(), checked.get()));
  // The two calls differ only in their argument, so a comparison that stopped at the function name
  // would fail here. The next line shows that letter case in names makes no difference.
  EXPECT_FALSE(SameExpression(ParseText("SUM(a)", Everything).get(), ParseText("SUM(b)", Everything).get()));
  EXPECT_TRUE(SameExpression(ParseText("a + B", Everything).get(), ParseText("A + b", Everything).get()));
}

// Writing the tree that was read must give the same bytes again, which also catches fields that
// Show does not print.
TEST(ExpressionTransfer, BringsTreesBack) {
  TTestTable table;
  for (const std::string text :
       {"Amount = 1", "Name LIKE 'Sm%' AND NOT (Cost IN (1, 2.5, NULL) OR Born = '2004-01-01')",
        "COALESCE(Nick, UPPER(Name), '') = 'x' OR Active"}) {
    const TExpTokenPtr tree = PrepareExpression(*ParseChecked(text, table.Check()), table.Context());
    const std::string bytes = WriteExpressionTree(tree.get());
    const TExpTokenPtr read = ReadExpressionTree(bytes);
    EXPECT_EQ(Show(*read), Show(*tree));
    EXPECT_TRUE(SameExpression(read.get(), tree.get()));
    EXPECT_EQ(WriteExpressionTree(read.get()), bytes);
    // Every shorter beginning has to be refused. The loop starts at 1 because empty input is valid
    // and gives a null tree, as checked at the end.
    for (std::size_t size = 1; size < bytes.size(); ++size)
      EXPECT_THROW(ReadExpressionTree(std::string_view(bytes).substr(0, size)), EEngineError) << size;
    // A changed byte may still give a readable tree, for instance inside a name, so success is
    // accepted. A failure must be an EEngineError with this code; any other exception fails the
    // test.
    for (std::size_t at = 0; at < bytes.size(); ++at) {  // lengths, counts and kinds that are none
      std::string damaged = bytes;
      damaged[at] = '\x7F';
      try {
        ReadExpressionTree(damaged);
      } catch (const EEngineError& error) {
        EXPECT_EQ(error.ErrorCode, ENGINE_UNCOMPRESS);
      }
    }
  }
  EXPECT_EQ(ReadExpressionTree(""), nullptr);
}

TEST(ExpressionTransfer, WritesItsRecordsAsDocumented) {
  const std::string bytes = WriteExpressionTree(ParseText("a + 5").get());
  // Four bytes of length, lowest first, then the content. Only the lowest byte is filled, so the
  // content must stay under 256 bytes.
  const auto item = [](std::string_view content) {
    return std::string{static_cast<char>(content.size()), 0, 0, 0} + std::string(content);
  };
  // A number is an item of four bytes and takes 8 in all; a single byte takes 5.
  const auto number = [&](int value) { return item(std::string{static_cast<char>(value), 0, 0, 0}); };
  const auto byte = [&](int value) { return item(std::string{static_cast<char>(value)}); };
  const std::string zero2(2, '\0');
  const std::string root = item("+") + byte(2) + byte(17) + byte(0) + item("") + item(zero2) + number(0) + item("") +
                           byte(0) + number(0) + byte(0) + byte(0) + byte(0) + byte(0);
  const std::string column = item("a") + byte(4) + byte(0) + byte(0) + item("a") + item(zero2) + number(0) + item("") +
                             byte(0) + number(0) + byte(0) + byte(0) + byte(0) + byte(0) + number(0) + number(0) +
                             number(0) + number(0);
  // Where the other records have number(0) and an empty item, the constant has the length 4 and
  // its value 5 as four bytes.
  const std::string five = item("5") + byte(5) + byte(0) + byte(0) + item("") + item(zero2) + number(4) + number(5) +
                           byte(0) + number(0) + byte(0) + byte(6) + byte(0) + byte(0) + number(0) + number(0) +
                           number(0) + number(0);
  // Positions count from the start of the bytes. The root has 75 bytes and the four numbers behind
  // it 32, so the column starts at 107; it has 108 bytes, so the constant starts at 215.
  const int left = static_cast<int>(root.size()) + 32, right = left + static_cast<int>(column.size());
  EXPECT_EQ(bytes, root + number(left) + number(right) + number(0) + number(0) + column + five);
}

// After reshaping, the first operand hangs from Left and the others from Right, each further
// constant from the Right of the one before: 1>2>3. REPLACE and POS put the searched text on the
// Left, although it is written last.
TEST(ExpressionTransfer, HangsArgumentsWhereOldServersLook) {
  const std::vector<std::pair<std::string, std::string>> cases = {{"x IN (1, 2, 3)", "(IN x 1>2>3)"},
                                                                  {"x BETWEEN 1 AND 2", "(BETWEEN x 1>2)"},
                                                                  {"x LIKE 'a'", "(LIKE x 'a')"},
                                                                  {"SUBSTRING(x FROM 1 FOR 2)", "(SUBSTRING x 1>2)"},
                                                                  {"REPLACE('a' WITH 'b' IN x)", "(REPLACE x 'a'>'b')"},
                                                                  {"POS('a' IN UPPER(x))", "(POS (UPPER x) 'a')"},
                                                                  {"CAST(x AS CHAR(5))", "(CAST x 5)"},
                                                                  {"COALESCE(x, 1)", "(COALESCE x 1)"}};
  // A std::function, because the lambda calls itself. It follows the Right of constants, which
  // Show alone does not print.
  const std::function<std::string(const TExpToken&)> show = [&](const TExpToken& node) {
    std::string text = Show(node);
    if ((node.Kind == etConstant) && node.Right) text += ">" + show(*node.Right);
    if (node.Kind == etConstant || node.Kind == etColumn || !node.Right) return text;
    return "(" + node.Text + " " + show(*node.Left) + " " + show(*node.Right) + ")";
  };
  for (const auto& [text, tree] : cases) {
    const TExpTokenPtr node = ParseText(text);
    ReshapeForOldServers(*node);
    EXPECT_EQ(show(*node), tree);
  }
  const TExpTokenPtr choice = ParseText("IF(a = 1, 2, 3)");
  // Has to run before the tree is reshaped below: the old form is written without touching the
  // tree, so all three arguments are still in Args afterwards.
  EXPECT_NE(WriteOldExpressionTree(choice.get()), WriteExpressionTree(choice.get()));
  EXPECT_EQ(choice->Args.size(), 3u) << "the tree itself stays";
  ReshapeForOldServers(*choice);
  EXPECT_EQ(Show(*choice->Third), "3");
}

}  // namespace
