#pragma once

#include <cstdint>
#include <string>

#include "platform/core/os_file.h"

// Earlier versions kept the file "Undo.journal" beside the tables. If it holds a change that was cut off, its old
// contents go back into the tables; then the file is deleted. `folder` ends with a slash.
void PutBackFormerJournal(const std::string& folder);

// Opens a file that a journal names. Never one outside its folder: a journal may come from anybody. False: it is gone.
bool OpenNamedFile(TOSFile& file, const std::string& folder, const std::string& name);

// Of the sections in both kinds of journal.
std::uint64_t JournalChecksum(const std::uint8_t* data, std::size_t size, std::uint64_t seed);
