#include "controls/themed/controls/image_form.h"

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/messages.h"
#include "platform/core/published.h"
#include "platform/ui/scroll.h"

using namespace themed;

PUBLISHED(TCustomElImageForm) {
  PROPERTY(Control);
  PROPERTY(TransparentColor);
}

PUBLISHED(TElImageForm) {
  PROPERTY(CaptionControl);
  PROPERTY(ChangeFormRegion);
  PROPERTY(FormImage);
  PROPERTY(MoveForm, false);
  OBJECT(Background);
  PROPERTY(BackgroundType, bgtColorFill);
  PROPERTY(GradientStartColor);
  PROPERTY(GradientEndColor);
  PROPERTY(GradientSteps, 16);
}

TCustomElImageForm::TCustomElImageForm(TComponent* owner) : TComponent(owner), hook_(new TElHook(this)) {
  background_.OnChange = {this, &Self::BackgroundChanged};
  hook_->OnBeforeProcess = {this, &Self::BeforeProcess};
  hook_->OnAfterProcess = {this, &Self::AfterProcess};
  HookControl();
}

TWinControl* TCustomElImageForm::GetRealControl() const {
  return control_ ? control_.Get() : dynamic_cast<TWinControl*>(Owner());
}

void TCustomElImageForm::HookControl() {
  Repaint();
  hook_->SetControl(GetRealControl());
  hook_->SetActive(true);
  Repaint();
}

void TCustomElImageForm::SetControl(TWinControl* control) {
  if (control == Control()) return;
  control_ = control;
  if (control) control->FreeNotification(this);
  CreateFormRegion();
  HookControl();
}

void TCustomElImageForm::Loaded() {
  inherited::Loaded();
  if (image_) PictureChanged(this);
  HookControl();
}

void TCustomElImageForm::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation != opRemove || Is(csDestroying)) return;
  if (!image_) ClearFormRegion();
  if (hook_->Control() != GetRealControl()) HookControl();
}

void TCustomElImageForm::BeforeDestruction() {
  if (GetRealControl())
    Repaint();
  else
    shaped_ = nullptr;  // it is the owner, which is ending and no control any more
  ClearFormRegion();
  SetFormImage(nullptr);
  UnregisterAll();
  inherited::BeforeDestruction();
}

// --- Background ------------------------------------------------------------------------------------------------------

void TCustomElImageForm::Repaint() {
  if (hook_->Control()) hook_->Control()->Invalidate();
}

void TCustomElImageForm::SetBackgroundType(TElBkGndType type) {
  if (std::exchange(type_, type) != type) BackgroundChanged(this);
}

void TCustomElImageForm::BackgroundChanged(TObject*) {
  stretched_.Release();
  Repaint();
  NotifyLinks();
}

const TBitmap& TCustomElImageForm::Stretched(const TWinControl& control) {
  if (stretched_.Width() != control.Width() || stretched_.Height() != control.Height())
    stretched_ = background_.Stretched(std::max(control.Width(), 1), std::max(control.Height(), 1));
  return stretched_;
}

void TCustomElImageForm::PaintBkgnd(TCanvas& canvas, const TRect& rect, TPoint origin) {
  TWinControl* control = GetRealControl();
  if (!control) return;
  TBackgroundArea query(control->ClientRect());
  if (auto* scrolling = dynamic_cast<TScrollingWinControl*>(control)) {
    const TScrollRange &across = scrolling->HorzScrollBar(), &down = scrolling->VertScrollBar();
    if (across.Max >= across.Page) query.Area.Right = across.Max + 1, origin.X += across.Position;
    if (down.Max >= down.Page) query.Area.Bottom = down.Max + 1, origin.Y += down.Position;
  }
  control->Perform(query);

  if (type_ == bgtHorzGradient || type_ == bgtVertGradient)
    return GradientFillClipped(canvas, rect, query.Area, origin, gradient_start_, gradient_end_,
                               std::max(gradient_steps_, 1), type_ == bgtVertGradient);
  if (type_ == bgtColorFill || background_.Empty()) return canvas.FillRect(rect, control->Color());
  if (type_ == bgtStretchBitmap)
    return DrawBkgndPart(canvas, rect, query.Area, bgtTileBitmap, Stretched(*control), control->Color(), origin);
  const TColor around = type_ == bgtTopLeftBitmap ? background_.Pixel(background_.Width() - 1, background_.Height() - 1)
                                                  : control->Color();
  DrawBkgndPart(canvas, rect, query.Area, type_, background_, around, origin);
}

// --- The control's messages ------------------------------------------------------------------------------------------

void TCustomElImageForm::BeforeProcess(TObject*, TMessage& message, bool& handled) {
  TWinControl* control = GetRealControl();
  if (!control) return;
  if (message.Kind != TMessage::PaintBackground) return void(handled = Moves(*control, message));
  TMessage own(PaintsOwnBackground);
  control->Perform(own);
  handled = !own.Handled && (control_ || type_ != bgtColorFill);
  if (handled) PaintBkgnd(*message.Canvas, control->ClientRect(), {});
}

void TCustomElImageForm::AfterProcess(TObject*, TMessage& message, bool&) {
  TWinControl* control = GetRealControl();
  if (!control || message.Kind != TMessage::Resize) return;
  control->Invalidate();
  TellImageFormChanged(*control);
}

bool TCustomElImageForm::IsHandle(const TWinControl& control, TPoint at) const {
  if (caption_) return caption_->ClientRect().Contains(caption_->ScreenToClient(control.ClientToScreen(at)));
  return control.ClientRect().Contains(at) && !control.ControlAtPos(at, true, true);
}

bool TCustomElImageForm::Moves(TWinControl& control, const TMessage& message) {
  if (Capture() != &control) grabbed_.reset();
  const bool left = message.Button == mbLeft;
  if (message.Kind == TMessage::MouseDown && left && move_form_ && IsHandle(control, {message.X, message.Y})) {
    grabbed_ = CursorPos() - control.BoundsRect().TopLeft();
    return SetCapture(&control), true;
  }
  if (!grabbed_) return false;
  if (message.Kind == TMessage::MouseUp && left) return SetCapture(nullptr), true;
  if (message.Kind != TMessage::MouseMove) return false;
  const TPoint corner = CursorPos() - *grabbed_;
  return control.SetBounds(corner.X, corner.Y, control.Width(), control.Height()), true;
}

// --- Shape -----------------------------------------------------------------------------------------------------------

void TCustomElImageForm::SetChangeFormRegion(bool value) {
  if (std::exchange(change_region_, value) != value) value ? CreateFormRegion() : ClearFormRegion();
}

void TCustomElImageForm::SetFormImage(TImage* image) {
  if (image == FormImage()) return;
  if (image_) image_->Picture().OnChange = former_picture_change_;
  image_ = image;
  if (image) {
    image->FreeNotification(this);
    former_picture_change_ = std::exchange(image->Picture().OnChange, {this, &Self::PictureChanged});
  }
  if (change_region_) CreateFormRegion();
}

void TCustomElImageForm::SetTransparentColor(TColor color) {
  if (std::exchange(transparent_, color) == color || Is(csLoading)) return;
  CreateFormRegion();
  NotifyLinks();
}

void TCustomElImageForm::PictureChanged(TObject* sender) {
  former_picture_change_(sender);
  if (Is(csLoading)) return;
  ClearFormRegion();
  transparent_ = FormImageTransparentColor();
  if (change_region_) CreateFormRegion();
  NotifyLinks();
}

TColor TCustomElImageForm::FormImageTransparentColor() const {
  const TBitmap* picture = image_ ? image_->Picture().Bitmap() : nullptr;
  return picture ? picture->Pixel(0, picture->Height() - 1) : clNone;
}

void TCustomElImageForm::CreateFormRegion() {
  ClearFormRegion();
  const TColor transparent = FormImageTransparentColor();
  if (transparent == clNone || !GetRealControl()) return;
  shaped_ = GetRealControl();
  shaped_->SetRegion(std::make_shared<TRegion>(CreateRegionFromBitmap(*image_->Picture().Bitmap(), transparent, 0)));
}

void TCustomElImageForm::ClearFormRegion() {
  if (shaped_) shaped_->SetRegion(nullptr);
  shaped_ = nullptr;
}

void TellImageFormChanged(TWinControl& parent) {
  TMessage message(ImageFormChanged);
  for (const TRef<TControl>& child : std::vector<TRef<TControl>>(parent.Controls().begin(), parent.Controls().end()))
    if (child) child->Perform(message);
}
