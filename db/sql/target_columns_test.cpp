/*
 * Plans a statement, runs the steps that bind its target columns and values, and looks at the
 * messages or at the changed expressions. T and U share the column ID but differ in the others,
 * which shows whether a name was sought in the right table. Parameters get their values only after
 * binding, so that both passes of CheckTargetValues are seen.
 */
#include "db/sql/planning_testing.h"

namespace {

class TTargetColumnsTest : public TPlanningTest {
 protected:
  void SetUp() override {
    Create(Define({Field("ID", eftInt32), Field("Born", eftDate), Field("Cost", eftFloat)}, Index("", {1})), "T");
    Create(Define({Field("ID", eftInt32), Field("Name", eftString, 20)}, Index("", {1})), "U");
  }

  // The order matters: values taken from a SELECT must exist before they are counted, and columns
  // must have types before values are checked against them. The check leaves out parameters, which
  // have no values yet.
  TDataQuery& Bind(const std::string& sql) {
    TDataQuery& query = Plan(sql);
    if (query.InsertQuery) query.TakeSelectValues();
    // Only an INSERT may have "*" in place of its columns.
    query.ResolveTargetColumns(query.Kind == skInsert);
    query.CheckTargetValues(false);
    return query;
  }
};

TEST_F(TTargetColumnsTest, ValuesFitTheirColumns) {
  struct {
    const char* Sql;
    const char* Message;
  } const cases[] = {
      {"INSERT INTO T VALUES (1, '2004-02-29', 2.5)", "no error"},
      {"INSERT INTO T (cost, t.id) VALUES (NULL, 5)", "no error"},
      {"INSERT INTO T VALUES (1, NULL, 2, 3)", "The number of values must match the number of table columns"},
      {"INSERT INTO T (Born) VALUES ('2005-13-45')",
       "Date, time, or timestamp expression expected, instead found '2005-13-45' in update values"},
      {"INSERT INTO T (ID) VALUES (Cost)",
       "Invalid column name 'Cost' or table correlation name '' specified in insert values"},
      {"UPDATE T SET Cost = 'abc'", "Type mismatch between column 'Cost' and constant 'abc' in update values"},
      {"UPDATE T SET Cost = Cost + 1, Born = '2004-02-29'", "no error"},
      {"UPDATE T SET Age = 1", "Invalid column name 'Age' or table correlation name '' specified in table columns"},
      // Only the first table is written.
      {"UPDATE T SET Name = 'x' FROM T, U WHERE T.ID = U.ID",
       "Invalid column name 'Name' or table correlation name '' specified in table columns"},
      {"INSERT INTO T (ID, Cost) SELECT ID FROM U", "The number of values must match the number of table columns"},
      {"INSERT INTO U SELECT * FROM U", "no error"}};
  // For a statement that binds, MessageOf gives "no error", so both outcomes fit in one table.
  for (const auto& each : cases) EXPECT_EQ(MessageOf([&] { Bind(each.Sql); }), each.Message) << each.Sql;
}

TEST_F(TTargetColumnsTest, DatesAreReadOnce) {
  const TDataQuery& query = Bind("INSERT INTO T (Born) VALUES ('2004-02-29')");
  // Binding has replaced the text by a date in the expression itself, so execution has no text
  // left to convert.
  EXPECT_EQ(Show(query.UpdateValues[0].Expression->Value()), "2004-02-29");
  EXPECT_EQ(query.UpdateValues[0].Expression->DataType, eftDate);
}

// They have no types before they have values.
TEST_F(TTargetColumnsTest, ParametersAreCheckedAtExecution) {
  // Binding passes although UPPER needs a text, because the expression with the parameter is
  // skipped.
  TDataQuery& query = Bind("UPDATE U SET Name = UPPER(?)");
  // An integer shows that the second pass does check the argument. The same query is then checked
  // again with a text, so a failed check must not spoil the expression.
  statement.ParamTokens()[0]->SetValue({.Type = eftInt32, .Integer = 1});
  EXPECT_EQ(MessageOf([&] { query.CheckTargetValues(true); }),
            "Type mismatch between UPPER function and function argument in update values");
  statement.ParamTokens()[0]->SetText("x");
  query.CheckTargetValues(true);
  EXPECT_EQ(query.UpdateValues[0].Expression->DataType, eftString);
}

TEST_F(TTargetColumnsTest, FunctionTablesAreOpenedForTheirCounters) {
  const TDataQuery& query = Bind("INSERT INTO T (ID) VALUES (LASTAUTOINC('U') + IDENT_CURRENT('u'))");
  // Both functions name the same table in different case, and it is to be listed once.
  ASSERT_EQ(query.FunctionTables.size(), 1u);
  EXPECT_EQ(query.FunctionTables[0]->TableName, "U");
}

}  // namespace
