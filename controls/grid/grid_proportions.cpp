/*
 * Divides the grid's width among its columns in the ratio of remembered widths. Note remembers the
 * widths, Fill turns them into new ones, and both FillGroup and Fill apply theirs through
 * SetWidth, which also records them in Selected. Fill does nothing until Note has run for the
 * present number of columns, so Forget switches it off until then.
 */
#include "controls/grid/grid_proportions.h"

#include "controls/services/field_settings.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"

namespace {

constexpr int Spare = 2;  // pixels that stay free behind the last column

int Share(int part, int room, int total) { return static_cast<int>(std::int64_t{part} * room / total); }

}  // namespace

void TwwCustomDBGrid::TProportions::Note() {
  // After Forget, or when the number of columns has changed, the widths come from ColumnWidth;
  // otherwise those on show are taken.
  const bool first = static_cast<int>(widths_.size()) != grid_.ColCount();
  widths_.clear();
  for (int col = 0; col < grid_.ColCount(); ++col)
    widths_.push_back(first ? grid_.ColumnWidth(col - grid_.IndicatorOffset()) : grid_.ColWidth(col));
}

void TwwCustomDBGrid::TProportions::Fill() {
  if (static_cast<int>(widths_.size()) != grid_.ColCount() || grid_.UseTFields() || grid_.Selected().Count() == 0)
    return;
  const TUndisturbed still(&grid_, grid_.Rearrangements());
  // FollowWidth returns while this lock is above 0, so a resize caused by the new widths does not
  // start another round.
  const TMeanwhile locked(grid_.layout_lock_, grid_.layout_lock_ + 1);
  const std::vector<int> widths = widths_;
  // Goes first, because the loop below takes the group's final widths off the room.
  if (Border.Col >= 0) FillGroup();
  if (!still) return;

  const int line = grid_.Options().Has(dgColLines), zero = std::max(TextWidth(grid_.Font(), "0"), 1);
  const int first = Border.Col >= 0 ? Border.Col + 1 : grid_.IndicatorOffset();
  int total = -1, room = grid_.ClientWidth() - Spare + (first > 0 ? line : 0);
  for (int col = 0; col < grid_.ColCount(); ++col) {
    if (col < first)
      room -= grid_.ColWidth(col) + line;
    else
      total += widths[static_cast<std::size_t>(col)] + line;
  }
  for (int col = first; still && col < grid_.ColCount() && total > 0; ++col) {
    const int before = widths[static_cast<std::size_t>(col)];
    // Rounds down to whole characters: with zero at 7, 45 pixels without the margin become 42.
    // What is cut off stays in room for the columns that follow, and the last one takes all that
    // is left.
    const int width = std::max(LeastWidth(), (Share(before + 1, room, total) - CellMargin) / zero * zero + CellMargin);
    SetWidth(col, col == grid_.ColCount() - 1 ? std::max(room, 0) : width);
    room -= width + line;
    total -= before + line;
  }
}

// The border of a group's last column is that of the whole group.
void TwwCustomDBGrid::TProportions::FillGroup() {
  int first = 0, last = 0;
  grid_.GetGroupHeaderRect(Border.Col, first, last, false);
  const bool grouped = !grid_.GroupOf(Border.Col - grid_.IndicatorOffset()).empty();
  if (!grouped || Border.Col != last || Border.WidthBefore == 0) return;
  const std::vector<int> widths = widths_;
  const int line = grid_.Options().Has(dgColLines);
  // Three columns of 100 without lines, the last dragged to 130: delta is 30 and sum 300. The
  // first gets 100 * 330 / 300 = 110, the second 100 * 220 / 200 = 110, and the last 100 + 10.
  int delta = grid_.ColWidth(last) - Border.WidthBefore, sum = Border.WidthBefore + line;
  for (int col = first; col < last; ++col) sum += widths[static_cast<std::size_t>(col)] + line;
  for (int col = first; col < last; ++col) {
    const int before = widths[static_cast<std::size_t>(col)];
    const int width = std::max(LeastWidth(), Share(before, delta + sum, sum));
    SetWidth(col, width);
    delta -= width - before;
    sum -= before;
  }
  SetWidth(last, std::max(LeastWidth(), Border.WidthBefore + delta));
}

void TwwCustomDBGrid::TProportions::SetWidth(int col, int width) {
  grid_.SetColWidth(col, width);
  const int line = col - grid_.IndicatorOffset();
  // A column without an entry in Selected gets its width on screen only.
  if (line >= grid_.Selected().Count()) return;
  const int characters = std::max(width - CellMargin, 0) / std::max(TextWidth(grid_.Font(), "0"), 1);
  const TMeanwhile editing(grid_.editing_selected_, true);
  if (Split(grid_.Selected()[line], '\t').size() > spTitle)
    UpdateSelectedField(grid_.Selected(), {}, std::to_string(characters), line, spWidth);
  else
    SetSelectedWidth(grid_.Selected(), line, characters);  // the title stays the field's
}

// --- What the grid does with it ----------------------------------------------------------------------------

void TwwCustomDBGrid::ForgetProportions() { proportions_->Forget(); }
void TwwCustomDBGrid::ResizeColumnsProportionally() { proportions_->Fill(); }

// The whole grid has another width.
void TwwCustomDBGrid::FollowWidth() {
  if (!UseProportionalColResize() || layout_lock_ > 0) return;
  const bool keep_fixed = options_.Has(dgFixedProportionalResize) && TCustomGrid::FixedCols() > 1;
  // With three fixed columns Border.Col is 2 during the call, so sharing starts at column 3.
  const TMeanwhile kept(proportions_->Border.Col, keep_fixed ? TCustomGrid::FixedCols() - 1 : proportions_->Border.Col);
  ResizeColumnsProportionally();
}
