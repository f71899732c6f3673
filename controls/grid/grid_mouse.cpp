// Clicks, titles that are pressed and dragged, links and hints.
#include <cstdlib>

#include "controls/grid/column_drag.h"
#include "controls/services/painting_routines.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"
#include "platform/ui/shell.h"

namespace {

constexpr int edge = 10;              // pixels at the sides where a dragged title scrolls the columns
constexpr int scroll_interval = 100;  // milliseconds

}  // namespace

// --- Pressing ----------------------------------------------------------------------------------------------

void TwwCustomDBGrid::DblClick() {
  const TPoint at = ScreenToClient(CursorPos()), cell = MouseCoord(at.X, at.Y);
  if (!AcquireFocus() || SizeColumnOnDoubleClick(at)) return;
  // Keys may have led away since the first click.
  const bool other_col = !options_.Has(dgRowSelect) && cell.X >= IndicatorOffset() && cell.X != Col();
  if (cell.Y >= TitleOffset() && (cell.Y != Row() || other_col) && link_.Active() && link_.RecordCount() > 0)
    ClickCell(cell, mbLeft, {}, at);
  inherited::DblClick();
}

void TwwCustomDBGrid::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  HideCellHint();
  if (button == mbLeft && shift.Has(ssDouble)) return;  // dealt with
  if (button == mbLeft && Sizing(x, y)) {
    UpdateData();
    return inherited::MouseDown(button, shift, x, y);
  }
  if (!AcquireFocus()) return;
  const TPoint at{x, y}, cell = MouseCoord(x, y);
  if (cell.Y >= 0 && cell.Y < TitleOffset()) {
    if (button == mbLeft && cell.X >= IndicatorOffset()) PressTitle(cell, at);
  } else if (cell.Y >= 0 && link_.Active() && link_.RecordCount() > 0) {
    ClickCell(cell, button, shift, at);
  }
  TWinControl::MouseDown(button, shift, x, y);
}

void TwwCustomDBGrid::ClickCell(TPoint cell, TMouseButton button, TShiftState shift, TPoint at) {
  const TPoint before{Col(), Row()};
  const bool same = cell == before, moved = !same && cell.X >= IndicatorOffset();
  if (same && button == mbLeft && CanEditGrid() && !UsesCellControl(cell.X, cell.Y)) ShowCellEditor();
  {
    TMeanwhile quiet(quiet_cells_, true);
    TMeanwhile wrapping(wrapping_, cell.Y != before.Y);
    const bool fixed = cell.X < TCustomGrid::FixedCols();
    if (!options_.Has(dgRowSelect) && cell.X >= IndicatorOffset() && (!fixed || options_.Has(dgFixedEditable)))
      MoveToDataCol(cell.X - IndicatorOffset());
    if (cell.Y != before.Y && link_.Active()) link_.MoveBy(cell.Y - before.Y);
  }
  if (moved || cell.Y != before.Y) DoCellChanged();
  if (!link_.Active() || cell.X < IndicatorOffset()) return;
  const int data_col = cell.X - IndicatorOffset();
  if (button == mbLeft && GetColumn(data_col).ControlKind() == "URL-Link") OpenLinkCell(data_col);
  CellClicked(cell, button, shift, at, !same);
}

void TwwCustomDBGrid::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  const TGridState state = GridState;
  const int sized = SizingIndex;
  inherited::MouseUp(button, shift, x, y);
  if (button != mbLeft) return;
  if (state == gsColSizing) OnColWidthChanged(this, sized);
  if (state == gsRowSizing) RowSized(sized);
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
  if (state != gsColSizing) return;
  const int data_col = index - IndicatorOffset();
  const bool fixed = index < TCustomGrid::FixedCols();
  const std::string group = GroupOf(data_col);
  const bool inside_group = !group.empty() && GroupOf(data_col + 1) == group && y < RowHeight(0) / 2;
  if (data_col < 0 || (fixed && !options_.Has(dgFixedResizable)) || inside_group) state = gsNormal;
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
  if (Fields(pressed)) OnTitleButtonClick(this, group ? GroupOf(pressed) : Fields(pressed)->FieldName());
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
  if (target > last)
    for (int i = last; i >= first; --i) MoveColumn(offset + first, offset + target);
  if (target < first)
    for (int i = first; i <= last; ++i) MoveColumn(offset + last, offset + target);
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
  const TRect& title = drag_->title;
  const TRect rect = title.Moved(drag_->at.X - drag_->start.X, drag_offset_);
  const int offset = IndicatorOffset();
  {
    TCanvas part(canvas, rect);
    const std::string group = drag_->group ? GroupOf(drag_->from) : std::string();
    const auto draw = [&](int data_col, const TRect& at, const std::string& name) {
      part.Font = title_font_;
      part.Brush = {title_color_};
      DrawTitlePart(part, {at, Fields(data_col), {gdFixed}, data_col, -1}, at, name);
    };
    if (!drag_->group) {
      draw(drag_->from, {0, 0, rect.Width(), rect.Height()}, {});
    } else {
      draw(drag_->from, {0, 0, rect.Width(), rect.Height() / 2}, group);
      int first = drag_->from, left = 0;
      while (GroupOf(first - 1) == group) --first;
      for (int i = first; GroupOf(i) == group && left < rect.Width(); ++i) {
        draw(i, {left, rect.Height() / 2, left + ColWidth(offset + i), rect.Height()}, {});
        left += ColWidth(offset + i) + options_.Has(dgColLines);
      }
    }
  }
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
                    cell.Y - TitleOffset() < link_.RecordCount() &&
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
  HideCellHint();
}

// --- Hints -------------------------------------------------------------------------------------------------

void TwwCustomDBGrid::HideCellHint() { hint_ = nullptr; }

// A text that does not fit shows in full below its cell.
void TwwCustomDBGrid::TrackHint(TPoint cell) {
  if (hint_ && hint_->cell == cell) return;
  HideCellHint();
  const int data_row = cell.Y - TitleOffset(), data_col = cell.X - IndicatorOffset();
  if (!options_.Has(dgShowCellHint) || !link_.Active() || cell.Y < 0 || data_row < 0 || data_col < 0 ||
      data_row >= link_.RecordCount() || !Fields(data_col))
    return;
  hint_ = std::make_unique<TCellHint>();
  hint_->cell = cell;
  const bool edited = (InplaceEditor() && InplaceEditor()->Visible()) || CustomControlVisible();
  if (edited && cell == TPoint{Col(), Row()}) return;
  if (dynamic_cast<TBlobField*>(Fields(data_col)) && !IsMemoCell(data_col)) return;

  std::string text;
  TFont font = Font();
  TBrush brush{clInfoBk};
  {
    TActiveRow active(link_, data_row);
    text = GetCellDisplayText(data_col);
    DoCalcCellColors(Fields(data_col), {}, false, font, brush);
  }
  TField* field = Fields(data_col);
  const TRect rect = Mirrored(GetCellRectFull(cell.X, cell.Y));
  TTextFlags flags{tfNoPrefix, tfExpandTabs};
  const TSize needed =
      CalcText(font, text, rect.Width() - 4, options_.Has(dgWordWrap) ? flags + TTextFlags{tfWordBreak} : flags);
  if (text.empty() || !field || !hint_ || (needed.Height <= rect.Height() && needed.Width <= rect.Width() - 4)) return;

  hint_->window.reset(new TwwGridHintWindow(nullptr));
  TwwGridHintWindow& window = *hint_->window;
  window.Font() = font;
  window.Font().SetColor(clInfoText);
  window.Field = field;
  window.Alignment = SideOf(GetCellAlignment(data_col));
  bool standard = true;
  int most_width = Screen().Width(), most_height = Screen().Height() / 2;
  OnCreateHintWindow(this, &window, field, rect, window.WordWrap, most_width, most_height, standard);
  if (!standard || !hint_) return;
  if (window.WordWrap) flags += {tfWordBreak};
  const TSize size = CalcText(window.Font(), text, std::max(most_width, rect.Width()) - 8, flags);
  const int width = size.Width + 8;
  const TPoint corner = ClientToScreen({UseRightToLeftAlignment() ? rect.Right - width : rect.Left, rect.Bottom + 1});
  window.ActivateHint(TRect::Of(corner.X, corner.Y, width, std::min(size.Height, most_height) + 4), text);
  hint_->timer->SetInterval(Application().HintHidePause);
  hint_->timer->OnTimer = [this](TObject*) {
    hint_->timer->SetEnabled(false);
    hint_->window->HideHint();
  };
  hint_->timer->Restart();
}

void TwwGridHintWindow::Paint(TCanvas& canvas) {
  const TRect all = ClientRect();
  canvas.FillRect(all, Color());
  canvas.FrameRect(all, clWindowFrame);
  DrawAlignedText(canvas, {2, 0, all.Right - 2, all.Bottom}, 2, 2, Caption(), Alignment,
                  WordWrap ? TCellTextOptions{ctTransparent, ctWordWrap} : TCellTextOptions{ctTransparent});
}
