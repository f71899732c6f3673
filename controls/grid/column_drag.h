#pragma once

#include "controls/grid/data_grid.h"
#include "platform/ui/timer.h"

// A title on its way to another place, from the press on. It is dragged once the mouse has gone a little way.
struct TwwCustomDBGrid::TColumnDrag {
  TColumnDrag(int column, TPoint pressed) : from(column), start(pressed), at(pressed) {}

  int from;          // data columns
  TPoint start, at;  // of the mouse
  bool moving = false;
  bool group = false;   // the whole group goes, held at the common title
  bool within = false;  // a column under a common title, which it cannot leave
  bool leftwards = false;
  TRect title;                                // what is dragged, where it was
  TOwned<TTimer> timer{new TTimer(nullptr)};  // scrolls at the edges
};

// The hint that shows a cell's whole text.
struct TwwCustomDBGrid::TCellHint {
  TPoint cell;
  int ticks = 0;
  TOwned<TwwGridHintWindow> window;  // null: the cell needs none
  TOwned<TTimer> timer{new TTimer(nullptr)};
};
