/*
 * Shows a picture on a form and makes the form follow it in size, in outline and under the mouse.
 * A changed picture goes through PictureChanged to SetBounds and, with auto_size_, on to SizeForm.
 * The outline is separate: Loaded builds it once, and later changes need a call of BuildRegion.
 * Observe receives the form's input and keeps a drag going in held_, grabbed_ and form_at_ from
 * one event to the next.
 */
#include "controls/graphic/image_form.h"

#include "platform/core/published.h"

PUBLISHED(TfcImageForm) {
  PROPERTY(Align, alClient);
  PROPERTY(AutoSize, false);
  publisher.ReadOnly<&TfcImageForm::GetPicture>("Picture");
  PROPERTY(CaptionBarControl, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DragTolerance, 5);
  PROPERTY(Options, TfcImageFormOptions{}.Bits());
  PROPERTY(TransparentColor, clNone);
}

TfcImageForm::TfcImageForm(TComponent* owner) : TGraphicControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
  SetBounds(0, 0, 105, 105);
  SetAlign(alClient);
  picture_.OnChange = {this, &TfcImageForm::PictureChanged};
  AddInputObserver(this, orForm);
}

void TfcImageForm::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  // Together with FreeNotification below, this keeps caption_bar_ from pointing to a control that
  // has gone.
  if (operation == opRemove && component == caption_bar_) caption_bar_ = nullptr;
}

void TfcImageForm::SetCaptionBarControl(TControl* control) {
  caption_bar_ = control;
  if (control) control->FreeNotification(this);
}

void TfcImageForm::SetParent(TWinControl* parent) {
  TCustomForm* form = ParentForm(parent);
  // The control is put on the form itself, whichever window was given, and the form then loses its
  // border.
  inherited::SetParent(form);
  if (form) form->SetBorderStyle(bsNone);
}

void TfcImageForm::Loaded() {
  inherited::Loaded();
  BuildRegion();
}

// --- Picture -------------------------------------------------------------------------------------------------------

void TfcImageForm::SizeForm(int width, int height) {
  TCustomForm* form = ParentForm(this);
  // A width or height of zero or less leaves the form as it is.
  if (!form || width <= 0 || height <= 0) return;
  form->SetClientWidth(width);
  form->SetClientHeight(height);
}

void TfcImageForm::SetPicture(const TPersistent& picture) {
  picture_.Assign(picture);
  SizeForm(picture_.Width(), picture_.Height());
}

void TfcImageForm::SetAutoSize(bool value) {
  auto_size_ = value;
  PictureChanged(nullptr);
}

void TfcImageForm::PictureChanged(TObject*) {
  if (auto_size_ && !picture_.Empty()) SetBounds(Left(), Top(), picture_.Width(), picture_.Height());
  Invalidate();
}

void TfcImageForm::SetBounds(int left, int top, int width, int height) {
  inherited::SetBounds(left, top, width, height);
  // The form takes these as its client size, so a border would come on top of them.
  if (auto_size_) SizeForm(width, height);
}

void TfcImageForm::BuildRegion() {
  TCustomForm* form = ParentForm(this);
  if (!form) return;
  TRegion region;
  if (const TBitmap* bitmap = picture_.Bitmap()) region = RegionOf(*bitmap, transparent_);
  // No bitmap, or one without a visible pixel, gives the form its full rectangle back.
  form->SetRegion(region.Empty() ? nullptr : std::make_shared<TRegion>(std::move(region)));
}

void TfcImageForm::Paint(TCanvas& canvas) {
  if (!picture_.Empty()) canvas.Draw(0, 0, *picture_.Graphic());
}

// --- Dragging ------------------------------------------------------------------------------------------------------

bool TfcImageForm::StartsDrag(const TInput& input, TCustomForm& form) const {
  if (input.Kind != ikMouseDown || input.Button != mbLeft || !input.Target) return false;
  const TWinControl* bar_window = caption_bar_ ? caption_bar_->Parent() : nullptr;
  const TWinControl& around = bar_window ? *bar_window : form;
  // Controls without a window get no press of their own, so the one under the mouse is looked up
  // by its place.
  const TControl* at = around.ControlAtPos(around.ScreenToClient(input.Screen), true);
  const bool clickable = at && (at->OnClick || at->OnMouseDown);
  if (!caption_bar_) return input.Target == &form && !clickable;
  if (input.Target == caption_bar_) return true;
  const TPoint on_bar = caption_bar_->ScreenToClient(input.Screen);
  // For a bar without a window, the press comes to the window it stands on and has to lie within
  // the bar.
  return input.Target == bar_window && caption_bar_->ClientRect().Contains(on_bar) && !clickable;
}

// Everything is relative to where the drag began, so a form inside another one needs no other arithmetic.
bool TfcImageForm::Observe(const TInput& input) {
  TCustomForm* form = ParentForm(this);
  if (!form || Is(csDestroying)) return false;
  if (StartsDrag(input, *form)) {
    held_ = true;
    grabbed_ = input.Screen;
    form_at_ = form->BoundsRect().TopLeft();
    form->BringToFront();
    return true;
  }
  if (!held_) return false;
  const bool moves = input.Kind == ikMouseMove && input.Shift.Has(ssLeft);
  if (!moves) {
    // Keys and frames leave the drag going; a release, or a move without the left button, ends it.
    held_ = input.Kind == ikKeyDown || input.Kind == ikKeyUp || input.Kind == ikFrame;
    // While a press is held its release is claimed, whether or not the form has moved.
    return input.Kind == ikMouseUp;
  }
  const TPoint moved = input.Screen - grabbed_;
  // One direction beyond the tolerance is enough, and then the whole distance counts. With a
  // tolerance of 5, going 6 to the right and 2 down moves the form by 6 and 2.
  if (std::abs(moved.X) > drag_tolerance_ || std::abs(moved.Y) > drag_tolerance_)
    form->SetBounds(form_at_.X + moved.X, form_at_.Y + moved.Y, form->Width(), form->Height());
  return true;
}
