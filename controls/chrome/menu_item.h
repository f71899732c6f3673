#pragma once

#include "controls/chrome/menu_drawing.h"
#include "platform/ui/action.h"
#include "platform/ui/win_control.h"

class TCoolWindow;
class TCoolWindowCustomizer;
class TCoolWindowMain;
class TCoolWindowPopup;

// How large an item wants to be, in pixels. A window adds up the largest of each, so that all captions line up.
struct TItemDimensions {
  int GlyphWidth = 0, GlyphHeight = 0;
  int TextWidth = 0, TextHeight = 0;
  int ShortCutWidth = 0, ShortCutHeight = 0;
  int GlyphSpace = 0, TextSpace = 0;  // on each side
  int ShortCutSpace = 0;              // before it
  int VertSpace = 0;                  // above and below
  int ItemWidth = 0;                  // 0: the window's
  int ItemHeight = 0;                 // 0: stays as it is
};
using TMeasureEvent = TEvent<TObject*, TItemDimensions&>;
using TPaintEvent = TEvent<TObject*, TCanvas&>;
using TMouseThroughEvent = TEvent<TObject*, TShiftState>;  // with the keys that are held

// What items and menu windows answer for About, whatever a description says.
inline constexpr const char* MenusAbout = "Skinned menus";

// An entry of a menu window. This class has what all kinds share; each kind publishes what applies to it.
//
// An item under the mouse, or reached with the arrow keys, is selected. A click on an item of an open menu closes all
// menus first and then runs OnClick or the action. With DragMode dmAutomatic an item can be dragged to any place in a
// drop-down. In a list of the customize dialog it is only selected and dragged, and does nothing else.
class TCoolItem : public TGraphicControl {
  CLASS_OF(TCoolItem, TGraphicControl)
 public:
  explicit TCoolItem(TComponent* owner);

  TCoolWindow* GetCoolWindow() const;
  TCoolWindowPopup* GetPopupWindow() const;  // null when it is in no drop-down
  TCoolWindowMain* GetMainWindow() const;
  TCoolWindowCustomizer* GetCustomizerWindow() const;
  int GetControlIndex() const;  // among everything in the window; -1 without one
  int GetItemIndex() const;     // among its items

  bool Selected() const { return selected_; }
  void SetSelected(bool value);
  void DeselectOthers();  // in the same window
  bool UnderMouse() const { return under_mouse_; }

  TCoolWindowPopup* CoolWindowPopupName() const { return popup_; }  // the menu below this item
  void SetCoolWindowPopupName(TCoolWindowPopup* menu);              // the same as the menu's CoolItem

  // --- Looks -----------------------------------------------------------------------------------------------------
  bool FontsMatch() const { return fonts_match_; }  // SelectedFont follows Font, until it is set itself
  void SetFontsMatch(bool value);
  TFont& SelectedFont() { return selected_font_; }
  TColor SelectedColor() const { return selected_color_; }
  void SetSelectedColor(TColor color) { Repaint(selected_color_, color); }
  TColor SelectedFrameColor() const { return selected_frame_color_; }
  void SetSelectedFrameColor(TColor color) { Repaint(selected_frame_color_, color); }
  bool Transparent() const { return transparent_; }
  void SetTransparent(bool value) { Remeasure(transparent_, value); }
  bool XPEffect() const { return xp_effect_; }  // selected: a framed box in place of a bar
  void SetXPEffect(bool value) { Repaint(xp_effect_, value); }

  // --- Content ---------------------------------------------------------------------------------------------------
  int ImageIndex() const { return image_index_; }  // in the window's Images
  void SetImageIndex(int index) { Remeasure(image_index_, index); }
  TBitmap& Glyph() { return glyph_.Bitmap(); }  // shown without an image in the window's lists
  int NumGlyphs() const { return glyph_.NumGlyphs(); }
  void SetNumGlyphs(int count) { glyph_.SetNumGlyphs(std::min(count, 2)); }
  TShortCut ShortCut() const { return short_cut_; }  // works while the menu is closed, too
  void SetShortCut(TShortCut short_cut) { Remeasure(short_cut_, short_cut); }
  const std::u16string& Id() const { return id_; }  // for whatever the program likes
  void SetId(const std::u16string& id) { id_ = id; }
  std::string About() const { return MenusAbout; }
  void SetAbout(const std::string&) {}

  // Checking a radio item releases the checked ones of its group in the same window.
  bool Checked() const { return checked_; }
  void SetChecked(bool value) { Regroup(checked_, value); }
  bool RadioItem() const { return radio_item_; }
  void SetRadioItem(bool value) { Regroup(radio_item_, value); }
  int GroupIndex() const { return group_index_; }
  void SetGroupIndex(int group) { Regroup(group_index_, group); }

  // --- Place -----------------------------------------------------------------------------------------------------
  bool AutoAdjust() const { return auto_adjust_; }  // the window places the item
  void SetAutoAdjust(bool value);
  bool ParentAutoAdjust() const { return parent_auto_adjust_; }  // as the window's own AutoAdjust says
  void SetParentAutoAdjust(bool value);
  bool ParentEnabled() const { return parent_enabled_; }  // enabled and disabled with the window
  void SetParentEnabled(bool value);

  // --- Items that hide -------------------------------------------------------------------------------------------
  // Visible() says whether it shows just now. An item that hides comes and goes with its menu, but one that the program
  // has made invisible stays so.
  bool Available() const { return available_; }  // what the program has said, and what a description keeps as Visible
  void SetVisible(bool value);
  void PutAway(bool value);  // for want of use
  bool Hidden() const { return hidden_; }
  void SetHidden(bool value) { Remeasure(hidden_, value); }
  bool HideUnused() const { return hide_unused_; }  // hidden when HideDelay has passed since the last click
  void SetHideUnused(bool value) { hide_unused_ = value; }
  int HideDelay() const { return hide_delay_; }  // milliseconds in which the program ran
  void SetHideDelay(int milliseconds) { hide_delay_ = milliseconds; }
  virtual bool IsHiddenNow() const;
  double LastUsed() const { return last_used_; }  // by MenuRunTime (menu_usage.h)

  // The names of what is around it, the outermost first, and its own: "MainForm_UserDropDown_AddUserMenu".
  std::string GetItemPath(char separator = '_') const;

  // Who made it and under which name. By this a saved layout knows it in whatever menu the user has put it.
  std::string Origin() const;

  // --- Measuring -------------------------------------------------------------------------------------------------
  const TItemDimensions& Dimensions() const { return dimensions_; }  // its own
  const TItemDimensions& GetDimensions() const;  // those it is painted with: the window's, when that places it
  void UpdateDimensions();                       // measures, and the window lays out anew

  TMeasureEvent OnMeasure;  // may change what the item measured
  TPaintEvent OnPaint;      // when it has painted itself
  TMouseThroughEvent OnMouseEnter, OnMouseLeave;

  // Asked before the window does anything with a key.
  TEvent<TObject*, int&, bool&, TShiftState> ItemKeyHandler;

  // --- For the menu windows ----------------------------------------------------------------------------------------
  virtual bool SelectByKey(int key);     // false: an arrow key goes past this item
  virtual void Waited() {}               // the mouse has rested on it for the time that it asked for
  virtual TPoint GetPopupPoint() const;  // where its menu opens, on the screen
  void OpenMenu();
  bool IsInView() const;  // wholly within the window's height

  void SetParent(TWinControl* parent) override;    // raises EInvalidOperation for anything but a menu window
  void SetName(const std::string& name) override;  // a name that is taken gets an "a" at its end
  void Click() override;
  TRole Role() const override { return rlMenuItem; }
  void Loaded() override;
  bool Stores(std::string_view property) const override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;  // "BindedMethods", "Origin"
  std::vector<std::pair<std::string, TValue>> WriteUnpublished() const override;
  void WndProc(TMessage& message) override;

 protected:
  virtual void Measure(TItemDimensions& dimensions);  // fires OnMeasure at its end
  virtual void PaintItem(TCanvas&) {}
  virtual bool SelectedByMouse() const { return Enabled(); }
  virtual bool StaysSelected() const { return false; }  // when the mouse leaves it

  // The pictures that it is painted with. Empty: none, and the usual signs for the last two.
  virtual TBitmap GetItemGlyph();   // from the window's lists, else its own
  virtual TBitmap GetCheckGlyph();  // the drop-down's for checked items
  virtual TBitmap GetArrowGlyph() { return {}; }
  void MeasureText(TItemDimensions& dimensions);
  bool MeasureGlyph(TItemDimensions& dimensions);  // false: there is none

  bool Highlighted() const { return selected_ && Enabled(); }  // a selected item that can't be used has only a frame
  void TakeFont(TCanvas& canvas) const;
  // The background, and the font for what stands on it. XPEffect puts a band behind the pictures when `beside_band`
  // says what colour lies beside it.
  void BeginPaint(TCanvas& canvas, TColor beside_band = clNone) const;
  void PaintBox(TCanvas& canvas, const TRect& rect) const;    // the selected look on it
  TRect PaintHiddenEdges(TCanvas& canvas, TRect rect) const;  // a run of hidden items is one sunken block

  virtual void Hovered();  // the mouse selects it
  void Paint(TCanvas& canvas) override;
  void MouseEnter() override;
  void MouseLeave() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  bool MouseWheel(TShiftState, int, TPoint) override { return true; }
  void BeginAutoDrag() override {}  // when the mouse leaves it, so that it can be clicked
  void DragOver(TControl* source, int x, int y, TDragState state, bool& accept) override;
  void DragDrop(TControl* source, int x, int y) override;
  bool AssignTo(TObject& target) const override;  // its state to an action
  void TextChanged() override;
  void FontChanged() override;
  void VisibleChanged() override;

  template <class T>
  void Remeasure(T& member, const T& value) {
    if (member == value) return;
    member = value;
    UpdateDimensions();
  }
  template <class T>
  void Repaint(T& member, const T& value) {
    if (member == value) return;
    member = value;
    Invalidate();
  }

  void SetSelectedText(TColor color);  // of SelectedFont while the fonts match

 private:
  friend class TCoolWindow;
  friend class TCoolWindowPopup;
  void SelectedFontChanged(TObject*);
  void CopyFont();
  template <class T>
  void Regroup(T& member, T value) {
    if (std::exchange(member, value) == value) return;
    TurnSiblingsOff();
    UpdateDimensions();
  }
  void TurnSiblingsOff();

  TCoolWindowPopup* popup_ = nullptr;
  TItemDimensions dimensions_;
  TGlyph glyph_;
  TFont selected_font_;
  std::u16string id_;
  std::string origin_;  // of one that a saved layout made
  double last_used_;
  TColor selected_color_ = clHighlight, selected_text_ = clHighlightText;
  TColor selected_frame_color_ = RGB(112, 112, 153);
  int image_index_ = -1, group_index_ = 0, hide_delay_ = 259'200'000;
  TShortCut short_cut_ = scNone;
  bool selected_ = false, under_mouse_ = false, hidden_ = false, hide_unused_ = false;
  bool checked_ = false, radio_item_ = false, transparent_ = false, xp_effect_ = false, fonts_match_ = true;
  bool auto_adjust_ = true, parent_auto_adjust_ = true, parent_enabled_ = true, copying_font_ = false;
  bool available_ = true, put_away_ = false;
  bool drop_here_ = false, drop_after_ = false;  // what is dragged over it will stand above or below
};

// An entry with text only; a checked one has its sign before the text. Opens its menu when the mouse rests on it. The
// one on which the mouse button is let go is chosen, wherever it was pressed.
class TCoolItemStandard : public TCoolItem {
  CLASS_OF(TCoolItemStandard, TCoolItem)
 public:
  explicit TCoolItemStandard(TComponent* owner);

  bool SelectByKey(int key) override;
  void Waited() override;
  void Click() override;

 protected:
  void Measure(TItemDimensions& dimensions) override;
  void PaintItem(TCanvas& canvas) override;
  void Hovered() override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

  void MeasureCheck(TItemDimensions& dimensions);
  void TakeCheck(TItemContent& content);  // the drop-down's picture for checked items, else the usual sign
  TItemContent Content();                 // all but the picture
};

// The usual entry: a picture, text, a short cut.
class TCoolItem95 : public TCoolItemStandard {
  CLASS_OF(TCoolItem95, TCoolItemStandard)
 public:
  using TCoolItemStandard::TCoolItemStandard;

 protected:
  void Measure(TItemDimensions& dimensions) override;
  void PaintItem(TCanvas& canvas) override;
};

// With a frame around the picture of what is selected or checked, and a pattern behind what is usually hidden.
class TCoolItem2000 : public TCoolItem95 {
  CLASS_OF(TCoolItem2000, TCoolItem95)
 public:
  using TCoolItem95::TCoolItem95;

  bool CheckedDefault() const { return checked_default_; }  // a checked item shows the sign, not its own picture
  void SetCheckedDefault(bool value) { Remeasure(checked_default_, value); }
  bool NoPattern() const { return no_pattern_; }
  void SetNoPattern(bool value) { Repaint(no_pattern_, value); }

 protected:
  void PaintItem(TCanvas& canvas) override;
  virtual bool HasBand() const { return XPEffect() && !IsHiddenNow(); }

 private:
  bool checked_default_ = true, no_pattern_ = false;
};

// One that is hidden from the start.
class TCoolItemHidden2000 : public TCoolItem2000 {
  CLASS_OF(TCoolItemHidden2000, TCoolItem2000)
 public:
  explicit TCoolItemHidden2000(TComponent* owner) : TCoolItem2000(owner) { SetHidden(true); }

 protected:
  bool HasBand() const override { return XPEffect(); }
};
