/*
 * Runs whole statements and scripts against one small table and checks rows, error codes and the
 * tables that exist afterwards. Many tests use the fixture's one statement again, because the
 * second execution is where leftovers of the first would show. Others are about lifetime: when a
 * result table goes away, what a failed execution leaves on disk, and what happens if the session
 * or an index disappears first. A write hook makes writes fail on purpose, and it must be taken
 * out again before the test goes on.
 */
#include "db/sql/execution_testing.h"

namespace {

// The order by A is 2, 1, 3 and differs from the order by K, so a result shows which index it was
// read by.
class TLocalStatementTest : public TExecutionTest {
 protected:
  void SetUp() override {
    RunAll({"CREATE TABLE T (K INTEGER, A CHAR(10), PRIMARY KEY (K))", "CREATE INDEX ByA ON T (A)",
            "INSERT INTO T VALUES (1, 'b')", "INSERT INTO T VALUES (2, 'a')", "INSERT INTO T VALUES (3, 'c')"});
  }
};

TEST_F(TLocalStatementTest, RunsScriptsAgainFromTheirBeginning) {
  // The first statement adds 10, the second adds 101 and 102 for the keys 1 and 2, and the third
  // reads six rows. The parameter belongs to the first statement, though the last one is at hand
  // when the script ends.
  statement.Prepare(
      "INSERT INTO T (K) VALUES (?);\nINSERT INTO T (K) SELECT K + 100 FROM T WHERE K < 3;\n"
      "SELECT K FROM T;");
  EXPECT_EQ(RowsOf(*statement.Execute(TValues{Int(10)})), (TRows{"1", "2", "3", "10", "101", "102"}));
  EXPECT_EQ(statement.Kind, skSelect);
  EXPECT_EQ(statement.RowsAffected, 1 + 2 + 6);
  // The script starts over and meets its own key 10.
  EXPECT_EQ(CodeOf([&] { statement.Execute(TValues{Int(10)}); }), ENGINE_KEYVIOL);
  // Now 11 goes in, but the second statement fails at 101. The row already inserted stays, which
  // makes the count 6 + 1 = 7.
  EXPECT_EQ(CodeOf([&] { statement.Execute(TValues{Int(11)}); }), ENGINE_KEYVIOL);
  EXPECT_EQ(Query("SELECT COUNT(*) FROM T"), (TRows{"7"}));
}

TEST_F(TLocalStatementTest, CountsRowsOfTransactions) {
  const std::pair<const char*, int> cases[] = {
      {"UPDATE T SET A = 'x' WHERE K = 1; START TRANSACTION; UPDATE T SET A = 'y'; ROLLBACK", 1},
      {"UPDATE T SET A = 'x' WHERE K = 1; START TRANSACTION; UPDATE T SET A = 'y'; COMMIT", 4},
  };
  for (const auto& [sql, rows] : cases) EXPECT_EQ(Run(sql), rows) << sql;
}

TEST_F(TLocalStatementTest, RefusesMisplacedTransactionStatements) {
  const std::string name = " in progress for database '" + database->GetName() + "'";
  EXPECT_EQ(MessageOfRun("COMMIT"), "Transaction not" + name);
  EXPECT_EQ(MessageOfRun("ROLLBACK"), "Transaction not" + name);
  EXPECT_EQ(MessageOfRun("START TRANSACTION; START TRANSACTION"), "Transaction already" + name);
  EXPECT_TRUE(database->InTransaction());
  // The first START TRANSACTION of the script succeeded and outlived the failure of the second, so
  // the test has to end it.
  database->Rollback();
}

TEST_F(TLocalStatementTest, GivesLiveResultsWhereItCan) {
  statement.RequestLive = true;
  // A result can be live where the table's own cursor can deliver it. Ordering by A or by K is
  // served by an index; descending or caseless order has none here. DISTINCT, TOP, COUNT, UNION
  // and the subquery need a result of their own.
  const std::pair<const char*, bool> cases[] = {
      {"SELECT * FROM T", true},
      {"SELECT K, UPPER(A) AS Big FROM T WHERE NOT (K = 1 OR K = 2)", true},
      {"SELECT K, A FROM T ORDER BY A", true},
      {"SELECT K, A FROM T ORDER BY 1", true},
      {"SELECT K, A FROM T ORDER BY A DESC", false},
      {"SELECT K, A FROM T ORDER BY A NOCASE", false},
      {"SELECT K FROM T ORDER BY 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1", false},  // no index has 17 columns
      {"SELECT DISTINCT K FROM T", false},
      {"SELECT K FROM T TOP 1", false},
      {"SELECT COUNT(*) FROM T", false},
      {"SELECT K FROM T UNION SELECT K FROM T", false},
      {"SELECT K FROM T WHERE K IN (SELECT K FROM T)", false},
  };
  for (const auto& [sql, live] : cases) {
    // Preparing alone decides this, so nothing is executed.
    statement.Prepare(sql);
    EXPECT_EQ(statement.LiveResult, live) << sql;
  }
  EXPECT_EQ(Query("SELECT K, UPPER(A) AS Big FROM T WHERE NOT (K = 1 OR K = 2)"), (TRows{"3|C"}));
  EXPECT_EQ(Query("SELECT K, A FROM T ORDER BY A"), (TRows{"2|a", "1|b", "3|c"}));

  // It is the table, as far as WHERE lets it be seen.
  statement.Prepare("SELECT A, K FROM T WHERE K > ?");
  TLocalCursor* live = statement.Execute(TValues{Int(1)});
  TTestRow row(*live);
  row.Set("K", 9).Set("A", "z");
  // The record goes into T through the result's cursor. Its key 9 satisfies K > 1, so it appears
  // at once, and the next execution finds it in the table as well.
  live->AppendRecord(row.Data(), true);
  EXPECT_EQ(RowsOf(*live), (TRows{"a|2", "c|3", "z|9"}));
  EXPECT_EQ(Again({Int(3)}), (TRows{"z|9"}));
  EXPECT_EQ(live->GetFieldDesc(1).OriginName, "T.A");
  statement.SetMaxRowCount(1);  // the table itself has no such limit
  EXPECT_EQ(Again({Int(1)}), (TRows{"a|2", "c|3", "z|9"}));
}

TEST_F(TLocalStatementTest, ALiveResultStaysInOrderWhenARollbackTakesItsIndex) {
  RunAll({"CREATE TABLE R (K INTEGER, A INTEGER, PRIMARY KEY (K))", "INSERT INTO R VALUES (1, 9)",
          "INSERT INTO R VALUES (2, 8)", "START TRANSACTION", "CREATE INDEX ByA ON R (A)"});
  statement.RequestLive = true;
  EXPECT_EQ(Query("SELECT K, A FROM R WHERE K < ? ORDER BY A", {Int(9)}), (TRows{"2|8", "1|9"}));
  EXPECT_TRUE(statement.LiveResult);
  // The index ByA was created inside the transaction and goes with it, though the prepared query
  // reads by it. Execute notices the lost order and prepares the text again, so the rows still
  // come as 8, 9 and not by key.
  database->Rollback();
  EXPECT_EQ(Again({Int(9)}), (TRows{"2|8", "1|9"}));
  EXPECT_EQ(Again({Int(2)}), (TRows{"1|9"}));
}

TEST_F(TLocalStatementTest, KeepsResultsThatHaveAName) {
  EXPECT_EQ(Query("SELECT K, A INTO Archive FROM T WHERE K > 1"), (TRows{"2|a", "3|c"}));
  EXPECT_EQ(Query("SELECT * FROM Archive"), (TRows{"2|a", "3|c"}));
  EXPECT_EQ(CodeOf([&] { Run("SELECT K INTO Archive FROM T"); }), ENGINE_TABLEEXISTS);
  EXPECT_EQ(Query("SELECT K INTO MEMORY Kept FROM T WHERE K = 3"), (TRows{"3"}));
  EXPECT_EQ(Query("SELECT * FROM MEMORY Kept"), (TRows{"3"}));

  // One that failed leaves none in the way of the next try.
  const std::string wrong = "SELECT K INTO Again FROM T WHERE K = ? AND Nothing = 1 ENCRYPTED WITH 'oats'";
  EXPECT_EQ(CodeOf([&] { Query(wrong, {Int(3)}); }), ENGINE_SQLPARSE);
  EXPECT_FALSE(database->TableExists("Again", false));
  EXPECT_EQ(CodeOf([&] { Query("SELECT K INTO Again FROM T WHERE K = ?", {Text("x")}); }), ENGINE_SQLPARSE);
  // The refused text value cost the statement its result table. This run succeeds because Execute
  // prepares everything once more.
  EXPECT_EQ(Again({Int(3)}), (TRows{"3"}));
  EXPECT_EQ(CodeOf([&] { Again({Text("x")}); }), ENGINE_SQLPARSE);
  // A failure after a complete run is different: the table of the earlier success must survive it.
  EXPECT_TRUE(database->TableExists("Again", false));

  // Others go with the statement.
  statement.Prepare("SELECT K FROM T");
  Run("DROP TABLE MEMORY Kept");
  const std::string name = statement.Execute()->GetTableName();
  const auto memory = session.OpenDatabase("Memory");
  EXPECT_TRUE(memory->TableExists(name, true));
  // Preparing drops the old queries, and the unnamed result table goes with them. COMMIT itself is
  // not executed.
  statement.Prepare("COMMIT");
  EXPECT_FALSE(memory->TableExists(name, true));
}

TEST_F(TLocalStatementTest, TheTableOfIntoGoesWithAStatementThatNeverFilledIt) {
  const std::string sql = "SELECT K INTO Archive FROM T WHERE K = ?";
  // The temporary statement ends with this line, before any execution, and must take the table
  // prepared for it along.
  TLocalStatement(database).Prepare(sql);
  EXPECT_FALSE(database->TableExists("Archive", false));

  database->StartTransaction();
  EXPECT_EQ(CodeOf([&] { Query(sql, {Text("x")}); }), ENGINE_SQLPARSE);
  EXPECT_FALSE(database->TableExists("Archive", false));
  EXPECT_EQ(Again({Int(3)}), (TRows{"3"}));
  database->Commit(true, false);
  EXPECT_EQ(Query("SELECT * FROM Archive"), (TRows{"3"}));

  int code = -1;
  for (int refused = 0; code != 0; ++refused) {  // one write after the other, until all are done
    TLocalStatement full(database);
    full.Prepare("SELECT K INTO Full FROM T");
    // The hook refuses exactly one write per round by returning 0 and lets the later ones pass, so
    // that cleaning up can work. With refused at 2, two writes succeed and the third fails. The
    // copy in the lambda counts down, while the loop variable keeps its value.
    SetWriteHook([&, left = refused](int count) mutable { return left-- != 0 ? count : 0; });
    code = CodeOf([&] { full.Execute(); });
    SetWriteHook(nullptr);
    // The table may exist only if the whole statement succeeded. The loop ends when refused is
    // larger than the number of writes needed and no error comes.
    EXPECT_EQ(database->TableExists("Full", false), code == 0) << refused;
  }
}

TEST_F(TLocalStatementTest, AnotherTableOfTheNameStaysWhenAFailedIntoEnds) {
  auto failed = std::make_unique<TLocalStatement>(database);
  failed->Prepare("SELECT K INTO Archive FROM T");
  // With no write getting through, the failed statement cannot remove its table, so the name stays
  // taken until the DROP below.
  SetWriteHook([](int) { return 0; });  // nor can anything be deleted
  EXPECT_EQ(CodeOf([&] { failed->Execute(); }), ENGINE_WRITEERR);
  SetWriteHook(nullptr);
  RunAll({"DROP TABLE Archive", "CREATE TABLE Archive (K INTEGER)", "INSERT INTO Archive VALUES (7)"});
  // Ending the statement is its last chance to tidy up. By now the name belongs to a new table,
  // which must not be deleted in place of the old one.
  failed.reset();
  EXPECT_EQ(Query("SELECT * FROM Archive"), (TRows{"7"}));
}

TEST_F(TLocalStatementTest, NamesColumns) {
  statement.Prepare("SELECT K, AVG(K), COUNT(*), K + 1 FROM T GROUP BY K");
  const TLocalCursor& result = *statement.Execute();
  EXPECT_EQ(Captions(result), (TRows{"K", "Average Of K", "Count Of *", "Expression"}));
  EXPECT_EQ(result.GetFieldDesc(1).OriginName, "T.K");
  EXPECT_EQ(result.GetFieldDesc(2).OriginName, "");
  // Four columns are visible. The fifth field of the table holds what the average needs besides
  // and is not among the captions.
  EXPECT_EQ(result.GetTableFieldDesc(5).Name, "Sys__Avg__Count5");
}

// A column may have any name, also where the result is a table of its own: only tables that stay are strict.
TEST_F(TLocalStatementTest, AnAliasMayBeginWithADigit) {
  // The three forms take different ways: the first can be live, TOP 1 forces a result of its own,
  // and the last one groups.
  for (const char* sql : {"SELECT K AS \"1st\", A AS ' 2nd ', K * 2 \"100%\", A '2nd' FROM T WHERE K = 1",
                          "SELECT K \"1st\", A '2nd', K * 2 AS \"100%\", A AS [2nd] FROM T WHERE K = 1 TOP 1",
                          "SELECT K \"1st\", A '2nd', SUM(K * 2) AS \"100%\", A AS [2nd] FROM T GROUP BY \"1st\" "
                          "HAVING \"100%\" = 2 ORDER BY '2nd'"}) {
    for (const bool live : {false, true}) {
      statement.RequestLive = live;
      EXPECT_EQ(Query(sql), (TRows{"1|b|2|b"})) << sql;
      TLocalCursor& result = *statement.MasterQuery().ResultCursor;
      // Two columns ask for the name 2nd. The last one keeps it and the earlier one gets a number,
      // and the blanks around ' 2nd ' are gone.
      EXPECT_EQ(Captions(result), (TRows{"1st", "2nd_1", "100%", "2nd"})) << sql;
      if (statement.LiveResult) continue;
      // The filter has to find a column whose name begins with a digit. The text there is 'b', so
      // no row is left.
      result.ActivateFilter(&result.AddFilter("[2nd] = 'x'", {}));
      EXPECT_EQ(RowsOf(result), TRows()) << sql;
    }
  }
  EXPECT_EQ(CodeOf([&] { Run("SELECT K AS \"1st\" INTO Archive FROM T"); }), ENGINE_INVALIDFIELDNAME);
}

// Each execution may bring other types.
TEST_F(TLocalStatementTest, TakesParametersOfAnyFittingType) {
  RunAll({"CREATE TABLE D (Day DATE, F FLOAT)", "INSERT INTO D VALUES ('2004-05-08', 2)"});
  statement.Prepare("SELECT F FROM D WHERE Day = ? AND F = ?");
  EXPECT_EQ(Again({Text("2004-05-08"), Int(2)}), (TRows{"2"}));
  EXPECT_EQ(Again({NumberValue(eftDate, SQLTextToDate("2004-05-08")), FloatValue(2)}), (TRows{"2"}));
  // A comparison with NULL is not true, so this gives no rows instead of an error.
  EXPECT_EQ(Again({NullExpValue(eftDate), Int(2)}), TRows());
  EXPECT_NE(MessageOf([&] { Again({Int(3), Int(2)}); }), "no error");
  // After the refused number the first kind of value works again, so the failure has not stuck to
  // the statement.
  EXPECT_EQ(Again({Text("2004-05-08"), FloatValue(2)}), (TRows{"2"}));
}

TEST_F(TLocalStatementTest, MayOutliveItsSession) {
  auto other = std::make_unique<TDataSession>();
  TLocalStatement late(other->OpenDatabase("", folder.Path));
  late.Prepare("SELECT K FROM T");
  late.Execute();
  // The session goes first and the statement at the end of the test, still holding its share of
  // the database. Getting through that without a crash is what is tested.
  other.reset();
}

// A result does not keep the table's demands on values, and rolling back does not empty it.
TEST_F(TLocalStatementTest, ResultsAreTheirOwn) {
  RunAll({"CREATE TABLE R (N AUTOINC, A INTEGER NOT NULL MINIMUM 5, B INTEGER)", "INSERT INTO R (A) VALUES (6)"});
  // R has one row, N 1 and A 6. T.K = 11 matches nothing, so N and A are NULL although the table
  // demands at least 5. The second join matches B.N = 1 and gives 6 for the first row only.
  EXPECT_EQ(Query("SELECT R.N, R.A, B.A FROM T LEFT OUTER JOIN R ON T.K = R.A + 5 LEFT OUTER JOIN R B ON B.N = T.K"),
            (TRows{"NULL|NULL|6", "NULL|NULL|NULL", "NULL|NULL|NULL"}));
  database->StartTransaction();
  statement.Prepare("SELECT K FROM T");
  TLocalCursor* result = statement.Execute();
  database->Rollback();
  EXPECT_EQ(RowsOf(*result), (TRows{"1", "2", "3"}));
}

TEST_F(TLocalStatementTest, AFailedTextLeavesNothingBehind) {
  EXPECT_NE(MessageOf([&] { statement.Prepare("SELECT Nothing FROM T"); }), "no error");
  // The text is kept even though preparing it failed. Execute tries it again and must report an
  // error, not run an earlier statement.
  EXPECT_NE(MessageOf([&] { statement.Execute(); }), "no error");
  EXPECT_EQ(Query("SELECT K FROM T WHERE K = 1"), (TRows{"1"}));
  EXPECT_EQ(CodeOf([&] { Open("T", [](TLocalCursor& cursor) { cursor.SetExclusive(true); }); }), ENGINE_OSEACCES);
}

}  // namespace
