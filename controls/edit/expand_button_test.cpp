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
  struct TLevel {
    TMemoryDataSet* data;
    TDataSource* source;
    TwwDBGrid* grid;
    TwwExpandButton* button = nullptr;
  };
  ExpandButton() {
    TakeErrors();
    form->SetBounds(0, 0, 500, 340);
    shows = Level(nullptr, 20, 460, 280);
    classes = Level(&shows, 40, 400, 160);
    rounds = Level(&classes, 80, 340, 70);
    form->Show();
    shows.grid->SetFocus();
    Settle();
  }
  ~ExpandButton() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  TLevel Level(TLevel* master, int records, int width, int height) {
    TLevel level{new TMemoryDataSet(form.get()), new TDataSource(form.get()), new TwwDBGrid(form.get())};
    for (const char* name : {"Num", "Of"}) level.data->FieldDefs().Add({name, ftInteger});
    level.data->FieldDefs().Add({"Name", ftString, 12});
    level.data->FieldDefs().Add({"Date", ftDate});
    for (int i = 0; i < records; ++i)
      level.data->AddRecord({i, i / 2, "Name " + std::to_string(i), TVariant::OfDate(45000)});
    level.source->SetDataSet(level.data);
    level.grid->SetParent(form.get());
    level.grid->SetBounds(10, 10, width, height);
    level.grid->Font().AssignNamed("text");
    level.grid->SetDataSource(level.source);
    if (master) {
      level.data->SetIndexFieldNames("Of");
      level.data->SetMasterFields("Num");
      level.data->SetMasterSource(master->source);
      master->button = new TwwExpandButton(form.get());
      master->button->SetName("Button" + std::to_string(records));
      master->button->SetGrid(level.grid);
      master->grid->ControlType().Add("Num;CustomEdit;" + master->button->Name());
    }
    level.data->Open();
    return level;
  }
  void Key(int key, TShiftState shift = {}) {
    TypeKey(key, shift);
    Settle();
  }
  void ClickSign(int row) {
    const TRect cell = shows.grid->GetCellRectFull(1, row);
    Click(*shows.grid, cell.Left + 8, (cell.Top + cell.Bottom) / 2);
    Settle();
  }
  void ExpectClosed() {
    EXPECT_FALSE(shows.grid->IsExpandButtonOpen());
    EXPECT_EQ(shows.grid->RecordOffset(), 0);
    for (int row = 1; row < shows.grid->RowCount(); ++row)
      EXPECT_EQ(shows.grid->RowHeight(row), shows.grid->DefaultRowHeight());
  }

  TOwned<TForm> form{New<TForm>(nullptr)};
  TLevel shows, classes, rounds;
};

TEST_F(ExpandButton, AClickOpensTheDetailBelowItsRecordAlsoInAReadOnlyGrid) {
  std::string heard;
  shows.button->OnBeforeExpand = [&](TObject*) { heard += "<"; };
  shows.button->OnAfterExpand = [&](TObject*) { heard += "open"; };
  shows.button->OnBeforeCollapse = [&](TObject*) { heard += ">"; };
  shows.button->OnAfterCollapse = [&](TObject*) { heard += "closed"; };
  shows.grid->SetReadOnly(true);
  ClickSign(3);
  ASSERT_TRUE(classes.grid->ContainsFocus());
  const TRect cell = shows.grid->GetCellRectFull(1, 3);
  EXPECT_EQ(classes.grid->BoundsRect().TopLeft(), (TPoint{cell.Left + 11, cell.Bottom}));
  EXPECT_EQ(classes.grid->AccessibleText(3, 1), "Name 4");
  EXPECT_EQ(classes.grid->RowsThatFit(), 2) << "shrunk to its records";
  EXPECT_EQ(shows.grid->CellRect(1, 4).Top, classes.grid->BoundsRect().Bottom);
  ClickSign(3);
  ExpectClosed();
  EXPECT_EQ(heard, "<open>closed");
  EXPECT_EQ(shows.data->State(), dsBrowse);
}

TEST_F(ExpandButton, ATextAtTheRightEndsBeforeTheEdgeOrTheSign) {
  struct TProbe : TwwExpandButton {
    using TwwExpandButton::GetCheckRect, TwwExpandButton::GetTextRect, TwwExpandButton::TwwExpandButton;
  };
  auto* button = new TProbe(form.get());
  button->SetParent(form.get());
  button->SetBounds(0, 300, 200, 24);
  button->SetDataSource(shows.source);
  button->SetDataField("Name");
  const int start = button->GetTextRect().Left;
  button->SetTextAlignment(taRightJustify);
  EXPECT_EQ(button->GetTextRect().Right, 196);
  button->SetWidth(30);
  EXPECT_EQ(button->GetTextRect().Left, start) << "too long";
  button->SetWidth(200);
  button->SetButtonAlignment(taRightJustify);
  EXPECT_EQ(button->GetTextRect().Right, button->GetCheckRect().Left - 4);
}

TEST_F(ExpandButton, TheRowsMakeRoomAtTheEnd) {
  Key(VK_END, {ssCtrl});
  const int row = shows.grid->Row();
  Key(VK_RIGHT, {ssCtrl});
  EXPECT_GT(shows.grid->RecordOffset(), 0);
  EXPECT_EQ(shows.grid->AccessibleText(3, shows.grid->Row()), "Name 19");
  EXPECT_LE(classes.grid->BoundsRect().Bottom, shows.grid->ClientHeight() + 1);
  Key(VK_DOWN);
  EXPECT_EQ(classes.data->RecNo(), 2);
  Key(VK_LEFT, {ssCtrl});
  ExpectClosed();
  EXPECT_EQ(shows.grid->Row(), row);
  shows.button->SetFocus();
  Key(VK_UP);
  EXPECT_EQ(shows.data->RecNo(), 19) << "the outer grid has its keys again";
}

TEST_F(ExpandButton, DetailsWithinDetailsGrowAndCloseTogether) {
  Key(VK_RIGHT, {ssCtrl});
  const int height = classes.grid->Height(), row = shows.grid->RowHeight(1);
  Key(VK_RIGHT, {ssCtrl});
  ASSERT_TRUE(rounds.grid->ContainsFocus());
  EXPECT_LE(rounds.grid->BoundsRect().Bottom, classes.grid->ClientHeight() + 1);
  EXPECT_EQ(shows.grid->RowHeight(1) - row, classes.grid->Height() - height);
  Key(VK_LEFT, {ssCtrl});
  EXPECT_EQ(shows.grid->RowHeight(1), row);
  Key(VK_RIGHT, {ssCtrl});
  shows.data->Next();
  ExpectClosed();
  EXPECT_FALSE(classes.button->Checked());
  EXPECT_TRUE(shows.grid->ContainsFocus());
}

TEST_F(ExpandButton, RecordsWithoutDetailsHaveNoSign) {
  shows.data->MoveBy(2);
  const auto sign = [&](int row) {
    return CountPixels(PictureOf(*shows.grid), shows.grid->CellRect(1, row).Shrunk(2), clBlack);
  };
  shows.button->SetAutoHideExpand(true);
  EXPECT_EQ(sign(1), 0);
  EXPECT_GT(sign(2), 0);
  shows.button->OnCheckVisibleButton = [](TwwExpandButton*, TDataSet*, bool& show) { show = true; };
  EXPECT_EQ(sign(1), sign(2));
}

TEST_F(ExpandButton, EscapeTakesBackTheCellBeforeTheRecord) {
  auto* edit = new TwwDBEdit(form.get());
  edit->SetName("NameEdit");
  shows.grid->ControlType().Add("Name;CustomEdit;NameEdit");
  shows.data->Edit();
  shows.data->FieldByName("Of").SetAsInteger(7);
  for (const int data_col : {2, 3}) {
    shows.grid->MoveToDataCol(data_col);
    auto& control = dynamic_cast<TCustomEdit&>(*shows.grid->CurrentCellControl());
    const std::string before = control.Text();
    TypeText("1");
    EXPECT_NE(control.Text(), before);
    Key(VK_ESCAPE);
    EXPECT_EQ(control.Text(), before);
    EXPECT_EQ(shows.data->State(), dsEdit);
  }
  AnswerModal([](TCustomForm& box) { box.SetModalResult(mrYes); });
  Key(VK_ESCAPE);
  EXPECT_EQ(shows.data->State(), dsBrowse);
}

// The events that need this room's controls; grid_handlers_test.cpp has the others.
class CellControlHandlers : public ExpandButton, public testing::WithParamInterface<std::tuple<int, int>> {};

TEST_P(CellControlHandlers, MayCloseOrFreeAnything) {
  const std::function<void()> strikes[] = {
      [&] { shows.data->Close(); },  [&] { shows.grid->Selected().SetText("Name\t9\tName"); },
      [&] { classes.grid->Free(); }, [&] { shows.button->Free(); },
      [&] { shows.grid->Free(); },   [&] { form = nullptr; }};
  const auto [event, strike] = GetParam();
  const TRef<TwwDBGrid> alive = shows.grid;
  bool struck = false;
  const auto handler = [&, strike = strike](auto&&...) {
    if (!std::exchange(struck, true)) strikes[strike]();
  };
  TwwExpandButton& button = *shows.button;
  TNotifyEvent* events[] = {&button.OnBeforeExpand,  &button.OnAfterExpand,  &button.OnBeforeCollapse,
                            &button.OnAfterCollapse, &button.OnClick,        &classes.grid->OnEnter,
                            &classes.grid->OnExit,   &classes.grid->OnResize};
  if (event < 8) *events[event] = handler;
  if (event == 8) button.OnCheckVisibleButton = handler, PictureOf(*form);
  if (event == 9) shows.grid->OnCreateDateTimePicker = handler, Key(VK_END);
  if (form) Key(VK_RIGHT, {ssCtrl});
  if (form) Key(VK_LEFT, {ssCtrl});
  EXPECT_TRUE(struck);
  if (alive) ExpectClosed();
  if (form) PictureOf(*form);
}

INSTANTIATE_TEST_SUITE_P(Each, CellControlHandlers, testing::Combine(testing::Range(0, 10), testing::Range(0, 6)));

}  // namespace
