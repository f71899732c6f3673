#pragma once

// For the layer's Qt files only: what the toolkit's keys, buttons and composed texts are for the program.

#include <QtGui/QInputMethodEvent>
#include <QtGui/QKeyEvent>

#include "platform/ui/window.h"

TShiftState ShiftOf(Qt::KeyboardModifiers keys, Qt::MouseButtons buttons = {});
TMouseButton ButtonOf(Qt::MouseButton button);

// Turns what the toolkit tells about typing into the program's input. It hears of every key and every composed text in
// their order, for what one of them means may depend on the one before.
class TKeyTranslator {
 public:
  TKeyInput Key(const QKeyEvent& event);    // a press or release; number 255 for a key without one of its own
  void ForgetAccent() { accent_.reset(); }  // the letter that it waits for will stand elsewhere

  // What an input method hands over with the event. It keeps an unfinished word, which shows in the field, until it is
  // asked for that.
  std::u16string Text(const QInputMethodEvent& event, bool asked);
  bool Unfinished() const { return unfinished_; }

 private:
  int LatinKey(const QKeyEvent& key);
  std::u16string WithAccent(const QKeyEvent& press, std::u16string text);

  quint32 released_ = 0;  // the last key that was let go, by its place on the keyboard
  quint64 released_at_ = 0;
  std::string letters_ = "QWERTYUIOP    ASDFGHJKL     ZXCVBNM";  // the Latin ones on the keys, from the place of Q on
  std::optional<std::size_t> accent_;                            // typed, and its letter still to come
  bool unfinished_ = false;
  QString taken_;  // the last word that an input method was asked for
};
