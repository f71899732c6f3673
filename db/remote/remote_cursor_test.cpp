/*
 * Drives a remote cursor through a loopback server and checks that its position, counts and table
 * operations come out as with a local table, at six server versions. The fixture's constructor
 * builds the table and appends thirty records over the session itself, so each test begins with
 * the numbers 1 to 30. Next() is the usual probe: it moves one record on and gives its number.
 * Where traffic matters, the server's list of exchanges is emptied first and counted afterwards.
 */
#include "db/remote/remote_cursor.h"

#include "db/cursor/cursor_testing.h"
#include "db/remote/any_database.h"
#include "db/remote/loopback_testing.h"
#include "db/remote/remote_session.h"

// What the components do not ask of a cursor. All else is in their tests, which run through a server too.

namespace {

class TRemoteCursorTest : public ::testing::TestWithParam<int> {
 protected:
  TRemoteCursorTest() {
    session.Start();
    database = session.OpenRemoteDatabase(folder.Path);
    TTableDesign design;
    static_cast<TTableDefinition&>(design) =
        Define({Field("Number", eftInt32), Field("Mark", eftInt32, 0, estAutoInc)}, Index("", {1}, true), {});
    design.StopWords = {{"hay"}};
    Cursor("Horses")->CreateTable(design, false);
    horses = Cursor("Horses");
    horses->OpenCursor();
    record.resize(horses->GetRecordBufferSize());
    for (int number = 1; number <= 30; ++number) Append(number);
  }
  std::unique_ptr<TDataCursor> Cursor(const std::string& name) {
    auto cursor = MakeCursor(database);
    cursor->SetTableName(name);
    cursor->SetExclusive(true);
    return cursor;
  }
  void Append(std::int32_t number) {
    horses->SetFieldValue(1, record.data(), &number);
    horses->AppendRecord(record.data(), true);
  }
  // Gives 0 when no record can be read, a number that no test record has.
  int Next() {
    std::int32_t number = 0;
    if (horses->GetNextRecord(record.data()) == ENGINE_NONE) horses->GetFieldValue(1, record.data(), &number);
    return number;
  }

  // The order of these members matters: destruction runs backwards, so the cursor and the database
  // go while the session and the server still stand.
  TTestFolder folder;
  TLoopbackServer server{GetParam()};
  TRemoteSession session{server.ClientSettings()};
  std::shared_ptr<TDataDirectory> database;
  std::unique_ptr<TDataCursor> horses;
  std::vector<std::uint8_t> record;
};
INSTANTIATE_TEST_SUITE_P(Servers, TRemoteCursorTest, ::testing::Values(30300, 30400, 30500, 30600, 30900, 32700));

TEST_P(TRemoteCursorTest, RecordsComeAheadUntilItMovesOtherwise) {
  horses->ReadAheadCount = 10;
  horses->SetToBegin();
  server.TakeExchanges();
  for (int number = 1; number <= 13; ++number) EXPECT_EQ(Next(), number);
  // Two batches of ten, 1 to 10 and 11 to 20, cover the thirteen reads.
  EXPECT_EQ(server.TakeExchanges().size(), 2u);

  const auto clone = horses->CloneCursor();  // where this one is, not where the server has got to
  EXPECT_EQ(clone->GetRecordNumber(), 13);
  EXPECT_EQ(Next(), 14);
  // This counts from 14, the last record handed out: 14 - 3 = 11, and the next is 12. From the
  // server's own position, 20, it would end at 18.
  horses->MoveBy(-3);
  EXPECT_EQ(Next(), 12);
  horses->SetToBegin();
  EXPECT_EQ(Next(), 1);
}

TEST_P(TRemoteCursorTest, ItStandsWhereALocalOneWould) {
  horses->ReadAheadCount = 10;
  horses->SetToBegin();
  EXPECT_EQ(Next(), 1);
  horses->SetIndexName("");  // that of now; the server has got further
  EXPECT_EQ(Next(), 2);
  EXPECT_EQ(Next(), 3);
  std::array<std::uint8_t, KeyBufferSize> bookmark{};
  horses->GetBookmark(bookmark.data());
  EXPECT_TRUE(horses->SetToBookmark(bookmark.data()));
  // Record 3 goes, and the bookmark on it must no longer be found.
  horses->DeleteRecord(nullptr, true);
  EXPECT_FALSE(horses->SetToBookmark(bookmark.data()));

  horses->SetToEnd();
  horses->MoveBy(0);
  EXPECT_TRUE(horses->IsEOF());
  horses->SetToBegin();
  horses->MoveBy(0);
  EXPECT_TRUE(horses->IsBOF());
  horses->EmptyTable();
  EXPECT_FALSE(horses->SetToRecordNumber(0));
}

TEST_P(TRemoteCursorTest, IndexesComeAndGo) {
  TIndexDesc index = Index("Newest", {2});
  index.Descending = true;
  int percent = 0;
  horses->OnIndexProgress = [&](TDataCursor&, int done) { percent = done; };
  horses->AddIndex(Index("Other", {1}));
  horses->AddIndex(index);
  EXPECT_EQ(percent, 100);
  horses->DeleteIndex("Other");
  horses->SetIndexName("Newest");
  // The marks run like the numbers, and percent serves as the value buffer now that the progress
  // has been checked. Descending from mark 3 without an end, the range holds 3, 2 and 1.
  horses->SetFieldValue(2, record.data(), &(percent = 3));
  horses->SetRangeToRecords(record.data(), 1, nullptr, 0);
  horses->SetToBegin();
  EXPECT_EQ(horses->GetRecordCount(), 3);
  EXPECT_EQ(Next(), 3);
}

TEST_P(TRemoteCursorTest, EachRoutineHasItsSay) {
  const auto every = [&](int step) {
    TFilter& filter = horses->AddFilter([=](TDataCursor&, const std::uint8_t*, int at) { return at % step == 0; }, {});
    horses->ActivateFilter(&filter);
    return &filter;
  };
  TFilter* second = every(2);
  every(3);
  // 6, 12, 18, 24 and 30 pass both routines; without the first, the ten multiples of 3 remain.
  EXPECT_EQ(horses->GetRecordCount(), 5);
  horses->DropFilter(second);
  EXPECT_EQ(horses->GetRecordCount(), 10);
}

TEST_P(TRemoteCursorTest, WholeTables) {
  EXPECT_EQ(horses->GetTextIndexParams().StopWords.Count(), GetParam() < 30400 ? 0 : 1);
  horses->EmptyTable();
  horses->SetSuppressAutoInc(true);
  // With auto-increment suppressed, the 500 set here is kept and becomes the table's last number,
  // which has to survive closing and renaming.
  record::SetIdentity(record.data(), 500);
  Append(7);
  horses->FlushBuffers(true, {});
  EXPECT_EQ(horses->GetTableRecordCount(), 1);
  EXPECT_EQ(horses->GetLastAutoInc(), 500);
  horses->CloseCursor();
  horses->RenameTable("Ponies");
  EXPECT_FALSE(database->TableExists("Horses", false));
  EXPECT_TRUE(Cursor("Ponies")->VerifyRepairTable(true, false, false));
  EXPECT_EQ(Cursor("Ponies")->GetLastAutoInc(), 500);
}

}  // namespace
