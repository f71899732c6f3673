// The colour manager's ways from other colour spaces to red, green and blue.

#include <algorithm>
#include <cmath>

#include "imaging/color_manager.h"

namespace {

using TTriple = std::array<int, 3>;

// Clamping comes before rounding, so that colours outside the screen's range end at 0 or `most`
// and lrint never gets a number too large for an int.
int Rounded(double value, int most) { return static_cast<int>(std::lrint(std::clamp<double>(value, 0, most))); }

// From light, 0 to 1, to what the screen takes for it: the curve of sRGB.
int ForScreen(double light) {
  constexpr int steps = 1 << 14;
  // Made on the first call and kept, since a power for each sample of each pixel would be slow. It
  // has steps + 1 entries, so that a light of exactly 1 has its own.
  static const std::vector<std::uint8_t> curve = [] {
    std::vector<std::uint8_t> values;
    for (int i = 0; i <= steps; ++i) {
      const double linear = static_cast<double>(i) / steps;
      const double encoded = linear <= 0.0031308 ? 12.92 * linear : 1.055 * std::pow(linear, 1 / 2.4) - 0.055;
      values.push_back(static_cast<std::uint8_t>(Rounded(encoded * 255, 255)));
    }
    return values;
  }();
  return curve[static_cast<std::size_t>(Rounded(light * steps, steps))];
}

// Goes from L*a*b* to x, y and z as parts of white, then by a matrix to linear light, and last
// through the sRGB curve. Each row of the matrix adds up to about 1, so a and b of 0 give a grey.
// The cubic and the straight part meet at a lightness of 7.9996, where both give a y of about
// 0.00886.
TTriple FromLab(double lightness, double a, double b) {
  const auto cube = [](double value) { return value * value * value; };
  const double t = (lightness + 16) / 116;
  const bool dark = lightness < 7.9996;
  const double y = dark ? lightness / 903.3 : cube(t);
  const double x = dark ? y + a / 3893.5 : cube(t + a / 500), z = dark ? y - b / 1557.4 : cube(t - b / 200);
  return {ForScreen(2.998 * x - 1.458 * y - 0.541 * z), ForScreen(-0.952 * x + 1.893 * y + 0.059 * z),
          ForScreen(0.099 * x - 0.198 * y + 1.099 * z)};
}

// The centres are for 8-bit samples; ConvertYCbCr scales them up for 16 bits.
struct TChroma {
  double Luma;
  int CentreOfBlue, CentreOfRed;
  double Red, GreenFromRed, GreenFromBlue, Blue;
};
// White is at a luma of 188 here, as 188 * 1.3584 is 255.4; anything brighter is clamped.
constexpr TChroma PhotoCD{1.3584, 156, 137, 1.8215, 0.9271435, 0.4302726, 2.2179};
constexpr TChroma Centred{1, 128, 128, 1.402, 0.714, 0.344, 1.772};

}  // namespace

// `color_of` makes red, green and blue, from 0 to `most`, of a pixel's samples.
template <std::size_t Samples, class F>
void TColorManager::ConvertSpace(const TRow& row, int most, F color_of) const {
  const TSamples samples = SamplesOf(row, Samples);
  const bool reversed = out_.Scheme == psBGR || out_.Scheme == psBGRA;
  // With alpha a target pixel is 4 samples wide, but the loop below writes only 3 of them.
  const std::size_t written = OutputOptions.Has(poAlpha) ? 4 : 3;
  const int most_out = (1 << out_.Bits) - 1;
  ForEachPixel(row, samples.Pixels, written, [&](std::size_t from, std::size_t to) {
    std::array<int, Samples> pixel;
    for (std::size_t i = 0; i < Samples; ++i) pixel[i] = Read(samples.Planes[i], from * samples.Step);
    const TTriple color = color_of(pixel);
    for (std::size_t i = 0; i < 3; ++i) {
      // 65535 / 257 is 255 and 255 * 257 is 65535, so both ends of the range are met exactly in
      // either direction.
      const int value = most == most_out ? color[i] : most > most_out ? color[i] / 257 : color[i] * 257;
      Write(row.Target, to * written + (reversed ? 2 - i : i), value, false);
    }
  });
}

void TColorManager::ConvertInks(const TRow& row) const {
  const int most = (1 << in_.Bits) - 1;
  ConvertSpace<4>(row, most, [most](const std::array<int, 4>& inks) {
    const auto light = [&](int ink) {
      // Unsigned, because 65535 * 65535 fits into 32 bits without a sign but not into an int.
      // Taking off the share that ink and black have in common keeps the sum within `most`: for
      // 128 and 128 of 255 it is 64, and the light is 255 - (128 - 64 + 128) = 63.
      const unsigned both = static_cast<unsigned>(ink) * static_cast<unsigned>(inks[3]) / static_cast<unsigned>(most);
      return most - (ink - static_cast<int>(both) + inks[3]);
    };
    return TTriple{light(inks[0]), light(inks[1]), light(inks[2])};
  });
}

// Samples of 16 bits have the range of those of 8, in finer steps.
void TColorManager::ConvertLab(const TRow& row) const {
  const int range = 1 << in_.Bits;
  const double step = 256.0 / range, light_step = InputOptions.Has(poLabScaledL) ? 100.0 / (range - 1) : step;
  const bool offset = InputOptions.Has(poLabOffsetAB);
  const auto axis = [=](int value) {
    // Without the offset the samples are in two's complement: of 8 bits, 127 stays 127 and 255
    // becomes -1.
    return step * (offset ? value - range / 2 : value < range / 2 ? value : value - range);
  };
  // 255 whatever the input's depth, since FromLab always answers with 8-bit values.
  ConvertSpace<3>(row, 255,
                  [&](const TTriple& lab) { return FromLab(lab[0] * light_step, axis(lab[1]), axis(lab[2])); });
}

void TColorManager::ConvertYCbCr(const TRow& row) const {
  const TChroma& form = InputOptions.Has(poCentredChroma) ? Centred : PhotoCD;
  // The scale is 1 for 8 bits and 257 for 16, which turns the centre 156 into 40092, the sample
  // whose two bytes are both 156.
  const int most = (1 << in_.Bits) - 1, scale = most / 255;
  ConvertSpace<3>(row, most, [&](const TTriple& pixel) {
    const double y = static_cast<float>(pixel[0] * form.Luma);
    const int cb = pixel[1] - form.CentreOfBlue * scale, cr = pixel[2] - form.CentreOfRed * scale;
    return TTriple{Rounded(y + form.Red * cr, most),
                   Rounded(y - form.GreenFromRed * cr - form.GreenFromBlue * cb, most),
                   Rounded(y + form.Blue * cb, most)};
  });
}
