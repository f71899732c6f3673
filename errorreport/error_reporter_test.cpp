/*
 * Runs the reporter against a temporary folder and reads back the log it writes. The fixture
 * points the process-wide options at that folder for each test and switches logging off again
 * before the folder is deleted.
 */
#include "errorreport/error_reporter.h"

#include <gmock/gmock.h>

#include <csignal>
#include <filesystem>
#include <vector>

#include "platform/core/files.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

struct FailureLog : testing::Test {
  FailureLog() {
    ForceDirectories(folder);
    // The version must be set before the path, because setting the path builds the head used for
    // crash entries.
    options.Version = "Version 9.9";
    options.SetOutputPath(folder);
  }
  ~FailureLog() override {
    options.SetOutputPath("");
    std::filesystem::remove_all(folder);
  }

  static bool Fail() {
    try {
      // The vector is empty, so at() throws std::out_of_range, and the handler logs it while it is
      // still being handled.
      return std::vector<int>().at(3);  // thrown inside the standard library
    } catch (const std::exception& error) {
      return LogFailure(error);
    }
  }
  std::string Log() const { return ReadFile(options.LogFile()); }

  TErrorReporterOptions& options = CurrentErrorReporterOptions();
  const std::string folder = TempFileName();
};

TEST_F(FailureLog, HasVersionTimeKindAndCallsButNoMessage) {
  ASSERT_TRUE(Fail());
  EXPECT_THAT(Log(), StartsWith("<Log Version="));
  EXPECT_THAT(Log(), ContainsRegex("Version 9.9\nTime: 2[0-9]{3}-[01][0-9]-[0-3][0-9] [0-9:]{8} UTC\n"));
  EXPECT_THAT(Log(), ContainsRegex("Failure: std::out_of_range\nCalls:\n.*errorreport_test\\+0x"));

  LogFailure(Exception("'pony$7' is no number"));
  EXPECT_THAT(Log(), HasSubstr("Failure: Exception"));
  EXPECT_THAT(Log(), Not(HasSubstr("pony$7")));
}

TEST_F(FailureLog, KeepsTheNewestWholeEntries) {
  std::string old;
  // These entries come to about 529,000 bytes, twice the limit of 262,144, so the older half has
  // to go. The bound of 270,000 below leaves room for the head.
  for (int i = 0; i < 20'000; ++i) old += "Program: old " + std::to_string(i) + "\nCalls:\n\n";
  WriteFile(options.LogFile(), old);
  ASSERT_TRUE(Fail());
  EXPECT_LT(Log().size(), 270'000u);
  EXPECT_THAT(Log(), StartsWith("<Log Version=\"1\">\n\nProgram: old "));
  EXPECT_THAT(Log(), HasSubstr("old 19999\nCalls:\n\nProgram: Version 9.9"));
}

TEST_F(FailureLog, SaysWhenItCannotBeWritten) {
  WriteFile(folder + "/file", "");
  // A plain file stands where the folder should be, so the log cannot be created beneath it.
  options.SetOutputPath(folder + "/file");
  EXPECT_FALSE(Fail());
}

TEST_F(FailureLog, ACrashIsWrittenAndToldOnce) {
  EXPECT_FALSE(TakeCrash());
  // The signal is raised in a child process, which dies of it. What it leaves on disk, the log
  // entry and the marker, is what the parent then examines.
  EXPECT_EXIT(std::raise(SIGSEGV), testing::KilledBySignal(SIGSEGV), "");
  EXPECT_THAT(Log(), StartsWith("<Log Version="));
  EXPECT_THAT(Log(), ContainsRegex("Version 9.9\nTime: .* UTC\nCrash: SIGSEGV\nCalls:\n.*errorreport_test"));
  EXPECT_TRUE(TakeCrash());
  EXPECT_FALSE(TakeCrash());
}

}  // namespace
