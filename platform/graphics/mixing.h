#pragma once

#include "platform/graphics/canvas.h"

// One channel of a pixel, from the picture's, the canvas's and the picture's opacity. All are 0 to 255.
using TMixRule = int (*)(int source, int there, int opacity);

// Draws a picture with soft edges, stretched into `target`, by arithmetic of the caller's. Where what lies below is not
// known (on paper, on a turned canvas, on a bitmap that has soft edges itself) it is drawn as any other picture.
void DrawMixed(TCanvas& canvas, const TRect& target, const TBitmap& picture, TMixRule rule);
