/*
 * Parses whole SELECT statements and compares the resulting queries, or the error messages, with
 * what is expected. Parse hands back the first query, from which the tests follow UnionQuery to
 * further parts, while subselects and parameters are looked up in the statement that owns them.
 * ParseStatement clears the queries of the text before, so each result is checked before the next
 * text is parsed.
 */
#include "db/sql/statement_testing.h"

namespace {

using TSelectParserTest = TParserTest;

TEST_F(TSelectParserTest, ReadsTheSelectList) {
  // The list mixes plain columns, captions with and without AS, expressions and aggregates, since
  // each fills another set of fields.
  const TDataQuery& query =
      Parse("SELECT DISTINCT a b, t.c AS x.d, Fee * 2, SUM(Fee), COUNT(*) AS Number, t.*, 'Name', SUM(Fee + 1) FROM t");
  EXPECT_TRUE(query.Distinct);
  EXPECT_FALSE(query.SelectAll);
  // A missing caption is still empty after parsing. SUM(Fee) keeps its column name and is no
  // expression, while SUM(Fee + 1) is an expression with an aggregate and has no column name.
  const struct {
    const char *Column, *Correlation, *Caption, *Text;
    bool IsExpression;
    TAggregateKind Aggregate;
  } wanted[] = {{"a", "", "b", "a", false, akNone},
                {"c", "t", "d", "t.c", false, akNone},
                {"", "", "", "Fee * 2", true, akNone},
                {"Fee", "", "", "SUM(Fee)", false, akSum},
                {"*", "", "Number", "COUNT(*)", false, akCount},
                {"*", "t", "", "t.*", false, akNone},
                {"", "", "", "'Name'", true, akNone},
                {"", "", "", "SUM(Fee + 1)", true, akSum}};
  // An ASSERT, because the loop would index past the end of a shorter list.
  ASSERT_EQ(query.ResultFields.size(), std::size(wanted));
  for (std::size_t i = 0; i < std::size(wanted); ++i) {
    const TResultField& field = query.ResultFields[i];
    EXPECT_EQ(field.ColumnName, wanted[i].Column) << i;
    EXPECT_EQ(field.CorrelationName, wanted[i].Correlation) << i;
    EXPECT_EQ(field.Caption, wanted[i].Caption) << i;
    EXPECT_EQ(field.ExpressionText, wanted[i].Text) << i;
    EXPECT_EQ(field.IsExpression, wanted[i].IsExpression) << i;
    EXPECT_EQ(field.Aggregate, wanted[i].Aggregate) << i;
  }
  // Field 0 got its caption "b" from the text; field 2, Fee * 2, has none.
  EXPECT_FALSE(query.ResultFields[0].DefaultCaption);
  EXPECT_TRUE(query.ResultFields[2].DefaultCaption);

  EXPECT_TRUE(Parse("SELECT * FROM t").SelectAll);
  // COUNT(*) also stores "*" as its column, so this holds only through the aggregate test in
  // ParseQuery.
  EXPECT_FALSE(Parse("SELECT COUNT(*) FROM t").SelectAll);
}

TEST_F(TSelectParserTest, ReadsEveryClause) {
  // The clauses stand in the one order that ParseQuery accepts, and the closing semicolon is taken
  // by the check for the end of the statement.
  const TDataQuery& query = Parse(
      "SELECT ALL a, SUM(b) FROM t WHERE a > ? AND c LIKE 'x%' GROUP BY t.a, 2 HAVING SUM(b) > 10 "
      "ORDER BY a DESC, 2 ASCENDING NOCASE TOP 5 WITH LOCKS LANGUAGE 'German (Standard)' SORT 'German Phone Book "
      "Order' "
      "ENCRYPTED WITH 'key' NOJOINOPTIMIZE;");
  // Show writes the operator before its operands, which makes the grouping visible: AND is the
  // root of both comparisons.
  EXPECT_EQ(Show(*query.WhereCondition), "(AND (> a ?) (LIKE c 'x%'))");
  EXPECT_EQ(Show(*query.HavingCondition), "(> (SUM b) 10)");
  ASSERT_EQ(query.GroupByFields.size(), 2u);
  EXPECT_EQ(query.GroupByFields[0].CorrelationName + "." + query.GroupByFields[0].ColumnName, "t.a");
  // A bare integer is a place in the select list and fills ColumnNo instead of a name.
  EXPECT_EQ(query.GroupByFields[1].ColumnNo, 2);
  ASSERT_EQ(query.OrderByFields.size(), 2u);
  EXPECT_TRUE(query.OrderByFields[0].Descending);
  // ASCENDING is taken as a word of its own, so that NOCASE behind it is still found.
  EXPECT_FALSE(query.OrderByFields[1].Descending);
  EXPECT_TRUE(query.OrderNoCase && query.WithLocks && query.NoJoinOptimize && query.HasGroupBy);
  EXPECT_EQ(query.TopCount, 5);
  EXPECT_EQ(query.Options.SortID, 1);
  EXPECT_EQ(query.Options.Password, "key");
}

TEST_F(TSelectParserTest, KeepsTheNamesOfResultTables) {
  const TDataQuery& memory = Parse("SELECT a INTO MEMORY r FROM t");
  EXPECT_TRUE(memory.Target.InMemory && memory.HasInto());
  EXPECT_EQ(memory.Target.TableName, "r");
  // The SQL text holds a single backslash. ParseTableName joins the two names around it, and the
  // folder is split off again in the target.
  const TDataQuery& folder = Parse("SELECT a INTO Old\\r FROM t");
  EXPECT_EQ(folder.Target.Folder, "Old");
  EXPECT_FALSE(Parse("SELECT a FROM t").HasInto());
}

// The order and the limit behind the last part are those of the whole; the other options are the part's.
TEST_F(TSelectParserTest, ChainsUnions) {
  // The last part reads TOP 7 itself and stops at ORDER BY, which a union part leaves alone.
  // ParseSelect then reads ORDER BY 2 and TOP 3 for the first query.
  const TDataQuery& query = Parse(
      "SELECT ClassNum, ClassFee FROM Results WHERE EXTRACT(YEAR FROM Date) = ? "
      "UNION ALL SELECT CAST(1 AS INTEGER) AS CostNum, SUM(ClassFee) FROM Costs WHERE ShowNum = ? GROUP BY ShowNum "
      "UNION SELECT a, b FROM t TOP 7 ORDER BY 2 TOP 3");
  ASSERT_TRUE(query.HasUnion());
  const TDataQuery& second = *query.UnionQuery;
  ASSERT_TRUE(second.HasUnion());
  const TDataQuery& third = *second.UnionQuery;
  // UnionAll tells how a part is tied to the one behind it: ALL stands between the first and the
  // second, a plain UNION between the second and the third.
  EXPECT_TRUE(query.UnionAll);
  EXPECT_FALSE(second.UnionAll);
  EXPECT_EQ(second.UnionOwner, &query);
  EXPECT_TRUE(second.HasGroupBy);
  EXPECT_FALSE(second.HasOrderBy() || third.HasOrderBy() || third.HasUnion());
  EXPECT_EQ(query.OrderByFields.size(), 1u);
  EXPECT_EQ(query.TopCount, 3);
  EXPECT_EQ(third.TopCount, 7);
  // Parameters are gathered for the whole statement, here one from each of the first two parts.
  EXPECT_EQ(statement.ParamTokens().size(), 2u);
}

TEST_F(TSelectParserTest, ReadsSubSelects) {
  const TDataQuery& query = Parse(
      "SELECT a FROM t WHERE a IN (SELECT b FROM u WHERE c = ? ORDER BY b) AND d = ? AND e NOT IN (SELECT f FROM v)");
  EXPECT_FALSE(query.SubQuery);
  // Queries are added as their parsing starts: the outer one is at 0, the subselect on u at 1 and
  // the one on v at 2.
  ASSERT_EQ(statement.Queries().size(), 3u);
  EXPECT_TRUE(statement.Queries()[1]->SubQuery);
  EXPECT_EQ(ShowTables(*statement.Queries()[2]), "v");
  ASSERT_EQ(statement.ParamTokens().size(), 2u);
  // The first parameter in the text is that of c = ?, and this comparison is the whole WHERE tree
  // of the first subselect.
  EXPECT_EQ(statement.ParamTokens()[0]->Parent, statement.Queries()[1]->WhereCondition.get());
}

// However it is written, a long or deep text ends in a query or in an error.
TEST_F(TSelectParserTest, BearsLongAndDeepStatements) {
  std::string chain = "SELECT a FROM t";
  // The head and 20000 further parts make 20001 queries, all read by the loop in ParseSelect.
  for (int i = 0; i < 20000; ++i) chain += " UNION ALL SELECT a FROM t";
  Parse(chain);
  EXPECT_EQ(statement.Queries().size(), 20001u);

  std::string nested = "SELECT a FROM t";
  // The parentheses are never closed, so the text is wrong at whatever depth reading stops. Only
  // some message is asked for, not a certain one.
  for (int i = 0; i < 2000; ++i) nested += " WHERE a IN (SELECT a FROM t";
  EXPECT_NE(MessageOf([&] { Parse(nested); }), "no error");
}

TEST_F(TSelectParserTest, SaysWhatIsWrong) {
  // The text after "instead found" is the token at which reading stopped, and it is empty at the
  // end of the statement. In "SELECT FROM t" the word FROM is read as a column and t as its
  // caption, so the keyword is missed only at the end. In "x.5" the tokenizer makes ".5" one
  // number, so no dot follows the caption x.
  ExpectMessages({
      {"SELECT", "Source column expression is empty"},
      {"SELECT FROM t", "FROM keyword expected, instead found ''"},
      {"SELECT SUM(MAX(a)) FROM t", "Aggregate functions cannot be nested"},
      {"SELECT 1 + SUM(a) FROM t", "Aggregate functions cannot be used within expressions"},
      {"SELECT ? FROM t", "Parameters are not allowed in source column expression"},
      {"SELECT a AS 5 FROM t", "Symbol or string expected after AS keyword, instead found '5'"},
      {"SELECT a AS x.5 FROM t", "FROM keyword expected, instead found '.5'"},
      {"SELECT a b.+ FROM t", "Symbol or string expected after table correlation name, instead found '+'"},
      {"SELECT a INTO 5", "Result table name expected in INTO clause, instead found '5'"},
      {"SELECT a INTO MEMORY FROM t", "FROM keyword expected, instead found 't'"},
      {"SELECT a FROM t UNION SELECT a INTO r FROM u", "The INTO clause can only be used with the master query"},
      {"SELECT a FROM t WHERE a IN (SELECT b INTO r FROM u)", "The INTO clause can only be used with the master query"},
      {"SELECT a FROM 5", "Table name expected after FROM keyword, instead found '5'"},
      {"SELECT a FROM t WHERE", "WHERE clause is empty"},
      {"SELECT a FROM t WHERE SUM(a) = 1", "Aggregate functions are not allowed in WHERE clause"},
      {"SELECT a FROM t WHERE a IN (SELECT b FROM u) AND )", "Unknown or unexpected symbol ')' found in WHERE clause"},
      {"SELECT a FROM t GROUP a", "BY keyword expected after GROUP keyword, instead found 'a'"},
      {"SELECT a FROM t GROUP BY +", "Column name or column number expected in GROUP BY clause, instead found '+'"},
      {"SELECT a FROM t GROUP BY a HAVING;", "HAVING clause is empty"},
      {"SELECT a FROM t ORDER a", "BY keyword expected after ORDER keyword, instead found 'a'"},
      {"SELECT a FROM t ORDER BY", "Column name or column number expected in ORDER BY clause, instead found ''"},
      {"(SELECT a FROM t", "Right parentheses expected after SELECT statement, instead found ''"},
      {"SELECT a FROM t ORDER BY a UNION SELECT a FROM u", "You cannot use an ORDER BY clause within a UNIONed query"},
  });
}

}  // namespace
