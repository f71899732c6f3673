#include "app/common/settings.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/core/files.h"

namespace {

struct Settings : testing::Test {
  const std::string folder = TempFileName() + "/";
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
  SaveSettings();
  EXPECT_FALSE(FileExists(file)) << "nothing has changed";
  WriteFile(file, "[DudidSound]\r\nUse=0\r\n");
  CreateSettingsFile();
  EXPECT_FALSE(SoundOn);
}

// After a crash a file may have its length, but not its bytes.
TEST_F(Settings, DamagedFileStaysAsItIs) {
  const std::string zeros(300, '\0');
  WriteFile(file, zeros);
  EXPECT_THROW(CreateSettingsFile(), EStreamError);
  SettingsFile->WriteBool("Tips", "ShowTips", false);
  SaveSettings();
  EXPECT_EQ(ReadFile(file), zeros);
  EXPECT_FALSE(SettingsFile->ReadBool("Tips", "ShowTips", true)) << "kept for this time";
}

// Two copies of the program on one book: what each changes is there afterwards.
TEST_F(Settings, KeepsWhatAnotherCopyChanged) {
  WriteFile(file, "[TMainForm]\r\nAnna=a.gif\r\nBob=b.gif\r\nZoe=z.gif\r\n[TJournalForm-Bob]\r\nLeft=1\r\n");
  CreateSettingsFile();
  SettingsFile->WriteString("TMainForm", "Anna", "mine.gif");
  SettingsFile->DeleteKey("TMainForm", "Bob");
  SettingsFile->EraseSection("TJournalForm-Bob");
  WriteFile(file,
            "[TMainForm]\r\nAnna=a.gif\r\nBob=b.gif\r\nZoe=theirs.gif\r\nJoe=j.gif\r\n"
            "[TJournalForm-Bob]\r\nLeft=1\r\n");
  SaveSettings();
  const TMemIniFile stored(file);
  EXPECT_EQ(stored.Text(), "[TMainForm]\r\nAnna=mine.gif\r\nZoe=theirs.gif\r\nJoe=j.gif\r\n\r\n");
  EXPECT_EQ(SettingsFile->Text(), stored.Text());
}

}  // namespace
