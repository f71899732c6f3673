#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "imaging/color_manager.h"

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
[[noreturn]] void RaiseNotSupported(int phrase, std::string_view format);           // 64832, 64862: what is not

// The base of the picture formats that are read here: each derives from it, overrides LoadFromStream to fill the
// bitmap, and has its lines in format_registry.cpp. A file that a reader cannot make sense of raises EInvalidGraphic or
// its decoder's Exception, one that ends too early EReadError; what has been read until then is of no use.
class TPictureGraphic : public TBitmap {
  CLASS_OF(TPictureGraphic, TBitmap)
 public:
  // A picture that is compiled into the program. Raises EResNotFound.
  void LoadFromResourceName(std::string_view name, std::string_view type = "GIF");

 protected:
  // The size that a file claims. Raises EInvalidGraphic for one that no picture has, before any memory is taken.
  void SetSizeFromFile(std::int64_t width, std::int64_t height, std::string_view format);

  TColorManager converter_;
};

constexpr std::int64_t kMostPixels = std::int64_t{1} << 27;  // 134 million: a photo of 11585 x 11585

// Numbers that a file stores with their high byte first.
void ReverseWords(std::span<std::uint16_t> values);
void ReverseLongs(std::span<std::uint32_t> values);
constexpr std::uint32_t ReverseLong(std::uint32_t value) { return __builtin_bswap32(value); }
