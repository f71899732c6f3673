/*
 * Check boxes and radio buttons on one base, which measures, paints and handles the input, while
 * the two classes hold the state and decide how it changes. The space key and a radio button's
 * gain of the focus go to Click, which lets a link take the click or else toggles, reports and
 * calls the inherited click, in this order. The mouse handlers keep pressed_ and hot_ for the
 * painting; a radio button also asks for the press when it gets the focus. Changes of theme,
 * window, caption and font end in AdjustBounds.
 */
#include "controls/themed/controls/check_items.h"

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/messages.h"
#include "controls/themed/controls/glyph.h"
#include "platform/ui/notice.h"

using namespace themed;

PUBLISHED(TElCheckItem) {
  const TValue none(static_cast<TObject*>(nullptr));
  PublishHTML(publisher);
  PROPERTY(CheckAlignment, taRightJustify);
  PROPERTY(AutoSize, true);
  PROPERTY(EndEllipsis, false);
  PROPERTY(Flat, false);
  PROPERTY(FlatAlways, false);
  PROPERTY(HandleDialogKeys, false);
  OBJECT(Glyph);
  PROPERTY(UseCustomGlyphs, false);
  PROPERTY(Images, none);
  PROPERTY(AlphaForImages, none);
  PROPERTY(UseImageList, false);
  PROPERTY(SoundMap, none);
  PROPERTY(CheckSound, "");
}

PUBLISHED(TElCheckBox) {
  PROPERTY(AllowGrayed, false);
  PROPERTY(Checked, false);
  PROPERTY(State, cbUnchecked);
}

PUBLISHED(TElRadioButton) { PROPERTY(Checked, false); }

namespace {

// Six frames are two for each of the three states, in the order in which PaintBox counts them. Gap
// is what Paint leaves between box and text.
constexpr int Box = 13, Gap = 5, Frames = 6;

}  // namespace

TElCheckItem::TElCheckItem(TComponent* owner) : inherited(owner) {
  // Without csDoubleClicks the second press of a quick pair is an ordinary one, so both toggle.
  SetControlStyle(ControlStyle() - TControlStyle{csDoubleClicks});
  SetBounds(0, 0, 60, 17);
  glyph_.OnChange = {this, &Self::GlyphChanged};
}

void TElCheckItem::Loaded() {
  inherited::Loaded();
  // The flag may have been read before the Images; the setter judges it again now that both are
  // there.
  SetUseImageList(use_list_);
}

void TElCheckItem::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && use_list_) SetUseImageList(true);  // which refuses once there are no Images
}

bool TElCheckItem::ReadUnpublished(std::string_view name, const TValue& value) {
  if (SameText(name, "Alignment")) return SetProperty(*this, "CheckAlignment", value);  // of older forms
  return inherited::ReadUnpublished(name, value);
}

void TElCheckItem::SetImages(TImageList* list) {
  // Must be asked before SetList. The first list given at run time switches UseImageList on, a
  // later one leaves the flag as it is, and null switches it off. While loading, the flag from the
  // description counts.
  const bool first = !Images() && !Is(csLoading);
  SetList(lists_[0], list);
  SetUseImageList(list && (first || use_list_));
}

// --- Size ------------------------------------------------------------------------------------------------------------

TSize TElCheckItem::PictureSize() const {
  // A glyph is a strip of frames side by side: one of 78 pixels has frames of 13. Without glyph,
  // list or a size from the theme, the box is 13 by 13.
  if (UsesGlyph()) return {glyph_.Width() / Frames, glyph_.Height()};
  if (UsesList()) return {Images()->Width(), Images()->Height()};
  TSize size;
  if (IsThemeApplied())
    ThemeService.GetThemePartSize(Theme(), nullptr, ThemePart(), PBS_NORMAL, nullptr, TS_TRUE, size);
  return size.Width > 0 && size.Height > 0 ? size : TSize{Box, Box};
}

TSize TElCheckItem::TextSize(bool multi_line) {
  if (!IsHTML()) return MeasureText(Font(), Caption(), multi_line ? 0 : DT_SINGLELINE);
  // The renderer must have the font and the link's looks before it lays the text out, or LaidOut
  // would give the measures of other ones. HTML takes no notice of multi_line.
  RendererWith(Font()).Prepare(Caption(), 0, false);
  return {LaidOut().TextWidth, LaidOut().TextHeight};
}

int TElCheckItem::CalcLineHeight(bool multi_line) {
  // A box of 13 and a text of 13 pixels give max(17, 15) = 17, and 19 with a text effect.
  return std::max(PictureSize().Height + 4, TextSize(multi_line).Height + 2) + (TextDrawType() == tdtNormal ? 0 : 2);
}

void TElCheckItem::AdjustBounds() {
  Invalidate();
  // Without a window or while loading the size is left alone; CreateWnd comes back here once the
  // window exists.
  if (!auto_size_ || Is(csLoading) || Is(csDestroying) || !Parent() || !HandleAllocated()) return;
  TBusy busy(this);
  // The 7 and 2 are 4 pixels more than Paint's Gap, which leaves room for the focus rectangle
  // around the text. A box of 13 and a text of 40 make 62, and Width() - ClientWidth() adds the
  // borders.
  SetBounds(Left(), Top(), PictureSize().Width + 7 + TextSize(true).Width + 2 + Width() - ClientWidth(),
            CalcLineHeight(true) + Height() - ClientHeight());
}

// In these five the inherited change comes first, because the measuring depends on its result: the
// picture's size on the theme, the text's on font and caption.
void TElCheckItem::SetUseXPThemes(bool value) { inherited::SetUseXPThemes(value), AdjustBounds(); }
void TElCheckItem::CreateThemeHandle() { inherited::CreateThemeHandle(), AdjustBounds(); }
void TElCheckItem::CreateWnd() { inherited::CreateWnd(), AdjustBounds(); }
void TElCheckItem::TextChanged() { inherited::TextChanged(), AdjustBounds(); }
void TElCheckItem::FontChanged() { inherited::FontChanged(), AdjustBounds(); }

// --- Painting --------------------------------------------------------------------------------------------------------

int TElCheckItem::ThemeState() const {
  // Each check state has four theme states in a row, the first being PBS_NORMAL: a checked box (1)
  // under the mouse (PBS_HOT, 2) gives 4 * 1 + 2 = 6. Disabled goes before pressed, and pressed
  // before hot.
  return 4 * ShownState() + (!Usable() ? PBS_DISABLED : pressed_ ? PBS_PRESSED : hot_ ? PBS_HOT : PBS_NORMAL);
}

void TElCheckItem::Paint(TCanvas& canvas) {
  if (!IsThemeApplied() && !Transparent() && !PaintImageForm(canvas)) canvas.FillRect(ClientRect(), Color());
  // taRightJustify puts the text to the right of the box, so the box is on the left; reading from
  // right to left swaps the sides.
  const bool box_right = UseRightToLeftReading() == (alignment_ == taRightJustify);
  const TSize size = PictureSize();
  // A caption with a line break has its box beside the first line, any other in the middle of the
  // height.
  const int line = Caption().find(u"\r\n") == TElFString::npos ? ClientHeight() : CalcLineHeight(false);
  // Both halves are rounded down: 17 / 2 - 13 / 2 = 2. A themed box on the right goes one pixel
  // lower in an odd height, here to 3.
  const int top = line / 2 - size.Height / 2 + (IsThemeApplied() && box_right ? ClientHeight() % 2 : 0);
  PaintBox(canvas, TRect::Of(box_right ? ClientWidth() - size.Width : 0, top, size.Width, size.Height));

  const int taken = size.Width + Gap;
  const int width = PaintText(canvas, box_right ? 0 : taken, ClientWidth() - (box_right ? taken : 0));
  if (!Focused() || Caption().empty() || !ShowFocusCue()) return;
  // PaintText answers the full width of the text, which may exceed the room it had, hence the min.
  TRect focus = TRect::Of(text_rect_.Left, text_rect_.Top, std::min(width, text_rect_.Width()), text_rect_.Height());
  // Grows by one pixel on each side and follows the text effect up or down.
  focus = focus.Shrunk(-1).Moved(0, TextDrawType() == tdtShadowed ? 1 : TextDrawType() == tdtRaised ? -1 : 0);
  // With the box on the right the text begins at 0 and the grown rectangle at -1; this brings it
  // back to 0.
  focus.Left += box_right;
  focus.Right += TextDrawType() == tdtShadowed;
  DrawFocusRect(canvas, focus * ClientRect());
}

void TElCheckItem::PaintBox(TCanvas& canvas, const TRect& box) {
  if (IsThemeApplied()) {
    const TRect clip = canvas.ClipRect();
    return void(ThemeService.DrawThemeBackground(Theme(), canvas, ThemePart(), ThemeState(), box, &clip));
  }
  // Moving off the control with the button held shows the box released, and coming back shows it
  // pressed again.
  const bool pushed = pressed_ && hot_;
  // Each state has a normal frame and one for disabled or pushed: a disabled checked box takes 2 *
  // 1 + 1 = 3.
  const int frame = 2 * ShownState() + (!Usable() || pushed);
  if (UsesGlyph()) return DrawGlyph(canvas, box, TRect::Of(frame * box.Width(), 0, box.Width(), box.Height()));
  if (UsesList()) return DrawListImage(canvas, box, *Images(), AlphaForImages(), frame);

  TLooks looks = !Usable() ? TLooks{lkDisabled} : pushed ? TLooks{lkPressed} : TLooks{};
  if (ShownState() != cbUnchecked) looks += {ShownState() == cbGrayed ? lkMixed : lkChecked};
  (IsRadio() ? DrawRadioButton : DrawCheckBox)(canvas, box.Left, box.Top, looks);
  // Flat draws its frame only while the control is idle, unless FlatAlways is set; MoneyFlat draws
  // it in every state and alone passes a line colour.
  const bool active = Focused() || hot_;
  if (MoneyFlat() || (flat_ && (flat_always_ || !(active || pressed_))))
    DrawFlatFrame(canvas, box, Usable() && !pressed_ ? clWindow : clBtnFace,
                  MoneyFlat() ? MoneyFlatColor(pressed_, active) : clNone);
}

void TElCheckItem::DrawGlyph(TCanvas& canvas, const TRect& box, const TRect& frame) {
  // Without an alpha channel the lower left pixel of the frame itself gives the transparent
  // colour, so it must not belong to the drawing.
  const TColor left_out = glyph_.HasAlpha() ? clNone : glyph_.Pixel(frame.Left, frame.Bottom - 1);
  DrawTransparentBitmapEx(canvas, glyph_, box.Left, box.Top, frame, left_out);
}

// Answers the text's own width.
int TElCheckItem::PaintText(TCanvas& canvas, int left, int right) {
  const bool themed_text = IsThemeApplied() && !IsHTML();
  canvas.Font.SetColor(CaptionColor(hot_ && !pressed_ && !IsThemeApplied() && !IsHTML()));
  TSize size;
  // When the theme cannot tell the extent, the size comes from TextSize below, but the text is
  // still drawn by the theme.
  if (TRect extent, room{left, 0, right, ClientHeight()};
      themed_text && !Failed(ThemeService.GetThemeTextExtent(Theme(), canvas, ThemePart(), ThemeState(), Caption(), 0,
                                                             &room, extent))) {
    size = {extent.Width(), extent.Height()};
  } else if (IsHTML()) {
    // The renderer draws this text, not the theme, so it has to be given the theme's colour.
    if (IsThemeApplied()) canvas.Font.SetColor(ThemeService.GetThemeSysColor(Theme(), COLOR_BTNTEXT));
    RendererWith(canvas.Font).Prepare(Caption(), 0, false);
    size = {LaidOut().TextWidth, LaidOut().TextHeight};
  } else {
    size = TextSize(true);
  }
  // As wide as the room, not the text, so that an ellipsis knows where to end; only the height is
  // the text's own, centred.
  text_rect_ = TRect::Of(left, (ClientHeight() - size.Height) / 2, right - left, size.Height);
  const unsigned flags = DT_VCENTER | (end_ellipsis_ ? DT_END_ELLIPSIS : 0) | (ShowAccelCue() ? 0 : DT_HIDEPREFIX);
  if (IsHTML())
    Renderer().Draw(canvas, {}, text_rect_);
  else if (themed_text)
    ThemeService.DrawThemeText(Theme(), canvas, ThemePart(), ThemeState(), Caption(), DT_VCENTER,
                               Usable() ? 0 : DTT_GRAYED, text_rect_);
  else if (Usable())
    DrawTextEffect(canvas, text_rect_, Caption(), TextDrawType(), flags);
  else
    DrawDisabledText(canvas, text_rect_, Caption(), flags);
  return size.Width;
}

// --- Mouse and keys --------------------------------------------------------------------------------------------------

void TElCheckItem::Click() {
  TBusy busy(this);
  // A click on a link replaces the toggling, the report and OnClick.
  if (ClickLink()) return;
  // The state changes before anyone is told, so handlers of the messages and of the click read the
  // new one.
  Toggle();
  TellChanged();
  inherited::Click();
}

void TElCheckItem::TellChanged() {
  TellTicked(*this);
  TMessage changed(CM_CHANGED);
  changed.Sender = this;
  Perform(changed);
  if (Parent()) Parent()->Perform(changed);
}

void TElCheckItem::PlayCheckSound() {
  if (sounds_) sounds_->Play(sound_);
}

void TElCheckItem::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  // A press on a link neither sinks the box nor takes the focus, which would check a radio button.
  if (LinkAt({x, y})) return;
  if (button == mbLeft) {
    // A destructor does this so that it also happens when TakeFocus raises. It runs at the end of
    // this block, before the inherited MouseDown.
    struct TEnd {
      TElCheckItem& Item;
      ~TEnd() { Item.pressed_ = Capture() == &Item, Item.Invalidate(); }  // over, if the focus was refused
    } end{*this};
    // Must come before TakeFocus: DoEnter of a radio button would otherwise click on the press
    // already.
    pressed_ = true;
    TakeFocus();
  }
  inherited::MouseDown(button, shift, x, y);
}

// The press is over before the click, whose handler may ask a question or raise.
void TElCheckItem::WndProc(TMessage& message) {
  const bool release = message.Kind == TMessage::MouseUp && message.Button == mbLeft;
  // Change stands first so that the press ends wherever the button is released; the sound needs a
  // press that began here and a release inside.
  if (release && Change(pressed_, false) && CanFocus() && ClientRect().Contains({message.X, message.Y}))
    PlayCheckSound();
  inherited::WndProc(message);
}

void TElCheckItem::MouseEnter() {
  Change(hot_, true);
  // Without the capture the press has ended elsewhere; with it the mouse has only come back during
  // the same press.
  if (Capture() != this) pressed_ = false;
  inherited::MouseEnter();
}

void TElCheckItem::MouseLeave() {
  Change(hot_, false);
  inherited::MouseLeave();
}

bool TElCheckItem::ChildKey(int key, TShiftState shift) {
  // With HandleDialogKeys Return and Escape are answered with false here and never reach the
  // inherited handling.
  return !(dialog_keys_ && (key == VK_RETURN || key == VK_ESCAPE)) && inherited::ChildKey(key, shift);
}

void TElCheckItem::KeyAction(int key, TShiftState shift) {
  // Space together with a modifier does nothing.
  if (key != VK_SPACE || !shift.Empty()) return;
  if (!IsRadio()) PlayCheckSound();
  Click();
}

// --- TElCheckBox -----------------------------------------------------------------------------------------------------

void TElCheckBox::SetState(TCheckBoxState state) {
  // While loading, cbGrayed is taken even if AllowGrayed has not been read yet; Loaded takes it
  // back if it stays forbidden.
  if (state != cbGrayed || allow_grayed_ || Is(csLoading)) Change(state_, state);
}

void TElCheckBox::Loaded() {
  inherited::Loaded();
  SetAllowGrayed(allow_grayed_);
}

void TElCheckBox::SetAllowGrayed(bool value) {
  allow_grayed_ = value;
  if (!value && state_ == cbGrayed) SetState(cbUnchecked);
}

void TElCheckBox::Toggle() {
  // The round is unchecked, grayed, checked, unchecked; without AllowGrayed the grayed step is
  // left out.
  SetState(state_ == cbChecked ? cbUnchecked : state_ == cbUnchecked && allow_grayed_ ? cbGrayed : cbChecked);
}

void TElCheckBox::DrawFlatFrame(TCanvas& canvas, const TRect& box, TColor fill, TColor money_flat) {
  // clNone stands for Flat without a line colour; MoneyFlat passes a real one.
  if (money_flat == clNone) return DrawFlatFrameAll(canvas, box, fill, false);
  DrawBorderStyle(canvas, box, money_flat, fill, AllSides, fbtTwoColors);
}

// --- TElRadioButton --------------------------------------------------------------------------------------------------

std::vector<TElRadioButton*> TElRadioButton::Group() const {
  std::vector<TElRadioButton*> group;
  // The group is the radio buttons with the same parent, this one included, in the parent's order.
  if (!Parent()) return group;
  for (TControl* control : Parent()->Controls())
    if (auto* radio = dynamic_cast<TElRadioButton*>(control)) group.push_back(radio);
  return group;
}

bool TElRadioButton::Check(bool value) {
  // False when nothing has changed, so SetChecked reports no repeated setting.
  if (!Change(checked_, value)) return false;
  SetTabStop(value);
  if (!value) return true;
  for (TElRadioButton* other : Group())
    if (other != this) other->Check(false), other->SetTabStop(false);  // Tab must not check what it passes
  return true;
}

void TElRadioButton::SetChecked(bool value) {
  // Only becoming checked is reported, and not while an action gives the state.
  if (Check(value) && value && !ClicksDisabled) TellChanged();
}

// Checks the button once more: those that the description has behind it must stop being a TabStop, too.
void TElRadioButton::Loaded() {
  inherited::Loaded();
  // Cleared first, or Change would find no difference and Check would stop before it reaches the
  // others.
  if (std::exchange(checked_, false)) Check(true);
}

// The focus checks the button, unless a press of the mouse has brought it: that one clicks when it is released.
void TElRadioButton::DoEnter() {
  if (!checked_ && !Pressed()) Click();
  inherited::DoEnter();
}

bool TElRadioButton::ChildKey(int key, TShiftState shift) {
  // The codes of the four arrow keys follow each other from VK_LEFT to VK_DOWN.
  if (key < VK_LEFT || key > VK_DOWN || !shift.Empty()) return inherited::ChildKey(key, shift);
  std::vector<TElRadioButton*> group = Group();
  // This button stays in the list even if it cannot take the focus, because the search below must
  // find it.
  std::erase_if(group, [this](auto* radio) { return radio != this && !radio->CanFocus(); });
  if (key == VK_LEFT || key == VK_UP) std::ranges::reverse(group);
  // The round closes at the ends: of A, B and C, Right on C leads to A, and Left on A, in the
  // reversed list, to C. Getting the focus then checks the button through DoEnter.
  const auto next = std::ranges::find(group, this) + 1;
  (next == group.end() ? group.front() : *next)->SetFocus();
  return true;
}

void TElRadioButton::DrawFlatFrame(TCanvas& canvas, const TRect& box, TColor fill, TColor money_flat) {
  // A quarter of each ring in a square of 12 pixels.
  constexpr TPoint inner[] = {{1, 4}, {1, 5}, {2, 2}, {2, 3}, {3, 2}, {4, 1}, {5, 1}};
  constexpr TPoint outer[] = {{0, 4}, {0, 5}, {1, 2}, {1, 3}, {2, 1}, {3, 1}, {4, 0}, {5, 0}};
  const auto ring = [&](std::span<const TPoint> quarter, TColor color) {
    for (TPoint point : quarter)
      for (int x : {point.X, 11 - point.X})
        for (int y : {point.Y, 11 - point.Y}) canvas.SetPixel(box.Left + x + 1, box.Top + y, color);
  };
  ring(inner, fill);
  ring(outer, money_flat);
}
