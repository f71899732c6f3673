#include "controls/chrome/focus_image.h"

#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"
#include "platform/ui/form.h"

PUBLISHED(TmeFocusImage) {
  PROPERTY(ParentShowHint, false);
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ImageIndexUp, -1);
  PROPERTY(ImageIndexDisable, -1);
  PROPERTY(ImageIndexDown, -1);
  PROPERTY(ImageIndexOver, -1);
  OBJECT(Glyph);
  PROPERTY(NumGlyphs, 0);
  PROPERTY(GlyphsUsed, TmeGlyphTypeSet{}.Bits());
  PROPERTY(GlyphAlign, taLeftJustify);
  PROPERTY(GlyphLayout, tlCenter);
  PROPERTY(GraphicOnTopOf, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(CaptionAlign, taRightJustify);
  PROPERTY(CaptionLayout, tlCenter);
  PROPERTY(CaptionShow, true);
  PROPERTY(WordWrap, false);
  OBJECT(FontFocused);
  PROPERTY(ShowTabFocusCaption, false);
  PROPERTY(ShowTabFocus, true);
  PROPERTY(ShowMouseFocusCaption, false);
  PROPERTY(ShowMouseFocus, true);
  PROPERTY(Default, false);
  PROPERTY(Cancel, false);
  PROPERTY(ModalResult, 0);
  PROPERTY(Cursor, crHandPoint);
  PROPERTY(TabStop, true);
  PROPERTY(ShowHint, true);
  UNSTORED(Version);
}

TmeFocusImage::TmeFocusImage(TComponent* owner) : TCustomControl(owner), font_focused_(Font()) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque});
  SetCursor(crHandPoint);
  SetTabStop(true);
  SetShowHint(true);
  SetBounds(0, 0, 32, 32);
  font_focused_.OnChange = [this](TObject*) { ContentChanged(); };
  glyph_.OnChange = {this, &TmeFocusImage::GlyphChanged};
  if (auto* parent = dynamic_cast<TWinControl*>(owner)) SetParent(parent);
}

// --- Pictures ----------------------------------------------------------------------------------------------

void TmeFocusImage::SetImages(TImageList* images) {
  if (images == images_) return;
  images_ = images;
  if (images)
    images->FreeNotification(this);
  else
    std::fill(std::begin(index_), std::end(index_), -1);
  ContentChanged();
}

void TmeFocusImage::SetImageIndex(TmeGlyphTypes state, int index) {
  const bool known = index == -1 || (images_ && index >= 0 && index < images_->Count());
  if (known || Is(csLoading)) Set(index_[state], index);
}

void TmeFocusImage::SetNumGlyphs(int count) {
  if (count >= -1 && count <= 4) Set(num_glyphs_, count);
}

void TmeFocusImage::SetGlyphsUsed(TmeGlyphTypeSet used) {
  int members = 0;
  for (TmeGlyphTypes type : {gbUp, gbDisabled, gbDown, gbMouseOver}) members += used.Has(type);
  if (num_glyphs_ >= members) Set(glyphs_used_, used);
}

namespace {

// The narrowest cells from 25 pixels on that fill the strip.
int CountGlyphCells(int width) {
  for (int cell = 25; cell < width; ++cell)
    if (width % cell == 0 && width / cell <= 4) return width / cell;
  return 1;
}

}  // namespace

void TmeFocusImage::GlyphChanged(TObject*) {
  if (glyph_.Empty()) {
    num_glyphs_ = 0;
    glyphs_used_ = {};
  } else if (!had_glyph_) {
    num_glyphs_ = CountGlyphCells(glyph_.Width());
    for (TmeGlyphTypes type : {gbUp, gbDisabled, gbDown, gbMouseOver})
      if (type < num_glyphs_) glyphs_used_ += {type};
  }
  had_glyph_ = !glyph_.Empty();
  ContentChanged();
}

void TmeFocusImage::SetGraphicOnTopOf(TGraphicControl* image) {
  if (image && !dynamic_cast<TImage*>(image)) return;
  below_ = image;
  if (image) image->FreeNotification(this);
  Invalidate();
}

void TmeFocusImage::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation != opRemove) return;
  if (component == images_) SetImages(nullptr);
  if (component == below_) SetGraphicOnTopOf(nullptr);
}

bool TmeFocusImage::HasPicture(TmeGlyphTypes state) const {
  return glyph_.Empty() ? images_ && index_[state] != -1 : glyphs_used_.Has(state);
}

TmeGlyphTypes TmeFocusImage::State() const {
  if (!Enabled()) return gbDisabled;
  if (pressed_ && mouse_inside_ && HasPicture(gbDown)) return gbDown;
  return mouse_inside_ && HasPicture(gbMouseOver) ? gbMouseOver : gbUp;
}

// --- Size ----------------------------------------------------------------------------------------------------

TSize TmeFocusImage::PictureSize() const {
  if (!glyph_.Empty()) return {num_glyphs_ > 0 ? glyph_.Width() / num_glyphs_ : 0, glyph_.Height()};
  return images_ ? TSize{images_->Width(), images_->Height()} : TSize{};
}

// Caption and picture share their room, unless one stands beside or below the other.
TSize TmeFocusImage::ContentSize(const TFont& font, bool with_caption) const {
  const TSize text{TextWidth(font, Caption()) + 2, FontMetrics(font).Height + 2};  // a "&" counts
  if (glyph_.Empty() && (!images_ || index_[gbUp] == -1)) return text;
  TSize size = PictureSize();
  if (!with_caption) return size;
  const bool same_rows = caption_layout_ == tlCenter || caption_layout_ == glyph_layout_;
  const bool same_columns = caption_align_ == taCenter || caption_align_ == glyph_align_;
  size.Height = same_rows ? std::max(size.Height, text.Height) : size.Height + text.Height;
  size.Width = same_columns ? std::max(size.Width, text.Width) : size.Width + text.Width;
  return size;
}

bool TmeFocusImage::Highlighted() const {
  return (show_mouse_caption_ && mouse_inside_) || (show_tab_caption_ && entered_);
}

void TmeFocusImage::ContentChanged() {
  const bool highlighted = Highlighted();
  const TSize size = ContentSize(highlighted ? font_focused_ : Font(), caption_show_ || highlighted);
  SetBounds(Left(), Top(), size.Width, size.Height);
  Invalidate();
}

void TmeFocusImage::TextChanged() {
  inherited::TextChanged();
  ContentChanged();
}

void TmeFocusImage::FontChanged() {
  inherited::FontChanged();
  ContentChanged();
}

// --- Painting ------------------------------------------------------------------------------------------------

void TmeFocusImage::PaintBackground(TCanvas& canvas) {
  inherited::PaintBackground(canvas);
  if (!below_ || !below_->Visible()) return;
  const TPoint at = below_->ClientToScreen({0, 0}) - ClientToScreen({0, 0});
  below_->PaintCopy(canvas, TRect::Of(at.X, at.Y, below_->Width(), below_->Height()));
}

namespace {

template <class T>
int Place(T where, T first, T middle, int room, int size) {
  return where == first ? 0 : where == middle ? (room - size) / 2 : room - size;
}

}  // namespace

void TmeFocusImage::PaintPicture(TCanvas& canvas) const {
  const TmeGlyphTypes state = State();
  const TSize size = PictureSize();
  const int x = Place(glyph_align_, taLeftJustify, taCenter, ClientWidth(), size.Width);
  const int y = Place(glyph_layout_, tlTop, tlCenter, ClientHeight(), size.Height);
  if (glyph_.Empty()) {
    if (images_) images_->Draw(canvas, x, y, index_[state]);
    return;
  }
  TBitmap cell = glyph_.Part(CellOf(state));
  if (!cell.HasAlpha() && cell.TransparentColor() == clNone)
    cell.SetTransparentColor(glyph_.Pixel(0, glyph_.Height() - 1));
  canvas.Draw(x, y, state != gbDisabled || glyphs_used_.Has(gbDisabled) ? cell : cell.Disabled());
}

// A state without a cell of its own shows the first one.
TRect TmeFocusImage::CellOf(TmeGlyphTypes state) const {
  int before = 0;
  for (int type = 0; type < state && glyphs_used_.Has(state); ++type)
    before += glyphs_used_.Has(static_cast<TmeGlyphTypes>(type));
  const TSize size = PictureSize();
  return TRect::Of(before * size.Width, 0, size.Width, size.Height);
}

void TmeFocusImage::Paint(TCanvas& canvas) {
  const TRect rect = ClientRect();
  const bool highlighted = Highlighted();
  if (highlighted) canvas.Font = font_focused_;
  if (!Enabled()) canvas.Font.SetColor(clGrayText);
  if (caption_show_ || highlighted) {
    TTextFlags flags{word_wrap_ ? tfWordBreak : tfSingleLine};
    if (caption_layout_ != tlTop) flags += {caption_layout_ == tlCenter ? tfVCenter : tfBottom};
    if (caption_align_ != taLeftJustify) flags += {caption_align_ == taCenter ? tfCenter : tfRight};
    DrawText(canvas, Caption(), rect, flags);
  }
  PaintPicture(canvas);
  if (mouse_inside_ && show_mouse_focus_)
    canvas.FrameRect(rect, clWindowFrame);
  else if (show_tab_focus_ && Focused())
    DrawFocusRect(canvas, rect, canvas.Font.Color());
}

// --- Mouse and focus -------------------------------------------------------------------------------------------

void TmeFocusImage::MouseEnter() {
  const TCustomForm* form = TopForm(this);
  if (!form || !form->Active()) return;
  mouse_inside_ = true;
  ContentChanged();
  inherited::MouseEnter();
}

void TmeFocusImage::MouseLeave() {
  mouse_inside_ = pressed_ = false;
  ContentChanged();
  const TCustomForm* form = TopForm(this);
  if (clicking_ || (form && form->Active())) inherited::MouseLeave();  // a click may have opened another window
}

void TmeFocusImage::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  pressed_ = button == mbLeft;
  if (HasPicture(gbDown)) Invalidate();
}

void TmeFocusImage::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  pressed_ = false;
  if (HasPicture(gbDown)) Invalidate();
}

void TmeFocusImage::DoEnter() {
  entered_ = true;
  ContentChanged();
  inherited::DoEnter();
}

void TmeFocusImage::DoExit() {
  inherited::DoExit();  // may refuse
  entered_ = false;
  ContentChanged();
}

// --- Clicks ----------------------------------------------------------------------------------------------------

bool TmeFocusImage::Active() const {
  const TCustomForm* form = TopForm(this);
  auto* focused = form ? dynamic_cast<TmeFocusImage*>(form->ActiveControl()) : nullptr;
  return focused ? focused == this : default_;
}

bool TmeFocusImage::DialogKey(int key, TShiftState shift) {
  const bool mine = (key == VK_RETURN && Active()) || (key == VK_ESCAPE && cancel_);
  if (mine && (shift * TShiftState{ssShift, ssCtrl, ssAlt}).Empty() && CanFocus()) return Click(), true;
  return inherited::DialogKey(key, shift);
}

bool TmeFocusImage::DialogChar(char character) {
  if (IsAccel(character, Caption()) && CanFocus()) return Click(), true;
  return inherited::DialogChar(character);
}

void TmeFocusImage::CharAction(char character) { character == ' ' ? Click() : inherited::CharAction(character); }

void TmeFocusImage::Click() {
  TBusy busy(this);
  TRef<TCustomForm> form = ParentForm(this);
  const int before = form ? form->ModalResult() : mrNone;
  if (form) form->SetModalResult(modal_result_);  // exit handlers look at it

  // What is wrong in the control before may be thrown away with the form, but never taken as its answer.
  auto refused = [&] {
    if (form && modal_result_ != mrCancel) form->SetModalResult(before);
  };
  if (CanFocus() && TabStop() && !cancel_) {
    try {
      SetFocus();
    } catch (...) {
      refused();
      throw;
    }
    if (Is(csDestroying)) return;
    if (const TCustomForm* top = TopForm(this); !top || top->ActiveControl() != this) return refused();
  }
  const TMeanwhile clicking(clicking_, true);
  inherited::Click();
}
