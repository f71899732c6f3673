// Clicks, titles that are pressed and dragged, links and hints.
#include <cstdlib>

#include "controls/grid/column_drag.h"
#include "controls/services/painting_routines.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/message.h"
#include "platform/ui/shell.h"

namespace {

constexpr int edge = 10;              // pixels at the sides where a dragged title scrolls the columns
constexpr int scroll_interval = 100;  // milliseconds
constexpr int hint_interval = 250, least_hint_ticks = 16;

}  // namespace

// --- Pressing ----------------------------------------------------------------------------------------------

TPoint TwwCustomDBGrid::ClickedCell(TPoint at) const {
  const TPoint cell = MouseCoord(at.X, at.Y);
  return cell.Y < TitleOffset() ? cell : cell + TPoint{0, rows_slipped_};
}

void TwwCustomDBGrid::DblClick() {
  const TPoint at = ScreenToClient(CursorPos()), cell = ClickedCell(at);
  const TBookmark record = RecordInRow(cell.Y);
  if (!AcquireFocus() || SizeColumnOnDoubleClick(at)) return;
  // Keys may have led away since the first click.
  const bool other_col = !options_.Has(dgRowSelect) && cell.X >= IndicatorOffset() && cell.X != Col();
  if (cell.Y >= TitleOffset() && (cell.Y != Row() || other_col) && link_.Active() && link_.RecordCount() > 0)
    ClickCell(cell, record, mbLeft, {}, at);
  if (!Is(csDestroying)) inherited::DblClick();
}

void TwwCustomDBGrid::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  HideCellHint();
  if (button == mbLeft && shift.Has(ssDouble)) return;  // dealt with
  if (button == mbLeft && Sizing(x, y)) {
    UpdateData();
    return inherited::MouseDown(button, shift, x, y);
  }
  const TBookmark record = RecordInRow(MouseCoord(x, y).Y);  // what ends elsewhere with the focus may move the rows
  if (!AcquireFocus() || Is(csDestroying)) return;
  const TPoint at{x, y}, cell = MouseCoord(x, y);
  const bool has_row = link_.RecordCount() > 0 || (CanEditGrid() && !options_.Has(dgRowSelect));
  if (cell.Y >= 0 && cell.Y < TitleOffset()) {
    if (button == mbLeft && cell.X >= IndicatorOffset()) PressTitle(cell, at);
  } else if (cell.Y >= 0 && link_.Active() && has_row) {
    ClickCell(cell, record, button, shift, at);
  }
  if (!Is(csDestroying)) TWinControl::MouseDown(button, shift, x, y);
}

// What was clicked becomes current, whatever ends with the click and moves the rows.
void TwwCustomDBGrid::ClickCell(TPoint cell, const TBookmark& record, TMouseButton button, TShiftState shift,
                                TPoint at) {
  const TUndisturbed still(this, Rearrangements());
  const TPoint before{Col(), Row()};
  const int clicked_row = cell.Y;
  cell.Y = RowOfRecord(record, clicked_row).value_or(-1);
  const bool same = cell == before, other_row = cell.Y != before.Y, moved = !same && cell.X >= IndicatorOffset();
  if (same && button == mbLeft && CanEditGrid() && !UsesCellControl(cell.X, cell.Y)) ShowCellEditor();
  bool arrived = true;
  {
    TMeanwhile quiet(quiet_cells_, true);
    TMeanwhile wrapping(wrapping_, other_row);
    const bool fixed = cell.X < TCustomGrid::FixedCols();
    if (!options_.Has(dgRowSelect) && cell.X >= IndicatorOffset() && (!fixed || options_.Has(dgFixedEditable)))
      MoveToDataCol(cell.X - IndicatorOffset());
    if (other_row && still) arrived = GoToRecord(record, clicked_row);
  }
  if (still) {
    const int row_of_mouse = MouseCoord(at.X, at.Y).Y;
    rows_slipped_ = Row() - row_of_mouse;
    at.Y += CellRect(cell.X, Row()).Top - CellRect(cell.X, row_of_mouse).Top;
    cell.Y = Row();
  }
  if (moved || other_row) DoCellChanged();
  if (!arrived) return;
  const int data_col = cell.X - IndicatorOffset();
  if (still) SelectByClick(data_col, button, shift);
  if (!still || data_col < 0) return;
  if (button == mbLeft && GetColumn(data_col).ControlKind() == "URL-Link") OpenLinkCell(data_col);
  if (still) CellClicked(cell, button, shift, at, !same);
}

void TwwCustomDBGrid::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  const TGridState state = GridState;
  const int sized = SizingIndex;
  const TUndisturbed still(this, Rearrangements());
  {
    const bool column = state == gsColSizing && button == mbLeft;
    TMeanwhile border(sized_col_, column ? sized : -1), width(size_start_width_, column ? ColWidth(sized) : 0);
    inherited::MouseUp(button, shift, x, y);
  }
  if (button != mbLeft || !still) return;
  if (state == gsColSizing) OnColWidthChanged(this, sized);
  if (state == gsRowSizing && sized < RowCount()) RowSized(sized);
  if (drag_ && drag_->moving) return DropColumn();
  drag_ = nullptr;
  ReleaseTitle({x, y});
}

void TwwCustomDBGrid::CancelMode(TControl* sender) {
  inherited::CancelMode(sender);
  if (!sender || !ContainsControl(sender)) CancelDrag();
}

// --- Sizing ------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::CalcSizingState(int x, int y, TGridState& state, int& index, int& position, int& offset) const {
  inherited::CalcSizingState(x, y, state, index, position, offset);
  if (state == gsRowSizing && index < TitleOffset()) state = gsNormal;  // what is sized there would be the records
  if (state != gsColSizing) return;
  const int data_col = index - IndicatorOffset();
  const bool fixed = index < TCustomGrid::FixedCols();
  const std::string group = GroupOf(data_col);
  const bool inside_group = !group.empty() && GroupOf(data_col + 1) == group && y < RowHeight(0) / 2;
  const bool fills = UseProportionalColResize() && index == ColCount() - 1;
  if (data_col < 0 || fills || (fixed && !options_.Has(dgFixedResizable)) || inside_group) state = gsNormal;
}

// One row was dragged to another height; all take it, as a percentage that stays with other fonts.
void TwwCustomDBGrid::RowSized(int row) {
  const int natural = FontMetrics(Font()).Height + 2 + HasFixedRowLines();
  const int high = std::min(RowHeight(row), ClientHeight() - (TitleOffset() ? RowHeight(0) : 0) - 1);
  row_height_percent_ = std::max(high * 100 / natural, least_row_height_percent_);
  LayoutChanged();
}

bool TwwCustomDBGrid::SizeColumnOnDoubleClick(TPoint at) {
  const TPoint before = Mirrored(at) - TPoint{5, 0}, there = Mirrored(before), cell = MouseCoord(there.X, there.Y);
  if (!options_.Has(dgDblClickColSizing) || cell.X < IndicatorOffset() || cell.Y != 0 || !TitleOffset()) return false;
  if (before.X < GetCellRectFull(cell.X, 0).Right - 8) return false;
  AutoSizeColumn(cell.X - IndicatorOffset());
  return true;
}

// --- Titles ------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::PressTitle(TPoint cell, TPoint at) {
  const int data_col = cell.X - IndicatorOffset();
  at = Mirrored(at);
  pressed_group_ = GetGroupHeaderRect(data_col).Contains(at);
  if (title_buttons_) {
    pressed_title_ = data_col;
    InvalidateRow(0);
  }
  if (options_.Has(dgColumnResize) && cell.X >= TCustomGrid::FixedCols() && data_col < FieldCount())
    drag_ = std::make_unique<TColumnDrag>(data_col, at);
}

void TwwCustomDBGrid::ReleaseTitle(TPoint at) {
  const int pressed = std::exchange(pressed_title_, -1);
  const bool group = std::exchange(pressed_group_, false);
  if (pressed < 0) return;
  InvalidateRow(0);
  const TPoint cell = MouseCoord(at.X, at.Y);
  const bool on_group = GetGroupHeaderRect(pressed).Contains(Mirrored(at));
  if (cell.Y != 0 || cell.X != pressed + IndicatorOffset() || group != on_group) return;
  if (Fields(pressed)) DoTitleButtonClick(group ? GroupOf(pressed) : Fields(pressed)->FieldName());
}

void TwwCustomDBGrid::DragColumn(TPoint at) {
  TColumnDrag& drag = *drag_;
  at = Mirrored(at);
  if (!drag.moving) {
    if (std::abs(at.X - drag.start.X) <= 2 && std::abs(at.Y - drag.start.Y) < 3) return;
    const bool grouped = !GroupOf(drag.from).empty();
    drag.moving = true;
    drag.group = grouped && pressed_group_;
    drag.within = grouped && !drag.group;
    drag.title = drag.group ? GetGroupHeaderRect(drag.from) : GetTitleTextRect(drag.from);
    if (drag.group) drag.title.Bottom = RowHeight(0);
    pressed_title_ = -1;
    drag.timer->SetInterval(scroll_interval);
    drag.timer->OnTimer = [this](TObject*) { ScrollDragged(); };
    drag.timer->Restart();
  }
  const TPoint now{std::clamp(at.X, 0, ClientWidth() - 1), std::clamp(at.Y, 0, ClientHeight() - 1)};
  if (now.X != drag.at.X) drag.leftwards = now.X < drag.at.X;
  drag.at = now;
  Invalidate(Mirrored(TRect{0, 0, ClientWidth(), drag.title.Bottom + std::max(drag_offset_, 0) + 1}));
}

void TwwCustomDBGrid::ScrollDragged() {
  if (!drag_ || !drag_->moving) return;
  TGridDrawInfo info;
  CalcDrawInfo(info);
  const std::string group = drag_->within ? GroupOf(drag_->from) : std::string();
  const auto belongs = [&](int col) { return group.empty() || GroupOf(col - IndicatorOffset()) == group; };
  if (!drag_->leftwards && drag_->at.X > ClientWidth() - edge && info.Horz.LastFullVisibleCell < ColCount() - 1 &&
      belongs(info.Horz.LastFullVisibleCell + 1))
    SetLeftCol(LeftCol() + 1);
  else if (drag_->leftwards && drag_->at.X < info.Horz.FixedBoundary + edge && belongs(LeftCol() - 1))
    SetLeftCol(LeftCol() - 1);
}

// Where a title dragged there would go; -1: nowhere.
int TwwCustomDBGrid::DropTarget() const {
  TGridDrawInfo info;
  CalcDrawInfo(info);
  int col = MouseCoord(Mirrored(TPoint{std::max(drag_->at.X, info.Horz.FixedBoundary), 0}).X, 0).X;
  if (col < 0) col = ColCount() - 1;
  int target = std::min(std::max(col, TCustomGrid::FixedCols()) - IndicatorOffset(), FieldCount() - 1);
  const std::string group = GroupOf(target);
  if (drag_->within) return group == GroupOf(drag_->from) ? target : -1;
  if (group.empty() || group == GroupOf(drag_->from)) return target;
  const int step = target > drag_->from ? 1 : -1;  // never into the middle of a group
  while (GroupOf(target + step) == group) target += step;
  return target;
}

void TwwCustomDBGrid::DropColumn() {
  const int target = DropTarget(), offset = IndicatorOffset(), from = drag_->from;
  const bool whole_group = drag_->group;
  CancelDrag();
  if (target < 0 || target == from) return;
  if (!whole_group) return MoveColumn(offset + from, offset + target);
  const std::string group = GroupOf(from);
  int first = from, last = from;
  while (GroupOf(first - 1) == group) --first;
  while (GroupOf(last + 1) == group) ++last;
  if (target >= first && target <= last) return;
  const TUndisturbed same_fields(this, openings_);
  const int count = ColCount(), moved = target > last ? first : last;
  for (int i = first; i <= last && same_fields && ColCount() == count && GroupOf(moved) == group; ++i)
    MoveColumn(offset + moved, offset + target);
}

void TwwCustomDBGrid::CancelDrag() {
  if (!drag_ && pressed_title_ < 0) return;
  drag_ = nullptr;
  pressed_title_ = -1;
  pressed_group_ = false;
  Invalidate();
}

// The title below the mouse, and arrows where it would go.
void TwwCustomDBGrid::DrawDragged(TCanvas& canvas) {
  if (!drag_ || !drag_->moving) return;
  const TUndisturbed still(this, Rearrangements());
  const TRect title = drag_->title;
  const int from = drag_->from;
  const TRect rect = title.Moved(drag_->at.X - drag_->start.X, drag_offset_);
  const int offset = IndicatorOffset();
  {
    TCanvas part(canvas, rect);
    const std::string group = drag_->group ? GroupOf(drag_->from) : std::string();
    const auto draw = [&](int data_col, const TRect& at, const std::string& name) {
      part.Font = title_font_;
      part.Brush = {title_color_};
      if (still) DrawTitlePart(part, {at, Fields(data_col), {gdFixed}, data_col, -1}, at, name);
    };
    if (!drag_->group) {
      draw(from, {0, 0, rect.Width(), rect.Height()}, {});
    } else {
      draw(from, {0, 0, rect.Width(), rect.Height() / 2}, group);
      int first = from, left = 0;
      while (GroupOf(first - 1) == group) --first;
      for (int i = first; still && GroupOf(i) == group && left < rect.Width(); ++i) {
        const int width = ColWidth(offset + i);
        draw(i, {left, rect.Height() / 2, left + width, rect.Height()}, {});
        left += width + options_.Has(dgColLines);
      }
    }
  }
  if (!still || !drag_) return;
  canvas.FrameRect(rect, clWindowFrame);
  const int target = DropTarget();
  if (target < 0) return;
  const TRect cell = Mirrored(CellRect(offset + target, 0));
  if (cell.Empty()) return;
  const int at = target > drag_->from ? cell.Right : cell.Left, middle = cell.Height() / 2;
  DrawArrow(canvas, TRect::Of(at - 6, middle - 5, 6, 10), arRight, clHighlight);
  DrawArrow(canvas, TRect::Of(at + 1, middle - 5, 6, 10), arLeft, clHighlight);
}

// --- Links -------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::SplitURLLink(const std::string& value, std::string& text, std::string& link) const {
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
  bool standard = true;
  DoURLOpen(link, field, standard);
  if (!standard || link.empty()) return;
  const std::size_t at = link.find('@'), dot = link.find('.');
  if (UpperCase(link).find("MAILTO:") == std::string::npos && at != std::string::npos && at > 0 && at < dot)
    link = "MailTo:" + link;
  TBusyCursor busy;
  OpenLink(link);
}

void TwwCustomDBGrid::TrackLink(TPoint cell) {
  const bool link = cell.Y >= TitleOffset() && cell.X >= IndicatorOffset() && link_.Active() &&
                    RecordAt(cell.Y) < link_.RecordCount() &&
                    GetColumn(cell.X - IndicatorOffset()).ControlKind() == "URL-Link";
  const TPoint now = link ? cell : TPoint{-1, -1};
  if (now == link_cell_) return;
  const TPoint before = std::exchange(link_cell_, now);
  for (const TPoint& one : {before, now})
    if (one.X >= 0 && one.X < ColCount() && one.Y < RowCount()) InvalidateCell(one.X, one.Y);
}

TCursor TwwCustomDBGrid::CursorAt(TPoint point) const {
  return link_cell_.X >= 0 && CellRect(link_cell_.X, link_cell_.Y).Contains(point) ? crHandPoint
                                                                                   : inherited::CursorAt(point);
}

void TwwCustomDBGrid::MouseMove(TShiftState shift, int x, int y) {
  inherited::MouseMove(shift, x, y);
  if (drag_ && shift.Has(ssLeft) && Capture() == this) return DragColumn({x, y});
  const TPoint cell = MouseCoord(x, y);
  TrackLink(cell);
  TrackHint(cell);
}

void TwwCustomDBGrid::MouseLeave() {
  inherited::MouseLeave();
  TrackLink({-1, -1});
  if (!MouseOnHintCell()) HideCellHint();  // or it has only come onto the hint
}

// --- Hints -------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::HideCellHint() { hint_ = nullptr; }

// A text that does not fit shows in full over its cell.
void TwwCustomDBGrid::TrackHint(TPoint cell) {
  if (hint_ && hint_->cell == cell) return;
  HideCellHint();
  const int record = RecordAt(cell.Y), data_col = cell.X - IndicatorOffset();
  if (!options_.Has(dgShowCellHint) || Is(csDestroying) || record < 0 || record >= link_.RecordCount() ||
      !Fields(data_col))
    return;
  hint_ = std::make_unique<TCellHint>();
  hint_->cell = cell;
  const bool edited = (InplaceEditor() && InplaceEditor()->Visible()) || CustomControlVisible();
  if (edited && cell == TPoint{Col(), Row()}) return;
  if (dynamic_cast<TBlobField*>(Fields(data_col)) && !IsMemoCell(data_col)) return;

  const TUndisturbed still(this, Rearrangements()), same_records(this, openings_);
  const int active = link_.ActiveRecord();
  std::string text;
  TFont font = Font();
  TBrush brush{clInfoBk};
  TAlignment alignment;
  {
    const TActiveRow reading(link_, record);
    text = ShownText(data_col);
    alignment = ShownAlignment(data_col);
    DoCalcCellColors(Fields(data_col), {}, false, font, brush);
  }
  if (!same_records && link_.Active() && active >= link_.RecordCount()) link_.SetActiveRecord(0);
  if (!still) return Is(csDestroying) ? void() : SyncCurrentRow();
  const TRect rect = GetCellRectFull(cell.X, cell.Y);
  TTextFlags flags{tfNoPrefix, tfExpandTabs};
  if (options_.Has(dgWordWrap)) flags += {tfWordBreak};
  const TSize needed = CalcText(font, text, rect.Width() - 4, flags);
  if (!text.empty() && hint_ && (needed.Height > rect.Height() || needed.Width > rect.Width() - 4))
    ShowCellHint(text, font, SideOf(alignment));
}

void TwwCustomDBGrid::ShowCellHint(const std::string& text, const TFont& font, TAlignment alignment) {
  const TUndisturbed still(this, Rearrangements());
  const TRect rect = Mirrored(GetCellRectFull(hint_->cell.X, hint_->cell.Y));
  hint_->window.reset(new TwwGridHintWindow(nullptr));
  TwwGridHintWindow& window = *hint_->window;
  const TUndisturbed wanted(&window);
  window.Font() = font;
  window.Font().SetColor(clInfoText);
  window.Field = Fields(hint_->cell.X - IndicatorOffset());
  window.Alignment = alignment;
  window.Grid = this;
  bool standard = true;
  int most_width = Screen().Width(), most_height = rect.Height() - 2;
  DoCreateHintWindow(&window, window.Field, rect, window.WordWrap, most_width, most_height, standard);
  if (!standard || !still || !wanted) return;
  TTextFlags flags{tfNoPrefix, tfExpandTabs};
  if (window.WordWrap) flags += {tfWordBreak};
  most_width = std::max(most_width, rect.Width() - 4);
  const TSize size = CalcText(window.Font(), text, most_width, flags);
  const int width = std::min(size.Width, most_width) + 8;
  const int height = std::max(std::min(size.Height, most_height), rect.Height() - 2) + 4;
  const TPoint corner =
      ClientToScreen({window.Alignment == taLeftJustify ? rect.Left : rect.Right - width, rect.Top - 1});
  window.ActivateHint(TRect::Of(corner.X, corner.Y, width, height), text);
  if (!wanted) return;
  hint_->timer->SetInterval(hint_interval);
  hint_->timer->OnTimer = [this](TObject*) { HintTimerTick(); };
  hint_->timer->Restart();
}

bool TwwCustomDBGrid::MouseOnHintCell() const {
  return hint_ && hint_->window && CellRect(hint_->cell.X, hint_->cell.Y).Contains(ScreenToClient(CursorPos()));
}

void TwwCustomDBGrid::HintTimerTick() {
  if (!MouseOnHintCell()) return HideCellHint();
  if (++hint_->ticks <= std::max(Application().HintHidePause / hint_interval, least_hint_ticks)) return;
  hint_->timer->SetEnabled(false);  // no other hint until the mouse has been elsewhere
  hint_->window->HideHint();
}

void TwwGridHintWindow::WndProc(TMessage& message) {
  const bool mouse = message.Kind == TMessage::MouseDown || message.Kind == TMessage::MouseMove ||
                     message.Kind == TMessage::MouseUp || message.Kind == TMessage::MouseWheel;
  if (!mouse || !Grid) return inherited::WndProc(message);
  const TPoint at = Grid->ScreenToClient(CursorPos());
  message.X = at.X;
  message.Y = at.Y;
  Grid->Perform(message);
}

void TwwGridHintWindow::Paint(TCanvas& canvas) {
  const TRect all = ClientRect();
  canvas.FillRect(all, Color());
  canvas.FrameRect(all, clWindowFrame);
  DrawAlignedText(canvas, {2, 0, all.Right - 2, all.Bottom}, 2, 2, Caption(), Alignment,
                  WordWrap ? TCellTextOptions{ctTransparent, ctWordWrap} : TCellTextOptions{ctTransparent});
}
