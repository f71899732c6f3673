#pragma once

#include "platform/graphics/text.h"

// Another canvas, with the same corner, and what trees draw on it.
class TfcCanvas : public TCanvas {
 public:
  explicit TfcCanvas(TCanvas& canvas);

  // Every other pixel in the pen's colour, from `from` on; for lines that go straight across or down.
  void DottedLine(TPoint from, TPoint to);

  // As DrawText. `disabled`: in the colour of shadows, over a light copy.
  void DrawFormattedText(std::string_view text, const TRect& rect, TTextFlags flags, bool disabled = false);
};
