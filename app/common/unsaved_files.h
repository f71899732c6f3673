#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class TFileStream;

// What a rider was writing when the program had to end and nobody could be asked. Only she may store it in the book, so
// it waits in a file of DataDir until she opens the window again: "Unsaved-", her number, "-" and a unique name. What
// is in the file says whose it is: an entry of the journal (app/journal/unsaved_entry.h), a page of the
// album (app/album/unsaved_page.h) or a visit (app/shows/unsaved_visit.h). An entry begins with two numbers, all others
// with a word of their own.
//
// All of these raise EFileError, but for ForgetUnsavedFile.

// One of them. As long as it is held, no other copy of the program is offered it.
using TUnsavedFile = std::shared_ptr<TFileStream>;

// The first of hers that nobody holds and that `read` knows by its text; null: there is none.
TUnsavedFile FindUnsavedFile(std::int64_t user_num, const std::function<bool(const std::string& text)>& read);

// In the place of `file`; without one in a new file.
TUnsavedFile WriteUnsavedFile(std::int64_t user_num, const TUnsavedFile& file, const std::string& text);
void ForgetUnsavedFile(TUnsavedFile& file);  // what was in it is stored, or given up

std::vector<std::string> UnsavedFiles();  // of all riders
std::vector<std::string> UnsavedFiles(std::int64_t user_num);
void DeleteUnsavedFiles(std::int64_t user_num);
