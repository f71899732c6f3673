// Layouts that are kept for the next run, and columns that fill their grid.
#include "controls/grid/grid_testing.h"
#include "controls/services/intl.h"
#include "platform/core/files.h"
#include "platform/core/registry.h"

namespace {

// Parts are field, width, title, read-only flag and group. Arranged leaves out Horse, which the
// test of new fields counts on, and the last line break is there because the whole text is
// compared.
constexpr const char *Designed = "Class\t12\tClass\r\nHorse\t8\tHorse\r\nPlace\t5\tPlace\r\n",
                     *Arranged = "Place\t7\tRank\tT\tResult\r\nClass\t20\tClass\tF\r\n";

class GridStorage : public ResultGrid {
 protected:
  GridStorage() { SetRegistryFile(""); }
  ~GridStorage() override { DeleteFile(file); }

  // Form F and grid G give the section FG, which Store() and the expectations use. The layout is
  // read when the form shows, so whatever affects loading belongs in prepare.
  TwwDBGrid& Open(const std::function<void(TwwDBGrid&)>& prepare = [](TwwDBGrid&) {}) {
    window.reset(New<TForm>(nullptr));
    window->SetName("F");
    auto& list = *new TwwDBGrid(window.get());
    list.SetName("G");
    list.SetParent(window.get());
    list.SetUseTFields(false);
    list.Selected().SetText(Designed);
    list.SetDataSource(source.get());
    list.IniAttributes().SetEnabled(true);
    list.IniAttributes().SetFileName(file);
    prepare(list);
    window->Show();
    return list;
  }
  void Store(const char* key, const char* value) {
    TMemIniFile ini(file);
    ini.WriteString("FG", key, value);
    ini.UpdateFile();
  }
  // Has to be called before the step that warns. It answers one dialog and counts it, so a warning
  // that fails to come shows in the final count.
  void ExpectWarning() {
    AnswerModal([&](TCustomForm& box) { ++warnings, box.SetModalResult(mrOk); });
  }

  std::string file = TempFileName();
  TOwned<TForm> window;
  int warnings = 0;
};

TEST_F(GridStorage, TheLayoutComesBack) {
  for (const bool registry : {false, true}) {
    const auto place = [&](TwwDBGrid& list) { list.IniAttributes().SetSaveToRegistry(registry); };
    Open(place).Selected().SetText(Arranged);
    window = nullptr;
    EXPECT_EQ(Open(place).Selected().Text(), Arranged);
    window = nullptr;
  }
  EXPECT_EQ(TMemIniFile(file).ReadString("FG", "Place", ""), "7;;Rank;;T;;Result");
  // The stored layout has no Horse, so the designed Horse line is added behind the two stored
  // ones.
  TwwDBGrid& list = Open([](TwwDBGrid& one) { one.IniAttributes().SetCheckNewFields(true); });
  EXPECT_EQ(list.Selected().Text(), Arranged + std::string("Horse\t8\tHorse\r\n"));
  list.Selected().SetText("Money\t6");
  // A new window must not load the layout again, or Money would be replaced before it is saved.
  // Its title comes from the field and its F from the missing read-only part.
  list.RecreateWnd();
  window = nullptr;
  EXPECT_EQ(TMemIniFile(file).ReadSectionValues("FG").size(), 1u);
  EXPECT_EQ(TMemIniFile(file).ReadString("FG", "Money", ""), "6;;Money;;F");
}

TEST_F(GridStorage, TheFieldsAreStoredAlsoWhenTheDatasetClosesFirst) {
  Open([](TwwDBGrid& list) { list.SetUseTFields(true); });
  data->FieldByName("Horse").SetDisplayWidth(17);
  // NoteFieldLayout does nothing with a closed dataset, so the 17 can come only from a layout
  // noted before this.
  data->Close();
  window = nullptr;
  EXPECT_EQ(TMemIniFile(file).ReadString("FG", "Horse", ""), "17;;Horse;;F");
}

TEST_F(GridStorage, NewFieldsShowAlsoInAGridWithoutLines) {
  Store("Place", "7;;Rank;;F");
  TwwDBGrid& list = Open([](TwwDBGrid& one) {
    one.Selected().Clear();
    one.SetUseTFields(true);
    one.IniAttributes().SetCheckNewFields(true);
  });
  // Place is the one stored column and comes first; the other fields of the dataset follow it.
  EXPECT_EQ(list.Fields(0)->DisplayLabel(), "Rank");
  EXPECT_EQ(list.FieldCount(), data->FieldCount());
}

TEST_F(GridStorage, WhatIsDamagedOrMissingIsToldAndChangesNothing) {
  // In the second round the section also holds what closing the first window saved. Those good
  // lines are dropped together with the bad one.
  for (const char* damaged : {"7", "wide;;Rank;;F"}) {
    Store("Place", damaged);
    ExpectWarning();
    EXPECT_EQ(Open().Selected().Text(), Designed);
    window = nullptr;
  }
  data->Close();
  Store("Place", "7");
  ExpectWarning();
  TwwDBGrid& late = Open([](TwwDBGrid& one) { one.SetUseTFields(true); });
  data->Open();
  EXPECT_EQ(late.FieldCount(), 3);
  window = nullptr;
  ExpectWarning();
  Open([](TwwDBGrid& list) { list.IniAttributes().SetFileName("/no/such/folder/grid.ini"); });
  window = nullptr;  // without a word
  // Two damaged values, one more with the dataset closed, and one missing folder. Closing that
  // last grid adds none, as saving is silent during destruction.
  EXPECT_EQ(warnings, 4);
}

TEST_F(GridStorage, ColumnsOfFieldsThatAreGoneLeaveTheDesignedOnes) {
  for (const bool of_fields : {true, false}) {
    Store("Pony", "7;;Pony;;F");
    Open([&](TwwDBGrid& list) { list.SetUseTFields(of_fields); });
    window = nullptr;
    // Pony is no field of the dataset, so its layout is passed over, and closing the grid stores
    // the designed columns in its place.
    EXPECT_EQ(TMemIniFile(file).ReadString("FG", "Horse", ""), "8;;Horse;;F");
    DeleteFile(file);
  }
  data->Close();
  Store("Pony", "7;;Pony;;F");
  const TwwDBGrid& late = Open([](TwwDBGrid& list) {
    list.Selected().Clear();
    list.SetUseTFields(true);
  });
  data->Open();
  EXPECT_EQ(late.FieldCount(), data->FieldCount()) << "also in a grid without lines whose dataset opens later";
}

class GridProportions : public ResultGrid {
 protected:
  GridProportions() {
    grid->SetUseTFields(false);
    grid->Selected().SetText(
        "Class\t10\tClass\tF\tA\r\nHorse\t10\tHorse\tF\tA\r\nPlace\t20\tPlace\r\nMoney\t20\tMoney");
    grid->SetOptions(grid->Options() + TwwDBGridOptions{dgProportionalColResize});
  }
  // The grid is not scrolled, the last column ends at the right edge, and the widths in characters
  // agree with those in pixels. With a zero 7 pixels wide, a column of 88 pixels has (88 - 4) / 7
  // = 12 characters.
  void ExpectFilled() {
    EXPECT_EQ(grid->LeftCol(), 1 + grid->FixedCols());
    EXPECT_NEAR(grid->GetCellRectFull(4, 0).Right, grid->ClientWidth(), 2);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(grid->GetColumn(i).DisplayWidth(), (grid->ColWidth(i + 1) - 4) / zero);
  }
  void DragBorder(int col, int by) {
    const TPoint border{grid->CellRect(col, 0).Right, grid->RowHeight(0) - 3};
    DragMouse(*grid, border, border + TPoint{by, 0});
  }
  int zero = TextWidth(grid->Font(), "0");
};

TEST_F(GridProportions, TheColumnsFillTheGridAtAnyWidth) {
  for (const int width : {640, 300, 500}) {
    grid->SetWidth(width);
    ExpectFilled();
    // Place has 20 characters and Class 10, so the ratio stays 2 to 1 but for rounding.
    EXPECT_NEAR(grid->ColWidth(3), 2 * grid->ColWidth(1), 2 * zero);
  }
  const std::string lines = grid->Selected().Text();
  // Laying out again at the same width must not let rounding shift the stored widths.
  grid->LayoutChanged();
  EXPECT_EQ(grid->Selected().Text(), lines);
  grid->SetWidth(60);
  // Too narrow for all four: the first column keeps two characters and its margin of 4, and the
  // last gets nothing.
  EXPECT_EQ(grid->ColWidth(1), 2 * zero + 4);
  EXPECT_EQ(grid->ColWidth(4), 0);
}

TEST_F(GridProportions, ADraggedBorderTakesFromTheColumnsBehindIt) {
  const int first = grid->ColWidth(1), third = grid->ColWidth(3);
  DragBorder(3, 8 * zero);
  ExpectFilled();
  EXPECT_EQ(grid->ColWidth(1), first);
  EXPECT_NEAR(grid->ColWidth(3), third + 8 * zero, zero);
  // Class and Horse share group A, whose right border this is, so they split the 10 characters, 5
  // for each.
  DragBorder(2, 10 * zero);  // the group's
  ExpectFilled();
  EXPECT_NEAR(grid->ColWidth(1), first + 5 * zero, zero);
  EXPECT_NEAR(grid->ColWidth(2), first + 5 * zero, zero);
}

TEST_F(GridProportions, FixedColumnsMayKeepTheirWidth) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgFixedProportionalResize});
  grid->SetFixedCols(1);
  const int first = grid->ColWidth(1);
  grid->SetWidth(400);
  ExpectFilled();
  EXPECT_EQ(grid->ColWidth(1), first);
}

}  // namespace
