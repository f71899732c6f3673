/*
 * Tests the folding of values for the field types, the recognition of queries that are one group,
 * and HAVING conditions from planning to evaluation. The folding tests call AccumulateAggregate on
 * local variables. The others plan SQL against table A, and the HAVING cases then evaluate against
 * a hand-made result record, so no query has to run.
 */
#include "db/sql/planning_testing.h"
#include "db/values/value_text.h"

namespace {

class TAggregatesTest : public TPlanningTest {
 protected:
  void SetUp() override { CreateTable("A", {"X", "Y"}, {{1, 10, 5}}); }

  // The check must come first: it binds X in SUM(X), and the replacement then removes that
  // argument from the tree.
  TDataQuery& PlanHaving(const std::string& sql) {
    TDataQuery& query = Plan(sql);
    query.CheckHavingCondition();
    query.ReplaceHavingAggregates();
    return query;
  }
};

// Folds values of the type into an accumulator, which starts as NULL.
template <class T, class TSum = T>
TSum Fold(TAggregateKind kind, EngineFieldType type, std::initializer_list<T> values) {
  TSum accumulator{};
  bool is_null = true;
  for (const T value : values) {
    // std::exchange hands over true for the first value and false for the rest, so only the first
    // call sees a NULL accumulator.
    AccumulateAggregate(kind, type, std::exchange(is_null, false), &accumulator, &value, 0);
  }
  return accumulator;
}

TEST(AccumulateAggregate, KnowsEveryType) {
  using std::int16_t, std::int32_t, std::int64_t, std::uint16_t;
  EXPECT_EQ(Fold<int64_t>(akSum, eftInt64, {3'000'000'000, 5}), 3'000'000'005);
  // One past the largest 32-bit number wraps round to the smallest. That is written as a
  // subtraction because 2'147'483'648 is no 32-bit literal to negate.
  EXPECT_EQ(Fold<int32_t>(akSum, eftInt32, {2'147'483'647, 1}), -2'147'483'647 - 1);
  EXPECT_EQ(Fold<double>(akRunSum, eftFloat, {1.5, 2}), 3.5);
  EXPECT_EQ(Fold<int16_t>(akMax, eftInt16, {-5, -2, -9}), -2);
  EXPECT_EQ(Fold<int32_t>(akMin, eftDate, {700'000, 699'999}), 699'999);
  // 40'000 would be negative as a signed 16-bit number and lose against 1, so this case shows that
  // the type is read as unsigned.
  EXPECT_EQ(Fold<uint16_t>(akMax, eftWord, {1, 40'000}), 40'000);
  EXPECT_EQ(Fold<double>(akMin, eftTimeStamp, {-1, -3, 0}), -3);
  EXPECT_EQ(Fold<int32_t>(akCount, eftInt32, {1, 1, 1}), 3);
  // 50 noons are more milliseconds than 32 bits hold.
  int64_t sum = 0;
  // A noon is 43'200'000 ms. 49 of them still fit into 32 signed bits, but 50 make 2'160'000'000,
  // above the limit of 2'147'483'647.
  for (int i = 0; i < 50; ++i) {
    const int32_t noon = DayMilliseconds / 2;
    AccumulateAggregate(akAvg, eftTime, i == 0, &sum, &noon, 0);
  }
  EXPECT_EQ(sum, int64_t{50} * DayMilliseconds / 2);
}

TEST(AccumulateAggregate, AddsMoneyExactly) {
  std::uint8_t sum[34] = {}, value[34];
  for (int i = 0; i < 10; ++i) {
    CurrencyToBCD(2, value, TCurrency::OfUnits(1'000));  // 0.10
    AccumulateAggregate(akSum, eftBCD, i == 0, sum, value, 2);
  }
  // A unit is a ten-thousandth, so ten times 0.10 must give exactly 10'000 units, or 1.00. Binary
  // floating point would miss that slightly.
  EXPECT_EQ(BCDToCurrency(sum).Units(), 10'000);
}

TEST_F(TAggregatesTest, KnowsWhatIsOneGroup) {
  EXPECT_TRUE(Plan("SELECT COUNT(*), 5 FROM A").AllColumnsAggregate());
  EXPECT_FALSE(Plan("SELECT COUNT(*), X FROM A GROUP BY X").AllColumnsAggregate());
  EXPECT_TRUE(Plan("SELECT COUNT(*) FROM A").IsSingleTableCountStar());
  EXPECT_FALSE(Plan("SELECT COUNT(X) FROM A").IsSingleTableCountStar());
  // The same table named twice counts as two source tables.
  EXPECT_FALSE(Plan("SELECT COUNT(*) FROM A, A B").IsSingleTableCountStar());
}

TEST_F(TAggregatesTest, HavingReadsTheResult) {
  // Any table with fields of these types can stand for the result.
  Create(Define({Field("Y", eftInt32), Field("Total", eftInt64)}, Index("", {1})), "Result");
  const auto result = Open("Result");
  struct {
    const char* Having;
    bool Above100;
  } const cases[] = {{"SUM(X) > 100", true},    {"sum(a.x) > 100 AND Y = 5", true}, {"Total > 100", true},
                     {"\"Total\" > 100", true}, {"ABS(SUM(X)) <= 100", false},      {"NOT (Total > 100)", false}};
  for (const auto& each : cases) {
    TDataQuery& query = PlanHaving("SELECT Y, SUM(X) AS Total FROM A GROUP BY Y HAVING " + std::string(each.Having));
    query.ResultCursor = result.get();
    // 101 and 100 lie on either side of the limit. Above100 tells which of the two the condition
    // accepts: for ABS(SUM(X)) <= 100 it is false, so 101 must fail and 100 must pass.
    for (const int total : {101, 100}) {
      TTestRow row(*result);
      row.Set("Y", 5).Set("Total", total);
      EXPECT_EQ(query.EvaluateHaving(row.Data()), (total > 100) == each.Above100) << each.Having << ' ' << total;
    }
  }
}

TEST_F(TAggregatesTest, HavingNeedsItsAggregatesInTheResult) {
  const auto message = [&](const std::string& having) {
    return MessageOf([&] { PlanHaving("SELECT Y, SUM(X) FROM A GROUP BY Y HAVING " + having); });
  };
  // This message comes from the replacement of aggregates, the next two from the check before it.
  EXPECT_EQ(message("MAX(X) > 100"), "Expression in HAVING clause not found in source columns");
  EXPECT_EQ(message("SUM(X) + 1"), "HAVING clause must be a boolean expression");
  EXPECT_EQ(message("Key = 1"), "Invalid column name 'Key' or table correlation name '' specified in HAVING clause");
}

}  // namespace
