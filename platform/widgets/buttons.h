#pragma once

#include "platform/graphics/bitmap.h"
#include "platform/graphics/style.h"
#include "platform/ui/win_control.h"

// A button with a caption. Enter clicks the default one, Escape the one with Cancel. While a button has the focus,
// Enter clicks that one instead of the default.
class TButton : public TWinControl {
  CLASS_OF(TButton, TWinControl)
 public:
  explicit TButton(TComponent* owner);

  bool Default() const { return default_; }
  void SetDefault(bool value);
  bool Cancel() const { return cancel_; }
  void SetCancel(bool value) { cancel_ = value; }
  int ModalResult() const { return modal_result_; }  // given to the form before OnClick
  void SetModalResult(int result) { modal_result_ = result; }

  void Click() override;
  TRole Role() const override { return rlButton; }

 protected:
  TLooks Looks() const;
  virtual void DrawFace(TCanvas& canvas, const TRect& rect);  // what stands on the button: its caption

  void PaintBackground(TCanvas&) override {}  // the style paints all of it
  void Paint(TCanvas& canvas) override;
  bool DialogKey(int key, TShiftState shift) override;
  bool DialogChar(char character) override;
  void FocusChanged(TWinControl* focused) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseEnter() override;
  void MouseLeave() override;
  void KeyAction(int key, TShiftState shift) override;
  void KeyUp(int& key, TShiftState shift) override;
  void FocusGained() override { Invalidate(); }
  void FocusLost() override;

 private:
  void SetPressed(bool value);
  int modal_result_ = 0;
  bool default_ = false, cancel_ = false, active_ = false, hot_ = false, pressed_ = false, held_ = false;
};

enum TButtonLayout { blGlyphLeft, blGlyphRight, blGlyphTop, blGlyphBottom };
ENUM_NAMES(TButtonLayout, blGlyphLeft, blGlyphRight, blGlyphTop, blGlyphBottom)
enum TButtonState { bsUp, bsDisabled, bsDown, bsExclusive };

// A glyph and a caption, side by side or one above the other: what stands on speed buttons and picture buttons, and on
// the suites' own ones.
class TButtonFace {
 public:
  // Pictures beside each other: up, disabled, clicked, down. The bottom left pixel's colour is left out.
  TBitmap Glyph;
  int NumGlyphs = 1;
  int Pair = -1;  // from 0: the glyph is a strip of square cells for many buttons, each up and disabled
  TButtonLayout Layout = blGlyphLeft;
  int Spacing = 4;  // between glyph and caption; -1: as much as around them
  int Margin = -1;  // from the edge; -1: in the middle

  // A strip whose width is a multiple of its height says how many pictures it has, if at most 4; else it is left.
  void CountGlyphs();

  // In the canvas's font. Without a picture of its own the disabled state shows the first one greyed.
  void Draw(TCanvas& canvas, const TRect& rect, const std::string& caption, TButtonState state) const;
};

// A push button with a picture.
class TBitBtn : public TButton {
  CLASS_OF(TBitBtn, TButton)
 public:
  using TButton::TButton;
  TButtonFace Face;  // to be set before the button shows

 protected:
  void DrawFace(TCanvas& canvas, const TRect& rect) override;
};

// A button without a window, for bars. Buttons of one parent with the same GroupIndex above 0 release each other: one
// stays down until another is pressed, or with AllowAllUp until it is pressed again.
class TSpeedButton : public TGraphicControl {
  CLASS_OF(TSpeedButton, TGraphicControl)
 public:
  explicit TSpeedButton(TComponent* owner);

  TBitmap& Glyph() { return face_.Glyph; }
  int NumGlyphs() const { return face_.NumGlyphs; }
  void SetNumGlyphs(int count);                 // 1 to 4
  int GlyphPair() const { return face_.Pair; }  // Glyph=formatbar GlyphPair=2
  void SetGlyphPair(int pair) { face_.Pair = pair, Invalidate(); }
  TButtonLayout Layout() const { return face_.Layout; }
  void SetLayout(TButtonLayout layout) { face_.Layout = layout, Invalidate(); }
  int Spacing() const { return face_.Spacing; }
  void SetSpacing(int spacing) { face_.Spacing = spacing, Invalidate(); }
  int Margin() const { return face_.Margin; }
  void SetMargin(int margin);  // below -1 it is ignored
  int GroupIndex() const { return group_; }
  void SetGroupIndex(int group);
  bool Down() const { return down_; }
  void SetDown(bool value);               // only in a group; the last one down stays so without AllowAllUp
  bool Checked() const { return down_; }  // an action's Checked: only where the button alone can come up again
  void SetChecked(bool value);
  bool AllowAllUp() const { return allow_all_up_; }
  void SetAllowAllUp(bool value);  // for the whole group
  bool Flat() const { return flat_; }
  void SetFlat(bool value) { flat_ = value, Invalidate(); }
  bool Transparent() const { return transparent_; }
  void SetTransparent(bool value);

  TRole Role() const override { return rlButton; }

 protected:
  TButtonState State() const;
  bool MouseInControl() const { return hot_; }
  const TButtonFace& Face() const { return face_; }

  void Paint(TCanvas& canvas) override;
  bool DialogChar(char character) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseEnter() override;
  void MouseLeave() override;
  void DblClick() override;  // only while it is down
  void EnabledChanged() override;

 private:
  void GlyphChanged(TObject*);
  template <class F>
  void ForGroup(F&& call);
  TButtonFace face_;
  int group_ = 0;
  bool down_ = false, allow_all_up_ = false, flat_ = false, transparent_ = true, hot_ = false, dragging_ = false,
       inside_ = false;
};

// --- Check boxes and radio buttons ---------------------------------------------------------------------------

enum TCheckBoxState { cbUnchecked, cbChecked, cbGrayed };
ENUM_NAMES(TCheckBoxState, cbUnchecked, cbChecked, cbGrayed)

// State, mouse and keys of check boxes; descendants may paint them as they like. A click, the blank or the caption's
// letter toggles it. OnClick comes with every change of the state, whoever makes it; a radio button reports only that
// it is chosen.
class TCustomCheckBox : public TWinControl {
  CLASS_OF(TCustomCheckBox, TWinControl)
 public:
  explicit TCustomCheckBox(TComponent* owner);

  bool Checked() const { return state_ == cbChecked; }
  virtual void SetChecked(bool value) { SetState(value ? cbChecked : cbUnchecked); }
  TCheckBoxState State() const { return state_; }
  virtual void SetState(TCheckBoxState state);
  bool AllowGrayed() const { return allow_grayed_; }  // the user gets to the third state as well
  void SetAllowGrayed(bool value) { allow_grayed_ = value; }
  TLeftRight Alignment() const { return alignment_; }  // taRightJustify: the text stands right of the box
  void SetAlignment(TLeftRight alignment) { alignment_ = alignment, Invalidate(); }

  TRole Role() const override { return rlCheckBox; }
  TCheckMark CheckMark() const override { return state_ == cbGrayed ? cmMixed : Checked() ? cmOn : cmOff; }

 protected:
  virtual void Toggle();        // what the user does with it
  bool ClicksDisabled = false;  // changes of the state report nothing
  TLooks Looks() const;
  virtual void DrawBox(TCanvas& canvas, int x, int y, TLooks looks);

  void Paint(TCanvas& canvas) override;
  bool DialogChar(char character) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  virtual bool InToggleArea(int x, int y) const { return ClientRect().Contains({x, y}); }  // a release there toggles
  void MouseEnter() override;
  void MouseLeave() override;
  void KeyAction(int key, TShiftState shift) override;  // the blank held
  void KeyUp(int& key, TShiftState shift) override;     // and released: toggles
  void FocusGained() override { Invalidate(); }
  void FocusLost() override;

 private:
  TCheckBoxState state_ = cbUnchecked;
  TLeftRight alignment_ = taRightJustify;
  bool allow_grayed_ = false, hot_ = false, held_ = false, mouse_down_ = false;
};

class TCheckBox : public TCustomCheckBox {
  CLASS_OF(TCheckBox, TCustomCheckBox)
 public:
  using TCustomCheckBox::TCustomCheckBox;
};

// One of the radio buttons in a parent is chosen. The arrow keys go to its brothers and choose them; Tab reaches only
// the chosen one.
class TRadioButton : public TCustomCheckBox {
  CLASS_OF(TRadioButton, TCustomCheckBox)
 public:
  explicit TRadioButton(TComponent* owner);
  void SetState(TCheckBoxState state) override;  // releases its brothers; they report nothing
  TRole Role() const override { return rlRadioButton; }

 protected:
  void Toggle() override { SetChecked(true); }
  void DrawBox(TCanvas& canvas, int x, int y, TLooks looks) override;
  bool ChildKey(int key, TShiftState shift) override;  // keeps the arrows
  void KeyAction(int key, TShiftState shift) override;
};
