#pragma once

#include "platform/graphics/style.h"
#include "platform/ui/form.h"

// The frame of a form inside another one, while the mouse holds it.
struct TCustomForm::TInnerFrame {
  TRect normal;      // the place to which it is restored
  TPoint grabbed;    // on the screen
  TRect before;      // when it was grabbed
  TSides sides;      // that follow the mouse; all of them: it is moved
  int pressed = -1;  // one of the buttons
  bool held = false;
};
