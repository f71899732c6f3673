#include "platform/widgets/buttons.h"

#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/graphics/text.h"
#include "platform/ui/action.h"
#include "platform/ui/form.h"
#include "platform/ui/notice.h"

PUBLISHED(TButton) {
  PROPERTY(TabStop, true);
  PROPERTY(Default, false);
  PROPERTY(Cancel, false);
  PROPERTY(ModalResult, 0);
}

PUBLISHED(TBitBtn) {}

PUBLISHED(TSpeedButton) {
  PROPERTY(ParentColor, false);
  OBJECT(Glyph);
  PROPERTY(GlyphPair, -1);
  PROPERTY(NumGlyphs);
  PROPERTY(Layout, blGlyphLeft);
  PROPERTY(Spacing, 4);
  PROPERTY(Margin, -1);
  PROPERTY(GroupIndex, 0);
  PROPERTY(AllowAllUp, false);
  PROPERTY(Down, false);
  UNSTORED(Checked);
  PROPERTY(Flat, false);
  PROPERTY(Transparent, true);
}

PUBLISHED(TCustomCheckBox) {
  PROPERTY(TabStop, true);
  PROPERTY(AllowGrayed, false);
  PROPERTY(State, cbUnchecked);
  UNSTORED(Checked);
  PROPERTY(Alignment, taRightJustify);
}

PUBLISHED(TCheckBox) {}
PUBLISHED(TRadioButton) { PROPERTY(TabStop, false); }

// --- TButton -----------------------------------------------------------------------------------------------

TButton::TButton(TComponent* owner) : TWinControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque} - TControlStyle{csAcceptsControls, csDoubleClicks});
  SetTabStop(true);
  SetBounds(0, 0, 75, 25);
}

void TButton::SetDefault(bool value) {
  default_ = value;
  TCustomForm* form = TopForm(this);
  TWinControl* focused = form ? form->ActiveControl() : nullptr;
  FocusChanged(focused);
}

// The button with the focus takes Enter over from the default one.
void TButton::FocusChanged(TWinControl* focused) {
  const bool active = dynamic_cast<TButton*>(focused) ? focused == this : default_;
  if (std::exchange(active_, active) != active || focused == this) Invalidate();
}

void TButton::Click() {
  SetPressed(false);  // the handler may open a dialog
  TCustomForm* form = ParentForm(this);
  if (form && modal_result_) form->SetModalResult(modal_result_);
  inherited::Click();
}

TLooks TButton::Looks() const {
  TLooks looks;
  if (!Enabled()) return {lkDisabled};
  if (hot_) looks += {lkHot};
  if (pressed_) looks += {lkPressed};
  if (Focused()) looks += {lkFocused};
  if (active_ && default_) looks += {lkDefault};
  return looks;
}

void TButton::Paint(TCanvas& canvas) {
  const TLooks looks = Looks();
  DrawPushButton(canvas, ClientRect(), looks);
  const bool plain = Font().Color() == clWindowText || looks.Has(lkDisabled) || looks.Has(lkHot);
  canvas.Font.SetColor(plain ? ButtonTextColor(looks) : Font().Color());
  DrawFace(canvas, ClientRect());
}

void TButton::DrawFace(TCanvas& canvas, const TRect& rect) {
  DrawText(canvas, Caption(), rect, {tfSingleLine, tfCenter, tfVCenter});
}

bool TButton::DialogKey(int key, TShiftState shift) {
  const bool wanted = (key == VK_RETURN && active_) || (key == VK_ESCAPE && cancel_);
  if (!wanted || !shift.Empty() || !Showing() || !CanFocus()) return inherited::DialogKey(key, shift);
  Click();
  return true;
}

bool TButton::DialogChar(char character) {
  if (!IsAccel(character, Caption()) || !Showing() || !CanFocus()) return false;
  Click();
  return true;
}

void TButton::SetPressed(bool value) {
  if (std::exchange(pressed_, value) != value) Invalidate();
}

void TButton::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) {
    bool focused = false;
    try {
      focused = TakeFocus();
    } catch (const std::exception&) {
      if (!cancel_) throw;
    }
    if (cancel_ && !focused && !Is(csDestroying)) {  // what is wrong in the field before goes with the form
      held_ = true;
      SetCapture(this);
    }
    SetPressed(Capture() == this);
  }
  inherited::MouseDown(button, shift, x, y);
}

void TButton::MouseMove(TShiftState shift, int x, int y) {
  if (Capture() == this) SetPressed(ClientRect().Contains({x, y}));
  inherited::MouseMove(shift, x, y);
}

void TButton::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) SetPressed(false);
  inherited::MouseUp(button, shift, x, y);
  if (button == mbLeft && std::exchange(held_, false) && ClientRect().Contains({x, y})) Click();
}

void TButton::MouseEnter() {
  hot_ = true;
  Invalidate();
  inherited::MouseEnter();
}

void TButton::MouseLeave() {
  hot_ = false;
  Invalidate();
  inherited::MouseLeave();
}

void TButton::KeyAction(int key, TShiftState) {
  if (key != VK_SPACE) return;
  held_ = true;
  SetPressed(true);
}

void TButton::KeyUp(int& key, TShiftState shift) {
  inherited::KeyUp(key, shift);
  if (key == VK_SPACE && std::exchange(held_, false)) Click();
}

void TButton::FocusLost() {
  held_ = false;
  SetPressed(false);
  Invalidate();
}

// --- TButtonFace -------------------------------------------------------------------------------------------

void TButtonFace::CountGlyphs() {
  const int width = Glyph.Width(), height = Glyph.Height();
  if (height > 0 && width % height == 0) NumGlyphs = width / height <= 4 ? width / height : 1;
}

void TButtonFace::Draw(TCanvas& canvas, const TRect& rect, const std::string& caption, TButtonState state) const {
  const TSize glyph =
      Glyph.Empty() ? TSize{} : TSize{Pair >= 0 ? Glyph.Height() : Glyph.Width() / NumGlyphs, Glyph.Height()};
  const TSize text = caption.empty() ? TSize{} : CalcText(canvas.Font, caption, 0, {tfSingleLine});
  const bool both = glyph.Width && text.Width, across = Layout == blGlyphLeft || Layout == blGlyphRight;
  const int room = across ? rect.Width() : rect.Height();
  const int needed = across ? glyph.Width + text.Width : glyph.Height + text.Height;
  int spacing = both ? Spacing : 0, margin = Margin;
  if (spacing < 0) spacing = margin < 0 ? (room - needed) / 3 : (room - margin - needed) / 2;
  if (margin < 0) margin = (room - needed - spacing) / 2;

  // Glyph and caption follow each other one way, and stand in the middle the other way.
  const int glyph_length = across ? glyph.Width : glyph.Height, text_length = across ? text.Width : text.Height;
  const bool glyph_first = Layout == blGlyphLeft || Layout == blGlyphTop;
  const int glyph_at = glyph_first ? margin : room - margin - glyph_length;
  const int text_at = glyph_first ? glyph_at + glyph_length + spacing : glyph_at - spacing - text_length;
  auto place = [&](int at, TSize size) {
    return across ? TRect::Of(rect.Left + at, rect.Top + (rect.Height() - size.Height) / 2, size.Width, size.Height)
                  : TRect::Of(rect.Left + (rect.Width() - size.Width) / 2, rect.Top + at, size.Width, size.Height);
  };
  if (glyph.Width) {
    const int wanted = static_cast<int>(state);
    int number = wanted < NumGlyphs ? wanted : state == bsExclusive && NumGlyphs > 2 ? 2 : 0;
    if (Pair >= 0) number = 2 * Pair + (state == bsDisabled);
    TBitmap picture = Glyph.Part(TRect::Of(number * glyph.Width, 0, glyph.Width, glyph.Height));
    if (!picture.HasAlpha() && picture.TransparentColor() == clNone) picture.SetTransparentColor(clDefault);
    if (state == bsDisabled && number == 0) picture = picture.Disabled();
    const TRect at = place(glyph_at, glyph);
    canvas.Draw(at.Left, at.Top, picture);
  }
  if (text.Width) DrawText(canvas, caption, place(text_at, text), {tfSingleLine, tfNoClip});
}

// --- TBitBtn -----------------------------------------------------------------------------------------------

void TBitBtn::DrawFace(TCanvas& canvas, const TRect& rect) {
  const TLooks looks = Looks();
  Face.Draw(canvas, rect, Caption(), looks.Has(lkDisabled) ? bsDisabled : looks.Has(lkPressed) ? bsDown : bsUp);
}

// --- TSpeedButton ------------------------------------------------------------------------------------------

TSpeedButton::TSpeedButton(TComponent* owner) : TGraphicControl(owner) {
  SetControlStyle({csCaptureMouse, csDoubleClicks});
  SetColor(clBtnFace);
  face_.Glyph.OnChange = {this, &TSpeedButton::GlyphChanged};
  SetBounds(0, 0, 23, 22);
}

void TSpeedButton::GlyphChanged(TObject*) {
  face_.CountGlyphs();
  Invalidate();
}

void TSpeedButton::SetNumGlyphs(int count) {
  face_.NumGlyphs = std::clamp(count, 1, 4);
  Invalidate();
}

void TSpeedButton::SetMargin(int margin) {
  if (margin < -1) return;
  face_.Margin = margin;
  Invalidate();
}

template <class F>
void TSpeedButton::ForGroup(F&& call) {
  if (!group_ || !Parent()) return;
  for (TControl* control : Parent()->Controls())
    if (auto* button = dynamic_cast<TSpeedButton*>(control); button && button != this && button->group_ == group_)
      call(*button);
}

void TSpeedButton::SetGroupIndex(int group) {
  group_ = group;
  if (!group_) down_ = false;
  ForGroup([&](TSpeedButton& other) { allow_all_up_ = other.allow_all_up_; });
  Invalidate();
}

void TSpeedButton::SetAllowAllUp(bool value) {
  allow_all_up_ = value;
  ForGroup([&](TSpeedButton& other) { other.allow_all_up_ = value; });
}

void TSpeedButton::SetDown(bool value) {
  value = value && group_;
  if (value == down_ || (down_ && !allow_all_up_ && group_)) return;
  down_ = value;
  if (down_) {
    ForGroup([this](TSpeedButton& other) {
      const bool released = std::exchange(other.down_, false);
      if (released && other.Action() && other.Action() != Action()) other.Action()->SetChecked(false);
      other.Invalidate();
    });
  }
  Invalidate();
}

void TSpeedButton::SetChecked(bool value) {
  if (group_ && allow_all_up_) SetDown(value);
}

void TSpeedButton::SetTransparent(bool value) {
  transparent_ = value;
  SetControlStyle(value ? ControlStyle() - TControlStyle{csOpaque} : ControlStyle() + TControlStyle{csOpaque});
  Invalidate();
}

TButtonState TSpeedButton::State() const {
  if (!Enabled()) return bsDisabled;
  if (dragging_ && inside_) return bsDown;
  return down_ ? bsExclusive : bsUp;
}

void TSpeedButton::Paint(TCanvas& canvas) {
  const TButtonState state = State();
  const bool pressed = state == bsDown || state == bsExclusive;
  TLooks looks;
  if (state == bsDisabled) looks += {lkDisabled};
  if (pressed) looks += {lkPressed};
  if (hot_) looks += {lkHot};
  if (!transparent_) canvas.FillRect(ClientRect(), Color());
  if (flat_)
    DrawSpeedButton(canvas, ClientRect(), looks);
  else
    DrawPushButton(canvas, ClientRect(), looks);
  if (Font().Color() == clWindowText || state == bsDisabled) canvas.Font.SetColor(ButtonTextColor(looks));
  face_.Draw(canvas, ClientRect(), Caption(), state);
}

bool TSpeedButton::DialogChar(char character) {
  if (!IsAccel(character, Caption()) || !Enabled() || !Showing()) return false;
  Click();
  return true;
}

void TSpeedButton::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  if (button != mbLeft || !Enabled()) return;
  dragging_ = inside_ = true;
  Invalidate();
}

void TSpeedButton::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  if (!dragging_) return;
  const bool inside = ClientRect().Contains({x, y}) && Capture() == this;
  if (std::exchange(inside_, inside) != inside) Invalidate();
}

void TSpeedButton::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  if (button != mbLeft || !std::exchange(dragging_, false)) return;
  Invalidate();
  if (!ClientRect().Contains({x, y}) || !Enabled()) return;
  if (group_) SetDown(!down_);
  Click();
}

void TSpeedButton::MouseEnter() {
  hot_ = true;
  Invalidate();
  inherited::MouseEnter();
}

void TSpeedButton::MouseLeave() {
  hot_ = false;
  Invalidate();
  inherited::MouseLeave();
}

void TSpeedButton::DblClick() {
  if (down_) inherited::DblClick();
}

void TSpeedButton::EnabledChanged() {
  inherited::EnabledChanged();
  if (!Enabled()) dragging_ = false;
}

// --- TCustomCheckBox ---------------------------------------------------------------------------------------

TCustomCheckBox::TCustomCheckBox(TComponent* owner) : TWinControl(owner) {
  SetControlStyle(ControlStyle() - TControlStyle{csAcceptsControls, csClickEvents, csDoubleClicks});
  SetTabStop(true);
  SetBounds(0, 0, 97, 17);
}

void TCustomCheckBox::SetState(TCheckBoxState state) {
  if (std::exchange(state_, state) == state) return;
  Invalidate();
  TellTicked(*this);
  if (!ClicksDisabled && !Is(csLoading)) Click();
}

void TCustomCheckBox::Toggle() {
  switch (state_) {
    case cbUnchecked: return SetState(allow_grayed_ ? cbGrayed : cbChecked);
    case cbChecked: return SetState(cbUnchecked);
    case cbGrayed: return SetState(cbChecked);
  }
}

TLooks TCustomCheckBox::Looks() const {
  TLooks looks;
  if (state_ == cbChecked) looks += {lkChecked};
  if (state_ == cbGrayed) looks += {lkMixed};
  if (!Enabled()) return looks + TLooks{lkDisabled};
  if (hot_) looks += {lkHot};
  if (held_ || (mouse_down_ && hot_)) looks += {lkPressed};
  if (Focused()) looks += {lkFocused};
  return looks;
}

void TCustomCheckBox::DrawBox(TCanvas& canvas, int x, int y, TLooks looks) {
  DrawCheckBox(canvas, x, y, looks);
  if (looks.Has(lkHot)) canvas.Font.SetColor(ButtonTextColor({lkHot}));
}

void TCustomCheckBox::Paint(TCanvas& canvas) {
  const TLooks looks = Looks();
  const bool text_right = SideOf(alignment_) != taLeftJustify;
  const int y = (ClientHeight() - 13) / 2;
  DrawBox(canvas, text_right ? 1 : ClientWidth() - 15, y, looks);
  const TSize size = CalcText(canvas.Font, Caption(), 0, {tfSingleLine});
  const TRect text = TRect::Of(text_right ? 18 : 1, (ClientHeight() - size.Height) / 2, size.Width, size.Height);
  DrawText(canvas, Caption(), text, {tfSingleLine, tfNoClip});
  if (looks.Has(lkFocused) && !Caption().empty())
    DrawFocusRect(canvas, TRect::Of(text.Left - 2, y - 2, text.Width() + 4, 17), clWindowText);
}

bool TCustomCheckBox::DialogChar(char character) {
  if (!IsAccel(character, Caption()) || !Showing() || !CanFocus()) return false;
  SetFocus();
  if (Focused()) Toggle();
  return true;
}

void TCustomCheckBox::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) {
    TakeFocus();
    mouse_down_ = Capture() == this;
  }
  Invalidate();
  inherited::MouseDown(button, shift, x, y);
}

void TCustomCheckBox::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  if (button != mbLeft || !std::exchange(mouse_down_, false)) return;
  Invalidate();
  if (InToggleArea(x, y)) Toggle();
}

void TCustomCheckBox::MouseEnter() {
  hot_ = true;
  Invalidate();
  inherited::MouseEnter();
}

void TCustomCheckBox::MouseLeave() {
  hot_ = false;
  Invalidate();
  inherited::MouseLeave();
}

void TCustomCheckBox::KeyAction(int key, TShiftState) {
  if (key != VK_SPACE) return;
  held_ = true;
  Invalidate();
}

void TCustomCheckBox::KeyUp(int& key, TShiftState shift) {
  inherited::KeyUp(key, shift);
  if (key != VK_SPACE || !std::exchange(held_, false)) return;
  Invalidate();
  Toggle();
}

void TCustomCheckBox::FocusLost() {
  held_ = mouse_down_ = false;
  Invalidate();
}

// --- TRadioButton ------------------------------------------------------------------------------------------

TRadioButton::TRadioButton(TComponent* owner) : TCustomCheckBox(owner) { SetTabStop(false); }

void TRadioButton::SetState(TCheckBoxState state) {
  SetTabStop(state == cbChecked);
  if (state == cbChecked && Parent()) {
    for (TControl* control : std::vector(Parent()->Controls()))
      if (auto* other = dynamic_cast<TRadioButton*>(control); other && other != this) other->SetChecked(false);
  }
  const TMeanwhile quiet(ClicksDisabled, ClicksDisabled || state != cbChecked);
  inherited::SetState(state);
}

void TRadioButton::DrawBox(TCanvas& canvas, int x, int y, TLooks looks) { DrawRadioButton(canvas, x, y, looks); }

bool TRadioButton::ChildKey(int key, TShiftState shift) {
  if (key >= VK_LEFT && key <= VK_DOWN && shift.Empty()) return false;
  return inherited::ChildKey(key, shift);
}

void TRadioButton::KeyAction(int key, TShiftState shift) {
  if (key < VK_LEFT || key > VK_DOWN || !Parent()) return inherited::KeyAction(key, shift);
  std::vector<TRadioButton*> all;
  for (TControl* control : Parent()->Controls())
    if (auto* button = dynamic_cast<TRadioButton*>(control); button && (button == this || button->CanFocus()))
      all.push_back(button);
  std::stable_sort(all.begin(), all.end(), [](auto* a, auto* b) { return a->TabOrder() < b->TabOrder(); });
  const std::size_t at = static_cast<std::size_t>(std::find(all.begin(), all.end(), this) - all.begin());
  const bool forward = key == VK_RIGHT || key == VK_DOWN;
  TRadioButton* next = all[(at + (forward ? 1 : all.size() - 1)) % all.size()];
  if (next == this) return;
  next->SetFocus();
  if (next->Focused()) next->SetChecked(true);
}
