#include "controls/themed/controls/themed_control.h"

#include "controls/themed/base/drawing.h"
#include "controls/themed/base/messages.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

using namespace themed;

PUBLISHED(TElXPThemedControl) {
  PROPERTY(UseXPThemes, true);
  PROPERTY(StyleManager, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(StyleName, "");
  PROPERTY(BevelKind, bkNone);
  PROPERTY(BevelInner, bvRaised);
  PROPERTY(BevelOuter, bvLowered);
  PROPERTY(BevelEdges, BF_RECT);
  PROPERTY(BevelWidth, 1);
  PROPERTY(BorderWidth, 0);
}

TElXPThemedControl::TElXPThemedControl(TComponent* owner) : TCustomControl(owner) {}

void TElXPThemedControl::BeforeDestruction() {
  FreeThemeHandle();
  SetStyleManager(nullptr);
  inherited::BeforeDestruction();
}

// Every window is painted off the screen, and where a control is docked is its parent's business.
bool TElXPThemedControl::ReadUnpublished(std::string_view name, const TValue& value) {
  return SameText(name, "DoubleBuffered") || SameText(name, "DockOrientation") || SameText(name, "Floating") ||
         inherited::ReadUnpublished(name, value);
}

// --- Theme -----------------------------------------------------------------------------------------------------------

void TElXPThemedControl::SetUseXPThemes(bool value) {
  if (Change(use_themes_, value)) ReopenTheme();
}

void TElXPThemedControl::ReopenTheme() {
  FreeThemeHandle();
  if (use_themes_ && HandleAllocated() && !Is(csDestroying)) CreateThemeHandle();
  Invalidate();
}

void TElXPThemedControl::CreateWnd() {
  inherited::CreateWnd();
  ReopenTheme();
}

void TElXPThemedControl::DestroyWnd() {
  inherited::DestroyWnd();
  FreeThemeHandle();
}

void TElXPThemedControl::WndProc(TMessage& message) {
  if (message.Kind == ThemeQuery) {
    static_cast<TThemeQuery&>(message).Theme = Theme();
  } else if (message.Kind == EL_THEMECHANGED) {
    ReopenTheme();
    message.Handled = true;
  } else {
    if (message.Kind == TMessage::SystemColorsChanged) Invalidate();
    inherited::WndProc(message);
  }
}

bool DrawsThemed(TWinControl* parent) {
  if (!ThemesAvailable || !parent) return false;
  TThemeQuery query;
  parent->Perform(query);
  return query.Theme || ThemeService.GetWindowTheme(parent);
}

// --- Frame -----------------------------------------------------------------------------------------------------------

TRect TElXPThemedControl::ClientArea() const {
  const int edges = bevel_kind_ == bkNone ? 0 : bevel_width_ * ((bevel_inner_ != bvNone) + (bevel_outer_ != bvNone));
  const auto frame = [&](TBevelEdge edge) { return border_width_ + (bevel_edges_.Has(edge) ? edges : 0); };
  return TRect::Of(frame(beLeft), frame(beTop), std::max(Width() - frame(beLeft) - frame(beRight), 0),
                   std::max(Height() - frame(beTop) - frame(beBottom), 0));
}

void TElXPThemedControl::PaintFrame(TCanvas& whole) {
  TRect rect{0, 0, Width(), Height()};
  TCanvas canvas(whole, rect);
  canvas.ExcludeClipRect(ClientArea());
  const unsigned inner = bevel_inner_ == bvLowered ? BDR_SUNKENINNER : bevel_inner_ == bvRaised ? BDR_RAISEDINNER : 0;
  const unsigned outer = bevel_outer_ == bvLowered ? BDR_SUNKENOUTER : bevel_outer_ == bvRaised ? BDR_RAISEDOUTER : 0;
  const unsigned flags = bevel_edges_.Bits() | BF_ADJUST | (Ctl3D() ? 0 : BF_MONO) |
                         (bevel_kind_ == bkSoft   ? BF_SOFT
                          : bevel_kind_ == bkFlat ? BF_FLAT
                                                  : 0);
  const auto draw_themed = [&] {
    TRect content = rect;
    const auto edge = [&] {
      return ThemeService.DrawThemeEdge(Theme(), canvas, 0, 0, rect, inner | outer, flags, &content);
    };
    return (bevel_kind_ == bkNone || !Failed(edge())) &&
           !Failed(ThemeService.DrawThemeBackground(Theme(), canvas, 0, 0, content, nullptr));
  };
  if (IsThemeApplied() && draw_themed()) return;  // not every class of a style has a frame
  canvas.FillRect(rect, Color());
  if (bevel_kind_ != bkNone) DrawEdgeEx(canvas, rect, inner | outer, flags);
}
