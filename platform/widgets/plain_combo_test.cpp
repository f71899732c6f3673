#include "platform/widgets/plain_combo.h"

#include <gtest/gtest.h>

#include "platform/ui/testing.h"
#include "platform/widgets/buttons.h"
#include "platform/widgets/panels.h"

namespace {

struct PlainCombo : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TComboBox* combo = nullptr;
  std::string events;

  void SetUp() override {
    ReadDescription(*form, R"(TForm Form 0 0 240 90
  TComboBox Combo 10 10 200 26 ItemIndex=1 Items=("Biscuit" "Clover" "Cocoa" "Star") TabOrder=0
  TButton Ok 10 50 70 25 "Ok" Default=yes Cancel=yes TabOrder=1)");
    combo = static_cast<TComboBox*>(form->FindComponent("Combo"));
    combo->OnClick = [this](TObject*) { events += "click "; };
    combo->OnChange = [this](TObject*) { events += combo->Text() + " "; };
    static_cast<TButton*>(form->FindComponent("Ok"))->OnClick = [this](TObject*) { events += "button "; };
    form->Show();
    combo->SetFocus();
  }
};

TEST_F(PlainCombo, CodeChoosesSilently) {
  EXPECT_EQ(combo->Text(), "Clover");
  combo->SetText("Star");
  EXPECT_EQ(combo->ItemIndex(), 3);
  combo->SetText("Fox");
  EXPECT_EQ(combo->ItemIndex(), -1);
  combo->SetStyle(csDropDownList);
  EXPECT_EQ(combo->Text(), "") << "it is no item";
  combo->Items().Add("Cocoa");
  combo->SetItemIndex(4);
  EXPECT_EQ(combo->ItemIndex(), 4) << "not the first of that text";
  EXPECT_EQ(events, "");
}

TEST_F(PlainCombo, TakesAnyTextOrOnlyItems) {
  TypeText("Co");
  EXPECT_EQ(std::exchange(events, ""), "C Co ");
  combo->SetStyle(csDropDownList);
  TypeText("sx");
  TypeKey(VK_DELETE);
  TypeKey(VK_UP);
  TypeKey(VK_HOME);
  TypeKey(VK_UP);
  EXPECT_EQ(events, "click Star click Cocoa click Biscuit ");
}

TEST_F(PlainCombo, TheOpenListKeepsEnterAndEscapeFromTheDialog) {
  for (const int last : {VK_ESCAPE, VK_RETURN}) {
    TypeKey(VK_DOWN, {ssAlt});
    EXPECT_TRUE(combo->DroppedDown());
    TypeKey(VK_DOWN);
    EXPECT_TRUE(combo->AccessibleItem(2).Selected);
    TypeKey(last);
    EXPECT_FALSE(combo->DroppedDown());
  }
  TypeKey(VK_RETURN);
  EXPECT_EQ(events, "click Cocoa button ");
}

TEST_F(PlainCombo, APressOnTheWindowBehindADialogClosesItsList) {
  TOwned<TForm> behind(New<TForm>(nullptr));
  behind->SetBounds(0, 300, 300, 100);
  behind->Show();
  form->Hide();
  AnswerModal([&](TCustomForm& dialog) {
    Settle();
    TypeKey(VK_F4);
    Settle();
    EXPECT_TRUE(combo->DroppedDown());
    Click(*behind);
    Settle();
    EXPECT_FALSE(combo->DroppedDown());
    dialog.SetModalResult(mrOk);
  });
  form->ShowModal();
}

TEST_F(PlainCombo, TheListGoesWithItsForm) {
  auto& panel = *new TPanel(form.get());
  panel.SetParent(form.get());
  combo->SetParent(&panel);
  const std::function<void()> ends[] = {[&] { form->SetEnabled(false); }, [&] { panel.SetParent(nullptr); }};
  for (const auto& end : ends) {
    form->SetEnabled(true);
    combo->SetFocus();
    TypeKey(VK_F4);
    ASSERT_TRUE(combo->DroppedDown());
    end();
    Settle();
    EXPECT_FALSE(combo->DroppedDown());
  }
  panel.Free();
}

TEST_F(PlainCombo, EnterKeepsATextOfOnesOwn) {
  TypeKey(VK_F4);
  TypeText("St");
  TypeKey(VK_RETURN);
  EXPECT_EQ(combo->Text(), "St");
}

TEST_F(PlainCombo, TheMouseOpensAndChooses) {
  Click(*combo, 20, 10);
  EXPECT_FALSE(combo->DroppedDown());
  Click(*combo, 190, 10);
  ASSERT_TRUE(combo->DroppedDown());
  MoveMouse(combo->ClientToScreen({20, 32}));
  ClickMouse();
  EXPECT_FALSE(combo->DroppedDown());
  EXPECT_EQ(events, "click Biscuit ");
}

TEST_F(PlainCombo, OnePressOpensAndChooses) {
  TTestClock clock;
  combo->SetStyle(csDropDownList);
  for (const int below : {70, 300}) {  // on "Star", and far below the list
    MoveMouse(*combo, 20, 20);
    PressMouse();
    ASSERT_TRUE(combo->DroppedDown());
    clock.Advance(300);
    MoveMouse(*combo, 20, 26 + 3 * FontMetrics(combo->Font()).Height + 15);
    MoveMouse(*combo, 20, 26 + below);
    ReleaseMouse();
    EXPECT_EQ(combo->DroppedDown(), below == 300);
    EXPECT_EQ(combo->Text(), "Star");
  }
  EXPECT_EQ(events, "click Star ");
}

TEST_F(PlainCombo, AHandlerMayEndIt) {
  const TRef<TComboBox> alive(combo);
  combo->OnChange = nullptr;
  combo->OnClick = [this](TObject*) { combo->Free(); };
  for (const int key : {VK_F4, VK_DOWN, VK_RETURN}) TypeKey(key);
  EXPECT_FALSE(alive);
}

}  // namespace
