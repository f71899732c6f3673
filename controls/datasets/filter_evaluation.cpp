// Turns the bytes of a condition into a test of records.
#include "controls/datasets/filter_expression.h"
#include "db/values/bytes.h"
#include "platform/data/stored_value.h"

namespace {

using namespace filter_format;

enum class TKind { Misfit, Text, Truth, Number };  // dates and times are numbers of days

// ftFixedChar and ftMemo count as text although TypeCode gives 0 for them: they take no constant,
// but can be compared with another text field.
TKind KindOf(TFieldType type) {
  if (type == ftString || type == ftFixedChar || type == ftMemo) return TKind::Text;
  if (type == ftBoolean) return TKind::Truth;
  return TypeCode(type) || type == ftLargeint ? TKind::Number : TKind::Misfit;
}

struct TStep {
  TKind Kind = TKind::Misfit;
  int Operator = 0;
  TRef<TField> Field;
  TVariant Constant;
  std::vector<TStep> Operands;
};

class TReader {
 public:
  TReader(const TwwFilterBuffer& buffer, const TDataSet& table) : buffer_(buffer), table_(table) {}

  // `partner` is the left operand, when it is a field: a constant at its right has the type of that field.
  TStep Read(std::size_t offset, const TField* partner = nullptr) const {
    // Offsets count from the first node, so the root at offset 0 has its operator at byte 14 and
    // its words at 18, 20 and 22.
    const std::size_t at = HeaderSize + offset;
    TStep step;
    step.Operator = Load<std::int32_t>(&buffer_[at + 4]);
    if (step.Operator == FieldValue) {
      TField* field = table_.FindField(Literal(Word(at + 10)));
      // A field that is missing or has no positive FieldNo stays a Misfit, which spreads up
      // through ResultOf and makes CompileFilter refuse the whole condition.
      if (field && field->FieldNo() > 0) step.Kind = KindOf(field->DataType());
      step.Field = field;
    } else if (step.Operator == ConstantValue && partner) {
      // The size word of a text counts its closing zero, 6 for Paris. Other types take the Size of
      // the field, as the writer did when it stored the value.
      const int size = partner->DataType() == ftString ? static_cast<int>(Word(at + 10)) : partner->Size();
      step.Constant = LoadValue(partner->DataType(), size, Literal(Word(at + 12)));
      step.Kind = KindOf(partner->DataType());
    } else if (step.Operator != ConstantValue) {
      step.Operands.push_back(Read(Word(at + 8)));
      // The left operand is read first, since the right one may be a constant that needs its type.
      // When the left is no field, the partner is null and a constant stays a Misfit.
      step.Operands.push_back(Read(Word(at + 10), step.Operands[0].Field.Get()));
      step.Kind = ResultOf(step.Operator, step.Operands[0].Kind, step.Operands[1].Kind);
    }
    return step;
  }

 private:
  // Relies on the order of the codes: 3 to 8 compare two operands of any one kind, 10 and 11 need
  // truths, and 16 to 19 need numbers.
  static TKind ResultOf(int code, TKind left, TKind right) {
    if (left != right || left == TKind::Misfit) return TKind::Misfit;
    if (code <= LessOrEqual) return TKind::Truth;
    return left == (code <= Or ? TKind::Truth : TKind::Number) ? left : TKind::Misfit;
  }
  std::size_t Word(std::size_t at) const { return Load<std::uint16_t>(&buffer_[at]); }
  const char* Literal(std::size_t offset) const { return reinterpret_cast<const char*>(&buffer_[Word(8) + offset]); }

  const TwwFilterBuffer& buffer_;
  const TDataSet& table_;
};

TVariant Apply(int code, const TVariant& left, const TVariant& right) {
  if (left.IsNull() || right.IsNull()) return {};
  switch (code) {
    case Equal: return left.Compare(right) == 0;
    case NotEqual: return left.Compare(right) != 0;
    case Greater: return left.Compare(right) > 0;
    case Less: return left.Compare(right) < 0;
    case GreaterOrEqual: return left.Compare(right) >= 0;
    case LessOrEqual: return left.Compare(right) <= 0;
    case Add: return left.AsFloat() + right.AsFloat();
    case Subtract: return left.AsFloat() - right.AsFloat();
    case Multiply: return left.AsFloat() * right.AsFloat();
    // Division by zero gives null, which makes a comparison around it null too.
    default: return right.AsFloat() == 0 ? TVariant() : left.AsFloat() / right.AsFloat();
  }
}

TVariant Evaluate(const TStep& step) {
  if (step.Operator == ConstantValue) return step.Constant;
  if (step.Operator == FieldValue) {
    if (!step.Field) return {};
    // AsString turns a null text into the empty one, so that it can be compared; other fields keep
    // their null for Apply.
    return step.Kind == TKind::Text ? step.Field->AsString() : step.Field->Value();
  }
  const TVariant left = Evaluate(step.Operands[0]);
  if (step.Operator == And) return left.AsBoolean() && Evaluate(step.Operands[1]).AsBoolean();
  if (step.Operator == Or) return left.AsBoolean() || Evaluate(step.Operands[1]).AsBoolean();
  return Apply(step.Operator, left, Evaluate(step.Operands[1]));
}

}  // namespace

std::function<bool()> CompileFilter(const TwwFilterBuffer& buffer, const TDataSet& table) {
  // The tree is shared because a std::function must be copyable. It holds converted constants and
  // the fields themselves, so the buffer is not needed after this call, and each test reads the
  // record that is current then.
  auto root = std::make_shared<const TStep>(TReader(buffer, table).Read(0));
  if (root->Kind != TKind::Truth) return {};
  return [root] { return Evaluate(*root).AsBoolean(); };
}
