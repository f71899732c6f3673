/*
 * Checks what expression texts are worth against the columns of a test table, both as parsed and
 * as prepared trees. Most tests hand lists of text and expected value to ExpectValues, which calls
 * Evaluate for each pair; that parses and checks the text, evaluates the tree, prepares it,
 * evaluates again and compares the two results. The later tests call the evaluator themselves, to
 * see which columns it reads, how it uses outside tables and sub-selects, and how it behaves with
 * huge texts and many records.
 */
#include "db/expression/expression_evaluation.h"

#include <gtest/gtest.h>

#include <ctime>

#include "db/expression/expression_preparation.h"
#include "db/expression/expression_testing.h"

namespace {

std::string Evaluate(const std::string& text, TTestTable& table) {
  const TExpTokenPtr tree = ParseChecked(text, table.Check(false, false));
  // The constant that EvaluateExpression returns dies with this statement, so its value is turned
  // into a string of its own at once.
  const std::string value = Show(EvaluateExpression(*tree, nullptr, table.Context())->Value());

  // A prepared tree has the same value, unless it narrows a constant, which these cases leave alone.
  const TExpTokenPtr prepared = PrepareExpression(*tree, table.Context());
  TExpressionEvaluator evaluator(table.Context());
  EXPECT_EQ(Show(evaluator.Evaluate(*prepared, nullptr)), value) << text;
  return value;
}

// The cases share one table, so a case must not change it. A failure names the expression text,
// since the line number is the same for all pairs.
void ExpectValues(const std::vector<std::pair<std::string, std::string>>& cases) {
  TTestTable table;
  for (const auto& [text, value] : cases) EXPECT_EQ(Evaluate(text, table), value) << text;
}

TEST(ExpressionEvaluation, Compares) {
  // Mixed types meet here. Small is -300 and Units 40000, which wrapped to 16 signed bits would be
  // -25536 and fall below Small. Born is a date and Posted the same day at 10:30:15; the date
  // counts as midnight, so it is the lesser one.
  ExpectValues({{"Name = 'Smith'", "True"},
                {"Name = 'smith'", "False"},
                {"Name < 'T' AND Name > 'S' AND Name <> City", "True"},
                {"Notes = 'The horse ran'", "True"},
                {"Small < Units", "True"},
                {"Big > Amount", "True"},
                {"Amount < Price", "False"},
                {"Cost = 1.25", "True"},
                {"Cost < Amount", "True"},
                {"Born < Posted", "True"},
                {"Posted >= Born", "True"},
                {"Start = Start", "True"},
                {"Active = TRUE", "True"},
                {"Code = CAST('ab' AS BYTES(2))", "True"},
                {"Code <> CAST('abc' AS BYTES(3))", "True"}});
}

TEST(ExpressionEvaluation, HasItsOwnRulesForNull) {
  // Watch the pairs that look alike: NoAmount >= NoPrice is true because both are columns, while
  // NoAmount >= NULL is false, and BETWEEN NULL AND NULL with it. <> is the plain opposite of =,
  // so NoAmount <> Amount is true. IN compares as = does and therefore finds the NULL in its list.
  ExpectValues({{"NoAmount IS NULL", "True"},
                {"NoAmount IS NOT NULL", "False"},
                {"NoAmount = NoPrice", "True"},
                {"NoAmount <> NoPrice", "False"},
                {"NoAmount <> Amount", "True"},
                {"NoAmount < 5", "False"},
                {"NoAmount >= NoPrice", "True"},
                {"NoAmount >= NULL", "False"},
                {"Amount > NULL", "False"},
                {"NoAmount BETWEEN NULL AND NULL", "False"},
                {"Nick < 'a'", "True"},
                {"Nick = ''", "True"},
                {"Nick LIKE '%'", "False"},
                {"Name LIKE ''", "False"},
                {"NOT NoFlag", "True"},
                {"NoFlag AND TRUE", "False"},
                {"NoFlag OR TRUE", "True"},
                {"Nick + Name", "'Smith'"},
                {"(Nick || Nick) IS NULL", "True"},
                {"COALESCE(Nick || '', 'x')", "'x'"},
                {"Amount + NoAmount", "NULL"},
                {"NoAmount IN (1, NULL)", "True"},
                {"-NoPrice", "NULL"}});
}

TEST(ExpressionEvaluation, Calculates) {
  // Whole numbers wrap: 2147483647 + 1 stays in 32 bits. Cost / 3 shows as 0.4167, but is not cut
  // to that on the way: 0.4167 * 3 would be 1.2501 and no longer equal Cost. A number added to a
  // date or timestamp means days, one added to a time means milliseconds (10:30:15 + 1000 is
  // 10:30:16). Two timestamps differ in milliseconds, so one day apart gives 86400000, whereas two
  // dates differ in days.
  ExpectValues({{"7 / 2", "3.5"},
                {"Amount / 0", "NULL"},
                {"Price / 0.0", "NULL"},
                {"Cost / 0", "NULL"},
                {"2147483647 + 1", "-2147483648"},
                {"Big * Big", "6553255926290448384"},
                {"Small + Units", "39700"},
                {"-Small", "300"},
                {"Cost + 1", "2.25"},
                {"Cost * Cost", "1.5625"},
                {"Cost / 3", "0.4167"},
                {"Cost / 3 * 3 = Cost", "True"},
                {"ROUND(Cost * 28 / 1000 TO 2)", "0.04"},
                {"Cost + CAST(0.0001 AS DECIMAL(10,4))", "1.2501"},
                {"CAST(0.0001 AS DECIMAL(10,4)) + Cost", "1.2501"},
                {"3 - Cost", "1.75"},
                {"-Cost", "-1.25"},
                {"Price + Cost", "3.75"},
                {"1 + 2 * 3 - (4 - 5)", "8"},
                {"Born + 1", "2004-05-10"},
                {"1 + Born - 10", "2004-04-30"},
                {"Start + 1000", "10:30:16"},
                {"Posted + 30", "2004-06-08 10:30:15"},
                {"Posted - 9", "2004-04-30 10:30:15"},
                {"Posted - Born", "0"},
                {"Posted - Start", "0"},
                {"Posted - (Posted - 1)", "86400000"},
                {"(Born + 3) - Born", "3"},
                {"Name || ', ' || City", "'Smith, Bern'"}});
}

TEST(ExpressionEvaluation, TestsPredicates) {
  // BETWEEN includes its bounds, as Amount is 7 itself. NOT LIKE turns the result of LIKE around,
  // so a pattern that is NULL makes LIKE false and NOT LIKE true.
  ExpectValues({{"Name LIKE 'S_it%'", "True"},
                {"Name NOT LIKE '%x%'", "True"},
                {"'abc' NOT LIKE Nick", "True"},
                {"Amount BETWEEN 7 AND 8", "True"},
                {"Amount NOT BETWEEN 1 AND 6", "True"},
                {"Name IN ('Jones', 'Smith')", "True"},
                {"Amount NOT IN (1, 2)", "True"}});
}

TEST(ExpressionEvaluation, HasFunctions) {
  // Positions count from 1, and a length of 2147483647 must not overflow when it is added to the
  // start. OCCURS counts without overlaps, so 'aaaaa' holds 'aa' twice. 2004-05-09 is a Sunday,
  // which as day 7 means that weeks begin on Monday; in that leap year it is day 31 + 29 + 31 + 30
  // + 9 = 130. 9007199254740993 is 2^53 + 1 and would equal its neighbour if it were first made a
  // double. ROUND takes 2.5 to 3, the cast to INTEGER cuts it to 2.
  ExpectValues({{"UPPER(Name) + LOWER(City)", "'SMITHbern'"},
                {"UPPER(Nick)", "NULL"},
                {"SUBSTRING('abcdef' FROM 3 FOR 2)", "'cd'"},
                {"SUBSTRING('abcdef' FROM 0)", "'abcdef'"},
                {"SUBSTRING('abcdef' FROM 5 FOR 2147483647)", "'ef'"},
                {"SUBSTRING('abcdef' FROM 7)", "NULL"},
                {"SUBSTRING('abcdef' FROM 2 FOR 0)", "NULL"},
                {"REPLACE('i' WITH 'oo' IN Name)", "'Smooth'"},
                {"REPLACE('' WITH 'x' IN Name)", "'Smith'"},
                {"REPLACE('Smith' WITH '' IN Name)", "NULL"},
                {"POS('it' IN Name)", "3"},
                {"POS('x' IN Name)", "0"},
                {"POS('x' IN Nick)", "0"},
                {"OCCURS('aa' IN 'aaaaa')", "2"},
                {"OCCURS('' IN Name)", "0"},
                {"TRIM(BOTH 'x' FROM 'xxaxx')", "'a'"},
                {"TRIM(LEADING 'x' FROM 'xxaxx')", "'axx'"},
                {"TRIM(TRAILING 'x' FROM 'xxaxx')", "'xxa'"},
                {"TRIM(BOTH 'x' FROM 'xx')", "NULL"},
                {"LENGTH(Notes)", "13"},
                {"LENGTH(Nick)", "NULL"},
                {"EXTRACT(YEAR FROM Born)", "2004"},
                {"EXTRACT(MONTH FROM Posted)", "5"},
                {"EXTRACT(DAY FROM Posted)", "9"},
                {"EXTRACT(WEEK FROM Born)", "19"},
                {"EXTRACT(DAYOFWEEK FROM Born)", "7"},
                {"EXTRACT(DAYOFYEAR FROM Born)", "130"},
                {"EXTRACT(HOUR FROM Posted)", "10"},
                {"EXTRACT(MINUTE FROM Start)", "30"},
                {"EXTRACT(SECOND FROM Start)", "15"},
                {"EXTRACT(HOUR FROM Born)", "0"},
                {"EXTRACT(YEAR FROM Start)", "0"},
                {"EXTRACT(YEAR FROM NoDate)", "NULL"},
                {"IF(NoFlag, 'yes', 'no')", "'no'"},
                {"IF(Active, 1, 2.5)", "1"},
                {"IF(NoFlag, 1, 2.5)", "2.5"},
                {"IF(NoFlag, Born, Posted) = Posted", "True"},
                {"IF(Active, '', Notes)", "NULL"},
                {"IF(NOT Active, '', Notes)", "'The horse ran'"},
                {"IFNULL(NoAmount, 5, Amount)", "5"},
                {"COALESCE(NoAmount, 5)", "5"},
                {"COALESCE(NoAmount, NoAmount)", "NULL"},
                {"ABS(Small)", "300"},
                {"ABS(-2147483647 - 1)", "-2147483648"},
                {"ABS(-Cost)", "1.25"},
                {"ABS(-Price)", "2.5"},
                {"Price * 1e300 * 1e300", "NULL"},
                {"9007199254740993 = 9007199254740992.0", "False"},
                {"-9223372036854775807 - 1 = -9223372036854775808", "True"},
                {"ROUND(Price)", "3"},
                {"ROUND(Cost TO 1)", "1.3"},
                {"CAST('2004-02-29' AS DATE) + 1", "2004-03-01"},
                {"CAST(Name AS INTEGER)", "NULL"},
                {"CAST(Name AS CHAR(3))", "'Smi'"},
                {"CAST(Amount AS CHAR(5))", "'7'"},
                {"CAST(Price AS INTEGER)", "2"},
                {"CAST('1.5' AS DECIMAL(10,2))", "1.5"},
                {"CAST(Amount AS MEMO)", "'7'"},
                {"CAST(Notes AS CHAR(9))", "'The horse'"},
                {"CAST(Posted AS DATE)", "2004-05-09"},
                {"CAST(Active AS CHAR(5))", "'True'"}});
}

// Quantity times price, in whole cents.
TEST(ExpressionEvaluation, RoundsProductsOnce) {
  TTestTable table;
  TTestColumn &quantity = table.Columns[3], &price = table.Columns[9];
  // The columns are picked by position, so this stops the test if the table's order ever changes.
  ASSERT_EQ(quantity.Name + price.Name, "AmountCost");
  quantity.Value = {.Type = eftBCD, .Scale = 3};
  // The negation stands between product and ROUND, and in the next tree IF stands between product
  // and CAST. The rounding to two places has to reach through both. A product of 0.00495 rounded
  // to four places first would become 0.0050 and then 0.01 instead of 0.00.
  const TExpTokenPtr rounded = ParseChecked("ROUND(-(Amount * Cost) TO 2)", table.Check());
  const TExpTokenPtr cast = ParseChecked("CAST(IF(Active, Amount * Cost, 0) AS NUMERIC(10,2))", table.Check());
  // The multipliers scatter the pairs over quantities below 20.011 and prices below 99.73, the
  // same ones in each run.
  for (std::int64_t i = 1; i <= 20'000; ++i) {
    const std::int64_t thousandths = i * 7919 % 20'011, cents = i * 104'729 % 9'973;
    // Both columns keep their number as a count of ten-thousandths, so thousandths are multiplied
    // by 10 and cents by 100.
    quantity.Value.Integer = thousandths * 10, price.Value.Integer = cents * 100;
    // The exact product counts hundred-thousandths; adding 500 before the division by 1000 rounds
    // halves up to whole cents, and 100 brings them back to ten-thousandths. For i = 1: 7919 *
    // 4999 = 39587081, which gives 39587 cents and 3958700 units.
    const std::int64_t units = (thousandths * cents + 500) / 1000 * 100;
    ASSERT_EQ(EvaluateExpression(*rounded, nullptr, table.Context())->Value().Integer, -units) << thousandths << cents;
    ASSERT_EQ(EvaluateExpression(*cast, nullptr, table.Context())->Value().Integer, units) << thousandths << cents;
  }
}

TEST(ExpressionEvaluation, LooksAtTheRightSideFirst) {
  TTestTable table;
  // Each text comes with the columns that its evaluation may read. Small is -300, so the right
  // side settles both the AND and the OR, and Amount is left alone. IN stops at the 7 before it
  // gets to Amount, and IF reads only the branch that it takes.
  const std::vector<std::pair<std::string, std::string>> cases = {{"Amount = 1 AND Small = 1", "Small"},
                                                                  {"Amount = 1 OR Small = -300", "Small"},
                                                                  {"7 IN (1, 7, Amount)", ""},
                                                                  {"IF(Active, Name, City)", "Active Name"}};
  for (const auto& [text, read] : cases) {
    const TExpTokenPtr tree = ParseChecked(text, table.Check(false, false));
    // Cleared after parsing and checking, so that only reads of the evaluation count.
    table.Read.clear();
    EvaluateExpression(*tree, nullptr, table.Context());
    std::string columns;
    for (const std::string& column : table.Read) columns += (columns.empty() ? "" : " ") + column;
    EXPECT_EQ(columns, read) << text;
  }
}

TEST(ExpressionEvaluation, RefusesAColumnWithoutAReader) {
  TTestTable table;
  const TExpTokenPtr column = ParseChecked("Amount + 1", table.Check());
  // The empty context has no ColumnValue, so the column must be refused with an error instead of
  // calling an empty function.
  EXPECT_EQ(MessageOf([&] { EvaluateExpression(*column, nullptr, {}); }),
            "Internal error: Column 'Amount' specified illegally");
  EXPECT_EQ(EvaluateExpression(*ParseChecked("'Name'", table.Check()), nullptr, {})->AsText(), "Name")
      << "a text that was taken for a column";
}

TEST(ExpressionEvaluation, AsksTablesAndSubSelects) {
  // Plays both the table that searches texts and the sub-select, with answers that can be told
  // from real ones: TextOccurs returns the length of the words, so 'abc' gives 3 whatever the text
  // holds, and Contains knows only the number 7.
  struct TOutside final : TExpressionTable, TSubSelect {
    bool TextSearch(std::string_view words, std::string_view text) override { return text.find(words) != text.npos; }
    int TextOccurs(std::string_view words, std::string_view) override { return static_cast<int>(words.size()); }
    std::int32_t GetLastAutoInc() override { return 0; }
    int GetColumnCount() override { return Columns; }
    bool BindSubSelectColumn(TExpToken& node) override {
      // The node gets the type of the sub-select's column here, which the type check needs to
      // compare it with Amount.
      node.DataType = eftInt64, node.DataSize = 8;
      return true;
    }
    bool Contains(const TExpValue& value) override {
      return CompareExpValues(opEqual, value, NumberValue(eftInt64, 7), {});
    }
    int Columns = 1;
  } outside;
  TTestTable table;
  TExpressionContext context = table.Context();
  const TExpTokenPtr search =
      ParseChecked("TEXTSEARCH('horse' IN Notes) AND TEXTOCCURS('abc' IN Notes) = 3", table.Check());
  // Without this table in the context the condition is false; the same tree turns true as soon as
  // the context names it, so the table is looked up at evaluation and not bound into the tree.
  EXPECT_FALSE(EvaluateExpression(*search, nullptr, context)->Value().AsBoolean());
  context.Table = &outside;
  EXPECT_TRUE(EvaluateExpression(*search, nullptr, context)->Value().AsBoolean());

  // The sub-select is put into a parsed tree by hand. The 0 is only a placeholder for the second
  // argument: Amount is 7, so a true result can come only from Contains. The tree merely points to
  // the object on the stack, which therefore has to outlive it.
  const TExpTokenPtr tree = ParseText("Amount IN (0)");
  tree->Operator = opInSelect;
  tree->Args[1]->Kind = etSubSelect;
  tree->Args[1]->SubQuery = &outside;
  // Has to follow the changes above, because the check asks the sub-select for its columns and
  // types.
  CheckExpressionTypes(*tree, table.Check());
  EXPECT_TRUE(EvaluateExpression(*tree, nullptr, context)->Value().AsBoolean());
  tree->Operator = opNotInSelect;
  // Preparing must carry the pointer to the sub-select over into the new tree, or this could not
  // be evaluated.
  EXPECT_FALSE(EvaluateExpression(*PrepareExpression(*tree, context), nullptr, context)->Value().AsBoolean());
  outside.Columns = 2;
  EXPECT_EQ(MessageOf([&] { CheckExpressionTypes(*tree, table.Check()); }),
            "More than 1 column for sub-select  specified in filter expression");
}

TEST(ExpressionEvaluation, WalksLongConditionsAndRefusesToFillTheMemory) {
  TTestTable table;
  std::string text = "Amount = 0";
  // Amount is 7, so none of the 50,001 comparisons holds and no early true can end the OR chain.
  // Copying, preparing, comparing and searching such a tree must not use up the stack, as one
  // nested call for each link might.
  for (int i = 0; i < 50'000; ++i) text += i % 2 ? " OR Amount = 1" : " AND Amount = 2";
  const TExpTokenPtr tree = ParseChecked(text, table.Check()), copy = CopyExpression(tree.get());
  const TExpTokenPtr prepared = PrepareExpression(*tree, table.Context());
  EXPECT_TRUE(SameExpression(tree.get(), copy.get()));
  EXPECT_EQ(FindColumnToken(prepared.get())->ColumnName, "Amount");
  EXPECT_FALSE(ContainsAggregate(prepared.get()));
  EXPECT_FALSE(EvaluateExpression(*prepared, nullptr, table.Context())->Value().AsBoolean());

  // As deep as the parser lets it be.
  std::string deep = "Amount";
  for (int i = 0; i < 490; ++i) deep = "ABS(" + deep + ")";
  // ABS leaves the 7 as it is and each of the 490 additions adds 1, hence 497.
  for (int i = 0; i < 490; ++i) deep += "+1";
  EXPECT_EQ(Evaluate(deep, table), "497");

  // Two ways to fill the memory. Each of the 40 REPLACE calls makes the text ten times as long.
  // The joins add just one letter each to 10 MiB, but a monotonic buffer gives nothing back during
  // an evaluation, so 400 interim texts come to about 4 GB, far above the limit of half a
  // gigabyte.
  std::string nested = "'aaaaaaaaaa'", joined = "'" + std::string(10 << 20, 'a') + "'";
  for (int i = 0; i < 40; ++i) nested = "REPLACE('a' WITH 'aaaaaaaaaa' IN " + nested + ")";
  for (int i = 0; i < 400; ++i) joined += " + 'a'";
  for (const std::string& bomb : {nested, joined}) {
    const TExpTokenPtr bomb_tree = ParseChecked(bomb, table.Check());
    // Caught by hand because the error code matters here and not the message. FAIL leaves the test
    // when nothing was raised.
    try {
      EvaluateExpression(*bomb_tree, nullptr, table.Context());
      FAIL();
    } catch (const EEngineError& error) {
      EXPECT_EQ(error.ErrorCode, ENGINE_OSENOMEM);
    }
  }
}

// A filter looks at long texts in very many records.
TEST(ExpressionEvaluation, GivesTheMemoryOfEachRecordBack) {
  TTestTable table;
  // 40 records with a joined text of 16 MiB each make 640 MiB, more than one evaluation may take.
  // The loop passes only if the evaluator frees its memory between records.
  const std::string text(16 << 20, 'a');
  table.Columns[1].Value = TextValue(text);
  const TExpTokenPtr tree = ParseChecked("City + 'b' = City", table.Check());
  TExpressionEvaluator evaluator(table.Context());
  for (int record = 0; record < 40; ++record) ASSERT_FALSE(evaluator.Test(*tree, nullptr)) << record;
}

// Not a measurement, only a guard against losing the speed by an order of magnitude.
TEST(ExpressionEvaluation, TestsMillionsOfRecords) {
  struct TRecord {
    std::int32_t Amount;
    char Name[21];
  };
  std::vector<TRecord> records(1000);
  for (int i = 0; i < 1000; ++i) records[static_cast<std::size_t>(i)] = {i, "Smith"};
  TTestTable table;
  TExpressionContext context;
  // The record pointer comes through the evaluator untouched, so the cast holds as long as Test is
  // given a TRecord. The type alone tells the two columns apart, which suffices for conditions
  // that use just Name and Amount. The memory argument stays unused, because the texts lie in the
  // record.
  context.ColumnValue = [](const TExpToken& column, const void* data, std::pmr::memory_resource&) {
    const auto& record = *static_cast<const TRecord*>(data);
    return column.DataType == eftString ? LoadExpValue(eftString, estNone, 0, record.Name, sizeof record.Name)
                                        : LoadExpValue(eftInt32, estNone, 0, &record.Amount, 4);
  };
  for (const std::string text : {"Amount >= 500", "Amount >= 500 AND Name = 'Smith'", "Name LIKE 'Sm%'",
                                 "UPPER(Name) = 'SMITH'", "Amount * 2 + 1 > 1000"}) {
    // The parsed tree is a temporary that ends with this statement, so the prepared one must stand
    // on its own.
    const TExpTokenPtr tree = PrepareExpression(*ParseChecked(text, table.Check()), context);
    TExpressionEvaluator evaluator(context);
    const std::clock_t start = std::clock();  // its own time, however busy the machine is
    int found = 0;
    for (int run = 0; run < 200; ++run)
      for (const TRecord& record : records) found += evaluator.Test(*tree, &record);
    const double spent = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    // Amount runs from 0 to 999. Both limits split it in the middle, since 500 * 2 + 1 is 1001 and
    // 499 * 2 + 1 only 999, so 500 records match in each of 200 runs. The conditions on Name match
    // all 1000.
    EXPECT_EQ(found, text.starts_with("Amount") ? 100'000 : 200'000) << text;
    EXPECT_LT(spent, 2) << text;
  }
}

}  // namespace
