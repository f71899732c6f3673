#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/graphics/bitmap.h"

// How the samples of a pixel are to be understood.
enum TPixelScheme : std::uint8_t {
  psIndexed,
  psGrey,
  psGreyAlpha,
  psRGB,
  psRGBA,
  psBGR,
  psBGRA,
  psCMYK = 8,
  psCIELab,
  psYCbCr
};

enum TPixelOption {
  poAlpha,         // follows the scheme; set by the manager
  poGamma,         // output: samples pass through the gamma table
  poSwapBytes,     // input: 16-bit samples have their high byte first; 16-bit output is written so too
  poLabScaledL,    // input: L* from 0 to 255 in place of 0 to 100
  poLabOffsetAB,   // input: a* and b* with 128 added
  poCentredChroma  // input: Cb and Cr around 128 and Y up to 255, as in a TIFF; without it, as on a Photo CD
};
using TPixelOptions = TSet<TPixelOption>;

struct EColorConversionError : Exception {
  using Exception::Exception;
};

// Turns rows of a picture file into rows of a bitmap. A reader says what the file has (the input side) and what the
// bitmap takes (the output side), then converts row by row.
class TColorManager {
 public:
  using TPlane = std::span<const std::uint8_t>;

  TColorManager() { DefineGamma(1.0F, 2.2F); }

  // Bits: 1, 2, 4, 8 or 16. Samples: 1, 3 or 4; a change to 1 makes the scheme psIndexed, and psIndexed makes it 1.
  // Anything else raises EColorConversionError and changes nothing.
  int InputBitsPerSample() const { return in_.Bits; }
  void SetInputBitsPerSample(int bits) { SetBits(in_, bits); }
  int OutputBitsPerSample() const { return out_.Bits; }
  void SetOutputBitsPerSample(int bits) { SetBits(out_, bits); }
  int InputSamplesPerPixel() const { return in_.Samples; }
  void SetInputSamplesPerPixel(int samples) { SetSamples(in_, samples); }
  int OutputSamplesPerPixel() const { return out_.Samples; }
  void SetOutputSamplesPerPixel(int samples) { SetSamples(out_, samples); }
  TPixelScheme InputScheme() const { return in_.Scheme; }
  void SetInputScheme(TPixelScheme scheme) { SetScheme(in_, scheme); }
  TPixelScheme OutputScheme() const { return out_.Scheme; }
  void SetOutputScheme(TPixelScheme scheme) { SetScheme(out_, scheme); }
  TPixelOptions InputOptions, OutputOptions;

  // One plane: the samples of a pixel follow each other. Several: each holds one sample of every pixel. Bit 7 - i % 8
  // of `mask` says whether target pixel i is written; the source holds those pixels only. Stops where either side ends.
  // Raises EColorConversionError when nothing leads from the one scheme to the other.
  void ConvertPixels(std::span<const TPlane> source, std::span<std::uint8_t> target, int count,
                     std::uint8_t mask = 0xFF);
  void ConvertPixels(TPlane source, std::span<std::uint8_t> target, int count, std::uint8_t mask = 0xFF) {
    ConvertPixels({&source, 1}, target, count, mask);
  }

  // Both sides at once, as a bitmap takes such pixels: 8 bits at most, 4 in place of 2; indexes for indexes and for
  // greys with alpha, else blue, green, red and, where the input has it, alpha.
  void SetUpForBitmap(TPixelScheme input, int bits_per_sample);

  // Values that are not above 0 become 1.0 and 2.2. Used only with poGamma.
  void DefineGamma(float file, float display);
  float FileGamma() const { return file_gamma_; }
  float DisplayGamma() const { return display_gamma_; }

  enum TPaletteFormat {
    pfTriples8,
    pfQuads8,
    pfPlanes8,
    pfPlanes8Too,
    pfTriples16,
    pfQuads16,
    pfPlanes16,
    pfPlanes16Too
  };
  // For TBitmap::SetPalette, from a file's colour table and spread over the entries that the output has. `bgr_order`
  // counts for triples and quads; the order of 16-bit ones is the opposite.
  std::vector<TColor> MakePalette(std::span<const TPlane> data, TPaletteFormat format, int color_count,
                                  bool bgr_order) const;
  std::vector<TColor> MakePalette(TPlane data, TPaletteFormat format, int color_count, bool bgr_order) const {
    return MakePalette({&data, 1}, format, color_count, bgr_order);
  }
  std::vector<TColor> MakeGreyPalette(bool minimum_is_white) const;

  // The bitmap that holds such pixels; nothing when there is none.
  std::optional<TPixelFormat> InputPixelFormat() const { return PixelFormatFor(in_); }
  std::optional<TPixelFormat> OutputPixelFormat() const { return PixelFormatFor(out_); }

 private:
  struct TSide {
    TPixelScheme Scheme;
    int Bits = 8, Samples = 3;
  };
  struct TRow {
    std::span<const TPlane> Source;
    std::span<std::uint8_t> Target;
    int Count;
    std::uint8_t Mask;
    bool Writes(int pixel) const { return Mask & 0x80 >> pixel % 8; }
  };

  // Sample i of source pixel n is number n * step of plane i, whether the source has planes or not.
  struct TSamples {
    std::array<TPlane, 4> Planes;
    std::size_t Step = 1, Pixels = 0;
  };

  void SetBits(TSide& side, int bits);
  void SetSamples(TSide& side, int samples);
  void SetScheme(TSide& side, TPixelScheme scheme);
  static std::optional<TPixelFormat> PixelFormatFor(const TSide& side);
  void ChooseConverter();

  TSamples SamplesOf(const TRow& row, std::size_t count) const;

  // Calls `convert` with the numbers of a source pixel and of its target pixel, which has `written` samples.
  template <class F>
  void ForEachPixel(const TRow& row, std::size_t source_pixels, std::size_t written, F convert) const {
    if (out_.Bits < 8) return;
    const std::size_t room = row.Target.size() / written / static_cast<std::size_t>(out_.Bits / 8);
    const std::size_t count = std::min(room, static_cast<std::size_t>(std::max(row.Count, 0)));
    for (std::size_t from = 0, to = 0; to < count && from < source_pixels; ++to)
      if (row.Writes(static_cast<int>(to))) convert(from++, to);
  }

  int Read(TPlane plane, std::size_t sample) const;
  void Write(std::span<std::uint8_t> target, std::size_t sample, int value, bool swap) const;
  int Scaled(int value) const;
  int WithGamma(int value) const {
    return OutputOptions.Has(poGamma) ? gamma_[static_cast<std::size_t>(value)] : value;
  }
  int Color(int value) const;

  void ConvertColors(const TRow& row) const;
  bool CopyColors(const TRow& row, const TSamples& samples, bool reversed) const;
  void ConvertGreys(const TRow& row) const;
  void ConvertIndexes(const TRow& row) const;

  // Other colour spaces, in color_spaces.cpp. They know no gamma, and leave a target's alpha sample alone.
  template <std::size_t Samples, class F>
  void ConvertSpace(const TRow& row, int most, F color_of) const;
  void ConvertInks(const TRow& row) const;
  void ConvertLab(const TRow& row) const;
  void ConvertYCbCr(const TRow& row) const;

  TSide in_{psRGB}, out_{psBGR};
  bool needs_setup_ = true;
  void (TColorManager::*converter_)(const TRow& row) const = nullptr;
  float file_gamma_ = 1, display_gamma_ = 2.2F;
  std::array<std::uint8_t, 256> gamma_{};
};
