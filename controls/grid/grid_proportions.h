#pragma once

#include "controls/grid/data_grid.h"

// Columns that together fill the grid, with dgProportionalColResize: each keeps its share of the width. Their widths
// are whole characters, and go into Selected.
class TwwCustomDBGrid::TProportions {
 public:
  explicit TProportions(TwwCustomDBGrid& grid) : grid_(grid) {}

  void Forget() { widths_.clear(); }  // those of Selected count again
  void Note();                        // those that show are to stay
  void Fill();                        // gives each column its share

  // While a border is dragged, and while the grid gets another width: the columns up to this one keep their widths, and
  // the others share what is left.
  struct TBorder {
    int Col = -1;         // -1: all columns share
    int WidthBefore = 0;  // of that column, if it is dragged; 0: it is not
  };
  TBorder Border;

 private:
  void FillGroup();
  void SetWidth(int col, int width);
  int LeastWidth() const { return 2 * TextWidth(grid_.Font(), "0") + CellMargin; }

  TwwCustomDBGrid& grid_;
  std::vector<int> widths_;  // by column
};
