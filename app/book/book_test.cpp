#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>

#include "app/book/book_testing.h"
#include "db/cursor/processes_testing.h"
#include "db/storage/index_page.h"
#include "db/storage/journal_file.h"
#include "db/storage/physical_file.h"
#include "platform/core/clock.h"
#include "platform/core/files.h"

namespace {

using TValues = TTestBook::TValues;

TEST_F(TBookTest, FirstStartMakesAllTables) {
  for (TmeEngineTable* table :
       {book->UserTable, book->ResultsTable, book->UserShowTable, book->JournalTable, book->HorsesTable}) {
    EXPECT_EQ(table->UserMajorVersion(), 3) << table->TableName();
    EXPECT_EQ(table->UserMinorVersion(), table->NewUserMinorVersion()) << table->TableName();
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
  GoTo("Bob");
  EXPECT_FALSE(book->Gone) << "Anna comes back";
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
  EXPECT_EQ(book->ResultsTable->FieldByName("ClassName").AsString() + book->ResultsTableDudidName->AsString(),
            "BarrelsStar");
  EXPECT_EQ(book->UserCostsTable->FieldByName("Category").AsString(), "Fuel");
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
  EXPECT_TRUE(book->RepairAllTables());
  EXPECT_FALSE(book->Gone);
  EXPECT_EQ(book->UserTableUser->AsString(), "Bob");
  EXPECT_EQ(book->ShowTableShow->AsString(), "Autumn Cup");
  EXPECT_EQ(book->UserShowTable->RecordCount(), 2);
  EXPECT_EQ(book->ResultsTable->RecordCount(), 1);
  EXPECT_TRUE(book->AllTablesInBrowseMode());
}

TEST_F(TBookTest, TellsWhoIsInTheWay) {
  const TSharedMemory<std::atomic<int>> step;
  const auto wait_for = [&](int value) {
    while (*step < value) usleep(1000);
  };
  book.reset();
  Sessions().CloseAll();
  TWorker worker([&] {
    TOwned<TTestBook> other(new TTestBook(folder.Native));
    other->Name = "Bob";
    other->HorsesTable->Edit();  // so that his name is known
    other->Database->StartTransaction();
    *step = 1;
    wait_for(2);
  });
  wait_for(1);
  Open();
  GoTo("Anna");
  const auto save = [&] { return ErrorOf([&] { book->SaveVisit(); }); };
  book->NewVisit(Day(5, 8).AsDateTime(), 1);
  book->Insert(*book->VisitResultsTable, {{"ClassNum", 1}, {"DudidNum", 1}});
  const std::string before = Counters();
  const auto start = TickCount();
  EXPECT_EQ(save(), "Bob is writing in this book just now.\r\nPlease try again in a moment.");
  EXPECT_LT(TickCount() - start, 3000);
  EXPECT_EQ(Rows("Results") + Rows("UserShows"), 0);
  EXPECT_EQ(Counters(), before);
  book->Name = "Bob";  // in a second window
  EXPECT_EQ(save(),
            "Another copy of Paddora is writing in this book just now.\r\nPlease try again in a moment, or save what "
            "is being written there.");
  EXPECT_TRUE(book->EditingVisit());
  *step = 2;
  EXPECT_TRUE(worker.Wait());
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
    for (const auto end = TickCount() + 60'000;;) {
      try {
        TTestBook& book = *new TTestBook(folder.Native + "new/Data");
        _exit(book.PointSystemsTable->RecordCount() * 10 + book.CostCategoriesTable->RecordCount());
      } catch (const std::exception& error) {  // on a slow machine it asks to try again
        if (dynamic_cast<const EBookBusy*>(&error) && TickCount() < end) continue;
        std::fprintf(stderr, "%s\n", error.what());
        _exit(1);
      }
    }
  }
  for (const int child : children) {
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(WEXITSTATUS(status), 31);
  }
}

// The folder of a book may be a link, and that may come from anybody.
TEST(Book, BeginsInNoFolderOfSomebodyElse) {
  const TTestFolder folder, elsewhere;
  std::filesystem::create_directory_symlink(elsewhere.Native, folder.Native + "Data");
  WriteFile(elsewhere.Native + "2019.DAT", "mine");
  EXPECT_NE(ErrorOf([&] { TTestBook(folder.Native + "Data/"); }).find("no book"), std::string::npos);
  EXPECT_EQ(ListFolder(elsewhere.Native).size(), 1u);
  DeleteFile(elsewhere.Native + "2019.DAT");
  for (int start = 0; start < 2; ++start) EXPECT_EQ(TTestBook(folder.Native + "Data/").UserTable->RecordCount(), 0);
  EXPECT_TRUE(FileExists(elsewhere.Native + "Users.DAT"));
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

// A disk wears out first where it is written most.
TEST_F(TBookTest, OpensWithoutAChangeJournalThatCannotBeRead) {
  book.reset();
  Sessions().CloseAll();
  DeleteFile(folder.Native + "Changes.journal");
  std::filesystem::create_directory(folder.Native + "Changes.journal");  // can be opened, but no more
  book.reset(new TTestBook);
  EXPECT_THROW(book->OpenBook(folder.Native), EEngineError);
  EXPECT_TRUE(book->RepairAllTables());
  EXPECT_EQ(book->RepairLosses(), "");
  GoTo("Anna");

  // Nor can one that somebody has forged.
  book.reset();
  Sessions().CloseAll();
  {
    TJournalFile journal(folder.Native + "Changes.journal");
    journal.Open(true);
    TJournalFile::THeader header = journal.ReadHeader();
    header.State = TJournalFile::UnderWay;
    TJournalFile::TSections sections(journal, header.Next, 0);
    const auto name = [&](std::size_t number, const std::string& file) {
      constexpr int begin = 2 * TJournalFile::BeginningSize;
      file.copy(reinterpret_cast<char*>(sections.Add(TJournalFile::File, number, 0, file.size(), begin + file.size()) +
                                        begin),
                file.size());
    };
    name(0, "Photos.DAT");
    sections.Add(TJournalFile::OldContents, 0, 0, 0, 0);
    name(1, "Horses.DAT");
    sections.Finish();
    journal.WriteHeader(header);
  }
  book.reset(new TTestBook);
  EXPECT_THROW(book->OpenBook(folder.Native), EEngineError);
  EXPECT_TRUE(book->RepairAllTables());
  GoTo("Anna");
}

// The first bytes of a data file say what all others mean.
TEST_F(TBookTest, TablesThatLostTheirBeginningKeepTheirRows) {
  book->JournalTable->Append();
  book->Set(*book->JournalTable, {{"UserNum", 1}, {"Date", Day(5, 8)}, {"Memo", "Star won!"}});
  book->JournalTable->Post();
  book->Insert(*book->JournalTable, {{"UserNum", 1}, {"Date", Day(5, 9)}});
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
  const std::size_t sector = (whole.size() / 4096 + 1) * 4096;  // as recovery tools fill it up
  for (const auto& [from, to, byte, size] : {std::tuple{0, 127, '\0', whole.size()},
                                             {0, 127, '\x7F', whole.size()},
                                             {0, 2000, '\x01', whole.size()},
                                             {0, 512, '\0', sector}}) {
    std::string damaged = whole;
    damaged.resize(size);
    std::fill(damaged.begin() + from, damaged.begin() + to, byte);
    WriteFile(file, damaged);
    open_and_repair();
    ASSERT_EQ(book->JournalTable->RecordCount(), 2) << to;
    EXPECT_EQ(book->JournalTableMemo->AsString(), "Star won!");
    EXPECT_EQ(book->RepairLosses().find("Nothing in"), std::string::npos);
    EXPECT_TRUE(std::ranges::any_of(std::filesystem::directory_iterator(folder.Native), [&](const auto& kept) {
      return kept.path().extension() == ".DBK" && ReadFile(kept.path()) == damaged;
    }));
    book.reset();
    Sessions().CloseAll();
  }

  // Nothing is left to read.
  WriteFile(file, whole.substr(0, 500));
  open_and_repair();
  EXPECT_NE(book->RepairLosses().find("Nothing in \"Journal\" could be read"), std::string::npos);
  book.reset();
  Sessions().CloseAll();
  const std::string texts = ReadFile(folder.Native + "Journal.BLB");
  DeleteFile(file);
  open_and_repair();
  EXPECT_NE(book->RepairLosses().find("Nothing in \"Journal\" could be read"), std::string::npos);
  EXPECT_EQ(ReadFile(folder.Native + "Journal.BLB.damaged2"), texts);
  EXPECT_EQ(book->UserTable->RecordCount(), 2);
}

// --- What a repair could not bring back ------------------------------------------------------------------------------

class TLossTest : public TBookTest {
 protected:
  TLossTest() {
    Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", 2}}, {{"ClassNum", 3}, {"DudidNum", 2}}},
          {{{"CostNum", 3}, {"Cost", 5}}});
    AddPage("diary of Anna");
    GoTo("Bob");
    Write(Day(6, 1), 2, {{{"ClassNum", 2}, {"DudidNum", 2}}});
    AddPage("diary of Bob");
  }
  void AddPage(const std::string& text, int day = 8) {
    book->Insert(*book->JournalTable,
                 {{"UserNum", book->UserTableUserNum->Value()}, {"Date", Day(5, day)}, {"Memo", text}});
  }
  // The book is closed, the files change, and it is opened again; repaired if it says so.
  void After(const std::function<void(const std::string& files)>& damage) {
    losses.clear();
    book.reset();
    Sessions().CloseAll();
    damage(folder.Native);
    book.reset(new TTestBook);
    try {
      book->OpenBook(folder.Native);
    } catch (const std::exception& error) {
      ASSERT_TRUE(TBook::NeedsRepair(error)) << error.what();
      book->RepairAllTables();
      losses = book->RepairLosses();
      book->OpenBook(folder.Native);
    }
  }

  // The book as it is now, and the folder with nothing but that again. Both while the book is closed.
  void KeepBackup() {
    book.reset();
    Sessions().CloseAll();
    std::filesystem::create_directory(Backup());
    CopyFiles(folder.Native, Backup());
  }
  void RestoreBackup() {
    for (const auto& file : std::filesystem::directory_iterator(folder.Native))
      if (!file.is_directory()) std::filesystem::remove(file);
    CopyFiles(Backup(), folder.Native);
  }

  std::string losses;  // told after the repair

 private:
  std::string Backup() const { return folder.Native + "whole"; }
  static void CopyFiles(const std::string& from, const std::string& to) {
    for (const auto& file : std::filesystem::directory_iterator(from))
      if (file.is_regular_file()) std::filesystem::copy(file, to);
  }
};

// Where a copy was cut off, short texts with much room behind them look like blocks of another size.
TEST_F(TLossTest, ACutOffFileOfTextsCostsNoRow) {
  for (int day = 1; day <= 200; ++day)
    book->Insert(*book->JournalTable,
                 {{"UserNum", 1}, {"Date", TVariant::OfDate(EncodeDate(2005, 1, 1) + day)}, {"Memo", "Sunny"}});
  const int rows = Rows("Journal");
  for (const std::size_t part : {2, 4}) {
    After([&](const std::string& files) {
      const std::size_t blocks = static_cast<std::size_t>(FileSize(files + "Journal.BLB")) / 512 - 1;
      std::filesystem::resize_file(files + "Journal.BLB", 512 + blocks / part * 512);
    });
    EXPECT_EQ(Rows("Journal"), rows) << losses;
    EXPECT_TRUE(book->JournalTable->Locate("Memo", {"Sunny"}));
  }
}

// Nor does a sound table whose texts stand in larger blocks than a new one's.
TEST_F(TLossTest, ARepairKeepsTheSizeOfBlocks) {
  book->CloseAllTables();
  TTableProperties properties = book->JournalTable->Properties();
  properties.BlobBlockSize = 1024;
  book->JournalTable->AlterTable(properties, -1, true);
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "");
  EXPECT_EQ(Rows("Journal"), 2);
  GoTo("Bob");
  EXPECT_TRUE(book->JournalTable->Locate("Memo", {"diary of Bob"}));
}

// The engine knows only how many bytes a field takes, the book what it is.
TEST_F(TLossTest, AWrongFieldTypeShutsNobodyOut) {
  constexpr std::size_t Header = 127, Field = 768, Type = 84;
  for (const auto& [table, field, type] : {std::tuple{"Journal", 0, '\0'},
                                           {"Journal", 1, '\x7F'},
                                           {"Journal", 2, '\x07'},
                                           {"Horses", 1, '\x02'},
                                           {"Users", 1, '\x05'}}) {
    SCOPED_TRACE(std::string(table) + " " + std::to_string(field));
    After([&, table = table, field = field, type = type](const std::string& files) {
      std::string bytes = ReadFile(files + table + ".DAT");
      bytes[Header + static_cast<std::size_t>(field) * Field + Type] = type;
      WriteFile(files + table + ".DAT", bytes);
    });
    GoTo("Anna");
    EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Anna");
    EXPECT_EQ(losses, "");
    EXPECT_EQ(Counters(), References());
  }
}

// The table then forgets numbers that its index still has.
TEST_F(TLossTest, ARepairIsAskedForOnce) {
  AddPage("deleted", 20);
  book->JournalTable->Delete();
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Journal.DAT");
    std::fill_n(bytes.begin(), 127, '\0');
    WriteFile(files + "Journal.DAT", bytes);
  });
  book.reset();
  Sessions().CloseAll();
  book.reset(new TTestBook);
  EXPECT_NO_THROW(book->OpenBook(folder.Native));
  EXPECT_EQ(Rows("Journal"), 2);
}

// A damaged byte may let a list go on from any number.
TEST_F(TLossTest, NumbersThatAListHasGivenStay) {
  After([](const std::string& files) {
    constexpr std::size_t HighestByte = 20;  // of the last number
    std::string bytes = ReadFile(files + "Horses.DAT");
    bytes[HighestByte] = 0x5C;
    WriteFile(files + "Horses.DAT", bytes);
  });
  const int horse = book->Add(*book->HorsesTable, "New");
  EXPECT_GT(horse, 1'000'000'000);
  GoTo("Anna");
  Write(Day(7, 1), 1, {{{"ClassNum", 1}, {"DudidNum", horse}}});
  const std::string references = References();
  book->RepairAllTables();
  EXPECT_EQ(References(), references);
}

// A piece of another file may look like the beginning of an old table without fields.
TEST_F(TLossTest, ADamagedBeginningIsNoOldTable) {
  constexpr std::size_t Version = 8, FieldCount = 23;
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Journal.DAT");
    bytes[Version] = 2;
    bytes[FieldCount] = bytes[FieldCount + 1] = 0;
    WriteFile(files + "Journal.DAT", bytes);
  });
  EXPECT_EQ(losses, "");
  EXPECT_EQ(Rows("Journal"), 2);
}

// A disk gives back a sector of something else.
TEST_F(TLossTest, WhatStandsInPlaceOfRowsIsToldAndHarmsNoWindow) {
  for (int day = 1; day <= 28; ++day) Write(Day(2, day), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"ClassFee", -5}}});
  const auto fees = [&] {
    const TOwned<TEngineTable> results(new TEngineTable(nullptr));
    results->SetDatabaseName(book->ResultsTable->DatabaseName());
    results->SetTableName("Results");
    double sum = 0;
    for (results->Open(); !results->Eof(); results->Next()) sum += results->FieldByName("ClassFee").AsFloat();
    return sum;
  };
  EXPECT_EQ(fees(), -140);
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Results.DAT");
    for (std::size_t at = bytes.size() - 1024; at < bytes.size() - 512; ++at)
      bytes[at] = static_cast<char>(0x5C + at % 7);
    WriteFile(files + "Results.DAT", bytes);
  });
  book->RepairAllTables();
  losses += book->RepairLosses();
  EXPECT_NE(losses.find("Results"), std::string::npos) << losses;
  EXPECT_GT(fees(), -141);
  EXPECT_LT(fees(), -100);
}

// Nor does a number below nothing stay.
TEST_F(TLossTest, ARepairLeavesNoReferenceToNothing) {
  Write(Day(2, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"JudgeNum1", -7}}});
  book->RepairAllTables();
  EXPECT_EQ(Orphans(), "");
}

// The riders' names have got a highest value, above which nobody is stored.
TEST_F(TLossTest, ADamagedLimitKeepsNobodyOut) {
  After([](const std::string& files) {
    WriteFile(files + "Users.DAT", ReadFile(files + "Users.DAT").replace(127 + 144, 64, 64, '\x01'));
  });
  book->RepairAllTables();
  book->AddUser("Carl");
  EXPECT_EQ(Rows("Users"), 3);
}

// A later version of the program may have added a field. Who goes back to this one keeps all rows.
TEST_F(TLossTest, ARepairKeepsWhatALaterVersionHasAdded) {
  TmeEngineTable& horses = *book->HorsesTable;
  const int rows = Rows("Horses");
  horses.Close();
  TRestructureFieldDefs& defs = horses.RestructureFieldDefs();
  defs.Update();
  TRestructureFieldDef def;
  def.Name = "Colour";
  def.FieldType = ftString;
  def.Size = 20;
  def.FieldNo = defs.NewFieldNo();
  defs.Add(def);
  horses.RestructureIndexDefs().Update();
  TTableProperties properties = horses.Properties();
  ++properties.UserMinorVersion;
  horses.AlterTable(properties, -1, true);
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "");
  EXPECT_EQ(Rows("Horses"), rows);
  EXPECT_GE(horses.FieldDefs().IndexOf("Colour"), 0);
}

// What the indexes are called, and what they are of, stands in their own file only.
TEST_F(TLossTest, DamagedIndexesGetTheirDefinitionsBack) {
  constexpr std::size_t Definitions = 14, Definition = 120, Fields = 54;
  const std::pair<std::size_t, std::size_t> damages[] = {
      {Definitions + Definition + 3, 1}, {Definitions + Definition + Fields, 1}, {100, 500}, {0, 4096}};
  KeepBackup();
  for (const char* name : {"Horses", "Shows", "Results", "Journal", "CostCategories"}) {
    for (const auto& [at, count] : damages) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(at));
      After([&, at = at, count = count](const std::string& files) {
        RestoreBackup();
        WriteFile(files + name + ".IDX", ReadFile(files + name + ".IDX").replace(at, count, count, '\x01'));
      });
      EXPECT_TRUE(book->RepairAllTables());
      EXPECT_EQ(Orphans(), "");
      EXPECT_EQ(Counters(), References());
      GoTo("Bob");
      EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Bob");
      EXPECT_EQ(book->ResultsTableDudidName->AsString(), "Fox");
      EXPECT_EQ(book->ShowTableShow->AsString(), "Autumn Cup");
    }
  }
}

std::size_t FirstRow(const std::string& data_file) {
  TDataHeader header;
  header.ReadFrom(reinterpret_cast<const std::uint8_t*>(data_file.data()));
  return DataHeaderSize + header.FieldCount * FieldDescSize;
}

// A sector of zeros, and bits that have turned over.
TEST_F(TLossTest, DamagedRowsShutNobodyOut) {
  KeepBackup();
  After([&](const std::string& files) {
    std::string bytes = ReadFile(files + "Users.DAT");
    const std::size_t row = FirstRow(bytes), size = (bytes.size() - row) / 2;
    WriteFile(files + "Users.DAT", bytes.replace(row, size, size, '\0'));
  });
  EXPECT_EQ(book->Listed, (std::vector<std::string>{"Bob", "Rider 1"}));
  EXPECT_NE(losses, "");

  // Behind 9 bytes come the rider and the day, each with its null byte.
  for (const std::string name : {"Journal", "UserShows", "Results", "UserCosts"}) {
    for (const std::size_t at : {9u, 13u, 14u, 18u}) {
      SCOPED_TRACE(name + " " + std::to_string(at));
      After([&](const std::string& files) {
        RestoreBackup();
        std::string bytes = ReadFile(files + name + ".DAT");
        bytes[FirstRow(bytes) + at] ^= at == 9 || at == 14 ? '\x01' : '\x80';
        WriteFile(files + name + ".DAT", bytes);
      });
      EXPECT_TRUE(book->RepairAllTables());
      EXPECT_EQ(Orphans(), "");
      EXPECT_EQ(Counters(), References());
      EXPECT_EQ(Rows("Journal") * 100 + Rows("Results") * 10 + Rows("UserCosts"), 231);
    }
  }
}

// A window shows only what has a rider and a day.
TEST_F(TLossTest, WhatHasLostItsRiderOrItsDayIsFoundAgain) {
  constexpr std::size_t NoRider = 9, NoDay = 14, FarAway = 18;  // null bytes, and the highest one of the day
  KeepBackup();
  for (const std::size_t at : {NoRider, NoDay, FarAway}) {
    SCOPED_TRACE(at);
    After([&](const std::string& files) {
      RestoreBackup();
      std::string bytes = ReadFile(files + "Journal.DAT");
      bytes[FirstRow(bytes) + at] ^= at == FarAway ? '\x80' : '\x01';
      WriteFile(files + "Journal.DAT", bytes);
    });
    book->RepairAllTables();
    GoTo(at == NoRider ? "Unknown Rider" : "Anna");
    EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Anna");
    EXPECT_EQ(book->JournalTableDate->AsString(), at == NoRider ? "5/8/2004" : "1/1/1900");
  }
}

TEST_F(TLossTest, TryTwoStrayResults) {
  const auto dump = [&](const char* when) {
    std::printf("--- %s\n", when);
    for (const char* name : {"Users", "UserShows", "Results", "UserCosts", "Journal"}) {
      TOwned<TEngineTable> table(new TEngineTable(nullptr));
      table->SetDatabaseName("DudidData");
      table->SetTableName(name);
      table->Open();
      for (; !table->Eof(); table->Next()) {
        std::printf("%s:", name);
        for (const char* f : {"User", "UserNum", "Date", "ShowNum", "ClassNum", "CostNum"})
          if (auto* field = table->FindField(f)) std::printf(" %s=%s", f, field->AsString().c_str());
        std::printf("\n");
      }
    }
  };
  GoTo("Anna");
  Write(Day(5, 20), 1,
        {{{"ClassNum", 1}, {"DudidNum", 1}},
         {{"ClassNum", 2}, {"DudidNum", 1}},
         {{"ClassNum", 3}, {"DudidNum", 1}},
         {{"ClassNum", 1}, {"DudidNum", 2}},
         {{"ClassNum", 2}, {"DudidNum", 2}},
         {{"ClassNum", 3}, {"DudidNum", 2}}});
  dump("before");
  KeepBackup();
  After([&](const std::string& files) {
    RestoreBackup();
    for (const char* name : {"Journal", "UserShows"}) {
      std::string bytes = ReadFile(files + name + std::string(".DAT"));
      bytes[FirstRow(bytes) + 9] ^= '\x01';
      WriteFile(files + name + std::string(".DAT"), bytes);
    }
    WriteFile(files + "Users.DAT", "rubbish");
  });
  dump("Users lost, strays");
  std::printf("%s\n%s\n%s\n%s\n", losses.c_str(), Counters().c_str(), References().c_str(), Orphans().c_str());
  book->AddUser("New");
  std::printf("New is %d\n", (int)book->UserTableUserNum->AsInteger());
  for (int i = 0; i < 2; ++i) {
    const std::string before = Counters() + std::to_string(Rows("Users"));
    book->RepairAllTables();
    EXPECT_EQ(before, Counters() + std::to_string(Rows("Users")));
    EXPECT_EQ(book->RepairLosses(), "");
  }
}

// The number of a show stands in a visit and in its classes. One of the two is still right.
TEST_F(TLossTest, ADamagedNumberOfAShowComesBack) {
  KeepBackup();
  for (const auto& [name, at] : {std::pair{"UserShows", 20u}, {"Results", 25u}, {"UserCosts", 25u}}) {
    SCOPED_TRACE(name);
    After([&, name = name, at = at](const std::string& files) {
      RestoreBackup();
      std::string bytes = ReadFile(files + name + ".DAT");
      bytes[FirstRow(bytes) + at] ^= '\x40';
      WriteFile(files + name + ".DAT", bytes);
    });
    EXPECT_NE(Orphans(), "");
    book->RepairAllTables();
    EXPECT_EQ(Orphans(), "");
    EXPECT_EQ(Rows("Shows"), 2);
  }
}

// The first rider's only photo lies between those of others, where no start looks but to show it.
TEST_F(TLossTest, ADamagedPhotoAsksForARepairAtTheStart) {
  for (const char* name : {"Aaron", "Zoe"}) book->AddUser(name);
  for (const int user : {1, 3, 4}) book->Insert(*book->PhotoTable, {{"UserNum", user}, {"Photo", "star.jpg"}});
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Photos.DAT");
    const std::size_t row = FirstRow(bytes), size = (bytes.size() - row) / 3;
    WriteFile(files + "Photos.DAT", bytes.replace(row + size, size, size, '\0'));
  });
  EXPECT_NE(losses, "");
  EXPECT_EQ(book->Listed, (std::vector<std::string>{"Aaron", "Anna", "Bob", "Zoe"})) << "nobody twice";
}

// Whatever becomes of a list, nobody else's results, visits or diary get its next name.
TEST_F(TLossTest, WhatIsStillInUseKeepsItsNumber) {
  const std::function<void(const std::string&)> damages[] = {
      [](const std::string& file) { WriteFile(file + ".DAT", std::string(3000, 'x')); },
      [](const std::string& file) { WriteFile(file + ".DAT", ""); },
      [](const std::string& file) { DeleteFile(file + ".DAT"); },
      [](const std::string& file) { WriteFile(file + ".DAT", std::string(200, '\0')), DeleteFile(file + ".IDX"); },
      [](const std::string& file) {
        for (const char* extension : {".DAT", ".IDX", ".BLB"}) DeleteFile(file + extension);
      }};
  KeepBackup();
  for (const char* name :
       {"Horses", "Classes", "Judges", "Shows", "PointSystems", "CostCategories", "Users", "UserShows"}) {
    for (const auto& damage : damages) {
      SCOPED_TRACE(name);
      After([&](const std::string& files) {
        RestoreBackup();
        damage(files + name);
      });
      EXPECT_EQ(Orphans(), "");
      EXPECT_EQ(Counters(), References());
      EXPECT_EQ(Rows("UserShows") * 10 + Rows("Users"), 22);
      EXPECT_EQ(book->PointSystemsTable->RecordCount(), 3);
    }
  }
}

// A folder that is kept in step with another computer brings back an older copy of a table, or of one of its files.
TEST_F(TLossTest, AnOlderCopyOfAFileHidesNothing) {
  KeepBackup();
  Open();
  book->AddUser("Carl");
  for (TmeEngineTable* list : {book->HorsesTable, book->ClassTable, book->JudgesTable, book->ShowTable})
    book->Add(*list, "Newest");
  GoTo("Carl");
  AddPage("diary of Carl");
  Write(Day(7, 1), 3, {{{"ClassNum", 4}, {"DudidNum", 3}, {"JudgeNum1", 4}}});
  book.reset();
  Sessions().CloseAll();
  std::map<std::string, std::string> now;
  for (const TFolderEntry& entry : ListFolder(folder.Native))
    if (!entry.Folder) now[entry.Name] = ReadFile(folder.Native + entry.Name);

  for (const char* name : {"Users", "Horses", "Classes", "Judges", "Shows", "UserShows", "Results", "Journal"}) {
    for (const bool whole : {false, true}) {
      if (whole && (name == std::string("Results") || name == std::string("Journal"))) continue;  // nothing tells
      SCOPED_TRACE(std::string(name) + (whole ? "" : ".IDX"));
      After([&](const std::string& files) {
        for (const auto& [file, bytes] : now) WriteFile(files + file, bytes);
        for (const char* extension : {".DAT", ".IDX"})
          if (whole || extension == std::string(".IDX"))
            WriteFile(files + name + extension, ReadFile(files + "whole/" + name + extension));
      });
      if (whole) book->RepairAllTables();
      EXPECT_EQ(Orphans(), "");
      EXPECT_EQ(Counters(), References());
      EXPECT_EQ(Rows("Users") * 100 + Rows("Results") * 10 + Rows("Journal"), 343);
    }
  }
}

// The highest bit of the first horse's counter, which is the last thing in its row, has turned over.
TEST_F(TLossTest, AnyCounterIsCountedAnew) {
  After([](const std::string& files) {
    std::string bytes = ReadFile(files + "Horses.DAT");
    const std::size_t first = FirstRow(bytes), size = (bytes.size() - first) / 2;
    bytes[first + size - 1] ^= '\x80';
    WriteFile(files + "Horses.DAT", bytes);
  });
  book->RepairAllTables();
  EXPECT_EQ(Counters(), References());
}

TEST_F(TLossTest, ADamagedPageShowsNobodyAnotherOnesBook) {
  for (const auto& [user, photo] : {std::pair(1, "anna.jpg"), {2, "bob.jpg"}})
    for (int i = 0; i < 60; ++i) book->Insert(*book->PhotoTable, {{"UserNum", user}, {"Photo", photo}});
  After([&](const std::string& files) {
    std::string bytes = ReadFile(files + "Photos.DAT");
    std::fill_n(bytes.begin() + static_cast<std::ptrdiff_t>(bytes.find("bob.jpg") / 4096 * 4096), 4096, '\0');
    WriteFile(files + "Photos.DAT", bytes);
  });
  book->RepairAllTables();
  for (const char* user : {"Bob", "Anna"}) {
    GoTo(user);
    for (TmeEngineTable* table : {book->JournalTable, book->PhotoTable, book->UserShowTable, book->ResultsTable})
      EXPECT_TRUE(table->IsEmpty() || table->FieldByName("UserNum").Value() == book->UserTableUserNum->Value())
          << user << ": " << table->TableName();
  }
}

// The stick was pulled out too early.
TEST_F(TLossTest, ACopyThatBrokeOffSaysWhatIsMissing) {
  After([](const std::string& files) {
    for (const TFolderEntry& entry : ListFolder(files))
      if (!entry.Folder && entry.Name > "Judges") DeleteFile(files + entry.Name);
  });
  for (const char* part : {"PointSystems", "Results", "UserShows", "Users"})
    EXPECT_NE(book->RepairLosses().find(part), std::string::npos) << part;
  EXPECT_EQ(book->RepairLosses().find("Journal"), std::string::npos);
  After([](const std::string&) {});
  EXPECT_EQ(book->RepairLosses(), "");

  After([](const std::string& files) {  // in the middle of a file, which leads to a repair
    for (const TFolderEntry& entry : ListFolder(files))
      if (!entry.Folder && entry.Name > "Shows.DAT") DeleteFile(files + entry.Name);
    WriteFile(files + "Shows.DAT", ReadFile(files + "Shows.DAT").substr(0, 300));
  });
  for (const char* part : {"UserShows", "Users"}) EXPECT_NE(losses.find(part), std::string::npos) << losses;
}

TEST_F(TLossTest, LostNamesAreNumbersThatCanBeChanged) {
  book->Insert(*book->PhotoTable, {{"UserNum", 4}, {"Photo", "star.jpg"}});  // of somebody who has nothing else
  After([](const std::string& files) {
    WriteFile(files + "Unsaved-5-JournalForm-1", "a page of somebody who had no other");
    WriteFile(files + "Users.DAT", "rubbish");
    WriteFile(files + "Horses.DAT", "rubbish");
  });
  EXPECT_EQ(book->Listed, (std::vector<std::string>{"Rider 1", "Rider 2", "Rider 4", "Rider 5"}));
  EXPECT_EQ(losses,
            "Nothing in \"Users, Horses\" could be read any more, so it begins anew.\r\n"
            "Some names were lost. Others stand in their place, such as \"Horse 1\", \"Rider 1\" or \"Unknown Rider\". "
            "Please give them their names again.\r\nThe files from before are kept in\r\n" +
                folder.Native + "\r\nHorses.DAT.damaged, Horses.IDX.damaged");
  GoTo("Rider 1");
  EXPECT_FALSE(book->HasPassword() || book->UserTableWantPassword->AsBoolean());
  EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Anna");
  EXPECT_EQ(book->ResultsTableDudidName->AsString(), "Horse 1");
  book->AddUser("Carl");
  EXPECT_EQ(book->UserTableUserNum->AsInteger(), 6);
  EXPECT_EQ(book->JournalTable->RecordCount(), 0);
  EXPECT_EQ(book->Add(*book->HorsesTable, "Newcomer"), 3);
}

// Whenever the program is killed in a repair, the next start does what is left of it.
TEST_F(TLossTest, ARepairThatIsCutOffLosesNoNumber) {
  KeepBackup();
  int kills = 0;
  for (int stop = 1;; stop += 3 + stop / 3, ++kills) {
    book.reset();
    Sessions().CloseAll();
    RestoreBackup();
    for (const char* name : {"Horses.DAT", "Users.DAT"}) WriteFile(folder.Native + name, std::string(3000, 'x'));
    const int child = fork();
    if (child == 0) {
      TTestBook& other = *new TTestBook;
      ErrorOf([&] { other.OpenBook(folder.Native); });
      int writes = 0;
      SetWriteHook([&](int count) {
        if (++writes == stop) raise(SIGKILL);
        return count;
      });
      other.RepairAllTables();
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    After([](const std::string&) {});
    ASSERT_EQ(Orphans(), "") << stop;
    ASSERT_EQ(Counters(), References()) << stop;
    ASSERT_EQ(Rows("Users"), 2) << stop;
    if (WIFEXITED(status)) break;
  }
  EXPECT_GT(kills, 5);
}

TEST_F(TLossTest, CutTextsAreToldWithTheirCopies) {
  const std::string page(4000, 'a');
  for (int day = 9; day < 12; ++day) AddPage(page, day);
  std::string first;
  After([&](const std::string& files) {
    const std::string texts = ReadFile(files + "Journal.BLB");
    first = texts.substr(0, texts.size() / 2);
    WriteFile(files + "Journal.BLB", first);
  });
  const std::string cut = "Something in \"Journal\" could not be read any more and is lost.\r\n";
  EXPECT_TRUE(losses.starts_with(cut) && losses.find("Journal~1.BBK") != losses.npos) << losses;
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "") << "nothing new";

  After([&](const std::string& files) {
    std::string texts = ReadFile(files + "Journal.BLB");
    std::fill(texts.begin() + 1000, texts.begin() + 4000, '\xFF');
    WriteFile(files + "Journal.BLB", texts);
  });
  book->RepairAllTables();
  losses = book->RepairLosses();
  EXPECT_TRUE(losses.starts_with(cut) && losses.find("Journal~2.BBK") != losses.npos) << losses;
  EXPECT_EQ(ReadFile(folder.Native + "Journal~1.BBK"), first) << "the first copies stay";
}

TEST_F(TLossTest, ATextWithoutItsLengthAsksForARepair) {
  After([](const std::string& files) {
    constexpr std::size_t Length = 512 + 14;  // of the first text
    WriteFile(files + "Journal.BLB", ReadFile(files + "Journal.BLB").replace(Length, 1, 1, '\0'));
  });
  GoTo("Anna");
  try {
    book->JournalTableMemo->AsString();
    ADD_FAILURE() << "nobody noticed";
  } catch (const std::exception& error) {
    EXPECT_TRUE(TBook::NeedsRepair(error)) << error.what();
  }
  book->RepairAllTables();
  EXPECT_EQ(book->JournalTableMemo->AsString(), "diary of Anna");
}

// Results keep the number of a point system that was deleted.
TEST_F(TLossTest, WhatWasDeletedIsNotLost) {
  Write(Day(7, 1), 1, {{{"ClassNum", 1}, {"DudidNum", 1}, {"PointSystemNum", 3}}});
  ASSERT_TRUE(book->PointSystemsTable->FindKey({3}));
  book->DeleteListRow(*book->PointSystemsTable);
  book->RepairAllTables();
  EXPECT_EQ(book->RepairLosses(), "");
  EXPECT_EQ(book->PointSystemsTable->RecordCount(), 2);
}

// No index tells what stood where the file ends now.
TEST_F(TLossTest, ALostRecordIsToldAlsoWithoutIndexes) {
  After([](const std::string& files) {
    WriteFile(files + "Journal.DAT", ReadFile(files + "Journal.DAT").substr(0, FileSize(files + "Journal.DAT") - 5));
    const std::string index = ReadFile(files + "Journal.IDX");
    WriteFile(files + "Journal.IDX", index.substr(0, PageSize) + std::string(index.size() - PageSize, '\x5A'));
  });
  EXPECT_EQ(Rows("Journal"), 1);
  EXPECT_TRUE(losses.starts_with("Something in \"Journal\" could not be read any more and is lost.")) << losses;
}

// The index of so many riders has several pages, and the menu is half filled when a damaged one comes.
TEST_F(TLossTest, EachRiderIsListedOnce) {
  for (int i = 0; i < 300; ++i) book->AddUser("Rider" + std::to_string(1000 + i));
  book.reset();
  Sessions().CloseAll();
  const std::string whole = ReadFile(folder.Native + "Users.IDX");
  for (std::size_t page = 2 * PageSize; page < whole.size(); page += PageSize) {
    After([&](const std::string& files) {
      WriteFile(files + "Users.IDX", std::string(whole).replace(page, PageSize, PageSize, '\x5A'));
    });
    EXPECT_EQ(book->Listed.size(), 302u) << page;
  }
}

// A table that has lost its beginning is written anew: not while somebody reads in it.
TEST_F(TLossTest, NothingIsWrittenAnewUnderAnotherCopy) {
  std::string damaged;
  book.reset();
  Sessions().CloseAll();
  damaged = ReadFile(folder.Native + "Journal.DAT").replace(0, 127, 127, '\0');
  WriteFile(folder.Native + "Journal.DAT", damaged);
  TReaders other(folder.Native);
  other.SetName("Zoe");
  book.reset(new TTestBook);
  EXPECT_NE(ErrorOf([&] { book->OpenBook(folder.Native); }), "no error");
  EXPECT_EQ(ErrorOf([&] { book->RepairAllTables(); }),
            "This book is open in another copy of Paddora.\r\nPlease exit that one first.");
  EXPECT_TRUE(ReadFile(folder.Native + "Journal.DAT") == damaged);
}

// A book from a friend may hold links to anything.
TEST_F(TLossTest, WhatLinksLeadToStaysAsItIs) {
  const TTestFolder elsewhere;
  const std::string& other = elsewhere.Native;
  const std::string text(3000, 'x');
  int day = 8;
  for (const char* name :
       {"Judges.DAT", "Judges.IDX", "Journal.BLB", "Journal.IDX", "Readers.TXT", "Changes.journal"}) {
    SCOPED_TRACE(name);
    for (const auto& [size, hard] : {std::pair{3000u, false}, {5u, false}, {3000u, true}}) {
      After([&, size = size, hard = hard](const std::string& files) {
        WriteFile(other + "text", text.substr(0, size));
        DeleteFile(files + name);
        if (hard)
          std::filesystem::create_hard_link(other + "text", files + name);
        else
          std::filesystem::create_symlink(other + "text", files + name);
      });
      book->Add(*book->JudgesTable, "Ivy " + std::to_string(++day));
      AddPage("a new page", day);
      EXPECT_TRUE(ReadFile(other + "text") == text.substr(0, size));
      EXPECT_FALSE(std::filesystem::is_symlink(folder.Native + name));
      EXPECT_EQ(Orphans(), "");
    }
  }
}

// The texts may lie on a disk that is not connected just now.
TEST_F(TLossTest, ALinkThatLeadsNowhereWaits) {
  book.reset();
  Sessions().CloseAll();
  const std::string texts = folder.Native + "Journal.BLB";
  RenameFile(texts, texts + "2");
  std::filesystem::create_symlink("/nowhere/Journal.BLB", texts);
  book.reset(new TTestBook);
  EXPECT_EQ(ErrorOf([&] { book->OpenBook(folder.Native); }), texts + " is a link to a file that is not there.");
  std::filesystem::rename(texts + "2", texts);
  EXPECT_EQ(ErrorOf([&] { book->OpenBook(folder.Native); }), "no error");
}

// Nor does a pipe in the place of a file keep anybody waiting for ever.
TEST_F(TLossTest, APipeIsNoFile) {
  KeepBackup();
  for (const char* name : {"Horses.DAT", "Horses.IDX", "Journal.BLB", "Changes.journal", "Readers.TXT", "Repair.MRK"}) {
    SCOPED_TRACE(name);
    After([&](const std::string& files) {
      RestoreBackup();
      DeleteFile(files + name);
      mkfifo((files + name).c_str(), 0600);
    });
    EXPECT_EQ(Orphans(), "");
  }
}

// Bob has forgotten his password, and the disk is full. Anna's book stays open.
TEST_F(TBookTest, AForgottenPasswordMovesNobody) {
  SetWriteHook([](int) { return 0; });
  EXPECT_NE(ErrorOf([&] { book->TakeOffPassword("Bob"); }), "no error");
  SetWriteHook(nullptr);
  EXPECT_EQ(book->UserTableUser->AsString(), "Anna");
  EXPECT_TRUE(book->AllTablesInBrowseMode());
  EXPECT_TRUE(book->TakeOffPassword("Bob"));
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

  SetWriteHook([](int) { return 0; });
  const std::string error = ErrorOf([&] { book->RepairAllTables(); });
  SetWriteHook(nullptr);
  EXPECT_TRUE(error.starts_with("Paddora cannot write to")) << error;
}

}  // namespace
