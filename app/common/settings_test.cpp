/*
 * Checks the settings against a real file in a temporary folder. The tests follow one path:
 * CreateSettingsFile reads the file, a change is made in memory or on the disk, SyncSettings
 * brings the two together, and the result is compared. SettingsFile, SoundOn and the folders are
 * globals, so the fixture sets the folders before a test and drops the settings after it.
 */
#include "app/common/settings.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/core/files.h"

namespace {

struct Settings : testing::Test {
  const std::string folder = TempFileName() + "/";
  // Built from `folder`, which therefore has to be declared before it.
  const std::string file = folder + "Data/Paddora.INI";

  Settings() {
    ForceDirectories(folder + "Data");
    SetProgramFile(folder + "paddora");
    FindFolders();
  }
  ~Settings() override {
    SettingsFile.reset();
    SetProgramFile("");
    std::filesystem::remove_all(folder);
  }
};

TEST_F(Settings, MissingFileHasDefaults) {
  CreateSettingsFile();
  EXPECT_TRUE(SoundOn);
  // Without a change in memory SyncSettings has nothing to write, so the defaults do not become a
  // file.
  SyncSettings();
  EXPECT_FALSE(FileExists(file)) << "nothing has changed";
  WriteFile(file, "[DudidSound]\r\nUse=0\r\n");
  CreateSettingsFile();
  EXPECT_FALSE(SoundOn);
}

// After a crash a file may have its length, but not its bytes.
TEST_F(Settings, ADamagedFileIsPutAside) {
  // In the second round ".damaged" is taken by the first, so the file must go to ".damaged2" and
  // both remain.
  for (const char* aside : {".damaged", ".damaged2"}) {
    const std::string zeros(300, '\0');
    WriteFile(file, zeros);
    EXPECT_THROW(CreateSettingsFile(), EStreamError);
    SyncSettings();
    EXPECT_EQ(ReadFile(file), zeros) << "nothing has changed";
    // The first real change makes SyncSettings put the damaged file aside and write a new one.
    SettingsFile->WriteBool("Tips", "ShowTips", false);
    SyncSettings();
    EXPECT_EQ(ReadFile(file + aside), zeros);
    CreateSettingsFile();
    EXPECT_FALSE(SettingsFile->ReadBool("Tips", "ShowTips", true));
  }
}

// A folder from a friend may hold a link to anything.
TEST_F(Settings, NothingIsWrittenThroughALink) {
  const std::string other = folder + "notes.txt";
  WriteFile(other, "[Tips]\r\nShowTips=0\r\n");
  std::filesystem::create_symlink(other, file);
  EXPECT_THROW(CreateSettingsFile(), EStreamError);
  // The settings began empty when the link was refused. What is saved is therefore this one value
  // and nothing from the file behind the link.
  SettingsFile->WriteBool("Wizard", "WizardRan", true);
  SyncSettings();
  EXPECT_EQ(ReadFile(other), "[Tips]\r\nShowTips=0\r\n");
  EXPECT_EQ(ReadFile(file), "[Wizard]\r\nWizardRan=1\r\n\r\n");
}

// The folder itself may lie elsewhere.
TEST_F(Settings, AreKeptInALinkedFolder) {
  std::filesystem::rename(folder + "Data", folder + "Elsewhere");
  // Here the folder is the link and Paddora.INI in it is an ordinary file, which has to be
  // accepted.
  std::filesystem::create_directory_symlink(folder + "Elsewhere", folder + "Data");
  CreateSettingsFile();
  SettingsFile->WriteBool("Wizard", "WizardRan", true);
  SyncSettings();
  EXPECT_TRUE(FileExists(folder + "Elsewhere/Paddora.INI"));
  CreateSettingsFile();
  EXPECT_TRUE(SettingsFile->ReadBool("Wizard", "WizardRan", false));
}

// Two copies of the program on one book: what each changes is there afterwards.
TEST_F(Settings, KeepsWhatAnotherCopyChanged) {
  WriteFile(file, "[TMainForm]\r\nAnna=a.gif\r\nBob=b.gif\r\nZoe=z.gif\r\n[TJournalForm-Bob]\r\nLeft=1\r\n");
  CreateSettingsFile();
  // Three changes here against the text read above. Anna is "a.gif" on the disk still, so
  // "mine.gif" wins; Bob and the section go, although the disk has both. Zoe was not touched here
  // and keeps "theirs.gif", and Joe, new on the disk, stays.
  SettingsFile->WriteString("TMainForm", "Anna", "mine.gif");
  SettingsFile->DeleteKey("TMainForm", "Bob");
  SettingsFile->EraseSection("TJournalForm-Bob");
  WriteFile(file,
            "[TMainForm]\r\nAnna=a.gif\r\nBob=b.gif\r\nZoe=theirs.gif\r\nJoe=j.gif\r\n"
            "[TJournalForm-Bob]\r\nLeft=1\r\n");
  SyncSettings();
  const TMemIniFile stored(file);
  EXPECT_EQ(stored.Text(), "[TMainForm]\r\nAnna=mine.gif\r\nZoe=theirs.gif\r\nJoe=j.gif\r\n\r\n");
  // Memory must hold the merged text too, or the next comparison would take the other copy's
  // changes for changes made here.
  EXPECT_EQ(SettingsFile->Text(), stored.Text());
  WriteFile(file, "[TMainForm]\r\nAnna=theirs.gif\r\n\r\n");
  SyncSettings();  // with nothing new of its own
  EXPECT_EQ(SettingsFile->ReadString("TMainForm", "Anna", ""), "theirs.gif");
}

}  // namespace
