#pragma once

#include "controls/grid/data_grid.h"
#include "platform/ui/timer.h"

// The hint that shows a cell's whole text over it, where the cell has no room for all of it (dgShowCellHint). It goes
// when the mouse leaves the cell, and after a while.
class TwwCustomDBGrid::TCellHint {
 public:
  explicit TCellHint(TwwCustomDBGrid& grid) : grid_(grid) {}

  void Track(TPoint cell);  // the mouse is there now
  void Hide();
  bool MouseOnCell() const;  // whose hint shows, and which the hint covers

 private:
  // The cell under the mouse, also when it needs no hint.
  struct TTracked {
    TPoint Cell;
    int Ticks = 0;
    TOwned<TwwGridHintWindow> Window;  // null: the cell needs none
    TOwned<TTimer> Timer{new TTimer(nullptr)};
  };

  void Show(const std::string& text, const TFont& font, TAlignment alignment);
  void Tick();

  TwwCustomDBGrid& grid_;
  std::unique_ptr<TTracked> tracked_;
};
