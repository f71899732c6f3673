#pragma once

#include "platform/ui/control.h"

// For a control whose accessible items (TWinControl::AccessibleItem) open and close or have a box to tick: what a
// screen reader says of them besides their text.
class TAccessibleOutline {
 public:
  struct TState {
    bool Expandable = false, Expanded = false;
    TCheckMark Check = cmNone;
    int Level = 0;
  };
  virtual TState OutlineState(int index) const = 0;

 protected:
  ~TAccessibleOutline() = default;
};
