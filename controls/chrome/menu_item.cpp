/*
 * Gives the entries of menu windows their behaviour: how they are selected, clicked, dragged,
 * measured and painted, in a base class and kinds that build on it. A change of looks ends in
 * Invalidate, while a change of size ends in UpdateDimensions, which measures the item and tells
 * its window. Measuring runs through the virtual Measure, where a kind fills in its figures before
 * the base fires OnMeasure. Painting runs from Paint to the virtual PaintItem, which reads the
 * figures back through GetDimensions. The mouse leads from MouseEnter through Hovered to
 * SetSelected, whose flag decides the highlight, the status hint and what becomes of an open
 * sub-menu.
 */
#include "controls/chrome/menu_item.h"

#include "controls/chrome/customizer.h"
#include "controls/chrome/menu_bar.h"
#include "controls/chrome/menu_layout.h"
#include "controls/chrome/menu_usage.h"
#include "controls/chrome/popup_menu.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/hint.h"
#include "platform/ui/message.h"

PUBLISHED(TCoolItem) {
  UNSTORED(About);
  UNSTORED(CoolWindowPopupName);
  // Published through Available, not Visible(): an item that is merely put away for want of use
  // would otherwise be described as made invisible by the program.
  publisher.Property<&Self::Available, &Self::SetVisible>("Visible", true);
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
  EVENT(OnMouseEnter);
  EVENT(OnMouseLeave);
}

PUBLISHED(TCoolItemStandard) {
  PROPERTY(Checked, false);
  PROPERTY(RadioItem, false);
  PROPERTY(GroupIndex, 0);
  PROPERTY(ShortCut, scNone);
  PROPERTY(HideUnused, false);
  // 259'200'000 ms are 72 hours, so three days of running time. The initial value of hide_delay_
  // is the same number.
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

// A new item counts as used just now, so with HideUnused it does not vanish before its delay has
// passed once.
TCoolItem::TCoolItem(TComponent* owner) : TGraphicControl(owner), last_used_(MenuRunTime()) {
  selected_font_.OnChange = {this, &TCoolItem::SelectedFontChanged};
  glyph_.OnChange = [this](TObject*) { UpdateDimensions(); };
  CopyFont();
  SetBounds(0, 0, 126, 18);
}

// --- The window around it --------------------------------------------------------------------------------------

TCoolWindow* TCoolItem::GetCoolWindow() const { return dynamic_cast<TCoolWindow*>(Parent()); }
TCoolWindowPopup* TCoolItem::GetPopupWindow() const { return dynamic_cast<TCoolWindowPopup*>(Parent()); }
TCoolWindowMain* TCoolItem::GetMainWindow() const { return dynamic_cast<TCoolWindowMain*>(Parent()); }
TCoolWindowCustomizer* TCoolItem::GetCustomizerWindow() const { return dynamic_cast<TCoolWindowCustomizer*>(Parent()); }

int TCoolItem::GetControlIndex() const {
  if (!Parent()) return -1;
  const auto& all = Parent()->Controls();
  return static_cast<int>(std::find(all.begin(), all.end(), this) - all.begin());
}

int TCoolItem::GetItemIndex() const {
  // -1 means that there is no menu window. If the window's Items() do not hold this item, the
  // result is their count.
  if (!GetCoolWindow()) return -1;
  const auto items = GetCoolWindow()->Items();
  return static_cast<int>(std::find(items.begin(), items.end(), this) - items.begin());
}

void TCoolItem::SetParent(TWinControl* parent) {
  // Taken before the inherited call, which changes Parent(), because the window that loses the
  // item has to be told as well.
  TCoolWindow* before = GetCoolWindow();
  if (parent == Parent()) return;
  // An item can't stand inside its own drop-down. When it is moved there, the link between the two
  // is cut first.
  if (popup_ && popup_->Holds(parent)) popup_->SetCoolItem(nullptr);
  inherited::SetParent(parent);
  if (before) before->ItemChanged();
  if (!parent) return;
  if (!GetCoolWindow())
    throw EInvalidOperation("Parent of " + std::string(ClassName()) + " must be TCoolWindow or its descendant");
  // Written to the member directly: SetAutoAdjust would take this for the program's own choice and
  // clear parent_auto_adjust_.
  if (parent_auto_adjust_) auto_adjust_ = GetCoolWindow()->AutoAdjust();
  UpdateDimensions();
}

void TCoolItem::SetName(const std::string& name) {
  // With "Open" taken, the name becomes "Opena", and "Openaa" if that is taken, too. The item's
  // own present name does not count as taken, and an empty name stays empty.
  std::string free = name;
  while (Owner() && !free.empty() && Owner()->FindComponent(free) && Owner()->FindComponent(free) != this) free += "a";
  inherited::SetName(free);
}

// A drop-down is a window of its own: it counts as a part of its owner.
std::string TCoolItem::GetItemPath(char separator) const {
  // This path is also the key under which the time of the last use is loaded and saved, so an item
  // that is renamed or moved to another menu is looked up under another key.
  std::string path = Name();
  for (const TComponent* around = Parent(); around && around != &Application();
       around = dynamic_cast<const TCoolWindowPopup*>(around) ? around->Owner() : around->ParentComponent())
    path = around->Name() + separator + path;
  return path;
}

std::string TCoolItem::Origin() const {
  // An origin that was read in wins over the present owner and name. Otherwise it is put together:
  // "MainForm.OpenItem", or, for an item without a name, the caption in quotes, as in
  // MainForm."Open file".
  if (!origin_.empty()) return origin_;
  return (Owner() ? Owner()->Name() : "") + "." + (Name().empty() ? '"' + Caption() + '"' : Name());
}

bool TCoolItem::ReadUnpublished(std::string_view name, const TValue& value) {
  // The comma does the reading first and then returns true, so a name known here does not reach
  // the inherited reader.
  if (SameText(name, "BindedMethods")) return ReadBindedMethods(*this, value), true;
  if (SameText(name, "Origin")) return origin_ = value.AsText, true;
  return inherited::ReadUnpublished(name, value);
}

std::vector<std::pair<std::string, TValue>> TCoolItem::WriteUnpublished() const {
  auto all = inherited::WriteUnpublished();
  if (TValue methods = WriteBindedMethods(*this); !methods.AsList.empty()) all.emplace_back("BindedMethods", methods);
  // A named item whose owner is also its parent can have its origin worked out from those two. In
  // the other cases it has to be written down.
  if (!origin_.empty() || Name().empty() || Owner() != Parent()) all.emplace_back("Origin", Origin());
  return all;
}

void TCoolItem::Loaded() {
  inherited::Loaded();
  if (hide_unused_) UseHideUnused();
  // Loaded here and not in SetHideUnused, because the path is made of the names around the item,
  // which may still be unset while properties are being read.
  if (HideUnusedInUse()) last_used_ = LoadLastUsed(GetItemPath());
  // UpdateDimensions gives up early while csLoading is set, so the changes made during loading are
  // measured here.
  UpdateDimensions();
}

bool TCoolItem::Stores(std::string_view property) const {
  // Values that follow something else are left out. Reading back an AutoAdjust that differs from
  // the current one would end the following, since SetAutoAdjust clears ParentAutoAdjust.
  if (property == "AutoAdjust") return !parent_auto_adjust_;
  if (property == "SelectedFont") return !fonts_match_;
  // What an item has from its action comes back with the action.
  for (std::string_view shared : {"Caption", "Hint", "Enabled", "Checked", "ImageIndex", "ShortCut", "HelpContext"})
    if (property == shared && Action() && GetProperty(*Action(), shared) == GetProperty(*this, shared)) return false;
  return inherited::Stores(property);
}

bool TCoolItem::AssignTo(TObject& target) const {
  auto* action = dynamic_cast<TAction*>(&target);
  if (!action) return inherited::AssignTo(target);
  action->SetCaption(Caption());
  action->SetHint(Hint());
  action->SetEnabled(Enabled());
  // Takes available_ and not Visible(), so that an item which is away for want of use does not
  // make the action invisible.
  action->SetVisible(available_);
  action->SetChecked(checked_);
  action->SetImageIndex(image_index_);
  action->SetShortCut(short_cut_);
  action->SetHelpContext(HelpContext());
  action->OnExecute = OnClick;
  return true;
}

void TCoolItem::SetCoolWindowPopupName(TCoolWindowPopup* menu) {
  // Both ways go through the menu's SetCoolItem, and popup_ is not set here, so that the item and
  // the menu can't disagree about their link.
  if (menu)
    menu->SetCoolItem(this);
  else if (popup_)
    popup_->SetCoolItem(nullptr);
}

// --- Selection -------------------------------------------------------------------------------------------------

void TCoolItem::SetSelected(bool value) {
  if (value == selected_) return;
  selected_ = value;
  Invalidate();
  if (value && GetCoolWindow()) GetCoolWindow()->TellSelected(this);
  // For an item reached without the mouse the hint is set here. On deselecting it is cleared only
  // while it is still this item's, so that a hint which something else has set since then stays.
  if (const std::string hint = GetLongHint(Hint()); !under_mouse_ && (value || Application().Hint() == hint))
    Application().SetHint(value ? hint : std::string());
  if (!popup_) return;
  // Selecting the item again stops the menu's timer. Deselecting asks an open menu to close soon
  // and not at once.
  if (value)
    popup_->timer_->SetEnabled(false);
  else if (popup_->Shown())
    popup_->CloseSoon();
}

bool TCoolItem::SelectByKey(int) { return false; }

void TCoolItem::DeselectOthers() {
  TCoolItem* other = GetCoolWindow() ? GetCoolWindow()->GetSelectedItem() : nullptr;
  if (other && other != this) other->SetSelected(false);
}

void TCoolItem::Hovered() {
  // The others are deselected even if this item can't be selected itself: with the mouse on a
  // disabled item, nothing in the window stays selected.
  DeselectOthers();
  SetSelected(SelectedByMouse());
}

// In a list of the customize dialog the mouse gets past whatever the item's kind does with it.
void TCoolItem::WndProc(TMessage& message) {
  TCoolWindowCustomizer* list = GetCustomizerWindow();
  if (!list) return inherited::WndProc(message);
  switch (message.Kind) {
    case TMessage::MouseDown:
      if (message.Button != mbLeft) return;
      list->Choose(this);
      // The drag has to begin here: BeginAutoDrag does nothing for items, and MouseLeave, which
      // starts drags elsewhere, is not reached because its message is dropped below.
      if (DragMode() == dmAutomatic) BeginDrag();
      return;
    case TMessage::MouseWheel:  // is for the scroll box
    case TMessage::MouseEnter:
    case TMessage::MouseLeave:
    case TMessage::MouseMove:
    case TMessage::MouseUp: return;
    default: inherited::WndProc(message);
  }
}

void TCoolItem::MouseEnter() {
  // Set before Hovered, because SetSelected reads it to decide whether the hint is its business.
  under_mouse_ = true;
  Hovered();
  inherited::MouseEnter();
  OnMouseEnter(this, ShiftState());
}

// On the way into its menu an item stays selected. The menu closes soon, unless the mouse arrives there.
void TCoolItem::MouseLeave() {
  // Cleared before SetSelected(false), which leaves the hint alone while the mouse counts as being
  // on the item.
  under_mouse_ = false;
  if (!StaysSelected()) {
    if (selected_ && popup_ && popup_->Shown())
      popup_->CloseSoon();
    else
      SetSelected(false);
  }
  inherited::MouseLeave();
  if (ShiftState().Has(ssLeft) && DragMode() == dmAutomatic && GetCoolWindow()) BeginDrag(true);
  OnMouseLeave(this, ShiftState());
  if (GetPopupWindow()) THookList::All().MouseLeft();
}

// A drop-down hears of the mouse in its items, too.
void TCoolItem::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  // The menu expects its own coordinates: for an item at Left 2, Top 40, a press at (5, 3) is
  // reported as (7, 43).
  if (TCoolWindowPopup* menu = GetPopupWindow()) menu->OnMouseDown(menu, button, shift, x + Left(), y + Top());
}

void TCoolItem::MouseMove(TShiftState shift, int x, int y) {
  if (under_mouse_ && !selected_ && SelectedByMouse()) Hovered();  // keys had gone elsewhere
  inherited::MouseMove(shift, x, y);
  if (TCoolWindowPopup* menu = GetPopupWindow()) menu->OnMouseMove(menu, shift, x + Left(), y + Top());
}

void TCoolItem::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseUp(button, shift, x, y);
  if (TCoolWindowPopup* menu = GetPopupWindow()) menu->OnMouseUp(menu, button, shift, x + Left(), y + Top());
}

void TCoolItem::Click() {
  if (TCoolWindowCustomizer* list = GetCustomizerWindow()) return list->Choose(this);
  TBusy busy(this);
  last_used_ = MenuRunTime();  // first: the handler may free the item
  // The time is kept in memory for each item but saved only for those that hide, as the others
  // don't depend on it.
  if (hide_unused_) SaveLastUsed(GetItemPath(), last_used_);
  inherited::Click();
}

// --- Dragging --------------------------------------------------------------------------------------------------

void TCoolItem::DragOver(TControl* source, int x, int y, TDragState state, bool& accept) {
  inherited::DragOver(source, x, y, state, accept);
  // An item that can be dragged itself also accepts drops, even where the inherited part has
  // refused. The refusal for an item's own menu comes afterwards, so that it has the last word.
  accept = accept || DragMode() == dmAutomatic;
  const auto* item = dynamic_cast<TCoolItem*>(source);
  if (item && item->popup_ && item->popup_->Holds(Parent())) accept = false;  // its own menu
  drop_here_ = accept && item && item != this && state != dsDragLeave;
  // An item from further up in the same window takes the place of this one, which moves up. Item 1
  // dropped on item 3 therefore ends below it, whereas item 5 dropped on item 3, or one from
  // another window, ends above.
  drop_after_ = drop_here_ && item->Parent() == Parent() && item->GetItemIndex() < GetItemIndex();
  if (drop_here_) SetSelected(false);
  Invalidate();
}

void TCoolItem::DragDrop(TControl* source, int x, int y) {
  drop_here_ = false;
  Invalidate();
  auto* item = dynamic_cast<TCoolItem*>(source);
  // Items are rearranged here only in drop-downs and in the lists of the customize dialog.
  // Elsewhere a drop is left to the inherited part, which here runs after the move.
  if (item && item->GetCoolWindow() && (GetPopupWindow() || GetCustomizerWindow())) {
    if (item->Parent() == Parent())
      GetCoolWindow()->MoveItem(item->GetItemIndex(), GetItemIndex());
    else
      TCoolWindow::TransferItem(*item->GetCoolWindow(), *GetCoolWindow(), item->GetItemIndex(), GetItemIndex());
  }
  inherited::DragDrop(source, x, y);
}

// --- Settings --------------------------------------------------------------------------------------------------

void TCoolItem::CopyFont() {
  // The assignments below fire OnChange of selected_font_. The flag makes SelectedFontChanged
  // ignore them; without it the first copy would already count as a font set by the program and
  // end the matching.
  const TMeanwhile copying(copying_font_, true);
  selected_font_ = Font();
  // Matching fonts still differ in colour: the copy takes the colour for selected text.
  selected_font_.SetColor(selected_text_);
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
  // Turning it on copies Font at once, by way of FontChanged. Turning it off keeps the last copy,
  // which no longer follows.
  fonts_match_ = value;
  FontChanged();
}

void TCoolItem::TurnSiblingsOff() {
  // Regroup calls this after a change of Checked, RadioItem or GroupIndex, so joining a group
  // while checked releases the others as well. The SetChecked(false) below comes back here for the
  // other item and ends at this line, since that one is no longer checked.
  if (!checked_ || !radio_item_ || !GetCoolWindow()) return;
  for (TCoolItem* other : GetCoolWindow()->Items())
    if (other != this && other->checked_ && other->radio_item_ && other->group_index_ == group_index_)
      other->SetChecked(false);
}

void TCoolItem::SetVisible(bool value) {
  // Two flags decide together: the program's wish and being put away. Setting this to true for an
  // item that is put away shows nothing until PutAway(false), and PutAway(false) does not bring
  // back an item that the program has made invisible.
  available_ = value;
  inherited::SetVisible(available_ && !put_away_);
}

void TCoolItem::PutAway(bool value) {
  put_away_ = value;
  inherited::SetVisible(available_ && !put_away_);
}

void TCoolItem::SetAutoAdjust(bool value) {
  // Setting the value that it already has changes nothing, so the item goes on following its
  // window.
  if (value == auto_adjust_) return;
  auto_adjust_ = value;
  parent_auto_adjust_ = false;
  UpdateDimensions();
}

void TCoolItem::SetParentAutoAdjust(bool value) {
  parent_auto_adjust_ = value;
  // Remeasure sets the member itself, since SetAutoAdjust would clear the flag that has just been
  // set. Turning the following off keeps the present value.
  if (value && GetCoolWindow()) Remeasure(auto_adjust_, GetCoolWindow()->AutoAdjust());
}

void TCoolItem::SetParentEnabled(bool value) {
  parent_enabled_ = value;
  if (value && GetCoolWindow()) SetEnabled(GetCoolWindow()->Enabled());
}

// With HideUnused on, Hidden is not looked at. An item last used at 1'000'000 with a delay of
// 259'200'000 still shows at 260'200'000 and counts as hidden from the next millisecond on.
bool TCoolItem::IsHiddenNow() const { return hide_unused_ ? MenuRunTime() - last_used_ > hide_delay_ : hidden_; }

// --- Measuring -------------------------------------------------------------------------------------------------

const TItemDimensions& TCoolItem::GetDimensions() const {
  return GetCoolWindow() && GetCoolWindow()->AutoAdjust() ? GetCoolWindow()->Dimensions() : dimensions_;
}

void TCoolItem::UpdateDimensions() {
  Invalidate();
  if (!GetCoolWindow() || Is(csLoading) || Is(csDestroying)) return;
  // Starts from zeros, so that nothing is left of the last measuring, such as the width of a short
  // cut that has been removed.
  TItemDimensions measured;
  Measure(measured);
  dimensions_ = measured;
  if (TCoolWindow* window = GetCoolWindow()) window->ItemChanged();  // OnMeasure may have ended it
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
  const TImageList* images = GetCoolWindow() ? GetCoolWindow()->Images() : nullptr;
  // An index outside the list falls back to the item's own glyph. If that is empty too, the
  // dimensions stay untouched and the caller chooses what room to leave.
  if (images && image_index_ >= 0 && image_index_ < images->Count()) {
    dimensions.GlyphWidth = images->Width();
    dimensions.GlyphHeight = images->Height();
  } else if (!glyph_.Empty()) {
    dimensions.GlyphWidth = glyph_.Width();
    dimensions.GlyphHeight = glyph_.Height();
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
  // Set directly, without SetSelected, so neither the hint nor an open sub-menu is touched. An
  // item that comes back into view starts without a highlight.
  if (!Visible()) under_mouse_ = selected_ = false;
  UpdateDimensions();
}

// --- Sub-menus -------------------------------------------------------------------------------------------------

TPoint TCoolItem::GetPopupPoint() const {
  // Needs popup_ and a parent, which OpenMenu checks beforehand. The menu first goes to the right
  // of the item, 3 pixels higher than its top.
  TPoint at = Parent()->ClientToScreen({Left() + Width(), Top() - 3});
  const int left = at.X - popup_->Width() - Parent()->ClientWidth();
  const TRect screen = Screen().MonitorAt(Parent()->ClientToScreen({0, 0}));
  // Reading right to left, the menu goes to the left if it fits there; otherwise it goes there
  // only when the right has no room. With the item's right edge at 1900, a menu 200 wide, a parent
  // 150 wide and a screen ending at 1920, 2100 is too far, so it opens at 1900 - 200 - 150 = 1550.
  if (UseRightToLeftAlignment() ? left >= screen.Left : at.X + popup_->Width() > screen.Right)
    at.X = std::max(left, screen.Left);
  // Too low, it is moved up until its bottom meets the item's. For an item at 1000, 18 high, with
  // a menu 200 high and a screen ending at 1080: 997 - 200 + 18 + 3 = 818, and 818 + 200 is 1018,
  // the item's lower edge. A menu too high for that starts at the top of the screen.
  if (at.Y + popup_->Height() > screen.Bottom) at.Y = std::max(at.Y - popup_->Height() + Height() + 3, screen.Top);
  return at;
}

void TCoolItem::OpenMenu() {
  if (!popup_ || popup_->Shown() || !GetCoolWindow()) return;
  DeselectOthers();
  SetSelected(true);
  // Comes before GetPopupPoint, which reads the menu's width and height: these depend on which
  // items are put away.
  popup_->UpdateHiddenItems();
  if (!popup_ || !Parent()) return;  // a handler has taken it away
  const TPoint at = GetPopupPoint();
  popup_->Popup(at.X, at.Y);
}

// --- Painting --------------------------------------------------------------------------------------------------

bool TCoolItem::IsInView() const { return Parent() && Top() >= 0 && Top() + Height() <= Parent()->ClientHeight(); }

void TCoolItem::Paint(TCanvas& canvas) {
  const bool cut_off = GetPopupWindow() && !IsInView();  // half behind the edge of a drop-down: it is left out
  canvas.SetMirrored(UseRightToLeftAlignment());
  if (GetCoolWindow() && !cut_off) PaintItem(canvas);
  // Mirroring applies to PaintItem alone. The drop line and OnPaint work in plain coordinates, and
  // they run even for an item that is left out.
  canvas.SetMirrored(false);
  if (drop_here_) DrawDropLine(canvas, ClientRect(), drop_after_);
  OnPaint(this, canvas);
}

void TCoolItem::TakeFont(TCanvas& canvas) const {
  canvas.Font = Highlighted() ? selected_font_ : const_cast<TCoolItem*>(this)->Font();
  if (!Enabled()) canvas.Font.SetColor(clGrayText);
}

void TCoolItem::BeginPaint(TCanvas& canvas, TColor beside_band) const {
  const TRect rect = ClientRect();
  TakeFont(canvas);
  // clNone means that there is no band and the whole item gets its own colour. Otherwise the given
  // colour fills everything first, and the band then covers the left 24 pixels of it.
  if (!transparent_) canvas.FillRect(rect, beside_band == clNone ? Color() : beside_band);
  if (!transparent_ && beside_band != clNone) canvas.FillRect({0, 0, 24, rect.Bottom}, RGB(220, 217, 209));
  // Highlighted() is false for a disabled item, so its frame has to be drawn before that test.
  if (selected_ && !Enabled()) return canvas.FrameRect(rect, selected_color_);
  if (!Highlighted()) return;
  if (xp_effect_)
    PaintBox(canvas, {rect.Left + 2, rect.Top, rect.Right - 2, rect.Bottom});
  else
    canvas.FillRect(rect, selected_color_);
}

void TCoolItem::PaintBox(TCanvas& canvas, const TRect& rect) const {
  canvas.FillRect(rect, selected_color_);
  canvas.FrameRect(rect, selected_frame_color_);
}

TRect TCoolItem::PaintHiddenEdges(TCanvas& canvas, TRect rect) const {
  const auto items = GetCoolWindow()->Items();
  const int index = GetItemIndex();
  // Looks in one direction for the nearest visible item and tells whether that one counts as
  // hidden. The end of the list counts as not hidden. In a run of three hidden items the first
  // thus gets the top edge, the middle one neither and the last the bottom edge.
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

TBitmap TCoolItem::GetCheckGlyph() {
  TCoolWindowPopup* menu = GetPopupWindow();
  return menu ? menu->GlyphFor(*this).Image(Enabled()) : TBitmap();
}

TBitmap TCoolItem::GetItemGlyph() {
  // Needs a window, which Paint makes sure of. An empty picture passes the question on: from the
  // list for disabled items to the usual list, whose image is turned into a disabled one if need
  // be, and then to the item's own glyph.
  const TCoolWindow& window = *GetCoolWindow();
  TBitmap image;
  if (!Enabled() && window.DisabledImages()) image = window.DisabledImages()->GetBitmap(image_index_);
  if (!image.Empty()) return image;
  if (window.Images()) image = window.Images()->GetBitmap(image_index_);
  if (!image.Empty()) return Enabled() ? image : image.Disabled();
  return glyph_.Image(Enabled());
}

// --- Entries of a drop-down ------------------------------------------------------------------------------------

TCoolItemStandard::TCoolItemStandard(TComponent* owner) : TCoolItem(owner) {
  // Without mouse capture the button can be let go on another item than the one it was pressed on,
  // and that one gets the MouseUp. Click events are off because MouseUp calls Click itself; with
  // them a click would count twice.
  SetControlStyle(ControlStyle() - TControlStyle{csCaptureMouse, csClickEvents});
}

bool TCoolItemStandard::SelectByKey(int) {
  // Only an invisible item is passed over. The arrow keys do stop at a disabled one, which then
  // shows its frame.
  if (!Visible()) return false;
  DeselectOthers();
  SetSelected(true);
  if (TCoolWindowPopup* menu = GetPopupWindow()) menu->ScrollInView(*this);
  return true;
}

void TCoolItemStandard::Hovered() {
  inherited::Hovered();
  if (Enabled() && CoolWindowPopupName() && !CoolWindowPopupName()->Shown()) THookList::All().Wait(this, 500);
}

void TCoolItemStandard::Waited() {
  // The selection may have moved on during the wait, and then the menu must stay closed.
  if (Selected()) OpenMenu();
}

void TCoolItemStandard::Click() {
  TCoolWindowPopup* menu = GetPopupWindow();
  // The menus are closed before the inherited Click runs the handler. An item in a menu that isn't
  // open, as when its short cut is used, goes straight to the handler.
  if (Enabled() && menu && menu->Shown()) {
    if (CoolWindowPopupName())
      OpenMenu();
    else
      THookList::All().CloseAll();
  }
  inherited::Click();
}

void TCoolItemStandard::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft && UnderMouse() && ClientRect().Contains({x, y})) Click();
  // The handler run by Click may have led to the item's destruction; the inherited part, which
  // would report to the drop-down, is then left out.
  if (!Is(csDestroying)) inherited::MouseUp(button, shift, x, y);
}

void TCoolItemStandard::MeasureCheck(TItemDimensions& dimensions) {
  if (!Checked()) return;
  // Only ever enlarges, so a picture measured before keeps its room if it is the larger one.
  auto hold = [&](int width, int height) {
    dimensions.GlyphWidth = std::max(dimensions.GlyphWidth, width);
    dimensions.GlyphHeight = std::max(dimensions.GlyphHeight, height);
  };
  hold(16, 16);
  TCoolWindowPopup* menu = GetPopupWindow();
  if (!menu) return;
  // The bitmap holds its pictures side by side, so one of them is the width divided by their
  // number: 32 pixels with 2 pictures give 16.
  hold(menu->CheckedGlyph().Width() / menu->NumCheckedGlyphs(), menu->CheckedGlyph().Height());
  if (RadioItem()) hold(menu->RadioGlyph().Width() / menu->NumRadioGlyphs(), menu->RadioGlyph().Height());
}

void TCoolItemStandard::TakeCheck(TItemContent& content) {
  content.Picture = GetCheckGlyph();
  content.Sign = RadioItem() ? msBullet : msCheck;
}

void TCoolItemStandard::Measure(TItemDimensions& dimensions) {
  MeasureText(dimensions);
  MeasureCheck(dimensions);
  dimensions.TextSpace = 18;
  dimensions.ShortCutSpace = 10;
  dimensions.VertSpace = 5;
  const bool picture = Checked() && !GetCheckGlyph().Empty();  // the usual sign needs no more room than the text
  // With text 13 high, the item gets 13 + 2 * 5 = 23 pixels, and with a check picture 16 high it
  // gets 26.
  dimensions.ItemHeight =
      std::max(picture ? dimensions.GlyphHeight : 0, dimensions.TextHeight) + 2 * dimensions.VertSpace;
  inherited::Measure(dimensions);
}

TItemContent TCoolItemStandard::Content() {
  TItemContent content;
  content.Rect = ClientRect();
  content.Caption = Caption();
  content.ShortCut = ShortCutToText(ShortCut());
  content.Enabled = Enabled();
  content.Arrow = CoolWindowPopupName();
  if (content.Arrow) content.ArrowPicture = GetArrowGlyph();
  // Taken from GetDimensions and not from the item's own figures, so that captions line up below
  // the widest picture when the window places the items.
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
    // Goes back by as much as the sign and its spacing take up. With a TextSpace of 18 and a sign
    // of 16, the content starts at 18 - 20 = -2, and the text after it is at 18 again.
    content.Rect.Left -= content.PictureWidth + content.Spacing;
  }
  DrawItemContent(canvas, content);
}

// --- Entries with pictures -------------------------------------------------------------------------------------

void TCoolItem95::Measure(TItemDimensions& dimensions) {
  MeasureText(dimensions);
  // An item without a picture keeps the usual width free, so that its caption stands below the
  // others. Its GlyphHeight stays 0 and does not count for the height.
  if (!MeasureGlyph(dimensions)) dimensions.GlyphWidth = 16;
  MeasureCheck(dimensions);
  dimensions.GlyphSpace = 4;
  dimensions.TextSpace = 12;
  dimensions.ShortCutSpace = 10;
  // A picture higher than the text brings some air with it. Text of 13 with a picture of 16 gives
  // 16 + 2 = 18 pixels; without a picture it is 13 + 12 = 25.
  dimensions.VertSpace = dimensions.TextHeight < dimensions.GlyphHeight ? 1 : 6;
  dimensions.ItemHeight = std::max(dimensions.GlyphHeight, dimensions.TextHeight) + 2 * dimensions.VertSpace;
  // Passes over TCoolItemStandard::Measure, which would replace the spaces and the height set here
  // with its own, and goes right to the base, which fires OnMeasure.
  TCoolItem::Measure(dimensions);
}

void TCoolItem95::PaintItem(TCanvas& canvas) {
  BeginPaint(canvas, !XPEffect() ? clNone : IsHiddenNow() ? RGB(240, 240, 240) : Color());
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
  // A checked item counts as having a picture even when the bitmap is empty, because the usual
  // sign is then drawn in its place.
  const bool picture = Checked() || !content.Picture.Empty();
  if (picture) content.Frame = Checked() ? edSunkenOuter : Highlighted() ? edRaisedInner : edNone;
  content.Checker = Checked() && !Selected();

  // BeginPaint does the background and the highlight for an item with a band, so the steps below
  // are for items without one.
  if (HasBand()) {
    BeginPaint(canvas, Color());
    return DrawItemContent(canvas, content);
  }
  // The highlight leaves the picture free, and what is usually hidden has a pattern behind it.
  const bool hidden = IsHiddenNow(), pattern = hidden && !no_pattern_;
  const TRect all = ClientRect(), ground = hidden ? TRect{1, 0, all.Right - 1, all.Bottom} : all;
  TRect light = ground;
  // The bar begins to the right of the picture: with a GlyphSpace of 4 and a picture of 16, that
  // is 2 * 4 + 16 = 24 pixels further in. On a hidden item without a pattern it covers the whole
  // ground.
  if (picture && (pattern || !hidden)) light.Left += 2 * GetDimensions().GlyphSpace + GetDimensions().GlyphWidth;
  TakeFont(canvas);
  // From here on each step paints over the one before: colour, pattern, highlight, edges and,
  // last, the content.
  if (!Transparent()) canvas.FillRect(all, Color());
  if (pattern) FillCheckerPattern(canvas, ground);
  if (Selected() && !Enabled())
    canvas.FrameRect(light, SelectedColor());
  else if (Selected() && XPEffect())
    PaintBox(canvas, {all.Left + 2, all.Top, all.Right - 2, all.Bottom - 1});
  else if (Selected())
    canvas.FillRect(light, SelectedColor());
  // Where the bar leaves the picture free, a sign stands on the normal background. It takes the
  // colour of Font, as that of SelectedFont is meant for the bar.
  if (Highlighted() && !XPEffect() && light.Left > ground.Left) content.SignColor = Font().Color();
  if (hidden) PaintHiddenEdges(canvas, ground);
  DrawItemContent(canvas, content);
}
