/*
 * Settles what an edit frame copies from another one, the size a combo button starts with, and
 * when a drop-down button lets go of the mouse.
 */
#include "controls/graphic/frame.h"

#include "platform/core/published.h"

PUBLISHED(TfcEditFrame) {}
PUBLISHED(TfcComboButton) {}
PUBLISHED(TfcDropDownButton) {}

void TfcEditFrame::Assign(const TObject& source) {
  if (auto* frame = dynamic_cast<const TwwEditFrame*>(&source)) SetFocusStyle(frame->FocusStyle());
  inherited::Assign(source);
  auto* own_kind = dynamic_cast<const TfcEditFrame*>(&source);
  if (own_kind && Enabled()) TransparentClearsBackground = own_kind->TransparentClearsBackground;
}

TfcComboButton::TfcComboButton(TComponent* owner) : TwwComboButton(owner) { SetBounds(0, 0, 22, 23); }

void TfcDropDownButton::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  if (Capture() != this || ClientRect().Contains({x, y})) return;
  SetCapture(nullptr);
  // Leaving the button counts as a release, so ssLeft is taken out as after a real one.
  MouseUp(mbLeft, shift - TShiftState{ssLeft}, x, y);
}
