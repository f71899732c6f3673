/*
 * Checks how an indexed table behaves: its order, key searches, ranges, master and detail links,
 * Locate, table names and definitions kept as text. The main fixture fills Horses with five
 * records and creates Visits empty, with three indexes. Each test opens tables of its own on them,
 * often two on the same data, so that one can change what the other is showing. The tests on the
 * plain session fixture build or damage their own data instead. After a refused call a test often
 * reads the record, order or range again, since a failure must leave them as they were.
 */
#include <algorithm>
#include <map>
#include <random>

#include "db/cursor/busy_table_testing.h"
#include "db/remote/any_database.h"
#include "db/session/session_testing.h"
#include "db/sql/query_statement.h"
#include "platform/core/description.h"
#include "platform/core/files.h"
#include "platform/data/data_link.h"
#include "platform/data/data_source.h"

namespace {

// Horses 1 to 5, and visits of three users.
class TEngineTableTest : public TAnySessionTest {
 protected:
  // The names run against the numbers: 1 is Elan and 5 is Apollo, so the order by name is 5, 4, 3,
  // 2, 1 and cannot be taken for the primary order. The small letter of cora matters too, as an
  // index that minded case would put it after Elan.
  TEngineTableTest() {
    const auto horses = Open();
    for (const char* name : {"Elan", "Dusty", "cora", "Bella", "Apollo"})
      Append(*horses, horses->RecordCount() + 1, name);
    const auto table = NewTable("Visits");
    for (const char* field : {"UserNum=ftInteger", "Day=ftInteger", "Show=ftString 20"})
      table->FieldDefs().Add(TFieldDef::Parse(field));
    // Nothing before the equals sign means an index without a name, which is chosen with
    // SetIndexName(""). With UserNum in front, a range or a master can fix the user alone and
    // still leave the days in order.
    table->IndexDefs().Add(TIndexDef::Parse("=UserNum;Day ixPrimary ixUnique"));
    table->IndexDefs().Add(TIndexDef::Parse("ByShow=Show;Day"));
    // Descending, so it cannot serve a search that needs the days ascending; the Locate test
    // relies on that.
    table->IndexDefs().Add(TIndexDef::Parse("Last=Day ixDescending"));
    table->CreateTable();
  }

  // The caller owns the table. Two calls give two independent tables on the same data, each with
  // its own record, range and index.
  TOwned<TEngineTable> OpenVisits() {
    auto table = NewTable("Visits");
    table->Open();
    return table;
  }
  static void Visit(TDataSet& visits, int user, int day, const std::string& show = "") {
    visits.Append();
    visits.SetFieldValues("UserNum;Day;Show", {user, day, show});
    visits.Post();
  }
  // This moves the table: it ends at Eof and not on the record where it was. Read the current
  // record first if a test still needs it.
  static std::vector<std::pair<int, int>> Keys(TDataSet& visits) {
    std::vector<std::pair<int, int>> keys;
    for (visits.First(); !visits.Eof(); visits.Next())
      keys.emplace_back(visits.FieldByName("UserNum").AsInteger(), visits.FieldByName("Day").AsInteger());
    return keys;
  }
  static std::string Name(const TDataSet& table) { return table.FieldByName("Name").AsString(); }
};
IN_EVERY_WAY(TEngineTableTest);

TEST_P(TEngineTableTest, IndexesOrderAndKeepTheRecord) {
  const auto table = Open("ByName");
  EXPECT_EQ(table->IndexDefs().Count(), 3) << "known before anybody asks for one by its fields";
  EXPECT_EQ(Numbers(*table), (std::vector{5, 4, 3, 2, 1}));
  EXPECT_TRUE(table->FindKey({"CORA"}));
  table->SetIndexName("");
  EXPECT_EQ(Name(*table), "cora");
  // The change of order kept cora, number 3. In the primary order 4 comes next; by name it would
  // have been Dusty, number 2, so this step shows which order is really in use.
  table->Next();
  EXPECT_EQ(Number(*table), 4);
  // The case of a field name does not matter. An index chosen by its fields is not reported by
  // IndexName, which stays empty.
  table->SetIndexFieldNames("name");
  EXPECT_EQ(table->IndexName(), "");
  EXPECT_EQ(Number(*table), 4);
  EXPECT_EQ(Numbers(*table), (std::vector{5, 4, 3, 2, 1}));

  // Neither refusal may disturb the order in force: the field names still read "name" and the
  // records still come as 5 to 1.
  EXPECT_EQ(CodeOf([&] { table->SetIndexName("ByColour"); }), ENGINE_INVALIDINDEXNAME);
  EXPECT_EQ(ErrorOf([&] { table->SetIndexFieldNames("Fee"); }), "No index for fields 'Fee'");
  EXPECT_EQ(table->IndexFieldNames(), "name");
  EXPECT_EQ(Numbers(*table), (std::vector{5, 4, 3, 2, 1}));
  EXPECT_EQ(table->IndexDefs().Lines(), "=Number ixPrimary ixUnique\nByName=Name ixCaseInsensitive\nByBorn=Born\n");
}

// Whatever has happened to its place in the old one meanwhile.
TEST_P(TEngineTableTest, ANewOrderKeepsARecordThatOthersHaveChanged) {
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  TDataLink grid;
  grid.SetVisualControl(true);
  // With a visible control and four rows the table has to hold several records around the current
  // one, as it does for a grid.
  grid.SetBufferCount(4);
  grid.SetDataSource(source.get());
  const auto table = Open("ByName"), other = Open();
  source->SetDataSet(table.get());
  // The two names push the record to opposite ends. In the first pass the second record by name is
  // Bella, number 4, which goes last as Zora. In the second pass it is cora, number 3, which goes
  // first as Abel.
  for (const char* name : {"Zora", "Abel"}) {
    table->SetIndexName("ByName");
    table->First();
    table->Next();
    const int shown = Number(*table);
    ASSERT_TRUE(other->FindKey({shown}));
    other->Edit();
    other->FieldByName("Name").SetAsString(name);
    other->Post();
    // The name under which the table knew its record is out of date by now. The record must still
    // be found for the new order, and be read afresh so that it shows the new name.
    table->SetIndexName("ByBorn");
    EXPECT_EQ(Number(*table), shown);
    EXPECT_EQ(Name(*table), name);
  }
}

TEST_F(TSessionTest, ATableReadsOnWhenARollbackTakesItsIndex) {
  database->Open();
  const auto run = [&](const char* sql) {
    const auto statement = MakeStatement(database->Handle());
    statement->Prepare(sql);
    statement->Execute();
  };
  // Numbers fall while names rise, so the orders by Number and by Name are exact opposites and a
  // wrong one shows at once.
  run("CREATE TABLE H (Name CHAR(200), Number SMALLINT, PRIMARY KEY (Name)); INSERT INTO H VALUES ('Apollo', 3);"
      "INSERT INTO H VALUES ('Bella', 2); INSERT INTO H VALUES ('Cora', 1)");
  // The order by Number depends on the index that the rollback removes. The order by Name rests on
  // the primary key, which stays, and must come through the same steps unharmed.
  const std::pair<const char*, std::vector<int>> orders[] = {{"Number", {1, 2, 3}}, {"Name", {3, 2, 1}}};
  for (const auto& [order, numbers] : orders) {
    SCOPED_TRACE(order);
    database->StartTransaction();
    // Created inside the transaction, so that Rollback takes it away while the table is open and
    // may be using it.
    run("CREATE INDEX ByNumber ON H (Number)");
    const auto table = NewTable("H");
    table->SetIndexFieldNames(order);
    table->Open();
    EXPECT_EQ(Numbers(*table), numbers);
    database->Rollback();
    // A step and a refresh with the index gone; neither may throw. What is left afterwards is the
    // primary order, by name: 3, 2, 1.
    table->Prior();
    table->Refresh();
    EXPECT_EQ(Numbers(*table), (std::vector{3, 2, 1}));
    EXPECT_TRUE(table->Locate("Number", {2}));
    EXPECT_EQ(table->FieldByName("Name").AsString(), "Bella");
    // The key is now a name in both passes, even where the table was opened in the order of
    // Number.
    EXPECT_TRUE(table->FindKey({"Cora"}));
    EXPECT_TRUE(table->BookmarkValid(table->Bookmark()));
  }
}

// One after the other, each page of the indexes is destroyed.
TEST_F(TSessionTest, ADamagedIndexLeavesTheOrderAndTheRange) {
  // Fills the table up to 300 records, so that the indexes take several pages. The names are
  // twenty equal letters running backwards from z: record 1 has z, record 2 has y, record 27 has z
  // again. The table lives only as long as the loop and is closed before its index file is read.
  for (const auto table = Open(); table->RecordCount() < 300;)
    Append(*table, table->RecordCount() + 1, std::string(20, static_cast<char>('z' - table->RecordCount() % 26)));
  const std::string path = folder.Native + "Horses.IDX", good = ReadFile(path);
  int refused = 0;
  for (std::size_t page = IndexHeaderSize; page < good.size(); page += PageSize) {
    // Each pass starts from the good copy, so one page at a time is damaged. The first 64 bytes of
    // the page are overwritten and the file keeps its length.
    WriteFile(path, std::string(good).replace(page, 64, 64, '\x55'));
    const auto table = NewTable("Horses");
    try {
      table->Open();
      table->SetRange({7}, {9});
      table->Next();
    } catch (const EEngineError&) {  // a page of the primary index
      continue;
    }
    // A page that the change of order does not read does no harm here, and there is nothing to
    // check for it.
    if (CodeOf([&] { table->SetIndexName("ByName"); }) == ENGINE_NONE) continue;
    ++refused;
    // SetRange went to 7 and Next to 8. The refused change of index must keep that record, the
    // range 7 to 9 and the primary order.
    EXPECT_EQ(Number(*table), 8);
    EXPECT_EQ(Numbers(*table), (std::vector{7, 8, 9}));
    EXPECT_EQ(table->IndexName(), "");
  }
  // Without this the test would also pass if no damaged page had ever been met.
  EXPECT_GT(refused, 0);
  WriteFile(path, good);
}

TEST_P(TEngineTableTest, KeysAreFoundOrTheirNeighbours) {
  const auto table = Open("ByName");
  // Starts at the end, so that a failed search which moved the table would show: from Elan the
  // step back leads to Dusty.
  table->Last();
  EXPECT_FALSE(table->FindKey({"Beo"}));
  EXPECT_EQ(Name(*table), "Elan");
  table->Prior();
  EXPECT_EQ(Name(*table), "Dusty");  // it never left its place
  // Takes the first key that is not below the one asked for. "beo" lies after Bella and before
  // cora, so it is cora. Past the last key, as with Zoe, the last record is taken.
  table->FindNearest({"beo"});
  EXPECT_EQ(Name(*table), "cora");
  table->FindNearest({"Zoe"});
  EXPECT_EQ(Name(*table), "Elan");

  // The table stands on Elan. FindKey for another record stores the edit before it searches, which
  // is why "zora" can be found afterwards.
  table->Edit();
  table->FieldByName("Name").SetAsString("Zora");
  EXPECT_TRUE(table->FindKey({"bella"}));  // posts first
  EXPECT_TRUE(table->FindKey({"zora"}));
  // ByName has one field, so a second key value is refused, and the current record stays.
  EXPECT_EQ(ErrorOf([&] { table->FindKey({"a", "b"}); }), "Field index out of range.");
  EXPECT_EQ(Name(*table), "Zora");
}

// Whatever the range and the index, it shows what a plain list would.
TEST_P(TEngineTableTest, RangesShowWhatIsBetweenTheirEnds) {
  const auto visits = OpenVisits();
  std::vector<std::pair<int, int>> all;
  // The loops run by user and then by day, so the list is already in the order of the primary key
  // and needs no sorting. User 1 has days 1, 3, 5 up to 19, user 2 has 0, 3, 6 up to 18.
  for (int user = 1; user <= 5; ++user)
    for (int day = user % 2; day < 20; day += 1 + user % 3) all.emplace_back(user, day), Visit(*visits, user, day);
  // The fixed seed gives the same ranges in each run, so the step number printed by a failure is
  // enough to find the case again.
  std::mt19937 random(3);
  const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
  for (int step = 0; step < 500; ++step) {
    // Users run from 0 to 6 while only 1 to 5 have visits, so ends outside the data occur. The
    // start may also lie after the end, and then nothing is expected.
    TVariants start{below(7)}, end{below(7)};
    // About half of the keys name a day too. A key with the user alone stands for all the days of
    // that user.
    if (below(2)) start.emplace_back(below(20));
    if (below(2)) end.emplace_back(below(20));
    const auto number = [](const TVariants& key, std::size_t i) { return static_cast<int>(key[i].AsInteger()); };
    std::vector<std::pair<int, int>> expected;
    for (const auto& [user, day] : all) {
      // Negative, zero or positive as the visit lies before, at or after the key. A key without a
      // day equals each visit of its user. From {2} to {2, 5} this leaves days 0 and 3 of user 2,
      // as day 6 gives 6 - 5 = 1, which is past the end.
      const auto compare = [&, u = user, d = day](const TVariants& key) {
        const int order = u - number(key, 0);
        return order != 0 || key.size() == 1 ? order : d - number(key, 1);
      };
      if (compare(start) >= 0 && compare(end) <= 0) expected.emplace_back(user, day);
    }
    visits->SetRange(start, end);
    ASSERT_EQ(Keys(*visits), expected) << step;
    ASSERT_EQ(visits->RecordCount(), static_cast<int>(expected.size()));
    // One step in five or so drops the range and expects the whole list. In the others the next
    // range is set over the last one, so both ways of replacing a range are met.
    if (below(5) == 0) {
      visits->CancelRange();
      ASSERT_EQ(Keys(*visits), all);
    }
  }
}

TEST_P(TEngineTableTest, TheSameRangeMovesNothing) {
  const auto visits = OpenVisits();
  for (int day = 1; day <= 3; ++day) Visit(*visits, 1, day), Visit(*visits, 2, day);
  visits->SetRange({2}, {2});
  EXPECT_EQ(visits->FieldByName("Day").AsInteger(), 1);
  visits->Next();
  // Setting an equal range again must not go back to its first record: the table stays on day 2
  // and does not return to day 1.
  visits->SetRange({2}, {2});
  EXPECT_EQ(visits->FieldByName("Day").AsInteger(), 2);
  EXPECT_FALSE(visits->FindKey({1, 1}));  // outside
  // Dropping the range keeps the record and brings back all six visits.
  visits->CancelRange();
  EXPECT_EQ(visits->FieldValues("UserNum;Day"), (TVariants{2, 2}));
  EXPECT_EQ(visits->RecordCount(), 6);

  visits->SetRange({2}, {2});
  visits->SetIndexName("ByShow");
  EXPECT_EQ(visits->RecordCount(), 6);  // the range went with the order that it was in
  visits->SetRange({"None"}, {"None"});
  EXPECT_EQ(visits->RecordCount(), 0);
  // Choosing an order drops the range even when the index stays the same, so the count goes from 0
  // to 6.
  visits->SetIndexFieldNames("Show");  // the same index
  EXPECT_EQ(visits->RecordCount(), 6);
}

// Somebody was writing when the range was set. A search by name goes over an index of its own.
TEST_P(TEngineTableTest, ARangeThatFailedHoldsForSearches) {
  GetDefaultSession().SetStrictChangeDetection(true);
  const auto table = Open();
  // Dusty is number 2. The search finds it while there is no range and must miss it once 3 to 5 is
  // set, although SetRange itself threw.
  const auto find = [&] { return table->Locate("Name", {"Dusty"}, {loCaseInsensitive}); };
  EXPECT_TRUE(find());
  {
    // The table is busy only within these braces; the searches after them are not held up.
    const TBusyTable busy(folder.Path, "Horses");
    EXPECT_EQ(CodeOf([&] { table->SetRange({3}, {5}); }), ENGINE_LOCKTIMEOUT);
  }
  EXPECT_FALSE(find());
  EXPECT_EQ(Numbers(*table), (std::vector{3, 4, 5}));
}

TEST_P(TEngineTableTest, DetailsFollowTheirMaster) {
  const auto visits = OpenVisits();
  // The day tells whose visit it is: 20 and 21 belong to user 2, 30 and 31 to user 3.
  for (int user = 1; user <= 3; ++user) Visit(*visits, user, 10 * user), Visit(*visits, user, 10 * user + 1);
  visits->Close();

  const auto users = Open();
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(users.get());
  // The master's Number is matched with the leading field of the detail's index, here UserNum. A
  // change of the detail's index therefore changes what Number is compared with.
  visits->SetMasterFields("Number");
  visits->SetMasterSource(source.get());
  users->FindKey({2});
  visits->Open();
  EXPECT_EQ(visits->FieldByName("Day").AsInteger(), 20);
  EXPECT_EQ(Keys(*visits), (std::vector<std::pair<int, int>>{{2, 20}, {2, 21}}));
  users->Next();
  EXPECT_EQ(Keys(*visits), (std::vector<std::pair<int, int>>{{3, 30}, {3, 31}}));
  users->Last();
  EXPECT_TRUE(visits->IsEmpty());

  std::int64_t seen = 0;
  // The link field is already filled when OnNewRecord comes: the master stands on 5, and so does
  // UserNum.
  visits->OnNewRecord = [&](TDataSet* dataset) { seen = dataset->FieldByName("UserNum").AsInteger(); };
  visits->Append();
  EXPECT_EQ(seen, 5);
  visits->FieldByName("Day").SetAsInteger(50);
  users->First();  // posts the detail under the user it was written for
  EXPECT_EQ(Keys(*visits), (std::vector<std::pair<int, int>>{{1, 10}, {1, 11}}));
  visits->SetIndexName("ByShow");
  EXPECT_TRUE(visits->IsEmpty());  // no show is called "1"
  visits->SetIndexName("");
  EXPECT_EQ(visits->RecordCount(), 2);

  std::vector<TField*> master, detail;
  // Only one master field is linked, but the detail side lists both fields of its index.
  visits->GetDetailLinkFields(master, detail);
  EXPECT_EQ(master, (std::vector{&users->FieldByName("Number")}));
  EXPECT_EQ(detail, (std::vector{&visits->FieldByName("UserNum"), &visits->FieldByName("Day")}));

  const TOwned<TDataSource> circle(new TDataSource(nullptr));
  circle->SetDataSet(visits.get());
  // The visits follow the users already, so users that followed the visits would close a ring.
  EXPECT_EQ(ErrorOf([&] { users->SetMasterSource(circle.get()); }), "Circular data links are not allowed.");
  users->Close();
  // Without an open master nothing limits the detail: the six visits from the start and the one
  // posted for user 5 make seven.
  EXPECT_EQ(visits->RecordCount(), 7);
}

TEST_P(TEngineTableTest, ADetailOfANewMasterBelongsToIt) {
  const auto visits = OpenVisits(), users = Open();
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(users.get());
  // The test never sets Mark. The table gives it a value when a horse is stored, so a detail
  // cannot know its master's Mark before that.
  visits->SetMasterFields("Mark");
  visits->SetMasterSource(source.get());
  users->Append();
  users->FieldByName("Name").SetAsString("Fay");
  const TOwned<TDataSource> shown(new TDataSource(nullptr));
  shown->SetDataSet(visits.get());
  // Who types its first letter into a control sees no other record in between.
  shown->OnDataChange = [&](TObject*, TField*) { EXPECT_EQ(visits->State(), dsInsert); };
  // Has to store the new horse first, to get the Mark that goes into UserNum. The handler above
  // checks that the visits show nothing but the insert meanwhile.
  visits->Append();
  // Post leaves dsInsert, so the check has to end here.
  shown->OnDataChange = {};
  visits->FieldByName("Day").SetAsInteger(7);
  visits->Post();
  users->CheckBrowseMode();
  EXPECT_EQ(users->FieldByName("Mark").AsInteger(), 6);
  EXPECT_EQ(Keys(*visits), (std::vector<std::pair<int, int>>{{6, 7}}));

  Open()->Delete();  // at another desk
  users->Insert();
  users->SetFieldValues("Number;Name", {8, "Hal"});
  visits->Append();
  // One record was deleted and five are left, yet the next Mark is 7: it goes on from the last one
  // given out and is no count of records.
  EXPECT_EQ(visits->FieldByName("UserNum").AsInteger(), 7);
  visits->Cancel();

  // The filter hides Gus as soon as he is stored, and the master would then stand on another
  // horse. Append throws, so that the visit does not go to the wrong one.
  users->SetFilter("Name = 'Fay'");
  users->SetFiltered(true);
  users->Append();
  users->SetFieldValues("Number;Name", {9, "Gus"});
  EXPECT_THROW(visits->Append(), EDatabaseError);  // it would be Fay's
}

TEST_P(TEngineTableTest, LocateUsesAnyIndexThatServes) {
  const auto visits = OpenVisits();
  Visit(*visits, 1, 5, "Kent");
  Visit(*visits, 2, 4, "Dover");
  Visit(*visits, 2, 6, "Kent");
  // Two visits have the show Kent; the day decides between them, and user 2 is the one with day 6.
  EXPECT_TRUE(visits->Locate("Show;Day", {"Kent", 6}));
  EXPECT_EQ(visits->FieldByName("UserNum").AsInteger(), 2);
  EXPECT_EQ(visits->Lookup("Show", {"Dover"}, "UserNum;Day"), (TVariants{2, 4}));
  EXPECT_FALSE(visits->Locate("Show", {"kent"}));
  EXPECT_TRUE(visits->Locate("Show", {"kent"}, {loCaseInsensitive}));  // no index does that
  EXPECT_TRUE(visits->Locate("Day", {4}));                             // nor has one days ascending
  // A record added through another table must be found by one that was open before.
  const auto other = OpenVisits();
  Visit(*other, 3, 1, "Leeds");
  EXPECT_TRUE(visits->Locate("Show", {"Leeds"}));
  // Leeds belongs to user 3, outside the range, but an index by show lists it all the same. The
  // range has to be checked as well.
  visits->SetRange({1}, {2});
  EXPECT_FALSE(visits->Locate("Show", {"Leeds"}));
  visits->CancelRange();
  EXPECT_TRUE(visits->Locate("Show", {"Leeds"}));
}

TEST_P(TEngineTableTest, ATableMayBeNamedWithItsFolder) {
  const TOwned<TEngineTable> table(new TEngineTable(nullptr));
  // A path is taken apart: the folder becomes the database name and the rest the table name.
  table->SetTableName(folder.Native + "horses.dat");
  EXPECT_EQ(table->DatabaseName(), folder.Path);
  EXPECT_EQ(table->TableName(), "horses.dat");
  EXPECT_TRUE(table->GetExists());
  table->Open();
  EXPECT_EQ(table->RecordCount(), 5);
  EXPECT_TRUE(table->GetExists());
  EXPECT_EQ(ErrorOf([&] { table->SetTableName("Visits"); }), "Cannot perform this operation on an open dataset");
  table->Close();
  table->SetTableName("Cows");
  EXPECT_FALSE(table->GetExists());
  EXPECT_EQ(CodeOf([&] { table->Open(); }), ENGINE_OSENOENT);
  table->SetTableName("");
  EXPECT_FALSE(table->GetExists());
  EXPECT_EQ(ErrorOf([&] { table->Open(); }), "Missing table name.");
  EXPECT_EQ(ErrorOf([&] { table->FieldDefs().Update(); }), "Missing table name.");
  // The failed attempts to open must leave no flag behind on the table.
  EXPECT_TRUE(table->DBFlags().Empty());

  table->SetDatabaseName("memory");
  // In this database a slash is part of the name and is not split off as a folder, so the database
  // name stays.
  table->SetTableName("/tmp/Cows");
  EXPECT_EQ(table->DatabaseName(), "memory");
  table->FieldDefs().SetLines(std::string("Cow=ftString 20\n"));
  table->IndexDefs().SetLines(std::string("=Cow ixPrimary\n"));
  table->CreateTable();
  table->Open();
  table->Append();
  table->Fields()[0]->SetAsString("Berta");
  table->Post();
  table->Close();
  // Opening it again read-only shows that the records outlive the closing of the table. The flag
  // is taken off again before DeleteTable.
  table->SetReadOnly(true);
  table->Open();
  EXPECT_TRUE(table->FindKey({"Berta"}));
  table->Close();
  table->SetReadOnly(false);
  table->DeleteTable();
}

TEST_P(TEngineTableTest, ExclusiveAndReadOnlyHoldWhileItIsOpen) {
  const auto table = NewTable("Horses");
  table->SetReadOnly(true);
  table->Open();
  EXPECT_FALSE(table->CanModify());
  table->Close();
  table->SetReadOnly(false);
  table->SetExclusive(true);
  table->Open();
  EXPECT_TRUE(table->CanModify());
  // As long as the exclusive table is open, no other can open the same data.
  EXPECT_EQ(CodeOf([&] { Open(); }), ENGINE_OSEACCES);
  EXPECT_EQ(ErrorOf([&] { table->SetExclusive(false); }), "Cannot perform this operation on an open dataset");
}

TEST_P(TEngineTableTest, DescriptionsHoldTheDefinitions) {
  // Source names Horses before that component is described, so references have to be resolved
  // after everything has been read. Horses is opened by its Active property.
  constexpr auto text =
      "TComponent Data\n"
      "  TDataSource Source DataSet=Horses\n"
      "  TEngineTable Horses DatabaseName=\"Data\" TableName=\"Horses\" IndexName=\"ByName\" Active=yes\n"
      "  TEngineTable Cows DatabaseName=\"Data\" TableName=\"Cows\" MasterSource=Source MasterFields=\"Number\"\n"
      "    Fields=(\"Number=ftInteger\" \"Name=ftString 20 required\") Indexes=(\"=Number;Name ixPrimary\")\n";
  const TOwned<TComponent> data(new TComponent(nullptr));
  ReadDescription(*data, text);
  auto& horses = dynamic_cast<TEngineTable&>(*data->FindComponent("Horses"));
  auto& cows = dynamic_cast<TEngineTable&>(*data->FindComponent("Cows"));
  EXPECT_EQ(Name(horses), "Apollo");
  cows.CreateTable();
  cows.Open();
  cows.Append();
  // Horses stands on Apollo, number 5, the first by name; the link puts that number into the new
  // cow. Name is required and still empty, so Post is refused.
  EXPECT_EQ(Number(cows), 5);
  EXPECT_EQ(CodeOf([&] { cows.Post(); }), ENGINE_REQDERR);
  cows.Cancel();
  const std::string written = WriteDescription(*data);
  for (const char* part : {"Name=ftString 20 required", "=Number;Name ixPrimary", "MasterSource=Source"})
    EXPECT_NE(written.find(part), written.npos) << part << " in\n" << written;
}

}  // namespace
