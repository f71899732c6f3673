/*
 * Runs SQL texts on small tables and compares the rows, counts and error messages that come back
 * with fixed expectations. One fixture holds five rides with repeated and missing values, for
 * selecting, grouping, uniting, limiting and progress. The other holds nine texts of one mebibyte
 * each, so that a join of the table with itself can outgrow memory. The tests work through the
 * session and the statement of the base fixture, so a row limit or a callback set on that
 * statement stays in force for the later queries of the same test.
 */
#include "db/sql/execution_testing.h"
#include "platform/core/os_file.h"

namespace {

class TRowProductionTest : public TExecutionTest {
 protected:
  // The rows are chosen for their repeats and gaps: Ann and age 7 come twice, and ride 4 has
  // nothing but its key. The expected values follow from them, so a changed row shifts the results
  // of many tests. The ages, for example, give 5 + 7 - 2 + 7 = 17, and over four values a mean of
  // 4.25.
  void SetUp() override {
    Run("CREATE TABLE Rides (Number INTEGER, Name CHAR(10), Age SMALLINT, Fee MONEY, Day DATE, At TIME, Seen BOOLEAN, "
        "Notes MEMO, Price NUMERIC(20,2), PRIMARY KEY (Number))");
    for (const char* values : {"1, 'Ann', 5, 10, '2004-05-08', '10:00', TRUE, 'first', 1.25",
                               "2, 'Bob', 7, 2.5, '2004-05-10', '11:00', FALSE, 'second', 2.25",
                               "3, 'Ann', -2, 4, '2004-05-11', '12:00', TRUE, NULL, 4.25",
                               "4, NULL, NULL, NULL, NULL, NULL, NULL, NULL, NULL",
                               "5, 'Cid', 7, 1, '2004-05-08', '13:00', FALSE, 'fifth', -1"})
      Run("INSERT INTO Rides VALUES (" + std::string(values) + ")");
  }
};

// A row is its columns joined with '|'. Rows are compared in their order, even for a query without
// ORDER BY, so a change in the order in which rows are produced fails these tests too.
struct TCase {
  const char* Sql;
  std::vector<std::string> Rows;
};

TEST_F(TRowProductionTest, SelectsAndOrders) {
  // NULL sorts below every value: last in "Age DESC", first in "ORDER BY 2". TOP cuts after
  // sorting, so the descending order with TOP 2 gives 5 and 4, and TOP 0 is a valid way to ask for
  // no rows.
  const TCase cases[] = {
      {"SELECT Number, Name FROM Rides WHERE Age = 7", {"2|Bob", "5|Cid"}},
      {"SELECT Name, Number * 2 + 1 AS Odd, UPPER(Name) FROM Rides WHERE Number < 3", {"Ann|3|ANN", "Bob|5|BOB"}},
      {"SELECT Age, Number FROM Rides ORDER BY Age DESC, Number", {"7|2", "7|5", "5|1", "-2|3", "NULL|4"}},
      {"SELECT Number, Age FROM Rides ORDER BY 2, 1 DESC", {"4|NULL", "3|-2", "1|5", "5|7", "2|7"}},
      {"SELECT Number FROM Rides ORDER BY Number DESC TOP 2", {"5", "4"}},
      {"SELECT Number FROM Rides TOP 2", {"1", "2"}},
      {"SELECT Number FROM Rides TOP 0", {}},
      {"SELECT Number FROM Rides ORDER BY Number TOP 0", {}},
      {"SELECT DISTINCT Name FROM Rides", {"NULL", "Ann", "Bob", "Cid"}},
      {"SELECT DISTINCT Name FROM Rides ORDER BY Name DESC TOP 3", {"Cid", "Bob", "Ann"}},
      {"SELECT DISTINCT Age, Name FROM Rides ORDER BY Age, Name TOP 2", {"NULL|NULL", "-2|Ann"}},
      {"SELECT Notes FROM Rides WHERE Number < 4", {"first", "second", "NULL"}},
      {"SELECT Number FROM Rides WHERE Name IN (SELECT Name FROM Rides WHERE Age = 5)", {"1", "3"}},
      {"SELECT Number FROM Rides WHERE FALSE", {}},
      {"SELECT Number FROM Rides WHERE Seen", {"1", "3"}},
      {"SELECT Number FROM Rides WHERE NOT (Number = 1 OR Number = 2)", {"3", "4", "5"}},
      {"SELECT a.Number, b.Number FROM Rides a, Rides b WHERE a.Age = b.Age AND a.Number < b.Number", {"2|5"}},
  };
  for (const TCase& each : cases) EXPECT_EQ(Query(each.Sql), each.Rows) << each.Sql;
}

// Missing values and missing rows differ. A group whose fees are all NULL gives SUM NULL, COUNT 0
// and AVG 0, while a query that reads no rows at all gives one row in which even the counts are
// NULL.
TEST_F(TRowProductionTest, Aggregates) {
  // Five values of 1e308 add up to more than a double holds, so SUM and AVG turn NULL while MAX
  // stays. Grouped by name, only Ann has two such values, and only her sum is lost. RUNSUM goes on
  // from group to group: 4, then 4 + (1 + 3) = 8, then 10, then 15.
  const TCase cases[] = {
      {"SELECT COUNT(*) FROM Rides", {"5"}},
      {"SELECT SUM(Number + 1e308), AVG(Number + 1e308), MAX(Number + 1e308) FROM Rides", {"NULL|NULL|1e+308"}},
      {"SELECT Name, SUM(Number + 1e308) FROM Rides GROUP BY Name",
       {"NULL|1e+308", "Ann|NULL", "Bob|1e+308", "Cid|1e+308"}},
      {"SELECT COUNT(*) FROM Rides WHERE NOT (Number = 1 OR Age = 7)", {"2"}},
      {"SELECT COUNT(*), COUNT(Name), SUM(Age), MIN(Age), MAX(Fee), AVG(Age) FROM Rides", {"5|4|17|-2|10|4.25"}},
      {"SELECT SUM(Age * 2), 1 FROM Rides WHERE Number < 3", {"24|1"}},
      {"SELECT SUM(Age), COUNT(Age), AVG(Age), COUNT(*) FROM Rides WHERE FALSE", {"NULL|NULL|NULL|NULL"}},
      {"SELECT AVG(Fee), SUM(Fee), COUNT(Fee) FROM Rides WHERE Number = 4", {"0|NULL|0"}},
      {"SELECT AVG(Day), AVG(At), MIN(Day), MAX(At) FROM Rides", {"2004-05-09|11:30|2004-05-08|13:00"}},
      {"SELECT AVG(Price), SUM(Price), MIN(Price) FROM Rides", {"1.6875|6.75|-1"}},
      {"SELECT Name, COUNT(*), SUM(Fee) AS Total FROM Rides GROUP BY Name",
       {"NULL|1|NULL", "Ann|2|14", "Bob|1|2.5", "Cid|1|1"}},
      {"SELECT Name, SUM(Fee) AS Total FROM Rides GROUP BY Name ORDER BY Total DESC TOP 2", {"Ann|14", "Bob|2.5"}},
      {"SELECT Name, SUM(Fee) FROM Rides GROUP BY Name HAVING SUM(Fee) > 2", {"Ann|14", "Bob|2.5"}},
      {"SELECT Age, COUNT(*) AS Many FROM Rides GROUP BY Age HAVING Many = 2", {"7|2"}},
      {"SELECT Name, MIN(Age), MAX(Age), AVG(Age) FROM Rides GROUP BY Name ORDER BY Name",
       {"NULL|NULL|NULL|0", "Ann|-2|5|1.5", "Bob|7|7|7", "Cid|7|7|7"}},
      {"SELECT Name, RUNSUM(Number), COUNT(*) FROM Rides GROUP BY Name",
       {"NULL|4|1", "Ann|8|2", "Bob|10|1", "Cid|15|1"}},
  };
  for (const TCase& each : cases) EXPECT_EQ(Query(each.Sql), each.Rows) << each.Sql;
}

TEST_F(TRowProductionTest, SumsThatAreTooLongForOneValue) {
  // 50 noons have more milliseconds than an int32, and so have the day numbers of 3,000 dates.
  Run("CREATE TABLE Days (Day DATE, At TIME, Big INTEGER)");
  const auto days = Open("Days");
  for (int i = 0; i < 3000; ++i) {
    TTestRow row(*days);
    // The days 731000, 731001 and 731002 come 1,000 times each, so their mean is 731001. The
    // column Big is an INTEGER, yet its sum is 3,000 * 2,000,000,000 = 6,000,000,000,000, which
    // needs more than 32 bits.
    row.Set("Day", 731000 + i % 3).Set("At", 43'200'000).Set("Big", 2'000'000'000);
    days->AppendRecord(row.Data(), false);
  }
  EXPECT_EQ(Query("SELECT AVG(Day), AVG(At), SUM(Big) FROM Days"),
            (TRows{Show(NumberValue(eftDate, 731001)) + "|12:00|6000000000000"}));
}

TEST_F(TRowProductionTest, Unites) {
  // UNION drops the second Ann and UNION ALL keeps her. ORDER BY and TOP at the end belong to the
  // whole union, hence 5, 5, 4. The one-letter column 'A' must not cut Bob, who comes from the
  // second part.
  const TCase cases[] = {
      {"SELECT Name FROM Rides WHERE Number < 3 UNION SELECT Name FROM Rides WHERE Number = 3", {"Ann", "Bob"}},
      {"SELECT Name FROM Rides WHERE Number < 3 UNION ALL SELECT Name FROM Rides WHERE Number = 3",
       {"Ann", "Bob", "Ann"}},
      {"SELECT Number FROM Rides UNION ALL SELECT Number FROM Rides ORDER BY Number DESC TOP 3", {"5", "5", "4"}},
      {"SELECT Number, Notes FROM Rides WHERE Number = 1 UNION ALL SELECT Number, Notes FROM Rides WHERE Number = 2 "
       "UNION ALL SELECT Number, Notes FROM Rides WHERE Number = 3",
       {"1|first", "2|second", "3|NULL"}},
      {"SELECT 'A' AS Word FROM Rides UNION SELECT Name FROM Rides WHERE Number = 2", {"A", "Bob"}},
      {"SELECT Number FROM Rides WHERE Number IN (SELECT Number FROM Rides WHERE Number = 1 UNION SELECT Number + 4 "
       "FROM Rides WHERE Number = 1)",
       {"1", "5"}},
  };
  for (const TCase& each : cases) EXPECT_EQ(Query(each.Sql), each.Rows) << each.Sql;
  // This counts the rows of the last case above, so that case has to stay last or the number must
  // follow it.
  EXPECT_EQ(statement.RowsAffected, 2);
}

// A limit of rows counts for what the query gives, not for what it reads.
TEST_F(TRowProductionTest, LimitsRows) {
  statement.SetMaxRowCount(2);
  // Ann's sum shows the rule: 4 is 1 + 3, and ride 3 lies behind the first two rows of the table.
  const TCase cases[] = {
      {"SELECT Number FROM Rides", {"1", "2"}},
      {"SELECT Number FROM Rides ORDER BY Number DESC", {"5", "4"}},
      {"SELECT Name, SUM(Number) FROM Rides GROUP BY Name", {"NULL|4", "Ann|4"}},
      {"SELECT Number FROM Rides WHERE Number = 1 UNION ALL SELECT Number FROM Rides", {"1", "1"}},
      {"SELECT Number FROM Rides UNION SELECT Number FROM Rides", {"1", "2"}},
  };
  for (const TCase& each : cases) EXPECT_EQ(Query(each.Sql), each.Rows) << each.Sql;
}

TEST_F(TRowProductionTest, ReportsProgressAndStops) {
  std::vector<int> percents;
  statement.OnProgress = [&](TQueryStatement&, int percent, bool& abort) {
    percents.push_back(percent);
    // Each of the five rows read is worth 20 percent. Stopping at 60 leaves out the third row and
    // the step of 80, but the two rows gathered before are still sorted and given, and a closing
    // 100 is reported.
    abort = percent == 60;
  };
  EXPECT_EQ(Query("SELECT Number FROM Rides ORDER BY Number DESC"), (TRows{"2", "1"}));
  EXPECT_EQ(percents, (std::vector<int>{20, 40, 60, 100}));
}

// Results that do not fit into memory go on in a file.
class TLargeResultTest : public TExecutionTest {
 protected:
  void SetUp() override {
    Run("CREATE TABLE Texts (Number INTEGER, Notes MEMO)");
    for (int i = 0; i < 9; ++i) Run("INSERT INTO Texts VALUES (?, ?)", {Int(i), Text(note)});
  }
  // Member initializers run before gtest calls SetUp, so the text is ready when SetUp binds it.
  const std::string note = std::string(1 << 20, 'n');
};

TEST_F(TLargeResultTest, TakesItsRowsToTheDisk) {
  int rounds = 0;
  statement.OnProgress = [&](TQueryStatement&, int percent, bool&) { rounds += percent == 100; };
  // The parameter sets the size of the result. With 1 a single row of a meets the nine of b, which
  // gives 9 rows; with 8 it is 8 * 9 = 72 rows, each with its text of a mebibyte.
  statement.Prepare("SELECT a.Number, b.Notes FROM Texts a, Texts b WHERE a.Number < ? ORDER BY a.Number DESC");
  TLocalCursor* result = statement.Execute(TValues{Int(1)});
  EXPECT_TRUE(result->IsInMemory());
  EXPECT_EQ(result->GetRecordCount(), 9);
  result = statement.Execute(TValues{Int(8)});
  EXPECT_FALSE(result->IsInMemory());
  EXPECT_EQ(rounds, 2) << "the tables are read once for each result";
  const TRows rows = RowsOf(*result);
  ASSERT_EQ(rows.size(), 72u);
  EXPECT_EQ(rows.front(), "7|" + note);

  // Notes is neither grouped nor summed up, which is accepted here. Every row holds the same text,
  // so it does not matter which row of the group it comes from. The mean of 0 to 8 is 4.
  const TRows groups = Query("SELECT a.Number, AVG(b.Number), b.Notes FROM Texts a, Texts b GROUP BY a.Number");
  ASSERT_EQ(groups.size(), 9u);
  EXPECT_EQ(groups.front(), "0|4|" + note);
}

TEST_F(TLargeResultTest, RunsAgainWhenTheDiskTakesNothing) {
  session.SetPrivateDir(folder.Path + "/none");
  statement.Prepare("SELECT b.Notes FROM Texts a, Texts b WHERE a.Number < ?");
  // The large result needs a file and fails. The statement must survive that: the next call runs
  // it again without another Prepare.
  EXPECT_THROW(statement.Execute(TValues{Int(8)}), EEngineError);
  EXPECT_EQ(statement.Execute(TValues{Int(1)})->GetRecordCount(), 9);
}

TEST_F(TLargeResultTest, RunsAgainAfterASortThatFailed) {
  statement.Prepare("SELECT a.Number, b.Notes FROM Texts a, Texts b WHERE a.Number < ? ORDER BY a.Number DESC");
  // This puts a result on the disk first, so the small runs below start from a statement that has
  // already left memory.
  ASSERT_FALSE(statement.Execute(TValues{Int(8)})->IsInMemory());
  int failures = 0;
  // Each round lets a later write fail: with stop = 3 two writes pass and the third reports 0
  // bytes. The loop ends after the first run that makes fewer writes than stop, when each write
  // has had its turn to fail.
  for (int stop = 1;; ++stop) {
    int writes = 0;
    SetWriteHook([&](int count) { return ++writes == stop ? 0 : count; });  // the disk is full for a moment
    try {
      statement.Execute(TValues{Int(1)});
    } catch (const EEngineError&) {
      ++failures;
    }
    // The hook refers to writes, which ends with this round, and the run below has to succeed
    // without it.
    SetWriteHook({});
    ASSERT_EQ(statement.Execute(TValues{Int(1)})->GetRecordCount(), 9) << stop;
    if (writes < stop) break;
  }
  EXPECT_GT(failures, 5);
}

TEST_F(TRowProductionTest, RefusesWhatCannotBeGrouped) {
  // A HAVING clause may use only what the select list holds, and a plain column beside an
  // aggregate needs GROUP BY. A constant beside one does not: the test of aggregates selects
  // SUM(Age * 2) together with 1.
  const std::pair<const char*, const char*> cases[] = {
      {"SELECT COUNT(Name) FROM Rides HAVING COUNT(Name) > 1",
       "A GROUP BY clause must exist in order to use the HAVING clause"},
      {"SELECT Name, COUNT(*) FROM Rides",
       "Invalid use of aggregate function(s), the necessary GROUP BY clause is missing"},
      {"SELECT Name FROM Rides GROUP BY Name HAVING MAX(Fee) > 1",
       "Expression in HAVING clause not found in source columns"},
      {"SELECT DISTINCT Notes FROM Rides", "Invalid BLOB column 'Notes' specified in DISTINCT clause"},
  };
  for (const auto& [sql, message] : cases) EXPECT_EQ(MessageOfRun(sql), message) << sql;
}

}  // namespace
