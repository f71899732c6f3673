/*
 * Checks the tokens, trees, data types and error messages of the parser, mostly through tables of
 * a source text and its expected result. The helpers ParserOf, ParseText, Show and MessageOf set
 * up a parser, parse in one step, print a tree with the operator in front and catch the message of
 * an error. Where nothing else is said, the parser acts as one for filters, so messages end in
 * "filter expression". The last tests use a small statement of their own as owner and texts long
 * enough to reach the limits.
 */
#include "db/expression/expression_parser.h"

#include <gtest/gtest.h>

#include "db/expression/expression_testing.h"

namespace {

// Writes each token as kind, colon and text, followed by a blank. Kinds that are the byte of a
// character are written as that character alone, so a<>b gives "1:a < > 1:b ". The loop ends at
// lkEnd, which is 0.
std::string Tokens(std::string_view text) {
  TExpressionParser parser = ParserOf(text);
  std::string tokens;
  while (const int kind = parser.NextToken())
    tokens += (kind < ' ' ? std::to_string(kind) + ":" : "") + parser.GetTokenText() + " ";
  return tokens;
}

TEST(ExpressionLexer, CutsTheTextIntoTokens) {
  // The less obvious rows: a second ']' does not continue a bracketed name, as a doubled quote
  // continues a string. A number that starts with a point takes no further point, so .5.6 is two
  // tokens, while 1.2.3 is one. \xE4 starts a name and \xFF does not, and the latter also shows
  // that a high byte gives a positive kind. The last row needs an explicit length, or the string
  // would end at its zero byte before the lexer sees it.
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"", ""},
      {"Name = 'O''Brien'", "1:Name = 3:O'Brien "},
      {"[Last Name] \"a\"\"b\"", "2:Last Name 4:a\"b "},
      {"[A]]B]", "2:A ] 1:B ] "},
      {"12abc 1e5 1.5 .5 2.5E-3 12-3 1.2.3 1e", "6:12 1:abc 7:1e5 7:1.5 7:.5 7:2.5E-3 6:12 - 6:3 7:1.2.3 7:1e "},
      {".5.6 .5e+3", "7:.5 7:.6 7:.5e+3 "},
      {"a<>b", "1:a < > 1:b "},
      {"a < > b", "1:a < > 1:b "},
      {"#65 # #", "5:#65 5:# 5:# "},
      {"a$b! \xE4o_1 @x", "1:a$b! 1:\xE4o_1 @ 1:x "},
      {"\xFF", "\xFF "},
      {"a /* b */ /**/ c /*/ d */ e", "1:a 1:c 1:e "},
      {std::string("a\0b", 3), "1:a "}};
  for (const auto& [text, tokens] : cases) EXPECT_EQ(Tokens(text), tokens) << text;
}

TEST(ExpressionLexer, SaysWhatIsNotClosed) {
  // The messages show the unclosed text without its opening quote and with doubled quotes already
  // made single, so 'it''s appears as it's.
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"a = 'it''s", "Missing single quote after 'it's' in filter expression"},
      {"\"abc", "Missing double quote after 'abc' in filter expression"},
      {"[abc", "Missing right bracket after 'abc' in filter expression"},
      {"a /* b", "Missing ending comment slash and asterisk in filter expression"}};
  for (const auto& [text, message] : cases) EXPECT_EQ(MessageOf([&] { Tokens(text); }), message);
  // The lexer puts the whole token into the message. It is cut to 255 characters after Fail has
  // been called, and a long text must not break that.
  EXPECT_EQ(MessageOf([] { Tokens("'" + std::string(1000, 'x')); }).size(), 255u);
}

TEST(ExpressionLexer, GivesTheSourceOfAnExpression) {
  TExpressionParser parser = ParserOf("SELECT a +\r\n b  FROM");
  // The first call makes SELECT current, the second one makes a current, and the mark is set
  // there.
  parser.NextToken();
  parser.NextToken();
  parser.MarkExpressionStart();
  parser.ParseExpression(0);
  EXPECT_TRUE(parser.TokenIsKeyword("from"));
  // The mark stops behind b although two blanks were skipped to reach FROM. The line end inside
  // the expression is gone, and the blank behind it stays.
  EXPECT_EQ(parser.GetMarkedText(), "a + b");
}

TEST(ExpressionParser, BuildsTrees) {
  // Show prints the text of each operator as the parser stored it, which is why <> appears as "<
  // >" and "not like" keeps its small letters. The rows fix precedence and left association, the
  // AND inside BETWEEN, the table name cut from a path, and the empty string as NULL. With a = b =
  // c the tree ends after the first comparison, and the rest of the text raises no error here.
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"a = 1 OR b = 2 AND c = 3", "(OR (= a 1) (AND (= b 2) (= c 3)))"},
      {"NOT a = 1 AND b", "(AND (NOT (= a 1)) b)"},
      {"10 - 2 - 3", "(- (- 10 2) 3)"},
      {"2 * 3 + 4 / (5 || 'x')", "(+ (* 2 3) (/ 4 (|| 5 'x')))"},
      {"a | | b", "(|| a b)"},
      {"-5 < + 6", "(< (- 5) (+ 6))"},
      {"a <> b", "(< > a b)"},
      {"a >= b", "(> = a b)"},
      {"a = b = c", "(= a b)"},
      {"a LIKE 'x%' AND b not like c", "(AND (LIKE a 'x%') (not like b c))"},
      {"a BETWEEN 1 AND 2 AND b NOT BETWEEN 3 AND 4", "(AND (BETWEEN a 1 2) (NOT BETWEEN b 3 4))"},
      {"a IN (1, 2 + 3) OR a NOT IN ('x')", "(OR (IN a 1 (+ 2 3)) (NOT IN a 'x'))"},
      {"a IS NULL OR a IS NOT NULL", "(OR (IS NULL a NULL) (IS NOT NULL a NULL))"},
      {"\"C:\\data\\Horses.dat\".Name = 'T'.[First Name]", "(= Horses.Name T.First Name)"},
      {"T.* = *", "(= T.* *)"},
      {"'' = #65", "(= NULL 'A')"},
      {"TRUE = false", "(= True False)"},
      {"[Count] = Date", "(= Count Date)"},
      {"SUM(a) > COUNT(*)", "(> (SUM a) (COUNT *))"},
      {"SUBSTRING(a FROM 2 FOR 3)", "(SUBSTRING a 2 3)"},
      {"REPLACE('a' WITH 'b' IN c)", "(REPLACE 'a' 'b' c)"},
      {"POS('a' IN c) + OCCURS('b' IN d)", "(+ (POS 'a' c) (OCCURS 'b' d))"},
      {"TRIM(LEADING ' ' FROM a)", "(TRIM ' ' a)"},
      {"EXTRACT(YEAR FROM Date)", "(EXTRACT Date)"},
      {"ROUND(a TO 2) = ABS(b)", "(= (ROUND a 2) (ABS b))"},
      {"IF(a IS NULL, 'x', 'y')", "(IF (IS NULL a NULL) 'x' 'y')"},
      {"IF(a > 1 THEN 'x' ELSE 'y')", "(IF (> a 1) 'x' 'y')"},
      {"IFNULL(a THEN 1, 2) = COALESCE(a, b, 3)", "(= (IFNULL a 1 2) (COALESCE a b 3))"},
      {"TEXTSEARCH('x' IN n) OR TEXTOCCURS('x' IN n) > 1", "(OR (TEXTSEARCH 'x' n) (> (TEXTOCCURS 'x' n) 1))"},
      {"LASTAUTOINC('T') = IDENT_CURRENT('T')", "(= (LASTAUTOINC 'T') (IDENT_CURRENT 'T'))"},
      {"lower(a) = UPPER(b)", "(= (lower a) (UPPER b))"}};
  // Everything has to allow at least aggregates, all columns and extended predicates, since the
  // rows use them.
  for (const auto& [text, tree] : cases) EXPECT_EQ(Show(*ParseText(text, Everything)), tree) << text;
}

TEST(ExpressionParser, GivesNumbersTheSmallestTypeThatHoldsThem) {
  // The first four rows lie at the borders: the largest 32-bit integer and the one above it, the
  // largest 64-bit integer, and a number too big for that, which becomes a float instead of an
  // error.
  const std::vector<std::pair<std::string, EngineFieldType>> cases = {{"2147483647", eftInt32},
                                                                      {"2147483648", eftInt64},
                                                                      {"9223372036854775807", eftInt64},
                                                                      {"12345678901234567890", eftFloat},
                                                                      {"1.0", eftFloat},
                                                                      {".5", eftFloat},
                                                                      {"2.5E-3", eftFloat}};
  for (const auto& [text, type] : cases) EXPECT_EQ(ParseText(text)->DataType, type) << text;
  EXPECT_DOUBLE_EQ(ParseText("2.5E-3")->Value().Float, 0.0025);

  // Both look like nothing, but #0 is one character with the value zero and '' is NULL. In both,
  // DataSize is one more than the length: 2 and 1.
  const TExpTokenPtr zero = ParseText("#0"), empty = ParseText("''");
  EXPECT_EQ(zero->DataSize, 2);
  EXPECT_FALSE(zero->IsNull);
  EXPECT_EQ(empty->DataSize, 1);
  EXPECT_TRUE(empty->IsNull);
}

TEST(ExpressionParser, ReadsTheClockOnce) {
  // The clock is read before and after the parsing, so the constant must lie between the two. That
  // holds however slowly the test runs and even across midnight.
  const TMoment before = CurrentMoment();
  const TExpTokenPtr stamp = ParseText("CURRENT_TIMESTAMP()"), date = ParseText("CURRENT_DATE");
  const TMoment after = CurrentMoment();
  EXPECT_GE(stamp->Value().Float, before.TimeStamp());
  EXPECT_LE(stamp->Value().Float, after.TimeStamp());
  EXPECT_GE(date->Value().Integer, before.Day);
  EXPECT_EQ(ParseText("CURRENT_TIME")->DataType, eftTime);
}

TEST(ExpressionParser, SaysWhatIsWrong) {
  // Messages are compared whole, down to the blanks, so a change to the wording in the parser has
  // to be made here as well. The token named in a message is the one at which parsing stopped: it
  // is empty at the end of the text, and a NOT b names b, because NOT was taken as the start of a
  // predicate. The rows for Count, *, ? and SELECT show what the default flags refuse.
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"", "Unknown or unexpected symbol '' found in filter expression"},
      {"- -5", "Unknown or unexpected symbol '-' found in filter expression"},
      {"a = ", "Unknown or unexpected symbol '' found in filter expression"},
      {"a NOT b", "Unknown or unexpected symbol 'b' found in filter expression"},
      {"a IS b", "Unknown or unexpected symbol 'b' found in filter expression"},
      {"a IS NOT b", "Unknown or unexpected symbol 'b' found in filter expression"},
      {"FOO(1)", "Unknown or unexpected function 'FOO' found in filter expression"},
      {"(a = 1", "Right parentheses expected, instead found '' in filter expression"},
      {"a | b",
       "Second concatenation symbol '|' expected after first concatentation symbol, instead found 'b' in "
       "filter expression"},
      {"Count = 5", "Aggregate functions are not allowed in filter expression"},
      {"*", "* (all columns) symbol is not allowed in filter expression"},
      {"t.*", "* (all columns) symbol is not allowed in filter expression"},
      {"t. 5",
       "Symbol or string expression expected after table correlation name separator '.', instead found '5' in "
       "filter expression"},
      {"?", "Parameters are not allowed in filter expression"},
      {"a IN (SELECT b FROM c)", "Sub-select queries are not allowed in filter expression"},
      {"a IN 5", "Expected left parentheses for IN operator, instead found '5' in filter expression"},
      {"a NOT IN (5 6", "Expected right parentheses after NOT IN operator, instead found '6' in filter expression"},
      {"a BETWEEN 1 OR 2", "Expected AND operator in BETWEEN operator, instead found 'OR' in filter expression"},
      {"a NOT BETWEEN 1,2", "Expected AND operator in NOT BETWEEN operator, instead found ',' in filter expression"},
      {"1.2.3", "Constant '1.2.3' is not a valid number  in filter expression"},
      {"1e", "Constant '1e' is not a valid number  in filter expression"},
      {"#256", "Character constants (#) must be within the range of 0 to 255 in filter expression"},
      {"#", "Character constants (#) must be within the range of 0 to 255 in filter expression"},
      {"Length = 5", "Left parentheses expected after LENGTH keyword, instead found '=' in filter expression"},
      {"UPPER(a", "Right parentheses expected after UPPER function argument, instead found '' in filter expression"},
      {"CURRENT_DATE(1)",
       "Right parentheses expected after first CURRENT_DATE function parentheses, instead found "
       "'1' in filter expression"},
      {"SUBSTRING(a, 1)",
       "FROM keyword expected after first SUBSTRING function argument, instead found ',' in filter "
       "expression"},
      {"SUBSTRING(a FROM 1, 2)",
       "Right parentheses expected after SUBSTRING function arguments, instead found ',' in "
       "filter expression"},
      {"REPLACE('a' IN b)",
       "WITH keyword expected after first REPLACE function argument, instead found 'IN' in "
       "filter expression"},
      {"REPLACE('a' WITH 'c')",
       "IN keyword expected after second REPLACE function argument, instead found ')' in "
       "filter expression"},
      {"TRIM('a' FROM b)",
       "LEADING, TRAILING, or BOTH keyword expected after TRIM keyword, instead found 'a' in "
       "filter expression"},
      {"TRIM(BOTH 'a' IN b)",
       "FROM keyword expected after second TRIM function argument, instead found 'IN' in "
       "filter expression"},
      {"EXTRACT(CENTURY FROM a)",
       "YEAR, MONTH, WEEK, DAY, DAYOFWEEK, DAYOFYEAR, HOUR, MINUTE, or SECOND keyword "
       "expected after EXTRACT keyword, instead found 'CENTURY' in filter expression"},
      {"IF(a = 1)",
       "THEN keyword or comma expected after first IF function argument, instead found ')' in filter "
       "expression"},
      {"IFNULL(a, 1)",
       "ELSE keyword or comma expected after second IFNULL function argument, instead found ')' in "
       "filter expression"},
      {"COALESCE(a b)",
       "Expected right parentheses after COALESCE expression arguments, instead found 'b' in filter "
       "expression"},
      {"CAST(a, CHAR(5))",
       "AS keyword expected after first CAST function argument, instead found ',' in filter "
       "expression"},
      {"CAST(a AS CHAR)", "Left parentheses expected after CHAR data type, instead found ')' in filter expression"},
      {"CAST(a AS DECIMAL(5;2))",
       "Comma expected after first DECIMAL argument, instead found ';' in filter "
       "expression"},
      {"CAST(a AS BLOB(5))", "Comma expected after first BLOB argument, instead found ')' in filter expression"},
      {"CAST(a AS FLOAT(5,2,1))",
       "Right parentheses expected after FLOAT data type arguments, instead found ',' in "
       "filter expression"},
      {"CAST(a AS TEXT)", "SQL data type keyword expected, instead found 'TEXT' in filter expression"}};
  for (const auto& [text, message] : cases) EXPECT_EQ(MessageOf([&] { ParseText(text); }), message) << text;

  // With no flags LIKE is refused at once: the message is about the predicate and not about the
  // second 5.
  EXPECT_EQ(MessageOf([] { ParseText("a LIKE 5 5", 0); }),
            "Extended predicate operators (LIKE, BETWEEN, IN, IS NULL) are not allowed in filter expression");
  // Aggregates are named as the source wrote them, here Sum. Other functions take their name from
  // the function table, as the row for Length above shows.
  EXPECT_EQ(MessageOf([] { ParseText("Sum 5", Everything); }),
            "Left parentheses expected after aggregate function 'Sum', instead found '5' in filter expression");
  EXPECT_EQ(MessageOf([] { ParseText("SUM(a, b)", Everything); }),
            "Right parentheses expected after aggregate SUM function argument, instead found ',' in filter expression");
  // MessageOf gives back just the text, so the other fields are checked on the caught error. FAIL
  // is reached when nothing is raised.
  try {
    ParseText("a = ");
    FAIL();
  } catch (const EEngineError& error) {
    EXPECT_EQ(error.ErrorCode, ENGINE_INVALIDFILTER);
    EXPECT_EQ(error.TableName, "Horses");
  }
}

TEST(ExpressionParser, ReadsDataTypes) {
  // Type and SubType are plain numbers, so a change in the values of the enums is noticed too.
  // Args counts the operand of CAST as well: a type without arguments gives 1, NUMERIC(10,2) gives
  // 3.
  struct TCase {
    std::string Text;
    int Type, SubType;
    std::size_t Args;
  };
  // BLOB appears twice because its arguments clear the subtype that the bare word sets.
  for (const TCase& test : std::vector<TCase>{{"SMALLINT", 5, 0, 1},
                                              {"word", 12, 0, 1},
                                              {"INT", 6, 0, 1},
                                              {"AUTOINC", 6, 29, 1},
                                              {"DECIMAL", 8, 0, 1},
                                              {"DECIMAL(10)", 8, 0, 2},
                                              {"NUMERIC(10,2)", 8, 0, 3},
                                              {"MONEY", 7, 21, 1},
                                              {"VARCHAR(20)", 1, 0, 2},
                                              {"VARBINARY(20)", 9, 0, 2},
                                              {"TIMESTAMP", 11, 0, 1},
                                              {"BLOB", 3, 23, 1},
                                              {"BLOB(100,1)", 3, 0, 3},
                                              {"LONGVARCHAR", 3, 22, 1},
                                              {"GRAPHIC", 3, 26, 1}}) {
    const TExpTokenPtr cast = ParseText("CAST(a AS " + test.Text + ")");
    EXPECT_EQ(cast->DataType, test.Type) << test.Text;
    EXPECT_EQ(cast->SubType, test.SubType) << test.Text;
    EXPECT_EQ(cast->Args.size(), test.Args) << test.Text;
  }
  TExpressionParser parser = ParserOf("PRIMARY");
  parser.NextToken();
  TExpToken column;
  // PRIMARY is no type. As the type is optional, the call raises nothing, leaves the node as it
  // was and does not step over the word.
  parser.ParseDataType(column, 0, true);
  EXPECT_EQ(column.DataType, eftNone);
  EXPECT_TRUE(parser.TokenIsKeyword("PRIMARY"));
}

TEST(ExpressionParser, HandsParametersAndSubSelectsToItsStatement) {
  // Stands for the statement and for its sub-queries at once, so the test can compare the SubQuery
  // pointers with its own address.
  struct TStatement final : TParserOwner, TSubSelect {
    TExpressionParser* Parser = nullptr;
    std::vector<TExpToken*> Parameters;
    void AddParameter(TExpToken& parameter) override { Parameters.push_back(&parameter); }
    // Keeps the contract of the owner: it starts on SELECT and leaves the ')' for the parser to
    // take. It looks for nothing else, so the text has to contain that ')'.
    TSubSelect* ParseSubSelect() override {
      while (!Parser->TokenIs(')')) Parser->NextToken();
      return this;
    }
    // The parser does not call these three; they are here because the interface demands them.
    int GetColumnCount() override { return 1; }
    bool BindSubSelectColumn(TExpToken&) override { return false; }
    bool Contains(const TExpValue&) override { return false; }
  } statement;
  TExpressionParser parser(&statement);
  // Owner and parser need each other's address, so this link is set once both exist, before
  // parsing starts.
  statement.Parser = &parser;
  parser.Context = "WHERE clause";
  parser.SetText("a = ? AND b IN (SELECT c FROM d) AND e NOT IN (SELECT f) AND g < ? ORDER");
  parser.NextToken();
  // The flags name the three things the text uses beyond plain comparisons. ORDER cannot continue
  // an expression, so it is still the current token afterwards.
  const TExpTokenPtr tree = parser.ParseExpression(pfExtendedPredicates | pfParameters | pfSubSelects);
  EXPECT_EQ(Show(*tree), "(AND (AND (AND (= a ?) (IN b (SELECT))) (NOT IN e (SELECT))) (< g ?))");
  EXPECT_TRUE(parser.TokenIsKeyword("ORDER"));
  ASSERT_EQ(statement.Parameters.size(), 2u);
  // The ANDs nest to the left, so the last comparison is the right child of the root and its right
  // child is the second "?". The same address shows that the node did not move while the tree grew
  // around it.
  EXPECT_EQ(statement.Parameters[1], tree->Right->Right.get());
  // Args[0] is the tested column e, and Args[1] is the node that carries the query.
  EXPECT_EQ(tree->Left->Right->Args[1]->SubQuery, &statement);
  EXPECT_EQ(tree->Left->Right->Operator, opNotInSelect);
}

std::string Repeat(std::string_view text, int times) {
  std::string all;
  for (int i = 0; i < times; ++i) all += text;
  return all;
}

TEST(ExpressionParser, EndsHostileTextsWithItsOrdinaryErrors) {
  const std::string unexpected = "Unknown or unexpected symbol '";
  // Two limits are at work. The texts with brackets open one primary inside another until
  // MaxNesting is reached, also by way of function arguments, IN lists and the length of a data
  // type. The chains of +1 and *1 nest nothing but grow the tree to the left until Finish refuses
  // its height. Both raise the ordinary message about an unexpected symbol, and since the symbol
  // differs from text to text, just the start is compared.
  for (const std::string& text :
       {Repeat("(", 100'000), Repeat("ABS(", 100'000), Repeat("a IN ((", 100'000), Repeat("IF(1=", 100'000),
        "a" + Repeat("+1", 100'000), "a" + Repeat("*1", 100'000), "CAST(a AS CHAR(" + Repeat("(", 100'000)})
    EXPECT_TRUE(MessageOf([&] { ParseText(text); }).starts_with(unexpected)) << text.substr(0, 10);
  // The counterpart: 400 brackets and the a inside them need 401 levels, which is below the limit
  // of 500. Parentheses make no nodes, so the tree is the column alone.
  EXPECT_EQ(Show(*ParseText(Repeat("(", 400) + "a" + Repeat(")", 400))), "a");
}

}  // namespace
