/*
 * Turns rows of red, green and blue from a picture's own ICC profile into sRGB, in place, by way
 * of Little CMS. The constructor does the costly part once: it opens the profile, gives up on
 * those that need no conversion or allow none, and builds a transform. Convert then runs that
 * transform on each row, and does nothing when there is none.
 */
#include "imaging/color_profile.h"

#include <lcms2.h>

#include <cmath>

namespace {

using TProfile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;

double LightOf(double level) { return level <= 0.04045 ? level / 12.92 : std::pow((level + 0.055) / 1.055, 2.4); }

// Whether the profile is that of sRGB, whoever wrote it. Most are, and a look at its numbers costs next to nothing,
// while a conversion takes milliseconds to set up.
bool IsOfScreen(cmsHPROFILE profile) {
  if (!cmsIsMatrixShaper(profile)) return false;
  // The colorants as a profile stores them, relative to the D50 white of ICC profiles and not to
  // the screen's own white.
  constexpr struct {
    cmsTagSignature Color, Curve;
    cmsCIEXYZ Value;
  } parts[] = {{cmsSigRedColorantTag, cmsSigRedTRCTag, {0.4361, 0.2225, 0.0139}},
               {cmsSigGreenColorantTag, cmsSigGreenTRCTag, {0.3851, 0.7169, 0.0971}},
               {cmsSigBlueColorantTag, cmsSigBlueTRCTag, {0.1431, 0.0606, 0.7141}}};
  for (const auto& [color_tag, curve_tag, value] : parts) {
    // What cmsReadTag returns belongs to the profile and must not be freed here.
    const auto* color = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, color_tag));
    const auto* curve = static_cast<const cmsToneCurve*>(cmsReadTag(profile, curve_tag));
    constexpr double near = 0.002, step = 1.0 / 255;
    if (!color || !curve || std::abs(color->X - value.X) > near || std::abs(color->Y - value.Y) > near ||
        std::abs(color->Z - value.Z) > near)
      return false;
    for (int level = 0; level <= 255; level += 15) {
      const double light = cmsEvalToneCurveFloat(curve, static_cast<float>(level * step));
      // The curve may be off by one 8-bit level either way. A plain power of 2.2 fails at level
      // 15: it gives about 0.0020, less than the 0.0044 that sRGB has at level 14.
      if (light < LightOf((level - 1) * step) || light > LightOf((level + 1) * step)) return false;
    }
  }
  return true;
}

}  // namespace

TColorProfile::TColorProfile(TByteSpan icc, const TRowLayout& layout) {
  constexpr std::size_t header = 128;
  if (icc.size() < header) return;
  const TProfile own(cmsOpenProfileFromMem(icc.data(), static_cast<std::uint32_t>(icc.size())), &cmsCloseProfile);
  if (!own || cmsGetColorSpace(own.get()) != cmsSigRgbData || IsOfScreen(own.get())) return;
  const TProfile screen(cmsCreate_sRGBProfile(), &cmsCloseProfile);
  const std::uint32_t bytes = layout.Bits / 8;
  const bool swapped = bytes == 2 && layout.Order == boHighFirst;
  // Both sides of the transform use this one format, which is what lets a row be converted in
  // place. DOSWAP alone would put alpha before blue; SWAPFIRST moves it behind red. Alpha is an
  // extra channel, which the transform copies only because of cmsFLAGS_COPY_ALPHA.
  const std::uint32_t format = COLORSPACE_SH(PT_RGB) | CHANNELS_SH(3) | BYTES_SH(bytes) | EXTRA_SH(layout.Alpha) |
                               DOSWAP_SH(layout.BlueFirst) | SWAPFIRST_SH(layout.BlueFirst && layout.Alpha) |
                               ENDIAN16_SH(swapped);
  // NOCACHE keeps the transform from remembering the last pixel, a state that copies of this
  // object would share. The two profiles may be closed once it is made.
  void* transform = cmsCreateTransform(own.get(), format, screen.get(), format, INTENT_PERCEPTUAL,
                                       cmsFLAGS_NOCACHE | cmsFLAGS_COPY_ALPHA);
  if (transform) transform_ = std::shared_ptr<void>(transform, &cmsDeleteTransform);
  pixel_size_ = bytes * (layout.Alpha ? 4 : 3);
}

void TColorProfile::Convert(std::span<std::uint8_t> row) const {
  if (!Converts()) return;
  // The library counts pixels, not bytes; a rest smaller than a pixel stays as it is.
  cmsDoTransform(transform_.get(), row.data(), row.data(), static_cast<std::uint32_t>(row.size() / pixel_size_));
}
