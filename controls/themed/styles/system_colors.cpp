#include "controls/themed/styles/system_colors.h"

namespace themed {

namespace {

// Other button face, hot text, the far ends of the two captions, the chosen menu item, the menu bar.
constexpr TColor kLaterColors[] = {clBtnFace, clHighlight, clActiveCaption, clInactiveCaption, clHighlight, clMenu};
constexpr int kFirstLater = kSystemColorCount - std::size(kLaterColors);
static_assert(clSystemColorsEnd - clScrollBar == 25,
              "styles have no number for a new system colour: HookSystemColors must answer it, then count it here");

TColor PlainColor(int index) {
  if (index < 0 || index >= kSystemColorCount) return clBlack;
  return ColorToRGB(index < kFirstLater ? static_cast<TColor>(clScrollBar + index) : kLaterColors[index - kFirstLater]);
}

std::optional<TBrush> PlainBrush(int index) {
  if (index < 0 || index >= kSystemColorCount) return {};
  return TBrush{PlainColor(index)};
}

}  // namespace

constinit RoutineSlot<TColor(int)> GetSysColor{PlainColor};
constinit RoutineSlot<std::optional<TBrush>(int)> GetSysColorBrush{PlainBrush};

}  // namespace themed
