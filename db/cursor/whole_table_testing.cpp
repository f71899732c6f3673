/*
 * Runs an operation under a write hook that ends or fails it at a chosen write, and puts the saved
 * folder back before each run. The caller's check then sees what that run left on the disk. The
 * stop moves forward until the operation finishes before reaching it.
 */
#include "db/cursor/whole_table_testing.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

bool TWholeTableTest::NoWorkIsLeft() {
  for (const auto& file : fs::directory_iterator(folder.Native + "work"))
    if (file.path().extension() != ".journal") return false;
  return true;
}

// Goes from the first leaf of the text index along the next-page links and adds up the entries;
// page number 0 ends the chain.
int TWholeTableTest::CountWords(TLocalCursor& cursor) {
  const TLocalCursor::TReading reading(cursor);
  const TLocalCursor::TOtherIndex selected(cursor, TextIndex);
  TIndexFile& index = cursor.Table().Index();
  TPagePin page = std::move(
      index.FindLeaf(cursor, [](const TPage& at, int& entry, int& position) { at.GetFirstEntryPos(entry, position); })
          .Page);
  int count = page ? page->GetEntryCount() : 0;
  while (page && page->GetNextPage() != 0) {
    TPagePin next;
    EXPECT_TRUE(index.ReadPage(cursor, page->GetNextPage(), next));
    page = std::move(next);
    count += page->GetEntryCount();
  }
  return count;
}

void TWholeTableTest::StopEverywhere(const std::function<void()>& operation,
                                     const std::function<void(const std::string&)>& check, int full_step) {
  // The last character, the separator, is cut off so that the copy lies beside the folder. Inside
  // it, restore would delete it.
  const std::string saved = folder.Native.substr(0, folder.Native.size() - 1) + "_saved";
  fs::copy(folder.Native, saved, fs::copy_options::recursive);
  const auto restore = [&] {
    for (const auto& entry : fs::directory_iterator(folder.Native)) fs::remove_all(entry.path());
    fs::copy(saved, folder.Native, fs::copy_options::recursive);
  };
  enum TStop { Killed, Refused, DiskFull };
  for (const TStop how : {Killed, Refused, DiskFull}) {
    for (int stop = 1;; stop += how == DiskFull ? full_step : 1) {
      restore();
      int writes = 0;
      const auto hook = [&, how, stop](int count) {
        ++writes;
        if (how == Killed && writes == stop) raise(SIGKILL);
        // The write before the kill is cut in half when it is longer than 8 bytes: with stop 5,
        // write 4 is torn and write 5 kills.
        if (how == Killed && writes == stop - 1 && count > 8) return count / 2;
        if (how == Refused && writes == stop) return 0;
        return how == DiskFull && writes >= stop ? 0 : count;
      };
      bool reached_end = false;
      if (how == Killed) {
        const int child = fork();
        if (child == 0) {
          SetWriteHook(hook);
          // The child leaves by _exit, so it runs neither the destructors nor the exit handlers
          // that belong to the parent.
          _exit(CodeOf(operation) != 0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        // A killed child has not exited normally, so the loop goes on with the next write.
        reached_end = WIFEXITED(status);
        EXPECT_TRUE(!reached_end || status == 0);
      } else {
        SetWriteHook(hook);
        CodeOf(operation);
        SetWriteHook({});
        reached_end = writes < stop;
        EXPECT_TRUE(how == DiskFull || NoWorkIsLeft()) << stop;
      }
      check((how == Killed    ? "killed at write "
             : how == Refused ? "refused write "
                              : "disk full from write ") +
            std::to_string(stop));
      if (reached_end || HasFailure()) break;
    }
  }
  restore();
  fs::remove_all(saved);
}
