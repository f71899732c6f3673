/*
 * Runs INSERT, UPDATE and DELETE statements on small tables and compares the number of rows
 * affected, the rows left behind and the errors raised. The fixture fills T and U before each
 * test, and within a test every statement works on what the ones before it have left, so their
 * order matters. Besides plain changes, the tests cover rounding, failures halfway, transactions
 * of the caller and a table of some thousand rows.
 */
#include "db/sql/execution_testing.h"

namespace {

class TRowChangesTest : public TExecutionTest {
 protected:
  // T has two rows with A = 10 and one with A NULL, and an index on A. U has no key and holds K =
  // 1 twice, so that a join can reach one row of T twice.
  void SetUp() override {
    RunAll({"CREATE TABLE T (K INTEGER, A INTEGER, B INTEGER, S CHAR(10), D DATE, M MEMO, PRIMARY KEY (K))",
            "CREATE INDEX ByA ON T (A)", "CREATE TABLE U (K INTEGER, A INTEGER)"});
    for (const char* values : {"1, 10, 100, 'one', '2004-05-01', 'text'", "2, 20, 200, 'two', NULL, NULL",
                               "3, 10, 300, NULL, NULL, 'more'", "4, NULL, 400, 'four', NULL, NULL"})
      Run("INSERT INTO T VALUES (" + std::string(values) + ")");
    RunAll({"INSERT INTO U VALUES (1, 5)", "INSERT INTO U VALUES (1, 6)", "INSERT INTO U VALUES (3, 7)"});
  }
  TRows T(const char* columns = "K, A, B") { return Query("SELECT " + std::string(columns) + " FROM T"); }
};

TEST_F(TRowChangesTest, Inserts) {
  EXPECT_EQ(Run("INSERT INTO T (K, S, D) VALUES (?, ?, '2005-12-31')", {Int(9), Text("it's")}), 1);
  EXPECT_EQ(Query("SELECT * FROM T WHERE K = 9"), (TRows{"9|NULL|NULL|it's|2005-12-31|NULL"}));
  EXPECT_EQ(Run("INSERT INTO T (K, S, D) VALUES (?, ?, ?)", {Text("8"), Int(7), Text("2005-12-30")}), 1);
  EXPECT_EQ(Query("SELECT * FROM T WHERE K = 8"), (TRows{"8|NULL|NULL|7|2005-12-30|NULL"}));
  EXPECT_EQ(Run("INSERT INTO T (K, A, M) SELECT K + 10, B, M FROM T WHERE A = 10"), 2);
  EXPECT_EQ(Query("SELECT K, A, M FROM T WHERE K > 10"), (TRows{"11|100|text", "13|300|more"}));
  // The replaced text has 15 characters, more than the 10 of S, and must reach the memo uncut.
  Run("INSERT INTO T (K, M) SELECT K + 20, REPLACE('two' WITH 'twenty and more' IN S) FROM T WHERE K = 2");
  EXPECT_EQ(Query("SELECT M FROM T WHERE K = 22"), (TRows{"twenty and more"}));
  EXPECT_EQ(Run("INSERT INTO U SELECT K, A FROM U"), 3);  // and does not find its own rows
  // U holds each of its three rows twice by now, and every row of T gives (1, 1); without
  // duplicates 3 + 1 rows are left.
  EXPECT_EQ(Run("INSERT INTO U SELECT K, A FROM U UNION SELECT 1, 1 FROM T"), 4);
}

TEST_F(TRowChangesTest, Updates) {
  // Not a swap: B is set from the A just written, so row 1 ends with 100 in both.
  EXPECT_EQ(Run("UPDATE T SET A = B, B = A WHERE A = 10"), 2);
  EXPECT_EQ(T(), (TRows{"1|100|100", "2|20|200", "3|300|300", "4|NULL|400"}));
  EXPECT_EQ(Run("UPDATE T SET A = A + 1000"), 4);  // no row twice, though its place in the index has changed
  EXPECT_EQ(T(), (TRows{"1|1100|100", "2|1020|200", "3|1300|300", "4|NULL|400"}));
  EXPECT_EQ(Run("UPDATE T SET M = NULL, S = 'x' WHERE K = 1; UPDATE T SET M = 'new' WHERE K = 2"), 2);
  EXPECT_EQ(T("S, M"), (TRows{"x|NULL", "two|new", "NULL|more", "four|NULL"}));
  // Row 1 of T meets U twice, with 5 and then 6. The last value stays and the row counts once,
  // which makes 2 together with row 3.
  EXPECT_EQ(Run("UPDATE T SET B = U.A FROM T, U WHERE T.K = U.K"), 2);
  EXPECT_EQ(T("K, B"), (TRows{"1|6", "2|200", "3|7", "4|400"}));
  EXPECT_EQ(Run("UPDATE T SET A = 0 WHERE A = ? OR K IN (SELECT K FROM T WHERE A = 1020)", {Int(1100)}), 2);
  EXPECT_EQ(T("A"), (TRows{"0", "0", "1300", "NULL"}));
}

// Once, and to the decimals of where they go.
TEST_F(TRowChangesTest, RoundsAmounts) {
  RunAll({"CREATE TABLE Bill (K INTEGER, Q NUMERIC(10,3), P NUMERIC(10,2), R NUMERIC(10,2), F FLOAT)",
          "INSERT INTO Bill VALUES (1, 7.005, 8.90, 0, 1.077)", "INSERT INTO Bill VALUES (2, 1.005, 4.97, 0, 2)",
          "INSERT INTO Bill VALUES (3, -1.005, 4.97, 0, 2)"});
  // 7.005 * 8.90 is 62.3445. Rounded to three decimals on the way it would be 62.345 and then
  // 62.35, so 62.34 shows that it is rounded once.
  EXPECT_EQ(Query("SELECT Q * P, P * 2, ROUND(Q * P TO 2), CAST(Q * P AS NUMERIC(10,2)), P / 3 * 3 FROM Bill"),
            (TRows{"62.3445|17.8|62.34|62.34|8.9", "4.9948|9.94|4.99|4.99|4.97", "-4.9948|9.94|-4.99|-4.99|4.97"}));
  EXPECT_EQ(Query("SELECT SUM(Q * P), AVG(Q * P), AVG(P), SUM(P) FROM Bill"), (TRows{"62.3445|20.7815|6.28|18.84"}));
  EXPECT_EQ(Query("SELECT K FROM Bill WHERE CAST(Q * P AS NUMERIC(10,2)) = 62.34 AND Q * P = 62.3445"), (TRows{"1"}));

  for (const char* set : {"R = Q * P", "R = Q * P + 0", "R = ROUND(Q * P TO 2)"}) {
    Run("UPDATE Bill SET " + std::string(set));
    EXPECT_EQ(Query("SELECT R FROM Bill"), (TRows{"62.34", "4.99", "-4.99"})) << set;
  }
  RunAll({"UPDATE Bill SET R = Q", "INSERT INTO Bill (K, R) SELECT K + 10, Q * P FROM Bill",
          "SELECT K, Q * P AS V INTO Sums FROM Bill WHERE K = 1"});
  // Halves go away from zero: 7.005 becomes 7.01 and -1.005 becomes -1.01.
  EXPECT_EQ(Query("SELECT R FROM Bill"), (TRows{"7.01", "1.01", "-1.01", "62.34", "4.99", "-4.99"}));
  EXPECT_EQ(Query("SELECT V FROM Sums"), (TRows{"62.3445"}));
}

TEST_F(TRowChangesTest, Deletes) {
  EXPECT_EQ(Run("DELETE FROM T WHERE FALSE"), 0);
  EXPECT_EQ(Run("DELETE FROM T WHERE A = 10"), 2);  // one behind the other in the index
  EXPECT_EQ(T("K"), (TRows{"2", "4"}));
  // Only the first table loses rows, the two of U with K = 1. Each meets both rows left in T but
  // is deleted and counted once.
  EXPECT_EQ(Run("DELETE FROM U, T WHERE U.K = 1 OR T.K = 9"), 2);
  EXPECT_EQ(Run("DELETE FROM U"), 1);
  EXPECT_EQ(Run("DELETE FROM T"), 2);
  EXPECT_EQ(T(), TRows());
}

TEST_F(TRowChangesTest, RefusesValuesThatDoNotFit) {
  // The texts ending in "statement" are those of WriteTargetValues, which names the value it
  // stopped at: row 1 has 'one' in S. 5000000000 is a number, but too large for a 32-bit INTEGER.
  const std::pair<const char*, const char*> cases[] = {
      {"INSERT INTO T (K) VALUES ('x')", "Type mismatch between column 'K' and constant 'x' in update values"},
      {"INSERT INTO T (K, D) VALUES (7, '2005-13-45')",
       "Date, time, or timestamp expression expected, instead found '2005-13-45' in update values"},
      {"UPDATE T SET A = S", "Type mismatch between column A and constant value one in UPDATE statement"},
      {"INSERT INTO T (K, A) SELECT K + 50, S FROM T",
       "Type mismatch between column A and constant value one in INSERT statement"},
      {"UPDATE T SET A = 5000000000",
       "Type mismatch between column A and constant value 5000000000 in UPDATE statement"},
      {"INSERT INTO T VALUES (1, 2)", "The number of values must match the number of table columns"},
  };
  for (const auto& [sql, message] : cases) EXPECT_EQ(MessageOfRun(sql), message) << sql;
  EXPECT_EQ(T("K").size(), 4u);
}

// All of it or nothing, and nobody is left with a lock.
TEST_F(TRowChangesTest, FailedStatementsChangeNothing) {
  EXPECT_EQ(CodeOf([&] { Run("UPDATE T SET K = 3 WHERE K > 1"); }), ENGINE_KEYVIOL);
  EXPECT_EQ(CodeOf([&] { Run("INSERT INTO T (K) SELECT K + 3 FROM T"); }), ENGINE_KEYVIOL);
  EXPECT_EQ(T(), (TRows{"1|10|100", "2|20|200", "3|10|300", "4|NULL|400"}));
  EXPECT_FALSE(database->InTransaction());
  EXPECT_EQ(Run("UPDATE T SET B = 1"), 4);

  // What an interval has committed stays.
  EXPECT_EQ(CodeOf([&] { Run("INSERT INTO T (K) SELECT 9 - K * 2 FROM T COMMIT INTERVAL 1"); }), ENGINE_KEYVIOL);
  // The new keys come as 7, 5 and 3. The third exists already, and the first two were committed
  // one by one.
  EXPECT_EQ(T("K"), (TRows{"1", "2", "3", "4", "7", "5"}));
}

TEST_F(TRowChangesTest, LeavesTheCallersTransactionAlone) {
  EXPECT_EQ(Run("START TRANSACTION; DELETE FROM T; ROLLBACK"), 0);
  EXPECT_EQ(T("K").size(), 4u);
  // The commit after the third row is final, so the ROLLBACK takes back only the fourth, whose A
  // is NULL again.
  EXPECT_EQ(Run("START TRANSACTION; UPDATE T SET A = 1 COMMIT INTERVAL 3; ROLLBACK"), 0);
  EXPECT_EQ(T("A"), (TRows{"1", "1", "1", "NULL"}));
  // An interval of 0 is raised to 1, which commits after each row.
  EXPECT_EQ(Run("UPDATE T SET A = 2 COMMIT INTERVAL 0"), 4);
}

TEST_F(TRowChangesTest, CommitsManyRowsNowAndThen) {
  const auto table = Open("U");
  for (int i = 0; i < 5000; ++i) {
    TTestRow row(*table);
    row.Set("K", i);
    table->AppendRecord(row.Data(), false);
  }
  EXPECT_EQ(Run("UPDATE U SET A = K + 1 WHERE A = NULL"), 5000);
  // The new values 1 to 5000 add up to 12502500, and the three rows of SetUp bring 5 + 6 + 7 = 18
  // more.
  EXPECT_EQ(Query("SELECT COUNT(*), SUM(A) FROM U WHERE A > 0"), (TRows{"5003|12502518"}));
  EXPECT_EQ(Run("DELETE FROM U WHERE K <> 7"), 5002);
  EXPECT_EQ(Query("SELECT * FROM U"), (TRows{"7|8"}));
}

}  // namespace
