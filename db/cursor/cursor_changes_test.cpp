#include <algorithm>
#include <random>

#include "db/cursor/cursor_testing.h"

namespace {

// A session has its own tables and caches.
struct TOtherProgram {
  explicit TOtherProgram(const std::string& path) : Horses(Session.OpenDatabase("", path)) {
    Horses.SetTableName("Horses");
    Horses.OpenCursor();
  }
  TDataSession Session;
  TLocalCursor Horses;
};

class Changes : public TCursorTest {
 protected:
  void SetUp() override {
    Create(Horses());
    const auto horses = Open();
    for (int i = 10; i <= 50; i += 10) Append(*horses, i, "Star", i);
  }
  static int Current(TLocalCursor& cursor) {
    TTestRow row(cursor);
    return cursor.GetCurrentRecord(row.Data(), false) == ENGINE_NONE ? row.Int("Number") : 0;
  }
  static void Delete(TLocalCursor& cursor, int number) {
    TTestRow row(cursor);
    ASSERT_TRUE(cursor.FindRecord(row.Set("Number", number).Data(), {}, row.Data()));
    cursor.DeleteRecord(row.Data(), true);
  }
};

// A cursor that has not looked for a while hears also of what came between two changes of its own program.
TEST_F(Changes, OfAnotherProgramAreSeenBetweenOnesOwn) {
  TOtherProgram program(folder.Path);
  TLocalCursor& other = program.Horses;
  const auto horses = Open(), old = Open();
  old->ActivateFilter(&old->AddFilter("Age > 1", {}));
  Append(*horses, 60, "Star", 60);
  Append(other, 70, "Star", 70);
  Append(*horses, 80, "Star", 80);
  EXPECT_EQ(Numbers(*old), (std::vector<int>{10, 20, 30, 40, 50, 60, 70, 80}));
}

// By another cursor of the same program, and by another program: a session has its own tables and caches.
TEST_F(Changes, OfOthersAreFollowed) {
  for (const bool another_program : {false, true}) {
    SCOPED_TRACE(another_program);
    TDataSession other_session;
    TLocalCursor other(another_program ? other_session.OpenDatabase("", folder.Path) : database);
    other.SetTableName("Horses");
    other.OpenCursor();

    const auto horses = Open();
    const auto odd = Open();
    odd->ActivateFilter(&odd->AddFilter([](TDataCursor&, const std::uint8_t* record,
                                           int) { return Load<std::int32_t>(record + RecordHeaderSize + 1) % 20 != 0; },
                                        {}));
    horses->SetToRecordNumber(3);
    odd->SetToRecordNumber(3);
    TKeyBuffer bookmark;
    horses->GetBookmark(bookmark.data());

    Append(other, 25, "Comet", 1);
    Append(other, 5, "Comet", 1);
    if (another_program) horses->Refresh(), odd->Refresh();  // the caches hold all that is asked for
    EXPECT_EQ(Current(*horses), 30);
    EXPECT_EQ(horses->GetRecordNumber(), 5);
    EXPECT_EQ(horses->GetRecordCount(), 7);
    EXPECT_EQ(Current(*odd), 30);
    EXPECT_EQ(Numbers(*odd), (std::vector<int>{5, 10, 25, 30, 50}));

    EXPECT_TRUE(horses->SetToBookmark(bookmark.data()));
    Delete(other, 30);
    if (another_program) horses->Refresh(), odd->Refresh();
    EXPECT_EQ(Current(*horses), 40);
    EXPECT_FALSE(horses->SetToBookmark(bookmark.data()));
    EXPECT_EQ(Numbers(*odd), (std::vector<int>{5, 10, 25, 50}));

    Append(other, 30, "Star", 30);
    Delete(other, 5);
    Delete(other, 25);
  }
}

// The cursors of a table follow changes together. One still finds the key of a record that has gone since.
TEST_F(Changes, AreNoDamage) {
  TOtherProgram program(folder.Path);
  TLocalCursor& other = program.Horses;
  const auto horses = Open(), second = Open();
  for (int i = 1; i <= 500; ++i) Append(*horses, 1000 + i, "Star", i);
  Append(*horses, 45, "Comet", 1);  // far from its neighbours in the file
  Delete(other, 10);
  second->SetToBegin();
  second->Refresh();
  Delete(other, 45);
  EXPECT_EQ(Current(*horses), 50);
}

// Whoever stands before the first record reads the new first one next.
TEST_F(Changes, DoNotMoveACursorOffItsEdge) {
  const auto horses = Open(), other = Open();
  horses->SetToBegin();
  Append(*other, 1, "Comet", 1);
  EXPECT_EQ(Rest(*horses), (std::vector<int>{1, 10, 20, 30, 40, 50}));
  Append(*other, 60, "Comet", 1);
  TTestRow row(*horses);
  EXPECT_EQ(horses->GetPriorRecord(row.Data()), ENGINE_NONE);
  EXPECT_EQ(row.Int("Number"), 60);
}

// Whatever another program has changed meanwhile: the record itself, or a neighbour.
TEST_F(Changes, LeaveTheRecordInAnotherOrder) {
  TOtherProgram program(folder.Path);
  TLocalCursor& other = program.Horses;
  int age = 100;
  for (const bool strict : {false, true}) {
    session.ChangeSettings({{.StrictChangeDetection = strict}});
    for (const auto& [from, to] : {std::pair("", "ByAge"), {"ByAge", ""}, {"ByAge", "ByName"}}) {
      for (const int changed : {10, 30, 50}) {
        SCOPED_TRACE(std::string(from) + " to " + to + ", changed " + std::to_string(changed));
        const auto horses = Open();
        horses->SetIndexName(from);
        horses->SetToBegin();
        TTestRow row(*horses), others(other);
        while (row.Int("Number") != 30) ASSERT_EQ(horses->GetNextRecord(row.Data()), ENGINE_NONE);
        ASSERT_TRUE(other.FindRecord(others.Set("Number", changed).Data(), {}, others.Data()));
        other.ModifyRecord(others.Set("Age", --age).Data(), true, true);
        horses->SetIndexName(to);
        EXPECT_EQ(Current(*horses), 30);
      }
    }
  }
}

// What hid the current record must not lead through the new order.
TEST_F(Changes, OfAFilteredRecordLeaveTheNewOrder) {
  const auto horses = Open(), other = Open();
  for (int i = 1; i <= 9; ++i) Append(*other, i, "Star", 100 - i);
  horses->ActivateFilter(&horses->AddFilter("Age > 20", {}));
  horses->SetIndexName("ByAge");
  horses->SetToRecordNumber(5);
  const int shown = Current(*horses);
  TTestRow row(*other);
  ASSERT_TRUE(other->FindRecord(row.Set("Number", shown).Data(), {}, row.Data()));
  other->ModifyRecord(row.Set("Age", 1).Data(), true, true);
  horses->SetIndexName("");
  const std::vector<int> numbers = Numbers(*horses);
  EXPECT_EQ(numbers.size(), 11u);
  EXPECT_TRUE(std::is_sorted(numbers.begin(), numbers.end())) << ::testing::PrintToString(numbers);
}

// Also when the table has been open for long.
TEST_F(Changes, AreSeenByWhoeverOpensTheTable) {
  const auto horses = Open();
  Numbers(*horses);
  TOtherProgram program(folder.Path);
  TLocalCursor& other = program.Horses;
  Delete(other, 10);
  Append(other, 5, "Comet", 1);
  const std::vector<int> now{5, 20, 30, 40, 50};
  EXPECT_EQ(Numbers(*Open()), now);
  EXPECT_EQ(Numbers(*horses), now);
}

// The cursor meets the change in the middle of a step, when it needs a page that it does not have: the page behind its
// own has gone.
TEST_F(Changes, InTheMiddleOfAStepRepeatIt) {
  TOtherProgram program(folder.Path);
  TLocalCursor& other = program.Horses;
  for (int i = 1000; i < 3000; ++i) Append(other, i, "Comet", i);
  const auto horses = Open();
  TTestRow row(*horses);
  while (row.Int("Number") < 1050) ASSERT_EQ(horses->GetNextRecord(row.Data()), ENGINE_NONE);
  for (int i = 1020; i < 2998; ++i) Delete(other, i);
  const std::vector<int> rest = Rest(*horses);
  ASSERT_GE(rest.size(), 2u);
  EXPECT_EQ(rest[rest.size() - 2], 2998);
  EXPECT_EQ(rest.back(), 2999);
  EXPECT_TRUE(std::is_sorted(rest.begin(), rest.end()));
  EXPECT_EQ(horses->GetRecordCount(), 27);
}

// A loop that deletes or changes what it reads meets every record once.
TEST_F(Changes, WithoutResyncLeaveALoopInItsPlace) {
  for (const int index_no : {0, 2, 255}) {
    SCOPED_TRACE(index_no);
    const auto horses = Open();
    horses->SwitchToIndex(index_no);
    horses->SetToBegin();
    TTestRow row(*horses);
    std::vector<int> met;
    while (horses->GetNextRecord(row.Data()) == ENGINE_NONE) {
      met.push_back(row.Int("Number"));
      if (met.back() != 30) horses->DeleteRecord(row.Data(), false);
    }
    std::sort(met.begin(), met.end());
    EXPECT_EQ(met, (std::vector<int>{10, 20, 30, 40, 50}));
    horses->Refresh();
    EXPECT_EQ(horses->GetRecordCount(), 1);
    EXPECT_EQ(Numbers(*horses), std::vector<int>{30});
    horses->SwitchToIndex(0);
    Delete(*horses, 30);
    for (int i = 10; i <= 50; i += 10) Append(*horses, i, "Star", i);
  }
}

// Whoever goes on from a record that others have deleted reads the one behind its gap, or before it. Only who has asked
// for the current record has seen that one already.
TEST_F(Changes, LeaveAGapThatHidesAndRepeatsNothing) {
  constexpr int count = 40;
  for (const int view : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}) {
    const int index_no = view % 3 == 2 ? RecordOrder : view % 3 * 2;
    const bool filtered = view / 3 % 2, another_program = view / 6;
    SCOPED_TRACE("index " + std::to_string(index_no) + (filtered ? ", filtered" : "") +
                 (another_program ? ", another program" : ""));
    const std::string table = "Herd" + std::to_string(view);
    Create(Horses(), table);
    TDataSession other_session;
    TLocalCursor other(another_program ? other_session.OpenDatabase("", folder.Path) : database);
    other.SetTableName(table);
    other.OpenCursor();
    for (int i = 1; i <= count; ++i) Append(other, i, "Star", i / 3);

    const auto horses = Open(table);
    if (filtered) horses->ActivateFilter(&horses->AddFilter("Age <> 3 AND Number <> 1", {}));
    horses->SwitchToIndex(index_no);
    std::vector<bool> there(count + 2, true);  // by number, with an edge on each side
    for (const int edge : {0, count + 1}) there[static_cast<std::size_t>(edge)] = false;
    if (filtered)
      for (const int hidden : {1, 9, 10, 11}) there[static_cast<std::size_t>(hidden)] = false;
    const auto next = [&](int at, int direction) {
      do at += direction;
      while (at >= 1 && at <= count && !there[static_cast<std::size_t>(at)]);
      return std::clamp(at, 0, count + 1);
    };

    horses->SetToBegin();
    std::mt19937 random(3);
    const auto upto = [&](int most) { return std::uniform_int_distribution<int>(0, most)(random); };
    TTestRow row(*horses);
    int at = 0;
    for (int step = 0; next(0, 1) <= count; ++step) {
      SCOPED_TRACE("step " + std::to_string(step) + " at " + std::to_string(at));
      const int action = upto(9);
      if (action < 7) {
        const bool forward = action < 4;
        at = next(at, forward ? 1 : -1);
        const EngineErrorCode result = forward ? horses->GetNextRecord(row.Data()) : horses->GetPriorRecord(row.Data());
        ASSERT_EQ(result, at == 0 ? ENGINE_BOF : at > count ? ENGINE_EOF : ENGINE_NONE);
        ASSERT_EQ(row.Int("Number"), at > count ? 0 : at);
      } else if (action == 7) {
        if (at >= 1 && at <= count && !there[static_cast<std::size_t>(at)]) at = next(at, 1);
        ASSERT_EQ(Current(*horses), at > count ? 0 : at);
      } else {
        const int gone = std::clamp(at + upto(2) - 1, 1, count);
        if (!there[static_cast<std::size_t>(gone)]) continue;
        Delete(other, gone);
        there[static_cast<std::size_t>(gone)] = false;
        if (another_program) horses->Refresh();  // its pages are in the cache
      }
    }
  }
}

TEST_F(Changes, OfItsOwnTakeACursorOutOfTheGap) {
  const auto horses = Open(), other = Open();
  horses->SetToRecordNumber(2);
  Delete(*other, 20);
  Append(*horses, 25, "Comet", 1);
  EXPECT_EQ(Rest(*horses), (std::vector<int>{30, 40, 50}));
}

// Two programs write as they like. Each sees a sound table at any time, and after a Refresh what the file holds.
TEST_F(Changes, OfTwoProgramsMix) {
  TDataSession other_session;
  const auto other_database = other_session.OpenDatabase("", folder.Path);
  std::vector<std::unique_ptr<TLocalCursor>> cursors;
  for (const int index_no : {0, 1, 2, 255, 2}) {
    for (const auto& in : {database, other_database}) {
      auto cursor = std::make_unique<TLocalCursor>(in);
      cursor->SetTableName("Horses");
      cursor->OpenCursor();
      cursor->SwitchToIndex(index_no);
      if (cursors.size() > 7) cursor->ActivateFilter(&cursor->AddFilter("Number > 25 AND Age <> 3", {}));
      cursors.push_back(std::move(cursor));
    }
  }
  std::mt19937 random(11);
  const auto upto = [&](int most) { return std::uniform_int_distribution<int>(0, most)(random); };
  for (int step = 0, next = 100; step < 1500; ++step) {
    SCOPED_TRACE(step);
    TLocalCursor& cursor = *cursors[static_cast<std::size_t>(upto(9))];
    TTestRow row(cursor);
    const int what = upto(9);
    if (what < 4) {
      Append(cursor, next++, upto(1) ? "Star" : "Comet", upto(5), upto(1));
    } else if (what < 8) {
      if (upto(3) == 0) cursor.SetToBegin();
      if (cursor.GetNextRecord(row.Data()) != ENGINE_NONE) continue;
      try {
        what == 4 ? cursor.DeleteRecord(row.Data(), upto(1))
                  : cursor.ModifyRecord(row.Set("Age", upto(5)).Data(), true, upto(1));
      } catch (const EEngineError& error) {
        ASSERT_EQ(error.ErrorCode, ENGINE_KEYORRECDELETED);  // the other program was faster
      }
    } else {
      cursor.Refresh();
      TDataSession third;
      TLocalCursor fresh(third.OpenDatabase("", folder.Path));
      fresh.SetTableName("Horses");
      fresh.OpenCursor();
      fresh.SwitchToIndex(cursor.GetIndexNo());
      if (&cursor == cursors[8].get() || &cursor == cursors[9].get())
        fresh.ActivateFilter(&fresh.AddFilter("Number > 25 AND Age <> 3", {}));
      const std::vector<int> numbers = Numbers(cursor);
      ASSERT_EQ(numbers, Numbers(fresh));
      ASSERT_EQ(cursor.GetRecordCount(), static_cast<int>(numbers.size()));
    }
  }
  cursors.clear();
  TLocalCursor horses(database);
  horses.SetTableName("Horses");
  horses.SetExclusive(true);
  EXPECT_TRUE(horses.VerifyRepairTable(true, false, false));
}

// An operation within another one does not give back the lock under which the outer one reads.
TEST_F(Changes, WaitForTheOutermostReading) {
  session.ChangeSettings({{.StrictChangeDetection = true}});
  LockPatience = 5;
  TOtherProgram program(folder.Path);
  TLocalCursor& other = program.Horses;
  const auto horses = Open(), second = Open();
  int refused = 0;
  horses->ActivateFilter(&horses->AddFilter(
      [&](TDataCursor&, const std::uint8_t*, int) {
        second->SetToBegin();
        refused += CodeOf([&] { Append(other, 60, "Comet", 1); }) == ENGINE_LOCKTIMEOUT;
        return true;
      },
      {}));
  LockPatience = 98'300;
  EXPECT_EQ(refused, 5);
  Append(other, 60, "Comet", 1);
}

TEST_F(Changes, OfALockedRecordAreRefused) {
  const auto mine = Open(), yours = Open();
  mine->SetToRecordNumber(2);
  yours->SetToRecordNumber(2);
  mine->LockRecord();
  mine->LockRecord();
  EXPECT_EQ(CodeOf([&] { yours->LockRecord(); }), ENGINE_RECLOCKFAILED);
  Append(*yours, 15, "Comet", 1);  // moves the record to another place
  mine->SetToBegin();
  mine->UnlockRecord();
  yours->SetToRecordNumber(3);
  yours->LockRecord();
  yours->CloseCursor();  // gives the lock back
  mine->SetToRecordNumber(3);
  mine->LockRecord();
}

// In a transaction and in an exclusive table nobody else takes back what an operation has begun.
TEST_F(Changes, OfKeysAreUndoneWithTheirOperation) {
  for (const bool exclusive : {false, true}) {
    SCOPED_TRACE(exclusive);
    const auto horses = Open("Horses", [&](TLocalCursor& c) { c.SetExclusive(exclusive); });
    if (!exclusive) database->StartTransaction();
    TTestRow star(*horses), comet(*horses);
    ASSERT_EQ(horses->GetNextRecord(star.Data()), ENGINE_NONE);
    comet = star;
    comet.Set("Name", "Comet");
    {
      TLocalCursor::TWriting writing(*horses);
      TKeyBuffer old_key, key;
      horses->SelectIndex(1);
      horses->BuildKey(star.Data(), old_key.data());
      horses->BuildKey(comet.Data(), key.data());
      horses->ReplaceKey(old_key.data(), key.data(), 1);
      horses->SelectIndex(0);
      horses->BuildKey(star.Data(), key.data());
      horses->DeleteKey(key.data());
      EXPECT_FALSE(horses->KeyExists(key.data()));
    }
    EXPECT_EQ(horses->GetIndexNo(), 0);
    EXPECT_EQ(Numbers(*horses), (std::vector<int>{10, 20, 30, 40, 50}));
    horses->SetIndexName("ByName");
    EXPECT_EQ(Numbers(*horses), (std::vector<int>{10, 20, 30, 40, 50}));
    if (!exclusive) database->Rollback();
  }
}

}  // namespace
