/*
 * Plans SELECTs over two small tables and checks the columns that result: captions, types, source
 * fields and the messages for lists that are refused. The fixture makes the tables A and B anew
 * for each test. Both have an ID, so that clashes of names and the choice between tables can be
 * seen. CaptionsOf and ExpectMessage reduce a plan to one text to compare.
 */
#include "db/sql/planning_testing.h"

namespace {

class TResultColumnsTest : public TPlanningTest {
 protected:
  void SetUp() override {
    Create(Define({Field("ID", eftInt32, 0, estAutoInc), Field("Name", eftString, 20), Field("Price", eftFloat),
                   Field("Place", eftInt16), Field("Notes", eftBlob, 0, estMemo)},
                  Index("", {1})),
           "A");
    Create(Define({Field("ID", eftInt32), Field("Born", eftDate), Field("Code", eftBytes, 200)}, Index("", {1})), "B");
  }

  // Puts SELECT in front, so the cases begin with the select list.
  std::string CaptionsOf(const std::string& sql) {
    std::string text;
    for (const TResultField& field : Plan("SELECT " + sql).ResultFields)
      text += (text.empty() ? "" : ", ") + field.Caption;
    return text;
  }
  // MessageOf gives "no error" when nothing is raised, so this checks accepted statements as well.
  void ExpectMessage(const std::string& sql, const std::string& message) {
    EXPECT_EQ(MessageOf([&] { Plan(sql); }), message) << sql;
  }
};

TEST_F(TResultColumnsTest, CaptionsAreUnique) {
  struct {
    const char* Sql;
    const char* Captions;
  } const cases[] = {
      {"* FROM A, B", "ID, Name, Price, Place, Notes, ID_1, Born, Code"},
      {"B.*, A.Name FROM A, B", "ID, Born, Code, Name"},
      {"COUNT(*), SUM(Price), RUNSUM(Price), MIN(Place), MAX(Place) Best, AVG(Price) FROM A",
       "Count Of *, Sum Of Price, Running Sum Of Price, Min Of Place, Best, Average Of Price"},
      {"Price * 2, Price * 2, SUM(Price + 1) FROM A GROUP BY 1", "Expression, Expression_1, Sum Of Expr"},
      {"Name AS \"1234567890abcdefghijklmnopqrstuvwxyz1234\" FROM A", "abcdefghijklmnopqrstuvwxyz1234"},
      {"\"Name\", 'no column' FROM A", "Name, Expression"}};
  // The long caption has 40 characters and keeps its last 30. "Name" in quotes is found as a
  // column, while 'no column' matches none and stays an expression.
  for (const auto& each : cases) EXPECT_EQ(CaptionsOf(each.Sql), each.Captions) << each.Sql;
}

TEST_F(TResultColumnsTest, TypesFollowTheExpressions) {
  const TDataQuery& query = Plan("SELECT SUM(Place), SUM(ID), AVG(Place), MAX(ID), COUNT(Name), MIN(Price) FROM A");
  // Sums are widened, Int16 to Int32 and Int32 to Int64, and an average of integers is a float;
  // MAX keeps the type of its argument.
  const EngineFieldType types[] = {eftInt32, eftInt64, eftFloat, eftInt32, eftInt32, eftFloat};
  for (std::size_t i = 0; i < std::size(types); ++i) EXPECT_EQ(query.ResultFields[i].Result.Type, types[i]) << i;
  // Column 3 is MAX(ID): the result must not count up by itself.
  EXPECT_EQ(query.ResultFields[3].Result.SubType, estNone);

  const TDataQuery& texts = Plan("SELECT Name || Name, '', Notes || Name, NULL FROM A");
  // 20 + 20 characters and the zero.
  EXPECT_EQ(texts.ResultFields[0].Result.Size, 41);
  EXPECT_EQ(texts.ResultFields[1].Result.Size, 2);
  EXPECT_EQ(texts.ResultFields[3].Result.Type, eftString);
  EXPECT_TRUE(texts.HasBlobExpression);
  std::string long_text = "SELECT Name";
  for (int i = 0; i < 15; ++i) long_text += " || Name";
  // Sixteen names would need 16 * 20 + 1 = 321, which is cut to the largest field and its zero.
  EXPECT_EQ(Plan(long_text + " FROM A").ResultFields[0].Result.Size, 251);
}

// ID is in both tables and B stands first in FROM, so B gives it, although A was created first.
TEST_F(TResultColumnsTest, ANameWithoutTableIsThatOfTheFirstOne) {
  const TDataQuery& query = Plan("SELECT ID, Born FROM B, A");
  EXPECT_EQ(query.ResultFields[0].CorrelationName, "B");
  EXPECT_EQ(query.ResultFields[0].SourceFieldNo, 1);
  EXPECT_EQ(query.ResultFields[1].SourceFieldNo, 2);
}

TEST_F(TResultColumnsTest, RefusesWhatIsNoResult) {
  ExpectMessage("SELECT A.* AS X FROM A",
                "Invalid use of column correlation name 'X' for '*' specified in source columns");
  ExpectMessage("SELECT Z.* FROM A",
                "Invalid column name '*' or table correlation name 'Z' specified in source columns");
  ExpectMessage("SELECT Age FROM A",
                "Invalid column name 'Age' or table correlation name '' specified in source columns");
  // A star has no value within an expression. Only the failure is checked, not its message.
  for (const char* star : {"ID + *", "ID, -A.*", "ID = *", "CAST(* AS CHAR(10))", "* + 1",
                           "IF(* IS NULL THEN 1 ELSE 2)", "SUM(*)", "COUNT(-*)", "ID + [*]"})
    EXPECT_NE(MessageOf([&] { Plan("SELECT " + std::string(star) + " FROM A"); }), "no error") << star;
  ExpectMessage("SELECT COUNT(*), COUNT(A.*) FROM A", "no error");
  // Each star is expanded by itself, even in parentheses; the repeated columns get numbered
  // captions.
  ExpectMessage("SELECT *, A.*, (*) FROM A", "no error");
  const std::string mixed = "Invalid use of aggregate function(s), the necessary GROUP BY clause is missing";
  ExpectMessage("SELECT Name, COUNT(*) FROM A", mixed);
  ExpectMessage("SELECT Price + 1, COUNT(*) FROM A", mixed);
  ExpectMessage("INSERT INTO B (Name) SELECT Name, COUNT(*) FROM A", mixed);
  // The first part has its GROUP BY, the second has not: each part of a UNION is checked on its
  // own.
  ExpectMessage("SELECT Name, COUNT(*) FROM A GROUP BY Name UNION SELECT Name, COUNT(*) FROM A", mixed);
  // A constant may stand beside an aggregate without GROUP BY.
  ExpectMessage("SELECT 5, COUNT(*) FROM A", "no error");
  ExpectMessage("SELECT Name, COUNT(*) FROM A GROUP BY Name", "no error");
  ExpectMessage("SELECT CAST(Code AS BYTES(250)), Name FROM A, B", "no error");

  std::string many = "SELECT 1";
  // Starts at 1 because the text already has one column; that makes 1024, the most allowed, and
  // the next check adds one more.
  for (int i = 1; i < 1024; ++i) many += ", 1";
  ExpectMessage(many + " FROM A", "no error");
  ExpectMessage(many + ", 1 FROM A", "Maximum number of columns (1024) in result set exceeded");
}

TEST_F(TResultColumnsTest, PartsOfAUnionHaveTheSameColumns) {
  // The second text has 27 characters against 20 for Name, and only A.ID counts up by itself:
  // neither length nor subtype has to match.
  ExpectMessage("SELECT ID, Name FROM A UNION SELECT ID, 'a longer text than the name' FROM B", "no error");
  ExpectMessage("SELECT ID, Name FROM A UNION SELECT ID FROM B",
                "The number of columns  in the UNION query must match the  number of columns in the master query");
  ExpectMessage("SELECT Name FROM A UNION ALL SELECT Born FROM B",
                "Type mismatch between column expression 'Born' in the UNION ALL query and column expression 'Name' "
                "in the master query");
}

}  // namespace
