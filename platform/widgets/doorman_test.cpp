#include <gtest/gtest.h>

#include "platform/ui/refusal.h"
#include "platform/ui/testing.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/memo.h"

// Who gets a key or a press of the mouse, and that a slip of the hand does no harm.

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
  AnswerModal([](TCustomForm& question) {
    TypeKey('Y', {ssCtrl});
    EXPECT_EQ(question.ModalResult(), mrNone);
    KeyInput({'Y', {}, u"\u043D"}, [] {});
    ReleaseKey('Y');
  });
  TypeKey('D', {ssAlt});
  EXPECT_EQ(removed, 2) << "also from the key that writes a Cyrillic one";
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
    for (int i = 0; i < 3; ++i) {
      if (i == 1) ReleaseKey(key);  // as the desktop may tell of a held key
      RepeatKey(key);
    }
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
  for (const auto& [held, command] : {std::pair{VK_CONTROL, TShiftState{ssCtrl}}, {VK_MENU, {ssAlt}}}) {
    PressKey('S', command);
    RepeatKey('S', command);
    ReleaseKey(held);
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
      if (!InputQuery("Horse", "Its name", horse)) return;
      asked += horse + ";";
      if (horse == "l") name->SetFocus();
    });
  };
  const std::pair<int, TShiftState> keys[] = {{'D', {ssAlt}},  {'S', {}},      {'T', {}},    {VK_RETURN, {}},
                                              {'A', {}},       {'D', {ssAlt}}, {'L', {}},    {VK_TAB, {}},
                                              {VK_RETURN, {}}, {'B', {}},      {VK_TAB, {}}, {'C', {}}};
  for (const bool at_once : {false, true}) {
    asked.clear();
    name->SetText(""), diary->SetText("");
    diary->SetFocus();
    std::size_t next = 0;
    int seen = 0;  // windows: the first key and the sixth open one
    for (int window = 0; !at_once && window < 2; ++window) AnswerModal([&](TCustomForm&) { ++seen; });
    const auto press = [&] { PressKeyLater(keys[next].first, keys[next].second), ++next; };
    TTimer hand(nullptr);
    hand.SetInterval(5);
    hand.OnTimer = [&](TObject*) {
      if (next == std::size(keys)) return hand.SetEnabled(false);
      if (seen == (next > 0) + (next > 5)) press();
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

TEST_F(Slips, AQuestionTakesNoKeyFromBeforeItWasSeen) {
  for (const auto& [key, shift] : {std::pair{int{'Y'}, TShiftState{ssAlt}}, {VK_RETURN, {}}}) {
    AnswerModal([&](TCustomForm& question) {
      Settle();
      EXPECT_EQ(question.ModalResult(), mrNone);
      TypeKey(key, shift);
      EXPECT_NE(question.ModalResult(), mrNone);
    });
    PressKeyLater(key, shift);
    remove->Click();
  }
  EXPECT_EQ(removed, 2);
}

// Neither Enter, Tab nor plain letters lead to the answer that destroys.
TEST_F(Slips, WhatDestroysTakesAnAnswerOfItsOwn) {
  remove->OnClick = [this](TObject*) {
    if (MessageDlg("Delete it?", mtConfirmation, {mrYes, mrNo}, mrYes) == mrYes) ++removed;
  };
  for (const char* text : {"Daisy Miller\t\r", "5/3/2026\r", "\t\r", " ", "y\r"}) {
    AnswerModal([&](TCustomForm&) { TypeText(text); });
    Click(*remove);
    EXPECT_EQ(removed, 0) << text;
  }
  AnswerModal([&](TCustomForm&) { TypeKey(VK_RIGHT), TypeKey(VK_RETURN); });
  Click(*remove);
  AnswerModal([&](TCustomForm&) { TypeKey('Y', {ssAlt}); });
  Click(*remove);
  EXPECT_EQ(removed, 2);
}

TEST_F(Slips, AButtonIsLeftWhenItsDialogClosesWithTheMouseElsewhere) {
  int inside = 0;
  remove->OnMouseEnter = [&](TObject*) { ++inside; };
  remove->OnMouseLeave = [&](TObject*) { --inside; };
  for (const TPoint elsewhere : {TPoint{5, 5}, form->ClientToScreen({390, 290})}) {
    AnswerModal([&](TCustomForm&) { MoveMouse(elsewhere), TypeKey(VK_ESCAPE); });
    Click(*remove);
    EXPECT_EQ(inside, 0) << elsewhere.X;
    AnswerModal([&](TCustomForm&) { MoveMouse(elsewhere), TypeKey(VK_ESCAPE); });
    MoveMouse(*remove);
    TypeKey('D', {ssAlt});
    EXPECT_EQ(inside, 0) << elsewhere.X;
  }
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

}  // namespace
