#include "app/common/message_box.h"

#include <gtest/gtest.h>

#include "app/app_testing.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"

namespace {

// Which buttons show for the flags, where, and what each of them and the keys answer.
TEST(MessageBox, AnswersTheButton) {
  struct {
    TMsgButtons Buttons;
    const char *Positive, *Negative;
    int Answer, Refusal, Escape;
  } const cases[] = {
      {{mbYes, mbNo}, "YesBtn", "NoBtn", mrYes, mrNo, mrNo},
      {{mbOk}, "OkBtn", "", mrOk, 0, 0},
      {{mbOk, mbCancel}, "OkBtn", "CancelBtn", mrOk, mrCancel, mrCancel},
      {{mbAbort}, "", "AbortBtn", 0, mrAbort, mrAbort},
      {{mbYes, mbOk}, "YesBtn", "", mrYes, 0, 0},
      {{}, "", "", 0, 0, 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << "buttons " << one.Buttons.Bits());
    const std::string positive = one.Positive, negative = one.Negative;
    const auto answer = [&](auto what) {
      AnswerModal([&, what](TCustomForm& form) { what(form); });
      return TMsgForm::ShowMsg("Well?", one.Buttons);
    };
    EXPECT_EQ(answer([&](TCustomForm& form) {
                std::string shown;
                for (const char* name : {"OkBtn", "YesBtn", "CancelBtn", "NoBtn", "AbortBtn"})
                  if (Find(form, name).Visible()) shown += name;
                EXPECT_EQ(shown, positive + negative);
                const bool both = !positive.empty() && !negative.empty();
                for (const std::string& name : {positive, negative}) {
                  if (name.empty()) continue;
                  EXPECT_EQ(Find(form, name).Left(), !both ? 119 : name == positive ? 36 : 140);
                }
                PressCloseBox(form);
              }),
              mrCancel);
    if (one.Answer) {
      EXPECT_EQ(answer([&](TCustomForm& form) { Click(Find(form, positive)); }), one.Answer);
      EXPECT_EQ(answer([&](TCustomForm&) { TypeKey(VK_RETURN); }), one.Answer);
    }
    if (one.Refusal) {
      EXPECT_EQ(answer([&](TCustomForm& form) { Click(Find(form, negative)); }), one.Refusal);
      EXPECT_EQ(answer([&](TCustomForm&) { TypeKey(VK_ESCAPE); }), one.Escape);
    }
  }
}

TEST(MessageBox, ShowsFoldersAsTheyAreCalled) {
  for (const auto& [text, shown] : {std::pair{"May not write in /home/Zo\xC3\xAB", "May not write in /home/Zo\xEB"},
                                    {"Delete Zo\xEB?", "Delete Zo\xEB?"}}) {
    AnswerModal([&, shown = shown](TCustomForm& form) {
      EXPECT_EQ(dynamic_cast<TMsgForm&>(form).MsgLabel->Caption(), shown);
      PressCloseBox(form);
    });
    Tell(text);
  }
}

// Who types on when a question about her work comes up has not read it.
TEST(MessageBox, NothingIsLostByTypingOn) {
  TTestClock clock;
  for (const char* text :
       {"yesterday", " and you", "now i go to bed\r\r", "no\rno", "Daisy Miller\t\r", "12/5/2026\t ", "\b\r"}) {
    for (const int pause : {90, 3000}) {
      SCOPED_TRACE(testing::Message() << text << pause);
      const auto type_on = [&](TCustomForm& form) {
        for (const char* letter = text; *letter && form.ModalResult() == mrNone; ++letter)
          TypeText(std::string_view(letter, 1)), clock.Advance(pause);
        if (form.ModalResult() == mrNone) TypeKey(VK_ESCAPE);
      };
      AnswerModal(type_on);
      EXPECT_FALSE(AskToDelete());
      AnswerModal(type_on);
      EXPECT_NE(AskToSave(), mrNo);
    }
  }
  // Who has read it answers: by an arrow, by the letter of the answer, or the one that costs nothing by Enter.
  const auto answers = [](auto ask, std::initializer_list<std::pair<int, TShiftState>> keys) {
    AnswerModal([&](TCustomForm& form) {
      for (const auto& [key, shift] : keys)
        if (form.ModalResult() == mrNone) TypeKey(key, shift);  // else it would answer the next one
    });
    return static_cast<int>(ask());
  };
  const auto ask_to_delete = [] { return AskToDelete(); };
  EXPECT_TRUE(answers(ask_to_delete, {{'Y', {ssAlt}}}));
  EXPECT_TRUE(answers(ask_to_delete, {{VK_LEFT, {}}, {VK_RETURN, {}}}));
  EXPECT_FALSE(answers(ask_to_delete, {{VK_RETURN, {}}}));
  for (const int key : {VK_BACK, VK_DELETE, VK_UP, VK_END})  // she corrects a name, and Delete stood beside Change
    EXPECT_FALSE(answers(ask_to_delete, {{VK_LEFT, {}}, {key, {}}, {VK_RETURN, {}}, {VK_ESCAPE, {}}})) << key;
  EXPECT_EQ(answers(AskToSave, {{VK_RETURN, {}}}), mrYes);
  EXPECT_EQ(answers(AskToSave, {{VK_RIGHT, {}}, {VK_RETURN, {}}}), mrNo);
  EXPECT_EQ(answers(AskToSave, {{VK_TAB, {}}, {VK_RETURN, {}}}), mrYes);
  EXPECT_EQ(answers(AskToSave, {{'N', {ssAlt}}, {VK_ESCAPE, {}}}), mrCancel) << "Alt+N is New everywhere else";
}

// A class that she types at a notice ends with the Alt+O of its own window.
TEST(MessageBox, AltAndItsLetterBehindWordsIsTypedOn) {
  TTestClock clock;
  const TDesktopClock desktop;
  AnswerModal([&](TCustomForm& form) {
    clock.Advance(700);
    for (const char letter : std::string_view("Trail\tFay")) TypeText(std::string_view(&letter, 1)), clock.Advance(120);
    TypeKey('O', {ssAlt});
    EXPECT_EQ(form.ModalResult(), mrNone);
    clock.Advance(2500);  // she looks up
    TypeKey('O', {ssAlt});
    EXPECT_EQ(form.ModalResult(), mrOk);
  });
  Tell("'Milker' is not in the list.");
}

TEST(MessageBox, AWordFromAnInputMethodIsOneToo) {
  TTestClock clock;
  const TDesktopClock desktop;
  AnswerModal([&](TCustomForm& form) {
    clock.Advance(700);
    for (const char16_t letter : std::u16string_view(u"\u00c5sa"))
      Compose(std::u16string(1, letter)), clock.Advance(120);
    clock.Advance(500);
    TypeKey(VK_RETURN);
    EXPECT_EQ(form.ModalResult(), mrNone);
    clock.Advance(2500);
    TypeKey(VK_RETURN);
  });
  Tell("'Milker' is not in the list.");
}

// She has read it: "y" deletes nothing, and "No" has no letter.
TEST(MessageBox, ALetterAloneIsNoWord) {
  TTestClock clock;
  const TDesktopClock desktop;
  const auto answer = [&](auto ask, const char* letter, std::initializer_list<std::pair<int, TShiftState>> keys) {
    AnswerModal([&](TCustomForm& form) {
      TypeText(letter);
      for (const auto& [key, shift] : keys) clock.Advance(700), TypeKey(key, shift);
      if (form.ModalResult() == mrNone) TypeKey(VK_ESCAPE);
    });
    return static_cast<int>(ask());
  };
  EXPECT_TRUE(answer([] { return AskToDelete(); }, "y", {{'Y', {ssAlt}}}));
  EXPECT_EQ(answer(AskToSave, "n", {{VK_RIGHT, {}}, {VK_RETURN, {}}}), mrNo);
}

// She tries Tab first, as everywhere, or the letter of an answer that has none. That takes nothing along.
TEST(MessageBox, AnArrowAnswersRightBehindAKeyThatLeadsNowhere) {
  TTestClock clock;
  const TDesktopClock desktop;
  for (const auto& [key, shift] : {std::pair(int{VK_TAB}, TShiftState()), std::pair(int{'N'}, TShiftState{ssAlt})}) {
    AnswerModal([&](TCustomForm& form) {
      TypeKey(key, shift);
      for (const int next : {VK_RIGHT, VK_RETURN}) clock.Advance(250), TypeKey(next);
      if (form.ModalResult() == mrNone) TypeKey(VK_ESCAPE);
    });
    EXPECT_EQ(AskToSave(), mrNo) << key;
  }
}

// Escape struck for Tab, then Tab and Enter: a whole visit must not go by that. Nor must an arrow that was meant for
// her text lead from No to Yes, where a later Enter deletes.
TEST(MessageBox, EscapeForTabAndOnLosesNothing) {
  TTestClock clock;
  const TDesktopClock desktop;
  const TOwned<TForm> form(new TForm(nullptr));
  form->Show();
  const auto answer = [&](int key, int pause, auto ask) {
    AnswerModal([&](TCustomForm&) {
      clock.Advance(200), TypeKey(key);
      clock.Advance(pause), TypeKey(VK_RETURN);
    });
    TypeKey(VK_ESCAPE);
    const auto answered = ask();
    clock.Advance(5000);
    return answered;
  };
  EXPECT_EQ(answer(VK_TAB, 300, [] { return AskToSave(); }), mrYes);
  EXPECT_FALSE(answer(VK_RIGHT, 2500, [] { return AskToDelete(); }));
}

// "Judy" with Alt held down all the way: journal, users, delete the user, yes.
TEST(MessageBox, AnAltThatWasDownBeforeAnswersNothing) {
  const TOwned<TForm> form(new TForm(nullptr));
  form->Show();
  PressKey(VK_MENU);
  AnswerModal([](TCustomForm& form) {
    TypeKey('Y', {ssAlt});
    EXPECT_EQ(form.ModalResult(), mrNone);
    ReleaseKey(VK_MENU);
    PressKey(VK_MENU);
    TypeKey('Y', {ssAlt});
  });
  EXPECT_TRUE(AskToDelete());
  ReleaseKey(VK_MENU);
}

// Her eyes are on the next slip of paper, and her hands know the way from field to field.
TEST(MessageBox, ANoticeWaitsUntilItIsRead) {
  TTestClock clock;
  AnswerModal([&](TCustomForm& form) {
    for (const char* text : {"Poles\tStar\t2\t14\tMr. Hill\t\r", "Open Hunter\t \r"}) {
      TypeText(text);
      EXPECT_EQ(form.ModalResult(), mrNone) << text;
    }
    clock.Advance(3000);
    TypeKey(VK_RETURN);
    EXPECT_EQ(form.ModalResult(), mrOk);
  });
  Tell("Your Place is above the number of Riders");
}

TEST(MessageBox, TheSecondOfTwoQuickEntersIsForWhatComesNext) {
  TTestClock clock;
  const TDesktopClock desktop;
  TOwned<TForm> form(New<TForm>(nullptr));
  form->SetKeyPreview(true);
  form->OnKeyDown = [](TObject*, int&, TShiftState) { Tell("Your Place is above the number of Riders"); };
  form->Show();
  AnswerModal([&](TCustomForm& notice) {
    TypeKey(VK_RETURN);
    EXPECT_EQ(notice.ModalResult(), mrNone);
    clock.Advance(500);
    TypeKey(VK_RETURN);
    EXPECT_EQ(notice.ModalResult(), mrOk);
  });
  TypeKey(VK_RETURN);
}

// The database's own messages can be long. All of it can be read, and no button covers it.
TEST(MessageBox, GrowsWithItsText) {
  std::string text;
  for (int i = 0; i < 40; ++i) text += "a long story ";
  AnswerModal([&](TCustomForm& form) {
    auto& box = static_cast<TMsgForm&>(form);
    EXPECT_GT(box.MsgLabel->Height(), 128);
    EXPECT_GE(box.OkBtn->Top(), box.MsgLabel->BoundsRect().Bottom);
    EXPECT_GT(box.ClientHeight(), box.OkBtn->BoundsRect().Bottom);
    Click(*box.OkBtn);
  });
  Tell(text);
}

}  // namespace
