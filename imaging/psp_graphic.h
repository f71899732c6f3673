#pragma once

#include "imaging/picture_graphic.h"

// The first picture layer of a Paint Shop Pro file of version 3 or 4, without its masks.
class TPSPGraphic : public TPictureGraphic {
  CLASS_OF(TPSPGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;

 private:
  class TLoader;
};
