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
    for (const char* result : {"1, 1, 5", "1, 2, 3", "2, 1, 7", "2, 1, 1", "2, 9, 2"})
      Run("INSERT INTO Results (Horse, Show, Points) VALUES (" + std::string(result) + ")");
  }
};

TEST_F(TJoinedStatementsTest, GroupsJoinedRows) {
  const std::string sums = "SELECT h.Name, SUM(r.Points) AS Total, COUNT(r.Points) FROM Horses h ";
  EXPECT_THAT(Query(sums + "LEFT JOIN Results r ON r.Horse = h.Num GROUP BY h.Name ORDER BY Total DESC"),
              ElementsAre("Moon|10|3", "Star|8|2", "Sun|NULL|0"));
  EXPECT_THAT(Query(sums + "JOIN Results r ON r.Horse = h.Num JOIN Shows s ON r.Show = s.Num WHERE s.Town = ? "
                           "GROUP BY h.Name HAVING SUM(r.Points) > 5",
                    {Text("Bern")}),
              ElementsAre("Moon|8|2"));
  EXPECT_THAT(Again({Text("Thun")}), IsEmpty());
  EXPECT_THAT(Query("SELECT DISTINCT Town FROM Shows, Results WHERE Show = Shows.Num AND Horse IN "
                    "(SELECT Num FROM Horses WHERE Name LIKE 'S%') ORDER BY Town"),
              ElementsAre("Bern", "Thun"));
  EXPECT_THAT(Query("SELECT Town, Points FROM Shows RIGHT JOIN Results ON Shows.Num = Show WHERE Points < 4 "
                    "ORDER BY Points"),
              ElementsAre("Bern|1", "NULL|2", "Thun|3"));
}

TEST_F(TJoinedStatementsTest, ChangesRowsThatHaveAMatch) {
  // Moon has three results and counts once.
  EXPECT_EQ(Run("UPDATE Horses SET Name = UPPER(Name) FROM Horses, Results WHERE Results.Horse = Horses.Num"), 2);
  EXPECT_THAT(Query("SELECT Num, Name FROM Horses ORDER BY Num"), ElementsAre("1|STAR", "2|MOON", "3|Sun"));
  EXPECT_EQ(Run("DELETE FROM Results r LEFT JOIN Shows s ON r.Show = s.Num WHERE s.Num IS NULL"), 1);
  EXPECT_EQ(Run("DELETE FROM Results r, Shows s WHERE r.Show = s.Num AND s.Town = 'Bern'"), 3);
  EXPECT_THAT(Query("SELECT Horse, Show FROM Results"), ElementsAre("1|2"));
}

}  // namespace
