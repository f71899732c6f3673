#include "imaging/picture_graphic.h"

#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"

PUBLISHED(TPictureGraphic) {}

void RaisePictureFault(TPictureFault fault, std::string_view format) {
  throw EInvalidGraphic(Format(LoadStr(fault), format));
}

void RaiseNotSupported(int phrase, std::string_view format) {
  throw EInvalidGraphic(Format(LoadStr(pfNotSupported), LoadStr(phrase), format));
}

void TPictureGraphic::LoadFromResourceName(std::string_view name, std::string_view type) {
  TMemoryStream stream{std::string(LoadResource(type, name))};
  LoadFromStream(stream);
}

void TPictureGraphic::SetSizeFromFile(std::int64_t width, std::int64_t height, std::string_view format) {
  constexpr std::int64_t longest = 1 << 20;
  if (width < 0 || height < 0 || width > longest || height > longest || width * height > kMostPixels)
    RaisePictureFault(pfNoSuchFormat, format);
  SetSize(static_cast<int>(width), static_cast<int>(height));
}

void ReverseWords(std::span<std::uint16_t> values) {
  for (std::uint16_t& value : values) value = __builtin_bswap16(value);
}

void ReverseLongs(std::span<std::uint32_t> values) {
  for (std::uint32_t& value : values) value = ReverseLong(value);
}
