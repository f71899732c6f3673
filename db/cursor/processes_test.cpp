/*
 * Lets four processes add, change and delete notes in one table at the same time, kills one of
 * them, and then compares the table with what they wrote down. The diary lies in shared memory, so
 * it outlives the killed process. Each worker has notes of its own, whose contents it can predict,
 * while note 0 is counted up by all and shows whether locking loses a change. A worker announces a
 * change before it touches the table and confirms it afterwards, which leaves two permitted states
 * for a change that was cut short.
 */
#include <atomic>
#include <chrono>
#include <random>
#include <thread>

#include "db/cursor/notes_testing.h"
#include "db/cursor/processes_testing.h"

namespace {

using TClock = std::chrono::steady_clock;

constexpr int Workers = 4, MostNotes = 300;  // of each of them

class Processes : public TNotesTest {
 protected:
  // What the processes have done, as each of them writes it down.
  struct TDiary {
    struct TNote {
      std::atomic<int> Version, Next;  // 0: there is none; Next differs while a change is under way
    };
    TNote Notes[Workers][MostNotes];
    std::atomic<int> Visits[Workers];    // of the note 0, which all of them count up
    std::atomic<int> Visiting[Workers];  // such a change is under way
    std::atomic<bool> Stop;
  };

  // Worker 1 has 2, 6, 10 and so on. No two workers share a number, and 0 is left for the common
  // note.
  static int NumberOf(int worker, int note) { return 1 + worker + note * Workers; }
  // Neighbouring versions differ in their text: note 10 gives 103 for version 3 and 104 for
  // version 4. Version 13 gives 103 again.
  static std::string TextOf(int number, int version) { return LongText(number * 10 + version % 10); }
  static int Changes(const TDiary& diary) {
    // A deleted note counts 0, so the sum can also fall.
    int changes = 0;
    for (const auto& notes : diary.Notes)
      for (const TDiary::TNote& note : notes) changes += note.Version;
    return changes;
  }

  // Works with one table like any program, until it is told to stop.
  static void Work(const std::string& path, TDiary& diary, int worker) {
    TDataSession own;
    own.ChangeSettings({{.LockRetryCount = 3000, .LockWaitTime = 1}});
    const auto data = own.OpenDatabase("", path);
    TLocalCursor notes(data);
    notes.SetTableName("Notes");
    notes.OpenCursor();
    std::mt19937 random(static_cast<unsigned>(worker));
    const auto upto = [&](int most) { return std::uniform_int_distribution<int>(0, most)(random); };

    const auto lock = [&](int number) {
      TTestRow row(notes);
      EXPECT_TRUE(notes.FindRecord(row.Set("Number", number).Data(), {}, row.Data())) << number;
      EXPECT_EQ(notes.GetCurrentRecord(nullptr, true), ENGINE_NONE);
      // Read again under the lock, because another process may have changed the record since it
      // was found. Without this, two workers could count note 0 up from the same value.
      EXPECT_EQ(notes.GetCurrentRecord(row.Data(), false), ENGINE_NONE);
      EXPECT_EQ(row.Int("Number"), number);
      return row;
    };

    while (!diary.Stop && !HasFailure()) {
      if (upto(3) == 0) {
        // Set before the change and cleared after the count, so a kill in between leaves the
        // record at most one ahead of Visits.
        diary.Visiting[worker] = 1;
        TTestRow row = lock(0);
        notes.ModifyRecord(row.Set("Age", row.Int("Age") + 1).Data(), true, true);
        ++diary.Visits[worker];
        diary.Visiting[worker] = 0;
        continue;
      }
      const int place = upto(MostNotes - 1), number = NumberOf(worker, place);
      TDiary::TNote& note = diary.Notes[worker][place];
      const int version = note.Version;
      const bool together = upto(7) == 0;
      // One in three existing notes is deleted, the others go up a version. From here until
      // Version follows, the table may hold either: with Version 4 and Next 5, both are right.
      note.Next = version != 0 && upto(2) == 0 ? 0 : version + 1;
      if (together) data->StartTransaction();
      if (version == 0) {
        TTestRow row(notes);
        row.Set("Number", number).Set("Name", "Note" + std::to_string(number)).Set("Age", 1);
        Write(notes, row, "Text", TextOf(number, 1));
        notes.AppendRecord(row.Data(), true);
      } else {
        TTestRow row = lock(number);
        EXPECT_EQ(row.Int("Age"), version);
        EXPECT_EQ(Read(notes, row, "Text"), TextOf(number, version));
        if (note.Next == 0) {
          notes.DeleteRecord(row.Data(), true);
        } else {
          Write(notes, row, "Text", TextOf(number, note.Next));
          notes.ModifyRecord(row.Set("Age", note.Next).Data(), true, true);
        }
      }
      if (together) data->Commit(true, false);
      // Comes after the commit, since a change in a transaction is not final before it.
      note.Version = note.Next.load();
    }
  }
};

TEST_F(Processes, LoseNothingAndLeaveNoLocks) {
  Create(Notes(), "Notes");
  {
    const auto notes = Open("Notes");
    TTestRow row(*notes);
    notes->AppendRecord(row.Set("Number", 0).Set("Name", "All").Set("Age", 0).Data(), true);
  }
  const TSharedMemory<TDiary> diary;
  {
    std::vector<std::unique_ptr<TWorker>> workers;
    for (int i = 0; i < Workers; ++i)
      workers.push_back(std::make_unique<TWorker>([&, i] { Work(folder.Path, *diary, i); }));
    std::this_thread::sleep_for(std::chrono::milliseconds(1200));
    workers[0]->Kill();  // in the middle of something
    // Goes on until enough was done, however slow the machine is. The survivors must get past
    // whatever the killed worker left locked or unfinished.
    do std::this_thread::sleep_for(std::chrono::milliseconds(1200));
    while (Changes(*diary) <= 100);
    diary->Stop = true;
    // Worker 0 was killed and cannot end well. For the others, Wait also reports checks that
    // failed in their process.
    for (int i = 1; i < Workers; ++i) EXPECT_TRUE(workers[static_cast<std::size_t>(i)]->Wait()) << i;
  }

  const auto begin = TClock::now();
  Verify("Notes");
  const auto notes = Open("Notes");
  // Note 0, which belongs to no worker.
  int expected = 1;
  for (int worker = 0; worker < Workers; ++worker) {
    for (int place = 0; place < MostNotes; ++place) {
      const TDiary::TNote& note = diary->Notes[worker][place];
      const int number = NumberOf(worker, place);
      TTestRow row(*notes);
      const bool found = notes->FindRecord(row.Set("Number", number).Data(), {}, row.Data());
      const int version = found ? row.Int("Age") : 0;
      // A missing note has version 0, as in the diary. Only the killed worker may have got as far
      // as Next without confirming it.
      EXPECT_TRUE(version == note.Version || (worker == 0 && version == note.Next)) << number;
      if (found) {
        EXPECT_EQ(Read(*notes, row, "Text"), TextOf(number, version));
      }
      expected += found;
    }
  }
  EXPECT_EQ(notes->GetTableRecordCount(), expected);
  EXPECT_GT(Changes(*diary), 50);

  int visits = 0;
  for (const auto& count : diary->Visits) visits += count;
  TTestRow row = Edit(*notes, 0);  // nobody has it locked
  notes->CancelRecord();
  EXPECT_GE(row.Int("Age"), visits);
  // One more than was counted is right only if worker 0 was stopped during a visit.
  EXPECT_LE(row.Int("Age"), visits + diary->Visiting[0]);
  EXPECT_GT(visits, 20);
  EXPECT_LT(TClock::now() - begin, std::chrono::seconds(5));  // nobody was waited for
}

}  // namespace
