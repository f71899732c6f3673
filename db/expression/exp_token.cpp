/*
 * Holds the nodes of expression trees: their constants, their links, and the searches and
 * rearrangements done on them. A constant lives in its node as stored bytes, which SetValue writes
 * and Value turns back into a TExpValue. Parents own their children, while Parent is a plain link
 * back that LinkChildren sets and that HasNotAncestor and ExchangeNodes depend on. Long chains of
 * operators grow along Left, so many functions loop down that side and recurse into the others,
 * which keeps the stack shallow.
 */
#include "db/expression/exp_token.h"

#include <algorithm>
#include <utility>

#include "db/values/text_helpers.h"
#include "db/values/value_text.h"
#include "platform/core/text.h"

TExpValue LoadExpValue(EngineFieldType type, EngineFieldSubType subtype, int scale, const void* stored, int size) {
  TExpValue value{.Type = type, .SubType = subtype, .Scale = static_cast<std::uint8_t>(scale)};
  // A negative size becomes 0; converted directly it would turn into a huge length.
  const auto length = static_cast<std::size_t>(std::max(size, 0));
  switch (type) {
    case eftBoolean: value.Integer = Load<std::uint16_t>(stored) != 0; break;
    case eftWord: value.Integer = Load<std::uint16_t>(stored); break;
    case eftInt16: value.Integer = Load<std::int16_t>(stored); break;
    case eftDate:
    case eftInt32:
    case eftTime: value.Integer = Load<std::int32_t>(stored); break;
    case eftInt64: value.Integer = Load<std::int64_t>(stored); break;
    case eftFloat:
    case eftTimeStamp: value.Float = Load<double>(stored); break;
    case eftBCD: value.Integer = BCDToCurrency(stored).Units(); break;
    case eftString: value.Text = StoredText(stored, length); break;
    case eftNone: value.IsNull = true; break;
    // The view leaves out a text's closing zero: 6 stored bytes give 5 characters. Other types
    // keep all their bytes, and the second operand keeps an empty text from going below 0.
    default: value.Text = {static_cast<const char*>(stored), length - (value.IsText() && length)};
  }
  return value;
}

// Returns the number of bytes written. 0 means that the value is in Text and the caller has to
// copy it, as FillValueBuffer and SetValue do. `stored` needs room for the largest case, the 34
// bytes of a BCD.
int StoreExpValue(const TExpValue& value, void* stored) {
  switch (value.Type) {
    case eftBoolean:
    case eftInt16:
    case eftWord: Store<std::uint16_t>(stored, static_cast<std::uint16_t>(value.Integer)); return 2;
    case eftDate:
    case eftInt32:
    case eftTime: Store<std::int32_t>(stored, static_cast<std::int32_t>(value.Integer)); return 4;
    case eftInt64: Store<std::int64_t>(stored, value.Integer); return 8;
    case eftFloat:
    case eftTimeStamp: Store<double>(stored, value.Float); return 8;
    case eftBCD:
      CurrencyToBCD(value.Scale, stored, RoundCurrencyTo(value.Scale, TCurrency::OfUnits(value.Integer), value.Float));
      return 34;
    default: return 0;
  }
}

// The returned size includes a text's closing zero, so "Ann" gives 4. That zero comes from the
// fill at the start, as the copy adds none.
int FillValueBuffer(const TExpValue& value, TValueBuffer& stored) {
  stored.fill(0);
  if (const int size = StoreExpValue(value, stored.data())) return size;
  const std::size_t size = value.Text.copy(reinterpret_cast<char*>(stored.data()), MaxFieldSize);
  return static_cast<int>(size) + value.IsText();
}

TExpValue NullExpValue(EngineFieldType type, EngineFieldSubType subtype, int scale) {
  return {.Type = type, .SubType = subtype, .Scale = static_cast<std::uint8_t>(scale), .IsNull = true};
}

// Takes a chain apart one node at a time: each node has handed on its next link before it is
// deleted. Left to the members' own destructors, a long chain would recurse once for each node and
// could exhaust the stack.
TExpToken::~TExpToken() {
  while (Left) Left = std::move(Left->Left);
  while (Right) Right = std::move(Right->Right);
}

// Copies what belongs to the node itself. The children are left to CopyExpression.
void TExpToken::Assign(const TExpToken& source) {
  static_cast<TExpTokenFields&>(*this) = source;
  data_ = source.data_, height_ = source.height_;
}

TExpToken* TExpToken::GetArgument(int index) const {
  return index >= 0 && index < static_cast<int>(Args.size()) ? Args[static_cast<std::size_t>(index)].get() : nullptr;
}

// Places skipped on the way to `index` stay null, so loops over Args must expect that. The index
// must not be negative, and Parent is not set here.
void TExpToken::SetArgument(int index, TExpTokenPtr node) {
  const auto at = static_cast<std::size_t>(index);
  if (at >= Args.size()) Args.resize(at + 1);
  Args[at] = std::move(node);
}

// Works from the children's heights, so these must be linked first. The left side of a connective
// adds no level: with plain operands, `a and b` has height 2, and `a and b and c` still has 2,
// because functions here walk down Left in a loop.
void TExpToken::LinkChildren() {
  height_ = 1;
  const auto link = [this](TExpToken* node, int step) {
    if (!node) return;
    node->Parent = this;
    height_ = std::max(height_, node->height_ + step);
  };
  link(Left.get(), Kind == etBinary && IsConnective(Operator) ? 0 : 1);
  link(Right.get(), 1);
  for (const TExpTokenPtr& node : Args) link(node.get(), 1);
}

// Too few bytes for the type also count as null, so nothing is read past the end of data_. A text
// in the result is a view into data_ and lasts until the node changes or goes.
TExpValue TExpToken::Value() const {
  const int size = std::min(DataSize, static_cast<int>(data_.size()));
  if (IsNull || (DataType != eftBlob && size < FixedDataSize(DataType))) return NullExpValue(DataType, SubType, Scale);
  return LoadExpValue(DataType, SubType, Scale, data_.data(), size);
}

void TExpToken::SetValue(const TExpValue& value) {
  DataType = value.Type, SubType = value.SubType, Scale = value.Scale, IsNull = value.IsNull;
  char stored[34];
  if (const int size = StoreExpValue(value, stored)) {
    data_.assign(stored, static_cast<std::size_t>(size));
  } else {
    // A text gets its closing zero here and DataSize counts it, so "Ann" is stored with a size of
    // 4.
    data_.assign(value.Text);
    if (value.IsText()) data_ += '\0';
  }
  DataSize = static_cast<int>(data_.size());
}

// Copies one byte less than the buffer holds, so even a value that is cut off ends in a zero.
TValueBuffer TExpToken::StoredValue() const {
  TValueBuffer buffer{};
  std::copy_n(data_.begin(), std::min<std::size_t>(data_.size(), ValueBufferSize - 1), buffer.begin());
  return buffer;
}

void TExpToken::SetText(std::string_view text) { SetValue({.Type = eftString, .Text = text}); }

// Compares the nodes without their children, which SameExpression adds. The stored bytes matter
// for constants alone, and just the first DataSize of them.
bool TExpToken::SameNode(const TExpToken& other) const {
  if (Kind != other.Kind || Operator != other.Operator || !SameText(ColumnName, other.ColumnName) ||
      !SameText(TableName, other.TableName) || IsParam != other.IsParam || CompareLength != other.CompareLength ||
      CaseInsensitive != other.CaseInsensitive || DataType != other.DataType || SubType != other.SubType ||
      DataSize != other.DataSize || Scale != other.Scale || SubQuery != other.SubQuery)
    return false;
  const auto size = static_cast<std::size_t>(DataSize);
  return Kind != etConstant || (IsNull == other.IsNull && data_.substr(0, size) == other.data_.substr(0, size));
}

bool IsTextConstant(const TExpToken& node) { return node.Kind == etConstant && node.DataType == eftString; }

bool IsUpperFunction(const TExpToken* node) { return node && node->Kind == etFunction && node->Operator == opUpper; }

bool IsCaseFunctionOfColumn(const TExpToken* node) {
  return node && node->Kind == etFunction && (node->Operator == opUpper || node->Operator == opLower) &&
         node->Args.size() == 1 && node->Args[0] && node->Args[0]->Kind == etColumn;
}

bool IsTextSearchFunction(const TExpToken* node) {
  return node && node->Kind == etFunction && node->Operator == opTextSearch;
}

// `place` is where the next copy belongs: first the root, then the Left of the copy just made. The
// heights come along with Assign, and the copied root has no Parent, even if `node` is part of a
// larger tree.
TExpTokenPtr CopyExpression(const TExpToken* node) {
  TExpTokenPtr root;
  TExpToken* parent = nullptr;
  for (TExpTokenPtr* place = &root; node; node = node->Left.get()) {
    *place = std::make_unique<TExpToken>();
    TExpToken& copy = **place;
    copy.Assign(*node);
    copy.Right = CopyExpression(node->Right.get());
    copy.Third = CopyExpression(node->Third.get());
    for (const TExpTokenPtr& argument : node->Args) copy.Args.push_back(CopyExpression(argument.get()));
    for (const TExpTokenPtr& argument : copy.Args)
      if (argument) argument->Parent = &copy;
    if (copy.Right) copy.Right->Parent = &copy;
    copy.Parent = parent;
    parent = &copy;
    place = &copy.Left;
  }
  return root;
}

bool SameExpression(const TExpToken* a, const TExpToken* b) {
  for (; a && b; a = a->Left.get(), b = b->Left.get()) {
    if (!a->SameNode(*b) || !SameExpression(a->Right.get(), b->Right.get()) || a->Args.size() != b->Args.size())
      return false;
    for (std::size_t i = 0; i < a->Args.size(); ++i)
      if (!SameExpression(a->Args[i].get(), b->Args[i].get())) return false;
  }
  // The loop ends once either side runs out, so this is true just when both ended together, also
  // for two nulls.
  return a == b;
}

// Finds the first column from left to right. It goes down Left, noting the operators passed, and
// then searches their right sides from the innermost outwards: in `(1 + a) * b` it meets the 1,
// then finds `a` before `b`.
const TExpToken* FindColumnToken(const TExpToken* node) {
  std::vector<const TExpToken*> passed;
  for (; node && (node->Kind == etUnary || node->Kind == etBinary || node->Kind == etPartial); node = node->Left.get())
    passed.push_back(node);
  if (node && node->Kind == etColumn) return node;
  if (node && (node->Kind == etFunction || node->Kind == etPredicate))
    for (const TExpTokenPtr& argument : node->Args)
      if (const TExpToken* column = FindColumnToken(argument.get())) return column;
  for (; !passed.empty(); passed.pop_back())
    if (passed.back()->Kind != etUnary)
      if (const TExpToken* column = FindColumnToken(passed.back()->Right.get())) return column;
  return nullptr;
}

TExpToken* FindColumnToken(TExpToken* node) {
  return const_cast<TExpToken*>(FindColumnToken(const_cast<const TExpToken*>(node)));
}

bool ContainsColumn(const TExpToken* node) { return FindColumnToken(node) != nullptr; }

// Looks inside arguments too, so an aggregate nested in another function is found.
bool ContainsAggregate(const TExpToken* node) {
  for (; node && (node->Kind == etUnary || node->Kind == etBinary); node = node->Left.get())
    if (node->Kind == etBinary && ContainsAggregate(node->Right.get())) return true;
  if (!node || (node->Kind != etFunction && node->Kind != etPredicate)) return false;
  return (node->Kind == etFunction && IsAggregate(node->Operator)) ||
         std::any_of(node->Args.begin(), node->Args.end(),
                     [](const TExpTokenPtr& argument) { return ContainsAggregate(argument.get()); });
}

namespace {

// Looks through leading nots, so `not (a or b)` counts as an or condition too.
bool IsCondition(const TExpToken* node, TExpOperator op) {
  while (node && node->Kind == etUnary && node->Operator == opNot) node = node->Left.get();
  return node && node->Kind == etBinary && node->Operator == op;
}

// Where a node hangs.
TExpTokenPtr& PlaceOf(const TExpToken& node) {
  TExpToken& parent = *node.Parent;
  if (parent.Left.get() == &node) return parent.Left;
  if (parent.Right.get() == &node) return parent.Right;
  return *std::find_if(parent.Args.begin(), parent.Args.end(), [&](const auto& place) { return place.get() == &node; });
}

}  // namespace

bool IsOrCondition(const TExpToken* node) { return IsCondition(node, opOr); }
bool IsAndCondition(const TExpToken* node) { return IsCondition(node, opAnd); }

// Climbs through binary nodes alone, starting with the node itself. From `a = 1` in `not (a = 1 or
// b = 2)` it passes the comparison and the or, and reaches the not. A function in between ends the
// climb.
bool HasNotAncestor(const TExpToken* node) {
  while (node && node->Kind == etBinary) node = node->Parent;
  return node && node->Kind == etUnary && node->Operator == opNot;
}

// Mirrors the operator for exchanged operands and does not negate it: `5 < a` becomes `a > 5`.
// Equality reads the same both ways and stays.
void ReverseComparison(TExpToken& node) {
  switch (node.Operator) {
    case opGreater: node.Operator = opLess; break;
    case opLess: node.Operator = opGreater; break;
    case opGreaterEqual: node.Operator = opLessEqual; break;
    case opLessEqual: node.Operator = opGreaterEqual; break;
    default: break;
  }
}

void SwapChildren(TExpToken& node) { std::swap(node.Left, node.Right); }

void SwapOperands(TExpToken& node) {
  ReverseComparison(node);
  SwapChildren(node);
}

void ExchangeNodes(TExpToken& a, TExpToken& b) {
  // The places are swapped while both Parent links are still the old ones, because PlaceOf follows
  // them. Neither node may lie within the other, or the tree would end up owning itself.
  std::swap(PlaceOf(a), PlaceOf(b));
  std::swap(a.Parent, b.Parent);
}
