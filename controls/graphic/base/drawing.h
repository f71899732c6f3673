#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "platform/graphics/image_list.h"
#include "platform/graphics/text.h"
#include "platform/widgets/buttons.h"

// The suite's routines that measure and draw.

// --- Texts ----------------------------------------------------------------------------------------------------

std::vector<std::string_view> fcTextLines(std::string_view text);  // parted by CR LF, CR or LF; none in an empty text
int fcGetTextHeight(const TFont& font, TTextFlags flags, int width, std::string_view text);

// With `line_spacing` between the lines that the text itself ends. Without a `wrap_width` (0) each is measured as it
// stands, whatever the flags.
TSize fcGetMultiLineSize(const TFont& font, std::string_view text, int line_spacing, TTextFlags flags, int wrap_width);

// --- Pictures -------------------------------------------------------------------------------------------------

inline bool fcIs24Bit(const TBitmap& bitmap) { return bitmap.PixelFormat() == pf24bit; }
void fcSwapRedBlue(std::span<std::uint32_t> pixels);  // and clears the highest byte

// All pixels but those of that colour (clNone: that of the bottom left one). Null when none is left.
std::shared_ptr<TRegion> fcCreateRegionFromBitmap(const TBitmap& bitmap, TColor transparent);

// From the rectangle's corner on and only inside it, where the mask is white: the other way round than TCanvas has it.
void fcDrawMaskedBitmap(TCanvas& canvas, const TRect& rect, const TBitmap& image, const TBitmap& mask);

// Not enabled: its outline, embossed. A number outside the list draws nothing.
void fcDrawImageListImage(const TImageList& images, int index, TCanvas& canvas, int x, int y, TDrawingStyle style,
                          bool enabled);

// Side by side from the canvas's corner on, over the width and height of the rectangle.
void fcTileGraphic(const TGraphic& graphic, TCanvas& canvas, const TRect& rect);

// The largest place in the rectangle that has the picture's proportions: at its top left corner, or in the middle.
// Empty when the rectangle or the picture is.
TRect fcProportionalRect(const TRect& rect, int width, int height);
TRect fcProportionalCenterRect(const TRect& rect, int width, int height);

// --- Buttons, for a combo's DrawButton. In a `copy` for a grid's cell they do not look pressed ----------------

void fcDrawComboArrow(TCanvas& canvas, const TRect& rect, TButtonState state, bool enabled, bool copy);

// Three dots. `flat`: nothing around them; `transparent`: only the edge.
void fcDrawEllipsisButton(TCanvas& canvas, const TRect& rect, TButtonState state, bool flat, bool transparent,
                          bool copy);
