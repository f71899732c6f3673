/*
 * Builds expression trees by recursive descent over the tokens of the lexer. Each level reads its
 * operands with the next tighter one, and the OR, AND, additive and multiplicative levels loop
 * while their operator is current, which makes them left associative; parentheses and function
 * arguments lead back up. The methods share one current token: a method starts on its first token
 * and leaves the one behind its last. The flags travel down unchanged, except that the condition
 * of IF gains the extended predicates. Operator and function nodes pass through Finish, which
 * links the children and limits the height.
 */
#include "db/expression/expression_parser.h"

#include <charconv>
#include <string>
#include <utility>

#include "db/expression/expression_functions.h"
#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/text.h"

namespace {

// Bounds the recursion, and so the stack that a text can use. ParsePrimary and the sub-select
// branch of ParseInList each count one level.
constexpr int MaxNesting = 500;

// What may follow a type word in parentheses. taLength demands exactly one argument, taScale
// allows none, one or two, and taBlob allows none or exactly two.
enum TTypeArguments { taNone, taLength, taScale, taBlob };

struct TTypeWord {
  std::string_view Name;
  EngineFieldType Type;
  EngineFieldSubType SubType = estNone;
  TTypeArguments Arguments = taNone;
};

// Names are compared as whole words, so CHAR and CHARACTER do not get in each other's way and the
// order of the rows is free as long as no name occurs twice.
constexpr TTypeWord TypeWords[] = {{"SMALLINT", eftInt16},
                                   {"WORD", eftWord},
                                   {"INTEGER", eftInt32},
                                   {"INT", eftInt32},
                                   {"LARGEINT", eftInt64},
                                   {"AUTOINC", eftInt32, estAutoInc},
                                   {"DECIMAL", eftBCD, estNone, taScale},
                                   {"NUMERIC", eftBCD, estNone, taScale},
                                   {"FLOAT", eftFloat, estNone, taScale},
                                   {"MONEY", eftFloat, estMoney},
                                   {"CHARACTER", eftString, estNone, taLength},
                                   {"CHAR", eftString, estNone, taLength},
                                   {"VARCHAR", eftString, estNone, taLength},
                                   {"BYTES", eftBytes, estNone, taLength},
                                   {"VARBYTES", eftBytes, estNone, taLength},
                                   {"BINARY", eftBytes, estNone, taLength},
                                   {"VARBINARY", eftBytes, estNone, taLength},
                                   {"DATE", eftDate},
                                   {"TIME", eftTime},
                                   {"TIMESTAMP", eftTimeStamp},
                                   {"BOOLEAN", eftBoolean},
                                   {"BOOL", eftBoolean},
                                   {"BIT", eftBoolean},
                                   {"BLOB", eftBlob, estBinary, taBlob},
                                   {"LONGVARBINARY", eftBlob, estBinary},
                                   {"LONGVARCHAR", eftBlob, estMemo},
                                   {"MEMO", eftBlob, estMemo},
                                   {"GRAPHIC", eftBlob, estGraphic}};

TExpTokenPtr NewNode(TExpTokenKind kind, TExpOperator op, std::string text, EngineFieldType type = eftNone) {
  auto node = std::make_unique<TExpToken>();
  node->Kind = kind, node->Operator = op, node->Text = std::move(text), node->DataType = type;
  return node;
}

// The node starts as eftNone and gets its type with the value, so the two cannot disagree.
TExpTokenPtr NewConstant(std::string text, const TExpValue& value) {
  TExpTokenPtr node = NewNode(etConstant, opNone, std::move(text));
  node->SetValue(value);
  return node;
}

TExpTokenPtr NewNull(std::string text) { return NewConstant(std::move(text), NullExpValue(eftNone)); }

// An empty string is a NULL of type eftString here. ParseCharCode calls NewConstant directly and
// so avoids this rule.
TExpTokenPtr NewText(std::string text) {
  TExpTokenPtr node = NewConstant(text, {.Type = eftString, .Text = text});
  node->IsNull = text.empty();
  return node;
}

// The text is the column as it was written, perhaps with its table; the name is the bare column.
TExpTokenPtr NewColumn(std::string text, std::string name) {
  TExpTokenPtr node = NewNode(etColumn, opNone, std::move(text));
  node->ColumnName = std::move(name);
  return node;
}

}  // namespace

// A word can be a function and still give opNone here. ParseWord relies on that: it uses the
// result as a condition and then looks the word up again as an ordinary function.
TExpOperator AggregateFunctionCode(std::string_view name) {
  const TExpFunction* function = FindFunction(name);
  return function && IsAggregate(function->Code) ? function->Code : opNone;
}

// Brackets in brackets end in an error before they end the program.
class TExpressionParser::TNesting {
 public:
  explicit TNesting(TExpressionParser& parser) : nesting_(parser.nesting_) {
    // The check comes before the count. If it raises, the object was never built and its
    // destructor does not run, so the counter stays right. With 500 levels open, the next one
    // fails.
    if (nesting_ >= MaxNesting) parser.FailUnexpected();
    ++nesting_;
  }
  ~TNesting() { --nesting_; }

 private:
  int& nesting_;
};

void TExpressionParser::FailUnexpected() const {
  Fail("Unknown or unexpected symbol '" + GetTokenText() + "' found in " + Context);
}

// One common bit is enough. A wanted value of 0 refuses whatever the flags are, which ParseInList
// uses when there is no owner.
void TExpressionParser::Allow(TParseFlags flags, TParseFlags wanted, std::string_view refused) const {
  if (!(flags & wanted)) Fail(std::string(refused) + " not allowed in " + Context);
}

bool TExpressionParser::Take(int kind) {
  if (kind_ != kind) return false;
  NextToken();
  return true;
}

bool TExpressionParser::TakeKeyword(std::string_view word) {
  if (!TokenIsKeyword(word)) return false;
  NextToken();
  return true;
}

void TExpressionParser::Expect(int kind, std::string_view expected) {
  if (!Take(kind)) FailAtToken(std::string(expected) + ", instead found '");
}

void TExpressionParser::ExpectKeyword(std::string_view word, std::string_view expected) {
  if (!TakeKeyword(word)) FailAtToken(std::string(expected) + ", instead found '");
}

std::string TExpressionParser::TakeText() {
  std::string text = GetTokenText();
  NextToken();
  return text;
}

TExpTokenPtr TExpressionParser::Finish(TExpTokenPtr node) const {
  node->LinkChildren();
  // Chains such as a+1+1+1 are built in a loop, so TNesting does not see them, yet each step makes
  // the tree one level higher. This limit stops them before later recursive walks over the tree
  // get too deep.
  if (node->Height() > MaxExpressionHeight) FailUnexpected();
  return node;
}

TExpTokenPtr TExpressionParser::FinishBinary(TExpOperator op, std::string text, TExpTokenPtr left,
                                             TExpTokenPtr right) const {
  // Relies on the arithmetic operators lying together in the enum from opAdd to opDivide. Their
  // result starts with the type of the left operand: 10 - 2.5 is eftInt32 at this point, and a + 1
  // is eftNone because NewColumn gives a column no type. The other operators passed in here give a
  // boolean.
  const bool calculates = op >= opAdd && op <= opDivide;
  TExpTokenPtr node = NewNode(etBinary, op, std::move(text), calculates ? left->DataType : eftBoolean);
  node->Left = std::move(left);
  node->Right = std::move(right);
  return Finish(std::move(node));
}

// --- Levels ------------------------------------------------------------------------------------------------

TExpTokenPtr TExpressionParser::ParseExpression(TParseFlags flags) {
  TExpTokenPtr left = ParseAnd(flags);
  while (TokenIsKeyword("OR")) {
    // Taken in a statement of its own. TakeText and ParseAnd both move the current token, and C++
    // does not fix the order in which the arguments of one call are evaluated. The other binary
    // levels do the same.
    std::string text = TakeText();
    left = FinishBinary(opOr, std::move(text), std::move(left), ParseAnd(flags));
  }
  return left;
}

TExpTokenPtr TExpressionParser::ParseAnd(TParseFlags flags) {
  TExpTokenPtr left = ParseNot(flags);
  while (TokenIsKeyword("AND")) {
    std::string text = TakeText();
    left = FinishBinary(opAnd, std::move(text), std::move(left), ParseNot(flags));
  }
  return left;
}

TExpTokenPtr TExpressionParser::ParseNot(TParseFlags flags) {
  if (!TokenIsKeyword("NOT")) return ParseComparison(flags);
  TExpTokenPtr node = NewNode(etUnary, opNot, TakeText(), eftBoolean);
  // NOT covers one whole comparison but stops before AND: NOT a = 1 AND b gives (AND (NOT (= a 1))
  // b).
  node->Left = ParseComparison(flags);
  return Finish(std::move(node));
}

TExpTokenPtr TExpressionParser::ParseComparison(TParseFlags flags) {
  TExpTokenPtr left = ParseAdditive(flags);
  if (!TokenIs('=') && !TokenIs('<') && !TokenIs('>')) return ParsePredicate(std::move(left), flags);

  TExpOperator op = TokenIs('=') ? opEqual : TokenIs('<') ? opLess : opGreater;
  std::string text = TakeText();
  // The lexer gives '<' and '>' singly, so two-character operators are put together here, and
  // blanks between the halves do no harm. The text is joined with a blank: a >= b has the operator
  // text "> =".
  if (op != opEqual && TokenIs('=')) {
    op = op == opLess ? opLessEqual : opGreaterEqual;
    text += ' ' + TakeText();
  } else if (op == opLess && TokenIs('>')) {
    op = opNotEqual;
    text += ' ' + TakeText();
  }
  // The right side is an additive expression and there is no loop, so a second comparison sign or
  // a predicate word behind it is left to the caller.
  return FinishBinary(op, std::move(text), std::move(left), ParseAdditive(flags));
}

TExpTokenPtr TExpressionParser::ParseAdditive(TParseFlags flags) {
  TExpTokenPtr left = ParseMultiplicative(flags);
  while (TokenIs('+') || TokenIs('-') || TokenIs('|')) {
    const TExpOperator op = TokenIs('-') ? opSubtract : opAdd;
    // Remembered because TakeText moves on. Both + and || become opAdd; the node's text is what
    // still tells them apart.
    const bool bar = TokenIs('|');
    std::string text = TakeText();
    if (bar) {
      if (!TokenIs('|'))
        FailAtToken("Second concatenation symbol '|' expected after first concatentation symbol, instead found '");
      text += TakeText();
    }
    left = FinishBinary(op, std::move(text), std::move(left), ParseMultiplicative(flags));
  }
  return left;
}

TExpTokenPtr TExpressionParser::ParseMultiplicative(TParseFlags flags) {
  TExpTokenPtr left = ParseUnary(flags);
  while (TokenIs('*') || TokenIs('/')) {
    const TExpOperator op = TokenIs('*') ? opMultiply : opDivide;
    std::string text = TakeText();
    left = FinishBinary(op, std::move(text), std::move(left), ParseUnary(flags));
  }
  return left;
}

TExpTokenPtr TExpressionParser::ParseUnary(TParseFlags flags) {
  if (!TokenIs('+') && !TokenIs('-')) return ParsePrimary(flags);
  const TExpOperator op = TokenIs('-') ? opNegate : opPlusSign;
  TExpTokenPtr node = NewNode(etUnary, op, TakeText());
  // The operand is a primary and not another unary, so - -5 fails at the second sign. The sign is
  // not folded into a constant: -5 stays opNegate above the constant 5.
  node->Left = ParsePrimary(flags);
  node->DataType = node->Left->DataType;
  return Finish(std::move(node));
}

TExpTokenPtr TExpressionParser::ParsePrimary(TParseFlags flags) {
  // The recursion through parentheses, function arguments and type arguments comes past here, so
  // one guard in this place covers them. It lives until the primary is complete.
  const TNesting nesting(*this);
  switch (kind_) {
    case lkIdentifier: return ParseWord(flags);
    case lkBracketName:
    case lkSingleQuoted:
    case lkDoubleQuoted: return ParseName(flags);
    case lkCharCode: return ParseCharCode();
    case lkInteger:
    case lkFloat: return ParseNumber();
    case '(': {
      NextToken();
      TExpTokenPtr node = ParseExpression(flags);
      Expect(')', "Right parentheses expected");
      return node;
    }
    // A star is all columns where an operand is due. Between two operands ParseMultiplicative has
    // already taken it as a multiplication.
    case '*':
      Allow(flags, pfAllColumns, "* (all columns) symbol is");
      NextToken();
      return NewColumn("*", "*");
    case '?': {
      Allow(flags, pfParameters, "Parameters are");
      // The placeholder starts as a NULL constant. Its node lies on the heap, so the address
      // handed to the owner stays good while the pointer to it moves up into the tree. Without an
      // owner nobody is told of it.
      TExpTokenPtr node = NewNull(TakeText());
      node->IsParam = true;
      if (owner_) owner_->AddParameter(*node);
      return node;
    }
    default: FailUnexpected();
  }
}

// --- Predicates --------------------------------------------------------------------------------------------

TExpTokenPtr TExpressionParser::ParsePredicate(TExpTokenPtr tested, TParseFlags flags) {
  const bool negated = TokenIsKeyword("NOT");
  // Without a predicate word the operand goes back as it came, and the caller sees the same
  // current token.
  if (!negated && !TokenIsKeyword("LIKE") && !TokenIsKeyword("BETWEEN") && !TokenIsKeyword("IN") &&
      !TokenIsKeyword("IS"))
    return tested;
  // Asked before a token is taken or an operand is read, so a forbidden predicate is reported as
  // such even when its operands are wrong too.
  Allow(flags, pfExtendedPredicates, "Extended predicate operators (LIKE, BETWEEN, IN, IS NULL) are");
  if (TokenIsKeyword("IS")) return ParseIsNull(std::move(tested));

  // The text keeps the source's spelling for the node, such as "not like"; the name is in capitals
  // for the error messages.
  std::string text = negated ? TakeText() + ' ' : "";
  const std::string name = negated ? "NOT " : "";
  const bool like = TokenIsKeyword("LIKE"), between = TokenIsKeyword("BETWEEN");
  if (!like && !between && !TokenIsKeyword("IN")) FailUnexpected();
  text += TakeText();

  TExpTokenPtr node = NewNode(etPredicate, opNone, std::move(text), eftBoolean);
  node->Args.push_back(std::move(tested));
  if (like) {
    node->Operator = negated ? opNotLike : opLike;
    node->Args.push_back(ParseAdditive(flags));
  } else if (between) {
    node->Operator = negated ? opNotBetween : opBetween;
    // The bounds are additive expressions, which stop at AND. So the first AND in a BETWEEN 1 AND
    // 2 AND b belongs to BETWEEN and the second is left for ParseAnd.
    node->Args.push_back(ParseAdditive(flags));
    ExpectKeyword("AND", "Expected AND operator in " + name + "BETWEEN operator");
    node->Args.push_back(ParseAdditive(flags));
  } else {
    node->Operator = negated ? opNotIn : opIn;
    node = ParseInList(std::move(node), flags, name + "IN operator");
  }
  return Finish(std::move(node));
}

TExpTokenPtr TExpressionParser::ParseInList(TExpTokenPtr node, TParseFlags flags, const std::string& name) {
  Expect('(', "Expected left parentheses for " + name);
  if (!TokenIsKeyword("SELECT")) {
    // The tested operand is already Args[0], so the list starts at Args[1]. At least one element
    // is needed: with IN () the first ParseAdditive fails at the ')'.
    do node->Args.push_back(ParseAdditive(flags));
    while (Take(','));
    Expect(')', "Expected right parentheses after " + name);
    return node;
  }
  // The owner may read the query with this same parser, so queries inside queries count against
  // MaxNesting as brackets do.
  const TNesting nesting(*this);
  // Without an owner no flag is accepted, so owner_ is not null when the query is parsed below.
  Allow(flags, owner_ ? pfSubSelects : 0, "Sub-select queries are");
  node->Operator = node->Operator == opIn ? opInSelect : opNotInSelect;
  TExpTokenPtr query = NewNode(etSubSelect, opNone, "SELECT");
  // The owner starts on SELECT and stops behind the query, which has to leave the ')' as the
  // current token. The node holds a plain pointer; the query belongs to the statement.
  query->SubQuery = owner_->ParseSubSelect();
  node->Args.push_back(std::move(query));
  Expect(')', "Expected right parentheses for " + name);
  return node;
}

// IS NULL is a comparison with NULL: the engine finds two NULLs equal.
TExpTokenPtr TExpressionParser::ParseIsNull(TExpTokenPtr tested) {
  std::string text = TakeText();
  TExpOperator op = opEqual;
  if (TokenIsKeyword("NOT")) {
    op = opNotEqual;
    text += ' ' + TakeText();
  }
  if (!TokenIsKeyword("NULL")) FailUnexpected();
  text += ' ' + TakeText();
  // The word NULL goes into the operator's text, and a new constant serves as the right operand: a
  // IS NOT NULL becomes opNotEqual over a and NULL.
  return FinishBinary(op, std::move(text), std::move(tested), NewNull("NULL"));
}

// --- Words, columns and constants --------------------------------------------------------------------------

TExpTokenPtr TExpressionParser::ParseWord(TParseFlags flags) {
  const std::string word = GetTokenText();
  // Function names win over columns, even with no parenthesis behind them: Count = 5 is read as an
  // aggregate and fails. A column of that name has to be written [Count], which ParsePrimary sends
  // straight to ParseName. Words that match nothing here, such as Date, are columns.
  if (const TExpOperator aggregate = AggregateFunctionCode(word)) return ParseAggregate(aggregate, flags);
  if (const TExpFunction* function = FindFunction(word)) return ParseFunction(*function, flags);
  if (const bool yes = SameText(word, "TRUE"); yes || SameText(word, "FALSE"))
    return NewConstant(TakeText(), {.Type = eftBoolean, .Integer = yes});
  if (SameText(word, "NULL")) return NewNull(TakeText());
  if (SameText(word, "CURRENT_DATE")) return ParseMoment(eftDate, "CURRENT_DATE");
  if (SameText(word, "CURRENT_TIME")) return ParseMoment(eftTime, "CURRENT_TIME");
  if (SameText(word, "CURRENT_TIMESTAMP")) return ParseMoment(eftTimeStamp, "CURRENT_TIMESTAMP");
  return ParseName(flags);
}

// The clock is read here, so that every record of a run sees the same moment.
TExpTokenPtr TExpressionParser::ParseMoment(EngineFieldType type, std::string_view name) {
  std::string text = TakeText();
  // The parentheses may be left out, but when they are there they must be empty.
  if (Take('(')) Expect(')', "Right parentheses expected after first " + std::string(name) + " function parentheses");
  const TMoment now = CurrentMoment();
  // A date carries its day in Integer, the other two carry the milliseconds. A timestamp also gets
  // Float, which holds its value as TimeStamp() gives it.
  TExpValue value{.Type = type, .Integer = type == eftDate ? now.Day : now.Milliseconds};
  if (type == eftTimeStamp) value.Float = now.TimeStamp();
  return NewConstant(std::move(text), value);
}

TExpTokenPtr TExpressionParser::ParseName(TParseFlags flags) {
  // Kept because TakeText replaces kind_, and the meaning depends on what follows: a quoted text
  // is a string constant by itself but a table name in front of a '.'.
  const int kind = kind_;
  std::string name = TakeText();
  if (!TokenIs('.')) {
    if (kind == lkSingleQuoted || kind == lkDoubleQuoted) return NewText(std::move(name));
    if (kind == lkIdentifier && TokenIs('(')) Fail("Unknown or unexpected function '" + name + "' found in " + Context);
    return NewColumn(name, name);
  }
  NextToken();
  if (TokenIs('*'))
    Allow(flags, pfAllColumns, "* (all columns) symbol is");
  else if (!TokenIsName())
    FailAtToken("Symbol or string expression expected after table correlation name separator '.', instead found '");
  const std::string column = TakeText();
  TExpTokenPtr node = NewColumn(name + '.' + column, column);
  // The table is reduced to its bare name while the node's text keeps the written form:
  // "C:\data\Horses.dat".Name refers to table Horses.
  node->TableName = ExtractBareFileName(name, ".DAT");
  return node;
}

TExpTokenPtr TExpressionParser::ParseNumber() {
  const std::string text = GetTokenText();
  TExpValue value;
  // The wide test comes first and the narrow one then picks the type: 2147483647 is eftInt32 and
  // 2147483648 is eftInt64. Integers beyond 64 bits fall through to the float branch. Forms that
  // the lexer let pass, such as 1.2.3 or 1e, fail in the last one.
  if (IsLargeIntText(text))
    value = {.Type = IsIntegerText(text) ? eftInt32 : eftInt64, .Integer = SQLTextToInteger(text)};
  else if (IsSQLFloatText(text))
    value = {.Type = eftFloat, .Float = SQLTextToFloat(text)};
  else
    Fail("Constant '" + text + "' is not a valid number  in " + Context);
  return NewConstant(TakeText(), value);
}

TExpTokenPtr TExpressionParser::ParseCharCode() {
  const std::string digits = GetTokenText().substr(1);
  unsigned code = 0;
  const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), code);
  // A lone # leaves no digits, which from_chars reports as an error, as it does a number too large
  // for unsigned.
  if (read.ec != std::errc() || code > 255)
    Fail("Character constants (#) must be within the range of 0 to 255 in " + Context);
  NextToken();
  const char character = static_cast<char>(code);
  // The length is given explicitly, so #0 is a string of one zero byte and not an empty one. The
  // node's text is the digits without the #.
  return NewConstant(digits, {.Type = eftString, .Text = {&character, 1}});
}

// --- Functions ---------------------------------------------------------------------------------------------

TExpTokenPtr TExpressionParser::ParseAggregate(TExpOperator function, TParseFlags flags) {
  Allow(flags, pfAggregates, "Aggregate functions are");
  const std::string name = TakeText();
  TExpTokenPtr node = NewNode(etFunction, function, name);
  Expect('(', "Left parentheses expected after aggregate function '" + name + "'");
  // One additive expression. COUNT(*) gets its star through ParsePrimary, so the caller's flags
  // need pfAllColumns as well as pfAggregates.
  node->Args.push_back(ParseAdditive(flags));
  return FinishFunction(std::move(node), name);
}

TExpTokenPtr TExpressionParser::ParseFunction(const TExpFunction& function, TParseFlags flags) {
  // This code picks the grammar in ParseArguments. For TRIM and EXTRACT it is provisional until
  // TakeChoice has read the next word.
  TExpTokenPtr node = NewNode(etFunction, function.Code, TakeText());
  Expect('(', "Left parentheses expected after " + std::string(function.Name) + " keyword");
  ParseArguments(*node, function.Name, flags);
  return FinishFunction(std::move(node), function.Name);
}

TExpTokenPtr TExpressionParser::FinishFunction(TExpTokenPtr node, std::string_view name) {
  // Looked up by code, since TakeChoice may have changed it. The two parts go around the name:
  // "Right parentheses expected after " and " function argument" give the message for UPPER.
  const auto& [before_name, behind_name] = FindFunction(node->Operator)->Closing;
  Expect(')', std::string(before_name) + std::string(name) + std::string(behind_name));
  return Finish(std::move(node));
}

// The current word chooses among the codes of that name.
bool TExpressionParser::TakeChoice(TExpToken& node, std::string_view name) {
  // TakeKeyword steps on just when the word matches, so failed tries leave the token for the next
  // row and, in the end, for the caller's error message.
  for (const TExpFunction& function : ExpressionFunctions())
    if (function.Name == name && TakeKeyword(function.Choice)) {
      node.Operator = function.Code;
      return true;
    }
  return false;
}

void TExpressionParser::ParseArguments(TExpToken& node, std::string_view name, TParseFlags flags) {
  // Additive expressions do not read IN, AND or comparison signs, since those belong to higher
  // levels. That is why IN can separate the arguments in POS('a' IN c).
  const auto argument = [&] { node.Args.push_back(ParseAdditive(flags)); };
  // Primaries stop before operators too: ROUND(a TO 2 + 1) fails at the '+'.
  const auto simple_argument = [&] { node.Args.push_back(ParsePrimary(flags)); };
  const std::string behind = " function argument";
  const auto keyword = [&](std::string_view word, std::string_view place) {
    ExpectKeyword(
        word, std::string(word) + " keyword expected after " + std::string(place) + ' ' + std::string(name) + behind);
  };
  // Each separator is chosen by itself, so IFNULL(a THEN 1, 2) may mix the two forms.
  const auto keyword_or_comma = [&](std::string_view word, std::string_view place) {
    if (!Take(','))
      ExpectKeyword(word, std::string(word) + " keyword or comma expected after " + std::string(place) + ' ' +
                              std::string(name) + behind);
  };

  switch (node.Operator) {
    case opSubstring:
      node.DataType = eftString;
      argument();
      keyword("FROM", "first");
      argument();
      if (TakeKeyword("FOR")) argument();
      return;
    case opReplace:
      node.DataType = eftString;
      argument();
      keyword("WITH", "first");
      argument();
      keyword("IN", "second");
      argument();
      return;
    case opPos:
    case opOccurs:
      node.DataType = eftInt32;
      argument();
      keyword("IN", "first");
      argument();
      return;
    case opCast:
      argument();
      // The operand has to be in Args[0] by now, because ParseDataType puts the type's arguments
      // at 1 and 2.
      keyword("AS", "first");
      ParseDataType(node, flags, false);
      return;
    case opTrimLeading:
      node.DataType = eftString;
      if (!TakeChoice(node, name))
        FailAtToken("LEADING, TRAILING, or BOTH keyword expected after TRIM keyword, instead found '");
      simple_argument();
      // The choice word counts as the first argument in the message, the text to trim as the
      // second.
      keyword("FROM", "second");
      argument();
      return;
    case opExtractYear:
      node.DataType = eftInt32;
      if (!TakeChoice(node, name))
        FailAtToken(
            "YEAR, MONTH, WEEK, DAY, DAYOFWEEK, DAYOFYEAR, HOUR, MINUTE, or SECOND keyword expected after "
            "EXTRACT keyword, instead found '");
      keyword("FROM", "second");
      argument();
      return;
    case opRound:
      argument();
      if (TakeKeyword("TO")) simple_argument();
      // Copied after the arguments are read, because the result takes type, size and scale from
      // the rounded value.
      node.DataType = node.Args[0]->DataType;
      node.DataSize = node.Args[0]->DataSize;
      node.Scale = node.Args[0]->Scale;
      return;
    case opIf:
    case opIfNull:
      // The first argument is a full expression with AND, OR and comparisons. IF allows LIKE, IS
      // NULL and the like in its condition even where the caller does not; the two results are
      // read with the caller's own flags. No result type is set here.
      node.Args.push_back(
          ParseExpression(node.Operator == opIf ? static_cast<TParseFlags>(flags | pfExtendedPredicates) : flags));
      keyword_or_comma("THEN", "first");
      argument();
      keyword_or_comma("ELSE", "second");
      argument();
      return;
    case opCoalesce:
      do argument();
      while (Take(','));
      return;
    case opTextSearch:
    case opTextOccurs:
      node.DataType = node.Operator == opTextSearch ? eftBoolean : eftWord;
      argument();
      keyword("IN", "first");
      simple_argument();
      return;
    case opLastAutoInc:
    case opIdentCurrent:
      node.DataType = eftInt32;
      simple_argument();
      return;
    default:
      // The functions with one plain argument. ABS stays eftNone, because its type depends on the
      // argument.
      node.DataType = node.Operator == opLength ? eftInt32 : node.Operator == opAbs ? eftNone : eftString;
      argument();
  }
}

void TExpressionParser::ParseDataType(TExpToken& node, TParseFlags flags, bool optional) {
  const TTypeWord* word = nullptr;
  for (const TTypeWord& type : TypeWords)
    if (TokenIsKeyword(type.Name)) word = &type;
  if (!word) {
    // The node and the current token are untouched, so the caller can read the word as something
    // else.
    if (optional) return;
    FailAtToken("SQL data type keyword expected, instead found '");
  }
  node.DataType = word->Type, node.SubType = word->SubType;
  NextToken();
  // A length type goes on without its '(' so that Expect can complain: CHAR alone is an error,
  // DECIMAL alone is not.
  if (word->Arguments == taNone || (word->Arguments != taLength && !TokenIs('('))) return;

  const std::string name(word->Name);
  Expect('(', "Left parentheses expected after " + name + " data type");
  node.SetArgument(1, ParsePrimary(flags));
  // With arguments the default subtype no longer holds: BLOB is estBinary, BLOB(100,1) is estNone
  // and keeps both numbers in Args.
  if (word->Arguments == taBlob) node.SubType = estNone;
  if (word->Arguments == taBlob || (word->Arguments == taScale && !TokenIs(')'))) {
    Expect(',', "Comma expected after first " + name + " argument");
    node.SetArgument(2, ParsePrimary(flags));
  }
  Expect(')', "Right parentheses expected after " + name + " data type arguments");
}
