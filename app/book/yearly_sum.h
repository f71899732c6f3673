#pragma once

#include "app/book/book.h"

// One of the four sums of a year: what the current user earned or paid at a show. The book has a query for each, whose
// rows a window or a report shows, and a total.
//
//   const TYearlyRows rows(book, MoneySum);  the current visit's show, in the year of the visit
//   ... book.MoneyQuery stands on its first row, and MoneySum.Total(book) is the total ...
struct TYearlySum {
  void (TBook::*Open)(int show_num, TDateTime date);
  void (TBook::*Sum)();
  void (TBook::*Close)();
  double (*Total)(const TBook& book);
};

inline constexpr TYearlySum PointsSum = {&TBook::OpenPointsQuery, &TBook::SumPoints, &TBook::ClosePointsQuery,
                                         [](const TBook& book) { return book.PointsTotal; }};
inline constexpr TYearlySum MoneySum = {&TBook::OpenMoneyQuery, &TBook::SumMoney, &TBook::CloseMoneyQuery,
                                        [](const TBook& book) { return book.MoneyTotal.AsFloat(); }};
inline constexpr TYearlySum ClassFeesSum = {&TBook::OpenClassFeeQuery, &TBook::SumClassFees, &TBook::CloseClassFeeQuery,
                                            [](const TBook& book) { return book.ClassFeeTotal.AsFloat(); }};
inline constexpr TYearlySum ShowCostsSum = {&TBook::OpenShowCostsQuery, &TBook::SumShowCosts,
                                            &TBook::CloseShowCostsQuery,
                                            [](const TBook& book) { return book.ShowCostsTotal.AsFloat(); }};

// The rows of a sum are open while one lives.
class TYearlyRows {
 public:
  TYearlyRows(TBook& book, const TYearlySum& sum);
  ~TYearlyRows() { Close(); }
  TYearlyRows(const TYearlyRows&) = delete;

 private:
  void Close();
  TBook& book_;
  const TYearlySum& sum_;
};
