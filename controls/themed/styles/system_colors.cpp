#include "controls/themed/styles/system_colors.h"

namespace themed {

namespace {

// Other button face, hot text, the far ends of the two captions, the chosen menu item, the menu bar.
constexpr TColor LaterColors[] = {clBtnFace, clHighlight, clActiveCaption, clInactiveCaption, clHighlight, clMenu};
constexpr int FirstLater = SystemColorCount - std::size(LaterColors);
static_assert(clSystemColorsEnd - clScrollBar == 25,
              "styles have no number for a new system colour: HookSystemColors must answer it, then count it here");

TColor PlainColor(int index) {
  if (index < 0 || index >= SystemColorCount) return clBlack;
  return ColorToRGB(index < FirstLater ? static_cast<TColor>(clScrollBar + index) : LaterColors[index - FirstLater]);
}

std::optional<TBrush> PlainBrush(int index) {
  if (index < 0 || index >= SystemColorCount) return {};
  return TBrush{PlainColor(index)};
}

}  // namespace

constinit RoutineSlot<TColor(int)> GetSysColor{PlainColor};
constinit RoutineSlot<std::optional<TBrush>(int)> GetSysColorBrush{PlainBrush};

}  // namespace themed
