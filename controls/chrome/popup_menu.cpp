/*
 * Runs the drop-down menu: its link to the item it hangs on, its size and frame, its opening and
 * closing, its life as a torn off window and its answer to input. Popup shows it and enters it
 * among the open menus; ClosePopup closes the menus below it first and then takes it out again.
 * The link is kept on both sides, in item_ and in the item's popup_, and following it upwards
 * leads to the menu bar. reason_ tells why the menu is open and decides whether keys and clicks on
 * its opener are meant for it. HandleInput also runs while the menu is closed, so that its short
 * cuts work.
 */
#include "controls/chrome/popup_menu.h"

#include "controls/chrome/menu_bar.h"
#include "controls/chrome/menu_layout.h"
#include "controls/chrome/special_items.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/window.h"

PUBLISHED(TCoolWindowPopup) {
  PROPERTY(CoolItem, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DisabledImages, TValue(static_cast<TObject*>(nullptr)));
  OBJECT(CheckedGlyph);
  PROPERTY(NumCheckedGlyphs, 1);
  OBJECT(RadioGlyph);
  PROPERTY(NumRadioGlyphs, 1);
  OBJECT(Wallpaper);
  PROPERTY(BorderStyle, bsSingle);
  PROPERTY(ParentFormName, "");
  PROPERTY(Dockable, false);
  PROPERTY(Transparent2k, false);
  PROPERTY(Transparency2kIntense, 128);
  EVENT(OnCreate);
  EVENT(OnDestroy);
  EVENT(OnShow);
  EVENT(OnHide);
  EVENT(OnShowHideBegin);
  EVENT(OnShowHideEnd);
}

TCoolWindowPopup::TCoolWindowPopup(TComponent* owner) : TCoolWindow(owner), timer_(new TTimer(nullptr)) {
  timer_->SetEnabled(false);
  // Milliseconds from CloseSoon until Execute decides whether the menu closes.
  timer_->SetInterval(400);
  timer_->OnTimer = {this, &TCoolWindowPopup::Execute};
  checked_glyph_.OnChange = {this, &TCoolWindowPopup::GlyphChanged};
  radio_glyph_.OnChange = {this, &TCoolWindowPopup::GlyphChanged};
}

void LoadMenu(TCoolWindowPopup& menu) {
  // A plain TCoolWindowPopup may be made without a description; a class derived from it must have
  // one.
  if (!ReadDescriptionOf(menu) && &menu.ClassType() != &TCoolWindowPopup::Class())
    throw EResNotFound("Resource " + std::string(menu.ClassName()) + " not found");
  // An error in OnCreate is reported here and not passed on, so whoever loads the menu goes on
  // with it.
  try {
    menu.OnCreate(&menu);
  } catch (const std::exception& error) {
    Application().HandleException(error);
  }
}

void TCoolWindowPopup::GlyphChanged(TObject*) {
  // Only checked items can show these glyphs, so only they are measured again.
  for (TCoolItem* item : Items())
    if (item->Checked()) item->UpdateDimensions();
}

void TCoolWindowPopup::BeforeDestruction() {
  // An exception must not skip the steps below. They take the menu out of the list of open ones
  // and cut it from its item, and both would otherwise keep a pointer to a destroyed menu.
  try {
    OnDestroy(this);
  } catch (const std::exception& error) {
    Application().HandleException(error);
  }
  timer_->SetEnabled(false);
  THookList::All().Closed(this);
  SetCoolItem(nullptr);
  shown_ = false;
  inherited::BeforeDestruction();
}

// --- The item above it -----------------------------------------------------------------------------------------

void TCoolWindowPopup::SetCoolItem(TCoolItem* item) {
  // An item in this menu or in one below it counts as no item. The link would become a ring, and
  // the loops that follow item_ upwards would never end.
  if (item && Holds(item->Parent())) item = nullptr;
  if (item == item_) return;
  if (item_) {
    item_->popup_ = nullptr;
    item_->Invalidate();
  }
  item_ = item;
  if (!item) return;
  // An item has one menu at a time: the former one loses its side of the link before this one
  // takes its place.
  if (item->popup_) item->popup_->item_ = nullptr;
  item->popup_ = this;
  // Has Notification called when the item goes, where item_ is cleared.
  item->FreeNotification(this);
  item->Invalidate();
}

void TCoolWindowPopup::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && component == item_) item_ = nullptr;
}

bool TCoolWindowPopup::ReadUnpublished(std::string_view name, const TValue& value) {
  if (!SameText(name, "CoolItemRef")) return inherited::ReadUnpublished(name, value);
  // The item may not exist yet while the menu is read, so its path is only noted.
  // THookList::Observe has such references linked when the program is activated.
  AddPendingItemRef(*this, value.AsText);
  return true;
}

std::vector<std::pair<std::string, TValue>> TCoolWindowPopup::WriteUnpublished() const {
  auto all = inherited::WriteUnpublished();
  if (item_) all.emplace_back("CoolItemRef", item_->GetItemPath('.'));
  return all;
}

// Climbs from the given menu to the one that contains its item, and so on, until it meets this
// menu or runs out. A menu holds itself; null, or a window that is no drop-down, gives false.
bool TCoolWindowPopup::Holds(const TWinControl* window) const {
  const auto* menu = dynamic_cast<const TCoolWindowPopup*>(window);
  while (menu && menu != this) menu = menu->item_ ? menu->item_->GetPopupWindow() : nullptr;
  return menu;
}

// Climbs to the topmost item and asks that one for its bar. Null for a menu that hangs on no item.
TCoolWindowMain* TCoolWindowPopup::GetOwningMenuBar() const {
  const TCoolItem* item = item_;
  while (item && item->GetPopupWindow()) item = item->GetPopupWindow()->item_;
  return item ? item->GetMainWindow() : nullptr;
}

// --- Looks -----------------------------------------------------------------------------------------------------

namespace {
constexpr int FrameWidth = 3, BandHeight = 5;
}

TRect TCoolWindowPopup::ClientArea() const {
  TRect area{0, 0, Width(), Height()};
  if (Parent()) return area;  // the window around it has its own frame
  // A menu of 200 by 100 with a single border has a client area from 3, 3 to 197, 97; the band of
  // a dockable one moves the top to 8.
  if (border_ == bsSingle) area = area.Shrunk(FrameWidth);
  if (dockable_) area.Top += BandHeight;
  return area;
}

void TCoolWindowPopup::PaintFrame(TCanvas& canvas) {
  const TRect all{0, 0, Width(), Height()};
  canvas.FillRect(all, Color());
  if (border_ == bsSingle) canvas.FrameRect(all, clMenuText);
  if (!dockable_) return;
  const bool hot = Band().Contains(ScreenToClient(CursorPos()));
  // Band is in client coordinates and lies above their origin, while the frame is painted in those
  // of the window. With the client area beginning at 3, 8 the rows -5 to 0 become 3 to 8.
  canvas.FillRect(Band().Moved(ClientArea().TopLeft()), hot ? clActiveCaption : clInactiveCaption);
}

// --- Tearing it off --------------------------------------------------------------------------------------------

TRect TCoolWindowPopup::Band() const {
  return dockable_ && !Parent() ? TRect{0, -BandHeight, ClientWidth(), 0} : TRect{};
}

void TCoolWindowPopup::SetDockable(bool value) {
  // The band belongs to the frame. Taking the client size before the change and setting it again
  // afterwards lets the window grow or shrink by the band while the items keep their room.
  const int width = ClientWidth(), height = ClientHeight();
  dockable_ = value;
  SetDragKind(value ? dkDock : dkDrag);
  SetClientWidth(width);
  SetClientHeight(height);
  Invalidate();
}

bool TCoolWindowPopup::CanDock(TWinControl* site) const { return !site || dynamic_cast<TCoolDockForm*>(site); }

void TCoolWindowPopup::SetParent(TWinControl* parent) {
  if (parent == Parent()) return;
  // The menus close now, not when the drag began: a window that vanishes under the pressed button loses the mouse.
  if (shown_) THookList::All().CloseAll();
  const auto* owner = dynamic_cast<const TCustomForm*>(Owner());
  // LostItsForm needs this later: a torn off menu follows its owner off the screen only if that
  // form was showing when the menu got its parent.
  owner_showed_ = owner && owner->Showing();
  inherited::SetParent(parent);
  // A torn off menu counts as shown for as long as it has a parent.
  shown_ = parent != nullptr;
  if (!Is(csDestroying)) ItemChanged();
}

void TCoolWindowPopup::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  inherited::MouseDown(button, shift, x, y);
  if (button == mbLeft && Band().Contains({x, y})) BeginDrag();
}

void TCoolWindowPopup::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  // The colour of the band depends on whether the mouse is over it, so it is painted again at each
  // move, and once more when the mouse leaves.
  Invalidate(Band());
}

void TCoolWindowPopup::MouseLeave() {
  inherited::MouseLeave();
  Invalidate(Band());
  THookList::All().MouseLeft();
}

// --- Settings --------------------------------------------------------------------------------------------------

void TCoolWindowPopup::SetBorderStyle(TBorderStyle border) {
  // The border is part of the frame too, so the client size is kept across the change as in
  // SetDockable.
  const int width = ClientWidth(), height = ClientHeight();
  border_ = border;
  SetClientWidth(width);
  SetClientHeight(height);
  Invalidate();
}

void TCoolWindowPopup::SetTransparent2k(bool value) {
  if (value == transparent_) return;
  transparent_ = value;
  // The intensity runs from 0 to 255, but SetOpacity takes 100 for opaque: 128 gives 128 * 100 /
  // 255 = 50.
  SetOpacity(transparent_ ? opacity_ * 100 / 255 : 100);
}

void TCoolWindowPopup::SetTransparency2kIntense(int opacity) {
  // Kept even while the menu is opaque, for the next SetTransparent2k(true).
  opacity_ = std::clamp(opacity, 0, 255);
  if (transparent_) SetOpacity(opacity_ * 100 / 255);
}

// --- Layout ----------------------------------------------------------------------------------------------------

void TCoolWindowPopup::ReorderItems() { StackItems(0, CombineDimensions()); }

void TCoolWindowPopup::AlignControls(TControl* changed, TRect& rest) {
  inherited::AlignControls(changed, rest);
  // Aligning can happen without ItemChanged, so the scrollers are put back at the edges here too.
  Arranged();
}

// Scrollers stand at the edges, however high the menu is.
void TCoolWindowPopup::Arranged() {
  for (TCoolItem* item : Items())
    if (auto* scroller = dynamic_cast<TCoolItemScroller*>(item))
      scroller->SetTop(scroller->ScrollingType() == stUp ? 0 : ClientHeight() - scroller->Height());
}

TRect TCoolWindowPopup::ScrolledArea() const {
  // Begins as the whole client area and loses what the visible scrollers cover. With a height of
  // 300, an upper scroller 12 high and a lower one at 288, it runs from 12 to 288.
  TRect area = ClientRect();
  for (TCoolItem* item : Items()) {
    auto* scroller = dynamic_cast<TCoolItemScroller*>(item);
    if (!scroller || !scroller->Visible()) continue;
    if (scroller->ScrollingType() == stUp)
      area.Top = scroller->Height();
    else
      area.Bottom = scroller->Top();
  }
  return area;
}

void TCoolWindowPopup::ScrollItems(int distance) {
  if (distance == 0) return;
  for (TControl* control : Controls())
    if (!dynamic_cast<TCoolItemScroller*>(control)) control->SetTop(control->Top() + distance);
}

void TCoolWindowPopup::ScrollInView(const TCoolItem& item) {
  const TRect area = ScrolledArea();
  if (area == ClientRect()) return;  // nothing scrolls here
  const int below = item.Top() + item.Height() - area.Bottom;
  // An item above the area comes down to its top, one that ends below it goes up by what sticks
  // out, and any other stays. In an area from 12 to 288 an item at 2 moves everything by 10, and
  // one from 280 to 300 by -12.
  ScrollItems(item.Top() < area.Top ? area.Top - item.Top() : -std::max(below, 0));
}

void TCoolWindowPopup::UpdateHiddenItems() {
  OnShowHideBegin(this);
  const bool show = THookList::All().ShowHiddenItems;
  bool any = false;
  // Triggers are set aside, because whether they are needed is known only when all other items
  // have been looked at.
  std::vector<TCoolItem*> triggers;
  for (TCoolItem* item : Items()) {
    if (dynamic_cast<TCoolItemTrigger*>(item)) {
      triggers.push_back(item);
      continue;
    }
    const bool hidden = item->IsHiddenNow();
    // Hidden items that are not available do not count: a trigger would have nothing to bring out.
    any = any || (hidden && item->Available());
    item->PutAway(hidden && !show);
  }
  // A trigger stands in the menu only while something is hidden and hidden items are not being
  // shown.
  for (TCoolItem* item : triggers) item->PutAway(!any || show);
  if (!Is(csDestroying)) OnShowHideEnd(this);
}

// --- Opening and closing ---------------------------------------------------------------------------------------

void TCoolWindowPopup::PopupAtControl(const TControl& control, int x, int y) {
  const TPoint at = control.ClientToScreen({x, y});
  Popup(at.X, at.Y);
}

// A drop-down has no parent: it reads in the direction of what it belongs to.
void TCoolWindowPopup::FollowReading() {
  const TControl* around = item_ ? item_->GetCoolWindow() : dynamic_cast<TControl*>(Owner());
  if (!around || !ParentBiDiMode()) return;
  SetBiDiMode(around->BiDiMode());
  // Set after the direction, so that the test above lets the next opening follow again.
  SetParentBiDiMode(true);
}

// A menu without controls, but with a size of its own, may still paint something.
static bool HasNothingToShow(const TCoolWindowPopup& menu) {
  const auto& all = menu.Controls();
  // For an empty list none_of is true, so a menu with AutoSize and no controls does not open.
  return (menu.AutoSize() || !all.empty()) && std::none_of(all.begin(), all.end(), std::mem_fn(&TControl::Visible));
}

void TCoolWindowPopup::Popup(int x, int y) {
  TBusy busy(this);
  if (Parent()) {  // torn off
    UpdateHiddenItems();
    if (TCustomForm* around = TopForm(this)) around->Show();
    return;
  }
  // The press on the opener has already decided that this click closes the menu. The close that
  // StaysFor has posted does it.
  if (shown_ && reason_ == ClickCloses) return;
  OnShow(this);
  if (Is(csDestroying)) return;
  FollowReading();
  // StaysFor compares later presses with this control.
  opener_ = THookList::All().UnderMouse();
  // Also replaces ClickAsks, by which the close posted in StaysFor sees that the click has opened
  // the menu again and leaves it alone.
  reason_ = MousePasses() ? Hovered : AskedFor;
  const TCoolWindowMain* bar = GetOwningMenuBar();
  if (!bar || !bar->Shown()) {
    UpdateHiddenItems();
    const TRect screen = Screen().MonitorAt({x, y});
    // Moves the menu back onto the monitor. On a screen from 0 to 1920 a menu 200 wide asked for
    // at 1800 opens at 1720. The left and upper limits are applied last, so a menu larger than the
    // screen still shows its beginning.
    x = std::max(std::min(x, screen.Right - Width()), screen.Left);
    y = std::max(std::min(y, screen.Bottom - Height()), screen.Top);
  }
  SelectAll(false);
  UpdateActionLinks();
  // OnShowHideEnd and the actions run program code that may have hidden the last item or begun to
  // destroy the menu.
  if (Is(csDestroying) || HasNothingToShow(*this)) return;
  SetVisible(true);
  ShowFloating({x, y});
  shown_ = true;
  THookList::All().Opened(this);
  // A menu that a key has opened begins with its first entry.
  if (item_ && (THookList::All().KeyLast() || (!item_->UnderMouse() && !IsCursorInWindow(*this))))
    for (TCoolItem* item : Items())
      if (item->Top() >= 0 && !dynamic_cast<TCoolItemScroller*>(item) && item->SelectByKey(0)) break;
}

void TCoolWindowPopup::ClosePopup() {
  // closing_ stops a second round when OnHide, or a submenu that closes, leads back here.
  if (!shown_ || closing_) return;
  // A torn off menu stays on the screen; only the menus below it close.
  if (Parent()) return CloseSubmenus();
  TBusy busy(this);
  struct TClosing {  // whatever OnHide raises
    TCoolWindowPopup& Menu;
    ~TClosing() {
      Menu.closing_ = Menu.shown_ = false;
      // Only a menu that hangs on no item of a window resets this. The end of a submenu must not
      // hide the items again in the menu above it.
      if (!Menu.item_ || !Menu.item_->GetCoolWindow()) THookList::All().ShowHiddenItems = false;
      THookList::All().Closed(&Menu);
      if (!Menu.Is(csDestroying)) Menu.HideFloating();
    }
  } closing{*this};
  // Set before any other code runs; the destructor above clears it together with shown_.
  closing_ = true;
  timer_->SetEnabled(false);
  CloseSubmenus();
  OnHide(this);
}

void TCoolWindowPopup::CloseSubmenus() {
  for (TCoolItem* item : Items())
    if (TCoolWindowPopup* below = item->CoolWindowPopupName()) below->ClosePopup();
}

void TCoolWindowPopup::CloseMenu() {
  if (!shown_) return;
  // Looked up before closing, since OnHide may cut the menu from its item and with it the way to
  // the bar.
  TCoolWindowMain* bar = GetOwningMenuBar();
  ClosePopup();
  if (bar) bar->SelectAll(false);
}

void TCoolWindowPopup::CloseSoon() { timer_->SetEnabled(true); }

// Runs a while after the item was left, or another one selected. When the mouse has gone into the menu meanwhile, the
// item is selected again and the menu stays.
void TCoolWindowPopup::Execute(TObject*) {
  timer_->SetEnabled(false);
  if (!shown_ || !item_) return;
  // The mouse counts as inside on the item itself, in this menu or in an open one below it. The
  // search begins with the menu opened last and climbs no further than this one.
  bool inside = item_->UnderMouse();
  for (const TCoolWindowPopup* menu = THookList::All().ActivePopup(); menu && !inside;
       menu = menu == this || !menu->item_ ? nullptr : menu->item_->GetPopupWindow())
    inside = Holds(menu) && IsCursorInWindow(*menu);  // not in that of another item, opened meanwhile
  if (inside) {
    item_->DeselectOthers();
    return item_->SetSelected(true);
  }
  ClosePopup();
  // OnHide may have changed or cleared item_ in the meantime.
  if (item_) item_->SetSelected(false);
}

// --- Input -----------------------------------------------------------------------------------------------------

bool TCoolWindowPopup::IsShortCut(int key, TShiftState shift) {
  const TShortCut pressed = ::ShortCut(key, shift);
  // Items without a short cut would match scNone, and the first of them would be clicked.
  if (pressed == scNone) return false;
  for (TCoolItem* item : Items())
    if (item->ShortCut() == pressed && item->Enabled() && item->Visible()) return item->Click(), true;
  return false;
}

// A press on the opener leaves the menu open until the button is let go. A click then opens the menu again when only
// the mouse had opened it, and closes it when it had been asked for; the second one of a double click leaves it open.
// Without a click the menu closes.
bool TCoolWindowPopup::StaysFor(const TInput& input) {
  if (input.Kind == ikMouseDown && !item_ && input.Button == mbLeft && input.Target && input.Target == opener_.Get()) {
    // A menu that was only hovered goes to ClickAsks, and the click makes Popup set a new reason.
    // One that was asked for goes to ClickCloses: Popup returns at once, the reason stays, and the
    // posted close goes through.
    reason_ = reason_ == AskedFor && !input.Shift.Has(ssDouble) ? ClickCloses : ClickAsks;
    return true;
  }
  const auto opener_pressed = [this] { return reason_ == ClickAsks || reason_ == ClickCloses; };
  if (input.Kind == ikMouseMove && opener_pressed() && IsCursorInWindow(*this)) SetCapture(nullptr);  // dragged into it
  // Posted, because the click follows the release of the button and must have had its chance to
  // open the menu again.
  if (input.Kind == ikMouseUp && opener_pressed())
    Post(this, [this, opener_pressed] {
      if (opener_pressed()) CloseMenu();  // the click has not opened it again
    });
  return false;
}

// A menu opens by itself when the mouse passes over its button. Until somebody has asked for it, nothing that is typed
// is meant for it.
bool TCoolWindowPopup::ListensToKeys(const TInput& input) const {
  if (!shown_) return false;
  // A torn off menu hears keys only while the form around it is the active one.
  if (Parent()) return TopForm(this) == Screen().ActiveForm();
  const TCoolWindowMain* bar = GetOwningMenuBar();
  // Escape closes even a menu that the mouse alone has opened.
  if (input.Key == VK_ESCAPE || (bar && bar->Shown())) return true;
  const TCoolWindowPopup* first = this;
  while (first->item_ && first->item_->GetPopupWindow()) first = first->item_->GetPopupWindow();
  // The topmost menu answers for those below it: how a submenu was opened makes no difference.
  return first->reason_ != Hovered;
}

// While a dialog waits for its answer, the short cuts of the forms behind it do: they could change what it asks about.
static bool WaitsForDialog(const TCoolWindowPopup& menu) {
  const TCustomForm* dialog = TFocus::Modal();
  // A menu tied to a form by name needs no test here: HandleInput has already made sure that this
  // form is the active one.
  if (!dialog || !menu.ParentFormName().empty()) return false;
  const TControl* bar = menu.GetOwningMenuBar();
  const TCustomForm* form = TopForm(bar ? bar : dynamic_cast<const TControl*>(menu.Owner()));
  return form && form != dialog && !form->Active();  // a window of the dialog's own may be in front
}

bool TCoolWindowPopup::LostItsForm() const {
  // owner_showed_ is set only when the owner is a form, and this permits the cast.
  return Parent() && owner_showed_ && !static_cast<const TCustomForm*>(Owner())->Showing();
}

bool TCoolWindowPopup::HandleInput(const TInput& input) {
  if (LostItsForm()) {
    if (TCustomForm* around = TopForm(this)) around->Hide();
    return false;
  }
  // From this press on a menu that had only been hovered listens to the keys.
  if (shown_ && input.Kind == ikMouseDown && input.Target == this) reason_ = AskedFor;
  // Must come before ClosesMenus: the opener lies outside the menu, and the press on it would
  // close the menu at once.
  if (shown_ && StaysFor(input)) return false;
  if (shown_ && THookList::All().ClosesMenus(input)) return CloseMenu(), false;  // the press still arrives
  if (input.Kind != ikKeyDown) return false;
  const TCustomForm* form = Screen().ActiveForm();
  if (!parent_form_.empty() && !(form && SameText(form->Name(), parent_form_))) return false;
  // Reached by closed menus as well, which is how their short cuts work. Keys that are meant as
  // text are left to whoever is being typed into.
  if (!IsForText(input) && !WaitsForDialog(*this) && IsShortCut(input.Key, input.Shift)) return true;
  bool handled = ListensToKeys(input);
  if (handled) KeyAction(input.Key, input.Shift);
  if (Is(csDestroying)) return handled;
  // The handler gets the key and the answer by reference, for closed menus too. What it leaves in
  // handled decides whether the key goes any further.
  int key = input.Key;
  OnKeyHandled(this, key, input.Shift, handled);
  return handled;
}

void TCoolWindowPopup::KeyAction(int key, TShiftState shift) {
  if (PassToItem(key, shift)) return;
  TCoolItem* item = GetSelectedItem();
  TCoolWindowMain* bar = GetOwningMenuBar();
  // Only the choice of the case is mirrored. Navigate and SelectNextItem get the key as it was
  // pressed.
  switch (LeftToRight(key)) {
    case VK_RETURN:
      if (!item || !item->Enabled()) return;
      if (bar && !item->CoolWindowPopupName()) {
        // A command ends the choosing, so the bar leaves its menu mode and loses its selection
        // before the command runs.
        bar->SetMode(false, false);
        bar->SelectAll(false);
      }
      return item->Click();
    case VK_ESCAPE:
      ClosePopup();
      // Escape goes back one level: the menu closes, while the bar is given the mode that it has
      // already.
      if (item_ && item_->GetMainWindow()) item_->GetMainWindow()->SetMode(item_->GetMainWindow()->Shown(), true);
      return;
    case VK_DOWN:
    case VK_UP: return SelectNextItem(key, key == VK_DOWN);
    case VK_RIGHT:
      if (item && item->CoolWindowPopupName()) {
        if (!item->Enabled()) return;
        return dynamic_cast<TCoolItemImage*>(item) ? item->OpenMenu() : item->Click();  // not the picture's command
      }
      // On an item without a menu the arrow has nothing to open, so it is handed to the bar.
      if (bar) bar->Navigate(key, shift);
      return;
    case VK_F1: return ShowHelp();
    case VK_LEFT:
      // A menu that hangs on no item has nothing to go back to and stays open.
      if (!item_) return;
      ClosePopup();
      // When the item stands in another drop-down and not on a bar, closing this menu is all that
      // the arrow does.
      if (item_ && item_->GetMainWindow()) item_->GetMainWindow()->Navigate(key, shift);
      return;
    default: ClickAccelerators(key);
  }
}
