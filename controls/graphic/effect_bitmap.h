#pragma once

#include "imaging/pixel_effects.h"

using TfcBitmapNotifier = TBitmapNotifier;

// The suite's picture with effects.
class TfcBitmap : public TEffectBitmap {
  CLASS_OF(TfcBitmap, TEffectBitmap)
};
