// The edit window: several lines, the text's rectangle, undo and what a control may refuse.
#include <gtest/gtest.h>

#include "platform/ui/clipboard.h"
#include "platform/ui/message.h"
#include "platform/ui/testing.h"
#include "platform/widgets/mask_edit.h"
#include "platform/widgets/memo.h"

namespace {

struct Probe : TMemo {  // what descendants may use
  using TCustomEdit::LineCount, TCustomEdit::LineStart, TCustomEdit::SetEditRect;
  using TMemo::TMemo;
  void DoPaste() override {
    if (!refuse) TMemo::DoPaste();
  }
  bool refuse = false;
};

// Ten pixels a character and twenty a line, whatever is installed.
struct Lines : testing::Test {
  TFixedMeasurer measurer{10, 20};
  TOwned<TForm> form;
  Probe* memo = nullptr;
  void SetUp() override {
    SetTextMeasurer(&measurer);
    form.reset(New<TForm>(nullptr));
    form->SetBounds(0, 0, 400, 300);
    memo = new Probe(form.get());
    memo->SetParent(form.get());
    memo->SetBounds(10, 10, 200, 110);
    form->Show();
    memo->SetEditRect(TRect::Of(5, 5, 101, 100));  // ten characters, five lines
    memo->SetFocus();
  }
  void TearDown() override {
    form.reset();
    SetTextMeasurer(nullptr);
  }
  std::vector<int> Starts() {
    std::vector<int> starts;
    for (int i = 0; i < memo->LineCount(); ++i) starts.push_back(memo->LineStart(i));
    return starts;
  }
};

TEST_F(Lines, WrapAtBlanksAndEndWhereTheTextSaysSo) {
  const struct {
    const char* Text;
    std::vector<int> Starts;
  } cases[] = {{"", {0}},
               {"0123456789", {0}},
               {"0123456789a", {0, 10}},  // no blank to break at
               {"Egg and Spoon Races", {0, 8, 14}},
               {"0123456789 next", {0, 11}},  // the blank hangs over
               {"one\r\ntwo\nthree\r\r\n", {0, 5, 9, 15, 17}},
               {"a   b", {0}}};
  for (const auto& one : cases) {
    memo->SetText(one.Text);
    EXPECT_EQ(Starts(), one.Starts) << one.Text;
  }
}

TEST_F(Lines, CaretMovesByLinesAndNeverIntoALineEnd) {
  memo->SetText("0123456\r\nab\r\n0123456");
  memo->SetSelection(5, 5);
  TypeKey(VK_DOWN);
  EXPECT_EQ(memo->CaretPos(), 11) << "the short line's end";
  TypeKey(VK_DOWN);
  EXPECT_EQ(memo->CaretPos(), 18) << "back in its column";
  TypeKey(VK_HOME);
  EXPECT_EQ(memo->CaretPos(), 13);
  TypeKey(VK_LEFT);
  EXPECT_EQ(memo->CaretPos(), 11);
  TypeKey(VK_RIGHT);
  EXPECT_EQ(memo->CaretPos(), 13);
  TypeKey(VK_BACK);
  EXPECT_EQ(memo->Text(), "0123456\r\nab0123456") << "both characters of the line end";
  TypeKey(VK_END, Ctrl);
  EXPECT_EQ(memo->CaretPos(), 18);
  TypeKey(VK_HOME, Ctrl);
  EXPECT_EQ(memo->CaretPos(), 0);
  TypeKey(VK_END, Ctrl);
  TypeKey(VK_BACK, Ctrl);
  EXPECT_EQ(memo->Text(), "0123456\r\n") << "the word";
}

TEST_F(Lines, PastingByARightClickReplacesNothing) {
  memo->SetAutoSelect(true);
  memo->SetText("Star");
  auto* other = new TEdit(form.get());
  other->SetParent(form.get());
  other->SetFocus();
  SetClipboardText("y");
  AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Paste"); });
  RightClick(*memo);
  Settle();
  EXPECT_EQ(memo->Text().size(), 5) << memo->Text();
}

TEST_F(Lines, EnterIsTextOnlyWhenWanted) {
  int clicks = 0;
  auto* ok = new TMemo(form.get());
  ok->SetParent(form.get());
  memo->SetText("ab");
  memo->SetSelection(1, 1);
  TypeKey(VK_RETURN);
  EXPECT_EQ(memo->Text(), "a\r\nb");
  memo->SetWantReturns(false);
  form->OnKeyDown = [&](TObject*, int&, TShiftState) { ++clicks; };
  TypeKey(VK_RETURN);
  EXPECT_EQ(memo->Text(), "a\r\nb");
}

TEST_F(Lines, ScrollsToTheCaretAndByTheBar) {
  std::string text;
  for (int i = 0; i < 50; ++i) text += std::to_string(i) + "\r\n";
  memo->SetText(text);
  EXPECT_EQ(memo->VertScrollBar().Position, 0);
  TypeKey(VK_END, Ctrl);
  EXPECT_EQ(memo->VertScrollBar().Position, 46) << "51 lines, five of them visible";
  const int right = memo->Width() - 8 - 2;
  Click(*memo, right, 5);  // the upper arrow
  EXPECT_EQ(memo->VertScrollBar().Position, 45);
  EXPECT_EQ(memo->CaretPos(), static_cast<int>(text.size())) << "the caret stays";
  TurnWheel(1);
  EXPECT_EQ(memo->VertScrollBar().Position, 42);
  TypeKey(VK_LEFT);
  EXPECT_EQ(memo->VertScrollBar().Position, 45) << "just far enough to see the line before the last";
}

TEST_F(Lines, BarGivesTheFocusFirst) {
  auto* other = new TEdit(form.get());
  other->SetParent(form.get());
  other->SetBounds(250, 10, 100, 26);
  other->SetFocus();
  memo->SetText("1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7");
  MoveMouse(*memo, 60, 40);
  TurnWheel(-1);
  EXPECT_TRUE(other->Focused()) << "the wheel leaves it";
  Click(*memo, memo->Width() - 10, 100);
  EXPECT_TRUE(memo->Focused());
}

TEST_F(Lines, MouseSelectsOverLines) {
  memo->SetText("abcdef\r\nghijkl");
  MoveMouse(*memo, 5 + 21, 15);
  PressMouse();
  MoveMouse(*memo, 5 + 29, 35);
  ReleaseMouse();
  EXPECT_EQ(memo->SelText(), "cdef\r\nghi");
}

TEST_F(Lines, DraggedOutsideItGoesOnScrolling) {
  TTestClock clock;
  std::string text;
  for (int i = 0; i < 30; ++i) text += "line\r\n";
  memo->SetText(text);
  MoveMouse(*memo, 10, 10);
  PressMouse();
  MoveMouse(*memo, 10, 130);
  const int before = memo->CaretPos();
  clock.Advance(300);
  EXPECT_GT(memo->CaretPos(), before);
  ReleaseMouse();
  const int after = memo->CaretPos();
  clock.Advance(300);
  EXPECT_EQ(memo->CaretPos(), after);
}

TEST_F(Lines, PasteKeepsLinesAndMayBeRefused) {
  SetClipboardText("a\nb\rc");
  memo->refuse = true;
  memo->PasteFromClipboard();
  EXPECT_EQ(memo->Text(), "");
  memo->refuse = false;
  memo->PasteFromClipboard();
  EXPECT_EQ(memo->Text(), "a\r\nb\r\nc");
  memo->SetMaxLength(13);
  memo->PasteFromClipboard();
  EXPECT_EQ(memo->Text(), "a\r\nb\r\nc") << "a part of it would be lost without a word";
  EXPECT_EQ(ShownHint(), "No more than 13 characters fit here.");
  memo->SetMaxLength(14);
  memo->PasteFromClipboard();
  EXPECT_EQ(memo->Text(), "a\r\nb\r\nca\r\nb\r\nc");
}

// --- One line ------------------------------------------------------------------------------------------------

struct Line : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TEdit* edit = nullptr;
  int changes = 0;
  void SetUp() override {
    edit = new TEdit(form.get());
    edit->SetParent(form.get());
    edit->SetBounds(10, 10, 150, 26);
    edit->OnChange = [this](TObject*) { ++changes; };
    form->Show();
    edit->SetFocus();
  }
};

TEST_F(Line, TextFromCodeStartsAfresh) {
  TypeText("Star");
  EXPECT_EQ(changes, 4);
  edit->SetSelection(2, 2);
  edit->SetText("Star");
  EXPECT_EQ(edit->CaretPos(), 2) << "the same text again: nothing happens to who is typing";
  EXPECT_EQ(changes, 4);
  edit->SetText("Clover");
  EXPECT_EQ(changes, 5);
  EXPECT_FALSE(edit->Modified());
  EXPECT_EQ(edit->CaretPos(), 0);
  EXPECT_EQ(edit->SelLength(), 0);
}

// The letter that is typed next would take the place of what a trembling hand has marked.
TEST_F(Line, MarkingBeginsWhereTheDesktopLetsADragBegin) {
  edit->SetText("Star and Clover");
  MoveMouse(*edit, 40, 13);
  PressMouse();
  MoveMouse(*edit, 47, 18);
  EXPECT_EQ(edit->SelLength(), 0);
  MoveMouse(*edit, 80, 13);
  EXPECT_GT(edit->SelLength(), 3);
  MoveMouse(*edit, 48, 13);
  EXPECT_EQ(edit->SelLength(), 1) << "and then follows every step";
  ReleaseMouse();
}

TEST_F(Line, PastesTheFirstLine) {
  const struct {
    const char *Text, *Pasted;
  } cases[] = {
      {"Green ", "Green "}, {"Mary\xA0\x41nn\r\nDuke", "Mary Ann"}, {"Duke\tbay", "Duke bay"}, {"Zo\xEB", "Zo\xEB"}};
  for (const auto& [text, pasted] : cases) {
    edit->SetText("");
    SetClipboardText(text);
    edit->PasteFromClipboard();
    EXPECT_EQ(edit->Text(), pasted);
  }
  edit->SetText("");
  edit->SetPasswordChar('*');
  SetClipboardText("gr\xA0y\n");
  edit->PasteFromClipboard();
  EXPECT_EQ(edit->Text(), "gr\xA0y") << "a password stays what it is";
}

// As it comes from other systems and some PDF files.
TEST_F(Line, PastesALetterAndItsAccentAsOne) {
  SetClipboardWideText(u"Rene\u0301e");
  edit->PasteFromClipboard();
  EXPECT_EQ(edit->Text(), "Ren\xE9\x65");
  EXPECT_EQ(ShownHint(), "");
}

TEST_F(Line, SaysThatItTakesOneLineOnly) {
  for (const char* text : {"Comet\r\n", "Comet\nDuke"}) {
    edit->SetText("");
    SetClipboardText(text);
    edit->PasteFromClipboard();
    EXPECT_EQ(edit->Text(), "Comet");
    EXPECT_EQ(ShownHint().empty(), std::string_view(text).ends_with("\n"));
  }
}

TEST_F(Line, UndoTakesBackWords) {
  TypeText("Egg and Spoon");
  TypeKey('Z', Ctrl);
  EXPECT_EQ(edit->Text(), "Egg and ");
  TypeKey('Z', Ctrl);
  EXPECT_EQ(edit->Text(), "Egg ");
  edit->SelectAll();
  TypeKey(VK_DELETE);
  edit->Undo();
  EXPECT_EQ(edit->Text(), "Egg ");
  EXPECT_EQ(edit->SelText(), "Egg ") << "the selection comes back too";
}

TEST_F(Line, AWordMarkedByADoubleClickLeavesItsBlank) {
  edit->SetText("Mary Ann Lee");
  Click(*edit, 48, 13), ClickMouse();
  TypeText("Jo");
  EXPECT_EQ(edit->Text(), "Mary Jo Lee");
  Click(*edit, edit->Width() - 5, 13), ClickMouse();
  TypeText("s");
  EXPECT_EQ(edit->Text(), "Mary Jo Lees") << "behind the text there is no word";
}

TEST_F(Line, ReadOnlyStillCopies) {
  edit->SetText("Star");
  edit->SetReadOnly(true);
  edit->SelectAll();
  TypeKey(VK_DELETE);
  TypeKey(VK_BACK);
  TypeKey('X', Ctrl);
  TypeText("x");
  EXPECT_EQ(edit->Text(), "Star");
  SetClipboardText("");
  TypeKey('C', Ctrl);
  EXPECT_EQ(ClipboardText(), "Star");
}

TEST_F(Line, ShiftAndF10AreTheMenuKey) {
  edit->SetText("Star");
  edit->SetSelection(0, 0);
  AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Select All"); });
  TypeKey(VK_F10, {ssShift});
  Settle();
  EXPECT_EQ(edit->SelText(), "Star");
}

// Spreadsheets part thousands with a narrow blank.
TEST_F(Line, RightClickPastesAllThatTheKeysDo) {
  SetClipboardWideText(u"2\u202F350");
  AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Paste"); });
  RightClick(*edit);
  Settle();
  EXPECT_EQ(edit->Text(), "2 350");
}

TEST_F(Line, RightClickOffersTheClipboard) {
  edit->SetText("Star");
  edit->SelectAll();
  AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Cut"); });
  RightClick(*edit);
  Settle();
  EXPECT_EQ(edit->Text(), "");
  EXPECT_EQ(ClipboardText(), "Star");
  AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Paste"); });
  TypeKey(VK_APPS);
  Settle();
  EXPECT_EQ(edit->Text(), "Star");

  auto* other = new TEdit(form.get());
  other->SetParent(form.get());
  other->SetBounds(0, 200, 100, 26);
  AnswerMenu([&](TPopupMenu&) {  // she thinks again, and goes to the next text
    AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Paste"); });
    RightClick(*other);
  });
  RightClick(*edit);
  Settle();
  EXPECT_EQ(edit->Text() + " " + other->Text(), "Star Star");
  EXPECT_TRUE(other->Focused());

  auto* own = new TPopupMenu(form.get());
  own->Items().Add("Feed");
  edit->OnContextPopup = [own](TObject*, TPoint, bool& handled) { own->Popup(5, 5), handled = true; };
  AnswerMenu([](TPopupMenu& menu) { ChooseItem(menu, "Feed"); });
  RightClick(*edit);
  Settle();  // a second menu would want an answer
}

TEST_F(Line, SaysThatItIsFull) {
  edit->SetMaxLength(4);
  TypeText("Star");
  EXPECT_EQ(ShownHint(), "");
  TypeText("s");
  EXPECT_EQ(edit->Text(), "Star");
  EXPECT_EQ(ShownHint(), "No more than 4 characters fit here.");
}

TEST_F(Line, NegativeAnchorDropsTheSelection) {
  edit->SetText("Star");
  edit->SetSelection(0, 3);
  edit->SetSelection(-1, 0);
  EXPECT_EQ(edit->SelLength(), 0);
  EXPECT_EQ(edit->CaretPos(), 3);
}

TEST_F(Line, LetterCase) {
  edit->SetCharCase(ecUpperCase);
  TypeText("caf\xe9");
  SetClipboardText("x1");
  edit->PasteFromClipboard();
  EXPECT_EQ(edit->Text(), "CAF\xc9X1");
}

TEST_F(Line, TheCaretBlinks) {
  TTestClock clock;
  edit->SetText("Star");
  edit->SetSelection(2, 2);
  const TBitmap one = PictureOf(*form);
  clock.Advance(TMetrics::CaretBlinkTime);
  const TBitmap two = PictureOf(*form);
  const int different = Differences(one, two);
  EXPECT_GT(different, 0);
  EXPECT_LE(different, 30);
}

// --- Masks -----------------------------------------------------------------------------------------------------

TEST(Mask, FormatsAndStores) {
  const struct {
    const char *Mask, *Stored, *Shown, *Back;
  } cases[] = {{"(999) 000-0000;0;_", "5551234567", "(555) 123-4567", "5551234567"},
               {"(999) 000-0000;1;_", "(555) 123-4567", "(555) 123-4567", "(555) 123-4567"},
               {"!99;0;*", "7", "*7", "7"},
               {">LL<ll;0;_", "ABcd", "ABcd", "ABcd"},
               {"\\L\\;0;0; ", "7", "L;7", "7"},
               {"00/00;0;_", "", "__/__", ""},
               {"00/00;1;_", "12", "12/__", "12/  "}};
  for (const auto& one : cases) {
    const TEditMask mask(one.Mask);
    EXPECT_EQ(mask.Format(one.Stored), one.Shown) << one.Mask;
    EXPECT_EQ(mask.Store(mask.Format(one.Stored)), one.Back) << one.Mask;
  }
}

// A text with its selection in brackets, or the caret as one: "12/[34]", "12/|__".
std::string Selected(TEditMask::TShown shown) {
  if (shown.From == shown.To) return shown.Text.insert(static_cast<std::size_t>(shown.From), "|");
  return shown.Text.insert(static_cast<std::size_t>(shown.To), "]").insert(static_cast<std::size_t>(shown.From), "[");
}

TEST(Mask, TakesWhatIsTyped) {
  const struct {
    const char *Mask, *Shown;
    int From, To;
    const char *Typed, *Result;
  } cases[] = {{"00/00", "__/__", 0, 0, "1", "1|_/__"},
               {"00/00", "1_/__", 1, 1, "2", "12/|__"},
               {"00/00", "12/34", 2, 2, "5", "12/5|4"},  // over the fixed character
               {"00/00", "12/__", 3, 3, "/", "12/|__"},  // which has been passed already
               {"00/00", "12/__", 3, 3, "-", "12/|__"},  // in another way of writing
               {"99/99", "12/__", 3, 3, " ", "12/|__"},  // and not a blank place, though one may be there
               {"99/99", "1_/__", 1, 1, " ", "1_/|__"},  // as here
               {"99/99", "1_/__", 1, 1, "/", "1_/|__"},  // leads behind the next one
               {"00/00", "12/34", 0, 5, "/", "__/|__"},
               {"00/00", "12/34", 3, 5, "/", "12/[34]"},
               {"00/00", "12/34", 0, 5, "7", "7|_/__"},
               {"$###", "$___", 1, 1, "-", "$-|__"},  // a sign that fits where it is typed
               {"-###", "-___", 1, 1, "-", "-|___"},  // but not twice
               {">L-L", "_-_", 0, 0, "a", "A-|_"},
               {"00/00", "12/34", 0, 5, "x", ""},
               {"00/00", "1_/__", 1, 1, "-", ""},
               {"00/00", "12/34", 5, 5, "6", ""}};
  for (const auto& one : cases) {
    const std::string what = std::string(one.Typed) + " in " + Selected({one.Shown, one.From, one.To});
    TEditMask::TShown shown{one.Shown, one.From, one.To};
    const bool fits = TEditMask(one.Mask).Type(shown, *one.Typed);
    EXPECT_EQ(fits ? Selected(shown) : "", one.Result) << what;
    if (!fits) {
      EXPECT_EQ(shown, (TEditMask::TShown{one.Shown, one.From, one.To})) << what;
    }
  }
}

struct Masked : testing::Test {
  struct TProbe : TCustomMaskEdit {
    using TCustomMaskEdit::TCustomMaskEdit;
    bool EditCanModify() override { return can_modify; }
    bool can_modify = true;
  };
  TOwned<TForm> form{New<TForm>(nullptr)};
  TProbe* edit = nullptr;
  TEdit* other = nullptr;
  void SetUp() override {
    edit = new TProbe(form.get());
    edit->SetParent(form.get());
    other = new TEdit(form.get());
    other->SetParent(form.get());
    form->Show();
    edit->SetFocus();
  }
};

TEST_F(Masked, TypingFollowsTheMask) {
  edit->SetEditMask("00/00;0;_");
  edit->SetSelection(0, 0);
  TypeText("1a2/34");
  EXPECT_EQ(edit->EditText(), "12/34");
  EXPECT_EQ(edit->Text(), "1234");
  TypeKey(VK_BACK);
  TypeKey(VK_BACK);
  TypeKey(VK_BACK);
  EXPECT_EQ(edit->EditText(), "1_/__") << "over the fixed character";
  edit->can_modify = false;
  TypeText("9");
  EXPECT_EQ(edit->EditText(), "1_/__");
}

TEST_F(Masked, AWholeTextFitsHoweverItComes) {
  edit->SetEditMask("(999) 999-9999;1;_");
  other->SetTop(60);
  for (const char* text : {"(212) 555-1000", "212-555-1000", "212 555 1000", "2125551000"}) {
    edit->SetText("");
    other->SetFocus();
    Click(*edit, 60, 10);
    Settle();
    TypeText(text);
    EXPECT_EQ(edit->EditText(), "(212) 555-1000") << "typed after a click anywhere";
    SetClipboardText(text);
    edit->SelectAll();
    TypeKey('V', {ssCtrl});
    EXPECT_EQ(edit->EditText(), "(212) 555-1000") << "pasted";
  }
  edit->SelectAll();
  TypeText("x");
  EXPECT_EQ(edit->EditText(), "(212) 555-1000") << "a slip erases nothing";
  edit->SetEditMask("99/99/9999;1;_");
  edit->SetText("");
  edit->SelectAll();
  TypeText("6/14/2025");
  EXPECT_EQ(edit->EditText(), "6_/14/2025");
}

TEST_F(Masked, IncompleteTextKeepsTheFocus) {
  edit->SetEditMask("00/00;0;_");
  edit->SetSelection(0, 0);
  TypeText("123");
  EXPECT_THROW(other->SetFocus(), EDBEditError);
  EXPECT_TRUE(edit->Focused());
  EXPECT_EQ(edit->CaretPos(), 4) << "where something is missing";
  TypeKey(VK_ESCAPE);
  other->SetFocus();
  EXPECT_TRUE(other->Focused());

  edit->SetText("");
  edit->SetFocus();
  edit->SetSelection(0, 0);
  TypeText("1\b");
  EXPECT_THROW(other->SetFocus(), EDBEditError);
  TypeKey(VK_ESCAPE);  // to the same text
  other->SetFocus();
  EXPECT_TRUE(other->Focused());
}

TEST_F(Masked, WhatIsTypedAfterComingBackIsAStepOfItsOwn) {
  edit->SetAutoSelect(false);
  TypeText("ab");
  other->SetFocus();
  edit->SetFocus();
  TypeText("cd");
  TypeKey('Z', {ssCtrl});
  EXPECT_EQ(edit->Text(), "ab");
}

TEST_F(Masked, UndoingLeadsBackToWhereOneTyped) {
  edit->SetEditMask("00/00;0;_");
  edit->SetSelection(0, 0);
  TypeText("12");
  TypeKey('Z', {ssCtrl});
  TypeText("5");
  EXPECT_EQ(edit->EditText(), "15/__") << "the 1 is not typed over";
  SetClipboardText("3456");
  edit->SelectAll();
  TypeKey('V', {ssCtrl});
  EXPECT_EQ(edit->EditText(), "34/56");
  TypeKey('Z', {ssCtrl});
  EXPECT_EQ(edit->EditText(), "15/__") << "all that was pasted is one step";
}

TEST_F(Masked, WithoutMaskItIsAPlainEdit) {
  TypeText("any (text)");
  EXPECT_EQ(edit->Text(), "any (text)");
  EXPECT_EQ(edit->EditText(), "any (text)");
  other->SetFocus();
  EXPECT_TRUE(other->Focused());
}

}  // namespace
