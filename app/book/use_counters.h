#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>

#include "app/book/book.h"

// What a change does to the use counters: one sum for each row of the shared lists, so that a hundred results on one
// horse are one write. Results count their horse, class and judges; visits their show, judge and point system; costs
// their category. A field refers to a list when its name ends with that of the list's number, a digit aside:
// "JudgeNum2", and so would "LentDudidNum", but not "ClassNumber".
class TUseChanges {
 public:
  void AddRow(const TDataSet& row, int delta);  // the current row

  // In a transaction. A number that names no row changes nothing. False: there was one, which is to be used more often
  // but has been deleted in another copy of the program.
  bool Write(TBook& book);

  // Names what a row of the visit that is being written has of those: "Judge (Barrels, Fox)". What may be
  // left out is then taken out.
  std::string TakeOutDeleted(TDataSet& row) const;

  // In a transaction, when these are all uses that there are: every counter is set, and a number without a row gets one
  // named after it, "Horse 7". Whether there was such a number, or a row without a name.
  bool Restore(TBook& book) const;

 private:
  using TListRow = std::pair<int, int>;  // which list, and the row's number
  std::map<TListRow, int> changes_;
  std::set<TListRow> deleted_;
};
