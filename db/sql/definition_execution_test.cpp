/*
 * Runs CREATE, ALTER and DROP statements on tables and indexes through the SQL engine and checks
 * what they leave behind. A test builds a table with SQL, then judges it by reopening it with a
 * cursor to read its descriptors, by querying its rows, or by the code or message of a refusal.
 * The shared statement can keep a table in use after a query, so some tests prepare COMMIT before
 * a step that needs the table free. The later tests cover transactions with a second session,
 * tables in memory, passwords, and refusals that must change nothing.
 */
#include <filesystem>

#include "db/sql/execution_testing.h"

namespace {

class TDefinitionExecutionTest : public TExecutionTest {
 protected:
  // Puts an index into one comparable string: its name, the column numbers in key order, then its
  // flags. A primary key has no name, so its text begins with a blank: " 2 1 unique" is a nameless
  // key on column 2, then column 1.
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
  // The key lists Name before Number, so its column numbers come out as 2 1 and not in table
  // order. Key, text index and options stand inside the parentheses and need no comma before them.
  Run("CREATE TABLE Horses (Number AUTOINC, Name CHAR(30) DESCRIPTION 'Its name' NOT NULL CHARCASE UPPER, "
      "Fee NUMERIC(10,2) DEFAULT 5, Notes MEMO, CONSTRAINT Primary DESC NOCASE PRIMARY KEY (Name, Number) "
      "TEXT INDEX (Name, Notes) STOP WORDS 'the a' DESCRIPTION 'All horses' USER MAJOR VERSION 3)");
  const auto horses = Open("Horses");
  EXPECT_EQ(Captions(*horses), (TRows{"Number", "Name", "Fee", "Notes"}));
  // Columns count from 1, so 2 is Name.
  const TFieldDesc& name = horses->GetFieldDesc(2);
  EXPECT_EQ(name.Size, 30);
  EXPECT_EQ(name.Description, "Its name");
  EXPECT_TRUE(name.Required);
  EXPECT_EQ(name.CharCase, eccUpperCase);
  EXPECT_EQ(IndexText(*horses, PrimaryIndex), " 2 1 unique desc nocase");
  // Only the first 12 characters are compared, just enough for the name and the two column
  // numbers; the flags of the text index are left open.
  EXPECT_EQ(IndexText(*horses, TextIndex).substr(0, 12), "Sys Text 2 4");
  EXPECT_EQ(horses->GetTableDescription(), "All horses");
  EXPECT_EQ(horses->GetDataHeader().UserMajorVersion, 3);
  EXPECT_EQ(horses->GetTextIndexParams().StopWords.Count(), 2);

  // Only Name is given: Number counts from 1, CHARCASE UPPER turns Ann into ANN, Fee takes its
  // default and Notes stays NULL.
  Run("INSERT INTO Horses (Name) VALUES ('Ann')");
  EXPECT_EQ(Query("SELECT * FROM Horses"), (TRows{"1|ANN|5|NULL"}));
  // LAST AUTOINC names the last number used, so after 41 the first row gets 42. Quoted limits and
  // defaults may carry blanks: '5 ' still yields the integer 5.
  Run("CREATE TABLE Numbers (Number AUTOINC, A INTEGER, B INTEGER DEFAULT '5 ' MAXIMUM ' 6 ' LAST AUTOINC 41); "
      "INSERT INTO Numbers (A) VALUES (1)");
  EXPECT_EQ(Query("SELECT Number, B FROM Numbers"), (TRows{"42|5"}));
  Run("CREATE TABLE IF NOT EXISTS Horses (X INTEGER)");
  EXPECT_EQ(CodeOf([&] { Run("CREATE TABLE Horses (X INTEGER)"); }), ENGINE_TABLEEXISTS);
  // The row from before is still there, so neither CREATE above has replaced the table.
  EXPECT_EQ(Query("SELECT COUNT(*) FROM Horses"), (TRows{"1"}));
}

TEST_F(TDefinitionExecutionTest, AltersTables) {
  RunAll({"CREATE TABLE T (A INTEGER, B CHAR(5), C INTEGER, PRIMARY KEY (A))", "CREATE INDEX ByC ON T (C)",
          "INSERT INTO T VALUES (1, 'one', 10)", "INSERT INTO T VALUES (2, 'two', 20)"});
  EXPECT_EQ(CodeOf([&] { Run("ALTER TABLE T DROP C"); }), ENGINE_INVALIDIDXDESC);  // an index needs it
  Run("DROP INDEX T.ByC");
  // The actions apply in turn. X goes in front, B becomes Bee and moves to the end, Y follows it
  // and C goes, which leaves X, A, Bee, Y. A position past the end, such as 99, means last. The
  // old key must be dropped first, since ADD PRIMARY KEY is refused while there is one.
  // DESCRIPTION after the key belongs to the table.
  Run("ALTER TABLE T ADD X INTEGER AT 1 DEFAULT 7, REDEFINE B Bee CHAR(9) AT 99, ADD Y DATE AT 99, DROP C, "
      "DROP PRIMARY KEY, ADD PRIMARY KEY (Bee) DESCRIPTION 'changed'");
  {
    const auto table = Open("T");
    EXPECT_EQ(Captions(*table), (TRows{"X", "A", "Bee", "Y"}));
    EXPECT_EQ(table->GetTableDescription(), "changed");
    // The key follows its column to the new place: Bee is now the third.
    EXPECT_EQ(IndexText(*table, PrimaryIndex), " 3 unique");
  }
  EXPECT_EQ(Query("SELECT A, Bee FROM T"), (TRows{"1|one", "2|two"}));
}

// Nobody is there to accept a loss.
TEST_F(TDefinitionExecutionTest, AltersNoValue) {
  // A value passes only if the new type can hold it without loss. 70000 exceeds the 32767 of a
  // SMALLINT, 9007199254740993 is 2^53 + 1 and has no exact double, and 0.125 needs a third
  // decimal. The noise of binary fractions is no loss: 0.1 + 0.2 is slightly more than 0.3 as a
  // double, yet becomes 0.3. Text must fit by its length, so 'Star of' with 7 characters goes into
  // CHAR(7) but not CHAR(6).
  const struct {
    const char *Type, *Value, *NewType, *NewValue;  // null: it does not fit
  } cases[] = {
      {"INTEGER", "70000", "SMALLINT", nullptr},
      {"INTEGER", "-7", "SMALLINT", "-7"},
      {"LARGEINT", "5000000000", "INTEGER", nullptr},
      {"LARGEINT", "9007199254740993", "FLOAT", nullptr},
      {"WORD", "65000", "SMALLINT", nullptr},
      {"INTEGER", "0", "AUTOINC", nullptr},
      {"SMALLINT", "-1", "WORD", nullptr},
      {"FLOAT", "1e12", "INTEGER", nullptr},
      {"FLOAT", "2.5", "INTEGER", nullptr},
      {"FLOAT", "2", "INTEGER", "2"},
      {"FLOAT", "0.1 + 0.2", "NUMERIC(10,2)", "0.3"},
      {"FLOAT", "0.125", "NUMERIC(10,2)", nullptr},
      {"NUMERIC(10,4)", "7.25", "NUMERIC(10,2)", "7.25"},
      {"NUMERIC(10,4)", "7.125", "NUMERIC(10,2)", nullptr},
      {"NUMERIC(10,2)", "7.25", "FLOAT", "7.25"},
      {"NUMERIC(10,2)", "7.25", "LARGEINT", nullptr},
      {"CHAR(20)", "'1.75'", "INTEGER", nullptr},
      {"CHAR(20)", "'1.75'", "FLOAT", "1.75"},
      {"CHAR(20)", "'1.756'", "NUMERIC(10,2)", nullptr},
      {"CHAR(20)", "'0070'", "SMALLINT", "70"},
      {"CHAR(20)", "'70000'", "SMALLINT", nullptr},
      {"CHAR(20)", "'Star of'", "CHAR(7)", "Star of"},
      {"CHAR(20)", "'Star of'", "CHAR(6)", nullptr},
      {"INTEGER", "1234", "CHAR(4)", "1234"},
      {"INTEGER", "1234", "CHAR(3)", nullptr},
      {"MEMO", "'a text'", "CHAR(6)", "a text"},
      {"MEMO", "'a text'", "CHAR(5)", nullptr},
      {"MEMO", "'12'", "INTEGER", nullptr},
      {"CHAR(20)", "'a text'", "MEMO", "a text"},
      {"DATE", "'2001-01-05'", "TIMESTAMP", "2001-01-05 00:00"},
      {"TIMESTAMP", "'2001-01-05'", "DATE", "2001-01-05"},
      {"TIMESTAMP", "'2001-01-05 12:00'", "DATE", nullptr},
      {"TIMESTAMP", "'2001-01-05 12:00'", "CHAR(16)", "2001-01-05 12:00"},
      {"BOOLEAN", "TRUE", "INTEGER", "1"},
      {"SMALLINT", "1", "BOOLEAN", "True"},
      {"SMALLINT", "5", "BOOLEAN", nullptr},
      {"BYTES(8)", "CAST('12' AS BYTES(8))", "NUMERIC(10,2)", nullptr},
      {"BYTES(8)", "CAST('12' AS BYTES(8))", "TIMESTAMP", nullptr},
      {"BYTES(8)", "CAST('12' AS BYTES(8))", "CHAR(2)", "12"},
  };
  for (const auto& [type, value, new_type, new_value] : cases) {
    SCOPED_TRACE(std::string(type) + " " + value + " to " + new_type);
    RunAll({"DROP TABLE IF EXISTS T"});
    Run("CREATE TABLE T (K INTEGER, V " + std::string(type) + ", PRIMARY KEY (K))");
    Run("INSERT INTO T VALUES (1, " + std::string(value) + ")");
    // A second row without a value shows that NULL passes through a change of type and stays NULL.
    Run("INSERT INTO T (K) VALUES (2)");
    // Kept for the refused cases, after which the table must read exactly as before.
    const TRows before = Query("SELECT * FROM T");
    statement.Prepare("COMMIT");  // lets go of the table
    const std::string message = MessageOfRun("ALTER TABLE T REDEFINE V " + std::string(new_type) + " NOBACKUP");
    EXPECT_EQ(message, new_value ? "no error" : "Column V has values that do not fit its new type");
    EXPECT_EQ(Query("SELECT * FROM T"), new_value ? (TRows{"1|" + std::string(new_value), "2|NULL"}) : before);
    // The query has taken the table up again, and the next round has to drop it.
    statement.Prepare("COMMIT");
  }
}

// A table can't have both names, but a result can.
TEST_F(TDefinitionExecutionTest, NamesMayDifferInAnAccentOnlyInResults) {
  Run("CREATE TABLE T (A INTEGER, B INTEGER LANGUAGE 'French (Standard)' SORT 'Default Order')");
  Run("INSERT INTO T VALUES (1, 2)");
  // The literal is split because a hex escape takes in all hex digits that follow, and the c of
  // "che" is one.
  const std::string names =
      "SELECT A AS Peche, B AS P\xE9"
      "che ";
  EXPECT_EQ(Query(names + "FROM T ORDER BY 1"), (TRows{"1|2"}));
  EXPECT_EQ(Captions(*statement.Execute()), (TRows{"Peche",
                                                   "P\xE9"
                                                   "che"}));
  // INTO would turn the result into a table, where the two names count as the same.
  EXPECT_EQ(CodeOf([&] { Run(names + "INTO U FROM T"); }), ENGINE_INVALIDFIELDNAME);
  EXPECT_FALSE(database->TableExists("U", false));
}

TEST_F(TDefinitionExecutionTest, DropsTablesAndIndexes) {
  // The last statement names an index that exists, so it is passed over although its column
  // differs: ByB stays unique and on column 2.
  RunAll({"CREATE TABLE T (A INTEGER, B CHAR(5), PRIMARY KEY (A))", "CREATE UNIQUE INDEX ByB ON T (B)",
          "CREATE INDEX IF NOT EXISTS ByB ON T (A)"});
  EXPECT_EQ(IndexText(*Open("T"), 1), "ByB 2 unique");
  RunAll({"DROP INDEX T.ByB", "DROP INDEX IF EXISTS T.ByB", "DROP INDEX T.PRIMARY", "DROP INDEX IF EXISTS T.PRIMARY"});
  {
    const auto table = Open("T");
    // A table without a declared key still has an internal primary index, which the count leaves
    // out.
    EXPECT_EQ(table->GetIndexCount(), 0);
    EXPECT_TRUE(table->HasInternalPrimaryIndex());
  }
  RunAll({"DROP TABLE T", "DROP TABLE IF EXISTS T"});
  EXPECT_FALSE(database->TableExists("T", false));
  EXPECT_EQ(CodeOf([&] { Run("DROP TABLE T"); }), ENGINE_OSENOENT);
}

// What makes an index has the table for itself, but only for as long as it takes.
TEST_F(TDefinitionExecutionTest, LeavesTheTableToTheRestOfATransaction) {
  Create(Horses());
  Run("INSERT INTO Horses (Number, Age) VALUES (1, 5)");
  // CREATE INDEX comes first inside the transaction; the INSERT then reads and writes the same
  // table and turns row 1 into rows 1 and 11.
  RunAll({"START TRANSACTION", "CREATE INDEX J ON Horses (Age)",
          "INSERT INTO Horses (Number, Age) SELECT Number + 10, Age FROM Horses"});
  // Both rows have Age 5, so the join on Age gives 2 x 2 = 4. It opens the table twice, which an
  // exclusive hold left over from CREATE INDEX would prevent.
  EXPECT_EQ(Query("SELECT a.Number FROM Horses a JOIN Horses b ON a.Age = b.Age").size(), 4u);
  const auto horses = Open();
  Run("COMMIT");
  Append(*horses, 20, "Star", 5);

  TDataSession other;
  TLocalCursor others(other.OpenDatabase("", folder.Path));
  others.SetTableName("Horses");
  others.OpenCursor();
  EXPECT_EQ(Numbers(others), (std::vector{1, 11, 20}));

  // Nobody loses the index by which he reads, whatever the transaction has done with the table before.
  others.SetIndexName("J");
  // This session gives up its own cursor and result, so that only the reader in the other session
  // stands in the way of DROP INDEX.
  horses->CloseCursor();
  statement.Prepare("COMMIT");
  for (const char* begin : {"START TRANSACTION", "START TRANSACTION; UPDATE Horses SET Age = 6 WHERE Number = 1"}) {
    Run(begin);
    // The refusal must come both when the transaction has not touched the table and when it has
    // already updated it.
    EXPECT_EQ(CodeOf([&] { Run("DROP INDEX Horses.J"); }), ENGINE_OSEACCES);
    Run("COMMIT");
  }
}

TEST_F(TDefinitionExecutionTest, WorksInMemory) {
  RunAll({"CREATE TABLE MEMORY M (A INTEGER)", "INSERT INTO MEMORY M VALUES (3)"});
  EXPECT_EQ(Query("SELECT A FROM MEMORY M"), (TRows{"3"}));
  statement.Prepare("COMMIT");
  Run("DROP TABLE MEMORY M");
  EXPECT_FALSE(session.OpenDatabase("Memory")->TableExists("M", true));
}

// Also without the word MEMORY, when the statement runs there.
TEST_F(TDefinitionExecutionTest, StaysInTheDatabaseInMemory) {
  // Counts the entries of the current directory, to show at the end that work in memory has left
  // no file there.
  const auto files = [] {
    const std::filesystem::directory_iterator here(std::filesystem::current_path()), end;
    return std::distance(here, end);
  };
  const auto before = files();
  TLocalStatement inside(session.OpenDatabase("Memory"));
  // Execute gives a null cursor when there is no result to read, which counts as no rows.
  const auto run = [&](const char* sql) {
    inside.Prepare(sql);
    TLocalCursor* const result = inside.Execute();
    return result ? RowsOf(*result) : TRows();
  };
  run("CREATE TABLE Numbers (A INTEGER, PRIMARY KEY (A)); INSERT INTO Numbers VALUES (1); INSERT INTO Numbers VALUES "
      "(2)");
  run("CREATE TABLE IF NOT EXISTS Numbers (B INTEGER)");
  EXPECT_EQ(run("SELECT * FROM Numbers"), (TRows{"1", "2"}));
  run("ALTER TABLE Numbers ADD B INTEGER DEFAULT 5");
  run("CREATE INDEX ByB ON Numbers (B)");
  // Reads from the table it writes to: 1 and 2 add 3 and 4, and no new row is read again. The copy
  // of A > 1 then holds 2, 3 and 4.
  run("INSERT INTO Numbers SELECT A + 2, B FROM Numbers");
  run("SELECT A INTO Copy FROM Numbers WHERE A > 1");
  EXPECT_EQ(run("SELECT * FROM Copy"), (TRows{"2", "3", "4"}));
  // The statement of the ordinary database reaches the same table, but only with the word MEMORY.
  EXPECT_EQ(Query("SELECT COUNT(*) FROM MEMORY Copy"), (TRows{"3"}));
  statement.Prepare("COMMIT");
  EXPECT_FALSE(database->TableExists("Copy", false));
  run("DROP TABLE IF EXISTS Copy; DROP TABLE Numbers");
  EXPECT_FALSE(session.OpenDatabase("Memory")->TableExists("Numbers", true));
  EXPECT_EQ(files(), before);
}

TEST_F(TDefinitionExecutionTest, AsksForPasswords) {
  Run("CREATE TABLE T (A INTEGER ENCRYPTED WITH 'oats')");
  EXPECT_EQ(CodeOf([&] { Run("SELECT * FROM T"); }), ENGINE_NOTSUFFTABLERIGHTS);
  EXPECT_EQ(CodeOf([&] { Run("DROP TABLE T"); }), ENGINE_NOTSUFFTABLERIGHTS);
  // Returning true after adding the password lets the refused statement go on.
  statement.OnPassword = [&](TQueryStatement&) {
    session.AddPassword("oats");
    return true;
  };
  EXPECT_EQ(Query("ALTER TABLE T ADD B INTEGER; SELECT * FROM T"), TRows());
  EXPECT_TRUE(Open("T")->IsEncrypted());
  // The first password is known to the session by now, the second is not. SELECT INTO must leave
  // both as they were, though it has to use them for the new table.
  for (const char* password : {"oats", "hay"}) {
    const bool known = session.PasswordExists(password);
    Run("SELECT A INTO " + std::string(password) + " FROM T ENCRYPTED WITH '" + password + "'");
    EXPECT_EQ(session.PasswordExists(password), known) << password;
  }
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
  // Ends with the parenthesis that closes the column list, so it is appended to an unfinished
  // CREATE TABLE.
  const std::string french = " LANGUAGE 'French (Standard)' SORT 'Default Order')";
  // The parser accepts an empty column list and a negative LAST AUTOINC; the refusal comes when
  // the table is to be made.
  const std::pair<std::string, EngineErrorCode> codes[] = {
      {"CREATE TABLE U ()", ENGINE_FLDLIMIT},
      {"ALTER TABLE T DROP PRIMARY KEY, DROP A, DROP B", ENGINE_FLDLIMIT},
      {"CREATE TABLE U (A INTEGER LAST AUTOINC -5)", ENGINE_FLDLIMIT},
      {"CREATE TABLE U (Peche INTEGER, P\xE9"
       "che INTEGER" +
           french,
       ENGINE_INVALIDFIELDNAME},  // one column there
  };
  for (const auto& [sql, code] : codes) EXPECT_EQ(CodeOf([&] { Run(sql); }), code) << sql;
  EXPECT_FALSE(database->TableExists("U", false));
  // The refused ALTER statements, even the one with several actions, must leave both columns in
  // place.
  EXPECT_EQ(Captions(*Open("T")), (TRows{"A", "B"}));
}

}  // namespace
