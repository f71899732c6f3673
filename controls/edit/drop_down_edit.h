#pragma once

#include "controls/edit/db_edit.h"

// A data edit with a button at its right end. Alt with Up or Down and F4 open and close what it has to show, as the
// button does; Enter and Escape close it. A descendant overrides DropDown, CloseUp and IsDroppedDown; this class alone
// only calls OnCustomDlg.
class TwwDBCustomCombo : public TwwDBCustomEdit {
  CLASS_OF(TwwDBCustomCombo, TwwDBCustomEdit)
 public:
  explicit TwwDBCustomCombo(TComponent* owner);  // with three dots on the button

  TwwComboButtonStyle ButtonStyle() const { return button_.ButtonStyle(); }
  void SetButtonStyle(TwwComboButtonStyle style) { button_.SetButtonStyle(style); }
  TwwButtonEffects& ButtonEffects() { return button_.Effects(); }
  int ButtonWidth() const { return button_.ButtonWidth(); }  // 0: the usual one
  void SetButtonWidth(int width) { button_.SetButtonWidth(width); }
  TBitmap& ButtonGlyph() { return button_.Glyph(); }  // with cbsCustom
  bool ShowButton() const { return button_.Visible(); }
  void SetShowButton(bool value);
  bool LimitEditRect() const { return limit_edit_rect_; }  // stored; the text never runs under the button anyway
  void SetLimitEditRect(bool value) { limit_edit_rect_ = value; }

  TNotifyEvent OnCustomDlg;  // may show a dialog and set the text

  virtual void DropDown();
  virtual void CloseUp(bool accept);  // accept: takes what is chosen
  bool IsDroppedDown() const override { return dropping_; }

  bool Stores(std::string_view property) const override;

 protected:
  virtual bool CanTypeText() const { return true; }       // false: a click on the text opens the list
  bool IsTextTheValue() const override { return false; }  // it may only name what is chosen
  // The press that has opened a list goes on over it: chooses the row there. False: there is none.
  virtual bool DragChooses() { return false; }
  virtual void DrawButton(TCanvas&, const TRect&, TLooks, bool& /*default_draw*/) {}
  TwwFieldButton& Button() { return button_; }
  const TwwFieldButton& Button() const { return button_; }

  // Opens and closes by key, or accepts the choice; a key that did so becomes 0.
  void HandleDropDownKeys(int& key, TShiftState shift);

  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  bool ChildKey(int key, TShiftState shift) override;
  void KeyDown(int& key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;

 private:
  void ButtonClick(TObject*);
  void FollowPress(bool released);
  TwwFieldButton& button_;
  bool limit_edit_rect_ = false, dropping_ = false, dragging_ = false;
};
