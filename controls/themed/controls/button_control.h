#pragma once

#include "controls/themed/controls/action_link.h"
#include "controls/themed/controls/face_control.h"
#include "platform/ui/action.h"

// An ImageIndex is always linked.
class TElButtonActionLink : public TElActionLink {
 public:
  using TElActionLink::TElActionLink;
  bool IsLinked(std::string_view property) const override;
};

// What push buttons, check boxes and radio buttons share. The letter behind "&" clicks them.
class TElButtonControl : public TElFaceControl, public TActionClient {
  CLASS_OF(TElButtonControl, TElFaceControl)
 public:
  explicit TElButtonControl(TComponent* owner);

  virtual bool Checked() const = 0;  // for a push button: Down
  virtual void SetChecked(bool value) = 0;

  TElTextDrawType TextDrawType() const { return text_draw_type_; }
  void SetTextDrawType(TElTextDrawType type) { Change(text_draw_type_, type); }

  // One thin line in place of the frame, in a colour for each state.
  bool MoneyFlat() const { return money_flat_; }
  void SetMoneyFlat(bool value) { Change(money_flat_, value); }
  TColor MoneyFlatActiveColor() const { return active_color_; }
  void SetMoneyFlatActiveColor(TColor color) { Change(active_color_, color); }
  TColor MoneyFlatInactiveColor() const { return inactive_color_; }
  void SetMoneyFlatInactiveColor(TColor color) { Change(inactive_color_, color); }
  TColor MoneyFlatDownColor() const { return down_color_; }
  void SetMoneyFlatDownColor(TColor color) { Change(down_color_, color); }

  // Whether the focus rectangle and the line under the accelerator show. No setting of the desktop hides them.
  bool ShowFocusCue() const { return true; }
  bool ShowAccelCue() const { return true; }

  // Takes over the action's texts and states. In a description only what the control has not set itself. An ImageIndex
  // is always the action's.
  void SetAction(TAction* action);
  TElButtonActionLink& ActionLink() { return link_; }
  void FollowAction(const TProperty& property, const TValue& value, bool linked) override;

  void Loaded() override;
  bool Stores(std::string_view property) const override;

 protected:
  bool ClicksDisabled = false;  // while an action gives its state: nothing is reported
  virtual void ActionChange(TAction& action, bool check_defaults);  // true: what the control has set itself stays

  TColor MoneyFlatColor(bool down, bool active) const {
    return down ? down_color_ : active ? active_color_ : inactive_color_;
  }
  bool Usable() const { return Enabled() && (!Parent() || Parent()->Enabled()); }
  TColor CaptionColor(bool hot);  // the font's; the look's own under the mouse where the font has none of its own

  std::u16string_view GetThemedClassName() const override { return u"BUTTON"; }
  TShortCut ShortCutInHint() const override { return Action() ? Action()->ShortCut() : scNone; }
  bool DialogChar(char character) override;

 private:
  TElButtonActionLink link_{*this};
  TElTextDrawType text_draw_type_ = tdtNormal;
  TColor active_color_ = clBlack, inactive_color_ = clBlack, down_color_ = clBlack;
  bool money_flat_ = false;
};
