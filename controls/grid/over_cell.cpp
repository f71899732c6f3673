/*
 * Shows a control over a grid cell and hides it again, allowing for handlers that replace or
 * remove it meanwhile.
 */
#include "controls/grid/over_cell.h"

#include "platform/core/meanwhile.h"

bool TwwControlOverCell::Place(const TRect& cell) {
  const TRef<TWinControl> control = *this;
  const auto here = [&] { return control && control.Get() == Get(); };
  control->SetBounds(cell.Left, cell.Top, cell.Width(), cell.Height());
  if (here()) control->SetVisible(true);
  return here();
}

bool TwwControlOverCell::Leave() {
  if (leaving_ || !Visible() || Get()->Parent() != &grid_) return true;
  // Moving the focus runs handlers that may call Leave again; that call then returns at once.
  const TMeanwhile leaving(leaving_, true);
  if (Get()->ContainsFocus()) grid_.SetFocus();
  if (!*this) return true;
  if (Get()->ContainsFocus()) return false;
  Get()->SetVisible(false);
  return true;
}
