/*
 * Lays out and paints a radio button: the round button, an optional glyph and the caption. The
 * places depend on one another: GetTextRect starts from GetCheckRect and leaves room for the
 * glyph, and GetGlyphRect counts back from the text. All three are worked out from left to right,
 * and the drawing methods pass them through Sided before use. A subclass changes the look through
 * the virtual getters, which are asked again at each painting.
 */
#include "controls/edit/radio_button.h"

#include "platform/core/published.h"

PUBLISHED(TwwCustomRadioButton) {
  PROPERTY(TabStop, false);
  OBJECT(Frame);
  OBJECT(Indents);
  PROPERTY(AlwaysTransparent, false);
  PROPERTY(ValueChecked, "True");
  PROPERTY(ValueUnchecked, "False");
  PROPERTY(ShowFocusRect, true);
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(WordWrap, false);
}

PUBLISHED(TwwRadioButton) {}

void TwwCustomRadioButton::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  // The list belongs to someone else, so the pointer has to go when the list does, or HasGlyph
  // would read freed memory.
  if (operation == opRemove && component == glyph_images_) SetGlyphImages(nullptr);
}

// --- Places -------------------------------------------------------------------------------------------------

TTextFlags TwwCustomRadioButton::TextFlags() const {
  TTextFlags flags = word_wrap_ ? TTextFlags{tfWordBreak, tfEditControl} : TTextFlags{tfSingleLine};
  if (UseRightToLeftAlignment()) flags += {tfRight};
  return flags;
}

bool TwwCustomRadioButton::HasGlyph() const {
  return glyph_images_ && GetGlyphIndex() >= 0 && GetGlyphIndex() < glyph_images_->Count();
}

TRect TwwCustomRadioButton::GetCheckRect() const {
  const TSize size = ButtonSize(images_);
  const int indent = Indent(indents_.ButtonX(), 1);
  const int left = Alignment() == taLeftJustify ? ClientWidth() - indent - size.Width - 1 : indent;
  return TRect::Of(left, ButtonTop(size.Height), size.Width, size.Height);
}

TRect TwwCustomRadioButton::GetTextRect() const {
  auto& self = const_cast<TwwCustomRadioButton&>(*this);
  const TRect box = GetCheckRect();
  const bool text_left = Alignment() == taLeftJustify;
  // With a button that ends at 16, no indent and a glyph 16 wide, the text starts at 0 + 2 + 16 +
  // 16 + 2 = 36, and GetGlyphRect puts the glyph at 36 - 16 - 2 = 18.
  int left = indents_.TextX() + 2 + (text_left ? 0 : box.Right);
  if (HasGlyph()) left += glyph_images_->Width() + 2;
  const int room = (text_left ? box.Left : ClientWidth()) - left;
  const std::string text = GetShowText() ? Caption() : "";
  // An empty caption is measured as "0", so that the rectangle keeps the height of a line although
  // its width becomes 0.
  const TSize size = CalcText(self.Font(), text.empty() ? "0" : text, word_wrap_ ? std::max(room, 1) : 0, TextFlags());
  const int top = (ClientHeight() - size.Height) / 2 + indents_.TextY();
  return TRect::Of(left, top, text.empty() ? 0 : word_wrap_ ? room : size.Width, size.Height);
}

TRect TwwCustomRadioButton::GetGlyphRect() const {
  const TRect text = GetTextRect();
  if (!HasGlyph()) return text;
  return TRect::Of(text.Left - glyph_images_->Width() - 2, (ClientHeight() - glyph_images_->Height()) / 2,
                   glyph_images_->Width(), glyph_images_->Height());
}

// --- Painting -----------------------------------------------------------------------------------------------

void TwwCustomRadioButton::PaintBackground(TCanvas& canvas) {
  if (GetBackgroundColor() != clNone) return canvas.FillRect(ClientRect(), GetBackgroundColor());
  inherited::PaintBackground(canvas);
}

void TwwCustomRadioButton::Paint(TCanvas& canvas) {
  DrawCheck(canvas);
  if (HasGlyph()) {
    const TRect glyph = Sided(GetGlyphRect());
    glyph_images_->Draw(canvas, glyph.Left, glyph.Top, GetGlyphIndex());
  }
  DrawCaption(canvas);
  if (!PaintingCopy()) frame_.PaintEdge(canvas);
}

void TwwCustomRadioButton::DrawCheck(TCanvas& canvas) {
  const TRect box = Sided(GetCheckRect());
  const bool checked = GetDisplayChecked();
  // The bool serves as the image index: 0 unchecked, 1 checked. A list with a single image thus
  // covers the unchecked state only, and the checked one is drawn below.
  if (images_ && images_->Count() > checked) return images_->Draw(canvas, box.Left, box.Top, checked);
  TLooks looks = PaintingCopy() ? TLooks{} : Looks() - TLooks{lkChecked};
  if (checked) looks += {lkChecked};
  DrawRadioButton(canvas, box.Left, box.Top, looks);
}

void TwwCustomRadioButton::DrawCaption(TCanvas& canvas) {
  const bool text = GetShowText() && !Caption().empty();
  // Without a text the glyph takes its place, so the focus rectangle below surrounds what is
  // really visible.
  const TRect rect = Sided(text || !HasGlyph() ? GetTextRect() : GetGlyphRect());
  if (!PaintingCopy()) {
    canvas.Font.SetColor(!Enabled()                    ? TColor{clGrayText}
                         : GetCaptionColor() != clNone ? GetCaptionColor()
                                                       : frame_.TextColor());
  }
  if (text) DrawText(canvas, Caption(), rect, TextFlags() + TTextFlags{tfNoClip});
  if (!PaintingCopy() && Focused() && show_focus_rect_ && (text || HasGlyph()))
    DrawFocusRect(canvas, {rect.Left - 2, rect.Top - 1, rect.Right + 2, rect.Bottom}, canvas.Font.Color());
}
