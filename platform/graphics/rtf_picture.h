#pragma once

#include <string_view>

#include "platform/graphics/bitmap.h"

// What is shown for a picture's or an object's RTF group (TTextRun::Object): the first picture in it.

TSize RtfPictureSize(std::string_view group);  // in pixels, at least one each way

// Read by the class that is registered for its format. Of a metafile that none can play, the bitmap that it wraps.
// Empty when there is no picture or it cannot be decoded.
TBitmap RtfPicture(std::string_view group);
