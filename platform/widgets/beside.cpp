#include "platform/widgets/beside.h"

#include "platform/ui/application.h"

namespace {

constexpr int Air = 12;          // to the screen's edge and to the line
constexpr int TitleHeight = 28;  // the desktop's frame above a dialog; no desktop says so before the window shows

TRect OnScreen(const TControl& control, const TRect& rect) { return rect.Moved(control.ClientToScreen({0, 0})); }

bool Covers(TRect dialog, const TRect& line) {
  dialog.Top -= TitleHeight;
  return !(dialog * line).Empty();
}

}  // namespace

void PlaceBeside(TCustomForm& dialog, const TControl& editor, const TRect& line) {
  const TRect around = OnScreen(editor, editor.ClientRect());
  const TRect area = Screen().AreaAt(around.TopLeft()), screen = area.Shrunk(Air);
  const TRect row = OnScreen(editor, {0, line.Top, editor.ClientWidth(), line.Bottom});
  const int width = dialog.Width(), height = dialog.Height();
  TRect place = dialog.BoundsRect();
  if (!dialog.Visible()) {
    const int left = std::max(std::min(around.Left + (around.Width() - width) / 2, screen.Right - width), screen.Left);
    place = TRect::Of(left, std::min(around.Bottom + TitleHeight, screen.Bottom - height), width, height);
  }
  if (Covers(place, row)) {
    const int above = row.Top - Air - height;
    const bool fits_above = above - TitleHeight >= area.Top;
    place = TRect::Of(place.Left, fits_above ? above : row.Bottom + Air + TitleHeight, width, height);
  }
  dialog.SetPosition(poDesigned);
  dialog.SetBounds(place.Left, place.Top, width, height);
}
