#pragma once

#include <functional>

#include "controls/graphic/base/effect_bitmap.h"

class TfcBitmapOptions;

// A group of a picture view's effect settings. Another value runs the effects again; the same one does not.
class TfcEffectSettings : public TPersistent {
  CLASS_OF(TfcEffectSettings, TPersistent)
 public:
  void Assign(const TObject& source) override;  // of the same class

 protected:
  explicit TfcEffectSettings(TfcBitmapOptions& options) : options_(options) {}
  template <class T>
  void Change(T& member, T value) {
    if (std::exchange(member, value) != value) Tell();
  }

 private:
  void Tell();
  TfcBitmapOptions& options_;
};

// Mixes a second picture in, stretched to the first.
class TfcAlphaBlend : public TfcEffectSettings {
  CLASS_OF(TfcAlphaBlend, TfcEffectSettings)
 public:
  explicit TfcAlphaBlend(TfcBitmapOptions& options) : TfcEffectSettings(options) {}
  int Amount() const { return amount_; }  // 0 to 255
  void SetAmount(int amount) { Change(amount_, fcClampByte(amount)); }
  TfcBitmap& Bitmap() { return bitmap_; }  // counts from the next change of a setting on
  bool Transparent() const { return bitmap_.Transparent; }
  void SetTransparent(bool value) { Change(bitmap_.Transparent, value); }

 private:
  TfcBitmap bitmap_;
  int amount_ = 0;
};

class TfcRotate : public TfcEffectSettings {
  CLASS_OF(TfcRotate, TfcEffectSettings)
 public:
  explicit TfcRotate(TfcBitmapOptions& options) : TfcEffectSettings(options) {}
  int CenterX() const { return center_.X; }  // -1: the middle
  void SetCenterX(int x) { Change(center_.X, x); }
  int CenterY() const { return center_.Y; }
  void SetCenterY(int y) { Change(center_.Y, y); }
  int Angle() const { return angle_; }  // degrees
  void SetAngle(int degrees) { Change(angle_, degrees); }

 private:
  TPoint center_{-1, -1};
  int angle_ = 0;
};

// Only when none of the three numbers is 0.
class TfcWave : public TfcEffectSettings {
  CLASS_OF(TfcWave, TfcEffectSettings)
 public:
  explicit TfcWave(TfcBitmapOptions& options) : TfcEffectSettings(options) {}
  int XDiv() const { return x_; }
  void SetXDiv(int divisor) { Change(x_, divisor); }
  int YDiv() const { return y_; }
  void SetYDiv(int divisor) { Change(y_, divisor); }
  int Ratio() const { return ratio_; }
  void SetRatio(int ratio) { Change(ratio_, ratio); }
  bool Wrap() const { return wrap_; }
  void SetWrap(bool value) { Change(wrap_, value); }

 private:
  int x_ = 0, y_ = 0, ratio_ = 0;
  bool wrap_ = false;
};

// The effects through which a picture view shows its picture, in the order in which they are applied. The amounts are
// those of TEffectBitmap.
class TfcBitmapOptions : public TfcEffectSettings {
  CLASS_OF(TfcBitmapOptions, TfcEffectSettings)
 public:
  TfcBitmapOptions() : TfcEffectSettings(*this) {}

  bool GrayScale() const { return gray_; }
  void SetGrayScale(bool value) { Change(gray_, value); }
  int Lightness() const { return lightness_; }
  void SetLightness(int amount) { Change(lightness_, amount); }
  TfcAlphaBlend& AlphaBlend() { return blend_; }
  TColor Color() const { return color_; }  // clNone: off
  void SetColor(TColor color) { Change(color_, color); }
  TColor TintColor() const { return tint_; }
  void SetTintColor(TColor color) { Change(tint_, color); }
  int Sponge() const { return sponge_; }
  void SetSponge(int amount) { Change(sponge_, amount); }
  int Saturation() const { return saturation_; }  // -1: off
  void SetSaturation(int amount) { Change(saturation_, amount); }
  int GaussianBlur() const { return blur_; }
  void SetGaussianBlur(int amount) { Change(blur_, amount); }
  bool Embossed() const { return embossed_; }
  void SetEmbossed(bool value) { Change(embossed_, value); }
  bool Inverted() const { return inverted_; }
  void SetInverted(bool value) { Change(inverted_, value); }
  int Contrast() const { return contrast_; }
  void SetContrast(int amount) { Change(contrast_, amount); }
  int Sharpen() const { return sharpen_; }
  void SetSharpen(int amount) { Change(sharpen_, amount); }
  bool HorizontallyFlipped() const { return mirrored_; }
  void SetHorizontallyFlipped(bool value) { Change(mirrored_, value); }
  bool VerticallyFlipped() const { return upside_down_; }
  void SetVerticallyFlipped(bool value) { Change(upside_down_, value); }
  TfcWave& Wave() { return wave_; }
  TfcRotate& Rotation() { return rotation_; }

  // Several changes, and the effects run once at the end.
  void BeginUpdate() { ++updating_; }
  void EndUpdate() { --updating_, Changed(); }
  void Changed();

  // --- For the view -------------------------------------------------------------------------------------------
  TNotifyEvent OnChange;
  bool Tile = false;  // a picture fills a bitmap of another size side by side, not stretched
  bool HasEffects();
  void Render(const TGraphic& picture, TSize size, TfcBitmap& target);  // whose own settings stay

 private:
  std::vector<std::function<void(TfcBitmap&)>> Effects();

  TfcAlphaBlend blend_{*this};
  TfcRotate rotation_{*this};
  TfcWave wave_{*this};
  TColor color_ = clNone, tint_ = clNone;
  int lightness_ = 0, saturation_ = -1, sponge_ = 0, blur_ = 0, contrast_ = 0, sharpen_ = 0, updating_ = 0;
  bool gray_ = false, embossed_ = false, inverted_ = false, mirrored_ = false, upside_down_ = false;
};
