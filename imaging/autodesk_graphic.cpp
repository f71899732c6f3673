#include "imaging/autodesk_graphic.h"

#include "platform/core/published.h"

PUBLISHED(TAutodeskGraphic) {}

namespace {

#pragma pack(push, 1)
struct THeader {
  std::uint16_t signature, width, height;
  std::uint8_t rest[26];
  std::uint8_t colors[768];  // from 0 to 63
};
#pragma pack(pop)

}  // namespace

void TAutodeskGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  THeader header{};
  stream.Read(&header, sizeof header);
  if (header.signature != 0x9119) RaisePictureFault(pfNoSuchFormat, "Autodesk");
  for (std::uint8_t& level : header.colors) level = static_cast<std::uint8_t>(level << 2);
  SetPixelFormat(pf8bit);
  SetPalette(converter_.MakePalette(TByteSpan(header.colors), TColorManager::pfTriples8, 256, false));
  SetSizeFromFile(header.width, header.height, PixelsIn(BytesLeft(stream), exCutOff, 8), "Autodesk");
  for (int y = 0; y < Height(); ++y) stream.Read(ScanLine(y).data(), Width());
  Changed();
}
