#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The outer layers of Windows bitmaps and icons, with which the desktop's library needs help.

// Numbers with their low byte first. What lies behind the end is read as 0.
std::uint64_t LowFirstAt(std::string_view bytes, std::uint64_t at, int size);
std::string LowFirst(std::uint64_t number, int size);

// A bitmap as it stands in memory and in a ".dib": it begins with the header that describes its pixels.
bool IsBareBitmap(std::string_view bytes);
std::uint64_t BitsOfBareBitmap(std::string_view bare);  // a pixel
std::string BitmapFile(std::string_view bare);          // with the 14 bytes before it that make it a ".bmp"

// The largest picture of an icon file, and of several such the one with the most colours: a PNG file, or an icon file
// with nothing else in it. Empty when the file has none.
std::string BestOfIcon(std::string_view file);
