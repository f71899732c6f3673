#include "app/album/album.h"

#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <set>

#include "app/album/unsaved_page.h"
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
    TBitmap picture(width, width * 2 / 3);
    picture.Canvas()->FillRect({0, 0, width, width}, colour);
    picture.SaveToFile(folder + "camera/new.bmp");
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

  // All pages of all riders, and all picture files with what is in them.
  static std::string Stored() {
    std::string all;
    const TOwned<TEngineTable> photos(new TEngineTable(nullptr));
    photos->SetDatabaseName(DataModule1->PhotoTable->DatabaseName());
    photos->SetTableName("Photos");
    for (photos->Open(); !photos->Eof(); photos->Next())
      all += photos->FieldByName("Photo").AsString() + ": " + photos->FieldByName("Desc").AsString() + "\n";
    for (const TFolderEntry& file : ListFolder(PictureDir))
      all += file.Name + " " + std::to_string(std::hash<std::string>()(ReadFile(PictureDir + file.Name))) + "\n";
    return all;
  }
};

TEST_F(Album, PagesAreAddedTurnedAndDeleted) {
  EXPECT_EQ(Page(), "No Pics ");
  EXPECT_TRUE(Form().NoDataLabel->Showing());
  EXPECT_EQ(Commands(), "NewBtn ExitBtn");
  const int height = Form().Height();
  Form().SetHeight(350);
  EXPECT_EQ(Form().ScrollBox1->ClientHeight(), Form().ScrollBox1->Height()) << "an empty page has nothing to scroll";
  Form().SetHeight(height);
  Click(*Form().NewBtn);
  EXPECT_EQ(Commands(), "NewBtn SaveBtn CancelBtn PhotoBtn");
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

TEST_F(Album, TheFirstWordInAnEmptyOneIsNotLost) {
  TypeText("Star at the fair");
  Settle();
  EXPECT_EQ(Page(), "1 of 1 Star at the fair");
  ExpectMessage(txSaveChanges, mbNo);
  Click(*Form().CancelBtn);
  Click(*Form().wwDBRichEdit1);
  TypeText("Luna");
  EXPECT_EQ(Page(), "1 of 1 Luna");
}

TEST_F(Album, AClickBesideThePhotoNumberDoesWhatItSays) {
  for (const char* name : {"a.bmp", "b.bmp", "c.bmp"}) Add(name, "Star");
  Click(*Form().NumLabel);
  TypeText("1");
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "2 of 3 Star");
  Click(*Form().NumLabel);
  Click(*Form().wwDBRichEdit1);
  TypeKey(VK_END);
  TypeText("s");
  EXPECT_EQ(Page(), "2 of 3 Stars");
  EXPECT_FALSE(Form().PicNum->Visible());
  Click(*Form().SaveBtn);
  Click(*Form().NumLabel);
  TypeKey(VK_TAB);
  TypeText("a b");
  EXPECT_EQ(Page(), "2 of 3 Stars") << "Tab leads to no button";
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
  DoubleClick(*Form().ZoomBtn);
  EXPECT_EQ(Form().fcImager1->Width(), 1500);
  Click(*Form().PrevBtn);
  EXPECT_EQ(Shown(clBlue), 60 * 40);
  EXPECT_FALSE(Form().ZoomBtn->Enabled());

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
    EXPECT_EQ(Kept(end->Name() + ".bmp"), end == Form().SaveBtn);
    EXPECT_GT(Shown(end == Form().CancelBtn ? clRed : clBlue), 0);
  }
}

// Every camera begins with IMG_0001.
TEST_F(Album, PicturesOfOneNameLiveSideBySide) {
  Add("IMG_1.bmp", "Star", clRed);
  const std::string before = Stored();
  Click(*Form().NewBtn);
  Pick("IMG_1.bmp", clBlue);
  Pick("IMG_1.bmp", clGreen);
  EXPECT_GT(Shown(clGreen), 0);
  Click(*Form().CancelBtn);
  EXPECT_GT(Shown(clRed), 0);
  EXPECT_EQ(Stored(), before);

  Choose("Users", "Bob");
  Add("img_1.bmp", "Bob's", clBlue);
  Choose("Users", "Anna");
  EXPECT_GT(Shown(clRed), 0);

  // Nobody uses this one. It is there again when the choice is given up.
  WriteFile(PictureDir + "free.bmp", "an old one");
  const std::string kept = Stored();
  Click(*Form().NewBtn);
  AnswerModal([](TCustomForm&) { TypeText("my star"), TypeKey(VK_ESCAPE); });  // she writes on without a look
  Pick("free.bmp", clGreen);
  EXPECT_EQ(Stored(), kept);
  Click(*Form().CancelBtn);
  for (TmeFocusImage* end : {Form().CancelBtn, Form().SaveBtn}) {
    const std::string now = Stored();
    Click(*Form().NewBtn);
    ExpectMessage(txOverwritePicture, mbYes);
    Pick("free.bmp", clGreen);
    EXPECT_GT(Shown(clGreen), 0);
    Click(*end);
    EXPECT_EQ(Stored() == now, end == Form().CancelBtn);
  }
  EXPECT_EQ(ListFolder(PictureDir).size(), 3u);
  EXPECT_EQ(DataModule1->PhotoTablePhoto->AsString(),
            "\xFF"
            "free.bmp");
  EXPECT_GT(Shown(clGreen), 0);
}

// Who has put the next show's photo on a page, and corrects it, picks that one again for a page of its own.
TEST_F(Album, APhotoThatLiesThereFromBeforeIsTakenWithoutAQuestion) {
  Add("april.bmp", "March", clGreen);
  Click(*Form().EditBtn);
  ExpectMessage(Format(LoadStr(txPhotoForNewPage), "March"), mbNo);
  ExpectMessage(txDeleteOldPicture, mbNo);
  Pick("march.bmp");
  Click(*Form().SaveBtn);
  Add("april.bmp", "April", clGreen);
  EXPECT_GT(Shown(clGreen), 0);
  EXPECT_EQ(ListFolder(PictureDir).size(), 2u);
}

// A stick broke off, or an older BitMaps lies beside newer records. Cameras give the same names again soon.
TEST_F(Album, APageWhosePictureIsLostShowsNoOther) {
  Add("IMG_1.bmp", "Star", clRed);
  DeleteFile(PictureDir + "IMG_1.bmp");
  SettingsFile->WriteString("TMainForm", "Bob", StoredPictureName(PictureDir + "wall.bmp"));
  Add("IMG_1.bmp", "Fox", clBlue);
  Add("wall.bmp");
  EXPECT_FALSE(Kept("IMG_1.bmp") || Kept("wall.bmp")) << "they have names of their own";
  Click(*Form().PrevBtn);
  EXPECT_GT(Shown(clBlue), 0);
  Click(*Form().PrevBtn);
  EXPECT_EQ(Shown(clBlue), 0);
  EXPECT_TRUE(Form().MissingLabel->Showing());
  Click(*Form().EditBtn);
  Pick("IMG_1.bmp", clRed);  // the lost one needs no question
  Click(*Form().SaveBtn);
  EXPECT_GT(Shown(clRed), 0);
}

// What somebody may put into a folder that a friend gets. Its pages are a picture that is there and a text.
TEST_F(Album, AFriendsBookTouchesNothingOutsideOfIt) {
  const std::string documents = folder + "Documents/";
  Add("wall.bmp");
  Add("text.bmp");
  DataModule1->PhotoTable->Edit();
  DataModule1->PhotoTablePhoto->SetAsString(StoredPictureName("thesis.odt"));
  DataModule1->PhotoTable->Post();
  SettingsFile->WriteString("TMainForm", "Anna", StoredPictureName("wall.bmp"));
  Finish();
  ForceDirectories(documents);
  for (const std::string& file : {documents + "thesis.odt", documents + "taxes.pdf", folder + "paddora"})
    WriteFile(file, file);
  CopyFile(PictureDir + "wall.bmp", documents + "wall.bmp");
  std::filesystem::rename(DataDir, folder + "Sound");

  const auto note = [](const std::string& text) { WriteFile(DataDir + "Picked-" + text.substr(0, 3), text); };
  const auto unfinished = [](const std::string& where) {
    KeepUnsavedPage(1, {.Photo = where + "thesis.odt",
                        .Desc = "Star",
                        .Copied = true,
                        .Replaced = where + "taxes.pdf",
                        .Unwanted = where + "wall.bmp"});
  };
  const struct {
    std::string Pictures;  // what the folder is a link to; empty: it is none
    std::function<void()> Plant = [] {};
    bool Unfinished = false;
  } books[] = {
      {".", [&] { note("paddora/USERDCT.TXT/copied"); }},
      {"Documents", [&] { note("thesis.odt//copied"), note("taxes.pdf/letters.txt/copied"); }},
      {"Documents", [&] { unfinished("\xFF"); }, true},
      {"", [&] { unfinished(documents); }, true},
  };
  const auto outside = [this] {  // a line for each file
    std::set<std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
      if (const std::string path = entry.path().string(); entry.is_regular_file() && !path.starts_with(DataDir))
        files.insert(path.substr(folder.size()) + " " + std::to_string(std::hash<std::string>()(ReadFile(path))));
    return files;
  };
  for (const auto& book : books) {
    SCOPED_TRACE(&book - books);
    std::filesystem::remove_all(folder + "Data");
    std::filesystem::remove_all(folder + "BitMaps");
    std::filesystem::copy(folder + "Sound", folder + "Data");
    if (!book.Pictures.empty()) std::filesystem::create_directory_symlink(book.Pictures, folder + "BitMaps");
    WriteFile(folder + "USERDCT.TXT", "a program");
    book.Plant();
    const std::set<std::string> before = outside();

    Start();
    ExpectMessage(txRepairData, mbYes);
    ExpectMessage(txRepairComplete);
    Choose("Utility", "Repair Data");
    const bool hers = book.Pictures == "Documents";
    if (!hers) ExpectMessage(txBackgroundMissing);
    Choose("Users", "Anna");
    if (book.Unfinished) ExpectMessage(txPageUnsaved);
    Click(*MainForm->PhotoBtn);
    Settle();
    if (book.Unfinished) {
      ExpectMessage(txSaveChanges, mbNo);
      Click(*Form().CancelBtn);
    }
    EXPECT_EQ(Shown(clRed) > 0, hers) << "her own photos may lie behind a link";
    Click(*Form().NextBtn);
    ExpectMessage(book.Pictures.empty() ? txDeletePicture : txDelete, mbYes);
    Click(*Form().DelBtn);
    EXPECT_EQ(Page(), "1 of 1 ");
    ExpectMessage("Delete Anna's Journal, Photos and Shows?", mbYes);
    Choose("Users", "Delete User");
    Restart();
    Finish();
    EXPECT_EQ(outside(), before);
  }
  Start();
}

// The copy of the book that she keeps on a memory stick has this photo, too.
TEST_F(Album, APictureGetsANameThatAStickCanKeep) {
  Add("Star at 14:30 \"wow\"?.bmp", "", clBlue);
  EXPECT_TRUE(Kept("Star at 14-30 -wow--.bmp"));
  EXPECT_GT(Shown(clBlue), 0);
}

// A father has the photos of all his daughters in one folder.
TEST_F(Album, TheNextRiderChoosesFromTheFolderOfTheLastPhoto) {
  Add("a.bmp");
  Choose("Users", "Bob");
  Add("b.bmp");
  EXPECT_EQ(Form().OpenPictureDialog1->InitialDir(), folder + "camera/");
}

// Else a phone's folder looks empty, and nobody tells her why.
TEST_F(Album, APhotoInAForeignFormatStandsInTheListOfFiles) {
  Click(*Form().NewBtn);
  AnswerDialog(std::nullopt);
  Click(*Form().PhotoBtn);
  const std::string listed(Split(Form().OpenPictureDialog1->Filter(), '|').at(1));
  EXPECT_NE(listed.find(";*.heic;"), std::string::npos) << listed;
  for (const char* name : {"deflate", "group4", "tiled", "planar"}) {
    AnswerDialog("imaging/samples/tiff-" + std::string(name) + ".tif");
    ExpectMessage(txPackedPicture);
    Click(*Form().PhotoBtn);
  }
}

TEST_F(Album, WhatIsHalfWrittenAtTheEndOfTheSessionWaitsForItsRider) {
  const auto end_session = [this] {
    EndSession();
    Choose("Users", "Anna");
  };
  const auto come_back = [] {
    ExpectMessage(txPageUnsaved);
    Click(*MainForm->PhotoBtn);
    Settle();
  };
  Add("a.bmp", "Star", clBlue);
  Click(*Form().EditBtn);
  TypeText(" & m");
  end_session();
  come_back();
  TypeKey('Z', {ssCtrl});
  EXPECT_EQ(Page(), "1 of 1 Star & m") << "what came back is no step of hers";
  TypeText("e");
  Click(*Form().SaveBtn);
  TypeKey('A', {ssCtrl});
  TypeText(" ");
  end_session();
  Click(*MainForm->PhotoBtn);
  EXPECT_EQ(Page(), "1 of 1 Star & me") << "a blank in its place is nothing to keep";

  Click(*Form().NewBtn);
  Pick("b.bmp", clGreen);
  TypeText("two");
  end_session();
  Choose("Users", "Bob");
  Click(*MainForm->PhotoBtn);
  Add("b.bmp", "Bob's", clRed);  // the waiting picture is in use: no question, and it stays
  Click(*Form().ExitBtn);
  Choose("Users", "Anna");
  come_back();
  EXPECT_EQ(Page(), "2 of 2 two");
  EXPECT_GT(Shown(clGreen), 0);
  end_session();
  come_back();
  ExpectMessage(txSaveChanges, mbNo);
  Click(*Form().CancelBtn);
  EXPECT_FALSE(Kept("b.bmp"));
  end_session();
  Click(*MainForm->PhotoBtn);
  Settle();
  EXPECT_EQ(Page(), "1 of 1 Star & me") << "given up";

  // Another copy of the program has changed the page meanwhile.
  Click(*Form().EditBtn);
  TypeText("!");
  end_session();
  {
    const TOwned<TEngineTable> other(new TEngineTable(nullptr));
    other->SetDatabaseName(DataModule1->PhotoTable->DatabaseName());
    other->SetTableName("Photos");
    other->Open();
    other->Edit();
    other->FieldByName("Desc").SetAsString("Star and Fox");
    other->Post();
  }
  come_back();
  EXPECT_EQ(Page(), "2 of 2 Star & me!");
  Click(*Form().SaveBtn);
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "1 of 2 Star and Fox");
}

// "No" in the other one would delete the picture.
TEST_F(Album, AWaitingPageIsOfferedInOneCopyOfTheProgram) {
  Click(*Form().NewBtn);
  Pick("a.bmp", clBlue);
  EndSession();
  Choose("Users", "Anna");
  {
    const auto taken = FindUnsavedPage(1);
    ASSERT_TRUE(taken);
    Click(*MainForm->PhotoBtn);
    Settle();
    EXPECT_EQ(Page(), "No Pics ");
    Click(*Form().ExitBtn);
  }
  ExpectMessage(txPageUnsaved);
  Click(*MainForm->PhotoBtn);
  Settle();
  EXPECT_FALSE(FindUnsavedPage(1));
  Pick("b.bmp", clRed);
  EXPECT_FALSE(FindUnsavedPage(1)) << "another picture is no other page";
  Click(*Form().SaveBtn);
  EXPECT_GT(Shown(clRed), 0);
  EXPECT_TRUE(UnsavedFiles().empty());

  Click(*Form().EditBtn);
  TypeText("Star");
  EndSession();
  Choose("Users", "Anna");
  ExpectMessage(txPageUnsaved);
  Click(*MainForm->PhotoBtn);
  Settle();
  TypeKey('A', {ssCtrl});
  TypeKey(VK_DELETE);
  EndSession();
  EXPECT_TRUE(UnsavedFiles().empty()) << "she has taken it back";
}

TEST_F(Album, AChangeThatWaitedComesBackToItsOwnOfTwoPagesWithOnePicture) {
  Add("a.bmp", "Star");
  Click(*Form().NewBtn);
  AnswerDialog(PictureDir + "a.bmp");
  Click(*Form().PhotoBtn);
  TypeText("Fox");
  Click(*Form().SaveBtn);
  Click(*Form().EditBtn);
  TypeText("y");
  EndSession();
  Choose("Users", "Anna");
  ExpectMessage(txPageUnsaved);
  Click(*MainForm->PhotoBtn);
  Settle();
  EXPECT_EQ(Page(), "2 of 2 Foxy");
  Click(*Form().SaveBtn);
}

// Whoever logged out in the middle of it may have a newer program by the next morning.
TEST_F(Album, APageThatWaitsSinceAnEarlierVersionComesBackWhole) {
  Add("a.bmp", "Star");
  EndSession();
  using namespace std::string_literals;
  WriteFile(DataDir + "Unsaved-1-earlier",
            "Page\0\xFF"
            "a.bmp\0Star & me\0\xFF"
            "a.bmp\0Star\0\0\0"s);
  Choose("Users", "Anna");
  ExpectMessage(txPageUnsaved);
  Click(*MainForm->PhotoBtn);
  Settle();
  EXPECT_EQ(Page(), "1 of 1 Star & me");
}

TEST_F(Album, WhatWasDecidedAboutAPictureOutlastsALogOut) {
  const auto log_out = [this] {
    EndSession();
    Choose("Users", "Anna");
    ExpectMessage(txPageUnsaved);
    Click(*MainForm->PhotoBtn);
    Settle();
  };
  Add("old.bmp", "", clRed);
  WriteFile(PictureDir + "free.bmp", "nobody's");
  const std::string before = Stored();
  for (const bool save : {false, true}) {
    for (const char* name : {"first.bmp", "free.bmp"}) {
      if (!Form().CancelBtn->Enabled()) Click(*Form().EditBtn);
      if (name == std::string_view("free.bmp")) ExpectMessage(txOverwritePicture, mbYes);
      ExpectMessage(txDeleteOldPicture, mbYes);
      Pick(name, clBlue);
      log_out();
      EXPECT_GT(Shown(clBlue), 0);
    }
    Click(save ? *Form().SaveBtn : *Form().CancelBtn);
    EXPECT_EQ(Stored() == before, !save);
  }
  EXPECT_GT(Shown(clBlue), 0);
  ASSERT_EQ(ListFolder(PictureDir).size(), 1u);
  EXPECT_TRUE(Kept("free.bmp"));
}

// Another copy of the program has just chosen a picture for a page, in the place of one that nobody used; then it is
// killed.
TEST_F(Album, WhatIsChosenElsewhereIsInUse) {
  const std::string note = DataDir + "Picked-1";
  for (const char* name : {"mine.bmp", "old.bmp"}) WriteFile(PictureDir + name, name);
  WriteFile(note, "mine.bmp/old.bmp/copied");
  {
    TFileStream other(note, fmOpenReadWrite);
    ASSERT_TRUE(other.Lock(0, 1));
    for (const char* name : {"mine.bmp", "old.bmp"}) Add(name);
    EXPECT_TRUE(Kept("mine (2).bmp") && Kept("old (2).bmp"));
    Restart();
    EXPECT_EQ(ReadFile(PictureDir + "mine.bmp"), "mine.bmp");
  }
  WriteFile(note, "mine.bmp/old.bmp/copied/another computer");  // whose locks are not seen here
  Restart();
  EXPECT_EQ(ReadFile(PictureDir + "mine.bmp"), "mine.bmp");
  WriteFile(note, "mine.bmp/old.bmp/copied");
  Restart();
  EXPECT_EQ(ReadFile(PictureDir + "mine.bmp"), "old.bmp");
  EXPECT_FALSE(Kept("old.bmp") || FileExists(note));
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
  const auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
  const rlimit full{0, old.rlim_max};
  AnswerModal([&](TCustomForm& message) {
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_EQ(Find(message, "MsgLabel").Caption(), Format(LoadStr(txNotWritten), DataDir));
    Click(Find(message, "OkBtn"));
  });
  AnswerDialog(folder + "camera/a.bmp");
  setrlimit(RLIMIT_FSIZE, &full);
  Click(*Form().PhotoBtn);
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, old_handler);
  EXPECT_EQ(files(), before);
  EXPECT_GT(Shown(clBlue), 0);
}

// The note may have come with somebody else's book.
TEST_F(Album, ANoteReachesNoOtherFolder) {
  WriteFile(folder + "mine.txt", "mine");
  WriteFile(DataDir + "Picked-1", "..\\mine.txt//copied");
  Restart();
  EXPECT_TRUE(FileExists(folder + "mine.txt"));
}

TEST_F(Album, LongNamesAreCutBetweenLetters) {
  std::string name;
  while (name.size() < 250) name += "\xC3\xA4";
  Add("x" + name + ".bmp", "Star");
  Add("x" + name + ".bmp", "Star");
  EXPECT_EQ(Page(), "2 of 2 Star");
  EXPECT_GT(Shown(clRed), 0);
  for (const TFolderEntry& file : ListFolder(PictureDir)) EXPECT_TRUE(FromUtf8(file.Name)) << file.Name;
}

TEST_F(Album, GoesWithItsRider) {
  Add("anna.bmp");
  Add("both.bmp");
  Add("wall.bmp");
  SettingsFile->WriteString("TMainForm", "Anna", StoredPictureName(PictureDir + "anna.bmp"));
  SettingsFile->WriteString("TMainForm", "Bob", StoredPictureName(PictureDir + "wall.bmp"));
  Choose("Users", "Bob");
  Click(*Form().NewBtn);
  AnswerDialog(PictureDir + "both.bmp");
  Click(*Form().PhotoBtn);
  Click(*Form().SaveBtn);
  Choose("Users", "Anna");
  ExpectMessage("Delete Anna's Journal, Photos and Shows?", mbYes);
  Choose("Users", "Delete User");
  EXPECT_FALSE(Kept("anna.bmp"));
  EXPECT_TRUE(Kept("both.bmp") && Kept("wall.bmp"));
}

TEST_F(Album, ANewPageTakesNothingFromTheLast) {
  Add("a.bmp", "  ");
  Click(*Form().NewBtn);
  EXPECT_EQ(Form().wwDBRichEdit1->Text(), "");
}

TEST_F(Album, BlanksBehindADescriptionStayOnTheirPage) {
  Add("a.bmp", "Star");
  Add("b.bmp", "Star ");
  EXPECT_EQ(Page(), "2 of 2 Star ") << "for who types on";
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "1 of 2 Star");
}

TEST_F(Album, AStoredDescriptionIsCorrectedByAnyKeyThatCorrects) {
  Add("a.bmp", "Sstar");
  TypeKey(VK_HOME);
  TypeKey(VK_DELETE);
  Click(*Form().SaveBtn);
  TypeKey('A', {ssCtrl});
  TypeKey('X', {ssCtrl});
  EXPECT_EQ(Page(), "1 of 1 ");
  TypeText("My ");
  Click(*Form().SaveBtn);
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(Page(), "1 of 1 My star");
  Click(*Form().SaveBtn);
  EXPECT_EQ(DataModule1->PhotoTableDesc->AsString(), "My star");
}

// Nobody looks at the keys and the screen at once.
TEST_F(Album, ASentenceChangesNothingButItsText) {
  for (const char* name : {"a.bmp", "b.bmp", "c.bmp"}) Add(name, "Star", clRed, 1500);
  const auto close_menu = [] { TypeKey('U', {ssAlt}), TypeKey(VK_ESCAPE); };
  const auto go_on = [](TCustomForm&) { TypeKey(VK_ESCAPE); };
  const struct {
    const char* Name;
    std::function<void()> Reach;
    bool Writes = false;
  } states[] = {
      {"opened", [&] { Click(*Form().ExitBtn), Click(*MainForm->PhotoBtn); }},
      {"saved",
       [&] {
         Click(*Form().EditBtn), TypeText("! ");
         TypeKey(VK_LEFT, {ssShift}), Click(*Form().SaveBtn);
       },
       true},
      {"a new page", [&] { Click(*Form().NewBtn); }, true},
      {"cancelled",
       [&] {
         Click(*Form().EditBtn), TypeText("!");
         ExpectMessage(txSaveChanges, mbNo), Click(*Form().CancelBtn);
       }},
      {"not cancelled",
       [&] {
         Click(*Form().EditBtn), TypeText("!");
         AnswerModal(go_on), Click(*Form().CancelBtn);
       },
       true},
      {"no picture chosen",
       [&] {
         Click(*Form().EditBtn);
         AnswerDialog(std::nullopt), Click(*Form().PhotoBtn);
       },
       true},
      {"deleted", [&] { Delete(); }},
      {"not deleted", [&] { ExpectMessage(txDeletePicture, mbNo), Click(*Form().DelBtn); }},
      {"turned", [&] { Click(*Form().PrevBtn); }},
      {"jumped", [&] { Click(*Form().NumLabel), TypeText("1"), TypeKey(VK_RETURN); }},
      {"zoomed", [&] { Click(*Form().ZoomBtn); }},
      {"a menu closed", close_menu},
      {"the mouse on a menu", [&] { MoveMouse(*MainForm->UserBtn), clock.Advance(200); }},
      {"the mouse on Delete", [&] { MoveMouse(*Form().DelBtn); }},
  };
  for (const auto& [state, reach, writes] : states) {
    SCOPED_TRACE(state);
    reach();
    const std::string before = Stored(), text = Form().wwDBRichEdit1->Text();
    TypeText("Daddy says I may tidy up");
    TypeKey(VK_RETURN);
    TypeText("yes");
    ASSERT_TRUE(PhotoAlbumForm) << state;
    if (writes) {
      EXPECT_EQ(Form().wwDBRichEdit1->Text(), text + "Daddy says I may tidy up\r\nyes");
      ExpectMessage(txSaveChanges, mbNo);
      Click(*Form().CancelBtn);
    }
    EXPECT_FALSE(Form().CancelBtn->Enabled());
    EXPECT_EQ(Stored(), before) << state;
    EXPECT_EQ(MainForm->CurrentUser, "Anna") << state;
  }
}

TEST_F(Album, IsUsedWithTheKeyboard) {
  Add("a.bmp", "one", clRed, 1500);
  Add("b.bmp", "two", clBlue);
  TypeKey('O', {ssAlt});
  TypeText("1");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Page(), "1 of 2 one");
  TypeKey('Z', {ssAlt});
  TypeKey(VK_RIGHT);
  TypeKey(VK_NEXT);
  EXPECT_GT(Form().ScrollBox1->HorzScrollBar().Position, 0);
  EXPECT_GT(Form().ScrollBox1->VertScrollBar().Position, 100);
  TypeKey('C', {ssAlt});
  TypeText(" more");
  TypeKey('S', {ssCtrl});
  EXPECT_EQ(Page(), "1 of 2 one more");
  EXPECT_EQ(DataModule1->PhotoTable->State(), dsBrowse);

  // An emptied number leads nowhere; a double click opens the number once.
  Click(*Form().NextBtn);
  DoubleClick(*Form().NumLabel);
  TypeKey(VK_DELETE);
  TypeKey(VK_RETURN);
  EXPECT_EQ(Page(), "2 of 2 two");
  DoubleClick(*Form().NumLabel);
  TypeText("1");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Page(), "1 of 2 one more");
}

TEST_F(Album, ChangeBeginsWhereSheHasClicked) {
  Add("a.bmp", "Star won.");
  Click(*Form().ExitBtn);
  Click(*MainForm->PhotoBtn);
  Click(*Form().EditBtn);
  TypeText("!");
  EXPECT_EQ(Page(), "1 of 1 Star won.!") << "behind the text, where she has chosen no place";
  Click(*Form().SaveBtn);
  Form().wwDBRichEdit1->SetSelection(0, 4);
  Click(*Form().EditBtn);
  TypeText("let");
  EXPECT_EQ(Page(), "1 of 1 Starlet won.!");
}

TEST_F(Album, NewAsksAboutAPageThatWasNotSaved) {
  Click(*Form().NewBtn);
  Pick("june.bmp");
  TypeText("Star");
  ExpectMessage(txSaveChanges, mbYes);
  Add("july.bmp", "Luna", clBlue);
  EXPECT_EQ(Page(), "2 of 2 Luna");
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "1 of 2 Star");
}

TEST_F(Album, WhatWasTooLongInACancelledTextHoldsUpNoOtherPage) {
  Add("june.bmp", "Star");
  TypeText(std::string(250, 'o'));
  ExpectMessage(txSaveChanges, mbNo);
  Click(*Form().CancelBtn);
  Add("july.bmp");
  EXPECT_EQ(Page(), "2 of 2 ");
  EXPECT_TRUE(Form().NewBtn->Enabled() && !Form().SaveBtn->Enabled()) << "it is saved";
}

TEST_F(Album, ThePhotoBeforeIsKeptWhereNewWasForgotten) {
  for (const TMsgButton answer : {mbYes, mbNo}) {
    Click(*Form().NewBtn);
    Pick("june.bmp");
    TypeText("Star");
    ExpectMessage(Format(LoadStr(txPhotoForNewPage), "Star"), answer);
    Pick("july.bmp", clBlue);
    TypeText("Luna");
    Click(*Form().SaveBtn);
    EXPECT_EQ(Page(), answer == mbYes ? "2 of 2 Luna" : "3 of 3 StarLuna");
    EXPECT_GT(Shown(clBlue), 0);
  }
  Click(*Form().PrevBtn);
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "1 of 3 Star");
  EXPECT_GT(Shown(clRed), 0);
}

// Change, for one who meant New.
TEST_F(Album, AnotherPhotoOverAStoredOneLeavesBoth) {
  Add("june.bmp", "Star");
  Click(*Form().EditBtn);
  ExpectMessage(Format(LoadStr(txPhotoForNewPage), "Star"), mbYes);
  Pick("july.bmp", clBlue);
  TypeText("Luna");
  Click(*Form().SaveBtn);
  EXPECT_EQ(Page(), "2 of 2 Luna");
  EXPECT_GT(Shown(clBlue), 0);
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "1 of 2 Star");
  EXPECT_GT(Shown(clRed), 0);
}

// Escape there means neither: the photo that was picked goes again.
TEST_F(Album, WhoEscapesFromThatQuestionKeepsThePhoto) {
  Add("june.bmp", "Star");
  Click(*Form().EditBtn);
  AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
  Pick("july.bmp", clBlue);
  TypeText(" wins");
  Click(*Form().SaveBtn);
  EXPECT_EQ(Page(), "1 of 1 Star wins");
  EXPECT_GT(Shown(clRed), 0);
  EXPECT_EQ(ListFolder(PictureDir).size(), 1u);
}

TEST_F(Album, ADamagedPhotoIsReplacedWithoutThatQuestion) {
  Add("june.bmp", "Star");
  WriteFile(PictureDir + "june.bmp", "BM");
  Click(*MainForm->PhotoBtn);
  EXPECT_TRUE(Form().MissingLabel->Showing());
  Click(*Form().EditBtn);
  ExpectMessage(txDeleteOldPicture, mbYes);
  Pick("july.bmp", clBlue);
  Click(*Form().SaveBtn);
  EXPECT_EQ(Page(), "1 of 1 Star");
  EXPECT_GT(Shown(clBlue), 0);
}

TEST_F(Album, AnEmptyLineIsNoDescriptionToKeep) {
  Click(*Form().NewBtn);
  Pick("wrong.bmp");
  TypeKey(VK_RETURN);
  Pick("june.bmp", clBlue);  // no question
  TypeText("Star");
  Click(*Form().SaveBtn);
  EXPECT_EQ(Form().NumLabel->Caption(), "1 of 1");
  EXPECT_GT(Shown(clBlue), 0);
}

TEST_F(Album, SaveLeadsBackToARefusedLetter) {
  Click(*Form().NewBtn);
  Pick("a.bmp");
  TypeText("me ");
  SetClipboardWideText(u"\u2665");
  TypeKey('V', {ssCtrl});
  Click(*Form().SaveBtn);
  EXPECT_EQ(DataModule1->PhotoTable->State(), dsInsert);
  Click(*Form().SaveBtn);
  EXPECT_EQ(DataModule1->PhotoTable->State(), dsBrowse);

  TypeText(std::string(300, 'a'));
  TypeKey('S', {ssCtrl});
  EXPECT_EQ(DataModule1->PhotoTable->State(), dsEdit) << "its end does not fit";
  TypeKey('S', {ssCtrl});
  EXPECT_EQ(DataModule1->PhotoTable->State(), dsBrowse);
}

TEST_F(Album, ShowsWhatAnotherCopyHasAddedWhileItWasClosed) {
  Add("a.bmp", "one");
  Click(*Form().ExitBtn);
  {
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

// Another copy of the program takes the first two of five.
TEST_F(Album, TheArrowsFollowWhatAnotherCopyDeletes) {
  for (const char* name : {"a.bmp", "b.bmp", "c.bmp", "d.bmp", "e.bmp"}) Add(name, name);
  Click(*Form().PrevBtn);
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "3 of 5 c.bmp");
  {
    const TOwned<TEngineTable> other(new TEngineTable(nullptr));
    other->SetDatabaseName(DataModule1->PhotoTable->DatabaseName());
    other->SetTableName("Photos");
    other->Open();
    other->Delete();
    other->Delete();
  }
  Click(*Form().PrevBtn);
  EXPECT_EQ(Page(), "1 of 3 c.bmp");
  Click(*Form().NextBtn);
  Click(*Form().NextBtn);
  EXPECT_EQ(Page(), "3 of 3 e.bmp");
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
  AnswerDialog(std::nullopt);
  background(1);
  EXPECT_EQ(SettingsFile->ReadString("TMainForm", "Anna", ""), "\xFFwall.bmp");
  Choose("Users", "Bob");
  Choose("Users", "Anna");
  EXPECT_EQ(wallpaper(), 0);
  Click(*Form().ExitBtn);
  EXPECT_EQ(wallpaper(), 77);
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
  EXPECT_TRUE(Form().MissingLabel->Showing());
  EXPECT_EQ(Form().MissingLabel->Caption(), "The picture\r\ngone.bmp\r\nis missing or damaged.");
  Click(*Form().EditBtn);
  TypeKey(VK_END);
  TypeText(std::string(260, '!'));
  for (int i = 0; i < 2; ++i) {  // it stays once, for what did not fit
    EXPECT_TRUE(PhotoAlbumForm);
    ExpectMessage(txSaveChanges, mbYes);
    Click(*MainForm->JournalBtn);
  }
  EXPECT_FALSE(PhotoAlbumForm);
  EXPECT_EQ(DataModule1->PhotoTableDesc->AsString(), "Star" + std::string(246, '!'));
}

TEST_F(Album, ARowWithoutAPictureKeepsTheWindowOpen) {
  Click(*Form().NewBtn);
  Click(*Form().wwDBRichEdit1);
  TypeText("Star");
  ExpectMessage(txSaveChanges, mbYes);
  ExpectMessage(txNoPictureToSave);
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Anna");
  ExpectMessage(txSaveChanges, mbNo);
  Choose("Users", "Bob");
  EXPECT_EQ(MainForm->CurrentUser, "Bob");
}

// It belongs to another account.
TEST_F(Album, AWaitingPageThatNobodyMayReadKeepsNoPhotoOut) {
  std::filesystem::create_symlink("gone", DataDir + "Unsaved-2-1");
  Add("a.bmp", "Star");
  EXPECT_EQ(Page(), "1 of 1 Star");
}

TEST_F(Album, NothingIsWrittenBesideAPhotoThatAnotherCopyHasDeleted) {
  SetClipboardText("Luna");
  for (const char* name : {"one", "three", "two", "four"}) Add(name + std::string(".bmp"), name);
  for (int i = 0; i < 3; ++i) Click(*Form().PrevBtn);
  const auto delete_there = [] {
    const TOwned<TEngineTable> other(new TEngineTable(nullptr));
    other->SetDatabaseName(DataModule1->PhotoTable->DatabaseName());
    other->SetTableName(DataModule1->PhotoTable->TableName());
    other->Open();
    other->Delete();
  };
  const std::tuple<int, TShiftState, std::string> ways[] = {
      {VK_DELETE, {}, "1 of 3 three"}, {'V', {ssCtrl}, "1 of 2 two"}, {'C', {ssAlt}, "1 of 1 four"}};
  for (const auto& [key, shift, page] : ways) {
    Form().wwDBRichEdit1->SetFocus();
    delete_there();
    ExpectMessage(LoadStr(txRowChanged));
    TypeKey(key, shift);
    key == 'C' ? TypeText(" Luna") : TypeKey(key, shift);
    EXPECT_EQ(Page(), page);
    EXPECT_EQ(DataModule1->PhotoTable->State(), dsBrowse);
  }
}

}  // namespace
