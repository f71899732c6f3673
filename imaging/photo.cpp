/*
 * Has LoadGraphic read the file, tells the wanted size to a JPEG reader alone, and returns a
 * bitmap.
 */
#include "imaging/photo.h"

#include "imaging/jpeg_graphic.h"

TBitmap LoadPhoto(const std::string& file, int width, int height) {
  const auto picture = LoadGraphic(file, [&](TGraphic& reader) {
    if (auto* photo = dynamic_cast<TJPEGGraphic*>(&reader)) photo->ReduceFor(width, height);
  });
  TBitmap bitmap;
  bitmap.Assign(*picture);
  return bitmap;
}
