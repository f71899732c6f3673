/*
 * Runs the dialog for real and acts on its window while Execute waits. A test sets up the dialog
 * and passes Run a function that works on the open form; Run then sees to it that the window
 * closes, so that Execute returns and the dialog can be checked. One test uses the form alone,
 * without showing it.
 */
#include "controls/themed/controls/daily_tip.h"

#include <gtest/gtest.h>

#include <set>

#include "controls/themed/controls/check_items.h"
#include "controls/themed/controls/labels.h"
#include "controls/themed/controls/popup_button.h"
#include "platform/core/resources.h"
#include "platform/ui/testing.h"

namespace {

struct DailyTip : testing::Test {
  TOwned<TElDailyTipDialog> dialog{new TElDailyTipDialog(nullptr)};

  // The window is closed with Alt+C unless `use` has closed it.
  void Run(std::function<void(TElDailyTipForm&)> use) {
    // Has to be set before Execute, which does not return while the window is open.
    AnswerModal([&](TCustomForm& form) {
      use(dynamic_cast<TElDailyTipForm&>(form));
      if (!form.ModalResult()) TypeKey('C', {ssAlt});
      // Closes the window by force after noting the failure, or Execute would go on waiting and
      // the tests would hang.
      if (!form.ModalResult()) ADD_FAILURE() << "the window stays open", form.Close();
    });
    dialog->Execute();
  }
  static TElPopupButton& Button(TComponent& form, const char* name) {
    return dynamic_cast<TElPopupButton&>(*form.FindComponent(name));
  }
  // Skips the five characters of "Tip #".
  static int Number(TElDailyTipForm& form) { return std::stoi(form.TipNumLabel->Caption().substr(5)); }
};

TEST_F(DailyTip, StepsThroughAllTipsAndEachFitsItsPlace) {
  dialog->SetEndID(10006);
  Run([](TElDailyTipForm& form) {
    // Seven steps through six tips visit each of them and go round from the last to the first,
    // wherever chance began.
    for (int step = 0; step < 7; ++step) {
      const int number = Number(form);
      EXPECT_EQ(form.TipNumLabel->Caption(), "Tip #" + std::to_string(number));
      EXPECT_EQ(form.TipText->Text(), LoadStr(10000 + number));
      const TSize size = themed::MeasureText(form.TipText->Font(), form.TipText->Caption(), themed::DT_WORDBREAK, 241);
      EXPECT_LE(size.Height, form.TipText->Height());
      Click(Button(form, "NextBtn"));
      // 5 gives 6, and 6 gives 1.
      EXPECT_EQ(Number(form), number % 6 + 1);
    }
  });
}

TEST_F(DailyTip, AnyTipMayComeFirst) {
  const TOwned<TElDailyTipForm> form(New<TElDailyTipForm>(nullptr));
  std::set<int> first;
  // With 300 draws from six tips, the odds that an evenly drawn one is missed are far too small to
  // matter.
  for (int i = 0; i < 300; ++i) form->StartWithAny(10001, 10006, nullptr), first.insert(Number(*form));
  EXPECT_EQ(first, (std::set{1, 2, 3, 4, 5, 6}));
}

TEST_F(DailyTip, TheChoiceComesBackHoweverItIsClosed) {
  const std::function<void(TElDailyTipForm&)> ways[] = {
      [](auto& form) { Click(Button(form, "OkBtn")); }, [](auto& form) { PressCloseBox(form); },
      [](auto&) { TypeKey(VK_RETURN); }, [](auto&) { TypeKey(VK_ESCAPE); }};
  for (const auto& close : ways) {
    // Taken anew each time, since every round turns the choice over. The four ways thus carry it
    // back both as on and as off.
    const bool before = dialog->ShowNextTime();
    Run([&](TElDailyTipForm& form) {
      EXPECT_TRUE(Button(form, "OkBtn").Focused());
      EXPECT_EQ(form.NextTimeCB->Checked(), before);
      Click(*form.NextTimeCB);
      close(form);
      EXPECT_NE(form.ModalResult(), 0);
    });
    EXPECT_NE(dialog->ShowNextTime(), before);
  }
}

TEST_F(DailyTip, RangesOutOfOrder) {
  dialog->SetStartID(-1);
  dialog->SetEndID(10000);
  // Both calls were refused: -1 is negative and 10000 lies below the start, so both ids are still
  // 10001.
  EXPECT_EQ(dialog->StartID() + dialog->EndID(), 2 * 10001);
  // This puts the start above the end, 10002 against 10001, and Execute turns the range round.
  dialog->SetStartID(10002);
  dialog->SetShowTipNumber(false);
  Run([](TElDailyTipForm& form) {
    EXPECT_FALSE(form.TipNumLabel->Visible());
    // Either tip may come first. Number 1 is 10001, and one step from it leads to 10002; the
    // hidden label still carries the number.
    if (Number(form) == 1) form.NextBtnClick(nullptr);
    EXPECT_EQ(form.TipText->Text(), LoadStr(10002));
  });
}

TEST_F(DailyTip, TakesPoolPicturesLinksAndStylesWhileTheyLive) {
  auto* pool = new TElStringPool(dialog.get());
  auto* styles = new TElStyleManager(dialog.get());
  styles->Store().WriteString("\\TElPopupButton", "Color", "clYellow");
  dialog->SetStringPool(pool);
  dialog->SetStyleManager(styles);
  dialog->SetStyleName("by class");
  dialog->SetUseXPThemes(false);
  // The pool is empty as yet, which gives an empty tip and not one of the program's texts.
  Run([](TElDailyTipForm& form) { EXPECT_EQ(form.TipText->Caption(), u""); });

  TBitmap picture(40, 20);
  TElFString followed;
  pool->Items().Add(u"<img src=x><a href=\u03A9>more</a>");
  dialog->SetIsHTML(true);
  dialog->OnImageNeeded = [&](TObject*, const TElFString&, TBitmap*& image) { image = &picture; };
  dialog->OnLinkClick = [&](TObject*, const TElFString& href) { followed = href; };
  Run([](TElDailyTipForm& form) {
    // The picture is 40 wide and the link follows it, so 55 falls on the link once the size from
    // OnImageNeeded is in the layout.
    Click(*form.TipText, 55, 12);
    EXPECT_EQ(Button(form, "OkBtn").Color(), clYellow);
    EXPECT_FALSE(form.TipText->UseXPThemes() || form.NextTimeCB->UseXPThemes());
  });
  EXPECT_EQ(followed, u"\u03A9");

  // The dialog must let go of both when they are freed: the tip comes from StartID again and the
  // button has its usual colour.
  pool->Free(), styles->Free();
  Run([](TElDailyTipForm& form) {
    EXPECT_EQ(form.TipText->Text(), LoadStr(10001));
    EXPECT_EQ(Button(form, "OkBtn").Color(), clBtnFace);
  });
}

}  // namespace
