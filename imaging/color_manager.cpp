/*
 * Converts rows of pixels between color schemes and sample depths, and builds matching palettes.
 * Callers describe an input and an output side; each change that matters marks the setup as stale,
 * and the next row picks the conversion method again. That method reads samples, scales them,
 * applies gamma to colors and writes them, with shorter ways for rows that need only copying.
 * Scaling indexes and spreading palettes rely on the same arithmetic, so they must change
 * together.
 */
#include "imaging/color_manager.h"

#include <algorithm>
#include <cmath>

namespace {

bool IsRGB(TPixelScheme scheme) { return scheme == psRGB || scheme == psRGBA; }
bool IsBGR(TPixelScheme scheme) { return scheme == psBGR || scheme == psBGRA; }
bool HasAlpha(TPixelScheme scheme) { return scheme == psGreyAlpha || scheme == psRGBA || scheme == psBGRA; }
int Largest(int bits) { return (1 << bits) - 1; }
int Swapped(int value) { return (value & 0xFF) << 8 | value >> 8; }
// The product is formed in 64 bits, as 65535 * 65535 does not fit an int. The quotient is
// truncated.
int MulDiv(int value, int times, int by) { return static_cast<int>(std::int64_t{value} * times / by); }

template <std::size_t Samples>
void CopyReversed(const std::uint8_t* from, std::uint8_t* to, std::size_t pixels) {
  for (; pixels > 0; --pixels, from += Samples, to += Samples) {
    // All three samples are read before one is written, so a row may be converted in place.
    const std::uint8_t first = from[0], second = from[1], third = from[2];
    to[0] = third, to[1] = second, to[2] = first;
    if (Samples == 4) to[3] = from[3];
  }
}

}  // namespace

// --- Settings ----------------------------------------------------------------------------------------------

void TColorManager::SetBits(TSide& side, int bits) {
  if (bits != 1 && bits != 2 && bits != 4 && bits != 8 && bits != 16)
    throw EColorConversionError("Color depth is invalid. Bits per sample must be 1, 2, 4, 8, or 16.");
  needs_setup_ |= side.Bits != bits;
  side.Bits = bits;
}

void TColorManager::SetSamples(TSide& side, int samples) {
  if (samples != 1 && samples != 3 && samples != 4)
    throw EColorConversionError("Sample count per pixel does not correspond to the given color scheme.");
  if (side.Samples == samples) return;
  side.Samples = samples;
  // A single sample implies indexes, so a caller who wants another scheme with one sample has to
  // set the scheme after the count.
  if (samples == 1) side.Scheme = psIndexed;
  needs_setup_ = true;
}

void TColorManager::SetScheme(TSide& side, TPixelScheme scheme) {
  if (side.Scheme == scheme) return;
  side.Scheme = scheme;
  if (scheme == psIndexed) side.Samples = 1;
  needs_setup_ = true;
}

void TColorManager::SetUpForBitmap(TPixelScheme input, int bits_per_sample) {
  const bool indexed = input == psIndexed || input == psGreyAlpha, alpha = !indexed && HasAlpha(input);
  SetInputBitsPerSample(bits_per_sample);
  // The sample count goes before the scheme: with psGreyAlpha a count of 1 may switch the scheme
  // to psIndexed, which the next call then corrects.
  SetInputSamplesPerPixel(indexed ? 1 : alpha || input == psCMYK ? 4 : 3);
  SetInputScheme(input);
  // Bitmaps here have no format with 2 bits, so those pixels widen to 4, and 16 bits shrink to 8.
  SetOutputBitsPerSample(bits_per_sample == 2 ? 4 : std::min(bits_per_sample, 8));
  SetOutputSamplesPerPixel(indexed ? 1 : alpha ? 4 : 3);
  SetOutputScheme(indexed ? psIndexed : alpha ? psBGRA : psBGR);
}

std::optional<TPixelFormat> TColorManager::PixelFormatFor(const TSide& side) {
  if (side.Samples == 1) return side.Bits == 1 ? pf1bit : side.Bits <= 4 ? pf4bit : pf8bit;
  if (side.Samples == 3) return side.Bits <= 5 ? pf15bit : pf24bit;
  // Four samples of fewer than 8 bits have no format, and the result is empty.
  if (side.Bits >= 8) return pf32bit;
  return {};
}

void TColorManager::DefineGamma(float file, float display) {
  file_gamma_ = file > 0 ? file : 1.0F;
  display_gamma_ = display > 0 ? display : 2.2F;
  // With the defaults 1.0 and 2.2 the exponent is 1 / 2.2, which lifts middle tones: at 8 bits on
  // both sides, 128 becomes 186. The table depends on the depths at the time of this call, and
  // changing them later does not rebuild it.
  const float exponent = 1 / (file_gamma_ * display_gamma_);
  const int most = out_.Bits >= 8 ? 255 : Largest(out_.Bits), last = in_.Bits >= 8 ? 255 : most;
  for (int i = 0; i <= last; ++i)
    gamma_[static_cast<std::size_t>(i)] =
        static_cast<std::uint8_t>(std::lrint(std::pow(static_cast<double>(i) / last, exponent) * most));
}

// --- Rows --------------------------------------------------------------------------------------------------

void TColorManager::ChooseConverter() {
  // Cleared first, so a pair of schemes without a method leaves null, which ConvertPixels turns
  // into an exception. A mix of indexed and other schemes throws before the setup counts as done,
  // so the next row tries again and throws again.
  converter_ = nullptr;
  const bool indexed = in_.Scheme == psIndexed || in_.Scheme == psGreyAlpha;
  if (indexed != (out_.Scheme == psIndexed))
    throw EColorConversionError("Conversion between indexed and non-indexed pixel formats is not supported.");
  const TPixelOptions alpha{poAlpha};
  // Alpha follows from the schemes alone; whatever a caller put into this option is overwritten.
  InputOptions = HasAlpha(in_.Scheme) ? InputOptions + alpha : InputOptions - alpha;
  OutputOptions = HasAlpha(out_.Scheme) ? OutputOptions + alpha : OutputOptions - alpha;

  const bool to_colors = IsRGB(out_.Scheme) || IsBGR(out_.Scheme);
  if (in_.Scheme == psIndexed)
    converter_ = &TColorManager::ConvertIndexes;
  else if (in_.Scheme == psGrey || in_.Scheme == psGreyAlpha)
    converter_ = &TColorManager::ConvertGreys;
  else if (to_colors && (IsRGB(in_.Scheme) || IsBGR(in_.Scheme)))
    converter_ = &TColorManager::ConvertColors;
  else if (to_colors && in_.Scheme == psCMYK)
    converter_ = &TColorManager::ConvertInks;
  else if (to_colors && in_.Scheme == psCIELab)
    converter_ = &TColorManager::ConvertLab;
  else if (to_colors && in_.Scheme == psYCbCr)
    converter_ = &TColorManager::ConvertYCbCr;
  needs_setup_ = false;
}

void TColorManager::ConvertPixels(std::span<const TPlane> source, std::span<std::uint8_t> target, int count,
                                  std::uint8_t mask) {
  if (needs_setup_) ChooseConverter();
  if (!converter_) throw EColorConversionError("Color conversion failed. Could not find a proper method.");
  if (!source.empty()) (this->*converter_)({source, target, count, mask});
}

// Gives interleaved and planar rows one shape: sample i of pixel p is at p * Step in Planes[i].
// Twelve bytes of interleaved 16-bit RGB make 12 / 2 / 3 = 2 pixels, and the second plane starts
// at byte 2. Among separate planes the shortest sets the number of pixels. Depths below 8 bits, or
// too few planes, give an empty result.
TColorManager::TSamples TColorManager::SamplesOf(const TRow& row, std::size_t count) const {
  const auto bytes = static_cast<std::size_t>(in_.Bits / 8);
  const bool planar = row.Source.size() > 1;
  if (bytes == 0 || (planar && row.Source.size() < count)) return {};
  TSamples samples{{}, planar ? 1 : count};
  samples.Pixels = row.Source[0].size() / bytes / samples.Step;
  // Without a whole pixel the loop is skipped, as a subspan could otherwise begin beyond the end
  // of the row.
  for (std::size_t i = 0; i < count && samples.Pixels > 0; ++i) {
    samples.Planes[i] = planar ? row.Source[i] : row.Source[0].subspan(i * bytes);
    if (planar) samples.Pixels = std::min(samples.Pixels, row.Source[i].size() / bytes);
  }
  return samples;
}

int TColorManager::Read(TPlane plane, std::size_t sample) const {
  if (in_.Bits == 8) return plane[sample];
  // Sixteen-bit samples are taken low byte first; poSwapBytes turns those stored the other way
  // round.
  const int value = plane[2 * sample] | plane[2 * sample + 1] << 8;
  return InputOptions.Has(poSwapBytes) ? Swapped(value) : value;
}

void TColorManager::Write(std::span<std::uint8_t> target, std::size_t sample, int value, bool swap) const {
  if (out_.Bits == 8) {
    target[sample] = static_cast<std::uint8_t>(value);
    return;
  }
  if (swap) value = Swapped(value);
  target[2 * sample] = static_cast<std::uint8_t>(value);
  target[2 * sample + 1] = static_cast<std::uint8_t>(value >> 8);
}

int TColorManager::Scaled(int value) const {
  // 65535 is 255 * 257, so dividing by 257 equals multiplying by 255 and dividing by 65535.
  if (in_.Bits == 16 && out_.Bits == 8) return value / 257;  // as below, without a division at run time
  // The largest value maps to the largest: from 8 to 16 bits, 1 becomes 257 and 255 becomes 65535.
  return in_.Bits == out_.Bits ? value : MulDiv(value, Largest(out_.Bits), Largest(in_.Bits));
}

// The gamma table has 8 bits, so it applies on the side that has them.
int TColorManager::Color(int value) const {
  // Eight-bit input passes the table before it is scaled, 16-bit input after it is reduced to 8.
  // From 16 to 16 bits no gamma is applied.
  if (in_.Bits == 8) return Scaled(WithGamma(value));
  return out_.Bits == 8 ? WithGamma(Scaled(value)) : value;
}

void TColorManager::ConvertColors(const TRow& row) const {
  const bool reversed = IsRGB(in_.Scheme) != IsRGB(out_.Scheme);
  const bool alpha_in = InputOptions.Has(poAlpha), alpha_out = OutputOptions.Has(poAlpha);
  const TSamples samples = SamplesOf(row, alpha_in ? 4 : 3);
  if (CopyColors(row, samples, reversed)) return;
  const std::size_t written = alpha_out ? 4 : 3;
  // With 16-bit input the swap already happens on reading. Only 8-bit input leaves it to be done
  // on writing, where it matters if the output has 16 bits.
  const bool swap = in_.Bits == 8 && InputOptions.Has(poSwapBytes);
  ForEachPixel(row, samples.Pixels, written, [&](std::size_t from, std::size_t to) {
    const auto sample = [&](std::size_t i) { return Read(samples.Planes[i], from * samples.Step); };
    for (std::size_t i = 0; i < 3; ++i)
      Write(row.Target, to * written + (reversed ? 2 - i : i), Color(sample(i)), swap);
    // Alpha is scaled but gets no gamma. If the input has none, the target's alpha bytes stay as
    // they were.
    if (alpha_in && alpha_out) Write(row.Target, to * written + 3, Scaled(sample(3)), swap);
  });
}

// The short way of most photos, whose bytes only change places. False when it is not this row's.
bool TColorManager::CopyColors(const TRow& row, const TSamples& samples, bool reversed) const {
  const std::size_t size = OutputOptions.Has(poAlpha) ? 4 : 3;
  // Planar rows have a step of 1 and fail this test, as do rows that gain or lose alpha.
  if (!reversed || samples.Step != size || in_.Bits != 8 || out_.Bits != 8) return false;
  if (row.Mask != 0xFF || OutputOptions.Has(poGamma)) return false;
  // The smallest of source, target and requested count wins, so neither buffer is overrun.
  const std::size_t pixels =
      std::min({samples.Pixels, row.Target.size() / size, static_cast<std::size_t>(std::max(row.Count, 0))});
  (size == 4 ? CopyReversed<4> : CopyReversed<3>)(row.Source[0].data(), row.Target.data(), pixels);
  return true;
}

void TColorManager::ConvertGreys(const TRow& row) const {
  if (in_.Bits < 8) return;
  const TPlane source = row.Source[0];
  const std::size_t step = InputOptions.Has(poAlpha) ? 2 : 1,
                    samples = source.size() / static_cast<std::size_t>(in_.Bits / 8);
  // Rounded up, so a last grey whose alpha is cut off still counts: 5 samples with a step of 2
  // make 3 pixels, read at 0, 2 and 4.
  ForEachPixel(row, (samples + step - 1) / step, 1, [&](std::size_t from, std::size_t to) {
    Write(row.Target, to, Color(Read(source, from * step)), false);
  });
}

void TColorManager::ConvertIndexes(const TRow& row) const {
  const TPlane source = row.Source[0];
  // With equal depths and no mask whole bytes are copied: 10 pixels of 1 bit take (10 + 7) / 8 = 2
  // bytes.
  if (in_.Bits == out_.Bits && in_.Bits <= 8 && row.Mask == 0xFF) {
    const auto bytes = (static_cast<std::size_t>(std::max(row.Count, 0)) * static_cast<std::size_t>(in_.Bits) + 7) / 8;
    std::copy_n(source.begin(), std::min({bytes, source.size(), row.Target.size()}), row.Target.begin());
    return;
  }
  std::size_t from = 0, to = 0;  // in bits
  const auto in = static_cast<std::size_t>(in_.Bits), out = static_cast<std::size_t>(out_.Bits);
  for (int i = 0; i < row.Count; ++i, to += out) {
    if (from + in > source.size() * 8 || to + out > row.Target.size() * 8) return;
    // The target advances past a masked pixel but the source does not, since the source holds just
    // the pixels that the mask lets through.
    if (!row.Writes(i)) continue;
    // The leftmost pixel is in the highest bits: at 2 bits and position 4 the shift is 8 - 2 - 4 =
    // 2. The index is scaled as well, so from 2 to 4 bits, 1 becomes 5.
    const int value =
        Scaled(in == 16 ? Read(source, from / 16) : source[from / 8] >> (8 - in - from % 8) & Largest(in_.Bits));
    from += in;
    if (out == 16) {
      Write(row.Target, to / 16, value, in < 16 && InputOptions.Has(poSwapBytes));
      continue;
    }
    std::uint8_t& byte = row.Target[to / 8];
    const std::size_t shift = 8 - out - to % 8;
    // The pixel's own bits are cleared first, and its neighbours in the same byte are kept.
    byte = static_cast<std::uint8_t>((byte & ~(Largest(out_.Bits) << shift)) | value << shift);
  }
}

// --- Palettes ----------------------------------------------------------------------------------------------

std::vector<TColor> TColorManager::MakePalette(std::span<const TPlane> data, TPaletteFormat format, int color_count,
                                               bool bgr_order) const {
  std::vector<TColor> palette(static_cast<std::size_t>(std::clamp(color_count, 0, 256)), clBlack);
  // The format is taken apart by arithmetic, wide samples from pfTriples16 on and the layout in
  // the remainder by 4, so the order of the enumerators must not change.
  const bool wide = format >= pfTriples16, planes = format % 4 >= pfPlanes8;
  const std::size_t bytes = wide ? 2 : 1, step = planes ? 1 : format % 4 == pfQuads8 ? 4 : 3;
  const bool reversed = !planes && bgr_order != wide;
  const auto sample = [&](std::size_t entry, std::size_t i) {
    const TPlane plane = data[planes ? i : 0];
    const std::size_t at = (entry * step + (planes ? 0 : i)) * bytes;
    // A color table that ends early yields zeros for the samples it lacks.
    if (at + bytes > plane.size()) return 0;
    if (!wide) return WithGamma(plane[at]);
    const int value = plane[at] | plane[at + 1] << 8;
    return WithGamma(MulDiv(InputOptions.Has(poSwapBytes) ? Swapped(value) : value, 255, 65535));
  };
  if (data.size() >= (planes ? 3U : 1U))
    for (std::size_t i = 0; i < palette.size(); ++i)
      palette[i] = RGB(sample(i, reversed ? 2 : 0), sample(i, 1), sample(i, reversed ? 0 : 2));

  if (out_.Bits > 8 || in_.Bits == out_.Bits) return palette;
  std::vector<TColor> spread(std::size_t{1} << out_.Bits, clBlack);
  for (std::size_t i = 0; i < spread.size(); ++i) {
    // This undoes the scaling of indexes: from 2 to 4 bits ConvertIndexes writes 1 as 5, and entry
    // 5 * 3 / 15 = 1 supplies its color.
    const auto entry = static_cast<std::size_t>(MulDiv(static_cast<int>(i), Largest(in_.Bits), Largest(out_.Bits)));
    if (entry < palette.size()) spread[i] = palette[entry];
  }
  return spread;
}

std::vector<TColor> TColorManager::MakeGreyPalette(bool minimum_is_white) const {
  std::vector<TColor> palette(std::size_t{1} << std::min(out_.Bits * out_.Samples, 8));
  // For one sample of 4 bits there are 16 entries with a step of 17, running from 0 to 255.
  const int last = static_cast<int>(palette.size()) - 1, step = 255 / last;
  for (int i = 0; i <= last; ++i) {
    const int level = WithGamma(i * step);
    // When the minimum is white the levels are stored from the end, so index 0 gets the brightest.
    palette[static_cast<std::size_t>(minimum_is_white ? last - i : i)] = RGB(level, level, level);
  }
  return palette;
}
