// The focus, in a window that no desktop has ever activated.
#include <gtest/gtest.h>

#include "controls/graphic/forms/horse_form_testing.h"
#include "platform/ui/testing.h"

namespace {

struct Focus : testing::Test {
  TOwned<THorseForm> form{New<THorseForm>(nullptr)};
  void SetUp() override { form->Show(); }
  // Handlers set by the tests raise or refer to locals of the test's body, so none may be left to
  // run when the form is destroyed afterwards.
  void TearDown() override { form->NameEdit->OnExit = nullptr; }
};

TEST_F(Focus, ExitMayRaise) {
  form->NameEdit->OnExit = [](TObject*) { throw EInvalidOperation("Enter a name"); };
  // An exception in OnExit comes out of SetFocus itself and stops the change halfway: the old
  // control keeps the focus, and the form still names it as active.
  EXPECT_THROW(form->BreedEdit->SetFocus(), EInvalidOperation);
  EXPECT_TRUE(form->NameEdit->Focused());
  EXPECT_EQ(form->ActiveControl(), form->NameEdit);
  // "Star" is still selected as a whole, so the letter replaces it.
  TypeText("x");
  EXPECT_EQ(form->NameEdit->Text(), "x");

  // Here the change of focus comes from input, with no caller to catch anything, so the error is
  // collected and TakeErrors hands it out.
  Click(*form->BreedEdit);  // the same way; the exception ends at the application, not in Qt
  EXPECT_TRUE(form->NameEdit->Focused());
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{"Enter a name"});
}

TEST_F(Focus, ExitMayTakeItBack) {
  int exits = 0, enters = 0;
  // SetFocus is called again while the first call is still under way. The inner call must not
  // start another exit, or the handler would call itself without end, and the outer one must
  // notice that its target has been overruled.
  form->NameEdit->OnExit = [&](TObject*) { ++exits, form->NameEdit->SetFocus(); };
  form->BreedEdit->OnEnter = [&](TObject*) { ++enters; };
  form->BreedEdit->SetFocus();
  EXPECT_TRUE(form->NameEdit->Focused());
  EXPECT_EQ(exits, 1);
  EXPECT_EQ(enters, 0);

  // When the handler picks a third control, that choice wins over the one first asked for, and
  // BreedEdit is never entered on the way.
  form->NameEdit->OnExit = [&](TObject*) { form->CancelButton->SetFocus(); };  // or send it elsewhere
  form->BreedEdit->SetFocus();
  EXPECT_TRUE(form->CancelButton->Focused());
  EXPECT_EQ(enters, 0);
}

TEST_F(Focus, ParentsAreLeftAndEntered) {
  std::string steps;
  auto watch = [&](TWinControl* control, const std::string& name) {
    control->OnEnter = [&steps, name](TObject*) { steps += "+" + name; };
    control->OnExit = [&steps, name](TObject*) { steps += "-" + name; };
  };
  watch(form->NameEdit, "name");
  watch(form->Details, "details");
  watch(form->BreedEdit, "breed");
  watch(form->MoneyEdit, "money");
  form->BreedEdit->SetFocus();
  form->MoneyEdit->SetFocus();
  form->NameEdit->SetFocus();
  // Details holds both edits. It is entered before the first of them, stays entered while the
  // focus moves from breed to money, and is left after money, once the focus goes outside it.
  EXPECT_EQ(steps, "-name+details+breed-breed+money-money-details+name");
  EXPECT_FALSE(form->Details->ContainsFocus());
}

TEST_F(Focus, FirstFormThenDialogThenBack) {
  TOwned<THorseForm> other(New<THorseForm>(nullptr));
  std::string exits;
  form->NameEdit->OnExit = [&](TObject*) { exits += "exit"; };
  other->Show();
  EXPECT_TRUE(other->NameEdit->Focused());
  EXPECT_FALSE(form->NameEdit->Focused());
  // The active control is remembered by each form, while the focus belongs to one window at a
  // time. That is why Hide can give the focus back to the same edit.
  EXPECT_EQ(form->ActiveControl(), form->NameEdit);
  other->Hide();
  EXPECT_TRUE(form->NameEdit->Focused());
  EXPECT_EQ(exits, "") << "another window in front is no reason to write the record";
}

TEST_F(Focus, HiddenAndDisabledControlsLoseIt) {
  // Hiding the active control leaves the form with none, and no neighbour is chosen at once. The
  // next Tab then finds the first control that can take the focus: BreedEdit, inside Details.
  form->NameEdit->SetVisible(false);
  EXPECT_EQ(form->ActiveControl(), nullptr);
  EXPECT_THROW(form->NameEdit->SetFocus(), EInvalidOperation);
  TypeKey(VK_TAB);
  EXPECT_EQ(form->ActiveControl(), form->BreedEdit);
  form->BreedEdit->Free();
  EXPECT_EQ(form->ActiveControl(), nullptr);
}

}  // namespace
