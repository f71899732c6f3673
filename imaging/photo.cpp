#include "imaging/photo.h"

#include "imaging/jpeg_graphic.h"

TBitmap LoadPhoto(const std::string& file, int width, int height) {
  const TGraphicClass* reader = FindGraphicClass(file);
  if (reader && *reader == GraphicClass<TJPEGGraphic>()) {
    TJPEGGraphic photo;
    photo.ReduceFor(width, height);
    photo.LoadFromFile(file);
    return photo;
  }
  TPicture picture;
  picture.LoadFromFile(file);
  TBitmap bitmap;
  bitmap.Assign(picture);
  return bitmap;
}
