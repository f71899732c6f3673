#pragma once

#include <vector>

#include "platform/graphics/rich_text.h"

// For the reader only: the rows of a table, which become paragraphs with their cells at tab stops. Columns stand as far
// apart as they did, or further where a text needs it, and as close as it takes to fit on a page. Where a cell has more
// lines, so has the row, each with its part of every cell.
class TRtfRows {
 public:
  static constexpr char16_t CellEnd = 0x07;  // in a row's text; no text that is read has one

  struct TRow {
    std::size_t Paragraph;
    std::vector<int> Edges;                  // the right one of each cell, in twips; may be fewer
    std::vector<TParaAlignment> Alignments;  // of its cells
  };
  void Add(TRow row) { rows_.push_back(std::move(row)); }
  bool HasManyCells() const { return rows_.size() > 1 || (!rows_.empty() && rows_[0].Alignments.size() > 1); }
  void Finish(std::vector<TParagraph>& paragraphs);  // at the table's end

 private:
  std::vector<TRow> rows_;
};
