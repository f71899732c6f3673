#pragma once

#include <string>

class TMemIniFile;

// The visit that is being written becomes rows of a TUnsavedWork (app/common/unsaved_files.h), and is read from them.
void WriteVisit(TMemIniFile& rows, const std::string& show);
std::string ReadVisit(const TMemIniFile& rows);  // begins to write the visit again; answers the show's name
