#pragma once

#include "platform/graphics/picture.h"
#include "platform/ui/win_control.h"

enum TBevelCut { bvNone, bvLowered, bvRaised };
ENUM_NAMES(TBevelCut, bvNone, bvLowered, bvRaised)

// A rectangle that holds controls, with a caption in the middle and edges around.
class TCustomPanel : public TCustomControl {
  CLASS_OF(TCustomPanel, TCustomControl)
 public:
  explicit TCustomPanel(TComponent* owner);

  TAlignment Alignment() const { return alignment_; }
  void SetAlignment(TAlignment alignment);
  TBevelCut BevelInner() const { return inner_; }
  void SetBevelInner(TBevelCut bevel);
  TBevelCut BevelOuter() const { return outer_; }
  void SetBevelOuter(TBevelCut bevel);
  int BevelWidth() const { return bevel_width_; }
  void SetBevelWidth(int width);
  int BorderWidth() const { return border_width_; }  // between the bevels
  void SetBorderWidth(int width);
  TColor EdgeColor() const { return edge_; }  // a thin line around; clNone: none
  void SetEdgeColor(TColor color);

 protected:
  TRect Inside() const;  // within the edges
  void Paint(TCanvas& canvas) override;
  void AlignControls(TControl* changed, TRect& rest) override;  // inside the edges

 private:
  void EdgesChanged();
  TAlignment alignment_ = taCenter;
  TBevelCut inner_ = bvNone, outer_ = bvNone;
  int bevel_width_ = 1, border_width_ = 0;
  TColor edge_ = clNone;
};

class TPanel : public TCustomPanel {
  CLASS_OF(TPanel, TCustomPanel)
 public:
  using TCustomPanel::TCustomPanel;
};

// A frame with a caption in its upper line; holds radio buttons that belong together.
class TCustomGroupBox : public TCustomControl {
  CLASS_OF(TCustomGroupBox, TCustomControl)
 public:
  explicit TCustomGroupBox(TComponent* owner);
  TRole Role() const override { return rlGroup; }

 protected:
  void Paint(TCanvas& canvas) override;
  void AlignControls(TControl* changed, TRect& rest) override;  // below the caption
  bool DialogChar(char character) override;                     // goes to the first control inside
  void FontChanged() override;
};

class TGroupBox : public TCustomGroupBox {
  CLASS_OF(TGroupBox, TCustomGroupBox)
 public:
  using TCustomGroupBox::TCustomGroupBox;
};

enum TBevelShape { bsBox, bsTopLine, bsLeftLine };
ENUM_NAMES(TBevelShape, bsBox, bsTopLine, bsLeftLine)

// A sunken line or box between controls.
class TBevel : public TGraphicControl {
  CLASS_OF(TBevel, TGraphicControl)
 public:
  explicit TBevel(TComponent* owner);
  TBevelShape Shape() const { return shape_; }
  void SetShape(TBevelShape shape) { shape_ = shape, Invalidate(); }

 protected:
  void Paint(TCanvas& canvas) override;

 private:
  TBevelShape shape_ = bsBox;
};

// Plain text. Its accelerator goes to FocusControl, and screen readers call that by the text.
class TCustomLabel : public TGraphicControl {
  CLASS_OF(TCustomLabel, TGraphicControl)
 public:
  explicit TCustomLabel(TComponent* owner);

  TAlignment Alignment() const { return alignment_; }
  void SetAlignment(TAlignment alignment) { alignment_ = alignment, Invalidate(); }
  TTextLayout Layout() const { return layout_; }
  void SetLayout(TTextLayout layout) { layout_ = layout, Invalidate(); }
  bool AutoSize() const { return auto_size_; }  // takes the text's size; with WordWrap only its height
  void SetAutoSize(bool value) { auto_size_ = value, AdjustBounds(); }
  bool WordWrap() const { return word_wrap_; }
  void SetWordWrap(bool value) { word_wrap_ = value, AdjustBounds(); }
  bool ShowAccelChar() const { return show_accel_; }  // "&" marks a letter instead of being one
  void SetShowAccelChar(bool value) { show_accel_ = value, AdjustBounds(); }
  bool Transparent() const { return transparent_; }
  void SetTransparent(bool value) { transparent_ = value, Invalidate(); }
  TWinControl* FocusControl() const { return focus_control_; }
  void SetFocusControl(TWinControl* control);

  TRole Role() const override { return rlLabel; }
  void Loaded() override;
  void Notification(TComponent* component, TOperation operation) override;

 protected:
  virtual void AdjustBounds();  // after every change of the text or of how it is laid out
  void Paint(TCanvas& canvas) override;
  void TextChanged() override;
  void FontChanged() override;
  bool DialogChar(char character) override;

 private:
  TWinControl* focus_control_ = nullptr;
  TAlignment alignment_ = taLeftJustify;
  TTextLayout layout_ = tlTop;
  bool auto_size_ = true, word_wrap_ = false, show_accel_ = true, transparent_ = true;
};

class TLabel : public TCustomLabel {
  CLASS_OF(TLabel, TCustomLabel)
 public:
  using TCustomLabel::TCustomLabel;
};

// A picture without a window. It stands in the top left corner, and is cut off at the other edges.
class TImage : public TGraphicControl {
  CLASS_OF(TImage, TGraphicControl)
 public:
  explicit TImage(TComponent* owner);

  TPicture& Picture() { return picture_; }

 protected:
  void Paint(TCanvas& canvas) override;

 private:
  void PictureChanged(TObject*) { Invalidate(); }
  TPicture picture_;
};

// Painted by its owner's handler.
class TPaintBox : public TGraphicControl {
  CLASS_OF(TPaintBox, TGraphicControl)
 public:
  using TGraphicControl::TGraphicControl;
  TEvent<TObject*, TCanvas&> OnPaint;

 protected:
  void Paint(TCanvas& canvas) override { OnPaint(this, canvas); }
};
