/*
 * Drives the combo and its dialog with simulated keys and clicks, on a form whose one result
 * record refers to a table of five horses. A test that opens the dialog first hands Answer the
 * steps to take inside it, then opens it by typing, F4, a click or DropDown, and afterwards checks
 * the combo's text, the Horse field or what OnCloseUp reported. Time comes from a test clock,
 * which a test advances where a delayed search has to fall due.
 */
#include "controls/dialogs/dialog_combo.h"

#include <gmock/gmock.h>

#include "controls/datasets/datasets_testing.h"
#include "platform/core/description.h"
#include "platform/data/memory_dataset.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// A result that names its horse.
struct DialogCombo : TStableTest {
  TTestClock clock;
  // By name the order is biscuit, Clover (2), Star (4), Starlight (1) and Stz\xFC; the tests count
  // their steps through the list from this.
  TwwTable& horses = Horses();
  TForm& form = *new TForm(owner.get());
  TMemoryDataSet& results = *new TMemoryDataSet(&form);
  TDataSource& source = *new TDataSource(&form);
  TwwDBLookupComboDlg& combo = *new TwwDBLookupComboDlg(&form);
  std::vector<bool> closed;

  DialogCombo() {
    results.FieldDefs().Add({"Horse", ftInteger});
    // The field starts at 2, so the combo starts with Clover, and a dialog that is cancelled has
    // to leave it there.
    results.AddRecord({2});
    results.Open();
    source.SetDataSet(&results);
    form.SetBounds(100, 100, 400, 200);
    combo.SetParent(&form);
    combo.SetBounds(10, 30, 220, 26);
    combo.SetDataSource(&source);
    combo.SetDataField("Horse");
    combo.SetLookupTable(&horses);
    combo.SetLookupField("Number");
    combo.Selected().SetText("Name\t30\tName\nNumber\t8\tNumber");
    combo.SetUseTFields(false);
    combo.SetStyle(csDropDownList);
    combo.SetAutoDropDown(true);
    combo.OnCloseUp = [this](TObject*, TDataSet*, TDataSet*, bool ok) { closed.push_back(ok); };
    form.Show();
    combo.SetFocus();
  }
  // Call this before the step that opens the dialog, because that step returns only once the
  // dialog has closed. The cast throws if some other form comes up.
  static void Answer(const std::function<void(TwwLookupDlg&)>& answer) {
    AnswerModal([answer](TCustomForm& dialog) { answer(dynamic_cast<TwwLookupDlg&>(dialog)); });
  }
  int Horse() { return static_cast<int>(results.FieldByName("Horse").AsInteger()); }
};

TEST_F(DialogCombo, TypingGoesOnInTheDialog) {
  Answer([&](TwwLookupDlg& dialog) {
    EXPECT_EQ(dialog.SearchEdit->Text(), "s");
    EXPECT_EQ(horses.FieldByName("Name").AsString(), "Star");
    TypeText("tarl");
    // The clock has not moved since "tarl" was typed, so Return itself has to search for "starl";
    // otherwise Star would be taken instead of Starlight.
    TypeKey(VK_RETURN);  // before the search was due
  });
  TypeText("s");
  EXPECT_EQ(combo.Text(), "Starlight");
  EXPECT_EQ(Horse(), 1);
  results.Post();

  // The search for "b" may move the table to biscuit, but Escape must leave both the text and the
  // field with Starlight.
  Answer([](TwwLookupDlg&) { TypeKey(VK_ESCAPE); });
  TypeText("b");
  EXPECT_EQ(combo.Text(), "Starlight");
  EXPECT_EQ(Horse(), 1);
  EXPECT_THAT(closed, ElementsAre(true, false));
}

TEST_F(DialogCombo, ArrowsGoThroughTheListWhileOneTypes) {
  Answer([&](TwwLookupDlg& dialog) {
    TypeText("l");
    // "cl" matches Clover, and Down goes one record on from there, to Star. Moving through the
    // list leaves the search text as typed.
    TypeKey(VK_DOWN);  // before the search was due
    EXPECT_EQ(horses.FieldByName("Name").AsString(), "Star");
    TypeKey(VK_NEXT);
    EXPECT_EQ(horses.FieldByName("Name").AsString(), "Stz\xFC");
    EXPECT_EQ(dialog.SearchEdit->Text(), "cl");
    TypeKey(VK_ESCAPE);
  });
  TypeText("c");
}

TEST_F(DialogCombo, WhatDoesNotShowLeavesItsRoomToTheList) {
  for (const TwwDBLookupDlgOptions options :
       {TwwDBLookupDlgOptions{}, {opShowOKCancel}, {opShowSearchBy, opShowStatusBar}, {opShowOKCancel, opShowSearchBy}})
    for (const int most : {0, 400}) {
      combo.SetOptions(options);
      combo.SetMaxWidth(most);
      combo.SetMaxHeight(most);
      Answer([&](TwwLookupDlg& dialog) {
        // The hidden controls are measured too: the OK button and the second user button keep to
        // the corner margins under each set of options, while the grid and the search box widen
        // into the room that is free.
        const TRect grid = dialog.Grid->BoundsRect(), search = dialog.SearchEdit->BoundsRect();
        const bool buttons = options.Has(opShowOKCancel), orders = options.Has(opShowSearchBy);
        const int right = dialog.ClientWidth() - 16, bottom = dialog.ClientHeight() - 16;
        EXPECT_EQ(dialog.OKBtn->BoundsRect().Right, right);
        EXPECT_EQ(dialog.UserButton2->BoundsRect().Bottom, bottom);
        EXPECT_EQ(grid.Right, buttons ? dialog.OKBtn->Left() - 12 : right);
        EXPECT_EQ(grid.Bottom, options.Has(opShowStatusBar) ? dialog.StatusLabel->Top() - 4 : bottom);
        EXPECT_EQ(search.Right, orders ? dialog.SearchByCombo->Left() - 8 : grid.Right);
        EXPECT_EQ(dialog.SearchByCombo->BoundsRect().Right, grid.Right);
        TypeKey(VK_ESCAPE);
      });
      combo.DropDown();
    }
}

TEST_F(DialogCombo, TheTextThatOpenedItIsSearchedForOnce) {
  Answer([&](TwwLookupDlg& dialog) {
    // The search for "s" stands on Star, so the row above is Clover, and Up then reaches biscuit.
    // Searching for "s" again on OK would lose that choice.
    const TRect above = dialog.Grid->CellRect(1, dialog.Grid->Row() - 1);
    Click(*dialog.Grid, above.Left + 5, above.Top + 5);
    TypeKey(VK_UP);
    Click(*dialog.OKBtn);
  });
  TypeText("s");
  EXPECT_EQ(combo.Text(), "biscuit") << "not Star once more";

  // A narrowing search filters the table: "x" leaves no record, and once the text is deleted and
  // the delay has passed, all five are back.
  horses.SetNarrowSearch(true);
  Answer([&](TwwLookupDlg&) {
    EXPECT_EQ(horses.RecordCount(), 0);
    TypeKey(VK_BACK);
    clock.Advance(300);
    EXPECT_EQ(horses.RecordCount(), 5);
    TypeKey(VK_ESCAPE);
  });
  TypeText("x");
}

TEST_F(DialogCombo, AFailureEndsItLikeCancel) {
  horses.SetNarrowSearch(true);
  // Return accepts Star, but the handler throws before the choice is stored. The combo must keep
  // Clover, and the narrowing must be undone, so that the table shows five records again.
  combo.OnCloseDialog = [](TwwLookupDlg*) { throw Exception("No"); };
  Answer([](TwwLookupDlg&) { TypeKey(VK_RETURN); });
  TypeText("s");
  EXPECT_THAT(TakeErrors(), ElementsAre("No"));
  EXPECT_EQ(combo.Text(), "Clover");
  EXPECT_EQ(horses.RecordCount(), 5);
}

TEST_F(DialogCombo, OpensAtTheRecordOfTheField) {
  // Moves the table away from Clover, so that finding record 2 in the dialog proves that it was
  // looked up from the field.
  horses.Last();
  Answer([&](TwwLookupDlg& dialog) {
    EXPECT_EQ(Number(horses), 2);
    Click(*dialog.OKBtn);
  });
  // The combo is 220 wide, so x = 210 hits its button at the right edge.
  Click(combo, 210, 13);
  EXPECT_EQ(results.State(), dsBrowse) << "nothing has changed";
  // OnCloseUp reports OK even though the same record was chosen and the result was not put into
  // edit mode.
  EXPECT_THAT(closed, ElementsAre(true));

  Answer([&](TwwLookupDlg&) {
    TypeKey(VK_DOWN);
    TypeKey(VK_RETURN);
  });
  // With no options there is no OK button to click, yet Return must still accept.
  combo.SetOptions({});
  TypeKey(VK_F4);
  EXPECT_EQ(combo.Text(), "Star") << "the next by name, also without buttons";
  EXPECT_EQ(Horse(), 4);
}

TEST_F(DialogCombo, OptionsAndEvents) {
  std::string heard;
  combo.SetOptions({opShowOKCancel, opShowSearchBy, opShowStatusBar});
  combo.SetUserButton1Caption("&New");
  combo.OnInitDialog = [&](TwwLookupDlg*) { heard += "init "; };
  combo.OnSortChange = [&](TObject*) { heard += "sort "; };
  combo.OnCloseDialog = [&](TwwLookupDlg*) { heard += "close"; };
  combo.OnUserButton1Click = [](TObject*, TDataSet* table) { Append(*table, 77, "Zed"); };
  Answer([&](TwwLookupDlg& dialog) {
    // Clover is second of five by name. The second user button stays hidden as its caption is
    // empty.
    EXPECT_EQ(dialog.StatusLabel->Caption(), "Rec # 2 of 5");
    EXPECT_FALSE(dialog.UserButton2->Visible());
    EXPECT_EQ(dialog.SearchByCombo->Text(), "Name");
    dialog.SearchByCombo->SetFocus();
    TypeKey(VK_F4);
    // Picks "Number" in the list of orders; Return applies it, which changes the table's index and
    // calls OnSortChange.
    TypeText("nu");
    TypeKey(VK_RETURN);
    EXPECT_THAT(horses.IndexFields(), ElementsAre("Number"));
    dialog.SearchEdit->SetFocus();
    // The search now goes by number, so "5" finds record 5 once its delay has passed.
    TypeText("5");
    clock.Advance(1000);
    EXPECT_EQ(Number(horses), 5);
    // The handler appends Zed and leaves the table on that record, so OK takes 77 rather than the
    // 5 found before.
    Click(*dialog.UserButton1);
    Click(*dialog.OKBtn);
  });
  combo.DropDown();
  EXPECT_EQ(heard, "init sort close");
  EXPECT_EQ(combo.Text(), "Zed");
  EXPECT_EQ(Horse(), 77);
}

TEST_F(DialogCombo, Refusals) {
  combo.SetReadOnly(true);
  // No Answer is set up here, since a read-only combo must return before it opens a dialog or
  // shows a message.
  TypeKey(VK_F4);
  combo.SetReadOnly(false);
  horses.Close();
  EXPECT_THAT(MessageOf([&] { TypeKey(VK_F4); }), HasSubstr("No lookup table specified!"));
  // Neither refusal may start an edit or call OnCloseUp.
  EXPECT_EQ(results.State(), dsBrowse);
  EXPECT_TRUE(closed.empty());
}

TEST_F(DialogCombo, HandlersMayEndAnything) {
  combo.SetUserButton1Caption("End");
  const auto run = [&](const std::function<void()>& handler) {
    combo.OnUserButton1Click = [handler](TObject*, TDataSet*) { handler(); };
    Answer([](TwwLookupDlg& dialog) {
      TypeKey(VK_DOWN);
      Click(*dialog.UserButton1);
      // Asks for OK after the handler has closed the table or freed the combo. Down had moved from
      // Clover to Star, yet the field must stay at 2 instead of becoming 4.
      dialog.SetModalResult(mrOk);
    });
    combo.DropDown();
    EXPECT_EQ(Horse(), 2);
  };
  run([&] { horses.Close(); });
  // The second run needs an open table, or DropDown would stop at its message before the dialog.
  horses.Open();
  run([&] { combo.Free(); });
}

TEST_F(DialogCombo, ComesFromADescription) {
  const TOwned<TForm> first(new TForm(nullptr)), again(new TForm(nullptr));
  ReadDescription(*first, "TForm Main\n  TwwDBLookupComboDlg Horse Caption=Horses Options=[opShowStatusBar]\n");
  // Goes through text twice, so that what is checked below was both read and written properly.
  ReadDescription(*again, WriteDescription(*first));
  const auto& read = dynamic_cast<TwwDBLookupComboDlg&>(*again->FindComponent("Horse"));
  EXPECT_EQ(read.Caption(), "Horses");
  EXPECT_EQ(read.Text(), "");
  // The set that was read replaces the default one, so neither opShowOKCancel nor opShowSearchBy
  // is left in it.
  EXPECT_EQ(read.Options(), TwwDBLookupDlgOptions{opShowStatusBar});
  EXPECT_EQ(FindProperty(read, "DropDownCount"), nullptr);
}

}  // namespace
