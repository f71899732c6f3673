#include "db/cursor/cursor_testing.h"
#include "db/cursor/tree_walk.h"
#include "db/storage/physical_file.h"

namespace {

class Indexes : public TCursorTest {
 protected:
  void SetUp() override { Create(Horses()); }
  std::unique_ptr<TLocalCursor> OpenExclusively() {
    return Open("Horses", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
  }
};

TEST_F(Indexes, AreAddedAndDeleted) {
  const auto horses = OpenExclusively();
  for (int i = 1; i <= 1000; ++i) Append(*horses, i, "Star", i * 7 % 1000);
  std::vector<int> told;
  horses->OnIndexProgress = [&](TDataCursor&, int percent) { told.push_back(percent); };
  horses->AddIndex(Index("Ages", {3}, true));
  EXPECT_EQ(told.size(), 20u);
  EXPECT_EQ(told.back(), 100);
  EXPECT_EQ(horses->GetIndexDesc(3).KeySize, 5);
  horses->SetIndexName("AGES");
  const std::vector<int> numbers = Numbers(*horses);
  ASSERT_EQ(numbers.size(), 1000u);
  EXPECT_EQ(numbers[0], 1000);  // age 0
  EXPECT_EQ(numbers[1], 143);   // 143 * 7 = 1001
  EXPECT_EQ(CodeOf([&] { Append(*horses, 2000, "Comet", 7); }), ENGINE_KEYVIOL);

  horses->DeleteIndex("ages");
  EXPECT_EQ(horses->GetIndexNo(), PrimaryIndex);
  EXPECT_TRUE(horses->IsBOF());
  EXPECT_FALSE(horses->IndexExists("Ages"));
  Append(*horses, 2000, "Comet", 7);
  horses->DeleteIndex("");  // the primary key
  EXPECT_TRUE(horses->InRecordOrder());
  EXPECT_EQ(Numbers(*horses).size(), 1001u);
  EXPECT_EQ(CodeOf([&] { horses->DeleteIndex("Ages"); }), ENGINE_INVALIDINDEXNAME);
  horses->CloseCursor();
  EXPECT_EQ(Numbers(*Open()).size(), 1001u);
}

// Moves by record numbers go by the counts.
TEST_F(Indexes, WithWrongCountsAreDamaged) {
  const auto horses = OpenExclusively();
  for (int i = 1; i <= 1000; ++i) Append(*horses, i, "Star", i);
  const auto is_right = [&] { return TTreeWalk(*horses, PrimaryIndex, [](const std::uint8_t*, int) {}).Run(); };
  EXPECT_TRUE(is_right());
  TPagePin root;
  ASSERT_TRUE(horses->Table().Index().ReadPage(*horses, horses->Table().Index().GetRootPageNo(PrimaryIndex), root));
  root->ChangeKeySubtreeCount(2, 1);
  EXPECT_FALSE(is_right());
  root->ChangeKeySubtreeCount(2, -1);
  EXPECT_TRUE(is_right());
}

TEST_F(Indexes, RefuseWhatTheyCannotHold) {
  TTableDefinition wide = Define({Field("Number", eftInt32), Field("A", eftString, 250), Field("B", eftString, 250),
                                  Field("C", eftBytes, 17), Field("D", eftBytes, 1)},
                                 Index("", {1}));
  Create(wide, "Wide");
  struct TCase {
    TIndexDesc Index;
    int Code;
  };
  const TCase cases[] = {
      {Index("Empty", {}), ENGINE_INVALIDKEY},
      {Index("Unknown", {9}), ENGINE_INVALIDIDXDESC},
      {Index("TooWide", {2, 3, 4, 5}), ENGINE_INVALIDKEY},
      {Index("Widest", {2, 3, 4}), 0},  // 522 bytes of fields and 4 of the identity
  };
  const auto open = [&](bool exclusive, bool read_only) {
    return Open("Wide", [&](TLocalCursor& cursor) { cursor.SetExclusive(exclusive), cursor.SetReadOnly(read_only); });
  };
  {
    const auto table = open(true, false);
    TTestRow row(*table);
    row.Set("A", std::string(250, 'a')).Set("B", std::string(250, 'b'));
    for (int i = 1; i <= 40; ++i) table->AppendRecord(row.Set("Number", i).Data(), true);
    for (const TCase& test : cases)
      EXPECT_EQ(CodeOf([&] { table->AddIndex(test.Index); }), test.Code) << test.Index.Name;
    EXPECT_EQ(table->GetIndexCount(), 1);
    EXPECT_EQ(table->GetIndexDesc(1).KeySize, 526);
    table->SetIndexName("Widest");
    EXPECT_EQ(Numbers(*table).size(), 40u);
    EXPECT_TRUE(table->FindRecord(row.Data(), {}));
  }
  EXPECT_EQ(CodeOf([&] { open(false, false)->AddIndex(Index("New", {1})); }), ENGINE_NEEDEXCLACCESS);
  EXPECT_EQ(CodeOf([&] { open(true, true)->AddIndex(Index("New", {1})); }), ENGINE_OSEACCES);
}

TEST_F(Indexes, ThatMustBeUniqueLeaveDuplicatesAlone) {
  const auto horses = OpenExclusively();
  for (int i = 1; i <= 500; ++i) Append(*horses, i, "Star", i == 400 ? 1 : i);
  horses->SetToRecordNumber(7);
  const int pages = horses->Table().Index().GetPageCount();
  for (int i = 0; i < 3; ++i) {
    try {
      horses->AddIndex(Index("Ages", {3}, true));
      FAIL();
    } catch (const EEngineError& error) {
      EXPECT_EQ(error.ErrorCode, ENGINE_KEYVIOL);
      EXPECT_EQ(error.IndexName, "Ages");
    }
  }
  EXPECT_EQ(horses->GetRecordNumber(), 7);
  EXPECT_EQ(horses->GetIndexCount(), 2);
  EXPECT_EQ(horses->GetRecordCount(), 500);
  EXPECT_LE(horses->Table().Index().GetPageCount(), pages + 9);
  Append(*horses, 501, "Comet", 1);
  EXPECT_EQ(Numbers(*horses).size(), 501u);
}

// What is left is a table without a primary key.
TEST_F(Indexes, ThatWereLostAreReplaced) {
  {
    const auto horses = Open();
    for (int i = 1; i <= 9; ++i) Append(*horses, 10 - i, "Star", i);
    TTestRow row(*horses);
    horses->SetToBegin();
    ASSERT_EQ(horses->GetNextRecord(row.Data()), ENGINE_NONE);
    horses->DeleteRecord(row.Data(), true);
  }
  std::filesystem::remove(folder.Native + "Horses.IDX");
  for (int i = 0; i < 2; ++i) {
    const auto horses = Open();
    const auto second = Open();
    EXPECT_TRUE(horses->HasInternalPrimaryIndex());
    EXPECT_EQ(horses->GetTableRecordCount(), 8);
    EXPECT_EQ(Numbers(*second), (std::vector<int>{9, 8, 7, 6, 5, 4, 3, 2}));
  }
}

TEST_F(Indexes, ThatAreTemporaryForgetWhatWasRefused) {
  const auto horses = Open();
  for (int i = 1; i <= 3; ++i) Append(*horses, i, "Star", i);
  TIndexDesc by_age = Index("ByAgeDown", {3});
  by_age.Temporary = by_age.Descending = true;
  horses->AddIndex(by_age);
  SetWriteHook([](int) { return 0; });
  EXPECT_EQ(CodeOf([&] { Append(*horses, 4, "Moon", 4); }), ENGINE_WRITEERR);
  SetWriteHook({});
  Append(*horses, 5, "Comet", 5);
  horses->SetIndexName("ByAgeDown");
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{5, 3, 2, 1}));

  const TLocalCursor::TReading reading(*horses);
  TKeyBuffer first, last;
  horses->SetMinKey(first.data());
  horses->SetMaxKey(last.data());
  EXPECT_EQ(horses->FindKeyRange(first.data(), last.data()).Count(), 4);
}

// Others do not know them.
TEST_F(Indexes, ThatAreTemporaryFollowOthersChanges) {
  const auto horses = Open();
  for (int i = 1; i <= 5; ++i) Append(*horses, i, "Star", 10 - i);
  TIndexDesc by_age = Index("Ages", {3}, true);
  by_age.Temporary = true;
  horses->AddIndex(by_age);
  horses->SetIndexName("Ages");
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{5, 4, 3, 2, 1}));
  TDataSession other_session;
  TLocalCursor other(other_session.OpenDatabase("", folder.Path));
  other.SetTableName("Horses");
  other.OpenCursor();
  Append(other, 7, "Moon", 1);
  TTestRow row(other);
  ASSERT_TRUE(other.FindRecord(row.Set("Number", 1).Data(), {}, row.Data()));
  other.DeleteRecord(row.Data(), true);
  Append(*horses, 8, "Comet", 20);
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{7, 5, 4, 3, 2, 8}));

  Append(other, 10, "Mars", 2);
  database->StartTransaction();
  Append(*horses, 11, "Venus", 3);
  database->Rollback();
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{7, 10, 5, 4, 3, 2, 8}));
  Append(other, 9, "Sun", 20);  // the same age: the index can't be unique any more
  horses->Refresh();
  EXPECT_EQ(Numbers(*horses), (std::vector<int>{7, 10, 5, 4, 3, 2, 8, 9}));
}

// A key of the old definition leads nowhere in the new one.
TEST_F(Indexes, ThatAreDefinedAnewKeepTheCurrentRecord) {
  const auto horses = Open();
  for (int i = 1; i <= 5; ++i) Append(*horses, i, "Star", 10 - i);
  const auto read_two = [](TLocalCursor& cursor) {
    TTestRow row(cursor);
    cursor.SetToBegin();
    for (int i = 0; i < 2; ++i) cursor.GetNextRecord(row.Data());
    EXPECT_EQ(row.Int("Number"), 4);
  };
  TIndexDesc by_age = Index("Ages", {3}, true);
  by_age.Temporary = true;
  horses->AddIndex(by_age);
  horses->SetIndexName("Ages");
  read_two(*horses);
  {
    TDataSession other_session;
    TLocalCursor other(other_session.OpenDatabase("", folder.Path));
    other.SetTableName("Horses");
    other.OpenCursor();
    Append(other, 9, "Sun", 8);  // so that the index can't be unique any more
  }
  horses->Refresh();
  EXPECT_EQ(Rest(*horses), (std::vector<int>{3, 2, 9, 1}));
  horses->CloseCursor();

  const auto alone = OpenExclusively(), clone = alone->Clone();
  clone->SetIndexName("ByAge");
  read_two(*clone);
  alone->DeleteIndex("ByAge");
  alone->AddIndex(Index("ByAge", {1}));
  EXPECT_EQ(Rest(*clone), (std::vector<int>{5, 9}));
}

TEST_F(Indexes, ThatCannotStayUniqueKeepTheirRange) {
  const auto horses = Open();
  for (int i = 1; i <= 5; ++i) Append(*horses, i, "Star", i);
  for (const bool descending : {false, true}) {
    TIndexDesc ages = Index(descending ? "Down" : "Up", {3}, true);
    ages.Temporary = true;
    ages.Descending = descending;
    horses->AddIndex(ages);
  }
  const auto up = horses->Clone(), down = horses->Clone();
  TTestRow two(*horses), four(*horses);
  two.Set("Age", 2), four.Set("Age", 4);
  up->SetIndexName("Up");
  up->SetRangeToRecords(two.Data(), 1, four.Data(), 1);
  down->SetIndexName("Down");
  down->SetRangeToRecords(four.Data(), 1, two.Data(), 1);
  TDataSession other_session;
  TLocalCursor other(other_session.OpenDatabase("", folder.Path));
  other.SetTableName("Horses");
  other.OpenCursor();
  Append(other, 9, "Sun", 3);
  horses->Refresh();
  EXPECT_EQ(Numbers(*up), (std::vector<int>{2, 3, 9, 4}));
  EXPECT_EQ(Numbers(*down), (std::vector<int>{4, 9, 3, 2}));
}

TEST_F(Indexes, ThatAreDeletedLeaveTheOthersToAClone) {
  const auto horses = OpenExclusively();
  for (int i = 1; i <= 3; ++i) Append(*horses, i, "Star", 10 - i);
  const auto by_age = horses->Clone(), by_name = horses->Clone();
  by_age->SetIndexName("ByAge");
  by_name->SetIndexName("ByName");
  horses->DeleteIndex("ByName");
  EXPECT_EQ(Numbers(*by_age), (std::vector<int>{3, 2, 1}));
  EXPECT_EQ(by_age->GetIndexName(), "ByAge");
  EXPECT_EQ(Numbers(*by_name), (std::vector<int>{1, 2, 3}));
  EXPECT_EQ(by_name->GetIndexNo(), PrimaryIndex);

  horses->DeleteIndex("");
  EXPECT_EQ(Numbers(*by_name), (std::vector<int>{1, 2, 3})) << "as they stand in the file";
}

// "ByAge" gets the number that "ByName" had, before the clones have read again.
TEST_F(Indexes, ThatMoveAreFoundByClones) {
  const auto horses = OpenExclusively();
  for (int i = 1; i <= 3; ++i) Append(*horses, i, "Star", 10 - i);
  const auto by_age = horses->Clone(), by_name = horses->Clone();
  by_age->SetIndexName("ByAge");
  by_name->SetIndexName("ByName");
  horses->DeleteIndex("ByName");
  by_name->SetIndexName("ByAge");
  EXPECT_EQ(Numbers(*by_name), (std::vector<int>{3, 2, 1}));
  Append(*by_age, 4, "Moon", 1);
  EXPECT_EQ(by_age->GetIndexName(), "ByAge");
  EXPECT_EQ(Numbers(*by_age), (std::vector<int>{4, 3, 2, 1}));
}

// A key that was added is missing when the change is taken back.
TEST_F(Indexes, ThatAreDamagedKeepNoLock) {
  const auto horses = Open();
  Append(*horses, 1, "Star", 1);
  database->StartTransaction();
  {
    const TLocalCursor::TWriting writing(*horses);
    horses->SelectIndex(1);
    TKeyBuffer key;
    horses->SetMinKey(key.data());
    horses->AddKey(key.data(), 1);
    horses->Table().Index().RemoveKey(*horses, key.data());
  }
  database->Commit(true, false);

  TDataSession other_session;
  TLocalCursor other(other_session.OpenDatabase("", folder.Path));
  other.SetTableName("Horses");
  other.OpenCursor();
  other.Table().ReadLock();
  LockPatience = 20;
  EXPECT_EQ(CodeOf([&] { Append(*horses, 2, "Moon", 2); }), ENGINE_LOCKTIMEOUT) << "without a lock it would write";
  LockPatience = 98'300;
  other.Table().ReadUnlock();
  Append(*horses, 2, "Moon", 2);
  other.Refresh();
  EXPECT_EQ(Numbers(other), (std::vector<int>{1, 2}));
}

}  // namespace
