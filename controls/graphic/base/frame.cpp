/*
 * Extends the edit suite's frame and buttons by what this suite does differently: copying one more
 * setting, drawing an edge for a chosen focus state, and letting go of a drag that leaves the
 * button.
 */
#include "controls/graphic/base/frame.h"

#include "platform/core/published.h"

PUBLISHED(TfcEditFrame) {}
PUBLISHED(TfcComboButton) {}
PUBLISHED(TfcDropDownButton) {}

void TfcEditFrame::Assign(const TObject& source) {
  if (auto* frame = dynamic_cast<const TwwEditFrame*>(&source)) SetFocusStyle(frame->FocusStyle());
  inherited::Assign(source);
  auto* own_kind = dynamic_cast<const TfcEditFrame*>(&source);
  // The inherited Assign has run, so Enabled is already that of the source.
  if (own_kind && Enabled()) TransparentClearsBackground = own_kind->TransparentClearsBackground;
}

// A frame paints only its own control, and in its own state: a copy gets a control that nobody sees.
void TfcEditFrame::DrawFrameEdge(const TControl& control, const TwwEditFrame& frame, TCanvas& canvas, bool focused) {
  const TOwned<TWinControl> stand_in(new TWinControl(nullptr));
  stand_in->SetBounds(0, 0, control.ClientWidth(), control.ClientHeight());
  TwwEditFrame copy(stand_in.get());
  copy.CopyFrom(frame, true);
  // Set after the copying, so that they win over the state of the source.
  copy.SetEnabled(true);
  copy.SetFocused(focused);
  copy.PaintEdge(canvas);
}

TfcComboButton::TfcComboButton(TComponent* owner) : TwwComboButton(owner) { SetBounds(0, 0, 22, 23); }

void TfcDropDownButton::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  if (Capture() != this || ClientRect().Contains({x, y})) return;
  // The capture is given up before MouseUp, which is told that the left button is no longer held.
  SetCapture(nullptr);
  MouseUp(mbLeft, shift - TShiftState{ssLeft}, x, y);
}
