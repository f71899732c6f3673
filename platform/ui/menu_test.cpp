#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/core/description.h"
#include "platform/ui/session_end.h"
#include "platform/ui/testing.h"

namespace {

using testing::ElementsAre;

struct PopupMenu : testing::Test {
  TOwned<TForm> form{New<TForm>(nullptr)};
  TPopupMenu* menu = new TPopupMenu(form.get());
  std::vector<std::string> log;

  void SetUp() override {
    form->SetBounds(100, 100, 400, 300);
    for (const char* caption : {"Cu&t", "&Copy", "-", "Bo&ld", "&More"}) AddTo(menu->Items(), caption);
    menu->Items()[1]->SetEnabled(false);
    AddTo(*menu->Items()[4], "&Bullets");
    AddTo(*menu->Items()[4], "&Tabs");
    menu->OnPopup = [this](TObject*) { log.push_back("popup"); };
    form->SetPopupMenu(menu);
    form->Show();
  }
  void AddTo(TMenuItem& parent, const std::string& caption) {
    parent.Add(caption, [this, caption](TObject*) { log.push_back(caption + (menu->Shown() ? " open" : "")); });
  }
  void Popup(std::function<void(TPopupMenu&)> answer) {
    log.clear();
    AnswerMenu(std::move(answer));
    menu->Popup(120, 120);
    log.push_back("returned");
    Settle();
  }
};

TEST_F(PopupMenu, HandlerRunsAfterPopupHasReturned) {
  Popup([](TPopupMenu& open) {
    MoveMouse({140, 130});
    ClickMouse();
    EXPECT_TRUE(open.Shown()) << "until the loop is back";
  });
  EXPECT_THAT(log, ElementsAre("popup", "returned", "Cu&t"));
}

TEST_F(PopupMenu, APressThatOpensItChoosesOnlyByADrag) {
  MoveMouse({125, 125});
  PressMouse();
  Popup([](TPopupMenu& open) {
    MoveMouse({132, 130});
    ReleaseMouse();
    EXPECT_TRUE(open.IsOpen()) << "a hand that trembles";
    MoveMouse({140, 130});
    ClickMouse();
  });
  EXPECT_THAT(log, ElementsAre("popup", "returned", "Cu&t"));
}

TEST_F(PopupMenu, Keys) {
  const struct {
    std::vector<int> Keys;
    std::vector<std::string> Log;
  } cases[] = {
      {{VK_DOWN, VK_DOWN, VK_RETURN}, {"popup", "returned", "Bo&ld"}},  // over the disabled one and the line
      {{'L'}, {"popup", "returned", "Bo&ld"}},
      {{'C', VK_ESCAPE}, {"popup", "returned"}},  // disabled
      {{VK_UP, VK_RIGHT, VK_DOWN, VK_RETURN}, {"popup", "&More open", "returned", "&Tabs"}},
      {{VK_UP, VK_RETURN, VK_DOWN, VK_RETURN}, {"popup", "&More open", "returned", "&Tabs"}},
      {{VK_UP, VK_RIGHT, VK_LEFT, VK_ESCAPE}, {"popup", "&More open", "returned"}},
  };
  for (auto& one : cases) {
    Popup([&](TPopupMenu&) {
      for (int key : one.Keys) TypeKey(key);
    });
    EXPECT_EQ(log, one.Log);
  }
}

TEST_F(PopupMenu, AMouseThatRestsOpensWhatIsBelow) {
  TTestClock clock;
  Popup([&](TPopupMenu&) {
    auto& window = dynamic_cast<TWinControl&>(*FindControl({125, 125}));
    const TRect more = window.AccessibleItem(4).Rect;
    MoveMouse(window.ClientToScreen({more.Left + 5, more.Top + 5}));
    clock.Advance(299);
    EXPECT_THAT(log, ElementsAre("popup")) << "it may be on its way elsewhere";
    clock.Advance(1);
    MoveMouse(window.ClientToScreen({more.Right + 9, more.Top + 5}));
    ClickMouse();
  });
  EXPECT_THAT(log, ElementsAre("popup", "&More open", "returned", "&Bullets"));
}

TEST_F(PopupMenu, AMouseThatHasGoneBackOpensNothing) {
  TTestClock clock;
  AddTo(*(*menu->Items()[4])[0], "&Round");
  Popup([&](TPopupMenu& open) {
    auto& window = dynamic_cast<TWinControl&>(*FindControl({125, 125}));
    const TRect more = window.AccessibleItem(4).Rect;
    MoveMouse(window.ClientToScreen({more.Left + 5, more.Top + 5}));
    clock.Advance(300);
    MoveMouse(window.ClientToScreen({more.Right + 9, more.Top + 5}));
    MoveMouse(window.ClientToScreen({more.Left + 5, more.Top + 5}));
    clock.Advance(300);
    open.CloseMenu();
  });
  EXPECT_THAT(log, ElementsAre("popup", "&More open", "returned"));
}

TEST_F(PopupMenu, OutsidePressClosesAndGoesNoFurther) {
  int presses = 0;
  form->OnMouseDown = [&](TObject*, TMouseButton, TShiftState, int, int) { ++presses; };
  Popup([](TPopupMenu& open) {
    MoveMouse({480, 380});
    ClickMouse();
    ChooseItem(open, "Bold");  // too late
  });
  EXPECT_THAT(log, ElementsAre("popup", "returned"));
  EXPECT_EQ(presses, 0);
  ClickMouse();
  EXPECT_EQ(presses, 1);
}

TEST_F(PopupMenu, GoesWithTheDialogThatIsClosedUnderIt) {
  TOwned<TForm> dialog{New<TForm>(nullptr)};
  AnswerModal([&](TCustomForm&) {
    Popup([&](TPopupMenu& open) {
      PressCloseBox(*dialog);
      ChooseItem(open, "Bold");  // too late
    });
  });
  EXPECT_EQ(dialog->ShowModal(), mrCancel);
  EXPECT_THAT(log, ElementsAre("popup", "returned"));
}

// It would wait for a choice that never comes.
TEST_F(PopupMenu, ClosesAtOnceWhenTheSessionEndsBeforeItOpens) {
  menu->OnPopup = [](TObject*) { EndWithoutAsking(); };
  Popup([](TPopupMenu&) {});
  ResumeAsking();
  EXPECT_THAT(log, ElementsAre("returned"));
}

TEST_F(PopupMenu, RightClickAndMenuKey) {
  log.clear();
  ChooseFromMenu("Cut");
  RightClick(*form);
  Settle();
  EXPECT_THAT(log, ElementsAre("popup", "Cu&t"));
  EXPECT_EQ(menu->PopupComponent(), form.get());
  EXPECT_EQ(menu->PopupPoint(), form->ClientToScreen({200, 150}));
  ChooseFromMenu("More|Tabs");
  TypeKey(VK_F10, {ssShift});
  Settle();
  EXPECT_EQ(log.back(), "&Tabs");

  form->OnContextPopup = [&](TObject*, TPoint at, bool& handled) {
    log.push_back(at == TPoint{200, 150} ? "asked" : "asked elsewhere");
    handled = true;
  };
  log.clear();
  RightClick(*form);
  Settle();
  EXPECT_THAT(log, ElementsAre("asked"));
}

TEST_F(PopupMenu, StaysOnTheScreenAndEndsWithItsItems) {
  AnswerMenu([&](TPopupMenu& open) {
    MoveMouse({Screen().Width() - 10, Screen().Height() - 10});
    MoveMouse({Screen().Width() - 30, Screen().Height() - 50});
    open.Items()[0]->Free();  // closes it
  });
  menu->Popup(Screen().Width() - 5, Screen().Height() - 5);
  EXPECT_FALSE(menu->Shown());
  EXPECT_EQ(menu->Items().Count(), 4);
}

TEST_F(PopupMenu, IsForgottenWhenTheFormThatOwnsItEnds) {
  TOwned<TForm> other{New<TForm>(nullptr)};
  form->SetPopupMenu(new TPopupMenu(other.get()));
  other.reset();
  EXPECT_EQ(form->PopupMenu(), nullptr);
}

TEST(MenuItem, RadioGroupsAndErrors) {
  TOwned<TMenuItem> root(new TMenuItem(nullptr));
  for (int i = 0; i < 4; ++i) {
    TMenuItem* item = root->Add("item");
    item->SetRadioItem(true);
    item->SetGroupIndex(i < 2 ? 1 : 2);
    item->SetChecked(true);
  }
  EXPECT_FALSE((*root)[0]->Checked());
  EXPECT_TRUE((*root)[1]->Checked());
  EXPECT_TRUE((*root)[3]->Checked());
  EXPECT_THROW((*root)[4], EMenuError);
  EXPECT_THROW(root->Add((*root)[0]), EMenuError);
  EXPECT_THROW(root->Remove(root.get()), EMenuError);
}

TEST(MainMenu, ShortCutsWorkWhereverTheFocusIs) {
  TOwned<TForm> form(New<TForm>(nullptr));
  ReadDescription(*form, R"(
TForm Form 0 0 300 200 "Menu"
  TMainMenu Menu
    TMenuItem FileItem Caption="&File"
      TMenuItem SaveItem Caption="&Save" ShortCut=Ctrl+S
      TMenuItem OffItem Caption="Off" ShortCut=F5 Enabled=no
)");
  ASSERT_TRUE(form->Menu());
  int saved = 0, keys = 0;
  (*form->Menu()->Items()[0])[0]->OnClick = [&](TObject*) { ++saved; };
  form->OnKeyDown = [&](TObject*, int&, TShiftState) { ++keys; };
  form->Show();
  TypeKey('S', {ssCtrl});
  EXPECT_EQ(saved, 1);
  EXPECT_EQ(keys, 0);
  TypeKey(VK_F1 + 4);
  TypeKey('S');
  EXPECT_EQ(saved, 1);
  EXPECT_EQ(keys, 2);
}

TEST(ShortCuts, AsText) {
  const struct {
    int Key;
    TShiftState Shift;
    const char* Text;
  } cases[] = {{'B', {ssCtrl}, "Ctrl+B"},
               {VK_BACK, {ssShift, ssAlt}, "Shift+Alt+BkSp"},
               {VK_F12, {}, "F12"},
               {VK_RIGHT, {ssCtrl}, "Ctrl+Right"}};
  for (auto& one : cases) {
    EXPECT_EQ(ShortCutToText(ShortCut(one.Key, one.Shift)), one.Text);
    EXPECT_EQ(TextToShortCut(one.Text), ShortCut(one.Key, one.Shift));
  }
  EXPECT_EQ(TextToShortCut("alt+backspace"), ShortCut(VK_BACK, {ssAlt}));
  EXPECT_EQ(TextToShortCut("Ctrl+"), scNone);
}

}  // namespace
