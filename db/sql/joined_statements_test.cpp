/*
 * Runs SELECT, UPDATE and DELETE over several tables and compares the rows and counts with answers
 * worked out by hand. The fixture fills three small tables for horses, shows and results, and some
 * tests add tables of their own. Several tests repeat a query with the tables swapped, with new
 * indexes or with NOJOINOPTIMIZE, because the plan may change but the answer may not, except where
 * the first table decides the language.
 */
#include <gmock/gmock.h>

#include "db/sql/execution_testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TJoinedStatementsTest : public TExecutionTest {
 protected:
  void SetUp() override {
    RunAll({"CREATE TABLE Horses (Num INTEGER, Name CHAR(20), PRIMARY KEY (Num))",
            "CREATE TABLE Results (ID AUTOINC, Horse INTEGER, Show INTEGER, Points INTEGER, PRIMARY KEY (ID))",
            "CREATE INDEX ByHorse ON Results (Horse)",
            "CREATE TABLE Shows (Num INTEGER, Town CHAR(20), PRIMARY KEY (Num))"});
    for (const char* horse : {"1, 'Star'", "2, 'Moon'", "3, 'Sun'"})
      Run("INSERT INTO Horses VALUES (" + std::string(horse) + ")");
    for (const char* show : {"1, 'Bern'", "2, 'Thun'"}) Run("INSERT INTO Shows VALUES (" + std::string(show) + ")");
    // Horse 3 has no result, and the last result names show 9, which does not exist. Outer joins
    // thus have something to fill with NULL on either side.
    for (const char* result : {"1, 1, 5", "1, 2, 3", "2, 1, 7", "2, 1, 1", "2, 9, 2"})
      Run("INSERT INTO Results (Horse, Show, Points) VALUES (" + std::string(result) + ")");
  }
};

TEST_F(TJoinedStatementsTest, GroupsJoinedRows) {
  const std::string sums = "SELECT h.Name, SUM(r.Points) AS Total, COUNT(r.Points) FROM Horses h ";
  EXPECT_THAT(Query(sums + "LEFT JOIN Results r ON r.Horse = h.Num GROUP BY h.Name ORDER BY Total DESC"),
              ElementsAre("Moon|10|3", "Star|8|2", "Sun|NULL|0"));
  // In Bern, show 1, Star has 5 points and Moon 7 + 1 = 8. HAVING asks for more than 5, so Star
  // just misses it.
  EXPECT_THAT(Query(sums + "JOIN Results r ON r.Horse = h.Num JOIN Shows s ON r.Show = s.Num WHERE s.Town = ? "
                           "GROUP BY h.Name HAVING SUM(r.Points) > 5",
                    {Text("Bern")}),
              ElementsAre("Moon|8|2"));
  // The same prepared query with another value: in Thun only Star has points, and 3 are too few.
  // Groups of the run before must not show up again.
  EXPECT_THAT(Again({Text("Thun")}), IsEmpty());
  EXPECT_THAT(Query("SELECT DISTINCT Town FROM Shows, Results WHERE Show = Shows.Num AND Horse IN "
                    "(SELECT Num FROM Horses WHERE Name LIKE 'S%') ORDER BY Town"),
              ElementsAre("Bern", "Thun"));
  // The right join keeps the result of show 9 without a town. A plan that let Shows drive and
  // forgot unmatched results would lose the row with 2 points.
  EXPECT_THAT(Query("SELECT Town, Points FROM Shows RIGHT JOIN Results ON Shows.Num = Show WHERE Points < 4 "
                    "ORDER BY Points"),
              ElementsAre("Bern|1", "NULL|2", "Thun|3"));
}

TEST_F(TJoinedStatementsTest, ChangesRowsThatHaveAMatch) {
  // Moon has three results and counts once.
  EXPECT_EQ(Run("UPDATE Horses SET Name = UPPER(Name) FROM Horses, Results WHERE Results.Horse = Horses.Num"), 2);
  EXPECT_THAT(Query("SELECT Num, Name FROM Horses ORDER BY Num"), ElementsAre("1|STAR", "2|MOON", "3|Sun"));
  // Only the result of show 9 finds no show, so it alone has NULL in s.Num. Four results are left,
  // three of them from Bern, which the next statement deletes.
  EXPECT_EQ(Run("DELETE FROM Results r LEFT JOIN Shows s ON r.Show = s.Num WHERE s.Num IS NULL"), 1);
  EXPECT_EQ(Run("DELETE FROM Results r, Shows s WHERE r.Show = s.Num AND s.Town = 'Bern'"), 3);
  EXPECT_THAT(Query("SELECT Horse, Show FROM Results"), ElementsAre("1|2"));
}

// Whichever table drives, with an index and without.
TEST_F(TJoinedStatementsTest, GivesTheSameAnswerWhateverThePlan) {
  // The values sit where a careless conversion goes wrong. 9007199254740993 is 2^53 + 1 and would
  // become 2^53 as a double, so S.L would wrongly equal M.F. In binary floating point 0.1 + 0.2
  // comes out slightly above 0.3, yet it has to equal the NUMERIC 0.3. A DATE counts as midnight,
  // so it is less than 12:00 of the same day.
  RunAll({"CREATE TABLE S (K INTEGER, D DATE, N NUMERIC(10,2), L LARGEINT)",
          "CREATE TABLE M (K INTEGER, T TIMESTAMP, F FLOAT)",
          "INSERT INTO S VALUES (1, '2001-01-05', 0.3, 9007199254740993)",
          "INSERT INTO M VALUES (1, '2001-01-05 12:00', 0.1 + 0.2)",
          "INSERT INTO M VALUES (2, '2001-01-05', 9007199254740992.0)"});
  const std::pair<const char*, TRows> conditions[] = {
      {"S.D = M.T", {"1|2"}}, {"S.D < M.T", {"1|1"}}, {"S.D >= M.T", {"1|2"}}, {"S.D <= M.T", {"1|1", "1|2"}},
      {"S.N = M.F", {"1|1"}}, {"S.N < M.F", {"1|2"}}, {"S.L = M.F", {}},       {"S.L > M.F", {"1|1", "1|2"}}};
  // One call makes 2 * 8 * 2 = 32 queries: both orders of the tables, eight conditions, with and
  // without optimizing. The rows found are sorted first, since their order depends on the plan.
  const auto check = [&] {
    for (const char* from : {"S, M", "M, S"})
      for (const auto& [condition, rows] : conditions)
        for (const char* how : {"", " NOJOINOPTIMIZE"}) {
          TRows found =
              Query("SELECT S.K, M.K FROM " + std::string(from) + " WHERE S.K > 0 AND M.K > 0 AND " + condition + how);
          std::sort(found.begin(), found.end());
          EXPECT_EQ(found, rows) << from << condition << how;
        }
    // COMMIT is only prepared, not executed. Preparing drops the queries of the last SELECT, which
    // would otherwise still be using S and M when the next index is created.
    statement.Prepare("COMMIT");
  };
  check();
  // Each step adds an index or a row and then asks everything again. The rows with K 0 fail K > 0,
  // so they change the number of records but not the answers.
  for (const char* sql :
       {"INSERT INTO S VALUES (0, '1999-01-01', 7, 7)", "CREATE INDEX ByD ON S (D)", "CREATE INDEX ByN ON S (N)",
        "CREATE DESC INDEX ByL ON S (L)", "CREATE INDEX ByT ON M (T)", "CREATE INDEX ByF ON M (F)",
        "INSERT INTO M VALUES (0, '1999-01-01', 7)", "INSERT INTO M VALUES (0, '1999-01-02', 8)"}) {
    SCOPED_TRACE(sql);
    Run(sql);
    check();
  }
}

// A table's own texts are in the order of its language, also beside a table that has none.
TEST_F(TJoinedStatementsTest, ComparesTextsInOneLanguage) {
  // The byte C4 is an A with umlaut. Czech order puts it among the words with a, before 'b', while
  // plain byte order puts it after 'b'. The answer therefore tells which language a comparison
  // used.
  RunAll({"CREATE TABLE A (K INTEGER, T CHAR(5))", "INSERT INTO A VALUES (1, 'b')", "INSERT INTO A VALUES (0, 'b')",
          "CREATE TABLE B (K INTEGER, S CHAR(5), PRIMARY KEY (K) LANGUAGE 'Czech' SORT 'Default Order')",
          "INSERT INTO B VALUES (1, '\xC4rger')", "INSERT INTO B VALUES (2, 'x')"});
  for (const char* index : {"", "CREATE INDEX ByS ON B (S)", "CREATE INDEX ByT ON A (T)"}) {
    SCOPED_TRACE(index);
    if (*index) Run(index);
    EXPECT_THAT(Query("SELECT B.K FROM A, B WHERE A.K <= B.K AND A.K = 1 AND B.S > 'b'"), ElementsAre("2"));
    EXPECT_THAT(Query("SELECT B.K FROM B, A WHERE A.K <= B.K AND A.K = 1 AND B.S > 'b'"), ElementsAre("2"));
    // Record 1 of A meets the text that Czech order puts before 'b', and record 0 meets nothing
    // and compares NULL. Neither passes.
    EXPECT_THAT(Query("SELECT B.K FROM A LEFT JOIN B ON A.K = B.K WHERE B.S > 'b'"), IsEmpty());
    // Two tables: the first one's.
    for (const char* how : {"", " NOJOINOPTIMIZE"}) {
      // A comes first and has no language, so both texts of B are greater than 'b'. With B first,
      // Czech order leaves only 'x'.
      EXPECT_THAT(Query("SELECT B.K FROM A, B WHERE A.K = 1 AND B.S > A.T ORDER BY 1" + std::string(how)),
                  ElementsAre("1", "2"));
      EXPECT_THAT(Query("SELECT B.K FROM B, A WHERE A.K = 1 AND B.S > A.T ORDER BY 1" + std::string(how)),
                  ElementsAre("2"));
    }
    statement.Prepare("COMMIT");
  }
}

// Whatever somebody types who looks for a text.
TEST_F(TJoinedStatementsTest, TakesATextForAColumnOnlyWhereItStandsAlone) {
  RunAll({"INSERT INTO Horses VALUES (4, 'Num')", "INSERT INTO Horses VALUES (5, 'Name')"});
  EXPECT_THAT(Query("SELECT 'Name' FROM Horses WHERE 'Num' = 5"), ElementsAre("Name"));
  // If 'Name' were read as the column here, the condition would compare the column with itself and
  // hold for all five horses.
  EXPECT_THAT(Query("SELECT Num FROM Horses WHERE Name = 'Name'"), ElementsAre("5"));
  EXPECT_THAT(Query("SELECT Num FROM Horses WHERE UPPER(Name) = UPPER('Num')"), ElementsAre("4"));
  // Inside IF the text stays a text: as a column, 'Num' would give 5 for the last horse.
  EXPECT_THAT(Query("SELECT Num, IF(Num > 4 THEN 'Num' ELSE 'old') FROM Horses WHERE Num > 3"),
              ElementsAre("4|old", "5|Num"));
  EXPECT_EQ(Run("DELETE FROM Horses WHERE Name = 'Name' + ''"), 1);
  EXPECT_THAT(Query("SELECT Num FROM Horses"), ElementsAre("1", "2", "3", "4"));
}

TEST_F(TJoinedStatementsTest, NamesBothSidesAsTheyAreWritten) {
  statement.Prepare("SELECT Num FROM Horses WHERE ? = Num");
  EXPECT_THAT(RowsOf(*statement.Execute(std::vector{Int(2)})), ElementsAre("2"));
  // The refused value must not stay behind in the prepared condition. The second run has to fail
  // with the same words, still naming '?' and not the value.
  for (int run = 1; run <= 2; ++run)
    EXPECT_EQ(MessageOf([&] { statement.Execute(std::vector{Text("x")}); }),
              "Type mismatch between constant '?' and column 'Num' in WHERE or JOIN clause");
}

}  // namespace
