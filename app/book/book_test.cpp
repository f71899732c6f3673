/*
 * Checks a book against real files in a test folder: what is stored, who may write, and what is
 * left after damage, a full disk or a second program. The fixture tests begin with an open book
 * that has Anna, Bob and their lists, while the plain tests make their own folders. Where users or
 * simultaneous starts matter, child processes open the same folder and answer by exit status.
 * Tests that change files by hand first drop the book and close the sessions, then start a new
 * book on the result.
 */
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>

#include "app/book/book_testing.h"
#include "db/cursor/processes_testing.h"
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
  // Two places in one number: 8 points for the first and 1 for the eighth make 8 * 100 + 1 = 801.
  // Places 0 and 9 lie just outside and bring nothing.
  EXPECT_EQ(book->PointsForPlace(1) * 100 + book->PointsForPlace(8), 801);
  EXPECT_EQ(book->PointsForPlace(0) + book->PointsForPlace(9), 0);
  ASSERT_TRUE(book->CostCategoriesTable->FindKey({1}));
  EXPECT_EQ(book->CostCategoriesTableCategory->AsString(), "Class Fees");

  // A second start must find the tables and not fill them again, so there are still 3 point
  // systems. Listed is empty in a new TTestBook, so both names come from the stored users.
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
  // Case does not count, but a letter too many does. The field for a readable password stays null
  // all the while.
  EXPECT_TRUE(book->PasswordIs("sADDLE"));
  EXPECT_FALSE(book->PasswordIs("saddles"));
  EXPECT_TRUE(book->UserTablePassword->IsNull());
  book->SetPassword("", false);
  EXPECT_FALSE(book->HasPassword());
  // Without a password nothing matches, not even the empty text that took it off.
  EXPECT_FALSE(book->PasswordIs(""));
}

// Anna is writing in her journal when Bob takes over.
TEST_F(TBookTest, EachUserSeesHisOwnRows) {
  // Leaves the new row unposted, so that a change of user can meet it half written.
  const auto write = [&](const TVariant& day, const char* text) {
    book->JournalTable->Append();
    book->Set(*book->JournalTable, {{"UserNum", book->UserTableUserNum->Value()}, {"Date", day}, {"Memo", text}});
  };
  write(Day(5, 8), "rain");
  book->JournalTable->Post();
  // This row is not posted here. Its date lies at the far end, so a range that stops too early
  // would hide it from the count of 2 below.
  write(TVariant::OfDate(EncodeDate(9999, 12, 31)), "sun");
  GoTo("Bob");
  EXPECT_FALSE(book->Gone) << "Anna comes back";
  EXPECT_EQ(book->JournalTable->RecordCount(), 0);
  write(Day(5, 8), "snow");
  book->JournalTable->Post();
  GoTo("Anna");
  // Rain and sun: going to Bob has stored the row that Anna was still writing. Bob's snow of the
  // same day is not among them.
  EXPECT_EQ(book->JournalTable->RecordCount(), 2);
  EXPECT_EQ(book->JournalTableMemo->AsString(), "rain");
}

TEST_F(TBookTest, VisitsLimitResultsCostsAndShow) {
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}, {{"ClassNum", 2}, {"DudidNum", 2}}}, {{{"CostNum", 2}}});
  Write(Day(6, 1), 2, {{{"ClassNum", 3}, {"DudidNum", 1}}});
  GoTo("Bob");
  // Counts are not negative, so a sum of 0 means that both tables are empty for Bob.
  EXPECT_EQ(book->ResultsTable->RecordCount() + book->UserShowTable->RecordCount(), 0);
  // The same day as Anna's first visit, with a class and horse that she used too. Her counts below
  // must not grow by it.
  Write(Day(5, 8), 2, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  GoTo("Anna");
  book->UserShowTable->First();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 2);
  EXPECT_EQ(book->UserCostsTable->RecordCount(), 1);
  EXPECT_EQ(book->ShowTableShow->AsString(), "Spring Fair");
  EXPECT_EQ(book->ResultsTable->FieldByName("ClassName").AsString() + book->ResultsTableDudidName->AsString(),
            "BarrelsStar");
  // Number 2 is Fuel, because the first start has already made \"Class Fees\" as number 1.
  EXPECT_EQ(book->UserCostsTable->FieldByName("Category").AsString(), "Fuel");
  book->UserShowTable->Next();
  EXPECT_EQ(book->ResultsTable->RecordCount(), 1);
  EXPECT_EQ(book->ShowTableShow->AsString(), "Autumn Cup");
  Write(Day(7, 1), 1, {});  // earlier versions stored visits without any class
  // The visit just saved is the current one, although it has no results; before, it was Autumn
  // Cup.
  EXPECT_EQ(book->ShowTableShow->AsString(), "Spring Fair");
}

TEST_F(TBookTest, RepairComesBackToTheSameUserAndVisit) {
  GoTo("Bob");
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}});
  // The second visit of the second user is current now. A repair that merely went to the first row
  // of each table would be noticed.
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
  // Step 1 says that the other copy is inside its transaction, and step 2 lets it finish.
  const TSharedMemory<std::atomic<int>> step;
  const auto wait_for = [&](int value) {
    while (*step < value) usleep(1000);
  };
  // Nothing is open here when the worker starts, so each side opens the book for itself.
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
  // Saving may wait a little for the other copy, but has to give up within three seconds.
  EXPECT_LT(TickCount() - start, 3000);
  EXPECT_EQ(Rows("Results") + Rows("UserShows"), 0);
  EXPECT_EQ(Counters(), before);
  // With equal names the message cannot tell the two apart by name, so it speaks of another copy.
  book->Name = "Bob";  // in a second window
  EXPECT_EQ(save(),
            "Another copy of Paddora is writing in this book just now.\r\nPlease try again in a moment, or save what "
            "is being written there.");
  EXPECT_TRUE(book->EditingVisit());
  *step = 2;
  EXPECT_TRUE(worker.Wait());
  // The same visit is saved at the third attempt without being entered again, since the two
  // refusals left it in editing.
  EXPECT_EQ(save(), "no error");
  EXPECT_EQ(Counters(), References());
}

// Four copies of the program are started at once. Each does the work, which returns the same in all of them.
void StartFour(const std::string& folder, int expected, const std::function<int(TTestBook& book, int copy)>& work) {
  std::vector<int> children;
  for (int copy = 0; copy < 4; ++copy) {
    const int child = fork();
    if (child != 0) {
      children.push_back(child);
      continue;
    }
    // A busy book is tried again for up to a minute, each time with a new TTestBook and the work
    // from its beginning. Any other exception ends the child with status 1.
    for (const auto end = TickCount() + 60'000;;) {
      try {
        // Leaves by _exit, so that the child neither returns into the parent's tests nor runs its
        // destructors. An exit status has 8 bits, so the result of work must lie between 0 and
        // 255.
        _exit(work(*new TTestBook(folder), copy));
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
    EXPECT_EQ(WEXITSTATUS(status), expected);
  }
}

TEST(Book, SeveralFirstStartsMakeOneBook) {
  const TTestFolder folder;
  StartFour(folder.Native + "new/Data", 31, [](TTestBook& book, int) {
    // 3 point systems and 1 cost category give 3 * 10 + 1 = 31. Had two starts both filled the
    // tables, it would be 62.
    return book.PointSystemsTable->RecordCount() * 10 + book.CostCategoriesTable->RecordCount();
  });
}

// A backup may be made of links.
void LinkFiles(const TTestFolder& folder, const TTestFolder& backup) {
  // Both names lead to the same bytes, so whatever is written in place under one name also changes
  // the other.
  for (const TFolderEntry& file : ListFolder(folder.Native))
    std::filesystem::create_hard_link(folder.Native + file.Name, backup.Native + file.Name);
}

// The first start gives the book files of its own, and nobody may open the old ones.
TEST(Book, SeveralStartsStayInOneBook) {
  // Which copy comes first is a matter of chance, so one round would prove little.
  for (int round = 0; round < 3; ++round) {
    const TTestFolder folder, backup;
    { const TTestBook book(folder.Native); }
    Sessions().CloseAll();
    LinkFiles(folder, backup);
    StartFour(folder.Native, 0, [](TTestBook& book, int copy) {
      // Keeps the book open while the other copies start. One that held on to replaced files would
      // then add its horse where nobody finds it.
      usleep(100'000);
      // The comma drops the number of the new horse, which differs between the copies, and returns
      // the 0 that StartFour expects from all.
      return TTestBook::Add(*book.HorsesTable, "Horse " + std::to_string(copy)), 0;
    });
    EXPECT_EQ(TTestBook(folder.Native).HorsesTable->RecordCount(), 4);
    Sessions().CloseAll();
  }
}

// Whether that user can write in the book, when he has started the program.
bool WritesAs(uid_t user, const std::string& folder) {
  const int child = fork();
  if (child == 0) {
    // The group goes first, because a process that has given up the superuser may no longer change
    // it. Status 2 means that this failed, 3 an error that no repair helps; 0 and 1 are the answer
    // itself.
    if (setresgid(user, user, user) != 0 || setresuid(user, user, user) != 0) _exit(2);
    auto* book = new TTestBook;
    try {
      book->OpenBook(folder);
    } catch (const std::exception& error) {
      if (!TBook::NeedsRepair(error)) _exit(3);
      book->RepairAllTables();
    }
    _exit(book->CanWrite());
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_LE(WEXITSTATUS(status), 1);
  return WEXITSTATUS(status) == 1;
}

// Two of a family share a folder, and one of them may only read the other one's files. They stay the other one's.
TEST(Book, TakesNoFilesAwayFromTheirOwner) {
  if (geteuid() != 0) GTEST_SKIP() << "only the superuser can act as somebody else";
  const TTestFolder folder, backup;
  { const TTestBook book(folder.Native); }
  Sessions().CloseAll();
  // The folder lets anybody make and delete files, but the files can only be read by others. So
  // the other user could replace them, though not write in them.
  chmod(folder.Native.c_str(), 0777);
  for (const TFolderEntry& file : ListFolder(folder.Native)) chmod((folder.Native + file.Name).c_str(), 0644);
  for (const bool linked : {false, true}) {
    // Linked once, in the second round only: a hard link cannot be made where the name exists
    // already.
    if (linked) LinkFiles(folder, backup);
    EXPECT_FALSE(WritesAs(65534, folder.Native));
    for (const TFolderEntry& file : ListFolder(folder.Native)) {
      struct stat info {};
      stat((folder.Native + file.Name).c_str(), &info);
      EXPECT_EQ(info.st_uid, 0u) << file.Name;
    }
  }
}

// Files are made anew when they are linked, and when a table was lost.
TEST(Book, NobodyElsesStartShutsItsOwnerOut) {
  if (geteuid() != 0) GTEST_SKIP() << "only the superuser can act as somebody else";
  constexpr uid_t owner = 65534, friend_of_hers = 65533, system = 0;
  for (const uid_t other : {friend_of_hers, system}) {
    const TTestFolder folder, backup;
    ASSERT_EQ(chown(folder.Native.c_str(), owner, owner), 0);
    EXPECT_TRUE(WritesAs(owner, folder.Native));
    chmod(folder.Native.c_str(), 0777);
    // The friend needs leave to write in the files; the superuser does not.
    if (other != system)
      for (const TFolderEntry& file : ListFolder(folder.Native)) chmod((folder.Native + file.Name).c_str(), 0666);
    LinkFiles(folder, backup);
    // The superuser's start has to make this table anew. If the new file were his alone, the
    // owner's next start would fail.
    if (other == system) DeleteFile(folder.Native + "Judges.DAT");
    EXPECT_TRUE(WritesAs(other, folder.Native));
    EXPECT_TRUE(WritesAs(owner, folder.Native)) << other;
  }
}

// The folder of a book may be a link, and that may come from anybody.
TEST(Book, BeginsInNoFolderOfSomebodyElse) {
  const TTestFolder folder, elsewhere;
  std::filesystem::create_directory_symlink(elsewhere.Native, folder.Native + "Data");
  WriteFile(elsewhere.Native + "2019.DAT", "mine");
  // A folder that holds a strange .DAT file but no book is refused, and nothing is added to it.
  EXPECT_NE(ErrorOf([&] { TTestBook(folder.Native + "Data/"); }).find("no book"), std::string::npos);
  EXPECT_EQ(ListFolder(elsewhere.Native).size(), 1u);
  DeleteFile(elsewhere.Native + "2019.DAT");
  // Once the folder is empty, the first start makes a book through the link and the second one
  // opens it.
  for (int start = 0; start < 2; ++start) EXPECT_EQ(TTestBook(folder.Native + "Data/").UserTable->RecordCount(), 0);
  EXPECT_TRUE(FileExists(elsewhere.Native + "Users.DAT"));
}

TEST_F(TBookTest, ADamagedBookIsRepaired) {
  Write(Day(5, 8), 1, {{{"ClassNum", 1}, {"DudidNum", 1}}, {{"ClassNum", 2}, {"DudidNum", 1}}});
  book.reset();
  Sessions().CloseAll();
  const std::string file = folder.Native + "Results.IDX";
  std::string bytes = ReadFile(file);
  // Spoils the index behind its first 4096 bytes and leaves the data file alone, so both rows can
  // be found again.
  std::fill(bytes.begin() + 4096, bytes.end(), '\x7F');
  WriteFile(file, bytes);
  book.reset(new TTestBook);
  bool needs_repair = false;
  try {
    book->OpenBook(folder.Native);
    // The damage may show on opening or only when Anna's rows are looked up; either will do.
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
  // The tables themselves were whole, so the repair has no loss to tell of.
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
      // The name stands behind two beginnings, so the section is begin + file.size() bytes long
      // and the name fills its end.
      constexpr int begin = 2 * TJournalFile::BeginningSize;
      file.copy(reinterpret_cast<char*>(sections.Add(TJournalFile::File, number, 0, file.size(), begin + file.size()) +
                                        begin),
                file.size());
    };
    name(0, "Photos.DAT");
    sections.Add(TJournalFile::OldContents, 0, 0, 0, 0);
    name(1, "Horses.DAT");
    sections.Finish();
    // Written last, when the sections are finished: it is the header that declares the journal
    // under way.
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
  // Opening has to fail and name the table as damaged. Then the repair runs on that same book,
  // which is opened again afterwards.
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
  // Rounds up to the next multiple of 4096, and a full multiple still grows: 5000 bytes become
  // 8192, and so do 4096.
  const std::size_t sector = (whole.size() / 4096 + 1) * 4096;  // as recovery tools fill it up
  // Each case fills the bytes from the first number up to, but not including, the second. The last
  // one also lengthens the file with zeros.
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
    // The damaged file is kept byte for byte under another name, so a repair destroys nothing that
    // could still be read.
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
  // Without their rows the texts belong to nobody, yet they are kept unchanged in a file beside
  // the book.
  EXPECT_EQ(ReadFile(folder.Native + "Journal.BLB.damaged2"), texts);
  EXPECT_EQ(book->UserTable->RecordCount(), 2);
}

// Bob has forgotten his password, and the disk is full. Anna's book stays open.
TEST_F(TBookTest, AForgottenPasswordMovesNobody) {
  // The hook answers how many bytes get written; 0 for each call acts as a full disk.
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
  // Lets one write fail per round, the 1st, 3rd, 5th and so on, until a save needs fewer writes
  // than that. If it needs 12, rounds 1 to 11 fail and 13 succeeds, which makes 6 failures.
  for (int full = 1;; full += 2, ++failures) {
    int writes = 0;
    SetWriteHook([&](int count) { return ++writes == full ? 0 : count; });
    const std::string error = ErrorOf([&] { book->SaveVisit(); });
    // Taken off before the checks, so that an ASSERT that leaves the test does not leave the disk
    // full for the clean-up.
    SetWriteHook(nullptr);
    if (error == "no error") break;
    ASSERT_EQ(Counters(), before) << full;
    ASSERT_EQ(book->ResultsTable->RecordCount(), 1) << full;
    // The entered visit still has both rows, so the next round can save it as it stands.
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
