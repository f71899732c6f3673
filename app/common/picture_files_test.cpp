#include "app/common/picture_files.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "app/common/settings.h"
#include "platform/core/files.h"

namespace {

struct PictureFiles : testing::Test {
  const std::string folder = TempFileName() + "/";

  PictureFiles() {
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
  EXPECT_EQ(PictureFileOf("\xFF"
                          "Fl\xFCgel.jpg"),
            PictureDir + "Fl\xC3\xBCgel.jpg");
  EXPECT_EQ(PictureFileOf("D:\\Camera\\Star.BMP"), "D:\\Camera\\Star.BMP") << "another picture";
  WriteFile(folder + "Star.BMP", "another one");
  EXPECT_EQ(PictureFileOf(folder + "Star.BMP"), folder + "Star.BMP");
  EXPECT_EQ(PictureFileOf(""), "");
}

}  // namespace
