/*
 * Drives a colour combo on a live form with simulated keys, mouse strokes, clipboard texts and
 * dialog answers, and checks its text, colour, list and painting. The fixture builds the form, a
 * second edit to take the focus, a Cancel button and a small table that a test can bind to the
 * combo. Handlers append words to one shared log; Log() hands them over and empties it, so an
 * expectation covers what has happened since the last reading. Keys go to the focused control, so
 * the order of focus changes matters.
 */
#include "controls/graphic/combos/color_combo.h"

#include <gmock/gmock.h>

#include "controls/grid/data_grid.h"
#include "platform/core/description.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/refusal.h"
#include "platform/ui/testing.h"
#include "platform/widgets/dialogs.h"

namespace {

struct ColorCombo : testing::Test {
  TTestClock clock;
  // Declared ahead of table and source, whose initialisers pass the form as their owner.
  TOwned<TForm> form{new TForm(nullptr)};
  TfcColorCombo* combo = nullptr;
  TEdit* other = nullptr;
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  std::string log;

  ColorCombo() {
    ReadDescription(*form, R"(TForm Form 20 20 400 300 ""
  TEdit Other 220 10 100 26 ""
  TfcColorCombo Combo 10 10 150 26 "" DropDownCount=8 SelectedColor=clNavy
  TButton Cancel 220 60 80 26 "Cancel" Cancel=yes)");
    combo = dynamic_cast<TfcColorCombo*>(form->FindComponent("Combo"));
    other = dynamic_cast<TEdit*>(form->FindComponent("Other"));
    dynamic_cast<TControl*>(form->FindComponent("Cancel"))->OnClick = [this](TObject*) { log += "cancel "; };
    // The text is read while the list closes, so an entry holds both the verdict and the colour in
    // force at that moment, as in "take Green ".
    combo->OnCloseUp = [this](TObject*, bool select) { log += (select ? "take " : "leave ") + combo->Text() + " "; };
    table.FieldDefs().Add({"Number", ftInteger});
    table.FieldDefs().Add({"Name", ftString, 20});
    // Red is the lowest byte: 0x0000FF is red, and 0x030201 is RGB(1, 2, 3), which has no name in
    // the list. The names differ from the numbers, so this record reads Red with Number bound and
    // Teal with Name.
    table.AddRecord({0x0000FF, "Teal"});
    table.AddRecord({0x030201, "Lime"});
    table.AddRecord({TVariant(), TVariant()});
    table.Open();
    source.SetDataSet(&table);
    form->Show();
    combo->SetFocus();
  }
  ~ColorCombo() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  TfcColorList& List() { return combo->ListBox(); }
  void Bind(const char* field) {
    combo->SetDataField(field);
    combo->SetDataSource(&source);
  }
  void ClickAt(TControl& control, int x, int y) {
    // Sets the click apart in time from the one before. For two clicks in quick succession, follow
    // ClickAt with a bare ClickMouse().
    clock.Advance(1000);
    Click(control, x, y);
    Settle();
  }
  void ClickButton() { ClickAt(*combo, combo->ClientWidth() - 8, 10); }
  std::string Log() { return std::exchange(log, ""); }
};

TEST_F(ColorCombo, ShowsTheColourThatIsSet) {
  EXPECT_EQ(combo->Text(), "Navy");
  // The strip is ten pixels wide, from 6 to 16, so 100 navy pixels fit a fill of 10 by 10.
  EXPECT_EQ(CountPixels(PictureOf(*combo), {6, 0, 16, 26}, clNavy), 100);
  combo->SetSelectedColor(RGB(255, 128, 0));
  EXPECT_EQ(combo->Text(), "RGB: 255, 128, 0");
  // The sixteen standard colours hold places 0 to 15; the unlisted one is appended behind them.
  EXPECT_EQ(combo->ItemIndex(), 16);
  combo->SetSelectedColor(clNullColor);
  other->SetFocus();
  EXPECT_EQ(combo->Text(), "");
  EXPECT_EQ(CountPixels(PictureOf(*combo), {3, 3, 100, 23}, clWindow), 97 * 20);
}

TEST_F(ColorCombo, OpensAndClosesByKey) {
  int heard = 0;
  combo->OnKeyDown = [&](TObject*, int&, TShiftState) { ++heard; };
  // F4 alone opens the list, but not together with Alt.
  TypeKey(VK_F4, {ssAlt});
  EXPECT_FALSE(combo->IsDroppedDown());
  TypeKey(VK_DOWN, {ssAlt});
  ASSERT_TRUE(combo->IsDroppedDown());
  // Form at 20, 20 and combo at 10, 10 with a height of 26 put the list at 30, 56. Eight rows of
  // 16 and a border of one pixel on both sides make 130.
  EXPECT_EQ(List().BoundsRect(), TRect::Of(30, 56, 150, 130));
  TypeKey(VK_END);
  EXPECT_EQ(combo->SelectedColor(), clWhite);
  TypeKey(VK_ESCAPE);
  // End has already changed the colour; Escape puts Navy back before OnCloseUp runs, or the log
  // would say White.
  EXPECT_EQ(Log(), "leave Navy ");
  EXPECT_EQ(combo->SelectedColor(), clNavy);
  EXPECT_EQ(heard, 4);

  // Three rounds: Down and Return take Purple; F4 twice takes it again unchanged; Down on the
  // closed list goes to Teal without a log entry, then two Ups and Tab take Navy and move the
  // focus on.
  for (const int key : {VK_F4, VK_DOWN, VK_RETURN, VK_F4, VK_F4, VK_DOWN, VK_F4, VK_UP, VK_UP, VK_TAB}) TypeKey(key);
  EXPECT_EQ(Log(), "take Purple take Purple take Navy ");
  EXPECT_FALSE(combo->Focused());
  combo->SetFocus();
  // With the list closed, Escape is left to the form and presses its Cancel button.
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(Log(), "cancel ");
}

TEST_F(ColorCombo, TellsAChoiceFromALook) {
  // Return is a choice even where nothing moved. Tab is one after an arrow key has moved the
  // colour, and Escape is none even then.
  const struct {
    std::vector<int> Keys;
    bool Choice;
  } cases[] = {{{VK_F4}, false},    {{VK_TAB}, false},         {{VK_ESCAPE}, false},
               {{VK_RETURN}, true}, {{VK_DOWN, VK_TAB}, true}, {{VK_DOWN, VK_ESCAPE}, false}};
  for (const auto& [keys, choice] : cases) {
    combo->SetSelectedColor(clNavy);
    combo->SetFocus();
    TypeKey(VK_F4);
    for (const int key : keys) TypeKey(key);
    EXPECT_EQ(combo->ClosedByChoice(), choice) << keys.front() << "..." << keys.back();
  }
  combo->SetSelectedColor(clMaroon);
  ClickButton();
  // Row 1 spans 16 to 32, so this hits the middle of Maroon, which is selected already: a click on
  // the same colour still counts as a choice.
  ClickAt(List(), 40, 16 + 8);
  EXPECT_TRUE(combo->ClosedByChoice()) << combo->Text();
}

TEST_F(ColorCombo, OpensAndClosesByMouse) {
  ClickButton();
  MoveMouse(List(), 40, 20);
  EXPECT_EQ(List().ItemIndex(), 1);
  ClickButton();
  EXPECT_EQ(Log(), "take Navy ") << "passing over a colour does not choose it";
  ClickAt(*combo, 60, 10);
  ClickAt(List(), 40, 36);
  EXPECT_EQ(Log(), "take Green ");
  ClickButton();
  TypeKey(VK_DOWN);
  ClickAt(*other, 5, 5);
  EXPECT_EQ(Log(), "take Olive ") << "chosen by key";

  for (const int from : {60, combo->ClientWidth() - 8}) {  // one stroke from the text or the button to a colour
    clock.Advance(1000);
    MoveMouse(*combo, from, 10);
    PressMouse();
    Settle();
    ASSERT_TRUE(combo->IsDroppedDown());
    MoveMouse(List(), 40, 2);
    // In rows of 16 pixels, 4 falls on row 0, Black, and 52 on row 3, Olive.
    MoveMouse(List(), 40, from == 60 ? 4 : 52);
    ReleaseMouse();
  }
  EXPECT_EQ(Log(), "take Black take Olive ");
  clock.Advance(1000);
  // Starts just above the lower edge of the combo, so a few pixels of travel reach the list. Such
  // a short way is no drag yet, and the release must not pick a row.
  MoveMouse(*combo, 60, combo->ClientHeight() - 2);
  PressMouse();
  Settle();
  MoveMouse(List(), 60, 2);
  ReleaseMouse();
  EXPECT_TRUE(combo->IsDroppedDown()) << "the hand has only trembled";
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(Log(), "leave Olive ");
  ClickButton();
  // The press lands on Black, but the list is 150 wide and the release at 250 lies outside. The
  // colour from before the press comes back.
  DragMouse(List(), {40, 4}, {250, 40});
  EXPECT_EQ(Log(), "take Olive ") << "let go beside the list";
}

TEST_F(ColorCombo, OpensAboveAndToTheLeftWhereTheScreenEnds) {
  const TRect screen = Screen().WorkArea();
  // The combo then starts 50 pixels above the bottom of the screen and ends 10 short of its right
  // edge. The list is wider than the combo and fits neither below nor to the right, so it lines up
  // with those two edges.
  form->SetBounds(screen.Right - 170, screen.Bottom - 60, 170, 60);
  combo->SetDropDownWidth(200);
  combo->DropDown();
  EXPECT_EQ(List().BoundsRect().Bottom, screen.Bottom - 50);
  EXPECT_EQ(List().BoundsRect().Right, screen.Right - 10);
  EXPECT_EQ(List().Width(), 202 + 2 * TMetrics::ScrollBar);
}

TEST_F(ColorCombo, CompletesTypedNames) {
  combo->SetAutoDropDown(true);
  combo->SetSelectedColor(clBlack);
  combo->SelectAll();
  TypeText("b");
  EXPECT_TRUE(combo->IsDroppedDown());
  EXPECT_EQ(combo->SelText(), "lack");
  // "bl" still fits Black, the x fits nothing and is dropped, and "blu" leads to Blue with the
  // rest selected.
  TypeText("lxu");
  EXPECT_EQ(combo->Text() + "/" + combo->SelText(), "Blue/e");
  // Both keys extend the selection backwards instead of deleting, from "e" to "lue"; the name
  // stays whole.
  TypeKey(VK_BACK);
  TypeKey(VK_DELETE);
  EXPECT_EQ(combo->Text() + "/" + combo->SelText(), "Blue/lue");
  TypeKey(VK_RETURN);
  EXPECT_EQ(Log(), "take Blue ");

  SetClipboardText("nonsense");
  combo->PasteFromClipboard();
  EXPECT_EQ(combo->Text(), "Blue");
  SetClipboardText("teal");
  combo->PasteFromClipboard();
  EXPECT_EQ(combo->SelectedColor(), clTeal);
  // From here on Delete clears the colour instead of extending the selection.
  combo->SetAllowClearKey(true);
  TypeKey(VK_DELETE);
  EXPECT_EQ(combo->SelectedColor(), clNullColor);

  combo->SetAutoDropDown(false);
  combo->SetShowMatchText(false);
  // Without match text a letter goes to the next name that starts with it: Green first, then Gray.
  TypeText("gg");
  EXPECT_EQ(combo->SelectedColor(), clGray);
  EXPECT_GT(CountPixels(PictureOf(*combo), {60, 4, 120, 22}, clHighlight), 1000) << "a bar in place of a caret";
  combo->SetReadOnly(true);
  TypeText("r");
  for (const int key : {VK_DOWN, VK_BACK, VK_DELETE}) TypeKey(key);
  EXPECT_EQ(combo->SelectedColor(), clGray);
}

TEST_F(ColorCombo, KeysReachAndClearAnEntryWithoutAName) {
  combo->SetSelectedColor(clNullColor);
  combo->ColorListOptions().SetNoneString("");
  // With an empty none string the entry for clNone has a value but no name. It comes first in the
  // list, so Down reaches it from no selection. Clearing leads to clNullColor, which is a
  // different state from clNone.
  combo->ColorListOptions().SetOptions({ccoShowColorNone, ccoShowStandardColors});
  EXPECT_EQ(combo->ItemIndex(), -1);
  TypeKey(VK_DOWN);
  EXPECT_EQ(combo->SelectedColor(), clNone);
  combo->SetAllowClearKey(true);
  TypeKey(VK_DELETE);
  EXPECT_EQ(combo->SelectedColor(), clNullColor);
}

TEST_F(ColorCombo, GoingByFirstLettersBackspaceClearsItInEitherStyle) {
  combo->SetShowMatchText(false);
  for (const TfcComboStyle style : {csDropDownList, csDropDown}) {
    combo->SetStyle(style);
    TypeText("t");
    EXPECT_EQ(combo->SelectedColor(), clTeal);
    TypeKey(VK_BACK);
    EXPECT_EQ(combo->SelectedColor(), clNullColor);
    EXPECT_EQ(combo->Text(), "");
  }
}

TEST_F(ColorCombo, ItsColourKeepsAnEntryWhenTheCustomOneGoes) {
  combo->ColorListOptions().SetOptions({ccoShowCustomColors, ccoShowColorNames});
  combo->CustomColors().Add("Bay=030201");
  combo->SetSelectedColor(RGB(1, 2, 3));
  EXPECT_EQ(combo->Text(), "Bay");
  // The colour was found as Bay, so no "RGB:" entry was made for it. Once Bay is gone, one has to
  // appear or the selection would point at nothing.
  combo->CustomColors().Clear();
  EXPECT_EQ(List().ItemName(List().ItemIndex()), "RGB: 1, 2, 3");
}

TEST(RGBText, IsThreeNumbersUpTo255) {
  const std::pair<const char*, TColor> texts[] = {{"RGB: 255, 128, 0", RGB(255, 128, 0)},
                                                  {"RGB:r1,g2,b3", RGB(1, 2, 3)},
                                                  {"RGB: 256, 0, 0", clNullColor},
                                                  {"RGB: 1, 2", clNullColor},
                                                  {"RGB: 1 2 3", clNullColor},
                                                  {" RGB: 1, 2, 3", clNullColor}};
  for (const auto& [text, expected] : texts) {
    // Left without a value on purpose of the check below: a failed parse must write clNullColor
    // into it.
    TColor color;
    EXPECT_EQ(ParseRGBText(text, color), expected != clNullColor) << text;
    EXPECT_EQ(color, expected) << text;
  }
}

TEST_F(ColorCombo, KeepsTheColourInAnIntegerField) {
  combo->SetDataSource(&source);
  combo->DropDown();
  EXPECT_FALSE(combo->IsDroppedDown()) << "no field";
  Bind("Number");
  EXPECT_EQ(combo->Text(), "Red");
  // Moving the colour puts the table into edit state at once; Escape then brings Red back.
  TypeKey(VK_DOWN);
  EXPECT_EQ(table.State(), dsEdit);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo->SelectedColor(), clRed);
  // Silver stands just before Red in the list, hence the 0xC0C0C0 below.
  TypeKey(VK_UP);
  table.Post();
  EXPECT_EQ(table.FieldByName("Number").AsInteger(), 0xC0C0C0);

  table.Next();
  TypeKey(VK_F4);
  TypeKey(VK_DOWN);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(combo->Text(), "RGB: 1, 2, 3");
  table.Next();
  other->SetFocus();
  TypeKey(VK_TAB);
  ASSERT_TRUE(combo->Focused());
  EXPECT_EQ(table.State(), dsBrowse) << "coming into an empty one changes nothing";

  combo->SetStyle(csDropDown);
  combo->SetAutoDropDown(true);
  TypeText("R");
  combo->SelectAll();
  // In this style an unfinished text is accepted; typing the 6 completes "RGB: 4, 5, 6", stored as
  // 0x060504 with red lowest.
  SetClipboardText("RGB: 4, 5, ");
  combo->PasteFromClipboard();
  TypeText("6");
  TypeKey(VK_RETURN);
  table.Post();
  EXPECT_EQ(table.FieldByName("Number").AsInteger(), 0x060504);
  table.Prior();
  EXPECT_EQ(table.FieldByName("Number").AsInteger(), 0x030201);
}

TEST_F(ColorCombo, ATextThatNamesNoColourStaysWithoutAValue) {
  Bind("Number");
  combo->SetStyle(csDropDown);
  // "zz" starts no name, while "Redd" runs on past one; both must be refused.
  for (const char* typed : {"zz", "Redd"}) {
    combo->SetFocus();
    combo->SelectAll();
    TypeText(typed);
    other->SetFocus();
    EXPECT_EQ(ShownHint(), std::string("'") + typed + "' is not in the list.");
    // The pending text blocks posting until Escape restores the field's value, so bad input cannot
    // reach the record.
    EXPECT_THROW(table.Post(), EDatabaseError);
    EXPECT_FALSE(TextsFit(*form));
    EXPECT_TRUE(combo->Focused());
    EXPECT_EQ(combo->Text(), typed);
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(combo->Text(), "Red");
    EXPECT_TRUE(TextsFit(*form));
    table.Post();
    EXPECT_EQ(table.FieldByName("Number").AsInteger(), clRed) << typed;
  }
}

TEST_F(ColorCombo, ItsListGoesWithTheWindow) {
  combo->SetFocus();
  for (const auto& leave : {&TForm::Hide, &TForm::Close}) {
    combo->DropDown();
    ASSERT_TRUE(combo->IsDroppedDown());
    ((*form).*leave)();
    EXPECT_FALSE(combo->IsDroppedDown());
    form->Show();
  }
}

TEST_F(ColorCombo, KeepsTheNameInATextField) {
  Bind("Name");
  combo->SetStyle(csDropDown);
  EXPECT_EQ(combo->SelectedColor(), clTeal);
  // With AutoEdit off neither typing nor the list may start an edit, so the text stays Teal.
  source.SetAutoEdit(false);
  combo->SelectAll();
  TypeText("r");
  for (const int key : {VK_DOWN, VK_F4, VK_DOWN, VK_RETURN}) TypeKey(key);
  EXPECT_EQ(combo->Text(), "Teal");
  source.SetAutoEdit(true);

  TypeText("y");
  table.FieldByName("Name").OnValidate = [](TField*) { throw Exception("Not that one"); };
  // The value is written on leaving the combo. When validation throws, the focus stays and the
  // whole text is selected for another try.
  EXPECT_THROW(other->SetFocus(), Exception);
  EXPECT_TRUE(combo->Focused());
  EXPECT_EQ(combo->SelText(), "Yellow");
  table.FieldByName("Name").OnValidate = {};
  table.Cancel();
  combo->SelectAll();
  TypeKey(VK_DELETE);
  other->SetFocus();
  // An emptied text is stored as null, not as an empty string.
  EXPECT_TRUE(table.FieldByName("Name").IsNull());
}

TEST_F(ColorCombo, EditsTheCellsOfAGrid) {
  auto& grid = *new TwwDBGrid(form.get());
  grid.SetParent(form.get());
  grid.SetBounds(10, 100, 380, 150);
  grid.Selected().SetText("Number\t20\tColour\r\nName\t10\tName");
  // Names the combo as the editor for the cells of Number.
  grid.ControlType().Add("Number;CustomEdit;Combo;T");
  other->SetFocus();
  grid.SetDataSource(&source);
  grid.SetFocus();
  Settle();
  // This row is not being edited, so its text and swatch are painted from the record's value.
  EXPECT_EQ(grid.AccessibleText(grid.IndicatorOffset(), grid.TitleOffset() + 1), "RGB: 1, 2, 3");
  EXPECT_EQ(CountPixels(PictureOf(grid), RGB(1, 2, 3)), 100);
  combo->SetFocus();
  int heard = 0;
  combo->OnKeyDown = [&](TObject*, int&, TShiftState) { ++heard; };
  // F4, Down and Return change Red to Lime in the list; the last Down goes on to the grid and
  // moves to the second record, which saves the first.
  for (const int key : {VK_F4, VK_DOWN, VK_RETURN, VK_DOWN}) TypeKey(key), Settle();
  EXPECT_EQ(heard, 4);
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Lime") << "with the list closed the arrow is the grid's";
  table.Prior();
  EXPECT_EQ(table.FieldByName("Number").AsInteger(), 0x00FF00);
}

TEST_F(ColorCombo, AsksTheColourDialog) {
  for (int i = 1; i <= 20; ++i)
    combo->CustomColors().Add("Coat" + std::to_string(i) + "=1000" + std::to_string(10 + i));
  combo->OnInitColorDialog = [&](TObject*, TColorDialog* dialog) {
    // Of the twenty colours sixteen reach the dialog, renamed by letter: the last is Coat16, with
    // 1000 and 10 + 16 as its value, under the name ColorP.
    EXPECT_EQ(dialog->Color(), combo->SelectedColor());
    EXPECT_EQ(dialog->Options(), TColorDialogOptions{cdPreventFullOpen});
    log += dialog->CustomColors()[dialog->CustomColors().Count() - 1] + " ";
  };
  combo->SetButtonStyle(cbsEllipsis);
  // The answer must be ready before the click that opens the dialog.
  AnswerDialog("clRed");
  ClickButton();
  EXPECT_EQ(Log() + combo->Text(), "ColorP=100026 Red");

  combo->SetButtonStyle(cbsDownArrow);
  combo->SetColorDialogOptions({cdoEnabled, cdoPreventFullOpen});
  // Turns the verdict round, so a dialog closed with OK is refused and Red stays.
  combo->OnCloseColorDialog = [&](TObject*, TColorDialog*, int result, bool& accept) { accept = result != mrOk; };
  AnswerDialog("clLime");
  ClickAt(*combo, 60, 10);
  // No time passes since the last click. The first one opens the list; the second closes it and
  // asks the dialog.
  ClickMouse();
  Settle();
  EXPECT_EQ(Log() + combo->Text(), "leave Red ColorP=100026 Red");
  EXPECT_FALSE(combo->IsDroppedDown());
}

TEST_F(ColorCombo, MayBeHiddenOrFreedByItsHandlers) {
  // Hides the combo and moves the focus while the combo is still handling the key that closed the
  // list.
  combo->OnCloseUp = [&](TObject*, bool) {
    log += "closed ";
    combo->SetVisible(false);
    other->SetFocus();
  };
  for (const int key : {VK_RETURN, VK_TAB, VK_ESCAPE}) {
    combo->SetVisible(true);
    combo->SetFocus();
    combo->DropDown();
    TypeKey(key);
    EXPECT_EQ(Log(), "closed ");
    EXPECT_TRUE(other->Focused());
  }

  for (const auto event : {&TfcColorCombo::OnDropDown,
                           &TfcColorCombo::OnAfterDropDown,
                           static_cast<TNotifyEvent TfcCustomCombo::*>(&TfcColorCombo::OnChange),
                           {}}) {
    const TRef<TfcColorCombo> brief = new TfcColorCombo(form.get());
    brief->SetParent(form.get());
    brief->SetFocus();
    // In the last round event is null, and the combo lives until OnCloseUp frees it.
    if (event) brief.Get()->*event = [&](TObject*) { brief->Free(); };
    brief->OnCloseUp = [&](TObject*, bool) { brief->Free(); };
    TypeKey(VK_F4);
    // A handler that ran on opening has freed the combo by now; otherwise this click on row 1
    // changes the colour and closes the list.
    if (brief) ClickAt(brief->ListBox(), 40, 20);
    EXPECT_FALSE(brief);
  }
}

}  // namespace
