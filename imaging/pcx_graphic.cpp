#include "imaging/pcx_graphic.h"

#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"

PUBLISHED(TPCXGraphic) {}

namespace {

constexpr std::string_view kName = "PCX";
constexpr std::uint8_t kPaintbrush = 10, kScreenCapture = 205;  // makers
constexpr std::uint8_t kWithoutPalette = 3;                     // a version
constexpr std::uint16_t kGreys = 2;                             // of the palette information

// The 256 colours that may stand at the file's end, behind a mark. Takes them off the data.
TByteSpan TakeTrailingPalette(TByteSpan& data) {
  constexpr std::size_t size = 768;
  if (data.size() <= size || data[data.size() - size - 1] != 12) return {};
  const TByteSpan colors = data.last(size);
  data = data.first(data.size() - size - 1);
  return colors;
}

// A picture may begin left of the screen or above it.
int Extent(std::uint16_t first, std::uint16_t last) {
  return last - (first > last ? static_cast<std::int16_t>(first) : int{first}) + 1;
}

// Each plane has one bit of a pixel's four, the first the lowest.
void JoinBitPlanes(std::span<const TByteSpan> planes, std::span<std::uint8_t> row, std::size_t width) {
  for (std::size_t x = 0; x < width; ++x) {
    int index = 0;
    for (std::size_t i = 0; i < planes.size(); ++i) index |= (planes[i][x / 8] >> (7 - x % 8) & 1) << i;
    row[x / 2] = static_cast<std::uint8_t>(x % 2 ? row[x / 2] | index : index << 4);
  }
}

}  // namespace

#pragma pack(push, 1)
struct TPCXGraphic::THeader {
  std::uint8_t maker, version, encoding, bits;
  std::uint16_t left, top, right, bottom, resolution[2];
  std::uint8_t colors[48], reserved, planes;
  std::uint16_t plane_size, palette_information;
  std::uint8_t rest[58];

  bool BitPlanes() const { return planes == 4 && bits == 1; }
};
#pragma pack(pop)

void TPCXGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  THeader header{};
  stream.Read(&header, sizeof header);
  if (header.maker != kPaintbrush && header.maker != kScreenCapture) RaisePictureFault(pfNoSuchFormat, "PCX or SCR");
  ChooseFormat(header);
  const TByteBuffer bytes = ReadToEnd(stream);
  TByteSpan data = bytes;
  if (PixelFormat() <= pf8bit) ChoosePalette(header, PixelFormat() == pf8bit ? TakeTrailingPalette(data) : TByteSpan());

  const int width = Extent(header.left, header.right), height = Extent(header.top, header.bottom);
  if (width <= 0 || header.plane_size < RowSize(width, header.bits)) RaisePictureFault(pfNoSuchFormat, "PCX or SCR");
  if (data.empty()) RaiseReadError();
  const bool packed = header.encoding == 1;
  SetSizeFromFile(width, height, PixelsIn(std::ssize(data), packed ? exRunLength : exNone, header.bits * header.planes),
                  "PCX or SCR");

  TByteBuffer line(std::size_t{header.plane_size} * header.planes);
  TByteReader plain(data);
  TPCXRLEDecoder decoder;
  for (int y = 0; y < height; ++y) {
    // Some writers leave out the bytes that fill the last row up. Rows that are missing stay white.
    if (packed && decoder.DecodeNext(data, line) < line.size() - header.plane_size + RowSize(width, header.bits)) break;
    StoreRow(header, packed ? TByteSpan(line) : plain.Take(line.size()), y);
  }
  UseAlphaIfAny();
  Changed();
}

void TPCXGraphic::ChooseFormat(const THeader& header) {
  const int bits = header.bits, planes = header.planes;
  if (header.BitPlanes()) return ExpectPixels(psIndexed, 4);
  if (planes == 1 && (bits == 1 || bits == 2 || bits == 4 || bits == 8)) return ExpectPixels(psIndexed, bits);
  if ((planes == 3 || planes == 4) && bits == 8) return ExpectPixels(planes == 3 ? psRGB : psRGBA, 8);
  RaisePictureFault(pfColorFormat, kName);
}

void TPCXGraphic::ChoosePalette(const THeader& header, TByteSpan trailing) {
  const auto greys = converter_.MakeGreyPalette(false);
  if (!trailing.empty()) return SetPalette(converter_.MakePalette(trailing, TColorManager::pfTriples8, 256, false));
  if (PixelFormat() == pf8bit) return SetPalette(greys);
  const auto own = converter_.MakePalette(TByteSpan(header.colors), TColorManager::pfTriples8, 16, false);
  if (PixelFormat() == pf1bit) return SetPalette(own[0] != own[1] ? own : greys);
  if (header.version == kWithoutPalette) return;  // the 16 named colours of a new bitmap
  SetPalette(header.palette_information == kGreys ? greys : own);
}

void TPCXGraphic::StoreRow(const THeader& header, TByteSpan line, int y) {
  TByteSpan all[4];
  const std::span<TByteSpan> planes(all, header.planes);
  TByteReader reader(line);
  for (TByteSpan& plane : planes) plane = reader.Take(header.plane_size);
  if (header.BitPlanes()) return JoinBitPlanes(planes, ScanLine(y), static_cast<std::size_t>(Width()));
  converter_.ConvertPixels(planes, ScanLine(y), Width());
}
