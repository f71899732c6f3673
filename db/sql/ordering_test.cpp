#include "db/sql/planning_testing.h"

namespace {

class TOrderingTest : public TPlanningTest {
 protected:
  void SetUp() override {
    Create(Define({Field("ID", eftInt32), Field("Name", eftString, 20), Field("Fee", eftFloat),
                   Field("Notes", eftBlob, 0, estMemo)},
                  Index("", {1})),
           "A");
  }

  TDataQuery& Resolve(const std::string& sql) {
    TDataQuery& query = Plan("SELECT " + sql);
    if (query.HasOrderBy()) query.ResolveOrderBy();
    if (query.HasGroupBy) query.ResolveGroupBy();
    if (query.Distinct) query.CheckDistinctColumns();
    return query;
  }
};

TEST_F(TOrderingTest, RefusesColumnsThatAreNotThere) {
  struct {
    const char* Sql;
    const char* Message;
  } const cases[] = {
      {"ID, Name FROM A ORDER BY 2, Name DESC", "no error"},
      {"ID, Name FROM A ORDER BY 3", "Invalid column number '3' specified in ORDER BY clause"},
      {"ID, Name FROM A ORDER BY 0", "Invalid column number '0' specified in ORDER BY clause"},
      {"ID, Notes FROM A ORDER BY 2", "Invalid column number '2' specified in ORDER BY clause"},
      {"ID, Notes FROM A ORDER BY Notes", "Invalid BLOB column 'Notes' specified in ORDER BY clause"},
      {"IF(ID > 1 THEN Name ELSE Notes) AS What FROM A ORDER BY What",
       "Invalid BLOB column 'What' specified in ORDER BY clause"},
      {"ID FROM A ORDER BY B.Name",
       "Invalid column name 'Name' or table correlation name 'B' specified in ORDER BY clause"},
      {"ID, SUM(Fee) AS Total FROM A GROUP BY ID ORDER BY Total", "no error"},
      {"ID, COUNT(Notes) AS Total FROM A GROUP BY ID ORDER BY Total", "no error"},
      {"ID, SUM(Fee) AS Total FROM A GROUP BY ID ORDER BY Fee",
       "Invalid column name 'Fee' or table correlation name '' specified in ORDER BY clause"},
      {"ID, SUM(Fee) FROM A GROUP BY 3", "Invalid column number '3' specified in GROUP BY clause"},
      {"Notes, SUM(Fee) FROM A GROUP BY Notes", "Invalid BLOB column 'Notes' specified in GROUP BY clause"},
      {"DISTINCT Notes FROM A", "Invalid BLOB column 'Notes' specified in DISTINCT clause"}};
  for (const auto& each : cases) EXPECT_EQ(MessageOf([&] { Resolve(each.Sql); }), each.Message) << each.Sql;
}

TEST_F(TOrderingTest, KnowsWhenTheGroupsStandInOrder) {
  struct {
    const char* Sql;
    bool Satisfied;
  } const cases[] = {{"ID, SUM(Fee) FROM A GROUP BY ID ORDER BY ID", true},
                     {"ID, SUM(Fee) FROM A GROUP BY ID ORDER BY 1", true},
                     {"ID, SUM(Fee) FROM A GROUP BY ID ORDER BY ID DESC", false},
                     {"ID, SUM(Fee) FROM A GROUP BY ID ORDER BY ID NOCASE", false},
                     {"ID, Name, SUM(Fee) FROM A GROUP BY ID, Name ORDER BY ID", false},
                     {"DISTINCT ID, Name FROM A ORDER BY ID, Name", true},
                     {"DISTINCT ID, Name FROM A ORDER BY Name, ID", false},
                     {"ID FROM A ORDER BY ID", false}};
  for (const auto& each : cases) EXPECT_EQ(Resolve(each.Sql).OrderMatchesGrouping(), each.Satisfied) << each.Sql;
}

}  // namespace
