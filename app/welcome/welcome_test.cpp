#include <gmock/gmock.h>

#include "app/app_testing.h"
#include "app/common/data_module.h"
#include "app/common/settings.h"
#include "app/welcome/setup_wizard.h"
#include "controls/edit/combo_box.h"
#include "controls/richedit/db_rich_edit.h"
#include "platform/core/files.h"
#include "platform/ui/session_end.h"
#include "platform/widgets/buttons.h"

using testing::StartsWith;

namespace {

struct Welcome : TProgramTest {
  Welcome() { greeted = true; }

  static void ExpectTip(bool again) {
    AnswerModal([again](TCustomForm& form) {
      ASSERT_EQ(form.ClassName(), "TElDailyTipForm");
      if (!again) Click(Find(form, "NextTimeCB"));
      Click(Find(form, "OkBtn"));
    });
  }
  static void InWizard(std::function<void(TSetupWizardForm&)> steps) {
    AnswerModal([steps](TCustomForm& form) { steps(dynamic_cast<TSetupWizardForm&>(form)); });
  }
  // Nobody looks for a scroll bar there.
  static void ExpectWholeText(TSetupWizardForm& wizard) {
    const TRect end = wizard.MainView->CharRect(wizard.MainView->TextLength());
    EXPECT_LE(end.Bottom, wizard.MainView->ClientHeight()) << wizard.MainView->Text();
  }
  static void AnswerWith(const std::string& text) {
    AnswerModal([text](TCustomForm&) { TypeText(text), TypeKey(VK_RETURN); });
  }
};

TEST_F(Welcome, AFirstStartEndsWithARiderAtHerBook) {
  ExpectTip(false);
  InWizard([](TSetupWizardForm& wizard) {
    EXPECT_THAT(wizard.MainView->Text(), StartsWith("Welcome to the Setup Wizard\r\n"));
    EXPECT_FALSE(wizard.BackBtn->Visible());
    TypeKey(VK_RETURN);
    EXPECT_TRUE(wizard.PasswordBox->Focused());
    ExpectWholeText(wizard);
    TypeText("y\tn");
    Click(*wizard.NextBtn);
    AnswerWith("Anna");
    AnswerWith("pony$7");
    Click(*wizard.DoItBtn);
    for (const char* list : {"TDudidForm", "TClassForm", "TShowForm", "TJudgeForm"}) {
      TypeKey(VK_RETURN);  // which goes on from the page that is done
      ExpectWholeText(wizard);
      AnswerModal([list](TCustomForm& form) {
        EXPECT_EQ(form.ClassName(), list);
        form.Close();
      });
      Click(*wizard.DoItBtn);
    }
    Click(*wizard.NextBtn);
    EXPECT_THAT(wizard.MainView->Text(), StartsWith("Finished!"));
    Click(*wizard.BackBtn);
    EXPECT_FALSE(wizard.FinishBtn->Visible());
    Click(*wizard.NextBtn);
    EXPECT_FALSE(wizard.DoItBtn->Visible());
    TypeKey(VK_RETURN);
  });
  Start();
  EXPECT_EQ(MainForm->CurrentUser, "Anna") << "and nobody has asked for her password again";
  EXPECT_EQ(shell.Played.size(), 1u);

  AnswerWith("PONY$7");
  Restart();
  EXPECT_EQ(MainForm->CurrentUser, "Anna") << "without tip and wizard";
  EXPECT_TRUE(MainForm->UsePasswords);
  EXPECT_EQ(shell.Played.size(), 1u);
}

TEST_F(Welcome, AWizardThatNobodyHasSeenIsStillToCome) {
  AnswerModal([](TCustomForm&) { EndWithoutAsking(); });  // at the tip
  Start();
  Settle();
  program.reset();
  ResumeAsking();
  ExpectTip(true);
  bool greeted_again = false;
  InWizard([&](TSetupWizardForm&) { greeted_again = true, TypeKey(VK_ESCAPE); });
  Start();
  EXPECT_TRUE(greeted_again);
}

TEST_F(Welcome, CancelStoresNoOptionButIsRemembered) {
  ExpectTip(true);
  InWizard([](TSetupWizardForm& wizard) {
    Click(*wizard.NextBtn);
    TypeText("y\tn");
    Click(*wizard.CancelBtn);
  });
  Start();
  EXPECT_TRUE(MainForm->UsePasswords) << "until the program ends";
  ExpectTip(true);
  Restart();
  EXPECT_FALSE(MainForm->UsePasswords);
  EXPECT_TRUE(SoundOn);
  for (const int pages : {0, 7})
    InWizard([pages](TSetupWizardForm& wizard) {
      for (int i = 0; i < pages; ++i) Click(*wizard.NextBtn);
      TypeKey(VK_ESCAPE);
      EXPECT_EQ(wizard.ModalResult(), mrCancel) << pages;
      wizard.SetModalResult(mrCancel);
    });
  for (int i = 0; i < 2; ++i) Choose("Utility", "Setup Wizard");
}

}  // namespace
