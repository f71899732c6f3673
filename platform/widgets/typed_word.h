#pragma once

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

 private:
  std::string text_;
  TPressTime at_;
};
