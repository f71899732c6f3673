/*
 * Places, paints and runs the button inside a field. A change of width goes through Changed, which
 * places the button, has the field lay out its text again and repaints. Painting asks Looks for
 * the state and HasFace whether a whole button or just its sign is drawn. A press normally clicks
 * at the release; with ClicksOnPress it clicks at once, and later moves go out through OnDrag.
 */
#include "controls/edit/combo_button.h"

#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/ui/message.h"

PUBLISHED(TwwComboButton) {}
PUBLISHED(TwwSpinControlButton) {}
PUBLISHED(TwwFieldButton) {}

TwwFieldButton::TwwFieldButton(TWinControl* field, TwwEditFrame& frame)
    : TwwComboButton(field), frame_(frame), effects_(field, this) {
  SetCursor(crArrow);
  SetTransparent(false);
  SetParent(field);
  Place();
}

// The field's text has another width now.
void TwwFieldButton::Changed() {
  Place();
  TMessage message{TMessage::Resize};
  Parent()->Perform(message);
  Invalidate();
}

void TwwFieldButton::SetButtonStyle(TwwComboButtonStyle style) {
  style_ = style;
  Invalidate();
}

void TwwFieldButton::SetButtonWidth(int width) {
  width_ = std::max(width, 0);
  Changed();
}

int TwwFieldButton::Area() const {
  if (!Visible()) return 0;
  return (width_ ? width_ : UsualWidth) + (frame_.IsFrameEffective() ? 2 : 0);
}

// Inside the frame, which is double with the focus.
void TwwFieldButton::Place() {
  if (!Parent()) return;
  const bool thin = !frame_.Focused() && TwwEditFrame::IsFlatStyle(frame_.NonFocusStyle());
  const int edge = !frame_.IsFrameEffective() ? 0 : thin ? 1 : 2;
  const int width = width_ ? width_ : UsualWidth;
  const TRect client = Parent()->ClientRect();
  // In a client area of 150 by 26, a width of 20 and an edge of 2 give left 128, top 2 and height
  // 22.
  SetBounds(client.Right - edge - width, edge, width, client.Height() - 2 * edge);
}

TLooks TwwFieldButton::Looks() const {
  TLooks looks = frame_.Looks();
  // Disabled stands alone: the looks of the frame and the mouse are dropped.
  if (!Enabled()) return {lkDisabled};
  if (MouseInControl()) looks += {lkHot};
  if (State() == bsDown) looks += {lkPressed};
  return looks;
}

bool TwwFieldButton::HasFace() const {
  const bool quiet = (Looks() * TLooks{lkFocused, lkHot, lkPressed}).Empty();
  return !effects_.Transparent() && !(effects_.Flat() && quiet);
}

void TwwFieldButton::PaintRim(TCanvas& canvas) const {
  if (!Visible() || frame_.Focused() || !HasFace()) return;
  // The canvas is the field's, while Left counts from its client area, so the offset of that area
  // is added.
  const int left = Parent()->ClientArea().Left + Left();
  DrawComboButton(canvas, {left, 1, Parent()->Width() - 1, Parent()->Height() - 1}, Looks());
}

void TwwFieldButton::Paint(TCanvas& canvas) {
  const TLooks looks = Looks();
  const TRect rect = ClientRect();
  bool usual = true;
  OnDraw(canvas, rect, looks, usual);
  if (!usual) return;

  const bool face = HasFace();
  const TColor color = looks.Has(lkDisabled) ? clGrayText : clBtnText;
  if (style_ == cbsDownArrow) {
    if (face) return DrawComboButton(canvas, rect, looks);
    return DrawArrow(canvas, {rect.Left + 1, rect.Top + 2, rect.Right, rect.Bottom}, arDown, color, 5);
  }
  if (style_ == cbsEllipsis) {
    if (face) return DrawEllipsisButton(canvas, rect, looks);
    // Three dots of 2 by 2 with a pixel between them, eight wide around the middle.
    for (const int dot : {-4, -1, 2})
      canvas.FillRect(TRect::Of((rect.Left + 1 + rect.Right) / 2 + dot, (rect.Top + rect.Bottom) / 2, 2, 2), color);
    return;
  }
  if (face) {
    canvas.FillRect(rect, clScrollBar);
    canvas.FillRect({rect.Left, rect.Top, rect.Left + 1, rect.Bottom}, clBtnShadow);
    DrawSpeedButton(canvas, rect, looks);
  }
  Face().Draw(canvas, rect, Caption(), State());
}

void TwwFieldButton::Click() {
  // With ClicksOnPress the press has clicked already, so the click that the inherited MouseUp
  // makes is swallowed.
  if (!releasing_) inherited::Click();
}

void TwwFieldButton::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (shift.Has(ssDouble)) return;  // it would close at once what the first press has opened
  inherited::MouseDown(button, shift, x, y);
  if (ClicksOnPress && button == mbLeft && Enabled()) Click();
}

void TwwFieldButton::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  if (ClicksOnPress && Capture() == this) OnDrag(false);
}

void TwwFieldButton::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  {
    // The block ends before OnDrag, so that a handler there may click again.
    const TMeanwhile releasing(releasing_, ClicksOnPress);
    inherited::MouseUp(button, shift, x, y);
  }
  // A release on the button itself is not reported: it ends a plain click, which leaves open what
  // the press has opened.
  if (ClicksOnPress && button == mbLeft && !ClientRect().Contains({x, y})) OnDrag(true);
}

void TwwFieldButton::MouseEnter() {
  inherited::MouseEnter();
  TMessage message{TMessage::MouseEnter};
  Parent()->Perform(message);
  Invalidate();
}

void TwwFieldButton::MouseLeave() {
  inherited::MouseLeave();
  Invalidate();
  const TPoint at = Parent()->ScreenToClient(CursorPos());
  // Going over to the text is still within the field, so neither the frame nor the field is told
  // that the mouse has gone.
  const bool to_text = Parent()->ClientRect().Contains(at) && !BoundsRect().Contains(at);
  if (to_text && Capture() != this) return;  // nobody tells a drag that leads on from there
  frame_.MouseGone();
  TMessage message{TMessage::MouseLeave};
  Parent()->Perform(message);
}
