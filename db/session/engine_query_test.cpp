/*
 * Tests queries against a small Horses table that the fixture fills anew: how values are compared
 * and sent as parameters, which results can be edited, how long a statement stays prepared, and
 * how a query follows its text, its master and a stored description. Most tests build a query with
 * Query, open it and compare the Number column of the result with a list. Statements that change
 * data go through Run, which swallows the one error that opening them is expected to raise.
 */
#include "db/session/engine_query.h"

#include "db/session/session_testing.h"
#include "platform/core/description.h"
#include "platform/data/data_source.h"

namespace {

// Starts with three horses numbered 1 to 3: Apollo, Bella and Cora. Their Born dates are days
// 40001 to 40003 and their fees 1.50, 3.00 and 4.50; the expected lists in the tests follow from
// these values.
class TEngineQueryTest : public TAnySessionTest {
 protected:
  TEngineQueryTest() {
    const auto horses = Open();
    int number = 0;
    for (const char* name : {"Apollo", "Bella", "Cora"}) {
      // The last argument is a text of 300 equal letters, the first letter of the name.
      Append(*horses, ++number, name, std::string(300, *name));
      horses->Edit();
      horses->FieldByName("Born").SetValue(TVariant::OfDate(40000 + number));
      horses->FieldByName("Fee").SetValue(TCurrency(number * 1.5));
      horses->Post();
    }
  }

  static TOwned<TEngineQuery> Query(const std::string& sql) {
    TOwned<TEngineQuery> query(new TEngineQuery(nullptr));
    query->SetDatabaseName("Data");
    query->SetSQL(sql);
    return query;
  }
  // A statement without a result is run by opening it, which then has nothing to open.
  static void Run(const std::string& sql) {
    try {
      Query(sql)->Open();
    } catch (const EDatabaseError& error) {
      // This message means that the statement has run and gave no cursor. Any other error is a
      // real failure and goes on to the test.
      if (error.Message() != "Error creating table handle.") throw;
    }
  }
};
IN_EVERY_WAY(TEngineQueryTest);

TEST_P(TEngineQueryTest, APreparedQueryForgetsTheFiltersOfEarlierOpenings) {
  const auto query = Query("SELECT Number FROM Horses");
  query->Prepare();
  query->SetFiltered(true);
  for (int i = 0; i < 70; ++i) {
    // The filter goes through 1, 2, 3 and begins again, so a filter left over from an earlier
    // opening would leave the result empty.
    query->SetFilter("Number = " + std::to_string(1 + i % 3));
    query->Open();
    ASSERT_EQ(Numbers(*query), std::vector{1 + i % 3});
    // Preparing needs a closed query, even if it is prepared already.
    EXPECT_THROW(query->Prepare(), EDatabaseError);
    query->Close();
    ASSERT_TRUE(query->Prepared());
  }
}

TEST_P(TEngineQueryTest, NumbersCompareByTheirValues) {
  // The values are chosen to collide when they are cut: 65541 is 65536 + 5, so its low 16 bits
  // equal the Small value of the other row, and 2.9 cut to a whole number is 2.
  Run("CREATE TABLE N (Number INTEGER, Small SMALLINT, F FLOAT, Nothing INTEGER); CREATE INDEX S ON N (Small);"
      "CREATE INDEX E ON N (Nothing); INSERT INTO N VALUES (2, 5, 2.9, NULL); INSERT INTO N VALUES (65541, 7, 3, 1)");
  // 4294967298 is 2 to the power of 32 plus 2 and would look like 2 in 32 bits; 40000 has no room
  // in a SMALLINT, yet every Small value is below it. BETWEEN 5.5 AND 40000 must leave out 5 and
  // keep 7. The last two cases expect a null to satisfy >= against another null, while null and 1
  // do not satisfy it in either order.
  const std::pair<const char*, std::vector<int>> cases[] = {
      {"N WHERE Number = 2.9", {}},
      {"N WHERE Number = 2.0", {2}},
      {"N WHERE Number < 2.9", {2}},
      {"N WHERE Number IN (2.9, 4294967298)", {}},
      {"N WHERE Small < 40000", {2, 65541}},
      {"N WHERE Small BETWEEN 5.5 AND 40000", {65541}},
      {"N, Horses WHERE Horses.Number = N.F", {65541}},
      {"N, N Other WHERE N.Number = Other.Small", {}},
      {"N, N Other WHERE N.Nothing >= Other.Nothing AND N.Number = 2", {2}},
      {"N WHERE Nothing >= CAST(NULL AS INTEGER)", {2}}};
  for (const auto& [from, numbers] : cases) {
    const auto query = Query(std::string("SELECT N.Number FROM ") + from + " ORDER BY 1");
    query->Open();
    EXPECT_EQ(Numbers(*query), numbers) << from;
  }
}

TEST_P(TEngineQueryTest, NoStatementDropsRowsUnasked) {
  try {
    // The three existing rows would have no value for the new required column, so the statement
    // has to fail as a whole.
    Run("ALTER TABLE Horses ADD Owner INTEGER NOT NULL");
    ADD_FAILURE() << "altered";
  } catch (const EEngineError& error) {
    EXPECT_EQ(error.ErrorCode, ENGINE_REQDERR);
    EXPECT_EQ(error.TableName + "." + error.FieldName, "Horses.Owner");  // not the name of the copy under way
  }
  // The horse with number 1 breaks the new minimum of 2. The checks below then find all three rows
  // and no new column.
  EXPECT_EQ(CodeOf([] { Run("ALTER TABLE Horses REDEFINE Number Number INTEGER MIN 2"); }), ENGINE_MINVALERR);
  EXPECT_EQ(Numbers(*Open()), (std::vector{1, 2, 3}));
  EXPECT_EQ(Open()->FindField("Owner"), nullptr);
}

TEST_P(TEngineQueryTest, TheCountsOfAveragesStayHidden) {
  Run("SELECT Name, AVG(Fee) AS Fee, AVG(Born) AS Born INTO Means FROM Horses GROUP BY Name");
  // Three values fit only if the table shows three columns; a visible helper column for the
  // averages would make this insert fail. The row also raises the count from three groups to four.
  Run("INSERT INTO Means VALUES ('Dusty', 2.5, NULL)");
  const auto all = Query("SELECT * FROM Means");
  all->Open();
  EXPECT_EQ(all->FieldCount(), 3);
  EXPECT_EQ(all->RecordCount(), 4);
  const auto table = NewTable("Means");
  table->Open();
  EXPECT_EQ(table->FieldCount(), 3);
}

TEST_P(TEngineQueryTest, ProgressEndsAtAHundredAndAUnionCountsAllItsParts) {
  // The second statement returns no rows at all, and its progress must still end at 100.
  for (const char* sql : {"SELECT COUNT(*) FROM Horses", "SELECT Name FROM Horses TOP 0"}) {
    const auto query = Query(sql);
    int last = 0;
    query->OnQueryProgress = [&](TObject*, int percent, bool&) { last = percent; };
    query->Open();
    EXPECT_EQ(last, 100) << sql;
  }
  // The parts give 1, 2, 3 and 2, 3. The union drops the duplicates and holds 3 records, while
  // RowsAffected counts 3 + 2 = 5.
  const auto both = Query("SELECT Number FROM Horses UNION SELECT Number FROM Horses WHERE Number > 1");
  both->Open();
  EXPECT_EQ(both->RecordCount(), 3);
  EXPECT_EQ(both->RowsAffected(), 5);
}

TEST_F(TSessionTest, AProgramMayEndWithItsDatasetsOpen) {
  // std::exit does not unwind this function, so the table, in the middle of an insert, and the
  // open query are still alive when the static session list is destroyed. EXPECT_EXIT runs this in
  // a process of its own.
  const auto leave_open = [&] {
    const auto table = Open();
    Append(*table, 1, "Apollo");
    table->Append();
    table->FieldByName("Number").SetAsInteger(4);
    const TOwned<TEngineQuery> query(new TEngineQuery(nullptr));
    query->SetDatabaseName("Data");
    query->SetSQL("SELECT Name FROM Horses ORDER BY Name DESC");
    query->Open();
    std::exit(0);
  };
  EXPECT_EXIT(leave_open(), testing::ExitedWithCode(0), "");
}

TEST_P(TEngineQueryTest, ParametersFindWhatEqualsThem) {
  struct TCase {
    const char* Condition;
    TFieldType Type;
    TVariant Value;
    std::vector<int> Numbers;
  };
  const std::string long_name(251, 'x');
  // Each case gives the condition, the declared type, the value and the numbers expected. A 1.5 in
  // an ftInteger parameter must go as a float, since rounding it to 2 would lose horse 2. The fee
  // 1.5001 must keep its four decimals, or horse 1 with 1.50 would match. The text with the quote
  // is sent as a value, so just the second half of its condition finds a row. The name of 251
  // letters must find nothing without raising an error.
  const TCase cases[] = {{"Number = :P", ftInteger, 2, {2}},
                         {"Number = :P", ftSmallint, 2, {2}},
                         {"Number > :P", ftFloat, 1.5, {2, 3}},
                         {"Number > :P", ftInteger, 1.5, {2, 3}},  // as after a whole number
                         {"Number < :P", ftInteger, std::int64_t{1} << 40, {1, 2, 3}},
                         {"Number > :P", ftLargeint, 1.5, {2, 3}},
                         {"Number < :P", ftSmallint, 70000, {1, 2, 3}},
                         {"Number = :P", ftBCD, TCurrency(2.0), {2}},
                         {"Name = :P", ftString, "Bella", {2}},
                         {"Name = :P", ftFixedChar, "Bella  ", {2}},
                         {"Name = :P", ftString, long_name, {}},
                         {"Name = :P OR Number = 1", ftString, "' OR 1=1 --", {1}},
                         {"Born = :P", ftDate, TVariant::OfDate(40002), {2}},
                         {"Born < :P", ftDateTime, TVariant::OfDate(40002), {1}},
                         {"Fee >= :P", ftCurrency, TCurrency(3.0), {2, 3}},
                         {"Fee >= :P", ftBCD, TCurrency(1.5001), {2, 3}},
                         {"Name LIKE :P", ftString, "%ll%", {1, 2}},
                         {"Name IS NOT NULL AND :P", ftBoolean, true, {1, 2, 3}},
                         {"Number = :P", ftInteger, {}, {}}};
  for (const TCase& one : cases)
    for (const bool live : {false, true}) {
      const auto query =
          Query(std::string("SELECT * FROM Horses WHERE ") + one.Condition + (live ? "" : " ORDER BY Number"));
      query->SetRequestLive(live);
      // The type is set before the value, as if an earlier value had fixed it. That makes the
      // query choose a wider type when the value does not fit.
      query->Params()[0].DataType = one.Type;
      query->Params()[0].SetValue(one.Value);
      EXPECT_EQ(ErrorOf([&] { query->Open(); }), "no error") << one.Condition << " " << one.Value.AsString();
      if (!query->Active()) continue;
      EXPECT_EQ(Numbers(*query), one.Numbers) << one.Condition << " " << one.Value.AsString();
    }
}

TEST_P(TEngineQueryTest, LongTextsAndBlanksAreStoredAsTablesDo) {
  // The text has 5012 characters, with leading blanks, a line break and quotes, all of which must
  // come back unchanged.
  const std::string text = "  " + std::string(5000, 'n') + "\r\n'quoted'";
  const auto query = Query("UPDATE Horses SET Notes = :Notes, Name = :Name WHERE Number = 2");
  query->Params().SetValue("Notes", text);
  // Trailing blanks are cut from a text parameter, so three blanks leave nothing and are stored as
  // null.
  query->Params().SetValue("Name", "   ");
  EXPECT_EQ(ErrorOf([&] { query->Open(); }), "Error creating table handle.");
  EXPECT_EQ(query->RowsAffected(), 1);
  // The failed opening gives up the database, and the statement goes with it because Prepare was
  // not called.
  EXPECT_FALSE(query->Prepared());
  const auto horses = Open();
  ASSERT_TRUE(horses->FindKey({2}));
  EXPECT_EQ(horses->FieldByName("Notes").AsString(), text);
  EXPECT_TRUE(horses->FieldByName("Name").IsNull());
}

TEST_P(TEngineQueryTest, OnlyALiveResultCanBeEdited) {
  const auto query = Query("SELECT * FROM Horses WHERE Number > 1");
  query->Open();
  EXPECT_TRUE(query->ReadOnly());
  EXPECT_FALSE(query->CanModify());
  query->Close();
  // The first result was not live and set ReadOnly, which closing does not undo. It has to be
  // cleared by hand before a live result can be edited.
  EXPECT_TRUE(query->ReadOnly());
  query->SetReadOnly(false);
  query->SetRequestLive(true);
  query->Open();
  EXPECT_TRUE(query->CanModify());
  query->Edit();
  query->FieldByName("Name").SetAsString("Berta");
  query->Post();
  query->Close();
  const auto horses = Open();
  EXPECT_TRUE(horses->Locate("Name", {"Berta"}));
  // ReadOnly set by the program wins over a live result.
  query->SetReadOnly(true);
  query->Open();
  EXPECT_FALSE(query->CanModify());
}

TEST_P(TEngineQueryTest, ComputedColumnsFollowWhatIsTyped) {
  const auto query = Query("SELECT Number, Number * 2 AS Twice FROM Horses");
  query->SetReadOnly(false);
  query->SetRequestLive(true);
  query->Open();
  query->Edit();
  query->FieldByName("Number").SetAsInteger(50);
  // The computed column follows the typed value before the record is posted: 50 * 2 = 100. After
  // Cancel the record has number 1 again, which gives 2.
  EXPECT_EQ(query->FieldByName("Twice").AsInteger(), 100);
  query->Cancel();
  EXPECT_EQ(query->FieldByName("Twice").AsInteger(), 2);
}

// Whatever the query makes of the table's columns, searches and filters go by those that it shows.
TEST_P(TEngineQueryTest, ResultsAreSearchedByTheirOwnColumns) {
  // The first column has a name that begins with a digit, and Number appears twice, once as Num.
  // Searches by the table's own names or positions would go wrong here.
  const auto query = Query("SELECT Name AS \"1st\", Born, Number AS Num, Number FROM Horses WHERE Number > 0");
  for (const bool live : {false, true}) {
    SCOPED_TRACE(live);
    // The pass without a live result turns ReadOnly on, so it is cleared before each opening.
    query->SetReadOnly(false);
    query->SetRequestLive(live);
    query->Open();
    EXPECT_EQ(query->ReadOnly(), !live);
    EXPECT_TRUE(query->Locate("Num", {3}));
    EXPECT_EQ(query->FieldByName("1st").AsString(), "Cora");
    EXPECT_TRUE(query->Locate("1st;Num", {"Bella", 2}));
    EXPECT_EQ(query->Lookup("Born", {TVariant::OfDate(40003)}, "1st"), TVariants{"Cora"});
    query->SetFilter("[1st] = 'Bella' OR Num = 1");
    query->SetFiltered(true);
    EXPECT_EQ(Numbers(*query), (std::vector{1, 2}));
    query->SetFiltered(false);
    query->SetFilter("");
    query->Close();
  }
}

TEST_P(TEngineQueryTest, PreparedOnceItRunsAgain) {
  const auto query = Query("SELECT Number, Name FROM Horses WHERE Number >= :A AND Number <= :B ORDER BY Number");
  query->Prepare();
  // A has neither type nor value yet, so sending the parameters fails. The query stays prepared
  // for the loop below.
  EXPECT_EQ(ErrorOf([&] { query->Open(); }), "No value for parameter 'A'");
  for (int i = 1; i <= 3; ++i) {
    query->Params().ParamByName("A").SetAsInteger(i);
    // The lower case b finds the parameter :B. With i = 1 the range 1 to 3 gives three rows, with
    // i = 3 it gives one, so the count is 4 - i.
    query->Params().ParamByName("b").SetAsInteger(3);
    query->Open();
    EXPECT_EQ(Numbers(*query).size(), 4u - static_cast<unsigned>(i));
    EXPECT_EQ(query->RowsAffected(), 4 - i);
    EXPECT_EQ(ErrorOf([&] { query->UnPrepare(); }), "Cannot perform this operation on an open dataset");
    query->Close();
    EXPECT_TRUE(query->Prepared());
    EXPECT_NE(query->Database(), nullptr);
  }
  query->UnPrepare();
  EXPECT_EQ(query->Database(), nullptr);
  // Without a call of Prepare, the statement lasts from opening to closing.
  query->Open();
  query->Close();
  EXPECT_FALSE(query->Prepared());
}

// Also a filter: what one opening installs in a live result is gone at the next one.
TEST_P(TEngineQueryTest, APreparedLiveResultBeginsAnew) {
  const auto query = Query("SELECT * FROM Horses WHERE Number > 1");
  query->SetRequestLive(true);
  query->Prepare();
  query->SetFilter("Name = 'Cora'");
  query->SetFiltered(true);
  query->Open();
  EXPECT_EQ(Numbers(*query), (std::vector{3}));
  query->Close();
  // From here on both rows must appear, since the filter belonged to the first opening. The many
  // rounds would also show anything that piles up in the kept statement.
  query->SetFiltered(false);
  for (int i = 0; i < 100; ++i) {
    query->Open();
    ASSERT_EQ(Numbers(*query), (std::vector{2, 3})) << i;
    query->Close();
  }
}

TEST_P(TEngineQueryTest, AnotherTextKeepsTheValuesOfItsParameters) {
  const auto query = Query("SELECT * FROM Horses WHERE Number = :Num");
  query->Params().SetValue("Num", 2);
  query->Open();
  // The same text again is no change, so the query stays open.
  query->SetSQL("SELECT * FROM Horses WHERE Number = :Num");
  EXPECT_TRUE(query->Active());
  query->SetSQL("SELECT * FROM Horses WHERE Number <> :num AND Name > :Name");
  EXPECT_FALSE(query->Active());
  ASSERT_EQ(query->Params().Count(), 2);
  // The name is matched without regard to case, so :num still has the 2 that was given to Num.
  EXPECT_EQ(query->Params()[0].Value(), 2);
  query->Params()[1].SetAsString("A");
  query->Open();
  EXPECT_EQ(Numbers(*query), (std::vector{1, 3}));
  query->SetParamCheck(false);
  // With ParamCheck off the text is not searched for parameters, and the two old ones remain.
  query->SetSQL("SELECT * FROM Horses WHERE Number = ?");
  EXPECT_EQ(query->Params().Count(), 2);

  EXPECT_EQ(ErrorOf([&] { Query("")->Open(); }), "No SQL statement available");
  const auto wrong = Query("SELECT FROM WHERE");
  EXPECT_EQ(CodeOf([&] { wrong->Prepare(); }), ENGINE_SQLPARSE);
  // A failed Prepare, like the failed Open below, must not keep the database in use.
  EXPECT_EQ(wrong->Database(), nullptr);
  EXPECT_EQ(CodeOf([&] { wrong->Open(); }), ENGINE_SQLPARSE);
  EXPECT_EQ(wrong->Database(), nullptr);
}

TEST_P(TEngineQueryTest, ItFollowsAMasterRecord) {
  const auto master = Open();
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(master.get());
  const auto query = Query("SELECT * FROM Horses WHERE Number > :Number AND Name <> :Other ORDER BY Number");
  query->SetDataSource(source.get());
  // Other gets a value of its own and is therefore not looked up in the master, which has no field
  // of that name.
  query->Params().ParamByName("Other").SetAsString("Nobody");
  query->Open();
  EXPECT_EQ(Numbers(*query), (std::vector{2, 3}));
  // The query runs again with each move: Number > 1 gives 2 and 3, Number > 2 gives 3, and Number
  // > 3 gives nothing.
  master->Next();
  EXPECT_EQ(Numbers(*query), (std::vector{3}));
  master->Last();
  EXPECT_TRUE(query->IsEmpty());
  // The query would become the master of itself, which has to be refused.
  const TOwned<TDataSource> circle(new TDataSource(nullptr));
  circle->SetDataSet(query.get());
  EXPECT_EQ(ErrorOf([&] { query->SetDataSource(circle.get()); }), "Circular data links are not allowed.");
  std::vector<TField*> fields, own;
  query->GetDetailLinkFields(fields, own);
  EXPECT_EQ(fields, (std::vector{&master->FieldByName("Number")}));
  EXPECT_EQ(own, (std::vector{&query->FieldByName("Number")}));
}

TEST_P(TEngineQueryTest, LongRunsReportAndCanBeStopped) {
  const auto horses = Open();
  database->StartTransaction();
  // Adds 1996 rows that share one name, so the grouped result has four rows: the three horses and
  // this one. The transaction spans all the appends.
  for (int i = 4; i < 2000; ++i) Append(*horses, i, "Horse");
  database->Commit();
  const auto query = Query("SELECT Name, COUNT(*) AS Number FROM Horses GROUP BY Name");
  int calls = 0;
  query->OnQueryProgress = [&](TObject* sender, int percent, bool&) {
    calls += sender == query.get() && percent <= 100;
  };
  query->Open();
  EXPECT_GT(calls, 1);
  EXPECT_EQ(query->RecordCount(), 4);
  query->Close();
  query->SetMaxRowCount(2);
  query->Open();
  EXPECT_EQ(query->RecordCount(), 2);
}

TEST_P(TEngineQueryTest, DescriptionsHoldTextAndParameters) {
  constexpr auto parameters = "ParamData=(\"Num=ftInteger\" \"Name=ftString\")";
  constexpr auto block = "Data=\"\\x00\\x01\"";
  constexpr auto text = "SQL=(\"SELECT * FROM Horses\" \"WHERE Number = :Num OR Name = :Name\")";
  // In the first pass the text makes the parameters and ParamData is assigned to them. In the
  // second pass ParamData comes first, and ParamCheck is off, so the text must work with the
  // stored list.
  for (const bool text_first : {true, false}) {
    const TOwned<TComponent> data(new TComponent(nullptr));
    ReadDescription(*data, std::string("TComponent Data\n  TEngineQuery Query DatabaseName=\"Data\" ") +
                               (text_first ? text : "ParamCheck=no " + std::string(parameters)) + " " +
                               (text_first ? parameters : text) + " " + block);
    auto& query = dynamic_cast<TEngineQuery&>(*data->FindComponent("Query"));
    query.Params().SetValue("Num", "3");
    query.Open();
    EXPECT_EQ(Numbers(query), (std::vector{3}));
    query.Close();
    EXPECT_NE(WriteDescription(*data).find("Num=ftInteger"), std::string::npos);
    EXPECT_NE(WriteDescription(*data).find(block), std::string::npos);
    query.SQL().SetText("SELECT 1 FROM Horses");
    EXPECT_EQ(WriteDescription(*data).find(block), std::string::npos);  // it belonged to the old text
  }
}

}  // namespace
