#include "platform/widgets/rich_edit.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/graphics/rich_characters.h"
#include "platform/graphics/rtf.h"
#include "platform/graphics/rtf_testing.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"

namespace {

// Every character is 10 pixels wide and 20 high; 20 fit into a line, and 5 lines into the window.
class RichEdit : public testing::Test {
 protected:
  RichEdit() {
    SetTextMeasurer(&measurer_);
    edit_ = new TCustomRichEdit(form_.get());
    form_->SetBounds(0, 0, 320, 260);
    edit_->SetParent(form_.get());
    edit_->SetBorderStyle(bsNone);
    edit_->SetMargins(0, 0, 0, 0);
    edit_->SetBounds(20, 60, 201, 100);
    form_->Show();
    edit_->SetFocus();
  }
  ~RichEdit() override { SetTextMeasurer(nullptr); }

  void Load(const std::string& body) { edit_->Load(ReadRtf("{\\rtf1 " + body + "}")); }
  void LoadLines(int count) {
    std::string text;
    for (int i = 0; i < count; ++i) text += "line\r\n";
    edit_->SetText(text);
  }
  std::string Text() { return WideToUtf8(edit_->WideText()); }
  std::string Selected() { return WideToUtf8(edit_->SelText()); }
  TCharAttributes AttributesAt(int position) { return edit_->Document().RunAt(position).Format.Attributes; }
  void Undo() { TypeKey('Z', {ssCtrl}); }

  TTestClock clock_;
  TFixedMeasurer measurer_{10, 20};
  TOwned<TForm> form_{New<TForm>(nullptr)};
  TCustomRichEdit* edit_;
};

const TCharFormat Bold{"", 0, {caBold}};

}  // namespace

TEST_F(RichEdit, AnyCharacterIsTypedAndSaved) {
  TypeText("a");
  for (auto text : {u"\u00E9", u"\u0142", u"\u03A9\u99AC", u"\U0001F434"}) Compose(text);
  TypeKey(VK_RETURN);
  TypeKey(VK_RETURN, {ssShift});
  edit_->Load(ReadRtf(WriteRtf(edit_->RichText())));
  EXPECT_EQ(Text(), "a\u00E9\u0142\u03A9\u99AC\U0001F434\n\u2028");
  EXPECT_EQ(edit_->Text(), "a\xE9????\r\n\r\n");
  edit_->SetSelection(7, 0);
  TypeKey(VK_BACK);
  EXPECT_EQ(Text(), "a\u00E9\u0142\u03A9\u99AC\n\u2028");
}

TEST_F(RichEdit, UndoGoesByWords) {
  TypeText("two clear rounds");
  for (const char* left : {"two clear ", "two ", ""}) {
    Undo();
    EXPECT_EQ(Text(), left);
  }
  EXPECT_FALSE(edit_->CanUndo());
  TypeKey('Y', {ssCtrl});
  TypeKey('Y', {ssCtrl});
  EXPECT_EQ(Text(), "two clear ");
  EXPECT_EQ(edit_->CaretPos(), 10);
  for (int i = 0; i < 8; ++i) TypeKey(VK_BACK);
  EXPECT_FALSE(edit_->CanRedo());
  Undo();
  EXPECT_EQ(Text(), "two ");
}

TEST_F(RichEdit, UndoRestoresFormatsAndPictures) {
  Load("\\qc\\b a{\\pict 00}b\\par\\pard\\fs40\\par\\qr\\plain cd");
  const TRichText before = edit_->RichText();
  EXPECT_FALSE(edit_->CanUndo() || edit_->Modified());
  edit_->SetSelection(1, 5);
  TypeText("x");
  EXPECT_EQ(Text(), "axd");
  EXPECT_TRUE(edit_->Modified());
  Undo();
  EXPECT_TRUE(edit_->RichText() == before);
  EXPECT_EQ(edit_->SelLength(), 5);
}

TEST_F(RichEdit, WhateverIsDoneCanBeUndoneAndRedone) {
  std::mt19937 random(3);
  const int keys[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_END, VK_NEXT, VK_BACK, VK_DELETE, VK_RETURN, 'X', 'V', 'Z'};
  for (const std::string& sample : RtfSamples()) {
    edit_->Load(ReadRtf(sample));
    for (int round = 0; round < 60; ++round) {
      const int at = static_cast<int>(random() % (edit_->TextLength() + 1));
      switch (random() % 8) {
        case 0: edit_->SetSelection(at, static_cast<int>(random() % 60) - 30); break;
        case 1: edit_->SetSelFormat(Bold, {fpBold}); break;
        case 2: edit_->SetSelParagraph({nuBullet, paRight}, {fpNumbering, fpAlignment}); break;
        case 3: Compose(u"\U0001F434"); break;
        default: TypeKey(keys[random() % std::size(keys)], TShiftState::FromBits(random() % 8) - TShiftState{ssAlt});
      }
    }
    while (edit_->CanRedo()) edit_->Redo();
    const TRichText last = edit_->RichText();
    ASSERT_TRUE(ReadRtf(WriteRtf(last)) == last);
    while (edit_->CanUndo()) edit_->Undo();
    ASSERT_TRUE(edit_->RichText() == ReadRtf(sample));
    while (edit_->CanRedo()) edit_->Redo();
    ASSERT_TRUE(edit_->RichText() == last);
  }
}

TEST_F(RichEdit, SeveralChangesAreOneStep) {
  Load("a {\\b bb}b c");
  int changes = 0;
  edit_->OnChange = [&](TObject*) { ++changes; };
  edit_->AsOneStep([&] {
    edit_->SetSelection(2, 3);
    edit_->ReplaceSelection(u"x");
    edit_->SetSelection(0, 1);
    edit_->ReplaceSelection(u"yy");
  });
  EXPECT_EQ(Text(), "yy x c");
  EXPECT_EQ(AttributesAt(3), TCharAttributes{caBold});
  EXPECT_EQ(changes, 1);
  Undo();
  EXPECT_EQ(Text(), "a bbb c");
  edit_->Redo();
  EXPECT_EQ(Text(), "yy x c");
}

TEST_F(RichEdit, OneAttributeLeavesTheOthers) {
  Load("{\\i a}{\\fs40 b}c");
  edit_->SetSelection(0, 2);
  edit_->SetSelFormat(Bold, {fpBold});
  TFormatParts uniform;
  EXPECT_EQ(edit_->SelFormat(&uniform).Attributes, (TCharAttributes{caBold, caItalic}));
  EXPECT_EQ(CharParts - uniform, (TFormatParts{fpItalic, fpSize}));
  EXPECT_EQ(AttributesAt(1), TCharAttributes{caBold});
  EXPECT_EQ(AttributesAt(2), TCharAttributes{});

  edit_->SetSelection(3, 0);
  edit_->SetSelFormat(Bold, {fpBold});
  TypeKey(VK_RETURN);
  TypeText("d");
  EXPECT_EQ(AttributesAt(4), TCharAttributes{caBold}) << "what was chosen without a selection";

  Load("{\\b a}b");
  edit_->SetSelection(1, 0);
  TypeText("x");
  EXPECT_EQ(AttributesAt(1), TCharAttributes{caBold}) << "as the letter before";
}

TEST_F(RichEdit, WhoTakesBackASlipGoesOnAsBefore) {
  const auto type_bold = [&](const char* text) {
    edit_->SetSelFormat(Bold, {fpBold});
    TypeText(text);
  };
  type_bold("Star");
  edit_->SetSelFormat({}, {fpBold});
  TypeText(" ");
  TypeKey(VK_BACK);
  TypeText(", ");
  type_bold("moO");
  for (int i = 0; i < 3; ++i) TypeKey(VK_BACK);
  TypeText("Moon");
  EXPECT_EQ(Text(), "Star, Moon");
  for (const int place : {0, 3, 6, 9}) EXPECT_EQ(AttributesAt(place), TCharAttributes{caBold}) << place;
  for (const int place : {4, 5}) EXPECT_EQ(AttributesAt(place), TCharAttributes{}) << place;
  for (int i = 0; i < 7; ++i) TypeKey(VK_BACK);
  TypeText("t");
  EXPECT_EQ(AttributesAt(3), TCharAttributes{caBold}) << "back in the first word";
}

TEST_F(RichEdit, ParagraphsKeepTheirFormats) {
  Load("\\li300 a\\par\\li600 b\\par c");
  auto format = [&](int index) { return edit_->Document().Paragraph(index).Format; };
  edit_->SetSelection(0, 4);
  edit_->SetSelParagraph({nuBullet}, {fpNumbering});
  EXPECT_EQ(format(1), (TParaFormat{nuBullet, paLeft, 600}));
  EXPECT_EQ(format(2).Numbering, nuNone);

  edit_->SetSelection(3, 0);
  TypeKey(VK_RETURN);
  EXPECT_EQ(format(2), format(1));
  TypeKey(VK_RETURN);
  EXPECT_EQ(format(2), TParaFormat{}) << "Enter in an empty bullet ends the list";

  edit_->SetSelection(2, 0);
  TypeKey(VK_BACK);
  EXPECT_EQ(Text(), "a\nb\n\nc");
  EXPECT_EQ(format(1), TParaFormat{}) << "Backspace behind a bullet takes only the bullet";
  Undo();

  edit_->SetSelection(0, 2);
  TypeKey(VK_DELETE);
  EXPECT_EQ(Text(), "b\n\nc");
  EXPECT_EQ(format(0).StartIndent, 600);
}

// The line below the last bullet, or below a heading, keeps its own format when that goes.
TEST_F(RichEdit, ALineThatGoesTakesItsFormatAlong) {
  for (const int key : std::initializer_list<int>{'X', VK_DELETE}) {
    Load("\\pard a\\par{\\*\\pn\\pnlvlblt}\\qc bullet\\par\\pard\\par text");
    edit_->SetSelection(2, 0);
    TypeKey(VK_DOWN, {ssShift});
    TypeKey(key, key == 'X' ? TShiftState{ssCtrl} : TShiftState{});
    EXPECT_EQ(Text(), "a\n\ntext");
    EXPECT_EQ(edit_->SelParagraph(), TParaFormat()) << key;
    Undo();
    EXPECT_EQ(edit_->Document().Paragraph(1).Format.Numbering, nuBullet);
  }
}

TEST_F(RichEdit, SomeWordsBringNoParagraphFormatAlong) {
  const auto paste_below = [&] {
    TypeKey(VK_END, {ssCtrl});
    TypeKey('V', {ssCtrl});
    return edit_->SelParagraph();
  };
  Load("{\\*\\pn\\pnlvlblt}\\qc Chapter Three\\par\\pard\\par");
  const TParaFormat heading = edit_->SelParagraph();
  for (const auto& [start, length] : {std::pair(8, 5), {0, 10}, {0, 13}}) {
    edit_->SetSelection(start, length);
    TypeKey('C', {ssCtrl});
    EXPECT_EQ(paste_below(), length == 13 ? heading : TParaFormat()) << length;
    Undo();
  }
  AddClipboardData("Rich Text Format", "{\\rtf1\\qc Three}");
  EXPECT_EQ(paste_below(), TParaFormat());
}

TEST_F(RichEdit, KeysMoveTheCaret) {
  Load("Star's day, at the show ground\\par ab\\par once more round");
  const struct {
    int Key;
    TShiftState Shift;
    int Caret;
  } steps[] = {{VK_RIGHT, {ssCtrl}, 7}, {VK_RIGHT, {ssCtrl}, 10}, {VK_RIGHT, {ssCtrl}, 12}, {VK_LEFT, {ssCtrl}, 10},
               {VK_DOWN, {}, 29},       {VK_DOWN, {}, 33},        {VK_DOWN, {}, 44},        {VK_UP, {ssCtrl}, 34},
               {VK_UP, {ssCtrl}, 31},   {VK_HOME, {ssCtrl}, 0},   {VK_END, {}, 19},         {VK_HOME, {}, 0},
               {VK_END, {ssCtrl}, 49}};
  for (const auto& step : steps) {
    TypeKey(step.Key, step.Shift);
    ASSERT_EQ(edit_->CaretPos(), step.Caret) << "step " << &step - steps;
  }
  TypeKey(VK_LEFT, {ssCtrl, ssShift});
  EXPECT_EQ(Selected(), "round");
  TypeKey(VK_LEFT);
  TypeKey(VK_BACK, {ssCtrl});
  EXPECT_TRUE(Text().ends_with("once round"));
}

TEST_F(RichEdit, PagesAndBars) {
  edit_->SetScrollBars(ssVertical);
  LoadLines(30);
  EXPECT_EQ(edit_->ClientWidth(), 201 - TMetrics::ScrollBar);
  TypeKey(VK_DOWN);
  TypeKey(VK_NEXT);
  EXPECT_EQ(edit_->LineFromChar(edit_->CaretPos()), 5);
  EXPECT_EQ(edit_->CharRect(edit_->CaretPos()).Top, 20);
  TypeKey(VK_PRIOR);
  EXPECT_EQ(edit_->FirstVisibleChar(), 0);
  TypeKey(VK_END, {ssCtrl});
  EXPECT_EQ(edit_->CharRect(edit_->CaretPos()).Bottom, 100);

  const int before = edit_->VertScrollBar().Position;
  MoveMouse(*edit_, edit_->ClientWidth() + 7, 7);  // the arrow at the top of the bar
  ClickMouse();
  EXPECT_EQ(edit_->VertScrollBar().Position, before - 16);
  MoveMouse(*edit_, edit_->ClientWidth() + 7, 78);
  PressMouse();
  MoveMouse(*edit_, edit_->ClientWidth() + 7, 5);
  ReleaseMouse();
  EXPECT_EQ(edit_->VertScrollBar().Position, 0);
  EXPECT_EQ(edit_->SelLength(), 0);
  edit_->Clear();
  EXPECT_EQ(edit_->ClientWidth(), 201);

  edit_->SetWordWrap(false);
  TypeText(std::string(30, 'x'));
  EXPECT_TRUE(edit_->ClientRect().Contains(edit_->CharRect(30).TopLeft()));
}

TEST_F(RichEdit, TheStartOfATextIsAllInView) {
  Load("\\sb600 a\\par\\pard\\sb0 b\\line c\\line d\\line e\\line f");
  TypeKey(VK_END, {ssCtrl});
  EXPECT_GT(edit_->VertScrollBar().Position, 0);
  TypeKey(VK_HOME, {ssCtrl});
  EXPECT_EQ(edit_->VertScrollBar().Position, 0);
}

TEST_F(RichEdit, ClicksSelectWordsAndParagraphs) {
  Load("one Star's day\\par two");
  MoveMouse(*edit_, 58, 10);
  for (const char* selected : {"", "Star's", "one Star's day"}) {
    ClickMouse();
    EXPECT_EQ(Selected(), selected);
  }
  ClickMouse(mbRight);
  EXPECT_EQ(Selected(), "one Star's day");

  // The program was busy, and hears of the last press as late as of the others.
  for (const auto& [time, selected] : {std::pair{5000, ""}, {5200, "Star's"}, {9000, ""}}) {
    const TPoint at = edit_->ClientToScreen({58, 10});
    MouseInput(*TWindow::Of(*form_), {ikMouseDown, at - form_->BoundsRect().TopLeft(), at, mbLeft, {}, 0, time});
    ReleaseMouse();
    EXPECT_EQ(Selected(), selected) << time;
  }

  clock_.Advance(1000);
  ClickMouse();
  PressMouse();
  MoveMouse(*edit_, 12, 10);
  ReleaseMouse();
  EXPECT_EQ(Selected(), "one Star's") << "dragging goes on by words";

  // The program was busy, and hears of three clicks at once. The third one came five seconds later.
  TWindow& window = *TWindow::Of(*edit_);
  const TPoint screen = edit_->ClientToScreen({58, 10}), at = screen - window.Root().BoundsRect().TopLeft();
  for (const std::int64_t told : {1000, 1100, 6100}) {
    MouseInput(window, {ikMouseDown, at, screen, mbLeft, {ssLeft}, 0, told});
    MouseInput(window, {ikMouseUp, at, screen, mbLeft, {}, 0, told});
  }
  EXPECT_EQ(Selected(), "");
}

TEST_F(RichEdit, ARightClickSaysWhatItsMenuIsFor) {
  Load("one two{\\pict\\picwgoal300\\pichgoal150 00}");
  const struct {
    int X;
    const char* Selected;
    int Caret;
  } cases[] = {{28, "one", 3}, {55, "", 5}, {80, "\uFFFC", 8}, {15, "one", 3}};
  for (const auto& one : cases) {
    edit_->SetSelection(0, 3);
    MoveMouse(*edit_, one.X, 10);
    ClickMouse(mbRight);
    EXPECT_EQ(Selected(), one.Selected) << one.X;
    EXPECT_EQ(edit_->CaretPos(), one.Caret) << one.X;
  }
  edit_->SelectAll();
  MoveMouse(*edit_, 80, 10);
  ClickMouse(mbRight);
  EXPECT_EQ(Selected(), "one two\uFFFC") << "on a picture among marked words";
}

// Where a picture fills the line or the whole page, there is nothing else to click on.
TEST_F(RichEdit, WordsGoBehindAPictureThatWasClicked) {
  Load("a{\\pict\\picwgoal300\\pichgoal150 00}\\par b");
  Click(*edit_, 20, 10);
  EXPECT_EQ(Selected(), "\uFFFC");
  TypeText("Star");
  EXPECT_TRUE(edit_->WideText() == u"a\uFFFCStar\nb");
  Click(*edit_, 20, 10);
  TypeKey(VK_DELETE);
  EXPECT_TRUE(edit_->WideText() == u"aStar\nb");
}

// She wants to move it, and writes on.
TEST_F(RichEdit, APictureThatIsDraggedMarksNoWords) {
  Load("a{\\pict\\picwgoal300\\pichgoal150 00}b\\par c");
  DragMouse(*edit_, {20, 10}, {60, 30});
  EXPECT_EQ(Selected(), "\uFFFC");
  TypeText("Star");
  EXPECT_TRUE(edit_->WideText() == u"a\uFFFCStarb\nc");
}

TEST_F(RichEdit, HiddenWordsTakeNoRoomAndOutlastEditing) {
  Load("a{\\v secret}b");
  EXPECT_EQ(edit_->CharRect(2).Left, 10);
  EXPECT_FALSE(edit_->FindText(u"secret", 0, -1, {}));
  TypeKey(VK_RIGHT);
  TypeText("x");
  TypeKey(VK_DELETE);
  EXPECT_EQ(edit_->Text(), "ax");
  EXPECT_TRUE(ReadRtf(WriteRtf(edit_->RichText())) == ReadRtf("{\\rtf1 a{\\v secret}x}"));
}

TEST_F(RichEdit, DraggingPastTheEdgeScrolls) {
  LoadLines(30);
  MoveMouse(*edit_, 0, 10);
  PressMouse();
  MoveMouse(*edit_, 100, 130);
  clock_.Advance(2000);
  EXPECT_EQ(edit_->SelLength(), edit_->TextLength());
  MoveMouse(*edit_, 100, -10);
  clock_.Advance(200);
  ReleaseMouse();
  const int length = edit_->SelLength();
  EXPECT_LT(length, edit_->TextLength());
  clock_.Advance(500);
  EXPECT_EQ(edit_->SelLength(), length);
}

TEST_F(RichEdit, TheClipboardCarriesFormats) {
  Load("a{\\b \\u322?}\\par\\qc b\\par\\pard c");
  edit_->SetSelection(1, 4);
  TypeKey('X', {ssCtrl});
  EXPECT_EQ(Text(), "ac");
  EXPECT_EQ(WideToUtf8(ClipboardWideText()), "\u0142\nb\n");
  TypeKey('V', {ssCtrl});
  EXPECT_TRUE(edit_->RichText() == ReadRtf("{\\rtf1 a{\\b \\u322?}\\par\\qc b\\par\\pard c}"));

  edit_->SetSelection(0, 1);
  TypeKey('C', {ssCtrl});
  EXPECT_THAT(ClipboardData("Rich Text Format"), testing::Not(testing::HasSubstr("\\par\r"))) << "a word is no line";
  SetClipboardWideText(u"Farm\n");  // as office programs copy a line with its end
  AddClipboardData("Rich Text Format", "{\\rtf1 Farm}");
  edit_->SetSelection(0, 0);
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(Text().substr(0, 6), "Farm\na");
  edit_->Undo();
  SetClipboardWideText(u"hay");
  AddClipboardData("Rich Text Format", "{\\rtf1{\\listtext 2.\\tab}{\\b hay}}");
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(Text().substr(0, 4), "haya");
  EXPECT_EQ(AttributesAt(0), TCharAttributes{caBold});
  edit_->Undo();

  SetClipboardWideText(u"whole\fpage");
  AddClipboardData("Rich Text Format", "{\\rtf1 who");
  edit_->SetSelection(1, 1);
  TypeKey(VK_INSERT, {ssShift});
  EXPECT_EQ(Text(), "awhole\npage\nb\nc");
  EXPECT_EQ(AttributesAt(8), TCharAttributes{caBold});

  edit_->OnSaveClipboard = [](TObject*, int, int characters, bool& keep) { keep = characters != 3; };
  edit_->SetSelection(0, 3);
  edit_->CopyToClipboard();
  edit_->Free();
  EXPECT_FALSE(ClipboardHas("Rich Text Format"));
}

// A line of an address, which ends with Shift+Enter.
TEST_F(RichEdit, ALineThatIsMovedBringsNoEmptyOneAlong) {
  Load("Anna\\line Lund\\par");
  TypeKey(VK_HOME, {ssCtrl});
  TypeKey(VK_DOWN, {ssShift});
  TypeKey('X', {ssCtrl});
  EXPECT_EQ(Text(), "Lund");
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(Text(), "Anna\u2028Lund");
  SetClipboardText("");
}

TEST_F(RichEdit, PastedFormatsEndWithWhatWasPasted) {
  AddClipboardData("Rich Text Format",
                   "{\\rtf1{\\colortbl;\\red255\\green255\\blue0;}{\\protect We came }2{\\super\\highlight1 nd}}");
  TypeKey('V', {ssCtrl});
  TypeText(" with");
  TypeKey(VK_RETURN);
  TypeText("Star");
  EXPECT_EQ(AttributesAt(10), TCharAttributes{caSuperscript});
  for (const int place : {12, 18}) EXPECT_EQ(edit_->Document().RunAt(place).Format, edit_->Document().RunAt(8).Format);
  TypeKey('A', {ssCtrl});
  TypeText("new");
  EXPECT_EQ(Text(), "new");
  const TCharFormat plain = edit_->Document().RunAt(0).Format;
  AddClipboardData("Rich Text Format",
                   "{\\rtf1{\\colortbl;\\red0\\green0\\blue255;}"
                   "{\\field{\\*\\fldinst HYPERLINK \"www.a.org\"}{\\fldrslt{\\ul\\cf1 a.org}}}}");
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(edit_->SelFormat().Attributes, plain.Attributes) << "as what is typed";
  TypeText(" and I was third");
  EXPECT_EQ(Text(), "newa.org and I was third");
  EXPECT_EQ(AttributesAt(3), (TCharAttributes{caLink, caUnderline}));
  EXPECT_EQ(edit_->Document().RunAt(12).Format.Attributes, plain.Attributes);
  EXPECT_EQ(edit_->Document().RunAt(12).Format.Color, plain.Color);
}

// An office program gives it the font of its own page.
TEST_F(RichEdit, WhatIsTypedBehindAPastedPhotoLooksAsBefore) {
  Load("\\i We came");
  TypeKey(VK_END);
  TypeKey(VK_RETURN);
  AddClipboardData("Rich Text Format",
                   "{\\rtf1{\\fonttbl{\\f0 Liberation Serif;}}\\pard\\plain\\fs30{\\pict 00}\\par}");
  TypeKey('V', {ssCtrl});
  TypeKey(VK_RETURN);
  TypeText("Star");
  EXPECT_EQ(edit_->Document().RunAt(12).Format, edit_->Document().RunAt(2).Format);
}

TEST_F(RichEdit, WhatIsTypedBehindAPastedTableStandsBelowIt) {
  Load("\\i We came");
  TypeKey(VK_END);
  AddClipboardData("Rich Text Format", "{\\rtf1\\trowd\\qr\\b 1\\cell 107\\cell\\row}");
  TypeKey('V', {ssCtrl});
  TypeText("third.");
  EXPECT_EQ(Text(), "We came1\t107\nthird.");
  EXPECT_EQ(AttributesAt(15), TCharAttributes{caItalic});
}

// Another program that has promised formats gives up, or takes too long over them.
TEST_F(RichEdit, SaysThatFormatsHaveNotArrived) {
  SetClipboardText("only words");
  AddClipboardData("Rich Text Format", "");
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(Text(), "only words");
  EXPECT_EQ(ShownHint().substr(0, 36), "Not all that you copied has arrived:");
}

TEST_F(RichEdit, RefusesWhatMayNotChange) {
  Load("a{\\protect bc}");
  edit_->SetSelection(2, 0);
  TypeText("x");
  EXPECT_NE(ShownHint(), "");
  TypeKey(VK_DELETE);
  EXPECT_EQ(Text(), "abc");
  edit_->OnProtectChange = [](TObject*, int start, int end, bool& allow) { allow = start == 2 && end == 3; };
  TypeKey(VK_DELETE);
  TypeText("d");
  EXPECT_EQ(Text(), "abd");
  EXPECT_EQ(AttributesAt(2), TCharAttributes{});

  edit_->SetReadOnly(true);
  SetClipboardText("long");
  TypeText("x");
  Compose(u"\u0142");
  for (int key : {'V', 'Z'}) TypeKey(key, {ssCtrl});
  TypeKey(VK_BACK);
  EXPECT_EQ(Text(), "abd");

  edit_->SetReadOnly(false);
  edit_->SetMaxLength(5);
  TypeKey('V', {ssCtrl});
  TypeKey(VK_END);
  TypeText("efg");
  EXPECT_EQ(Text(), "abdef");
}

TEST_F(RichEdit, EnterAndTabAreTakenOnlyWhenWanted) {
  edit_->SetWantReturns(false);
  TypeKey(VK_TAB);
  TypeKey(VK_RETURN);
  edit_->SetWantTabs(true);
  TypeKey('I', {ssCtrl});
  EXPECT_EQ(Text(), "");
  TypeKey(VK_TAB);
  TypeKey(VK_RETURN, {ssCtrl});
  EXPECT_EQ(Text(), "\t\n");
}

TEST_F(RichEdit, FindsLinks) {
  Load("(www.a.org). {\\field{\\*\\fldinst HYPERLINK \"http://b\"}{\\fldrslt c{\\b d}}}");
  EXPECT_FALSE(edit_->LinkAt({25, 10}));
  EXPECT_EQ(edit_->CursorAt({145, 10}), crIBeam) << "a click would open nothing";
  edit_->SetAutoURLDetect(true);
  EXPECT_EQ(edit_->CursorAt({145, 10}), crHandPoint);
  EXPECT_EQ(edit_->LinkAt({25, 10}).value().Target, "www.a.org");
  EXPECT_EQ(edit_->LinkAt({145, 10}).value().Target, "http://b");
  EXPECT_EQ(edit_->LinkAt({145, 10}).value().Range, (TTextRange{13, 2}));
  EXPECT_FALSE(edit_->LinkAt({155, 10}));
  TypeKey(VK_END);
  TypeText("e");
  EXPECT_FALSE(edit_->LinkAt({155, 10})) << "a link does not grow";
}

TEST_F(RichEdit, WordsTypedOverALinkAreOneOrNot) {
  for (const auto& [start, length, link] : {std::tuple(1, 4, false), {3, 2, false}, {1, 2, true}, {2, 2, true}}) {
    Load("a{\\field{\\*\\fldinst HYPERLINK \"http://b\"}{\\fldrslt bcde}}f");
    edit_->SetSelection(start, length);
    TypeText("Star");
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AttributesAt(start + i).Has(caLink), link) << start << " " << i;
    Undo();
    SetClipboardWideText(u"Star");
    TypeKey('V', {ssCtrl});
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AttributesAt(start + i).Has(caLink), link) << "pasted " << start << " " << i;
  }
}

TEST_F(RichEdit, TheSelectionCanStayVisible) {
  Load("a b");
  edit_->SelectAll();
  auto marked = [&] { return PictureOf(*edit_).Pixel(15, 1) == ColorToRGB(clHighlight); };
  EXPECT_TRUE(marked());
  auto* other = new TCustomRichEdit(form_.get());
  other->SetParent(form_.get());
  other->SetFocus();
  EXPECT_FALSE(marked());
  edit_->SetHideSelection(false);
  EXPECT_TRUE(marked());
}

TEST_F(RichEdit, PlainTextFollowsTheFont) {
  edit_->SetText("a");
  edit_->Font().SetHeight(-20);
  EXPECT_EQ(edit_->SelFormat().Size, 300);
  EXPECT_FALSE(edit_->Modified());
  Load("\\fs18 a");
  edit_->Font().SetHeight(-30);
  EXPECT_EQ(edit_->SelFormat().Size, 180);
}

TEST_F(RichEdit, AHandlerMayFreeIt) {
  int height = 0;
  edit_->OnResizeRequest = [&](TObject*, const TRect& bounds) { height = bounds.Height(); };
  TypeKey(VK_RETURN);
  EXPECT_EQ(height, 40);
  const TRef<TCustomRichEdit> watched = edit_;
  edit_->OnChange = [&](TObject*) { edit_->Free(); };
  edit_->AsOneStep([&] { edit_->ReplaceSelection(u"a"); });
  clock_.Advance(1000);
  EXPECT_FALSE(watched);
}
