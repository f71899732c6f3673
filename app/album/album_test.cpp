/*
 * Drives the album inside the whole running program with clicks, typed keys and answered dialogs,
 * then checks captions, enabled buttons, coloured pixels and files. The fixture opens the album
 * from the main window; Pick makes a picture of one colour and chooses it, and Add builds a stored
 * page on top of that. Pages are told apart by colour and text. Answers to dialogs and message
 * boxes are queued, so they have to be set up before the click that opens the box.
 */
#include "app/album/album.h"

#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <set>

#include "app/background.h"
#include "app/common/picture_files.h"
#include "app/common/settings.h"
#include "app/common/writing_testing.h"
#include "controls/chrome/wallpaper.h"
#include "controls/edit/radio_group.h"
#include "controls/edit/spin_edit.h"
#include "controls/graphic/labels/imager.h"
#include "controls/graphic/labels/label.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/clipboard.h"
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
    // The height is two thirds of the width, so the usual 60 gives 60 by 40, or 2400 pixels to
    // count.
    TBitmap picture(width, width * 2 / 3);
    picture.Canvas()->FillRect({0, 0, width, width}, colour);
    picture.SaveToFile(folder + "camera/new.bmp");
    // A file left by an earlier call goes first, so that a test can pick one name twice with
    // different colours.
    DeleteFile(folder + "camera/" + name);
    RenameFile(folder + "camera/new.bmp", folder + "camera/" + name);
    AnswerDialog(folder + "camera/" + name);
    Click(*Form().PhotoBtn);
  }
  void Add(const std::string& name, const std::string& description = "", TColor colour = clRed, int width = 60) {
    Click(*Form().NewBtn);
    Pick(name, colour, width);
    TypeText(description);
    Click(*Form().SaveBtn);
  }
  // Fits pages whose picture lies in the picture folder; for others the album asks txDelete
  // instead, and this expectation would fail.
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
  // Page puts a blank between caption and description, hence the one at the end when there is no
  // text.
  EXPECT_EQ(Page(), "No Pics ");
  EXPECT_TRUE(Form().NoDataLabel->Showing());
  EXPECT_EQ(Commands(), "NewBtn ExitBtn");
  const int height = Form().Height();
  Form().SetHeight(350);
  EXPECT_EQ(Form().ScrollBox1->ClientHeight(), Form().ScrollBox1->Height()) << "an empty page has nothing to scroll";
  Form().SetHeight(height);
  Click(*Form().NewBtn);
  EXPECT_EQ(Commands(), "SaveBtn CancelBtn PhotoBtn");
  ExpectMessage(txNoPictureToSave);
  Click(*Form().SaveBtn);
  // The refused save has left the row open, so it still has to be cancelled.
  Click(*Form().CancelBtn);

  Add("a.bmp", "Star & me", clRed);
  Add("b.bmp", "two", clBlue);
  Add("c.bmp", "three", clGreen);
  EXPECT_EQ(Page(), "3 of 3 three");
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "2 of 3 two");
  EXPECT_EQ(Shown(clBlue), 60 * 40) << "a small one has its own size";

  // Escape comes first because it must leave page 2 in place; Enter then goes from there to page
  // 1.
  for (const int key : {VK_ESCAPE, VK_RETURN}) {
    Click(*Form().NumLabel);
    TypeText("1");
    TypeKey(key);
    EXPECT_FALSE(Form().PicNum->Visible());
    EXPECT_EQ(Page(), key == VK_ESCAPE ? "2 of 3 two" : "1 of 3 Star & me");
  }
  Click(*Form().NumLabel);
  Click(*Form().EditBtn);
  EXPECT_EQ(Commands(), "SaveBtn CancelBtn PhotoBtn") << "a button that takes the focus from the number is pressed";
  Click(*Form().CancelBtn);
  Click(*Form().NumLabel);
  // The arrow turns the page before Enter is typed. VK_DOWN has to go back to page 1 before
  // Escape, which would leave the album on page 2.
  TypeKey(VK_UP);
  EXPECT_GT(Shown(clBlue), 0) << "at once";
  TypeKey(VK_DOWN);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(Commands(), "NewBtn EditBtn DelBtn ExitBtn NextBtn");
  Delete();
  EXPECT_EQ(Page(), "1 of 2 two");
  EXPECT_FALSE(Kept("a.bmp"));
  Click(*Form().NextBtn);
  // Deleting the last page falls back to the one before it, while deleting the first showed the
  // one after it.
  Delete();
  EXPECT_EQ(Page(), "1 of 1 two");
  EXPECT_GT(Shown(clBlue), 0);
}

TEST_F(Album, ALargePhotoShrinksAndCanBeZoomed) {
  Add("small.bmp", "", clBlue);
  Add("large.bmp", "", clRed, 1500);
  // The photo is 1500 by 1000. Shrunk to a height of 319 it is about 478 wide, which makes 152641
  // pixels; the tolerance leaves room for rounding at the edges.
  EXPECT_NEAR(Shown(clRed), 319 * 319 * 3 / 2, 1500);
  Click(*Form().ZoomBtn);
  EXPECT_EQ(Form().fcImager1->Width(), 1500);
  EXPECT_GT(Form().ScrollBox1->HorzScrollBar().Max, 1400);
  // Scrolled away on purpose: ShowPhoto must return to the corner, or the shrunk photo would be
  // partly out of view.
  Form().ScrollBox1->ScrollTo(500, 300);
  Click(*Form().ZoomBtn);
  EXPECT_NEAR(Shown(clRed), 319 * 319 * 3 / 2, 1500);
  Click(*Form().ZoomBtn);
  // The page is turned while zoomed, and the small photo must come up at its own size and not
  // zoomed.
  Click(*Form().PrevBtn);
  EXPECT_EQ(Shown(clBlue), 60 * 40);
  EXPECT_FALSE(Form().ZoomBtn->Enabled());

  // This one is 400 by 266. It fits the view at the usual height of the window, but not when the
  // window is only 300 high.
  Add("middle.bmp", "", clBlue, 400);
  EXPECT_FALSE(Form().ZoomBtn->Enabled());
  const int height = Form().Height();
  Form().SetHeight(300);
  EXPECT_TRUE(Form().ZoomBtn->Enabled()) << "the photo has shrunk with the window";
  Form().SetHeight(height);
  EXPECT_FALSE(Form().ZoomBtn->Enabled());

  // Shrunk to a height of 319, a width of 3 would become 0.24 of a pixel. More than 300 red pixels
  // mean that a line one pixel wide is still drawn.
  TBitmap thread(3, 4000);
  thread.Canvas()->FillRect({0, 0, 3, 4000}, clRed);
  thread.SaveToFile(folder + "camera/thread.bmp");
  Click(*Form().NewBtn);
  AnswerDialog(folder + "camera/thread.bmp");
  Click(*Form().PhotoBtn);
  EXPECT_GT(Shown(clRed), 300) << "no side shrinks to nothing";
}

TEST_F(Album, AReplacedFileGoesOnlyWhenTheRowIsStored) {
  Add("old.bmp");
  // Cancel comes first, since it leaves old.bmp in the row for the second round to replace again.
  for (TmeFocusImage* end : {Form().CancelBtn, Form().SaveBtn}) {
    Click(*Form().EditBtn);
    ExpectMessage(txDeleteOldPicture, mbYes);
    // Each round has a file name of its own, so no question about overwriting comes up.
    Pick(end->Name() + ".bmp", clBlue);
    if (end == Form().SaveBtn) {
      const TFullDisk full;
      // This save fails, and old.bmp must outlive it although the answer was Yes. The click after
      // this block stores the row and lets the file go.
      Click(*end);
      EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::StartsWith("Paddora cannot write")));
    }
    EXPECT_TRUE(Kept("old.bmp"));
    if (end == Form().CancelBtn) ExpectMessage(txSaveChanges, mbNo);
    Click(*end);
    EXPECT_EQ(Kept("old.bmp"), end == Form().CancelBtn);
    EXPECT_GT(Shown(end == Form().CancelBtn ? clRed : clBlue), 0);
  }
}

TEST_F(Album, AnAnswerIsForgottenWithItsEdit) {
  Add("old.bmp");
  // The first round says Yes and cancels, the second says No and saves. The Yes must not carry
  // over to that save.
  for (const int answer : {mbYes, mbNo}) {
    Click(*Form().EditBtn);
    ExpectMessage(txDeleteOldPicture, static_cast<TMsgButton>(answer));
    Pick("other.bmp", clBlue);
    if (answer == mbYes) ExpectMessage(txSaveChanges, mbNo);
    Click(answer == mbYes ? *Form().CancelBtn : *Form().SaveBtn);
  }
  EXPECT_GT(Shown(clBlue), 0);
  EXPECT_TRUE(Kept("old.bmp")) << "the last answer was No";
}

TEST_F(Album, OfTwoAnswersAboutOneFileTheLastOneCounts) {
  Add("old.bmp");
  // The row goes from old.bmp to other.bmp, back to old.bmp and again to other.bmp. The two Yes
  // answers put both names in unwanted_; the final No takes old.bmp out and leaves other.bmp,
  // which the row itself now uses and which must survive the save as well.
  Click(*Form().EditBtn);
  ExpectMessage(txDeleteOldPicture, mbYes);
  Pick("other.bmp", clBlue);
  ExpectMessage(txDeleteOldPicture, mbYes);
  AnswerDialog(PictureDir + "old.bmp");
  Click(*Form().PhotoBtn);
  ExpectMessage(txDeleteOldPicture, mbNo);
  Pick("other.bmp", clBlue);
  Click(*Form().SaveBtn);
  EXPECT_GT(Shown(clBlue), 0);
  EXPECT_TRUE(Kept("old.bmp"));
}

TEST_F(Album, APictureOfTheSameNameGoesOnlyAfterAQuestionAndNeverFromAPage) {
  Add("shown.bmp", "", clBlue);
  // This file belongs to no page, so it may be overwritten after a question. The picture shown.bmp
  // belongs to the first page, so a second one of that name is stored as "shown (2).bmp" without
  // asking.
  WriteFile(PictureDir + "left.bmp", "by a page that was cancelled");
  Click(*Form().NewBtn);
  ExpectMessage(txOverwritePicture, mbNo);
  Pick("left.bmp", clRed);
  // NewPicture1Execute returns before it would move the focus to the description.
  EXPECT_EQ(Form().PhotoBtn->Focused(), true) << "nothing was chosen";
  // The second round stores another picture under the name already shown, so the view must read
  // the file again though its path is the same.
  for (const TColor colour : {clRed, clGreen}) {
    ExpectMessage(txOverwritePicture, mbYes);
    Pick("left.bmp", colour);
    EXPECT_GT(Shown(colour), 0);
  }
  Pick("left.bmp", clGreen);  // the same picture, so nobody asks
  ExpectMessage(txDeleteOldPicture, mbNo);
  Pick("shown.bmp", clRed);
  EXPECT_TRUE(Kept("shown (2).bmp"));
  Click(*Form().SaveBtn);
  Click(*Form().PrevBtn);
  EXPECT_GT(Shown(clBlue), 0);
}

TEST_F(Album, WhatIsHalfWrittenAtTheEndOfTheSessionWaitsForItsRider) {
  Add("a.bmp", "Star", clBlue);
  Click(*Form().NewBtn);
  Pick("b.bmp", clGreen);
  TypeText("t");
  // Half a minute passes between the first letter and the next two. What comes back must be "two",
  // including what was typed just before the end.
  clock.Advance(30'000);
  Settle();
  TypeText("wo");
  EndSession();
  Choose("Users", "Anna");
  // The box opens with the album, not when the user is chosen, so it is expected just before that
  // click.
  ExpectMessage(txUnsaved);
  Click(*MainForm->PhotoBtn);
  Settle();
  EXPECT_EQ(Form().wwDBRichEdit1->Text(), "two");
  EXPECT_GT(Shown(clGreen), 0);
  Click(*Form().SaveBtn);
  EXPECT_EQ(Page(), "2 of 2 two");

  Add("c.bmp");
  // This time a stored page is being changed. It must come back as page 3 of 3, not as a fourth
  // page.
  Click(*Form().EditBtn);
  TypeText("three");
  EndSession();
  Choose("Users", "Anna");
  ExpectMessage(txUnsaved);
  Click(*MainForm->PhotoBtn);
  Settle();
  Click(*Form().SaveBtn);
  EXPECT_EQ(Page(), "3 of 3 three") << "in its place";
}

// Every camera begins with IMG_0001.
TEST_F(Album, PicturesOfOneNameLiveSideBySide) {
  Add("IMG_1.bmp", "Star", clRed);
  // The same file name with another picture: the copy of the first must not be replaced, as the
  // red pixels show after turning back.
  Add("IMG_1.bmp", "Fox", clBlue);
  EXPECT_GT(Shown(clBlue), 0);
  Click(*Form().PrevBtn);
  EXPECT_GT(Shown(clRed), 0);
}

TEST_F(Album, APictureThatIsNotShownSaysWhy) {
  Click(*Form().NewBtn);
  for (const auto& [name, bytes, why] :
       {std::tuple("phone.heic",
                   std::string("\0\0\0\x18"
                               "ftypheic\0\0\0\0mif1heic",
                               24),
                   "HEIC pictures"),
        std::tuple("notes.jpg", std::string("Star won."), "This file cannot be shown")}) {
    WriteFile(folder + name, bytes);
    ExpectMessageLike(why);
    AnswerDialog(folder + name);
    Click(*Form().PhotoBtn);
  }
  Click(*Form().CancelBtn);
}

// Earlier versions wrote the whole path of a rider's own file.
TEST_F(Album, OnlyCopiesAreDeleted) {
  Add("a.bmp");
  const std::string own = folder + "camera/a.bmp";
  // Written straight to the table, since choosing a picture through the form stores the name of a
  // copy.
  DataModule1->PhotoTable->Edit();
  DataModule1->PhotoTablePhoto->SetAsString(own);
  DataModule1->PhotoTable->Post();
  // A picture outside the picture folder gets the question that does not speak of the picture, and
  // the file stays.
  ExpectMessage(txDelete, mbYes);
  Click(*Form().DelBtn);
  EXPECT_TRUE(FileExists(own));
}

// A folder from a friend may be a link to anything.
TEST_F(Album, NothingIsDeletedBehindALink) {
  Add("a.bmp");
  std::filesystem::rename(folder + "BitMaps", folder + "Documents");
  // The target is relative and so is resolved inside the test's folder. The row can still be
  // deleted, but the file behind the link has to stay.
  std::filesystem::create_directory_symlink("Documents", folder + "BitMaps");
  Delete();
  EXPECT_EQ(Page(), "No Pics ");
  EXPECT_TRUE(FileExists(folder + "Documents/a.bmp"));
}

TEST_F(Album, AChangeThatWaitedComesBackToItsOwnOfTwoPagesWithOnePicture) {
  Add("a.bmp", "Star");
  Click(*Form().NewBtn);
  // Both pages now have the same picture, so only the description before the change can tell which
  // one the unsaved text belongs to.
  AnswerDialog(PictureDir + "a.bmp");
  Click(*Form().PhotoBtn);
  TypeText("Fox");
  Click(*Form().SaveBtn);
  Click(*Form().EditBtn);
  TypeText("y");
  EndSession();
  Choose("Users", "Anna");
  ExpectMessage(txUnsaved);
  Click(*MainForm->PhotoBtn);
  Settle();
  EXPECT_EQ(Page(), "2 of 2 Foxy");
  Click(*Form().SaveBtn);
}

TEST_F(Album, AFullDiskLeavesNothingOfAChoice) {
  Click(*Form().NewBtn);
  Pick("a.bmp", clBlue);
  const auto files = [] {
    std::string names;
    for (const std::string& in : {DataDir, PictureDir})
      for (const TFolderEntry& file : ListFolder(in)) names += file.Name + "\n";
    return names;
  };
  const std::string before = files();
  rlimit old{};
  getrlimit(RLIMIT_FSIZE, &old);
  // Writing past the size limit raises SIGXFSZ, which ends the process by default. Ignored, it
  // lets the write fail with an error that the program can report.
  const auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit drops to 0. The hard one is kept, so that the old limit can be set again.
  const rlimit full{0, old.rlim_max};
  AnswerModal([&](TCustomForm& message) {
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_THAT(Find(message, "MsgLabel").Caption(), testing::HasSubstr("File too large"));
    Click(Find(message, "OkBtn"));
  });
  // Both the picture and the dialog's answer are prepared before the limit applies, or the test
  // itself could not write the file.
  WriteFile(folder + "camera/b.bmp", ReadFile(folder + "camera/a.bmp"));
  AnswerDialog(folder + "camera/b.bmp");
  setrlimit(RLIMIT_FSIZE, &full);
  Click(*Form().PhotoBtn);
  // Repeated here in case no message came up to lift the limit.
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, old_handler);
  EXPECT_EQ(files(), before);
  EXPECT_GT(Shown(clBlue), 0);
}

TEST_F(Album, ANewPageTakesNothingFromTheLast) {
  Add("a.bmp", "  ");
  Click(*Form().NewBtn);
  EXPECT_EQ(Form().wwDBRichEdit1->Text(), "");
}

TEST_F(Album, BlanksBehindADescriptionStayOnTheirPage) {
  Add("a.bmp", "Star");
  // The texts differ only in the last blank, so a comparison that ignored it could leave one
  // page's text standing on the other.
  Add("b.bmp", "Star ");
  EXPECT_EQ(Page(), "2 of 2 Star ") << "for who types on";
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "1 of 2 Star");
}

TEST_F(Album, ShowsWhatAnotherCopyHasAddedWhileItWasClosed) {
  Add("a.bmp", "one");
  Click(*Form().ExitBtn);
  {
    // A second table object plays the other copy of the program. The block ends its life before
    // the album opens again.
    const TOwned<TEngineTable> other(new TEngineTable(nullptr));
    other->SetDatabaseName(DataModule1->PhotoTable->DatabaseName());
    other->SetTableName("Photos");
    other->Open();
    other->Append();
    other->SetFieldValues("UserNum;Photo;Desc", {1, StoredPictureName("a.bmp"), "two"});
    other->Post();
  }
  Click(*MainForm->PhotoBtn);
  EXPECT_EQ(Page(), "1 of 2 one");
  Click(*Form().NextBtn);
  EXPECT_EQ(Page(), "2 of 2 two");
}

TEST_F(Album, LeavesTheBackgroundAlone) {
  const auto background = [this](int type) {
    AnswerModal([type](TCustomForm& form) {
      auto& dialog = dynamic_cast<TGetBackgroundForm&>(form);
      EXPECT_EQ(dialog.BackType->ItemIndex(), type);
      Click(*dialog.OkBtn);
    });
    Choose("Utility", "Background");
  };
  Add("wall.bmp", "", clRed, 77);
  SettingsFile->WriteString("TMainForm", "Anna", StoredPictureName(PictureDir + "wall.bmp"));
  const auto wallpaper = [] { return MainForm->MDIWallpaper1->Picture().Width(); };
  // The picture dialog is cancelled, so the choice of type 1 must leave the stored background as
  // it was.
  AnswerDialog(std::nullopt);
  background(1);
  EXPECT_EQ(SettingsFile->ReadString("TMainForm", "Anna", ""), "\xFFwall.bmp");
  Choose("Users", "Bob");
  Choose("Users", "Anna");
  // Changing users loads the background anew, but an open album keeps it empty. It comes back when
  // the album closes.
  EXPECT_EQ(wallpaper(), 0);
  Click(*Form().ExitBtn);
  EXPECT_EQ(wallpaper(), 77);
}

TEST_F(Album, AFileStaysWhileAnybodyHasIt) {
  Add("shared.bmp");
  Add("wall.bmp");
  // Bob uses this picture as his background, which counts as much as a page: it stays after the
  // last page with it is gone.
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
  // Two pages of Anna's go here. With the second owner's page deleted before, nobody has
  // shared.bmp any more.
  Delete();
  Delete();
  EXPECT_EQ(Page(), "No Pics ");
  EXPECT_FALSE(Kept("shared.bmp"));
  EXPECT_TRUE(Kept("wall.bmp"));
}

TEST_F(Album, ARowWithoutAPictureKeepsTheWindowOpen) {
  Click(*Form().NewBtn);
  Click(*Form().wwDBRichEdit1);
  TypeText("Star");
  ExpectMessage(txSaveChanges, mbYes);
  // The Yes leads to a save that is refused for want of a picture, so the change of user must not
  // take place.
  ExpectMessage(txNoPictureToSave);
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  ExpectMessage(txSaveChanges, mbNo);
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Bob");
}

}  // namespace
