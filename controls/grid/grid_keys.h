#pragma once

#include "platform/ui/input.h"

class TwwCustomDBGrid;

// Watches the keys while the focus is in a grid or in a control over one of its cells, and gives the grid those that
// leave the cell.
struct TwwGridKeys {
  static void Watch();  // from now on
  static bool Take(TwwCustomDBGrid& grid, TWinControl& focused, int key, TShiftState shift);

  static void Press(TWinControl& control, int key, TShiftState shift = {});  // as if it had been pressed there

  // The one rule, for the grid's own editor and for any other control.
  static bool LeavesCell(TwwCustomDBGrid& grid, const TWinControl& focused, int key, TShiftState shift);
};
