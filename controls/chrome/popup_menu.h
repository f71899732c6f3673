#pragma once

#include "controls/chrome/menu_window.h"
#include "platform/ui/timer.h"

// A drop-down menu: a window above all others that never takes the focus or the mouse, so the program goes on behind
// it. It closes when the user presses elsewhere, and the press still arrives there.
//
// Keys choose from it: arrows, Enter, Escape and the marked letters. While the user is writing, only Escape does; the
// other keys are text.
//
// A Dockable menu has a band at its top by which it can be torn off: then it stays open in a window of its own until
// that is closed, or the form that owns it.
//
// Items may stand inside the menu in a form's description. A menu that is a class with a description of its own is
// created with New, as forms are.
class TCoolWindowPopup : public TCoolWindow {
  CLASS_OF(TCoolWindowPopup, TCoolWindow)
 public:
  explicit TCoolWindowPopup(TComponent* owner);

  void Popup(int x, int y);                                    // exactly there on the screen, but within it
  void PopupAtControl(const TControl& control, int x, int y);  // at a point of the control
  void ClosePopup();  // nothing when it is not shown. OnHide comes while it still is

  // The item whose menu this is. A menu never hangs below itself: with an item that stands in it, at any depth, it has
  // none.
  TCoolItem* CoolItem() const { return item_; }
  void SetCoolItem(TCoolItem* item);
  bool Holds(const TWinControl* window) const;  // the window is this menu or opens from it, at any depth
  TCoolWindowMain* GetOwningMenuBar() const;    // the bar from which one gets here; null for a menu that stands alone

  // Pictures for checked items and checked radio items, in place of the usual signs.
  TBitmap& CheckedGlyph() { return checked_glyph_.Bitmap(); }
  int NumCheckedGlyphs() const { return checked_glyph_.NumGlyphs(); }
  void SetNumCheckedGlyphs(int count) { checked_glyph_.SetNumGlyphs(std::min(count, 2)); }
  TBitmap& RadioGlyph() { return radio_glyph_.Bitmap(); }
  int NumRadioGlyphs() const { return radio_glyph_.NumGlyphs(); }
  void SetNumRadioGlyphs(int count) { radio_glyph_.SetNumGlyphs(std::min(count, 2)); }
  TGlyph& GlyphFor(const TCoolItem& item) { return item.RadioItem() ? radio_glyph_ : checked_glyph_; }

  TBorderStyle BorderStyle() const { return border_; }
  void SetBorderStyle(TBorderStyle border);
  const std::string& ParentFormName() const { return parent_form_; }  // keys count only while this form is in front
  void SetParentFormName(const std::string& name) { parent_form_ = name; }
  bool Dockable() const { return dockable_; }
  void SetDockable(bool value);                        // sets DragKind, too
  bool Transparent2k() const { return transparent_; }  // the whole window, as far as Transparency2kIntense says
  void SetTransparent2k(bool value);
  int Transparency2kIntense() const { return opacity_; }  // 255: opaque
  void SetTransparency2kIntense(int opacity);

  void ReorderItems() override;  // below each other; an item keeps its Left

  // For a menu with scrollers, which move everything but themselves.
  TRect ScrolledArea() const;      // between them
  void ScrollItems(int distance);  // down
  void ScrollInView(const TCoolItem& item);

  void UpdateHiddenItems();

  TNotifyEvent OnCreate, OnDestroy, OnShow, OnHide, OnShowHideBegin, OnShowHideEnd;

  void SetParentComponent(TComponent*) override {}  // always a window of its own
  void SetParent(TWinControl* parent) override;     // of the window into which it was torn off
  bool CanDock(TWinControl* site) const override;
  TRect ClientArea() const override;
  TRole Role() const override { return rlMenu; }
  bool ReadUnpublished(std::string_view name, const TValue& value) override;  // "CoolItemRef"
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;
  void BeforeDestruction() override;
  void Notification(TComponent* component, TOperation operation) override;

 protected:
  friend class TCoolItem;
  friend class TCoolItemStandard;

  bool HandleInput(const TInput& input) override;
  bool ListensToKeys(const TInput& input) const;
  void CloseMenu() override;
  void KeyAction(int key, TShiftState shift) override;
  void PaintFrame(TCanvas& canvas) override;
  void AlignControls(TControl* changed, TRect& rest) override;
  void Arranged() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseLeave() override;

 private:
  TRect Band() const;  // in client coordinates, above them
  void FollowReading();
  bool IsShortCut(int key, TShiftState shift);
  bool StaysFor(const TInput& input);
  bool LostItsForm() const;  // a torn-off menu
  void CloseSubmenus();
  void CloseSoon();  // unless the mouse comes back
  void Execute(TObject*);
  void GlyphChanged(TObject*);

  TGlyph checked_glyph_, radio_glyph_;
  TCoolItem* item_ = nullptr;
  std::string parent_form_;
  TOwned<TTimer> timer_;
  int opacity_ = 128;
  TBorderStyle border_ = bsSingle;
  TRef<TWinControl> opener_;  // was under the mouse when the menu opened
  // Why an open menu is there. While its opener is pressed, that says what the click will do.
  enum TReason {
    Hovered,     // the mouse passed over the opener
    AskedFor,    // a click or a key opened the menu, or it has been used since
    ClickAsks,   // the opener is pressed, and the click asks for the menu
    ClickCloses  // the opener is pressed, and the click closes the menu
  } reason_ = Hovered;
  bool owner_showed_ = false;  // when it was torn off
  bool transparent_ = false, closing_ = false, dockable_ = false;
};

// Raises EResNotFound when the class has no description. What OnCreate raises goes to the application's handler.
void LoadMenu(TCoolWindowPopup& menu);

template <std::derived_from<TCoolWindowPopup> T>
T* New(TComponent* owner) {
  T* menu = new T(owner);
  TOwned<T> guard(menu);
  LoadMenu(*menu);
  return guard.release();
}
