#include "db/cursor/key_places.h"

#include <algorithm>
#include <numeric>
#include <utility>

int TKeyPlaces::Count() const {
  return std::accumulate(stretches_.begin(), stretches_.end(), 0,
                         [](int count, const TStretch& stretch) { return count + stretch.To - stretch.From; });
}

void TKeyPlaces::Arrange() {
  std::sort(stretches_.begin(), stretches_.end(), [](const TStretch& a, const TStretch& b) { return a.From < b.From; });
  std::size_t kept = 0;
  for (const TStretch& stretch : stretches_) {
    if (kept > 0 && stretch.From <= stretches_[kept - 1].To)
      stretches_[kept - 1].To = std::max(stretches_[kept - 1].To, stretch.To);
    else
      stretches_[kept++] = stretch;
  }
  stretches_.resize(kept);
}

void TKeyPlaces::Invert() {
  Arrange();
  int from = 0;
  for (const TStretch& stretch : std::exchange(stretches_, {})) {
    Add({from, stretch.From});
    from = stretch.To;
  }
  Add({from, total_});
}
