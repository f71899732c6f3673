#include <gtest/gtest.h>

#include "platform/ui/refusal.h"
#include "platform/ui/testing.h"
#include "platform/ui/timer.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/memo.h"

// What a slip of the hand does: nothing.

namespace {

struct Slips : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TButton *remove = Button(*form, "&Delete", 10), *save = Button(*form, "&Save", 60);
  TEdit* name = new TEdit(form.get());
  TMemo* diary = new TMemo(form.get());
  int removed = 0, saved = 0;

  static TButton* Button(TForm& form, const char* caption, int top) {
    auto* button = new TButton(&form);
    button->SetCaption(caption);
    button->SetTabStop(true);
    button->SetParent(&form);
    button->SetBounds(10, top, 100, 30);
    return button;
  }

  void SetUp() override {
    form->SetBounds(100, 100, 400, 300);
    for (auto [field, top] : {std::pair<TWinControl*, int>{name, 10}, {diary, 60}}) {
      field->SetParent(form.get());
      field->SetBounds(150, top, 200, 40);
    }
    remove->OnClick = [this](TObject*) {
      if (MessageDlg("Delete it?", mtConfirmation, {mrYes, mrNo}) == mrYes) ++removed;
    };
    save->OnClick = [this](TObject*) { ++saved; };
    save->SetDefault(true);
    form->Show();
    MoveMouse({5, 5});
  }
};

TEST_F(Slips, LettersPressButtonsOnlyWithAlt) {
  save->SetFocus();
  TypeText("Daddy saw Daisy");
  EXPECT_EQ(removed, 0);
  EXPECT_EQ(saved, 2) << "the blanks press the button that has the focus";

  AnswerModal([](TCustomForm&) { TypeText("y"); });
  TypeKey('D', {ssAlt});
  EXPECT_EQ(removed, 1) << "a question takes the plain letter";
}

TEST_F(Slips, AHeldKeyIsOnePress) {
  for (const int key : {VK_RETURN, VK_SPACE}) {
    remove->SetFocus();
    AnswerModal([key](TCustomForm& question) {
      for (int i = 0; i < 20; ++i) RepeatKey(key);
      EXPECT_EQ(question.ModalResult(), mrNone) << "nobody has read it yet";
      ReleaseKey(key);
      TypeKey(VK_ESCAPE);
    });
    PressKey(key);
    for (int i = 0; i < 20; ++i) RepeatKey(key);
    ReleaseKey(key);
  }
  EXPECT_EQ(removed, 0);

  name->SetFocus();
  saved = 0;
  PressKey(VK_RETURN);
  for (int i = 0; i < 5; ++i) RepeatKey(VK_RETURN);
  ReleaseKey(VK_RETURN);
  EXPECT_EQ(saved, 1);
  PressKey('S', {ssAlt});
  for (int i = 0; i < 5; ++i) RepeatKey('S', {ssAlt});
  ReleaseKey('S', {ssAlt});
  EXPECT_EQ(saved, 2);
}

TEST_F(Slips, AHeldKeyWritesAndMoves) {
  diary->SetFocus();
  for (const int key : {static_cast<int>('O'), static_cast<int>(VK_RETURN), static_cast<int>('X')}) {
    PressKey(key);
    for (int i = 0; i < 3; ++i) RepeatKey(key);
    ReleaseKey(key);
  }
  PressKey(VK_BACK);
  RepeatKey(VK_BACK);
  ReleaseKey(VK_BACK);
  EXPECT_EQ(diary->Text(), "oooo\r\n\r\n\r\n\r\nxx");
  PressKey(VK_UP);
  RepeatKey(VK_UP);
  ReleaseKey(VK_UP);
  TypeText("!");
  EXPECT_EQ(diary->Text(), "oooo\r\n\r\n!\r\n\r\nxx");
  for (const TShiftState command : {TShiftState{ssCtrl}, TShiftState{ssAlt}}) {
    PressKey('S', command);
    RepeatKey('S', command);
    RepeatKey('S');
    ReleaseKey('S');
    EXPECT_EQ(diary->Text(), "oooo\r\n\r\n!\r\n\r\nxx") << "Ctrl or Alt was let go first";
  }
}

// Both presses of a double click belong to what got the first.
TEST_F(Slips, ADoubleClickPressesNothingBelow) {
  TOwned<TForm> above(New<TForm>(nullptr));
  above->SetBounds(100, 100, 400, 300);
  TButton* exit = Button(*above, "Exit", 60);
  exit->OnClick = [&](TObject*) { above->Close(); };
  above->Show();
  const TPoint there = exit->ClientToScreen({40, 15});
  Click(*exit, 40, 15);
  MoveMouse(there + TPoint{-14, 5});  // a hand that trembles
  MoveMouse(there + TPoint{8, -6});   // a pen
  ClickMouse();
  ClickMouse();
  EXPECT_FALSE(above->Visible());
  EXPECT_EQ(saved, 0);

  remove->SetBounds(10, 60, 100, 30);
  for (auto goes : {&TControl::SetEnabled, &TControl::SetVisible}) {
    saved = 0;
    save->SetEnabled(true);
    save->OnClick = [this, goes](TObject*) { ++saved, (save->*goes)(false); };
    DoubleClick(*save);
    EXPECT_EQ(saved, 1);
    EXPECT_EQ(removed, 0) << "what was below the button";
  }
}

// It strays, and hits what the first press has uncovered.
TEST_F(Slips, ASecondPressBesideAButtonThatHasGoneIsDropped) {
  TTestClock clock;
  const TDesktopClock desktop;
  TOwned<TForm> above(New<TForm>(nullptr));
  above->SetBounds(100, 100, 400, 300);
  TButton* exit = Button(*above, "Exit", 60);
  exit->OnClick = [&](TObject*) { above->Close(); };
  for (const auto& [after, pressed] : {std::pair{150, 0}, {290, 0}, {400, 1}}) {
    saved = 0;
    above->Show();
    Click(*exit, 40, 15);
    clock.Advance(after);
    MoveMouse(CursorPos() + TPoint{14, 5});
    ClickMouse();
    EXPECT_EQ(saved, pressed) << after;
    clock.Advance(5000);
  }
}

// A worn button: one press arrives two or three times.
TEST_F(Slips, ABounceIsOnePress) {
  TTestClock clock;
  const TDesktopClock desktop;
  TButton* next = Button(*form, "Next", 110);
  int pressed = 0, once = 0;
  save->OnClick = [&](TObject*) { ++pressed; };
  next->OnClick = [&](TObject*) { ++once; };
  next->AnswerOnce();
  for (const int apart : {30, 75, 150}) {
    pressed = once = 0;
    for (TButton* button : {save, next}) {
      Click(*button);
      for (int i = 0; i < 2; ++i) clock.Advance(apart), ClickMouse();
      clock.Advance(5000);
    }
    EXPECT_EQ(pressed, apart < 80 ? 1 : 3) << apart;
    EXPECT_EQ(once, 1) << apart;
  }
}

TEST_F(Slips, ADisabledButtonIsNotClickedAtTheRelease) {
  MoveMouse(*save);
  PressMouse();
  save->SetEnabled(false);
  ReleaseMouse();
  EXPECT_EQ(saved, 0);
}

// The same keys lead to the same, one by one and all at once.
TEST_F(Slips, EachKeyWaitsForWhatTheOneBeforeHasLedTo) {
  std::string asked;
  remove->OnClick = [&](TObject*) {
    Post(remove, [&] {  // as a short cut's action may
      std::string horse;
      if (InputQuery("Horse", "Its name", horse)) asked += horse + ";";
      if (MessageDlg("Another?", mtConfirmation, {mrYes, mrNo}) == mrYes) name->SetFocus();
    });
  };
  const std::pair<int, TShiftState> keys[] = {
      {'D', {ssAlt}}, {'S', {}},    {'T', {}},       {VK_RETURN, {}}, {'N', {}}, {'A', {}},    {'D', {ssAlt}},
      {'L', {}},      {VK_TAB, {}}, {VK_RETURN, {}}, {'Y', {}},       {'B', {}}, {VK_TAB, {}}, {'C', {}}};
  for (const bool at_once : {false, true}) {
    asked.clear();
    name->SetText(""), diary->SetText("");
    diary->SetFocus();
    std::size_t next = 0, seen = 0;  // each third key opens a window
    for (int question = 0; !at_once && question < 4; ++question) AnswerModal([&](TCustomForm&) { ++seen; });
    const auto press = [&] { PressKeyLater(keys[next].first, keys[next].second), ++next; };
    TTimer hand(nullptr);
    hand.SetInterval(5);
    hand.OnTimer = [&](TObject*) {
      if (next == std::size(keys)) return hand.SetEnabled(false);
      if (seen >= std::min<std::size_t>((next + 2) / 3, 4)) press();
    };
    while (at_once && next < std::size(keys)) press();
    while (hand.Enabled()) Settle();
    EXPECT_EQ(asked, "st;l;") << at_once;
    EXPECT_EQ(name->Text(), "b") << at_once;
    EXPECT_EQ(diary->Text(), "ac") << at_once;
  }
}

// A composed letter comes by another way, and keeps its place all the same.
TEST_F(Slips, WhatIsTypedAheadGoesToWhoeverWrites) {
  diary->SetFocus();
  AnswerModal([&](TCustomForm& dialog) {
    dialog.SetModalResult(mrOk);  // but it still stands
    TypeText("Dear diary,");
    TypeKey(VK_SHIFT, {ssShift});
    TypeText("\rma f");
    Compose(u"\u00EA");
    TypeText("te");
  });
  std::string asked;
  InputQuery("Name", "Its name", asked);
  Settle();
  EXPECT_EQ(diary->Text(), "Dear diary,\r\nma f\xEAte");
}

// "Dressage L" and Tab, with the Shift of the L still down.
TEST_F(Slips, AShiftHeldTooLongDoesNotLeadBack) {
  for (const bool released : {false, true}) {
    name->SetFocus();
    PressKey(VK_SHIFT, {ssShift});
    PressKey('L', {ssShift});
    ReleaseKey('L', {ssShift});
    if (released) ReleaseKey(VK_SHIFT), PressKey(VK_SHIFT, {ssShift});
    TypeKey(VK_TAB, {ssShift});
    EXPECT_EQ(diary->Focused(), !released);
    ReleaseKey(VK_SHIFT);
  }
}

TEST_F(Slips, NorDoesItStopEnter) {
  name->SetFocus();
  PressKey(VK_SHIFT, {ssShift});
  PressKey('L', {ssShift});
  ReleaseKey('L', {ssShift});
  TypeKey(VK_RETURN, {ssShift});
  ReleaseKey(VK_SHIFT);
  EXPECT_EQ(saved, 1);
}

// Struck at once, or pressed again since nothing happened.
TEST_F(Slips, TheSecondEnterIsNotForTheWindowBelow) {
  TTestClock clock;
  const TDesktopClock desktop;
  struct {
    int After;    // milliseconds
    bool Stands;  // the dialog, which the first one closes
    const char* Then;
    int Saved;
    const char* Written;
  } const cases[] = {
      {40, true, "", 0, ""},                       // a worn key
      {400, false, "", 1, ""},                     // on purpose, also when the program is busy by then
      {400, true, "", 0, ""},                      // the dialog did not go
      {400, true, "dear diary", 0, "dear diary"},  // typed on without waiting for a slow computer
      {40, true, "dear diary", 0, "dear diary"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << one.After << " " << one.Stands << one.Then);
    saved = 0;
    name->SetText("");
    name->SetFocus();
    const auto again = [&] {
      clock.Advance(one.After);
      TypeKey(VK_RETURN);
      TypeText(one.Then);
    };
    AnswerModal([&](TCustomForm&) {
      TypeKey(VK_RETURN);
      if (one.Stands) again();
    });
    std::string asked;
    InputQuery("Name", "Its name", asked);
    if (!one.Stands) clock.Advance(one.After), PressKeyLater(VK_RETURN), clock.Advance(1000);
    Settle();
    EXPECT_EQ(saved, one.Saved);
    EXPECT_EQ(name->Text(), one.Written);
    clock.Advance(5000);
  }

  saved = 0;
  AnswerModal([&](TCustomForm&) {
    for (int i = 0; i < 3; ++i) TypeKey(VK_RETURN), clock.Advance(600);
  });
  std::string asked;
  InputQuery("Name", "Its name", asked);
  Settle();
  EXPECT_EQ(saved, 0) << "nor is the third";
}

TEST_F(Slips, AQuestionTakesNothingFromWhoHasNotSeenIt) {
  TTestClock clock;
  const TDesktopClock desktop;
  remove->OnClick = [this](TObject*) {
    if (MessageDlg("Delete it?", mtConfirmation, {mrYes, mrNo}, mrYes) == mrYes) ++removed;
  };
  for (const auto& [key, shift, answers] : {std::tuple{int{'Y'}, TShiftState{ssAlt}, true}, {VK_RETURN, {}, false}}) {
    removed = 0;
    int seen = -1;
    AnswerModal([&](TCustomForm& question) {
      Settle();
      EXPECT_EQ(question.ModalResult(), mrNone) << "pressed before there was anything to see";
      clock.Advance(600);
      TypeKey(key, shift);
      seen = question.ModalResult();
    });
    PressKeyLater(key, shift);
    remove->Click();
    EXPECT_EQ(seen, answers ? mrYes : mrNo);
    EXPECT_EQ(removed, answers);
    clock.Advance(5000);
  }
}

// A name or a date, Tab and Enter: the right keys after the wrong button.
TEST_F(Slips, WhatDestroysTakesAnAnswerOfItsOwn) {
  TTestClock clock;
  const TDesktopClock desktop;
  remove->OnClick = [this](TObject*) {
    if (MessageDlg("Delete it?", mtConfirmation, {mrYes, mrNo}, mrYes) == mrYes) ++removed;
  };
  for (const char* text : {"Daisy Miller\t\r", "5/3/2026\r", "\t\r", "\r", " ", "y\r"}) {
    for (const int pause : {90, 3000}) {
      AnswerModal([&](TCustomForm& question) {
        for (const char* letter = text; *letter && question.ModalResult() == mrNone; ++letter)
          TypeText(std::string_view(letter, 1)), clock.Advance(pause);
        if (question.ModalResult() == mrNone) TypeKey(VK_ESCAPE);
      });
      Click(*remove);
      EXPECT_EQ(removed, 0) << text << pause;
      clock.Advance(5000);
    }
  }
  AnswerModal([&](TCustomForm&) { TypeKey(VK_RIGHT), TypeKey(VK_RETURN); });
  Click(*remove);
  EXPECT_EQ(removed, 1) << "by an arrow";
  AnswerModal([&](TCustomForm&) {
    TypeKey(VK_RIGHT);
    for (const char* text : {"Daisy", "\r"}) clock.Advance(3000), TypeText(text);
  });
  Click(*remove);
  EXPECT_EQ(removed, 1) << "by an arrow, but a word came behind it";
}

// The right button in place of the left one, or the menu key, which lies between others.
TEST_F(Slips, WhatOneWritesOverTheMenuOfATextIsForTheText) {
  for (const bool by_key : {false, true}) {
    name->SetFocus();
    name->SetText("Luna");
    name->SetSelection(4, 4);
    AnswerMenu([](TPopupMenu& menu) {
      TypeText(" Bay");
      EXPECT_FALSE(menu.IsOpen());
    });
    by_key ? TypeKey(VK_APPS) : RightClick(*name);
    Settle();
    EXPECT_EQ(name->Text(), "Luna Bay") << by_key;
  }
}

// She sees the menu, and presses the left one, a little lower: there is Undo.
TEST_F(Slips, ThePressThatWasMeantOnlyClosesTheMenuOfAText) {
  name->SetFocus();
  name->SetText("");
  TypeText("45");
  AnswerMenu([](TPopupMenu& menu) {
    const TPoint at = CursorPos();
    MoveMouse(at + TPoint(5, 8));
    ClickMouse();
    EXPECT_FALSE(menu.IsOpen());
  });
  RightClick(*name);
  Settle();
  EXPECT_EQ(name->Text(), "45");

  // She has looked through the menu, and comes back.
  AnswerMenu([](TPopupMenu&) {
    const TPoint at = CursorPos();
    for (const int below : {8, 40, 8}) MoveMouse(at + TPoint(5, below));
    ClickMouse();
  });
  RightClick(*name);
  Settle();
  EXPECT_NE(name->Text(), "45") << "Undo";
}

TEST_F(Slips, SmallMovementsOfATouchpadAddUp) {
  auto* list = new TListBox(form.get());
  list->SetParent(form.get());
  list->SetBounds(150, 110, 200, 60);
  for (int i = 0; i < 100; ++i) list->Items().Add(std::to_string(i));
  const auto scrolled = [&](int times, int angle) {
    list->SetTopIndex(0);
    MoveMouse(*save);
    ScrollBy(-1);  // elsewhere: what is left over from before is forgotten
    MoveMouse(*list);
    for (int i = 0; i < times; ++i) ScrollBy(angle);
    return list->TopIndex();
  };
  const int notch = scrolled(1, -120);
  EXPECT_GT(notch, 0);
  EXPECT_EQ(scrolled(12, -10), notch);
  EXPECT_EQ(scrolled(8, -30), 2 * notch);
  EXPECT_EQ(scrolled(2, -119), notch);
  EXPECT_EQ(scrolled(11, -10), 0);
}

// The reason for a refused letter lies where the next click goes: it must not take it.
TEST_F(Slips, AHintTakesNoClick) {
  TButton* ok = Button(*form, "Ok", 60);
  int pressed = 0;
  ok->OnClick = [&](TObject*) { ++pressed; };
  name->SetBounds(10, 30, 200, 25);
  name->SetFocus();
  MoveMouse(*ok);
  RefuseInput(*name, "Only a number fits here.");
  ASSERT_NE(ShownHint(), "");
  ClickMouse();
  EXPECT_EQ(pressed, 1);
}

TEST_F(Slips, ADoubleClickOnOkLeadsBackToo) {
  TButton* ok = Button(*form, "Ok", 60);
  int pressed = 0;
  ok->OnClick = [&](TObject*) { ++pressed; };
  ok->SetDefault(true);
  name->SetFocus();
  RefuseInput(*name, "Only digits fit here.");
  DoubleClick(*ok);
  EXPECT_EQ(pressed, 0);
  EXPECT_TRUE(name->Focused());
  EXPECT_NE(ShownHint(), "");
  Click(*ok);
  EXPECT_EQ(pressed, 1);
}

// Ok leads back to what was refused, unless one has gone back to it already. Keys that do nothing there are no way
// back.
TEST_F(Slips, OnlyKeysThatWorkOnAFieldCorrectIt) {
  const std::pair<int, bool> keys[] = {{VK_PRIOR, true}, {VK_NEXT, true},    {VK_INSERT, true},
                                       {VK_HOME, false}, {VK_DELETE, false}, {VK_LEFT, false}};
  for (const auto& [key, leads_back] : keys) {
    name->SetText("Daisy");
    name->SetFocus();
    name->SelectAll();
    RefuseInput(*name, "Only a number fits here.");
    TypeKey(key);
    EXPECT_EQ(ReturnToRefusal(*form), leads_back) << key;
  }
}

}  // namespace
