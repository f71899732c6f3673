#pragma once

#include "platform/graphics/picture.h"
#include "platform/ui/control.h"
#include "platform/ui/form.h"

enum TfcImageFormOption { ifUseWindowsDrag, ifNoPaletteDither };
ENUM_NAMES(TfcImageFormOption, ifUseWindowsDrag, ifNoPaletteDither)
using TfcImageFormOptions = TSet<TfcImageFormOption>;

// A picture at its own size, in the control's top left corner.
class TfcCustomImage : public TGraphicControl {
  CLASS_OF(TfcCustomImage, TGraphicControl)
 public:
  explicit TfcCustomImage(TComponent* owner);

  TPicture& GetPicture() { return picture_; }
  TRect DestRect() const { return {0, 0, picture_.Width(), picture_.Height()}; }
  bool AutoSize() const { return auto_size_; }  // takes the picture's size
  void SetAutoSize(bool value);

  // Draws into the picture; an empty one becomes a bitmap of the control's size. Raises EInvalidOperation for a picture
  // that is no bitmap.
  std::unique_ptr<TCanvas> GetCanvas();

  TRole Role() const override { return rlPicture; }

 protected:
  void Paint(TCanvas& canvas) override;
  virtual void PictureChanged(TObject*);

 private:
  TPicture picture_;
  bool auto_size_ = false;
};

// Turns the form that it stands on into a picture: the form loses its border, shows the picture, has its shape, and is
// dragged wherever no control wants the press. A form inside another one is dragged within it.
class TfcCustomImageForm : public TfcCustomImage, private TInputObserver {
  CLASS_OF(TfcCustomImageForm, TfcCustomImage)
 public:
  explicit TfcCustomImageForm(TComponent* owner);

  // Gives the form the picture's size; what is put into GetPicture leaves size and shape as they are.
  void SetPicture(const TPersistent& picture);

  // Cuts the form to the picture, without TransparentColor. Without a picture it has its rectangle back. A description
  // that gives a picture shapes the form by itself.
  void BuildRegion();
  void ReleaseRegion();                // the form is a rectangle again, as it is when this control goes
  void TransformRegion(int x, int y);  // moves the form's shape by so many pixels
  TColor TransparentColor() const { return transparent_; }  // clNone: that of the bottom left pixel
  void SetTransparentColor(TColor color) { transparent_ = color, padded_.Release(); }

  // Kept for descriptions that say them: the whole window always moves, and screens have all colours.
  TfcImageFormOptions Options() const { return options_; }
  void SetOptions(TfcImageFormOptions options) { options_ = options; }

  int DragTolerance() const { return drag_tolerance_; }  // pixels before the form moves
  void SetDragTolerance(int pixels) { drag_tolerance_ = pixels; }
  TControl* CaptionBarControl() const { return caption_bar_.Get(); }  // when set, only this one drags the form
  void SetCaptionBarControl(TControl* control) { caption_bar_ = control; }

  // For a press that the form got in another way than from the mouse: begins a drag as a real one would.
  void HandleMouseMessage(const TMessage& message);

  void SetAlign(TAlign align);  // alClient unless told otherwise
  void SetParent(TWinControl* parent) override;
  void SetBounds(int left, int top, int width, int height) override;  // with AutoSize the form's too
  void Loaded() override;
  void BeforeDestruction() override;

  // "RegionData", the shape as bytes. All numbers have 4 bytes, the lowest first: how many bytes follow (0: take the
  // shape from the picture); 32, 1, the number of rectangles, their bytes; left, top, right and bottom of all of them
  // together, and then of each. A damaged one raises EReadError.
  bool ReadUnpublished(std::string_view name, const TValue& value) override;
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;

 protected:
  void Paint(TCanvas& canvas) override;
  void PictureChanged(TObject* sender) override;

 private:
  TRegion PictureRegion() const;
  void Shape(TRegion region);
  bool Observe(const TInput& input) override;
  bool StartsDrag(const TInput& input, TCustomForm& form) const;
  void SizeForm(int width, int height);

  TRef<TControl> caption_bar_;
  TColor transparent_ = clNone;
  TPoint grabbed_, form_at_;  // when the drag began: the mouse on the screen, the form in its parent
  TRegion stored_;            // between reading it and Loaded
  TBitmap padded_;            // the picture as it is drawn; empty until then
  int drag_tolerance_ = 5;
  TfcImageFormOptions options_;
  bool held_ = false, dragged_ = false, shaped_ = false, fills_form_ = true;
};

class TfcImageForm : public TfcCustomImageForm {
  CLASS_OF(TfcImageForm, TfcCustomImageForm)
 public:
  using TfcCustomImageForm::TfcCustomImageForm;
};
