/*
 * Drives edits, combos, a check box and a radio group as editors in the cells of a grid. Each test
 * builds a form that owns the controls and tables it needs; where a field gets its own editor, a
 * ControlType line ties the two by the editor's component name. The key tests type at whatever has
 * the focus, let things settle, then read the focus, the current field and the record. The paint
 * tests take pictures and count or compare pixels.
 */
#include <gtest/gtest.h>

#include "controls/edit/check_box.h"
#include "controls/edit/combo_box.h"
#include "controls/edit/lookup_combo.h"
#include "controls/edit/radio_group.h"
#include "controls/grid/data_grid.h"
#include "platform/core/clock.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

namespace {

// The box covers 80 by 20, that is 1600 pixels, so a count above 800 means that more than half of
// it has the colour. The rest is left for the caption and the square.
TEST(EditsInCells, ACheckBoxTakesTheColourOfTheActiveRecord) {
  TOwned<TForm> form(new TForm(nullptr));
  auto& grid = *new TwwDBGrid(form.get());
  auto& box = *new TwwCheckBox(form.get());
  grid.SetParent(form.get());
  box.SetParent(&grid);
  box.SetBounds(20, 30, 80, 20);
  form->Show();
  grid.SetFocus();
  EXPECT_GT(CountPixels(PictureOf(box), clHighlight), 800);
  grid.PaintOptions().SetActiveRecordColor(clYellow);
  EXPECT_GT(CountPixels(PictureOf(box), clYellow), 800);
}

// Both columns show the same word, one painted by the grid and one as the caption of the box, so
// the first pixel line with text in it must be equally far down in both cells.
TEST(EditsInCells, ACaptionStandsBesideTheTextsOfItsRow) {
  TOwned<TForm> form(new TForm(nullptr));
  auto& table = *new TMemoryDataSet(form.get());
  auto& source = *new TDataSource(form.get());
  auto& grid = *new TwwDBGrid(form.get());
  auto& box = *new TwwCheckBox(form.get());
  table.FieldDefs().Add({"Name", ftString, 10});
  table.FieldDefs().Add({"Flag", ftBoolean});
  for (int row = 0; row < 2; ++row) table.AddRecord({"Secret", false});
  table.Open();
  source.SetDataSet(&table);
  box.SetName("Box");
  box.SetCaption("Secret");
  box.SetDataSource(&source);
  box.SetDataField("Flag");
  grid.SetParent(form.get());
  grid.SetBounds(0, 0, 300, 200);
  grid.ControlType().Add("Flag;CustomEdit;Box;F");
  grid.SetDataSource(&source);
  form->Show();
  for (const TwwDBGridOptions lines : {TwwDBGridOptions{dgRowLines}, TwwDBGridOptions{dgRowLinesDisableFixed}}) {
    // Takes out both kinds of row lines before adding one, so each round has exactly one of them
    // whatever the defaults are.
    grid.SetOptions(grid.Options() - TwwDBGridOptions{dgRowLines, dgRowLinesDisableFixed} + lines);
    const TBitmap picture = PictureOf(grid);
    const auto top_of_text = [&](int col, int beside) {
      const TRect cell = grid.CellRect(col, 2).Moved(grid.ClientArea().TopLeft());
      int y = cell.Top;
      // Goes down the cell in strips one pixel high until one has text in it. The check box column
      // starts 17 pixels further right, past the square, which would otherwise be taken for text.
      while (y < cell.Bottom && !CountPixels(picture, {cell.Left + beside, y, cell.Right - 1, y + 1}, clWindowText, 90))
        ++y;
      return y - cell.Top;
    };
    EXPECT_EQ(top_of_text(1, 0), top_of_text(2, 17)) << lines.Bits();
    // A cell without text gives its full height, so two blank cells would pass as equal; this
    // bound tells them from cells with text.
    EXPECT_LT(top_of_text(1, 0), 10);
  }
}

// The same controls over the cells of a grid, which takes the keys that leave a cell.
TEST(EditsInCells, WriteTheRecordsOfAGrid) {
  TOwned<TForm> form(new TForm(nullptr));
  auto& table = *new TMemoryDataSet(form.get());
  auto& source = *new TDataSource(form.get());
  auto& grid = *new TwwDBGrid(form.get());
  auto& edit = *new TwwDBEdit(form.get());
  auto& combo = *new TwwDBComboBox(form.get());
  form->SetBounds(0, 0, 400, 300);
  for (TWinControl* control : std::initializer_list<TWinControl*>{&grid, &edit, &combo}) control->SetParent(form.get());
  grid.SetBounds(10, 10, 300, 200);
  table.FieldDefs().Add({"Name", ftString, 10});
  table.FieldDefs().Add({"Secret", ftBoolean});
  for (const char* name : {"Star", "Moon", "Sun"}) table.AddRecord({name, true});
  source.SetDataSet(&table);
  edit.SetName("NameEdit");
  edit.Frame().SetEnabled(true);
  edit.SetDataSource(&source);
  edit.SetDataField("Name");
  combo.SetName("SecretCombo");
  combo.Frame().SetEnabled(true);
  // The tab parts the text shown from the value stored: a field that is true shows Yes, and
  // choosing No writes False.
  for (const char* item : {"No\tFalse", "Yes\tTrue"}) combo.Items().Add(item);
  combo.SetMapList(true);
  combo.SetDataSource(&source);
  combo.SetDataField("Secret");
  grid.ControlType().Add("Name;CustomEdit;NameEdit;F");
  grid.ControlType().Add("Secret;CustomEdit;SecretCombo;F");
  grid.SetDataSource(&source);
  table.Open();
  form->Show();
  // Takes what was reported while setting up, so that the check at the end speaks of the keys
  // alone.
  TakeErrors();
  auto key = [](int which, TShiftState shift = {}) {
    TypeKey(which, shift);
    Settle();
  };

  grid.SetFocus();
  Settle();
  // The grid has the focus, not the edit: the typing itself brings the edit into the cell, and its
  // text replaces Star.
  TypeText("Comet");
  Settle();
  EXPECT_EQ(edit.Text(), "Comet");
  EXPECT_TRUE(edit.Focused());
  // The frame was enabled above, but doesn't count while the edit stands in a cell.
  EXPECT_FALSE(edit.Frame().IsFrameEffective());
  key(VK_LEFT);
  EXPECT_TRUE(edit.Focused()) << "within the text";
  // Down leaves the cell where Left did not. The record left behind must have been written, which
  // going back to it shows.
  key(VK_DOWN);
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Moon");
  table.Prior();
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Comet");

  key(VK_TAB);
  EXPECT_EQ(grid.GetCurrentField()->FieldName(), "Secret");
  EXPECT_EQ(grid.GetCellDisplayText(1), "Yes");
  TypeText("n");
  Settle();
  EXPECT_EQ(combo.Text(), "No");
  // Closed, the combo leaves the arrows to the grid; open, it keeps them. From No, Down goes to
  // Yes and Up back to No, Return closes the list, and the next Down moves to another record,
  // which writes False.
  key(VK_F4);
  ASSERT_TRUE(combo.IsDroppedDown());
  key(VK_DOWN);
  EXPECT_EQ(combo.Text(), "Yes") << "the open list has the arrows";
  key(VK_UP);
  key(VK_RETURN);
  EXPECT_FALSE(combo.IsDroppedDown());
  key(VK_DOWN);
  table.Prior();
  EXPECT_FALSE(table.FieldByName("Secret").AsBoolean());

  // A new last record goes without a word when it is left empty, but not with what was typed over its cells.
  for (const int leaves : {VK_UP, VK_DOWN, VK_PRIOR}) {
    for (const char* column : {"Name", "Secret"}) {
      table.Last();
      grid.SelectColumnOfField(table.FieldByName(column));
      // Six rounds, each adding one record to the three at the start. When Down is the key that
      // leaves, it saves the record and begins another empty one, which the Up after it drops
      // again; the count is therefore before + 1 for all three keys.
      const int before = table.RecordCount();
      key(VK_DOWN);
      ASSERT_EQ(table.State(), dsInsert);
      TypeText("n");
      Settle();
      key(leaves);
      key(VK_UP);
      EXPECT_EQ(table.RecordCount(), before + 1) << column << leaves;
      table.Last();
      // In the Secret column the n chooses No, so the field holds False, which is a value and not
      // null.
      EXPECT_FALSE(table.FieldByName(column).IsNull());
      // The same way in and out with nothing typed: the count stays.
      key(VK_DOWN);
      key(VK_UP);
      EXPECT_EQ(table.RecordCount(), before + 1);
    }
  }
  EXPECT_TRUE(TakeErrors().empty());
}

// Who types a name takes it with Tab, and goes on in the next cell.
TEST(EditsInCells, TabGoesOnFromAnOpenList) {
  TOwned<TForm> form(new TForm(nullptr));
  auto& table = *new TMemoryDataSet(form.get());
  auto& horses = *new TMemoryDataSet(form.get());
  auto& source = *new TDataSource(form.get());
  auto& grid = *new TwwDBGrid(form.get());
  auto& size = *new TwwDBComboBox(form.get());
  auto& horse = *new TwwDBLookupCombo(form.get());
  auto& other = *new TEdit(form.get());
  form->SetBounds(0, 0, 500, 300);
  for (TWinControl* control : std::initializer_list<TWinControl*>{&grid, &size, &horse, &other})
    control->SetParent(form.get());
  grid.SetBounds(10, 10, 480, 200);
  table.FieldDefs().Add({"Horse", ftInteger});
  table.FieldDefs().Add({"Size", ftString, 4});
  table.FieldDefs().Add({"Day", ftDate});
  table.FieldDefs().Add({"Name", ftString, 10});
  // Two equal records, one for the round with Tab and one for the round with Return, so that each
  // starts from horse 1, size 14 and the fourth of July.
  for (int i = 0; i < 2; ++i) table.AddRecord({1, "14", TVariant::OfDate(EncodeDate(2004, 7, 4)), "x"});
  horses.FieldDefs().Add({"Num", ftInteger});
  horses.FieldDefs().Add({"Horse", ftString, 20});
  // Numbers the horses from 1: Domino 1, Star 2, Starlight 3. The record keeps the number, the
  // cell shows the name.
  int number = 0;
  for (const char* name : {"Domino", "Star", "Starlight"}) horses.AddRecord({++number, name});
  horses.Open();
  source.SetDataSet(&table);
  size.SetName("SizeCombo");
  for (const char* item : {"10", "12", "14"}) size.Items().Add(item);
  horse.SetName("HorseCombo");
  horse.SetLookupTable(&horses);
  horse.SetLookupField("Num");
  horse.Selected().Add("Horse\t18\tHorse");
  horse.SetStyle(csDropDownList);
  horse.SetAutoDropDown(true);
  grid.ControlType().SetText("Horse;CustomEdit;HorseCombo\r\nSize;CustomEdit;SizeCombo");
  grid.SetDataSource(&source);
  table.Open();
  form->Show();
  auto key = [](int which, TShiftState shift = {}) {
    TypeKey(which, shift);
    Settle();
  };

  for (const int on : {VK_TAB, VK_RETURN}) {
    // Return goes to the next cell only with dgEnterToTab; Tab needs no option.
    grid.SetKeyOptions(on == VK_TAB ? TwwDBGridKeyOptions() : TwwDBGridKeyOptions{dgEnterToTab});
    grid.SetFocus();
    grid.SetCurrentDataCol(0);
    Settle();
    // Typing opens the list by itself and finds Star; Down goes on to Starlight, so the record
    // must end with 3 and not 2.
    TypeText("star");
    Settle();
    ASSERT_TRUE(horse.IsDroppedDown());
    key(VK_DOWN);
    key(on);
    EXPECT_EQ(grid.GetCurrentField()->FieldName(), "Size");
    // All three sizes begin with 1, so the typing doesn't settle which is meant; Down in the open
    // list arrives at the first, 10.
    TypeText("1");
    key(VK_F4);
    key(VK_DOWN);
    key(on);
    EXPECT_EQ(grid.GetCurrentField()->FieldName(), "Day");
    // Day has no line in ControlType and gets an editor from the grid. The 8 replaces the month,
    // so 7/4 becomes 8/4 with day and year kept.
    TypeText("8");
    key(VK_F4);
    key(on);
    EXPECT_EQ(grid.GetCurrentField()->FieldName(), "Name");
    EXPECT_TRUE(grid.ContainsFocus());
    table.Post();
    EXPECT_EQ(table.FieldByName("Horse").AsInteger(), 3);
    EXPECT_EQ(table.FieldByName("Size").AsString(), "10");
    EXPECT_EQ(table.FieldByName("Day").AsDateTime(), EncodeDate(2004, 8, 4));
    table.Next();
  }
  grid.SetCurrentDataCol(0);
  Settle();
  // A name that isn't in the list holds the cell and shows a hint. Escape gives the typing up, and
  // Tab then leaves with Starlight, which the round with Return had put into this second record.
  TypeText("moon");
  Settle();
  key(VK_TAB);
  EXPECT_EQ(horse.Text(), "moon") << "the cell is not left";
  EXPECT_EQ(ShownHint(), "'moon' is not in the list.");
  key(VK_ESCAPE);
  key(VK_TAB);
  EXPECT_EQ(grid.GetCellDisplayText(0), "Starlight");
  EXPECT_TRUE(TakeErrors().empty());
}

// A control that is painted into every row leaves the texts where the grid itself has them.
TEST(EditsInCells, PaintTextsWhereTheGridDoes) {
  TOwned<TForm> form(new TForm(nullptr));
  auto& horses = *new TMemoryDataSet(form.get());
  auto& table = *new TMemoryDataSet(form.get());
  auto& source = *new TDataSource(form.get());
  form->SetBounds(0, 0, 400, 300);
  horses.FieldDefs().Add({"Num", ftInteger});
  horses.FieldDefs().Add({"Points", ftInteger});
  horses.FieldDefs().Add({"Name", ftString, 10});
  horses.AddRecord({1, 250, "Thunder"});
  horses.Open();
  table.FieldDefs().Add({"Name", ftString, 10});
  table.FieldDefs().Add({"Place", ftInteger});
  table.FieldDefs().Add({"Horse", ftInteger});
  for (const char* name : {"Star", "Moon", "Sun"}) table.AddRecord({name, 12, 1});
  source.SetDataSet(&table);
  auto &name = *new TwwDBEdit(form.get()), &place = *new TwwDBEdit(form.get());
  auto& horse = *new TwwDBLookupCombo(form.get());
  name.SetName("NameEdit");
  place.SetName("PlaceEdit");
  horse.SetName("HorseEdit");
  for (TWinControl* control : std::initializer_list<TWinControl*>{&name, &place, &horse})
    control->SetParent(form.get());
  horse.SetLookupTable(&horses);
  horse.SetLookupField("Num");
  horse.SetUseTFields(false);
  table.Open();
  form->Show();

  // Neither case below expects centred, so the first one fails if the title event never comes.
  TAlignment title = taCenter;
  auto picture = [&](const std::string& everywhere, TwwDBGridOptions lines) {
    TOwned<TwwDBGrid> grid(new TwwDBGrid(form.get()));
    grid->SetParent(form.get());
    grid->SetBounds(0, 0, 300, 200);
    grid->SetOptions(grid->Options() - TwwDBGridOptions{dgRowLines, dgRowLinesDisableFixed} + lines);
    // Makes lines such as "Name;CustomEdit;NameEdit;T". The last part is T for an edit painted
    // into every row and F for one that isn't, where the grid paints the texts itself.
    for (const char* field : {"Name", "Place", "Horse"})
      grid->ControlType().Add(std::string(field) + ";CustomEdit;" + field + "Edit;" + everywhere);
    grid->OnCalcTitleAttributes = [&](TObject*, const std::string& field, TFont&, TBrush&, TAlignment&) {
      if (field == "Horse") title = grid->GetFieldAlignment(field);
    };
    grid->SetDataSource(&source);
    const TBitmap shown = PictureOf(*grid);
    // The edits go back to the form before this grid ends with the scope, since the next picture
    // needs them again.
    for (TWinControl* control : std::initializer_list<TWinControl*>{&name, &place, &horse})
      control->SetParent(form.get());
    return shown;
  };
  // The Horse field is a number in both cases. Only the second tells whether the alignment follows
  // the looked-up column: Thunder stands left, while 250 stands right just as the key would.
  for (const auto& [column, alignment] :
       {std::pair("Points\t10\tPoints", taRightJustify), {"Name\t10\tName", taLeftJustify}}) {
    horse.Selected().SetText(column);
    for (const TwwDBGridOptions lines : {TwwDBGridOptions{dgRowLines}, TwwDBGridOptions{dgRowLinesDisableFixed}})
      EXPECT_EQ(Differences(picture("F", lines), picture("T", lines)), 0) << column << lines.Bits();
    EXPECT_EQ(title, alignment) << column << "as what stands below, whose key is a number";
  }
}

// The arrows go from button to button, and leave the cell behind the last one.
TEST(EditsInCells, ChooseAmongButtonsWithTheArrows) {
  TOwned<TForm> form(new TForm(nullptr));
  auto& table = *new TMemoryDataSet(form.get());
  auto& source = *new TDataSource(form.get());
  auto& grid = *new TwwDBGrid(form.get());
  auto& group = *new TwwRadioGroup(form.get());
  form->SetBounds(0, 0, 400, 300);
  grid.SetParent(form.get());
  grid.SetBounds(10, 10, 380, 200);
  group.SetParent(form.get());
  group.SetName("SideGroup");
  group.SetColumns(3);
  for (const char* item : {"Left", "Centre", "Right"}) group.Items().Add(item);
  table.FieldDefs().Add({"Side", ftString, 30});
  table.FieldDefs().Add({"Name", ftString, 10});
  for (const char* name : {"Star", "Moon"}) table.AddRecord({"Left", name});
  source.SetDataSet(&table);
  grid.ControlType().Add("Side;CustomEdit;SideGroup;F");
  grid.SetDataSource(&source);
  table.Open();
  form->Show();
  grid.SetFocus();
  Settle();
  auto key = [](int which, TShiftState shift = {}) {
    TypeKey(which, shift);
    Settle();
  };

  key(VK_F2);
  ASSERT_TRUE(group.ContainsFocus());
  key(VK_RIGHT);
  // With three columns the buttons stand in one row, yet Down moves on like Right: from Left to
  // Centre with the first key, to the button at index 2 with the second. The record stays.
  key(VK_DOWN);
  EXPECT_TRUE(group.Buttons()[2]->Focused());
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Star") << "the same record";
  key(VK_SPACE);
  EXPECT_EQ(table.FieldByName("Side").AsString(), "Left") << "written when the cell is left";
  // There is no button after the last, so this Right goes to the next cell, and leaving is what
  // writes the choice made with the space bar.
  key(VK_RIGHT);
  EXPECT_EQ(grid.GetCurrentField()->FieldName(), "Name");
  EXPECT_EQ(table.FieldByName("Side").AsString(), "Right");
  key(VK_LEFT);
  key(VK_F2);
  // With Ctrl, Down is no longer a step among the buttons but goes to the next record.
  key(VK_DOWN, {ssCtrl});
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Moon");
  EXPECT_TRUE(TakeErrors().empty());
}

}  // namespace
