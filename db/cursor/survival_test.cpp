/*
 * Checks that a change to the tables is either wholly there or not there at all after it was
 * interrupted. Most tests hand a change to StopAndCompare, which first runs it undisturbed to
 * learn the result, restores the files, and then has it stopped at one write after another. The
 * last test kills a working process at random moments instead, and uses a counter in shared memory
 * to know which step the tables must have reached.
 */
#include <atomic>
#include <chrono>
#include <random>
#include <thread>

#include "db/cursor/processes_testing.h"
#include "db/cursor/whole_table_testing.h"

// Nothing is lost and nothing is half there, wherever a program is stopped or the disk refuses.

namespace {

class Survival : public TWholeTableTest {
 protected:
  // Runs a change that is stopped at each of its writes. Afterwards the tables are sound, and hold what `contents` said
  // before it or what it says after it: after it, if the program was told that all went well.
  void StopAndCompare(const std::function<void()>& change, const std::function<std::string()>& contents) {
    const std::string before = contents();
    std::string after;
    int code = 0, unchanged = 0, changed = 0;
    // Keeps the code for check, and throws it again so that StopEverywhere sees the failure too.
    const auto attempt = [&] {
      code = CodeOf(change);
      if (code != 0) throw EEngineError(static_cast<std::uint16_t>(code), {});
    };
    const auto check = [&](const std::string& stopped) {
      const std::string now = contents();
      ASSERT_TRUE(now == before || now == after) << stopped;
      // Counts on which side of the turning point the stop fell.
      ++(now == before ? unchanged : changed);
      // A killed program could not report how it went, so either state is right.
      if (stopped.starts_with("killed")) return;
      ASSERT_TRUE(code == 0 || code == ENGINE_WRITEERR) << stopped << ": " << code;
      // A change that reported success must be there, and one that reported an error must have
      // left nothing behind.
      ASSERT_EQ(now, code == 0 ? after : before) << stopped << ": " << code;
    };
    {
      // Cuts off the last character of the path, the separator, so that the copy stands beside the
      // folder and not in it.
      const std::string saved = folder.Native.substr(0, folder.Native.size() - 1) + "_before";
      std::filesystem::copy(folder.Native, saved, std::filesystem::copy_options::recursive);
      // The undisturbed run. Its files are then replaced by the saved ones, because each attempt
      // has to start from the same state.
      change();
      after = contents();
      for (const auto& file : std::filesystem::directory_iterator(folder.Native)) std::filesystem::remove_all(file);
      std::filesystem::copy(saved, folder.Native, std::filesystem::copy_options::recursive);
      std::filesystem::remove_all(saved);
    }
    ASSERT_NE(before, after);
    StopEverywhere(attempt, check, 1);
    // Stops on one side only would not show that the change takes effect at a single point.
    EXPECT_GT(unchanged, 2);
    EXPECT_GT(changed, 2);
  }

  int CountPages() { return Open("Notes")->Table().Index().GetPageCount(); }
};

TEST_F(Survival, OfAPostThatSplitsAnIndexAndHasALongText) {
  CreateNotes(60);
  const int pages = CountPages();
  int added = 0;
  StopAndCompare(
      [&] {
        const auto notes = Open("Notes");
        TTestRow row(*notes);
        row.Set("Number", 1000).Set("Name", "Long").Set("Age", 3);
        std::string text;
        // 10007 is prime, so the 2000 words all differ, and they come in scattered order: word0,
        // word7919, word5831.
        for (int i = 0; i < 2000; ++i) text += "word" + std::to_string(i * 7919 % 10'007) + ' ';
        Write(*notes, row, "Text", text);
        notes->AppendRecord(row.Data(), true);
        added = notes->Table().Index().GetPageCount() - pages;
      },
      [&] { return ContentsNow("Notes"); });
  EXPECT_GT(added, 1);
}

TEST_F(Survival, OfACommitOverSeveralTables) {
  CreateNotes();
  CreateNotes(12, "Others");
  Create(Horses());
  const auto contents = [&] {
    const auto horses = Open();
    std::string all = ContentsNow("Notes") + ContentsNow("Others");
    for (const int number : Numbers(*horses)) all += " " + std::to_string(number);
    return all;
  };
  for (const bool to_the_disk : {false, true}) {
    SCOPED_TRACE(to_the_disk);
    StopAndCompare(
        [&] {
          // A failed attempt must not leave the common database in a transaction, or the next one
          // could not start its own. Declared before the cursors, it is destroyed after them, so
          // they are closed by the time it rolls back.
          struct TRollback {
            TLocalDirectory& database;
            ~TRollback() {
              if (database.InTransaction()) database.Rollback();
            }
          } const rollback{*database};
          const auto notes = Open("Notes"), others = Open("Others"), horses = Open();
          database->StartTransaction();
          AppendNote(*notes, 100, "Kept");
          TTestRow row = Edit(*others, 3);
          others->DeleteRecord(row.Data(), true);
          for (int i = 0; i < 5; ++i) Append(*horses, i, "Star", i);
          database->Commit(true, to_the_disk);
        },
        contents);
  }
}

TEST_F(Survival, OfTextsThatChangeALittle) {
  CreateNotes();
  std::string picture;
  for (int i = 0; i < 300; ++i) picture += std::to_string(i * 7919 % 10'007) + ' ';
  const auto change = [&](std::initializer_list<int> numbers, const std::string& added) {
    const auto notes = Open("Notes");
    database->StartTransaction();
    for (const int number : numbers) {
      TTestRow row = Edit(*notes, number);
      std::string changed = picture + added;
      // Each note differs from the common text in one character, at 200 for note 2 and at 500 for
      // note 5.
      changed[static_cast<std::size_t>(number * 100)] = '!';
      Write(*notes, row, "Picture", changed);
      notes->ModifyRecord(row.Data(), true, true);
    }
    try {
      database->Commit(true, true);
    } catch (...) {
      // Ends the transaction, then passes the error on to StopAndCompare, which needs its code.
      database->Rollback();
      throw;
    }
  };
  // Gives the notes their long pictures first, so that the changes below differ from the stored
  // ones only a little.
  change({2, 3, 5, 6}, "");
  // Note 3 is changed twice in one transaction, and the pictures grow by one character. The next
  // change makes them 200 longer.
  StopAndCompare([&] { change({3, 2, 3}, "?"); }, [&] { return ContentsNow("Notes"); });
  StopAndCompare([&] { change({5, 6}, std::string(200, '?')); }, [&] { return ContentsNow("Notes"); });
}

// Adds and deletes notes, each together with a horse, and is killed again and again from outside.
TEST_F(Survival, OfAKillAtAnyMoment) {
  Create(Notes(), "Notes");
  Create(Horses());
  // Step n adds the note n; every third one deletes the one before it instead.
  const auto numbers_after = [](int steps) {
    // Five steps leave 1, 4 and 5, and the sixth removes the 5. The number before a multiple of
    // three was always added last, so pop_back takes the right one.
    std::vector<int> numbers;
    for (int n = 1; n <= steps; ++n)
      if (n % 3 == 0)
        numbers.pop_back();
      else
        numbers.push_back(n);
    return numbers;
  };
  // Shared, so the count of finished steps outlives the killed process, and the next one goes on
  // from there.
  const TSharedMemory<std::atomic<int>> done;
  const unsigned seed = std::random_device()();
  // A failure names the seed, which repeats the waiting times, though not the exact moment of the
  // kill.
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  int killed_at_work = 0;
  for (int round = 0; round < 30; ++round) {
    const int before = *done;
    TWorker worker([&] {
      TDataSession own;
      const auto data = own.OpenDatabase("", folder.Path);
      TLocalCursor notes(data), horses(data);
      notes.SetTableName("Notes");
      horses.SetTableName("Horses");
      notes.OpenCursor();
      horses.OpenCursor();
      for (int n = *done + 1;; ++n) {
        data->StartTransaction();
        if (n % 3 == 0) {
          TTestRow note = Edit(notes, n - 1), horse(horses);
          notes.DeleteRecord(note.Data(), true);
          ASSERT_TRUE(horses.FindRecord(horse.Set("Number", n - 1).Data(), {}, horse.Data()));
          horses.DeleteRecord(horse.Data(), true);
        } else {
          AppendNote(notes, n, "Note" + std::to_string(n));
          Append(horses, n, "Star", n);
        }
        data->Commit(true, round % 4 == 0);
        *done = n;
      }
    });
    const auto latest = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    // Every second round waits for a finished step, so that the kill meets a process at work. The
    // time limit keeps a worker that gets nowhere from blocking the test.
    while (round % 2 == 1 && *done == before && std::chrono::steady_clock::now() < latest)
      std::this_thread::yield();  // in the other rounds it may still be opening its tables
    std::this_thread::sleep_for(std::chrono::microseconds(std::uniform_int_distribution<int>(2'000, 40'000)(random)));
    worker.Kill();
    killed_at_work += *done > before;

    ContentsNow("Notes");  // and that it is sound
    const auto horses = Open();
    const std::vector<int> numbers = Numbers(*horses);
    // Each step changes both tables in one transaction, so they must agree whenever it was cut
    // off.
    ASSERT_EQ(Numbers(*Open("Notes")), numbers);
    // The kill may fall between the commit and the note of it in the counter. With a count of 4
    // the tables hold 1 and 4, or already 1, 4 and 5. The counter then catches up, or the next
    // process would repeat step 5.
    if (numbers != numbers_after(*done)) {
      ASSERT_EQ(numbers, numbers_after(*done + 1));
      ++*done;
    }
  }
  EXPECT_GT(killed_at_work, 0);
}

}  // namespace
