#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "db/expression/exp_token.h"

// Reads the text of a filter or of a whole SQL statement: tokens, expressions and data types. The SQL engine reads the
// rest of its grammar with the same tokens.

struct TExpFunction;

// What a token is. Every other character is a token of its own, and its kind is its byte: '(' or '<'. There are no
// tokens of two characters: "<>" is a '<' and a '>'.
enum TLexemeKind : std::uint8_t {
  lkEnd = 0,
  lkIdentifier = 1,
  lkBracketName = 2,   // [name]
  lkSingleQuoted = 3,  // 'text', '' stands for one quote
  lkDoubleQuoted = 4,  // "text"
  lkCharCode = 5,      // #65
  lkInteger = 6,
  lkFloat = 7
};

// What an expression may hold. Filters parse with pfExtendedPredicates alone.
using TParseFlags = std::uint8_t;
constexpr TParseFlags pfAggregates = 1;
constexpr TParseFlags pfAllColumns = 2;          // "*" and "table.*"
constexpr TParseFlags pfExtendedPredicates = 4;  // LIKE, BETWEEN, IN, IS NULL
constexpr TParseFlags pfParameters = 8;
constexpr TParseFlags pfSubSelects = 16;

// The statement that a parser reads for. A cursor needs none.
class TParserOwner {
 public:
  // A "?" was read. The node stays where it is as long as its tree.
  virtual void AddParameter(TExpToken& parameter) = 0;

  // SELECT is the current token; afterwards the one behind the query is. The statement owns the query.
  virtual TSubSelect* ParseSubSelect() = 0;

 protected:
  ~TParserOwner() = default;
};

// Set the error fields, call SetText and NextToken, then the level that the grammar allows. Each level ends before the
// first token that cannot continue it, and looks no further. A parser never returns null: whatever does not parse
// raises an engine error with ErrorCode and a message that ends in "... in " and the Context.
class TExpressionParser {
 public:
  explicit TExpressionParser(TParserOwner* owner = nullptr) : owner_(owner) {}

  std::uint16_t ErrorCode = 0;
  std::string DatabaseName, TableName;
  std::string Context;  // "filter expression", "WHERE clause"

  void SetText(std::string_view text);  // up to its first zero byte
  void ClearText();

  // Tokens.
  int NextToken();
  int TokenKind() const { return kind_; }
  bool TokenIs(int kind) const { return kind_ == kind; }
  bool TokenIsName() const { return kind_ >= lkIdentifier && kind_ <= lkDoubleQuoted; }
  bool TokenIsKeyword(std::string_view word) const;  // in any letter case; quoted words are none
  std::string GetTokenText() const;                  // without quotes or brackets; empty at the end of the text

  // These step over the token. Expect raises `expected` + ", instead found 'token' in " + Context when it is another.
  bool Take(int kind);
  bool TakeKeyword(std::string_view word);
  std::string TakeText();  // GetTokenText before the step
  void Expect(int kind, std::string_view expected);
  void ExpectKeyword(std::string_view word, std::string_view expected);

  // The source text from the marked token to the end of the one before the current one, without line ends.
  void MarkExpressionStart() { mark_ = start_; }
  std::string GetMarkedText() const;

  // Levels.
  TExpTokenPtr ParseExpression(TParseFlags flags);  // OR
  TExpTokenPtr ParseAnd(TParseFlags flags);
  TExpTokenPtr ParseNot(TParseFlags flags);
  TExpTokenPtr ParseComparison(TParseFlags flags);      // at most one: a = b = c leaves "= c"
  TExpTokenPtr ParseAdditive(TParseFlags flags);        // + - ||
  TExpTokenPtr ParseMultiplicative(TParseFlags flags);  // * /
  TExpTokenPtr ParseUnary(TParseFlags flags);           // one sign
  TExpTokenPtr ParsePrimary(TParseFlags flags);

  // Type and subtype into the node, the type's own arguments into its Args 1 and 2. With `optional` a word that is no
  // type leaves the node without one.
  void ParseDataType(TExpToken& node, TParseFlags flags, bool optional);

  // The current token is not what the grammar wants: `expected`, the token's text, "' in " and Context.
  [[noreturn]] void FailAtToken(std::string_view expected) const;  // "... instead found '"
  [[noreturn]] void Fail(std::string_view message) const;          // the whole message

 private:
  class TNesting;

  char CharAt(std::size_t at) const { return at < text_.size() ? text_[at] : '\0'; }
  void SkipBlanks();
  int ScanToken();
  int ScanNumber(int kind);
  int ScanQuoted(char end, int kind, std::string_view missing);
  std::string Unquoted(std::string_view text, int kind) const;

  [[noreturn]] void FailUnexpected() const;
  void Allow(TParseFlags flags, TParseFlags wanted, std::string_view refused) const;
  TExpTokenPtr Finish(TExpTokenPtr node) const;
  TExpTokenPtr FinishBinary(TExpOperator op, std::string text, TExpTokenPtr left, TExpTokenPtr right) const;

  TExpTokenPtr ParsePredicate(TExpTokenPtr tested, TParseFlags flags);
  TExpTokenPtr ParseInList(TExpTokenPtr node, TParseFlags flags, const std::string& name);
  TExpTokenPtr ParseIsNull(TExpTokenPtr tested);
  TExpTokenPtr ParseWord(TParseFlags flags);
  TExpTokenPtr ParseFunction(const TExpFunction& function, TParseFlags flags);
  TExpTokenPtr ParseAggregate(TExpOperator function, TParseFlags flags);
  void ParseArguments(TExpToken& node, std::string_view name, TParseFlags flags);
  bool TakeChoice(TExpToken& node, std::string_view name);
  TExpTokenPtr FinishFunction(TExpTokenPtr node, std::string_view name);
  TExpTokenPtr ParseMoment(EngineFieldType type, std::string_view name);
  TExpTokenPtr ParseName(TParseFlags flags);
  TExpTokenPtr ParseNumber();
  TExpTokenPtr ParseCharCode();

  TParserOwner* owner_;
  std::string text_;
  std::size_t cur_ = 0, start_ = 0, previous_end_ = 0, mark_ = 0;
  int kind_ = lkEnd;
  int nesting_ = 0;
};

// "sum" is opSum; opNone for a word that is no aggregate function.
TExpOperator AggregateFunctionCode(std::string_view name);
