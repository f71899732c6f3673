// A frame of the grid: cells, what is beside and below them, and the lines. Everything is painted as the grid is now,
// so any part painted alone looks as it does in the whole.
#include <exception>

#include "controls/grid/data_grid.h"
#include "platform/core/meanwhile.h"
#include "platform/graphics/text.h"

namespace {

constexpr int footer_margin = 4;

// Cells of one direction that show between two pixels: their numbers, with where they begin and end.
struct TSpan {
  int cell, from, to;
};

// Walks from pixel 0, fixed cells first, then from the first scrolled one. With extents of 12, 50,
// 50, one fixed cell, a first grid cell of 2 and lines of 1, cell 0 lies from 0 to 12 and cell 2
// from 13 to 63.
std::vector<TSpan> CellsBetween(const TGridAxisDrawInfo& axis, int from, int to) {
  std::vector<TSpan> cells;
  int at = 0;
  for (int cell = 0; at < std::min(to, axis.GridExtent); ++cell) {
    if (cell == axis.FixedCellCount) cell = axis.FirstGridCell;
    if (cell >= static_cast<int>(axis.Extents->size())) break;  // the first one, too, when rows have just gone
    // A hidden cell takes no line either, so its neighbours stand one line apart.
    const int extent = std::max(axis.GetExtent(cell), 0), end = at + extent + (extent ? axis.EffectiveLineWidth : 0);
    if (extent && end > from) cells.push_back({cell, at, at + extent});
    at = end;
  }
  return cells;
}

}  // namespace

void TwwCustomDBGrid::Paint(TCanvas& whole) {
  TCanvas canvas(whole, InnerRect());
  canvas.SetMirrored(UseRightToLeftAlignment());
  // canvas_ points to a local canvas for as long as the frame is painted; the former value must
  // come back before that canvas is gone.
  TMeanwhile painting(canvas_, &canvas);
  paint_options_.BuildBlendImages(RowHeight(0), title_color_);
  // Row -1 stands for no record and fills everything. FillData paints nothing for an ordinary row
  // later and relies on this.
  FillData(canvas, InnerRect(), -1);
  const TUndisturbed still(this, Rearrangements());  // whatever disturbs a frame asks for the next one
  CacheRowSelection();
  OnBeforePaint(this);
  if (still) {
    TCanvas cells(canvas, Mirrored(ClientRect()));
    DrawCells(cells);
  }
  if (still) DrawPad(canvas);
  if (still) DrawRowFocus(canvas);
  if (still) DrawFooter(canvas);
  if (still) DrawDragged(canvas);
  // The border being dragged shows as a bar two pixels wide, over everything painted before.
  if (GridState == gsColSizing) canvas.FillRect({SizingPos - 1, 0, SizingPos + 1, ClientHeight()}, clHighlight);
  if (GridState == gsRowSizing) canvas.FillRect({0, SizingPos - 1, ClientWidth(), SizingPos + 1}, clHighlight);
}

// Without any record: for the first one.
bool TwwCustomDBGrid::HasRowToType() const { return link_.Active() && CanEditGrid() && !options_.Has(dgRowSelect); }

// Makes each record active in turn while its row is painted, as fields and handlers read the
// active one, and goes back to the former at the end. That is why no way out may skip the lines
// after the loops.
void TwwCustomDBGrid::DrawCells(TCanvas& canvas) {
  TMeanwhile painting(canvas_, &canvas);
  TGridDrawInfo info;
  CalcDrawInfo(info);
  const TRect selection = Selection(), clip = canvas.ClipRect();
  const int rows = std::max(link_.RecordCount(), int{HasRowToType()}), active = link_.ActiveRecord();
  // A change of columns stops the painting, but the active record is still put back. A dataset
  // opened anew has other records, and the number kept here means nothing to it.
  const TUndisturbed still(this, Rearrangements()), same_records(this, openings_);
  const int current_row = Row();
  std::exception_ptr error;
  for (const TSpan& row : CellsBetween(info.Vert, clip.Top, clip.Bottom)) {
    if (RecordAt(row.cell) >= rows) break;
    for (const TSpan& col : CellsBetween(info.Horz, clip.Left, clip.Right)) {
      if (!still) break;
      const bool fixed = col.cell < TCustomGrid::FixedCols() || row.cell < TitleOffset();
      const TPoint cell{col.cell, row.cell};
      TGridDrawState state;
      if (fixed) state += {gdFixed};
      if (selection.Contains(cell) && row.cell >= TitleOffset() && col.cell >= IndicatorOffset()) state += {gdSelected};
      if (cell == TPoint{Col(), Row()} && ContainsFocus()) state += {gdFocused};
      TRect rect{col.from, row.from, col.to, row.to};
      if (row.cell >= TitleOffset()) {
        link_.SetActiveRecord(RecordAt(row.cell));
        // A row may be higher than its cells, to hold an open detail: of 120 pixels with a default
        // height of 20, the cell gets 20 and DrawBelowCell the other 100.
        rect.Bottom = std::min(rect.Bottom, rect.Top + DefaultRowHeight());
        if (rect.Bottom < row.to) DrawBelowCell(canvas, {rect.Left, rect.Bottom, rect.Right, row.to}, fixed);
      }
      try {
        DrawCell(canvas, col.cell, row.cell, rect, state);
      } catch (...) {
        // The first error waits until the active record is back in place, and is thrown on from
        // there.
        if (!error) error = std::current_exception();  // the other cells keep their picture
      }
    }
  }
  // Records may have gone during the painting: a former 5 becomes 2 when three are left, and 0
  // when there are none.
  if (same_records || Is(csDestroying)) link_.SetActiveRecord(std::min(active, std::max(link_.RecordCount() - 1, 0)));
  if (same_records && Row() != current_row) SyncCurrentRow();  // a layout in between saw the record being painted
  if (error) std::rethrow_exception(error);
}

// The room that a row has for an open detail.
void TwwCustomDBGrid::DrawBelowCell(TCanvas& canvas, const TRect& rect, bool fixed) {
  if (fixed) {
    FillFixed(canvas, OuterRect(rect), -1, title_color_);
    DrawRaisedCell(canvas, rect, false, false);
  } else if (options_.Has(dgRowLines)) {
    canvas.FillRect({rect.Left, rect.Bottom, OuterRect(rect).Right, rect.Bottom + 1}, line_colors_.DataColor());
  }
}

TRect TwwCustomDBGrid::OuterRect(const TRect& cell) const {
  // Lines lie outside a cell's own rectangle, so each kind of line that is switched on adds one
  // pixel, to the right or below.
  return {cell.Left, cell.Top, cell.Right + options_.Has(dgColLines), cell.Bottom + HasFixedRowLines()};
}

TRect TwwCustomDBGrid::GetCellRectFull(int col, int row) const {
  TRect rect = Mirrored(CellRect(col, row));
  if (rect.Empty()) return rect;
  // The right edge is worked out from the column's width, so a column cut off by the window still
  // gives its true edge. SizeColumnOnDoubleClick compares with that.
  rect.Right = rect.Left + ColWidth(col);
  if (row >= TitleOffset()) rect.Bottom = std::min(rect.Bottom, rect.Top + DefaultRowHeight());
  return rect;
}

// --- Backgrounds -------------------------------------------------------------------------------------------

TColor TwwCustomDBGrid::GetActiveRecordColor() const {
  const TColor color = paint_options_.ActiveRecordColor();
  return color == clNone ? clHighlight : color;
}

bool TwwCustomDBGrid::IsAlternateRow(int data_row, TwwAlternatingRowRegion region) const {
  // With parity_ at 0 the rows 1, 3 and 5 are coloured, with 1 the rows 0, 2 and 4. Row -1, which
  // is no record, stays out.
  return data_row >= 0 && (data_row & 1) != parity_ && paint_options_.AlternatingRowColor() != clNone &&
         paint_options_.AlternatingRowRegions().Has(region);
}

// The part of the grid's picture that belongs behind this place.
void TwwCustomDBGrid::CopyPicture(TCanvas& canvas, const TRect& rect, const TBitmap& picture) {
  canvas.CopyRect(rect, picture, Mirrored(rect.Moved(part_corner_)));
}

void TwwCustomDBGrid::FillData(TCanvas& canvas, const TRect& rect, int data_row) {
  // A picture for alternate rows goes before their colour, yet without a colour set IsAlternateRow
  // is false and the picture does not show either.
  if (IsAlternateRow(data_row, arrDataColumns)) {
    if (const TBitmap* image = paint_options_.AlternatingRowImage()) return CopyPicture(canvas, rect, *image);
    return canvas.FillRect(rect, paint_options_.AlternatingRowColor());
  }
  if (data_row >= 0) return;  // painted before the cells
  canvas.FillRect(rect, Color());
  if (paint_options_.FillsDataCells()) CopyPicture(canvas, rect, *paint_options_.BackgroundCopy());
}

void TwwCustomDBGrid::FillFixed(TCanvas& canvas, const TRect& rect, int data_row, TColor color) {
  if (IsAlternateRow(data_row, arrFixedColumns)) {
    if (const TBitmap* image = paint_options_.AlternatingRowImage()) return CopyPicture(canvas, rect, *image);
    return canvas.FillRect(rect, paint_options_.AlternatingRowColor());
  }
  // A negative row asks for the title's look, which the pad and the room below fixed cells take
  // too; a record's row gets the picture of the fixed columns.
  const TBitmap* image = data_row < 0 ? paint_options_.TitleRowImage() : paint_options_.FixedColumnImage();
  canvas.FillRect(rect, color);
  if (image) CopyPicture(canvas, rect, *image);
}

// What is right of the last column and below the last record.
void TwwCustomDBGrid::DrawPad(TCanvas& canvas) {
  TGridDrawInfo info;
  CalcDrawInfo(info);
  const TRect inner = InnerRect(), client = Mirrored(ClientRect());
  // The columns end at left, and title is the height taken by the title row with its line, or 0
  // without titles.
  const int left = info.Horz.GridBoundary, title = TitleOffset() ? RowHeight(0) + HasFixedRowLines() : 0;
  if (title && pad_style_ != pcsPlain && left < inner.Right) {
    FillFixed(canvas, {left, 0, inner.Right, title}, -1, title_color_);
    if (!hide_lines_) canvas.FillRect({left, title - 1, inner.Right, title}, line_colors_.FixedColor());
  }
  if (pad_style_ == pcsPadHeaderAndData && left < client.Right)
    FillFixed(canvas, {left, title, client.Right, client.Bottom}, -1, title_color_);
  // With a closed dataset there are no rows to paint the fixed columns, so they are filled down to
  // the bottom here and the area below the records is left out.
  if (!link_.Active())
    return FillFixed(canvas, {0, title, std::min(info.Horz.FixedBoundary, client.Right), client.Bottom}, -1,
                     title_color_);
  // The rows end here. The one row for typing the first record counts as well; without it the pad
  // begins right below the titles.
  const int below = link_.RecordCount() > 0 || HasRowToType() ? info.Vert.GridBoundary : title;
  if (pad_style_ != pcsPadHeaderAndData || below >= client.Bottom) return;
  FillFixed(canvas, {0, below, client.Right, client.Bottom}, -1, title_color_);
  if (!hide_lines_) canvas.FillRect({0, below, std::min(left, client.Right), below + 1}, line_colors_.HighlightColor());
}

// A row that is chosen as a whole looks the same with the focus and without it; the frame tells.
void TwwCustomDBGrid::DrawRowFocus(TCanvas& canvas) {
  if (!options_.Has(dgRowSelect) || !Focused() || link_.RecordCount() == 0) return;
  TGridDrawInfo info;
  CalcDrawInfo(info);
  // Only top and bottom are taken from this cell; the frame runs from behind the indicator to the
  // last column or the window's edge, whichever comes first.
  const TRect cell = Mirrored(CellRect(LeftCol(), Row()));
  const int left = IndicatorOffset() ? indicator_width_ + options_.Has(dgColLines) : 0;
  const TRect row{left, cell.Top, std::min(info.Horz.GridBoundary, ClientWidth()), cell.Bottom};
  // The frame has to stand out, so its colour depends on whether the row is painted highlighted.
  const bool marked = IsHighlightCell(0, Row() - TitleOffset(), {gdSelected});
  DrawFocusRect(canvas, row, marked ? clHighlightText : clBtnText);
}

// --- Lines -------------------------------------------------------------------------------------------------

// Behind a cell and below it, and with two colours also at its upper edge.
void TwwCustomDBGrid::DrawLines(TCanvas& canvas, const TwwCustomDrawGridCellInfo& cell, bool single, bool highlight) {
  const TRect& r = cell.Rect;
  const TRect outer = OuterRect(r);
  // With a single colour the lines take the data colour; with two, a dark and a light line make
  // the cell look raised. A highlighted cell gets no light line.
  const TColor dark = single ? line_colors_.DataColor() : line_colors_.ShadowColor();
  if (options_.Has(dgRowLines) && cell.DrawBottomLine)
    canvas.FillRect({r.Left, r.Bottom, outer.Right, r.Bottom + 1}, dark);
  if (options_.Has(dgRowLines) && !single && !highlight && cell.DrawTopHighlight)
    canvas.FillRect({r.Left, r.Top, outer.Right, r.Top + 1}, line_colors_.HighlightColor());
  if (!options_.Has(dgColLines) || hide_lines_) return;
  // Runs down through the pixel of the bottom line, so that the two meet in the corner.
  canvas.FillRect({r.Right, r.Top, r.Right + 1, outer.Bottom}, dark);
  if (!single && !highlight) canvas.FillRect({r.Left, r.Top, r.Left + 1, r.Bottom}, line_colors_.HighlightColor());
}

void TwwCustomDBGrid::DrawRaisedCell(TCanvas& canvas, const TRect& rect, bool pressed, bool top, bool bottom) {
  // A pressed title shows its frame even where lines are hidden, for the frame is what shows the
  // press.
  if (hide_lines_ && !pressed) return;
  const TRect r = OuterRect(rect);
  const TColor dark = line_colors_.FixedColor(), light = line_colors_.HighlightColor();
  if (TitleOffset() == 0 || rect.Top > 0) {  // beside the data some lines may be missing
    // The two options take away lines across and down separately. Light lines stop a pixel short
    // where a dark one will take the corner, and reach the edge if that one is missing.
    const bool across = !options_.Has(dgRowLinesDisableFixed), down = !options_.Has(dgColLinesDisableFixed);
    if (across && top) canvas.FillRect({r.Left, r.Top, r.Right - down, r.Top + 1}, light);
    if (down) canvas.FillRect({r.Left, r.Top, r.Left + 1, r.Bottom - across}, light);
    if (down) canvas.FillRect({r.Right - 1, r.Top, r.Right, r.Bottom}, dark);
    if (across && bottom && !options_.Has(dgHideBottomDataLine))
      canvas.FillRect({r.Left, r.Bottom - 1, r.Right, r.Bottom}, dark);
    return;
  }
  // In the title a press turns the upper and left lines dark, which makes the cell look sunk.
  canvas.FillRect({r.Left, r.Top, r.Right - 1, r.Top + 1}, pressed ? dark : light);
  canvas.FillRect({r.Left, r.Top, r.Left + 1, r.Bottom - 1}, pressed ? dark : light);
  canvas.FillRect({r.Right - 1, r.Top, r.Right, r.Bottom}, dark);
  canvas.FillRect({r.Left, r.Bottom - 1, r.Right, r.Bottom}, dark);
}

// --- Footer ------------------------------------------------------------------------------------------------

int TwwCustomDBGrid::GetFooterBandHeight() const {
  if (!options_.Has(dgShowFooter)) return 0;
  // A footer_height_ of 0 means a height by the font: 13 and 6 make 19, and cells with an edge add
  // 2 for 21.
  return (footer_height_ ? footer_height_ : FontMetrics(const_cast<TwwCustomDBGrid*>(this)->Font()).Height + 6) +
         (options_.Has(dgFooter3DCells) ? 2 : 0);
}

TRect TwwCustomDBGrid::FooterRect() const {
  const TRect inner = InnerRect();
  return {0, std::max(inner.Bottom - GetFooterBandHeight(), 0), inner.Right, inner.Bottom};
}

void TwwCustomDBGrid::DrawFooter(TCanvas& canvas) {
  TRect band = FooterRect();
  if (!options_.Has(dgShowFooter) || !canvas.Visible(band)) return;
  TGridDrawInfo info;
  CalcDrawInfo(info);
  // A plain pad leaves the room right of the last column alone, and the footer ends with the
  // columns too.
  if (pad_style_ == pcsPlain) band.Right = std::min(band.Right, info.Horz.GridBoundary);
  canvas.FillRect(band, footer_color_);
  canvas.FillRect({band.Left, band.Top, band.Right, band.Top + 1}, line_colors_.ShadowColor());
  canvas.FillRect({band.Left, band.Bottom - 1, band.Right, band.Bottom}, line_colors_.ShadowColor());
  if (!link_.Active()) return;
  const TUndisturbed still(this, Rearrangements());
  for (const TSpan& col : CellsBetween(info.Horz, 0, ClientWidth())) {
    // The indicator has no footer cell. Once a handler has changed the columns, the rest are
    // skipped, since their numbers may mean other columns now.
    if (col.cell < IndicatorOffset() || !still) continue;
    // One pixel is left above and below for the band's own lines.
    const TRect rect{col.from, band.Top + 1, std::min(col.to, band.Right), band.Bottom - 1};
    DrawFooterCell(canvas, col.cell - IndicatorOffset(), rect);
  }
}

void TwwCustomDBGrid::DrawFooterCell(TCanvas& canvas, int data_col, const TRect& rect) {
  const std::string text = GetColumn(data_col).FooterValue();
  TField* field = Fields(data_col);
  const TAlignment alignment = GetCellAlignment(data_col);
  bool standard = true;
  canvas.Font = Font();
  if (!Enabled()) canvas.Font.SetColor(clGrayText);
  // Font and brush are set before the handler runs, so that it can change them and leave the
  // drawing to the code below.
  canvas.Brush = {footer_cell_color_};
  OnDrawFooterCell(this, canvas, rect, field, text, standard);
  if (!standard || text.empty()) return;
  // Compared as plain RGB, as a system colour and a fixed one may be the same on the screen. Where
  // they are, the band's own background is enough.
  if (ColorToRGB(canvas.Brush.Color) != ColorToRGB(footer_color_)) canvas.FillRect(rect, canvas.Brush.Color);
  if (options_.Has(dgFooter3DCells)) DrawEdge(canvas, rect.Shrunk(1), edSunkenOuter);
  TTextFlags flags{tfNoPrefix, tfExpandTabs};
  // Text wraps only where two lines fit: with a font 13 high, from a height of 26 on.
  flags += {rect.Height() < 2 * FontMetrics(canvas.Font).Height ? tfSingleLine : tfWordBreak};
  if (alignment == taRightJustify) flags += {tfRight};
  if (alignment == taCenter) flags += {tfCenter};
  TRect place{rect.Left + footer_margin, rect.Top, rect.Right - 2, rect.Bottom};
  // Centres the text by its measured height: 13 in a cell of 30 starts 8 lower. Text higher than
  // its cell starts at the top, so its beginning can be read.
  place.Top += std::max((rect.Height() - CalcText(canvas.Font, text, place.Width(), flags).Height) / 2, 0);
  DrawText(canvas, text, place, flags);
}
