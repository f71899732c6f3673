/*
 * Parses SQL texts and checks what comes out: kind, tables, joins and parameters of a good text,
 * the exact message of a bad one. Parse hands back the query it has read, while ExpectMessages
 * takes pairs of a text and the message that it must raise. The tests create no tables, so the
 * names in the texts matter only as names. Two tests also use the fixture's statement directly, to
 * walk through a script and to look at what an error leaves in it.
 */
#include "db/sql/statement_testing.h"

namespace {

using TQueryParserTest = TParserTest;

// The cases also fix what is optional: small letters, parentheses around a SELECT, a closing ";"
// and the word WORK. UNIQUE before INDEX does not change the kind.
TEST_F(TQueryParserTest, TellsTheKindsOfStatementsApart) {
  const struct {
    const char* Sql;
    SQLStatementKind Kind;
  } cases[] = {{"select a from t;", skSelect},
               {"(SELECT a FROM t)", skSelect},
               {"INSERT INTO t VALUES (1)", skInsert},
               {"UPDATE t SET a = 1", skUpdate},
               {"DELETE FROM t", skDelete},
               {"CREATE TABLE t (a INTEGER)", skCreateTable},
               {"ALTER TABLE t", skAlterTable},
               {"DROP TABLE t", skDropTable},
               {"CREATE UNIQUE INDEX i ON t (a)", skCreateIndex},
               {"DROP INDEX t.i", skDropIndex},
               {"START TRANSACTION", skStartTransaction},
               {"ROLLBACK WORK;", skRollback},
               {"COMMIT", skCommit}};
  for (const auto& c : cases) EXPECT_EQ(Parse(c.Sql).Kind, c.Kind) << c.Sql;
  EXPECT_TRUE(Parse("COMMIT WORK FLUSH").CommitFlush);
}

// SetText is called once and each ParseStatement takes the next statement. AtEnd has to be true
// behind the last ";", since parsing an empty rest would raise the "keyword expected" error.
TEST_F(TQueryParserTest, ReadsAScriptStatementByStatement) {
  statement.SetText("START TRANSACTION; UPDATE t SET a = ? WHERE b = ?;\nCOMMIT;");
  std::string kinds;
  std::size_t parameters = 0;
  while (!statement.AtEnd()) {
    statement.ParseStatement();
    kinds += std::string(TDataQuery::KindName(statement.MasterQuery().Kind)) + ".";
    // ParamTokens holds those of the statement just parsed, so the sum is 0 + 2 + 0. If they piled
    // up over the script, COMMIT would add the two of UPDATE again and give 4.
    parameters += statement.ParamTokens().size();
  }
  EXPECT_EQ(kinds, "START TRANSACTION.UPDATE.COMMIT.");
  EXPECT_EQ(parameters, 2u);
}

// The text found is shown without its quotes, yet 'SELECT' in quotes is a string and no keyword.
// In "t u v" the u is taken as correlation name, so v is the first word too many. TOP is refused
// behind NOJOINOPTIMIZE because the options have a fixed order.
TEST_F(TQueryParserTest, SaysWhatItExpectedAndWhatItFound) {
  ExpectMessages({
      {"", "SELECT, INSERT, UPDATE, DELETE, CREATE, ALTER, or DROP keyword expected, instead found ''"},
      {"'SELECT' a", "SELECT, INSERT, UPDATE, DELETE, CREATE, ALTER, or DROP keyword expected, instead found 'SELECT'"},
      {"(INSERT", "SELECT keyword expected, instead found 'INSERT'"},
      {"CREATE VIEW",
       "TABLE, INDEX, UNIQUE, ASC, ASCENDING, DESC, DESCENDING, or NOCASE keyword expected, instead found 'VIEW'"},
      {"ALTER INDEX", "TABLE keyword expected, instead found 'INDEX'"},
      {"DROP t", "TABLE or INDEX keyword expected, instead found 't'"},
      {"START WORK", "TRANSACTION keyword expected, instead found 'WORK'"},
      {"COMMIT 5", "End of COMMIT statement expected, instead found '5'"},
      {"SELECT a FROM t u v", "End of SELECT statement expected, instead found 'v'"},
      {"SELECT a FROM t NOJOINOPTIMIZE TOP 5", "End of SELECT statement expected, instead found 'TOP'"},
  });
}

// 9999999999 does not fit into 32 bits and gets the same message as a word. Options are checked
// from left to right: 'Danish' has to pass before 'Up' can be refused.
TEST_F(TQueryParserTest, SaysWhatIsWrongWithOptions) {
  ExpectMessages({
      {"SELECT a FROM t TOP x", "Integer value expected after TOP keyword, instead found 'x'"},
      {"SELECT a FROM t TOP 9999999999", "Integer value expected after TOP keyword, instead found '9999999999'"},
      {"SELECT a FROM t WITH TOP", "LOCKS keyword expected after WITH keyword, instead found 'TOP'"},
      {"SELECT a FROM t LANGUAGE 'Elvish'", "Invalid language constant 'Elvish' specified after LANGUAGE keyword"},
      {"SELECT a FROM t LANGUAGE 'Danish' SORT 'Up'", "Invalid sort constant 'Up' specified after SORT keyword"},
      {"SELECT a FROM t ENCRYPTED 'x'", "WITH keyword expected after ENCRYPTED keyword, instead found 'x'"},
      {"SELECT a FROM t ENCRYPTED WITH", "Password expected after WITH keyword, instead found ''"},
      {"DELETE FROM t COMMIT 5", "INTERVAL and/or FLUSH keywords expected after COMMIT keyword, instead found '5'"},
      {"DELETE FROM t COMMIT INTERVAL x", "Integer value expected after INTERVAL keyword, instead found 'x'"},
  });
}

// Correlation names are compared without regard to case, and a table without one counts under its
// own name: "t, T" clashes, and so do R and r although their tables differ.
TEST_F(TQueryParserTest, SaysWhatIsWrongWithJoins) {
  const char* const full = "Full outer joins are currently not supported in SQL SELECT statements";
  ExpectMessages({
      {"SELECT a FROM t INNER u", "JOIN keyword expected after INNER keyword, instead found 'u'"},
      {"SELECT a FROM t LEFT OUTER u", "JOIN keyword expected after LEFT or OUTER keyword, instead found 'u'"},
      {"SELECT a FROM t RIGHT u", "JOIN keyword expected after RIGHT or OUTER keyword, instead found 'u'"},
      {"SELECT a FROM t FULL JOIN u ON t.a = u.a", full},
      {"SELECT a FROM t x FULL OUTER JOIN u ON x.a = u.a", full},
      {"SELECT a FROM t JOIN", "Table name expected after JOIN keyword, instead found ''"},
      {"SELECT a FROM t JOIN u AS", "Symbol or string expected after AS keyword, instead found ''"},
      {"SELECT a FROM t JOIN u WHERE", "ON keyword expected in JOIN clause, instead found ''"},
      {"SELECT a FROM t JOIN u ON", "JOIN clause is empty"},
      {"SELECT a FROM t, T", "Duplicate table correlation name 'T' found in source tables"},
      {"SELECT a FROM Results R JOIN Shows r ON 1 = 1", "Duplicate table correlation name 'r' found in source tables"},
      {"SELECT a FROM (t JOIN u ON t.a = u.a", "Mismatched join parentheses"},
      {"SELECT a FROM (t", "Mismatched join parentheses"},
      {"SELECT a FROM (t, u", "Mismatched join parentheses"},
  });
}

// Only a written JOIN makes a join expression: five tables, but two expressions, as the commas add
// none. Behind a comma, full is read as a table name and not as the start of a FULL JOIN.
TEST_F(TQueryParserTest, JoinsTables) {
  const TDataQuery& query = Parse(
      "SELECT a FROM ((t JOIN u v ON t.a = v.a) LEFT OUTER JOIN MEMORY w ON v.b = w.b), x, full AS y WHERE a = 1");
  EXPECT_EQ(ShowTables(query), "t, u v, MEMORY w, x, full y");
  ASSERT_EQ(query.JoinExpressions.size(), 2u);
  EXPECT_EQ(query.JoinExpressions[0].Kind, jkInner);
  // A join expression points to the table on its right side, here u, the second source table.
  EXPECT_EQ(query.JoinExpressions[0].Table, query.SourceTables[1].get());
  EXPECT_EQ(query.JoinExpressions[1].Kind, jkLeftOuter);
  EXPECT_EQ(Show(*query.JoinExpressions[1].Condition), "(= v.b w.b)");
  // TableNumber counts from 1, the vector from 0.
  EXPECT_EQ(query.SourceTables[4]->TableNumber, 5);
  EXPECT_TRUE(query.HasJoins());
  EXPECT_EQ(ShowTables(Parse("SELECT a FROM (t, u JOIN v ON u.a = v.a), w")), "t, u, v, w");
}

// Only a path that is written as one leads out of the database.
TEST_F(TQueryParserTest, FindsTheFolderOfATable) {
  // A closing .dat goes in either case, and "/" becomes "\". Quoted dots without a separator are a
  // plain name, and so is SQL in brackets. A table in MEMORY loses its folder.
  const struct {
    const char *Name, *Folder, *Table;
  } cases[] = {{"Horses", "", "Horses"},
               {"'Horses.dat'", "", "Horses"},
               {"\"..\"", "", ".."},
               {"[a b; DROP TABLE t]", "", "a b; DROP TABLE t"},
               {"Old\\Horses", "Old", "Horses"},
               {"'/data/old/Horses.DAT'", "\\data\\old", "Horses"},
               {"'\\Horses'", "\\", "Horses"},
               {"MEMORY 'C:\\x\\Horses'", "", "Horses"}};
  for (const auto& c : cases) {
    const TDataQuery& query = Parse(std::string("SELECT * FROM ") + c.Name);
    EXPECT_EQ(query.SourceTables[0]->Folder, c.Folder) << c.Name;
    EXPECT_EQ(query.SourceTables[0]->TableName, c.Table) << c.Name;
  }
  // A path that ends with its separator names a folder but no table, so it is refused like an
  // empty name.
  ExpectMessages({
      {"SELECT a FROM ''", "Table name expected after FROM keyword, instead found ''"},
      {"DROP TABLE 'Old/'", "Table name expected after DROP TABLE keywords, instead found 'Old/'"},
      {"DROP TABLE Old\\", "Table name expected after DROP TABLE keywords, instead found ''"},
  });
}

TEST_F(TQueryParserTest, LeavesNothingBehindAfterAnError) {
  // The "?" stands before the error, so a parameter and a part of the query have been read by the
  // time parsing fails. Both must be gone afterwards.
  EXPECT_NE(MessageOf([&] { Parse("SELECT a FROM t WHERE b = ? AND +"); }), "no error");
  EXPECT_TRUE(statement.ParamTokens().empty());
  EXPECT_TRUE(statement.Queries().empty());
  // The same statement must still be usable: one result field shows that the column of the failed
  // text was not kept.
  EXPECT_EQ(Parse("SELECT a FROM t WHERE b = ?").ResultFields.size(), 1u);
}

}  // namespace
