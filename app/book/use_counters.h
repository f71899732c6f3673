#pragma once

#include <map>
#include <utility>

#include "app/book/book.h"

// What a change does to the use counters: one sum for each row of the shared lists, so that a hundred results on one
// horse are one write. Results count their horse, class and judges; visits their show, judge and point system; costs
// their category.
class TUseChanges {
 public:
  void AddRow(const TDataSet& row, int delta);  // the current row of Results, UserShows or UserCosts

  // In a transaction. A number that names no row changes nothing, but where there was one that has been deleted since,
  // using it more often raises.
  void Write(TBook& book) const;

 private:
  enum TList { Horses, Classes, Judges, Shows, PointSystems, CostCategories };
  std::map<std::pair<TList, int>, int> changes_;
};
