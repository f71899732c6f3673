#include "app/album/album.h"

#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "app/common/writing_testing.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/imager.h"
#include "controls/graphic/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/widgets/dialogs.h"

namespace {

struct Album : TWritingTest {
  void SetUp() override {
    TWritingTest::SetUp();
    Click(*MainForm->PhotoBtn);
    ASSERT_TRUE(PhotoAlbumForm);
  }
  static TPhotoAlbumForm& Form() { return *PhotoAlbumForm.Get(); }

  // A picture of one colour in the camera's folder, chosen with the Photo button.
  void Pick(const std::string& name, TColor colour = clRed, int width = 60) {
    ForceDirectories(folder + "camera");
    TBitmap picture(width, width * 2 / 3);
    picture.Canvas()->FillRect({0, 0, width, width}, colour);
    picture.SaveToFile(folder + "camera/" + name);
    AnswerDialog(folder + "camera/" + name);
    Click(*Form().PhotoBtn);
  }
  void Add(const std::string& name, const std::string& description = "", TColor colour = clRed, int width = 60) {
    Click(*Form().NewBtn);
    Pick(name, colour, width);
    TypeText(description);
    Click(*Form().SaveBtn);
  }
  static void Delete() {
    ExpectMessage(txDeletePicture, mbYes);
    Click(*Form().DelBtn);
  }
  static std::string Page() { return Form().NumLabel->Caption() + " " + Form().wwDBRichEdit1->Text(); }
  static int Shown(TColor colour) { return CountPixels(PictureOf(*Form().ScrollBox1), colour, 2); }
  static std::string Commands() {
    return Enabled({Form().NewBtn, Form().EditBtn, Form().DelBtn, Form().SaveBtn, Form().CancelBtn, Form().PhotoBtn,
                    Form().ZoomBtn, Form().ExitBtn, Form().PrevBtn, Form().NextBtn});
  }
  static bool Kept(const std::string& name) { return FileExists(PictureDir + name); }
};

TEST_F(Album, PagesAreAddedTurnedAndDeleted) {
  EXPECT_EQ(Page(), "No Pics ");
  EXPECT_TRUE(Form().NoDataLabel->Showing());
  EXPECT_EQ(Commands(), "NewBtn ExitBtn");
  Click(*Form().NewBtn);
  EXPECT_EQ(Commands(), "SaveBtn CancelBtn PhotoBtn");
  ExpectMessage(txNoPictureToSave);
  Click(*Form().SaveBtn);
  Click(*Form().CancelBtn);

  Add("a.bmp", "Star & me", clRed);
  Add("b.bmp", "two", clBlue);
  Add("c.bmp", "three", clGreen);
  EXPECT_EQ(Page(), "3 of 3 three");
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "2 of 3 two");
  EXPECT_EQ(Shown(clBlue), 60 * 40) << "a small one has its own size";

  for (const int key : {VK_ESCAPE, VK_RETURN}) {
    Click(*Form().NumLabel);
    TypeText("1");
    TypeKey(key);
    EXPECT_FALSE(Form().PicNum->Visible());
    EXPECT_EQ(Page(), key == VK_ESCAPE ? "2 of 3 two" : "1 of 3 Star & me");
  }
  EXPECT_EQ(Commands(), "NewBtn EditBtn DelBtn ExitBtn NextBtn");
  Delete();
  EXPECT_EQ(Page(), "1 of 2 two");
  EXPECT_FALSE(Kept("a.bmp"));
  Click(*Form().NextBtn);
  Delete();
  EXPECT_EQ(Page(), "1 of 1 two");
  EXPECT_GT(Shown(clBlue), 0);
}

TEST_F(Album, ALargePhotoShrinksAndCanBeZoomed) {
  Add("small.bmp", "", clBlue);
  Add("large.bmp", "", clRed, 1500);
  EXPECT_NEAR(Shown(clRed), 319 * 319 * 3 / 2, 1500);
  Click(*Form().ZoomBtn);
  EXPECT_EQ(Form().fcImager1->Width(), 1500);
  EXPECT_GT(Form().ScrollBox1->HorzScrollBar().Max, 1400);
  Form().ScrollBox1->ScrollTo(500, 300);
  Click(*Form().ZoomBtn);
  EXPECT_NEAR(Shown(clRed), 319 * 319 * 3 / 2, 1500);
  Click(*Form().ZoomBtn);
  Click(*Form().PrevBtn);
  EXPECT_EQ(Shown(clBlue), 60 * 40);
  EXPECT_FALSE(Form().ZoomBtn->Enabled());
}

TEST_F(Album, AReplacedFileGoesOnlyWhenTheRowIsStored) {
  Add("old.bmp");
  for (TmeFocusImage* end : {Form().CancelBtn, Form().SaveBtn}) {
    Click(*Form().EditBtn);
    ExpectMessage(txDeleteOldPicture, mbYes);
    Pick(end->Name() + ".bmp", clBlue);
    if (end == Form().SaveBtn) {
      const TFullDisk full;
      ExpectMessageLike("Paddora cannot write");
      Click(*end);
    }
    EXPECT_TRUE(Kept("old.bmp"));
    Click(*end);
    EXPECT_EQ(Kept("old.bmp"), end == Form().CancelBtn);
    EXPECT_GT(Shown(end == Form().CancelBtn ? clRed : clBlue), 0);
  }

  Click(*Form().EditBtn);
  ExpectMessage(txOverwritePicture, mbYes);
  Pick("SaveBtn.bmp", clGreen);
  Click(*Form().SaveBtn);
  EXPECT_TRUE(Kept("SaveBtn.bmp")) << "the same name is no replaced file";
  EXPECT_GT(Shown(clGreen), 0);
}

TEST_F(Album, AFileStaysWhileAnybodyHasIt) {
  Add("shared.bmp");
  Add("wall.bmp");
  SettingsFile->WriteString("TMainForm", "Bob", StoredPictureName(PictureDir + "wall.bmp"));
  Choose("Users", "Bob");
  EXPECT_EQ(Page(), "No Pics ");
  Click(*Form().NewBtn);
  AnswerDialog(PictureDir + "shared.bmp");
  Click(*Form().PhotoBtn);
  Click(*Form().SaveBtn);
  Delete();
  EXPECT_TRUE(Kept("shared.bmp"));
  Choose("Users", "Anna");
  Delete();
  Delete();
  EXPECT_EQ(Page(), "No Pics ");
  EXPECT_FALSE(Kept("shared.bmp"));
  EXPECT_TRUE(Kept("wall.bmp"));
}

TEST_F(Album, ADescriptionOutlivesItsPhoto) {
  Add("gone.bmp", "Star");
  Click(*Form().ExitBtn);
  DeleteFile(PictureDir + "gone.bmp");
  Click(*MainForm->PhotoBtn);
  EXPECT_EQ(Shown(clRed), 0);
  Click(*Form().EditBtn);
  TypeKey(VK_END);
  TypeText(std::string(260, '!'));
  ExpectMessage(txSaveChanges, mbYes);
  Click(*MainForm->JournalBtn);
  EXPECT_FALSE(PhotoAlbumForm);
  EXPECT_EQ(DataModule1->PhotoTableDesc->AsString(), "Star" + std::string(246, '!'));
}

TEST_F(Album, ARowWithoutAPictureKeepsTheWindowOpen) {
  Click(*Form().NewBtn);
  ExpectMessage(txSaveChanges, mbYes);
  ExpectMessage(txNoPictureToSave);
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  ExpectMessage(txSaveChanges, mbNo);
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Bob");
}

}  // namespace
