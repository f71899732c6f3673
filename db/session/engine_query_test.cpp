#include "db/session/engine_query.h"

#include "db/session/session_testing.h"
#include "platform/core/description.h"
#include "platform/data/data_source.h"

namespace {

class TEngineQueryTest : public TSessionTest {
 protected:
  TEngineQueryTest() {
    const auto horses = Open();
    int number = 0;
    for (const char* name : {"Apollo", "Bella", "Cora"}) {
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
};

TEST_F(TEngineQueryTest, ParametersFindWhatEqualsThem) {
  struct TCase {
    const char* condition;
    TFieldType type;
    TVariant value;
    std::vector<int> numbers;
  };
  const std::string long_name(251, 'x');
  const TCase cases[] = {{"Number = :P", ftInteger, 2, {2}},
                         {"Number = :P", ftSmallint, 2, {2}},
                         {"Number > :P", ftFloat, 1.5, {2, 3}},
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
          Query(std::string("SELECT * FROM Horses WHERE ") + one.condition + (live ? "" : " ORDER BY Number"));
      query->SetRequestLive(live);
      query->Params()[0].DataType = one.type;
      query->Params()[0].SetValue(one.value);
      EXPECT_EQ(ErrorOf([&] { query->Open(); }), "no error") << one.condition << " " << one.value.AsString();
      if (!query->Active()) continue;
      EXPECT_EQ(Numbers(*query), one.numbers) << one.condition << " " << one.value.AsString();
    }
}

TEST_F(TEngineQueryTest, LongTextsAndBlanksAreStoredAsTablesDo) {
  const std::string text = "  " + std::string(5000, 'n') + "\r\n'quoted'";
  const auto query = Query("UPDATE Horses SET Notes = :Notes, Name = :Name WHERE Number = 2");
  query->Params().SetValue("Notes", text);
  query->Params().SetValue("Name", "   ");
  EXPECT_EQ(ErrorOf([&] { query->Open(); }), "Error creating table handle.");
  EXPECT_EQ(query->RowsAffected(), 1);
  EXPECT_FALSE(query->Prepared());
  const auto horses = Open();
  ASSERT_TRUE(horses->FindKey({2}));
  EXPECT_EQ(horses->FieldByName("Notes").AsString(), text);
  EXPECT_TRUE(horses->FieldByName("Name").IsNull());
}

TEST_F(TEngineQueryTest, OnlyALiveResultCanBeEdited) {
  const auto query = Query("SELECT * FROM Horses WHERE Number > 1");
  query->Open();
  EXPECT_TRUE(query->ReadOnly());
  EXPECT_FALSE(query->CanModify());
  query->Close();
  EXPECT_FALSE(query->ReadOnly());
  query->SetRequestLive(true);
  query->Open();
  EXPECT_TRUE(query->CanModify());
  query->Edit();
  query->FieldByName("Name").SetAsString("Berta");
  query->Post();
  query->Close();
  const auto horses = Open();
  EXPECT_TRUE(horses->Locate("Name", {"Berta"}));
  query->SetReadOnly(true);
  query->Open();
  EXPECT_FALSE(query->CanModify());
}

// Whatever the query makes of the table's columns, searches and filters go by those that it shows.
TEST_F(TEngineQueryTest, ResultsAreSearchedByTheirOwnColumns) {
  const auto query = Query("SELECT Name AS \"1st\", Born, Number AS Num, Number FROM Horses WHERE Number > 0");
  for (const bool live : {false, true}) {
    SCOPED_TRACE(live);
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

TEST_F(TEngineQueryTest, PreparedOnceItRunsAgain) {
  const auto query = Query("SELECT Number, Name FROM Horses WHERE Number >= :A AND Number <= :B ORDER BY Number");
  query->Prepare();
  EXPECT_EQ(ErrorOf([&] { query->Open(); }), "No value for parameter 'A'");
  for (int i = 1; i <= 3; ++i) {
    query->Params().ParamByName("A").SetAsInteger(i);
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
  query->Open();
  query->Close();
  EXPECT_FALSE(query->Prepared());
}

// Also a filter: what one opening installs in a live result is gone at the next one.
TEST_F(TEngineQueryTest, APreparedLiveResultBeginsAnew) {
  const auto query = Query("SELECT * FROM Horses WHERE Number > 1");
  query->SetRequestLive(true);
  query->Prepare();
  query->SetFilter("Name = 'Cora'");
  query->SetFiltered(true);
  query->Open();
  EXPECT_EQ(Numbers(*query), (std::vector{3}));
  query->Close();
  query->SetFiltered(false);
  for (int i = 0; i < 100; ++i) {
    query->Open();
    ASSERT_EQ(Numbers(*query), (std::vector{2, 3})) << i;
    query->Close();
  }
}

TEST_F(TEngineQueryTest, AnotherTextKeepsTheValuesOfItsParameters) {
  const auto query = Query("SELECT * FROM Horses WHERE Number = :Num");
  query->Params().SetValue("Num", 2);
  query->Open();
  query->SetSQL("SELECT * FROM Horses WHERE Number = :Num");
  EXPECT_TRUE(query->Active());
  query->SetSQL("SELECT * FROM Horses WHERE Number <> :num AND Name > :Name");
  EXPECT_FALSE(query->Active());
  ASSERT_EQ(query->Params().Count(), 2);
  EXPECT_EQ(query->Params()[0].Value(), 2);
  query->Params()[1].SetAsString("A");
  query->Open();
  EXPECT_EQ(Numbers(*query), (std::vector{1, 3}));
  query->SetParamCheck(false);
  query->SetSQL("SELECT * FROM Horses WHERE Number = ?");
  EXPECT_EQ(query->Params().Count(), 2);

  EXPECT_EQ(ErrorOf([&] { Query("")->Open(); }), "No SQL statement available");
  const auto wrong = Query("SELECT FROM WHERE");
  EXPECT_EQ(CodeOf([&] { wrong->Prepare(); }), ENGINE_SQLPARSE);
  EXPECT_EQ(wrong->Database(), nullptr);
  EXPECT_EQ(CodeOf([&] { wrong->Open(); }), ENGINE_SQLPARSE);
  EXPECT_EQ(wrong->Database(), nullptr);
}

TEST_F(TEngineQueryTest, ItFollowsAMasterRecord) {
  const auto master = Open();
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(master.get());
  const auto query = Query("SELECT * FROM Horses WHERE Number > :Number AND Name <> :Other ORDER BY Number");
  query->SetDataSource(source.get());
  query->Params().ParamByName("Other").SetAsString("Nobody");
  query->Open();
  EXPECT_EQ(Numbers(*query), (std::vector{2, 3}));
  master->Next();
  EXPECT_EQ(Numbers(*query), (std::vector{3}));
  master->Last();
  EXPECT_TRUE(query->IsEmpty());
  const TOwned<TDataSource> circle(new TDataSource(nullptr));
  circle->SetDataSet(query.get());
  EXPECT_EQ(ErrorOf([&] { query->SetDataSource(circle.get()); }), "Circular data links are not allowed.");
  std::vector<TField*> fields, own;
  query->GetDetailLinkFields(fields, own);
  EXPECT_EQ(fields, (std::vector{&master->FieldByName("Number")}));
  EXPECT_EQ(own, (std::vector{&query->FieldByName("Number")}));
}

TEST_F(TEngineQueryTest, LongRunsReportAndCanBeStopped) {
  const auto horses = Open();
  database->StartTransaction();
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

TEST_F(TEngineQueryTest, DescriptionsHoldTextAndParameters) {
  constexpr auto parameters = "ParamData=(\"Num=ftInteger\" \"Name=ftString\")";
  constexpr auto block = "Data=\"\\x00\\x01\"";
  constexpr auto text = "SQL=(\"SELECT * FROM Horses\" \"WHERE Number = :Num OR Name = :Name\")";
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
