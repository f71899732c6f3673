#pragma once

#include "controls/themed/controls/html_render.h"
#include "controls/themed/controls/menu_item.h"

// Classic; a light face with a grey column for the pictures and framed highlights; white with a solid highlight.
enum TDrawStyle { tdsNormal, tdsOfficeXP, tdsWindowsXP };
ENUM_NAMES(TDrawStyle, tdsNormal, tdsOfficeXP, tdsWindowsXP)

enum TTrackButton { tbRightButton /* and the left one */, tbLeftButton };
ENUM_NAMES(TTrackButton, tbRightButton, tbLeftButton)

enum TFindItemKind { fkCommand, fkShortCut = 2 };

// What an item asks of its menu, whichever of the two that is.
class TElMenuLooks {
 public:
  virtual ~TElMenuLooks() = default;

  virtual TMenu& AsMenu() = 0;
  virtual void MenuChanged() = 0;
  virtual bool RunsRightToLeft() const = 0;

  struct TSettings {
    TDrawStyle DrawStyle = tdsNormal;
    TFont Font;
    TRef<TImageList> AlphaForImages;
    std::shared_ptr<TElHTMLRender> Renderer;  // while captions are HTML
    bool RightToLeft = false;
  };
  const TSettings& Settings() const { return settings_; }

 protected:
  TSettings settings_;
};

// What the suite's two menus have in common. Their items are TElMenuItem; in a description they stand inside.
template <class Base>
class TElMenu : public Base, public TElMenuLooks {
 public:
  explicit TElMenu(TComponent* owner);

  TElMenuItem& Items() const { return static_cast<TElMenuItem&>(Base::Items()); }
  TMenuItem* FindItem(int value, TFindItemKind kind) const;  // at any depth, hidden and merged ones too; or null
  bool DispatchCommand(int command);                         // clicks the item that has it

  // Clicks the items on the way to the one that has the short cut, then that one; a disabled item ends the way. What
  // a handler raises goes to the application.
  bool IsShortCut(int key, TShiftState shift) override;

  TDrawStyle DrawStyle() const { return settings_.DrawStyle; }
  void SetDrawStyle(TDrawStyle style) { Change(settings_.DrawStyle, style); }
  TFont& Font() { return settings_.Font; }
  bool SystemFont() const { return system_font_; }  // Font becomes that of all menus: now, and behind a description
  void SetSystemFont(bool value);
  void SetImages(TImageList* images);
  TImageList* AlphaForImages() const { return settings_.AlphaForImages.Get(); }  // masks, white being solid
  void SetAlphaForImages(TImageList* masks);
  bool IsHTML() const { return settings_.Renderer != nullptr; }
  void SetIsHTML(bool value);
  TElHTMLImageNeededEvent OnImageNeeded;

  bool RightToLeft() const { return settings_.RightToLeft; }  // entries have their pictures at the right
  void SetRightToLeft(bool value) { Change(settings_.RightToLeft, value); }
  TBiDiMode BiDiMode() const;  // that of its form, until it is set
  void SetBiDiMode(TBiDiMode mode);
  bool ParentBiDiMode() const { return !bidi_mode_; }
  void SetParentBiDiMode(bool value) { Change(bidi_mode_, value ? std::nullopt : std::optional(BiDiMode())); }

  TMenu& AsMenu() override { return *this; }
  void MenuChanged() override;
  bool RunsRightToLeft() const override { return BiDiMode() == bdRightToLeft; }
  void Loaded() override;
  void Notification(TComponent* component, TOperation operation) override;
  bool Stores(std::string_view property) const override;

 protected:
  static void PublishLooks(TPublisher& publisher);
  virtual void Redraw() {}

  template <class T>
  void Change(T& member, const T& value) {
    if (std::exchange(member, value) != value) Redraw();
  }

 private:
  std::optional<TBiDiMode> bidi_mode_;
  bool system_font_ = true;
};

// The menu bar of a form. Like a plain one it shows in the form's TMainMenuBar, while it is the form's Menu.
class TElMainMenu : public TElMenu<TMainMenu> {
  CLASS_OF(TElMainMenu, TMainMenu)
 public:
  using TElMenu::TElMenu;

  bool OwnerDraw() const { return owner_draw_; }  // the entries draw themselves whatever this says
  void SetOwnerDraw(bool value) { Change(owner_draw_, value); }
  void SetDrawStyle(TDrawStyle style);
  bool FormActive() const;  // while a visual style is active, the bar of an inactive form is pale

  bool RunsRightToLeft() const override { return RightToLeft() || TElMenu::RunsRightToLeft(); }

 private:
  void Redraw() override;

  bool owner_draw_ = false;
};

// A menu at a point of the screen. Where it opens follows BiDiMode, not RightToLeft.
class TElPopupMenu : public TElMenu<TPopupMenu> {
  CLASS_OF(TElPopupMenu, TPopupMenu)
 public:
  using TElMenu::TElMenu;

  TTrackButton TrackButton() const { return track_button_; }  // with which an entry is chosen
  void SetTrackButton(TTrackButton button) { track_button_ = button; }

 private:
  TTrackButton track_button_ = tbRightButton;
};

extern template class TElMenu<TMainMenu>;
extern template class TElMenu<TPopupMenu>;
