#include "platform/ui/qt_keyboard.h"

#include <gtest/gtest.h>

#include <QtGui/QWindow>

namespace {

// A desktop that does what the test says. It writes down who was asked for ("a?") and who got the keyboard at once
// ("a!").
struct TScript : TKeyboard::TDesktop {
  QWindow* Holder() const override { return Has; }
  QWindow* InFront() const override { return Front; }
  bool AnotherProgramIsInFront() const override { return Elsewhere; }
  bool NobodyHasIt() const override { return Nobody; }
  void Ask(QWindow& window) override { Log += window.title().toStdString() + "?"; }
  void Give(QWindow& window) override { Log += window.title().toStdString() + "!"; }

  QWindow *Has = nullptr, *Front = nullptr;
  bool Elsewhere = false, Nobody = false;
  std::string Log;
};

struct Keyboards : testing::Test {
  Keyboards() { a.setTitle("a"), b.setTitle("b"), c.setTitle("c"); }

  void Opens(QWindow& window) { script.Front = &window, keyboard.Want(window); }
  bool Answers(QWindow& window, QWindow* dialog = nullptr) { return keyboard.Came(*(script.Has = &window), dialog); }
  void Closes(QWindow& window, QWindow* next) { script.Front = next, keyboard.Gone(window); }
  std::string Asked() { return std::exchange(script.Log, {}); }

  QWindow a, b, c;
  TScript script;
  TKeyboard keyboard{script};
};

}  // namespace

TEST_F(Keyboards, AnAnswerToAnOlderWishDoesNotCount) {
  Opens(a);
  Opens(b);
  EXPECT_EQ(Asked(), "a?b?");
  EXPECT_FALSE(Answers(a));
  EXPECT_EQ(Asked(), "b?");
  EXPECT_TRUE(Answers(b));
  EXPECT_TRUE(Answers(a)) << "the user has gone there";
  Opens(a);
  EXPECT_EQ(Asked(), "") << "it was asked for what it has, and would get one more answer";
}

TEST_F(Keyboards, ADialogGetsItHoweverOftenAnotherWindowIsClicked) {
  for (int i = 0; i < 3; ++i) EXPECT_FALSE(Answers(a, &b));
  EXPECT_EQ(Asked(), "b?b?b?");
}

TEST_F(Keyboards, TheNextWindowHasItBeforeOneCloses) {
  Opens(a);
  Answers(a);
  Opens(b);
  Asked();
  Closes(b, &a);  // before the desktop has answered
  EXPECT_EQ(Asked(), "a?a!");
  Opens(b);
  Answers(b);
  Asked();
  Closes(c, &b);
  EXPECT_EQ(Asked(), "") << "one that never had it";
  Closes(b, &a);
  EXPECT_EQ(Asked(), "a?a!");
  Closes(a, nullptr);  // at the same stroke
  EXPECT_EQ(Asked(), "");
}

TEST_F(Keyboards, TheWindowInFrontTakesItFromNobody) {
  Opens(a);
  Answers(a);
  Asked();
  script.Has = nullptr;
  keyboard.Lost();
  EXPECT_EQ(Asked(), "") << "another program may have it";
  script.Nobody = true;
  keyboard.Lost();
  EXPECT_EQ(Asked(), "a?");
}

TEST_F(Keyboards, StaysWithAnotherProgramUnlessThatHasStartedThisOne) {
  script.Elsewhere = true;
  Opens(a);
  EXPECT_EQ(Asked(), "a?");
  Answers(a);
  Opens(b);
  Closes(a, &b);
  EXPECT_EQ(Asked(), "");
}

TEST_F(Keyboards, AClickInAMenuBringsItBackFromAnotherProgram) {
  Opens(a);
  Answers(a);
  Asked();
  keyboard.Clicked();
  EXPECT_EQ(Asked(), "") << "it has it";
  script.Has = nullptr, script.Elsewhere = true;
  keyboard.Clicked();
  Opens(b);  // before the desktop has answered
  EXPECT_EQ(Asked(), "a?b?");
}
