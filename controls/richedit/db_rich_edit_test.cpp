/*
 * Drives the rich edit as a user and a program would, with keys, mouse, clipboard, menus and
 * dialogs, and checks what is shown, what the field then holds and which state the dataset is in.
 * The form, the edit, the table with its source, and a button to take the focus away come from
 * RichEditForm; Bind ties the edit to one field of the current record. A dialog or box blocks
 * until it is answered, so its answer is prepared before the step that opens it. What boxes said
 * is checked through messages, and what failed through TakeErrors.
 */
#include "controls/grid/data_grid.h"
#include "controls/richedit/rich_edit_testing.h"
#include "platform/core/files.h"
#include "platform/core/text.h"
#include "platform/ui/clipboard.h"
#include "platform/widgets/edit.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

// --- The field ---------------------------------------------------------------------------------------------

using RichField = RichEditForm;

// The text goes into the field as RTF and comes back from it when the record is left and entered
// again, so this covers letters outside the code page and formats as well as plain letters.
TEST_F(RichField, TypingEditsTheRecordAndPostingKeepsEverything) {
  Bind("Memo");
  EXPECT_EQ(edit.Text(), "Dear diary");
  EXPECT_EQ(table.State(), dsBrowse);
  edit.SetSelection(4, 0);
  TypeText("est");
  Compose(u"\u0142");
  EXPECT_EQ(table.State(), dsEdit);
  table.Post();
  // Four letters typed at 4 leave the caret at 8, and posting must not move it.
  EXPECT_EQ(edit.SelStart(), 8);
  table.Next();
  EXPECT_EQ(edit.Text(), "just words");
  EXPECT_FALSE(edit.CanUndo());
  table.Prior();
  EXPECT_EQ(edit.WideText(), u"Dearest\u0142 diary");
  // The four new letters have moved "diary" from 5 to 9; it must still be bold after the round
  // trip.
  edit.SetSelection(9, 5);
  EXPECT_EQ(edit.SelAttributes().Style(), TFontStyles{fsBold});
}

// With AutoEdit off, neither code nor a key changes the text while the dataset is browsing.
// OnKeyPress runs before that is decided, so a handler that calls Edit lets the very same key
// through.
TEST_F(RichField, TheProgramMayBeginTheEditAtTheFirstKey) {
  source.SetAutoEdit(false);
  Bind("Memo");
  edit.SetSelection(4, 0);
  edit.ReplaceSelection(u"by code");
  edit.SetSelection(4, 0);
  TypeText("x");
  EXPECT_EQ(edit.Text(), "Dear diary");
  edit.OnKeyPress = [&](TObject*, char&) { table.Edit(); };
  Compose(u"\u03A9");
  EXPECT_EQ(edit.WideText(), u"Dear\u03A9 diary");
  table.Cancel();
  EXPECT_EQ(edit.Text(), "Dear diary");
}

// The text must be written to the old field before the link goes over to the new one, because
// afterwards nothing would know where "My " belongs. The undo history ends with the field.
TEST_F(RichField, WhatWasTypedStaysWithItsField) {
  Bind("Memo");
  TypeText("My ");
  edit.SetDataField("Desc");
  EXPECT_EQ(edit.Text(), "Star");
  EXPECT_FALSE(edit.CanUndo());
  table.Post();
  EXPECT_EQ(StoredText(), "My Dear diary");
}

// Switching controls off and on, and setting another field, both announce the record while "My "
// has not been written yet. Loading the memo again at such a notice would lose it.
TEST_F(RichField, TypedTextOutlastsNoticesOfTheSameRecord) {
  Bind("Memo");
  TypeText("My ");
  table.DisableControls();
  table.EnableControls();
  table.FieldByName("Desc").SetAsString("Luna");
  table.Post();
  EXPECT_EQ(StoredText(), "My Dear diary");
}

// A new format alone, without a changed letter, has to count as a change, and so does a text
// loaded through Lines. The first run is checked because "Dear", characters 0 to 4, is what was
// made italic.
TEST_F(RichField, ChangesByCodeAreStoredToo) {
  Bind("Memo");
  edit.SetSelection(0, 4);
  edit.SetSelFontStyle(fsItalic, true);
  table.Post();
  EXPECT_TRUE(ReadRtf(Memo().AsString()).Paragraphs[0].Runs[0].Format.Attributes.Has(caItalic));
  TMemoryStream stream("{\\rtf1 loaded}");
  edit.Lines().LoadFromStream(stream);
  table.Post();
  EXPECT_EQ(StoredText(), "loaded");
}

// The same refusal takes two ways: after a key it is reported as an error of the program, but a
// call by code gets the exception itself. The text stays as it was in both cases.
TEST_F(RichField, AChangeThatALockedRecordRefusesIsNotShown) {
  Bind("Memo");
  table.BeforeEdit = [](TDataSet*) { DatabaseError("Locked"); };
  TypeText("x");
  EXPECT_THAT(TakeErrors(), ElementsAre("Locked"));
  EXPECT_THROW(edit.ReplaceSelection(u"by code"), EDatabaseError);
  EXPECT_EQ(edit.Text(), "Dear diary");
}

// Escape takes back text and bullet together and leaves the edit unmodified. Undo then works as a
// new change: it brings the text again and the following Post stores it.
TEST_F(RichField, EscapeTakesBackAndUndoBringsItAgain) {
  Bind("Memo");
  const TRichText stored = edit.RichText();
  TypeText("An evening. ");
  edit.SetSelBullet(true);
  TypeKey(VK_ESCAPE);
  EXPECT_EQ(edit.RichText(), stored);
  EXPECT_FALSE(edit.Modified());
  TypeKey('Z', Ctrl);
  table.Post();
  EXPECT_EQ(StoredText(), "An evening. Dear diary");
}

// Runs once for a BLOB and once for a string field, which are loaded and written in different ways
// but must keep the same history.
TEST_F(RichField, OnlyAnotherRecordEndsWhatCanBeUndone) {
  for (const char* field : {"Memo", "Desc"}) {
    Bind(field);
    const std::string first = edit.Text();
    TypeText("A ");
    table.Post();
    TypeText("B ");
    table.Cancel();
    // Cancelling goes back to what was posted, "A " and the old text, and is itself a step that
    // Undo can reverse, which gives "A B " below.
    EXPECT_EQ(edit.Text(), "A " + first);
    TypeKey('Z', Ctrl);
    EXPECT_EQ(edit.Text(), "A B " + first) << "what was cancelled";
    while (edit.CanUndo()) TypeKey('Z', Ctrl);
    EXPECT_EQ(edit.Text(), first);
    // Writing the field must not cut off the steps that were undone: they can still be redone
    // after this Post.
    table.Post();
    EXPECT_TRUE(edit.CanRedo());

    table.Insert();
    EXPECT_FALSE(edit.CanUndo() || edit.CanRedo());
    TypeText("new");
    table.Post();
    TypeKey('Z', Ctrl);
    EXPECT_EQ(edit.Text(), "");
    table.Post();
    // The record before this one was left empty as well, so a comparison of contents would find no
    // difference. The history must end because the record is another one.
    table.Insert();  // as empty
    EXPECT_FALSE(edit.CanUndo() || edit.CanRedo());
    // Drops the empty record and goes back to the first, where the next field starts.
    table.Cancel();
    table.First();
  }
}

// Either side alone is enough to protect the text: first the control's own setting with a writable
// field, then the other way round. The key must not even begin an edit.
TEST_F(RichField, ReadOnlyFieldsStayAsTheyAre) {
  Bind("Memo");
  for (const bool own : {true, false}) {
    edit.SetReadOnly(own);
    Memo().SetReadOnly(!own);
    EXPECT_TRUE(edit.GetReadOnly());
    TypeText("x");
    EXPECT_EQ(edit.Text(), "Dear diary");
    EXPECT_EQ(table.State(), dsBrowse);
  }
}

// The field takes 10 characters and holds "Star". A letter outside its code page is refused, and
// so is a paste of 7, as a whole, since 4 + 7 is 11. Return counts as two characters, making 6, so
// only four of the five digits typed after it go in. The click on the button moves the focus,
// which writes the field.
TEST_F(RichField, AStringFieldRefusesWhatItCannotHold) {
  Bind("Desc");
  TypeKey(VK_END);
  Compose(u"\u0142");
  EXPECT_THAT(ShownHint(), HasSubstr("Western European"));
  TypeKey(VK_END);
  SetClipboardText("1234567");
  TypeKey('V', Ctrl);
  EXPECT_EQ(ShownHint(), "No more than 10 characters fit here.");
  TypeKey(VK_RETURN);
  TypeText("12345");
  Click(button);
  EXPECT_EQ(table.FieldByName("Desc").AsString(), "Star\r\n1234");
}

// The e and the combining accent after it become the one byte E9, and the thin space an ordinary
// one. The next e is written as \x65 because a plain e would be read as another digit of the
// hexadecimal escape.
TEST_F(RichField, AStringFieldTakesALetterAndItsAccentAsOne) {
  Bind("Desc");
  edit.SelectAll();
  SetClipboardWideText(u"Rene\u0301e\u2009!");
  TypeKey('V', Ctrl);
  Click(button);
  EXPECT_EQ(table.FieldByName("Desc").AsString(), "Ren\xE9\x65 !");
}

// Text set by code is not measured when it is put in, only when it is written. Leaving the control
// then fails, and the focus has to come back so that the user can shorten the text.
TEST_F(RichField, AFailedWriteKeepsTextAndFocus) {
  Bind("Desc");
  edit.ReplaceSelection(u"Far too long a ");
  Click(button);
  EXPECT_THAT(TakeErrors(), ElementsAre("No more than 10 characters fit here."));
  EXPECT_TRUE(edit.Focused());
  EXPECT_EQ(edit.Text(), "Far too long a Star");
  // Removes "too long a ", 11 characters from 4 on; the 8 that are left fit.
  edit.SetSelection(4, 11);
  edit.ClearSelection();
  table.Post();
  EXPECT_EQ(table.FieldByName("Desc").AsString(), "Far Star");
}

// The RTF breaks off inside a bold group, so only a part of it can be shown. Writing that part
// back would destroy the rest, hence the question before a change.
TEST_F(RichField, ADamagedTextIsNotWrittenOverUnasked) {
  const std::string cut = "{\\rtf1 The start {\\b and";
  table.Edit();
  Memo().SetAsString(cut);
  table.Post();
  Bind("Memo");
  EXPECT_EQ(edit.Text(), "The start and");
  AnswerBox("NoButton");
  TypeText("x");
  AnswerBox("NoButton");
  edit.ReplaceSelection(u"by code");
  EXPECT_EQ(edit.Text(), "The start and");
  // After two refusals, one for a key and one for code, leaving the edit state must find nothing
  // to write.
  table.CheckBrowseMode();
  EXPECT_EQ(Memo().AsString(), cut);
  AnswerBox("YesButton");
  TypeText("y");
  // The consent given for "y" covers "z" too, so there are three questions in all: two refused and
  // one accepted.
  TypeText("z");
  table.Post();
  EXPECT_EQ(StoredText(), "yzThe start and");
  EXPECT_THAT(messages, SizeIs(3));
}

// A dataset whose BLOBs can be made unreadable at will. It counts each attempt to open one, in
// whatever mode, and also those that fail.
struct TBrokenBlobs : TMemoryDataSet {
  using TMemoryDataSet::TMemoryDataSet;
  std::unique_ptr<TStream> CreateBlobStream(TBlobField& field, TBlobStreamMode mode) override {
    ++reads;
    if (broken) DatabaseError("Lost block");
    return TMemoryDataSet::CreateBlobStream(field, mode);
  }
  int reads = 0;
  bool broken = true;
};

TEST_F(RichField, AFailedLoadIsShownAndNeverStored) {
  auto& broken = *new TBrokenBlobs(form.get());
  broken.FieldDefs().Add({"Memo", ftMemo});
  // The record can only be stored while BLOBs work, so they break after Open.
  broken.broken = false;
  broken.AddRecord({FirstText});
  broken.Open();
  broken.broken = true;
  source.SetDataSet(&broken);
  Bind("Memo");
  // Taken after the first failed load. Neither the key nor the painting below may try again, or
  // every repaint would repeat the error.
  const int reads = broken.reads;
  TypeText("x");
  PictureOf(*form);
  EXPECT_EQ(edit.Text(), "(Lost block)");
  EXPECT_EQ(broken.State(), dsBrowse);
  EXPECT_EQ(broken.reads, reads);
  broken.broken = false;
  // On a text that failed to load, Return fetches it again and does not add a line.
  TypeKey(VK_RETURN);
  EXPECT_EQ(edit.Text(), "Dear diary");
}

// Binding alone must not fetch the BLOB: the label stands in its place until something paints the
// control.
TEST_F(RichField, WithoutAutoDisplayPaintingLoads) {
  edit.SetAutoDisplay(false);
  Bind("Memo");
  EXPECT_EQ(edit.Text(), "(Memo)");
  PictureOf(*form);
  EXPECT_EQ(edit.Text(), "Dear diary");
}

// When the parent changes, "My " exists only in the control, so the move must carry it along and
// not load the field again.
TEST_F(RichField, AnotherParentKeepsWhatWasTyped) {
  Bind("Memo");
  TypeText("My ");
  auto* panel = new TCustomControl(form.get());
  panel->SetParent(form.get());
  edit.SetParent(panel);
  table.Post();
  EXPECT_EQ(StoredText(), "My Dear diary");
}

// The edit is not bound here. The grid finds it by the name given in ControlType, lays it over the
// cell and ties it to the field. A letter typed into the grid ends up in the edit, and the down
// key goes on to the next record, since the edit has not asked for navigation keys.
TEST_F(RichField, OverTheCellsOfAGrid) {
  edit.SetName("Writer");
  auto& grid = *new TwwDBGrid(form.get());
  grid.SetParent(form.get());
  grid.SetBounds(10, 10, 400, 200);
  grid.ControlType().Add("Memo;RichEdit;Writer");
  grid.SetDataSource(&source);
  grid.SetFocus();
  Settle();
  EXPECT_EQ(grid.AccessibleText(grid.IndicatorOffset(), grid.TitleOffset()), "Dear diary");
  TypeText("My ");
  EXPECT_TRUE(edit.Focused());
  TypeKey(VK_DOWN);
  Settle();
  EXPECT_EQ(edit.Text(), "just words");

  const TRect first = grid.CellRect(grid.IndicatorOffset(), grid.TitleOffset());
  TTestClock clock;
  AnswerModal([&](TCustomForm& editor) {
    // Kept in messages and checked at the end, so that the test also fails if the editor never
    // opens.
    messages.push_back(Part<TwwDBRichEdit>(editor, "RichEdit1").Text());
    editor.Close();
  });
  // The first click goes to the grid, which brings the edit to the cell; the second reaches the
  // edit. Together they must still count as a double click, which opens the full-window editor.
  Click(grid, first.Left + 5, first.Top + 5);
  ClickMouse();
  Settle();
  EXPECT_THAT(messages, ElementsAre("My Dear diary"));
}

// The grid has to paint rows where the edit is not standing, each with its own text and formats.
// The red highlight belongs to the third row only; a red pixel in the first would mean that one
// row's format is left over in another.
TEST_F(RichField, PaintsEveryRowOfAGridWithItsFormats) {
  table.AddRecord({"{\\rtf1{\\colortbl;\\red255\\green0\\blue0;}\\highlight1 red}", ""});
  table.Refresh();
  edit.SetName("Writer");
  auto& grid = *new TwwDBGrid(form.get());
  grid.SetParent(form.get());
  grid.SetBounds(10, 10, 400, 200);
  grid.ControlType().Add("Memo;RichEdit;Writer;T");
  grid.SetDataSource(&source);
  const TBitmap picture = PictureOf(grid);
  EXPECT_GT(CountPixels(picture, grid.CellRect(grid.IndicatorOffset(), grid.TitleOffset() + 2), clRed), 50);
  EXPECT_EQ(CountPixels(picture, grid.CellRect(grid.IndicatorOffset(), grid.TitleOffset()), clRed), 0);
}

// With the focus the edit keeps the window colour for its ground, so that text is edited on a
// plain one; without it the colour of the form shows through.
TEST_F(RichField, ATransparentFrameShowsTheParentWithoutTheFocus) {
  form->SetColor(clAqua);
  edit.Frame().SetEnabled(true);
  edit.Frame().SetTransparent(true);
  EXPECT_EQ(PictureOf(*form).Pixel(200, 100), ColorToRGB(clWindow));
  button.SetFocus();
  EXPECT_EQ(PictureOf(*form).Pixel(200, 100), clAqua);
}

// The 99 line breaks make the text higher than the control, and a click 7 pixels right of the
// client area falls on the scroll bar. Only a transparent edit takes the focus from that.
TEST_F(RichField, ScrollingATransparentTextEntersIt) {
  edit.SetText(std::string(99, '\n'));
  edit.SetScrollBars(ssVertical);
  edit.Frame().SetEnabled(true);
  for (const bool transparent : {false, true}) {
    button.SetFocus();
    edit.Frame().SetTransparent(transparent);
    Click(edit, edit.ClientWidth() + 7, 150);
    EXPECT_EQ(edit.Focused(), transparent);
  }
}

// --- Lines, streams and descriptions -----------------------------------------------------------------------

using RichText = RichEditForm;

TEST_F(RichText, Lines) {
  TwwRichEditStrings& lines = edit.Lines();
  EXPECT_EQ(lines.Count(), 0);
  lines.Add("one");
  lines.Add("three");
  lines.Insert(1, "two");
  // With three lines, 9 is beyond the end: the call is ignored and neither raises nor appends.
  lines.Insert(9, "nowhere");
  lines.Put(0, "ONE");
  lines.Delete(2);
  EXPECT_EQ(lines.Text(), "ONE\r\ntwo\r\n");
  int changes = 0;
  edit.OnChange = [&](TObject*) { ++changes; };
  // Replacing the whole text through Lines is not announced by OnChange, but inserting a line is,
  // exactly once.
  lines.SetText("last");
  EXPECT_EQ(changes, 0);
  lines.Insert(1, "behind");
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(edit.Text(), "last\r\nbehind");
}

// Works through a plain TStrings reference, as general code would, so saving and loading have to
// reach the rich versions and keep the formats.
TEST_F(RichText, WhoKnowsOnlyStringsKeepsTheFormatsToo) {
  edit.Load(ReadRtf(FirstText));
  const TRichText written = edit.RichText();
  TStrings& lines = edit.Lines();
  TMemoryStream stream;
  lines.SaveToStream(stream);
  lines.Clear();
  stream.SetPosition(0);
  lines.LoadFromStream(stream);
  EXPECT_EQ(edit.RichText(), written);

  TStrings more;
  more.SetText("one\r\ntwo");
  // Adding lines may move the selection inside, but must not announce that; any call of the
  // handler fails the test.
  edit.OnSelectionChange = [](TObject*) { ADD_FAILURE(); };
  lines.AddStrings(more);
  EXPECT_EQ(edit.Text(), "Dear diary\r\none\r\ntwo");
}

// The first text fits the Western code page but contains what looks like RTF and must stay
// literal. The second has letters beyond that page and one that takes two UTF-16 units.
TEST_F(RichText, PlainFilesKeepEveryCharacter) {
  const std::string name = TempFileName();
  edit.SetPlainText(true);
  for (const std::u16string text : {u"caf\u00E9 {\\b", u"\u0141\u00F3d\u017A \U0001F434"}) {
    edit.Load(RichTextOf(text));
    edit.Lines().SaveToFile(name);
    edit.Clear();
    edit.Lines().LoadFromFile(name);
    EXPECT_EQ(edit.WideText(), text);
  }
  // The bytes C3 A9 are one é in UTF-8, and are read as that although nothing in the file
  // announces the encoding.
  WriteFile(name, "caf\xC3\xA9");
  edit.Lines().LoadFromFile(name);
  EXPECT_EQ(edit.WideText(), u"caf\u00E9");
  DeleteFile(name);
}

// Reading is limited to two chunks here. The text stops before the group with "z", so no half-read
// group or word appears at its end. The full load has 1 + 3000 + 1 + 1 + 3000 characters, which is
// 6003.
TEST_F(RichText, TheBeginningEndsAtAGroupOfItsLastChunk) {
  const std::string words(3000, 'a');
  TMemoryStream stream("{\\rtf1\\pard{\\b x}" + words + "\\pard y{\\b z}" + words + "}");
  edit.LoadFromStream(stream, false, 2);
  EXPECT_EQ(edit.Text(), "x" + words + "y");
  stream.SetPosition(0);
  edit.LoadFromStream(stream);
  EXPECT_EQ(edit.TextLength(), 6003);

  TwwRichMemoryStream memory;
  // Memory grows by whole steps, so one byte more than a step doubles the capacity, while Bytes
  // returns only what was written.
  memory.WriteAll(std::string(TwwRichMemoryStream::StepSize, 'a'));
  memory.WriteAll("b");
  EXPECT_EQ(memory.Capacity(), 2 * TwwRichMemoryStream::StepSize);
  EXPECT_EQ(memory.Bytes(), std::string(TwwRichMemoryStream::StepSize, 'a') + "b");
}

// Reads a form from its description, writes it out and reads that into a second form. Text,
// formats and options must survive, also where the RTF is given in two pieces.
TEST_F(RichText, DescriptionsHoldIt) {
  TOwned<TForm> first(new TForm(nullptr)), second(new TForm(nullptr));
  ReadDescription(*first, R"(TForm Form
  TwwDBRichEdit View 0 0 40 99 Lines=("{\\rtf1 A {\\b bold}" " step\\par}") PopupOptions=[rpoPopupCopy] PrintMargins.Left=2
      TabStop=no)");
  ReadDescription(*second, WriteDescription(*first));
  auto& view = Part<TwwDBRichEdit>(*second, "View");
  EXPECT_EQ(view.PrintMargins().Left(), 2);
  EXPECT_FALSE(view.TabStop());
  EXPECT_EQ(view.PopupOptions(), TwwRichEditPopupOptions{rpoPopupCopy});
  CopyRichEditContents(view, edit);
  EXPECT_EQ(edit.Text(), "A bold step");
  EXPECT_EQ(edit.RichText(), Part<TwwDBRichEdit>(*first, "View").RichText());
}

// --- Commands ----------------------------------------------------------------------------------------------

struct RichCommands : RichEditForm {
  // Opens the popup by key, closes it without a choice and returns its items in one string: "~"
  // stands before a disabled item, "*" behind a checked one, and "-" is a separator.
  std::string Popup() {
    std::string shown;
    AnswerMenu([&](TPopupMenu& menu) {
      for (TMenuItem* item : menu.Items().ShownItems())
        shown += (item->Enabled() ? "" : "~") + ReplaceText(item->Caption(), "&", "") + (item->Checked() ? "* " : " ");
      menu.CloseMenu();
    });
    TypeKey(VK_APPS);
    Settle();
    return shown;
  }
};

TEST_F(RichCommands, ThePopupFollowsOptionsAndState) {
  SetClipboardText("hay");
  edit.SetText("Star");
  // Nothing is selected, so Cut and Copy are off; objects cannot be inserted because no server is
  // set.
  EXPECT_EQ(Popup(), "Edit - ~Cut ~Copy Paste - Font Bullet Style Paragraph Tabs - Find Replace - ~Insert Object... ");
  edit.SelectAll();
  edit.SetReadOnly(true);
  EXPECT_EQ(Popup(), "View - ~Cut Copy ~Paste - Find ");
  edit.SetReadOnly(false);
  edit.SetPopupOptions({rpoPopupBold, rpoPopupReplace});
  ChooseFromMenu("Bold");
  TypeKey(VK_APPS);
  Settle();
  EXPECT_EQ(Popup(), "Bold* - Replace ");
  // Unlike a read-only edit, one that merely waits for the program to begin the edit keeps its
  // items and only disables them.
  source.SetAutoEdit(false);
  Bind("Memo");
  EXPECT_EQ(Popup(), "~Bold - ~Replace ");
}

TEST_F(RichCommands, FormatsChangeOnlyTheirPart) {
  edit.Load(ReadRtf("{\\rtf1{\\colortbl;\\red255\\green0\\blue0;}{\\cf1\\i red} plain}"));
  edit.SelectAll();
  edit.SetSelFontStyle(fsBold, true);
  // For a mixed selection only what all of it shares is reported: "red" is also italic, " plain"
  // is not.
  EXPECT_EQ(edit.SelAttributes().Style(), TFontStyles{fsBold});
  AnswerDialog("Comic Neue");
  edit.ExecuteFontDialog();
  edit.SetSelBackColor(clYellow);
  // Setting a highlight drops the selection, so "red" has to be selected again before its colour
  // is read and removed.
  EXPECT_FALSE(edit.HasSelection());
  edit.SetSelection(0, 3);
  EXPECT_EQ(edit.GetSelBackColor(), clYellow);
  edit.SetSelBackColor(NoHighlight);
  const auto& runs = edit.RichText().Paragraphs[0].Runs;
  ASSERT_THAT(runs, SizeIs(2));
  EXPECT_EQ(std::tuple(runs[0].Format.Color, runs[0].Format.BackColor), std::tuple(clRed, clNone));
  EXPECT_EQ(std::tuple(runs[1].Format.Color, runs[1].Format.BackColor), std::tuple(clWindowText, clYellow));
  EXPECT_EQ(std::tuple(runs[1].Format.Face, runs[1].Format.Size), std::tuple("Comic Neue", 240));
}

// A bullet brings an indent and takes it away again. An offset that was set while the bullet
// stood, here 300, is not the bullet's and stays.
TEST_F(RichCommands, ABulletGoesWithItsOwnIndentOnly) {
  edit.SetSelBullet(true);
  edit.SetSelBullet(false);
  EXPECT_EQ(edit.SelParagraph(), TParaFormat());
  edit.SetSelBullet(true);
  edit.SetParagraphFormat({rpoOffset}, "", false, 300);
  edit.SetSelBullet(false);
  EXPECT_EQ(edit.SelParagraph(), (TParaFormat{.Offset = 300}));
}

// A bitmap on the clipboard blocks pasting even when RTF lies beside it, for both paste keys, and
// a hint says why. Once a metafile is there too, the RTF is taken, once for each key.
TEST_F(RichCommands, WhatStandsBesideABitmapIsPastedOnlyWithAMetafile) {
  SetClipboardBitmap(TBitmap(4, 4));
  EXPECT_FALSE(edit.CanPaste());
  AddClipboardData("Rich Text Format", "{\\rtf1 cell}");
  EXPECT_FALSE(edit.CanPaste());
  TypeKey('V', Ctrl);
  EXPECT_THAT(ShownHint(), HasSubstr("Pictures"));
  TypeKey(VK_INSERT, {ssShift});
  EXPECT_EQ(edit.Text(), "");
  AddClipboardData("Metafile", "lines");
  EXPECT_TRUE(edit.CanPaste());
  TypeKey('V', Ctrl);
  TypeKey(VK_INSERT, {ssShift});
  EXPECT_EQ(edit.Text(), "cellcell");
}

TEST_F(RichCommands, Measurements) {
  // 1.3 lies between the eighths 1.25 and 1.375 and goes to the upper one; -0.25 is an eighth
  // already, and a negative zero loses its sign.
  EXPECT_EQ(edit.FormatMeasurementRounded(0, 1.3), "1.375''");
  EXPECT_EQ(edit.FormatMeasurementRounded(0, -0.25), "-0.25''");
  EXPECT_EQ(edit.FormatMeasurementRounded(0, -0.0), "0''");
  EXPECT_EQ(edit.MeasurementToTwips("0.3''"), 432);
  EXPECT_THROW(edit.MeasurementToTwips("''"), EConvertError);
  edit.SetMeasurementUnits(muCentimeters);
  // An inch counts as 2.537 cm here, which makes 1440 twips. One centimetre is then 567.6, of
  // which 567 remain, and 720 twips are 1.2685 cm, shown as 1.3.
  EXPECT_EQ(edit.MeasurementToTwips("1 cm"), 567);
  EXPECT_EQ(edit.MeasurementToTwips("2.537"), 1440);
  EXPECT_EQ(edit.FormatMeasurementRounded(0, edit.TwipsToMeasurement(720)), "1.3 cm");
}

TEST_F(RichCommands, ARoundOfSearchingEndsWhereItBegan) {
  edit.SetText("Dear diary, dear pony, DEAR me");
  // The word stands at 0, 12 and 23. From caret 5 the search passes the end and finds 0 last; one
  // more Return must report the end of the round and not begin another.
  for (const auto& [caret, found] : {std::pair(0, std::vector{0, 12, 23}), {5, {12, 23, 0}}}) {
    edit.SetSelection(caret, 0);
    TypeKey('F', {ssCtrl});
    // While the dialog has the focus the match must stay visible in the edit, so the selection is
    // not hidden, and the dialog stands below the caret's line.
    EXPECT_FALSE(edit.HideSelection());
    const TRect line = edit.CharRect(caret).Moved(edit.ClientToScreen({0, 0}));
    EXPECT_GE(edit.FindDialog().Form()->Top(), line.Bottom);
    TypeText("dear");
    for (const int place : found) {
      TypeKey(VK_RETURN);
      EXPECT_EQ(edit.SelStart(), place);
    }
    AnswerBox("OkButton");
    TypeKey(VK_RETURN);
    TypeKey(VK_ESCAPE);
    EXPECT_TRUE(edit.HideSelection());
  }
  EXPECT_THAT(messages, ElementsAre("No more matches found", "No more matches found"));
  EXPECT_EQ(edit.SearchText("dear", 0, 20, {}), 12);
}

// Replacements that contain the search text, such as "aa" for "a", would never end if they were
// searched again. The carets make the round start in the middle, inside a match (4 in "ab ab ab")
// or at the end, and every match must still be met. A single Undo takes all of it back.
TEST_F(RichCommands, ReplaceAllMeetsEveryMatchOnce) {
  const struct {
    const char *Text, *From, *To, *Result;
    int Caret;
  } cases[] = {{"aaaa", "a", "b", "bbbb", 0},
               {"aaaa", "a", "aa", "aaaaaaaa", 2},
               {"ab ab ab", "ab", "", "  ", 4},
               {"a-a-a", "a", "aba", "aba-aba-aba", 5}};
  for (const auto& one : cases) {
    edit.SetText(one.Text);
    edit.SetSelection(one.Caret, 0);
    edit.ExecuteReplaceDialog();
    TCustomForm& dialog = *edit.ReplaceDialog().Form();
    Part<TCustomRichEdit>(dialog, "FindText").SetText(one.From);
    Part<TCustomRichEdit>(dialog, "ReplaceText").SetText(one.To);
    AnswerBox("OkButton");
    Click(Part<TButton>(dialog, "ReplaceAllButton"));
    EXPECT_EQ(edit.Text(), one.Result);
    edit.Undo();
    EXPECT_EQ(edit.Text(), one.Text);
  }
}

// The selected word, 6 letters long, becomes the text to find without being typed, and Tab leads
// to the replacement.
TEST_F(RichCommands, AnyLettersAreFoundAndReplaced) {
  edit.ReplaceSelection(u"\u017Arebi\u0119 Luna, \u017Arebi\u0119");
  edit.SetSelection(0, 6);
  edit.ExecuteReplaceDialog();
  TypeKey(VK_TAB);
  Compose(u"\u03A9");
  TypeText("mega");
  AnswerBox("OkButton");
  Click(Part<TButton>(*edit.ReplaceDialog().Form(), "ReplaceAllButton"));
  EXPECT_EQ(edit.WideText(), u"\u03A9mega Luna, \u03A9mega");
}

// Size and style differ within the selection, so the dialog has no single value for them and must
// leave them alone. The heading keeps \fs40, which is 40 half points or 400 twips.
TEST_F(RichCommands, TheFontDialogChangesOnlyWhatWasChangedInIt) {
  edit.Load(ReadRtf("{\\rtf1 {\\fs24 small}{\\b\\fs40 HEADING}{\\i\\fs24\\super leaning}}"));
  edit.SelectAll();
  AnswerDialog("Comic Neue");
  edit.ExecuteFontDialog();
  const auto& runs = edit.RichText().Paragraphs[0].Runs;
  ASSERT_THAT(runs, SizeIs(3));
  for (const TTextRun& run : runs) EXPECT_EQ(run.Format.Face, "Comic Neue");
  EXPECT_EQ(std::pair(runs[1].Format.Size, runs[1].Format.Attributes), std::pair(400, TCharAttributes{caBold}));
  EXPECT_EQ(runs[2].Format.Attributes, TCharAttributes{caItalic});
}

TEST_F(RichCommands, LinksOpenOnlyPagesAndLetters) {
  TTestShell shell;
  TTestClock clock;
  edit.SetAutoURLDetect(true);
  edit.Load(ReadRtf(
      R"({\rtf1 see https://example.org/\u324? {\field{\*\fldinst HYPERLINK "file:///bin/sh"}{\fldrslt here}}})"));
  const auto at = [&](int position) { return edit.CharRect(position).TopLeft() + TPoint{2, 5}; };
  const auto click = [&](int position) { clock.Advance(1000), Click(edit, at(position).X, at(position).Y); };
  int asked = 0;
  edit.OnURLOpen = [&](TObject*, const std::string&, bool& use_default) { use_default = ++asked != 3; };
  DragMouse(edit, at(1), at(8));
  // The first click opens the address, with its ń as UTF-8 in percent form. The second is on
  // "here", which points to a file and is asked about but not opened; the third is refused by the
  // handler. The drag before them must not count as a click, and the clock moves on so that no two
  // make a double click.
  for (const int position : {8, 27, 8}) click(position);
  EXPECT_EQ(asked, 3);
  EXPECT_THAT(shell.Opened, ElementsAre("https://example.org/%C5%84"));
}

// --- Objects -----------------------------------------------------------------------------------------------

struct TDrawings : TObjectServer {
  // An object that notes in a log what is asked of it. Open returns this same one for whatever
  // data it gets, so a test can look into it; the server is in force for as long as the TDrawings
  // lives.
  struct TDrawing : TEmbeddedObject {
    std::string UserType() const override { return "Drawing"; }
    std::vector<TObjectVerb> Verbs() const override { return {{"Edit", 0}, {"Play", 7}, {"Hide", -3}, {"Late", 9}}; }
    void DoVerb(int number) override { log += std::to_string(number) + " "; }
    TObjectLink* Link() override { return link; }
    bool ShowProperties(const std::string& caption, const std::string&, TwwOleUILinkInfo* info) override {
      if (info) in_dialog(*info);
      return log += caption, true;
    }
    std::string log;
    TObjectLink* link = nullptr;
    std::function<void(TwwOleUILinkInfo&)> in_dialog;
  };
  TDrawings() { SetObjectServer(this); }
  ~TDrawings() override { SetObjectServer(nullptr); }
  std::shared_ptr<TEmbeddedObject> Open(const std::string&) override { return drawing; }
  TChoice AskForObject() override { return {"{\\object\\objemb{\\*\\objdata 01}}", true}; }
  std::shared_ptr<TDrawing> drawing = std::make_shared<TDrawing>();
};

TEST_F(RichCommands, ObjectsNeedAServer) {
  Bind("Memo");
  edit.SetPopupOptions({rpoPopupCopy});
  EXPECT_FALSE(edit.InsertObject());
  TDrawings server;
  EXPECT_TRUE(edit.InsertObject());
  table.Post();
  EXPECT_EQ(Popup(), "Copy - Object Properties Drawing Object ");
  for (const char* item : {"Drawing Object|Play", "Object Properties"}) {
    ChooseFromMenu(item);
    TypeKey(VK_APPS);
    Settle();
  }
  // Play has the number 7 and stands second in the list, so the log shows that the menu passes an
  // object's own number and not the place of the item.
  EXPECT_EQ(server.drawing->log, "-1 7 Drawing Properties");
  EXPECT_THROW(edit.DoObjectVerb(2), EOleError);
  // When the object saves itself, its new data replaces the old in the text and counts as a change
  // that the next Post stores.
  server.drawing->OnSave("{\\object\\objemb{\\*\\objdata 02}}");
  table.Post();
  EXPECT_THAT(Memo().AsString(), HasSubstr("objdata 02"));
  edit.SetOleOptions({reoAdjustPopupMenu, reoDisableOLE});
  EXPECT_FALSE(edit.InsertObject());
  EXPECT_EQ(Popup(), "Copy ");
}

// Errors and refusals inside the link dialog must become messages, since an exception would end
// the dialog. An unchecked source is refused and "old" stays; "new" is accepted although updating
// from it fails.
TEST_F(RichCommands, WhatFailsWithALinkDoesNotEndItsDialog) {
  struct TLostFile : TObjectLink {
    std::string Source() const override { return source; }
    void SetSource(const std::string& name) override { source = name; }
    bool Automatic() const override { return automatic; }
    void SetAutomatic(bool value) override { automatic = value; }
    void Update() override { throw EOleError(source + " is gone"); }
    std::string source = "old";
    bool automatic = false;
  } file;
  TDrawings server;
  server.drawing->link = &file;
  server.drawing->in_dialog = [&](TwwOleUILinkInfo& link) {
    AnswerBox("OkButton");
    EXPECT_FALSE(link.SetLinkSource("bad", false));
    EXPECT_EQ(link.GetLinkSource(), "old");
    EXPECT_TRUE(link.SetLinkSource("new", true));
    AnswerBox("OkButton");
    link.CancelLink();
    link.SetLinkUpdateOptions(true);
  };
  edit.Load(ReadRtf("{\\rtf1{\\object\\objlink}}"));
  edit.SelectAll();
  EXPECT_TRUE(edit.ObjectProperties());
  EXPECT_THAT(messages, ElementsAre("Cannot link to an invalid source.", "Break link operation is not supported."));
  EXPECT_THAT(TakeErrors(), ElementsAre("new is gone"));
  EXPECT_TRUE(file.automatic && edit.Modified());
}

// --- Printing ----------------------------------------------------------------------------------------------

using RichPrinting = RichEditForm;

// All margins are 2.537 cm, one inch or 72 points, so text begins at 72 and the right header ends
// at 540 on a page 612 wide. The header is wanted on page 1, declined on 2 and fails on 3, which
// must still be printed with its lines and footer.
TEST_F(RichPrinting, EveryLineOnceBetweenHeaderAndFooter) {
  std::string text;
  for (int i = 0; i < 130; ++i) text += "line" + std::to_string(i) + "\r\n";
  edit.SetText(text);
  edit.SetMeasurementUnits(muCentimeters);
  edit.PrintMargins().SetLeft(2.537);
  edit.PrintMargins().SetRight(2.537);
  edit.PrintMargins().SetTop(2.537);
  edit.PrintMargins().SetBottom(2.537);
  edit.PrintHeader().SetRightText("Journal");
  edit.OnPrintHeader = [](TObject*, TRect, int page, auto&, auto&, auto&, bool& shown) {
    if (page == 3) throw Exception("failed");
    shown = page == 1;
  };
  edit.OnPrintFooter = [&](TObject*, TRect, int page, auto&, std::string& center, auto&, bool&) {
    center = std::to_string(page) + "/" + std::to_string(edit.PageCount());
  };
  edit.Print("Entry");
  ASSERT_THAT(printers.jobs, SizeIs(1));
  EXPECT_EQ(printers.jobs[0].Title, "Entry");
  const std::vector<TPdfPage> pages = ReadPdf(printers.jobs[0].Pdf);
  ASSERT_THAT(pages, SizeIs(3));
  std::string printed, bands;
  for (const TPdfPage& page : pages)
    for (const std::string& line : page.Lines)
      line.starts_with("line") ? printed += line + "\r\n" : bands += line + " ";
  EXPECT_EQ(printed, text);
  EXPECT_EQ(bands, "Journal 1/3 2/3 3/3 ");
  for (const TPdfWord& word : pages[0].Words) {
    if (word.Text.starts_with("line")) {
      EXPECT_NEAR(word.Left, 72, 1);
    }
    if (word.Text == "Journal") {
      EXPECT_NEAR(word.Right, 540, 1.5);
    }
  }
  edit.Clear();
  // A margin wider than the page and an empty text must still give one page with its header and
  // footer.
  edit.PrintMargins().SetLeft(99);
  edit.Print("Empty");
  EXPECT_THAT(ReadPdf(printers.jobs.at(1).Pdf).at(0).Lines, ElementsAre("Journal", "1/1"));
}

TEST_F(RichPrinting, ThroughAWordProcessor) {
  AnswerBox("OkButton");
  EXPECT_FALSE(edit.PrintViaWord(""));
  // Static because a local class cannot use the automatic variables of the function around it.
  static std::string log, file;
  struct TWord : TAutomationObject {
    void Call(const std::string& command, const std::string& argument) override {
      log += command + " ";
      if (command == "InsertFile") log += PlainTextOf(ReadRtf(ReadFile(file = argument))) + " ";
      if (command == "FilePrint") throw Exception("no paper");
    }
  };
  log.clear();
  edit.SetText("Star");
  CreateAutomationObject = [](const std::string&) { return std::make_unique<TWord>(); };
  // The failure at FilePrint reaches the caller, but only after document and program have been
  // closed and the temporary file deleted.
  EXPECT_THROW(edit.PrintViaWord("letter.doc"), Exception);
  CreateAutomationObject = nullptr;
  EXPECT_EQ(log, "FileOpen InsertFile Star StartOfDocument AppMinimize FilePrint FileClose FileExit ");
  EXPECT_FALSE(FileExists(file));
}

}  // namespace
