#pragma once

#include "imaging/picture_graphic.h"

// A portable bitmap, greymap or pixmap (P1 to P6), in digits or in bytes.
class TPPMGraphic : public TPictureGraphic {
  CLASS_OF(TPPMGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;
};
