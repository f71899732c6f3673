/*
 * Checks parameterised SELECTs with CRLF line ends against two small tables, which SetUp fills
 * anew before each test. Where builds the condition that both tests share, with its placeholders
 * in a fixed order, so bound values must come as show, year, user. Again runs the last statement
 * with other values, which shows that a prepared query does not keep results of the earlier ones.
 */
#include "db/sql/execution_testing.h"

// What the record book asks of SQL: the sums of one show and year.

namespace {

class TYearlyQueriesTest : public TExecutionTest {
 protected:
  void SetUp() override {
    RunAll(
        {"CREATE TABLE Results (UserNum INTEGER, Date DATE, ShowNum INTEGER, ClassNum INTEGER, Place SMALLINT, "
         "PointSystemNum INTEGER, ClassPoints FLOAT, PrizeMoney MONEY, ClassFee MONEY, "
         "PRIMARY KEY (UserNum, Date, ClassNum))",
         "CREATE INDEX ByShow ON Results (ShowNum)",
         "CREATE TABLE UserCosts (UserNum INTEGER, Date DATE, ShowNum INTEGER, CostNum INTEGER, Cost MONEY)"});
    // Rows for show 8, year 2005 and user 2 are there to be filtered out, and the NULL and 0
    // amounts to fail the test for more than 0.
    constexpr const char* results[] = {
        "1, '2004-05-08', 7, 3, 1, 2, 8, 20.50, 12", "1, '2004-05-08', 7, 1, 4, 2, 3, NULL, 10",
        "1, '2004-05-09', 7, 1, 2, 2, 5, 0, 10",     "1, '2004-05-09', 7, 2, 9, 1, 0, NULL, NULL",
        "1, '2005-05-07', 7, 1, 1, 2, 8, 25, 11",    "1, '2004-06-01', 8, 1, 1, 2, 8, 99, 50",
        "2, '2004-05-08', 7, 1, 3, 2, 4, 15, 10"};
    for (const char* values : results) Run("INSERT INTO Results VALUES (" + std::string(values) + ")");
    constexpr const char* costs[] = {"1, '2004-05-08', 7, 4, 30.25", "1, '2004-05-08', 7, 2, 15",
                                     "1, '2004-05-09', 7, 2, 0", "1, '2005-05-07', 7, 2, 40",
                                     "2, '2004-05-08', 7, 2, 5"};
    for (const char* values : costs) Run("INSERT INTO UserCosts VALUES (" + std::string(values) + ")");
  }
};

// A NULL in the column drops the row just as 0 does, because a comparison with NULL is not true.
std::string Where(const std::string& column) {
  return "Where (ShowNum = ?) and\r\n          (" + column +
         " > 0)  and\r\n          (EXTRACT(YEAR FROM Date) = ?) and (UserNum = ?)\r\n";
}

TEST_F(TYearlyQueriesTest, ListPointsAndMoneyOfOneShowAndYear) {
  const auto select = [](const std::string& column) {
    return "Select Date, ShowNum, ClassNum, Place, " + column + " from Results\r\n" + Where(column) +
           "Order By ClassNum, Date\r\n";
  };
  EXPECT_EQ(Query(select("ClassPoints"), {Int(7), Int(2004), Int(1)}),
            (TRows{"2004-05-08|7|1|4|3", "2004-05-09|7|1|2|5", "2004-05-08|7|3|1|8"}));
  EXPECT_EQ(Again({Int(7), Int(2005), Int(1)}), (TRows{"2005-05-07|7|1|1|8"}));
  EXPECT_EQ(Again({Int(7), Int(2004), Int(2)}), (TRows{"2004-05-08|7|1|3|4"}));
  EXPECT_EQ(Again({Int(9), Int(2004), Int(1)}), TRows());
  // Of the four prizes in 2004 two are NULL and one is 0, so one row is left.
  EXPECT_EQ(Query(select("PrizeMoney"), {Int(7), Int(2004), Int(1)}), (TRows{"2004-05-08|7|3|1|20.5"}));
  EXPECT_FALSE(statement.LiveResult);
}

TEST_F(TYearlyQueriesTest, AddTheClassFeesToTheCosts) {
  // Each half of the union has its own three placeholders, so the values are bound twice. Grouping
  // by the constant CostNum puts all class fees into one row: 12 + 10 + 10 = 32.
  const std::string sql = "Select Date, ShowNum, CostNum, Cost\r\nFROM UserCosts\r\n" + Where("Cost") +
                          "UNION ALL\r\nSelect Date, ShowNum, Cast (1 as Integer) as CostNum, Sum(ClassFee)\r\n"
                          "FROM Results\r\n" +
                          Where("ClassFee") + "Group By CostNum\r\nOrder By CostNum, Date\r\n";
  const auto of = [](int show, int year) {
    return TValues{Int(show), Int(year), Int(1), Int(show), Int(year), Int(1)};
  };
  EXPECT_EQ(Query(sql, of(7, 2004)), (TRows{"2004-05-08|7|1|32", "2004-05-08|7|2|15", "2004-05-08|7|4|30.25"}));
  EXPECT_EQ(statement.RowsAffected, 3);
  EXPECT_EQ(Again(of(8, 2004)), (TRows{"2004-06-01|8|1|50"}));
  // With no fee to add up, the grouped half gives no row at all, not one with a NULL sum.
  EXPECT_EQ(Again(of(8, 2005)), TRows());
}

}  // namespace
