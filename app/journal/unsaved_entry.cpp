#include "app/journal/unsaved_entry.h"

#include <sstream>

#include "app/common/unsaved_files.h"
#include "platform/core/files.h"

std::uint64_t FingerprintOf(const std::string& text) { return std::hash<std::string>()(text) | 1; }

void KeepUnsavedEntry(std::int64_t user_num, const TUnsavedEntry& entry) {
  WriteUnsavedFile(user_num, entry.File,
                   std::to_string(static_cast<int>(entry.Date)) + " " + std::to_string(entry.Base) + "\n" + entry.Text);
}

std::optional<TUnsavedEntry> FindUnsavedEntry(std::int64_t user_num) {
  for (const std::string& file : UnsavedFiles(user_num)) {
    const std::string bytes = ReadFile(file);
    const std::size_t line_end = bytes.find('\n');
    int day = 0;
    std::uint64_t base = 0;
    if (line_end != bytes.npos && std::istringstream(bytes.substr(0, line_end)) >> day >> base)
      return TUnsavedEntry{static_cast<TDateTime>(day), base, bytes.substr(line_end + 1), file};
  }
  return {};
}
