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

  int DarkValue() const { return dark_.Value; }
  void SetDarkValue(int value) { Change(dark_.Value, value); }
  TColor DarkColor() const { return dark_.Color; }
  void SetDarkColor(TColor color) { Change(dark_.Color, color); }
  const TElFString& DarkText() const { return dark_.Text; }
  void SetDarkText(const TElFString& text) { Change(dark_.Text, text); }
  TColor DarkTextColor() const { return dark_.TextColor; }
  void SetDarkTextColor(TColor color) { Change(dark_.TextColor, color); }
  bool DarkTextFullLine() const { return dark_.FullLine; }  // in the middle of the control, not of the bar
  void SetDarkTextFullLine(bool value) { Change(dark_.FullLine, value); }
  bool DarkButtonStyle() const { return dark_.AsButton; }
  void SetDarkButtonStyle(bool value) { Change(dark_.AsButton, value); }

  int LightValue() const { return light_.Value; }
  void SetLightValue(int value) { Change(light_.Value, value); }
  TColor LightColor() const { return light_.Color; }
  void SetLightColor(TColor color) { Change(light_.Color, color); }
  const TElFString& LightText() const { return light_.Text; }
  void SetLightText(const TElFString& text) { Change(light_.Text, text); }
  TColor LightTextColor() const { return light_.TextColor; }
  void SetLightTextColor(TColor color) { Change(light_.TextColor, color); }
  bool LightTextFullLine() const { return light_.FullLine; }
  void SetLightTextFullLine(bool value) { Change(light_.FullLine, value); }
  bool LightButtonStyle() const { return light_.AsButton; }
  void SetLightButtonStyle(bool value) { Change(light_.AsButton, value); }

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
    TColor Color, TextColor = clBlack;
    int Value = 0;
    TElFString Text{};
    bool FullLine = false, AsButton = false;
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
