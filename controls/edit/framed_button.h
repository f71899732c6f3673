#pragma once

#include "controls/edit/edit_frame.h"
#include "platform/graphics/image_list.h"
#include "platform/widgets/buttons.h"

// How many pixels the box and the text of a check box or radio button stand off their usual places.
class TwwWinButtonIndents : public TPersistent {
  CLASS_OF(TwwWinButtonIndents, TPersistent)
 public:
  explicit TwwWinButtonIndents(TComponent* owner) : owner_(dynamic_cast<TWinControl*>(owner)) {}

  int ButtonX() const { return button_x_; }
  void SetButtonX(int pixels) { Set(button_x_, pixels); }
  int ButtonY() const { return button_y_; }
  void SetButtonY(int pixels) { Set(button_y_, pixels); }
  int TextX() const { return text_x_; }
  void SetTextX(int pixels) { Set(text_x_, pixels); }
  int TextY() const { return text_y_; }
  void SetTextY(int pixels) { Set(text_y_, pixels); }
  void Assign(const TObject& source) override;

 protected:
  virtual void UpdateControl(TWinControl& owner) { owner.Invalidate(); }

 private:
  void Set(int& member, int pixels);
  TWinControl* owner_;
  int button_x_ = 0, button_y_ = 0, text_x_ = 0, text_y_ = 0;
};

// What the suite's check boxes and radio buttons share. `Button` is the layer's class of the one or the other.
template <class Button>
class TwwFramedButton : public Button {
 public:
  explicit TwwFramedButton(TComponent* owner) : Button(owner) {
    this->SetControlStyle(this->ControlStyle() + TControlStyle{csReplicatable});
  }

  TwwEditFrame& Frame() { return frame_; }
  TwwWinButtonIndents& Indents() { return indents_; }
  bool AlwaysTransparent() const { return always_transparent_; }  // a transparent frame with the focus, too
  void SetAlwaysTransparent(bool value) { this->SetLook(always_transparent_, value); }
  bool ShowFocusRect() const { return show_focus_rect_; }
  void SetShowFocusRect(bool value) { this->SetLook(show_focus_rect_, value); }
  TImageList* Images() const { return images_; }  // one for each state, unchecked first, in place of the usual look
  void SetImages(TImageList* images) { SetImageList(images_, images); }

  void Notification(TComponent* component, TOperation operation) override {
    Button::Notification(component, operation);
    if (operation == opRemove && component == images_) SetImages(nullptr);
  }

 protected:
  // For the setters of what shows.
  template <class T>
  void SetLook(T& member, const T& value) {
    member = value;
    this->Invalidate();
  }
  void SetImageList(TImageList*& member, TImageList* images) {
    member = images;
    if (images) images->FreeNotification(this);
    this->Invalidate();
  }

  void PaintBackground(TCanvas& canvas) override {
    if (frame_.IsTransparentFrameActive() && (always_transparent_ || !frame_.Focused())) return;
    const bool own = frame_.Enabled() && !frame_.Focused() && frame_.NonFocusColor() != clNone;
    canvas.FillRect(this->ClientRect(), own ? frame_.NonFocusColor() : this->Color());
  }
  void MouseEnter() override {
    frame_.EnterMouse();
    Quietly([this] { Button::MouseEnter(); });
  }
  void MouseLeave() override {
    frame_.LeaveMouse();
    Quietly([this] { Button::MouseLeave(); });
  }
  void FocusGained() override {
    Button::FocusGained();
    frame_.SetFocused(true);
  }
  void FocusLost() override {
    Button::FocusLost();
    frame_.SetFocused(false);
  }

  // Where what has its place in a left-to-right layout stands in this one.
  TRect Sided(const TRect& rect) const {
    if (!this->UseRightToLeftAlignment()) return rect;
    return {this->ClientWidth() - rect.Right, rect.Top, this->ClientWidth() - rect.Left, rect.Bottom};
  }

  // What stands beside a line of the frame keeps off it.
  int Indent(int pixels, int beside_line) const {
    return frame_.Enabled() && frame_.FocusBorders().Has(efLeftBorder) ? std::max(pixels, beside_line) : pixels;
  }
  int ButtonTop(int height) const { return this->ClientHeight() / 2 - height / 2 + indents_.ButtonY(); }
  TSize ButtonSize(const TImageList* images) const {
    return images && images->Count() > 0 ? TSize{images->Width(), images->Height()} : TSize{13, 13};
  }

  TwwEditFrame frame_{this};
  TwwWinButtonIndents indents_{this};
  TImageList* images_ = nullptr;
  bool always_transparent_ = false, show_focus_rect_ = true;
};
