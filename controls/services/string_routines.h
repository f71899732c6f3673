#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/core/set.h"
#include "platform/core/strings.h"

// These functions take apart the short lines in which data controls keep their settings: "Name<TAB>30<TAB>Horse",
// "UserNum;Date". They stand beside Split, SameText and ReplaceText of platform/core/text.h. Positions count from 0.

// Answers the part of the text from `pos` to the next separator, and moves `pos` behind it. After the last part `pos`
// is -1.
//
//   for (int pos = 0; pos >= 0;) Use(GetNextToken("a;b;", ';', pos));   // "a", "b", ""
//
// A separator of several letters is a word between blanks, in any letter case: "x or y" has two parts at "or".
std::string GetNextToken(std::string_view text, std::string_view separator, int& pos);
std::string GetNextToken(std::string_view text, char separator, int& pos);

enum TScanOption {
  scSkipBlanks,   // blanks and tabs before the word are passed over
  scQuoted,       // a word that begins with a double quote runs to the next one, quotes included
  scStripQuotes,  // such a word loses its quotes
  scWithBlanks    // blanks are ordinary characters of a word
};
using TScanOptions = TSet<TScanOption>;

// Answers the next word, or a delimiter by itself: "ab;c" is "ab", ";", "c". Behind a word of one letter the character
// that ends it is passed over: "a;c" is "a", "c". Empty at the end of the text.
std::string ScanToken(std::string_view text, int& pos, TScanOptions options, std::string_view delimiters);

// Answers the next part of an SQL text in capital letters: a word, a sign, or a text with its quotes. Empty at the end,
// and at a quote that nothing closes, where `pos` stays.
std::string GetNextSQLToken(std::string_view text, int& pos);

// The lines with blanks between them, or with line ends; none after the last one.
std::string StringsToPChar(const TStrings& lines, bool space_separated);

// What was pushed last comes first. An empty stack answers an empty text, or null.
template <class T>
class TStack {
 public:
  int Count() const { return static_cast<int>(items_.size()); }
  void Push(T item) { items_.push_back(std::move(item)); }
  T Pop() {
    if (items_.empty()) return {};
    T item = std::move(items_.back());
    items_.pop_back();
    return item;
  }

 private:
  std::vector<T> items_;
};
using TStackStr = TStack<std::string>;
using TStackPtr = TStack<TObject*>;  // the objects are not its own

// Without the characters of that set at the beginning, or at the end.
std::string_view TrimLeftChars(std::string_view text, std::string_view characters);
std::string_view TrimRightChars(std::string_view text, std::string_view characters);
std::string_view TrimSpacesAndTabs(std::string_view text);  // at both ends; line ends stay

// What stands before and behind the first such character. Both are empty when there is none.
std::string_view TextBeforeChar(std::string_view text, char character);
std::string_view TextAfterChar(std::string_view text, char character);
int CountChar(std::string_view text, char character);

// The link is a mail address without its "mailto:": the "@" comes before the first dot, and something before the "@".
bool IsBareMailAddress(std::string_view link);

// The name of a file without its folder, up to its first dot: "/opt/app.setup.exe" is "app", "/opt/app" too.
std::string ExtractFileBaseName(std::string_view file_name);
