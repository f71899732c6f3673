/*
 * Drives one edit on a shown form with simulated keys, mouse and clock, then reads back its text
 * and value. The fixture leaves the focus on a plain button, so a test focuses the edit when it
 * needs to and leaves it by Tab or by focusing the button, which brings the limits into play.
 * Tests with a field add a memory table, and two of them a grid that uses the same edit in its
 * cells. Tests change the locale freely, because the fixture restores it.
 */
#include "controls/edit/spin_edit.h"

#include <gtest/gtest.h>

#include "controls/grid/data_grid.h"
#include "platform/core/clock.h"
#include "platform/core/locale.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"

namespace {

struct SpinEdit : testing::Test {
  // Declared before the form and so destroyed after it, when the timers of the form's controls are
  // gone.
  TTestClock clock;
  // The form owns the controls created below, which is why they are held as plain references and
  // not deleted.
  TOwned<TForm> form{new TForm(nullptr)};
  TwwDBSpinEdit& edit = *new TwwDBSpinEdit(form.get());
  TButton& button = *new TButton(form.get());

  SpinEdit() {
    // Drops errors left from before, so the check in the destructor counts only those of this
    // test.
    TakeErrors();
    form->SetBounds(0, 0, 400, 300);
    edit.SetParent(form.get());
    edit.SetBounds(10, 10, 100, 26);
    button.SetParent(form.get());
    button.SetBounds(250, 10, 60, 25);
    form->Show();
    button.SetFocus();
  }
  ~SpinEdit() override {
    // A test that provokes an error has to take it itself, or it fails here.
    EXPECT_TRUE(TakeErrors().empty());
    Locale() = TLocale();
  }
  void Limits(double min, double max, double increment = 1) {
    edit.SetMinValue(min);
    edit.SetMaxValue(max);
    edit.SetIncrement(increment);
  }
};

TEST_F(SpinEdit, LimitsAndTexts) {
  // Two zeros mean no limits, and equal limits of 5 turn 7 into 5. With the limits crossed, 0 is
  // below 1 and becomes 1, while 3 passes that test and is cut to 0.
  struct {
    double Min, Max, Value;
    const char* Shown;
  } cases[] = {{0, 0, 1e9, "1000000000"}, {5, 5, 7, "5"}, {1, 0, 0, "1"}, {1, 0, 3, "0"}, {0.5, 99.5, 0, "0.5"}};
  for (const auto& one : cases) {
    Limits(one.Min, one.Max);
    edit.SetValue(one.Value);
    EXPECT_EQ(edit.Text(), one.Shown);
  }
  // The last case has left MinValue at 0.5, which is what an empty text reads as.
  edit.SetText("");
  EXPECT_EQ(edit.Value(), 0.5);
  Limits(0, 0);
  for (const double value : {1e15, 1e-5, -12.75}) {
    edit.SetValue(value);
    EXPECT_DOUBLE_EQ(edit.Value(), value) << edit.Text();
  }
}

TEST_F(SpinEdit, ArrowsAndButtonsStep) {
  // German has a decimal comma, so writing and reading must agree on the locale.
  for (const char* locale : {"en_US", "de_DE"}) {
    Locale() = LocaleOf(locale);
    Limits(0.5, 99.5, 0.5);
    edit.SetValue(99);
    edit.SetFocus();
    TypeKey(VK_UP);
    TypeKey(VK_UP);
    EXPECT_EQ(edit.Value(), 99.5) << locale;
    edit.SetValue(1);
    TypeKey(VK_DOWN);
    TypeKey(VK_DOWN);
    EXPECT_EQ(edit.Text(), FloatToStr(0.5));
    // One undo leads from 0.5 back to 1, so the second Down, refused at the limit, has left no
    // undo step of its own.
    TypeKey('Z', {ssCtrl});
    EXPECT_EQ(edit.Value(), 1);
  }
  Limits(0, 8);
  edit.SetValue(3);
  // The edit is 26 high, so 6 lies in the upper button and 20 in the lower one; 9 is half the
  // width of the buttons.
  Click(edit, edit.Width() - 9, 6);
  EXPECT_EQ(edit.Value(), 4);
  Click(edit, edit.Width() - 9, 20);
  EXPECT_EQ(edit.Value(), 3);

  MoveMouse(edit, edit.Width() - 9, 6);
  PressMouse();
  // The upper button keeps the mouse but is no longer down, so neither its ticks nor the release
  // click.
  MoveMouse(edit, edit.Width() - 9, 20);
  clock.Advance(1000);
  ReleaseMouse();
  EXPECT_EQ(edit.Value(), 3) << "nothing steps beside the button that was pressed";
  // Outside a grid a step selects the whole text, so the 7 replaces the 3 and does not make 37.
  TypeText("7");
  EXPECT_EQ(edit.Value(), 7) << "digits after a step begin anew";

  MoveMouse(edit);
  TurnWheel(2);
  EXPECT_EQ(edit.Value(), 7) << "the wheel changes nothing in passing";
}

TEST_F(SpinEdit, AHeldButtonRepeats) {
  edit.SetValue(0);
  MoveMouse(edit, edit.Width() - 9, 6);
  PressMouse();
  EXPECT_EQ(edit.Value(), 0);
  clock.Advance(1000);
  EXPECT_EQ(edit.Value(), 7) << "after 400, 500 ... 1000 ms";
  // Five ticks pass beside the button without a step. Back on it, the release makes the eighth.
  MoveMouse(edit, 20, 6);
  clock.Advance(500);
  EXPECT_EQ(edit.Value(), 7);
  MoveMouse(edit, edit.Width() - 9, 6);
  ReleaseMouse();
  EXPECT_EQ(edit.Value(), 8);
  clock.Advance(1000);
  EXPECT_EQ(edit.Value(), 8);

  // The step raises as it changes the text, before Repeat can start the timer again. If the timer
  // went on, two seconds would bring 17 errors.
  edit.OnChange = [](TObject*) { throw EInvalidOperation("enough"); };
  PressMouse();
  clock.Advance(2000);
  EXPECT_EQ(TakeErrors().size(), 1u) << "the first error ends it";
  edit.OnChange = nullptr;
  // Beside the button, the release makes no further click.
  MoveMouse(edit, 20, 6);
  ReleaseMouse();
}

TEST_F(SpinEdit, WithoutAFieldItLimitsWhenItIsLeft) {
  Limits(1, 99);
  for (const auto& [typed, left] : {std::pair("120", "99"), {"-5", "1"}, {"0", "1"}, {"98", "98"}}) {
    edit.SetFocus();
    edit.SelectAll();
    TypeText(typed);
    TypeKey(VK_TAB);
    EXPECT_EQ(edit.Text(), left);
    EXPECT_EQ(edit.Modified(), true);
  }
  double read = 0;
  button.SetCaption("&Ok");
  button.SetDefault(true);
  button.OnClick = [&](TObject*) { read = edit.Value(); };
  // Enter presses the default button and Alt+O the one with that letter in its caption. The edit
  // keeps the focus, so the 99 has to come from ChildKey, which ends the typing first.
  for (const bool by_enter : {true, false}) {
    edit.SetFocus();
    edit.SelectAll();
    TypeText("120");
    by_enter ? TypeKey(VK_RETURN) : TypeKey('O', {ssAlt});
    // Setting read back to 0 keeps the second round from passing with the result of the first.
    EXPECT_EQ(std::exchange(read, 0), 99) << "a button that is pressed by key takes no focus";
  }
}

TEST_F(SpinEdit, AFieldGetsNoNumberOutsideOfTheLimits) {
  auto& table = *new TMemoryDataSet(form.get());
  auto& source = *new TDataSource(form.get());
  auto& grid = *new TwwDBGrid(form.get());
  table.FieldDefs().Add({"Place", ftSmallint});
  table.FieldDefs().Add({"Horse", ftString, 9});
  // The 99 lies outside the limits set below and serves as the older record that is only passed
  // by.
  for (const int place : {3, 99}) table.AddRecord({place, "Star"});
  table.Open();
  source.SetDataSet(&table);
  const TField& field = table.FieldByName("Place");
  Limits(1, 8);
  edit.SetName("PlaceEdit");
  edit.SetDataSource(&source);
  edit.SetDataField("Place");
  // The edit first stands alone on the form, then the same one serves the grid as the editor of a
  // cell.
  for (const bool in_cell : {false, true}) {
    if (in_cell) {
      grid.SetParent(form.get());
      grid.SetBounds(10, 40, 300, 150);
      grid.ControlType().Add("Place;CustomEdit;PlaceEdit;F");
      grid.SetDataSource(&source);
    }
    for (const auto& [typed, reason] :
         {std::pair("12", "The largest number here is 8."), {"0", "The smallest number here is 1."}}) {
      in_cell ? grid.SetFocus() : edit.SetFocus();
      Settle();
      TypeText(typed);
      Settle();
      TypeKey(VK_TAB);
      Settle();
      EXPECT_EQ(edit.Focused(), in_cell) << "the next cell would need it";
      EXPECT_EQ(edit.Text(), typed);
      EXPECT_EQ(ShownHint(), reason);
      // While the edit holds a text outside the limits, the record cannot be posted; after Escape
      // the field still has its 3.
      EXPECT_THROW(table.Post(), EDatabaseError);
      EXPECT_FALSE(TextsFit(*form));
      TypeKey(VK_ESCAPE);
      EXPECT_EQ(field.AsInteger(), 3);
      table.Cancel();
      button.SetFocus();
    }
    table.Next();  // from an older record: who only passes by changes nothing
    in_cell ? grid.SetFocus() : edit.SetFocus();
    Settle();
    // 99 is above 8, but nothing was typed and Modified is false, so the limits raise no
    // objection.
    TypeKey(VK_TAB);
    Settle();
    table.CheckBrowseMode();
    table.Last();
    EXPECT_EQ(field.AsInteger(), 99);
    table.First();
  }
}

// In a grid the arrows go to other rows while the whole text is selected, as it is when a cell is entered.
TEST_F(SpinEdit, InACellStepsWhatIsBeingTyped) {
  auto& table = *new TMemoryDataSet(form.get());
  auto& source = *new TDataSource(form.get());
  auto& grid = *new TwwDBGrid(form.get());
  table.FieldDefs().Add({"Minutes", ftSmallint});
  table.FieldDefs().Add({"Day", ftDate});
  for (int row = 0; row < 3; ++row) table.AddRecord({45, TVariant::OfDate(EncodeDate(2004, 7, 4))});
  table.Open();
  source.SetDataSet(&table);
  edit.SetName("CellEdit");
  edit.SetDataSource(&source);
  edit.SetIncrement(15);
  grid.SetDataSource(&source);
  grid.SetParent(form.get());
  grid.SetBounds(10, 40, 300, 150);
  const auto press = [](int key, TShiftState shift = {}) { TypeKey(key, shift), Settle(); };
  // Minutes go from 45 to 60 by one step of 15, and a typed 20 to 50 by two. In the date, the
  // selection starts at the month, so Alt+Up gives August; after typing, the caret stands behind
  // the year, which moves from 2004 to 2006.
  const struct {
    const char *Field, *WithAlt, *Typed, *Twice;
  } cells[] = {{"Minutes", "60", "20", "50"}, {"Day", "8/4/2004", "8/9/2004", "8/9/2006"}};
  for (const auto& cell : cells) {
    edit.SetDataField(cell.Field);
    grid.ControlType().SetText(std::string(cell.Field) + ";CustomEdit;CellEdit;F");
    grid.SelectColumnOfField(table.FieldByName(cell.Field));
    table.First();
    grid.SetFocus();
    Settle();
    // The whole text is selected on entry, so KeepsKey gives the arrow to the grid and no edit
    // begins.
    press(VK_DOWN);
    EXPECT_EQ(table.RecNo(), 2);
    EXPECT_EQ(table.State(), dsBrowse);
    press(VK_UP, {ssAlt});
    EXPECT_EQ(edit.Text(), cell.WithAlt);
    press(VK_ESCAPE);
    press(VK_ESCAPE);
    TypeText(cell.Typed);
    press(VK_UP);
    press(VK_UP);
    EXPECT_EQ(edit.Text(), cell.Twice);
    EXPECT_EQ(table.RecNo(), 2);
    press(VK_RETURN);
    press(VK_DOWN);
    EXPECT_EQ(table.RecNo(), 3) << "Enter has ended the typing";
    // Back on the second row, the stepped value must have reached the field.
    table.Prior();
    EXPECT_EQ(table.FieldByName(cell.Field).AsString(), cell.Twice);
    button.SetFocus();
  }
}

TEST_F(SpinEdit, MayBeNothingButItsButtons) {
  edit.SetBounds(10, 10, 20, 26);
  edit.Frame().SetEnabled(true);
  edit.SetValue(1);
  Click(edit, 10, 6);
  EXPECT_EQ(edit.Value(), 2);
  // The click has left the 2 selected, so the 3 replaces it and Up goes on from there.
  TypeText("3");
  TypeKey(VK_UP);
  EXPECT_GT(edit.Value(), 3);
}

TEST_F(SpinEdit, CanBeForStepsOnly) {
  edit.SetEditorEnabled(false);
  edit.SetValue(5);
  edit.SetFocus();
  // Each of these takes its own way into the text: characters through KeyPress, Delete through
  // KeyDown, cut and paste through DoCut and DoPaste.
  TypeText("12a");
  TypeKey(VK_BACK);
  TypeKey(VK_DELETE);
  TypeKey('X', {ssCtrl});
  SetClipboardText("9");
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(edit.Text(), "5");
  TypeKey(VK_UP);
  TypeText("x");
  button.SetFocus();
  EXPECT_EQ(edit.Text(), "6") << "a refused letter takes no step back";
}

TEST_F(SpinEdit, StepsThePartOfADateUnderTheCaret) {
  Locale() = LocaleOf("en_GB");
  // The day comes first here, so caret 4 is in the month and 8 in the year. A day missing from the
  // new month or year becomes its last one. Day 1 down gives 31 in the same May, and minute 0 down
  // gives 59 in the same hour.
  struct {
    TwwEditDataType Type;
    const char* Text;
    int Caret, Key;
    const char* Shown;
  } cases[] = {{wwEdtDate, "31/01/2023", 4, VK_UP, "28/02/2023"},
               {wwEdtDate, "29/02/2024", 8, VK_UP, "28/02/2025"},
               {wwEdtDate, "01/05/2024", 0, VK_DOWN, "31/05/2024"},
               {wwEdtTime, "23:10:00", 1, VK_UP, "00:10:00"},
               {wwEdtTime, "10:00:30", 4, VK_DOWN, "10:59:30"}};
  for (const auto& one : cases) {
    edit.SetUnboundDataType(one.Type);
    edit.SetText(one.Text);
    edit.SetFocus();
    edit.SetSelection(one.Caret, one.Caret);
    TypeKey(one.Key);
    EXPECT_EQ(edit.Text(), one.Shown);
    EXPECT_GT(edit.SelLength(), 0);
  }
  Locale() = TLocale();
  edit.SetText("9:00:00 AM");
  // Position 9 is between the A and the M, and hour 9 becomes (9 + 12) % 24 = 21.
  edit.SetSelection(9, 9);
  TypeKey(VK_UP);
  EXPECT_EQ(edit.Text(), "9:00:00 PM");
}

TEST_F(SpinEdit, DatesHaveLimitsToo) {
  edit.SetUnboundDataType(wwEdtDate);
  // Dates are compared as numbers, so the same limits serve for them.
  Limits(EncodeDate(2000, 1, 1), EncodeDate(2001, 1, 1));
  for (const auto& [typed, left] : {std::pair("5/5/2050", "1/1/2001"), {"5/5/1999", "1/1/2000"}}) {
    edit.SetFocus();
    edit.SelectAll();
    TypeText(typed);
    button.SetFocus();
    EXPECT_EQ(edit.Text(), left);
  }
}

TEST_F(SpinEdit, WritesItsField) {
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  table.FieldDefs().Add({"Place", ftSmallint});
  table.FieldDefs().Add({"Points", ftFloat});
  table.AddRecord({3, 0.5});
  table.Open();
  source.SetDataSet(&table);
  edit.SetDataSource(&source);
  edit.SetDataField("Points");
  edit.SetMaxLength(2);
  edit.SetFocus();
  TypeKey(VK_UP);
  EXPECT_EQ(edit.Text(), "1.5") << "MaxLength is for typing";
  EXPECT_EQ(table.State(), dsEdit);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(edit.Text(), "0.5");
  TypeKey(VK_UP);
  table.Post();
  EXPECT_EQ(table.FieldByName("Points").AsFloat(), 1.5);

  edit.SetDataField("Place");
  // An integer field cuts the fraction toward zero; rounding would give 3 and -3.
  edit.SetValue(2.7);
  EXPECT_EQ(edit.Text(), "2");
  edit.SetValue(-2.7);
  EXPECT_EQ(edit.Text(), "-2");
  // A numeric field outranks this type: 999 steps to 1000 and is not taken for a date.
  edit.SetUnboundDataType(wwEdtDate);  // for an edit without a field
  table.Edit();
  table.FieldByName("Place").SetAsInteger(999);
  edit.SetFocus();
  TypeKey(VK_UP);
  EXPECT_EQ(edit.Text(), "1000");
  table.Cancel();
  edit.SetUnboundDataType(wwDefault);
  // Step refuses before it calls BeginEdit, so the table does not enter its edit state.
  edit.SetReadOnly(true);
  table.First();
  edit.SetFocus();
  TypeKey(VK_UP);
  EXPECT_EQ(table.State(), dsBrowse);
}

}  // namespace
