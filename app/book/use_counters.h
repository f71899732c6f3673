#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>

#include "app/book/references.h"

// What a change does to the use counters of the shared lists: one sum for each of their rows, so that a hundred results
// on one horse are one write.
class TUseChanges {
 public:
  explicit TUseChanges(TBook& book) : book_(book) {}

  void AddRow(const TDataSet& row, int delta);  // the current row

  // In a transaction. A number that names no row changes nothing. False: there was one, which is to be used more often
  // but has been deleted in another copy of the program.
  bool Write();

  // Names what a row of the visit that is being written has of those: "Judge (Barrels, Fox)". What may be
  // left out is then taken out.
  std::string TakeOutDeleted(TDataSet& row) const;

 private:
  using TListRow = std::pair<const TSharedList*, int>;  // by its number
  TBook& book_;
  std::map<TListRow, int> changes_;
  std::set<TListRow> deleted_;
};
