#pragma once

// For the rich-edit window's own sources.

#include <deque>

#include "platform/ui/timer.h"
#include "platform/widgets/rich_edit.h"

// What can be undone, or done again.
struct TRichStep {
  struct TSplice {
    TTextRange range;
    TRichText text;
  };
  std::vector<TSplice> splices;           // to be made from the last to the first
  int anchor = 0, caret = 0;              // the selection then
  int other_anchor = 0, other_caret = 0;  // and before
};

// What is typed or pasted as plain text in place of the selection goes on with a link, or with protected text, only
// where that goes on behind it.
TRichText WrittenOver(const TCustomRichEdit& edit, TRichText written);

struct TCustomRichEdit::TState {
  TRichLayout layout;
  bool plain = true;  // the text has no formats of its own

  std::deque<TRichStep> undo, redo;
  TTyping typing = tyNone;  // how the last step may go on
  int joined = 0;           // depth of AsOneStep
  bool step_open = false, change_due = false, selection_due = false, scroll_due = false;

  std::optional<TCharFormat> next_format;  // chosen for what is typed at the caret
  std::u16string unfinished;               // of an input method
  bool at_line_end = false;                // the caret stands behind a wrapped line, not before the next
  std::optional<int> column;               // the pixel that Up and Down keep to

  bool selecting = false;  // with the mouse
  TUnit unit = unChar;
  TTextRange pressed;  // the unit where it began
  TPoint pressed_at;
  bool dragged = false;  // the mouse has gone far enough since to mark
  std::optional<std::int64_t> double_click_time;

  TTimer blink{nullptr}, drag{nullptr};
  bool caret_on = true;
  bool arranging = false, arrange_again = false;
  int reported_height = 0;

  struct TCopied {
    std::size_t hash;  // of the RTF
    int objects, characters;
  };
  std::optional<TCopied> copied;
};
