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

// On a busy machine the toolkit takes the repeats of a held key for presses of their own.
TEST(Window, AKeyThatIsReleasedAndPressedAtOnceIsHeld) {
  TOwned<TForm> form(New<TForm>(nullptr));
  std::string log;
  form->OnKeyDown = [&](TObject*, int&, TShiftState) { log += KeyRepeats() ? "r" : "p"; };
  form->OnKeyUp = [&](TObject*, int&, TShiftState) { log += "u"; };
  form->Show();
  const auto send = [&](QEvent::Type type, int time) {
    QKeyEvent key(type, Qt::Key_A, Qt::NoModifier, 38, 0, 0);
    key.setTimestamp(static_cast<quint64>(time));
    QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &key);
  };
  send(QEvent::KeyPress, 1);
  for (const int time : {700, 740, 780}) send(QEvent::KeyRelease, time), send(QEvent::KeyPress, time);
  send(QEvent::KeyRelease, 800);
  send(QEvent::KeyPress, 900);
  send(QEvent::KeyRelease, 910);
  for (const auto end = TickCount() + 5000; log.size() < 7 && TickCount() < end;) Application().ProcessMessages();
  EXPECT_EQ(log, "prrrupu");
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

// While the focus takes no text, as it may in the middle of what is typed ahead, the toolkit composes nothing.
TEST(Window, AnAccentOfItsOwnFindsItsLetter) {
  TOwned<TForm> form(New<TForm>(nullptr));
  std::string typed;
  form->OnKeyPress = [&](TObject*, char& character) { typed += character; };
  form->Show();
  const auto type = [&](int key, const char* text, int time) {
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, QString::fromUtf8(text));
    event.setTimestamp(static_cast<quint64>(time));
    QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &event);
  };
  for (const auto& [accent, letter, text] :
       {std::tuple{Qt::Key_Dead_Circumflex, Qt::Key_E, "e"}, std::tuple{Qt::Key_Dead_Acute, Qt::Key_E, "E"},
        std::tuple{Qt::Key_Dead_Cedilla, Qt::Key_C, "c"}, std::tuple{Qt::Key_Dead_Circumflex, Qt::Key_X, "x"},
        std::tuple{Qt::Key_Dead_Circumflex, Qt::Key_Space, " "}}) {
    type(accent, "", 100);
    type(Qt::Key_Shift, "", 110);
    type(letter, text, 120);
    type(letter, text, 130);
  }
  type(Qt::Key_Dead_Grave, "", 200);  // pressed by mistake
  type(Qt::Key_A, "a", 9000);
  EXPECT_EQ(ToUtf8(typed), "êeÉEçcxx^ a");
}

TEST(Window, KeysThatCommandElsewhereWriteNothing) {
  TOwned<TForm> form(New<TForm>(nullptr));
  std::string typed;
  form->OnKeyPress = [&](TObject*, char& character) { typed += character; };
  form->Show();
  for (const auto& [key, text] :
       {std::pair{Qt::Key_Plus, "+"}, {Qt::Key_8, "8"}, {Qt::Key_Period, "."}, {Qt::Key_H, "h"}})
    for (const auto held : {Qt::ControlModifier, Qt::MetaModifier, Qt::NoModifier}) {
      QKeyEvent event(QEvent::KeyPress, key, held, text);
      QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &event);
    }
  EXPECT_EQ(typed, "+8.h") << "with neither";
}

struct TLetters : TWinControl {
  using TWinControl::TWinControl;
  bool DialogChar(char character) override { return heard += character, true; }
  std::string heard;
};

// Buttons and short cuts have Latin letters, whatever her keyboard is switched to.
TEST(Window, AltTakesTheLatinLetterOfTheKey) {
  TOwned<TForm> form(New<TForm>(nullptr));
  auto& letters = *new TLetters(form.get());
  letters.SetParent(form.get());
  form->OnKeyDown = [&](TObject*, int& key, TShiftState) { letters.heard += static_cast<char>(key); };
  form->Show();
  const auto press = [&](char16_t letter, quint32 place, Qt::KeyboardModifiers held = Qt::AltModifier) {
    const QChar typed(letter);
    QKeyEvent event(QEvent::KeyPress, typed.toUpper().unicode(), held, place, 0, 0, typed);
    QCoreApplication::sendEvent(&TWindow::Of(*form)->System(), &event);
    return std::exchange(letters.heard, {});
  };
  constexpr quint32 key_s = 39, key_y = 29;
  for (const char16_t letter : {u's', u'\u044B', u'\u03C3'}) EXPECT_EQ(press(letter, key_s), "Ss");
  EXPECT_EQ(press(u'\u043D', key_y), "Yy");
  press(u'z', key_y, Qt::NoModifier);
  EXPECT_EQ(press(u'\u043D', key_y), "Zz") << "on a German keyboard";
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
