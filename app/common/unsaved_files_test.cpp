/*
 * Checks that unsaved writing reaches a file in time and is found again by its rider alone. A
 * second TUnsavedWork for the same window plays another copy of the program, or the next start: it
 * gets the rows when nobody holds the file. Time is moved by hand, and the two violent ends, a
 * kill and an exit, happen in child processes.
 */
#include "app/common/unsaved_files.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>

#include "app/common/settings.h"
#include "app/common/writing_testing.h"
#include "platform/core/file_in_pieces.h"

namespace {

struct UnsavedWork : TWritingTest {
  static std::string TakeUp(TUnsavedWork& work) {
    TMemIniFile rows("");
    return work.TakeUp(rows) ? rows.ReadString("Page", "Text", "") : "nothing";
  }
  static std::string Waiting() {
    TUnsavedWork work("Window");
    return TakeUp(work);
  }
};

TEST_F(UnsavedWork, WaitsForItsRiderFromTheHalfMinuteOn) {
  auto work = std::make_unique<TUnsavedWork>("Window");
  std::string text;
  work->OnWrite = [&](TMemIniFile& rows) {
    if (!text.empty()) rows.WriteString("Page", "Text", text);
  };
  // Moves the test's clock, then lets the timer's event run.
  const auto wait = [&](int milliseconds) { clock.Advance(milliseconds), Settle(); };
  wait(30'000);
  EXPECT_TRUE(UnsavedFiles().empty()) << "nothing was written";
  // The second round must write over the first one's file: while the work holds a file, it keeps
  // that name.
  for (const char* written : {"Star", "Star won"}) {
    text = written;
    wait(30'000);
    EXPECT_EQ(UnsavedFiles().size(), 1u);
    EXPECT_EQ(Waiting(), "nothing") << "another copy of the program is offered none that is in use";
  }
  // The destructor neither writes nor deletes; it releases the lock and leaves the file waiting.
  work.reset();  // the program was killed
  Choose("Users", "Bob");
  EXPECT_EQ(Waiting(), "nothing");
  // Bob is number 2. The file begins with Anna's number and must survive this.
  DeleteUnsavedFiles(2);
  Choose("Users", "Anna");
  const std::string file = UnsavedFiles().at(0), name = file.substr(DataDir.size());
  RenameFile(file, DataDir + UpperCase(name));  // as old sticks do
  TUnsavedWork again("Window");
  EXPECT_EQ(TakeUp(again), "Star won");
  again.Forget();
  EXPECT_TRUE(UnsavedFiles().empty());
}

TEST_F(UnsavedWork, AKillInTheMiddleLeavesNoHalfOfIt) {
  if (fork() == 0) {
    WriteFileInPieces(DataDir + "Unsaved-1-Window-1", [](TStream& file) {
      file.WriteAll("[Page]\r\nText=St");
      // The child dies before the writing is complete, so its bytes are still under the ".new"
      // name.
      std::raise(SIGKILL);
    });
  }
  wait(nullptr);
  const auto halves = [] {
    return std::ranges::count_if(ListFolder(DataDir), [](auto& file) { return file.Name.ends_with(".new"); });
  };
  EXPECT_EQ(halves(), 1);
  Restart();
  EXPECT_EQ(halves(), 0);
}

// So the toolkit ends the program when the desktop has gone. The leak check, which comes last, would blame the windows.
TEST_F(UnsavedWork, WaitsAlsoWhenTheProgramExitsWithItsWindowsOpen) {
  TUnsavedWork work("Window");
  work.OnWrite = [](TMemIniFile& rows) { rows.WriteString("Page", "Text", "Star"); };
  const auto leave = [] {
    // `exit` destroys the thread's objects first, which writes the file, and then calls this
    // handler. Ending with 0 instead of 1 shows that it came this far.
    std::atexit([] { std::_Exit(0); });
    std::exit(1);
  };
  EXPECT_EXIT(leave(), testing::ExitedWithCode(0), "");
  // The child wrote the file and its lock ended with it; `work` in this process holds none.
  EXPECT_EQ(Waiting(), "Star");
}

}  // namespace
