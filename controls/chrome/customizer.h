#pragma once

#include "controls/chrome/menu_window.h"

class TAction;
class TComboBox;
class TScrollBox;

// Menu items as a list in a scroll box. A click or an arrow key selects one, and it can be dragged to another place or
// into another list; none does what it would do in a menu. Every change of the items ends the selection.
class TCoolWindowCustomizer : public TCoolWindow {
  CLASS_OF(TCoolWindowCustomizer, TCoolWindow)
 public:
  explicit TCoolWindowCustomizer(TComponent* owner);

  void Choose(TCoolItem* item);  // as a click does: takes the focus. Null: none

  // The item index of the next one that shows; -1 when there is none.
  int NextItemIndex(int index) const { return Beside(index, 1); }
  int PrevItemIndex(int index) const { return Beside(index, -1); }

  void ReorderItems() override;
  void FitItems() override;  // fills its box until they need more
  TRole Role() const override { return rlList; }
  bool Stores(std::string_view) const override { return false; }  // a saved list is its items

 protected:
  bool HandleInput(const TInput&) override { return false; }
  void CloseMenu() override {}
  void Arranged() override { SelectAll(false); }
  void Resize() override;
  void Paint(TCanvas& canvas) override;
  void FocusGained() override { Invalidate(); }
  void FocusLost() override { Invalidate(); }
  bool ChildKey(int key, TShiftState shift) override;
  void KeyAction(int key, TShiftState shift) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void DragOver(TControl* source, int x, int y, TDragState state, bool& accept) override;
  void DragDrop(TControl* source, int x, int y) override;

 private:
  int Beside(int index, int step) const;
};

// Lets the user rearrange the drop-downs of a menu bar, take items out of them and put them back. The lists hold the
// menus' own items, which stay the same objects whatever the answer is. TCoolWindowMain::Execute shows it.
class TCustomizerForm : public TForm {
  CLASS_OF(TCustomizerForm, TForm)
 public:
  using TForm::TForm;

  // True: OK. The drop-downs keep their new order then, and the available items are saved. False at once when no
  // drop-down that the application owns hangs on the bar.
  bool Execute(TCoolWindowMain& menu_bar);

  TComboBox* MainItemsComboBox = nullptr;
  TScrollBox *AvailPanel = nullptr, *CoolPopupPanel = nullptr;
  TCoolWindowCustomizer *CoolWindowAvail = nullptr, *CoolWindowMenu = nullptr;
  TAction *AddAction = nullptr, *RemoveAction = nullptr, *UpAction = nullptr, *DownAction = nullptr;

 private:
  // An item as it was before it came into a list, where it must be enabled and free to be dragged.
  struct TCoolItemDragMode {
    TRef<TCoolItem> Item;
    TDragMode DragMode;
    bool Enabled, ActionEnabled, AutoAdjust, ParentAutoAdjust;
    TRect Bounds;
  };
  struct TSubmenuCoolItem {
    TRef<TCoolWindowPopup> Popup;
    TRef<TCoolItem> CoolItem;
  };
  struct TListedPopup {
    TRef<TCoolWindowPopup> Popup;
    std::vector<TRef<TCoolItem>> Items;  // before the dialog
  };

  void ListPopups(TCoolWindowMain& menu_bar);
  void LoadAvailItems(TCoolWindowMain& menu_bar);
  void LoadMenuItems(TCoolWindowPopup* popup);
  void StoreMenuItems(TCoolWindowPopup* popup);
  void Lend(TCoolItem& item, TCoolWindowCustomizer& list);
  void GiveBack(TCoolItem& item);
  void Finish(bool keep);
  void RestorePopups();
  int PlaceBeside(bool down) const;  // of the menu list's selected item; -1: none
  void MoveSelected(bool down);

  void MainItemsComboBoxChange(TObject*);
  void AddActionExecute(TObject*);
  void RemoveActionExecute(TObject*);
  void UpActionExecute(TObject*) { MoveSelected(false); }
  void DownActionExecute(TObject*) { MoveSelected(true); }
  void ActionUpdate(TObject*);

  std::vector<TListedPopup> listed_;  // as the combo box has them
  std::vector<TSubmenuCoolItem> submenus_;
  std::vector<TCoolItemDragMode> lent_;
  TRef<TCoolWindowPopup> current_popup_;
};
