#pragma once

#include <string>
#include <string_view>

#include "platform/core/set.h"

// Cutting up the short lines in which data controls keep their settings: "Name<TAB>30<TAB>Horse", "UserNum;Date".
// Most of it is done with Split, SameText, Trim and ReplaceText of platform/core/text.h; here is what they lack.
// Positions count from 0.

// The part of the text from `pos` to the next separator, and moves `pos` behind that; -1 after the last part.
//
//   for (int pos = 0; pos >= 0;) Use(GetNextToken("a;b;", ';', pos));   // "a", "b", ""
//
// A separator of several letters is a word between blanks, in any letter case: "x or y" has two parts at "or".
std::string GetNextToken(std::string_view text, std::string_view separator, int& pos);
std::string GetNextToken(std::string_view text, char separator, int& pos);

enum TScanOption {
  scSkipBlanks,   // first, and tabs
  scQuoted,       // a token in double quotes runs to the next one, quotes included
  scStripQuotes,  // of such a token
  scWithBlanks    // blanks are ordinary characters of a token
};
using TScanOptions = TSet<TScanOption>;

// The next word, or a delimiter by itself: "ab;c" is "ab", ";", "c". Behind a word of one letter the character that
// ends it is passed over: "a;c" is "a", "c". Empty at the end of the text.
std::string ScanToken(std::string_view text, int& pos, TScanOptions options, std::string_view delimiters);

// Without the characters of that set at the end.
std::string_view TrimRightChars(std::string_view text, std::string_view characters);

// The name of a file without its folder, up to its first dot: "/opt/app.setup.exe" is "app", "/opt/app" too.
std::string ExtractFileBaseName(std::string_view file_name);
