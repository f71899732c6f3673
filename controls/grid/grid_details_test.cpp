// The finer points of keys, painting and settings.
#include "controls/grid/grid_testing.h"
#include "controls/services/field_settings.h"
#include "controls/services/intl.h"

namespace {

// Drives single keys, pictures and settings of a result grid and compares the grid, its dataset or
// its pixels before and after. A test changes one setting, sends keys or clicks, and reads the
// outcome from the current record, the current column or the open editor. Pictures of one cell are
// compared by counting differing pixels, so that drawing is judged by what shows. Cells in
// CellRect count the indicator and the titles, while data columns begin with 0 behind the
// indicator.
class GridDetails : public ResultGrid {
 protected:
  void With(TwwDBGridOptions options) { grid->SetOptions(grid->Options() + options); }
  bool Editing() { return grid->InplaceEditor() && grid->InplaceEditor()->Focused(); }
  TBitmap CellPicture(int col, int row) {
    // CellRect counts from the client area but the picture shows the whole grid, so the rectangle
    // is moved by the client area's corner. Without that, a border would shift the part that is
    // cut out.
    const TRect cell = grid->CellRect(col, row).Moved(grid->ClientArea().TopLeft());
    TBitmap part(cell.Width(), cell.Height());
    const TBitmap all = PictureOf(*grid);
    for (int y = 0; y < cell.Height(); ++y)
      for (int x = 0; x < cell.Width(); ++x) part.SetPixel(x, y, all.Pixel(cell.Left + x, cell.Top + y));
    return part;
  }
};

TEST_F(GridDetails, KeysLeaveTheEditorByTheRuleForAllControls) {
  grid->SetRowHeightPercent(250);
  grid->MoveToDataCol(2);
  Key(VK_F2);
  EXPECT_TRUE(grid->InplaceEditor()->WordWrap());
  Key(VK_DOWN);
  EXPECT_EQ(data->RecNo(), 2);
  Key(VK_F2);
  // Straight after F2, Down goes to the next record even from an editor that wraps. End has now
  // moved the caret, so the same key stays in the text.
  Key(VK_END);
  Key(VK_DOWN);
  EXPECT_TRUE(Editing());
  EXPECT_EQ(data->RecNo(), 2);
  // The first Home goes to the start of the text and column 2 stays current; the second one,
  // having nowhere to go in the text, leads to column 0.
  Key(VK_HOME);
  EXPECT_EQ(grid->GetCurrentDataCol(), 2);
  Key(VK_HOME);
  EXPECT_EQ(grid->GetCurrentDataCol(), 0);
  Key(VK_F2);
  Key(VK_END);
  Key(VK_END, {ssCtrl});
  EXPECT_EQ(data->RecNo(), 40);
  Key(VK_F2);
  Key(VK_INSERT);
  EXPECT_EQ(data->State(), dsInsert);
}

TEST_F(GridDetails, WhereEveryCellIsAnEditorItsKeysLeaveItAtTheEndsOfTheText) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgAlwaysShowEditor});
  const int last = grid->FieldCount() - 1;
  const std::pair<int, int> keys[] = {{VK_HOME, 0}, {VK_LEFT, 2}, {VK_END, last}, {VK_RIGHT, 4}};
  for (const auto& [key, leads_to] : keys) {
    grid->MoveToDataCol(3);
    grid->InplaceEditor()->SetSelection(1, 1);
    // The caret starts behind the first character. Left and Right would need several presses to
    // reach an end of the text, so Home or End takes them there; the next press of the key itself
    // must leave the cell.
    Key(key == VK_LEFT ? VK_HOME : key == VK_RIGHT ? VK_END : key);
    EXPECT_EQ(grid->GetCurrentDataCol(), 3);
    Key(key);
    EXPECT_EQ(grid->GetCurrentDataCol(), leads_to);
  }
}

TEST_F(GridDetails, TheGridHearsEachTypedKeyOnce) {
  std::string pressed, down;
  grid->OnKeyPress = [&](TObject*, char& key) { pressed += key; };
  // OnKeyDown gets key codes, which are capitals for letters, and OnKeyPress gets characters. A
  // key heard twice would give "aabbcc" here.
  grid->OnKeyDown = [&](TObject*, int& key, TShiftState) { down += static_cast<char>(key); };
  TypeText("abc");
  EXPECT_EQ(pressed, "abc");
  EXPECT_EQ(down, "ABC");
}

TEST_F(GridDetails, AMaskTakesOnlyWhatTheFieldCanHold) {
  grid->PictureMasks().Add("Place\t*@\tT\tT");
  grid->MoveToDataCol(2);
  // The x is dropped because Place holds numbers, although the column has a mask of its own: "1x2"
  // leaves "12".
  TypeText("1x2");
  EXPECT_EQ(grid->InplaceEditor()->Text(), "12");
}

TEST_F(GridDetails, DittoWithAlt) {
  grid->DittoAttributes().SetShortCutDittoField(ShortCut('D', {ssAlt}));
  Key(VK_DOWN);
  Key('D', {ssAlt});
  EXPECT_EQ(Current("Class"), "Class 1");
}

TEST_F(GridDetails, AnEditorThatAlwaysShowsComesBackWithTheFocusButNotWhereItIsUnwanted) {
  With({dgAlwaysShowEditor});
  grid->SetEditControlOptions({ecoDisableEditorIfReadOnly});
  // Place becomes read-only in the column list, and together with ecoDisableEditorIfReadOnly this
  // makes CanEditShow refuse. The first column keeps its editor, so both answers come from the
  // same settings.
  UpdateSelectedField(grid->Selected(), "Place", "T", -1, spReadOnly);
  other->SetFocus();
  grid->SetFocus();
  Settle();
  EXPECT_TRUE(Editing());
  grid->MoveToDataCol(2);
  EXPECT_FALSE(Editing());
}

TEST_F(GridDetails, TheRowOfAnEmptyGridTakesClicks) {
  while (!data->IsEmpty()) data->Delete();
  ClickCell(2, 0);
  EXPECT_EQ(grid->GetCurrentDataCol(), 2);
}

TEST_F(GridDetails, AListOpensWholeMemosAndScrollsSideways) {
  data->Edit();
  // 70000 characters are more than a 16-bit length can count (65535), so a text cut at that limit
  // would be noticed.
  data->FieldByName("Notes").SetAsString(std::string(70000, 'x'));
  data->Post();
  EXPECT_EQ(grid->GetCellDisplayText(6).size(), 70000u);
  With({dgRowSelect});
  bool opened = false;
  AnswerModal([&](TCustomForm& dialog) { opened = true, dialog.SetModalResult(mrCancel); });
  ClickCell(6, 1, true);
  EXPECT_TRUE(opened);
  grid->SetWidth(200);
  Key(VK_RIGHT, {ssCtrl});
  EXPECT_FALSE(grid->CellRect(8, 0).Empty());
  Key(VK_LEFT, {ssCtrl});
  EXPECT_EQ(grid->LeftCol(), 1);
}

TEST_F(GridDetails, FootersOutliveTheDataset) {
  grid->GetColumn(3).SetFooterValue("$9");
  data->Close();
  data->Open();
  EXPECT_EQ(grid->GetColumn(3).FooterValue(), "$9");
}

TEST_F(GridDetails, CheckBoxesNeedNeitherDefaultDrawingNorASecondValue) {
  const TBitmap ticked = CellPicture(6, 3);
  // The handler throws instead of drawing, and default drawing is switched off next, so an
  // unchanged picture means that the tick needs neither.
  grid->OnDrawDataCell = [](auto&&...) { throw Exception("no picture"); };
  grid->SetDefaultDrawing(false);
  grid->ControlType().SetText("Paid;CheckBox;Yes");
  EXPECT_EQ(Differences(ticked, CellPicture(6, 3)), 0);
  GlobalIntl().SetCheckBoxInGridStyle(cbStyleCheckmarkFlat);
  EXPECT_GT(Differences(ticked, CellPicture(6, 3)), 0);
  // This style belongs to the whole program and would stay for grids that are made later.
  GlobalIntl().SetCheckBoxInGridStyle(cbStyleAuto);
  grid->ControlType().Add("Class;URL-Link");
  EXPECT_EQ(grid->GetColumn(0).ControlKind(), "URL-Link");
  Settle();
}

TEST_F(GridDetails, MappedTextStandsAtTheLeft) {
  const TBitmap left = CellPicture(2, 3);
  data->FieldByName("Horse").SetAlignment(taRightJustify);
  EXPECT_EQ(Differences(left, CellPicture(2, 3)), 0);
}

TEST_F(GridDetails, ThePadIsFilledAlsoWithoutTitlesAndLines) {
  // SetOptions replaces the whole set, so titles, indicator and lines go. Two narrow columns and
  // two records then leave free space at the right (400, 10) and below (20, 200).
  grid->SetOptions({dgRowSelect});
  grid->SetHideAllLines(true);
  grid->Selected().SetText("Class\t9\tClass\r\nPlace\t5\tPlace");
  while (data->RecordCount() > 2) data->Delete();
  const TBitmap picture = PictureOf(*grid);
  EXPECT_TRUE(SameColor(picture.Pixel(400, 10), clBtnFace));
  EXPECT_TRUE(SameColor(picture.Pixel(20, 200), clBtnFace));
}

TEST_F(GridDetails, TitlesHaveTheParentsFontUntilTheyGetOne) {
  grid->SetParentFont(true);
  form->Font().AssignNamed("heading");
  EXPECT_TRUE(grid->TitleFont() == form->Font());
  grid->TitleFont().AssignNamed("column");
  EXPECT_FALSE(grid->ParentFont());
}

TEST_F(GridDetails, FixedColumnsThatCanBeEditedBeginWithTheFirst) {
  With({dgFixedEditable});
  grid->SetFixedCols(2);
  EXPECT_EQ(grid->GetCurrentDataCol(), 0);
}

TEST_F(GridDetails, TheThumbAtTheEndTellsOfAnotherTopRow) {
  int told = 0;
  grid->OnTopRowChanged = [&](TObject*) { ++told; };
  // Seven pixels beyond the client width lies the vertical scroll bar, and the drag pulls its
  // thumb to the bottom.
  const int x = grid->ClientWidth() + 7;
  DragMouse(*grid, {x, grid->RowHeight(0) + 25}, {x, grid->ClientHeight()});
  EXPECT_EQ(data->RecNo(), 40);
  EXPECT_EQ(told, 1);
}

TEST_F(GridDetails, AnActionWithoutASourceFollowsTheFocus) {
  TOwned<TDataSetAction> next(new TDataSetAction(nullptr));
  next->SetCommand(dcNext);
  // F2 moves the focus from the grid into its editor, and the action must still find the grid's
  // dataset from there.
  Key(VK_F2);
  next->Update();
  EXPECT_TRUE(next->Execute());
  EXPECT_EQ(data->RecNo(), 2);
  other->SetFocus();
  next->Update();
  EXPECT_FALSE(next->Enabled());
}

TEST_F(GridDetails, AHintCoversItsCellAndPassesClicksOn) {
  With({dgShowCellHint, dgNoLimitColSize});
  grid->GetColumn(0).SetDisplayWidth(3);
  TRef<TwwGridHintWindow> hint;
  grid->OnCreateHintWindow = [&](TObject*, TwwGridHintWindow* window, TField*, const TRect& cell, bool&, int&,
                                 int& most_height, bool&) {
    hint = window;
    EXPECT_EQ(most_height, cell.Height() - 2);
  };
  // Row 4 is the fourth record, as row 0 holds the titles. The click lands on the hint above that
  // cell and must still make record 4 current.
  const TPoint corner = grid->ClientToScreen(grid->CellRect(1, 4).TopLeft());
  MoveMouse(corner + TPoint{3, 5});
  MoveMouse(corner + TPoint{5, 6});
  ASSERT_TRUE(hint && hint->Shown());
  EXPECT_EQ(hint->BoundsRect().TopLeft(), (corner - TPoint{0, 1}));
  ClickMouse();
  EXPECT_EQ(data->RecNo(), 4);
}

}  // namespace
