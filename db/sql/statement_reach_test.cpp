/*
 * Runs statements whose names, values and words look like SQL or like paths, and checks how far
 * they get. The fixture lays two databases side by side, the test's own with T and a folder below
 * it with Secret. The first tests ask which spellings of a table lead from one to the other. The
 * next passes SQL fragments as parameters and as quoted names, and counts rows to see that they
 * stayed data. The last garbles valid statements and accepts either a result or an engine error.
 */
#include <filesystem>
#include <random>

#include "db/sql/execution_testing.h"
#include "db/values/text_helpers.h"
#include "platform/core/os_file.h"

// What a text can't do, whatever stands in it.

namespace {

// Secret is created only in `others`, so the row 7|secret in a result shows that a statement has
// left the test's own database.
class TStatementReachTest : public TExecutionTest {
 protected:
  void SetUp() override {
    std::filesystem::create_directory(folder.Native + "Others");
    RunAll(
        {"CREATE TABLE T (K INTEGER, S CHAR(60), M MEMO, PRIMARY KEY (K))", "INSERT INTO T VALUES (1, 'mine', 'm')"});
    others = session.OpenDatabase("", folder.Path + "Others");
    TLocalStatement theirs(others);
    theirs.Prepare("CREATE TABLE Secret (K INTEGER, M MEMO); INSERT INTO Secret VALUES (7, 'secret')");
    theirs.Execute();
  }

  // Kept so that a test can ask this database, and not only the files, what a statement has
  // created in it.
  std::shared_ptr<TLocalDirectory> others;
};

TEST_F(TStatementReachTest, ANameStaysInItsDatabase) {
  // Parent folder, subfolder, bare name of the foreign table and file-like names are tried in
  // different quotes. Each must fail as a missing file, not as a syntax error, which shows that it
  // was taken for a table name.
  for (const char* name : {"'..'", "\"..\"", "[Others]", "'Secret'", "[..dat]", "'Others.dat'"})
    EXPECT_EQ(CodeOf([&] { Run(std::string("SELECT * FROM ") + name); }), ENGINE_OSENOENT) << name;
  // Only a path leads to others.
  const std::string path = folder.Native + "Others/Secret";
  EXPECT_EQ(Query("SELECT * FROM '" + path + "'"), (TRows{"7|secret"}));
  // Both ends of the copy are paths, and the source also carries its extension. The rows come back
  // as usual, while the new table must appear in `others` alone.
  EXPECT_EQ(Query("SELECT M INTO '" + folder.Native + "Others/Copy' FROM '" + path + ".DAT'"), (TRows{"secret"}));
  EXPECT_TRUE(others->TableExists("Copy", false));
  EXPECT_FALSE(database->TableExists("Copy", false));
}

TEST_F(TStatementReachTest, ATableMayLieOnAnotherDisk) {
  // The table is linked file by file under a new name. The query reads the memo too, so the links
  // must serve for more than the plain columns.
  for (const char* extension : {".DAT", ".IDX", ".BLB"})
    std::filesystem::create_symlink(folder.Native + "Others/Secret" + extension, folder.Native + "Linked" + extension);
  EXPECT_EQ(Query("SELECT * FROM Linked"), (TRows{"7|secret"}));
}

TEST_F(TStatementReachTest, ValuesAndNamesAreNeverRead) {
  // Quotes, brackets, parameter marks, comment openers, a wildcard, a keyword, control and
  // non-ASCII bytes: each has a meaning to some reader of SQL or of texts, and must come back byte
  // for byte.
  const std::string texts[] = {"' OR 1 = 1 --",
                               "'; DROP TABLE T; --",
                               "\"",
                               "[",
                               "]",
                               "?",
                               ":K",
                               "--",
                               "/*",
                               "\\",
                               "%",
                               "NULL",
                               "x' UNION SELECT 7, 'secret', M FROM T --",
                               "#39",
                               "''",
                               "\t",
                               "\xFF"};
  // Key 1 belongs to the row 'mine', so the 17 texts get the keys 2 to 18.
  int key = 1;
  for (const std::string& text : texts) {
    Run("INSERT INTO T VALUES (?, ?, ?)", {Int(++key), Text(text), Text(text)});
    // Exactly one row may come back, so a text must equal itself and none of the others: '%' is no
    // wildcard here, and 'NULL' is not a null.
    EXPECT_EQ(Query("SELECT K, S, M FROM T WHERE S = ?", {Text(text)}),
              (TRows{std::to_string(key) + "|" + text + "|" + text}));
    EXPECT_EQ(Run("UPDATE T SET M = ? WHERE S = ? AND K = ?", {Text(text), Text(text), Int(key)}), 1);
  }
  // Read as SQL, this text would make the condition true for all 18 rows. As a value it matches
  // one, which leaves 17, the number of texts.
  EXPECT_EQ(Run("DELETE FROM T WHERE S = ?", {Text(texts[0])}), 1);
  EXPECT_EQ(Query("SELECT COUNT(*) FROM T"), (TRows{std::to_string(std::size(texts))}));

  Run("CREATE TABLE [U; DROP TABLE T] ([a' OR 1 = 1 --] INTEGER, \"b; SELECT 1\" INTEGER)");
  // Only the second column gets a value, hence the NULL in front of 5 below.
  Run("INSERT INTO \"U; DROP TABLE T\" ([b; SELECT 1]) VALUES (5)");
  statement.Prepare("SELECT [a' OR 1 = 1 --], \"b; SELECT 1\" AS \"AS x\", 1 AS \"*\" FROM [U; DROP TABLE T]");
  const TLocalCursor& result = *statement.Execute();
  EXPECT_EQ(Captions(result), (TRows{"a' OR 1 = 1 --", "AS x", "*"}));
  EXPECT_EQ(Again(), (TRows{"NULL|5|1"}));
  EXPECT_TRUE(database->TableExists("T", false));

  // The table of a function stands in the text.
  EXPECT_EQ(MessageOf([&] { Run("INSERT INTO T (K) VALUES (LASTAUTOINC(?))", {Text("Others\\Secret")}); }),
            "LASTAUTOINC table name function argument must be a string constant in insert values");
}

// Whatever a text has become by accident, it ends in a result or in an error of the engine.
TEST_F(TStatementReachTest, BearsAnyText) {
  // Spaces stand between all tokens, even around dots and brackets, because the texts are split at
  // spaces and each piece is to be one token.
  const std::vector<std::string> sources = {
      "SELECT K , S AS x , COUNT ( * ) , SUM ( K + 1 ) FROM T WHERE K > ? AND S LIKE 'm%' GROUP BY K HAVING x = 'm'",
      "SELECT DISTINCT a . K , b . S FROM T a LEFT OUTER JOIN U b ON a . K = b . K ORDER BY 1 DESC , 2 NOCASE TOP 3",
      "SELECT K FROM T WHERE K IN ( SELECT K FROM U WHERE S IS NOT NULL ) UNION ALL SELECT K FROM U ORDER BY K",
      "SELECT * FROM T , U WHERE NOT ( T . K = U . K OR T . S = U . S ) AND T . K BETWEEN 1 AND ABS ( - 5 )",
      "SELECT IF ( K > 1 THEN UPPER ( S ) ELSE 'x' ) , CAST ( K AS CHAR ( 5 ) ) , SUBSTRING ( S FROM 1 FOR 2 ) FROM T",
      "SELECT a . * , - K , [*] , ( * ) , LENGTH ( S ) FROM T a WHERE K = - 1 OR K + 1 > 0",
      "SELECT EXTRACT ( YEAR FROM D ) , AVG ( D ) , RUNSUM ( K ) , MIN ( D ) , MAX ( K ) FROM U GROUP BY D",
      "INSERT INTO U ( K , S , D ) VALUES ( 5 , 'a' , '2004-05-08' ) COMMIT INTERVAL 2 FLUSH",
      "INSERT INTO U SELECT K , S , NULL FROM T NOAUTOINC",
      "UPDATE U SET K = K + 1 , S = T . S FROM U , T WHERE U . K = T . K",
      "DELETE FROM U , T WHERE U . K = T . K AND T . S <> 'b'",
      "CREATE TABLE V ( A AUTOINC , B CHAR ( 5 ) NOT NULL DEFAULT 'x' , PRIMARY KEY ( A ) TEXT INDEX ( B ) )",
      "ALTER TABLE V ADD C INTEGER AT 1 , REDEFINE B D CHAR ( 9 ) , DROP A , DROP PRIMARY KEY",
      "CREATE UNIQUE NOCASE INDEX I ON V ( B ) COMPRESS FULL",
      "DROP INDEX V . I ; DROP TABLE IF EXISTS V ; START TRANSACTION ; DELETE FROM U ; ROLLBACK"};
  // Words are kept as often as they occur, so common ones such as K or FROM are also drawn more
  // often.
  std::vector<std::string> all;
  for (const std::string& source : sources)
    for (const std::string& word : SplitSpaceSeparated(source)) all.push_back(word);
  // The same --gtest_random_seed gives the same statements, so a failure can be repeated.
  std::mt19937 random(static_cast<unsigned>(GTEST_FLAG_GET(random_seed)));
  // A number from 0 to count - 1. The count must not be 0.
  const auto up = [&](std::size_t count) { return static_cast<std::size_t>(random() % count); };

  int succeeded = 0;
  for (int i = 0; i < 2000; ++i) {
    std::vector<std::string> words = SplitSpaceSeparated(sources[up(sources.size())]);
    // Zero to three changes, so about a quarter of the statements stay as they were. Erasing may
    // use up the words, and up() could not pick from none.
    for (std::size_t changes = up(4); changes > 0 && !words.empty(); --changes) {
      const auto at = words.begin() + static_cast<std::ptrdiff_t>(up(words.size()));
      switch (up(4)) {
        case 0: words.erase(at); break;
        case 1: words.insert(at, all[up(all.size())]); break;
        case 2: *at = all[up(all.size())]; break;
        default: std::swap(*at, words[up(words.size())]);
      }
    }
    std::string sql;
    for (const std::string& word : words) sql += word + " ";
    SCOPED_TRACE(sql);
    try {
      // An earlier round may have dropped or emptied these tables. This stands inside the try
      // because a table that was altered instead can make it fail, which merely leaves the round
      // uncounted.
      Run("CREATE TABLE IF NOT EXISTS T (K INTEGER, S CHAR(60), M MEMO, PRIMARY KEY (K)); "
          "CREATE TABLE IF NOT EXISTS U (K INTEGER, S CHAR(9), D DATE); CREATE INDEX IF NOT EXISTS ByK ON U (K); "
          "DELETE FROM U; INSERT INTO U VALUES (2, 'b', '2004-05-08')");
      TLocalStatement any(database);
      // Odd rounds ask for a live result, even ones don't, so both ways of execution meet garbled
      // texts.
      any.RequestLive = i % 2;
      any.Prepare(sql);
      const TValues parameters = {up(2) ? Int(1) : Text("x")};
      // The second run executes the same prepared statement again, on whatever the first has left
      // behind.
      for (int run = 0; run < 2; ++run)
        if (TLocalCursor* const result = any.Execute(parameters)) RowsOf(*result);
      ++succeeded;
    } catch (const EEngineError&) {
    }
    // A garbled text can start a transaction and lose its ROLLBACK, or fail before reaching it.
    // Left open, it would reach into the next round.
    if (database->InTransaction()) database->Rollback();
  }
  // Guards the test itself: if nearly all texts failed in the parser, execution would hardly be
  // tried.
  EXPECT_GT(succeeded, 200);
}

}  // namespace
