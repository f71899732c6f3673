#include <gtest/gtest.h>

#include "platform/ui/refusal.h"
#include "platform/ui/testing.h"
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

// Typed before the dialog stood, or when it had closed already.
TEST_F(Slips, WhatIsTypedAheadGoesToWhoeverWrites) {
  PressKeyLater('X');  // for the window that is in front now
  AnswerModal([&](TCustomForm& question) {
    Settle();
    EXPECT_EQ(question.ModalResult(), mrNone);
    question.SetModalResult(mrNo);
  });
  remove->Click();

  std::string asked = "old";
  PressKeyLater('N');
  AnswerModal([&](TCustomForm& question) {
    Settle();
    question.SetModalResult(mrOk);
  });
  EXPECT_TRUE(InputQuery("Name", "Its name", asked));
  EXPECT_EQ(asked, "n") << "it was marked";

  name->SetFocus();
  name->SetText("");
  AnswerModal([&](TCustomForm& dialog) {
    dialog.SetModalResult(mrOk);
    TypeText("Dear diary");  // it has its answer, but still stands
  });
  InputQuery("Name", "Its name", asked);
  Settle();
  EXPECT_EQ(name->Text(), "Dear diary");

  saved = 0;
  for (TCustomEdit* field : {static_cast<TCustomEdit*>(name), static_cast<TCustomEdit*>(diary)}) {
    field->SetText("");
    field->SetFocus();
    AnswerModal([&](TCustomForm& dialog) {
      dialog.SetModalResult(mrOk);
      TypeText("\rDear diary,");
      TypeKey(VK_SHIFT, {ssShift});
      TypeText("\rma f");
      Compose(u"\u00EA");
      TypeText("te");
    });
    InputQuery("Name", "Its name", asked);
    Settle();
  }
  EXPECT_EQ(name->Text(), "Dear diary,ma f\xEAte");
  EXPECT_EQ(diary->Text(), "Dear diary,\r\nma f\xEAte") << "the first Enter was the dialog's";
  EXPECT_EQ(saved, 0);

  diary->SetText("");
  AnswerModal([&](TCustomForm& dialog) {
    for (const int key : {static_cast<int>('D'), static_cast<int>(VK_RETURN), static_cast<int>('E')})
      PressKeyLater(key);
    dialog.SetModalResult(mrOk);
  });
  InputQuery("Name", "Its name", asked);
  Settle();
  EXPECT_EQ(diary->Text(), "d\r\ne") << "they came for a window that had gone";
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
