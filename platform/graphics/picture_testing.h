#pragma once

#include "platform/graphics/bitmap.h"

// For tests that look at pictures. Two colours are the same when no channel differs by more than `tolerance`.
bool SameColor(TColor a, TColor b, int tolerance = 0);
int Differences(const TBitmap& a, const TBitmap& b, int tolerance = 0);  // pixels; all of them when the sizes differ
int CountPixels(const TBitmap& picture, TColor color, int tolerance = 0);
int CountPixels(const TBitmap& picture, const TRect& part, TColor color, int tolerance = 0);
