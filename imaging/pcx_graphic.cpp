/*
 * Reads a PCX picture by taking the header first and the rest of the stream into memory.
 * ChooseFormat maps planes and bits to a pixel format, ChoosePalette finds colours for indexed
 * pixels, and then each row is unpacked or cut from the data and handed to StoreRow, which splits
 * it into planes. The order matters: a trailing palette must be cut off before the data is
 * measured and decoded as pixels, and the format must be known before the palette is chosen.
 */
#include "imaging/pcx_graphic.h"

#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"

PUBLISHED(TPCXGraphic) {}

namespace {

constexpr std::string_view Name = "PCX";
constexpr std::uint8_t Paintbrush = 10, ScreenCapture = 205;  // makers
constexpr std::uint8_t WithoutPalette = 3;                    // a version
constexpr std::uint16_t Greys = 2;                            // of the palette information

// The 256 colours that may stand at the file's end, behind a mark. Takes them off the data.
TByteSpan TakeTrailingPalette(TByteSpan& data) {
  constexpr std::size_t size = 768;
  // The mark stands just before the colours: in 1000 bytes it is at 231, the colours fill 232 to
  // 999, and 231 bytes of pixels remain.
  if (data.size() <= size || data[data.size() - size - 1] != 12) return {};
  const TByteSpan colors = data.last(size);
  data = data.first(data.size() - size - 1);
  return colors;
}

// A picture may begin left of the screen or above it.
int Extent(std::uint16_t first, std::uint16_t last) {
  // Only when the first edge exceeds the last is it read as negative: 65531 to 10 becomes -5 to
  // 10, which is 16 pixels. An order that is still wrong gives zero or less, for the caller to
  // refuse.
  return last - (first > last ? static_cast<std::int16_t>(first) : int{first}) + 1;
}

// Each plane has one bit of a pixel's four, the first the lowest.
void JoinBitPlanes(std::span<const TByteSpan> planes, std::span<std::uint8_t> row, std::size_t width) {
  for (std::size_t x = 0; x < width; ++x) {
    int index = 0;
    for (std::size_t i = 0; i < planes.size(); ++i) index |= (planes[i][x / 8] >> (7 - x % 8) & 1) << i;
    // Two pixels share a byte, the left one in the high half. Even places overwrite the byte, so
    // old contents do not matter, and odd ones add to it. Bits 1, 0, 1, 0 from planes 0 to 3 make
    // index 5.
    row[x / 2] = static_cast<std::uint8_t>(x % 2 ? row[x / 2] | index : index << 4);
  }
}

}  // namespace

#pragma pack(push, 1)
struct TPCXGraphic::THeader {
  std::uint8_t Maker, Version, Encoding, Bits;
  std::uint16_t Left, Top, Right, Bottom, Resolution[2];
  std::uint8_t Colors[48], Reserved, Planes;
  std::uint16_t PlaneSize, PaletteInformation;
  std::uint8_t Rest[58];

  bool BitPlanes() const { return Planes == 4 && Bits == 1; }
};
#pragma pack(pop)

void TPCXGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  THeader header{};
  stream.Read(&header, sizeof header);
  if (header.Maker != Paintbrush && header.Maker != ScreenCapture) RaisePictureFault(pfNoSuchFormat, "PCX or SCR");
  // Refuses other layouts before anything relies on them: PixelsIn divides by bits times planes,
  // and StoreRow has room for four planes.
  ChooseFormat(header);
  const TByteBuffer bytes = ReadToEnd(stream);
  TByteSpan data = bytes;
  if (PixelFormat() <= pf8bit) ChoosePalette(header, PixelFormat() == pf8bit ? TakeTrailingPalette(data) : TByteSpan());

  const int width = Extent(header.Left, header.Right), height = Extent(header.Top, header.Bottom);
  // Width is tested before RowSize, which would turn a negative one into a huge unsigned size. A
  // plane may be longer than its pixels need, but not shorter.
  if (width <= 0 || header.PlaneSize < RowSize(width, header.Bits)) RaisePictureFault(pfNoSuchFormat, "PCX or SCR");
  if (data.empty()) RaiseReadError();
  const bool packed = header.Encoding == 1;
  SetSizeFromFile(width, height, PixelsIn(std::ssize(data), packed ? exRunLength : exNone, header.Bits * header.Planes),
                  "PCX or SCR");

  TByteBuffer line(std::size_t{header.PlaneSize} * header.Planes);
  TByteReader plain(data);
  TPCXRLEDecoder decoder;
  for (int y = 0; y < height; ++y) {
    // Some writers leave out the bytes that fill the last row up. Rows that are missing stay white.
    if (packed && decoder.DecodeNext(data, line) < line.size() - header.PlaneSize + RowSize(width, header.Bits)) break;
    StoreRow(header, packed ? TByteSpan(line) : plain.Take(line.size()), y);
  }
  UseAlphaIfAny();
  Changed();
}

void TPCXGraphic::ChooseFormat(const THeader& header) {
  const int bits = header.Bits, planes = header.Planes;
  if (header.BitPlanes()) return ExpectPixels(psIndexed, 4);
  if (planes == 1 && (bits == 1 || bits == 2 || bits == 4 || bits == 8)) return ExpectPixels(psIndexed, bits);
  if ((planes == 3 || planes == 4) && bits == 8) return ExpectPixels(planes == 3 ? psRGB : psRGBA, 8);
  RaisePictureFault(pfColorFormat, Name);
}

void TPCXGraphic::ChoosePalette(const THeader& header, TByteSpan trailing) {
  const auto greys = converter_.MakeGreyPalette(false);
  // A palette at the end of the data wins over the header's; 256 colours without one become greys.
  if (!trailing.empty()) return SetPalette(converter_.MakePalette(trailing, TColorManager::pfTriples8, 256, false));
  if (PixelFormat() == pf8bit) return SetPalette(greys);
  const auto own = converter_.MakePalette(TByteSpan(header.Colors), TColorManager::pfTriples8, 16, false);
  // Two equal colours would make the whole picture one colour, so greys replace them.
  if (PixelFormat() == pf1bit) return SetPalette(own[0] != own[1] ? own : greys);
  if (header.Version == WithoutPalette) return;  // the 16 named colours of a new bitmap
  SetPalette(header.PaletteInformation == Greys ? greys : own);
}

void TPCXGraphic::StoreRow(const THeader& header, TByteSpan line, int y) {
  TByteSpan all[4];
  const std::span<TByteSpan> planes(all, header.Planes);
  TByteReader reader(line);
  for (TByteSpan& plane : planes) plane = reader.Take(header.PlaneSize);
  if (header.BitPlanes()) return JoinBitPlanes(planes, ScanLine(y), static_cast<std::size_t>(Width()));
  converter_.ConvertPixels(planes, ScanLine(y), Width());
}
