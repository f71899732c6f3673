#pragma once

#include "imaging/pixel_effects.h"

// The suite's picture with effects, in which a grid tints its background. Most of it is TEffectBitmap under other
// names.
class TwwBitmap : public TEffectBitmap {
  CLASS_OF(TwwBitmap, TEffectBitmap)
 public:
  bool SmoothStretch() const { return SmoothStretching; }
  void SetSmoothStretch(bool value) { SmoothStretching = value; }
  void EnsureSize(int width, int height) { SetDimensions(width, height); }
  TBitmap GetMaskBitmap() const { return GetMask(); }

  void AddLink(TBitmapNotifier& link) { AddNotifier(link); }
  void RemoveLink(TBitmapNotifier& link) { RemoveNotifier(link); }
  void NotifyLinks() { NotifyChange(); }

  void SaveImage() { SaveData(); }
  void RestoreImage() { RestoreData(); }
  void ClearSavedImage() { FreeSavedData(); }
  bool HasSavedImage() const { return HasSavedData(); }

  // Shifts all but TransparentColor towards a colour: white leaves them nearly as they are, black darkens them by half.
  void BlendColor(int red, int green, int blue);

  void AddRGB(int red, int green, int blue) { AddColor(red, green, blue); }
  void Blur(int amount) { BlurPass(amount); }
  void Emboss() { EmbossRows(0); }
  void Grayscale() { GrayScale(); }
  void MaskColor(TColor color) { MakeMask(color); }
  void MaskColor(TPackedPixel pixel) { MakeMask(pixel); }
  void Scatter(int amount) { Sponge(amount); }
  void Wave(bool wrap, double amplitude, double row_period, double column_period) {
    WaveRows(column_period, row_period, amplitude, wrap, Height() - 1);
  }
};
