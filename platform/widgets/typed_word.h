#pragma once

#include <algorithm>
#include <string>

#include "platform/graphics/color.h"
#include "platform/ui/input.h"

// The letters with which somebody looks for a row of a list. Behind a pause the next one begins another word.
class TTypedWord {
 public:
  std::string Text() const { return PressTime() - at_ > TMetrics::SearchPause ? "" : text_; }
  void SetText(std::string text) {
    text_ = std::move(text);
    at_ = PressTime();
  }
  void TakeBack() { SetText(Text().substr(0, Text().size() - 1)); }  // a slip; the next letter goes on from there
  void Clear() { text_.clear(); }

  // Adds a letter, and answers the row that is meant when `at` is the chosen one; -1: none. A word goes on from the row
  // that it has come to; the same letter again means the next row with it. `find` answers the first row from one on,
  // and round the end, that begins with a text, or -1.
  template <class F>
  int Search(char letter, int at, F&& find) {
    const std::string word = Text() + letter;
    if (word == " ") return -1;  // a word begins with a letter
    SetText(word);
    const int found = word.size() > 1 ? find(word, std::max(at, 0)) : -1;
    const bool one_letter = word.find_first_not_of(letter) == std::string::npos;
    return found < 0 && one_letter ? find(std::string(1, letter), at + 1) : found;
  }

 private:
  std::string text_;
  TPressTime at_;
};
