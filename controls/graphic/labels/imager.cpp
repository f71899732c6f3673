#include "controls/graphic/labels/imager.h"

#include "controls/graphic/base/common.h"
#include "controls/graphic/base/drawing.h"
#include "platform/core/published.h"
#include "platform/ui/clipboard.h"

// Stands beside a picture view, without a size, and has the focus for it.
class TfcImagerWinControl : public TWinControl {
  CLASS_OF(TfcImagerWinControl, TWinControl)
 public:
  explicit TfcImagerWinControl(TfcCustomImager& imager) : TWinControl(&imager), imager_(imager) {
    SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
    SetBounds(0, 0, 0, 0);
  }
  TRole Role() const override { return rlPicture; }

 protected:
  void Enter() override { imager_.DoEnter(); }
  void Exit() override { imager_.DoExit(); }
  void KeyDown(int& key, TShiftState shift) override {
    const TBusy busy(&imager_);
    inherited::KeyDown(key, shift);
    if (key) imager_.DoKeyDown(key, shift);
  }
  void KeyPress(char& key) override {
    const TBusy busy(&imager_);
    inherited::KeyPress(key);
    if (key) imager_.DoKeyPress(key);
  }
  void KeyUp(int& key, TShiftState shift) override {
    inherited::KeyUp(key, shift);
    if (key) imager_.DoKeyUp(key, shift);
  }

 private:
  TfcCustomImager& imager_;
};

template <class Base>
void TfcPictureView<Base>::PublishView(TPublisher& publisher) {
  using Self = TfcPictureView;
  PROPERTY(AutoSize);
  OBJECT(BitmapOptions);
  PROPERTY(DrawStyle);
  OBJECT(Picture);
  PROPERTY(PreProcess);
  PROPERTY(RespectPalette, true);
  PROPERTY(SmoothStretching);
  PROPERTY(Transparent);
  PROPERTY(TransparentColor);
}

PUBLISHED(TfcCustomImager) {
  PublishView(publisher);
  PROPERTY(Focusable, false);
  PROPERTY(TabOrder);
  PROPERTY(TabStop, false);
  EVENT(OnEnter);
  EVENT(OnExit);
  EVENT(OnKeyDown);
  EVENT(OnKeyPress);
  EVENT(OnKeyUp);
}

PUBLISHED(TfcImager) {}
PUBLISHED(TfcImagerWinControl) {}
PUBLISHED(TfcDBCustomImager) {
  PublishView(publisher);
  PROPERTY(ParentColor, false);
}

// --- Settings -----------------------------------------------------------------------------------------------

template <class Base>
TfcPictureView<Base>::TfcPictureView(TComponent* owner) : Base(owner) {
  work_.RespectPalette = work_.UseHalftonePalette = true;
  Base::SetBounds(0, 0, 100, 100);
  picture_.OnChange = [this](TObject*) { PictureChanged(); };
  options_.OnChange = [this](TObject*) { BitmapChanged(); };
}

template <class Base>
void TfcPictureView<Base>::Loaded() {
  Base::Loaded();
  UpdateBitmapSize();
}

template <class Base>
void TfcPictureView<Base>::SetDrawStyle(TfcImagerDrawStyle style) {
  if (std::exchange(style_, style) == style) return;
  options_.Tile = style == dsTile;
  UpdateBitmapSize();
}

template <class Base>
void TfcPictureView<Base>::SetAutoSize(bool value) {
  if (std::exchange(auto_size_, value) != value) UpdateAutoSize();
}

template <class Base>
void TfcPictureView<Base>::SetPreProcess(bool value) {
  if (std::exchange(pre_process_, value) != value) UpdateBitmapSize();
}

// --- Sizes --------------------------------------------------------------------------------------------------

template <class Base>
void TfcPictureView<Base>::SetBounds(int left, int top, int width, int height) {
  const TSize before{this->Width(), this->Height()};
  Base::SetBounds(left, top, width, height);
  if (before == TSize{this->Width(), this->Height()}) return;
  if (FillsView()) ApplyEffects();
  if (TSize{width, height} != TSize{picture_.Width(), picture_.Height()})
    UpdateAutoSize();  // constraints have the last word
}

template <class Base>
void TfcPictureView<Base>::UpdateAutoSize() {
  if (auto_size_ && !IsPictureEmpty() && !this->Is(csLoading) && this->Align() == alNone)
    SetBounds(this->Left(), this->Top(), picture_.Width(), picture_.Height());
}

template <class Base>
void TfcPictureView<Base>::UpdateBitmapSize() {
  ApplyEffects();
  UpdateAutoSize();
}

template <class Base>
TSize TfcPictureView<Base>::WorkSize() const {
  if (FillsView()) return {this->Width(), this->Height()};
  const int side = std::max(picture_.Width(), picture_.Height());
  return options_.Rotation().Angle() ? TSize{side, side} : TSize{picture_.Width(), picture_.Height()};
}

template <class Base>
TRect TfcPictureView<Base>::DrawRect() const {
  const TRect view = this->ClientRect();
  const auto [width, height] = WorkSize();
  switch (style_) {
    case dsCenter: return TRect::Of(view.Right / 2 - width / 2, view.Bottom / 2 - height / 2, width, height);
    case dsStretch:
    case dsTile: return view;
    case dsProportional: return fcProportionalRect(view, width, height);
    case dsProportionalCenter: return fcProportionalCenterRect(view, width, height);
    default: return {0, 0, width, height};
  }
}

// --- Effects and painting -----------------------------------------------------------------------------------

template <class Base>
void TfcPictureView<Base>::BitmapChanged() {
  work_.Clear();
  shown_ = TBitmap();
  if (this->Is(csLoading)) return;
  if (!ShowsPictureItself()) WorkBitmap();
  this->Invalidate();
  for (TfcBitmapNotifier* link : std::vector(links_))
    if (std::find(links_.begin(), links_.end(), link) != links_.end()) link->Change(WorkBitmap());
}

template <class Base>
TfcBitmap& TfcPictureView<Base>::WorkBitmap() {
  if (!work_.Empty() || IsPictureEmpty()) return work_;
  work_.Transparent = false;
  options_.Render(*picture_.Graphic(), WorkSize(), work_);
  work_.Transparent |= transparent_;
  return work_;
}

template <class Base>
bool TfcPictureView<Base>::ShowsPictureItself() {
  return picture_.Bitmap() && !FillsView() && !options_.HasEffects();
}

// Answers what is drawn into a rectangle of that size. Smooth scaling is left to the bitmap, which knows the screen's
// pixels and keeps what it has made.
template <class Base>
const TBitmap& TfcPictureView<Base>::Shown(TSize size) {
  const bool coarse = !SmoothStretching() && size != WorkSize();
  if (!shown_.Empty() && TSize{shown_.Width(), shown_.Height()} == (coarse ? size : WorkSize())) return shown_;
  const bool itself = ShowsPictureItself() && !coarse;
  shown_ = itself   ? *picture_.Bitmap()
           : coarse ? WorkBitmap().Stretched(size.Width, size.Height, false)
                    : WorkBitmap().Bitmap();
  if (itself ? transparent_ : work_.Transparent)
    shown_.SetTransparentColor(TransparentColor() == clNone ? shown_.Pixel(0, 0) : TransparentColor());
  return shown_;
}

template <class Base>
void TfcPictureView<Base>::Paint(TCanvas& canvas) {
  if (IsPictureEmpty() && this->Is(csDesigning)) {
    canvas.Pen = {clBlack, 1, psDash};
    canvas.Brush = {clWhite};
    canvas.Rectangle(this->ClientRect());
  }
  const TRect rect = DrawRect();
  if (IsPictureEmpty() || rect.Empty()) return;
  if (style_ == dsTile) return fcTileGraphic(Shown(WorkSize()), canvas, rect);
  canvas.StretchDraw(rect, Shown({rect.Width(), rect.Height()}));
}

// --- Clipboard ----------------------------------------------------------------------------------------------

template <class Base>
void TfcPictureView<Base>::CopyToClipboard() {
  if (WorkBitmap().Empty()) return;
  TBitmap copy;
  work_.SaveToBitmap(copy);
  SetClipboardBitmap(copy);
}

template <class Base>
void TfcPictureView<Base>::CutToClipboard() {
  CopyToClipboard();
  picture_.Clear();
}

template <class Base>
void TfcPictureView<Base>::PasteFromClipboard() {
  if (ClipboardHasBitmap()) picture_.Assign(ClipboardBitmap());
}

template class TfcPictureView<TGraphicControl>;
template class TfcPictureView<TCustomControl>;

// --- TfcCustomImager ----------------------------------------------------------------------------------------

TWinControl* TfcCustomImager::CreateFocusControl() { return new TfcImagerWinControl(*this); }

void TfcCustomImager::UpdateFocusControl() {
  if (Is(csDestroying)) return;
  if (!focusable_ && !tab_stop_) {
    if (proxy_) proxy_->Free();
    return;
  }
  if (!proxy_) proxy_ = CreateFocusControl();
  proxy_->SetParent(Parent());
  proxy_->SetTabStop(tab_stop_);
  proxy_->SetTabOrder(tab_order_);
  proxy_->SetEnabled(Enabled());
  if (proxy_) proxy_->SetVisible(Visible());
}

void TfcCustomImager::SetParent(TWinControl* parent) {
  inherited::SetParent(parent);
  UpdateFocusControl();
}

void TfcCustomImager::SetFocus() {
  if (proxy_ && proxy_->CanFocus()) proxy_->SetFocus();
}

void TfcCustomImager::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  SetFocus();
}

void TfcCustomImager::DoEnter() {
  Quietly([this] { OnEnter(this); });
}

void TfcCustomImager::DoExit() {
  Quietly([this] { OnExit(this); });
}

void TfcCustomImager::DoKeyDown(int& key, TShiftState shift) {
  OnKeyDown(this, key, shift);
  if (key == VK_INSERT && shift.Has(ssShift))
    PasteFromClipboard();
  else if (key == VK_INSERT && shift.Has(ssCtrl))
    CopyToClipboard();
  else if (key == VK_DELETE && shift.Has(ssShift))
    CutToClipboard();
}

void TfcCustomImager::DoKeyPress(char& key) {
  constexpr char copy = 3, paste = 22, cut = 24;
  OnKeyPress(this, key);
  if (key == copy) CopyToClipboard();
  if (key == paste) PasteFromClipboard();
  if (key == cut) CutToClipboard();
}

// --- TfcDBCustomImager --------------------------------------------------------------------------------------

TfcDBCustomImager::TfcDBCustomImager(TComponent* owner) : TfcPictureView(owner) { SetColor(clWindow); }

void TfcDBCustomImager::PaintBackground(TCanvas& canvas) {
  if (!Transparent() && !fcIsInGrid(*this)) inherited::PaintBackground(canvas);
}

void TfcDBCustomImager::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  TakeFocus();
  inherited::MouseDown(button, shift, x, y);
}
