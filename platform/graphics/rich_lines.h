#pragma once

#include <array>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "platform/graphics/canvas.h"
#include "platform/graphics/rich_text.h"

// For the layout only: one paragraph as lines, and one line as placed characters. Places across a line are in 1/64
// pixel, so that widths add up exactly; heights are whole pixels. Positions count from the paragraph's start.

constexpr int FineSteps = 64;
constexpr int PixelOf(int fine) { return (fine + FineSteps / 2) / FineSteps; }

// A font with all that has been measured in it.
class TRichFace {
 public:
  explicit TRichFace(const TFont& font) : Font(font), Metrics(FontMetrics(font)) { latin_.fill(-1); }
  int Advance(char16_t c) { return c < latin_.size() && latin_[c] >= 0 ? latin_[c] : Measure(c); }
  int Shaped(std::u16string_view text);

  const TFont Font;
  const TFontMetrics Metrics;

 private:
  int Measure(char16_t c);

  std::array<int, 256> latin_;  // widths; a long entry is laid out an eighth slower without them
  std::map<std::u16string, int, std::less<>> shaped_;
};

// One position of a line.
struct TRichCell {
  enum TKind : std::uint8_t {
    Plain,
    Shaped,  // begins characters that are drawn as one piece
    Joined,  // a further character of that piece
    Inside,  // a further unit of the character before: no caret stands here
    Tab,
    Object,
    Unseen
  };
  const TTextRun* Run;
  int Left, Width;
  TKind Kind;
  bool RightToLeft;
  int Right() const { return Left + Width; }
};

struct TRichLine {
  int Start = 0, End = 0, Next = 0;           // End: before a line break
  int Top = 0, Height = 0;                    // in the paragraph, with the space around
  int Baseline = 0, Ascent = 0, Descent = 0;  // Baseline: from Top
  int Left = 0, Right = 0;                    // Right: without the blanks at its end
  int Spread = 0;                             // what justifying adds to each blank
  bool Wrapped = false;                       // its End is the next line's Start
  int FirstRun = 0, RunStart = 0, FirstTab = 0;
};

struct TRichLines {
  std::vector<TRichLine> Lines;  // none: not laid out yet
  std::vector<int> TabWidths;
  int Widest = 0;  // pixels
};

class TLineBreaker {
 public:
  int Width = 0, MaxPictureHeight = 0;  // pixels
  bool WordWrap = true;

  // `text` is the paragraph's.
  TRichLines Break(const TParagraph& paragraph, std::u16string_view text);
  std::vector<TRichCell> Place(const TParagraph& paragraph, std::u16string_view text, const TRichLines& lines,
                               const TRichLine& line);  // from Start to End

  TRichFace& FaceOf(const TCharFormat& format);  // smaller for lowered and raised text, never with lines through it
  int Rise(const TCharFormat& format) const;     // of its baseline
  TSize PictureSize(const TTextRun& run, const TParaFormat& format) const;
  int BulletLeft(const TParaFormat& format) const;  // pixels

 private:
  void Measure(const TTextRun& run, std::u16string_view text, const TParaFormat& format, std::vector<TRichCell>& cells);
  int LineLeft(const TParagraph& paragraph, bool first);
  int LineRight(const TParaFormat& format) const;
  void Fill(const TParaFormat& format, std::u16string_view text, TRichLine& line, std::vector<int>& tab_widths);
  void Align(const TParaFormat& format, std::u16string_view text, TRichLine& line) const;
  void MeasureHeight(const TParagraph& paragraph, TRichLine& line);

  std::map<std::tuple<std::string, int, std::uint32_t>, std::unique_ptr<TRichFace>> faces_;
  std::vector<TRichCell> cells_;  // of the paragraph that is being broken
};
