#pragma once

#include "controls/themed/styles/theme_service.h"

// How a style's pictures get onto a canvas. `part` is a rectangle of the source; what of it lies outside shows nothing.
//
// Margins cut the part and the target into nine cells. Corners are copied, the edges and the middle are stretched
// (pixels are repeated or dropped, never mixed) or tiled from their top left. With `border_only`, or where the part has
// no middle, the canvas keeps what it had there. Pixels of the `transparent` colour are left out; clNone: none are.
namespace themed {

void TransparentBlit(TCanvas& canvas, TPoint at, const TBitmap& source, const TRect& part, TColor transparent);

// Without any margin all of the part is stretched, whatever `border_only` says.
void StretchBlitWithMargins(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part,
                            const TThemeMargins& margins, TColor transparent, bool border_only);
void TileBlitWithMargins(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part,
                         const TThemeMargins& margins, TColor transparent, bool border_only);

// The fourth byte of each pixel is its opacity; colours are not multiplied by it. They mix as in AlphaCopyRect.
// Where the sizes are equal, margins and `border_only` do not count.
void AlphaBlendBlit(TCanvas& canvas, TPoint at, const TBitmap& source, const TRect& part);
void AlphaBlendStretchBlit(TCanvas& canvas, const TRect& target, const TBitmap& source, const TRect& part,
                           const TThemeMargins& margins, bool border_only);

}  // namespace themed
