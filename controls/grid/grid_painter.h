#pragma once

#include "controls/grid/data_grid.h"

// Paints a grid as it is now, so that any part painted alone looks as it does in the whole. It holds nothing from one
// frame to the next, and asks the grid what a cell shows: what a descendant or a handler may change goes through the
// grid's own functions (DrawCell, DrawDataCell, IsHighlightCell, DoCalcCellColors ...).
//
// Canvases are mirrored in a right-to-left grid: the first column is always at the left.
class TwwCustomDBGrid::TPainter {
 public:
  explicit TPainter(TwwCustomDBGrid& grid) : grid_(grid) {}

  void Paint(TCanvas& whole);                  // a frame
  TCanvas* Canvas() const { return canvas_; }  // what is painted on now; null between frames

  void DrawCell(TCanvas& canvas, int col, int row, const TRect& rect, TGridDrawState state);
  void DrawDataCell(TCanvas& canvas, TwwCustomDrawGridCellInfo& cell);

  // The title of a column, or with `group` the one that it has in common with its neighbours.
  void DrawTitlePart(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, const TRect& rect,
                     const std::string& group);

 private:
  // A frame
  void DrawCells(TCanvas& canvas);
  void DrawBelowCell(TCanvas& canvas, const TRect& rect, bool fixed);
  void DrawPad(TCanvas& canvas);
  void DrawRowFocus(TCanvas& canvas);
  void DrawFooter(TCanvas& canvas);
  void DrawFooterCell(TCanvas& canvas, int data_col, const TRect& rect);
  bool HasRowToType() const;

  // A cell
  void DrawTitle(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell);
  void DrawIndicator(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell);
  bool IsCurrentCell(const TwwCustomDrawGridCellInfo& cell) const;
  bool ChooseColors(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool highlight);
  void FillCell(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool highlight, bool colored);
  void DrawContents(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool highlight);
  void DrawCheckBoxCell(TCanvas& canvas, const TRect& rect, bool checked, bool read_only);
  void DrawBitmapCell(TCanvas& canvas, const TRect& rect, TField& field, const std::string& parameters);
  void DrawImageIndexCell(TCanvas& canvas, const TRect& rect, const TField& field, const std::string& parameters);

  // Lines and backgrounds
  TRect OuterRect(const TRect& cell) const;  // with the lines after it
  void DrawLines(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool single, bool highlight);
  void DrawRaisedCell(TCanvas& canvas, const TRect& rect, bool pressed, bool top = true, bool bottom = true);
  void FillData(TCanvas& canvas, const TRect& rect, int data_row);
  void FillFixed(TCanvas& canvas, const TRect& rect, int data_row, TColor color);
  void CopyPicture(TCanvas& canvas, const TRect& rect, const TBitmap& picture);
  bool IsAlternateRow(int data_row, TwwAlternatingRowRegion region) const;

  TwwCustomDBGrid& grid_;
  TCanvas* canvas_ = nullptr;
  TPoint part_corner_;  // of what is being painted, when the canvas is only a part of the grid
};
