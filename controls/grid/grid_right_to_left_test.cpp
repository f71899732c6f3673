// A right-to-left grid is the mirror image of the plain one, and works like it.
#include <random>

#include "controls/grid/grid_testing.h"

namespace {

// The tests need to compare a plain grid with a mirrored one, so places are given from the side
// where reading begins and turned round only when the grid is mirrored.
class MirroredGrid : public ResultGrid {
 protected:
  MirroredGrid() {
    grid->SetWidth(420);
    grid->SetUseTFields(false);
    grid->Selected().SetText(
        "Class\t12\tClass Name\r\nHorse\t8\tHorse\r\nPlace\t5\tPlace\tF\tResult\r\nMoney\t9\tMoney\tF\tResult\r\n"
        "Date\t10\tDate\r\nPaid\t5\tPaid\r\nNotes\t8\tNotes");
  }
  void Mirror() { grid->SetBiDiMode(bdRightToLeft), Settle(); }
  int Across() { return grid->ClientArea().Width(); }
  bool Mirrored() { return grid->UseRightToLeftAlignment(); }
  // With 400 pixels across, 0 becomes 399 and 399 becomes 0; turning twice gives the first place
  // back.
  TPoint At(int x, int y) { return {Mirrored() ? Across() - 1 - x : x, y}; }  // x from the side where one begins

  struct TSeen {
    TBitmap Picture;
    std::string State;
  };

  // What one does is chosen anew for each step, so both grids live through the same.
  std::vector<TSeen> Live(int steps) {
    std::vector<TSeen> seen;
    // The same seed for each call, so that the plain and the mirrored run draw the same numbers as
    // long as their states agree.
    std::mt19937 random(5);
    const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    for (int step = 0; step < steps; ++step) {
      // All of these are drawn in each step, needed or not, so that the kind of step does not
      // shift the numbers that follow.
      const int what = pick(8), key = pick(6), x = pick(Across()), other_x = pick(Across()),
                y = pick(grid->Height() - 2);
      // The arrows change places, as "on" means towards the end of the line and that is to the
      // left in a mirrored grid.
      const int back = Mirrored() ? VK_RIGHT : VK_LEFT, on = Mirrored() ? VK_LEFT : VK_RIGHT;
      const int keys[] = {VK_UP, VK_DOWN, VK_TAB, VK_END, back, on};
      if (what < 3) TypeKey(keys[key]);
      if (what == 3 || what == 4) Click(*grid, At(x, y).X, y);
      // Height 6 is within the titles, so this drags a column to another place.
      if (what == 5) DragMouse(*grid, At(x, 6), At(other_x, 6));
      if (what == 6) {  // a border
        const TRect title = grid->CellRect(1 + grid->LeftCol() + pick(2), 0);
        // A column ends at its right edge, or at its left one when mirrored. If it takes 20 to 100
        // of 400 pixels, its mirror image takes 300 to 380, and 400 - 300 is 100 again.
        const int border = Mirrored() ? Across() - title.Left : title.Right;
        if (!title.Empty()) DragMouse(*grid, At(border, 30), At(border + pick(60) - 30, 30));
      }
      if (what == 7) grid->SetLeftCol(pick(8));
      // Half of the steps are done with two fixed columns, which change where scrolling begins.
      if (step == steps / 2) grid->SetFixedCols(2);
      // The pointer leaves the grid, so that the picture does not depend on where the last click
      // or drag ended.
      MoveMouse(*other);
      Settle();
      // Order and widths of the columns, the current cell, the scroll position and the record: a
      // difference in behaviour shows here even if the pictures agree.
      const std::string state = grid->Selected().Text() + std::to_string(grid->Col()) + ' ' +
                                std::to_string(grid->LeftCol()) + ' ' + std::to_string(data->RecNo());
      // One pixel is left out at the edges, where the border is.
      seen.push_back({PictureOf(*grid).Part({1, 1, Across() + 1, grid->ClientHeight() + 1}), state});
    }
    return seen;
  }
};

TEST_F(MirroredGrid, LivesLikeThePlainOne) {
  grid->SetReadOnly(true);  // no editor, whose text is none of the picture
  grid->ControlType().SetText("");
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgFixedResizable});
  grid->PaintOptions().SetAlternatingRowColor(clInfoBk);
  grid->OnBeforeDrawCell = [](TObject*, TwwCustomDrawGridCellInfo& cell) {
    if (cell.DataCol >= 0) cell.DrawContents = false;  // texts are moved, not mirrored
  };
  const std::string lines = grid->Selected().Text();
  const auto plain = Live(160);
  // The first run has moved, resized and fixed columns and gone to other records. All of that is
  // put back before the second, or the two would start from different states.
  data->Close();
  data->Open();
  grid->SetFixedCols(0);
  grid->Selected().SetText(lines);
  grid->SetLeftCol(1);
  grid->MoveToDataCol(0);
  Mirror();
  const auto mirrored = Live(160);
  const int bar = TMetrics::ScrollBar, width = Across();
  // The scroll bar is on the right in one and on the left in the other, and is left out. With a
  // width of 400 and a bar of 16, x runs from 0 to 383 and its mirror from 399 down to 16.
  for (std::size_t step = 0; step < plain.size(); ++step) {
    ASSERT_EQ(plain[step].State, mirrored[step].State) << "step " << step;
    for (int y = 0; y < grid->ClientHeight(); ++y)
      for (int x = 0; x < width - bar; ++x)
        ASSERT_EQ(plain[step].Picture.Pixel(x, y), mirrored[step].Picture.Pixel(width - 1 - x, y))
            << "step " << step << ", " << x << ' ' << y;
  }
}

TEST_F(MirroredGrid, EditorsAndHintsStandOverTheirCells) {
  Mirror();
  // The first column begins at the right, next to the indicator and the line of one pixel between
  // them.
  EXPECT_EQ(grid->CellRect(1, 1).Right, Across() - grid->IndicatorWidth() - 1);
  Key(VK_F2);
  ASSERT_TRUE(grid->InplaceEditor() && grid->InplaceEditor()->Visible());
  EXPECT_EQ(grid->InplaceEditor()->BoundsRect(), grid->CellRect(1, 1));
  TypeText("Pairs");
  // Tab goes on in reading order, here to the left, and the control for the next column must stand
  // exactly over its cell.
  Key(VK_TAB);
  EXPECT_EQ(Cell(0, 0), "Pairs");
  ASSERT_TRUE(horse->Visible());
  EXPECT_EQ(horse->BoundsRect(), grid->CellRect(2, 1));
  ClickCell(2, 1);
  EXPECT_EQ(grid->GetCurrentField()->FieldName(), "Place");
  data->Cancel();

  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgShowCellHint});
  data->Edit();
  // Far too wide for the column, so that the cell has a reason to show a hint.
  data->FieldByName("Class").SetAsString("MMMMMMMMMMMMMMMMMMMM");
  data->Post();
  TRect place;
  TAlignment alignment = taLeftJustify;
  grid->OnCreateHintWindow = [&](TObject*, TwwGridHintWindow* window, TField*, const TRect& rect, bool&, int&, int&,
                                 bool&) { place = rect, alignment = window->Alignment; };
  const TRect cell = grid->CellRect(1, grid->Row());
  MoveMouse(*grid, cell.Left + 10, cell.Top + 5);
  EXPECT_EQ(place, cell);
  // The text of the cell begins at the right when mirrored, so the hint that lies over it must
  // too.
  EXPECT_EQ(alignment, taRightJustify);
}

// The picture behind the cells is no shape: it stays as it is.
TEST_F(MirroredGrid, PicturesAreNotTurnedOver) {
  TPicture picture;
  TBitmap red(4, 4);
  red.Canvas()->FillRect({0, 0, 4, 4}, clRed);
  picture.Assign(red);
  // These options leave out the indicator, so the corner belongs to the first title.
  grid->SetOptions({dgTitles, dgRowSelect});
  grid->SetHideAllLines(true);
  grid->PaintOptions().SetBackgroundDrawStyle(bdsTopLeft);
  grid->PaintOptions().SetBackgroundOptions({coFillDataCells, coBlendFixedRow});
  grid->PaintOptions().SetBackgroundBitmap(picture);
  grid->SetTitleColor(clWhite);
  // Eight pixels by four, inside the border. The picture is four wide, so it fills the left half;
  // turned over, it would not.
  const auto corner = [&] { return PictureOf(*grid).Part({1, 1, 9, 5}); };
  const TBitmap plain = corner();
  // Makes sure that the picture shows at all, or two empty corners would be found equal.
  EXPECT_NE(plain.Pixel(0, 0), plain.Pixel(6, 0));
  // The bar would stand at the left of the mirrored grid, over the corner that is compared.
  grid->SetShowVertScrollBar(false);
  Mirror();
  EXPECT_EQ(Differences(corner(), plain), 0);
}

}  // namespace
