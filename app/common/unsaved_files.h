#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What a rider was writing when the program had to end and nobody could be asked. Only she may store it in the book, so
// it waits in a file of DataDir until she opens the window again: "Unsaved-", her number, "-" and a unique name. What
// is in the file says whose it is: an entry of the journal (app/journal/unsaved_entry.h), a page of the
// album (app/album/unsaved_page.h) or a visit (app/shows/unsaved_visit.h).
//
// All of these raise EFileError.
std::vector<std::string> UnsavedFiles();  // of all riders
std::vector<std::string> UnsavedFiles(std::int64_t user_num);
void WriteUnsavedFile(std::int64_t user_num, const std::string& file,
                      const std::string& text);  // without `file`, a new one
void DeleteUnsavedFiles(std::int64_t user_num);
