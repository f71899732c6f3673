#pragma once

#include "platform/graphics/style.h"
#include "platform/ui/form.h"

// The frame of a form inside another one, while the mouse holds it.
struct TCustomForm::TInnerFrame {
  TRect Normal;      // the place to which it is restored
  TPoint Grabbed;    // on the screen
  TRect Before;      // when it was grabbed
  TSides Sides;      // that follow the mouse; all of them: it is moved
  int Pressed = -1;  // one of the buttons
  bool Held = false;
};
