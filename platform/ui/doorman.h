#pragma once

#include <string_view>

#include "platform/ui/window.h"

// Who gets a key, and who a press of the mouse: all the rules. Each has its test in platform/widgets/doorman_test.cpp,
// but for rule 9, which controls/edit/db_edit_test.cpp tests. Nothing here delivers anything; input.cpp does, one after
// the other, when the program is done with all that came before.
//
// For both
//  1. One order. Each waits until all is done that the one before has led to: what was posted, a dialog or menu that
//     closes. A key then acts on the form in front, or on the desktop's own dialog, whatever window the desktop named;
//     a press keeps the window it was made in, for she aimed at what she saw.
//  2. Time between two presses is the hand's, not the program's: TPressTime.
//
// Keys that nobody gets
//  3. A question or notice (TCustomForm::SafeAnswer) takes nothing from somebody who has not read it: no key pressed
//     before its window was on the screen, none but Left, Right, Enter and the blank that lead to an answer, no letter
//     with an Alt that was down before it asked, and nothing that goes on from that without a pause. What names an
//     answer, but not behind a word, and Escape, which changes nothing, count as soon as there is something to see.
//  4. Enter or Escape once more, struck at once by a hand that trembles or pressed again since nothing had happened,
//     belongs to the first when that has brought another window in front. What she writes behind it counts.
//  5. A held key is one press. Its repeats write and move on where the press went; they press no button, choose nothing
//     and answer nothing that came up meanwhile.
//
// Presses of the mouse that nobody gets
//  6. No finger presses twice within 80 milliseconds: that is a worn button.
//  7. Both presses of a double click belong to what got the first. When that has gone or is grey, nobody gets the
//     second, even if it strays: nobody can have aimed at what has just come into view.
//  8. A button that answers once (csAnswersOnce) takes no press that follows as quickly as a double click.
//  9. A click that only brings her back to the number or date she was called away from marks nothing.
//
// Keys that go past an open menu
// 10. The menu of a text takes no characters, for the right button may have been meant for the left one: it closes, and
//     what she writes goes into the text. Other menus were opened on purpose, and take plain letters.
class TDoorman {
 public:
  struct TStroke {
    int Key;
    TShiftState Shift;
    std::u16string_view Text;
    TPressTime Time;
    int Number;    // of this input; see TWindow::IsSeenBy
    bool Late;     // the window that it was pressed in has gone since
    bool Repeats;  // it is held
  };

  // The form that a key goes to; null: nobody gets it.
  static TCustomForm* FormFor(const TStroke& stroke);
  static bool IsForDialog(const TStroke& stroke);  // one of the desktop's, which has come in front since
  static TCustomForm* InFront();
  static bool Writes(const TStroke& stroke);  // a character into a text
  static void NotTaken(TPressTime time);      // a question that takes plain letters has none for this one

  static void Release(int key);
  static void ReleaseKeys();  // they may be let go where the program does not see it
  static void Forget();       // a test begins
  static bool IsHeld(int key);

  struct TPress {
    TPoint Screen;
    TMouseButton Button;
    TPressTime Time;
  };

  // Nobody gets this press, nor its release and what is between them.
  static bool Drops(TWindow& window, TInputKind kind, const TPress& press, bool held);

  struct TClick {
    bool Twice;   // the second of a double click
    bool Counts;  // false: the press brings the window in front, and does no more
  };
  static TClick Count(TWinControl& target, TControl& control, const TPress& press);

  static void MouseIsAt(TPoint screen);
  static void MouseIsPut(TPoint screen);  // by the program: the hand has not moved
  static void ProgramIsActive(bool active);
};
