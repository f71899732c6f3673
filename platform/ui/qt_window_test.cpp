#include <gtest/gtest.h>

#include <QtCore/QEvent>
#include <QtGui/QGuiApplication>
#include <QtGui/QWindow>

#include "platform/core/clock.h"
#include "platform/ui/testing.h"

// The desktop's window ends soon after its form.
TEST(Window, EndsWithItsForm) {
  const auto count = [] {
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return QGuiApplication::allWindows().size();
  };
  const auto wait_for = [&](auto wanted) {
    for (const auto end = TickCount() + 5000; count() > wanted && TickCount() < end;) Application().ProcessMessages();
  };
  const auto before = count();
  for (int i = 0; i < 3; ++i) {
    TOwned<TForm> form(New<TForm>(nullptr));
    form->Show();
  }
  wait_for(before);
  EXPECT_LE(count(), before);  // those of earlier tests go too
}

// The desktop tells late which window has become active: two of them must not take the focus from each other for ever.
TEST(Window, TheLastOneToAskStaysActive) {
  TOwned<TForm> book(New<TForm>(nullptr)), dialog(New<TForm>(nullptr));
  book->Show();
  dialog->Show();
  book->SetFocus();
  Settle();
  EXPECT_EQ(Screen().ActiveForm(), book.get());
}
