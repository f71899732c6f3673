#include "platform/graphics/rtf_rows.h"

#include <algorithm>
#include <map>

#include "platform/graphics/rtf_picture.h"

namespace {

constexpr int PageWidth = 9026;            // twips: A4 between margins of an inch
constexpr int Gap = 200;                   // between columns
constexpr std::size_t LongestText = 1000;  // characters that are measured: more are wider than a page

struct TCell {
  int Left, Right;  // its edges in the file
  int Width;        // that its column needs here
  bool AtRight;
};

constexpr char16_t Ends[] = {TRtfRows::CellEnd, LineBreak, 0};

struct TPiece {
  std::size_t Line, Cell;
  TTextRun Run;
};

// A row whose cells have several lines: each line of the row gets its part of every cell.
void SetCellsSideBySide(TParagraph& row) {
  const auto has_lines = [](const TTextRun& run) { return run.Text.find(LineBreak) != run.Text.npos; };
  if (std::ranges::none_of(row.Runs, has_lines)) return;
  std::vector<TPiece> pieces;
  TCharFormat between;
  std::size_t line = 0, cell = 0;
  for (const TTextRun& run : row.Runs)
    for (std::size_t start = 0, end; start < run.Text.size(); start = end + 1) {
      end = std::min(run.Text.find_first_of(Ends, start), run.Text.size());
      if (end > start)
        pieces.push_back({line, cell, {run.Text.substr(start, end - start), run.Format, run.Object, run.Hidden}});
      if (end == run.Text.size()) break;
      run.Text[end] == LineBreak ? ++line : (++cell, line = 0);
      if (!line) between = run.Format;
    }
  if (!cell || cell > MaxTabs) return;

  std::ranges::stable_sort(pieces, {}, &TPiece::Line);
  row.Runs.clear();
  line = cell = 0;
  for (TPiece& piece : pieces) {
    std::u16string gap(piece.Line - line, LineBreak);
    gap.append(piece.Cell - (gap.empty() ? cell : 0), TRtfRows::CellEnd);
    row.Runs.push_back({std::move(gap), between});
    row.Runs.push_back(std::move(piece.Run));
    line = piece.Line, cell = piece.Cell;
  }
  if (pieces.empty()) row.Runs.push_back({u"", between});
  Normalize(row);
}

// How wide the cells' texts are. They are parted by tabs from now on, and have none inside.
std::vector<int> TakeCells(TParagraph& row) {
  const int indent = std::max({row.Format.StartIndent, row.Format.StartIndent + row.Format.Offset, 0});
  std::vector<int> widths{indent};
  std::size_t cell = 0;
  int width = indent;  // of the line that is measured
  const auto widen = [&](int pixels) {
    width = std::min(width + std::min(pixels, PageWidth) * TwipsPerPixel, PageWidth);
    widths[cell] = std::max(widths[cell], width);
  };
  const auto go_to = [&](std::size_t next) {
    cell = next, width = next ? 0 : indent;
    if (cell == widths.size()) widths.push_back(0);
  };
  for (TTextRun& run : row.Runs) {
    if (!run.Object.empty()) widen(RtfPictureSize(run.Object).Width);
    if (run.IsMark()) continue;
    const TFont font = FontOf(run.Format);
    std::ranges::replace(run.Text, u'\t', u' ');
    for (std::size_t start = 0; start <= run.Text.size();) {
      const std::size_t end = std::min(run.Text.find_first_of(Ends, start), run.Text.size());
      widen(TextWidth(font, std::u16string_view(run.Text).substr(start, std::min(end - start, LongestText))));
      if (end < run.Text.size()) go_to(run.Text[end] == LineBreak ? 0 : cell + 1);
      if (end < run.Text.size() && run.Text[end] != LineBreak) run.Text[end] = '\t';
      start = end + 1;
    }
  }
  return widths;
}

std::vector<TCell> CellsOf(const TRtfRows::TRow& row, TParagraph& paragraph) {
  std::vector<TCell> cells;
  int left = 0;
  SetCellsSideBySide(paragraph);
  for (int width : TakeCells(paragraph)) {
    const std::size_t i = cells.size();
    if (i > MaxTabs) break;
    const int right = std::max(i < row.Edges.size() ? row.Edges[i] : 0, left + 1);
    const bool at_right = i < row.Alignments.size() && row.Alignments[i] == paRight;
    cells.push_back({left, right, width + Gap, at_right});
    left = right;
  }
  return cells;
}

// Where the edges come to stand, with so many eighths of the distances in the file. Longer texts than `longest` wrap.
std::map<int, int> PlacesOf(const std::vector<TCell>& by_edge, int eighths, int longest) {
  std::map<int, int> places{{0, 0}};
  for (const TCell& cell : by_edge) {
    const auto [edge, place] = *places.rbegin();
    int& right = places.try_emplace(cell.Right, place + (cell.Right - edge) * eighths / 8).first->second;
    right = std::max(right, places[cell.Left] + std::min(cell.Width, longest));
  }
  return places;
}

std::map<int, int> PlacesOnPage(const std::vector<TCell>& by_edge) {
  std::map<int, int> places;
  for (const int longest : {PageWidth, PageWidth / 2, PageWidth / 4})
    for (int eighths = 8; eighths >= 0; --eighths) {
      places = PlacesOf(by_edge, eighths, longest);
      if (places.rbegin()->second <= PageWidth) return places;
    }
  return places;
}

// Numbers end where their column's widest text does. Words in the middle of a cell begin with it: without lines around
// them they would belong to no column.
void SetTabs(TParaFormat& format, const std::vector<TCell>& cells, const std::map<int, int>& places) {
  format.Alignment = paLeft;
  format.Tabs.clear(), format.TabKinds.clear();
  for (std::size_t i = 1; i < cells.size(); ++i) {
    const int left = places.at(cells[i].Left), right = std::min(left + cells[i].Width, places.at(cells[i].Right));
    format.Tabs.push_back(cells[i].AtRight ? right - Gap : left);
    format.TabKinds.push_back(cells[i].AtRight ? tkRightTab : tkLeftTab);
  }
  if (std::ranges::count(format.TabKinds, tkLeftTab) == std::ssize(format.TabKinds)) format.TabKinds.clear();
}

}  // namespace

void TRtfRows::Finish(std::vector<TParagraph>& paragraphs) {
  std::vector<std::vector<TCell>> rows;
  std::map<std::pair<int, int>, int> widest;
  for (const TRow& row : rows_) {
    for (const TCell& cell : rows.emplace_back(CellsOf(row, paragraphs[row.Paragraph])))
      widest[{cell.Left, cell.Right}] = std::max(widest[{cell.Left, cell.Right}], cell.Width);
  }
  std::vector<TCell> by_edge;
  for (std::vector<TCell>& cells : rows)
    for (TCell& cell : cells) cell.Width = widest[{cell.Left, cell.Right}], by_edge.push_back(cell);
  std::ranges::sort(by_edge, {}, &TCell::Right);

  const std::map<int, int> places = PlacesOnPage(by_edge);
  for (std::size_t i = 0; i < rows.size(); ++i) SetTabs(paragraphs[rows_[i].Paragraph].Format, rows[i], places);
  rows_.clear();
}
