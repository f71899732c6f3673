// Columns: which ones, how wide, in which order, and how their titles look and work.
#include "controls/grid/grid_testing.h"
#include "platform/core/description.h"
#include "platform/core/text.h"

using testing::ElementsAre;

namespace {

class GridColumns : public ResultGrid {
 protected:
  std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (int i = 0; i < grid->FieldCount(); ++i) names.push_back(grid->Fields(i)->FieldName());
    return names;
  }
  void Own(const char* selected) {  // lines of this grid alone
    grid->SetUseTFields(false);
    grid->Selected().SetText(selected);
  }
  // Grid column 0 is the indicator here, so data column 0 has its title in grid column 1.
  TRect Title(int data_col) { return grid->CellRect(data_col + 1, 0); }
};

TEST_F(GridColumns, FieldsSayWhatShows) {
  EXPECT_EQ(grid->FieldCount(), 8);
  // A column is as many digits wide as its field says, here 12, plus 4 pixels.
  EXPECT_EQ(grid->ColWidth(1), 12 * TextWidth(grid->Font(), "0") + 4);
  data->FieldByName("Place").SetVisible(false);
  EXPECT_EQ(grid->FieldCount(), 7);
  data->FieldByName("Class").SetDisplayLabel("A much longer title than the field");
  // The title needs more room than 12 digits, so it decides the width now.
  EXPECT_EQ(grid->ColWidth(1), TextWidth(grid->TitleFont(), "A much longer title than the field") + 4);
  // While the fields rule, these lines are written through to them: what is not listed no longer
  // shows, and the order follows the lines.
  grid->Selected().SetText("Money\t9\tMoney\r\nClass\t12");
  EXPECT_THAT(Names(), ElementsAre("Money", "Class"));
  EXPECT_EQ(data->FieldByName("Class").DisplayLabel(), "A much longer title than the field") << "no title: as it was";
}

TEST_F(GridColumns, WhatTheUserArrangesOutlivesTheDataset) {
  grid->Selected().SetText("Class\t12\tClass\tF\tG\r\nPlace\t5\tPlace\tT\r\nMoney\t9\tMoney");
  // The border moves by five digits, which makes the width 12 + 5 = 17.
  DragMouse(*grid, {Title(0).Right, 5}, {Title(0).Right + 5 * TextWidth(grid->Font(), "0"), 5});
  // Money is dropped on Place and comes before it, so the read-only mark of Place has to be found
  // at index 2 afterwards.
  DragMouse(*grid, {Title(2).Left + 10, 8}, {Title(1).Left + 10, 8});
  data->Close();
  EXPECT_EQ(grid->Selected().Count(), 3);
  data->Open();
  EXPECT_THAT(Names(), ElementsAre("Class", "Money", "Place"));
  EXPECT_EQ(grid->GetColumn(0).DisplayWidth(), 17);
  EXPECT_EQ(grid->GetColumn(0).GroupName(), "G");
  EXPECT_TRUE(grid->GetColumn(2).ReadOnly());
}

TEST_F(GridColumns, ATextUnderWayMovesWithItsColumn) {
  ClickCell(0, 0);
  // The text is still in the editor when its column moves from 0 to 1. It must be written to Class
  // and not to the field that now stands at 0.
  TypeText("Pairs");
  DragMouse(*grid, {Title(0).Left + 10, 8}, {Title(1).Left + 10, 8});
  ASSERT_EQ(Names()[1], "Class");
  ClickCell(1, 0);
  data->CheckBrowseMode();
  EXPECT_EQ(Current("Class"), "Pairs");
}

TEST_F(GridColumns, OwnLinesLeaveTheFieldsAlone) {
  // Three odd lines in one: a title with a tilde, a field that the dataset lacks, and a width that
  // is no number.
  Own("Money\t9\tWon~Money\r\nGone\t5\tGone\r\nClass\t30x");
  EXPECT_THAT(Names(), ElementsAre("Money", "Class"));
  EXPECT_EQ(grid->Selected().Count(), 2) << "a field that is missing goes";
  EXPECT_EQ(grid->GetColumn(0).DisplayLabel(), "Won~Money");
  EXPECT_EQ(grid->GetColumn(1).DisplayLabel(), "Class Name") << "no title: the field's";
  EXPECT_EQ(grid->GetColumn(1).DisplayWidth(), data->FieldByName("Class").DisplayWidth()) << "no number: the field's";
  grid->Selected().Add("Place\t5");
  // Sizing rewrites a line that has no title part. The title must go on coming from the field and
  // not turn into an empty one.
  grid->AutoSizeColumn(2);
  EXPECT_EQ(grid->GetColumn(2).DisplayLabel(), "Place") << "another width takes no title away";
  grid->Selected().Delete(2);
  // The grid shows Money first, but the dataset's own order still begins with Class.
  EXPECT_EQ(data->Fields()[0]->FieldName(), "Class");
  data->Close();
  // Two lines are left, and the indicator makes the third column. Closing the dataset takes none
  // of them away.
  EXPECT_EQ(grid->ColCount(), 3);
}

TEST_F(GridColumns, EmptyColumnTakesAnything) {
  // One shared object stands for each column that does not exist, which is why addresses are
  // compared below. If it kept a footer text, that text would turn up at any other wrong index.
  TwwColumn& none = grid->GetColumn(99);
  none.SetFooterValue("x");
  none.SetDisplayWidth(7);
  EXPECT_TRUE(none.Empty());
  EXPECT_EQ(none.FooterValue(), "");
  EXPECT_EQ(&grid->GetColumnByFieldName("none"), &none);
  EXPECT_EQ(&grid->GetColumn(-1), &none);
}

TEST_F(GridColumns, FootersCanBeSetWhileTheDatasetIsClosed) {
  grid->GetColumn(0).SetFooterValue("Total");
  // The same is asked twice, with columns that come from the fields and with columns that come
  // from the grid's lines. The footer set while closed must be there after opening, in the place
  // of the older one.
  for (const bool of_fields : {true, false}) {
    grid->SetUseTFields(of_fields);
    data->Close();
    grid->GetColumn(0).SetFooterValue(of_fields ? "New total" : "Newer total");
    // There are eight fields, so 7 is the last index and 8 already leads to the empty column, also
    // while the dataset is closed.
    EXPECT_TRUE(grid->GetColumn(8).Empty());
    data->Open();
    EXPECT_EQ(grid->GetColumn(0).FooterValue(), of_fields ? "New total" : "Newer total");
  }
  // This grid has no form, no window and no dataset; its lines alone must be enough to make
  // columns that hold a footer.
  TwwDBGrid unseen(nullptr);
  unseen.Selected().SetText("Horse\t5\r\nPlace\t5");
  unseen.GetColumn(1).SetFooterValue("3");
  EXPECT_EQ(unseen.GetColumnByFieldName("Place").FooterValue(), "3");
}

TEST_F(GridColumns, ALineMayNameItsFieldInOtherLetters) {
  // The grid is set up while no field exists, so "paid" of the line and "Paid" of the control type
  // meet without a field between them. They have to be matched without regard to case.
  data->Close();
  auto* late = new TwwDBGrid(form.get());
  late->SetUseTFields(false);
  late->Selected().SetText("paid\t5");
  late->ControlType().SetText("Paid;CheckBox;Yes;No");
  late->SetDataSource(source.get());
  late->SetParent(form.get());
  data->Open();
  EXPECT_EQ(late->GetColumn(0).ControlKind(), "CheckBox");
}

TEST_F(GridColumns, AFieldCanHaveTwoColumns) {
  // Each column must read its own line although both have the same field name. Were the first
  // match taken for both, the second would be 12 wide, titled Short and not read-only.
  Own("Class\t12\tShort\r\nClass\t25\tLong\tT");
  const int zero = TextWidth(grid->Font(), "0");
  EXPECT_EQ(grid->ColWidth(1), 12 * zero + 4);
  EXPECT_EQ(grid->ColWidth(2), 25 * zero + 4);
  EXPECT_EQ(grid->GetColumn(1).DisplayLabel(), "Long");
  EXPECT_FALSE(grid->GetColumn(0).ReadOnly());
  EXPECT_TRUE(grid->GetColumn(1).ReadOnly());
}

TEST_F(GridColumns, TitlesArePaintedByHandlersOnlyWhereThereAreFields) {
  Own("Class\t12\tClass\tF\tA\r\nHorse\t8\tHorse\tF\tA\r\nPlace\t5\tPlace");
  int groups = 0, titles = 0;
  grid->OnDrawGroupHeaderCell = [&](TObject*, TCanvas&, const std::string&, const TRect&, bool&) { ++groups; };
  grid->OnDrawTitleCell = [&](TObject*, TCanvas&, TField* field, const TRect&, bool&) {
    // The field is used without a check, so the test also demands that the handler is never called
    // without one.
    titles += field->FieldName().empty() ? 0 : 1;
  };
  PictureOf(*grid);
  // Two columns stand under the group A and give 2 calls; three titles with a field give 3.
  EXPECT_EQ(std::pair(groups, titles), std::pair(2, 3));
  data->Close();
  // The lines still make columns once the dataset is closed, but there are no fields to hand over,
  // so neither handler may be called.
  groups = titles = 0;
  PictureOf(*grid);
  EXPECT_EQ(std::pair(groups, titles), std::pair(0, 0));
}

TEST_F(GridColumns, DraggingABorderSizesAndIsKept) {
  Own("Class\t12\tClass\r\nPlace\t5\tPlace\tF\tG");
  int sized = -1;
  grid->OnColWidthChanged = [&](TObject*, int column) { sized = column; };
  const int zero = TextWidth(grid->Font(), "0"), border = Title(0).Right;
  DragMouse(*grid, {border, 5}, {border + 5 * zero, 5});
  // The 12 becomes 17 inside the line, and the title behind it stays. The neighbour's line keeps
  // its group and its read-only part.
  EXPECT_EQ(grid->Selected()[0], "Class\t17\tClass");
  EXPECT_EQ(grid->Selected()[1], "Place\t5\tPlace\tF\tG");
  // The event counts grid columns, in which the indicator is 0, so data column 0 is reported as 1.
  EXPECT_EQ(sized, 1);
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgDblClickColSizing});
  // Two clicks at one place make the double click. It falls two pixels inside the border, which
  // still counts as the border.
  Click(*grid, Title(0).Right - 2, 5);
  ClickMouse();
  EXPECT_LT(grid->GetColumn(0).DisplayWidth(), 10) << "as wide as its texts";
}

TEST_F(GridColumns, TitlesAreButtonsUntilTheyAreDragged) {
  std::vector<std::string> clicked;
  grid->OnTitleButtonClick = [&](TObject*, const std::string& name) { clicked.push_back(name); };
  Click(*grid, Title(2).Left + 10, 8);
  EXPECT_THAT(clicked, ElementsAre("Place"));
  // The pointer rests on the title before the first picture is taken, so that what differs in the
  // next one comes from the press alone.
  MoveMouse(*grid, Title(2).Left + 20, 8);
  const TBitmap before = PictureOf(*grid);
  PressMouse();
  Settle();
  const TBitmap pressed = PictureOf(*grid);
  EXPECT_GT(Differences(pressed, before), 10);
  // With the button still down, the title is taken to the first column, and the picture has to
  // show that something is being dragged.
  MoveMouse(*grid, Title(0).Left + 10, 8);
  EXPECT_GT(Differences(PictureOf(*grid), pressed), 50);
  ReleaseMouse();
  // The release ends a drag, so no second click is reported, and Place is put in front of Class.
  EXPECT_EQ(clicked.size(), 1u);
  EXPECT_EQ(Names()[0], "Place");
  EXPECT_EQ(Names()[1], "Class");
}

TEST_F(GridColumns, GroupsStayTogether) {
  Own("Class\t12\r\nPlace\t5\tPlace\tF\tResult\r\nMoney\t8\tMoney\tF\tResult\r\nDate\t10\r\nPaid\t5");
  // A title with a group has two parts: a drag at the top takes the whole group, one near the
  // bottom takes the single column.
  const int top = 4, low = grid->RowHeight(0) - 5;
  // Place is dragged by itself onto Date, outside its group, and nothing moves.
  DragMouse(*grid, {Title(1).Left + 8, low}, {Title(3).Left + 20, low});
  EXPECT_THAT(Names(), ElementsAre("Class", "Place", "Money", "Date", "Paid")) << "a column cannot leave";
  // Inside the group the two may change places.
  DragMouse(*grid, {Title(1).Left + 20, low}, {Title(2).Left + 20, low});
  EXPECT_THAT(Names(), ElementsAre("Class", "Money", "Place", "Date", "Paid"));
  // Dragged by the group's own part, Money and Place pass Date together and keep their order.
  DragMouse(*grid, {Title(1).Left + 8, top}, {Title(3).Left + 20, top});
  EXPECT_THAT(Names(), ElementsAre("Class", "Date", "Money", "Place", "Paid")) << "all go";
  // Class is dropped on Money, the first of the group, and lands behind Place, the last.
  DragMouse(*grid, {Title(0).Left + 8, top}, {Title(2).Left + 8, top});
  EXPECT_THAT(Names(), ElementsAre("Date", "Money", "Place", "Class", "Paid")) << "nobody gets between them";
}

TEST_F(GridColumns, FixedColumnsStay) {
  grid->SetFixedCols(2);
  // The grid is made too narrow for its columns, so that End has to scroll.
  grid->SetWidth(300);
  Key(VK_END);
  EXPECT_GT(grid->LeftCol(), 3);
  // The first fixed column still begins right after the indicator and its line, however far the
  // others have scrolled.
  EXPECT_EQ(Title(0).Left, grid->IndicatorWidth() + 1);
  Key(VK_HOME);
  // Home goes to the first column that can scroll: data columns 0 and 1 are fixed, so that is 2.
  EXPECT_EQ(grid->GetCurrentDataCol(), 2);
  EXPECT_EQ(grid->FixedCols(), 2);
}

TEST_F(GridColumns, OneColumnFillsTheGrid) {
  Own("Class\t5");
  // These options leave out the indicator, so the data column is grid column 0. Its 5 characters
  // no longer count, and it follows the grid's width.
  grid->SetOptions({dgRowSelect});
  EXPECT_EQ(grid->ColWidth(0), grid->ClientWidth());
  grid->SetWidth(200);
  EXPECT_EQ(grid->ColWidth(0), grid->ClientWidth());
}

TEST_F(GridColumns, SettingsAreIgnoredWhereTheyMakeNoSense) {
  const int high = grid->DefaultRowHeight();
  grid->SetRowHeightPercent(200);
  // The percentage is taken of the usual height, so 200 doubles it.
  EXPECT_EQ(grid->DefaultRowHeight(), 2 * high);
  grid->SetTitleLines(0);
  // A title has at least one line, and a footer below is never less than 0 high.
  EXPECT_EQ(grid->TitleLines(), 1);
  grid->SetFooterHeight(-4);
  EXPECT_EQ(grid->FooterHeight(), 0);
  grid->SetOptions({dgEditing, dgRowSelect});
  Key(VK_F2);
  EXPECT_EQ(grid->InplaceEditor(), nullptr) << "whole rows have no editor";
}

TEST_F(GridColumns, RowsSizeTogether) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgRowResize});
  const int high = grid->DefaultRowHeight(), border = grid->CellRect(0, 1).Bottom;
  // Dragging one record's lower border by one row height doubles the height of all records. Two
  // pixels are left for rounding and for where the border is gripped.
  DragMouse(*grid, {5, border}, {5, border + high});
  EXPECT_NEAR(grid->DefaultRowHeight(), 2 * high, 2);
  EXPECT_EQ(grid->RowHeight(2), grid->DefaultRowHeight());
  const int next = grid->CellRect(0, 1).Bottom;
  // This would leave a row of about 5 pixels, but the height stops at the one the grid began with.
  DragMouse(*grid, {5, next}, {5, next - 2 * high + 5});
  EXPECT_EQ(grid->DefaultRowHeight(), high) << "never less than the form says";
  const int title = grid->CellRect(0, 0).Bottom;
  DragMouse(*grid, {5, title}, {5, title + 20});
  EXPECT_EQ(grid->DefaultRowHeight(), high) << "the titles' border sizes no records";
}

// As the program's windows come about: read from a description, filled, then shown.
TEST_F(GridColumns, FormsDescribeTheirGrid) {
  // No indicator is among these options, so the columns count from 0 in both the grid and the
  // data: Class is column 1 in the checks below.
  const std::string text =
      "TForm Summary 0 0 350 300\n"
      "  TDataSource Source\n"
      "  TwwDBGrid Grid 18 10 313 200 Font=narrow Color=parchment DataSource=Source UseTFields=no HideAllLines=yes\n"
      "    Selected=(\"Date\\t10\\tDate\" \"Class\\t28\\tClass\" \"Money\\t10\\tMoney\") FooterHeight=24\n"
      "    Options=[dgTitles, dgRowSelect, dgShowFooter, dgRowLinesDisableFixed] TitleFont=caption\n";
  TOwned<TForm> summary(new TForm(nullptr));
  ReadDescription(*summary, text);
  auto& read = dynamic_cast<TwwDBGrid&>(*summary->FindComponent("Grid"));
  int footers = 0;
  read.OnUpdateFooter = [&](TObject*) {
    ++footers;
    read.GetColumnByFieldName("Money").SetFooterValue("$42.5");
  };
  // The dataset arrives while the window is still hidden. The handler has to wait for Show and is
  // then called exactly once.
  dynamic_cast<TDataSource&>(*summary->FindComponent("Source")).SetDataSet(data.get());
  EXPECT_EQ(footers, 0) << "not before the window is there";
  summary->Show();
  EXPECT_EQ(footers, 1);
  EXPECT_EQ(read.FieldCount(), 3);
  EXPECT_EQ(read.GetColumn(2).FooterValue(), "$42.5");
  EXPECT_EQ(read.AccessibleText(1, 1), "Class 1");
  TFont caption;
  caption.AssignNamed("caption");
  // A font named in the description must be looked up by its name, with the same height as one
  // assigned in code.
  EXPECT_EQ(read.TitleFont().Height(), caption.Height());
  const std::string written = WriteDescription(*summary);
  EXPECT_NE(written.find("dgRowLinesDisableFixed"), std::string::npos) << written;
  EXPECT_EQ(written.find("LineStyle"), std::string::npos) << "defaults stay out";
}

// --- Looks -------------------------------------------------------------------------------------------------

class GridLooks : public GridColumns {
 protected:
  // The looks are tested on a plain list: whole rows selected, no indicator, no lines, and a
  // footer 24 pixels high.
  GridLooks() {
    grid->SetOptions({dgTitles, dgRowSelect, dgShowFooter, dgRowLinesDisableFixed});
    grid->SetHideAllLines(true);
    grid->SetFooterColor(clWindow);
    grid->SetFooterHeight(24);
    Own("Class\t20\tClass Name\r\nPlace\t5\tPlace");
    Settle();
  }
  // Cell rectangles lie one pixel further left and up than the same cells in the picture, so each
  // part is moved by (1, 1) before it is counted.
  int Count(const TRect& part, TColor color) { return CountPixels(PictureOf(*grid), part.Moved(1, 1), color); }
};

TEST_F(GridLooks, ListWithTitlesSelectionAndFooter) {
  EXPECT_EQ(grid->RowHeight(0), 23);
  EXPECT_EQ(grid->DefaultRowHeight(), 18);
  // The row is both cells taken together; the next record lies one row height of 18 further down.
  const TRect row = grid->CellRect(0, 1) + grid->CellRect(1, 1), below = row.Moved(0, 18);
  // The text covers some of the highlight, so 70 percent of the row is enough.
  EXPECT_GT(Count(row, clHighlight), row.Width() * row.Height() * 7 / 10);
  EXPECT_EQ(Count(below, clHighlight), 0);
  EXPECT_EQ(Count({row.Left, 0, row.Right, 23}, clBtnShadow), 0) << "no lines";
  const int foot = grid->ClientHeight();
  // The client height ends where the footer begins, and its upper line runs across the full 600
  // pixels.
  EXPECT_EQ(Count({0, foot, 600, foot + 1}, clBtnShadow), 600);
  grid->SetEnabled(false);
  EXPECT_EQ(Count(row, clHighlight), 0) << "grey while something else is edited";
  EXPECT_GT(Count(row, clGrayText), 10);
}

TEST_F(GridLooks, SelectionShowsWithTheFocus) {
  const TRect row = grid->CellRect(0, 1);
  other->SetFocus();
  EXPECT_EQ(Count(row, clHighlight), 0);
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgAlwaysShowSelection});
  EXPECT_GT(Count(row, clHighlight), 100);
}

TEST_F(GridLooks, AFrameTellsWhereTheFocusIs) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgAlwaysShowSelection});
  // The options add up from pass to pass, so the last one has the multiple selection as well as
  // the indicator and the lines.
  for (const TwwDBGridOptions more : {TwwDBGridOptions{}, {dgMultiSelect}, {dgIndicator, dgColLines, dgRowLines}}) {
    grid->SetOptions(grid->Options() + more);
    grid->SetFocus();
    // The first record is made current, so that row 1 is the one with the frame in both pictures.
    data->First();
    Settle();
    const TBitmap with = PictureOf(*grid);
    other->SetFocus();
    Settle();
    const TBitmap without = PictureOf(*grid);
    // The rectangle begins at the first data column and leaves out the indicator.
    const TRect row =
        (grid->CellRect(grid->IndicatorOffset(), 1) + grid->CellRect(grid->ColCount() - 1, 1)).Moved(1, 1);
    // A frame changes at least most of one edge. Nothing may differ one pixel further in or below
    // the row, so the focus must not change the highlight itself.
    EXPECT_GT(Differences(with, without), row.Width() * 3 / 4);
    EXPECT_EQ(Differences(with.Part(row.Shrunk(1)), without.Part(row.Shrunk(1))), 0) << "around the row";
    EXPECT_EQ(Differences(with.Part({0, row.Bottom, 600, 200}), without.Part({0, row.Bottom, 600, 200})), 0);
  }
}

TEST_F(GridLooks, ColumnsMayHaveTheirOwnColour) {
  struct TColoured : TwwDBGrid {
    using TwwDBGrid::TwwDBGrid;
    // The index counts data columns, so data column 1 is grid column 2 in the checks, where the
    // indicator is 0.
    TColor GetColumnColor(int data_col) override { return data_col == 1 ? TColor{clYellow} : Color(); }
  };
  auto* coloured = new TColoured(form.get());
  coloured->SetParent(form.get());
  coloured->SetBounds(0, 0, 300, 200);
  coloured->SetUseTFields(false);
  coloured->Selected().SetText("Class\t12\r\nPlace\t5");
  coloured->SetDataSource(source.get());
  const TBitmap picture = PictureOf(*coloured);
  // Row 2 is looked at because row 1 holds the current record, which has colours of its own.
  EXPECT_EQ(CountPixels(picture, coloured->CellRect(1, 2), clYellow), 0);
  EXPECT_GT(CountPixels(picture, coloured->CellRect(2, 2), clYellow), 200);
}

TEST_F(GridLooks, TheActiveRecordMayShowTheGridsPictureTinted) {
  TBitmap grey(700, 300);
  grey.Canvas()->FillRect({0, 0, 700, 300}, clSilver);
  TPicture picture;
  picture.Assign(grey);
  grid->PaintOptions().SetBackgroundBitmap(picture);
  grid->PaintOptions().SetActiveRecordColor(clRed);
  EXPECT_GT(Count(grid->CellRect(0, 1), clRed), 500);
  // With blending the pure red gives way to a mixture with what lies behind it, and that mixture
  // belongs to the active record alone.
  grid->PaintOptions().SetBackgroundOptions({coFillDataCells, coBlendActiveRecord});
  EXPECT_EQ(Count(grid->CellRect(0, 1), clRed), 0);
  EXPECT_GT(Count(grid->CellRect(0, 1), RGB(191, 64, 64)), 500);
  EXPECT_EQ(Count(grid->CellRect(0, 2), RGB(191, 64, 64)), 0);
}

TEST_F(GridLooks, LongFootersBreakWhereThereIsRoom) {
  Own("Class\t12\tClass Name\r\nPlace\t9\tPlace");
  grid->GetColumn(1).SetFooterValue("Total points of all shows");
  // Counts the lines of text in the footer by going down it one pixel row at a time. A line begins
  // where a row with ink follows one without: rows with ink no, yes, yes, no, yes give 2.
  const auto lines = [&](int height) {
    grid->SetFooterHeight(height);
    const TBitmap picture = PictureOf(*grid);
    int found = 0;
    bool ink = false;
    for (int y = grid->ClientHeight() + 3; y < grid->ClientHeight() + height - 1; ++y) {
      const TRect cell = grid->CellRect(1, 0);
      // The first 5 pixels of the cell are skipped, so that a border is not taken for text.
      const bool now = CountPixels(picture, {cell.Left + 5, y, cell.Right, y + 1}, grid->Font().Color(), 100) > 0;
      found += now && !std::exchange(ink, now);
      // The exchange above is not reached in a row without ink, so the state has to be set here as
      // well.
      ink = now;
    }
    return found;
  };
  EXPECT_EQ(lines(20), 1);
  EXPECT_GE(lines(60), 3);
}

TEST_F(GridLooks, ANumberThatIsTooWideEndsInDots) {
  Own("Class\t12\tClass Name\r\nPlace\t3\tPlace");
  const auto cell = [&](int place) {
    data->Edit();
    data->FieldByName("Place").SetAsInteger(place);
    data->Post();
    return PictureOf(*grid).Part(grid->CellRect(1, 1));
  };
  // The two numbers differ in the last digit only. If that digit is cut off, the pictures are
  // alike; short numbers such as 12 and 13 must still differ.
  EXPECT_EQ(Differences(cell(1234567890), cell(1234567899)), 0);
  EXPECT_GT(Differences(cell(12), cell(13)), 0);

  grid->SetFooterHeight(20);
  const auto footer = [&](const char* total) {
    grid->GetColumn(1).SetFooterValue(total);
    const TRect cell = grid->CellRect(1, 0);
    return PictureOf(*grid).Part(TRect::Of(cell.Left, grid->ClientHeight() + 3, cell.Width(), 16));
  };
  // Forty digits and thirty look the same when both are cut at the same place.
  EXPECT_EQ(Differences(footer("1234567890123456789012345678901234567890"), footer("123456789012345678901234567890")),
            0);
}

TEST_F(GridLooks, AnEmptyListIsEmptyFromItsTitlesDown) {
  grid->SetTitleColor(clYellow);
  grid->SetOptions({dgTitles, dgRowSelect, dgIndicator});
  while (data->RecordCount() > 0) data->Delete();
  const TRect below{0, grid->RowHeight(0) + 3, grid->ClientWidth() - 1, grid->ClientHeight()};
  // Each pixel below the titles has the titles' colour, which also means that the indicator column
  // is not drawn there.
  EXPECT_EQ(Count(below, clYellow), below.Width() * below.Height());
}

TEST_F(GridLooks, AnImageThatIsTooHighStaysInTheMiddle) {
  TImageList images(nullptr);
  images.SetWidth(20);
  images.SetHeight(32);
  TBitmap red(20, 32);
  red.Canvas()->FillRect({0, 0, 20, 32}, clRed);
  images.Add(red);
  grid->SetImageList(&images);
  Own("Class\t20\r\nPlace\t12");
  grid->ControlType().SetText("Place;ImageIndex;Shrink To Fit");
  // The record with the image must not be the current one, whose highlight would change the
  // picture, so the cursor goes one further and the row above is examined.
  data->MoveBy(6);  // place 0
  data->Next();
  const int row = grid->Row() - 1;
  const TRect cell = grid->CellRect(1, row);
  const int middle = (cell.Left + cell.Right) / 2;
  // The image is 20 wide, so it reaches 10 pixels to either side of the middle and nothing red may
  // lie left of that.
  EXPECT_EQ(Count({cell.Left, cell.Top, middle - 10, cell.Bottom}, clRed), 0);
  // At 32 pixels it is higher than the row. It has to fill the cell from top to bottom, less one
  // pixel row, and not shrink to fit.
  EXPECT_GE(Count({middle - 10, cell.Top, middle + 10, cell.Bottom}, clRed), 20 * (cell.Height() - 1));
  // The list is local to this test and the grid outlives it, so the grid has to let go of it
  // first.
  grid->SetImageList(nullptr);
}

TEST_F(GridLooks, AGroupShowsItsValueOnce) {
  data->Edit();
  // The first record gets the text of the second, which makes the two neighbours with equal
  // values.
  data->FieldByName("Class").SetAsString("Class 2");
  data->Post();
  const TRect second = grid->CellRect(0, 2);
  EXPECT_GT(Count(second, clWindowText), 10);
  grid->SetGroupFieldName("Class");
  // The second cell is painted empty, since the value stands above it already.
  EXPECT_EQ(Count(second, clWindowText), 0);
  EXPECT_EQ(Cell(0, 1), "Class 2") << "a reader hears it all the same";
}

TEST_F(GridLooks, HandlersColourCells) {
  grid->OnCalcCellColors = [](TObject*, TField* field, TGridDrawState, bool highlight, TFont&, TBrush& brush) {
    // A highlighted cell is left alone, so that the selection keeps its colour.
    if (!highlight && field->AsString() == "Class 3") brush.Color = clYellow;
  };
  EXPECT_GT(Count(grid->CellRect(0, 3), clYellow), 500);
  EXPECT_EQ(Count(grid->CellRect(0, 2), clYellow), 0);
}

TEST_F(GridLooks, LinesOfFixedColumnsCanBeLeftOut) {
  grid->SetHideAllLines(false);
  const TwwDBGridOptions all{dgTitles, dgIndicator, dgRowLines, dgColLines};
  grid->LineColors().SetFixedColor(clRed);
  // Counts red pixels in the indicator column below the titles. The extra pixel of width takes in
  // the line on its right.
  const auto reds = [&](TwwDBGridOptions options) {
    grid->SetOptions(all + options);
    return Count({0, grid->RowHeight(0) + 1, grid->IndicatorWidth() + 1, grid->ClientHeight()}, clRed);
  };
  // Leaving out the column lines keeps only the lines across, and dgHideBottomDataLine is expected
  // to leave as many pixels as leaving out the row lines does.
  const int both = reds({}), across = reds({dgColLinesDisableFixed}), down = reds({dgHideBottomDataLine});
  EXPECT_GT(across, 0);
  EXPECT_GT(down, across);
  EXPECT_GT(both, down);
  EXPECT_EQ(reds({dgRowLinesDisableFixed}), down);
  // With both kinds left out no red may remain.
  EXPECT_EQ(reds({dgRowLinesDisableFixed, dgColLinesDisableFixed}), 0);
}

TEST_F(GridLooks, HandlersTakeAwaySingleLines) {
  grid->SetHideAllLines(false);
  grid->SetOptions({dgTitles, dgRowLines, dgColLines});
  grid->SetFixedCols(1);
  grid->LineColors().SetFixedColor(clRed);
  // Looks at the one row of pixels right under a cell, where its bottom line is.
  const auto below = [&](int row) {
    const TRect cell = grid->CellRect(0, row);
    return Count({cell.Left, cell.Bottom, cell.Right, cell.Bottom + 1}, clRed);
  };
  const int whole = below(1);
  EXPECT_GT(whole, 20);
  // Data row 0 is grid row 1, so the line under row 1 goes while the one under row 2 stays whole.
  grid->OnBeforeDrawCell = [](TObject*, TwwCustomDrawGridCellInfo& cell) { cell.DrawBottomLine = cell.DataRow != 0; };
  EXPECT_EQ(below(1), 0);
  EXPECT_EQ(below(2), whole);
}

TEST_F(GridLooks, BelowTheLastRecordIsTheTitlesColour) {
  grid->SetHideAllLines(false);
  grid->SetTitleColor(clYellow);
  // A strip 10 pixels high near the bottom: covered by records at first, free once three are left.
  const int low = grid->ClientHeight() - 20;
  const TRect below{0, low, grid->ClientWidth() - 1, low + 10};
  EXPECT_EQ(Count({0, low, grid->CellRect(1, 1).Right, low + 10}, clYellow), 0);
  while (data->RecordCount() > 3) data->Delete();
  EXPECT_EQ(Count(below, clYellow), below.Width() * 10);
  // Padding in the header alone takes the titles' colour away from below the records.
  grid->SetPadColumnStyle(pcsPadHeader);
  EXPECT_EQ(Count(below, clYellow), 0);
}

TEST_F(GridLooks, HintsShowWhatIsCutOff) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgShowCellHint});
  std::vector<std::string> hints;
  // A missing window would add a question mark to the name, so the plain "Class" expected below
  // also says that there was one.
  grid->OnCreateHintWindow = [&](TObject*, TwwGridHintWindow* window, TField* field, const TRect&, bool&, int&, int&,
                                 bool&) { hints.push_back(field->FieldName() + (window ? "" : "?")); };
  // The text under this point fits its cell, so no hint may come.
  MoveMouse(*grid, 20, 50);
  EXPECT_THAT(hints, ElementsAre());
  data->Edit();
  data->FieldByName("Class").SetAsString("MMMMMMMMMMMMMMMMMMMM");
  data->Post();
  // The titles are 23 high and a row 18, so 30 lies in the first record, which has just got a text
  // wider than its column.
  MoveMouse(*grid, 22, 30);
  EXPECT_THAT(hints, ElementsAre("Class"));
}

}  // namespace
