#include "controls/themed/controls/labels.h"

#include "controls/themed/controls/themed_control.h"

using namespace themed;

PUBLISHED(TCustomElLabel) {
  PublishTexts(publisher);
  PROPERTY(StyleManager, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(StyleName, "");
  PROPERTY(UseXPThemes, true);
}

PUBLISHED(TElHTMLLabel) {
  PublishHTML(publisher);
  PROPERTY(EndEllipsis, false);
}

// --- Plain text ------------------------------------------------------------------------------------------------------

unsigned TCustomElLabel::LineFlags() const {
  return DT_EXPANDTABS | (WordWrap() ? DT_WORDBREAK : 0) | (ShowAccelChar() ? 0 : DT_NOPREFIX) |
         (UseRightToLeftReading() ? DT_RTLREADING : 0);
}

void TCustomElLabel::AdjustBounds() {
  Invalidate();
  if (!AutoSize() || Is(csLoading)) return;
  const bool blank = Caption().empty() || (ShowAccelChar() && Caption() == u"&");
  const TSize size = MeasureText(Font(), blank ? Caption() + u' ' : Caption(), LineFlags(), WordWrap() ? Width() : 0);
  const int width = WordWrap() ? Width() : size.Width;
  SetBounds(SideOf(Alignment()) == taRightJustify ? Left() + Width() - width : Left(), Top(), width, size.Height);
}

void TCustomElLabel::Paint(TCanvas& canvas) {
  TRect rect = ClientRect();
  if (!Transparent()) canvas.FillRect(rect, Color());
  constexpr unsigned sides[] = {DT_LEFT, DT_RIGHT, DT_CENTER};
  const unsigned flags = LineFlags() | sides[SideOf(Alignment())] | (end_ellipsis_ ? DT_END_ELLIPSIS : 0);
  if (Layout() != tlTop) {
    const int free = rect.Height() - MeasureText(canvas.Font, Caption(), flags, rect.Width()).Height;
    rect = rect.Moved(0, Layout() == tlCenter ? free / 2 : free);
  }
  Enabled() ? void(ElDrawText(canvas, Caption(), rect, flags)) : DrawDisabledText(canvas, rect, Caption(), flags);
}

// --- HTML ------------------------------------------------------------------------------------------------------------

void TElHTMLLabel::SetName(const std::string& name) {
  const bool follows = !Is(csLoading) && !(Owner() && Owner()->Is(csLoading)) && Caption() == ToWide(Name());
  inherited::SetName(name);
  if (follows) SetCaption(ToWide(name));
}

void TElHTMLLabel::AdjustBounds() {
  if (!IsHTML()) return inherited::AdjustBounds();
  if (Is(csLoading)) return;
  TBusy busy(this);
  Invalidate();
  RendererWith(Font()).Prepare(Caption(), Width(), WordWrap());
  if (AutoSize() && !WordWrap()) SetBounds(Left(), Top(), LaidOut().TextWidth, LaidOut().TextHeight);
}

void TElHTMLLabel::Resize() {
  if (IsHTML() && WordWrap()) AdjustBounds();
  inherited::Resize();
}

TRect TElHTMLLabel::TextRect() const {
  const int width = LaidOut().TextWidth, height = LaidOut().TextHeight;
  TRect rect = ClientRect();
  if (Layout() == tlCenter) rect = CenterRect(ClientWidth(), ClientWidth(), height, ClientHeight());
  if (Layout() == tlBottom) rect.Top = ClientHeight() - height - 1;
  if (Alignment() == taLeftJustify) return rect;
  rect.Left = (ClientWidth() - width) / (Alignment() == taCenter ? 2 : 1);
  rect.Right = rect.Left + width;
  return rect;
}

void TElHTMLLabel::Paint(TCanvas& canvas) {
  if (!IsHTML()) return inherited::Paint(canvas);
  if (!Transparent() && !(UseXPThemes() && DrawsThemed(Parent()))) canvas.FillRect(ClientRect(), Color());
  Renderer().Draw(canvas, {}, TextRect());
}

void TElHTMLLabel::Click() {
  if (!ClickLink()) inherited::Click();
}
