/*
 * Turns a mouse press on a grid title into a button click or a drag of a column or a whole title
 * group. Press notes both possibilities; the first DragTo beyond a few pixels settles on dragging
 * and gives up the click, and Release then drops the column or reports the click. While dragging,
 * a timer scrolls the columns at the edges, and both painting and dropping ask DropTarget, so the
 * arrows stand where the column will go. Positions are kept mirrored and are turned back before
 * MouseCoord is asked.
 */
#include "controls/grid/pressed_title.h"

#include <cstdlib>

#include "controls/grid/grid_painter.h"

namespace {

constexpr int Edge = 10;             // pixels at the sides where a dragged title scrolls the columns
constexpr int ScrollInterval = 100;  // milliseconds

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
  if (drag_ && drag_->Moving) return DropColumn();
  drag_ = nullptr;
  // Both are cleared before the click is reported, so its handler meets no pressed title, and
  // nothing here is touched after it.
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
  // There must be a drag: ask CanBeDragged first.
  TDrag& drag = *drag_;
  at = grid_.Mirrored(at);
  if (!drag.Moving) {
    // After a press at 50, 8 the mouse may go to 52, 10 and it is still a click; 53, 8 starts the
    // drag.
    if (std::abs(at.X - drag.Start.X) <= 2 && std::abs(at.Y - drag.Start.Y) < 3) return;
    const bool grouped = !grid_.GroupOf(drag.From).empty();
    drag.Moving = true;
    drag.Group = grouped && on_group_;
    drag.Within = grouped && !drag.Group;
    drag.Title = drag.Group ? grid_.GetGroupHeaderRect(drag.From) : grid_.GetTitleTextRect(drag.From);
    if (drag.Group) drag.Title.Bottom = grid_.RowHeight(0);
    column_ = -1;
    drag.Timer->SetInterval(ScrollInterval);
    drag.Timer->OnTimer = [this](TObject*) { ScrollDragged(); };
    drag.Timer->Restart();
  }
  // A mouse outside is held at the edge: with a width of 300, 320 becomes 299. With a width of 0
  // the upper bound is -1, and taking the maximum last still gives 0.
  const auto inside = [](int place, int room) { return std::max(std::min(place, room - 1), 0); };  // there may be none
  const TPoint now{inside(at.X, grid_.ClientWidth()), inside(at.Y, grid_.ClientHeight())};
  if (now.X != drag.At.X) drag.Leftwards = now.X < drag.At.X;
  drag.At = now;
  // The picture follows the mouse only sideways, so this strip covers both its old and its new
  // place.
  grid_.Invalidate(
      grid_.Mirrored(TRect{0, 0, grid_.ClientWidth(), drag.Title.Bottom + std::max(grid_.DragVertOffset(), 0) + 1}));
}

void TwwCustomDBGrid::TPressedTitle::ScrollDragged() {
  if (!drag_ || !drag_->Moving) return;
  TGridDrawInfo info;
  grid_.CalcDrawInfo(info);
  const std::string group = drag_->Within ? grid_.GroupOf(drag_->From) : std::string();
  // An empty name means that the drag may go anywhere; a column held within its group scrolls only
  // while the next column belongs to that group too.
  const auto belongs = [&](int col) { return group.empty() || grid_.GroupOf(col - grid_.IndicatorOffset()) == group; };
  if (!drag_->Leftwards && drag_->At.X > grid_.ClientWidth() - Edge &&
      info.Horz.LastFullVisibleCell < grid_.ColCount() - 1 && belongs(info.Horz.LastFullVisibleCell + 1))
    grid_.SetLeftCol(grid_.LeftCol() + 1);
  else if (drag_->Leftwards && drag_->At.X < info.Horz.FixedBoundary + Edge && belongs(grid_.LeftCol() - 1))
    grid_.SetLeftCol(grid_.LeftCol() - 1);
}

int TwwCustomDBGrid::TPressedTitle::DropTarget() const {
  TGridDrawInfo info;
  grid_.CalcDrawInfo(info);
  int col = grid_.MouseCoord(grid_.Mirrored(TPoint{std::max(drag_->At.X, info.Horz.FixedBoundary), 0}).X, 0).X;
  if (col < 0) col = grid_.ColCount() - 1;
  int target =
      std::min(std::max(col, grid_.TCustomGrid::FixedCols()) - grid_.IndicatorOffset(), grid_.FieldCount() - 1);
  const std::string group = grid_.GroupOf(target);
  if (drag_->Within) return group == grid_.GroupOf(drag_->From) ? target : -1;
  if (group.empty() || group == grid_.GroupOf(drag_->From)) return target;
  // With a group at 3 to 5, a drag from 1 over column 4 goes to 5, and one from 7 goes to 3.
  const int step = target > drag_->From ? 1 : -1;  // never into the middle of a group
  while (grid_.GroupOf(target + step) == group) target += step;
  return target;
}

void TwwCustomDBGrid::TPressedTitle::DropColumn() {
  // All of this depends on drag_, which Cancel destroys.
  const int target = DropTarget(), offset = grid_.IndicatorOffset(), from = drag_->From;
  const bool whole_group = drag_->Group;
  Cancel();
  if (target < 0 || target == from) return;
  if (!whole_group) return grid_.MoveColumn(offset + from, offset + target);
  const std::string group = grid_.GroupOf(from);
  int first = from, last = from;
  while (grid_.GroupOf(first - 1) == group) --first;
  while (grid_.GroupOf(last + 1) == group) ++last;
  if (target >= first && target <= last) return;
  const TUndisturbed same_fields(&grid_, grid_.openings_);
  // Taking from the same end each time keeps the group's order: with A, B, C at 1 to 3 and target
  // 5, column 1 moves to 5 three times, and each move brings the next member to 1.
  const int count = grid_.ColCount(), moved = target > last ? first : last;
  // The conditions are asked again before each move, because the positions hold only while the
  // columns are otherwise as they were.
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
  if (!drag_ || !drag_->Moving) return;
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  // Copied because drawing a title may end the drag; drag_ is asked for again before the arrows.
  const TRect title = drag_->Title;
  const int from = drag_->From;
  const TRect rect = title.Moved(drag_->At.X - drag_->Start.X, grid_.DragVertOffset());
  const int offset = grid_.IndicatorOffset();
  {
    TCanvas part(canvas, rect);
    const std::string group = drag_->Group ? grid_.GroupOf(drag_->From) : std::string();
    const auto draw = [&](int data_col, const TRect& at, const std::string& name) {
      part.Font = grid_.TitleFont();
      part.Brush = {grid_.TitleColor()};
      if (still) grid_.painter_->DrawTitlePart(part, {at, grid_.Fields(data_col), {gdFixed}, data_col, -1}, at, name);
    };
    if (!drag_->Group) {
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
  const int at = target > drag_->From ? cell.Right : cell.Left, middle = cell.Height() / 2;
  DrawArrow(canvas, TRect::Of(at - 6, middle - 5, 6, 10), arRight, clHighlight);
  DrawArrow(canvas, TRect::Of(at + 1, middle - 5, 6, 10), arLeft, clHighlight);
}
