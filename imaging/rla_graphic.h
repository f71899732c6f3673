#pragma once

#include "imaging/picture_graphic.h"

// A Wavefront image of up to 16 bits a channel: grey or RGB, with its matte as alpha.
class TRLAGraphic : public TPictureGraphic {
  CLASS_OF(TRLAGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;
};
