#pragma once

class TWinControl;

// What a grid needs to know of a control over its cell that opens a detail below the record: the expand button. The
// grid shows such a control also when it cannot edit, and closes the detail when it moves, scrolls or is laid out.
class TwwCellExpander {
 public:
  virtual ~TwwCellExpander() = default;

  virtual TWinControl* OpenDetail() const = 0;  // null while collapsed
  virtual void SetExpanded(bool expanded) = 0;
  virtual bool Toggling() const = 0;  // what happens to the grid now is its own doing

  bool PaintingOpenCopy = false;  // the grid paints its picture into the row that is open
};
