/*
 * Reads an RLA image from a stream into the bitmap. LoadFromStream takes all bytes at once, has
 * THeader check and digest the header, and then follows a table of row offsets. In each row
 * ReadChannel unpacks one channel after another to 8 bits a sample, and converter_ joins these
 * planes into a scan line.
 */
#include "imaging/rla_graphic.h"

#include <charconv>

#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TRLAGraphic) {}

namespace {

constexpr std::string_view Name = "RLA";
constexpr int FloatingPoint = 4;  // a type of storage

// A field with no NUL is kept whole, since substr takes npos as the rest.
std::string_view TextAt(const TByteReader& header, std::size_t offset, std::size_t size) {
  const std::string_view field = header.At(offset).Text(size);
  return field.substr(0, field.find('\0'));
}

struct THeader {
  explicit THeader(const TByteReader& header) {
    const auto number = [&](std::size_t offset) { return static_cast<std::int16_t>(header.At(offset).Word()); };
    // Both edges count, so 0 to 639 is 640 wide. The vertical pair may come in either order: 0 and
    // 479 give 480 rows stored bottom up.
    Width = number(10) - number(8) + 1;
    Height = std::abs(number(14) - number(12)) + 1;
    BottomUp = number(12) < number(14);
    Colors = number(20);
    Matte = number(22) > 0;
    ColorBits = number(658);
    MatteBits = number(662) > 0 ? number(662) : ColorBits;
    if (SameText(TextAt(header, 580, 32), "xyz") || number(18) == FloatingPoint || (Colors != 1 && Colors != 3) ||
        ColorBits < 1 || ColorBits > 16)
      RaisePictureFault(pfColorFormat, Name);
    if (Matte && MatteBits > 16) Matte = false;

    const std::string_view text = Trim(TextAt(header, 28, 16));
    // Text that is no number leaves Gamma untouched, so its default of 1 stands.
    std::from_chars(text.data(), text.data() + text.size(), Gamma);
  }

  int Width, Height, Colors, ColorBits, MatteBits;
  bool BottomUp, Matte;
  double Gamma = 1;  // of the screen that the samples are made for
};

// One channel of a row, as 8 bits a sample. Wider samples are stored as all high bytes, then all low bytes.
TByteSpan ReadChannel(TByteReader& row, std::size_t width, int bits, TByteBuffer& room) {
  // The stored length, not the decoder, decides where the next channel starts.
  TByteSpan packed = row.Take(row.Word());
  room.resize(bits > 8 ? 2 * width : width);
  if (TRLADecoder().DecodeNext(packed, room) < room.size()) RaisePictureFault(pfCompression, Name);
  // Scales to 0..255 with rounding: at 10 bits, 512 becomes (512 * 255 + 511) / 1023 = 128. The
  // limit keeps larger values from overflowing the byte. This works in place because the low bytes
  // lie from width on, behind all that is written.
  const int most = (1 << bits) - 1;
  for (std::size_t x = 0; x < width && bits != 8; ++x) {
    const int value = bits > 8 ? room[x] << 8 | room[width + x] : room[x];
    room[x] = static_cast<std::uint8_t>((std::min(value, most) * 255 + most / 2) / most);
  }
  return {room.data(), width};
}

}  // namespace

void TRLAGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  const TByteBuffer bytes = ReadToEnd(stream);
  TByteReader file(bytes, boHighFirst);
  const THeader header(file.Section(740));
  // Writers put 1.0 where they know nothing of it.
  if (header.Gamma > 0.01 && header.Gamma < 100 && header.Gamma != 1) CorrectGamma(1 / header.Gamma);
  ExpectPixels(header.Matte ? psRGBA : psRGB, 8);
  SetSizeFromFile(header.Width, header.Height, PixelsIn(std::ssize(bytes), exSharedRows, 24), Name);

  const auto width = static_cast<std::size_t>(Width());
  std::array<TByteBuffer, 4> rooms;
  std::vector<TByteSpan> planes(header.Matte ? 4 : 3);
  for (int y = 0; y < Height(); ++y) {
    TByteReader row = file.At(file.Long());
    // Grey gives all three planes one view. Channels need separate rooms, as their views must last
    // until ConvertPixels.
    for (std::size_t i = 0; i < 3; ++i)
      planes[i] = i == 0 || header.Colors == 3 ? ReadChannel(row, width, header.ColorBits, rooms[i]) : planes[0];
    if (header.Matte) planes[3] = ReadChannel(row, width, header.MatteBits, rooms[3]);
    converter_.ConvertPixels(planes, ScanLine(header.BottomUp ? Height() - 1 - y : y), Width());
  }
  UseAlphaIfAny();
  Changed();
}
