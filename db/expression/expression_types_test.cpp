/*
 * Pins down how a parsed expression is typed, rewritten and refused. The first three tests send
 * each text through ParseChecked with the checks of a TTestTable and compare one outcome: the
 * fields of the root node, the tree as Show prints it, or the message of the raised error. The
 * fourth asks the operand and cast predicates directly, without a tree, and its tables account for
 * several refusals in the third. The last supplies its own TExpressionCheck and also evaluates the
 * tree. Each test builds its own table or check, so their order does not matter.
 */
#include "db/expression/expression_types.h"

#include <gtest/gtest.h>

#include "db/expression/expression_testing.h"

namespace {

// Looks at the root node alone, so the types of inner nodes show only through what they pass up.
// Scales of factors add up but stop at 4: Cost has scale 2, and Cost * Cost * Cost gives 4, not 6.
// The order of operands can matter too: Fee * 2 and 2 * Fee both keep estMoney, while 2 - Fee
// loses it.
TEST(ExpressionTypes, GivesEachExpressionItsType) {
  const TTestTable table;
  struct TCase {
    std::string Text;
    // The rows are filled by position, so a row with only three numbers after its text expects a
    // scale of 0.
    int Type, SubType, Size, Scale = 0;
  };
  // The size of a string is one more than its longest text: CHAR(250) gives 251. Joining counts
  // that extra one once, so Name with 21 and City with 31 give 51. REPLACE keeps the 11 of Nick
  // when the new text is a single character, since the result cannot grow, and takes 251
  // otherwise. In IF, an integer constant widens the result only when it has to: Small with 0
  // stays eftInt16, but 32768 is one past that range and gives eftInt32.
  for (const TCase& test : std::vector<TCase>{{"Small + Units", eftInt32, 0, 4},
                                              {"Amount * Big", eftInt64, 0, 8},
                                              {"Big - Cost", eftBCD, 0, 34, 2},
                                              {"Big * Cost", eftBCD, 0, 34, 2},
                                              {"Cost * Cost * Cost", eftBCD, 0, 34, 4},
                                              {"Cost / Big", eftBCD, 0, 34, 4},
                                              {"Cost / Price", eftFloat, 0, 8},
                                              {"Amount / Small", eftFloat, 0, 8},
                                              {"Fee * 2", eftFloat, estMoney, 8},
                                              {"2 - Fee", eftFloat, 0, 8},
                                              {"2 * Fee", eftFloat, estMoney, 8},
                                              {"-Amount", eftInt32, 0, 4},
                                              {"Name + City", eftString, 0, 51},
                                              {"Name || Notes", eftBlob, estMemo, 28},
                                              {"Born + 1", eftDate, 0, 4},
                                              {"1 + Posted", eftTimeStamp, 0, 8},
                                              {"Born - Born", eftInt32, 0, 4},
                                              {"Posted - Start", eftInt32, 0, 4},
                                              {"Posted - Posted", eftFloat, 0, 8},
                                              {"Amount IS NULL", eftBoolean, 0, 2},
                                              {"SUM(Small)", eftInt32, 0, 4},
                                              {"SUM(Amount)", eftInt64, 0, 8},
                                              {"SUM(Cost)", eftBCD, 0, 34, 2},
                                              {"AVG(Cost)", eftBCD, 0, 34, 4},
                                              {"AVG(Amount)", eftFloat, 0, 8},
                                              {"AVG(Born)", eftDate, 0, 4},
                                              {"MAX(Number)", eftInt32, 0, 4},
                                              {"COUNT(*)", eftInt32, 0, 4},
                                              {"UPPER(Notes)", eftBlob, estMemo, 8},
                                              {"COALESCE(Nick, City, Name)", eftString, 0, 31},
                                              {"REPLACE('a' WITH 'b' IN Nick)", eftString, 0, 11},
                                              {"REPLACE(City WITH 'b' IN Nick)", eftString, 0, 11},
                                              {"REPLACE('a' WITH 'long' IN Nick)", eftString, 0, 251},
                                              {"REPLACE(City WITH 'bc' IN Nick)", eftString, 0, 251},
                                              {"COALESCE(Amount, NULL)", eftInt32, 0, 4},
                                              {"IF(Active, Amount, 0)", eftInt32, 0, 4},
                                              {"IF(Active, Small, Amount)", eftInt32, 0, 4},
                                              {"IF(Active, Small, 0)", eftInt16, 0, 2},
                                              {"IF(Active, Small, 32768)", eftInt32, 0, 4},
                                              {"IF(Active, 0, Cost)", eftBCD, 0, 34, 2},
                                              {"IF(Active, Name, Notes)", eftBlob, estMemo, 8},
                                              {"COALESCE(Amount, Cost, Price, 1)", eftFloat, 0, 8},
                                              {"CAST(Amount AS CHAR(250))", eftString, 0, 251},
                                              {"CAST(Amount AS DECIMAL(10,4))", eftBCD, 0, 34, 4},
                                              {"CAST(Name AS BLOB(1,1))", eftBlob, estMemo, 21},
                                              {"ROUND(Price)", eftFloat, 0, 8},
                                              {"ROUND(Cost TO 1)", eftBCD, 0, 34, 2},
                                              {"EXTRACT(YEAR FROM '2004-05-06')", eftInt32, 0, 4}}) {
    const TExpTokenPtr tree = ParseChecked(test.Text, table.Check());
    // EXPECT rather than ASSERT lets the remaining rows run after a mismatch, and the text
    // appended to each check tells which row failed.
    EXPECT_EQ(tree->DataType, test.Type) << test.Text;
    EXPECT_EQ(tree->SubType, test.SubType) << test.Text;
    EXPECT_EQ(tree->DataSize, test.Size) << test.Text;
    EXPECT_EQ(tree->Scale, test.Scale) << test.Text;
  }
}

// Covers both flags and the conversion of texts to moments. In 'Name' = 'City' the left text
// becomes the column first; the right one then faces a side that reads a column and stays a text.
// A comparison inside a function still counts, so 'City' = 'Bern' within IF is resolved, while the
// 'City' after THEN is not. The second argument of TEXTOCCURS is a column even in quotes, because
// that function needs one.
TEST(ExpressionTypes, RewritesWhatWasMeantOtherwise) {
  const TTestTable table;
  // Each pair is the source text and the tree expected after the check. Wrapping stops at
  // functions: IF(Active, Active, FALSE) is compared with True as a whole, and its arguments stay
  // bare. A side of a comparison and the constant TRUE are left alone as well.
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"'Name' = 'Bob'", "(= Name 'Bob')"},
      {"'Name' = 'City'", "(= Name 'City')"},
      {"'Name' = City", "(= 'Name' City)"},
      {"Name + '' = 'City'", "(= (+ Name NULL) 'City')"},
      {"Name = 'City' + ''", "(= Name (+ 'City' NULL))"},
      {"UPPER(Name) = UPPER('Amount')", "(= (UPPER Name) (UPPER 'Amount'))"},
      {"'City' = UPPER('bern')", "(= City (UPPER 'bern'))"},
      {"IF(Amount > 1 THEN 'City' ELSE 'x') = Name", "(= (IF (> Amount 1) 'City' 'x') Name)"},
      {"IF('City' = 'Bern' THEN 1 ELSE 2) = Amount", "(= (IF (= City 'Bern') 1 2) Amount)"},
      {"'City' LIKE 'B%'", "(LIKE City 'B%')"},
      {"'City' IN (Name, Nick)", "(IN 'City' Name Nick)"},
      {"TEXTOCCURS('a' IN 'Notes') = 1", "(= (TEXTOCCURS 'a' Notes) 1)"},
      {"Born = '2004-03-01'", "(= Born 2004-03-01)"},
      {"'10:30' < Start", "(< 10:30 Start)"},
      {"Born BETWEEN '2004-03-01' AND '2004-03-02'", "(BETWEEN Born 2004-03-01 2004-03-02)"},
      {"EXTRACT(HOUR FROM '2004-05-06 10:30') = 1", "(= (EXTRACT 2004-05-06 10:30) 1)"},
      {"Active", "(= Active True)"},
      {"NOT Active", "(NOT (= Active True))"},
      {"Active AND (Amount = 1 OR Active)", "(AND (= Active True) (OR (= Amount 1) (= Active True)))"},
      {"Active = FALSE", "(= Active False)"},
      {"TRUE", "True"},
      {"TEXTSEARCH('a' IN Notes)", "(= (TEXTSEARCH 'a' Notes) True)"},
      {"IF(Active, Active, FALSE)", "(= (IF Active Active False) True)"}};
  // Show puts the operator before its operands and writes columns bare but texts in quotes, so
  // Name against 'Name' tells whether a text was resolved. A text that became a date or time loses
  // its quotes in the same way.
  for (const auto& [text, tree] : cases) EXPECT_EQ(Show(*ParseChecked(text, table.Check())), tree) << text;

  // With both flags off neither rewrite happens: Active remains a bare operand of AND, and 'Name'
  // remains a text although it stands alone on its side and the other side reads no column.
  EXPECT_EQ(Show(*ParseChecked("Active AND 'Name' = 'x'", table.Check(false, false))), "(AND Active (= 'Name' 'x'))");
}

// The whole message is compared, so the wording, the way operands are named and the order of
// checks are all fixed here. A compound operand is named by its operator, as '+' for Amount + 1.
// Faulty arguments are reported before the comparison around them: UPPER(Amount) = 1 complains
// about UPPER.
TEST(ExpressionTypes, SaysWhatCannotBeComputed) {
  const TTestTable table;
  // Several rows sit just outside a limit: CHAR(0) and CHAR(251) around 1 to 250, DECIMAL(10,5)
  // above scale 4, ROUND to 33 above 32. NULL is refused as the first operand but accepted as a
  // later one, so COALESCE(NULL, Amount) fails here while COALESCE(Amount, NULL) has a type in the
  // first test. A text set against a date is first tried as a moment, which is why Born IN ('x')
  // and Amount IN (1, 'x') give different messages.
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"Nme = 1", "Invalid column name 'Nme' or table correlation name '' specified in filter expression"},
      {"T.Nme = 1", "Invalid column name 'Nme' or table correlation name 'T' specified in filter expression"},
      {"NULL = Amount", "Type mismatch between constant 'NULL' and column 'Amount' in filter expression"},
      {"Amount = 'x'", "Type mismatch between column 'Amount' and constant 'x' in filter expression"},
      {"Amount + 1 = Name", "Type mismatch between expression '+' and column 'Name' in filter expression"},
      {"Active > FALSE", "Type mismatch between column 'Active' and constant 'FALSE' in filter expression"},
      {"Photo = Notes", "Type mismatch between column 'Photo' and column 'Notes' in filter expression"},
      {"Born + 1.5 = Born", "Type mismatch between column 'Born' and constant '1.5' in filter expression"},
      {"NOT Amount", "Type mismatch between 'NOT' operator and 'Amount' in filter expression"},
      {"-Name = 1", "Type mismatch between '-' operator and 'Name' in filter expression"},
      {"Born = 'tomorrow'",
       "Date, time, or timestamp expression expected, instead found 'tomorrow' in filter "
       "expression"},
      {"Born IN ('x')", "Date, time, or timestamp expression expected, instead found 'x' in filter expression"},
      {"Amount IN (1, 'x')", "Type mismatch between IN operator and expression 'x' in filter expression"},
      {"Amount NOT BETWEEN 1 AND Name",
       "Type mismatch between NOT BETWEEN operator and expression 'Name' in filter "
       "expression"},
      {"Amount LIKE '1%'", "Type mismatch between LIKE operator and expression 'Amount' in filter expression"},
      {"Name NOT LIKE 1", "Type mismatch between NOT LIKE operator and expression '1' in filter expression"},
      {"UPPER(Amount) = 1", "Type mismatch between UPPER function and function argument in filter expression"},
      {"SUBSTRING(Amount FROM 1) = ''",
       "Expression argument of SUBSTRING function must be a string or memo in filter "
       "expression"},
      {"SUBSTRING(Name FROM Small) = ''",
       "FROM argument of SUBSTRING function must be an integer value in filter "
       "expression"},
      {"POS(1 IN Name) = 1", "Type mismatch between POS function and search string argument in filter expression"},
      {"TRIM(BOTH 'ab' FROM Name) = ''",
       "Trim character argument of TRIM function must be a single character constant "
       "in filter expression"},
      {"CAST(Price AS BOOLEAN)", "Type mismatch between column 'Price' and AS argument in filter expression"},
      {"CAST(Name AS CHAR(0)) = ''",
       "Length argument must be an integer greater than 0 and less than or equal to 250 "
       "in filter expression"},
      {"CAST(Name AS CHAR(251)) = ''",
       "Length argument must be an integer greater than 0 and less than or equal to "
       "250 in filter expression"},
      {"CAST(Name AS CHAR(Amount)) = ''", "Length argument must be an integer in filter expression"},
      {"CAST(Name AS DECIMAL(10,5)) = 1",
       "Scale argument must be an integer less than or equal to 4 but greater than "
       "or equal to 0 for the BCD data type filter expression"},
      {"CAST(Name AS BLOB(1,4)) = ''",
       "BLOB type argument must be an integer with a value of 1,2,3,5, or 7 in filter "
       "expression"},
      {"EXTRACT(YEAR FROM 'abc') = 1",
       "FROM argument of EXTRACT function must be a date, time, or timestamp in filter "
       "expression"},
      {"IF(Amount, 1, 2) = 1", "First expression argument of IF function must be a boolean type in filter expression"},
      {"COALESCE(NULL, NULL) = 1",
       "At least one of the COALESCE expression arguments in filter expression must be a "
       "non-NULL value"},
      {"COALESCE(NULL, Amount) = 1", "Type mismatch between COALESCE expression arguments in filter expression"},
      {"IFNULL(Amount, 1, Name) = 1", "Type mismatch between IFNULL expression arguments in filter expression"},
      {"ABS(Name) = 1",
       "Expression argument of ABS function must be an integer, floating-point, or BCD type in filter "
       "expression"},
      {"ROUND(Amount) = 1",
       "Expression argument of ROUND function must be a floating-point or BCD type in filter "
       "expression"},
      {"ROUND(Price TO 33) = 1",
       "Decimal places argument of ROUND function must be an integer constant between 0 and "
       "32 in filter expression"},
      {"ROUND(Price TO Amount) = 1",
       "Decimal places argument of ROUND function must be an integer constant in filter "
       "expression"},
      {"TEXTSEARCH(Name IN Notes)",
       "TEXTSEARCH search text function argument must be a string constant in filter "
       "expression"},
      {"TEXTOCCURS('a' IN 'b') = 1",
       "TEXTOCCURS function column argument must be a valid column name in filter "
       "expression"},
      {"LASTAUTOINC(5) = 1",
       "Type mismatch between LASTAUTOINC function and table name function argument in filter "
       "expression"},
      {"IDENT_CURRENT(Name) = 1",
       "IDENT_CURRENT table name function argument must be a string constant in filter "
       "expression"},
      {"sum(Name) = 1", "SUM aggregate function must contain a numeric expression in filter expression"},
      {"MAX(Name) = 1",
       "MAX aggregate function must contain a numeric, date, time, or timestamp expression in filter "
       "expression"}};
  for (const auto& [text, message] : cases)
    EXPECT_EQ(MessageOf([&] { ParseChecked(text, table.Check()); }), message) << text;
}

// Every pair of types against what the operators accept, written as the types that each left one goes with.
TEST(ExpressionTypes, KnowsWhichOperandsGoTogether) {
  struct TOperand {
    // Stands for the type in the expected strings, so it must be unique within the list.
    char Letter;
    EngineFieldType Type;
    EngineFieldSubType SubType = estNone;
  };
  // The order matters: rows and the letters within them come out in this sequence, and the
  // expected strings below must follow it. Memo and graphic share eftBlob and differ only by
  // subtype.
  const std::vector<TOperand> operands = {
      {'0', eftNone},  {'s', eftString},   {'m', eftBlob, estMemo}, {'g', eftBlob, estGraphic},
      {'d', eftDate},  {'t', eftTime},     {'p', eftTimeStamp},     {'b', eftBoolean},
      {'i', eftInt32}, {'w', eftWord},     {'f', eftFloat},         {'c', eftBCD},
      {'x', eftBytes}, {'v', eftVarBytes}, {'r', eftRaw4}};
  // Writes one row for each left type, such as "d:0dp " for a date that goes with NULL, a date or
  // a timestamp.
  const auto accepted = [&](TExpOperator op) {
    std::string all;
    for (const TOperand& left : operands) {
      std::string right_ones;
      for (const TOperand& right : operands)
        if (OperandTypesCompatible(op, left.Type, left.SubType, right.Type, right.SubType)) right_ones += right.Letter;
      // A left type that accepts nothing leaves no row at all. That is why NULL on the left,
      // eftVarBytes and eftRaw4 do not appear in the strings below.
      if (!right_ones.empty()) all += std::string(1, left.Letter) + ":" + right_ones + " ";
    }
    return all;
  };
  // The four number types accept NULL and one another under the arithmetic and comparison
  // operators tested here. The string ends in a space, as each row does, so it can be joined to
  // other rows.
  const std::string numbers = "i:0iwfc w:0iwfc f:0iwfc c:0iwfc ";
  // Equality is wider than order: booleans and eftBytes can be tested for equality but have no
  // rows under opLess. A graphic goes with NULL alone, so Photo = Notes is refused above.
  EXPECT_EQ(accepted(opEqual), "s:0sm m:0sm g:0 d:0dp t:0t p:0dp b:0b " + numbers + "x:0x ");
  EXPECT_EQ(accepted(opLess), "s:0sm m:0sm g:0 d:0dp t:0t p:0dp " + numbers);
  EXPECT_EQ(accepted(opOr), "b:0b ");
  // A moment takes only whole numbers, on either side, which is why Born + 1.5 is refused above;
  // two moments cannot be added.
  EXPECT_EQ(accepted(opAdd), "s:0sm m:0sm g:0 d:0iw t:0iw p:0iw i:0dtpiwfc w:0dtpiwfc f:0iwfc c:0iwfc ");
  // Unlike addition this is not symmetric: a number may be taken from a moment, but a moment not
  // from a number. A timestamp also accepts a date or a time on its right, while a date accepts
  // only a date and a time only a time.
  EXPECT_EQ(accepted(opSubtract), "d:0diw t:0tiw p:0dtpiw " + numbers);
  EXPECT_EQ(accepted(opDivide), numbers);

  // Unlike the operator rows, a target without any source keeps its entry, so "0: " and "r: "
  // state that nothing can be cast to eftNone or eftRaw4. Subtypes play no part in casts, which
  // makes the memo and graphic rows equal.
  std::string casts;
  for (const TOperand& target : operands) {
    casts += std::string(1, target.Letter) + ":";
    for (const TOperand& source : operands)
      if (CastTypeCompatible(target.Type, source.Type)) casts += source.Letter;
    casts += " ";
  }
  const std::string all = "0smgdtpbiwfcxvr";
  // Booleans and numbers do not mirror each other: a boolean can be made from eftInt32, eftWord or
  // eftBCD but not from eftFloat, yet of the numbers only eftWord can be made from a boolean.
  // CAST(Price AS BOOLEAN) is refused above for this reason.
  EXPECT_EQ(casts, "0: s:" + all + " m:" + all + " g:" + all + " d:0sdpxv t:0stpxv p:0sdtpxv b:0sbiwcxv i:0siwfcxv " +
                       "w:0sbiwfcxv f:0siwfcxv c:0siwfcxv x:" + all + " v:" + all + " r: ");
}

TEST(ExpressionTypes, OpensTheTableOfLastAutoIncOnce) {
  // Stands in for an opened table. The 42 is what LASTAUTOINC should read, and the object is
  // declared before the tree so that it outlives it.
  struct THorses final : TExpressionTable {
    bool TextSearch(std::string_view, std::string_view) override { return false; }
    int TextOccurs(std::string_view, std::string_view) override { return 0; }
    std::int32_t GetLastAutoInc() override { return 42; }
  } horses;
  TExpressionCheck check;
  std::vector<std::string> opened;
  // Records each request by name, so a second opening of the same table would show as a second
  // entry.
  check.AddFunctionTable = [&](const std::string& table) {
    opened.push_back(table);
    return &horses;
  };
  const TExpTokenPtr tree = ParseChecked("LASTAUTOINC('Horses') + 1", check);
  // ParseChecked has already checked this tree. The second pass must find the table in place and
  // not ask for it again.
  CheckExpressionTypes(*tree, check);
  EXPECT_EQ(opened, std::vector<std::string>{"Horses"});
  // The 42 from horses plus 1, which shows that the table handed over during the check is the one
  // read during evaluation.
  EXPECT_EQ(EvaluateExpression(*tree, nullptr, {})->Value().Integer, 43);
}

}  // namespace
