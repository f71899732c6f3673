/*
 * Parses statements that define tables and indexes and checks what ends up in the TDataQuery; none
 * of them is carried out. The first three tests read valid statements packed with clauses and
 * compare the fields one by one, and some pass the options on to table properties with ApplyTo.
 * The last two feed broken statements and compare whole messages, so a changed wording or a clause
 * read in another order shows up here.
 */
#include "db/sql/statement_testing.h"

#include "db/storage/data_file.h"

namespace {

using TDefinitionParserTest = TParserTest;

// Strings the clauses together in the order the parser demands: the attributes of a column, then
// the key, the text index and the options, all before the closing parenthesis.
TEST_F(TDefinitionParserTest, ReadsTables) {
  const TDataQuery& query = Parse(
      "CREATE TABLE IF NOT EXISTS MEMORY Old\\t (a INTEGER, 'b c' CHAR(10) DESCRIPTION 'B' NOT NULL DEFAULT 'x' MIN "
      "'a' "
      "MAXIMUM \"z\" CHARCASE UPPER, c DECIMAL(18, 2) DEFAULT 0, d MEMO, e VARBYTES(9), f AUTOINC, g DATE "
      "DEFAULT CURRENT_DATE, CONSTRAINT pk UNIQUE DESC NOCASE PRIMARY KEY (a, \"b c\") COMPRESS FULL "
      "TEXT INDEX (d) STOP WORDS 'the  a' SPACE CHARS ' ' + #9 INCLUDE CHARS 'ab' DESCRIPTION 'T' BLOB BLOCK SIZE 1024 "
      "LANGUAGE 'Danish' ENCRYPTED WITH 'key' USER MINOR VERSION 2 USER MAJOR VERSION 3 LAST AUTOINC -5)");
  EXPECT_TRUE(query.IfNotExists && query.Target.InMemory);
  // The path Old\t is taken apart, so only its last part is the table name.
  EXPECT_EQ(query.Target.TableName, "t");

  // The key behind the last comma must not be counted as an eighth column.
  ASSERT_EQ(query.CreateFields.size(), 7u);
  const TCreateField& b = query.CreateFields[1];
  EXPECT_EQ(b.Name, "b c");
  EXPECT_EQ(b.Type.Type, eftString);
  EXPECT_EQ(b.Type.Length(), 10);
  EXPECT_TRUE(b.Required);
  EXPECT_EQ(b.Description, "B");
  // Joins the three values to check them at once: x, a and z arrive without their quotes, whether
  // single or double.
  EXPECT_EQ(b.Default.value() + b.Minimum.value() + b.Maximum.value(), "xaz");
  EXPECT_EQ(b.CharCase, eccUpperCase);
  EXPECT_EQ(query.CreateFields[2].Type.Scale, 2);
  EXPECT_EQ(query.CreateFields[3].Type.SubType, estMemo);
  EXPECT_EQ(query.CreateFields[4].Type.Length(), 9);
  EXPECT_EQ(query.CreateFields[5].Type.SubType, estAutoInc);
  // The moment is kept as a word, so that it can still be worked out later and not at parsing.
  EXPECT_EQ(query.CreateFields[6].Default, "CURRENT_DATE");
  // A column without DEFAULT has no value at all, which differs from an empty text.
  EXPECT_FALSE(query.CreateFields[0].Default);

  ASSERT_EQ(query.CreateIndexes.size(), 1u);
  const TCreateIndex& key = query.CreateIndexes[0];
  EXPECT_EQ(key.ColumnNames, (std::vector<std::string>{"a", "b c"}));
  // The name pk after CONSTRAINT is read over, so the key stays nameless.
  EXPECT_TRUE(key.Name.empty() && key.Unique && key.Descending && key.NoCase);
  EXPECT_EQ(key.Compression, ecFull);

  ASSERT_TRUE(query.TextIndex);
  // The statement has two blanks between the words, and no empty stop word may come of it.
  EXPECT_EQ(query.TextIndex->StopWords, (std::vector<std::string>{"the", "a"}));
  // The set comes back in the order of the character codes, tab (9) before blank (32), although
  // the statement names the blank first.
  EXPECT_EQ(CharSetToStr(query.TextIndex->SpaceChars), "\t ");
  EXPECT_EQ(CharSetToStr(query.TextIndex->IncludeChars), "ab");
  // The parser lets a negative number through; judging it is left to whoever makes the table.
  EXPECT_EQ(query.LastAutoInc, -5);

  // The options are checked through ApplyTo, the step that carries them from the statement into
  // the properties of a table.
  TTableProperties properties = NewTableProperties();
  query.Options.ApplyTo(properties);
  EXPECT_EQ(properties.Description, "T");
  EXPECT_EQ(properties.BlobBlockSize, 1024);
  EXPECT_TRUE(properties.Encrypted);
  // MINOR comes before MAJOR in the statement, so neither may end up in the other's place.
  EXPECT_EQ(properties.UserMajorVersion, 3);
  EXPECT_EQ(properties.UserMinorVersion, 2);
  // Windows packs a language number like this: the language, 6 for Danish, in the low ten bits and
  // the variant, 1, above them, which makes 1030.
  EXPECT_EQ(properties.LanguageID, 6 | 1 << 10);
}

TEST_F(TDefinitionParserTest, ReadsIndexes) {
  // ASCENDING and COMPRESS NONE are read but set nothing. The names show two ways to write a blank
  // inside a name, in quotes and in brackets.
  const TDataQuery& query =
      Parse("CREATE ASCENDING NOCASE INDEX IF NOT EXISTS 'By Name' ON t ([Last Name]) COMPRESS NONE");
  ASSERT_EQ(query.CreateIndexes.size(), 1u);
  EXPECT_EQ(query.CreateIndexes[0].Name, "By Name");
  EXPECT_EQ(query.CreateIndexes[0].ColumnNames, std::vector<std::string>{"Last Name"});
  EXPECT_TRUE(query.CreateIndexes[0].NoCase && query.IfNotExists);
  EXPECT_FALSE(query.CreateIndexes[0].Descending);

  const TDataQuery& drop = Parse("DROP INDEX IF EXISTS d\\t.byname");
  // The separators show where the path was divided: a part that slipped into its neighbour would
  // move a '>'.
  EXPECT_EQ(drop.Target.Folder + ">" + drop.Target.TableName + ">" + drop.IndexName, "d>t>byname");
  EXPECT_TRUE(drop.IfExists);
  // What stands in quotes is a path too.
  EXPECT_EQ(Parse("DROP INDEX 'd/t'.byname").Target.Folder, "d");
}

TEST_F(TDefinitionParserTest, ReadsAlterations) {
  // Mixes the forms of REDEFINE: new name with type, type alone, attribute alone and new name
  // alone. The actions on the primary key stand among those on columns but are collected in a list
  // of their own.
  const TDataQuery& query = Parse(
      "ALTER TABLE t ADD COLUMN x INTEGER AT 2 NOT NULL, REDEFINE a b INTEGER, REDEFINE c CHAR(5) DESCRIPTION 'C', "
      "REDEFINE d MIN 1, REDEFINE e f, DROP g, DROP CONSTRAINT pk PRIMARY KEY, ADD PRIMARY KEY (x), "
      "REDEFINE UNIQUE PRIMARY KEY (b) DESCRIPTION 'T' ENCRYPTED WITH '' NOBACKUP");
  // eftNone stands for a statement that gives no type. REDEFINE d MIN 1 must not take MIN for a
  // new name, while REDEFINE e f must take f for one.
  const struct {
    TAlterAction Action;
    const char *Name, *NewName;
    EngineFieldType Type;
  } wanted[] = {{taAdd, "x", "", eftInt32},     {taRedefine, "a", "b", eftInt32}, {taRedefine, "c", "", eftString},
                {taRedefine, "d", "", eftNone}, {taRedefine, "e", "f", eftNone},  {taDrop, "g", "", eftNone}};
  // An ASSERT, because the loop below indexes by the length of wanted and would run past the end
  // of a shorter list.
  ASSERT_EQ(query.CreateFields.size(), std::size(wanted));
  for (std::size_t i = 0; i < std::size(wanted); ++i) {
    EXPECT_EQ(query.CreateFields[i].Action, wanted[i].Action) << i;
    EXPECT_EQ(query.CreateFields[i].Name, wanted[i].Name) << i;
    EXPECT_EQ(query.CreateFields[i].NewName, wanted[i].NewName) << i;
    EXPECT_EQ(query.CreateFields[i].Type.Type, wanted[i].Type) << i;
  }
  EXPECT_EQ(query.CreateFields[0].At, 2);
  // DESCRIPTION right behind a column belongs to the column; the one behind the last key belongs
  // to the table.
  EXPECT_EQ(query.CreateFields[2].Description, "C");
  EXPECT_EQ(query.CreateFields[3].Minimum, "1");
  ASSERT_EQ(query.CreateIndexes.size(), 3u);
  EXPECT_EQ(query.CreateIndexes[0].Action, taDrop);
  EXPECT_EQ(query.CreateIndexes[1].Action, taAdd);
  // The options of a key stand before PRIMARY, so UNIQUE after REDEFINE already has to lead to the
  // key and not to a column of that name.
  EXPECT_EQ(query.CreateIndexes[2].Action, taRedefine);
  EXPECT_EQ(query.Options.Description, "T");
  EXPECT_TRUE(query.NoBackup);

  TTableProperties properties;
  // Starts from values that are already set, as ALTER TABLE does. The statement has no USER MAJOR
  // clause, so ApplyTo must leave the 7 alone.
  properties.Encrypted = true, properties.UserMajorVersion = 7;
  query.Options.ApplyTo(properties);
  EXPECT_FALSE(properties.Encrypted);
  EXPECT_EQ(properties.UserMajorVersion, 7);

  // After a type, LANGUAGE begins a table option. Read as a new name, it would fill NewName and
  // leave LanguageID unset.
  const TDataQuery& options = Parse("ALTER TABLE t REDEFINE a INTEGER LANGUAGE 'Danish'");
  EXPECT_EQ(options.CreateFields[0].NewName, "");
  EXPECT_TRUE(options.Options.LanguageID);
}

TEST_F(TDefinitionParserTest, SaysWhatIsWrongWithTables) {
  // Most messages end with the token at which reading stopped, so they also show how far the
  // parser got. A minus sign is no part of a number here, AT is unknown to CREATE TABLE, and the
  // table options must come before the right parenthesis, not after it.
  ExpectMessages({
      {"CREATE TABLE IF EXISTS t", "NOT keyword expected after IF keyword, instead found 'EXISTS'"},
      {"CREATE TABLE IF NOT t", "EXISTS keyword expected after NOT keyword, instead found 't'"},
      {"CREATE TABLE (a", "Table name expected after CREATE TABLE keywords, instead found '('"},
      {"CREATE TABLE t a", "Left parentheses expected before list of table columns, instead found 'a'"},
      {"CREATE TABLE t (", "Table column name is empty"},
      {"CREATE TABLE t (a)", "SQL data type keyword expected, instead found ')' in table column"},
      {"CREATE TABLE t (a CHAR(251))",
       "Length argument must be an integer greater than 0 and less than or equal to 250 in table column"},
      {"CREATE TABLE t (a INTEGER NOT 5", "NULL keyword expected after NOT keyword, instead found '5'"},
      {"CREATE TABLE t (a INTEGER DEFAULT -1)", "Default expression expected after DEFAULT keyword, instead found '-'"},
      {"CREATE TABLE t (a INTEGER MIN x)",
       "Minimum expression expected after MIN or MINIMUM keyword, instead found 'x'"},
      {"CREATE TABLE t (a INTEGER MAX x)",
       "Maximum expression expected after MAX or MAXIMUM keyword, instead found 'x'"},
      {"CREATE TABLE t (a CHAR(1) CHARCASE x)",
       "UPPER, LOWER, or NOCHANGE keyword expected after CHARCASE keyword, instead found 'x'"},
      {"CREATE TABLE t (a INTEGER AT 1)",
       "Right parentheses expected after CREATE TABLE statement, instead found 'AT'"},
      {"CREATE TABLE t (a INTEGER) USER MINOR VERSION 2",
       "End of CREATE TABLE statement expected, instead found 'USER'"},
      {"ALTER TABLE 5", "Table name expected after ALTER TABLE keywords, instead found '5'"},
      {"ALTER TABLE t ADD a INTEGER AT x", "Integer value expected after AT keyword, instead found 'x'"},
      {"ALTER TABLE t DROP PRIMARY x", "KEY keyword expected after PRIMARY keyword, instead found 'x'"},
      {"ALTER TABLE t ADD UNIQUE KEY", "PRIMARY keyword expected, instead found 'KEY'"},
      {"DROP TABLE IF t", "EXISTS keyword expected after IF keyword, instead found 't'"},
      {"DROP TABLE 5", "Table name expected after DROP TABLE keywords, instead found '5'"},
  });
}

TEST_F(TDefinitionParserTest, SaysWhatIsWrongWithIndexesAndOptions) {
  // ALTER TABLE needs no action, so an option can be tested alone behind the table name.
  const auto option = [&](const std::string& words, const char* message) {
    // The joined string is a temporary that lives until the end of the full expression, so the
    // pointer from c_str() holds for the whole call.
    ExpectMessages({{("ALTER TABLE t " + words).c_str(), message}});
  };
  ExpectMessages({
      {"CREATE UNIQUE t", "INDEX keyword expected, instead found 't'"},
      {"CREATE INDEX 5", "Index name expected after INDEX keyword, instead found '5'"},
      {"CREATE INDEX i t", "ON keyword expected after index name, instead found 't'"},
      {"CREATE INDEX i ON 5", "Table name expected after ON keyword, instead found '5'"},
      {"CREATE INDEX i ON t a", "Left parentheses expected, instead found 'a'"},
      {"CREATE INDEX i ON t ('')", "Index column name is empty"},
      {"CREATE INDEX i ON t (b, t.a)", "Invalid use of table correlation name 't' specified in indexed columns"},
      {"CREATE INDEX i ON t (a", "Right parentheses expected, instead found ''"},
      {"CREATE INDEX i ON t (a) COMPRESS x",
       "FULL, DUPBYTE, TRAILBYTE, or NONE keyword expected after COMPRESS keyword, instead found 'x'"},
      {"DROP INDEX i", "Table name expected after DROP INDEX keywords, instead found ''"},
      {"DROP INDEX t.", "Index name expression is empty"},
  });
  option("TEXT (a)", "INDEX keyword expected after TEXT keyword, instead found '('");
  option("TEXT INDEX a", "Left parentheses expected after TEXTINDEX keyword, instead found 'a'");
  // An empty text after "found" means that the statement has ended.
  option("TEXT INDEX (a", "Right parentheses expected after TEXT INDEX clause, instead found ''");
  option("TEXT INDEX (a) STOP x", "WORDS keyword expected after STOP keyword, instead found 'x'");
  option("TEXT INDEX (a) STOP WORDS", "Stop words are empty");
  // A word without quotes is read as a column, and stop words have no table to take one from.
  option("TEXT INDEX (a) STOP WORDS the",
         "Invalid column name 'the' or table correlation name '' specified in stop words");
  option("TEXT INDEX (a) SPACE x", "CHARS keyword expected after SPACE keyword, instead found 'x'");
  option("TEXT INDEX (a) INCLUDE CHARS 5", "Character set is empty");
  option("BLOB x", "BLOCK keyword expected after BLOB keyword, instead found 'x'");
  option("BLOB BLOCK x", "SIZE keyword expected after BLOCK keyword, instead found 'x'");
  // A number out of range gets the same message as a word: 70000 is more than the 65535 a block
  // size can have.
  option("BLOB BLOCK SIZE 70000", "Integer value expected after SIZE keyword, instead found '70000'");
  option("USER x", "MAJOR or MINOR keyword expected after USER keyword, instead found 'x'");
  option("USER MAJOR x", "VERSION keyword expected after MAJOR keyword, instead found 'x'");
  option("USER MINOR x", "VERSION keyword expected after MINOR keyword, instead found 'x'");
  option("USER MINOR VERSION x", "Integer value expected after VERSION keyword, instead found 'x'");
  option("LAST x", "AUTOINC keyword expected after LAST keyword, instead found 'x'");
  option("LAST AUTOINC", "Next auto-increment number is empty");
  option("LAST AUTOINC x", "Integer constant expected after AUTOINC keyword, instead found 'x'");
  // 3000000000 is more than 2147483647, the largest signed number of 32 bits, and is refused like
  // a word instead of wrapping round to a negative number.
  option("LAST AUTOINC 3000000000", "Integer constant expected after AUTOINC keyword, instead found '3000000000'");
}

}  // namespace
