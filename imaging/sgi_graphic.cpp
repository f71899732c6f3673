#include "imaging/sgi_graphic.h"

#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"

PUBLISHED(TSGIGraphic) {}

namespace {

constexpr std::string_view kName = "sgi, bw or rgb(a)";
constexpr std::size_t kHeaderSize = 512;

// Channel follows channel, each from its bottom row. Packed rows are found by a table of offsets and one of lengths.
struct TSGIFile {
  explicit TSGIFile(TByteSpan bytes) : file(bytes, boHighFirst) {
    if (bytes.size() < 12 || file.Word() != 474) RaisePictureFault(pfNoSuchFormat, kName);
    const int storage = file.Byte();
    if (storage > 1) RaiseNotSupported(ppCompressionScheme, kName);
    packed = storage == 1;
    sample_size = file.Byte();
    file.Skip(2);  // dimensions
    width = file.Word();
    height = file.Word();
    channels = file.Word();
    if ((sample_size != 1 && sample_size != 2) || (channels != 1 && channels != 3 && channels != 4))
      RaisePictureFault(pfColorFormat, kName);
  }

  // As much of it as the file has; `room` is for one that must be unpacked.
  TByteSpan Row(std::size_t channel, std::size_t row, TByteBuffer& room) const {
    const std::size_t index = channel * height + row, size = std::size_t{width} * sample_size;
    if (!packed) return file.UpTo(kHeaderSize + index * size, size);
    const std::size_t offset = file.At(kHeaderSize + 4 * index).Long();
    const std::size_t length = file.At(kHeaderSize + 4 * (std::size_t{channels} * height + index)).Long();
    TByteSpan source = file.UpTo(offset, length * sample_size);  // some writers count samples, others bytes
    room.resize(size);
    return {room.data(), TSGIRLEDecoder(sample_size).DecodeNext(source, room)};
  }

  TByteReader file;
  bool packed;
  std::uint8_t sample_size;
  std::uint16_t width, height, channels;
};

}  // namespace

void TSGIGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  const TByteBuffer bytes = ReadToEnd(stream);
  const TSGIFile file(bytes);
  converter_.InputOptions = {poSwapBytes};
  ExpectPixels(file.channels == 1 ? psIndexed : file.channels == 3 ? psRGB : psRGBA, 8 * file.sample_size);
  SetPalette(converter_.MakeGreyPalette(false));
  const TExpansion expansion = file.packed ? exSharedRows : exCutOff;
  SetSizeFromFile(file.width, file.height, PixelsIn(std::ssize(bytes), expansion, 8 * file.channels), kName);

  std::vector<TByteBuffer> rooms(file.channels);
  std::vector<TByteSpan> planes(file.channels);
  for (int row = 0; row < Height(); ++row) {
    for (std::size_t i = 0; i < planes.size(); ++i) planes[i] = file.Row(i, static_cast<std::size_t>(row), rooms[i]);
    converter_.ConvertPixels(planes, ScanLine(Height() - 1 - row), Width());
  }
  UseAlphaIfAny();
  Changed();
}
