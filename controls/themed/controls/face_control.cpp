/*
 * Gives controls with a face their background: see-through, or painted from an image form that may
 * belong to another control. The setters, the image form's OnChange and its change message all
 * lead to a repaint, in which PaintImageForm does the drawing.
 */
#include "controls/themed/controls/face_control.h"

#include "controls/themed/base/messages.h"

PUBLISHED(TElFaceControl) {
  PublishTexts(publisher);
  PROPERTY(Transparent, false);
  PROPERTY(ImageForm, TValue(static_cast<TObject*>(nullptr)));
}

TElFaceControl::TElFaceControl(TComponent* owner) : inherited(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque} - TControlStyle{csAcceptsControls});
  image_form_.OnChange = [this](TObject*) { Invalidate(); };
}

void TElFaceControl::SetTransparent(bool value) {
  if (!Change(transparent_, value)) return;
  SetControlStyle(value ? ControlStyle() - TControlStyle{csOpaque} : ControlStyle() + TControlStyle{csOpaque});
}

void TElFaceControl::SetImageForm(TCustomElImageForm* form) {
  image_form_.Join(form);
  Invalidate();
}

// Returns false when nothing was painted: there is no image form, it has no control, or that
// control is this one.
bool TElFaceControl::PaintImageForm(TCanvas& canvas) {
  TWinControl* behind = ImageForm() ? ImageForm()->GetRealControl() : nullptr;
  if (!behind || behind == this) return false;
  // Passes this control's corner in the other's coordinates, say 30, 20, so that the background
  // runs on unbroken.
  ImageForm()->PaintBkgnd(canvas, ClientRect(), behind->ScreenToClient(ClientToScreen({})));
  return true;
}

void TElFaceControl::WndProc(TMessage& message) {
  if (message.Kind != themed::ImageFormChanged) return inherited::WndProc(message);
  if (ImageForm()) Invalidate();
  TellImageFormChanged(*this);
}

void TElFaceControl::SetList(TRef<TImageList>& place, TImageList* list) {
  // Needs the old list, so it comes before `place` is overwritten.
  WatchInstead(place.Get(), list, this, [this](TObject*) { Invalidate(); });
  place = list;
  Invalidate();
}
