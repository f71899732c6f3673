/*
 * Drives real boxes through ShowMsg, Tell, AskToDelete and AskToSave, and checks which buttons
 * show, what mouse and keys answer, and how the text fits. These calls return only once the box
 * has closed. So each test first hands AnswerModal the actions that will end the box, then makes
 * the call, and checks the answer afterwards where there is one.
 */
#include "app/common/message_box.h"

#include <gtest/gtest.h>

#include "app/app_testing.h"
#include "controls/chrome/focus_image.h"
#include "controls/graphic/labels/label.h"
#include "platform/core/format.h"
#include "platform/core/resources.h"
#include "platform/graphics/text.h"

namespace {

// Which buttons show for the flags, where, and what each of them and the keys answer.
TEST(MessageBox, AnswersTheButton) {
  // A 0 means that no answer is expected from a button or key, and the checks below skip it.
  // {mbYes, mbOk} shows that Yes wins over Ok, and the empty set that a box without buttons can
  // still be closed.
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
                // The positive buttons come before the negative ones in this list, so a correct
                // pair reads "YesBtnNoBtn", and a stray third button breaks the match.
                for (const char* name : {"OkBtn", "YesBtn", "CancelBtn", "NoBtn", "AbortBtn"})
                  if (Find(form, name).Visible()) shown += name;
                EXPECT_EQ(shown, positive + negative);
                const bool both = !positive.empty() && !negative.empty();
                for (const std::string& name : {positive, negative}) {
                  if (name.empty()) continue;
                  // These places repeat the constants in ShowButtons and have to change with them.
                  EXPECT_EQ(Find(form, name).Left(), !both ? 119 : name == positive ? 36 : 140);
                }
                PressCloseBox(form);
              }),
              mrCancel);
    if (one.Answer) {
      EXPECT_EQ(answer([&](TCustomForm& form) { Click(Find(form, positive)); }), one.Answer);
      // Enter takes the positive button because these calls name no losing answer.
      EXPECT_EQ(answer([&](TCustomForm&) { TypeKey(VK_RETURN); }), one.Answer);
    }
    if (one.Refusal) {
      EXPECT_EQ(answer([&](TCustomForm& form) { Click(Find(form, negative)); }), one.Refusal);
      EXPECT_EQ(answer([&](TCustomForm&) { TypeKey(VK_ESCAPE); }), one.Escape);
    }
  }
}

TEST(MessageBox, ShowsFoldersAsTheyAreCalled) {
  // The first text is UTF-8, whose two bytes C3 AB become the single EB. The second holds EB
  // already, which is not valid UTF-8 there, and must come through unchanged.
  for (const auto& [text, shown] : {std::pair{"May not write in /home/Zo\xC3\xAB", "May not write in /home/Zo\xEB"},
                                    {"Delete Zo\xEB?", "Delete Zo\xEB?"}}) {
    AnswerModal([&, shown = shown](TCustomForm& form) {
      EXPECT_EQ(dynamic_cast<TMsgForm&>(form).MsgLabel->Caption(), shown);
      PressCloseBox(form);
    });
    Tell(text);
  }
}

// Only an arrow, Alt with its letter or the mouse leads to the answer by which something is lost.
TEST(MessageBox, NothingIsLostByTypingOn) {
  // The texts mix words that begin with y or n with Enter, Tab and Backspace, as somebody still
  // writing would press them.
  for (const char* text :
       {"yesterday", " and you", "now i go to bed\r", "no\r", "Daisy Miller\t\r", "12/5/2026\t ", "\b\r"}) {
    const auto type_on = [&](TCustomForm& form) {
      TypeText(text);
      // Without Enter the box is still open, since plain letters press nothing here, and Escape
      // has to end it.
      if (form.ModalResult() == mrNone) TypeKey(VK_ESCAPE);
    };
    AnswerModal(type_on);
    EXPECT_FALSE(AskToDelete()) << text;
    AnswerModal(type_on);
    // Yes is allowed: the Enter in "no\r" saves, which loses nothing.
    EXPECT_NE(AskToSave(), mrNo) << text;
  }
  const auto answers = [](auto ask, std::initializer_list<std::pair<int, TShiftState>> keys) {
    AnswerModal([&](TCustomForm&) {
      for (const auto& [key, shift] : keys) TypeKey(key, shift);
    });
    return static_cast<int>(ask());
  };
  // AskToDelete is overloaded and has a default argument, so its bare name cannot be passed to the
  // template as AskToSave is.
  const auto ask_to_delete = [] { return AskToDelete(); };
  EXPECT_TRUE(answers(ask_to_delete, {{'Y', {ssAlt}}}));
  EXPECT_TRUE(answers(ask_to_delete, {{VK_LEFT, {}}, {VK_RETURN, {}}}));
  EXPECT_FALSE(answers(ask_to_delete, {{VK_RETURN, {}}}));
  // After Left, Enter would answer Yes; each of these keys must take that back.
  for (const int key : {VK_BACK, VK_DELETE, VK_UP, VK_TAB})  // a name is corrected, and Delete stood beside Change
    EXPECT_FALSE(answers(ask_to_delete, {{VK_LEFT, {}}, {key, {}}, {VK_RETURN, {}}})) << key;
  EXPECT_EQ(answers(AskToSave, {{VK_RETURN, {}}}), mrYes);
  EXPECT_EQ(answers(AskToSave, {{VK_RIGHT, {}}, {VK_RETURN, {}}}), mrNo);
  // Had Alt+N pressed No, the answer would be mrNo before Escape arrived.
  EXPECT_EQ(answers(AskToSave, {{'N', {ssAlt}}, {VK_ESCAPE, {}}}), mrCancel) << "Alt+N is New in the window behind";
}

// The database's own messages can be long. All of it can be read, and no button covers it.
TEST(MessageBox, GrowsWithItsText) {
  std::string text;
  for (int i = 0; i < 40; ++i) text += "a long story ";
  AnswerModal([&](TCustomForm& form) {
    auto& box = static_cast<TMsgForm&>(form);
    // 520 characters must raise the label, move the button below it and stretch the box around
    // both, as ShowText does.
    EXPECT_GT(box.MsgLabel->Height(), 128);
    EXPECT_GE(box.OkBtn->Top(), box.MsgLabel->BoundsRect().Bottom);
    EXPECT_GT(box.ClientHeight(), box.OkBtn->BoundsRect().Bottom);
    Click(*box.OkBtn);
  });
  Tell(text);
}

// "in" alone on a line, above the folder, reads like a mistake.
TEST(MessageBox, TheLineAboveAFolderIsOne) {
  AnswerModal([](TCustomForm& form) {
    TfcLabel& label = *static_cast<TMsgForm&>(form).MsgLabel;
    // The text up to the first line break must be as high as a single "x"; more would mean that it
    // was wrapped.
    const std::string line = label.Caption().substr(0, label.Caption().find_first_of("\r\n"));
    EXPECT_EQ(CalcText(label.Font(), line, label.Width(), {tfWordBreak, tfNoPrefix}).Height,
              CalcText(label.Font(), "x", label.Width(), {tfWordBreak, tfNoPrefix}).Height)
        << line;
    PressCloseBox(form);
  });
  Tell(Format(LoadStr(txFilesKept), "/home/anna/.local/share/paddora/Data/", "Shows~1.DBK"));
}

}  // namespace
