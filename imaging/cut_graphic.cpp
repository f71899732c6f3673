/*
 * Reads a CUT picture of 8-bit indexes and the palette file that lies beside it. Both ways of
 * loading end in Load, which takes the size from the start of the data, sets a palette, and
 * unpacks the rows from the top down straight into the bitmap. A row that does not give exactly
 * `width` pixels ends the loading with an error.
 */
#include "imaging/cut_graphic.h"

#include "imaging/run_length_decoders.h"
#include "platform/core/files.h"
#include "platform/core/published.h"

PUBLISHED(TCUTGraphic) {}

namespace {

constexpr std::string_view Name = "CUT";

}  // namespace

void TCUTGraphic::LoadFromFile(const std::string& path) {
  TFileStream stream(path, fmOpenRead);
  Load(stream, ChangeFileExt(path, ".pal"));
}

void TCUTGraphic::LoadFromStream(TStream& stream) { Load(stream, {}); }

void TCUTGraphic::Load(TStream& stream, const std::string& palette_path) {
  StartLoading();
  const TByteBuffer bytes = ReadToEnd(stream);
  TByteReader file(bytes);
  const std::uint16_t width = file.Word(), height = file.Word();
  file.Skip(2);
  ExpectPixels(psIndexed, 8);
  ReadPaletteFile(palette_path);
  SetSizeFromFile(width, height, PixelsIn(std::ssize(bytes), exRunLength, 8), Name);

  TByteSpan rows = file.Rest();
  TCUTRLEDecoder decoder;
  for (int y = 0; y < height; ++y) {
    if (decoder.DecodeRow(rows, ScanLine(y).first(width)) == width) continue;
    // No bytes left means that the file was cut short; otherwise the data do not fit the format.
    if (rows.empty()) RaiseReadError();
    RaisePictureFault(pfNoSuchFormat, Name);  // fewer bits a pixel, or no such file at all: it has no signature
  }
  Changed();
}

// Entries of three words, of which the low bytes count, in blocks whose ends no entry crosses.
void TCUTGraphic::ReadPaletteFile(const std::string& path) {
  if (path.empty() || !FileExists(path)) return SetPalette(converter_.MakeGreyPalette(false));
  constexpr std::size_t block = 512, entry = 6;
  TFileStream stream(path, fmOpenRead);
  // Four blocks are enough for 256 entries: from offset 40 the first holds 78, the next two 85
  // each, and the last 8 go into the fourth.
  const TByteBuffer bytes = ReadExactly(stream, std::min<std::int64_t>(stream.Size(), 4 * block));
  const TByteReader file(bytes);
  // The word at 12 is the highest index, hence the 1 added.
  std::vector<TColor> palette(std::min<std::size_t>(file.At(12).Word() + 1U, 256));
  std::size_t at = 40;
  for (TColor& color : palette) {
    // After 78 entries `at` is 508, and 508 + 6 passes 512, so the next entry starts at 512.
    if (at % block + entry > block) at += block - at % block;
    const TByteSpan words = file.At(at).Take(entry);
    color = RGB(words[0], words[2], words[4]);
    at += entry;
  }
  SetPalette(palette);
}
