#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "app/common/unsaved_files.h"

// A page of the album that was being written when the program had to end: it waits in a file
// (app/common/unsaved_files.h) until its rider opens her album. Photo and Desc are as in the fields of that name.
struct TUnsavedPage {
  std::string Photo, Desc;
  std::string PhotoBefore = {}, DescBefore = {};  // of the page that was being changed; a new one has no photo
  bool Copied = false;                            // Photo was, when it was chosen
  std::string Replaced = {}, Unwanted = {};       // pictures that go when the page is stored, named like Photo
  TUnsavedFile File = {};
};

// Both raise EFileError.
TUnsavedFile KeepUnsavedPage(std::int64_t user_num, const TUnsavedPage& page);  // in its File, or in a new one
std::optional<TUnsavedPage> FindUnsavedPage(std::int64_t user_num);             // one of hers; its file stays
