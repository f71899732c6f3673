#include "platform/widgets/drop_down.h"

#include "platform/core/published.h"
#include "platform/ui/application.h"
#include "platform/widgets/drag.h"

PUBLISHED(TDropDownList) {
  PROPERTY(ParentFont, false);
  PROPERTY(ParentShowHint, false);
}

void TDropDown::Show(TWinControl& popup) {
  Hide();
  const TPoint corner = field_.ClientToScreen({0, 0}) - field_.ClientArea().TopLeft();
  const TRect area = Screen().AreaAt(corner);
  const int below = corner.Y + field_.Height(), above = corner.Y - popup.Height();
  const bool fits = below + popup.Height() <= area.Bottom || above < area.Top;
  int left = corner.X;
  if (left + popup.Width() > area.Right) left = corner.X + field_.Width() - popup.Width();
  popup_ = &popup;
  opened_at_ = CursorPos();
  popup.ShowFloating({std::max(left, area.Left), fits ? below : above});
  hints_ = std::exchange(Application().ShowHint, false);
  AddInputObserver(this, orList);
}

void TDropDown::Hide() {
  RemoveInputObserver(this);
  if (hints_) Application().ShowHint = *hints_;
  hints_.reset();
  TWinControl* popup = popup_.Get();
  popup_ = {};
  if (popup) popup->HideFloating();
}

bool TDropDown::Owns(const TControl* control) const {
  return control && (field_.ContainsControl(control) || (popup_ && popup_->ContainsControl(control)));
}

bool TDropDown::DragHasBegun() const { return Shown() && DragBegins(opened_at_, CursorPos()); }

bool TDropDown::Observe(const TInput& input) {
  if (input.Kind == ikFrame) {
    Post(&field_, [this] {
      if (Shown()) close_();
    });
  }
  return false;
}

// --- TDropDownList ------------------------------------------------------------------------------------------

TDropDownList::TDropDownList(TComponent* owner) : TCustomListBox(owner) {
  SetParentFont(false);
  SetShowHint(false);
}

void TDropDownList::PaintBorder(TCanvas& canvas) { canvas.FrameRect({0, 0, Width(), Height()}, clWindowFrame); }

void TDropDownList::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  pressed_ = button == mbLeft && ItemAtPos({x, y}) >= 0;
  inherited::MouseDown(button, shift, x, y);
}

void TDropDownList::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  if (button == mbLeft && std::exchange(pressed_, false) && ClientRect().Contains({x, y}) && OnPick) OnPick();
}
