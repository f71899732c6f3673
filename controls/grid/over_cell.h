#pragma once

#include "platform/ui/win_control.h"

// The control that stands over the current cell of a grid, or null. While it stands there, it may have the focus in
// place of the grid.
class TwwControlOverCell : public TRef<TWinControl> {
 public:
  explicit TwwControlOverCell(TWinControl& grid) : grid_(grid) {}
  using TRef::operator=;

  bool Visible() const { return *this && Get()->Visible(); }

  // Shows the control there. False: a handler has taken it away.
  bool Place(const TRect& cell);

  // Hides the control; if it has the focus, the grid takes that first. False: the control does not let the focus go,
  // and stays.
  bool Leave();
  bool Leaving() const { return leaving_; }  // handlers that hear of the focus are called meanwhile

 private:
  TWinControl& grid_;
  bool leaving_ = false;
};
