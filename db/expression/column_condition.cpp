/*
 * Turns a comparison of a column with a constant into a check that reads the record's bytes
 * directly. Of picks the conditions it can take, and the constructor settles once how to compare,
 * the bounds and the answer for a null, so that Holds has little left to do for each record.
 */
#include "db/expression/column_condition.h"

#include "db/values/collation.h"
#include "db/values/text_helpers.h"

std::optional<TColumnCondition> TColumnCondition::Of(const TExpToken& condition, const TFieldDesc& field,
                                                     const TExpressionContext& context) {
  const bool partial = condition.Kind == etPartial;
  if (!partial && (condition.Kind != etBinary || !IsComparison(condition.Operator))) return {};
  if (condition.Left->Kind != etColumn || condition.Right->Kind != etConstant) return {};
  const TExpValue constant = condition.Right->Value();
  // A null constant is taken with an equality operator alone. Otherwise the types must match
  // exactly, because the constant is not converted.
  if (constant.IsNull ? !IsEquality(condition.Operator) : constant.Type != field.Type) return {};
  switch (field.Type) {
    case eftString:
    case eftInt16:
    case eftWord:
    case eftInt32:
    case eftDate:
    case eftTime:
    case eftInt64:
    case eftFloat:
    case eftTimeStamp: return TColumnCondition(condition, field, context);
    default: return {};
  }
}

TColumnCondition::TColumnCondition(const TExpToken& condition, const TFieldDesc& field,
                                   const TExpressionContext& context)
    : condition_(&condition),
      offset_(field.Offset),
      nullable_(!field.IsAutoInc()),
      language_id_(context.LanguageID),
      sort_id_(context.SortID) {
  const TExpOperator op = condition.Operator;
  const TExpValue constant = condition.Right->Value();
  if (constant.IsNull) {
    holds_for_null_ = op == opEqual;
    holds_for_any_ = op == opNotEqual;
    return;
  }
  holds_for_null_ = CompareExpValues(op, NullExpValue(field.Type, field.SubType), constant, context);
  switch (field.Type) {
    case eftString:
      kind_ = ckText;
      // A view into the constant's own bytes, which is why the condition must stay alive and
      // unchanged.
      text_ = constant.Text;
      room_ = static_cast<std::size_t>(field.DataSize);
      // Comparing bytes gives the right answer just in this plain case; otherwise the kind stays
      // ckText and HoldsForText compares by the language's rules.
      if (language_id_ != 0 || !IsEquality(op) || condition.CaseInsensitive || condition.CompareLength > 0 ||
          text_.size() > room_ || text_.find('\0') != text_.npos)
        return;
      kind_ = ckSameText;
      inverted_ = op == opNotEqual;
      return;
    case eftFloat:
    case eftTimeStamp:
      kind_ = ckFloat;
      float_ = constant.Float;
      return;
    case eftInt16: kind_ = ckInt16; break;
    case eftWord: kind_ = ckWord; break;
    case eftInt64: kind_ = ckInt64; break;
    default: kind_ = ckInt32;
  }
  SetRange(constant.Integer);
}

void TColumnCondition::SetRange(std::int64_t value) {
  const TExpOperator op = condition_->Operator;
  // `< 5` is kept as the inverse of `>= 5`, and `> 5` as the inverse of `<= 5`. This avoids 5 - 1
  // and 5 + 1, which could overflow at the ends of the range. `= 5` sets both bounds to 5, and `<>
  // 5` inverts that.
  if (op == opEqual || op == opNotEqual || op == opGreaterEqual || op == opLess) low_ = value;
  if (op == opEqual || op == opNotEqual || op == opLessEqual || op == opGreater) high_ = value;
  inverted_ = op == opNotEqual || op == opLess || op == opGreater;
}

bool TColumnCondition::HoldsForText(const std::uint8_t* value) const {
  return ComparisonHolds(condition_->Operator,
                         CompareLocaleStrings(language_id_, sort_id_, StoredText(value, room_),
                                              condition_->CaseInsensitive, condition_->CompareLength, text_) <=> 0);
}
