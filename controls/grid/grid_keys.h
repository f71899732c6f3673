#pragma once

#include "platform/ui/input.h"

class TwwCustomDBGrid;

// Watches the keys while the focus is in a grid or in a control over one of its cells, and gives the grid those that
// leave the cell.
struct TwwGridKeys {
  static void Enter(TwwCustomDBGrid& grid);
  static void Leave(TwwCustomDBGrid& grid);
  static bool Take(TwwCustomDBGrid& grid, TWinControl& focused, int key, TShiftState shift);
};
