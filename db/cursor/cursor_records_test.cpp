/*
 * Checks that record changes take effect as a whole or not at all, and that cursors respect each
 * other's edits. Records runs its tests in four modes: Prepare and Run carry out one operation,
 * FailThenRun lets it fail twice before it succeeds, and Now keeps the contents that TearDown
 * compares after reopening the table, so a test has to call Now after its last change. Rows covers
 * locks, outdated rows, identities, filters, defaults and limits. Disk failures come from a write
 * hook, which stays set until it is cleared.
 */
#include "db/cursor/notes_testing.h"
#include "db/storage/physical_file.h"
#include "db/values/value_text.h"
#include "platform/core/clock.h"

namespace {

enum EMode { Shared, Transaction, Exclusive, InMemory };
enum EOperation { opAppend, opModify, opDelete };

// What a record operation does, and that it leaves no trace when it fails: in a shared table, in a transaction, in an
// exclusive table and in memory, since each of them takes changes back in another way.
class Records : public TNotesTest, public ::testing::WithParamInterface<EMode> {
 protected:
  void SetUp() override {
    database->CreateTable("Notes", {.InMemory = GetParam() == InMemory}, Notes());
    notes = Open("Notes", [&](TLocalCursor& cursor) {
      cursor.SetExclusive(GetParam() == Exclusive);
      cursor.SetInMemory(GetParam() == InMemory);
    });
    // Note 10 * i lands in physical record i with identity i. The tests count on it, for example
    // on record 3 for note 30.
    for (int i = 1; i <= 6; ++i) AppendNote(*notes, i * 10, "Star " + std::to_string(i));
    notes->DeleteRecord(Edit(*notes, 60).Data(), true);  // the next new record takes its place
    // Begins after the notes are stored, so it covers the changes of the test alone.
    if (GetParam() == Transaction) database->StartTransaction();
  }
  void TearDown() override {
    // Comes first: a test that stopped early may have left a hook that would make the commit or
    // the close fail.
    SetWriteHook({});
    if (GetParam() == Transaction) database->Commit(true, false);
    notes->CloseCursor();
    notes->OpenCursor();
    EXPECT_EQ(Contents(*notes), last);
    notes->CloseCursor();
    // A table in memory outlives its cursor, as the reopening above needs, so it has to be
    // dropped.
    if (GetParam() == InMemory) database->DeleteTable("Notes", true);
  }
  // Remembers it for the end: the files must hold the same.
  const std::string& Now() { return last = Contents(*notes); }

  TTestRow Prepare(EOperation operation) {
    if (operation == opDelete) return Edit(*notes, 30);
    TTestRow row(*notes);
    if (operation == opModify) row = Edit(*notes, 30);
    // A modified note 30 gets the same values as a new row, so its number, name and text change
    // and its picture becomes empty.
    row.Set("Number", 35).Set("Name", "Comet").Set("Age", 35);
    Write(*notes, row, "Text", LongText(99));
    Write(*notes, row, "Picture", "");
    return row;
  }
  void Run(EOperation operation, TTestRow& row) {
    if (operation == opAppend) notes->AppendRecord(row.Data(), true);
    if (operation == opModify) notes->ModifyRecord(row.Data(), true, true);
    if (operation == opDelete) notes->DeleteRecord(row.Data(), true);
  }

  // Fails with that code, and again; then it is repaired and done.
  void FailThenRun(EOperation operation, int code, const std::function<void()>& repair) {
    SCOPED_TRACE(operation);
    TTestRow row = Prepare(operation);
    // A failed append must give the row its old identity back. A new row has 0 and gets the next
    // number inside AppendRecord; without the restored header the repetition would begin with a
    // different row.
    const TTestRow as_prepared = row;
    const int locked = notes->GetLockedRecord(), number = notes->GetPhysicalRecordNumber();
    // The second failure shows that the first one left row, lock and position fit for another try.
    for (int i = 0; i < 2; ++i) {
      EXPECT_EQ(CodeOf([&] { Run(operation, row); }), code);
      EXPECT_EQ(notes->GetLockedRecord(), locked);
      EXPECT_EQ(notes->GetPhysicalRecordNumber(), number);
      EXPECT_EQ(row.Identity(), TTestRow(as_prepared).Identity());
    }
    repair();
    Run(operation, row);
    EXPECT_EQ(notes->GetLockedRecord(), 0);
    if (operation == opDelete) return;
    EXPECT_EQ(Read(*notes, row, "Text"), LongText(99));
    // Edit finds the record by its new number and locks it again, so the edit is cancelled below.
    EXPECT_EQ(Edit(*notes, 35).Text("Name"), "Comet");
    notes->CancelRecord();
  }

  // A key that is missing stops an operation half way. Adds it, or takes it away.
  void ChangeKey(int index_no, int record_no, bool add) {
    // Outlives the inner block, so the selected index and the pinned record are released before
    // the flush. Without Flush the end of this object would take the change of the key back.
    TLocalCursor::TWriting writing(*notes);
    {
      const TLocalCursor::TOtherIndex selected(*notes, index_no);
      TKeyBuffer key;
      const TRecordPin record = notes->ReadRecord(record_no);
      // BuildKey follows the selected index, but the keys of DeletedIndex have a form of their
      // own.
      if (index_no == DeletedIndex)
        TLocalCursor::BuildSystemKey(record->Data(), key.data());
      else
        notes->BuildKey(record->Data(), key.data());
      add ? notes->AddKey(key.data(), record_no) : notes->DeleteKey(key.data());
    }
    writing.Flush(0, {.DataHeader = true, .IndexHeader = true});
  }

  std::unique_ptr<TLocalCursor> notes;
  std::string last;
};
INSTANTIATE_TEST_SUITE_P(Modes, Records, ::testing::Values(Shared, Transaction, Exclusive, InMemory));

TEST_P(Records, ChangeWithAllThatBelongsToThem) {
  const std::string before = Now();
  for (const EOperation operation : {opAppend, opDelete}) {
    TTestRow row = Prepare(operation);
    Run(operation, row);
    if (operation == opAppend) {
      EXPECT_EQ(notes->GetPhysicalRecordNumber(), 6);  // of the deleted one
      // The notes are now 10, 20, 30, 35, 40 and 50: the new one is the fourth in order, though it
      // lies in record 6.
      EXPECT_EQ(notes->GetRecordNumber(), 4);
      // Identities 1 to 6 were given in SetUp. The record of the deleted note is used again, its
      // identity is not.
      EXPECT_EQ(row.Identity(), 7);
      EXPECT_EQ(notes->GetLastAutoInc(), 7);
      EXPECT_NE(Now(), before);
    } else {
      EXPECT_EQ(notes->GetPhysicalRecordNumber(), 6);  // behind the deleted one
    }
  }
  const int blocks = notes->Table().Blob().GetLastBlockNo();
  TTestRow row = Edit(*notes, 35);
  row.Set("Number", 60).Set("Name", "Star 6").Set("Age", 0);
  notes->ModifyRecord(row.Data(), true, true);
  EXPECT_EQ(notes->GetRecordNumber(), 5);
  EXPECT_EQ(row.Identity(), 7);
  // The row's BLOBs were not written to, so they keep their blocks and the file does not grow.
  EXPECT_EQ(notes->Table().Blob().GetLastBlockNo(), blocks);
  Now();
}

TEST_P(Records, RefusedForTheirKeysLeaveNoTrace) {
  const std::string before = Now();
  for (const EOperation operation : {opAppend, opModify}) {
    TTestRow row = Prepare(operation);
    // Note 40 has this name and names are unique, so CheckNewKeys refuses the row before a key is
    // changed.
    row.Set("Name", "Star 4");
    const int locked = notes->GetLockedRecord();
    EXPECT_EQ(CodeOf([&] { Run(operation, row); }), ENGINE_KEYVIOL);
    EXPECT_EQ(notes->GetLockedRecord(), locked);
    // The check selects one index after another, and the cursor's own one must be back afterwards.
    EXPECT_EQ(notes->GetIndexNo(), 0);
    // A refused change leaves the row's BLOBs open for another try. Giving up therefore means to
    // free them and to end the edit.
    notes->FreeRecordBlobs(row.Data());
    notes->CancelRecord();
    EXPECT_EQ(Now(), before);
  }
}

TEST_P(Records, StoppedHalfWayLeaveNoTrace) {
  for (const EOperation operation : {opAppend, opModify, opDelete}) {
    // The missing key lies late on the path, so that there is work to take back. An append has
    // added its other keys when it fails to take the old key of record 6 out of DeletedIndex. A
    // modification or deletion has passed indexes 0 and 1 when DeleteKey finds nothing in index 2.
    const int index_no = operation == opAppend ? DeletedIndex : 2, record_no = operation == opAppend ? 6 : 3;
    ChangeKey(index_no, record_no, false);
    const int free_record = notes->Table().Data().GetHeader().FirstFreeRecord;
    std::string before;
    FailThenRun(operation, ENGINE_INDEXCORRUPT, [&] {
      EXPECT_EQ(notes->Table().Data().GetHeader().FirstFreeRecord, free_record);
      EXPECT_EQ(notes->GetTableRecordCount(), 5);
      // The key comes back before the snapshot is taken and before FailThenRun runs the operation
      // for good.
      ChangeKey(index_no, record_no, true);
      before = Now();
    });
    // Back to where it began.
    const std::string after = Now();
    EXPECT_NE(after, before);
    if (operation == opAppend) notes->DeleteRecord(Edit(*notes, 35).Data(), true);
    if (operation == opModify) {
      TTestRow row = Edit(*notes, 35);
      // Writes by hand what SetUp gave note 30, text and picture included, so that the contents
      // can be compared as a whole.
      row.Set("Number", 30).Set("Name", "Star 3").Set("Age", 0);
      Write(*notes, row, "Text", LongText(30));
      Write(*notes, row, "Picture", std::string(100, 30));
      notes->ModifyRecord(row.Data(), true, true);
    }
    if (operation != opDelete) {
      EXPECT_EQ(Now(), before);
    }
  }
  Now();
}

TEST_P(Records, ThatFindNoRoomLeaveNoTrace) {
  if (GetParam() != Shared) return Now(), void();  // the others write later
  for (const EOperation operation : {opAppend, opModify, opDelete}) {
    // Taken anew in each round, since the undoing below restores number and name of a modified
    // note, but not its age and texts.
    const std::string before = Now();
    // The hook gets the size of a write and returns how much of it goes through, here nothing. It
    // is set before the row is prepared, so editing and filling BLOBs must not write to the files
    // yet.
    SetWriteHook([](int) { return 0; });
    FailThenRun(operation, ENGINE_WRITEERR, [&] {
      SetWriteHook({});
      EXPECT_EQ(Now(), before);
      const auto other = Open("Notes");
      EXPECT_EQ(Contents(*other), before);
    });
    if (operation == opAppend) notes->DeleteRecord(Edit(*notes, 35).Data(), true);
    if (operation == opModify) {
      TTestRow row = Edit(*notes, 35);
      notes->ModifyRecord(row.Set("Number", 30).Set("Name", "Star 3").Data(), true, true);
    }
  }
  Now();
}

// Open hides the one of TCursorTest and takes no arguments, so tests that need another table call
// TCursorTest::Open.
class Rows : public TNotesTest {
 protected:
  void SetUp() override { Create(Notes(), "Notes"); }
  std::unique_ptr<TLocalCursor> Open() { return TCursorTest::Open("Notes"); }
};

// An exclusive table writes now and then. When that fails it is not the fault of the record that was just appended.
TEST_F(Rows, OfAnExclusiveTableWaitForRoom) {
  Create(Horses());
  TCursorTest::Append(*TCursorTest::Open(), 0, "Moon", 1);
  auto horses = TCursorTest::Open("Horses", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
  SetWriteHook([](int) { return 0; });
  int appended = 0, code = 0;
  // An append whose flush fails still counts: Finish leaves it in the caches and notes the
  // failure. The next append tries to write first and raises before it changes anything, so that
  // one is not counted.
  while (code == 0 && appended < 100'000) {
    code = CodeOf([&] { TCursorTest::Append(*horses, appended + 1, "Star", 1); });
    if (code == 0) ++appended;
  }
  EXPECT_EQ(code, ENGINE_WRITEERR);
  EXPECT_EQ(horses->GetRecordCount(), appended + 1);
  SetWriteHook({});
  TCursorTest::Append(*horses, ++appended, "Star", 1);
  horses->CloseCursor();
  horses->OpenCursor();
  EXPECT_EQ(Numbers(*horses).size(), static_cast<std::size_t>(appended + 1));
}

TEST_F(Rows, AreEditedByOneAtATime) {
  const auto mine = Open(), yours = Open();
  AppendNote(*mine, 1, "Star");
  AppendNote(*mine, 2, "Comet");

  TTestRow my_row = Edit(*mine, 1);
  EXPECT_EQ(CodeOf([&] { Edit(*yours, 1); }), ENGINE_RECLOCKFAILED);
  // Read without a lock, so yours gets as far as the operation itself, where CheckLock refuses it.
  TTestRow your_row(*yours);
  yours->SetToBegin();
  yours->GetNextRecord(your_row.Data());
  EXPECT_EQ(CodeOf([&] { yours->DeleteRecord(your_row.Data(), true); }), ENGINE_RECLOCKFAILED);
  EXPECT_EQ(CodeOf([&] { yours->ModifyRecord(your_row.Data(), true, true); }), ENGINE_RECLOCKFAILED);
  EXPECT_EQ(mine->GetLockedRecord(), 1);
  mine->ModifyRecord(my_row.Set("Name", "Moon").Data(), true, true);

  // What was read before is not written over what is there now.
  EXPECT_EQ(CodeOf([&] { yours->GetCurrentRecord(your_row.Data(), true); }), ENGINE_KEYORRECDELETED);
  // GetCurrentRecord had locked the record before it found the row outdated, and gave the lock
  // back.
  EXPECT_EQ(yours->GetLockedRecord(), 0);
  EXPECT_EQ(CodeOf([&] { yours->DeleteRecord(your_row.Data(), true); }), ENGINE_KEYORRECDELETED);
  yours->GetCurrentRecord(your_row.Data(), false);
  EXPECT_EQ(your_row.Text("Name"), "Moon");
  yours->DeleteRecord(your_row.Data(), true);
  EXPECT_EQ(Numbers(*mine), std::vector<int>{2});
}

// Others' records appear and vanish around the one that is edited, and a filter may hide it.
TEST_F(Rows, StayTheOnesThatAreEdited) {
  const auto mine = Open(), yours = Open();
  for (int i = 1; i <= 5; ++i) AppendNote(*mine, i * 10, "Star " + std::to_string(i));
  bool hidden = false;
  const auto shows = [&](TDataCursor&, const std::uint8_t*, int number) { return number != 3 || !hidden; };
  mine->ActivateFilter(&mine->AddFilter(shows, {}));
  TTestRow row = Edit(*mine, 30);
  hidden = true;
  AppendNote(*yours, 25, "Comet");
  yours->DeleteRecord(Edit(*yours, 40).Data(), true);
  mine->Refresh();
  EXPECT_NE(mine->GetPhysicalRecordNumber(), 3);
  // The cursor stands elsewhere by now. ModifyRecord takes the record from the link in the row,
  // which matches the edited one, and not from the position.
  mine->ModifyRecord(row.Set("Name", "Moon").Data(), true, true);
  EXPECT_EQ(mine->GetLockedRecord(), 0);
  row = Edit(*yours, 30);
  EXPECT_EQ(row.Text("Name"), "Moon");
  EXPECT_EQ(Numbers(*mine), (std::vector<int>{10, 20, 25, 50}));
}

// The record is stored: it must not look as if it were not.
TEST_F(Rows, ArePostedWhateverAFilterSaysThen) {
  const auto notes = Open();
  bool fails = false;
  notes->ActivateFilter(&notes->AddFilter(
      [&](TDataCursor&, const std::uint8_t*, int) {
        if (fails) throw Exception("No idea");
        return true;
      },
      {}));
  // From here on the filter throws. ShowChange catches that after the append and leaves it to the
  // next read, so AppendNote returns normally while Numbers throws.
  fails = true;
  AppendNote(*notes, 1, "Star");
  EXPECT_THROW(Numbers(*notes), Exception);
  fails = false;
  EXPECT_EQ(Numbers(*notes), std::vector<int>{1});
}

// Another program edits a record. The lock on a record that this cursor edits stays what it is.
TEST_F(Rows, EditedElsewhereAreLeftAlone) {
  const auto mine = Open();
  AppendNote(*mine, 1, "Star");
  AppendNote(*mine, 2, "Comet");
  TDataSession other_session;
  TLocalCursor yours(other_session.OpenDatabase("", folder.Path));
  yours.SetTableName("Notes");
  yours.OpenCursor();
  // Who edits needs the table that is held meanwhile: nobody waits for him.
  session.ChangeSettings({{.LockWaitTime = 600'000}});
  // CheckLock has two ways: outside a transaction it tries the record's byte and lets go of it,
  // inside one it locks the record until the transaction ends.
  for (const bool in_transaction : {false, true}) {
    TTestRow your_row = Edit(yours, 2);
    if (in_transaction) database->StartTransaction();
    TTestRow my_row = Edit(*mine, 1);
    TTestRow next(*mine);
    // Moves to record 2 while the lock stays on record 1. The row is then not the edited one, so
    // the changes below go to the current record.
    mine->GetNextRecord(next.Data());
    const TTestRow as_read = next;
    EXPECT_EQ(CodeOf([&] { mine->ModifyRecord(next.Set("Age", 9).Data(), true, true); }), ENGINE_RECLOCKFAILED);
    EXPECT_EQ(CodeOf([&] { mine->DeleteRecord(TTestRow(as_read).Data(), true); }), ENGINE_RECLOCKFAILED);
    EXPECT_EQ(mine->GetLockedRecord(), 1);
    yours.CancelRecord();
    next = as_read;
    // The second round writes 8, as 9 is stored by then and would prove nothing.
    mine->ModifyRecord(next.Set("Age", in_transaction ? 8 : 9).Data(), true, true);
    // UnlockAtEnd releases the lock only when it belongs to the changed record, and here 2 was
    // changed while 1 is locked.
    EXPECT_EQ(mine->GetLockedRecord(), 1);
    mine->CancelRecord();
    if (in_transaction) database->Commit(true, false);
    yours.Refresh();
  }
  EXPECT_EQ(Edit(yours, 2).Int("Age"), 8);
}

TEST_F(Rows, DeletedInATransactionStayLockedUntilItEnds) {
  const auto mine = Open();
  AppendNote(*mine, 1, "Star");
  TDataSession other_session;
  other_session.ChangeSettings({{.LockRetryCount = 0}});
  TLocalCursor yours(other_session.OpenDatabase("", folder.Path));
  yours.SetTableName("Notes");
  yours.OpenCursor();
  TTestRow row(*mine);
  database->StartTransaction();
  mine->SetToBegin();
  mine->GetNextRecord(row.Data());
  mine->DeleteRecord(row.Data(), true);
  EXPECT_EQ(CodeOf([&] { Edit(yours, 1); }), ENGINE_RECLOCKFAILED);
  // Brings the record back and ends its lock, hence the code 0 below.
  database->Rollback();
  EXPECT_EQ(CodeOf([&] { Edit(yours, 1); }), 0);
}

TEST_F(Rows, EditedByTwoAreRefusedToTheSecond) {
  TSessionSettings settings;
  settings.LockProtocol = lpOptimistic;
  session.ChangeSettings(settings);
  const auto mine = Open(), yours = Open();
  AppendNote(*mine, 1, "Star");
  // Optimistic edits take no lock, so both cursors come to hold the same old row.
  TTestRow my_row = Edit(*mine, 1), your_row = Edit(*yours, 1);
  mine->ModifyRecord(my_row.Set("Name", "Moon").Data(), true, true);
  yours->Refresh();  // the cursor knows the new record, the editor does not
  // Repeated, because a refusal must not replace the remembered old record: otherwise a second try
  // would pass and overwrite Moon.
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(CodeOf([&] { yours->ModifyRecord(your_row.Set("Name", "Comet").Data(), true, true); }),
              ENGINE_KEYORRECDELETED);
    EXPECT_EQ(yours->GetLockedRecord(), 0);
  }
  // Forgets the old record, so the next edit starts from what is stored now.
  yours->CancelRecord();
  your_row = Edit(*yours, 1);
  EXPECT_EQ(your_row.Text("Name"), "Moon");
  yours->ModifyRecord(your_row.Set("Name", "Comet").Data(), true, true);
  EXPECT_EQ(Edit(*mine, 1).Text("Name"), "Comet");
}

TEST_F(Rows, KeepTheIdentityThatTheyBring) {
  const auto notes = Open();
  AppendNote(*notes, 1, "Star");
  notes->SetSuppressAutoInc(true);
  TTestRow row(*notes);
  const auto append = [&](int identity, int number) {
    row.Set("Number", number).Set("Name", std::to_string(number));
    record::SetIdentity(row.Data(), identity);
    return CodeOf([&] { notes->AppendRecord(row.Data(), true); });
  };
  EXPECT_EQ(append(1, 2), ENGINE_KEYVIOL);
  EXPECT_EQ(append(INT32_MAX, 2), 0);
  EXPECT_EQ(append(5, 3), 0);
  // Identity 5 is lower than the last one and does not set the counter back.
  EXPECT_EQ(notes->GetLastAutoInc(), INT32_MAX);

  // The next ones begin anew, and leave out what is in use.
  notes->SetSuppressAutoInc(false);
  // After INT32_MAX the count starts at 1 again. As 1 and 5 are in use, the four rows get 2, 3, 4
  // and 6.
  for (const int identity : {2, 3, 4, 6}) {
    EXPECT_EQ(append(0, identity * 10), 0);
    EXPECT_EQ(row.Identity(), identity);
  }
}

// Whatever identities they are given by hand, the table stays sound.
TEST_F(Rows, HaveAnIdentityOfTheirOwnAlsoWhenTheyAreDeleted) {
  const auto notes = Open();
  notes->SetSuppressAutoInc(true);
  const auto append = [&](int identity, int number) {
    TTestRow row(*notes);
    record::SetIdentity(row.Set("Number", number).Set("Name", std::to_string(number)).Data(), identity);
    notes->AppendRecord(row.Data(), true);
    return row.Identity();
  };
  // An identity of 0 means none, even when identities are given by hand, so the record gets the
  // next number. For the same reason the modification below keeps the old identity 2.
  EXPECT_EQ(append(0, 1), 1);
  EXPECT_EQ(append(0, 2), 2);
  TTestRow row = Edit(*notes, 2);
  record::SetIdentity(row.Data(), 0);
  notes->ModifyRecord(row.Data(), true, true);
  EXPECT_EQ(Edit(*notes, 2).Identity(), 2);
  notes->CancelRecord();
  append(7, 3);
  append(8, 4);
  for (const int gone : {3, 4}) notes->DeleteRecord(Edit(*notes, gone).Data(), true);
  append(7, 5);  // in the place of the last one: then two deleted ones have had it
  // Record 3 is in DeletedIndex with identity 7 already. The same key is refused for record 4, so
  // AddDeletedKey gives it the next free identity, which is 9 after 8.
  notes->DeleteRecord(Edit(*notes, 5).Data(), true);
  notes->CloseCursor();
  Verify("Notes");

  database->StartTransaction();
  notes->OpenCursor();
  AppendNote(*notes, 9, "Nine");
  // Closing the cursor does not end the transaction, so Verify is refused.
  notes->CloseCursor();
  EXPECT_EQ(CodeOf([&] { Verify("Notes"); }), ENGINE_OSEACCES) << "it is half in the files";
  database->Rollback();
}

TEST_F(Rows, ThatARollbackTakesAreSaidToBeGone) {
  const auto notes = Open();
  AppendNote(*notes, 1, "Star");
  database->StartTransaction();
  AppendNote(*notes, 2, "Comet");
  TTestRow row = Edit(*notes, 2);
  // Record 2 is gone from the file: its number is now above GetPhysicalRecordCount, which
  // ModifyRecord and DeleteRecord test before they read the record.
  database->Rollback();
  EXPECT_EQ(CodeOf([&] { notes->ModifyRecord(row.Data(), true, true); }), ENGINE_KEYORRECDELETED);
  EXPECT_EQ(CodeOf([&] { notes->DeleteRecord(row.Data(), true); }), ENGINE_KEYORRECDELETED);
  notes->CancelRecord();
  notes->SetToEnd();
  // The cursor is behind the last record, but the row still carries link 2. A locking read with
  // such a row raises instead of returning ENGINE_EOF.
  EXPECT_EQ(CodeOf([&] { notes->GetCurrentRecord(row.Data(), true); }), ENGINE_KEYORRECDELETED);
}

// The disk refuses all writes from some of them on, also those that would put the old bytes back. Then it recovers.
TEST_F(Rows, AreThereAgainWhenTheDiskIs) {
  for (const bool with_key : {true, false}) {
    TTableDefinition definition = Notes();
    if (!with_key) definition.Primary = {};
    for (const EOperation operation : {opAppend, opDelete}) {
      // Lets stop - 1 writes pass, none at 1 and two at 3. The number grows until the operation
      // gets through, so that it is cut off at one write after another.
      for (int stop = 1;; ++stop) {
        Create(definition, "Notes");
        const auto notes = Open(), other = Open();
        AppendNote(*notes, 1, "Star");
        notes->SetToBegin();
        int writes = 0;
        SetWriteHook([&](int count) { return ++writes < stop ? count : 0; });
        const int code = CodeOf([&] {
          if (operation == opAppend) return AppendNote(*notes, 2, "Comet");
          TTestRow row(*notes);
          notes->GetNextRecord(row.Data());
          notes->DeleteRecord(row.Data(), true);
        });
        for (TLocalCursor* cursor : {notes.get(), other.get()}) {
          std::vector<int> seen;
          // While the disk still refuses, a cursor may fail to read, but when it reads it must
          // show the old state.
          if (code != 0 && CodeOf([&] { seen = Numbers(*cursor); }) == 0) {
            EXPECT_EQ(seen, std::vector<int>{1}) << stop;
          }
        }
        // Comes before the break, since the hook refers to variables of this round.
        SetWriteHook({});
        if (code == 0) break;
        for (TLocalCursor* cursor : {notes.get(), other.get()}) {
          EXPECT_EQ(Numbers(*cursor), std::vector<int>{1}) << stop;
          EXPECT_EQ(cursor->GetRecordCount(), 1) << stop;
        }
      }
    }
  }
}

TEST_F(Rows, WithoutAPrimaryKeyStayInTheirOrder) {
  Create(Define({Field("Number", eftInt32)}, Index("", {})), "List");
  const auto list = TCursorTest::Open("List");
  TTestRow row(*list);
  for (int i = 1; i <= 5; ++i) list->AppendRecord(row.Set("Number", i).Data(), true);
  list->SetToRecordNumber(2);
  list->GetCurrentRecord(row.Data(), false);
  list->DeleteRecord(row.Data(), true);
  EXPECT_EQ(list->GetPhysicalRecordNumber(), 3);
  list->AppendRecord(row.Set("Number", 6).Data(), true);
  // Record 2 stays free: without a primary key AppendRecord does not reuse records, so the new row
  // goes behind the last one.
  EXPECT_EQ(list->GetPhysicalRecordNumber(), 6);
  EXPECT_EQ(Numbers(*list), (std::vector<int>{1, 3, 4, 5, 6}));
}

TEST_F(Rows, AreCopiedWithTheirTexts) {
  const auto notes = Open();
  TTestRow row(*notes);
  EXPECT_EQ(notes->CloneCurrentRecord(row.Data()), ENGINE_NOCURRREC);
  AppendNote(*notes, 1, "Star");
  EXPECT_EQ(notes->CloneCurrentRecord(row.Data()), ENGINE_NONE);
  // The clone leaves the identity out, and AppendRecord gives the copy one of its own.
  EXPECT_EQ(row.Identity(), 0);
  notes->AppendRecord(row.Set("Number", 2).Set("Name", "Copy").Data(), true);
  // With the original gone, the text read below must be the copy's own.
  notes->DeleteRecord(Edit(*notes, 1).Data(), true);
  row = Edit(*notes, 2);
  EXPECT_EQ(row.Int("Age"), 1);
  EXPECT_EQ(Read(*notes, row, "Text"), LongText(1));
}

TEST_F(Rows, AreReadWhereThereAreAny) {
  const auto notes = Open();
  TTestRow row(*notes);
  row.Set("Number", 5);
  EXPECT_EQ(notes->GetCurrentRecord(row.Data(), true), ENGINE_NOCURRREC);
  // The buffer was cleared, so its link is 0. That is why DeleteRecord below reports that there is
  // no current record, and not that it was deleted.
  EXPECT_TRUE(row.IsNull("Number"));
  EXPECT_EQ(CodeOf([&] { notes->ModifyRecord(row.Data(), true, true); }), ENGINE_NOCURRREC);
  EXPECT_EQ(CodeOf([&] { notes->DeleteRecord(row.Data(), true); }), ENGINE_NOCURRREC);
  AppendNote(*notes, 1, "Star");
  notes->SetToBegin();
  // The edge counts although a record is there, and nothing gets locked at an edge.
  EXPECT_EQ(notes->GetCurrentRecord(row.Data(), true), ENGINE_BOF);
  notes->SetToEnd();
  EXPECT_EQ(notes->GetCurrentRecord(nullptr, true), ENGINE_EOF);
  EXPECT_EQ(notes->GetLockedRecord(), 0);
}

// The neighbours also serve as written values: Minimum lies just below a limit that is set to
// Default, and Maximum just above it.
struct TValueCase {
  EngineFieldType Type;
  const char *Default, *Minimum, *Maximum;  // the default lies between them
};

TEST_F(Rows, BeginWithDefaultsAndKeepToLimits) {
  const TValueCase cases[] = {
      {eftString, "Moon", "Comet", "Star"}, {eftDate, "2004-02-29", "2004-02-28", "2004-03-01"},
      {eftInt16, "-3", "-4", "-2"},         {eftInt32, "100000", "99999", "100001"},
      {eftWord, "40000", "39999", "40001"}, {eftInt64, "5000000000", "4999999999", "5000000001"},
      {eftFloat, "0.5", "-1", "0.75"},      {eftBCD, "12.34", "12.33", "12.35"},
      {eftTime, "10:30", "10:29", "10:31"}, {eftTimeStamp, "2004-02-29 10:30", "2004-02-29 10:29", "2004-02-29 10:31"}};
  for (const TValueCase& value : cases) {
    SCOPED_TRACE(value.Default);
    TTableDefinition definition = Define({Field("Value", value.Type, value.Type == eftString ? 20 : 0)}, Index("", {}));
    TFieldDesc& field = definition.Fields[0];
    field.Decimals = value.Type == eftBCD ? 2 : 0;
    const auto check = [&](const std::string& written, const std::string& minimum, const std::string& maximum) {
      field.Default = written;
      field.Minimum = minimum;
      field.Maximum = maximum;
      Create(definition, "Values");
      const auto cursor = TCursorTest::Open("Values");
      TTestRow row(*cursor);
      cursor->InitDefaults(row.Data());
      EXPECT_FALSE(row.IsNull("Value"));
      const int code = CodeOf([&] { cursor->AppendRecord(row.Data(), true); });
      EXPECT_EQ(cursor->GetRecordCount(), code == 0);
      return code;
    };
    EXPECT_EQ(check(value.Default, value.Minimum, value.Maximum), 0);
    // A value that equals both limits is accepted, so the limits belong to the range.
    EXPECT_EQ(check(value.Default, value.Default, value.Default), 0);
    EXPECT_EQ(check(value.Minimum, value.Default, ""), ENGINE_MINVALERR);
    EXPECT_EQ(check(value.Maximum, "", value.Default), ENGINE_MAXVALERR);
    if (value.Type == eftBCD) {  // a limit counts with all its decimals
      // Cut to the two decimals of the field, the limit would be 12.34 and the row would pass.
      EXPECT_EQ(check("12.34", "12.341", ""), ENGINE_MINVALERR);
    }
  }
}

TEST_F(Rows, BeginToday) {
  TTableDefinition definition = Define({Field("Day", eftDate), Field("Time", eftTime), Field("Moment", eftTimeStamp),
                                        Field("Name", eftString, 20), Field("Shown", eftBoolean)},
                                       Index("", {}));
  definition.Fields[0].Default = "current_date";
  definition.Fields[1].Default = "CURRENT_TIME";
  definition.Fields[2].Default = "CURRENT_DATE";
  definition.Fields[3].Required = true;
  definition.Fields[4].Default = "True";
  Create(definition, "Values");
  const auto cursor = TCursorTest::Open("Values");
  TTestRow row(*cursor);
  // Holds the clock for the rest of the test, so that CurrentMoment and InitDefaults see the same
  // moment.
  const TFixedClock clock(EncodeDate(2004, 2, 29) + EncodeTime(14, 30, 0));
  const TMoment now = CurrentMoment();
  cursor->InitDefaults(row.Data());
  EXPECT_EQ(row.Int("Day"), now.Day);
  EXPECT_EQ(row.Int("Time"), now.Milliseconds);
  double moment = 0;
  EXPECT_TRUE(cursor->GetFieldValue(3, row.Data(), &moment));
  // CURRENT_DATE gives a time stamp the day with a time of 0.
  EXPECT_EQ(moment, (TMoment{now.Day, 0}.TimeStamp()));
  EXPECT_EQ(row.Int("Shown") & 0xFFFF, 1);
  // CodeOf returns the code alone, but the names in the error are checked here too.
  try {
    cursor->AppendRecord(row.Data(), true);
    FAIL();
  } catch (const EEngineError& error) {
    EXPECT_EQ(error.ErrorCode, ENGINE_REQDERR);
    EXPECT_EQ(error.FieldName, "Name");
    EXPECT_EQ(error.TableName, "Values");
  }
}

}  // namespace
