#pragma once

#include <memory>
#include <span>
#include <vector>

#include "platform/graphics/canvas.h"
#include "platform/graphics/rich_document.h"

// A formatted text broken into lines at a width, for any canvas: a window, a cell, a page. Places are pixels at 96 dpi
// from the text's top left corner. Lines count from 0 and lie one below the other without gaps: the space around a
// paragraph belongs to its first and last line. There is always a line. Paragraphs are laid out when first asked for.
//
// To run a text over pages:
//
//   TRichLayout layout(ReadRtf(memo), area.Width());
//   for (int line = 0; line < layout.LineCount();) {
//     const int count = std::max(1, layout.LinesFitting(line, area.Height()));
//     layout.Draw(NextPage(), area.TopLeft(), line, count);
//     line += count;
//   }
class TRichLayout {
 public:
  explicit TRichLayout(TRichText text = {}, int width = 600);
  ~TRichLayout();
  TRichLayout& operator=(TRichLayout&&) noexcept;

  const TRichDocument& Document() const;
  void Splice(int start, int length, const TRichText& text);  // as the document's; lays out only what it touches

  int Width() const;
  void SetWidth(int width);              // wider pictures shrink to it
  void SetWordWrap(bool value);          // without it the width serves only to align
  void SetMaxPictureHeight(int height);  // taller pictures shrink to it, so that every line fits a page; 0: any

  int Height() const;
  int WidestLine() const;

  // --- Lines -----------------------------------------------------------------------------------------------
  int LineCount() const;
  int LineTop(int line) const;    // of LineCount(): Height()
  int LineStart(int line) const;  // of LineCount(): the text's length
  int LineEnd(int line) const;    // before the end of its paragraph or its line break; else the next line's start
  int LineFromChar(int position) const;
  int LineAt(int y) const;                        // the nearest
  int LinesFitting(int first, int height) const;  // whole lines from `first` on; may be 0

  // --- Characters ------------------------------------------------------------------------------------------
  TRect CaretRect(int position, int line) const;  // one pixel wide. Where a line wraps, a position lies in two
  TRect CharRect(int position) const;
  int PositionAt(int line, int x) const;  // the nearest place for the caret, from LineStart to LineEnd
  int CharAt(TPoint point) const;         // the character that covers it; -1: none

  // --- Drawing ---------------------------------------------------------------------------------------------
  struct TMarks {
    TTextRange Selection;
    std::span<const TTextRange> Links;  // shown like text with caLink
  };

  // `count` lines, the top of line `first` at `at`; skips what the canvas does not show. Text of automatic colour takes
  // that of the canvas's font.
  void Draw(TCanvas& canvas, TPoint at, int first, int count) const { Draw(canvas, at, first, count, {}); }
  void Draw(TCanvas& canvas, TPoint at, int first, int count, const TMarks& marks) const;

  // The same by positions: as many whole lines as fit into `area`, at least one, from the line of `start` on. Answers
  // the first position of the next slice, or the text's length + 1 behind the last. Without a canvas it only measures.
  int FormatRange(TCanvas* canvas, const TRect& area, int start) const;

 private:
  struct TState;
  std::unique_ptr<TState> state_;
};
