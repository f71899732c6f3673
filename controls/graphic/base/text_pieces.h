#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/core/set.h"
#include "platform/core/strings.h"
#include "platform/graphics/color.h"

// The suite's routines for texts and lists of them. Positions in a text count from 1, and 0 is none; lines and pieces
// count from 0.

void fcTrimLeftBlanks(std::string& text);  // blanks and tabs, nothing else
void fcTrimRightBlanks(std::string& text);
void fcTrimBlanks(std::string& text);
std::string fcReplaceAll(std::string_view text, std::string_view from, std::string_view to);
std::string fcStripAccelerators(std::string_view text);  // "&&" becomes "&", every other "&" goes

std::string fcCopyRange(std::string_view text, int from, int upto);  // without `upto`; 0: to the end
int fcPosFrom(std::string_view part, std::string_view text, int start);

// Occurrences may overlap. fcPosNth counts them from 0. An empty text has no pieces, and one that is not there is
// empty.
int fcPosNth(std::string_view part, std::string_view text, int number);
int fcCountPieces(std::string_view text, std::string_view separator);
std::string fcGetPiece(std::string_view text, std::string_view separator, int index);

// --- Words ----------------------------------------------------------------------------------------------------

enum TfcTokenOption {
  fcSkipBlanks,   // before the token
  fcQuoted,       // a text in double quotes is one token,
  fcStripQuotes,  // without them
  fcTakeBlanks    // only control characters and delimiters end a token
};

// The token at `position`, which moves behind it; empty at the end. A blank or a delimiter is a token of its own,
// except behind a word of one character, which swallows it.
std::string fcGetToken(std::string_view text, int& position, TSet<TfcTokenOption> options, std::string_view delimiters);

// --- Lists of lines like "clRed=0000FF" -----------------------------------------------------------------------

inline std::string fcGetString(const TStrings& list, int index) { return list.Get(index); }
std::string fcListName(const TStrings& list, int index);   // before the first "="; empty for -1
std::string fcListValue(const TStrings& list, int index);  // behind the first "=", or all of a line without one
TColor fcListColor(const TStrings& list, int index);       // raises EConvertError for a value that is no hex number
int fcIndexOfListValue(std::string_view value, const TStrings& list);  // letter for letter; -1: none
int fcIndexOfListName(std::string_view name, const TStrings& list);    // in any letter case; -1: none

// Sorts the texts of the lines `low` to `high`; the objects beside them stay where they are. Equal texts may change
// their order, always in the same way.
using TfcCompare = std::function<int(const std::string& a, const std::string& b)>;
void fcQuickSortList(TStrings& list, int low, int high, const TfcCompare& compare);
