#include "app/common/unsaved_files.h"

#include "app/common/settings.h"
#include "platform/core/files.h"

namespace {

std::string PrefixOf(std::int64_t user_num) { return "Unsaved-" + std::to_string(user_num) + "-"; }

}  // namespace

std::vector<std::string> UnsavedFiles(std::int64_t user_num) {
  std::vector<std::string> files;
  for (const TFolderEntry& entry : ListFolder(DataDir))
    if (!entry.Folder && entry.Name.starts_with(PrefixOf(user_num))) files.push_back(DataDir + entry.Name);
  return files;
}

void WriteUnsavedFile(std::int64_t user_num, const std::string& file, const std::string& text) {
  WriteFile(file.empty() ? DataDir + PrefixOf(user_num) + ExtractFileName(TempFileName()) : file, text);
}

void DeleteUnsavedFiles(std::int64_t user_num) {
  for (const std::string& file : UnsavedFiles(user_num)) DeleteFile(file);
}
