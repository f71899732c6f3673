#pragma once

#include <cstdint>
#include <string>

class TDataSet;
class TWinControl;

// For a list of names that has the focus and stands in their order: goes to the first one that begins with what is
// typed. Where there is none, the list stays and says so, and the next Ok leads back to it (platform/ui/refusal.h).
class TNameSearch {
 public:
  void Type(char key, TWinControl& list, TDataSet& names);  // of OnKeyPress

 private:
  std::string typed_;
  std::int64_t last_ = 0;  // key
};
