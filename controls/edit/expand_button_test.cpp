// Controls in a grid's cells that do more than edit: the expand button; and what Escape takes back in the others.
#include "controls/edit/expand_button.h"

#include <gmock/gmock.h>

#include "controls/edit/date_time_picker.h"
#include "controls/edit/db_edit.h"
#include "controls/grid/data_grid.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"

namespace {

// Shows with their classes, and these with their rounds.
class ExpandButton : public testing::Test {
 protected:
  // Button opens the next level and is set when that one is built, so rounds has none. The form
  // owns what the pointers lead to.
  struct TLevel {
    TMemoryDataSet* Data;
    TDataSource* Source;
    TwwDBGrid* Grid;
    TwwExpandButton* Button = nullptr;
  };
  ExpandButton() {
    // Drops what was gathered before, since the destructor expects that the test itself left no
    // errors.
    TakeErrors();
    form->SetBounds(0, 0, 500, 340);
    shows = Level(nullptr, 20, 460, 280);
    classes = Level(&shows, 40, 400, 160);
    rounds = Level(&classes, 80, 340, 70);
    form->Show();
    shows.Grid->SetFocus();
    Settle();
  }
  ~ExpandButton() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  TLevel Level(TLevel* master, int records, int width, int height) {
    TLevel level{new TMemoryDataSet(form.get()), new TDataSource(form.get()), new TwwDBGrid(form.get())};
    for (const char* name : {"Num", "Of"}) level.Data->FieldDefs().Add({name, ftInteger});
    level.Data->FieldDefs().Add({"Name", ftString, 12});
    level.Data->FieldDefs().Add({"Date", ftDate});
    // Of is half of Num, so record 2 of one level has records 4 and 5 in the next. Each level has
    // twice the records of its master, which leaves no master without its two.
    for (int i = 0; i < records; ++i)
      level.Data->AddRecord({i, i / 2, "Name " + std::to_string(i), TVariant::OfDate(45000)});
    level.Source->SetDataSet(level.Data);
    level.Grid->SetParent(form.get());
    level.Grid->SetBounds(10, 10, width, height);
    level.Grid->Font().AssignNamed("text");
    level.Grid->SetDataSource(level.Source);
    if (master) {
      level.Data->SetIndexFieldNames("Of");
      level.Data->SetMasterFields("Num");
      level.Data->SetMasterSource(master->Source);
      master->Button = new TwwExpandButton(form.get());
      // The grid finds the button by this name, so it is set before ControlType() uses it. The
      // record count keeps the names apart: Button40 and Button80.
      master->Button->SetName("Button" + std::to_string(records));
      master->Button->SetGrid(level.Grid);
      master->Grid->ControlType().Add("Num;CustomEdit;" + master->Button->Name());
    }
    level.Data->Open();
    return level;
  }
  void Key(int key, TShiftState shift = {}) {
    TypeKey(key, shift);
    Settle();
  }
  void ClickSign(int row) {
    const TRect cell = shows.Grid->GetCellRectFull(1, row);
    // The sign lies at the left of the cell. The rectangle ends where an open detail begins, so
    // its middle hits the record's own line in either state.
    Click(*shows.Grid, cell.Left + 8, (cell.Top + cell.Bottom) / 2);
    Settle();
  }
  void ExpectClosed() {
    EXPECT_FALSE(shows.Grid->IsExpandButtonOpen());
    EXPECT_EQ(shows.Grid->RecordOffset(), 0);
    for (int row = 1; row < shows.Grid->RowCount(); ++row)
      EXPECT_EQ(shows.Grid->RowHeight(row), shows.Grid->DefaultRowHeight());
  }

  TOwned<TForm> form{New<TForm>(nullptr)};
  TLevel shows, classes, rounds;
};

// Row 3 holds Num 2, so the detail shows records 4 and 5, beginning with "Name 4". Without extra
// indents it stands 11 pixels inside the cell. Opening must work in a read-only grid and leave the
// dataset in browse state.
TEST_F(ExpandButton, AClickOpensTheDetailBelowItsRecordAlsoInAReadOnlyGrid) {
  std::string heard;
  shows.Button->OnBeforeExpand = [&](TObject*) { heard += "<"; };
  shows.Button->OnAfterExpand = [&](TObject*) { heard += "open"; };
  shows.Button->OnBeforeCollapse = [&](TObject*) { heard += ">"; };
  shows.Button->OnAfterCollapse = [&](TObject*) { heard += "closed"; };
  shows.Grid->SetReadOnly(true);
  ClickSign(3);
  ASSERT_TRUE(classes.Grid->ContainsFocus());
  const TRect cell = shows.Grid->GetCellRectFull(1, 3);
  EXPECT_EQ(classes.Grid->BoundsRect().TopLeft(), (TPoint{cell.Left + 11, cell.Bottom}));
  EXPECT_EQ(classes.Grid->AccessibleText(3, 1), "Name 4");
  EXPECT_EQ(classes.Grid->RowsThatFit(), 2) << "shrunk to its records";
  EXPECT_EQ(shows.Grid->CellRect(1, 4).Top, classes.Grid->BoundsRect().Bottom);
  ClickSign(3);
  ExpectClosed();
  EXPECT_EQ(heard, "<open>closed");
  EXPECT_EQ(shows.Data->State(), dsBrowse);
}

TEST_F(ExpandButton, ATextAtTheRightEndsBeforeTheEdgeOrTheSign) {
  struct TProbe : TwwExpandButton {
    using TwwExpandButton::GetCheckRect, TwwExpandButton::GetTextRect, TwwExpandButton::TwwExpandButton;
  };
  auto* button = new TProbe(form.get());
  button->SetParent(form.get());
  button->SetBounds(0, 300, 200, 24);
  button->SetDataSource(shows.Source);
  button->SetDataField("Name");
  const int start = button->GetTextRect().Left;
  button->SetTextAlignment(taRightJustify);
  EXPECT_EQ(button->GetTextRect().Right, 196);
  // The text would have to end at 26 now, which would push its beginning out at the left, so it
  // must not move.
  button->SetWidth(30);
  EXPECT_EQ(button->GetTextRect().Left, start) << "too long";
  button->SetWidth(200);
  button->SetButtonAlignment(taRightJustify);
  EXPECT_EQ(button->GetTextRect().Right, button->GetCheckRect().Left - 4);
}

TEST_F(ExpandButton, TheRowsMakeRoomAtTheEnd) {
  Key(VK_END, {ssCtrl});
  const int row = shows.Grid->Row();
  Key(VK_RIGHT, {ssCtrl});
  // The last record stands too low for its detail, so the rows have to be drawn higher.
  EXPECT_GT(shows.Grid->RecordOffset(), 0);
  EXPECT_EQ(shows.Grid->AccessibleText(3, shows.Grid->Row()), "Name 19");
  // MakeRoom() lets the detail reach one pixel past the client height.
  EXPECT_LE(classes.Grid->BoundsRect().Bottom, shows.Grid->ClientHeight() + 1);
  Key(VK_DOWN);
  EXPECT_EQ(classes.Data->RecNo(), 2);
  Key(VK_LEFT, {ssCtrl});
  ExpectClosed();
  EXPECT_EQ(shows.Grid->Row(), row);
  shows.Button->SetFocus();
  Key(VK_UP);
  EXPECT_EQ(shows.Data->RecNo(), 19) << "the outer grid has its keys again";
}

TEST_F(ExpandButton, DetailsWithinDetailsGrowAndCloseTogether) {
  Key(VK_RIGHT, {ssCtrl});
  const int height = classes.Grid->Height(), row = shows.Grid->RowHeight(1);
  // The first opening gave the focus to the inner grid, so the same keys now open its own detail.
  Key(VK_RIGHT, {ssCtrl});
  ASSERT_TRUE(rounds.Grid->ContainsFocus());
  EXPECT_LE(rounds.Grid->BoundsRect().Bottom, classes.Grid->ClientHeight() + 1);
  // The outer row grows by exactly what the middle grid grew, and gets its old height back when
  // the innermost detail closes.
  EXPECT_EQ(shows.Grid->RowHeight(1) - row, classes.Grid->Height() - height);
  Key(VK_LEFT, {ssCtrl});
  EXPECT_EQ(shows.Grid->RowHeight(1), row);
  Key(VK_RIGHT, {ssCtrl});
  // Going to another record is a data change in browse state, which closes the outer detail and,
  // through Collapse(), the inner one.
  shows.Data->Next();
  ExpectClosed();
  EXPECT_FALSE(classes.Button->Checked());
  EXPECT_TRUE(shows.Grid->ContainsFocus());
}

TEST_F(ExpandButton, RecordsWithoutDetailsHaveNoSign) {
  // Leaves rows 1 and 2, so that both are painted as copies. Row 1 has Num 0 and loses its sign;
  // row 2 has Num 1 and keeps it.
  shows.Data->MoveBy(2);
  const auto sign = [&](int row) {
    return CountPixels(PictureOf(*shows.Grid), shows.Grid->CellRect(1, row).Shrunk(2), clBlack);
  };
  shows.Button->SetAutoHideExpand(true);
  EXPECT_EQ(sign(1), 0);
  EXPECT_GT(sign(2), 0);
  shows.Button->OnCheckVisibleButton = [](TwwExpandButton*, TDataSet*, bool& show) { show = true; };
  EXPECT_EQ(sign(1), sign(2));
}

TEST_F(ExpandButton, EscapeTakesBackTheCellBeforeTheRecord) {
  auto* edit = new TwwDBEdit(form.get());
  edit->SetName("NameEdit");
  shows.Grid->ControlType().Add("Name;CustomEdit;NameEdit");
  shows.Data->Edit();
  // This change belongs to the record and not to the cell being typed in. It keeps the record in
  // edit state when Escape restores the cell, until the last Escape drops it.
  shows.Data->FieldByName("Of").SetAsInteger(7);
  // Columns count from zero: 2 is Name, with the edit from above, and 3 is Date.
  for (const int data_col : {2, 3}) {
    shows.Grid->MoveToDataCol(data_col);
    auto& control = dynamic_cast<TCustomEdit&>(*shows.Grid->CurrentCellControl());
    const std::string before = control.Text();
    TypeText("1");
    EXPECT_NE(control.Text(), before);
    Key(VK_ESCAPE);
    EXPECT_EQ(control.Text(), before);
    EXPECT_EQ(shows.Data->State(), dsEdit);
  }
  AnswerModal([](TCustomForm& box) { box.SetModalResult(mrYes); });
  Key(VK_ESCAPE);
  EXPECT_EQ(shows.Data->State(), dsBrowse);
}

// The events that need this room's controls; grid_handlers_test.cpp has the others.
class CellControlHandlers : public ExpandButton, public testing::WithParamInterface<std::tuple<int, int>> {};

// Ten events times six strikes: in each run one handler closes, changes or frees something midway,
// and opening and closing have to survive it.
TEST_P(CellControlHandlers, MayCloseOrFreeAnything) {
  const std::function<void()> strikes[] = {
      [&] { shows.Data->Close(); },  [&] { shows.Grid->Selected().SetText("Name\t9\tName"); },
      [&] { classes.Grid->Free(); }, [&] { shows.Button->Free(); },
      [&] { shows.Grid->Free(); },   [&] { form = nullptr; }};
  const auto [event, strike] = GetParam();
  // This reference empties when the grid is freed, unlike the plain pointer in shows.
  const TRef<TwwDBGrid> alive = shows.Grid;
  bool struck = false;
  // Strikes once only, since a second call would reach for what the first may have freed.
  const auto handler = [&, strike = strike](auto&&...) {
    if (!std::exchange(struck, true)) strikes[strike]();
  };
  TwwExpandButton& button = *shows.Button;
  TNotifyEvent* events[] = {&button.OnBeforeExpand,  &button.OnAfterExpand,  &button.OnBeforeCollapse,
                            &button.OnAfterCollapse, &button.OnClick,        &classes.Grid->OnEnter,
                            &classes.Grid->OnExit,   &classes.Grid->OnResize};
  // Events 0 to 7 come from the keys below. Event 8 needs a painting, and 9 needs the move to
  // Date, the last column, where the picker is created.
  if (event < 8) *events[event] = handler;
  if (event == 8) button.OnCheckVisibleButton = handler, PictureOf(*form);
  if (event == 9) shows.Grid->OnCreateDateTimePicker = handler, Key(VK_END);
  // The strike may already have freed the form, and with it the grids that take these keys.
  if (form) Key(VK_RIGHT, {ssCtrl});
  if (form) Key(VK_LEFT, {ssCtrl});
  EXPECT_TRUE(struck);
  if (alive) ExpectClosed();
  if (form) PictureOf(*form);
}

// The ranges give 0 to 9 and 0 to 5; a new event or strike needs a higher end, or it would not
// run.
INSTANTIATE_TEST_SUITE_P(Each, CellControlHandlers, testing::Combine(testing::Range(0, 10), testing::Range(0, 6)));

}  // namespace
