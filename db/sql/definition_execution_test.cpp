#include "db/sql/execution_testing.h"

namespace {

class TDefinitionExecutionTest : public TExecutionTest {
 protected:
  static std::string IndexText(const TLocalCursor& cursor, int index_no) {
    const TIndexDesc& index = cursor.GetIndexDesc(index_no);
    std::string text = index.Name;
    for (std::size_t i = 0; i < index.FieldCount; ++i) text += " " + std::to_string(index.FieldNumbers[i]);
    if (index.Unique) text += " unique";
    if (index.Descending) text += " desc";
    if (index.CaseInsensitive) text += " nocase";
    return text;
  }
};

TEST_F(TDefinitionExecutionTest, CreatesTables) {
  Run("CREATE TABLE Horses (Number AUTOINC, Name CHAR(30) DESCRIPTION 'Its name' NOT NULL CHARCASE UPPER, "
      "Fee NUMERIC(10,2) DEFAULT 5, Notes MEMO, CONSTRAINT Primary DESC NOCASE PRIMARY KEY (Name, Number) "
      "TEXT INDEX (Name, Notes) STOP WORDS 'the a' DESCRIPTION 'All horses' USER MAJOR VERSION 3)");
  const auto horses = Open("Horses");
  EXPECT_EQ(Captions(*horses), (TRows{"Number", "Name", "Fee", "Notes"}));
  const TFieldDesc& name = horses->GetFieldDesc(2);
  EXPECT_EQ(name.Size, 30);
  EXPECT_EQ(name.Description, "Its name");
  EXPECT_TRUE(name.Required);
  EXPECT_EQ(name.CharCase, eccUpperCase);
  EXPECT_EQ(IndexText(*horses, PrimaryIndex), " 2 1 unique desc nocase");
  EXPECT_EQ(IndexText(*horses, TextIndex).substr(0, 12), "Sys Text 2 4");
  EXPECT_EQ(horses->GetTableDescription(), "All horses");
  EXPECT_EQ(horses->GetDataHeader().UserMajorVersion, 3);
  EXPECT_EQ(horses->GetTextIndexParams().StopWords.Count(), 2);

  Run("INSERT INTO Horses (Name) VALUES ('Ann')");
  EXPECT_EQ(Query("SELECT * FROM Horses"), (TRows{"1|ANN|5|NULL"}));
  Run("CREATE TABLE Numbers (Number AUTOINC, A INTEGER LAST AUTOINC 41); INSERT INTO Numbers (A) VALUES (1)");
  EXPECT_EQ(Query("SELECT Number FROM Numbers"), (TRows{"42"}));
  Run("CREATE TABLE IF NOT EXISTS Horses (X INTEGER)");
  EXPECT_EQ(CodeOf([&] { Run("CREATE TABLE Horses (X INTEGER)"); }), ENGINE_TABLEEXISTS);
  EXPECT_EQ(Query("SELECT COUNT(*) FROM Horses"), (TRows{"1"}));
}

TEST_F(TDefinitionExecutionTest, AltersTables) {
  RunAll({"CREATE TABLE T (A INTEGER, B CHAR(5), C INTEGER, PRIMARY KEY (A))", "CREATE INDEX ByC ON T (C)",
          "INSERT INTO T VALUES (1, 'one', 10)", "INSERT INTO T VALUES (2, 'two', 20)"});
  EXPECT_EQ(CodeOf([&] { Run("ALTER TABLE T DROP C"); }), ENGINE_INVALIDIDXDESC);  // an index needs it
  Run("DROP INDEX T.ByC");
  Run("ALTER TABLE T ADD X INTEGER AT 1 DEFAULT 7, REDEFINE B Bee CHAR(9) AT 99, ADD Y DATE AT 99, DROP C, "
      "DROP PRIMARY KEY, ADD PRIMARY KEY (Bee) DESCRIPTION 'changed'");
  {
    const auto table = Open("T");
    EXPECT_EQ(Captions(*table), (TRows{"X", "A", "Bee", "Y"}));
    EXPECT_EQ(table->GetTableDescription(), "changed");
    EXPECT_EQ(IndexText(*table, PrimaryIndex), " 3 unique");
  }
  EXPECT_EQ(Query("SELECT A, Bee FROM T"), (TRows{"1|one", "2|two"}));
}

TEST_F(TDefinitionExecutionTest, DropsTablesAndIndexes) {
  RunAll({"CREATE TABLE T (A INTEGER, B CHAR(5), PRIMARY KEY (A))", "CREATE UNIQUE INDEX ByB ON T (B)",
          "CREATE INDEX IF NOT EXISTS ByB ON T (A)"});
  EXPECT_EQ(IndexText(*Open("T"), 1), "ByB 2 unique");
  RunAll({"DROP INDEX T.ByB", "DROP INDEX IF EXISTS T.ByB", "DROP INDEX T.PRIMARY", "DROP INDEX IF EXISTS T.PRIMARY"});
  {
    const auto table = Open("T");
    EXPECT_EQ(table->GetIndexCount(), 0);
    EXPECT_TRUE(table->HasInternalPrimaryIndex());
  }
  RunAll({"DROP TABLE T", "DROP TABLE IF EXISTS T"});
  EXPECT_FALSE(database->TableExists("T", false));
  EXPECT_EQ(CodeOf([&] { Run("DROP TABLE T"); }), ENGINE_OSENOENT);
}

TEST_F(TDefinitionExecutionTest, WorksInMemory) {
  RunAll({"CREATE TABLE MEMORY M (A INTEGER)", "INSERT INTO MEMORY M VALUES (3)"});
  EXPECT_EQ(Query("SELECT A FROM MEMORY M"), (TRows{"3"}));
  statement.Prepare("COMMIT");
  Run("DROP TABLE MEMORY M");
  EXPECT_FALSE(session.OpenDatabase("Memory")->TableExists("M", true));
}

TEST_F(TDefinitionExecutionTest, AsksForPasswords) {
  Run("CREATE TABLE T (A INTEGER ENCRYPTED WITH 'oats')");
  EXPECT_EQ(CodeOf([&] { Run("SELECT * FROM T"); }), ENGINE_NOTSUFFTABLERIGHTS);
  EXPECT_EQ(CodeOf([&] { Run("DROP TABLE T"); }), ENGINE_NOTSUFFTABLERIGHTS);
  statement.OnPassword = [&](TQueryStatement&) {
    session.AddPassword("oats");
    return true;
  };
  EXPECT_EQ(Query("ALTER TABLE T ADD B INTEGER; SELECT * FROM T"), TRows());
  EXPECT_TRUE(Open("T")->IsEncrypted());
}

TEST_F(TDefinitionExecutionTest, RefusesWhatIsNotThere) {
  Run("CREATE TABLE T (A INTEGER, B INTEGER, PRIMARY KEY (A))");
  const std::pair<const char*, const char*> cases[] = {
      {"CREATE TABLE U (A INTEGER, PRIMARY KEY (Z))", "Invalid field name 'Z' specified for index ''"},
      {"CREATE TABLE U (A INTEGER TEXT INDEX (Z))", "Invalid field name 'Z' specified for text index"},
      {"CREATE INDEX ByZ ON T (Z)", "Invalid field name 'Z' specified for index 'ByZ'"},
      {"ALTER TABLE T DROP Y", "Column Y not found"},
      {"ALTER TABLE T REDEFINE Y AT 1", "Column Y not found"},
      {"ALTER TABLE T ADD Y INTEGER AT 0", "AT column position must be greater than or equal to 1"},
      {"ALTER TABLE T ADD PRIMARY KEY (B)", "Cannot REDEFINE the primary key using the ADD keyword"},
  };
  for (const auto& [sql, message] : cases) EXPECT_EQ(MessageOfRun(sql), message) << sql;
  EXPECT_FALSE(database->TableExists("U", false));
  EXPECT_EQ(Captions(*Open("T")), (TRows{"A", "B"}));
}

}  // namespace
