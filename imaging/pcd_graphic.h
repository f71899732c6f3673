#pragma once

#include "imaging/picture_graphic.h"

// The picture of 768 x 512 pixels in a Photo CD image pack, turned upright.
class TPCDGraphic : public TPictureGraphic {
  CLASS_OF(TPCDGraphic, TPictureGraphic)
 public:
  TPCDGraphic() { SetPixelFormat(pf24bit); }
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream&) const override {}  // writes nothing

 private:
  void PlaceRow(TByteSpan colors, int stored_row, int quarter_turns);
};
