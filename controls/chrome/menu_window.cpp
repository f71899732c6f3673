/*
 * Provides the common base of the windows that hold menu items, and the one list through which
 * they all see the user's input. A change to an item goes through ItemChanged, which has the
 * derived class place the items, may fit the window around them and then calls Arranged. Each
 * window enters itself in THookList when it is constructed and leaves it when it is destroyed. The
 * list observes input while it holds a window; it first updates what it knows of mouse and keys,
 * then asks the windows in turn until one keeps the event.
 */
#include "controls/chrome/menu_window.h"

#include "controls/chrome/menu_bar.h"
#include "controls/chrome/menu_layout.h"
#include "controls/chrome/popup_menu.h"
#include "controls/chrome/special_items.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"

PUBLISHED(TCoolWindow) {
  PROPERTY(ParentFont, false);
  PROPERTY(ParentColor, false);
  UNSTORED(About);
  PROPERTY(Color, clMenu);
  PROPERTY(AutoAdjust, true);
  PROPERTY(AutoSize, false);
  PROPERTY(Images, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(ForcedActiveX, false);
  EVENT(OnPaint);
  EVENT(OnKeyHandled);
  EVENT(OnConstrainedResize);
}

TCoolWindow::TCoolWindow(TComponent* owner) : TCustomControl(owner) {
  SetColor(clMenu);
  Font().AssignNamed("menu");
  Font().SetColor(clMenuText);
  SetControlStyle(ControlStyle() + TControlStyle{csOpaque});
  wallpaper_.OnChange = [this](TObject*) { Invalidate(); };
  THookList::All().Add(this);
}

// The list holds plain pointers, so a window must not go without taking itself out.
TCoolWindow::~TCoolWindow() { THookList::All().Remove(this); }

// --- Items -----------------------------------------------------------------------------------------------------

std::vector<TCoolItem*> TCoolWindow::Items() const {
  std::vector<TCoolItem*> items;
  // Other controls may stand among the items. An index into this vector is therefore not always
  // the index among Controls.
  for (TControl* control : Controls())
    if (auto* item = dynamic_cast<TCoolItem*>(control)) items.push_back(item);
  return items;
}

TCoolItem* TCoolWindow::GetSelectedItem() const {
  for (TControl* control : Controls())
    if (auto* item = dynamic_cast<TCoolItem*>(control); item && item->Selected()) return item;
  return nullptr;
}

void TCoolWindow::SelectAll(bool value) {
  for (TCoolItem* item : Items()) item->SetSelected(value);
}

void TCoolWindow::MoveItem(int from, int to) {
  const auto items = Items();
  const int count = static_cast<int>(items.size());
  if (from < 0 || from >= count || to < 0 || to >= count) return;
  // Both indices count items only, while the new place is one among all controls, so the item that
  // stands there now lends its own. With a plain control at 0 and items at 1, 2 and 3, MoveItem(0,
  // 2) asks for place 3.
  SetChildOrder(items[static_cast<std::size_t>(from)], items[static_cast<std::size_t>(to)]->GetControlIndex());
  ItemChanged();
}

void TCoolWindow::TransferItem(TCoolWindow& source, TCoolWindow& target, int item_index, int target_index) {
  const auto items = source.Items();
  if (item_index < 0 || item_index >= static_cast<int>(items.size())) return;
  // Counted before the item is added, this is the index that a newcomer gets at the end. MoveItem
  // refuses a target_index that names no item, and the newcomer then stays last.
  const int last = static_cast<int>(target.Items().size());
  target.AddItem(items[static_cast<std::size_t>(item_index)]);
  target.MoveItem(last, target_index);
}

void TCoolWindow::ItemChanged() {
  if (!Arranges()) return;
  TBusy busy(this);
  // While this is set Arranges answers no, so a change reported by the placing or fitting below
  // does not start the whole round again.
  const TMeanwhile arranging(arranging_, true);
  if (auto_adjust_) ReorderItems();
  if (auto_size_) FitItems();
  Arranged();
}

int TCoolWindow::CombineDimensions() {
  TItemDimensions& all = dimensions_;
  all = {};
  for (const TCoolItem* item : Items()) {
    if (!item->Visible()) continue;
    const TItemDimensions& one = item->Dimensions();
    // Each field takes its maximum by itself: the widest text and the widest short cut may come
    // from different items, and both must fit in one row of columns.
    for (auto field : {&TItemDimensions::GlyphWidth, &TItemDimensions::GlyphHeight, &TItemDimensions::TextWidth,
                       &TItemDimensions::TextHeight, &TItemDimensions::ShortCutWidth, &TItemDimensions::GlyphSpace,
                       &TItemDimensions::TextSpace, &TItemDimensions::ShortCutSpace, &TItemDimensions::VertSpace,
                       &TItemDimensions::ItemWidth, &TItemDimensions::ItemHeight})
      all.*field = std::max(all.*field, one.*field);
  }
  // ItemWidth is a least width for the three columns together; the spaces are added on top of it.
  // Text 100, short cut 40 and glyph 16 with spaces of 4, 10 and 2 need 156 + 8 + 10 + 4 = 178. A
  // column that no visible item uses adds no space.
  int width = std::max(all.TextWidth + all.ShortCutWidth + all.GlyphWidth, all.ItemWidth);
  if (all.TextWidth) width += 2 * all.TextSpace;
  if (all.ShortCutWidth) width += all.ShortCutSpace;
  if (all.GlyphWidth) width += 2 * all.GlyphSpace;
  return width;
}

void TCoolWindow::StackItems(int top, int width) {
  int y = top;
  for (TCoolItem* item : Items()) {
    if (!item->Visible()) continue;
    if (!item->AutoAdjust()) {
      // An item that is not adjusted keeps its bounds, and the stack grows by the distance to its
      // lower edge. With y at 40 and an item from 50 to 70, y becomes 70.
      y += std::abs(item->Top() + item->Height() - y);
      continue;
    }
    const int height = item->Dimensions().ItemHeight ? item->Dimensions().ItemHeight : item->Height();
    auto* scroller = dynamic_cast<TCoolItemScroller*>(item);
    // A scroller takes no room in the stack: y does not grow for it, so the item after it begins
    // at the same height as if the scroller were not there.
    item->SetBounds(item->Left(), scroller && scroller->ScrollingType() == stUp ? 0 : y, width, height);
    if (!scroller) y += height;
  }
  Invalidate();
}

void TCoolWindow::SetBounds(int left, int top, int width, int height) {
  // A mere move asks no handler, and neither does a size set while the window is loaded or
  // destroyed.
  if ((width == Width() && height == Height()) || Is(csLoading) || Is(csDestroying))
    return inherited::SetBounds(left, top, width, height);
  TBusy busy(this);
  bool resize = true;
  OnCanResize(this, width, height, resize);
  // A refusal drops the whole call, the new position included.
  if (!resize) return;
  TConstraints limits = Constraints();
  OnConstrainedResize(this, limits.MinWidth, limits.MinHeight, limits.MaxWidth, limits.MaxHeight);
  // A handler may have begun to destroy the window.
  if (Is(csDestroying)) return;
  // The least size is applied last and wins when the limits contradict each other. A size of 300
  // with least 100 and most 200 becomes 200; with least 250 and most 200 it becomes 250.
  auto within = [](int size, int least, int most) { return std::max(most > 0 ? std::min(size, most) : size, least); };
  inherited::SetBounds(left, top, within(width, limits.MinWidth, limits.MaxWidth),
                       within(height, limits.MinHeight, limits.MaxHeight));
}

void TCoolWindow::FitItems() {
  int right = 0, bottom = 0;
  for (const TControl* control : Controls()) {
    if (!control->Visible()) continue;
    right = std::max(right, control->Left() + control->Width());
    bottom = std::max(bottom, control->Top() + control->Height());
  }
  // The items' extent is in client coordinates, so the frame, the difference between outer and
  // client size, is added. With items reaching to 120, a Width of 106 and a ClientWidth of 100,
  // the new width is 126.
  SetBounds(Left(), Top(), right + Width() - ClientWidth(), bottom + Height() - ClientHeight());
}

void TCoolWindow::RemeasureAll() {
  for (TCoolItem* item : Items()) item->UpdateDimensions();
}

void TCoolWindow::Loaded() {
  inherited::Loaded();
  ItemChanged();
}

// --- Settings --------------------------------------------------------------------------------------------------

void TCoolWindow::SetAutoAdjust(bool value) {
  if (value == auto_adjust_) return;
  auto_adjust_ = value;
  for (TCoolItem* item : Items()) item->SetParentAutoAdjust(item->ParentAutoAdjust());
  ItemChanged();
}

void TCoolWindow::SetAutoSize(bool value) {
  auto_size_ = value;
  ItemChanged();
}

void TCoolWindow::SetList(TRef<TImageList>& member, TImageList* images) {
  // Needs the old list as well, so it must run before member is overwritten.
  WatchInstead(member.Get(), images, this, [this](TObject*) { RemeasureAll(); });
  member = images;
  RemeasureAll();
}

void TCoolWindow::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  // This goes by the type alone: the removal of any image list that is announced here measures the
  // items again.
  if (operation == opRemove && dynamic_cast<TImageList*>(component) && !Is(csDestroying)) RemeasureAll();
}

std::vector<TComponent*> TCoolWindow::GetChildren(const TComponent& root) const {
  std::vector<TComponent*> children(Controls().begin(), Controls().end());
  for (TComponent* one : Components())
    if (&root == this && !dynamic_cast<TControl*>(one)) children.push_back(one);
  return children;
}

const TClass& TCoolWindow::FloatingDockSiteClass() const { return TCoolDockForm::Class(); }

void TCoolWindow::EnabledChanged() {
  inherited::EnabledChanged();
  if (Is(csLoading)) return;
  for (TCoolItem* item : Items())
    if (item->ParentEnabled()) item->SetEnabled(Enabled());
}

void TCoolWindow::BiDiModeChanged() {
  inherited::BiDiModeChanged();
  ItemChanged();
}

void TCoolWindow::Paint(TCanvas& canvas) {
  TileBitmap(canvas, ClientRect(), wallpaper_);
  OnPaint(this, canvas);
}

// --- Keys ------------------------------------------------------------------------------------------------------

void TCoolWindow::UpdateActionLinks() {
  for (TCoolItem* item : Items())
    if (item->Action()) item->Action()->Update();
}

bool TCoolWindow::PassToItem(int key, TShiftState shift) {
  bool handled = false;
  if (TCoolItem* item = GetSelectedItem()) item->ItemKeyHandler(this, key, handled, shift);
  return handled;
}

void TCoolWindow::ClickAccelerators(int key) {
  if (!(key >= 'A' && key <= 'Z') && !(key >= '0' && key <= '9')) return;  // other keys only share their numbers
  // Gathered before the first click, because a click runs program code that may change or destroy
  // the items. Hence the references, which are tested again before each use.
  std::vector<TRef<TCoolItem>> marked;
  for (TCoolItem* item : Items())
    if (item->Visible() && item->Enabled() && IsAccel(static_cast<char>(key), item->Caption()))
      marked.emplace_back(item);
  if (marked.empty()) return;
  if (TCoolItem* selected = GetSelectedItem()) selected->SetSelected(false);
  for (auto& item : marked) {
    // An item without a menu is a command, so the open menus close before it runs. Closing them
    // may destroy the item, which is why it is tested once more for the click.
    if (item && !item->CoolWindowPopupName()) THookList::All().CloseAll();
    if (item) item->Click();
  }
}

void TCoolWindow::SelectNextItem(int key, bool forward) {
  const auto items = Items();
  const int count = static_cast<int>(items.size());
  const TCoolItem* selected = GetSelectedItem();
  // Without a selection the search begins just outside the list, so that the first step lands on
  // item 0 going forward and on the last item going back.
  int index = selected ? selected->GetItemIndex() : forward ? -1 : count;
  for (int i = 0; i < count; ++i) {
    // Adding count - 1 steps back without going below zero: of 5 items, 0 leads to (0 + 4) % 5 =
    // 4. Items that refuse the selection are passed over, and after count steps each was offered
    // once, the one selected before as the last.
    index = (index + (forward ? 1 : count - 1)) % count;
    if (items[static_cast<std::size_t>(index)]->SelectByKey(key)) return;
  }
}

void TCoolWindow::ShowHelp() {
  if (const TCoolItem* item = GetSelectedItem()) Application().HelpContext(item->HelpContext());
}

int TCoolWindow::LeftToRight(int key) const {
  if (!UseRightToLeftAlignment()) return key;
  return key == VK_LEFT ? VK_RIGHT : key == VK_RIGHT ? VK_LEFT : key;
}

void TCoolWindow::TellSelected(const TCoolItem* item) {
  if (shown_) TellItemChosen(item->GetControlIndex());
}

bool IsCursorInWindow(const TWinControl& control) {
  // Gives the outer corner of the window on the screen, so that its frame counts as part of it.
  const TPoint at = control.ClientToScreen({0, 0}) - control.ClientArea().TopLeft();
  return TRect::Of(at.X, at.Y, control.Width(), control.Height()).Contains(CursorPos());
}

// --- All menus -------------------------------------------------------------------------------------------------

THookList& THookList::All() {
  static THookList& all = *new THookList;  // outlives every window
  return all;
}

THookList::THookList() : timer_(new TTimer(nullptr)) {
  timer_->SetEnabled(false);
  timer_->OnTimer = [this](TObject*) {
    // Switched off before Waited runs, so that a Wait called from there starts the timer again and
    // is not undone.
    timer_->SetEnabled(false);
    if (TCoolItem* item = waiting_.Get(); item && item->UnderMouse()) item->Waited();
  };
}

void THookList::Add(TCoolWindow* window) {
  // Tested before the window goes in: the list observes input from its first window until Remove
  // takes out the last.
  if (windows_.empty()) AddInputObserver(this, orMenu);
  windows_.push_back(window);
}

void THookList::Remove(TCoolWindow* window) {
  std::erase(windows_, window);
  if (windows_.empty()) RemoveInputObserver(this);
}

void THookList::Opened(TCoolWindowPopup* popup) {
  // A menu that is listed already moves to the end. Each stands here once, and the last is the one
  // opened last.
  std::erase(open_, popup);
  open_.push_back(popup);
}

void THookList::Closed(TCoolWindowPopup* popup) {
  std::erase(open_, popup);
  // The timer may still be running for an item of this menu; it then finds nobody to call.
  if (waiting_ && waiting_->Parent() == popup) waiting_ = nullptr;
}

std::vector<TRef<TCoolWindow>> THookList::InOrder() const {
  std::vector<TRef<TCoolWindow>> all;
  if (ActivePopup()) all.emplace_back(ActivePopup());
  // The last opened drop-down comes first, then the others from the newest to the oldest. Windows
  // being destroyed are not asked.
  for (auto window = windows_.rbegin(); window != windows_.rend(); ++window)
    if (*window != ActivePopup() && !(*window)->Is(csDestroying)) all.emplace_back(*window);
  return all;
}

void THookList::CloseAll() {
  // InOrder hands out a list of its own, so windows may open, close or go while the loop runs.
  for (auto& window : InOrder())
    if (window) window->CloseMenu();
}

// No menu hears of a press in another program: without this it would stand over that program for good.
void THookList::MouseLeft() {
  if (away_ && !FindControl(CursorPos())) CloseAll();
}

// While a menu is open, one press goes on to the menu of another title.
bool THookList::GoesOnToTitle(const TInput& input) {
  const auto* bar = dynamic_cast<const TCoolWindowMain*>(input.Target);
  if (input.Kind != ikMouseDown || input.Button != mbLeft || !bar) return false;
  TControl* pressed = bar->ControlAtPos(bar->ScreenToClient(input.Screen), false);
  auto* title = dynamic_cast<TCoolItemMain2000*>(pressed);
  if (!title || !title->CoolWindowPopupName()) return false;
  // With no menu shown, or on the title whose menu is open already, the press takes its ordinary
  // way through the windows.
  if (title->IsOpenTitle() || std::none_of(windows_.begin(), windows_.end(), std::mem_fn(&TCoolWindow::Shown)))
    return false;
  CloseAll();
  if (!title->Is(csDestroying)) title->Click();
  return true;
}

bool THookList::ClosesMenus(const TInput& input) const {
  // A press counts as inside when its target or one of the target's parents is a drop-down,
  // whichever one that is. A press in a submenu therefore does not close the menu above it.
  const TControl* around = input.Target;
  while (around && !dynamic_cast<const TCoolWindowPopup*>(around)) around = around->Parent();
  const bool inside = around != nullptr;
  switch (input.Kind) {
    case ikMouseDown:
    case ikMouseWheel: return !inside;
    case ikMouseUp: return !inside && input.Button == mbMiddle;
    case ikKeyDown: return input.Key == VK_MENU || input.Key == VK_F10 || input.Shift.Has(ssAlt);
    case ikFrame:
    case ikActivated:
    case ikDeactivated: return true;
    default: return false;
  }
}

bool THookList::Observe(const TInput& input) {
  // Noted even while the customize dialog runs, so that away_ is right when the dialog ends.
  if (input.Kind == ikActivated || input.Kind == ikDeactivated) away_ = input.Kind == ikDeactivated;
  if (CustomizerActive) return false;
  // A menu that a key opens under the resting mouse belongs to the keys until the mouse moves.
  if (input.Kind == ikMouseMove && !open_.empty() && key_last_ && input.Screen == mouse_) return true;
  if (input.Kind == ikMouseMove || input.Kind == ikKeyDown)
    under_mouse_ = input.Kind == ikMouseMove ? input.Target : nullptr;
  if (input.Target) {
    // Events without a target change neither value. After a key mouse_ keeps the earlier position,
    // and by it the test above tells a real move from one reported at the same place.
    key_last_ = input.Kind == ikKeyDown || input.Kind == ikKeyUp;
    if (!key_last_) mouse_ = input.Screen;
  }
  // Comes before the windows are asked, since for them the same press lies outside the menus and
  // would only close them.
  if (GoesOnToTitle(input)) return true;
  for (auto& window : InOrder())
    if (window && window->HandleInput(input)) return true;
  if (input.Kind == ikActivated) LinkPendingItemRefs();  // the bars have loaded their layouts
  return false;
}

void THookList::Wait(TCoolItem* item, int milliseconds) {
  waiting_ = item;
  timer_->SetInterval(milliseconds);
  timer_->SetEnabled(true);
}
