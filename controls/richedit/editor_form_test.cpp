/*
 * Drives the paragraph, tab, page setup and full-window editor dialogs of a rich edit with
 * simulated keys and clicks, and checks what comes back to the edit. A modal call blocks until its
 * dialog closes, so a test first registers what will happen there, with Answer, AnswerBox,
 * ChooseFromMenu and the like, and only then opens the dialog. Expectations inside such a lambda
 * look at the open form, those after the call at the text, the print settings or the bound table.
 * Dialogs show inches and formats hold twips, 1440 to the inch.
 */
#include "controls/richedit/editor_form.h"

#include "controls/richedit/page_setup_dialog.h"
#include "controls/richedit/paragraph_dialog.h"
#include "controls/richedit/rich_edit_testing.h"
#include "controls/richedit/tab_dialog.h"
#include "platform/core/files.h"
#include "platform/graphics/text.h"
#include "platform/ui/clipboard.h"

namespace {

using testing::ElementsAre;
using testing::SizeIs;

// Must be called before the code that opens the dialog. The cast is to a reference, so a form of
// another class throws std::bad_cast instead of being answered by mistake.
template <class Form>
void Answer(std::function<void(Form&)> answer) {
  AnswerModal([answer](TCustomForm& form) { answer(dynamic_cast<Form&>(form)); });
}

// Replaces the whole content by keyboard, so that the field's own key and change handling runs.
// Typing an empty text would leave the selected old one in place, hence the Delete key for "".
void Enter(TCustomEdit* field, const char* text) {
  field->SetFocus();
  field->SelectAll();
  *text ? TypeText(text) : TypeKey(VK_DELETE);
}

// --- Paragraph, tabs and page --------------------------------------------------------------------------------

using RichDialogs = RichEditForm;

// The two paragraphs differ in alignment and indents, and only two spacing fields are filled in.
// Everything else must survive for each paragraph separately, which is why the expected text is a
// copy taken before the dialog with just those fields altered.
TEST_F(RichDialogs, OnlyWhatWasChangedIsWrittenBack) {
  edit.Load(ReadRtf("{\\rtf1\\qj\\li432\\fi-100\\ri77\\sb101 one\\par\\pard\\li1000 two}"));
  edit.SelectAll();
  TRichText expected = edit.RichText();
  Answer<TwwRichParagraphDialog>([](auto& dialog) {
    EXPECT_EQ(dialog.LeftEdit->Text(), "0.375''");
    EXPECT_EQ(dialog.AlignmentCombo->Text(), "") << "the second is another one";
    EXPECT_EQ(dialog.AlignmentCombo->Items().Count(), 3);
    Enter(dialog.AfterParagraphEdit, "0.5");
    Enter(dialog.WithinParagraphEdit, "1.5");
    TypeKey(VK_RETURN);
  });
  EXPECT_TRUE(edit.ExecuteParagraphDialog());
  for (TParagraph& paragraph : expected.Paragraphs) {
    // 0.5 inch is 720 twips. A multiple is counted in twentieths of a line, so 1.5 lines become
    // 30.
    paragraph.Format.SpaceAfter = 720;
    paragraph.Format.LineSpacing = 30;
    paragraph.Format.LineSpacingRule = lsMultiple;
  }
  EXPECT_EQ(edit.RichText(), expected);
}

// The values chosen are those the first paragraph already has. A dialog that compared them with
// the first one alone would see no change and leave the second centered, double spaced and without
// the tab stop.
TEST_F(RichDialogs, WhatIsChosenForAllHoldsForAllAlsoIfTheFirstHasIt) {
  edit.Load(ReadRtf("{\\rtf1\\tx2880 one\\par\\pard\\qc\\sl480\\slmult1 two}"));
  edit.SelectAll();
  Answer<TwwRichParagraphDialog>([](auto& dialog) {
    dialog.AlignmentCombo->SetFocus();
    TypeText("Center");
    EXPECT_EQ(dialog.AlignmentCombo->Text(), "Center");
    // Back to the first paragraph's own alignment, after "Center" has shown that typing into the
    // combo works.
    dialog.AlignmentCombo->SetText("Left");
    dialog.LineSpacingComboBox->SetItemIndex(lsSingle);
    Click(*dialog.OKBtn);
  });
  edit.ExecuteParagraphDialog();
  Answer<TwwRichTabDialog>([](auto& dialog) {
    // 2 inches are 2880 twips, the stop that the first paragraph has from its \tx2880.
    Enter(dialog.Edit1, "2");
    Click(*dialog.OKButton);
  });
  edit.ExecuteTabDialog();
  for (const TParagraph& paragraph : edit.RichText().Paragraphs)
    EXPECT_EQ(paragraph.Format, (TParaFormat{.Tabs = {2880}}));
}

// "1.5 lines" of the first one would become another measure.
TEST_F(RichDialogs, LineSpacingsThatDifferShowNoNumber) {
  edit.Load(ReadRtf("{\\rtf1\\sl360\\slmult1 one\\par\\pard\\sl480\\slmult1 two}"));
  edit.SelectAll();
  const TRichText before = edit.RichText();
  Answer<TwwRichParagraphDialog>([](auto& dialog) {
    EXPECT_EQ(dialog.WithinParagraphEdit->Text(), "");
    // The blank field gets its text by a paste here, not by typed digits, and the paragraphs must
    // still keep their 1.5 and 2 lines.
    SetClipboardText("2");
    dialog.WithinParagraphEdit->SetFocus();
    TypeKey('V', Ctrl);
    Click(*dialog.OKBtn);
  });
  edit.ExecuteParagraphDialog();
  EXPECT_EQ(edit.RichText(), before);
}

TEST_F(RichDialogs, BadMeasurementsKeepTheParagraphDialogOpen) {
  Answer<TwwRichParagraphDialog>([](auto& dialog) {
    // Nothing, no number, too far and absurdly far to the left: each one keeps the dialog open and
    // puts the focus back into the field at fault.
    for (const char* bad : {"", "wide", "23", "-1e30"}) {
      Enter(dialog.FirstLineEdit, bad);
      Click(*dialog.OKBtn);
      EXPECT_EQ(dialog.ModalResult(), mrNone) << bad;
      EXPECT_TRUE(dialog.FirstLineEdit->Focused()) << bad;
    }
    // The first line is given relative to the left indent, but stored the other way round:
    // StartIndent is where the first line begins, (0.75 - 0.25) * 1440 = 720, and Offset is how
    // far the other lines lie from it, 0.25 * 1440 = 360.
    Enter(dialog.FirstLineEdit, "-0.25''");
    Enter(dialog.LeftEdit, "0.75");
    dialog.LineSpacingComboBox->SetFocus();
    // One letter is enough to choose the exact rule. The field then shows a length instead of a
    // number of lines: 230 twips / 1440 = 0.1597, rounded to 0.16''.
    TypeText("e");
    EXPECT_EQ(dialog.WithinParagraphEdit->Text(), "0.16''");
    Click(*dialog.OKBtn);
  });
  edit.ExecuteParagraphDialog();
  EXPECT_EQ(edit.SelParagraph(),
            (TParaFormat{.StartIndent = 720, .Offset = 360, .LineSpacing = 230, .LineSpacingRule = lsExactly}));
}

// The list shows two decimals, and reading them back would move a stop: 0.69'' is 994 twips, not
// 1000. The stop at 1000 must therefore come back with its exact position and its right alignment,
// while the added ones are left tabs.
TEST_F(RichDialogs, TabStopsThatStayAreExact) {
  edit.Load(ReadRtf("{\\rtf1\\tx500\\tqr\\tx1000\\tx5000 one}"));
  Answer<TwwRichTabDialog>([](auto& dialog) {
    Enter(dialog.Edit1, "2");
    Click(*dialog.Button1);
    TypeText("1\r");  // the next one, without a click into the field
    // The first is in the list already and must not appear twice, the second is refused. It stays
    // in the field, so that OK does not close the dialog either.
    for (const char* position : {"2''", "23"}) {
      Enter(dialog.Edit1, position);
      TypeKey(VK_RETURN);
    }
    EXPECT_EQ(dialog.ListBox1->Items().CommaText(), "0.35'',0.69'',1'',2'',3.47''");
    Click(*dialog.OKButton);
    EXPECT_EQ(dialog.ModalResult(), mrNone);
    // Entries 0 and 4 are the stops at 500 and 5000 twips. Both are selected before the button is
    // clicked, so one click has to remove several.
    dialog.ListBox1->SetSelected(0, true);
    dialog.ListBox1->SetSelected(4, true);
    Click(*dialog.Button2);
    Enter(dialog.Edit1, "-1");
    Click(*dialog.OKButton);
  });
  EXPECT_TRUE(edit.ExecuteTabDialog());
  EXPECT_THAT(edit.SelParagraph().Tabs, ElementsAre(1000, 1440, 2880));
  EXPECT_THAT(edit.SelParagraph().TabKinds, ElementsAre(tkRightTab, tkLeftTab, tkLeftTab));
}

TEST_F(RichDialogs, PageSetup) {
  auto& setup = *new TwwPageSetupDialog(form.get());
  setup.RichEdit = &edit;
  Answer<TwwPageSetupForm>([](auto& dialog) {
    // The paper can't be chosen until the edit is as wide as the printer's page, which the second
    // half of the test sets.
    EXPECT_FALSE(dialog.PaperCombo->Enabled());
    EXPECT_EQ(dialog.Top(), (Screen().WorkArea().Height() - dialog.Height()) / 3);
    // Escape has to discard this value: the left margin is still 1 afterwards.
    Enter(dialog.LeftEdit, "2");
    TypeKey(VK_ESCAPE);
  });
  EXPECT_FALSE(setup.Execute());
  EXPECT_EQ(edit.PrintMargins().Left(), 1);

  edit.SetEditWidth(rewPrinterSize);
  Answer<TwwPageSetupForm>([](auto& dialog) {
    dialog.PaperCombo->SetText("A4");
    Click(*dialog.LandscapeButton);
    EXPECT_GT(dialog.Page->Width(), dialog.Page->Height());
    // A4 on its side is only 8.27 inches high, so a top margin of 7 leaves 1.27 inches, from which
    // the bottom margin is still to be taken. The dialog stays open with a hint, and the next
    // value can be entered.
    Enter(dialog.TopEdit, "7");
    TypeKey(VK_RETURN);
    EXPECT_EQ(ShownHint(), "These margins leave no room for the text.");
    Enter(dialog.TopEdit, "0.5");
    TypeKey(VK_RETURN);
  });
  EXPECT_TRUE(setup.Execute());
  EXPECT_EQ(edit.PrintMargins().Top(), 0.5);
  EXPECT_EQ(edit.PrintPageSize(), DMPAPER_A4);
  // The long side of A4 is 11.69 inches, less 1 inch of margin on each side.
  EXPECT_NEAR(edit.PageTextInches(), 9.69, 0.02);
}

// --- The editor ----------------------------------------------------------------------------------------------

struct RichEditor : RichEditForm {
  // Registers the work before it opens the editor, since ExecuteEditor returns only after the form
  // has closed. The result is that of ExecuteEditor: true when the editor was confirmed, whether
  // or not the text was changed.
  bool Edit(std::function<void(TwwRichEditForm&)> work) {
    Answer<TwwRichEditForm>(std::move(work));
    return edit.ExecuteEditor();
  }
  // The item is named first because the menu opened by Alt and the letter waits for its answer.
  // Settle lets the chosen command run before the test looks at its effect.
  static void Choose(char menu, const char* item) {
    ChooseFromMenu(item);
    TypeKey(menu, {ssAlt});
    Settle();
  }
  static std::string Captions(const std::vector<TMenuItem*>& items) {
    std::string all;
    for (const TMenuItem* item : items) all += StripHotkey(item->Caption()) + ";";
    return all;
  }
};

// Changed margins alone come back without putting the table into edit mode, for the text was not
// modified. Then "old " is typed twice at position 5 and taken once: if the "NoButton" round left
// anything behind, the stored text would contain it twice.
TEST_F(RichEditor, TheTextComesBackOnlyWhenConfirmed) {
  Bind("Memo");
  edit.SetSelection(5, 0);
  EXPECT_TRUE(Edit([](auto& editor) {
    editor.RichEdit1->PrintMargins().SetTop(2);
    TypeKey('S', Ctrl);
  }));
  EXPECT_EQ(table.State(), dsBrowse);
  EXPECT_EQ(edit.PrintMargins().Top(), 2);

  for (const char* answer : {"NoButton", "YesButton"})
    Edit([&](auto&) {
      TypeText("old ");
      AnswerBox(answer);
      TypeKey(VK_ESCAPE);
    });
  EXPECT_THAT(messages, SizeIs(2));
  table.Post();
  EXPECT_EQ(StoredText(), "Dear old diary");
  EXPECT_EQ(edit.Text(), "Dear old diary");
}

// The error raised when the table should go into edit mode must not cost the user the typed text.
// CloseQuery refuses while the handler is there. Once it is gone, the mrOk that is still set
// closes the editor and the text is taken.
TEST_F(RichEditor, StaysOpenWhileTheTextCannotBeTaken) {
  Bind("Desc");
  table.BeforeEdit = [](TDataSet*) { DatabaseError("Locked"); };
  EXPECT_TRUE(Edit([&](auto& editor) {
    TypeText("My ");
    editor.SetModalResult(mrOk);
    EXPECT_FALSE(editor.CloseQuery());
    EXPECT_THAT(TakeErrors(), ElementsAre("Locked"));
    table.BeforeEdit = nullptr;
  }));
  EXPECT_EQ(table.FieldByName("Desc").AsString(), "My Star");
}

// A closed table is another reason why the text can't be taken. After it has been opened again,
// the same editor can still deliver what was typed.
TEST_F(RichEditor, StaysOpenWhenTheTableWasClosedMeanwhile) {
  Bind("Memo");
  EXPECT_TRUE(Edit([&](auto& editor) {
    TypeText("My ");
    table.Close();
    editor.SetModalResult(mrOk);
    EXPECT_FALSE(editor.CloseQuery());
    EXPECT_THAT(TakeErrors(), SizeIs(1));
    table.Open();
  }));
  EXPECT_EQ(StoredText(), "My Dear diary");
}

// The edit is not modified after the letter and the key for bold, so Escape closes without a
// question and ExecuteEditor reports false. The bounds show that the text takes all the room below
// its top at 24, with no space left for bars.
TEST_F(RichEditor, ReadersGetOnlyTheText) {
  edit.SetText("Star");
  edit.SetReadOnly(true);
  EXPECT_FALSE(Edit([](auto& editor) {
    EXPECT_EQ(Captions(editor.MenuBar->Entries()), "File;Edit;");
    EXPECT_EQ(Captions(editor.File1->ShownItems()), "Print;Page Setup;-;Exit;");
    EXPECT_EQ(editor.RichEdit1->BoundsRect(), (TRect{0, 24, editor.ClientWidth(), editor.ClientHeight()}));
    TypeText("x");
    TypeKey('B', Ctrl);
    EXPECT_FALSE(editor.RichEdit1->Modified());
    TypeKey(VK_ESCAPE);
  }));
}

// Centered text puts the caret far to the right on a page of printer width, and following it would
// scroll the page away from its left edge.
TEST_F(RichEditor, OpensAtTheLeftEdgeOfAPageAndListsEachFontOnce) {
  edit.SetEditWidth(rewPrinterSize);
  edit.Load(ReadRtf("{\\rtf1\\qc Star}"));
  Edit([&](auto& editor) {
    EXPECT_EQ(editor.RichEdit1->HorzScrollBar().Position, 0);
    const TStrings& fonts = editor.FontNameCombo->Items();
    // IndexOf gives the first place of a name, so a second entry of the same name would be found
    // at a lower index than its own.
    for (int i = 0; i < fonts.Count(); ++i) EXPECT_EQ(fonts.IndexOf(std::string(fonts[i])), i);
    EXPECT_GE(fonts.IndexOf(edit.Font().Name()), 0);
    editor.Close();
  });
}

TEST_F(RichEditor, ButtonsHaveAFaceUnlessTheyAreFlat) {
  // The flat case comes first because the option is only taken away, and the edit keeps it off for
  // the rest of the test.
  for (const bool flat : {true, false}) {
    if (!flat) edit.SetEditorOptions(edit.EditorOptions() - TwwRichEditOptions{reoFlatButtons});
    Edit([&](auto& editor) {
      const TBitmap bar = PictureOf(*editor.Toolbar);
      // Compares a pixel at the button's left edge with one of the bare bar at the same height.
      // Equal colors mean that nothing was drawn for the button.
      EXPECT_EQ(bar.Pixel(editor.NewButton->Left(), 12) == bar.Pixel(1, 12), flat);
      editor.Close();
    });
  }
}

TEST_F(RichEditor, FormatsByKeysAndButtons) {
  edit.SetText("Star");
  // With this option Escape would close the editor, but the test goes on working in it after that
  // key.
  edit.SetEditorOptions(edit.EditorOptions() - TwwRichEditOptions{reoCloseOnEscape});
  Edit([](auto& editor) {
    TypeKey('A', Ctrl);
    // The second U takes the underline off again, and Ctrl+Z then undoes just that step, so the
    // underline is back while bold and italic stay.
    for (const char key : {'B', 'I', 'U', 'U'}) TypeKey(key, Ctrl);
    EXPECT_EQ(editor.RichEdit1->SelAttributes().Style(), (TFontStyles{fsBold, fsItalic}));
    TypeKey('Z', Ctrl);
    EXPECT_TRUE(editor.UnderlineButton->Down());
    EXPECT_TRUE(editor.ItalicButton->Down());
    TypeKey(VK_ESCAPE);
    EXPECT_FALSE(editor.UnderlineButton->Down());
    // Bold is already on from the keys, so this click switches it off. Only italic is left in the
    // expected format.
    Click(*editor.BoldButton);
    Click(*editor.CenterButton);
    Click(*editor.BulletButton);
    ChooseFromMenu("Navy");
    Click(*editor.ColorButton);
    Settle();
    // The size is typed in points and stored in twips, 20 to the point: 400.
    Enter(editor.FontSizeCombo, "20");
    TypeKey(VK_RETURN);
    EXPECT_TRUE(editor.RichEdit1->Focused());
    // A font that is not installed is applied all the same, and only marked red in the combo.
    Enter(editor.FontNameCombo, "No Such Font");
    TypeKey(VK_RETURN);
    EXPECT_EQ(editor.FontNameCombo->Font().Color(), clRed);
    Click(*editor.HighlightButton);
    EXPECT_TRUE(editor.HighlightButton->Down() && editor.BulletButton->Down());
    TypeKey('S', Ctrl);
  });
  EXPECT_EQ(edit.SelFormat(), (TCharFormat{"No Such Font", 400, {caItalic}, clNavy, clYellow}));
  EXPECT_EQ(edit.SelParagraph(), (TParaFormat{.Numbering = nuBullet, .Alignment = paCenter, .Offset = 720}));
}

TEST_F(RichEditor, HalfPointsStayAndWhatIsUndoneNeedsNoAnswer) {
  // Sizes are in twips, so 210 is 10.5 points.
  edit.Load({{{{{u"Star", {"Arial", 210}}}}}});
  Edit([](auto& editor) {
    TypeKey('A', Ctrl);
    EXPECT_EQ(editor.FontSizeCombo->Text(), "10.5");
    editor.FontSizeCombo->SetFocus();
    // Return on an untouched size must not round it to 10 or 11 points.
    TypeKey(VK_RETURN);
    EXPECT_EQ(editor.RichEdit1->SelFormat().Size, 210);
    Enter(editor.FontSizeCombo, "12.5");
    TypeKey(VK_RETURN);
    EXPECT_EQ(editor.RichEdit1->SelFormat().Size, 250);
    TypeText("Luna");
    while (editor.RichEdit1->CanUndo()) TypeKey('Z', Ctrl);
    // The control still counts as modified after everything has been undone, yet the editor closes
    // without a question. It can't rely on Modified alone for that.
    EXPECT_TRUE(editor.RichEdit1->Modified());
    TypeKey(VK_ESCAPE);
  });
  EXPECT_THAT(messages, testing::IsEmpty());
}

// The borrowed speed button sits in the toolbar only while the editor is open. Afterwards it must
// be hidden and back with its parent, and the application's hint handler must be empty, since the
// form that it served is gone.
TEST_F(RichEditor, MenusBarsAndTheFindDialog) {
  edit.SetText("one two one");
  auto& own = *new TSpeedButton(form.get());
  own.SetParent(form.get());
  edit.SetUserSpeedButton1(&own);
  Edit([&](auto& editor) {
    EXPECT_TRUE(own.Showing() && own.Parent() == editor.Toolbar);
    MoveMouse(*editor.BoldButton);
    EXPECT_THAT(editor.StatusBar->PanelText(0), testing::HasSubstr("Makes the selection bold"));
    const int top = editor.RichEdit1->Top();
    Choose('V', "Toolbar");
    EXPECT_EQ(editor.RichEdit1->Top(), top - 26);

    // The first search starts at the caret, 0, and finds the "one" there. F3 then starts one
    // character further and finds the one at 8.
    TypeKey('F', Ctrl);
    TypeText("one");
    TypeKey(VK_RETURN);
    TypeKey(VK_ESCAPE);
    TypeKey(VK_F1 + 2);
    EXPECT_EQ(editor.RichEdit1->SelStart(), 8);
    // Alt+E opens the Edit menu and Left moves on to the File menu beside it, where Exit is. Both
    // answers have to be registered before the key.
    AnswerMenu([](TPopupMenu&) { TypeKey(VK_LEFT); });
    ChooseFromMenu("Exit");
    TypeKey('E', {ssAlt});
    Settle();
  });
  EXPECT_FALSE(own.Visible());
  EXPECT_EQ(own.Parent(), form.get());
  EXPECT_FALSE(Application().OnHint);
}

TEST_F(RichEditor, TheRulerIndents) {
  edit.Load(ReadRtf("{\\rtf1\\li100 Star}"));
  Edit([](auto& editor) {
    TwwRulerPanel& ruler = *editor.Ruler;
    const auto drag = [&](TwwTrackIcon& marker, int by) {
      const TPoint from{marker.Left() + 5, marker.Top() + 4};
      DragMouse(ruler, from, from + TPoint{by, 0});
      return editor.RichEdit1->SelParagraph();
    };
    // A click without a movement must not write anything: the marker stands on a whole pixel, and
    // 100 twips would be lost if its place were read back.
    Click(ruler.LeftMarker);
    EXPECT_FALSE(editor.RichEdit1->Modified());
    // Only the first line moves. The left indent is StartIndent + Offset, 1440 - 1340 = 100, as
    // before.
    EXPECT_EQ(drag(ruler.FirstLineMarker, 92), (TParaFormat{.StartIndent = 1440, .Offset = -1340}));
    EXPECT_EQ(drag(ruler.RightMarker, -206).RightIndent, 206 * TwipsPerPixel);
    // Dragged far past the right marker, the left one stops 48 pixels before it.
    drag(ruler.LeftMarker, 500);
    EXPECT_EQ(ruler.LeftMarker.Left(), ruler.RightMarker.Left() - 48);
    // The marker stands 206 pixels from the edge, so a drag by 210 goes beyond it and must end at
    // 0, not at a negative indent.
    EXPECT_EQ(drag(ruler.RightMarker, 210).RightIndent, 0);
    EXPECT_EQ(CountPixels(PictureOf(ruler, 2), clFuchsia), 0);
    TypeKey('S', Ctrl);
  });
}

TEST_F(RichEditor, Files) {
  const std::string name = TempFileName();
  edit.Load(ReadRtf(FirstText));
  edit.SetEditorOptions(edit.EditorOptions() + TwwRichEditOptions{reoShowLoad, reoShowSaveAs});
  Edit([&](auto& editor) {
    // The path runs through a folder that does not exist, so writing has to fail with an
    // exception.
    AnswerDialog(name + "/nowhere.txt");
    EXPECT_THROW(editor.SaveAs1->Click(), EFileError);
    AnswerDialog(name + ".rtf");
    editor.SaveAs1->Click();
    EXPECT_TRUE(IsRtf(ReadFile(name + ".rtf")));
    WriteFile(name + ".txt", "before");
    // The refusal comes first, as it can only be told from the consent while the file still holds
    // "before". The extension decides on the format: the same text is plain here and RTF above.
    for (const auto& [answer, content] : {std::pair("NoButton", "before"), {"YesButton", "Dear diary"}}) {
      AnswerDialog(name + ".txt");
      AnswerBox(answer);
      editor.SaveAs1->Click();
      EXPECT_EQ(ReadFile(name + ".txt"), content);
    }
    WriteFile(name + ".txt", "from a file");
    AnswerDialog(name + ".txt");
    editor.Load1->Click();
    // Confirming must bring the loaded text into the edit as if it had been typed.
    TypeKey('S', Ctrl);
  });
  EXPECT_EQ(edit.Text(), "from a file");
  DeleteFile(name + ".rtf");
  DeleteFile(name + ".txt");
}

}  // namespace
