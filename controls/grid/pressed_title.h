#pragma once

#include "controls/grid/data_grid.h"
#include "platform/ui/timer.h"

// The title that the mouse holds down, if there is one. It is a button with TitleButtons, and with dgColumnResize it
// can be dragged to another place: a column under a common title within its group, the common title with the whole
// group.
class TwwCustomDBGrid::TPressedTitle {
 public:
  explicit TPressedTitle(TwwCustomDBGrid& grid) : grid_(grid) {}

  void Press(TPoint cell, TPoint at);
  bool CanBeDragged() const { return drag_ != nullptr; }
  void DragTo(TPoint at);
  void Release(TPoint at);  // drops what was dragged; else a button tells that it was clicked
  void Cancel();

  bool LooksPressed(int data_col, bool group) const;
  void DrawDragged(TCanvas& canvas);  // the title below the mouse, and arrows where it would go

 private:
  // A title on its way to another place, from the press on.
  struct TDrag {
    TDrag(int column, TPoint pressed) : From(column), Start(pressed), At(pressed) {}

    int From;                                   // data column
    TPoint Start, At;                           // where the mouse was pressed, and where it is
    bool Moving = false;                        // the mouse has gone a little way
    bool Group = false;                         // the whole group goes, held at the common title
    bool Within = false;                        // a column under a common title, which it cannot leave
    bool Leftwards = false;                     // the mouse's last way
    TRect Title;                                // what is dragged, where it was
    TOwned<TTimer> Timer{new TTimer(nullptr)};  // scrolls at the edges
  };

  void ScrollDragged();
  int DropTarget() const;  // the data column in whose place it would go; -1: nowhere
  void DropColumn();

  TwwCustomDBGrid& grid_;
  int column_ = -1;        // the data column whose title is pressed as a button; -1: none
  bool on_group_ = false;  // the press was on the common title above it
  std::unique_ptr<TDrag> drag_;
};
