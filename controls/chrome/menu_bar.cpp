/*
 * Implements the menu bar: it lays its items out in a row or column, runs menu mode by keyboard,
 * loads and saves the user's arrangement and shows caption buttons for a maximized MDI child.
 * Input comes through HandleInput, whose true means that it goes no further; in menu mode it hands
 * keys to KeyAction. The mode itself is shown_, changed through SetMode, while ShowHiddenItems in
 * THookList::All() lives outside the bar and is reset along with it. A new parent, an alignment or
 * a change of MDI child leads back to the layout or the caption buttons.
 */
#include "controls/chrome/menu_bar.h"

#include "controls/chrome/customizer.h"
#include "controls/chrome/menu_layout.h"
#include "controls/chrome/menu_usage.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"

PUBLISHED(TCoolWindowMain) {
  PROPERTY(EdgeBorders, TEdgeBorders{ebLeft, ebTop, ebRight, ebBottom}.Bits());
  PROPERTY(EdgeInner, esRaised);
  PROPERTY(EdgeOuter, esNone);
  PROPERTY(Transparent, false);
  PROPERTY(AutoSaveState, true);
  EVENT(OnCanResize);
}

PUBLISHED(TCoolCaptionButton) { PROPERTY(CaptionBtnType, cbtClose); }
PUBLISHED(TCoolDockForm) {}

TCoolWindowMain::TCoolWindowMain(TComponent* owner) : TCoolWindow(owner) { SetBounds(0, 0, 121, 21); }

// --- Edges -----------------------------------------------------------------------------------------------------

void TCoolWindowMain::EdgeChanged() {
  Invalidate();
  DisableAlign();
  EnableAlign();
}

void TCoolWindowMain::SetEdgeBorders(TEdgeBorders borders) {
  edge_borders_ = borders;
  EdgeChanged();
}

void TCoolWindowMain::SetEdgeInner(TEdgeStyle style) {
  edge_inner_ = style;
  EdgeChanged();
}

void TCoolWindowMain::SetEdgeOuter(TEdgeStyle style) {
  edge_outer_ = style;
  EdgeChanged();
}

void TCoolWindowMain::SetTransparent(bool value) {
  transparent_ = value;
  Invalidate();
}

TRect TCoolWindowMain::ClientArea() const {
  // One pixel for each style drawn, to match PaintFrame: with one style on all sides, 121 by 21
  // leaves {1, 1, 120, 20}.
  const int edges = (edge_inner_ != esNone) + (edge_outer_ != esNone);
  return {edge_borders_.Has(ebLeft) * edges, edge_borders_.Has(ebTop) * edges,
          Width() - edge_borders_.Has(ebRight) * edges, Height() - edge_borders_.Has(ebBottom) * edges};
}

void TCoolWindowMain::PaintFrame(TCanvas& canvas) {
  const TSides sides = TSides::FromBits(edge_borders_.Bits());  // the same order
  TRect rect{0, 0, Width(), Height()};
  for (TEdgeStyle style : {edge_outer_, edge_inner_})
    if (style != esNone) rect = DrawEdge(canvas, rect, style == esRaised ? edRaisedInner : edSunkenOuter, sides);
}

void TCoolWindowMain::PaintBackground(TCanvas& canvas) {
  if (!transparent_) inherited::PaintBackground(canvas);
}

// --- Layout ----------------------------------------------------------------------------------------------------

bool TCoolWindowMain::Vertical() const {
  auto beside = [](const TControl* control) {
    return control && (control->Align() == alLeft || control->Align() == alRight);
  };
  return beside(this) || beside(Parent());
}

void TCoolWindowMain::SetParent(TWinControl* parent) {
  if (parent == Parent()) return;
  // Menus close while the bar is still in its old place. The new parent may turn the row into a
  // column and have other MDI children, hence the two calls at the end.
  CloseDropDowns();
  CloseMenu();
  inherited::SetParent(parent);
  ItemChanged();
  ShowCaptionButtons();
}

void TCoolWindowMain::ReorderItems() {
  TItemDimensions& all = dimensions_;
  all = {};
  int thickness = 0;
  // First pass: the largest measures of all controls, hidden ones too, so that the items share one
  // thickness and showing one does not change it.
  for (const TControl* control : Controls()) {
    if (auto* item = dynamic_cast<const TCoolItem*>(control)) {
      all.TextWidth = std::max(all.TextWidth, item->Dimensions().TextWidth);
      all.TextHeight = std::max(all.TextHeight, item->Dimensions().TextHeight);
      thickness = std::max(thickness, item->Dimensions().GlyphHeight);
      all.TextSpace = std::max(all.TextSpace, item->Dimensions().TextSpace);
      all.VertSpace = std::max(all.VertSpace, item->Dimensions().VertSpace);
    } else {
      thickness = std::max(thickness, control->Height());
    }
  }
  thickness = std::max(thickness, all.TextHeight + 2 * all.VertSpace);

  const bool vertical = Vertical();
  int at = 0;
  for (TCoolItem* item : Items()) {
    if (!item->Visible()) continue;
    if (!item->AutoAdjust()) {
      // An item that keeps its own bounds pushes the next one past its end: with at 40 and the
      // item from 50 to 80, at becomes 80.
      at += std::abs(vertical ? item->Top() + item->Height() - at : item->Left() + item->Width() - at);
      continue;
    }
    const auto* button = dynamic_cast<const TCoolToolButton*>(item);
    const int own = item->Dimensions().ItemWidth;
    // Tool buttons of another style keep their length; other items take their own width or else
    // the widest text with space on both sides, such as 40 + 2 * 6 = 52.
    const int length = button && button->ButtonStyle() != cbsButton ? (vertical ? item->Height() : item->Width())
                       : own > 0                                    ? own
                                                                    : all.TextWidth + 2 * all.TextSpace;
    if (vertical)
      item->SetBounds(0, at, thickness, length);
    else
      item->SetBounds(UseRightToLeftAlignment() ? ClientWidth() - at - length : at, 0, length, thickness);
    at += length;
  }
}

void TCoolWindowMain::AlignControls(TControl* changed, TRect& rest) {
  inherited::AlignControls(changed, rest);
  ItemChanged();
  PlaceCaptionButtons();
}

// The side along the parent's edge is the parent's business, and the bar stays at that edge.
void TCoolWindowMain::FitItems() {
  // Taken before the inherited call resizes the bar: at alBottom with the bottom at 300, growing
  // from 20 to 40 moves the top from 280 to 260.
  const TRect place = BoundsRect();
  inherited::FitItems();
  if (Align() == alTop || Align() == alBottom) SetWidth(place.Width());
  if (Align() == alLeft || Align() == alRight) SetHeight(place.Height());
  if (Align() == alRight) SetLeft(place.Right - Width());
  if (Align() == alBottom) SetTop(place.Bottom - Height());
  if (Align() != alNone || !UseRightToLeftAlignment() || Vertical()) return;
  int free = ClientWidth();  // at the left, where the items end
  for (const TControl* control : Controls())
    if (control->Visible()) free = std::min(free, control->Left());
  // The gap is cut off: with 200 inside and the leftmost control at 60, the bar loses 60. Items
  // are placed from the right end of ClientWidth, so they need placing again once it has shrunk.
  SetWidth(Width() - free);
  ReorderItems();
}

// --- Menu mode -------------------------------------------------------------------------------------------------

void TCoolWindowMain::SetMode(bool shown, bool keyboard) {
  shown_ = shown;
  keyboard_mode_ = keyboard;
  Invalidate();
}

void TCoolWindowMain::CloseMenu() {
  if (!shown_) return;
  SetMode(false, keyboard_mode_);
  SelectAll(false);
  THookList::All().ShowHiddenItems = false;
}

void TCoolWindowMain::CloseDropDowns() {
  for (TCoolItem* item : Items())
    if (TCoolWindowPopup* menu = item->CoolWindowPopupName()) menu->ClosePopup();
}

bool TCoolWindowMain::ClickAccelerator(int key) {
  // Keeps arrows and function keys from being read as characters: VK_UP, 38, would be '&' and
  // VK_F1, 112, would be 'p'.
  if (key < '0' || key > 'Z') return false;
  for (TCoolItem* item : Items()) {
    if (!item->Visible() || !item->Enabled() || !IsAccel(static_cast<char>(key), item->Caption())) continue;
    // Menu mode ends first: Click may open a menu or run a command, and the bar is not used after
    // it.
    THookList::All().ShowHiddenItems = false;
    SetMode(false, false);
    item->Click();
    return true;
  }
  return false;
}

bool TCoolWindowMain::HandleInput(const TInput& input) {
  // Only the first activation loads the saved layouts.
  if (input.Kind == ikActivated && !std::exchange(activated_, true)) AppActivate();
  const bool closing = shown_ && THookList::All().ClosesMenus(input);
  if (closing) {
    CloseMenu();
    just_closed_ = true;
  }
  const bool discard = closing && input.Target;  // what ends menu mode does nothing else
  // Alt starts menu mode on its release, and only if nothing else came between: in Alt+F4 the F4
  // clears the flag. Key releases and mouse moves leave it alone.
  if (input.Kind == ikKeyDown || input.Kind == ikMouseDown || input.Kind == ikDeactivated)
    alt_alone_ = input.Kind == ikKeyDown && input.Key == VK_MENU;
  const TCustomForm* form = TopForm(this);
  if (!form || !form->Active() || !Showing()) return discard;

  if (input.Kind == ikKeyUp && input.Key == VK_MENU) {
    // When the press of Alt has just closed the menus, its release must not open them again. The
    // exchange stands first so that the flag is used up either way.
    if (std::exchange(just_closed_, false) || !alt_alone_) return false;
    const auto items = Items();
    const auto first = std::find_if(items.begin(), items.end(), [](const TCoolItem* item) {
      return item->Visible() && item->Enabled() && !dynamic_cast<const TCoolToolButton*>(item);
    });
    if (first == items.end()) return false;  // the keys stay with whoever has them
    SelectAll(false);
    THookList::All().ShowHiddenItems = false;
    SetMode(true, true);
    (*first)->SetSelected(true);
    return true;
  }
  if (input.Kind != ikKeyDown) return discard;
  if (input.Shift.Has(ssAlt) && ClickAccelerator(input.Key)) return true;
  if (!shown_) return discard;
  KeyAction(input.Key, input.Shift);
  // The key may have run a command that began to destroy the bar; then no event may be raised.
  if (Is(csDestroying)) return true;
  int key = input.Key;
  bool handled = true;
  OnKeyHandled(this, key, input.Shift, handled);
  return handled;
}

void TCoolWindowMain::Navigate(int key, TShiftState shift) {
  if (PassToItem(key, shift)) return;
  TCoolItem* item = GetSelectedItem();
  switch (LeftToRight(key)) {
    case VK_RIGHT:
    case VK_LEFT: return SelectNextItem(key, LeftToRight(key) == VK_RIGHT);
    case VK_F1: return ShowHelp();
    case VK_RETURN:
    case VK_DOWN:
      if (!item || !item->Enabled()) return;
      if (!item->CoolWindowPopupName()) {
        CloseMenu();
        return item->Click();
      }
      keyboard_mode_ = false;
      item->TControl::Click();  // only its command: the menu opens in any case
      return item->OpenMenu();
    case VK_ESCAPE: return CloseMenu();
    default: ClickAccelerators(key);
  }
}

// --- The user's own arrangement --------------------------------------------------------------------------------

void TCoolWindowMain::AppActivate() {
  // Layouts come before the form's OnActivate, so its handler finds the user's arrangement.
  if (auto_save_state_) LoadState();
  if (TCustomForm* main = Application().MainForm()) main->OnActivate(main);
}

void TCoolWindowMain::SaveState() {
  for (const auto& menu : ApplicationPopups())
    if (menu->GetOwningMenuBar() == this) SaveWindowLayout(*menu.Get(), MenuRegistryKey(), menu->Name());
}

void TCoolWindowMain::LoadState() {
  TBusy busy(this);
  for (const auto& menu : ApplicationPopups()) {
    if (!menu || !menu->CoolItem() || menu->CoolItem()->Parent() != this) continue;
    // Caught for each menu: a layout that cannot be loaded is reported and the others still get
    // their turn.
    try {
      LoadWindowLayout(*menu.Get(), MenuRegistryKey(), menu->Name());
    } catch (const Exception& error) {
      Application().HandleException(error);
    }
  }
}

bool TCoolWindowMain::Execute() {
  if (THookList::All().CustomizerActive) return false;
  TBusy busy(this);
  const TOwned<TCustomizerForm> dialog(New<TCustomizerForm>(nullptr));
  if (!dialog->Execute(*this)) return false;
  if (auto_save_state_) SaveState();
  return true;
}

// --- Windows inside the form -----------------------------------------------------------------------------------

void TCoolWindowMain::Loaded() {
  inherited::Loaded();
  ShowCaptionButtons();
}

void TCoolWindowMain::WndProc(TMessage& message) {
  if (message.Kind == TMessage::InnerFormsChanged) ShowCaptionButtons();
  inherited::WndProc(message);
}

void TCoolWindowMain::ShowCaptionButtons() {
  // The buttons belong to the bar and may be gone already while it is destroyed.
  if (Is(csDestroying)) return;
  const TCustomForm* form = ParentForm(this);
  const TCustomForm* inner = form && form->FormStyle() == fsMDIForm ? form->ActiveMDIChild() : nullptr;
  const bool show = inner && inner->WindowState() == wsMaximized;
  // Made at the first need and from then on just shown or hidden. They stay hidden until placed,
  // so they do not flash up at 0, 0.
  if (show && !caption_buttons_[0]) {
    constexpr TCaptionBtnType types[] = {cbtMinimize, cbtRestore, cbtClose};
    for (int i = 0; i < 3; ++i) {
      auto* button = caption_buttons_[i] = new TCoolCaptionButton(this);
      button->SetCaptionBtnType(types[i]);
      button->SetVisible(false);
      button->SetParent(this);
      button->OnClick = {this, &TCoolWindowMain::CaptionButtonClick};
    }
    PlaceCaptionButtons();
  }
  for (TCoolCaptionButton* button : caption_buttons_)
    if (button) button->SetVisible(show);
}

void TCoolWindowMain::PlaceCaptionButtons() {
  constexpr int from_end[] = {9, 7, 5};
  for (int i = 0; i < 3; ++i) {
    TCoolCaptionButton* button = caption_buttons_[i];
    // Setting a button's parent can align the bar while the later buttons are still missing.
    if (!button) return;
    // Distance of the button's left side from the end: 51, 35 and 19 for buttons 14 wide, which
    // leaves gaps of 2 and a margin of 5. Right to left it is mirrored, with the close button
    // still outermost.
    const int end = (3 - i) * button->Width() + from_end[i];
    button->SetBounds(UseRightToLeftAlignment() ? end - button->Width() : ClientWidth() - end,
                      (ClientHeight() - button->Height()) / 2, button->Width(), button->Height());
  }
}

void TCoolWindowMain::CaptionButtonClick(TObject* sender) {
  TCustomForm* inner = ParentForm(this)->ActiveMDIChild();
  if (!inner) return;
  if (sender == caption_buttons_[2]) return inner->Close();
  inner->SetWindowState(sender == caption_buttons_[0] ? wsMinimized : wsNormal);
}

TCoolCaptionButton::TCoolCaptionButton(TComponent* owner) : TSpeedButton(owner) { SetBounds(0, 0, 14, 14); }

void TCoolCaptionButton::Paint(TCanvas& canvas) {
  // Indexed by type_, so the order must be that of TCaptionBtnType.
  constexpr TCaptionSign signs[] = {snClose, snHelp, snMaximize, snMinimize, snRestore};
  TLooks looks;
  if (!Enabled()) looks += {lkDisabled};
  if (MouseInControl()) looks += {lkHot};
  if (State() == bsDown) looks += {lkPressed};
  DrawCaptionButton(canvas, ClientRect(), signs[type_], looks);
}
