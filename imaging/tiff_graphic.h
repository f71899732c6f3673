#pragma once

#include "imaging/picture_graphic.h"

// The first picture of a TIFF file: greys, palette, RGB, CMYK, YCbCr or L*a*b* of up to 16 bits a sample, in strips
// that are plain or packed by LZW, PackBits or one-dimensional fax codes. Tiles, planes, subsampling, signed and
// floating-point samples and other compressions raise EInvalidGraphic. What a strip lacks stays white. A sample behind
// the colours is opacity only where the file says so.
class TTIFFGraphic : public TPictureGraphic {
  CLASS_OF(TTIFFGraphic, TPictureGraphic)
 public:
  TTIFFGraphic() { SetPixelFormat(pf24bit); }
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream&) const override {}  // writes nothing

 private:
  class TLoader;
};
