#pragma once

#include "imaging/picture_graphic.h"

// A cel or picture file of Autodesk Animator. What the file lacks stays white.
class TAutodeskGraphic : public TPictureGraphic {
  CLASS_OF(TAutodeskGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;
};
