/*
 * Tests the parsing of INSERT, UPDATE and DELETE, first by looking at the parsed query and then by
 * comparing error messages. Parse returns the outer query, while the fixture's statement gives
 * access to the parameters and to the queries nested in it. Show and ShowTables turn trees and
 * table lists into short text, so that one comparison covers a whole structure.
 */
#include "db/sql/statement_testing.h"

namespace {

using TChangeParserTest = TParserTest;

TEST_F(TChangeParserTest, ReadsInsertedValues) {
  const TDataQuery& query =
      Parse("INSERT INTO t x (a, \"b c\", x.d) VALUES (1, ?, 'it''s') NOAUTOINC COMMIT INTERVAL 50 FLUSH");
  EXPECT_EQ(ShowTables(query), "t x");
  ASSERT_EQ(query.UpdateFields.size(), 3u);
  EXPECT_EQ(query.UpdateFields[1].ColumnName, "b c");
  EXPECT_EQ(query.UpdateFields[2].CorrelationName, "x");
  ASSERT_EQ(query.UpdateValues.size(), 3u);
  // Compares addresses: the parameter in the statement's list must be the very node in the
  // expression, not an equal one.
  EXPECT_EQ(query.UpdateValues[1].Expression.get(), statement.ParamTokens().at(0));
  // The doubled quote is one character of the value, while Text keeps the spelling of the SQL.
  EXPECT_EQ(query.UpdateValues[2].Expression->AsText(), "it's");
  EXPECT_EQ(query.UpdateValues[2].Text, "'it''s'");
  EXPECT_TRUE(query.NoAutoInc && query.CommitFlush && query.RequestLive);
  EXPECT_EQ(query.CommitInterval, 50);

  // Without a list of columns there is a single "*" field, however many values follow.
  const TDataQuery& all = Parse("INSERT INTO t VALUES (1, 'a')");
  ASSERT_EQ(all.UpdateFields.size(), 1u);
  EXPECT_EQ(all.UpdateFields[0].ColumnName, "*");
  EXPECT_EQ(all.UpdateValues.size(), 2u);
}

// The options behind the last table are the INSERT's, whatever SELECT stands before them.
TEST_F(TChangeParserTest, ReadsInsertedQueries) {
  // The three forms cover a bare SELECT, one in parentheses, where the option follows the ")", and
  // a UNION, whose last query directly precedes the option.
  for (const char* sql : {"INSERT INTO t SELECT * FROM u NOAUTOINC", "INSERT INTO t (SELECT * FROM u) NOAUTOINC",
                          "INSERT INTO t SELECT * FROM w UNION SELECT * FROM u NOAUTOINC"}) {
    const TDataQuery& query = Parse(sql);
    EXPECT_TRUE(query.NoAutoInc) << sql;
    ASSERT_TRUE(query.InsertQuery) << sql;
    // The last query of the statement is the one that reads u, in the UNION as well, where the
    // SELECT from w comes before it.
    EXPECT_EQ(ShowTables(*statement.Queries().back()), "u") << sql;
    EXPECT_EQ(query.UpdateFields.at(0).ColumnName, "*");
  }
  // The parenthesis here opens a list of columns and not a SELECT, so two fields must come out
  // instead of "*".
  EXPECT_EQ(Parse("INSERT INTO t (a, b) SELECT c, d FROM u").UpdateFields.size(), 2u);
}

TEST_F(TChangeParserTest, ReadsUpdates) {
  // T differs from t only in case and must still count as the updated table. It appears once in
  // the table list, although the statement names it twice.
  const TDataQuery& query = Parse("UPDATE t x SET a = 1, [b] = x.a + u.c FROM T x, u WHERE x.k = u.k NOJOINOPTIMIZE");
  EXPECT_EQ(ShowTables(query), "t x, u");
  ASSERT_EQ(query.UpdateValues.size(), 2u);
  EXPECT_EQ(query.UpdateFields[1].ColumnName, "b");
  // The tree is shown with the operator first, so this reads x.a + u.c.
  EXPECT_EQ(Show(*query.UpdateValues[1].Expression), "(+ x.a u.c)");
  EXPECT_TRUE(query.NoJoinOptimize && query.HasJoins());

  // The parenthesis that opens before t closes only behind the join condition, and the join inside
  // must still yield its one expression.
  EXPECT_EQ(Parse("UPDATE t SET a = 1 FROM (t JOIN u ON t.k = u.k)").JoinExpressions.size(), 1u);
  // Naming the target again in FROM is not a join.
  EXPECT_FALSE(Parse("UPDATE t SET a = 1 FROM t").HasJoins());
}

TEST_F(TChangeParserTest, ReadsDeletions) {
  const TDataQuery& query = Parse("DELETE FROM t x JOIN u ON x.k = u.k WHERE u.a = ? COMMIT FLUSH NOJOINOPTIMIZE");
  EXPECT_EQ(ShowTables(query), "t x, u");
  EXPECT_TRUE(query.CommitFlush && query.NoJoinOptimize && query.HasWhere());
  // COMMIT FLUSH without INTERVAL must leave the interval unset.
  EXPECT_FALSE(query.CommitInterval);
}

TEST_F(TChangeParserTest, SaysWhatIsWrong) {
  // Shared by three rows, which break the match in different ways: another table, another
  // correlation name, and MEMORY where the target has none.
  const char* const first =
      "The first source table specified in FROM clause must match the table being updated in the UPDATE statement";
  // The rows follow the order in which the parser reads a statement, each stopping at a later
  // clause. Messages about an unexpected token end with what was found, which is '' at the end of
  // the text. Those about an empty clause or mismatched parentheses have no such ending. The
  // comparison covers the wording, so a changed message in the parser must be changed here too.
  ExpectMessages({
      {"INSERT t VALUES (1)", "INTO keyword expected, instead found 't'"},
      {"INSERT INTO 5", "Table name expected after INTO clause, instead found '5'"},
      {"INSERT INTO MEMORY 5", "Table name expected after INTO keyword, instead found '5'"},
      {"INSERT INTO t (''", "Table column name is empty"},
      {"INSERT INTO t (5) VALUES (5)", "Table column name is empty"},
      {"INSERT INTO t (a VALUES", "Right parentheses expected after list of table columns, instead found 'VALUES'"},
      {"INSERT INTO t (a)", "VALUES or SELECT  keyword expected, instead found ''"},
      {"INSERT INTO t VALUES 1", "Left parentheses expected after VALUES keyword, instead found '1'"},
      {"INSERT INTO t VALUES (", "Value expression is empty"},
      {"INSERT INTO t VALUES (1", "Right parentheses expected after list of values, instead found ''"},
      {"INSERT INTO t (SELECT a FROM u", "Right parentheses expected after SELECT statement, instead found ''"},
      {"INSERT INTO t VALUES (1) x", "End of INSERT statement expected, instead found 'x'"},
      {"UPDATE 5", "Table name expected, instead found '5'"},
      {"UPDATE t AS", "Symbol or string expected after AS keyword, instead found ''"},
      {"UPDATE t x y", "SET keyword expected, instead found 'y'"},
      {"UPDATE t SET", "Table column name is empty"},
      {"UPDATE t SET a > 1", "Assignment (=) operator expected after column name, instead found '>'"},
      {"UPDATE t SET a = 1 FROM u", first},
      {"UPDATE t SET a = 1 FROM t x", first},
      {"UPDATE t SET a = 1 FROM MEMORY t", first},
      {"UPDATE t SET a = 1 FROM t, 5", "Table name expected after FROM keyword, instead found '5'"},
      {"UPDATE (t SET a = 1", "Mismatched join parentheses"},
      {"DELETE t WHERE a = 1", "FROM keyword expected, instead found 't'"},
      {"DELETE FROM 5", "Table name expected after FROM keyword, instead found '5'"},
      {"DELETE FROM t NOJOINOPTIMIZE COMMIT FLUSH", "End of DELETE statement expected, instead found 'COMMIT'"},
  });
}

}  // namespace
