#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/expression/exp_token.h"
#include "db/values/field_desc.h"
#include "db/values/index_desc.h"
#include "db/values/word_extraction.h"

// What the clauses of a statement say. TQueryParser makes them and TParsedQuery keeps them. Some have members that are
// known only when the tables are open: a comment names the step that sets them.

class TLocalDirectory;
class TLocalStatement;
class TSourceTable;
struct TTableProperties;

// A table as a statement names it.
struct TTableReference {
  bool InMemory = false;  // the word MEMORY was there. In the database "Memory" all tables are, also without it
  std::string Folder;     // only of a name written with a path: where it leads. Empty: the statement's database
  std::string TableName;  // without folder and ".DAT"

  // Set InMemory first. "Horses" is a table of the statement's database; only a name with "\", "/" or ":" leads out of
  // it, as "Old\Horses.dat" or "/data/Horses". A path that is not absolute begins in the folder in which the program
  // was started.
  void SetTableName(std::string_view written);

  // Raises 11013 for a table that is only a link into another folder.
  std::shared_ptr<TLocalDirectory> OpenDatabase(const TLocalStatement& statement) const;
};

// Type and size of a column's values, as TExpToken has them: sizes of texts count their final zero.
struct TColumnType {
  EngineFieldType Type = eftNone;
  EngineFieldSubType SubType = estNone;
  int Size = 0;
  std::uint8_t Scale = 0;

  static TColumnType Of(const TExpToken& node) { return {node.DataType, node.SubType, node.DataSize, node.Scale}; }
  static TColumnType Of(const TFieldDesc& field) {
    return {field.Type, field.SubType, field.DataSize, field.DataDecimals};
  }
  int Length() const { return IsSized(Type) ? Size - (Type == eftString) : 0; }  // as TFieldDesc::Size
  void GiveTo(TExpToken& node) const {
    node.DataType = Type, node.SubType = SubType, node.DataSize = Size, node.Scale = Scale;
  }
};

enum TAggregateKind : std::uint8_t { akNone, akSum, akRunSum, akMin, akMax, akAvg, akCount };

// An item of a select list.
struct TResultField {
  std::string ColumnName;       // "*" for *, t.* and COUNT(*); empty for an expression
  std::string CorrelationName;  // as written; once prepared, that of SourceTable
  std::string Caption;
  bool DefaultCaption = true;  // no name was given with AS
  std::string ExpressionText;  // as written, for messages
  TExpTokenPtr Expression;     // null only for what Prepare expands
  bool IsExpression = false;   // computed, not just a column or an aggregate of one
  TAggregateKind Aggregate = akNone;

  // BuildResultColumns sets the members from here on.
  bool CountAll = false;  // COUNT(*)
  TSourceTable* SourceTable = nullptr;
  int SourceFieldNo = 0;      // in that table
  int ResultFieldNo = 0;      // from 1
  int AverageCountField = 0;  // of AVG: the hidden result field with the number of values
  int AverageSumField = 0;    // of AVG of dates or times, whose sum does not fit: a hidden int64 result field with it
  TColumnType Source;         // of the column, or of the aggregate's argument
  TColumnType Result;         // of the result field

  void SetColumnName(const std::string& name);  // a name but "*" becomes the caption, too, when there is none
};

// A column that an INSERT or UPDATE writes; its value is the TUpdateValue at the same place.
struct TUpdateField {
  std::string ColumnName;  // "*": all columns, of an INSERT that lists none
  std::string CorrelationName;
  std::string Caption;  // as written, for messages

  // ResolveTargetColumns sets the members from here on.
  int FieldNo = 0;
  TColumnType Type;
};

struct TUpdateValue {
  std::string Text;  // as written, for messages
  TExpTokenPtr Expression;
};

// What ALTER TABLE does with a column or with the primary key. CREATE leaves it at taNone.
enum TAlterAction : std::uint8_t { taNone, taAdd, taRedefine, taDrop };

// A column of CREATE or ALTER TABLE. What is not given is null: the default for a new column, no change for an old one.
struct TCreateField {
  TAlterAction Action = taNone;
  std::string Name;
  std::string NewName;    // REDEFINE that renames; otherwise empty
  std::optional<int> At;  // the column's new place, from 1; not checked
  TColumnType Type;       // eftNone: none was given (DROP, perhaps REDEFINE)
  bool Required = false;  // NOT NULL. There is no way to take it back
  std::optional<std::string> Description, Default, Minimum, Maximum;
  std::optional<ECharCase> CharCase;
};

// The index of CREATE INDEX, or a primary key.
struct TCreateIndex {
  TAlterAction Action = taNone;  // of a primary key in ALTER TABLE. With taDrop the rest is empty
  std::string Name;              // empty for a primary key
  std::vector<std::string> ColumnNames;
  bool Descending = false, Unique = false, NoCase = false;
  EIndexCompression Compression = ecNone;
};

// The TEXT INDEX clause, as TTableDesign takes it.
struct TTextIndexClause {
  std::vector<std::string> ColumnNames;
  std::optional<std::vector<std::string>> StopWords;
  TCharSet SpaceChars, IncludeChars;  // empty: not given
};

// Properties of a new, altered or result table. Null: not given.
struct TTableOptions {
  std::optional<std::uint16_t> LanguageID, SortID;
  std::optional<std::string> Password;  // ENCRYPTED WITH; an empty one: not encrypted
  std::optional<std::uint16_t> BlobBlockSize;
  std::optional<std::int16_t> UserMajorVersion, UserMinorVersion;
  std::optional<std::string> Description;

  // Replaces what was given. A new table starts from NewTableProperties(), an old one from its own.
  void ApplyTo(TTableProperties& properties) const;
};
TTableProperties NewTableProperties();  // BLOB blocks of 512 bytes, version 1.0

struct TGroupByField {
  std::string ColumnName, CorrelationName;
  int ColumnNo = 0;  // the column's place in the select list, from 1; 0 until Prepare has looked a name up
};
struct TOrderByField : TGroupByField {
  bool Descending = false;
};

enum TJoinKind : std::uint8_t {
  jkLink = 0,  // next to each other in FROM, without a condition
  jkInner = 1,
  jkLeftOuter = 2,
  jkRightOuter = 3  // planning makes left ones of them
};

// A JOIN clause. Planning takes the condition over.
struct TJoinExpression {
  TJoinKind Kind = jkInner;
  TSourceTable* Table = nullptr;  // the joined one
  TExpTokenPtr Condition;
};
