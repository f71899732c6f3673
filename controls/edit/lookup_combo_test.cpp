/*
 * Works a lookup combo through keys, mouse, clock and program calls, and compares the text in
 * sight, the key in the bound field and the record at which the lookup table stands. The fixture
 * builds a fresh form with two small tables for each test; the test then shows the form, acts on
 * it and reads the tables. Errors raised inside event handling are collected, and the end of a
 * test expects none left, so a test that provokes one has to take it itself. A typed search waits
 * for a test clock, so what is expected before and after a pause can differ.
 */
#include "controls/edit/lookup_combo.h"

#include <gmock/gmock.h>

#include "platform/data/memory_dataset.h"
#include "platform/graphics/text.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/hint.h"
#include "platform/ui/menu.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// A result that names its horse, and a button to leave the combo for.
struct Lookup : testing::Test {
  // Declared before the form, so it is made first and destroyed last: the combo's search timer,
  // which the form frees along with the combo, never outlives it.
  TTestClock clock;
  // Owns the tables, the source and the controls below, which is why they are plain references. It
  // has to stand before them, because their initializers use it as owner.
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet &horses = *new TMemoryDataSet(form.get()), &results = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TwwDBLookupCombo& combo = *new TwwDBLookupCombo(form.get());
  TButton& button = *new TButton(form.get());

  Lookup() {
    form->SetBounds(100, 100, 400, 400);
    combo.SetParent(form.get());
    combo.SetBounds(10, 30, 220, 26);
    combo.Frame().SetEnabled(true);
    button.SetParent(form.get());
    button.SetBounds(300, 30, 60, 26);

    horses.FieldDefs().Add({"HorseNum", ftInteger});
    horses.FieldDefs().Add({"Horse", ftString, 30});
    // Counted up before use: Biscuit is 11, Clover 12, Domino 13, Moonlight 14, Star 15, Starlight
    // 16 and Thunder 17. The tests expect these keys as literals. Star comes before Starlight and
    // is also its beginning, which the tests about half-typed names need.
    int number = 10;
    for (const char* name : {"Biscuit", "Clover", "Domino", "Moonlight", "Star", "Starlight", "Thunder"})
      horses.AddRecord({++number, name});
    horses.Open();
    results.FieldDefs().Add({"HorseNum", ftInteger});
    results.FieldDefs().Add({"JudgeNum1", ftInteger});
    results.FieldDefs().Add({"JudgeNum2", ftInteger});
    // The first record names Clover and Domino and has no second judge. The next one names Star
    // and Biscuit, and its 99 is the key of no horse.
    results.AddRecord({12, 13, {}});
    results.AddRecord({15, 11, 99});
    results.Open();
    source.SetDataSet(&results);

    // As the record book's forms have them.
    combo.SetDataSource(&source);
    combo.SetDataField("HorseNum");
    combo.SetLookupTable(&horses);
    combo.SetLookupField("HorseNum");
    combo.Selected().Add("Horse\t25\tHorse");
    combo.SetUseTFields(false);
    // A csDropDownList combo takes no text while it is closed, but with AutoDropDown a typed key
    // opens the list and is then typed into it. IsTextEditable is true in this state, so
    // GetDisplayValue returns the text and not the key.
    combo.SetStyle(csDropDownList);
    combo.SetAutoDropDown(true);
    combo.SetOptions({loSearchOnBackspace});
  }
  // Drops what building the form may have reported, so that TearDown counts just the errors of the
  // test's own steps.
  void SetUp() override { TakeErrors(); }
  void TearDown() override { EXPECT_THAT(TakeErrors(), IsEmpty()); }

  void Show() {
    form->Show();
    combo.SetFocus();
    Settle();
  }
  // The combo's own List() is protected. The list is created with the combo as its owner, so it
  // can be found among the combo's components. Where there is none, the exception ends the test
  // before a null list is used.
  TwwPopupGrid& List() {
    for (TComponent* one : combo.Components())
      if (auto* list = dynamic_cast<TwwPopupGrid*>(one)) return *list;
    throw EInvalidOperation("no list");
  }
  // Reads the current record of results, so the answer changes with results.Next() and Prior().
  std::string Horse() { return results.FieldByName("HorseNum").AsString(); }
  // The choice, not the value: while somebody types or goes through the list, this may be another
  // horse than the one Horse() gives.
  std::string Marked() { return List().Chosen().Display; }
  // Counts rows from 0 at the top of what shows, and aims 5 pixels into the row: with rows 18
  // high, row 4 is clicked at 4 * 18 + 5 = 77. It reaches the fifth record as long as the list is
  // not scrolled and has no titles.
  void ClickRow(int row) { Click(List(), 20, row * List().DefaultRowHeight() + 5); }
};

TEST_F(Lookup, ShowsTheRecordOfTheField) {
  Show();
  EXPECT_EQ(combo.Text(), "Clover");
  results.Next();
  EXPECT_EQ(combo.Text(), "Star");
  EXPECT_EQ(combo.GetLookupValue(), "15");

  // One combo for six judges.
  combo.SetDataField("JudgeNum1");
  EXPECT_EQ(combo.Text(), "Biscuit");
  combo.SetDataField("JudgeNum2");
  EXPECT_EQ(combo.Text(), "") << "99 is nobody";
  // FindRecord gives an unknown key back with an empty name, so the value is still 99 behind the
  // empty text. Nothing was typed, so leaving has nothing to write.
  Click(button);
  EXPECT_EQ(results.FieldByName("JudgeNum2").AsInteger(), 99) << "and stays";
  results.Prior();
  EXPECT_EQ(combo.GetDisplayValue(), "");

  combo.SetDataField("HorseNum");
  // A table opened again stands at its first record. The combo then forgets the name it knew and
  // searches anew, which brings the table back to Clover; the edit below relies on that.
  horses.Close();
  horses.Open();
  EXPECT_EQ(combo.Text(), "Clover");
  // While this edit is open the combo does not read the table. After Post it sees that the active
  // record is still its choice, takes over the new name and clears its modified state, so results
  // is not put into edit.
  horses.Edit();
  horses.FieldByName("Horse").SetAsString("Red Clover");
  horses.Post();
  EXPECT_EQ(combo.Text(), "Red Clover") << "renamed";
  EXPECT_EQ(results.State(), dsBrowse);
}

TEST_F(Lookup, SaysThatOnlyItsListChooses) {
  // Without AutoDropDown a closed csDropDownList combo refuses letters and says how to open the
  // list. Once the list is open, CanTypeText is true in any style, and the same letters lead to
  // Star.
  combo.SetAutoDropDown(false);
  Show();
  TypeText("star");
  EXPECT_EQ(combo.Text() + ", " + ShownHint(), "Clover, Choose from the list: Alt and Down open it.");
  TypeKey(VK_DOWN, {ssAlt});
  TypeText("star");
  TypeKey(VK_TAB);
  EXPECT_EQ(Horse(), "15");
}

TEST_F(Lookup, TypingFindsTheRecord) {
  Show();
  TypeText("s");
  ASSERT_TRUE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "s");
  EXPECT_EQ(Marked(), "Star");
  // The first letter has opened the list and was searched for at once. The next four start a wait
  // of 200 milliseconds, the default for a SearchDelay of 0, and the mark stays at Star until it
  // has passed.
  const int before = horses.ReadCount();
  TypeText("tarl");
  EXPECT_EQ(Marked(), "Star");
  EXPECT_EQ(horses.ReadCount(), before) << "one search for each pause";
  clock.Advance(200);
  EXPECT_EQ(Marked(), "Starlight");
  TypeKey(VK_RETURN);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "Starlight");
  EXPECT_EQ(Horse(), "16") << "written at once";

  // The clock is not advanced here, so leaving or accepting has to run the search that is still
  // due. The second half puts Domino into the field, so in each round 14 can come from nothing but
  // the key under test.
  for (const int leave : {VK_TAB, VK_RETURN, VK_F4}) {
    combo.SetFocus();
    combo.SelectAll();
    TypeText("moo");
    TypeKey(leave);
    EXPECT_EQ(combo.Text(), "Moonlight") << leave;
    EXPECT_EQ(Horse(), "14") << leave;
    EXPECT_FALSE(combo.IsDroppedDown());
    combo.SetFocus();
    combo.SelectAll();
    TypeText("dom");
    Click(button);
    EXPECT_EQ(combo.Text(), "Domino");
    EXPECT_EQ(Horse(), "13");
  }
}

TEST_F(Lookup, ATextWithoutRecordStaysWithoutAValue) {
  Show();
  // Moves the table to Thunder to show that the choice does not come from wherever the table
  // stands.
  horses.Last();  // the shared table stands anywhere
  for (const std::string text : {"zz", "starx", ""}) {
    combo.SetFocus();
    combo.SelectAll();
    // An empty text cannot be typed directly, so a letter is typed and erased again. This combo
    // may not be emptied, so leaving brings Clover back, with nothing refused. The text 'starx'
    // passes a match on its way: its first letter marks Star, but after the full search the mark
    // is at the value again.
    TypeText(text.empty() ? "s" : text);
    if (text.empty()) TypeKey(VK_BACK);
    clock.Advance(300);
    EXPECT_EQ(Marked(), "Clover") << "what leaving takes";
    Click(button);
    EXPECT_TRUE(button.Focused());
    EXPECT_EQ(combo.Text(), text.empty() ? "Clover" : text);
    EXPECT_EQ(combo.NotListed(), text);
    EXPECT_EQ(Horse(), "12") << text;
    EXPECT_EQ(TextsFit(*form), text.empty());
    if (text.empty()) continue;
    EXPECT_EQ(ShownHint(), "'" + text + "' is not in the list.");
    // Posting calls UpdateData, which raises while WhyMisfit has a reason. The record cannot be
    // stored under a text that names no horse, and the text stays to be corrected.
    EXPECT_THROW(results.Post(), EDatabaseError);
    EXPECT_EQ(combo.Text(), text);
  }
  combo.SetFocus();
  TypeText("zz");
  Click(button);
  // A change of the field comes in through DataChange, and showing its record forgets the typing,
  // the refused text included.
  results.FieldByName("HorseNum").SetAsInteger(15);
  EXPECT_EQ(combo.Text() + combo.NotListed(), "Star") << "the program has chosen another one";

  combo.SetFocus();
  for (const int row : {0, 1}) {
    TypeText("zz");
    TypeKey(VK_RETURN);
    TypeKey(VK_F4);
    Click(*form, 20, 300);
    // Text and NotListed are both 'zz' here, hence 'zzzz'; once a record is taken NotListed is
    // empty and one name is left. Opening the list and clicking elsewhere does not count as a
    // choice, but Enter on the marked row does, even when that row is the old value: Star in the
    // first round, Starlight after one step down in the second.
    EXPECT_EQ(combo.Text() + combo.NotListed(), "zzzz") << "she has only looked";
    TypeKey(VK_F4);
    if (row) TypeKey(VK_DOWN);
    TypeKey(VK_RETURN);
    EXPECT_EQ(combo.Text() + combo.NotListed(), row ? "Starlight" : "Star") << "the marked row";
    EXPECT_TRUE(TextsFit(*form));
  }
}

TEST_F(Lookup, AWholeNameMeansThatRecord) {
  horses.AddRecord({30, "Moon"});  // behind Moonlight
  horses.AddRecord({31, "Star"});  // another one
  horses.Refresh();
  Show();
  // Moonlight comes first and begins with these letters, but a whole name goes before a mere
  // beginning, in capitals or not. So the result is 30 and not 14.
  TypeText("moon");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "30");
  results.FieldByName("HorseNum").SetAsInteger(31);
  EXPECT_EQ(combo.Text(), "Star");
  TypeText("star");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "31") << "the same name again is the same horse";

  horses.AddRecord({32, "MOON"});  // a list may have both
  horses.Refresh();
  // The order of these pairs matters. 'MOON' matches 32 letter for letter. 'moon' matches neither
  // spelling exactly, so the present record, 32, stays. 'Moon' is exactly 30. 'star' then finds
  // two horses of that name, neither of them the present one, and the first, 15, is taken.
  for (const auto& [typed, number] : {std::pair("MOON", "32"), {"moon", "32"}, {"Moon", "30"}, {"star", "15"}}) {
    TypeText(typed);
    TypeKey(VK_RETURN);
    EXPECT_EQ(Horse(), number) << typed;
  }
}

TEST_F(Lookup, LeavingInAnyWayTakesTheMarkedRow) {
  Show();
  TypeText("dom");
  button.SetFocus();  // by the program
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(Horse(), "13");
  results.Post();

  combo.SetFocus();
  TypeText("bis");
  // Post asks the combo for its data, and UpdateData ends the typing first, so 'bis' becomes
  // Biscuit before the record is stored. Escape then goes back to what was posted and not to
  // Domino.
  results.Post();
  EXPECT_EQ(Horse(), "11") << "posted while it is typed";
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo.Text(), "Biscuit");

  combo.SetStyle(csDropDown);
  combo.SetAutoDropDown(false);
  TypeKey(VK_F4);
  TypeText("moo");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "14") << "before the search was due";

  // Without a field the combo keeps its choice itself.
  combo.SetDataSource(nullptr);
  // The second round starts with Star as the value. 'zz' is refused and stays as text, while
  // GetLookupValue reads the choice, which is still 15.
  for (const char* text : {"Star", "zz"}) {
    combo.SetFocus();
    combo.SelectAll();
    TypeText(text);
    Click(button);
    EXPECT_EQ(combo.Text(), text);
    EXPECT_EQ(combo.GetLookupValue(), "15") << text;
  }
}

TEST_F(Lookup, KeysGoThroughTheList) {
  Show();
  // Three ways to open the list. Going down two rows from Clover marks Moonlight, but the bound
  // dataset is put into edit when a row is accepted, so Escape leaves no trace in it.
  for (const auto& [key, shift] :
       std::initializer_list<std::pair<int, TShiftState>>{{VK_F4, {}}, {VK_DOWN, Alt}, {VK_NEXT, Alt}}) {
    TypeKey(key, shift);
    ASSERT_TRUE(combo.IsDroppedDown());
    EXPECT_EQ(Marked(), "Clover");
    TypeKey(VK_DOWN);
    TypeKey(VK_DOWN);
    EXPECT_EQ(Marked(), "Moonlight");
    EXPECT_EQ(results.State(), dsBrowse) << "not before it is accepted";
    TypeKey(VK_ESCAPE);
    EXPECT_FALSE(combo.IsDroppedDown());
    EXPECT_EQ(combo.Text(), "Clover");
    EXPECT_EQ(results.State(), dsBrowse);
  }
  TypeKey(VK_F4);
  // All seven rows are in view, so Page Down goes to the last one, Thunder, and Up marks
  // Starlight.
  TypeKey(VK_NEXT);
  TypeKey(VK_UP);
  EXPECT_EQ(Marked(), "Starlight");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "16");

  TypeKey(VK_UP);
  EXPECT_EQ(combo.Text(), "Starlight") << "not while it is closed";
  TypeKey(VK_F4);
  TypeKey(VK_UP);
  Click(button);
  EXPECT_EQ(Horse(), "15");

  // Nothing is erased by the way, unless it may be.
  combo.SetFocus();
  TypeKey(VK_DELETE);
  TypeKey(VK_BACK);
  TypeKey('X', Ctrl);
  EXPECT_EQ(combo.Text(), "Star");
  // From here on Delete, Backspace and Cut may empty the combo. The emptied text is put in as if
  // it were typed, so Undo can bring Star back, and leaving with it writes null to the field.
  combo.SetAllowClearKey(true);
  TypeKey(VK_DELETE);
  EXPECT_EQ(combo.Text(), "");
  TypeKey('Z', Ctrl);
  EXPECT_EQ(combo.Text(), "Star");
  TypeKey('X', Ctrl);
  EXPECT_EQ(combo.Text() + ClipboardText().value_or(""), "Star");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo.Text(), "Star");
  TypeKey(VK_BACK);
  Click(button);
  EXPECT_TRUE(results.FieldByName("HorseNum").IsNull());
  combo.SetFocus();
  TypeKey(VK_F4);
  TypeKey(VK_DOWN);
  EXPECT_EQ(Marked(), "Biscuit") << "the first one";
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "11");

  horses.AddRecord({{}, "Nameless"});  // a record without a key is a row like others
  horses.AddRecord({40, "Zorro"});
  horses.Refresh();
  // There are nine rows now and eight show at a time, so it takes two Page Downs to reach Zorro
  // from Biscuit. Up has to stop at the record without a key, and Down has to go on from it: an
  // empty key must not be taken for no row at all.
  for (const int key : {VK_F4, VK_NEXT, VK_NEXT, VK_UP}) TypeKey(key);
  EXPECT_EQ(Marked(), "Nameless");
  TypeKey(VK_DOWN);
  EXPECT_EQ(Marked(), "Zorro");
  TypeKey(VK_ESCAPE);
}

TEST_F(Lookup, TheMouseChooses) {
  Show();
  Click(combo, 20, 13);
  ASSERT_TRUE(combo.IsDroppedDown()) << "on the text";
  // Row 4 is Star, and a click on a row accepts it and closes the list in one step.
  ClickRow(4);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "Star");
  EXPECT_EQ(Horse(), "15");

  Click(combo, 220 - 10, 13);
  ASSERT_TRUE(combo.IsDroppedDown()) << "on the button";
  Click(combo, 220 - 10, 13);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(Horse(), "15");

  // Pressed on the text, released in the list.
  MoveMouse(combo, 20, 13);
  // Pressing opens the list while the mouse button is still down. A small move inside the text
  // leaves the name selected; once the pointer is in the list the mark follows it, and releasing
  // over row 1 takes Clover.
  PressMouse();
  ASSERT_TRUE(combo.IsDroppedDown());
  MoveMouse(combo, 25, 15);
  EXPECT_EQ(combo.SelText(), "Star");
  MoveMouse(List(), 20, 5);
  MoveMouse(List(), 20, 18 + 5);
  ReleaseMouse();
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(Horse(), "12");

  Click(combo, 20, 13);
  TypeKey(VK_DOWN);
  Click(*form, 20, 300);
  EXPECT_FALSE(combo.IsDroppedDown()) << "elsewhere";
  EXPECT_EQ(Horse(), "13") << "takes the marked row";

  // Pressed at their lower edge, released a few pixels further: the list stays, and nothing is chosen.
  for (const int x : {220 - 10, 20}) {
    MoveMouse(combo, x, combo.Height() - 3);
    PressMouse();
    MoveMouse(combo, x - 2, combo.Height() + 3);
    ReleaseMouse();
    EXPECT_TRUE(combo.IsDroppedDown());
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(Horse(), "13");
  }

  // Pressed on the button, released in the list.
  MoveMouse(combo, 220 - 10, 13);
  PressMouse();
  ASSERT_TRUE(combo.IsDroppedDown());
  MoveMouse(List(), 20, 18 + 5);
  ReleaseMouse();
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(Horse(), "12");

  // Gone through the list, and out of it again.
  clock.Advance(1000);
  MoveMouse(combo, 220 - 10, 13);
  PressMouse();
  // 3 * 18 + 5 = 59 lies in row 3, and the text follows the mark to Moonlight. The button is then
  // released outside the list, so the drag has chosen nothing and the click that closes the list
  // takes nothing either. After an arrow key, as above, a click elsewhere does take the marked
  // row.
  MoveMouse(List(), 20, 3 * 18 + 5);
  EXPECT_EQ(combo.Text(), "Moonlight");
  MoveMouse(*form, 250, 290);
  ReleaseMouse();
  ClickMouse();
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_EQ(Horse() + " " + combo.Text(), "12 Clover");
}

TEST_F(Lookup, TheListFitsItsRecords) {
  Show();
  // Seven records fill seven rows although eight are allowed: 7 * 18 + 2 = 128, with a border of
  // one pixel above and below. That border is also why the client area starts one pixel inside the
  // combo's lower left corner.
  combo.DropDown();
  EXPECT_EQ(List().ClientToScreen({0, 0}) - TPoint(1, 1), combo.ClientToScreen({0, combo.Height()})) << "flush below";
  EXPECT_EQ(List().Height(), 7 * 18 + 2);
  EXPECT_EQ(List().Width(), 220);
  EXPECT_FALSE(List().ShowVertScrollBar());
  EXPECT_FALSE(Application().ShowHint);
  combo.CloseUp(false);
  EXPECT_TRUE(Application().ShowHint);

  combo.SetDropDownCount(4);
  combo.DropDown();
  EXPECT_EQ(List().Height(), 4 * 18 + 2);
  EXPECT_TRUE(List().ShowVertScrollBar());
  EXPECT_EQ(List().VisibleRowCount(), 4);
  combo.CloseUp(false);

  combo.SetDropDownCount(9);
  // With a fixed height the list has room for all nine rows, though there are seven records. Rows
  // with lines are 20 high, which makes 180 pixels besides the title row.
  combo.SetOptions({loFixedDropDownHeight, loTitles, loRowLines});
  combo.SetDropDownWidth(300);
  combo.SetDropDownAlignment(taRightJustify);
  combo.DropDown();
  EXPECT_EQ(List().ClientHeight(), List().RowHeight(0) + 9 * 20) << List().RowsThatFit();
  EXPECT_EQ(List().RowsThatFit(), 9);
  EXPECT_EQ(List().Left() + 300, combo.ClientToScreen({0, 0}).X + 220);
  combo.CloseUp(false);

  // The right edges stay aligned, but with the form at the screen's left edge there are fewer than
  // 300 pixels to the left of the combo's right edge. The list becomes narrower and does not run
  // off the screen.
  form->SetLeft(0);
  combo.DropDown();
  EXPECT_EQ(List().BoundsRect().Right, combo.ClientToScreen({0, 0}).X + 220);
  EXPECT_EQ(List().Left(), 0) << "no wider than its side of the screen";
  combo.CloseUp(false);

  form->SetTop(Screen().WorkArea().Bottom - 100);
  combo.DropDown();
  EXPECT_EQ(List().BoundsRect().Bottom, combo.ClientToScreen({0, 0}).Y) << "above";
  combo.CloseUp(false);
}

// The date selectors: the list is the very table that the window shows.
TEST_F(Lookup, WithoutDataSourceItMovesTheTable) {
  combo.SetDataSource(nullptr);
  combo.SetLookupField("");
  combo.Selected().Clear();
  combo.SetUseTFields(true);
  // Read-only keeps letters out of the text but does not stop choosing: without a data source
  // there is no field to protect, and CanChoose says yes before it looks at ReadOnly.
  combo.SetReadOnly(true);
  auto& diary = *new TMemoryDataSet(form.get());
  diary.FieldDefs().Add({"Date", ftDate});
  diary.FieldDefs().Add({"Text", ftString, 20});
  // The second and third record share a date, so the key cannot tell them apart. The record
  // numbers checked below can.
  for (int day : {0, 5, 5, 9}) diary.AddRecord({TVariant::OfDate(45000 + day), "Entry"});
  diary.Open();
  auto& window = *new TDataSource(form.get());
  auto date = [&] { return diary.FieldByName("Date").AsString(); };
  // The table tells the combo of each move, and the combo itself moves the table. SetLookupValue
  // ignores the call while the list is open or a search is under way; otherwise the two would
  // answer each other, and a row just marked could be given up for another of the same date.
  window.OnDataChange = [&](TObject*, TField*) { combo.SetLookupValue(date()); };
  combo.SetLookupTable(&diary);
  combo.SetLookupField("Date");
  window.SetDataSet(&diary);
  const std::string first = date();
  EXPECT_EQ(combo.Text(), first);
  Show();
  diary.Next();
  EXPECT_EQ(combo.Text(), date());
  EXPECT_NE(combo.Text(), first);
  diary.Prior();

  Click(combo, 20, 13);
  ASSERT_TRUE(combo.IsDroppedDown());
  EXPECT_EQ(List().FieldCount(), 1);
  ClickRow(2);
  EXPECT_EQ(diary.RecNo(), 3);
  EXPECT_EQ(combo.Text(), date());

  TypeText("4");
  EXPECT_TRUE(combo.IsDroppedDown()) << "a key opens it, but is no text";
  EXPECT_EQ(combo.Text(), date());
  TypeKey(VK_UP);
  EXPECT_EQ(diary.RecNo(), 2) << "the same day";
  TypeKey(VK_UP);
  EXPECT_EQ(combo.Text(), first);
  // Opening the list kept a bookmark of record 3. Going back by the date alone might end at record
  // 2, which has the same one.
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(diary.RecNo(), 3) << "where it was";
  EXPECT_EQ(combo.Text(), date());
  for (const int key : {VK_F4, VK_DOWN, VK_RETURN}) TypeKey(key);
  EXPECT_EQ(diary.RecNo(), 4);
  EXPECT_EQ(combo.Text(), date());

  // A new entry gets its date while it is written: that must not post it.
  diary.Insert();
  // The first record has this date too, so a search would find it. Moving the table there would
  // end the insertion by posting it, so the combo has to show the date without moving.
  diary.FieldByName("Date").SetAsDateTime(45000);
  EXPECT_EQ(diary.State(), dsInsert);
  EXPECT_EQ(combo.Text(), date());
  diary.Cancel();
}

TEST_F(Lookup, AButtonWithoutFocusReadsWhatWasTyped) {
  combo.SetDataSource(nullptr);
  button.SetCaption("&Book");
  button.SetDefault(true);
  std::vector<std::string> booked;
  // Alt+B and Enter press the button while the combo keeps the focus, so nothing that happens on
  // leaving can take the text. The typing has to be ended before this handler reads the value.
  button.OnClick = [&](TObject*) { booked.push_back(combo.GetLookupValue()); };
  Show();
  for (const bool opens : {false, true}) {
    combo.SetStyle(opens ? csDropDownList : csDropDown);
    combo.SetAutoDropDown(opens);
    TypeText("star");
    TypeKey('B', Alt);
    combo.SelectAll();
    TypeText("domino");
    TypeKey(VK_RETURN);
    if (opens) TypeKey(VK_RETURN);  // the first one is the list's
    combo.SelectAll();
    TypeText("thunder");
    // Nobody presses a key or leaves after this. The search that falls due moves the choice to
    // Thunder, and GetLookupValue reads the choice.
    clock.Advance(200);
    EXPECT_EQ(combo.GetLookupValue(), "17") << "for a speed button or a menu";
    combo.SelectAll();
  }
  EXPECT_THAT(booked, ElementsAre("15", "13", "15", "13"));
}

TEST_F(Lookup, TheTableComesBackFromHalfAName) {
  combo.SetDataSource(nullptr);
  combo.SetStyle(csDropDown);
  combo.SetAutoDropDown(false);
  for (const bool completes : {false, true}) {
    combo.SetShowMatchText(completes);
    Show();
    TypeText("star");
    clock.Advance(200);
    EXPECT_EQ(horses.FieldByName("Horse").AsString(), "Star");
    // 'star' has already moved the table to Star. With these letters the text names no horse, so
    // leaving must also take the table back to Clover, the record of the value. The two rounds
    // check this with and without completion; Reset clears the refused text between them.
    TypeText("lihgt");
    Click(button);
    EXPECT_EQ(horses.FieldByName("Horse").AsString(), "Clover");
    combo.Reset();
  }
}

// Value and table part in no way, whoever moves them. Each case ends with what the combo shows and where the table is.
TEST_F(Lookup, ValueAndTableStayTogether) {
  const auto type = [](std::initializer_list<int> keys) {
    for (const int key : keys) TypeKey(key);
  };
  // Shows joins the combo's text and the horse at which the table stands, because the two may
  // rightly differ. Bound tells whether the case runs with the data source; without it the value
  // is the combo's own.
  const struct {
    const char* Name;
    std::function<void()> Do;
    const char* Shows;
    bool Bound = true;
  } cases[] = {
      {"read when nobody edits there any more",
       [&] {
         // The combo cannot search a table that somebody is inserting into, so 15 shows no name at
         // first. After Cancel it looks the name up without moving the table, which stays at
         // Thunder.
         horses.Append();
         results.Next();
         EXPECT_EQ(combo.Text(), "");
         EXPECT_EQ(horses.State(), dsInsert);
         horses.Cancel();
       },
       "Star, Thunder"},
      {"looked through, and not edited",
       [&] {
         // With a field, going through the list moves the table and Escape does not move it back:
         // no place is kept for it, since the value lives in the field. The text alone returns to
         // Clover.
         type({VK_F4, VK_UP});
         EXPECT_EQ(combo.Text(), "Biscuit");
         EXPECT_EQ(results.State(), dsBrowse);
         type({VK_ESCAPE});
       },
       "Clover, Biscuit"},
      {"a search that finds nothing like it",
       [&] {
         // Element 5 is the handler's last argument, `found`. The handler claims success without
         // going anywhere, so the combo must check for itself whether the active record begins
         // with what was typed.
         combo.OnPerformCustomSearch = [](auto&&... all) { std::get<5>(std::tie(all...)) = true; };
         TypeText("zz");
         type({VK_RETURN});
         EXPECT_EQ(combo.NotListed() + Horse(), "zz12");
         type({VK_ESCAPE});
       },
       "Clover, Clover"},
      {"chosen once more while the table is closed",
       [&] {
         horses.Close();
         // The key is the one it has, and the table cannot be read, so FindRecord returns the
         // known record with its name. Opened again, the table stands at its first record, and a
         // name already known gives no cause to search.
         combo.SetLookupValue("12");
         horses.Open();
       },
       "Clover, Biscuit", false},
      {"the program chooses while a name is typed",
       [&] {
         // These two settings are not put back by the loop, so the cases that follow also run with
         // a csDropDown combo that does not open by typing.
         combo.SetAutoDropDown(false);
         combo.SetStyle(csDropDown);
         TypeText("star");
         clock.Advance(300);
         // Without a field this replaces the value itself and forgets what was typed. Escape
         // therefore goes back to Domino, not to the Clover from before the typing.
         combo.SetLookupValue("13");
         type({VK_ESCAPE});
       },
       "Domino, Domino", false},
      {"a list that could not open",
       [&] {
         // The list does not open, so no place may be kept for a later Escape. Otherwise Escape
         // would pull the table away from Thunder, where the program has moved it since.
         combo.OnDropDown = [](TObject*) { throw EDatabaseError("not now"); };
         type({VK_F4});
         EXPECT_EQ(TakeErrors().size(), 1U);
         combo.OnDropDown = nullptr;
         horses.Last();
         type({VK_ESCAPE});
       },
       "Clover, Thunder", false},
      {"a navigator whose table goes on while a name is refused",
       [&] {
         combo.SetNavigator(true);
         TypeText("zz");
         Click(button);
         // While a refused text is in sight the combo does not follow the table. Escape gives the
         // text up, and a navigator then shows the record at which the table stands now.
         horses.Last();
         EXPECT_EQ(combo.NotListed(), "zz");
         combo.SetFocus();
         type({VK_ESCAPE});
       },
       "Thunder, Thunder", false},
      {"a handler that chooses for a name that nobody has",
       [&] {
         // The handler leaves its accept argument alone and sets a value, and that is answer
         // enough: the horse it chose replaces the refused text.
         combo.OnNotInList = [&](auto&&...) { combo.SetLookupValue("13"); };
         TypeText("zz");
         Click(button);
         combo.SetFocus();
         combo.OnNotInList = nullptr;
       },
       "Domino, Domino", false},
      {"the same with a field, and the list open",
       [&] {
         combo.OnNotInList = [&](auto&&...) { combo.SetLookupValue("13"); };
         TypeText("zz");
         type({VK_F4, VK_RETURN});
         combo.OnNotInList = nullptr;
         EXPECT_EQ(Horse(), "13");
       },
       "Domino, Domino"},
      {"the program chooses, and Enter takes it",
       [&] {
         // With a field this changes the choice and leaves the field at 12. RefreshDisplay must
         // read the name of the choice again and not fall back to the value, so that Enter writes
         // 17.
         combo.SetLookupValue("17");
         combo.RefreshDisplay();
         type({VK_F4, VK_RETURN});
         EXPECT_EQ(Horse(), "17");
       },
       "Thunder, Thunder"},
      {"keys in capitals and small letters",
       [&] {
         // The key is a name here, and Star and STAR differ in capitals alone. A search by key has
         // to end at 41, not at the earlier 15. This case stands last because it changes the
         // columns and the lookup field for good.
         horses.AddRecord({41, "STAR"});
         horses.Refresh();
         combo.Selected().SetText("HorseNum\t5\tNumber");
         combo.SetLookupField("Horse");
         combo.SetLookupValue("STAR");
       },
       "41, STAR", false},
  };
  Show();
  for (const auto& [name, act, shows, bound] : cases) {
    combo.SetDataSource(bound ? &source : nullptr);
    if (!bound) combo.SetLookupValue("12");
    act();
    EXPECT_EQ(combo.Text() + ", " + horses.FieldByName("Horse").AsString(), shows) << name;
    combo.OnPerformCustomSearch = nullptr;
    combo.SetNavigator(false);
    // Drops what a case has written to the field and returns to the first record, so that a bound
    // case begins with 12 again. An unbound one gets its 12 from SetLookupValue.
    results.Cancel();
    results.First();
  }
}

TEST_F(Lookup, AHandlerHearsOfKeysFirst) {
  std::vector<int> heard;
  // Sets the key to 0 after noting it, and the combo then has no key left to act on. Both keys
  // would open the list otherwise.
  combo.OnKeyDown = [&](TObject*, int& key, TShiftState) { heard.push_back(std::exchange(key, 0)); };
  Show();
  TypeKey(VK_F4);
  TypeKey(VK_DOWN, Alt);
  EXPECT_FALSE(combo.IsDroppedDown());
  EXPECT_THAT(heard, ElementsAre(VK_F4, VK_DOWN));
}

TEST_F(Lookup, ATypedKeyIsStored) {
  // Without columns people read the key itself, and a csDropDown combo then takes any text: 77 is
  // stored though no horse has it, and an empty text is stored as null. The field's own rules
  // still apply, so the letter is refused.
  combo.Selected().Clear();
  combo.SetStyle(csDropDown);
  combo.SetAutoDropDown(false);
  Show();
  EXPECT_EQ(combo.Text(), "12");
  TypeText("77x");
  EXPECT_EQ(combo.Text(), "77") << "as the field takes it";
  TypeKey(VK_END);  // she has seen it
  Click(button);
  EXPECT_EQ(Horse(), "77");
  EXPECT_EQ(combo.Text(), "77");
  combo.SetFocus();
  combo.SelectAll();
  TypeKey(VK_DELETE);
  Click(button);
  EXPECT_TRUE(results.FieldByName("HorseNum").IsNull());
}

TEST_F(Lookup, CompletesWhatIsTyped) {
  combo.SetStyle(csDropDown);
  combo.SetAutoDropDown(false);
  combo.SetShowMatchText(true);
  Show();
  TypeText("mo");
  // The table's spelling replaces the typed letters, and the added part is selected so that the
  // next letter overwrites it. Backspace removes just that part and completes nothing, or it could
  // never shorten the text; 'Mo' still leads to Moonlight on leaving.
  EXPECT_EQ(combo.Text(), "Moonlight");
  EXPECT_EQ(combo.SelText(), "onlight");
  TypeKey(VK_BACK);
  EXPECT_EQ(combo.Text(), "Mo");
  Click(button);
  EXPECT_EQ(Horse(), "14");
  combo.SetFocus();
  // Of a text with several lines the first one counts, so this is the whole name of Thunder.
  SetClipboardText("thunder\nstorm");
  combo.SelectAll();
  TypeKey('V', Ctrl);
  Click(button);
  EXPECT_EQ(combo.Text(), "Thunder");
  EXPECT_EQ(Horse(), "17");
}

TEST_F(Lookup, AsksAboutWhatIsNotThere) {
  int asked = 0;
  bool add = false;
  std::vector<bool> closed;
  combo.OnCloseUp = [&](TObject*, TDataSet*, TDataSet* written, bool changed) {
    EXPECT_EQ(written, &results);
    closed.push_back(changed);
  };
  // Setting accept to false makes the combo go back to its value; without a handler the refused
  // text would stay. When the handler adds the record, the combo takes it with its new key 50.
  combo.OnNotInList = [&](TObject*, TDataSet* table, const std::string& text, bool& accept) {
    ++asked;
    accept = add;
    if (!add) return;
    table->Append();
    table->SetFieldValues("HorseNum;Horse", {50, text});
    table->Post();
  };
  Show();
  TypeText("Comet");
  Click(button);
  EXPECT_EQ(combo.Text(), "Clover");
  EXPECT_EQ(asked, 1);
  add = true;
  combo.SetFocus();
  TypeText("Comet");
  TypeKey(VK_TAB);
  EXPECT_EQ(asked, 2);
  EXPECT_EQ(combo.Text(), "Comet");
  EXPECT_EQ(Horse(), "50");
  EXPECT_THAT(closed, ElementsAre(true)) << "nothing was chosen before";

  // Also where any text is taken, and some record begins like that.
  combo.Selected().Clear();
  combo.SetStyle(csDropDown);
  add = false;
  combo.SetFocus();
  combo.SelectAll();
  TypeText("1");
  Click(button);
  EXPECT_EQ(asked, 3);
  EXPECT_EQ(Horse(), "50");
  EXPECT_TRUE(Application().ShowHint);
}

TEST_F(Lookup, OthersMaySearch) {
  std::vector<std::string> asked;
  combo.OnPerformCustomSearch = [&](TObject*, TDataSet* table, const std::string& field, const std::string& value,
                                    bool stored_key, bool& found) {
    // Notes a search by stored key as 'field=value' and one by typed text as 'field~value'. Both
    // kinds reach this handler, because showing a value searches as well.
    asked.push_back(field + (stored_key ? "=" : "~") + value);
    found = stored_key ? table->Locate(field, {value}) : table->Locate("Horse", {"Domino"});
  };
  Show();
  TypeText("d");
  EXPECT_EQ(Marked(), "Domino");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "13");
  EXPECT_THAT(asked, testing::Contains("Horse~d"));
}

TEST_F(Lookup, TakesTheRecordThatAHandlerAdds) {
  bool add = false;
  // The accept argument is never set, so what counts is whether the handler has gone to a record.
  // In the second round the new record is called 'Zed Smith', not 'Zed', and it is taken because
  // the table stands at it.
  combo.OnNotInList = [&](TObject*, TDataSet* table, const std::string&, bool&) {
    if (!add) return;
    table->Append();
    table->SetFieldValues("HorseNum;Horse", {77, "Zed Smith"});
    table->Post();
  };
  Show();
  TypeText("Zed");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "12") << "not where the table happens to stand";
  add = true;
  TypeText("Zed");
  TypeKey(VK_RETURN);
  EXPECT_EQ(combo.Text(), "Zed Smith");
  EXPECT_EQ(Horse(), "77");
}

TEST_F(Lookup, HandlersMayOpenOrFillTheTable) {
  Show();
  horses.Close();
  // The letter reaches the combo while the table is closed. It opens the list, the handler opens
  // the table in time, and the search for the letter then has records to read.
  combo.OnDropDown = [&](TObject*) { horses.Open(); };
  TypeText("d");
  ASSERT_TRUE(combo.IsDroppedDown());
  EXPECT_EQ(combo.Text(), "d");
  EXPECT_EQ(Marked(), "Domino");
  TypeKey(VK_RETURN);

  while (!horses.IsEmpty()) horses.Delete();
  // The handler fills a table that was empty when the key came, so the list has to read its rows
  // after OnDropDown has run.
  combo.OnDropDown = [&](TObject*) { horses.AddRecord({20, "Comet"}), horses.Refresh(); };
  for (const int key : {VK_F4, VK_DOWN, VK_RETURN}) TypeKey(key);
  EXPECT_EQ(Horse(), "20");

  combo.OnDropDown = nullptr;
  horses.AddRecord({21, "Carl"});
  horses.Close();
  combo.OnPerformCustomSearch = [&](TObject*, TDataSet* table, const std::string& field, const std::string& value, bool,
                                    bool& found) {
    // Here the search opens the table itself. 'Ca' leads to Carl and not to Comet.
    table->Open();
    found = table->Locate(field, {value}, {loPartialKey});
  };
  TypeText("Ca");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "21");
}

TEST_F(Lookup, SearchesNoMoreThanItMust) {
  int searches = 0;
  combo.OnPerformCustomSearch = [&](TObject*, TDataSet* table, const std::string& field, const std::string& value,
                                    bool stored_key, bool& found) {
    // Counts searches for typed text and leaves out those by key, which also come when a value is
    // shown.
    searches += !stored_key;
    found = table->Locate(field, {value}, {loPartialKey});
  };
  Show();
  TypeText("D");
  TypeText("omino");
  clock.Advance(300);
  // The first letter went to Domino at once. After the pause the active record still fits the
  // longer text, so no second search is made.
  EXPECT_EQ(searches, 1) << "the table stands at it already";
  TypeKey(VK_ESCAPE);

  for (const bool follows : {true, false}) {
    combo.SetOptions(follows ? TwwDBLookupListOptions{loSearchOnBackspace} : TwwDBLookupListOptions{});
    TypeText("Starl");
    clock.Advance(300);
    TypeKey(VK_BACK);
    clock.Advance(300);
    // Backspace turns 'Starl' into 'Star'. With loSearchOnBackspace that is searched for and marks
    // the horse Star; without it the mark stays at Starlight, and Enter takes the marked row
    // although the text is another horse's whole name.
    EXPECT_EQ(Marked(), follows ? "Star" : "Starlight");
    TypeKey(VK_RETURN);
    EXPECT_EQ(Horse(), follows ? "15" : "16");
  }
}

TEST_F(Lookup, WhatItTellsTheProgram) {
  Show();
  EXPECT_EQ(combo.GetDisplayValue(), "Clover");
  combo.SetAutoDropDown(false);
  EXPECT_EQ(combo.GetDisplayValue(), "12") << "where nothing can be typed";
  std::vector<bool> closed;
  combo.OnCloseUp = [&](TObject*, TDataSet*, TDataSet*, bool modified) { closed.push_back(modified); };
  for (const int key : {VK_F4, VK_RETURN}) TypeKey(key);
  combo.SetDataSource(nullptr);
  for (const int key : {VK_F4, VK_RETURN, VK_F4, VK_ESCAPE}) TypeKey(key);
  // With a field the flag tells whether another record was chosen, and Enter on the same row gives
  // false. Without one it tells whether the list was accepted: true for Enter, false for Escape.
  EXPECT_THAT(closed, ElementsAre(false, true, false));
}

TEST_F(Lookup, ALookupFieldStoresAllItsKeys) {
  auto& classes = *new TMemoryDataSet(form.get());
  classes.FieldDefs().Add({"Ring", ftInteger});
  classes.FieldDefs().Add({"Number", ftInteger});
  classes.FieldDefs().Add({"Class", ftString, 20});
  classes.AddRecord({1, 1, "Trail"});
  classes.AddRecord({1, 2, "Hunter"});
  classes.AddRecord({2, 1, "Jumper"});
  classes.Open();
  auto& rides = *new TMemoryDataSet(form.get());
  rides.FieldDefs().Add({"Ring", ftInteger});
  rides.FieldDefs().Add({"Number", ftInteger});
  rides.AddRecord({1, 2});
  for (const char* name : {"Ring", "Number"}) {
    auto* field = new TIntegerField(&rides);
    field->SetFieldName(name);
    field->SetDataSet(&rides);
  }
  auto* field = new TStringField(&rides);
  field->SetFieldName("ClassName");
  field->SetFieldKind(fkLookup);
  field->SetSize(20);
  field->SetKeyFields("Ring;Number");
  field->SetLookupKeyFields("Ring;Number");
  field->SetLookupResultField("Class");
  field->SetLookupDataSet(&classes);
  field->SetDataSet(&rides);
  rides.Open();

  // Clears the fixture's lookup field and columns, because a lookup field brings its own:
  // DataChange takes the keys 'Ring;Number' and the result field from it.
  combo.SetDataSource(nullptr);
  combo.SetLookupField("");
  combo.Selected().Clear();
  source.SetDataSet(&rides);
  combo.SetDataField("ClassName");
  combo.SetLookupTable(&classes);
  combo.SetDataSource(&source);
  EXPECT_EQ(combo.LookupField(), "Ring;Number");
  Show();
  EXPECT_EQ(combo.Text(), "Hunter");
  TypeText("ju");
  TypeKey(VK_RETURN);
  EXPECT_EQ(combo.Text(), "Jumper");
  // Both keys have to be written. With the ring alone the record would become 2 and 2, which is no
  // class.
  EXPECT_EQ(rides.FieldByName("Ring").AsInteger(), 2);
  EXPECT_EQ(rides.FieldByName("Number").AsInteger(), 1);
  rides.Post();
  EXPECT_EQ(combo.Text(), "Jumper");
  rides.Edit();
  rides.FieldByName("Number").SetAsInteger(2);
  // The data link reports changes of its own field, not of Number. GetLookupValue2 therefore
  // compares the stored key with the one it knows and reads the record again when they differ.
  EXPECT_EQ(combo.GetLookupValue2(), "2") << "as the program has it now";
  rides.Post();
  for (const int key : {VK_F4, VK_UP}) TypeKey(key);
  // The marked row differs from the value now, so the same question must not read the record
  // again: that would throw away the row somebody has just reached.
  EXPECT_EQ(combo.GetLookupValue2() + " " + Marked(), "1 Trail") << "asking for it leaves the marked row";
  TypeKey(VK_ESCAPE);
  // Sets the first key and takes the second from the row: 1 together with the stored 2 is Hunter.
  combo.SetLookupValue("1");
  for (const int key : {VK_F4, VK_RETURN}) TypeKey(key);
  EXPECT_EQ(combo.Text() + " " + rides.FieldByName("Number").AsString(), "Hunter 2") << "the second key is the row's";
  rides.Edit();

  // Over the first key's own column, too.
  auto& grid = *new TwwDBGrid(form.get());
  grid.SetParent(form.get());
  grid.SetBounds(10, 100, 200, 200);
  combo.SetName("ClassCombo");
  combo.Selected().Add("Class\t20\tClass");
  combo.SetDataField("Ring");
  grid.ControlType().Add("Ring;CustomEdit;ClassCombo;F");
  grid.SetDataSource(&source);
  rides.SetFieldValues("Ring;Number", {1, 1});
  rides.Post();
  // The three rows have ring 1 in common, so the name in the Ring column depends on the Number of
  // each row: 1, 2 and 1 give Trail, Hunter and Trail.
  for (const int number : {2, 1}) {
    rides.Append();
    rides.SetFieldValues("Ring;Number", {1, number});
    rides.Post();
  }
  std::string names;
  for (int row = 1; row <= 3; ++row) names += grid.AccessibleText(1, row) + ' ';
  EXPECT_EQ(names, "Trail Hunter Trail ");
  // Moves to the row with 1 and 2 while the class table cannot be read. The name looked up after
  // Cancel must use both keys, as the first alone would give Trail.
  classes.Append();
  rides.Prior();
  classes.Cancel();
  EXPECT_EQ(combo.Text(), "Hunter");
}

// Neither hidden by the open list, nor as long as what was pasted.
TEST_F(Lookup, TheReasonCanBeRead) {
  Show();
  results.Edit();
  TypeKey(VK_F4);
  ASSERT_TRUE(combo.IsDroppedDown());
  Compose(u"\u2665");
  ASSERT_NE(ShownHint(), "");
  TRect reason;
  for (TWindow* window : TWindow::Stack())
    if (dynamic_cast<THintWindow*>(&window->Root())) reason = window->Root().BoundsRect();
  EXPECT_TRUE((reason * List().BoundsRect()).Empty());
  TypeKey(VK_ESCAPE);
  SetClipboardText(std::string(10000, 'x'));
  TypeKey(VK_F4);
  TypeKey('V', Ctrl);
  TypeKey(VK_TAB);
  EXPECT_THAT(ShownHint(), HasSubstr("xxx"));
  EXPECT_LE(ShownHint().size(), 300U);
  results.Cancel();  // else the form tells it once more while it ends
}

TEST_F(Lookup, Refusals) {
  // Showing a value moves the lookup table. If that were also the dataset written to, looking up a
  // name would leave the very record being shown, so both setters refuse the pair, whichever comes
  // second.
  EXPECT_THROW(combo.SetLookupTable(&results), EInvalidOperation);
  source.SetDataSet(&results);
  TDataSource& wrong = *new TDataSource(form.get());
  wrong.SetDataSet(&horses);
  EXPECT_THROW(combo.SetDataSource(&wrong), EInvalidOperation);
  EXPECT_THROW(combo.SetLookupField("Nothing"), EInvalidOperation);
  combo.SetLookupField("HorseNum");
  Show();

  combo.SetReadOnly(true);
  TypeText("s");
  TypeKey(VK_DOWN);
  TypeKey(VK_F4);
  // Read-only still lets the list open, but neither the arrow key nor the click on Starlight may
  // change the text or begin an edit.
  ASSERT_TRUE(combo.IsDroppedDown()) << "one may look";
  TypeKey(VK_DOWN);
  ClickRow(5);
  EXPECT_EQ(combo.Text(), "Clover");
  EXPECT_EQ(results.State(), dsBrowse);
  combo.SetReadOnly(false);

  // A field that refuses its value.
  results.FieldByName("HorseNum").OnValidate = [](TField* field) {
    if (field->AsInteger() == 15) throw EDatabaseError("Not this horse");
  };
  TypeText("star");
  Click(button);
  // More than one error may arrive, so each is checked and their number is not. The refusal keeps
  // the focus in the combo with the chosen name in sight, and Escape then frees the way out.
  EXPECT_THAT(TakeErrors(), testing::Each(HasSubstr("Not this horse")));
  EXPECT_TRUE(combo.Focused());
  EXPECT_EQ(combo.Text(), "Star");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo.Text(), "Clover");
  Click(button);
  EXPECT_TRUE(button.Focused());

  combo.SetLookupTable(nullptr);
  combo.SetFocus();
  std::string message;
  // The answer has to be prepared before the key is typed, because the message box is modal and
  // holds up the key until it is closed.
  AnswerModal([&](TCustomForm& box) {
    for (TComponent* one : box.Components())
      if (auto* label = dynamic_cast<TControl*>(one)) message += label->Caption();
    box.SetModalResult(mrOk);
  });
  TypeKey(VK_F4);
  EXPECT_THAT(message, HasSubstr("No lookup table specified!"));
}

TEST_F(Lookup, FollowsItsTableAsNavigator) {
  combo.SetDataSource(nullptr);
  combo.SetNavigator(true);
  Show();
  horses.Last();
  EXPECT_EQ(combo.Text(), "Thunder");
  // While no table is set, the move to the first horse goes unheard. Setting an open table must
  // therefore read its active record at once and not wait for the next move.
  combo.SetLookupTable(nullptr);
  horses.First();
  combo.SetLookupTable(&horses);
  EXPECT_EQ(combo.Text(), "Biscuit") << "an open table, as from a form's description";
}

TEST_F(Lookup, TheWheelGoesThroughTheOpenList) {
  Show();
  TurnWheel(-1);
  EXPECT_EQ(combo.Text(), "Clover") << "not while it is closed";
  for (const bool over_list : {false, true}) {
    TypeKey(VK_F4);
    over_list ? MoveMouse(List()) : MoveMouse(combo);
    // Two notches down and one up make one row down per round: Clover to Domino over the combo,
    // then Domino to Moonlight over the list.
    TurnWheel(-2);
    TurnWheel(1);
    TypeKey(VK_RETURN);
    EXPECT_EQ(Horse(), over_list ? "14" : "13");
  }
  combo.SetReadOnly(true);
  TypeKey(VK_F4);
  TurnWheel(-1);
  TypeKey(VK_RETURN);
  EXPECT_EQ(Horse(), "14");
}

// The window behind it turns along while one looks through the list: what it shows is what its buttons act on.
TEST_F(Lookup, ANavigatorStaysAtTheRecordInView) {
  combo.SetDataSource(nullptr);
  combo.SetNavigator(true);
  combo.SetDropDownCount(3);
  Show();
  for (const bool escape : {false, true}) {
    horses.First();
    combo.SetFocus();
    TypeKey(VK_DOWN);
    EXPECT_FALSE(combo.IsDroppedDown());
    TypeKey(VK_F4);
    // Three of seven rows show, so there is something to scroll, and scrolling moves the table's
    // active record. Leaving keeps the record that came into view; Escape brings back Biscuit,
    // where the list was opened.
    Click(List(), List().Width() - 8, List().Height() - 8);  // the scroll bar's arrow
    const std::string in_view = horses.FieldByName("Horse").AsString();
    EXPECT_NE(in_view, "Biscuit");
    escape ? TypeKey(VK_ESCAPE) : Click(button);
    EXPECT_EQ(horses.FieldByName("Horse").AsString(), escape ? "Biscuit" : in_view);
    EXPECT_EQ(combo.Text(), horses.FieldByName("Horse").AsString());
  }
}

TEST_F(Lookup, ARecordThatSomebodyHoldsKeepsItsValue) {
  Show();
  results.BeforeEdit = [](TDataSet*) { throw EDatabaseError("held"); };
  TypeKey(VK_F4);
  TypeKey(VK_DOWN);
  TypeKey(VK_RETURN);
  EXPECT_THAT(TakeErrors(), testing::Each(HasSubstr("held")));
  // The test leaves open whether the list closes when the edit is refused, so it closes the list
  // if need be and drops what that reports. What matters is that the choice does not stay at
  // Domino, since the next Enter would write it.
  if (combo.IsDroppedDown()) TypeKey(VK_ESCAPE);
  TakeErrors();
  EXPECT_EQ(combo.GetLookupValue(), "12");
  results.BeforeEdit = nullptr;
  TypeKey(VK_F4);
  TypeKey(VK_RETURN);
  Click(button);
  EXPECT_EQ(Horse(), "12") << "nothing was chosen since";
}

TEST_F(Lookup, ANameIsPastedIntoTheOpenList) {
  Show();
  SetClipboardText("Moonlight\t\r\n");
  // The closed combo refuses pasted text as it refuses letters. In the open list the tab and the
  // line end are dropped, and what is left is a whole name.
  TypeKey('V', Ctrl);
  EXPECT_EQ(combo.Text() + ", " + ShownHint(), "Clover, Choose from the list: Alt and Down open it.");
  TypeKey(VK_F4);
  TypeKey('V', Ctrl);
  TypeKey(VK_TAB);
  EXPECT_EQ(combo.Text(), "Moonlight");
  EXPECT_EQ(Horse(), "14");
}

TEST_F(Lookup, ItsMenuOffersWhatItDoes) {
  Show();
  // As with a modal box, the answer is set up before the click that opens the menu. Cut is refused
  // with the same hint as typing; a read-only combo offers just what changes nothing.
  AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Cut"); });
  RightClick(combo);
  Settle();
  EXPECT_EQ(combo.Text() + ", " + ShownHint(), "Clover, Choose from the list: Alt and Down open it.");
  combo.SetReadOnly(true);
  std::vector<std::string> offered;
  AnswerMenu([&](TPopupMenu& menu) {
    for (const TMenuItem* item : menu.Items().ShownItems())
      if (item->Enabled() && item->Caption() != "-") offered.push_back(StripHotkey(item->Caption()));
    ChooseItem(menu, "Copy");
  });
  RightClick(combo);
  Settle();
  EXPECT_THAT(offered, ElementsAre("Copy", "Select All"));
}

TEST_F(Lookup, ListAlone) {
  auto& list = *new TwwDBLookupList(form.get());
  list.SetParent(form.get());
  list.SetBounds(10, 100, 200, 100);
  list.SetLookupTable(&horses);
  list.SetLookupField("HorseNum");
  list.Selected().Add("Horse\t20\tHorse");
  list.SetDataField("HorseNum");
  list.SetDataSource(&source);
  form->Show();
  EXPECT_EQ(list.GetDisplayValue(), "Clover");
  std::string heard;
  list.OnClick = [&](TObject*) { heard += list.GetDisplayValue() + " "; };
  // The chosen horse stands in the top row, so this click lands on Clover again. OnClick still
  // runs, and the key reaches the field when the list is left.
  Click(list, 20, 5);
  EXPECT_TRUE(list.Focused());
  const std::string first = list.GetLookupValue();
  TypeKey(VK_DOWN);
  EXPECT_EQ(heard, "Clover Domino ") << "also for the row that was chosen already";
  EXPECT_NE(list.GetLookupValue(), first);
  const std::string chosen = list.GetLookupValue();
  Click(button);
  EXPECT_EQ(Horse(), chosen);
  list.SetFocus();
  TypeKey(VK_UP);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(list.GetLookupValue(), chosen);
}

TEST_F(Lookup, EditsTheCellsOfAGrid) {
  auto& grid = *new TwwDBGrid(form.get());
  grid.SetParent(form.get());
  grid.SetBounds(10, 100, 300, 200);
  combo.SetName("HorseCombo");
  // Names the combo that edits this column, so the combo needs its name first. The cells show
  // horses and not keys, and they are looked up without moving the horse table.
  grid.ControlType().Add("HorseNum;LookupCombo;HorseCombo;F");
  grid.SetDataSource(&source);
  form->Show();
  auto key = [](int which) {
    TypeKey(which);
    Settle();
  };
  grid.SetFocus();
  Settle();
  EXPECT_EQ(grid.AccessibleText(1, 1), "Clover");
  EXPECT_EQ(grid.AccessibleText(1, 2), "Star");
  TypeText("moo");
  Settle();
  ASSERT_TRUE(combo.IsDroppedDown());
  key(VK_UP);
  EXPECT_EQ(Marked(), "Domino") << "the open list has the arrows";
  // Closes the list and keeps the cell on its row. The next Down belongs to the grid again, which
  // moves to the second record and so stores Domino in the first.
  key(VK_RETURN);
  EXPECT_EQ(grid.AccessibleText(1, 1), "Domino");
  key(VK_DOWN);
  EXPECT_EQ(results.RecNo(), 2) << "and the grid has them again";
  EXPECT_EQ(combo.Text(), "Star");
  results.Prior();
  EXPECT_EQ(Horse(), "13");
}

TEST_F(Lookup, ComesFromADescription) {
  TOwned<TForm> described(new TForm(nullptr));
  const std::string text =
      "TForm Main 0 0 300 200\n"
      "  TwwDBLookupCombo Horse 10 10 150 26 Style=csDropDownList AutoDropDown=yes UseTFields=no "
      "Selected=(\"Horse\\t30\\tHorse\") LookupField=HorseNum Frame.Enabled=yes\n";
  ReadDescription(*described, text);
  auto* box = dynamic_cast<TwwDBLookupCombo*>(described->FindComponent("Horse"));
  ASSERT_NE(box, nullptr);
  EXPECT_EQ(box->Selected()[0], "Horse\t30\tHorse");
  // Two written descriptions are compared, not the one above: what was read must survive being
  // written and read once more, however it was first spelled.
  const std::string written = WriteDescription(*described);
  TOwned<TForm> again(new TForm(nullptr));
  ReadDescription(*again, written);
  EXPECT_EQ(WriteDescription(*again), written);
}

// A dialog about a record that another form shows: field and table are there while the description is read.
TEST_F(Lookup, NamesTheRecordOfAnotherForm) {
  source.SetName("Results");
  horses.SetName("Horses");
  // Gives the form the name by which the dialog refers to its source and table.
  ReadDescription(*form, "TForm Stable\n");
  // The field may be bound before or after the lookup table. The combo does not react to its table
  // while it is loading, and Loaded reads the value once everything is set.
  for (const char* order : {"DataSource=Stable.Results DataField=HorseNum LookupTable=Stable.Horses",
                            "LookupTable=Stable.Horses DataSource=Stable.Results DataField=HorseNum"}) {
    TOwned<TForm> dialog(new TForm(nullptr));
    ReadDescription(*dialog, std::string("TForm Dialog 0 0 300 200\n  TwwDBLookupCombo Horse 10 10 150 26 ") + order +
                                 " LookupField=HorseNum Selected=(\"Horse\\t30\\tHorse\") UseTFields=no\n");
    EXPECT_EQ(dynamic_cast<TwwDBLookupCombo&>(*dialog->FindComponent("Horse")).Text(), "Clover") << order;
  }
}

// What else the controls do then is seen by the sanitizers.
TEST_F(Lookup, HandlersMayTakeTheGroundAwayWhileItSearches) {
  Show();
  // Moving to the next record makes the combo search, and the handler closes the dataset in the
  // middle of that. DataChange asks for its field again after the search because of this.
  combo.OnPerformCustomSearch = [&](auto&&...) { results.Close(); };
  results.Next();
  EXPECT_FALSE(results.Active());
  combo.OnPerformCustomSearch = nullptr;
  results.Open();
  // Here the dataset is closed and opened again during the search, so a field object fetched
  // before it may be gone.
  horses.AfterScroll = [&](TDataSet*) { results.Close(), results.Open(); };
  results.Next();
  horses.AfterScroll = nullptr;

  auto& list = *new TwwDBLookupList(form.get());
  // Becomes null when the list is freed, so the test can tell without touching the list itself.
  const TRef<TwwDBLookupList> alive = &list;
  list.SetParent(form.get());
  list.SetBounds(10, 100, 200, 120);
  list.SetDataSource(&source);
  list.SetDataField("HorseNum");
  list.SetLookupTable(&horses);
  list.SetLookupField("HorseNum");
  list.SetFocus();
  // Frees the list while its own key handling begins an edit. Whatever runs afterwards on the way
  // back must not use the list any more.
  results.BeforeEdit = [&](TDataSet*) { alive->Free(); };
  TypeKey(VK_DOWN);
  EXPECT_FALSE(alive);
  // The handler refers to a local variable of this test, while results lives until the fixture is
  // destroyed, so it has to be removed before the test returns.
  results.BeforeEdit = nullptr;
}

}  // namespace
