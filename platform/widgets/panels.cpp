#include "platform/widgets/panels.h"

#include "platform/core/published.h"
#include "platform/graphics/style.h"
#include "platform/graphics/text.h"
#include "platform/ui/message.h"

PUBLISHED(TCustomPanel) {
  PROPERTY(ParentColor, false);
  PROPERTY(Alignment, taCenter);
  PROPERTY(BevelInner, bvNone);
  PROPERTY(BevelOuter, bvNone);
  PROPERTY(BevelWidth, 1);
  PROPERTY(BorderWidth, 0);
  PROPERTY(EdgeColor, clNone);
}
PUBLISHED(TPanel) {}
PUBLISHED(TCustomGroupBox) {}
PUBLISHED(TGroupBox) {}

PUBLISHED(TBevel) { PROPERTY(Shape, bsBox); }

PUBLISHED(TCustomLabel) {
  PROPERTY(Alignment, taLeftJustify);
  PROPERTY(Layout, tlTop);
  PROPERTY(AutoSize, true);
  PROPERTY(WordWrap, false);
  PROPERTY(ShowAccelChar, true);
  PROPERTY(Transparent, true);
  PROPERTY(FocusControl, TValue(static_cast<TObject*>(nullptr)));
}
PUBLISHED(TLabel) {}

PUBLISHED(TImage) { OBJECT(Picture); }

PUBLISHED(TPaintBox) { EVENT(OnPaint); }

// --- TCustomPanel ------------------------------------------------------------------------------------------

TCustomPanel::TCustomPanel(TComponent* owner) : TCustomControl(owner) {
  SetBounds(0, 0, 185, 41);
  SetColor(clBtnFace);
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque});
}

void TCustomPanel::EdgesChanged() {
  Invalidate();
  Perform(TMessage{TMessage::Resize});  // what is aligned inside moves
}

void TCustomPanel::SetAlignment(TAlignment alignment) { alignment_ = alignment, Invalidate(); }
void TCustomPanel::SetBevelInner(TBevelCut bevel) { inner_ = bevel, EdgesChanged(); }
void TCustomPanel::SetBevelOuter(TBevelCut bevel) { outer_ = bevel, EdgesChanged(); }
void TCustomPanel::SetBevelWidth(int width) { bevel_width_ = std::max(1, width), EdgesChanged(); }
void TCustomPanel::SetBorderWidth(int width) { border_width_ = std::max(0, width), EdgesChanged(); }
void TCustomPanel::SetEdgeColor(TColor color) { edge_ = color, EdgesChanged(); }

TRect TCustomPanel::Inside() const {
  return ClientRect().Shrunk(((outer_ != bvNone) + (inner_ != bvNone)) * bevel_width_ + border_width_ +
                             (edge_ != clNone));
}

void TCustomPanel::AlignControls(TControl* changed, TRect& rest) {
  rest = Inside();
  inherited::AlignControls(changed, rest);
}

void TCustomPanel::Paint(TCanvas& canvas) {
  TRect rect = ClientRect();
  if (edge_ != clNone) {
    canvas.FrameRect(rect, edge_);
    rect = rect.Shrunk(1);
  }
  auto bevel = [&](TBevelCut cut) {
    for (int i = 0; cut != bvNone && i < bevel_width_; ++i)
      rect = DrawEdge(canvas, rect, cut == bvRaised ? edRaisedInner : edSunkenOuter);
  };
  bevel(outer_);
  rect = rect.Shrunk(border_width_);
  bevel(inner_);
  if (Caption().empty()) return;
  const TAlignment alignment = SideOf(alignment_);
  const TTextFlags side = alignment == taCenter         ? TTextFlags{tfCenter}
                          : alignment == taRightJustify ? TTextFlags{tfRight}
                                                        : TTextFlags{};
  DrawText(canvas, Caption(), Inside(), side + TTextFlags{tfSingleLine, tfVCenter});
}

// --- TCustomGroupBox ---------------------------------------------------------------------------------------

TCustomGroupBox::TCustomGroupBox(TComponent* owner) : TCustomControl(owner) { SetBounds(0, 0, 185, 105); }

void TCustomGroupBox::Paint(TCanvas& canvas) {
  const int height = Caption().empty() ? 0 : canvas.TextHeight();
  canvas.FrameRect({0, height / 2, ClientWidth(), ClientHeight()}, FrameColor());
  if (Caption().empty()) return;
  const int width = CalcText(canvas.Font, Caption(), 0, {tfSingleLine}).Width;
  const TRect text = TRect::Of(UseRightToLeftAlignment() ? ClientWidth() - 8 - width : 8, 0, width, height);
  canvas.FillRect({text.Left - 2, height / 2, text.Right + 2, height / 2 + 1}, Color());
  DrawText(canvas, Caption(), text, {tfSingleLine, tfNoClip});
}

void TCustomGroupBox::AlignControls(TControl* changed, TRect& rest) {
  rest = ClientRect().Shrunk(1);
  rest.Top += Caption().empty() ? 0 : FontMetrics(Font()).Height;
  inherited::AlignControls(changed, rest);
}

bool TCustomGroupBox::DialogChar(char character) {
  if (!IsAccel(character, Caption()) || !Showing() || !CanFocus()) return inherited::DialogChar(character);
  SelectNext(nullptr, true);
  return true;
}

void TCustomGroupBox::FontChanged() {
  inherited::FontChanged();
  Perform(TMessage{TMessage::Resize});
}

// --- TBevel ------------------------------------------------------------------------------------------------

TBevel::TBevel(TComponent* owner) : TGraphicControl(owner) { SetBounds(0, 0, 50, 50); }

void TBevel::Paint(TCanvas& canvas) {
  switch (shape_) {
    case bsBox: DrawEdge(canvas, ClientRect(), edSunkenOuter); break;
    case bsTopLine: DrawEdge(canvas, ClientRect(), edSunkenOuter, {siTop}); break;
    case bsLeftLine: DrawEdge(canvas, ClientRect(), edSunkenOuter, {siLeft}); break;
  }
}

// --- TCustomLabel ------------------------------------------------------------------------------------------

TCustomLabel::TCustomLabel(TComponent* owner) : TGraphicControl(owner) { SetBounds(0, 0, 65, 17); }

void TCustomLabel::Loaded() {
  inherited::Loaded();
  AdjustBounds();
}

void TCustomLabel::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && component == focus_control_) focus_control_ = nullptr;
}

void TCustomLabel::SetFocusControl(TWinControl* control) {
  focus_control_ = control;
  if (control) control->FreeNotification(this);
}

void TCustomLabel::AdjustBounds() {
  Invalidate();
  if (!auto_size_ || Is(csLoading)) return;
  TTextFlags flags{tfExpandTabs};
  if (word_wrap_) flags += {tfWordBreak};
  if (!show_accel_) flags += {tfNoPrefix};
  const TSize size = CalcText(Font(), Caption().empty() ? " " : Caption(), word_wrap_ ? Width() : 0, flags);
  const int width = word_wrap_ ? Width() : size.Width;
  const int left = SideOf(alignment_) == taRightJustify ? Left() + Width() - width : Left();
  SetBounds(left, Top(), width, size.Height);
}

void TCustomLabel::Paint(TCanvas& canvas) {
  const TRect all = ClientRect();
  if (!transparent_) canvas.FillRect(all, Color());
  TTextFlags flags{tfExpandTabs};
  if (word_wrap_) flags += {tfWordBreak};
  if (!show_accel_) flags += {tfNoPrefix};
  if (alignment_ == taCenter) flags += {tfCenter};
  if (SideOf(alignment_) == taRightJustify) flags += {tfRight};
  const int slack = layout_ == tlTop ? 0 : all.Height() - CalcText(canvas.Font, Caption(), all.Width(), flags).Height;
  DrawText(canvas, Caption(), {0, layout_ == tlCenter ? slack / 2 : slack, all.Right, all.Bottom}, flags);
}

void TCustomLabel::TextChanged() {
  inherited::TextChanged();
  AdjustBounds();
}

void TCustomLabel::FontChanged() {
  inherited::FontChanged();
  AdjustBounds();
}

bool TCustomLabel::DialogChar(char character) {
  if (!focus_control_ || !show_accel_ || !IsAccel(character, Caption()) || !Showing() || !focus_control_->CanFocus())
    return false;
  focus_control_->SetFocus();
  return true;
}

// --- TImage ------------------------------------------------------------------------------------------------

TImage::TImage(TComponent* owner) : TGraphicControl(owner) {
  SetBounds(0, 0, 105, 105);
  picture_.OnChange = {this, &TImage::PictureChanged};
}

void TImage::Paint(TCanvas& canvas) {
  if (picture_.Graphic()) canvas.Draw(0, 0, *picture_.Graphic());
}
