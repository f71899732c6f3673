#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "imaging/byte_reader.h"
#include "imaging/color_manager.h"
#include "platform/graphics/picture.h"

// What a reader can find wrong with a file: numbers of texts, each completed with the format's short name.
enum TPictureFault {
  pfNoSuchFormat = 64854,
  pfColorFormat = 64855,
  pfReadFault = 64856,
  pfNotSupported = 64857,
  pfCRC = 64858,
  pfCompression = 64859,
  pfExtraData = 64860,
  pfPalette = 64861,
  pfCriticalChunk = 64833
};
[[noreturn]] void RaisePictureFault(TPictureFault fault, std::string_view format);  // as EInvalidGraphic

enum TPicturePhrase { ppCompressionScheme = 64862, ppFileVersion = 64832 };  // what is not supported
[[noreturn]] void RaiseNotSupported(TPicturePhrase phrase, std::string_view format);

// The base of the picture formats that are read here: each derives from it, overrides LoadFromStream to fill the
// bitmap, and has its lines in format_registry.cpp. A file that a reader cannot make sense of raises EInvalidGraphic or
// its decoder's Exception, one that ends too early EReadError; what has been read until then is of no use.
class TPictureGraphic : public TBitmap {
  CLASS_OF(TPictureGraphic, TBitmap)
 public:
  // One of the GIF and PNG files that are compiled into the program. Raises EResNotFound.
  void LoadFromResourceName(std::string_view name);

 protected:
  // The first step of loading: nothing is left of the last file, neither in the bitmap nor in the converter.
  void StartLoading();

  // Sets the converter up for the file's pixels, and the bitmap's format to what comes out of it.
  void ExpectPixels(TPixelScheme scheme, int bits_per_sample);

  // The file's samples are made for a screen of gamma 1 / `file_gamma`; ours has 2.2. Before ExpectPixels.
  void CorrectGamma(double file_gamma);

  // The size that a file claims, if CheckPictureSize lets it pass. The bitmap is white.
  void SetSizeFromFile(std::int64_t width, std::int64_t height, std::int64_t pixels_in_file, std::string_view format);

  // For formats in which a fourth sample may be opacity or unused: it counts unless nothing would be seen.
  void UseAlphaIfAny();

  // For greys and palettes: a picture of the same size that shows in greys how solid each pixel is. White is wholly, as
  // a new one says of all. If any pixel is not, the bitmap gets 32 bits with alpha.
  TBitmap NewOpacity() const;
  void UseOpacity(TBitmap opacity);

  void TurnUpright(int orientation);  // upright.h

  TColorManager converter_;
};

// The most bytes that a byte of a file unpacks to.
enum TExpansion {
  exNone = 1,
  exCutOff = 16,  // plain pixels, of which a sixteenth is enough: the reader shows what there is
  exRunLength = 128,
  exFax = 256,
  exDeflate = 1032,
  exSharedRows = 2048,
  exLZW = 2731
};

// The most pixels that so many bytes can hold.
constexpr std::int64_t PixelsIn(std::int64_t bytes, TExpansion expansion, int bits_per_pixel) {
  return bytes * expansion * 8 / bits_per_pixel;
}

// Raises EInvalidGraphic for a size that no picture has.
void CheckPictureSize(std::int64_t width, std::int64_t height, std::string_view format);

// The same, and raises EInvalidGraphic for a picture beyond a megapixel that the file is too short for, ERefusedPicture
// for one of more than `most` pixels. Readers ask before they take memory, so that a few bytes cannot claim much of it.
void CheckPictureSize(std::int64_t width, std::int64_t height, std::int64_t pixels_in_file, std::string_view format,
                      std::int64_t most = MostPixels);

constexpr std::size_t RowSize(std::int64_t width, int bits_per_pixel) {
  return static_cast<std::size_t>((width * bits_per_pixel + 7) / 8);
}

// Turn numbers around that a file stores with their high byte first.
constexpr std::uint32_t ReverseLong(std::uint32_t value) { return __builtin_bswap32(value); }
constexpr void ReverseLongs(std::span<std::uint32_t> values) {
  for (std::uint32_t& value : values) value = ReverseLong(value);
}
constexpr void ReverseWords(std::span<std::uint16_t> values) {
  for (std::uint16_t& value : values) value = __builtin_bswap16(value);
}
