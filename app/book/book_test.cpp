#include <sys/wait.h>
#include <unistd.h>

#include "app/book/book_testing.h"
#include "db/storage/physical_file.h"
#include "platform/core/clock.h"
#include "platform/core/files.h"

namespace {

using TValues = TTestBook::TValues;

TEST_F(TBookTest, FirstStartMakesAllTables) {
  const std::pair<TmeEngineTable*, int> versions[] = {{book->UserTable, 1},
                                                      {book->ResultsTable, 4},
                                                      {book->UserShowTable, 2},
                                                      {book->JournalTable, 0},
                                                      {book->HorsesTable, 0}};
  for (const auto& [table, minor] : versions) {
    EXPECT_EQ(table->UserMajorVersion(), 3) << table->TableName();
    EXPECT_EQ(table->UserMinorVersion(), minor) << table->TableName();
  }
  ASSERT_EQ(book->PointSystemsTable->RecordCount(), 3);
  ASSERT_TRUE(book->PointSystemsTable->FindKey({1}));
  EXPECT_EQ(book->PointSystemsTablePointSystem->AsString(), "Points are Not Used");
  EXPECT_FALSE(book->PointSystemsTableCanDelete->AsBoolean());
  ASSERT_TRUE(book->PointSystemsTable->FindKey({3}));
  EXPECT_EQ(book->PointsForPlace(1) * 100 + book->PointsForPlace(8), 801);
  EXPECT_EQ(book->PointsForPlace(0) + book->PointsForPlace(9), 0);
  ASSERT_TRUE(book->CostCategoriesTable->FindKey({1}));
  EXPECT_EQ(book->CostCategoriesTableCategory->AsString(), "Class Fees");

  Open();
  EXPECT_EQ(book->Listed, (std::vector<std::string>{"Anna", "Bob"}));
  EXPECT_EQ(book->PointSystemsTable->RecordCount(), 3);
  EXPECT_TRUE(book->AllTablesInBrowseMode());
}

TEST_F(TBookTest, PasswordsAreKeptAsHashes) {
  EXPECT_TRUE(book->UserTableWantPassword->AsBoolean());
  EXPECT_FALSE(book->HasPassword());
  book->SetPassword("Saddle", true);
  Open();
  EXPECT_TRUE(book->HasPassword());
  EXPECT_TRUE(book->PasswordIs("sADDLE"));
  EXPECT_FALSE(book->PasswordIs("saddles"));
  EXPECT_TRUE(book->UserTablePassword->IsNull());
  book->SetPassword("", false);
  EXPECT_FALSE(book->HasPassword());
  EXPECT_FALSE(book->PasswordIs(""));
}

// Anna is writing in her journal when Bob takes over.
TEST_F(TBookTest, EachUserSeesHisOwnRows) {
  const auto write = [&](const TVariant& day, const char* text) {
    book->JournalTable->Append();
    book->Set(*book->JournalTable, {{"UserNum", book->UserTableUserNum->Value()}, {"Date", day}, {"Memo", text}});
  };
  write(Day(5, 8), "rain");
  book->JournalTable->Post();
  write(TVariant::OfDate(EncodeDate(9999, 12, 31)), "sun");
  book->Windows.clear();
  GoTo("Bob");
  EXPECT_EQ(book->Windows, "close reopen ");
  EXPECT_EQ(book->JournalTable->RecordCount(), 0);
  write(Day(5, 8), "snow");
  book->JournalTable->Post();
  GoTo("Anna");
  EXPECT_EQ(book->JournalTable->RecordCount(), 2);
  EXPECT_EQ(book->JournalTableMemo->AsString(), "rain");
}

TEST_F(TBookTest, VisitsLimitResultsCostsAndShow) {
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}, {{"ClassNum", 2}, {"DudidNum", 2}}}, {{{"CostNum", 2}}});
  Write(Day(6, 1), 2, {{{"ClassNum", 3}, {"DudidNum", 1}}});
  GoTo("Bob");
  EXPECT_EQ(book->ResultsTable->RecordCount() + book->UserShowTable->RecordCount(), 0);
  Write(Day(5, 8), 2, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  GoTo("Anna");
  book->UserShowTable->First();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 2);
  EXPECT_EQ(book->UserCostsTable->RecordCount(), 1);
  EXPECT_EQ(book->ShowTableShow->AsString(), "Spring Fair");
  EXPECT_EQ(book->ResultsTableClassName->AsString() + book->ResultsTableDudidName->AsString(), "BarrelsStar");
  EXPECT_EQ(book->UserCostsTableCategory->AsString(), "Fuel");
  book->UserShowTable->Next();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 1);
  EXPECT_EQ(book->ShowTableShow->AsString(), "Autumn Cup");
  Write(Day(7, 1), 1, {});  // earlier versions stored visits without any class
  EXPECT_EQ(book->ShowTableShow->AsString(), "Spring Fair");
}

TEST_F(TBookTest, RepairComesBackToTheSameUserAndVisit) {
  GoTo("Bob");
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  Write(Day(6, 1), 2, {{{"ClassNum", 3}, {"DudidNum", 1}}});
  book->Windows.clear();
  EXPECT_TRUE(book->RepairAllTables());
  EXPECT_EQ(book->Windows, "");
  EXPECT_EQ(book->UserTableUser->AsString(), "Bob");
  EXPECT_EQ(book->ShowTableShow->AsString(), "Autumn Cup");
  EXPECT_EQ(book->UserShowTable->RecordCount(), 2);
  EXPECT_EQ(book->ResultsTable->RecordCount(), 1);
  EXPECT_TRUE(book->AllTablesInBrowseMode());
}

TEST_F(TBookTest, TellsWhoIsInTheWay) {
  int to_child[2], to_parent[2];
  ASSERT_EQ(pipe(to_child) + pipe(to_parent), 0);
  book.reset();
  Sessions().CloseAll();
  const int child = fork();
  char byte = 0;
  if (child == 0) {
    TOwned<TTestBook> other(new TTestBook(folder.Native));
    other->Name = "Bob";
    other->HorsesTable->FindKey({1});
    other->HorsesTable->Edit();
    [[maybe_unused]] auto done = write(to_parent[1], "x", 1) + read(to_child[0], &byte, 1);
    _exit(0);
  }
  ASSERT_EQ(read(to_parent[0], &byte, 1), 1);
  Open();
  GoTo("Anna");
  const auto start = TickCount();
  const auto save = [&] { return ErrorOf([&] { book->SaveVisit(); }); };
  book->NewVisit(Day(5, 8).AsDateTime(), 1);
  book->Insert(*book->VisitResultsTable, {{"ClassNum", 1}, {"DudidNum", 1}});
  const std::string before = Counters();
  EXPECT_EQ(save(), "Bob is writing in this book just now.\r\nPlease try again in a moment.");
  EXPECT_LT(TickCount() - start, 3000);
  EXPECT_EQ(Rows("Results") + Rows("UserShows"), 0);
  EXPECT_EQ(Counters(), before);
  EXPECT_EQ(ErrorOf([&] {
              book->HorsesTable->FindKey({1});
              book->HorsesTable->Edit();
            }),
            "Bob is writing in this book just now.\r\nPlease try again in a moment.");
  EXPECT_TRUE(book->EditingVisit());
  ASSERT_EQ(write(to_child[1], "x", 1), 1);
  waitpid(child, nullptr, 0);
  EXPECT_EQ(save(), "no error");
  EXPECT_EQ(Counters(), References());
}

// Four copies of the program are started at once on a computer that has no book yet.
TEST(Book, SeveralFirstStartsMakeOneBook) {
  TTestFolder folder;
  std::vector<int> children;
  for (int copy = 0; copy < 4; ++copy) {
    const int child = fork();
    if (child != 0) {
      children.push_back(child);
      continue;
    }
    try {
      TTestBook& book = *new TTestBook(folder.Native + "new/Data");
      _exit(book.PointSystemsTable->RecordCount() * 10 + book.CostCategoriesTable->RecordCount());
    } catch (const std::exception& error) {
      std::fprintf(stderr, "%s\n", error.what());
      _exit(1);
    }
  }
  for (const int child : children) {
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(WEXITSTATUS(status), 31);
  }
}

TEST_F(TBookTest, ADamagedBookIsRepaired) {
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}, {{"ClassNum", 2}, {"DudidNum", 1}}});
  book.reset();
  Sessions().CloseAll();
  const std::string file = folder.Native + "Results.IDX";
  std::string bytes = ReadFile(file);
  std::fill(bytes.begin() + 4096, bytes.end(), '\x7F');
  WriteFile(file, bytes);
  book.reset(new TTestBook);
  bool needs_repair = false;
  try {
    book->OpenBook(folder.Native);
    GoTo("Anna");
  } catch (const std::exception& error) {
    needs_repair = TBook::NeedsRepair(error);
  }
  EXPECT_TRUE(needs_repair);
  EXPECT_TRUE(book->RepairAllTables());
  book->OpenBook(folder.Native);
  EXPECT_EQ(book->ResultsTable->RecordCount(), 2);
}

// The first bytes of a data file say what all others mean.
TEST_F(TBookTest, TablesThatLostTheirBeginningKeepTheirRows) {
  book->JournalTable->Append();
  book->Set(*book->JournalTable, {{"UserNum", 1}, {"Date", Day(5, 8)}, {"Memo", "Star won!"}});
  book->JournalTable->Post();
  book.reset();
  Sessions().CloseAll();
  const std::string file = folder.Native + "Journal.DAT", whole = ReadFile(file);
  const auto open_and_repair = [&] {
    book.reset(new TTestBook);
    try {
      book->OpenBook(folder.Native);
      ADD_FAILURE() << "nobody noticed";
    } catch (const std::exception& error) {
      EXPECT_TRUE(TBook::NeedsRepair(error)) << error.what();
      EXPECT_EQ(TBook::DamagedTable(error), "Journal");
    }
    EXPECT_TRUE(book->RepairAllTables());
    book->OpenBook(folder.Native);
  };
  std::string kept = file + ".damaged";
  int repairs = 0;
  for (const auto& [from, to, byte] : {std::tuple{0, 127, '\0'}, {0, 127, '\x7F'}, {0, 2000, '\x01'}}) {
    std::string damaged = whole;
    std::fill(damaged.begin() + from, damaged.begin() + to, byte);
    WriteFile(file, damaged);
    open_and_repair();
    ASSERT_EQ(book->JournalTable->RecordCount(), 1) << to;
    EXPECT_EQ(book->JournalTableMemo->AsString(), "Star won!");
    EXPECT_TRUE(book->LostTables().empty());
    EXPECT_EQ(ReadFile(kept), damaged);
    EXPECT_EQ(ReadFile(file + ".damaged") == damaged, ++repairs == 1) << "the first one stays";
    kept = file + ".damaged" + std::to_string(repairs + 1);
    book.reset();
    Sessions().CloseAll();
  }

  // Nothing is left to read.
  WriteFile(file, whole.substr(0, 500));
  open_and_repair();
  EXPECT_EQ(book->LostTables(), std::vector<std::string>{"Journal"});
  book.reset();
  Sessions().CloseAll();
  const std::string texts = ReadFile(folder.Native + "Journal.BLB");
  DeleteFile(file);
  open_and_repair();
  EXPECT_EQ(book->LostTables(), std::vector<std::string>{"Journal"});
  EXPECT_EQ(ReadFile(folder.Native + "Journal.BLB.damaged"), texts);
  EXPECT_EQ(book->UserTable->RecordCount(), 2);
}

// Nothing of a visit is stored when the disk is full, and nothing of it is lost.
TEST_F(TBookTest, AFullDiskLeavesTheBookAsItWas) {
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  const std::string before = Counters();
  book->ChangeVisit();
  book->Insert(*book->VisitResultsTable, {{"ClassNum", 2}, {"DudidNum", 2}});
  int failures = 0;
  for (int full = 1;; full += 2, ++failures) {
    int writes = 0;
    SetWriteHook([&](int count) { return ++writes == full ? 0 : count; });
    const std::string error = ErrorOf([&] { book->SaveVisit(); });
    SetWriteHook(nullptr);
    if (error == "no error") break;
    ASSERT_EQ(Counters(), before) << full;
    ASSERT_EQ(book->ResultsTable->RecordCount(), 1) << full;
    ASSERT_EQ(book->VisitResultsTable->RecordCount(), 2) << full;
  }
  EXPECT_GT(failures, 5);
  EXPECT_EQ(book->ResultsTable->RecordCount(), 2);
  EXPECT_EQ(Counters(), References());
}

}  // namespace
