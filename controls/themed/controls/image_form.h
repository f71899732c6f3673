#pragma once

#include <optional>

#include "controls/themed/controls/background.h"
#include "controls/themed/controls/change_link.h"
#include "controls/themed/controls/hook.h"
#include "platform/widgets/panels.h"

// Gives a form, or any windowed Control, a background that the suite's controls on it share. It can also shape the
// window after a picture, and let the user move it by its background.
class TCustomElImageForm : public TComponent, public TChangeLinks<TCustomElImageForm> {
  CLASS_OF(TCustomElImageForm, TComponent)
 public:
  explicit TCustomElImageForm(TComponent* owner);

  TWinControl* Control() const { return control_.Get(); }
  void SetControl(TWinControl* control);
  TWinControl* GetRealControl() const;  // Control, else the owner; null when that has no window

  // --- Background ----------------------------------------------------------------------------------------------------
  TElBkGndType BackgroundType() const { return type_; }
  void SetBackgroundType(TElBkGndType type);
  TBitmap& Background() { return background_; }
  TColor GradientStartColor() const { return gradient_start_; }
  void SetGradientStartColor(TColor color) { gradient_start_ = color, Repaint(); }
  TColor GradientEndColor() const { return gradient_end_; }
  void SetGradientEndColor(TColor color) { gradient_end_ = color, Repaint(); }
  int GradientSteps() const { return gradient_steps_; }
  void SetGradientSteps(int steps) { gradient_steps_ = steps, Repaint(); }

  // Fills `rect` with what lies at `rect` + `origin` in the real control's client area.
  void PaintBkgnd(TCanvas& canvas, const TRect& rect, TPoint origin);

  // --- Shape ---------------------------------------------------------------------------------------------------------
  // The window leaves out what has the colour of the bottom left pixel of FormImage. A new TransparentColor or Control
  // shapes it whatever ChangeFormRegion says.
  bool ChangeFormRegion() const { return change_region_; }
  void SetChangeFormRegion(bool value);
  TImage* FormImage() const { return image_.Get(); }
  void SetFormImage(TImage* image);
  TColor TransparentColor() const { return transparent_; }
  void SetTransparentColor(TColor color);

  // --- Moving --------------------------------------------------------------------------------------------------------
  bool MoveForm() const { return move_form_; }  // by the CaptionControl, or without one wherever no control stands
  void SetMoveForm(bool value) { move_form_ = value; }
  TGraphicControl* CaptionControl() const { return caption_.Get(); }
  void SetCaptionControl(TGraphicControl* control) { caption_ = control; }

  void Loaded() override;
  void Notification(TComponent* component, TOperation operation) override;
  void BeforeDestruction() override;

 private:
  void HookControl();
  void BeforeProcess(TObject*, TMessage& message, bool& handled);
  void AfterProcess(TObject*, TMessage& message, bool& handled);
  bool Moves(TWinControl& control, const TMessage& message);
  bool IsHandle(const TWinControl& control, TPoint at) const;
  void Repaint();
  void BackgroundChanged(TObject*);
  const TBitmap& Stretched(const TWinControl& control);

  void PictureChanged(TObject* sender);
  TColor FormImageTransparentColor() const;
  void CreateFormRegion();
  void ClearFormRegion();

  TElHook* hook_;
  TRef<TWinControl> control_, shaped_;
  TRef<TImage> image_;
  TRef<TGraphicControl> caption_;
  TNotifyEvent former_picture_change_;
  TBitmap background_, stretched_;
  std::optional<TPoint> grabbed_;  // while it is moved: from its corner to the mouse
  TElBkGndType type_ = bgtColorFill;
  TColor gradient_start_ = clBlack, gradient_end_ = clBlack, transparent_ = clBlack;
  int gradient_steps_ = 16;
  bool change_region_ = false, move_form_ = false;
};

class TElImageForm : public TCustomElImageForm {
  CLASS_OF(TElImageForm, TCustomElImageForm)
 public:
  using TCustomElImageForm::TCustomElImageForm;
};

using TImgFormChangeLink = TChangeLink<TCustomElImageForm>;

void TellImageFormChanged(TWinControl& parent);  // to its children
