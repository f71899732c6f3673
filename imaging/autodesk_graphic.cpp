/*
 * Loads a picture of one byte a pixel from an 800-byte header, which holds the size and 256
 * colors, followed by the rows from top to bottom.
 */
#include "imaging/autodesk_graphic.h"

#include "platform/core/published.h"

PUBLISHED(TAutodeskGraphic) {}

namespace {

#pragma pack(push, 1)
struct THeader {
  std::uint16_t Signature, Width, Height;
  std::uint8_t Rest[26];
  std::uint8_t Colors[768];  // from 0 to 63
};
#pragma pack(pop)

}  // namespace

void TAutodeskGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  // Zeroed first, so a file too short for a signature fails the check below.
  THeader header{};
  stream.Read(&header, sizeof header);
  if (header.Signature != 0x9119) RaisePictureFault(pfNoSuchFormat, "Autodesk");
  // Shifting by two spreads 6-bit levels over a byte: 63 becomes 252.
  for (std::uint8_t& level : header.Colors) level = static_cast<std::uint8_t>(level << 2);
  SetPixelFormat(pf8bit);
  SetPalette(converter_.MakePalette(TByteSpan(header.Colors), TColorManager::pfTriples8, 256, false));
  SetSizeFromFile(header.Width, header.Height, PixelsIn(BytesLeft(stream), exCutOff, 8), "Autodesk");
  for (int y = 0; y < Height(); ++y) stream.Read(ScanLine(y).data(), Width());
  Changed();
}
