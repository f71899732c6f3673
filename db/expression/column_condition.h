#pragma once

#include <cstdint>
#include <cstring>
#include <limits>
#include <optional>
#include <string_view>

#include "db/expression/exp_token.h"
#include "db/expression/expression_evaluation.h"

// A comparison of a column with a constant, as most conditions are. It looks at the bytes of the record and answers as
// an evaluation would, in a small part of the time.
class TColumnCondition {
 public:
  // Nothing: the condition is of another kind. It has to last as long as what is returned.
  static std::optional<TColumnCondition> Of(const TExpToken& condition, const TFieldDesc& field,
                                            const TExpressionContext& context);

  // The processor begins to fetch what Holds will soon look at.
  void Expect(const std::uint8_t* record) const {
    __builtin_prefetch(record + offset_);
    __builtin_prefetch(record + offset_ + text_.size());
  }

  bool Holds(const std::uint8_t* record) const {
    const std::uint8_t* value = record + offset_;
    if (nullable_ && *value++ == 0) return holds_for_null_;
    switch (kind_) {
      case ckAny: return holds_for_any_;
      case ckInt16: return InRange(Load<std::int16_t>(value));
      case ckWord: return InRange(Load<std::uint16_t>(value));
      case ckInt32: return InRange(Load<std::int32_t>(value));
      case ckInt64: return InRange(Load<std::int64_t>(value));
      case ckFloat: return ComparisonHolds(condition_->Operator, Load<double>(value) <=> float_);
      case ckSameText: return IsSameText(value) != inverted_;
      default: return HoldsForText(value);
    }
  }

 private:
  enum TKind : std::uint8_t { ckAny, ckInt16, ckWord, ckInt32, ckInt64, ckFloat, ckSameText, ckText };

  TColumnCondition(const TExpToken& condition, const TFieldDesc& field, const TExpressionContext& context);
  void SetRange(std::int64_t value);
  bool InRange(std::int64_t value) const { return (value >= low_ && value <= high_) != inverted_; }
  bool IsSameText(const std::uint8_t* value) const {
    return std::memcmp(value, text_.data(), text_.size()) == 0 && (text_.size() == room_ || value[text_.size()] == 0);
  }
  bool HoldsForText(const std::uint8_t* value) const;

  const TExpToken* condition_;
  int offset_;
  TKind kind_ = ckAny;
  bool nullable_, holds_for_null_ = false, holds_for_any_ = false, inverted_ = false;
  std::uint16_t language_id_, sort_id_;
  std::int64_t low_ = std::numeric_limits<std::int64_t>::min(), high_ = std::numeric_limits<std::int64_t>::max();
  double float_ = 0;
  std::string_view text_;
  std::size_t room_ = 0;  // for the characters of a text
};
