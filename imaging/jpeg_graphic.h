#pragma once

#include "platform/graphics/picture.h"

// A photo, turned upright as its camera says. One that is cut off shows what there is of it.
class TJPEGGraphic : public TJPEGImage {
  CLASS_OF(TJPEGGraphic, TJPEGImage)
 public:
  void LoadFromStream(TStream& stream) override;

  // From now on a photo is read at a half, a quarter or an eighth of its size where that, upright, is still `width`
  // wide and `height` high. 0, 0: at its full size.
  void ReduceFor(int width, int height) { least_width_ = width, least_height_ = height; }

 private:
  int least_width_ = 0, least_height_ = 0;
};
