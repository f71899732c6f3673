/*
 * Writes results and costs for two users and for several days, shows and years, then checks which
 * rows the yearly queries pick and what they add up to. The first test opens, sums and closes each
 * of the four queries twice, so a reopened query has to give the same again. The second sets the
 * parameters of the point query itself and checks the points worked out from place and point
 * system.
 */
#include "app/book/book_testing.h"

namespace {

class TYearlyTotalsTest : public TBookTest {
 protected:
  std::string Row(const TDataSet& query, const std::string& fields) {
    std::string text;
    for (const TVariant& value : query.FieldValues(fields)) text += (text.empty() ? "" : "|") + value.AsString();
    return text;
  }
  // Leaves the query behind its last row, so a check of the current row has to come before it.
  std::vector<std::string> All(TDataSet& query, const std::string& fields) {
    std::vector<std::string> rows;
    for (query.First(); !query.Eof(); query.Next()) rows.push_back(Row(query, fields));
    return rows;
  }
  using TRows = std::vector<std::string>;
};

TEST_F(TYearlyTotalsTest, AreOfOneUserShowAndYear) {
  const auto result = [](int class_num, double points, double money, double fee) {
    return TTestBook::TValues{{"ClassNum", class_num}, {"DudidNum", 1}, {"ClassPoints", points}, {"PrizeMoney", money},
                              {"ClassFee", fee},       {"Place", 2},    {"NumRiders", 9}};
  };
  Write(Day(5, 8), 1, {result(2, 4.5, 20.25, 12), result(1, 0.2, 0, 10)},
        {{{"CostNum", 2}, {"Cost", 50}}, {{"CostNum", 2}, {"Cost", 50}}});
  Write(Day(5, 9), 1, {result(1, 0, 0.1, 0)}, {{{"CostNum", 3}, {"Cost", 7.35}}});
  // This entry has another year, the next another show, and Bob's another user; their 8 points and
  // 99s would show up in a wrong total.
  Write(Day(5, 8, 2005), 1, {result(3, 8, 99, 99)}, {{{"CostNum", 2}, {"Cost", 99}}});
  Write(Day(6, 1), 2, {result(3, 8, 99, 15)});
  GoTo("Bob");
  Write(Day(5, 8), 1, {result(1, 8, 99, 99)}, {{{"CostNum", 2}, {"Cost", 99}}});
  GoTo("Anna");

  const TDateTime date = EncodeDate(2004, 12, 31);
  for (int again = 0; again < 2; ++again) {
    book->OpenPointsQuery(1, date);
    book->SumPoints();
    // 4.5 + 0.2; the result of 9 May with 0 points is not among the rows expected below.
    EXPECT_EQ(book->PointsText(book->PointsTotal), "4.7 Points");
    EXPECT_EQ(Row(*book->PointQuery2, "ClassName"), "Barrels") << "the sum goes back to the first row";
    EXPECT_EQ(All(*book->PointQuery2, "ClassName;Place;ClassPoints"), (TRows{"Barrels|2|0.2", "Poles|2|4.5"}));
    book->ClosePointsQuery();
    book->OpenMoneyQuery(1, date);
    book->SumMoney();
    EXPECT_EQ(book->MoneyTotal, TCurrency(20.35));
    book->CloseMoneyQuery();
    book->OpenClassFeeQuery(1, date);
    book->SumClassFees();
    EXPECT_EQ(book->ClassFeeTotal, TCurrency(22));
    book->CloseClassFeeQuery();
    book->OpenShowCostsQuery(1, date);
    book->SumShowCosts();
    // The class fees, 12 + 10, count as one cost of 22 beside 50 + 50 + 7.35; the two equal rows
    // of 50 both stay.
    EXPECT_EQ(book->ShowCostsTotal, TCurrency(129.35));
    EXPECT_EQ(All(*book->ShowCostsQuery, "CategoryName;Cost"),
              (TRows{"Class Fees|22", "Fuel|50", "Fuel|50", "Hay|7.35"}));
    book->CloseShowCostsQuery();
  }
  book->OpenShowCostsQuery(2, date);
  book->SumShowCosts();
  EXPECT_EQ(All(*book->ShowCostsQuery, "CategoryName;Cost"), (TRows{"Class Fees|15"}));
  book->CloseShowCostsQuery();
  book->OpenPointsQuery(2, EncodeDate(2003, 1, 1));
  book->SumPoints();
  EXPECT_EQ(book->PointsTotal, 0);
  EXPECT_EQ(book->PointsText(1), "1 Point");
}

TEST_F(TYearlyTotalsTest, PointsFollowThePointSystem) {
  // Place 2 in system 3 gives 7 points; place 0 leaves the field empty, hence the bare bar in
  // "Trail|".
  Write(Day(5, 8), 1,
        {{{"ClassNum", 1}, {"DudidNum", 1}, {"PointSystemNum", 3}, {"Place", 2}},
         {{"ClassNum", 2}, {"DudidNum", 1}, {"PointSystemNum", 1}, {"Place", 2}},
         {{"ClassNum", 3}, {"DudidNum", 1}, {"PointSystemNum", 2}, {"Place", 0}}});
  TEngineQuery& query = *book->PointQuery;
  query.Params().SetValue("UserNum", 1);
  query.Params().SetValue("ShowNum", 1);
  query.Params().SetValue("TheYear", 2004);
  query.Open();
  EXPECT_EQ(All(query, "ClassName;Points"), (TRows{"Barrels|7", "Trail|"}));
}

}  // namespace
