#include "app/common/unsaved_files.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "app/common/settings.h"
#include "platform/core/files.h"
#include "platform/core/text.h"

namespace {

struct UnsavedFilesTest : testing::Test {
  const std::string folder = TempFileName() + "/";
  const std::string app = std::exchange(AppDir, folder), before = std::exchange(DataDir, folder + "Data/");

  UnsavedFilesTest() { ForceDirectories(DataDir); }
  ~UnsavedFilesTest() override {
    AppDir = app;
    DataDir = before;
    std::filesystem::remove_all(folder);
  }
  static TUnsavedFile Find(const std::string& text) {
    return FindUnsavedFile(1, [&](const std::string& found) { return found == text; });
  }
};

TEST_F(UnsavedFilesTest, WaitBesideTheProgramWhileTheBookIsAway) {
  std::filesystem::rename(DataDir, folder + "away");
  WriteUnsavedFile(1, {}, "Star");
  std::filesystem::rename(folder + "away", DataDir);
  EXPECT_TRUE(Find("Star"));
}

TEST_F(UnsavedFilesTest, AreForgottenOnAStickThatWasOut) {
  TUnsavedFile file = WriteUnsavedFile(1, {}, "Star");
  std::filesystem::rename(DataDir, folder + "away");
  file = WriteUnsavedFile(1, file, "Starlet");
  std::filesystem::rename(folder + "away", DataDir);
  file.reset();
  file = FindUnsavedFile(1, [](const std::string& found) { return found == "Starlet"; });
  ASSERT_TRUE(file);
  ForgetUnsavedFile(file);
  EXPECT_TRUE(UnsavedFiles().empty());
}

TEST_F(UnsavedFilesTest, OutlastTheirCopyFromAnotherComputer) {
  TUnsavedFile file = WriteUnsavedFile(1, {}, "Star");
  WriteFile(file->FileName() + " (conflicted copy 2026-12-30)", "Star and Luna");
  WriteFile(file->FileName() + ".12345678.new", "St");
  ForgetUnsavedFile(file);
  EXPECT_TRUE(Find("Star and Luna"));
  EXPECT_EQ(UnsavedFiles().size(), 1u);
}

TEST_F(UnsavedFilesTest, LeaveWhatAnotherComputerHasWrittenInTheirPlace) {
  for (const bool writes_on : {false, true}) {
    TUnsavedFile file = WriteUnsavedFile(1, {}, "Star");
    WriteFile(file->FileName(), "Star and Luna");
    if (writes_on) file = WriteUnsavedFile(1, file, "Star and Fox");
    ForgetUnsavedFile(file);
    EXPECT_TRUE(Find("Star and Luna"));
    EXPECT_EQ(UnsavedFiles().size(), 1u);
    DeleteUnsavedFiles(1);
  }
}

TEST_F(UnsavedFilesTest, AreWhole) {
  WriteFile(DataDir + "Unsaved-1-a.12345678.new", "St");
  EXPECT_FALSE(Find("St"));
}

TEST_F(UnsavedFilesTest, AreFoundInSmallLetters) {
  WriteUnsavedFile(1, {}, "Star");
  const std::string file = UnsavedFiles().at(0), name = ExtractFileName(file);
  std::filesystem::rename(file, DataDir + LowerCase(name));
  EXPECT_TRUE(Find("Star"));
}

TEST_F(UnsavedFilesTest, BelongToOneRider) {
  for (const int rider : {1, 12}) WriteUnsavedFile(rider, {}, "Star");
  EXPECT_EQ(UnsavedFiles(1).size(), 1u);
  DeleteUnsavedFiles(1);
  EXPECT_EQ(UnsavedFiles(12), UnsavedFiles());
  EXPECT_EQ(UnsavedFiles().size(), 1u);
}

TEST_F(UnsavedFilesTest, AreOfferedWhileNobodyHoldsThem) {
  WriteUnsavedFile(1, {}, "Star");
  EXPECT_FALSE(Find("Fox"));
  TUnsavedFile file = Find("Star");
  ASSERT_TRUE(file);
  EXPECT_FALSE(Find("Star"));
  file = WriteUnsavedFile(1, file, "Stars");
  EXPECT_FALSE(Find("Stars")) << "written anew, it is still held";
  file.reset();
  file = Find("Stars");
  ASSERT_TRUE(file) << "its copy of the program was killed";
  ForgetUnsavedFile(file);
  EXPECT_TRUE(UnsavedFiles().empty());
}

}  // namespace
