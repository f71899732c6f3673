#pragma once

#include "platform/graphics/bitmap.h"
#include "platform/ui/control.h"
#include "platform/ui/form.h"

enum TfcImageFormOption { ifUseWindowsDrag, ifNoPaletteDither };
ENUM_NAMES(TfcImageFormOption, ifUseWindowsDrag, ifNoPaletteDither)
using TfcImageFormOptions = TSet<TfcImageFormOption>;

// Turns the form that it stands on into a picture: the form loses its border, shows the picture, has its shape, and is
// dragged wherever no control wants the press. A form inside another one is dragged within it.
class TfcImageForm : public TGraphicControl, private TInputObserver {
  CLASS_OF(TfcImageForm, TGraphicControl)
 public:
  explicit TfcImageForm(TComponent* owner);

  // What is put in here leaves the form's size and shape as they are; SetPicture gives it the picture's size.
  TPicture& GetPicture() { return picture_; }
  void SetPicture(const TPersistent& picture);

  // Cuts the form to the picture, without TransparentColor. Without a picture it has its rectangle back. A description
  // that gives a picture shapes the form by itself.
  void BuildRegion();
  TColor TransparentColor() const { return transparent_; }  // clNone: that of the bottom left pixel
  void SetTransparentColor(TColor color) { transparent_ = color; }

  bool AutoSize() const { return auto_size_; }  // the form keeps the picture's size
  void SetAutoSize(bool value);

  // Kept for descriptions that say them: the whole window always moves, and screens have all colours.
  TfcImageFormOptions Options() const { return options_; }
  void SetOptions(TfcImageFormOptions options) { options_ = options; }

  int DragTolerance() const { return drag_tolerance_; }  // pixels before the form moves
  void SetDragTolerance(int pixels) { drag_tolerance_ = pixels; }
  TControl* CaptionBarControl() const { return caption_bar_; }  // when set, only this one drags the form
  void SetCaptionBarControl(TControl* control);

  TRole Role() const override { return rlPicture; }
  void SetParent(TWinControl* parent) override;
  void SetBounds(int left, int top, int width, int height) override;
  void Loaded() override;
  void Notification(TComponent* component, TOperation operation) override;

 protected:
  void Paint(TCanvas& canvas) override;

 private:
  void PictureChanged(TObject*);
  bool Observe(const TInput& input) override;
  bool StartsDrag(const TInput& input, TCustomForm& form) const;
  void SizeForm(int width, int height);

  TPicture picture_;
  TControl* caption_bar_ = nullptr;
  TColor transparent_ = clNone;
  TPoint grabbed_, form_at_;  // when the drag began: the mouse on the screen, the form in its parent
  int drag_tolerance_ = 5;
  TfcImageFormOptions options_;
  bool auto_size_ = false, held_ = false;
};
