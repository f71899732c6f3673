// A frame: cells, what is beside and below them, and the lines.
#include "controls/grid/grid_painter.h"

#include <exception>

#include "controls/grid/pressed_title.h"
#include "platform/core/meanwhile.h"
#include "platform/graphics/text.h"

namespace {

// Paints one frame in layers: the ground under all data, then the cells, then what lies beside and
// below them, the row's focus frame, the footer and a title being dragged. Each layer works out
// its geometry afresh from CalcDrawInfo, and CellsBetween turns that into the cells to visit.
// While cells are painted, the data link's active record is moved from row to row and put back at
// the end. Handlers run in between and may rearrange the grid, so a TUndisturbed guard is asked
// before the next layer starts.
constexpr int FooterMargin = 4;

// Cells of one direction that show between two pixels: their numbers, with where they begin and end.
struct TSpan {
  // To is the first pixel after the cell, where its line is drawn when there is one; the line
  // itself is not counted in the cell.
  int Cell, From, To;
};

// Walks from pixel 0, adding up extents and lines. With one fixed cell, FirstGridCell 5, extents
// of 10 and lines of 1, cell 0 is 0 to 10 and cell 5 is 11 to 21. For a range that begins at 11
// cell 0 is left out, as its end with the line is 11.
std::vector<TSpan> CellsBetween(const TGridAxisDrawInfo& axis, int from, int to) {
  std::vector<TSpan> cells;
  int at = 0;
  for (int cell = 0; at < std::min(to, axis.GridExtent); ++cell) {
    // After the fixed cells the count jumps to the first cell that is scrolled into view, while
    // the pixel position runs on.
    if (cell == axis.FixedCellCount) cell = axis.FirstGridCell;
    if (cell >= static_cast<int>(axis.Extents->size())) break;  // the first one, too, when rows have just gone
    // A hidden cell, with an extent of zero or less, takes no room for a line either.
    const int extent = std::max(axis.GetExtent(cell), 0), end = at + extent + (extent ? axis.EffectiveLineWidth : 0);
    // The test uses the end with the line, so a cell is also painted when its line alone lies in
    // the range.
    if (extent && end > from) cells.push_back({cell, at, at + extent});
    at = end;
  }
  return cells;
}

}  // namespace

void TwwCustomDBGrid::TPainter::Paint(TCanvas& whole) {
  // The order of the steps below matters, as each layer paints over the one before it.
  TCanvas canvas(whole, grid_.InnerRect());
  canvas.SetMirrored(grid_.UseRightToLeftAlignment());
  TMeanwhile painting(canvas_, &canvas);
  grid_.PaintOptions().BuildBlendImages(grid_.RowHeight(0), grid_.TitleColor());
  // Row -1 asks for the plain ground. DrawCells relies on it: FillData paints nothing for a data
  // row that is neither alternate nor coloured.
  FillData(canvas, grid_.InnerRect(), -1);
  // The guard is taken before the selection is cached and OnBeforePaint runs, so a change made
  // there already stops the layers that follow.
  const TUndisturbed still(&grid_, grid_.Rearrangements());  // whatever disturbs a frame asks for the next one
  grid_.CacheRowSelection();
  grid_.OnBeforePaint(&grid_);
  if (still) {
    // The cells get a canvas of the client area, while the pad, row focus and footer use the wider
    // one. ClientRect is mirrored first because this canvas is.
    TCanvas cells(canvas, grid_.Mirrored(grid_.ClientRect()));
    DrawCells(cells);
  }
  if (still) DrawPad(canvas);
  if (still) DrawRowFocus(canvas);
  if (still) DrawFooter(canvas);
  if (still) grid_.pressed_title_->DrawDragged(canvas);
  // The sizing line is two pixels wide: at position 100 it covers pixels 99 and 100.
  if (grid_.GridState == gsColSizing)
    canvas.FillRect({grid_.SizingPos - 1, 0, grid_.SizingPos + 1, grid_.ClientHeight()}, clHighlight);
  if (grid_.GridState == gsRowSizing)
    canvas.FillRect({0, grid_.SizingPos - 1, grid_.ClientWidth(), grid_.SizingPos + 1}, clHighlight);
}

// Where there are no records, a row stands ready for the first one that is typed.
bool TwwCustomDBGrid::TPainter::HasRowToType() const {
  return grid_.link_.Active() && grid_.CanEditGrid() && !grid_.Options().Has(dgRowSelect);
}

// Visits the cells that touch the clip rectangle, row by row. Fields give the values of the link's
// active record, so that record is moved to the row before its cells are drawn.
void TwwCustomDBGrid::TPainter::DrawCells(TCanvas& canvas) {
  TMeanwhile painting(canvas_, &canvas);
  TGridDrawInfo info;
  grid_.CalcDrawInfo(info);
  const TRect selection = grid_.Selection(), clip = canvas.ClipRect();
  // An empty dataset still counts one row when a first record can be typed into it.
  const int rows = std::max(grid_.link_.RecordCount(), int{HasRowToType()}), active = grid_.link_.ActiveRecord();
  // There are two guards, as a changed layout ends the painting of cells, but only newly opened
  // records make the saved active record meaningless.
  const TUndisturbed still(&grid_, grid_.Rearrangements()), same_records(&grid_, grid_.openings_);
  const int current_row = grid_.Row();
  std::exception_ptr error;
  for (const TSpan& row : CellsBetween(info.Vert, clip.Top, clip.Bottom)) {
    // Rows come from top to bottom, so the first one past the last record ends the loop.
    if (grid_.RecordAt(row.Cell) >= rows) break;
    for (const TSpan& col : CellsBetween(info.Horz, clip.Left, clip.Right)) {
      // This leaves the inner loop only; the rows that remain stop at their first cell in the same
      // way.
      if (!still) break;
      const bool fixed = col.Cell < grid_.TCustomGrid::FixedCols() || row.Cell < grid_.TitleOffset();
      const TPoint cell{col.Cell, row.Cell};
      TGridDrawState state;
      if (fixed) state += {gdFixed};
      // Titles and indicators are never marked as selected, even where the selection rectangle
      // covers them.
      if (selection.Contains(cell) && row.Cell >= grid_.TitleOffset() && col.Cell >= grid_.IndicatorOffset())
        state += {gdSelected};
      if (cell == TPoint{grid_.Col(), grid_.Row()} && grid_.ContainsFocus()) state += {gdFocused};
      TRect rect{col.From, row.From, col.To, row.To};
      if (row.Cell >= grid_.TitleOffset()) {
        grid_.link_.SetActiveRecord(grid_.RecordAt(row.Cell));
        // Contents keep the default height in a taller row. With a default of 20, a row from 40 to
        // 100 has its cells from 40 to 60, and DrawBelowCell gets 60 to 100.
        rect.Bottom = std::min(rect.Bottom, rect.Top + grid_.DefaultRowHeight());
        if (rect.Bottom < row.To) DrawBelowCell(canvas, {rect.Left, rect.Bottom, rect.Right, row.To}, fixed);
      }
      try {
        grid_.DrawCell(canvas, col.Cell, row.Cell, rect, state);
      } catch (...) {
        if (!error) error = std::current_exception();  // the other cells keep their picture
      }
    }
  }
  // Puts the active record back, within the records there are now: 7 becomes 4 when five are left,
  // and 0 when there are none.
  if (same_records || grid_.Is(csDestroying))
    grid_.link_.SetActiveRecord(std::min(active, std::max(grid_.link_.RecordCount() - 1, 0)));
  if (same_records && grid_.Row() != current_row)
    grid_.SyncCurrentRow();  // a layout in between saw the record being painted
  // The first error goes on only now, after the active record is back in its place.
  if (error) std::rethrow_exception(error);
}

// The room that a row has for an open detail.
void TwwCustomDBGrid::TPainter::DrawBelowCell(TCanvas& canvas, const TRect& rect, bool fixed) {
  if (fixed) {
    // Row -1 gives this room the look of a title, so that it does not alternate with the rows.
    FillFixed(canvas, OuterRect(rect), -1, grid_.TitleColor());
    // The light upper edge is left out, so that the room joins the cell above it.
    DrawRaisedCell(canvas, rect, false, false);
  } else if (grid_.Options().Has(dgRowLines)) {
    canvas.FillRect({rect.Left, rect.Bottom, OuterRect(rect).Right, rect.Bottom + 1}, grid_.LineColors().DataColor());
  }
}

TRect TwwCustomDBGrid::TPainter::OuterRect(const TRect& cell) const {
  // An option that is set counts as 1: a cell from 10 to 60 across reaches to 61 with column
  // lines.
  return {cell.Left, cell.Top, cell.Right + grid_.Options().Has(dgColLines), cell.Bottom + grid_.HasFixedRowLines()};
}

// --- Backgrounds -------------------------------------------------------------------------------------------

bool TwwCustomDBGrid::TPainter::IsAlternateRow(int data_row, TwwAlternatingRowRegion region) const {
  // With parity_ 0 the rows 1, 3, 5 are the alternate ones, with parity_ 1 the rows 0, 2, 4. A
  // colour of clNone turns off the alternating picture as well, since the fill functions ask here
  // first.
  return data_row >= 0 && (data_row & 1) != grid_.parity_ && grid_.PaintOptions().AlternatingRowColor() != clNone &&
         grid_.PaintOptions().AlternatingRowRegions().Has(region);
}

// The part of the grid's picture that belongs behind this place.
void TwwCustomDBGrid::TPainter::CopyPicture(TCanvas& canvas, const TRect& rect, const TBitmap& picture) {
  // The rectangle is moved back to the grid's own coordinates before the picture is read. In a
  // part whose corner is at 100, pixels 0 to 50 take the picture from 100 to 150, so neighbouring
  // parts join without a seam.
  canvas.CopyRect(rect, picture, grid_.Mirrored(rect.Moved(part_corner_)));
}

void TwwCustomDBGrid::TPainter::FillData(TCanvas& canvas, const TRect& rect, int data_row) {
  if (IsAlternateRow(data_row, arrDataColumns)) {
    if (const TBitmap* image = grid_.PaintOptions().AlternatingRowImage()) return CopyPicture(canvas, rect, *image);
    return canvas.FillRect(rect, grid_.PaintOptions().AlternatingRowColor());
  }
  if (data_row >= 0) return;  // painted before the cells
  canvas.FillRect(rect, grid_.Color());
  if (grid_.PaintOptions().FillsDataCells()) CopyPicture(canvas, rect, *grid_.PaintOptions().BackgroundCopy());
}

// An alternate row takes precedence over the given colour; otherwise the colour goes under the
// picture of the titles or of the fixed columns.
void TwwCustomDBGrid::TPainter::FillFixed(TCanvas& canvas, const TRect& rect, int data_row, TColor color) {
  if (IsAlternateRow(data_row, arrFixedColumns)) {
    if (const TBitmap* image = grid_.PaintOptions().AlternatingRowImage()) return CopyPicture(canvas, rect, *image);
    return canvas.FillRect(rect, grid_.PaintOptions().AlternatingRowColor());
  }
  const TBitmap* image = data_row < 0 ? grid_.PaintOptions().TitleRowImage() : grid_.PaintOptions().FixedColumnImage();
  canvas.FillRect(rect, color);
  if (image) CopyPicture(canvas, rect, *image);
}

// What is right of the last column and below the last record.
void TwwCustomDBGrid::TPainter::DrawPad(TCanvas& canvas) {
  TGridDrawInfo info;
  grid_.CalcDrawInfo(info);
  const TRect inner = grid_.InnerRect(), client = grid_.Mirrored(grid_.ClientRect());
  // The height of the title row with its line, or 0 without titles, which lets the pad begin at
  // the top.
  const int left = info.Horz.GridBoundary,
            title = grid_.TitleOffset() ? grid_.RowHeight(0) + grid_.HasFixedRowLines() : 0;
  // The title's strip runs on to the inner edge, past the client area where the data part of the
  // pad ends.
  if (title && grid_.PadColumnStyle() != pcsPlain && left < inner.Right) {
    FillFixed(canvas, {left, 0, inner.Right, title}, -1, grid_.TitleColor());
    if (!grid_.HideAllLines()) canvas.FillRect({left, title - 1, inner.Right, title}, grid_.LineColors().FixedColor());
  }
  if (grid_.PadColumnStyle() == pcsPadHeaderAndData && left < client.Right)
    FillFixed(canvas, {left, title, client.Right, client.Bottom}, -1, grid_.TitleColor());
  // While the dataset is closed no data rows are there to paint the fixed columns, so they are
  // filled here down to the bottom.
  if (!grid_.link_.Active())
    return FillFixed(canvas, {0, title, std::min(info.Horz.FixedBoundary, client.Right), client.Bottom}, -1,
                     grid_.TitleColor());
  // Without any row the pad begins right under the titles, not at the grid's boundary.
  const int below = grid_.link_.RecordCount() > 0 || HasRowToType() ? info.Vert.GridBoundary : title;
  if (grid_.PadColumnStyle() != pcsPadHeaderAndData || below >= client.Bottom) return;
  FillFixed(canvas, {0, below, client.Right, client.Bottom}, -1, grid_.TitleColor());
  if (!grid_.HideAllLines())
    canvas.FillRect({0, below, std::min(left, client.Right), below + 1}, grid_.LineColors().HighlightColor());
}

// A row that is chosen as a whole looks the same with the focus and without it; the frame tells.
void TwwCustomDBGrid::TPainter::DrawRowFocus(TCanvas& canvas) {
  if (!grid_.Options().Has(dgRowSelect) || !grid_.Focused() || grid_.link_.RecordCount() == 0) return;
  TGridDrawInfo info;
  grid_.CalcDrawInfo(info);
  // Only Top and Bottom of this rectangle are used; the frame's sides come from the indicator and
  // the last column.
  const TRect cell = grid_.Mirrored(grid_.CellRect(grid_.LeftCol(), grid_.Row()));
  const int left = grid_.IndicatorOffset() ? grid_.IndicatorWidth() + grid_.Options().Has(dgColLines) : 0;
  const TRect row{left, cell.Top, std::min(info.Horz.GridBoundary, grid_.ClientWidth()), cell.Bottom};
  const bool marked = grid_.IsHighlightCell(0, grid_.Row() - grid_.TitleOffset(), {gdSelected});
  DrawFocusRect(canvas, row, marked ? clHighlightText : clBtnText);
}

// --- Lines -------------------------------------------------------------------------------------------------

// Behind a cell and below it, and with two colours also at its upper edge.
void TwwCustomDBGrid::TPainter::DrawLines(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool single,
                                          bool highlight) {
  const TRect& r = cell.Rect;
  const TRect outer = OuterRect(r);
  // Single lines have one colour. Otherwise a dark line after the cell and a light one at its near
  // edge make it look raised.
  const TColor dark = single ? grid_.LineColors().DataColor() : grid_.LineColors().ShadowColor();
  if (grid_.Options().Has(dgRowLines) && cell.DrawBottomLine)
    canvas.FillRect({r.Left, r.Bottom, outer.Right, r.Bottom + 1}, dark);
  if (grid_.Options().Has(dgRowLines) && !single && !highlight && cell.DrawTopHighlight)
    canvas.FillRect({r.Left, r.Top, outer.Right, r.Top + 1}, grid_.LineColors().HighlightColor());
  if (!grid_.Options().Has(dgColLines) || grid_.HideAllLines()) return;
  // Reaches down through the row line, so that the corner between the two lines is filled too.
  canvas.FillRect({r.Right, r.Top, r.Right + 1, outer.Bottom}, dark);
  if (!single && !highlight)
    canvas.FillRect({r.Left, r.Top, r.Left + 1, r.Bottom}, grid_.LineColors().HighlightColor());
}

void TwwCustomDBGrid::TPainter::DrawRaisedCell(TCanvas& canvas, const TRect& rect, bool pressed, bool top,
                                               bool bottom) {
  // A pressed title is drawn even when lines are hidden, or the press would not show.
  if (grid_.HideAllLines() && !pressed) return;
  const TRect r = OuterRect(rect);
  const TColor dark = grid_.LineColors().FixedColor(), light = grid_.LineColors().HighlightColor();
  if (grid_.TitleOffset() == 0 || rect.Top > 0) {  // beside the data some lines may be missing
    const bool across = !grid_.Options().Has(dgRowLinesDisableFixed),
               down = !grid_.Options().Has(dgColLinesDisableFixed);
    // The last pixel is left to the dark line at the right, when there is one.
    if (across && top) canvas.FillRect({r.Left, r.Top, r.Right - down, r.Top + 1}, light);
    if (down) canvas.FillRect({r.Left, r.Top, r.Left + 1, r.Bottom - across}, light);
    if (down) canvas.FillRect({r.Right - 1, r.Top, r.Right, r.Bottom}, dark);
    if (across && bottom && !grid_.Options().Has(dgHideBottomDataLine))
      canvas.FillRect({r.Left, r.Bottom - 1, r.Right, r.Bottom}, dark);
    return;
  }
  // When pressed, the upper and left edges turn dark as well, so the title looks sunk in.
  canvas.FillRect({r.Left, r.Top, r.Right - 1, r.Top + 1}, pressed ? dark : light);
  canvas.FillRect({r.Left, r.Top, r.Left + 1, r.Bottom - 1}, pressed ? dark : light);
  canvas.FillRect({r.Right - 1, r.Top, r.Right, r.Bottom}, dark);
  canvas.FillRect({r.Left, r.Bottom - 1, r.Right, r.Bottom}, dark);
}

// --- Footer ------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::TPainter::DrawFooter(TCanvas& canvas) {
  TRect band = grid_.FooterRect();
  if (!grid_.Options().Has(dgShowFooter) || !canvas.Visible(band)) return;
  TGridDrawInfo info;
  grid_.CalcDrawInfo(info);
  // Without a pad the footer ends where the last column ends.
  if (grid_.PadColumnStyle() == pcsPlain) band.Right = std::min(band.Right, info.Horz.GridBoundary);
  canvas.FillRect(band, grid_.FooterColor());
  canvas.FillRect({band.Left, band.Top, band.Right, band.Top + 1}, grid_.LineColors().ShadowColor());
  canvas.FillRect({band.Left, band.Bottom - 1, band.Right, band.Bottom}, grid_.LineColors().ShadowColor());
  // The empty band is painted for a closed dataset too; only the cells need open fields.
  if (!grid_.link_.Active()) return;
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  for (const TSpan& col : CellsBetween(info.Horz, 0, grid_.ClientWidth())) {
    if (col.Cell < grid_.IndicatorOffset() || !still) continue;
    // One pixel is kept free above and below for the band's two lines.
    const TRect rect{col.From, band.Top + 1, std::min(col.To, band.Right), band.Bottom - 1};
    DrawFooterCell(canvas, col.Cell - grid_.IndicatorOffset(), rect);
  }
}

void TwwCustomDBGrid::TPainter::DrawFooterCell(TCanvas& canvas, int data_col, const TRect& rect) {
  const std::string text = grid_.GetColumn(data_col).FooterValue();
  TField* field = grid_.Fields(data_col);
  const TAlignment alignment = grid_.GetCellAlignment(data_col);
  bool standard = true;
  // Font and brush are set before the handler runs, and read again afterwards, so what it changes
  // in them counts.
  canvas.Font = grid_.Font();
  if (!grid_.Enabled()) canvas.Font.SetColor(clGrayText);
  canvas.Brush = {grid_.FooterCellColor()};
  grid_.OnDrawFooterCell(&grid_, canvas, rect, field, text, standard);
  if (!standard || text.empty()) return;
  // The band already has the footer's colour. Both are compared as RGB, since a system colour and
  // a plain one may look the same.
  if (ColorToRGB(canvas.Brush.Color) != ColorToRGB(grid_.FooterColor())) canvas.FillRect(rect, canvas.Brush.Color);
  if (grid_.Options().Has(dgFooter3DCells)) DrawEdge(canvas, rect.Shrunk(1), edSunkenOuter);
  TTextFlags flags{tfNoPrefix, tfExpandTabs, tfEndEllipsis};
  // Text wraps only where two lines fit: with a font 16 high, a cell of 31 stays on one line and
  // one of 32 wraps.
  flags += {rect.Height() < 2 * FontMetrics(canvas.Font).Height ? tfSingleLine : tfWordBreak};
  if (alignment == taRightJustify) flags += {tfRight};
  if (alignment == taCenter) flags += {tfCenter};
  TRect place{rect.Left + FooterMargin, rect.Top, rect.Right - 2, rect.Bottom};
  // Centres the text vertically: 16 in a cell of 30 begins 7 lower. Text too tall for the cell
  // begins at its top.
  place.Top += std::max((rect.Height() - CalcText(canvas.Font, text, place.Width(), flags).Height) / 2, 0);
  DrawText(canvas, text, place, flags);
}
