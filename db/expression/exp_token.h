#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "db/values/field_desc.h"
#include "db/values/value_conversion.h"

// The expressions of filters and SQL statements as trees. The parser (expression_parser.h) builds them, the type check
// (expression_types.h) binds their columns, preparation (expression_preparation.h) makes the copy that is evaluated
// again and again (expression_evaluation.h).

// Both codes travel to database servers: they never change.
enum TExpTokenKind : std::uint8_t {
  etNone = 0,
  etUnary = 1,    // operand in Left
  etBinary = 2,   // operands in Left and Right
  etPartial = 3,  // opEqual or opNotEqual over the first CompareLength characters; 0: over the whole texts
  etColumn = 4,
  etConstant = 5,   // a value, or the place of a parameter
  etSubSelect = 6,  // the query of an IN (SELECT ...)
  etFunction = 10,  // arguments in Args
  etPredicate = 12  // LIKE, BETWEEN, IN: the tested operand in Args[0], then the pattern, bounds or values
};

enum TExpOperator : std::uint8_t {
  opNone = 0,
  opIsNull = 1,
  opIsNotNull = 2,  // the parser writes IS NULL as a comparison with NULL; servers may send these
  opEqual = 3,
  opNotEqual = 4,
  opGreater = 5,
  opLess = 6,
  opGreaterEqual = 7,
  opLessEqual = 8,
  opNot = 9,
  opAnd = 10,
  opOr = 11,
  opNegate = 15,
  opPlusSign = 16,
  opAdd = 17,  // joins texts, too
  opSubtract = 18,
  opMultiply = 19,
  opDivide = 20,
  opSum = 23,
  opRunSum = 24,
  opCount = 25,
  opMin = 26,
  opMax = 27,
  opAvg = 28,
  opLike = 32,
  opIn = 33,
  opInSelect = 34,
  opUpper = 36,
  opLower = 37,
  opBetween = 41,
  opNotBetween = 42,
  opNotLike = 43,
  opNotIn = 44,
  opNotInSelect = 45,
  opSubstring = 46,
  opReplace = 47,
  opPos = 48,
  opOccurs = 49,
  opTrimLeading = 50,
  opTrimTrailing = 51,
  opTrimBoth = 52,
  opLength = 53,
  opCast = 54,
  opExtractYear = 55,
  opExtractMonth = 56,
  opExtractWeek = 57,
  opExtractDay = 58,
  opExtractDayOfWeek = 59,
  opExtractDayOfYear = 60,
  opExtractHour = 61,
  opExtractMinute = 62,
  opExtractSecond = 63,
  opIf = 64,
  opCoalesce = 65,
  opIfNull = 66,
  opAbs = 67,
  opRound = 68,
  opTextSearch = 69,
  opTextOccurs = 70,
  opLastAutoInc = 71,
  opIdentCurrent = 72
};

constexpr bool IsEquality(TExpOperator op) { return op == opEqual || op == opNotEqual; }
constexpr bool IsComparison(TExpOperator op) { return op >= opEqual && op <= opLessEqual; }
constexpr bool IsConnective(TExpOperator op) { return op == opAnd || op == opOr; }
constexpr bool IsAggregate(TExpOperator op) { return op >= opSum && op <= opAvg; }
constexpr bool IsExtract(TExpOperator op) { return op >= opExtractYear && op <= opExtractSecond; }

class TExpToken;

// One value. A null one is 0 and empty, which is what NOT, AND, OR and the comparisons of texts see.
struct TExpValue {
  EngineFieldType Type = eftNone;  // eftNone: the NULL of an expression, which has no type
  EngineFieldSubType SubType = estNone;
  std::uint8_t Scale = 0;  // of a BCD value
  bool IsNull = false;
  std::int64_t Integer = 0;    // booleans, integers, dates and times; a BCD value in ten-thousandths
  double Float = 0;            // floats and timestamps; what a BCD value has beside that, in parts of one
  std::string_view Text = {};  // the characters of texts, the bytes of BLOBs and bytes; not owned

  bool IsText() const { return IsTextType(Type, SubType); }
  bool AsBoolean() const { return Integer != 0; }
};

// The value at `stored`, in the form of records. `size` counts its bytes there, of texts with their final zero. Texts
// and bytes are not copied.
TExpValue LoadExpValue(EngineFieldType type, EngineFieldSubType subtype, int scale, const void* stored, int size);

// Writes a value of a fixed size, at most 34 bytes; answers how many. Texts and bytes write nothing.
int StoreExpValue(const TExpValue& value, void* stored);

// The same for a value of any type, with zeros behind it. A text longer than a field can be is cut.
int FillValueBuffer(const TExpValue& value, TValueBuffer& stored);

TExpValue NullExpValue(EngineFieldType type, EngineFieldSubType subtype = estNone, int scale = 0);

// What a column is read from, and whose last auto-increment value LASTAUTOINC gives: a cursor, or a table of a query.
class TExpressionTable {
 public:
  virtual bool TextSearch(std::string_view words, std::string_view text) = 0;
  virtual int TextOccurs(std::string_view words, std::string_view text) = 0;
  virtual std::int32_t GetLastAutoInc() = 0;

 protected:
  ~TExpressionTable() = default;
};

// The query of an IN (SELECT ...).
class TSubSelect {
 public:
  virtual int GetColumnCount() = 0;  // of its result
  // Gives the node the column's field number, type, subtype, size and scale. False: there is none.
  virtual bool BindSubSelectColumn(TExpToken& node) = 0;
  // Whether `value` = one of its rows, by CompareExpValues (expression_evaluation.h): NULL equals NULL.
  virtual bool Contains(const TExpValue& value) = 0;

 protected:
  ~TSubSelect() = default;
};

using TExpTokenPtr = std::unique_ptr<TExpToken>;

constexpr int MaxExpressionHeight = 1000;

// What a node says, without its value and its place in a tree.
struct TExpTokenFields {
  TExpTokenKind Kind = etNone;
  TExpOperator Operator = opNone;
  std::string Text;  // as written, for messages; of a column its name, or table.name

  std::string ColumnName;  // "*": all columns
  std::string TableName;   // or correlation name, as written before the "."
  std::uint16_t FieldNo = 0;
  TExpressionTable* SourceTable = nullptr;
  TSubSelect* SubQuery = nullptr;

  EngineFieldType DataType = eftNone;
  EngineFieldSubType SubType = estNone;
  int DataSize = 0;  // bytes of a value, of texts with their final zero
  std::uint8_t Scale = 0;
  bool IsNull = false;
  bool IsParam = false;

  int CompareLength = 0;
  bool CaseInsensitive = false;

  // The type check took a text in quotes for the name of a column. The others are the type and size of that text.
  bool WasConstant = false;
  EngineFieldType SavedType = eftNone;
  EngineFieldSubType SavedSubType = estNone;
  int SavedSize = 0;
  std::uint8_t SavedScale = 0;

  // What the filter optimiser has found out.
  std::uint8_t OptimizeLevel = 0;  // 0 no index serves it, 1 part of it, 2 all of it
  bool OverThreshold = false;
  int KeyCount = -1, KeyCost = -1;  // estimates; -1: unknown
};

// A node: syntax, type and value in one. It owns the nodes below it.
//
// A chain of ANDs and ORs hangs from Left, and may be many thousands deep. A function that walks through a tree follows
// Left in a loop and calls itself only for Right and Args, which never lie deeper than MaxExpressionHeight. One that
// reorders a chain leaves it hanging from Left.
class TExpToken : public TExpTokenFields {
 public:
  TExpToken* Parent = nullptr;
  TExpTokenPtr Left, Right;
  TExpTokenPtr Third;  // only for the oldest servers (expression_transfer.h)
  std::vector<TExpTokenPtr> Args;

  TExpToken() = default;
  ~TExpToken();
  TExpToken(const TExpToken&) = delete;
  TExpToken& operator=(const TExpToken&) = delete;

  // Fields, value and Height of `source`, without the nodes around it.
  void Assign(const TExpToken& source);

  // Null when there is none. SetArgument fills up with nulls.
  TExpToken* GetArgument(int index) const;
  void SetArgument(int index, TExpTokenPtr node);

  // For a node that has all its children: makes it their Parent and counts Height.
  void LinkChildren();
  int Height() const { return height_; }  // nodes down to the deepest one; a chain of ANDs and ORs counts as one

  // A constant's value. It refers to the bytes of this node; null when it has none.
  TExpValue Value() const;
  void SetValue(const TExpValue& value);  // with type, subtype, scale and size
  void SetText(std::string_view text);    // a string value
  std::string AsText() const { return std::string(Value().Text); }

  // A constant's value as a record holds it: its DataSize bytes, and for keys with zeros behind it, a long text cut.
  const std::uint8_t* Data() const { return reinterpret_cast<const std::uint8_t*>(data_.data()); }
  TValueBuffer StoredValue() const;

  // Whether both mean the same, whatever hangs below them.
  bool SameNode(const TExpToken& other) const;

 private:
  std::string data_;
  int height_ = 1;
};

bool IsTextConstant(const TExpToken& node);
bool IsUpperFunction(const TExpToken* node);
bool IsCaseFunctionOfColumn(const TExpToken* node);  // UPPER or LOWER of one
bool IsTextSearchFunction(const TExpToken* node);

TExpTokenPtr CopyExpression(const TExpToken* node);           // the copy's root has no Parent
bool SameExpression(const TExpToken* a, const TExpToken* b);  // two nulls are the same
const TExpToken* FindColumnToken(const TExpToken* node);      // the first one, depth first; or null
TExpToken* FindColumnToken(TExpToken* node);
bool ContainsColumn(const TExpToken* node);
bool ContainsAggregate(const TExpToken* node);
bool IsOrCondition(const TExpToken* node);  // also below NOTs
bool IsAndCondition(const TExpToken* node);
bool HasNotAncestor(const TExpToken* node);  // the node is a NOT, or has one above it through binary nodes only

void ReverseComparison(TExpToken& node);  // < to >, >= to <=, and back
void SwapChildren(TExpToken& node);
void SwapOperands(TExpToken& node);  // a < b becomes b > a

// Each takes the other's place. Neither may stand below the other, and both have a Parent.
void ExchangeNodes(TExpToken& a, TExpToken& b);
