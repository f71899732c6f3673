/*
 * Checks what tables and their journal hold after a power cut, a killed program or damage to the
 * journal. For a power cut, TDiskRecord collects the changes made in a folder and CutPower builds
 * from them, in another folder, a state the disk could be in. For a killed program, Run forks a
 * child and KillAtWrite ends it at a chosen write. In both cases the tables are then opened, which
 * mends them, and compared with contents that the test kept in memory. The hooks, SetDiskRun and
 * MostInJournal hold for the whole process, so each test has to leave them as it found them or
 * rely on TearDown.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <memory>
#include <random>
#include <set>

#include "db/storage/change_journal.h"
#include "db/storage/table_files_testing.h"
#include "db/storage/table_testing.h"
#include "platform/core/text.h"

// What lasts when the power fails, and what must not come back over other files.

namespace fs = std::filesystem;

namespace {

using TContents = std::map<int, int>;

// A file that can't be opened gives an empty string, the same as an empty file.
std::string ReadAll(const fs::path& file) {
  std::ifstream in(file, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

// Remembers all that is written into a folder, and says what the disk may hold when the power fails at any moment: what
// was flushed, and any part of the rest, each sector as it was at any time since.
class TDiskRecord {
 public:
  // The folder has to end with a slash, because paths are compared with one added. What is there
  // already is read before the hook is set, so that first_ and changes_ don't overlap. The hook
  // keeps `this`, so the record must stay where it is until its destructor takes the hook away.
  explicit TDiskRecord(const std::string& folder) : folder_(folder) {
    for (const auto& file : fs::directory_iterator(folder)) first_[file.path().filename()] = ReadAll(file.path());
    SetChangeHook([this](const TOSFileChange& change) {
      // Keeps changes of the folder itself and of files directly in it; those in deeper folders
      // are left out.
      if (change.Path + "/" != folder_ && fs::path(change.Path).parent_path().string() + "/" != folder_) return;
      const auto* data = static_cast<const char*>(change.Data);
      changes_.push_back({change.Kind, change.Path + "/" == folder_ ? "" : fs::path(change.Path).filename().string(),
                          static_cast<std::size_t>(change.Position),
                          data ? std::string(data, static_cast<std::size_t>(change.Count)) : ""});
    });
  }
  ~TDiskRecord() { SetChangeHook({}); }

  std::size_t GetCount() const { return changes_.size(); }

  // After so many changes. `taste`: 0 nothing that was not flushed is there, 1 all of it, 2 any part.
  void CutPower(std::size_t moment, int taste, std::size_t sector, std::mt19937& random, const std::string& target) {
    // Files that were there at the start, and those that were changed before the moment. The
    // folder's own entry is no file and is taken out again.
    std::set<std::string> names;
    for (const auto& [name, contents] : first_) names.insert(name);
    for (std::size_t i = 0; i < moment; ++i) names.insert(changes_[i].Name);
    names.erase("");
    for (const std::string& name : names) {
      // Index of the file's last flush before the moment. Zero also stands for no flush at all,
      // which does no harm: the first loop of Apply then does nothing and the second one starts at
      // the first change.
      std::size_t flushed = 0;
      // A file from the start has its name on the disk. A new one counts as named once a flush of
      // the folder is among the changes; until then taste 0 drops it, taste 1 keeps it, and taste
      // 2 drops it about half the time.
      bool named = first_.count(name) > 0;
      for (std::size_t i = 0; i < moment; ++i) {
        if (changes_[i].Kind != TOSFileChange::Flushed) continue;
        if (changes_[i].Name == name) flushed = i;
        named = named || changes_[i].Name.empty();
      }
      if (!named && (taste == 0 || (taste == 2 && random() % 2))) continue;
      std::string contents = first_[name];
      // An empty map makes Apply take every change whole: what came before the flush is certain.
      for (std::size_t i = 0; i < flushed; ++i) Apply(changes_[i], name, contents, {}, sector);
      std::map<std::size_t, std::size_t> last;  // change of each sector that reached the disk
      // Follows the file as the program saw it, just to collect each size it had since the flush.
      // The disk may have kept any of these, independently of the sectors.
      std::string current = contents;
      std::vector<std::size_t> sizes = {contents.size()};
      for (std::size_t i = flushed; i < moment; ++i) {
        if (changes_[i].Name != name) continue;
        Apply(changes_[i], name, current, {}, sector);
        sizes.push_back(current.size());
      }
      // Draws for each sector how far it got. With flushed 4 and moment 7 the number is 4 to 7,
      // and a change reaches the sector when its index is below it: 4 takes none of the changes 4,
      // 5 and 6, while 5 takes change 4 alone. The loop goes up to the largest size, so that Apply
      // finds an entry for every sector that a write touches.
      for (std::size_t at = 0; at * sector < *std::max_element(sizes.begin(), sizes.end()); ++at)
        last[at] = taste == 0 ? flushed : taste == 1 ? moment : flushed + random() % (moment - flushed + 1);
      for (std::size_t i = flushed; i < moment; ++i) Apply(changes_[i], name, contents, last, sector, i);
      // Apply has left out the resizes since the flush and may have made the file longer, so the
      // size is set last. Where a longer size is drawn than there are bytes, zeros fill the rest.
      contents.resize(taste == 0 ? sizes.front() : taste == 1 ? sizes.back() : sizes[random() % sizes.size()]);
      std::ofstream(target + name, std::ios::binary) << contents;
    }
  }

 private:
  // For a Resized change Position is the new size and Data stays empty. Data is a copy, because
  // the hook's pointer belongs to whoever is writing.
  struct TChange {
    TOSFileChange::TKind Kind;
    std::string Name;  // empty: the folder
    std::size_t Position;
    std::string Data;
  };

  // Applies one change to contents. With an empty `last` it goes in whole; otherwise `number` is
  // the index of the change, and just the sectors whose entry in `last` is greater take their part
  // of it.
  static void Apply(const TChange& change, const std::string& name, std::string& contents,
                    const std::map<std::size_t, std::size_t>& last, std::size_t sector, std::size_t number = 0) {
    if (change.Name != name || change.Kind == TOSFileChange::Flushed) return;
    if (change.Kind == TOSFileChange::Resized) {
      if (last.empty()) contents.resize(change.Position);
      return;
    }
    contents.resize(std::max(contents.size(), change.Position + change.Data.size()));
    // Cuts the write at sector bounds. With sectors of 512, 100 bytes at position 500 become 12
    // bytes for sector 0 and 88 for sector 1, and one may arrive without the other.
    for (std::size_t done = 0; done < change.Data.size();) {
      const std::size_t at = change.Position + done;
      const std::size_t count = std::min(change.Data.size() - done, sector - at % sector);
      if (last.empty() || last.at(at / sector) > number) contents.replace(at, count, change.Data, done, count);
      done += count;
    }
  }

  std::string folder_;
  std::map<std::string, std::string> first_;
  std::vector<TChange> changes_;
};

// Gives each test two tables, Notes and Visits, in one folder that can be opened under two names.
// `folder` and `second` play two programs within one process, and a TBoth holds what the two
// tables should contain.
class PowerCut : public ::testing::Test {
 protected:
  struct TBook {
    std::unique_ptr<TNotes> Notes, Visits;
  };
  using TBoth = std::pair<TContents, TContents>;

  void SetUp() override {
    // Set before the settings are copied to `second`, so that both programs flush what they
    // change. Tests of changes that need not last turn it off again.
    folder.Values.ForceBufferFlush = true;
    for (const char* name : {"Notes", "Visits"}) TNotes(folder, name).Create();
    fs::remove_all(second.Native);
    second.Native = folder.Native;
    second.Path = folder.Path + ".\\";
    second.Values = folder.Values;
  }
  // Runs after a failed ASSERT too, so the next test doesn't start with a hook or limit of this
  // one. The change hook is missing here because the destructor of TDiskRecord removes it.
  void TearDown() override {
    SetWriteHook({});
    SetDiskRun(0);
    MostInJournal = 16 << 20;
  }

  static std::unique_ptr<TNotes> Open(TTestFolder& folder, const std::string& name) {
    auto notes = std::make_unique<TNotes>(folder, name);
    notes->Table.Open();
    return notes;
  }
  static TBook Open(TTestFolder& folder) { return {Open(folder, "Notes"), Open(folder, "Visits")}; }
  // The tables are closed again on return. Opening them is also what makes the journal act, so
  // this both mends a folder and looks at the result.
  static TBoth Read(TTestFolder& folder) {
    const TBook book = Open(folder);
    return {book.Notes->Read(), book.Visits->Read()};
  }

  // Makes one random change and the same one in `contents`. With just 40 numbers, known ones turn
  // up often: a new number is appended with 0, a known one is deleted one time in three and
  // otherwise gets its count raised by one.
  static void Change(TNotes& table, TContents& contents, std::mt19937& random) {
    const int number = static_cast<int>(random() % 40) + 1;
    if (const auto known = contents.find(number); known == contents.end()) {
      table.Append(number);
      contents[number] = 0;
    } else if (random() % 3 == 0) {
      table.Delete(number);
      contents.erase(number);
    } else {
      table.Modify(number, ++known->second);
    }
  }

  // Posts, commits over both tables, one that takes everything away, and a program that is started anew; two programs
  // in turn.
  void Work(TBook (&books)[2], TBoth& contents, int step, std::mt19937& random) {
    TBook& book = books[random() % 2];
    // The order of the cases matters. Steps 16 and 33 start a program anew although 33 is
    // divisible by 3, and step 30 empties Visits instead of making a commit. The old book is
    // closed before the new one opens, as when a program really ends.
    if (step % 17 == 16) {
      book = {};
      book = Open(&book == books ? folder : second);
    } else if (step == 30) {
      // An exclusive open needs the file alone, so both programs have to let go of Visits first,
      // and can open it again only after the exclusive one is closed.
      for (TBook& each : books) each.Visits.reset();
      auto visits = std::make_unique<TNotes>(folder, "Visits");
      visits->Table.SetExclusive(true);
      visits->Table.Open();
      visits->Table.EmptyTable();
      visits.reset();
      contents.second.clear();
      books[0].Visits = Open(folder, "Visits");
      books[1].Visits = Open(second, "Visits");
    } else if (step % 3 == 0) {
      // Three changes in each table under one commit. After a power cut either all six or none of
      // them may be found, since `contents` is noted only once the step is over.
      StartTransactions({&book.Notes->Table, &book.Visits->Table});
      for (int i = 0; i < 3; ++i) {
        Change(*book.Notes, contents.first, random);
        Change(*book.Visits, contents.second, random);
      }
      CommitTables({&book.Notes->Table, &book.Visits->Table}, true, true);
    } else {
      Change(step % 2 ? *book.Notes : *book.Visits, step % 2 ? contents.first : contents.second, random);
    }
  }

  // Files of `from` over those of `to`.
  static void Copy(const std::string& from, const std::string& to, const char* but = "") {
    for (const auto& file : fs::directory_iterator(from))
      if (file.path().extension() != but)
        fs::copy_file(file, to + file.path().filename().string(), fs::copy_options::overwrite_existing);
  }

  // In a program of its own. False: it was killed.
  static bool Run(const std::function<void()>& work) {
    // The child leaves with _exit, so it runs neither the destructors of the test's objects, which
    // are the parent's too, nor the rest of the tests. The result is true for any exit of its own,
    // whatever the code.
    const int child = fork();
    if (child == 0) {
      work();
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status);
  }
  // Kills before write number `stop` is carried out; the earlier ones go through whole. A `stop`
  // beyond the last write lets the work finish, so Run returns true, and that ends the loops that
  // raise `stop` by one each time. To be called in a child, because it kills the process it runs
  // in.
  static void KillAtWrite(int stop) {
    SetWriteHook([stop, writes = 0](int count) mutable {
      if (++writes == stop) raise(SIGKILL);
      return count;
    });
  }

  TTestFolder folder;
  TTestFolder second;  // the same one under another name: nothing is shared, as in another program
};

// Records 40 steps of two programs, then cuts the power at 100 random moments. What was finished
// by then has to be there, and the step under way may be there as a whole or not at all. The seed
// is printed with a failure, so that the run can be repeated.
TEST_F(PowerCut, LeavesEveryChangeThatWasReported) {
  const auto seed = std::random_device{}();
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  for (const std::int64_t most : {16 << 20, 20'000}) {
    MostInJournal = most;
    for (const bool new_journal : {false, true}) {
      if (new_journal) fs::remove(folder.Native + "Changes.journal");
      // The tables go on from one pass to the next, so the expected contents are read anew. That
      // also happens before recording starts, which leaves the opening of the books below in the
      // record.
      TBoth contents = Read(folder);
      TDiskRecord record(folder.Native);
      // After each step, how many changes had been recorded and what the tables held. The entry at
      // 0 covers moments before the first step was over.
      std::vector<std::pair<std::size_t, TBoth>> reported = {{0, contents}};
      TBook books[2] = {Open(folder), Open(second)};
      for (int step = 0; step < 40; ++step) {
        Work(books, contents, step, random);
        reported.emplace_back(record.GetCount(), contents);
      }
      SetChangeHook({});
      for (int round = 0; round < 100; ++round) {
        const std::size_t moment = random() % (record.GetCount() + 1);
        // The last step that was over at the moment. With counts of 0, 12 and 20 and a moment of
        // 15 it is step 1, so the contents after step 1 and after step 2 are both accepted.
        std::size_t last = 0;
        while (last + 1 < reported.size() && reported[last + 1].first <= moment) ++last;
        const auto expect = [&](TTestFolder& after, const char* what) {
          const TBoth now = Read(after);
          const TBoth& next = reported[std::min(last + 1, reported.size() - 1)].second;
          ASSERT_TRUE(now == reported[last].second || now == next)
              << what << " at " << moment << " of " << record.GetCount() << ", step " << last;
        };
        const std::size_t sector = random() % 2 ? 512 : 4096;
        TTestFolder after;
        // Rounds 0 and 1 of every four use tastes 0 and 1, the other two taste 2. Odd rounds end
        // after one cut, so taste 0 is always followed by a second cut and taste 1 never.
        record.CutPower(moment, round % 4 < 2 ? round % 4 : 2, sector, random, after.Native);
        // An odd number can't be 0, the value that the tests use to switch this off.
        SetDiskRun(random() | 1);
        if (round % 2) {
          ASSERT_NO_FATAL_FAILURE(expect(after, "cut"));
          continue;
        }
        // It fails again while the tables are mended.
        TDiskRecord mending(after.Native);
        { const TBook opened = Open(after); }
        SetChangeHook({});
        TTestFolder later;
        // The second cut falls anywhere from before the first change of the mending to after its
        // last, and what it leaves has to pass the same check as a single cut.
        mending.CutPower(random() % (mending.GetCount() + 1), 2, sector, random, later.Native);
        SetDiskRun(random() | 1);
        ASSERT_NO_FATAL_FAILURE(expect(later, "cut twice"));
      }
      SetDiskRun(0);
    }
  }
}

// A commit lasts, and posts that need not last must not take it away again.
TEST_F(PowerCut, LeavesACommitThatPostsFollow) {
  const auto seed = std::random_device{}();
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  folder.Values.ForceBufferFlush = false;
  TBook book = Open(folder);
  TDiskRecord record(folder.Native);
  StartTransactions({&book.Notes->Table, &book.Visits->Table});
  for (int i = 1; i < 30; ++i) {
    book.Notes->Append(i);
    book.Visits->Append(i);
  }
  CommitTables({&book.Notes->Table, &book.Visits->Table}, true, true);
  // The moments drawn below start here, when CommitTables has returned. So the commit has to be
  // found in every round, although the power may fail at any point of the posts that follow.
  const std::size_t committed = record.GetCount();
  const TBoth contents = {book.Notes->Read(), book.Visits->Read()};
  for (int i = 30; i < 40; ++i) book.Notes->Append(i);
  SetChangeHook({});
  for (int round = 0; round < 100; ++round) {
    TTestFolder after;
    record.CutPower(committed + random() % (record.GetCount() - committed + 1), 2, 512, random, after.Native);
    SetDiskRun(random() | 1);
    TBoth now = Read(after);
    // Each of the later posts may have reached the disk or not, so they are left out of the
    // comparison. Nothing else may differ.
    std::erase_if(now.first, [](const auto& note) { return note.first >= 30; });
    ASSERT_EQ(now, contents) << round;
  }
}

TEST_F(PowerCut, ChangesNothingInARestoredBackup) {
  fs::rename(folder.Native + "Notes.DAT", folder.Native + "NOTES.DAT");  // as other machines write it
  TBook book = Open(folder);
  book.Notes->Append(1);
  book.Visits->Append(1);
  TTestFolder backup, mixed;
  const auto crash = [&](TTestFolder& left) {  // the files as a program leaves them that ends here
    Copy(folder.Native, left.Native);
  };
  for (const bool closed : {true, false}) {
    if (closed) book = {};
    // The journal stays out of the backup. Reading the backup can make one there, which is removed
    // too, or it would replace the newer journal when the backup is copied over the tables.
    Copy(folder.Native, backup.Native, ".journal");
    const TBoth saved = Read(backup);
    fs::remove(backup.Native + "Changes.journal");
    if (closed) book = Open(folder);
    if (!closed) Open(folder, "Notes");  // a copy of open tables is too old only when they were opened once more since
    for (int i = 2; i < 6; ++i) {
      // 2 to 5 in the first pass, 12 to 15 in the second: the numbers are new each time.
      book.Notes->Append(closed ? i : i + 10);
      book.Visits->Append(closed ? i : i + 10);
    }
    for (const bool power_cut : {false, true}) {
      // Restores both tables, or the files of Notes alone. In the second case Visits has to keep
      // its newest contents while Notes goes back to the backup. The comparison of names has to
      // accept NOTES.DAT for Notes.
      for (const std::string only : {"", "Notes"}) {
        TTestFolder left;
        crash(left);
        const TBoth newest = {book.Notes->Read(), book.Visits->Read()};
        for (const auto& file : fs::directory_iterator(backup.Native))
          if (SameText(file.path().filename().string().substr(0, only.size()), only))
            fs::copy_file(file, left.Native + file.path().filename().string(), fs::copy_options::overwrite_existing);
        SetDiskRun(power_cut ? 77 : 0);
        EXPECT_EQ(Read(left), (TBoth{saved.first, only.empty() ? saved.second : newest.second})) << closed << power_cut;
        SetDiskRun(0);
      }
    }
  }
}

// Tables and journal together, after a crash: on another machine, too, and over a stick that knows capitals only.
TEST_F(PowerCut, LetsTheTablesMoveWithTheirJournal) {
  TBook book = Open(folder);
  TDiskRecord record(folder.Native);
  for (int i = 1; i < 9; ++i) book.Notes->Append(i);
  const TContents contents = book.Notes->Read();
  SetChangeHook({});
  std::mt19937 random(1);
  // The cut comes after the last change, when all eight posts had been reported. They must be
  // there in full even with taste 0, where nothing but flushed data is left.
  for (int taste = 0; taste < 3; ++taste) {
    TTestFolder after, moved, capitals;
    record.CutPower(record.GetCount(), taste, 512, random, after.Native);
    Copy(after.Native, moved.Native);
    for (const auto& file : fs::directory_iterator(after.Native))
      fs::copy_file(file, capitals.Native + UpperCase(file.path().filename().string()));
    SetDiskRun(55);
    EXPECT_EQ(Read(moved).first, contents);
    EXPECT_EQ(Read(capitals).first, contents);
    SetDiskRun(0);
  }
}

// A program is killed at each of its writes, then somebody copies a backup over the tables.
TEST_F(PowerCut, PutsNothingBackIntoARestoredBackup) {
  // Each post opens the tables and closes them again, so the backup is made from closed files.
  for (int i = 1; i < 4; ++i) Open(folder).Notes->Append(i);
  TTestFolder backup;
  Copy(folder.Native, backup.Native, ".journal");
  for (const bool flush : {false, true}) {
    folder.Values.ForceBufferFlush = flush;
    for (bool done = false; !done;) {
      static int stop = 0;
      ++stop;
      TTestFolder left;
      left.Values.ForceBufferFlush = flush;
      Copy(backup.Native, left.Native);
      // A finished change that the backup doesn't have. Together with the unfinished note 9 it
      // gives the journal two things that it might wrongly apply to the restored files: note 2
      // must be back and 9 must not appear.
      Open(left).Notes->Delete(2);
      done = Run([&] {
        const TBook book = Open(left);
        KillAtWrite(stop);
        book.Notes->Append(9);
      });
      if (done) stop = 0;
      Copy(backup.Native, left.Native);
      EXPECT_EQ(Read(left).first, (TContents{{1, 0}, {2, 0}, {3, 0}})) << "killed at write " << stop;
    }
  }
}

// Posts that need not last, and a journal of which the disk has all but the headers: what they left there must not be
// taken for a later change that was cut off.
TEST_F(PowerCut, PutsBackNothingFromBefore) {
  folder.Values.ForceBufferFlush = false;
  Open(folder).Notes->Append(1);
  // The whole journal as it is after one post. Written over the start of a later one, it brings
  // back the old headers while everything behind it stays.
  const std::string headers = ReadAll(folder.Native + "Changes.journal");
  const TBook book = Open(folder);
  for (int i = 2; i < 5; ++i) {
    book.Notes->Append(i);
    for (int stop = 1, done = false; !done; ++stop) {
      TTestFolder left;
      Copy(folder.Native, left.Native);
      // Opened for reading as well as writing, since writing alone would empty the file and take
      // away the leftovers that this test is about.
      std::fstream(left.Native + "Changes.journal", std::ios::binary | std::ios::in | std::ios::out) << headers;
      SetDiskRun(77);
      done = Run([&] {
        KillAtWrite(stop);
        Open(left).Notes->Append(9);
      });
      TContents now = Read(left).first;
      // The post that was cut off may be there or not; the reported ones must all be.
      now.erase(9);
      ASSERT_EQ(now, book.Notes->Read()) << "killed at write " << stop;
      SetDiskRun(0);
    }
  }
}

// --- Other programs, and a journal in disorder ---------------------------------------------------------------------

class Journal : public PowerCut {};

// The second program can't write its change, and the first one is killed while it writes the next.
TEST_F(Journal, KnowsATableThatAnotherProgramCouldNotChange) {
  for (int stop = 1, done = false; !done; ++stop) {
    // Two new numbers per round, 2 and 3, then 4 and 5, because the tables are kept from round to
    // round.
    const int number = stop * 2;
    done = Run([&] {
      folder.Values.ForceBufferFlush = false;
      const TBook book = Open(folder), other = Open(second);
      book.Notes->Append(number);
      // Reports the sixth write as having written nothing, which makes the second program's post
      // fail. KillAtWrite then replaces this hook and counts from one again, for the first program
      // alone.
      SetWriteHook([writes = 0](int count) mutable { return ++writes == 6 ? 0 : count; });
      EXPECT_EQ(CodeOf([&] { other.Notes->Append(number + 1); }), ENGINE_WRITEERR);
      KillAtWrite(stop);
      book.Notes->Append(number + 1);
    });
    ASSERT_EQ(Read(folder).first.count(number), 1u) << "killed at write " << stop;
  }
}

TEST_F(Journal, IsTheOneThatOthersUse) {
  const TBook book = Open(folder);
  for (int i = 1; i < 10; ++i) book.Notes->Append(i);
  // Leaves an unfinished post of note 20 behind. The nine notes counted afterwards show that the
  // open table found the journal which that program used and took the change back.
  const auto kill_one = [&] {
    EXPECT_FALSE(Run([&] {
      second.Values.ForceBufferFlush = false;
      const TBook other = Open(second);
      KillAtWrite(10);  // among those of the table
      other.Notes->Append(20);
    }));
  };
  // Somebody has deleted it, and it was made anew.
  fs::remove(folder.Native + "Changes.journal");
  kill_one();
  usleep(110'000);
  EXPECT_EQ(book.Notes->Read().size(), 9u);

  // It can't be opened now: nothing may be read as if there were none.
  fs::remove(folder.Native + "Changes.journal");
  usleep(110'000);
  EXPECT_EQ(book.Notes->Read().size(), 9u);
  kill_one();
  // For the first error of a kind the sanitizers open files themselves: before there are none left.
  EXPECT_EQ(CodeOf([] { RaiseEngineError(ENGINE_OSEMFILE); }), ENGINE_OSEMFILE);
  rlimit files;
  getrlimit(RLIMIT_NOFILE, &files);
  // Descriptors 0 to 2 are within the limit and no new one is, so opening the journal fails with
  // EMFILE. The old limit has to be back before the next read.
  const rlimit none = {3, files.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  EXPECT_EQ(CodeOf([&] { book.Notes->Table.ReadLock(); }), ENGINE_OSEMFILE);
  setrlimit(RLIMIT_NOFILE, &files);
  EXPECT_EQ(book.Notes->Read().size(), 9u);
}

TEST_F(Journal, IsNotTakenForAnEmptyOneWhenItCannotBeRead) {
  // Reading a directory gives an error and not zero bytes, which would look like a journal with
  // nothing in it.
  fs::create_directory(folder.Native + "Changes.journal");  // can be opened, but no more
  EXPECT_EQ(CodeOf([&] { Open(folder); }), ENGINE_READERR);
}

// Another user's tables after a power cut. Where they can't be mended, they can be read when nothing is missing.
TEST_F(Journal, IsNotPassedByWhenItBelongsToSomebodyElse) {
  const TBook book = Open(folder);
  book.Notes->Append(1);
  // The size with one note. Cut back to it, the file lacks what the second post added, and the
  // table can't be read without mending.
  const auto size_before = fs::file_size(folder.Native + "Notes.BLB");
  book.Notes->Append(2);
  for (const bool complete : {false, true}) {
    for (const bool readable : {false, true}) {
      TTestFolder left;
      Copy(folder.Native, left.Native);
      if (!complete) fs::resize_file(left.Native + "Notes.BLB", size_before);
      // Done after the copy and the cut, which need the right to write. The folder is closed to
      // writing as well, so that no new journal can be made in it.
      for (const auto& file : fs::directory_iterator(left.Native)) fs::permissions(file, fs::perms{0444});
      fs::permissions(left.Native, fs::perms{0555});
      if (!readable) fs::permissions(left.Native + "Changes.journal", fs::perms{0});
      SetDiskRun(77);
      const bool other_user = seteuid(65534) == 0;  // nothing is refused to the system's own
      const int code = CodeOf([&] { EXPECT_EQ(Open(left, "Notes")->Read().size(), 2u); });
      // Rights have to be back before the folder is opened up again below. If seteuid was refused,
      // the test has run under its own user all along.
      if (other_user) {
        ASSERT_EQ(seteuid(0), 0);
      }
      SetDiskRun(0);
      fs::permissions(left.Native, fs::perms{0755});
      // Just one of the four cases can be read: nothing is missing, and the journal can be read to
      // find that out.
      EXPECT_EQ(code, complete && readable ? 0 : ENGINE_OSEACCES) << complete << readable;
    }
  }
}

// Two copies of the program may come upon the journal of the system's own user at once.
TEST_F(Journal, IsReplacedWhenNothingIsInIt) {
  const std::string path = folder.Native + "Changes.journal";
  for (const char* others : {"", "delete it", "make a new one"}) {
    std::ofstream(path, std::ios::binary) << std::string(TJournalFile::FirstSection, '\0');
    fs::permissions(path, fs::perms{0600});
    // Whoever may write in a folder can delete another user's file there, even one that he can't
    // open. That is how the journal with mode 0600 can be replaced.
    fs::permissions(folder.Native, fs::perms{0777});
    if (seteuid(65534) != 0) GTEST_SKIP() << "only the system's own user can become another one";
    // Plays the other copy of the program at the worst moments: the journal is gone just before it
    // is to be deleted, or a new one is there just before it is to be made. Opening has to succeed
    // in both cases.
    SetWriteHook([&, calls = 0](int count) mutable {  // to open it, to delete it, to make a new one
      ++calls;
      if (calls == 2 && *others == 'd') fs::remove(path);
      if (calls == 3 && *others == 'm') std::ofstream(path) << "new";
      return count;
    });
    TJournalFile journal(path);
    const int code = CodeOf([&] { journal.Open(true); });
    SetWriteHook({});
    ASSERT_EQ(seteuid(0), 0);
    EXPECT_EQ(code, 0) << others;
    EXPECT_TRUE(journal.IsWritable()) << others;
    fs::remove(path);
  }
}

TEST_F(Journal, IsReplacedByWhoeverStartsAtTheSameMoment) {
  if (geteuid() != 0) GTEST_SKIP() << "only the system's own user can become another one";
  const std::string path = folder.Native + "Changes.journal";
  fs::permissions(folder.Native, fs::perms{0777});
  for (int run = 0; run < 50; ++run) {
    fs::remove(path);
    std::ofstream(path).close();
    fs::permissions(path, fs::perms{0600});
    // A gate for the children: their read waits as long as anybody has the writing end open, and
    // returns 0 for all of them together once the parent closes it.
    int start[2];
    ASSERT_EQ(pipe(start), 0);
    std::vector<int> children(4);
    for (int& child : children) {
      child = fork();
      if (child != 0) continue;
      // Without this the child would keep the pipe open itself and wait forever.
      close(start[1]);
      char none;
      if (setresuid(65534, 65534, 65534) != 0 || read(start[0], &none, 1) != 0) _exit(1);  // until all are there
      _exit(CodeOf([&] { TJournalFile(path).Open(true); }) != 0);
    }
    close(start[0]);
    close(start[1]);
    for (const int child : children) {
      int status = 0;
      waitpid(child, &status, 0);
      EXPECT_EQ(status, 0) << run;
    }
  }
}

// Half a write, then the end: of a change, and twice while it is put back.
TEST_F(Journal, MendsWhatWasCutOffWhileItWasMended) {
  // Cuts write number `stop` down to at most 28 bytes and kills at the next one. With 3, two
  // writes are whole, the third is short and the fourth never happens.
  const auto kill_within = [](int stop) {
    SetWriteHook([stop, writes = 0](int count) mutable {
      if (++writes > stop) raise(SIGKILL);
      return writes == stop ? std::min(count, 28) : count;  // within the time of the last write
    });
  };
  for (const bool flush : {false, true}) {
    folder.Values.ForceBufferFlush = flush;
    // Adds note 0 in the first pass and note 1 in the second.
    Open(folder).Notes->Append(flush);
    const TBoth contents = Read(folder);
    for (int stop = 1, done = false; !done; stop += 2) {
      TTestFolder left;
      Copy(folder.Native, left.Native);
      left.Values.ForceBufferFlush = flush;
      done = Run([&] {
        const TBook book = Open(left);
        kill_within(stop);
        book.Notes->Append(9);
      });
      if (done) break;
      // Starts at 1 when `stop` is 1, 5, 9 and at 2 when it is 3, 7, 11, then goes up by two. So
      // odd and even writes of the mending are both tried without running every pair.
      for (int mended = 1 + stop / 2 % 2, over = false; !over; mended += 2) {
        TTestFolder again;
        Copy(left.Native, again.Native);
        over = Run([&] {
          kill_within(mended);
          Open(again, "Notes");
          _exit(0);
        });
        TBoth now = Read(again);
        now.first.erase(9);
        ASSERT_EQ(now, contents) << "killed at write " << stop << ", and at " << mended << " of mending";
      }
    }
  }
}

// A table that is linked from another folder has one journal: beside its files.
TEST_F(Journal, LiesWhereTheFilesReallyAre) {
  TTestFolder links;
  for (const char* extension : {".DAT", ".IDX", ".BLB"})
    fs::create_symlink(folder.Native + "Notes" + extension, links.Native + "Mine" + extension);
  for (int stop = 1, done = false; !done; ++stop) {
    done = Run([&] {
      const auto notes = Open(links, "Mine");
      KillAtWrite(stop);
      notes->Append(stop);
    });
    // The child wrote through the links, under the name Mine. Here the table is opened in its own
    // folder, where a journal left beside the links would not be found.
    Open(folder, "Notes")->Read();
    ASSERT_FALSE(HasFailure()) << "killed at write " << stop;
  }
}

// A folder from a stranger: his journal reaches no file outside it.
TEST_F(Journal, TouchesNothingOutsideItsFolder) {
  Open(folder, "Notes")->Append(1);
  const std::string before = ReadAll(folder.Native + "Notes.DAT");
  EXPECT_FALSE(Run([&] {
    folder.Values.ForceBufferFlush = false;
    const auto notes = Open(folder, "Notes");
    KillAtWrite(5);  // among those of the table
    notes->Append(2);
  }));
  std::string journal = ReadAll(folder.Native + "Changes.journal");
  const std::string outside = ReadAll(folder.Native + "Notes.DAT");
  // Makes sure that the killed program had begun to change the file. Otherwise there would be
  // nothing to put back, and the checks below would pass without testing anything.
  ASSERT_NE(outside, before);
  // Opening Visits is enough to make the folder's journal act, and Notes itself need not be
  // opened.
  const auto expect_untouched = [&](const fs::path& file, const char* what) {
    Open(folder, "Visits");
    EXPECT_TRUE(ReadAll(file) == outside) << what;
  };
  TTestFolder other;
  fs::rename(folder.Native + "Notes.DAT", other.Native + "Any");
  fs::create_symlink(other.Native + "Any", folder.Native + "Notes.DAT");
  expect_untouched(other.Native + "Any", "a link");

  fs::create_directory(folder.Native + "sub");
  std::ofstream(folder.Native + "sub/N.DAT", std::ios::binary) << outside;
  // Both names have nine characters, so nothing in the journal moves.
  journal.replace(journal.find("Notes.DAT"), 9, "sub/N.DAT");
  auto* bytes = reinterpret_cast<std::uint8_t*>(journal.data());
  auto* section = bytes + 4096;
  // The checksum covers the name and depends on the newer of the two header stamps, at bytes 16
  // and 528. It is made anew, so that the journal is refused for the name and not for being
  // damaged.
  const auto stamp = std::max(Load<std::uint64_t>(bytes + 16), Load<std::uint64_t>(bytes + 512 + 16));
  Store<std::uint64_t>(section + 16, JournalChecksum(section + 24, Load<std::uint64_t>(section),
                                                     stamp + Load<std::uint64_t>(section + 8)));
  std::ofstream(folder.Native + "Changes.journal", std::ios::binary) << journal;
  expect_untouched(folder.Native + "sub/N.DAT", "a name with a folder");

  // The journal itself is now a link, to a file that exists and to one that doesn't. A post must
  // neither write into the first nor create the second.
  for (const char* target : {"Any", "None"}) {
    fs::remove(folder.Native + "Changes.journal");
    fs::create_symlink(other.Native + target, folder.Native + "Changes.journal");
    Open(folder, "Visits")->Append(target[0]);
    EXPECT_TRUE(ReadAll(other.Native + "Any") == outside);
    EXPECT_FALSE(fs::exists(other.Native + "None"));
  }
}

// All changes are in the tables: whatever happens to the journal then, none goes.
TEST_F(Journal, TakesNoChangeBackWhenItIsDamaged) {
  const TBook book = Open(folder);
  for (int i = 1; i < 9; ++i) book.Notes->Append(i);
  const std::string journal = ReadAll(folder.Native + "Changes.journal");
  for (const std::uint64_t run : {0, 77}) {
    // Offsets in both headers and in what follows them. The journal has to be at least 9004 bytes
    // long, or substr would throw at the last one.
    for (const std::size_t at : {0, 8, 30, 520, 550, 4100, 5000, 9000}) {
      for (const bool cut : {false, true}) {
        TTestFolder left;
        Copy(folder.Native, left.Native);
        // Either ends the journal at this offset or replaces four bytes there, which keeps its
        // length.
        const std::string damaged = journal.substr(0, at) + (cut ? "" : "\x5A\xC3?!" + journal.substr(at + 4));
        std::ofstream(left.Native + "Changes.journal", std::ios::binary) << damaged;
        SetDiskRun(run);
        EXPECT_EQ(Read(left).first, book.Notes->Read()) << "run " << run << ", at " << at << (cut ? ", cut" : "");
        SetDiskRun(0);
      }
    }
  }
}

}  // namespace
