/*
 * Drives real edits on a form by simulated keys, mouse and clipboard, and compares what an edit
 * shows with what its record holds. A test typically adds its edits, shows the form, types, and
 * then clicks the fixture's button, because losing the focus is what makes an edit write its text.
 * Refusals of a typed text are read from the shown hint, errors raised while events are handled
 * from TakeErrors, and Post shows what reaches the table when no focus has moved. The tests on
 * InLocale repeat this under several locales through a global that has to be put back afterwards.
 */
#include "controls/edit/db_edit.h"

#include <gmock/gmock.h>

#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/hint.h"
#include "platform/ui/menu.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/buttons.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// A form with an edit for each field of one record, and a button to leave them for.
struct DbEdit : testing::Test {
  // Owns the form, which in turn owns the table, the source, the button and the edits. It must
  // stay the first member, since the initializers below use it.
  TOwned<TForm> form{new TForm(nullptr)};
  TMemoryDataSet& table = *new TMemoryDataSet(form.get());
  TDataSource& source = *new TDataSource(form.get());
  TButton& button = *new TButton(form.get());
  // Add raises this by 30 before it places an edit. The first one is therefore at 30, below the
  // button's bottom at 25, and edits of height 26 never overlap, so that clicks hit the control
  // they are meant for.
  int top = 0;

  DbEdit() {
    form->SetBounds(0, 0, 300, 500);
    button.SetParent(form.get());
    button.SetBounds(200, 0, 60, 25);
    source.SetDataSet(&table);
  }

  void SetUp() override {
    // Empties the collected errors, so that a test finds only its own.
    TakeErrors();
    for (const TFieldDef& def : std::initializer_list<TFieldDef>{{"Name", ftString, 10},
                                                                 {"Money", ftCurrency},
                                                                 {"Place", ftSmallint},
                                                                 {"Weight", ftFloat},
                                                                 {"Day", ftDate},
                                                                 {"Hour", ftTime},
                                                                 {"Moment", ftDateTime},
                                                                 {"Story", ftMemo},
                                                                 {"Chip", ftLargeint}})
      table.FieldDefs().Add(def);
    // The values follow the order of the definitions above: Name, Money, Place, Weight, Day. Hour,
    // Moment, Story and Chip get none. The second record has only a name, and tests move to it
    // when they need a Money or Place without a value.
    table.AddRecord({"Star", 12.5, 3, 1.5, TVariant::OfDate(EncodeDate(2004, 2, 29))});
    table.AddRecord({"Moon"});
    table.Open();
  }

  // An empty name leaves the edit without source and field, which is how the tests get an unbound
  // edit.
  TwwDBEdit& Add(const std::string& field) {
    auto* edit = new TwwDBEdit(form.get());
    edit->SetParent(form.get());
    edit->SetBounds(0, top += 30, 150, 26);
    edit->Frame().SetEnabled(true);
    if (!field.empty()) {
      edit->SetDataSource(&source);
      edit->SetDataField(field);
    }
    return *edit;
  }

  // Focus, everything replaced, and out again.
  void Enter(TwwDBEdit& edit, const std::string& text) {
    edit.SetFocus();
    edit.SelectAll();
    TypeText(text);
    // Moves the focus away, which writes the text. If the dataset refuses it, the edit has the
    // focus again when this returns.
    Click(button);
  }
};

TEST_F(DbEdit, ShowsAndWritesTheField) {
  TwwDBEdit& edit = Add("Money");
  form->Show();
  // Without the focus the edit shows the formatted amount; the same field reads "12.50" as soon as
  // the edit is entered.
  Click(button);
  EXPECT_EQ(edit.Text(), "$12.50");
  edit.SetFocus();
  EXPECT_EQ(edit.Text(), "12.50");
  Click(button);
  EXPECT_EQ(table.State(), dsBrowse) << "looking at it changes nothing";

  edit.SetFocus();
  // Entering has marked the whole text, so "7" replaces "12.50" and is not added to it.
  TypeText("7");
  EXPECT_EQ(table.State(), dsEdit);
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 12.5) << "written when the edit is left or the record posted";
  // The edit still has the focus here: Post itself must fetch the text that is not written yet.
  table.Post();
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 7);
  Click(button);
  EXPECT_EQ(edit.Text(), "$7.00");
  table.Next();
  EXPECT_EQ(edit.Text(), "");
  Enter(edit, "0.25");
  edit.SetFocus();
  // Erases the marked "0.25". An empty text has to become null in the field, not zero.
  TypeKey(VK_DELETE);
  Click(button);
  EXPECT_TRUE(table.FieldByName("Money").IsNull());
  // The source goes before the edit does. The edit must let go of it and show nothing, not keep
  // the last value.
  source.Free();
  EXPECT_EQ(edit.Text(), "");
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, WhatIsBeingTypedIsInItsRecordWhenTheProgramEnds) {
  TwwDBEdit& name = Add("Name");
  form->Show();
  name.SetFocus();
  TypeText("Clover");
  // Turns what the handler sees into a number: 7 if "Clover" was already in the field when OnExit
  // ran, else 8.
  name.OnExit = [&](TObject*) {
    table.FieldByName("Place").SetAsInteger(table.FieldByName("Name").AsString() == "Clover" ? 7 : 8);
  };
  const TOwned<TForm> main(new TForm(nullptr));
  Application().SetMainForm(main.get());
  // The exit code carries Place out of the process, so 7 needs the whole order: the name written,
  // then OnExit, then OnClose with its Post. _Exit ends at once, without running destructors.
  main->OnClose = [&](TObject*, TCloseAction&) { table.Post(), std::_Exit(table.FieldByName("Place").AsInteger()); };
  main->Show();
  // Google Test runs the statement in a child process, so the test program itself goes on.
  EXPECT_EXIT(main->Close(), testing::ExitedWithCode(7), "") << "OnClose may save and close the table";
}

TEST_F(DbEdit, TypingReplacesWhatAHandlerHasJustWritten) {
  TwwDBEdit &name = Add("Name"), &place = Add("Place");
  form->Show();
  // Runs in the middle of the first key press, when typing puts the dataset into edit state. The
  // values it writes make the edit show the field again, and the typed text must still win over
  // them.
  table.AfterEdit = [&](TDataSet*) { table.SetFieldValues("Name;Place", {"Changed", 99}); };
  Enter(name, "Sun");
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Sun");
  // Back to browse state. Otherwise the next typing would begin no new edit and the handler would
  // not run for Place.
  table.Cancel();
  Enter(place, "15");
  EXPECT_EQ(table.FieldByName("Place").AsInteger(), 15);
}

TEST_F(DbEdit, TextsThatTheProgramSetsAreWrittenToo) {
  TwwDBEdit& edit = Add("Name");
  form->Show();
  table.Edit();
  // No key is pressed, so the edit must count a text set by the program as modified, or Post would
  // pass it by.
  edit.SetText("Comet");
  table.Post();
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Comet");
}

struct InLocale : DbEdit, testing::WithParamInterface<const char*> {
  // Runs before SetUp, so the table is already filled and opened under the chosen locale.
  InLocale() { Locale() = LocaleOf(GetParam()); }
  // Locale() is global. The other tests expect texts such as "$12.50" and "11/3/2021" and would
  // fail if a foreign locale stayed behind.
  ~InLocale() override { Locale() = TLocale(); }
};
// The last argument names each run after its locale, so a failure reads as MoneyWithItsMask/de_DE
// and not as a bare index.
INSTANTIATE_TEST_SUITE_P(Locales, InLocale,
                         testing::Values("en_US", "en_GB", "de_DE", "fr_FR", "pl_PL", "sv_SE", "de_CH", "nl_NL",
                                         "da_DK"),
                         [](const auto& one) { return std::string(one.param); });

TEST_F(DbEdit, DeleteErasesAndIsNoShortCutThoughNothingIsBeingEditedYet) {
  auto* menu = new TMainMenu(form.get());
  form->SetMenu(menu);
  // Were the key to reach the menu first, a whole record would go. The count of 2 below shows that
  // the edit with the focus took it, although the dataset was only being browsed.
  menu->Items().Add("Delete", [this](TObject*) { table.Delete(); })->SetShortCut(TextToShortCut("Del"));
  TwwDBEdit& name = Add("Name");
  form->Show();
  name.SetFocus();
  TypeKey(VK_DELETE);
  EXPECT_EQ(table.RecordCount(), 2);
  EXPECT_EQ(name.Text(), "");
}

TEST_P(InLocale, MoneyWithItsMask) {
  TwwDBEdit& edit = Add("Money");
  // Digits, then optionally a separator with up to two more. The mask is written with a point
  // under each locale, but the text is typed and shown with the locale's own separator.
  edit.Picture().SetPictureMask("*#[.[#][#]]");
  form->Show();
  const char separator = Locale().DecimalSeparator;
  edit.SetFocus();
  EXPECT_EQ(edit.Text(), std::string("12") + separator + "50");
  // The "x" is refused alone; the digits before it stay.
  TypeText("1234x");
  EXPECT_EQ(edit.Text(), "1234");
  EXPECT_EQ(ShownHint(), "Only a number fits here.");
  TypeKey(VK_END);
  TypeText(std::string(1, separator) + "56");
  Click(button);
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 1234.56);
  EXPECT_EQ(edit.Text(), FormatMoney(table.FieldByName("Money").AsCurrency()));
  // Entering and leaving without typing must not write the displayed form back, so the value after
  // Post is still 1234.56.
  edit.SetFocus();
  Click(button);
  table.Post();
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 1234.56);

  edit.SetFocus();
  // The pasted text has whatever currency sign and grouping the locale adds, which the mask has no
  // place for. It must be read as the number all the same.
  SetClipboardText(FormatMoney(1234.5));
  TypeKey('V', {ssCtrl});
  Click(button);
  EXPECT_EQ(table.FieldByName("Money").AsFloat(), 1234.5) << "as it is shown elsewhere";

  edit.SetFocus();
  TypeText("12k");
  EXPECT_EQ(ShownHint(), "Only a number fits here.");
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_P(InLocale, DatesAndTimes) {
  TwwDBEdit &day = Add("Day"), &hour = Add("Hour"), &moment = Add("Moment");
  form->Show();
  const TDateTime date = EncodeDate(2021, 11, 3), time = EncodeTime(16, 5, 0);
  // The texts come from the locale's own formatting, so whatever order and separators it uses, the
  // edit must read back what the program writes.
  Enter(day, DateToStr(date));
  Enter(hour, TimeToStr(time));
  Enter(moment, DateTimeToStr(date + time));
  EXPECT_EQ(table.FieldByName("Day").AsDateTime(), date);
  // Times are fractions of a day: the tolerance of 1e-6 is about 0.09 seconds, enough for rounding
  // but less than a second.
  EXPECT_NEAR(table.FieldByName("Hour").AsDateTime(), time, 1e-6);
  EXPECT_NEAR(table.FieldByName("Moment").AsDateTime(), date + time, 1e-6);
  EXPECT_EQ(day.Text(), DateToStr(date));
  // A date alone is enough for a field of date and time; the time is then midnight, the fraction
  // 0.
  Enter(moment, DateToStr(date));
  EXPECT_EQ(table.FieldByName("Moment").AsDateTime(), date);
  EXPECT_THAT(TakeErrors(), IsEmpty());

  Enter(day, "99");
  EXPECT_EQ(ShownHint(), "That is no date.");
  EXPECT_EQ(day.Text(), "99") << "what was typed is still there";
  // The refusal let the focus go, so the edit has to be entered again before Escape can bring back
  // the field's date.
  day.SetFocus();
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(day.Text(), DateToStr(date));
}

// Pressing the blank fills in this moment part by part; what results can be read again.
TEST_P(InLocale, BlanksCompleteDates) {
  // Stops the clock, since the blanks fill in the current time one part after the other and a
  // second passing between them would change the result.
  TFixedClock clock(EncodeDate(2021, 11, 3) + EncodeTime(16, 5, 9));
  TwwDBEdit &day = Add("Day"), &moment = Add("Moment");
  form->Show();
  day.SetFocus();
  // More blanks than a date has parts. The first replaces the marked text, and those that come
  // after the date is complete must do no harm.
  TypeText("     ");
  Click(button);
  EXPECT_EQ(table.FieldByName("Day").AsDateTime(), EncodeDate(2021, 11, 3));
  moment.SetFocus();
  for (int i = 0; i < 12; ++i) TypeText(" ");
  Click(button);
  EXPECT_NEAR(table.FieldByName("Moment").AsDateTime(), EncodeDate(2021, 11, 3) + EncodeTime(16, 5, 9), 1e-6);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, BlanksCompletePartByPart) {
  TFixedClock clock(EncodeDate(2021, 11, 3) + EncodeTime(16, 5, 9));
  TwwDBEdit& edit = Add("");
  edit.SetUnboundDataType(wwEdtDateTime);
  form->Show();
  edit.SetFocus();
  // One blank adds one part, the separators included. Eight complete the moment; the ninth entry
  // repeats the eighth because a complete text stays as it is.
  for (const char* expected : {"11/", "11/3/", "11/3/2021", "11/3/2021 ", "11/3/2021 4:", "11/3/2021 4:05:",
                               "11/3/2021 4:05:09", "11/3/2021 4:05:09 PM", "11/3/2021 4:05:09 PM"}) {
    TypeText(" ");
    EXPECT_EQ(edit.Text(), expected);
  }
  // A part typed by hand is kept and only completed: "12" gets its separator, not the clock's
  // month 11.
  edit.SetText("12");
  TypeKey(VK_END);
  TypeText(" ");
  EXPECT_EQ(edit.Text(), "12/");
  edit.SetText("11/3/2021 5");  // an hour alone is no time
  TypeKey(VK_END);
  // The first blank turns the hour into "5:", the second adds the clock's minutes as "05:". The
  // hour stays the typed 5 though the clock says 4 PM.
  TypeText("  ");
  EXPECT_EQ(edit.Text(), "11/3/2021 5:05:");

  TwwDBEdit& name = Add("Name");  // a field of texts
  // The field is one of texts and says nothing of dates, so the edit's own data type decides here
  // in spite of its name.
  name.SetUnboundDataType(wwEdtDate);
  name.SetFocus();
  name.SelectAll();
  TypeText(" ");
  EXPECT_EQ(name.Text(), "11/");
}

TEST_F(DbEdit, TimesTypedByHand) {
  TwwDBEdit& edit = Add("Moment");
  form->Show();
  // Both the form with "pm" and the one with 24 hours mean 17:06, whichever of them the locale
  // would write.
  for (const char* typed : {"3/4/2021 5:06:00 pm", "3/4/2021 17:06"}) {
    Enter(edit, typed);
    EXPECT_NEAR(table.FieldByName("Moment").AsDateTime(), EncodeDate(2021, 3, 4) + EncodeTime(17, 6, 0), 1e-6) << typed;
  }
  TwwDBEdit& time = Add("");
  time.SetUnboundDataType(wwEdtTime);
  // Without a field the text stays as typed. "12:00 AM" is the time 0 and must not be taken for an
  // empty edit.
  for (const char* typed : {"2:45 PM", "12:00 AM"}) {
    Enter(time, typed);
    EXPECT_EQ(time.Text(), typed);
  }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, RefusesWhatTheFieldCannotHold) {
  struct TCase {
    const char *Field, *Typed, *Left, *Reason;
  };
  // "Moonlight " with its blank has exactly the 10 characters of the field, so "Bay" is refused
  // letter by letter. In "1x5" only the "x" goes, which leaves "15".
  for (const TCase& one : std::initializer_list<TCase>{{"Name", "Moonlight Bay", "Moonlight ", "10 characters"},
                                                       {"Weight", "1x5", "15", "Only a number"}}) {
    TwwDBEdit& edit = Add(one.Field);
    form->Show();
    edit.SetFocus();
    edit.SelectAll();
    std::string reasons;
    // Keys are sent one at a time and the hint is gathered after each, because the refused "x" is
    // followed by an accepted "5".
    for (const char c : std::string(one.Typed)) {
      TypeText(std::string(1, c));
      reasons += ShownHint();
    }
    EXPECT_EQ(edit.Text(), one.Left);
    EXPECT_THAT(reasons, HasSubstr(one.Reason));

    // Pasted, it is all or nothing.
    edit.SelectAll();
    SetClipboardText(one.Typed);
    TypeKey('V', Ctrl);
    // The whole text was marked when the paste was refused. It must still be there: nothing may be
    // erased before the pasted text is accepted.
    EXPECT_EQ(edit.Text(), one.Left);
    EXPECT_THAT(ShownHint(), HasSubstr(one.Reason));
  }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, WhatTheFieldCannotHoldStaysAsItWasTyped) {
  struct TCase {
    const char *Field, *Format, *Typed, *Reason;
  };
  // Each character may be typed, but the whole is no value for its field, so the check comes on
  // leaving. The two long numbers have 16 significant digits, while a double is sure to keep only
  // 15. "12.34567" fails by its fifth decimal; "12.3456" has few enough digits but more decimals
  // than the mask allows.
  for (const TCase& one : std::initializer_list<TCase>{{"Place", "", "1.5", "Only a whole number fits here."},
                                                       {"Chip", "", "12.5", "Only a whole number fits here."},
                                                       {"Place", "0", "5-3", "Only a number fits here."},
                                                       {"Weight", "0.00", "12,50", "Only a number fits here."},
                                                       {"Weight", "", "+", "Only a number fits here."},
                                                       {"Money", "", "12.345", "Invalid input value."},
                                                       {"Money", "", "12.3456", "Invalid input value."},
                                                       {"Money", "", "12.34567", "more digits than can be kept"},
                                                       {"Money", "", "1234567890123.456", "more digits than can"},
                                                       {"Weight", "", "0.1234567890123456", "more digits than can"},
                                                       {"Weight", "", "12 50", "Only a number fits here."},
                                                       {"Moment", "", "2/30/2004", "That is no date."},
                                                       {"Day", "", "5/18/202", "That is no date."}}) {
    TwwDBEdit& edit = Add(one.Field);
    edit.SetDisplayFormat(one.Format);
    if (one.Reason == std::string("Invalid input value.")) edit.Picture().SetPictureMask("*#[.[#][#]]");
    edit.SetUsePictureMask(one.Typed != std::string("12.3456"));  // that is for the typing only
    form->Show();
    const std::string before = edit.Field()->AsString();
    Enter(edit, one.Typed);
    // A text that is no value does not hold the focus, unlike a number that the dataset itself
    // refuses.
    EXPECT_TRUE(button.Focused());
    EXPECT_THAT(ShownHint(), HasSubstr(one.Reason)) << one.Typed;
    // Post must raise: if it went through, the record would be saved without what the user still
    // sees in the edit.
    EXPECT_ANY_THROW(table.Post()) << one.Typed;
    // Asked twice, since the answer must be the same when the edit already has the focus.
    for (int ok = 0; ok < 2; ++ok) {
      EXPECT_FALSE(TextsFit(*form));
      EXPECT_TRUE(edit.Focused());
      EXPECT_EQ(edit.Text(), one.Typed);
    }
    EXPECT_EQ(edit.Field()->AsString(), before);
    // Ends the case cleanly. The edits of earlier rounds stay on the form and on the same table,
    // so a refused text left in one of them would also stop the later rounds.
    TypeKey(VK_ESCAPE);
    EXPECT_TRUE(TextsFit(*form));
    Click(button);
    table.Post();
    EXPECT_EQ(edit.Field()->AsString(), before);
  }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, ALongWholeNumberKeepsAllItsDigits) {
  TwwDBEdit& chip = Add("Chip");
  form->Show();
  for (const char* mask : {"", "*#"}) {
    chip.Picture().SetPictureMask(mask);
    // This is 2^53 + 1. Read by way of a double it would become 9007199254740992, so the text has
    // to reach the field as a whole number.
    Enter(chip, "9007199254740993");  // no double has it
    EXPECT_EQ(chip.Field()->AsString(), "9007199254740993") << mask;
    // Empties the field, so that the second round cannot pass on the value that the first one
    // wrote.
    chip.Field()->Clear();
  }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, AmountsMayBeWrittenAsTheyAreShown) {
  TwwDBEdit& money = Add("Money");
  money.Picture().SetPictureMask("*#[.[#][#]]");
  // The length limit does not hold for numbers: "1,250.50" has eight characters and must not be
  // cut down to another amount.
  money.SetMaxLength(3);
  form->Show();
  for (const auto& [typed, value] : {std::pair("$15", 15.0), {"1,250.50", 1250.5}, {"12.5x0", 12.5}}) {
    Enter(money, typed);
    EXPECT_EQ(money.Field()->AsFloat(), value) << typed;
  }
  // This click brings the focus and so marks the whole number, which "2" then replaces.
  Click(money, 8, 8);
  TypeText("2");
  EXPECT_EQ(money.Text(), "2") << "the click has marked the number";
  // The edit has the focus already, so this click only sets the caret, here behind the "2".
  Click(money, 140, 8);
  TypeText("1");
  EXPECT_EQ(money.Text(), "21");
}

TEST_F(DbEdit, CellsSideBySideAreNoThousands) {
  TwwDBEdit &money = Add("Money"), &name = Add("Name");
  form->Show();
  // A tab or line break must not be dropped as if it grouped digits, or two cells would become
  // 12500. The tab makes the paste fail and "12.50" stays; of two lines only the first is taken.
  for (const auto& [copied, left] : {std::pair("12\t500", "12.50"), {"12\r\n500", "12"}}) {
    SetClipboardText(copied);
    money.SetFocus();
    money.SelectAll();
    TypeKey('V', Ctrl);
    EXPECT_EQ(money.Text(), left) << copied;
  }
  SetClipboardText("St\tar");
  name.SetFocus();
  name.SelectAll();
  TypeKey('V', Ctrl);
  // In a field of texts the tab becomes a blank, and nothing is refused.
  EXPECT_EQ(name.Text(), "St ar");
}

TEST_F(DbEdit, DraggingOverAPartOfANumberMarksThatPart) {
  TwwDBEdit& money = Add("Money");
  form->Show();
  // Gives the horizontal position of a caret place by setting the caret there and asking the edit
  // for its rectangle.
  const auto place_of = [&](int caret) {
    money.SetSelection(caret, caret);
    TTextState state;
    money.TextState(state);
    return state.CaretRect.Left;
  };
  money.SetFocus();
  // Measured with the focus, when the text is "12.50" without its currency sign: place 2 is before
  // the point, place 5 at the end, so ".50" lies between them.
  const int point = place_of(2), end = place_of(5);
  for (const auto& [from, to] : {std::pair(point, end), {end, point}}) {
    // Takes the focus away, so that the press brings it back. A plain click would then mark
    // everything; a drag must mark only its own part, in either direction.
    Click(button);
    MoveMouse(money, from, 10);
    PressMouse();
    MoveMouse(money, to, 10);
    ReleaseMouse();
    EXPECT_EQ(money.SelText(), ".50");
  }
}

TEST_F(DbEdit, EscapeTakesBackAnyNumber) {
  TwwDBEdit &place = Add("Place"), &money = Add("Money");
  form->Show();
  // With "0" the second record is used, where both fields are null and 0 is what null counts as.
  // With "00" the first one gives "003" and "0012.50", equal in value to 3 and 12.50. Escape must
  // therefore compare texts, not numbers, to see that there is something to take back.
  for (const char* typed : {"0", "00"}) {  // worth as much as the field
    typed == std::string("0") ? table.Next() : table.First();
    for (TwwDBEdit* edit : {&place, &money}) {
      edit->SetFocus();
      const std::string before = edit->Text();
      edit->SelectAll();
      TypeText(typed + before);
      TypeKey(VK_ESCAPE);
      EXPECT_EQ(edit->Text(), before);
    }
  }
}

TEST_F(DbEdit, AForeignSignStopsOnlyItself) {
  TwwDBEdit& name = Add("Name");
  form->Show();
  name.SetFocus();
  TypeText("1");
  // Arrives as composed text, as from an input method, and not as a key press. It is refused
  // alone, and typing goes on behind the "1".
  Compose(u"\u2665");
  EXPECT_THAT(ShownHint(), HasSubstr("Western"));
  TypeText("2");
  EXPECT_EQ(name.Text(), "12");
}

TEST_F(DbEdit, APictureMaskTakesThePlaceOfTheFieldsEditMask) {
  // L asks for a letter, and the 0 in the second part keeps the hyphen out of the stored value:
  // the field holds "Star" while the edit shows "St-ar".
  table.FieldByName("Name").SetEditMask("LL-LL;0;_");
  TwwDBEdit& edit = Add("Name");
  form->Show();
  EXPECT_EQ(edit.EditText(), "St-ar");
  edit.Picture().SetPictureMask("*&");
  EXPECT_EQ(edit.EditMask(), "");
  EXPECT_EQ(edit.EditText(), "Star");
  // Switching the picture mask off brings the field's edit mask back. None of these switches may
  // put the dataset into edit state.
  edit.SetUsePictureMask(false);
  EXPECT_EQ(edit.EditText(), "St-ar");
  EXPECT_EQ(table.State(), dsBrowse);
}

TEST_F(DbEdit, ATextThatTheProgramSetsIsAChangeButNothingToTakeBack) {
  TwwDBEdit& edit = Add("");
  int cancelled = 0;
  button.SetCancel(true);
  button.OnClick = [&](TObject*) { ++cancelled; };
  form->Show();
  edit.SetFocus();
  edit.SetText("Star");
  EXPECT_TRUE(edit.Modified());
  // The text is modified, but the user has typed nothing, so the edit leaves Escape to the cancel
  // button.
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(cancelled, 1);
  edit.SetFocus();
  TypeText("x");
  // Now there is typing to take back. The edit uses the key up and the button's count stays at 1.
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(edit.Text(), "Star");
  EXPECT_EQ(cancelled, 1);
}

TEST_F(DbEdit, DescriptionsMayNameAnInputMethod) {
  for (const std::string type : {"TwwDBEdit", "TwwDBComboBox", "TwwDBDateTimePicker", "TwwDBLookupCombo",
                                 "TwwDBSpinEdit", "TwwIncrementalSearch"}) {
    TOwned<TForm> described(new TForm(nullptr));
    // The controls are created by their class names from the description. Writing the form out
    // again shows that both properties were read and are stored.
    ReadDescription(*described,
                    "TForm Main 0 0 300 200\n  " + type + " One 0 0 99 26 ImeMode=imOpen ImeName=\"Kana\"\n");
    EXPECT_THAT(WriteDescription(*described), testing::AllOf(HasSubstr("imOpen"), HasSubstr("Kana"))) << type;
  }
}

TEST_F(DbEdit, KeepsTheFocusWithWhatTheDatasetRefuses) {
  TwwDBEdit& edit = Add("Place");
  form->Show();
  // A proper whole number, but above 32767, the most a small integer holds. It passes the check of
  // the text and fails in the dataset, which raises an error and gives no mere hint.
  Enter(edit, "99999");
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("99999")));
  EXPECT_TRUE(edit.Focused());
  EXPECT_EQ(edit.SelText(), "99999");
  EXPECT_THROW(table.Post(), std::exception);
  EXPECT_EQ(edit.Text(), "99999");
  // The refused text has to be taken back first, or the click would return the focus to the edit
  // again.
  TypeKey(VK_ESCAPE);
  Click(button);
  EXPECT_TRUE(button.Focused());
  EXPECT_EQ(edit.Field()->AsInteger(), 3);
}

TEST_F(DbEdit, ACancelButtonCanBeClickedOverARefusedText) {
  TwwDBEdit& money = Add("Money");
  int clicks = 0;
  button.OnClick = [&](TObject*) { ++clicks; };
  form->Show();
  for (const bool cancels : {false, true}) {
    button.SetCancel(cancels);
    clicks = 0;
    Enter(money, "99999999999999999999");
    // A refused text stops the click on an ordinary button, so the count is 0. A cancel button
    // must still work, as it is the way out, and the count is 1.
    EXPECT_EQ(clicks, cancels);
    money.SetFocus();
    TypeKey(VK_ESCAPE);
  }
  TakeErrors();
}

TEST_F(DbEdit, NumbersWithADisplayFormat) {
  TwwDBEdit &weight = Add("Weight"), &place = Add("Place");
  weight.SetDisplayFormat("#,##0.00");
  place.SetDisplayFormat("0");
  form->Show();
  // The display format rules only how a number is shown. An exponent may be typed though the
  // format has none, and below a minus sign.
  Enter(weight, "5E3");
  EXPECT_EQ(table.FieldByName("Weight").AsFloat(), 5000);
  Enter(place, "-12");
  EXPECT_EQ(table.FieldByName("Place").AsInteger(), -12);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, AMaskIsCheckedFromTheFirstBackspaceOn) {
  table.Edit();
  table.FieldByName("Name").SetAsString("555-1234");
  table.Post();
  int checks = 0;
  TwwDBEdit& edit = Add("Name");
  edit.Picture().SetPictureMask("###-####");
  // Counts failed checks only. "555-1234" fits the mask, so the one failure comes from the
  // Backspace that leaves "555-123".
  edit.OnCheckValue = [&](TObject*, bool passes) { checks += !passes; };
  form->Show();
  edit.SetFocus();
  TypeKey(VK_END);
  TypeKey(VK_BACK);
  EXPECT_EQ(edit.Text(), "555-123");
  EXPECT_EQ(checks, 1);
  // Completes the number again, so that leaving is not refused.
  TypeText("4");
  Click(button);
}

TEST_F(DbEdit, PictureMasks) {
  std::vector<bool> checks;
  TwwDBEdit& edit = Add("");
  edit.Picture().SetPictureMask("###-####");
  edit.OnCheckValue = [&](TObject*, bool passes) { checks.push_back(passes); };
  form->Show();
  edit.SetFocus();
  TypeText("555");
  // The mask adds its fixed hyphen by itself once three digits are there. A hyphen typed after
  // that is swallowed and not doubled.
  EXPECT_EQ(edit.Text(), "555-");
  TypeText("-");
  EXPECT_EQ(edit.Text(), "555-");
  EXPECT_EQ(ShownHint(), "") << "she has typed it all the same";
  TypeText("x");
  EXPECT_EQ(ShownHint(), "That character does not fit here.");
  // One check for each accepted digit; neither the swallowed hyphen nor the refused "x" changes
  // the text, and neither causes one.
  EXPECT_EQ(checks, (std::vector{false, false, false}));
  Click(button);
  EXPECT_TRUE(edit.Focused()) << "not complete";
  EXPECT_THAT(ShownHint(), HasSubstr("not complete"));
  // Goes to the end first, so that the digits complete "555-" and replace nothing.
  TypeKey(VK_END);
  TypeText("1234");
  EXPECT_TRUE(checks.back());
  TypeKey('Z', Ctrl);
  EXPECT_EQ(edit.Text(), "555-") << "what was typed in one go, as everywhere";
  TypeText("1234");
  Click(button);
  EXPECT_TRUE(button.Focused());

  edit.Picture().SetAllowInvalidExit(true);
  edit.SetFocus();
  TypeText("5");
  Click(button);
  EXPECT_TRUE(button.Focused());
  checks.clear();
  // An empty text passes, although the mask asks for seven digits, and the event is told so once.
  EXPECT_TRUE(edit.CheckPictureText(""));
  EXPECT_EQ(checks, std::vector{true});
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(DbEdit, AMaskWrittenIntoAField) {
  TwwDBEdit& edit = Add("Name");
  edit.Picture().SetPictureMask("&*?-##");
  form->Show();
  edit.SetFocus();
  TypeText("ab-1");
  Click(button);
  // With a field, an incomplete text raises an error; the unbound edit above only shows a hint. In
  // both cases the focus stays.
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("escape key")));
  EXPECT_TRUE(edit.Focused());
  // The & in the mask turns the first letter into a capital; the rest stays as typed.
  EXPECT_EQ(edit.Text(), "Ab-1");
  TypeKey(VK_END);
  TypeText("2");
  Click(button);
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Ab-12");
}

// A dataset that deals itself with what does not pass a mask.
struct TJudgingDataSet : TMemoryDataSet {
  CLASS_OF(TJudgingDataSet, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
  TwwInvalidValueEvent OnInvalidValue;
};
// The edit knows nothing of this class, so it can reach the event only by its published name.
PUBLISHED(TJudgingDataSet) { EVENT(OnInvalidValue); }

TEST_F(DbEdit, WhatIsNoValueIsNotWrittenThoughTheHandlerReturns) {
  auto& rides = *new TJudgingDataSet(form.get());
  rides.FieldDefs().Add({"Day", ftDate});
  rides.AddRecord({TVariant::OfDate(38046)});
  rides.Open();
  source.SetDataSet(&rides);
  TwwDBEdit& day = Add("Day");
  day.Picture().SetPictureMask("#[#]/#[#]/####");
  form->Show();
  int judged = 0;
  rides.OnInvalidValue = [&](TDataSet*, TField*) { ++judged; };
  // The year lacks a digit of the mask's four. The handler neither raises nor corrects anything,
  // and its returning must not count as consent: the record keeps its date, and Post does not ask
  // a second time.
  Enter(day, "5/18/202");
  rides.Post();
  EXPECT_EQ(judged, 1);
  EXPECT_EQ(rides.FieldByName("Day").AsDateTime(), 38046);
}

TEST_F(DbEdit, TheProgramSaysWhatAnAmountLacksForItsMask) {
  TwwDBEdit& money = Add("Money");
  money.Picture().SetPictureMask("*#[.[#][#]]");
  form->Show();
  Enter(money, "12.345");
  // The handler sits on an object that all edits share, so it is set only for a scope. The message
  // it fills in becomes the text of the exception that Post raises.
  const TMeanwhile words(GlobalIntl().OnValidationErrorUsingMask,
                         TwwPictureValidationError([](TObject*, TField* field, std::string& message, bool&) {
                           message = field->FieldName() + " has two decimals";
                         }));
  EXPECT_THAT([&] { table.Post(); }, testing::ThrowsMessage<EInvalidOperation>("Money has two decimals"));
  // Takes the refused amount back, so that no unwritten text is left when the fixture takes the
  // form down.
  money.Reset();
}

TEST_F(DbEdit, EditMasks) {
  TwwDBEdit& edit = Add("Name");
  // The 1 in the second part stores the fixed characters too: six typed digits become "987-654" in
  // the field.
  table.FieldByName("Name").SetEditMask("!000-000;1;_");
  form->Show();
  Enter(edit, "987654");
  EXPECT_EQ(table.FieldByName("Name").AsString(), "987-654");
  edit.SetFocus();
  edit.SelectAll();
  TypeKey(VK_DELETE);
  Click(button);
  EXPECT_TRUE(table.FieldByName("Name").IsNull()) << "nothing filled in";
  edit.SetFocus();
  // An edit mask has fixed places, so the caret has to be put on the first one before typing.
  TypeKey(VK_HOME);
  TypeText("12");
  Click(button);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("missing")));
  EXPECT_TRUE(edit.Focused());
  TypeKey(VK_HOME);
  TypeText("123456");
  Click(button);
  EXPECT_EQ(table.FieldByName("Name").AsString(), "123-456");
}

TEST_F(DbEdit, EscapeTakesBackBeforeItClosesTheDialog) {
  TwwDBEdit& edit = Add("");
  int cancelled = 0;
  button.SetCancel(true);
  button.OnClick = [&](TObject*) { ++cancelled; };
  form->Show();
  edit.SetFocus();
  // Set by the program, this becomes the text that Escape goes back to.
  edit.SetText("Anna");
  TypeKey(VK_END);
  TypeText("bel");
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(edit.Text(), "Anna");
  EXPECT_EQ(edit.SelText(), "Anna");
  EXPECT_EQ(cancelled, 0);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(cancelled, 1);

  // Leaving accepts "Eve". From then on that is the text to go back to, and no longer "Anna".
  TypeText("Eve");
  Click(button);
  edit.SetFocus();
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(edit.Text(), "Eve") << "what was left with another text stays";
}

TEST_F(DbEdit, Habits) {
  TwwDBEdit& edit = Add("Name");
  form->Show();
  edit.SetFocus();
  EXPECT_EQ(edit.SelText(), "Star");
  TypeKey('C', Ctrl);
  // Drops the mark, so that the paste adds to "Star" and does not replace it. The result has 8
  // characters, within the field's 10.
  TypeKey(VK_END);
  TypeKey('V', Ctrl);
  EXPECT_EQ(edit.Text(), "StarStar");
  TypeKey('Z', Ctrl);
  EXPECT_EQ(edit.Text(), "Star");
  TypeKey(VK_HOME);
  TypeKey(VK_DELETE);
  EXPECT_EQ(edit.Text(), "tar");
  // The second press at the same spot makes a double click, which marks the word for cutting.
  Click(edit, 8, 8), ClickMouse();
  TypeKey('X', Ctrl);
  EXPECT_EQ(edit.Text(), "");
  EXPECT_EQ(ClipboardText(), "tar");
  SetClipboardText("one\r\ntwo");
  TypeKey('V', Ctrl);
  // An edit of one line takes only the first line, and the clipboard itself stays untouched.
  EXPECT_EQ(edit.Text(), "one");
  EXPECT_EQ(ClipboardText(), "one\r\ntwo");
  TypeKey(VK_TAB);
  EXPECT_TRUE(button.Focused());
  EXPECT_EQ(table.FieldByName("Name").AsString(), "one");
  TypeKey(VK_TAB, {ssShift});
  EXPECT_TRUE(edit.Focused());
}

TEST_F(DbEdit, NothingChangesWhatIsReadOnly) {
  // Three ways to be closed: the edit's own flag, a source that does not begin to edit by itself,
  // and the flag without a field. The program may still set a text, as "Fixed" below shows.
  TwwDBEdit &closed = Add("Name"), &blocked = Add("Name"), &free = Add("");
  closed.SetReadOnly(true);
  free.SetReadOnly(true);
  free.SetText("Fixed");
  form->Show();
  SetClipboardText("new");
  source.SetAutoEdit(false);
  for (TwwDBEdit* edit : {&closed, &blocked, &free}) {
    edit->SetFocus();
    const std::string before = edit->Text();
    TypeText("x ");
    TypeKey(VK_BACK);
    TypeKey(VK_DELETE);
    TypeKey('V', Ctrl);
    TypeKey('X', Ctrl);
    TypeKey('Z', Ctrl);
    EXPECT_EQ(edit->Text(), before);
    EXPECT_EQ(table.State(), dsBrowse);
  }
  // Once the program has begun to edit, the second edit takes typing. The first stays closed, but
  // it shows the same field and so follows the new value.
  table.Edit();
  blocked.SetFocus();
  TypeText("Sun");
  table.Post();
  EXPECT_EQ(table.FieldByName("Name").AsString(), "Sun") << "the program began to edit";
  EXPECT_EQ(closed.Text(), "Sun");
}

TEST_F(DbEdit, StoriesAreReadAndWrittenWhole) {
  TwwDBEdit& edit = Add("Story");
  // Return then makes a line break in the edit. The break is stored as "\r\n".
  edit.SetWantReturns(true);
  form->Show();
  edit.SetFocus();
  TypeText("Two");
  TypeKey(VK_RETURN);
  TypeText("lines");
  Click(button);
  EXPECT_EQ(table.FieldByName("Story").AsString(), "Two\r\nlines");
  EXPECT_EQ(edit.Text(), "Two\r\nlines") << "also without the focus";
}

TEST_F(DbEdit, AReasonGoesWithItsField) {
  TwwDBEdit& place = Add("Place");
  for (TWinControl* gone : {static_cast<TWinControl*>(&place), static_cast<TWinControl*>(form.get())}) {
    form->Show();
    place.SetVisible(true);
    place.SetFocus();
    TypeText("x");
    ASSERT_NE(ShownHint(), "");
    // Something else on the form changes, which must not remove the hint; only hiding the edit or
    // its form may do so.
    button.SetVisible(!button.Visible());
    EXPECT_NE(ShownHint(), "");
    gone->SetVisible(false);
    EXPECT_EQ(ShownHint(), "");
  }
}

// A field of another length, and one that follows it in the same edit.
TEST_F(DbEdit, LengthFollowsTheField) {
  TwwDBEdit& edit = Add("Name");
  EXPECT_EQ(edit.MaxLength(), 10);
  edit.SetDataField("Place");
  EXPECT_EQ(edit.MaxLength(), 0);
  // A limit set on the edit itself outlasts a change of field. The 10 above came from the field
  // and went with it.
  edit.SetMaxLength(2);
  edit.SetDataField("Name");
  EXPECT_EQ(edit.MaxLength(), 2);
}

TEST_F(DbEdit, PaintsOtherRecordsWithoutChanging) {
  TwwDBEdit& edit = Add("Name");
  form->Show();
  edit.SetFocus();
  TypeText("Comet");
  const std::string other = "Moonlight";
  TBitmap cell(150, 18);
  {
    const auto canvas = cell.Canvas();
    canvas->FillRect({0, 0, 150, 18}, clWhite);
    // Draws another text with the edit's looks while the user is typing. The edit's own text,
    // modified state and size must come out of it unchanged.
    edit.PaintCopy(*canvas, {0, 0, 150, 18}, {&other, 18});
  }
  EXPECT_GT(CountPixels(cell, clWhite), 0);
  EXPECT_LT(CountPixels(cell, clWhite), 150 * 18);
  EXPECT_EQ(edit.Text(), "Comet");
  EXPECT_TRUE(edit.Modified());
  EXPECT_EQ(edit.Width(), 150);
}

TEST_F(DbEdit, SharesTheFrameOfAController) {
  TwwDBEdit& edit = Add("");
  // Has no owner, so it is freed by hand below. The edit must then forget it and not keep a
  // pointer to freed memory.
  auto* controller = new TwwController(nullptr);
  SetProperty(*controller, "Frame.Enabled", true);
  SetProperty(*controller, "Frame.NonFocusTextOffsetX", 7);
  edit.SetController(controller);
  EXPECT_EQ(edit.Frame().NonFocusTextOffsetX(), 7);
  EXPECT_THAT(controller->ControlList(), ElementsAre(&edit));
  controller->Free();
  EXPECT_EQ(edit.Controller(), nullptr);
}

TEST_F(DbEdit, AFieldThatItsExitReturnsToIsTypedIntoAnew) {
  TwwDBEdit &money = Add("Money"), &place = Add("Place");
  form->Show();
  for (TwwDBEdit* edit : {&money, &place}) {
    edit->OnExit = [edit](TObject*) {
      // The field is written before OnExit runs, so the handler sees 300 and sends the focus back
      // while the edit is still being left.
      if (edit->Field()->AsFloat() > 100) edit->SetFocus();
    };
    for (const bool click : {false, true}) {
      edit->SetFocus();
      edit->SelectAll();
      TypeText("300");
      click ? Click(button) : TypeKey(VK_TAB);
      EXPECT_EQ(form->ActiveControl(), edit);
      // The returned focus must mark the text anew. Otherwise 50 would be added to the 300 and not
      // replace it.
      TypeText("50");
      Click(button);
      EXPECT_EQ(edit->Field()->AsFloat(), 50);
      EXPECT_THAT(TakeErrors(), IsEmpty());
    }
  }
}

}  // namespace
