/*
 * Reads a GIF from front to back into a bitmap of one byte a pixel. LoadFromStream takes the
 * screen's palette, passes over extensions up to the first picture, and lets that picture's own
 * palette replace the first. ReadPixels then unpacks the rows, and a clear colour, if one was
 * named, becomes opacity at the end, when the pixels are there.
 */
#include "imaging/gif_graphic.h"

#include "imaging/lzw_decoder.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

PUBLISHED(TGIFGraphic) {}

namespace {

constexpr std::uint8_t HasPalette = 0x80, IsInterlaced = 0x40;  // flags of the screen and of a picture
constexpr std::uint8_t Control = 0xF9;                          // the extension that says which colour is clear

#pragma pack(push, 1)
// Seven bytes in the file; unpacked, the struct would be padded to eight.
struct TScreen {
  std::uint16_t Width, Height;
  std::uint8_t Flags, Background, Aspect;
};
struct TImage {
  std::uint16_t Left, Top, Width, Height;
  std::uint8_t Flags;
};
#pragma pack(pop)

// Blocks of up to 255 bytes, each behind its length, up to an empty one or the end of the stream.
std::string ReadBlocks(TStream& stream) {
  std::string bytes;
  std::uint8_t length = 0;
  while (stream.Read(&length, 1) == 1 && length > 0) {
    char block[255];
    // A failed read counts as no bytes, and a short one adds only what came.
    bytes.append(block, static_cast<std::size_t>(std::max(stream.Read(block, length), 0)));
  }
  return bytes;
}

}  // namespace

void TGIFGraphic::LoadFromStream(TStream& stream) {
  StartLoading();
  SetPixelFormat(pf8bit);
  if (!SameText(stream.ReadBytes(6).substr(0, 3), "GIF")) RaisePictureFault(pfNoSuchFormat, "GIF");
  const auto screen = stream.ReadValue<TScreen>();
  ReadPalette(stream, screen.Flags);

  std::optional<std::uint8_t> clear_color;
  std::uint8_t block = 0;
  while ((block = stream.ReadValue<std::uint8_t>()) != ',') {
    if (block == ';') return;
    if (block != '!') continue;
    const bool control = stream.ReadValue<std::uint8_t>() == Control;
    const std::string data = ReadBlocks(stream);
    // The lowest bit of the first byte says that the fourth names a clear colour.
    if (control && data.size() >= 4 && data[0] & 1) clear_color = static_cast<std::uint8_t>(data[3]);
  }
  const auto image = stream.ReadValue<TImage>();
  ReadPalette(stream, image.Flags);
  // A side of 0 is taken from the screen.
  SetSizeFromFile(image.Width ? image.Width : screen.Width, image.Height ? image.Height : screen.Height,
                  PixelsIn(BytesLeft(stream), exLZW, 8), "GIF");
  ReadPixels(stream, image.Flags & IsInterlaced);
  if (clear_color) {
    // The same pixels under another palette make the mask: black where the clear colour stands,
    // white elsewhere.
    std::vector<TColor> levels(256, clWhite);
    levels[*clear_color] = clBlack;
    TBitmap opacity(*this);
    opacity.SetPalette(levels);
    UseOpacity(opacity);
  }
  Changed();
}

void TGIFGraphic::ReadPalette(TStream& stream, std::uint8_t flags) {
  if (!(flags & HasPalette)) return;
  // From 2 to 256 colours: 7 in the low bits gives 256, so 768 bytes.
  const int count = 2 << (flags & 7);
  SetPalette(converter_.MakePalette(ReadExactly(stream, 3 * count), TColorManager::pfTriples8, count, false));
}

void TGIFGraphic::ReadPixels(TStream& stream, bool interlaced) {
  TGIFLZWDecoder decoder(stream.ReadValue<std::uint8_t>());
  const std::string packed = ReadBlocks(stream);
  TDecoder::TSource source(reinterpret_cast<const std::uint8_t*>(packed.data()), packed.size());

  struct TPass {
    int First, Step;
  };
  // With ten rows, interlace brings 0 and 8, then 4, then 2 and 6, then the odd ones.
  constexpr TPass all[] = {{0, 1}}, interlace[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  for (const TPass& pass : interlaced ? std::span<const TPass>(interlace) : std::span<const TPass>(all))
    for (int row = pass.First; row < Height(); row += pass.Step)
      decoder.DecodeNext(source, ScanLine(row).first(static_cast<std::size_t>(Width())));
}
