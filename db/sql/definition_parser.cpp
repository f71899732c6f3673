#include <algorithm>
#include <iterator>
#include <limits>

#include "db/sql/local_statement.h"
#include "db/sql/statement_words.h"
#include "db/values/text_helpers.h"

namespace {

bool IsOneOf(const TExpressionParser& parser, std::span<const std::string_view> words) {
  return std::any_of(words.begin(), words.end(), [&](std::string_view word) { return parser.TokenIsKeyword(word); });
}

// With these a primary key begins.
constexpr std::string_view key_words[] = {"CONSTRAINT", "PRIMARY", "UNIQUE",     "ASC",
                                          "ASCENDING",  "DESC",    "DESCENDING", "NOCASE"};

// With these the options of a table begin. The last two are none in the column list of CREATE TABLE.
constexpr std::string_view option_words[] = {"TEXT",      "DESCRIPTION", "BLOB", "LANGUAGE",
                                             "ENCRYPTED", "USER",        "LAST", "NOBACKUP"};

constexpr std::string_view attribute_words[] = {"AT",      "DESCRIPTION", "NOT",     "DEFAULT", "MIN",
                                                "MINIMUM", "MAX",         "MAXIMUM", "CHARCASE"};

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

void TDataQuery::ParseCreateTable() {
  TExpressionParser& parser = Parser();
  ParseIfNotExists();
  ParseTarget("Table name expected after CREATE TABLE keywords");
  Want(parser, '(', "Left parentheses expected before list of table columns");
  const std::span<const std::string_view> options(option_words, std::size(option_words) - 2);
  while (!parser.TokenIs(')') && !IsOneOf(parser, key_words) && !IsOneOf(parser, options)) {
    TCreateField& field = CreateFields.emplace_back();
    CompileColumnDefinition(field.Name, field.Type, false);
    ParseColumnAttributes(field);
    if (!parser.Take(',')) break;
  }
  if (IsOneOf(parser, key_words)) ParsePrimaryKey(taNone);
  ParseTableOptions();
  Want(parser, ')', "Right parentheses expected after CREATE TABLE statement");
  CheckEndOfStatement();
}

void TDataQuery::ParseColumnAttributes(TCreateField& field) {
  TExpressionParser& parser = Parser();
  if (Kind == skAlterTable && parser.TakeKeyword("AT"))
    field.At = WantInteger(parser, "Integer value expected after AT keyword");
  if (parser.TakeKeyword("DESCRIPTION"))
    field.Description = WantText(parser, "Description expected after DESCRIPTION keyword");
  if (parser.TakeKeyword("NOT")) {
    WantKeyword(parser, "NULL", "NULL keyword expected after NOT keyword");
    field.Required = true;
  }
  if (parser.TakeKeyword("DEFAULT"))
    field.Default = ParseCheckValue(parser, "Default expression expected after DEFAULT keyword");
  if (parser.TakeKeyword("MIN") || parser.TakeKeyword("MINIMUM"))
    field.Minimum = ParseCheckValue(parser, "Minimum expression expected after MIN or MINIMUM keyword");
  if (parser.TakeKeyword("MAX") || parser.TakeKeyword("MAXIMUM"))
    field.Maximum = ParseCheckValue(parser, "Maximum expression expected after MAX or MAXIMUM keyword");
  if (!parser.TakeKeyword("CHARCASE")) return;
  if (parser.TakeKeyword("UPPER"))
    field.CharCase = eccUpperCase;
  else if (parser.TakeKeyword("LOWER"))
    field.CharCase = eccLowerCase;
  else if (parser.TakeKeyword("NOCHANGE"))
    field.CharCase = eccAsEntered;
  else
    FailFound(parser, "UPPER, LOWER, or NOCHANGE keyword expected after CHARCASE keyword");
}

void TDataQuery::ParseIfNotExists() {
  if (!Parser().TakeKeyword("IF")) return;
  WantKeyword(Parser(), "NOT", "NOT keyword expected after IF keyword");
  WantKeyword(Parser(), "EXISTS", "EXISTS keyword expected after NOT keyword");
  IfNotExists = true;
}

// --- Indexes -------------------------------------------------------------------------------------------------------

void TDataQuery::ParseCreateIndex() {
  TExpressionParser& parser = Parser();
  TCreateIndex& index = CreateIndexes.emplace_back();
  ParseIndexOptions(index);
  WantKeyword(parser, "INDEX", "INDEX keyword expected");
  ParseIfNotExists();
  index.Name = WantName(parser, "Index name expected after INDEX keyword");
  WantKeyword(parser, "ON", "ON keyword expected after index name");
  ParseTarget("Table name expected after ON keyword");
  ParseIndexColumns(index);
  CheckEndOfStatement();
}

void TDataQuery::ParseIndexOptions(TCreateIndex& index) {
  TExpressionParser& parser = Parser();
  index.Unique = parser.TakeKeyword("UNIQUE");
  if (!parser.TakeKeyword("ASC") && !parser.TakeKeyword("ASCENDING"))
    index.Descending = parser.TakeKeyword("DESC") || parser.TakeKeyword("DESCENDING");
  index.NoCase = parser.TakeKeyword("NOCASE");
}

void TDataQuery::ParseIndexColumns(TCreateIndex& index) {
  TExpressionParser& parser = Parser();
  Want(parser, '(', "Left parentheses expected");
  do index.ColumnNames.push_back(CompileIndexColumn(true));
  while (parser.Take(','));
  Want(parser, ')', "Right parentheses expected");
  if (!parser.TakeKeyword("COMPRESS")) return;
  if (parser.TakeKeyword("FULL"))
    index.Compression = ecFull;
  else if (parser.TakeKeyword("DUPBYTE"))
    index.Compression = ecDupByte;
  else if (parser.TakeKeyword("TRAILBYTE"))
    index.Compression = ecTrailByte;
  else if (!parser.TakeKeyword("NONE"))
    FailFound(parser, "FULL, DUPBYTE, TRAILBYTE, or NONE keyword expected after COMPRESS keyword");
}

void TDataQuery::ParsePrimaryKey(TAlterAction action) {
  TExpressionParser& parser = Parser();
  TCreateIndex& key = CreateIndexes.emplace_back();
  key.Action = action;
  if (parser.TakeKeyword("CONSTRAINT")) parser.NextToken();  // a primary key has no name
  if (action != taDrop) ParseIndexOptions(key);
  WantKeyword(parser, "PRIMARY", "PRIMARY keyword expected");
  WantKeyword(parser, "KEY", "KEY keyword expected after PRIMARY keyword");
  if (action != taDrop) ParseIndexColumns(key);
}

void TDataQuery::ParseDropIndex() {
  ParseIfExists();
  ParseIndexName();
  CheckEndOfStatement();
}

// --- ALTER and DROP TABLE ------------------------------------------------------------------------------------------

void TDataQuery::ParseAlterTable() {
  constexpr std::string_view actions[] = {"ADD", "REDEFINE", "DROP"};
  ParseTarget("Table name expected after ALTER TABLE keywords");
  while (IsOneOf(Parser(), actions)) {
    ParseAlterAction();
    if (!Parser().Take(',')) break;
  }
  ParseTableOptions();
  CheckEndOfStatement();
}

void TDataQuery::ParseAlterAction() {
  TExpressionParser& parser = Parser();
  const TAlterAction action = parser.TokenIsKeyword("ADD")    ? taAdd
                              : parser.TokenIsKeyword("DROP") ? taDrop
                                                              : taRedefine;
  parser.NextToken();
  if (IsOneOf(parser, std::span(key_words).first(action == taDrop ? 2 : std::size(key_words))))
    return ParsePrimaryKey(action);

  parser.TakeKeyword("COLUMN");
  TCreateField& field = CreateFields.emplace_back();
  field.Action = action;
  if (action == taRedefine)
    ParseRedefinition(field);
  else
    CompileColumnDefinition(field.Name, field.Type, action == taDrop);
  if (action != taDrop) ParseColumnAttributes(field);
}

// The column, then perhaps its new type, or its new name and perhaps type.
void TDataQuery::ParseRedefinition(TCreateField& field) {
  const TExpressionParser& parser = Parser();
  CompileColumnDefinition(field.Name, field.Type, true);
  const bool has_type = field.Type.Type != eftNone;
  if (!parser.TokenIs(lkEnd) && !parser.TokenIs(';') && !parser.TokenIs(',') && !IsOneOf(parser, attribute_words) &&
      !(has_type && IsOneOf(parser, option_words)))
    CompileColumnDefinition(field.NewName, field.Type, true);
}

void TDataQuery::ParseDropTable() {
  ParseIfExists();
  ParseTarget("Table name expected after DROP TABLE keywords");
  CheckEndOfStatement();
}

void TDataQuery::ParseIfExists() {
  if (!Parser().TakeKeyword("IF")) return;
  WantKeyword(Parser(), "EXISTS", "EXISTS keyword expected after IF keyword");
  IfExists = true;
}

// --- Options of tables ---------------------------------------------------------------------------------------------

void TDataQuery::ParseTableOptions() {
  TExpressionParser& parser = Parser();
  ParseTextIndex();
  if (parser.TakeKeyword("DESCRIPTION"))
    Options.Description = WantText(parser, "Description expected after DESCRIPTION keyword");
  if (parser.TakeKeyword("BLOB")) {
    WantKeyword(parser, "BLOCK", "BLOCK keyword expected after BLOB keyword");
    WantKeyword(parser, "SIZE", "SIZE keyword expected after BLOCK keyword");
    Options.BlobBlockSize = static_cast<std::uint16_t>(
        WantInteger(parser, "Integer value expected after SIZE keyword", std::numeric_limits<std::uint16_t>::max()));
  }
  ParseLanguage();
  ParseEncrypted();
  ParseUserVersion();
  ParseUserVersion();
  if (parser.TakeKeyword("LAST")) {
    WantKeyword(parser, "AUTOINC", "AUTOINC keyword expected after LAST keyword");
    LastAutoInc = ParseAutoIncStart();
  }
  if (Kind == skAlterTable) NoBackup = parser.TakeKeyword("NOBACKUP");
}

void TDataQuery::ParseTextIndex() {
  TExpressionParser& parser = Parser();
  if (!parser.TakeKeyword("TEXT")) return;
  TTextIndexClause& index = TextIndex.emplace();
  WantKeyword(parser, "INDEX", "INDEX keyword expected after TEXT keyword");
  Want(parser, '(', "Left parentheses expected after TEXTINDEX keyword");
  do index.ColumnNames.push_back(CompileIndexColumn(false));
  while (parser.Take(','));
  Want(parser, ')', "Right parentheses expected after TEXT INDEX clause");
  if (parser.TakeKeyword("STOP")) {
    WantKeyword(parser, "WORDS", "WORDS keyword expected after STOP keyword");
    index.StopWords = SplitSpaceSeparated(ParseStopWords());
    std::erase(*index.StopWords, "");
  }
  if (parser.TakeKeyword("SPACE")) {
    WantKeyword(parser, "CHARS", "CHARS keyword expected after SPACE keyword");
    index.SpaceChars = StrToCharSet(ParseCharacterSet());
  }
  if (parser.TakeKeyword("INCLUDE")) {
    WantKeyword(parser, "CHARS", "CHARS keyword expected after INCLUDE keyword");
    index.IncludeChars = StrToCharSet(ParseCharacterSet());
  }
}

void TDataQuery::ParseUserVersion() {
  TExpressionParser& parser = Parser();
  if (!parser.TakeKeyword("USER")) return;
  const bool major = parser.TakeKeyword("MAJOR");
  if (!major) WantKeyword(parser, "MINOR", "MAJOR or MINOR keyword expected after USER keyword");
  WantKeyword(parser, "VERSION",
              major ? "VERSION keyword expected after MAJOR keyword" : "VERSION keyword expected after MINOR keyword");
  (major ? Options.UserMajorVersion : Options.UserMinorVersion) = static_cast<std::int16_t>(
      WantInteger(parser, "Integer value expected after VERSION keyword", std::numeric_limits<std::int16_t>::max()));
}
