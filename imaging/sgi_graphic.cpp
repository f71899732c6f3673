/*
 * Loads an SGI image from the whole rest of a stream. TSGIFile checks the header and hands out one
 * row of one channel at a time, either straight from the file's bytes or unpacked into a buffer of
 * the caller. LoadFromStream gathers the rows of the channels as planes and has the converter
 * merge them into a line of the picture.
 */
#include "imaging/sgi_graphic.h"

#include "imaging/run_length_decoders.h"
#include "platform/core/published.h"

PUBLISHED(TSGIGraphic) {}

namespace {

constexpr std::string_view Name = "sgi, bw or rgb(a)";
constexpr std::size_t HeaderSize = 512;

// Channel follows channel, each from its bottom row. Packed rows are found by a table of offsets and one of lengths.
struct TSGIFile {
  explicit TSGIFile(TByteSpan bytes) : File(bytes, boHighFirst) {
    // The fields read here take 2 + 1 + 1 + 2 + 2 + 2 + 2 = 12 bytes.
    if (bytes.size() < 12 || File.Word() != 474) RaisePictureFault(pfNoSuchFormat, Name);
    const int storage = File.Byte();
    if (storage > 1) RaiseNotSupported(ppCompressionScheme, Name);
    Packed = storage == 1;
    SampleSize = File.Byte();
    File.Skip(2);  // dimensions
    Width = File.Word();
    Height = File.Word();
    Channels = File.Word();
    if ((SampleSize != 1 && SampleSize != 2) || (Channels != 1 && Channels != 3 && Channels != 4))
      RaisePictureFault(pfColorFormat, Name);
  }

  // As much of it as the file has; `room` is for one that must be unpacked.
  TByteSpan Row(std::size_t channel, std::size_t row, TByteBuffer& room) const {
    // With 3 channels of 100 rows, row 5 of channel 1 has the index 105. Its offset is at 512 +
    // 420 = 932, its length behind all 300 offsets at 512 + 1620 = 2132.
    const std::size_t index = channel * Height + row, size = std::size_t{Width} * SampleSize;
    if (!Packed) return File.UpTo(HeaderSize + index * size, size);
    const std::size_t offset = File.At(HeaderSize + 4 * index).Long();
    const std::size_t length = File.At(HeaderSize + 4 * (std::size_t{Channels} * Height + index)).Long();
    TByteSpan source = File.UpTo(offset, length * SampleSize);  // some writers count samples, others bytes
    room.resize(size);
    // The span is only as long as what was decoded, so a short row stays short.
    return {room.data(), TSGIRLEDecoder(SampleSize).DecodeNext(source, room)};
  }

  TByteReader File;
  bool Packed;
  std::uint8_t SampleSize;
  std::uint16_t Width, Height, Channels;
};

}  // namespace

void TSGIGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  // The reader in `file` and the planes of an unpacked image point into these bytes, which must
  // outlive them.
  const TByteBuffer bytes = ReadToEnd(stream);
  const TSGIFile file(bytes);
  converter_.InputOptions = {poSwapBytes};
  ExpectPixels(file.Channels == 1 ? psIndexed : file.Channels == 3 ? psRGB : psRGBA, 8 * file.SampleSize);
  SetPalette(converter_.MakeGreyPalette(false));
  const TExpansion expansion = file.Packed ? exSharedRows : exCutOff;
  SetSizeFromFile(file.Width, file.Height, PixelsIn(std::ssize(bytes), expansion, 8 * file.Channels), Name);

  // One buffer for each channel, since the planes of a row are converted together and a shared one
  // would be overwritten.
  std::vector<TByteBuffer> rooms(file.Channels);
  std::vector<TByteSpan> planes(file.Channels);
  for (int row = 0; row < Height(); ++row) {
    for (std::size_t i = 0; i < planes.size(); ++i) planes[i] = file.Row(i, static_cast<std::size_t>(row), rooms[i]);
    converter_.ConvertPixels(planes, ScanLine(Height() - 1 - row), Width());
  }
  UseAlphaIfAny();
  Changed();
}
