/*
 * Reads and writes Targa pictures. Loading takes the header, the identification text and the
 * colour map in the order of the file, and what remains is the pixels. ReadRows moves the front of
 * that remainder forward as it goes, so that LoadFromStream can put the stream back to the first
 * byte it did not use. WriteTarga works on a copy that it brings to a format the file can hold,
 * and writes the rows from the top.
 */
#include "imaging/targa_graphic.h"

#include <utility>

#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"

PUBLISHED(TTargaGraphic) {}

namespace {

constexpr std::string_view Name = "Targa";

enum TImageType { itMapped = 1, itTrueColor, itGrey, itPacked = 8 };            // the last is added to the others
constexpr std::uint8_t RightToLeft = 0x10, TopDown = 0x20, Interleaved = 0xC0;  // of the descriptor

// Nothing for a combination that cannot be read. ReadColorMap asks it too, with itTrueColor,
// whether it knows a width of map entry.
std::optional<TPixelFormat> FormatOf(int type, int depth) {
  if (type == itMapped && depth == 8) return pf8bit;
  if (type == itGrey && (depth == 8 || depth == 16)) return pf8bit;  // the second byte is alpha
  if (type != itTrueColor) return {};
  if (depth == 15 || depth == 16) return pf15bit;
  if (depth == 24) return pf24bit;
  if (depth == 32) return pf32bit;
  return {};
}

TColor ReadMapEntry(TByteReader& file, int bits) {
  // The mask drops the fourth byte of a 32-bit entry.
  const auto value = static_cast<int>(file.Number(RowSize(1, bits)) & 0xFFFFFF);
  if (bits == 8) return RGB(value, value, value);
  if (bits > 16) return RGB(value >> 16, value >> 8 & 255, value & 255);
  // Five bits each, moved to the top of a byte: 0x7FFF gives 248, 248, 248.
  return RGB((value & 0x7C00) >> 7, (value & 0x3E0) >> 2, (value & 0x1F) << 3);
}

// Turning all bytes round also turns those within a pixel, which the loop sets right: 1 2 3 4 5 6
// becomes 6 5 4 3 2 1, then 4 5 6 1 2 3. The row must consist of whole pixels.
void Mirror(TDecoder::TTarget row, std::size_t pixel_size) {
  std::ranges::reverse(row);
  for (std::size_t at = 0; at < row.size(); at += pixel_size) std::ranges::reverse(row.subspan(at, pixel_size));
}

}  // namespace

#pragma pack(push, 1)
// Goes to and from the stream in one piece, so it must have exactly the 18 bytes of the file.
// Without the packing FirstIndex would move from offset 3 to 4.
struct TTargaGraphic::THeader {
  std::uint8_t IdLength, MapType, ImageType;
  std::uint16_t FirstIndex, MapLength;
  std::uint8_t MapBits;
  std::uint16_t Left, Top, Width, Height;
  std::uint8_t Depth, Descriptor;

  int Type() const { return ImageType & ~itPacked; }
  bool Packed() const { return ImageType & itPacked; }
};
#pragma pack(pop)

void TTargaGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  const auto header = stream.ReadValue<THeader>();
  if (header.Type() < itMapped || header.Type() > itGrey || header.Descriptor & Interleaved)
    RaisePictureFault(pfNoSuchFormat, Name);
  const auto format = FormatOf(header.Type(), header.Depth);
  if (!format) RaisePictureFault(pfColorFormat, Name);
  SetPixelFormat(*format);

  const TByteBuffer bytes = ReadToEnd(stream);
  TByteReader file(bytes);
  ident_text_ = file.Text(header.IdLength);
  ReadColorMap(file, header);
  TByteSpan pixels = file.Rest();
  SetSizeFromFile(header.Width, header.Height,
                  PixelsIn(std::ssize(pixels), header.Packed() ? exRunLength : exNone, header.Depth), Name);
  ReadRows(pixels, header);
  // ReadRows has left in `pixels` what lies behind the picture.
  stream.Seek(-std::ssize(pixels), soCurrent);
  UseAlphaIfAny();
  Changed();
}

void TTargaGraphic::ReadColorMap(TByteReader& file, const THeader& header) {
  const int bits = header.MapBits;
  // The map is taken out even where the type makes no use of it, as the pixels begin behind it.
  TByteReader map = file.Section(header.MapType == 1 ? header.MapLength * RowSize(1, bits) : 0);
  if (header.Type() == itGrey) {
    ExpectPixels(header.Depth == 16 ? psGreyAlpha : psIndexed, 8);
    SetPalette(converter_.MakeGreyPalette(false));
  }
  if (header.Type() != itMapped) return;
  if (map.Rest().empty() || (bits != 8 && !FormatOf(itTrueColor, bits))) RaisePictureFault(pfPalette, Name);
  std::vector<TColor> palette(256, clBlack);
  // FirstIndex 16 with 10 entries fills 16 to 25. Entries from 256 on are dropped, and colours
  // without one stay black.
  for (std::size_t i = header.FirstIndex; i < palette.size() && !map.Rest().empty(); ++i)
    palette[i] = ReadMapEntry(map, bits);
  SetPalette(palette);
}

// Packed rows that the file lacks stay white.
void TTargaGraphic::ReadRows(TByteSpan& pixels, const THeader& header) {
  const std::size_t pixel_size = RowSize(1, header.Depth);
  TTargaRLEDecoder decoder(header.Depth);
  TByteBuffer row(header.Width * pixel_size);
  for (int i = 0; i < Height(); ++i) {
    if (header.Packed()) {
      // A row that is decoded only in part is dropped with those after it, whereas a plain row
      // that is cut short raises an exception.
      if (decoder.DecodeNext(pixels, row) < row.size()) return;
    } else {
      if (pixels.size() < row.size()) RaisePictureFault(pfNoSuchFormat, Name);
      std::copy_n(pixels.data(), row.size(), row.data());
      pixels = pixels.subspan(row.size());
    }
    // Comes before the conversion, while a grey and its alpha still stand together as one pixel.
    if (header.Descriptor & RightToLeft) Mirror(row, pixel_size);
    const auto line = ScanLine(header.Descriptor & TopDown ? i : Height() - 1 - i);
    if (header.Type() == itGrey)
      converter_.ConvertPixels(TByteSpan(row), line, Width());
    else
      std::ranges::copy(row, line.data());
  }
}

void TTargaGraphic::WriteTarga(TStream& stream, bool compressed) const {
  if (Empty()) return;
  if (Width() > 0xFFFF || Height() > 0xFFFF) throw EInvalidGraphic("The picture is too large");
  // The method is const, and the changes of format below must not reach the picture itself.
  TBitmap picture(*this);
  if (PixelFormat() < pf8bit) picture.SetPixelFormat(pf8bit);
  if (PixelFormat() == pf16bit) picture.SetPixelFormat(pf15bit);  // the format has five bits of green
  const bool mapped = picture.PixelFormat() == pf8bit;

  THeader header{};
  // The text was read with a length of one byte, so its size fits again.
  header.IdLength = static_cast<std::uint8_t>(ident_text_.size());
  header.MapType = mapped;
  header.ImageType = static_cast<std::uint8_t>((mapped ? itMapped : itTrueColor) + (compressed ? itPacked : 0));
  header.MapLength = 256;
  header.MapBits = 24;
  header.Width = static_cast<std::uint16_t>(Width());
  header.Height = static_cast<std::uint16_t>(Height());
  header.Depth = mapped ? 8 : PixelFormat() == pf32bit ? 32 : PixelFormat() == pf24bit ? 24 : 16;
  header.Descriptor = TopDown;
  stream.WriteValue(header);
  stream.WriteAll(ident_text_);
  std::string map;
  // Blue, green, red: the order that ReadMapEntry expects.
  for (const TColor color : picture.Palette())
    for (const int shift : {16, 8, 0}) map += static_cast<char>(ColorToRGB(color) >> shift);
  stream.WriteAll(map);

  const std::size_t row_size = RowSize(Width(), header.Depth);
  TTargaRLEDecoder encoder(header.Depth);
  // The worst case is a count before each pixel of one byte, which doubles the row.
  TByteBuffer packed(2 * row_size);
  for (int y = 0; y < Height(); ++y) {
    // Without the padding that a line may have at its end.
    TByteSpan row = std::as_const(picture).ScanLine(y).first(row_size);
    if (compressed) row = {packed.data(), encoder.Encode(row, packed)};
    stream.WriteBuffer(row.data(), std::ssize(row));
  }
}
