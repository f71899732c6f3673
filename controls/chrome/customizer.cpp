#include "controls/chrome/customizer.h"

#include "controls/chrome/menu_bar.h"
#include "controls/chrome/menu_layout.h"
#include "controls/chrome/menu_usage.h"
#include "controls/chrome/special_items.h"
#include "platform/core/published.h"
#include "platform/ui/application.h"
#include "platform/widgets/plain_combo.h"

PUBLISHED(TCoolWindowCustomizer) {
  PROPERTY(Align, alClient);
  PROPERTY(AutoSize, true);
  PROPERTY(TabStop, true);
}

PUBLISHED(TCustomizerForm) {
  COMPONENTS(MainItemsComboBox, AvailPanel, CoolPopupPanel, CoolWindowAvail, CoolWindowMenu, AddAction, RemoveAction,
             UpAction, DownAction);
  HANDLERS(MainItemsComboBoxChange, AddActionExecute, RemoveActionExecute, UpActionExecute, DownActionExecute,
           ActionUpdate);
}

namespace {

constexpr int Margin = 1;  // around the items of a list, for the focus line
constexpr const char* AvailName = "~avail";

// Triggers and scrollers belong to the drop-down itself and are no commands.
bool IsArrow(const TCoolItem* item) {
  return dynamic_cast<const TCoolItemTrigger*>(item) || dynamic_cast<const TCoolItemScroller*>(item);
}

bool ActionEnabled(const TCoolItem& item) { return !item.Action() || item.Action()->Enabled(); }

void Append(TCoolWindow& window, TCoolItem& item) {
  item.SetSelected(false);
  window.AddItem(&item);
  window.MoveItem(item.GetItemIndex(), static_cast<int>(window.Items().size()) - 1);
}

}  // namespace

// --- The lists -------------------------------------------------------------------------------------------------

TCoolWindowCustomizer::TCoolWindowCustomizer(TComponent* owner) : TCoolWindow(owner) {
  SetTabStop(true);
  SetAutoSize(true);
  SetAlign(alClient);
}

void TCoolWindowCustomizer::Choose(TCoolItem* item) {
  TakeFocus();
  SelectAll(false);
  if (!item) return;
  item->SetSelected(true);
  TellItemChosen(item->GetControlIndex());
  if (auto* box = dynamic_cast<TScrollBox*>(Parent())) box->ScrollInView(item);
}

int TCoolWindowCustomizer::Beside(int index, int step) const {
  const auto items = Items();
  for (index += step; index >= 0 && index < static_cast<int>(items.size()); index += step)
    if (items[static_cast<std::size_t>(index)]->Visible()) return index;
  return -1;
}

void TCoolWindowCustomizer::ReorderItems() {
  CombineDimensions();
  for (TCoolItem* item : Items()) item->SetLeft(Margin);
  StackItems(Margin, ClientWidth() - 2 * Margin);
}

void TCoolWindowCustomizer::FitItems() {
  if (!Parent()) return;
  int height = 0;
  for (const TCoolItem* item : Items())
    if (item->Visible()) height = std::max(height, item->BoundsRect().Bottom + Margin);
  if (height <= Parent()->ClientHeight()) return SetAlign(alClient);
  SetAlign(alNone);
  SetHeight(height);
  SetWidth(Parent()->ClientWidth());  // beside the scroll bar that has come
}

void TCoolWindowCustomizer::Resize() {
  ReorderItems();
  inherited::Resize();
}

void TCoolWindowCustomizer::Paint(TCanvas& canvas) {
  inherited::Paint(canvas);
  if (Focused()) DrawFocusRect(canvas, ClientRect());
}

bool TCoolWindowCustomizer::ChildKey(int key, TShiftState shift) {
  return key == VK_TAB && inherited::ChildKey(key, shift);
}

void TCoolWindowCustomizer::KeyAction(int key, TShiftState shift) {
  if (PassToItem(key, shift)) return;
  if (key == VK_RETURN || key == VK_ESCAPE) inherited::ChildKey(key, shift);  // the dialog's after all
  if ((key != VK_DOWN && key != VK_UP) || shift.Has(ssCtrl)) return;
  const auto items = Items();
  const int step = key == VK_DOWN ? 1 : -1;
  int index = GetSelectedItem() ? Beside(GetSelectedItem()->GetItemIndex(), step) : -1;
  if (index < 0) index = Beside(key == VK_DOWN ? -1 : static_cast<int>(items.size()), step);
  if (index >= 0) Choose(items[static_cast<std::size_t>(index)]);
}

void TCoolWindowCustomizer::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) Choose(nullptr);
  inherited::MouseDown(button, shift, x, y);
}

void TCoolWindowCustomizer::DragOver(TControl* source, int x, int y, TDragState state, bool& accept) {
  inherited::DragOver(source, x, y, state, accept);
  accept = accept || DragMode() == dmAutomatic || dynamic_cast<TCoolItem*>(source);
}

void TCoolWindowCustomizer::DragDrop(TControl* source, int x, int y) {
  if (auto* item = dynamic_cast<TCoolItem*>(source)) {
    Append(*this, *item);
    item->SetDragMode(dmAutomatic);
  }
  inherited::DragDrop(source, x, y);
}

// --- The dialog: beginning and end -----------------------------------------------------------------------------

bool TCustomizerForm::Execute(TCoolWindowMain& menu_bar) {
  THookList& menus = THookList::All();
  menus.CloseAll();
  menus.ShowHiddenItems = menus.CustomizerActive = true;
  bool ok = false;
  try {
    ListPopups(menu_bar);
    if (!listed_.empty()) {
      LoadAvailItems(menu_bar);
      MainItemsComboBox->SetItemIndex(0);
      LoadMenuItems(listed_[0].Popup.Get());
      ok = ShowModal() == mrOk;
    }
  } catch (...) {
    Finish(false);
    throw;
  }
  Finish(ok);
  return ok;
}

void TCustomizerForm::ListPopups(TCoolWindowMain& menu_bar) {
  MainItemsComboBox->Items().Clear();
  for (const auto& popup : ApplicationPopups()) {
    if (!popup) continue;
    TCoolItem* item = popup->CoolItem();
    if (!dynamic_cast<TCoolItemMain2000*>(item) || item->Parent() != &menu_bar) {
      submenus_.push_back({popup, item});
      popup->SetCoolItem(nullptr);
      continue;
    }
    MainItemsComboBox->Items().Add(StripHotkey(item->Caption()), popup.Get());
    const auto items = popup->Items();
    listed_.push_back({popup, {items.begin(), items.end()}});
    popup->UpdateHiddenItems();
  }
}

// Offers the saved items, then whatever else stands in no menu: new commands, and those of a damaged layout.
void TCustomizerForm::LoadAvailItems(TCoolWindowMain& menu_bar) {
  try {
    LoadWindowLayout(*CoolWindowAvail, MenuRegistryKey(), AvailName, &menu_bar);  // the bar outlives this form
  } catch (const Exception& error) {
    Application().HandleException(error);
  }
  for (TCoolItem* item : ItemsSetAside())
    if (!IsArrow(item)) CoolWindowAvail->AddItem(item);
  for (TCoolItem* item : CoolWindowAvail->Items()) {
    item->PutAway(false);
    item->SetLeft(0);  // where it will stand in a menu
    Lend(*item, *CoolWindowAvail);
  }
}

void TCustomizerForm::Finish(bool keep) {
  THookList::All().ShowHiddenItems = THookList::All().CustomizerActive = false;
  for (const auto& [popup, item] : std::exchange(submenus_, {}))
    if (popup) popup->SetCoolItem(item.Get());
  StoreMenuItems(current_popup_.Get());
  if (!keep) RestorePopups();
  for (const TCoolItemDragMode& lent : std::vector(lent_))
    if (lent.Item) GiveBack(*lent.Item.Get());
  if (keep) SaveWindowLayout(*CoolWindowAvail, MenuRegistryKey(), AvailName);
  for (TCoolItem* item : CoolWindowAvail->Items()) SetItemAside(*item);  // or they would end with the list
  listed_.clear();
  lent_.clear();
}

void TCustomizerForm::RestorePopups() {
  for (const auto& [popup, items] : listed_)
    for (const auto& item : items)
      if (popup && item) Append(*popup.Get(), *item.Get());
  for (const auto& [popup, items] : listed_)
    for (TCoolItem* item : popup ? popup->Items() : std::vector<TCoolItem*>()) {
      const auto same = [item](const auto& one) { return one.Get() == item; };
      if (std::none_of(items.begin(), items.end(), same)) CoolWindowAvail->AddItem(item);
    }
}

// --- Between menus and lists -----------------------------------------------------------------------------------

void TCustomizerForm::Lend(TCoolItem& item, TCoolWindowCustomizer& list) {
  lent_.push_back({&item, item.DragMode(), item.Enabled(), ActionEnabled(item), item.AutoAdjust(),
                   item.ParentAutoAdjust(), item.BoundsRect()});
  item.SetSelected(false);
  item.SetDragMode(dmAutomatic);
  item.SetEnabled(true);
  item.SetAutoAdjust(true);
  list.AddItem(&item);
  item.UpdateDimensions();
}

void TCustomizerForm::GiveBack(TCoolItem& item) {
  const auto found = std::find_if(lent_.begin(), lent_.end(), [&](auto& one) { return one.Item.Get() == &item; });
  if (found == lent_.end()) return;
  const TCoolItemDragMode was = *found;
  lent_.erase(found);
  item.SetDragMode(was.DragMode);
  // An action tells its items of a change only once.
  item.SetEnabled(ActionEnabled(item) == was.ActionEnabled ? was.Enabled : ActionEnabled(item));
  item.SetAutoAdjust(was.AutoAdjust);
  item.SetParentAutoAdjust(was.ParentAutoAdjust);
  item.SetBounds(was.Bounds.Left, was.Bounds.Top, was.Bounds.Width(), was.Bounds.Height());
  item.UpdateDimensions();
}

void TCustomizerForm::LoadMenuItems(TCoolWindowPopup* popup) {
  current_popup_ = popup;
  if (!popup) return;
  CoolWindowMenu->SetImages(popup->Images());
  if (popup->Images()) CoolWindowAvail->SetImages(popup->Images());
  for (TCoolItem* item : popup->Items())
    if (!IsArrow(item)) Lend(*item, *CoolWindowMenu);
  CoolPopupPanel->ScrollTo(0, 0);
}

void TCustomizerForm::StoreMenuItems(TCoolWindowPopup* popup) {
  current_popup_ = nullptr;
  const auto arrows = popup ? popup->Items() : std::vector<TCoolItem*>();
  for (TCoolItem* item : CoolWindowMenu->Items()) {
    item->SetSelected(false);
    item->SetParent(popup ? static_cast<TCoolWindow*>(popup) : CoolWindowAvail);
    if (popup) GiveBack(*item);
  }
  for (auto arrow = arrows.rbegin(); arrow != arrows.rend(); ++arrow) Append(*popup, **arrow);
}

// --- Commands --------------------------------------------------------------------------------------------------

void TCustomizerForm::MainItemsComboBoxChange(TObject*) {
  const int index = MainItemsComboBox->ItemIndex();
  if (index < 0 || index >= static_cast<int>(listed_.size())) return;
  StoreMenuItems(current_popup_.Get());
  LoadMenuItems(listed_[static_cast<std::size_t>(index)].Popup.Get());
}

void TCustomizerForm::AddActionExecute(TObject*) {
  TCoolItem* item = CoolWindowAvail->GetSelectedItem();
  if (!item) return;
  Append(*CoolWindowMenu, *item);
  CoolPopupPanel->ScrollInView(item);
}

void TCustomizerForm::RemoveActionExecute(TObject*) {
  TCoolItem* item = CoolWindowMenu->GetSelectedItem();
  if (!item) return;
  Append(*CoolWindowAvail, *item);
  AvailPanel->ScrollInView(item);
}

int TCustomizerForm::PlaceBeside(bool down) const {
  const TCoolItem* item = CoolWindowMenu->GetSelectedItem();
  if (!item) return -1;
  return down ? CoolWindowMenu->NextItemIndex(item->GetItemIndex())
              : CoolWindowMenu->PrevItemIndex(item->GetItemIndex());
}

void TCustomizerForm::MoveSelected(bool down) {
  const int place = PlaceBeside(down);
  if (place < 0) return;
  TCoolItem* item = CoolWindowMenu->GetSelectedItem();
  CoolWindowMenu->MoveItem(item->GetItemIndex(), place);
  item->SetSelected(true);
  CoolPopupPanel->ScrollInView(item);
}

void TCustomizerForm::ActionUpdate(TObject*) {
  AddAction->SetEnabled(CoolWindowAvail->GetSelectedItem());
  RemoveAction->SetEnabled(CoolWindowMenu->GetSelectedItem());
  UpAction->SetEnabled(PlaceBeside(false) >= 0);
  DownAction->SetEnabled(PlaceBeside(true) >= 0);
}
