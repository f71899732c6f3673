/*
 * Carries a letter from a closing modal window to the page behind it: GoOnBelow stores it, and
 * ShowAbovePage takes it out once ShowModal has returned.
 */
#include "app/common/onward.h"

#include <string_view>
#include <utility>

#include "app/common/main_window.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/form.h"
#include "platform/ui/message.h"

namespace {
char next = 0;
}

void PressInFront(char letter) {
  TMessage pressed{TMessage::DialogChar};
  pressed.Character = letter;
  pressed.Shift = {ssAlt};
  if (TCustomForm* form = Screen().ActiveForm()) form->Perform(pressed);
}

void ShowAbovePage(TForm& window) {
  window.ShowModal();
  const char letter = std::exchange(next, 0);
  // Posting puts off the lookup of ActiveForm until the message is handled, not while this call is
  // still running.
  if (letter && MainWindow) Post(&MainWindow->ChildOwner(), [letter] { PressInFront(letter); });
}

bool LeadsToPage(char letter) { return std::string_view("jrtu").find(LowerCase(letter)) != std::string_view::npos; }

void GoOnBelow(const TForm& window, char letter) {
  if (window.ModalResult() != mrNone) next = letter;  // it may have asked, and stayed
}
