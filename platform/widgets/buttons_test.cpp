#include "platform/widgets/buttons.h"

#include <gtest/gtest.h>

#include "platform/ui/testing.h"
#include "platform/ui/window.h"
#include "platform/widgets/edit.h"
#include "platform/widgets/panels.h"

namespace {

struct Buttons : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  std::string log;
  int places = 0;

  template <class T>
  T* Add(const std::string& caption, TWinControl* parent = nullptr) {
    auto* control = new T(form.get());
    control->SetParent(parent ? parent : form.get());
    control->SetBounds(10, 10 + 30 * places++, 90, 25);
    control->SetCaption(caption);
    control->OnClick = [this, control](TObject*) { log += StripHotkey(control->Caption()) + " "; };
    return control;
  }
  static std::string StripHotkey(const std::string& caption) { return caption.substr(caption[0] == '&'); }
};

TEST_F(Buttons, EnterAndEscape) {
  auto* edit = Add<TEdit>("");
  auto* ok = Add<TButton>("Ok");
  auto* cancel = Add<TButton>("Cancel");
  auto* other = Add<TButton>("Other");
  ok->SetDefault(true);
  cancel->SetCancel(true);
  form->Show();
  edit->SetFocus();
  TypeKey(VK_RETURN);
  TypeKey(VK_ESCAPE);
  other->SetFocus();
  TypeKey(VK_RETURN);  // the button with the focus takes it over
  edit->SetFocus();
  TypeKey(VK_RETURN);
  ok->SetEnabled(false);
  TypeKey(VK_RETURN);
  EXPECT_EQ(log, "Ok Cancel Other Ok ");
}

// The default button looks the same before it gets the focus, but for the mark of that.
TEST_F(Buttons, TheFocusIsSeen) {
  struct TSeen : TButton {
    using TButton::TButton;
    void Paint(TCanvas&) override { marked = Focused(); }
    bool marked = false;
  };
  auto* edit = Add<TEdit>("");
  auto* ok = Add<TSeen>("Ok");
  ok->SetDefault(true);
  form->Show();
  edit->SetFocus();
  for (const bool focused : {false, true, false}) {
    (focused ? static_cast<TWinControl*>(ok) : edit)->SetFocus();
    Settle();
    TWindow::Of(*form)->PaintNow();
    EXPECT_EQ(ok->marked, focused);
  }
}

TEST_F(Buttons, PressedByKeysAndMouse) {
  auto* one = Add<TButton>("&One");
  Add<TButton>("&Two");
  form->Show();
  one->SetFocus();
  PressKey(VK_SPACE);
  EXPECT_EQ(log, "") << "at the release";
  ReleaseKey(VK_SPACE);
  TypeKey('T', {ssAlt});
  MoveMouse(*one);
  PressMouse();
  MoveMouse(*form, 200, 200);
  ReleaseMouse();  // let go elsewhere
  EXPECT_EQ(log, "One Two ");
  Click(*one);
  EXPECT_EQ(log, "One Two One ");
}

TEST_F(Buttons, NoClickWhenTheEditKeepsTheFocus) {
  auto* edit = Add<TEdit>("");
  auto* ok = Add<TButton>("Ok");
  form->Show();
  edit->SetFocus();
  edit->OnExit = [](TObject*) { throw EInvalidOperation("not a number"); };
  Click(*ok);
  EXPECT_EQ(TakeErrors(), std::vector<std::string>{"not a number"});
  EXPECT_EQ(log, "");
  EXPECT_TRUE(edit->Focused());
  edit->OnExit = nullptr;
}

TEST_F(Buttons, ModalResultIsThereBeforeTheClick) {
  auto* ok = Add<TButton>("Ok");
  ok->SetModalResult(mrYes);
  ok->OnClick = [&](TObject*) {
    EXPECT_EQ(form->ModalResult(), mrYes);
    form->SetModalResult(mrRetry);
  };
  AnswerModal([&](TCustomForm&) { Click(*ok); });
  EXPECT_EQ(form->ShowModal(), mrRetry);
}

TEST_F(Buttons, SpeedButtonGroups) {
  auto *left = Add<TSpeedButton>("Left"), *right = Add<TSpeedButton>("Right"), *alone = Add<TSpeedButton>("Alone");
  for (auto* button : {left, right}) button->SetGroupIndex(1);
  form->Show();
  auto state = [&] {
    return std::to_string(left->Down()) + std::to_string(right->Down()) + std::to_string(alone->Down());
  };
  Click(*left);
  EXPECT_EQ(state(), "100");
  Click(*right);
  Click(*right);  // the last one down stays
  EXPECT_EQ(state(), "010");
  Click(*alone);
  EXPECT_EQ(state(), "010");
  right->SetAllowAllUp(true);
  EXPECT_TRUE(left->AllowAllUp()) << "a matter of the group";
  Click(*right);
  EXPECT_EQ(state(), "000");
  MoveMouse(*left);
  PressMouse();
  MoveMouse(*form, 250, 200);
  ReleaseMouse();
  EXPECT_EQ(state(), "000") << "let go elsewhere";
  EXPECT_EQ(log, "Left Right Right Alone Right ");
}

TEST_F(Buttons, GlyphStrips) {
  TSpeedButton* button = Add<TSpeedButton>("");
  button->SetNumGlyphs(7);
  EXPECT_EQ(button->NumGlyphs(), 4);
  button->SetMargin(-2);
  EXPECT_EQ(button->Margin(), -1);
  const struct { int Width, Count; } cases[] = {{64, 4}, {80, 1}, {32, 2}, {40, 2}};  // 40 says nothing
  for (const auto& one : cases) {
    button->Glyph() = TBitmap(one.Width, 16);
    EXPECT_EQ(button->NumGlyphs(), one.Count) << one.Width;
  }
}

TEST_F(Buttons, CheckBox) {
  auto* box = Add<TCheckBox>("&Password");
  form->Show();
  Click(*box);
  EXPECT_TRUE(box->Checked());
  TypeKey(VK_SPACE);
  EXPECT_FALSE(box->Checked());
  TypeKey('P', {ssAlt});
  EXPECT_TRUE(box->Checked());
  box->SetChecked(true);
  EXPECT_EQ(log, "Password Password Password ") << "once for each change";
  box->SetAllowGrayed(true);
  std::string states;
  for (int i = 0; i < 3; ++i) {
    TypeKey(VK_SPACE);
    states += std::to_string(box->State());
  }
  EXPECT_EQ(states, "021");
}

TEST_F(Buttons, RadioButtonsReleaseEachOther) {
  auto* group = Add<TGroupBox>("Range");
  group->SetBounds(0, 0, 200, 200);
  auto *a = Add<TRadioButton>("A", group), *b = Add<TRadioButton>("B", group), *c = Add<TRadioButton>("C", group);
  auto* outside = Add<TRadioButton>("Outside");
  outside->SetChecked(true);
  a->SetChecked(true);
  form->Show();
  a->SetFocus();
  TypeKey(VK_DOWN);
  EXPECT_TRUE(b->Checked() && b->Focused());
  TypeKey(VK_UP);
  TypeKey(VK_UP);
  EXPECT_TRUE(c->Checked()) << "round the end";
  EXPECT_FALSE(a->Checked() || b->Checked());
  EXPECT_TRUE(outside->Checked()) << "another parent's";
  EXPECT_EQ(log, "Outside A B A C ") << "those released report nothing";
}

}  // namespace
