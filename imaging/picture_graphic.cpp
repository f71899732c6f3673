/*
 * Gives the readers of picture formats their common steps and faults. A reader begins with
 * StartLoading, which clears bitmap and converter, so gamma and pixel layout are set after it.
 * ExpectPixels then ties the bitmap's format to the converter's output, and SetSizeFromFile checks
 * a claimed size before memory is taken. Once the rows are stored, opacity and orientation are
 * settled, both of which may replace the bitmap's pixels or format.
 */
#include "imaging/picture_graphic.h"

#include <cmath>
#include <utility>

#include "imaging/upright.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"

PUBLISHED(TPictureGraphic) {}

void RaisePictureFault(TPictureFault fault, std::string_view format) {
  throw EInvalidGraphic(Format(LoadStr(fault), format));
}

void RaiseNotSupported(TPicturePhrase phrase, std::string_view format) {
  throw EInvalidGraphic(Format(LoadStr(pfNotSupported), LoadStr(phrase), format));
}

void TPictureGraphic::LoadFromResourceName(std::string_view name) {
  // A name that is not found as PNG is taken for a GIF. LoadFromStream is virtual, so the reader
  // is that of the object's own class and must suit the file.
  const char* type = FindResource("PNG", name) ? "PNG" : "GIF";
  TMemoryStream stream{std::string(LoadResource(type, name))};
  LoadFromStream(stream);
}

void TPictureGraphic::StartLoading() {
  // Assigns the bitmap part alone, which also drops the last picture's format and palette.
  TBitmap::operator=(TBitmap());
  converter_ = {};
}

void TPictureGraphic::ExpectPixels(TPixelScheme scheme, int bits_per_sample) {
  converter_.SetUpForBitmap(scheme, bits_per_sample);
  SetPixelFormat(converter_.OutputPixelFormat().value());
}

void TPictureGraphic::CorrectGamma(double file_gamma) {
  constexpr float screen = 2.2F;
  // A file gamma of 0.45455 times 2.2 is 1.00001, so such a file needs no correction.
  if (std::abs(file_gamma * screen - 1) < 0.001) return;  // would change no sample
  converter_.DefineGamma(static_cast<float>(file_gamma), screen);
  converter_.OutputOptions += {poGamma};
}

void TPictureGraphic::SetSizeFromFile(std::int64_t width, std::int64_t height, std::int64_t pixels_in_file,
                                      std::string_view format) {
  CheckPictureSize(width, height, pixels_in_file, format);
  SetSize(static_cast<int>(width), static_cast<int>(height));
}

void TPictureGraphic::UseAlphaIfAny() {
  if (PixelFormat() != pf32bit) return;
  for (int y = 0; y < Height(); ++y) {
    const TByteSpan row = std::as_const(*this).ScanLine(y);
    // A single value above zero is enough to make the fourth sample count. If all are zero the
    // picture would be invisible, so they are taken as unused.
    for (std::size_t alpha = 3; alpha < row.size(); alpha += 4)
      if (row[alpha] != 0) return SetHasAlpha(true);
  }
}

TBitmap TPictureGraphic::NewOpacity() const {
  std::vector<TColor> greys;
  for (int level = 0; level < 256; ++level) greys.push_back(RGB(level, level, level));
  TBitmap opacity;
  opacity.SetPixelFormat(pf8bit);
  opacity.SetPalette(greys);
  opacity.SetSize(Width(), Height());
  return opacity;
}

void TPictureGraphic::UseOpacity(TBitmap opacity) {
  opacity.SetPixelFormat(pf8bit);
  // Pixels are indexes, not levels, so the palette translates them. It holds greys, whose lowest
  // byte equals the others.
  const auto level_at = [levels = opacity.Palette()](std::uint8_t index) {
    return static_cast<std::uint8_t>(levels[index] & 0xFF);
  };
  const auto row = [&](int y) {
    return std::as_const(opacity).ScanLine(y).first(static_cast<std::size_t>(opacity.Width()));
  };
  int y = 0;
  while (y < Height() && std::ranges::all_of(row(y), [&](std::uint8_t index) { return level_at(index) == 255; })) ++y;
  // A picture that is solid throughout keeps its format and palette. Otherwise alpha is written
  // for all rows from the top, the solid ones included, as the conversion to 32 bits comes first.
  if (y == Height()) return;
  SetPixelFormat(pf32bit);
  SetHasAlpha(true);
  for (y = 0; y < Height(); ++y) {
    std::uint8_t* alpha = &ScanLine(y)[3];
    for (const std::uint8_t index : row(y)) *alpha = level_at(index), alpha += 4;
  }
}

void TPictureGraphic::TurnUpright(int orientation) { TBitmap::operator=(Upright(*this, orientation)); }

void CheckPictureSize(std::int64_t width, std::int64_t height, std::string_view format) {
  constexpr std::int64_t longest = 1 << 20;
  if (width <= 0 || height <= 0 || width > longest || height > longest) RaisePictureFault(pfNoSuchFormat, format);
}

void CheckPictureSize(std::int64_t width, std::int64_t height, std::int64_t pixels_in_file, std::string_view format,
                      std::int64_t most) {
  constexpr std::int64_t few_pixels = 1 << 20;
  // Limits each side to 1,048,576, so the products below cannot overflow 64 bits.
  CheckPictureSize(width, height, format);
  // Up to 1,048,576 pixels pass however short the file is. A picture of 2000 x 1000 needs a file
  // that could hold 2,000,000.
  if (width * height > std::max(pixels_in_file, few_pixels)) RaisePictureFault(pfNoSuchFormat, format);
  if (width * height > most) RaiseTooLarge(width, height);
}
