#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/ui/input.h"

class TDataSet;
class TwwDBEdit;
class TWinControl;

// Nobody sees a blank before a name, two within it, or a hard one, and it would stand beside the same name without.
std::string NameAsSeen(std::string_view typed);

bool WritesName(char key);  // a letter, or the Ctrl+V that pastes one

// Whoever types on in a name that is there replaces none of it, also when Escape has taken a slip back or Tab has led
// there again: the caret goes behind it.
void GoBehindName(TwwDBEdit& name);

// For windows without a field: who writes there has missed the button that opens one. What `open` shows takes the key,
// and before it the text `before`.
void WriteThere(char& key, const std::function<void()>& open, const std::string& before = "");

// This key is the first of a name, and the list has none yet: who types here means a new one.
bool BeginsName(char key, const TDataSet& names);

// For a list of names that has the focus and stands in their order: goes to the name that is typed, or to the first one
// that begins so. Where there is none, the list stays and says so, and the next Ok leads back to it
// (platform/ui/refusal.h).
// Backspace takes a letter back. Who has gone to another row meanwhile begins a new name.
class TNameSearch {
 public:
  void Type(char key, TWinControl& list, TDataSet& names);  // for the list's OnKeyPress

 private:
  std::string typed_, found_;  // found_: the row where that led
  TPressTime last_;            // when a key was typed here
};
