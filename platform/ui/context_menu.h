#pragma once

#include "platform/graphics/geometry.h"

class TPopupMenu;

// For a control with a menu of its own for some of its parts, such as links. It is asked after OnContextPopup.
class TContextMenuSource {
 public:
  virtual ~TContextMenuSource() = default;
  virtual TPopupMenu* ContextMenuAt(TPoint client) = 0;  // null: the control's PopupMenu
};
