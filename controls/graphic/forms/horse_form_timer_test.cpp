// Timers, posted calls and a clock that the test moves.
#include <gtest/gtest.h>

#include "controls/graphic/forms/horse_form_testing.h"
#include "platform/ui/testing.h"
#include "platform/ui/timer.h"

namespace {

TEST(Timer, FiresByTheTestsClock) {
  TTestClock clock;
  TOwned<TForm> form(New<TForm>(nullptr));
  std::string fired;
  auto* slow = new TTimer(form.get());
  slow->SetInterval(400);
  slow->OnTimer = [&](TObject*) {
    fired += "slow ";
    // A new interval counts from the moment it is set. The fast timer fires at 150 and 300, the
    // slow one at 400, then fast at 450 and slow at 500, which is 399 + 101.
    slow->SetInterval(100);
  };
  auto* fast = new TTimer(form.get());
  fast->SetInterval(150);
  fast->OnTimer = [&](TObject*) { fired += "fast "; };
  clock.Advance(399);
  EXPECT_EQ(fired, "fast fast ");
  clock.Advance(101);
  EXPECT_EQ(fired, "fast fast slow fast slow ");
  fast->SetEnabled(false);
  slow->Free();
  clock.Advance(10000);
  EXPECT_EQ(fired, "fast fast slow fast slow ");
}

TEST(Timer, MayFreeItself) {
  TTestClock clock;
  auto* timer = new TTimer(nullptr);
  int fired = 0;
  // The clock must not go back to the timer after its handler has returned, nor fire it again in
  // the time that is left.
  timer->OnTimer = [&](TObject*) { ++fired, timer->Free(); };
  clock.Advance(5000);
  EXPECT_EQ(fired, 1);
}

TEST(Timer, PostedCallsLapseWithTheirControl) {
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  std::string done;
  // A posted call is tied to a control and is dropped when that control is freed, so it can use
  // the control without asking whether it still exists.
  Post(form->NameEdit, [&] { done += "name "; });
  Post(form->BreedEdit, [&] { done += "breed "; });
  EXPECT_EQ(done, "") << "not before the event under way is over";
  form->BreedEdit->Free();
  Application().ProcessMessages();
  EXPECT_EQ(done, "name ");
}

TEST(Timer, RealTimeToo) {
  auto* timer = new TTimer(&Application());
  int fired = 0;
  timer->SetInterval(5);
  timer->OnTimer = [&](TObject*) { ++fired; };
  // The limit of 2000 milliseconds ends the loop if the timer never fires. As 3 is expected
  // exactly, one round of messages may fire it no more than once.
  const std::int64_t start = TickCount();
  while (fired < 3 && TickCount() - start < 2000) Application().ProcessMessages();
  EXPECT_EQ(fired, 3);
  timer->Free();
}

TEST(Timer, DoubleClickByTheClock) {
  TTestClock clock;
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  form->Show();
  int doubles = 0;
  form->Details->OnDblClick = [&](TObject*) { ++doubles; };
  // At x = 5 the point is left of all that lies in the panel, whose first labels begin at 12, so
  // the panel itself is clicked.
  Click(*form->Details, 5, 38);
  // After 500 milliseconds the second click is a new single one. The third follows it by 100 and
  // makes the pair.
  clock.Advance(500);
  ClickMouse();
  EXPECT_EQ(doubles, 0);
  clock.Advance(100);
  ClickMouse();
  EXPECT_EQ(doubles, 1);
}

}  // namespace
