#pragma once

#include <map>
#include <set>
#include <string>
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
// their category. A field refers to a list when its name ends with that of the list's number, a digit aside:
// "JudgeNum2", and so would "LentDudidNum", but not "ClassNumber".
class TUseChanges {
 public:
  void AddRow(const TDataSet& row, int delta);  // the current row of Results, UserShows or UserCosts

  // A row refers to a number that its list has not given to anybody yet.
  bool AreAhead(const TBook& book) const;

  // In a transaction. A number that names no row changes nothing. False: there was one, which is to be used more often
  // but has been deleted in another copy of the program.
  bool Write(TBook& book);

  // Names what a row of the visit that is being written has of those: "Judge (Barrels, Fox)". What may be
  // left out is then taken out.
  std::string TakeOutDeleted(TDataSet& row) const;

  // After a repair, in a transaction: these are all uses that there are. Every counter is set, and a number that has no
  // row any more gets one, "Horse 7". Answers whether there was such a number, or a row that had lost its name.
  bool Restore(TBook& book) const;

 private:
  using TListRow = std::pair<int, int>;  // which list, and the row's number
  std::map<TListRow, int> changes_;
  std::set<TListRow> deleted_;
};
