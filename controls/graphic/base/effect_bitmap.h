#pragma once

#include "controls/graphic/base/common.h"
#include "imaging/pixel_effects.h"

using TfcBitmapNotifier = TBitmapNotifier;

inline TfcColorBytes fcSplitColor(TColor color) { return fcGetColorBytes(color); }
inline TColor fcPixelToColor(TPackedPixel pixel) { return PixelToColor(pixel); }
inline TPackedPixel fcMakePixel(int red, int green, int blue) { return ColorToPixel(RGB(red, green, blue)); }
constexpr int fcClamp(int value, int least, int most) { return fcMax(least, fcMin(value, most)); }
constexpr int fcClampByte(int value) { return fcClamp(value, 0, 255); }

// The suite's picture with effects.
class TfcBitmap : public TEffectBitmap {
  CLASS_OF(TfcBitmap, TEffectBitmap)
 public:
  bool AssignNamed(std::string_view picture) override;  // a picture of the program, in a description
  TBitmap GetMask() const;                              // white where the picture is, for fcDrawMaskedBitmap
};
