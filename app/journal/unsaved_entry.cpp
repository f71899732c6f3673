/*
 * Writes an unfinished journal entry as text, a line of three numbers and then the entry's own
 * text, and reads it back by the same layout.
 */
#include "app/journal/unsaved_entry.h"

#include <sstream>

// Setting the lowest bit keeps 0 free to mean a new entry: hashes 6 and 7 both give 7.
std::uint64_t FingerprintOf(const std::string& text) { return std::hash<std::string>()(text) | 1; }

TUnsavedFile KeepUnsavedEntry(std::int64_t user_num, const TUnsavedEntry& entry) {
  return WriteUnsavedFile(user_num, entry.File,
                          std::to_string(static_cast<int>(entry.Date)) + " " + std::to_string(entry.Base) + " " +
                              std::to_string(entry.Caret) + "\n" + entry.Text);
}

std::optional<TUnsavedEntry> FindUnsavedEntry(std::int64_t user_num) {
  TUnsavedEntry entry;
  entry.File = FindUnsavedFile(user_num, [&](const std::string& text) {
    const std::size_t line_end = text.find('\n');
    std::istringstream line(text.substr(0, line_end));
    // Without a line break or the first two numbers the text is not taken for an entry.
    if (line_end == text.npos || !(line >> entry.Date >> entry.Base)) return false;
    if (!(line >> entry.Caret)) entry.Caret = static_cast<int>(text.size());  // a file of an older program
    // Only the first line break separates, so Text may hold more of them.
    entry.Text = text.substr(line_end + 1);
    return true;
  });
  return entry.File ? std::optional(entry) : std::nullopt;
}
