#pragma once

#include "app/book/book.h"

// What refers to what. A row names another one by its number.
//
// All that a rider writes has the rider's number in UserNum. Visits, results and costs name rows of the shared lists in
// the fields below. Each of them is a use, which the list counts in UsedNum: nobody can delete a horse that has been in
// a class. Results and costs repeat the show of their visit, and only the visit counts.
struct TSharedList {
  const char* Kind;               // what one of its rows is called
  TmeEngineTable* TBook::*Table;  // its first field is the name, its second one the number
  void (TBook::*AdjustUse)(int delta);
  const char *InVisits, *InResults, *InCosts;  // the fields that name its rows, with ";" between them
  bool MayBeLeftOut = false;                   // a class does without a judge
};

inline constexpr const char* SixJudges = "JudgeNum1;JudgeNum2;JudgeNum3;JudgeNum4;JudgeNum5;JudgeNum6";
inline constexpr TSharedList SharedLists[] = {
    {"Horse", &TBook::HorsesTable, &TBook::AdjustDudidUse, "", "DudidNum", ""},
    {"Class", &TBook::ClassTable, &TBook::AdjustClassUse, "", "ClassNum", ""},
    {"Judge", &TBook::JudgesTable, &TBook::AdjustJudgeUse, "JudgeNum", SixJudges, "", true},
    {"Show", &TBook::ShowTable, &TBook::AdjustShowUse, "ShowNum", "", ""},
    {"Point System", &TBook::PointSystemsTable, &TBook::AdjustPointSystemUse, "PointSystemNum", "", ""},
    {"Cost", &TBook::CostCategoriesTable, &TBook::AdjustCostCategoryUse, "", "", "CostNum"}};

// Calls `work` with each list that the current row uses, and with the field that names a row there. The row may also be
// one of a visit that is being written.
template <class F>
void ForEachUse(const TBook& book, const TDataSet& row, F work) {
  const auto* copy = dynamic_cast<const TMemoryDataSet*>(&row);
  const TDataSet* table = copy ? copy->FieldsOf() : &row;
  for (const TSharedList& list : SharedLists) {
    const char* fields = table == book.UserShowTable    ? list.InVisits
                         : table == book.ResultsTable   ? list.InResults
                         : table == book.UserCostsTable ? list.InCosts
                                                        : "";
    for (TField* field : row.GetFieldList(fields))
      if (field->AsInteger() > 0) work(list, *field);
  }
}
