#pragma once

#include "imaging/picture_graphic.h"

// The merged picture of a Photoshop file; layers and saved selections are passed over.
class TPSDGraphic : public TPictureGraphic {
  CLASS_OF(TPSDGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;

 private:
  struct THeader;
  void ChoosePalette(const THeader& header, TByteSpan color_data);
  void ReadRows(const THeader& header, TByteReader& file, bool packed, TBitmap& opacity);
};
