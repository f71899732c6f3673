/*
 * Paints a panel in one of two ways: as the inherited panel does, or, when its frame is effective,
 * with the edge and text colour of that frame. Enter and Exit pass the focus to the frame, and
 * painting reads it from there. With AutoSize, FitControls moves the controls to the top left
 * corner and sizes the panel around them, again at each alignment.
 */
#include "controls/graphic/labels/panel.h"

#include "platform/core/published.h"
#include "platform/graphics/text.h"
#include "platform/ui/message.h"

PUBLISHED(TfcCustomPanel) {
  PROPERTY(AutoSize, false);
  PROPERTY(BevelOuter, bvRaised);
  PROPERTY(BorderStyle, bsNone);
  OBJECT(Frame);
  PROPERTY(FullRepaint, true);
  PROPERTY(Locked, false);
  PROPERTY(Transparent, false);
  PROPERTY(UseDockManager, false);
}

PUBLISHED(TfcPanel) {}

TfcCustomPanel::TfcCustomPanel(TComponent* owner) : TCustomPanel(owner) { SetBevelOuter(bvRaised); }

void TfcCustomPanel::SetTransparent(bool value) {
  transparent_ = value;
  const TControlStyle opaque{csOpaque};
  // Asks IsTransparent instead of value, because in the designer the panel stays opaque while the
  // setting is still kept.
  SetControlStyle(IsTransparent() ? ControlStyle() - opaque : ControlStyle() + opaque);
  Invalidate();
}

bool TfcCustomPanel::FocusColorsDiffer() {
  if (!frame_.Enabled()) return false;
  if (frame_.NonFocusColor() != clNone) return frame_.NonFocusColor() != Color();
  return frame_.NonFocusFontColor() != clNone && frame_.NonFocusFontColor() != Font().Color();
}

void TfcCustomPanel::Enter() {
  frame_.SetFocused(true);
  inherited::Enter();
}

void TfcCustomPanel::Exit() {
  inherited::Exit();
  frame_.SetFocused(false);
}

// --- Places -------------------------------------------------------------------------------------------------

void TfcCustomPanel::SetBorderStyle(TBorderStyle style) {
  border_ = style;
  // The bounds stay, but ClientArea changes with the border, so the panel is told of a resize.
  TMessage resize{TMessage::Resize};
  Perform(resize);
  Invalidate();
}

TRect TfcCustomPanel::ClientArea() const {
  const TRect whole{0, 0, Width(), Height()}, inside = whole.Shrunk(TMetrics::Border);
  return border_ == bsNone || inside.Empty() ? whole : inside;
}

void TfcCustomPanel::AlignControls(TControl* changed, TRect& rest) {
  FitControls();
  inherited::AlignControls(changed, rest);
}

void TfcCustomPanel::FitControls() {
  if (!auto_size_ || Is(csLoading)) return;
  TRect all;
  for (const TControl* child : Controls())
    if (child->Visible()) all = all + child->BoundsRect();
  // With no visible control the panel keeps its size instead of shrinking to nothing.
  if (all.Empty()) return;
  // A 60 by 26 edit at 10, 20 in a panel with an edge of 1 and no border goes to 1, 1, and the
  // panel becomes 62 by 28.
  const int edge = Inside().Left, around = 2 * (edge + (border_ != bsNone) * TMetrics::Border);
  // AlignControls calls this method, so the SetBounds calls below must not set off an alignment
  // halfway through.
  DisableAlign();
  // Hidden controls move too and so keep their places beside the visible ones, which alone
  // determine the size.
  for (TControl* child : Controls())
    child->SetBounds(child->Left() + edge - all.Left, child->Top() + edge - all.Top, child->Width(), child->Height());
  SetBounds(Left(), Top(), all.Width() + around, all.Height() + around);
  EnableAlign();
}

// --- Painting -----------------------------------------------------------------------------------------------

void TfcCustomPanel::PaintFrame(TCanvas& canvas) { canvas.FrameRect({0, 0, Width(), Height()}, FrameColor()); }

void TfcCustomPanel::PaintBackground(TCanvas& canvas) {
  if (IsTransparent()) return;
  const bool other = frame_.IsFrameEffective() && !frame_.Focused() && FocusColorsDiffer();
  // FocusColorsDiffer may be true for the font colour alone, and then there is no colour to fill
  // with.
  if (!other || frame_.NonFocusColor() == clNone) return inherited::PaintBackground(canvas);
  canvas.FillRect(ClientRect(), frame_.NonFocusColor());
}

void TfcCustomPanel::Paint(TCanvas& canvas) {
  if (!frame_.IsFrameEffective()) return inherited::Paint(canvas);
  frame_.PaintEdge(canvas);
  canvas.Font.SetColor(frame_.TextColor());
  TTextFlags flags{tfSingleLine, tfVCenter, tfExpandTabs};
  if (SideOf(Alignment()) != taLeftJustify) flags += {SideOf(Alignment()) == taCenter ? tfCenter : tfRight};
  DrawText(canvas, Caption(), ClientRect().Shrunk(2), flags);
}
