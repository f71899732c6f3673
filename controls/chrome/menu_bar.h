#pragma once

#include "controls/chrome/menu_window.h"
#include "platform/ui/docking.h"
#include "platform/widgets/buttons.h"

enum TEdgeBorder { ebLeft, ebTop, ebRight, ebBottom };
ENUM_NAMES(TEdgeBorder, ebLeft, ebTop, ebRight, ebBottom)
using TEdgeBorders = TSet<TEdgeBorder>;
enum TEdgeStyle { esNone, esRaised, esLowered };
ENUM_NAMES(TEdgeStyle, esNone, esRaised, esLowered)

enum TCaptionBtnType { cbtClose, cbtHelp, cbtMaximize, cbtMinimize, cbtRestore };
ENUM_NAMES(TCaptionBtnType, cbtClose, cbtHelp, cbtMaximize, cbtMinimize, cbtRestore)

// One of the small buttons for a window inside the form. Never has the focus.
class TCoolCaptionButton : public TSpeedButton {
  CLASS_OF(TCoolCaptionButton, TSpeedButton)
 public:
  explicit TCoolCaptionButton(TComponent* owner);

  TCaptionBtnType CaptionBtnType() const { return type_; }
  void SetCaptionBtnType(TCaptionBtnType type) { type_ = type, Invalidate(); }

 protected:
  void Paint(TCanvas& canvas) override;

 private:
  TCaptionBtnType type_ = cbtClose;
};

// The window of a menu or bar that was torn off.
class TCoolDockForm : public TToolDockForm {
  CLASS_OF(TCoolDockForm, TToolDockForm)
 public:
  using TToolDockForm::TToolDockForm;
  TCoolWindow* Menu() const { return dynamic_cast<TCoolWindow*>(Docked()); }
};

// A menu bar or tool bar: a part of a form that holds menu items, and any other controls, which keep their places.
//
// A click on an item, or a tap on Alt, begins menu mode: the arrow keys move between the items, and moving the mouse
// over them switches their drop-downs. Escape, another tap or a press elsewhere ends it. A bar without an item that can
// be chosen has no menu mode.
//
// In a form with windows inside (fsMDIForm) it shows the buttons of the maximized one at its end. With DragMode
// dmAutomatic and DragKind dkDock it can be carried to a dock site or into a window of its own.
class TCoolWindowMain : public TCoolWindow {
  CLASS_OF(TCoolWindowMain, TCoolWindow)
 public:
  explicit TCoolWindowMain(TComponent* owner);

  TEdgeBorders EdgeBorders() const { return edge_borders_; }  // the sides that have an edge
  void SetEdgeBorders(TEdgeBorders borders);
  TEdgeStyle EdgeInner() const { return edge_inner_; }
  void SetEdgeInner(TEdgeStyle style);
  TEdgeStyle EdgeOuter() const { return edge_outer_; }
  void SetEdgeOuter(TEdgeStyle style);
  bool Transparent() const { return transparent_; }  // the parent shows through
  void SetTransparent(bool value);

  // --- The user's own arrangement --------------------------------------------------------------------------------
  // Of those drop-downs that the application owns (menu_layout.h). With AutoSaveState it is loaded when the program
  // first comes to the front, and saved after Execute.
  bool AutoSaveState() const { return auto_save_state_; }
  void SetAutoSaveState(bool value) { auto_save_state_ = value; }
  void SaveState();  // its drop-downs and their sub-menus
  void LoadState();  // its drop-downs. What one of them raises goes to the application's handler
  bool Execute();    // the customize dialog; true: it was answered with OK

  bool Vertical() const;  // at the left or right side of its parent
  void ReorderItems() override;
  void FitItems() override;

  // Menu mode as its items see it.
  bool KeyboardMode() const { return keyboard_mode_; }  // moving along the bar opens nothing
  bool JustClosed() const { return just_closed_; }
  void SetMode(bool shown, bool keyboard);
  void CloseDropDowns();
  void Navigate(int key, TShiftState shift);

  TRect ClientArea() const override;
  void SetParent(TWinControl* parent) override;
  void Loaded() override;
  void WndProc(TMessage& message) override;

 protected:
  bool HandleInput(const TInput& input) override;
  void CloseMenu() override;
  void KeyAction(int key, TShiftState shift) override { Navigate(key, shift); }
  void PaintBackground(TCanvas& canvas) override;
  void PaintFrame(TCanvas& canvas) override;
  void AlignControls(TControl* changed, TRect& rest) override;

 private:
  bool ClickAccelerator(int key);
  void AppActivate();
  void EdgeChanged();
  void ShowCaptionButtons();  // while the form's active inner window is maximized
  void PlaceCaptionButtons();
  void CaptionButtonClick(TObject* sender);

  TCoolCaptionButton* caption_buttons_[3] = {};
  TEdgeBorders edge_borders_{ebLeft, ebTop, ebRight, ebBottom};
  TEdgeStyle edge_inner_ = esRaised, edge_outer_ = esNone;
  bool transparent_ = false, keyboard_mode_ = false, just_closed_ = false;
  bool auto_save_state_ = true, activated_ = false;
  bool alt_alone_ = false;  // pressed, and nothing else since
};
