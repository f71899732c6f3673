/*
 * Checks a TLocalDirectory against real files in a test folder. The auto-increment counter in a
 * table's header stands for its content: Change raises it by one, Count reads it through the same
 * TDataTable, and SavedCount reads it through a second session. Where the two counts differ, a
 * transaction is still holding changes back. Databases prepares a folder with a table Users,
 * Transactions adds Shows, and TTestCursor is a cursor that the directory can close when its
 * session ends.
 */
#include "db/engine/local_directory.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <memory>
#include <utility>

#include "db/storage/physical_file.h"
#include "db/storage/table_testing.h"
#include "db/values/engine_error.h"
#include "db/values/errors_testing.h"

namespace {

using TUse = TLocalDirectory::TTableUse;

// One more change of the table; Count tells how many it has seen.
void Change(TDataTable& table) {
  table.WriteLock();
  table.Data().NextAutoInc();
  // The flush comes before the unlock. Without a transaction another session then sees the change
  // at once; within one it stays unseen until Commit.
  table.FlushBuffers({.DataHeader = true});
  table.WriteUnlock();
}
int Count(TDataTable& table) {
  table.ReadLock();
  table.ReadUnlock();
  return table.Data().GetLastAutoInc();
}

class Databases : public ::testing::Test {
 protected:
  void SetUp() override { Create("Users"); }
  // The write hook and LockPatience live outside the fixture, so a test that changes them would
  // otherwise affect the tests after it.
  void TearDown() override {
    SetWriteHook({});
    LockPatience = 98'300;
  }

  void Create(const std::string& name, const TUse& use = {}) { database->CreateTable(name, use, TNotes::Definition()); }
  bool HasFile(const std::string& name) { return std::filesystem::exists(folder.Native + name); }

  // As another program sees it.
  int SavedCount(const std::string& name) {
    // Another session has its own TLocalDirectory and TDataTable, so unwritten changes of
    // `database` cannot show here. The directory lasts until the count has been taken and then
    // takes the open table with it, hence no CloseTable.
    TDataSession other;
    return Count(other.OpenDatabase("", folder.Path)->OpenTable(name, {}));
  }

  // Order matters: OpenDatabase needs the folder and the session, and destruction runs backwards,
  // so the directory goes before its session and the folder goes last.
  TTestFolder folder;
  TDataSession session;
  std::shared_ptr<TLocalDirectory> database = session.OpenDatabase("", folder.Path);
};

// --- Tables --------------------------------------------------------------------------------------------------------

TEST_F(Databases, ShareATableBetweenItsCursors) {
  TDataTable& users = database->OpenTable("Users", {});
  // Spaces, letter case and the extension make no difference. Each opening counts, so the first
  // CloseTable leaves the table open, the second closes it and the third finds nothing.
  EXPECT_EQ(&database->OpenTable(" USERS.DAT ", {}), &users);
  database->CloseTable(users, false);
  EXPECT_TRUE(users.IsOpen());
  database->CloseTable(users, false);
  EXPECT_EQ(CodeOf([&] { database->CloseTable(users, false); }), ENGINE_OSENOENT);
  EXPECT_EQ(CodeOf([&] { database->OpenTable("Horses", {}); }), ENGINE_OSENOENT);
  Create("Horses");
  database->OpenTable("Horses", {});
}

TEST_F(Databases, GiveAnExclusiveTableOnlyToClonesOfItsCursor) {
  const TUse exclusive{.Exclusive = true};
  // In the second round the transaction keeps the table open after its last cursor is closed.
  // Shared opening must work there too: exclusive use ends with the cursors, not with the
  // TDataTable.
  for (const bool in_transaction : {false, true}) {
    SCOPED_TRACE(in_transaction);
    if (in_transaction) database->StartTransaction();
    TDataTable& users = database->OpenTable("Users", exclusive);
    EXPECT_EQ(CodeOf([&] { database->OpenTable("Users", {}); }), ENGINE_OSEACCES);
    EXPECT_EQ(CodeOf([&] { database->OpenTable("Users", exclusive); }), ENGINE_OSEACCES);
    EXPECT_EQ(&database->OpenTable("Users", {.Exclusive = true, .IsClone = true}), &users);
    database->CloseTable(users, false);
    database->CloseTable(users, false);
    TDataTable& shared = database->OpenTable("Users", {});
    EXPECT_EQ(CodeOf([&] { database->OpenTable("Users", exclusive); }), ENGINE_OSEACCES);
    database->OpenTable("Users", {});
    database->CloseTable(shared, false);
    database->CloseTable(shared, false);
  }
}

TEST_F(Databases, LeaveTablesInUseAlone) {
  TDataTable& users = database->OpenTable("Users", {});
  Change(users);
  // Runs twice: first while a cursor has the table, then while just the transaction has it.
  const auto refuse = [&] {
    EXPECT_EQ(CodeOf([&] { Create("users"); }), ENGINE_OSEACCES);
    EXPECT_EQ(CodeOf([&] { database->RenameTable("Users", "Riders", false, false); }), ENGINE_OSEACCES);
    EXPECT_EQ(CodeOf([&] { database->DeleteTable("Users", false); }), ENGINE_OSEACCES);
  };
  refuse();
  EXPECT_EQ(Count(users), 1);
  database->StartTransaction();
  database->CloseTable(users, false);
  refuse();  // the transaction has it
  database->Commit(true, false);

  database->RenameTable("Users", "Riders", false, false);
  EXPECT_FALSE(database->TableExists("Users", false));
  EXPECT_TRUE(database->TableExists("riders.dat", false));
  EXPECT_EQ(SavedCount("Riders"), 1);
  database->DeleteTable("Riders", false);
  EXPECT_FALSE(database->TableExists("Riders", false));
}

TEST_F(Databases, KeepTablesInMemoryApart) {
  EXPECT_FALSE(database->TableExists("Users", true));
  Create("Users", {.InMemory = true});
  TDataTable& memory = database->OpenTable("Users", {.InMemory = true});
  EXPECT_NE(&database->OpenTable("Users", {}), &memory);
  Change(memory);
  // A table in memory outlives its last cursor, so the next opening still finds the change.
  database->CloseTable(memory, false);
  EXPECT_EQ(Count(database->OpenTable("Users", {.InMemory = true})), 1);
  EXPECT_EQ(SavedCount("Users"), 0);
}

TEST_F(Databases, CompleteANewTableOrDropIt) {
  const auto create = [&](const TDataTable::TComplete& complete) {
    database->CreateTable("Shows", {}, TNotes::Definition(), complete);
  };
  EXPECT_EQ(CodeOf([&] { create([](TDataTable&) { RaiseEngineError(ENGINE_TABLEFULL); }); }), ENGINE_TABLEFULL);
  for (const char* file : {"Shows.DAT", "Shows.IDX", "Shows.BLB"}) EXPECT_FALSE(HasFile(file)) << file;
  // The callback needs no lock or flush of its own: CreateTable writes what it changes.
  create([](TDataTable& shows) { shows.Data().NextAutoInc(); });
  EXPECT_EQ(SavedCount("Shows"), 1);
  EXPECT_EQ(CodeOf([&] { create([](TDataTable&) { RaiseEngineError(ENGINE_TABLEFULL); }); }), ENGINE_TABLEFULL);
  EXPECT_EQ(SavedCount("Shows"), 1) << "the older table is still there";
}

TEST_F(Databases, HaveTemporaryTablesForAsLongAsTheyAreOpen) {
  const TUse temporary{.Temporary = true, .Exclusive = true};
  const std::string name = database->GetTempTableName(false);
  Create(name, temporary);
  const std::string next = database->GetTempTableName(false);
  // The names differ in their last character, and the first ends in 0. It counts as taken because
  // its file exists, although no cursor has opened it yet.
  EXPECT_EQ(next.substr(0, next.size() - 1) + "0", name);
  database->CreateTable(next, temporary, TNotes::Definition(), [](TDataTable&) {});
  database->CloseTable(database->OpenTable(next, temporary), true);
  EXPECT_EQ(database->GetTempTableName(false), next);
  EXPECT_EQ(CodeOf([&] { Create(name, temporary); }), ENGINE_TABLEEXISTS) << "it may be another program's";
  EXPECT_TRUE(HasFile(name + ".DAT"));
  database->CloseTable(database->OpenTable(name, temporary), true);
  for (const char* extension : {".DAT", ".IDX", ".BLB"}) EXPECT_FALSE(HasFile(name + extension));
}

// --- Transactions --------------------------------------------------------------------------------------------------

class Transactions : public Databases {
 protected:
  void SetUp() override {
    Databases::SetUp();
    Create("Shows");
  }
  using TCounts = std::pair<int, int>;
  TCounts Saved() { return {SavedCount("Users"), SavedCount("Shows")}; }
};

TEST_F(Transactions, CoverAllTablesFromTheirFirstOpeningOn) {
  TDataTable& users = database->OpenTable("Users", {});
  database->StartTransaction();
  // Starting twice does not nest: the single Rollback below ends the transaction.
  database->StartTransaction();
  TDataTable& shows = database->OpenTable("Shows", {});
  Change(users);
  Change(shows);
  // Shows has no cursor now, but the transaction keeps it with its unsaved change, and the next
  // opening gets it back.
  database->CloseTable(shows, false);
  EXPECT_EQ(Saved(), TCounts(0, 0));
  EXPECT_EQ(Count(database->OpenTable("Shows", {})), 1) << "seen by its own program";

  database->Commit(false, false);
  EXPECT_TRUE(database->InTransaction());
  EXPECT_EQ(Saved(), TCounts(1, 1));
  // Both counts go from 1 to 2, and the rollback returns them to what Commit wrote. Users then
  // counts to 2 again while Shows stays at 1, hence the final (2, 1).
  Change(users);
  Change(shows);
  database->CloseTable(shows, false);
  database->Rollback();
  EXPECT_FALSE(database->InTransaction());
  EXPECT_EQ(Count(users), 1);
  EXPECT_EQ(CodeOf([&] { database->CloseTable(shows, false); }), ENGINE_OSENOENT) << "only the transaction had it";

  Change(users);  // at once again
  EXPECT_EQ(Saved(), TCounts(2, 1));
}

TEST_F(Transactions, LeaveTemporaryTablesAlone) {
  const TUse temporary{.Temporary = true, .Exclusive = true};
  Create("1", temporary);
  Create("2", temporary);
  TDataTable& before = database->OpenTable("1", temporary);
  database->StartTransaction();
  TDataTable& during = database->OpenTable("2", temporary);
  Change(before);
  Change(during);
  database->Rollback();
  EXPECT_EQ(Count(before), 1);
  EXPECT_EQ(Count(during), 1);
  database->StartTransaction();
  // An ordinary table would stay open until the transaction ends; a temporary one loses its files
  // at once.
  database->CloseTable(during, true);
  EXPECT_FALSE(HasFile("2.DAT"));
}

TEST_F(Transactions, ThatCannotStartLeaveNoTableLocked) {
  TDataTable& users = database->OpenTable("Users", {});
  database->OpenTable("Shows", {});
  TDataSession other;
  const auto others = other.OpenDatabase("", folder.Path);
  TDataTable& their_users = others->OpenTable("Users", {});
  others->StartTransaction();
  LockPatience = 20;
  EXPECT_EQ(CodeOf([&] { database->StartTransaction(); }), ENGINE_LOCKTIMEOUT);
  EXPECT_FALSE(database->InTransaction());
  // The other session held Users but not Shows. Had the failed start kept a lock on Shows, this
  // change would time out.
  Change(others->OpenTable("Shows", {}));
  Change(their_users);
  others->Commit(true, false);
  database->StartTransaction();
  Change(users);
  database->Commit(true, false);
  EXPECT_EQ(Saved(), TCounts(2, 1));
}

// Because somebody goes on reading, or the disk is full.
TEST_F(Transactions, ThatCannotBeWrittenMayBeTriedAgainOrRolledBack) {
  TDataTable& users = database->OpenTable("Users", {});
  TDataTable& shows = database->OpenTable("Shows", {});
  TDataSession other;
  const auto others = other.OpenDatabase("", folder.Path);
  TDataTable& read = others->OpenTable("Shows", {});
  int saved = 0;
  // Four rounds: a reader's lock or failing writes stop the first Commit, then the transaction is
  // rolled back or committed again. A successful round adds the changes made before and after the
  // failure, so `saved` runs 0, 2, 2, 4.
  for (const bool full : {false, true}) {
    for (const bool again : {false, true}) {
      LockPatience = 20;
      database->StartTransaction();
      Change(users);
      Change(shows);
      int writes = 0;
      // Three writes go through and the fourth reports 0, so Commit fails after part of its work
      // is done.
      if (full) SetWriteHook([&](int count) { return ++writes < 4 ? count : 0; });
      if (!full) read.ReadLock();
      EXPECT_EQ(CodeOf([&] { database->Commit(true, false); }), full ? ENGINE_WRITEERR : ENGINE_LOCKTIMEOUT);
      // The hook refers to `writes`, which ends with this round, and it would also stop the second
      // Commit.
      SetWriteHook({});
      read.ReadUnlock();

      EXPECT_TRUE(database->InTransaction());
      EXPECT_EQ(Saved(), TCounts(saved, saved)) << "nobody is kept from reading";
      Change(users);
      Change(shows);
      if (again) database->Commit(true, false);
      if (again) saved += 2;
      if (!again) database->Rollback();
      EXPECT_FALSE(database->InTransaction());
      EXPECT_EQ(Saved(), TCounts(saved, saved));
      EXPECT_EQ(Count(users), saved);
    }
  }
}

TEST_F(Transactions, EndWithTheLastUserOfTheDatabase) {
  auto borrowed = database;
  database->StartTransaction();
  Change(database->OpenTable("Users", {}));
  // `borrowed` still holds the directory, so the transaction goes on and the session hands out the
  // same object.
  database.reset();
  EXPECT_EQ(session.OpenDatabase("", folder.Path), borrowed);
  Change(borrowed->OpenTable("Shows", {}));
  borrowed.reset();
  EXPECT_EQ(Saved(), TCounts(0, 0));
  // A lock left over from the rolled back transaction would show below as a timeout.
  LockPatience = 20;
  Change(session.OpenDatabase("", folder.Path)->OpenTable("Users", {}));
}

// --- Cursors -------------------------------------------------------------------------------------------------------

struct TTestCursor final : TDirectoryCursor {
  explicit TTestCursor(std::shared_ptr<TLocalDirectory> opened) : Directory(std::move(opened)) {
    Directory->AddCursor(*this);
    Table = &Directory->OpenTable("Users", {});
  }
  ~TTestCursor() {
    CloseCursor(true);
    Directory->RemoveCursor(*this);
  }
  // Table is emptied before the call, so closing twice does nothing. The destructor relies on this
  // when the directory has already closed the cursor.
  void CloseCursor(bool discard) override {
    if (Table) Directory->CloseTable(*std::exchange(Table, nullptr), discard);
  }

  // Shared, so the directory outlives its session and the destructor can still call RemoveCursor.
  std::shared_ptr<TLocalDirectory> Directory;
  TDataTable* Table;
};

TEST_F(Databases, CloseTheCursorsOfASessionThatEnds) {
  auto ending = std::make_unique<TDataSession>();
  TTestCursor first(ending->OpenDatabase("", folder.Path));
  // Destroyed before the session ends, so the directory must have forgotten its address by then.
  auto gone = std::make_unique<TTestCursor>(first.Directory);
  TTestCursor last(first.Directory);
  gone.reset();
  first.Directory->StartTransaction();
  Change(*first.Table);
  ending.reset();
  EXPECT_EQ(first.Table, nullptr);
  EXPECT_EQ(last.Table, nullptr);
  EXPECT_EQ(SavedCount("Users"), 0);
  database->OpenTable("Users", {.Exclusive = true});
}

}  // namespace
