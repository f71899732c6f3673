#include "app/journal/unsaved_entry.h"

#include <sstream>
#include <vector>

#include "app/common/settings.h"
#include "platform/core/files.h"

namespace {

std::string PrefixOf(std::int64_t user_num) { return "Unsaved-" + std::to_string(user_num) + "-"; }

std::vector<std::string> FilesOf(std::int64_t user_num) {
  std::vector<std::string> files;
  for (const TFolderEntry& entry : ListFolder(DataDir))
    if (!entry.Folder && entry.Name.starts_with(PrefixOf(user_num))) files.push_back(DataDir + entry.Name);
  return files;
}

}  // namespace

std::uint64_t FingerprintOf(const std::string& text) { return std::hash<std::string>()(text) | 1; }

void KeepUnsavedEntry(std::int64_t user_num, const TUnsavedEntry& entry) {
  const std::string file =
      entry.File.empty() ? DataDir + PrefixOf(user_num) + ExtractFileName(TempFileName()) : entry.File;
  WriteFile(file, std::to_string(static_cast<int>(entry.Date)) + " " + std::to_string(entry.Base) + "\n" + entry.Text);
}

std::optional<TUnsavedEntry> FindUnsavedEntry(std::int64_t user_num) {
  for (const std::string& file : FilesOf(user_num)) {
    const std::string bytes = ReadFile(file);
    const std::size_t line_end = bytes.find('\n');
    int day = 0;
    std::uint64_t base = 0;
    if (line_end != bytes.npos && std::istringstream(bytes.substr(0, line_end)) >> day >> base)
      return TUnsavedEntry{static_cast<TDateTime>(day), base, bytes.substr(line_end + 1), file};
  }
  return {};
}

void DeleteUnsavedEntries(std::int64_t user_num) {
  for (const std::string& file : FilesOf(user_num)) DeleteFile(file);
}
