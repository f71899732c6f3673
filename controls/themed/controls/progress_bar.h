#pragma once

#include "controls/themed/controls/face_control.h"

enum TProgrShowMode { psmAllFull, psmLightHalf, psmDarkHalf, psmAllHalf };  // which bars take half the height
ENUM_NAMES(TProgrShowMode, psmAllFull, psmLightHalf, psmDarkHalf, psmAllHalf)
enum TElBevelStyle { ebsNone, ebsLowered, ebsRaised };
ENUM_NAMES(TElBevelStyle, ebsNone, ebsLowered, ebsRaised)
enum TElProgrOrientation { poHorizontal, poVertical };
ENUM_NAMES(TElProgrOrientation, poHorizontal, poVertical)

// Two values on one scale: a dark bar, and a light one over it, beside it or behind it. Values may lie outside the
// scale. The Caption stands over both.
class TElBiProgressBar : public TElFaceControl {
  CLASS_OF(TElBiProgressBar, TElFaceControl)
 public:
  explicit TElBiProgressBar(TComponent* owner);

  int Scale() const { return scale_; }  // a full bar; at 0 or less there are neither bars nor texts
  void SetScale(int value) { Change(scale_, value); }
  int MinValue() const { return min_; }  // an empty one
  void SetMinValue(int value) { Change(min_, value); }

  int DarkValue() const { return dark_.value; }
  void SetDarkValue(int value) { Change(dark_.value, value); }
  TColor DarkColor() const { return dark_.color; }
  void SetDarkColor(TColor color) { Change(dark_.color, color); }
  const TElFString& DarkText() const { return dark_.text; }
  void SetDarkText(const TElFString& text) { Change(dark_.text, text); }
  TColor DarkTextColor() const { return dark_.text_color; }
  void SetDarkTextColor(TColor color) { Change(dark_.text_color, color); }
  bool DarkTextFullLine() const { return dark_.full_line; }  // in the middle of the control, not of the bar
  void SetDarkTextFullLine(bool value) { Change(dark_.full_line, value); }
  bool DarkButtonStyle() const { return dark_.as_button; }
  void SetDarkButtonStyle(bool value) { Change(dark_.as_button, value); }

  int LightValue() const { return light_.value; }
  void SetLightValue(int value) { Change(light_.value, value); }
  TColor LightColor() const { return light_.color; }
  void SetLightColor(TColor color) { Change(light_.color, color); }
  const TElFString& LightText() const { return light_.text; }
  void SetLightText(const TElFString& text) { Change(light_.text, text); }
  TColor LightTextColor() const { return light_.text_color; }
  void SetLightTextColor(TColor color) { Change(light_.text_color, color); }
  bool LightTextFullLine() const { return light_.full_line; }
  void SetLightTextFullLine(bool value) { Change(light_.full_line, value); }
  bool LightButtonStyle() const { return light_.as_button; }
  void SetLightButtonStyle(bool value) { Change(light_.as_button, value); }

  bool Additive() const { return additive_; }  // with psmAllFull the light bar begins where the dark one ends
  void SetAdditive(bool value) { Change(additive_, value); }
  TProgrShowMode ProgressShowMode() const { return mode_; }
  void SetProgressShowMode(TProgrShowMode mode) { Change(mode_, mode); }
  TElBevelStyle BevelStyle() const { return bevel_; }
  void SetBevelStyle(TElBevelStyle style) { Change(bevel_, style); }
  bool Smooth() const { return smooth_; }  // in one piece, not in segments
  void SetSmooth(bool value) { Change(smooth_, value); }
  TElProgrOrientation Orientation() const { return orientation_; }  // a change turns the control
  void SetOrientation(TElProgrOrientation orientation);

  TRole Role() const override { return rlProgress; }
  bool ReadUnpublished(std::string_view name, const TValue& value) override;

 protected:
  void Paint(TCanvas& canvas) override;
  std::u16string_view GetThemedClassName() const override { return u"PROGRESS"; }
  void CreateThemeHandle() override;
  void FreeThemeHandle() override;

 private:
  struct TBar {
    TColor color, text_color = clBlack;
    int value = 0;
    TElFString text{};
    bool full_line = false, as_button = false;
  };
  bool Upright() const { return orientation_ == poVertical; }
  int ChunkPart() const { return Upright() ? themed::PP_CHUNKVERT : themed::PP_CHUNK; }
  int PaintBack(TCanvas& canvas);
  int LengthOf(const TBar& bar, int extent) const;
  void PaintBars(TCanvas& canvas, const TRect& room, int inset);
  void PaintBar(TCanvas& canvas, const TBar& bar, const TRect& rect, int theme_state);
  void PaintChunks(TCanvas& canvas, const TRect& rect, int theme_state);

  TBar dark_{clMaroon}, light_{clRed};
  themed::TThemeHandle button_theme_;
  int scale_ = 100, min_ = 0;
  TProgrShowMode mode_ = psmAllFull;
  TElBevelStyle bevel_ = ebsNone;
  TElProgrOrientation orientation_ = poHorizontal;
  bool additive_ = false, smooth_ = false;
};
