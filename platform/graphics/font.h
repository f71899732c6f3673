#pragma once

#include <string>
#include <string_view>

#include "platform/core/component.h"
#include "platform/graphics/color.h"

enum TFontStyle { fsBold, fsItalic, fsUnderline, fsStrikeOut };
ENUM_NAMES(TFontStyle, fsBold, fsItalic, fsUnderline, fsStrikeOut)
using TFontStyles = TSet<TFontStyle>;

struct TFontFace;  // name, height and style, with everything measured so far; shared by all equal fonts

// Type and colour of text. Copying takes the looks over and reports the change to the font's own OnChange.
class TFont : public TPersistent {
  CLASS_OF(TFont, TPersistent)
 public:
  TFont();  // "Liberation Sans", 14 pixels, window text
  TFont(const TFont& other);
  TFont& operator=(const TFont& other);
  void Assign(const TObject& source) override;
  bool AssignNamed(std::string_view type) override;  // one of the look's: "caption", "text", "button"
  bool operator==(const TFont& other) const { return face_ == other.face_ && color_ == other.color_; }

  // The name that the form gives. Names that this machine lacks are drawn with the nearest that it has
  // ("Comic Sans MS" with Comic Neue, "Arial" with Liberation Sans).
  const std::string& Name() const;
  void SetName(const std::string& name);

  // Negative: pixels from ascent to descent without accents, as forms store it. Positive: with them.
  int Height() const;
  void SetHeight(int height);
  int Size() const;  // in points: what SetSize was given, though pixels are coarser
  void SetSize(int points);

  TFontStyles Style() const;
  void SetStyle(TFontStyles style);
  TColor Color() const { return color_; }
  void SetColor(TColor color);

  TNotifyEvent OnChange;

  const TFontFace& Face() const { return *face_; }

 private:
  void Change(const std::string& name, int height, TFontStyles style);
  const TFontFace* face_;
  TColor color_ = clWindowText;
};

struct TFontMetrics {
  int Height, Ascent, Descent, AveCharWidth, MaxCharWidth, ExternalLeading;
};

// All measuring of text goes through one object, so that a layout test does not depend on installed fonts.
class TTextMeasurer {
 public:
  virtual ~TTextMeasurer() = default;
  virtual TFontMetrics Metrics(const TFontFace& face) = 0;

  // Advance of one character in 1/64 pixel. The width of a text is the sum, rounded once.
  virtual int Advance(const TFontFace& face, char16_t character) = 0;
};

// Null: the machine's fonts again. TFixedMeasurer gives every character the same width.
void SetTextMeasurer(TTextMeasurer* measurer);
TTextMeasurer& TextMeasurer();

class TFixedMeasurer : public TTextMeasurer {
 public:
  TFixedMeasurer(int width, int height) : width_(width), height_(height) {}
  TFontMetrics Metrics(const TFontFace&) override {
    return {height_, height_ - height_ / 4, height_ / 4, width_, width_, 0};
  }
  int Advance(const TFontFace&, char16_t) override { return width_ * 64; }

 private:
  int width_, height_;
};

TFontMetrics FontMetrics(const TFont& font);
int TextWidth(const TFont& font, std::string_view text);
int TextWidth(const TFont& font, std::u16string_view text);
