#include "controls/grid/pressed_title.h"

#include <cstdlib>

#include "controls/grid/grid_painter.h"

namespace {

constexpr int edge = 10;              // pixels at the sides where a dragged title scrolls the columns
constexpr int scroll_interval = 100;  // milliseconds

}  // namespace

void TwwCustomDBGrid::TPressedTitle::Press(TPoint cell, TPoint at) {
  const int data_col = cell.X - grid_.IndicatorOffset();
  at = grid_.Mirrored(at);
  on_group_ = grid_.GetGroupHeaderRect(data_col).Contains(at);
  if (grid_.TitleButtons()) {
    column_ = data_col;
    grid_.InvalidateRow(0);
  }
  if (grid_.Options().Has(dgColumnResize) && cell.X >= grid_.TCustomGrid::FixedCols() && data_col < grid_.FieldCount())
    drag_ = std::make_unique<TDrag>(data_col, at);
}

void TwwCustomDBGrid::TPressedTitle::Release(TPoint at) {
  if (drag_ && drag_->moving) return DropColumn();
  drag_ = nullptr;
  const int pressed = std::exchange(column_, -1);
  const bool group = std::exchange(on_group_, false);
  if (pressed < 0) return;
  grid_.InvalidateRow(0);
  const TPoint cell = grid_.MouseCoord(at.X, at.Y);
  const bool on_group = grid_.GetGroupHeaderRect(pressed).Contains(grid_.Mirrored(at));
  if (cell.Y != 0 || cell.X != pressed + grid_.IndicatorOffset() || group != on_group) return;
  if (grid_.Fields(pressed))
    grid_.DoTitleButtonClick(group ? grid_.GroupOf(pressed) : grid_.Fields(pressed)->FieldName());
}

bool TwwCustomDBGrid::TPressedTitle::LooksPressed(int data_col, bool group) const {
  return grid_.TitleButtons() && column_ == data_col && on_group_ == group;
}

void TwwCustomDBGrid::TPressedTitle::DragTo(TPoint at) {
  TDrag& drag = *drag_;
  at = grid_.Mirrored(at);
  if (!drag.moving) {
    if (std::abs(at.X - drag.start.X) <= 2 && std::abs(at.Y - drag.start.Y) < 3) return;
    const bool grouped = !grid_.GroupOf(drag.from).empty();
    drag.moving = true;
    drag.group = grouped && on_group_;
    drag.within = grouped && !drag.group;
    drag.title = drag.group ? grid_.GetGroupHeaderRect(drag.from) : grid_.GetTitleTextRect(drag.from);
    if (drag.group) drag.title.Bottom = grid_.RowHeight(0);
    column_ = -1;
    drag.timer->SetInterval(scroll_interval);
    drag.timer->OnTimer = [this](TObject*) { ScrollDragged(); };
    drag.timer->Restart();
  }
  const TPoint now{std::clamp(at.X, 0, grid_.ClientWidth() - 1), std::clamp(at.Y, 0, grid_.ClientHeight() - 1)};
  if (now.X != drag.at.X) drag.leftwards = now.X < drag.at.X;
  drag.at = now;
  grid_.Invalidate(
      grid_.Mirrored(TRect{0, 0, grid_.ClientWidth(), drag.title.Bottom + std::max(grid_.DragVertOffset(), 0) + 1}));
}

void TwwCustomDBGrid::TPressedTitle::ScrollDragged() {
  if (!drag_ || !drag_->moving) return;
  TGridDrawInfo info;
  grid_.CalcDrawInfo(info);
  const std::string group = drag_->within ? grid_.GroupOf(drag_->from) : std::string();
  const auto belongs = [&](int col) { return group.empty() || grid_.GroupOf(col - grid_.IndicatorOffset()) == group; };
  if (!drag_->leftwards && drag_->at.X > grid_.ClientWidth() - edge &&
      info.Horz.LastFullVisibleCell < grid_.ColCount() - 1 && belongs(info.Horz.LastFullVisibleCell + 1))
    grid_.SetLeftCol(grid_.LeftCol() + 1);
  else if (drag_->leftwards && drag_->at.X < info.Horz.FixedBoundary + edge && belongs(grid_.LeftCol() - 1))
    grid_.SetLeftCol(grid_.LeftCol() - 1);
}

int TwwCustomDBGrid::TPressedTitle::DropTarget() const {
  TGridDrawInfo info;
  grid_.CalcDrawInfo(info);
  int col = grid_.MouseCoord(grid_.Mirrored(TPoint{std::max(drag_->at.X, info.Horz.FixedBoundary), 0}).X, 0).X;
  if (col < 0) col = grid_.ColCount() - 1;
  int target =
      std::min(std::max(col, grid_.TCustomGrid::FixedCols()) - grid_.IndicatorOffset(), grid_.FieldCount() - 1);
  const std::string group = grid_.GroupOf(target);
  if (drag_->within) return group == grid_.GroupOf(drag_->from) ? target : -1;
  if (group.empty() || group == grid_.GroupOf(drag_->from)) return target;
  const int step = target > drag_->from ? 1 : -1;  // never into the middle of a group
  while (grid_.GroupOf(target + step) == group) target += step;
  return target;
}

void TwwCustomDBGrid::TPressedTitle::DropColumn() {
  const int target = DropTarget(), offset = grid_.IndicatorOffset(), from = drag_->from;
  const bool whole_group = drag_->group;
  Cancel();
  if (target < 0 || target == from) return;
  if (!whole_group) return grid_.MoveColumn(offset + from, offset + target);
  const std::string group = grid_.GroupOf(from);
  int first = from, last = from;
  while (grid_.GroupOf(first - 1) == group) --first;
  while (grid_.GroupOf(last + 1) == group) ++last;
  if (target >= first && target <= last) return;
  const TUndisturbed same_fields(&grid_, grid_.openings_);
  const int count = grid_.ColCount(), moved = target > last ? first : last;
  for (int i = first; i <= last && same_fields && grid_.ColCount() == count && grid_.GroupOf(moved) == group; ++i)
    grid_.MoveColumn(offset + moved, offset + target);
}

void TwwCustomDBGrid::TPressedTitle::Cancel() {
  if (!drag_ && column_ < 0) return;
  drag_ = nullptr;
  column_ = -1;
  on_group_ = false;
  grid_.Invalidate();
}

void TwwCustomDBGrid::TPressedTitle::DrawDragged(TCanvas& canvas) {
  if (!drag_ || !drag_->moving) return;
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  const TRect title = drag_->title;
  const int from = drag_->from;
  const TRect rect = title.Moved(drag_->at.X - drag_->start.X, grid_.DragVertOffset());
  const int offset = grid_.IndicatorOffset();
  {
    TCanvas part(canvas, rect);
    const std::string group = drag_->group ? grid_.GroupOf(drag_->from) : std::string();
    const auto draw = [&](int data_col, const TRect& at, const std::string& name) {
      part.Font = grid_.TitleFont();
      part.Brush = {grid_.TitleColor()};
      if (still) grid_.painter_->DrawTitlePart(part, {at, grid_.Fields(data_col), {gdFixed}, data_col, -1}, at, name);
    };
    if (!drag_->group) {
      draw(from, {0, 0, rect.Width(), rect.Height()}, {});
    } else {
      draw(from, {0, 0, rect.Width(), rect.Height() / 2}, group);
      int first = from, left = 0;
      while (grid_.GroupOf(first - 1) == group) --first;
      for (int i = first; still && grid_.GroupOf(i) == group && left < rect.Width(); ++i) {
        const int width = grid_.ColWidth(offset + i);
        draw(i, {left, rect.Height() / 2, left + width, rect.Height()}, {});
        left += width + grid_.Options().Has(dgColLines);
      }
    }
  }
  if (!still || !drag_) return;
  canvas.FrameRect(rect, clWindowFrame);
  const int target = DropTarget();
  if (target < 0) return;
  const TRect cell = grid_.Mirrored(grid_.CellRect(offset + target, 0));
  if (cell.Empty()) return;
  const int at = target > drag_->from ? cell.Right : cell.Left, middle = cell.Height() / 2;
  DrawArrow(canvas, TRect::Of(at - 6, middle - 5, 6, 10), arRight, clHighlight);
  DrawArrow(canvas, TRect::Of(at + 1, middle - 5, 6, 10), arLeft, clHighlight);
}
