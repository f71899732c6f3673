#pragma once

#include "platform/graphics/picture.h"

// A photo, turned upright as its camera says. One that is cut off shows what there is of it.
class TJPEGGraphic : public TJPEGImage {
  CLASS_OF(TJPEGGraphic, TJPEGImage)
 public:
  void LoadFromStream(TStream& stream) override;
};
