#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/core/clock.h"
#include "platform/ui/refusal.h"
#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/dialogs.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/panels.h"

namespace {

TEST(MessageDlg, AnswersByMouseKeysAndCloseBox) {
  const struct {
    TMsgDlgButtons Buttons;
    std::function<void(TCustomForm&)> Answer;
    int Result;
  } cases[] = {
      {{mrYes, mrNo}, [](TCustomForm& box) { Click(Part<TButton>(box, "NoButton")); }, mrNo},
      {{mrYes, mrNo}, [](TCustomForm&) { TypeText("y"); }, mrYes},
      {{mrYes, mrNo, mrCancel}, [](TCustomForm&) { TypeKey(VK_RETURN); }, mrYes},
      {{mrYes, mrNo, mrCancel}, [](TCustomForm&) { TypeKey(VK_ESCAPE); }, mrCancel},
      {{mrYes, mrNo}, [](TCustomForm&) { TypeKey(VK_ESCAPE); }, mrNo},
      {{mrOk}, [](TCustomForm& box) { PressCloseBox(box); }, mrOk},
  };
  for (auto& one : cases) {
    AnswerModal([&](TCustomForm& box) {
      EXPECT_EQ(Part<TLabel>(box, "Message").Caption(), "Delete record?");
      one.Answer(box);
    });
    EXPECT_EQ(MessageDlg("Delete record?", mtConfirmation, one.Buttons), one.Result);
  }
}

TEST(MessageDlg, NoReasonOfAFieldStandsInFrontOfAQuestion) {
  const TOwned<TForm> form(new TForm(nullptr));
  auto* field = new TEdit(form.get());
  field->SetParent(form.get());
  form->Show();
  RefuseInput(*field, "Only a number fits here.");
  ASSERT_NE(ShownHint(), "");
  AnswerModal([](TCustomForm& box) {
    EXPECT_EQ(ShownHint(), "");
    box.SetModalResult(mrOk);
  });
  MessageDlg("Is that right?", mtConfirmation, {mrOk});
}

// A name that is not in the list, a day that cannot be: who leaves a field is asked, and goes on where she meant to.
TEST(MessageDlg, AQuestionAboutTheFieldThatIsLeftKeepsNobodyThere) {
  const auto add = [](TForm& form, const char* name, int top) {
    auto* edit = new TEdit(&form);
    edit->SetParent(&form);
    edit->SetName(name);
    edit->SetBounds(10, top, 100, 26);
    return edit;
  };
  const TOwned<TForm> form(new TForm(nullptr));
  TEdit &horse = *add(*form, "Horse", 10), &rider = *add(*form, "Rider", 50);
  std::string stored;
  horse.OnExit = [&](TObject*) {
    const TOwned<TForm> dialog(new TForm(nullptr));
    const TEdit *breed = add(*dialog, "Breed", 10), *town = add(*dialog, "Town", 50);
    dialog->ShowModal();
    stored = breed->Text() + ", " + town->Text();
    if (MessageDlg("Is that right?", mtConfirmation, {mrYes, mrNo}) != mrYes) horse.SetFocus();
  };
  form->Show();
  for (const bool click : {false, true}) {
    for (const bool certain : {true, false}) {
      rider.SetText("");
      horse.SetText("");
      horse.SetFocus();
      AnswerModal([&](TCustomForm& dialog) {
        TypeText("Arab");
        click ? Click(Part<TEdit>(dialog, "Town")) : TypeKey(VK_TAB);
        TypeText("Bern");
        dialog.SetModalResult(mrOk);
      });
      AnswerModal([&](TCustomForm&) { TypeText(certain ? "y" : "n"); });
      click ? Click(rider) : TypeKey(VK_TAB);
      EXPECT_EQ(stored, "Arab, Bern");
      TypeText("Anna");
      EXPECT_EQ(rider.Text(), certain ? "Anna" : "");
      EXPECT_EQ(horse.Text(), certain ? "" : "Anna");
      const auto left = std::exchange(horse.OnExit, nullptr);
      rider.SetFocus();
      horse.OnExit = left;
    }
  }
}

TEST(MessageDlg, LongTextsFit) {
  std::string text;
  for (int i = 0; i < 60; ++i) text += "several words ";
  AnswerModal([&](TCustomForm& box) {
    auto& label = Part<TLabel>(box, "Message");
    auto& button = Part<TButton>(box, "OkButton");
    EXPECT_GT(label.Height(), 60);
    EXPECT_LE(label.Top() + label.Height(), button.Top());
    EXPECT_LE(button.Top() + button.Height(), box.ClientHeight());
    EXPECT_LT(box.Width(), 560);
    TypeKey(VK_RETURN);
  });
  ShowMessage(text);
}

TEST(InputQuery, KeepsTheValueWhenCancelled) {
  std::string year = "2004";
  AnswerModal([](TCustomForm&) {
    TypeText("2010");
    TypeKey(VK_ESCAPE);
  });
  EXPECT_FALSE(InputQuery("Enter Year", "Enter New Year:", year));
  EXPECT_EQ(year, "2004");
  AnswerModal([](TCustomForm& box) {
    EXPECT_EQ(Part<TEdit>(box, "Value").Text(), "2004");
    TypeText("2011");  // the old text was selected
    TypeKey(VK_RETURN);
  });
  EXPECT_TRUE(InputQuery("Enter Year", "", year));
  EXPECT_EQ(year, "2011");
}

TEST(DesktopDialogs, AreAnsweredByTests) {
  TOwned<TOpenPictureDialog> open(new TOpenPictureDialog(nullptr));
  AnswerDialog("/photos/star.jpg");
  AnswerDialog(std::nullopt);
  EXPECT_TRUE(open->Execute());
  EXPECT_FALSE(open->Execute());
  EXPECT_EQ(open->FileName(), "/photos/star.jpg");

  TOwned<TColorDialog> color(new TColorDialog(nullptr));
  AnswerDialog("clNavy");
  EXPECT_TRUE(color->Execute());
  EXPECT_EQ(color->Color(), clNavy);

  TFont font;
  AnswerDialog("Courier New");
  EXPECT_TRUE(ChooseFont(font));
  EXPECT_EQ(font.Name(), "Courier New");
}

}  // namespace
