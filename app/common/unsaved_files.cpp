#include "app/common/unsaved_files.h"

#include "app/common/settings.h"
#include "platform/core/files.h"

namespace {

constexpr const char* Prefix = "Unsaved-";

std::string PrefixOf(std::int64_t user_num) { return Prefix + std::to_string(user_num) + "-"; }

std::vector<std::string> FilesNamed(const std::string& prefix) {
  std::vector<std::string> files;
  for (const TFolderEntry& entry : ListFolder(DataDir))
    if (!entry.Folder && entry.Name.starts_with(prefix)) files.push_back(DataDir + entry.Name);
  return files;
}

}  // namespace

std::vector<std::string> UnsavedFiles() { return FilesNamed(Prefix); }
std::vector<std::string> UnsavedFiles(std::int64_t user_num) { return FilesNamed(PrefixOf(user_num)); }

void WriteUnsavedFile(std::int64_t user_num, const std::string& file, const std::string& text) {
  WriteFile(file.empty() ? DataDir + PrefixOf(user_num) + ExtractFileName(TempFileName()) : file, text);
}

void DeleteUnsavedFiles(std::int64_t user_num) {
  for (const std::string& file : UnsavedFiles(user_num)) DeleteFile(file);
}
