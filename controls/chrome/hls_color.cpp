/*
 * Converts colours to hue, luminance and saturation and back in whole numbers, and fills palettes.
 * The hue runs around a circle of 240 in six parts of 40; RGBToHLS finds the part from the largest
 * channel, and HLSToRGB asks HueToRGB for each channel at a turned hue.
 */
#include "controls/chrome/hls_color.h"

#include "platform/ui/control.h"

namespace {

constexpr int Sixth = HLSMAX / 6;

int Around(int hue) { return (hue % HLSMAX + HLSMAX) % HLSMAX; }

}  // namespace

THLSColor RGBToHLS(TColor color) {
  const int red = color & 255, green = color >> 8 & 255, blue = color >> 16 & 255;
  const int most = std::max({red, green, blue}), least = std::min({red, green, blue});
  const int sum = most + least, spread = most - least;
  const int luminance = (sum * HLSMAX + 255) / 510;
  if (spread == 0) return {160, static_cast<std::uint8_t>(luminance), 0};

  // The widest spread that this luminance allows. It is not 0 here: black and white have left with
  // spread 0.
  const int room = luminance <= HLSMAX / 2 ? sum : 510 - sum;
  const int saturation = (spread * HLSMAX + room / 2) / room;
  auto distance = [&](int channel) { return ((most - channel) * Sixth + spread / 2) / spread; };
  // For RGB(255, 0, 20) distance(blue) is 37 and distance(green) 40, so -3, which Around turns
  // into 237.
  const int hue = red == most     ? distance(blue) - distance(green)
                  : green == most ? 2 * Sixth + distance(red) - distance(blue)
                                  : 4 * Sixth + distance(green) - distance(red);
  return {static_cast<std::uint8_t>(Around(hue)), static_cast<std::uint8_t>(luminance),
          static_cast<std::uint8_t>(saturation)};
}

int HueToRGB(int smallest, int largest, int hue) {
  hue = Around(hue);
  const int spread = largest - smallest;
  if (hue < Sixth) return smallest + (spread * hue + Sixth / 2) / Sixth;
  if (hue < 3 * Sixth) return largest;
  if (hue < 4 * Sixth) return smallest + (spread * (4 * Sixth - hue) + Sixth / 2) / Sixth;
  return smallest;
}

TColor HLSToRGB(int hue, int luminance, int saturation) {
  if (saturation == 0) {
    const int grey = luminance * 255 / HLSMAX;
    return RGB(grey, grey, grey);
  }
  const int half = HLSMAX / 2;
  const int largest = luminance <= half ? (luminance * (HLSMAX + saturation) + half) / HLSMAX
                                        : luminance + saturation - (luminance * saturation + half) / HLSMAX;
  auto channel = [&](int turned) {
    return (HueToRGB(2 * luminance - largest, largest, hue + turned) * 255 + half) / HLSMAX;
  };
  // Pure red, 0, 120, 240: red looks at hue 80 and gets 240, green at 0 and blue at 160 get 0.
  return RGB(channel(2 * Sixth), channel(0), channel(-2 * Sixth));
}

void SetDIBColors(TBitmap& bitmap, std::span<const TColor> colors, int start) {
  std::vector<TColor> palette(bitmap.Palette().begin(), bitmap.Palette().end());
  if (palette.empty()) throw EOutOfResources("Out of system resources");
  // A negative start turns into a huge index, so nothing is replaced.
  for (std::size_t i = 0, to = static_cast<std::size_t>(start); i < colors.size() && to < palette.size(); ++i, ++to)
    palette[to] = ColorToRGB(colors[i]);
  bitmap.SetPalette(palette);
}
