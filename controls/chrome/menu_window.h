#pragma once

#include "controls/chrome/menu_item.h"
#include "platform/graphics/image_list.h"
#include "platform/ui/form.h"
#include "platform/ui/timer.h"

using TKeyEventEx = TEvent<TObject*, int&, TShiftState, bool&>;  // handled

// What holds menu items: drop-downs, menu bars and the lists of the customize dialog. Every menu window of the program
// sees the user's input before it is delivered, so menus need neither the focus nor the mouse for themselves.
class TCoolWindow : public TCustomControl {
  CLASS_OF(TCoolWindow, TCustomControl)
 public:
  explicit TCoolWindow(TComponent* owner);
  ~TCoolWindow() override;

  // A drop-down is on the screen. A bar is in menu mode: the user is choosing from it.
  bool Shown() const { return shown_; }

  void AddItem(TCoolItem* item) { item->SetParent(this); }
  std::vector<TCoolItem*> Items() const;  // in their order
  TCoolItem* GetSelectedItem() const;
  void SelectAll(bool value);
  void MoveItem(int from, int to);  // by item index

  // To that place, or to the end when it is not there.
  static void TransferItem(TCoolWindow& source, TCoolWindow& target, int item_index, int target_index);

  bool AutoAdjust() const { return auto_adjust_; }  // places its items
  void SetAutoAdjust(bool value);
  bool AutoSize() const { return auto_size_; }  // takes their size
  void SetAutoSize(bool value);
  TImageList* Images() const { return images_.Get(); }
  void SetImages(TImageList* images) { SetList(images_, images); }
  TImageList* DisabledImages() const { return disabled_images_.Get(); }  // for disabled items, in place of pale ones
  void SetDisabledImages(TImageList* images) { SetList(disabled_images_, images); }
  TBitmap& Wallpaper() { return wallpaper_; }              // tiled behind the items
  bool ForcedActiveX() const { return forced_active_x_; }  // kept for descriptions: items always feel the mouse
  void SetForcedActiveX(bool value) { forced_active_x_ = value; }
  std::string About() const { return MenusAbout; }
  void SetAbout(const std::string&) {}

  const TItemDimensions& Dimensions() const { return dimensions_; }  // the largest of all visible items
  virtual void ReorderItems() = 0;                                   // places them
  virtual void FitItems();  // takes their size as they stand, for whoever has placed some himself

  TPaintEvent OnPaint;
  TKeyEventEx OnKeyHandled;  // a key that the menu has seen; may be handed on or kept

  // Before it gets another size, in this order. The limits begin as its Constraints; 0: none.
  TEvent<TObject*, int&, int&, bool&> OnCanResize;               // the new width and height; may it?
  TEvent<TObject*, int&, int&, int&, int&> OnConstrainedResize;  // least width and height, then the most
  void SetBounds(int left, int top, int width, int height) override;

  // All items, whoever owns them, and what the window owns besides when it is written by itself.
  std::vector<TComponent*> GetChildren(const TComponent& root) const override;
  const TClass& FloatingDockSiteClass() const override;  // a TCoolDockForm (menu_bar.h)
  void Loaded() override;
  void Notification(TComponent* component, TOperation operation) override;

 protected:
  friend class TCoolItem;
  friend class TCoolItemTrigger;
  friend class THookList;

  virtual bool HandleInput(const TInput& input) = 0;  // true: nobody else gets it
  virtual void CloseMenu() = 0;                       // if it is open

  void ItemChanged();         // one of them has another size
  virtual void Arranged() {}  // items and window have their size
  int CombineDimensions();    // of items that stand below each other; answers the width that they need
  void StackItems(int top, int width);
  void UpdateActionLinks();
  bool PassToItem(int key, TShiftState shift);  // the selected item's own handler took it
  void ClickAccelerators(int key);              // of items that can be used
  void SelectNextItem(int key, bool forward);
  void ShowHelp();                 // of the selected item
  int LeftToRight(int key) const;  // left and right arrow change places in a window that runs from right to left
  void TellSelected(const TCoolItem* item);  // to a screen reader

  void Paint(TCanvas& canvas) override;
  void EnabledChanged() override;
  void BiDiModeChanged() override;

  bool Arranges() const { return !Is(csLoading) && !Is(csDestroying) && !arranging_; }

  TItemDimensions dimensions_;
  bool shown_ = false;

 private:
  void SetList(TRef<TImageList>& member, TImageList* images);
  void RemeasureAll();
  TRef<TImageList> images_, disabled_images_;
  TBitmap wallpaper_;
  bool auto_adjust_ = true, auto_size_ = false, arranging_ = false, forced_active_x_ = false;
};

// All menu windows and what they have in common while some are open.
class THookList : private TInputObserver {
 public:
  static THookList& All();

  void Add(TCoolWindow* window);  // each does it itself
  void Remove(TCoolWindow* window);

  TCoolWindowPopup* ActivePopup() const { return open_.empty() ? nullptr : open_.back(); }  // opened last
  void Opened(TCoolWindowPopup* popup);
  void Closed(TCoolWindowPopup* popup);
  void CloseAll();
  void MouseLeft();  // a drop-down or an item in it

  // An event that closes menus: a press or the wheel outside of them, a key with Alt, another window in front.
  bool ClosesMenus(const TInput& input) const;

  TWinControl* UnderMouse() const { return under_mouse_.Get(); }  // null when a key came last
  bool KeyLast() const { return key_last_; }

  // Calls the item's Waited when the mouse has rested on it that long. There is one such item at a time.
  void Wait(TCoolItem* item, int milliseconds);

  bool ShowHiddenItems = false;   // drop-downs show what they hide as a rule
  bool CustomizerActive = false;  // the customize dialog runs: no menu sees any input

 private:
  THookList();
  bool Observe(const TInput& input) override;
  bool GoesOnToTitle(const TInput& input);
  std::vector<TRef<TCoolWindow>> InOrder() const;  // those that are asked first in front

  std::vector<TCoolWindow*> windows_;
  std::vector<TCoolWindowPopup*> open_;
  TRef<TWinControl> under_mouse_;
  TPoint mouse_;
  bool key_last_ = false, away_ = false;  // the user works in another program
  TRef<TCoolItem> waiting_;
  TOwned<TTimer> timer_;
};

// The mouse is over the control, whatever lies in between. Works for drop-downs as well.
bool IsCursorInWindow(const TWinControl& control);
