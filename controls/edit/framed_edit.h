#pragma once

#include "controls/edit/combo_button.h"
#include "controls/services/component_places.h"
#include "controls/services/painting_routines.h"

// What the suite's edits share: the frame, and for some a button at the right end, before which the text stops. `Edit`
// is the layer's class below them.
template <class Edit>
class TwwFramedEdit : public Edit {
 public:
  explicit TwwFramedEdit(TComponent* owner) : Edit(owner) {
    this->SetControlStyle(this->ControlStyle() + TControlStyle{csReplicatable});
    TwwFramedEdit::SetEditRect();
  }

  TwwEditFrame& Frame() { return frame_; }
  TwwController* Controller() const { return frame_.Controller(); }
  void SetController(TwwController* controller) { frame_.SetController(controller); }
  bool AutoSize() const { return auto_size_; }  // one line without a border is as high as its font needs
  void SetAutoSize(bool value) {
    auto_size_ = value;
    AdjustSize();
  }

  // Stored only: the desktop chooses the input method, and there is one look.
  const std::string& ImeMode() const { return ime_mode_; }
  void SetImeMode(const std::string& mode) { ime_mode_ = mode; }
  const std::string& ImeName() const { return ime_name_; }
  void SetImeName(const std::string& name) { ime_name_ = name; }
  bool DisableThemes() const { return disable_themes_; }
  void SetDisableThemes(bool value) { disable_themes_ = value; }

 protected:
  // A child of this edit, which ends it.
  void SetButton(TwwFieldButton& button) {
    button_ = &button;
    SetEditRect();
  }
  TRect GetEditClientRect() const {  // without the button
    TRect rect = this->ClientRect();
    if (button_) rect.Right -= button_->Area();
    return rect;
  }

  // Places button and text; after every change of size, font, frame and button.
  virtual void SetEditRect() {
    if (button_) button_->Place();
    TRect rect = frame_.TextRect(this->BorderStyle(), button_ ? button_->Area() : 0, this->MultiLine());
    rect.Right = std::max(rect.Right, rect.Left + 1);  // an edit may be nothing but its button
    Edit::SetEditRect(rect);
  }

  // From entering to leaving.
  void ShowFocused(bool value) {
    frame_.SetFocused(value);
    if (button_) button_->Place();  // the frame is double with the focus
  }

  void AdjustSize() {
    const bool one_line = !this->MultiLine() && !this->ShowVertScrollBar();
    const bool fits_font = auto_size_ && one_line && this->BorderStyle() == bsNone;
    if (fits_font && this->HandleAllocated() && !IsInGrid(*this)) frame_.AdjustHeight();
  }
  void CreateWnd() override {
    Edit::CreateWnd();
    AdjustSize();
    SetEditRect();
  }
  void Resize() override {
    Edit::Resize();
    SetEditRect();
  }
  void FontChanged() override {
    Edit::FontChanged();
    AdjustSize();
    SetEditRect();
  }
  void EnabledChanged() override {
    Edit::EnabledChanged();
    if (button_) button_->SetEnabled(this->Enabled());
  }
  void MouseEnter() override {
    if (frame_.EnterMouse()) Quietly([this] { Edit::MouseEnter(); });
  }
  void MouseLeave() override {
    if (frame_.LeaveMouse()) Quietly([this] { Edit::MouseLeave(); });
  }
  void PaintBackground(TCanvas& canvas) override { frame_.PaintBackground(canvas); }
  void PaintBorder(TCanvas& canvas) override {
    Edit::PaintBorder(canvas);
    if (button_) button_->PaintRim(canvas);
  }

  // From right to left texts begin at the right; what stands at the right by itself stays there.
  TAlignment PaintedAlignment(TAlignment alignment) const {
    return alignment == taLeftJustify && this->UseRightToLeftAlignment() ? taRightJustify : alignment;
  }

  // For a copy that a grid paints: the cell, and another record's text there, in the grid's colours.
  TRect CellRect() const {
    TRect rect = this->ClientRect();
    if (const int height = this->PaintingCopy()->CellHeight) rect.Bottom = rect.Top + height;
    return rect;
  }
  void PaintCellText(TCanvas& canvas, const std::string& text, TAlignment alignment) const {
    const TPoint origin = TwwEditFrame::CellTextOrigin(*this);
    TCellTextOptions options{ctTransparent};
    if (this->WordWrap()) options += {ctWordWrap};
    DrawAlignedText(canvas, CellRect(), origin.X, origin.Y, text, PaintedAlignment(alignment), options);
  }

  TwwEditFrame frame_{this};

 private:
  TwwFieldButton* button_ = nullptr;
  std::string ime_mode_, ime_name_;
  bool auto_size_ = true, disable_themes_ = false;
};
