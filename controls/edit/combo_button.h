#pragma once

#include "controls/edit/edit_frame.h"
#include "platform/widgets/buttons.h"

// The small button inside a field: a speed button of the suite's own.
class TwwComboButton : public TSpeedButton {
  CLASS_OF(TwwComboButton, TSpeedButton)
 public:
  using TSpeedButton::TSpeedButton;
};

// The button below the arrows of a spin control, which paints over it.
class TwwSpinControlButton : public TwwComboButton {
  CLASS_OF(TwwSpinControlButton, TwwComboButton)
 public:
  using TwwComboButton::TwwComboButton;
};

enum TwwComboButtonStyle { cbsEllipsis, cbsDownArrow, cbsCustom };
ENUM_NAMES(TwwComboButtonStyle, cbsEllipsis, cbsDownArrow, cbsCustom)

// The button at the right end of a field, which opens its list, calendar or dialog. A child of the field, which ends it
// and places it again whenever its size or focus changes (framed_edit.h).
//
// Going over it keeps the field under the mouse; pressing it does not take the focus by itself.
class TwwFieldButton : public TwwComboButton {
  CLASS_OF(TwwFieldButton, TwwComboButton)
 public:
  static constexpr int UsualWidth = std::max(TMetrics::ScrollBar, 15);  // the usual one

  TwwFieldButton(TWinControl* field, TwwEditFrame& frame);

  TwwComboButtonStyle ButtonStyle() const { return style_; }
  void SetButtonStyle(TwwComboButtonStyle style);
  int ButtonWidth() const { return width_; }  // 0: the usual one
  void SetButtonWidth(int width);
  TwwButtonEffects& Effects() { return effects_; }

  int Area() const;  // what it takes from the text at the right; 0 while it is hidden
  void Place();
  void PaintRim(TCanvas& canvas) const;  // between it and the thin line around a field with a border, in its colour

  // A handler paints the button and sets the last argument to false, or leaves that to the button.
  TEvent<TCanvas&, const TRect&, TLooks, bool&> OnDraw;

  // ClicksOnPress is for a list in which the same drag can choose: OnClick comes with the press, and OnDrag with every
  // move and, with true, at the release. The mouse is at CursorPos.
  bool ClicksOnPress = false;
  TEvent<bool> OnDrag;

  void Click() override;

 protected:
  virtual TLooks Looks() const;
  void Paint(TCanvas& canvas) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseEnter() override;
  void MouseLeave() override;

 private:
  void Changed();
  bool HasFace() const;
  TwwEditFrame& frame_;
  TwwButtonEffects effects_;
  int width_ = 0;
  bool releasing_ = false;
  TwwComboButtonStyle style_ = cbsDownArrow;
};
