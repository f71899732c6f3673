/*
 * Checks that stored picture names lead to the right file in PictureDir, and that a picture shown
 * by a page survives when another of its name is picked or a deletion is asked for. The first
 * fixture needs nothing but the folders, which it points at a temporary place. The second runs the
 * program with a book open, since PickPicture and DeleteUnusedPicture depend on the rows of
 * PhotoTable.
 */
#include "app/common/picture_files.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "app/common/settings.h"
#include "app/common/writing_testing.h"
#include "platform/core/files.h"
#include "platform/widgets/dialogs.h"

namespace {

struct PictureFiles : testing::Test {
  const std::string folder = TempFileName() + "/";

  PictureFiles() {
    // FindFolders derives PictureDir from the program's file, so the file has to be set first.
    SetProgramFile(folder + "paddora");
    FindFolders();
    ForceDirectories(PictureDir);
  }
  ~PictureFiles() override {
    SetProgramFile("");
    std::filesystem::remove_all(folder);
  }
};

TEST_F(PictureFiles, OfEarlierVersionsAreFound) {
  for (const char* name : {"Star.BMP", "Fl\xC3\xBCgel.jpg"}) WriteFile(PictureDir + name, name);
  EXPECT_EQ(PictureFileOf("C:\\Program Files\\Paddora\\BitMaps\\Star.BMP"), PictureDir + "Star.BMP");
  // The literal is in two pieces because "\xFF" would otherwise take the F of the name as a
  // further hex digit. The stored name has the one-byte letter FC, the file on the disk the same
  // letter in UTF-8, C3 BC.
  EXPECT_EQ(PictureFileOf("\xFF"
                          "Fl\xFCgel.jpg"),
            PictureDir + "Fl\xC3\xBCgel.jpg");
  EXPECT_EQ(PictureFileOf("D:\\Camera\\Star.BMP"), "D:\\Camera\\Star.BMP") << "another picture";
  // A whole path whose file exists stands for itself, although PictureDir has a file of that name.
  WriteFile(folder + "Star.BMP", "another one");
  EXPECT_EQ(PictureFileOf(folder + "Star.BMP"), folder + "Star.BMP");
  EXPECT_EQ(PictureFileOf(""), "");
}

// Bob's page names its picture as another system did, or an earlier version. Anna's camera gives the same name.
struct PictureOfAPage : TWritingTest {};

TEST_F(PictureOfAPage, StaysUnderAnyOfItsNames) {
  ForceDirectories(PictureDir);
  ForceDirectories(folder + "camera");
  TBitmap(9, 9).SaveToFile(PictureDir + "Star.BMP");
  TBitmap(5, 5).SaveToFile(folder + "camera/star.bmp");
  const std::string before = ReadFile(PictureDir + "Star.BMP");
  for (const char* stored : {"\xFFStar.BMP", "\xFFstar.bmp", "C:\\Paddora\\BitMaps\\Star.BMP"}) {
    SCOPED_TRACE(stored);
    TmeEngineTable& photos = *DataModule1->PhotoTable;
    photos.Append();
    photos.SetFieldValues("UserNum;Photo", {2, stored});
    photos.Post();
    TOpenPictureDialog dialog(nullptr);
    AnswerDialog(folder + "camera/star.bmp");
    EXPECT_EQ(PickPicture(dialog), PictureDir + "star (2).bmp");
    // Asked for in yet another case, the file must still count as shown, and so stay.
    DeleteUnusedPicture("\xFFSTAR.bmp");
    EXPECT_EQ(ReadFile(PictureDir + "Star.BMP"), before);
    // Frees the name, so that the next round gets "(2)" again.
    DeleteFile(PictureDir + "star (2).bmp");
    photos.CancelRange();
    photos.First();
    photos.Delete();
  }
}

}  // namespace
