/*
 * Reads the statements that create, alter and drop tables and indexes, and records them in query_
 * without carrying them out. The methods take tokens from parser_ one after another, starting
 * behind the words that name the statement. Clauses have a fixed order: an optional one is passed
 * over when its keyword is not next, so a clause out of place is left standing and fails at a
 * later check, at the latest in CheckEndOfStatement. query_.Kind must be set beforehand, because
 * AT and NOBACKUP are read only for ALTER TABLE.
 */
#include <algorithm>
#include <iterator>
#include <limits>

#include "db/sql/query_parser.h"
#include "db/sql/statement_words.h"
#include "db/values/text_helpers.h"

namespace {

// Only looks at the current token and does not take it, so callers can choose a branch first.
bool IsOneOf(const TExpressionParser& parser, std::span<const std::string_view> words) {
  return std::any_of(words.begin(), words.end(), [&](std::string_view word) { return parser.TokenIsKeyword(word); });
}

// The words with which a primary key begins.
constexpr std::string_view KeyWords[] = {"CONSTRAINT", "PRIMARY", "UNIQUE",     "ASC",
                                         "ASCENDING",  "DESC",    "DESCENDING", "NOCASE"};

// The words with which the options of a table begin. The last two do not end the column list of CREATE TABLE.
constexpr std::string_view OptionWords[] = {"TEXT",      "DESCRIPTION", "BLOB", "LANGUAGE",
                                            "ENCRYPTED", "USER",        "LAST", "NOBACKUP"};

// ParseRedefinition uses these to tell an attribute from a new column name. A word added to
// ParseColumnAttributes has to be added here too, or REDEFINE would read it as a name.
constexpr std::string_view AttributeWords[] = {"AT",      "DESCRIPTION", "NOT",     "DEFAULT", "MIN",
                                               "MINIMUM", "MAX",         "MAXIMUM", "CHARCASE"};

// Takes a single token: a quoted text, a number or one of the three moments. A sign is a token of
// its own, so DEFAULT -1 fails at the '-'. The result is the bare text, and CURRENT_DATE stays a
// word that is not evaluated here.
std::string ParseCheckValue(TExpressionParser& parser, std::string_view expected) {
  constexpr std::string_view moments[] = {"CURRENT_DATE", "CURRENT_TIME", "CURRENT_TIMESTAMP"};
  const int kind = parser.TokenKind();
  if (kind != lkSingleQuoted && kind != lkDoubleQuoted && kind != lkInteger && kind != lkFloat &&
      !IsOneOf(parser, moments))
    FailFound(parser, expected);
  return parser.TakeText();
}

}  // namespace

// --- CREATE TABLE --------------------------------------------------------------------------------------------------

void TQueryParser::ParseCreateTable() {
  ParseIfNotExists();
  ParseTarget("Table name expected after CREATE TABLE keywords");
  Want(parser_, '(', "Left parentheses expected before list of table columns");
  // Without LAST among them, a column may have that name: after a comma, LAST AUTOINC declares a
  // column Last of type AUTOINC. Behind a column without a comma, the same words are the table
  // option.
  const std::span<const std::string_view> options(OptionWords, std::size(OptionWords) - 2);
  // The words are checked before each column because a comma may also precede the key or the
  // options; otherwise CONSTRAINT would be read as a column name. An empty list passes and leaves
  // CreateFields empty.
  while (!parser_.TokenIs(')') && !IsOneOf(parser_, KeyWords) && !IsOneOf(parser_, options)) {
    TCreateField& field = query_.CreateFields.emplace_back();
    CompileColumnDefinition(field.Name, field.Type, false);
    ParseColumnAttributes(field);
    if (!parser_.Take(',')) break;
  }
  if (IsOneOf(parser_, KeyWords)) ParsePrimaryKey(taNone);
  // The options belong inside the parentheses, so one that follows the closing parenthesis is
  // refused as text after the end of the statement.
  ParseTableOptions();
  Want(parser_, ')', "Right parentheses expected after CREATE TABLE statement");
  CheckEndOfStatement();
}

// Attributes are read in just this order. In CREATE TABLE, MAX 5 DEFAULT 1 leaves DEFAULT
// standing, and the caller then misses its right parenthesis.
void TQueryParser::ParseColumnAttributes(TCreateField& field) {
  // In CREATE TABLE the order of the columns is their position, so AT is not taken there and ends
  // in an error.
  if (query_.Kind == skAlterTable && parser_.TakeKeyword("AT"))
    field.At = WantInteger(parser_, "Integer value expected after AT keyword");
  if (parser_.TakeKeyword("DESCRIPTION"))
    field.Description = WantText(parser_, "Description expected after DESCRIPTION keyword");
  if (parser_.TakeKeyword("NOT")) {
    WantKeyword(parser_, "NULL", "NULL keyword expected after NOT keyword");
    field.Required = true;
  }
  if (parser_.TakeKeyword("DEFAULT"))
    field.Default = ParseCheckValue(parser_, "Default expression expected after DEFAULT keyword");
  if (parser_.TakeKeyword("MIN") || parser_.TakeKeyword("MINIMUM"))
    field.Minimum = ParseCheckValue(parser_, "Minimum expression expected after MIN or MINIMUM keyword");
  if (parser_.TakeKeyword("MAX") || parser_.TakeKeyword("MAXIMUM"))
    field.Maximum = ParseCheckValue(parser_, "Maximum expression expected after MAX or MAXIMUM keyword");
  // Without CHARCASE the field keeps the value it was made with; NOCHANGE sets eccAsEntered
  // outright.
  if (!parser_.TakeKeyword("CHARCASE")) return;
  if (parser_.TakeKeyword("UPPER"))
    field.CharCase = eccUpperCase;
  else if (parser_.TakeKeyword("LOWER"))
    field.CharCase = eccLowerCase;
  else if (parser_.TakeKeyword("NOCHANGE"))
    field.CharCase = eccAsEntered;
  else
    FailFound(parser_, "UPPER, LOWER, or NOCHANGE keyword expected after CHARCASE keyword");
}

// Shared by CREATE TABLE and CREATE INDEX. The flag is only noted here; whether the object exists
// is not looked up.
void TQueryParser::ParseIfNotExists() {
  if (!parser_.TakeKeyword("IF")) return;
  WantKeyword(parser_, "NOT", "NOT keyword expected after IF keyword");
  WantKeyword(parser_, "EXISTS", "EXISTS keyword expected after NOT keyword");
  query_.IfNotExists = true;
}

// --- Indexes -------------------------------------------------------------------------------------------------------

void TQueryParser::ParseCreateIndex() {
  // The options stand between CREATE and INDEX, as in CREATE UNIQUE DESC INDEX, so they are read
  // before the keyword INDEX is demanded.
  TCreateIndex& index = query_.CreateIndexes.emplace_back();
  ParseIndexOptions(index);
  WantKeyword(parser_, "INDEX", "INDEX keyword expected");
  ParseIfNotExists();
  index.Name = WantName(parser_, "Index name expected after INDEX keyword");
  WantKeyword(parser_, "ON", "ON keyword expected after index name");
  ParseTarget("Table name expected after ON keyword");
  ParseIndexColumns(index);
  CheckEndOfStatement();
}

void TQueryParser::ParseIndexOptions(TCreateIndex& index) {
  index.Unique = parser_.TakeKeyword("UNIQUE");
  // ASC is taken but sets nothing, since ascending is the absence of Descending. Only when it is
  // missing is DESC tried, so both together leave DESC standing as an error.
  if (!parser_.TakeKeyword("ASC") && !parser_.TakeKeyword("ASCENDING"))
    index.Descending = parser_.TakeKeyword("DESC") || parser_.TakeKeyword("DESCENDING");
  index.NoCase = parser_.TakeKeyword("NOCASE");
}

void TQueryParser::ParseIndexColumns(TCreateIndex& index) {
  Want(parser_, '(', "Left parentheses expected");
  // At least one column is needed: the loop reads one before it looks for a comma.
  do index.ColumnNames.push_back(CompileIndexColumn(true));
  while (parser_.Take(','));
  Want(parser_, ')', "Right parentheses expected");
  // Both a missing COMPRESS and COMPRESS NONE leave Compression as it was made.
  if (!parser_.TakeKeyword("COMPRESS")) return;
  if (parser_.TakeKeyword("FULL"))
    index.Compression = ecFull;
  else if (parser_.TakeKeyword("DUPBYTE"))
    index.Compression = ecDupByte;
  else if (parser_.TakeKeyword("TRAILBYTE"))
    index.Compression = ecTrailByte;
  else if (!parser_.TakeKeyword("NONE"))
    FailFound(parser_, "FULL, DUPBYTE, TRAILBYTE, or NONE keyword expected after COMPRESS keyword");
}

// Adds the key to CreateIndexes like an ordinary index, but with an empty name and with the action
// that ALTER TABLE is to perform; CREATE TABLE passes taNone.
void TQueryParser::ParsePrimaryKey(TAlterAction action) {
  TCreateIndex& key = query_.CreateIndexes.emplace_back();
  key.Action = action;
  if (parser_.TakeKeyword("CONSTRAINT")) parser_.NextToken();  // a primary key has no name
  // A table has one primary key, so DROP needs neither options nor columns to find it.
  if (action != taDrop) ParseIndexOptions(key);
  WantKeyword(parser_, "PRIMARY", "PRIMARY keyword expected");
  WantKeyword(parser_, "KEY", "KEY keyword expected after PRIMARY keyword");
  if (action != taDrop) ParseIndexColumns(key);
}

void TQueryParser::ParseDropIndex() {
  ParseIfExists();
  // Reads the table and the index together: d\t.byname gives folder d, table t and index byname.
  ParseIndexName();
  CheckEndOfStatement();
}

// --- ALTER and DROP TABLE ------------------------------------------------------------------------------------------

void TQueryParser::ParseAlterTable() {
  constexpr std::string_view actions[] = {"ADD", "REDEFINE", "DROP"};
  ParseTarget("Table name expected after ALTER TABLE keywords");
  // No action is needed at all: ALTER TABLE t may go straight on to the options, and an option may
  // also follow a comma.
  while (IsOneOf(parser_, actions)) {
    ParseAlterAction();
    if (!parser_.Take(',')) break;
  }
  ParseTableOptions();
  CheckEndOfStatement();
}

void TQueryParser::ParseAlterAction() {
  // The caller has seen one of the three words, so what is neither ADD nor DROP is REDEFINE. The
  // word must be judged before NextToken moves past it.
  const TAlterAction action = parser_.TokenIsKeyword("ADD")    ? taAdd
                              : parser_.TokenIsKeyword("DROP") ? taDrop
                                                               : taRedefine;
  parser_.NextToken();
  // After DROP only CONSTRAINT and PRIMARY announce a key, so that a column called Desc or Unique
  // can be dropped. The 2 relies on these two standing first in KeyWords.
  if (IsOneOf(parser_, std::span(KeyWords).first(action == taDrop ? 2 : std::size(KeyWords))))
    return ParsePrimaryKey(action);

  parser_.TakeKeyword("COLUMN");
  TCreateField& field = query_.CreateFields.emplace_back();
  field.Action = action;
  if (action == taRedefine)
    ParseRedefinition(field);
  else
    CompileColumnDefinition(field.Name, field.Type, action == taDrop);
  if (action != taDrop) ParseColumnAttributes(field);
}

// REDEFINE names the column, then perhaps its new type, or its new name and perhaps type.
void TQueryParser::ParseRedefinition(TCreateField& field) {
  // With a b INTEGER this reads only a, since b is no type; the second call then reads b as the
  // new name, with its type. With c CHAR(5) the type is found at once.
  CompileColumnDefinition(field.Name, field.Type, true);
  const bool has_type = field.Type.Type != eftNone;
  // What comes next is a new name unless the statement, the action or an attribute says otherwise.
  // Option words count only after a type: REDEFINE a INTEGER LANGUAGE 'Danish' sets the table's
  // language, while REDEFINE a Language renames the column.
  if (!parser_.TokenIs(lkEnd) && !parser_.TokenIs(';') && !parser_.TokenIs(',') && !IsOneOf(parser_, AttributeWords) &&
      !(has_type && IsOneOf(parser_, OptionWords)))
    CompileColumnDefinition(field.NewName, field.Type, true);
}

void TQueryParser::ParseDropTable() {
  ParseIfExists();
  ParseTarget("Table name expected after DROP TABLE keywords");
  CheckEndOfStatement();
}

void TQueryParser::ParseIfExists() {
  if (!parser_.TakeKeyword("IF")) return;
  WantKeyword(parser_, "EXISTS", "EXISTS keyword expected after IF keyword");
  query_.IfExists = true;
}

// --- Options of tables ---------------------------------------------------------------------------------------------

void TQueryParser::ParseTableOptions() {
  ParseTextIndex();
  if (parser_.TakeKeyword("DESCRIPTION"))
    query_.Options.Description = WantText(parser_, "Description expected after DESCRIPTION keyword");
  if (parser_.TakeKeyword("BLOB")) {
    WantKeyword(parser_, "BLOCK", "BLOCK keyword expected after BLOB keyword");
    WantKeyword(parser_, "SIZE", "SIZE keyword expected after BLOCK keyword");
    // The limit of 65535 is given to WantInteger, so the cast can't cut anything off: 70000 is
    // refused before it.
    query_.Options.BlobBlockSize = static_cast<std::uint16_t>(
        WantInteger(parser_, "Integer value expected after SIZE keyword", std::numeric_limits<std::uint16_t>::max()));
  }
  ParseLanguage();
  ParseEncrypted();
  // Called twice so that MAJOR and MINOR may come in either order; a call takes one of them or
  // nothing.
  ParseUserVersion();
  ParseUserVersion();
  if (parser_.TakeKeyword("LAST")) {
    WantKeyword(parser_, "AUTOINC", "AUTOINC keyword expected after LAST keyword");
    query_.LastAutoInc = ParseAutoIncStart();
  }
  // In CREATE TABLE the word is not taken, so it fails at the right parenthesis.
  if (query_.Kind == skAlterTable) query_.NoBackup = parser_.TakeKeyword("NOBACKUP");
}

void TQueryParser::ParseTextIndex() {
  if (!parser_.TakeKeyword("TEXT")) return;
  // Stays unset without the TEXT clause, which tells a statement that says nothing about the text
  // index from one that defines it.
  TTextIndexClause& index = query_.TextIndex.emplace();
  WantKeyword(parser_, "INDEX", "INDEX keyword expected after TEXT keyword");
  Want(parser_, '(', "Left parentheses expected after TEXTINDEX keyword");
  do index.ColumnNames.push_back(CompileIndexColumn(false));
  while (parser_.Take(','));
  Want(parser_, ')', "Right parentheses expected after TEXT INDEX clause");
  if (parser_.TakeKeyword("STOP")) {
    WantKeyword(parser_, "WORDS", "WORDS keyword expected after STOP keyword");
    // Two blanks in a row would give an empty word: 'the  a' splits into three parts, of which the
    // erase below leaves two.
    index.StopWords = SplitSpaceSeparated(ParseStopWords());
    std::erase(*index.StopWords, "");
  }
  if (parser_.TakeKeyword("SPACE")) {
    WantKeyword(parser_, "CHARS", "CHARS keyword expected after SPACE keyword");
    index.SpaceChars = StrToCharSet(ParseCharacterSet());
  }
  if (parser_.TakeKeyword("INCLUDE")) {
    WantKeyword(parser_, "CHARS", "CHARS keyword expected after INCLUDE keyword");
    index.IncludeChars = StrToCharSet(ParseCharacterSet());
  }
}

// Takes one USER clause, if there is one, and stores it by its kind. The limit of 32767 keeps the
// cast within 16 bits.
void TQueryParser::ParseUserVersion() {
  if (!parser_.TakeKeyword("USER")) return;
  const bool major = parser_.TakeKeyword("MAJOR");
  if (!major) WantKeyword(parser_, "MINOR", "MAJOR or MINOR keyword expected after USER keyword");
  WantKeyword(parser_, "VERSION",
              major ? "VERSION keyword expected after MAJOR keyword" : "VERSION keyword expected after MINOR keyword");
  (major ? query_.Options.UserMajorVersion : query_.Options.UserMinorVersion) = static_cast<std::int16_t>(
      WantInteger(parser_, "Integer value expected after VERSION keyword", std::numeric_limits<std::int16_t>::max()));
}
