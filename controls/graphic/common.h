#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/strings.h"
#include "platform/ui/control.h"

// What several controls of this folder need, and no other suite.

constexpr std::string_view fcVersion = "4000.01";

// --- Who hosts the control: suites know each other's classes by name --------------------------------------------

bool fcIsInGrid(const TControl& control);           // "TCustomGrid"
bool fcIsInFocusedDBGrid(const TControl& control);  // "TwwDBGrid" with the focus
bool fcIsInDataInspector(const TControl& control);  // "TwwDataInspector"
int fcGetDBGridOptions(const TControl& control);    // the first eight of the grid's Options, one bit each; 0 elsewhere
bool fcIsDesigning(const TControl& control);        // its form is being designed, or itself when it has none

// The published properties of type Boolean, in the order of their tables.
std::vector<std::string_view> fcGetBooleanPropNames(const TObject& object);

// Copies all that an object of settings publishes from another of its class.
void fcAssignPublished(TObject& target, const TObject& source);

// --- Lists of lines like "clRed=0000FF" -----------------------------------------------------------------------

std::string fcListName(const TStrings& list, int index);   // before the first "="; empty for -1
std::string fcListValue(const TStrings& list, int index);  // behind the first "=", or all of a line without one
TColor fcListColor(const TStrings& list, int index);       // raises EConvertError for a value that is no hex number
int fcIndexOfListValue(std::string_view value, const TStrings& list);  // letter for letter; -1: none
int fcIndexOfListName(std::string_view name, const TStrings& list);    // in any letter case; -1: none

// Sorts the texts of the lines `low` to `high`; the objects beside them stay where they are. Equal texts may change
// their order, always in the same way.
using TfcCompare = std::function<int(const std::string& a, const std::string& b)>;
void fcQuickSortList(TStrings& list, int low, int high, const TfcCompare& compare);

// --- Words ----------------------------------------------------------------------------------------------------

enum TfcTokenOption {
  fcSkipBlanks,   // before the token
  fcQuoted,       // a text in double quotes is one token,
  fcStripQuotes,  // without them
  fcTakeBlanks    // only control characters and delimiters end a token
};

// The token at `position`, which counts from 1 and moves behind it; empty at the end. A blank or a delimiter is a token
// of its own, except behind a word of one character, which swallows it.
std::string fcGetToken(std::string_view text, int& position, TSet<TfcTokenOption> options, std::string_view delimiters);

// --- Colours --------------------------------------------------------------------------------------------------

int fcMaxColorComponent(TColor color);
std::string fcBytesToHex(int first, int second, int third);  // six digits, small letters
std::string fcColorToRGBText(TColor color);                  // "RGB: 255, 0, 0"

// --- Pictures -------------------------------------------------------------------------------------------------

// Side by side from the canvas's corner on, over the width and height of the rectangle.
void fcTileGraphic(const TGraphic& graphic, TCanvas& canvas, const TRect& rect);

// The largest place in the rectangle that has the picture's proportions: at its top left corner, or in the middle.
// Empty when the rectangle or the picture is.
TRect fcProportionalRect(const TRect& rect, int width, int height);
TRect fcProportionalCenterRect(const TRect& rect, int width, int height);
