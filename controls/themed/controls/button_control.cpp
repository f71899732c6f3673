/*
 * Gives the button-like controls their defaults, their link to an action and their accelerator.
 * Linking copies the action's values through ActionChange, at once or, for a control that is being
 * loaded, in Loaded; later changes arrive through FollowAction.
 */
#include "controls/themed/controls/button_control.h"

#include "platform/core/meanwhile.h"
#include "platform/graphics/text.h"

PUBLISHED(TElButtonControl) {
  PROPERTY(ParentColor, false);
  PROPERTY(Action, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(TabStop, true);
  UNSTORED(Checked);
  PROPERTY(TextDrawType, tdtNormal);
  PROPERTY(MoneyFlat, false);
  PROPERTY(MoneyFlatActiveColor);
  PROPERTY(MoneyFlatInactiveColor);
  PROPERTY(MoneyFlatDownColor);
}

bool TElButtonActionLink::IsLinked(std::string_view property) const {
  return (property == "ImageIndex" && Action()) || TElActionLink::IsLinked(property);
}

TElButtonControl::TElButtonControl(TComponent* owner) : TElFaceControl(owner) {
  SetTabStop(true);
  SetColor(clBtnFace);
  Font().SetColor(clBtnText);
  SetParentFont(true);
}

void TElButtonControl::SetAction(TAction* action) {
  const TBusy busy(this);
  // Copying the action's Checked below must not be reported as a change.
  const TMeanwhile quiet(ClicksDisabled, true);
  inherited::SetAction(action);
  if (Action() && !Is(csLoading)) ActionChange(*Action(), false);
}

void TElButtonControl::FollowAction(const TProperty& property, const TValue& value, bool linked) {
  const TMeanwhile quiet(ClicksDisabled, true);
  // A property that the control has set to a value of its own is no longer linked and keeps that
  // value.
  if (linked || property.Name == "ImageIndex") property.Set(*this, value);
}

void TElButtonControl::Loaded() {
  // This needs no ClicksDisabled: with check_defaults ActionChange returns before it copies
  // Checked.
  if (Action()) ActionChange(*Action(), true);
  inherited::Loaded();
}

// With `check_defaults` only a caption that is the control's name is left to replace: every other property that was at
// its default has got the action's value when the action was linked.
void TElButtonControl::ActionChange(TAction& action, bool check_defaults) {
  const TBusy busy(&action);
  if (!check_defaults || Caption() == ToWide(Name())) SetCaption(ToWide(action.Caption()));
  if (check_defaults) return;
  SetChecked(action.Checked());
  SetHint(ToWide(action.Hint()));
  SetEnabled(action.Enabled());
  SetVisible(action.Visible());
  SetHelpContext(action.HelpContext());
}

bool TElButtonControl::Stores(std::string_view property) const {
  if (property == "Caption" && Action()) return !link_.IsCaptionLinked();
  // The prefix matches MoneyFlat itself, too, but that one is skipped only while it is false, its
  // default.
  return (money_flat_ || !property.starts_with("MoneyFlat")) && inherited::Stores(property);
}

TColor TElButtonControl::CaptionColor(bool hot) {
  const TColor color = Font().Color();
  // Only the two system text colours give way under the mouse; a red caption stays red.
  return hot && (color == clBtnText || color == clWindowText) ? ButtonTextColor({lkHot}) : color;
}

bool TElButtonControl::DialogChar(char character) {
  // While the control cannot take the focus, its letter goes on to the inherited handling and
  // clicks nothing.
  if (!IsAccel(character, Text()) || !CanFocus()) return inherited::DialogChar(character);
  Click();
  return true;
}
