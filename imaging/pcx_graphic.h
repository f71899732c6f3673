#pragma once

#include "imaging/picture_graphic.h"

// A PCX file or screen capture, up to the end of the stream: one plane of 1 to 8 bits, four planes of 1 bit, or three
// or four of 8.
class TPCXGraphic : public TPictureGraphic {
  CLASS_OF(TPCXGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream&) const override {}  // writes nothing

 private:
  struct THeader;
  void ChooseFormat(const THeader& header);
  void ChoosePalette(const THeader& header, TByteSpan trailing);
  void StoreRow(const THeader& header, TByteSpan line, int y);
};
