#include <gtest/gtest.h>

#include <QtCore/QEvent>
#include <QtGui/QGuiApplication>
#include <QtGui/QWindow>

#include "platform/ui/testing.h"

// The desktop's window ends with its form.
TEST(Window, EndsWithItsForm) {
  const auto count = [] {
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return QGuiApplication::allWindows().size();
  };
  const auto before = count();
  for (int i = 0; i < 3; ++i) {
    TOwned<TForm> form(New<TForm>(nullptr));
    form->Show();
  }
  EXPECT_EQ(count(), before);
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
