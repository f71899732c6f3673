#pragma once

#include "platform/ui/window.h"

// Decides who gets a key, and who a press of the mouse. Each rule has its test in platform/widgets/doorman_test.cpp.
//
//  1. One order. A key or press waits until all is done that the one before it has led to (input.cpp). Then a key goes
//     to the form in front, and a press to the window that it was made in.
//  2. A question or notice (TCustomForm::SafeAnswer) takes no key that was pressed before it was on the screen.
//  3. A held key is one press. Its repeats write and move on where the press went, and do nothing else.
//  4. Both presses of a double click belong to what got the first. When that has gone or is grey, nobody gets the
//     second.
//  5. The answer that destroys something does not have the focus first, and neither Tab nor a plain letter leads to it
//     (form.h).
class TDoorman {
 public:
  static TCustomForm* FormFor(const TKeyInput& press, int number);  // of the input, as in IsSeenBy; null: nobody's
  static TCustomForm* InFront();

  static void Release(int key);
  static void ReleaseKeys();  // keys may be let go where the program does not see it
  static bool IsHeld(int key);

  struct TPress {
    TPoint Screen;
    TMouseButton Button;
    TPressTime Time;
  };
  // Nobody gets this press or release. Without a window it is one in a dialog of the desktop's own.
  static bool Drops(const TWindow* window, TInputKind kind, const TPress& press);
  static bool IsSecond(TControl& control, const TPress& press);  // of a double click on that control
  static void MouseIsPut(TPoint screen);                         // by the program, not by the hand

  static void Forget();  // a test begins
};
