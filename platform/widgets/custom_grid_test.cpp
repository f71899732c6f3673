#include "platform/widgets/custom_grid.h"

#include <gtest/gtest.h>

#include <map>

#include "platform/graphics/text.h"
#include "platform/ui/testing.h"

namespace {

struct TTestGrid : TCustomGrid {
  using TCustomGrid::CellRect, TCustomGrid::Col, TCustomGrid::ColWidth, TCustomGrid::EditorMode,
      TCustomGrid::HideEditor, TCustomGrid::InplaceEditor, TCustomGrid::LeftCol, TCustomGrid::MoveColRow,
      TCustomGrid::MoveColumn, TCustomGrid::Row, TCustomGrid::RowsThatFit, TCustomGrid::Selection, TCustomGrid::SetCol,
      TCustomGrid::SetColCount, TCustomGrid::SetColWidth, TCustomGrid::SetDefaultRowHeight, TCustomGrid::SetFixedCols,
      TCustomGrid::SetOptions, TCustomGrid::SetRow, TCustomGrid::SetRowCount, TCustomGrid::TopRow, TCustomGrid::Options,
      TCustomGrid::VisibleRowCount;
  using TCustomGrid::TCustomGrid;

  void TopLeftChanged() override { log += "T"; }
  void ColWidthsChanged() override { log += "W"; }
  void ColumnMoved(int from, int to) override { log += "M" + std::to_string(from) + std::to_string(to); }
  std::string AccessibleText(int col, int row) const override { return texts.at({col, row}); }
  std::string GetEditText(int col, int row) override { return texts[{col, row}]; }
  void SetEditText(int col, int row, const std::string& text) override { texts[{col, row}] = text; }
  bool CanEditModify() override { return can_modify; }
  bool CanEditAcceptKey(char key) override { return key != '#'; }
  bool ChildKey(int key, TShiftState shift) override { return key != VK_DOWN && TCustomGrid::ChildKey(key, shift); }
  void KeyAction(int key, TShiftState) override {
    if (key == VK_DOWN) SetRow(Row() + 1);
    if (key == VK_F2) SetEditorMode(true);
  }

  std::map<std::pair<int, int>, std::string> texts;
  std::string log;
  bool can_modify = true;
};

// 10 columns of 50 and 100 rows of 19, with lines of 1: the first of each fixed.
struct Grid : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TTestGrid* grid = nullptr;
  void SetUp() override {
    form->SetBounds(0, 0, 500, 300);
    grid = new TTestGrid(form.get());
    grid->SetParent(form.get());
    grid->SetColCount(10);
    grid->SetRowCount(100);
    for (int col = 0; col < 10; ++col) grid->SetColWidth(col, 49);
    grid->SetDefaultRowHeight(19);
    grid->SetBounds(0, 0, 250 + 14 + 2, 200 + 14 + 2);
    form->Show();
    grid->SetFocus();
    grid->log.clear();
  }
  void ClickCell(int col, int row) {
    const TRect cell = grid->CellRect(col, row);
    Click(*grid, cell.Left + 5, cell.Top + 5);
  }
};

TEST_F(Grid, PlacesAndScrolling) {
  EXPECT_EQ(grid->CellRect(2, 3), TRect::Of(100, 60, 49, 19));
  EXPECT_EQ(grid->RowsThatFit(), 9);
  EXPECT_EQ(grid->VisibleRowCount(), 9);
  grid->MoveColRow(9, 99, true);
  EXPECT_EQ(grid->TopRow(), 91) << "just so far that the last row shows";
  EXPECT_EQ(grid->LeftCol(), 6);
  EXPECT_EQ(grid->CellRect(9, 99), TRect::Of(200, 180, 49, 19));
  EXPECT_EQ(grid->CellRect(1, 1), TRect()) << "scrolled away";
  EXPECT_EQ(grid->CellRect(0, 0), TRect::Of(0, 0, 49, 19)) << "fixed";
  EXPECT_EQ(grid->MouseCoord(210, 185), (TPoint{9, 99}));
  EXPECT_EQ(grid->log, "T");
  grid->SetRow(90);
  EXPECT_EQ(grid->TopRow(), 90);
}

TEST_F(Grid, CountsKeepTheChoiceValid) {
  grid->MoveColRow(9, 99, true);
  grid->SetColCount(3);
  grid->SetRowCount(4);
  EXPECT_EQ(grid->Col(), 2);
  EXPECT_EQ(grid->Row(), 3);
  EXPECT_EQ(grid->TopRow(), 1);
  EXPECT_THROW(grid->MoveColRow(3, 0, true), EInvalidGridOperation);
  EXPECT_THROW(grid->SetFixedCols(3), EInvalidGridOperation);
}

TEST_F(Grid, SelectionDraggedOutsideScrolls) {
  TTestClock clock;
  MoveMouse(*grid, 60, 30);
  PressMouse();
  MoveMouse(*grid, 60, 260);
  const int top = grid->TopRow();
  clock.Advance(300);
  EXPECT_GE(grid->TopRow(), top + 4);
  ReleaseMouse();
  const int after = grid->TopRow();
  clock.Advance(300);
  EXPECT_EQ(grid->TopRow(), after);
}

TEST_F(Grid, BordersSizeColumns) {
  grid->SetOptions(grid->Options + TGridOptions{goColSizing});
  EXPECT_EQ(grid->CursorAt({150, 5}), crHSplit);
  EXPECT_EQ(grid->CursorAt({125, 5}), crDefault);
  DragMouse(*grid, {149, 5}, {179, 5});
  EXPECT_EQ(grid->ColWidth(2), 79);
  EXPECT_EQ(grid->log, "W");
  grid->log.clear();
  grid->MoveColumn(2, 1);
  EXPECT_EQ(grid->log, "M21");
  EXPECT_EQ(grid->ColWidth(1), 79);
  EXPECT_EQ(grid->ColWidth(2), 49);
  DragMouse(*grid, {129, 5}, {10, 5});
  EXPECT_EQ(grid->ColWidth(1), 1) << "never gone";
}

TEST_F(Grid, EditorWritesThroughTheGrid) {
  grid->texts[{1, 1}] = "old";
  grid->texts[{1, 2}] = "below";
  grid->SetOptions(grid->Options + TGridOptions{goEditing});
  TypeText("n");
  ASSERT_NE(grid->InplaceEditor(), nullptr);
  EXPECT_TRUE(grid->InplaceEditor()->Focused());
  TypeText("e#w");
  EXPECT_EQ((grid->texts[{1, 1}]), "new") << "in place of the old text, without the refused character";
  TypeKey(VK_DOWN);
  EXPECT_EQ(grid->Row(), 2);
  EXPECT_FALSE(grid->InplaceEditor()->Visible());
  EXPECT_TRUE(grid->Focused());
  TypeKey(VK_F2);
  EXPECT_EQ(grid->InplaceEditor()->Text(), "below");
  grid->can_modify = false;
  TypeText("x");
  TypeKey(VK_DELETE);
  EXPECT_EQ((grid->texts[{1, 2}]), "below");
  grid->can_modify = true;
  TypeText("x");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ((grid->texts[{1, 2}]), "below") << "as it was";
  EXPECT_FALSE(grid->EditorMode());
}

TEST_F(Grid, LeavingClosesTheEditorAndGoesOn) {
  auto* other = new TEdit(form.get());
  other->SetParent(form.get());
  other->SetBounds(300, 10, 100, 26);
  int exits = 0;
  grid->OnExit = [&](TObject*) { ++exits; };
  grid->SetOptions(grid->Options + TGridOptions{goEditing});
  TypeText("a");
  EXPECT_EQ(exits, 0) << "the editor is the grid's own";
  Click(*other);
  EXPECT_TRUE(other->Focused());
  EXPECT_FALSE(grid->InplaceEditor()->Visible());
  EXPECT_EQ(exits, 1);
  EXPECT_TRUE(TakeErrors().empty());
}

TEST_F(Grid, ReadersFindItsCells) {
  grid->texts[{3, 2}] = "Star";
  const TAccessibleItem item = grid->AccessibleItem(2 * 10 + 3);
  EXPECT_EQ(item.Role, rlCell);
  EXPECT_EQ(item.Text, "Star");
  EXPECT_EQ(item.Row, 2);
  EXPECT_EQ(item.Column, 3);
  EXPECT_EQ(item.Rect, grid->CellRect(3, 2));
  grid->MoveColRow(3, 2, true);
  EXPECT_TRUE(grid->AccessibleItem(2 * 10 + 3).Selected);
}

TEST_F(Grid, RightToLeftStartsAtTheRight) {
  form->SetBiDiMode(bdRightToLeft);
  const int width = grid->ClientWidth();
  EXPECT_EQ(grid->CellRect(0, 0), TRect(width - 49, 0, width, 19));
  ClickCell(2, 1);
  EXPECT_EQ(grid->Col(), 2);
  Click(*grid, 5, grid->ClientHeight() + 7);  // the scroll bar's left arrow
  EXPECT_EQ(grid->LeftCol(), 2);
  grid->SetOptions(grid->Options + TGridOptions{goColSizing});
  const int border = grid->CellRect(2, 0).Left;
  DragMouse(*grid, {border, 5}, {border - 20, 5});
  EXPECT_EQ(grid->ColWidth(2), 69);
}

}  // namespace
