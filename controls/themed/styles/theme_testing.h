#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "controls/themed/styles/theme_service.h"

// A theme library for as long as it lives. It fills every part with ColorOf(part, state), and notes what it is asked.
struct TFakeThemes {
  TFakeThemes();
  ~TFakeThemes();

  static TColor ColorOf(int part, int state) { return RGB(10 * part, 10 * state, 200); }
  int OpenHandles() const { return static_cast<int>(open.size()); }

  std::set<std::string> classes{"BUTTON", "COMBOBOX", "PROGRESS"};  // those that it has
  std::map<themed::HTHEME, std::string> open;
  std::vector<std::string> drawn;  // "BUTTON 1 2": class, part, state; "text Close 1 2"; "edge 6"
  TSize part_size{17, 15};
  bool size_raises = false, windows_themed = false;
};
