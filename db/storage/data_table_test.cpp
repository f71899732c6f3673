/*
 * Puts tables through creation, renaming, locking, transactions and sudden ends, then checks what
 * a fresh session finds in the files. Many tests share one scheme: a write hook counts the writes
 * and makes the one numbered `stop` fail, and a loop raises `stop` until the operation gets
 * through, so the failure moves through it write by write. The hook and LockPatience lie outside
 * the fixture and act on whatever writes or locks next. Where a program must really die, the tests
 * fork, and the children leave by _exit.
 */
#include "db/storage/data_table.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <memory>
#include <random>
#include <thread>

#include "db/storage/physical_file.h"
#include "db/storage/table_testing.h"
#include "db/values/errors_testing.h"

namespace {

using TContents = std::map<int, int>;

class Tables : public ::testing::Test {
 protected:
  // Neither setting belongs to the fixture, so a hook left behind by a failed assertion would
  // spoil the next test's writes.
  void TearDown() override {
    SetWriteHook({});
    LockPatience = 98'300;
  }

  // In `Open()->Append(1)` the session is destroyed at the end of the statement, so a later
  // `Open()->Read()` starts from the files and not from what the writer had in memory.
  std::unique_ptr<TNotes> Open(const std::string& name = "Notes", bool exclusive = false) {
    auto notes = std::make_unique<TNotes>(folder, name);
    notes->Table.SetExclusive(exclusive);
    notes->Table.Open();
    return notes;
  }
  void Create(const std::string& name = "Notes") { TNotes(folder, name).Create(); }

  std::string Bytes(const std::string& file) {
    std::ifstream in(folder.Native + file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }

  TTestFolder folder;
};

// --- Opening, creating, renaming -----------------------------------------------------------------------------------

TEST_F(Tables, AreCreatedCompleteOrNotAtAll) {
  // If creation takes five writes, stops 1 to 5 each hit one of them; stop 6 is never reached, the
  // code is 0 and the loop ends.
  for (int stop = 1;; ++stop) {
    int writes = 0;
    // The hook is told how many bytes are to be written and answers how many get through; 0 acts
    // as a full disk.
    SetWriteHook([&](int count) { return ++writes == stop ? 0 : count; });
    const int code = CodeOf([&] { Create(); });
    SetWriteHook({});
    if (code == 0) break;
    EXPECT_TRUE(std::filesystem::is_empty(folder.Native)) << "after write " << stop;
  }
  EXPECT_EQ(Open()->Read(), TContents());

  try {
    Create("none\\Copy");
    ADD_FAILURE() << "there is no such folder";
  } catch (const EEngineError& error) {
    EXPECT_EQ(error.ErrorCode, ENGINE_OSENOENT);
    EXPECT_TRUE(error.TableName.ends_with("none\\Copy.DAT")) << error.TableName;
  }

  // Over an older one, which stays when the new one can't be made.
  Open()->Append(1);
  TTableDefinition impossible = TNotes::Definition();
  impossible.Primary.FieldNumbers[0] = 3;  // a BLOB
  EXPECT_EQ(CodeOf([&] { TNotes(folder).Table.CreateTable(impossible); }), ENGINE_SEARCHCOLREQD);
  EXPECT_EQ(Open()->Read().size(), 1u);
  Create();
  EXPECT_TRUE(Open()->Read().empty());
}

TEST_F(Tables, WriteWhatIsAskedWhenTheyAreExclusive) {
  Create();
  auto notes = Open("Notes", true);
  const std::string before = Bytes("Notes.DAT");
  notes->Append(1);
  // Opens are counted: with the one in Open() this makes two, so it takes two calls of Close to
  // close the table.
  notes->Table.Open();
  notes->Table.Close();
  EXPECT_TRUE(notes->Table.IsOpen()) << "one open is left";
  notes->Table.Close();
  EXPECT_NE(Bytes("Notes.DAT"), before);

  notes->Table.Open();
  const std::string saved = Bytes("Notes.DAT");
  notes->Table.MarkHeadersChanged(true, false, false);
  EXPECT_EQ(Bytes("Notes.DAT"), saved) << "a single change waits";
  // Marks kept in memory would be lost with the program, so only a limited number may wait; the
  // file has to be written by the 50,001st at the latest.
  for (int i = 0; i < 50'000; ++i) notes->Table.MarkHeadersChanged(true, false, false);
  EXPECT_NE(Bytes("Notes.DAT"), saved) << "not for ever";
  notes->Table.Close();
  EXPECT_EQ(Open()->Read(), (TContents{{1, 0}}));
}

TEST_F(Tables, LeaveTheFilesOfOthersAlone) {
  Create();
  const std::string before = Bytes("Notes.DAT");
  // A temporary table may not take over an existing name, and its failed creation must leave alone
  // the files it didn't make.
  TNotes mine(folder);
  mine.Table.SetTemporary(true);
  EXPECT_NE(CodeOf([&] { mine.Create(); }), 0);
  EXPECT_EQ(Bytes("Notes.DAT"), before);
}

TEST_F(Tables, SayThatTheDiskIsFullFromTheFirstChangeOn) {
  Create();
  std::filesystem::remove(folder.Native + "Changes.journal");
  auto notes = Open();
  // The first Append has to report the error itself, not leave it to a later call, and the same
  // session must work again once writes succeed.
  SetWriteHook([](int) { return 0; });
  EXPECT_EQ(CodeOf([&] { notes->Append(1); }), ENGINE_WRITEERR);
  SetWriteHook({});
  notes->Append(1);
  EXPECT_EQ(notes->Read(), (TContents{{1, 0}}));
}

TEST_F(Tables, WithoutAnIndexFileGetAnEmptyOne) {
  Create();
  Open()->Append(1);
  std::filesystem::remove(folder.Native + "Notes.IDX");
  auto notes = Open();
  EXPECT_TRUE(notes->Table.IndexRecreated());
  notes->Table.CheckHeaders();
  EXPECT_TRUE(std::filesystem::exists(folder.Native + "Notes.IDX"));
}

TEST_F(Tables, AreRenamedWithAllTheirFiles) {
  Create("Old");
  Open("Old")->Append(1);
  Create("Other");
  TNotes old(folder, "Old");
  EXPECT_EQ(CodeOf([&] { old.Table.RenameTable("Other"); }), ENGINE_TABLEEXISTS);

  // Stopped anywhere, the table is there under one name.
  for (int stop = 1;; ++stop) {
    int writes = 0;
    SetWriteHook([&](int count) { return ++writes == stop ? 0 : count; });
    const int code = CodeOf([&] { old.Table.RenameTable("New"); });
    SetWriteHook({});
    if (code == 0) break;
    EXPECT_EQ(Open("Old")->Read(), (TContents{{1, 0}})) << stop;
  }
  EXPECT_EQ(Open("New")->Read(), (TContents{{1, 0}}));

  // This text has 15 bytes, so a size above 100 shows that the table's own file has replaced it.
  std::ofstream(folder.Native + "New.DBK") << "an older backup";
  TNotes(folder, "New").Table.RenameTable("New", true);
  EXPECT_FALSE(TNotes(folder, "New").Table.Exists());
  EXPECT_GT(std::filesystem::file_size(folder.Native + "New.DBK"), 100u);
  EXPECT_TRUE(std::filesystem::exists(folder.Native + "New.IBK"));
}

TEST_F(Tables, GetTheirIndexesBackFromACopy) {
  Create();
  auto notes = Open("Notes", true);
  // More than the 312 notes that fit on one index page, so the copy has to bring back an index of
  // several pages.
  for (int i = 1; i <= 400; ++i) notes->Append(i);
  notes->Table.BackupIndexFile();
  notes->Table.EmptyIndexFile();
  notes->Table.RestoreIndexFile(false, true);
  EXPECT_EQ(notes->Read().size(), 400u);
  notes.reset();
  EXPECT_EQ(Open()->Read().size(), 400u);
  EXPECT_FALSE(std::filesystem::exists(folder.Native + "Notes.IBK"));
}

TEST_F(Tables, AreEmptiedAsOneChange) {
  Create();
  for (int i = 1; i <= 30; ++i) Open()->Append(i);
  for (int stop = 1;; ++stop) {
    auto notes = Open("Notes", true);
    int writes = 0;
    SetWriteHook([&](int count) { return ++writes == stop ? 0 : count; });
    const int code = CodeOf([&] { notes->Table.EmptyTable(); });
    SetWriteHook({});
    if (code == 0) break;
    LockPatience = 0;
    notes.reset();  // tries again
    // The retry on closing runs with the hook lifted, so the table may be empty or still whole,
    // but 1 to 29 notes would mean that it was emptied in parts. An empty one is filled again for
    // the next stop.
    if (Open()->Read().empty()) {
      for (int i = 1; i <= 30; ++i) Open()->Append(i);
      continue;
    }
    EXPECT_EQ(Open()->Read().size(), 30u);
  }
  EXPECT_TRUE(Open()->Read().empty());
}

// --- Locks ---------------------------------------------------------------------------------------------------------

TEST_F(Tables, TellWhenOthersHaveChangedThem) {
  Create();
  auto notes = Open(), others = Open();  // two sessions of one program
  notes->Append(1);
  const auto count = others->Table.GetChangeCount();
  // ReadLock returns true when the table has changed since this session last looked, and the
  // change count moves with it; the second call finds nothing new.
  EXPECT_TRUE(others->Table.ReadLock());
  others->Table.ReadUnlock();
  EXPECT_NE(others->Table.GetChangeCount(), count);
  EXPECT_FALSE(others->Table.ReadLock());
  others->Table.ReadUnlock();
  EXPECT_EQ(others->Read(), (TContents{{1, 0}}));
}

// A backup is copied over the files while they are open here, and the next change there has the number of our last one.
TEST_F(Tables, SeeACopyThatWasPutInTheirPlace) {
  Create();
  auto notes = Open(), others = Open();
  std::filesystem::create_directory(folder.Native + "Backup");
  const auto copy = [&](const std::string& from, const std::string& to) {
    for (const char* name : {"Notes.DAT", "Notes.IDX", "Notes.BLB"})
      std::filesystem::copy_file(folder.Native + from + name, folder.Native + to + name,
                                 std::filesystem::copy_options::overwrite_existing);
  };
  copy("", "Backup/");
  notes->Append(1);
  copy("Backup/", "");
  // usleep takes microseconds, so these are two milliseconds: the next change repeats the number
  // of the overwritten one, and only its time can tell them apart.
  usleep(2000);  // the time of a change counts milliseconds
  others->Append(2);
  EXPECT_EQ(notes->Read(), (TContents{{2, 0}}));
  notes->Append(3);
  EXPECT_EQ(Open()->Read(), (TContents{{2, 0}, {3, 0}}));
}

TEST_F(Tables, TryAgainWhatTheyCouldNotReadOfOthersChanges) {
  Create();
  auto notes = Open(), others = Open();
  others->Append(1);
  const std::string index = Bytes("Notes.IDX");
  std::filesystem::resize_file(folder.Native + "Notes.IDX", 0);
  // The failed call must not count the change as seen, or the Read below would show the table
  // without note 1.
  EXPECT_EQ(CodeOf([&] { notes->Table.ReadLock(); }), ENGINE_READERR);
  std::ofstream(folder.Native + "Notes.IDX", std::ios::binary) << index;
  EXPECT_EQ(notes->Read(), (TContents{{1, 0}}));
}

TEST_F(Tables, KeepWritersApartAndLetReadersShare) {
  Create();
  auto notes = Open(), others = Open();
  LockPatience = 20;
  notes->Table.ReadLock();
  others->Table.QueryReadLock();
  EXPECT_EQ(CodeOf([&] { others->Table.WriteLock(); }), ENGINE_LOCKTIMEOUT);
  notes->Table.ReadUnlock();
  others->Table.WriteLock();  // its own reader's lock is no hindrance
  EXPECT_EQ(CodeOf([&] { notes->Table.ReadLock(); }), ENGINE_LOCKTIMEOUT);
  EXPECT_EQ(CodeOf([&] { notes->Table.WriteLock(); }), ENGINE_LOCKTIMEOUT);
  // Gives back the write lock alone; the query's read lock was taken separately and keeps other
  // writers out until QueryReadUnlock.
  others->Table.WriteUnlock();
  EXPECT_EQ(CodeOf([&] { notes->Table.WriteLock(); }), ENGINE_LOCKTIMEOUT) << "the statement goes on reading";
  others->Table.QueryReadUnlock();
  notes->Append(1);  // nothing stayed behind
  others->Append(2);
}

TEST_F(Tables, LockRecordsForOneAtATime) {
  Create();
  folder.Values.LockRetryCount = 1;
  folder.Values.LockWaitTime = 1;
  auto notes = Open(), others = Open();
  notes->Table.LockRecord(5);
  // The lock on the record outlasts the table's read lock: record 5 is still refused to the other
  // session afterwards.
  notes->Table.ReadUnlock();
  EXPECT_EQ(CodeOf([&] { others->Table.LockRecord(5); }), ENGINE_RECLOCKFAILED);
  others->Table.LockRecord(6);
  others->Table.ReadUnlock();
  EXPECT_EQ(CodeOf([&] { notes->Table.UnlockRecord(6); }), ENGINE_UNLOCKFAILED);

  // In a transaction a record stays locked until the end.
  notes->Table.StartTransaction();
  notes->Table.UnlockRecord(5);
  EXPECT_EQ(CodeOf([&] { others->Table.LockRecord(5); }), ENGINE_RECLOCKFAILED);
  // The second argument says whether the transaction ends. With false it goes on, yet the
  // unlocking of record 5 that was put off now takes effect.
  CommitTables({&notes->Table}, false, false);
  others->Table.LockRecord(5);
  others->Table.ReadUnlock();
  EXPECT_TRUE(notes->Table.InTransaction());
  CommitTables({&notes->Table}, true, false);
  EXPECT_FALSE(notes->Table.InTransaction());
}

// The system locks nothing for those who may only read. Their changes are refused at once, not after the time of a
// lock.
TEST_F(Tables, LockNoRecordOfAnotherUser) {
  Create();
  using std::filesystem::perms;
  std::filesystem::permissions(folder.Native, perms(0755));
  for (const auto& file : std::filesystem::directory_iterator(folder.Native))
    std::filesystem::permissions(file, perms(0644));
  if (seteuid(65534) != 0) GTEST_SKIP() << "only the system's own user can become another one";
  // The result is judged only after the return to the old user, so that a failure in here can't
  // leave the rest of the process with fewer rights.
  const int code = CodeOf([&] {
    const auto notes = Open();
    notes->Table.LockRecord(5);
    notes->Table.UnlockRecord(5);
  });
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(code, 0);
}

// --- Transactions --------------------------------------------------------------------------------------------------

TEST_F(Tables, RollBackToWhatTheFilesHold) {
  Create();
  auto notes = Open(), others = Open();
  notes->Append(1);
  notes->Table.StartTransaction();
  notes->Append(2);
  notes->Modify(1, 7);
  EXPECT_EQ(others->Read(), (TContents{{1, 0}})) << "readers go on";
  LockPatience = 20;
  EXPECT_EQ(CodeOf([&] { others->Append(3); }), ENGINE_LOCKTIMEOUT);
  const auto count = notes->Table.GetChangeCount();
  notes->Table.Rollback();
  EXPECT_NE(notes->Table.GetChangeCount(), count);
  EXPECT_EQ(notes->Read(), (TContents{{1, 0}}));
  others->Append(3);
  EXPECT_EQ(notes->Read(), (TContents{{1, 0}, {3, 0}}));
}

TEST_F(Tables, ChangeWhatAStatementOfTheirOwnIsReading) {
  Create();
  auto notes = Open();
  LockPatience = 20;
  notes->Table.QueryReadLock();
  notes->Append(1);
  // The session's own query lock must hinder neither its single changes nor its transaction, and
  // must outlast both commits.
  StartTransactions({&notes->Table});
  notes->Append(2);
  CommitTables({&notes->Table}, false, false);
  notes->Append(3);
  CommitTables({&notes->Table}, true, false);
  EXPECT_EQ(CodeOf([&] { Open()->Table.WriteLock(); }), ENGINE_LOCKTIMEOUT) << "it reads on";
  notes->Table.QueryReadUnlock();
  EXPECT_EQ(Open()->Read().size(), 3u);
}

// --- Nothing is lost -----------------------------------------------------------------------------------------------

// A post that splits an index page and has a long text; or a commit over three tables.
struct TChange {
  const char* Name;
  std::vector<std::string> Tables;
  bool Flush;
};

// Compares what fresh sessions read with two states: `before`, taken at the start, and After(),
// computed from it. Anything between the two is a failure.
class Stopped : public Tables, public ::testing::WithParamInterface<TChange> {
 protected:
  using TAll = std::vector<TContents>;
  using TOpenTables = std::vector<std::unique_ptr<TNotes>>;

  void SetUp() override {
    folder.Values.ForceBufferFlush = GetParam().Flush;
    for (const auto& name : GetParam().Tables) {
      Create(name);
      auto notes = Open(name, true);
      const int last = GetParam().Tables.size() == 1 ? 312 : 20;  // the 313th splits the index's only page
      // The numbers are even, up to 624 or 40, so the odd Next is new in both cases: 301 falls
      // into the middle of the full page, or behind the last note of the short tables.
      for (int i = 1; i <= last; ++i) notes->Append(i * 2);
    }
    before = ReadAll();
  }

  TOpenTables OpenAll() {
    TOpenTables tables;
    for (const auto& name : GetParam().Tables) tables.push_back(Open(name));
    return tables;
  }
  TAll ReadAll() {
    TAll all;
    for (const auto& notes : OpenAll()) all.push_back(notes->Read());
    return all;
  }

  // After() mirrors these steps, so the two have to be altered together. A single table gets a
  // plain Append; several share one transaction.
  static void Change(TOpenTables& tables) {
    if (tables.size() == 1) return tables[0]->Append(Next);
    std::vector<TDataTable*> all;
    for (const auto& notes : tables) all.push_back(&notes->Table);
    StartTransactions(all);
    for (const auto& notes : tables) {
      notes->Append(Next);
      notes->Append(Next + 2);
      notes->Modify(4, 9);
      notes->Delete(6);
    }
    CommitTables(all, true, false);
  }
  // With several tables, each has 20 notes before, gains 301 and 303 and loses 6, which makes 21;
  // note 4 goes from 0 to 9.
  TAll After() const {
    TAll after = before;
    for (auto& contents : after) {
      contents[Next] = 0;
      if (after.size() == 1) continue;
      contents[Next + 2] = 0;
      contents[4] = 9;
      contents.erase(6);
    }
    return after;
  }

  // Another program that has the tables open until `end` is closed.
  int OpenElsewhere(int (&end)[2]) {
    // The child opens the tables, sends a byte through `ready` and blocks on `end`. The parent
    // returns after that byte, when the tables are open; the caller then has to close end[1] and
    // wait for the process.
    int ready[2];
    EXPECT_EQ(pipe(ready) + pipe(end), 0);
    char byte = 0;
    const int other = fork();
    if (other == 0) {
      // As long as the child held a writing end itself, its read would never see the end of the
      // pipe.
      close(end[1]);
      auto tables = OpenAll();
      const bool done = write(ready[1], &byte, 1) == 1 && read(end[0], &byte, 1) == 0;
      // _exit runs no destructors, so the tables are closed here.
      tables.clear();
      _exit(!done);
    }
    EXPECT_EQ(read(ready[0], &byte, 1), 1);
    for (const int pipe_end : {ready[0], ready[1], end[0]}) close(pipe_end);
    return other;
  }

  // Kills a child at its first write, then a new one at its second, and so on. While the old state
  // is found the loop goes on; the first other state has to be After() in full, and ends it.
  void KillAnywhere(bool watched) {
    bool seen_before = false;
    for (int stop = 1;; ++stop) {
      int end[2], status = 0;
      const int other = watched ? OpenElsewhere(end) : 0;
      const int child = fork();
      if (child == 0) {
        auto tables = OpenAll();
        int writes = 0;
        // The write before the fatal one is halved if it is longer than 8 bytes: with stop 5, a
        // fourth write of 100 bytes leaves 50, then the fifth kills. The hook is set in the child
        // alone, so the parent writes undisturbed.
        SetWriteHook([&](int count) {
          if (++writes == stop) raise(SIGKILL);
          return writes == stop - 1 && count > 8 ? count / 2 : count;
        });
        Change(tables);
        _exit(0);
      }
      waitpid(child, &status, 0);
      const bool at_end = WIFEXITED(status);
      if (watched) {
        // The child inherited end[1] too, so it must be gone before this close can end the other
        // program's read. That one closes its tables before ReadAll looks at them.
        close(end[1]);
        waitpid(other, &status, 0);
        ASSERT_EQ(status, 0);
      }
      const TAll now = ReadAll();
      if (now == before && !at_end) {
        seen_before = true;
        continue;
      }
      ASSERT_EQ(now, After()) << "killed at write " << stop;
      break;
    }
    // Otherwise the test would pass even if no kill had come before the change took hold.
    EXPECT_TRUE(seen_before);
  }

  static constexpr int Next = 301;  // its text is as long as they get
  TAll before;
};

TEST_P(Stopped, ByAFullDiskLeavesAllOrNothing) {
  // Once, or for good; with and without a part of the last write.
  for (const bool for_good : {false, true}) {
    for (const bool partly : {false, true}) {
      for (int stop = 1;; ++stop) {
        auto tables = OpenAll();
        int writes = 0;
        // For stop 3, `for_good` lets writes 1 and 2 through and nothing after them; without it
        // the third alone fails. With `partly`, write 2 is also halved if it is longer than 8
        // bytes.
        SetWriteHook([&](int count) {
          ++writes;
          if (partly && writes == stop - 1 && count > 8) return count / 2;
          return for_good ? (writes < stop ? count : 0) : (writes == stop ? 0 : count);
        });
        const int code = CodeOf([&] { Change(tables); });
        SetWriteHook({});
        if (code == 0) {
          ASSERT_GT(stop, 4);
          EXPECT_EQ(ReadAll(), After());
          for (const auto& notes : tables) {
            // Takes the change back, so that the next of the four combinations starts from
            // `before` again.
            notes->Delete(Next);
            if (tables.size() == 1) continue;
            notes->Delete(Next + 2);
            notes->Modify(4, 0);
            notes->Append(6);
          }
          break;
        }
        EXPECT_EQ(code, ENGINE_WRITEERR);
        for (std::size_t i = 0; i < tables.size(); ++i) {
          // First the session that met the error has to find its way back; then, with it closed, a
          // new one that knows only the files.
          tables[i]->Table.Rollback();
          ASSERT_EQ(tables[i]->Read(), before[i]) << "the same program, stopped at write " << stop;
        }
        tables.clear();
        ASSERT_EQ(ReadAll(), before) << "opened anew, stopped at write " << stop;
      }
    }
  }
}

TEST_F(Tables, CommitAtTheSecondTryWhatTheFirstCouldNot) {
  for (const bool for_good : {false, true}) {
    for (int stop = 1;; ++stop) {
      for (const char* name : {"Notes", "Visits"}) {
        Create(name);
        for (int i = 1; i <= 20; ++i) Open(name, true)->Append(i);
      }
      auto notes = Open("Notes"), visits = Open("Visits");
      const std::vector<TDataTable*> both = {&notes->Table, &visits->Table};
      StartTransactions(both);
      for (TNotes* table : {notes.get(), visits.get()}) {
        table->Append(30);
        table->Modify(4, 9);
        table->Delete(6);
      }
      int writes = 0;
      // Set just before the commit, so only its writes are counted. The one numbered `stop` fails,
      // and the later ones too if `for_good`.
      SetWriteHook([&](int count) { return ++writes < stop || (writes > stop && !for_good) ? count : 0; });
      const int code = CodeOf([&] { CommitTables(both, true, false); });
      SetWriteHook({});
      if (code == 0) break;
      // The failed commit leaves the transaction open for more changes. Notes ends with 20 + 1 - 1
      // + 1 = 21 notes, Visits with 20 + 1 - 1 - 1 = 19, so the second commit has to write the new
      // state, not repeat the first.
      notes->Append(31);
      notes->Modify(4, 10);
      visits->Delete(30);
      EXPECT_EQ(notes->Read().size(), 21u);
      CommitTables(both, true, false);
      for (const char* name : {"Notes", "Visits"}) {
        const TContents all = Open(name)->Read();
        EXPECT_EQ(all.size(), name[0] == 'N' ? 21u : 19u) << "stopped at write " << stop;
        EXPECT_EQ(all.at(4), name[0] == 'N' ? 10 : 9);
      }
      EXPECT_EQ(notes->Read().size(), 21u);
    }
  }
}

TEST_F(Tables, AreAsBeforeWhenTheSecondTryFailsToo) {
  Create();
  for (int i = 1; i <= 20; ++i) Open("Notes", true)->Append(i);
  const TContents before = Open()->Read();
  for (int stop = 1, code = -1; code != 0; ++stop) {
    auto notes = Open();
    notes->Table.StartTransaction();
    notes->Append(30);
    SetWriteHook([](int) { return 0; });
    EXPECT_EQ(CodeOf([&] { CommitTables({&notes->Table}, true, false); }), ENGINE_WRITEERR);
    notes->Append(31);  // with this one the header is another one
    int writes = 0;
    // For stop 3, writes 1 and 2 go through, the third by half and nothing after it. The remains
    // of two failed commits with different contents must not pass for a finished one.
    SetWriteHook([&](int count) { return ++writes < stop ? count : writes == stop ? count / 2 : 0; });
    code = CodeOf([&] { CommitTables({&notes->Table}, true, false); });
    SetWriteHook({});
    if (code == 0) break;
    notes->Table.Rollback();
    notes.reset();
    ASSERT_EQ(Open()->Read(), before) << "stopped at write " << stop;
  }
}

TEST_P(Stopped, ByItsEndLeavesAllOrNothing) { KillAnywhere(false); }

// Who closes them last looks after what the other one has left.
TEST_P(Stopped, ByItsEndWhileAnotherProgramHasThemLeavesAllOrNothing) { KillAnywhere(true); }

INSTANTIATE_TEST_SUITE_P(All, Stopped,
                         ::testing::Values(TChange{"Post", {"Notes"}, false}, TChange{"FlushedPost", {"Notes"}, true},
                                           TChange{"Commit", {"Notes", "Visits", "Costs"}, false},
                                           TChange{"FlushedCommit", {"Notes", "Visits", "Costs"}, true}),
                         [](const auto& info) { return info.param.Name; });

// --- Several programs ----------------------------------------------------------------------------------------------

// Each appends, changes and deletes notes of its own in both tables and remembers what was done in a file.
TEST_F(Tables, AreSharedBySeveralProgramsAndSurviveTheirEnd) {
  Create("Notes");
  Create("Visits");
  constexpr int Programs = 4, FewestSteps = 20;
  const auto journal_of = [&](int program) { return folder.Native + "done" + std::to_string(program); };
  std::vector<int> children;
  for (int program = 0; program < Programs; ++program) {
    const int child = fork();
    if (child != 0) {
      children.push_back(child);
      continue;
    }
    int result = 0;
    try {
      auto notes = Open("Notes"), visits = Open("Visits");
      std::ofstream done(journal_of(program));
      std::mt19937 random(static_cast<unsigned>(program));
      TContents mine;
      const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(1500);
      for (int i = 0; i <= FewestSteps || std::chrono::steady_clock::now() < end; ++i) {
        // Gives each program numbers of its own, so no other can disturb what it expects: draw 5
        // in program 2 makes 5 * 4 + 2 + 1 = 23, and (23 - 1) % 4 leads back to 2.
        const int number = static_cast<int>(random() % 60) * Programs + program + 1;
        const bool known = mine.count(number) > 0, together = random() % 4 == 0;
        const int version = !known ? 0 : random() % 3 == 0 ? -1 : mine[number] + 1;
        const auto change = [&](TNotes& table) {
          !known ? table.Append(number) : version < 0 ? table.Delete(number) : table.Modify(number, version);
        };
        // std::endl hands the line to the system before the change begins, so it survives a
        // SIGKILL: the journal may be one step ahead of the tables, but not behind.
        done << number << ' ' << version << std::endl;  // about to
        if (together) {
          StartTransactions({&notes->Table, &visits->Table});
          change(*notes);
          change(*visits);
          CommitTables({&notes->Table, &visits->Table}, true, false);
        } else {
          change(*notes);
          change(*visits);
        }
        if (version < 0)
          mine.erase(number);
        else
          mine[number] = version;
      }
    } catch (const std::exception& error) {
      std::ofstream(folder.Native + "error") << error.what();
      result = 1;
    }
    // Keeps the child out of the parent's part of the test and from destroying the fixture with
    // its shared folder.
    _exit(result);
  }
  const auto steps_of_first = [&] {
    std::ifstream done(journal_of(0));
    return std::count(std::istreambuf_iterator<char>(done), {}, '\n');
  };
  // The check on `steps` holds for the killed program too, so it has to have more than 20 lines in
  // its file first.
  do std::this_thread::sleep_for(std::chrono::milliseconds(700));
  while (steps_of_first() <= FewestSteps);
  kill(children[0], SIGKILL);
  for (int program = 0; program < Programs; ++program) {
    int status = 0;
    waitpid(children[static_cast<std::size_t>(program)], &status, 0);
    EXPECT_TRUE(program == 0 || status == 0) << Bytes("error");
  }

  LockPatience = 100;  // no lock stays behind
  for (const char* name : {"Notes", "Visits"}) {
    auto table = Open(name);
    const TContents found = table->Read();
    for (int program = 0; program < Programs; ++program) {
      TContents expected, previous;
      std::ifstream done(journal_of(program));
      int steps = 0;
      for (int number, version; done >> number >> version; ++steps) {
        previous = expected;
        if (version < 0)
          expected.erase(number);
        else
          expected[number] = version;
      }
      EXPECT_GT(steps, FewestSteps);
      TContents own;
      for (const auto& [number, version] : found)
        if ((number - 1) % Programs == program) own[number] = version;
      // Each table is judged by itself: outside a transaction the program may have died between
      // its change to Notes and the one to Visits.
      if (program == 0 && own == previous) continue;  // killed before the last one was through
      EXPECT_EQ(own, expected) << name << " of program " << program;
    }
    // The programs go up to 59 * 4 + 3 + 1 = 240, so this number is free, and a lock left by the
    // killed program would make the append time out.
    table->Append(1000);
  }
}

}  // namespace
