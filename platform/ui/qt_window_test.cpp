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
