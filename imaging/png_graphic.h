#pragma once

#include "imaging/picture_graphic.h"

// A PNG file, upright and in the screen's colours. Soft edges and clear parts stay what they are, and a key colour is
// transparent. Where the pixels end early, the rest has the background colour.
class TPNGGraphic : public TPictureGraphic {
  CLASS_OF(TPNGGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;

 private:
  class TLoader;
};
