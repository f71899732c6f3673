/*
 * Gives the nodes of a parsed expression their type, size and scale, and raises an error where
 * operands do not fit. The first half is made of plain functions on types, which say what goes
 * together and what comes out; TTypeChecker in the second half walks the tree and asks them,
 * children before their parent. It also changes the tree in place: a quoted text may become a
 * column, a text beside a date a moment, and a lone boolean a comparison with True. These changes
 * look at Parent, which Check sets on the way down, so a child has to be checked through its
 * parent.
 */
#include "db/expression/expression_types.h"

#include <algorithm>
#include <utility>

#include "db/values/engine_error.h"
#include "db/values/value_conversion.h"
#include "platform/core/text.h"

// --- Tables ------------------------------------------------------------------------------------------------

bool IsIntegerType(EngineFieldType type) {
  return type == eftInt32 || type == eftInt16 || type == eftWord || type == eftInt64;
}
bool IsNumberType(EngineFieldType type) { return IsIntegerType(type) || type == eftFloat || type == eftBCD; }
bool IsMomentType(EngineFieldType type) { return type == eftDate || type == eftTime || type == eftTimeStamp; }

namespace {

bool IsText(const TExpToken& node) { return IsTextType(node.DataType, node.SubType); }
bool IsStringOrBlob(EngineFieldType type) { return type == eftString || type == eftBlob; }
bool HasDay(EngineFieldType type) { return type == eftDate || type == eftTimeStamp; }

// Text goes only with text, numbers of all types with one another, and dates with timestamps but
// not with times. Booleans and bytes know only equal and not equal. A blob that is not text fits
// no line and is refused.
bool CanCompare(bool ordered, EngineFieldType left, bool left_text, EngineFieldType right, bool right_text) {
  if (left_text) return right_text;
  if (IsNumberType(left)) return IsNumberType(right);
  if (HasDay(left)) return HasDay(right);
  return left == right && (left == eftTime || (!ordered && (left == eftBoolean || left == eftBytes)));
}

// Days are added as integers from either side: Born + 1 and 1 + Born pass, while Born + 1.5 and
// the sum of two dates are refused.
bool CanAdd(EngineFieldType left, bool left_text, EngineFieldType right, bool right_text) {
  if (left_text) return right_text;
  if (IsMomentType(left)) return IsIntegerType(right);
  return IsNumberType(left) && (IsNumberType(right) || (IsIntegerType(left) && IsMomentType(right)));
}

// A timestamp minus a date passes, but a date minus a timestamp does not, nor does a number minus
// a date.
bool CanSubtract(EngineFieldType left, EngineFieldType right) {
  if (IsNumberType(left)) return IsNumberType(right);
  return IsMomentType(left) && (IsIntegerType(right) || left == right || (left == eftTimeStamp && IsMomentType(right)));
}

// What accepts a NULL on its right: everything that the operator accepts on its left at all.
bool AcceptsLeft(TExpOperator op, EngineFieldType left) {
  if (IsConnective(op)) return left == eftBoolean;
  if (op == opMultiply || op == opDivide) return IsNumberType(left);
  if (op == opSubtract) return IsNumberType(left) || IsMomentType(left);
  if (IsStringOrBlob(left) || IsNumberType(left) || IsMomentType(left)) return op == opAdd || IsComparison(op);
  return IsEquality(op) && (left == eftBoolean || left == eftBytes);
}

}  // namespace

bool UnaryOperandCompatible(TExpOperator op, EngineFieldType type) {
  if (op == opIsNull || op == opIsNotNull || op == opNot) return type == eftBoolean;
  // An unsigned word may have a plus sign but no minus: the result keeps the operand's type, and
  // that has no negative values.
  if (op == opPlusSign && type == eftWord) return true;
  return (op == opNegate || op == opPlusSign) && type != eftWord &&
         (type == eftNone || IsNumberType(type) || IsMomentType(type));
}

bool OperandTypesCompatible(TExpOperator op, EngineFieldType left, EngineFieldSubType left_subtype,
                            EngineFieldType right, EngineFieldSubType right_subtype) {
  // Comes first, so that the shortcut for an untyped right side cannot let through an operator
  // that the left type does not know.
  if (!AcceptsLeft(op, left)) return false;
  if (right == eftNone) return true;
  const bool left_text = IsTextType(left, left_subtype), right_text = IsTextType(right, right_subtype);
  switch (op) {
    case opAnd:
    case opOr: return right == eftBoolean;
    case opAdd: return CanAdd(left, left_text, right, right_text);
    case opSubtract: return CanSubtract(left, right);
    case opMultiply:
    case opDivide: return IsNumberType(right);
    default: return CanCompare(!IsEquality(op), left, left_text, right, right_text);
  }
}

EngineFieldType BinaryResultType(TExpOperator op, EngineFieldType left, EngineFieldType right) {
  if (IsComparison(op) || IsConnective(op)) return eftBoolean;
  if (IsNumberType(left) && IsNumberType(right)) {
    // 7 / 2 is 3.5, so two integers divide to a float.
    if (op == opDivide && IsIntegerType(left) && IsIntegerType(right)) return eftFloat;
    // Widest first: one float makes the result a float, then BCD counts, then eftInt64. Two
    // smaller integers, such as eftInt16 and eftWord, give eftInt32, which holds the values of
    // both.
    for (const EngineFieldType widest : {eftFloat, eftBCD, eftInt64})
      if (left == widest || right == widest) return widest;
    return eftInt32;
  }
  if (op == opAdd) {
    if (IsStringOrBlob(left) && IsStringOrBlob(right)) return left == eftBlob || right == eftBlob ? eftBlob : eftString;
    if (IsMomentType(left) && IsIntegerType(right)) return left;
    if (IsIntegerType(left) && IsMomentType(right)) return right;
  } else if (op == opSubtract && IsMomentType(left)) {
    if (IsIntegerType(right)) return left;
    // Must stand before the next line, which would take two equal types for eftInt32. Two dates
    // give eftInt32, two timestamps a float.
    if (left == eftTimeStamp && right == eftTimeStamp) return eftFloat;
    if (left == right || (left == eftTimeStamp && IsMomentType(right))) return eftInt32;
  }
  // Also the answer when one side has no type, as in Amount + NULL.
  return eftNone;
}

EngineFieldSubType BinaryResultSubType(TExpOperator op, EngineFieldType left, EngineFieldSubType left_subtype,
                                       EngineFieldSubType right_subtype, EngineFieldType right) {
  if (op == opAdd && left == eftString) return right == eftBlob ? estMemo : estNone;
  if (op == opAdd && left == eftBlob) return estMemo;
  // Relies on the order of the enum, in which the arithmetic operators lie between opAdd and
  // opDivide.
  if (op < opAdd || op > opDivide) return estNone;
  if (left_subtype == estMoney) return IsNumberType(right) ? estMoney : estNone;
  // Money on the right counts for a sum or product only: 2 * Fee is money, 100 - Fee and 100 / Fee
  // are not, while Fee - 100 and Fee / 100 are.
  const bool either_side = op == opAdd || op == opMultiply;
  return either_side && left_subtype == estNone && right_subtype == estMoney ? estMoney : estNone;
}

// Only a BCD value has decimals, at most 4.
std::uint8_t BinaryResultScale(TExpOperator op, EngineFieldType result, int left_scale, int right_scale) {
  if (result != eftBCD) return 0;
  // A product has the decimals of both sides together, so 2 and 3 make 5, which is then cut to 4.
  // A sum keeps the larger number, here 3.
  const int exact = op == opDivide     ? 4
                    : op == opMultiply ? left_scale + right_scale
                                       : std::max(left_scale, right_scale);
  return static_cast<std::uint8_t>(std::min(exact, 4));
}

bool CastTypeCompatible(EngineFieldType target, EngineFieldType source) {
  // Sources that may hold any written form. What they hold is not looked at here, only whether the
  // pair of types is allowed.
  const bool any_form = source == eftNone || source == eftString || source == eftBytes || source == eftVarBytes;
  switch (target) {
    case eftString:
    case eftBlob:
    case eftBytes:
    case eftVarBytes: return true;
    case eftDate: return any_form || HasDay(source);
    case eftTime: return any_form || source == eftTime || source == eftTimeStamp;
    case eftTimeStamp: return any_form || IsMomentType(source);
    // A float does not become a boolean, though the other number types do.
    case eftBoolean: return any_form || source == eftBoolean || (IsNumberType(source) && source != eftFloat);
    case eftInt16:
    // Of the number types, only these two take a boolean.
    case eftWord: return any_form || source == eftBoolean || IsNumberType(source);
    case eftInt32:
    case eftFloat:
    case eftBCD:
    case eftInt64: return any_form || IsNumberType(source);
    default: return false;
  }
}

// --- Check -------------------------------------------------------------------------------------------------

namespace {

// Sets all four together, so that no subtype or scale of an earlier type stays behind.
void SetType(TExpToken& node, EngineFieldType type, EngineFieldSubType subtype, int size, int scale = 0) {
  node.DataType = type, node.SubType = subtype, node.DataSize = size, node.Scale = static_cast<std::uint8_t>(scale);
}
void SetFixedType(TExpToken& node, EngineFieldType type) { SetType(node, type, estNone, FixedDataSize(type)); }
void SetTypeOf(TExpToken& node, const TExpToken& source) {
  SetType(node, source.DataType, source.SubType, source.DataSize, source.Scale);
}
// The result of a text function is as large as its source at most, or is treated so by its caller.
// A blob stays a memo; anything else becomes a plain string.
void SetTextTypeOf(TExpToken& node, const TExpToken& source) {
  const bool memo = source.DataType == eftBlob;
  SetType(node, memo ? eftBlob : eftString, memo ? estMemo : estNone, source.DataSize);
}

void SetBinaryResultType(TExpToken& node) {
  const TExpToken &left = *node.Left, &right = *node.Right;
  node.DataType = BinaryResultType(node.Operator, left.DataType, right.DataType);
  node.SubType = BinaryResultSubType(node.Operator, left.DataType, left.SubType, right.SubType, right.DataType);
  if (node.Operator == opAdd && IsStringOrBlob(left.DataType) && IsStringOrBlob(right.DataType)) {
    // Both sizes count a final zero and the result needs just one: Name with 21 and City with 31
    // give 51.
    node.DataSize = left.DataSize + right.DataSize - 1;
    node.Scale = 0;
  } else if (const int size = FixedDataSize(node.DataType)) {
    node.DataSize = size;
    node.Scale = BinaryResultScale(node.Operator, node.DataType, left.Scale, right.Scale);
  }
}

// The node becomes "node = True", in place.
void MakeBooleanCompare(TExpToken& node) {
  // The old content moves into a new child while the node keeps its address, so neither its parent
  // nor a caller's reference has to change. Active AND b becomes (Active = True) AND b.
  auto operand = std::make_unique<TExpToken>();
  operand->Assign(node);
  // Moved rather than copied; the arguments then belong to the operand and must be linked to it.
  operand->Args = std::exchange(node.Args, {});
  operand->LinkChildren();

  auto yes = std::make_unique<TExpToken>();
  yes->Kind = etConstant, yes->Text = "True";
  yes->SetValue({.Type = eftBoolean, .Integer = 1});

  node.Kind = etBinary, node.Operator = opEqual, node.Text = "=";
  // What made the node a column or a function of a table no longer applies to a comparison. This
  // has to wait until Assign has read it.
  node.ColumnName.clear(), node.TableName.clear();
  node.FieldNo = 0, node.SourceTable = nullptr, node.WasConstant = false;
  SetFixedType(node, eftBoolean);
  node.Left = std::move(operand), node.Right = std::move(yes);
  node.LinkChildren();
}

bool IsIntegerConstant(const TExpToken& node) {
  // Only eftInt32 passes; an integer constant of another type, such as eftInt64, does not.
  return node.Kind == etConstant && node.DataType == eftInt32 && !node.IsNull;
}

// Of a text that is not empty.
int ShortestSize(const TExpToken& text) { return IsTextConstant(text) && !text.IsParam ? text.DataSize : 2; }

// What the second argument of BLOB(size, type) stands for; estNone: nothing.
EngineFieldSubType BlobSubType(std::int64_t type) {
  switch (type) {
    case 1: return estMemo;
    case 2: return estBinary;
    case 3: return estFmtMemo;
    case 5: return estGraphic;
    case 7: return estTypedBinary;
    // The caller turns this into an error.
    default: return estNone;
  }
}

const char* KindWord(const TExpToken& node) {
  // The words go into error messages.
  switch (node.Kind) {
    case etUnary:
    case etBinary: return "expression";
    case etColumn: return "column";
    case etConstant: return "constant";
    case etFunction: return "function";
    default: return "";
  }
}

std::string Quoted(const std::string& text) { return "'" + text + "'"; }

// Whether a text in quotes stands where a column does: alone, or compared with what reads no column itself.
bool MayNameColumn(const TExpToken& text) {
  const TExpToken* const above = text.Parent;
  if (!above) return true;
  const auto reads_no_column = [&](const TExpTokenPtr& side) {
    // The text itself is passed over, so only the other sides decide. In 'Amount' = 7 the text may
    // be a column; in City = 'Bern' the left side reads a column, so 'Bern' stays a text. In
    // 'Name' = 'City' the left is settled first, and once it is a column the right stays a text.
    return side.get() == &text || !ContainsColumn(side.get());
  };
  if (above->Kind == etBinary)
    return IsComparison(above->Operator) && reads_no_column(above->Left) && reads_no_column(above->Right);
  // Only the tested value can name a column, never a pattern, a bound or an item of the list.
  if (above->Kind == etPredicate)
    return above->Args[0].get() == &text && std::all_of(above->Args.begin(), above->Args.end(), reads_no_column);
  const bool searches =
      above->Operator == opTextSearch || above->Operator == opTextOccurs;  // in the column named there
  // The second argument is the column to search; the words in the first stay a text.
  return above->Kind == etFunction && searches && above->Args[1].get() == &text;
}

class TTypeChecker {
 public:
  explicit TTypeChecker(const TExpressionCheck& check) : check_(check) {}

  void Check(TExpToken& node, TExpToken* parent);
  void CheckTypeArguments(TExpToken& node);
  [[noreturn]] void Fail(std::string_view message) const;

 private:
  // Messages end with "in ", and the context completes them, as in "in filter expression".
  void Require(bool holds, const std::string& message) const {
    if (!holds) Fail(message + check_.Context);
  }
  [[noreturn]] void FailColumn(const TExpToken& node) const;

  void CheckNode(TExpToken& node);
  void ResolveString(TExpToken& node);
  void CheckUnary(TExpToken& node);
  void CheckBinary(TExpToken& node);
  void CheckColumn(TExpToken& node);
  void CheckSubSelect(TExpToken& node);
  void CheckAggregate(TExpToken& node, const TExpToken& argument);
  void CheckFunction(TExpToken& node);
  void CheckExtract(TExpToken& node, TExpToken& argument);
  void CheckRound(TExpToken& node, const TExpToken& value);
  void CheckTextSearch(TExpToken& node, const std::string& name);
  void CheckFunctionTable(TExpToken& node, const std::string& name);
  void CheckValueListArguments(TExpToken& node, const std::string& name, std::size_t first);
  void CheckPredicate(TExpToken& node);
  void ConvertMomentText(const TExpToken& moment, TExpToken& text);
  void WrapBoolean(TExpToken& node);

  // A reference, so the check must live as long as the checker.
  const TExpressionCheck& check_;
};

void TTypeChecker::Fail(std::string_view message) const {
  RaiseTableError(check_.ErrorCode, check_.TableName, check_.DatabaseName, {}, {}, message);
}

void TTypeChecker::FailColumn(const TExpToken& node) const {
  Fail("Invalid column name " + Quoted(node.ColumnName) + " or table correlation name " + Quoted(node.TableName) +
       " specified in " + check_.Context);
}

void TTypeChecker::Check(TExpToken& node, TExpToken* parent) {
  // A chain that leans left is walked in a loop, and only right sides recurse, so a long one needs
  // no deep stack. For (a + b) + c the order is a, b, the inner sum, c, the outer sum: a node's
  // operands have their types before it is checked.
  std::vector<TExpToken*> chain;
  TExpToken* lowest = &node;
  for (; lowest->Kind == etBinary; lowest = lowest->Left.get()) {
    // Stores the node above as Parent and at the same time makes this node the parent of the next
    // one down.
    lowest->Parent = std::exchange(parent, lowest);
    chain.push_back(lowest);
  }
  // Needed before CheckNode, which asks the parent whether a text may name a column and whether a
  // boolean needs a comparison.
  lowest->Parent = parent;
  CheckNode(*lowest);
  for (; !chain.empty(); chain.pop_back()) {
    Check(*chain.back()->Right, chain.back());
    CheckBinary(*chain.back());
  }
}

void TTypeChecker::CheckNode(TExpToken& node) {
  // Comes before the switch, so that a text that has become a column goes on through CheckColumn
  // like any other. Parameters are never taken for names.
  if (check_.ResolveStrings && IsTextConstant(node) && !node.IsParam && MayNameColumn(node)) ResolveString(node);
  switch (node.Kind) {
    case etUnary: return CheckUnary(node);
    case etColumn: return CheckColumn(node);
    case etSubSelect: return CheckSubSelect(node);
    case etFunction: return CheckFunction(node);
    case etPredicate: return CheckPredicate(node);
    // Constants keep the type they came with; binary nodes are handled by Check itself.
    default: return;
  }
}

void TTypeChecker::ResolveString(TExpToken& node) {
  const std::string name = node.AsText();
  if (name.empty() || name == "*" || !check_.ResolveColumn) return;
  // Set before the call, because the resolver looks the column up by this name.
  node.ColumnName = name;
  // The resolver writes the column's type over these, so the type of the text is saved first.
  // WasConstant then marks the nodes that came from a text.
  node.SavedType = node.DataType, node.SavedSubType = node.SubType;
  node.SavedSize = node.DataSize, node.SavedScale = node.Scale;
  if (check_.ResolveColumn(node))
    node.Kind = etColumn, node.WasConstant = true;
  else
    node.ColumnName.clear();
}

void TTypeChecker::CheckUnary(TExpToken& node) {
  Check(*node.Left, &node);
  // Looked at only after Check, which may have changed the operand in place.
  const TExpToken& operand = *node.Left;
  Require(UnaryOperandCompatible(node.Operator, operand.DataType),
          "Type mismatch between " + Quoted(node.Text) + " operator and " + Quoted(operand.Text) + " in ");
  // A sign keeps type, size and scale of its operand; the other unary operators give a boolean.
  if (node.Operator == opNegate || node.Operator == opPlusSign)
    SetTypeOf(node, operand);
  else
    SetFixedType(node, eftBoolean);
}

void TTypeChecker::ConvertMomentText(const TExpToken& moment, TExpToken& text) {
  // A text that is no valid moment is refused here, during the check, and not when a record is
  // evaluated.
  Require(ConvertToMoment(text, moment.DataType),
          "Date, time, or timestamp expression expected, instead found " + Quoted(text.Text) + " in ");
}

void TTypeChecker::CheckBinary(TExpToken& node) {
  TExpToken &left = *node.Left, &right = *node.Right;
  // Has to happen before the types are compared, since a moment and a text do not go together. In
  // Born = '2004-05-09' the text becomes a date constant.
  if (left.Kind == etConstant || right.Kind == etConstant) {
    if (IsMomentType(left.DataType) && right.DataType == eftString)
      ConvertMomentText(left, right);
    else if (IsMomentType(right.DataType) && left.DataType == eftString)
      ConvertMomentText(right, left);
  }
  Require(OperandTypesCompatible(node.Operator, left.DataType, left.SubType, right.DataType, right.SubType),
          std::string("Type mismatch between ") + KindWord(left) + ' ' + Quoted(left.Text) + " and " + KindWord(right) +
              ' ' + Quoted(right.Text) + " in ");
  // Reads the types of both sides, so it comes after a conversion, which may have changed one of
  // them.
  SetBinaryResultType(node);
}

void TTypeChecker::CheckColumn(TExpToken& node) {
  // The star of COUNT(*) stands for rows and has no column to look up.
  const bool counts_rows = node.ColumnName == "*" && node.Parent && node.Parent->Operator == opCount;
  if (counts_rows || !check_.ResolveColumn) return;
  if (!check_.ResolveColumn(node)) FailColumn(node);
  // Only after resolving, as the type is unknown until then.
  WrapBoolean(node);
}

void TTypeChecker::CheckSubSelect(TExpToken& node) {
  // A query without columns passes this test; binding it comes next and can still fail.
  Require(node.SubQuery->GetColumnCount() <= 1, "More than 1 column for sub-select  specified in ");
  if (!node.SubQuery->BindSubSelectColumn(node)) FailColumn(node);
}

void TTypeChecker::WrapBoolean(TExpToken& node) {
  if (!check_.WrapBooleans || node.DataType != eftBoolean) return;
  // A node without a parent is a whole condition and is treated like the operand of NOT. Below a
  // comparison, as in Active = True, nothing is wrapped, which also keeps a wrapped node from
  // being wrapped twice.
  const TExpOperator above = node.Parent ? node.Parent->Operator : opNot;
  if (above == opNot || IsConnective(above)) MakeBooleanCompare(node);
}

// --- Functions ---------------------------------------------------------------------------------------------

void TTypeChecker::CheckAggregate(TExpToken& node, const TExpToken& argument) {
  // COUNT takes an argument of any type, so it leaves before the test for numbers.
  if (node.Operator == opCount) return SetFixedType(node, eftInt32);
  const bool sum = node.Operator == opSum || node.Operator == opRunSum;
  // Moments have a least, a greatest and an average, but no sum.
  Require(IsNumberType(argument.DataType) || (!sum && IsMomentType(argument.DataType)),
          UpperCase(node.Text) + " aggregate function must contain a numeric" +
              (sum ? " expression in " : ", date, time, or timestamp expression in "));
  SetTypeOf(node, argument);
  if (node.Operator == opAvg) {
    // The average of 1 and 2 is 1.5, so integers give a float. A BCD average gets 4 decimals by
    // the rule for division.
    if (IsIntegerType(argument.DataType)) SetFixedType(node, eftFloat);
    node.Scale = BinaryResultScale(opDivide, node.DataType, argument.Scale, 0);
  } else if (!sum) {
    // The least or greatest of an autoincrement column is an ordinary number.
    if (node.SubType == estAutoInc) node.SubType = estNone;
  } else if (IsIntegerType(argument.DataType) && argument.DataType != eftInt64) {
    // A sum can outgrow its values, so the next wider type is taken: eftInt32 adds up in eftInt64,
    // the smaller ones in eftInt32. Floats, BCD and eftInt64 keep their type.
    SetFixedType(node, argument.DataType == eftInt32 ? eftInt64 : eftInt32);
  }
}

void TTypeChecker::CheckFunction(TExpToken& node) {
  // Checks one argument and returns it with its type. An argument that is read before this call
  // may still lack a type.
  const auto check = [&](std::size_t index) -> TExpToken& {
    Check(*node.Args[index], &node);
    return *node.Args[index];
  };
  switch (node.Operator) {
    case opSum:
    case opRunSum:
    case opCount:
    case opMin:
    case opMax:
    case opAvg: return CheckAggregate(node, check(0));
    case opUpper:
    case opLower: {
      const TExpToken& text = check(0);
      Require(IsText(text), std::string("Type mismatch between ") + (node.Operator == opUpper ? "UPPER" : "LOWER") +
                                " function and function argument in ");
      return SetTextTypeOf(node, text);
    }
    case opLength:
      Require(IsText(check(0)), "Type mismatch between LENGTH function and function argument in ");
      return SetFixedType(node, eftInt32);
    case opSubstring: {
      const TExpToken& text = check(0);
      Require(IsText(text), "Expression argument of SUBSTRING function must be a string or memo in ");
      Require(check(1).DataType == eftInt32, "FROM argument of SUBSTRING function must be an integer value in ");
      if (node.Args.size() > 2)
        Require(check(2).DataType == eftInt32, "FOR argument of SUBSTRING function must be an integer value in ");
      // The size stays that of the whole text, the most that can come out.
      return SetTextTypeOf(node, text);
    }
    case opReplace: {
      // The text to work on is the third argument, behind the search text and its replacement.
      const TExpToken& text = check(2);
      Require(IsText(text), "IN argument of REPLACE function must be a string or memo in ");
      const TExpToken &old = check(0), &with = check(1);
      Require(old.DataType == eftString, "Type mismatch between REPLACE function and search string argument in ");
      Require(with.DataType == eftString, "Type mismatch between REPLACE function and replacement string argument in ");
      SetTextTypeOf(node, text);
      // Putting 'xyz' (size 4) for 'ab' (size 3) can lengthen the text, so there must be room for
      // the longest field and its zero. The other way round it cannot, and the size stays. A
      // search text that is no fixed constant counts as one character.
      if (with.DataSize > ShortestSize(old)) node.DataSize = std::max(node.DataSize, MaxFieldSize + 1);  // it may grow
      return;
    }
    case opPos:
    case opOccurs: {
      const std::string start =
          std::string("Type mismatch between ") + (node.Operator == opPos ? "POS" : "OCCURS") + " function and ";
      // The text that is searched is the second argument and may be a memo; what is sought is the
      // first and must be a string.
      Require(IsText(check(1)), start + "IN argument in ");
      Require(check(0).DataType == eftString, start + "search string argument in ");
      return SetFixedType(node, eftInt32);
    }
    case opTrimLeading:
    case opTrimTrailing:
    case opTrimBoth: {
      const TExpToken& text = check(1);
      Require(IsText(text), "FROM argument of TRIM function must be a string or memo in ");
      // Size 2 is one character and the final zero. Only a constant is allowed, so the argument
      // does not go through check.
      Require(IsTextConstant(*node.Args[0]) && node.Args[0]->DataSize == 2,
              "Trim character argument of TRIM function must be a single character constant in ");
      return SetTextTypeOf(node, text);
    }
    case opCast: {
      const TExpToken& value = check(0);
      Require(
          (value.Kind == etConstant && value.IsNull) || CastTypeCompatible(node.DataType, value.DataType),
          std::string("Type mismatch between ") + KindWord(value) + ' ' + Quoted(value.Text) + " and AS argument in ");
      CheckTypeArguments(node);
      return WrapBoolean(node);
    }
    case opIf:
      Require(check(0).DataType == eftBoolean, "First expression argument of IF function must be a boolean type in ");
      check(1);
      check(2);
      // The values begin at 1, behind the condition.
      return CheckValueListArguments(node, "IF", 1);
    case opIfNull:
      check(0);
      check(1);
      check(2);
      // The tested value at 0 need not fit the other two, so it stays out of the comparison of
      // types.
      return CheckValueListArguments(node, "IFNULL", 1);
    case opCoalesce:
      for (std::size_t i = 0; i < node.Args.size(); ++i) check(i);
      return CheckValueListArguments(node, "COALESCE", 0);
    case opAbs: {
      const TExpToken& value = check(0);
      Require(IsNumberType(value.DataType),
              "Expression argument of ABS function must be an integer, floating-point, or BCD type in ");
      return SetTypeOf(node, value);
    }
    case opRound: return CheckRound(node, check(0));
    case opTextSearch: return CheckTextSearch(node, "TEXTSEARCH");
    case opTextOccurs: return CheckTextSearch(node, "TEXTOCCURS");
    case opLastAutoInc: return CheckFunctionTable(node, "LASTAUTOINC");
    case opIdentCurrent: return CheckFunctionTable(node, "IDENT_CURRENT");
    default:
      // What is left must be one of the EXTRACT operators; anything else is refused by name.
      Require(IsExtract(node.Operator), "Unknown or unexpected function " + Quoted(node.Text) + " found in ");
      CheckExtract(node, check(0));
  }
}

void TTypeChecker::CheckExtract(TExpToken& node, TExpToken& argument) {
  if (argument.DataType == eftString)
    for (const EngineFieldType type : {eftDate, eftTime, eftTimeStamp})
      if (ConvertToMoment(argument, type)) break;
  Require(IsMomentType(argument.DataType), "FROM argument of EXTRACT function must be a date, time, or timestamp in ");
  SetFixedType(node, eftInt32);
}

void TTypeChecker::CheckRound(TExpToken& node, const TExpToken& value) {
  Require(value.DataType == eftFloat || value.DataType == eftBCD,
          "Expression argument of ROUND function must be a floating-point or BCD type in ");
  if (const TExpToken* places = node.GetArgument(1)) {
    // The places must be known now and be a plain integer constant, so this argument does not go
    // through Check.
    Require(IsIntegerConstant(*places), "Decimal places argument of ROUND function must be an integer constant in ");
    const std::int64_t count = places->Value().Integer;
    Require(count >= 0 && count <= 32,
            "Decimal places argument of ROUND function must be an integer constant between 0 and 32 in ");
  }
  // Rounding changes neither type nor scale.
  SetTypeOf(node, value);
}

void TTypeChecker::CheckTextSearch(TExpToken& node, const std::string& name) {
  TExpToken &words = *node.Args[0], &column = *node.Args[1];
  Check(words, &node);
  Require(IsText(words), "Type mismatch between " + name + " function and search text function argument in ");
  Require(words.Kind == etConstant, name + " search text function argument must be a string constant in ");
  Check(column, &node);
  // Tested after Check, because a column named in quotes becomes a column node only there.
  Require(column.Kind == etColumn, name + " function column argument must be a valid column name in ");
  Require(IsText(column), "Type mismatch between " + name + " function and column function argument in ");
  SetFixedType(node, node.Operator == opTextSearch ? eftBoolean : eftInt32);
  // Matters for TEXTSEARCH only, whose result is a boolean; an integer is left alone.
  WrapBoolean(node);
}

void TTypeChecker::CheckFunctionTable(TExpToken& node, const std::string& name) {
  TExpToken& table = *node.Args[0];
  Check(table, &node);
  Require(table.DataType == eftString,
          "Type mismatch between " + name + " function and table name function argument in ");
  // The table must be known during the check, which rules out a parameter.
  Require(table.Kind == etConstant && !table.IsParam,
          name + " table name function argument must be a string constant in ");
  // A node that has its table already keeps it, so a second check of the same tree does not add
  // the table again.
  if (check_.AddFunctionTable && !node.SourceTable) node.SourceTable = check_.AddFunctionTable(table.AsText());
  SetFixedType(node, eftInt32);
}

bool HoldsConstant(EngineFieldType type, const TExpToken& value) {
  if (!IsIntegerConstant(value)) return false;
  const std::int64_t number = value.Value().Integer;
  // The cast gives the number back only if it fits. 40000 becomes -25536 as eftInt16 and so does
  // not, but it fits eftWord. IF(Active THEN Small ELSE 0) can thus stay eftInt16.
  return (type == eftInt16 && number == static_cast<std::int16_t>(number)) ||
         (type == eftWord && number == static_cast<std::uint16_t>(number));
}

// Values of several types come as one that holds them all: IF(Paid THEN 0 ELSE Fee) keeps its cents, and
// IF(Done THEN '' ELSE Notes) all of a long text.
void WidenFor(TExpToken& node, const TExpToken& value) {
  // The opposite case needs no line: a node that is a timestamp or a blob already holds the
  // narrower value.
  if (node.DataType == eftDate && value.DataType == eftTimeStamp) return SetTypeOf(node, value);
  if (node.DataType == eftString && value.DataType == eftBlob) return SetTypeOf(node, value);
  if (node.DataType == eftString) node.DataSize = std::max(node.DataSize, value.DataSize);
  if (!IsNumberType(node.DataType) || !IsNumberType(value.DataType) || HoldsConstant(node.DataType, value)) return;
  // Taken before SetFixedType, which sets the scale to 0.
  const std::uint8_t scale = std::max(node.Scale, value.Scale);
  if (value.DataType != node.DataType) {
    // Worked out while the node still has its old type. With 0 and then Fee, an integer without a
    // subtype meets money, and the result is a float of subtype estMoney.
    const EngineFieldSubType subtype =
        BinaryResultSubType(opAdd, node.DataType, node.SubType, value.SubType, value.DataType);
    SetFixedType(node, BinaryResultType(opAdd, node.DataType, value.DataType));
    node.SubType = subtype;
  }
  // The larger scale of the two, so that no decimals are lost; other types have none.
  if (node.DataType == eftBCD) node.Scale = scale;
}

void TTypeChecker::CheckValueListArguments(TExpToken& node, const std::string& name, std::size_t first) {
  const auto begin = node.Args.begin() + static_cast<std::ptrdiff_t>(first), end = node.Args.end();
  if (std::all_of(begin, end, [](const TExpTokenPtr& value) { return value->IsNull; }))
    Fail("At least one of the " + name + " expression arguments in " + check_.Context + " must be a non-NULL value");
  // Compares neighbours only: three values take two comparisons. The range must hold at least one
  // value, or the end would be passed.
  for (auto value = begin; value + 1 != end; ++value) {
    const TExpToken &a = **value, &b = **(value + 1);
    Require(OperandTypesCompatible(opEqual, a.DataType, a.SubType, b.DataType, b.SubType),
            "Type mismatch between " + name + " expression arguments in ");
  }
  SetTypeOf(node, **begin);
  // Starts from the type of the first value and widens it step by step, so the result can hold the
  // later ones too.
  for (auto value = begin + 1; value != end; ++value) WidenFor(node, **value);
  WrapBoolean(node);
}

void TTypeChecker::CheckTypeArguments(TExpToken& node) {
  // The order is that of CAST: the value, then the length or precision, then the scale. All may be
  // missing, since a type can also be checked without a value.
  const TExpToken *value = node.GetArgument(0), *first = node.GetArgument(1), *second = node.GetArgument(2);
  const int fixed = FixedDataSize(node.DataType);
  if (IsSized(node.DataType)) {
    // 1 for a string, which needs a final zero, and 0 for bytes.
    const int zero = node.DataType == eftString;
    // Without a length the size of the value is taken, or 10 if there is no value either.
    node.DataSize = value ? value->DataSize : 10;
    if (first) {
      Require(IsIntegerConstant(*first), "Length argument must be an integer in ");
      // Limited while still 64 bits wide, so that a huge number cannot wrap round to a valid int.
      // 0 and MaxFieldSize + 1 are kept as they are because the test below refuses both. A string
      // length of 20 gives 21.
      const auto length = std::clamp<std::int64_t>(first->Value().Integer, 0, MaxFieldSize + 1);
      node.DataSize = static_cast<int>(length) + zero;
    }
    // A string without a length skips this test, because its size comes from the value and may be
    // larger; bytes are tested either way.
    if (first || !zero)
      Require(node.DataSize > zero && node.DataSize <= MaxFieldSize + zero,
              "Length argument must be an integer greater than 0 and less than or equal to 250 in ");
  } else if (node.DataType == eftBlob) {
    if (value) node.DataSize = value->DataSize;
    // A subtype that is set already needs no arguments.
    if (node.SubType != estNone) return;
    Require(first && IsIntegerConstant(*first), "First BLOB type argument must be an integer in ");
    Require(second && IsIntegerConstant(*second), "BLOB type argument must be an integer in ");
    node.SubType = BlobSubType(second->Value().Integer);
    Require(node.SubType != estNone, "BLOB type argument must be an integer with a value of 1,2,3,5, or 7 in ");
  } else if (fixed && node.DataType != eftRaw4 && node.DataType != eftRaw10) {
    node.DataSize = fixed;
    // The scale counts only when a precision stands before it; otherwise the node keeps the scale
    // it has.
    if (node.DataType != eftBCD || !first || !second) return;
    Require(IsIntegerConstant(*second), "Scale argument must be an integer in ");
    const std::int64_t scale = second->Value().Integer;
    Require(scale >= 0 && scale <= 4,
            "Scale argument must be an integer less than or equal to 4 but greater than or "
            "equal to 0 for the BCD data type ");
    node.Scale = static_cast<std::uint8_t>(scale);
  }
}

// --- Predicates --------------------------------------------------------------------------------------------

void TTypeChecker::CheckPredicate(TExpToken& node) {
  TExpToken& tested = *node.Args[0];
  // First of all, as each later argument is compared with the type found here.
  Check(tested, &node);
  const auto mismatch = [](const std::string& name, const TExpToken& argument) {
    return "Type mismatch between " + name + " operator and expression " + Quoted(argument.Text) + " in ";
  };
  switch (node.Operator) {
    case opLike:
    case opNotLike: {
      const std::string name = node.Operator == opLike ? "LIKE" : "NOT LIKE";
      TExpToken& pattern = *node.Args[1];
      Require(IsText(tested), mismatch(name, tested));
      Check(pattern, &node);
      // The pattern must be a string, while the tested value may be a memo too.
      Require(pattern.DataType == eftString, mismatch(name, pattern));
      break;
    }
    case opInSelect:
    case opNotInSelect: {
      const TExpToken& query = *node.Args[1];
      Check(*node.Args[1], &node);
      // The query is compared by the type of its node, which Check has settled one line above.
      Require(OperandTypesCompatible(opEqual, tested.DataType, tested.SubType, query.DataType, query.SubType),
              mismatch(node.Operator == opInSelect ? "IN" : "NOT IN", query));
      break;
    }
    default: {
      const std::string name = node.Operator == opIn        ? "IN"
                               : node.Operator == opNotIn   ? "NOT IN"
                               : node.Operator == opBetween ? "BETWEEN"
                                                            : "NOT BETWEEN";
      for (std::size_t i = 1; i < node.Args.size(); ++i) {
        TExpToken& value = *node.Args[i];
        Check(value, &node);
        // Between Check and the comparison of types, which would refuse a text beside a date. In
        // Born BETWEEN '2004-01-01' AND '2004-12-31' both bounds become dates here.
        if (IsMomentType(tested.DataType) && IsTextConstant(value)) ConvertMomentText(tested, value);
        Require(OperandTypesCompatible(opEqual, tested.DataType, tested.SubType, value.DataType, value.SubType),
                mismatch(name, value));
      }
    }
  }
  SetFixedType(node, eftBoolean);
}

}  // namespace

void CheckExpressionTypes(TExpToken& root, const TExpressionCheck& check) { TTypeChecker(check).Check(root, nullptr); }

// Takes the check by value, so both switches can be set without changing the caller's; the checker
// refers to this copy while it lives.
void CheckCondition(TExpToken& root, TExpressionCheck check) {
  check.WrapBooleans = check.ResolveStrings = true;
  TTypeChecker checker(check);
  checker.Check(root, nullptr);
  // The type of the root is known only after the check. A lone boolean column passes, by then as a
  // comparison with True.
  if (root.DataType != eftBoolean) checker.Fail(check.Context + " must be a boolean expression");
}

bool ConvertToMoment(TExpToken& text, EngineFieldType type) {
  // A parameter without a value has no text to convert; it takes the type and stays null.
  if (text.IsParam && text.IsNull) {
    text.SetValue(NullExpValue(type));
    return true;
  }
  // Zeroed, because the value may fill only part of the 8 bytes.
  std::uint8_t stored[8] = {};
  // Leaves the node untouched on failure, which CheckExtract needs in order to try one type after
  // another.
  if (!TextToDateTimeValue(text.AsText(), type, stored)) return false;
  text.SetValue(LoadExpValue(type, estNone, 0, stored, sizeof stored));
  return true;
}

void CheckTypeArguments(TExpToken& type, const TExpressionCheck& check) {
  // Works on the node alone: no parent is set and no argument is checked.
  TTypeChecker(check).CheckTypeArguments(type);
}
