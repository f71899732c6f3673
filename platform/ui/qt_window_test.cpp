#include <gtest/gtest.h>
#include <xcb/xproto.h>

#include <QtCore/QAbstractEventDispatcher>
#include <QtCore/QEvent>
#include <QtGui/QGuiApplication>
#include <QtGui/QInputMethodQueryEvent>
#include <QtGui/QKeyEvent>
#include <QtGui/QMouseEvent>
#include <QtGui/QScreen>
#include <QtGui/QWindow>

#include "platform/core/clock.h"
#include "platform/core/text.h"
#include "platform/ui/input.h"
#include "platform/ui/qt_window.h"
#include "platform/ui/refusal.h"
#include "platform/ui/session_end.h"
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

// A tiling desktop gives a dialog another size. When it floats again it asks for its own, not for the tile's.
TEST(Window, ADialogKeepsAskingForItsOwnSize) {
  TOwned<TForm> form(New<TForm>(nullptr));
  form->SetBorderStyle(bsDialog);
  form->SetBounds(0, 0, 300, 200);
  form->Show();
  QWindow& window = TWindow::Of(*form)->System();
  window.resize(250, 500);
  Settle();
  EXPECT_EQ(form->Height(), 500);
  EXPECT_EQ(window.minimumSize(), QSize(300, 200));
  EXPECT_EQ(window.maximumSize(), QSize(300, 200));
  form->SetHeight(260);
  EXPECT_EQ(window.minimumSize(), QSize(250, 260));
}

TEST(Window, StaysSpreadOverTheWholeScreen) {
  TOwned<TForm> form(New<TForm>(nullptr));
  form->SetWindowState(wsMaximized);
  form->Show();
  QWindow& window = TWindow::Of(*form)->System();
  window.setWindowState(Qt::WindowFullScreen);
  Settle();
  form->SetCaption("Her book");
  EXPECT_EQ(window.windowState(), Qt::WindowFullScreen);
}

// The program was busy, and finds them together.
TEST(Window, WhatIsTypedBeforeTheSessionEndsComesFirst) {
  TOwned<TForm> form(New<TForm>(nullptr));
  std::string typed;
  form->OnKeyPress = [&](TObject*, char& character) { typed += NobodyToAsk() ? '-' : character; };
  form->Show();
  Settle();
  {
    const TDesktopQueue desktop([] {}, [] {});
    TypeText("star");
    QEvent quit(QEvent::Quit);
    QCoreApplication::sendEvent(qApp, &quit);
    for (const auto end = TickCount() + 5000; !NobodyToAsk() && TickCount() < end;) RunEvents();
    EXPECT_TRUE(NobodyToAsk());
  }
  Settle();
  ResumeAsking();
  EXPECT_EQ(typed, "star");
}

// The X server has sent them before it heard that one of the desktop's own dialogs is over.
TEST(Window, KeysForOneThatHasEndedReachTheFormInFront) {
  TOwned<TForm> below(New<TForm>(nullptr)), front(New<TForm>(nullptr));
  below->Show();
  front->Show();
  const auto id = [](TForm& form) { return static_cast<xcb_window_t>(TWindow::Of(form)->System().winId()); };
  const auto receiver = [](std::uint8_t type, xcb_window_t window) {
    xcb_key_press_event_t event{};
    event.response_type = type;
    event.event = window;
    QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &event, nullptr);
    return event.event;
  };
  constexpr xcb_window_t ended = 0x7FFFFFFF;
  for (const std::uint8_t key : {XCB_KEY_PRESS, XCB_KEY_RELEASE}) {
    EXPECT_EQ(receiver(key, ended), id(*front));
    EXPECT_EQ(receiver(key, id(*below)), id(*below));
  }
  EXPECT_EQ(receiver(XCB_BUTTON_PRESS, ended), ended) << "a press of the mouse was aimed";
}

// The program was busy with the first press, and hears of the second one late.
TEST(Window, ADoubleClickIsOneHoweverBusyTheProgramIs) {
  TTestClock clock;
  TOwned<TForm> form(New<TForm>(nullptr));
  std::string log;
  form->OnMouseDown = [&](TObject*, TMouseButton, TShiftState shift, int, int) {
    log += shift.Has(ssDouble) ? "2" : "1";
    clock.Advance(3000);
  };
  form->Show();
  for (const auto& [time, x] : {std::pair{5000, 50.0}, {5200, 50.0}, {7000, 50.0}, {9000, 50.0}, {9200, 90.0}}) {
    QMouseEvent press(QEvent::MouseButtonPress, {x, 50}, {x, 50}, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    press.setTimestamp(static_cast<quint64>(time));
    QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &press);
  }
  EXPECT_EQ(log, "12111");
}

TEST(Window, AMousesButtonsAtTheThumbPressNothing) {
  TOwned<TForm> form(New<TForm>(nullptr));
  int pressed = 0;
  form->OnMouseDown = [&](TObject*, TMouseButton, TShiftState, int, int) { ++pressed; };
  form->Show();
  for (const auto button : {Qt::BackButton, Qt::ForwardButton, Qt::MiddleButton})
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
      QMouseEvent event(type, {50, 50}, {50, 50}, button, button, Qt::NoModifier);
      QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &event);
    }
  EXPECT_EQ(pressed, 1) << "by the middle one";
}

TEST(Window, AnAccentThatWasPressedByMistakeEndsWithAClick) {
  TOwned<TForm> form(New<TForm>(nullptr));
  std::string typed;
  form->OnKeyPress = [&](TObject*, char& character) { typed += character; };
  form->Show();
  for (const bool clicks : {false, true}) {
    QKeyEvent accent(QEvent::KeyPress, Qt::Key_Dead_Grave, Qt::NoModifier);
    QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &accent);
    if (clicks) Click(*form);
    TypeText("a");
  }
  EXPECT_EQ(ToUtf8(typed), "\u00E0a");
}

// The desktop tells of a monitor's new size; what stood beyond is not to be reached any more.
TEST(Window, ComesBackWhenItsMonitorHasGone) {
  TOwned<TForm> form(New<TForm>(nullptr));
  form->SetBorderStyle(bsDialog);
  form->SetBounds(5000, 3000, 300, 200);
  form->Show();
  QScreen& screen = *QGuiApplication::primaryScreen();
  emit screen.geometryChanged(screen.geometry());
  const TRect area = Screen().WorkArea();
  const auto inside = [&] { return area * form->BoundsRect() == form->BoundsRect(); };
  for (const auto end = TickCount() + 5000; !inside() && TickCount() < end;) Application().ProcessMessages();
  EXPECT_TRUE(inside());
}

struct TNumberField : TWinControl, TValueField {
  using TWinControl::TWinControl;
  bool TextState(TTextState&) override { return true; }
  bool HoldsValue() const override { return Tag() == 0; }
};

TEST(Window, AnInputMethodConvertsTextsOnly) {
  TOwned<TForm> form(New<TForm>(nullptr));
  auto& field = *new TNumberField(form.get());
  field.SetParent(form.get());
  form->Show();
  field.SetFocus();
  const auto converts = [&] {
    QInputMethodQueryEvent query(Qt::ImEnabled);
    QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &query);
    return query.value(Qt::ImEnabled).toBool();
  };
  EXPECT_FALSE(converts()) << "a date is typed in digits";
  field.SetTag(1);
  EXPECT_TRUE(converts());
}
