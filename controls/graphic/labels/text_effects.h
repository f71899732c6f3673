#pragma once

#include <functional>
#include <string>

#include "platform/core/alignment.h"
#include "platform/graphics/canvas.h"
#include "platform/graphics/text.h"

enum TfcOrientation { fcTopLeft, fcTopRight, fcBottomLeft, fcBottomRight, fcTop, fcRight, fcLeft, fcBottom };
ENUM_NAMES(TfcOrientation, fcTopLeft, fcTopRight, fcBottomLeft, fcBottomRight, fcTop, fcRight, fcLeft, fcBottom)
enum TfcTextStyle { fclsDefault, fclsLowered, fclsRaised, fclsOutline };
ENUM_NAMES(TfcTextStyle, fclsDefault, fclsLowered, fclsRaised, fclsOutline)
enum TfcTextOption { toShowAccel, toShowEllipsis, toFullJustify };
ENUM_NAMES(TfcTextOption, toShowAccel, toShowEllipsis, toFullJustify)
using TfcTextOptions = TSet<TfcTextOption>;
enum TfcVAlignment { vaTop, vaVCenter, vaBottom };
ENUM_NAMES(TfcVAlignment, vaTop, vaVCenter, vaBottom)

// What the control that a text belongs to is told of, and asked.
struct TfcTextOwner {
  std::function<void()> Invalidate, AdjustBounds;
  std::function<bool()> Enabled;
  std::function<TAlignment(TAlignment)> SideOf = [](TAlignment side) { return side; };  // see TControl::SideOf
};

// Settings of a text. Its control hears of every change: some only show, others change the text's size too.
class TfcTextSettings : public TPersistent {
  CLASS_OF(TfcTextSettings, TPersistent)
 public:
  void Assign(const TObject& source) override;  // of the same class

 protected:
  explicit TfcTextSettings(const TfcTextOwner& owner) : owner_(owner) {}
  template <class T>
  void Show(T& member, T value) {
    if (std::exchange(member, value) != value) owner_.Invalidate();
  }
  template <class T>
  void Size(T& member, T value) {
    if (std::exchange(member, value) != value) SizeChanged();
  }
  void SizeChanged() const {
    owner_.AdjustBounds();
    owner_.Invalidate();
  }

  const TfcTextOwner owner_;
};

class TfcShadowEffects : public TfcTextSettings {
  CLASS_OF(TfcShadowEffects, TfcTextSettings)
 public:
  explicit TfcShadowEffects(const TfcTextOwner& owner) : TfcTextSettings(owner) {}

  bool Enabled() const { return enabled_; }
  void SetEnabled(bool value) { Size(enabled_, value); }
  TColor Color() const { return color_; }
  void SetColor(TColor color) { Show(color_, color); }
  int XOffset() const { return x_offset_; }
  void SetXOffset(int pixels) { Size(x_offset_, pixels); }
  int YOffset() const { return y_offset_; }
  void SetYOffset(int pixels) { Size(y_offset_, pixels); }

 private:
  TColor color_ = clBtnShadow;
  int x_offset_ = 10, y_offset_ = 10;
  bool enabled_ = false;
};

// Copies of the text in a row, so that it seems to have depth.
class TfcExtrudeEffects : public TfcTextSettings {
  CLASS_OF(TfcExtrudeEffects, TfcTextSettings)
 public:
  explicit TfcExtrudeEffects(const TfcTextOwner& owner) : TfcTextSettings(owner) {}

  bool Enabled() const { return enabled_; }
  void SetEnabled(bool value) { Size(enabled_, value); }
  int Depth() const { return depth_; }  // copies
  void SetDepth(int depth) { Size(depth_, depth); }
  TColor FarColor() const { return far_color_; }
  void SetFarColor(TColor color) { Show(far_color_, color); }
  TColor NearColor() const { return near_color_; }
  void SetNearColor(TColor color) { Show(near_color_, color); }
  TfcOrientation Orientation() const { return orientation_; }  // the side of the text on which the depth lies
  void SetOrientation(TfcOrientation side) { Size(orientation_, side); }
  bool Striated() const { return striated_; }
  void SetStriated(bool value) { Show(striated_, value); }

 private:
  TColor far_color_ = clBlack, near_color_ = clBlack;
  int depth_ = 10;
  TfcOrientation orientation_ = fcBottomRight;
  bool enabled_ = false, striated_ = false;
};

class TfcDisabledColors : public TfcTextSettings {
  CLASS_OF(TfcDisabledColors, TfcTextSettings)
 public:
  explicit TfcDisabledColors(const TfcTextOwner& owner) : TfcTextSettings(owner) {}

  TColor HighlightColor() const { return highlight_; }
  void SetHighlightColor(TColor color) { Show(highlight_, color); }
  TColor ShadeColor() const { return shade_; }
  void SetShadeColor(TColor color) { Show(shade_, color); }

 private:
  TColor highlight_ = clBtnHighlight, shade_ = clBtnShadow;
};

// Draws a caption with an outline, depth, a shadow or as if pressed into the paper, at any angle. A control owns one,
// publishes it as its settings and hands it text and place.
class TfcText : public TfcTextSettings {
  CLASS_OF(TfcText, TfcTextSettings)
 public:
  TfcText(TFont& font, const TfcTextOwner& owner) : TfcTextSettings(owner), font_(font) {}

  // In the canvas's font colour. A turned text stands in the middle of the area, whatever the alignment.
  void Draw(TCanvas& canvas, const std::string& text, TRect area) const;

  // In place of the style: over a copy in HighlightColor, one pixel towards the side of the extrusion.
  void DrawHighlighted(TCanvas& canvas, const std::string& text, const TRect& area) const;

  // The place that the text and its effects take in the area, or, without clipping, would take.
  TRect CalcRect(const std::string& text, const TRect& area, bool no_clip) const;

  TAlignment Alignment() const { return alignment_; }
  void SetAlignment(TAlignment alignment) { Show(alignment_, alignment); }
  TfcVAlignment VAlignment() const { return v_alignment_; }
  void SetVAlignment(TfcVAlignment alignment) { Show(v_alignment_, alignment); }
  bool WordWrap() const { return word_wrap_; }
  void SetWordWrap(bool value) { Show(word_wrap_, value); }
  int LineSpacing() const { return line_spacing_; }  // pixels between lines that the text itself ends
  void SetLineSpacing(int pixels) { Size(line_spacing_, pixels); }
  TfcTextOptions Options() const { return options_; }
  void SetOptions(TfcTextOptions options) { Size(options_, options); }
  int Rotation() const { return rotation_; }  // degrees, counter-clockwise
  void SetRotation(int degrees);

  TfcTextStyle Style() const { return style_; }
  void SetStyle(TfcTextStyle style) { Size(style_, style); }
  TColor OutlineColor() const { return outline_; }
  void SetOutlineColor(TColor color) { Show(outline_, color); }
  TColor HighlightColor() const { return highlight_; }  // of raised and lowered text; clNone: none
  void SetHighlightColor(TColor color) { Show(highlight_, color); }
  TColor ShadeColor() const { return shade_; }
  void SetShadeColor(TColor color) { Show(shade_, color); }

  // Kept for descriptions that say it: windows are always painted off the screen first.
  bool DoubleBuffered() const { return double_buffered_; }
  void SetDoubleBuffered(bool value) { double_buffered_ = value; }

  TfcShadowEffects& Shadow() { return shadow_; }
  TfcExtrudeEffects& ExtrudeEffects() { return extrude_; }
  TfcDisabledColors& DisabledColors() { return disabled_; }

 private:
  TAlignment Side() const { return owner_.SideOf(alignment_); }
  bool Turned() const { return rotation_ % 360 != 0; }
  TTextFlags Flags() const;
  TPoint ShadowOffset() const;
  int Depth() const { return extrude_.Enabled() ? extrude_.Depth() : 0; }
  TSize TextSize(const std::string& text, const TRect& area) const;
  TSize Extent(const std::string& text, const TRect& area, bool no_clip) const;

  struct TPass;
  void DrawExtrusion(TPass& pass) const;
  void DrawShadow(TPass& pass) const;
  void DrawOutline(TPass& pass) const;
  void DrawEmbossed(TPass& pass, bool raised) const;
  void DrawTextAt(TCanvas& canvas, const std::string& text, TRect rect) const;
  void DrawJustified(TCanvas& canvas, const std::string& text, TRect rect) const;
  void Advance(TRect& rect, int distance) const;

  TFont& font_;
  TfcShadowEffects shadow_{owner_};
  TfcExtrudeEffects extrude_{owner_};
  TfcDisabledColors disabled_{owner_};
  TColor outline_ = clBlack, highlight_ = clBtnHighlight, shade_ = clBtnShadow;
  int line_spacing_ = 5, rotation_ = 0;
  TAlignment alignment_ = taLeftJustify;
  TfcVAlignment v_alignment_ = vaTop;
  TfcTextStyle style_ = fclsDefault;
  TfcTextOptions options_{toShowAccel};
  bool word_wrap_ = false, double_buffered_ = false;
};

// As a label publishes it.
class TfcCaptionText : public TfcText {
  CLASS_OF(TfcCaptionText, TfcText)
 public:
  using TfcText::TfcText;
};
