#include "platform/ui/session_end.h"

#include "platform/ui/window.h"

namespace {

bool nobody_to_ask = false;

// Waits until no dialog is open: the code that opened one has to come to its end first.
void CloseMainForm() {
  if (TFocus::Modal()) return Post(&Application(), CloseMainForm);
  if (TCustomForm* form = Application().MainForm()) Guarded([&] { form->Close(); });
  Application().Terminate();
}

}  // namespace

void EndWithoutAsking() {
  if (std::exchange(nobody_to_ask, true)) return;
  Post(&Application(), CloseMainForm);
  Guarded([] { ActiveInput(false); });
}

bool NobodyToAsk() { return nobody_to_ask; }
void ResumeAsking() { nobody_to_ask = Application().terminated_ = false; }
