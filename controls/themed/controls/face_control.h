#pragma once

#include "controls/themed/controls/captions.h"
#include "controls/themed/controls/image_form.h"
#include "controls/themed/controls/themed_control.h"

// A themed control with wide texts that may let its parent show through, or share the background of an image form. It
// paints all of its background itself, in Paint.
class TElFaceControl : public TWithWideTexts<TElXPThemedControl> {
  CLASS_OF(TElFaceControl, TWithWideTexts<TElXPThemedControl>)
 public:
  explicit TElFaceControl(TComponent* owner);

  bool Transparent() const { return transparent_; }
  virtual void SetTransparent(bool value);
  TCustomElImageForm* ImageForm() const { return image_form_.Sender; }
  virtual void SetImageForm(TCustomElImageForm* form);

  void WndProc(TMessage& message) override;

 protected:
  bool PaintImageForm(TCanvas& canvas);  // false: there is none, or it is this control's own
  void PaintBackground(TCanvas&) override {}

  void SetList(TRef<TImageList>& place, TImageList* list);  // a change of the list repaints the control, too

 private:
  TImgFormChangeLink image_form_;
  bool transparent_ = false;
};
