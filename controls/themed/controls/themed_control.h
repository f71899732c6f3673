#pragma once

#include "controls/themed/controls/style_manager.h"
#include "controls/themed/styles/theme_service.h"
#include "platform/graphics/style.h"
#include "platform/widgets/panels.h"

enum TBevelKind { bkNone, bkTile, bkSoft, bkFlat };
ENUM_NAMES(TBevelKind, bkNone, bkTile, bkSoft, bkFlat)
enum TBevelEdge { beLeft, beTop, beRight, beBottom };
ENUM_NAMES(TBevelEdge, beLeft, beTop, beRight, beBottom)
using TBevelEdges = TSet<TBevelEdge>;

// A windowed control that draws with the visual style when there is one, and takes its properties from a style manager.
// It holds a theme handle while it has a window, UseXPThemes is on, and the theme service gives one.
class TElXPThemedControl : public TCustomControl {
  CLASS_OF(TElXPThemedControl, TCustomControl)
 public:
  explicit TElXPThemedControl(TComponent* owner);

  bool UseXPThemes() const { return use_themes_; }
  virtual void SetUseXPThemes(bool value);
  themed::HTHEME Theme() const { return theme_.Get(); }
  bool IsThemeApplied() const { return use_themes_ && Theme(); }

  TElStyleManager* StyleManager() const { return style_.Manager(); }
  virtual void SetStyleManager(TElStyleManager* manager) { style_.SetManager(manager); }
  const std::string& StyleName() const { return style_.Name(); }
  virtual void SetStyleName(const std::string& name) { style_.SetName(name); }
  void UpdateStyle() { style_.Apply(); }

  // The frame around the client area: an outer and an inner edge unless bkNone, then BorderWidth.
  TBevelKind BevelKind() const { return bevel_kind_; }
  void SetBevelKind(TBevelKind kind) { Change(bevel_kind_, kind); }
  TBevelCut BevelInner() const { return bevel_inner_; }
  void SetBevelInner(TBevelCut cut) { Change(bevel_inner_, cut); }
  TBevelCut BevelOuter() const { return bevel_outer_; }
  void SetBevelOuter(TBevelCut cut) { Change(bevel_outer_, cut); }
  TBevelEdges BevelEdges() const { return bevel_edges_; }
  void SetBevelEdges(TBevelEdges edges) { Change(bevel_edges_, edges); }
  int BevelWidth() const { return bevel_width_; }
  void SetBevelWidth(int width) { Change(bevel_width_, std::clamp(width, 1, 1000)); }
  int BorderWidth() const { return border_width_; }
  void SetBorderWidth(int width) { Change(border_width_, std::clamp(width, 0, 1000)); }

  TRect ClientArea() const override;
  void WndProc(TMessage& message) override;
  void BeforeDestruction() override;
  bool ReadUnpublished(std::string_view name, const TValue& value) override;

 protected:
  virtual std::u16string_view GetThemedClassName() const = 0;
  virtual void CreateThemeHandle() { theme_.Open(this, GetThemedClassName()); }
  virtual void FreeThemeHandle() { theme_.Close(); }

  void CreateWnd() override;
  void DestroyWnd() override;
  void PaintFrame(TCanvas& canvas) override;

  // Stores a property that shows, and answers whether it changed.
  template <class T>
  bool Change(T& member, const T& value) {
    if (member == value) return false;
    member = value;
    return Invalidate(), true;
  }

 private:
  void ReopenTheme();

  themed::TThemeHandle theme_;
  TStyleChoice style_{*this};
  TBevelKind bevel_kind_ = bkNone;
  TBevelCut bevel_inner_ = bvRaised, bevel_outer_ = bvLowered;
  TBevelEdges bevel_edges_{beLeft, beTop, beRight, beBottom};
  int bevel_width_ = 1, border_width_ = 0;
  bool use_themes_ = true;
};

// Whether the controls on this one have a themed background behind them.
bool DrawsThemed(TWinControl* parent);
