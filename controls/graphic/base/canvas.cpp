/*
 * Lays a canvas over another one, reaching from its origin to the far corner of its clip, so
 * coordinates mean the same on both.
 */
#include "controls/graphic/base/canvas.h"

namespace {

TRect UpToClip(const TCanvas& canvas) {
  const TRect clip = canvas.ClipRect();
  return {0, 0, clip.Right, clip.Bottom};
}

}  // namespace

TfcCanvas::TfcCanvas(TCanvas& canvas) : TCanvas(canvas, UpToClip(canvas)) {}

void TfcCanvas::DottedLine(TPoint from, TPoint to) {
  const TPoint way = to - from;
  // A length of 10 gives 5 gaps and 6 dots. At least one gap avoids dividing by zero when both
  // ends meet.
  const int length = std::max(std::abs(way.X), std::abs(way.Y)), gaps = std::max(1, length / 2);
  for (int step = 0; step <= length; step += 2, from = from + TPoint{way.X / gaps, way.Y / gaps})
    SetPixel(from.X, from.Y, Pen.Color);
}

void TfcCanvas::DrawFormattedText(std::string_view text, const TRect& rect, TTextFlags flags, bool disabled) {
  if (disabled) {
    Font.SetColor(clBtnHighlight);
    DrawText(*this, text, rect.Moved(1, 1), flags);
    // The font keeps this colour after the call.
    Font.SetColor(clBtnShadow);
  }
  DrawText(*this, text, rect, flags);
}
