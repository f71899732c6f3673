#pragma once

#include "controls/edit/db_edit.h"
#include "platform/ui/timer.h"

class TwwSpinButton;

// One of the two small buttons in a spin edit. A short click steps once, when it is released; a held button steps again
// and again.
class TwwTimerSpeedButton : public TwwSpinControlButton {
  CLASS_OF(TwwTimerSpeedButton, TwwSpinControlButton)
 public:
  explicit TwwTimerSpeedButton(TwwSpinButton* pair);

  bool AllowTimer = true;  // false: a held button waits for its release

 protected:
  void Paint(TCanvas& canvas) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseEnter() override;
  void MouseLeave() override;

 private:
  void Repeat(TObject*);
  TwwSpinButton& pair_;
  TTimer& timer_;
};

// The place of both buttons, one above the other. To the field they are one button.
class TwwSpinButton : public TwwFieldButton {
  CLASS_OF(TwwSpinButton, TwwFieldButton)
 public:
  TwwSpinButton(TWinControl* field, TwwEditFrame& frame);

  TwwTimerSpeedButton& UpButton() { return up_; }
  TwwTimerSpeedButton& DownButton() { return down_; }
  TNotifyEvent OnUpClick, OnDownClick;

  void SetBounds(int left, int top, int width, int height) override;

 protected:
  void Paint(TCanvas&) override {}
  bool HitTest(int, int) const override { return false; }
  void EnabledChanged() override;

 private:
  friend class TwwTimerSpeedButton;
  void ButtonClick(TObject* sender) { (sender == &up_ ? OnUpClick : OnDownClick)(this); }
  TwwTimerSpeedButton &up_, &down_;
};

// An edit for a number, a date or a time, with two buttons that step it. Up and Down do the same; in a grid's cell they
// go to other rows while the whole text is selected, and step it then with Alt. The wheel changes nothing in passing. A
// number goes on by Increment; of a date or time the part under the caret moves.
//
// Value stays between MinValue and MaxValue, unless both are 0. A field gets no number outside of them: it stays as it
// was typed (platform/ui/refusal.h). Without a field it becomes the nearest limit when the edit is left.
class TwwDBSpinEdit : public TwwDBCustomEdit {
  CLASS_OF(TwwDBSpinEdit, TwwDBCustomEdit)
 public:
  explicit TwwDBSpinEdit(TComponent* owner);

  double Value() const;  // MinValue for an empty text and one that is none
  void SetValue(double value);
  double Increment() const { return increment_; }
  void SetIncrement(double value) { increment_ = value; }
  double MinValue() const { return min_; }
  void SetMinValue(double value) { min_ = value; }
  double MaxValue() const { return max_; }
  void SetMaxValue(double value) { max_ = value; }
  double CheckValue(double value) const;                            // within the two
  const std::string& LimitReason() const { return limit_reason_; }  // in place of its own words, %g for the limits
  void SetLimitReason(const std::string& reason) { limit_reason_ = reason; }
  bool EditorEnabled() const { return editor_enabled_; }  // false: only steps change the value
  void SetEditorEnabled(bool value) { editor_enabled_ = value; }
  void EndTyping() override { ApplyLimits(); }
  std::string WhyMisfit() const override;
  bool LimitEditRect() const { return limit_edit_rect_; }  // stored; the text never runs under the buttons anyway
  void SetLimitEditRect(bool value) { limit_edit_rect_ = value; }
  TwwButtonEffects& ButtonEffects() { return button_.Effects(); }

  virtual void UpClick();
  virtual void DownClick();
  virtual bool IsValidChar(char character) const;

  TNotifyEvent BeforeUpClick, AfterUpClick, BeforeDownClick, AfterDownClick;

  void SetDisplayFormat(const std::string& format) override;
  void Loaded() override;
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;
  bool KeepsKey(int key, TShiftState shift) const override;

 protected:
  bool IsNumber() const override { return Field() ? inherited::IsNumber() : !IsDateOrTime(); }
  void DoCut() override;
  void DoPaste() override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyPress(char& key) override;

 private:
  void Step(int direction, const TNotifyEvent& before, const TNotifyEvent& after);
  bool StepDatePart(int direction);
  std::string TextOf(double value) const;
  void ApplyLimits();

  TwwSpinButton& button_;
  std::string limit_reason_;
  double min_ = 0, max_ = 0, increment_ = 1;
  bool editor_enabled_ = true, limit_edit_rect_ = false;
};
