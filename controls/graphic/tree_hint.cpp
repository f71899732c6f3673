/*
 * Shows a hint window over a control without getting in the way of the mouse. Once activated, the
 * window observes input: some kinds hide it, and mouse input aimed at it is translated to the
 * control's coordinates and performed there. The tree's version takes font and link style from the
 * node it covers.
 */
#include "controls/graphic/tree_hint.h"

#include "controls/graphic/tree_view.h"
#include "platform/core/published.h"
#include "platform/ui/message.h"

PUBLISHED(TfcSeeThroughHint) {}
PUBLISHED(TfcTreeHintWindow) {}

TfcSeeThroughHint::TfcSeeThroughHint(TWinControl& below) : THintWindow(&below), below_(below) {}

void TfcSeeThroughHint::ActivateHint(const TRect& screen, const std::string& hint) {
  inherited::ActivateHint(screen, hint);
  // A hint can be activated again while still registered; removing it first keeps one entry.
  RemoveInputObserver(this);
  AddInputObserver(this, orList);
}

bool TfcSeeThroughHint::Observe(const TInput& input) {
  if (!Shown() || Is(csDestroying)) return false;
  const bool over = input.Target == this;
  // It stays for the left button: the two presses of a double click must meet the same window.
  const bool stays = input.Kind == ikMouseMove || input.Kind == ikMouseUp || input.Kind == ikKeyUp ||
                     (over && input.Kind == ikMouseDown && input.Button == mbLeft);
  if (!stays) HideHint();
  // Input for other windows may hide the hint but is not forwarded from here.
  if (!over) return false;
  TMessage message{input.Kind == ikMouseDown   ? TMessage::MouseDown
                   : input.Kind == ikMouseUp   ? TMessage::MouseUp
                   : input.Kind == ikMouseMove ? TMessage::MouseMove
                                               : TMessage::MouseWheel};
  const TPoint at = below_.ScreenToClient(input.Screen);
  // The hint can reach beyond the control's client area, where no row lies beneath it; such input
  // only hides it.
  if (!below_.ClientRect().Contains(at)) return HideHint(), true;
  message.X = at.X;
  message.Y = at.Y;
  message.Button = input.Button;
  message.Key = input.Key;
  message.Shift = input.Shift;
  below_.Perform(message);
  return true;
}

TfcTreeHintWindow::TfcTreeHintWindow(TfcTreeNode& node) : TfcSeeThroughHint(node.TreeView()), node_(&node) {
  Font() = node.TreeView().Font();
  Font().SetColor(clInfoText);
}

void TfcTreeHintWindow::Paint(TCanvas& canvas) {
  canvas.FillRect(ClientRect(), Color());
  canvas.FrameRect(ClientRect(), clWindowFrame);
  if (node_ && node_->TreeView().IsLink(node_.Get())) {
    canvas.Font.SetColor(clBlue);
    canvas.Font.SetStyle(canvas.Font.Style() + TFontStyles{fsUnderline});
  }
  DrawText(canvas, Caption(), {3, 2, ClientWidth(), ClientHeight()}, {tfNoPrefix, tfWordBreak});
}
