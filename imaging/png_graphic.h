#pragma once

#include "imaging/picture_graphic.h"

// A PNG file. Colours with alpha keep their soft edges, and a key colour is transparent; the alpha of greys and of
// palette entries is not read. Where the pixels end early, the rest has the background colour.
class TPNGGraphic : public TPictureGraphic {
  CLASS_OF(TPNGGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;

 private:
  class TLoader;
};
