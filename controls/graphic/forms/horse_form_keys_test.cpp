// One key press, step by step.
#include <gtest/gtest.h>

#include "controls/graphic/forms/horse_form_testing.h"
#include "platform/core/published.h"
#include "platform/ui/testing.h"

namespace {

struct Keys : testing::Test {
  TOwned<THorseForm> form{New<THorseForm>(nullptr)};
  void SetUp() override { form->Show(); }
};

// Checks what the text is at each step: both key handlers still see the old text, since the edit
// changes only after OnKeyPress has returned.
TEST_F(Keys, StepsInOrder) {
  TwwDBEdit* edit = form->NameEdit;
  std::string steps;
  edit->OnKeyDown = [&](TObject*, int& key, TShiftState) {
    // The key here is a virtual key code, 65 for the A key, whereas OnKeyPress gets the character
    // "a" that it produced.
    steps += "down" + std::to_string(key) + ":" + edit->Text() + " ";
  };
  edit->OnKeyPress = [&](TObject*, char& key) {
    steps += std::string("press") + key + ":" + edit->Text() + " ";
    // The character is passed by reference, so what the handler leaves in it is what arrives. It
    // replaces the selected "Star", which gives "*".
    key = '*';
  };
  edit->OnChange = [&](TObject*) { steps += "change:" + edit->Text() + " "; };
  edit->OnKeyUp = [&](TObject*, int&, TShiftState) { steps += "up:" + edit->Text() + " "; };
  TypeText("a");
  EXPECT_EQ(steps, "down65:Star pressa:Star change:* up:* ");
}

TEST_F(Keys, KeyDownCancels) {
  // A key set to 0 goes no further: no character follows from it, and Delete, which has no
  // character, does nothing either.
  form->NameEdit->OnKeyDown = [](TObject*, int& key, TShiftState) { key = 0; };
  TypeText("a");
  TypeKey(VK_DELETE);
  EXPECT_EQ(form->NameEdit->Text(), "Star");
}

// An edit that keeps Enter for itself. ChildKey is asked before the key is used for the dialog,
// and answering false lets it go on to KeyPress.
class TNoteEdit : public TwwDBEdit {
  CLASS_OF(TNoteEdit, TwwDBEdit)
 public:
  using TwwDBEdit::TwwDBEdit;
  int returns = 0;

 protected:
  bool ChildKey(int key, TShiftState shift) override {
    return key == VK_RETURN ? false : inherited::ChildKey(key, shift);
  }
  // The code of Enter, 13, is also its character, so one constant serves both methods. The
  // inherited method is not called, so the edit itself does nothing with the character.
  void KeyPress(char& key) override { returns += key == VK_RETURN; }
};
PUBLISHED(TNoteEdit) {}

TEST_F(Keys, ControlMayClaimEnter) {
  TypeKey(VK_RETURN);
  // NameEdit is left before OkClick runs, so a handler of the button can count on the work done in
  // OnExit.
  EXPECT_EQ(form->log, "create enter exit ok ") << "Enter belongs to the default button";
  auto* note = new TNoteEdit(form.get());
  note->SetParent(form.get());
  note->SetFocus();
  TypeKey(VK_RETURN);
  EXPECT_EQ(form->log, "create enter exit ok ") << "now to the control";
  EXPECT_EQ(note->returns, 1);
}

TEST_F(Keys, DialogKeysAndAccelerators) {
  TypeKey(VK_TAB);
  EXPECT_EQ(form->ActiveControl(), form->BreedEdit);
  TypeKey(VK_TAB, {ssShift});
  EXPECT_EQ(form->ActiveControl(), form->NameEdit);
  form->BreedEdit->SetFocus();
  // The accelerator stands in the caption of NameLabel, which cannot take the focus and passes it
  // to its FocusControl.
  TypeKey('N', {ssAlt});  // "Horse &Name"
  EXPECT_EQ(form->ActiveControl(), form->NameEdit);
  TypeText("ok");
  EXPECT_EQ(form->NameEdit->Text(), "ok") << "plain letters are text here";
  form->CancelButton->SetFocus();
  TypeKey('O', {ssAlt});
  EXPECT_EQ(form->ModalResult(), mrOk);
  // The form was opened with Show, so a result does not close it. It has to be cleared before the
  // next check can tell anything.
  form->SetModalResult(mrNone);
  TypeText("o");
  EXPECT_EQ(form->ModalResult(), mrNone) << "and press nothing elsewhere";
}

TEST_F(Keys, ComposedCharacterIsOneByte) {
  int pressed = 0;
  // A char may be signed: 0xE9 would then be -23 and never equal the int 0xE9, hence the cast.
  form->NameEdit->OnKeyPress = [&](TObject*, char& key) { pressed += static_cast<unsigned char>(key) == 0xE9; };
  Compose(u"\u00E9");
  EXPECT_EQ(form->NameEdit->Text(), "\xE9");
  EXPECT_EQ(pressed, 1);
  Compose(u"\u20AC");  // the euro has a place
  // In code page 1252 the euro is the byte 0x80, so each accepted character adds exactly one byte
  // to the text.
  EXPECT_EQ(form->NameEdit->Text(), "\xE9\x80");
  Compose(u"\u0416");  // a Cyrillic letter has none: refused, not "?"
  EXPECT_EQ(form->NameEdit->Text(), "\xE9\x80");
}

// Records the kind of each input event. The result of Observe decides whether the event goes on:
// true takes it away from the controls.
struct TWatcher : TInputObserver {
  std::vector<TInputKind> seen;
  bool discard = false;
  bool Observe(const TInput& input) override {
    seen.push_back(input.Kind);
    return discard;
  }
};

TEST_F(Keys, ObserverSeesEachEventOnceAndMayDiscardIt) {
  TWatcher watcher;
  AddInputObserver(&watcher, orMenu);
  MoveMouse(*form->BreedEdit);  // two levels deep, and nobody on the way takes it
  ClickMouse();
  TypeText("a");
  // A typed letter counts as its key going down and up; the character made from it is not an event
  // of its own.
  EXPECT_EQ(watcher.seen, (std::vector{ikMouseMove, ikMouseDown, ikMouseUp, ikKeyDown, ikKeyUp}));
  const std::string text = form->BreedEdit->Text();
  watcher.discard = true;
  Click(*form->OkButton);
  TypeText("b");
  // The "exit" is from the first click, on BreedEdit. The discarded click on the button adds no
  // "ok".
  EXPECT_EQ(form->log, "create enter exit ");
  EXPECT_EQ(form->BreedEdit->Text(), text);
}

}  // namespace
