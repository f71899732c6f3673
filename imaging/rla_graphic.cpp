#include "imaging/rla_graphic.h"

#include <charconv>

#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TRLAGraphic) {}

namespace {

constexpr std::string_view kName = "RLA";
constexpr int kFloatingPoint = 4;  // a type of storage

std::string_view TextAt(const TByteReader& header, std::size_t offset, std::size_t size) {
  const std::string_view field = header.At(offset).Text(size);
  return field.substr(0, field.find('\0'));
}

struct THeader {
  explicit THeader(const TByteReader& header) {
    const auto number = [&](std::size_t offset) { return static_cast<std::int16_t>(header.At(offset).Word()); };
    width = number(10) - number(8) + 1;
    height = std::abs(number(14) - number(12)) + 1;
    bottom_up = number(12) < number(14);
    colors = number(20);
    matte = number(22) > 0;
    color_bits = number(658);
    matte_bits = number(662) > 0 ? number(662) : color_bits;
    if (SameText(TextAt(header, 580, 32), "xyz") || number(18) == kFloatingPoint || (colors != 1 && colors != 3) ||
        color_bits < 1 || color_bits > 16)
      RaisePictureFault(pfColorFormat, kName);
    if (matte && matte_bits > 16) matte = false;

    const std::string_view text = Trim(TextAt(header, 28, 16));
    std::from_chars(text.data(), text.data() + text.size(), gamma);
  }

  int width, height, colors, color_bits, matte_bits;
  bool bottom_up, matte;
  double gamma = 1;  // of the screen that the samples are made for
};

// One channel of a row, as 8 bits a sample. Wider samples are stored as all high bytes, then all low bytes.
TByteSpan ReadChannel(TByteReader& row, std::size_t width, int bits, TByteBuffer& room) {
  TByteSpan packed = row.Take(row.Word());
  room.resize(bits > 8 ? 2 * width : width);
  if (TRLADecoder().DecodeNext(packed, room) < room.size()) RaisePictureFault(pfCompression, kName);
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
  if (header.gamma > 0.01 && header.gamma < 100 && header.gamma != 1) CorrectGamma(1 / header.gamma);
  ExpectPixels(header.matte ? psRGBA : psRGB, 8);
  SetSizeFromFile(header.width, header.height, PixelsIn(std::ssize(bytes), exSharedRows, 24), kName);

  const auto width = static_cast<std::size_t>(Width());
  std::array<TByteBuffer, 4> rooms;
  std::vector<TByteSpan> planes(header.matte ? 4 : 3);
  for (int y = 0; y < Height(); ++y) {
    TByteReader row = file.At(file.Long());
    for (std::size_t i = 0; i < 3; ++i)
      planes[i] = i == 0 || header.colors == 3 ? ReadChannel(row, width, header.color_bits, rooms[i]) : planes[0];
    if (header.matte) planes[3] = ReadChannel(row, width, header.matte_bits, rooms[3]);
    converter_.ConvertPixels(planes, ScanLine(header.bottom_up ? Height() - 1 - y : y), Width());
  }
  UseAlphaIfAny();
  Changed();
}
