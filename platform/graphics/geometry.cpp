#include "platform/graphics/geometry.h"

void TRegion::AddRun(int row, int left, int right) {
  if (left >= right) return;
  if (!rects_.empty() && rects_.back().Bottom - 1 != row) {
    MergeLastRow();
    row_start_ = rects_.size();
  }
  rects_.push_back({left, row, right, row + 1});
}

// The last row ends; when it looks like the band above it, that band grows by it.
void TRegion::MergeLastRow() {
  const std::size_t runs = rects_.size() - row_start_;
  bool same =
      row_start_ - band_start_ == runs && row_start_ > 0 && rects_[band_start_].Bottom == rects_[row_start_].Top;
  for (std::size_t i = 0; same && i < runs; ++i)
    same = rects_[band_start_ + i].Left == rects_[row_start_ + i].Left &&
           rects_[band_start_ + i].Right == rects_[row_start_ + i].Right;
  if (!same) {
    band_start_ = row_start_;
    return;
  }
  for (std::size_t i = 0; i < runs; ++i) rects_[band_start_ + i].Bottom = rects_[row_start_].Bottom;
  rects_.resize(row_start_);
}

bool TRegion::Contains(TPoint point) const {
  auto band = std::partition_point(rects_.begin(), rects_.end(), [&](const TRect& rect) {
    return rect.Bottom <= point.Y || (rect.Top <= point.Y && rect.Right <= point.X);
  });
  return band != rects_.end() && band->Contains(point);
}

TRect TRegion::Bounds() const {
  TRect bounds;
  for (const TRect& rect : rects_) bounds = bounds + rect;
  return bounds;
}
