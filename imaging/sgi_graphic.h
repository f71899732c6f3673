#pragma once

#include "imaging/picture_graphic.h"

// An SGI image of one, three or four channels, plain or run-length packed. What the file lacks stays white.
class TSGIGraphic : public TPictureGraphic {
  CLASS_OF(TSGIGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;
};
