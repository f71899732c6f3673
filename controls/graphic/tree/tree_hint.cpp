/*
 * Shows hints over a control and takes them away on input. An activated hint observes the input
 * until something other than a mouse move, a release or a left click on it arrives; Observe
 * answers false in each case.
 */
#include "controls/graphic/tree/tree_hint.h"

#include "controls/graphic/tree/tree_view.h"
#include "platform/core/published.h"

PUBLISHED(TfcSeeThroughHint) {}
PUBLISHED(TfcTreeHintWindow) {}

TfcSeeThroughHint::TfcSeeThroughHint(TWinControl& below) : THintWindow(&below) {}

void TfcSeeThroughHint::ActivateHint(const TRect& screen, const std::string& hint) {
  inherited::ActivateHint(screen, hint);
  // Removed first, so that a repeated activation does not register the hint twice.
  RemoveInputObserver(this);
  AddInputObserver(this, orList);
}

bool TfcSeeThroughHint::Observe(const TInput& input) {
  if (!Shown() || Is(csDestroying)) return false;
  // The hint stays for the left button: what it tells of is still under the mouse.
  const bool stays = input.Kind == ikMouseMove || input.Kind == ikMouseUp || input.Kind == ikKeyUp ||
                     (input.Kind == ikMouseDown && input.Button == mbLeft && BoundsRect().Contains(input.Screen));
  if (!stays) HideHint();
  return false;
}

TfcTreeHintWindow::TfcTreeHintWindow(TfcTreeNode& node) : TfcSeeThroughHint(node.TreeView()), node_(&node) {
  Font() = node.TreeView().Font();
  // Set after the font is copied, which would replace the colour.
  Font().SetColor(clInfoText);
}

void TfcTreeHintWindow::Paint(TCanvas& canvas) {
  canvas.FillRect(ClientRect(), Color());
  canvas.FrameRect(ClientRect(), clWindowFrame);
  // The hint can outlive its node, so the reference is tested first.
  if (node_ && node_->TreeView().IsLink(node_.Get())) {
    canvas.Font.SetColor(clBlue);
    canvas.Font.SetStyle(canvas.Font.Style() + TFontStyles{fsUnderline});
  }
  DrawText(canvas, Caption(), {3, 2, ClientWidth(), ClientHeight()}, {tfNoPrefix, tfWordBreak});
}
