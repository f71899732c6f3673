#pragma once

#include "imaging/picture_graphic.h"

// The first picture of a GIF file, with its palette, or with alpha where parts of it are clear. Movement and place are
// not read.
class TGIFGraphic : public TPictureGraphic {
  CLASS_OF(TGIFGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;

 private:
  void ReadPalette(TStream& stream, std::uint8_t flags);
  void ReadPixels(TStream& stream, bool interlaced);
};
