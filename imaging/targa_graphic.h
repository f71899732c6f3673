#pragma once

#include "imaging/picture_graphic.h"

// A Targa file: colour-mapped, true colour or grey, plain or run-length packed. The stream ends up behind the pixels.
class TTargaGraphic : public TPictureGraphic {
  CLASS_OF(TTargaGraphic, TPictureGraphic)
 public:
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) const override { WriteTarga(stream, true); }

  // With the identification text of the file that was read last. An empty picture writes nothing.
  void WriteTarga(TStream& stream, bool compressed) const;

 private:
  struct THeader;
  void ReadColorMap(TByteReader& file, const THeader& header);
  void ReadRows(TByteSpan& pixels, const THeader& header);

  std::string ident_text_;
};
