#pragma once

#include <map>
#include <utility>

#include "app/book/book.h"

// Puts a row with that number into a list or Users. Its name is the kind and the number; `fill` writes the other
// fields.
void InsertNumbered(TmeEngineTable& list, int number, const std::string& kind, const std::function<void()>& fill);
bool NameLostRow(TmeEngineTable& list, const std::string& kind);  // the current one, if it has no name any more

// The show's number stands in a visit and in each of its results and costs. Where a damaged disk has made one of the
// two current rows name a show that there never was, the other one is right.
void MendShow(TmeEngineTable& visits, TmeEngineTable& rows, int last_show);

// What a change does to the use counters: one sum for each row of the shared lists, so that a hundred results on one
// horse are one write. Results count their horse, class and judges; visits their show, judge and point system; costs
// their category. A field refers to a list when its name has that of the list's number in it: "JudgeNum2", and so would
// "LentDudidNum".
class TUseChanges {
 public:
  void AddRow(const TDataSet& row, int delta);  // the current row of Results, UserShows or UserCosts

  // In a transaction. A number that names no row changes nothing, but where there was one that has been deleted since,
  // using it more often raises.
  void Write(TBook& book) const;

  // After a repair, in a transaction: these are all uses that there are. Every counter is set, and a number that has no
  // row any more gets one, "Horse 7". Answers whether there was such a number, or a row that had lost its name.
  bool Restore(TBook& book) const;

 private:
  enum TList { Horses, Classes, Judges, Shows, PointSystems, CostCategories };
  std::map<std::pair<TList, int>, int> changes_;
};
