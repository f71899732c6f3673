/*
 * Tests the planning of joins on three small tables, each with a record that has no partner in
 * another one. Some tests compare the tree as ShowPlan writes it; others run the query and look at
 * its rows, its driving table or the records that its filters leave. The expected values follow
 * from the records in SetUp, so a change there affects nearly all of them.
 */
#include <gmock/gmock.h>

#include "db/sql/planning_testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TJoinPlanningTest : public TPlanningTest {
 protected:
  void SetUp() override {
    // The first number of each record is its Key, and the others follow the list of columns. The
    // results call records by table and key, such as A1. A3 has no record in B, B1 has none in C,
    // and C3 points to nothing in either table.
    CreateTable("A", {"X", "Y"}, {{1, 10, 5}, {2, 20, 5}, {3, 30, 6}});
    CreateTable("B", {"A", "Y", "Z"}, {{1, 1, 7, 5}, {2, 1, 8, 6}, {3, 2, 7, 0}}, {Index("ByA", {2})});
    CreateTable("C", {"B", "A"}, {{1, 2, 1}, {2, 3, 2}, {3, 9, 9}});
  }

  std::string PlanOf(const std::string& rest) { return ShowPlan(Plan("SELECT 1 FROM " + rest)); }
  static void SetParameter(const TLocalStatement& statement, int value) {
    statement.ParamTokens()[0]->SetValue({.Type = eftInt32, .Integer = value});
  }
};

TEST_F(TJoinPlanningTest, MakesATreeOfTheTables) {
  // A plan starts with the driving table and shows its joins in brackets: inner, left, or no word
  // for a mere link. After it, "where" holds conditions on one table at most, and "rows" those
  // that need several.
  struct {
    const char* Sql;
    const char* Plan;
  } const cases[] = {
      {"A, B WHERE A.Key = B.A", "A(inner B on (= A.Key B.A))"},
      {"A JOIN B ON A.Key = B.A AND B.Y = 7", "A(inner B on (= A.Key B.A)) where (= B.Y 7)"},
      {"A, B WHERE A.X = 1 OR B.Y = 2", "A(B) rows (OR (= A.X 1) (= B.Y 2))"},
      {"A, B WHERE NOT (A.Key = B.A)", "A(B) rows (NOT (= A.Key B.A))"},
      {"A, B WHERE NOT (A.X = 1 OR A.Y = 2)", "A(B) where (NOT (OR (= A.X 1) (= A.Y 2)))"},
      {"A RIGHT OUTER JOIN B ON A.Key = B.A", "B(left A on (= A.Key B.A))"},
      // A circle of conditions: one of them has no place in the tree.
      {"A, B, C WHERE A.Key = B.A AND B.Key = C.B AND A.Key = C.A",
       "A(inner B(inner C on (= B.Key C.B)) on (= A.Key B.A)) rows (= A.Key C.A)"},
      {"A, B, C WHERE B.Key = C.B AND A.Key = C.A", "A(inner C(inner B on (= B.Key C.B)) on (= A.Key C.A))"},
      // WHERE speaks of the rows of the outer join, and may not thin out the table before it.
      {"A LEFT JOIN B ON A.Key = B.A, C WHERE B.Key = C.B", "A(C, left B on (= A.Key B.A)) rows (= B.Key C.B)"},
      {"A LEFT JOIN B ON A.Key = B.A LEFT JOIN C ON B.Key = C.B",
       "A(left B(left C on (= B.Key C.B)) on (= A.Key B.A))"},
      // An inner join on an optional table leaves no rows without one.
      {"A LEFT JOIN B ON A.Key = B.A JOIN C ON B.Key = C.B", "A(inner B(inner C on (= B.Key C.B)) on (= A.Key B.A))"}};
  for (const auto& each : cases) EXPECT_EQ(PlanOf(each.Sql), each.Plan) << each.Sql;
}

TEST_F(TJoinPlanningTest, RefusesWhatJoinsNothing) {
  // In turn: two tables on one side of a comparison, a clause that compares its table with no
  // other, a clause that uses a table named only later, and a right join that would put the
  // updated table below another.
  struct {
    const char* Sql;
    const char* Message;
  } const cases[] = {
      {"SELECT 1 FROM A, B WHERE (A.X + B.Y) = B.Z",
       "The join condition cannot contain multiple table correlation names in either the left or right operand in "
       "WHERE or JOIN clause"},
      {"SELECT 1 FROM A JOIN B ON B.Y = 5", "Internal join error - JOIN clause expression for table \"B\" is invalid"},
      {"SELECT 1 FROM A JOIN B ON B.Key = C.B JOIN C ON C.A = A.Key",
       "Internal join error - table correlation name \"C\" in JOIN clause expression is invalid"},
      {"UPDATE A SET X = 1 FROM A RIGHT JOIN B ON A.Key = B.A",
       "Internal join error - table correlation name \"B\" cannot be the target of a RIGHT OUTER JOIN"}};
  for (const auto& each : cases) EXPECT_EQ(MessageOf([&] { Plan(each.Sql); }), each.Message) << each.Sql;
}

TEST_F(TJoinPlanningTest, FindsTheRows) {
  // Two cases with FALSE differ in where it ends up. Before RIGHT JOIN C ON B.Key = C.B it moves
  // into the join below C, so all records of C stay. Before RIGHT JOIN A D ON D.Key = C.A it
  // belongs to a tree that D does not reach, so it still holds for every row and none is left.
  struct {
    const char* Sql;
    std::vector<std::string> Rows;
  } const cases[] = {
      {"SELECT A.Name, B.Name FROM A, B WHERE A.Key = B.A", {"A1 B1", "A1 B2", "A2 B3"}},
      {"SELECT A.Name, B.Name FROM A LEFT JOIN B ON A.Key = B.A", {"A1 B1", "A1 B2", "A2 B3", "A3 NULL"}},
      {"SELECT A.Name, B.Name FROM A LEFT JOIN B ON A.Key = B.A AND B.Y = 8", {"A1 B2", "A2 NULL", "A3 NULL"}},
      {"SELECT A.Name, B.Name FROM A LEFT JOIN B ON A.Key = B.A WHERE B.Y = 8", {"A1 B2"}},
      {"SELECT A.Name, B.Key FROM A LEFT JOIN B ON A.Key = B.A WHERE B.Key IS NULL", {"A3 NULL"}},
      {"SELECT A.Name, C.Name FROM A RIGHT JOIN C ON A.Key = C.A", {"A1 C1", "A2 C2", "NULL C3"}},
      {"SELECT A.Name, B.Name, C.Name FROM A JOIN B ON A.Key = B.A AND A.Y = B.Z RIGHT JOIN C ON A.Key = C.A",
       {"A1 B1 C1", "NULL NULL C2", "NULL NULL C3"}},
      // A condition without columns chooses rows of the join that it stands behind, and of no other one.
      {"SELECT A.Name, C.Name FROM A LEFT JOIN B ON A.Key = B.A AND 1 = 0 RIGHT JOIN C ON B.Key = C.B",
       {"NULL C1", "NULL C2", "NULL C3"}},
      {"SELECT A.Name, C.Name FROM A JOIN B ON A.Key = B.A AND FALSE RIGHT JOIN C ON B.Key = C.B",
       {"NULL C1", "NULL C2", "NULL C3"}},
      {"SELECT D.Name FROM A JOIN B ON A.Key = B.A AND FALSE, C RIGHT JOIN A D ON D.Key = C.A", {}},
      {"SELECT C.Name FROM C D, A JOIN B ON A.Key = B.A AND FALSE RIGHT JOIN C ON B.Key = C.B WHERE D.Key = 1",
       {"C1", "C2", "C3"}},
      {"SELECT A.Name, B.Name, C.Name FROM A LEFT JOIN B ON A.Key = B.A LEFT JOIN C ON B.Key = C.B",
       {"A1 B1 NULL", "A1 B2 C1", "A2 B3 C2", "A3 NULL NULL"}},
      {"SELECT A.Name, B.Name, C.Name FROM A, B, C WHERE A.Key = B.A AND B.Key = C.B AND A.Key = C.A",
       {"A1 B2 C1", "A2 B3 C2"}},
      {"SELECT A.Name, C.Name FROM A, C WHERE A.Key > 2", {"A3 C1", "A3 C2", "A3 C3"}},
      {"SELECT A.Name FROM A WHERE NOT (A.X = 10 OR A.Y = 6)", {"A2"}},
      {"SELECT Name FROM A WHERE FALSE", {}},
      {"SELECT Name FROM A WHERE 25 < X", {"A3"}},
      // A name without a table is that of the first table in FROM which has it, however they are visited.
      {"SELECT Name FROM A RIGHT JOIN C ON A.Key = C.A WHERE Key = 2", {"A2"}}};
  for (const auto& each : cases) EXPECT_EQ(RowsOf(each.Sql), each.Rows) << each.Sql;
}

// By the rules for NULL that hold everywhere here.
TEST_F(TJoinPlanningTest, JoinsNullWithNull) {
  // N1 and B3 are the records with 0 for Z, and they have to find each other; N2 meets B2 by the
  // value 6.
  CreateTable("N", {"Z"}, {{1, 0}, {2, 6}});
  EXPECT_THAT(RowsOf("SELECT B.Name, N.Name FROM B, N WHERE B.Z = N.Z"), ElementsAre("B2 N2", "B3 N1"));
}

TEST_F(TJoinPlanningTest, TheSmallerTableDrives) {
  const auto driver = [&](const std::string& sql) {
    TDataQuery& query = Plan("SELECT A.Name, B.Name FROM " + sql);
    // The rows are read before the driver is asked for, so that the choice by record counts has
    // been made.
    const std::vector<std::string> rows = Rows(query);
    return query.FirstSourceTable().CorrelationName + " " + std::to_string(rows.size());
  };
  EXPECT_EQ(driver("A, B WHERE A.Key = B.A"), "A 3");  // as many records
  // The condition leaves 1 record in B against 3 in A, so B takes over; NOJOINOPTIMIZE in the next
  // case prevents just that.
  EXPECT_EQ(driver("A, B WHERE A.Key = B.A AND B.A = 2"), "B 1");
  EXPECT_EQ(driver("A, B WHERE A.Key = B.A AND B.A = 2 NOJOINOPTIMIZE"), "A 1");
  // B is optional here, so it cannot drive however few records it has.
  EXPECT_EQ(driver("A LEFT JOIN B ON A.Key = B.A WHERE B.A = 2"), "A 1");
}

TEST_F(TJoinPlanningTest, ConditionsWithAnIndexBecomeFilters) {
  // Gives the record count of each table in the order of visits, then the condition that is still
  // to be tested, or "-" if the filters have taken all of it.
  const auto remaining = [&](const std::string& sql) {
    TDataQuery& query = Plan("SELECT 1 FROM " + sql);
    Start(query);
    std::string counts;
    for (const auto& table : query.SourceTables) counts += std::to_string(table->Cursor->GetRecordCount()) + " ";
    return counts + (query.JoinCondition ? Show(*query.JoinCondition) : "-");
  };
  EXPECT_EQ(remaining("B WHERE A = 1"), "2 -");
  EXPECT_EQ(remaining("B WHERE Y = 7"), "3 (= B.Y 7)");
  // Beside the condition on A, the one on Y becomes a filter as well: only B1 has both values.
  EXPECT_EQ(remaining("B WHERE A = 1 AND Y = 7"), "1 -");
  EXPECT_EQ(remaining("A, B WHERE A.Key = B.A AND A.X = 10 AND B.Y = 7"), "1 3 (= B.Y 7)");
  // A filter on B would make A2 look like a record without a partner and give it a row with NULL.
  // The condition therefore stays and all 3 records of B remain.
  EXPECT_EQ(remaining("A LEFT JOIN B ON A.Key = B.A WHERE B.A = 1"), "3 3 (= B.A 1)");
}

TEST_F(TJoinPlanningTest, EachRunHasItsOwnParameters) {
  TDataQuery& query = Plan("SELECT A.Name, B.Name FROM A, B WHERE A.Key = B.A AND B.Key = ?");
  // The query is planned once and run with each value. A filter left over from the run before
  // would find no record for the next value.
  for (const auto& [value, row] : {std::pair(1, "A1 B1"), std::pair(3, "A2 B3"), std::pair(2, "A1 B2")}) {
    SetParameter(statement, value);
    EXPECT_THAT(Rows(query), ElementsAre(row));
  }
  SetParameter(statement, 4);
  EXPECT_THAT(Rows(query), IsEmpty());
}

TEST_F(TJoinPlanningTest, UnknownTablesInWhereShowAtExecution) {
  // Planned outside MessageOf, because planning has to accept the unknown table; the error comes
  // from Start.
  TDataQuery& query = Plan("SELECT 1 FROM A WHERE Z.X = 1");
  EXPECT_EQ(MessageOf([&] { Start(query); }),
            "Table correlation name 'Z' referenced in WHERE clause is not defined in the FROM clause");
  EXPECT_EQ(MessageOf([&] { Start(Plan("SELECT 1 FROM A WHERE X + 1")); }),
            "WHERE or JOIN clause must be a boolean expression");
}

TEST_F(TJoinPlanningTest, AnUpdateOrDeleteWalksThroughItsTarget) {
  // B3 leads to C2 and from there to A2. The condition leaves a single record in B, yet A must go
  // on driving, since its records are the ones to delete.
  TDataQuery& query = Plan("DELETE FROM A, B, C WHERE B.Key = C.B AND C.A = A.Key AND B.Key = 3");
  Start(query);
  EXPECT_EQ(query.FirstSourceTable().CorrelationName, "A");

  // After its record was deleted the walk goes on with the next one.
  TSourceTable& target = query.FirstSourceTable();
  ASSERT_TRUE(query.FirstJoinedRow());
  EXPECT_EQ(target.Cursor->GetPhysicalRecordNumber(), 2);
  target.Cursor->DeleteRecord(target.RecordBuffer.data(), false);
  // Only A3 comes after A2, and no record in C points to it.
  EXPECT_FALSE(query.ContinueJoinedRow());
}

}  // namespace
