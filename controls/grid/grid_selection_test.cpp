// Several records at once.
#include "controls/grid/grid_testing.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class GridSelection : public ResultGrid {
 protected:
  GridSelection() {
    grid->SetOptions(grid->Options() + TwwDBGridOptions{dgMultiSelect, dgRowSelect});
    grid->SetMultiSelectOptions({msoAutoUnselect, msoShiftSelect});
  }
  // Data rows count from 0 below the titles, hence the + 1. The clock moves on a second first, so
  // that two clicks on one row do not make a double click.
  void Choose(int data_row, TShiftState keys = {}) {
    clock.Advance(1000);
    MoveMouse(*grid, 30, grid->CellRect(1, data_row + 1).Top + 5);
    ClickMouse(mbLeft, keys);
  }
  // Sorts the selection into record order, then moves the dataset to each bookmark to read its
  // number. The dataset stays on the last of them, so a test that needs another current record has
  // to move again.
  std::vector<int> Numbers() {
    grid->SortSelectedList();
    std::vector<int> numbers;
    for (const TBookmark& record : std::vector(grid->SelectedBookmarks())) {
      data->GotoBookmark(record);
      numbers.push_back(data->RecNo());
    }
    return numbers;
  }
  bool Marked(int data_row) {
    return CountPixels(PictureOf(*grid), grid->CellRect(3, data_row + 1).Shrunk(3), clHighlight) > 0;
  }
  TTestClock clock;
};

TEST_F(GridSelection, ClicksAndTheBlankSelect) {
  EXPECT_FALSE(Marked(0)) << "the current record is not selected by itself";
  Choose(4);
  Choose(1, {ssCtrl});
  Choose(2, {ssCtrl});
  Choose(2, {ssCtrl});
  EXPECT_TRUE(Marked(1) && Marked(4));
  EXPECT_FALSE(Marked(2));
  // The last click left record 3 current though unselected, so Down reaches record 4 and the blank
  // adds it to records 2 and 5.
  Key(VK_DOWN);
  Key(VK_SPACE);
  data->Edit();
  EXPECT_FALSE(grid->IsSelectedRow(1));
  data->Cancel();
  EXPECT_THAT(Numbers(), ElementsAre(2, 4, 5));
  data->First();
  Choose(0);
  EXPECT_THAT(Numbers(), ElementsAre(1));
}

TEST_F(GridSelection, ARangeGoesEitherWayAndLeavesTheRowsWhereTheyAre) {
  for (const bool down : {true, false}) {
    data->First();
    data->MoveBy(20);
    // The number of the record in the first visible row. With record 21 in data row 6 that is 15,
    // and data rows 2 to 5 hold records 17 to 20.
    const int top = 21 - grid->GetDataRow();
    Choose(down ? 2 : 5);
    Choose(down ? 5 : 2, {ssShift});
    EXPECT_EQ(grid->Row(), down ? 6 : 3);
    EXPECT_EQ(Cell(0, 0), "Class " + std::to_string(top));
    EXPECT_THAT(Numbers(), ElementsAre(top + 2, top + 3, top + 4, top + 5));
  }
  // The record clicked first is out of sight by the second click, so the range must go by records,
  // not by visible rows.
  data->First();
  Choose(0);
  data->Last();
  Choose(grid->GetDataRow(), {ssShift});
  EXPECT_EQ(grid->SelectedBookmarks().size(), 40u);
}

TEST_F(GridSelection, AClickIntoTheRowThatIsBeingWrittenDoesNotPostIt) {
  grid->SetOptions(grid->Options() - TwwDBGridOptions{dgRowSelect} + TwwDBGridOptions{dgEditing});
  data->SetOnFilterRecord([&](TDataSet*, bool& accept) { accept = data->FieldByName("Place").AsInteger() != 9; });
  data->SetFiltered(true);
  ClickCell(2, 1);
  TypeText("9");
  clock.Advance(1000);
  ClickCell(0, 1);
  TypeText("Jumping");
  // This is "Class 2" followed by Place 9, not record 29: the 9 has reached the record, while
  // "Jumping" is still in the cell's editor.
  EXPECT_EQ(Current("Class") + Current("Place"), "Class 29") << "the record would be out of sight else";
  clock.Advance(1000);
  // Leaving the row posts it. The sample places run from 0 to 6, so the lookup for 9 can find just
  // the edited record.
  ClickCell(0, 3);
  data->SetFiltered(false);
  EXPECT_EQ(data->Lookup("Place", {9}, "Class"), TVariants{"Jumping"});
}

TEST_F(GridSelection, HandlersMayRefuse) {
  int asked = 0;
  grid->OnMultiSelectRecord = [&](TwwDBGrid*, bool selecting, bool& accept) {
    ++asked;
    // RecNo is that of the current record, so record 3 is refused only if the grid moves the
    // dataset to the record it asks about.
    accept = selecting && data->RecNo() != 3;
  };
  grid->SelectRecord();
  grid->SelectRecord();
  EXPECT_EQ(asked, 1);
  const TBookmark first = data->Bookmark();
  data->MoveBy(3);
  grid->SelectRecordRange(data->Bookmark(), first);
  grid->UnselectRecordRange(first, data->Bookmark());
  grid->OnMultiSelectAllRecords = [](TwwDBGrid*, bool, bool& accept) { accept = false; };
  grid->UnselectAll();
  EXPECT_THAT(Numbers(), ElementsAre(1, 2, 4));
}

TEST_F(GridSelection, ForgetsDeletedRecordsAndThoseOfAnotherDataset) {
  Choose(0);
  Choose(2, {ssShift});
  data->Delete();
  EXPECT_THAT(Numbers(), ElementsAre(1, 2));
  TOwned<TMemoryDataSet> others(new TMemoryDataSet(nullptr));
  others->FieldDefs().Add({"Class", ftString, 20});
  others->AddRecord({"Hack"});
  others->Open();
  source->SetDataSet(others.get());
  EXPECT_FALSE(grid->IsSelectedRecord());
  EXPECT_THAT(grid->SelectedBookmarks(), IsEmpty());
}

TEST_F(GridSelection, GoingThroughItDoesNotAskForAllRecordsEachTime) {
  struct TCounting : TMemoryDataSet {
    using TMemoryDataSet::TMemoryDataSet;
    bool BookmarkValid(const TBookmark& bookmark) override { return ++asked, TMemoryDataSet::BookmarkValid(bookmark); }
    int CompareBookmarks(const TBookmark& a, const TBookmark& b) override {
      return ++compared, TMemoryDataSet::CompareBookmarks(a, b);
    }
    int asked = 0, compared = 0;
  };
  constexpr int records = 200;
  TOwned<TCounting> many(new TCounting(nullptr));
  many->FieldDefs().Add({"Class", ftString, 20});
  for (int i = 0; i < records; ++i) many->AddRecord({"Hack"});
  many->Open();
  source->SetDataSet(many.get());
  const TBookmark first = many->Bookmark();
  many->Last();
  grid->SelectRecordRange(many->Bookmark(), first);
  for (const TBookmark& record : std::vector(grid->SelectedBookmarks())) many->GotoBookmark(record);
  // For 200 records the limit is 4000 calls; checking the whole list at each step would take 200 *
  // 200 = 40000.
  EXPECT_LT(many->asked, 20 * records) << "and not its square";
  many->Delete();
  many->Append();
  many->FieldByName("Class").SetAsString("New");
  many->Post();
  EXPECT_FALSE(grid->IsSelectedRecord());
  EXPECT_EQ(grid->SelectedBookmarks().size(), records - 1u);

  many->First();
  // Paints first what is still pending, so that the count covers just the step down. With 10 rows
  // the limit is 400, while 10 rows against 199 records would make 1990.
  PictureOf(*grid);
  many->compared = 0;
  Key(VK_DOWN);
  PictureOf(*grid);
  EXPECT_LT(many->compared, 2 * 20 * grid->RowsThatFit()) << "nor does a frame compare each row with each record";
}

TEST_F(GridSelection, ACalculatedColumnTicksRecordsAlsoInAListThatIsReadOnly) {
  data->Close();
  for (const char* name : {"Class", "Selected"}) {
    auto* field = new TStringField(data.get());
    field->SetFieldName(name);
    field->SetSize(20);
    if (name[0] == 'S') field->SetFieldKind(fkCalculated);
    field->SetDataSet(data.get());
  }
  grid->SetUseTFields(false);
  grid->Selected().SetText("Selected\t5\tTake\r\nClass\t12\tClass");
  grid->ControlType().SetText("Selected;CheckBox;Y;N");
  grid->SetOptions(grid->Options() - TwwDBGridOptions{dgRowSelect, dgMultiSelect});
  grid->SetEditControlOptions({ecoCheckboxSingleClick});
  grid->SetReadOnly(true);
  data->Open();
  const TBitmap before = PictureOf(*grid);
  Choose(1);
  // The clicks tick records 2 and 1, and the blank unticks record 1 again, so the first row ends
  // as it was in the first picture.
  Choose(0);
  Key(VK_SPACE);
  EXPECT_GT(Differences(before, PictureOf(*grid)), 0) << "the second row's tick";
  EXPECT_THAT(Numbers(), ElementsAre(2));
}

}  // namespace
