/*
 * Drives a combo box with simulated keys, mouse and clipboard and checks its text, its item index,
 * its list and the field behind it. The tests share a fixture made anew for each: a plain combo
 * with five names, a second one tied to a dataset in memory, and a button that takes the focus
 * away so that the second one writes its value. A control has to be shown and focused before keys
 * reach it. Errors gathered during a test make it fail in TearDown.
 */
#include "controls/edit/combo_box.h"

#include <gmock/gmock.h>

#include "controls/grid/data_grid.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Two combos, one of them for a field, and a button to leave them for.
struct Combo : testing::Test {
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwDBComboBox &combo = *new TwwDBComboBox(form.get()), &bound = *new TwwDBComboBox(form.get());
  TButton& button = *new TButton(form.get());

  Combo() {
    form->SetBounds(100, 100, 300, 300);
    int top = 0;
    // The tops are 30, 60 and 90 and each control is 26 high, so they end at y 116 and x 160. A
    // click at 250, 250 therefore meets bare form.
    for (TWinControl* control : std::initializer_list<TWinControl*>{&combo, &bound, &button}) {
      control->SetParent(form.get());
      control->SetBounds(10, top += 30, 150, 26);
    }
    combo.Frame().SetEnabled(true);
    // Star is 2 and Stella 3, neighbours that begin alike, so that "St" has to pick one of them.
    for (const char* name : {"Biscuit", "Clover", "Star", "Stella", "Thunder"}) combo.Items().Add(name);

    // Secret, Size and Place become columns 0, 1 and 2 of the grid.
    table.FieldDefs().Add({"Secret", ftBoolean});
    table.FieldDefs().Add({"Size", ftString, 4});
    table.FieldDefs().Add({"Place", ftSmallint});
    table.AddRecord({true, "12"});
    table.Open();
    source.SetDataSet(&table);
    bound.SetDataSource(&source);
  }
  void SetUp() override { TakeErrors(); }
  void TearDown() override { EXPECT_THAT(TakeErrors(), IsEmpty()); }

  // Before the tab stands what is shown, after it what the field stores. The record has true in
  // Secret, so the combo starts with Yes.
  void YesNo() {
    for (const char* line : {"No\tFalse", "Yes\tTrue"}) bound.Items().Add(line);
    bound.SetMapList(true);
    bound.SetDataField("Secret");
  }

  // Its column 1 has the combo.
  TwwDBGrid& GridWithCombo() {
    auto& grid = *new TwwDBGrid(form.get());
    grid.SetParent(form.get());
    grid.SetBounds(10, 130, 280, 120);
    // The entry in ControlType finds the combo by this name, so the two must agree.
    combo.SetName("Sizes");
    combo.SetStyle(csDropDownList);
    grid.ControlType().Add("Size;CustomEdit;Sizes;F");
    grid.SetDataSource(&source);
    form->Show();
    grid.SetFocus();
    return grid;
  }

  TwwPopupListbox& List(TwwDBComboBox& of) {
    for (TComponent* one : of.Components())
      if (auto* list = dynamic_cast<TwwPopupListbox*>(one)) return *list;
    throw EInvalidOperation("no list");
  }
};

// The pasted text has a tab where the line has a space. In a line the tab parts the shown text
// from the stored one, so here it has to pass for a space to find "Second place" and store 2.
TEST_F(Combo, TakesAPastedTextForANumber) {
  bound.Items().Add("First\t1");
  bound.Items().Add("Second place\t2");
  bound.SetMapList(true);
  bound.SetDataField("Place");
  form->Show();
  SetClipboardText("Second\tplace");
  bound.SetFocus();
  TypeKey('V', Ctrl);
  Click(button);
  EXPECT_EQ(table.FieldByName("Place").AsInteger(), 2);
}

TEST_F(Combo, OpensAndCloses) {
  form->Show();
  combo.SetFocus();
  combo.SetText("Star");
  const struct {
    int Key;
    TShiftState Shift;
  } keys[] = {{VK_DOWN, Alt}, {VK_UP, Alt}, {VK_F4, {}}};
  for (const auto& [key, shift] : keys) {
    TypeKey(key, shift);
    EXPECT_TRUE(combo.IsDroppedDown());
    EXPECT_EQ(combo.ItemIndex(), 2);
    TypeKey(key, shift);
    EXPECT_FALSE(combo.IsDroppedDown());
  }
  TypeKey(VK_F4, Alt);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "Star");

  Click(combo, 150 - 10, 13);  // the button
  ASSERT_TRUE(combo.IsDroppedDown());
  TwwPopupListbox& list = List(combo);
  // The list has a border of one pixel, so its client origin lies one right of and one below its
  // outer corner.
  EXPECT_EQ(list.ClientToScreen({0, 0}) - TPoint(1, 1), combo.ClientToScreen({0, combo.Height()})) << "flush below";
  EXPECT_EQ(list.Height(), 5 * 18 + 2);
  // y is 59, and row 3 runs from 54 to 71: Stella.
  Click(list, 20, 18 * 3 + 5);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "Stella");
  EXPECT_EQ(combo.ItemIndex(), 3);

  TypeKey(VK_F4);
  Click(*form, 250, 250);
  EXPECT_FALSE(combo.IsDroppedDown()) << "pressed elsewhere";
  TypeKey(VK_F4);
  form->SetLeft(120);
  combo.SetStyle(csSimple);
  TypeKey(VK_ESCAPE);
  TypeKey(VK_F4);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_FALSE(combo.ShowButton());
}

TEST_F(Combo, OpensAboveWhereThereIsNoRoomBelow) {
  // The form is 100 high and ends with the work area. The combo ends at least 56 below its top,
  // which leaves 44 at most, and the list needs 92.
  form->SetBounds(100, Screen().WorkArea().Bottom - 100, 300, 100);
  form->Show();
  combo.SetFocus();
  combo.DropDown();
  EXPECT_EQ(List(combo).BoundsRect().Bottom, combo.ClientToScreen({0, 0}).Y);
  combo.CloseUp(false);
}

TEST_F(Combo, EscapeTakesTheListsChoiceBack) {
  combo.SetText("Clover");
  form->Show();
  combo.SetFocus();
  TypeKey(VK_F4);
  TypeKey(VK_DOWN);
  TypeKey(VK_DOWN);
  EXPECT_EQ(combo.Text(), "Stella");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo.Text(), "Clover");
  EXPECT_FALSE(combo.Modified());
  TypeKey(VK_F4);
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  EXPECT_EQ(combo.Text(), "Star");
  TypeKey(VK_UP);
  EXPECT_EQ(combo.Text(), "Clover") << "also while it is closed";
  TypeKey(VK_UP);
  // One press more than there are lines above Clover: the index stops at 0 and does not go round
  // to Thunder.
  TypeKey(VK_UP);
  EXPECT_EQ(combo.ItemIndex(), 0);
  TypeKey('Z', Ctrl);
  EXPECT_EQ(combo.Text(), "Clover");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo.Text(), "Clover") << "the text at entering";
}

TEST_F(Combo, ATypedTextStaysWhateverTheListHas) {
  form->Show();
  combo.SetFocus();
  TypeKey(VK_F4);
  TypeText("St");
  EXPECT_EQ(List(combo).ItemIndex(), 2) << "the list follows";
  Click(*form, 250, 250);
  // The list marks the first line that begins with the text, but the combo's own index wants the
  // whole of it: no line is "St", so it is -1.
  EXPECT_EQ(combo.Text(), "St");
  EXPECT_EQ(combo.ItemIndex(), -1);

  SetClipboardText("Moon");
  for (const bool pasted : {false, true}) {
    // The old text must go as a whole: "Moon" and not "StarMoon", and nothing left after one
    // Delete. The click on the bare form leaves the focus in the combo.
    combo.SetText("Star");
    TypeKey(VK_F4);
    pasted ? TypeKey('V', Ctrl) : TypeKey(VK_DELETE);
    Click(*form, 250, 250);
    EXPECT_EQ(combo.Text(), pasted ? "Moon" : "");
  }
}

TEST_F(Combo, EnterTakesTheMarkedLine) {
  form->Show();
  combo.SetFocus();
  TypeKey(VK_F4);
  TypeText("St");
  TypeKey(VK_RETURN);
  EXPECT_EQ(combo.Text(), "Star");
}

// What OnCloseUp alone does not tell: whether somebody has chosen, or only looked.
TEST_F(Combo, OnePressOpensAndChooses) {
  TTestClock clock;
  form->Show();
  for (const TComboBoxStyle style : {csDropDown, csDropDownList}) {
    combo.SetStyle(style);
    combo.SetItemIndex(1);
    const int x = style == csDropDown ? 150 - 10 : 20;  // on the button, on the text
    const auto press = [&](TPoint row) {
      MoveMouse(combo, x, combo.Height() - 3);
      PressMouse();
      ASSERT_TRUE(combo.IsDroppedDown());
      // Time passes with the mouse held down, since the press of the next call could otherwise
      // count as the second of a double click, which the button ignores.
      clock.Advance(TMetrics::DoubleClickTime + 1);
      MoveMouse(List(combo), row.X, row.Y);
    };
    // The list is asked for here before its first opening, so the combo must have it by then. With
    // rows of 18, y is 59, in Stella's row.
    press({20, 3 * List(combo).ItemHeight() + 5});
    ReleaseMouse();
    EXPECT_FALSE(combo.IsDroppedDown());
    EXPECT_EQ(combo.Text(), "Stella");

    press({20, 5});
    MoveMouse(*form, 250, 290);
    ReleaseMouse();
    ClickMouse();
    EXPECT_EQ(combo.Text(), "Stella") << "gone through the list, and out of it again";

    // The mouse goes from y 23 to 29, which crosses the combo's lower edge at 26 and already lies
    // over the list's first row. So short a way must count as a click that leaves the list open,
    // not as a choice.
    MoveMouse(combo, x, combo.Height() - 3);
    PressMouse();
    MoveMouse(combo, x, combo.Height() + 3);
    ReleaseMouse();
    EXPECT_TRUE(combo.IsDroppedDown()) << "a hand that trembles";
    TypeKey(VK_ESCAPE);
  }
}

TEST_F(Combo, TellsAChoiceFromALook) {
  bool chosen = false;
  // The variable keeps its value between the cases, so each of them has to close the list to set
  // it anew.
  combo.OnCloseUp = [&](TwwDBComboBox* box, bool) { chosen = box->ClosedByChoice(); };
  form->Show();
  const struct {
    std::vector<int> Keys;
    bool Choice;
  } cases[] = {{{VK_F4}, false},          {{VK_TAB}, false},        {{VK_ESCAPE}, false},         {{VK_RETURN}, true},
               {{VK_DOWN, VK_TAB}, true}, {{VK_DOWN, VK_F4}, true}, {{VK_DOWN, VK_ESCAPE}, false}};
  for (const auto& [keys, choice] : cases) {
    combo.SetText("Clover");
    combo.SetFocus();
    TypeKey(VK_F4);
    for (const int key : keys) TypeKey(key);
    EXPECT_EQ(chosen, choice) << keys.front() << "..." << keys.back();
  }
  for (const bool row : {true, false}) {
    combo.SetText("Clover");
    combo.SetFocus();
    TypeKey(VK_F4);
    row ? Click(List(combo), 20, 18 + 5) : Click(*form, 250, 250);
    EXPECT_EQ(chosen, row) << "the same value again, but clicked";
  }
}

// The lines are now Biscuit, Star, Clover, Star, Stella, Thunder. Looking the text up would give
// 1, so the combo has to remember the row that was clicked, 3.
TEST_F(Combo, OfTwoLinesWithOneTextTheChosenOneCounts) {
  combo.Items().Insert(1, "Star");
  form->Show();
  combo.SetFocus();
  TypeKey(VK_F4);
  Click(List(combo), 20, 18 * 3 + 5);
  EXPECT_EQ(combo.Text(), "Star");
  EXPECT_EQ(combo.ItemIndex(), 3);
}

TEST_F(Combo, ItemIndexFollowsTheText) {
  form->Show();
  combo.SetFocus();
  EXPECT_EQ(combo.ItemIndex(), -1);
  TypeText("star");
  EXPECT_EQ(combo.ItemIndex(), 2) << "while it is typed";
  combo.SetItemIndex(0);
  EXPECT_EQ(combo.Text(), "Biscuit");
  combo.SetItemIndex(99);
  EXPECT_EQ(combo.Text(), "Biscuit");
  combo.SetItemIndex(-1);
  EXPECT_EQ(combo.Text(), "");
  combo.SetText("Thunder");
  combo.Items().Delete(0);
  EXPECT_EQ(combo.ItemIndex(), 3);
}

TEST_F(Combo, MapsWhatIsShownToWhatIsStored) {
  YesNo();
  form->Show();
  EXPECT_EQ(bound.Text(), "Yes");
  bound.SetFocus();
  TypeText("n");
  EXPECT_EQ(bound.Text(), "No") << "completed";
  TypeText("x");
  EXPECT_EQ(bound.Text(), "No");
  EXPECT_THAT(ShownHint(), HasSubstr("begins like that"));
  Click(button);
  EXPECT_FALSE(table.FieldByName("Secret").AsBoolean());
  bound.SetFocus();
  TypeText("yES");
  Click(button);
  EXPECT_TRUE(table.FieldByName("Secret").AsBoolean());
  EXPECT_EQ(bound.ItemIndex(), 1);
  table.Post();

  // What the list does not have is not stored as nothing.
  bound.SetFocus();
  TypeKey(VK_END);
  TypeKey(VK_BACK);
  Click(button);
  EXPECT_EQ(ShownHint(), "'Ye' is not in the list.");
  EXPECT_THROW(table.Post(), EDatabaseError);
  bound.SetFocus();
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(bound.Text(), "Yes");
  table.Cancel();
}

TEST_F(Combo, WizardsPasswordBox) {
  combo.Items().Clear();
  for (const char* line : {"No\t0", "Yes\t1"}) combo.Items().Add(line);
  combo.SetMapList(true);
  combo.SetItemIndex(1);
  form->Show();
  combo.SetFocus();
  TypeText("No");
  EXPECT_EQ(combo.ItemIndex(), 0);
  EXPECT_EQ(combo.GetMappedValue(), "0");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo.ItemIndex(), 1);
}

TEST_F(Combo, ComesFromADescription) {
  TOwned<TForm> described(new TForm(nullptr));
  // ItemIndex stands before Items and MapList, so it has to wait until the lines are read; taken
  // at once it would find none.
  ReadDescription(*described,
                  "TForm Main 0 0 300 200\n"
                  "  TwwDBComboBox Box 10 10 150 26 ItemIndex=1 Frame.Enabled=yes "
                  "Frame.NonFocusBorders=[efLeftBorder efBottomBorder] Items=(\"No\\tFalse\" \"Yes\\tTrue\") "
                  "MapList=yes Style=csDropDown\n");
  auto* box = dynamic_cast<TwwDBComboBox*>(described->FindComponent("Box"));
  ASSERT_NE(box, nullptr);
  EXPECT_EQ(box->Text(), "Yes");
  EXPECT_EQ(box->GetMappedValue(), "True");
  EXPECT_EQ(box->Height(), 26);
  EXPECT_EQ(box->BorderStyle(), bsNone);
  const std::string written = WriteDescription(*described);
  TOwned<TForm> again(new TForm(nullptr));
  ReadDescription(*again, written);
  EXPECT_EQ(WriteDescription(*again), written);
}

TEST_F(Combo, ListOnly) {
  combo.SetStyle(csDropDownList);
  combo.SetItemIndex(0);
  form->Show();
  Click(combo, 20, 13);
  EXPECT_TRUE(combo.IsDroppedDown()) << "a click on the text opens it";
  Click(combo, 20, 13);
  EXPECT_FALSE(combo.IsDroppedDown());

  // Each letter starts from the line after the present one: from Biscuit to Star, then Stella. In
  // "cb" the c goes past Thunder round to Clover, and the b on round to Biscuit.
  TypeText("s");
  EXPECT_EQ(combo.Text(), "Star");
  TypeText("s");
  EXPECT_EQ(combo.Text(), "Stella") << "the next one";
  TypeText("cb");
  EXPECT_EQ(combo.Text(), "Biscuit") << "each letter by itself, round the end";
  TypeText("s");
  SetClipboardText("Moon");
  TypeKey('V', Ctrl);
  TypeKey('X', Ctrl);
  TypeKey(VK_BACK);
  TypeKey(VK_DELETE);
  TypeText("q");
  EXPECT_EQ(combo.Text(), "Star");
  combo.SetAllowClearKey(true);
  for (const bool matching : {false, true}) {
    combo.SetShowMatchText(matching);
    TypeKey(VK_DELETE);
    EXPECT_EQ(combo.Text(), "");
    combo.SetItemIndex(2);
    TypeKey('X', Ctrl);
    EXPECT_EQ(combo.Text(), "") << matching;
    EXPECT_EQ(ClipboardText(), "Star") << matching;
  }
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo.Text(), "Star") << "what the program has put there";
}

TEST_F(Combo, CompletesFromTheList) {
  combo.SetShowMatchText(true);
  form->Show();
  combo.SetFocus();
  // The completed rest is selected, so the next letter replaces it: "st" and "ar", then "ste" and
  // "lla". Backspace removes that rest without completing again, which leaves "Ste" to type on
  // from.
  TypeText("st");
  EXPECT_EQ(combo.Text(), "Star");
  EXPECT_EQ(combo.SelText(), "ar");
  TypeText("e");
  EXPECT_EQ(combo.Text(), "Stella");
  TypeKey(VK_BACK);
  EXPECT_EQ(combo.Text(), "Ste");
  TypeText("rn");
  EXPECT_EQ(combo.Text(), "Stern") << "its own text";

  // The longer line stands first, so "Str" completes to it. "Straw" has to prefer the line that is
  // equal to it over the first that begins like it.
  for (const char* item : {"Straw bales", "Straw"}) combo.Items().Add(item);
  for (const char* name : {"Str", "Straw", "Straw b"}) {
    combo.SelectAll();
    TypeText(name);
    EXPECT_EQ(combo.Text(), name == std::string("Straw") ? "Straw" : "Straw bales") << name;
  }

  combo.SetStyle(csDropDownList);
  combo.SelectAll();
  // In this style the x is refused. Backspace does not delete but shortens what has been matched,
  // "ste" to "st", so that "sta" then finds Star.
  TypeText("ste");
  TypeText("x");
  EXPECT_EQ(combo.Text(), "Stella");
  TypeKey(VK_BACK);
  EXPECT_EQ(combo.SelText(), "ella");
  TypeText("a");
  EXPECT_EQ(combo.Text(), "Star");
}

TEST_F(Combo, OpensAtTheFirstKey) {
  combo.SetAutoDropDown(true);
  form->Show();
  combo.SetFocus();
  TypeKey(VK_TAB);
  combo.SetFocus();
  EXPECT_FALSE(combo.IsDroppedDown());
  TypeText("c");
  EXPECT_TRUE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "c");
  // Coming back to the program must not select the text anew, or the o would replace the c.
  ActiveInput(false);
  ActiveInput(true);
  TypeText("o");
  EXPECT_EQ(combo.Text(), "co") << "also when another program was in front";
  TypeKey(VK_BACK);
  TypeKey(VK_TAB);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "c");

  // Over a grid's cell the first character comes without its key.
  combo.SetFocus();
  combo.SetSelection(1, 1);
  TypeText("l");
  EXPECT_TRUE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "cl");
}

TEST_F(Combo, OpensInTheCellOfAGrid) {
  TwwDBGrid& grid = GridWithCombo();
  for (const auto& [key, shift] : {std::pair(VK_F4, TShiftState()), {VK_DOWN, Alt}}) {
    grid.SetCurrentDataCol(0);
    grid.SetFocus();
    grid.SetCurrentDataCol(1);
    Settle();
    EXPECT_FALSE(combo.Focused());
    TypeKey(key, shift);
    Settle();
    EXPECT_TRUE(combo.IsDroppedDown()) << key;
    TypeKey(key, shift);
    EXPECT_FALSE(combo.IsDroppedDown()) << key;
  }
}

// A csDropDownList has no caret to move, so Home, Left and Right go to the grid even with the
// combo focused: from column 1 to 0, 0 and 2.
TEST_F(Combo, ArrowsLeaveTheCellOfAGridWhereOneOnlyChooses) {
  TwwDBGrid& grid = GridWithCombo();
  for (const int key : {VK_HOME, VK_LEFT, VK_RIGHT}) {
    grid.SetCurrentDataCol(1);
    Settle();
    TypeKey(VK_F2);
    EXPECT_TRUE(combo.Focused());
    TypeKey(key);
    Settle();
    EXPECT_EQ(grid.GetCurrentDataCol(), key == VK_RIGHT ? 2 : 0);
  }
}

TEST_F(Combo, WritesItsField) {
  for (const char* size : {"10", "12", "14"}) bound.Items().Add(size);
  bound.SetDataField("Size");
  form->Show();
  EXPECT_EQ(bound.Text(), "12");
  bound.SetFocus();
  TypeKey(VK_DOWN);
  EXPECT_EQ(table.State(), dsEdit);
  Click(button);
  EXPECT_EQ(table.FieldByName("Size").AsString(), "14");
  table.Cancel();
  EXPECT_EQ(bound.Text(), "12");

  bound.SetFocus();
  TypeKey(VK_F4);
  // With the list open the arrow just marks a line: text and record stay as they are until Enter.
  // The plain combo shows the marked line at once instead.
  TypeKey(VK_UP);
  EXPECT_EQ(table.State(), dsBrowse) << "not before it is accepted";
  EXPECT_EQ(bound.Text(), "12");
  TypeKey(VK_RETURN);
  EXPECT_EQ(bound.Text(), "10");
  table.Post();
  EXPECT_EQ(table.FieldByName("Size").AsString(), "10");

  bound.SetReadOnly(true);
  TypeKey(VK_DOWN);
  TypeKey(VK_F4);
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  EXPECT_EQ(bound.Text(), "10");
  EXPECT_EQ(table.State(), dsBrowse);
}

// Its letter with Alt leaves the focus in the list.
TEST_F(Combo, AButtonThatGoesOnTakesTheChoiceAlong) {
  table.Close();
  table.AddRecord({true, "12"});
  table.Open();
  for (const char* size : {"12", "14"}) bound.Items().Add(size);
  bound.SetDataField("Size");
  button.SetCaption("&Next");
  button.OnClick = [&](TObject*) { table.Next(); };
  form->Show();
  bound.SetFocus();
  TypeKey(VK_DOWN, Alt);
  TypeKey(VK_DOWN);
  // The list must close and its line be written before OnClick runs, since Next leaves the record.
  // The second one still has 12, and the first has 14.
  TypeKey('N', Alt);
  EXPECT_FALSE(bound.IsDroppedDown());
  EXPECT_EQ(table.FieldByName("Size").AsString(), "12");
  table.First();
  EXPECT_EQ(table.FieldByName("Size").AsString(), "14");
}

TEST_F(Combo, TwoColumns) {
  combo.Items().Clear();
  combo.Items().Add("A\tB");
  combo.SetTwoColumnDisplay(true);
  form->Show();
  combo.SetFocus();
  combo.DropDown();
  // The columns change places: what follows the tab comes first and is also what a choice puts in
  // the text.
  EXPECT_EQ(List(combo).Items()[0], "B");
  EXPECT_NE(CountPixels(PictureOf(List(combo)), {75, 2, 150, 18}, clWindowText, 60), 0) << "A in the second column";
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  EXPECT_EQ(combo.Text(), "B");
  EXPECT_EQ(combo.GetMappedValue(), "B");
}

TEST_F(Combo, OwnerDrawnListsSearchForWords) {
  int drawn = 0;
  combo.SetStyle(csOwnerDrawFixed);
  combo.OnDrawItem = [&](TObject*, TCanvas&, int, const TRect&, TOwnerDrawState) {
    if (++drawn == 1) throw EInvalidOperation("no picture");
  };
  TTestClock clock;
  form->Show();
  combo.SetFocus();
  combo.DropDown();
  PictureOf(List(combo));
  PictureOf(*form);
  EXPECT_GT(drawn, 5);
  // The letters are gathered into a word, so "ste" finds Stella. After the pause a new word
  // begins, with c alone.
  TypeText("ste");
  EXPECT_EQ(combo.ItemIndex(), 3);
  clock.Advance(1600);
  TypeText("c");
  EXPECT_EQ(combo.ItemIndex(), 1);
  TypeKey(VK_RETURN);
  EXPECT_EQ(combo.Text(), "Clover");
}

TEST_F(Combo, HandlersReplaceTheList) {
  int opened = 0;
  std::vector<bool> closed;
  combo.OnDropDown = [&](TObject*) {
    combo.Items().Clear();
    combo.Items().Add("New " + std::to_string(++opened));
  };
  combo.OnCloseUp = [&](TwwDBComboBox*, bool accept) { closed.push_back(accept); };
  form->Show();
  combo.SetFocus();
  combo.SetDroppedDown(true);
  TypeKey(VK_DOWN);
  combo.SetDroppedDown(false);
  EXPECT_EQ(combo.Text(), "New 1");
  combo.SetDisableDropDownList(true);
  // With the list disabled DropDown still calls the handler, but nothing opens and OnCloseUp is
  // not called.
  combo.DropDown();
  EXPECT_EQ(opened, 2);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_THAT(closed, ElementsAre(true));
  MoveMouse(combo, combo.Width() - 10, 13);
  PressMouse();
  EXPECT_EQ(opened, 2) << "a dialog waits for the release";
  ReleaseMouse();
  EXPECT_EQ(opened, 3);
  combo.SetDisableDropDownList(false);
  combo.DropDown();
  // Freed last, as combo is a dead reference from here on; the form has to forget it so as not to
  // delete it again.
  combo.Free();  // with its list open
}

TEST_F(Combo, RemembersWhatWasTyped) {
  combo.HistoryList().SetEnabled(true);
  combo.HistoryList().SetMRUEnabled(true);
  combo.HistoryList().SetFileName("");
  form->Show();
  // Moon comes twice and ends up behind Sun: a text is kept once, at its latest place.
  for (const char* text : {"Moon", "Sun", "Moon", "Rain"}) {
    combo.SetFocus();
    combo.SelectAll();
    TypeText(text);
    Click(button);
  }
  EXPECT_EQ(combo.HistoryList().Entries().CommaText(), "Sun,Moon,Rain");
  combo.SetFocus();
  combo.DropDown();
  // First the two latest entries, newest first, then the five lines of the combo, then the whole
  // history in its own order: ten lines.
  EXPECT_EQ(List(combo).Items().CommaText(), "Rain,Moon,Biscuit,Clover,Star,Stella,Thunder,Sun,Moon,Rain");
  combo.CloseUp(false);
  combo.ClearHistory();
  combo.DropDown();
  EXPECT_EQ(List(combo).Count(), 5);
  combo.CloseUp(false);
  combo.SelectAll();
  TypeText("Snow");
  TypeKey(VK_RETURN);
  EXPECT_EQ(combo.HistoryList().Entries().CommaText(), "Snow") << "Enter may end the dialog";
}

}  // namespace
