/*
 * Adds a button to a data edit and turns presses, drags and keys into calls of the virtual
 * DropDown and CloseUp, so a descendant changes what opens without touching the input code. An
 * opening press, on the button or on the text, takes the focus first and goes no further if
 * TakeFocus refuses. While OnCustomDlg runs, dropping_ makes IsDroppedDown true; dragging_ marks a
 * left press on text that can't be typed in.
 */
#include "controls/edit/drop_down_edit.h"

#include "controls/edit/typing.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"

PUBLISHED(TwwDBCustomCombo) {
  PROPERTY(ButtonStyle, cbsEllipsis);
  OBJECT(ButtonEffects);
  PROPERTY(ButtonWidth, 0);
  OBJECT(ButtonGlyph);
  PROPERTY(ShowButton, true);
  PROPERTY(LimitEditRect, false);
  EVENT(OnCustomDlg);
}

TwwDBCustomCombo::TwwDBCustomCombo(TComponent* owner)
    : TwwDBCustomEdit(owner), button_(*new TwwFieldButton(this, Frame())) {
  button_.SetButtonStyle(cbsEllipsis);
  button_.OnClick = {this, &TwwDBCustomCombo::ButtonClick};
  button_.OnDraw = [this](TCanvas& canvas, const TRect& rect, TLooks looks, bool& default_draw) {
    DrawButton(canvas, rect, looks, default_draw);
  };
  button_.OnDrag = {this, &TwwDBCustomCombo::FollowPress};
  SetButton(button_);
}

bool TwwDBCustomCombo::Stores(std::string_view property) const {
  if (property == "ButtonGlyph") return ButtonStyle() == cbsCustom;
  return inherited::Stores(property);
}

void TwwDBCustomCombo::SetShowButton(bool value) {
  button_.SetVisible(value);
  SetEditRect();
  Invalidate();
}

// --- Opening and closing ------------------------------------------------------------------------------------

void TwwDBCustomCombo::DropDown() {
  // The flag keeps a second call out while the handler runs, for example when its dialog lets
  // messages through. TMeanwhile puts it back at the end of the scope, so IsDroppedDown is true
  // just for that time.
  if (!OnCustomDlg || dropping_) return;
  const TMeanwhile dropping(dropping_, true);
  EditField();
  OnCustomDlg(this);
}

void TwwDBCustomCombo::CloseUp(bool accept) {
  if (accept) SetModified(true);
}

void TwwDBCustomCombo::ButtonClick(TObject*) {
  if (IsDroppedDown()) return CloseUp(true);
  if (TakeFocus()) DropDown();
}

void TwwDBCustomCombo::FollowPress(bool released) {
  if (DragChooses() && released) CloseUp(true);
}

void TwwDBCustomCombo::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  dragging_ = button == mbLeft && !CanTypeText();
  if (!dragging_) return inherited::MouseDown(button, shift, x, y);
  const bool takes_focus = TakeFocus();
  if (takes_focus && IsDroppedDown())
    CloseUp(true);
  else if (takes_focus)
    DropDown();
  // Goes past the edit classes between, since the press has already been used to open or close the
  // list.
  TWinControl::MouseDown(button, shift, x, y);
}

void TwwDBCustomCombo::MouseMove(TShiftState shift, int x, int y) {
  if (!dragging_) return inherited::MouseMove(shift, x, y);
  TControl::MouseMove(shift, x, y);
  if (shift.Has(ssLeft)) FollowPress(false);
}

void TwwDBCustomCombo::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  // Cleared before FollowPress, so that mouse messages arising from CloseUp don't count as the
  // same press.
  if (std::exchange(dragging_, false)) FollowPress(true);
}

bool TwwDBCustomCombo::ChildKey(int key, TShiftState shift) {
  const bool alt = shift.Has(ssAlt);
  if (alt && (key == VK_UP || key == VK_DOWN)) return false;
  if (IsButtonLetter(key, shift)) CloseUp(true);
  // CloseUp may have led to the end of this control; then nothing more is asked of it.
  if (Is(csDestroying)) return true;
  if (!alt && IsDroppedDown() && (key == VK_RETURN || key == VK_ESCAPE)) return false;
  return inherited::ChildKey(key, shift);
}

void TwwDBCustomCombo::HandleDropDownKeys(int& key, TShiftState shift) { OpenOrCloseByKey(*this, key, shift); }

void TwwDBCustomCombo::KeyDown(int& key, TShiftState shift) {
  HandleDropDownKeys(key, shift);
  if (key) inherited::KeyDown(key, shift);
}

void TwwDBCustomCombo::KeyAction(int key, TShiftState shift) {
  if (IsTextEditable()) inherited::KeyAction(key, shift);
}
