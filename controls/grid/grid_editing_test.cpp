// What people do to records in a grid, with keys and mouse.
#include <map>
#include <random>

#include "controls/grid/grid_testing.h"
#include "controls/grid/memo_dialog.h"
#include "imaging/samples_testing.h"
#include "platform/core/locale.h"
#include "platform/core/meanwhile.h"
#include "platform/ui/clipboard.h"
#include "platform/widgets/dialogs.h"

namespace {

// Plays editing sessions on a grid and reads from the dataset what became of them. A typed text
// waits in the grid and reaches its field when the cell is left or the dataset asks for it, so a
// typical test types, leaves the cell and then looks at the field, the record count or the
// dataset's state. Answers to modal dialogs are arranged before the key or click that opens them.
// Some tests swap in a dataset of their own, or a control that stands over a cell in place of the
// grid's editor.
class GridEditing : public ResultGrid {
 protected:
  void Answer(TModalResult result) {
    // The result is captured by value because the dialog opens later, when Answer has already
    // returned. Call this before the key that asks the question.
    AnswerModal([result](TCustomForm& box) { box.SetModalResult(result); });
  }
  int Records() { return data->RecordCount(); }
};

TEST_F(GridEditing, TypingChangesTheField) {
  // The first letter puts the dataset into edit state through CanEditModify, but the text stays in
  // edit_text_ until UpdateFieldFromEditor writes it. That is why the state changes before the
  // field does.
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

TEST_F(GridEditing, WhatAColumnCannotHoldStaysInItsCell) {
  // A null Stored means that the text is refused and the old value comes back. Otherwise Stored is
  // what the field holds afterwards: "1x5" loses its x while it is typed and gives 15, "$12.50" is
  // read as an amount and gives 12.5, and in "1,250" the comma parts thousands, which it cannot do
  // in "12,50".
  struct {
    int Column;
    const char *Text, *Stored;
  } cases[] = {{2, "1.5", nullptr},     {2, ",3", nullptr},
               {2, "5-3", nullptr},     {3, "12,50", nullptr},
               {2, "1x5", "15"},        {2, "\xE9", "1"},
               {2, "-3", "-3"},         {3, "$12.50", "12.5"},
               {3, "1,250", "1250"},    {0, "1.5", "1.5"},
               {3, "1.23456", nullptr}, {4, "5/18/202", nullptr},
               {4, "2:45 PM", nullptr}, {4, "5/18/2020", "5/18/2020"}};
  for (const auto& one : cases) {
    // Each of these keys leaves the cell by another way: to the next cell, down a page or to a new
    // record. A refused text must hold the user back in all four cases.
    for (const int key : {VK_TAB, VK_RETURN, VK_NEXT, VK_INSERT}) {
      ClickCell(one.Column, 0);
      const TField& field = *grid->GetCurrentField();
      // The field object stays the same while records change, so its value is copied now. After
      // First() at the end of the round, the same reference reads the first record again.
      const std::string before = field.AsString();
      Key(VK_F2);
      // The focused control may be the grid's own editor or one that stands over the cell. The
      // cast to a reference throws if the focus is on something that is no edit, so a wrong start
      // ends the test at once.
      dynamic_cast<TCustomEdit&>(*form->ActiveControl()).SelectAll();
      TypeText(one.Text);
      Key(key);
      if (!one.Stored) {
        EXPECT_EQ(grid->InplaceEditor()->Text(), one.Text) << key;
        // Post asks for the typed text once more, so it fails as the key did, and nothing
        // half-written gets into the record. Cancel then gives up the text together with the
        // record.
        EXPECT_THROW(data->Post(), EDatabaseError) << one.Text;
        data->Cancel();
      }
      data->CheckBrowseMode();
      data->First();
      EXPECT_EQ(field.AsString(), one.Stored ? one.Stored : before) << one.Text << " " << key;
      // The old value is put back so that the next key meets the same cell as this one did.
      data->Edit();
      data->FieldByName(field.FieldName()).SetAsString(before);
      data->Post();
    }
  }
  TakeErrors();
}

TEST_F(GridEditing, ALongWholeNumberKeepsAllItsDigits) {
  const TOwned<TMemoryDataSet> horses(new TMemoryDataSet(nullptr));
  horses->FieldDefs().Add({"Chip", ftLargeint});
  horses->AddRecord({1});
  horses->Open();
  source->SetDataSet(horses.get());
  // This is 2^53 + 1, the first whole number that a double cannot hold; by way of a float it would
  // end in 992. WriteText asks KeepsAllDigits and then gives the text to the field as it stands.
  TypeText("9007199254740993");
  horses->CheckBrowseMode();
  EXPECT_EQ(horses->FieldByName("Chip").AsString(), "9007199254740993");
}

TEST_F(GridEditing, ATimeThatLooksLikeADateIsATime) {
  const TMeanwhile danish(Locale(), LocaleOf("da_DK"));
  const TOwned<TMemoryDataSet> rides(new TMemoryDataSet(nullptr));
  rides->FieldDefs().Add({"Start", ftTime});
  rides->AddRecord({TVariant::OfDate(0)});
  rides->Open();
  source->SetDataSet(rides.get());
  // With dots between its parts this could also be the 16th of May. WriteText looks at the field's
  // type first and returns with the time before it tries to read a date.
  TypeText("16.05.00");
  rides->CheckBrowseMode();
  EXPECT_EQ(rides->FieldByName("Start").AsString(), "16.05.00");
}

TEST_F(GridEditing, AFieldsHandlerMakesOfADateWhatItLikes) {
  // A field with OnSetText gets the text unread, since WriteText passes it on before any check of
  // its own. So "soon" raises no error, and even the valid "5/18/2020" becomes what the handler
  // says, 1/2/2000.
  data->FieldByName("Date").OnSetText = [](TField* field, const std::string& text) {
    field->SetAsDateTime(EncodeDate(2000, 1, text == "soon" ? 1 : 2));
  };
  for (const char* text : {"soon", "5/18/2020"}) {
    ClickCell(4, 0);
    Key(VK_F2);
    dynamic_cast<TCustomEdit&>(*form->ActiveControl()).SelectAll();
    TypeText(text);
    Key(VK_TAB);
    // text is a plain pointer, and comparing it with a literal would compare addresses; the
    // std::string makes it a comparison of characters.
    EXPECT_EQ(Current("Date"), text == std::string("soon") ? "1/1/2000" : "1/2/2000");
  }
}

TEST_F(GridEditing, CtrlEnterBeginsALineWhereACellHasRoomForIt) {
  grid->SetRowHeightPercent(300);
  TypeText("Pairs");
  Key(VK_RETURN, {ssCtrl});
  TypeText("Open");
  Key(VK_DOWN, {ssCtrl});
  data->First();
  EXPECT_EQ(Current("Class"), "Pairs\r\nOpen");
  // These are exactly 20 characters, as many as Class holds. A line break would need more room, so
  // Ctrl+Enter is refused with a hint instead of pushing the last character out.
  const std::string full = "Hunters over fences!";
  TypeText(full);
  Key(VK_LEFT);
  Key(VK_RETURN, {ssCtrl});
  EXPECT_EQ(ShownHint(), "No more than 20 characters fit here.");
  Key(VK_RETURN);
  EXPECT_EQ(Current("Class"), full) << "the end is not cut off";
}

TEST_F(GridEditing, CellsSideBySideAreNoThousands) {
  ClickCell(3, 0);
  const std::string before = Current("Money");
  Key(VK_F2);
  // A tab parts cells in a copied row. Were it skipped as a thousands separator, the two cells 1
  // and 250.00 would become 1250.00.
  SetClipboardText("1\t250.00");
  Key('V', {ssCtrl});
  Key(VK_TAB);
  EXPECT_EQ(Current("Money"), before);
}

TEST_F(GridEditing, AnAmountIsPastedWithItsCurrency) {
  const TMeanwhile<std::string> currency(Locale().CurrencyString, "kr");
  ClickCell(3, 0);
  Key(VK_F2);
  // The text is made by the same locale that reads it, with "kr" in it, so the test holds for
  // wherever the locale puts the sign. 1250.5 is exact in binary and can be compared directly.
  SetClipboardText(FormatMoney(1250.5));
  Key('V', {ssCtrl});
  Key(VK_TAB);
  EXPECT_EQ(data->FieldByName("Money").AsFloat(), 1250.5);
}

TEST_F(GridEditing, ATextIsNotLostWhenItsEditorCloses) {
  TypeText("Pairs");
  Key(VK_RETURN);
  EXPECT_EQ(Cell(0, 0), "Pairs");
  Key(VK_F2);
  EXPECT_EQ(grid->InplaceEditor()->Text(), "Pairs");
  TypeText("Teams");
  // Another width can close the editor while the text is under way. GetEditText gives a reopened
  // editor edit_text_ as long as the link is modified and the field is the typed one, so "Teams"
  // is there again and Down writes it.
  grid->SetWidth(500);
  Key(VK_F2);
  Key(VK_DOWN);
  EXPECT_EQ(Cell(0, 0), "Teams");
}

TEST_F(GridEditing, EscapeTakesBackTheTextAndThenTheRecord) {
  for (const TwwDBGridOptions more : {TwwDBGridOptions{}, {dgAlwaysShowEditor}}) {
    grid->SetOptions(grid->Options() + more);
    Settle();
    TypeText("Pairs");
    Key(VK_ESCAPE);
    // The first Escape restores the text but leaves the record in edit state; the second one
    // cancels the record. Both steps must be the same with an editor that is shown all the time.
    EXPECT_EQ(data->State(), dsEdit);
    Key(VK_ESCAPE);
    EXPECT_EQ(data->State(), dsBrowse);
  }
}

TEST_F(GridEditing, HalfFilledMasksAreNotWritten) {
  // The mask asks for two digits on either side of the slash, so a single "1" is incomplete. Each
  // key then reports one error, writes nothing and stays in the cell, and two presses of Escape
  // are needed to get back to browsing.
  data->FieldByName("Class").SetEditMask("00/00;1;_");
  for (const int key : {VK_DOWN, VK_TAB, VK_RETURN}) {
    TypeText("1");
    Key(key);
    EXPECT_EQ(TakeErrors().size(), 1u);
    EXPECT_EQ(Current("Class"), "Class 1");
    Key(VK_ESCAPE);
    Key(VK_ESCAPE);
    EXPECT_EQ(data->State(), dsBrowse);
  }
}

TEST_F(GridEditing, OtherFieldsLeaveATextUnderWayAlone) {
  TypeText("Pairs");
  data->FieldByName("Place").SetAsInteger(9);
  // A new index moves the Class column while its text is still in the editor. The grid remembers
  // the field that was typed into, not the column number, so the text goes to Class and not to
  // whatever now stands in its place.
  data->FieldByName("Class").SetIndex(3);
  Key(VK_DOWN);
  data->First();
  EXPECT_EQ(Current("Class"), "Pairs");
}

TEST_F(GridEditing, ATextStaysWithItsColumnWhenTheProgramChangesThem) {
  // Each change moves or rebuilds the columns in another way: the indicator goes and shifts them
  // by one, they are made anew, their order is changed, or they no longer follow the fields.
  const std::function<void()> changes[] = {
      [&] { grid->SetOptions(grid->Options() - TwwDBGridOptions{dgIndicator}); },
      [&] { grid->SetEditControlOptions({}); }, [&] { grid->Selected().SetText("Place\t5\r\nClass\t12\r\nHorse\t8"); },
      [&] { grid->SetUseTFields(false), grid->Selected().SetText("Money\t9\r\nClass\t12"); }};
  int number = 0;
  for (const auto& change : changes) {
    grid->SelectColumnOfField(data->FieldByName("Class"));
    // The number makes each text different, so that one left over from the round before cannot
    // pass for the new one.
    const std::string text = "Pairs " + std::to_string(++number);
    TypeText(text);
    change();
    Settle();
    data->Post();
    EXPECT_EQ(Current("Class"), text);
  }
}

TEST_F(GridEditing, TypingFindsACellThatIsOutOfTheWay) {
  grid->SetWidth(300);
  // The current cell, Class, is now scrolled out of view. Typing must bring it back before the
  // first letter goes in, or the letter would have no editor to go to.
  grid->SetLeftCol(5);
  TypeText("Pairs");
  Key(VK_TAB);
  EXPECT_EQ(Current("Class"), "Pairs");
  grid->SetWidth(400);  // hides the control over the cell
  Settle();
  TypeText("Moon");
  Key(VK_TAB);
  EXPECT_EQ(Current("Horse"), "Moon");
}

TEST_F(GridEditing, ATextStaysWhenAHigherGridShowsMoreRows) {
  for (const bool always : {false, true}) {
    if (always) grid->SetOptions(grid->Options() + TwwDBGridOptions{dgAlwaysShowEditor});
    // So low a grid shows few rows. At the last record there is nothing below to fill a higher
    // grid with, so the current record moves to a lower row, and the open text must go there with
    // it.
    grid->SetHeight(70);
    data->Last();
    grid->SelectColumnOfField(data->FieldByName("Class"));
    Settle();
    TypeText("Pairs");
    grid->SetHeight(240);  // they come above the last one
    Settle();
    Key(VK_TAB);
    EXPECT_EQ(Current("Class"), "Pairs") << always;
    data->Cancel();
  }
}

TEST_F(GridEditing, LeavingTheGridWritesAndKeepsWhatIsRefused) {
  ClickCell(2, 1);
  TypeText("5");
  other->SetFocus();
  EXPECT_EQ(Current("Place"), "5");
  EXPECT_FALSE(grid->ContainsFocus());
  grid->SetFocus();
  // The handler makes the write fail when the focus leaves. The grid must then take the focus
  // back, since otherwise the text 6 would be gone without the user having a chance to mend it.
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
  // Nothing has been entered yet, so a second Down stays on the new record instead of adding
  // another. Up gives it back, which leaves the count as it was.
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

TEST_F(GridEditing, TypingReplacesWhatSomebodyElseHasJustWritten) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgAlwaysShowEditor});
  Settle();
  // The handler runs inside the call that begins the edit, before the first typed letter is in.
  // All of the text was marked, so CanEditModify marks the new one, too, and "Pairs" replaces
  // "Changed" instead of mixing with it.
  data->AfterEdit = [&](TDataSet*) {
    data->FieldByName("Class").SetAsString("Changed");
  };  // as the record is read anew
  TypeText("Pairs");
  Key(VK_TAB);
  EXPECT_EQ(Current("Class"), "Pairs");
}

TEST_F(GridEditing, AHeldKeyDeletesAndAddsOneRecordAtMost) {
  data->AfterInsert = [&](TDataSet*) { data->FieldByName("Place").SetAsInteger(1); };  // so an empty one stays
  // Added is the change in the number of records after one press and 40 repeats. Delete and Insert
  // act once, for the press; Down and Tab stop at the end of the list and add none.
  struct {
    int Key;
    TShiftState Shift;
    int Added;
  } cases[] = {{VK_DELETE, {ssCtrl}, -1}, {VK_INSERT, {}, 1}, {VK_DOWN, {}, 0}, {VK_TAB, {}, 0}};
  for (const TwwDBGridOptions always : {TwwDBGridOptions{}, {dgAlwaysShowEditor}}) {
    grid->SetOptions(grid->Options() - TwwDBGridOptions{dgConfirmDelete} + always);
    for (const int column : {0, 1, 4}) {  // the grid's own editor, an edit and a date picker over the cell
      for (const auto& [key, shift, added] : cases) {
        data->Last();
        // Three records before the last one, 41 presses are enough to run past the end. From
        // column 0, Tab reaches the last of the 8 cells in the last row after 31 presses, so the
        // 32nd would begin a record if holding the key could.
        data->MoveBy(-3);
        grid->MoveToDataCol(column);
        Key(VK_F2);
        const int before = Records();
        // The key is pressed without being released, so that what follows counts as repeats of one
        // press. Calling Key in the loop would make 41 presses of it.
        PressKey(key, shift);
        for (int i = 0; i < 40; ++i) RepeatKey(key, shift), Settle();
        ReleaseKey(key, shift);
        data->CheckBrowseMode();
        EXPECT_EQ(Records(), before + added) << key << " " << column << " " << always.Bits();
      }
    }
  }
}

TEST_F(GridEditing, ATextOutlivesAGridThatIsHiddenOrShowsNothingForAWhile) {
  // Each function takes something away with false and gives it back with true. In between the grid
  // has no place to show the text, or no record to put it in, and must keep it all the same.
  const std::pair<const char*, std::function<void(bool)>> changes[] = {
      {"hidden", [&](bool back) { grid->SetVisible(back); }},
      {"grid's source", [&](bool back) { grid->SetDataSource(back ? source.get() : nullptr); }},
      {"source's dataset", [&](bool back) { source->SetDataSet(back ? data.get() : nullptr); }},
      {"enabled", [&](bool back) { source->SetEnabled(back); }},
      {"controls disabled", [&](bool back) { back ? data->EnableControls() : data->DisableControls(); }},
      {"editor", [&](bool back) { back ? grid->ShowEditor() : grid->HideEditor(); }}};
  for (const TwwDBGridOptions always : {TwwDBGridOptions{}, {dgAlwaysShowEditor}}) {
    grid->SetOptions(grid->Options() + always);
    for (const int column : {0, 1}) {
      // The user may open the cell again before the record is posted or may never return to it.
      // The text must be written in both cases, by the editor in the one and by the grid in the
      // other.
      for (const bool goes_on : {false, true}) {
        for (const auto& [name, change] : changes) {
          grid->SetFocus();
          grid->MoveToDataCol(column);
          Settle();
          TypeText("Typed");
          Settle();
          change(false);
          Settle();
          change(true);
          Settle();
          if (goes_on) grid->SetFocus(), Key(VK_F2), Settle();
          data->Post();
          EXPECT_EQ(data->Fields()[column]->AsString(), "Typed") << name << column << goes_on << always.Bits();
          data->Next();
        }
      }
    }
  }
}

// A click first ends the record under way, which may take away, add or move rows.
TEST_F(GridEditing, WhatWasClickedBecomesCurrentWhateverEndsWithTheClick) {
  const auto click = [&](int data_col, int data_row, bool twice = false) {
    // The text is read before the click, because the click ends the record under way and rows may
    // shift. What was under the mouse must be current afterwards, in whichever row it now stands.
    const std::string clicked = Cell(0, data_row);
    ClickCell(data_col, data_row, twice);
    EXPECT_EQ(Current("Class"), clicked) << data_row;
    EXPECT_EQ(Cell(0, grid->GetDataRow()), clicked);
    EXPECT_EQ(data->State() == dsBrowse, !twice);
  };
  const int last = grid->RowsThatFit() - 1;
  for (const int row : {0, 4, last}) {
    // An untouched new record vanishes as it is left and the rows behind it move up; one with a
    // text is posted and stays. Both are tried with a click at the top, in the middle and at the
    // bottom.
    for (const bool typed : {false, true}) {
      data->First();
      data->MoveBy(20);
      Key(VK_INSERT);
      if (typed) data->FieldByName("Class").SetAsString("New");
      // A click on the new record itself would not end it, so that row is left out.
      if (row != grid->GetDataRow()) click(3, row);
      Key(VK_END, {ssCtrl});
      Key(VK_DOWN);
      if (typed) data->FieldByName("Class").SetAsString("New");
      if (row != grid->GetDataRow()) click(2, row);
    }
  }
  Key(VK_END, {ssCtrl});
  Key(VK_DOWN);
  click(5, 5, true);  // its box, and both presses of the double click
  data->Cancel();

  data->SetIndexFieldNames("Class");
  data->First();
  data->MoveBy(20);
  data->Edit();
  // The list is sorted by Class, so this record goes far down as it is posted, and the rows behind
  // it close the gap. The clicked one must be found by its record and not by its row number.
  data->FieldByName("Class").SetAsString("Zebra");
  click(2, 4);
  EXPECT_EQ(grid->GetDataRow(), 4) << "and stays below the mouse";
  Key(VK_INSERT);
  // Items count cell by cell through the rows, so this is column 1 of row 7. The empty record
  // inserted above it goes when the choice ends it, and the chosen record is then found in row 6.
  grid->ChooseAccessibleItem(7 * grid->ColCount() + 1);
  EXPECT_EQ(grid->Row(), 6);
}

TEST_F(GridEditing, RowsWrittenOneBelowTheOtherStayApartInASortedList) {
  data->SetIndexFieldNames("Class");
  const int count = data->RecordCount();
  for (const int key : {VK_DOWN, VK_TAB}) {
    Key(VK_END, {ssCtrl});
    // "Aaa" goes to the top of the sorted list as it is posted. The next key must still begin a
    // new record as if it had stayed at the end, not walk on from the top.
    for (const char* name : {"Zebra", "Aaa", "Bbb"}) {
      Key(VK_DOWN);
      Key(VK_HOME);
      TypeText(name);
      // Tab begins a new record only behind the last column, so Return closes the text and End
      // goes there first.
      if (key == VK_TAB) Key(VK_RETURN), Key(VK_END);
      Key(key);
      EXPECT_EQ(data->State(), dsInsert) << name;
    }
    data->Cancel();
  }
  // Two keys with three names each make six records; the one that was begun last is cancelled.
  EXPECT_EQ(data->RecordCount(), count + 6);
}

// A record may go far as it ends. Whoever goes on does so from where it stood, also when the next one is out of view.
TEST_F(GridEditing, ArrowsGoOnFromWhereARenamedRecordStood) {
  data->SetIndexFieldNames("Class");
  const int page = grid->RowsThatFit();
  // A negative Start counts back from the last record, the others count from the first. One more
  // than a page away, the record stands at the edge of the view, so the neighbour that the arrow
  // must reach does not show yet.
  const struct {
    int Start, Key;
    const char* Name;
  } cases[] = {{-page - 2, VK_UP, "Zebra"}, {page + 2, VK_DOWN, "Aaa"}, {0, VK_UP, "Zoo"}};
  for (const auto& [start, key, name] : cases) {
    // The names are listed anew in each round, as the records renamed before have changed the
    // order.
    std::vector<std::string> names;
    for (data->First(); !data->Eof(); data->Next()) names.push_back(Current("Class"));
    start < 0 ? data->Last() : data->First();
    data->MoveBy(start);
    // Places count from 0, as in names. The first record has nothing above it, so Up leads to the
    // one that follows, place 1, which moves up when the first goes to the end.
    const int place = data->RecNo() - 1, next = start == 0 ? 1 : key == VK_UP ? place - 1 : place + 1;
    data->Edit();
    data->FieldByName("Class").SetAsString(name);
    Key(key);
    EXPECT_EQ(Current("Class"), names[static_cast<std::size_t>(next)]) << name;
    EXPECT_EQ(Cell(0, grid->GetDataRow()), Current("Class"));
  }
}

TEST_F(GridEditing, ANewRecordWaitsForThoseWhoGoOnWithItOrItsDetails) {
  const TOwned<TMemoryDataSet> lines(new TMemoryDataSet(nullptr));
  lines->FieldDefs().Add({"Class", ftString, 20});
  lines->SetIndexFieldNames("Class");
  lines->SetMasterFields("Class");
  lines->SetMasterSource(source.get());
  lines->Open();
  const TOwned<TDataSource> shown(new TDataSource(nullptr));
  shown->SetDataSet(lines.get());
  std::vector<TwwDBGrid*> others;
  // The three sources are none, the details of this record and the same dataset. Only the first
  // has nothing to do with the new record, so going there drops it; in the other two the user may
  // be going on with it, and it stays in insert state.
  for (TDataSource* its : {static_cast<TDataSource*>(nullptr), shown.get(), source.get()}) {
    others.push_back(new TwwDBGrid(form.get()));
    others.back()->SetParent(form.get());
    others.back()->SetDataSource(its);
  }
  for (TwwDBGrid* other : others) {
    Key(VK_END, {ssCtrl});
    Key(VK_DOWN);
    other->SetFocus();
    EXPECT_EQ(data->State(), other->DataSource() ? dsInsert : dsBrowse);
    grid->SetFocus();
  }
  data->Cancel();
}

TEST_F(GridEditing, RecordsThatLeaveTheListWhenTheyAreTickedTakeNoOthersAlong) {
  data->SetOnFilterRecord([&](TDataSet*, bool& accept) { accept = Current("Paid") == "No"; });
  data->SetFiltered(true);
  grid->SetEditControlOptions(grid->EditControlOptions() + TwwEditControlOptions{ecoCheckboxSingleClick});
  // The list begins with 2, 4, 6, 8 and 10, and rows count from 0. The first click ticks 4. The
  // second aims at 10 in row 4, but ends 4 on its way, and the rows below move up; it must tick 10
  // all the same. What remains is 2, 6, 8, 12.
  ClickCell(5, 1);
  ClickCell(5, 4);
  data->Post();
  EXPECT_EQ(Cell(0, 1) + Cell(0, 2) + Cell(0, 3), "Class 6Class 8Class 12");
  data->First();
  grid->MoveToDataCol(5);
  std::string seen;
  for (int i = 0; i < 14; ++i) {  // down, beyond the rows that show
    // Each ticked record leaves the list as Down moves on, and the next one slides into its place.
    // Moving one row further from there would skip every second record; seen lists them without a
    // gap except for 4 and 10, ticked earlier.
    seen += Current("Class").substr(6) + " ";
    Key(VK_SPACE);
    Key(VK_DOWN);
  }
  EXPECT_EQ(seen, "2 6 8 12 14 16 18 20 22 24 26 28 30 32 ");
  // The records above have all been ticked and are gone, so Up finds nothing and stays at the
  // beginning, also after this one is ticked.
  Key(VK_UP);
  Key(VK_SPACE);
  Key(VK_UP);
  EXPECT_TRUE(data->Bof());
}

TEST_F(GridEditing, PagesAndTheWheelCountFromWhereTheTickedRecordStood) {
  data->SetOnFilterRecord([&](TDataSet*, bool& accept) { accept = Current("Paid") == "No"; });
  data->SetFiltered(true);
  grid->MoveToDataCol(5);
  MoveMouse(*grid, 50, 60);
  const std::function<void()> ways[] = {[&] { Key(VK_NEXT); },           [&] { Key(VK_PRIOR); },
                                        [&] { TurnWheel(-3); },          [&] { TurnWheel(2); },
                                        [&] { Key(VK_DOWN, {ssCtrl}); }, [&] { Key(VK_UP, {ssCtrl}); }};
  for (std::size_t way = 0; way < std::size(ways); ++way) {
    // The same way is gone twice from the same record, first plainly and then with the record
    // ticked and about to leave the list. The first run tells where the second must end.
    std::string reached[2];
    for (const bool ticked : {false, true}) {
      data->First();
      data->MoveBy(12);
      data->MoveBy(-4);  // amid the rows that show
      const std::string start = Current("Class");
      if (ticked) Key(VK_SPACE);
      ways[way]();
      reached[ticked] = Current("Class");
      // The ticked record no longer passes the filter, so it can be found and put back only while
      // the filter is off.
      data->SetFiltered(false);
      data->Locate("Class", {start}, {});
      data->Edit();
      data->FieldByName("Paid").SetAsString("No");
      data->SetFiltered(true);
    }
    EXPECT_EQ(reached[true], reached[false]) << way;
  }
}

TEST_F(GridEditing, WhoOpensACellToMendItsTextStaysThereWithHomeAndArrows) {
  for (const int key : {VK_HOME, VK_LEFT}) {
    grid->SetCurrentDataCol(3);
    Settle();
    // F2 opens the cell to mend it, so Home and Left move the caret to the start instead of
    // changing the column. Delete then takes one character: "Star" becomes "Btar" and only the
    // first digit of the amount is replaced.
    for (const int one : {+VK_F2, key, +VK_DELETE}) Key(one);
    TypeText("7");
    grid->SetCurrentDataCol(1);
    Settle();
    for (const int one : {+VK_F2, key, +VK_DELETE}) Key(one);
    TypeText("B");
    Key(VK_DOWN);
    EXPECT_EQ(Cell(0, 0), "Class 1");
    EXPECT_EQ(Cell(1, 0), "Btar");
    EXPECT_EQ(Cell(3, 0), "$7.50");
    Key(VK_UP);
  }
}

TEST_F(GridEditing, WhatIsTypedInTheNextRowReplacesItsTextThoughTheEditorStoodOpen) {
  ClickCell(1, 1);
  // Down takes the open editor along to row 2. The user has not opened that cell to mend it, so
  // "Bay" replaces the whole text instead of being added to it.
  for (const int one : {VK_F2, VK_DOWN}) Key(one);
  TypeText("Bay");
  Key(VK_UP);
  EXPECT_EQ(Cell(1, 2), "Bay");
}

// A list: the keys go up and down, and to the form's buttons.
TEST_F(GridEditing, ListsAndReadOnlyGridsNeverChangeRecords) {
  const int before = Records();
  // Everything that could add, delete or change a record is tried in a row. No single step is
  // checked, as the state and the count at the end show whether any of them got through.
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
  // This replaces all options, so dgEditing is gone and whole rows are selected. Home, Left and
  // Right then move between records.
  grid->SetOptions({dgTitles, dgRowSelect, dgTabs});
  grid->MoveToDataCol(0);  // not on the memo, which F2 would show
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
  EXPECT_EQ(pressed, 0) << "a list keeps plain letters";
  // The shortcut needs Alt in a list, and Return goes to the form's default button. Both lead to
  // the same button, which makes two presses.
  TypeKey('N', {ssAlt});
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

TEST_F(GridEditing, TabGoesThroughFixedColumnsToWhatShows) {
  grid->SetWidth(300);
  grid->SetFixedCols(2);
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgFixedEditable});
  Key(VK_END);
  const int first = grid->LeftCol() - 1;
  ASSERT_GT(first, 2);
  grid->MoveToDataCol(1);
  EXPECT_EQ(grid->LeftCol() - 1, first) << "nothing scrolls";
  Key(VK_TAB);
  // Tab goes from the last fixed column to the first one that shows behind it, though the columns
  // between are hidden. Going to column 2 would scroll the row back under the user.
  EXPECT_EQ(grid->GetCurrentDataCol(), first);
  Key(VK_END);
  Key(VK_TAB);
  EXPECT_EQ(data->RecNo(), 2);
  EXPECT_EQ(grid->GetCurrentDataCol(), 0);
  // LeftCol counts the indicator: 3 is data column 2, the first one behind the two fixed ones.
  EXPECT_EQ(grid->LeftCol(), 3) << "a new record is read from its beginning";
}

TEST_F(GridEditing, CheckBoxes) {
  ClickCell(5, 0);
  EXPECT_EQ(Current("Paid"), "Yes");
  Key(VK_SPACE);
  EXPECT_EQ(Current("Paid"), "No");
  ClickCell(5, 0, true);
  EXPECT_EQ(Current("Paid"), "Yes");
  // Until here a single click only chose the cell, and a double click changed the box once. With
  // this option one click does both.
  grid->SetEditControlOptions(grid->EditControlOptions() + TwwEditControlOptions{ecoCheckboxSingleClick});
  ClickCell(5, 1);
  EXPECT_EQ(Current("Paid"), "Yes");
  data->Cancel();
  grid->GetColumn(5);
  grid->SetReadOnly(true);
  Key(VK_SPACE);
  EXPECT_EQ(data->State(), dsBrowse);
}

TEST_F(GridEditing, ASecondPressTicksNoOtherRecord) {
  ClickCell(5, 1);
  Key(VK_DOWN);
  // The mouse has not moved since the first press, so by place and time this could be the second
  // half of a double click. The current record has changed in between, and the press must count as
  // a first one.
  ClickMouse();
  EXPECT_EQ(data->State(), dsBrowse);
}

TEST_F(GridEditing, BothPressesOfADoubleClickMeanOneCell) {
  // Only 40 pixels of the Paid column remain in view, so the first press scrolls it in and another
  // column comes under the mouse. The second press must still mean Paid, and its box changes once,
  // from Yes to No.
  grid->SetWidth(grid->CellRect(6, 1).Left + 40);  // the first one scrolls the columns
  const int left = grid->LeftCol();
  ClickCell(5, 0, true);
  EXPECT_GT(grid->LeftCol(), left);
  EXPECT_EQ(grid->GetCurrentField()->FieldName(), "Paid");
  EXPECT_EQ(Current("Paid"), "No");
  data->Cancel();

  // An earlier click had taken the rows along; the next two are on the text.
  grid->SetWidth(640);
  data->Last();
  Key(VK_DOWN);
  const int below = grid->GetDataRow();
  ClickCell(0, below - 3);
  Key(VK_F2);
  const int record = data->RecNo();
  DoubleClick(*grid->InplaceEditor());
  Settle();
  EXPECT_EQ(data->RecNo(), record);

  // Selecting the record ends what is under way in it, and it takes its place in the list.
  data->SetIndexFieldNames("Class");
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgMultiSelect});
  grid->SetMultiSelectOptions({msoAutoUnselect});
  data->First();
  ClickCell(0, 3);
  TypeText("Zebra");
  ClickCell(5, 3, true);
  EXPECT_EQ(Current("Class"), "Zebra");
  EXPECT_EQ(data->State(), dsEdit) << "ticked";
}

TEST_F(GridEditing, AListOfWholeRowsCanBeTickedOff) {
  grid->SetOptions({dgEditing, dgTitles, dgRowSelect});
  grid->SetEditControlOptions(grid->EditControlOptions() + TwwEditControlOptions{ecoCheckboxSingleClick});
  for (const int row : {0, 3}) {
    const std::string before = Cell(5, row);
    ClickCell(5, row);
    EXPECT_NE(Cell(5, row), before);
  }
  data->CheckBrowseMode();
  ClickCell(0, 1);
  EXPECT_EQ(data->State(), dsBrowse);
  grid->MoveToDataCol(5);
  Key(VK_SPACE);
  EXPECT_EQ(Cell(5, 1), "Yes");
  data->CheckBrowseMode();
  // Six fixed columns include Paid, the sixth. Without dgFixedEditable the click changes nothing
  // there, although the option for single clicks is still set.
  grid->SetFixedCols(6);
  ClickCell(5, 2);
  EXPECT_EQ(data->State(), dsBrowse) << "fixed columns are not edited";
}

TEST_F(GridEditing, AControlEditsItsColumn) {
  EXPECT_EQ(Cell(1, 2), "Bella") << "all rows show what it shows";
  // Moving to the column shows the control but leaves the focus with the grid, so arrow keys still
  // change cells. The first typed letter moves the focus into the control, and from then on Left
  // belongs to its caret.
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
  // While its list is open the control needs Down to choose from it, so the grid must not take the
  // key. Once the list is closed, the grid gets it again.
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

TEST_F(GridEditing, WhatEditsACellIsStillThereWhenNothingElseHasMoved) {
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgAlwaysShowEditor});
  grid->SetKeyOptions({});
  data->Last();
  for (const std::string column : {"Class", "Horse"}) {
    // All other columns become read-only and the current record is the last one, so Tab has no
    // other cell to go to. The cell must then stay open instead of being closed for a move that
    // never comes.
    for (TField* field : data->Fields()) field->SetReadOnly(field->FieldName() != column);
    grid->SelectColumnOfField(data->FieldByName(column));
    const auto shows = [&] {
      Settle();
      return column == "Horse" ? horse->Visible() : grid->InplaceEditor()->Visible();
    };
    EXPECT_TRUE(shows());
    grid->SetWidth(grid->Width() - 150);
    EXPECT_TRUE(shows()) << column << ": another size";
    Click(*grid, 8, grid->Height() - 8);
    EXPECT_TRUE(shows()) << column << ": a scroll bar that is at its end";
    Key(VK_TAB);
    EXPECT_TRUE(shows()) << column << ": no other cell to go to";
  }
}

TEST_F(GridEditing, TheGridChangesAlsoWhileATextThatCannotBeWrittenKeepsTheUser) {
  // The control takes any letter, whereas Place holds numbers. So "first" can be typed but not
  // written, and this keeps the edit open while columns and rows change around it.
  grid->ControlType().SetText("Place;CustomEdit;HorseEdit");
  ClickCell(2, 3);
  TypeText("first");
  data->FieldByName("Class").SetVisible(false);
  grid->SetHeight(120);
  Settle();
  // A hidden field takes its column with it. If the columns waited until the text is written, each
  // would show the name of one field and the values of another.
  for (int i = 0; i < grid->FieldCount(); ++i) EXPECT_EQ(grid->GetColumn(i).FieldName(), grid->Fields(i)->FieldName());
  EXPECT_EQ(grid->RowCount(), grid->RowsThatFit() + 1);
  EXPECT_EQ(grid->Row(), 1 + grid->DataLink()->ActiveRecord());
  EXPECT_TRUE(horse->Focused());
  EXPECT_EQ(horse->Text(), "first");
  data->Cancel();
}

// A control over a cell has let the focus go when the grid takes the record back.
TEST_F(GridEditing, AnEmptyNewRecordIsLeftAtOnceAlsoFromAControl) {
  const int records = data->RecordCount();
  grid->MoveToDataCol(1);
  Key(VK_INSERT);
  Key(VK_F2);
  EXPECT_TRUE(horse->Focused());
  EXPECT_EQ(data->State(), dsInsert);
  int cancelled = 0;
  data->AfterCancel = [&](TDataSet*) { ++cancelled; };
  Click(*other);
  Settle();
  EXPECT_TRUE(other->Focused());
  EXPECT_FALSE(horse->Visible());
  EXPECT_EQ(cancelled, 1);
  EXPECT_EQ(data->RecordCount(), records);

  grid->SetFocus();
  // The program's own handler ends the record while the grid is being left. The grid must then
  // find nothing more to do, and the text must be in the field by the time the handler runs.
  grid->OnExit = [&](TObject*) { data->CheckBrowseMode(); };
  Key(VK_F2);
  TypeText("Moon");
  Click(*other);
  Settle();
  EXPECT_TRUE(other->Focused());
  EXPECT_FALSE(horse->Visible());
  EXPECT_EQ(data->State(), dsBrowse);
  EXPECT_EQ(Current("Horse"), "Moon");
}

TEST_F(GridEditing, AControlWritesNothingWhereTheGridWouldNot) {
  const auto type = [&](const char* text) {
    grid->SetFocus();
    ClickCell(0, 0);
    // The first click shows the control and the second one, on the control itself, gives it the
    // focus. Without the second, SelectAll would mark a text that the typed keys do not go to.
    ClickCell(1, 0);
    EXPECT_TRUE(horse->Visible());
    ClickCell(1, 0);
    horse->SelectAll();
    TypeText(text);
    Key(VK_TAB);
    data->CheckBrowseMode();
    return Current("Horse");
  };
  grid->ControlType().SetText("Horse;CustomEdit;HorseEdit;T");
  grid->SetReadOnly(true);
  EXPECT_EQ(type("No"), "Star");
  grid->SetReadOnly(false);
  grid->SetOptions(grid->Options() - TwwDBGridOptions{dgEditing});
  EXPECT_EQ(type("No"), "Star");
  grid->SetOptions(grid->Options() + TwwDBGridOptions{dgEditing});
  data->FieldByName("Horse").SetReadOnly(true);
  EXPECT_EQ(type("No"), "Star");
  data->FieldByName("Horse").SetReadOnly(false);
  grid->SetUseTFields(false);
  // The T behind the title makes the column read-only in the list of columns, with no help from
  // the field or the grid.
  grid->Selected().SetText("Class\t12\r\nHorse\t8\tHorse\tT\r\nPlace\t5");
  EXPECT_EQ(type("No"), "Star");
  grid->Selected().SetText("Class\t12\r\nHorse\t8\r\nPlace\t5");
  EXPECT_EQ(type("Moon"), "Moon");
  horse->SetReadOnly(true);  // its own setting
  // The grid can hold its controls back while it is read-only itself. Giving them free again must
  // not overwrite a control's own setting, so "Moon" stays.
  grid->SetReadOnly(true);
  grid->SetReadOnly(false);
  EXPECT_EQ(type("No"), "Moon");
}

// As a group of buttons: its parts are arranged for the size that it has.
class TArranged : public TCustomControl, public TwwCellControl {
  CLASS_OF(TArranged, TCustomControl)
 public:
  using TCustomControl::TCustomControl;
  bool ShowsInEveryRow() const override { return true; }

 protected:
  // The part begins in the middle of the control. For the size of 300 by 200 that is at (150,
  // 100), outside a small cell, so a control painted in a cell without being resized first would
  // show no red at all.
  void Resize() override { part_ = {Width() / 2, Height() / 2, Width(), Height()}; }
  void Paint(TCanvas& canvas) override { canvas.FillRect(part_, clRed); }

 private:
  TRect part_;
};
PUBLISHED(TArranged) {}

TEST_F(GridEditing, AControlShowsInItsColumnBeforeTheUserHasBeenThere) {
  auto* group = new TArranged(form.get());
  group->SetName("Group");
  group->SetParent(form.get());
  group->SetBounds(0, 0, 300, 200);
  grid->ControlType().SetText("Horse;CustomEdit;Group");
  grid->LayoutChanged();
  // Row 3 is not the current one, so this cell holds a picture of the control and not the control
  // itself. It is counted before and after a visit to the column, and the two counts must agree.
  const auto reds = [&] { return CountPixels(PictureOf(*grid), grid->CellRect(2, 3).Moved(1, 1), clRed); };
  const int at_first = reds();
  EXPECT_GT(at_first, 100);
  ClickCell(1, 0);
  ClickCell(0, 0);
  EXPECT_EQ(reds(), at_first);
}

TEST_F(GridEditing, SpacePressesTheButtonOverACell) {
  auto* button = new TButton(form.get());
  button->SetName("PaidButton");
  button->SetParent(form.get());
  int pressed = 0;
  button->OnClick = [&](TObject*) { ++pressed; };
  grid->ControlType().SetText("Paid;CustomEdit;PaidButton");
  grid->LayoutChanged();
  grid->MoveToDataCol(5);
  Key(VK_SPACE);
  EXPECT_EQ(pressed, 1);
}

TEST_F(GridEditing, ControlsLeaveTheFormAlsoWithoutRecords) {
  data->Close();
  auto* place = new TCellEdit(form.get());
  place->SetName("PlaceEdit");
  place->SetParent(form.get());
  grid->ControlType().Add("Place;CustomEdit;PlaceEdit");
  grid->LayoutChanged();
  // The control belongs to the grid even while the dataset is closed, so that it does not stand
  // about on the form. It shows when there is a record to edit.
  EXPECT_EQ(place->Parent(), grid);
  EXPECT_FALSE(place->Visible());
  data->Open();
  grid->SetFocus();
  grid->MoveToDataCol(2);
  EXPECT_TRUE(place->Visible());
  EXPECT_EQ(place->Text(), "1");
}

TEST_F(GridEditing, MemosOpenAWindow) {
  ClickCell(6, 0);
  // The function runs while the window is open, since Key returns only after it has closed. The
  // typed "!" comes before the text, as the caret begins there, and F2 accepts it.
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
      // The question must close before the window gets its next key. Posting the second attempt
      // lets that happen; Yes then drops the change, and the "?" never reaches the field.
      Post(&dialog, [this] {  // still open
        Answer(mrYes);
        TypeKey(VK_ESCAPE);
      });
    });
    TypeKey(VK_ESCAPE);
  });
  ClickCell(6, 0, true);
  EXPECT_EQ(Current("Notes"), "!Note 1");

  data->Edit();
  data->FieldByName("Notes").SetAsString("{\\rtf1 A {\\b bold} jump}");
  data->Post();
  EXPECT_EQ(Cell(6, 0), "A bold jump");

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

TEST_F(GridEditing, TheMemoWindowHasItsOwnSizeUnlessOneIsGiven) {
  const TOwned<TwwMemoDialog> dialog(new TwwMemoDialog(nullptr));
  const auto size = [&] {
    TSize shown;
    AnswerModal([&](TCustomForm& box) {
      shown = {box.Width(), box.Height()};
      TypeKey(VK_ESCAPE);
    });
    dialog->Execute();
    return std::pair(shown.Width, shown.Height);
  };
  EXPECT_EQ(size(), std::pair(561, 396));
  dialog->SetDlgWidth(400);
  EXPECT_EQ(size(), std::pair(400, 396));
  // With -1 as its left edge the window no longer takes the width of 400 that was given to it.
  dialog->SetDlgLeft(-1);
  EXPECT_EQ(size(), std::pair(561, 395));
}

TEST_F(GridEditing, NobodyWritesAMemoThatCannotBeKept) {
  data->Close();
  data->SetReadOnly(true);
  data->Open();
  ClickCell(6, 0);
  AnswerModal([](TCustomForm& box) {
    EXPECT_TRUE(dynamic_cast<TwwMemoDlg&>(box).Memo->ReadOnly());
    TypeKey(VK_F2);
  });
  Key(VK_F2);
}

TEST_F(GridEditing, WhatTheProgramPutsIntoAMemoIsNoChange) {
  const TOwned<TwwMemoDialog> dialog(new TwwMemoDialog(nullptr));
  // The text is put in before the user sees the window, so it counts as the starting point. OK
  // stays disabled, and Escape closes without a question.
  dialog->OnInitDialog = [](TwwMemoDlg* window) { window->Memo->SetText("Today: "); };
  AnswerModal([](TCustomForm& box) {
    EXPECT_FALSE(dynamic_cast<TwwMemoDlg&>(box).OKBtn->Enabled());
    TypeKey(VK_ESCAPE);  // and no question
  });
  EXPECT_FALSE(dialog->Execute());
}

TEST_F(GridEditing, AMemoWindowLosesNoText) {
  const TOwned<TwwMemoDialog> dialog(new TwwMemoDialog(nullptr));
  dialog->SetDataSource(source.get());
  dialog->SetDataField("Class");
  bool asked = false;
  AnswerModal([&](TCustomForm& box) {
    // Unlike a text from OnInitDialog, this one comes while the window is open and counts as a
    // change, so Escape must ask before it is lost.
    dynamic_cast<TwwMemoDlg&>(box).Memo->SetText("from a button of the program");
    AnswerModal([&](TCustomForm& question) { asked = true, question.SetModalResult(mrYes); });
    TypeKey(VK_ESCAPE);
  });
  EXPECT_FALSE(dialog->Execute());
  EXPECT_TRUE(asked);

  const auto most = static_cast<std::size_t>(data->FieldByName("Class").Size());
  AnswerModal([&](TCustomForm& box) {
    dynamic_cast<TwwMemoDlg&>(box).Memo->SelectAll();
    TypeText(std::string(most, 'x') + "y");
    TypeKey(VK_F2);
  });
  EXPECT_TRUE(dialog->Execute());
  EXPECT_EQ(Current("Class"), std::string(most, 'x')) << "the window took no more";

  AnswerModal([&](TCustomForm&) {
    // The dataset goes away under the open window, so F2 has no field to write to. Execute must
    // throw then, as a plain result would let the caller believe that the text was stored.
    data->Close();
    TypeText("y");
    TypeKey(VK_F2);
  });
  EXPECT_THROW(dialog->Execute(), EDatabaseError) << "nothing was kept";
}

TEST_F(GridEditing, AMemoDialogMayEndInItsOwnEvents) {
  for (auto event : {&TwwMemoDialog::OnInitDialog, &TwwMemoDialog::OnCloseDialog}) {
    const TRef<TwwMemoDialog> dialog = new TwwMemoDialog(nullptr);
    // The handler frees the dialog while Execute is still running in it. Execute must not touch
    // the object afterwards, and the reference, which does not own it, turns empty.
    dialog.Get()->*event = [&](TwwMemoDlg*) { dialog->Free(); };
    Answer(mrCancel);
    EXPECT_FALSE(dialog->Execute());
    EXPECT_FALSE(dialog);
  }
}

TEST_F(GridEditing, AMemoOpensAboveAFormThatStaysOnTop) {
  const TOwned<TwwMemoDialog> dialog(new TwwMemoDialog(nullptr));
  for (const TFormStyle style : {fsNormal, fsStayOnTop}) {
    form->SetFormStyle(style);
    AnswerModal([style](TCustomForm& box) {
      EXPECT_EQ(box.FormStyle(), style);
      TypeKey(VK_ESCAPE);
    });
    dialog->Execute();
  }
}

TEST_F(GridEditing, LinksOpenPagesAndNothingElse) {
  TTestShell shell;
  const auto open = [&](const char* link) {
    data->Edit();
    data->FieldByName("Page").SetAsString(link);
    data->Post();
    ClickCell(0, 0);
    // Scrolling brings column 7 into view for the click that follows.
    grid->SetLeftCol(3);
    ClickCell(7, 0);
    // Taking the list away empties it, so a link that opens nothing gives an empty string instead
    // of the one opened before.
    return shell.Opened.empty() ? std::string() : std::exchange(shell.Opened, {}).back();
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
  data->Cancel();

  // The editor's last text belongs to another cell and must not come along.
  ClickCell(3, 1);
  // The 7 goes into Money of the second record, and the third is then filled from it. Its other
  // columns must come from that record too, and not from the text that the editor held last.
  TypeText("7");
  Key(VK_DOWN);
  Key(VK_HOME);
  grid->DittoAttributes().SetShortCutDittoRecord(ShortCut('R', {ssCtrl}));
  Key('R', {ssCtrl});
  EXPECT_FALSE(grid->InplaceEditor()->Visible()) << "it opens no cell";
  Key(VK_DOWN);
  EXPECT_EQ(Cell(0, 2), "Class 2");
  EXPECT_EQ(Cell(2, 2), "2");
}

// What is typed comes into its own cell, however one leaves it, and into no other.
TEST_F(GridEditing, EveryTextFindsItsCell) {
  const char* names[] = {"Class", "Place", "Money", "Horse"};
  const int columns[] = {0, 2, 3, 1};
  // The record is found by its date and not by its row, because rows scroll and the list is read
  // anew in between.
  std::map<std::string, std::map<std::string, std::string>> expected;  // by date, which nobody changes
  for (; !data->Eof(); data->Next())
    for (const char* name : names) expected[Current("Date")][name] = Current(name);
  data->First();
  grid->SetKeyOptions({});
  grid->DittoAttributes().SetShortCutDittoField(ShortCut('D', {ssCtrl}));

  // The fixed seed repeats the same steps in each run, so the step number in a failure leads back
  // to the same place.
  std::mt19937 random(11);
  const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  const int keys[] = {VK_UP, VK_DOWN, VK_TAB, VK_PRIOR, VK_NEXT, VK_RETURN};
  for (int step = 0; step < 600; ++step) {
    if (step == 300) grid->SetOptions(grid->Options() + TwwDBGridOptions{dgAlwaysShowEditor});
    const int row = pick(grid->DataLink()->RecordCount()), column = pick(4);
    ClickCell(columns[column], row);
    auto& cell = expected[Current("Date")][names[column]];
    if (pick(4) == 0) Key(VK_F2);
    // 0 types a text and takes it back with Escape, 1 to 3 type one that must stay, 4 copies the
    // value from above and 5 leaves the cell as it is. The expected value changes only for 1 to 4.
    if (const int what = pick(6); what < 4) {
      const std::string text = std::to_string(1 + pick(900));
      Key(VK_F2);
      dynamic_cast<TCustomEdit&>(*form->ActiveControl()).SelectAll();
      TypeText(text);
      if (what)
        cell = text;
      else
        Key(VK_ESCAPE);
    } else if (what == 4) {
      std::string above;
      // The value above is asked for before the key changes anything. In the first record there is
      // none, and the expected value stays.
      if (grid->GetPriorRecordValue(names[column], above)) cell = above;
      Key('D', {ssCtrl});
    }
    // The cell is left by the focus, by the program moving, ending or rereading the record, or, in
    // two cases of six, by one of the keys above.
    switch (pick(6)) {
      case 0: other->SetFocus(); break;
      case 1: data->Next(); break;
      case 2: data->CheckBrowseMode(); break;
      case 3: data->Refresh(); break;
      default: Key(keys[pick(6)]);
    }
    Settle();
    if (data->State() == dsEdit) data->Post();
    for (int i = 0; i < grid->DataLink()->RecordCount(); ++i) {
      // Current reads the row that is active, so each row in view is made active for one turn. All
      // of them are checked, since a text in the wrong cell may be in a row that was not touched.
      TActiveRow active(*grid->DataLink(), i);
      for (const char* name : names)
        ASSERT_EQ(Current(name), expected[Current("Date")][name]) << "step " << step << ", " << name << ", row " << i;
    }
  }
}

// Pictures show in cells, also those that another table has, and nobody types into them.
TEST(GridPictures, ShowAndStay) {
  const TOwned<TMemoryDataSet> horses(new TMemoryDataSet(nullptr)), results(new TMemoryDataSet(nullptr));
  TBitmap red(20, 20);
  red.Canvas()->FillRect({0, 0, 20, 20}, clRed);
  TMemoryStream file;
  red.SaveToStream(file);
  // A TIFF begins with 8 bytes that end in the place of its directory. The 400 pixels of 3 bytes
  // take the next 1200, so the directory stands at 1208.
  std::string tiff = LowFirst(0x2A4949, 4) + LowFirst(8 + 1200, 4);
  for (int i = 0; i < 400; ++i) tiff += LowFirst(0xFF, 3);
  tiff += LowFirst(7, 2);
  for (const std::uint32_t tag : {256, 257, 258, 259, 262, 273, 277}) {  // 20 x 20, of 3 samples from byte 8 on
    const std::map<std::uint32_t, std::uint32_t> values{{256, 20}, {257, 20}, {259, 1}, {262, 2}, {277, 3}};
    // An entry has 12 bytes: tag, type, count and value. The two tags missing in the map both need
    // 8: the bits of a sample (258) and the place where the pixels begin (273).
    tiff += LowFirst(tag, 2) + LowFirst(4, 2) + LowFirst(1, 4) + LowFirst(values.contains(tag) ? values.at(tag) : 8, 4);
  }
  horses->FieldDefs().Add({"Num", ftInteger});
  horses->FieldDefs().Add({"Photo", ftGraphic});
  horses->AddRecord({1, file.Bytes()});
  horses->AddRecord({2, "no picture"});
  horses->AddRecord({4, tiff});
  horses->Open();
  results->FieldDefs().Add({"Num", ftInteger});
  // Row 2 finds a picture that cannot be read, row 3 finds no horse at all, and rows 1 and 4 share
  // one. The fifth leads to the TIFF, which must show as much red as the bitmap.
  for (int i : {1, 2, 3, 1, 4}) results->AddRecord({i});
  const TOwned<TIntegerField> number(new TIntegerField(nullptr));
  const TOwned<TBlobField> photo(new TBlobField(nullptr, ftGraphic));
  number->SetFieldName("Num");
  number->SetDataSet(results.get());
  photo->SetFieldName("Picture");
  photo->SetFieldKind(fkLookup);
  photo->SetKeyFields("Num");
  photo->SetLookupDataSet(horses.get());
  photo->SetLookupKeyFields("Num");
  photo->SetLookupResultField("Photo");
  photo->SetDataSet(results.get());
  results->Open();

  const TOwned<TForm> form(New<TForm>(nullptr));
  const TOwned<TDataSource> source(new TDataSource(nullptr));
  auto* grid = new TwwDBGrid(form.get());
  grid->SetParent(form.get());
  grid->SetBounds(0, 0, 300, 200);
  grid->SetUseTFields(false);
  const auto reds = [&](int row) {
    const TRect cell = grid->CellRect(2, row).Moved(1, 1);
    return CountPixels(PictureOf(*grid), cell, clRed);
  };
  source->SetDataSet(results.get());
  grid->Selected().SetText("Num\t5\r\nPicture\t20");
  grid->ControlType().SetText("Picture;Bitmap;Original Size");
  grid->SetDataSource(source.get());
  form->Show();
  EXPECT_GT(reds(1), 200);
  EXPECT_EQ(reds(2), 0);
  EXPECT_EQ(reds(3), 0);
  EXPECT_EQ(reds(1), reds(4));
  EXPECT_EQ(reds(1), reds(5)) << "not only bitmaps";

  source->SetDataSet(horses.get());
  grid->Selected().SetText("Num\t5\r\nPhoto\t20");
  grid->ControlType().SetText("");
  grid->LayoutChanged();
  grid->SetFocus();
  grid->MoveToDataCol(1);
  // CanEditShow refuses a BLOB, so letters and F2 have no editor to go to. The bytes must be the
  // same afterwards, and no error may have been reported on the way.
  TypeText("x");
  TypeKey(VK_F2);
  TypeText("x");
  TypeKey(VK_DOWN);
  horses->First();
  EXPECT_EQ(horses->FieldByName("Photo").AsString(), file.Bytes());
  EXPECT_THAT(TakeErrors(), testing::IsEmpty());
}

TEST_F(GridEditing, PictureMasksHoldWhileTyping) {
  grid->PictureMasks().SetText("Class\t###-####\tT\tT");
  std::vector<bool> checks;
  grid->OnCheckValue = [&](TObject*, bool fits) { checks.push_back(fits); };
  Key(VK_F2);
  // Opening the cell may already have checked its old text. The list is emptied so that its first
  // entry belongs to the first typed digit, which does not fill the mask yet.
  checks.clear();
  TypeText("555");
  EXPECT_EQ(grid->InplaceEditor()->Text(), "555-");
  TypeText("x1234");
  EXPECT_EQ(grid->InplaceEditor()->Text(), "555-1234");
  EXPECT_EQ(ShownHint(), "That character does not fit here.");
  EXPECT_FALSE(checks.front());
  EXPECT_TRUE(checks.back());
  Key(VK_DOWN);
  EXPECT_EQ(Cell(0, 0), "555-1234");
  // Each character is a step of its own under a mask: undoing "12" leaves "1", and the 3 makes it
  // "13".
  TypeText("12");
  Key('Z', {ssCtrl});
  TypeText("3");
  EXPECT_EQ(grid->InplaceEditor()->Text(), "13") << "undone is the last one only";
  EXPECT_TRUE(grid->ContainsFocus());
  Key(VK_ESCAPE);
  EXPECT_EQ(Current("Class"), "Class 2");
}

TEST_F(GridEditing, AMaskTakesTheDecimalSignOfTheCountry) {
  grid->PictureMasks().SetText("Money\t*#[.#[#]]\tT\tT");
  for (const char* country : {"en_US", "de_DE"}) {
    Locale() = LocaleOf(country);
    ClickCell(3, 0);
    // FloatToStr writes "85,25" for Germany, so the dot in the mask must stand for the decimal
    // sign of the locale and not for a dot.
    TypeText(FloatToStr(85.25));
    Key(VK_DOWN);
    data->First();
    EXPECT_EQ(data->FieldByName("Money").AsFloat(), 85.25) << country;
    data->Edit();
    data->FieldByName("Money").Clear();
    data->Post();
  }
  // The locale was assigned directly, so nothing puts it back at the end of the scope.
  Locale() = TLocale();
}

// Another copy of the program has changed it: the first edit is refused, and works when all is read anew.
class TChangedElsewhere : public TMemoryDataSet {
 public:
  TChangedElsewhere() : TMemoryDataSet(nullptr) {
    OnEditError = [this](TDataSet*, EDatabaseError&, TDataAction& action) {
      // The flag goes first, because daRetry calls InternalEdit again and it would throw once
      // more. Between the two attempts Refresh reads all records anew, which is the moment when an
      // open cell could lose its text.
      changed_ = false;
      Refresh();
      action = daRetry;
    };
  }

 protected:
  void InternalEdit() override {
    if (changed_) throw EDatabaseError("changed elsewhere");
    TMemoryDataSet::InternalEdit();
  }

 private:
  bool changed_ = true;
};

TEST_F(GridEditing, ARecordReadAnewUnderTheFirstKeyLosesNone) {
  const TOwned<TChangedElsewhere> shared(new TChangedElsewhere);
  shared->FieldDefs().Add({"Horse", ftString, 10});
  shared->AddRecord({"Star"});
  shared->Open();
  source->SetDataSet(shared.get());
  grid->Selected().SetText("Horse\t8\tHorse");
  ClickCell(0, 0);
  horse->SelectAll();
  TypeText("Luna");
  Key(VK_TAB);
  shared->First();
  EXPECT_EQ(shared->FieldByName("Horse").AsString(), "Luna");
  // The fixture's source outlives the dataset made here, so it gets the old one back before this
  // one is freed.
  source->SetDataSet(data.get());
}

TEST_F(GridEditing, ARecordReadAnewUnderTheFirstKeyKeepsItsCellOpenAndMarked) {
  // "Ace" sorts before "Star" and moves it down a row, while "Zoe" leaves it where it is. Where
  // the text was all marked, "let" replaces it; with the caret behind it the result is "Starlet".
  // CanEditModify remembers which it was and restores it after the record is read anew.
  struct {
    const char* Added;  // by the other copy, before or behind it
    bool Behind;        // the caret stands behind the text
    const char* Stored;
  } cases[] = {{"Zoe", false, "let"}, {"Ace", false, "let"}, {"Zoe", true, "Starlet"}, {"Ace", true, "Starlet"}};
  for (const auto& one : cases) {
    const TOwned<TChangedElsewhere> shared(new TChangedElsewhere);
    shared->FieldDefs().Add({"Name", ftString, 10});
    shared->SetIndexFieldNames("Name");
    for (const char* name : {"Fox", "Star"}) shared->AddRecord({name});
    shared->Open();
    source->SetDataSet(shared.get());
    grid->Selected().SetText("Name\t8\tName");
    ClickCell(0, 1);
    Key(VK_F2);
    if (one.Behind) Key(VK_END);
    shared->AddRecord({one.Added});
    TypeText("let");
    shared->CheckBrowseMode();
    EXPECT_EQ(shared->FieldByName("Name").AsString(), one.Stored) << one.Added;
    source->SetDataSet(data.get());
  }
}

TEST_F(GridEditing, AWordTypedIntoACellIsOneStepToUndo) {
  Key(VK_F2);
  Key(VK_END);
  // Without a mask, letters typed one after the other make one step, so a single undo takes back
  // all three.
  TypeText("abc");
  EXPECT_EQ(grid->InplaceEditor()->Text(), "Class 1abc");
  Key('Z', {ssCtrl});
  EXPECT_EQ(grid->InplaceEditor()->Text(), "Class 1");
  Key(VK_ESCAPE);
}

TEST_F(GridEditing, AfterEscapeTypingReplacesTheTextAsBefore) {
  for (const TwwDBGridOptions always : {TwwDBGridOptions{}, {dgAlwaysShowEditor}}) {
    grid->SetOptions(grid->Options() + always);
    ClickCell(0, 1);
    TypeText("Slip");
    Key(VK_ESCAPE);
    // Escape leaves the cell with its old text, which must be all marked again; otherwise "Moon"
    // would be added to "Class 2".
    TypeText("Moon");
    Key(VK_TAB);
    EXPECT_EQ(Current("Class"), "Moon") << always.Bits();
    data->Cancel();
  }
}

}  // namespace
