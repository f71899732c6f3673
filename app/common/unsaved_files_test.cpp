#include "app/common/unsaved_files.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "app/common/settings.h"
#include "platform/core/files.h"

namespace {

TEST(UnsavedFiles, BelongToOneRider) {
  const std::string folder = TempFileName() + "/";
  ForceDirectories(folder);
  const std::string before = std::exchange(DataDir, folder);
  for (const int rider : {1, 12}) WriteUnsavedFile(rider, "", "Star");
  EXPECT_EQ(UnsavedFiles(1).size(), 1u);
  DeleteUnsavedFiles(1);
  EXPECT_EQ(UnsavedFiles(12), UnsavedFiles());
  EXPECT_EQ(UnsavedFiles().size(), 1u);
  DataDir = before;
  std::filesystem::remove_all(folder);
}

}  // namespace
