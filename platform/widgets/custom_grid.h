#pragma once

#include "platform/core/undisturbed.h"
#include "platform/graphics/style.h"
#include "platform/ui/scroll.h"
#include "platform/widgets/mask_edit.h"

enum TGridOption {
  goFixedVertLine,
  goFixedHorzLine,
  goVertLine,
  goHorzLine,
  goRowSizing,
  goColSizing,
  goEditing,
  goRowSelect,
  goAlwaysShowEditor
};
ENUM_NAMES(TGridOption, goFixedVertLine, goFixedHorzLine, goVertLine, goHorzLine, goRowSizing, goColSizing, goEditing,
           goRowSelect, goAlwaysShowEditor)
using TGridOptions = TSet<TGridOption>;
enum TGridDrawFlag { gdSelected, gdFocused, gdFixed };
using TGridDrawState = TSet<TGridDrawFlag>;
enum TGridState { gsNormal, gsSelecting, gsRowSizing, gsColSizing };

struct EInvalidGridOperation : Exception {
  using Exception::Exception;
};

// One direction of a grid, in pixels of its client area.
struct TGridAxisDrawInfo {
  int EffectiveLineWidth = 0;  // what the line after each cell adds to it
  int FixedCellCount = 0;
  int FixedBoundary = 0;        // where the scrolled cells begin
  int GridBoundary = 0;         // where the last cell that shows ends, cut off at the extent
  int GridExtent = 0;           // of the client area
  int FirstGridCell = 0;        // the first scrolled cell
  int LastFullVisibleCell = 0;  // one before FirstGridCell when none is
  const std::vector<int>* Extents = nullptr;
  int GetExtent(int cell) const { return (*Extents)[static_cast<std::size_t>(cell)]; }
  int Length(int cell) const {
    return GetExtent(cell) > 0 ? GetExtent(cell) + EffectiveLineWidth : 0;
  }  // with its line
};
struct TGridDrawInfo {
  TGridAxisDrawInfo Horz, Vert;
};

class TInplaceEdit;

// Columns and rows of cells, some of them fixed at the left and top. A descendant paints them, has the keys, and drives
// the vertical scroll bar; places, scrolling, choice, sizing and the in-cell editor are here.
//
// A cell takes its width and, with lines, GridLineWidth more for the line after it. A cell of extent 0 or less neither
// shows nor has a line. All cells are numbered from 0, the fixed ones included.
class TCustomGrid : public TScrollingWinControl {
  CLASS_OF(TCustomGrid, TScrollingWinControl)
 public:
  explicit TCustomGrid(TComponent* owner);  // 5 x 5 cells, with the line around (BorderStyle)

  TPoint MouseCoord(int x, int y) const;  // the cell there; -1 outside
  TCursor CursorAt(TPoint point) const override;

  TRole Role() const override { return rlTable; }
  int AccessibleItemCount() const override { return ColCount() * RowCount(); }
  TAccessibleItem AccessibleItem(int index) const override;
  virtual std::string AccessibleText(int col, int row) const = 0;  // what the cell says

 protected:
  // --- Size and place ----------------------------------------------------------------------------------------
  // Counts are at least 1 and above the fixed ones; a change keeps Col and Row valid and repaints everything.
  int ColCount() const { return static_cast<int>(col_widths_.size()); }
  int RowCount() const { return static_cast<int>(row_heights_.size()); }
  void SetColCount(int count);
  void SetRowCount(int count);
  int FixedCols() const { return fixed_cols_; }
  int FixedRows() const { return fixed_rows_; }
  void SetFixedCols(int count);  // raises EInvalidGridOperation when no other would be left
  void SetFixedRows(int count);
  int ColWidth(int col) const { return col_widths_[static_cast<std::size_t>(col)]; }
  void SetColWidth(int col, int width);
  int RowHeight(int row) const { return row_heights_[static_cast<std::size_t>(row)]; }
  void SetRowHeight(int row, int height);
  int DefaultColWidth() const { return default_width_; }
  int DefaultRowHeight() const { return default_height_; }
  void SetDefaultRowHeight(int height);  // resets all
  bool TabStops(int col) const { return tab_stops_[static_cast<std::size_t>(col)]; }
  void SetTabStops(int col, bool value) { tab_stops_[static_cast<std::size_t>(col)] = value; }
  int RowsThatFit() const;      // of the default height below the fixed ones, wholly visible
  int VisibleColCount() const;  // scrolled cells that show wholly
  int VisibleRowCount() const;

  // --- Choice and scrolling ------------------------------------------------------------------------------------
  int Col() const { return current_.X; }
  int Row() const { return current_.Y; }
  void SetCol(int col) { MoveColRow(col, Row(), true); }
  void SetRow(int row) { MoveColRow(Col(), row, true); }
  void MoveColRow(int col, int row, bool show);  // raises EInvalidGridOperation for a cell that does not exist
  TRect Selection() const;                       // in cells, right and bottom outside; the whole row with goRowSelect
  int LeftCol() const { return top_left_.X; }
  int TopRow() const { return top_left_.Y; }
  void SetLeftCol(int col) { MoveTopLeft(col, TopRow()); }
  void MoveTopLeft(int col, int row);  // within what can be scrolled to
  void ScrollIntoView(int col, int row);
  void MoveColumn(int from, int to);  // widths, tab stops and the choice; then ColumnMoved

  // For TUndisturbed: counts each time that columns have come, gone or moved. Widths, heights and moves of cells that
  // do not exist (any more) are ignored.
  const unsigned& Rearrangements() const { return rearrangements_; }
  virtual void Rearranged();  // counts one; what the mouse is dragging is let go

  // --- Cells in pixels -------------------------------------------------------------------------------------------
  TRect CellRect(int col, int row) const;  // the visible part; empty when off screen
  void CalcDrawInfo(TGridDrawInfo& info) const;

  // With right-to-left alignment the first column stands at the right. TGridDrawInfo, the sizing state and painting,
  // whose canvas is mirrored, count from there; everything else is in client coordinates. From one to the other:
  TRect Mirrored(const TRect& rect) const;
  TPoint Mirrored(TPoint point) const;

  void InvalidateCell(int col, int row);
  void InvalidateRow(int row);
  bool Sizing(int x, int y) const;  // on a border that can be dragged

  // --- In-cell editor ----------------------------------------------------------------------------------------------
  TInplaceEdit* InplaceEditor() const { return editor_; }  // null until it was first needed
  bool EditorMode() const { return editor_mode_; }
  void SetEditorMode(bool value);
  void ShowEditor();
  void HideEditor();        // writes its text
  void InvalidateEditor();  // reads its text again

  // --- To override -----------------------------------------------------------------------------------------------
  // The border at that point: which cell it ends, where it stands, and how far the point is from it.
  virtual void CalcSizingState(int x, int y, TGridState& state, int& index, int& position, int& offset) const;
  virtual bool SelectCell(int /*col*/, int /*row*/) { return true; }  // the user goes there; may refuse
  virtual void TopLeftChanged() {}
  virtual void ColWidthsChanged() {}
  virtual void ColumnMoved(int /*from*/, int /*to*/) {}
  virtual void TimedScroll(TSides directions);  // every 60 ms while a selection is dragged outside
  virtual TInplaceEdit* CreateEditor();
  virtual bool CanEditShow() const;  // goEditing and the focus
  virtual bool CanEditModify() { return true; }
  virtual bool CanEditAcceptKey(char) { return true; }
  virtual std::string GetEditText(int /*col*/, int /*row*/) { return {}; }
  virtual void SetEditText(int /*col*/, int /*row*/, const std::string&) {}
  virtual std::string GetEditMask(int /*col*/, int /*row*/) { return {}; }
  virtual int GetEditLimit() { return 0; }

  void Resize() override;
  void VisibleChanged() override;
  void FocusGained() override;
  void FocusLost() override;
  void CancelMode(TControl* sender) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void Scroll(bool vertical, TScrollCode code, int position) override;
  void CharAction(char character) override;
  void Exit() override;

  void SetOptions(TGridOptions options);  // repaints; Options is read freely
  TGridOptions Options{goFixedVertLine, goFixedHorzLine, goVertLine, goHorzLine};
  TGridState GridState = gsNormal;
  int SizingIndex = -1, SizingPos = 0, SizingOfs = 0;  // of the border being dragged
  int GridLineWidth = 1;
  TColor FixedColor = clBtnFace;
  bool DefaultDrawing = true;  // the background of each cell

 private:
  friend class TInplaceEdit;
  friend struct TGridScroll;
  void CalcAxis(TGridAxisDrawInfo& axis, bool horizontal) const;
  int FirstCellAtEnd(bool horizontal) const;  // the first scrolled one that shows when all is scrolled to the end
  void UpdateScrollBars();                    // the horizontal one, after whatever changed places or counts
  void SetCount(bool horizontal, int count);
  void EndDragging();
  void SizesChanged();
  void InvalidateCells(const TRect& cells);
  void InvalidateSizingLine();
  TRect SizingLine() const;
  void SelectTo(int x, int y);
  void UpdateEditor();

  std::vector<int> col_widths_, row_heights_;
  std::vector<bool> tab_stops_;
  TInplaceEdit* editor_ = nullptr;
  TPoint current_, top_left_;
  int default_width_ = 64, default_height_ = 24, fixed_cols_ = 1, fixed_rows_ = 1;
  unsigned rearrangements_ = 0;

  // The editor shows as long as editor_mode_ is on and CanEditShow allows it; it has the focus in place of the grid.
  // What changes the current cell, its place on the screen or the focus calls UpdateEditor.
  bool editor_mode_ = false;
  bool leaving_ = false;  // in Exit: closing the editor must not bring the focus back to the grid
};

// The edit over the current cell. What it changes goes through the grid's CanEditModify and SetEditText.
class TInplaceEdit : public TCustomMaskEdit {
  CLASS_OF(TInplaceEdit, TCustomMaskEdit)
 public:
  explicit TInplaceEdit(TCustomGrid& grid);
  virtual void UpdateContents();  // text, mask and limit of the current cell
  virtual void BoundsChanged();   // after it was placed: the text's rectangle
  void Deselect() { SetSelection(-1, 0); }
  void Reset() override;  // the cell's text as it was

 protected:
  bool EditCanModify() override;
  virtual bool IsGridKey(int key, TShiftState shift);  // it leaves the cell
  void Change() override;
  void DoCut() override;
  void DoPaste() override;
  void DblClick() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;  // the grid's keys go to the grid
  void KeyPress(char& key) override;
  bool MouseWheel(TShiftState shift, int notches, TPoint screen) override;
  void PaintBorder(TCanvas&) override {}

 private:
  friend class TCustomGrid;
  void Place(const TRect& cell);  // without showing it

  TCustomGrid& grid_;
  std::string before_;
  bool filling_ = false;
};
