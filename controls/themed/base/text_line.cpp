#include "controls/themed/base/text_line.h"

#include <unicode/ubidi.h>

#include <algorithm>

#include "platform/graphics/rich_characters.h"

namespace themed {

namespace {

constexpr char16_t FirstAccent = 0x300;  // what comes before it is never shaped
constexpr char16_t ForceBackwards = 0x202E;

bool IsShaped(std::u16string_view text) {
  return std::ranges::any_of(text, [](char16_t c) { return c >= FirstAccent && NeedsShaping(c); });
}

// Calls `visit(start, piece, backwards)` for the pieces of one direction, from left to right.
template <class Visit>
void ForEachRun(std::u16string_view line, bool from_right, Visit visit) {
  if (!from_right && !IsShaped(line)) return visit(0, line, false);
  const icu::LocalUBiDiPointer order(ubidi_open());
  UErrorCode status = U_ZERO_ERROR;
  ubidi_setPara(order.getAlias(), line.data(), static_cast<int>(line.size()), from_right, nullptr, &status);
  const int count = ubidi_countRuns(order.getAlias(), &status);
  if (U_FAILURE(status)) return visit(0, line, false);
  for (int i = 0; i < count; ++i) {
    int start = 0, length = 0;
    const bool backwards = ubidi_getVisualRun(order.getAlias(), i, &start, &length) == UBIDI_RTL;
    visit(start, line.substr(start, length), backwards);
  }
}

}  // namespace

int LineWidth(const TFont& font, std::u16string_view line) {
  return IsShaped(line) ? (ShapedWidth(font, line) + 32) / 64 : TextWidth(font, line);
}

void DrawTextLine(TCanvas& canvas, TPoint at, std::u16string_view line, bool from_right) {
  ForEachRun(line, from_right, [&](std::size_t, std::u16string_view run, bool backwards) {
    const int width = LineWidth(canvas.Font, run), x = std::exchange(at.X, at.X + width);
    if (!backwards && !IsShaped(run)) return canvas.TextOut(x, at.Y, run);
    DrawShaped(canvas, x, at.Y + FontMetrics(canvas.Font).Ascent,
               std::u16string(backwards, ForceBackwards).append(run));
    canvas.TextOut(x, at.Y, u" ", width - TextWidth(canvas.Font, u" "));  // for the font's underline and stroke
  });
}

TCharacterPlace PlaceInLine(const TFont& font, std::u16string_view line, std::size_t index, bool from_right) {
  TCharacterPlace place;
  int x = 0;
  ForEachRun(line, from_right, [&](std::size_t start, std::u16string_view run, bool backwards) {
    const int width = LineWidth(font, run), left = std::exchange(x, x + width);
    if (index < start || index >= start + run.size()) return;
    const int before = LineWidth(font, run.substr(0, index - start));
    const int with = LineWidth(font, run.substr(0, index - start + 1));
    place = backwards ? TCharacterPlace{x - with, x - before} : TCharacterPlace{left + before, left + with};
  });
  return place;
}

}  // namespace themed
