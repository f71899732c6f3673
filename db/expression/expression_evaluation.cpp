/*
 * Computes the value of an expression tree for one record, by recursion from the root through the
 * operands. The helpers at the top compare and calculate plain values; an object that lives for
 * one evaluation walks the nodes and shares the context, the record and a memory resource among
 * its methods. Texts are passed as views into the record, the nodes or that memory, so results
 * stay valid only as long as these do. The two entry points at the end differ in this: one
 * releases the memory at its next call, the other packs the outcome into a new node.
 */
#include "db/expression/expression_evaluation.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "db/expression/expression_types.h"
#include "db/values/collation.h"
#include "db/values/engine_error.h"
#include "db/values/text_helpers.h"
#include "db/values/value_conversion.h"
#include "db/values/value_text.h"
#include "platform/data/stored_value.h"

namespace {

// 16 MiB, compared with the number of replacements times the bytes that one of them adds.
constexpr std::size_t MaxGrowth = 16 << 20;   // of a text by one REPLACE
// 512 MiB, counted over the blocks that TExpressionMemory has handed out and not yet got back.
constexpr std::size_t MaxMemory = 512 << 20;  // for one evaluation

TExpValue Boolean(bool value) { return {.Type = eftBoolean, .Integer = value}; }
// Keeps the low 32 bits, so a result of 2147483648 becomes -2147483648.
TExpValue Int32(std::int64_t value) { return {.Type = eftInt32, .Integer = static_cast<std::int32_t>(value)}; }

// No tree that parser and type check let pass comes here.
[[noreturn]] void FailIllegal(const std::string& kind, const std::string& name) {
  RaiseSQLError("Internal error: " + kind + " '" + name + "' specified illegally");
}

// --- Comparisons -------------------------------------------------------------------------------------------

// Compares exact values: a large int64 has no double of its own.
std::partial_ordering CompareWithFloat(std::int64_t integer, double value) {
  // Outside this range the cast below would be undefined, and 2^63 itself no longer fits an int64.
  // The sign of the double decides alone there: against 1e19 the integer is less. A NaN fails the
  // test, too, and 0 <=> NaN gives unordered.
  if (!(value >= -0x1p63 && value < 0x1p63)) return 0 <=> value;
  const double whole = std::trunc(value);
  // The whole parts are compared as integers, and the fraction counts only when they are equal: 3
  // against 3.5 ties at 3, then 3 <=> 3.5 gives less; -3 against -3.5 gives greater.
  const auto order = integer <=> static_cast<std::int64_t>(whole);
  return order != 0 ? order : whole <=> value;
}

// BCD values are counted in ten-thousandths, and so is whatever they are compared with.
std::partial_ordering CompareWithBCD(std::int64_t units, const TExpValue& value) {
  // The float is rounded to a whole ten-thousandth first, so a BCD 1.25 (12500 units) equals the
  // float 1.25000001.
  if (value.Type == eftFloat) return CompareWithFloat(units, std::nearbyint(value.Float * 10000));
  // An int64 times 10000 can exceed 64 bits, hence the 128-bit product. Integer 2 becomes 20000
  // and is then comparable with the units of 2.0000.
  return static_cast<__int128>(units) <=> static_cast<__int128>(value.Integer) * (value.Type == eftBCD ? 1 : 10000);
}

double AsDouble(const TExpValue& value) {
  if (value.Type == eftFloat) return value.Float;
  const auto integer = static_cast<double>(value.Integer);
  // Adds the remainder before scaling: 12345 units with a Float of 0.5 give 1.23455.
  return value.Type == eftBCD ? (integer + value.Float) / 10000 : integer;
}

double AsTimeStamp(const TExpValue& value) {
  // Dates count days and timestamps milliseconds, so a date becomes the timestamp of its midnight.
  return value.Type == eftDate ? static_cast<double>(value.Integer) * DayMilliseconds : value.Float;
}

std::partial_ordering CompareBytes(std::string_view a, std::string_view b) {
  const std::size_t shared = std::min(a.size(), b.size());
  // The bytes that both have decide first, compared as unsigned values.
  if (const int order = std::memcmp(a.data(), b.data(), shared)) return order <=> 0;
  // What the longer one has beyond the shared part matters only if it is not zero: 61 62 00 equals
  // 61 62, while 61 62 01 is greater. For the shorter one the search starts at its end and finds
  // nothing, so it counts as zeros.
  const auto zeros = [&](std::string_view text) { return text.find_first_not_of('\0', shared) == text.npos; };
  return !zeros(a)  ? std::partial_ordering::greater
         : zeros(b) ? std::partial_ordering::equivalent
                    : std::partial_ordering::less;
}

std::partial_ordering CompareNumbers(const TExpValue& a, const TExpValue& b) {
  // The order of these tests matters: each one relies on the types that those before it have taken
  // out. The last line is left with values that are held in Integer alone, such as integers,
  // booleans, or two dates.
  if (a.Type == eftTimeStamp || b.Type == eftTimeStamp) return AsTimeStamp(a) <=> AsTimeStamp(b);
  if (a.Type == eftBCD) return CompareWithBCD(a.Integer, b);
  // The helper takes the BCD value first, so the operands are swapped, and 0 <=> turns the order
  // round again. Unordered stays unordered.
  if (b.Type == eftBCD) return 0 <=> CompareWithBCD(b.Integer, a);
  if (a.Type == eftFloat && b.Type == eftFloat) return a.Float <=> b.Float;
  if (b.Type == eftFloat) return CompareWithFloat(a.Integer, b.Float);
  if (a.Type == eftFloat) return 0 <=> CompareWithFloat(b.Integer, a.Float);
  if (a.Type == eftBytes || b.Type == eftBytes) return CompareBytes(a.Text, b.Text);
  return a.Integer <=> b.Integer;
}

// Compares where one is NULL, and they are not two texts to be put in order. Two NULLs are in order as two zeros would
// be; one that has no type is in order with nothing.
bool CompareNulls(TExpOperator op, const TExpValue& a, const TExpValue& b) {
  const bool both = a.IsNull && b.IsNull;
  // With one NULL, = is false and <> is true; with two, = is true and <> is false. There is no
  // third, unknown outcome.
  if (IsEquality(op)) return both == (op == opEqual);
  return both && a.Type != eftNone && b.Type != eftNone && (op == opGreaterEqual || op == opLessEqual);
}

// --- Evaluation --------------------------------------------------------------------------------------------

class TEvaluation {
 public:
  // The context and the memory are held by reference and must outlive the object and the values it
  // returns.
  TEvaluation(const TExpressionContext& context, const void* record, std::pmr::memory_resource& memory)
      : context_(context), record_(record), memory_(memory) {}

  TExpValue Evaluate(const TExpToken& node);

 private:
  // Nothing is cached: a second call for the same index evaluates that argument again.
  TExpValue Argument(const TExpToken& node, std::size_t index) { return Evaluate(*node.Args[index]); }
  bool Compare(TExpOperator op, const TExpValue& a, const TExpValue& b) const {
    return CompareExpValues(op, a, b, context_);
  }

  TExpValue EvaluateColumn(const TExpToken& node);
  TExpValue EvaluateUnaryOperator(const TExpToken& node);
  TExpValue EvaluateCondition(const TExpToken& node);
  bool EvaluatePartialCompare(const TExpToken& node);
  bool EvaluatePredicate(const TExpToken& node);

  TExpValue Calculate(TExpOperator op, const TExpValue& a, const TExpValue& b);
  TExpValue Join(const TExpValue& a, const TExpValue& b, EngineFieldType type);

  TExpValue EvaluateFunction(const TExpToken& node);
  TExpValue ChangeCase(const TExpToken& node);
  TExpValue Substring(const TExpToken& node);
  TExpValue Replace(const TExpToken& node);
  TExpValue Extract(const TExpToken& node);
  TExpValue Absolute(const TExpToken& node);
  TExpValue Round(const TExpToken& node);
  TExpValue SearchText(const TExpToken& node);
  TExpValue CopyValue(const TExpToken& target, const TExpValue& source);
  TExpValue TextResult(const TExpToken& node, std::string_view text) const;  // an empty one is NULL
  std::string_view Keep(std::string_view text);

  const TExpressionContext& context_;
  const void* const record_;
  std::pmr::memory_resource& memory_;
};

TExpValue TEvaluation::Evaluate(const TExpToken& node) {
  switch (node.Kind) {
    case etColumn: return EvaluateColumn(node);
    case etConstant: return node.Value();
    case etUnary: return EvaluateUnaryOperator(node);
    case etPartial: return Boolean(EvaluatePartialCompare(node));
    case etFunction: return EvaluateFunction(node);
    case etPredicate: return Boolean(EvaluatePredicate(node));
    case etBinary: {
      // Must come before the operands are evaluated. Recursion into Left would use up the stack on
      // a chain of thousands of ANDs and ORs; EvaluateCondition goes down it in a loop.
      if (IsConnective(node.Operator)) return EvaluateCondition(node);
      // Both operands are evaluated before the operator is looked at, also when the left one is
      // NULL.
      const TExpValue left = Evaluate(*node.Left), right = Evaluate(*node.Right);
      if (!IsComparison(node.Operator)) return Calculate(node.Operator, left, right);
      return Boolean(Compare(node.Operator, left, right));
    }
    default: return NullExpValue(node.DataType, node.SubType);
  }
}

TExpValue TEvaluation::EvaluateColumn(const TExpToken& node) {
  // The callback serves the columns of records. Without it, the one kind of column with a value is
  // a quoted text that the type check took for a name: its bytes are still in the node, and the
  // saved fields say how to read them.
  if (context_.ColumnValue) return context_.ColumnValue(node, record_, memory_);
  if (!node.WasConstant) FailIllegal("Column", node.ColumnName);
  return LoadExpValue(node.SavedType, node.SavedSubType, node.SavedScale, node.Data(), node.SavedSize);
}

// The right side decides alone where it can. Otherwise the value is that of the left one, which may be the next AND or
// OR of a long chain. A NULL that decides for the whole chain stays NULL; below, it is a false one.
TExpValue TEvaluation::EvaluateCondition(const TExpToken& node) {
  const TExpToken* at = &node;
  // For (a OR b) AND c: a false c makes the whole false, and neither a nor b is evaluated. A true
  // c leaves the value to the OR, where a true b decides and a is skipped.
  for (; at->Kind == etBinary && IsConnective(at->Operator); at = at->Left.get()) {
    TExpValue right = Evaluate(*at->Right);
    // A true right side decides an OR, a false one an AND. NULL holds 0 and counts as false.
    if (right.AsBoolean() != (at->Operator == opOr)) continue;
    // The right side may be a NULL without a type. It gets the type of a condition here and keeps
    // IsNull.
    right.Type = eftBoolean;
    return at == &node ? right : Boolean(right.AsBoolean());
  }
  return Boolean(Evaluate(*at).AsBoolean());
}

TExpValue Negative(TExpValue value) {
  // Subtracting as unsigned lets the smallest int64 wrap round to itself, where a signed negation
  // would be undefined.
  const auto negative = static_cast<std::int64_t>(0 - static_cast<std::uint64_t>(value.Integer));
  // Cuts the outcome to the width of the type, so an int16 of -32768 stays -32768.
  value.Integer = value.Type == eftInt16                           ? static_cast<std::int16_t>(negative)
                  : value.Type == eftInt64 || value.Type == eftBCD ? negative
                                                                   : static_cast<std::int32_t>(negative);
  // The remainder of a BCD value must change its sign together with the units, or the two would no
  // longer add up.
  value.Float = -value.Float;
  return value;
}

TExpValue TEvaluation::EvaluateUnaryOperator(const TExpToken& node) {
  const TExpValue value = Evaluate(*node.Left);
  switch (node.Operator) {
    case opIsNull: return Boolean(value.IsNull);
    case opIsNotNull: return Boolean(!value.IsNull);
    // NULL is 0 here, so NOT NULL gives true.
    case opNot: return Boolean(!value.AsBoolean());
    case opNegate: return value.IsNull ? value : Negative(value);
    default: return value;
  }
}

// --- Predicates --------------------------------------------------------------------------------------------

bool TEvaluation::EvaluatePartialCompare(const TExpToken& node) {
  const TExpValue left = Evaluate(*node.Left), right = Evaluate(*node.Right);
  // A prefix exists only for two texts that are not NULL. Other pairs are compared as a whole, by
  // the same rules as = and <>.
  if (left.IsNull || right.IsNull || !left.IsText() || !right.IsText()) return Compare(node.Operator, left, right);
  return ComparisonHolds(node.Operator,
                         CompareLocaleStrings(context_.LanguageID, context_.SortID, left.Text, node.CaseInsensitive,
                                              node.CompareLength, right.Text) <=> 0);
}

bool TEvaluation::EvaluatePredicate(const TExpToken& node) {
  // Evaluated once, however many bounds or list values follow. Those are evaluated one by one in
  // `compare`, when their turn comes.
  const TExpValue tested = Argument(node, 0);
  const auto compare = [&](TExpOperator op, const TExpToken& argument) {
    return Compare(op, tested, Evaluate(argument));
  };
  switch (node.Operator) {
    case opLike:
    case opNotLike: {
      const TExpValue pattern = Argument(node, 1);
      // A NULL on either side does not match, which makes NOT LIKE true for it.
      const bool match = !tested.IsNull && !pattern.IsNull &&
                         MatchLikePattern(context_.LanguageID, context_.SortID, tested.Text, pattern.Text);
      return match == (node.Operator == opLike);
    }
    case opBetween:
    case opNotBetween: {
      // The upper bound is skipped when the lower one already fails. For 5 BETWEEN 1 AND 3 the
      // first test holds and the second does not, so BETWEEN is false and NOT BETWEEN true.
      const bool between = compare(opGreaterEqual, *node.Args[1]) && compare(opLessEqual, *node.Args[2]);
      return between == (node.Operator == opBetween);
    }
    case opIn:
    case opNotIn: {
      // Args[0] is the tested operand itself, so the values start one behind it. The search ends
      // at the first match, and a NULL in the list matches a NULL operand.
      const bool found = std::any_of(node.Args.begin() + 1, node.Args.end(),
                                     [&](const TExpTokenPtr& value) { return compare(opEqual, *value); });
      return found == (node.Operator == opIn);
    }
    case opInSelect:
    case opNotInSelect: return node.Args[1]->SubQuery->Contains(tested) == (node.Operator == opInSelect);
    default: FailIllegal("Operator", node.Text);
  }
}

// --- Arithmetic --------------------------------------------------------------------------------------------

// Calculates in ten-thousandths, and keeps what lies between them for when the outcome is rounded to fewer decimals.
TExpValue CalculateBCD(TExpOperator op, const TExpValue& a, const TExpValue& b, std::uint8_t scale) {
  // Brings both operands to ten-thousandths; a BCD value adds the remainder that an earlier
  // calculation left in Float.
  const auto units = [](const TExpValue& value) {
    const auto integer = static_cast<long double>(value.Integer);
    return value.Type == eftBCD ? integer + value.Float : integer * 10000;
  };
  const long double x = units(a), y = units(b);
  // A product of two values in ten-thousandths is 10000 times too large, a quotient as much too
  // small: 1.5 * 2 is 15000 * 20000 / 10000 = 30000, or 3.0000.
  const long double exact = op == opAdd        ? x + y
                            : op == opSubtract ? x - y
                            : op == opMultiply ? x * y / 10000
                                               : x * 10000 / y;
  const long double nearest = std::nearbyint(exact);
  // What does not fit an int64 becomes NULL. Written with !, the test catches a NaN as well.
  if (!(std::fabs(nearest) < 0x1p63L)) return NullExpValue(eftBCD, estNone, scale);
  // 1 / 3 gives 3333.33..., stored as Integer 3333 and Float 0.33...
  return {.Type = eftBCD,
          .Scale = scale,
          .Integer = static_cast<std::int64_t>(nearest),
          .Float = static_cast<double>(exact - nearest)};
}

TExpValue RoundedBCD(TExpValue value, int decimals) {
  // Rounding sees the remainder as well as the units. It is used up then, and is cleared so that
  // it does not count twice.
  value.Integer = RoundCurrencyTo(decimals, TCurrency::OfUnits(value.Integer), value.Float).Units();
  value.Float = 0;
  return value;
}

// 64 bits, and what does not fit wraps round.
std::int64_t CalculateInteger(TExpOperator op, std::int64_t a, std::int64_t b) {
  // Unsigned arithmetic wraps by definition, while signed overflow would be undefined.
  const auto x = static_cast<std::uint64_t>(a), y = static_cast<std::uint64_t>(b);
  return static_cast<std::int64_t>(op == opAdd ? x + y : op == opSubtract ? x - y : x * y);
}

double CalculateFloat(TExpOperator op, double a, double b) {
  return op == opAdd ? a + b : op == opSubtract ? a - b : op == opMultiply ? a * b : a / b;
}

// What two moments are apart, and a moment some days, or a time some milliseconds, later or earlier.
TExpValue CalculateMoment(TExpOperator op, const TExpValue& a, const TExpValue& b) {
  // Puts the moment first, so that the cases below find the integer in b. At least one operand
  // must be a moment: two integers would be swapped without end.
  if (IsIntegerType(a.Type)) return CalculateMoment(op, b, a);
  if (a.Type != eftTimeStamp) {
    // Two dates give the days between them, two times the milliseconds. With an integer as the
    // second operand the outcome is again a date or a time, so it takes back the type of a.
    TExpValue result = Int32(CalculateInteger(op, a.Integer, b.Integer));
    if (IsIntegerType(b.Type)) result.Type = a.Type;
    return result;
  }
  if (b.Type == eftTimeStamp) return {.Type = eftFloat, .Float = a.Float - b.Float};
  TMoment moment = SplitTimeStamp(a.Float);
  if (b.Type == eftDate) return Int32(moment.Day - b.Integer);
  if (b.Type == eftTime) return Int32(moment.Milliseconds - b.Integer);
  // An integer moves the day and leaves the time of day as it is.
  moment.Day = static_cast<std::int32_t>(CalculateInteger(op, moment.Day, b.Integer));
  return {.Type = eftTimeStamp, .Float = moment.TimeStamp()};
}

TExpValue TEvaluation::Calculate(TExpOperator op, const TExpValue& a, const TExpValue& b) {
  const EngineFieldType type = BinaryResultType(op, a.Type, b.Type);
  // Comes before the test for NULL, because a NULL text joins as an empty one: NULL + 'ab' gives
  // 'ab'.
  if (op == opAdd && a.IsText() && b.IsText()) return Join(a, b, type);

  const EngineFieldSubType subtype = BinaryResultSubType(op, a.Type, a.SubType, b.SubType, b.Type);
  const std::uint8_t scale = BinaryResultScale(op, type, a.Scale, b.Scale);
  // Division by zero gives NULL and raises no error.
  if (type == eftNone || a.IsNull || b.IsNull || (op == opDivide && AsDouble(b) == 0))
    return NullExpValue(type, subtype, scale);

  TExpValue result;
  // The operands are asked before the result type, because the units of a moment, days or
  // milliseconds, follow from their types.
  if (IsMomentType(a.Type) || IsMomentType(b.Type))
    result = CalculateMoment(op, a, b);
  else if (type == eftBCD)
    result = CalculateBCD(op, a, b, scale);
  else if (type == eftFloat)
    result = {.Type = type, .Float = CalculateFloat(op, AsDouble(a), AsDouble(b))};
  else if (type == eftInt32)
    result = Int32(CalculateInteger(op, a.Integer, b.Integer));
  else
    result = {.Type = type, .Integer = CalculateInteger(op, a.Integer, b.Integer)};
  // Infinity and NaN from float arithmetic become NULL. Results held in Integer pass, as their
  // Float is finite.
  if (!std::isfinite(result.Float)) return NullExpValue(type, subtype);  // too large
  result.SubType = subtype;
  return result;
}

TExpValue TEvaluation::Join(const TExpValue& a, const TExpValue& b, EngineFieldType type) {
  const std::size_t size = a.Text.size() + b.Text.size();
  TExpValue result = NullExpValue(type, type == eftBlob ? estMemo : estNone);
  // Two empty or NULL texts give NULL.
  if (size == 0) return result;
  result.IsNull = false;
  char* text = static_cast<char*>(memory_.allocate(size, 1));
  // The inner copy returns the place behind the last character of a, which is where b goes.
  b.Text.copy(std::copy(a.Text.begin(), a.Text.end(), text), b.Text.size());
  result.Text = {text, size};
  return result;
}

// --- Functions ---------------------------------------------------------------------------------------------

std::string_view TEvaluation::Keep(std::string_view text) {
  if (text.empty()) return {};
  // For texts that lie in a local buffer or a temporary: the copy lasts until the evaluation's
  // memory is released.
  char* copy = static_cast<char*>(memory_.allocate(text.size(), 1));
  text.copy(copy, text.size());
  return {copy, text.size()};
}

TExpValue TEvaluation::TextResult(const TExpToken& node, std::string_view text) const {
  return {.Type = node.DataType, .SubType = node.SubType, .IsNull = text.empty(), .Text = text};
}

TExpValue TEvaluation::EvaluateFunction(const TExpToken& node) {
  switch (node.Operator) {
    case opUpper:
    case opLower: return ChangeCase(node);
    case opSubstring: return Substring(node);
    case opReplace: return Replace(node);
    case opPos:
    case opOccurs: {
      const TExpValue text = Argument(node, 1), sub = Argument(node, 0);
      return Int32(node.Operator == opPos ? SubStrPos(sub.Text, text.Text) : CountSubStr(sub.Text, text.Text));
    }
    case opTrimLeading:
    case opTrimTrailing:
    case opTrimBoth: {
      const std::string_view text = Argument(node, 1).Text;
      // Reads the bytes of the node itself without evaluating it, and takes the first one. An
      // empty argument stands for the zero character.
      const char character = node.Args[0]->DataSize > 0 ? static_cast<char>(node.Args[0]->Data()[0]) : '\0';
      // The trimmed text is a part of the argument's own characters.
      return TextResult(node, node.Operator == opTrimLeading    ? StrTrimCharLeft(text, character)
                              : node.Operator == opTrimTrailing ? StrTrimCharRight(text, character)
                                                                : StrTrimChar(text, character));
    }
    case opLength: {
      const TExpValue text = Argument(node, 0);
      if (text.IsNull) return NullExpValue(eftInt32);
      // Counts up to the first zero character. Without one, find answers npos, and the minimum is
      // the size.
      return Int32(static_cast<std::int64_t>(std::min(text.Text.find('\0'), text.Text.size())));
    }
    case opCast: return CopyValue(node, Argument(node, 0));
    // Only the chosen branch is evaluated. A NULL condition counts as false and picks Args[2].
    case opIf: return CopyValue(node, Argument(node, Argument(node, 0).AsBoolean() ? 1 : 2));
    // Takes three arguments: Args[1] if the first is NULL, otherwise Args[2].
    case opIfNull: return CopyValue(node, Argument(node, Argument(node, 0).IsNull ? 1 : 2));
    case opCoalesce:
      // Arguments behind the first one that is not NULL are not evaluated.
      for (const TExpTokenPtr& argument : node.Args)
        if (const TExpValue value = Evaluate(*argument); !value.IsNull) return CopyValue(node, value);
      return NullExpValue(node.DataType, node.SubType, node.Scale);
    case opAbs: return Absolute(node);
    case opRound: return Round(node);
    case opTextSearch:
    case opTextOccurs: return SearchText(node);
    case opLastAutoInc:
    case opIdentCurrent: return Int32(node.SourceTable ? node.SourceTable->GetLastAutoInc() : 0);
    default:
      if (IsAggregate(node.Operator)) return Argument(node, 0);  // one row's share; the SQL engine adds them up
      if (IsExtract(node.Operator)) return Extract(node);
      FailIllegal("Function", node.Text);
  }
}

TExpValue TEvaluation::ChangeCase(const TExpToken& node) {
  TExpValue value = Argument(node, 0);
  if (value.Text.empty()) return value;
  // The characters may belong to the record or to a node, and the case is changed in place, so
  // this works on a copy.
  char* text = static_cast<char*>(memory_.allocate(value.Text.size(), 1));
  value.Text.copy(text, value.Text.size());
  value.Text = {text, value.Text.size()};
  const auto change = node.Operator == opUpper ? LocaleUpperCase : LocaleLowerCase;
  change(context_.LanguageID, context_.SortID, {text, value.Text.size()});
  return value;
}

TExpValue TEvaluation::Substring(const TExpToken& node) {
  const std::string_view text = Argument(node, 0).Text;
  const auto size = static_cast<std::int64_t>(text.size());
  // Positions count from 1. From 'hello', start 2 and length 3 give offset 1 and 'ell'. A start of
  // 0 or NULL is taken as the first character; a start of 9 is held at offset 5, since substr
  // throws beyond the end, and gives an empty text, hence NULL.
  const std::int64_t start = std::clamp<std::int64_t>(Argument(node, 1).Integer - 1, 0, size);
  // Without a length the whole size is asked for, and substr stops at the end. A negative or NULL
  // length gives NULL.
  const std::int64_t length = node.Args.size() > 2 ? std::max<std::int64_t>(Argument(node, 2).Integer, 0) : size;
  return TextResult(node, text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(length)));
}

TExpValue TEvaluation::Replace(const TExpToken& node) {
  const std::string_view text = Argument(node, 2).Text, with = Argument(node, 1).Text, old = Argument(node, 0).Text;
  // Checked before the result is built. Replacing 1 character by 5 at 1000 places adds 4000 bytes;
  // the error comes when the sum passes MaxGrowth.
  if (with.size() > old.size() &&
      static_cast<std::size_t>(CountSubStr(old, text)) * (with.size() - old.size()) > MaxGrowth)
    RaiseEngineError(ENGINE_OSENOMEM);
  return TextResult(node, Keep(ReplaceAllSubStr(old, with, text)));
}

TExpValue TEvaluation::Extract(const TExpToken& node) {
  const TExpValue value = Argument(node, 0);
  if (value.IsNull || !IsMomentType(value.Type)) return NullExpValue(eftInt32);
  // A time has no day of its own and borrows DayOf1899. Year, month and day answer 0 for it, while
  // week, day of week and day of year are those of the borrowed day.
  const TMoment moment = value.Type == eftDate   ? TMoment{static_cast<std::int32_t>(value.Integer), 0}
                         : value.Type == eftTime ? TMoment{DayOf1899, static_cast<std::int32_t>(value.Integer)}
                                                 : SplitTimeStamp(value.Float);
  const bool has_date = value.Type != eftTime;
  switch (node.Operator) {
    case opExtractYear: return Int32(has_date ? DecodeDay(moment.Day).Year : 0);
    case opExtractMonth: return Int32(has_date ? DecodeDay(moment.Day).Month : 0);
    case opExtractDay: return Int32(has_date ? DecodeDay(moment.Day).Day : 0);
    case opExtractWeek: return Int32(ISOWeekOfYear(moment.Day));
    case opExtractDayOfWeek: return Int32(ISODayOfWeek(moment.Day));
    case opExtractDayOfYear: return Int32(DayOfYear(moment.Day));
    // 45296000 milliseconds are 12:34:56: 45296000 / 3600000 = 12, 754 % 60 = 34, 45296 % 60 = 56.
    case opExtractHour: return Int32(moment.Milliseconds / 3'600'000);
    case opExtractMinute: return Int32(moment.Milliseconds / 60'000 % 60);
    case opExtractSecond: return Int32(moment.Milliseconds / 1000 % 60);
    default: FailIllegal("Function", node.Text);
  }
}

TExpValue TEvaluation::Absolute(const TExpToken& node) {
  const TExpValue value = Argument(node, 0);
  // The sign bit also catches -0.0, which becomes 0.0. A NULL holds 0 and is returned as it is.
  const bool negative = value.Type == eftFloat ? std::signbit(value.Float) : value.Integer < 0;
  return negative ? Negative(value) : value;
}

TExpValue TEvaluation::Round(const TExpToken& node) {
  TExpValue value = Argument(node, 0);
  if (value.IsNull) return value;
  const int places = node.Args.size() > 1 ? static_cast<int>(Argument(node, 1).Integer) : 0;
  if (value.Type == eftBCD) return RoundedBCD(value, places);
  // An integer comes back unchanged, as its value is not in Float.
  value.Float = RoundFloatTo(places, value.Float);
  return value;
}

TExpValue TEvaluation::SearchText(const TExpToken& node) {
  const TExpValue words = Argument(node, 0), text = Argument(node, 1);
  // The table of the searched column goes first, that of the context stands in. With neither, the
  // search finds nothing: false, or 0 occurrences.
  TExpressionTable* table = node.Args[1]->SourceTable ? node.Args[1]->SourceTable : context_.Table;
  if (node.Operator == opTextSearch) return Boolean(table && table->TextSearch(words.Text, text.Text));
  return Int32(table ? table->TextOccurs(words.Text, text.Text) : 0);
}

// The value as the target's type has it, for functions that choose among values and for CAST. What has no such form
// becomes NULL.
TExpValue TEvaluation::CopyValue(const TExpToken& target, const TExpValue& source) {
  const TExpValue null = NullExpValue(target.DataType, target.SubType, target.Scale);
  if (source.IsNull) return null;
  TExpValue result = null;
  result.IsNull = false;
  const bool to_text = result.IsText(), to_blob = target.DataType == eftBlob;
  // The characters that fit, without the final zero that DataSize counts for texts: a DataSize of
  // 5 leaves room for 4.
  const int room = to_blob ? MaxFieldSize : std::max(target.DataSize - to_text, 0);

  const bool from_blob = source.Type == eftBlob, in_text = from_blob || IsSized(source.Type);
  // Characters and bytes that need no conversion stay where they are; the result refers to a part
  // of them. A BLOB takes them whole, and other targets cut them to `room`.
  if (in_text && (from_blob || to_blob || (source.IsText() && to_text))) {
    result.Text = to_blob ? source.Text : source.Text.substr(0, static_cast<std::size_t>(room));
    return result;
  }
  if (!in_text && source.Type == target.DataType) {
    result.Integer = source.Integer, result.Float = source.Float, result.Text = source.Text;
    // Fewer decimals need rounding: 1.2345 at scale 2 becomes 1.2300. More decimals change
    // nothing, as the units stay ten-thousandths.
    return target.Scale < source.Scale ? RoundedBCD(result, target.Scale) : result;
  }

  TValueBuffer value;
  const int size = FillValueBuffer(source, value);
  // A BLOB that is not text takes the bytes as a record would hold them. They lie in the local
  // buffer and must be copied.
  if (to_blob && !to_text) {
    result.Text = Keep({reinterpret_cast<const char*>(value.data()), static_cast<std::size_t>(size)});
    return result;
  }
  const EngineFieldType type = to_text ? eftString : target.DataType;
  // Converts in place, in `value`; adding to_text gives back the byte for the final zero. A failed
  // conversion, such as CAST of a text that is no number, gives NULL.
  if (!ConvertFieldValue(source.Type, size, value, type, room + to_text, target.Scale)) return null;
  const TExpValue converted = LoadExpValue(type, target.SubType, target.Scale, value.data(), room);
  // Takes the contents and leaves type, subtype and scale as the target has them. The text still
  // refers to the local buffer, hence Keep.
  result.Integer = converted.Integer, result.Float = converted.Float, result.Text = Keep(converted.Text);
  return result;
}

}  // namespace

void* TExpressionMemory::do_allocate(std::size_t size, std::size_t alignment) {
  // Since taken_ stays within MaxMemory, the subtraction cannot wrap, whereas taken_ + size could
  // for a huge size.
  if (size > MaxMemory - taken_) RaiseEngineError(ENGINE_OSENOMEM);
  void* const memory = std::pmr::new_delete_resource()->allocate(size, alignment);
  // Counted after the allocation, so that one that throws leaves the count right.
  taken_ += size;
  return memory;
}

void TExpressionMemory::do_deallocate(void* memory, std::size_t size, std::size_t alignment) {
  std::pmr::new_delete_resource()->deallocate(memory, size, alignment);
  taken_ -= size;
}

TExpValue TExpressionEvaluator::Evaluate(const TExpToken& tree, const void* record) {
  // Frees what the previous call has made, so a text it returned must be used or copied before the
  // next call.
  memory_.release();
  return TEvaluation(context_, record, memory_).Evaluate(tree);
}

TExpTokenPtr EvaluateExpression(const TExpToken& tree, const void* record, const TExpressionContext& context) {
  // Declared before `memory`, which hands its blocks back to it when both are destroyed in reverse
  // order.
  TExpressionMemory more;
  std::pmr::monotonic_buffer_resource memory(&more);
  TExpValue value = TEvaluation(context, record, memory).Evaluate(tree);
  // A NULL without a type takes type, subtype and scale from the root of the tree.
  if (value.Type == eftNone) value = NullExpValue(tree.DataType, tree.SubType, tree.Scale);
  auto result = std::make_unique<TExpToken>();
  result->Assign(tree);
  result->Kind = tree.Kind == etSubSelect ? etColumn : etConstant;
  // Comes after Assign, which would overwrite the value. The node holds the bytes itself, so they
  // outlast `memory`.
  result->SetValue(value);
  return result;
}

bool CompareExpValues(TExpOperator op, const TExpValue& a, const TExpValue& b, const TExpressionContext& context) {
  const bool texts = a.IsText() && b.IsText();
  // Two texts to be put in order go on to the collation even if one is NULL, which then counts as
  // an empty text.
  if ((a.IsNull || b.IsNull) && (!texts || IsEquality(op))) return CompareNulls(op, a, b);
  if (!texts) return ComparisonHolds(op, CompareNumbers(a, b));
  return ComparisonHolds(op, CompareLocaleStrings(context.LanguageID, context.SortID, a.Text, false, 0, b.Text) <=> 0);
}
