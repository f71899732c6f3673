#include "controls/chrome/menu_item.h"

#include "controls/chrome/menu_bar.h"
#include "controls/chrome/popup_menu.h"
#include "platform/core/clock.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"

PUBLISHED(TCoolItem) {
  PROPERTY(AutoAdjust, true);
  PROPERTY(ParentAutoAdjust, true);
  PROPERTY(ParentEnabled, true);
  PROPERTY(FontsMatch, true);
  OBJECT(SelectedFont);
  PROPERTY(SelectedColor, clHighlight);
  PROPERTY(SelectedFrameColor, RGB(112, 112, 153));
  PROPERTY(Transparent, false);
  PROPERTY(Id, std::u16string());
  EVENT(OnMeasure);
  EVENT(OnPaint);
}

PUBLISHED(TCoolItemStandard) {
  PROPERTY(Checked, false);
  PROPERTY(RadioItem, false);
  PROPERTY(GroupIndex, 0);
  PROPERTY(ShortCut, scNone);
  PROPERTY(HideUnused, false);
  PROPERTY(HideDelay, 259'200'000);
}

PUBLISHED(TCoolItem95) {
  OBJECT(Glyph);
  PROPERTY(NumGlyphs, 1);
  PROPERTY(ImageIndex, -1);
  PROPERTY(XPEffect, false);
}

PUBLISHED(TCoolItem2000) {
  PROPERTY(CheckedDefault, true);
  PROPERTY(NoPattern, false);
}

PUBLISHED(TCoolItemHidden2000) {}

std::int64_t MenuRunTime() {
  static const std::int64_t start = TickCount();
  return TickCount() - start;
}

TCoolItem::TCoolItem(TComponent* owner) : TGraphicControl(owner), last_used_(MenuRunTime()) {
  selected_font_.OnChange = {this, &TCoolItem::SelectedFontChanged};
  CopyFont();
  SetBounds(0, 0, 126, 18);
}

// --- The window around it --------------------------------------------------------------------------------------

TCoolWindow* TCoolItem::Window() const { return dynamic_cast<TCoolWindow*>(Parent()); }
TCoolWindowPopup* TCoolItem::PopupWindow() const { return dynamic_cast<TCoolWindowPopup*>(Parent()); }
TCoolWindowMain* TCoolItem::BarWindow() const { return dynamic_cast<TCoolWindowMain*>(Parent()); }

int TCoolItem::GetItemIndex() const {
  if (!Window()) return -1;
  const auto items = Window()->Items();
  return static_cast<int>(std::find(items.begin(), items.end(), this) - items.begin());
}

void TCoolItem::SetParent(TWinControl* parent) {
  TCoolWindow* before = Window();
  if (parent == Parent()) return;
  inherited::SetParent(parent);
  if (before) before->ItemChanged();
  if (!parent) return;
  if (!Window())
    throw EInvalidOperation("Parent of " + std::string(ClassName()) + " must be TCoolWindow or its descendant");
  if (parent_auto_adjust_) auto_adjust_ = Window()->AutoAdjust();
  UpdateDimensions();
}

void TCoolItem::SetName(const std::string& name) {
  std::string free = name;
  while (Owner() && !free.empty() && Owner()->FindComponent(free) && Owner()->FindComponent(free) != this) free += "a";
  inherited::SetName(free);
}

void TCoolItem::Loaded() {
  inherited::Loaded();
  UpdateDimensions();
}

bool TCoolItem::Stores(std::string_view property) const {
  if (property == "AutoAdjust") return !parent_auto_adjust_;
  if (property == "SelectedFont") return !fonts_match_;
  return inherited::Stores(property);
}

// --- Selection -------------------------------------------------------------------------------------------------

void TCoolItem::SetSelected(bool value) {
  if (value == selected_) return;
  selected_ = value;
  Invalidate();
  if (value && Window()) Window()->TellSelected(this);
  if (!popup_) return;
  if (value)
    popup_->timer_->SetEnabled(false);
  else if (popup_->Shown())
    popup_->CloseSoon();
}

bool TCoolItem::SelectByKey(int) { return false; }

void TCoolItem::MouseEnter() {
  under_mouse_ = true;
  if (TCoolItem* other = Window() ? Window()->GetSelectedItem() : nullptr; other && other != this)
    other->SetSelected(false);
  SetSelected(SelectedByMouse());
  inherited::MouseEnter();
}

// On the way into its menu an item stays selected. The menu closes soon, unless the mouse arrives there.
void TCoolItem::MouseLeave() {
  under_mouse_ = false;
  if (!StaysSelected()) {
    if (selected_ && popup_ && popup_->Shown())
      popup_->CloseSoon();
    else
      SetSelected(false);
  }
  inherited::MouseLeave();
}

// A drop-down hears of the mouse in its items, too.
void TCoolItem::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  if (TCoolWindowPopup* menu = PopupWindow()) menu->OnMouseDown(menu, button, shift, x + Left(), y + Top());
}

void TCoolItem::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  if (TCoolWindowPopup* menu = PopupWindow()) menu->OnMouseMove(menu, shift, x + Left(), y + Top());
}

void TCoolItem::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  if (TCoolWindowPopup* menu = PopupWindow()) menu->OnMouseUp(menu, button, shift, x + Left(), y + Top());
}

void TCoolItem::Click() {
  TBusy busy(this);
  last_used_ = MenuRunTime();
  inherited::Click();
}

// --- Settings --------------------------------------------------------------------------------------------------

void TCoolItem::CopyFont() {
  copying_font_ = true;
  selected_font_ = Font();
  selected_font_.SetColor(selected_text_);
  copying_font_ = false;
}

void TCoolItem::SetSelectedText(TColor color) {
  selected_text_ = color;
  CopyFont();
}

void TCoolItem::FontChanged() {
  if (fonts_match_) CopyFont();
  inherited::FontChanged();
  UpdateDimensions();
}

void TCoolItem::SelectedFontChanged(TObject*) {
  if (copying_font_) return;
  fonts_match_ = false;
  UpdateDimensions();
}

void TCoolItem::SetFontsMatch(bool value) {
  fonts_match_ = value;
  FontChanged();
}

void TCoolItem::SetChecked(bool value) {
  if (value == checked_) return;
  checked_ = value;
  TurnSiblingsOff();
  UpdateDimensions();
}

void TCoolItem::SetRadioItem(bool value) {
  if (value == radio_item_) return;
  radio_item_ = value;
  TurnSiblingsOff();
  UpdateDimensions();
}

void TCoolItem::SetGroupIndex(int group) {
  if (group == group_index_) return;
  group_index_ = group;
  TurnSiblingsOff();
  UpdateDimensions();
}

void TCoolItem::TurnSiblingsOff() {
  if (!checked_ || !radio_item_ || !Window()) return;
  for (TCoolItem* other : Window()->Items())
    if (other != this && other->checked_ && other->radio_item_ && other->group_index_ == group_index_)
      other->SetChecked(false);
}

void TCoolItem::SetAutoAdjust(bool value) {
  if (value == auto_adjust_) return;
  auto_adjust_ = value;
  parent_auto_adjust_ = false;
  UpdateDimensions();
}

void TCoolItem::SetParentAutoAdjust(bool value) {
  parent_auto_adjust_ = value;
  if (value && Window()) Remeasure(auto_adjust_, Window()->AutoAdjust());
}

void TCoolItem::SetParentEnabled(bool value) {
  parent_enabled_ = value;
  if (value && Window()) SetEnabled(Window()->Enabled());
}

bool TCoolItem::IsHiddenNow() const { return hide_unused_ ? MenuRunTime() - last_used_ > hide_delay_ : hidden_; }

// --- Measuring -------------------------------------------------------------------------------------------------

const TItemDimensions& TCoolItem::GetDimensions() const {
  return Window() && Window()->AutoAdjust() ? Window()->Dimensions() : dimensions_;
}

void TCoolItem::UpdateDimensions() {
  Invalidate();
  if (!Window() || Is(csLoading) || Is(csDestroying)) return;
  TItemDimensions measured;
  Measure(measured);
  dimensions_ = measured;
  Window()->ItemChanged();
}

void TCoolItem::Measure(TItemDimensions& dimensions) { OnMeasure(this, dimensions); }

void TCoolItem::MeasureText(TItemDimensions& dimensions) {
  const TSize text = CalcText(Font(), Caption(), 0, {tfSingleLine});
  dimensions.TextWidth = text.Width;
  dimensions.TextHeight = text.Height;
  if (short_cut_ == scNone) return;
  const TSize key = CalcText(Font(), ShortCutToText(short_cut_), 0, {tfSingleLine});
  dimensions.ShortCutWidth = key.Width;
  dimensions.ShortCutHeight = key.Height;
}

bool TCoolItem::MeasureGlyph(TItemDimensions& dimensions) {
  const TImageList* images = Window() ? Window()->Images() : nullptr;
  if (images && image_index_ >= 0 && image_index_ < images->Count()) {
    dimensions.GlyphWidth = images->Width();
    dimensions.GlyphHeight = images->Height();
  } else if (TGlyph* glyph = OwnGlyph(); glyph && !glyph->Empty()) {
    dimensions.GlyphWidth = glyph->Width();
    dimensions.GlyphHeight = glyph->Height();
  } else {
    return false;
  }
  return true;
}

void TCoolItem::TextChanged() {
  inherited::TextChanged();
  UpdateDimensions();
}

void TCoolItem::VisibleChanged() {
  inherited::VisibleChanged();
  if (!Visible()) under_mouse_ = selected_ = false;
  UpdateDimensions();
}

// --- Sub-menus -------------------------------------------------------------------------------------------------

TPoint TCoolItem::GetPopupPoint() const {
  TPoint at = Parent()->ClientToScreen({Left() + Width(), Top() - 3});
  if (at.X + popup_->Width() > Screen().Width())
    at.X = std::max(at.X - popup_->Width() - Parent()->ClientWidth(), 0);
  if (at.Y + popup_->Height() > Screen().Height()) at.Y = std::max(at.Y - popup_->Height() + Height() + 3, 0);
  return at;
}

void TCoolItem::OpenMenu() {
  if (!popup_ || popup_->Shown()) return;
  if (TCoolItem* other = Window()->GetSelectedItem(); other && other != this) other->SetSelected(false);
  SetSelected(true);
  popup_->UpdateHiddenItems();
  const TPoint at = GetPopupPoint();
  popup_->Popup(at.X, at.Y);
}

// --- Painting --------------------------------------------------------------------------------------------------

void TCoolItem::Paint(TCanvas& canvas) {
  // What lies half behind the edge of a drop-down is left out.
  const bool in_view = !PopupWindow() || (Top() >= 0 && Top() + Height() <= Parent()->ClientHeight());
  if (Window() && in_view) PaintItem(canvas);
  OnPaint(this, canvas);
}

void TCoolItem::TakeFont(TCanvas& canvas) const {
  canvas.Font = Highlighted() ? selected_font_ : const_cast<TCoolItem*>(this)->Font();
  if (!Enabled()) canvas.Font.SetColor(clGrayText);
}

void TCoolItem::BeginPaint(TCanvas& canvas) const {
  const TRect rect = ClientRect();
  TakeFont(canvas);
  if (xp_effect_) {
    PaintBand(canvas);
    if (Highlighted()) PaintBox(canvas, {rect.Left + 2, rect.Top, rect.Right - 2, rect.Bottom});
  } else if (Highlighted()) {
    canvas.FillRect(rect, selected_color_);
  } else if (!transparent_) {
    canvas.FillRect(rect, Color());
  }
  if (selected_ && !Enabled()) canvas.FrameRect(rect, selected_color_);
}

void TCoolItem::PaintBand(TCanvas& canvas) const {
  if (transparent_) return;
  constexpr int band = 24;
  canvas.FillRect({0, 0, band, Height()}, RGB(220, 217, 209));
  canvas.FillRect({band, 0, Width(), Height()}, IsHiddenNow() ? RGB(240, 240, 240) : Color());
}

void TCoolItem::PaintBox(TCanvas& canvas, const TRect& rect) const {
  canvas.FillRect(rect, selected_color_);
  canvas.FrameRect(rect, selected_frame_color_);
}

TRect TCoolItem::PaintHiddenEdges(TCanvas& canvas, TRect rect) const {
  const auto items = Window()->Items();
  const int index = GetItemIndex();
  auto hidden = [&](int step) {
    for (int i = index + step; i >= 0 && i < static_cast<int>(items.size()); i += step)
      if (const TCoolItem* item = items[static_cast<std::size_t>(i)]; item->Visible()) return item->IsHiddenNow();
    return false;
  };
  TSides sides;
  if (!hidden(-1)) sides += {siTop};
  if (!hidden(1)) sides += {siBottom};
  return DrawEdge(canvas, rect, edSunkenOuter, sides);
}

TBitmap TCoolItem::GetItemGlyph() {
  const TCoolWindow& window = *Window();
  if (TBitmap image; !Enabled() && window.DisabledImages() && window.DisabledImages()->GetBitmap(image_index_, image))
    return image;
  if (TBitmap image; window.Images() && window.Images()->GetBitmap(image_index_, image))
    return Enabled() ? image : image.Disabled();
  TGlyph* glyph = OwnGlyph();
  return glyph ? glyph->Image(Enabled()) : TBitmap();
}

// --- Entries of a drop-down ------------------------------------------------------------------------------------

bool TCoolItemStandard::SelectByKey(int) {
  if (!Visible()) return false;
  if (TCoolItem* other = Window()->GetSelectedItem(); other && other != this) other->SetSelected(false);
  SetSelected(true);
  if (TCoolWindowPopup* menu = PopupWindow()) menu->ScrollInView(*this);
  return true;
}

void TCoolItemStandard::MouseEnter() {
  inherited::MouseEnter();
  if (Enabled() && CoolWindowPopupName() && !CoolWindowPopupName()->Shown()) THookList::All().Wait(this, 500);
}

void TCoolItemStandard::Waited() {
  if (Selected()) OpenMenu();
}

void TCoolItemStandard::Click() {
  TCoolWindowPopup* menu = PopupWindow();
  if (Enabled() && menu && menu->Shown()) {
    if (CoolWindowPopupName())
      OpenMenu();
    else
      THookList::All().CloseAll();
  }
  inherited::Click();
}

// Whoever presses an item and lets go elsewhere has changed her mind.
void TCoolItemStandard::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  TCoolWindowPopup *menu = PopupWindow(), *below = CoolWindowPopupName();
  if (button == mbLeft && !ClientRect().Contains({x, y}) && menu && menu->Shown() && !(below && below->Shown()))
    THookList::All().CloseAll();
}

void TCoolItemStandard::MeasureCheck(TItemDimensions& dimensions) {
  if (!Checked()) return;
  dimensions.GlyphWidth = std::max(dimensions.GlyphWidth, 16);
  dimensions.GlyphHeight = std::max(dimensions.GlyphHeight, 16);
  TCoolWindowPopup* menu = PopupWindow();
  if (!menu || menu->GlyphFor(*this).Empty()) return;
  dimensions.GlyphWidth = std::max(dimensions.GlyphWidth, menu->GlyphFor(*this).Width());
  dimensions.GlyphHeight = std::max(dimensions.GlyphHeight, menu->GlyphFor(*this).Height());
}

void TCoolItemStandard::TakeCheck(TItemContent& content) const {
  if (TCoolWindowPopup* menu = PopupWindow()) content.Picture = menu->GlyphFor(*this).Image(Enabled());
  content.Sign = RadioItem() ? msBullet : msCheck;
}

void TCoolItemStandard::Measure(TItemDimensions& dimensions) {
  MeasureText(dimensions);
  MeasureCheck(dimensions);
  dimensions.TextSpace = 18;
  dimensions.ShortCutSpace = 10;
  dimensions.VertSpace = 5;
  dimensions.ItemHeight = std::max(dimensions.GlyphHeight, dimensions.TextHeight) + 2 * dimensions.VertSpace;
  inherited::Measure(dimensions);
}

TItemContent TCoolItemStandard::Content() const {
  TItemContent content;
  content.Rect = ClientRect();
  content.Caption = Caption();
  content.ShortCut = ShortCutToText(ShortCut());
  content.Enabled = Enabled();
  content.Arrow = CoolWindowPopupName();
  content.PictureWidth = GetDimensions().GlyphWidth;
  return content;
}

void TCoolItemStandard::PaintItem(TCanvas& canvas) {
  BeginPaint(canvas);
  TItemContent content = Content();
  content.Spacing = 4;
  content.Rect.Left += GetDimensions().TextSpace;
  content.PictureWidth = 0;
  if (Checked()) {  // the sign stands before the text, which stays where it is
    TakeCheck(content);
    content.PictureWidth = content.Picture.Empty() ? 16 : content.Picture.Width();
    content.Rect.Left -= content.PictureWidth + content.Spacing;
  }
  DrawItemContent(canvas, content);
}

// --- Entries with pictures -------------------------------------------------------------------------------------

TCoolItem95::TCoolItem95(TComponent* owner) : TCoolItemStandard(owner) {
  glyph_.OnChange = [this](TObject*) { UpdateDimensions(); };
}

void TCoolItem95::Measure(TItemDimensions& dimensions) {
  MeasureText(dimensions);
  if (!MeasureGlyph(dimensions)) dimensions.GlyphWidth = 16;
  MeasureCheck(dimensions);
  dimensions.GlyphSpace = 4;
  dimensions.TextSpace = 12;
  dimensions.ShortCutSpace = 10;
  dimensions.VertSpace = dimensions.TextHeight < dimensions.GlyphHeight ? 1 : 6;
  dimensions.ItemHeight = std::max(dimensions.GlyphHeight, dimensions.TextHeight) + 2 * dimensions.VertSpace;
  TCoolItem::Measure(dimensions);
}

void TCoolItem95::PaintItem(TCanvas& canvas) {
  BeginPaint(canvas);
  TItemContent content = Content();
  if (Checked())
    TakeCheck(content);
  else
    content.Picture = GetItemGlyph();
  DrawItemContent(canvas, content);
}

void TCoolItem2000::PaintItem(TCanvas& canvas) {
  TItemContent content = Content();
  if (Checked() && checked_default_)
    TakeCheck(content);
  else
    content.Picture = GetItemGlyph();
  const bool picture = Checked() || !content.Picture.Empty();
  if (picture) content.Frame = Checked() ? edSunkenOuter : Highlighted() ? edRaisedInner : edNone;
  content.Checker = Checked() && !Selected();

  BeginPaint(canvas);
  if (!XPEffect()) {
    const TRect rect = ClientRect();
    const int column = picture ? 2 * GetDimensions().GlyphSpace + GetDimensions().GlyphWidth : 0;
    const TRect behind{rect.Left, rect.Top, Highlighted() ? rect.Left + column : rect.Right, rect.Bottom};
    const bool hidden = IsHiddenNow();
    if (hidden && !no_pattern_)
      FillCheckerPattern(canvas, behind);
    else if (!Transparent())
      canvas.FillRect(behind, Color());
    if (hidden) PaintHiddenEdges(canvas, {rect.Left + 1, rect.Top, rect.Right - 1, rect.Bottom});
  }
  DrawItemContent(canvas, content);
}
