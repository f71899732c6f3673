#pragma once

// For the rich-edit window's own sources.

#include <deque>

#include "platform/ui/input.h"
#include "platform/ui/timer.h"
#include "platform/widgets/rich_edit.h"

// What can be undone, or done again.
struct TRichStep {
  struct TSplice {
    TTextRange Range;
    TRichText Text;
  };
  std::vector<TSplice> Splices;         // to be made from the last to the first
  int Anchor = 0, Caret = 0;            // the selection then
  int OtherAnchor = 0, OtherCaret = 0;  // and before
};

// What is typed or pasted as plain text in place of the selection goes on with a link, or with protected text, only
// where that goes on behind it.
TRichText WrittenOver(const TCustomRichEdit& edit, TRichText written);

struct TCustomRichEdit::TState {
  TRichLayout Layout;
  bool Plain = true;  // the text has no formats of its own

  std::deque<TRichStep> Undo, Redo;
  TTyping Typing = tyNone;  // how the last step may go on
  int Joined = 0;           // depth of AsOneStep
  bool StepOpen = false, ChangeDue = false, SelectionDue = false, ScrollDue = false;

  std::optional<TCharFormat> NextFormat;  // chosen for what is typed at the caret
  std::u16string Unfinished;              // of an input method
  bool AtLineEnd = false;                 // the caret stands behind a wrapped line, not before the next
  std::optional<int> Column;              // the pixel that Up and Down keep to

  bool Selecting = false;  // with the mouse
  TUnit Unit = unChar;
  TTextRange Pressed;  // the unit where it began
  TPoint PressedAt;
  bool Dragged = false;    // the mouse has gone far enough since to mark
  TPressTime DoubleClick;  // the last press, when it was the second of one

  TTimer Blink{nullptr}, Drag{nullptr};
  bool CaretOn = true;
  bool Arranging = false, ArrangeAgain = false;
  int ReportedHeight = 0;

  struct TCopied {
    std::size_t Hash;  // of the RTF
    int Objects, Characters;
  };
  std::optional<TCopied> Copied;
};
