// Clicks, borders that are dragged, and links.
#include "controls/grid/cell_hint.h"
#include "controls/grid/grid_keys.h"
#include "controls/grid/grid_notices.h"
#include "controls/grid/grid_proportions.h"
#include "controls/grid/pressed_title.h"
#include "controls/services/string_routines.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"
#include "platform/ui/shell.h"

// --- Pressing ----------------------------------------------------------------------------------------------

// The second press belongs to the cell that the first one has chosen, also where that has moved from below the mouse.
void TwwCustomDBGrid::DblClick() {
  // The second press of a double click never gets past the start of MouseDown, so a column border
  // is looked for here. If a column was sized, the base class does not hear of the double click.
  if (!AcquireFocus() || SizeColumnOnDoubleClick(ScreenToClient(CursorPos()))) return;
  if (!Is(csDestroying)) inherited::DblClick();
}

void TwwCustomDBGrid::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  HideCellHint();
  if (button == mbLeft && shift.Has(ssDouble)) return;  // dealt with
  // Stays -1 unless ClickCell gets to the record, so a refused click leaves no column behind.
  clicked_col_ = -1;
  // A press on a border goes straight to the base class, which does the dragging; no title is
  // pressed and no cell chosen.
  if (button == mbLeft && Sizing(x, y)) {
    UpdateData();
    return inherited::MouseDown(button, shift, x, y);
  }
  const TBookmark record = RecordInRow(MouseCoord(x, y).Y);  // what ends elsewhere with the focus may move the rows
  if (!AcquireFocus() || Is(csDestroying)) return;
  const TPoint at{x, y}, cell = MouseCoord(x, y);
  // Without records there is still one row to click if the first record can be typed into it.
  const bool has_row = link_.RecordCount() > 0 || (CanEditGrid() && !options_.Has(dgRowSelect));
  if (cell.Y >= 0 && cell.Y < TitleOffset()) {
    if (button == mbLeft && cell.X >= IndicatorOffset()) pressed_title_->Press(cell, at);
  } else if (cell.Y >= 0 && link_.Active() && has_row) {
    ClickCell(cell, record, button, shift, at);
  }
  // The base grid's own MouseDown is passed over, as it would choose a cell a second time after
  // ClickCell has done so.
  if (!Is(csDestroying)) TWinControl::MouseDown(button, shift, x, y);
}

// What was clicked becomes current, whatever ends with the click and moves the rows.
void TwwCustomDBGrid::ClickCell(TPoint cell, const TBookmark& record, TMouseButton button, TShiftState shift,
                                TPoint at) {
  const TUndisturbed still(this, Rearrangements());
  const TPoint before{Col(), Row()};
  const int clicked_row = cell.Y;
  const auto corner = [&](int row) {
    const TRect place = CellRect(cell.X, row);
    return TPoint{UseRightToLeftAlignment() ? place.Right : place.Left, place.Top};
  };
  // Where in its cell the mouse was pressed. With the cell's corner at (100, 40), a click at (103,
  // 45) is (3, 5) inside; if the record ends up in a row that begins at 20, the handlers get (103,
  // 25).
  const TPoint inside = at - corner(clicked_row);
  // The record may have moved to another row, or out of view. The latter gives -1, which differs
  // from the current row, so that GoToRecord is asked to bring it back.
  cell.Y = RowOfRecord(record, clicked_row).value_or(-1);
  const bool same = cell == before, other_row = cell.Y != before.Y, moved = !same && cell.X >= IndicatorOffset();
  // A click on the cell that was current already opens its editor, while the first click on
  // another cell just goes there.
  if (same && button == mbLeft && CanEditGrid() && !UsesCellControl(cell.X, cell.Y)) ShowCellEditor();
  bool arrived = true;
  {
    // Column and record change one after the other, and OnCellChanged has to wait for both. The
    // hold must end with this block, or the DoCellChanged below would stay silent too.
    const TMeanwhile hold(notices_->HoldCells, true);
    const bool fixed = cell.X < TCustomGrid::FixedCols();
    if (!options_.Has(dgRowSelect) && cell.X >= IndicatorOffset() && (!fixed || options_.Has(dgFixedEditable)))
      GoToDataCol(cell.X - IndicatorOffset(), !other_row);
    if (other_row && still) arrived = GoToRecord(record, clicked_row);
  }
  if (still) {
    if (arrived) clicked_col_ = cell.X;
    at = corner(Row()) + inside;
    cell.Y = Row();
  }
  if (moved || other_row) DoCellChanged();
  if (!arrived) return;
  const int data_col = cell.X - IndicatorOffset();
  if (still) SelectByClick(data_col, button, shift);
  // A click on the indicator may select the record but is no click on a cell.
  if (!still || data_col < 0) return;
  if (button == mbLeft && GetColumn(data_col).ControlKind() == "URL-Link") OpenLinkCell(data_col);
  if (still) CellClicked(cell, button, shift, at, !same);
}

void TwwCustomDBGrid::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  // Noted before the base class ends the dragging, for by then neither the state nor the index
  // tells what was dragged.
  const TGridState state = GridState;
  const int sized = SizingIndex;
  const TUndisturbed still(this, Rearrangements());
  {
    const bool column = state == gsColSizing && button == mbLeft;
    const TProportions::TBorder dragged{sized, column ? ColWidth(sized) : 0};
    // While the base class applies the new width, the proportions can see which border was dragged
    // and how wide its column was before.
    const TMeanwhile border(proportions_->Border, column ? dragged : TProportions::TBorder());
    inherited::MouseUp(button, shift, x, y);
  }
  if (button != mbLeft || !still) return;
  if (state == gsColSizing) OnColWidthChanged(this, sized);
  if (state == gsRowSizing && sized < RowCount()) RowSized(sized);
  pressed_title_->Release({x, y});
}

void TwwCustomDBGrid::CancelMode(TControl* sender) {
  inherited::CancelMode(sender);
  // A press on one of the grid's own controls leaves the title pressed.
  if (!sender || !ContainsControl(sender)) pressed_title_->Cancel();
}

// --- Sizing ------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::CalcSizingState(int x, int y, TGridState& state, int& index, int& position, int& offset) const {
  inherited::CalcSizingState(x, y, state, index, position, offset);
  if (state == gsRowSizing && index < TitleOffset()) state = gsNormal;  // what is sized there would be the records
  if (state != gsColSizing) return;
  const int data_col = index - IndicatorOffset();
  const bool fixed = index < TCustomGrid::FixedCols();
  const std::string group = GroupOf(data_col);
  // In the upper half of the title row a common title runs across its columns, so there is no
  // border to drag between them. With a row 40 high that holds for y below 20; from 20 on the
  // border can be dragged.
  const bool inside_group = !group.empty() && GroupOf(data_col + 1) == group && y < RowHeight(0) / 2;
  const bool fills = UseProportionalColResize() && index == ColCount() - 1;
  if (data_col < 0 || fills || (fixed && !options_.Has(dgFixedResizable)) || inside_group) state = gsNormal;
}

// One row was dragged to another height; all take it, as a percentage that stays with other fonts.
void TwwCustomDBGrid::RowSized(int row) {
  const int natural = FontMetrics(Font()).Height + 2 + HasFixedRowLines();
  // A row may not outgrow the room below the titles: 300 pixels inside and a title of 20 leave
  // 279.
  const int high = std::min(RowHeight(row), ClientHeight() - (TitleOffset() ? RowHeight(0) : 0) - 1);
  // With a natural height of 16, a row dragged to 32 gives 200 percent.
  row_height_percent_ = std::max(high * 100 / natural, least_row_height_percent_);
  LayoutChanged();
}

bool TwwCustomDBGrid::SizeColumnOnDoubleClick(TPoint at) {
  // The place is moved 5 pixels back, so that a click just past a border still means the column
  // before it. With the right edge at 100, a click at 103 counts as 98 and sizes the column; one
  // at 96 counts as 91, which is below 92, and does not.
  const TPoint before = Mirrored(at) - TPoint{5, 0}, there = Mirrored(before), cell = MouseCoord(there.X, there.Y);
  if (!options_.Has(dgDblClickColSizing) || cell.X < IndicatorOffset() || cell.Y != 0 || !TitleOffset()) return false;
  if (before.X < GetCellRectFull(cell.X, 0).Right - 8) return false;
  AutoSizeColumn(cell.X - IndicatorOffset());
  return true;
}

// --- Links -------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::SplitURLLink(const std::string& value, std::string& text, std::string& link) const {
  // "Shop#page" shows Shop and opens page; "page" alone, or "page#", is both text and link.
  const auto parts = Split(value, '#');
  text = parts[0];
  link = parts.size() > 1 && !parts[1].empty() ? std::string(parts[1]) : text;
}

// Pages and letters only: a cell that names a program never starts it.
void TwwCustomDBGrid::OpenLinkCell(int data_col) {
  TField* field = Fields(data_col);
  if (!field) return;
  std::string text, link;
  SplitURLLink(field->AsString(), text, link);
  // The handler may open the link itself and clear this; the link is tested after it has run.
  bool standard = true;
  DoURLOpen(link, field, standard);
  if (!standard || link.empty()) return;
  if (IsBareMailAddress(link)) link = "MailTo:" + link;
  TBusyCursor busy;
  OpenLink(link);
}

void TwwCustomDBGrid::TrackLink(TPoint cell) {
  const bool link = cell.Y >= TitleOffset() && cell.X >= IndicatorOffset() && link_.Active() &&
                    RecordAt(cell.Y) < link_.RecordCount() &&
                    GetColumn(cell.X - IndicatorOffset()).ControlKind() == "URL-Link";
  const TPoint now = link ? cell : TPoint{-1, -1};
  if (now == link_cell_) return;
  // The cell that was left and the one that was reached both change their look. Columns or rows
  // may have gone meanwhile, hence the bounds.
  const TPoint before = std::exchange(link_cell_, now);
  for (const TPoint& one : {before, now})
    if (one.X >= 0 && one.X < ColCount() && one.Y < RowCount()) InvalidateCell(one.X, one.Y);
}

TCursor TwwCustomDBGrid::CursorAt(TPoint point) const {
  // Relies on TrackLink having noted the link on the last move of the mouse.
  return link_cell_.X >= 0 && CellRect(link_cell_.X, link_cell_.Y).Contains(point) ? crHandPoint
                                                                                   : inherited::CursorAt(point);
}

void TwwCustomDBGrid::MouseMove(TShiftState shift, int x, int y) {
  TwwGridKeys::Watch();  // the wheel may be turned while one writes beside the grid
  inherited::MouseMove(shift, x, y);
  // While a title is dragged, neither links nor hints follow the mouse.
  if (pressed_title_->CanBeDragged() && shift.Has(ssLeft) && Capture() == this) return pressed_title_->DragTo({x, y});
  const TPoint cell = MouseCoord(x, y);
  TrackLink(cell);
  hint_->Track(cell);
}

void TwwCustomDBGrid::MouseLeave() {
  inherited::MouseLeave();
  TrackLink({-1, -1});
  if (!hint_->MouseOnCell()) HideCellHint();  // or it has only come onto the hint
}
