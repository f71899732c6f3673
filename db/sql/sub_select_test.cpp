/*
 * Fills a query by hand instead of parsing a SELECT, then checks which values its sorted list
 * finds.
 */
#include "db/cursor/cursor_testing.h"
#include "db/sql/local_statement.h"

namespace {

class TSubSelectTest : public TCursorTest {
 protected:
  TLocalStatement statement{database};
  TDataQuery query{statement};

  // As after SELECT `field_no` FROM Horses.
  void SetResult(TLocalCursor& cursor, int field_no) {
    query.ResultFields.resize(1);
    query.ResultFields[0].ResultFieldNo = field_no;
    query.ResultFields[0].Result = TColumnType::Of(cursor.GetFieldDesc(field_no));
    query.ResultCursor = &cursor;
    query.ReadValues();
  }
};

TEST_F(TSubSelectTest, FindsValuesOfEveryRow) {
  Create(Horses());
  const auto cursor = Open();
  // Appended out of order, so the search succeeds only if the values have been sorted.
  for (const int number : {5, 3, 9, 7}) Append(*cursor, number, "Horse " + std::to_string(number), number % 4);

  SetResult(*cursor, 1);
  TExpToken node;
  ASSERT_TRUE(query.BindSubSelectColumn(node));
  EXPECT_EQ(node.DataType, eftInt32);
  EXPECT_TRUE(query.Contains({.Type = eftInt32, .Integer = 3}));
  // The column holds integers, yet 9.0 must match 9, while 4.5 falls between 3 and 5.
  EXPECT_TRUE(query.Contains({.Type = eftFloat, .Float = 9}));
  EXPECT_FALSE(query.Contains({.Type = eftFloat, .Float = 4.5}));
  EXPECT_FALSE(query.Contains(NullExpValue(eftInt32)));

  SetResult(*cursor, 2);
  EXPECT_TRUE(query.Contains({.Type = eftString, .Text = "Horse 7"}));
  // A beginning shared by all the names is not a match.
  EXPECT_FALSE(query.Contains({.Type = eftString, .Text = "Horse"}));

  // Its rows are those of the last execution.
  TTestRow row(*cursor);
  // Only the number is set, so the name is NULL. It must stay unknown to the list until ReadValues
  // runs again.
  row.Set("Number", 1);
  cursor->AppendRecord(row.Data(), true);
  EXPECT_FALSE(query.Contains(NullExpValue(eftString)));
  query.ReadValues();
  EXPECT_TRUE(query.Contains(NullExpValue(eftString)));
}

}  // namespace
