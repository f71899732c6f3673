#pragma once

#include "controls/themed/controls/captions.h"
#include "controls/themed/controls/image_form.h"
#include "controls/themed/controls/themed_control.h"

// A themed control with wide texts that may let its parent show through, or share the background of an image form. It
// paints all of its background itself, in Paint.
class TElFaceControl : public TWithWideTexts<TElXPThemedControl> {
  CLASS_OF(TElFaceControl, TWithWideTexts<TElXPThemedControl>)
 public:
  explicit TElFaceControl(TComponent* owner);

  bool Transparent() const { return transparent_; }
  virtual void SetTransparent(bool value);
  TCustomElImageForm* ImageForm() const { return image_form_.Sender; }
  virtual void SetImageForm(TCustomElImageForm* form);

  void WndProc(TMessage& message) override;

 protected:
  bool PaintImageForm(TCanvas& canvas);  // false: there is none, or it is this control's own
  void PaintBackground(TCanvas&) override {}

  // Puts a list into one of the control's `lists` and has all of them repaint it.
  void WatchImages(std::span<TRef<TImageList>> lists, std::size_t role, TImageList* list);

 private:
  TImgFormChangeLink image_form_;
  bool transparent_ = false;
};

// What push buttons, check boxes and radio buttons share. The letter behind "&" clicks them.
class TElButtonControl : public TElFaceControl {
  CLASS_OF(TElButtonControl, TElFaceControl)
 public:
  explicit TElButtonControl(TComponent* owner);

  virtual bool Checked() const = 0;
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

  // Takes over the action's texts and states. In a description only what the control has not set itself.
  void SetAction(TAction* action);

  bool Stores(std::string_view property) const override;

 protected:
  bool ClicksDisabled = false;  // while an action gives its state: nothing is reported
  virtual void ActionChange(TAction& action);

  TColor MoneyFlatColor(bool down, bool active) const {
    return down ? down_color_ : active ? active_color_ : inactive_color_;
  }
  bool Usable() const { return Enabled() && (!Parent() || Parent()->Enabled()); }
  TColor CaptionColor(bool hot);  // the font's; the look's own under the mouse where the font has none of its own

  std::u16string_view GetThemedClassName() const override { return u"BUTTON"; }
  TShortCut ShortCutInHint() const override { return Action() ? Action()->ShortCut() : scNone; }
  bool DialogChar(char character) override;

 private:
  TElTextDrawType text_draw_type_ = tdtNormal;
  TColor active_color_ = clBlack, inactive_color_ = clBlack, down_color_ = clBlack;
  bool money_flat_ = false;
};
