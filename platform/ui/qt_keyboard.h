#pragma once

// For the layer's Qt files only: which window has the keyboard.

class QWindow;

// Sees to it that the desktop gives what is typed to the program's window in front. The desktop answers late: it may
// still answer an older wish, or give the keyboard to a window that is closing, where keys would be lost. So there is
// one wish at a time, and three things can happen to it.
class TKeyboard {
 public:
  struct TDesktop {
    virtual ~TDesktop() = default;
    virtual QWindow* Holder() const = 0;   // the program's window that has the keyboard, as far as it has heard
    virtual QWindow* InFront() const = 0;  // the one that should have it; null without any
    virtual bool AnotherProgramIsInFront() const = 0;
    virtual bool NobodyHasIt() const = 0;    // what is typed is lost
    virtual void Ask(QWindow& window) = 0;   // as the window manager likes, and when it likes
    virtual void Give(QWindow& window) = 0;  // at once, past the window manager
  };
  explicit TKeyboard(TDesktop& desktop) : desktop_(desktop) {}

  // The program brings the window to the front. It never takes the keyboard from another program.
  void Want(QWindow& window);

  // The user is about to choose from a menu, which the desktop gives no keyboard. The window in front gets it, as if
  // that were clicked: also from another program. Not before the button is let go, for menus close when it comes.
  void Clicked();

  // The desktop has given it to the window. False: another one is to have it, and is asked for. That is `dialog`, which
  // keeps the window waiting, or without one what the program wanted last.
  bool Came(QWindow& window, QWindow* dialog);

  // The window is about to close. If it has the keyboard, or may be about to get it, the one in front has it first.
  void Gone(QWindow& window);

  // None of the program's windows has it any more. Some window managers leave it to nobody when two windows close at
  // one stroke: then the one in front gets it again.
  void Lost();

 private:
  void Ask(QWindow& window);
  bool IsElsewhere() const { return came_once_ && !wanted_ && desktop_.AnotherProgramIsInFront(); }

  TDesktop& desktop_;
  QWindow* wanted_ = nullptr;  // until the desktop has answered
  bool came_once_ = false;     // before, whoever has started the program is in front, and that is no reason to wait
};

TKeyboard& Keyboard();
