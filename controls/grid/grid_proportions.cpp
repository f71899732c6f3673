// Columns that together fill the grid, with dgProportionalColResize.
#include "controls/grid/data_grid.h"
#include "controls/services/field_settings.h"
#include "platform/core/meanwhile.h"
#include "platform/core/text.h"

namespace {

constexpr int Spare = 2;  // pixels that stay free behind the last column

int Share(int part, int room, int total) { return static_cast<int>(std::int64_t{part} * room / total); }

}  // namespace

int TwwCustomDBGrid::LeastColWidth() { return 2 * TextWidth(Font(), "0") + CellMargin; }

// The border of a group's last column is that of the whole group.
void TwwCustomDBGrid::ResizeGroup() {
  int first = 0, last = 0;
  GetGroupHeaderRect(sized_col_, first, last, false);
  if (GroupOf(sized_col_ - IndicatorOffset()).empty() || sized_col_ != last || size_start_width_ == 0) return;
  const std::vector<int> saved = saved_widths_;
  const int line = options_.Has(dgColLines), least = LeastColWidth();
  int delta = ColWidth(last) - size_start_width_, sum = size_start_width_ + line;
  for (int col = first; col < last; ++col) sum += saved[static_cast<std::size_t>(col)] + line;
  for (int col = first; col < last; ++col) {
    const int before = saved[static_cast<std::size_t>(col)], width = std::max(least, Share(before, delta + sum, sum));
    SetProportionalWidth(col, width);
    delta -= width - before;
    sum -= before;
  }
  SetProportionalWidth(last, std::max(least, size_start_width_ + delta));
}

void TwwCustomDBGrid::SetProportionalWidth(int col, int width) {
  SetColWidth(col, width);
  const int line = col - IndicatorOffset();
  if (line >= selected_.Count()) return;
  const int characters = std::max(width - CellMargin, 0) / std::max(TextWidth(Font(), "0"), 1);
  TMeanwhile editing(editing_selected_, true);
  if (Split(selected_[line], '\t').size() > spTitle)
    UpdateSelectedField(selected_, {}, std::to_string(characters), line, spWidth);
  else
    SetSelectedWidth(selected_, line, characters);  // the title stays the field's
}

void TwwCustomDBGrid::ResizeColumnsProportionally() {
  if (static_cast<int>(saved_widths_.size()) != ColCount() || use_fields_ || selected_.Count() == 0) return;
  const TUndisturbed still(this, Rearrangements());
  TMeanwhile locked(layout_lock_, layout_lock_ + 1);
  const std::vector<int> saved = saved_widths_;
  if (sized_col_ >= 0) ResizeGroup();
  if (!still) return;

  const int line = options_.Has(dgColLines), zero = std::max(TextWidth(Font(), "0"), 1), least = LeastColWidth();
  const int first = sized_col_ >= 0 ? sized_col_ + 1 : IndicatorOffset();
  int total = -1, room = ClientWidth() - Spare + (first > 0 ? line : 0);
  for (int col = 0; col < ColCount(); ++col) {
    if (col < first)
      room -= ColWidth(col) + line;
    else
      total += saved[static_cast<std::size_t>(col)] + line;
  }
  for (int col = first; still && col < ColCount() && total > 0; ++col) {
    const int before = saved[static_cast<std::size_t>(col)];
    const int width = std::max(least, (Share(before + 1, room, total) - CellMargin) / zero * zero + CellMargin);
    SetProportionalWidth(col, col == ColCount() - 1 ? std::max(room, 0) : width);
    room -= width + line;
    total -= before + line;
  }
}

// The whole grid has another width.
void TwwCustomDBGrid::FollowWidth() {
  if (!UseProportionalColResize() || layout_lock_ > 0) return;
  const bool keep_fixed = options_.Has(dgFixedProportionalResize) && TCustomGrid::FixedCols() > 1;
  TMeanwhile start(sized_col_, keep_fixed ? TCustomGrid::FixedCols() - 1 : sized_col_);
  ResizeColumnsProportionally();
}
