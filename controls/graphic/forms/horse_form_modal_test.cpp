// Modal forms, exceptions, and handlers that free their own form.
#include <gtest/gtest.h>

#include "controls/graphic/forms/horse_form_testing.h"
#include "platform/ui/testing.h"

namespace {

TEST(Modal, AnsweredByTheTest) {
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  // ShowModal returns only when the form has its answer, so what is to happen while it is open
  // must be set up before the call.
  AnswerModal([](TCustomForm& open) {
    auto& horse = static_cast<THorseForm&>(open);
    EXPECT_TRUE(horse.Modal());
    TypeText("Luna");
    Click(*horse.OkButton);
  });
  EXPECT_EQ(form->ShowModal(), mrOk);
  EXPECT_EQ(form->NameEdit->Text(), "Luna");
  EXPECT_EQ(form->log, "create enter exit ok ");
  EXPECT_FALSE(form->Visible());

  // A form that has been answered is hidden, not freed, and can be shown again. Escape presses the
  // button with Cancel=yes, whose ModalResult of 2 is mrCancel.
  AnswerModal([](TCustomForm&) { TypeKey(VK_ESCAPE); });
  EXPECT_EQ(form->ShowModal(), mrCancel);
}

TEST(Modal, CloseBoxGivesCancel) {
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  AnswerModal([](TCustomForm& open) {
    open.SetModalResult(mrOk);
    open.Close();  // whatever a handler had set
  });
  EXPECT_EQ(form->ShowModal(), mrCancel);
  AnswerModal([](TCustomForm& open) {
    open.SetModalResult(mrOk);
    // Unlike Close, which is a call from code and replaces the result, the close box is input and
    // comes too late once a result is set.
    PressCloseBox(open);
  });
  EXPECT_EQ(form->ShowModal(), mrOk) << "a form that has its answer takes no more input";
  AnswerModal(PressCloseBox);
  EXPECT_EQ(form->ShowModal(), mrCancel);

  int asked = 0;
  // Refuses the first question and agrees to the second. The close box asks first and is turned
  // down; the posted mrYes then asks again, so a result set by code can be refused too.
  form->OnCloseQuery = [&](TObject*, bool& can_close) { can_close = ++asked > 1; };
  AnswerModal([](TCustomForm& open) {
    PressCloseBox(open);
    // Posted so that it runs after the press of the close box has been dealt with.
    Post(&open, [&open] { open.SetModalResult(mrYes); });
  });
  EXPECT_EQ(form->ShowModal(), mrYes) << "the first answer was refused";
  EXPECT_EQ(asked, 2);
}

TEST(Modal, OthersAreBlocked) {
  TOwned<THorseForm> below(New<THorseForm>(nullptr)), form(New<THorseForm>(nullptr));
  // The other form takes up 40 to 440 across and 40 to 272 down. Moved clear of it, this one can
  // miss the click only because it is blocked, not because it is covered.
  below->SetBounds(500, 300, 400, 232);
  below->Show();
  AnswerModal([&](TCustomForm& open) {
    Click(*below->OkButton);
    // No "exit" either: a modal form in front does not count as leaving the edit below.
    EXPECT_EQ(below->log, "create enter ");
    open.SetModalResult(mrCancel);
  });
  form->ShowModal();
  Click(*below->OkButton);
  EXPECT_EQ(below->log, "create enter exit ok ");
}

TEST(Modal, ExceptionReachesTheApplicationAndLifeGoesOn) {
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  form->CancelButton->OnClick = [](TObject*) { throw EInvalidOperation("No picture to Save!"); };
  // The description gives this button the result 2, which would end the modal form at the first
  // click and leave no time for the later ones.
  form->CancelButton->SetModalResult(0);
  AnswerModal([](TCustomForm& open) {
    auto& horse = static_cast<THorseForm&>(open);
    Click(*horse.CancelButton);
    EXPECT_EQ(TakeErrors(), std::vector<std::string>{"No picture to Save!"});
    // Abort raises an exception that stops the handler but is not reported as an error.
    horse.CancelButton->OnClick = [](TObject*) { Abort(); };
    Click(*horse.CancelButton);
    EXPECT_TRUE(TakeErrors().empty()) << "a silent end is silent";
    Click(*horse.OkButton);
  });
  EXPECT_EQ(form->ShowModal(), mrOk);
}

TEST(Modal, HandlerMayFreeItsForm) {
  auto* form = New<THorseForm>(nullptr);
  TRef<THorseForm> alive = form;
  // Free within a handler ends the form at once for every TRef, yet the memory stays until the
  // event is over, so the handler may still reach the button.
  form->OkButton->OnClick = [form](TObject*) {
    form->Free();
    form->OkButton->SetCaption("the memory is still there");
  };
  form->Show();
  Click(*form->OkButton);
  EXPECT_FALSE(alive);
  EXPECT_EQ(Screen().ActiveForm(), nullptr);

  form = New<THorseForm>(nullptr);
  alive = form;
  // The edit is in the middle of its own key press when its form goes, and must not carry on as if
  // it were alive.
  form->NameEdit->OnKeyPress = [form](TObject*, char&) { form->Free(); };
  form->Show();
  TypeText("a");
  EXPECT_FALSE(alive);

  form = New<THorseForm>(nullptr);
  alive = form;
  // With the form gone there is no result left to read, so ShowModal answers mrCancel.
  AnswerModal([](TCustomForm& open) { open.Free(); });
  EXPECT_EQ(form->ShowModal(), mrCancel);
  EXPECT_FALSE(alive);
}

}  // namespace
