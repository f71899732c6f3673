#pragma once

#include <string>
#include <string_view>

#include "platform/graphics/style.h"
#include "platform/ui/win_control.h"

class TField;
class TwwController;

enum TwwEditFrameEnabledType { efLeftBorder, efTopBorder, efRightBorder, efBottomBorder };
ENUM_NAMES(TwwEditFrameEnabledType, efLeftBorder, efTopBorder, efRightBorder, efBottomBorder)
using TwwEditFrameEnabledSet = TSet<TwwEditFrameEnabledType>;

// efsFrameBox is the look of Paddora's fields: a thin line, dark under the mouse, green and double with the focus.
enum TwwEditFocusStyle { efsFrameBox, efsFrameSunken, efsFrameRaised, efsFrameEtched, efsFrameBump, efsFrameSingle };
ENUM_NAMES(TwwEditFocusStyle, efsFrameBox, efsFrameSunken, efsFrameRaised, efsFrameEtched, efsFrameBump, efsFrameSingle)

// The frame of a field (edit, combo, picker, check box), painted inside the control in place of the border around it.
// Its control owns it, tells it about focus and mouse, and paints with it: PaintBackground, the text within TextRect,
// and PaintEdge. Edits inherit nearly all of that from framed_edit.h, check boxes and radio buttons from
// framed_button.h.
class TwwEditFrame : public TPersistent {
  CLASS_OF(TwwEditFrame, TPersistent)
 public:
  explicit TwwEditFrame(TComponent* control);  // null, or no windowed control: settings only

  // --- Settings ---------------------------------------------------------------------------------------------
  bool Enabled() const { return enabled_; }
  void SetEnabled(bool value);                       // takes the border of an edit away
  bool Transparent() const { return transparent_; }  // without the focus the parent shows through
  void SetTransparent(bool value);
  int AutoSizeHeightAdjust() const { return height_adjust_; }  // more pixels for AdjustHeight
  void SetAutoSizeHeightAdjust(int pixels) { height_adjust_ = pixels; }
  TwwEditFrameEnabledSet FocusBorders() const { return focus_borders_; }
  void SetFocusBorders(TwwEditFrameEnabledSet borders);
  TwwEditFrameEnabledSet NonFocusBorders() const { return non_focus_borders_; }
  void SetNonFocusBorders(TwwEditFrameEnabledSet borders);
  TwwEditFocusStyle FocusStyle() const { return focus_style_; }
  void SetFocusStyle(TwwEditFocusStyle style);
  TwwEditFocusStyle NonFocusStyle() const { return non_focus_style_; }
  void SetNonFocusStyle(TwwEditFocusStyle style);
  int NonFocusTextOffsetX() const { return offset_x_; }  // the text stands so much further right,
  void SetNonFocusTextOffsetX(int pixels);
  int NonFocusTextOffsetY() const { return offset_y_; }  // and down; with the focus too, so that it never moves
  void SetNonFocusTextOffsetY(int pixels);
  bool MouseEnterSameAsFocus() const { return mouse_enter_same_as_focus_; }  // the focus's borders under the mouse
  void SetMouseEnterSameAsFocus(bool value) { mouse_enter_same_as_focus_ = value; }

  // The colours without the focus; clNone: the control's own.
  TColor NonFocusColor() const { return color_; }
  void SetNonFocusColor(TColor color);
  TColor NonFocusFontColor() const { return font_color_; }
  void SetNonFocusFontColor(TColor color);
  TColor NonFocusTransparentFontColor() const { return transparent_font_color_; }
  void SetNonFocusTransparentFontColor(TColor color);

  // Copies Enabled and Transparent, and all the rest only when the frame is enabled then, or `always`.
  void CopyFrom(const TwwEditFrame& source, bool always);
  void Assign(const TObject& source) override;

  // Many controls may share one controller: frame and button take over the settings that it has for them.
  TwwController* Controller() const;  // null: none, or it has ended
  void SetController(TwwController* controller);

  // --- What follows from them -------------------------------------------------------------------------------
  static bool IsFlatStyle(TwwEditFocusStyle style) { return style == efsFrameBox || style == efsFrameSingle; }
  bool IsFrameEffective() const;  // enabled, and not in a grid, which draws its own cells
  bool IsTransparentFrameActive() const { return transparent_ && IsFrameEffective(); }

  // From the control's corner to its text.
  void GetTextOffsets(int& x, int& y, bool focused) const;
  void AdjustEditRect(TRect& client) const;

  // Where the text of an edit stands in its client area, with and without the focus. `button`: the pixels that a
  // button takes at the right. Texts of one line without a frame stand in the middle of the height.
  TRect TextRect(TBorderStyle border, int button = 0, bool several_lines = false) const;

  // Where a text that is painted into a grid's cell begins: at the same place as the grid's own.
  static TPoint CellTextOrigin(const TControl& control);

  void AdjustHeight();  // of the control: one line of its font, with as much room below it as above

  // --- State and painting -----------------------------------------------------------------------------------
  bool Focused() const { return focused_; }  // from entering to leaving, also while another program is in front
  void SetFocused(bool value);

  // EnterMouse and LeaveMouse answer whether the mouse really came or went: a button inside the field belongs to it.
  bool EnterMouse();
  bool LeaveMouse();
  void MouseGone() { mouse_gone_ = true; }  // the button says so before the field is told that the mouse left
  TLooks Looks() const;                     // lkFocused, lkHot, lkDisabled

  void PaintBackground(TCanvas& canvas) const;  // nothing where the parent shows through
  TColor TextColor() const;
  void PaintEdge(TCanvas& canvas) const;  // last, over everything; nothing in a grid

  // The "Frame" that a control publishes, or its "EditFrame"; null: it has none.
  static TwwEditFrame* GetFrame(const TObject& control);

 private:
  void Changed();
  template <class T>
  void Set(T& member, const T& value) {
    member = value;
    Changed();
  }

  TWinControl* control_;
  TRef<TwwController> controller_;
  TColor color_ = clNone, font_color_ = clNone, transparent_font_color_ = clNone;
  int offset_x_ = 0, offset_y_ = 0, height_adjust_ = 0;
  TwwEditFrameEnabledSet focus_borders_{efLeftBorder, efTopBorder, efRightBorder, efBottomBorder},
      non_focus_borders_{efBottomBorder};
  TwwEditFocusStyle focus_style_ = efsFrameBox, non_focus_style_ = efsFrameBox;
  bool enabled_ = false, transparent_ = false, mouse_enter_same_as_focus_ = false;
  bool focused_ = false, hot_ = false, mouse_gone_ = false;
};

// How the button in a field looks. Passes its settings on by name, since buttons are of many classes.
class TwwButtonEffects : public TPersistent {
  CLASS_OF(TwwButtonEffects, TPersistent)
 public:
  explicit TwwButtonEffects(TComponent* control, TControl* button = nullptr) : control_(control), button_(button) {}

  bool Flat() const { return flat_; }  // no face until the mouse or the focus is there
  void SetFlat(bool value);
  bool Transparent() const { return transparent_; }  // never a face
  void SetTransparent(bool value);
  void Assign(const TObject& source) override;

  static TwwButtonEffects* GetButtonEffects(const TObject& control);  // null: it publishes none

 protected:
  virtual void Refresh() {}  // after a change
  TComponent* Control() const { return control_; }

 private:
  void PassOn();
  TComponent* control_;
  TControl* button_;
  bool flat_ = false, transparent_ = false;
};

// For a control over the current cell of a grid that has the focus: fills `rect` in the cell's colours, leaves these in
// the canvas, and answers true. Does nothing anywhere else. `as_record`: in the grid's ActiveRecordColor, if it has
// one.
bool PaintCurrentCell(TWinControl& control, TField* field, TCanvas& canvas, const TRect& rect, bool as_record = false);
