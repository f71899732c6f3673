/*
 * Checks how the main window's background is chosen, stored, reloaded and forgotten. Each picture
 * has a width of its own, such as 77 or 55, so the width of the wallpaper tells which one is
 * shown. Pick and Answer queue their answers and must come before ShowBackgroundDialog opens the
 * dialogs.
 */
#include "app/background.h"

#include <gtest/gtest.h>

#include "app/app_testing.h"
#include "app/common/settings.h"
#include "controls/chrome/focus_image.h"
#include "controls/chrome/wallpaper.h"
#include "controls/edit/radio_group.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/files.h"
#include "platform/widgets/dialogs.h"

namespace {

struct Background : TProgramTest {
  void SetUp() override {
    Start();
    // Set directly, without the menu; the settings are read and written under this name.
    MainForm->CurrentUser = "Anna";
  }
  std::string MakePicture(const std::string& name, int width) {
    ForceDirectories(folder + "Elsewhere");
    const std::string file = folder + "Elsewhere/" + name;
    TBitmap(width, 40).SaveToFile(file);
    return file;
  }
  void Answer(int type) {
    AnswerModal([type](TCustomForm& form) {
      auto& dialog = dynamic_cast<TGetBackgroundForm&>(form);
      dialog.BackType->SetItemIndex(type);
      Click(*dialog.OkBtn);
    });
  }
  void Pick(const std::string& file) {
    // The order matters: the choice of type is asked first, then the file.
    Answer(1);
    AnswerDialog(file);
  }
  int Width() const { return MainForm->MDIWallpaper1->Picture().Width(); }
  static std::string Stored() { return SettingsFile->ReadString("TMainForm", "Anna", ""); }
};

TEST_F(Background, IsCopiedAndKept) {
  const int standard = Width();
  Pick(MakePicture("horse.bmp", 77));
  MainForm->ShowBackgroundDialog();
  EXPECT_EQ(Width(), 77);
  EXPECT_EQ(Stored(), "\xFFhorse.bmp");
  EXPECT_TRUE(FileExists(PictureDir + "horse.bmp"));

  // Asking for the default shows it without touching the setting, so the next load brings the
  // chosen picture back.
  MainForm->LoadBackground(true);
  EXPECT_EQ(Width(), standard);
  MainForm->LoadBackground(false);
  EXPECT_EQ(Width(), 77);

  Answer(0);
  MainForm->ShowBackgroundDialog();
  EXPECT_EQ(Width(), standard);
  EXPECT_EQ(Stored(), "");
}

// Another copy of the program has another one now, and has deleted this.
TEST_F(Background, ThatWasChosenElsewhereStays) {
  Pick(MakePicture("horse.bmp", 77));
  MainForm->ShowBackgroundDialog();
  TBitmap(55, 40).SaveToFile(PictureDir + "pony.bmp");
  // Written past SettingsFile, as another copy would do it. LoadBackground has to read the file
  // again first, or it would find horse.bmp unchanged and keep the width of 77.
  WriteFile(DataDir + "Paddora.INI", "[TMainForm]\r\nAnna=\xFFpony.bmp\r\n");
  DeleteFile(PictureDir + "horse.bmp");
  MainForm->LoadBackground(false);
  EXPECT_EQ(Width(), 55);
  EXPECT_EQ(Stored(), "\xFFpony.bmp");
}

TEST_F(Background, IsChosenWithTheArrows) {
  // The dialog opens on type 0; the right arrow moves to 1 and Enter confirms.
  AnswerModal([](TCustomForm&) { TypeKey(VK_RIGHT), TypeKey(VK_RETURN); });
  AnswerDialog(MakePicture("horse.bmp", 77));
  MainForm->ShowBackgroundDialog();
  EXPECT_EQ(Width(), 77);
}

// A picture that cannot be shown is not stored, or it would be in the way each time the user is opened.
TEST_F(Background, RefusesADamagedPicture) {
  const int standard = Width();
  const std::string file = MakePicture("horse.png", 77);
  // The first 40 bytes are too few to hold any pixels.
  WriteFile(file, ReadFile(file).substr(0, 40));
  Pick(file);
  AnswerModal([](TCustomForm& form) {
    auto& box = dynamic_cast<TMsgForm&>(form);
    EXPECT_TRUE(box.MsgLabel->Caption().starts_with("This file cannot be shown.")) << box.MsgLabel->Caption();
    Click(*box.OkBtn);
  });
  MainForm->ShowBackgroundDialog();
  EXPECT_EQ(Width(), standard);
  EXPECT_EQ(Stored(), "");
}

TEST_F(Background, IsNotReplacedByADamagedPicture) {
  const std::string file = MakePicture("horse.bmp", 77), good = ReadFile(file);
  Pick(file);
  MainForm->ShowBackgroundDialog();
  // The first file has the name of the stored picture, whose good copy must not be overwritten.
  // The second has a new name and must leave no copy behind.
  for (const std::string& damaged : {file, folder + "Elsewhere/pony.bmp"}) {
    WriteFile(damaged, "no picture at all");
    Pick(damaged);
    AnswerModal([](TCustomForm& form) { Click(*dynamic_cast<TMsgForm&>(form).OkBtn); });
    MainForm->ShowBackgroundDialog();
  }
  EXPECT_EQ(Width(), 77);
  EXPECT_EQ(ReadFile(PictureDir + "horse.bmp"), good);
  EXPECT_FALSE(FileExists(PictureDir + "pony.bmp"));
}

TEST_F(Background, ForgetsAMissingPicture) {
  const int standard = Width();
  SettingsFile->WriteString("TMainForm", "Anna", "\xFFgone.bmp");
  ExpectMessage(txBackgroundMissing);
  MainForm->LoadBackground(false);
  EXPECT_EQ(Width(), standard);
  EXPECT_EQ(Stored(), "");
  // No message is expected this time, because the first load has deleted the setting.
  MainForm->LoadBackground(false);
}

// Who is being opened gets his book all the same.
TEST_F(Background, IsForgottenAlsoWhenSettingsCannotBeSaved) {
  const std::string settings = folder + "Data/Paddora.INI";
  // A folder in the place of the settings file makes saving fail.
  ForceDirectories(settings);
  SettingsFile->WriteString("TMainForm", "Anna", "\xFFgone.bmp");
  // The answers follow the order in LoadBackground: first the failed save, then the missing
  // picture.
  AnswerModal([](TCustomForm& form) {
    auto& box = dynamic_cast<TMsgForm&>(form);
    EXPECT_EQ(box.MsgLabel->Caption().find("Your settings could not be saved."), 0u);
    Click(*box.OkBtn);
  });
  ExpectMessage(txBackgroundMissing);
  EXPECT_NO_THROW(MainForm->LoadBackground(false));
  // The setting is gone in memory even though it could not be saved.
  EXPECT_EQ(Stored(), "");
  RemoveDirectory(settings);
}

}  // namespace
