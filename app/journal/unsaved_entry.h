#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "app/common/unsaved_files.h"
#include "platform/core/datetime.h"

// An entry that was being written when the program had to end: it waits in a file (app/common/unsaved_files.h) until
// its rider opens her journal. The file's first line holds Date, Base and Caret, the rest is Text.
struct TUnsavedEntry {
  TDateTime Date = 0;
  std::uint64_t Base = 0;  // FingerprintOf the stored text that was being changed; 0: a new entry
  std::string Text;        // as in the field Memo
  TUnsavedFile File = {};
  int Caret = 0;  // where she was writing
};

std::uint64_t FingerprintOf(const std::string& text);  // never 0

// All of these raise EFileError.
TUnsavedFile KeepUnsavedEntry(std::int64_t user_num, const TUnsavedEntry& entry);  // in its File, or in a new one
std::optional<TUnsavedEntry> FindUnsavedEntry(std::int64_t user_num);              // one of hers; its file stays
