#pragma once

#include "platform/graphics/geometry.h"

// Whether the mouse has gone as far from its press as the desktop asks for a drag: a hand that trembles marks nothing.
bool DragBegins(TPoint press, TPoint now);
