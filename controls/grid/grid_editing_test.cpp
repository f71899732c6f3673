// What people do to records in a grid, with keys and mouse.
#include "controls/grid/grid_testing.h"
#include "controls/grid/memo_dialog.h"
#include "platform/ui/dialogs.h"

namespace {

class GridEditing : public ResultGrid {
 protected:
  void Answer(TModalResult result) {
    AnswerModal([result](TCustomForm& box) { box.SetModalResult(result); });
  }
  int Records() { return data->RecordCount(); }
};

TEST_F(GridEditing, TypingChangesTheField) {
  TypeText("Pairs");
  EXPECT_EQ(data->State(), dsEdit);
  EXPECT_EQ(Current("Class"), "Class 1") << "not before the cell is left";
  Key(VK_DOWN);
  EXPECT_EQ(Cell(0, 0), "Pairs");
  EXPECT_EQ(data->State(), dsBrowse);
  TypeText("x");
  Key(VK_ESCAPE);
  EXPECT_EQ(Current("Class"), "Class 2");
  EXPECT_TRUE(grid->ContainsFocus());
  ClickCell(3, 1);
  TypeText("12.5");
  Key(VK_TAB);
  EXPECT_EQ(Current("Money"), "12.5");
  EXPECT_EQ(grid->GetCurrentField()->FieldName(), "Date");
}

TEST_F(GridEditing, OtherFieldsLeaveATextUnderWayAlone) {
  TypeText("Pairs");
  data->FieldByName("Place").SetAsInteger(9);
  Key(VK_DOWN);
  EXPECT_EQ(Cell(0, 0), "Pairs");
}

TEST_F(GridEditing, LeavingTheGridWritesAndKeepsWhatIsRefused) {
  ClickCell(2, 1);
  TypeText("5");
  other->SetFocus();
  EXPECT_EQ(Current("Place"), "5");
  EXPECT_FALSE(grid->ContainsFocus());
  grid->SetFocus();
  data->FieldByName("Place").OnValidate = [](TField*) { throw EDatabaseError("refused"); };
  TypeText("6");
  other->SetFocus();
  EXPECT_TRUE(grid->ContainsFocus());
  data->FieldByName("Place").OnValidate = nullptr;
  data->Cancel();
}

TEST_F(GridEditing, DownOnTheLastRowBeginsARecordAndUpTakesItBack) {
  const int before = Records();
  Key(VK_END, {ssCtrl});
  Key(VK_DOWN);
  EXPECT_EQ(data->State(), dsInsert);
  Key(VK_DOWN);
  EXPECT_EQ(data->State(), dsInsert);
  Key(VK_UP);
  EXPECT_EQ(data->State(), dsBrowse);
  EXPECT_EQ(Records(), before);
  Key(VK_END, {ssCtrl});
  Key(VK_DOWN);
  other->SetFocus();
  EXPECT_EQ(Records(), before) << "nor does one stay that was only looked at";
}

TEST_F(GridEditing, DeletesAfterAQuestion) {
  const int before = Records();
  Answer(mrCancel);
  Key(VK_DELETE, {ssCtrl});
  EXPECT_EQ(Records(), before);
  Answer(mrOk);
  Key(VK_DELETE, {ssCtrl});
  EXPECT_EQ(Records(), before - 1);
  Key(VK_INSERT);
  EXPECT_EQ(data->State(), dsInsert);
}

// A list: the keys go up and down, and to the form's buttons.
TEST_F(GridEditing, ListsAndReadOnlyGridsNeverChangeRecords) {
  const int before = Records();
  const auto try_all = [&] {
    Key(VK_END, {ssCtrl});
    Key(VK_DOWN);
    Key(VK_DOWN);
    Key(VK_INSERT);
    Key(VK_DELETE, {ssCtrl});
    Key(VK_F2);
    TypeText("x");
    ClickCell(5, 1, true);
    EXPECT_EQ(data->State(), dsBrowse);
    EXPECT_EQ(Records(), before);
  };
  grid->SetReadOnly(true);
  try_all();
  grid->SetReadOnly(false);
  grid->SetOptions({dgTitles, dgRowSelect, dgTabs});
  try_all();
  Key(VK_HOME);
  EXPECT_EQ(data->RecNo(), 1);
  Key(VK_RIGHT);
  EXPECT_EQ(data->RecNo(), 2);
  Key(VK_NEXT);
  EXPECT_EQ(data->RecNo(), 2 + grid->RowsThatFit());

  int opened = 0, pressed = 0;
  grid->OnDblClick = [&](TObject*) { ++opened; };
  ClickCell(0, 2, true);
  EXPECT_EQ(opened, 1);
  auto* button = new TButton(form.get());
  button->SetParent(form.get());
  button->SetCaption("&New");
  button->SetDefault(true);
  button->OnClick = [&](TObject*) { ++pressed; };
  TypeText("n");
  Key(VK_RETURN);
  EXPECT_EQ(pressed, 2);
  Key(VK_TAB);
  EXPECT_FALSE(grid->ContainsFocus());
}

TEST_F(GridEditing, TabGoesFromCellToCellAndOn) {
  Key(VK_END);
  EXPECT_EQ(grid->GetCurrentDataCol(), 7);
  Key(VK_TAB);
  EXPECT_EQ(data->RecNo(), 2);
  EXPECT_EQ(grid->GetCurrentDataCol(), 0);
  Key(VK_TAB, {ssShift});
  EXPECT_EQ(data->RecNo(), 1);
  EXPECT_EQ(grid->GetCurrentDataCol(), 7);
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgTabExitsOnLastCol});
  Key(VK_TAB);
  EXPECT_FALSE(grid->ContainsFocus());
}

TEST_F(GridEditing, CheckBoxes) {
  ClickCell(5, 0);
  EXPECT_EQ(Current("Paid"), "Yes");
  Key(VK_SPACE);
  EXPECT_EQ(Current("Paid"), "No");
  ClickCell(5, 0, true);
  EXPECT_EQ(Current("Paid"), "Yes");
  grid->SetEditControlOptions(grid->EditControlOptions() + TwwEditControlOptions{ecoCheckboxSingleClick});
  ClickCell(5, 1);
  EXPECT_EQ(Current("Paid"), "Yes");
  data->Cancel();
  grid->GetColumn(5);
  grid->SetReadOnly(true);
  Key(VK_SPACE);
  EXPECT_EQ(data->State(), dsBrowse);
}

TEST_F(GridEditing, AControlEditsItsColumn) {
  EXPECT_EQ(Cell(1, 2), "Bella") << "all rows show what it shows";
  Key(VK_RIGHT);
  ASSERT_TRUE(horse->Visible());
  EXPECT_EQ(horse->BoundsRect(), grid->CellRect(2, 1));
  EXPECT_TRUE(grid->Focused()) << "one can go on";
  TypeText("Moon");
  EXPECT_TRUE(horse->Focused());
  Key(VK_LEFT);
  EXPECT_TRUE(horse->Focused()) << "the caret moves";
  Key(VK_DOWN);
  EXPECT_EQ(Cell(1, 0), "Moon");
  EXPECT_EQ(data->RecNo(), 2);
  EXPECT_EQ(horse->BoundsRect(), grid->CellRect(2, 2));
  EXPECT_EQ(horse->Text(), "Star");
  TypeText("x");
  horse->dropped = true;
  Key(VK_DOWN);
  EXPECT_EQ(data->RecNo(), 2) << "its open list needs the key";
  horse->dropped = false;
  Key(VK_TAB);
  EXPECT_EQ(Current("Horse"), "x");
  EXPECT_FALSE(horse->Visible());
  ClickCell(1, 0);
  EXPECT_TRUE(horse->Visible());
  other->SetFocus();
  Settle();
  EXPECT_FALSE(horse->Visible());
}

TEST_F(GridEditing, MemosOpenAWindow) {
  ClickCell(6, 0);
  AnswerModal([](TCustomForm& box) {
    auto& dialog = dynamic_cast<TwwMemoDlg&>(box);
    EXPECT_EQ(dialog.Memo->Text(), "Note 1");
    EXPECT_FALSE(dialog.OKBtn->Enabled());
    TypeText("!");
    EXPECT_TRUE(dialog.OKBtn->Enabled());
    TypeKey(VK_F2);
  });
  Key(VK_F2);
  EXPECT_EQ(Current("Notes"), "!Note 1");
  data->Post();

  AnswerModal([this](TCustomForm& dialog) {
    TypeText("?");
    AnswerModal([this, &dialog](TCustomForm& question) {
      question.SetModalResult(mrNo);
      Post(&dialog, [this] {  // still open
        Answer(mrYes);
        TypeKey(VK_ESCAPE);
      });
    });
    TypeKey(VK_ESCAPE);
  });
  ClickCell(6, 0, true);
  EXPECT_EQ(Current("Notes"), "!Note 1");

  grid->SetReadOnly(true);
  AnswerModal([](TCustomForm& box) {
    auto& dialog = dynamic_cast<TwwMemoDlg&>(box);
    EXPECT_TRUE(dialog.Memo->ReadOnly());
    EXPECT_FALSE(dialog.CancelBtn->Visible());
    Click(*dialog.OKBtn);
  });
  Key(VK_F2);
  EXPECT_EQ(data->State(), dsBrowse);
  grid->SetMemoAttributes({mDisableDialog});
  Key(VK_F2);
  EXPECT_EQ(Cell(6, 0), "(Memo)");
}

TEST_F(GridEditing, LinksOpenPagesAndNothingElse) {
  TTestShell shell;
  const auto open = [&](const char* link) {
    data->Edit();
    data->FieldByName("Page").SetAsString(link);
    data->Post();
    ClickCell(0, 0);
    grid->SetLeftCol(3);
    ClickCell(7, 0);
    return shell.opened.empty() ? std::string() : std::exchange(shell.opened, {}).back();
  };
  EXPECT_EQ(Cell(7, 0), "Page");
  EXPECT_NE(open("Fair#www.example.org").find("www.example.org"), std::string::npos);
  EXPECT_EQ(LowerCase(open("anna@example.org")).substr(0, 7), "mailto:");
  EXPECT_EQ(open("/usr/bin/env"), "") << "a program's path starts nothing";
  EXPECT_EQ(open("file:///etc/passwd"), "");
  grid->OnURLOpen = [&](TObject*, std::string& link, TField*, bool& standard) { standard = link != "own"; };
  EXPECT_EQ(open("own"), "");
}

TEST_F(GridEditing, DittoTakesTheValueAbove) {
  grid->DittoAttributes().SetShortCutDittoField(ShortCut('D', {ssCtrl}));
  Key('D', {ssCtrl});
  EXPECT_EQ(data->State(), dsBrowse) << "nothing above";
  Key(VK_DOWN);
  Key('D', {ssCtrl});
  EXPECT_EQ(Current("Class"), "Class 1");
}

TEST_F(GridEditing, PictureMasksHoldWhileTyping) {
  grid->PictureMasks().SetText("Class\t###-####\tT\tT");
  std::vector<bool> checks;
  grid->OnCheckValue = [&](TObject*, bool fits) { checks.push_back(fits); };
  Key(VK_F2);
  checks.clear();
  TypeText("555");
  EXPECT_EQ(grid->InplaceEditor()->Text(), "555-");
  TypeText("x1234");
  EXPECT_EQ(grid->InplaceEditor()->Text(), "555-1234");
  EXPECT_FALSE(checks.front());
  EXPECT_TRUE(checks.back());
  Key(VK_DOWN);
  EXPECT_EQ(Cell(0, 0), "555-1234");
  TypeText("12");
  EXPECT_TRUE(grid->ContainsFocus());
  Key(VK_ESCAPE);
  EXPECT_EQ(Current("Class"), "Class 2");
}

}  // namespace
