#pragma once

#include <string>

#include "platform/graphics/bitmap.h"

// A picture file of any registered format, upright, to be shown in a place of `width` x `height` pixels. The answer has
// the picture's proportions and may be smaller than the file's own, which saves most of a big photo's time, but never
// so small that it would have to be enlarged to fill that place. 0, 0 asks for the full size. Raises an Exception whose
// text says why the file cannot be read.
TBitmap LoadPhoto(const std::string& file, int width, int height);
